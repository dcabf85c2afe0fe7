import type { Kind, Period, Query, QueryFilter, RowField, RowKind } from "../query";
import { type AskedPeriod, isOfMonths } from "./periods";
import type { Known, Sentence } from "./sentence";
import { type Subject, subjects } from "./subjects";
import type { AskedTime } from "./times";

// The query that a sentence asks for, once it is known what it is about.

/** Whoever works for several companies and asks about none of them alone. */
export function isFirm({ companies, chosen }: Known): boolean {
  return companies.length > 1 && !chosen;
}

export function valuesOf<Value extends string>({ phrases }: Sentence, part: string): Value[] {
  const found = phrases.flatMap(({ meanings }) => meanings.filter((one) => one.part === part));
  return [...new Set(found.map(({ value }) => value as Value))];
}

export function queryOf(subject: Subject, sentence: Sentence, known: Known): Query {
  const { rows, state } = subjects[subject] as { rows: RowKind[]; state?: Query["state"] };
  const query: Query = { rows, state, ask: askOf(subject, sentence) };
  const only = filterOf(sentence, known);
  if (Object.keys(only).length > 0) query.only = only;
  refine(subject, query, sentence, known);
  query.rows = narrowed(query.rows, sentence);
  if (sentence.parties.length > 0) query.rows = query.rows.map((one) => onSideOf(sideOf(sentence), one));
  const time = timeOf(query, sentence);
  if (time) query.time = time;
  // "Quella di aprile, se pago il 10": the day is no period of a tax.
  if (time && query.paidOn) time.periods = time.periods.filter(({ from }) => from !== query.paidOn);
  // "Con 2000 euro in banca riesco a pagare Enel?", "quanto manca agli 85.000?"
  if (!query.against && !query.rows.includes("money")) Object.assign(query, amountsOf(sentence));
  Object.assign(query, orderSaid(query, sentence, known));
  if (query.per === "company" && sentence.signals.has("loss")) query.atMost = { amount: 0 };
  if (query.per && query.ask === "whether") query.ask = "amount";
  compare(query, sentence);
  return Object.fromEntries(Object.entries(query).filter(([, value]) => value !== undefined)) as unknown as Query;
}

/** "Da 500 euro" is just that much. */
export function amountsOf({ atLeast, atMost, amount }: Sentence): Pick<Query, "atLeast" | "atMost"> {
  return amount === undefined ? { atLeast, atMost } : { atLeast: { amount }, atMost: { amount } };
}

// Of whom and what

export function filterOf(sentence: Sentence, { documentsCalled }: Known, things = sentence.things): QueryFilter {
  const { parties, companies, documents } = sentence;
  const matter = [...valuesOf(sentence, "matter").flatMap((words) => words.split(", ")), ...things];
  const kind = valuesOf<Kind>(sentence, "kind");
  return {
    ...(parties.length > 0 && { party: parties.map(({ id }) => id) }),
    ...(companies.length > 0 && { company: companies.map(({ id }) => id) }),
    ...(documents.length > 0 && { document: documents.map((number) => documentsCalled(number)[0] ?? number) }),
    ...(matter.length > 0 && { matter }),
    ...(kind.length > 0 && { kind }),
  };
}

const otherSide: Partial<Record<RowKind, RowKind>> = {
  sales: "purchases",
  purchases: "sales",
  collections: "payments",
  payments: "collections",
};

type Side = "cliente" | "fornitore";

/** On which side those stand who are named, or customers and suppliers at large. */
export function sideOf({ parties, signals }: Pick<Sentence, "parties" | "signals">): Side | undefined {
  const isAll = (side: Side) => parties.length > 0 && parties.every(({ kind }) => kind === side);
  if (isAll("fornitore") || (parties.length === 0 && signals.has("suppliers"))) return "fornitore";
  return isAll("cliente") || (parties.length === 0 && signals.has("clients")) ? "cliente" : undefined;
}

/** A supplier makes it purchases and a customer sales, whatever the verb. */
export function onSideOf(side: Side | undefined, rows: RowKind): RowKind {
  const own: Side = rows === "sales" || rows === "collections" ? "cliente" : "fornitore";
  return side && side !== own ? (otherSide[rows] ?? rows) : rows;
}

/** Of several sorts those that are said: "solo i fornitori?", "fatture passive da registrare". */
export function narrowed(rows: RowKind[], { signals }: Sentence): RowKind[] {
  if (rows.length < 2 || rows.includes("money")) return rows;
  const said = { purchases: "suppliers", sales: "clients", taxes: "tax" } as const;
  const named = rows.filter((one) => signals.has(said[one as keyof typeof said]));
  return named.length > 0 ? named : rows;
}

// What is asked

const asks = ["why", "when", "average", "number", "amount"] as const;

