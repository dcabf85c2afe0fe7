import type { Counterparty } from "../../../../shared/contracts";
import { addDaysIso, monthsAfter, monthsFrom, todayUtc } from "../../../../shared/dates";
import { invoiceTitle } from "../../../../shared/invoices";
import { recordsById } from "../../../storage/remember";
import { creditsOn } from "../../accounting/settlement";
import type { AiContext } from "../context";
import { type Found, isNothing, type RowsOf } from "../executor/found";
import { isWithin } from "../executor/matching";
import { run } from "../executor/run";
import { asksForTotal, sumOf } from "../executor/worth";
import { isOver, isWholeYear, yearOf, yearsLater } from "../executor/years";
import { billedFee, billedFor, ever, incomeTaxes, type Kind, movedForAll, type Query, type Row } from "../query";
import { sources } from "../rows/rows";
import { listed, partyNames } from "../writer/labels";
import { listOf, rowLine } from "../writer/rows";
import { unissuedIn } from "../writer/states";
import type { Told } from "../writer/told";
import { paidByForm } from "./usual";

// What is told by other rows than those that were asked for.

export const ofIncome = new Set<Kind>([...incomeTaxes, "redditi", "inps"]);

/** "Perché a settembre ho venduto così tanto?" No document is meant: it is told by who bought most. */
export function byPartyOf({ amounts, ...query }: Query, rowsOf: RowsOf): Query | undefined {
  const { ask, time, only, rows, state } = query;
  const isOfTime = time?.by === "own" && !only?.party && !only?.document && !only?.without && !state;
  const isOfSum = ask === "why" && amounts?.length === 0 && isOfTime && rows.length === 1;
  if (!isOfSum) return undefined;
  const all: Query = { ...query, ask: "amount" };
  // What doesn't count yet stands beside the sum.
  const found = run(all, rowsOf);
  const { before } = found;
  const isShort = !before && unissuedIn(found).length > 0;
  const isLess = before && sumOf(found.rows, all) < sumOf((before.sameDays ?? before.whole).rows, all);
  return isShort ? all : { ...all, per: "party", first: { which: isLess ? "least" : "most", of: "amount" } };
}

/** "Luce e telefono quanto fanno?", "quanto devono Rossi e Bianchi?" Each is told by itself, and the sum. */
export function oneByOne(query: Query, rowsOf: RowsOf, context: AiContext): Query | undefined {
  const { rows, ask, only = {}, per, first, value, against } = query;
  const isOfTrade = rows.length === 1 && rows[0] !== "result" && sources[rows[0]!].knows.includes("party");
  const areThings = (only.things?.length ?? 0) > 1;
  const areSeveral = areThings || partyNames(only.party ?? [], context).length > 1;
  if (!isOfTrade || !areSeveral || only.document) return undefined;
  const divided: Query = { ...query, per: areThings ? "account" : "party" };
  // "Ho speso di più da Rossi o da Bianchi?" Their sums are held against each other, and no single invoices.
  if (ask === "amount" && first?.of === "amount" && !per && !value && !against && !only.kind) return divided;
  if (!asksForTotal(query)) return undefined;
  const { time } = run(query, rowsOf).query;
  const ofTime: Query = { ...divided, ...(time && { time }) };
  const found = run(ofTime, rowsOf);
  // Where each has a single invoice, those tell it.
  return found.groups.length > 1 && found.rows.length > found.groups.length ? ofTime : undefined;
}

