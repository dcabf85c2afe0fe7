// Rules about invoices that both processes apply.

import { chargesNoVat, isFlatRate, type RegimeHistory, taxRegimeOn } from "./companies";
import type { Counterparty, Invoice, InvoiceLine, SdiProviderSettings } from "./contracts";
import { addDaysIso, isValidIsoDate } from "./dates";
import { formatDate } from "./format";
import { descending } from "./lists";
import { remembered } from "./remember";

/** How people name a document: "12/2026". */
export function documentName({ number, year }: Pick<Invoice, "number" | "year">): string {
  return `${number}/${year}`;
}

const typeNames: Record<string, string> = { TD04: "Nota di credito", TD05: "Nota di debito", TD06: "Parcella" };

/** "Fattura 12/2026". */
export function invoiceTitle(invoice: Pick<Invoice, "type" | "number" | "year">): string {
  return `${typeNames[invoice.type] ?? "Fattura"} ${documentName(invoice)}`;
}

/** A credit note (TD04) or a debit note (TD05): it corrects another invoice. */
export function isAdjustmentNote({ type }: Pick<Invoice, "type">): boolean {
  return type === "TD04" || type === "TD05";
}

type Dated = Pick<Invoice, "type" | "issueDate"> &
  Partial<Pick<Invoice, "cycle" | "relatedInvoiceDate" | "regimeFiscale">>;

/** The day whose tax regime holds for a document: a note follows the invoice that it corrects. */
function regimeDay(invoice: Dated): string {
  const follows = invoice.cycle !== "passiva" && isAdjustmentNote(invoice);
  return (follows && invoice.relatedInvoiceDate) || invoice.issueDate;
}

/** The tax regime that a company's own document names. */
export function taxRegimeOf(company: RegimeHistory, invoice: Dated): string {
  return invoice.regimeFiscale ?? taxRegimeOn(company, regimeDay(invoice));
}

/**
 * Whether a document is under the flat rate. One that was issued with VAT on the very day of the change has charged it:
 * that stays owed.
 */
export function isFlatRateInvoice(company: Partial<RegimeHistory> | undefined, invoice: Dated): boolean {
  const { regimeFiscale } = invoice;
  return isFlatRate(company, regimeDay(invoice)) && (!regimeFiscale || chargesNoVat(regimeFiscale));
}

/** More bytes than any file has that the exchange system takes. */
export const largestInvoiceFile = 10 * 1024 * 1024;

/** Whether a note itself says beyond doubt which invoice it corrects. Any other link can be changed by hand. */
export function namesItsInvoice(
  note: Pick<Invoice, "relatedInvoiceNumber" | "relatedInvoiceDate">,
  invoice: Pick<Invoice, "number" | "issueDate">,
): boolean {
  return note.relatedInvoiceNumber === invoice.number && note.relatedInvoiceDate === invoice.issueDate;
}

/** Whether a note from outside may correct an invoice. */
export function canBeCorrectedBy(invoice: Invoice, note: Invoice): boolean {
  return (
    invoice.companyId === note.companyId &&
    invoice.cycle === note.cycle &&
    invoice.customerId === note.customerId &&
    invoice.state !== "bozza" &&
    !isAdjustmentNote(invoice) &&
    isToItself(invoice) === isToItself(note) &&
    !isRejected(invoice)
  );
}

/** The invoice that a document corrects: as a note, or as the integration of a credit. */
export function correctedInvoiceId(
  document: Pick<Invoice, "type" | "relatedInvoiceId" | "creditedInvoiceId">,
): string | undefined {
  return isAdjustmentNote(document) ? document.relatedInvoiceId : document.creditedInvoiceId;
}

/** Only lowers what is open of its invoice. A credit note that names none is a debt of its own. */
export function creditsAnother(document: Parameters<typeof correctedInvoiceId>[0]): boolean {
  return document.type !== "TD05" && Boolean(correctedInvoiceId(document));
}

/**
 * TD16 to TD19 add the VAT to a purchase whose supplier charged none: by reverse charge, or from abroad. Older versions
 * entered some into the journal as sales, which they stay.
 */
export function integratesPurchase({ type, cycle }: Pick<Invoice, "type"> & Partial<Pick<Invoice, "cycle">>): boolean {
  return /^TD1[6-9]$/.test(type) && cycle !== "attiva";
}

/**
 * A company that uses goods itself or gives them away (TD27), or puts its own purchases right (TD21), invoices itself, and
 * so do the notes on these documents.
 */
export function isToItself({
  type,
  cycle,
  correctsOwn,
}: Pick<Invoice, "type"> & Partial<Pick<Invoice, "cycle" | "correctsOwn">>): boolean {
  return cycle === "attiva" && (type === "TD21" || type === "TD27" || correctsOwn === true);
}

/** Written and sent by the company itself: its sales, and what integrates a purchase. */
export function isOwnDocument(invoice: Pick<Invoice, "cycle" | "type">): boolean {
  return invoice.cycle === "attiva" || integratesPurchase(invoice);
}

