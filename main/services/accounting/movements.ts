import { randomUUID } from "node:crypto";
import { sidesOf } from "../../../shared/amounts";
import { withCompanyDefaults } from "../../../shared/companies";
import type { AccountingMovement, Invoice, MovementLine, Scope, Snapshot } from "../../../shared/contracts";
import { localToday } from "../../../shared/dates";
import { formatDate } from "../../../shared/format";
import { ascending } from "../../../shared/lists";
import { roundMoney } from "../../../shared/money";
import { restOn } from "../../storage/changes";
import { reading, recordById } from "../../storage/draft";
import { recordsOfCompany, remembered } from "../../storage/remember";
import { assertKnownAccountCodes } from "../common/accounts";
import { userName } from "../common/audit";
import { numberedId } from "../common/numbers";

export function assertBalanced({ lines }: Pick<AccountingMovement, "lines">): void {
  const { debit, credit } = sidesOf(lines);
  if (debit !== credit) throw new Error(`Scrittura non bilanciata: dare ${debit}, avere ${credit}.`);
}

/** Money moves today or has moved: what is planned is a due date. */
export function assertMoved(date: string): void {
  if (date <= localToday()) return;
  throw new Error(`Nessun pagamento ha una data futura (${formatDate(date)}): registralo dal giorno in cui avviene.`);
}

export function assertKnownAccounts(data: Snapshot, movement: Pick<AccountingMovement, "lines">): void {
  assertKnownAccountCodes(
    data,
    movement.lines.map((line) => line.accountCode),
  );
}

function nextMovementSequence(data: Snapshot, companyId: string): number {
  let highest = 0;
  for (const movement of reading(data.movements)) {
    if (movement.companyId === companyId) highest = Math.max(highest, movement.sequenceNumber ?? 0);
  }
  return highest + 1;
}

/** What the next movement of a company is known by. */
export function nextMovementIdentity(
  data: Snapshot,
  companyId: string,
): Pick<AccountingMovement, "id" | "sequenceNumber"> {
  const sequenceNumber = nextMovementSequence(data, companyId);
  return { id: numberedId("movement", companyId, sequenceNumber), sequenceNumber };
}

/**
 * The account on which an invoice is owed: the one that it was posted on, whatever the company uses today. While it is
 * not posted, that is the company's account for customers or suppliers.
 */
export function partyAccount(data: Snapshot, { accountingMovementId, companyId, cycle }: Invoice): string {
  const posting = recordById(reading(data.movements), accountingMovementId);
  const party = posting?.lines.find(({ customerId }) => customerId);
  if (party) return party.accountCode;
  const company = recordById(reading(data.companies), companyId);
  const { defaultCustomerAccount, defaultSupplierAccount } = withCompanyDefaults(company ?? {});
  return cycle === "attiva" ? defaultCustomerAccount : defaultSupplierAccount;
}

/** One amount of a movement, before it is known on which side it stands. */
export interface MovementEntry extends Omit<MovementLine, "id" | "debit" | "credit"> {
  amount: number;
}

export function debitLine(entry: MovementEntry): MovementLine {
  return lineInDebit(entry, roundMoney(entry.amount));
}

export function creditLine(entry: MovementEntry): MovementLine {
  return lineInDebit(entry, -roundMoney(entry.amount));
}

/** What is below zero stands on the other side. */
function lineInDebit({ amount: _, ...entry }: MovementEntry, value: number): MovementLine {
  return {
    id: randomUUID(),
    ...entry,
    accountCode: entry.accountCode.trim(),
    debit: Math.max(0, value),
    credit: Math.max(0, -value),
  };
}

/** The next movement of a company that no user writes by hand: validated as soon as it is made. Not stored yet. */
export function automaticMovement(
  data: Snapshot,
  content: Omit<AccountingMovement, "id" | "sequenceNumber" | "status" | "validatedAt" | "createdAt">,
  createdAt: string,
): AccountingMovement {
  return {
    ...nextMovementIdentity(data, content.companyId),
    ...content,
    status: "validata",
    validatedAt: createdAt,
    createdAt,
  };
}

/** Puts a movement into the journal, signed by the user, unless it is out of balance or names unknown accounts. */
export function storeMovement(draft: Snapshot, scope: Scope, movement: AccountingMovement): AccountingMovement {
  assertKnownAccounts(draft, movement);
  assertBalanced(movement);
  return enterMovement(draft, scope, movement);
}

/** Without a look at it: the opposite of a movement has the faults of that. */
export function enterMovement(draft: Snapshot, scope: Scope, movement: AccountingMovement): AccountingMovement {
  const createdByName = userName(draft, scope.id);
  const signed = { ...movement, createdByUserId: scope.id, createdByName };
  if (movement.status === "validata") signed.validatedByName = createdByName;
  if (movement.invoiceId) restOn(draft, "invoices", movement.invoiceId);
  draft.movements.unshift(signed);
  return signed;
}

const inJournalOrder = remembered((movements: AccountingMovement[]) =>
  movements.toSorted(
    ascending(
      ({ date }) => date,
      ({ sequenceNumber }) => sequenceNumber ?? 0,
    ),
  ),
);

/** A company's movements between two dates, either of them open, in the order of the journal. */
export function accountingMovementsForPeriod(
  data: Snapshot,
  companyId: string,
  fromDate?: string,
  toDate?: string,
): AccountingMovement[] {
  return inJournalOrder(recordsOfCompany(data.movements, companyId)).filter(
    ({ date }) => (!fromDate || date >= fromDate) && (!toDate || date <= toDate),
  );
}