/** "La 8 è stata stornata?" is told by the notes on it. */
export function notesOn({ only, ...query }: Query, rowsOf: RowsOf, context: AiContext): Told | Query | undefined {
  const { document = [], kind } = only ?? {};
  const invoices = recordsById(context.invoices);
  const corrected = document.flatMap((id) => invoices.get(id) ?? []).filter(({ type }) => type !== "TD04");
  if (kind?.join() !== "creditNote" || corrected.length === 0) return undefined;
  const notes = corrected.flatMap(({ id }) => creditsOn(context, id)).map(({ note }) => note.id);
  if (notes.length > 0) return { ...query, only: { kind, document: notes } };
  const party = corrected.map(({ customerId }) => customerId);
  const others = run({ rows: query.rows, only: { kind, party }, ask: "amount", time: ever }, rowsOf).rows;
  const text = [
    `Nessuna nota di credito è collegata a ${listed(corrected.map(invoiceTitle))}.`,
    ...(others.length > 0
      ? ["Altre dello stesso cliente o fornitore:", ...listOf(others, (row) => rowLine(row, context))]
      : []),
  ].join("\n");
  return { text, named: { document }, actions: [] };
}

/** "Quali trimestrali devono l'IVA?" Only companies are told apart by such kinds: then it is asked of those. */
export function ofSuchCompanies({ only, ...query }: Query, rowsOf: RowsOf): Query | undefined {
  const { kind = [], company } = only ?? {};
  const said = kind.filter((one) => sources.companies.kinds.includes(one));
  if (said.length === 0 || query.rows[0] === "companies") return undefined;
  const { rows } = run({ rows: ["companies"], only: { company, kind: said }, ask: "number" }, rowsOf);
  const named = kind.filter((one) => !said.includes(one));
  // It is VAT that is paid every month or every three.
  const isOfRhythm = query.rows[0] === "taxes" && said.some((one) => /^(?:mens|trimestr)/.test(one));
  const others: Kind[] = isOfRhythm && named.length === 0 ? ["iva"] : named;
  const such = rows.map(({ companyId }) => companyId);
  // "I mensili quanto versano venerdì?" - "Rossi no?" Who is none of them has his own day.
  if (isOfRhythm && company && such.length === 0)
    return { rows: query.rows, state: "open", ask: "when", only: { company, kind: ["iva"] } };
  return { ...query, only: { ...only, kind: others, company: such.length > 0 ? such : ["nessuna"] } };
}

/** "Della 7 quanto ha pagato?" is told by what came in for it, whether that was all or a part. */
function movesOf(query: Query, rowsOf: RowsOf): Query | undefined {
  const { rows, state, ask, only, time } = query;
  const moved = movedForAll(rows);
  const isOfSum = ask === "amount" || ask === "number" || ask === "when";
  if (!isOfSum || state !== "paid" || !moved) return undefined;
  if (only?.document?.length === 1) return { ...query, rows: moved, state: undefined };
  // "Quanto ha pagato Rossi della fattura di settembre?"
  const isOfTime = ask === "amount" && only?.party && time?.by === "own";
  const billed = isOfTime ? run({ rows, only, time, ask }, rowsOf).rows : [];
  if (!billed.some(({ states }) => states.includes("inPart"))) return undefined;
  const document = billed.flatMap(({ documentId }) => documentId ?? []);
  return { ...query, rows: moved, state: undefined, time: undefined, only: { ...only, document } };
}

/** "Quanto mi deve Rossi?" - "e io a lui?" Who buys here may sell here, too, and stands in the register twice. */
function onOtherSide({ only, ...query }: Query, rowsOf: RowsOf, { customers }: AiContext): Query | undefined {
  if (!only?.party || only.matter) return undefined;
  const known = customers.filter(({ id }) => only.party!.includes(id));
  const isOther = ({ kind, companyId, partitaIva }: Counterparty) =>
    known.some(
      (one) => one.kind !== kind && one.companyId === companyId && partitaIva && one.partitaIva === partitaIva,
    );
  const party = customers.filter(isOther).map(({ id }) => id);
  if (party.length === 0 || run({ ...query, only }, rowsOf).rows.length > 0) return undefined;
  return { ...query, only: { ...only, party } };
}

/** "Ha versato l'acconto?" Where an invoice is for an advance, that one tells. */
export function advanceOf({ rows, state, ask, only, ...query }: Query): Query | undefined {
  const billed = state === "inPart" && ask === "whether" && only?.party && billedFor[rows[0]!];
  return billed ? { ...query, rows: [billed], state: "paid", ask, only: { ...only, matter: ["acconto"] } } : undefined;
}

