import { paysCorporateTax } from "../../../../shared/companies";
import { addDaysIso, monthsAfter, taxDueDate, todayUtc } from "../../../../shared/dates";
import { descending } from "../../../../shared/lists";
import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { isOfAbsence } from "../executor/groups";
import { run } from "../executor/run";
import { asksForDocuments, isLate } from "../executor/worth";
import { isOfToday, isOver, isWholeYear, yearOf, yearsLater } from "../executor/years";
import {
  billedFor,
  ever,
  incomeTaxes,
  type Kind,
  movedFor,
  type Period,
  type Query,
  type RowKind,
  times,
} from "../query";
import { duties } from "../rows/taxes";
import { partyNames } from "../writer/labels";

// What a question means without saying it.

export const paidByForm = new Set<Kind>(["f24", "iva", "ritenute", "inps", "inail"]);

/** "Quale azienda fattura di più?" of a single one, or of somebody who is named: nobody is ranked alone. */
function ofOneAlone({ per, first, ...query }: Query, { companies, customers }: AiContext): Query {
  const { company = [...companies.keys()], party = [] } = query.only ?? {};
  const isAlone =
    per === "company" ? company.length === 1 : per === "party" && partyNames(party, { customers }).length === 1;
  const isBound = (query.atLeast ?? query.atMost) !== undefined;
  // Of whom it is asked since when he hasn't bought, the group tells it.
  if (!isAlone || isBound || first?.of === "date") return { ...query, ...(per && { per }), ...(first && { first }) };
  return query;
}

/** "Quanto ho guadagnato l'anno scorso?" - "e di tasse?" Of the time in which something was earned they are those on it. */
function ofEarnings({ only, time, ...query }: Query): Query {
  const isOfTime = time?.by === "own" && time.periods.every(({ to }) => to !== "");
  const { rows, state } = query;
  // What was paid or late then was so whatever it was for.
  const isOfAll = isOfTime && state !== "paid" && rows.join() === "taxes" && !only?.kind && !only?.matter;
  if (isOfAll && state) return { ...query, ...(only && { only }), time: { ...time, by: "due" } };
  return isOfAll
    ? { ...query, only: { ...only, kind: incomeTaxes }, time: { ...time, by: "taxPeriod" } }
    : { ...query, ...(only && { only }), ...(time && { time }) };
}

const moves = new Set<RowKind>(["payments", "collections"]);

/** "F24 pagati a dicembre?" In April nothing was paid in the next one: the last one is meant. */
function ofLastTime({ time, ...query }: Query): Query {
  const { rows, state, ask, against } = query;
  const isOfMoves =
    !against && (state === "paid" || rows.every((one) => moves.has(one))) && ask !== "whether" && ask !== "when";
  if (!isOfMoves || !time?.periods.every(({ from }) => from > todayUtc())) return { ...query, ...(time && { time }) };
  const periods = time.periods.map((period) => yearsLater(period, -1));
  return { ...query, time: { ...time, periods } };
}

export const standing = new Set<RowKind>(["taxes", "requests", "work"]);

/** This year, and until April the one before. */
function recentYears(): Period[] {
  const [year, month] = todayUtc().split("-").map(Number) as [number, number];
  return [...(month < 4 ? [yearOf(year - 1)] : []), yearOf(year)];
}

