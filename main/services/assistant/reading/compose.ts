import { daysBetween, todayUtc } from "../../../../shared/dates";
import { ascending } from "../../../../shared/lists";
import { spokenNumber } from "../claims";
import {
  ever,
  type Kind,
  type Period,
  type Query,
  type QueryFilter,
  type RowField,
  type RowKind,
  toBeSolved,
} from "../query";
import { means } from "./dealing";
import type { Lexicon, Said } from "./lexicon";
import { isMark } from "./names";
import { isOfMonths, isYear, moved, shifted } from "./periods";
import { type Choice, chooseRows, type Signs } from "./rows";
import { type Known, ofPayer, type Sentence, unknownWords } from "./sentence";
import { isFirm, signsOf } from "./signs";
import { around, latestYear } from "./time-forms";
import type { AskedTime } from "./times";

// The query that a sentence asks for.

export interface Composed {
  query: Query;
  /** Whether its rows tell what one may do: "posso chiudere luglio?" */
  isOfWay: boolean;
  /** Words that mean something, and went into nothing. */
  left: string[];
}

function valuesOf<Value extends string>({ phrases }: Sentence, part: string): Value[] {
  const found = phrases.flatMap(({ meanings }) => meanings.filter((one) => one.startsWith(`${part}=`)));
  return [...new Set(found.map((one) => one.slice(part.length + 1) as Value))];
}

function textsOf({ words }: Sentence, phrases: readonly Said[]): string[] {
  return phrases.map(({ from, to }) => words.slice(from, to).join(" "));
}

export function composed(sentence: Sentence, known: Known, { things }: Lexicon): Composed | undefined {
  const signs = signsOf(sentence, known);
  const chosen = chooseRows(signs);
  if (!chosen) return undefined;
  const { choice, used } = chosen;
  const query = partsOf(choice, sentence, signs, known, things);
  return {
    query,
    isOfWay: used.includes("way") && !signs.has("how"),
    left: leftOver(sentence, query, used),
  };
}

/** What changes the question: it isn't read as long as no rows are chosen by it. */
const binding = new Set(
  "asset balanced bank draft enough fine how if in-part journal late-cost law order paper refused remedy reminder share tax todo untold way".split(
    " ",
  ),
);

/** What a question that goes on says, and isn't understood. */
export function unreadIn(sentence: Sentence, query: Query): string[] {
  return leftOver(sentence, query, ["draft", "refused", "in-part"]);
}

/** Signs that are understood only where the query has their part: no rows know who has grown most. */
const onlyWith: Record<string, (query: Query, sentence: Sentence) => boolean> = {
  compare: ({ against }, { parties, companies }) => against !== undefined || parties.length + companies.length > 1,
  // "Chi non compra più?"
  not: ({ state, ask, atLeast, per, first }) =>
    state !== undefined ||
    ask === "why" ||
    ask === "when" ||
    per === "month" ||
    atLeast !== undefined ||
    first?.of === "date",
  // "In percentuale di quanto è cresciuto?"
  weight: ({ against, value }) => against !== undefined || value === "share",
  "less-withheld": ({ state }) => state === "open" || state === "late",
  except: ({ only, first }) => (only?.without ?? first?.after) !== undefined,
};

function leftOver(sentence: Sentence, query: Query, used: readonly string[]): string[] {
  const { only } = query;
  const isRead = (meaning: string) =>
    onlyWith[meaning]?.(query, sentence) ?? (!binding.has(meaning) || used.includes(meaning));
  const knowsThings = isOfThings(query);
  // "Il geometra ha pagato?" Nobody who is known has that trade.
  const isNobody = ({ meanings, to }: Said) =>
    meanings[0] === "trade" &&
    sentence.parties.length + sentence.companies.length === 0 &&
    ofPayer.test(sentence.words.slice(to).join(" "));
  const said = sentence.phrases.filter(
    (one) => !one.meanings.some(isRead) || (isOfThing(one) && !knowsThings) || isNobody(one),
  );
  const unknown = unknownWords(sentence).map(({ word }) => word);
  const matter = only?.matter?.join(" ").split(" ") ?? [];
  return [...textsOf(sentence, said), ...unknown.filter((word) => !matter.includes(word))];
}

function isOfThing({ meanings }: Said): boolean {
  return meanings[0] === "matter" || meanings[0] === "trade";
}

