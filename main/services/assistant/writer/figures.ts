/*
 * Puts into Italian words how many rows there are and what they come to. `figureText` splits the
 * rows by kind and has `figureOf` word each part; `figureOf` sets aside what has no known amount,
 * then picks the wording that fits the query, with `countText` supplying the number. Several of
 * these functions call themselves on a smaller set of rows after splitting off a special group, so
 * each split has to leave fewer rows than it was given. The short helpers at the end add what is
 * late, paid ahead or still running.
 */
import { daysBetween } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import { instalmentIn } from "../../taxes/instalments";
import { isNothing } from "../executor/found";
import { asDue } from "../executor/matching";
import { asksForRest, countOf, daysOf, isLate, lateCostOf, sumOf } from "../executor/worth";
import type { Kind, Query, Row, RowKind } from "../query";
import { formatIsoDate } from "../text";

// What some rows come to, in words.

const names: Record<RowKind, [one: string, many: string]> = {
  sales: ["documento", "documenti"],
  purchases: ["documento", "documenti"],
  taxes: ["versamento", "versamenti"],
  collections: ["incasso", "incassi"],
  payments: ["pagamento", "pagamenti"],
  result: ["documento", "documenti"],
  money: ["conto", "conti"],
  work: ["attività", "attività"],
  requests: ["documento", "documenti"],
  companies: ["azienda", "aziende"],
  parties: ["nome", "nomi"],
  reminders: ["sollecito", "solleciti"],
  assets: ["bene", "beni"],
  journal: ["movimento", "movimenti"],
};

/**
 * Groups that need their own words are split off first, and the rest is counted by a second call.
 * What remains is then named after the one kind its rows share, or after the first kind of the
 * query if they are mixed.
 */
export function countText(rows: readonly Row[], query: Query): string {
  // Where nothing was owed nothing was paid.
  const owed = rows.filter((row) => row.kind.includes("duty") || !isNothing(row));
  // Both bounds matter: if all rows are nothing they are still counted, and if none is, calling
  // again would never end.
  if (owed.length > 0 && owed.length < rows.length) return countText(owed, query);
  const kinds = new Set(rows.map((row) => row.rows));
  const [kind] = kinds.size === 1 ? kinds : query.rows;
  const only = query.only?.kind?.length === 1 ? query.only.kind[0] : undefined;
  if (rows.length > 0 && rows.every((row) => row.kind.includes("duty"))) {
    return counted(countOf(rows), "adempimento", "adempimenti");
  }
  const isBilled = kind === "sales" || kind === "purchases";
  const notes = isBilled && only !== "creditNote" ? rows.filter((row) => row.kind.includes("creditNote")) : [];
  const invoices = rows.filter((row) => row.kind.includes("invoice"));
  // Whoever asks how many invoices there are doesn't mean the notes that take something off.
  if (notes.length > 0 && invoices.length > 0 && notes.length + invoices.length === rows.length) {
    // The second call gets invoices alone, so it finds no notes and goes on to the plain count.
    return `${countText(invoices, query)} e ${counted(countOf(notes), "nota di credito", "note di credito")}`;
  }
  // Whoever gives money back collects nothing.
  const isReturned = (row: Row) => (row.rows === "collections" || row.rows === "payments") && row.total < 0;
  // When credit notes themselves are asked for, a negative total is what one expects and isn't
  // told as money given back.
  const returned = only === "creditNote" ? [] : rows.filter(isReturned);
  if (returned.length > 0) {
    const others = rows.filter((row) => !isReturned(row));
    const count = counted(returned.length, "restituzione", "restituzioni");
    return others.length > 0 ? `${countText(others, query)} e ${count}` : count;
  }
  const isInvoice = isBilled && invoices.length === rows.length;
  const [one, many] =
    only === "creditNote" || (notes.length > 0 && notes.length === rows.length)
      ? ["nota di credito", "note di credito"]
      : isInvoice
        ? ["fattura", "fatture"]
        : names[kind!];
  // "Quante rate ho pagato?" A tax that was paid in parts was paid as often.
  const payments = query.state === "paid" ? rows.flatMap((row) => row.payments ?? [row]) : rows;
  const count = countOf(payments);
  const parts = payments.filter(({ instalment }) => instalment).length;
  // "Quante rate mancano?"
  const dues = isInvoice && count === 1 ? new Set(rows.map(({ id }) => id)).size : 1;
  // "In quante rate pago l'IRES?"
  const [first, ...more] = parts === count && rows.length === 1 ? payments : [];
  // The number of instalments is read from the title of the first payment, and only for a single
  // row whose payments, at least two, are all instalments.
  const ofAll = more.length > 0 && instalmentIn(first!.title)?.count;
  const ofParts = ofAll ? ` su ${ofAll} rate` : parts > 0 && parts < count ? `, di cui ${parts} a rate` : "";
  // Several rows that come to a single invoice are its instalments: three of them read "3 rate di
  // 1 fattura".
  return `${dues > 1 ? `${dues} rate di ` : ""}${counted(count, one!, many!)}${ofParts}`;
}