/** Of what is due one asks for what is still to be done, unless a state or a time that is over is said. "Today" has what waits until its evening. */
function withUsualState({ time: said, ...query }: Query): Query {
  const { rows, state, value, ask } = query;
  // "C'è altro da pagare quel giorno?" A single day isn't divided into days.
  const isOfDay = query.per === "day" && said?.periods.length === 1 && said.periods[0]!.from === said.periods[0]!.to;
  const per = isOfDay ? undefined : query.per;
  const isWork = isOfToday(said) && rows.every((one) => one === "work");
  // "Riesco a pagare tutto questo mese?" What is late has to be paid, too.
  const isOfMoney = rows.includes("money") && state === "open" && said?.by === "due";
  const time =
    isWork || isOfMoney ? { periods: [{ from: "", to: said!.periods.at(-1)!.to }], by: "due" as const } : said;
  // "Quanto mi costa l'IRES quest'anno?"
  const isOfYear = query.only?.kind !== undefined && time?.periods.every(isWholeYear);
  const isToCome = !time || (time.by === "due" && !isOfYear && time.periods.some(({ to }) => to >= todayUtc()));
  // "In che mese ho avuto più IVA?" What is paid counts, too.
  const isOfUsual = ask === "average" || (query.first?.of === "amount" && per !== undefined && per !== "company");
  // "IVA per trimestre" is asked of all quarters of the year.
  const isByTime = per !== undefined && times.has(per);
  const isOverTime = !state && !said && isByTime && !isOfUsual && value !== "credit" && rows.join() === "taxes";
  const isOpen =
    !state &&
    isToCome &&
    !isOverTime &&
    !value &&
    !isOfUsual &&
    !Array.isArray(ask) &&
    rows.every((one) => standing.has(one));
  // "E il 770?" What is only handed in has no amount, but a day.
  const isOfDuty = ask === "amount" && !time && isOpen && query.only?.kind?.every((kind) => duties.has(kind));
  return {
    ...query,
    per,
    ...(time && { time }),
    ...(isOverTime && { time: { periods: recentYears(), by: "taxPeriod" } }),
    ...(isOpen && { state: "open" }),
    ...(isOfDuty && { ask: "when" }),
    // "C'è una sanzione?" is answered by how much it is.
    ...(value === "lateCost" && ask === "whether" && { ask: "amount" }),
  };
}

/**
 * "A settembre cosa c'era da mandare?" Of a time that is over that is what nobody has marked as done. "Quando è partita la
 * LIPE?" Only whether it was is known.
 */
function ofDuties(query: Query): Query {
  const { state, only, time, ask } = query;
  if (!only?.kind?.every((kind) => duties.has(kind))) return query;
  if (state === "open" && isOver(time)) return { ...query, state: "late" };
  return state === "paid" && ask === "when" ? { ...query, ask: "whether" } : query;
}

/** "L'F24 di agosto", "il saldo di giugno": these are called by the month in which they are paid, whatever they are for. */
function ofPaidForm(query: Query): Query {
  const { rows, state, only, time } = query;
  const isOfMonth =
    time?.by === "taxPeriod" && time.periods.every(({ from, to }) => from.slice(0, 7) === to.slice(0, 7));
  const isOfForm = (state === "paid" && only?.kind?.join() === "f24") || only?.matter?.[0] === "saldo";
  return isOfMonth && rows.join() === "taxes" && isOfForm ? { ...query, time: { ...time, by: "due" } } : query;
}

/** "Ha pagato le tasse del 2025?" December's VAT is one of them, though it falls due in the next year. */
function ofTheirYear(query: Query): Query {
  const { rows, state, ask, only, time, against } = query;
  const isOfPaid = rows.join() === "taxes" && state === "paid" && ask === "whether" && !against;
  const isOfForm = only?.kind?.some((kind) => kind === "f24" || duties.has(kind)) ?? false;
  return isOfPaid && time?.periods.every(isWholeYear) && !isOfForm && !only?.matter
    ? { ...query, time: { ...time, by: "taxPeriod" } }
    : query;
}

/** "Ha pagato l'acconto di dicembre?" Then it is that of the VAT: the one on the income falls due before. */
function ofDecember(query: Query): Query {
  const { rows, only, time } = query;
  const isOfAdvance = rows.join() === "taxes" && only?.matter?.[0] === "acconto";
  const isThen = time?.periods.every(
    ({ from, to }) => from.slice(5, 7) === "12" && to.slice(0, 7) === from.slice(0, 7),
  );
  const isOfIncome = only?.kind?.every((kind) => incomeTaxes.includes(kind)) ?? true;
  if (isOfAdvance && isThen && isOfIncome) return { ...query, only: { ...only, kind: ["iva"] } };
  // "Prima di Natale l'avevamo dato?" That on the VAT falls due after it, but in no other month.
  const isOfEnd = time?.by === "due" && time.periods.every(({ to }) => to.slice(5, 7) === "12");
  if (!isOfAdvance || only.kind?.join() !== "iva" || !isOfEnd) return query;
  const periods = time.periods.map(({ from, to }) => ({ from, to: `${to.slice(0, 7)}-31` }));
  return { ...query, time: { ...time, periods } };
}

/**
 * "L'acconto IRPEF di novembre?" A company's own tax on its income is IRES, anybody else's IRPEF. The last day of November
 * may be a Sunday: then it falls due in December.
 */
