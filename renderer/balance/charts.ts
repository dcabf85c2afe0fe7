/*
 * Turns the figures of a balance into the data that the shared bars, rings and columns draw.
 * Totals arrive computed, while lines and indexes are picked and scaled with the help of
 * figures.ts. What is drawn and what is written are kept apart: a percentage may be raised to a
 * minimum, or a value negated, for the sake of the shape, while the text keeps the real amount.
 * Slices and bars that stand for a single line carry the attributes by which details.ts finds it
 * again.
 */
import type { BalanceIndex, BalanceLine, BalanceReport } from "../../shared/contracts";
import { formatEuro } from "../../shared/format";
import { descending } from "../../shared/lists";
import { counted } from "../../shared/text";
import { bars, type ChartColour, columnChart, pill, ring, type Tone } from "../ui/components";
import { truncateLabel } from "../ui/format";
import { html, type Markup } from "../ui/html";
import {
  type BalanceTotals,
  buildBalanceDonutSlices,
  economicLines,
  financialIndexMeterPercent,
  financialIndexTone,
  formatFinancialIndexValue,
} from "./figures";

/**
 * At most one decimal, with the Italian comma: 33.333 becomes 33,3 and 40 stays 40.
 */
const share = new Intl.NumberFormat("it-IT", { maximumFractionDigits: 1 });

/** The two sides of the balance sheet, one beneath the other. */
export function renderBalanceOverview({ totalAssets, totalLiabilities }: BalanceTotals): Markup {
  // Both bars are measured against the larger side. The 1 keeps the division below valid when both
  // totals are zero.
  const largest = Math.max(totalAssets, totalLiabilities, 1);
  const side = (label: string, total: number, colour: ChartColour) => {
    // Totals of 200000 and 50000 give bars of 100 and 25 percent. The minimum of 4 keeps a zero or
    // negative side visible, and its text still shows the true total.
    return { label, text: formatEuro(total), percent: Math.max(4, (total / largest) * 100), colour };
  };
  return bars("Stato patrimoniale", [
    side("Attivo", totalAssets, 1),
    side("Passivo + patrimonio", totalLiabilities, 4),
  ]);
}

export function renderBalanceComposition({ assets, liabilities }: BalanceReport, totals: BalanceTotals): Markup {
  return html`
    <div class="halves">
      ${renderBalanceDonutCard("Composizione attivo", "Attivo", assets, totals.totalAssets)}
      ${renderBalanceDonutCard("Passivo e patrimonio", "Passivo", liabilities, totals.totalLiabilities)}
    </div>`;
}

/**
 * The section becomes the first half of data-id, and renderBalanceLine compares it with "Attivo"
 * to choose the list. Changing the word here means changing it there too.
 */
function renderBalanceDonutCard(
  title: string,
  section: "Attivo" | "Passivo",
  lines: BalanceLine[],
  total: number,
): Markup {
  // At most six slices come back, largest first: five lines and one that gathers the others. The
  // middle of the ring therefore shows the heaviest, and the colours run from 1 to 6. The gathered
  // slice has no line behind it, so it does not open.
  const slices = buildBalanceDonutSlices(lines, total);
  // Undefined when no line has an amount left after rounding. It decides both on the pill with the
  // count and on the text that replaces the ring.
  const [first] = slices;
  return html`
    <section class="stack" aria-label="${title}">
      <header class="actions"><h3>${title}</h3>${first && pill("blue", counted(slices.length, "voce", "voci"))}</header>
      ${
        first
          ? ring({
              label: title,
              middle: html`${Math.round(first.percent)}%<br><small>${truncateLabel(first.code, 9)}</small>`,
              slices: slices.map(({ code, label, amount, percent, isOther }, place) => ({
                label: `${code} - ${label}`,
                text: `${formatEuro(amount)} · ${share.format(percent)}%`,
                percent,
                colour: (place + 1) as ChartColour,
                opens: !isOther && html`data-detail="balance-line" data-id="${section}|${code}"`,
              })),
            })
          : html`<p class="muted">Nessuna voce disponibile.</p>`
      }
    </section>`;
}

const indexColours: Record<Tone, ChartColour> = { green: "positive", red: "negative", amber: 2, blue: 1 };

export function renderFinancialIndexGrid({ indexes }: BalanceReport): Markup {
  return html`<div class="quarters">${indexes.map(renderFinancialIndexCard)}</div>`;
}

function renderFinancialIndexCard(index: BalanceIndex): Markup {
  const value = formatFinancialIndexValue(index);
  // A ring with one slice works as a meter. Its fill is held between 4 and 100 percent, so an
  // index of 2 with unit x fills 50 and one of 6 stops at 100, while the caption gives the value
  // itself.
  return ring({
    label: index.code,
    middle: "",
    slices: [
      {
        label: index.code,
        text: value,
        percent: financialIndexMeterPercent(index),
        colour: indexColours[financialIndexTone(index)],
      },
    ],
    caption: html`<strong>${value}</strong> ${index.code}<br><small>${index.label}</small>`,
  });
}

/** Revenues rise, costs hang below, and the result does what it is. */
export function renderProfitLossChart({ revenues, costs, result }: BalanceTotals): Markup {
  // value sets the direction and height of the column, shown is what gets written. Costs of 600
  // are drawn at -600, below the line, but read as 600.
  const column = (label: string, value: number, shown: number, colour: ChartColour) => {
    return { label, note: formatEuro(shown), values: [{ value, text: formatEuro(shown), colour }] };
  };
  return columnChart({
    label: "Conto economico",
    series: [{ name: "", colour: 1 }],
    columns: [
      column("Ricavi", revenues, revenues, 1),
      column("Costi", -costs, costs, 2),
      column("Risultato", result, result, result < 0 ? "negative" : "positive"),
    ],
  });
}

/** The seven lines that weigh most in the result. */
export function renderProfitLossComposition(report: BalanceReport): Markup {
  // economicLines filters into a new array, so sorting in place leaves the order of the report
  // untouched. Sorting by absolute amount lets a large cost come before a small revenue.
  const lines = economicLines(report)
    .sort(descending(({ amount }) => Math.abs(amount)))
    .slice(0, 7);
  // The 1 also covers an empty list, for which Math.max alone would give -Infinity.
  const largest = Math.max(1, ...lines.map(({ amount }) => Math.abs(amount)));
  if (lines.length === 0) return html`<p class="muted">Nessuna voce economica disponibile.</p>`;
  return bars(
    "Composizione conto economico",
    lines.map(({ code, label, amount }) => {
      // Measured against the heaviest line and not against the sum: 800 and -200 give 100 and 25.
      // A line of 10 is noted as 1% but drawn at 5, so that it can still be seen.
      const percent = (Math.abs(amount) / largest) * 100;
      return {
        label: `${code} - ${label}`,
        note: `${Math.round(percent)}%`,
        text: formatEuro(amount),
        percent: Math.max(5, percent),
        colour: amount < 0 ? 2 : 1,
        opens: html`data-detail="pl-line" data-id="${code}"`,
      };
    }),
  );
}
