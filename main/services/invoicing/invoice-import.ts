import { randomUUID } from "node:crypto";
import { accounts } from "../../../shared/accounts";
import { deductedVat, overaskedPayment } from "../../../shared/amounts";
import { companyDefaults, foreignRecipientCode, isTaxNumber, withoutCountry } from "../../../shared/companies";
import type {
  Commands,
  Company,
  Counterparty,
  ImportedInvoice,
  Invoice,
  InvoiceCycle,
  InvoiceFile,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { isValidIsoDate } from "../../../shared/dates";
import { proposedShare, withShares } from "../../../shared/deductibility";
import { formatEuro } from "../../../shared/format";
import {
  addsOnlyVat,
  integratesPurchase,
  invoiceTitle,
  isAdjustmentNote,
  isFlatRateInvoice,
} from "../../../shared/invoices";
import { differs } from "../../../shared/money";
import { closeSentence, filledText } from "../../../shared/text";
import { findRecord, reading } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import type { AppServices } from "../app-services";
import { addSdiLog } from "../common/audit";
import { primaryCompany } from "../common/company-scope";
import { kindWith } from "../common/counterparties";
import { type ParsedFatturaPa, type ParsedFatturaPaParty, parseFatturaPaXml } from "./fatturapa-reader";
import { importedAmounts } from "./import-amounts";
import { normalizeInvoiceInstallments, nothingToPay } from "./invoice-rules";
import { linkWaitingNotes, namedInvoice } from "./note-links";
import { invoiceXml } from "./signed-file";
import { calculateXmlHash } from "./xml-hash";

/** Where the lines of an imported document are booked, and what its other party is to the company. */
const cycles = {
  attiva: {
    accountCode: accounts.sales,
    costCenterCode: "RIC",
    kind: "cliente",
    role: "Cliente",
    flow: "attivo",
    mistaken: "L'azienda ha ricevuto questa fattura, non l'ha emessa: importala come XML passivo.",
  },
  passiva: {
    accountCode: accounts.generalCosts,
    costCenterCode: "ACQ",
    kind: "fornitore",
    role: "Fornitore",
    flow: "passivo",
    mistaken: "L'azienda ha emesso questa fattura, non l'ha ricevuta: importala come XML attivo.",
  },
} as const;

/** What a file holds, before it is known whose it is. */
export interface InvoiceFileContent {
  documents: ParsedFatturaPa[];
  cycle: InvoiceCycle;
  /** Whom the documents name in the place of the company that imports them. */
  own: ParsedFatturaPaParty;
  party: ParsedFatturaPaParty;
  xmlHash: string;
}

export function readInvoiceFile({ xml: given, cycle: requestedCycle }: InvoiceFile): InvoiceFileContent {
  if (!filledText(given)) throw new Error("Incolla un XML FatturaPA da importare.");
  const xml = invoiceXml(given);
  const documents = parseFatturaPaXml(xml);
  documents.forEach(assertBookable);
  const isSale = requestedCycle === "attiva" && !documents.some(integratesPurchase);
  const [{ customer, supplier }] = documents as [ParsedFatturaPa];
  const [own, party] = isSale ? [supplier, customer] : [customer, supplier];
  return { documents, cycle: isSale ? "attiva" : "passiva", own, party, xmlHash: calculateXmlHash(xml) };
}

export function importPassiveXml(
  services: AppServices,
  scope: Scope,
  { xml, companyId }: Commands["invoice.importPassiveXml"]["payload"],
): Promise<ImportedInvoice> {
  return importXml(services, scope, { xml, companyId, cycle: "passiva" });
}

/**
 * Takes over what was issued or received outside the application, and its other party. A file may hold several documents:
 * each becomes an invoice, or none does.
 */
export async function importXml(
  { store }: AppServices,
  scope: Scope,
  request: Commands["invoice.importXml"]["payload"],
): Promise<ImportedInvoice> {
  const { documents, cycle, own, party, xmlHash } = readInvoiceFile(request);

  return store.mutate((draft) => {
    const company = reading(primaryCompany(draft, scope, request.companyId));
    const { id: companyId, partitaIva } = company;
    // Nobody could take back a sale that was booked as a purchase.
    if (party.vat === partitaIva && own.vat !== partitaIva) throw new Error(cycles[cycle].mistaken);
    const { counterparty, created } = takeOverCounterparty(draft, companyId, party, cycle);
    const origin = { companyId, customerId: counterparty.id, cycle, xmlHash };

    const known = recordsOfCompany(draft.invoices, companyId);
    const invoices: Invoice[] = [];
    for (const document of documents) {
      const related = namedInvoice([...invoices, ...known], { ...document, ...origin });
      const invoice = importedInvoice(document, { ...origin, relatedInvoiceId: related?.id });
      const corrected = isAdjustmentNote(invoice) ? related : undefined;
      invoices.push(
        cycle === "passiva" ? withShares(invoice, proposedShare(company, reading(draft.accounts), corrected)) : invoice,
      );
    }
    draft.invoices.unshift(...invoices.toReversed());
    linkWaitingNotes(draft, invoices);

    const { flow, role } = cycles[cycle];
    for (const [place, { id }] of invoices.entries()) {
      const isNew = created && place === 0;
      const outcome = isNew ? "creato automaticamente in anagrafica" : "gia presente agganciato al documento";
      addSdiLog(
        draft,
        id,
        "info",
        "import",
        `${closeSentence(`XML ${flow} importato da ${party.name}`)} ${role} ${outcome}.`,
      );
    }
    return { ...invoices[0]!, imported: invoices.map(invoiceTitle), remarks: invoices.flatMap(remarksOn(company)) };
  });
}

function remarksOn(company: Company): (invoice: Invoice) => string[] {
  return (invoice) =>
    [overaskedPayment(invoice), deductedInPart(company, invoice)].filter((remark) => remark !== undefined);
}

function deductedInPart(company: Company, invoice: Invoice): string | undefined {
  const { cycle, imposta } = invoice;
  if (cycle !== "passiva" || isFlatRateInvoice(company, invoice)) return undefined;
  const deducted = deductedVat(invoice);
  if (!differs(deducted, imposta)) return undefined;
  return `Secondo le regole fiscali dell'azienda si detraggono ${formatEuro(deducted)} di IVA su ${formatEuro(imposta)}: se non e cosi, correggilo nel dettaglio.`;
}

function assertBookable({ issueDate, currency }: ParsedFatturaPa): void {
  if (!isValidIsoDate(issueDate)) throw new Error("XML FatturaPA senza una data documento valida.");
  if (currency !== "EUR") throw new Error(`XML FatturaPA in ${currency}: si importano solo documenti in euro.`);
}

type Origin = Pick<Invoice, "companyId" | "customerId" | "cycle" | "xmlHash" | "relatedInvoiceId">;

function importedInvoice(document: ParsedFatturaPa, origin: Origin): Invoice {
  const { issueDate, type, relatedInvoices } = document;
  const { relatedInvoiceId } = origin;
  const others = relatedInvoices.slice(1);
  const { accountCode, costCenterCode } = cycles[origin.cycle];
  const lines = document.lines.map((line) => ({ id: randomUUID(), ...line, accountCode, costCenterCode }));
  const { payments, amountDue, ...amounts } = importedAmounts(document, { type, relatedInvoiceId, lines });

  const id = randomUUID();
  const isOwed = !addsOnlyVat({ type, relatedInvoiceId }) && !(amounts.discount && amountDue === 0);
  if (isOwed && amountDue <= 0) {
    throw new Error(
      `XML FatturaPA non importabile: il netto da pagare del documento ${document.number} (${formatEuro(amountDue)}) deve essere maggiore di zero.`,
    );
  }
  const installments = !isOwed
    ? nothingToPay(id, document.dueDate)
    : normalizeInvoiceInstallments(payments, id, issueDate, document.dueDate, amountDue);
  const now = new Date().toISOString();
  return {
    id,
    companyId: origin.companyId,
    customerId: origin.customerId,
    supplierName: origin.cycle === "passiva" ? document.supplier.name : undefined,
    cycle: origin.cycle,
    number: document.number,
    year: Number(issueDate.slice(0, 4)),
    issueDate,
    dueDate: installments.at(-1)?.dueDate ?? document.dueDate,
    type,
    paymentMode: document.paymentMode,
    paymentTerms: document.paymentTerms,
    causale: document.causale,
    relatedInvoiceId,
    relatedInvoiceNumber: document.relatedInvoiceNumber,
    relatedInvoiceDate: document.relatedInvoiceDate,
    otherCredits: type === "TD04" && others.length > 0 ? others.map((one) => ({ ...one, amount: 0 })) : undefined,
    bolloVirtuale: document.bolloVirtuale,
    installments,
    withholding: document.withholding,
    pensionFund: document.pensionFund,
    amountDue,
    state: "xml_generato",
    sdiState: "consegnata",
    lines,
    ...amounts,
    xmlHash: origin.xmlHash,
    createdAt: now,
    updatedAt: now,
  };
}

// Counterparty

const readFields = [
  "denominazione",
  "partitaIva",
  "codiceFiscale",
  "indirizzo",
  "comune",
  "provincia",
  "cap",
  "paese",
] as const;

/** Finds the party in the company's registry and fills what is missing there, or enters it. */
function takeOverCounterparty(
  draft: Snapshot,
  companyId: string,
  party: ParsedFatturaPaParty,
  cycle: InvoiceCycle,
): { counterparty: Counterparty; created: boolean } {
  const { address, city, province, postalCode, country } = party.address;
  const read = { ...namesOf(party), indirizzo: address, comune: city, provincia: province, cap: postalCode };
  const existing = findRecord(draft.customers, (record) => record.companyId === companyId && isSameParty(record, read));
  if (existing) {
    for (const field of readFields) existing[field] ||= read[field];
    existing.kind = kindWith(existing.kind, cycles[cycle].kind);
    return { counterparty: existing, created: false };
  }

  const { kind } = cycles[cycle];
  const codiceSdi = country.toUpperCase() === "IT" ? companyDefaults.codiceSdi : foreignRecipientCode;
  const counterparty = { id: randomUUID(), companyId, kind, codiceSdi, pec: "", ...read };
  draft.customers.unshift(counterparty);
  return { counterparty, created: true };
}

/** The party's records in the registry of a company. */
export function recordsOfParty(
  { customers }: Snapshot,
  companyId: string,
  party: ParsedFatturaPaParty,
): Counterparty[] {
  const names = namesOf(party);
  return recordsOfCompany(customers, companyId).filter((record) => isSameParty(record, names));
}

type PartyNames = Pick<Counterparty, "denominazione" | "partitaIva" | "codiceFiscale" | "paese">;

function namesOf({ name, vat, fiscalCode = "", address }: ParsedFatturaPaParty): Required<PartyNames> {
  return { denominazione: name, partitaIva: vat, codiceFiscale: fiscalCode, paese: address.country };
}

/** Homonyms with VAT numbers of their own are two parties. */
function isSameParty(record: PartyNames, party: PartyNames): boolean {
  const vatNumbers = [record, party]
    .map(({ partitaIva, paese }) => withoutCountry(partitaIva ?? "", paese))
    .filter(isTaxNumber);
  if (vatNumbers.length === 2 && vatNumbers[0] === vatNumbers[1]) return true;
  if (isTaxNumber(party.codiceFiscale) && record.codiceFiscale === party.codiceFiscale) return true;
  return vatNumbers.length < 2 && nameKey(record) === nameKey(party);
}

function nameKey({ denominazione }: PartyNames): string {
  return (denominazione ?? "").trim().toLowerCase();
}
