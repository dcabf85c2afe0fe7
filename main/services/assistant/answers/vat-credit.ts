/*
 * Tells which companies have a VAT credit to carry forward, and what is still to be paid where
 * none has. For each company one settlement is picked, the last that is over, and the credit's
 * total, text and verdict come from that pick, while debts come from every settlement still open.
 * When several companies are in play and both sides are asked for, the same pick goes to whoOwes
 * instead, which splits it into debtors and creditors.
 */
import type { VatSettlement } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { groupBy } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { asksBothSides, debitOrCredit } from "./vat-asked";
import {
  balanceText,
  isRunning,
  owedText,
  ownersOf,
  paymentText,
  periodLabel,
  toPayIn,
  totalOf,
  type VatFigures,
} from "./vat-periods";
import { owedVerdict } from "./verdict";

// Who has a VAT credit, and who owes.

/** What the last period that is over has left; the one that runs may still change it. */
export function creditFigures(reading: Reading, context: AiContext, until = todayUtc()): VatFigures {
  // findLast counts on each company's settlements standing in ascending order of period. Periods
  // compare as text: 2026-10 is a prefix of 2026-10-31 and sorts before it, so the month in which
  // until falls is let in once it is over. A company with nothing but a running period falls back
  // on its last one.
  const latest = [...groupBy(context.vatSettlements, ({ companyId }) => companyId).values()].map(
    (own) => own.findLast((one) => !isRunning(one) && one.period <= until) ?? own.at(-1)!,
  );
  if (context.companyCount > 1 && asksBothSides.test(reading.plain)) return whoOwes("IVA", latest, context);
  const inCredit = latest.filter(({ remainingCredit }) => exceeds(remainingCredit, 0));
  const open = toPayIn(context);
  const [only] = latest;
  const after = context.companyCount === 1 ? ` dopo ${periodLabel(only!, context)}` : "";
  const creditOf = ({ remainingCredit }: VatSettlement) => remainingCredit;
  const amounts = context.companyCount > 1 ? ownersOf(inCredit, creditOf, context) : totalOf(inCredit, creditOf);
  // Debts are told only when no company in the pick has a credit; the lines below switch from
  // balances to payments on the same condition.
  const owed = inCredit.length === 0 && open.length > 0 ? `. IVA da versare: ${owedText(open, context)}` : "";
  return {
    verdict: debitOrCredit.test(plainText(reading.text))
      ? inCredit.length > 0
        ? "A credito"
        : open.length > 0
          ? "A debito"
          : undefined
      : owedVerdict(reading, sumMoney(inCredit, creditOf)),
    amount: sumMoney(inCredit, creditOf),
    said: `Credito IVA da riportare${after}: ${inCredit.length > 0 ? amounts : "nessuno"}${owed}.`,
    lines: (inCredit.length > 0 ? inCredit : open).map((settlement) =>
      inCredit.length > 0 ? balanceText(settlement, context) : paymentText(settlement, context),
    ),
  };
}

/** "Chi e a debito e chi a credito?" */
export function whoOwes(label: string, found: readonly VatSettlement[], context: AiContext): VatFigures {
  const owners = (amount: (one: VatSettlement) => number) =>
    ownersOf(
      found.filter((one) => exceeds(amount(one), 0)),
      amount,
      context,
    ) || "nessuno";
  // The debit side goes by what was owed, not by what is left, so a company that has already paid
  // is still named there. One with neither figure above zero appears only in the lines.
  return {
    said: `${label}, a debito: ${owners(({ owed }) => owed)}; a credito, da riportare: ${owners(({ remainingCredit }) => remainingCredit)}.`,
    lines: found.map((settlement) => balanceText(settlement, context)),
  };
}
