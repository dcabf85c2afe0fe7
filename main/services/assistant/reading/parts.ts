import { todayUtc } from "../../../../shared/dates";
import { descending } from "../../../../shared/lists";
import { instalmentIn } from "../../taxes/instalments";
import { spokenNumber } from "../claims";
import { incomeTaxes, type Kind, type Query, type QueryFilter, type RowField, type RowKind, rowFields } from "../query";
import { ofDocuments, pieces } from "./accounted";
import { shareOfFirst } from "./again";
import { byItsTime, latePayment, ofOtherSide, settled } from "./due";
import { stillOfSame, timeKept } from "./going-on";
import { notInData } from "./language";
import type { Lexicon } from "./lexicon";
import type { Guess, Guesses, Part } from "./net";
import { shifted } from "./periods";
import type { Sentence } from "./sentence";
import type { Spoken } from "./spoken";
import { except, thingsIn } from "./things";
import { around } from "./time-forms";
import { readTime } from "./times";
import { amountsIn, ofTrade, othersOf, periodsOf, traded, type Values, type ValuesIn } from "./values";

// Each part of a query has a few values that it may take: what the question says, what was spoken of, or none. Which one is
// meant is chosen by what was learnt.

/** "Quindi nessuno mi deve niente?" is asked of all, whoever was spoken of. */
const anybody =
  /\b(?:nessuno|qualcuno|qualcun altro|chiunque|(?:sono|pagano|hanno pagato) tutti(?! \w+t[oi]\b)|con tutti|tutti (?:hanno|pagano|in regola))\b/;

/** Whose these are is asked of the clients of a firm: they have no customers of their own. */
const ofClients: ReadonlySet<RowKind> = new Set(["taxes", "requests", "work", "companies", "money"] as const);

/** What may be meant by each part, the likeliest first. */
type Choices = Record<Exclude<Part, "text">, readonly Guess[]>;

const none = new Set(["none", "-"]);

/** Times that a question doesn't name itself. */
const notSaid = { kept: undefined, keptOwn: undefined, month: undefined, ever: undefined };

/** "Ti sbagli, Rossi mi doveva di più" ranks nobody. */
const ranksNobody = /^(?!.*\b(?:chi|qual\w*|quell\w+)\b).*\b(?:mi|ci) d[eo]v\w+ di piu\b/;

/** "A che rata siamo?", "come ha pagato?" ask for more than yes or no. */
const asksMore = /\ba che rata\b|\bcome (?:l[aie]? )?(?:ho|ha|abbiamo|hanno) \w+t[oaie]\b/;

/** "Quando ha versato la ritenuta?" is asked for the day. */
const asksWhen = /^(?:e )?quando (?:l\w{0,2} )?(?:ho|ha|abbiamo|hanno)\b/;

const takings = "(?:scontrini?|corrispettiv[oi])";
const ofTakings = new RegExp(`\\b${takings}`);
const ofInvoices = /\b(?:(?:di|per|con|su|in) (?:le )?|(?:del|col|sul|dal)le )fatture\b(?! di)/;
const withoutTakings = new RegExp(`${except}${takings}\\b`);

/** "Il mese più fiacco per gli scontrini", "quanto ho incassato con le fatture?" Either is told apart by its kind. */
function soldBy({ plain }: Sentence, { label }: Guess): Guess[] | undefined {
  const areTakings = ofTakings.test(plain);
  const isOfEither = areTakings ? !/\bfatture\b/.test(plain) : ofInvoices.test(plain);
  if (!/^(?:sales|collections)\/-\/-$/.test(label) || !isOfEither) return undefined;
  return [{ label: !areTakings || withoutTakings.test(plain) ? "invoice" : "receipt", sureness: 1 }];
}

