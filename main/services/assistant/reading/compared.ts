import { addDaysIso } from "../../../../shared/dates";
import { fromNow, type Moment, weekOf } from "./moments";
import {
  type AskedPeriod,
  asOne,
  isOfMonths,
  joined,
  monthsFrom,
  monthsOf,
  ofDays,
  ofMonths,
  shifted,
  thisYear,
} from "./periods";
import type { Mention } from "./time-forms";

// Times that are held against each other: "piu di ottobre", "sto crescendo?"

/** A time, and what it is held against. */
export interface HeldTime {
  period: AskedPeriod;
  /** "Piu di ottobre": the one of its parts that the other is held against. */
  comparedWith?: AskedPeriod;
}

const than = "(?:d[ei]l?l?[aieo]?|degli|che)(?: (?!xsomma)\\w+){0,2} ";
/** What stands right before the time that another is held against: "rispetto a quello di ottobre", "piu di ottobre". */
const against = new RegExp(
  [
    "\\b(?:rispetto|confront\\w*|paragon\\w*|contro|vs|versus) (?:\\w+ ){0,3}$",
    "\\bsul? $",
    "\\b(?:sopra|sotto) (?:(?:a|ad|al|all|il|l|la) )?$",
    "\\b(?:superat\\w+|raggiun\\w+|pareggiar\\w*|(?:per|ad?) arrivare) (?:(?!xsomma|\\d|limite|soglia)\\w+ ){1,4}$",
    `\\b(?:piu|meno|meglio|peggio) ${than}$`,
    // "La piu alta di ottobre" is one of October.
    `(?:^(?:e |ma )?|\\b(?:e|sono|era|erano|stat\\w|sta|cost\\w+|(?:ho|ha|abbiamo|hanno) \\w+o) )(?:piu|meno) \\w+ ${than}$`,
    "\\b(?:cresc|aument|cal|diminu|sal|scend|sces|cambi|vari)\\w+ (?:da|dal|dall) $",
  ].join("|"),
);

/** "Le spese sono aumentate?", "sto fatturando di piu?": without a word on when it is held against the time before. */
export const grows =
  /\b(?:(?:aument(?:at|and)|cresc(?:iut|end)|cal(?:at|and)|diminu(?:it|end)|sal(?:it|end)|sces|scendend)\w+|(?:scend|cresc)(?:e|ono)\b|calan?o?\b|st(?:o|a|iamo|anno) (?:\w+ndo (?:di )?(?:piu|meno)|andando (?:bene|male))\b|(?:piu|meno) (?:di|che) prima\b|in (?:calo|crescita|aumento|diminuzione)\b|meglio o peggio\b|di piu o (?:di )?meno\b)/;

/** "A ottobre ho speso di piu?", "quanto in meno a ottobre?" */
export const thanBefore =
  /\bin (?:piu|meno)\b|^(?!.*\b(?:chi|qual\w*|cosa|dove|quando|con|x?mes[ei]|period\w|trimestr[ei]|client\w+|fornitor\w+)\b).*\bdi (?:piu|meno)\b(?! (?:di|a|che|per)\b)|^(?!.*\b(?:chi|qual\w*|che)\b).*\b(?:va|andat[aoi]|andando) (?:meglio|peggio)$/;

export const holds =
  /\b(?:rispetto|confront\w*|contro|vs|versus|su|paragon\w*|differenz\w*|scostament\w*|meglio|peggio|piu|meno|superat\w+|(?:miglior|peggior|superior|inferior|maggior|minor)\w*)\b/;

export function comparesTimes(said: string): boolean {
  return holds.test(said) || grows.test(said);
}

/** The running time that is as long as another one, as far as it has come. */
function runningLike(other: AskedPeriod, moment: Moment): AskedPeriod | undefined {
  if (other.to >= moment.today) return undefined;
  if (!isOfMonths(other)) {
    const isWeek = addDaysIso(other.from, 6) === other.to;
    return isWeek ? weekOf(moment, 0) : other.from === other.to ? ofDays(moment.today, moment.today) : undefined;
  }
  const length = monthsOf(other).length;
  // In January "rispetto al 2025" is asked of the year that is just over.
  const isJustOver = moment.month <= 3 && Number(other.to.slice(0, 4)) === moment.year - 2;
  if (length === 12) return isJustOver ? shifted(other, 1) : thisYear();
  // "Rispetto a luglio dell'anno scorso"
  const sameNow = shifted(other, 12 / length);
  const unit = length === 1 ? "mese" : length === 3 ? "trimestre" : undefined;
  return sameNow.to < moment.today || !unit ? sameNow : fromNow(unit, 0, moment);
}

