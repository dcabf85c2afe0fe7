import { flatRateLimit } from "../../../../shared/companies";
import { daysBetween, todayUtc } from "../../../../shared/dates";
import { descending } from "../../../../shared/lists";
import { spokenNumber } from "../claims";
import {
  ever,
  isEver,
  type Kind,
  type Period,
  type Query,
  type QueryFilter,
  type RowField,
  type RowKind,
  rowFields,
} from "../query";
import type { LatePayment } from "./asked";
import type { Lexicon } from "./lexicon";
import type { Guess, Guesses, Part } from "./net";
import { daysLateIn } from "./numbers";
import { moved, shifted } from "./periods";
import { type Known, type Sentence, unknownWords } from "./sentence";
import type { Spoken } from "./spoken";
import { except, thingsApart } from "./things";
import { around } from "./time-forms";
import type { AskedTime } from "./times";

// Each part of a query has a few values that it may take: what the question says, what was spoken of, or none. Which one is
// meant is chosen by what was learnt.

/** By the name of each: what isn't there can't be meant. */
type Values<Value> = Record<string, Value | undefined>;

const some = <Item>(items: readonly Item[] | undefined): Item[] | undefined => (items?.length ? [...items] : undefined);

function whomIn(key: "party" | "company", said: readonly string[], spoken: Spoken): Values<string[]> {
  const listed = spoken.listed[key] ?? [];
  return {
    said: some(said),
    spoken: some(spoken.query?.only?.[key] ?? spoken.named[key]?.slice(0, 1)) ?? some(spoken[key]),
    second: some(listed.slice(1, 2)),
    third: some(listed.slice(2, 3)),
    last: some(listed.slice(1).slice(-1)),
    all: some(listed),
  };
}

export function periodsOf({ period }: AskedTime): Period[] {
  return (period.parts ?? [period]).map(({ from, to }) => ({ from, to }));
}

function timesIn({ past, due, plain }: Sentence, { query, named }: Spoken): Values<Query["time"]> {
  const kept = query?.time;
  const [month] = named.month ?? [];
  const spoken: Values<Query["time"]> = {
    kept,
    keptOwn: kept && { ...kept, by: "own" },
    keptDue: kept && { ...kept, by: "due" },
    keptTax: kept && { ...kept, by: "taxPeriod" },
    month: month ? { periods: [around(`${month}-01`, "mese")], by: "own" } : undefined,
    ever,
    // "Non ancora scaduto", "a scadere"
    ahead: { periods: [{ from: todayUtc(), to: "" }], by: "due" },
  };
  if (!past || !due) return spoken;
  // "E il mese prima?" after the VAT of October is that of September, whenever it was paid.
  const isBeforeTold = named.period !== undefined && /\b(?:prima|precedente)\b/.test(plain);
  return {
    ...spoken,
    own: { periods: periodsOf(past), by: "own" },
    due: { periods: periodsOf(due), by: "due" },
    untilDue: { periods: [{ from: "", to: due.period.to }], by: "due" },
    tax: { periods: periodsOf(past), by: "taxPeriod" },
    taxBefore: isBeforeTold ? undefined : { periods: [shifted(past.period, -1)], by: "taxPeriod" },
    taxNext: { periods: periodsOf(due), by: "taxPeriod" },
    standing: { periods: [{ from: "", to: past.period.to }], by: "standing" },
    duePast: { periods: periodsOf(past), by: "due" },
    untilPast: { periods: [{ from: "", to: past.period.to }], by: "due" },
    ownNext: { periods: [moved(past.period, 12)], by: "own" },
    dueBack: { periods: [moved(due.period, -12)], by: "due" },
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
    limit100: { limit: 100_000 },
  };
}

function boundsIn({ atLeast, atMost, amount }: Sentence, { query }: Spoken): Values<Pick<Query, "atLeast" | "atMost">> {
  return {
    said: atLeast || atMost ? { atLeast, atMost } : undefined,
    exact: amount === undefined ? undefined : { atLeast: { amount }, atMost: { amount } },
    kept: query?.atLeast || query?.atMost ? { atLeast: query.atLeast, atMost: query.atMost } : undefined,
  };
}

