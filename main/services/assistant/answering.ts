import type { Counterparty } from "../../../shared/contracts";
import { addDaysIso, latest, monthLabel, monthsAfter, taxDueDate, todayUtc } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { descending } from "../../../shared/lists";
import { exceeds, roundMoney } from "../../../shared/money";
import { remembered } from "../../../shared/remember";
import type { AiContext } from "./context";
import { speaksOf } from "./executor/matching";
import { type Found, isForgotten, isNothing, type RowsOf, run, yearOf, yearsLater } from "./executor/run";
import { asksForDocuments, asksForTotal, sumOf } from "./executor/worth";
import { meantInstead } from "./meant";
import {
  billedFor,
  ever,
  incomeTaxes,
  type Kind,
  movedForAll,
  type Period,
  type Query,
  type QueryFilter,
  type Row,
  type RowKind,
  times,
  toBeSolved,
} from "./query";
import { asOfDay } from "./rows/past";
import { moneyOfDay } from "./rows/registers";
import { isClosed, sources } from "./rows/rows";
import { dutyKinds } from "./rows/taxes";
import { createBalanceAnalysisAnswer } from "./specialist/balance";
import { formatIsoDate } from "./text";
import { fixedContributions } from "./writer/contributions";
import { figureText } from "./writer/figures";
import { earnedBeforeTaxes, flatRateTaxes } from "./writer/flat-rate";
import { habitOf, nextOfRegular, usualDelay } from "./writer/habit";
import { companyName, listed, partyNames } from "./writer/labels";
import { lastVatAdvance } from "./writer/last-advance";
import { withoutAny } from "./writer/missing";
import { reasonsOf, vatOn } from "./writer/reasons";
import { listOf, rowLine } from "./writer/rows";
import { shareOf } from "./writer/share";
import { namedIn, type Told, tell } from "./writer/tell";
import { withoutVatAdvance } from "./writer/vat-advance";
import { creditOrigin } from "./writer/vat-credit";

// From a query to its answer.

/** Each source is gathered once for a question, however often the reader looks whether there is anything of what it asks. */
const rowsIn = remembered((context: AiContext): RowsOf => {
  const known = new Map<string, Row[] | undefined>();
  return (rows, time) => {
    const day = time?.periods.at(-1)?.to || todayUtc();
    // "Quanto avevamo in banca il 30 giugno?" Beside what was due then it is told as it stands today.
    const isOfPast = time?.by === "standing" || (rows === "money" && time?.by === "own" && day < todayUtc());
    const key = isOfPast ? `${rows} ${day}` : rows;
    if (!known.has(key))
      known.set(key, isClosed(rows, context) ? undefined : rowsOn(rows, context, isOfPast ? day : undefined));
    return known.get(key);
  };
});

function rowsOn(rows: RowKind, context: AiContext, day: string | undefined): Row[] {
  if (day && rows === "money") return moneyOfDay(context, day);
  const own = sources[rows].rows(context);
  return day ? asOfDay(own, day, context) : own;
}

export function answerQuery(asked: Query, context: AiContext): Told {
  const said = ofOneAlone(asPayments(withUsualState(ofEarnings(ofPaidForm(ofLastTime(asked))))), context);
  const [company, ...companies] = said.only?.company ?? [];
  // Where no client is of a kind, nobody is asked about.
  const isOfOne = company && companies.length === 0 && context.companyCount > 1 && context.companies.has(company);
  const own = isOfOne ? context.ofClient(company) : context;
  const rowsOf = rowsIn(own);
  const query = withPayee(said, rowsOf);
  const such = ofSuchCompanies(query, rowsOf);
  if (such) return answerQuery(such, context);
  const withheld = withoutAny(query, rowsOf, own) ?? withheldOncePaid(query, rowsOf, own);
  if (withheld) return withheld;
  const standing = standingOf(query, rowsOf, own);
  if (standing) return standing;
  const advance = lastVatAdvance(query, rowsOf, own) ?? withheldFromWhom(query, rowsOf, own);
  if (advance) return advance;
  if (query.ask === "overview") return overview(query, rowsOf, own);
  if (query.against && "limit" in query.against) return againstLimit(query, query.against.limit, rowsOf, own);
  const divided = byPartyOf(query) ?? oneByOne(query, rowsOf, context);
  if (divided) return answerQuery(divided, context);
  if (query.amounts) return reasonsOf(query, rowsOf, own);
  const credit = creditOrigin(query, rowsOf, own);
  if (credit) return credit;
  const vat = vatOn(query, rowsOf, own);
  if (vat) return vat;
  if (query.value === "share") return shareOf(query, rowsOf, own);
  // "La fattura di Rossi perché non va?"
  const isOfTrouble = query.ask === "why" && !query.state && !query.against && query.rows.join() === "sales";
  const isRefused = isOfTrouble && run({ ...query, state: "refused", ask: "amount" }, rowsOf).rows.length > 0;
  const onIncome = onIncomeOf(query);
  const others = [
    isRefused ? { ...query, state: "refused" as const } : undefined,
    movesOf(query, rowsOf),
    advanceOf(query),
    partPaymentOf(query, rowsOf),
    nextSuchTime(query, rowsOf),
    onIncome,
    paidByForms(query, rowsOf),
    papersOf(query, context),
    ...onInvoices(query, rowsOf, context),
    lastOfThem(query, rowsOf),
    onOtherSide(query, rowsOf, context),
  ];
  const other = others.find((one) => one && run(one, rowsOf).rows.length > 0);
  if (other) return answerQuery(other, context);
  // Of this year's income nobody knows yet what is owed.
  const [year] = onIncome?.time?.periods ?? [];
  if (year) return { text: balanceDay(Number(year.to.slice(0, 4))), named: {}, actions: [] };
  const next = nextInvoice(query, own);
  if (next) return { text: next, named: {}, actions: [] };
  const habit = habitOf(query, rowsOf, own) ?? usualDelay(query, rowsOf, own);
  if (habit) return habit;
  const found = run(byCompany(query, own), rowsOf);
  const unbilled = paidInJournal(query, found, rowsOf);
  if (unbilled) return answerQuery(unbilled, context);
  const told = withEstimate(query, found, own);
  const answer = told.isEmpty ? (instead(told, query, own, rowsOf) ?? told) : withCosts(told, found, rowsOf);
  return withDueFromCustomers(answer, found, rowsOf, own);
}

