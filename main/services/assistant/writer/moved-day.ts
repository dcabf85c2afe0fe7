import { nextBusinessDate, todayUtc } from "../../../../shared/dates";
import type { AiContext } from "../context";
import { isClosed, sources } from "../rows/rows";
import { formatIsoDate } from "../text";

/** Why the next tax that is due after a weekend isn't due on the day of the law, the 16th. */
export function movedDay(context: AiContext): string | undefined {
  if (isClosed("taxes", context)) return undefined;
  const dues = sources.taxes.rows(context).flatMap(({ dueDate = "" }) => (dueDate >= todayUtc() ? dueDate : []));
  const usual = (due: string) => `${due.slice(0, 7)}-16`;
  const [next] = dues.filter((due) => usual(due) < due && nextBusinessDate(usual(due)) === due).sort();
  if (!next) return undefined;
  const day = new Date(usual(next));
  const isWeekend = day.getUTCDay() % 6 === 0;
  const name = isWeekend ? day.toLocaleDateString("it-IT", { weekday: "long", timeZone: "UTC" }) : "festa";
  return `il ${formatIsoDate(usual(next))} è ${name}, quindi si versa entro il ${formatIsoDate(next)}.`;
}
