import { addDaysIso, mondayOf, monthNames, monthsFrom, yearStart } from "../../../../shared/dates";
import { spokenNumber } from "../claims";
import {
  type AskedPeriod,
  asOne,
  isOfMonths,
  isYear,
  joined,
  monthsOf,
  moved,
  ofDays,
  ofMonths,
  shifted,
  yearAndMonth,
} from "./periods";

// In which words a time is said, and which one is meant.

/** What returns is the last one that has begun; of what falls due it is the nearest. */
export type Direction = "last" | "next";

export interface Moment {
  direction: Direction;
  /** What was spoken of before: "e il mese prima?" */
  before?: AskedPeriod;
  /** Whether that was in the same question. */
  isBeside?: boolean;
  /** Whether times are held against each other: only whole months can be. */
  isCompared: boolean;
  /** "Ottobre finora": the one that runs. */
  isRunning: boolean;
  /** "Avevo versato": what has happened. */
  isOver: boolean;
  today: string;
}

const abbreviations = monthNames.map((name) => name.slice(0, 3));
export const weekdays = ["domenica", "lunedi", "martedi", "mercoledi", "giovedi", "venerdi", "sabato"];
const places = ["prim[oa]|1o?|i", "second[oa]|2o?|ii", "terz[oa]|3o?|iii", "quart[oa]|4o?|iv"];
const seasons: Record<string, number> = { primavera: 3, estate: 6, autunno: 9, inverno: 12 };
const holidays: Record<string, [month: number, day: number]> = {
  ...{ natale: [12, 25], vigilia: [12, 24], capodanno: [1, 1], befana: [1, 6], epifania: [1, 6], ferragosto: [8, 15] },
};
const days: Record<string, number> = {
  ...{ oggi: 0, stamattina: 0, "questa mattina": 0, stasera: 0, domani: 1, dopodomani: 2 },
  ...{ ieri: -1, "l altro ieri": -2, "altro ieri": -2, altroieri: -2, "ieri l altro": -2, "avant ieri": -2 },
};

const side =
  "(?:que)?st[oaie]|quest|corrente|scors[oaie]|passat[oaie]|ultim[oaie]|altr[oaie]?|precedent[ei]|prossim[oaie]|entrante|successiv[oaie]|seguent[ei]";

/** What stands in braces in a form. */
const words = {
  today: Object.keys(days).join("|"),
  weekday: weekdays.join("|"),
  day: "\\d{1,2}|primo(?: di)?",
  first: "\\d{1,2}|primo",
  holiday: Object.keys(holidays).join("|"),
  // "Siamo su o giù?", "quanto sarà, su per giù?" is no June.
  month: [...monthNames, ...abbreviations, "sett"].join("|").replace("|giu|", "|(?<!\\bsu (?:[eo]|per) )giu|"),
  number: "0?[1-9]|1[0-2]",
  season: Object.keys(seasons).join("|"),
  place: places.join("|"),
  part: "trimestre|quadrimestre|semestre|meta (?:dell )?anno",
  count: "\\d{1,3}|una?|due|tre|quattro|cinque|sei|sette|otto|nove|dieci|dodici|quindici|venti|trenta|sessanta|novanta",
  unit: "weekend|fine settimana|giorn[oi]|settiman[ae]|mes[ei]|(?:bi|tri|quadri|se)mestr[ei]|ann[oi]|esercizio",
  span: "weekend|fine settimana|settimana|sett|mese|trimestre|semestre|anno",
  side,
  beside: `${side}|in corso|che viene|prima|dopo`,
  digits: "20[0-4]\\d",
  year: "(?:(?:del|dell|di|l|nel|nell) )?(?:20[0-4]\\d|2[4-9](?=$| (?:quant|ho|abbiamo|rispetto))|quest anno|altro? anno|anno (?:scorso|passato|prima|precedente|prossimo))|scors[oa]|passat[oa]|precedente|prima(?= |$)(?! d)|prossim[oa]",
  edge: "(?:fine(?! settimana)|inizio) (?:del |dell |di )?",
  nowadays:
    "(?:in|nello|nella|a|di|al|alla|allo|fino a|fino al|fino allo) (?:(?:que)?st[oi]? (?:periodo|epoca|ora|tempi|punto)|stess[oa] (?:data|punto|giorno|periodo|momento|mese|trimestre)|oggi|ora|adesso)|stess[oa] (?:periodo|mese|trimestre)",
  limit: "entro|prima d\\w+|dopo|dal?l?a?|fino all?a?|qui all?a?",
  of: "di |del ",
};
type Said = Partial<Record<keyof typeof words | "whole", string>>;

