import { addDaysIso, daysBetween, monthsApart, monthsFrom, todayUtc, yearStart } from "../../../../shared/dates";
import {
  type AskedPeriod,
  asOne,
  isOfMonths,
  isYear,
  joined,
  monthsOf,
  moved,
  ofDays,
  shifted,
  yearAndMonth,
} from "./periods";
import { around, type Direction, latestYear, type Mention, type Moment, mentionsIn } from "./time-forms";

// What a question as a whole says of time: one, several, from one to another, or one held against another.

export interface AskedTime {
  period: AskedPeriod;
  /** "Piu di ottobre": what it is held against. */
  comparedWith?: AskedPeriod;
  /** Whether neither of them was said: "le spese sono aumentate?" */
  isGuess?: boolean;
  /** "Di ottobre", "a ottobre", "questo mese": the word before it. */
  preposition: string;
  /** "Entro venerdi": up to its end, and whatever is late. */
  isUntil: boolean;
}

const lengths = [
  ["giorno", 1],
  ["settimana", 7],
  ["mese", 31],
  ["trimestre", 92],
] as const;

/** Stands in a text for the time that it names: a month that is over, or the quarter that runs. */
function timeMark({ from, to }: AskedPeriod): string {
  const today = todayUtc();
  const [length = "anno"] = lengths.find(([, days]) => daysBetween(from, to) < days) ?? [];
  return `x${length}${to < today ? "passato" : from > today ? "futuro" : "corrente"}`;
}

const wasDone =
  /\b(?:scadut[oaie]|era|erano|(?:av|dov|scad)ev\w+|(?:ho|ha|abbiamo|hanno|sono|e(?! (?:contributi|\w+e)\b)|risulta(?:no)?) (?:gia |mai |ancora |poi )?(?:\w+[aiu]t|spes|pres|emess|fatt)[oaie])\b/;
/** "A dicembre abbiamo ritenute da versare?" */
const isToDo = /\bda \w+[aei]re\b/;

/** Whether a plain text speaks of what has happened. */
export function isOver(text: string): boolean {
  return wasDone.test(text) && !isToDo.test(text);
}

const runs = /\b(?:finora|fin (?:qui|ora)|fino (?:a |ad )?(?:oggi|ora|adesso|qui))\b/;
const wordBefore = /(\w+)(?: il| la| l| lo| i| gli| le)? *$/;
/** "Questo mese", "l'anno scorso": what is called from today needs no preposition. */
const fromToday = /^(?:quest|st[oaie] |(?:mese|trimestre|anno) (?:scors|passat|prossim|corrent|in cors))/;
const shortBefore = /\b(di|d[ae]\w*|d|ad?|al\w*|in|nel\w*|per|entro)(?: il| l)? *$/;

const notThen =
  /(?<!\b(?:e|ma) )\b(?:non|invece (?:di|che))(?: (?:ad?|al|d|di|del|dell|nel|nell|in|il|l|la|per|quell\w))* $/;

/** "Non agosto, luglio" and "luglio invece di agosto" are asked of July. */
function withoutRejected(text: string, mentions: readonly Mention[]): string {
  const rejected = mentions.flatMap(({ start, end }) => {
    const isRefused = /^ no\b/.test(text.slice(end)) && mentions.at(-1)!.start > end;
    const from = notThen.exec(text.slice(0, start))?.index ?? (isRefused ? start : undefined);
    return from === undefined ? [] : [text.slice(0, from) + text.slice(isRefused ? end + 3 : end)];
  });
  return rejected.length === 1 && mentions.length > 1 ? rejected[0]!.replace(/ +/g, " ").trim() : text;
}

/** "Il 7 agosto chiudo per ferie, cosa devo pagare prima?" */
export const toPayBefore = /\b(?:pagare|versare|saldare) prima$/;
const fromDay = new RegExp(`\\b(?:il|dal) (\\d+)(?: al \\d+)?(?= .*${toPayBefore.source})`);

