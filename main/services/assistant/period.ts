import { addDaysIso, dateIso, monthLabel, monthNames, taxDueDate, todayUtc } from "../../../shared/dates";
import { ascending } from "../../../shared/lists";
import { formatIsoDate, normalizeQuestion } from "./text";

/** The time that a question is about. */
export interface AskedPeriod {
  /** "ottobre 2026", "questa settimana". */
  label: string;
  /** The first and the last day. */
  from: string;
  to: string;
  /** The months that it is made of, as YYYY-MM; none for some days. */
  months: string[];
}

export function isWithin({ from, to, months }: AskedPeriod, date: string): boolean {
  return date >= from && date.slice(0, 10) <= to && (months.length === 0 || months.includes(date.slice(0, 7)));
}

/** "Da pagare a giugno" is about what falls due then, "l'IVA di giugno" about what arose in it. */
export function isDueThen(question: string): boolean {
  const text = normalizeQuestion(question);
  const months = monthNames.join("|");
  return (
    !new RegExp(`\\b(${months})\\b`).test(text) ||
    new RegExp(`\\b(a|ad|in|entro|per|il \\d+) (${months})\\b`).test(text)
  );
}

const quarters = ["primo|1|i", "secondo|2|ii", "terzo|3|iii", "quarto|4|iv"].map(
  (ordinal) => new RegExp(`\\b(${ordinal}) trimestre\\b`),
);

/** The quarter that a text names, 1 to 4: the last one is that which has ended. */
function namedQuarter(text: string, month: number): number {
  const current = Math.ceil(month / 3);
  if (/\b(questo trimestre|trimestre (corrente|in corso))\b/.test(text)) return current;
  if (/\b((ultimo|scorso) trimestre|trimestre (scorso|passato))\b/.test(text)) return current - 1;
  return quarters.findIndex((form) => form.test(text)) + 1 || Number.NaN;
}

const anyMonth = monthNames.join("|");
/** "Entro il 20", but not "il 22 per cento" nor "il 20 giugno". */
const anyDayOfMonth = new RegExp(
  `\\b(?:il|entro il|per il) (\\d{1,2})\\b(?! (?:${anyMonth}|\\d+|per|di|euro|cento)\\b)`,
);
/** "Da marzo a oggi", "da marzo in poi". */
const sinceMonth = new RegExp(`\\bda (${anyMonth})(?: (?:fino )?ad? (?:oggi|ora|adesso)\\b| in poi\\b|$)`);
const weekdays = ["domenica", "lunedi", "martedi", "mercoledi", "giovedi", "venerdi", "sabato"];

/**
 * The days, the month, the quarter or the year that a question names last. A month without its year is the last one, for
 * what falls due the nearest one.
 */
export function askedPeriod(question: string, meant: "last" | "nearest" = "last"): AskedPeriod | undefined {
  const found = namedPeriod(question, meant);
  const today = todayUtc();
  // Until Friday is not on Friday.
  const isUntil = meant === "nearest" && /\bentro (?!quando)/i.test(question);
  if (!found || !isUntil || found.to <= today) return found;
  return ofDays(today, found.to, `i giorni fino al ${formatIsoDate(found.to)}`);
}

