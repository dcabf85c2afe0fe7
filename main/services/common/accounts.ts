import type { Snapshot } from "../../../shared/contracts";
import { reading } from "../../storage/draft";

/** Refuses codes that the chart of accounts does not hold; empty ones do not count. */
export function assertKnownAccountCodes(data: Snapshot, codes: (string | undefined)[]): void {
  const known = new Set(reading(data.accounts).map((account) => account.code));
  const named = new Set(codes.map((code) => code?.trim() ?? "").filter((code) => code !== ""));
  const missing = [...named].filter((code) => !known.has(code));
  if (missing.length === 0) return;
  throw new Error(
    `Conti non presenti nel piano dei conti: ${missing.join(", ")}. Crea o correggi il conto prima di salvare.`,
  );
}