/** A tax that is overdue has the same name in each year: its day tells which one is meant. */
export function datedTitle({ title, dueDate, states }: Row): string {
  // A title that already has a year from 2000 to 2099 is left as it is.
  const isPlain = states.includes("late") && dueDate && !/\b20\d\d\b/.test(title);
  return isPlain ? `${title} (scadenza ${formatIsoDate(dueDate)})` : title;
}

/** "4 fatture, 7.200,00 €": how many there are comes before what they amount to. */
export function countFirst(rows: readonly Row[], query: Query): string {
  // Relies on `figureOf` putting the count in brackets after the amount: "7.200,00 € (4 fatture)"
  // is turned round. Where the brackets hold something else, the figure is returned unchanged.
  const [count, figure] = [countText(rows, query), figureText(rows, query)];
  return figure.includes(` (${count})`) ? `${count}, ${figure.replace(` (${count})`, "")}` : figure;
}

/** Rows that have no amount at all are counted alone. */
const uncounted = new Set<RowKind>(["work", "requests", "companies", "parties", "reminders"]);

/**
 * One kind with an amount is enough, even beside others that are only counted.
 */
export function isOfMoney({ rows }: Pick<Query, "rows">): boolean {
  return !rows.every((kind) => uncounted.has(kind));
}

const partNames: Partial<Record<RowKind, [open: string, usual: string]>> = {
  sales: ["da incassare", "vendite"],
  purchases: ["ai fornitori", "acquisti"],
  taxes: ["tasse e scadenze", "tributi"],
  money: ["in banca e in cassa", "in banca e in cassa"],
  collections: ["incassi", "incassi"],
  payments: ["pagamenti", "pagamenti"],
  requests: ["mancano", "arrivati"],
};

/** What comes in and what goes out don't add up to anything. */
const ofIncome = new Set<RowKind>(["sales", "collections", "money"]);

/** Rows of several kinds: each by itself, and all together where that is an amount. */
export function figureText(rows: readonly Row[], query: Query): string {
  // Follows the order of the query, not that of the rows, and drops kinds without any row.
  const kinds = query.rows.filter((kind) => rows.some((row) => row.rows === kind));
  // "C'è niente di scaduto?" That it is to be collected has to be said.
  const isToCollect = kinds.join() === "sales" && query.rows.length > 1 && asksForRest(query);
  if (kinds.length < 2 && !isToCollect) return figureOf(rows, query);
  const parts = kinds.map((kind) => {
    const own = rows.filter((row) => row.rows === kind);
    // The query is narrowed to the one kind, because `figureOf` and `countText` choose their words
    // by `query.rows`.
    return `${partNames[kind]?.[asksForRest(query) ? 0 : 1] ?? kind} ${figureOf(own, { ...query, rows: [kind] })}`;
  });
  if (isToCollect) return parts[0]!;
  // A common total is given only if all kinds lie on the same side, either coming in or going out.
  const isSum = new Set(kinds.map((kind) => ofIncome.has(kind))).size === 1;
  // "Quanto mi resta in banca dopo le tasse?"
  const [owned, owed] = [rows.filter((row) => ofIncome.has(row.rows)), rows.filter((row) => !ofIncome.has(row.rows))];
  // What comes in less what goes out: 5.000 to collect and 3.200 to pay leave 1.800, told as
  // "1.800,00 € in più da incassare". If a bank or cash account is among the rows, the same number
  // is told as what remains.
  const rest = isSum ? 0 : roundMoney(sumOf(owned, query) - sumOf(owed, query));
  const isRest = !isSum && owned.some((row) => row.rows === "money");
  // "Ho più da prendere o da dare?"
  const isBalance = !isSum && !isRest && query.state === "open" && query.ask === "amount" && rest !== 0;
  // "Entrate e uscite di ottobre?"
  const isOfMoves = query.rows.join() === "collections,payments" && query.ask === "amount" && rest !== 0;
  const side = isOfMoves ? ["in entrata", "in uscita"] : ["da incassare", "da pagare"];
  const more = `; ${formatEuro(Math.abs(rest))} in più ${side[rest > 0 ? 0 : 1]}`;
  const first = isRest ? `restano ${formatEuro(rest)}: ` : "";
  return `${isSum ? `${formatEuro(sumOf(rows, query))}: ` : first}${parts.join("; ")}${isBalance || isOfMoves ? more : ""}`;
}

