import { nextBusinessDate } from "../../../../shared/dates";
import type { AiContext } from "../context";
import { isClosed, sources } from "../rows/rows";
import { formatIsoDate } from "../text";
import { daysAhead } from "./rows";

/** Why the next tax that is due after a weekend isn't due on the day of the law, the 16th. */
export function movedDay(context: AiContext): string | undefined {
  if (isClosed("taxes", context)) return undefined;
  const usual = (due: string) => `${due.slice(0, 7)}-16`;
  const isMoved = (due: string) => usual(due) < due && nextBusinessDate(usual(due)) === due;
  const next = daysAhead(sources.taxes.rows(context)).find(isMoved);
  if (!next) return undefined;
  const day = new Date(usual(next));
  const isWeekend = day.getUTCDay() % 6 === 0;
  const name = isWeekend ? day.toLocaleDateString("it-IT", { weekday: "long", timeZone: "UTC" }) : "festa";
  return `il ${formatIsoDate(usual(next))} è ${name}, quindi si versa entro il ${formatIsoDate(next)}.`;
}
