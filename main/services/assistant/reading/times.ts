import { addDaysIso, dateIso, monthNames, todayUtc } from "../../../../shared/dates";
import { formatIsoDate } from "../text";
import {
  type AskedPeriod,
  asOne,
  isOfMonths,
  joined,
  labelled,
  lastTwelveMonths,
  monthsFrom,
  monthsOf,
  ofDays,
  ofMonths,
  shifted,
  thisYear,
  usualYear,
} from "./periods";

// How people say when.

/** What a question says of time. */
export interface AskedTime {
  period: AskedPeriod;
  /** "Di ottobre", "a ottobre": the word before it. */
  preposition: string;
  /** "Entro venerdi": up to its end, and whatever is late. */
  isUntil: boolean;
  /** "Piu di ottobre": the one of its parts that the other is held against. */
  comparedWith?: AskedPeriod;
}

/** What follows on a comparison is about the later time. */
export function latestOf(time: AskedTime | undefined): AskedTime | undefined {
  const period = time?.comparedWith && time.period.parts?.at(-1);
  return period ? { ...time!, period, comparedWith: undefined } : time;
}

/** A month or a day without its year is the last one that has begun, for what falls due the nearest, or one to come. */
export type Direction = "last" | "next" | "ahead";

interface Moment {
  direction: Direction;
  /** What was spoken of before: "e il mese prima?" */
  before?: AskedPeriod;
  /** The first day of all that was spoken of. */
  earliest: string;
  /** Whether times are held against each other: only whole months can be. */
  isCompared: boolean;
  today: string;
  year: number;
  month: number;
}

const abbreviations = monthNames.map((name) => name.slice(0, 3));
const anyMonth = `(${monthNames.join("|")}|${abbreviations.join("|")}|sett)`;

function numberOfMonth(name: string): number {
  return abbreviations.indexOf(name.slice(0, 3)) + 1;
}

function yearFor(month: number, said: string | undefined, moment: Moment): number {
  const { direction, before, year, month: current } = moment;
  if (said) return said.length === 2 ? 2000 + Number(said) : Number(said);
  // After this month "e a dicembre?" is the next one.
  const follows = before?.to === fromNow("mese", 0, moment).to && fromNow("mese", 1, moment);
  if (follows && Number(follows.from.slice(5, 7)) === month) return Number(follows.from.slice(0, 4));
  if (direction === "last") return month > current ? year - 1 : year;
  // After a June to come "e a novembre?" is the one to come, too.
  const isAhead = direction === "ahead" || (before !== undefined && before.from > moment.today);
  if (isAhead) return month < current ? year + 1 : year;
  const ahead = month - current;
  return year + (ahead < -3 ? 1 : ahead > 8 ? -1 : 0);
}

/** The end of a year is spoken of while it is near, before and after. */
function ending(moment: Moment): Moment {
  return moment.direction === "last" ? { ...moment, direction: "next" } : { ...moment, direction: "ahead" };
}

function monthCalled(name: string, year: string | undefined, moment: Moment): AskedPeriod {
  const month = numberOfMonth(name);
  return ofMonths(yearFor(month, year, moment), month);
}

function weekOf({ today }: Pick<Moment, "today">, weeks: number, label?: string): AskedPeriod {
  const monday = addDaysIso(today, 7 * weeks - ((new Date(today).getUTCDay() + 6) % 7));
  return ofDays(monday, addDaysIso(monday, 6), label);
}

const lengths = { mese: 1, trimestre: 3, anno: 12 } as const;
type Unit = keyof typeof lengths;

/** The month, quarter or year that runs, or one so many later. */
function fromNow(unit: Unit, count: number, { year, month }: Moment): AskedPeriod {
  const length = lengths[unit];
  const first = Math.floor((month - 1) / length) * length + 1 + count * length;
  return ofMonths(year, first, first + length - 1);
}

/** The one before or after what was spoken of: "e il mese prima?", after October "l'anno prima" is the October before. */
function beside(unit: Unit, count: number, moment: Moment): AskedPeriod {
  const { before } = moment;
  const spoken = before && !before.parts && isOfMonths(before) ? monthsOf(before).length : 0;
  if (!before || spoken === 0 || spoken > lengths[unit]) return fromNow(unit, count, moment);
  if (unit === "mese" || spoken === lengths[unit]) return shifted(before, count);
  const [year, first] = before.from.split("-").map(Number) as [number, number];
  return ofMonths(year, first + count * lengths[unit], first + count * lengths[unit] + spoken - 1);
}

/** "Il mese scorso" is the one before this; after a question on that very month the one before it. */
function lastOne(unit: Unit, moment: Moment): AskedPeriod {
  const last = fromNow(unit, -1, moment);
  const isSpokenOf = moment.before?.from === last.from && moment.before.to === last.to;
  return unit === "anno" || isSpokenOf ? beside(unit, -1, moment) : last;
}

const weekdays = ["domenica", "lunedi", "martedi", "mercoledi", "giovedi", "venerdi", "sabato"];
const ordinals = ["prim[oa]|1|i|1o|q1", "second[oa]|2|ii|q2", "terz[oa]|3|iii|q3", "quart[oa]|4|iv|q4"];
const ordinal = `(${ordinals.join("|")})`;
const placeOf = (said: string) => ordinals.findIndex((forms) => new RegExp(`^(?:${forms})$`).test(said)) + 1;

const gone = "(?:scors[oa]|passat[oa])";
const earlier = "(?:precedente|prima)";
const coming = "(?:prossim[oa]|che viene|entrante)";
const nowadays = "(?:in questo periodo|a quest epoca|di questi tempi)";
const later = "(?:dopo|successiv[oa]|seguente)";

