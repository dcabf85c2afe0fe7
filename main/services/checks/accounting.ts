/*
 * Looks for mistakes in a company's journal and for places where journal and invoices disagree.
 * checkAccounting first sorts the movements that name an invoice into postings and settlements and
 * builds lookups by id, which the checks below share. The findings then come from three sides: a
 * movement by itself, the movements gathered under one invoice, and an invoice against the
 * movement it points to. Nothing is corrected here; the findings only describe what to do.
 */
import {
  deductedVat,
  invoicePayableAmount,
  isInvoiceSettlementMovement,
  linePrice,
  sidesOf,
} from "../../../shared/amounts";
import type { AccountingMovement, Company, Invoice, LedgerAccount } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import {
  addsOnlyVat,
  creditsAnother,
  documentName,
  integratesPurchase,
  isFlatRateInvoice,
  isRejected,
} from "../../../shared/invoices";
import { groupBy } from "../../../shared/lists";
import { differs, exceeds, roundMoney, sumMoney } from "../../../shared/money";
import { remembered } from "../../../shared/remember";
import { standing } from "../../../shared/reversal";
import { isToPost } from "../../../shared/vat";
import { recordsById } from "../../storage/remember";
import { paidAmount, settledInvoices } from "../accounting/settlement";
import { accountCodes } from "../common/accounts";
import type { Check, Finding } from "./check";

/** Whether the journal is sound, and in step with the invoices. */
export const checkAccounting: Check = (data, company) => {
  const { accounts, movements, invoices } = data;
  // Movements without lines are left out because checkMovements reports them already, and they
  // would otherwise count as a second posting of their invoice.
  const ofInvoices = standing(movements).filter(({ lines, invoiceId }) => lines.length > 0 && invoiceId);
  // A movement knows only the id of its invoice, so the rejected ones are gathered as ids. Their
  // postings don't count as duplicates.
  const refused = new Set(invoices.filter(isRejected).map(({ id }) => id));
  const postings = groupBy(
    ofInvoices.filter((movement) => !isInvoiceSettlementMovement(movement) && !refused.has(movement.invoiceId!)),
    ({ invoiceId }) => invoiceId!,
  );
  // Rejected invoices are not filtered out here: checkSettlements skips them itself, once it knows
  // that the invoice exists.
  const settlements = groupBy(ofInvoices.filter(isInvoiceSettlementMovement), ({ invoiceId }) => invoiceId!);
  const known = recordsById(invoices);
  // Holds reversed movements too, unlike ofInvoices, so an invoice that still points to one isn't
  // reported as having a missing link.
  const journal = recordsById(movements);
  const settled = recordsById(settledInvoices(data, company.id));
  // A note is settled with its invoice.
  const paidOn = (invoice: Invoice) =>
    creditsAnother(invoice) ? paidAmount(data, invoice.id) : (settled.get(invoice.id)?.paid ?? 0);
  return [
    ...checkMovements(accounts, movements),
    ...[...postings].flatMap(([invoiceId, posted]) => checkPostings(invoiceId, posted)),
    ...[...settlements].flatMap(([invoiceId, own]) => checkSettlements(known.get(invoiceId), own, paidOn)),
    ...invoices.flatMap((invoice) => checkInvoice(company, invoice, journal)),
  ];
};

// Movements

/** An invoice that changes says nothing of them. */
const checkMovements = remembered((accounts: LedgerAccount[], movements: AccountingMovement[]): Finding[] => {
  // Built once for the whole journal, as the codes are looked up for each line.
  const chart = accountCodes(accounts);
  return movements.flatMap((movement) => checkMovement(movement, chart));
});

function checkMovement({ id, description, lines }: AccountingMovement, chart: ReadonlySet<string>): Finding[] {
  const entity = { entityType: "movement", entityId: id, severity: "critical" } as const;
  // Has to come first: without lines both sides are zero, so the movement would balance and pass
  // the tests below.
  if (lines.length === 0) {
    return [
      {
        ...entity,
        title: "Movimento senza righe",
        detail: "La scrittura contabile non contiene righe Dare/Avere.",
        impact: "La prima nota non e verificabile.",
        action: "Correggi o elimina il movimento.",
      },
    ];
  }
  const findings: Finding[] = [];
  const { debit, credit } = sidesOf(lines);
  // Doesn't end the check, because the lines can show which one is at fault.
  if (differs(debit, credit)) {
    findings.push({
      ...entity,
      title: "Prima nota non quadrata",
      detail: `Movimento ${description}: Dare ${formatEuro(debit)}, Avere ${formatEuro(credit)}.`,
      impact: "Bilancio, IVA e controllo non sono affidabili finche la scrittura non quadra.",
      action: "Apri la contabilita e correggi le righe.",
    });
  }
  // Findings are made per line, so an unknown account used on three lines of a movement is
  // reported three times.
  for (const line of lines) {
    if (!chart.has(line.accountCode)) {
      findings.push({
        ...entity,
        title: "Conto non presente",
        detail: `Il conto ${line.accountCode} non esiste nel piano dei conti.`,
        impact: "La classificazione contabile puo finire fuori bilancio.",
        action: "Crea il conto o correggi la scrittura.",
      });
    }
    // Needed beside the balance: a single line with 100 on both sides balances and is still wrong.
    // A line with zero on both sides passes.
    if (line.debit < 0 || line.credit < 0 || (line.debit > 0 && line.credit > 0)) {
      findings.push({
        ...entity,
        title: "Riga Dare/Avere incoerente",
        detail: "Una riga deve avere importi positivi e stare solo in Dare oppure solo in Avere.",
        impact: "La quadratura puo risultare formalmente errata.",
        action: "Correggi la riga contabile.",
      });
    }
  }
  return findings;
}

// What movements say of an invoice

