import { latest, monthLabel, monthsApart, monthsBetween, todayUtc } from "../../../../shared/dates";
import { ascending, groupBy } from "../../../../shared/lists";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { isWithin } from "../executor/matching";
import { regularOf } from "../executor/regular";
import { run } from "../executor/run";
import { withoutNotes } from "../executor/worth";
import { ever, type Period, type Query, type Row, type RowKind } from "../query";
import { formatIsoDate } from "../text";
import { companyName, groupName, whatWasRead } from "./labels";
import { unissuedText } from "./remarks";
import { listOf } from "./rows";
import { tell } from "./tell";
import { namedIn, type Told } from "./told";

/** What is said where nobody lacks any. */
const allHave: Partial<Record<RowKind, string>> = {
  sales: "Tutti hanno comprato",
  purchases: "Hai comprato da tutti",
  collections: "Tutti hanno pagato",
};

/** Whoever has none, or a month that has none, and what there was before. */
interface Lacking {
  key: string;
  /** Of a month, where there are several companies. */
  companyId?: string;
  of?: string;
  earlier: Row[];
}

/** "Clienti che non hanno comprato quest'anno", "mesi senza fatture": who has none then, and when he had some last. */
export function withoutAny(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, state, per, only } = query;
  const [kind, ...others] = rows;
  const all = others.length === 0 ? allHave[kind!] : undefined;
  if (state !== "missing" || !all) return undefined;
  const found = run({ ...query, state: undefined, first: undefined, ask: "amount" }, rowsOf);
  const { time = ever } = found.query;
  const known = withoutNotes(run({ rows, only, ask: "amount", time: ever }, rowsOf).rows);
  const own = lackingIn(time.periods, known, query, rowsOf);
  const lacking =
    own?.length === 0 && kind === "purchases" && per === "month" ? billsMissing(known, time.periods) : own;
  const told = tell(found, context);
  if (!lacking || found.closed.length > 0 || (lacking.length === 0 && known.length === 0)) return told;
  const before = beginning(query, known);
  const inEach = before ? `${before}, poi ce ne sono in ogni mese` : "Ce ne sono in ogni mese";
  const whole = per === "month" ? inEach : per === "company" ? "Ce ne sono per ogni azienda" : all;
  if (lacking.length === 0) return { ...told, text: `${whole}. ${told.text}` };
  const nameOf = ({ key, earlier, companyId, of }: Lacking) =>
    [companyId && companyName(companyId, context), of, groupName(key, query, earlier, context)]
      .filter(Boolean)
      .join(", ");
  const lines = listOf(
    lacking,
    (one) => {
      const last = latest(one.earlier.map(({ date = "" }) => date));
      return last ? `${nameOf(one)}: l'ultima volta il ${formatIsoDate(last)}` : nameOf(one);
    },
    20,
  );
  // Whose invoice was refused has bought something all the same.
  const keys = new Set(lacking.map(({ key }) => key));
  const unissued = found.apart.filter((row) => keys.has(keyOf(row, per) ?? ""));
  const read = whatWasRead({ ...query, time }, context);
  return {
    text: [
      `${before ? `${before}. ` : ""}${read}: ${countOf(lacking, query)}.`,
      ...lines,
      unissuedText(unissued, context) ?? [],
    ]
      .flat()
      .join("\n"),
    named: {
      ...namedIn(lacking.flatMap(({ earlier }) => earlier.slice(0, 1))),
      ...(per === "month" && { month: lacking.map(({ key }) => key) }),
    },
    actions: [],
  };
}

/** "Mancano dei mesi nel 2025?" Of those before the first document nobody knows whether there was anything. */
function beginning({ time, per }: Query, known: readonly Row[]): string {
  const [begun = ""] = known.map(({ date = "" }) => date.slice(0, 7)).sort();
  const isBefore = per === "month" && time?.periods.some(({ from }) => from && from.slice(0, 7) < begun);
  return isBefore ? `Prima di ${monthLabel(begun)} non c'è niente` : "";
}

