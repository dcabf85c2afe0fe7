import { monthLabel, monthsAfter, todayUtc } from "../../shared/dates";
import { appState } from "../records/state";
import { filter, options } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { studioClient, studioPeriod } from "./perimeter";

// The firm closes and reports month by month.

/** Without a choice the month that the client's invoices have reached; over all clients the last one that is over. */
export function closingPeriod(): string {
  const [, lastMonth] = yearUpTo(todayUtc().slice(0, 7));
  return appState.closingPeriod ?? (studioClient() ? studioPeriod() : lastMonth!);
}

/** A month and those of the year before it. */
function yearUpTo(period: string): string[] {
  return Array.from({ length: 12 }, (_, back) => monthsAfter(period, -back));
}

/** Whoever chooses an older month is offered those before it. */
function offeredPeriods(current: string): string[] {
  const kept = [...appState.studioClosureSummaries, ...appState.studioClientReports].map(({ period }) => period);
  return [...new Set([...yearUpTo(todayUtc().slice(0, 7)), ...yearUpTo(current), ...kept])].sort().reverse();
}

export function renderPeriodChoice(): Markup {
  const current = closingPeriod();
  const choices = offeredPeriods(current).map((period): [string, string] => [period, monthLabel(period)]);
  return filter("Periodo", html`<select id="closing-period" data-closing-period>${options(choices, current)}</select>`);
}
