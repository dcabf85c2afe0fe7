import { formatEuro } from "../../../../shared/format";
import { roundMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AskedAmount } from "../reading/conditions";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import type { Answer } from "./answer";
import { amountText } from "./invoices";
import { askedFor } from "./lead";
import { asksLess, eitherWay } from "./verdict";

// Figures that are held against each other: two times, two customers, two kinds of cost.

export interface Figure {
  label: string;
  /** Without VAT. */
  net: number;
  total: number;
  /** Of documents. */
  count?: number;
  /** Whether it is told apart by when, not by whom. */
  isTime?: boolean;
}

/** What was asked for: how many documents, or how much with or without VAT. */
function measureOf({ text, vat }: Reading, { count }: Figure) {
  const ofDocuments = askedFor({ text }) === "count" || /\b(?:piu|meno) fatture\b/.test(plainText(text));
  if (count !== undefined && ofDocuments) {
    return {
      of: (figure: Figure) => figure.count!,
      text: (amount: number) => counted(amount, "documento", "documenti"),
      unit: "",
    };
  }
  const of = (figure: Figure) => (vat === "with" ? figure.total : figure.net);
  return { of, text: formatEuro, unit: vat === "with" ? " con IVA" : "" };
}

/** The figure as it was asked for, on average of so many. */
export function figureText(figure: Figure, reading: Reading, among = 1): string {
  const { net, total, count } = figure;
  if (count === undefined || askedFor(reading) !== "count") {
    return amountText({ net: net / among, total: total / among }, reading.vat);
  }
  const mean = (Math.round((count / among) * 10) / 10).toString().replace(".", ",");
  return `${mean} ${mean === "1" ? "documento" : "documenti"}`;
}

const more =
  /\b(?:piu|meglio|miglior\w*|aument\w+|cresc\w+|sal(?:it|end)\w+|maggior\w*|superior\w*|sopra|buon|bel|molto|tanto|alt\w+|superan?o?|superat\w+)\b/;
const sides = [
  ["Di piu", "Di meno"],
  ["Meglio", "Peggio"],
];
const asksWhich =
  /\bo (?:(?:con|da|di|a|ad|in|nel|nell|il|lo|l|la|quest\w) )*(?!meno|peggio|sotto|indietro|no\b|(?:mi )?sbaglio|sono io|e una mia)\w+/;
const asksWhat = /\b(?:quant\w*|come|cosa|perche|confront\w*|differenz\w*|percentual\w*)\b/;
const asksWhichTime = /\b(?:qual[ei]?|che) (?:mes|trimestr|period|ann|dei (?:due|2)\b)/;
const asksWhom = /\b(?:qual[ei]?|chi|dove)\b/;

/** Which of the two it is: "a settembre o a ottobre?" */
function oneOf(own: Figure, other: Figure, change: number, { text }: Reading): Figure | undefined {
  const said = plainText(text);
  const isLess = asksLess({ text });
  const isAsked =
    (asksWhich.test(said) || (own.isTime ? asksWhichTime : asksWhom).test(said)) &&
    !asksWhat.test(said) &&
    !eitherWay.test(said);
  return isAsked && change !== 0 && (isLess || more.test(said)) ? (isLess === change < 0 ? own : other) : undefined;
}

/** What the comparison comes to otherwise: "piu o meno?", "sono aumentate?" */
function verdictOf(own: Figure, change: number, { text }: Reading): string | undefined {
  const said = plainText(text);
  // Of two times without anything neither is more.
  if (change === 0 && own.total === 0) return undefined;
  if (eitherWay.test(said) && !/\bquant/.test(said))
    return change === 0 ? "Uguale" : sides[Number(/\bpeggio\b/.test(said))]![Number(change < 0)];
  const isLess = asksLess({ text });
  if (change === 0 || asksWhat.test(said) || asksWhom.test(said) || (!isLess && !more.test(said))) return undefined;
  const holds = isLess === change < 0 ? "Si" : "No";
  // Half a month is less than a whole one so far.
  return change < 0 && own.label.endsWith(" finora") ? `Per ora ${holds.toLowerCase()}` : holds;
}

/** "Ottobre 2026 700,00 €, settembre 2026 500,00 €, differenza +200,00 € (+40%)", and what it comes to. */
export function heldAgainst(one: Figure, another: Figure, reading: Reading): { verdict?: string; said: string } {
  const { of, text, unit } = measureOf(reading, one);
  const best = oneOf(one, another, roundMoney(of(one) - of(another)), reading);
  // The one that was asked for stands first.
  const [own, other] = best === another ? [another, one] : [one, another];
  const change = roundMoney(of(own) - of(other));
  const sign = change > 0 ? "+" : "";
  const percent = ((change / of(other)) * 100).toFixed(1).replace(".", ",").replace(",0", "");
  const share = of(other) > 0 && change !== 0 ? ` (${sign}${percent}%)` : "";
  const isCount = of(own) === own.count;
  const without = unit === "" && !isCount && (own.net !== own.total || other.net !== other.total) ? " senza IVA" : unit;
  return {
    verdict: best ? best.label[0]!.toUpperCase() + best.label.slice(1) : verdictOf(own, change, reading),
    said: `${own.label} ${text(of(own))}, ${other.label} ${text(of(other))}, differenza ${sign}${text(change)}${share}${without}`,
  };
}

