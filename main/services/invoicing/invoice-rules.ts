import type { Company, Invoice, InvoiceDraftPayload, InvoiceInstallment, Snapshot } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { planRefusal } from "../../../shared/invoice-draft";
import {
  acceptsNotes,
  integratesPurchase,
  isFlatRateInvoice,
  isOwnDocument,
  numericInvoiceSequence,
} from "../../../shared/invoices";
import { ascending } from "../../../shared/lists";
import { exceeds, roundMoney, sumMoney } from "../../../shared/money";
import { reading } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import { withReplaced } from "../accounting/settlement";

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
  const refusal = planRefusal(installments, issueDate, amountDue);
  if (refusal) throw new Error(refusal);
  return installments;
}

/** The plan of a document that owes its party nothing, or gets something back. */
export function nothingToPay(invoiceId: string, dueDate: string, amount = 0): InvoiceInstallment[] {
  return [{ id: `${invoiceId}-rata-1`, dueDate, amount }];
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
