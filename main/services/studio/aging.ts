/*
 * Lists what each reached company still has open with its customers and suppliers, and how late it
 * is. Open installments of invoices and cash ledger documents are first brought into the common
 * form `Open`; `agingItem` then counts the days up to today and picks bucket and status.
 * `companyAging` sorts the rows, parts them by cycle and sums them. Amounts keep their sign, so
 * what is to be paid back lowers the totals.
 */
import { type OpenInstallment, partId } from "../../../shared/amounts";
import { cashDocumentTypeLabel, cashPartyAmount, openCashAmount } from "../../../shared/cash";
import type {
  AgingBucket,
  AgingBucketTotal,
  AgingItem,
  CashLedgerDocument,
  CompanyAging,
  CompanyItem,
  CompanySelection,
  Invoice,
  Snapshot,
} from "../../../shared/contracts";
import { daysBetween, todayUtc } from "../../../shared/dates";
import { formatDate } from "../../../shared/format";
import { documentName } from "../../../shared/invoices";
import { descending } from "../../../shared/lists";
import { exceeds, roundMoney, sumMoney } from "../../../shared/money";
import { listOpenInstallments } from "../accounting/settlement";
import { companyItem, type Reach, reachedCompanyIds } from "../common/company-scope";
import { invoiceCounterpartyName } from "../common/counterparties";
import { companyFigures } from "../common/figures";

/**
 * Must stay in ascending order, since the first fitting limit wins. Limits are inclusive: 30 days
 * fall into `0_30`, 31 into `31_60`, and 0 days are not overdue yet.
 */
const buckets: { bucket: AgingBucket; label: string; until: number }[] = [
  { bucket: "non_scaduto", label: "Non scaduto", until: 0 },
  { bucket: "0_30", label: "0-30 giorni", until: 30 },
  { bucket: "31_60", label: "31-60 giorni", until: 60 },
  { bucket: "61_90", label: "61-90 giorni", until: 90 },
  { bucket: "oltre_90", label: "Oltre 90 giorni", until: Number.POSITIVE_INFINITY },
];

function agingBucket(daysOverdue: number): AgingBucket {
  // The last limit is infinite and takes any number of days; the fallback is reached only by NaN.
  return buckets.find(({ until }) => daysOverdue <= until)?.bucket ?? "oltre_90";
}

export function computeStudioAging(data: Snapshot, scope: Reach, { companyId }: CompanySelection): CompanyAging[] {
  return reachedCompanyIds(data, scope, companyId).map((id) => companyAging(data, id));
}

/** What a company still has to collect and to pay, by how long it is overdue. */
export const companyAging = companyFigures(
  ["companies", "customers", "invoices", "movements", "studioSettlements", "cashLedgerDocuments"],
  (data, companyId): CompanyAging => {
    // An invoice gives one row for each open installment, so parts with different due dates can
    // stand in different buckets.
    const ofInvoices = data.invoices.flatMap((invoice) =>
      listOpenInstallments(data, invoice).map((part) => invoiceItem(data, invoice, part)),
    );
    const ofReceipts = data.cashLedgerDocuments.map(receiptItem);
    // The residual is tested without its sign, otherwise sums to be paid back would drop out. The
    // sort puts the longest overdue first and, among equals, the larger amount whatever its sign.
    const rows = [...ofInvoices, ...ofReceipts]
      .map((item) => agingItem(companyItem(data, companyId), item))
      .filter(({ residualAmount }) => exceeds(Math.abs(residualAmount), 0))
      .sort(
        descending(
          ({ daysOverdue }) => daysOverdue,
          ({ amount }) => Math.abs(amount),
        ),
      );
    const receivables = rows.filter(({ cycle }) => cycle === "attiva");
    const payables = rows.filter(({ cycle }) => cycle === "passiva");
    return {
      ...companyItem(data, companyId),
      receivablesTotal: total(receivables),
      payablesTotal: total(payables),
      overdueReceivables: total(receivables.filter(isOverdue)),
      overduePayables: total(payables.filter(isOverdue)),
      receivables: summarizeAgingBuckets(receivables),
      payables: summarizeAgingBuckets(payables),
      rows,
    };
  },
);

/**
 * The builders below set either `invoiceId` or `cashDocumentId`. `hasDueDate` serves `agingItem`
 * alone, which takes it out of the row.
 */
type Open = Pick<
  AgingItem,
  "id" | "counterparty" | "documentNumber" | "cycle" | "dueDate" | "originalAmount" | "residualAmount"
> &
  Partial<Pick<AgingItem, "invoiceId" | "cashDocumentId">> & { hasDueDate: boolean };

function invoiceItem(data: Pick<Snapshot, "customers">, invoice: Invoice, part: OpenInstallment): Open {
  return {
    id: `aging-${partId(invoice, part)}`,
    counterparty: invoiceCounterpartyName(data, invoice),
    documentNumber: documentName(invoice),
    cycle: invoice.cycle,
    dueDate: part.dueDate,
    originalAmount: part.amount,
    residualAmount: part.open,
    invoiceId: invoice.id,
    // For what is to be paid back of an invoice no day was agreed.
    hasDueDate: part.open > 0 || invoice.type === "TD04",
  };
}

function receiptItem(document: CashLedgerDocument): Open {
  // A document without a due date is due on its own day.
  const { id, subjectName, type, direction, date, dueDate = date } = document;
  return {
    id: `aging-${id}`,
    counterparty: subjectName,
    documentNumber: `${cashDocumentTypeLabel(type)} del ${formatDate(date)}`,
    cycle: direction === "entrata" ? "attiva" : "passiva",
    dueDate,
    originalAmount: cashPartyAmount(document),
    residualAmount: openCashAmount(document),
    cashDocumentId: id,
    hasDueDate: true,
  };
}

function agingItem(company: CompanyItem, { hasDueDate, ...item }: Open): AgingItem {
  const { dueDate, originalAmount, residualAmount } = item;
  // Without an agreed day the count is 0, which makes the row "non_scaduto" in both bucket and
  // status.
  const daysOverdue = hasDueDate ? daysBetween(dueDate, todayUtc()) : 0;
  // The settled amount is the distance between original and residual, capped at the original: 100
  // with 30 open gives 70, while 100 with -20 open gives 120 and is cut to 100. The status turns
  // critical after day 60: 60 is "scaduto", 61 "critico".
  return {
    ...company,
    ...item,
    daysOverdue,
    bucket: agingBucket(daysOverdue),
    amount: residualAmount,
    settledAmount: Math.min(Math.abs(originalAmount), roundMoney(Math.abs(originalAmount - residualAmount))),
    status: daysOverdue <= 0 ? "non_scaduto" : daysOverdue > 60 ? "critico" : "scaduto",
  };
}

function isOverdue({ daysOverdue }: AgingItem): boolean {
  return daysOverdue > 0;
}

function total(rows: AgingItem[]): number {
  return sumMoney(rows, ({ amount }) => amount);
}

/**
 * Buckets without rows are returned too, with a count of 0, so the result has the same length and
 * order as `buckets`.
 */
function summarizeAgingBuckets(rows: AgingItem[]): AgingBucketTotal[] {
  return buckets.map(({ bucket, label }) => {
    const inside = rows.filter((row) => row.bucket === bucket);
    return { bucket, label, amount: total(inside), count: inside.length };
  });
}
