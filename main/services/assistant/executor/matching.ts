import { addDaysIso, latest, monthLabel, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { sumMoney } from "../../../../shared/money";
import { remembered } from "../../../../shared/remember";
import { instalmentIn } from "../../taxes/instalments";
import type { Period, Query, QueryFilter, Row, RowPart } from "../query";
import { sources } from "../rows/rows";
import { normalizeQuestion } from "../text";

// Which rows a query is about.

/**
 * "Telefono" is spoken of in "Telefonia", "stoffe" in "stoffa", but "gas" not in "gasolio", "acqua" not in "acquisto", nor
 * "energia" in "energetica".
 */
export function stemOf(word: string): string {
  if (!stems.has(word)) stems.set(word, cutStem(word));
  return stems.get(word)!;
}

/** The words of names and texts come again and again. */
const stems = new Map<string, string>();

function cutStem(word: string): string {
  if (/qu[ae]$/.test(word)) return word;
  if (word.length <= 4) return word.length > 3 ? word : `${word} `;
  const stem = word.replace(/(?<=i)a$|h?(?:[aeou]|i(?!a$))+$/, "");
  // A "notaio" writes no "nota".
  if (stem.length < 4 && /ai[oa]?$/.test(word)) return word.replace(/[oa]$/, "");
  // "Telai" have nothing to do with telephones.
  return stem.length > 3 ? stem : word.slice(0, 4);
}

/** How the words of each phrase begin. The same phrases are looked for in many thousands of rows. */
const beginningsOf = remembered((phrases: readonly string[]) =>
  phrases.map((phrase) => normalizeQuestion(phrase).split(" ").filter(Boolean).map(beginningOf)),
);

/**
 * "Forno" is spoken of in "forni", but neither in "fornitura" nor in "fornitore": a short word may only change its ending,
 * "vino" to "vini".
 */
function beginningOf(word: string): RegExp {
  if (/^\w{3}[aeio]$/.test(word)) return new RegExp(` ${word.slice(0, 3)}${/[oi]$/.test(word) ? "[oi]" : "[ae]"} `);
  const stem = stemOf(word).trim();
  return new RegExp(stem.length <= 4 ? ` ${stem}h?[aeiou]{0,2} ` : ` ${stem}`);
}

/** Whether one of the words, or all words of one phrase, begin words of a text. */
export function speaksOf(phrases: readonly string[], text: string): boolean {
  return isIn(phrases, ` ${normalizeQuestion(text)} `);
}

function isIn(phrases: readonly string[], said: string): boolean {
  return beginningsOf(phrases).some((words) => words.length > 0 && words.every((word) => word.test(said)));
}

/** What a row says of itself, and with the name of whom it is about. Most rows stay the same from one question to the next. */
const ownWords = remembered(({ title, matter }: Row) => ` ${normalizeQuestion([title, ...matter].join(" "))} `);
const allWords = remembered((row: Row) => `${ownWords(row)}${normalizeQuestion(row.partyName ?? "")} `);

function isOneOf<Value>(allowed: readonly Value[] | undefined, ...values: (Value | undefined)[]): boolean {
  return !allowed?.length || values.some((value) => value !== undefined && allowed.includes(value));
}

/** Whether it was withheld from somebody, and on one of these invoices. */
function isOfFee({ partyId, documentId }: Row, { party, document }: QueryFilter): boolean {
  return isOneOf(party, partyId) && isOneOf(document, documentId);
}

/** Whether a row meets the conditions that rows of its source know: a bank account has no customer. */
function meets(row: Row, { company, party, without, document, kind, matter }: QueryFilter): boolean {
  const { knows, kinds } = sources[row.rows];
  const said = kind?.filter((one) => kinds.includes(one));
  // Notes are invoices, too; a till receipt is none.
  const ownKinds = said?.includes("invoice") ? [...said, "creditNote", "debitNote"] : said;
  const isUnasked = row.isDoubtful && !said?.some((one) => one !== "f24" && row.kind.includes(one));
  // What was withheld from the staff, or from others, isn't the lawyer's.
  const isOfOthers =
    row.rows === "taxes" &&
    row.kind.includes("ritenute") &&
    !row.fees?.some((fee) => isOfFee(fee, { party, document }));
  return (
    !isUnasked &&
    isOneOf(company, row.companyId) &&
    !without?.some((id) => id === row.partyId || id === row.companyId || id === (row.documentId ?? row.id)) &&
    (!knows.includes("party") || isOneOf(party, row.partyId)) &&
    !((party?.length || document?.length) && isOfOthers) &&
    (!knows.includes("document") || isOneOf(document, row.documentId ?? row.id)) &&
    isOneOf(ownKinds, ...row.kind) &&
    (!knows.includes("matter") || !matter?.length || isIn(matter, allWords(row)))
  );
}

/** Of an invoice only the lines that are spoken of, unless all of it is meant. */
function narrowed(row: Row, matter: readonly string[]): Row {
  const { parts = [] } = row;
  const ofMatter = parts.filter((part) => speaksOf(matter, part.matter.join(" ")));
  return ofMatter.length === 0 || ofMatter.length === parts.length ? row : madeOf(row, ofMatter);
}

export function madeOf(row: Row, parts: readonly RowPart[]): Row {
  const sum = (amount: (part: RowPart) => number) => sumMoney(parts, amount);
  return { ...row, net: sum(({ net }) => net), total: sum(({ total }) => total), parts: [...parts] };
}

/** What was withheld in a month is owed in one: of somebody, or an invoice, that is named it is that part. */
export function withheldFrom(row: Row, whose: Pick<QueryFilter, "party" | "document">): Row {
  const own = row.fees?.filter((fee) => isOfFee(fee, whose)) ?? [];
  if (own.length === 0) return row;
  const total = sumMoney(own, ({ withheld = 0 }) => withheld);
  const left = row.left && Math.min(row.left, total);
  const partyName = [...new Set(own.map((fee) => fee.partyName))].join(", ");
  return { ...row, partyName, net: total, total, left, paid: left === 0 ? total : undefined, isMinimum: undefined };
}

/** Instalments fall due one by one. */
export function asDue(row: Row): Row[] {
  return row.dues?.filter(({ left }) => left !== 0).map((due) => ({ ...row, ...due, dues: undefined })) ?? [row];
}

/** "Le riparazioni del furgone": whatever names repairs and the van. "Il furgone in officina": the garage may name itself. */
function speaksOfWhole([said = "", ...names]: readonly string[], row: Row, words = ownWords): boolean {
  const text = ownWords(row);
  const [name = ""] = names;
  const isPart = name !== "" && said.startsWith(`${name} `);
  return isPart ? isIn(names, text) && isIn([said.slice(name.length + 1)], words(row)) : isIn([said], text);
}

/** "Il leasing dei camion": where nothing says both, it is told of the leasing. */
export function withKnownMatter(rows: readonly Row[], query: Query): Query {
  const matter = query.only?.matter ?? [];
  const [said, ...names] = matter;
  const isKnown =
    names.length === 0 || !said!.includes(" ") || rows.some((row) => speaksOfWhole(matter, row, allWords));
  return isKnown ? query : { ...query, only: { ...query.only, matter: names } };
}

/**
 * Rows that are about what was said, and don't only mention something like it: a bill for cloth has the freight among its
 * words, but whoever asks for the courier doesn't mean it. "Officina Diesel" sells no fuel: a name tells what was bought
 * only where nothing else does.
 */
function ofMatter(rows: Row[], matter: readonly string[] = [], areSeveral = false): Row[] {
  const [said] = matter;
  if (!said) return rows;
  const isOfThings = ({ rows: kind }: Row) => sources[kind].knows.includes("matter");
  const things = rows.filter(isOfThings);
  const speaks = (words: readonly string[]) => (row: Row) => isIn(words, ownWords(row));
  const isNamed =
    (words: readonly string[]) =>
    ({ partyName = "" }: Row) =>
      speaksOf(words, partyName);
  const isOnSeveral = ({ parts = [] }: Row) => parts.some(({ account }) => account !== parts[0]!.account);
  const isBookedAs = (row: Row) => isOnSeveral(row) || speaksOf(matter, row.fields?.account ?? "");
  const onlyNamed = matter.filter((word) => !things.some(speaks([word])));
  const ways = areSeveral
    ? [things.filter((row) => speaks(matter)(row) || isNamed(onlyNamed)(row))]
    : [
        ...(said.includes(" ") ? [ownWords, allWords] : []).map((words) =>
          things.filter((row) => speaksOfWhole(matter, row, words)),
        ),
        things.filter((row) => speaks([said])(row) || isBookedAs(row)),
        things.filter(isNamed(matter)),
      ];
  const found = ways.find(({ length }) => length > 0) ?? things;
  const about = areSeveral ? found : bySeller(found, matter);
  return [...rows.filter((row) => !isOfThings(row)), ...about.map((row) => narrowed(row, matter))];
}

/** Gas may stand on the account of electricity: what the lines name is bought from whoever sells it. */
function bySeller(rows: Row[], matter: readonly string[]): Row[] {
  const isSaid = ({ fields }: Row) => speaksOf(matter, fields?.purpose ?? "");
  const sellers = new Set(rows.filter(isSaid).map(({ partyId }) => partyId));
  return sellers.size > 0 ? rows.filter((row) => isSaid(row) || sellers.has(row.partyId)) : rows;
}

/** "Le spese senza l'affitto": of an invoice for other things, too, these are left. */
function without(rows: Row[], matter: readonly string[]): Row[] {
  const out = ofMatter(
    rows.filter((row) => meets(row, { matter: [...matter] })),
    matter,
  );
  const known = new Map(out.flatMap((row) => (sources[row.rows].knows.includes("matter") ? [[row.id, row]] : [])));
  return rows.flatMap((row) => {
    const found = known.get(row.id);
    if (!found) return row;
    const others = row.parts?.filter((part) => !found.parts?.includes(part)) ?? [];
    return others.length > 0 ? madeOf(row, others) : [];
  });
}

const everything: QueryFilter = {};

/** One question looks at the same rows again for another year, or for what is next to its time. */
const rowsThatMeet = remembered((rows: readonly Row[], only: QueryFilter) => rows.filter((row) => meets(row, only)));

export function matchingRows(rows: readonly Row[], { only = everything, state, time, per, value, ask }: Query): Row[] {
  // "I clienti senza PEC"
  const isMissing = ({ rows: kind, fields = {} }: Row) =>
    (kind !== "parties" && kind !== "companies") || (Array.isArray(ask) && ask.every((field) => !fields[field]));
  const known = rowsThatMeet(rows, only).filter(
    (row) => (value !== "withheld" || row.withheld) && (state !== "missing" || isMissing(row)),
  );
  const found = ofMatter(
    only.except ? without(known, only.except.flat()) : known,
    only.matter,
    // Several things may stand on several accounts.
    per === "account" || only.things !== undefined,
  );
  // What is left of an invoice isn't left of a single line.
  const whole = new Map(state === "open" || state === "late" ? known.map((row) => [row.id, row]) : []);
  const all = found.map((row) => whole.get(row.id) ?? row);
  const own = only.party?.length || only.document?.length ? all.map((row) => withheldFrom(row, only)) : all;
  return state === "open" || state === "late" || time?.by === "due" ? own.flatMap(asDue) : own;
}

// When

export function isWithin({ from, to }: Period, date: string | undefined): boolean {
  return date !== undefined && from <= date && (to === "" || date <= to);
}

/** Registers and balances belong to no time. */
const timeless = new Set<Row["rows"]>(["money", "companies"]);

/** "Quanta IVA pago per luglio?" Whoever pays only that of July pays too little, if a small amount has waited for it. */
function withWaited(rows: Row[], { value, against, per }: Query): Row[] {
  if (against || (per && per !== "company") || (value && value !== "lateCost")) return rows;
  const known = new Set(rows.map(({ id }) => id));
  return rows.flatMap((row) => {
    const waited = row.waited?.filter(({ id }) => !known.has(id)) ?? [];
    if (waited.length === 0) return row;
    // What each costs is told by its own day.
    if (value) return [row, ...waited];
    const all = [row, ...waited];
    const parts = waited.map(
      ({ total, left, taxPeriod }) => `${formatEuro(left || total)} di ${monthLabel(taxPeriod!.to)}`,
    );
    return {
      ...row,
      title: `${row.title} con ${parts.join(" e ")}`,
      reason: row.reason && [row.reason, ...parts].join(", più "),
      total: sumMoney(all, ({ total }) => total),
      left: sumMoney(all, ({ left = 0 }) => left),
      paid: sumMoney(all, ({ paid = 0 }) => paid),
    };
  });
}

/** April, May and June are a quarter: what was paid in May for the one before isn't theirs. */
export function inOne(periods: readonly Period[]): Period[] {
  const all: Period[] = [];
  for (const { from, to } of periods) {
    const last = all.at(-1);
    if (last?.to && addDaysIso(last.to, 1) === from) all.splice(-1, 1, { from: last.from, to });
    else all.push({ from, to });
  }
  return all;
}

export function inTime(rows: readonly Row[], query: Query): Row[] {
  const { time, ask, only, state } = query;
  if (!time) return [...rows];
  const dated = rows.filter((row) => !timeless.has(row.rows));
  const periods = time.by === "taxPeriod" ? inOne(time.periods) : time.periods;
  const found = periods.flatMap((period) =>
    // "Ever" is no period of a tax.
    time.by === "taxPeriod" && period.to
      ? ofTaxPeriod(dated, period)
      : dated.filter((row) => daysIn(row, time.by, state).some((day) => isWithin(period, day))),
  );
  const isOfPayments = time.by === "own" && state === "paid";
  const isThen = (day: string | undefined) => periods.some((period) => isWithin(period, day));
  const inParts = dated.filter(({ payments = [] }) => payments.length > 1);
  // "Quanto ho pagato di IRES a giugno?" is asked of June's part alone.
  const isInPart = ({ left, payments = [] }: Row) => {
    const those = payments.filter(({ date, dueDate }) => isThen(isOfPayments ? date : dueDate));
    return (isOfPayments || left === 0) && those.length > 0 && those.length < payments.length;
  };
  // "La rata di luglio dell'IRES" is a part of June's.
  const apart = inParts.filter((row) =>
    found.includes(row)
      ? (isOfPayments || ask === "amount") && !only?.instalment && isInPart(row)
      : time.by !== "taxPeriod",
  );
  const parts = apart.flatMap(({ payments }) => payments!).filter(({ date }) => isThen(date));
  const whole = [...new Set(found)].filter((row) => !apart.includes(row));
  const timely = [...rows.filter((row) => timeless.has(row.rows)), ...whole, ...parts];
  return time.by === "taxPeriod" ? withWaited(timely, query) : timely;
}

/** "La seconda rata IRES" is that of the last year in which any was paid, or one that is still to be paid. */
export function ofInstalment(rows: Row[], { only }: Query): Row[] {
  if (!only?.instalment) return rows;
  const isLast = ({ title, companyId, dueDate = "" }: Row) =>
    !rows.some(
      (one) => one.payments && one.title === title && one.companyId === companyId && (one.dueDate ?? "") > dueDate,
    );
  const parts = rows.filter(isLast).flatMap((row) => row.payments ?? [row]);
  const such = parts.filter(({ title, instalment = instalmentIn(title)?.number }) => instalment === only.instalment);
  const asked = such.some(({ isApart }) => !isApart) ? such.filter(({ isApart }) => !isApart) : such;
  const year = latest(asked.map(({ dueDate = "" }) => dueDate))?.slice(0, 4);
  return asked.filter(({ dueDate = "" }) => dueDate.slice(0, 4) === year);
}

/** What is left of June's taxes is still one of them, though it is paid in parts. */
function daysIn(row: Row, by: NonNullable<Query["time"]>["by"], state?: Query["state"]): (string | undefined)[] {
  if (by === "own" && state === "paid" && row.rows === "taxes")
    return row.payments?.map(({ date }) => date) ?? [row.paidDate ?? row.partPaidOn ?? row.date ?? row.dueDate];
  if (by !== "due") return [(by === "billed" && row.billedOn) || row.date];
  // Work without a day is wanted now.
  return row.rows === "taxes"
    ? [row.dueDate, row.date]
    : [row.dueDate ?? (row.rows === "work" ? todayUtc() : undefined)];
}

/** What is owed for a time. Of a company that pays by quarter a month's VAT is that of its quarter. */
function ofTaxPeriod(rows: readonly Row[], period: Period): Row[] {
  const whole = rows.filter(
    ({ taxPeriod }) => taxPeriod && isWithin(period, taxPeriod.from) && isWithin(period, taxPeriod.to),
  );
  const answered = new Set(whole.map(({ companyId }) => companyId));
  // Wages are paid for one month alone.
  const others = rows.filter((row) => row.taxPeriod && row.rows !== "payments" && !answered.has(row.companyId));
  // A spring is part of two quarters.
  const around = others.filter(({ taxPeriod }) => taxPeriod!.from <= period.to && period.from <= taxPeriod!.to);
  const over = around.filter(({ isApart }) => !isApart);
  const isOfMonth = period.from.slice(0, 7) === period.to.slice(0, 7);
  const called = isOfMonth && others.every(isOfYear) ? calledBy(period, others) : [];
  if (called.length > 0) return [...whole, ...called];
  // An advance is only a part of its quarter.
  const advanced = around.filter((row) => row.isApart && over.some((one) => isAdvanceOf(one, row)));
  return over.length > 0 ? [...whole, ...over, ...advanced] : [...whole, ...around];
}

export function isOfYear({ taxPeriod }: Row): boolean {
  return taxPeriod!.from.endsWith("-01-01") && taxPeriod!.to.endsWith("-12-31");
}

/**
 * "I contributi fissi di maggio", "la rata IRES di luglio": what is owed for a year is called by the month in which it, or a
 * part of it, falls due or was paid.
 */
function calledBy(month: Period, rows: readonly Row[]): Row[] {
  const due = rows.filter(({ dueDate }) => isWithin(month, dueDate));
  const paid = rows.flatMap((row) => ((row.payments?.length ?? 0) > 1 ? row.payments! : row));
  return due.length > 0 ? due : paid.filter(({ paidDate }) => isWithin(month, paidDate));
}

/** Whether a row is the advance on the VAT of a period, and another one all of it. */
export function isAdvanceOf({ restDue, companyId, taxPeriod }: Row, whole: Row): boolean {
  const isOfSame = companyId === whole.companyId && taxPeriod?.to === whole.taxPeriod?.to;
  return restDue !== undefined && whole.restDue === undefined && whole.kind.includes("iva") && isOfSame;
}