/** Of what a thing can be asked for: "quanto ho speso di farina", but not "quanto ho in banca di farina". */
const withoutThings = new Set<RowKind>(["taxes", "money", "result", "parties", "companies", "reminders"]);

/** "La ritenuta dell'avvocato", "l'F24 dei dipendenti": it is known from whom it was withheld. */
function isOfThings({ rows, only }: Pick<Query, "rows" | "only">): boolean {
  return rows.some((one) => !withoutThings.has(one)) || /^(?:f24|ritenute|inps)\b/.test(only?.kind?.join() ?? "");
}

function partsOf(
  { ask, ...choice }: Choice,
  sentence: Sentence,
  signs: Signs,
  known: Known,
  things: readonly string[][],
): Query {
  const isWhether = signs.has("whether") && !signs.has("compared");
  const query: Query = { ...choice, ask: ask ?? askSaid(sentence) ?? (isWhether ? "whether" : "amount") };
  // "Che IBAN abbiamo?"
  const isOfPeople = ["party", "suppliers", "clients"].some((one) => signs.has(one)) && !signs.has("firm-clients");
  if (query.rows[0] === "parties" && !isOfPeople) query.rows = ["companies"];
  // "Quanti clienti ho avuto nel 2026?" Registers know no times.
  if (query.rows[0] === "parties" && sentence.past && !signs.has("new")) {
    query.per = "party";
    query.rows = [signs.has("suppliers") ? "purchases" : "sales"];
  }
  const only = filterOf(sentence, query, known, things);
  if (Object.keys(only).length > 0) query.only = only;
  if (signs.has("limit") && query.rows[0] === "collections") {
    query.against = { limit: /\b100(?:[. ]?000| ?mila)\b/.test(sentence.plain) ? 100000 : 85000 };
  } else if (!query.rows.includes("money")) {
    // "Da 500 euro" is just that much.
    const { atLeast, atMost, amount } = sentence;
    Object.assign(query, amount === undefined ? { atLeast, atMost } : { atLeast: { amount }, atMost: { amount } });
  }
  Object.assign(query, orderOf(query, sentence, signs, known));
  // "Per cosa sono i 300 euro di ritenute?" Taxes stand on no account.
  if (query.rows[0] === "taxes" && query.per === "account") Object.assign(query, { per: undefined, ask: "why" });
  // "Ho speso di più in legno o in affitto?" Each stands on an account of its own.
  const areSeveral = thingsIn(sentence, things).length > 1;
  if (areSeveral && (signs.has("worker") || (!query.per && !query.state))) query.per = "account";
  if (query.per && (query.ask === "whether" || (query.ask === "when" && query.first))) query.ask = "amount";
  // "Da quanto non compra?" is asked of the last time.
  const isOfLast = /\bda (?:quant|quando)\w* .*\bnon\b/.test(sentence.plain) && !owed.has(query.state);
  if (isOfLast) Object.assign(query, { ask: "when", first: { which: "last", of: "date" } });
  if (query.value === "days" && !query.per) query.ask = "average";
  query.time = timeOf(query, sentence, signs);
  // "Quanto ho speso di luce in tutto?" Luce e gas in tutto are added up.
  const isOfAll =
    /\b(?:in (?:tutto|totale)|da sempre)\b/.test(sentence.plain) && query.only?.matter && !query.only.things;
  if (isOfAll && !query.state && !query.per) query.time ??= ever;
  // "Lo stipendio di ottobre di Mario" may be paid in November.
  if (signs.has("worker") && query.time && /^(?:di|d|del|dell|dello)$/.test(sentence.past?.preposition ?? ""))
    query.time.by = "taxPeriod";
  // "Che stipendio prende Mario?"
  if (signs.has("worker") && query.ask === "amount" && !query.per && !query.time && !signs.has("moved"))
    Object.assign(query, { ask: "average", per: "month" });
  if (signs.has("new") && query.rows[0] === "parties") query.time ??= { periods: [latestYear(todayUtc())], by: "own" };
  // "Ottobre è stato il mese migliore?" is asked of all of them.
  const [month, ...others] = query.time?.periods ?? [];
  const isOfOneMonth = month !== undefined && others.length === 0 && month.from.slice(0, 7) === month.to.slice(0, 7);
  if (query.per === "month" && query.first && isOfOneMonth && !signs.has("compared")) query.time = undefined;
  // "Chi ho perso nel 2026?" was last seen before.
  if (query.per === "party" && query.first?.of === "date" && signs.has("not") && !query.state) query.time = undefined;
  // It is written for the year before.
  if (signs.has("kind=cu") && query.value === "withheld")
    query.time ??= { periods: [shifted(around(todayUtc(), "anno"), -1)], by: "own" };
  if (query.value === "lateCost") Object.assign(query, { ask: "amount" }, latePayment(sentence));
  // "Chi non ha pagato l'IVA?" What isn't due yet nobody has.
  const isOfDebtors = query.per === "company" && query.rows.join() === "taxes" && signs.has("not");
  if (isOfDebtors && query.state === "open" && !query.time) query.state = "late";
  // "Chi è in regola con l'IVA?"
  const areInOrder =
    /\bchi e in (?:regola|pari)\b|\b(?:chi e|sono) a posto\b/.test(sentence.plain) && !signs.has("not");
  if (query.per && areInOrder && query.state === "late") query.state = "inTime";
  // "La fattura per il corso è pagata?" Who has bought none has sold it.
  const isOfThing = signs.has("invoice") && !signs.has("me") && query.only?.matter && !query.only.party;
  const sold: Query = { ...query, rows: ["sales"] };
  if (isOfThing && query.rows.join() === "purchases" && known.hasNothing?.(query) && !known.hasNothing(sold))
    query.rows = sold.rows;
  compare(query, sentence);
  return Object.fromEntries(Object.entries(query).filter(([, value]) => value !== undefined)) as unknown as Query;
}