/** What a plain text says of time, and the text with a mark in its place. */
export function readTime(said: string, direction: Direction, before?: AskedPeriod): { time?: AskedTime; rest: string } {
  // Nothing is less than Christmas.
  const text = said
    .replace(/\bprima d\w+ (?=fine\b)/, "entro ")
    .replace(/\bsotto (?=natale|ferragosto)/, "a ")
    .replace(/\bsotto le feste\b/, "a natale")
    .replace(fromDay, "entro $1");
  const moment: Moment = {
    direction,
    before,
    isCompared: compares.test(text),
    isRunning: runs.test(text),
    isOver: isOver(text),
    today: todayUtc(),
  };
  const named = mentionsIn(text, moment);
  const wanted = withoutRejected(text, named);
  if (wanted !== text) return readTime(wanted, direction, before);
  // "A novembre chi versa l'IVA del trimestre?" Beside another time that is only how often it is paid.
  const mentions = named.filter(({ end }) => named.length === 1 || !/\bdel trimestre$/.test(text.slice(0, end)));
  // "Se verso oggi l'IVA di agosto" is asked of August.
  const first = mentions.find(({ period }) => isOfMonths(period)) ?? mentions[0];
  const opening = text.slice(0, first?.start ?? 0);
  const isNow = first !== undefined && fromToday.test(text.slice(first.start));
  const held =
    mentions.length > 0 ? timeIn(text, mentions, moment) : asksForChange(text) ? recently(text, moment) : undefined;
  return {
    time: held && {
      ...held,
      preposition: (isNow ? shortBefore : wordBefore).exec(opening)?.[1] ?? (isNow ? "questo" : ""),
      isUntil: /\b(?:entro|fino a\w*|prima d\w+)(?: \w{1,2})? *$/.test(opening),
    },
    rest: withMarks(text, mentions, (place) => timeMark(mentions[place]!.period)),
  };
}

function withMarks(text: string, mentions: readonly Mention[], markOf: (place: number) => string): string {
  return mentions.reduceRight(
    (marked, { start, end }, place) => `${marked.slice(0, start)}${markOf(place)}${marked.slice(end)}`,
    text,
  );
}

// From one to another

const article = "(?: il| la| l| lo| i| gli| le)?";
const risen = "(?:cresc|aument|cal(?:at|and)|diminu|sal(?:it|end)|scend|sces|cambi|variat)\\w+";
const since = `(?<!\\b${risen}(?: \\w+){0,3} )\\b(?:da|dal|dall|dalla|dallo)${article}`;
const evenly = "\\b(?:differenz|scostament|confront|paragon|meglio|peggio)";

/** "Da novembre a gennaio", "dall'anno scorso a marzo" */
function stretch({ from, to }: AskedPeriod, last: AskedPeriod, { today }: Moment): AskedPeriod {
  // "Dal 1 al 15" are days of one month.
  const isOfDays = from === to && last.from === last.to && daysBetween(last.to, from) < 31;
  if (from > last.to && isOfDays) return ofDays(monthsFrom(from, -1), last.to);
  if (from > last.to) {
    // "Da novembre a gennaio 2025"
    const inYearOfLast = last.to.slice(0, 4) + from.slice(4);
    return ofDays(inYearOfLast > last.to ? monthsFrom(inYearOfLast, -12) : inYearOfLast, last.to);
  }
  return ofDays(from, last.to <= to && to < today ? moved(last, 12).to : last.to);
}

/** "2024-2025", "gennaio fino a marzo" */
function span(one: AskedPeriod, other: AskedPeriod, moment: Moment): AskedPeriod {
  return one.from > other.to ? stretch(one, other, moment) : ofDays(one.from, other.to);
}

function open(from: string, { today }: Moment): AskedPeriod {
  return ofDays(from, from < today ? today : monthsFrom(from, 12));
}

/** "Fino ad agosto" begins with the year, or today. */
function upTo(to: string, { today }: Moment): AskedPeriod {
  return ofDays(to > today ? today : yearStart(to), to);
}

function withAllBefore(one: AskedPeriod, _: AskedPeriod, moment: Moment): AskedPeriod {
  return moment.direction === "last" ? upTo(one.to, moment) : one;
}