/** "Negli ultimi mesi" are some. */
const countOf = (said: string | undefined, unit = "mesi") =>
  said ? (spokenNumber(said) ?? (Number(said) || 1)) : ({ giorni: 7, mesi: 3, settimane: 3, anni: 3 }[unit] ?? 1);
const placeOf = (said: string) => places.findIndex((forms) => new RegExp(`^(?:${forms})$`).test(said)) + 1;
const isBack = (said: string) => /scors|passat|ultim|altr|prima|precedent/.test(said);
const isOn = (said: string) => /prossim|viene|entrante|dopo|successiv|seguent/.test(said);

/** How many months a unit has; days and weeks have none. */
function monthsIn(unit: string): number {
  return unit.startsWith("sett")
    ? 0
    : ({ mes: 1, bim: 2, q: 3, t: 3, tri: 3, qua: 4, sem: 6, met: 6, ann: 12, ese: 12 }[unit.slice(0, 3)] ?? 0);
}

/** The day, week, month, quarter or year that a day lies in. */
export function around(day: string, unit: string): AskedPeriod {
  const length = monthsIn(unit);
  const [year, month] = yearAndMonth(day);
  const first = month - ((month - 1) % length);
  if (length > 0) return ofMonths(year, first, first + length - 1);
  const monday = mondayOf(day);
  const start = /weekend|^fine/.test(unit) ? 5 : 0;
  return unit.startsWith("g") ? ofDays(day) : ofDays(addDaysIso(monday, start), addDaysIso(monday, 6));
}

/** So many days, weeks, months or years away from a day. */
function away(day: string, count: number, unit: string): string {
  const months = monthsIn(unit);
  return months > 0 ? monthsFrom(day, count * months) : addDaysIso(day, count * (unit.startsWith("g") ? 1 : 7));
}

/** The year that runs; while it has only just begun the one that is over says more. */
export function latestYear(today: string): AskedPeriod {
  return around(monthsFrom(today, -3), "anno");
}

// Which year, which month, which day

/** Of what returns the last one that has begun, or the next; "scorso" and "prossimo" pass over the one that runs. */
function nearest(
  at: (turn: number) => AskedPeriod,
  said = "",
  { direction, today }: Moment,
  late = today,
): AskedPeriod {
  const those = [-2, -1, 0, 1, 2].map(at);
  if (isBack(said)) return those.findLast(({ to }) => to < today)!;
  if (isOn(said)) return those.find(({ from }) => from > today)!;
  return (direction === "last" ? those.findLast(({ from }) => from <= today) : those.find(({ to }) => to >= late))!;
}

