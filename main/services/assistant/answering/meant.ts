import { todayUtc } from "../../../../shared/dates";
import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { run } from "../executor/run";
import { isOver } from "../executor/years";
import { billedFor, ever, isEver, movedForAll, otherSide, type Query, type RowKind } from "../query";
import { tradesWithheldFrom } from "../rows/taxes";
import { listed, ofTime, partyNames, periodLabel } from "../writer/labels";
import { isOpen } from "../writer/states";

// Where a question comes to nothing, another one may have been meant.

export interface Meant {
  query: Query;
  /** How its answer is told beside the first line of the one that was nothing. */
  said?: (text: string, none: string) => string;
}

type Rule = (query: Query, rowsOf: RowsOf, context: AiContext) => Meant | false | undefined;

const after = (before: string) => (text: string) => `${before} ${text}`;

const timeOf = ({ time }: Query) => listed((time?.periods ?? []).map(periodLabel));

function isThere(query: Pick<Query, "rows" | "only">, rowsOf: RowsOf): boolean {
  return run({ ...query, ask: "amount", time: ever }, rowsOf).rows.length > 0;
}

/** "Acconti di Rossi?" Where nothing is paid in part an advance is whatever he has paid. */
const ofAdvance: Rule = (query) => {
  const { rows, state, only = {} } = query;
  const isOfSomething = (only.party ?? only.document ?? only.matter) !== undefined;
  return state === "inPart" && rows[0]! in billedFor && isOfSomething && { query: { ...query, state: undefined } };
};

/** "Quanto costa Katia?", "la pressa quanto l'ho pagata?" Where no payment names it, what was booked does. */
const ofPrice: Rule = (query, rowsOf) => {
  const { rows, state, only = {}, time, ask, per } = query;
  // "Quando ho pagato Rossi?"
  const isOfDay = ask === "when" && only.party;
  const isOfThing = rows.join() === "payments" && ask !== "whether" && (isOfDay || (only.matter && !only.party));
  if (!isOfThing || (state !== "paid" && time) || isThere({ rows, only }, rowsOf)) return undefined;
  const divided = per !== "account" ? per : ask === "average" ? "month" : undefined;
  const bought: Query = { ...query, rows: ["purchases"], state: isOfDay ? "paid" : undefined, per: divided };
  const isOwed = !isOfDay && run({ ...bought, ask: "amount" }, rowsOf).rows.every(isOpen);
  return { query: bought, said: isOwed ? after("Non ancora pagato.") : undefined };
};

/** "Sono arrivati 940 euro, di chi sono?" Whoever owes just that has paid it. */
const ofSumOwed: Rule = (query) => {
  const { rows, atLeast, atMost, ask } = query;
  const billed = billedFor[rows[0]!];
  if (!billed || atLeast?.amount === undefined || atLeast.amount !== atMost?.amount) return undefined;
  const none = ask === "whether" ? "No, non ancora." : "Non ancora registrato.";
  return {
    query: { ...query, rows: [billed], state: "open", time: undefined, per: undefined },
    said: (text) => `${none} ${text.replace(/^(?:Sì|Non [^.]*)\. /, "")}`,
  };
};

/** "Ferri mi deve 10mila euro?" A round sum is nearly that. */
const ofRoundSum: Rule = (query) => {
  const sum = query.atLeast?.amount;
  if (sum === undefined || sum !== query.atMost?.amount || sum % 50 !== 0) return undefined;
  return { query: { ...query, atLeast: { amount: sum * 0.94 }, atMost: { amount: sum * 1.06 } } };
};

/** "Quanto ci è costato il cantiere delle Betulle?" From a customer nothing was bought: what he has got stands beside. */
const ofOtherSide: Rule = (query, rowsOf) => {
  const { rows, state, only = {}, ask } = query;
  const [own, ...others] = rows;
  const other = others.length === 0 && !state && !Array.isArray(ask) ? otherSide[own!] : undefined;
  const deals = (kind: RowKind) => isThere({ rows: [kind], only: { party: only.party } }, rowsOf);
  if (!other || !only.party || deals(own!) || !deals(other)) return undefined;
  // What comes in from a supplier is no question.
  const said = own === "collections" ? undefined : (text: string, none: string) => `${none}\n${text}`;
  // "Gli ho venduto qualcosa?" That he has sold something himself is no "sì".
  return { query: { ...query, rows: [other], ask: ask === "whether" ? "amount" : ask }, said };
};

/** "Rossi ha pagato a ottobre?" Nothing came then: how the invoices of that time stand is told beside it. */
const ofInvoicesThen: Rule = (query) => {
  const { rows, state, only, time } = query;
  const [billed, ...others] = rows.map((kind) => billedFor[kind]);
  if (!billed || others.length > 0 || state || !only?.party || time?.by !== "own") return undefined;
  return {
    query: { rows: [billed], state: "paid", ask: "whether", only, time },
    said: (text, none) => `${none}\n${isEver(time) ? "" : `Sulle fatture ${ofTime(timeOf(query))}: `}${text}`,
  };
};