const counts: Record<string, number> = {
  ...{ un: 1, una: 1, due: 2, tre: 3, quattro: 4, cinque: 5, sei: 6, sette: 7, otto: 8, nove: 9, dieci: 10 },
  ...{ dodici: 12, quindici: 15, venti: 20, trenta: 30, sessanta: 60, novanta: 90 },
};
const countOf = (said: string) => counts[said] ?? Number(said);
const anyCount = `(\\d{1,3}|${Object.keys(counts).join("|")})`;
const anyUnit = "(giorn[io]|settiman[ae]|mes[ei]|ann[oi])";

/** So many days, weeks, months or years away from a day. */
function away(date: string, count: number, unit: string): string {
  if (unit.startsWith("g")) return addDaysIso(date, count);
  if (unit.startsWith("s")) return addDaysIso(date, 7 * count);
  return monthsFrom(date, unit.startsWith("m") ? count : 12 * count);
}

/** "Negli ultimi mesi": how many are meant. */
const some: Record<string, number> = { giorni: 7, settimane: 4, mesi: 3, anni: 2 };

const seasons: Record<string, number> = { primavera: 3, estate: 6, autunno: 9, inverno: 12 };
const holidays: Record<string, [month: number, day: number]> = {
  ...{ natale: [12, 25], vigilia: [12, 24], capodanno: [1, 1], befana: [1, 6], epifania: [1, 6], ferragosto: [8, 15] },
};

type Resolve = (said: (string | undefined)[], moment: Moment) => AskedPeriod | undefined;