/**
 * The order of the cases counts. Duties and rows without a known amount have to be split off
 * before the general wording at the end, which takes for granted that each row has a figure.
 */
function figureOf(given: readonly Row[], query: Query): string {
  // A credit note that is asked for is told by what it amounts to; of what was sold or bought it is taken off.
  const { only, first, per } = query;
  const isOfNotes = only?.kind?.includes("creditNote") || only?.document !== undefined || (first && !per);
  const areNotes = isOfNotes && given.every(({ kind, total }) => kind.includes("creditNote") && total < 0);
  // The signs are turned on copies, so the rows of the caller stay as they were. One row that
  // isn't a negative credit note is enough to leave all signs alone.
  const rows = areNotes ? given.map((row) => ({ ...row, net: -row.net, total: -row.total })) : given;
  const count = countText(rows, query);
  const duties = rows.filter((row) => row.kind.includes("duty"));
  if (!isOfMoney(query) || (rows.length > 0 && duties.length === rows.length)) return count;
  if (duties.length > 0) {
    const others = rows.filter((row) => !duties.includes(row));
    // Duties are only counted. The rest holds none any more, so the second call goes past this
    // step.
    return `${figureOf(others, query)} e ${countText(duties, query)}`;
  }
  if (query.value === "days") return rows.length > 0 ? `${daysText(rows)} (${count})` : "non risulta nulla";
  if (!query.value && rows.length > 0 && rows.every(isNothing)) {
    const credit = sumMoney(rows, (row) => row.credit ?? 0);
    return `nulla da versare${credit > 0 ? `, a credito di ${formatEuro(credit)}` : ""}`;
  }
  // What is withheld from wages is paid with it, and stands in no document.
  const isMinimum = asksForRest(query) && rows.some((row) => row.isMinimum && exceeds(row.left ?? 0, 0));
  const amount = `${isMinimum ? "almeno " : ""}${formatEuro(sumOf(rows, query))}`;
  if (query.value === "lateCost" && !rows.every(isUnknown)) {
    const extra = sumMoney(rows, (row) => {
      const { penalty, interest } = lateCostOf(row, query);
      return penalty + interest;
    });
    // The remark on INPS takes the place of the extra cost and is told only where no penalty or
    // interest was worked out.
    const ofInps = rows.some(({ kind }) => kind.includes("inps")) ? ", senza le sanzioni dell'INPS" : "";
    const ofDelay = exceeds(extra, 0) ? `, di cui ${formatEuro(extra)} di sanzioni e interessi` : ofInps;
    const { paidOn, daysLate } = query;
    const late = daysLate ? `con ${counted(daysLate, "giorno", "giorni")} di ritardo` : "oggi";
    return `${amount}${ofDelay}, se paghi ${paidOn ? `il ${formatIsoDate(paidOn)}` : late}`;
  }
  if (query.value === "credit" || query.rows.every((kind) => kind === "money")) return amount;
  if (query.rows.every((kind) => kind === "result")) {
    const ofKind = (kind: Kind) => rows.filter((row) => row.kind.includes(kind));
    // Revenues and costs are shown without a sign; the result before them keeps its own.
    const [revenues, costs] = [ofKind("revenue"), ofKind("cost")].map((own) => formatEuro(Math.abs(sumOf(own, query))));
    return `${amount} (ricavi ${revenues}, costi ${costs})`;
  }
  const known = rows.filter((row) => !isUnknown(row));
  // One or two rows are called by their titles, more are only counted.
  if (known.length === 0 && rows.length > 0)
    return `${rows.length < 3 ? rows.map(datedTitle).join(" e ") : count}, importo non noto`;
  if (known.length < rows.length) {
    // The known rows go through `figureOf` again, now without any unknown one, and the others are
    // added as a number.
    return `${figureOf(known, query)}, più ${counted(rows.length - known.length, "versamento", "versamenti")} di importo non noto`;
  }
  if (query.value === "withheld") return `${amount} (${count})`;
  if (query.value === "vat") return `${amount} di IVA (${count})`;
  if (rows.length > 0 && rows.every(isOfRunningTime) && !exceeds(sumOf(rows, query), 0)) {
    const credit = asksForRest(query) ? 0 : sumMoney(rows, (row) => row.credit ?? 0);
    // Each row is floored at 0, so that a credit in one period doesn't hide what unsent invoices
    // add in another.
    const more = sumMoney(rows, ({ leftWithUnsent = 0 }) => Math.max(0, leftWithUnsent));
    const unsent = more > 0 ? `, ${formatEuro(more)} con le fatture ancora da inviare` : "";
    return `finora nulla da versare${credit > 0 ? `, a credito di ${formatEuro(credit)}` : ""}${unsent}`;
  }
  if (asksForRest(query)) return `${amount} (${count})${lateText(rows, query)}${runningText(rows, query)}`;
  const total = sumMoney(rows, (row) => row.total);
  // Both amounts are told only where VAT makes a difference: 1.000 net and 1.220 in all give two
  // figures, equal sums give one. Taxes are left out of this.
  const isWithVat = exceeds(Math.abs(total - sumMoney(rows, (row) => row.net)), 0) && !query.rows.includes("taxes");
  if (!isWithVat) return `${amount}${advanceText(rows, query) ?? ` (${count})${runningText(rows, query)}`}`;
  return `${amount} senza IVA, ${formatEuro(total)} con IVA (${count})`;
}

