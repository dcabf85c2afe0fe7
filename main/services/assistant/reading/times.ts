import { addDaysIso, monthNames, todayUtc } from "../../../../shared/dates";
import {
  asTwo,
  comparesTimes,
  grows,
  type HeldTime,
  held,
  heldAgainst,
  heldIfGrown,
  holds,
  lately,
  ofTwo,
  thanBefore,
} from "./compared";
import { type Direction, type Moment, wholeMonths } from "./moments";
import { type AskedPeriod, isOfMonths, joined, monthsFrom, ofDays, shifted, yearAndMonth } from "./periods";
import { anyCount, coming, earlier, gone, later, type Mention, mentionsIn, weekdays } from "./time-forms";

// How people say when: what a question as a whole says of time.

/** What a question says of time. */
export interface AskedTime extends HeldTime {
  /** "Di ottobre", "a ottobre": the word before it. */
  preposition: string;
  /** "Entro venerdi": up to its end, and whatever is late. */
  isUntil: boolean;
}

/** Stands in a text for the time that it names. */
export const timeMark = "xtempo";

const place = "(?:primo|secondo|terzo|quarto)";
/** "E il terzo quant'era?", "rispetto al terzo come siamo?" */
const afterTime = "(?:finora|quant\\w*|quando|come|cosa|era|cambia\\w*|invece|l (?:ho|ha|abbiamo)|ho|ha|abbiamo)";

const monthOfDay: Record<string, string> = { natale: "dicembre", ferragosto: "agosto", capodanno: "gennaio" };

/** "Il quarto trimestre meglio del terzo?", "lunedi 23". */
function inFull(asked: string, before: AskedPeriod | undefined): string {
  const length = wholeMonths(before);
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
      .replace(/\bsettimana di (?:(natale)|ferragosto)\b/g, (_, christmas?: string) =>
        christmas ? "settimana del 25 dicembre" : "settimana del 15 agosto",
      )
      .replace(/\bmese di (natale|ferragosto|capodanno)\b/g, (_, day: string) => monthOfDay[day]!)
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
  const moment = momentOf(text, direction, before);
  const next = onlyBeside.exec(text);
  if (next && moment.before) {
    const period = shifted(moment.before, next[1] ? 1 : -1);
    return { time: { period, preposition: "", isUntil: false }, rest: timeMark };
  }
  // "A oggi" is no day but how things stand.
  const said = text.replace(
    /\b(?:fino )?ad? (?:oggi|ora|adesso)\b|\b(?:alla data|ad?) (?:di oggi|odierna)\b|\bfinora\b/g,
    (words) => " ".repeat(words.length),
  );
  const mentions = mentionsIn(said, moment);
  const [first] = mentions;
  if (!first) {
    // After two years "quanto in piu?" is asked of the later one.
    const isOfMore = before !== undefined && /^(?:e )?(?:di )?quanto (?:in |di )?(?:piu|meno)$/.test(said);
    if (!grows.test(said) && !isOfMore) return { rest: text };
    return { time: { ...lately(moment), preposition: "", isUntil: false }, rest: text };
  }
  let rest = text;
  for (const { start, end } of mentions.toReversed()) rest = `${rest.slice(0, start)}${timeMark}${rest.slice(end)}`;
  // "Di quanto e salito da settembre a ottobre?"
  const times =
    grows.test(said) && mentions.length === 2 ? mentions : ofTheirYear(withRanges(mentions, said), said, moment);
  const period = times.length > 1 ? ofSeveral(times, said, moment) : ofOne(times[0]!, said, moment);
  return { time: { ...period, ...wordsBefore(said.slice(0, first.start)) }, rest: rest.replace(/ +/g, " ").trim() };
}

function momentOf(text: string, direction: Direction, before: AskedPeriod | undefined): Moment {
  const today = todayUtc();
  const [year, month] = yearAndMonth(today);
  const spoken = before?.parts ? before.parts.at(-1) : before;
  // What is told by the month is told of whole ones.
  const isCompared = comparesTimes(text) || /\bxmese\b/.test(text);
  return { direction, before: spoken, earliest: before?.from ?? today, isCompared, today, year, month };
}

const article = "(?: il| la| l| lo| i| gli| le)?";
const wordBefore = new RegExp(`(\\w+)${article} *$`);

function wordsBefore(opening: string): Pick<AskedTime, "preposition" | "isUntil"> {
  return {
    preposition: wordBefore.exec(opening)?.[1] ?? "",
    isUntil: /\bentro( e non oltre)?( il| la| l| lo| i)? *$|\b(fino a\w*|prima d\w+)( il| la| l)? *$/.test(opening),
  };
}

/** "Nel 2025 ho venduto di piu in primavera o in autunno?" names times of that year. */
function ofTheirYear(mentions: Mention[], said: string, { today }: Moment): Mention[] {
  const isYear = ({ period }: Mention) => wholeMonths(period) === 12;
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
    const there = ofDays(monthsFrom(period.from, 12 * years), monthsFrom(period.to, 12 * years));
    return years === 0 || there.from > today ? period : there;
  };
  return others.map((one) => ({ ...one, period: moved(one.period) }));
}