function mattersIn(sentence: Sentence, { query }: Spoken, things: readonly string[][]): Values<string[]> {
  const { workers, phrases, words, paper } = sentence;
  const textsOf = (meaning: string) =>
    phrases.filter((one) => one.meaning === meaning).map(({ from, to }) => words.slice(from, to).join(" "));
  const ofTax = phrases.filter(({ meaning }) => meaning.startsWith("tax-part="));
  const named = thingsApart(sentence, things).asked.flat();
  // "Vernici, quanto ho speso?" A word that isn't usual may be a thing wherever it stands.
  const unusual = unknownWords(sentence).map(({ word }) => word);
  return {
    said: some(workers.length > 0 ? workers : named.length > 0 ? named : unusual),
    paper: paper ? [paper] : undefined,
    called: some(textsOf("called")),
    part: some(ofTax.map(({ meaning }) => meaning.slice("tax-part=".length))),
    adviser: ["contabilita", "commercialista"],
    // "E le vernici?" takes the place of what was spoken of.
    kept: some(named) ?? query?.only?.matter,
  };
}

/** "Senza Rossi", "a parte Rossi", "chi altro?", "se Rossi paga": without such a word nobody who is named is left out. */
const leftOut =
  /\b(?:senza|tranne|salvo|eccetto|meno|tolt\w|togl\w+|esclu\w+|parte|oltre|fuori|non|altr\w|se|mettiamo)\b/;

/** "Rossi non paga, chi altro mi deve soldi?", "senza contare Rossi", "escluso il comune" */
const ofOthers = new RegExp(`\\bchi altr[oi]\\b|${except}x(?:cliente|fornitore)\\b`);

/** "Quindi nessuno mi deve niente?" is asked of all, whoever was spoken of. */
const anybody = /\b(?:nessuno|qualcuno|qualcun altro|chiunque)\b/;

/** Whose these are is asked of the clients of a firm: they have no customers of their own. */
export const ofClients: ReadonlySet<RowKind> = new Set(["taxes", "requests", "work", "companies", "money"] as const);

/** The values that the parts of a query may have after a question. */
export function valuesIn(sentence: Sentence, spoken: Spoken, known: Known, { things }: Pick<Lexicon, "things">) {
  const { parties, companies, documents } = sentence;
  const party = parties.flat().map(({ id }) => id);
  const company = companies.map(({ id }) => id);
  const numbers = documents.map((number) => known.documentsCalled(number, sentence)[0] ?? number);
  const { query, named, listed } = spoken;
  const told = named.document ?? [];
  return {
    party: whomIn("party", party, spoken),
    company: whomIn("company", company, spoken),
    document: {
      said: some(numbers),
      spoken: some(query?.only?.document ?? told.slice(0, 1)),
      second: some(listed.document?.slice(1, 2)),
      third: some(listed.document?.slice(2, 3)),
      last: some(told.slice(1).slice(-1)),
      all: some(told),
    },
    without: {
      said: leftOut.test(sentence.plain) ? some(party) : undefined,
      kept: query?.only?.without,
      party: query?.only?.party ?? (named.party?.length === 1 ? named.party : undefined),
      company: query?.only?.company,
      clients: some(named.company),
      documents: some(told),
    },
    matter: mattersIn(sentence, spoken, things),
    time: timesIn(sentence, spoken),
    bounds: boundsIn(sentence, spoken),
  } satisfies Partial<Record<Part, Values<unknown>>>;
}

export type ValuesIn = ReturnType<typeof valuesIn>;

/** What may be meant by each part, the likeliest first. */
type Choices = Record<Exclude<Part, "text">, readonly Guess[]>;

const none = new Set(["none", "-"]);

/** Times that a question doesn't name itself. */
const notSaid = {
  kept: undefined,
  keptOwn: undefined,
  keptDue: undefined,
  keptTax: undefined,
  month: undefined,
  ever: undefined,
};

/** A firm calls those clients for whom it keeps the books. */
const groups: Record<string, readonly string[]> = {
  ...{ cliente: ["party", "company"], fornitore: ["party"], azienda: ["company"] },
  ...{ mese: ["month"], trimestre: ["quarter"], anno: ["year"], conto: ["account"], voce: ["account"] },
  categoria: ["account"],
};