/**
 * Must be given at least one row, as `figureOf` sees to. A negative mean is early and a positive
 * one late: -3, 7 and 5 days give "in media 3 giorni dopo la scadenza".
 */
function daysText(rows: readonly Row[]): string {
  const mean = Math.round(rows.reduce((sum, row) => sum + daysOf(row), 0) / Math.max(1, rows.length));
  const days = counted(Math.abs(mean), "giorno", "giorni");
  const billed = rows.filter(({ billedOn, paidDate }) => billedOn && paidDate);
  // Without billed rows this is NaN, which is never told, because the next step uses it only if
  // all rows were billed and paid.
  const waited = sumMoney(billed, ({ billedOn, paidDate }) => daysBetween(billedOn!, paidDate!)) / billed.length;
  const sinceBilled =
    billed.length === rows.length ? `${counted(Math.round(waited), "giorno", "giorni")} dalla fattura, ` : "";
  const due = mean === 0 ? "alla scadenza" : `${days} ${mean < 0 ? "prima della" : "dopo la"} scadenza`;
  return `${rows.length > 1 ? "in media " : ""}${sinceBilled}${due}`;
}

/** "Il saldo di dicembre quant'era?" What was paid ahead is told from what was left then. */
function advanceText(rows: readonly Row[], query: Query): string | undefined {
  // Answers only for a single tax with no state asked for. Of 3.000 with 1.200 paid ahead it tells
  // 1.200 as advance and 1.800 as balance; undefined makes the caller fall back to the count.
  const [row, ...others] = rows;
  const { paidAhead = 0 } = row ?? {};
  const rest = roundMoney(sumOf(rows, query) - paidAhead);
  if (query.state || !row || others.length > 0 || paidAhead === 0 || isOfRunningTime(row) || !exceeds(rest, 0))
    return undefined;
  return `, di cui ${formatEuro(paidAhead)} di acconto e ${formatEuro(rest)} di saldo`;
}

function lateText(rows: readonly Row[], query: Query): string {
  // Works on single due dates instead of whole rows, so an invoice with one instalment overdue is
  // only partly late.
  const dues = rows.flatMap(asDue);
  const late = dues.filter(isLate);
  if (query.state === "late" || late.length === 0) return "";
  if (late.length === dues.length) return ", già scaduti";
  return `, di cui ${formatEuro(sumOf(late, query))} già scaduti (${countOf(late)})`;
}

/** VAT of a time that hasn't ended may still change. */
export function isOfRunningTime({ rows, isApart, left, states }: Row): boolean {
  // Such a row has a known `left` and no state at all, which keeps it apart from `isUnknown`,
  // where the state is open and `left` is missing.
  return rows === "taxes" && isApart === true && left !== undefined && states.length === 0;
}

function runningText(rows: readonly Row[], query: Query): string {
  const running = rows.filter(isOfRunningTime);
  // "finora" stands alone if all rows are still running; in a mixture their share is told,
  // provided it is above 0.
  if (running.length === 0) return "";
  if (running.length === rows.length) return ", finora";
  const amount = sumOf(running, query);
  return exceeds(amount, 0) ? `, di cui ${formatEuro(amount)} finora` : "";
}

/** Of a tax that is owed nobody knows yet how much it is. */
export function isUnknown({ rows, states, left, kind }: Row): boolean {
  // An amount of 0 is known; only a missing one counts here. Duties are excluded because they have
  // no amount to wait for.
  return rows === "taxes" && states.includes("open") && left === undefined && !kind.includes("duty");
}
