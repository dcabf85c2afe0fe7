import {
  deductibleShare,
  deductibleVat,
  invoiceAccountingSign,
  invoiceLineTaxable,
  invoiceLineVat,
  isSplitPayment,
  isVatRelevantInvoice,
  pensionFundLines,
} from "../../../shared/amounts";
import { cashLedgerAmounts, cashLedgerVat, isSelfCharged, onlyMovesMoney } from "../../../shared/cash";
import { isFlatRate } from "../../../shared/companies";
import type {
  CashLedgerDocument,
  Company,
  Counterparty,
  Invoice,
  InvoiceCycle,
  InvoiceLine,
  PeriodSelection,
  Scope,
  Snapshot,
  VatRegisterEntry,
} from "../../../shared/contracts";
import { documentName, integratesPurchase, isFlatRateInvoice } from "../../../shared/invoices";
import { descending, groupBy } from "../../../shared/lists";
import { vatSectional } from "../../../shared/registration";
import { remembered } from "../../../shared/remember";
import { vatPeriodEnd, vatPeriodMonths, vatTotals } from "../../../shared/vat";
import { recordsById } from "../../storage/remember";
import { scopeForCompanySelection } from "../common/company-scope";
import { type Books, companyFigures, listOverCompanies } from "../common/figures";

const newestFirst = descending<VatRegisterEntry>(
  ({ date }) => date,
  ({ invoiceNumber }) => invoiceNumber,
);

const companyRegisters = companyFigures(
  ["companies", "customers", "invoices", "cashLedgerDocuments"],
  ({ companies: [company], customers, invoices, cashLedgerDocuments }): VatRegisterEntry[] => {
    const counterparties = recordsById(customers);
    const registered = invoices.filter(isVatRelevantInvoice);
    const integrated = new Set(
      registered.filter((invoice) => integratesPurchase(invoice)).map(({ relatedInvoiceId }) => relatedInvoiceId),
    );
    return [
      ...registered.flatMap((invoice) => {
        const entries = invoiceEntries(counterparties.get(invoice.customerId) ?? nobody, invoice);
        if (isFlatRateInvoice(company, invoice)) return entries.filter(isOwedOnPurchase);
        return integrated.has(invoice.id) ? chargedBySupplier(entries) : entries;
      }),
      ...cashLedgerDocuments.filter(isVatDocument).flatMap((document) => {
        const entries = documentEntries(document);
        return isFlatRate(company, document.date) ? entries.filter(isOwedOnPurchase) : entries;
      }),
    ].sort(newestFirst);
  },
);

/** The VAT registers are never stored: they are what the documents say at this moment, newest first. */
export const computeVatRegisters = listOverCompanies(companyRegisters, newestFirst);

/** The flat rate neither charges VAT nor recovers it, but owes that of purchases whose supplier has charged none. */
function isOwedOnPurchase({ id }: VatRegisterEntry): boolean {
  return id.endsWith(owedOnPurchase);
}

/** The end of the id of an entry that says what the buyer owes himself. */
const owedOnPurchase = "-dovuta";

/** A period may be a month or a whole year. */
export function getVatRegisters(
  data: Snapshot,
  scope: Scope,
  { companyId, period = "" }: PeriodSelection,
): VatRegisterEntry[] {
  const entries = computeVatRegisters(data, scopeForCompanySelection(data, scope, companyId));
  return period ? entries.filter((entry) => entry.date.startsWith(period)) : entries;
}

/** In the place of a counterparty that is no longer there. */
const nobody: Partial<Counterparty> = {};

/**
 * One entry for each line, and one for the pension-fund contribution, which carries VAT of its own. A purchase whose VAT
 * the company pays to the State itself stands in both registers: it is owed and recovered. They are remembered, so that
 * those of an unchanged invoice stay the same records.
 */
const invoiceEntries = remembered((counterparty: Partial<Counterparty>, invoice: Invoice): VatRegisterEntry[] => {
  const lines = [...invoice.lines, ...pensionFundLines(invoice.pensionFund)];
  const entries = entriesOfCycle(counterparty, invoice, invoice.cycle, lines);
  if (invoice.cycle === "attiva") {
    return entries.map((entry, place) => (isSplitPayment(lines[place]!) ? { ...entry, splitPayment: true } : entry));
  }
  const ownVat = integratesPurchase(invoice) ? lines : lines.filter(isSplitPayment);
  const owed = entriesOfCycle(counterparty, invoice, "attiva", ownVat);
  return [...entries, ...owed.map((entry) => ({ ...entry, id: `${entry.id}${owedOnPurchase}` }))];
});

