/*
 * Takes an invoice from draft to the FatturaPA file that is handed over, and writes its XML and
 * PDF exports. Issuing, previewing, generating and XML export share one base: partiesOf finds
 * company and counterparty, and the business rules judge them together with the document.
 * finalizeFile fixes name, account and hash on the record; generateXml and markSent call it inside
 * a store mutation and set the states themselves. Schema checks and disk writes happen outside
 * mutations, so whatever was read before them is read again inside.
 */
import { companyDataRefusal } from "../../../shared/company-rules";
import type { FatturaPaValidation, Invoice, InvoiceReference, Scope, Snapshot } from "../../../shared/contracts";
import { isAdjustmentNote, isOwnDocument, sdiQueueBlocker, taxRegimeOf } from "../../../shared/invoices";
import { missingRight } from "../../../shared/rights";
import { type DataStore, isCentralStore } from "../../storage/data-store";
import { reading } from "../../storage/draft";
import { recordsById } from "../../storage/remember";
import type { AppServices } from "../app-services";
import { accountCodes } from "../common/accounts";
import { addSdiLog, markExported } from "../common/audit";
import { requireInvoice } from "../common/company-scope";
import { partyInFile } from "../common/counterparties";
import { writeExport } from "../common/files";
import { validateFatturaPaBusinessRules } from "./fatturapa-rules";
import { buildFatturaPaXml } from "./fatturapa-writer";
import { buildInvoicePdf } from "./invoice-pdf";
import {
  assertAdjustmentOriginState,
  assertCreditNoteCapacity,
  assertVatOfRegime,
  originInvoice,
} from "./invoice-rules";
import { transmits } from "./sdi-channel";
import { giveSdiFileName, sdiFileName } from "./sdi-file-name";
import { accountInFile } from "./transfer-account";
import { calculateXmlHash } from "./xml-hash";
import { validateFatturaPaXsd } from "./xsd-validator";

// Issue and validation

export function issueInvoice(draft: Snapshot, scope: Scope, { invoiceId }: InvoiceReference): Invoice {
  const invoice = requireInvoice(draft, invoiceId, scope);
  // The same two states that isDraft counts as draft. All checks come before the first assignment
  // below, so when one refuses, this function has not yet changed the invoice.
  if (invoice.state !== "bozza" && invoice.state !== "validata") {
    throw new Error("Solo una fattura in bozza o validata puo essere emessa.");
  }
  if (!isOwnDocument(invoice)) throw new Error("Solo le fatture attive possono essere emesse dall'app.");
  assertRealCompany(draft, invoice);
  if (isAdjustmentNote(invoice)) assertNoteStillFits(draft, invoice);
  assertValid(checkBusinessRules(draft, invoice));
  // The company can't be missing at this point: checkBusinessRules has thrown already if it was
  // not found.
  const company = partiesOf(draft, invoice).company!;
  // It may have been drafted before the regime changed.
  assertVatOfRegime(company, invoice);

  // Puts the regime on the invoice itself at the moment of issue, so that the document carries it
  // and doesn't depend on the company record alone.
  invoice.regimeFiscale = taxRegimeOf(company, invoice);
  invoice.state = "emessa";
  invoice.updatedAt = new Date().toISOString();
  return invoice;
}

/** Nobody issues in the name that a new installation has invented, or without what a customer needs to pay. */
function assertRealCompany(data: Snapshot, invoice: Invoice): void {
  const { company } = partiesOf(data, invoice);
  const codes = accountCodes(reading(data.accounts));
  // A missing company gives no refusal here; checkBusinessRules reports it later in issueInvoice.
  // The callback lets the shared rule ask whether an account code exists without handing it the
  // accounts.
  const refusal = company && companyDataRefusal(company, (code) => codes.has(code));
  if (refusal) throw new Error(refusal);
}

/**
 * The origin was linked while the note was a draft and may have changed or gone since, so the link
 * and the state are tested again at issue. The remaining capacity is tested for credit notes
 * (TD04) alone, because they take something off the origin.
 */
function assertNoteStillFits(data: Snapshot, note: Invoice): void {
  const origin = originInvoice(data, note.companyId, note.relatedInvoiceId);
  if (!origin) {
    throw new Error(
      "La fattura originaria collegata alla nota non e piu disponibile. Seleziona un documento valido e riprova.",
    );
  }
  assertAdjustmentOriginState(origin);
  if (note.type === "TD04") assertCreditNoteCapacity(data, origin, note.totale, note.id);
}