/** Without a word that asks for a figure, a day or a list the question is whether something is so. */
function askOf(subject: Subject, sentence: Sentence): Query["ask"] {
  if (subject === "standing") return "overview";
  const said = askSaid(sentence, subject === "registers");
  // "Quante tasse devo pagare?" is asked of the money.
  if (said) return said === "number" && subject === "taxes" ? "amount" : said;
  if (sentence.past?.comparedWith) return "amount";
  return isJudged(sentence) ? "whether" : "amount";
}

/** "L'ha pagata?" */
export function isJudged({ plain, saysIs }: Sentence): boolean {
  return (saysIs || verb.test(plain)) && !listed.test(plain) && !asked.test(plain);
}

/** Of what stands in the registers only the account and the name are told of an invoice, too. */
export function askSaid(sentence: Sentence, isOfRegisters = false): Query["ask"] | undefined {
  const fields = valuesOf<RowField>(sentence, "field");
  const isOfRow = fields[0] === "account" || fields[0] === "party";
  if (fields.length > 0 && (isOfRegisters || isOfRow)) return fields;
  return asks.find((ask) => sentence.signals.has(`ask=${ask}`));
}

const verb =
  /\b(?:ho|ha|hanno|abbiamo|e (?!uscit|entrat)(?=\w+[aiu]t[oaie]\b)|sono|siamo|c e|ci sono|devo|deve|devono|dobbiamo|risulta|risultano|posso|riesco|riusciamo|sta|sto|stiamo|paga|pagano|manca|mancano|bast[ao]|bastano|scade|avanza)\b/;
/** Who begins so wants to have them named. */
const listed =
  /^(?:(?:e|ma|a|di|da|con|per|in|mi|fammi|dammi) )*(?:chi|quant\w+|qual[ei]?|che|cosa?|(?:l|il|la|gli|le|i) (?:ultim|prim|miglior|peggior)\w+|elenc\w+|list\w+|mostra\w*|fai|fammi|dammi|dimmi|vedere|totale|riepilogo|dove)\b/;

/** "Tra una settimana cosa scade?" */
const asked = /\b(?:chi|qual[ei]|quant[oaie]|cosa)\b/;

/** What a subject's own words add to it. */
function refine(subject: Subject, query: Query, sentence: Sentence, known: Known): void {
  const { signals, words, plain, past } = sentence;
  const has = (name: string) => signals.has(name);
  const isJudged = query.ask === "whether" || query.ask === "why";
  if (query.state === "open" && has("late")) query.state = "late";
  if (subject === "received" || subject === "paid") {
    const [moved, billed]: RowKind[] = subject === "received" ? ["collections", "sales"] : ["payments", "purchases"];
    const isOfDays = has("of=days");
    if (isOfDays) Object.assign(query, { value: "days", ask: query.ask === "when" ? "amount" : query.ask });
    if (has("late")) query.state = "late";
    const isOfOne = query.only?.document !== undefined;
    if (has("state=open")) Object.assign(query, { rows: [billed], state: "open" });
    else if ((isJudged || isOfOne) && !isOfDays && !has("late"))
      Object.assign(query, { rows: [billed], state: "paid" });
    else query.rows = [moved!];
  }
  // Whoever keeps the books is a cost like others.
  if (has("adviser") && query.rows.some((one) => one === "purchases" || one === "payments")) {
    query.only = { ...query.only, matter: [...(query.only?.matter ?? []), "commercialista"] };
  }
  if (subject === "taxes") {
    // An advance is one of the payments; what is withheld is called so, too.
    const isAdvance = words.some((word) => word.startsWith("accont")) && !has("kind=ritenute");
    if (isAdvance) query.only = { ...query.only, matter: ["acconto"] };
    if (has("credit")) query.value = "credit";
    else if (has("state=open")) query.state = has("late") ? "late" : "open";
    else if (has("state=paid")) query.state = "paid";
    else if (has("late")) query.state = past?.preposition === "e" ? "open" : "late";
    else if (has("open")) query.state = "open";
    // What was paid of all taxes is told by the payments: by their own day, in part or ahead as well.
    const isOfOneTax = query.only?.matter || query.only?.kind?.some((kind) => kind !== "f24");
    if (query.state === "paid" && query.ask === "amount" && !isOfOneTax) {
      Object.assign(query, { rows: ["payments"], state: undefined, only: { ...query.only, kind: ["f24"] } });
    }
  }
  if (subject === "late-cost") {
    Object.assign(query, { value: "lateCost", ask: "amount" });
    const day = past?.period.parts?.find(({ from, to }) => from === to);
    if (day) query.paidOn = day.from;
  }
  if (subject === "limit") query.against = { limit: limitIn(plain) };
  if (subject === "requests" && isJudged && has("was-done")) query.state = "done";
  // A firm asks for its clients' deadlines, not for what they owe to suppliers.
  if (subject === "due" && isFirm(known) && has("deadline") && !has("suppliers") && !has("pay-all"))
    query.rows = ["taxes"];
  if (subject === "registers") {
    const isOfCompanies = isFirm(known) || query.only?.company !== undefined || words.some((word) => word === "mio");
    query.rows = [query.only?.party || !isOfCompanies ? "parties" : "companies"];
    const kind: Kind | undefined = has("clients") ? "customer" : has("suppliers") ? "supplier" : undefined;
    if (kind && !isOfCompanies && !query.only?.party) query.only = { ...query.only, kind: [kind] };
  }
  const left = subject === "money" ? toBePaid(sentence) : [];
  if (left.length > 0) Object.assign(query, { rows: ["money", ...left], state: "open" });
}

