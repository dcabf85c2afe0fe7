import type { Company } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { descending } from "../../../../shared/lists";
import { sumMoney } from "../../../../shared/money";
import { closeSentence, counted } from "../../../../shared/text";
import type { Topic } from "../catalogue/topic";
import type { AiContext } from "../context";
import type { Reading } from "../reading/reading";
import { againstOther } from "../reading/references";
import { plainText } from "../reading/words";
import type { Answer, Answering } from "./answer";
import { heldAgainst } from "./comparison";
import { readLine } from "./invoices";
import { asksLess, asksYesOrNo, inOrder } from "./verdict";

// A question on several clients of a firm is answered by what each of them would hear.

interface OwnAnswer {
  name: string;
  text: string;
  /** What rests on its own data, not on a rule. */
  isOwn: boolean;
  amount?: number;
  holds?: boolean;
}

/** Whose data a question wants side by side; none where it is about one company or about all of them together. */
export function clientsOf(reading: Reading, { tellsClients }: Topic, context: AiContext): Company[] {
  const { companies, clients, pick } = reading;
  if (companies.length > 1) return companies;
  // "Quale cliente ha la fattura piu vecchia?" is told by that invoice.
  if (clients === "which" && pick) return [];
  // Those who have something are told together, those who have nothing aren't.
  const isTold = clients !== undefined && tellsClients?.includes(clients) && !isOfNone(reading);
  return clients && !isTold && context.companyCount > 1 ? [...context.companies.values()] : [];
}

const compares = /\b(?:piu|meno|meglio|peggio|maggior\w*|minor\w*|miglior\w*|peggior\w*|prim[oa]|ultim[oa])\b/;
/** Whoever owes or waits for most does worst. */
const burdens = new Set(["to-pay", "to-collect", "due", "open-items", "vat", "f24", "payment-days"]);
/** "Chi non ha fatture da pagare?", "clienti senza arretrati", "chi ha registrato tutto?" */
const hasNone =
  /\bsenza (?:fattur|debit|credit|scadenz|arretrat|document|bozz|insolut)|\btutto (?:gia )?(?:registrat|pagat|versat|incassat|mandat)|(?:registrat|pagat|versat|incassat|mandat)\w tutto\b|(?<!\bnon (?:e|sono) )\b(?:in regola|a posto|in pari)\b|\bnon (?:e|sono) (?:in ritardo|indietro)|\bnon dev(?:e|ono) (?!aver)|\bnon (?:ha|hanno) (?:piu |ancora |mai )*(?:iva|f24|tass|fattur|debit|credit|scadenz|arretrat|document|bozz|insolut|vendut|emess|incassat|fatto)/;
/** "Chi no?" after those of whom it is so */
const ofRest = /^(?:e |ma )?(?:chi|quali) (?:invece )?(?:no|si)$/;
const ofLoss = /\b(?:perd\w+|perso|perdita|rimess\w|rosso)\b/;

/**
 * One line for each client, whoever counts most first; where it is asked of whom something is true, only those. What is
 * a rule, or told for all of them at once, is no client's own: nothing comes back.
 */
