/*
 * Turns results already grouped by party, company, period or account into Italian answer lines. A
 * ranking opens with a sentence on the first group, adds a difference or a main seller where these
 * apply, and then lists the groups. The figure behind each name comes from one shared function, so
 * the opening sentence and the list agree. The groups are taken in the order in which they arrive
 * and are not sorted here, so the best one has to stand first already.
 */
import { latest } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { descending, groupBy } from "../../../../shared/lists";
import { agree, exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import type { Found, Group } from "../executor/found";
import { isOfThoseAway, isPunctual, longAway } from "../executor/groups";
import { asksForDocuments, asksForRest } from "../executor/worth";
import { type Query, type Row, times } from "../query";
import { formatIsoDate } from "../text";
import { countFirst, datedTitle, figureText, isOfMoney, isUnknown } from "./figures";
import { groupName, listed } from "./labels";
import { daysAhead, listOf, rowLine } from "./rows";
import { toBeBilled } from "./states";

// By whom, by what and by when.

/** A few things to do, or papers that are missing, are named. */
export const fewest = 3;

/** "Quanti clienti hanno fatture scadute?" */
export function countOfThem({ query, groups }: Found): string {
  // Parties are called suppliers only if every kind of row that was read is a purchase or a
  // payment. A query that mixes sales with purchases counts them as customers.
  if (query.per === "company") return counted(groups.length, "azienda", "aziende");
  const areSuppliers = query.rows.every((rows) => rows === "purchases" || rows === "payments");
  return areSuppliers ? counted(groups.length, "fornitore", "fornitori") : counted(groups.length, "cliente", "clienti");
}

/** "Rossi o Bianchi?" - "di quanto?" */
export function differenceOfTwo({ query, groups }: Found): string[] {
  // A difference is told only if the question named the two itself, by party, company or account,
  // and exactly two groups came back. Days are left out because they are no sum of money, and
  // equal amounts because the difference would be zero.
  const { only, per, rows } = query;
  const isNamed = ((per === "party" || per === "company") && only?.[per]) || (per === "account" && only?.things);
  const [one, other, ...others] = groups;
  if (
    !isNamed ||
    !other ||
    others.length > 0 ||
    !isOfMoney(query) ||
    query.value === "days" ||
    agree(one!.amount, other.amount)
  )
    return [];
  // "Senza IVA" is added only where it tells something: at least one row must have a total above
  // its net, and the query must read nothing but kinds in toBeBilled without asking for what is
  // left to pay.
  const hasVat = groups.some((group) => group.rows.some(({ net, total }) => exceeds(total, net)));
  const isNet = hasVat && !asksForRest(query) && rows.every((kind) => toBeBilled.has(kind));
  return [`Differenza: ${formatEuro(Math.abs(roundMoney(one!.amount - other.amount)))}${isNet ? " senza IVA" : ""}.`];
}

/**
 * The cases stand in order of precedence: a plain count, then a few rows written out one by one,
 * then the date of the last time, and otherwise the sum with its delay and its due days. Each
 * return keeps the later cases from being reached.
 */
function groupFigure({ rows, days }: Group, query: Query, context: AiContext): string {
  // "Quante fatture al mese?" Of customers it may be asked how many they are.
  const isOfNumber = asksForDocuments(query) || (query.ask === "number" && times.has(query.per));
  if (isOfNumber && isOfMoney(query) && !query.value && query.first?.of !== "date") return countFirst(rows, query);
  if (!isOfMoney(query) && rows.length <= fewest)
    return rows
      .map((row) => (query.per === "party" ? { ...row, partyName: undefined } : row))
      .map((row) => rowLine(row, context, query.per === "company" || undefined))
      .join("; ");
  // "Il più vecchio da quanto è fermo?"
  const isOfDays = days > 0 && (query.first?.of === "days" || (query.first?.of === "date" && asksForRest(query)));
  // ISO dates are compared here, with an empty one for a row that has none. If no date comes out,
  // the group falls through to the usual figure.
  const last = query.first?.of === "date" && !asksForRest(query) && latest(rows.map(({ date = "" }) => date));
  if (last) return `l'ultima volta il ${formatIsoDate(last)}, ${figureText(rows, query)}`;
  const late = isOfDays ? `${counted(days, "giorno", "giorni")} di ritardo, ` : "";
  // "Chi ha IVA arretrata?" A sum says nothing of the month that it is owed for.
  const areNamed =
    query.per === "company" && rows.length <= 5 && rows.every((row) => row.rows === "taxes" && row.left !== undefined);
  // "$1" puts back what the pattern found, so "(3 versamenti)" stays as it is unless the titles of
  // the taxes take its place. Brackets are stripped from those titles because they end up inside a
  // pair of brackets.
  const names = areNamed ? listed(rows.map((row) => datedTitle(row).replace(/[()]/g, ""))) : "$1";
  return `${late}${figureText(rows, query).replace(/\((\d+ versament[oi])\)/, `(${names})`)}${untilWhen(rows, query)}`;
}

/** "Gli F24 di giugno, per tutti?" Each client has his own days. */
function untilWhen(rows: readonly Row[], { per, state, time }: Query): string {
  // Without any time this is undefined and counts as no. If each period asked for is a single day,
  // the question holds the date already and it isn't repeated.
  const isOfDay = time?.periods.every(({ from, to }) => from === to && to !== "");
  const isAhead = ({ rows: kind, states, kind: kinds }: Row) =>
    kind === "taxes" && !states.includes("late") && !kinds.includes("duty");
  if (per !== "company" || state !== "open" || isOfDay || !rows.every(isAhead)) return "";
  // Rows with nothing left to pay have no day worth naming, but those of unknown amount keep
  // theirs. More than three different days would be too long for one line, so none is given.
  const days = daysAhead(rows.filter((row) => isUnknown(row) || exceeds(row.left ?? 0, 0)));
  return days.length > 0 && days.length <= fewest ? `, entro il ${listed(days.map(formatIsoDate))}` : "";
}

/**
 * Gives undefined where the query has no grouping or no order, or where no group was found, so
 * that the caller can answer in another way.
 */
export function ranking(found: Found, read: string, context: AiContext): string[] | undefined {
  const { query, groups } = found;
  if (!query.per || !query.first || groups.length === 0) return undefined;
  const [best] = groups;
  const name = groupName(best!.key, query, best!.rows, context);
  const nobody = isOfThoseAway(query) && best!.days < longAway ? "Nessuno manca da più di sei mesi. " : "";
  // "Chi paga puntuale?" The best of those who pay late isn't.
  const isOfBest = query.value === "days" && query.first.which === "least" && query.per === "party";
  // The punctual ones are cut off by their number, which holds only because they stand at the
  // front when the fewest days come first. Of five groups with two punctual ones, those two are
  // listed first and the other three follow under "Non sempre in tempo".
  const punctual = isOfBest ? groups.filter(isPunctual) : [];
  const late = isOfBest && punctual.length === 0 ? "Nessuno paga sempre in tempo, il migliore è " : "";
  const others = punctual.length > 0 ? groups.slice(punctual.length) : [];
  const shown = nobody ? groups.slice(0, fewest) : groups.filter((group) => !others.includes(group));
  const areThey = (query.per === "party" || query.per === "company") && !asksForDocuments(query);
  const number = query.ask === "number" && areThey && !nobody ? `${countOfThem(found)}. ` : "";
  return [
    `${nobody}${number}${late}${name}: ${groupFigure(best!, query, context)}.`,
    ...differenceOfTwo(found),
    ...mostOf(best!, query),
    `${read}:`,
    ...groupLines({ ...found, groups: shown }, context),
    ...(others.length > 0 ? ["Non sempre in tempo:", ...groupLines({ ...found, groups: others }, context)] : []),
  ];
}

/** "Cosa mi è costato di più?" An account may be called "Costi generali": who was paid for what tells more. */
function mostOf({ rows }: Group, { per, first, rows: kinds }: Query): string[] {
  // Only for the account that cost the most, and only if nothing but purchases was read. In any
  // other case the sellers stay empty and no line is written.
  const isOfThings = per === "account" && first?.which === "most" && kinds.join() === "purchases";
  const net = (own: readonly Row[]) => sumMoney(own, (row) => row.net);
  const sellers = [...groupBy(isOfThings ? rows : [], ({ partyName }) => partyName)];
  // The seller is chosen by the sum of all his rows, the purpose by his largest single one. The
  // empty default keeps this from failing where there is no seller.
  const [[name, own] = []] = sellers.toSorted(descending(([, ofOne]) => net(ofOne)));
  const [largest] = own?.toSorted(descending((row) => row.net)) ?? [];
  const purpose = largest?.fields?.purpose;
  return name && own && purpose ? [`Soprattutto ${name}, ${formatEuro(net(own))}: ${purpose}.`] : [];
}

export function groupLines({ query, groups }: Found, context: AiContext): string[] {
  // Twelve lines at least, and more if the question asked for more: "i primi 20" raises the limit
  // to 20.
  const most = Math.max(12, query.first?.count ?? 0);
  const line = (group: Group) =>
    `${groupName(group.key, query, group.rows, context)}: ${groupFigure(group, query, context)}`;
  if (groups.length <= most) return listOf(groups, line, most);
  // The other end of the order is shown too. Of 20 groups one reads the first 12, then "... (20 in
  // tutto)", then the twentieth.
  const last = groups.at(-1)!;
  return [...listOf(groups.slice(0, most), line, most), `- ... (${groups.length} in tutto)`, `- ${line(last)}`];
}