/** "Quale azienda fattura di più?" of a single one, or of somebody who is named: nobody is ranked alone. */
function ofOneAlone({ per, first, ...query }: Query, { companies, customers }: AiContext): Query {
  const { company = [...companies.keys()], party = [] } = query.only ?? {};
  const isAlone =
    per === "company" ? company.length === 1 : per === "party" && partyNames(party, { customers }).length === 1;
  const isBound = (query.atLeast ?? query.atMost) !== undefined;
  // Of whom it is asked since when he hasn't bought, the group tells it.
  if (!isAlone || isBound || first?.of === "date") return { ...query, ...(per && { per }), ...(first && { first }) };
  return { ...query, ...(first?.of === "days" && { first }) };
}

/** "Perché a settembre ho venduto così tanto?" No document is meant: it is told by who bought most. */
function byPartyOf({ amounts, ...query }: Query): Query | undefined {
  const { ask, time, only, rows, state } = query;
  const isOfTime = time?.by === "own" && !only?.party && !only?.document && !only?.without && !state;
  const isOfSum = ask === "why" && amounts?.length === 0 && isOfTime && rows.length === 1;
  return isOfSum ? { ...query, ask: "amount", per: "party", first: { which: "most", of: "amount" } } : undefined;
}

/** "Luce e telefono quanto fanno?", "quanto devono Rossi e Bianchi?" Each is told by itself, and the sum. */
function oneByOne(query: Query, rowsOf: RowsOf, context: AiContext): Query | undefined {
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

/** "Come mai ho guadagnato cosi poco?" is told by what was spent most on. */
function withCosts(told: Told, { query }: Found, rowsOf: RowsOf): Told {
  const { rows, ask, only, time, per, against } = query;
  if (ask !== "why" || rows.join() !== "result" || per || against) return told;
  const first = { which: "most", of: "amount" } as const;
  const { groups } = run({ rows: ["purchases"], ask: "amount", only, time, per: "account", first }, rowsOf);
  const costs = groups.slice(0, 3).map(({ key, amount }) => `${key} ${formatEuro(amount)}`);
  return costs.length > 0 ? { ...told, text: `I costi più alti: ${listed(costs)}.\n${told.text}` } : told;
}

/** "Oggi scade qualcosa?" What customers have to pay then falls due as well, and comes first where there is nothing else. */
function withDueFromCustomers(told: Told, { query, rows }: Found, rowsOf: RowsOf, context: AiContext): Told {
  const { state, time, only, per, value } = query;
  const isOfAll = query.rows.includes("purchases") && query.rows.includes("taxes") && query.rows.length === 2;
  const isOfDue = isOfAll && state === "open" && time?.by === "due" && !value && !per;
  const isOfAnybody = Object.entries(only ?? {}).every(([part, said]) => part === "company" || !said?.length);
  // "Pagamenti di ottobre" in November is asked of what he had to pay.
  const isOver = query.ask === "amount" && time?.periods.every(({ to }) => to !== "" && to < todayUtc());
  if (!isOfDue || !isOfAnybody || isOver || context.companyCount > 1) return told;
  const due = run({ rows: ["sales"], state, time, ask: "amount", ...(only && { only }) }, rowsOf);
  if (due.rows.length === 0) return told;
  const { text, named, actions } = tell({ ...due, arrears: [], apart: [] }, context);
  if (!rows.every(isNothing)) return { ...told, text: `${told.text}\n${text.split("\n")[0]}` };
  const [, ...others] = told.text.split("\n");
  return { text: [`Nulla da pagare. ${text}`, ...others].join("\n"), named, actions };
}

/** What is told where a query comes to nothing, as far as it may have meant something else. */
function instead(told: Told, query: Query, context: AiContext, rowsOf: RowsOf): Told | undefined {
  const { rows, state, only = {}, time } = query;
  const lines = (found: readonly Row[]) => found.map((row) => rowLine(row, context)).join("; ");
  const next = nextOfRegular(query, rowsOf, context) ?? asVerdict(query, rowsOf, context);
  if (next) return next;
  if (rows[0] === "requests" && state === "open") {
    const arrived = run({ ...query, state: "done", ask: "amount", per: undefined }, rowsOf).rows;
    if (arrived.length > 0) return { ...told, text: `Non manca nulla. ${lines(arrived)}.`, isEmpty: false };
  }
  const isOfAdvance = only.kind?.join() === "iva" && only.matter?.[0] === "acconto" && state !== "paid";
  const none = isOfAdvance ? withoutVatAdvance(context) : undefined;
  if (none) return { ...told, text: none, isEmpty: false };
  // "Siamo a debito o a credito di IVA?"
  if (query.value === "credit") {
    const ofRest: Query = { ...query, value: undefined, state: "open", ask: "amount" };
    const owed = answerQuery(ofRest, context);
    // "Ottobre, IVA a debito e a credito?"
    const [row, ...others] = run(ofRest, rowsOf).rows;
    const madeUp = row?.reason && others.length === 0 ? ` ${row.title}: ${row.reason}.` : "";
    return { ...owed, text: `Nessun credito IVA.${madeUp} ${owed.text}` };
  }
  for (const rule of meantInstead) {
    const meant = rule(query, rowsOf, context) || undefined;
    const answer = meant && answerQuery(meant.query, context);
    if (answer && !answer.isEmpty)
      return { ...answer, text: meant.said?.(answer.text, told.text.split("\n")[0]!) ?? answer.text };
  }
  // "Quanta IVA devo per il terzo trimestre?" What was due and is paid is no nothing.
  const isOfNone = rows[0] === "taxes" && state === "open" && time && !told.named.company?.length;
  const paid = isOfNone ? run({ ...query, state: "paid" }, rowsOf).rows.filter((row) => !isNothing(row)) : [];
  const paidInAll = paid.length > 1 ? `${formatEuro(sumOf(paid, { state: "paid" }))}: ` : "";
  if (paid.length > 0) return { ...told, text: `Già versato: ${paidInAll}${lines(paid.slice(0, 5))}.`, isEmpty: false };
  // "Il comune ha pagato la 10?" - that one is somebody else's.
  const { party, ...unowned } = only;
  const others = party && only.document ? run({ ...query, only: unowned, state: undefined }, rowsOf).rows : [];
  if (others.length > 0) return { ...told, text: `È di un altro: ${lines(others)}.` };
  return besideEachOther(query, rowsOf, context) ?? withoutWord(told, query, context);
}

/** That nothing speaks of a word which the list doesn't know is no finding: what there is without it stands beside. */
function withoutWord(told: Told, query: Query, context: AiContext): Told | undefined {
  const { matter: [word, ...more] = [], things: _, ...besides } = query.only ?? {};
  const { party, company, document } = besides;
  const isOfRest = query.state === "open" || query.state === "late";
  const isMeant = party || (more.length === 0 && (company || document || isOfRest));
  if (!word || word === "acconto" || told.named.company?.length || !isMeant) return undefined;
  const whole = answerQuery({ ...query, only: besides }, context);
  if (whole.isEmpty) return undefined;
  // "Quanto abbiamo speso di gasolio?" - "e da Malchiodi?" He sells tyres.
  const isOfAmount = query.ask === "amount" || query.ask === "number" || !party;
  const text = isOfAmount
    ? `Di "${word}" non risulta nulla. Senza guardare a questo: ${whole.text}`
    : `${whole.text}\nI documenti non nominano "${word}": ho guardato tutti quelli che ci sono.`;
  return { ...(party ? whole : told), text };
}

/**
 * "Luce e telefono quanto fanno?" Electricity may have been taken for its supplier, who sells no telephone: each is told by
 * itself, and the sum.
 */
function besideEachOther(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, only = {} } = query;
  const { party, matter, things, ...besides } = only;
  if (!party || !matter || !asksForTotal(query) || rows.join() !== "purchases") return undefined;
  const thing = run({ ...query, only: { ...besides, matter, ...(things && { things }) } }, rowsOf);
  const { time } = thing.query;
  const ofParty = run({ ...query, only: { ...besides, party }, ...(time && { time }) }, rowsOf);
  if (thing.rows.length === 0 || ofParty.rows.length === 0) return undefined;
  const all = [...ofParty.rows, ...thing.rows];
  const [own, other] = [ofParty, thing].map(
    (found) => tell({ ...found, bills: undefined }, context).text.split("\n")[0],
  );
  return {
    text: [own, other, `Insieme: ${figureText(all, query)}.`].join("\n"),
    named: namedIn(all),
    actions: [],
  };
}

