/*
 * Turns money received, paid or paid back on an invoice into journal movements, and carries
 * balances over when a replacing invoice has another customer. A settlement passes from checks on
 * the request to checks on the invoice and the account, then to the amount still open, and ends in
 * a movement that is built and stored. The sign of the residual steers it: above zero the invoice
 * is still to be settled, below zero money is to be paid back. The checks throw, and nothing is
 * written by the settlement until the movement is stored.
 */
import { isOwed, openInstallments, refundCause, sidesOf } from "../../../shared/amounts";
import type { AccountingMovement, Invoice, Scope, Settlement, Snapshot } from "../../../shared/contracts";
import { isValidIsoDate, latest } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { creditsAnother, documentName, isRejected } from "../../../shared/invoices";
import { groupBy } from "../../../shared/lists";
import { exceeds, isPositiveAmount, roundMoney } from "../../../shared/money";
import { standing } from "../../../shared/reversal";
import { reading, recordById } from "../../storage/draft";
import { requireInvoice } from "../common/company-scope";
import { assertMoved, automaticMovement, creditLine, debitLine, partyAccount, storeMovement } from "./movements";
import { creditNotesOn, documentsOf, invoiceResidual, settleableOn, settledAmounts } from "./settlement";

// Collects, pays and pays back invoices.

/** The movement that collects, pays or pays back an invoice; `storeMovement` puts it into the journal. */
export function buildInvoiceSettlementMovement(
  data: Snapshot,
  invoice: Invoice,
  { installmentId, date, amount, accountCode, note, isRefund }: Omit<Settlement, "invoiceId"> & { isRefund: boolean },
  createdAt: string,
): AccountingMovement {
  // Without this check a missing company would go unnoticed, as partyAccount falls back on default
  // accounts.
  if (!recordById(data.companies, invoice.companyId)) throw new Error("Azienda della fattura non trovata.");

  const isSale = invoice.cycle === "attiva";
  // Collecting a sale and being refunded on a purchase bring money in; paying a purchase and
  // refunding a sale send it out.
  const comesIn = isSale !== isRefund;
  const document = `${invoice.type === "TD04" ? "nota di credito" : "fattura"} ${documentName(invoice)}`;
  // Without a matching instalment this is undefined: the description leaves that part out and the
  // movement belongs to the invoice as a whole.
  const installment = invoice.installments.find(({ id }) => id === installmentId);
  const description = [
    `${isRefund ? "Rimborso" : isSale ? "Incasso" : "Pagamento"} ${document}`,
    installment && `rata scad. ${installment.dueDate}`,
    note?.trim(),
  ]
    .filter(Boolean)
    .join(" - ");
  const financial = { accountCode, description, amount };
  // The account is the one the invoice was posted on, so the settlement closes the balance where
  // it was opened, even if the company's defaults have changed since.
  const party = {
    accountCode: partyAccount(data, invoice),
    description: `Chiusura ${comesIn ? "credito" : "debito"} ${document}`,
    amount,
    customerId: invoice.customerId,
  };
  // Both lines carry the same amount, so the movement balances. Collecting 1,000 on a sale debits
  // the bank and credits the customer; a refund swaps the two. The sequence number comes from the
  // journal as it stands now, so this movement has to be stored before the next one is built.
  return automaticMovement(
    data,
    {
      companyId: invoice.companyId,
      invoiceId: invoice.id,
      installmentId: installment?.id,
      date,
      cause: isRefund ? refundCause : isSale ? "INCASSO_FATTURA" : "PAGAMENTO_FATTURA",
      description,
      origin: "banca",
      lines: comesIn ? [debitLine(financial), creditLine(party)] : [debitLine(party), creditLine(financial)],
    },
    createdAt,
  );
}