function entriesOfCycle(
  counterparty: Partial<Counterparty>,
  invoice: Invoice,
  cycle: InvoiceCycle,
  lines: Omit<InvoiceLine, "description">[],
): VatRegisterEntry[] {
  const sign = invoiceAccountingSign(invoice);
  return lines.map((line) => ({
    id: `${invoice.id}-${line.id}`,
    companyId: invoice.companyId,
    invoiceId: invoice.id,
    date: invoice.issueDate,
    registerType: cycle === "attiva" ? "vendite" : "acquisti",
    sectional: vatSectional(cycle, counterparty.paese),
    invoiceNumber: documentName(invoice),
    subjectName: counterparty.denominazione || invoice.supplierName || invoice.customerId,
    taxable: sign * invoiceLineTaxable(line),
    vat: sign * (cycle === "passiva" ? deductibleVat(invoice, line) : invoiceLineVat(line)),
    vatRate: line.vatRate,
    vatNature: line.vatNature,
    ...(cycle === "passiva" && deductedInPart(line.vatRate, deductibleShare(line))),
  }));
}

function deductedInPart(vatRate: number, share: number): Pick<VatRegisterEntry, "vatRecoverabilityPercent"> {
  return vatRate > 0 && share < 100 ? { vatRecoverabilityPercent: share } : {};
}

/**
 * What is left in the register of a purchase once it is integrated: the taxable amount stands with its VAT in the
 * entries of the integration, and not twice. Where no line names reverse charge, it is all that bears no VAT.
 */
function chargedBySupplier(entries: VatRegisterEntry[]): VatRegisterEntry[] {
  const isReverseCharge = ({ vatNature }: VatRegisterEntry) => vatNature?.startsWith("N6") ?? false;
  const left = entries.filter((entry) => !isReverseCharge(entry));
  return left.length < entries.length ? left : entries.filter(({ vatRate }) => vatRate > 0);
}

function isVatDocument(document: CashLedgerDocument): boolean {
  return !onlyMovesMoney(document) && (document.vatRate > 0 || Boolean(document.vatNature));
}

/** A purchase whose VAT the company owes itself stands in the register of sales as well. */
const documentEntries = remembered((document: CashLedgerDocument): VatRegisterEntry[] => {
  const taking = document.direction === "entrata";
  const { amount } = cashLedgerAmounts(document);
  const { owed, recovered } = cashLedgerVat(document, false);
  const entry: VatRegisterEntry = {
    id: `cash-${document.id}`,
    companyId: document.companyId,
    invoiceId: `cash:${document.id}`,
    date: document.date,
    registerType: taking ? "corrispettivi" : "acquisti",
    sectional: taking ? "corrispettivi" : "acquisti_italia",
    invoiceNumber: `${document.type.toUpperCase()}-${document.date}`,
    subjectName: document.subjectName,
    taxable: amount,
    vat: taking ? owed : recovered,
    vatRate: document.vatRate,
    vatNature: document.vatNature,
  };
  if (!taking) Object.assign(entry, deductedInPart(document.vatRate, document.vatRecoverabilityPercent ?? 100));
  if (!isSelfCharged(document)) return [entry];
  return [
    entry,
    { ...entry, id: `${entry.id}${owedOnPurchase}`, registerType: "vendite", sectional: "vendite_italia", vat: owed },
  ];
});

const entriesByMonth = remembered((entries: VatRegisterEntry[]) => groupBy(entries, ({ date }) => date.slice(0, 7)));

/** The entries of the period that a month belongs to, newest first. */
export function entriesForVatPeriod(data: Books, company: Company, period: string): VatRegisterEntry[] {
  const byMonth = entriesByMonth(companyRegisters(data, company.id));
  return vatPeriodMonths(company, period)
    .toReversed()
    .flatMap((month) => byMonth.get(month) ?? []);
}

/** What the entries of each period come to, the newest first. */
export function vatOfPeriods(data: Books, company: Company): Map<string, ReturnType<typeof vatTotals>> {
  const months = [...entriesByMonth(companyRegisters(data, company.id)).keys()];
  const periods = new Set(months.map((month) => vatPeriodEnd(company, month)));
  return new Map([...periods].map((period) => [period, vatTotals(entriesForVatPeriod(data, company, period))]));
}

/** What the VAT of a period came to by the documents that were there at a time: above zero it was owed. */
export function vatKnownAt(data: Books, company: Company, period: string, time: string): number {
  const invoices = recordsById(data.invoices);
  const documents = recordsById(data.cashLedgerDocuments);
  const isKnown = ({ invoiceId }: VatRegisterEntry) =>
    ((invoices.get(invoiceId) ?? documents.get(invoiceId.slice("cash:".length)))?.createdAt ?? "") <= time;
  return vatTotals(entriesForVatPeriod(data, company, period).filter(isKnown)).balance;
}
