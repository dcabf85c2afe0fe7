import type { MovementLine } from "../../shared/contracts";
import { formatEuro } from "../../shared/format";
import { roundMoney, sumMoney } from "../../shared/money";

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
  const checked = lines.map((line, index) => checkedLine(line, `Riga ${index + 1}`));
  const debit = sumMoney(checked, (line) => line.debit);
  const credit = sumMoney(checked, (line) => line.credit);
  if (debit === 0 || credit === 0) {
    throw new Error("La scrittura deve contenere almeno un importo in Dare e uno in Avere.");
  }
  if (debit !== credit) {
    throw new Error(`La scrittura non quadra: Dare ${formatEuro(debit)}, Avere ${formatEuro(credit)}.`);
  }
  return checked;
}

function checkedLine<Line extends TypedLine>(line: Line, row: string) {
  const { accountCode, description, debit = -1, credit = -1 } = line;
  if (!accountCode) throw new Error(`${row}: seleziona il conto.`);
  if (!description) throw new Error(`${row}: inserisci la descrizione.`);
  if (debit < 0 || credit < 0) throw new Error(`${row}: gli importi Dare e Avere non sono validi.`);
  if (debit > 0 === credit > 0) {
    throw new Error(`${row}: indica un importo soltanto in Dare oppure soltanto in Avere.`);
  }
  return { ...line, debit: roundMoney(debit), credit: roundMoney(credit) };
}
