import { addDaysIso, dateIso, monthLabel, monthNames, todayUtc } from "../../../../shared/dates";
import { formatIsoDate } from "../text";

/** The time that a question is about. */
export interface AskedPeriod {
  /** "ottobre 2026", "questa settimana". */
  label: string;
  /** The first and the last day. */
  from: string;
  to: string;
  /** Several that are named one beside the other: "2025 e 2026". */
  parts?: AskedPeriod[];
}

/** What a question says of time. */
export interface AskedTime {
  period: AskedPeriod;
  /** "Di ottobre", "a ottobre": the word before it. */
  preposition: string;
  /** "Entro venerdi": up to its end, and whatever is late. */
  isUntil: boolean;
}

/** A month or a day without its year is the last one that has begun, or for what falls due the next. */
export type Direction = "last" | "next";

export function isWithin({ from, to, parts }: AskedPeriod, date: string): boolean {
  const day = date.slice(0, 10);
  return parts ? parts.some((part) => isWithin(part, day)) : day >= from && day <= to;
}

/** The months that begin in a period, as YYYY-MM. */
export function monthsOf({ from, to, parts }: AskedPeriod): string[] {
  if (parts) return [...new Set(parts.flatMap(monthsOf))].sort();
  const months = [];
  for (let month = from.slice(0, 7); month <= to.slice(0, 7); month = monthAfter(month, 1)) months.push(month);
  return months;
}

/** Whether it is made of whole months. */
export function isOfMonths({ from, to, parts }: AskedPeriod): boolean {
  if (parts) return parts.every(isOfMonths);
  return from.endsWith("-01") && addDaysIso(to, 1).endsWith("-01");
}

export function monthAfter(month: string, count: number): string {
  const [year, number] = month.split("-").map(Number) as [number, number];
  return dateIso(year, number + count, 1).slice(0, 7);
}

function ofDays(from: string, to = from, label?: string): AskedPeriod {
  const days = from === to ? formatIsoDate(from) : `dal ${formatIsoDate(from)} al ${formatIsoDate(to)}`;
  return { label: label ?? days, from, to };
}

/** Months of a year; one out of range belongs to the year beside it. */
export function ofMonths(year: number, first: number, last = first): AskedPeriod {
  const [from, to] = [dateIso(year, first, 1), dateIso(year, last + 1, 0)];
  const [begin, end] = [from.slice(0, 7), to.slice(0, 7)];
  const isYear = begin.endsWith("-01") && end.endsWith("-12") && begin.slice(0, 4) === end.slice(0, 4);
  const isQuarter = last - first === 2 && Number(end.slice(5)) % 3 === 0;
  const label = isYear
    ? end.slice(0, 4)
    : isQuarter
      ? `${Number(end.slice(5)) / 3}° trimestre ${end.slice(0, 4)}`
      : begin === end
        ? monthLabel(begin)
        : `da ${monthLabel(begin)} a ${monthLabel(end)}`;
  return { label, from, to };
}

export function thisYear(): AskedPeriod {
  return ofMonths(Number(todayUtc().slice(0, 4)), 1, 12);
}

/** Where no time is said: this year, or the last twelve months while it has only just begun. */
export function usualYear(): AskedPeriod {
  const [year, month] = todayUtc().split("-").map(Number) as [number, number];
  return month > 3 ? thisYear() : { ...ofMonths(year, month - 11, month), label: "gli ultimi 12 mesi" };
}

const abbreviations = monthNames.map((name) => name.slice(0, 3));
const anyMonth = `(${monthNames.join("|")}|${abbreviations.join("|")}|sett)`;

function numberOfMonth(name: string): number {
  return abbreviations.indexOf(name.slice(0, 3)) + 1;
}

interface Moment {
  direction: Direction;
  /** What was spoken of before: "e il mese prima?" */
  before?: AskedPeriod;
  today: string;
  year: number;
  month: number;
}

function yearFor(month: number, said: string | undefined, { direction, year, month: current }: Moment): number {
  if (said) return said.length === 2 ? 2000 + Number(said) : Number(said);
  if (direction === "last") return month > current ? year - 1 : year;
  const ahead = month - current;
  return year + (ahead < -6 ? 1 : ahead > 6 ? -1 : 0);
}

