import { invoicePayableAmount } from "../../../shared/amounts";
import type { Commands, Invoice, Scope, Snapshot } from "../../../shared/contracts";
import { canBeCorrectedBy, documentName, isAdjustmentNote, namesItsInvoice } from "../../../shared/invoices";
import { descending } from "../../../shared/lists";
import { roundMoney } from "../../../shared/money";
import { reading, recordById } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import { invoiceResidual } from "../accounting/settlement";
import { requireInvoice } from "../common/company-scope";
import { assertCreditNoteCapacity, originInvoice } from "./invoice-rules";

// Which invoice a note corrects that was written elsewhere.

type Referring = Pick<
  Invoice,
  "cycle" | "customerId" | "type" | "issueDate" | "relatedInvoiceNumber" | "relatedInvoiceDate"
>;

/** The invoice that a document names. Where it gives no date, numbers come again every year: the last before it counts. */
export function namedInvoice(invoices: Invoice[], document: Referring): Invoice | undefined {
  return invoices.filter((invoice) => isNamedBy(invoice, document)).sort(descending(({ issueDate }) => issueDate))[0];
}

function isNamedBy(invoice: Invoice, document: Referring): boolean {
  const { relatedInvoiceNumber: number, relatedInvoiceDate: date } = document;
  return (
    number !== undefined &&
    invoice.number === number &&
    invoice.cycle === document.cycle &&
    invoice.customerId === document.customerId &&
    !invoice.withdrawal &&
    (date ? invoice.issueDate === date : invoice.issueDate <= document.issueDate) &&
    !(isAdjustmentNote(document) && isAdjustmentNote(invoice))
  );
}

/**
 * Shares a credit note out among the invoices that it names: as its lines say, else each in turn up to what is open of it.
 * What is left over belongs to the first that is known.
 */
function shareCredit(draft: Snapshot, noteId: string, invoices: Invoice[]): void {
  const note = recordById(draft.invoices, noteId)!;
  const document = reading(note);
  const { relatedInvoiceNumber, relatedInvoiceDate, otherCredits = [] } = document;
  if (document.type !== "TD04" || otherCredits.length === 0 || !relatedInvoiceNumber) return;
  const known = invoices.filter(({ id }) => id !== noteId);
  const data = { ...reading(draft), invoices: known };
  const ofOthers = otherCredits.every(({ share }) => share !== undefined)
    ? otherCredits.reduce((sum, { share = 0 }) => sum + share, 0)
    : undefined;
  const first = {
    number: relatedInvoiceNumber,
    date: relatedInvoiceDate,
    share: ofOthers === undefined ? undefined : 1 - ofOthers,
  };
  const named = [first, ...otherCredits].map(({ number, date, share }) => {
    const reference = { ...document, relatedInvoiceNumber: number, relatedInvoiceDate: date };
    return { number, date, share, invoice: namedInvoice(known, reference) };
  });
  const related = named.find(({ invoice }) => invoice) ?? named[0]!;
  const openOf = (invoice: Invoice | undefined) => (invoice ? Math.max(0, invoiceResidual(data, invoice)) : 0);
  const whole = invoicePayableAmount(document);
  let left = Math.max(0, roundMoney(whole - openOf(related.invoice)));
  Object.assign(note, {
    relatedInvoiceId: related.invoice?.id,
    relatedInvoiceNumber: related.number,
    relatedInvoiceDate: related.date,
    otherCredits: named
      .filter((one) => one !== related)
      .map(({ invoice, share, ...reference }) => {
        const amount = share === undefined ? Math.min(openOf(invoice), left) : roundMoney(whole * share);
        left = roundMoney(left - amount);
        return { ...reference, share, invoiceId: invoice?.id, amount };
      }),
  } satisfies Partial<Invoice>);
}

/** Notes often come before the invoice that they correct, and what was withdrawn may be imported again. */
export function linkWaitingNotes(draft: Snapshot, imported: Invoice[]): void {
  for (const invoice of imported) {
    const waiting = recordsOfCompany(draft.invoices, invoice.companyId).filter((document) => {
      if (!isNamedBy(invoice, document)) return false;
      if (isAdjustmentNote(document) && !document.relatedInvoiceId) return true;
      return recordById(reading(draft.invoices), document.relatedInvoiceId)?.withdrawal !== undefined;
    });
    for (const { id } of waiting) recordById(draft.invoices, id)!.relatedInvoiceId = invoice.id;
  }
  for (const { id, otherCredits = [] } of ofCompanies(draft, imported)) {
    if (otherCredits.some(({ invoiceId }) => !invoiceId) || imported.some((one) => one.id === id)) {
      shareCredit(draft, id, reading(draft.invoices));
    }
  }
}

function ofCompanies(draft: Snapshot, imported: Invoice[]): Invoice[] {
  return recordsOfCompany(reading(draft.invoices), imported[0]?.companyId ?? "");
}

/** What refers to an invoice that is withdrawn goes over to its double, if there is one. */
export function leaveWithdrawn(draft: Snapshot, withdrawn: Invoice): void {
  const others = recordsOfCompany(reading(draft.invoices), withdrawn.companyId).filter(({ id }) => id !== withdrawn.id);
  for (const document of others.filter(({ relatedInvoiceId }) => relatedInvoiceId === withdrawn.id)) {
    const double = namedInvoice(others, document);
    // Without a purchase an integration would be one itself.
    if (double || isAdjustmentNote(document)) recordById(draft.invoices, document.id)!.relatedInvoiceId = double?.id;
  }
  for (const { id, otherCredits } of others) if (otherCredits) shareCredit(draft, id, others);
}

/** Says by hand which invoice a note corrects, where the note itself doesn't, or that it corrects none. */
export function linkNote(
  draft: Snapshot,
  scope: Scope,
  { invoiceId, relatedInvoiceId }: Commands["invoice.linkNote"]["payload"],
): Invoice {
  const note = requireInvoice(draft, invoiceId, scope);
  if (!isAdjustmentNote(note)) throw new Error("Si collegano solo le note di credito e di debito.");
  const linked = originInvoice(draft, note.companyId, note.relatedInvoiceId);
  if (linked && namesItsInvoice(note, linked)) {
    throw new Error(`La nota cita la fattura ${documentName(linked)}: il collegamento non si cambia.`);
  }
  if (relatedInvoiceId) {
    const origin = originInvoice(draft, note.companyId, relatedInvoiceId);
    if (!origin || !canBeCorrectedBy(origin, note)) {
      throw new Error("Scegli una fattura della stessa controparte, emessa o ricevuta e non scartata.");
    }
    if (note.type === "TD04") assertCreditNoteCapacity(draft, reading(origin), note.totale, note.id);
  }
  note.relatedInvoiceId = relatedInvoiceId || undefined;
  delete note.otherCredits;
  note.updatedAt = new Date().toISOString();
  return note;
}