/** "Quali trimestrali devono l'IVA?" Only companies are told apart by such kinds: then it is asked of those. */
function ofSuchCompanies({ only, ...query }: Query, rowsOf: RowsOf): Query | undefined {
  const { kind = [], company } = only ?? {};
  const said = kind.filter((one) => sources.companies.kinds.includes(one));
  if (said.length === 0 || query.rows[0] === "companies") return undefined;
  const { rows } = run({ rows: ["companies"], only: { company, kind: said }, ask: "number" }, rowsOf);
  const named = kind.filter((one) => !said.includes(one));
  // It is VAT that is paid every month or every three.
  const isOfVat = named.length === 0 && query.rows[0] === "taxes" && said.some((one) => /^(?:mens|trimestr)/.test(one));
  const others: Kind[] = isOfVat ? ["iva"] : named;
  const such = rows.map(({ companyId }) => companyId);
  return { ...query, only: { ...only, kind: others, company: such.length > 0 ? such : ["nessuna"] } };
}

const ofIncome = new Set<Kind>([...incomeTaxes, "redditi", "inps"]);

/** What can be said of a tax before anybody has worked it out: that of the flat rate, and the instalments of INPS. */
function estimateOf({ only = {}, time }: Query, context: AiContext): string | undefined {
  const { kind, matter } = only;
  const [company] = context.companies.values();
  if (kind?.join() === "inps" && company?.inpsManagement !== "gestione_separata") return fixedContributions(context);
  const isOfIncome = kind ? kind.every((one) => ofIncome.has(one)) : !matter;
  const year = time?.by === "taxPeriod" ? Number(time.periods[0]?.to.slice(0, 4)) || undefined : undefined;
  if (!isOfIncome) return undefined;
  const ofFlatRate = flatRateTaxes(context, time?.by === "due", year);
  if (ofFlatRate || !kind || kind.join() === "inps") return ofFlatRate;
  // Until its balance is paid in June, the year before is asked about.
  const last = year ?? Number(monthsAfter(todayUtc(), -6).slice(0, 4));
  const earned = earnedBeforeTaxes(context, last);
  const day = formatIsoDate(taxDueDate(`${last + 1}-06-30`));
  return earned && `${earned[0]!.toUpperCase()}${earned.slice(1)} Il saldo, tolti gli acconti, si paga il ${day}.`;
}