/**
 * "Il golf ha saldato dicembre?" - "e l'outlet?" He bought nothing then: what is from another time stands beside, and no yes
 * or no, which would be that of something else.
 */
const ofAnyTime: Rule = (query, rowsOf) => {
  const { state, ask, only, time } = query;
  const isOfTime = only?.party && time && !isEver(time) && ask === "whether" && state;
  const standing: Query = { ...query, state: undefined, ask: "overview", time: ever };
  // What was withheld then was due in the next month.
  const isWithheld = only?.kind?.join() === "ritenute" && time?.by === "due";
  const withheld: Query = { ...standing, time: isWithheld ? { ...time, by: "taxPeriod" } : ever };
  const other = run(withheld, rowsOf).rows.length > 0 ? withheld : standing;
  return isOfTime && { query: other, said: after(`Nel periodo ${timeOf(query)}: nulla. Di altri periodi:`) };
};

/** "Rossi ha pagato la rata di giugno?" What is paid in parts was billed before: they are called by the day they fall due. */
const ofInstalmentThen: Rule = ({ rows, state, only, time, ask }, rowsOf) => {
  if (time?.by !== "own" || !state || !(only?.party ?? only?.matter)) return undefined;
  const all = run({ rows, only, ask: "amount", time: ever }, rowsOf).rows;
  const document = all.flatMap(({ dues, documentId }) => (dues && documentId) || []);
  const due: Query = { rows, state, ask, only: { ...only, document }, time: { ...time, by: "due" } };
  const moved = movedForAll(rows);
  if (document.length === 0 || !moved) return undefined;
  return { query: run(due, rowsOf).rows.length > 0 ? due : { ...due, rows: moved, state: undefined, ask: "when" } };
};

/** "Quanto devo alla cartiera?" - "e l'anno scorso?" Of a year that is over nothing is owed: what was bought stands beside. */
const ofWhatWasBilled: Rule = (query) => {
  const { state, ask, only, time, per } = query;
  if (!only?.party || !isOver(time) || state !== "open" || ask !== "amount" || per) return undefined;
  return { query: { ...query, state: undefined, time: { ...time!, by: "own" } }, said: after("Non resta nulla.") };
};

/** "Le spese di questo mese?" On its first days there are no bills of it, but some fall due. */
const ofDuesThen: Rule = ({ rows, state, ask, only, time, per, value }) => {
  const isRunning = time?.by === "own" && time.periods.every(({ to }) => to >= todayUtc());
  const isOfAll = rows.join() === "purchases" && !state && ask === "amount" && !per && !value;
  const isOfAnybody = Object.keys(only ?? {}).every((part) => part === "company");
  if (!isRunning || !isOfAll || !isOfAnybody) return undefined;
  return {
    query: { rows: ["purchases", "taxes"], state: "open", ask, only, time: { ...time, by: "due" } },
    said: after("Finora nessuna fattura di questo periodo."),
  };
};

/** "Quanto verso per i dipendenti?" No supplier gets it. */
const ofTaxes: Rule = (query) => {
  const { rows, state, only } = query;
  const [thing] = only?.matter ?? [];
  const isOfThing = rows.join() === "purchases" && state === "open" && !only?.party;
  // "Quanto devo al notaio?" What was withheld from others isn't his.
  if (!thing || !isOfThing || tradesWithheldFrom.includes(thing)) return undefined;
  return { query: { ...query, rows: ["taxes"], only: { ...only, matter: [thing] } } };
};

/** Who has to withhold nothing means what is withheld from him. */
const ofWithheld: Rule = (query, rowsOf) => {
  const { rows, only, time } = query;
  if (rows[0] !== "taxes" || only?.kind?.join() !== "ritenute") return undefined;
  if (run({ rows, only, ask: "amount" }, rowsOf).rows.some(({ total }) => total > 0)) return undefined;
  const own = time && { ...time, by: "own" as const };
  const suffered: Query = { ...query, rows: ["collections"], state: undefined, value: "withheld", time: own };
  // "Quante ne deve versare?"
  return { query: suffered, said: query.state === "open" ? (text, none) => `${none}\n${text}` : undefined };
};

/** "La nota di credito per cosa era?" Spoken of was a customer who has none. */
const ofOthersNotes: Rule = (query, _, context) => {
  const { party, ...others } = query.only ?? {};
  const isOfNotes = others.kind?.join() === "creditNote" && Array.isArray(query.ask) && !others.document;
  if (!party || !isOfNotes || query.time) return undefined;
  const whom = listed(partyNames(party, context));
  return { query: { ...query, only: others }, said: after(`Di ${whom} non ce n'è nessuna.`) };
};

/** The first that comes to something is told. */
export const meantInstead: readonly Rule[] = [
  ofAdvance,
  ofPrice,
  ofSumOwed,
  ofRoundSum,
  ofOtherSide,
  ofInvoicesThen,
  ofInstalmentThen,
  ofAnyTime,
  ofWhatWasBilled,
  ofDuesThen,
  ofTaxes,
  ofWithheld,
  ofOthersNotes,
];
