import { monthsAfter, taxDueDate, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { type Found, type Group, isNothing, type RowsOf } from "../executor/found";
import { isWithin, matchingRows, speaksOf } from "../executor/matching";
import { regularOf } from "../executor/regular";
import { run } from "../executor/run";
import { asksForTotal, daysOf, isLate, lateCostOf } from "../executor/worth";
import { isOver, isWholeYear } from "../executor/years";
import { billedFor, ever, incomeTaxes, isEver, otherSide, type Query, type Row } from "../query";
import { doublesAmong, titleOfFirst } from "../rows/flaws";
import { formatIsoDate } from "../text";
import { fixedContributions } from "../writer/contributions";
import { figureText } from "../writer/figures";
import { earnedBeforeTaxes, flatRateTaxes } from "../writer/flat-rate";
import { listed } from "../writer/labels";
import { lastChange } from "../writer/price";
import { unknownText } from "../writer/remarks";
import { listOf, rowLine } from "../writer/rows";
import { isOpen } from "../writer/states";
import { tell } from "../writer/tell";
import { namedIn, type Told } from "../writer/told";
import { withoutDoubles } from "./doubted";
import { ofIncome } from "./elsewhere";

// What stands beside an answer.

/** "Come mai ho guadagnato cosi poco?" is told by what was spent most on. */
export function withCosts(told: Told, { query }: Found, rowsOf: RowsOf): Told {
  const { rows, ask, only, time, per, against } = query;
  if (ask !== "why" || rows.join() !== "result" || per || against) return told;
  const first = { which: "most", of: "amount" } as const;
  const { groups } = run({ rows: ["purchases"], ask: "amount", only, time, per: "account", first }, rowsOf);
  const costs = groups.slice(0, 3).map(({ key, amount }) => `${key} ${formatEuro(amount)}`);
  return costs.length > 0 ? { ...told, text: `I costi più alti: ${listed(costs)}.\n${told.text}` } : told;
}

/** Whoever owes something that is late. Where nothing is, a query for it tells of what else there is. */
function lateGroups(late: Query, rowsOf: RowsOf): Group[] {
  return run(late, rowsOf).groups.filter(({ rows }) => rows.some(isLate));
}

/** "Chi mi paga tardi?" Whoever hasn't paid at all has no payment that tells it. */
export function withDebtorsNow(told: Told, { query, groups }: Found, rowsOf: RowsOf): Told {
  const { rows, value, per, first, only } = query;
  const [kind, ...others] = rows;
  const billed = billedFor[kind!];
  const isOfHabit = value === "days" && per === "party" && first !== undefined && others.length === 0;
  if (!isOfHabit || !billed) return told;
  const late: Query = { rows: [billed], state: "late", ask: "amount", per, first: { which: "most", of: "days" } };
  // They aren't among those who pay in time.
  const whose = first.which === "least" ? { ...only, without: undefined } : only;
  const debtors = lateGroups({ ...late, only: whose, time: ever }, rowsOf).filter(({ amount }) => amount > 0);
  if (debtors.length === 0) return told;
  const names = debtors.slice(0, 3).map(({ rows: own, days, amount }) => {
    return `${own[0]!.partyName} da ${counted(days, "giorno", "giorni")} (${formatEuro(amount)})`;
  });
  const [answer, ...lines] = told.text.split("\n");
  const isAmong = groups.some(({ key }) => debtors.some((debtor) => debtor.key === key));
  if (first.which === "least" && !isAmong)
    return { ...told, text: `${told.text}\nCon qualcosa di scaduto: ${listed(names)}.` };
  const now = `Adesso in ritardo: ${listed(names)}.`;
  // Who mostly pays in time isn't the worst one, while somebody owes for longer than he ever did.
  const [worst] = groups;
  const wasLate = worst?.rows.filter((row) => daysOf(row) > 0) ?? [];
  const isUsual = !worst || wasLate.length * 2 < worst.rows.length;
  const much = isUsual ? 1 : debtors.some(({ key }) => key === worst.key) ? 3 : 2;
  const isFirst = first.which === "most" && debtors[0]!.days > much * (worst?.days ?? 0);
  if (!isFirst) return { ...told, text: [`${answer} ${now}`, ...lines].join("\n") };
  const named = namedIn(debtors.flatMap(({ rows: own }) => own));
  return { ...told, text: [`${now} Finora: ${answer}`, ...lines].join("\n"), named };
}

/** "L'ultima rata l'ho data?", "Zanella è in regola o manca qualcosa?" The next one, or a tax, may be late, too. */
export function withLateTaxes(told: Told, { query, rows: found }: Found, rowsOf: RowsOf, context: AiContext): Told {
  const { rows, state, only = {}, ask, time } = query;
  const isOfInstalment = only.instalment && rows.join() === "taxes" && state === "paid" && ask !== "whether";
  const isOfPapers = rows.join() === "requests" && state === "open" && ask === "whether" && !time && !only.matter;
  if (!isOfInstalment && !(isOfPapers && only.company && found.some(isLate))) return told;
  const all: Query = { rows: ["taxes"], state: "paid", ask: "whether", time, only: { ...only, instalment: undefined } };
  const isAsked = ({ kind }: Row) => isOfPapers || found.some((row) => row.kind.join() === kind.join());
  const late = run(all, rowsOf).rows.filter((row) => isLate(row) && isAsked(row));
  const lines = late.map((row) => rowLine(row, context)).join("; ");
  return lines
    ? { ...told, text: `${told.text}\n${isOfPapers ? "È scaduto anche" : "Manca ancora"}: ${lines}.` }
    : told;
}

/** "Che scadenze ho la settimana prossima?" */
export function asksForAllDue({ rows, state, time, only, value }: Query): boolean {
  const isOfAll = rows.includes("taxes") && rows.every((one) => one === "purchases" || one === "taxes");
  const isOfAnybody = Object.entries(only ?? {}).every(([part, said]) => part === "company" || !said?.length);
  return isOfAll && isOfAnybody && state === "open" && time?.by === "due" && !value;
}

/**
 * "Cosa scade venerdì?" A firm means taxes first, but suppliers, papers that it waits for and invoices that have to reach
 * the exchange system have their last day, too.
 */
export function withOtherDues(told: Told, { query, rows: due }: Found, rowsOf: RowsOf, context: AiContext): Told {
  const { rows, time, only, ask, per } = query;
  const isOfTaxes = rows.length === 1;
  if (!asksForAllDue(query) || isEver(time)) return told;
  const ofBills: Query = { rows: ["purchases"], state: "open", time, ask: "amount", only };
  const bills = isOfTaxes ? run(ofBills, rowsOf).rows.filter(isOpen) : [];
  if (isOfTaxes && ask !== "when") {
    if (bills.length === 0 || due.length === 0 || per || context.companyCount > 1) return told;
    const [answer, ...others] = told.text.split("\n");
    const apart = `I fornitori sono a parte: ${figureText(bills, ofBills)}.`;
    return { ...told, text: [answer, apart, ...others].join("\n") };
  }
  const papers = run({ rows: ["requests"], state: "open", time, ask: "amount", only }, rowsOf).rows;
  const isThen = ({ sendBy }: Row) => time!.periods.some((period) => isWithin(period, sendBy));
  const unsent = matchingRows((rowsOf("sales") ?? []).filter(isThen), { rows: ["sales"], ask: "amount", only });
  // Its day may stand before it.
  const isTold = (row: Row) => told.text.includes(rowLine(row, context).replace(/, entro il [\d/]+$/, ""));
  const others = [...bills, ...papers, ...unsent].filter((row) => !isTold(row));
  const lines = listOf(others, (row) => rowLine(row, context));
  return lines.length > 0 ? { ...told, text: [told.text, "Scadono anche:", ...lines].join("\n") } : told;
}

/** "Gasolio riscaldamento serre" is no "serra": a thing is called by its first word. */
function isCalled(matter: readonly string[], name: string): boolean {
  const longest = Math.max(...matter.map((said) => said.split(" ").length));
  return speaksOf(matter, name.split(" ").slice(0, longest).join(" "));
}

/** Of "pratiche e visure" nobody knows how much either is. */
const isOfMore = (matter: readonly string[], name: string) =>
  speaksOf(matter, name) && !name.split(" e ").every((part) => speaksOf(matter, part));

/** "Quanto mi è costata la serra?" Where only what was bought for it is found, it is said what that is. */
export function withThingsFound(told: Told, { query, rows }: Found): Told {
  const { matter, things: held } = query.only ?? {};
  if (!matter?.length || !rows.every((row) => otherSide[row.rows])) return told;
  const things = rows.flatMap(({ fields }) => fields?.purpose?.split(", ") ?? []);
  const names = [...things, ...rows.flatMap(({ fields, partyName = "" }) => [fields?.account ?? "", partyName])];
  const found = [...new Set(things.filter((name) => speaksOf(matter, name)))];
  const isBought = rows.every((row) => row.rows === "purchases" || row.rows === "payments");
  const isOther = isBought && !names.some((name) => isCalled(matter, name));
  const said = held ?? matter.slice(0, 1);
  const isShared = found.some((name) => said.some((thing) => isOfMore([thing], name)));
  // "Quanti tablet ho venduto?" - "e di televisori?" Invoices are counted, and no pieces; what is still to be paid is no piece.
  const isOfTrade = /^(?:sale|purchase)s$/.test(query.rows.join()) && !query.state && !query.only?.kind;
  if (query.ask === "number" && isOfTrade)
    return { ...told, text: `Quanti pezzi non si sa, solo quante fatture. ${told.text}` };
  if (found.length === 0 || found.length > 3 || !(isOther || isShared)) return told;
  const called = listed(found.map((name) => `"${name}"`));
  const together = isShared && !held && asksForTotal(query) ? ", tutto insieme" : "";
  // What they come to is never that of one of them.
  const text = isShared && !held ? told.text.replace(`"${said[0]}"`, called) : told.text;
  return { ...told, text: `C'è solo ${called}${together}. ${text}` };
}

/** "L'ultima bolletta è alta?" What comes regularly is held against the one before. */
export function withBillBefore(told: Told, { query, rows: [last, ...others] }: Found, rowsOf: RowsOf): Told {
  const { rows, first, ask, only } = query;
  const isOfLast = first?.which === "last" && ask === "amount" && only?.matter && others.length === 0;
  if (!isOfLast || rows.join() !== "purchases") return told;
  const regular = regularOf(run({ rows, only, ask, time: ever }, rowsOf).rows);
  const change = regular && regular.bills.at(-1)!.date === last?.date && lastChange(regular);
  return change ? { ...told, text: told.text.replace(/$/m, `\n${change}.`) } : told;
}

const mostDoubles = 5;

/** "Quella aperta la pago?" Nobody should pay a double; of bills that are paid only whoever names somebody hears it. */
export function withDoubles(told: Told, found: Found, rowsOf: RowsOf, context: AiContext): Told {
  const { query, rows } = found;
  const isNamed = (query.only?.party ?? query.only?.document) !== undefined;
  const said = new Set(rows.flatMap(({ rows: kind, documentId }) => (kind !== "sales" && documentId) || []));
  const parties = new Set(rows.map(({ partyId }) => partyId));
  const bills = said.size > 0 ? (rowsOf("purchases") ?? []).filter(({ partyId }) => parties.has(partyId)) : [];
  const doubles = doublesAmong(bills).filter(({ double, first }) =>
    isNamed ? said.has(double.id) || said.has(first.id) : isOpen(double) && said.has(double.id),
  );
  const lines = doubles
    .slice(0, mostDoubles)
    .map(
      ({ double, first }) =>
        `Forse doppia: ${double.title} ha fornitore, ${double.date === first.date ? "data" : "numero"} e importo di ${titleOfFirst(first)}.`,
    );
  const others = doubles.length > mostDoubles ? [`Forse doppie anche altre ${doubles.length - mostDoubles}.`] : [];
  const without = withoutDoubles(found, rowsOf, context) ?? [];
  const all = [lines, others, without].flat();
  if (all.length === 0) return told;
  // "La pago o no?", "ho pagato Sarti?" Where all that is open may be paid already, that comes first.
  const open = rows.filter(isOpen);
  const paid = open.flatMap((row) => doubles.find(({ double }) => double.id === row.id)?.first.paidDate ?? []);
  const isPaid = paid.length > 0 && paid.length === open.length && (query.ask === "whether" || query.ask === "when");
  const isToPay = query.ask === "whether" && query.state === "open" && query.only?.document !== undefined;
  const first = `${isPaid ? `Forse già pagata il ${formatIsoDate(paid[0]!)}. ` : ""}Prima di pagare confronta gli originali.`;
  const text = isPaid || isToPay ? [first, ...all, told.text] : [told.text, ...all];
  return { ...told, text: text.join("\n") };
}

/** "E se sistema tutto il 16?" What falls due until then is paid with what is late. */
export function withDueUntilThen(told: Told, { query, rows: late }: Found, rowsOf: RowsOf, context: AiContext): Told {
  const { value, paidOn = "", only, rows, state, time } = query;
  const today = todayUtc();
  if (value !== "lateCost" || state !== "late" || time || paidOn <= today) return told;
  const until: Query["time"] = { periods: [{ from: today, to: paidOn }], by: "due" };
  const all = run({ rows, state: "open", ask: "amount", time: until, ...(only && { only }) }, rowsOf).rows;
  const due = all.filter(({ left = 0 }) => left > 0);
  if (due.length === 0) return told;
  const lines = due.slice(0, 5).map((row) => rowLine(row, context));
  const sum = formatEuro(sumMoney([...late, ...due], (row) => lateCostOf(row, { paidOn }).totalDue));
  const more = `Entro quel giorno si paga anche: ${lines.join("; ")}. In tutto ${sum}.`;
  const [answer, ...others] = told.text.split("\n");
  return { ...told, text: [answer, more, ...others].join("\n") };
}

/** "Oggi scade qualcosa?" What customers have to pay then falls due as well, and comes first where there is nothing else. */
export function withDueFromCustomers(told: Told, { query, rows }: Found, rowsOf: RowsOf, context: AiContext): Told {
  const { state, time, only, per } = query;
  // "Pagamenti di ottobre" in November is asked of what he had to pay.
  const isOfPast = query.ask === "amount" && isOver(time);
  if (!asksForAllDue(query) || query.rows.length === 1 || per || isOfPast || context.companyCount > 1) return told;
  const due = run({ rows: ["sales"], state, time, ask: "amount", ...(only && { only }) }, rowsOf);
  if (due.rows.length === 0) return told;
  const { text, named, actions } = tell({ ...due, arrears: [], apart: [] }, context);
  if (!rows.every(isNothing)) return { ...told, text: `${told.text}\n${text.split("\n")[0]}` };
  const [, ...others] = told.text.split("\n");
  return { text: [`Nulla da pagare. ${text}`, ...others].join("\n"), named, actions };
}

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

/** An estimate stands before the deadlines that it is for. */
export function withEstimate(query: Query, found: Found, rowsOf: RowsOf, context: AiContext): Told {
  const told = tell(found, context);
  const { rows, state, ask, only = {}, value, time } = query;
  const isOfInps = only.kind?.join() === "inps";
  // "L'INPS è già compresa?" is asked where nothing was paid of it.
  const isOfNone = found.rows.length === 0 && isOfInps && state !== "late" && !time;
  const areTaxes = (found.rows.length > 0 ? found.rows.map((row) => row.rows) : rows).every((one) => one === "taxes");
  const isOfRest = areTaxes && (!state || state === "open") && ask !== "whether";
  const isAsked = (isOfNone || isOfRest) && !value;
  // What is known of INPS tells nothing of the taxes on the income.
  const isUnknown = found.rows.every(
    ({ left, kind, duesPaid }) => (left === undefined && !duesPaid) || (!isOfInps && kind.includes("inps")),
  );
  // "Quante rate mancano?" What is paid needs no estimate.
  const isOfCompany = state === "open" && only.kind?.every((kind) => kind === "ires" || kind === "irap");
  const isPaid =
    found.rows.length === 0 &&
    (isOfCompany || (only.matter && time)) &&
    run({ ...query, state: "paid", ...(isOfCompany && { time: undefined }) }, rowsOf).rows.length > 0;
  // "Scadenze di febbraio?" Nothing is paid on the income then.
  const isOfDue = time?.by === "due" && !time.periods.some(isWholeYear);
  const kinds = [...(only.kind ?? []), ...found.rows.flatMap(({ kind }) => kind)];
  const isOnIncome = isOfInps || kinds.some((kind) => incomeTaxes.includes(kind));
  if (isOnIncome && found.rows.length === 0 && isOfDue && (found.nearest ?? found.arrears).length > 0)
    return { ...told, isEmpty: false };
  const estimate = isAsked && isUnknown && !isPaid && (isOnIncome || !isOfDue) ? estimateOf(query, context) : undefined;
  // Without a date the rule tells the next one.
  if (!estimate || (ask === "when" && found.rows.length === 0)) return told;
  // "Che scadenze ho nei prossimi mesi?" asks for days, too; what a company still has to pay is none of next year's.
  const isOfDays =
    ask === "when" || rows.length > 1 || only.matter || found.rows.some(({ left }) => left !== undefined);
  const parts =
    found.rows.length === 0 ? [estimate] : isOfDays || isOfCompany ? [told.text, estimate] : [estimate, told.text];
  return { ...told, text: parts.join("\n"), isEmpty: false };
}

/**
 * "Siamo in ritardo con l'IVA?", "coi fornitori?" That nothing is late among these says nothing of the rest, and whoever
 * hears "nessun ritardo" doesn't ask again.
 */
export function withOtherDelays(told: Told, { query }: Found, rowsOf: RowsOf, context: AiContext): Told {
  const { rows, only = {} } = query;
  const isOfSome = (only.party ?? only.document ?? only.matter) !== undefined;
  const isOfDebts = rows.every((kind) => kind === "purchases" || kind === "taxes" || kind === "sales");
  // "Mi resta qualcosa da pagare per dicembre?" Of a month that is over nothing is left, but what fell due since may be.
  const isOfPast = query.time?.by === "due" && isOver(query.time);
  const isNone = isOfPast
    ? /^Niente da (?:pagare|versare)\. /
    : /^Nessun ritardo(?: tra i versamenti di importo noto)?\. /;
  // Of a single tax it is told whether that one is late.
  if (!isNone.test(told.text) || isOfSome || !isOfDebts || (query.time && !isOfPast)) return told;
  // "Crediti scaduti da più di due mesi?" Some may be late by less.
  const credits = query.atLeast && rows.includes("sales") ? (["sales"] as const) : [];
  const kinds: Query["rows"] = [...credits, "purchases", "taxes"];
  const all: Query = { rows: kinds, state: "late", ask: "amount", only: { company: only.company } };
  const { rows: late, apart } = run(all, rowsOf);
  const unknown = unknownText(apart, context);
  const isKnown = !unknown || rows.includes("sales") || told.text.includes(unknown);
  const text =
    late.length > 0
      ? told.text.replace(isNone, (none) => `Qui ${none.toLowerCase().replace(". ", "")}, ma c'è altro di scaduto. `)
      : told.text;
  const lines = late.length > 0 ? ["Già scaduti:", ...listOf(late, (row) => rowLine(row, context), 5)] : [];
  return { ...told, text: [text, ...lines, ...(isKnown ? [] : [unknown])].join("\n") };
}