export function clientByClient(
  companies: readonly Company[],
  answering: Answering,
  reading: Reading,
  context: AiContext,
): Answer | undefined {
  const isOfAll = reading.companies.length === 0;
  const answers = companies.map((company) => ownAnswer(company, answering, reading, context));
  const isCounted = answers.some(({ amount }) => amount !== undefined);
  const isAlike = !isCounted && new Set(answers.map(({ text }) => text)).size === 1;
  const isOwn = answers.some((one) => one.isOwn);
  if (isOfAll ? isAlike || !isOwn : isAlike && !isOwn) return undefined;

  if (answers.every(({ text }) => text.includes("non posso confrontare"))) return undefined;
  const whole = isOfAll ? answering({ ...reading, clients: undefined }, context) : undefined;
  // "Piu vecchi di 60 giorni", "piu di 1.000 euro" is a condition.
  const isBound = reading.amount !== undefined || (reading.overdue?.days ?? 0) > 1;
  const isCompared = isCounted && !isBound && compares.test(reading.plain) && !inOrder.test(reading.plain);
  // Of several times it is the difference that matters: each line tells it.
  const isOfTimes = (reading.time?.period.parts?.length ?? 0) > 1;
  // "Chi ha speso piu di quanto ha fatturato?" holds each against himself.
  const isOfEach = answers.some(({ holds }) => holds !== undefined);
  const isAsked = reading.clients === "which" && isCounted && (isOfEach || !isCompared) && !isOfTimes;
  const sorted = answers.toSorted(descending(({ amount = 0 }) => amount));
  const isLeast = asksLess(reading, burdens.has(reading.topic ?? ""));
  const ranked = isLeast ? sorted.toReversed() : sorted;
  const isNone = isOfNone(reading);
  const isTrue = ({ amount = 0, holds }: OwnAnswer) =>
    holds ?? (isNone ? amount === 0 : ofLoss.test(reading.plain) ? amount < 0 : amount !== 0);
  // "Chi ha il fatturato in calo?"
  const way = isOfTimes && reading.clients === "which" ? wayOf(reading) : undefined;
  const those = way
    ? ranked.filter(({ text }) => change.exec(text)?.[1]?.startsWith(way))
    : isAsked || (isCompared && !isLeast)
      ? ranked.filter(isTrue)
      : ranked;

  const shared = sharedBeginning(answers.filter(({ isOwn }) => isOwn).map(({ text }) => text));
  const own = (text: string) => (text.startsWith(shared) ? text.slice(shared.length) : text);
  const total = whole?.said && !isAsked && !isCompared && !way ? inOneLine(whole.said.split("\n")[0]!) : "";
  // "Chi ha fatto piu fatture?"
  const isOfNumber =
    /^(?:sales|purchases)$/.test(reading.topic ?? "") && /\bquant[ei]\b|\b(?:piu|meno) fattur/.test(reading.plain);
  const figureOf = ({ text, amount = 0 }: OwnAnswer) => {
    if (isOfTimes) return change.exec(text)?.[1];
    if (isOfNumber) return counted(amount, "fattura", "fatture");
    const first = figure.exec(own(text))?.[1];
    // Of several figures the one that they are compared by: "margine 1.200,00 €".
    const place = text.indexOf(formatEuro(amount));
    const isOther = first?.endsWith("€") && first !== formatEuro(amount) && place > 0;
    return isOther ? `${text.slice(0, place).trim().split(" ").at(-1)} ${formatEuro(amount)}` : first;
  };
  const withFigure = (one: OwnAnswer) => [one.name, figureOf(one)].filter(Boolean).join(" ");
  const names =
    isAsked || (way && !isCompared)
      ? those.map((one) => (isOfEach || isNone ? one.name : withFigure(one))).join(", ") +
          numberOf(those.map(figureOf)) || "nessun cliente"
      : isCompared && (those[0] ? withFigure(those[0]) : "nessun cliente");
  // Beside the firm's clients, all customers of each only confuse.
  const label = (isOfEach ? shared.split(/[,:]/)[0]! : shared)
    .replace(/[:,]? $/, "")
    .replace(": ", ", ")
    .replace(/, tutti i (?:clienti|fornitori)\b/, "");
  // "Quanto spende Rossi di luce? Piu di Bianchi?"
  const [one, other] = answers.map(({ name, amount = 0 }) => ({ label: name, net: amount, total: amount }));
  if (reading.companies.length === 2 && isCounted && againstOther.test(plainText(reading.text)) && !isOfTimes) {
    const held = heldAgainst(one!, other!, reading);
    const first = `${held.verdict ? `${held.verdict}. ` : ""}${[label, held.said].filter(Boolean).join(": ")}.`;
    return { text: [first, ...answers.map(({ name, text }) => `- ${name}: ${own(text)}`)].join("\n") };
  }
  const wayText =
    way && readLine(reading.time?.period.label, `${label.toLowerCase()} ${way === "+" ? "in crescita" : "in calo"}`);
  const asked = wayText ?? (isNone && label ? withoutAny(label) : label);
  const verdict =
    !isOfEach && asksYesOrNo(reading) && /^(?:Si|No)\b/.test(whole?.verdict ?? "") ? `${whole!.verdict}. ` : "";
  const inAll = shared && total.startsWith(shared) ? own(total) : undefined;
  // Whoever asks for the total hears it first.
  const isOfTotal = inAll !== undefined && /\b(?:totale|in tutto|complessiv\w+)\b/.test(plainText(reading.text));
  return {
    text: [
      verdict +
        (names
          ? closeSentence([asked, names].filter(Boolean).join(": "))
          : `${label || "Cliente per cliente"}:${isOfTotal ? ` in tutto ${closeSentence(inAll)}` : ""}`),
      ...(way && those.length === 0 ? ranked : those).map(({ name, text }) => `- ${name}: ${own(text)}`),
      ...(inAll && !isOfTotal ? [`- In tutto: ${inAll}`] : []),
    ].join("\n"),
    actions: whole?.actions,
  };
}