function weekOf({ today }: Moment, weeks: number, label: string): AskedPeriod {
  const monday = addDaysIso(today, 7 * weeks - ((new Date(today).getUTCDay() + 6) % 7));
  return ofDays(monday, addDaysIso(monday, 6), label);
}

/** The period before or after the one that was spoken of, as long as that one. */
function beside(count: number, unit: "month" | "quarter" | "year", moment: Moment): AskedPeriod {
  const { before, year, month } = moment;
  const length = { month: 1, quarter: 3, year: 12 }[unit];
  const spoken = before && monthsOf(before);
  const isSpokenOf = spoken && isOfMonths(before) && (unit !== "month" || spoken.length === 1);
  if (!isSpokenOf) {
    const first = unit === "month" ? month : unit === "quarter" ? Math.ceil(month / 3) * 3 - 2 : 1;
    return ofMonths(year, first + count * length, first + count * length + length - 1);
  }
  const [from, to] = [spoken[0]!, spoken.at(-1)!].map((one) => monthAfter(one, count * length));
  const [firstYear, first] = from!.split("-").map(Number) as [number, number];
  return ofMonths(firstYear, first, first + monthsOf({ label: "", from: `${from}-01`, to: `${to}-28` }).length - 1);
}

const weekdays = ["domenica", "lunedi", "martedi", "mercoledi", "giovedi", "venerdi", "sabato"];
const ordinals = ["primo|1|i|1o|q1", "secondo|2|ii|q2", "terzo|3|iii|q3", "quarto|4|iv|q4"];
const ordinal = `(${ordinals.join("|")})`;
const placeOf = (said: string) => ordinals.findIndex((forms) => forms.split("|").includes(said)) + 1;
const gone = "(?:scors[oa]|passat[oa]|precedente|prima)";
const coming = "(?:prossim[oa]|che viene|entrante|dopo|successiv[oa]|seguente)";
const counts: Record<string, number> = { un: 1, una: 1, due: 2, tre: 3, quattro: 4, cinque: 5, sei: 6, dodici: 12 };
const countOf = (said: string) => counts[said] ?? Number(said);
const anyCount = `(\\d{1,3}|${Object.keys(counts).join("|")})`;

