import { invoiceAccountingSign, vatPaidByBuyer } from "../../../../shared/amounts";
import { isFlatRate, paysCorporateTax } from "../../../../shared/companies";
import type {
  CashLedgerDocument,
  Company,
  FiscalDeadline,
  Invoice,
  TaxAccount,
  VatPeriod,
} from "../../../../shared/contracts";
import { isValidPeriod, latest, monthLabel, monthsAfter, monthsOfQuarter, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { isToItself } from "../../../../shared/invoices";
import { ascending, groupBy } from "../../../../shared/lists";
import { roundMoney, sumMoney } from "../../../../shared/money";
import { remembered } from "../../../../shared/remember";
import { isFiscalDeadlineClosedStatus } from "../../../../shared/studio";
import { f24Rows, isOfVat, paysTaxes, taxKey } from "../../../../shared/taxes";
import {
  isFlatRatePeriod,
  vatAdvanceDate,
  vatDueDate,
  vatLeft,
  vatPeriodEnd,
  vatPeriodMonths,
} from "../../../../shared/vat";
import { recordsById } from "../../../storage/remember";
import { askedTax } from "../../taxes/asked-taxes";
import { asksForPayment, comingCalendar, withholdingsDue } from "../../taxes/fiscal-calendar";
import { dayOfNextPart, daysOfParts, instalmentIn, partSaid } from "../../taxes/instalments";
import { vatSoFar } from "../../taxes/periods";
import { paidWithLast } from "../../taxes/small-amounts";
import type { TaxPayment } from "../../taxes/tax-payments";
import type { AiContext } from "../context";
import type { Kind, Period, Row } from "../query";
import { formatIsoDate } from "../text";
import { invoicePayments } from "./documents";
import { monthsPeriod, vatPeriodName } from "./months";
import { standing } from "./standing";

// What is owed to the State, and what is only to be handed in.

/** "2026-07", "2026-Q1" or "2026" as its days; nothing for the words of a deadline that was entered by hand. */
function periodOf(text: string): Period | undefined {
  const [, year, quarter] = /^(\d{4})(?:[- ]Q([1-4]))?$/.exec(text) ?? [];
  if (isValidPeriod(text)) return monthsPeriod([text]);
  if (quarter) return monthsPeriod(monthsOfQuarter(`${year}-${String(Number(quarter) * 3).padStart(2, "0")}`));
  return year ? { from: `${year}-01-01`, to: `${year}-12-31` } : undefined;
}

/** What a period's VAT is made of. */
function madeUp({ salesVat, purchaseVat, earlierCredit, waitingCredit, interest }: VatPeriod): string {
  const credit = earlierCredit > 0 ? `, meno ${formatEuro(earlierCredit)} di credito dei periodi prima` : "";
  const quarterly = interest > 0 ? `, più ${formatEuro(interest)} di interessi di chi versa ogni tre mesi` : "";
  const waiting = waitingCredit ? `; ${formatEuro(waitingCredit)} di credito iniziale sono da confermare in IVA` : "";
  return `${formatEuro(salesVat)} sulle vendite meno ${formatEuro(purchaseVat)} sugli acquisti${credit}${quarterly}${waiting}`;
}

interface AdvancePaid {
  /** What is left of it, if that is known. */
  left?: number;
  paid: number;
  paidDate?: string;
}

/** The advance of December is due before the month is over. */
function advanceRow(
  { companyId, period, dueDate: restDue }: VatPeriod,
  company: Company,
  { left, paid, paidDate }: AdvancePaid,
): Row {
  const dueDate = vatAdvanceDate(period);
  const total = left === undefined ? 0 : roundMoney(left + paid);
  return {
    rows: "taxes",
    id: `iva-${companyId}-${period}-acconto`,
    title: `Acconto IVA ${vatPeriodName(company, period)}`,
    companyId,
    matter: [],
    kind: ["iva", "f24"],
    date: dueDate,
    dueDate,
    restDue,
    paidDate,
    taxPeriod: monthsPeriod(vatPeriodMonths(company, period)),
    net: total,
    total,
    left,
    paid,
    states: standing(left, dueDate),
  };
}

function askedAdvance(vatPeriod: VatPeriod, company: Company): Row {
  return advanceRow(vatPeriod, company, { left: vatPeriod.advance!.amount, paid: vatPeriod.paid });
}

function vatPayments({ companyId, period }: VatPeriod, company: Company, { taxPayments }: AiContext): TaxPayment[] {
  const all = taxPayments.get(companyId) ?? [];
  return all.filter((one) => isOfVat(one) && vatPeriodEnd(company, one.period) === period);
}

/** What was paid of the VAT of a period before that was over: its advance. */
function paidWithin(vatPeriod: VatPeriod, company: Company, context: AiContext): TaxPayment[] {
  return vatPayments(vatPeriod, company, context).filter(({ date }) => date.slice(0, 7) <= vatPeriod.period);
}

/**
 * Once its December is over the advance is a part of its VAT: what was paid of it, or still is late, is told only to whoever
 * asks for it.
 */
function pastAdvanceRow(vatPeriod: VatPeriod, company: Company, context: AiContext): Row[] {
  const { period, advance, missedAdvance: left = 0 } = vatPeriod;
  const payments = paidWithin(vatPeriod, company, context);
  const paid = sumMoney(payments, ({ amount }) => amount);
  if (!period.endsWith("-12") || advance || (left === 0 && paid === 0)) return [];
  const paidDate = left === 0 ? latest(payments.map(({ date }) => date)) : undefined;
  return [{ ...advanceRow(vatPeriod, company, { left, paid, paidDate }), isApart: true }];
}

/** What was sold and has still to be sent, of each company. */
const unsentOf = remembered((invoices: readonly Invoice[]) =>
  groupBy(
    invoices.filter(
      ({ cycle, sdiState, state }) =>
        cycle === "attiva" && sdiState === "non_inviata" && !["bozza", "scartata", "archiviata"].includes(state),
    ),
    ({ companyId }) => companyId,
  ),
);

/** The VAT of a time on what was sold and has still to be sent: until then no register has it. */
export function unsentVat(invoices: readonly Invoice[], companyId: string, months: readonly string[]): number {
  const all = unsentOf(invoices).get(companyId) ?? [];
  const unsent = all.filter(({ issueDate }) => months.includes(issueDate.slice(0, 7)));
  return sumMoney(
    unsent,
    (invoice) =>
      invoiceAccountingSign(invoice) * (invoice.imposta - (isToItself(invoice) ? 0 : vatPaidByBuyer(invoice))),
  );
}

/** A tax with each of its payments by itself. Its form may say which part it was, and that more are to come. */
function withPayments(row: Row, account: TaxAccount, own: readonly TaxPayment[], { cashDocuments }: AiContext): Row {
  const forms = recordsById(cashDocuments);
  const byDay = [...groupBy(own, ({ date }) => date)].sort(ascending(([date]) => date));
  const paidOn = byDay.map(([date]) => date);
  const tax = { ...account, dueDate: account.firstDueDate ?? account.dueDate };
  const days = daysOfParts(tax, paidOn);
  const parts = byDay.map(
    ([, payments]) => payments.flatMap(({ formId }) => partSaid(tax, forms.get(formId)) ?? [])[0],
  );
  const payments = byDay.map(([date, all], place): Row => {
    const total = sumMoney(all, ({ amount }) => amount);
    const part = parts[place];
    return {
      ...{ ...row, id: `${row.id} ${date}`, title: part ? `${row.title}, ${part.said}` : row.title },
      ...{ date, dueDate: days[place], paidDate: date, net: total, total, paid: total, left: 0, states: ["paid"] },
      instalment: part?.number,
    };
  });
  const { number = 0, count = 0 } = parts.at(-1) ?? {};
  return { ...row, payments, duesPaid: number < count ? number : undefined };
}

/** All VAT of a period: of one that still runs what there is of it so far, and what its advance will leave of that. */
function vatRow(
  vatPeriod: VatPeriod,
  account: TaxAccount | undefined,
  company: Company,
  context: AiContext,
  advance = vatPeriod.advance,
): Row {
  const { companyId, period, dueDate, paid, balance, remainingCredit, missedAdvance, interestToPay = 0 } = vatPeriod;
  const months = vatPeriodMonths(company, period);
  const isRunning = period >= todayUtc().slice(0, 7);
  const ahead = advance?.amount ?? 0;
  const { owed, toPay: left } = ahead > 0 ? vatSoFar(company, vatPeriod, { advance: ahead }) : vatPeriod;
  const paidAhead = isRunning
    ? roundMoney(paid + ahead)
    : sumMoney(paidWithin(vatPeriod, company, context), ({ amount }) => amount);
  const more = isRunning ? unsentVat(context.invoices, companyId, months) : 0;
  const paidDays = new Set(vatPayments(vatPeriod, company, context).map(({ date }) => date));
  const missed = missedAdvance
    ? `, acconto di ${formatEuro(missedAdvance)} in ritardo dal ${formatIsoDate(vatAdvanceDate(period))}`
    : "";
  const row: Row = {
    rows: "taxes",
    id: `iva-${companyId}-${period}`,
    title: `IVA ${vatPeriodName(company, period)}${missed}`,
    companyId,
    matter: [],
    kind: ["iva", "f24"],
    date: dueDate,
    dueDate,
    paidDate: left === 0 ? account?.paidOn : undefined,
    partPaidOn: left > 0 && paidDays.size === 1 ? account?.paidOn : undefined,
    taxPeriod: monthsPeriod(months),
    // A quarter is paid with its interest.
    net: roundMoney(balance + interestToPay),
    total: advance ? owed : (account?.owed ?? owed),
    left,
    paid,
    ...(paidAhead > 0 && { paidAhead }),
    ...(more !== 0 && { leftWithUnsent: vatLeft(vatSoFar(company, vatPeriod, { advance: ahead, more })) }),
    states: isRunning ? [] : owed > 0 ? standing(left, dueDate) : ["done"],
    isApart: isRunning,
    ...(vatPeriod.salesVat === 0 && vatPeriod.purchaseVat === 0 && { isEmpty: true }),
    credit: remainingCredit,
    reason: madeUp(vatPeriod),
  };
  const isInParts = account && row.paidDate && paidAhead === 0;
  return isInParts ? withPayments(row, account, vatPayments(vatPeriod, company, context), context) : row;
}

/** Of the VAT periods that begin within a year only the day is known on which they fall due. */
function comingVatRows(company: Company): Row[] {
  const today = todayUtc();
  const running = vatPeriodEnd(company, today.slice(0, 7));
  const months = Array.from({ length: 12 }, (_, place) => vatPeriodEnd(company, monthsAfter(running, place + 1)));
  const periods = [...new Set(months)].filter((period) => !isFlatRatePeriod(company, period));
  return periods.map((period) => {
    const dueDate = vatDueDate(company, period);
    const taxPeriod = vatPeriodMonths(company, period);
    return {
      rows: "taxes",
      id: `iva-${company.id}-${period}-da-iniziare`,
      title: `IVA ${vatPeriodName(company, period)}`,
      companyId: company.id,
      matter: [],
      kind: ["iva", "f24"],
      date: dueDate,
      dueDate,
      taxPeriod: monthsPeriod(taxPeriod),
      net: 0,
      total: 0,
      states: standing(undefined, dueDate),
      isApart: true,
    };
  });
}

/** What the firm has entered as "acconti e saldi" is called by its title: "IRAP: saldo e primo acconto". */
function kindOf({ tax, taxType, deadlineType, title }: TaxAccount, company: Company): Kind[] {
  if (taxType === "altro") return [deadlineType === "inail" ? "inail" : "tributi_locali"];
  const own: Kind = paysCorporateTax(company) ? "ires" : "irpef";
  const isNamed = deadlineType === "acconti_saldi" && /\birap\b/i.test(title);
  if (isNamed) return /\b(?:ires|irpef)\b/i.test(title) ? [own, "irap"] : ["irap"];
  if (taxType !== "imposte_dirette") return [taxType as Kind];
  return tax === "secondo-acconto" && company.irapSubject !== false ? [own, "irap"] : [own];
}

/** From whose bills it is withheld. */
export const tradesWithheldFrom =
  "parcelle professionisti avvocato notaio consulente commercialista architetto ingegnere geometra dottore".split(" ");

/** What was withheld by each company in each month, from whom. */
const withheldIn = remembered((context: AiContext) =>
  groupBy(
    invoicePayments(
      context.invoices.filter(({ cycle, withholding }) => cycle === "passiva" && withholding),
      context,
    ),
    ({ companyId, date }) => `${companyId} ${date?.slice(0, 7)}`,
  ),
);

/** Some forms name the month in which it was withheld, and not the one after, in which it is due. */
function asDue(account: TaxAccount, company: Company, context: AiContext): TaxAccount {
  const { companyId, tax, period, paid, wages } = account;
  const feesOf = (month: string) => withheldIn(context).get(`${companyId} ${month}`) ?? [];
  const isPaid = tax === "ritenute" && !wages && paid > 0;
  if (!isPaid || feesOf(monthsAfter(period, -1)).length > 0) return account;
  if (sumMoney(feesOf(period), ({ withheld = 0 }) => withheld) !== paid) return account;
  const next = monthsAfter(period, 1);
  const { title, dueDate } = withholdingsDue(company, next);
  return { ...account, period: next, title, dueDate };
}

function taxRow(asked: TaxAccount, company: Company, context: AiContext): Row {
  const account = asDue(asked, company, context);
  const { companyId, deadlineId, deadlineType, tax, taxType, period, title, dueDate, firstDueDate } = account;
  const { owed = 0, left, paid, paidOn, isMinimum } = account;
  // People call them by the month in which they were withheld, the calendar by the one in which they are due.
  const isWithheld = tax === "ritenute";
  const month = isWithheld ? monthsAfter(period, -1) : period;
  const isOfFlatRate = taxType === "imposte_dirette" && isFlatRate(company, dueDate);
  const name = isOfFlatRate ? title.replace(/^IRPEF\b/, "Imposta sostitutiva") : title;
  const isDoubtful = deadlineType === "inail" && company.hasEmployees === false && left === undefined;
  const fees = (isWithheld && owed > 0 && withheldIn(context).get(`${companyId} ${month}`)) || [];
  const row: Row = {
    rows: "taxes",
    id: deadlineId,
    title: isWithheld ? `${title} (trattenute in ${monthLabel(month)})` : name,
    companyId,
    matter: isWithheld ? [title, ...tradesWithheldFrom] : [title],
    kind: [...kindOf(account, company), "f24"],
    date: firstDueDate ?? dueDate,
    dueDate,
    paidDate: left === 0 ? paidOn : undefined,
    taxPeriod: periodOf(month),
    net: owed,
    total: owed,
    left,
    isMinimum,
    paid,
    states: left === 0 && owed === 0 ? ["done"] : standing(left, dueDate),
    ...(isDoubtful && { isDoubtful }),
    ...(fees.length > 0 && {
      fees,
      reason: fees
        .map(({ partyName, withheld, title }) => `${formatEuro(withheld!)} trattenuti a ${partyName} (${title})`)
        .join(", "),
      fields: { party: fees.map(({ partyName }) => partyName).join(", ") },
    }),
  };
  const payments = (context.taxPayments.get(companyId) ?? []).filter((one) => taxKey(one) === taxKey(account));
  return payments.length > 0 && !isWithheld ? withPayments(row, account, payments, context) : row;
}

/** What is withheld from suppliers, from wages, and owed to INPS on them is paid in one, but asked for by its own name. */
function withWagesApart(row: Row, { wages, period, paidOn }: TaxAccount): Row[] {
  if (!wages) return [row];
  const { withheld, contributions } = wages;
  const months = `${monthLabel(period)} (paghe di ${monthLabel(monthsAfter(period, -1))})`;
  const part = (own: Partial<Row>, total: number, left: number): Row => ({
    ...{ ...row, ...own, net: total, total, left, paid: roundMoney(total - left) },
    paidDate: left === 0 ? paidOn : undefined,
    states: standing(left, row.dueDate),
  });
  const ofWages = (kind: Kind, name: string, { owed, left }: typeof withheld) => {
    const own = { id: `${row.id}-${kind}`, title: `${name} dipendenti ${months}`, kind: [kind, "f24" as const] };
    return part({ ...own, matter: [], reason: undefined, fields: undefined, fees: undefined }, owed, left);
  };
  const ofSuppliers = part(
    { title: row.title.replace(" e contributi", "") },
    roundMoney(row.total - withheld.owed - contributions.owed),
    roundMoney((row.left ?? 0) - withheld.left - contributions.left),
  );
  return [
    ofSuppliers,
    ofWages("ritenute", "Ritenute", withheld),
    ofWages("inps", "Contributi INPS", contributions),
  ].filter(({ total }) => total > 0);
}

/** "Rata 1 di 3": that is paid, and of the rest nobody knows how much it is. */
function withRestApart(row: Row, { deadlineType, dueDate, firstDueDate = dueDate, paidOn }: TaxAccount): Row[] {
  if (row.left !== undefined || !row.paid) return [row];
  const { payments = [], ...whole } = row;
  const rest = { ...whole, id: `${row.id}-resto`, net: 0, total: 0, paid: 0 };
  const { number = 0, count = 0 } = instalmentIn(payments.at(-1)?.title ?? "") ?? {};
  const days = [...payments.map(({ date }) => date!), dueDate];
  // Those after the next one count where their time is asked for.
  const later = Array.from({ length: Math.max(count - number - 1, 0) }, (_, place): Row => {
    const day = dayOfNextPart({ deadlineType, dueDate: firstDueDate }, days);
    days.push(day);
    const title = `${row.title}, rata ${number + place + 2} di ${count}`;
    const states = standing(undefined, day);
    return { ...rest, id: `${rest.id}-${day}`, title, date: day, dueDate: day, states, isApart: true };
  });
  return [
    { ...row, dueDate: firstDueDate, paidDate: paidOn, left: 0, states: ["paid"] },
    { ...rest, title: `${row.title}, rate successive`, ...(number > 0 && { instalment: number + 1 }) },
    ...later,
  ];
}

/** What is only handed in: as deadlines have it, and all of it together. */
export const duties: ReadonlySet<string> = new Set([
  "duty",
  "lipe",
  "cu",
  "iva_annuale",
  "redditi",
  "770",
  "bilancio",
] satisfies Kind[]);

/** What is only to be handed in, and what else the firm has entered. What is still far is none of the things to do. */
function deadlineRow(deadline: FiscalDeadline, isFar = false): Row {
  const { id, companyId, type, title, period, dueDate, amount, status, detail } = deadline;
  const isDone = isFiscalDeadlineClosedStatus(status);
  const isDuty = duties.has(type);
  const left = isDone ? 0 : amount;
  // What had only to be handed in is told to whoever asks for it: many firms never mark it, so nobody knows that it is open.
  const isPast = isDuty && dueDate < todayUtc();
  return {
    rows: "taxes",
    id,
    title,
    companyId,
    // What the calendar says of a duty is how it is done, not what it is: "verificare saldo, F24 e ricevuta invio".
    matter: isDuty ? [title] : [title, detail],
    kind: isDuty ? [type as Kind, "duty"] : [],
    date: dueDate,
    dueDate,
    taxPeriod: periodOf(period),
    net: amount ?? 0,
    total: amount ?? 0,
    left: isDuty ? undefined : left,
    states: isDone ? ["done", "paid"] : isPast ? ["late"] : standing(left, dueDate),
    isApart: isPast || isFar,
  };
}

/** Of what is handed in for each quarter only the next one can be prepared until the others are over. */
function dutyRows(deadlines: readonly FiscalDeadline[]): Row[] {
  const today = todayUtc();
  const ahead = deadlines.filter(({ type, dueDate }) => duties.has(type) && dueDate >= today);
  const next = new Set(
    [...groupBy(ahead, ({ companyId, type }) => `${companyId} ${type}`).values()].map(
      (own) => own.toSorted(ascending(({ dueDate }) => dueDate))[0]!,
    ),
  );
  const isFar = (one: FiscalDeadline) =>
    ahead.includes(one) && !next.has(one) && (periodOf(one.period)?.to ?? "") >= today;
  return deadlines.map((one) => deadlineRow(one, isFar(one)));
}

/** Each company has some: who sees none doesn't see the firm's deadlines. */
export function seesDuties({ deadlines }: AiContext): boolean {
  return deadlines.some(({ type }) => duties.has(type));
}

/** Of what the calendar of the next year brings only the day is known. */
function comingRows(company: Company, context: AiContext): Row[] {
  const { taxes } = context;
  const areSeen = seesDuties(context);
  return comingCalendar(company).flatMap((deadline): Row[] => {
    const { applicability, isReminder } = deadline;
    if (applicability === "non_applicabile" || isReminder) return [];
    if (duties.has(deadline.type)) return areSeen ? [deadlineRow(deadline, true)] : [];
    if (!asksForPayment(deadline) || taxes.length === 0) return [];
    const account = { ...askedTax(company, deadline), companyId: company.id, paid: 0, surcharge: 0, isPaid: false };
    return [{ ...taxRow(account, company, context), isApart: true }];
  });
}

/** Posted or not: the State waits for it all the same. */
function leftOfForm({ paymentStatus, total, payments = [] }: CashLedgerDocument): number {
  return paymentStatus === "pagato" ? 0 : roundMoney(total - sumMoney(payments, ({ amount }) => amount));
}

/** A form that was entered and isn't paid yet, where nothing asks for the taxes that it pays. */
function formRow(form: CashLedgerDocument): Row {
  const { id, companyId, description, date, dueDate = date } = form;
  const left = leftOfForm(form);
  return {
    rows: "taxes",
    id,
    title: `F24: ${description}`,
    companyId,
    matter: [description],
    kind: ["f24"],
    date,
    dueDate,
    net: left,
    total: form.total,
    left,
    states: standing(left, dueDate),
  };
}

function formsByHand({ cashDocuments, taxes }: AiContext): CashLedgerDocument[] {
  const known = new Set(taxes.map((tax) => `${tax.companyId} ${taxKey(tax)}`));
  const isAsked = (form: CashLedgerDocument) =>
    f24Rows(form).some((row) => known.has(`${form.companyId} ${taxKey(row)}`));
  return cashDocuments.filter((form) => paysTaxes(form) && leftOfForm(form) > 0 && !isAsked(form));
}

/** One tax of one company, oldest first, each with the small amounts that are paid with it. */
function withWaited(rows: Row[]): Row[] {
  const periods = rows.map((row) => {
    const { total: owed, left = 0, dueDate = "", paidDate: paidOn, taxPeriod } = row;
    return { row, month: taxPeriod!.to.slice(0, 7), owed, left, dueDate, paidOn };
  });
  const all = rows.map((row, place) => ({ row, waited: paidWithLast(periods.slice(0, place + 1)) }));
  return all.map(({ row, waited }) => ({
    ...row,
    ...(waited.length > 0 && { waited: waited.map((one) => one.row) }),
    paidWith: all.findLast((later) => later.waited.some((one) => one.row === row))?.row.title,
  }));
}

export function taxRows(context: AiContext, areInOne = false): Row[] {
  const { vatPeriods, comingVatAdvances, taxes, deadlines, companies } = context;
  const keyOf = ({ companyId, period }: { companyId: string; period: string }) => `${companyId} ${period}`;
  const vat = new Map(taxes.filter(({ tax }) => tax === "iva").map((account) => [keyOf(account), account]));
  const coming = new Map(comingVatAdvances.map((one) => [keyOf(one), one.advance]));
  const companyOf = ({ companyId }: VatPeriod) => companies.get(companyId)!;
  return [
    ...[...groupBy(vatPeriods, ({ companyId }) => companyId).values()].flatMap((periods) =>
      withWaited(
        periods.map((one) =>
          vatRow(one, vat.get(keyOf(one)), companyOf(one), context, one.advance ?? coming.get(keyOf(one))),
        ),
      ),
    ),
    ...vatPeriods.filter(({ advance }) => advance).map((one) => askedAdvance(one, companyOf(one))),
    ...vatPeriods.flatMap((one) => pastAdvanceRow(one, companyOf(one), context)),
    // It is added up only where its time, or the advance itself, is asked for.
    ...comingVatAdvances.map((one) => ({ ...askedAdvance(one, companyOf(one)), isApart: true })),
    ...(vatPeriods.length > 0 ? [...companies.values()].flatMap(comingVatRows) : []),
    ...taxes
      .filter(({ tax }) => tax !== "iva")
      .flatMap((account) => {
        const row = taxRow(account, companies.get(account.companyId)!, context);
        return areInOne ? row : withWagesApart(row, account).flatMap((one) => withRestApart(one, account));
      }),
    ...dutyRows(
      deadlines.filter(
        ({ type, applicability }) => applicability !== "non_applicabile" && (duties.has(type) || type === "manuale"),
      ),
    ),
    ...[...companies.values()].flatMap((company) => comingRows(company, context)),
    ...formsByHand(context).map(formRow),
  ];
}