/** How each time is said; the first form that fits at a place counts. */
const forms: [string, Resolve][] = [
  [
    `settimana del (\\d{1,2})(?: ${anyMonth})?`,
    ([day, name], moment) => {
      const { from } = name ? monthCalled(name, undefined, moment) : fromNow("mese", 0, moment);
      return weekOf({ today: `${from.slice(0, 8)}${day!.padStart(2, "0")}` }, 0);
    },
  ],
  [
    `(\\d{1,2}) ?- ?(\\d{1,2}) ${anyMonth}(?: (20\\d\\d))?`,
    ([first, last, name, year], moment) => {
      const { from } = monthCalled(name!, year, moment);
      return ofDays(`${from.slice(0, 8)}${first!.padStart(2, "0")}`, `${from.slice(0, 8)}${last!.padStart(2, "0")}`);
    },
  ],
  [
    `prim[ie] (?:${anyCount} )?giorni (?:di |del )?(?:${anyMonth}|mese)(?: (20\\d\\d))?`,
    ([count = "10", name, year], moment) => {
      const { from } = name ? monthCalled(name, year, moment) : fromNow("mese", 0, moment);
      return ofDays(from, addDaysIso(from, countOf(count) - 1));
    },
  ],
  [
    `prim[ie] ${anyCount} mesi(?: (?:del |di |dell )?(?:(20\\d\\d)|quest anno|anno))?`,
    ([said, year], moment) => {
      const count = countOf(said!);
      return ofMonths(year ? Number(year) : moment.year - Number(moment.month <= count / 2), 1, count);
    },
  ],
  [
    "(\\d{1,2})[/.-](\\d{1,2})(?:[/.-](20\\d\\d|\\d\\d))?(?![\\d/.,-])",
    ([day, month, year], moment) =>
      Number(day) <= 31 && Number(month) <= 12 && Number(month) > 0
        ? ofDays(dateIso(yearFor(Number(month), year, moment), Number(month), Number(day)))
        : undefined,
  ],
  [
    `(\\d{1,2}) (?:del|di) mese (?:(${later}|${coming})|${gone})`,
    ([day, next], moment) => {
      const { from } = beside("mese", next ? 1 : -1, moment);
      return ofDays(`${from.slice(0, 8)}${day!.padStart(2, "0")}`);
    },
  ],
  [
    `(\\d{1,2}) ${anyMonth}(?: (20\\d\\d))?`,
    ([day, name, year], moment) => {
      const month = numberOfMonth(name!);
      return ofDays(dateIso(yearFor(month, year, moment), month, Number(day)));
    },
  ],
  [
    `(prim[oa]|second[oa]|terz[oa]|quart[oa]|ultima) settimana (?:di |del )?(?:${anyMonth}|mese)(?: (20\\d\\d))?`,
    ([place, name, year], moment) => {
      const month = name ? monthCalled(name, year, moment) : fromNow("mese", 0, moment);
      const first = addDaysIso(month.from, 7 * (placeOf(place!) - 1));
      return place === "ultima" ? ofDays(addDaysIso(month.to, -6), month.to) : ofDays(first, addDaysIso(first, 6));
    },
  ],
  [
    `(?:(prima|seconda) )?meta (?:di |del )?(?:${anyMonth}|mese)(?: (20\\d\\d))?`,
    ([half, name, year], moment) => {
      const month = name ? monthCalled(name, year, moment) : fromNow("mese", 0, moment);
      // What falls due "a meta dicembre" falls due on the 16th.
      const middle = addDaysIso(month.from, moment.direction === "last" ? 14 : 15);
      // "A meta ottobre" is told up to then.
      return half !== "seconda" ? ofDays(month.from, middle) : ofDays(addDaysIso(middle, 1), month.to);
    },
  ],
  [
    "(prim[oa]|second[oa]|1|2) (?:semestre|meta (?:del |dell )?anno)(?: (20\\d\\d))?",
    ([place, year], moment) => {
      const first = placeOf(place!) * 6 - 5;
      // What has only just begun is held against nothing.
      const isYoung = moment.isCompared && moment.month - first < 3;
      return ofMonths(year ? Number(year) : moment.year - Number(first > moment.month || isYoung), first, first + 5);
    },
  ],
  [
    `(?<=\\b(?:entro|prima di|sotto|a|all|alla|da|dal|dalla|dopo|per|fino a) )(?:la )?(${Object.keys(holidays).join("|")})(?: (?:dell anno )?(${gone}))?`,
    ([name, last], moment) => {
      const [month, day] = holidays[name!]!;
      return ofDays(dateIso(last ? moment.year - 1 : yearFor(month, undefined, moment), month, day));
    },
  ],
  [
    `${anyMonth} (?:(20\\d\\d)|(?:dell|l) (?:anno ${gone}|altr anno)|(di (?:un|due|tre) ann[oi] fa)|((?:dell |l )?anno ${earlier}|${earlier})|(?:(?:di )?quest anno)|(dell anno ${coming}|${coming}))`,
    ([name, year, ago, before, next, whole], moment) => {
      const month = numberOfMonth(name!);
      if (year) return ofMonths(Number(year), month);
      if (next) return ofMonths(yearFor(month, undefined, { ...moment, direction: "next" }), month);
      // In January "natale quest'anno" is the one that has just been.
      const isJustOver = moment.month <= 2 && month > 10 && moment.direction === "last";
      if (/quest anno$/.test(whole!)) return ofMonths(moment.year - Number(isJustOver), month);
      if (ago) return ofMonths(moment.year - countOf(ago.split(" ")[1]!), month);
      const spoken = moment.before && Number(moment.before.to.slice(0, 4));
      const asked = ofMonths((before && spoken ? spoken : moment.year) - 1, month);
      // Whoever has just heard of it means the one before.
      return asked.from === moment.before?.from ? shifted(asked, -12) : asked;
    },
  ],
  [
    `${anyMonth} ${gone}`,
    ([name], moment) => {
      const latest = monthCalled(name!, undefined, { ...moment, direction: "last" });
      return latest.to < moment.today ? latest : shifted(latest, -12);
    },
  ],
  [
    `${anyMonth} su \\1`,
    ([name], moment) => {
      const month = monthCalled(name!, undefined, moment);
      return joined([shifted(month, -12), month]);
    },
  ],
  [`(?:(?:fine|inizio) (?:di )?)?${anyMonth}`, ([name], moment) => monthCalled(name!, undefined, moment)],
  [
    "trimestre per trimestre|(?:per|ogni|a|quale|quali|che|miglior|peggior) trimestr[ei]|(?<!\\b(?:prim|second|terz|quart|quest)o )trimestr[ei](?= (?:miglior|peggior|record|piu|con|in cui|andat))",
    (_, { before, year, month }) => {
      const asked =
        before && monthsOf(before).length === 12 ? Number(before.from.slice(0, 4)) : month > 3 ? year : year - 1;
      const begun = asked < year ? 4 : Math.ceil(month / 3);
      return joined(Array.from({ length: begun }, (_one, place) => ofMonths(asked, 3 * place + 1, 3 * place + 3)));
    },
  ],
  [
    `(?:${ordinal} trimestre|q([1-4]))(?: (?:del )?(20\\d\\d)| (?:dell )?anno ${gone})?`,
    ([place, short, year, whole], moment) => {
      const first = Number(short ?? placeOf(place!)) * 3 - 2;
      const latest = moment.year - Number(first > moment.month && moment.direction === "last");
      const said = year ? Number(year) : / anno /.test(whole!) ? moment.year - 1 : latest;
      return ofMonths(said, first, first + 2);
    },
  ],
  [
    `ultimi ${anyCount} mesi (?:dell anno(?: ${gone})?|del (20\\d\\d))`,
    ([said, year, whole], moment) => {
      const asked = year
        ? Number(year)
        : whole!.endsWith("anno")
          ? yearFor(12, undefined, ending(moment))
          : moment.year - 1;
      return ofMonths(asked, 13 - countOf(said!), 12);
    },
  ],
  [
    `(ultim[ie]|scors[ie]|passat[ie]|prossim[ie]) (?:${anyCount} )?(giorni|settimane|mesi|anni)`,
    ([side, said, unit], { today, isCompared, year, month }) => {
      const count = said ? countOf(said) : some[unit!]!;
      if (isCompared && unit === "mesi" && !side!.startsWith("prossim"))
        return ofMonths(year, month - count, month - 1);
      const label = `${unit === "settimane" ? "le" : side!.startsWith("prossim") ? "i" : "gli"} ${side} ${said ?? count} ${unit}`;
      return side!.startsWith("prossim")
        ? ofDays(today, away(today, count, unit!), label)
        : ofDays(addDaysIso(away(today, -count, unit!), 1), today, label);
    },
  ],
  [
    `(?<=\\b(?:entro|tra|fra|da qui a) )${anyCount} ${anyUnit}`,
    ([said, unit], { today }) => ofDays(today, away(today, countOf(said!), unit!)),
  ],
  [
    `${anyCount} ${anyUnit} fa`,
    ([said, unit], moment) => {
      const day = away(moment.today, -countOf(said!), unit!);
      const [year, month] = day.split("-").map(Number) as [number, number];
      if (unit!.startsWith("g")) return ofDays(day);
      if (unit!.startsWith("s")) return weekOf({ today: day }, 0);
      return unit!.startsWith("m") ? ofMonths(year, month) : beside("anno", -countOf(said!), moment);
    },
  ],
  // "L'anno scorso in questo periodo"
  [
    `anno ${gone} ${nowadays}|${nowadays} (?:l |dell )?anno ${gone}`,
    (_, moment) => shifted(fromNow("mese", 0, moment), -12),
  ],
  [
    `(?:lo )?stesso (?:mese|periodo|trimestre) (?:dell anno ${gone}|di un anno fa|dell anno ${earlier})|anno ${gone} (?:(?:nel|nello|lo) )?stesso (?:mese|periodo|trimestre)`,
    (_, moment) => beside("anno", -1, { ...moment, before: moment.before ?? fromNow("mese", 0, moment) }),
  ],
  ...(["mese", "trimestre", "anno"] as const).flatMap((unit): [string, Resolve][] => [
    [`${unit} ${gone}|(?:scorso|ultimo|l altro) ${unit}`, (_, moment) => lastOne(unit, moment)],
    [`${unit} ${earlier}`, (_, moment) => beside(unit, -1, moment)],
    [`${unit} ${coming}|prossim[oa] ${unit}`, (_, moment) => fromNow(unit, 1, moment)],
    [`${unit} ${later}`, (_, moment) => beside(unit, 1, moment)],
  ]),
  // "Il trimestre rispetto a quello prima", "gli ultimi tre mesi meglio dei tre prima"
  [
    `${anyCount} (?:mesi |giorni |settimane )?(?:(prima|precedenti)|dopo|successivi|seguenti)`,
    ([said, back], { before, earliest }) => {
      if (!before || before.parts) return undefined;
      if (!isOfMonths(before)) return shifted(before, back ? -1 : 1);
      const count = countOf(said!);
      const [year, month] = (back ? earliest : addDaysIso(before.to, 1)).split("-").map(Number) as [number, number];
      return back ? ofMonths(year, month - count, month - 1) : ofMonths(year, month, month + count - 1);
    },
  ],
  [
    `(?:quell[oa]|periodo) (?:(?:di )?${earlier}|${gone})|(?<=\\b(?:d|a)(?:e|a)?l(?:la)? )precedente`,
    (_, { before }) => (before && !before.parts ? shifted(before, -1) : undefined),
  ],
  ["(?<=\\b(?:all|in un) )anno|annu[oi]|annualmente", () => lastTwelveMonths()],
  [
    "(?:quest|questo) anno(?: in corso| corrente)?|(?:l )?anno in corso|inizio anno|(?<=\\b(?:entro|per|qui a) )fine anno",
    thisYear,
  ],
  // "Con quanto credito ha chiuso l'anno?", "com'e andato l'anno?"
  [
    "(?<=\\b(?:chius|andat)[oa] )(?:l )?anno|fine anno",
    (_, moment) => ofMonths(yearFor(12, undefined, ending(moment)), 1, 12),
  ],
  // After a month "tutto l'anno" is that month's.
  [
    "(?:nell|dell|l) anno|annuale",
    (_, { before }) => (before ? ofMonths(Number(before.from.slice(0, 4)), 1, 12) : usualYear()),
  ],
  ["questo trimestre|trimestre (?:in corso|corrente)", (_, moment) => fromNow("trimestre", 0, moment)],
  // "E in tutto il trimestre?" after a month is the quarter that it is in.
  [
    "trimestre",
    (_, moment) => {
      const [year, month] = (moment.before?.from ?? moment.today).split("-").map(Number) as [number, number];
      return ofMonths(year, month - ((month - 1) % 3), month + 2 - ((month - 1) % 3));
    },
  ],
  [
    "(?:questo|nel|del|dal|in|il|fine|inizio) mese(?! (?:di (?!tutti)[a-z]{3,9}\\b|miglior|peggior|piu|con|in cui))(?: in corso| corrente)?|mese (?:in corso|corrente)",
    (_, moment) => fromNow("mese", 0, moment),
  ],
  [
    `(?:weekend|fine settimana)(?: (?:(${gone})|(${coming})))?|(scorso|prossimo) (?:weekend|fine settimana)`,
    ([last, next, side], moment) => {
      const { from } = weekOf(moment, last || side === "scorso" ? -1 : next || side === "prossimo" ? 1 : 0, "");
      return ofDays(addDaysIso(from, 5), addDaysIso(from, 6));
    },
  ],
  [`settimana (?:${coming}|${later})|prossima settimana`, (_, moment) => weekOf(moment, 1, "la prossima settimana")],
  [
    `settimana (?:${gone}|${earlier})|(?:scorsa|ultima) settimana`,
    (_, moment) => weekOf(moment, -1, "la settimana scorsa"),
  ],
  ["giorni scorsi|ultimi giorni", (_, { today }) => ofDays(addDaysIso(today, -6), today, "gli ultimi 7 giorni")],
  ["di recente|recentemente", (_, { today }) => ofDays(addDaysIso(today, -29), today, "gli ultimi 30 giorni")],
  ["ultimamente|ultimi tempi", (_, { year, month }) => ofMonths(year, month - 3, month - 1)],
  ["settimana", (_, moment) => weekOf(moment, 0, "questa settimana")],
  ["(?:oggi|stasera|stamattina|odiern[oa])", (_, { today }) => ofDays(today, today, "oggi")],
  ["dopodomani", (_, { today }) => ofDays(addDaysIso(today, 2))],
  ["domani", (_, { today }) => ofDays(addDaysIso(today, 1), undefined, "domani")],
  ["l altro ieri|altroieri|ieri l altro", (_, { today }) => ofDays(addDaysIso(today, -2))],
  ["ieri", (_, { today }) => ofDays(addDaysIso(today, -1), undefined, "ieri")],
  [
    `(${weekdays.join("|")})(?: (?:(${coming})|(${gone})))?`,
    ([name, next, last], { today, direction }) => {
      const ahead = (weekdays.indexOf(name!) - new Date(today).getUTCDay() + 7) % 7;
      // On a Friday "venerdi" is today, "venerdi prossimo" isn't.
      const isAhead = next || (!last && (direction !== "last" || ahead === 0));
      return ofDays(addDaysIso(today, isAhead ? (next && ahead === 0 ? 7 : ahead) : ahead - 7));
    },
  ],
  [
    `(${Object.keys(seasons).join("|")})(?: (?:(20\\d\\d)|${gone}))?`,
    ([name, year], moment) => {
      const first = seasons[name!]!;
      const months = ofMonths(yearFor(first, year, moment), first, first + 2);
      return { ...months, label: `${name} ${months.from.slice(0, 4)}` };
    },
  ],
  ["(20[0-4]\\d)", ([year]) => ofMonths(Number(year), 1, 12)],
  [
    // "Entro il 20", but not "il 22 per cento", "l'imposta al 15" nor "vendite al 10 e al 22".
    "(?<=\\b(?:il|dal|del|(?<!\\b(?:iva|impost\\w|sostitutiva|aliquota|tass\\w|imponibil\\w|al \\d+ e(?: \\w+)?) )al(?! \\d+ e (?:\\w+ )?al\\b)|entro il|per il|entro|prossimo) )(\\d{1,2})(?! (?:per cento|euro|cento|mila|giorni)\\b)(?![\\d/.,-])",
    ([day], moment) => {
      const { today, year, month, direction } = moment;
      const isAhead = Number(day) >= Number(today.slice(8));
      const shift = direction !== "last" ? Number(!isAhead) : -Number(isAhead && day !== today.slice(8));
      return Number(day) <= 31 && Number(day) > 0 ? ofDays(dateIso(year, month + shift, Number(day))) : undefined;
    },
  ],
];