/** "Spese per fornitore" says by what they are grouped, but "per cliente Rossi" doesn't. */
const byGroup = new RegExp(`\\bper (${Object.keys(groups).join("|")})\\b(?! (?:xcliente|xfornitore|xazienda|\\d))`);

function groupsIn({ words }: Sentence): readonly string[] | undefined {
  const [, name = ""] = byGroup.exec(words.join(" ")) ?? [];
  return groups[name];
}

/** "Chi (ne) ha", "chi fattura": of whom there is most or least. */
const whoHas = "^(?!.*\\bnon\\b).*\\bchi (?:ne )?(?:ha|hanno|fattura|guadagna|vende|incassa|spende) (?:di )?";

/** Who comes first is said by the words: what it can't be. */
const ways: [said: RegExp, not: RegExp][] = [
  // "Chi paga meglio?" is none who pays late, "chi paga peggio?" none who is punctual.
  [/^(?!.*\b(?:meno|peggio|non)\b).*\b(?:meglio|puntual\w+|in tempo)\b/, /^most-days/],
  [/^(?!.*\b(?:meno|meglio|non)\b).*\b(?:peggio|in ritardo|tardi)\b/, /^least-days/],
  [/\baspett\w+ (?:di )?meno\b/, /^most-days/],
  [/\bmeno (?:puntual|precis|affidabil)\w+/, /^least-days/],
  // "Dei quattro chi ha meno soldi in banca?", but neither "chi ha meno di 1.000 euro?" nor "chi non ha più pagato?"
  [new RegExp(`${whoHas}meno\\b(?! d)`), /^(?:-|most)/],
  [new RegExp(`${whoHas}piu\\b(?! d)`), /^(?:-|least)/],
  // "Chi va peggio quest'anno?" sells or earns least.
  [/\bchi\b.*\bv(?:a|anno) peggio\b/, /^most-amount/],
  // "Ti sbagli, Rossi mi doveva di più" ranks nobody.
  [/^(?!.*\b(?:chi|qual\w*|quell\w+)\b).*\b(?:mi|ci) d[eo]v\w+ di piu\b/, /^[^-]/],
];

/** "La differenza tra febbraio e marzo" is that between them. */
const between = /\bdifferenz\w+ (?:tra|fra)\b/;

/** What may be meant where these rows are: values that aren't there can't be. */
export function choicesFor(
  guesses: Guesses,
  what: Guess,
  values: ValuesIn,
  sentence: Sentence,
  spoken: Spoken,
): Choices {
  const among = (part: Part, own?: Values<unknown>) =>
    guesses.of(part, what.label).filter(({ label }) => none.has(label) || !own || own[label] !== undefined);
  const isOfOthers = values.without.said !== undefined && ofOthers.test(sentence.words.join(" "));
  const without = among("without", values.without).filter(({ label }) => !isOfOthers || label === "said");
  const isExcept = without[0]!.label === "said";
  const isOfAnybody = anybody.test(sentence.plain);
  // "C'è qualcuno indietro coi versamenti?" No customer of a client owes taxes: it is asked of all clients.
  const isOfClients = what.label
    .split("/")[0]!
    .split("+")
    .every((kind) => ofClients.has(kind as RowKind));
  /** Who is named is meant, and nobody who was spoken of before. */
  const named = (part: "party" | "company" | "document") => {
    const isOpen = isOfAnybody && (part === "party" || (part === "company" && isOfClients));
    const all = among(part, isOpen ? { said: values[part].said } : values[part]);
    if (!values[part].said) return all;
    return all.filter(({ label }) => label === (isExcept && part === "party" ? "none" : "said"));
  };
  // "Ha pagato l'acconto IVA?" Whoever says which part of a tax doesn't ask for all of it.
  const [kind] = guesses.of("kind", what.label);
  const isOfPart = values.matter.part && what.label.startsWith("taxes/") && kind?.label !== "ritenute";
  const per = groupsIn(sentence);
  const time = among("time", sentence.past ? { ...values.time, ...notSaid } : values.time);
  const others = othersOf(sentence, values.time[time[0]!.label as keyof typeof values.time], spoken);
  const against = among("against", others);
  const isBetween = others.said !== undefined && between.test(sentence.plain);
  const isOfOtherWay = (label: string) => ways.some(([said, not]) => not.test(label) && said.test(sentence.plain));
  return {
    what: [what],
    ask: among("ask"),
    per: per
      ? among("per")
          .flatMap(({ label }) => (per.includes(label) ? [{ label, sureness: 1 }] : []))
          .slice(0, 1)
      : among("per"),
    first: among("first").filter(({ label }) => !isOfOtherWay(label)),
    kind: among("kind"),
    party: named("party"),
    company: named("company"),
    document: named("document"),
    without,
    matter: isOfPart ? [{ label: "part", sureness: 1 }] : among("matter", values.matter),
    time,
    against: isBetween ? [{ label: "said", sureness: 1 }] : against,
    bounds: among("bounds", values.bounds),
  };
}

