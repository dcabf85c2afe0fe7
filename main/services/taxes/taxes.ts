import { isF24, isPaidForm } from "../../../shared/cash";
import type {
  Company,
  F24Row,
  FiscalDeadlineStatus,
  Scope,
  Snapshot,
  TaxAccount,
  TaxId,
  VatPeriod,
} from "../../../shared/contracts";
import { addDaysIso, latest, monthsAfter, todayUtc } from "../../../shared/dates";
import { ascending, groupBy } from "../../../shared/lists";
import { roundMoney, sumMoney } from "../../../shared/money";
import { stands } from "../../../shared/reversal";
import { missingRight } from "../../../shared/rights";
import { isFiscalDeadlineClosedStatus } from "../../../shared/studio";
import { paysTaxes, taxKey } from "../../../shared/taxes";
import { vatFollowedSince, vatPeriodLabel } from "../../../shared/vat";
import { recordById } from "../../storage/draft";
import { recordsById, recordsOfCompany } from "../../storage/remember";
import type { AppServices } from "../app-services";
import { scopedCompanyIds } from "../common/company-scope";
import { bookCollections, companyFigures, listOverCompanies } from "../common/figures";
import { deadlineToJudge, isJudged, isRestSaidDone, isSaidDone } from "../common/resolutions";
import { type AskedTax, askedTax, askedTaxes } from "./asked-taxes";
import { deadlineId, vatAdvance, vatPayment, withholdingsDue } from "./fiscal-calendar";
import { dayOfNextPart, daysEntered, partSaid } from "./instalments";
import { companyF24Rows, companyTaxPayments, companyVatPeriods } from "./periods";
import { daysOfPayment } from "./small-amounts";
import { debtAccount, type TaxPayment } from "./tax-payments";
import { type OwedOnWages, type Payment, totalOnWages, wagesAccount } from "./wages";
import { withheldAsPaid } from "./withholdings";

// Every tax has an account: what is owed for a period, what was paid, what is left. VAT and what was withheld are worked
// out from documents; of all others the firm or a form says how much they are.

/** All that the accounts are computed from. */
export const taxCollections = [...bookCollections, "studioSettlements"] as const;

export type TaxSources = Pick<Snapshot, (typeof taxCollections)[number]>;

const inDueOrder = ascending<TaxAccount>(({ dueDate }) => dueDate);

/** The accounts of a company, by due date. */
export const companyTaxes = companyFigures(taxCollections, (data, companyId): TaxAccount[] => {
  const [company] = data.companies;
  if (!company) return [];
  const ofForms = companyTaxPayments(data, companyId);
  const byTax = groupBy(ofForms, taxKey);
  const withheld = withheldAsPaid(data, company, byTax);
  const { wages, paid: paidWithWages } = wagesAccount(data, company, ofForms, withheld);
  const payments = new Map<string, Payment[]>(byTax);
  for (const [period, paid] of paidWithWages) payments.set(taxKey({ tax: "ritenute", period }), paid);
  const known: Known = { payments, prepared: preparedByTax(data, companyId, byTax), withheld, wages };
  const others = otherTaxes(data, company, known).map((tax) => accountOf(data, company, tax, known));
  const accounts = [...vatAccounts(data, company), ...others]
    .map((account) => ({ ...account, paidOn: lastPaidOn(account, payments) }))
    .map((account) => (account.isPaid ? account : dueWithNextPart(account, byTax, data)))
    .sort(inDueOrder);
  const days = company.hasEmployees === false && wages.size === 0 ? daysOfWithholdings(accounts) : new Map();
  return accounts.map((one) => ({ ...one, dueDate: days.get(one.deadlineId) ?? one.dueDate })).sort(inDueOrder);
});

/** What little was withheld from suppliers waits for the next month. Who pays wages pays every month. */
function daysOfWithholdings(accounts: TaxAccount[]): Map<string, string> {
  const withheld = accounts.filter(({ tax }) => tax === "ritenute");
  const days = daysOfPayment(
    withheld.map(({ period, dueDate, owed = 0, left = 0 }) => {
      // A period is the month after the one in which it was withheld.
      return { month: monthsAfter(period, -1), dueDate, owed, left, nextDueDate: monthsAfter(period, 1) };
    }),
  );
  return new Map(withheld.map(({ deadlineId }, place) => [deadlineId, days[place]!]));
}