const compiled = forms.map(([form, resolve]) => [new RegExp(`\\b(?:${form})(?![a-z0-9])`, "g"), resolve] as const);

interface Mention {
  start: number;
  end: number;
  period: AskedPeriod;
  /** Of two that are named: "da gennaio a marzo". */
  isRange?: boolean;
}

/** All times of a text in their order; each may speak of the one before it: "dicembre rispetto all'anno prima". */
function mentionsIn(text: string, moment: Moment, begun = "9"): Mention[] {
  const found: Mention[] = [];
  for (const [form, resolve] of compiled) {
    for (const said of text.matchAll(form)) {
      const [start, end] = [said.index, said.index + said[0].length];
      if (found.some((one) => start < one.end && end > one.start)) continue;
      const period = resolve([...said.slice(1), said[0]], moment);
      if (period) found.push({ start, end, period });
    }
  }
  const [first, ...others] = found.sort((one, other) => one.start - other.start);
  if (!first) return [];
  const rest = " ".repeat(first.end) + text.slice(first.end);
  if (others.length === 0 && !/\b(?:quell[oa]|prima|precedent[ei])\b/.test(rest)) return [first];
  const earliest = first.period.from < begun ? first.period.from : begun;
  return [first, ...mentionsIn(rest, { ...moment, before: first.period, earliest }, earliest)];
}

