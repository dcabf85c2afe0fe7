/*
 * Finds the invoice that a credit note, debit note or integration refers to and keeps that link
 * right as documents are imported, withdrawn or linked by hand. Matching goes by number, party,
 * cycle and date in isNamedBy; namedInvoice picks the latest match. Credit notes that name several
 * invoices are shared out by shareCredit, which is run again whenever the known invoices change.
 * Linking an integration to the supplier's document does more than set an id: passToSupplier
 * reverses the posting, moves payments and assets over and posts both documents again. Lookups go
 * through reading, changes through recordById on the draft.
 */
import {
  calculateTotals,
  invoiceLineTaxable,
  invoicePayableAmount,
  isInvoiceSettlementMovement,
} from "../../../shared/amounts";
import type { Commands, Invoice, InvoiceLine, Scope, Snapshot } from "../../../shared/contracts";
import { integrationLinks } from "../../../shared/integrations";
import {
  canBeCorrectedBy,
  documentName,
  isAdjustmentNote,
  isOwnDocument,
  namesItsInvoice,
  standsAlone,
} from "../../../shared/invoices";
import { descending } from "../../../shared/lists";
import { differs, roundMoney } from "../../../shared/money";
import { standing } from "../../../shared/reversal";
import { reading, recordById } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import { postAccounting } from "../accounting/posting";
import { assertMayCorrect, takeBack } from "../accounting/reversals";
import { invoiceResidual } from "../accounting/settlement";
import { requireInvoice } from "../common/company-scope";
import { assertCreditNoteCapacity, nothingToPay, originInvoice } from "./invoice-rules";

// Which invoice a note corrects that was written elsewhere.

type Referring = Pick<
  Invoice,
  "cycle" | "customerId" | "type" | "issueDate" | "relatedInvoiceNumber" | "relatedInvoiceDate"
>;

/** The invoice that a document names. Where it gives no date, numbers come again every year: the last before it counts. */
export function namedInvoice(invoices: Invoice[], document: Referring): Invoice | undefined {
  // A document of 2024-03-10 that names number 12 without a date passes over the 12 of 2024-06-01,
  // which is later than itself, and takes the one of 2024-01-15 before the one of 2023-02-01. The
  // filter returns a new array, so sorting leaves the caller's list in its order.
  return invoices.filter((invoice) => isNamedBy(invoice, document)).sort(descending(({ issueDate }) => issueDate))[0];
}

/**
 * Without a number nothing matches. Withdrawn invoices are left out, and a note can't correct
 * another note, though an integration may name one.
 */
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
  // The note is taken out of the list and of the data for the residuals, so that what is open of
  // each invoice is computed without this note.
  const known = invoices.filter(({ id }) => id !== noteId);
  const data = { ...reading(draft), invoices: known };
  // Shares count as complete when all the other credits have one; the first then gets the rest, as
  // with 0.3 and 0.2 leaving 0.5. If one is missing, the first has no share and goes by what is
  // open.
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
  // If the first invoice isn't known but a later one is, the two change roles: the known one
  // becomes the related invoice and the first moves into otherCredits with its number, date and
  // share. A later run still gets the same shares, because the related one is again 1 minus the
  // others.
  const related = named.find(({ invoice }) => invoice) ?? named[0]!;
  const openOf = (invoice: Invoice | undefined) => (invoice ? Math.max(0, invoiceResidual(data, invoice)) : 0);
  const whole = invoicePayableAmount(document);
  // What the related invoice can't absorb is passed on. For a note of 100 with 60 open on the
  // related invoice and 30 and 50 on the next two, 40 is left: they get 30 and 10. The related
  // invoice has no amount of its own; it is what the others don't take.
  let left = Math.max(0, roundMoney(whole - openOf(related.invoice)));
  Object.assign(note, {
    relatedInvoiceId: related.invoice?.id,
    relatedInvoiceNumber: related.number,
    relatedInvoiceDate: related.date,
    otherCredits: named
      .filter((one) => one !== related)
      .map(({ invoice, share, ...reference }) => {
        // An unknown invoice has nothing open, so without a share it gets 0. Its entry stays
        // without invoiceId, by which linkWaitingNotes recognises that the note must be shared out
        // again.
        const amount = share === undefined ? Math.min(openOf(invoice), left) : roundMoney(whole * share);
        left = roundMoney(left - amount);
        return { ...reference, share, invoiceId: invoice?.id, amount };
      }),
  } satisfies Partial<Invoice>);
}

/** What the integration of a purchase belongs together with, by what it names. */
export function linksOfIntegration(
  invoices: Invoice[],
  document: Referring & Pick<Invoice, "imponibile">,
): ReturnType<typeof integrationLinks> {
  const received = invoices.filter((invoice) => !isOwnDocument(invoice));
  const isCredit = document.imponibile < 0;
  // Received documents come first. A negative taxable amount may also refer to an own document, so
  // for a credit the search is repeated over all invoices.
  const named = namedInvoice(received, document) ?? (isCredit ? namedInvoice(invoices, document) : undefined);
  return integrationLinks(invoices, document, named);
}