/** "Qualche trimestrale è indietro con l'IVA?" is asked of those who pay it so. */
function payersOf({ plain }: Sentence, { label }: Guess, kind?: Guess): Guess[] | undefined {
  const [, rhythm = ""] = /\b(?:i|qualche|quali|dei|nostri) (mensil|trimestral)[ei]\b/.exec(plain) ?? [];
  const isOfVat = label.startsWith("taxes/") && (kind?.label === "iva" || kind?.label === "-");
  const whose = isOfVat ? "iva" : kind?.label === "closure" && "closure";
  return rhythm && whose ? [{ label: `${whose}+${rhythm}e`, sureness: 1 }] : undefined;
}

const tax = "(iva|ires|irap|irpef|inps|ritenut[ae])";
const severalTaxes = new RegExp(`\\b${tax} (?:e|ed|piu) (?:\\w{1,5} )?${tax}\\b`);

/** "Quanto ho pagato tra IRES e IRAP?" Each tax that is named is meant, and of "quanto devo dare allo Stato?" all are. */
function taxesNamed({ plain }: Sentence, { label }: Guess): Guess[] | undefined {
  const said = new Set(
    (plain.match(new RegExp(`\\b${tax}\\b`, "g")) ?? []).map((one) => one.replace("ritenuta", "ritenute")),
  );
  const isOfAll = said.size === 0 && /\bquanto d[eo]\w+ (?:\w+ )?(?:allo stato|al fisco)\b/.test(plain);
  return label.startsWith("taxes/") && (isOfAll || severalTaxes.test(plain))
    ? [{ label: [...said].join("+") || "-", sureness: 1 }]
    : undefined;
}

/** "Il saldo del conto", "quanto c'è in cassa?" Where there is no such account it is asked of all money. */
function keptIn({ plain }: Sentence, { label }: Guess): Guess[] | undefined {
  const places = { bank: /\b(?:banca|conto)\b/, cash: /\b(?:cassa|contanti)\b/ };
  const [place, ...others] = Object.entries(places).flatMap(([kind, said]) => (said.test(plain) ? kind : []));
  if (label !== "money/-/-" || !place || others.length > 0) return undefined;
  return [place, "-"].map((one, at) => ({ label: one, sureness: 1 / (at + 1) }));
}

const timesRanked: Record<string, string> = { trimestre: "quarter", mese: "month", anno: "year" };

/** "In che trimestre ha lavorato di più?" Which times are ranked is said by the words. */
function groupedBy({ plain }: Sentence, guesses: Guess[]): Guess[] {
  const [, said = ""] = /\b(?:che|quale?) (trimestre|mese|anno)\b/.exec(plain) ?? [];
  const per = guesses[0]!.label !== "-" && timesRanked[said];
  return per ? [{ label: per, sureness: 1 }] : guesses;
}

