import { flatRateLimit } from "../../../../shared/companies";
import { todayUtc } from "../../../../shared/dates";
import { ever, type Period, type Query, type RowKind } from "../query";
import type { Lexicon } from "./lexicon";
import type { Part } from "./net";
import { moved, shifted } from "./periods";
import { isFirm, type Known, type Sentence, unknownWords } from "./sentence";
import type { Spoken } from "./spoken";
import { thingsIn } from "./things";
import { around } from "./time-forms";
import type { AskedTime } from "./times";

// What the parts of a query may be after a question: what it says, or what was spoken of.

/** Whose rows tell what they are for. */
export const traded: ReadonlySet<RowKind> = new Set(["sales", "purchases", "collections", "payments"] as const);

/** What is sold, bought and earned. */
export const ofTrade: ReadonlySet<RowKind> = new Set([...traded, "result"]);

/** By the name of each: what isn't there can't be meant. */
export type Values<Value> = Record<string, Value | undefined>;

export const some = <Item>(items: readonly Item[] | undefined): Item[] | undefined =>
  items?.length ? [...items] : undefined;

function whomIn(key: "party" | "company", said: readonly string[], spoken: Spoken): Values<string[]> {
  const listed = spoken.listed[key] ?? [];
  const { per, first } = spoken.query ?? {};
  // Of a list all are spoken of, of a ranking the first.
  const told = per === key && !first ? spoken.named[key] : spoken.named[key]?.slice(0, 1);
  return {
    said: some(said),
    spoken: some(spoken.query?.only?.[key] ?? told) ?? some(spoken[key]),
    second: some(listed.slice(1, 2)),
    last: some(listed.slice(1).slice(-1)),
    all: some(listed),
  };
}

/** "I clienti di Rossi hanno pagato?" - "e di quest'anno chi manca?" is asked of them. */
const ofHisCustomers = /\bclienti d\w+ (?:\w+ )?xazienda\b/;

/** "Ha clienti in ritardo?" A verb without a subject goes on from the client of the firm that was spoken of. */
function isOfSpoken({ plain, parties, companies }: Sentence, { company, text }: Spoken, known: Known): boolean {
  const isNamed = parties.length + companies.length > 0;
  const hasNoSubject =
    /(?:^(?:(?:e|quindi|allora) )?(?:di \w+ )?(?:non )?|\b(?:a chi|cosa|quant\w) )(?:ha|dev(?:e|ono)) /.test(plain);
  const isOfHis = ofHisCustomers.test(text) && /\bchi\b/.test(plain);
  return isFirm(known) && !isNamed && company?.length === 1 && (hasNoSubject || isOfHis);
}

export function periodsOf({ period }: AskedTime): Period[] {
  return (period.parts ?? [period]).map(({ from, to }) => ({ from, to }));
}

/** "Cosa scade da qui a fine mese?" What fell due before isn't among it, but "entro fine mese" it is still to be paid. */
const fromNow = /\bd[ai] (?:qu[ia]|oggi|adesso|ora) (?:ad?|al|all|alla|fino)\b/;

/** "Entro il 20", "a fine mese", "per venerdì": without such a word it is only what falls due in that time. */
const untilThen = /\b(?:entro|fino|prima|fine|meta|qu[ia]|per|al|scadut\w)\b/;

function timesIn({ past, due, plain }: Sentence, { query, named }: Spoken): Values<Query["time"]> {
  const kept = query?.time?.by === "billed" ? { ...query.time, by: "own" as const } : query?.time;
  const [month] = named.month ?? [];
  const spoken: Values<Query["time"]> = {
    kept,
    keptOwn: kept && { ...kept, by: "own" },
    month: month ? { periods: [around(`${month}-01`, "mese")], by: "own" } : undefined,
    ever,
    // "Non ancora scaduto", "a scadere"
    ahead: { periods: [{ from: todayUtc(), to: "" }], by: "due" },
  };
  if (!past || !due) return spoken;
  // "E il mese prima?" after the VAT of October is that of September, whenever it was paid.
  const isBeforeTold = named.period !== undefined && /\b(?:prima|precedente)\b/.test(plain);
  const from = fromNow.test(plain) ? todayUtc() : "";
  return {
    ...spoken,
    own: { periods: periodsOf(past), by: "own" },
    due: { periods: periodsOf(due), by: "due" },
    untilDue: { periods: untilThen.test(plain) ? [{ from, to: due.period.to }] : periodsOf(due), by: "due" },
    tax: { periods: periodsOf(past), by: "taxPeriod" },
    taxBefore: isBeforeTold ? undefined : { periods: [shifted(past.period, -1)], by: "taxPeriod" },
    standing: { periods: [{ from: "", to: past.period.to }], by: "standing" },
    duePast: { periods: periodsOf(past), by: "due" },
    ownNext: { periods: [moved(past.period, 12)], by: "own" },
    both: past.comparedWith && {
      periods: [...periodsOf(past), { from: past.comparedWith.from, to: past.comparedWith.to }],
      by: "own",
    },
  };
}

