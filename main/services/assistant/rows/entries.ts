import type { AccountingMovement, InvoiceCycle, MovementLine } from "../../../../shared/contracts";
import { groupBy } from "../../../../shared/lists";
import { sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import type { Row, RowPart } from "../query";
import { formatIsoDate } from "../text";
import { accountLabel, accountNature, isMoneyAccount } from "./accounts";

// What stands in the journal alone: wages, as an accountant posts them.

const debitOf = (lines: MovementLine[]) => sumMoney(lines, ({ debit, credit }) => debit - credit);

/** What a movement puts on the accounts of costs or of revenues. One that carries the result over to equity does neither. */
function resultLines({ lines }: AccountingMovement, cycle: InvoiceCycle, context: AiContext): MovementLine[] {
  const natureOf = ({ accountCode }: MovementLine) => accountNature(context, accountCode);
  const isClosing = lines.every((line) => ["costo", "ricavo", "patrimonio"].includes(natureOf(line)));
  return isClosing ? [] : lines.filter((line) => natureOf(line) === (cycle === "attiva" ? "ricavo" : "costo"));
}

/** What a tax form costs beside its taxes only the result has: all else of it is told with the taxes. */
export function entryRows(cycle: InvoiceCycle, context: AiContext, isOfForm = false): Row[] {
  const sign = cycle === "attiva" ? -1 : 1;
  const entries = context.entries.filter(({ cashDocumentId }) => Boolean(cashDocumentId) === isOfForm);
  return entries.flatMap((movement): Row[] => {
    const { id, companyId, date, description } = movement;
    const lines = resultLines(movement, cycle, context);
    const net = sign * debitOf(lines);
    if (net === 0) return [];
    const parts = [...groupBy(lines, ({ accountCode }) => accountCode)].map(([code, own]): RowPart => {
      const [account, amount] = [accountLabel(context, code), sign * debitOf(own)];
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
}

/** What they have paid from a bank or the cash box, or taken in for something sold: a loan isn't earned. */
export function movedEntries(cycle: InvoiceCycle, context: AiContext): Row[] {
  const sign = cycle === "attiva" ? 1 : -1;
  return context.entries.flatMap((movement): Row[] => {
    const { id, companyId, date, description, lines, cashDocumentId } = movement;
    const [moved, others] = [true, false].map((is) =>
      lines.filter(({ accountCode }) => isMoneyAccount(accountCode) === is),
    );
    const amount = sign * debitOf(moved!);
    const isEarned = cycle === "passiva" || resultLines(movement, cycle, context).length > 0;
    if (amount <= 0 || !isEarned || cashDocumentId) return [];
    return [
      {
        rows: cycle === "attiva" ? "collections" : "payments",
        id,
        title: description,
        companyId,
        matter: others!.flatMap((line) => [accountLabel(context, line.accountCode), line.description]),
        kind: [],
        date,
        paidDate: date,
        net: amount,
        total: amount,
        states: ["paid"],
      },
    ];
  });
}