const span = "x(?:giorno|settimana|mese|trimestre|anno)\\w+";
/** "Vendo di più d'estate o d'inverno?", "meglio maggio o giugno?" One is held against the other, and nothing is ranked. */
const eitherTime = new RegExp(
  `^(?!.*\\b(?:chi|cosa|qua(?:l|nd)\\w*)\\b).*${span} (?:o(?:ppure)?|che) (?:\\w+ ){0,3}${span}`,
);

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
  // "Rossi non paga, chi altro mi deve soldi?"
  const isOfOthers = values.without.said !== undefined && /\bchi altr[oi]\b/.test(sentence.plain);
  const without = isOfOthers ? [{ label: "said", sureness: 1 }] : among("without", values.without);
  const isExcept = without[0]!.label === "said";
  const isOfAnybody = anybody.test(sentence.plain);
  // "C'è qualcuno indietro coi versamenti?" No customer of a client owes taxes: it is asked of all clients.
  const isOfClients = what.label
    .split("/")[0]!
    .split("+")
    .some((kind) => ofClients.has(kind as RowKind));
  /** Who is named is meant, and nobody who was spoken of before. */
  const named = (part: "party" | "company" | "document") => {
    const isOfOne = part === "company" && values.isOfSpoken;
    const isOpen = isOfAnybody && !isOfOne && (part === "party" || (part === "company" && isOfClients));
    const all = among(part, isOpen ? { said: values[part].said } : values[part]);
    if (isOfOne) return all.filter(({ label }) => label !== "none");
    if (!values[part].said) return all;
    return all.filter(({ label }) => label === (isExcept && part === "party" ? "none" : "said"));
  };
  // "Ha pagato l'acconto IVA?" Whoever says which part of a tax doesn't ask for all of it.
  const [kind] = guesses.of("kind", what.label);
  const isOfTax = what.label.startsWith("taxes/") && kind?.label !== "ritenute";
  const isOfPart = isOfTax && values.matter.part && !(kind?.label === "iva" && values.matter.part[0] === "saldo");
  const times = among("time", sentence.past ? { ...values.time, ...notSaid } : values.time);
  // "Quanto ho incassato da Rossi questo trimestre?" That nothing came then is an answer, what came before is none.
  const isOfSum = /^(?:sale|purchase|collection|payment)s\/-\/-$/.test(what.label) && among("per")[0]!.label === "-";
  const time =
    isOfSum && sentence.past && !sentence.past.comparedWith ? times.filter(({ label }) => label !== "none") : times;
  const others = othersOf(sentence, values.time[time[0]!.label as keyof typeof values.time], spoken);
  const isHeld = sentence.past?.comparedWith !== undefined && eitherTime.test(sentence.words.join(" "));
  const isOfMore = asksMore.test(sentence.plain);
  const counted = pieces.exec(sentence.plain)?.[1] ?? "iva";
  const isOfPieces = /^(?:sale|purchase)s/.test(what.label) && !ofDocuments.test(counted);
  // "Quanto ho speso per fornitore?" That of each has receipts and credit notes in it, too, unless invoices are said.
  const isOfEach =
    guesses.of("per", what.label)[0]!.label === "party" && /^(?:sales|purchases)\/-\/-$/.test(what.label);
  const isOfAllBills = isOfEach && !spoken.query?.only?.kind && !/\b(?:fatt\w*|ft|quant[ei])\b/.test(sentence.plain);
  return {
    what: [what],
    ask: among("ask").map(({ label, sureness }) => {
      const more = isOfMore ? "amount" : asksWhen.test(sentence.plain) ? "when" : label;
      const other = isOfPieces && label === "amount" ? "number" : label === "whether" ? more : label;
      return { label: other, sureness };
    }),
    per: isHeld ? [{ label: "-", sureness: 1 }] : groupedBy(sentence, among("per")),
    first: isHeld || ranksNobody.test(sentence.plain) ? [{ label: "-", sureness: 1 }] : among("first"),
    kind:
      payersOf(sentence, what, kind) ??
      taxesNamed(sentence, what) ??
      soldBy(sentence, what) ??
      keptIn(sentence, what) ??
      among("kind").filter(({ label }) => label !== "invoice" || !isOfAllBills),
    party: named("party"),
    company: named("company"),
    document: named("document"),
    without,
    matter: isOfPart
      ? [{ label: "part", sureness: 1 }]
      : among("matter", isOfAnybody ? { said: values.matter.said } : values.matter),
    time,
    against: isHeld ? [{ label: "said", sureness: 1 }] : among("against", others),
    // "È indietro di più di un mese?" Where nobody is, who is late by less isn't meant.
    bounds: among("bounds", values.bounds).slice(0, 1),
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

const isOfOrder =
  /\b(?:regola\w*|posto|ordine|pari|ok|problem\w+|ritard\w+|indietro)\b|mess[oaie] xazienda|(?:xazienda.*|\bsta) mess[oaie]\b/;

/** "La più urgente", "quale pago prima?" is overdue, if any is: it isn't the next one. */
const comesFirst = /\b(?:urgent\w+|cominci\w+|(?:pag\w+|vers\w+|scadeva|per|la) prim[ao])\b/;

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
  const [order, place] = (labelOf("first") ?? "").split("+");
  const per = labelOf("per") as Query["per"];
  const isFirst = !per && (order === "next-date" ? comesFirst : /^(?:e )?la prima quando\b/).test(sentence.plain);
  type First = NonNullable<Query["first"]>;
  const [which, of] = (isFirst ? "least-date" : order!).split("-") as [First["which"], First["of"]];
  const time = chosen(values.time, "time");
  const asked = thingsIn(sentence, lexicon.things);
  const said = sentence.workers.length > 0 ? sentence.workers : asked.map(([first]) => first!);
  const areSeveral = labelOf("matter") === "said" && said.length > 1;
  const kind = labelOf("kind")?.split("+") as Kind[] | undefined;
  // "La parcella è saldata?" - "la ritenuta poi l'abbiamo versata?" is the one on that bill.
  const { query: before, named } = spoken;
  const isAfterBill = before?.rows.join() === "purchases" && before.state !== "open" && named.document?.length === 1;
  const isOnBill = isAfterBill && !time && kind?.join() === "ritenute" && /\britenuta\b/.test(sentence.plain);
  const only: QueryFilter = {
    party: chosen(values.party, "party"),
    company: chosen(values.company, "company"),
    document: chosen(values.document, "document") ?? (isOnBill ? named.document : undefined),
    without: chosen(values.without, "without"),
    matter: chosen(values.matter, "matter"),
    things: areSeveral ? [...said] : undefined,
    kind,
    instalment: rows === "taxes" ? instalmentAsked(sentence, spoken, kind) : undefined,
  };
  const count = choices.ask[0]!.label === "when" ? undefined : countIn(sentence);
  const after = afterIn(sentence, { which, of }, Number(place ?? 0), spoken);
  const isInOrder = rows === "result" && labelOf("ask") === "overview" && isOfOrder.test(sentence.words.join(" "));
  const query: Query = {
    rows: rows.split("+") as RowKind[],
    state: none.has(state!) ? (only.instalment ? "paid" : undefined) : (state as Query["state"]),
    value: none.has(value!) ? undefined : (value as Query["value"]),
    ask: askOf(choices.ask[0]!.label),
    only: Object.values(only).some((one) => one !== undefined) ? only : undefined,
    per,
    first: order ? { which, of, count, after } : undefined,
    time,
    against: chosen(othersOf(sentence, time, spoken), "against"),
    ...chosen(values.bounds, "bounds"),
    ...(isInOrder && { isOfOrder: true }),
    // "In che mesi ero in perdita?"
    ...(rows === "result" && per && /\bin perdita\b/.test(sentence.plain) && { atMost: { amount: 0 } }),
  };
  query.time = settled(time, query, sentence);
  query.time = timeBefore(query, sentence, spoken) ?? query.time;
  query.time ??= ofOtherSide(query, sentence, spoken.query);
  Object.assign(query, timeKept(query, sentence, spoken));
  // "La seconda rata l'ho pagata a luglio?" - "di quanto era la prima?" Each has its own month of that year.
  if (only.instalment && before?.only?.instalment && time && time === values.time.kept)
    query.time = { ...time, periods: time.periods.map(({ from }) => around(from, "anno")) };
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
  const ofTime = byItsTime.reduce((one, meaning) => meaning(one, sentence, spoken), query);
  const ofThings = stillOfSame(amongThings(ofTime, sentence, asked), sentence, spoken);
  return JSON.parse(JSON.stringify(shareOfFirst(ofThings, sentence, spoken))) as Query;
}

