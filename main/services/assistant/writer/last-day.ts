import { addDaysIso, monthsAfter, taxDueDate, todayUtc } from "../../../../shared/dates";
import { formatIsoDate } from "../text";

/** "Ho consegnato il 20 ottobre, entro quando fatturo?" The text has how many days there are, or which of the next month. */
export function lastDay(text: string, day: string): string | undefined {
  const [, days, dayOfMonth] = /\bentro (?:(\d+) giorni|il (\d+) del mese dopo)\b/i.exec(text) ?? [];
  if (!days && !dayOfMonth) return undefined;
  const last = days ? addDaysIso(day, Number(days)) : taxDueDate(`${monthsAfter(day, 1)}-${dayOfMonth}`);
  const until = last < todayUtc() ? "il termine era il" : "hai tempo fino al";
  return `Dal ${formatIsoDate(day)} ${until} ${formatIsoDate(last)}.`;
}
