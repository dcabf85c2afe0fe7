/*
 * Recognises questions about how a company is doing and writes the answer in Italian. The context
 * decides between three readings: a portfolio of several companies, a lighter reading from the
 * month's figures, and a full analysis of a balance. For the full one, small helpers turn balance
 * lines, indexes and controls into a sentence apiece, and two of them give undefined when they
 * have nothing to show. Everything is read from the context passed in, and nothing is kept between
 * calls.
 */
import type { BalanceIndex, BalanceLine, BalanceReport } from "../../../../shared/contracts";
import { formatAmount, formatEuro } from "../../../../shared/format";
import { descending } from "../../../../shared/lists";
import { differs, sumMoney } from "../../../../shared/money";
import { journalSides } from "../../accounting/journal";
import type { AiContext } from "../context";
import { yearResult } from "../figures";
import { conciseAnswer } from "../text";
import { auditSummaryLine, numbersLine } from "./lines";

// How a company is doing, read off its balance.

const balanceQuestions = [
  /\bbilancio\b/,
  /\banalizz\w* (i |dei |gli )?(conti|risultati|andamento|azienda|impresa|attivita)\b/,
  /\b(situazione|salute) (economica|finanziaria|patrimoniale|aziendale)\b/,
  /\bcome (sta|va|sta andando|andando) (la mia |l |questa )?(azienda|impresa|attivita)\b/,
  /\bcome siamo messi\b/,
  /\bandamento (economico|finanziario|aziendale)\b/,
];

/** Takes the question normalised. */
export function isBalanceAnalysisIntent(question: string): boolean {
  // The patterns are lower case, without accents and with a space where an apostrophe stood, so
  // "come va l azienda" matches and "come va l'azienda" does not. None has the global flag, so
  // test() remembers no position from one question to the next.
  return balanceQuestions.some((pattern) => pattern.test(question));
}

/**
 * A balance with an empty journal still gets the management reading: the full analysis needs both.
 * After the first return, a missing balance means at most one company is in view.
 */
export function createBalanceAnalysisAnswer(context: AiContext): string {
  const { balance, companyCount, movements } = context;
  if (!balance && companyCount > 1) return portfolioReading(context);
  return balance && movements.length > 0 ? fullAnalysis(context, balance) : managementReading(context);
}

function portfolioReading(context: AiContext): string {
  return conciseAnswer([
    `Risposta: posso analizzare il portafoglio di ${context.companyCount} aziende, ma un bilancio attendibile va letto per singola azienda.`,
    numbersLine(context),
    auditSummaryLine(context),
    "Azione: seleziona il cliente dello Studio da analizzare; produrro conto economico, stato patrimoniale, indici, criticita e interventi consigliati.",
  ]);
}

/**
 * Needs neither balance nor journal, since its amounts come from the month's KPIs. A margin of
 * exactly 0 takes the positive wording.
 */
function managementReading(context: AiContext): string {
  const { periodLabel, revenueMonth, costMonth, grossMargin } = context.kpis;
  return conciseAnswer([
    `Analisi di bilancio gestionale - ${context.companyName}, ${periodLabel}.`,
    `Conto economico gestionale: ricavi ${formatEuro(revenueMonth)}, costi ${formatEuro(costMonth)}, margine ${formatEuro(grossMargin)}.`,
    grossMargin >= 0
      ? "Lettura: il margine gestionale del periodo e positivo sui dati caricati."
      : "Lettura: il margine gestionale del periodo e negativo e richiede un controllo immediato di costi, prezzi e ricavi mancanti.",
    "Dato mancante: non risultano movimenti contabili sufficienti per ricostruire stato patrimoniale e indici di bilancio.",
    auditSummaryLine(context),
    `Azioni consigliate:
1. Completa prima nota e classificazioni.
2. Controlla fatture e costi mancanti.
3. Ripeti l'analisi per ottenere attivo, passivo, ROS, ROI, indebitamento e capitale circolante.`,
    "Limite: questa e un'analisi gestionale sui dati presenti, non un bilancio civilistico o fiscale definitivo.",
  ]);
}

const afterLoss = `Azioni consigliate:
1. Individua i costi non ricorrenti e i centri in perdita.
2. Verifica prezzi e ricavi non ancora registrati.
3. Prepara un piano di cassa e un budget correttivo.`;

/**
 * Also follows a break-even result, because only a result below zero gets the loss advice.
 */
const afterProfit = `Azioni consigliate:
1. Proteggi il margine sui ricavi principali.
2. Tieni sotto controllo incassi, scaduti e liquidita.
3. Completa le scritture di assestamento prima della chiusura.`;

/**
 * Expects a non-empty journal, which the caller checks. The result is taken from yearResult and
 * not worked out from the revenue and cost totals printed beside it.
 */