/** The business rules, then, for a document that passes them, the official schema. */
export async function validateInvoice(
  { store, desktop }: AppServices,
  scope: Scope,
  { invoiceId }: InvoiceReference,
): Promise<FatturaPaValidation> {
  const data = await store.load();
  const invoice = requireInvoice(data, invoiceId, scope);
  const business = checkBusinessRules(data, invoice);
  // Has to return before the XML is built: buildXml throws on a broken business rule, and the
  // caller would get an exception in place of the list of issues.
  if (!business.valid) return business;

  const schema = await validateFatturaPaXsd(desktop, buildXml(data, invoice));
  // The business check has passed by now, so the schema alone decides on validity. Business issues
  // that didn't prevent that are still passed on.
  return { valid: schema.valid, issues: [...business.issues, ...schema.issues] };
}

/**
 * A missing company is an exception, while a missing counterparty goes on to the rules as
 * undefined.
 */
function checkBusinessRules(data: Snapshot, invoice: Invoice): FatturaPaValidation {
  const { company, counterparty } = partiesOf(data, invoice);
  if (!company) throw new Error("Azienda non trovata.");
  return validateFatturaPaBusinessRules(company, counterparty, reading(invoice));
}

function partiesOf(data: Snapshot, invoice: Invoice) {
  return {
    company: recordsById(data.companies).get(invoice.companyId),
    counterparty: partyInFile(data, invoice),
  };
}

/**
 * Goes by the severities and not by the valid flag. Two errors "A." and "B." next to a warning
 * "C." end as "Validazione FatturaPA fallita: A. B."; a warning alone lets the document through.
 */
function assertValid({ issues }: FatturaPaValidation, check = "Validazione FatturaPA"): void {
  const errors = issues.filter(({ severity }) => severity === "error");
  if (errors.length) throw new Error(`${check} fallita: ${errors.map(({ message }) => message).join(" ")}`);
}

// XML

/** The document of an invoice as its records stand now; refused when they break the business rules. */
function buildXml(data: Snapshot, invoice: Invoice): string {
  const { company, counterparty } = partiesOf(data, invoice);
  if (!company || !counterparty) throw new Error("Dati anagrafici incompleti per generare XML.");
  const document = reading(invoice);
  assertValid(validateFatturaPaBusinessRules(company, counterparty, document));
  // File name and account are worked out anew and laid over a copy, so a preview shows them
  // without writing anything to the invoice.
  return buildFatturaPaXml(company, counterparty, {
    ...document,
    sdiFileName: sdiFileName(data, company, document),
    iban: accountInFile(company, document),
  });
}

/** Decides with which name and content an invoice goes out. The log entry that tells of it has to bear the id. */
export function finalizeFile(draft: Snapshot, invoice: Invoice): { xml: string; entryId: string | undefined } {
  const { company } = partiesOf(draft, invoice);
  // Name and account must be settled before the XML is built, because the hash below is taken from
  // that XML and isSentAs later compares against it. Without a company both stay undefined, and
  // buildXml then refuses.
  const entryId = company && giveSdiFileName(draft, company, invoice);
  invoice.iban = company && accountInFile(company, invoice);
  const xml = buildXml(draft, invoice);
  invoice.xmlHash = calculateXmlHash(xml);
  invoice.updatedAt = new Date().toISOString();
  return { xml, entryId };
}

export function xmlPreview(data: Snapshot, scope: Scope, { invoiceId }: InvoiceReference): string {
  return buildXml(data, requireInvoice(data, invoiceId, scope));
}

export async function generateXml(
  { store, desktop }: AppServices,
  scope: Scope,
  { invoiceId }: InvoiceReference,
): Promise<{ invoice: Invoice; xml: string }> {
  const data = await store.load();
  const checked = buildXml(data, requireIssuedInvoice(data, scope, invoiceId));
  assertValid(await validateFatturaPaXsd(desktop, checked), "Validazione XSD FatturaPA");

  return store.mutate((draft) => {
    // The invoice may have changed since it was loaded for the schema check, so it is looked up
    // again, its state is tested again and the XML is built from the draft.
    const invoice = requireIssuedInvoice(draft, scope, invoiceId);
    const { xml, entryId } = finalizeFile(draft, invoice);
    invoice.state = "xml_generato";
    // The log shows the first 12 characters: a hash beginning with a1b2c3d4e5f60718 appears as
    // "a1b2c3d4e5f6...". The whole hash is on the invoice.
    const digest = `${calculateXmlHash(xml).slice(0, 12)}...`;
    addSdiLog(draft, invoice.id, "info", "xml", `XML FatturaPA generato. SHA-256: ${digest}`, entryId);
    return { invoice, xml };
  });
}

function requireIssuedInvoice(data: Snapshot, scope: Scope, invoiceId: string): Invoice {
  const invoice = requireInvoice(data, invoiceId, scope);
  if (invoice.state === "bozza") throw new Error("Emetti la fattura prima di generare l'XML FatturaPA.");
  return invoice;
}

// Exports

/**
 * Writes the XML of an invoice. Where nothing else takes it to the exchange system, that is how it is sent by whoever may
 * send it; others only look at it.
 */