const isWholeYear = ({ from, to }: Period) => from.endsWith("-01-01") && to === `${from.slice(0, 4)}-12-31`;

/** An estimate stands before the deadlines that it is for. */
function withEstimate(query: Query, found: Found, context: AiContext): Told {
  const told = tell(found, context);
  const { rows, state, ask, only = {}, value, time } = query;
  const isOfInps = only.kind?.join() === "inps";
  // "L'INPS è già compresa?" is asked where nothing was paid of it.
  const isOfNone = found.rows.length === 0 && isOfInps && state !== "late" && !time;
  const areTaxes = (found.rows.length > 0 ? found.rows.map((row) => row.rows) : rows).every((one) => one === "taxes");
  const isOfRest = areTaxes && (!state || state === "open") && ask !== "whether";
  const isAsked = (isOfNone || isOfRest) && !value;
  // What is known of INPS tells nothing of the taxes on the income.
  const isUnknown = found.rows.every(({ left, kind }) => left === undefined || (!isOfInps && kind.includes("inps")));
  // "Scadenze di febbraio?" Nothing is paid on the income then.
  const isOfDue = time?.by === "due" && !time.periods.some(isWholeYear);
  const kinds = [...(only.kind ?? []), ...found.rows.flatMap(({ kind }) => kind)];
  const isOnIncome = isOfInps || kinds.some((kind) => incomeTaxes.includes(kind));
  const estimate = isAsked && isUnknown && (isOnIncome || !isOfDue) ? estimateOf(query, context) : undefined;
  // Without a date the rule tells the next one.
  if (!estimate || (ask === "when" && found.rows.length === 0)) return told;
  // "Che scadenze ho nei prossimi mesi?" asks for days, too.
  const isOfDays = ask === "when" || rows.length > 1;
  const parts = found.rows.length === 0 ? [estimate] : isOfDays ? [told.text, estimate] : [estimate, told.text];
  return { ...told, text: parts.join("\n"), isEmpty: false };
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
function advanceOf({ rows, state, ask, only, ...query }: Query): Query | undefined {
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
  const isLongOver = time?.periods.every(({ to }) => to && to < addDaysIso(todayUtc(), -183));
  if (!isOfTax || !isLongOver) return undefined;
  if (run({ ...query, time }, rowsOf).rows.some(({ states }) => states.includes("open"))) return undefined;
  const periods = time.periods.map((period) => yearsLater(period, 1));
  return { ...query, time: { ...time, periods } };
}

/** "Abbiamo pagato gli stipendi?", "quanto è costata la tredicesima?" What no bill is about is told by what was paid. */
function paidInJournal({ rows, state, only, time, ...query }: Query, found: Found, rowsOf: RowsOf): Query | undefined {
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
function papersOf({ rows, state, ask, only, time }: Query, { firmClients }: AiContext): Query | undefined {
  const isOfClient = firmClients > 1 && only?.company?.length === 1 && !only.party && !only.document;
  const isSent = state === "sent" && ask === "whether" && rows.every((one) => one === "sales");
  if (!isOfClient || !isSent) return undefined;
  const papers = { company: only.company, matter: ["fatture"] };
  return { rows: ["requests"], state: "done", ask, only: papers, ...(time && { time: { ...time, by: "taxPeriod" } }) };
}

/** "La ritenuta del commercialista": whoever is called by what he does is the one from whom something was withheld. */
function withPayee({ only, ...query }: Query, rowsOf: RowsOf): Query {
  const isOfTrade = query.rows.join() === "taxes" && only?.kind?.join() === "ritenute" && only.matter && !only.party;
  const billed: Query = { rows: ["purchases"], ask: "amount", value: "withheld", only: { ...only, kind: undefined } };
  const found = isOfTrade ? run({ ...billed, time: ever }, rowsOf).rows : [];
  // Lawyer and accountant may stand on one account.
  const isCalled = ({ partyName, fields }: Row) => speaksOf(only!.matter!, `${partyName} ${fields?.purpose}`);
  const party = [...new Set(found.filter(isCalled).flatMap(({ partyId }) => partyId ?? []))];
  return { ...query, ...(only && { only: party.length > 0 ? { ...only, party, matter: undefined } : only }) };
}

/**
 * "Tasse scadute?", "INPS versata nel 2026?" Where nothing is late, or nothing was paid, it is told whether that is so, and
 * what there is instead.
 */
function asVerdict(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, state, ask, only, time, value, first, atLeast, atMost } = query;
  // That none is above 1.000 euro says nothing of the others.
  if ((ask !== "amount" && ask !== "number") || value || first || atLeast || atMost) return undefined;
  const isOfForms = rows.join() === "payments" && !state && only?.kind?.every((kind) => paidByForm.has(kind));
  const isOfLate = rows.join() === "taxes" && state === "late";
  if (!isOfForms && !isOfLate) return undefined;
  const { rows: found, nearest, closed } = run(query, rowsOf);
  if (found.length > 0 || nearest || closed.length > 0) return undefined;
  const whether: Query = {
    ...{ rows: ["taxes"], state: isOfLate ? "late" : "paid", ask: "whether" },
    ...(only && { only }),
    ...(time && { time: { ...time, by: isOfLate ? time.by : "due" } }),
  };
  const such = run(whether, rowsOf);
  if (isOfLate && such.rows.length === 0 && !such.apart.some(isForgotten)) {
    const next = run({ ...whether, state: "open", ask: "amount", first: { which: "next", of: "date" } }, rowsOf).rows;
    const lines = next.slice(0, 5).map((row) => rowLine(row, context));
    const text = `Nessun ritardo. Il prossimo: ${lines.join("; ")}.`;
    return next.length > 0 ? { text, named: namedIn(next), actions: [], isEmpty: false } : undefined;
  }
  if (such.rows.every(isNothing)) return undefined;
  // Of what has no amount nobody knows whether it was paid.
  const isOfUnknown = isOfLate && such.rows.every(isForgotten);
  const told = isOfUnknown
    ? tell({ ...such, query: { ...such.query, ask }, holds: undefined }, context)
    : answerQuery(whether, context);
  const text = [
    told.text.replace(/^No\. /, "Nessun versamento registrato. "),
    isOfUnknown && "Da controllare: i dati non dicono se sono stati pagati.",
    only?.kind?.join() === "inps" && fixedContributions(context),
  ];
  return { ...told, text: text.filter(Boolean).join("\n"), isEmpty: false };
}

/** "Quando si pagano le tasse del 2025?", "quando scade il saldo IRES?" Those on the income of a year fall due in the next one. */
function onIncomeOf({ rows, ask, only, time }: Query): Query | undefined {
  const [{ from, to } = { from: "", to: "" }] = time?.periods ?? [];
  const isOfYear = time?.by === "taxPeriod" && from.endsWith("01-01") && to === `${from.slice(0, 4)}-12-31`;
  const isOfBalance = only?.matter?.join() === "saldo" && !time;
  const isOfIncome = only?.kind?.every((one) => ofIncome.has(one)) ?? true;
  if (rows.join() !== "taxes" || ask !== "when" || !(isOfBalance || (isOfYear && isOfIncome && !only?.matter)))
    return undefined;
  const last = isOfBalance ? Number(monthsAfter(todayUtc(), -6).slice(0, 4)) : Number(from.slice(0, 4));
  const due: Query["time"] = { periods: [yearOf(last + 1)], by: "due" };
  return { rows, ask, only: { ...only, kind: incomeTaxes }, time: due };
}

function balanceDay(year: number): string {
  const day = formatIsoDate(taxDueDate(`${year}-06-30`));
  return `${day}: saldo del ${year - 1}, con il primo acconto del ${year}. L'importo lo dice la dichiarazione.`;
}

/** Nobody owes the State under a customer's or a supplier's name: that is the VAT, or what is withheld, on his invoices. */
function onInvoices(
  { rows, only = {}, state, ask, time, value, first }: Query,
  rowsOf: RowsOf,
  _context: AiContext,
): Query[] {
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
  const isOfYear = time?.by === "own" && time.periods.every(({ from, to }) => /01-01$/.test(from) && /12-31$/.test(to));
  if (ask === "amount" && !state && isOfYear) return [{ ...withheld, time }];
  // Once he is paid, what was withheld from him is owed.
  if (run({ rows, only, state: "open", ask: "amount" }, rowsOf).rows.length > 0) return [];
  const last: Query = {
    ...withheld,
    ...(time ? { time: { ...time, by: "own" } } : { first: { which: "last", of: "date" } }),
  };
  return [{ ...withheld, state: "open" }, ...(ask === "when" ? [] : [last])];
}

/** "Quella delle suore l'ho mandata?" An old invoice has the word, but its customer is meant, and what he has got since. */
function lastOfThem({ only, time, ...query }: Query, rowsOf: RowsOf): Query | undefined {
  const { rows, state, ask } = query;
  const isOfOne = ask === "whether" && (state === "sent" || state === "paid") && rows.join() === "sales";
  // Words that the list knows have others beside them: they are things.
  if (!isOfOne || only?.matter?.length !== 1 || only.party || only.document || time) return undefined;
  const found = run({ rows, only, ask: "amount", time: ever }, rowsOf).rows;
  const parties = [...new Set(found.map(({ partyId }) => partyId))];
  const isOld = found.every(({ date = "" }) => date < addDaysIso(todayUtc(), -90));
  return parties[0] && parties.length === 1 && isOld ? { ...query, only: { party: [parties[0]] } } : undefined;
}

/**
 * "La ritenuta del notaio quando la verso?", "quant'è?" That on a bill which isn't paid yet is owed in the month after its
 * payment.
 */
function withheldOncePaid(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, ask, only, time, state, first } = query;
  const isOfAll = ask === "when" || (ask === "amount" && state === "open" && first?.which !== "last");
  const isAsked = rows.join() === "taxes" && only?.kind?.join() === "ritenute" && isOfAll && !time;
  if (!isAsked || !only?.party) return undefined;
  const bills: Query = {
    rows: ["purchases"],
    state: "open",
    value: "withheld",
    only: { party: only.party },
    ask: "amount",
  };
  const open = run(bills, rowsOf).rows;
  // What was withheld from him before is owed earlier.
  const owed = run({ ...query, state: "open" }, rowsOf);
  if (open.length === 0 || (ask === "amount" && owed.rows.length === 0)) return undefined;
  const lines = open.map(({ title, partyName, withheld = 0, total, left = 0, dueDate = "" }) => {
    const month = latest([todayUtc(), dueDate])!.slice(0, 7);
    const day = formatIsoDate(taxDueDate(`${monthsAfter(month, 1)}-16`));
    const amount = formatEuro(roundMoney((withheld * left) / (total - withheld)));
    return `${day}, se la paghi in ${monthLabel(month)}: ritenuta di ${amount} su ${title}, ${partyName}.`;
  });
  const earlier = owed.rows.length > 0 ? [tell(owed, context).text] : [];
  return { text: [...earlier, ...lines].join("\n"), named: namedIn(open), actions: [] };
}