function fullAnalysis(context: AiContext, balance: BalanceReport): string {
  const { profitAndLoss, assets, liabilities } = balance;
  // The first character of the account code sorts the lines: "7" is revenue, "6" is cost. A line
  // with another first character enters neither total.
  const revenueLines = profitAndLoss.filter(({ code }) => code.startsWith("7"));
  const costLines = profitAndLoss.filter(({ code }) => code.startsWith("6"));
  // Without a year result, 0 is used, which then reads as break-even.
  const result = yearResult(balance) ?? 0;
  const { debit, credit } = journalSides(context.movements);
  const journal = `Dare ${formatEuro(debit)}, Avere ${formatEuro(credit)}`;
  // One verdict serves both the list of issues and the closing accounting check, so the two cannot
  // disagree.
  const isBalanced = !differs(debit, credit);
  // The order is the order of mention: journal, closing steps, regime controls, audit. The caps
  // keep it to 1 + 3 + 2 + 2 = 8 entries at most, and controls are filtered before they are cut,
  // so those already "ok" use up no place.
  const issues = [
    ...(isBalanced ? [] : [`prima nota non quadrata: ${journal}`]),
    ...openControls(balance.closingSteps).slice(0, 3),
    ...openControls(balance.regimeControls).slice(0, 2),
    ...context.auditReport.issues.slice(0, 2).map(({ domain, title }) => `${domain}: ${title}`),
  ];
  return conciseAnswer([
    `Analisi di bilancio - ${context.companyName}, esercizio ${balance.year}.`,
    `Sintesi: ${economicReading(result, balance)}`,
    `Conto economico: ricavi ${formatEuro(totalOf(revenueLines))}, costi ${formatEuro(Math.abs(totalOf(costLines)))}, risultato ${formatEuro(result)}.`,
    `Situazione patrimoniale: ${patrimonialReading(totalOf(assets), totalOf(liabilities))}`,
    indicatorsLine(balance),
    compositionLine(revenueLines, costLines),
    issues.length > 0
      ? `Criticita da verificare: ${issues.join("; ")}.`
      : "Criticita: non emergono anomalie rilevanti dai controlli locali disponibili.",
    result < 0 ? afterLoss : afterProfit,
    `Controllo contabile: ${journal} - quadratura ${isBalanced ? "corretta" : "da correggere"}.`,
    "Limite: analisi gestionale e contabile basata sui dati presenti in Telvara; bilancio civilistico, imposte e deposito richiedono scritture di assestamento e validazione professionale.",
  ]);
}

/**
 * Keeps the signs. For costs the caller takes the absolute value of the sum, not of the single
 * lines: -100 and a 20 refund give 80, not 120.
 */
function totalOf(lines: BalanceLine[]): number {
  return sumMoney(lines, ({ amount }) => amount);
}

function openControls(controls: BalanceReport["regimeControls"]): string[] {
  // One final full stop is dropped from the detail, as the pieces are joined with "; " and the
  // sentence adds its own.
  return controls
    .filter(({ status }) => status !== "ok")
    .map(({ title, detail }) => `${title}: ${detail.replace(/\.$/, "")}`);
}

function economicReading(result: number, balance: BalanceReport): string {
  if (result === 0) return "Il risultato economico e in pareggio sui movimenti disponibili.";
  const ros = indexText(balance, "ROS");
  // Tests the formatted text and not the number, so the clause disappears when the index is
  // absent, not because its value is 0.
  const onRevenues = ros ? `, con ROS ${ros}` : "";
  return result > 0
    ? `L'azienda presenta un risultato positivo di ${formatEuro(result)}${onRevenues}.`
    : `L'azienda presenta una perdita di ${formatEuro(-result)}${onRevenues}.`;
}

function patrimonialReading(assets: number, liabilities: number): string {
  // When the two sides agree, the assets figure is printed for both.
  return differs(assets, liabilities)
    ? `Attenzione: attivo ${formatEuro(assets)} e passivo/patrimonio ${formatEuro(liabilities)} non coincidono.`
    : `Stato patrimoniale quadrato: attivo e passivo/patrimonio sono entrambi ${formatEuro(assets)}.`;
}

function indexText({ indexes }: BalanceReport, code: BalanceIndex["code"]): string | undefined {
  const index = indexes.find((candidate) => candidate.code === code);
  if (!index) return undefined;
  // A unit other than EUR is attached directly after the number, without a space.
  return index.unit === "EUR" ? formatEuro(index.value) : `${formatAmount(index.value)}${index.unit}`;
}

/**
 * Pairs the code to look up with the name to show; the order here is the order in the answer.
 */
const indicators: [BalanceIndex["code"], name: string][] = [
  ["ROS", "ROS"],
  ["ROI", "ROI"],
  ["DEBT/EQ", "debiti/patrimonio"],
  ["CCN", "CCN"],
];

function indicatorsLine(balance: BalanceReport): string | undefined {
  const texts = indicators.flatMap(([code, name]) => {
    const text = indexText(balance, code);
    return text ? [`${name} ${text}`] : [];
  });
  return texts.length > 0 ? `Indicatori: ${texts.join(", ")}.` : undefined;
}

function compositionLine(revenueLines: BalanceLine[], costLines: BalanceLine[]): string | undefined {
  // toSorted works on a copy, so the caller's lists keep their order. An empty list leaves the
  // variable undefined, and its half of the sentence is omitted.
  const [revenue] = revenueLines.toSorted(descending(({ amount }) => amount));
  // Costs are ranked by size whatever their sign: -900 comes before -300, where a signed
  // descending order would put -300 first.
  const [cost] = costLines.toSorted(descending(({ amount }) => Math.abs(amount)));
  const texts = [
    ...(revenue ? [`principale ricavo: ${revenue.label} ${formatEuro(revenue.amount)}`] : []),
    ...(cost ? [`principale costo: ${cost.label} ${formatEuro(Math.abs(cost.amount))}`] : []),
  ];
  return texts.length > 0 ? `Composizione: ${texts.join("; ")}.` : undefined;
}