export const listTaxes = listOverCompanies(companyTaxes, inDueOrder);

export function taxAccountOf(data: TaxSources, companyId: string, tax: TaxId): TaxAccount | undefined {
  const key = taxKey(tax);
  return companyTaxes(data, companyId).find((account) => taxKey(account) === key);
}

const openTaxes = companyFigures(taxCollections, (data, companyId) => {
  const lastYear = addDaysIso(todayUtc(), -365);
  const isPaidInParts = ({ isToldByForms, paid, dueDate }: TaxAccount) =>
    isToldByForms && paid > 0 && dueDate >= lastYear;
  const byTax = groupBy(companyTaxPayments(data, companyId), taxKey);
  return companyTaxes(data, companyId)
    .filter((account) => !account.isPaid || isPaidInParts(account))
    .map((account) => (account.isPaid ? dueWithNextPart(account, byTax, data) : account));
});

/** The days on which something was paid, the oldest first. */
function daysPaid(payments: readonly TaxPayment[] = []): string[] {
  return [...new Set(payments.map(({ date }) => date))].sort();
}

/** Whoever has begun in time to pay a tax in parts isn't late with the rest of it. */
function dueWithNextPart(
  account: TaxAccount,
  payments: ReadonlyMap<string, TaxPayment[]>,
  { manualFiscalDeadlines }: TaxSources,
): TaxAccount {
  const paidOn = daysPaid(payments.get(taxKey(account)));
  const dueDate = dayOfNextPart(account, paidOn, daysEntered(account, manualFiscalDeadlines));
  return dueDate === account.dueDate ? account : { ...account, dueDate, firstDueDate: account.dueDate };
}

/**
 * The taxes that an F24 form offers: those that companies have still to pay, and those of which nobody knows whether what
 * was paid is all.
 */
export const listOpenTaxes = listOverCompanies(openTaxes, inDueOrder);

/**
 * Writes into the forms of an older archive what they pay, as far as it can be told: once another document arrives, their
 * amounts may tell it no more.
 */
export async function nameOldPayments({ store }: AppServices, scope: Scope): Promise<void> {
  if (missingRight(scope, "cash.completeF24")) return;
  const data = await store.load();
  const found = new Map(scopedCompanyIds(data, scope).flatMap((companyId) => olderForms(data, companyId)));
  if (found.size === 0) return;
  await store.mutate((draft) => {
    for (const [id, rows] of found) {
      const form = recordById(draft.cashLedgerDocuments, id);
      if (form && isF24(form)) form.rows ??= rows;
    }
  });
}

function olderForms(data: Snapshot, companyId: string): [id: string, rows: F24Row[]][] {
  const unnamed = recordsOfCompany(data.cashLedgerDocuments, companyId)
    .filter(isF24)
    .filter((form) => paysTaxes(form) && !form.rows && stands(form));
  if (unnamed.length === 0) return [];
  const rows = companyF24Rows(data, companyId);
  return unnamed.map(({ id }) => [id, rows.get(id) ?? []]);
}

// VAT

function vatAccounts(data: TaxSources, company: Company): TaxAccount[] {
  return companyVatPeriods(data, company.id)
    .filter(({ salesVat, purchaseVat, paid, advance }) => salesVat !== 0 || purchaseVat !== 0 || paid > 0 || advance)
    .map((vatPeriod) => vatAccount(company, vatPeriod));
}

function vatAccount(company: Company, vatPeriod: VatPeriod): TaxAccount {
  const { period, salesVat, purchaseVat, owed, paid, toPay, interestToPay, earlierCredit, advance } = vatPeriod;
  const asked = advance
    ? { owed: advance.amount && roundMoney(advance.amount + paid), left: advance.amount, surcharge: 0, isPaid: false }
    : { owed, left: toPay, surcharge: interestToPay, isPaid: toPay === 0 };
  return {
    companyId: company.id,
    deadlineId: deadlineId(advance ? vatAdvance : vatPayment, company, period),
    deadlineType: "f24",
    tax: "iva",
    period,
    taxType: "iva_periodica",
    title: `${advance ? "Acconto" : "F24"} IVA ${vatPeriodLabel(company, period)}`,
    dueDate: (advance ?? vatPeriod).dueDate,
    ...asked,
    ...(period >= todayUtc().slice(0, 7) && { isMinimum: true }),
    // Its documents are kept elsewhere.
    ...(salesVat === 0 && purchaseVat === 0 && { isToldByForms: true }),
    paid,
    earlierCredit,
    accountCode: debtAccount(company, "iva_periodica", `${period}-01`),
  };
}

