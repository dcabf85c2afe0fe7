import { isPaidForm } from "../../../shared/cash";
import { settlesByQuarter } from "../../../shared/companies";
import type { Company, VatSettlement } from "../../../shared/contracts";
import { dateIso, isValidPeriod, todayUtc } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { isRejected } from "../../../shared/invoices";
import { groupBy } from "../../../shared/lists";
import { differs, roundMoney, sumMoney } from "../../../shared/money";
import { isFlatRatePeriod, taxNamedBy, vatDueDate, vatPeriodMonths, vatTotals } from "../../../shared/vat";
import { isCentralStore } from "../../storage/data-store";
import { recordById } from "../../storage/draft";
import type { AppServices } from "../app-services";
import { onlyCompany } from "../common/company-scope";
import { type Books, bookCollections, companyFigures, listOverCompanies } from "../common/figures";
import { formsWithoutTax, type VatPayment, vatPayment } from "./f24-forms";
import { computeVatRegisters } from "./registers";

// The VAT account: one period after the other, each with what it owes, the credit that those before it have left, and
// what was paid for it.

type Totals = ReturnType<typeof vatTotals>;

interface Account {
  payments: VatPayment[];
  settlements: VatSettlement[];
}

const noAccount: Account = { payments: [], settlements: [] };

const companyVatAccount = companyFigures(bookCollections, (data, companyId): Account => {
  const [company] = data.companies;
  if (!company) return noAccount;
  const entries = groupBy(computeVatRegisters(data, onlyCompany(companyId)), ({ date }) =>
    settledPeriod(company, date.slice(0, 7)),
  );
  const totals = new Map([...entries].map(([period, ofPeriod]) => [period, vatTotals(ofPeriod)]));
  const named = paymentsNamed(data);
  const paid = new Set(named.map(({ period }) => settledPeriod(company, period)));
  // What was paid on an invoice that was refused afterwards is credit, even if its period has no other document.
  for (const { issueDate } of data.invoices.filter(isRejected)) {
    const period = settledPeriod(company, issueDate.slice(0, 7));
    if (paid.has(period) && !totals.has(period)) totals.set(period, vatTotals([]));
  }
  const used = compensations(data, company);
  const settled = (payments: VatPayment[]) => vatAccount(company, totals, used, payments);
  return withOldForms(data, company, settled, named);
});

/** The settlements of a company, oldest first, up to the present one. Under the flat rate only some months owe VAT. */
export function companyVatSettlements(data: Books, companyId: string): VatSettlement[] {
  return companyVatAccount(data, companyId).settlements;
}

/**
 * Writes into the forms of an older archive which VAT they pay, as far as their amounts tell. Once another document
 * arrives, they may tell it no more.
 */
export async function nameOldPayments({ store }: AppServices): Promise<void> {
  // The central archive is open to signed-in users alone.
  if (isCentralStore(store)) return;
  const data = await store.load();
  const unnamed = data.cashLedgerDocuments.filter((form) => isPaidForm(form) && !form.pays);
  const ids = new Set(unnamed.map(({ id }) => id));
  const found = [...new Set(unnamed.map(({ companyId }) => companyId))]
    .flatMap((companyId) => companyVatAccount(data, companyId).payments)
    .filter(({ formId }) => ids.has(formId));
  if (found.length === 0) return;
  await store.mutate((draft) => {
    for (const { formId, period } of found) {
      const form = recordById(draft.cashLedgerDocuments, formId);
      if (form) form.pays ??= { tax: "iva", period };
    }
  });
}

export const listVatSettlements = listOverCompanies(companyVatSettlements);

/** That of the period which a month belongs to. */
export function vatSettlementOf(data: Books, company: Company, month: string): VatSettlement {
  const period = settledPeriod(company, month);
  const settlement = companyVatSettlements(data, company.id).find((one) => one.period === period);
  return settlement ?? settle(company, period, undefined, [], 0);
}

/** Sentences to follow the amount that is left: what was taken off, and what is in it besides the tax. */
export function partsOfVat({ earlierCredit, paid, interestToPay }: VatSettlement): string {
  const parts = [
    earlierCredit > 0 && ` Credito periodi precedenti detratto ${formatEuro(earlierCredit)}.`,
    paid > 0 && ` Gia versati ${formatEuro(paid)}.`,
    interestToPay > 0 && ` Compresi interessi 1% per liquidazione trimestrale ${formatEuro(interestToPay)}.`,
  ];
  return parts.filter(Boolean).join("");
}

function settledPeriod(company: Company, month: string): string {
  return vatPeriodMonths(company, month).at(-1)!;
}

/** Without a gap, since a credit also passes through periods without documents. */
function periodsOf(company: Company, known: string[]): string[] {
  const sorted = [...known.filter(isValidPeriod), settledPeriod(company, todayUtc().slice(0, 7))].sort();
  const periods = [sorted[0]!];
  while (periods.at(-1)! < sorted.at(-1)!) {
    const [year, month] = periods.at(-1)!.split("-").map(Number) as [number, number];
    periods.push(settledPeriod(company, dateIso(year, month + 1, 1).slice(0, 7)));
  }
  return periods;
}