/** "Quanto manca a 15.000 euro di fatturato?" */
const isShortOf = /\bmanca\w*\b/;

/** "Ho incassato piu di 1000 euro?" asks for all of it together, "fatture sopra i 1000 euro" for each. */
export function totalBound({ amount, text }: Reading): AskedAmount | undefined {
  if (amount && isShortOf.test(plainText(text))) return { from: amount.from, to: Number.POSITIVE_INFINITY };
  const isOfTotal =
    /\b(?:ho|abbiamo|ha|hanno) (?:\w+ )?(?:fatt|fatturat|incassat|vendut|spes|pagat|comprat|guadagnat)\w* (?:piu|meno|almeno|oltre)\b|\b(?:ho|abbiamo|ha|hanno) (?:gia )?superato\b/;
  const said = plainText(text);
  const isSum = amount?.from === amount?.to;
  return amount && (isSum ? /\btotale\b|^quanto (?:ho|abbiamo) \w+ (?:a|ad|in|nel)\b/ : isOfTotal).test(said)
    ? amount
    : undefined;
}

export function isInBound({ from, to }: AskedAmount, amount: number, { text }: Pick<Reading, "text">): string {
  if (isShortOf.test(plainText(text)))
    return amount < from
      ? `Mancano ${formatEuro(roundMoney(from - amount))} a ${formatEuro(from)}`
      : `${formatEuro(from)} gia superati`;
  // Whoever names a sum leaves out its cents.
  return amount >= from && amount < (from === to && Number.isInteger(to) ? to + 1 : to + 0.01) ? "Si" : "No";
}

const asksToCompare = /\b(?:confront\w*|paragon\w*|differenz\w*|rispetto|contro|piu|meno|o|di quanto$)\b/;

/** Whether what was named is held against each other, not added up. */
export function areCompared({ text }: Pick<Reading, "text">): boolean {
  // "Quanto pago piu o meno di luce e telefono?"
  return asksToCompare.test(plainText(text).replace(/^(.*\bquant.*)\bpiu o meno\b|\bpiu o meno\b(?=.*\bquant)/, "$1"));
}

/** Each of those that were named, the largest first: "Rossi o Bianchi?" */
export function sideBySide(
  figures: readonly Figure[],
  reading: Reading,
): { verdict?: string; said: string } | undefined {
  const [first, second, ...others] = figures.toSorted((one, other) => other.net - one.net);
  if (!first || !second) return undefined;
  // "Rossi ha comprato piu di Bianchi?" is asked of Rossi.
  const said = plainText(reading.text);
  const isOfFirst = ![asksWhich, asksWhat, asksWhom].some((form) => form.test(said));
  const [one, other] = isOfFirst && others.length === 0 ? figures : [first, second];
  const held = heldAgainst(one!, other!, reading);
  if (others.length === 0 && (held.verdict || areCompared(reading))) return held;
  return { said: [first, second, ...others].map((one) => `${one.label} ${figureText(one, reading)}`).join("; ") };
}

const [spent, earned] = [
  /\b(?:spes|spend|cost|comprat|acquistat|uscit|esc(?:e|ono)\b|usc\w+|pag(?:at|o\b|hiamo)|versat|sborsat)\w*/,
  /\b(?:incass|entr(?!o\b)|ricav|fattur|guadagn|vend|riscoss)\w*/,
];

/** "Ho speso piu di quanto ho incassato?": whether it is so, also of a client among which it is asked who has. */
export function whetherMore(
  out: { label: string; amount: number },
  income: { label: string; amount: number },
  { text: asked, goesOnFrom = "" }: Pick<Reading, "text" | "goesOnFrom">,
): Pick<Answer, "verdict" | "holds"> {
  // "E a ottobre?"
  const text = spent.test(plainText(asked)) ? asked : `${goesOnFrom} ${asked}`;
  const said = plainText(text);
  const [outAt, incomeAt] = [said.search(spent), said.search(earned)];
  if (outAt < 0 || incomeAt < 0 || !/\b(?:piu|meno)\b|\bsuper/.test(said)) return {};
  const change = roundMoney(outAt < incomeAt ? out.amount - income.amount : income.amount - out.amount);
  // "E entrato di piu o e uscito di piu?"
  if (/\bo\b/.test(said)) {
    const { label } = out.amount > income.amount === !asksLess({ text }) ? out : income;
    return { verdict: change === 0 ? "Uguale" : `Piu ${label}` };
  }
  const holds = asksLess({ text }) ? change < 0 : change > 0;
  return { verdict: holds ? "Si" : "No", holds };
}