const sinceThen = new RegExp(`\\b(?:da|dal|dall|dalla|dallo)${article} *$`);
const among = new RegExp(`\\b(?:tra|fra)${article} *$`);
const until = new RegExp(`^(?:a|al|ad|all|alla|fino a\\w*)${article}$`);

/** "La differenza tra maggio e giugno" names two times, "chi ha comprato di piu tra maggio e giugno" one. */
const ofTwoTimes = /\b(?:rispetto|confront\w*|paragon\w*|differenz\w*|scostament\w*|meglio|peggio)\b/;

/** "Da gennaio a marzo", "1/10 - 31/10" and "gen-mar" are one time. */
function withRanges(mentions: Mention[], said: string): Mention[] {
  const [first, second, ...others] = mentions;
  if (!first || !second) return mentions;
  const [opening, between] = [said.slice(0, first.start), said.slice(first.end, second.start).trim()];
  const isRange =
    (sinceThen.test(opening) && until.test(between)) ||
    (among.test(opening) && /^ed?(?: il)?$/.test(between) && !ofTwoTimes.test(opening)) ||
    /^fino a/.test(between) ||
    (between === "" && /\d\/\d+$/.test(said.slice(first.start, first.end)));
  if (!isRange) return [first, ...withRanges([second, ...others], said)];
  const range = { ...first, end: second.end, period: stretch(first.period, second.period), isRange };
  return [range, ...withRanges(others, said)];
}

function ofOne(mention: Mention, said: string, moment: Moment): HeldTime {
  const { start, period } = mention;
  if (period.parts) return { period, comparedWith: period.parts[0] };
  const opening = said.slice(0, start);
  const compared = heldAgainst(period, opening, moment);
  if (compared) return compared;
  const reaching = reachingFrom(mention, said, moment);
  if (reaching) return { period: reaching };
  if (!/\bprima (?:di|del|dell|della) *$/.test(opening)) return heldIfGrown(period, said, moment);
  // "Prima dell'estate vendevo di piu?"
  if (period.from <= moment.today && thanBefore.test(said) && isOfMonths(period)) {
    return held(shifted(period, -1), period, moment);
  }
  // "Prima di febbraio" ends with January.
  const to = addDaysIso(period.from, -1);
  return { period: ofDays(period.from > moment.today ? moment.today : `${to.slice(0, 4)}-01-01`, to) };
}

/** "Da qui a marzo", "fino ad agosto", "da ottobre", "dopo capodanno": a time of which one end is named. */
function reachingFrom(
  { start, end, period, isRange }: Mention,
  said: string,
  { today, direction }: Moment,
): AskedPeriod | undefined {
  const opening = said.slice(0, start);
  if (/\bda qui (?:a|al|alla|fino a\w*) *$/.test(opening)) {
    // "Da qui al 30" is that of this month, "da qui a marzo" that of next year.
    const months = /^\d+$/.test(said.slice(start, end)) ? 1 : 12;
    return ofDays(today, period.to < today ? monthsFrom(period.to, months) : period.to);
  }
  if (isRange) return period;
  // "Quanto ho venduto fino ad agosto?"
  if (direction === "last" && /\bfino (?:a|ad|al|all|alla) *$/.test(opening) && period.from <= today) {
    return ofDays(`${period.to.slice(0, 4)}-01-01`, period.to);
  }
  const isSince = sinceThen.test(opening);
  if (isSince && period.from <= today) return ofDays(period.from, today);
  // "Dopo capodanno" begins with the day after.
  const isAfter = /\b(?:dopo|oltre)(?: il| la| l)? *$/.test(opening);
  const from = isAfter ? addDaysIso(period.to, 1) : period.from;
  if (isAfter && from <= today && direction === "last") return ofDays(from, today);
  // "Cosa scade da domani in poi?"
  const isOpen = isAfter || (isSince && period.from === period.to);
  return isOpen ? ofDays(from, monthsFrom(from, 12)) : undefined;
}

function ofSeveral(all: Mention[], said: string, moment: Moment): HeldTime {
  const mentions = asTwo(all, said);
  const [first, second, ...others] = mentions as [Mention, Mention, ...Mention[]];
  // "A fine ottobre quanto avevo fatturato da inizio anno"
  const isSinceSecond = sinceThen.test(said.slice(0, second.start)) && !sinceThen.test(said.slice(0, first.start));
  if (others.length === 0 && isSinceSecond) return { period: stretch(second.period, first.period) };
  if (others.length === 0 && comparesTimes(said)) return ofTwo(first, second, said, moment);
  return { period: joined(mentions.map(({ period }) => period)) };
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
  return ofDays(isDay && one.from <= to && one.from.slice(0, 7) !== to.slice(0, 7) ? one.from : from, to);
}
