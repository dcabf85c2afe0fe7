import { localToday } from "../../../shared/dates";

/** The day on which the page's record is made: screens open on its periods. */
export interface Today {
  year: number;
  month: number;
  quarter: number;
  /** Of the year. */
  firstDay: string;
  lastDay: string;
}

export function today(): Today {
  const [year, month] = localToday().split("-").map(Number) as [number, number];
  return { year, month, quarter: Math.ceil(month / 3), firstDay: `${year}-01-01`, lastDay: `${year}-12-31` };
}