/** "L'IVA di aprile, se pago il 10": the day is no period of a tax, and what is late is one that is over. */
export function latePayment({ past, due, plain }: Sentence): Pick<Query, "paidOn" | "time"> {
  // "A fine mese" is its last day.
  const isEnd = /\ba fine\b/.test(plain);
  const isDay = ({ from, to }: Period) => from === to || (isEnd && to > todayUtc());
  const periods = past ? periodsOf(past).filter((one) => !isDay(one)) : [];
  return {
    paidOn: due && periodsOf(due).find(isDay)?.to,
    time: periods.length > 0 ? { periods, by: "taxPeriod" } : undefined,
  };
}

// What is asked

const ofTotal = /\b(?:in (?:totale|tutto)(?: (?:l|nel) .*)?|all anno|in un anno)$/;
const asks = ["why", "when", "average", "number", "amount"] as const;

export function askSaid(sentence: Sentence): Query["ask"] | undefined {
  const fields = valuesOf<RowField>(sentence, "field");
  if (fields.length > 0) return fields;
  const said = asks.find((ask) => sentence.phrases.some(means(`ask=${ask}`)));
  return said ?? (ofTotal.test(sentence.plain) ? "amount" : undefined);
}

// Of whom and what

interface Thing {
  from: number;
  to: number;
  /** What was said, then what else it is called. */
  names: string[];
}

/** "Luce e gas", "in legno o in affitto" */
const coordinated = /(?:^|\s)(?:e|ed|o|oppure|contro|meno|piu)(?: \w{1,4})?$/;

/** What it is about, thing by thing: "luce e gas" are two, "il noleggio della macchina" and "i camion in leasing" are one. */
function thingsIn(sentence: Sentence, things: readonly string[][]): string[][] {
  const { words, phrases } = sentence;
  // "Il tecnico del frigo" is whoever is named.
  const isCalled = ({ meanings, to }: Said) =>
    meanings[0] === "trade" && /^d\w{0,4}$/.test(words[to] ?? "") && isMark(words[to + 1]);
  const listed = phrases
    .filter((one) => isOfThing(one) && !isCalled(one))
    .map(({ from, to }): Thing => {
      const said = words.slice(from, to).join(" ");
      const others = things.find((names) => names.includes(said)) ?? [];
      return { from, to, names: [said, ...others.filter((name) => name !== said)] };
    });
  const unknown = unknownWords(sentence)
    .filter(({ isThing }) => isThing)
    .map(({ word, place }): Thing => ({ from: place, to: place + 1, names: [word] }));
  const found: Thing[] = [];
  for (const thing of [...listed, ...unknown].toSorted(ascending(({ from }) => from))) {
    const last = found.at(-1);
    const between = words.slice(last?.to, thing.from).join(" ");
    // "Affitto luce e gas"
    const isOneOfMany =
      between === "" && words[thing.to] === "e" && (last?.names.length ?? 0) > 1 && thing.names.length > 1;
    if (!last || isOneOfMany || coordinated.test(between)) found.push(thing);
    else {
      // "Il padrone del locale per l'affitto"
      const isSorted = /^(?:in|a)$/.test(between) || (last.names.length === 1 && thing.names.length > 1);
      const [one, other] = isSorted ? [thing, last] : [last, thing];
      found.splice(-1, 1, { ...thing, names: [`${one.names[0]} ${other.names[0]}`, ...one.names] });
    }
  }
  return found.map(({ names }) => names);
}