/** How each time is said; the first form that fits at a place counts. */
const forms: [string, (said: (string | undefined)[], moment: Moment) => AskedPeriod | undefined][] = [
  [
    "(\\d{1,2})[/.-](\\d{1,2})(?:[/.-](20\\d\\d|\\d\\d))?(?![\\d/.,-])",
    ([day, month, year], moment) =>
      Number(day) <= 31 && Number(month) <= 12 && Number(month) > 0
        ? ofDays(dateIso(yearFor(Number(month), year, moment), Number(month), Number(day)))
        : undefined,
  ],
  [
    `(\\d{1,2}) ${anyMonth}(?: (20\\d\\d))?`,
    ([day, name, year], moment) => {
      const month = numberOfMonth(name!);
      return ofDays(dateIso(yearFor(month, year, moment), month, Number(day)));
    },
  ],
  [
    `${anyMonth} (?:(20\\d\\d)|(dell anno ${gone}|${gone}|dell altr anno)|(dell anno ${coming}|prossimo))`,
    ([name, year, last, next], moment) => {
      const month = numberOfMonth(name!);
      const latest = yearFor(month, undefined, { ...moment, direction: next ? "next" : "last" });
      const isOfLastYear = last?.startsWith("dell") || (last && month === moment.month);
      return ofMonths(year ? Number(year) : isOfLastYear ? moment.year - 1 : latest, month);
    },
  ],
  [
    `${anyMonth} su \\1`,
    ([name], moment) => {
      const month = numberOfMonth(name!);
      const year = yearFor(month, undefined, moment);
      return joined([ofMonths(year - 1, month), ofMonths(year, month)]);
    },
  ],
  [anyMonth, ([name], moment) => ofMonths(yearFor(numberOfMonth(name!), undefined, moment), numberOfMonth(name!))],
  [
    "trimestre per trimestre|(?:per|ogni|a) trimestre",
    (_, { before, year, month }) => {
      const asked =
        before && monthsOf(before).length === 12 ? Number(before.from.slice(0, 4)) : month > 3 ? year : year - 1;
      const begun = asked < year ? 4 : Math.ceil(month / 3);
      return joined(Array.from({ length: begun }, (_one, place) => ofMonths(asked, 3 * place + 1, 3 * place + 3)));
    },
  ],
  [
    `(?:${ordinal} )?trimestre(?: (20\\d\\d)| (${gone})| (${coming})| (?:in corso|corrente))?|(?:questo|ultimo|scorso|prossimo) trimestre`,
    ([place, year, last, next, whole], moment) => {
      if (!place) {
        const isLast = last || /ultimo|scorso/.test(whole!);
        return beside(isLast ? -1 : next || /prossimo/.test(whole!) ? 1 : 0, "quarter", moment);
      }
      const first = placeOf(place) * 3 - 2;
      const latest = moment.year - Number(first > moment.month && moment.direction === "last");
      return ofMonths(year ? Number(year) : latest, first, first + 2);
    },
  ],
  [
    "(primo|secondo|1|2) semestre(?: (20\\d\\d))?",
    ([place, year], moment) => {
      const first = placeOf(place!) * 6 - 5;
      return ofMonths(year ? Number(year) : moment.year - Number(first > moment.month), first, first + 5);
    },
  ],
  [
    `(ultim[ie]|scors[ie]|prossim[ie]) ${anyCount} (giorni|settimane|mesi|anni)`,
    ([side, said, unit], { today }) => {
      const days = countOf(said!) * { giorni: 1, settimane: 7, mesi: 30, anni: 365 }[unit as "giorni"];
      const article = unit === "settimane" ? "le" : side!.startsWith("prossim") ? "i" : "gli";
      const label = `${article} ${side} ${said} ${unit}`;
      return side!.startsWith("prossim")
        ? ofDays(today, addDaysIso(today, days), label)
        : ofDays(addDaysIso(today, -days), today, label);
    },
  ],
  [`${anyCount} mes[ei] fa`, ([said], { year, month }) => ofMonths(year, month - countOf(said!))],
  [`${anyCount} ann[oi] fa`, ([said], { year }) => ofMonths(year - countOf(said!), 1, 12)],
  [
    "(?:lo )?stesso (?:mese|periodo|trimestre) (?:dell anno scorso|di un anno fa|dell anno prima)",
    (_, moment) => beside(-1, "year", { ...moment, before: moment.before ?? ofMonths(moment.year, moment.month) }),
  ],
  [`(?:un )?(?:anno|annata) (?:${gone})|(?:scorso|ultimo) anno|anno fa`, (_, moment) => beside(-1, "year", moment)],
  [`anno ${coming}|prossimo anno`, (_, { year }) => ofMonths(year + 1, 1, 12)],
  [
    "(?:quest|questo|nell|dell|l) anno(?: in corso| corrente)?|anno in corso|(?:inizio|fine) anno|annuale",
    () => thisYear(),
  ],
  [`mese ${gone}|(?:scorso|ultimo) mese`, (_, moment) => beside(-1, "month", moment)],
  [`mese ${coming}|prossimo mese`, (_, moment) => beside(1, "month", moment)],
  [
    "(?:questo|nel|del|dal|in|il|fine|inizio) mese(?! (?:di [a-z]{3,9}\\b|miglior|peggior|piu|con|in cui))(?: in corso| corrente)?|mese (?:in corso|corrente)",
    (_, { year, month }) => ofMonths(year, month),
  ],
  [`settimana ${coming}|prossima settimana`, (_, moment) => weekOf(moment, 1, "la prossima settimana")],
  [`settimana ${gone}|(?:scorsa|ultima) settimana`, (_, moment) => weekOf(moment, -1, "la settimana scorsa")],
  ["settimana", (_, moment) => weekOf(moment, 0, "questa settimana")],
  ["(?:oggi|stasera|stamattina|odiern[oa])", (_, { today }) => ofDays(today, today, "oggi")],
  ["dopodomani", (_, { today }) => ofDays(addDaysIso(today, 2))],
  ["domani", (_, { today }) => ofDays(addDaysIso(today, 1), undefined, "domani")],
  ["l altro ieri|altroieri", (_, { today }) => ofDays(addDaysIso(today, -2))],
  ["ieri", (_, { today }) => ofDays(addDaysIso(today, -1), undefined, "ieri")],
  [
    `(${weekdays.join("|")})`,
    ([name], { today, direction }) => {
      const ahead = (weekdays.indexOf(name!) - new Date(today).getUTCDay() + 7) % 7;
      return ofDays(addDaysIso(today, direction === "next" || ahead === 0 ? ahead : ahead - 7));
    },
  ],
  ["(20[0-4]\\d)", ([year]) => ofMonths(Number(year), 1, 12)],
  [
    // "Entro il 20", but not "il 22 per cento".
    "(?<=\\b(?:il|dal|al|entro il|per il|entro) )(\\d{1,2})(?! (?:per|euro|cento|mila|giorni)\\b)(?![\\d/.,-])",
    ([day], moment) => {
      const { today, year, month, direction } = moment;
      const isAhead = Number(day) >= Number(today.slice(8));
      const shift = direction === "next" ? Number(!isAhead) : -Number(isAhead && day !== today.slice(8));
      return Number(day) <= 31 && Number(day) > 0 ? ofDays(dateIso(year, month + shift, Number(day))) : undefined;
    },
  ],
];