// All others

type Payments = ReadonlyMap<string, Payment[]>;

/** What is owed each month, by that in which it is due. */
interface Withheld {
  /** From suppliers. */
  withheld: ReadonlyMap<string, number>;
  wages: ReadonlyMap<string, OwedOnWages>;
}

/** By the key of the tax. */
interface Known extends Withheld {
  payments: Payments;
  prepared: ReadonlyMap<string, number>;
}

function owedFor(month: string, { withheld, wages }: Withheld): number {
  const ofWages = wages.get(month);
  return roundMoney((withheld.get(month) ?? 0) + (ofWages ? totalOnWages(ofWages) : 0));
}

function lastPaidOn(tax: TaxId, payments: Payments): string | undefined {
  return latest((payments.get(taxKey(tax)) ?? []).map(({ date }) => date));
}

/** What each tax was said to be by the forms that were prepared: one is made for what the others have left. */
function preparedByTax(
  data: TaxSources,
  companyId: string,
  payments: ReadonlyMap<string, TaxPayment[]>,
): Map<string, number> {
  const rows = companyF24Rows(data, companyId);
  const forms = recordsById(data.cashLedgerDocuments);
  const said = data.cashLedgerDocuments.filter(isF24).flatMap((form) =>
    (form.preparedRows ?? (isPaidForm(form) ? [] : (rows.get(form.id) ?? []))).map((row) => {
      const earlier = (payments.get(taxKey(row)) ?? []).filter(
        ({ formId }) => forms.get(formId)!.createdAt < form.createdAt,
      );
      const amount = sumMoney(earlier, ({ amount }) => amount) + row.amount - (row.surcharge ?? 0);
      return { key: taxKey(row), amount: roundMoney(amount) };
    }),
  );
  const byTax = groupBy(said, ({ key }) => key);
  return new Map([...byTax].map(([key, amounts]) => [key, Math.max(...amounts.map(({ amount }) => amount))]));
}

/** Those that are asked for, and what was withheld in months that the calendar shows no more. */
function otherTaxes(data: TaxSources, company: Company, { withheld, wages }: Withheld): AskedTax[] {
  const asked = askedTaxes(data, company);
  const known = new Set(asked.map(({ deadlineId }) => deadlineId));
  const since = vatFollowedSince(company);
  const earlier = [...new Set([...withheld.keys(), ...wages.keys()])]
    .map((month) => withholdingsDue(company, month))
    .filter(({ id, dueDate }) => !known.has(id) && dueDate >= since)
    .map((deadline) => askedTax(company, deadline));
  return [...asked, ...earlier];
}

function accountOf(data: TaxSources, company: Company, asked: AskedTax, known: Known): TaxAccount {
  const { tax, period, deadlineId, deadlineType, taxType, title, dueDate, accountCode, status } = asked;
  const payments = known.payments.get(taxKey(asked)) ?? [];
  const paid = sumMoney(payments, ({ amount }) => amount);
  const paidOn = lastPaidOn(asked, known.payments);
  const { owed, ...debt } = owedOf(company, asked, paid, known);
  const wages = asked.tax === "ritenute" ? known.wages.get(asked.period) : undefined;
  const isSaid =
    paid > 0 && paidOn ? isRestSaidDone(data, deadlineId, paidOn) : isSaidDone(data, deadlineId) || isSaidPaid(asked);
  const isClosed = status !== undefined && isFiscalDeadlineClosedStatus(status);
  const isDismissed =
    owed === undefined && isJudged(data, deadlineToJudge({ id: deadlineId, period, dueDate, pays: asked }));
  const isUnknown = owed === undefined || (debt.isToldByForms && owed === paid && isOnlyPart(data, company, asked));
  const left = isSaid || isClosed || isDismissed ? 0 : isUnknown ? undefined : Math.max(0, roundMoney(owed - paid));
  return {
    companyId: company.id,
    deadlineId,
    deadlineType,
    tax,
    period,
    taxType,
    title,
    dueDate,
    owed,
    ...debt,
    paid,
    left,
    ...(wages && { wages: partsOfWages(wages, left, payments) }),
    surcharge: 0,
    isPaid: left === 0,
    accountCode,
  };
}

