import { todayUtc } from "../../../../shared/dates";
import { ascending, descending } from "../../../../shared/lists";
import { exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { ofUsual } from "../reading/conditions";
import { type AskedPeriod, isOfMonths, labelled, monthsOf, ofMonths, shifted, usualMonths } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { type Figure, figureText, heldAgainst } from "./comparison";

// The same figure at several times: held against each other, month by month, on average.

export interface OverTime {
  /** By how much the one is more than the other. */
  change?: number;
  /** "Di piu", "Si", "Settembre 2026". */
  verdict?: string;
  /** The time that all of it is about: the months that an average counts. */
  label?: string;
  said: string;
  /** Each time on a line of its own. */
  lines: string;
}

type Sum = Omit<Figure, "label" | "isTime">;
type SumOf = (part: AskedPeriod) => Sum;

/** Of what time the figures are where none is named. */
export function yearOf({ time }: Reading): AskedPeriod {
  return time?.period ?? usualMonths();
}

/** Told where several times are asked for, or each month of one. */
export function overTime(
  reading: Reading,
  period: AskedPeriod,
  sumOf: SumOf,
  { invoices }: AiContext,
): OverTime | undefined {
  const { each, time } = reading;
  const [first = todayUtc()] = invoices.map(({ issueDate }) => issueDate).sort();
  const { parts } = period;
  if (each === "average" && ofUsual.test(plainText(reading.text))) return againstUsual(reading, sumOf, first);
  const isOfBest = each === "most" || each === "least";
  if (!parts && isOfBest && time && monthsOf(period).length === 1) return whetherBest(reading, period, sumOf, first);
  if (!parts) return each && each !== "document" ? monthly(reading, period, sumOf, first) : undefined;
  const figureOf = (part: AskedPeriod): Figure => ({ label: labelOf(part), isTime: true, ...sumOf(part) });
  const figures = parts.map(figureOf);
  const lines = linesOf(figures, reading);
  if (isOfBest) {
    const over = figures.filter((_, place) => parts[place]!.to < todayUtc());
    return standingOut(reading, period, figures, over.length > 0 ? over : figures);
  }
  const other = time?.comparedWith;
  const own = parts.find((part) => part !== other);
  if (other && own && parts.length === 2) {
    const held = other.to < first ? withoutOther(own, other, reading, figureOf) : undefined;
    const compared = held ?? heldAgainst(figureOf(own), figureOf(other), reading);
    // Of a year in which the archive begins there may be a month only.
    const begins = ofMonths(Number(first.slice(0, 4)), Number(first.slice(5, 7)));
    const since =
      other.from < begins.from && other.to >= first ? `; i documenti in archivio partono da ${begins.label}` : "";
    const change = held ? undefined : roundMoney(sumOf(own).net - sumOf(other).net);
    return { ...compared, change, said: compared.said + since + wholeYear(other, reading, sumOf, first), lines };
  }
  const label = parts.length > 3 ? labelled(period.from, period.to).label : period.label;
  const texts = figures.map((one) => `${one.label} ${figureText(one, reading)}`);
  return { label, said: `${figureText({ label, ...sumOf(period) }, reading)}; ${texts.join("; ")}`, lines };
}

/** Before the first document there is nothing to hold a time against. */
function withoutOther(own: AskedPeriod, other: AskedPeriod, reading: Reading, figureOf: (part: AskedPeriod) => Figure) {
  const [before, last] = [-2, -1].map((count) => shifted(ofMonths(Number(todayUtc().slice(0, 4)), monthNow()), count));
  const ofMonth =
    other.label.includes(" fino al ") && before && last
      ? `. Gli ultimi due mesi: ${heldAgainst(figureOf(last), figureOf(before), reading).said}`
      : "";
  return {
    verdict: undefined,
    said: `${labelOf(own)} ${figureText(figureOf(own), reading)}; di prima (${other.label}) non ci sono documenti, quindi non posso confrontare${ofMonth}`,
  };
}

const monthNow = () => Number(todayUtc().slice(5, 7));

/** A year that was cut to be as long as the running one is told as a whole, too. */
function wholeYear({ label, from, to }: AskedPeriod, reading: Reading, sumOf: SumOf, first: string): string {
  if (!label.includes(" fino al ") || to < first) return "";
  const year = Number(from.slice(0, 4));
  const whole = (asked: number) => figureText({ label, ...sumOf(ofMonths(asked, 1, 12)) }, reading);
  // A year that has only just begun says little.
  const before = monthNow() <= 3 && Number(first.slice(0, 4)) < year ? `, nel ${year - 1} ${whole(year - 1)}` : "";
  return `; in tutto il ${year} ${whole(year)}${before}`;
}

function together(figures: readonly Sum[]): Figure {
  const sum = (amount: (one: Sum) => number) => sumMoney(figures, amount);
  const isCounted = figures.every(({ count }) => count !== undefined);
  return {
    label: "",
    net: sum(({ net }) => net),
    total: sum(({ total }) => total),
    ...(isCounted && { count: sum(({ count = 0 }) => count) }),
  };
}

function linesOf(figures: readonly Figure[], reading: Reading): string {
  return figures.map((one) => `\n- ${one.label}: ${figureText(one, reading)}`).join("");
}

/** "Novembre 2026 finora". */
function labelOf({ label, from, to }: AskedPeriod): string {
  const isRunning = from < todayUtc() && to >= todayUtc();
  return isRunning && !/^(?:quest|gli ultimi|dal )/.test(label) ? `${label} finora` : label;
}

/** A month, or the last one that is over, held against what it is on average. */
function againstUsual(reading: Reading, sumOf: SumOf, first: string): OverTime | undefined {
  const months = monthsIn(usualMonths(), sumOf, first).filter(({ part }) => part.to < todayUtc());
  const asked = reading.time?.period.parts?.at(-1) ?? reading.time?.period;
  const those = asked ? monthsIn(asked, sumOf, first) : months.slice(-1);
  const own = those.length === 1 || !asked ? those[0] : { ...meanOf(those), label: `${labelOf(asked)} al mese` };
  if (!own || months.length === 0) return undefined;
  const usual = { ...meanOf(months), label: "in media al mese" };
  return { ...heldAgainst(own, usual, reading), lines: linesOf(months, reading) };
}

function meanOf(months: readonly Figure[]): Figure {
  const { net, total } = together(months);
  return { label: "", net: net / months.length, total: total / months.length };
}

function monthsIn(period: AskedPeriod, sumOf: SumOf, first: string): (Figure & { part: AskedPeriod })[] {
  return monthsOf(period)
    .filter((month) => month <= todayUtc().slice(0, 7) && month >= first.slice(0, 7))
    .map((month) => ofMonths(Number(month.slice(0, 4)), Number(month.slice(5))))
    .filter(({ from }) => from >= period.from || isOfMonths(period))
    .map((part) => ({ part, label: labelOf(part), ...sumOf(part) }));
}

function meanText(counted: readonly Figure[], reading: Reading, unit = "mese"): string {
  return `in media ${figureText(together(counted), reading, Math.max(1, counted.length))} al ${unit}`;
}

/** What something costs is known by the month, too: "ogni mese 45,00 €", "in media 77,80 € al mese". */
export function eachMonthText(reading: Reading, period: AskedPeriod, sumOf: SumOf, { invoices }: AiContext): string {
  const [first = todayUtc()] = invoices.map(({ issueDate }) => issueDate).sort();
  const months = monthsIn(period, sumOf, first).filter(({ part }) => part.to < todayUtc());
  const paid = months.filter(({ total }) => exceeds(total, 0));
  // What is bought now and then has no month's price.
  if (period.parts || paid.length < 3 || 2 * paid.length < months.length) return "";
  const isSame = paid.every(({ total }) => total === paid[0]!.total);
  return isSame ? `; ogni mese ${figureText(paid[0]!, reading)}` : `; ${meanText(months, reading)}`;
}

/** "Agosto e stato il mese migliore?" */
function whetherBest(reading: Reading, own: AskedPeriod, sumOf: SumOf, first: string): OverTime {
  const best = monthly(reading, ofMonths(Number(own.from.slice(0, 4)), 1, 12), sumOf, first);
  return { ...best, verdict: best.label === labelOf(own) ? "Si" : "No" };
}

/** The best or worst of some months or quarters, or the first of them where several are asked for. */
function standingOut(reading: Reading, { label, parts }: AskedPeriod, begun: Figure[], over: Figure[]): OverTime {
  const isMost = reading.each === "most";
  const inOrder = isMost ? begun.toSorted(descending(({ net }) => net)) : over.toSorted(ascending(({ net }) => net));
  const [best] = inOrder;
  if (!best) return { label, said: "nessun documento", lines: "" };
  const lines = linesOf(begun, reading);
  // "In quali mesi ho fatturato piu di 1000 euro?"
  const { amount } = reading;
  if (amount && amount.from !== amount.to) {
    const those = begun.filter(({ net }) => net >= amount.from && net <= amount.to);
    const texts = those.map((one) => `${one.label} ${figureText(one, reading)}`);
    return {
      label,
      said: `${those.length} ${parts ? "" : "mesi "}su ${begun.length}${those.length > 0 ? `: ${texts.join("; ")}` : ""}`,
      lines,
    };
  }
  const several = /\b(?:(due|2|quattro|4|cinque|5) )?(?:\w+ )?(?:mesi|trimestri)\b/.exec(plainText(reading.text));
  if (several) {
    const count = several[1] ? (/^(?:due|2)$/.test(several[1]) ? 2 : /^[q4]/.test(several[1]) ? 4 : 5) : 3;
    const texts = inOrder.slice(0, count).map((one) => `${one.label} ${figureText(one, reading)}`);
    return { label, said: `i mesi piu ${isMost ? "alti" : "bassi"}: ${texts.join("; ")}`, lines };
  }
  const unit = parts && monthsOf(parts[0]!).length === 3 ? "trimestre" : "mese";
  const among = /^\d{4}/.test(label) ? `del ${label}` : parts ? "" : `${/^d/.test(label) ? "" : "tra "}${label}`;
  const rank = `il ${unit} piu ${isMost ? "alto" : "basso"} ${among}`.trim();
  return { label: best.label, said: `${figureText(best, reading)}, ${rank}; ${meanText(over, reading, unit)}`, lines };
}

/** Each month that is over; the running one still lacks its last documents. */
function monthly(reading: Reading, period: AskedPeriod, sumOf: SumOf, first: string): OverTime {
  const { each } = reading;
  const today = todayUtc();
  const begun = monthsIn(period, sumOf, first);
  const over = begun.filter(({ part }) => part.to < today);
  const counted = over.length > 0 ? over : begun;
  if (each === "most" || each === "least") return standingOut(reading, period, begun, counted);
  const mean = meanText(counted, reading);
  const lines = linesOf(begun, reading);
  const last = counted.at(-1);
  const { net, total } = together(counted);
  const ofYear = { label: "", net: (12 * net) / counted.length, total: (12 * total) / counted.length };
  const yearAhead = /\b(?:ritmo|passo|avanti cosi)\b/.test(plainText(reading.text))
    ? `; a questo ritmo in un anno circa ${figureText(ofYear, reading)}`
    : "";
  const [from, to] = [counted[0]?.part.from, last?.part.to];
  return each === "average"
    ? {
        label: from && to ? labelled(from, to).label : period.label,
        said: `${mean}, in tutto ${figureText(together(counted), reading)}${yearAhead}`,
        lines,
      }
    : {
        label:
          begun[0] && !isOfMonths(period) ? labelled(begun[0].part.from, begun.at(-1)!.part.to).label : period.label,
        said: `${figureText(together(begun), reading)}, ${mean}${lines}`,
        lines: "",
      };
}
