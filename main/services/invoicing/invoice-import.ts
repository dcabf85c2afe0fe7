import { randomUUID } from "node:crypto";
import { accounts } from "../../../shared/accounts";
import { calculateTotals, partyAmount } from "../../../shared/amounts";
import { companyDefaults, foreignRecipientCode, isTaxNumber, withoutCountry } from "../../../shared/companies";
import type {
  Commands,
  Counterparty,
  CounterpartyKind,
  Invoice,
  InvoiceCycle,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { isValidIsoDate } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { addsOnlyVat, integratesPurchase } from "../../../shared/invoices";
import { cents, roundMoney, sumMoney } from "../../../shared/money";
import { closeSentence, filledText } from "../../../shared/text";
import { findRecord } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import type { AppServices } from "../app-services";
import { addSdiLog } from "../common/audit";
import { primaryCompany } from "../common/company-scope";
import { type ParsedFatturaPa, type ParsedFatturaPaParty, parseFatturaPaXml } from "./fatturapa-reader";
import { normalizeInvoiceInstallments, nothingToPay } from "./invoice-rules";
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

export function importPassiveXml(
  services: AppServices,
  scope: Scope,
  { xml, companyId }: Commands["invoice.importPassiveXml"]["payload"],
): Promise<Invoice> {
  return importXml(services, scope, { xml, companyId, cycle: "passiva" });
}

/**
 * Takes over what was issued or received outside the application, and its other party. A file may hold several documents:
 * each becomes an invoice, or none does. The answer is the first.
 */
export async function importXml(
  { store }: AppServices,
  scope: Scope,
  { xml, cycle: requestedCycle, companyId: requestedCompany }: Commands["invoice.importXml"]["payload"],
): Promise<Invoice> {
  if (!filledText(xml)) throw new Error("Incolla un XML FatturaPA da importare.");
  const documents = parseFatturaPaXml(xml);
  documents.forEach(assertBookable);
  const isSale = requestedCycle === "attiva" && !documents.some(integratesPurchase);
  const cycle: InvoiceCycle = isSale ? "attiva" : "passiva";
  const xmlHash = calculateXmlHash(xml);

  return store.mutate((draft) => {
    const { id: companyId, partitaIva } = primaryCompany(draft, scope, requestedCompany);
    const [{ customer, supplier }] = documents as [ParsedFatturaPa];
    const [own, party] = isSale ? [supplier, customer] : [customer, supplier];
    // Nobody could take back a sale that was booked as a purchase.
    if (party.vat === partitaIva && own.vat !== partitaIva) throw new Error(cycles[cycle].mistaken);
    const { counterparty, created } = takeOverCounterparty(draft, companyId, party, cycle);
    const origin = { companyId, customerId: counterparty.id, cycle, xmlHash };

    const known = recordsOfCompany(draft.invoices, companyId);
    const invoices: Invoice[] = [];
    for (const document of documents) {
      const relatedInvoiceId = (related(invoices, document, origin) ?? related(known, document, origin))?.id;
      invoices.push(importedInvoice(document, { ...origin, relatedInvoiceId }));
    }
    draft.invoices.unshift(...invoices.toReversed());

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
    return invoices[0]!;
  });
}

function assertBookable({ issueDate, currency }: ParsedFatturaPa): void {
  if (!isValidIsoDate(issueDate)) throw new Error("XML FatturaPA senza una data documento valida.");
  if (currency !== "EUR") throw new Error(`XML FatturaPA in ${currency}: si importano solo documenti in euro.`);
}

type Origin = Pick<Invoice, "companyId" | "customerId" | "cycle" | "xmlHash" | "relatedInvoiceId">;

function importedInvoice(document: ParsedFatturaPa, origin: Origin): Invoice {
  const { issueDate, type, withholding, pensionFund } = document;
  const { relatedInvoiceId } = origin;
  const { accountCode, costCenterCode } = cycles[origin.cycle];
  const lines = document.lines.map((line) => ({ id: randomUUID(), ...line, accountCode, costCenterCode }));
  const bolloAmount = chargedStampDuty(document);
  const totals = calculateTotals(lines, bolloAmount, pensionFund);
  const charged = { type, relatedInvoiceId, lines, withholding, pensionFund, ...totals };
  const amountDue = partyAmount(charged);
  assertStatedTotal(document, totals.totale);

  const id = randomUUID();
  const payments = withoutRounding(document, amountDue);
  const installments = addsOnlyVat(charged)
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
    bolloVirtuale: document.bolloVirtuale,
    bolloAmount,
    installments,
    withholding,
    pensionFund,
    amountDue,
    state: "xml_generato",
    sdiState: "consegnata",
    lines,
    ...totals,
    xmlHash: origin.xmlHash,
    createdAt: now,
    updatedAt: now,
  };
}