/** "A chi deve fare la CU?" Those from whom something was withheld in the year; until April, when it is sent, in the last one. */
function withheldFromWhom({ rows, ask, only, time, per }: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const kind = only?.kind?.join();
  const isOfNames = (Array.isArray(ask) && ask.join() === "party") || (kind === "cu" && per === "party");
  const isAsked = rows.join() === "taxes" && (kind === "ritenute" || kind === "cu") && isOfNames;
  const isOfTime = time?.periods.some(({ to }) => to !== "") === true;
  if (!isAsked || only?.party || (isOfTime && (kind === "cu" || time?.by === "due"))) return undefined;
  const year = yearOf(Number(monthsAfter(todayUtc(), -4).slice(0, 4)));
  const paid: Query = {
    ...{ rows: ["payments"], ask: "amount", value: "withheld", per: "party" },
    only: { ...only, kind: undefined },
    time: { periods: isOfTime ? time!.periods : [year], by: "own" },
  };
  const found = run(paid, rowsOf);
  const told = tell(found, context);
  // Who has to withhold nothing may mean what is withheld from him.
  if (found.groups.length === 0) return run({ rows, only, ask: "amount" }, rowsOf).rows.length > 0 ? told : undefined;
  const names = found.groups.map(({ rows: [row] }) => row!.partyName ?? "");
  return { ...told, text: `${listed(names)}.\n${told.text}` };
}