const thatTime = /\b(?:quell?|stesso|medesimo) (mese|periodo|trimestre|anno)\b/;

/** "Cosa devo versare il 16 marzo?" - "e ai fornitori in quel mese?" After a tax it is the month of that tax. */
export function timeBefore({ rows, state, time }: Query, { plain, past }: Sentence, spoken: Spoken): Query["time"] {
  const { query: before, named, section, asked, series } = spoken;
  // "Chi versa l'IVA ogni tre mesi?" - "chi non ha versato il secondo?"
  const [place] = /\b(?:primo|secondo|terzo|quarto|ultimo)$/.exec(plain) ?? [];
  const quarter =
    place && series[0]?.only?.kind?.includes("trimestrale") && readTime(`${place} trimestre`, "last").time;
  if (quarter && rows.join() === "taxes") return { periods: periodsOf(quarter), by: "taxPeriod" };
  // "Quante bottiglie ho venduto a maggio?" can't be told, but "e quanto ho fatturato?" is asked of May all the same.
  const untold = section === notInData && asked?.is === "section" ? asked.late?.time : undefined;
  const isOfTrade = !state && rows.every((one) => ofTrade.has(one));
  if (untold && isOfTrade && (!past || /\bdel mese$/.test(plain))) return { ...untold, by: "own" };
  const [, length] = thatTime.exec(plain) ?? [];
  const [from, to] = named.period ?? [];
  const { periods, by } = untold ?? before?.time ?? { periods: from && to ? [{ from, to }] : [], by: "taxPeriod" };
  const [period] = periods;
  if (!length || !period || past) return undefined;
  const isOfSame = !untold && String(rows) === String(before?.rows);
  const usual = isOfSame ? by : state === "open" ? "due" : rows.join() === "taxes" ? "taxPeriod" : "own";
  return { by: time?.by ?? usual, periods: length === "mese" ? [around(period.to, "mese")] : periods };
}