/** Collects or pays an invoice, or one of its instalments, through a bank or cash account, or pays back what is too much. */
export function settleInvoice(draft: Snapshot, scope: Scope, request: Settlement): AccountingMovement {
  // The form of the request is checked first, because the checks on the invoice compare its date
  // as text.
  assertSettlementRequest(request);
  const invoice = reading(requireInvoice(draft, request.invoiceId, scope));
  assertCanBeSettled(draft, invoice, request.date);
  assertFinancialAccount(draft, request.accountCode);

  const amount = roundMoney(request.amount);
  const residual = invoiceResidual(draft, invoice);
  const isRefund = residual < 0;
  // With a residual of -200 this is a refund of at most 200. Otherwise the limit is what could be
  // settled on the date of the request, which can differ from the residual.
  const open = isRefund ? residual : settleableOn(draft, invoice, request.date);
  if (open === 0) throw new Error("La fattura risulta gia completamente incassata o pagata.");
  if (isRefund) assertNotesPosted(draft, invoice);
  // Tells whether the amount would have fitted on the day of issue. If 800 can be settled on the
  // given date and 1,000 could at issue, 900 is refused with the hint to correct the date, and
  // 1,100 without it.
  const wasOpen = !isRefund && !exceeds(amount, settleableOn(draft, invoice, invoice.issueDate));
  assertWithinResidual(amount, open, wasOpen ? beforeTheNote : "");
  if (request.installmentId) assertInstallmentOpen(draft, invoice, request.installmentId, amount, open);

  // The rounded amount must come after the spread to replace the one typed in, so that what was
  // checked is also what gets posted.
  const details = { ...request, amount, isRefund };
  const movement = buildInvoiceSettlementMovement(draft, invoice, details, new Date().toISOString());
  return storeMovement(draft, scope, movement);
}

/**
 * An invoice that stands in the place of another may have another customer. What the journal holds on the other one,
 * because it was collected or credited meanwhile, goes over to him.
 */
export function moveToNewCustomer(draft: Snapshot, scope: Scope, invoice: Invoice): void {
  const data = reading(draft);
  const refused = recordById(data.invoices, invoice.replacesInvoiceId);
  if (!refused) return;
  const documents = new Set<string | undefined>(documentsOf(data, invoice.id));
  const movements = standing(data.movements).filter(({ invoiceId }) => documents.has(invoiceId));
  const ofOthers = movements
    .flatMap(({ lines }) => lines)
    .filter(({ customerId }) => customerId && customerId !== invoice.customerId);
  const description = `Fattura ${documentName(refused)} sostituita`;
  // Each pair of account and customer is closed separately, since the old balance may be spread
  // over several accounts.
  const moved = [
    ...groupBy(ofOthers, ({ accountCode, customerId }) => `${accountCode} ${customerId}`).values(),
  ].flatMap((lines) => {
    const { accountCode, customerId } = lines[0]!;
    const { debit, credit } = sidesOf(lines);
    // The balance keeps its sign. If 300 was collected from the old customer, it is -300:
    // creditLine then puts 300 in debit on the old customer, and debitLine puts 300 in credit on
    // the new one.
    const amount = roundMoney(debit - credit);
    if (amount === 0) return [];
    return [
      creditLine({ accountCode, description, amount, customerId }),
      debitLine({ accountCode: partyAccount(data, invoice), description, amount, customerId: invoice.customerId }),
    ];
  });
  // Stops an empty movement from entering the journal. Past this point there is at least one
  // movement, which the date below relies on.
  if (moved.length === 0) return;

  // The transfer is filed under the refused invoice with the cause GIROCONTO, and restorePosting
  // finds it by these two when it has to be undone. It takes the latest date of the movements
  // concerned, so it does not precede them.
  const movement = automaticMovement(
    draft,
    {
      companyId: refused.companyId,
      invoiceId: refused.id,
      date: latest(movements.map(({ date }) => date))!,
      cause: "GIROCONTO",
      description: `Giroconto al cliente della fattura che sostituisce la ${documentName(refused)}`,
      origin: "rettifica",
      lines: moved,
    },
    new Date().toISOString(),
  );
  storeMovement(draft, scope, movement);
}

function assertSettlementRequest({ date, amount, accountCode }: Settlement): void {
  if (!date) throw new Error("Indica la data dell'incasso o del pagamento.");
  if (!isValidIsoDate(date)) {
    throw new Error("La data dell'incasso o del pagamento non e valida. Usa il formato AAAA-MM-GG.");
  }
  // Needs a valid ISO date, as days are compared as text: "2025-9-1" would sort after
  // "2025-10-01".
  assertMoved(date);
  if (!isPositiveAmount(amount)) throw new Error("Inserisci un importo maggiore di zero.");
  if (!accountCode?.trim()) throw new Error("Seleziona il conto banca o cassa movimentato.");
}

