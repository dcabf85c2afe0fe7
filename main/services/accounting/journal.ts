/*
 * Lists the movements of the journal and lets users enter and rewrite those made by hand. Creating
 * and updating share one path: the payload is validated, then movementContent reduces it to the
 * editable fields with amounts in whole cents. A new movement also receives an identity and a
 * protocol number before it is stored, while an update writes onto the existing record and leaves
 * an audit entry.
 */
import { randomUUID } from "node:crypto";
import { sidesOf } from "../../../shared/amounts";
import type {
  AccountingMovement,
  CompanySelection,
  MovementLine,
  MovementPayload,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { isValidIsoDate } from "../../../shared/dates";
import { isAmount, isPositiveAmount, roundTogether } from "../../../shared/money";
import { accountingProtocol } from "../../../shared/registration";
import { stands } from "../../../shared/reversal";
import { remembered } from "../../storage/remember";
import { appendOperationalAudit } from "../common/audit";
import { primaryCompanyId, reachedRecord, selectedByCompany } from "../common/company-scope";
import { assertKnownAccounts, nextMovementIdentity, storeMovement } from "./movements";

/** What a journal adds up to on each side. */
export const journalSides = remembered((movements: readonly AccountingMovement[]) =>
  sidesOf(movements.map(({ lines }) => sidesOf(lines))),
);

export function listAccountingMovements(
  snapshot: Snapshot,
  scope: Scope,
  { companyId }: CompanySelection,
): AccountingMovement[] {
  return selectedByCompany(snapshot, snapshot.movements, scope, companyId);
}

export function createAccountingMovement(
  draft: Snapshot,
  scope: Scope,
  payload: MovementPayload & CompanySelection,
): AccountingMovement {
  // Has to come first, because the later steps trim account codes and round amounts without
  // checking them.
  validateAccountingMovementPayload(payload);
  const companyId = primaryCompanyId(draft, scope, payload.companyId);
  // Taken before the record is built, since the protocol number is made from the date and the
  // sequence number.
  const identity = nextMovementIdentity(draft, companyId);
  // Origin "manuale" together with a status other than "validata" is what later allows
  // updateAccountingMovement to change the movement.
  return storeMovement(draft, scope, {
    ...identity,
    companyId,
    protocolNumber: accountingProtocol(payload.date, identity.sequenceNumber, "GEN"),
    ...movementContent(payload),
    origin: "manuale",
    status: "bozza",
    createdAt: new Date().toISOString(),
  });
}

/** Rewrites a manual movement; its numbers stay, also when its date moves to another year. */
export function updateAccountingMovement(
  draft: Snapshot,
  scope: Scope,
  payload: MovementPayload & { movementId: string },
): AccountingMovement {
  validateAccountingMovementPayload(payload);
  const movement = reachedRecord(draft.movements, scope, payload.movementId, "Registrazione contabile non trovata.");
  if (!stands(movement)) throw new Error("Registrazione stornata: inserisci quella corretta come nuova.");
  // Movements generated by other operations are refused here too, whatever their status.
  if (movement.origin !== "manuale" || movement.status === "validata") {
    throw new Error("Registrazione validata. Per modificarla e necessario riaprirla o creare una rettifica.");
  }
  const content = movementContent(payload);
  // Checked before anything is assigned, so an unknown account leaves the stored movement as it
  // was.
  assertKnownAccounts(draft, content);

  // Overwrites date, cause, description and lines; id, sequence number, protocol and status are
  // not part of the content and stay.
  Object.assign(movement, content);
  appendOperationalAudit(
    draft,
    scope,
    "accounting.updateMovement",
    movement.companyId,
    "accountingMovement",
    movement.id,
    `Registrazione ${movement.sequenceNumber ?? movement.id} modificata.`,
  );
  return movement;
}

/**
 * Naming the fields keeps other payload keys, such as movementId, from being spread into the
 * stored record.
 */
function movementContent({ date, cause, description, lines }: MovementPayload) {
  return { date, cause, description, lines: manualLines(lines) };
}

/** Whole cents: an account that held fractions would no longer agree with the others. */
function manualLines(lines: MovementPayload["lines"]): MovementLine[] {
  // Each side is rounded as one list because amounts rounded singly can stray from their sum:
  // three times 33.334 is 100.00 in whole cents, but 33.33 three times is 99.99.
  const debits = roundTogether(lines.map(({ debit }) => debit));
  const credits = roundTogether(lines.map(({ credit }) => credit));
  // The rounded lists are read by index, so they must keep the order of the lines. A line that
  // already has an id keeps it.
  return lines.map((line, index) => ({
    id: line.id || randomUUID(),
    accountCode: line.accountCode.trim(),
    description: line.description,
    debit: debits[index]!,
    credit: credits[index]!,
    customerId: line.customerId,
    costCenterCode: line.costCenterCode,
    projectCode: line.projectCode,
  }));
}

/** Refuses a movement written by hand at the first rule it breaks. */
function validateAccountingMovementPayload({ date, cause, description, lines }: MovementPayload): void {
  if (!date) throw new Error("Data movimento obbligatoria.");
  if (!isValidIsoDate(date)) throw new Error("Data movimento non valida. Usa il formato AAAA-MM-GG.");
  if (!cause?.trim()) throw new Error("Causale movimento obbligatoria.");
  if (!description?.trim()) throw new Error("Descrizione movimento obbligatoria.");
  if (!lines || lines.length < 2) throw new Error("Un movimento deve avere almeno due righe.");
  for (const { accountCode, debit, credit } of lines) {
    if (!accountCode?.trim()) throw new Error("Ogni riga deve avere un conto.");
    if (!isAmount(debit) || !isAmount(credit)) throw new Error("Dare/Avere non possono essere negativi.");
    // A line belongs to one side. One with 0 on both sides passes, as long as the movement as a
    // whole has an amount.
    if (debit > 0 && credit > 0) throw new Error("Una riga non puo avere sia Dare sia Avere.");
  }
  const { debit, credit } = sidesOf(lines);
  // Lines that are all 0 would balance, so the totals must also be positive.
  if (![debit, credit].every(isPositiveAmount)) {
    throw new Error("Il movimento deve avere un importo maggiore di zero.");
  }
  // A debit of 122 against credits of 100 and 22 passes; against 100 and 20 it is refused with
  // both totals in the message.
  if (debit !== credit) throw new Error(`Movimento non bilanciato: dare ${debit}, avere ${credit}.`);
}
