/*
 * Draws the management figures as titled sections and charts. Each function takes figures already
 * computed, or fetches its groups from the analysis, finds the largest amount among them and
 * scales its bars against that. The largest amount is never taken below 1, which keeps the
 * divisions valid for empty or all-zero data. chartSection gives the panels their common frame,
 * while the monthly chart returns its column chart without one.
 */
import type { ManagementSeriesPoint } from "../../shared/contracts";
import { formatEuro, formatPercentOneDecimal } from "../../shared/format";
import { roundMoney, sumMoney } from "../../shared/money";
import { counted } from "../../shared/text";
import { bars, columnChart, pill, type Tone } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import {
  buildManagementCentreRows,
  type ManagementKpis,
  type managementAlerts,
  topManagementCategories,
} from "./analysis";

// How costs and revenues have gone, and where they come from.

interface Section {
  title: string;
  /** What it answers; shows when the pointer rests on the title. */
  note: string;
  /**
   * Stands beside the title, usually a pill with the total or the state of the section.
   */
  mark?: Content;
  content: Content;
}

export function chartSection({ title, note, mark, content }: Section): Markup {
  return html`
    <section class="stack" aria-label="${title}">
      <header class="actions"><h3 title="${note}">${title}</h3>${mark}</header>
      ${content}
    </section>`;
}

/** A share of the whole. However small it is, there is something to be seen, unless there is nothing. */
function length(amount: number, whole: number, least: number): number {
  // Zero stays zero, and anything else gets at least the least percentage: 2 of 1000 is 0.2
  // percent and is drawn as 5 when least is 5. The sign is dropped, so -300 of 1000 gives 30. The
  // whole must be above zero.
  return amount && Math.max(least, (Math.abs(amount) / whole) * 100);
}

export function marginTone({ margin, marginPercent }: Pick<ManagementKpis, "margin" | "marginPercent">): Tone {
  // The amount is checked before the percentage, because a loss without revenues has a percentage
  // of 0 and would otherwise come out amber. A margin of exactly 0 is amber.
  if (margin < 0) return "red";
  return marginPercent < 15 ? "amber" : "green";
}

/** Revenues, costs and budget month by month; a month opens what it is made of. */
export function renderManagementMonthlyChart(series: ManagementSeriesPoint[]): Markup {
  // The series holds direct and indirect costs separately; their sum is rounded again before it is
  // compared and shown.
  const points = series.map((point) => ({ ...point, costs: roundMoney(point.directCosts + point.indirectCosts) }));
  const largest = Math.max(1, ...points.flatMap(({ revenues, costs, budget }) => [revenues, costs, budget]));
  // A negative amount gets a column of height 0 but keeps its sign in the text. With a largest
  // amount of 200, an amount of 50 reads as 25 percent.
  const value = (amount: number) => ({
    value: Math.max(0, amount),
    text: `${formatEuro(amount)} (${formatPercentOneDecimal((amount / largest) * 100)})`,
  });
  return columnChart({
    label: "Andamento ricavi, costi e budget",
    series: [
      { name: "Ricavi", colour: 1 },
      { name: "Costi", colour: 2 },
      { name: "Budget", colour: 3 },
    ],
    columns: points.map(({ month, revenues, costs, budget, margin }) => {
      // Revenues of 100 and costs of 250 give -150 percent: the note then says "n.s.", while the
      // hint still carries the full percentage. Without positive revenues the share is 0, and the
      // loss can be read just from the amount in the hint.
      const share = revenues > 0 ? (margin / revenues) * 100 : 0;
      return {
        label: month,
        // Twelve of them stand side by side: a loss above the revenues has no room, and as a share says nothing.
        note: share < -99 ? "n.s." : `${Math.round(share)}%`,
        hint: `Margine ${formatEuro(margin)} (${formatPercentOneDecimal(share)} sui ricavi)`,
        values: [value(revenues), value(costs), value(budget)],
        opens: html`data-detail="month" data-id="${month}"`,
      };
    }),
  });
}

