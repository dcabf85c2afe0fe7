/**
 * Keeps which security tab is open; the log comes first.
 */
export interface SecurityState {
  securityTab: "log" | "conservation" | "archive";
}

export function securityState(): SecurityState {
  return { securityTab: "log" };
}