function assertCanBeSettled(data: Snapshot, invoice: Invoice, date: string): void {
  if (!isInBooks(data, invoice)) {
    throw new Error("Registra prima la fattura in contabilita, poi rileva l'incasso o il pagamento.");
  }
  assertNotLinkedNote(invoice);
  if (date < invoice.issueDate) {
    throw new Error(
      `La data del regolamento non puo precedere l'emissione della fattura (${invoice.issueDate}). Correggi la data e riprova.`,
    );
  }
}

/**
 * The posting of a refused invoice was reversed: what was collected on it can still be paid back, also while the one in
 * its place waits to be sent.
 */
export function isInBooks(data: Snapshot, invoice: Invoice): boolean {
  // A refused invoice passes without a posting. Any other needs its movement in the journal, or a
  // residual although nothing is owed on it.
  if (isRejected(invoice) || recordById(reading(data.movements), invoice.accountingMovementId)) return true;
  return !isOwed(invoice) && invoiceResidual(data, invoice) !== 0;
}

/** Before the journal holds a note, its customer is owed nothing there. */
export function assertNotesPosted(data: Snapshot, invoice: Invoice): void {
  // Names the first unposted note; with several, the refund stays blocked until each has been
  // posted.
  const note = creditNotesOn(data, invoice.id).find(({ accountingMovementId }) => !accountingMovementId);
  if (!note) return;
  throw new Error(`Registra prima in contabilita la nota di credito ${documentName(note)}, poi rileva il rimborso.`);
}

/**
 * Starts with a space because it is joined directly to the end of a sentence.
 */
const beforeTheNote =
  " Se l'operazione e precedente alla nota di credito che lo riduce, indica la data in cui e avvenuta.";

/**
 * Takes the residual with its sign and compares its size. An amount of 250 against -200 is refused
 * with the 200 left to refund; the remedy is added only when the residual is not below zero.
 */
export function assertWithinResidual(amount: number, residual: number, remedy = ""): void {
  if (!exceeds(amount, Math.abs(residual))) return;
  throw new Error(
    residual < 0
      ? `L'importo supera quanto resta da rimborsare (${formatEuro(-residual)}).`
      : `L'importo supera il residuo della fattura (${formatEuro(residual)}).${remedy}`,
  );
}

export function assertNotLinkedNote(invoice: Invoice): void {
  if (!creditsAnother(invoice)) return;
  throw new Error(
    "La nota di credito rettifica la partita originaria: collegala alla fattura di origine e regola il saldo residuo di quella fattura.",
  );
}

/** Whether money can come in or go out through an account. */
export function isFinancialAccount(data: Snapshot, accountCode: string): boolean {
  return reading(data.accounts).some(({ code, nature }) => code === accountCode && nature === "attivo");
}

export function assertFinancialAccount(data: Snapshot, accountCode: string): void {
  if (isFinancialAccount(data, accountCode)) return;
  // Looked up again only to choose the message: an unknown account, or a known one of the wrong
  // kind.
  const isKnown = reading(data.accounts).some(({ code }) => code === accountCode);
  throw new Error(
    isKnown
      ? "Per un incasso o pagamento seleziona un conto finanziario di banca o cassa."
      : `Il conto ${accountCode} non esiste nel piano dei conti.`,
  );
}

function assertInstallmentOpen(
  data: Snapshot,
  invoice: Invoice,
  installmentId: string,
  amount: number,
  openOfInvoice: number,
): void {
  if (!invoice.installments.some(({ id }) => id === installmentId)) {
    throw new Error("La rata selezionata non esiste piu. Ricarica i dati e riprova.");
  }
  // Uses the open amount found by settleInvoice, so the instalment and the whole invoice are
  // measured against the same figure.
  const parts = openInstallments(invoice, settledAmounts(data, invoice.id), openOfInvoice);
  // An instalment that is not among the open ones counts as zero and is reported as already
  // settled.
  const residual = parts.find(({ id }) => id === installmentId)?.open ?? 0;
  if (residual <= 0) throw new Error("La rata selezionata risulta gia saldata.");
  if (exceeds(amount, residual)) {
    throw new Error(`L'importo supera il residuo della rata (${formatEuro(residual)}).`);
  }
}
