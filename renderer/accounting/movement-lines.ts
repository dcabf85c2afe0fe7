/*
 * Tests and rounds typed journal rows one by one, then adds up the two sides and compares them.
 * The totals rest on amounts that have already passed the row checks, so the order of the two
 * stages matters.
 */
import type { MovementLine } from "../../shared/contracts";
import { formatEuro } from "../../shared/format";
import { roundMoney, sumMoney } from "../../shared/money";
import { WrongField } from "../ui/components";

/** A line of the editor as it was typed; an amount that is no number is missing. */
interface TypedLine extends Pick<MovementLine, "accountCode" | "description"> {
  debit: number | undefined;
  credit: number | undefined;
}

/** Refuses the lines of a movement at the first rule that they break, and names the row. */
export function checkedMovementLines<Line extends TypedLine>(
  lines: Line[],
): (Line & Pick<MovementLine, "debit" | "credit">)[] {
  if (lines.length < 2) throw new Error("Inserisci almeno due righe per la scrittura in partita doppia.");
  const checked = lines.map((line, index) => checkedLine(line, index + 1));
  const debit = sumMoney(checked, (line) => line.debit);
  const credit = sumMoney(checked, (line) => line.credit);
  // Rows of 100 and 50 that are both in Dare pass one by one, but leave Avere at 0 and stop here.
  if (debit === 0 || credit === 0) {
    throw new Error("La scrittura deve contenere almeno un importo in Dare e uno in Avere.");
  }
  if (debit !== credit) {
    throw new Error(`La scrittura non quadra: Dare ${formatEuro(debit)}, Avere ${formatEuro(credit)}.`);
  }
  return checked;
}

function checkedLine<Line extends TypedLine>(line: Line, row: number) {
  // A missing amount becomes -1, which the range test below refuses, while a typed 0 passes as an
  // empty side.
  const { accountCode, description, debit = -1, credit = -1 } = line;
  const wrong = (field: string, message: string) => new WrongField(`Riga ${row}: ${message}`, field, row);
  if (!accountCode) throw wrong("accountCode", "seleziona il conto.");
  if (!description) throw wrong("lineDescription", "inserisci la descrizione.");
  if (debit < 0 || credit < 0) throw wrong(debit < 0 ? "debit" : "credit", "gli importi Dare e Avere non sono validi.");
  // Equal answers mean both sides filled or both zero: 50 and 0 passes, 50 and 50 or 0 and 0 does
  // not.
  if (debit > 0 === credit > 0) {
    throw wrong("debit", "indica un importo soltanto in Dare oppure soltanto in Avere.");
  }
  return { ...line, debit: roundMoney(debit), credit: roundMoney(credit) };
}
