import { monthNames, monthsAfter } from "../../../shared/dates";

// The months that people write into a text.

const named = new RegExp(`\\b(${monthNames.join("|")})(?: (\\d{4}))?\\b`, "i");

/** The month that a text names: without its year, the last one of that name on the day of the text. */
export function monthNamedIn(text: string, day: string): string | undefined {
  const [, name, said] = named.exec(text) ?? [];
  if (!name) return undefined;
  const month = String(monthNames.indexOf(name.toLowerCase()) + 1).padStart(2, "0");
  const year = Number(day.slice(0, 4));
  return `${said ?? (month > day.slice(5, 7) ? year - 1 : year)}-${month}`;
}

/** The month that wages are for. Where nothing says it, until the 15th they are those of the month before. */
export function monthOfWages(text: string, day: string): string {
  const [, year, month] = /\b(20\d\d)-(0[1-9]|1[0-2])\b/.exec(text) ?? [];
  const usual = monthsAfter(day.slice(0, 7), day.slice(8) <= "15" ? -1 : 0);
  return year ? `${year}-${month}` : (monthNamedIn(text, day) ?? usual);
}