// Times that are held against each other

const than = "(?:d[eai]l?l?[aieo]?|degli|che)(?: (?!xsomma)\\w+){0,2} ";
/** What stands right before the time that another is held against: "rispetto a quello di ottobre", "piu di ottobre". */
const against = new RegExp(
  [
    "\\b(?:rispetto|confront\\w*|paragon\\w*|contro|vs|versus) (?:\\w+ ){0,3}$",
    "\\bsu $",
    "\\b(?:sopra|sotto) (?:(?:a|ad|al|all|il|l|la) )?$",
    "\\bsuperat\\w+ (?:\\w+ ){1,4}$",
    `\\b(?:piu|meno|meglio|peggio) ${than}$`,
    // "La piu alta di ottobre" is one of October.
    `(?:^(?:e |ma )?|\\b(?:e|sono|era|erano|stat\\w|sta|cost\\w+|(?:ho|ha|abbiamo|hanno) \\w+o) )(?:piu|meno) \\w+ ${than}$`,
    "\\b(?:cresc|aument|cal|diminu|sal|scend|sces|cambi|vari)\\w+ (?:da|dal|dall) $",
  ].join("|"),
);

/** "Le spese sono aumentate?", "sto fatturando di piu?": without a word on when it is held against the time before. */
const grows =
  /\b(?:(?:aument(?:at|and)|cresc(?:iut|end)|cal(?:at|and)|diminu(?:it|end)|sal(?:it|end)|sces|scendend)\w+|(?:scend|cresc)(?:e|ono)\b|calan?o?\b|st(?:o|a|iamo|anno) (?:\w+ndo (?:di )?(?:piu|meno)|andando (?:bene|male))\b|(?:piu|meno) (?:di|che) prima\b|in (?:calo|crescita|aumento|diminuzione)\b|meglio o peggio\b|di piu o (?:di )?meno\b)/;

/** "A ottobre ho speso di piu?", "quanto in meno a ottobre?" */
const thanBefore =
  /\bin (?:piu|meno)\b|^(?!.*\b(?:chi|qual\w*|cosa|dove|quando|con|x?mes[ei]|period\w|trimestr[ei]|client\w+|fornitor\w+)\b).*\bdi (?:piu|meno)\b(?! (?:di|a|che|per)\b)/;

const holds =
  /\b(?:rispetto|confront\w*|contro|vs|versus|su|paragon\w*|differenz\w*|scostament\w*|meglio|peggio|piu|meno|superat\w+|(?:miglior|peggior|superior|inferior|maggior|minor)\w*)\b/;

/** The running time that is as long as another one, as far as it has come. */
function runningLike(other: AskedPeriod, moment: Moment): AskedPeriod | undefined {
  if (other.to >= moment.today) return undefined;
  if (!isOfMonths(other)) {
    const isWeek = addDaysIso(other.from, 6) === other.to;
    return isWeek
      ? weekOf(moment, 0, "questa settimana")
      : other.from === other.to
        ? ofDays(moment.today, moment.today, "oggi")
        : undefined;
  }
  const length = monthsOf(other).length;
  if (length === 12) return thisYear();
  // "Rispetto a luglio dell'anno scorso"
  const sameNow = shifted(other, 12 / length);
  const unit = length === 1 ? "mese" : length === 3 ? "trimestre" : undefined;
  return sameNow.to < moment.today || !unit ? sameNow : fromNow(unit, 0, moment);
}

