/*
 * Fills in what stored accounting movements may lack and leaves alone the values they already
 * hold. Reversals are tied to their postings first, since that step can replace movement objects;
 * the sequence numbers are then worked out on the resulting list, in a map keyed by those same
 * objects. One pass over that list puts together origin, lines, protocol number and the other
 * defaults. A movement that lacks nothing comes back as the same object, and so does the whole
 * list when no movement changed.
 */
import type { AccountingMovement, Invoice, MovementOrigin } from "../../../shared/contracts";
import { ascending, groupBy } from "../../../shared/lists";
import { accountingProtocol } from "../../../shared/registration";
import { recordsById } from "../remember";
import { emptyMovementLine } from "./empty-records";
import { updateAll, withDefaults } from "./records";

/** The first row with a word of the cause tells where a movement comes from. */
const originsByWord: [words: string[], origin: MovementOrigin][] = [
  [["F24"], "f24"],
  [["IVA"], "iva"],
  [["AMMORT", "CESPITE"], "cespite"],
  [["BANCA", "INCASS", "PAGAMENT"], "banca"],
  [["RETTIF"], "rettifica"],
  [["DOCUMENT", "SPESA"], "spesa"],
  [["AUTO", "SYSTEM"], "sistema"],
];

export function completeMovements(stored: AccountingMovement[], invoices: Invoice[]): AccountingMovement[] {
  const movements = withReversals(stored);
  const numbers = missingSequenceNumbers(movements);
  const invoicesById = recordsById(invoices);

  return updateAll(movements, (movement) => {
    const cause = (movement.cause ?? "").toUpperCase();
    // The lookup finds a number for each movement without one, because the map was built from this
    // very list. Running withReversals after it would break the match by identity.
    const sequenceNumber = movement.sequenceNumber ?? numbers.get(movement)!;
    const origin = movement.origin ?? (movement.invoiceId ? "fattura" : originOfCause(cause));
    const lines = updateAll(movement.lines ?? [], (line) => withDefaults(line, emptyMovementLine));
    return withDefaults(lines === movement.lines ? movement : { ...movement, lines }, {
      sequenceNumber,
      protocolNumber: accountingProtocol(
        movement.date ?? "",
        sequenceNumber,
        registerOf(invoicesById.get(movement.invoiceId)),
      ),
      origin,
      status: cause.includes("MANUAL") ? "bozza" : "validata",
      createdByName: origin === "sistema" ? "Sistema / Autopilota" : "Utente Telvara",
    });
  });
}

/** Older versions took back the postings of refused invoices without naming them. */
function withReversals(movements: AccountingMovement[]): AccountingMovement[] {
  const unnamed = movements.filter(({ cause, reverses }) => cause === "STORNO_FATTURA" && !reverses);
  if (unnamed.length === 0) return movements;
  // When several unnamed reversals share an invoice, the map keeps the last, and only that one is
  // linked.
  const reversals = new Map(unnamed.map((reversal) => [reversal.invoiceId, reversal]));
  const isTakenBack = ({ origin, invoiceId, reversedBy }: AccountingMovement) =>
    origin === "fattura" && !reversedBy && reversals.has(invoiceId);
  const postings = new Map(movements.filter(isTakenBack).map((posting) => [posting.invoiceId, posting]));
  return updateAll(movements, (movement) => {
    const [reversal, posting] = [reversals.get(movement.invoiceId), postings.get(movement.invoiceId)];
    // Both sides must be found, so that the two links are set together or not at all.
    if (!reversal || !posting) return movement;
    if (movement === posting) return { ...movement, reversedBy: reversal.id };
    return movement === reversal ? { ...movement, reverses: posting.id } : movement;
  });
}

function originOfCause(cause: string): MovementOrigin {
  // The order of the rows decides: PAGAMENTO_F24 also contains PAGAMENT, yet gives "f24" because
  // that row comes first. The words are in capitals, so the cause must be too.
  return originsByWord.find(([words]) => words.some((word) => cause.includes(word)))?.[1] ?? "manuale";
}

function registerOf(invoice: Invoice | undefined): "VEN" | "ACQ" | "GEN" {
  if (!invoice) return "GEN";
  return invoice.cycle === "attiva" ? "VEN" : "ACQ";
}

/** Numbers for the movements without one, by date within each company, passing over those that are taken. */
function missingSequenceNumbers(movements: AccountingMovement[]): Map<AccountingMovement, number> {
  const numbers = new Map<AccountingMovement, number>();
  const isNumbered = ({ sequenceNumber }: AccountingMovement) => sequenceNumber != null;
  if (movements.every(isNumbered)) return numbers;

  const byDate = movements.toSorted(
    ascending(
      (movement) => movement.date ?? "",
      (movement) => movement.createdAt ?? "",
    ),
  );
  for (const ofCompany of groupBy(byDate, ({ companyId }) => companyId).values()) {
    const taken = new Set(ofCompany.map(({ sequenceNumber }) => sequenceNumber));
    let position = 0;
    let given = 0;
    for (const movement of ofCompany) {
      // Numbers follow the place by date but never fall behind one already passed. With none, 5,
      // none, none the gaps get 1, 6 and 7.
      position = Math.max(position + 1, movement.sequenceNumber ?? 0);
      if (isNumbered(movement)) continue;
      given = Math.max(position, given + 1);
      // A later movement may already hold the number: with none, 1 the first gets 2.
      while (taken.has(given)) given += 1;
      numbers.set(movement, given);
    }
  }
  return numbers;
}