function checkPostings(invoiceId: string, postings: AccountingMovement[]): Finding[] {
  // Settlements were sorted out before, so an invoice with one posting and two payments has a
  // single entry here and passes.
  if (postings.length < 2) return [];
  return [
    {
      severity: "critical",
      title: "Fattura registrata piu volte",
      detail: `La fattura ha ${postings.length} movimenti contabili collegati.`,
      impact: "Ricavi/costi e IVA potrebbero essere duplicati.",
      action: "Tieni un solo movimento collegato alla fattura.",
      entityType: "invoice",
      entityId: invoiceId,
    },
  ];
}

function checkSettlements(
  invoice: Invoice | undefined,
  settlements: AccountingMovement[],
  paidOn: (invoice: Invoice) => number,
): Finding[] {
  // One finding covers the whole group and is tied to its first movement. A group exists only
  // because some movement named the invoice, so the first element is there.
  if (!invoice) {
    return [
      {
        severity: "critical",
        title: "Incasso o pagamento senza fattura",
        detail: `${settlements.length} scritture finanziarie puntano a una fattura inesistente.`,
        impact: "Partitario, aging e riconciliazione bancaria non sono attendibili.",
        action: "Collega le scritture alla fattura corretta o stornale.",
        entityType: "movement",
        entityId: settlements[0]!.id,
      },
    ];
  }
  // What a note has credited since is no mistake: it stands among the open items until it is paid back.
  const paid = paidOn(invoice);
  // Without the floor, an invoice with a payable of -50 and nothing paid would count as overpaid,
  // since 0 exceeds -50.
  const payable = Math.max(0, invoicePayableAmount(invoice));
  // Paying exactly what is due is fine: with a payable of 100, a paid 100 passes and 120 is
  // reported.
  if (isRejected(invoice) || !exceeds(paid, payable)) return [];
  return [
    {
      severity: "critical",
      title: "Incasso o pagamento superiore al residuo",
      detail: `La fattura ${documentName(invoice)} ammonta a ${formatEuro(payable)}, ma le scritture finanziarie totalizzano ${formatEuro(paid)}.`,
      impact: "Partitario cliente/fornitore, banca e aging risultano sovraregolati.",
      action: "Verifica incassi e pagamenti: storna la scrittura sbagliata o registra il rimborso dell'eccedenza.",
      entityType: "invoice",
      entityId: invoice.id,
    },
  ];
}

// What an invoice says of its movement

export const unpostedInvoice = "Fattura registrabile non contabilizzata";

function checkInvoice(
  company: Company,
  invoice: Invoice,
  journal: ReadonlyMap<string | undefined, AccountingMovement>,
): Finding[] {
  const number = documentName(invoice);
  const entity = { entityType: "invoice", entityId: invoice.id } as const;
  // An invoice still to be posted gets this warning alone, as there is no movement to compare it
  // with.
  if (isToPost(company, invoice)) {
    return [
      {
        severity: "warning",
        title: unpostedInvoice,
        detail: `La fattura ${number} puo entrare in prima nota ma non ha ancora movimento.`,
        impact: "Bilancio e mastri non includono ancora il documento.",
        action: "Registra la fattura in contabilita.",
        ...entity,
      },
    ];
  }
  // Neither due for posting nor linked to a movement, so the journal has nothing to answer for.
  if (!invoice.accountingMovementId) return [];
  const movement = journal.get(invoice.accountingMovementId);
  if (!movement) {
    return [
      {
        severity: "critical",
        title: "Collegamento prima nota mancante",
        detail: `La fattura ${number} punta a un movimento inesistente.`,
        impact: "La fattura risulta registrata ma non esiste la scrittura.",
        action: "Rigenera o correggi la registrazione.",
        ...entity,
      },
    ];
  }
  const { debit, credit } = sidesOf(movement.lines);
  // Both sides are held against the same amount, so a movement that balances is still reported if
  // it balances at the wrong figure.
  const expected = postedAmount(invoice, isFlatRateInvoice(company, invoice));
  if (!differs(debit, expected) && !differs(credit, expected)) return [];
  return [
    {
      severity: "critical",
      title: "Movimento non coerente con fattura",
      detail: `Fattura ${number} totale ${formatEuro(invoice.totale)}, movimento Dare/Avere ${formatEuro(debit)} / ${formatEuro(credit)}.`,
      impact: "Bilancio e scadenziario possono riportare importi errati.",
      action: "Storna e rigenera la scrittura contabile.",
      ...entity,
    },
  ];
}

/** What the posting of an invoice moves: its total, and on both sides what is below zero. */
function postedAmount(invoice: Invoice, flatRate: boolean): number {
  // An amount below zero moves to the opposite side as a positive one, so both sides grow beyond
  // the total. With lines of 100 and -20, VAT of 17.60 and a total of 97.60, the customer's 97.60
  // and the 20 stand against 100 and 17.60: 117.60 on both sides.
  const { totale, imposta, lines, discount = 0, cycle } = invoice;
  const prices = lines.map((line) => linePrice(invoice, line, flatRate));
  // Under the flat rate VAT has no part of its own in the posting; on a purchase only the deducted
  // part counts.
  const vat = flatRate ? 0 : cycle === "passiva" ? deductedVat(invoice) : imposta;
  const charged = addsOnlyVat(invoice) ? imposta : totale;
  const owed = integratesPurchase(invoice) ? [invoicePayableAmount(invoice), imposta] : [];
  // Subtracting the negative amounts adds them to the total. A discount is stored as a positive
  // number, hence its sign is turned: with a line of 100, VAT of 19.80, a discount of 10 and a
  // total of 109.80, the result is 119.80.
  return roundMoney(charged - sumMoney([...prices, vat, -discount, ...owed], (amount) => Math.min(0, amount)));
}
