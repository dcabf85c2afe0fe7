/*
 * Puts recurring prices and their changes into Italian sentences. Two routes lead there: a steady
 * price is compared with an earlier one, while bills that vary are compared one with another. Both
 * pass net amounts to differenceText, which words the gap, and both give undefined when the
 * regular item isn't of their sort.
 */
import { monthLabel } from "../../../../shared/dates";
import { formatEuro, formatPercentOneDecimal } from "../../../../shared/format";
import { exceeds, roundMoney } from "../../../../shared/money";
import { type Bill, type Regular, yearBefore, yearly } from "../executor/regular";
import { formatIsoDate } from "../text";

// How the price of what comes regularly is told, and how it has changed.

/** "A trimestre". */
export function rhythmText({ every }: Regular): string {
  if (every >= yearly) return "all'anno";
  return { 1: "al mese", 3: "a trimestre" }[every] ?? `ogni ${every} mesi`;
}

export function priceText({ net, total }: Pick<Bill, "net" | "total">): string {
  return exceeds(total, net) ? `${formatEuro(net)} senza IVA, ${formatEuro(total)} con IVA` : formatEuro(net);
}

/** "30,00 € di piu al mese (+3,2%)". */
export function differenceText(now: number, then: number, unit = ""): string {
  const difference = roundMoney(now - then);
  if (difference === 0) return "Differenza nulla, lo stesso";
  const sign = difference > 0 ? "+" : "";
  // The share is taken of the absolute earlier amount, so its sign follows the difference even if
  // that amount is negative: from 30 to 31 is 1 / 30, about +3.3%. An earlier amount of zero gets
  // no share, as it would divide by zero.
  const share = then === 0 ? "" : ` (${sign}${formatPercentOneDecimal((difference / Math.abs(then)) * 100)})`;
  return `${formatEuro(Math.abs(difference))} di ${difference > 0 ? "più" : "meno"}${unit}${share}`;
}

/** "È aumentato?", "quant'era prima dell'aumento?", "l'anno scorso era meno?" */
export function steadyChange(regular: Regular, isOfLastYear: boolean): string | undefined {
  const { price, before, every, bills } = regular;
  if (!price) return undefined;
  // Falls back to the price before the change when last year isn't asked for or has no bill to
  // compare.
  const then = (isOfLastYear && yearBefore(regular, bills.at(-1)!)) || before;
  const unit = every >= yearly ? "" : ` ${rhythmText(regular)}`;
  const since = `da ${monthLabel(price.since)}`;
  if (!then || then.net === price.net) return `Sempre lo stesso: ${priceText(price)}${unit} ${since}`;
  const withVat = exceeds(price.total, price.net)
    ? `, senza IVA; con IVA ${formatEuro(price.total)}, prima ${formatEuro(then.total)}`
    : "";
  const amounts = `${formatEuro(price.net)}, prima ${formatEuro(then.net)}`;
  // Scales the gap to twelve months: 10 € more every 3 months is 10 * 12 / 3 = 40 € in a year.
  const more = formatEuro(Math.abs(roundMoney(((price.net - then.net) * 12) / every)));
  const inAYear = every < yearly ? `. In un anno ${more} di ${price.net > then.net ? "più" : "meno"}` : "";
  return `${differenceText(price.net, then.net, unit)} ${since}: ${amounts}${withVat}${inAYear}`;
}

/** Electricity costs something else each time: the last bill is held against that of a year before, and the one before it. */
export function lastChange(regular: Regular): string | undefined {
  const { bills, areSingle } = regular;
  // Bills must run from oldest to newest; toReversed copies, so the shared array keeps that order.
  const [last, previous] = bills.toReversed();
  const then = yearBefore(regular, last!);
  if (!areSingle) return undefined;
  // The previous bill is left out when it is itself the one of a year before, so no amount is told
  // twice.
  const told = [
    `l'ultima volta ${formatEuro(last!.net)} il ${formatIsoDate(last!.date)}`,
    then !== previous && `quella prima ${formatEuro(previous!.net)}`,
    then && `un anno prima ${formatEuro(then.net)}`,
  ].filter(Boolean);
  const withVat = exceeds(last!.total, last!.net) ? ", senza IVA" : "";
  const against = then ? "rispetto a un anno prima" : "rispetto alla volta prima";
  return `${differenceText(last!.net, (then ?? previous!).net)} ${against}: ${told.join(", ")}${withVat}`;
}