/** The next invoice is one that nobody has written yet: all that is known of it is its number. */
function nextInvoice({ rows, state, first, only }: Query, { nextInvoiceNumber }: AiContext): string | undefined {
  const isOfAny = !only || JSON.stringify(only) === '{"kind":["invoice"]}';
  const isOfNext = first?.which === "next" && !state && isOfAny && rows.every((one) => one === "sales");
  return isOfNext && nextInvoiceNumber
    ? `La prossima fattura avra il numero ${nextInvoiceNumber}/${todayUtc().slice(0, 4)}.`
    : undefined;
}

/** "Quanto ho guadagnato l'anno scorso?" - "e di tasse?" Of the time in which something was earned they are those on it. */
function ofEarnings({ only, time, ...query }: Query): Query {
  const isOfTime = time?.by === "own" && time.periods.every(({ to }) => to !== "");
  // What was paid then was paid whatever it was for.
  const isOfIncome = isOfTime && query.state !== "paid" && query.rows.join() === "taxes";
  return isOfIncome && !only?.kind && !only?.matter
    ? { ...query, only: { ...only, kind: incomeTaxes }, time: { ...time, by: "taxPeriod" } }
    : { ...query, ...(only && { only }), ...(time && { time }) };
}

const moves = new Set<RowKind>(["payments", "collections"]);

/** "F24 pagati a dicembre?" In April nothing was paid in the next one: the last one is meant. */
function ofLastTime({ time, ...query }: Query): Query {
  const { rows, state, ask, against } = query;
  const isOfMoves =
    !against && (state === "paid" || rows.every((one) => moves.has(one))) && ask !== "whether" && ask !== "when";
  if (!isOfMoves || !time?.periods.every(({ from }) => from > todayUtc())) return { ...query, ...(time && { time }) };
  const periods = time.periods.map((period) => yearsLater(period, -1));
  return { ...query, time: { ...time, periods } };
}

const standing = new Set<RowKind>(["taxes", "requests", "work"]);

/** This year, and until April the one before. */
function recentYears(): Period[] {
  const [year, month] = todayUtc().split("-").map(Number) as [number, number];
  return [...(month < 4 ? [yearOf(year - 1)] : []), yearOf(year)];
}

