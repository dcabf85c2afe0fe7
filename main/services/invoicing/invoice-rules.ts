import type {
  Company,
  Invoice,
  InvoiceDraftPayload,
  InvoiceInstallment,
  InvoiceLine,
  InvoicePensionFund,
  InvoiceWithholding,
  Snapshot,
} from "../../../shared/contracts";
import { isValidIsoDate } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import {
  acceptsNotes,
  integratesPurchase,
  isFlatRateInvoice,
  isOwnDocument,
  numericInvoiceSequence,
  paymentReasonRefusal,
} from "../../../shared/invoices";
import { ascending } from "../../../shared/lists";
import { agree, exceeds, isAmount, isPercentage, roundMoney, sumMoney } from "../../../shared/money";
import { filledText } from "../../../shared/text";
import { reading } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import { withReplaced } from "../accounting/settlement";

// What the editor sends

export function validateInvoicePayload(payload: InvoiceDraftPayload): void {
  const { issueDate, dueDate, lines, installments = [], withholding, pensionFund } = payload;
  if (!payload.customerId) throw new Error("Cliente obbligatorio.");
  if (!issueDate || !dueDate) throw new Error("Date obbligatorie.");
  if (!isValidIsoDate(issueDate)) throw new Error("Data emissione non valida. Usa il formato AAAA-MM-GG.");
  if (!isValidIsoDate(dueDate)) throw new Error("Data scadenza non valida. Usa il formato AAAA-MM-GG.");
  if (dueDate < issueDate) throw new Error("La scadenza non puo precedere la data di emissione.");
  if (!lines?.length) throw new Error("Inserisci almeno una riga fattura.");

  lines.forEach(validateLine);
  installments.forEach((installment, index) => {
    validateInstallment(installment, index + 1, issueDate);
  });
  if (withholding) validateWithholding(withholding);
  if (pensionFund) validatePensionFund(pensionFund);
}

function validateLine({ description, quantity, unitPrice, vatRate, vatNature }: Omit<InvoiceLine, "id">): void {
  if (!filledText(description)) throw new Error("Ogni riga deve avere una descrizione.");
  if (!(quantity > 0)) throw new Error("La quantita deve essere positiva.");
  if (!isAmount(unitPrice)) throw new Error("Il prezzo non puo essere negativo.");
  if (!isPercentage(vatRate)) throw new Error("Aliquota IVA non valida.");
  if (vatRate === 0 && !vatNature) throw new Error("Le righe con aliquota IVA 0 richiedono una natura IVA.");
  if (vatRate > 0 && vatNature) throw new Error("La natura IVA va indicata solo per righe con aliquota IVA 0.");
}

function validateInstallment({ dueDate, amount }: Omit<InvoiceInstallment, "id">, n: number, issueDate: string): void {
  if (!isValidIsoDate(dueDate)) throw new Error(`La data della rata ${n} non e valida.`);
  if (dueDate < issueDate) throw new Error(`La rata ${n} non puo scadere prima dell'emissione.`);
  if (!(amount > 0)) throw new Error(`L'importo della rata ${n} deve essere maggiore di zero.`);
}

function validateWithholding(withholding: InvoiceWithholding): void {
  const { type, amount, paymentReason } = withholding;
  if (!/^RT0[1-6]$/.test(type)) throw new Error("Tipo ritenuta non valido.");
  if (!hasTaxableBase(withholding)) throw new Error("Imponibile e aliquota della ritenuta devono essere positivi.");
  if (!agree(amount, shareOf(withholding))) {
    throw new Error("L'importo della ritenuta non coincide con imponibile e aliquota.");
  }
  const refusal = paymentReasonRefusal(paymentReason);
  if (refusal) throw new Error(refusal);
}

function validatePensionFund(fund: InvoicePensionFund): void {
  if (!/^TC(?:0[1-9]|1\d|2[0-2])$/.test(fund.fundType)) throw new Error("Tipo cassa previdenziale non valido.");
  if (!hasTaxableBase(fund)) throw new Error("Imponibile e aliquota della cassa previdenziale devono essere positivi.");
  if (!agree(fund.contributionAmount, shareOf(fund))) {
    throw new Error("Il contributo previdenziale non coincide con imponibile e aliquota.");
  }
  if (!(fund.vatRate > 0) && !fund.vatNature) throw new Error("La cassa con IVA 0 richiede una natura IVA.");
  if (fund.vatRate > 0 && fund.vatNature) {
    throw new Error("La natura IVA della cassa e ammessa solo con aliquota 0.");
  }
}

type Share = Pick<InvoiceWithholding, "taxableAmount" | "rate">;

