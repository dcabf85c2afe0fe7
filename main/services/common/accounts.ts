import type { LedgerAccount, Snapshot } from "../../../shared/contracts";
import { remembered } from "../../storage/remember";

/** The codes that the chart of accounts holds. */
export const accountCodes = remembered(
  (accounts: LedgerAccount[]): ReadonlySet<string> => new Set(accounts.map(({ code }) => code)),
);

/** Refuses codes that the chart of accounts does not hold; empty ones do not count. */
export function assertKnownAccountCodes(data: Snapshot, codes: (string | undefined)[]): void {
  const known = accountCodes(data.accounts);
  const named = new Set(codes.map((code) => code?.trim() ?? "").filter((code) => code !== ""));
  const missing = [...named].filter((code) => !known.has(code));
  if (missing.length === 0) return;
  throw new Error(
    `Conti non presenti nel piano dei conti: ${missing.join(", ")}. Crea o correggi il conto prima di salvare.`,
  );
}