/** Notes often come before the invoice that they correct, and what was withdrawn may be imported again. */
export function linkWaitingNotes(draft: Snapshot, scope: Scope, imported: Invoice[]): void {
  for (const invoice of imported) {
    // Two kinds wait: a note without any link, and a document whose linked invoice was withdrawn.
    // A link to an invoice that still stands is left alone. Integrations without a link are
    // handled further down.
    const waiting = recordsOfCompany(draft.invoices, invoice.companyId).filter((document) => {
      if (!isNamedBy(invoice, document)) return false;
      if (isAdjustmentNote(document) && !document.relatedInvoiceId) return true;
      return recordById(reading(draft.invoices), document.relatedInvoiceId)?.withdrawal !== undefined;
    });
    for (const { id } of waiting) recordById(draft.invoices, id)!.relatedInvoiceId = invoice.id;
  }
  const parties = new Set(imported.map(({ customerId }) => customerId));
  // Credits last: they follow the purchase that they lower.
  const integrations = ofCompanies(draft, imported)
    .filter((document) => standsAlone(document) && parties.has(document.customerId))
    .sort(descending(({ imponibile }) => imponibile));
  for (const integration of integrations) linkIntegration(draft, scope, integration);
  // Comes after the integrations, because linking them moves payments from one invoice to another
  // and the shares depend on what is open. The invoices are read anew for the same reason.
  for (const { id, otherCredits = [] } of ofCompanies(draft, imported)) {
    if (otherCredits.some(({ invoiceId }) => !invoiceId) || imported.some((one) => one.id === id)) {
      shareCredit(draft, id, reading(draft.invoices));
    }
  }
}

/** An integration often comes before the document of the supplier that it names. */
function linkIntegration(draft: Snapshot, scope: Scope, integration: Invoice): void {
  applyLinks(draft, scope, integration, linksOfIntegration(othersThan(draft, integration), integration));
}

function othersThan(draft: Snapshot, { id, companyId }: Invoice): Invoice[] {
  return recordsOfCompany(reading(draft.invoices), companyId).filter((one) => one.id !== id);
}

function applyLinks(
  draft: Snapshot,
  scope: Scope,
  integration: Invoice,
  { relatedInvoiceId, creditedInvoiceId }: ReturnType<typeof integrationLinks>,
): void {
  const received = recordById(reading(draft.invoices), relatedInvoiceId);
  // The supplier's document takes precedence over a credited one. If neither is found, nothing
  // changes and the integration goes on waiting.
  if (received) passToSupplier(draft, scope, integration, received);
  else if (creditedInvoiceId) recordById(draft.invoices, integration.id)!.creditedInvoiceId = creditedInvoiceId;
}

/** The supplier's own document takes over what was booked, bought and paid with its integration, which keeps the VAT. */
function passToSupplier(draft: Snapshot, scope: Scope, integration: Invoice, received: Invoice): void {
  // These values are taken before anything is changed: the old lines are needed again for the
  // totals and the accounts, and the old movement for its reversal.
  const { id, dueDate, lines, bolloAmount, pensionFund, accountingMovementId } = integration;
  const posted = recordById(reading(draft.movements), accountingMovementId);
  const reason = `costo e debito sono della fattura ${documentName(received)}`;
  if (posted) takeBack(draft, scope, posted, `Storno fattura ${documentName(integration)}: ${reason}`);
  for (const movement of reading(draft.movements)) {
    if (movement.invoiceId !== id || !isInvoiceSettlementMovement(movement)) continue;
    // The installment belonged to the integration, whose installments are replaced below, so the
    // payment goes over without one.
    Object.assign(recordById(draft.movements, movement.id)!, { invoiceId: received.id, installmentId: undefined });
  }
  for (const match of standing(reading(draft.studioSettlements))) {
    if (match.invoiceId === id) recordById(draft.studioSettlements, match.id)!.invoiceId = received.id;
  }
  for (const asset of reading(draft.fixedAssets)) {
    if (asset.invoiceId === id) recordById(draft.fixedAssets, asset.id)!.invoiceId = received.id;
  }

  // Totals are calculated again from the lines, without discount or stated payment, and nothing
  // remains to be paid: the debt is now on the supplier's document.
  Object.assign(recordById(draft.invoices, id)!, {
    ...calculateTotals(lines, bolloAmount, pensionFund),
    relatedInvoiceId: received.id,
    creditedInvoiceId: undefined,
    discount: undefined,
    statedPayment: undefined,
    amountDue: 0,
    installments: nothingToPay(id, dueDate),
  } satisfies Partial<Invoice>);
  // An integration that was never booked has no posting to replace, so neither document is posted
  // here.
  if (!posted) return;
  // A document that is already booked keeps its own accounts; otherwise it takes those that were
  // chosen on the integration.
  if (!received.accountingMovementId) {
    recordById(draft.invoices, received.id)!.lines = received.lines.map((line) => classifiedAs(lines, line));
  }
  for (const invoiceId of [id, received.id]) postAccounting(draft, scope, { invoiceId });
}