/** "Quando aveva dato l'acconto?" is told by the day on which it came in, not by that of the rest. */
function partPaymentOf({ rows, state, ask, only, ...query }: Query, rowsOf: RowsOf): Query | undefined {
  const moved = movedForAll(rows);
  if (state !== "inPart" || ask !== "when" || !moved) return undefined;
  const document = run({ rows, state, ask: "amount", only }, rowsOf).rows.flatMap(({ documentId }) => documentId ?? []);
  return document.length > 0 ? { ...query, rows: moved, ask, only: { ...only, document } } : undefined;
}

/** "L'IVA di dicembre quando si paga?" In October that of the last one is long paid: the next one is meant. */
function nextSuchTime({ time, ...query }: Query, rowsOf: RowsOf): Query | undefined {
  const { rows, state, ask } = query;
  const isOfTax = rows.join() === "taxes" && state === "open" && ask === "when" && time?.by === "taxPeriod";
  const isLongOver = time?.periods.every(({ to }) => to && to < addDaysIso(todayUtc(), -213));
  if (!isOfTax || !isLongOver) return undefined;
  if (run({ ...query, time }, rowsOf).rows.some(({ states }) => states.includes("open"))) return undefined;
  const periods = time.periods.map((period) => yearsLater(period, 1));
  return { ...query, time: { ...time, periods } };
}

/** "Quanta IVA devo?" - "e a marzo?" What was due then is paid, but not what March came to. */
function stillOwedOfThen({ time, ...query }: Query, rowsOf: RowsOf): Query | undefined {
  const { rows, state, only, value } = query;
  const isOfVat = rows.join() === "taxes" && only?.kind?.join() === "iva" && !only.matter && !value;
  if (!isOfVat || state !== "open" || time?.by !== "due" || !isOver(time)) return undefined;
  const isOpen = (by: "due" | "taxPeriod") =>
    run({ ...query, time: { ...time, by } }, rowsOf).rows.some(({ states }) => states.includes("open"));
  return !isOpen("due") && isOpen("taxPeriod") ? { ...query, time: { ...time, by: "taxPeriod" } } : undefined;
}

/** "La rata di luglio l'avevamo pagata?" In June nothing is known of this year's: the last one is meant. */
function lastSuchTime(query: Query, rowsOf: RowsOf): Query | undefined {
  const { rows, state, time } = query;
  const isToCome = time?.periods.every(({ from }) => from > todayUtc());
  if (rows.join() !== "taxes" || state !== "paid" || !isToCome || run(query, rowsOf).rows.length > 0) return undefined;
  return { ...query, time: { ...time!, periods: time!.periods.map((period) => yearsLater(period, -1)) } };
}

/** "Abbiamo pagato gli stipendi?", "quanto è costata la tredicesima?" What no bill is about is told by what was paid. */
export function paidInJournal(
  { rows, state, only, time, ...query }: Query,
  found: Found,
  rowsOf: RowsOf,
): Query | undefined {
  // Wages that were posted say nothing of whether they are paid.
  const isBilled = ({ states }: Row) => !state || states.length > 0;
  const isOfThing = rows.join() === "purchases" && only?.matter && (!state || state === "paid");
  if (!isOfThing || found.rows.some(isBilled) || run({ rows, only, ask: "amount" }, rowsOf).rows.some(isBilled)) return;
  // "Gli stipendi di ottobre" may be paid in November.
  const by = state ? "taxPeriod" : "own";
  const paid: Query = {
    ...query,
    rows: ["payments"],
    only,
    ...(state && { state }),
    ...(time && { time: { ...time, by } }),
  };
  // What is posted and has no payment of that name may be paid with a form: then nothing is known, which is no "no".
  return found.rows.length > 0 || run(paid, rowsOf).rows.length > 0 ? paid : undefined;
}

