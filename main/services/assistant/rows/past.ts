/*
 * Turns rows back to how they stood on the evening of an earlier day, by adding to what is left
 * now whatever was settled after it.
 */
import { roundMoney, sumMoney } from "../../../../shared/money";
import { creditsOn } from "../../accounting/settlement";
import type { AiContext } from "../context";
import type { Row } from "../query";
import { standing } from "./standing";

/** Invoices and receipts as they stood on the evening of a day: what was paid or credited since was still open. */
export function asOfDay(rows: readonly Row[], day: string, context: AiContext): Row[] {
  return rows
    .filter(({ date = "", isApart }) => date <= day && !isApart)
    .map((row) => {
      const { id, documentId, left = 0, paidDate = "", total, dueDate } = row;
      const paid = sumMoney(
        (context.payments.get(id) ?? []).filter(({ date }) => date > day),
        ({ amount }) => amount,
      );
      const credited = sumMoney(
        creditsOn(context, id).filter(({ note }) => note.issueDate > day),
        ({ amount }) => amount,
      );
      const setOff = sumMoney(
        (row.setOff ?? []).filter(({ date }) => date > day),
        ({ amount }) => amount,
      );
      // With a document, later payments, credits and set-offs are added up: 200 left now and 300
      // paid since make 500 open. Without one the row counts as paid in one go, so its whole total
      // comes back when paidDate is after the day.
      const since = documentId ? paid + credited + setOff : paidDate > day ? total : 0;
      const open = roundMoney(left + since);
      return { ...row, left: open, leftOn: day, dues: undefined, states: standing(open, dueDate, day) };
    });
}
