import type { AccountingMovement, Snapshot } from "../../../shared/contracts";
import { roundMoney } from "../../../shared/money";
import { reading } from "../../storage/draft";

export function isInvoiceSettlementMovement(movement: Pick<AccountingMovement, "cause">): boolean {
  return movement.cause === "INCASSO_FATTURA" || movement.cause === "PAGAMENTO_FATTURA";
}

/** What a movement moves: the larger of its two sides. */
export function accountingMovementAmount(movement: AccountingMovement): number {
  const total = (side: "debit" | "credit") => movement.lines.reduce((sum, line) => sum + line[side], 0);
  return roundMoney(Math.max(total("debit"), total("credit")));
}

export function assertBalanced(movement: Pick<AccountingMovement, "lines">): void {
  const total = (side: "debit" | "credit") => roundMoney(movement.lines.reduce((sum, line) => sum + line[side], 0));
  if (total("debit") === total("credit")) return;
  throw new Error(`Scrittura non bilanciata: dare ${total("debit")}, avere ${total("credit")}.`);
}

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

export function assertKnownAccounts(data: Snapshot, movement: Pick<AccountingMovement, "lines">): void {
  assertKnownAccountCodes(
    data,
    movement.lines.map((line) => line.accountCode),
  );
}

export function nextMovementSequence(data: Snapshot, companyId: string): number {
  let highest = 0;
  for (const movement of reading(data.movements)) {
    if (movement.companyId === companyId) highest = Math.max(highest, movement.sequenceNumber ?? 0);
  }
  return highest + 1;
}

/** For example "VEN-2025-000007". */
export function accountingProtocol(date: string, sequenceNumber: number, register: "VEN" | "ACQ" | "GEN"): string {
  const year = /^\d{4}-/.test(date) ? date.slice(0, 4) : String(new Date().getFullYear());
  return `${register}-${year}-${String(sequenceNumber).padStart(6, "0")}`;
}