/** What the money in the bank is held against: "mi bastano i soldi per le tasse?" */
export function toBePaid(sentence: Sentence): RowKind[] {
  const has = (...names: string[]) => names.some((name) => sentence.signals.has(name));
  if (has("in-owed", "in-moved")) return ["sales"];
  if (has("suppliers") || sideOf(sentence) === "fornitore") return ["purchases"];
  if (has("tax")) return ["taxes"];
  return has("pay-all", "out-owed") ? ["purchases", "taxes"] : [];
}

function limitIn(plain: string): number {
  return /\b100(?:[. ]?000| ?mila)\b/.test(plain) ? 100000 : 85000;
}

/** A state that is said for what was spoken of before. */
export function stateSaid({ rows }: Query, { signals }: Sentence): Query["state"] {
  const said = [
    ["late", "late"],
    ["state=open", "open"],
    ["state=paid", "paid"],
    ["refused", "refused"],
    ["draft", "draft"],
  ] as const;
  const isOfMoney = rows.some((one) => ["sales", "purchases", "taxes"].includes(one));
  return isOfMoney ? said.find(([name]) => signals.has(name))?.[1] : undefined;
}

// When

/** What has happened is told by its own day, what is owed by the day on which it falls due. */
export function timeOf({ rows, state }: Query, { past, due, signals }: Sentence): Query["time"] {
  const isMoved = rows.includes("collections") || rows.includes("payments");
  const isOwed = !isMoved && (state === "open" || state === "late");
  const isOf = /^(?:di|d|del|dell|della|dello|dei|degli|delle)$/.test(past?.preposition ?? "");
  const isOfWholeMonths = past !== undefined && (past.period.parts ?? [past.period]).some(isOfMonths);
  const isOfTaxes = rows.every((one) => one === "taxes" || one === "requests" || one === "work");
  if (isOfTaxes && past) {
    // "Tra arretrati e agosto" is all until then.
    if (signals.has("late") && past.preposition === "e") return { periods: [upTo(past)], by: "taxPeriod" };
    // "L'IVA per agosto" is that of August.
    const isFor = past.preposition === "per" && signals.has("kind=iva");
    if (((isOf || isFor) && isOfWholeMonths) || signals.has("kind=closure"))
      return { periods: periodsOf(past), by: "taxPeriod" };
  }
  const isIssued = !isOwed && !isOfTaxes;
  const isOwn = isIssued || (isOf && !isOfTaxes);
  const time = isOwn ? past : due;
  if (!time) return undefined;
  return { periods: time.isUntil ? [upTo(time)] : periodsOf(time), by: isOwn ? "own" : "due" };
}

function upTo({ period }: AskedTime): Period {
  return { from: "", to: period.to };
}

/** What is held against another time isn't part of it. */
function periodsOf({ period, comparedWith }: AskedTime): Period[] {
  const parts: AskedPeriod[] = period.parts?.filter((part) => part !== comparedWith) ?? [period];
  return parts.map(({ from, to }) => ({ from, to }));
}

// In which order, and against what

export function orderSaid({ rows }: Query, sentence: Sentence, known: Known): Pick<Query, "per" | "first"> {
  const { signals, parties, companies } = sentence;
  const of = isFirm(known) && companies.length !== 1 ? "company" : "party";
  // Registers are lists of them already.
  if (rows.some((one) => one === "companies" || one === "parties")) return {};
  const isOfParties = !rows.some((one) => ["taxes", "work", "requests", "result"].includes(one));
  const per = valuesOf<NonNullable<Query["per"]>>(sentence, "per");
  const [first] = valuesOf<"most" | "least" | "next" | "last" | "earliest">(sentence, "first");
  const isOfEach = per.includes("party") || parties.length > 1 || companies.length > 1;
  return {
    per: isOfEach ? (of === "company" || isOfParties ? of : undefined) : per[0],
    first: first && firstBy(first, signals.has("of=days")),
  };
}

function firstBy(said: "most" | "least" | "next" | "last" | "earliest", isOfDays: boolean): Query["first"] {
  if (said === "next" || said === "last") return { which: said, of: "date" };
  if (said === "earliest") return { which: "least", of: "date" };
  return { which: said, of: isOfDays ? "days" : "amount" };
}

export function compare(query: Query, { past }: Sentence): void {
  const { comparedWith } = past ?? {};
  if (comparedWith && !query.against && query.state === undefined) {
    query.against = { time: { from: comparedWith.from, to: comparedWith.to } };
    delete query.first;
  }
}