const compiled = forms.map(([form, resolve]) => [new RegExp(`\\b(?:${form})(?![a-z0-9])`, "g"), resolve] as const);

interface Mention {
  start: number;
  end: number;
  period: AskedPeriod;
}

function mentionsIn(text: string, moment: Moment): Mention[] {
  const found: Mention[] = [];
  for (const [form, resolve] of compiled) {
    for (const said of text.matchAll(form)) {
      const [start, end] = [said.index, said.index + said[0].length];
      if (found.some((one) => start < one.end && end > one.start)) continue;
      const period = resolve([...said.slice(1), said[0]], moment);
      if (period) found.push({ start, end, period });
    }
  }
  return found.sort((one, other) => one.start - other.start);
}

const compares = /\b(?:rispetto|confront\w*|contro|su|paragon\w*|meglio|peggio|piu|meno)\b/;

/** "Dicembre rispetto all'anno prima" compares with the December before. */
function besideEachOther(mentions: Mention[], text: string, moment: Moment): Mention[] {
  const [first, second] = mentions;
  if (!first || !second || mentions.length > 2 || !isOfMonths(first.period)) return mentions;
  const isOfYear = /\b(?:anno|annata)\b/.test(text.slice(second.start, second.end));
  if (!isOfYear || !compares.test(text.slice(first.end, second.start))) return mentions;
  return [first, { ...second, period: beside(-1, "year", { ...moment, before: first.period }) }];
}

/** Stands in a text for the time that it names. */
export const timeMark = "xtempo";

