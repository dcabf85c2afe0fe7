import type { Today } from "./today";

export interface BalanceState {
  balanceTab: "assets" | "result" | "checks";
  /** A year is closed after it has ended. */
  balanceYear: number;
}

export function balanceState({ year }: Today): BalanceState {
  return { balanceTab: "assets", balanceYear: year };
}