/** How two times make one, and how one is bounded by another, if they do; "#" stands for a time. */
const joins: Record<string, (one: AskedPeriod, other: AskedPeriod, moment: Moment) => AskedPeriod | undefined> = {
  // "L'arretrato, settembre compreso", but neither "marzo compreso?" nor "con l'IVA di marzo compresa"
  "(?<=^\\D*\\b\\w{2,} (?:a )?)(?<!\\bd(?:[ia]|[ae]l\\w{0,2}) )# (?:compres|inclus)[oa](?=$| quant)": withAllBefore,
  "(?<=^\\D*\\b\\w{2,} )(?:compres|inclus)o #": withAllBefore,
  [`${since} # (?:a|al|ad|all|alla|fino a\\w*)${article} #`]: stretch,
  [`(?<!${evenly}.*)\\b(?:tra|fra)${article} # ed?${article} #(?!.*\\b${risen})`]: stretch,
  [`(?<!${evenly}.*)# ?- ?#`]: span,
  "# fino a\\w* ?#": span,
  // "Fatturato al 30 settembre", but what falls due or stands there on that day
  "(?<=\\b(?:fatturat|ricav|vend|incass|spes|spend|cost|acquist|utile|guadagn)\\w*(?: \\w+)? )al #": (
    one,
    _,
    moment,
  ) => (one.from === one.to && moment.direction === "last" ? ofDays(yearStart(one.to), one.to) : undefined),
  // "A gennaio quanto restava da dare per dicembre?" is asked of December.
  [`\\ba #(?: \\w+)+ per #`]: ({ from }, other) => (isOfMonths(other) && other.to < from ? other : undefined),
  // "A fine ottobre quanto avevo fatturato da inizio anno?"
  [`#(?: \\w+)* ${since} #`]: (to, from, moment) => stretch(from, to, moment),
  [`\\bd[ai] qui (?:a|al|alla|fino a\\w*) #`]: ({ to }, _, { today }) =>
    ofDays(today, to < today ? monthsFrom(to, 12) : to),
  [`${since} #(?: in (?:poi|avanti))?`]: ({ from }, _, moment) => open(from, moment),
  [`\\b(?:dopo|oltre)${article} #`]: ({ to }, _, moment) => open(addDaysIso(to, 1), moment),
  "\\bprima d\\w+ #": ({ from }, _, moment) => upTo(addDaysIso(from, -1), moment),
  [`\\bfino a\\w*${article} #`]: withAllBefore,
};

const joining = Object.entries(joins).map(
  ([said, which]) => [new RegExp(said.replaceAll("#", "#(\\d+)")), which] as const,
);

// One against another

/** Says that times are held against each other, if there are two. */
const compares =
  /\b(?:rispetto|confront\w*|contro|vs|versus|paragon\w*|differenz\w*|scostament\w*|meglio|peggio|piu|meno|(?:miglior|peggior|superior|inferior|maggior|minor)\w*)\b/;
/** Neither is held against the other: "agosto contro settembre", "di piu a maggio o a giugno?" The later one stands first. */
const isEven =
  /(?<!\bin )\b(?:confront|paragon|differenz|scostament|contro\b|vs\b|versus\b)|#\d+ su\w* #|\b(?:piu|meno|meglio|peggio|miglior\w|peggior\w)\b.*#\d+ o(?:ppure)? (?:\w+ ){0,2}#|#\d+ o(?:ppure)? (?:\w+ ){0,2}#.*\b(?:piu|meno|meglio|peggio)\b|\b(?:tra|fra)\b.*#.*#.*\b(?:cresc|aument|cal(?:at|and)|diminu|sal(?:it|end)|scend|sces|cambi|variat)/;

const than = "(?:di|del|dell|della|dello|dei|degli|delle|che)(?: (?:a|ad|al|in|nel|nell))?(?: quell\\w+ d\\w+)?";
/** What stands right before the time that another is held against. */
const against = new RegExp(
  `(?:${[
    "\\b(?:rispetto|confronto|paragone|contro|in linea)(?: (?:ad?|al|all|alla|allo|ai|agli|alle|con|il|l|lo)){0,2}(?: \\w+ d\\w+)?",
    `\\b${risen}(?: \\w+){0,2} (?:su|sul|sull|da|dal|dall)`,
    // "La differenza di fatturato con l'anno scorso"
    "\\b(?:differenz|scostament|confront|paragon)\\w+(?: \\w+){0,3} (?:con|col)(?: il| l| lo)?",
    "\\b(?:sopra|sotto)(?: (?:a|al|all|il|l|la))?",
    // "Più a marzo che a luglio"
    "\\b(?:piu|meno|meglio|peggio)\\b.*#\\d+ che(?: (?:a|ad|al|in|nel|nell|il|l|la|quell\\w))*",
    "\\b(?:superat\\w+|raggiun\\w+|pareggia\\w*)(?: (?!xsomma|\\d|limite|soglia)\\w+){1,4}",
    `\\b(?:piu|meno|meglio|peggio) ${than}`,
    // "La piu alta di ottobre" is one of October.
    `(?:^(?:e |ma )?|\\b(?:e|o|sono|era|erano|sta|(?:pag|spend|compr|vend|incass|guadagn)\\w+|(?:ho|ha|abbiamo) \\w+o) )(?:piu|meno) (?:(?:in|di) )?\\w+ ${than}`,
  ].join("|")}) #(\\d+)`,
);

