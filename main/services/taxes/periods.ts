import { isPaidForm } from "../../../shared/cash";
import type { Company, F24Row, VatAdvance, VatPeriod } from "../../../shared/contracts";
import { isValidPeriod, latest, monthsAfter, todayUtc } from "../../../shared/dates";
import { formatDate, formatEuro } from "../../../shared/format";
import { integratesPurchase, isRejected } from "../../../shared/invoices";
import { groupBy } from "../../../shared/lists";
import { roundMoney, sumMoney } from "../../../shared/money";
import { isOfVat } from "../../../shared/taxes";
import {
  bearsInterest,
  isFlatRatePeriod,
  isVatAdvance,
  openingVatPeriod,
  smallestVatAdvance,
  vatAdvanceAfter,
  vatAdvanceDate,
  vatDueDate,
  vatFollowedSince,
  vatPeriodEnd,
  vatPeriodMonths,
  vatTotals,
} from "../../../shared/vat";
import { type Books, bookCollections, companyFigures, listOverCompanies } from "../common/figures";
import { isSaidDone, isSaidNotOwed, lastSaidDone } from "../common/resolutions";
import { entriesForVatPeriod, vatKnownAt, vatOfPeriods } from "../vat/registers";
import { type CreditUse, openVatCredit, type VatCredit, withOpening, withUses } from "./credit";
import { deadlineId, vatAdvance, vatPayment } from "./fiscal-calendar";
import { withLaterVat } from "./later-documents";
import { rowsOfForms } from "./older-forms";
import { daysOfPayment } from "./small-amounts";
import { paymentsWith, type TaxPayment } from "./tax-payments";

// The VAT account: one period after the other, each with what it owes, the credit that those before it have left, and
// what was paid for it.

type Totals = ReturnType<typeof vatTotals>;

interface Account {
  /** What each F24 form pays, whatever the tax. */
  rows: ReadonlyMap<string, F24Row[]>;
  periods: VatPeriod[];
}

const noAccount: Account = { rows: new Map(), periods: [] };

const companyVatAccount = companyFigures(bookCollections, (data): Account => {
  const [company] = data.companies;
  if (!company) return noAccount;
  const totals = vatOfPeriods(data, company);
  // What was paid on a document that was refused or taken back is credit, even if its period has no other one.
  const gone = [
    ...data.invoices.filter(isRejected).map(({ issueDate }) => issueDate),
    ...data.movements.filter(({ origin, reversedBy }) => origin === "spesa" && reversedBy).map(({ date }) => date),
  ];
  const emptied = new Set(gone.map((date) => vatPeriodEnd(company, date.slice(0, 7))));
  const credit = openVatCredit(data.cashLedgerDocuments, company);
  const periodsWith = (ofForms: Account["rows"]) => {
    const ofVat = paymentsOf(data, ofForms).filter(isOfVat);
    const paid = groupBy(ofVat, ({ period }) => vatPeriodEnd(company, period));
    const corrected = [...emptied].filter((period) => paid.has(period) && !totals.has(period));
    const known = new Map([...totals, ...corrected.map((period) => [period, vatTotals([])] as const)]);
    return accountPeriods(company, known, paid, credit);
  };
  const said = rowsOfForms(data, company, periodsWith);
  const known = periodsWith(said);
  const rows = withLaterVat(company, data.cashLedgerDocuments.filter(isPaidForm), said, known);
  return { rows, periods: rows === said ? known : periodsWith(rows) };
});

/** What paid forms have paid. */
function paymentsOf({ cashLedgerDocuments: forms }: Books, rows: Account["rows"]): TaxPayment[] {
  return forms.filter(isPaidForm).flatMap((form) => paymentsWith(form, rows.get(form.id) ?? []));
}

/** The VAT periods of a company, oldest first, up to the present one. Under the flat rate only some quarters owe VAT. */
export const companyVatPeriods = companyFigures(bookCollections, (data, companyId): VatPeriod[] => {
  const [company] = data.companies;
  if (!company) return [];
  const periods = companyVatAccount(data, companyId).periods.map((vatPeriod) =>
    asSaid(data, company, asFollowed(company, vatPeriod)),
  );
  const days = daysOfPayment(
    periods.map(({ period, dueDate, owed, toPay: left }) => {
      const next = isFlatRatePeriod(company, period) ? undefined : vatPeriodEnd(company, monthsAfter(period, 1));
      const paidOn = left === 0 ? firstPaidOn(data, company, period) : undefined;
      return { month: period, dueDate, owed, left, paidOn, nextDueDate: next && vatDueDate(company, next) };
    }),
  );
  return periods.map((vatPeriod, place) => ({
    ...vatPeriod,
    dueDate: days[place]!,
    ...purchasesOfNewYear(data, company, vatPeriod),
  }));
});