/** Months that return each year: those of the year that is said, or meant. */
function eachYear(first: number, length: number, said = "", moment: Moment): AskedPeriod {
  const { before, today } = moment;
  const at = (year: number) => ofMonths(year, first, first + length - 1);
  const [, digits] = /\b(?:20)?(2\d)\b/.exec(said) ?? [];
  if (digits) return at(2000 + Number(digits));
  const spoken = { ...moment, before: before ?? ofDays(today), isBeside: true };
  if (said.includes("anno")) return at(yearAndMonth(besideOf("anno", said, spoken).from)[0]);
  // After "quanto ho fatturato nel 2025?" "e a marzo?" is one of that year.
  const isOfSpoken =
    !moment.isRunning && before && !before.isAssumed && before.to < (isYear(before) ? today : monthsFrom(today, -12));
  if (isOfSpoken && !said) return at(yearAndMonth(before.to)[0]);
  const [year] = yearAndMonth(today);
  // What falls due may be three months late.
  // In January the first half of a year is that of the year before.
  const begun = length > 3 && moment.direction === "last" ? monthsFrom(today, -1) : today;
  const usual = nearest((turn) => at(year + turn), said, { ...moment, today: begun }, monthsFrom(today, -3));
  // "Meglio dell'estate scorsa?" after this July is asked of the summer before.
  const isSpokenOf = before && before.from <= usual.to && usual.from <= before.to;
  return isBack(said) && isSpokenOf ? moved(usual, -12) : usual;
}

/** "Di ottobre", "del mese prossimo": without a name it is the one that runs, or one beside it. */
function monthSaid({ month, number, year, digits, side }: Said, moment: Moment): AskedPeriod {
  const said = year ?? digits ?? side;
  if (!month && !number) return besideOf("mese", said, moment);
  return eachYear(Number(number) || abbreviations.indexOf(month!.slice(0, 3)) + 1, 1, said, moment);
}

/** "Cosa scade a fine mese?" is asked of its last days, "quanto avevo a fine mese?" of all of it. */
function lastDays({ to }: AskedPeriod, direction: Direction): AskedPeriod | undefined {
  return direction === "next" ? ofDays(addDaysIso(to, -6), to) : undefined;
}

/** "Il 20": that day of a month. */
function dayIn({ from, to }: AskedPeriod, day: string): string {
  const said = `${from.slice(0, 8)}${day.startsWith("primo") ? "01" : day.padStart(2, "0")}`;
  return said > to ? to : said;
}

/** "Il 16 dicembre", "la settimana del 14 ottobre" */
function daySaid(said: Said, moment: Moment): AskedPeriod {
  return around(dayIn(monthSaid(said, moment), said.day!), said.span ?? "giorno");
}

/** After October "l'anno scorso" and "un anno fa" are the October before, and then "quest'anno" is this October. */
function inOtherYear(count: number, unit: string, { before, isBeside, today }: Moment): AskedPeriod | undefined {
  const isPart = before && before.from < before.to && !isYear(before) && before.to <= around(before.from, "anno").to;
  // "Da gennaio" is asked of this year: nobody has said that it ends today.
  const isSoFar = before?.from === yearStart(today) && before.to === today;
  if (!isPart || isSoFar || isBeside || monthsIn(unit) !== 12) return undefined;
  const years = count || yearAndMonth(today)[0] - yearAndMonth(before.from)[0];
  const other = moved(before, 12 * years);
  return years !== 0 && other.from <= today ? other : undefined;
}

/** The one beside that which runs, or beside the one spoken of. */
function besideOf(
  unit: string,
  said = "",
  moment: Moment,
  count = isBack(said) ? -1 : isOn(said) ? 1 : 0,
): AskedPeriod {
  const { today, before = latestYear(today), isCompared } = moment;
  const spoken = around(before.from, unit);
  // "Fatturato anno precedente": the one before this, unless another was spoken of, or is held against it.
  const isAlone = said === "precedente" && !moment.before && !isCompared;
  const isFromToday = count === 0 || isAlone || before.to > spoken.to || /scors|passat|ultim|prossim|fa/.test(said);
  return (
    inOtherYear(count, unit, moment) ?? (isFromToday ? around(away(today, count, unit), unit) : shifted(spoken, count))
  );
}