/** What adds up to some number, and not to an amount. */
function numberOf(figures: readonly (string | undefined)[]): string {
  const isCounted = figures.length > 1 && figures.every((one) => /^\d+$/.test(one ?? ""));
  return isCounted ? `; in tutto ${sumMoney(figures, Number)}` : "";
}

function isOfNone({ text, before }: Reading): boolean {
  const said = plainText(text);
  return ofRest.test(said) && before ? !isOfNone(before) : hasNone.test(said);
}

/** "Novembre 2026, senza fatture emesse" */
function withoutAny(label: string): string {
  const [, time, what] = /^(?:(.*?\d{4}), )?(.*)$/.exec(label) as unknown as [string, string | undefined, string];
  return readLine(
    time,
    `senza ${/^da /i.test(what) ? "fatture " : ""}${what.replace(/^\p{Lu}(?=\p{Ll})/u, (first) => first.toLowerCase())}`,
  );
}

/** An amount, or how many there are, where an answer begins with it. */
const figure = /^(?:[a-z]+ )?(-?[\d.]+,\d\d\s€|\d+(?=[.:;](?:\s|$)|$))/;

const change = /\bdifferenza ([+-]?[\d.]+,\d\d\s€)/;

/** Whether it is asked who has grown or who has fallen, by the sign of the change. */
function wayOf({ text }: Reading): "+" | "-" | undefined {
  const said = plainText(text);
  if (/\b(?:cal[oia]|calan\w+|calat\w|diminu\w+|sces\w+|scend\w+)\b/.test(said)) return "-";
  return /\b(?:crescit\w|cresc\w+|aument\w+|salit\w)\b/.test(said) ? "+" : undefined;
}

/** Which of them has most is no question to one of them. */
const ofComparison =
  /\b(?:(?:il|la|di) )?(?:piu|meno|maggior\w*|minor\w*|miglior\w*|peggior\w*)(?: (?:alt|bass|grand|piccol)\w*)?\b/g;

function ownAnswer(company: Company, answering: Answering, reading: Reading, context: AiContext): OwnAnswer {
  const parties = reading.parties.filter(({ companyId }) => companyId === company.id);
  const plain = reading.plain.replace(ofComparison, " ").replace(/ +/g, " ").trim();
  const own: Reading = { ...reading, plain, companies: [company], parties, clients: undefined };
  const { said, text = "", parts, amount, holds } = answering(own, context.ofClient(company.id));
  const told = said ?? parts?.situation ?? text.split("\n")[0]!.replace(/^Risposta: /, "");
  return {
    name: company.ragioneSociale,
    text: inOneLine(told.replace(`${company.ragioneSociale}: `, "")),
    isOwn: Boolean(said ?? parts),
    amount,
    holds,
  };
}

/** What stands in a list follows in the same line. */
function inOneLine(said: string): string {
  const [first = "", ...lines] = said.trim().split("\n");
  const items = lines.map((line) => line.replace(/^- /, "").replace(/[.;]$/, ""));
  const isList = lines[0]?.startsWith("- ");
  return [first.replace(/[.:]$/, ""), items.join("; ").replaceAll(":; ", ": ")]
    .filter(Boolean)
    .join(isList ? ": " : "; ");
}

/** "Ottobre 2026, fatture emesse, tutti i clienti: ", said once above all lines. */
function sharedBeginning([first = "", ...others]: readonly string[]): string {
  let end = 0;
  while (end < first.length && others.every((text) => text[end] === first[end])) end++;
  const whole = first.slice(0, end);
  if (others.length === 0) return "";
  // What follows the label is each one's own; what is to be collected and to be paid begins alike.
  const label = /^[^:]*,[^:]*: |^[^:]*: (?=ness|nient)/.exec(whole)?.[0] ?? whole.slice(0, whole.lastIndexOf(" ") + 1);
  return label.replace(/\b(?:da|dopo) $/, "");
}