/** The line of an invoice on the account and the centre where its integration had the same. */
function classifiedAs(integrated: InvoiceLine[], line: InvoiceLine): InvoiceLine {
  const amount = Math.abs(invoiceLineTaxable(line));
  // Amounts are compared without sign. With integration lines of 100 on one account and 250 on
  // another, a supplier line of -250 takes the second, while a line of 80 matches none and falls
  // back to the first. An integration without lines leaves the line as it is.
  const same = integrated.find((one) => !differs(Math.abs(invoiceLineTaxable(one)), amount)) ?? integrated[0];
  if (!same) return line;
  const { accountCode, costCenterCode, projectCode } = same;
  return { ...line, accountCode, costCenterCode, projectCode };
}

function ofCompanies(draft: Snapshot, imported: Invoice[]): Invoice[] {
  // The company of the first imported invoice stands for all, so one call has to hold invoices of
  // a single company.
  return recordsOfCompany(reading(draft.invoices), imported[0]?.companyId ?? "");
}

/** What refers to an invoice that is withdrawn goes over to its double, if there is one. */
export function leaveWithdrawn(draft: Snapshot, withdrawn: Invoice): void {
  const others = recordsOfCompany(reading(draft.invoices), withdrawn.companyId).filter(({ id }) => id !== withdrawn.id);
  for (const { id } of others.filter(({ creditedInvoiceId }) => creditedInvoiceId === withdrawn.id)) {
    const document = recordById(draft.invoices, id)!;
    // Searches without the withdrawn invoice. If no other fits, the link is cleared.
    document.creditedInvoiceId = linksOfIntegration(others, reading(document)).creditedInvoiceId;
  }
  for (const document of others.filter(({ relatedInvoiceId }) => relatedInvoiceId === withdrawn.id)) {
    const double = namedInvoice(others, document);
    // Without a purchase an integration would be one itself.
    if (double || isAdjustmentNote(document)) recordById(draft.invoices, document.id)!.relatedInvoiceId = double?.id;
  }
  // Shares and amounts are worked out again without the withdrawn invoice, whose part becomes an
  // entry without invoiceId unless a double is found.
  for (const { id, otherCredits } of others) if (otherCredits) shareCredit(draft, id, others);
}

/** An integration that was written before the invoice arrived names none: its user says to which one it belongs. */
function linkByHand(draft: Snapshot, scope: Scope, integration: Invoice, chosenId: string | undefined): void {
  const chosen = reading(originInvoice(draft, integration.companyId, chosenId));
  if (!chosen || isOwnDocument(chosen) || !canBeCorrectedBy(chosen, integration)) {
    throw new Error("Scegli una fattura ricevuta dallo stesso fornitore.");
  }
  // Asked before linking, because passToSupplier may reverse a posting that already exists.
  assertMayCorrect(draft, scope, integration);
  applyLinks(draft, scope, integration, integrationLinks(othersThan(draft, integration), integration, chosen));
}

/** Says by hand which invoice a note corrects, where the note itself doesn't, or that it corrects none. */
export function linkNote(
  draft: Snapshot,
  scope: Scope,
  { invoiceId, relatedInvoiceId }: Commands["invoice.linkNote"]["payload"],
): Invoice {
  const note = requireInvoice(draft, invoiceId, scope);
  if (standsAlone(note)) {
    // An integration can be given an invoice here but not released from one: linkByHand refuses
    // when none is found.
    linkByHand(draft, scope, reading(note), relatedInvoiceId);
    return note;
  }
  if (!isAdjustmentNote(note)) throw new Error("Si collegano solo le note di credito e di debito.");
  const linked = originInvoice(draft, note.companyId, note.relatedInvoiceId);
  // A link that the note itself states is fixed; one that was set by hand can be changed or
  // removed.
  if (linked && namesItsInvoice(note, linked)) {
    throw new Error(`La nota cita la fattura ${documentName(linked)}: il collegamento non si cambia.`);
  }
  if (relatedInvoiceId) {
    const origin = originInvoice(draft, note.companyId, relatedInvoiceId);
    if (!origin || !canBeCorrectedBy(origin, note)) {
      throw new Error("Scegli una fattura della stessa controparte, emessa o ricevuta e non scartata.");
    }
    // Other notes skip this, since a credit note alone uses up what its invoice can still be
    // credited.
    if (note.type === "TD04") assertCreditNoteCapacity(draft, reading(origin), note.totale, note.id);
  }
  // An empty choice removes the link.
  note.relatedInvoiceId = relatedInvoiceId || undefined;
  // The choice by hand replaces the sharing out. If the other credits stayed, the next shareCredit
  // would overwrite the chosen link.
  delete note.otherCredits;
  note.updatedAt = new Date().toISOString();
  return note;
}