/** "Rata 1 di 3": the last form may say that more of its tax is to come than the firm has entered. */
function isOnlyPart(data: TaxSources, { id }: Company, asked: AskedTax): boolean {
  const payments = companyTaxPayments(data, id).filter((one) => taxKey(one) === taxKey(asked));
  const last = payments.toSorted(ascending(({ date }) => date)).at(-1);
  const part = partSaid(asked, last && recordsById(data.cashLedgerDocuments).get(last.formId));
  if (!part) return false;
  const next = dayOfNextPart(asked, daysPaid(payments));
  const entered = daysEntered(asked, data.manualFiscalDeadlines).filter((day) => day >= next);
  return part.number + entered.length < part.count;
}

/** What is left of each part: suppliers' withholdings are paid first, then those of wages, unless a row names INPS. */
function partsOfWages(owed: OwedOnWages, left = 0, payments: readonly Payment[]): TaxAccount["wages"] {
  const named = sumMoney(payments, ({ tax = "ritenute", amount }) => (tax === "ritenute" ? 0 : amount));
  const toInps = Math.max(0, Math.min(left, roundMoney(owed.contributions - named)));
  return {
    withheld: { owed: owed.withheld, left: Math.min(owed.withheld, roundMoney(left - toInps)) },
    contributions: { owed: owed.contributions, left: toInps },
  };
}

/** Whether the firm has entered a deadline as paid: that awaits its receipt. */
export function isSaidPaid({ status }: { status?: FiscalDeadlineStatus }): boolean {
  return status === "pagata" || status === "quietanza_caricata";
}

type Debt = Pick<TaxAccount, "owed" | "isMinimum" | "isToldByForms">;

/** What the firm says counts before what forms say; without either nobody knows it. */
function owedOf(company: Company, asked: AskedTax, paid: number, known: Known): Debt {
  if (asked.tax === "ritenute") return owedOnWithholdings(company, asked, paid, known);
  if (asked.amount !== undefined) return { owed: asked.amount };
  const said = Math.max(known.prepared.get(taxKey(asked)) ?? 0, paid);
  return { owed: said > 0 ? said : lastInstalment(asked, known), isToldByForms: true };
}

/**
 * The fixed contributions of craftsmen and traders come in equal parts: the last one that was paid tells what is late, and
 * the next. Those after it are still far, and May begins a new year with an amount of its own.
 */
function lastInstalment({ tax, period, dueDate }: AskedTax, { payments }: Known): number | undefined {
  const monthOf = (name: string) => /^inps-(\d\d) (\d{4})$/.exec(name)?.slice(1).reverse().join("-") ?? "";
  const month = monthOf(taxKey({ tax, period }));
  if (!month || monthsAfter(dueDate, -3) + dueDate.slice(7) > todayUtc()) return undefined;
  const may = `${monthsAfter(month, -4).slice(0, 4)}-05`;
  const earlier = [...payments.keys()].filter((name) => monthOf(name) >= may && monthOf(name) < month);
  const last = earlier.sort(ascending(monthOf)).at(-1);
  return last ? sumMoney(payments.get(last)!, ({ amount }) => amount) : undefined;
}

/**
 * Known once the month in which it was withheld is over. What wages owe is known once they are posted with their
 * contributions: until then who has employees, or hasn't said so, owes something in any case.
 */
function owedOnWithholdings({ hasEmployees }: Company, asked: AskedTax, paid: number, known: Known): Debt {
  const { contributions } = known.wages.get(asked.period) ?? {};
  const owed = owedFor(asked.period, known);
  const isOver = todayUtc().slice(0, 7) >= asked.period;
  if (hasEmployees === false && contributions === undefined && isOver) return { owed };
  const said = Math.max(owed, known.prepared.get(taxKey(asked)) ?? 0, paid);
  return {
    owed: said > 0 || hasEmployees === false ? said : undefined,
    ...(!(isOver && contributions) && { isMinimum: true }),
  };
}