/** "Il mese scorso", "gli ultimi tre mesi", "i prossimi due mesi", "i tre mesi prima" */
function besideUnits(
  { beside = "", side = beside, count, unit = "mesi", edge }: Said,
  moment: Moment,
): AskedPeriod | undefined {
  const { before, direction, isCompared, today, isBeside } = moment;
  // After September "fine anno scorso" isn't the September before.
  if (!count && !/(?:i|settimane)$/.test(unit))
    return besideOf(unit, side, { ...moment, isBeside: isBeside || edge !== undefined });
  const length = countOf(count, unit);
  // "Cosa scade in questi giorni?" In those to come; "se la pago 10 giorni dopo" is counted from its day, not from today.
  if (isOn(side) || (side === "questi" && direction === "next"))
    return side === "dopo" ? undefined : ofDays(today, away(today, length, unit));
  // Up to today, but whole ones where they are held against others.
  const latest = isCompared && monthsIn(unit) > 0 ? around(today, "mese").from : addDaysIso(today, 1);
  const end = before && /^pr/.test(side) ? before.from : latest;
  return ofDays(away(end, -length, unit), addDaysIso(end, -1));
}

/** "La seconda settimana di ottobre", "meta mese" */
function partOfMonth({ count = "10", place = "prima", whole, ...said }: Said, moment: Moment): AskedPeriod {
  const { from, to } = monthSaid(said, moment);
  if (whole!.startsWith("ultima")) return ofDays(addDaysIso(to, -6), to);
  // What falls due "a meta dicembre" falls due on the 16th.
  const half = moment.direction === "last" ? 15 : 16;
  const length = whole!.includes("giorni") ? countOf(count) : whole!.includes("settimana") ? 7 : half;
  const start = addDaysIso(from, length * (placeOf(place) - 1));
  return ofDays(start, length === half && start > from ? to : addDaysIso(start, length - 1));
}

/** "Il secondo trimestre", "il primo semestre", and after one of them "il secondo" */
function partOfYear({ place, part, year }: Said, moment: Moment): AskedPeriod | undefined {
  const { from = "", to = "" } = moment.before ?? {};
  const length = part ? monthsIn(part) : from && monthsOf({ from, to }).length % 12;
  if (!length || length < 3) return undefined;
  const period = eachYear((placeOf(place!) - 1) * length + 1, length, year ?? (part ? undefined : from), moment);
  // "Il primo trimestre l'ho versato?" - "e il quarto l'avevo versato?"
  return !part && !year && moment.isOver && period.from > moment.today ? moved(period, -12) : period;
}

/**
 * How people say when. What stands in brackets may be missing, and a slash stands between ways to say the same; of the
 * forms that begin at one word the first counts.
 */