/** "Spendo più di luce o di internet?", "costa di più la luce o il corriere?" One may be called by who sells it. */
function amongThings(query: Query, { plain, words, parties }: Sentence, asked: readonly string[][]): Query {
  const [, which] = /\b(piu|meno)\b/.exec(plain) ?? [];
  const said = asked.map(([first]) => first!);
  const isEither = new RegExp(`\\bo (?:\\w{1,5} ){0,2}(?:xfornitore|xcliente|${said.join("|")})\\b`).test(
    words.join(" "),
  );
  const called = parties.map(([one]) => one!.denominazione);
  const things = [...said, ...called];
  if (!which || !isEither || said.length === 0 || things.length < 2 || !query.rows.every((one) => traded.has(one)))
    return query;
  const only = { ...query.only, party: undefined, matter: [...asked.flat(), ...called], things };
  const first = { which: which === "piu" ? "most" : "least", of: "amount" } as const;
  return { ...query, only, per: "account", first, against: undefined };
}

/** "La seconda rata IRES", and then "la terza quanto era?" That of an advance is a tax of its own. */
function instalmentAsked({ plain }: Sentence, { query }: Spoken, kinds = query?.only?.kind ?? []): number | undefined {
  const isAgain = query?.rows.join() === "taxes" && query.state === "paid";
  const said = isAgain ? plain.replace(/\bla \w+a\b(?! rata)/, "$& rata") : plain;
  const isInParts =
    kinds.every((kind) => kind === "inps" || incomeTaxes.includes(kind)) && !/\b(?:accont|che non\b)/.test(plain);
  return isInParts ? instalmentIn(said)?.number : undefined;
}

/** "Gli ultimi incassi" are these. */
const few = 5;
const notCounted = "(?!mes|giorn|settiman|ann|trimestr|volt|clienti? che)";
const counted = new RegExp(
  `\\b(?:ultim[ie]|prim[ie]|top|i|gli|le) (?!ultim|prim)(\\w+) ${notCounted}|\\btop (\\w+)$|\\bultim[ie] ${notCounted}\\w+[ie]\\b`,
);

/** "I tre mesi migliori", "quali mesi sono andati meglio?", but not "i clienti migliori degli ultimi mesi". */
const ranksMonths =
  /^(?!.*\b(?:chi|client\w+|fornitor\w+|fattur[ae])\b).*\b(?:i|quali|che|miglior\w*|peggior\w*) (?:\w+ )?mesi\b/;

/** "Gli ultimi cinque incassi", "i tre clienti migliori"; "gli ultimi incassi" are some. */
function countIn({ plain }: Sentence): number | undefined {
  const found = counted.exec(ranksMonths.test(plain) ? plain.replace(/ mesi\b/, "") : plain);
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