/**
 * Nobody owes anything for it: the cost and the debt came with the document of the supplier that it integrates, or the
 * company invoices itself.
 */
export function addsOnlyVat(
  invoice: Pick<Invoice, "type" | "relatedInvoiceId"> & Partial<Pick<Invoice, "cycle" | "correctsOwn">>,
): boolean {
  return isToItself(invoice) || (integratesPurchase(invoice) && Boolean(invoice.relatedInvoiceId));
}

/** Integrates a purchase of which no document of the supplier is here: its cost and its debt are its own. */
export function standsAlone(invoice: Invoice): boolean {
  return integratesPurchase(invoice) && !addsOnlyVat(invoice) && !isRejected(invoice);
}

/** What a document changes is a revenue, else a cost. */
export function isRevenue(invoice: Pick<Invoice, "type" | "cycle">): boolean {
  return invoice.cycle === "attiva" && !isToItself(invoice);
}

/** Without its account and its centre an amount is missing in the books, or in the analysis of costs and revenues. */
export function isUnclassified({ accountCode, costCenterCode }: Pick<InvoiceLine, "accountCode" | "costCenterCode">) {
  return !accountCode || !costCenterCode;
}

/** Sent to the exchange system and still standing: only then can a note correct an invoice. */
export function acceptsNotes({ state, sdiState }: Pick<Invoice, "state" | "sdiState">): boolean {
  return ["inviata", "consegnata"].includes(sdiState) && !["bozza", "scartata", "archiviata"].includes(state);
}

/** Documents that exist only for purchases from abroad. */
function needsForeignSupplier(type: string): boolean {
  return /^TD(?:1[789]|28)$/.test(type);
}

/** The codes of public bodies at the exchange system are shorter than all others. */
export function isPublicBody({ codiceSdi }: Partial<Pick<Counterparty, "codiceSdi">>): boolean {
  return codiceSdi?.trim().length === 6;
}

/** Why the exchange system would refuse a document for whom it is exchanged with; nothing when it wouldn't. */
export function partyRefusal(
  { type, cycle = "attiva" }: Pick<Invoice, "type"> & Partial<Pick<Invoice, "cycle">>,
  { paese, codiceSdi }: Pick<Counterparty, "paese" | "codiceSdi">,
): string | undefined {
  if (needsForeignSupplier(type)) {
    if ((paese?.trim().toUpperCase() || "IT") !== "IT") return undefined;
    return `${type} vale solo per acquisti dall'estero: scegli un fornitore estero, o registralo di nuovo indicando il suo Paese.`;
  }
  if (integratesPurchase({ type }) || isToItself({ type, cycle }) || !isPublicBody({ codiceSdi })) return undefined;
  return "Un codice SDI di 6 caratteri e di un ente pubblico: Telvara non emette fatture verso la PA, usa il portale dell'Agenzia.";
}

/** Why a document can't be issued on a day; nothing when it can. */
export function issueDateRefusal({ issueDate }: Pick<Invoice, "issueDate">, today: string): string | undefined {
  if (issueDate <= today) return undefined;
  return `La data del documento e futura: puoi emetterlo dal ${formatDate(issueDate)}.`;
}

/** Still to be issued or sent. A received document is delivered from the start: it waits only for its posting. */
export function isUnfinished({ state, sdiState }: Pick<Invoice, "state" | "sdiState">): boolean {
  return ["bozza", "validata", "xml_generato"].includes(state) && sdiState !== "consegnata";
}

/** An own document that the exchange system has yet to take: not sent, waiting, or refused and to be replaced. */
export function hasOpenExchange(invoice: Invoice): boolean {
  if (!isOwnDocument(invoice) || isReplaced(invoice)) return false;
  return ["non_inviata", "in_coda"].includes(invoice.sdiState) || isToReplace(invoice);
}

/** Its user's turn: issued and never sent, or refused, or the draft that takes the place of a refused one. */
export function isToSend(invoice: Invoice): boolean {
  if (!hasOpenExchange(invoice) || invoice.sdiState === "in_coda") return false;
  return invoice.state !== "bozza" || hasOpenRefusal(invoice);
}

/** Not sent yet, or sent and not answered. */
export function isUndelivered({ sdiState }: Pick<Invoice, "sdiState">): boolean {
  return ["non_inviata", "in_coda", "inviata"].includes(sdiState);
}

type Standing = Pick<Invoice, "state" | "sdiState" | "withdrawal">;

/** Refused by the exchange system or withdrawn, as if it had never been issued. */
export function isRejected({ state, sdiState, withdrawal }: Standing): boolean {
  return state === "scartata" || sdiState === "scartata" || withdrawal !== undefined;
}

/** Refused, and no other invoice has been written in its place: that one archives it. */
export function isToReplace(invoice: Standing): boolean {
  return isRejected(invoice) && invoice.state !== "archiviata";
}