/** The invoice that a document names, among those of its company. */
function related(invoices: Invoice[], document: ParsedFatturaPa, { cycle, customerId }: Origin): Invoice | undefined {
  const { relatedInvoiceNumber, relatedInvoiceDate } = document;
  if (!relatedInvoiceNumber) return undefined;
  return invoices.find(
    (invoice) =>
      invoice.number === relatedInvoiceNumber &&
      invoice.cycle === cycle &&
      invoice.customerId === customerId &&
      (!relatedInvoiceDate || invoice.issueDate === relatedInvoiceDate),
  );
}

// Amounts that the document states

/** Programs round in ways of their own: a cent of difference for each line is no error. */
function agreesWith(stated: number, computed: number, { lines }: ParsedFatturaPa): boolean {
  return Math.abs(cents(stated) - cents(computed)) <= Math.max(1, lines.length);
}

/** Documents need not say how much it is. */
const legalStampDuty = 2;

/**
 * The stamp duty that the other party owes. Documents declare it also where nobody charges it, or where it is charged
 * by a line of its own: the payments tell, else the stated total.
 */
function chargedStampDuty(document: ParsedFatturaPa): number {
  const { bolloVirtuale, lines, pensionFund, withholding, installments, statedTotal } = document;
  const { bolloAmount = legalStampDuty } = document;
  if (!bolloVirtuale) return 0;
  const paid = installments && sumMoney(installments, ({ amount }) => amount) + (withholding?.amount ?? 0);
  const stated = paid ?? statedTotal;
  if (stated === undefined) return document.bolloAmount ?? 0;
  const remainder = stated - calculateTotals(lines, 0, pensionFund).totale;
  return Math.abs(remainder - bolloAmount) < Math.abs(remainder) ? bolloAmount : 0;
}

/** Without payments to compare with, the stated total shows what the lines don't, as a discount on the whole. */
function assertStatedTotal(document: ParsedFatturaPa, total: number): void {
  const { statedTotal, installments, withholding } = document;
  if (installments || statedTotal === undefined) return;
  const net = total - (withholding?.amount ?? 0);
  if (agreesWith(statedTotal, total, document) || agreesWith(statedTotal, net, document)) return;
  throw new Error(
    `XML FatturaPA non importabile: il totale del documento (${formatEuro(statedTotal)}) non coincide con righe, IVA, cassa e bollo (${formatEuro(total)}).`,
  );
}

/** The payments of the document, the last one corrected by the cents that come from rounding. */
function withoutRounding(document: ParsedFatturaPa, amountDue: number): ParsedFatturaPa["installments"] {
  const { installments } = document;
  const last = installments?.at(-1);
  if (!installments || !last) return undefined;
  const sum = sumMoney(installments, ({ amount }) => amount);
  // Some programs have the buyer's own VAT paid to the supplier.
  if (!agreesWith(sum, amountDue, document)) return integratesPurchase(document) ? undefined : installments;
  return [...installments.slice(0, -1), { ...last, amount: roundMoney(last.amount + amountDue - sum) }];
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
  const read = {
    denominazione: party.name,
    partitaIva: party.vat,
    codiceFiscale: party.fiscalCode ?? "",
    indirizzo: address,
    comune: city,
    provincia: province,
    cap: postalCode,
    paese: country,
  };
  const existing = findRecord(draft.customers, (record) => record.companyId === companyId && isSameParty(record, read));
  if (existing) {
    for (const field of readFields) existing[field] ||= read[field];
    existing.kind = mergeCounterpartyKind(existing.kind, cycle);
    return { counterparty: existing, created: false };
  }

  const { kind } = cycles[cycle];
  const codiceSdi = country.toUpperCase() === "IT" ? companyDefaults.codiceSdi : foreignRecipientCode;
  const counterparty = { id: randomUUID(), companyId, kind, codiceSdi, pec: "", ...read };
  draft.customers.unshift(counterparty);
  return { counterparty, created: true };
}

type PartyNames = Pick<Counterparty, "denominazione" | "partitaIva" | "codiceFiscale" | "paese">;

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

function mergeCounterpartyKind(current: CounterpartyKind | undefined, cycle: InvoiceCycle): CounterpartyKind {
  const { kind } = cycles[cycle];
  return !current || current === kind ? kind : "entrambi";
}