const paidByForm = new Set<Kind>(["iva", "ritenute", "inps", "inail", "irpef", "ires", "irap", "tributi_locali"]);

export function filterOf(
  sentence: Sentence,
  { rows, state }: Pick<Query, "rows" | "state">,
  known: Known,
  things: readonly string[][],
): QueryFilter {
  const { parties, companies, documents, phrases, workers } = sentence;
  // "Iris è forfettaria?" Of one who is named it is told what he is.
  const isOfOne = rows[0] === "companies" && (companies.length > 0 || !isFirm(known));
  const paper = rows[0] === "requests" ? sentence.paper : undefined;
  const kinds = isOfOne || paper ? [] : valuesOf<Kind>(sentence, "kind");
  const said = kinds.filter((one) => one !== "closure" || rows[0] === "work");
  // "L'F24 dell'IVA di luglio" is that tax: the form only pays it.
  const kind = said.some((one) => paidByForm.has(one)) ? said.filter((one) => one !== "f24") : said;
  // "Lo stipendio di Mario" is no one else's.
  const named = thingsIn(sentence, things);
  const ofWhat = workers.length > 0 ? [...workers] : named.flat();
  const matter = paper ? [paper] : isOfThings({ rows, only: { kind } }) ? ofWhat : [];
  if (rows.includes("taxes")) matter.push(...valuesOf(sentence, "tax-part"));
  // "Chi deve ancora mandare i corrispettivi?"
  if (rows[0] === "requests" && !paper) matter.push(...textsOf(sentence, phrases.filter(means("called"))));
  const isOf = (...own: RowKind[]) => rows.every((one) => own.includes(one));
  if (isOf("sales", "collections") && phrases.some(means("till"))) kind.push("receipt");
  // Whoever keeps the books is called by what he does.
  const isOfPaid = isOf("purchases", "payments") || kind.includes("ritenute");
  if (isOfPaid && parties.length === 0 && phrases.some(means("adviser"))) matter.push("contabilita", "commercialista");
  // "Le fatture di marzo", "la spesa per i fornitori": neither till receipts nor wages nor taxes.
  const isOfSuppliers = isOf("purchases", "payments") && phrases.some(means("suppliers"));
  // "Chi fattura di più?" is asked of all that was sold.
  const areInvoices = /\bfatture\b|\b(?:la|ultima|quale|con) fattura\b/.test(sentence.plain);
  const isOfInvoices =
    areInvoices && phrases.some(means("invoice", "bills", "sales")) && isOf("sales", "purchases", "collections");
  const isOfAll = parties.length + documents.length === 0 && (!state || askSaid(sentence) === "number");
  if ((isOfSuppliers || isOfInvoices) && isOfAll && kind.length === 0) kind.push("invoice");
  if (rows[0] === "parties" && parties.length === 0) {
    if (phrases.some(means("suppliers"))) kind.push("supplier");
    else if (phrases.some(means("clients"))) kind.push("customer");
  }
  // "Quanto ho fatturato senza il comune?" Of two who are named nobody knows which is meant.
  const isExcept = parties.length === 1 && phrases.some(means("except"));
  return {
    ...(parties.length > 0 && { [isExcept ? "without" : "party"]: parties.flat().map(({ id }) => id) }),
    ...(companies.length > 0 && { company: companies.map(({ id }) => id) }),
    ...(documents.length > 0 && {
      document: documents.map((number) => known.documentsCalled(number, sentence)[0] ?? number),
    }),
    ...(matter.length > 0 && { matter }),
    ...(matter === ofWhat && named.length > 1 && { things: named.map(([said]) => said!) }),
    ...(kind.length > 0 && { kind }),
  };
}