/** A refusal to be dealt with: that of the invoice itself, or of the one in whose place it is being written. */
export function hasOpenRefusal(invoice: Standing & Pick<Invoice, "replacesInvoiceId">): boolean {
  return isToReplace(invoice) || (invoice.state === "bozza" && invoice.replacesInvoiceId !== undefined);
}

/** Refused, and another invoice stands in its place; or withdrawn. */
export function isReplaced(invoice: Standing): boolean {
  return isRejected(invoice) && !isToReplace(invoice);
}

const replacements = remembered(
  (invoices: Invoice[]) => new Map(invoices.map((invoice) => [invoice.replacesInvoiceId, invoice])),
);

/** The invoice that stands in the place of a refused one, or the invoice itself. */
export function standingInvoice(invoices: Invoice[], invoice: Invoice): Invoice {
  let standing = invoice;
  for (let next: Invoice | undefined = invoice; next; next = replacements(invoices).get(next.id)) standing = next;
  return standing;
}

const immediate = new Set(["TD01", "TD02", "TD03", "TD06"]);

/**
 * The last day on which an invoice that isn't sent yet reaches the exchange system in time, as far as it can be told:
 * twelve days from its own, and five from its refusal or that of the one which it replaces.
 */
export function lastDayToSend(invoice: Invoice): string | undefined {
  const { type, issueDate, updatedAt } = invoice;
  const refusedAt = invoice.refusedAt ?? (isToReplace(invoice) ? updatedAt : undefined);
  if (refusedAt) return addDaysIso(refusedAt.slice(0, 10), 5);
  return immediate.has(type) ? addDaysIso(issueDate, 12) : undefined;
}

/**
 * Why its user cannot enter what the exchange system has answered; nothing when he can. What he has entered he can
 * correct until a receipt says it. A refusal may be that of a copy: he can correct it until the invoice that was written
 * in its place is delivered.
 */
export function outcomeBlocker(invoice: Invoice, standing: Invoice): string | undefined {
  const { sdiState, sdiReadBy } = invoice;
  if (isRejected(invoice) && isOwnDocument(invoice)) {
    if (sdiState === "non_inviata") return "Questa fattura non e mai stata inviata allo SDI.";
    if (standing.sdiState !== "consegnata") return undefined;
    return `Lo SDI ha consegnato la fattura ${documentName(standing)}, che vale al suo posto.`;
  }
  if (sdiState === "inviata" || sdiReadBy !== undefined) return undefined;
  return "L'esito si registra per una fattura inviata allo SDI e ancora senza risposta.";
}

/** Why an issued invoice cannot go to the exchange system now; nothing when it can. */
export function sdiQueueBlocker(invoice: Invoice): string | undefined {
  const { state, sdiState } = invoice;
  if (!isOwnDocument(invoice)) return "Solo le fatture attive possono essere inviate allo SDI.";
  if (state === "bozza") return "Emetti la fattura prima dell'invio allo SDI.";
  if (isRejected(invoice)) return "Correggi la fattura scartata prima di ritrasmetterla.";
  if (sdiState === "in_coda" || sdiState === "inviata") return "Invio SDI gia in corso.";
  if (sdiState === "consegnata") return "Fattura gia consegnata.";
  return undefined;
}

/** Whether the channel hands invoices over by itself. Where it doesn't, the exported XML is what the user sends. */
export function sendsAutomatically({ enabled, mode }: Pick<SdiProviderSettings, "enabled" | "mode">): boolean {
  return enabled && mode !== "manuale";
}

/** Why an invoice does not wait for its posting to the journal; nothing when it does. */
export function postingBlocker(invoice: Invoice): string | undefined {
  const { accountingMovementId, state, sdiState } = invoice;
  if (accountingMovementId) return "Fattura gia registrata in contabilita.";
  if (state === "bozza") return "La fattura e ancora in bozza: emetti e invia prima della registrazione.";
  if (invoice.withdrawal) return "La fattura e stata ritirata.";
  if (state === "archiviata") return "La fattura e archiviata.";
  if (isRejected(invoice)) {
    return "La fattura e scartata: correggi il documento prima della registrazione.";
  }
  if (isOwnDocument(invoice) && sdiState === "non_inviata") {
    return "Da completare: invia la fattura allo SDI prima della registrazione contabile.";
  }
  if (!isValidIsoDate(invoice.issueDate)) return "La fattura non ha una data valida.";
  return undefined;
}

/** The place of a number in its year: "0012", "12" and, in 2026, "12/2026" stand for 12, any other form for 0. */
export function numericInvoiceSequence(number: string, year: number): number {
  const [, sequence, ofYear] = /^(\d{1,15})(?:\s*\/\s*(\d{4}))?$/.exec(number.trim()) ?? [];
  return sequence && (!ofYear || Number(ofYear) === year) ? Number(sequence) : 0;
}

export const compareInvoiceDocumentsNewestFirst = descending<Invoice>(
  ({ issueDate }) => issueDate,
  ({ year }) => year,
  ({ number, year }) => numericInvoiceSequence(number, year),
  ({ createdAt }) => createdAt,
  ({ id }) => id,
);