function vatAccount(
  company: Company,
  totals: Map<string, Totals>,
  used: Map<string, number>,
  payments: VatPayment[],
): VatSettlement[] {
  const paid = groupBy(payments, ({ period }) => settledPeriod(company, period));
  let credit = 0;
  return periodsOf(company, [...totals.keys(), ...paid.keys()]).flatMap((period) => {
    const ofPeriod = totals.get(period);
    const left = roundMoney(credit - (used.get(period) ?? 0));
    credit = Math.max(0, left);
    if (isFlatRatePeriod(company, period)) {
      // The last return before the flat rate asks for the credit back.
      credit = 0;
      if (!ofPeriod) return [];
    }
    const settlement = settle(company, period, ofPeriod, paid.get(period) ?? [], credit);
    credit = settlement.remainingCredit;
    return [left < 0 ? { ...settlement, overdrawnCredit: -left } : settlement];
  });
}

function settle(
  company: Company,
  period: string,
  totals: Totals | undefined,
  payments: VatPayment[],
  credit: number,
): VatSettlement {
  const { salesVat, purchaseVat, balance } = totals ?? vatTotals([]);
  const tax = Math.max(0, balance);
  const offered = Math.min(credit, tax);
  const interest = settlesByQuarter(company, period) ? interestOn(tax - offered, period, payments) : 0;
  const interestPaid = Math.min(
    interest,
    sumMoney(payments, ({ surcharge }) => surcharge),
  );
  const taxPaid = sumMoney(payments, ({ amount }) => amount);
  const paid = roundMoney(taxPaid + interestPaid);
  // Who has paid without the credit still has it.
  const earlierCredit = roundMoney(Math.max(0, offered - Math.max(0, paid - (tax - offered + interest))));
  const owed = roundMoney(tax - earlierCredit + interest);
  const toPay = roundMoney(Math.max(0, owed - paid));
  // What was paid for a period without documents pays for documents that are kept elsewhere.
  const excess = totals ? Math.max(0, paid - owed) : 0;
  return {
    companyId: company.id,
    period,
    dueDate: vatDueDate(company, period),
    salesVat,
    purchaseVat,
    balance,
    earlierCredit,
    interest,
    owed,
    paid,
    toPay,
    interestToPay: Math.min(toPay, roundMoney(interest - interestPaid)),
    remainingCredit: roundMoney(credit - earlierCredit + tax - balance + excess),
    isPaid: owed > 0 && toPay === 0,
  };
}

/** Who settles by quarter pays 1 % more; on the last one of a year only on what the advance of December has left. */
function interestOn(tax: number, period: string, payments: VatPayment[]): number {
  const advances = payments.filter(({ date }) => period.endsWith("-12") && date.slice(0, 7) <= period);
  const left = tax - sumMoney(advances, ({ amount }) => amount);
  return roundMoney(Math.max(0, left) * 0.01);
}

/**
 * The credit with which other taxes were paid, by the period in which that was. What a form for VAT names is older than
 * this account.
 */
function compensations({ cashLedgerDocuments }: Books, company: Company): Map<string, number> {
  const forms = cashLedgerDocuments.filter(
    (form) => isPaidForm(form) && form.vatCredit && taxNamedBy(form)?.tax !== "iva",
  );
  const byPeriod = groupBy(forms, ({ paidAt, date }) => settledPeriod(company, (paidAt || date).slice(0, 7)));
  return new Map(
    [...byPeriod].map(([period, ofPeriod]) => [period, sumMoney(ofPeriod, ({ vatCredit = 0 }) => vatCredit)]),
  );
}

/** What was paid with forms that name a period. */
function paymentsNamed({ cashLedgerDocuments: forms }: Books): VatPayment[] {
  return forms.filter(isPaidForm).flatMap((form) => {
    const pays = taxNamedBy(form);
    return pays?.tax === "iva" ? vatPayment(form, pays.period) : [];
  });
}

/** Adds the forms that name none, where their very amount is open of one period alone. */
function withOldForms(
  { cashLedgerDocuments: forms }: Books,
  company: Company,
  settled: (payments: VatPayment[]) => VatSettlement[],
  named: VatPayment[],
): Account {
  let account: Account = { payments: named, settlements: settled(named) };
  for (const form of formsWithoutTax(forms, company)) {
    const paidIn = (form.paidAt || form.date).slice(0, 7);
    const fitting = account.settlements.filter(({ period, ...open }) => period < paidIn && mayBeAll(form.total, open));
    if (fitting.length !== 1) continue;
    const payments = [...account.payments, vatPayment(form, fitting[0]!.period)];
    account = { payments, settlements: settled(payments) };
  }
  return account;
}

/** Whether an amount is all that a period has left, with or without the interest, or all that it owes of its own. */
function mayBeAll(amount: number, { toPay, interestToPay, balance, paid }: Omit<VatSettlement, "period">): boolean {
  return [toPay, toPay - interestToPay, ...(paid > 0 ? [] : [balance])].some((one) => !differs(one, amount));
}