/** "Le spese sono aumentate?", "sto fatturando di piu?": without a word on when it is held against the time before. */
const grows =
  /\b(?:(?:aument(?:at|and)|rincarat|cresc(?:iut|end)|cal(?:at|and)|diminu(?:it|end)|sal(?:it|end)|sces|scendend)\w+|(?:scend|cresc)(?:e|ono)\b|calan?o?\b|st(?:o|a|iamo|anno) (?:\w+ndo (?:di )?(?:piu|meno)|andando (?:bene|male|meglio|peggio))\b|(?:piu|meno) (?:di|che) prima\b|in (?:calo|crescita|aumento|diminuzione)\b|(?<!quell[aeio] )andat\w (?:meglio|peggio)$|^(?:\w+ )?differenza$|^(?:di )?quanto (?:in (?:piu|meno)|(?:e|sono) (?:cambiat|variat)\w)$|(?:siamo|sono) (?:sopra|sotto)(?= all| l |$)|^(?!.*\b(?:chi|qual\w*|cosa|che|dove|quando|in|con|mes[ei]|client\w+|fornitor\w+)\b).*\b(?:cost|spend|incass|guadagn|fattur|vend)\w+ di (?:piu|meno)(?: di \w+)?$)/;
/** "Settembre era più alta o più bassa?", "di più o di meno?" */
const weighs =
  /\b(?:di (?:piu|meno)|(?:piu|meno) (?:alt|bass|car|grand)\w|meglio|peggio) o (?:di )?(?:piu|meno|meglio|peggio)\b/;
