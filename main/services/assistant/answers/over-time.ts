import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { ascending, descending } from "../../../../shared/lists";
import { roundMoney, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { type AskedPeriod, labelled, monthsOf, ofMonths, usualMonths, usualYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { amountText, type InvoiceSums } from "./invoices";

// The same figure at several times: held against each other, month by month, on average.

type Sum = Pick<InvoiceSums, "net" | "total">;
type Timed = Sum & { part: AskedPeriod };

export interface OverTime {
  /** "Di piu", "Si", "Settembre 2026". */
  verdict?: string;
  /** The time that all of it is about: the months that an average counts. */
  label?: string;
  said: string;
  /** Each time on a line of its own. */
  lines: string;
}

/** Of what time the figures are where none is named. */
export function yearOf({ time, each }: Reading): AskedPeriod {
  return time?.period ?? (each ? usualMonths() : usualYear());
}

/** Told where several times are asked for, or each month of one. */
export function overTime(
  reading: Reading,
  period: AskedPeriod,
  sumOf: (part: AskedPeriod) => Sum,
  context: AiContext,
): OverTime | undefined {
  const { each, vat, time } = reading;
  // Before the first document there is nothing to be told.
  const [first = todayUtc()] = context.invoices.map(({ issueDate }) => issueDate).sort();
  if (period.parts) {
    const timed = period.parts.map((part) => ({ part, ...sumOf(part) }));
    const lines = linesOf(timed, vat);
    const other = timed.find(({ part }) => part === time?.comparedWith);
    const own = timed.find((one) => one !== other);
    if (timed.length === 2 && own && other)
      return {
        ...(other.part.to < first ? withoutOther(own, other, vat) : heldText(own, other, reading, sumOf)),
        lines,
      };
    const sum = { net: sumMoney(timed, ({ net }) => net), total: sumMoney(timed, ({ total }) => total) };
    const texts = timed.map((one) => `${one.part.label} ${amountText(one, vat)}`);
    return { label: period.label, said: `${amountText(sum, vat)}; ${texts.join("; ")}`, lines };
  }
  return each ? monthly(reading, period, sumOf, first) : undefined;
}

function withoutOther(own: Timed, { part }: Timed, vat: Reading["vat"]): Pick<OverTime, "said"> {
  return {
    said: `${labelOf(own.part)} ${amountText(own, vat)}; di prima (${part.label}) non ci sono documenti, quindi non posso confrontare`,
  };
}

function linesOf(timed: Timed[], vat: Reading["vat"]): string {
  return timed.map((one) => `\n- ${labelOf(one.part)}: ${amountText(one, vat)}`).join("");
}

/** "Novembre 2026 finora". */
function labelOf({ label, from, to }: AskedPeriod): string {
  return from <= todayUtc() && to >= todayUtc() && !/^(oggi|quest)/.test(label) ? `${label} finora` : label;
}

const less = /\b(?:meno|peggio|cal(?:at|and|o)\w*|diminu\w+|sces\w+|scend\w+|ridott\w+|bass\w+|minor\w*)\b/;
const more = /\b(?:piu|meglio|aument\w+|cresc\w+|sal(?:it|end)\w+|maggior\w*|superior\w*|alt\w+)\b/;
const asksWhich = /\bo (?:(?:a|ad|in|nel|nell|il|l|la|quest\w) )?(?!meno|peggio|no\b)\w+/;
const asksWhat = /\b(?:quant\w*|quali?|come|cosa|perche|confront\w*|differenz\w*|chi|dove)\b/;

/** What the comparison comes to: "piu o meno?", "a settembre o a ottobre?", "sono aumentate?" */
export function comparedVerdict({ text }: Pick<Reading, "text">, own: string, other: string, change: number) {
  const said = plainText(text);
  if (/\b(?:piu|meglio) o (?:di )?(?:meno|peggio)\b|\bmeno o (?:di )?piu\b/.test(said)) {
    return change === 0 ? "Uguale" : change > 0 ? "Di piu" : "Di meno";
  }
  const isLess = less.test(said);
  if (change === 0 || asksWhat.test(said) || (!isLess && !more.test(said))) return undefined;
  if (asksWhich.test(said)) {
    const [label = ""] = [isLess === change < 0 ? own : other];
    return label[0]!.toUpperCase() + label.slice(1);
  }
  return isLess === change < 0 ? "Si" : "No";
}

function heldText(
  own: Timed,
  other: Timed,
  reading: Reading,
  sumOf: (part: AskedPeriod) => Sum,
): Pick<OverTime, "verdict" | "said"> {
  const measure = reading.vat === "with" ? "total" : "net";
  const change = roundMoney(own[measure] - other[measure]);
  const text = (one: typeof own) => `${labelOf(one.part)} ${formatEuro(one[measure])}`;
  const share = other[measure] > 0 ? ` (${signed(change)}${percent(change / other[measure])})` : "";
  // A year that is cut to be like the running one.
  const { from, to } = other.part;
  const year = Number(from.slice(0, 4));
  const isCut = from.endsWith("-01-01") && !to.endsWith("-12-31") && / fino al /.test(other.part.label);
  const whole = isCut ? `; in tutto il ${year} ${formatEuro(sumOf(ofMonths(year, 1, 12))[measure])}` : "";
  return {
    verdict: comparedVerdict(reading, own.part.label, other.part.label, change),
    said: `${text(own)}, ${text(other)}, differenza ${signed(change)}${formatEuro(change)}${share}${whole}`,
  };
}

const signed = (change: number) => (change > 0 ? "+" : "");
const percent = (share: number) => `${(share * 100).toFixed(1).replace(".", ",").replace(",0", "")}%`;

/** Each month that is over; the running one still lacks its last documents. */
function monthly(
  { each, vat }: Reading,
  period: AskedPeriod,
  sumOf: (part: AskedPeriod) => Sum,
  first: string,
): OverTime {
  const today = todayUtc();
  const begun = monthsOf(period)
    .filter((month) => month <= today.slice(0, 7) && month >= first.slice(0, 7))
    .map((month) => ofMonths(Number(month.slice(0, 4)), Number(month.slice(5))))
    .map((part) => ({ part, ...sumOf(part) }));
  const over = begun.filter(({ part }) => part.to < today && part.from >= period.from);
  const counted = over.length > 0 ? over : begun;
  const sum = (months: typeof begun) => ({
    net: sumMoney(months, ({ net }) => net),
    total: sumMoney(months, ({ total }) => total),
  });
  const { net, total } = sum(counted);
  const count = Math.max(1, counted.length);
  const mean = `in media ${amountText({ net: net / count, total: total / count }, vat)} al mese`;
  const order = each === "least" ? ascending : descending;
  const best = (each === "least" ? counted : begun).toSorted(order<(typeof begun)[number]>((one) => one.net))[0];
  const lines = linesOf(begun, vat);
  if ((each === "most" || each === "least") && best) {
    const month = best.part.label;
    return {
      label: period.label,
      verdict: month[0]!.toUpperCase() + month.slice(1),
      said: `${month} ${amountText(best, vat)}, ${mean}`,
      lines,
    };
  }
  const [from, to] = [counted[0]?.part.from, counted.at(-1)?.part.to];
  return each === "average"
    ? {
        label: from && to ? labelled(from, to).label : period.label,
        said: `${mean}, in tutto ${amountText({ net, total }, vat)}`,
        lines,
      }
    : { label: period.label, said: `${amountText(sum(begun), vat)}, ${mean}${lines}`, lines: "" };
}