/** Whatever else may be meant, the likeliest first: each differs from the choices in one part. */
export function othersThan(choices: Choices, least: number): Choices[] {
  return Object.entries(choices)
    .flatMap(([part, [first, ...others]]) =>
      others.map((one) => ({ choices: { ...choices, [part]: [one] }, share: one.sureness / first!.sureness })),
    )
    .filter(({ share }) => share > least)
    .sort(descending(({ share }) => share))
    .map((one) => one.choices);
}

const fields = new Set<string>(rowFields);

/** "Number" is how many there are, "numberOf" the number of a document. */
function askOf(label: string): Query["ask"] {
  const all = label.split("+").map((one) => (one === "numberOf" ? "number" : one));
  return label !== "number" && all.every((one) => fields.has(one))
    ? (all as RowField[])
    : (label as Exclude<Query["ask"], RowField[]>);
}

const ofTaxes = /\b(?:tass|impost|iva|f24|contribut|ritenut|inps|inail|fisco|stato)\w*/;

/** The query that was chosen. */
export function queryOf(
  choices: Choices,
  values: ValuesIn,
  sentence: Sentence,
  spoken: Spoken,
  lexicon: Pick<Lexicon, "things">,
): Query {
  const labelOf = (part: keyof Choices) => {
    const { label } = choices[part][0]!;
    return none.has(label) ? undefined : label;
  };
  const chosen = <Value>(own: Values<Value>, part: keyof Choices): Value | undefined => own[labelOf(part) ?? ""];
  const [rows = "", state, value] = choices.what[0]!.label.split("/");
  const [order, after] = (labelOf("first") ?? "").split("+");
  const [which, of] = order!.split("-") as [NonNullable<Query["first"]>["which"], NonNullable<Query["first"]>["of"]];
  const per = labelOf("per") as Query["per"];
  const time = chosen(values.time, "time");
  const { asked, except: others } = thingsApart(sentence, lexicon.things);
  const said = sentence.workers.length > 0 ? sentence.workers : asked.map(([first]) => first!);
  const areSeveral = labelOf("matter") === "said" && said.length > 1;
  const only: QueryFilter = {
    party: chosen(values.party, "party"),
    company: chosen(values.company, "company"),
    document: chosen(values.document, "document"),
    without: chosen(values.without, "without"),
    matter: chosen(values.matter, "matter"),
    things: areSeveral ? [...said] : undefined,
    // "E senza luce?" after the costs without the rent
    except: some([...(others.length > 0 ? (spoken.query?.only?.except ?? []) : []), ...others]),
    kind: labelOf("kind")?.split("+") as Kind[] | undefined,
  };
  const isOfDay = choices.ask[0]!.label === "when";
  // "Quanto devo al notaio?" No tax is owed to him.
  const isOfThing = labelOf("matter") === "said" && !only.kind && !ofTaxes.test(sentence.plain);
  const query: Query = {
    rows: (isOfThing ? rows.replace("purchases+taxes", "purchases") : rows).split("+") as RowKind[],
    state: none.has(state!) ? undefined : (state as Query["state"]),
    value: none.has(value!) ? undefined : (value as Query["value"]),
    ask: askOf(choices.ask[0]!.label),
    only: Object.values(only).some((one) => one !== undefined) ? only : undefined,
    per,
    first: order
      ? {
          which,
          of,
          count: isOfDay ? undefined : countIn(sentence),
          after: afterIn(sentence, { which, of }, Number(after ?? 0), spoken),
        }
      : undefined,
    time,
    against: chosen(othersOf(sentence, time, spoken), "against"),
    ...chosen(values.bounds, "bounds"),
    // "In che mesi ero in perdita?"
    ...(rows === "result" && per && /\bin perdita\b/.test(sentence.plain) && { atMost: { amount: 0 } }),
  };
  query.time = settled(time, query, sentence);
  // A certificate is written for the year before.
  if (query.value === "withheld" && only.kind?.includes("cu"))
    query.time ??= { periods: [shifted(around(todayUtc(), "anno"), -1)], by: "own" };
  // What is late costs by the day on which it would be paid; the period of the tax may have been said before.
  if (query.value === "lateCost") {
    const late = latePayment(sentence);
    Object.assign(query, late, { time: late.time ?? (time === values.time.kept ? time : undefined) });
  }
  // Why a document's money isn't its total.
  const isOfMoney = query.rows.every((one) => one === "sales" || one === "purchases");
  const amounts = amountsIn(sentence);
  const isOfAmounts = amounts.length > 0 || !query.state;
  if (query.ask === "why" && isOfMoney && isOfAmounts && !query.per)
    Object.assign(query, { amounts, state: undefined });
  const meant = amongThings(ofItsDay(stillOwed(toCome(query, sentence), sentence), sentence), sentence, asked);
  return JSON.parse(JSON.stringify(meant)) as Query;
}