// When

export const owed = new Set<Query["state"]>(["open", "late"]);

/** What has happened is told by its own day, what is owed by the day on which it falls due, a tax by the time that it is for. */
export function timeOf(query: Query, sentence: Sentence, signs: Signs): Query["time"] {
  const { past, due } = sentence;
  if (!past || !due) return undefined;
  const { rows, state, ask } = query;
  // "A chi mando un sollecito oggi?", "devo mandare fatture oggi?" It is to be done, whenever it was made or falls due.
  const isOfDeed =
    toBeSolved.has(state) ||
    signs.has("paying") ||
    (state === "open" && signs.has("party") && !signs.has("falls") && !due.isUntil);
  if (isOfDeed && due.period.from === todayUtc()) return undefined;
  const dated = rows.filter((one) => one !== "money");
  const isOfTaxes = dated.length > 0 && dated.every((one) => one === "taxes" || one === "requests" || one === "work");
  const period = isOfTaxes ? taxPeriodOf(query, sentence, signs) : undefined;
  if (period) return { periods: periodsOf({ ...past, period }), by: "taxPeriod" };
  const isMoved = rows.includes("collections") || rows.includes("payments");
  // "Bastano per i fornitori di luglio?" is asked of what is due by then.
  const isOfMoney = owed.has(state) && rows.includes("money");
  const isOfDay = isOfTaxes || isOfMoney || signs.has("all") || signs.has("instalment") || signs.has("deadline");
  // "Di aprile", "fatture aprile", "fatte ad aprile": ancora aperte
  const ofIssue =
    /\b(?:d|d[ei]\w*|su\w*|fattur[ae]|(?:fatt|emess|ricevut|inviat|mandat)[aei] (?:ad?|in|nel))(?: il| l| la| gli| i| le)? xtempo\b/;
  const isOf = !due.isUntil && ofIssue.test(sentence.words.join(" "));
  const isForPast = past.preposition === "per" && past.period.to < todayUtc() && isOfMonths(past.period);
  const isOwn = !isOfDay && (isMoved || !owed.has(state) || (!isAhead(sentence) && (isOf || isForPast)));
  // "Ho pagato l'affitto di dicembre?" on the last of November is asked of the one to come.
  const next = moved(past.period, 12);
  const isOfNext = state === "paid" && ask === "whether" && next.from === shifted(around(todayUtc(), "mese"), 1).from;
  const time = isOwn ? (isOfNext ? { ...past, period: next } : past) : due;
  const isOfDocuments = rows.every((one) => one === "sales" || one === "purchases");
  if (!isOwn && state === "open" && isOfDocuments && !signs.has("falls") && wasStanding(sentence, time))
    return { periods: [upTo(time)], by: "standing" };
  return { periods: !isOwn && (time.isUntil || isOfMoney) ? [upTo(time)] : periodsOf(time), by: isOwn ? "own" : "due" };
}

/** In October "di novembre" is said of next month, not of a year ago. */
function isAhead({ past, due }: Pick<Sentence, "past" | "due">): boolean {
  const [today, next] = [todayUtc(), due!.period.from];
  return next > today && daysBetween(today, next) < 100 && next.slice(4) === past!.period.from.slice(4);
}

/**
 * A tax is paid after the time that it is for. "Di agosto", "per agosto", "agosto" are said of the tax, "ad agosto",
 * "questo mese", "l'anno scorso" of its payment, if that is asked for or still to come.
 */