function ofIncomeTax(query: Query, { companies }: AiContext): Query {
  const { rows, only = {}, state, ask } = query;
  const [company, ...others] = only.company ?? [...companies.keys()];
  // Whoever names an advance without its tax has said November, or the second one.
  const isOfAdvance = !only.kind && /^(?:acconto|secondo|saldo)$/.test(only.matter?.[0] ?? "");
  const isOfIncome = isOfAdvance || only.kind?.some((kind) => incomeTaxes.includes(kind));
  if (rows.join() !== "taxes" || !isOfIncome || !company || others.length > 0) return query;
  // "Le rate del saldo le ho pagate?" is asked of the last ones; in June nothing may be paid yet of what falls due then.
  const isOfLast = state === "paid" && only.matter?.[0] === "saldo";
  const lastYear = yearOf(Number(monthsAfter(todayUtc(), ask === "whether" ? -5 : -6).slice(0, 4)));
  const { time = isOfLast ? { periods: [lastYear], by: "due" as const } : undefined } = query;
  const own: Kind = paysCorporateTax(companies.get(company)) ? "ires" : "irpef";
  const kind = only.kind?.map((one) => (one === "ires" || one === "irpef" ? own : one));
  const periods = time?.periods.map(({ from, to }) => ({ from, to: to.endsWith("-11-30") ? taxDueDate(to) : to }));
  return {
    ...query,
    only: { ...only, ...(kind && { kind: [...new Set(kind)] }) },
    ...(time && { time: time.by === "due" ? { ...time, periods: periods! } : time }),
  };
}

/** What was paid of taxes in a time is told by the payments: December's advance is one of that year. */
function asPayments({ time, ...query }: Query): Query {
  const { rows, state, ask, only, value, against, first } = query;
  // A form is paid to the State: from whom it was withheld only the tax itself tells.
  const isOfThing = (only?.matter ?? only?.party ?? only?.document) !== undefined;
  const isOfAmount = ask === "amount" || ask === "number" || ask === "average" || against !== undefined;
  const isSum = isOfAmount && !value && !isOfThing;
  const isOfDay = ask === "when" && !time && !isOfThing && !first;
  // "Le imposte di giugno le avevo divise in tre" - "di quanto era l'ultima?"
  if (first?.which === "last" && time?.by === "due" && !only?.kind) return { ...query, time };
  const isOfForms = !only?.instalment && (only?.kind?.every((kind) => paidByForm.has(kind)) ?? true);
  const isOfTaxes = rows.every((one) => one === "taxes") && state === "paid";
  // "In quante volte ho pagato l'IRES a giugno?" asks for all parts of June's.
  const isOfParts = !isOfForms && !only?.instalment && isSum && ask !== "number" && time?.by !== "taxPeriod";
  if (isOfTaxes && ((isOfDay && !only?.instalment) || isOfParts))
    return { ...query, time: { periods: time?.periods ?? recentYears(), by: "own" } };
  if (!isSum || !isOfForms || !isOfTaxes || time?.by === "taxPeriod") return { ...query, ...(time && { time }) };
  return {
    ...query,
    ...{ rows: ["payments"], state: undefined, only: { kind: ["f24"], ...only } },
    ...(time && { time: { ...time, by: "own" } }),
  };
}

export const notice = "avviso bonario";

/** "L'avviso bonario l'ho pagato?" No calendar asks for it: the forms that name it tell. */
function ofNotice(query: Query): Query {
  const { rows, state, only, time = ever } = query;
  const isPaid = rows.join() === "taxes" && state === "paid" && only?.matter?.[0] === notice;
  return isPaid ? { ...query, rows: ["payments"], only: { ...only, kind: ["f24"] }, time } : query;
}

/**
 * "IVA del terzo trimestre, quando scade?" Of who pays every month all three may be paid: what they came to, and when. An
 * advance is no month.
 */
export function ofPaidPeriods(query: Query, rowsOf: RowsOf): Query {
  const { rows, state, ask, time } = query;
  const isOfDay = rows.join() === "taxes" && state === "open" && ask === "when" && time?.by === "taxPeriod";
  const found = isOfDay ? run(query, rowsOf).rows.filter(({ restDue }) => !restDue) : [];
  const arePaid = found.length > 1 && found.every(({ states }) => states.includes("paid"));
  return arePaid ? { ...query, state: "paid", ask: "amount" } : query;
}

