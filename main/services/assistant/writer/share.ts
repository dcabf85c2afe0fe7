import { formatEuro, formatPercentOneDecimal } from "../../../../shared/format";
import { agree, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import type { Group, RowsOf } from "../executor/found";
import { run } from "../executor/run";
import { asksForRest, sumOf } from "../executor/worth";
import { ever, type Query } from "../query";
import { figureText } from "./figures";
import { groupName, listed, periodLabel, whatWasRead } from "./labels";
import { listOf } from "./rows";
import { tell } from "./tell";
import type { Told } from "./told";

// What part of all something is.

/**
 * "Quanto pesa Rossi sul fatturato?" His part of all that there is of that time. What was spent is a part of all costs, and
 * takes so much of the revenue: "quanto incide il gasolio?" may ask for either.
 */
export function shareOf(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { only = {}, rows, time, per, value } = query;
  if (value !== "share") return undefined;
  if (per) return sharesOf(query, rowsOf, context);
  const company = only.company ?? companiesOf(query, rowsOf);
  const ofCompany = company && { company };
  // What is left of what was sold, and not of itself.
  const isOfAll = rows[0] === "result" && !only.party && !only.matter;
  const all: Query = { ...query, ask: "amount", only: ofCompany };
  // "Che percentuale dei crediti è scaduta?"
  const isOfLate = query.state === "late" && !only.party && !only.matter;
  // "Che percentuale delle fatture è pagata?" is a part of all.
  const state = isOfLate ? "open" : query.state === "paid" ? undefined : query.state;
  const whole = run({ ...all, state, rows: isOfAll ? ["sales"] : rows }, rowsOf);
  const asked: Query = { ...query, ask: "amount", time: time ?? whole.query.time };
  const own = run(asked, rowsOf);
  const isOfCosts = only.matter && (rows[0] === "result" || own.rows.length === 0);
  const part = isOfCosts ? run({ ...asked, rows: ["purchases"] }, rowsOf) : own;
  const told = tell(part, context);
  const amount = sumOf(part.rows, query);
  const isOfPurchases = part.query.rows.join() === "purchases";
  const costs = isOfCosts ? run({ ...all, rows: ["purchases"], time: asked.time }, rowsOf) : whole;
  const ofAll = asksForRest(query) ? `di tutto quello che è ${state === "late" ? "scaduto" : "aperto"}` : "dei costi";
  const shares =
    isOfPurchases || asksForRest(query)
      ? [shareText(amount, sumOf(costs.rows, query), ofAll), ofRevenue(amount, { ...all, time: asked.time }, rowsOf)]
      : [shareText(amount, sumOf(whole.rows, query))];
  const said = shares.filter((share) => share !== undefined);
  if (told.isEmpty || said.length === 0) return told;
  const size = query.ask === "whether" ? sizeOf(amount / sumOf(isOfPurchases ? costs.rows : whole.rows, query)) : "";
  return { ...told, text: `${size}${listed(said)}${asksForRest(query) ? "" : " senza IVA"}. ${told.text}` };
}

/** "Dipende molto da Rossi?", "pesa poco?" */
function sizeOf(share: number): string {
  if (share > 0.5) return "Più della metà: ";
  return share < 0.1 ? "Poco: " : "";
}

/** A customer's part is one of what his own supplier has sold, and of no other client of the firm. */
function companiesOf({ rows, only }: Query, rowsOf: RowsOf): string[] | undefined {
  if (!only?.party?.length) return undefined;
  const own = run({ rows, only: { party: only.party }, ask: "amount", time: ever }, rowsOf).rows;
  return own.length > 0 ? [...new Set(own.map(({ companyId }) => companyId))] : undefined;
}

/** "Tutto dallo stesso fornitore?", "quanto pesano i clienti?" */
function sharesOf(query: Query, rowsOf: RowsOf, context: AiContext): Told {
  const first = { which: "most", of: "amount" } as const;
  const found = run({ ...query, ask: "amount", value: undefined, first }, rowsOf);
  const told = tell(found, context);
  const [most] = found.groups;
  const whole = sumOf(found.rows, found.query);
  if (!most || whole <= 0) return told;
  const name = (group: Group) => groupName(group.key, found.query, group.rows, context);
  const share = (group: Group) => formatPercentOneDecimal((100 * group.amount) / whole);
  const isAll = agree(most.amount, whole);
  const lines = listOf(found.groups, (group) => `${name(group)}: ${share(group)}, ${formatEuro(group.amount)}`);
  const read = `${whatWasRead(found.query, context)}: ${figureText(found.rows, found.query)}.`;
  const count = found.groups.length;
  const largest = isAll ? `Uno solo: ${name(most)}` : `Il primo è ${name(most)} con il ${share(most)}, su ${count}`;
  return { ...told, text: [`${largest}. ${read}`, ...lines].join("\n") };
}

/** Nothing is told as a part of itself. */
function shareText(amount: number, whole: number, name?: string): string | undefined {
  if (whole <= 0 || (name && agree(amount, whole))) return undefined;
  const share = formatPercentOneDecimal((100 * amount) / whole);
  return name ? `${share} ${name} (${formatEuro(whole)})` : `${share} di ${formatEuro(whole)}`;
}

/** "Sono tanti rispetto al fatturato?" What is still open has its VAT, and may be of any time: it is held against a year. */
function ofRevenue(amount: number, query: Query, rowsOf: RowsOf): string | undefined {
  const isOfRest = asksForRest(query);
  const time = isOfRest && query.time?.by !== "own" ? undefined : query.time;
  const found = run({ ...query, rows: ["sales"], state: undefined, time }, rowsOf);
  const sold = found.lastYear ?? found;
  if (!isOfRest) return shareText(amount, sumOf(sold.rows, query), "dei ricavi");
  const [period] = sold.query.time?.periods ?? [];
  const name = ["delle vendite con IVA", period && periodLabel(period)].filter(Boolean).join(", ");
  return shareText(
    amount,
    sumMoney(sold.rows, ({ total }) => total),
    name,
  );
}
