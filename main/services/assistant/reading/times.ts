import { addDaysIso, monthNames, todayUtc } from "../../../../shared/dates";
import { formatIsoDate } from "../text";
import { type Direction, fromNow, type Moment, weekOf } from "./moments";
import {
  type AskedPeriod,
  asOne,
  isOfMonths,
  joined,
  labelled,
  monthsFrom,
  monthsOf,
  ofDays,
  ofMonths,
  shifted,
  thisYear,
} from "./periods";
import { anyCount, coming, earlier, gone, later, type Mention, mentionsIn, weekdays } from "./time-forms";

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

/** Stands in a text for the time that it names. */
export const timeMark = "xtempo";

export const place = "(?:primo|secondo|terzo|quarto)";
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