export async function exportInvoiceXml(
  { store }: AppServices,
  scope: Scope,
  { invoiceId }: InvoiceReference,
): Promise<{ path: string }> {
  const written = fileOf(await store.load(), scope, invoiceId);
  // Written before the mutation: if the disk refuses, the error leaves here and the invoice isn't
  // marked as sent.
  const path = await writeFile(store, scope, written);
  const maySend = !missingRight(scope, "invoice.sendSdi");
  const settled = await store.mutate((draft) => {
    markExported(draft);
    const invoice = requireInvoice(draft, invoiceId, scope);
    // Marking comes before the file is computed again, since finalizeFile may give the invoice its
    // name and account.
    if (maySend && isSentByHand(draft, invoice, store) && !isSentAs(draft, invoice)) markSent(draft, invoice);
    return fileOf(draft, scope, invoiceId);
  });
  // Meanwhile a colleague may have taken the name or corrected the customer: what counts as sent is what was stored.
  const isSame = settled.fileName === written.fileName && settled.content === written.content;
  // Both contents are XML strings, so === compares the text. With a byte array, which InvoiceFile
  // also allows, it would compare identity.
  return { path: isSame ? path : await writeFile(store, scope, settled) };
}

interface InvoiceFile {
  fileName: string;
  content: string | Uint8Array;
}

function fileOf(data: Snapshot, scope: Scope, invoiceId: string): InvoiceFile {
  const invoice = reading(requireInvoice(data, invoiceId, scope));
  const { company } = partiesOf(data, invoice);
  // A draft gets no exchange system name, and neither does an invoice that has none yet; both fall
  // back to the app's own name.
  const name = company && !isDraft(invoice) && sdiFileName(data, company, invoice);
  return { fileName: `${name || ownFileName(invoice)}.xml`, content: buildXml(data, invoice) };
}

/** Who takes the file of an invoice away sends it, unless the central server does. */
function isSentByHand({ sdiProviderSettings }: Snapshot, invoice: Invoice, store: DataStore): boolean {
  // A queued invoice is waiting for somebody to send it: with a central store that is the server,
  // otherwise the export does it.
  if (invoice.sdiState === "in_coda") return !isCentralStore(store);
  // An invoice that is already "inviata" passes without the queue check, so that a changed file
  // can be recorded as sent again; isSentAs then filters out the unchanged one.
  return !transmits(store, sdiProviderSettings) && (invoice.sdiState === "inviata" || !sdiQueueBlocker(invoice));
}

/** The file that was handed over is still the one that would be written: nothing new is sent by writing it again. */
function isSentAs(data: Snapshot, invoice: Invoice): boolean {
  const { sdiState, sdiFileName, xmlHash } = invoice;
  // The XML is built last, when state and name already agree. A corrected customer changes the
  // text and with it the hash, so the export counts as a new dispatch.
  return sdiState === "inviata" && sdiFileName !== undefined && xmlHash === calculateXmlHash(buildXml(data, invoice));
}

function markSent(draft: Snapshot, invoice: Invoice): void {
  // Runs before the states are set, because it throws when the XML can't be built.
  const { entryId } = finalizeFile(draft, invoice);
  invoice.state = "inviata_sdi";
  invoice.sdiState = "inviata";
  const message = "XML esportato per l'invio manuale allo SDI: la fattura e inviata.";
  addSdiLog(draft, invoice.id, "info", "dispatch", message, entryId);
}

export async function exportInvoicePdf(
  { store }: AppServices,
  scope: Scope,
  { invoiceId }: InvoiceReference,
): Promise<{ path: string }> {
  const data = await store.load();
  const invoice = requireInvoice(data, invoiceId, scope);
  const { company, counterparty } = partiesOf(data, invoice);
  // No business rules are applied here, so a draft can be printed as well. The export is recorded,
  // but the invoice keeps its state.
  const content = buildInvoicePdf(invoice, company, counterparty);
  const path = await writeFile(store, scope, { fileName: `${ownFileName(invoice)}.pdf`, content });
  await store.mutate(markExported);
  return { path };
}

function writeFile(store: DataStore, scope: Scope, { fileName, content }: InvoiceFile): Promise<string> {
  return writeExport(store.getBaseDir(), scope, ["fatture"], fileName, content);
}

/** The same invoice always goes to the same file, its draft to another one. */
function ownFileName(invoice: Invoice): string {
  const { id, number, year } = invoice;
  // Number 12 of 2024 with an id beginning 3f2a9c7e gives "bozza-fattura-12-2024-3f2a9c7e" until
  // it is issued, then "fattura-12-2024-3f2a9c7e". The piece of the id keeps invoices with equal
  // number and year apart.
  return `${isDraft(invoice) ? "bozza-" : ""}fattura-${number}-${year}-${id.slice(0, 8)}`;
}

function isDraft({ state }: Invoice): boolean {
  return state === "bozza" || state === "validata";
}
