import { isEconomicallyRelevantInvoice, type OpenInstallment } from "../../../shared/amounts";
import type {
  AgingBucket,
  AgingBucketTotal,
  AgingItem,
  CompanyAging,
  CompanySelection,
  Invoice,
  Snapshot,
} from "../../../shared/contracts";
import { daysBetween, todayUtc } from "../../../shared/dates";
import { creditsAnother, documentName, isRejected } from "../../../shared/invoices";
import { descending } from "../../../shared/lists";
import { exceeds, roundMoney, sumMoney } from "../../../shared/money";
import { listOpenInstallments } from "../accounting/settlement";
import { companyItem, type Reach, reachedCompanyIds } from "../common/company-scope";
import { invoiceCounterpartyName } from "../common/counterparties";
import { companyFigures } from "../common/figures";

const buckets: { bucket: AgingBucket; label: string; until: number }[] = [
  { bucket: "non_scaduto", label: "Non scaduto", until: 0 },
  { bucket: "0_30", label: "0-30 giorni", until: 30 },
  { bucket: "31_60", label: "31-60 giorni", until: 60 },
  { bucket: "61_90", label: "61-90 giorni", until: 90 },
  { bucket: "oltre_90", label: "Oltre 90 giorni", until: Number.POSITIVE_INFINITY },
];

function agingBucket(daysOverdue: number): AgingBucket {
  return buckets.find(({ until }) => daysOverdue <= until)?.bucket ?? "oltre_90";
}

export function computeStudioAging(data: Snapshot, scope: Reach, { companyId }: CompanySelection): CompanyAging[] {
  return reachedCompanyIds(data, scope, companyId).map((id) => companyAging(data, id));
}

/** What a company still has to collect and to pay, by how long it is overdue. */
export const companyAging = companyFigures(
  ["companies", "customers", "invoices", "movements", "studioSettlements"],
  (data, companyId): CompanyAging => {
    const rows = data.invoices
      .filter((invoice) => isEconomicallyRelevantInvoice(invoice) || isRejected(invoice))
      .filter((invoice) => !creditsAnother(invoice))
      .flatMap((invoice) => listOpenInstallments(data, invoice).map((part) => agingItem(data, invoice, part)))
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

type Ledger = Pick<Snapshot, "companies" | "customers" | "invoices" | "movements" | "studioSettlements">;

function agingItem(data: Ledger, invoice: Invoice, part: OpenInstallment): AgingItem {
  const { id, companyId, cycle } = invoice;
  const { dueDate, amount: originalAmount, open: residualAmount, place } = part;
  // For what is to be paid back of an invoice no day was agreed.
  const hasDueDate = residualAmount > 0 || invoice.type === "TD04";
  const daysOverdue = hasDueDate ? daysBetween(dueDate, todayUtc()) : 0;
  return {
    id: `aging-${id}-${place}`,
    ...companyItem(data, companyId),
    counterparty: invoiceCounterpartyName(data, invoice),
    documentNumber: documentName(invoice),
    cycle,
    dueDate,
    daysOverdue,
    bucket: agingBucket(daysOverdue),
    amount: residualAmount,
    originalAmount,
    settledAmount: Math.min(Math.abs(originalAmount), roundMoney(Math.abs(originalAmount - residualAmount))),
    residualAmount,
    status: daysOverdue <= 0 ? "non_scaduto" : daysOverdue > 60 ? "critico" : "scaduto",
    invoiceId: id,
  };
}

function isOverdue({ daysOverdue }: AgingItem): boolean {
  return daysOverdue > 0;
}

function total(rows: AgingItem[]): number {
  return sumMoney(rows, ({ amount }) => amount);
}

function summarizeAgingBuckets(rows: AgingItem[]): AgingBucketTotal[] {
  return buckets.map(({ bucket, label }) => {
    const inside = rows.filter((row) => row.bucket === bucket);
    return { bucket, label, amount: total(inside), count: inside.length };
  });
}
