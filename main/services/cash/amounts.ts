import type { CashLedgerPayload } from "../../../shared/contracts";
import { roundMoney } from "../../../shared/money";

/** The amounts of a cash-ledger document, each in whole cents. */
export function cashLedgerAmounts({ amount: typed, vatRate }: Pick<CashLedgerPayload, "amount" | "vatRate">) {
  const amount = roundMoney(typed);
  const vat = roundMoney((amount * vatRate) / 100);
  return { amount, vat, total: roundMoney(amount + vat) };
}

/** F24 forms and bank statements are no cost and no revenue, and bear no VAT. */
export function onlyMovesMoney({ type }: Pick<CashLedgerPayload, "type">): boolean {
  return type === "f24" || type === "estratto_conto";
}

/** What a document flagged for it is taken to have withheld; the real rate is for the professional to check. */
export function estimatedWithholding(amount: number): number {
  return roundMoney(amount * 0.2);
}