const trade = new Set<RowKind>(["sales", "purchases", "collections", "payments"]);

/** "Spendo più di luce o di internet?", "costa di più la luce o il corriere?" One may be called by who sells it. */
function amongThings(query: Query, { plain, words, parties }: Sentence, asked: readonly string[][]): Query {
  const [, which] = /\b(piu|meno)\b/.exec(plain) ?? [];
  const said = asked.map(([first]) => first!);
  const isEither = new RegExp(`\\bo (?:\\w{1,5} ){0,2}(?:xfornitore|xcliente|${said.join("|")})\\b`).test(
    words.join(" "),
  );
  const called = parties.map(([one]) => one!.denominazione);
  const things = [...said, ...called];
  if (!which || !isEither || said.length === 0 || things.length < 2 || !query.rows.every((one) => trade.has(one)))
    return query;
  return {
    ...query,
    only: { ...query.only, party: undefined, matter: [...asked.flat(), ...called], things },
    per: "account",
    first: { which: which === "piu" ? "most" : "least", of: "amount" },
    against: undefined,
  };
}

const hasToPay = /\b(?:dev(?:o|e|ono)|dobbiamo|dovr(?:o|ai?|emo|anno)|tocca)\b/;

/** "Quanto devono di IVA per il trimestre?" What is paid of it nobody owes any more. */
function stillOwed(query: Query, { plain }: Sentence): Query {
  const { rows, state, value, ask, first, against } = query;
  const isOfSum = rows.join() === "taxes" && (ask === "amount" || ask === "number") && !state && !value;
  return isOfSum && !first && !against && hasToPay.test(plain) ? { ...query, state: "open" } : query;
}

const wasPaidWhen =
  /^(?!.*\bnon\b).*\b(?:quando|quand e|che giorno|in che data)\b.*\b(?:ho|ha|abbiamo|hanno) (?:gia )?(?:pagat|versat|saldat)[oaie]\b/;

/** "Quand'è che abbiamo pagato l'IVA?" is asked of the day of the payment, "l'altra fattura quando scade?" of its last one. */
function ofItsDay(query: Query, { plain }: Sentence): Query {
  const { rows, ask, state } = query;
  const isOf = (...kinds: RowKind[]) => ask === "when" && rows.every((one) => kinds.includes(one));
  if (isOf("taxes", "purchases") && state !== "inPart" && wasPaidWhen.test(plain)) return { ...query, state: "paid" };
  const isOfDue = isOf("sales", "purchases") && !state && /\bscad(?:e|ono|ra|ranno)\b/.test(plain);
  return isOfDue ? { ...query, state: "open" } : query;
}

