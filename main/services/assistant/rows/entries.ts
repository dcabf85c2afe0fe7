import { isMoneyAccount } from "../../../../shared/accounts";
import type { AccountingMovement, InvoiceCycle, LedgerAccount, MovementLine } from "../../../../shared/contracts";
import { groupBy } from "../../../../shared/lists";
import { sumMoney } from "../../../../shared/money";
import { remembered } from "../../../../shared/remember";
import type { AiContext } from "../context";
import type { Row, RowPart } from "../query";
import { formatIsoDate } from "../text";
import { accountLabel, accountNature } from "./accounts";
import { monthPaidFor } from "./months";

// What stands in the journal alone: wages, as an accountant posts them.

type Journal = Pick<AiContext, "entries" | "accounts">;

/** Rows are made anew only once the journal has changed: there may be many thousands. */
function kept(rowsOf: (cycle: InvoiceCycle, journal: Journal, isOfForm: boolean) => Row[]) {
  const known = remembered(
    (entries: AccountingMovement[], accounts: LedgerAccount[], cycle: InvoiceCycle, isOfForm: boolean) =>
      rowsOf(cycle, { entries, accounts }, isOfForm),
  );
  return (cycle: InvoiceCycle, { entries, accounts }: Journal, isOfForm = false) =>
    known(entries, accounts, cycle, isOfForm);
}

const debitOf = (lines: MovementLine[]) => sumMoney(lines, ({ debit, credit }) => debit - credit);

/** What a movement puts on the accounts of costs or of revenues. One that carries the result over to equity does neither. */
function resultLines({ lines }: AccountingMovement, cycle: InvoiceCycle, journal: Journal): MovementLine[] {
  const natureOf = ({ accountCode }: MovementLine) => accountNature(journal, accountCode);
  const isClosing = lines.every((line) => ["costo", "ricavo", "patrimonio"].includes(natureOf(line)));
  return isClosing ? [] : lines.filter((line) => natureOf(line) === (cycle === "attiva" ? "ricavo" : "costo"));
}

/** What a tax form costs beside its taxes only the result has: all else of it is told with the taxes. */
export const entryRows = kept((cycle, journal, isOfForm) => {
  const sign = cycle === "attiva" ? -1 : 1;
  const entries = journal.entries.filter(({ cashDocumentId }) => Boolean(cashDocumentId) === isOfForm);
  return entries.flatMap((movement): Row[] => {
    const { id, companyId, date, description } = movement;
    const lines = resultLines(movement, cycle, journal);
    const net = sign * debitOf(lines);
    if (net === 0) return [];
    const parts = [...groupBy(lines, ({ accountCode }) => accountCode)].map(([code, own]): RowPart => {
      const [account, amount] = [accountLabel(journal, code), sign * debitOf(own)];
      return { account, matter: [account, ...own.map((line) => line.description)], net: amount, total: amount };
    });
    return [
      {
        rows: cycle === "attiva" ? "sales" : "purchases",
        id: `${id} ${cycle}`,
        title: `${description} del ${formatIsoDate(date)}`,
        companyId,
        matter: parts.flatMap(({ matter }) => matter),
        kind: [],
        date,
        net,
        total: net,
        states: [],
        fields: { account: parts.map(({ account }) => account).join(", "), purpose: description },
        parts: parts.length > 1 ? parts : undefined,
      },
    ];
  });
});

/** What they have paid from a bank or the cash box, or taken in for something sold: a loan isn't earned. */
export const movedEntries = kept((cycle, journal) => {
  const sign = cycle === "attiva" ? 1 : -1;
  return journal.entries.flatMap((movement): Row[] => {
    const { id, companyId, date, description, lines, cashDocumentId } = movement;
    const [moved, others] = [true, false].map((is) =>
      lines.filter(({ accountCode }) => isMoneyAccount(accountCode) === is),
    );
    const amount = sign * debitOf(moved!);
    const isEarned = cycle === "passiva" || resultLines(movement, cycle, journal).length > 0;
    if (amount <= 0 || !isEarned || cashDocumentId) return [];
    return [
      {
        rows: cycle === "attiva" ? "collections" : "payments",
        id,
        title: description,
        companyId,
        matter: others!.flatMap((line) => [accountLabel(journal, line.accountCode), line.description]),
        kind: [],
        date,
        paidDate: date,
        taxPeriod: monthPaidFor(description, date),
        net: amount,
        total: amount,
        states: ["paid"],
      },
    ];
  });
});