/** Of what is due one asks for what is still to be done, unless a state or a time that is over is said. "Today" has what waits until its evening. */
function withUsualState({ time: said, ...query }: Query): Query {
  const { rows, state, value, ask } = query;
  // "C'è altro da pagare quel giorno?" A single day isn't divided into days.
  const isOfDay = query.per === "day" && said?.periods.length === 1 && said.periods[0]!.from === said.periods[0]!.to;
  const per = isOfDay ? undefined : query.per;
  const isToday = said?.periods.every(({ from, to }) => from === to && to === todayUtc()) ?? true;
  const isWork = said && isToday && rows.every((one) => one === "work");
  const time = isWork ? { periods: [{ from: "", to: todayUtc() }], by: "due" as const } : said;
  const isToCome = !time || (time.by === "due" && time.periods.some(({ to }) => to >= todayUtc()));
  // "In che mese ho avuto più IVA?" What is paid counts, too.
  const isOfUsual = ask === "average" || (query.first?.of === "amount" && per !== undefined && per !== "company");
  // "IVA per trimestre" is asked of all quarters of the year.
  const isByTime = per !== undefined && times.has(per);
  const isOverTime = !state && !said && isByTime && !isOfUsual && rows.join() === "taxes";
  const isOpen =
    !state &&
    isToCome &&
    !isOverTime &&
    !value &&
    !isOfUsual &&
    !Array.isArray(ask) &&
    rows.every((one) => standing.has(one));
  // "In media quanta IVA pago?"
  const isOfMean = ask === "average" && state === "open" && rows.every((one) => one === "taxes");
  // "E il 770?" What is only handed in has no amount, but a day.
  const isOfDuty = ask === "amount" && !time && isOpen && query.only?.kind?.every((kind) => dutyKinds.has(kind));
  return {
    ...query,
    per,
    ...(time && { time }),
    ...(isOverTime && { time: { periods: recentYears(), by: "taxPeriod" } }),
    ...(isOpen && { state: "open" }),
    ...(isOfMean && { state: undefined }),
    ...(isOfDuty && { ask: "when" }),
    // "C'è una sanzione?" is answered by how much it is.
    ...(value === "lateCost" && ask === "whether" && { ask: "amount" }),
  };
}

/** "Abbiamo la ricevuta dell'F24 di agosto?" A form is called by the month in which it is paid, whatever it is for. */
function ofPaidForm(query: Query): Query {
  const { rows, state, only, time } = query;
  const isOfMonth =
    time?.by === "taxPeriod" && time.periods.every(({ from, to }) => from.slice(0, 7) === to.slice(0, 7));
  const isOfForm = rows.join() === "taxes" && state === "paid" && only?.kind?.join() === "f24";
  return isOfMonth && isOfForm ? { ...query, time: { ...time, by: "due" } } : query;
}

const paidByForm = new Set<Kind>(["f24", "iva", "ritenute", "inps", "inail"]);

/** What was paid of taxes in a time is told by the payments: December's advance is one of that year. */
function asPayments({ time, ...query }: Query): Query {
  const { rows, state, ask, only, value, against } = query;
  const isSum = (ask === "amount" || ask === "number" || ask === "average") && !value && !only?.matter && !against;
  const isOfForms = only?.kind?.every((kind) => paidByForm.has(kind)) ?? true;
  const isOfTaxes = rows.every((one) => one === "taxes") && state === "paid";
  if (!isSum || !isOfForms || !isOfTaxes || time?.by === "taxPeriod") return { ...query, ...(time && { time }) };
  return {
    ...query,
    ...{ rows: ["payments"], state: undefined, only: { kind: ["f24"], ...only } },
    ...(time && { time: { ...time, by: "own" } }),
  };
}

/** "La rata INPS di agosto l'abbiamo pagata?" What is no tax of the calendar any more is told by its form. */
function paidByForms(query: Query, rowsOf: RowsOf): Query | undefined {
  const { rows, state, ask, only, time } = query;
  const isOfForms = only?.kind?.every((kind) => paidByForm.has(kind)) && !only.matter;
  const isAsked = rows.join() === "taxes" && state === "paid" && (ask === "whether" || ask === "when");
  if (!isAsked || !isOfForms || run(query, rowsOf).rows.length > 0) return undefined;
  return { ...query, rows: ["payments"], ...(time && { time: { ...time, by: "own" } }) };
}

/** Who works for several hears of each what adds up to the total. */
function byCompany(query: Query, { companyCount }: AiContext): Query {
  const { rows, ask, per, first, only, atLeast, atMost } = query;
  const isTotal = (ask === "amount" || ask === "number") && !per && !first && !atLeast && !atMost;
  // "Cosa ho di urgente?" wants the things themselves.
  const isOfThings = rows.every((one) => one === "companies" || (one === "work" && ask === "amount" && !only?.kind));
  const isOfOne = only?.party?.length || only?.document?.length || isOfThings;
  // "Quante fatture hanno emesso i miei clienti?"
  const isOfNumber = asksForDocuments(query);
  return companyCount > 1 && isTotal && !isOfOne
    ? { ...query, ask: isOfNumber ? "number" : "amount", per: "company" }
    : query;
}

// How somebody, or the company itself, stands

type Part = Pick<Query, "rows" | "state">;

const ofParty: Part[] = [
  { rows: ["sales"], state: "open" },
  { rows: ["purchases"], state: "open" },
  { rows: ["purchases"] },
  { rows: ["collections"] },
  { rows: ["sales"] },
];

