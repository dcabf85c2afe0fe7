import { addDaysIso, dateIso } from "../../../../shared/dates";
import {
  anyMonth,
  beside,
  dayIn,
  ending,
  fromNow,
  lastOne,
  type Moment,
  monthCalled,
  numberOfMonth,
  weekOf,
  wholeMonths,
  yearFor,
} from "./moments";
import {
  type AskedPeriod,
  isOfMonths,
  joined,
  lastTwelveMonths,
  monthsFrom,
  ofDays,
  ofMonths,
  shifted,
  thisYear,
  usualYear,
  yearAndMonth,
} from "./periods";

// In which words a time is said, and which it is.

export const weekdays = ["domenica", "lunedi", "martedi", "mercoledi", "giovedi", "venerdi", "sabato"];
const ordinals = ["prim[oa]|1|i|1o|q1", "second[oa]|2|ii|q2", "terz[oa]|3|iii|q3", "quart[oa]|4|iv|q4"];
const ordinal = `(${ordinals.join("|")})`;
const placeOf = (said: string) => ordinals.findIndex((forms) => new RegExp(`^(?:${forms})$`).test(said)) + 1;

export const gone = "(?:scors[oa]|passat[oa])";
export const earlier = "(?:precedente|prima)";
export const coming = "(?:prossim[oa]|che viene|entrante)";
const nowadays = "(?:in questo periodo|a quest epoca|di questi tempi)";
export const later = "(?:dopo|successiv[oa]|seguente)";

const counts: Record<string, number> = {
  ...{ un: 1, una: 1, due: 2, tre: 3, quattro: 4, cinque: 5, sei: 6, sette: 7, otto: 8, nove: 9, dieci: 10 },
  ...{ dodici: 12, quindici: 15, venti: 20, trenta: 30, sessanta: 60, novanta: 90 },
};
const countOf = (said: string) => counts[said] ?? Number(said);
export const anyCount = `(\\d{1,3}|${Object.keys(counts).join("|")})`;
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

/** After this year only as much of the last one counts as has passed of this. */
function yearBefore(period: AskedPeriod, moment: Moment): AskedPeriod {
  const { today } = moment;
  if (wholeMonths(period) < 12 || period.to < today) return beside("anno", -1, { ...moment, before: period });
  return ofDays(monthsFrom(period.from, -12), monthsFrom(today, -12));
}

type Resolve = (said: (string | undefined)[], moment: Moment) => AskedPeriod | undefined;

