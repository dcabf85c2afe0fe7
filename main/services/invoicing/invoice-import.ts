/*
 * Books the documents of an invoice file as invoices of a company. The file is read outside the
 * store, and everything that depends on stored data happens in one mutation: the company is
 * checked, open doubts stop the import, the other party is found or created, and the invoices are
 * built, stored, linked with waiting notes and logged. The cycle chosen while reading selects the
 * accounts, the words and the kind of party. Building an invoice needs the party's id and the
 * documents built before it, so the order of these steps matters.
 */
import { randomUUID } from "node:crypto";
import { accounts } from "../../../shared/accounts";
import { calculateTotals, deductedVat, overaskedPayment } from "../../../shared/amounts";
import type { Commands, Company, ImportedInvoice, Invoice, Scope, Snapshot } from "../../../shared/contracts";
import { proposedShare, withShares } from "../../../shared/deductibility";
import { formatEuro } from "../../../shared/format";
import {
  addsOnlyVat,
  correctedInvoiceId,
  integratesPurchase,
  invoiceTitle,
  isFlatRateInvoice,
} from "../../../shared/invoices";
import { differs } from "../../../shared/money";
import { closeSentence } from "../../../shared/text";
import { reading } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import type { AppServices } from "../app-services";
import { addSdiLog } from "../common/audit";
import { primaryCompany } from "../common/company-scope";
import { contentId } from "../common/numbers";
import type { ParsedFatturaPa } from "./fatturapa-reader";
import { importedAmounts } from "./import-amounts";
import { doubtsAbout } from "./import-doubts";
import { takeOverCounterparty } from "./import-parties";
import { correctsOwn, type InvoiceFileContent, readInvoiceFile } from "./invoice-file";
import { normalizeInvoiceInstallments, nothingToPay } from "./invoice-rules";
import { linksOfIntegration, linkWaitingNotes, namedInvoice } from "./note-links";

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

/**
 * The cycle stands after the spread and so replaces one that the request may carry. The reader can
 * still turn the file into a sale if the company invoiced itself.
 */
export function importPassiveXml(
  services: AppServices,
  scope: Scope,
  request: Commands["invoice.importPassiveXml"]["payload"],
): Promise<ImportedInvoice> {
  return importXml(services, scope, { ...request, cycle: "passiva" });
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
  // A file that cannot be read fails here, before the store is touched.
  const file = readInvoiceFile(request);
  const { cycle, own, party, xmlHash } = file;

  return store.mutate((draft) => {
    const company = reading(primaryCompany(draft, scope, request.companyId));
    const { id: companyId, partitaIva } = company;
    // Nobody could take back a sale that was booked as a purchase.
    if (party.vat === partitaIva && own.vat !== partitaIva) throw new Error(cycles[cycle].mistaken);
    // A colleague may have imported it since the user was asked.
    const { confirmedDoubts } = request;
    // Without a list of confirmed doubts this check is left out, while an empty list lets no doubt
    // pass. It must run before the new invoices enter the draft, or they would be found as their
    // own earlier import.
    const doubt = confirmedDoubts && doubtsAbout(draft, company, file).find((one) => !confirmedDoubts.includes(one));
    if (doubt) throw new Error(doubt);
    const { counterparty, created } = takeOverCounterparty(draft, companyId, party, cycles[cycle].kind);
    const origin = { companyId, customerId: counterparty.id, cycle, xmlHash };
    // The invoices are built completely before the first one is stored, so a document that is
    // refused stops the import ahead of the insertion.
    const invoices = importedInvoices(draft, company, file, origin);
    // New invoices go to the front, the last document first: a file with A and B leaves B, A and
    // then the older ones.
    draft.invoices.unshift(...invoices.toReversed());
    linkWaitingNotes(draft, scope, invoices);

    const { flow, role } = cycles[cycle];
    for (const [place, { id }] of invoices.entries()) {
      // The party is created once for the whole file, so just the first log entry speaks of a new
      // record and the others of an existing one.
      const isNew = created && place === 0;
      const outcome = isNew ? "creato automaticamente in anagrafica" : "gia presente agganciato al documento";
      const message = `${closeSentence(`XML ${flow} importato da ${party.name}`)} ${role} ${outcome}.`;
      addSdiLog(draft, id, "info", "import", message);
    }
    // The answer carries the fields of the first invoice, with the titles and remarks of the whole
    // file beside them.
    return { ...invoices[0]!, imported: invoices.map(invoiceTitle), remarks: invoices.flatMap(remarksOn(company)) };
  });
}

