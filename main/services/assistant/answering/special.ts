import { accountingRegimeOn, vatPeriodicityOf } from "../../../../shared/companies";
import { latest, monthLabel, monthsAfter, taxDueDate, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { descending } from "../../../../shared/lists";
import { exceeds, roundMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { isWithin } from "../executor/matching";
import { run } from "../executor/run";
import { isLate, sumOf } from "../executor/worth";
import { isOver, yearOf } from "../executor/years";
import { type Query, type QueryFilter, type Row, type RowKind, toBeSolved } from "../query";
import { sources } from "../rows/rows";
import { formatIsoDate } from "../text";
import { companyName, listed } from "../writer/labels";
import { listOf, rowLine } from "../writer/rows";
import { tell } from "../writer/tell";
import { namedIn, type Told } from "../writer/told";
import { onIncomeOf } from "./elsewhere";
import { standingOfOne } from "./in-order";
import { standingUnknown } from "./since";

// Questions that have an answer of their own.

/** Of this year's income nobody knows yet what is owed, but when. */
export function balanceDay(query: Query, rowsOf: RowsOf): Told | undefined {
  const [due] = onIncomeOf(query, rowsOf)?.time?.periods ?? [];
  if (!due) return undefined;
  const year = Number(due.to.slice(0, 4));
  const day = formatIsoDate(taxDueDate(`${year}-06-30`));
  const text = `${day}: saldo del ${year - 1}, con il primo acconto del ${year}. L'importo lo dice la dichiarazione.`;
  return { text, named: {}, actions: [] };
}

/** "Come mai la Conti non paga l'IVA venerdì?", "la verso anch'io?" Whoever pays by quarter has another day. */
export function otherVatDay(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, ask, only, time, state } = query;
  const [company, ...others] = context.companies.values();
  const isOfVat = rows.join() === "taxes" && (only?.kind ?? (ask === "why" ? ["iva"] : [])).join() === "iva";
  const isAsked = ask === "why" || (ask === "whether" && state === "open");
  if (!isAsked || !isOfVat || time?.by !== "due" || !company || others.length > 0) return undefined;
  const own: Query = { rows, only: { ...only, kind: ["iva"] }, state: "open", ask: "when" };
  const day = time.periods[0]!.to || todayUtc();
  const isFlatRate = accountingRegimeOn(company, day) === "forfettario";
  const isThen = ({ kind, dueDate }: Row) =>
    kind.includes("iva") && time.periods.some((period) => isWithin(period, dueDate));
  if (isFlatRate || rowsOf("taxes")?.some(isThen)) return undefined;
  const rhythm = vatPeriodicityOf(company, day) === "trimestrale" ? "ogni trimestre" : "ogni mese";
  const next = tell(run(own, rowsOf), context);
  const no = ask === "whether" ? "No. " : "";
  return { ...next, text: `${no}${companyName(company.id, context)} versa l'IVA ${rhythm}. ${next.text}` };
}

/**
 * "La ritenuta del notaio quando la verso?", "quant'è?" That on a bill which isn't paid yet is owed in the month after its
 * payment.
 */
export function withheldOncePaid(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, ask, only, time, state, first } = query;
  const isOfAll = state === "open" && (ask === "when" || (ask === "amount" && first?.which !== "last"));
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
export function withheldFromWhom(
  { rows, ask, only, time, per }: Query,
  rowsOf: RowsOf,
  context: AiContext,
): Told | undefined {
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
export function nextInvoice(
  { rows, state, first, only }: Query,
  _: RowsOf,
  { nextInvoiceNumber }: AiContext,
): Told | undefined {
  const isOfAny = !only || JSON.stringify(only) === '{"kind":["invoice"]}';
  const isOfNext = first?.which === "next" && !state && isOfAny && rows.every((one) => one === "sales");
  if (!isOfNext || !nextInvoiceNumber) return undefined;
  const text = `La prossima fattura avra il numero ${nextInvoiceNumber}/${todayUtc().slice(0, 4)}.`;
  return { text, named: {}, actions: [] };
}

/** "Posso chiudere settembre?", "quali mesi non riesco a chiudere, e perché?" What nothing holds up, and what something does. */
export function closingsHeldUp(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, only, ask, state, time } = query;
  const isAsked = rows.join() === "work" && only?.kind?.join() === "closure" && (state === "open" || ask === "why");
  if (!isAsked) return undefined;
  const open = run({ rows, only, time, state: "open", ask: "amount" }, rowsOf).rows;
  const ready = ask === "why" ? [] : open.filter(({ reason }) => !reason);
  const heldUp = open.filter(({ reason }) => reason);
  const listOfAll = (title: string, some: readonly Row[]) =>
    some.length > 0 ? [title, ...listOf(some, (row) => rowLine(row, context), 20)] : [];
  const text = [
    ...listOfAll(ask === "whether" ? "Non ancora chiuso, ma si può:" : "Si può chiudere:", ready),
    ...listOfAll("Da sistemare prima di chiudere:", heldUp),
  ].join("\n");
  return text ? { text, named: namedIn([...heldUp, ...ready]), actions: [] } : undefined;
}

type Part = Pick<Query, "rows" | "state">;

export const ofParty: Part[] = [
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
export function overview(
  { ask, only, time, against, isOfOrder }: Query,
  rowsOf: RowsOf,
  context: AiContext,
): Told | undefined {
  if (ask !== "overview") return undefined;
  const isOfParty = Boolean(only?.party?.length);
  const unknown = isOfParty || time ? undefined : standingUnknown(rowsOf, context)?.text;
  if (isOfOrder && !isOfParty && !time && context.companyCount === 1)
    return { text: unknown ?? standingOfOne(rowsOf, context), named: {}, actions: [] };
  // How somebody stands is told by what is owed, how he stood by what he bought.
  const parts = isOfParty ? (time ? ofParty.toReversed() : ofParty) : ofCompany;
  // What is open today says nothing of a time that is over.
  const isOfPast = !isOfParty && isOver(time);
  const found = parts
    .filter(({ state, rows }) => !isOfPast || (!state && rows[0] !== "money"))
    .map((part) => ({
      ...run({ ...part, only, ask: "amount", ...(!part.state && { time, against }) }, rowsOf),
      lastYear: undefined,
    }))
    .filter(({ rows }) => rows.length > 0);
  const told = found.map((one) => tell(one, context));
  // How it differs from another time stands in a line of its own.
  const text = told.flatMap((one, place) => one.text.split("\n").slice(0, found[place]!.before ? 2 : 1)).join("\n");
  const named: QueryFilter = isOfParty ? { ...only } : {};
  return {
    text: `${unknown ? `${unknown}\n` : ""}${text || "Non risulta nulla nei tuoi dati."}`,
    named,
    actions: told.flatMap(({ actions }) => actions),
  };
}

/** "Che fine ha fatto la 7?" A number that no document has tells nothing of the others. */
export function unknownDocument({ rows, only }: Query, rowsOf: RowsOf): Told | undefined {
  const { document = [] } = only ?? {};
  if (document.length === 0 || !rows.every((kind) => sources[kind].knows.includes("document"))) return undefined;
  const all = new Set<RowKind>([...rows, "sales", "purchases"]);
  const isCalled = ({ id, documentId = id }: Row) => document.includes(documentId);
  if ([...all].some((kind) => rowsOf(kind)?.some(isCalled) ?? true)) return undefined;
  return { text: "Nei tuoi dati non c'è nessun documento con questo numero.", named: {}, actions: [], isEmpty: true };
}

const isHeldUp = ({ states }: Row) => states.some((one) => toBeSolved.has(one));

/** "Com'è messa la fattura di Rossi?" The one that needs something comes first, then the latest. */
export function standingOf(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  if (query.ask !== "overview" || query.rows[0] === "result") return undefined;
  const { rows, apart } = run({ ...query, ask: "amount" }, rowsOf);
  const date = (row: Row) => row.date ?? "";
  const [first, ...others] = [...rows, ...apart].toSorted(descending((row) => (isHeldUp(row) ? 1 : 0), date));
  if (!first) return undefined;
  const text = [`${rowLine(first, context)}.`, ...listOf(others, (row) => rowLine(row, context), 3)].join("\n");
  return { text, named: namedIn([first]), actions: [] };
}

/** Under the flat rate what counts is what was collected in the year; what is billed already may still come in. */
export function againstLimit({ time, ask, against }: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  if (!against || !("limit" in against)) return undefined;
  const { limit } = against;
  const flatRate = run({ rows: ["companies"], only: { kind: ["forfettario"] }, ask: "number" }, rowsOf).rows;
  const [own, ...others] = context.companies.values();
  const isOutside = flatRate.length === 0;
  // "Potrebbe passarci?" Only a person may.
  const form = others.length === 0 ? own?.legalForm : undefined;
  if (isOutside && form !== "ditta_individuale" && form !== "professionista") {
    const names = [...context.companies.keys()].map((id) => companyName(id, context));
    const why =
      form && form !== "altro" ? "è un regime per persone, non per società" : "vale solo in regime forfettario";
    return { text: `${listed(names)}: nessun limite agli incassi, ${why}.`, named: {}, actions: [] };
  }
  const companyIds = isOutside ? [own!.id] : flatRate.map(({ companyId }) => companyId);
  const today = todayUtc();
  const thisYear = Number(today.slice(0, 4));
  const named = Number(time?.periods[0]?.to.slice(0, 4));
  // Whether somebody may stay next year is told by what he collects in this one.
  const isAhead = !isOutside && named > thisYear;
  // In January one asks for the year that has just ended.
  const usual = isOutside || today.slice(5, 7) === "01" ? [thisYear - 1, thisYear] : [thisYear];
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
  const outside =
    "Non è in regime forfettario. Per entrarci conta l'anno prima, e le altre condizioni sono da verificare.";
  return { text: [...(isOutside ? [outside] : []), ...lines].join("\n"), named: { company: companyIds }, actions: [] };
}

/** What is billed and may still come in this year. */
function roomLeft(limit: number, left: number, open: number): string {
  const rest = roundMoney(left - open);
  const room = exceeds(rest, 0)
    ? `ci stanno ancora ${formatEuro(rest)} di nuove fatture`
    : `supera il limite di ${formatEuro(-rest)}`;
  return `da incassare ${formatEuro(open)}: incassando tutto entro l'anno arrivi a ${formatEuro(roundMoney(limit - rest))}, ${room}.`;
}

/** "Quanta IVA devo pagare?" - "e se pago in ritardo?" What isn't late yet costs nothing more today: a month shows it. */
export function ifPaidLate(query: Query, rowsOf: RowsOf): Query {
  const { value, paidOn, daysLate } = query;
  if (value !== "lateCost" || paidOn || daysLate) return query;
  const { rows } = run(query, rowsOf);
  return rows.length > 0 && !rows.some(isLate) ? { ...query, daysLate: 30 } : query;
}