/** One time held against another. Of a year that runs and the one before as many days count. */
function held(
  period: AskedPeriod,
  other: AskedPeriod,
  { today }: Pick<Moment, "today">,
): Pick<AskedTime, "period" | "comparedWith"> {
  const isYear = (one: AskedPeriod) => isOfMonths(one) && monthsOf(one).length === 12;
  // "Dicembre rispetto all'anno scorso"
  if (isYear(other) && !isYear(period) && isOfMonths(period)) {
    const years = Math.max(1, Number(period.to.slice(0, 4)) - Number(other.to.slice(0, 4)));
    return held(period, shifted(period, (-12 * years) / monthsOf(period).length), { today });
  }
  const isRunning = period.from <= today && period.to > today;
  if (!isRunning || !isYear(period) || !isYear(other)) {
    return { period: joined([other, period]), comparedWith: other };
  }
  const years = Number(other.from.slice(0, 4)) - Number(today.slice(0, 4));
  const to = monthsFrom(today, 12 * years);
  const label = `${to.slice(0, 4)} fino al ${Number(to.slice(8))}/${Number(to.slice(5, 7))}`;
  const comparedWith = { ...other, to, label };
  return { period: joined([comparedWith, { ...period, to: today }]), comparedWith };
}

/** No slips of the pen, though no example may hold them. */
export const timeWords: readonly string[] = [
  ...monthNames,
  ...weekdays,
  ...Object.keys(seasons),
  ...Object.keys(holidays),
  ...Object.keys(counts),
  ..."scarso scarsi magro magri fiacco fiacchi debole deboli moscio record migliore peggiore".split(" "),
  ..."contro versus rispetto salito salita saliti salite salendo sceso scesa scesi scese scendendo".split(" "),
  ..."cresciuto cresciuta cresciuti cresciute crescendo calato calata calati calate calando".split(" "),
  ..."aumentato aumentata aumentati aumentate aumentando diminuito diminuita diminuiti diminuite solito".split(" "),
  ..."precedente precedenti successivo successiva seguente passato passata passati passate scorso scorsa".split(" "),
];

/** Stands in a text for the time that it names. */
export const timeMark = "xtempo";

const place = "(?:primo|secondo|terzo|quarto)";
/** "E il terzo quant'era?", "rispetto al terzo come siamo?" */
const afterTime = "(?:finora|quant\\w*|quando|come|cosa|era|cambia\\w*|invece|l (?:ho|ha|abbiamo)|ho|ha|abbiamo)";

/** "Il quarto trimestre meglio del terzo?", "lunedi 23". */
function inFull(asked: string, before: AskedPeriod | undefined): string {
  const length = before && !before.parts && isOfMonths(before) ? monthsOf(before).length : 0;
  const unit = length === 3 ? " trimestre" : length === 6 ? " semestre" : "";
  return (
    asked
      .replace(/\bst([oa]) (?=mese|anno|trimestre|settimana|weekend)/g, "quest$1 ")
      .replace(/\bquestanno\b/g, "quest anno")
      // "Questa settimana e la prossima"
      .replace(
        /\b(settimana|mese|trimestre|anno)( (?:.* )?(?:e|o|(?:d|n|qu)?ell[oa]|allo|alla|il|la) (?:prossim|scors)[oa])\b(?! (?:settimana|mese|trimestre|anno|volta))/g,
        "$1$2 $1",
      )
      // "L'anno scorso a gennaio" is one month.
      .replace(
        new RegExp(
          `\\b(?<!\\b(?:dal|dall|da|tra|fra) )(l anno ${gone}|quest anno|20\\d\\d) (?:a|ad|in|di) (${monthNames.join("|")})\\b(?!.*\\b(?:${monthNames.join("|")})\\b)`,
          "g",
        ),
        (_, year: string, month: string) => `${month} ${year.replace(/^l /, "dell ").replace(/^quest /, "di quest ")}`,
      )
      // Of what was sold Christmas is the month, of what falls due it is the day.
      .replace(
        /\b(?:(?:il|questo|sotto|durante|periodo di) )?natale\b(?<!\b(?:entro|a|fino a|prima di|per) natale)/g,
        "dicembre",
      )
      .replace(/(?<=\b(?:ho|abbiamo|ha) \w+t[oaei]\b.*\ba )natale\b/g, "dicembre")
      // "Dal primo luglio", "i primi tre dell'anno"
      .replace(new RegExp(`\\bprimo (?=(?:${monthNames.join("|")})\\b)`, "g"), "1 ")
      .replace(new RegExp(`\\b((?:prim|ultim)i ${anyCount}) (?=(?:dell anno|del 20\\d\\d)\\b)`, "g"), "$1 mesi ")
      // "Nella prima meta dell'anno o nella seconda?", "i secondi sei mesi"
      .replace(/(?<=\bmeta (?:dell )?anno .*)\b(prima|seconda)$/, "$1 meta dell anno")
      .replace(/\b(?:(prim)i|secondi) (?:sei|6) mesi\b/g, (_, one?: string) => `${one ? "primo" : "secondo"} semestre`)
      .replace(/\binizio (?:dell|del|di) (?=anno|mese)/g, "inizio ")
      .replace(new RegExp(`\\balla fine (?:del |dell |di )|\\ba fine (?=(?:mese|anno|trimestre) ${gone})`, "g"), "a ")
      .replace(new RegExp(`(?<=\\bsemestre .*)\\b(${place})\\b(?! (?:trimestre|semestre))`), "$1 semestre")
      .replace(/(?<=\b(?:questa|prossima|scorsa|la) )sett\b|\bsett(?= (?:prossim|scors|passat|che vien))/g, "settimana")
      .replace(new RegExp(`\\b(${place})(?= ${afterTime}\\b|$)`), `$1${unit}`)
      .replace(new RegExp(`\\b(${place})\\b(?= (?:o|e) (?:(?:il|nel|del|al) )?${place} ((?:tri|se)mestre))`), "$1 $2")
      .replace(
        new RegExp(`(?<=\\btrimestre .*)\\b(${place})\\b(?! (?:trimestre|semestre|settimana|meta))`),
        "$1 trimestre",
      )
      .replace(/(?<=\btrimestre .*\b(?:col|al|sul|del|dal|nel|il) )([1-4])$/, "$1 trimestre")
      .replace(/\bsettimana (?=(?:dal )?\d)/, "")
      .replace(new RegExp(`\\b(?:${weekdays.join("|")}) (?=\\d{1,2}\\b)`), "il ")
  );
}

