import type { AccountingMovement, AccountNature } from "../../../shared/contracts";
import { roundMoney } from "../../../shared/money";

/** The running totals of each account. */
export type AccountBalances = Map<string, { debit: number; credit: number }>;

function addAccountBalance(balances: AccountBalances, accountCode: string, debit: number, credit: number): void {
  const total = balances.get(accountCode);
  if (!total) {
    balances.set(accountCode, { debit: roundMoney(debit), credit: roundMoney(credit) });
    return;
  }
  total.debit = roundMoney(total.debit + debit);
  total.credit = roundMoney(total.credit + credit);
}

export function balancesOf(movements: AccountingMovement[]): AccountBalances {
  const balances: AccountBalances = new Map();
  for (const movement of movements) {
    for (const line of movement.lines) addAccountBalance(balances, line.accountCode, line.debit, line.credit);
  }
  return balances;
}

/** Debit less credit, with its sign; 0 for an account that never moved. */
export function netDebit(balances: AccountBalances, accountCode: string): number {
  const total = balances.get(accountCode);
  return total ? roundMoney(total.debit - total.credit) : 0;
}

/** The nature of an account that the chart does not know, from the first digit of its code. */
export function inferAccountNature(accountCode: string): AccountNature {
  const natures: Record<string, AccountNature> = { 7: "ricavo", 6: "costo", 1: "attivo", 2: "passivo" };
  return natures[accountCode.charAt(0)] ?? "patrimonio";
}