/** What fell due before the company was a client was somebody else's business. */
function asFollowed(company: Company, vatPeriod: VatPeriod): VatPeriod {
  return vatPeriod.dueDate >= vatFollowedSince(company) ? vatPeriod : { ...vatPeriod, toPay: 0, interestToPay: 0 };
}

/** Nobody knows when a purchase arrived that was entered in January, but whoever pays has to. */
function purchasesOfNewYear(
  data: Books,
  company: Company,
  { period, dueDate }: VatPeriod,
): Pick<VatPeriod, "enteredInNewYear"> {
  const newYear = `${Number(period.slice(0, 4)) + 1}-01-01`;
  const today = todayUtc();
  if (!period.endsWith("-12") || today < newYear || today > dueDate) return {};
  const late = new Set(
    data.invoices.flatMap((one) => (one.createdAt >= newYear && !integratesPurchase(one) ? one.id : [])),
  );
  const purchases = entriesForVatPeriod(data, company, period).filter(
    ({ invoiceId, registerType }) => registerType === "acquisti" && late.has(invoiceId),
  );
  const enteredInNewYear = sumMoney(purchases, ({ vat }) => vat);
  return enteredInNewYear > 0 ? { enteredInNewYear } : {};
}

/**
 * A period as the firm's word leaves it: that settles what was known to be owed when it was given, unless the period wasn't
 * over. Forms that were paid until then, or that pay more than was found since, alone tell what is left.
 */
function asSaid(data: Books, company: Company, known: VatPeriod): VatPeriod {
  const { advance, missedAdvance, ...withoutAdvance } = known;
  const { period, paid, balance, toPay } = withoutAdvance;
  const isAsked = advance !== undefined || missedAdvance !== undefined;
  const isNotOwed = isAsked && isSaidNotOwed(data, deadlineId(vatAdvance, company, period), period);
  const vatPeriod = isNotOwed ? withoutAdvance : known;
  const payment = deadlineId(vatPayment, company, period);
  if (toPay === 0 || !isSaidDone(data, payment)) return vatPeriod;
  const said = lastSaidDone(data, payment, paid > 0 ? firstPaidOn(data, company, period) : undefined);
  if (said ? said.slice(0, 7) <= period : paid > 0) return vatPeriod;
  const found = Math.max(0, roundMoney(balance - Math.max(0, vatKnownAt(data, company, period, said))));
  const interest = bearsInterest(company, period) ? interestOn(found, period, []) : 0;
  const later = roundMoney(found + interest - paid);
  if (later < 0) return vatPeriod;
  const left = Math.min(toPay, later);
  return { ...withoutAdvance, toPay: left, interestToPay: Math.min(left, interest), isPaid: left === 0 };
}

function firstPaidOn(data: Books, company: Company, period: string): string | undefined {
  const days = companyTaxPayments(data, company.id).flatMap((payment) =>
    isOfVat(payment) && vatPeriodEnd(company, payment.period) === period ? payment.date : [],
  );
  return days.sort()[0];
}

/** The advance of the December to come, as it will be asked for then: its own VAT isn't known yet. */
const comingVatAdvances = companyFigures(bookCollections, (data, companyId): VatPeriod[] => {
  const [company] = data.companies;
  const year = todayUtc().slice(0, 4);
  if (!company || todayUtc() >= `${year}-12`) return [];
  const lastYear = companyVatAccount(data, companyId).periods.find(({ period }) => period === `${Number(year) - 1}-12`);
  const december = periodWith(company, `${year}-12`, undefined, [], 0);
  const { advance } = advanceOf(company, december, lastYear, `${year}-12-01`);
  return advance?.amount === undefined ? [] : [asSaid(data, company, { ...december, advance })];
});

export const listComingVatAdvances = listOverCompanies(comingVatAdvances);

/** The periods whose advance is to be paid now, whatever the firm says of it. */
export function companyVatAdvances(data: Books, companyId: string): (VatPeriod & { advance: VatAdvance })[] {
  return companyVatAccount(data, companyId).periods.flatMap(({ advance, ...vatPeriod }) =>
    advance ? [{ ...vatPeriod, advance }] : [],
  );
}

/** What each F24 form of a company pays, by the ids of the forms. */
export function companyF24Rows(data: Books, companyId: string): ReadonlyMap<string, F24Row[]> {
  return companyVatAccount(data, companyId).rows;
}