/** "E la prossima?", "e quello prima?": of what was spoken of. */
const onlyBeside = new RegExp(
  `^(?:e |ma |invece )?(?:(?:in|a|al|di|del|per|nel) )?(?:(?:quell[oa]|la|il|lo) )?(?:(${later}|${coming})|${earlier}|${gone})(?: ancora)?(?: quanto(?: (?:e|era|sara|viene|pago))?)?$`,
);

/** What a plain text says of time, and the text with a mark in its place. */
export function readTime(
  asked: string,
  direction: Direction,
  before?: AskedPeriod,
): { time?: AskedTime; rest: string } {
  const text = inFull(asked, before);
  const today = todayUtc();
  const [year, month] = today.split("-").map(Number) as [number, number];
  const spoken = before?.parts ? before.parts.at(-1) : before;
  // What is told by the month is told of whole ones.
  const isCompared = holds.test(text) || grows.test(text) || /\bxmese\b/.test(text);
  const moment: Moment = { direction, before: spoken, earliest: before?.from ?? today, isCompared, today, year, month };
  const next = onlyBeside.exec(text);
  if (next && spoken) {
    return { time: { period: shifted(spoken, next[1] ? 1 : -1), preposition: "", isUntil: false }, rest: timeMark };
  }
  // "A oggi" is no day but how things stand.
  const said = text.replace(
    /\b(?:fino )?ad? (?:oggi|ora|adesso)\b|\b(?:alla data|ad?) (?:di oggi|odierna)\b|\bfinora\b/g,
    (words) => " ".repeat(words.length),
  );
  const mentions = mentionsIn(said, moment);
  const [first] = mentions;
  if (!first) {
    if (!grows.test(said)) return { rest: text };
    // The last three months that are over say more than one alone.
    const isNow = spoken !== undefined && spoken.to < today && /\bst(?:o|a|iamo|anno)\b/.test(said);
    // "E l'anno scorso? Sto crescendo?"
    const recent = isNow && isOfMonths(spoken) ? shifted(spoken, 1) : (spoken ?? ofMonths(year, month - 3, month - 1));
    return { time: { ...held(recent, shifted(recent, -1), moment), preposition: "", isUntil: false }, rest: text };
  }
  let rest = text;
  for (const { start, end } of mentions.toReversed()) rest = `${rest.slice(0, start)}${timeMark}${rest.slice(end)}`;
  const opening = said.slice(0, first.start);
  const preposition = /(\w+)(?: il| la| l| lo| i| gli| le)? *$/.exec(opening)?.[1] ?? "";
  const isUntil = /\bentro( e non oltre)?( il| la| l| lo| i)? *$|\b(fino a\w*|prima d\w+)( il| la| l)? *$/.test(
    opening,
  );
  // "Di quanto e salito da settembre a ottobre?"
  const times =
    grows.test(said) && mentions.length === 2 ? mentions : ofTheirYear(withRanges(mentions, said), said, moment);
  const period = times.length > 1 ? ofSeveral(times, said, moment) : ofOne(times[0]!, said, moment);
  return { time: { ...period, preposition, isUntil }, rest: rest.replace(/ +/g, " ").trim() };
}

/** "Nel 2025 ho venduto di piu in primavera o in autunno?" names times of that year. */
function ofTheirYear(mentions: Mention[], said: string, { today }: Moment): Mention[] {
  const isYear = ({ period }: Mention) => isOfMonths(period) && monthsOf(period).length === 12 && !period.parts;
  const [year, ...more] = mentions.filter(isYear);
  const others = mentions.filter((one) => !isYear(one));
  if (
    !year ||
    more.length > 0 ||
    others.length === 0 ||
    (others.length === 1 && !others[0]!.period.parts && holds.test(said))
  )
    return mentions;
  // "A marzo e nel 2026", "a fine ottobre da inizio anno"
  if (/\b(?:e|da|dal|dall)(?: (?:nel|il|l|inizio))? *$/.test(said.slice(0, year.start))) return mentions;
  const moved = (period: AskedPeriod): AskedPeriod => {
    if (period.parts) return joined(period.parts.map(moved));
    const years = Number(year.period.from.slice(0, 4)) - Number(period.from.slice(0, 4));
    const there = labelled(monthsFrom(period.from, 12 * years), monthsFrom(period.to, 12 * years));
    return years === 0 || there.from > today ? period : there;
  };
  return others.map((one) => ({ ...one, period: moved(one.period) }));
}

const article = "(?: il| la| l| lo| i| gli| le)?";
const sinceThen = new RegExp(`\\b(?:da|dal|dall|dalla|dallo)${article} *$`);
const among = new RegExp(`\\b(?:tra|fra)${article} *$`);
const until = new RegExp(`^(?:a|al|ad|all|alla|fino a\\w*)${article}$`);

/** "Da gennaio a marzo", "1/10 - 31/10" and "gen-mar" are one time. */
function withRanges(mentions: Mention[], said: string): Mention[] {
  const [first, second, ...others] = mentions;
  if (!first || !second) return mentions;
  const [opening, between] = [said.slice(0, first.start), said.slice(first.end, second.start).trim()];
  const isRange =
    (sinceThen.test(opening) && until.test(between)) ||
    (among.test(opening) && /^ed?(?: il)?$/.test(between) && !holds.test(opening)) ||
    /^fino a/.test(between) ||
    (between === "" && /\d\/\d+$/.test(said.slice(first.start, first.end)));
  if (!isRange) return [first, ...withRanges([second, ...others], said)];
  const range = { ...first, end: second.end, period: stretch(first.period, second.period), isRange };
  return [range, ...withRanges(others, said)];
}