const ofCompany: Part[] = [
  { rows: ["sales"] },
  { rows: ["purchases"] },
  { rows: ["result"] },
  { rows: ["sales"], state: "open" },
  { rows: ["purchases"], state: "open" },
  { rows: ["taxes"], state: "open" },
  { rows: ["money"] },
];

/** A few figures that belong together, each in its line. */
function overview({ only, time, against }: Query, rowsOf: RowsOf, context: AiContext): Told {
  const isOfParty = Boolean(only?.party?.length);
  // How somebody stands is told by what is owed, how he stood by what he bought.
  const parts = isOfParty ? (time ? ofParty.toReversed() : ofParty) : ofCompany;
  const found = parts
    .map((part) => ({
      ...run({ ...part, only, ask: "amount", ...(!part.state && { time, against }) }, rowsOf),
      lastYear: undefined,
    }))
    .filter(({ rows }) => rows.length > 0);
  const told = found.map((one) => tell(one, context));
  // How it differs from another time stands in a line of its own.
  const text = told.flatMap((one, place) => one.text.split("\n").slice(0, found[place]!.before ? 2 : 1)).join("\n");
  const named: QueryFilter = isOfParty ? { ...only } : {};
  const isOfNow = !isOfParty && !time;
  const analysis = isOfNow && context.balance ? `\n${createBalanceAnalysisAnswer(context)}` : "";
  return {
    text: `${text || "Non risulta nulla nei tuoi dati."}${analysis}`,
    named,
    actions: told.flatMap(({ actions }) => actions),
  };
}

const isHeldUp = ({ states }: Row) => states.some((one) => toBeSolved.has(one));

/** "Com'è messa la fattura di Rossi?" The one that needs something comes first, then the latest. */
function standingOf(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  if (query.ask !== "overview" || query.rows[0] === "result") return undefined;
  const { rows, apart } = run({ ...query, ask: "amount" }, rowsOf);
  const date = (row: Row) => row.date ?? "";
  const [first, ...others] = [...rows, ...apart].toSorted(descending((row) => (isHeldUp(row) ? 1 : 0), date));
  if (!first) return undefined;
  const text = [`${rowLine(first, context)}.`, ...listOf(others, (row) => rowLine(row, context), 3)].join("\n");
  return { text, named: namedIn([first]), actions: [] };
}

// The limit of the flat rate

/** Under the flat rate what counts is what was collected in the year; what is billed already may still come in. */
function againstLimit({ time, ask }: Query, limit: number, rowsOf: RowsOf, context: AiContext): Told {
  const flatRate = run({ rows: ["companies"], only: { kind: ["forfettario"] }, ask: "number" }, rowsOf).rows;
  const companyIds = flatRate.map(({ companyId }) => companyId);
  if (companyIds.length === 0) {
    const names = [...context.companies.keys()].map((id) => companyName(id, context));
    const text = `${listed(names)}: nessun limite agli incassi, vale solo in regime forfettario.`;
    return { text, named: {}, actions: [] };
  }
  const today = todayUtc();
  const thisYear = Number(today.slice(0, 4));
  const named = Number(time?.periods[0]?.to.slice(0, 4));
  // Whether somebody may stay next year is told by what he collects in this one.
  const isAhead = named > thisYear;
  // In January one asks for the year that has just ended.
  const usual = today.slice(5, 7) === "01" ? [thisYear - 1, thisYear] : [thisYear];
  const years = named ? [Math.min(named, thisYear)] : usual;
  const lines = companyIds.flatMap((companyId) =>
    years.map((year) => {
      const during = { periods: [yearOf(year)], by: "own" as const };
      const sum = (query: Pick<Query, "rows" | "state" | "time">) =>
        sumOf(run({ ...query, only: { company: [companyId] }, ask: "amount" }, rowsOf).rows, query);
      const collected = sum({ rows: ["collections"], time: during });
      const left = roundMoney(limit - collected);
      const isOver = year < thisYear;
      const reach = exceeds(left, 0)
        ? `ne ${isOver ? "restavano" : "restano"} ${formatEuro(left)}`
        : `superato di ${formatEuro(-left)}`;
      const told = `${companyName(companyId, context)}: incassati nel ${year} ${formatEuro(collected)} su un limite di ${formatEuro(limit)}, ${reach}`;
      const stays = isAhead
        ? `Nel ${named} ${exceeds(left, 0) ? "resta" : "non resta più"} in regime forfettario. `
        : // "Supera la soglia?" and "sta sotto la soglia?" ask the same.
          ask === "whether"
          ? `${exceeds(left, 0) ? "Sotto" : "Oltre"} il limite. `
          : "";
      return isOver ? `${told}.` : `${stays}${told}; ${roomLeft(limit, left, sum({ rows: ["sales"], state: "open" }))}`;
    }),
  );
  return { text: lines.join("\n"), named: { company: companyIds }, actions: [] };
}

/** What is billed and may still come in this year. */
function roomLeft(limit: number, left: number, open: number): string {
  const rest = roundMoney(left - open);
  const room = exceeds(rest, 0)
    ? `ci stanno ancora ${formatEuro(rest)} di nuove fatture`
    : `supera il limite di ${formatEuro(-rest)}`;
  return `da incassare ${formatEuro(open)}: incassando tutto entro l'anno arrivi a ${formatEuro(roundMoney(limit - rest))}, ${room}.`;
}
