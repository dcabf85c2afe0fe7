/*
 * Tells how a company is doing from the management balance, the monthly series or, for single
 * days, the invoices. marginsAnswer chooses: days go to daysAnswer if the user has the invoices,
 * and anything else to askedMonths, which adds up the months asked for or takes the dashboard's
 * month. Where a period has no points, withoutResults says so instead of showing other figures.
 * Costs from the series go through totalsOf, so single months and totals follow one rule.
 * balanceAnswer stands apart and reads the balance alone, with the dashboard's margin as a
 * substitute for a missing result.
 */
import type { InvoiceCycle, ManagementSeriesPoint } from "../../../../shared/contracts";
import { dateIso, monthNames } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { ifAny } from "../../../../shared/lists";
import { sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { yearResult } from "../figures";
import { type AskedPeriod, isWithin } from "../period";
import type { Question } from "../question";
import { hasModule } from "../roles";
import { invoiceLines, sumsOf } from "./invoice-choice";
import { firstOf, type OperationalAnswerParts, professionalLine } from "./parts";

// How a company is doing.

export function balanceAnswer({ balance, companyCount, kpis }: AiContext): OperationalAnswerParts {
  // The balance can be absent because several companies are in view or because nothing was
  // calculated; companyCount decides which of the two reasons is given.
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
  // Closing steps come before regime controls, and the first one that isn't "ok" supplies the
  // advised action.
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

/** What the months that a question names add up to, else the last one with activity. The last two years are at hand. */
function askedMonths({ kpis, managementSeries, earlierSeries }: AiContext, { period: asked }: Question) {
  // Without a period the dashboard's figures are taken as they are. The empty list of single
  // months keeps the shape the same for marginsAnswer.
  if (!asked) {
    const { periodLabel: label, revenueMonth: revenues, costMonth: costs, grossMargin: margin } = kpis;
    return { label, revenues, costs, margin, each: [] };
  }
  // The earlier series goes first, so that months listed one by one run from the older series to
  // the current one.
  const points = [...earlierSeries, ...managementSeries].filter(({ year, month }) => {
    // The series may carry short names: the first full name that begins with the label gives the
    // number, counted from 1.
    const number = monthNames.findIndex((name) => name.startsWith(month.toLowerCase())) + 1;
    // Months are compared as year and month: March 2026 becomes "2026-03-01" and is cut to
    // "2026-03". A point without a year takes that of the dashboard's period.
    return asked.months.includes(dateIso(year ?? Number(kpis.period.slice(0, 4)), number, 1).slice(0, 7));
  });
  // Undefined is possible only when a period was asked for; withoutResults relies on this when it
  // reads the period's label.
  if (points.length === 0) return undefined;
  // Two to four months are also listed singly, as for a quarter. One month would only repeat the
  // total, and a whole year would make the answer too long.
  return { label: asked.label, ...totalsOf(points), each: points.length > 1 && points.length < 5 ? points : [] };
}

function monthText(point: ManagementSeriesPoint): string {
  // A list of one point, so that the costs of a single month are put together in the same way as
  // those of the total.
  const { revenues, costs, margin } = totalsOf([point]);
  return `${point.month}: ricavi ${formatEuro(revenues)}, costi ${formatEuro(costs)}, margine ${formatEuro(margin)}`;
}

/**
 * Costs are direct and indirect together: 300 and 200 give 500. The margin is added up from the
 * series, not worked out again from revenues and costs.
 */
function totalsOf(points: ManagementSeriesPoint[]) {
  return {
    revenues: sumMoney(points, ({ revenues }) => revenues),
    costs: sumMoney(points, ({ directCosts, indirectCosts }) => directCosts + indirectCosts),
    margin: sumMoney(points, ({ margin }) => margin),
  };
}

/** Figures of another time would be taken for those that were asked for. */
function withoutResults(context: AiContext, { period }: Question): OperationalAnswerParts {
  return {
    situation: `Per ${period!.label} non risultano ricavi e costi tra i dati che leggo per mese.`,
    missing: "Gli anni piu lontani e i singoli giorni si leggono nella vista, non qui.",
    action: "Apri \"Costi, ricavi e margini\" e scegli l'anno, oppure chiedimi un mese dell'anno in corso.",
    professional: professionalLine(context, false),
  };
}

/** Months have their results; of some days there are the invoices. */
function daysAnswer(context: AiContext, period: AskedPeriod): OperationalAnswerParts {
  // The date of the document decides, not the due date or the payment.
  const found = context.invoices.filter(({ issueDate }) => isWithin(period, issueDate));
  const sumOf = (cycle: InvoiceCycle) => {
    const { net, count } = sumsOf(
      found.filter((invoice) => invoice.cycle === cycle),
      context,
    );
    return `${formatEuro(net)} piu IVA (${counted(count, "documento", "documenti")})`;
  };
  // The list starts on a new line, and there is none when no invoice falls in these days; the two
  // sums are given in any case.
  const lines = found.length > 0 ? `\n${invoiceLines(found, context, true)}` : "";
  return {
    situation: `${period.label}: fatture emesse ${sumOf("attiva")}, ricevute ${sumOf("passiva")}.${lines}`,
    missing: "Contano le fatture per data del documento, senza bozze e documenti da inviare.",
    action: 'Apri "Fatture e documenti" per i dettagli, oppure chiedimi ricavi e costi di un mese intero.',
    professional: professionalLine(context, false),
  };
}

export function marginsAnswer(context: AiContext, _intent: string, question: Question): OperationalAnswerParts {
  const { kpis, managementSeries } = context;
  // An empty list of months means single days. Without access to the invoices these go on to
  // askedMonths, where no month can match, and end in withoutResults.
  if (question.period?.months.length === 0 && hasModule(context, "fatture"))
    return daysAnswer(context, question.period);
  const asked = askedMonths(context, question);
  if (!asked) return withoutResults(context, question);
  const { label, revenues, costs, margin, each } = asked;
  const months = each.map((point) => `\n- ${monthText(point)}`);
  // An empty series gives nothing to unpack, so the default leaves the sentence on the year out
  // instead of reporting zeros.
  const [ofYear = ""] = ifAny(managementSeries, () => {
    const year = totalsOf(managementSeries);
    return ` Dall'inizio dell'anno: ricavi ${formatEuro(year.revenues)}, costi ${formatEuro(year.costs)}, margine ${formatEuro(year.margin)}.`;
  });
  // One missing code is enough: an item with an account but no cost centre counts as incomplete.
  const unclassified = context.costRevenueItems.filter(
    ({ costCenterCode, accountCode }) => !costCenterCode || !accountCode,
  );
  // Stays undefined when all items are classified, and this selects the other texts for what is
  // missing and what to do.
  const [incomplete] = ifAny(
    unclassified,
    (count) =>
      `${count} voci gestionali non hanno conto o centro di costo completo; fatture passive o movimenti banca mancanti possono alterare il risultato.`,
  );
  // The EBITDA is the dashboard's whatever period was asked for, and so is labelled YTD beside the
  // period's own figures.
  return {
    situation: `${label}: ricavi ${formatEuro(revenues)}, costi ${formatEuro(costs)}, margine ${formatEuro(margin)}, EBITDA gestionale YTD ${formatEuro(kpis.ebitda)}.${ofYear}${months.join("")}`,
    missing:
      incomplete ??
      "Il margine usa i dati caricati: competenze, ratei, costi non ricevuti e movimenti non riconciliati possono cambiarlo.",
    action: incomplete
      ? "Classifica le voci incomplete e riconcilia banca e fatture passive, poi aggiorna il controllo di gestione."
      : "Confronta margine, budget e liquidita e analizza gli scostamenti principali.",
    professional: professionalLine(context, margin < 0 || unclassified.length > 0),
  };
}