/** What a time is held against; without one it is this year. */
export function othersOf({ past }: Sentence, time: Query["time"], { query }: Spoken): Values<Query["against"]> {
  const { comparedWith, isGuess } = past ?? {};
  const [first = around(todayUtc(), "anno"), ...others] = time?.periods ?? [];
  const period = { from: first.from, to: others.at(-1)?.to ?? first.to };
  const at = ({ from, to }: Period): Query["against"] => ({ time: { from, to } });
  const isWhole = period.from !== "" && period.to !== "";
  return {
    said: comparedWith && { ...at(comparedWith)!, ...(isGuess && { isGuess }) },
    year: comparedWith ? at(comparedWith) : isWhole ? at(moved(period, -12)) : undefined,
    before: comparedWith ? at(comparedWith) : isWhole ? at(shifted(period, -1)) : undefined,
    kept: query?.against,
    limit: { limit: flatRateLimit },
  };
}

function boundsIn({ atLeast, atMost, amount }: Sentence): Values<Pick<Query, "atLeast" | "atMost">> {
  return {
    said: atLeast || atMost ? { atLeast, atMost } : undefined,
    exact: amount === undefined ? undefined : { atLeast: { amount }, atMost: { amount } },
  };
}

function mattersIn(sentence: Sentence, { query }: Spoken, things: readonly string[][]): Values<string[]> {
  const { workers, phrases, words, paper } = sentence;
  const textsOf = (meaning: string) =>
    phrases.filter((one) => one.meaning === meaning).map(({ from, to }) => words.slice(from, to).join(" "));
  const ofTax = phrases.filter(({ meaning }) => meaning.startsWith("tax-part="));
  const named = thingsIn(sentence, things).flat();
  // "Vernici, quanto ho speso?" A word that isn't usual may be a thing wherever it stands.
  const unusual = unknownWords(sentence).map(({ word }) => word);
  const before = query?.only?.matter;
  // "Quanto spendo di luce?" - "l'ultima bolletta è alta?" is one of those.
  const isOfSame = /^bollett[ae]$/.test(named[0] ?? "") && before?.some((name) => named.includes(name));
  return {
    said: some(workers.length > 0 ? workers : named.length > 0 ? named : unusual),
    paper: paper ? [paper] : undefined,
    called: some(textsOf("called")),
    part: some(ofTax.map(({ meaning }) => meaning.slice("tax-part=".length))),
    adviser: ["contabilita", "commercialista"],
    // "E le vernici?" takes the place of what was spoken of.
    kept: isOfSame ? before : (some(named) ?? before),
  };
}

/** "Senza Rossi", "a parte Rossi", "chi altro?", "se Rossi paga": without such a word nobody who is named is left out. */
const leftOut =
  /\b(?:senza|tranne|salvo|eccetto|meno|tolt\w|togl\w+|esclu\w+|parte|oltre|fuori|non|altr\w|se|mettiamo)\b/;

/** The values that the parts of a query may have after a question. */
export function valuesIn(sentence: Sentence, spoken: Spoken, known: Known, { things }: Pick<Lexicon, "things">) {
  const { parties, companies, documents } = sentence;
  const party = parties.flat().map(({ id }) => id);
  const company = companies.map(({ id }) => id);
  const numbers = documents.map((number) => known.documentsCalled(number, sentence)[0] ?? number);
  const { query, named, listed } = spoken;
  const told = named.document ?? [];
  // "Rossi ha pagato?" - "di quanti giorni è in ritardo?" isn't asked of his last invoice.
  const isOfHim = query?.only?.party && query.state === "paid" && !query.first;
  // "Ho fatture doppie?" - "quale delle due è da pagare?"
  const ofCheck = spoken.asked?.is === "section" && spoken.asked.check ? some(told) : undefined;
  return {
    party: whomIn("party", party, spoken),
    company: whomIn("company", company, spoken),
    document: {
      said: some(numbers),
      spoken: ofCheck ?? some(query?.only?.document ?? (told.length === 1 || !isOfHim ? told.slice(0, 1) : undefined)),
      second: some(listed.document?.slice(1, 2)),
    },
    without: {
      said: leftOut.test(sentence.plain) ? some(party) : undefined,
      party: some(spoken.told.party),
      company: some(spoken.told.company),
      documents: some(told),
    },
    matter: mattersIn(sentence, spoken, things),
    time: timesIn(sentence, spoken),
    bounds: boundsIn(sentence),
    isOfSpoken: isOfSpoken(sentence, spoken, known),
  } satisfies Partial<Record<Part, Values<unknown>>> & { isOfSpoken: boolean };
}

export type ValuesIn = ReturnType<typeof valuesIn>;

/** Amounts that are spoken of, without numbers of documents, days and years. */
export function amountsIn({ plain, documents }: Sentence): number[] {
  const whole = plain.replace(/\b(\d+) ?mila\b/g, "$1000");
  const said = whole.match(/(?<![\w/.,])\d[\d.]*(?:,\d{1,2})?(?![\w/])/g) ?? [];
  return said
    .filter((one) => !documents.includes(one) && !/^20[12]\d$/.test(one))
    .map((one) => Number(one.replace(/\.(?=\d{3})/g, "").replace(",", ".")))
    .filter((amount) => amount > 31);
}