const forms: Record<string, (said: Said, moment: Moment) => AskedPeriod | undefined> = {
  // Days. "A oggi" is none but how things stand, "da marzo a oggi" has one.
  "(?<!^(?!.*\\bd(?:a|al|all|alla)\\b).*\\b(?:(?<!fino )ad?|data di) ){today}": ({ today: said }, { today }) =>
    ofDays(addDaysIso(today, days[said!]!)),
  // "Dal 1 al 15 ottobre" has the month behind the second one.
  "[{span} del ][{weekday} ]{day} (?:{month}|del mese|di (?:que)?sto mese)[ {year}] / {day}(?= ?(?:-|al?|e il) ?{first} {month}[ {year}]) / {day}[/.-]{number}(?:[/.-](?:20)?(?<digits>\\d\\d))?(?![\\d/.,-])":
    daySaid,
  // "Entro il 20", but neither "il 22 per cento" nor "l'IVA al 10".
  "(?:{weekday} |{span} del |(?<=\\b(?:il|dal|del|entro|prossimo|fino al|dal?l? .* al) ))(?!primo){day}(?! (?:per cento|euro|cento|mila|giorni|{part})\\b|,|/)":
    ({ day, span = "giorno" }, moment) => {
      const month = around(moment.today, "mese");
      return around(nearest((turn) => ofDays(dayIn(shifted(month, turn), day!)), "", moment).from, span);
    },
  "[{side} ]{weekday}(?! \\d)[ {beside}]": ({ weekday, side, beside = side }, moment) => {
    const ahead = weekdays.indexOf(weekday!) - new Date(moment.today).getUTCDay();
    return nearest((turn) => ofDays(addDaysIso(moment.today, ahead + 7 * turn)), beside, moment);
  },
  // Of what was sold Christmas is the month, of what falls due it is the day.
  "(?:{span} di |(?<=\\b(?:{limit}|a|alla|per|sotto|di|il|la|questo) (?:la )?)){holiday}[ {year}]": (said, moment) => {
    const [month, day] = holidays[said.holiday!]!;
    const isMonth = said.holiday === "natale" && moment.direction === "last" && !said.limit;
    const { span = isMonth ? "mese" : "giorno" } = said;
    return around(dayIn(eachYear(month, 1, said.year, moment), String(day)), span);
  },
  "primi di {month}[ {year}] / prim[ie] [{count} ]giorni [{of}](?:{month}|mese)[ {year}] / (?:{place}|ultima) settimana [{of}](?:{month}|mese)[ {year}] / [{place} ](?:meta|quindicina) [{of}](?:{month}|mese)[ {year}]":
    partOfMonth,
  // As seen from today, or from what was spoken of
  "(?!dell? ){year} {nowadays} / {nowadays}[ {year}]": ({ year, whole }, { before, today }) => {
    const [unit = "anno"] = /\b(?:mese|trimestre)\b/.exec(whole!) ?? [];
    // "Quest'anno fino a oggi", "2026 a oggi"
    const [thisYear] = yearAndMonth(today);
    const said = /quest/.test(year ?? "") ? thisYear : Number(/20\d\d/.exec(year ?? "")?.[0] ?? thisYear - 1);
    if (said === thisYear) return ofDays(yearStart(today), today);
    const { from, to } = before ?? around(today, unit);
    if (year) return moved(ofDays(from, from <= today && to > today ? today : to), 12 * (said - thisYear));
    return before && isYear(before) ? ofDays(from, `${to.slice(0, 4)}${today.slice(4)}`) : undefined;
  },
  "(?:ultimo|all|in un) (?<unit>anno)(?! (?:scorso|passato|prima|precedente)) / (?<!\\b(?:dichiarazione|iva|diritto|tassa|fatturato|ricavi|incassi|vendite|utile) )(?<unit>annu(?:o|a|ale|almente))":
    ({ unit }, moment) => besideUnits({ unit, count: "1" }, moment),
  "(?<=\\b(?:fatturato|ricavi|incassi|vendite|utile) )annu(?:o|i|ale|ali)": (_, { today }) => latestYear(today),
  "ultimi {count} mesi {year}": ({ count, year }, moment) =>
    eachYear(13 - countOf(count), countOf(count), year, moment),
  "ultimo mese (?=del|20){year}": ({ year }, moment) => eachYear(12, 1, year, moment),
  "ultimo {part} (?=del|20){year}": ({ part, year }, moment) =>
    eachYear(13 - monthsIn(part!), monthsIn(part!), year, moment),
  "[{edge}]{side} ?[{count} ]{unit} / [{edge}][{count} ]{unit} {beside}": besideUnits,
  "{count} (?<beside>prima|precedenti)": (said, moment) => moment.before && besideUnits(said, moment),
  "di recente / recentemente / ultimamente / ultimi tempi": besideUnits,
  "(?<=\\b(?:entro|tra|fra|d[ai] qui a|(?:previs|cassa|liquidita).* a) ){count} {unit}": (said, moment) =>
    besideUnits({ ...said, side: "prossimi" }, moment),
  // "Nei prossimi 30 giorni?" - "e nei prossimi 60?", but not "i prossimi tre"
  "(?<side>prossimi|ultimi) {count}(?=$| invece)": ({ side, count }, moment) =>
    moment.before && countOf(count) > 12 ? besideUnits({ side, count, unit: "giorni" }, moment) : undefined,
  "{count} {unit} fa": ({ count, unit }, moment) => besideOf(unit!, "fa", moment, -countOf(count)),
  // "E quello prima?", "e la prossima quanto viene?"
  "(?:quell[oa]|periodo) [di ]{beside} / (?<=^(?:e |ma )?|\\b(?:il|l[ao]|all?[ao]?|dell?[ao]?|dal|col|sul) )(?!corrente|(?<=\\bla )prima){beside}(?=$| ancora| quanto)":
    ({ beside, whole }, { before, today }) => {
      // After the best customer of last year "e dopo?" is the next one.
      if (!before || (whole === "dopo" && before.to < today)) return undefined;
      // "L'estate e andata meglio dell'altra?" A season returns after a year.
      const isSeason = isOfMonths(before) && monthsOf(before).length === 3 && yearAndMonth(before.from)[1] % 3 !== 1;
      const turn = isBack(beside!) ? -1 : isOn(beside!) ? 1 : 0;
      if (turn !== 0) return isSeason ? moved(before, 12 * turn) : shifted(before, turn);
      // "Quanto ho incassato il mese scorso?" - "e questo?"
      const units: Record<number, string> = { 1: "mese", 3: "trimestre", 6: "semestre", 12: "anno" };
      return around(today, (isOfMonths(before) && units[monthsOf(before).length]) || "settimana");
    },
  // Quarters, halves, seasons, months, years
  "{place} {part}[ {year}] / {place}(?= [eo] (?:\\w+ )?\\w+ {part}[ {year}]) / (?<part>[qt])(?<place>[1-4])[ {year}] / (?<place>[1-4])(?<part>t)[ {year}] / (?<=\\b(?:il|nel|del|al|sul|col|dal|la|nella|della|alla) ){place}[ {year}](?=$| (?:finora|quan[dt]\\w*|va|scade|come|cosa|era|invece|l[oa]?|av\\w+|ho|ha|abbiamo|e|o)\\b)":
    partOfYear,
  "{count} i primi mesi / primi [{count} ]mesi[ dell anno| {year}]": ({ count = "quattro", year }, moment) =>
    eachYear(1, countOf(count), year, moment),
  "[{side} ]{season}[ {year}]": (said, moment) => eachYear(seasons[said.season!]!, 3, said.year ?? said.side, moment),
  "(?<=\\b(?<!fino )(?:a|di) )fine {month}[ {year}]": (said, moment) =>
    lastDays(monthSaid(said, moment), moment.direction),
  // "Giugno di due anni fa"
  "{month} [di ]{count} ann[oi] fa": ({ month, count }, moment) =>
    monthSaid({ month, digits: String(yearAndMonth(moment.today)[0] - countOf(count)) }, moment),
  [`[{side} ][mese di ][{edge}]{month} {year} / {month}(?=(?: (?:e|ed|o|a|ad|in|${words.month}))+ {year}) / [{side} ][mese di ][{edge}]{month} / {number}[/.]{digits}`]:
    monthSaid,
  // "Quanto ho fatturato nel primo semestre?" - "e nel 2025?"
  "(?<=^(?:e |ma )?(?:nel |il )?){digits}(?=$| invece)": ({ digits }, moment) => {
    const years = Number(digits) - yearAndMonth(moment.before?.from ?? moment.today)[0];
    return years === 0 ? undefined : inOtherYear(years, "anno", moment);
  },
  "[anno |esercizio ]{digits} / (?<=\\bnel )2\\d": ({ whole }) => ofMonths(2000 + Number(whole!.slice(-2)), 1, 12),
  // "Entro fine mese" is all until then.
  "(?<=\\b(?<!fino )(?:a|di) )fine mese": (_, { before, today, direction }) =>
    lastDays(around(before && direction === "next" && before.from > today ? before.from : today, "mese"), direction),
  // "A fine anno l'avevo versato?" The end of this one hasn't been yet.
  "(?<=\\b(?<!fino )(?:a|di) )fine (?:dell )?anno": (_, { isOver, before, today }) =>
    isOver && (!before || before.to >= today) ? around(monthsFrom(today, -12), "anno") : undefined,
  // "Il mese", "a fine anno", but not "il mese migliore"
  // "Il saldo a inizio anno" is what the last one left.
  "(?<=\\b(?:sald|cassa|banca|conto).* (?:a|ad|di) )inizio [{of}](?:{month}[ {year}]|{span})": (
    { span, ...said },
    moment,
  ) => ofDays(addDaysIso((span ? around(moment.today, span) : monthSaid(said, moment)).from, -1)),
  // "La prima fattura dell'anno" is no longer that of the last one.
  "(?<=\\bprim\\w \\w+ dell )anno(?! \\w)": (_, { today }) => around(today, "anno"),
  "{edge}{span} / (?<=\\b(?:il|l|la|in|del|dell|della|nel|nell|nella|dal|dall|entro) ){span}(?! (?:miglior|peggior|piu|meno|con|in cui|che|d|record|top|boom|ner|buon|brutt)\\w*)":
    ({ edge = "", span }, { before, today, direction }) => {
      const spoken = before && around(before.from, span!);
      // "E da inizio anno?" is the year that runs, whatever was spoken of.
      if (spoken && before.to <= spoken.to && !edge.startsWith("inizio")) return spoken;
      const isOfLast = span === "anno" && !edge.startsWith("inizio") && direction === "last";
      const running = isOfLast ? latestYear(today) : around(today, span!);
      // "Quanto ho incassato nel weekend?" on a Tuesday
      return direction === "last" && running.from > today ? around(addDaysIso(today, -7), span!) : running;
    },
};