function keyOf({ companyId, partyId, date }: Row, per: Query["per"]): string | undefined {
  return per === "company" ? companyId : per === "party" ? partyId : date?.slice(0, 7);
}

function countOf({ length }: Lacking[], { per, rows }: Query): string {
  if (per === "month") return counted(length, "mese", "mesi");
  if (per === "company") return counted(length, "azienda", "aziende");
  return rows[0] === "purchases" ? counted(length, "fornitore", "fornitori") : counted(length, "cliente", "clienti");
}

/** The months that are over, since there is something. A bill that comes every two months is missing in every other. */
function monthsWithout(rows: readonly Row[], isOfOne: boolean): string[] {
  const every = (isOfOne && regularOf(rows)?.every) || 1;
  const had = new Set(rows.map(({ date = "" }) => date.slice(0, 7)));
  const since = [...had].sort()[0]!;
  let last = since;
  return monthsBetween(since, todayUtc()).filter((month) => {
    if (had.has(month)) last = month;
    return month < todayUtc().slice(0, 7) && !had.has(month) && monthsApart(last, month) % every === 0;
  });
}

const isMonthOf = (periods: readonly Period[]) => (month: string) =>
  periods.some(({ from, to }) => from.slice(0, 7) <= month && (!to || month <= to.slice(0, 7)));

/** "Manca qualche bolletta?" That of the phone comes each month, but of the electricity one may be missing. */
function billsMissing(known: readonly Row[], periods: readonly Period[]): Lacking[] {
  const bills = known.filter(({ kind, partyId }) => partyId && kind.includes("invoice"));
  return [...groupBy(bills, ({ companyId, partyId }) => `${companyId} ${partyId}`).values()].flatMap((own) => {
    const { every = 12 } = regularOf(own) ?? {};
    const last = latest(own.map(({ date = "" }) => date))!;
    // Whoever has sent none for long sends none any more.
    const isExpected = (month: string) => every <= 3 && monthsApart(last, month) <= 2 * every;
    const months = monthsWithout(own, true).filter((month) => isExpected(month) && isMonthOf(periods)(month));
    return months.map((key) => ({ key, of: own[0]!.partyName, earlier: [] }));
  });
}

/**
 * Of customers those who had some before, or any of the register if no time is meant; of the firm's clients all; of months
 * those that are over since there is something.
 */
function lackingIn(
  periods: readonly Period[],
  known: readonly Row[],
  { rows, per, only }: Query,
  rowsOf: RowsOf,
): Lacking[] | undefined {
  const inTime = known.filter(({ date }) => periods.some((period) => isWithin(period, date)));
  const begins = periods.map(({ from }) => from).sort()[0]!;
  const before = known.filter(({ date = "" }) => date < begins);
  if (per === "month") {
    const ofCompanies = groupBy(known, ({ companyId }) => companyId);
    return [...ofCompanies].flatMap(([companyId, own]) =>
      monthsWithout(own, (only?.matter ?? only?.party) !== undefined)
        .filter(isMonthOf(periods))
        .map((key) => ({ key, earlier: [], ...(ofCompanies.size > 1 && { companyId }) })),
    );
  }
  if (per !== "party" && per !== "company") return undefined;
  const had = new Set(inTime.map((row) => keyOf(row, per)));
  const register: Query =
    per === "company"
      ? { rows: ["companies"], ask: "number", only }
      : {
          rows: ["parties"],
          ask: "number",
          only: { ...only, kind: [rows[0] === "purchases" ? "supplier" : "customer"] },
        };
  const registered = per === "company" || begins === "" ? run(register, rowsOf).rows : [];
  const all = groupBy([...before, ...registered], (row) => keyOf(row, per));
  return [...all]
    .flatMap(([key, earlier]) => (key && !had.has(key) ? [{ key, earlier }] : []))
    .toSorted(ascending(({ earlier }) => latest(earlier.map(({ date = "" }) => date)) ?? ""));
}
