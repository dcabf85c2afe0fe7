/*
 * Answers how a company is doing from its management balance. The period asked about decides which
 * balance is read, and the wording of the question decides whether a long analysis or a short
 * result with structured parts comes back. The one-line result is worked out first, since both
 * forms may use it. A balance may be lacking, and the helpers for the result and the parts each
 * handle that themselves.
 */
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { yearResult } from "../figures";
import { thisYear, usualYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import type { Answer } from "./answer";
import { createBalanceAnalysisAnswer } from "./balance";
import { firstOf, type OperationalAnswerParts } from "./parts";

// How a company is doing, read off its balance.

const asksForAnalysis =
  /\banali[zs]|\bspiega|\bcome (va|sta|siamo|stiamo|vanno)\b(?! andando l azienda| il bilancio)|\bindic|\broi\b|\bros\b|\bsalute\b|\bsana\b|\bsituazione finanziaria\b|\bva bene\b/;

/** Whoever wants it analysed reads more than who asks how it stands. */
export function companyAnswer({ plain, time }: Reading, context: AiContext): Answer {
  // A period is told by the year in which it ends: one from October 2025 to March 2026 reads the
  // balance of 2026.
  const balance = time ? context.balanceOf(Number(time.period.to.slice(0, 4))) : context.balance;
  // At the beginning of a year the last one tells more.
  const year = Number(todayUtc().slice(0, 4));
  // Last year is looked up only where no time was asked for and the usual year differs from the
  // current one.
  const lastYear = time || usualYear().label === thisYear().label ? undefined : context.balanceOf(year - 1);
  // This is undefined both without a balance for last year and without a result in it. The next
  // line tests for undefined and not for truthiness, so a result of exactly zero is still told.
  const before = lastYear && yearResult(lastYear);
  const result = resultText(context, balance, before === undefined ? "" : `; nel ${year - 1} ${profitText(before)}`);
  // "Come va?" is told in a line, "analizza il bilancio" in many.
  return asksForAnalysis.test(plain)
    ? { said: /\bcome\b/.test(plain) ? result : undefined, text: createBalanceAnalysisAnswer(context, balance) }
    : { said: result, parts: balanceParts(context, balance) };
}

/**
 * The word carries the sign, so the amount is shown without it: -1200 becomes "perdita 1.200,00
 * €". Zero counts as "utile".
 */
function profitText(result: number): string {
  return `${result < 0 ? "perdita" : "utile"} ${formatEuro(Math.abs(result))}`;
}

/**
 * Without a balance the comparison with last year is dropped too. For a single company nothing is
 * returned, which leaves it to the parts or the analysis to tell the situation.
 */
function resultText({ companyCount, kpis }: AiContext, balance: AiContext["balance"], before: string) {
  if (!balance) return companyCount > 1 ? "Il bilancio riguarda una sola azienda: nominala nella domanda." : undefined;
  // The gross margin stands in only where the year has no result; a result of zero is kept.
  // balanceParts falls back in the same way, so both must change together.
  return `Bilancio gestionale ${balance.year}: ${profitText(yearResult(balance) ?? kpis.grossMargin)}${before}.`;
}

function balanceParts({ companyCount, kpis }: AiContext, balance: AiContext["balance"]): OperationalAnswerParts {
  // The same situation is told in either case, but what is missing differs: with several companies
  // one has to be chosen, with one the journal or the calculation is lacking.
  if (!balance) {
    return {
      situation: "Non e disponibile un bilancio gestionale calcolato per il perimetro corrente.",
      missing:
        companyCount > 1
          ? "Seleziona una sola azienda per evitare aggregazioni tra clienti diversi."
          : "Mancano movimenti o calcolo aggiornato del bilancio.",
      action: "Seleziona l'azienda, verifica la prima nota e ricalcola Bilancio e conto economico.",
      professional:
        "Dato gestionale, non bilancio civilistico definitivo. Verifica professionale consigliata prima di chiusure o comunicazioni esterne.",
    };
  }
  const totalOf = (lines: { amount: number }[]) => formatEuro(sumMoney(lines, ({ amount }) => amount));
  // Whatever isn't "ok" counts as open. Closing steps stand before the regime's controls, so they
  // are named first and the advised action comes from the first of them that is open. Two open
  // steps and one open control give "Controlli aperti 3".
  const controls = [...balance.closingSteps, ...balance.regimeControls].filter(({ status }) => status !== "ok");
  return {
    situation: `Analisi di bilancio gestionale ${balance.year}. Conto economico: risultato ${formatEuro(yearResult(balance) ?? kpis.grossMargin)}. Situazione patrimoniale: attivo ${totalOf(balance.assets)}, passivo e patrimonio ${totalOf(balance.liabilities)}. Controlli aperti ${controls.length}.`,
    missing:
      firstOf(controls, 4, ({ title }) => title) ||
      "La vista non include automaticamente assestamenti, stime e documenti esterni non registrati.",
    action: `Azioni consigliate: ${controls[0]?.action ?? "confronta il risultato con prima nota, IVA, banca e documenti di chiusura."}`,
    professional:
      "Dato gestionale, non bilancio civilistico definitivo. Verifica professionale consigliata prima dell'approvazione o deposito.",
  };
}