/** A form as an expression: brackets around more than letters to choose from are what may be missing. */
const written = (form: string) =>
  form
    .replace(/\[([^\]]*[ }][^\]]*)\]/g, "(?:$1)?")
    .replace(/\{(\w+)\}/g, (_, name: string) => `(?<${name}>${words[name as keyof typeof words]})`);
const compiled = Object.entries(forms).flatMap(([said, which]) =>
  said.split(" / ").map((form) => [new RegExp(`\\b(?:${written(form)})(?![a-z0-9])`, "y"), which] as const),
);

export interface Mention {
  start: number;
  end: number;
  period: AskedPeriod;
}

/** The times of a text in their order; each may speak of those before it: "dicembre rispetto all'anno prima". */
export function mentionsIn(text: string, moment: Moment): Mention[] {
  const found: Mention[] = [];
  for (const { index: start } of text.matchAll(/\b\w/g)) {
    if (start < (found.at(-1)?.end ?? 0)) continue;
    const isBeside = found.length > 0;
    const before = isBeside ? asOne(joined(found.map(({ period }) => period))) : moment.before;
    for (const [form, which] of compiled) {
      form.lastIndex = start;
      const said = form.exec(text);
      const period = said && which({ ...said.groups, whole: said[0] }, { ...moment, before, isBeside });
      if (!period) continue;
      found.push({ start, end: start + said[0].length, period });
      break;
    }
  }
  // "L'anno scorso ottobre invece": what speaks of another time in the same question goes on from none before it.
  const isOfYear =
    found.length > 1 && moment.before && /^(?:l )?anno (?:scors|passat|prima)/.test(text.slice(found[0]!.start));
  if (isOfYear) return mentionsIn(text, { ...moment, before: undefined });
  return moment.isCompared ? found : inOneRun(found);
}

const isAMonth = (period: AskedPeriod) => isOfMonths(period) && monthsOf(period).length === 1;

/** "Gennaio, febbraio e marzo" follow on each other: in January none of them is of another year. */
function inOneRun(mentions: readonly Mention[]): Mention[] {
  const run: Mention[] = [];
  for (const mention of mentions.toReversed()) {
    const next = run.at(-1)?.period;
    const before = next && isAMonth(next) && isAMonth(mention.period) ? moved(next, -1) : undefined;
    run.push(before?.from.slice(5) === mention.period.from.slice(5) ? { ...mention, period: before! } : mention);
  }
  return run.reverse();
}
