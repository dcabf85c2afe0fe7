/*
 * Names and classifies accounts by their code, both through the same map.
 */
import type { AccountNature, LedgerAccount } from "../../../../shared/contracts";
import { remembered } from "../../../storage/remember";
import { inferAccountNature } from "../../balance/account-balances";
import type { AiContext } from "../context";

const byCode = remembered((accounts: LedgerAccount[]) => new Map(accounts.map((account) => [account.code, account])));

/** "610.024 Energia elettrica": by its code or its name it is the same account. */
export function accountLabel({ accounts }: Pick<AiContext, "accounts">, code = ""): string {
  // A code that no account has is shown alone, without its name.
  return [code.trim(), byCode(accounts).get(code.trim())?.description].filter(Boolean).join(" ");
}

export function accountNature({ accounts }: Pick<AiContext, "accounts">, code: string): AccountNature {
  // What is set on the account comes first; only without it does the code decide.
  return byCode(accounts).get(code)?.nature ?? inferAccountNature(code);
}