/** All that a company has paid with F24 forms. */
export const companyTaxPayments = companyFigures(bookCollections, (data, companyId) =>
  paymentsOf(data, companyF24Rows(data, companyId)),
);

export const listVatPeriods = listOverCompanies(companyVatPeriods);

/** That of the period which a month belongs to. */
export function vatPeriodOf(data: Books, company: Company, month: string): VatPeriod {
  const period = vatPeriodEnd(company, month);
  const vatPeriod = companyVatPeriods(data, company.id).find((one) => one.period === period);
  return vatPeriod ?? periodWith(company, period, undefined, [], 0);
}

/** Sentences to follow the amount that is left: what was taken off, and what is in it besides the tax. */
export function partsOfVat(vatPeriod: VatPeriod): string {
  const { period, earlierCredit, paid, toPay, interestToPay, missedAdvance = 0, enteredInNewYear = 0 } = vatPeriod;
  const { waitingCredit = 0 } = vatPeriod;
  const parts = [
    earlierCredit > 0 && ` Credito periodi precedenti detratto ${formatEuro(earlierCredit)}.`,
    toPay > 0 &&
      waitingCredit > 0 &&
      ` Credito IVA iniziale di ${formatEuro(waitingCredit)} non ancora detratto: confermalo in IVA.`,
    paid > 0 && ` Gia versati ${formatEuro(paid)}.`,
    interestToPay > 0 && ` Compresi interessi 1% per liquidazione trimestrale ${formatEuro(interestToPay)}.`,
    missedAdvance > 0 &&
      ` Acconto non versato ${formatEuro(missedAdvance)}: sanzione e interessi decorrono dal ${formatDate(vatAdvanceDate(period))}.`,
    enteredInNewYear > 0 &&
      ` Detratti ${formatEuro(enteredInNewYear)} di acquisti registrati da gennaio: l'IVA di quelli arrivati da gennaio si detrae nel nuovo anno.`,
  ];
  return parts.filter(Boolean).join("");
}

/** Without a gap, since a credit also passes through periods without documents. */
function periodsOf(company: Company, known: string[]): string[] {
  const sorted = [...known.filter(isValidPeriod), vatPeriodEnd(company, todayUtc().slice(0, 7))].sort();
  const periods = [sorted[0]!];
  while (periods.at(-1)! < sorted.at(-1)!) {
    periods.push(vatPeriodEnd(company, monthsAfter(periods.at(-1)!, 1)));
  }
  return periods;
}

function accountPeriods(
  company: Company,
  totals: Map<string, Totals>,
  paid: Map<string, TaxPayment[]>,
  opening: VatCredit,
): VatPeriod[] {
  let credit = opening;
  let lastYear: VatPeriod | undefined;
  const { period: first, isSettled } = openingVatPeriod(company);
  const confirmed = (company.openingVatCredits ?? []).flatMap((one) => (one.period === first ? first : []));
  const periods = periodsOf(company, [...totals.keys(), ...paid.keys(), ...confirmed]).flatMap((period) => {
    const ofPeriod = totals.get(period);
    const useUntil = (day: string) => {
      credit = withUses(credit, (use) => use.date <= day && (use.period ?? "") < period);
    };
    // The credit of a period is there once it is over.
    useUntil(`${period}-31`);
    if (isFlatRatePeriod(company, period)) {
      // The last return before the flat rate asks for the credit back.
      credit = { ...credit, left: 0, waiting: 0 };
      if (!ofPeriod) return [];
    }
    credit = { ...credit, left: roundMoney(credit.left + Math.max(0, -(ofPeriod?.balance ?? 0))) };
    if (period === first && !isSettled) credit = withOpening(credit, company, period);
    const dueDate = vatDueDate(company, period);
    useUntil(dueDate);
    const payments = paid.get(period) ?? [];
    // An advance was asked for by the last December: where this one has no trade, it is credit.
    const isAskedFor = totals.has(monthsAfter(period, -12)) && payments.every(({ date }) => isVatAdvance(period, date));
    const known = ofPeriod ?? (isAskedFor && dueDate < todayUtc() ? vatTotals([]) : undefined);
    const vatPeriod = periodWith(company, period, known, payments, credit.left);
    credit = withUses(
      { ...credit, left: vatPeriod.remainingCredit },
      (use) => use.date <= dueDate && use.period === period,
    );
    if (period === first && isSettled) credit = withOpening(credit, company, period);
    const advance = advanceOf(company, vatPeriod, lastYear?.period === monthsAfter(period, -12) ? lastYear : undefined);
    if (period.endsWith("-12")) lastYear = vatPeriod;
    // What waits was left by that period, and pays none after it.
    const remainingCredit = roundMoney(credit.left + (period === first ? credit.waiting : 0));
    return [
      {
        ...vatPeriod,
        remainingCredit,
        ...(period === first && credit.opening && { openingCredit: credit.opening }),
        ...(credit.waiting > 0 && { waitingCredit: credit.waiting }),
        ...advance,
      },
    ];
  });
  return withOverdrawn(company, periods, credit.overdrawn);
}