function taxPeriodOf({ rows, state, only, ask }: Query, { past, due, plain }: Sentence, signs: Signs) {
  const { period, preposition } = past!;
  const today = todayUtc();
  const kind = only?.kind?.join();
  const isVat = kind === "iva";
  // "L'INPS di maggio" is what is paid then of the year's; so are "le tasse di giugno" and "le scadenze di giugno".
  const isOfAll = !isVat && (signs.has("deadline") || /\b(?:tasse|imposte) d/.test(plain));
  const isPart = signs.has("advance") || signs.has("instalment") || kind === "inps" || isOfAll;
  if (!(period.parts ?? [period]).some(isOfMonths) || due!.isUntil || (isPart && !isYear(period))) return undefined;

  // "Quanto pago di IVA a dicembre?" falls due then, "quando pago l'IVA di dicembre?" is asked of its own.
  const isComing = state !== "paid" && isAhead({ past, due });
  if (state !== "paid" && ask === "when" && /^di?$/.test(preposition)) return isComing ? due!.period : period;
  if (isComing) return undefined;
  const isOfPayment = !isVat || state === "paid" || (owed.has(state) && due!.period.to >= today);
  const isOfYear = isYear(period) && rows[0] === "taxes" && !/^(?:d\w*|su\w*|per)$/.test(preposition);
  if (isOfPayment && (isOfYear || /^(?:ad?|al|in|nell?|da\w*|questo)$/.test(preposition))) return undefined;
  // "L'IVA del mese" and its F24 are paid in it, "l'IVA del trimestre" is the last one that is over.
  const isRunning = period.from <= today && period.to >= today && !isYear(period);
  const isQuarter = daysBetween(period.from, period.to) > 85;
  const isToPay = isRunning && (kind === "f24" || (isVat && daysBetween(period.from, today) < (isQuarter ? 48 : 16)));
  const isOfLast = isToPay && !/\b(?:stim\w+|finora|(?:prim|second|terz|quart)o trimestre)\b/.test(plain);
  if (isOfLast && !isQuarter) return undefined;
  return isOfLast || (isRunning && state === "paid") ? shifted(period, -1) : period;
}

/** "Quanto ci dovevano al 31 dicembre?", "a fine anno?" What was still to be paid on a day that is past. */
function wasStanding({ plain }: Sentence, { period, preposition, isUntil }: AskedTime): boolean {
  // "Chi doveva pagare il 30 novembre?" is asked of what fell due then.
  const isDay = period.from === period.to && /^al?$/.test(preposition);
  return period.to < todayUtc() && !isUntil && (isDay || /\bfine\b/.test(plain));
}

function upTo({ period }: AskedTime): Period {
  return { from: "", to: period.to };
}

function periodsOf({ period }: AskedTime): Period[] {
  return (period.parts ?? [period]).map(({ from, to }) => ({ from, to }));
}

/** "Chi ha comprato meno dell'anno scorso?" holds everybody against himself; one month is never another. */
const comparable = new Set<Query["per"]>([undefined, "party", "company", "account"]);

export function compare(query: Query, sentence: Sentence): void {
  const { comparedWith, isGuess } = sentence.past ?? {};
  // "Quando ho fatturato di più, a gennaio o a febbraio?"
  if (comparedWith && query.first && query.time && !comparable.has(query.per)) query.time.periods.push(comparedWith);
  if (comparedWith && !query.against && comparable.has(query.per) && !owed.has(query.state)) {
    query.against = { time: { from: comparedWith.from, to: comparedWith.to }, ...(isGuess && { isGuess }) };
    const which = /\b(?:cal|diminu|sces|scend|pers|perd)\w+/.test(sentence.plain) ? "least" : "most";
    query.first = query.per && (query.first ?? { which, of: "amount" });
  }
}

// In which order

type Rank = "most" | "least" | "worst" | "next" | "last" | "earliest";
type Per = NonNullable<Query["per"]>;

const withoutParties = new Set<RowKind>(["taxes", "work", "requests", "result"]);

/** "Di quanto è in ritardo?", "da quanti giorni?", but not "da quanti clienti?" */
const ofDelay =
  /\bda quant[oi]\b(?! (?:client|fornitor|person|aziend|ditt))|\bquant[oi] (?:giorni (?:di )?)?ritardo\b|\bquant[oi] (?:giorni )?(?:e|sono|siamo) (?:\w+ )?in ritardo\b|\bin ritardo di quant[oi]\b|^(?:e )?(?:di quant[oi](?: giorni)?|quanti giorni(?: dopo)?)$/;

