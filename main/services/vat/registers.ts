import {
  invoiceAccountingSign,
  invoiceLineTaxable,
  invoiceLineVat,
  isEconomicallyRelevantInvoice,
  pensionFundLines,
} from "../../../shared/amounts";
import type { CashLedgerDocument, Company, Counterparty, Invoice, VatRegisterEntry } from "../../../shared/contracts";
import { dateIso } from "../../../shared/dates";
import { documentName } from "../../../shared/invoices";
import { descending } from "../../../shared/lists";
import { vatSectional } from "../../../shared/registration";
import { remembered } from "../../../shared/remember";
import { vatPeriodMonths } from "../../../shared/vat";
import { recordsById } from "../../storage/remember";
import { cashLedgerAmounts, onlyMovesMoney } from "../cash/amounts";
import { onlyCompany, scopedByCompany, scopedInvoices } from "../common/company-scope";
import { type Books, rememberedFigures } from "../common/figures";

/** The VAT registers are never stored: they are what the documents say at this moment, newest first. */
export const computeVatRegisters = rememberedFigures((data, reach): VatRegisterEntry[] => {
  const flatRate = data.companies.filter(({ accountingRegime }) => accountingRegime === "forfettario");
  const withoutVat = new Set(flatRate.map(({ id }) => id));
  const invoices = scopedInvoices(data, reach).filter(
    (invoice) => isEconomicallyRelevantInvoice(invoice) && !withoutVat.has(invoice.companyId),
  );
  const documents = scopedByCompany(data, data.cashLedgerDocuments, reach).filter(
    (document) => isVatDocument(document) && !withoutVat.has(document.companyId),
  );
  const counterparties = recordsById(data.customers);
  return [
    ...invoices.flatMap((invoice) => invoiceEntries(counterparties.get(invoice.customerId) ?? nobody, invoice)),
    ...documents.map((document) => documentEntry(document)),
  ].sort(
    descending(
      ({ date }) => date,
      ({ invoiceNumber }) => invoiceNumber,
    ),
  );
});

/** In the place of a counterparty that is no longer there. */
const nobody: Partial<Counterparty> = {};

/**
 * One entry for each line, and one for the pension-fund contribution, which carries VAT of its own. They are remembered,
 * so that those of an unchanged invoice stay the same records.
 */
const invoiceEntries = remembered((counterparty: Partial<Counterparty>, invoice: Invoice): VatRegisterEntry[] => {
  const sign = invoiceAccountingSign(invoice);
  return [...invoice.lines, ...pensionFundLines(invoice.pensionFund)].map((line) => ({
    id: `${invoice.id}-${line.id}`,
    companyId: invoice.companyId,
    invoiceId: invoice.id,
    date: invoice.issueDate,
    registerType: invoice.cycle === "attiva" ? "vendite" : "acquisti",
    sectional: vatSectional(invoice.cycle, counterparty.paese),
    invoiceNumber: documentName(invoice),
    subjectName: counterparty.denominazione || invoice.supplierName || invoice.customerId,
    taxable: sign * invoiceLineTaxable(line),
    vat: sign * invoiceLineVat(line),
    vatRate: line.vatRate,
    vatNature: line.vatNature,
  }));
});

function isVatDocument(document: CashLedgerDocument): boolean {
  return !onlyMovesMoney(document) && (document.vatRate > 0 || Boolean(document.vatNature));
}

const documentEntry = remembered((document: CashLedgerDocument): VatRegisterEntry => {
  const taking = document.direction === "entrata";
  const { amount, vat } = cashLedgerAmounts(document);
  return {
    id: `cash-${document.id}`,
    companyId: document.companyId,
    invoiceId: `cash:${document.id}`,
    date: document.date,
    registerType: taking ? "corrispettivi" : "acquisti",
    sectional: taking ? "corrispettivi" : "acquisti_italia",
    invoiceNumber: `${document.type.toUpperCase()}-${document.date}`,
    subjectName: document.subjectName,
    taxable: amount,
    vat,
    vatRate: document.vatRate,
    vatNature: document.vatNature,
  };
});

/** What a company settles together with the given month. */
export function entriesForVatPeriod(data: Books, company: Company, period: string): VatRegisterEntry[] {
  const months = vatPeriodMonths(company, period);
  return computeVatRegisters(data, onlyCompany(company.id)).filter((entry) =>
    months.some((month) => entry.date.startsWith(month)),
  );
}

/** The day on which the VAT of a period is to be paid. */
export function vatDueDate(company: Pick<Company, "ivaPeriodicity">, period: string): string {
  const [year, lastMonth] = yearAndMonth(vatPeriodMonths(company, period).at(-1)!);
  return dateIso(year, lastMonth + (company.ivaPeriodicity === "trimestrale" ? 2 : 1), 16);
}

function yearAndMonth(period: string): [number, number] {
  return [Number(period.slice(0, 4)), Number(period.slice(5, 7))];
}