/** "L'ultima rata di quanto era?" Of a tax that was paid in parts it is the last one, and not all that was paid. */
export function ofLastInstalment(query: Query, rowsOf: RowsOf): Query {
  const { rows, state, first, only, ask } = query;
  const all: Query = { ...query, first: undefined };
  // "Quant'è la quinta rata?", "quando scadeva la terza?" Whether that is paid it tells itself.
  if (rows.join() === "taxes" && only?.instalment && ask !== "whether") {
    const found = run({ ...all, state: undefined, ask: "number" }, rowsOf).rows;
    return { ...all, state: found.some(({ states }) => states.includes("open")) ? "open" : "paid" };
  }
  if (rows.join() !== "taxes" || state !== "paid" || first?.which !== "last") return query;
  // Asked for its amount, a month has only that part of a tax that was paid in it.
  const paid = run({ ...all, ask: "number" }, rowsOf).rows.flatMap((row) => row.payments ?? row);
  const [last] = paid.toSorted(descending(({ date = "", paidDate = date }) => paidDate));
  return last?.instalment ? { ...all, only: { ...only, instalment: last.instalment } } : query;
}

/** "Chi paga puntuale?" Nobody who has something overdue now, however soon he has paid before. */
export function withoutDebtors(query: Query, rowsOf: RowsOf): Query {
  const { rows, value, per, first, only } = query;
  const [kind, ...others] = rows;
  const isOfBest = value === "days" && per === "party" && first?.which === "least" && !only?.party;
  const billed = billedFor[kind!] ?? kind!;
  if (!isOfBest || others.length > 0 || !movedFor[billed]) return query;
  const late = run({ rows: [billed], state: "late", only, ask: "amount", time: ever }, rowsOf).rows;
  const debtors = [...new Set(late.filter(isLate).flatMap(({ partyId }) => partyId ?? []))];
  if (debtors.length === 0) return query;
  const without = { ...query, only: { ...only, without: [...(only?.without ?? []), ...debtors] } };
  // Where all owe something that is told beside whoever has paid best.
  return run(without, rowsOf).rows.length > 0 ? without : query;
}

/** "Chi ho perso quest'anno?", "chi dell'anno scorso non ha più comprato?" Whoever has bought before, and not since. */
export function ofLostParties(query: Query): Query {
  const { time } = query;
  const [{ from, to } = { from: "", to: "" }, ...others] = time?.periods ?? [];
  if (!isOfAbsence(query) || !from || !to || others.length > 0) return query;
  const since = isOver(time) ? { from: addDaysIso(to, 1), to: todayUtc() } : { from, to };
  return { ...query, state: "missing", first: undefined, time: { periods: [since], by: "own" } };
}

/** "E se la pago con 10 giorni di ritardo?" Without a time that is what falls due next, and nothing that is later already. */
export function ofNextDue(query: Query, rowsOf: RowsOf): Query {
  const { rows, only, time, daysLate } = query;
  if (!daysLate || time) return query;
  const open = run({ rows, only, state: "open", ask: "amount" }, rowsOf).rows;
  const [next] = open
    .flatMap(({ left = 0, dueDate = "" }) => (left > 0 && addDaysIso(dueDate, daysLate) >= todayUtc() ? dueDate : []))
    .sort();
  return next ? { ...query, state: "open", time: { periods: [{ from: next, to: next }], by: "due" } } : query;
}

/** Who works for several hears of each what adds up to the total. */
export function byCompany(query: Query, { companyCount }: AiContext): Query {
  const { rows, ask, per, first, only, atLeast, atMost } = query;
  const isTotal = (ask === "amount" || ask === "number") && !per && !first && !atLeast && !atMost;
  // "Cosa ho di urgente?" wants the things themselves.
  const isOfThings = rows.every((one) => one === "companies" || (one === "work" && ask === "amount" && !only?.kind));
  const isOfOne = only?.party?.length || only?.document?.length || isOfThings;
  // "Quante fatture hanno emesso i miei clienti?"
  const isOfNumber = asksForDocuments(query);
  return companyCount > 1 && isTotal && !isOfOne
    ? { ...query, ask: isOfNumber ? "number" : "amount", per: "company" }
    : query;
}

type Usual = (query: Query, context: AiContext) => Query;

/** Each goes on from what the one before has made of the question. */
export const usually: readonly Usual[] = [
  ofLastTime,
  ofPaidForm,
  ofTheirYear,
  ofDecember,
  ofIncomeTax,
  ofEarnings,
  withUsualState,
  ofDuties,
  ofNotice,
  asPayments,
  ofOneAlone,
];
