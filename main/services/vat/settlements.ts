import { isFlatRate } from "../../../shared/companies";
import type { Company, VatRegisterEntry, VatSettlement } from "../../../shared/contracts";
import { dateIso, isValidPeriod, todayUtc } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { groupBy } from "../../../shared/lists";
import { differs, roundMoney } from "../../../shared/money";
import { vatDueDate, vatPeriodMonths, vatTotals } from "../../../shared/vat";
import { onlyCompany } from "../common/company-scope";
import { type Books, bookCollections, companyFigures, listOverCompanies } from "../common/figures";
import { vatPaidWith } from "./f24-forms";
import { computeVatRegisters } from "./registers";

// What VAT is to be paid: one period after the other, each with the credit that those before it have left.

/** The settlements of a company, oldest first, up to the present one. Time under the flat rate has none. */
export const companyVatSettlements = companyFigures(bookCollections, (data, companyId): VatSettlement[] => {
  const [company] = data.companies;
  if (!company) return [];
  const entries = groupBy(computeVatRegisters(data, onlyCompany(companyId)), ({ date }) =>
    settledPeriod(company, date.slice(0, 7)),
  );
  let credit = 0;
  return periodsOf(company, [...entries.keys()]).flatMap((period) => {
    const ofPeriod = entries.get(period) ?? [];
    if (ofPeriod.length === 0 && isFlatRate(company, `${period}-01`)) {
      // The last return before the flat rate asks for the credit back.
      credit = 0;
      return [];
    }
    const settlement = settle(data, company, period, ofPeriod, credit);
    credit = settlement.remainingCredit;
    return [settlement];
  });
});

export const listVatSettlements = listOverCompanies(companyVatSettlements);

/** That of the period which a month belongs to. */
export function vatSettlementOf(data: Books, company: Company, month: string): VatSettlement {
  const period = settledPeriod(company, month);
  const settlement = companyVatSettlements(data, company.id).find((one) => one.period === period);
  return settlement ?? settle(data, company, period, [], 0);
}

/** A sentence to follow the amount that is to be paid; nothing where no credit is taken off. */
export function deductedCredit({ earlierCredit }: VatSettlement): string {
  return earlierCredit > 0 ? ` Credito periodi precedenti detratto ${formatEuro(earlierCredit)}.` : "";
}

function settledPeriod(company: Company, month: string): string {
  return vatPeriodMonths(company, month).at(-1)!;
}

/** Without a gap, since a credit also passes through periods without documents. */
function periodsOf(company: Company, withDocuments: string[]): string[] {
  const known = [...withDocuments.filter(isValidPeriod), settledPeriod(company, todayUtc().slice(0, 7))].sort();
  const periods = [known[0]!];
  while (periods.at(-1)! < known.at(-1)!) {
    const [year, month] = periods.at(-1)!.split("-").map(Number) as [number, number];
    periods.push(settledPeriod(company, dateIso(year, month + 1, 1).slice(0, 7)));
  }
  return periods;
}

function settle(
  { cashLedgerDocuments: documents, ravvedimentoCalculations: latePayments }: Books,
  company: Company,
  period: string,
  entries: VatRegisterEntry[],
  credit: number,
): VatSettlement {
  const { salesVat, purchaseVat, balance } = vatTotals(entries);
  const owed = Math.max(0, balance);
  const dueDate = vatDueDate(company, period);
  const paidOf = (amount: number) =>
    documents.flatMap((form) => vatPaidWith(form, company, { period, dueDate, amount }, latePayments) ?? []);
  // Who has paid all that a period owes has left the credit untouched.
  const isPaidInFull = credit > 0 && owed > 0 && paidOf(owed).some((paid) => !differs(paid, owed));
  const earlierCredit = isPaidInFull ? 0 : Math.min(credit, owed);
  const toPay = roundMoney(owed - earlierCredit);
  const isPaid = toPay > 0 && paidOf(toPay).length > 0;
  return {
    companyId: company.id,
    period,
    dueDate,
    salesVat,
    purchaseVat,
    balance,
    earlierCredit,
    interest: 0,
    owed: toPay,
    paid: isPaid ? toPay : 0,
    toPay,
    remainingCredit: roundMoney(credit - earlierCredit + owed - balance),
    isPaid,
  };
}