export function renderManagementMarginBridge(kpis: ManagementKpis): Markup {
  const { revenues, directCosts, indirectCosts, margin, budget, marginPercent } = kpis;
  // The margin enters without its sign, as length measures it, so a large loss can't run past 100
  // percent. The budget has no bar here but does take part in the scale.
  const largest = Math.max(1, revenues, directCosts, indirectCosts, Math.abs(margin), budget);
  const step = (label: string, note: string, amount: number, colour: 1 | 2 | "positive" | "negative") => ({
    ...{ label, note, text: formatEuro(amount), colour },
    percent: length(amount, largest, 5),
  });
  return chartSection({
    title: "Ponte del margine",
    note: "Dai ricavi al risultato: cosa resta dopo costi diretti e indiretti.",
    mark: pill(marginTone(kpis), formatPercentOneDecimal(marginPercent)),
    content: bars("Ponte del margine", [
      step("Ricavi", "Base valore", revenues, 1),
      step("Costi diretti", "Costi collegati", directCosts, 2),
      step("Costi indiretti", "Struttura", indirectCosts, 2),
      step("Margine", "Risultato", margin, margin >= 0 ? "positive" : "negative"),
    ]),
  });
}

export function renderManagementBreakdown(type: "ricavo" | "costo", title: string, note: string): Markup {
  // The total in the section's mark adds up these six at most, not every category of the type. A
  // category with a negative total keeps its amount in the text but gets a bar of length 0.
  const categories = topManagementCategories(type, 6);
  const largest = Math.max(1, ...categories.map(({ amount }) => amount));
  return chartSection({
    title,
    note,
    mark: pill("blue", formatEuro(sumMoney(categories, ({ amount }) => amount))),
    content:
      categories.length === 0
        ? html`<p class="muted">Nessuna voce di ${type} classificata.</p>`
        : bars(
            title,
            categories.map(({ category, amount }) => ({
              label: category,
              text: formatEuro(amount),
              percent: length(Math.max(0, amount), largest, 6),
              colour: type === "ricavo" ? 1 : 2,
            })),
          ),
  });
}

export function renderManagementCentrePanel(): Markup {
  const centers = buildManagementCentreRows();
  // Revenues and costs of all centres shown share one scale, so bars can be compared between
  // centres as well as within one. The margin appears as text, with its tone.
  const largest = Math.max(1, ...centers.flatMap(({ revenues, costs, margin }) => [revenues, costs, Math.abs(margin)]));
  return chartSection({
    title: "Centri e commesse",
    note: "Margine per centro costo/ricavo o progetto, utile per capire dove si guadagna davvero.",
    mark: pill("blue", counted(centers.length, "centro", "centri")),
    content:
      centers.length === 0
        ? html`<p class="muted">Nessun centro o progetto classificato.</p>`
        : bars(
            "Centri e commesse",
            centers.map(({ center, revenues, costs, margin }) => ({
              label: center,
              note: `Ricavi ${formatEuro(revenues)} - Costi ${formatEuro(costs)}`,
              text: formatEuro(margin),
              tone: margin < 0 ? "red" : "green",
              percent: length(revenues, largest, 4),
              colour: 1,
              second: { percent: length(costs, largest, 4), colour: 2 },
            })),
          ),
  });
}

export function renderManagementAlertPanel(
  alerts: ReturnType<typeof managementAlerts>,
  { revenues }: Pick<ManagementKpis, "revenues">,
): Markup {
  // Stands in when there are no alerts, so the panel is not left blank. Its text depends on
  // whether there are revenues to read at all.
  const calm = {
    title: "Margine leggibile",
    detail:
      revenues !== 0
        ? "I dati principali sono coerenti: controlla solo le voci senza centro e le prossime scadenze."
        : "Inserisci ricavi e costi per generare analisi gestionali piu complete.",
  };
  // The mark above the text looks at alerts and not at this list, which has at least one entry in
  // either case.
  const shown = alerts.length > 0 ? alerts : [calm];
  return chartSection({
    title: "Da controllare",
    note: "Lettura operativa per imprenditore, contabile o commercialista.",
    mark: alerts.length > 0 ? pill("amber", "attenzione") : pill("green", "ok"),
    content: html`${shown.map(({ title, detail }) => html`<p><strong>${title}</strong><br>${detail}</p>`)}`,
  });
}
