import type { Query, QueryFilter } from "../query";
import { queryIn, type Turn } from "./thread";

// Questions that were asked in a row, each in the place of the last: "quanto mi deve Rossi?" - "e Bianchi?" - "e insieme?"

/** What a question asks for, and those before it whose place it took, the latest first. */
export function seriesOf({ asked, text, series = [] }: Turn): Query[] {
  const own = queryIn(asked);
  return own ? [own, ...(/^ed? /.test(text) ? series : [])] : [];
}

/** What each thing is called first. */
function thingsOf({ matter = [], things = matter.slice(0, 1) }: QueryFilter): string[] {
  return things;
}

const union = <Item>(lists: readonly (readonly Item[])[]) => [...new Set(lists.flat())];

/** Whatever the last question and those before it ask for in the same way, at once. */
export function together(series: readonly Query[]): Query {
  const [last, ...others] = series as [Query, ...Query[]];
  const alike = [last, ...others.filter(({ rows }) => String(rows) === String(last.rows))];
  const filters = alike.map(({ only = {} }) => only);
  const only: QueryFilter = { ...last.only };
  for (const key of ["party", "company", "matter", "kind"] as const) {
    if (filters.every((one) => one[key])) Object.assign(only, { [key]: union(filters.map((one) => one[key]!)) });
  }
  const things = union(filters.map(thingsOf));
  const times = alike.flatMap(({ time }) => time ?? []);
  const periods = new Map(times.flatMap((one) => one.periods).map((one) => [one.from + one.to, one]));
  return {
    ...last,
    only: { ...only, ...(things.length > 1 && { things }) },
    ...(times.length === alike.length && { time: { ...last.time!, periods: [...periods.values()] } }),
  };
}