/** "Verdevivo ha mandato le fatture di dicembre?" A firm that has asked for them waits for its client, not for the exchange. */
function papersOf({ rows, state, ask, only, time }: Query, _: RowsOf, { firmClients }: AiContext): Query | undefined {
  const isOfClient = firmClients > 1 && only?.company?.length === 1 && !only.party && !only.document;
  const isSent = state === "sent" && ask === "whether" && rows.every((one) => one === "sales");
  if (!isOfClient || !isSent) return undefined;
  const papers = { company: only.company, matter: ["fatture"] };
  return { rows: ["requests"], state: "done", ask, only: papers, ...(time && { time: { ...time, by: "taxPeriod" } }) };
}

/** "Ho pagato l'IRAP a luglio?" It may have been due in June. What is no tax of the calendar any more is told by its form. */
function paidByForms(query: Query, rowsOf: RowsOf): Query[] {
  const { rows, state, ask, only, time } = query;
  const isOfForms = only?.kind?.every((kind) => paidByForm.has(kind)) && !only.matter;
  const isAsked = rows.join() === "taxes" && state === "paid" && (ask === "whether" || ask === "when");
  if (!isAsked || run(query, rowsOf).rows.length > 0) return [];
  const paidThen: Query = { ...query, ...(time && { time: { ...time, by: "own" } }) };
  return isOfForms ? [paidThen, { ...paidThen, rows: ["payments"] }] : [paidThen];
}

/**
 * "La ritenuta dell'avvocato, quella della fattura di novembre?" It is owed in the month after his payment, but called by
 * the month of that, or of his invoice.
 */
function withheldThen(query: Query, rowsOf: RowsOf): Query[] {
  const { rows, only, time } = query;
  const isOfFee = only?.matter?.[0] === billedFee;
  const isWithheld = rows.join() === "taxes" && only?.kind?.join() === "ritenute" && !only.document;
  if (!isWithheld || !time || time.by === "standing") return [];
  // "E le ritenute di gennaio?" Where none fell due then, those of its month are told, without a yes or no.
  if (time.by === "due" && !isOfFee)
    return query.state === "paid" && !only.party && run(query, rowsOf).rows.every(isNothing)
      ? [{ ...query, state: undefined, ask: "overview", time: { ...time, by: "taxPeriod" } }]
      : [];
  const isIn = (day: string | undefined) => time.periods.some((period) => isWithin(period, day));
  // What fell due then was withheld before: of somebody it is another one.
  const isThen = ({ taxPeriod, dueDate }: Row) =>
    time.by !== "taxPeriod" || isIn(taxPeriod?.from) || (!only.party && isIn(dueDate));
  const known = only.party ? query : { ...query, state: undefined };
  if (!isOfFee && run(known, rowsOf).rows.some(isThen)) return [];
  const fees = (rowsOf("taxes") ?? []).flatMap((row) => row.fees ?? []);
  const his = fees.filter(({ partyId = "" }) => only.party?.includes(partyId) ?? true);
  // After last year "la parcella di giugno" may be that of this one.
  const ways = isOfFee
    ? [({ billedOn }: Row) => billedOn, ({ billedOn }: Row) => billedOn && monthsFrom(billedOn, -12)]
    : [({ date }: Row) => date, ({ billedOn }: Row) => billedOn];
  return ways.flatMap((dayOf) => {
    const document = his.flatMap((one) => (isIn(dayOf(one)) && one.documentId) || []);
    return document.length > 0 ? [{ ...query, time: undefined, only: { ...only, matter: undefined, document } }] : [];
  });
}