const wasMoved = /\b(?:pagat|versat|incassat|entrat|arrivat|ricevut|spes|uscit|res|dat|fatt)[oiae]\b/;
const will = "(?:h?e)?r(?:o|ai?|emo|anno)";
export const isMoving = new RegExp(
  `\\b(?:pag|vers|incass|entr|arriv|ricev|prend|d[eo]v|dobbiam|sald)(?:h?i|o|a|e|h?iamo|ono|ano|${will})?\\b|\\btocca\\b`,
);
const isPaying = new RegExp(`\\b(?:pag|vers|sald)(?:h?i|o|a|h?iamo|ano|${will})\\b`);

/** "Quanta IVA paga a marzo?", "incassi di marzo?" in February: that is what falls due then, and no March that is over. */
function toCome(query: Query, { past, due, plain }: Sentence): Query {
  const { rows, state, value, time, only } = query;
  const [kind, ...others] = rows;
  const isMoved = (kind === "payments" || kind === "collections") && !state;
  const isPaid = state === "paid" && isMoving.test(plain);
  const isToPay = kind === "purchases" && !state && isPaying.test(plain);
  // "Chi paga l'IVA a giugno?", "quanto dovrà versare a giugno?" in May, but not "chi deve l'IVA di giugno?"
  const isToPayTax = isPaying.test(plain) || hasToPay.test(plain);
  const isTaxThen = kind === "taxes" && (!state || state === "open") && /^ad?$/.test(past?.preposition ?? "");
  const today = todayUtc();
  const [next, last] = [due?.period.from ?? "", past?.period.to ?? ""];
  const isOfMoney = others.length === 0 && !value && (isMoved || isPaid || isToPay || (isTaxThen && isToPayTax));
  if (!isOfMoney || !time || time.by === "standing" || next <= today || wasMoved.test(plain)) return query;
  // Without a verb it is the nearer one.
  if (!isMoving.test(plain) && daysBetween(today, next) > daysBetween(last, today)) return query;
  const ofPayments: RowKind[] = only?.kind
    ? ["taxes"]
    : only?.party || only?.matter
      ? ["purchases"]
      : ["purchases", "taxes"];
  const moved: Partial<Record<RowKind, RowKind[]>> = { collections: ["sales"], payments: ofPayments };
  return { ...query, rows: moved[kind!] ?? rows, state: "open", time: { periods: periodsOf(due!), by: "due" } };
}

/** "Gli ultimi incassi" are these. */
const few = 5;
const notCounted = "(?!mes|giorn|settiman|ann|trimestr|volt|clienti? che)";
const counted = new RegExp(
  `\\b(?:ultim[ie]|prim[ie]|top|i|gli|le) (?!ultim|prim)(\\w+) ${notCounted}|\\btop (\\w+)$|\\bultim[ie] ${notCounted}\\w+[ie]\\b`,
);

/** "Gli ultimi cinque incassi", "i tre clienti migliori"; "gli ultimi incassi" are some. */
function countIn({ plain }: Sentence): number | undefined {
  const found = counted.exec(plain);
  if (!found) return undefined;
  const said = found[1] ?? found[2];
  const count = said ? (spokenNumber(said) ?? Number(said)) : few;
  return count > 1 ? count : /^ultim[ie]/.test(found[0]) ? few : undefined;
}

/** "E il secondo?" is the one behind the first, "e dopo?" the one behind whoever was told last. */
function afterIn(
  { plain }: Sentence,
  { which, of }: Pick<NonNullable<Query["first"]>, "which" | "of">,
  after: number,
  { query }: Spoken,
): number | undefined {
  const isNext = /\b(?:dopo|poi|successiv\w|seguente)\b/.test(plain);
  const { first } = query ?? {};
  const told = isNext && first?.which === which && first.of === of ? (first.after ?? 0) + (first.count ?? 1) : 0;
  return Math.max(after, told) || undefined;
}

/**
 * "L'IVA di aprile, se pago il 10", "se pago la settimana prossima", "se aspetto fine mese": that is no period of a tax.
 */
export function latePayment({ past, due, plain }: Pick<Sentence, "past" | "due" | "plain">): LatePayment {
  const last = due && periodsOf(due).at(-1)!;
  const isOfMonth = /\bfine (?!settimana)/.test(plain) || /^(?:ad?|aspett\w+)$/.test(due?.preposition ?? "");
  const end = isOfMonth && last && last.to > todayUtc() ? last.to : undefined;
  const isOfPayment = ({ from, to }: Period) =>
    from === to || (from > todayUtc() && daysBetween(from, to) < 7) || (end !== undefined && to.endsWith(end.slice(5)));
  const periods = past ? periodsOf(past).filter((one) => !isOfPayment(one)) : [];
  return {
    paidOn: end ?? (due && periodsOf(due).find(isOfPayment)?.from),
    daysLate: daysLateIn(plain),
    time: periods.length > 0 ? { periods, by: "taxPeriod" } : undefined,
  };
}