/** The documents of a file in their order: a note may correct one that stands before it. */
function importedInvoices(
  data: Snapshot,
  company: Company,
  { documents, party }: InvoiceFileContent,
  origin: Omit<Origin, "id">,
): Invoice[] {
  const { companyId, cycle } = origin;
  const known = recordsOfCompany(data.invoices, companyId);
  const invoices: Invoice[] = [];
  for (const document of documents) {
    // Documents of this file come before the stored ones and are therefore found first when a
    // reference fits both.
    const others = [...invoices, ...known];
    // The references are resolved with the taxable amount alone, so the stamp duty can stay at
    // zero here.
    const { imponibile } = calculateTotals(document.lines, 0, document.pensionFund);
    const referring = { ...document, ...origin, imponibile };
    // An integration is linked by rules of its own, other documents simply point to the invoice
    // they name.
    const links = integratesPurchase(referring)
      ? linksOfIntegration(others, referring)
      : { relatedInvoiceId: namedInvoice(others, referring)?.id };
    const { type, issueDate, number } = document;
    // The id is derived from the company, the party and the document instead of being random. The
    // invoices already built in this loop are passed along with the stored ones.
    const id = contentId(others, "imported", companyId, cycle, party.vat, party.name, type, issueDate, number);
    const invoice = importedInvoice(document, { ...origin, ...links, id });
    // This lookup includes the documents of the same file, so a note can take its deductible
    // shares from an invoice imported together with it.
    const corrected = others.find((one) => one.id === correctedInvoiceId(invoice));
    const shareOf = proposedShare(company, reading(data.accounts), corrected);
    // Shares of deduction concern purchases, so a sale keeps its lines as they were built.
    invoices.push(cycle === "passiva" ? withShares(invoice, shareOf) : invoice);
  }
  return invoices;
}

/**
 * Takes the company first and returns a function of the invoice, which flatMap can then apply to
 * the whole list.
 */
function remarksOn(company: Company): (invoice: Invoice) => string[] {
  return (invoice) =>
    [overaskedPayment(invoice), deductedInPart(company, invoice), countedEarly(invoice)].filter(
      (remark) => remark !== undefined,
    );
}

/** The registers count all VAT by the day of its document: whoever owes it once he is paid would pay it too early. */
function countedEarly({ cycle, lines }: Invoice): string | undefined {
  // One line with deferred VAT is enough for the remark.
  if (cycle !== "attiva" || !lines.some(({ esigibilitaIva }) => esigibilitaIva === "D")) return undefined;
  return "L'IVA di questa fattura e dovuta all'incasso, ma qui conta nel mese della fattura: verifica con il commercialista quanta ne va versata.";
}

function deductedInPart(company: Company, invoice: Invoice): string | undefined {
  const { cycle, imposta } = invoice;
  // Sales deduct nothing, and an invoice under the flat rate gets no remark either.
  if (cycle !== "passiva" || isFlatRateInvoice(company, invoice)) return undefined;
  const deducted = deductedVat(invoice);
  // The remark appears when the deducted VAT differs from the charged one: with 22 euro charged
  // and 8.80 deducted, both amounts are named.
  if (!differs(deducted, imposta)) return undefined;
  return `Secondo le regole fiscali dell'azienda si detraggono ${formatEuro(deducted)} di IVA su ${formatEuro(imposta)}: se non e cosi, correggilo nel dettaglio.`;
}

type Origin = Pick<
  Invoice,
  "id" | "companyId" | "customerId" | "cycle" | "xmlHash" | "relatedInvoiceId" | "creditedInvoiceId"
>;

function importedInvoice(document: ParsedFatturaPa, origin: Origin): Invoice {
  const { issueDate, type, relatedInvoices } = document;
  const { id, cycle, relatedInvoiceId, creditedInvoiceId } = origin;
  // The first reference is left out because the invoice's own link and number fields already stand
  // for it.
  const others = relatedInvoices.slice(1);
  const { accountCode, costCenterCode } = cycles[origin.cycle];
  // Account and cost centre follow the spread, so the defaults of the cycle win over what a line
  // may bring.
  const lines = document.lines.map((line) => ({ id: randomUUID(), ...line, accountCode, costCenterCode }));
  const kind = { type, cycle, relatedInvoiceId, correctsOwn: correctsOwn(document) };
  // Payments and the amount due are taken out because they need checks of their own, the other
  // amounts go into the invoice unchanged.
  const { payments, amountDue, ...amounts } = importedAmounts(document, { ...kind, lines });

  // A supplier's credit is integrated with amounts below zero.
  const isCredit = integratesPurchase({ type, cycle }) && amountDue < 0;
  // Three cases may owe nothing: a document that adds only VAT, a supplier's credit, and one whose
  // discount takes the whole amount. A due amount of zero without a discount is still refused
  // below.
  const isOwed = !addsOnlyVat(kind) && !isCredit && !(amounts.discount && amountDue === 0);
  if (isOwed && amountDue <= 0) {
    throw new Error(
      `XML FatturaPA non importabile: il netto da pagare del documento ${document.number} (${formatEuro(amountDue)}) deve essere maggiore di zero.`,
    );
  }
  // The normal plan is checked against the amount due and may be refused, so documents that owe
  // nothing get a single instalment that skips this check.
  const installments = !isOwed
    ? nothingToPay(id, document.dueDate, amountDue)
    : normalizeInvoiceInstallments(payments, id, issueDate, document.dueDate, amountDue);
  const now = new Date().toISOString();
  // The plan comes sorted by date, so its last instalment gives the due date of the invoice.
  // Further invoices corrected by a credit note are listed with amount zero, which leaves the
  // whole note counted against the first one.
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
    creditedInvoiceId,
    relatedInvoiceNumber: document.relatedInvoiceNumber,
    relatedInvoiceDate: document.relatedInvoiceDate,
    correctsOwn: kind.correctsOwn,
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
