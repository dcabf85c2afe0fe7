/*
 * Lists the invoices of the companies in scope and drafts new ones. Creating one runs through
 * checks of the payload, the party and the origin, then computes lines, totals, links and the
 * amount due, then number and instalments, and at last changes the draft: the invoice is added,
 * the kind of its party updated and a refused predecessor archived. Notes take regime and VAT due
 * from the invoice they correct, while integrations of purchases are booked on the passive side
 * with accounts and shares of their own. Later steps use results of earlier ones, so they cannot
 * be moved freely.
 */
import { randomUUID } from "node:crypto";
import { calculateTotals, partyAmount, withVatByRate, withVatDueOf } from "../../../shared/amounts";
import type {
  CompanySelection,
  Invoice,
  InvoiceCycle,
  InvoiceDraftPayload,
  InvoiceLine,
  InvoiceReference,
  NewestInvoices,
  Queries,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { proposedShare, withShares } from "../../../shared/deductibility";
import { integrationLinks } from "../../../shared/integrations";
import { draftFault } from "../../../shared/invoice-draft";
import {
  acceptsNotes,
  addsOnlyVat,
  compareInvoiceDocumentsNewestFirst,
  integratesPurchase,
  isAdjustmentNote,
  isOwnDocument,
  isToItself,
  isToReplace,
} from "../../../shared/invoices";
import { settledMessage } from "../../../shared/pec";
import { putRecord, reading, recordById } from "../../storage/draft";
import { recordsById, recordsOfCompany } from "../../storage/remember";
import { moveToNewCustomer } from "../accounting/payments";
import { settledAmong } from "../accounting/settlement";
import { assertKnownAccountCodes } from "../common/accounts";
import { existingRecord, primaryCompany, requireInvoice, scopeForCompanySelection } from "../common/company-scope";
import { companyCounterparty, kindWith } from "../common/counterparties";
import { listOverCompanies } from "../common/figures";
import { numberedId } from "../common/numbers";
import {
  assertAdjustmentOriginState,
  assertCreditNoteCapacity,
  assertVatOfRegime,
  nextInvoiceNumber,
  normalizeInvoiceInstallments,
  nothingToPay,
  originInvoice,
} from "./invoice-rules";

const newestFirst = listOverCompanies(
  ({ invoices }: Pick<Snapshot, "invoices">, companyId) => recordsOfCompany(invoices, companyId),
  compareInvoiceDocumentsNewestFirst,
);

export function listInvoices(
  data: Snapshot,
  scope: Scope,
  { companyId, state }: NonNullable<Queries["invoices.list"]["payload"]>,
): Invoice[] {
  // The list is sorted across the chosen companies first, and the filter keeps that order. Without
  // a state the whole list is returned.
  const invoices = newestFirst(data, scopeForCompanySelection(data, scope, companyId));
  return state ? invoices.filter((invoice) => invoice.state === state) : invoices;
}

/** Of each cycle, as many as a page of the list can hold. */
const firstShown = 100;

export function listNewestInvoices(data: Snapshot, scope: Scope, selection: CompanySelection): NewestInvoices {
  const all = listInvoices(data, scope, selection);
  // The two parts are sorted each by itself, but their union is not, hence the second sort. With
  // 150 issued and 30 received invoices, 130 are returned.
  const invoices = [...firstOf(all, "attiva"), ...firstOf(all, "passiva")].sort(compareInvoiceDocumentsNewestFirst);
  // Several invoices may share a customer, so the parties pass through a set. Those that are no
  // longer in the registry drop out.
  const parties = recordsById(data.customers);
  return {
    invoices,
    customers: [...new Set(invoices.map(({ customerId }) => parties.get(customerId)))].filter(
      (party) => party !== undefined,
    ),
    settledInvoices: settledAmong(data, invoices),
  };
}

/**
 * Relies on a list that is already sorted, since it takes the first matches and stops at the
 * limit.
 */
function firstOf(invoices: Invoice[], cycle: InvoiceCycle): Invoice[] {
  const first: Invoice[] = [];
  for (const invoice of invoices) {
    if (first.length === firstShown) break;
    if (invoice.cycle === cycle) first.push(invoice);
  }
  return first;
}

export function getInvoice(data: Snapshot, scope: Scope, { invoiceId }: InvoiceReference): Invoice | undefined {
  return existingRecord(data.invoices, scope, invoiceId);
}

/**
 * Drafts an invoice or a note of the session's first company, with the next number of its year. One that takes the place
 * of a refused invoice belongs to the same company and bears the same number, which was never issued.
 */
export function createInvoice(draft: Snapshot, scope: Scope, payload: InvoiceDraftPayload): Invoice {
  const fault = draftFault(payload);
  if (fault) throw new Error(fault.message);
  // The refused invoice is looked up first because its company decides for which one the new
  // document is drafted.
  const refused = payload.replacesInvoiceId ? refusedInvoice(draft, scope, payload.replacesInvoiceId) : undefined;
  const company = primaryCompany(draft, scope, refused?.companyId);
  const companyId = company.id;
  const party = companyCounterparty(draft, companyId, payload.customerId);
  if (!party) throw new Error("Cliente non trovato per l'azienda selezionata.");
  const origin = originInvoice(draft, companyId, payload.relatedInvoiceId);
  if (isAdjustmentNote(payload)) assertOriginOfNote(origin, payload.customerId);
  // An integration may have an origin as well, but just a note corrects it. Regime and VAT due are
  // therefore taken from here and not from the origin.
  const corrected = isAdjustmentNote(payload) ? origin : undefined;
  const correctsOwn = (corrected && isToItself(corrected)) || undefined;
  const purchase = integratesPurchase(payload);
  const regimeFiscale = corrected?.regimeFiscale;
  // The regime of the corrected invoice replaces one from the payload, so a note is judged by the
  // regime under which its invoice was issued.
  assertVatOfRegime(company, { ...payload, regimeFiscale, relatedInvoiceDate: corrected?.issueDate });
  assertKnownAccountCodes(
    draft,
    payload.lines.map(({ accountCode }) => accountCode),
  );

  const { issueDate, type, withholding, bolloVirtuale = false } = payload;
  const pensionFund = payload.pensionFund && withVatDueOf(corrected, payload.pensionFund);
  // An amount of stamp duty without its flag counts as zero and does not reach the totals.
  const bolloAmount = (bolloVirtuale && payload.bolloAmount) || 0;
  const newLines = payload.lines.map((line) => withVatDueOf(corrected, newLine(line)));
  // Accounts of revenue are cleared for purchases before the lines go on to the VAT calculation
  // and into the invoice.
  const lines = withVatByRate(purchase ? withoutRevenueAccounts(draft, newLines) : newLines, pensionFund);
  const totals = calculateTotals(lines, bolloAmount, pensionFund);
  // The note is not in the draft yet, so the earlier notes can be summed without excluding it. An
  // origin of 1000 with notes of 700 still takes one of 300, but not one of 301.
  if (type === "TD04" && origin) assertCreditNoteCapacity(draft, origin, totals.totale);
  // A taxable amount below zero marks a credit, which may lead to a negative amount due further
  // down.
  const isCredit = totals.imponibile < 0;
  if (purchase && origin) assertReceivedFrom(origin, payload.customerId, isCredit);
  const links = purchase
    ? integrationLinks(recordsOfCompany(reading(draft.invoices), companyId), { ...payload, ...totals }, origin)
    : { relatedInvoiceId: origin?.id };
  // Gathers what decides the amount due. The same object later tells whether the document adds
  // only VAT, so both questions are answered from the same data.
  const charged = {
    type,
    cycle: purchase ? "passiva" : "attiva",
    ...links,
    correctsOwn,
    lines,
    withholding,
    pensionFund,
    ...totals,
  } as const;
  const amountDue = partyAmount(charged);
  if (amountDue < 0 && !isCredit) throw new Error("La ritenuta non puo superare il totale del documento.");

  const year = Number(issueDate.slice(0, 4));
  // The id has to be known before the plan is made, as the ids of the instalments are built from
  // it.
  const { id, number } = numbered(draft, companyId, year, refused);
  // Documents that add only VAT and credits get a single instalment without the check of the plan.
  // Instalments requested in the payload are not used for them.
  const installments =
    addsOnlyVat(charged) || isCredit
      ? nothingToPay(id, payload.dueDate, amountDue)
      : normalizeInvoiceInstallments(payload.installments, id, issueDate, payload.dueDate, amountDue);
  const now = new Date().toISOString();
  // When the refused invoice has no day of refusal, its last update stands in for it. This must be
  // read before the refused invoice is archived, which sets a new update time.
  const invoice: Invoice = {
    id,
    companyId,
    customerId: payload.customerId,
    supplierName: purchase ? party.denominazione : undefined,
    cycle: charged.cycle,
    number,
    year,
    issueDate,
    dueDate: installments.at(-1)?.dueDate ?? payload.dueDate,
    type,
    paymentMode: payload.paymentMode,
    paymentTerms: payload.paymentTerms,
    causale: payload.causale,
    ...links,
    relatedInvoiceNumber: origin?.number,
    relatedInvoiceDate: origin?.issueDate,
    correctsOwn,
    regimeFiscale,
    replacesInvoiceId: refused?.id,
    refusedAt: refused && (refused.refusedAt ?? refused.updatedAt),
    bolloVirtuale,
    bolloAmount,
    installments,
    withholding,
    pensionFund,
    amountDue,
    state: "bozza",
    sdiState: "non_inviata",
    lines,
    ...totals,
    createdAt: now,
    updatedAt: now,
  };
  // The credited invoice, if there is one, is passed on so that the proposed shares can take it
  // into account.
  const credited = recordById(reading(draft.invoices), links.creditedInvoiceId);
  const shareOf = proposedShare(reading(company), reading(draft.accounts), credited);
  const document = purchase ? withShares(invoice, shareOf) : invoice;
  // New documents go to the front of the list, and the object stored is the one that is returned.
  draft.invoices.unshift(document);
  recordById(draft.customers, party.id)!.kind = kindWith(party.kind, purchase ? "fornitore" : "cliente");
  // The predecessor is touched after the new document is in the draft, because the move that
  // follows the archiving works from that document.
  if (refused) {
    archiveRefused(draft, refused);
    moveToNewCustomer(draft, scope, document);
  }
  return document;
}

/** What takes the place of a refused invoice of the same year has its number, too. */
function numbered(
  data: Snapshot,
  companyId: string,
  year: number,
  refused: Invoice | undefined,
): Pick<Invoice, "id" | "number"> {
  // Without a refused invoice the year is undefined and never equal, so a fresh number is taken.
  // The same happens when an invoice refused in 2023 is replaced in 2024.
  if (refused?.year !== year) {
    const number = String(nextInvoiceNumber(data, companyId, year));
    return { id: numberedId("invoice", companyId, year, number), number };
  }
  const { id, number, replacesInvoiceId } = refused;
  // An invoice that was delivered after all may be refused, and replaced, once more.
  const earlier = [id, replacesInvoiceId ?? ""].filter(Boolean);
  // The number is used again, so it can no longer tell the ids apart. The ids of the refused
  // invoice and of the one it replaced are added: if B replaced A and is refused too, its
  // successor C is built from both.
  return { id: numberedId("invoice", companyId, year, number, ...earlier), number };
}

function refusedInvoice(draft: Snapshot, scope: Scope, invoiceId: string): Invoice {
  const invoice = requireInvoice(draft, invoiceId, scope);
  // A refused invoice that has already been replaced does not pass, so one number cannot gain two
  // successors this way.
  if (isToReplace(invoice)) return invoice;
  throw new Error("Si sostituisce una fattura scartata dallo SDI e non ancora sostituita.");
}

/** Nothing is left to do about it, nor about the receipts that say so. */
function archiveRefused(draft: Snapshot, invoice: Invoice): void {
  // As archived, the invoice no longer counts in revenues and VAT, nor among the credit notes that
  // use up an origin.
  invoice.state = "archiviata";
  invoice.updatedAt = new Date().toISOString();
  for (const message of reading(draft.pecMessages)) {
    if (message.linkedInvoiceId === invoice.id) putRecord(draft.pecMessages, settledMessage(message));
  }
}

function assertOriginOfNote(origin: Invoice | undefined, customerId: string): void {
  if (!origin) throw new Error("Seleziona la fattura originaria da rettificare prima di creare la nota.");
  // A note must rest on an issued invoice: correcting another note is refused, as are purchases.
  // The check of the sending state comes last, once the origin is known to be the right kind and
  // of the same customer.
  if (origin.cycle !== "attiva" || isAdjustmentNote(origin)) {
    throw new Error("La nota deve essere collegata a una fattura attiva originaria, non a un'altra nota.");
  }
  if (origin.customerId !== customerId) {
    throw new Error("Il cliente della nota deve coincidere con il cliente della fattura originaria.");
  }
  assertAdjustmentOriginState(origin);
}

/** A credit may also lower a purchase that has only its integration. */
function assertReceivedFrom(origin: Invoice, customerId: string, isCredit: boolean): void {
  // A received invoice may be integrated in either direction. An integration may be the origin
  // just for a credit, and if it accepts notes.
  const isPurchase = !isOwnDocument(origin) || (isCredit && integratesPurchase(origin) && acceptsNotes(origin));
  if (isPurchase && origin.customerId === customerId) return;
  throw new Error("L'integrazione si collega a una fattura ricevuta dallo stesso fornitore.");
}

/** Articles name the account of their sale. */
function withoutRevenueAccounts({ accounts }: Snapshot, lines: InvoiceLine[]): InvoiceLine[] {
  // Just accounts of revenue are collected, so a cost account chosen on the line stays.
  const revenues = new Set(reading(accounts).flatMap(({ code, nature }) => (nature === "ricavo" ? [code] : [])));
  return lines.map((line) =>
    revenues.has(line.accountCode?.trim() ?? "") ? { ...line, accountCode: undefined } : line,
  );
}

/**
 * The fields are copied by name, so anything else that a payload line carries does not reach the
 * stored invoice. The id is always new.
 */
function newLine(line: InvoiceDraftPayload["lines"][number]): InvoiceLine {
  return {
    id: randomUUID(),
    productCode: line.productCode,
    description: line.description,
    quantity: line.quantity,
    unitOfMeasure: line.unitOfMeasure,
    unitPrice: line.unitPrice,
    vatRate: line.vatRate,
    vatNature: line.vatNature,
    vatNorm: line.vatNorm,
    accountCode: line.accountCode,
    costCenterCode: line.costCenterCode,
    projectCode: line.projectCode,
  };
}