/** "A ottobre ho speso di piu?", but not "chi ha speso di piu a ottobre?" */
const thanBefore =
  /\bin (?:piu|meno)\b|^(?!.*\b(?:chi|qual\w*|cosa|che|dove|quando|con|mes[ei]|trimestr[ei]|client\w+|fornitor\w+)\b).*\b(?:di (?:piu|meno)\b(?! (?:di(?! \w+(?: #\d+)?$)|a|che|per)\b)|(?:va|e|era|stat\w|andat\w|andando) (?:meglio|peggio|(?:miglior|peggior)e)(?: (?:a |ad |nel |in )?#\d+)?$|(?:e|sono) (?:piu|meno) \w+$)/;

const asksForChange = (text: string) => grows.test(text) || weighs.test(text);

/** Asks for the difference between two that were told. */
const ofTwo = /\bdifferenza$|\bquanto (?:in (?:piu|meno)|(?:e|sono) (?:cambiat|variat)\w)$/;

type Held = Pick<AskedTime, "period" | "comparedWith" | "isGuess">;

function timeIn(asked: string, mentions: readonly Mention[], moment: Moment): Held {
  const times = mentions.map(({ period }) => period);
  let text = withMarks(asked, mentions, (place) => `#${place}`).replace(/ +/g, " ");
  for (const [form, which] of joining) {
    text = text.replace(form, (whole, one: string, other: string) => {
      const made = which(times[Number(one)]!, times[Number(other)]!, moment);
      if (!made) return whole;
      times[Number(one)] = made;
      return `#${one}`;
    });
  }
  const places = [...text.matchAll(/#(\d+)/g)].map(([, place]) => Number(place));
  const all = places.map((place) => times[place]!);
  if (all.length === 2 && isEven.test(text)) {
    const [one, other] = all as [AskedPeriod, AskedPeriod];
    return one.from > other.from ? held(one, other) : held(other, one);
  }
  const at = places.indexOf(Number(against.exec(text)?.[1] ?? -1));
  if (at >= 0) {
    const own = at > 0 ? all.slice(0, at) : all.slice(1);
    const other = asOne(joined(at > 0 ? all.slice(at) : all.slice(0, 1)));
    return held(own.length > 0 ? asOne(joined(own)) : like(other, moment), other);
  }
  // "Il primo semestre 2026 e 2025" are two halves.
  const isBeside = (at: number) => /20\d\d ed?(?: \w{2,3})? $/.test(asked.slice(0, mentions[places[at]!]!.start));
  const each = all.map((one, at) =>
    at > 0 && isYear(one) && !isYear(all[at - 1]!) && isBeside(at) ? inYear(all[at - 1]!, one) : one,
  );
  const period = joined(inTheirYear(each));
  if (period.parts || !(asksForChange(text) || thanBefore.test(text))) return { period };
  // "Da gennaio a oggi siamo sopra?" is held against the same days a year earlier.
  // A month against the one before, but a season or half a year against the same of the year before.
  const usual = monthsOf(period).length > 1 ? moved(period, -12) : shifted(period, -1);
  return held(period, isOfMonths(period) ? (spokenLike(period, moment) ?? usual) : moved(period, -12));
}

/** "Nel 2025 a marzo e ad aprile": a year beside other times is theirs. */
function inTheirYear(all: AskedPeriod[]): AskedPeriod[] {
  const [year] = all.filter(isYear);
  const others = all.filter((one) => !isYear(one));
  if (!year || others.length === 0) return all;
  return others.map((one) => inYear(one, year));
}

function inYear(one: AskedPeriod, year: AskedPeriod): AskedPeriod {
  return moved(one, 12 * (yearAndMonth(year.from)[0] - yearAndMonth(one.from)[0]));
}

function held(period: AskedPeriod, other: AskedPeriod): Held {
  // "Dicembre rispetto al 2025" is held against that December.
  if (isYear(other) && !isYear(period)) {
    const years = Number(other.from.slice(0, 4)) - Number(period.from.slice(0, 4));
    return { period, comparedWith: moved(period, 12 * Math.min(years, -1)) };
  }
  return { period, comparedWith: other.from === period.from ? shifted(period, -1) : other };
}

/** What was spoken of, if it is another time as long. */
function spokenLike(other: AskedPeriod, { before }: Moment): AskedPeriod | undefined {
  const lengthOf = ({ from, to }: AskedPeriod) => daysBetween(from, to);
  const isLike = before && before.from !== other.from && Math.abs(lengthOf(before) - lengthOf(other)) < 4;
  return isLike ? before : undefined;
}

/** "Meglio di ottobre?" is asked of what was spoken of, or of the month that runs, "meglio di luglio 2025?" of this July. */
function like(other: AskedPeriod, moment: Moment): AskedPeriod {
  const { today } = moment;
  // After yesterday "meglio dell'anno scorso?" is asked of this year.
  const before = moment.before && moment.before.from < moment.before.to ? moment.before : undefined;
  // After April of last year "rispetto al 2025" holds this one against it.
  if (before && (isYear(other) || spokenLike(other, moment)))
    return before.from >= other.from && before.to <= other.to ? moved(before, 12) : before;
  const latest = latestYear(today);
  if (isYear(other)) return other.from < latest.from ? latest : around(today, "anno");
  const years = Math.floor(monthsApart(other.from, today) / 12);
  return years > 0 ? moved(other, 12 * years) : around(today, "mese");
}

/** "Sto crescendo?" is asked of the year: some bills come every two months, and summers aren't winters. */
function recently(text: string, { before, today }: Moment): Held {
  const { earlier, ...recent } = before ?? latestYear(today);
  // "Quanto ho fatturato?" - "e l'anno scorso?" - "quanto in piu?" What was asked without a time is this year.
  const year = latestYear(today);
  if (!earlier && isYear(recent) && recent.to < year.from && ofTwo.test(text)) return held(year, recent);
  // "E l'anno scorso?" - "quindi sto andando meglio?" is asked of the later time, "era andata meglio?" of the last one.
  if (earlier && earlier.from > recent.from && !/\bera\b/.test(text)) return held(earlier, recent);
  return { ...held(recent, earlier ?? shifted(recent, -1)), isGuess: !earlier };
}
