import {
  deductibleShare,
  invoiceAccountingSign,
  invoiceLineTaxable,
  invoiceLineVat,
  isOverdue,
  isOwed,
  isVatRelevantInvoice,
} from "../../shared/amounts";
import { cashDocumentTypeLabel, cashPartyAmount, isF24, openCashAmount } from "../../shared/cash";
import { isFlatRate } from "../../shared/companies";
import type {
  CashLedgerDocument,
  Company,
  Counterparty,
  Invoice,
  InvoiceLine,
  ManagementItem,
  SettledInvoice,
} from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { documentName, isFlatRateInvoice, isRejected, isRevenue } from "../../shared/invoices";
import { compareItalian, descending } from "../../shared/lists";
import { changesResult, chargedLines, invoiceCategory, resultOfLine } from "../../shared/management";
import { roundMoney, roundTogether, sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { activeCompanyManagementItems, companyOfBooks, scopeToBooks } from "../records/active-client";
import { customerDisplayName, invoicePartyName } from "../records/labels";
import { invoiceResidual, listOpenInstallments, settledAmountForInvoice } from "../records/receivables";
import { appState } from "../records/state";
import { humanizeCode } from "../ui/format";
import { resolveManagementPeriod } from "./period";

// What management control counts: each line of an invoice, and each cost or revenue that was entered beside them.

type Settlement = "settled" | "open" | "overdue";

export interface ManagementRow {
  id: string;
  companyId: string;
  sourceType: "invoice" | "management" | "asset";
  sourceId: string;
  date: string;
  dueDate?: string;
  type: "ricavo" | "costo";
  category: string;
  description: string;
  /** Below zero on the lines of a credit note. */
  amount: number;
  partyName: string;
  partyKind: "cliente" | "fornitore" | "altro";
  productService: string;
  accountCode: string;
  costCenterCode: string;
  projectCode: string;
  settlement: Settlement;
  /** The money that was collected or paid, VAT included, and what is still to come. */
  settled: number;
  open: number;
  /** What of that should have been collected or paid by now. */
  overdue: number;
  documentLabel: string;
  protocol: string;
  deductibility: string;
  vatRecoverability: string;
}

function settlementOf(isSettled: boolean, overdue: number): Settlement {
  if (isSettled) return "settled";
  return overdue > 0 ? "overdue" : "open";
}

// Invoices

/** A refused invoice earns nothing: it stays in sight while what was collected on it is to be paid back. */
function isCounted(invoice: Invoice, flatRate: boolean): boolean {
  if (isRejected(invoice)) return invoiceResidual(invoice) !== 0;
  return invoice.state !== "archiviata" && changesResult(invoice, flatRate);
}

/** An amount of the whole invoice, as it falls to each of its lines. */
function sharedOut(amount: number, lines: InvoiceLine[]): number[] {
  if (amount === 0 || lines.length === 1) return lines.map(() => amount);
  const charged = lines.map((line) => invoiceLineTaxable(line) + invoiceLineVat(line));
  const total = sumMoney(charged, (share) => share);
  return roundTogether(charged.map((share) => (total === 0 ? amount / lines.length : (amount * share) / total)));
}

function invoiceRows(invoice: Invoice, company: Company | undefined, today: string): ManagementRow[] {
  const flatRate = isFlatRateInvoice(company, invoice);
  if (!isCounted(invoice, flatRate)) return [];
  const { id: sourceId, companyId, issueDate: date, dueDate, accountingProtocol: protocol = "-" } = invoice;
  const sale = invoice.cycle === "attiva";
  const category = invoiceCategory(invoice);
  const partyName = invoicePartyName(invoice);
  const residual = invoiceResidual(invoice);
  const late = sumMoney(
    listOpenInstallments(invoice).filter((part) => isOverdue(part, today)),
    (part) => part.open,
  );
  const settlement = isOwed(invoice) ? settlementOf(residual <= 0, late) : "open";
  // Drafts count here, unlike in the balance: each says that it is one.
  const state = humanizeCode(invoice.state === "bozza" ? invoice.state : invoice.sdiState);
  const documentLabel = `${invoice.type} ${documentName(invoice)}${isVatRelevantInvoice(invoice) ? "" : ` (${state})`}`;
  const sign = isRejected(invoice) ? 0 : invoiceAccountingSign(invoice);
  const lines = chargedLines(invoice);
  const settled = sharedOut(settledAmountForInvoice(invoice), lines);
  const open = sharedOut(residual, lines);
  const overdue = sharedOut(late, lines);
  // Written out field by field: copying them for each of many thousand lines would take a hundred times as long.
  return lines.map((line, place) => ({
    id: `invoice:${sourceId}:${line.id}`,
    companyId,
    sourceType: "invoice",
    sourceId,
    date,
    dueDate,
    type: isRevenue(invoice) ? "ricavo" : "costo",
    category,
    description: line.description,
    amount: sign * resultOfLine(invoice, line, flatRate),
    partyName,
    partyKind: sale ? "cliente" : "fornitore",
    productService: line.productCode ? `${line.productCode} - ${line.description}` : line.description,
    accountCode: line.accountCode || "Da classificare",
    costCenterCode: line.costCenterCode ?? "",
    projectCode: line.projectCode ?? "",
    settlement,
    settled: settled[place]!,
    open: open[place]!,
    overdue: overdue[place]!,
    documentLabel,
    protocol,
    deductibility: sale ? "Non applicabile" : "Da verificare sul documento",
    vatRecoverability: sale ? "Non applicabile" : `${flatRate ? 0 : deductibleShare(line)}%`,
  }));
}

// Costs and revenues that were entered, by hand or with a cash document

const documentOfItem = remembered(
  (documents: CashLedgerDocument[]) =>
    new Map(documents.toReversed().map((document) => [document.managementItemId, document])),
);

function itemRow(item: ManagementItem, today: string, company?: Company): ManagementRow {
  const { id, companyId, date, type, category, description, amount, customerId, accountCode } = item;
  const document = documentOfItem(appState.cashDocuments).get(id);
  const isPaid = document?.paymentStatus === "pagato";
  const total = document ? cashPartyAmount(document) : amount;
  const open = document ? openCashAmount(document) : total;
  const overdue = document?.dueDate && document.dueDate < today ? open : 0;
  return {
    id: `management:${id}`,
    companyId,
    sourceType: "management",
    sourceId: id,
    date,
    dueDate: document?.dueDate,
    type,
    category,
    description,
    amount,
    partyName: document?.subjectName || (customerId ? customerDisplayName(customerId) : "Nessun soggetto"),
    partyKind: document?.subjectType ?? "altro",
    productService: description,
    accountCode,
    costCenterCode: item.costCenterCode ?? "",
    projectCode: item.projectCode ?? "",
    settlement: settlementOf(isPaid, overdue),
    settled: roundMoney(total - open),
    open,
    overdue,
    ...originOf(document, company),
  };
}

function originOf(document: CashLedgerDocument | undefined, company: Company | undefined) {
  if (!document) {
    const unknown = "Da verificare";
    return {
      documentLabel: "Voce gestionale manuale",
      protocol: "-",
      deductibility: unknown,
      vatRecoverability: unknown,
    };
  }
  const { id, type, attachmentName, deductible } = document;
  const { costDeductibilityPercent: cost } = document;
  const vat = isFlatRate(company, document.date) ? 0 : document.vatRecoverabilityPercent;
  return {
    documentLabel: `${cashDocumentTypeLabel(type)} ${attachmentName || id.slice(0, 8)}`,
    protocol: (isF24(document) && document.f24Protocol) || "-",
    deductibility: cost === undefined ? deductible : `${deductible} (${cost}%)`,
    vatRecoverability: vat === undefined ? "Da verificare" : `${vat}%`,
  };
}

// What fixed assets change in the costs

/** Its invoice says what is paid of a purchase, and depreciation is paid to nobody. */
function assetRow(cost: ManagementItem, today: string): ManagementRow {
  return {
    ...itemRow(cost, today),
    id: `asset:${cost.id}`,
    sourceType: "asset",
    settlement: "settled",
    settled: 0,
    open: 0,
    documentLabel: "Cespite",
    partyKind: cost.customerId ? "fornitore" : "altro",
  };
}

// All of them, and those that the filters choose

const newestFirst = descending<ManagementRow>(({ date }) => date);

/** The newest first. What rows say of other records changes with these. */
const allRows = remembered(
  (
    invoices: Invoice[],
    items: ManagementItem[],
    assetCosts: ManagementItem[],
    company: Company | undefined,
    today: string,
    _documents: CashLedgerDocument[],
    _settled: SettledInvoice[],
    _names: Counterparty[],
  ): ManagementRow[] =>
    [
      ...invoices.flatMap((invoice) => invoiceRows(invoice, company, today)),
      ...items.map((item) => itemRow(item, today, company)),
      ...assetCosts.map((cost) => assetRow(cost, today)),
    ].sort((left, right) => newestFirst(left, right) || compareItalian(left.description, right.description)),
);

export function buildManagementRows(): ManagementRow[] {
  const { invoices, assetCosts, cashDocuments, settledInvoices, customers } = appState;
  const today = todayUtc();
  return allRows(
    scopeToBooks(invoices),
    activeCompanyManagementItems(),
    scopeToBooks(assetCosts),
    companyOfBooks(),
    today,
    cashDocuments,
    settledInvoices,
    customers,
  );
}

/** What can be chosen among the values that the rows have, with the field of the page that holds the choice. */
const choices = {
  costCenterCode: "managementCostCenterCode",
  projectCode: "managementProjectCode",
  partyName: "managementPartyId",
  category: "managementCategory",
  accountCode: "managementAccountCode",
} as const satisfies { [Field in keyof ManagementRow]?: keyof typeof appState };

export type Choice = keyof typeof choices;

export const valuesOf = remembered((rows: ManagementRow[], field: Choice) =>
  [...new Set(rows.map((row) => row[field]))].filter(Boolean).sort(compareItalian),
);

/** What the rows must have. A choice that they don't know was made for another client, and hides nothing of this one. */
function chosenValues(rows: ManagementRow[]): [field: Choice | "settlement", value: string][] {
  const chosen = (Object.keys(choices) as Choice[])
    .map((field): [Choice, string] => [field, appState[choices[field]]])
    .filter(([field, value]) => value && valuesOf(rows, field).includes(value));
  const { managementSettlement } = appState;
  return managementSettlement === "all" ? chosen : [...chosen, ["settlement", managementSettlement]];
}

/** How many of these filters narrow the rows. */
export function countManagementFilters(): number {
  return chosenValues(buildManagementRows()).length;
}

const shownRows = remembered(
  (rows: ManagementRow[], fromDate: string, toDate: string, query: string, chosen: string): ManagementRow[] => {
    const values = JSON.parse(chosen) as ReturnType<typeof chosenValues>;
    return rows.filter(
      (row) =>
        row.date >= fromDate &&
        row.date <= toDate &&
        (!query || row.productService.toLowerCase().includes(query)) &&
        values.every(([field, value]) => row[field] === value),
    );
  },
);

export function filterManagementRows(): ManagementRow[] {
  const { fromDate, toDate } = resolveManagementPeriod();
  const rows = buildManagementRows();
  const query = appState.managementProductQuery.trim().toLowerCase();
  return shownRows(rows, fromDate, toDate, query, JSON.stringify(chosenValues(rows)));
}