function hasTaxableBase({ taxableAmount, rate }: Share): boolean {
  return taxableAmount > 0 && rate > 0 && rate <= 100;
}

function shareOf({ taxableAmount, rate }: Share): number {
  return (taxableAmount * rate) / 100;
}

// Instalments

/** The payment plan by due date; without a requested one the whole amount falls due at once. */
export function normalizeInvoiceInstallments(
  requested: readonly Omit<InvoiceInstallment, "id">[] | undefined,
  invoiceId: string,
  issueDate: string,
  fallbackDueDate: string,
  amountDue: number,
): InvoiceInstallment[] {
  const plan = requested?.length ? requested : [{ dueDate: fallbackDueDate, amount: amountDue }];
  const installments = plan
    .map(({ dueDate, amount }, index) => ({
      id: `${invoiceId}-rata-${index + 1}`,
      dueDate,
      amount: roundMoney(amount),
    }))
    .sort(ascending(({ dueDate }) => dueDate));

  installments.forEach((installment, index) => {
    validateInstallment(installment, index + 1, issueDate);
  });
  const sum = sumMoney(installments, ({ amount }) => amount);
  if (agree(sum, amountDue)) return installments;
  throw new Error(
    `Il totale delle rate (${formatEuro(sum)}) deve coincidere con il netto da pagare (${formatEuro(amountDue)}).`,
  );
}

/** The plan of a document that owes its party nothing. */
export function nothingToPay(invoiceId: string, dueDate: string): InvoiceInstallment[] {
  return [{ id: `${invoiceId}-rata-1`, dueDate, amount: 0 }];
}

// Numbering

/** Every issued document of the year counts, drafts, notes and imported ones too. */
export function nextInvoiceNumber(data: Snapshot, companyId: string, year: number): number {
  let highest = 0;
  for (const invoice of recordsOfCompany(data.invoices, companyId)) {
    if (invoice.year !== year || !isOwnDocument(invoice)) continue;
    highest = Math.max(highest, numericInvoiceSequence(invoice.number, year));
  }
  return highest + 1;
}

/** Under the flat rate only integrations bear VAT. */
export function assertVatOfRegime(
  company: Company,
  document: Parameters<typeof isFlatRateInvoice>[1] & Pick<InvoiceDraftPayload, "lines" | "pensionFund">,
): void {
  if (integratesPurchase(document) || !isFlatRateInvoice(company, document)) return;
  const { lines, pensionFund } = document;
  if (!pensionFund?.vatRate && lines.every(({ vatRate }) => vatRate === 0)) return;
  throw new Error(
    "Regime forfettario: non creare fatture con IVA ordinaria. Usa aliquota 0 con natura IVA coerente e fai verificare il testo normativo al professionista.",
  );
}

// Credit and debit notes

/** The invoice that a note corrects, looked up in its own company. */
export function originInvoice(data: Snapshot, companyId: string, originId: string | undefined): Invoice | undefined {
  if (!originId) return undefined;
  return reading(data.invoices).find((invoice) => invoice.id === originId && invoice.companyId === companyId);
}

export function assertAdjustmentOriginState(origin: Invoice): void {
  if (acceptsNotes(origin)) return;
  throw new Error(
    "La fattura originaria deve risultare inviata allo SDI e non scartata prima di emettere una nota collegata.",
  );
}

/** All credit notes together take back at most what the origin invoice charged. */
export function assertCreditNoteCapacity(
  data: Snapshot,
  origin: Invoice,
  amount: number,
  excludeInvoiceId?: string,
): void {
  const invoices = reading(data.invoices);
  const corrected = new Set<string | undefined>(withReplaced({ invoices }, origin.id));
  const notes = invoices.filter(
    ({ id, companyId, type, relatedInvoiceId, state }) =>
      corrected.has(relatedInvoiceId) &&
      companyId === origin.companyId &&
      type === "TD04" &&
      id !== excludeInvoiceId &&
      state !== "archiviata" &&
      state !== "scartata",
  );
  const existing = sumMoney(
    notes,
    ({ totale, otherCredits = [] }) => Math.abs(totale) - sumMoney(otherCredits, (one) => one.amount),
  );
  const maximum = Math.abs(origin.totale);
  if (!exceeds(existing + Math.abs(amount), maximum)) return;
  const residual = Math.max(0, roundMoney(maximum - existing));
  throw new Error(
    `Le note di credito collegate supererebbero il totale della fattura originaria (${formatEuro(maximum)}). Residuo rettificabile: ${formatEuro(residual)}.`,
  );
}
