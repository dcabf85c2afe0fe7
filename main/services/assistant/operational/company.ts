import { monthNames } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { ifAny } from "../../../../shared/lists";
import { sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { yearResult } from "../figures";
import { holdsPhrase, normalizeQuestion } from "../text";
import { firstOf, type OperationalAnswerParts, professionalLine } from "./parts";

// How a company is doing.

export function balanceAnswer({ balance, companyCount, kpis }: AiContext): OperationalAnswerParts {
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

/** The month that a question names, else the last one with activity. */
function askedMonth({ kpis, managementSeries }: AiContext, question: string) {
  const text = normalizeQuestion(question);
  const name = monthNames.find((month) => holdsPhrase(text, month));
  const point = name && managementSeries.find(({ month }) => name.startsWith(month.toLowerCase()));
  if (!point)
    return { label: kpis.periodLabel, revenues: kpis.revenueMonth, costs: kpis.costMonth, margin: kpis.grossMargin };
  const { year, revenues, directCosts, indirectCosts, margin } = point;
  return { label: `${name} ${year}`, revenues, costs: directCosts + indirectCosts, margin };
}

export function marginsAnswer(context: AiContext, _intent: string, question: string): OperationalAnswerParts {
  const { kpis, managementSeries } = context;
  const { label, revenues, costs, margin } = askedMonth(context, question);
  const [ofYear = ""] = ifAny(
    managementSeries,
    () => ` Ricavi dall'inizio dell'anno ${formatEuro(sumMoney(managementSeries, ({ revenues }) => revenues))}.`,
  );
  const unclassified = context.costRevenueItems.filter(
    ({ costCenterCode, accountCode }) => !costCenterCode || !accountCode,
  );
  const [incomplete] = ifAny(
    unclassified,
    (count) =>
      `${count} voci gestionali non hanno conto o centro di costo completo; fatture passive o movimenti banca mancanti possono alterare il risultato.`,
  );
  return {
    situation: `${label}: ricavi ${formatEuro(revenues)}, costi ${formatEuro(costs)}, margine ${formatEuro(margin)}, EBITDA gestionale YTD ${formatEuro(kpis.ebitda)}.${ofYear}`,
    missing:
      incomplete ??
      "Il margine usa i dati caricati: competenze, ratei, costi non ricevuti e movimenti non riconciliati possono cambiarlo.",
    action: incomplete
      ? "Classifica le voci incomplete e riconcilia banca e fatture passive, poi aggiorna il controllo di gestione."
      : "Confronta margine, budget e liquidita e analizza gli scostamenti principali.",
    professional: professionalLine(context, margin < 0 || unclassified.length > 0),
  };
}