/** How each time is said; the first form that fits at a place counts. */
const forms: [string, Resolve][] = [
  [
    `settimana del (\\d{1,2})(?: ${anyMonth})?`,
    ([day, name], moment) => weekOf({ today: dayIn(monthCalled(name, undefined, moment), day!) }, 0),
  ],
  [
    `(\\d{1,2}) ?- ?(\\d{1,2}) ${anyMonth}(?: (20\\d\\d))?`,
    ([first, last, name, year], moment) => {
      const month = monthCalled(name, year, moment);
      return ofDays(dayIn(month, first!), dayIn(month, last!));
    },
  ],
  [
    `prim[ie] (?:${anyCount} )?giorni (?:di |del )?(?:${anyMonth}|mese)(?: (20\\d\\d))?`,
    ([count = "10", name, year], moment) => {
      const { from } = monthCalled(name, year, moment);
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
    ([day, next], moment) => ofDays(dayIn(beside("mese", next ? 1 : -1, moment), day!)),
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
      const month = monthCalled(name, year, moment);
      const first = addDaysIso(month.from, 7 * (placeOf(place!) - 1));
      return place === "ultima" ? ofDays(addDaysIso(month.to, -6), month.to) : ofDays(first, addDaysIso(first, 6));
    },
  ],
  [
    `(?:(prima|seconda) )?meta (?:di |del )?(?:${anyMonth}|mese)(?: (20\\d\\d))?`,
    ([half, name, year], moment) => {
      const month = monthCalled(name, year, moment);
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
      // "E nel primo?" after the second half of a year is that year's.
      const spoken =
        !moment.isCompared && wholeMonths(moment.before) === 6 ? moment.before!.from.slice(0, 4) : undefined;
      const latest = moment.year - Number(first > moment.month || isYoung);
      return ofMonths(Number(year ?? spoken ?? latest), first, first + 5);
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
      const latest = monthCalled(name, undefined, { ...moment, direction: "last" });
      return latest.to < moment.today ? latest : shifted(latest, -12);
    },
  ],
  [
    `${anyMonth} su \\1`,
    ([name], moment) => {
      const month = monthCalled(name, undefined, moment);
      return joined([shifted(month, -12), month]);
    },
  ],
  [`(?:(?:fine|inizio) (?:di )?)?${anyMonth}`, ([name], moment) => monthCalled(name, undefined, moment)],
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
      return side!.startsWith("prossim")
        ? ofDays(today, away(today, count, unit!))
        : ofDays(addDaysIso(away(today, -count, unit!), 1), today);
    },
  ],
  [
    `(?<=\\bin )${anyCount} anni`,
    ([said], { today }) => ofDays(addDaysIso(away(today, -countOf(said!), "anni"), 1), today),
  ],
  [
    `(?<=\\b(?:entro|tra|fra|da qui a) )${anyCount} ${anyUnit}`,
    ([said, unit], { today }) => ofDays(today, away(today, countOf(said!), unit!)),
  ],
  [
    `${anyCount} ${anyUnit} fa`,
    ([said, unit], moment) => {
      const day = away(moment.today, -countOf(said!), unit!);
      const [year, month] = yearAndMonth(day);
      if (unit!.startsWith("g")) return ofDays(day);
      if (unit!.startsWith("s")) return weekOf({ today: day }, 0);
      return unit!.startsWith("m") ? ofMonths(year, month) : beside("anno", -countOf(said!), moment);
    },
  ],
  // "L'anno scorso a quest'epoca", "lo stesso periodo dell'anno scorso"
  [
    `anno ${gone} ${nowadays}|${nowadays} (?:l |dell )?anno ${gone}|(?:lo )?stesso (?:mese|periodo|trimestre) (?:dell anno ${gone}|di un anno fa|dell anno ${earlier})|anno ${gone} (?:(?:nel|nello|lo) )?stesso (?:mese|periodo|trimestre)`,
    (_, moment) => yearBefore(moment.before ?? fromNow("mese", 0, moment), moment),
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
      const [year, month] = yearAndMonth(back ? earliest : addDaysIso(before.to, 1));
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
    "(?:nell|dell|l) anno|(?<!\\bdichiarazion\\w (?:\\w+ )?)annuale",
    (_, { before }) => (before ? ofMonths(Number(before.from.slice(0, 4)), 1, 12) : usualYear()),
  ],
  ["questo trimestre|trimestre (?:in corso|corrente)", (_, moment) => fromNow("trimestre", 0, moment)],
  // "E in tutto il trimestre?" after a month is the quarter that it is in.
  [
    "(?<=\\b(?:il|del|nel|sul|tutto il) )trimestre(?! (?:miglior|peggior|piu|con|in cui))",
    (_, moment) => {
      const [year, month] = yearAndMonth(moment.before?.from ?? moment.today);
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
      const { from } = weekOf(moment, last || side === "scorso" ? -1 : next || side === "prossimo" ? 1 : 0);
      return ofDays(addDaysIso(from, 5), addDaysIso(from, 6));
    },
  ],
  [`settimana (?:${coming}|${later})|prossima settimana`, (_, moment) => weekOf(moment, 1)],
  [`settimana (?:${gone}|${earlier})|(?:scorsa|ultima) settimana`, (_, moment) => weekOf(moment, -1)],
  ["giorni scorsi|ultimi giorni", (_, { today }) => ofDays(addDaysIso(today, -6), today)],
  ["di recente|recentemente", (_, { today }) => ofDays(addDaysIso(today, -29), today)],
  ["ultimamente|ultimi tempi", (_, { year, month }) => ofMonths(year, month - 3, month - 1)],
  ["settimana", (_, moment) => weekOf(moment, 0)],
  ["(?:oggi|stasera|stamattina|odiern[oa])", (_, { today }) => ofDays(today)],
  ["dopodomani", (_, { today }) => ofDays(addDaysIso(today, 2))],
  ["domani", (_, { today }) => ofDays(addDaysIso(today, 1))],
  ["l altro ieri|altroieri|ieri l altro", (_, { today }) => ofDays(addDaysIso(today, -2))],
  ["ieri", (_, { today }) => ofDays(addDaysIso(today, -1))],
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
    `(?:quest[ao]? )?(${Object.keys(seasons).join("|")})(?: (?:(20\\d\\d)|(${gone})))?`,
    ([name, year, last], moment) => {
      const first = seasons[name!]!;
      const season = ofMonths(yearFor(first, year, moment), first, first + 2);
      const isSpokenOf = last && moment.before && moment.before.from <= season.to && season.from <= moment.before.to;
      return isSpokenOf ? ofMonths(yearFor(first, year, moment) - 1, first, first + 2) : season;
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

export interface Mention {
  start: number;
  end: number;
  period: AskedPeriod;
  /** Of two that are named: "da gennaio a marzo". */
  isRange?: boolean;
}

/** Nobody holds more times against each other; each is sought in what follows the one before it. */
const mostMentions = 12;

/** The times of a text in their order; each may speak of the one before it: "dicembre rispetto all'anno prima". */
export function mentionsIn(text: string, moment: Moment, begun = "9", most = mostMentions): Mention[] {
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
  if (most === 1 || (others.length === 0 && !/\b(?:quell[oa]|prima|precedent[ei])\b/.test(rest))) return [first];
  const earliest = first.period.from < begun ? first.period.from : begun;
  return [first, ...mentionsIn(rest, { ...moment, before: first.period, earliest }, earliest, most - 1)];
}
