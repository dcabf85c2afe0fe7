export interface BalanceState {
  balanceTab: "assets" | "result" | "checks";
}

export function balanceState(): BalanceState {
  return { balanceTab: "assets" };
}