/** After three months "rispetto a gennaio" is asked of the last of them. */
function lastLike(other: AskedPeriod, spoken: AskedPeriod, today: string): AskedPeriod {
  const own = spoken.parts?.at(-1) ?? spoken;
  const [length, months] = [monthsOf(other).length, monthsOf(own).filter((month) => month <= today.slice(0, 7))];
  const [year, last] = (months.at(-1) ?? "").split("-").map(Number);
  const isLonger = isOfMonths(own) && isOfMonths(other) && months.length > length;
  return isLonger ? ofMonths(year!, last! - length + 1, last) : spoken;
}

function ofOne(
  { start, end, period, isRange }: Mention,
  said: string,
  moment: Moment,
): Pick<AskedTime, "period" | "comparedWith"> {
  const { before, today } = moment;
  const opening = said.slice(0, start);
  if (period.parts) return { period, comparedWith: period.parts[0] };
  const own = against.test(opening)
    ? ((before && lastLike(period, before, today)) ?? runningLike(period, moment))
    : undefined;
  // "Piu del mese scorso?" after that month is asked of the one before it.
  if (own) return held(own, own.from === period.from ? shifted(period, -1) : period, moment);
  // After October "era meglio a settembre?"
  if (before && before.from !== period.from && /\b(?:piu|meno|meglio|peggio) (?:a|ad|in|nel|nell) *$/.test(opening)) {
    return held(period, before, moment);
  }
  if (/\bda qui (?:a|al|alla|fino a\w*) *$/.test(opening)) {
    // "Da qui al 30" is that of this month, "da qui a marzo" that of next year.
    const months = /^\d+$/.test(said.slice(start, end)) ? 1 : 12;
    return { period: labelled(today, period.to < today ? monthsFrom(period.to, months) : period.to) };
  }
  if (isRange) return { period };
  // "Quanto ho venduto fino ad agosto?"
  if (moment.direction === "last" && /\bfino (?:a|ad|al|all|alla) *$/.test(opening) && period.from <= today) {
    return { period: labelled(`${period.to.slice(0, 4)}-01-01`, period.to) };
  }
  if (sinceThen.test(opening) && period.from <= today) return { period: since(period, today) };
  // "Dopo capodanno" begins with the day after.
  const isAfter = /\b(?:dopo|oltre)(?: il| la| l)? *$/.test(opening);
  const from = isAfter ? addDaysIso(period.to, 1) : period.from;
  if (isAfter && from <= today && moment.direction === "last") return { period: since({ ...period, from }, today) };
  // "Cosa scade da domani in poi?"
  if (isAfter || (sinceThen.test(opening) && period.from === period.to)) {
    return { period: { label: `dal ${formatIsoDate(from)} in poi`, from, to: monthsFrom(from, 12) } };
  }
  if (/\bprima (?:di|del|dell|della) *$/.test(opening)) {
    // "Prima dell'estate vendevo di piu?"
    if (period.from <= today && thanBefore.test(said) && isOfMonths(period)) {
      return held(shifted(period, -1), period, moment);
    }
    // "Prima di febbraio" ends with January.
    const to = addDaysIso(period.from, -1);
    return { period: labelled(period.from > today ? today : `${to.slice(0, 4)}-01-01`, to) };
  }
  if (!(grows.test(said) || thanBefore.test(said)) || !isOfMonths(period)) return { period };
  // After November "e ottobre era di piu?"
  const isAlike =
    before && before.from !== period.from && !before.parts && monthsOf(before).length === monthsOf(period).length;
  return held(period, isAlike && !/\bprima\b/.test(said) ? before : shifted(period, -1), moment);
}

/** "Luglio, agosto e settembre meglio dei tre mesi prima?" holds two times against each other. */
function asTwo(mentions: Mention[], said: string): Mention[] {
  const second = mentions.findIndex(({ start }, place) => place > 0 && against.test(said.slice(0, start)));
  if (mentions.length < 3 || second < 0) return mentions;
  return [mentions.slice(0, second), mentions.slice(second)].map((those) => {
    return { ...those[0]!, end: those.at(-1)!.end, period: asOne(joined(those.map(({ period }) => period))) };
  });
}

function ofSeveral(all: Mention[], said: string, moment: Moment): Pick<AskedTime, "period" | "comparedWith"> {
  const mentions = asTwo(all, said);
  const [first, second, ...others] = mentions as [Mention, Mention, ...Mention[]];
  const [opening, between] = [said.slice(0, first.start), said.slice(first.end, second.start).trim()];
  // "A fine ottobre quanto avevo fatturato da inizio anno"
  if (others.length === 0 && sinceThen.test(said.slice(0, second.start)) && !sinceThen.test(opening)) {
    return { period: stretch(second.period, first.period) };
  }
  if (others.length > 0 || !(holds.test(said) || grows.test(said))) {
    return { period: joined(mentions.map(({ period }) => period)) };
  }
  // "Ottobre contro novembre" holds neither against the other: the later one stands first.
  const isSecond = against.test(said.slice(0, second.start)) && !/^(?:contro|vs|versus|con)\b/.test(between);
  const isOfBoth =
    /(?<!\bin )\b(?:confront|paragon)\w*/.test(opening) && /^(?:e|ed|con|col|a|ad|al|su|sul|rispetto)\b/.test(between);
  const isAgainstSecond = (isOfBoth || !against.test(opening)) && (isSecond || first.period.from > second.period.from);
  return isAgainstSecond ? held(first.period, second.period, moment) : held(second.period, first.period, moment);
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