function namedPeriod(question: string, meant: "last" | "nearest"): AskedPeriod | undefined {
  const today = todayUtc();
  const [year, month] = today.split("-").map(Number) as [number, number];
  const whole = normalizeQuestion(question);
  // "A oggi" is no day but how things stand.
  const text = whole.replace(/\b(fino )?ad? (oggi|ora|adesso)\b/g, "");
  const said = /.*\b(20\d\d)\b/.exec(text)?.[1];
  const yearOf = (number: number) => {
    const ahead = number - month;
    const ofYear = year - Number(ahead > (meant === "last" ? 0 : 6)) + Number(meant === "nearest" && ahead < -6);
    return Number(said ?? ofYear);
  };
  const numberOf = (name: string) => monthNames.indexOf(name) + 1;

  const since = numberOf(sinceMonth.exec(whole)?.[1] ?? "");
  if (since > 0 && (meant === "last" || since <= month)) {
    return ofMonths(year, since > month ? since - 12 : since, month);
  }
  const day = namedDay(meant, question, text, yearOf);
  // What is due on a Saturday waits until Monday: "il 16" is the day of the F24, whenever it is paid.
  if (day) return meant === "nearest" && day.from === day.to ? { ...day, to: taxDueDate(day.to) } : day;
  const stretch = new RegExp(`.*\\b(?:(${anyMonth}) (?:a|ad)|(?:tra|fra) (${anyMonth}) e) (${anyMonth})\\b`).exec(text);
  if (stretch) {
    const [first, last] = [numberOf((stretch[1] ?? stretch[2])!), numberOf(stretch[3]!)];
    return ofMonths(yearOf(last), first > last ? first - 12 : first, last);
  }
  const several = severalMonths(text);
  if (several.length > 1) return joined(several.map((name) => ofMonths(yearOf(numberOf(name)), numberOf(name))));
  const named = monthNames
    .map((name, index) => ({ number: index + 1, place: ` ${text} `.lastIndexOf(` ${name} `) }))
    .reduce((one, other) => (other.place > one.place ? other : one));
  if (named.place >= 0) return ofMonths(yearOf(named.number), named.number);

  const quarter = namedQuarter(text, month);
  if (quarter === 0) return ofMonths(year - 1, 10, 12);
  if (quarter > 0) return ofMonths(Number(said ?? year), quarter * 3 - 2, quarter * 3);
  if (/\b(mese (scorso|passato)|(scorso|ultimo) mese)\b/.test(text)) return ofMonths(year, month - 1);
  if (/\b(mese prossimo|prossimo mese|mese che viene)\b/.test(text)) return ofMonths(year, month + 1);
  if (/\b(questo mese|mese corrente|mese in corso|del mese|fine mese|nel mese)\b/.test(text))
    return ofMonths(year, month);
  if (/\b(anno (scorso|passato)|(scorso|ultimo) anno)\b/.test(text)) return ofMonths(year - 1, 1, 12);
  if (said || /\b(quest anno|questo anno|anno in corso|inizio anno|nell anno|dell anno|fine anno)\b/.test(text)) {
    return ofMonths(Number(said ?? year), 1, 12);
  }
  return undefined;
}