/** A week or a month that has begun and isn't over. */
const isRunning = ({ from, to }: Period) =>
  from !== "" && from <= todayUtc() && to >= todayUtc() && daysBetween(from, to) < 31;

const isAMonth = ({ from, to }: Period) => from !== "" && from.slice(0, 7) === to.slice(0, 7);

/** A time that goes with the others: one month is no ranking of months, and what is held against another has its own. */
function settled(
  time: Query["time"],
  { rows, state, only, ask, per, first, against }: Query,
  { past, due, plain, workers }: Sentence,
): Query["time"] {
  // "Questo mese deve ancora entrare qualcosa?" What is still open comes in by its due day, whenever it was billed.
  const isExpected = state === "open" && ask === "whether" && !only && time?.by === "own";
  if (isExpected && due && periodsOf(due).every(isRunning)) return { periods: periodsOf(due), by: "due" };
  const isHeld = against && "time" in against && against.time.from === past?.comparedWith?.from;
  if (isHeld && past) return { periods: periodsOf(past), by: time?.by === "taxPeriod" ? "taxPeriod" : "own" };
  // "Come mai così tanto?" holds this year against the last one.
  if (against && "time" in against && !time) return { periods: [around(todayUtc(), "anno")], by: "own" };
  // All that there ever was is told only to whoever says so.
  if (isEver(time)) return /\b(?:tutto|totale|sempre|mai)\b/.test(plain) ? ever : undefined;
  const [month, ...others] = time?.periods ?? [];
  if (!month || others.length > 0 || !isAMonth(month)) return time;
  // "Lo stipendio di ottobre" may be paid in November, what was given "a ottobre" may be that of September.
  if (workers.length > 0 && /^d/.test(past?.preposition ?? "")) return { ...time!, by: "taxPeriod" };
  // "Ho versato l'IVA a marzo?" is asked of what was due then, "quella di marzo?" of March's own.
  const isThen = rows.join() === "taxes" && state === "paid" && past?.preposition === "a";
  if (isThen && time!.by === "taxPeriod") return { ...time!, by: "due" };
  if (per === "month") {
    // "Ottobre o settembre?", "ottobre è stato il migliore?", "mese per mese?"
    const { comparedWith } = past ?? {};
    if (comparedWith) return { ...time!, periods: [month, { from: comparedWith.from, to: comparedWith.to }] };
    return first && past ? undefined : { ...time!, periods: [around(month.from, "anno")] };
  }
  // "L'IVA del mese" is the one that is paid in it, until its day.
  const isToPay = isRunning(month) && Number(todayUtc().slice(8)) <= 16;
  if (isToPay && time!.by === "taxPeriod" && only?.kind?.join() === "iva" && !/\b(?:stim\w+|finora)\b/.test(plain))
    return { ...time!, by: "due" };
  // In November "l'affitto di dicembre l'ho pagato?" and "quando pago l'IVA di dicembre?" are asked of the one to come.
  const next = moved(month, 12);
  const isPaid = rows.some((one) => one === "purchases" || one === "taxes") && (state === "paid" || ask === "when");
  const isNext = isPaid && next.from > todayUtc() && daysBetween(todayUtc(), next.from) < 45;
  return isNext ? { ...time!, periods: [next] } : time;
}

/** Amounts that are spoken of, without numbers of documents, days and years. */
export function amountsIn({ plain, documents }: Sentence): number[] {
  const said = plain.match(/(?<![\w/.,])\d[\d.]*(?:,\d{1,2})?(?![\w/])/g) ?? [];
  return said
    .filter((one) => !documents.includes(one) && !/^20[12]\d$/.test(one))
    .map((one) => Number(one.replace(/\.(?=\d{3})/g, "").replace(",", ".")))
    .filter((amount) => amount > 31);
}