/** What was taken without being there is told with its period; what was taken before the first document, with that one's. */
function withOverdrawn(company: Company, periods: VatPeriod[], overdrawn: CreditUse[]): VatPeriod[] {
  const periodOf = ({ date }: CreditUse) =>
    latest([vatPeriodEnd(company, date.slice(0, 7)), periods[0]?.period ?? ""])!;
  const byPeriod = groupBy(overdrawn, periodOf);
  return periods.map((vatPeriod) => {
    const uses = byPeriod.get(vatPeriod.period);
    return uses ? { ...vatPeriod, overdrawnCredit: sumMoney(uses, ({ amount }) => amount) } : vatPeriod;
  });
}

/** The advance of December is paid before the documents of the period are known. What is left of it then is late. */
function advanceOf(
  company: Company,
  vatPeriod: VatPeriod,
  lastYear: VatPeriod | undefined,
  today = todayUtc(),
): Pick<VatPeriod, "advance" | "missedAdvance"> {
  const { period, paid, toPay } = vatPeriod;
  const dueDate = vatAdvanceDate(period);
  const isRunning = period === today.slice(0, 7);
  if (!period.endsWith("-12") || period > today || isFlatRatePeriod(company, period)) return {};
  if (dueDate < vatFollowedSince(company)) return {};
  // A quarter tells nothing of a month.
  const isComparable =
    lastYear && vatPeriodMonths(company, lastYear.period).length === vatPeriodMonths(company, period).length;
  if (!isComparable) return isRunning && paid === 0 && today <= dueDate ? { advance: { dueDate } } : {};
  const byLastYear = vatAdvanceAfter(lastYear);
  // Once the period is over, its own VAT tells what would have done.
  const owed = isRunning ? byLastYear : Math.min(byLastYear, vatAdvanceAfter(vatPeriod));
  const amount = roundMoney(owed - paid);
  if (owed < smallestVatAdvance || amount <= 0) return {};
  if (isRunning) return { advance: { dueDate, amount } };
  return toPay > 0 ? { missedAdvance: amount } : {};
}

function periodWith(
  company: Company,
  period: string,
  totals: Totals | undefined,
  payments: TaxPayment[],
  credit: number,
): VatPeriod {
  const { salesVat, purchaseVat, balance } = totals ?? vatTotals([]);
  const tax = Math.max(0, balance);
  const offered = Math.min(credit, tax);
  const interest = bearsInterest(company, period) ? interestOn(tax - offered, period, payments) : 0;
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
    remainingCredit: roundMoney(credit - earlierCredit + excess),
    isPaid: owed > 0 && paid >= owed,
  };
}

/** Who pays by quarter pays 1 % more; on the last one of a year only on what the advance of December has left. */
function interestOn(tax: number, period: string, payments: TaxPayment[]): number {
  const advances = payments.filter(({ date }) => isVatAdvance(period, date));
  const left = tax - sumMoney(advances, ({ amount }) => amount);
  return roundMoney(Math.max(0, left) * 0.01);
}

/**
 * What there is so far of a period that still runs, and what will be left of it once the rest of its advance is paid;
 * perhaps with VAT that isn't in the registers yet.
 */
export function vatSoFar(
  company: Company,
  { period, balance, earlierCredit, remainingCredit, owed, paid }: VatPeriod,
  { advance = 0, more = 0 },
): Pick<VatPeriod, "owed" | "toPay" | "remainingCredit"> & { tax: number } {
  const credit = roundMoney(earlierCredit + remainingCredit - Math.max(0, paid - owed) - Math.max(0, -balance));
  const tax = Math.max(0, roundMoney(balance + more - credit));
  const left = Math.max(0, roundMoney(tax - paid - advance));
  const interest = bearsInterest(company, period) ? interestOn(left, period, []) : 0;
  return {
    tax,
    owed: roundMoney(tax + interest),
    toPay: roundMoney(left + interest),
    remainingCredit: Math.max(0, roundMoney(credit - balance - more)),
  };
}