/** What a plain text says of time, and the text with a mark in its place. */
export function readTime(
  asked: string,
  direction: Direction,
  before?: AskedPeriod,
): { time?: AskedTime; rest: string } {
  // "Il quarto trimestre meglio del terzo?"
  const isOfQuarter = before && isOfMonths(before) && monthsOf(before).length === 3;
  const text = asked
    .replace(
      /^((?:e |ma |invece )?(?:(?:il|nel|del|al) )?(?:primo|secondo|terzo|quarto))$/,
      isOfQuarter ? "$1 trimestre" : "$1",
    )
    .replace(
      /\b(primo|secondo|terzo|quarto)\b(?= (?:o|e) (?:(?:il|nel|del|al) )?(?:primo|secondo|terzo|quarto) trimestre)/,
      "$1 trimestre",
    )
    .replace(/(?<=\btrimestre .*)\b(primo|secondo|terzo|quarto)\b(?! (?:trimestre|semestre))/, "$1 trimestre");
  const today = todayUtc();
  const [year, month] = today.split("-").map(Number) as [number, number];
  // "A oggi" is no day but how things stand.
  const said = text.replace(/\b(?:fino )?ad? (?:oggi|ora|adesso)\b|\bfinora\b/g, (words) => " ".repeat(words.length));
  const moment = { direction, before, today, year, month };
  const mentions = besideEachOther(mentionsIn(said, moment), said, moment);
  const [first, second] = mentions;
  if (!first) return { rest: text };

  let rest = text;
  for (const { start, end } of mentions.toReversed()) rest = `${rest.slice(0, start)}${timeMark}${rest.slice(end)}`;
  const preposition = /(\w+)(?: il| la| l| lo| i| gli| le)? *$/.exec(said.slice(0, first.start))?.[1] ?? "";
  const between = second ? said.slice(first.end, second.start).trim() : "";
  const isSince = /^(da|dal|dall|dalla|dallo)$/.test(preposition);
  const isRange =
    second !== undefined &&
    !/\b(?:differenz|confront|paragon|piu|meglio|meno)/.test(said.slice(0, first.start)) &&
    (isSince || /^(tra|fra)$/.test(preposition)) &&
    /^(a|al|ad|all|alla|fino a\w*|e)( il)?$/.test(between);
  const isCompared =
    !second &&
    /\b(?:rispetto|confront\w*|paragon\w*) (?:a|al|all|alla|allo|con|con il|con lo|con l|lo|il|l)? *$/.test(
      said.slice(0, first.start),
    );
  const period = isRange
    ? stretch(first.period, second.period)
    : isCompared && !before && isOfMonths(first.period) && first.period.to < today
      ? withNext(first.period, today)
      : isSince && first.period.from <= today && !second
        ? since(first.period, today)
        : mentions.length > 1
          ? joined(mentions.map((mention) => mention.period))
          : first.period;
  const isUntil = /\bentro( e non oltre)?( il| la| l| lo| i)? *$|\b(fino a\w*|prima d\w+)( il| la| l)? *$/.test(
    said.slice(0, first.start),
  );
  return { time: { period, preposition, isUntil }, rest: rest.replace(/ +/g, " ").trim() };
}

/** A time and the one after it, of which as much counts as has gone by. */
function withNext(period: AskedPeriod, today: string): AskedPeriod {
  const next = following(period);
  if (next.to < today || next.from > today) return joined([period, next]);
  const until = `${period.from.slice(0, 4)}${today.slice(4)}`;
  return monthsOf(period).length === 12
    ? joined([ofDays(period.from, until), ofDays(next.from, today)])
    : joined([period, next]);
}

/** As many months, after it. */
function following(period: AskedPeriod): AskedPeriod {
  const count = monthsOf(period).length;
  const [year, first] = period.from.split("-").map(Number) as [number, number];
  return ofMonths(year, first + count, first + 2 * count - 1);
}

function stretch(one: AskedPeriod, other: AskedPeriod): AskedPeriod {
  const to = other.to;
  // "Da novembre a gennaio", "dal 1 al 15 novembre"
  const isDay = one.from === one.to && other.from === other.to;
  const from = isDay
    ? `${to.slice(0, 8)}${one.from.slice(8)}`
    : one.from > to
      ? `${Number(one.from.slice(0, 4)) - 1}${one.from.slice(4)}`
      : one.from;
  return labelled(isDay && one.from <= to && one.from.slice(0, 7) !== to.slice(0, 7) ? one.from : from, to);
}

function since({ from }: AskedPeriod, today: string): AskedPeriod {
  return { label: `dal ${formatIsoDate(from)} a oggi`, from, to: today };
}

function labelled(from: string, to: string): AskedPeriod {
  const period = ofDays(from, to);
  if (!isOfMonths(period)) return period;
  const months = monthsOf(period);
  const [year, first] = months[0]!.split("-").map(Number) as [number, number];
  return ofMonths(year, first, first + months.length - 1);
}

/** Several times, one beside the other. */
export function joined(periods: AskedPeriod[]): AskedPeriod {
  const parts = [...new Map(periods.map((period) => [period.from + period.to, period])).values()].sort((one, other) =>
    one.from < other.from ? -1 : 1,
  );
  if (parts.length === 1) return parts[0]!;
  const names = parts.map(({ label }) => label);
  return {
    label: `${names.slice(0, -1).join(", ")} e ${names.at(-1)}`,
    from: parts[0]!.from,
    to: parts
      .map(({ to }) => to)
      .sort()
      .at(-1)!,
    parts,
  };
}