export function orderOf(
  { rows, state, value }: Query,
  sentence: Sentence,
  signs: Signs,
  known: Known,
): Pick<Query, "per" | "first"> {
  // "Le spese di giugno sono più alte di maggio?" ranks nothing.
  const isOfWhole = signs.has("compared") && signs.has("whether") && !signs.has("per");
  if (isOfWhole || rows.some((one) => one === "companies" || one === "parties")) return {};
  const { companies, parties, plain } = sentence;
  const has = (...names: string[]) => names.some((one) => signs.has(one));
  const per = valuesOf<Per>(sentence, "per");
  // "Chi ha più crediti?", "chi è in perdita?"
  const isOfOne =
    per.length > 0 || /\b(?:chi|cui|qual[ei]?)\b|^(?:i )?(?:client|fornitor|aziend|ditt)\w+ c(?:on|he)\b/.test(plain);
  const ofNoun = has("more") ? "most" : has("fewer") ? "least" : undefined;
  // "C'è un mese che non ho fatturato niente?", "chi non compra più?"
  const isOfNone = has("not") && !state;
  const isOfLost = isOfNone && has("buy", "sell") && (per.includes("party") || has("clients"));
  const ofNone = isOfLost ? "earliest" : isOfNone && per.includes("month") ? "least" : undefined;
  // "Chi è il secondo cliente per fatturato?"
  const [, place] = /\b(second|terz|quart|quint)[oa] (?:miglior |maggior )?(?:client|fornitor)/.exec(plain) ?? [];
  const after = place && ["second", "terz", "quart", "quint"].indexOf(place) + 1;
  const ofRest = ofNone ?? (after ? "most" : isOfOne ? ofNoun : undefined);
  const [said = ofRest] = valuesOf<Rank>(sentence, "first");
  const isRanked = said === "most" || said === "least" || said === "worst";
  // "Il più grosso per fatturato?" A firm ranks its clients.
  const isOfFirm = isFirm(known) && has("sell", "sales", "result") && !has("invoice", "document", "ask=when");
  // "Ho clienti che mi devono più di 5000 euro?" is asked of all that somebody owes.
  const isBound = (sentence.atLeast?.amount ?? sentence.atMost?.amount) !== undefined;
  const isOfThem =
    per.some((one) => one === "party" || one === "company") ||
    parties.length > 1 ||
    companies.length > 1 ||
    isOfLost ||
    (per.length === 0 && (isRanked || isBound) && has("clients", "suppliers")) ||
    (per.length === 0 && isRanked && (isOfFirm || (has("habit") && !has("party"))));
  const isOfDelay = !said && !isOfOne && (owed.has(state) || state === "delayed") && ofDelay.test(plain);
  const first = isOfDelay
    ? ({ which: "most", of: "days" } as const)
    : said && {
        // The worst month has cost most, or sold least.
        ...firstBy(
          said,
          owed.has(state) || value === "days" || rows.every((one) => one === "purchases"),
          value === "days" || has("of=days"),
        ),
        count: countSaid(sentence),
        ...(after && { after }),
      };
  if (isOfThem) {
    if (isFirm(known) && companies.length !== 1) return { per: "company", first };
    return { per: rows.some((one) => withoutParties.has(one)) ? undefined : "party", first };
  }
  // "Quando ho incassato di più?", "in media quanto guadagno?", "di solito quanto spendo?"
  const isMean =
    askSaid(sentence) === "average" &&
    !has("thing", "party", "invoice", "bills", "kind", "of=days", "clients", "suppliers");
  const isOfMonths = !sentence.past?.comparedWith && (isMean || (rows[0] === "result" && isRanked));
  const isOfTime = isOfMonths || (isRanked && askSaid(sentence) === "when");
  // "Cosa mi costa di più?" No single invoice, but what it is for.
  const isOfCosts = isRanked && has("costs", "buy") && !has("invoice", "bills", "thing", "party", "open");
  return {
    per: per[0] ?? (isOfTime ? (/\bgiorn/.test(plain) ? "day" : "month") : isOfCosts ? "account" : undefined),
    first,
  };
}

/** "Gli ultimi cinque incassi". */
function countSaid({ plain }: Sentence): number | undefined {
  const [, said] = /\bultim[ie] (\w+) (?!mes|giorn|settiman|ann|trimestr|volt)/.exec(plain) ?? [];
  const count = said ? (spokenNumber(said) ?? Number(said)) : 0;
  return count > 1 ? count : undefined;
}

/** The worst debtor owes most, the worst month has sold least. */
function firstBy(said: Rank, isOwed: boolean, isOfDays: boolean): NonNullable<Query["first"]> {
  if (said === "next" || said === "last") return { which: said, of: "date" };
  if (said === "earliest") return { which: "least", of: "date" };
  const which = said !== "worst" ? said : isOwed ? "most" : "least";
  return { which, of: isOfDays ? "days" : "amount" };
}