/** "Quando si pagano le tasse del 2025?", "quando scade il saldo IRES?" Those on the income of a year fall due in the next one. */
export function onIncomeOf({ rows, state, ask, only, time }: Query, rowsOf: RowsOf): Query | undefined {
  const [{ from, to } = { from: "", to: "" }] = time?.periods ?? [];
  const isOfYear = time?.by === "taxPeriod" && isWholeYear({ from, to });
  const isOfBalance = only?.matter?.join() === "saldo" && !time && state !== "paid";
  const isOfIncome = only?.kind?.every((one) => ofIncome.has(one)) ?? true;
  if (rows.join() !== "taxes" || ask !== "when" || !(isOfBalance || (isOfYear && isOfIncome && !only?.matter)))
    return undefined;
  if (isOfBalance && run({ rows, state: "open", ask: "amount", only }, rowsOf).rows.length > 0) return undefined;
  const last = isOfBalance ? Number(monthsAfter(todayUtc(), -6).slice(0, 4)) : Number(from.slice(0, 4));
  const due: Query["time"] = { periods: [yearOf(last + 1)], by: "due" };
  return { rows, ask, only: { ...only, kind: incomeTaxes }, time: due };
}

/** Nobody owes the State under a customer's or a supplier's name: that is the VAT, or what is withheld, on his invoices. */
function onInvoices({ rows, only = {}, state, ask, time, value, first }: Query, rowsOf: RowsOf): Query[] {
  const { party } = only;
  const kind = only.kind?.join();
  if (!party || rows.join() !== "taxes" || value || (ask !== "amount" && ask !== "when")) return [];
  const onSales: Query = { rows: ["sales"], ask: "amount", only: { ...only, kind: undefined } };
  const onPurchases: Query = { ...onSales, rows: ["purchases"] };
  if (kind === "iva" && ask === "amount")
    return [onSales, onPurchases].map((one) => ({ ...one, value: "vat", ...(time && { time }) }));
  if (kind !== "ritenute" || (state && state !== "open")) return [];
  const withheld: Query = { ...onPurchases, value: "withheld" };
  // "La ritenuta sull'ultima di Zorzi" is known before it is owed.
  if (ask === "amount" && first?.which === "last") return [{ ...withheld, first }];
  // "Quanto è costato l'anno scorso?" - "e le ritenute?" Those on the bills of that year, whenever they are owed.
  if (ask === "amount" && !state && time?.by === "own" && time.periods.every(isWholeYear))
    return [{ ...withheld, time }];
  // Once he is paid, what was withheld from him is owed.
  if (run({ rows, only, ask: "amount", ...(time && !state ? { time } : { state: "open" }) }, rowsOf).rows.length > 0)
    return [];
  const last: Query = {
    ...withheld,
    ...(time ? { time: { ...time, by: "own" } } : { first: { which: "last", of: "date" } }),
  };
  return [{ ...withheld, state: "open" }, ...(ask === "when" ? [] : [last])];
}

/** "Quella delle suore l'ho mandata?" An old invoice has the word, but its customer is meant, and what he has got since. */
export function lastOfThem({ only, time, ...query }: Query, rowsOf: RowsOf): Query | undefined {
  const { rows, state, ask } = query;
  const isOfOne = ask === "whether" && (state === "sent" || state === "paid") && rows.join() === "sales";
  // Words that the list knows have others beside them: they are things.
  if (!isOfOne || only?.matter?.length !== 1 || only.party || only.document || time) return undefined;
  const found = run({ rows, only, ask: "amount", time: ever }, rowsOf).rows;
  const parties = [...new Set(found.map(({ partyId }) => partyId))];
  const isOld = found.every(({ date = "" }) => date < addDaysIso(todayUtc(), -90));
  return parties[0] && parties.length === 1 && isOld ? { ...query, only: { party: [parties[0]] } } : undefined;
}

type Elsewhere = (query: Query, rowsOf: RowsOf, context: AiContext) => Query | Query[] | undefined;

const places: readonly Elsewhere[] = [
  movesOf,
  advanceOf,
  partPaymentOf,
  nextSuchTime,
  stillOwedOfThen,
  lastSuchTime,
  withheldThen,
  onIncomeOf,
  paidByForms,
  papersOf,
  onInvoices,
  lastOfThem,
  onOtherSide,
];

/** The first place where there is anything. */
export function toldElsewhere(query: Query, rowsOf: RowsOf, context: AiContext): Query | undefined {
  return places
    .flatMap((place) => place(query, rowsOf, context) ?? [])
    .find((other) => run(other, rowsOf).rows.length > 0);
}