/** One day or a few: "il 16 giugno", "domani", "entro venerdi", "la prossima settimana". */
function namedDay(
  meant: "last" | "nearest",
  question: string,
  text: string,
  yearOf: (month: number) => number,
): AskedPeriod | undefined {
  const today = todayUtc();
  const written = /\b(\d{1,2})[/.-](\d{1,2})(?:[/.-](\d{4}|\d{2}))?\b(?![/.,-]?\d)/.exec(question);
  if (written && Number(written[1]) <= 31 && Number(written[2]) <= 12) {
    const [, day, month, year] = written.map(Number) as [number, number, number, number];
    return ofDays(dateIso(year ? (year % 100) + 2000 : yearOf(month), month, day));
  }
  const ofMonth = anyDayOfMonth.exec(text.replace(/ (prossimo|di questo mese)$/, ""));
  if (ofMonth && Number(ofMonth[1]) <= 31) {
    const [year, month, day] = [...today.split("-").map(Number)] as [number, number, number];
    const isAhead = Number(ofMonth[1]) >= day;
    return ofDays(
      dateIso(
        year,
        month + Number(meant === "nearest" ? !isAhead : 0) - Number(meant === "last" && isAhead ? 1 : 0),
        Number(ofMonth[1]),
      ),
    );
  }
  const spoken = new RegExp(`.*\\b(\\d{1,2}) (${anyMonth})\\b`).exec(text);
  if (spoken) {
    const month = monthNames.indexOf(spoken[2]!) + 1;
    return ofDays(dateIso(yearOf(month), month, Number(spoken[1])));
  }
  const relative = { oggi: 0, stasera: 0, domani: 1, dopodomani: 2, ieri: -1 };
  for (const [word, days] of Object.entries(relative)) {
    if (new RegExp(`\\b${word}\\b`).test(text)) return ofDays(addDaysIso(today, days), addDaysIso(today, days), word);
  }
  const weekday = (new Date(today).getUTCDay() + 6) % 7;
  const week = (label: string, weeks: number) =>
    ofDays(addDaysIso(today, 7 * weeks - weekday), addDaysIso(today, 7 * weeks - weekday + 6), label);
  if (/\b(settimana (prossima|che viene|entrante)|prossima settimana)\b/.test(text))
    return week("la prossima settimana", 1);
  if (/\b(settimana (scorsa|passata)|(scorsa|ultima) settimana)\b/.test(text)) return week("la settimana scorsa", -1);
  if (/\b(settimana|in settimana)\b/.test(text)) return week("questa settimana", 0);
  const named = weekdays.findIndex((name) => new RegExp(`\\b${name}\\b`).test(text));
  if (named >= 0) return ofDays(addDaysIso(today, (named - new Date(today).getUTCDay() + 7) % 7));

  const [, side, count, unit] =
    /\b(ultimi|prossimi|prossime|ultime) (\d{1,3}) (giorni|settimane|mesi)\b/.exec(text) ?? [];
  if (!side) return undefined;
  const days = Number(count) * { giorni: 1, settimane: 7, mesi: 30 }[unit as "giorni"];
  const label = `${{ ultimi: "gli", prossimi: "i" }[side] ?? "le"} ${side} ${count} ${unit}`;
  return side.startsWith("ultim")
    ? ofDays(addDaysIso(today, -days), today, label)
    : ofDays(today, addDaysIso(today, days), label);
}

function ofDays(from: string, to = from, label = formatIsoDate(from)): AskedPeriod {
  return { label, from, to, months: [] };
}

/** Months of a year; one out of range belongs to the year beside it. */
function ofMonths(year: number, first: number, last = first): AskedPeriod {
  const months = Array.from({ length: last - first + 1 }, (_, index) => dateIso(year, first + index, 1).slice(0, 7));
  const isQuarter = months.length === 3 && last % 3 === 0;
  return {
    label: labelOf(months, isQuarter ? `${last / 3}° trimestre ${year}` : undefined),
    from: `${months[0]}-01`,
    to: dateIso(year, last + 1, 0),
    months,
  };
}

/** The months that stand side by side, "gennaio, marzo e aprile", or are compared with one another. */
function severalMonths(text: string): string[] {
  const [together = ""] = new RegExp(`\\b(?:${anyMonth})(?: (?:(?:e|con|vs) )?(?:${anyMonth}))+\\b`).exec(text) ?? [];
  const compared = /\b(confront\w*|rispetto|differenza|contro)\b/.test(text) ? text : together;
  return [...new Set(compared.match(new RegExp(`\\b(${anyMonth})\\b`, "g")))];
}

function joined(periods: AskedPeriod[]): AskedPeriod {
  const inOrder = periods.toSorted(ascending(({ from }) => from));
  const names = inOrder.map(({ label }) => label);
  return {
    label: `${names.slice(0, -1).join(", ")} e ${names.at(-1)}`,
    from: inOrder[0]!.from,
    to: inOrder.at(-1)!.to,
    months: inOrder.flatMap(({ months }) => months),
  };
}

function labelOf(months: string[], quarter: string | undefined): string {
  const [first, last] = [monthLabel(months[0]!), monthLabel(months.at(-1)!)];
  if (months.length === 12) return first.slice(-4);
  return quarter ?? (first === last ? first : `da ${first.split(" ")[0]} a ${last}`);
}