/** One time held against another. Of a year that runs and the one before as many days count. */
export function held(period: AskedPeriod, other: AskedPeriod, { today }: Pick<Moment, "today">): HeldTime {
  // "Gennaio contro gennaio scorso"
  if (period.from === other.from && period.to === other.to && isOfMonths(period))
    return held(period, shifted(period, -12 / monthsOf(period).length), { today });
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
  const comparedWith = { ...other, to };
  return { period: joined([comparedWith, { ...period, to: today }]), comparedWith };
}

/** After three months "rispetto a gennaio" is asked of the last of them. */
function lastLike(other: AskedPeriod, spoken: AskedPeriod, today: string): AskedPeriod {
  const own = spoken.parts?.at(-1) ?? spoken;
  const [length, months] = [monthsOf(other).length, monthsOf(own).filter((month) => month <= today.slice(0, 7))];
  const [year, last] = (months.at(-1) ?? "").split("-").map(Number);
  const isLonger = isOfMonths(own) && isOfMonths(other) && months.length > length;
  return isLonger ? ofMonths(year!, last! - length + 1, last) : spoken;
}

/** "Piu di ottobre?": a time that is named alone is held against the one spoken of, or the one that runs. */
export function heldAgainst(period: AskedPeriod, opening: string, moment: Moment): HeldTime | undefined {
  const { before, today } = moment;
  const own = against.test(opening)
    ? ((before && lastLike(period, before, today)) ?? runningLike(period, moment))
    : undefined;
  // "Piu del mese scorso?" after that month is asked of the one before it.
  if (own) return held(own, own.from === period.from ? shifted(period, -1) : period, moment);
  // After October "era meglio a settembre?"
  if (before && before.from !== period.from && /\b(?:piu|meno|meglio|peggio) (?:a|ad|in|nel|nell) *$/.test(opening)) {
    return held(period, before, moment);
  }
  return undefined;
}

/** "A ottobre sono cresciuto?" holds it against the time before. */
export function heldIfGrown(period: AskedPeriod, said: string, moment: Moment): HeldTime {
  if (!(grows.test(said) || thanBefore.test(said)) || !isOfMonths(period)) return { period };
  const { before } = moment;
  // After November "e ottobre era di piu?"
  const isAlike =
    before && before.from !== period.from && !before.parts && monthsOf(before).length === monthsOf(period).length;
  return held(period, isAlike && !/\bprima\b/.test(said) ? before : shifted(period, -1), moment);
}

/** "Sto crescendo?" names no time. */
export function lately(moment: Moment): HeldTime {
  const { before, today, year, month } = moment;
  // "E l'anno scorso? Quindi siamo andati meglio?"
  const isNow = before !== undefined && before.to < today;
  // The last three months that are over say more than one alone.
  const recent = isNow && isOfMonths(before) ? shifted(before, 1) : (before ?? ofMonths(year, month - 3, month - 1));
  return held(recent, shifted(recent, -1), moment);
}

/** "Luglio, agosto e settembre meglio dei tre mesi prima?" holds two times against each other. */
export function asTwo(mentions: Mention[], said: string): Mention[] {
  const second = mentions.findIndex(({ start }, place) => place > 0 && against.test(said.slice(0, start)));
  if (mentions.length < 3 || second < 0) return mentions;
  return [mentions.slice(0, second), mentions.slice(second)].map((those) => {
    return { ...those[0]!, end: those.at(-1)!.end, period: asOne(joined(those.map(({ period }) => period))) };
  });
}

/** "Ottobre e stato meglio di settembre?": which of two is held against the other. */
export function ofTwo(first: Mention, second: Mention, said: string, moment: Moment): HeldTime {
  const [opening, between] = [said.slice(0, first.start), said.slice(first.end, second.start).trim()];
  // "Ottobre contro novembre" holds neither against the other: the later one stands first.
  const isSecond = against.test(said.slice(0, second.start)) && !/^(?:contro|vs|versus|con)\b/.test(between);
  const isOfBoth =
    /(?<!\bin )\b(?:confront|paragon)\w*/.test(opening) && /^(?:e|ed|con|col|a|ad|al|su|sul|rispetto)\b/.test(between);
  // "Confronta dicembre di Rossi con quello prima": the later one is looked at.
  if (/(?<!\bin )\b(?:confront|paragon)\w*/.test(opening)) {
    const [later, earlier] = first.period.from > second.period.from ? [first, second] : [second, first];
    return held(later.period, earlier.period, moment);
  }
  const isAgainstSecond = (isOfBoth || !against.test(opening)) && (isSecond || first.period.from > second.period.from);
  return isAgainstSecond ? held(first.period, second.period, moment) : held(second.period, first.period, moment);
}
