import type { AccountingMovement, FixedAsset, MovementLine, Snapshot } from "./contracts";
import { localToday } from "./dates";
import { groupBy } from "./lists";
import { roundMoney, sumMoney } from "./money";
import { stands } from "./reversal";

// What the purchase of a fixed asset changes in the journal.

/** The part of the chart of accounts that fixed assets stand in. */
export function isAssetAccount(code: string | undefined): boolean {
  return code?.startsWith("15") ?? false;
}

/** It takes a purchase off the costs, where its invoice was posted, and puts it on the account of the asset. */
export function isAssetPurchase(movement: AccountingMovement): boolean {
  return movement.cause === "CESPITE" && movement.fixedAssetId !== undefined && stands(movement);
}

/** Depreciation is a cost of years that have begun. */
export function hasBegun(year: number): boolean {
  return year <= Number(localToday().slice(0, 4));
}

type Books = Pick<Snapshot, "invoices" | "movements" | "fixedAssets" | "accounts">;

/** An amount above zero stands in debit. */
type Entry = Omit<MovementLine, "id" | "debit" | "credit"> & { amount: number };

/**
 * What is still to be booked of an asset's purchase, on the day of its invoice: nothing once it is done, and only the
 * difference when the asset has changed since.
 */
export function purchaseToBook(asset: FixedAsset, books: Books): { date: string; entries: Entry[] } {
  const { movements } = books;
  const booked = movements.filter((movement) => isAssetPurchase(movement) && movement.fixedAssetId === asset.id);
  const posting = postingOf(asset, books);
  const takenBack = booked.flatMap(({ lines }) => lines).map((line) => entryOf(line, -netDebit(line)));
  const places = byPlace([...(posting ? purchaseEntries(asset, posting, books) : []), ...takenBack]);
  return {
    date: (posting ?? booked[0])?.date ?? asset.purchaseDate,
    entries: places
      .map((entries) => ({ ...entries[0]!, amount: sumMoney(entries, amountOf) }))
      .filter(({ amount }) => amount !== 0),
  };
}

function postingOf({ invoiceId }: FixedAsset, { invoices, movements }: Books): AccountingMovement | undefined {
  const invoice = invoices.find(({ id }) => id === invoiceId);
  return invoice && movements.find(({ id }) => id === invoice.accountingMovementId);
}

/** The costs that the asset comes from: first where a line of the invoice has its price, then the largest. */
function purchaseEntries(
  { id, invoiceId, description, historicalCost, assetAccountCode }: FixedAsset,
  posting: AccountingMovement,
  { movements, fixedAssets, accounts }: Books,
): Entry[] {
  const others = fixedAssets.filter((other) => other.invoiceId === invoiceId && other.id !== id);
  const ofOthers = movements.filter(
    (movement) => isAssetPurchase(movement) && others.some((other) => other.id === movement.fixedAssetId),
  );
  const lines = [posting, ...ofOthers].flatMap((movement) => movement.lines);

  // What the invoice itself put on the accounts of assets, and no other asset of it needs, is in its place already.
  const onAssets = sumMoney(lines, (line) => (isAssetAccount(line.accountCode) ? netDebit(line) : 0));
  const inPlace = Math.max(0, onAssets - sumMoney(others, (other) => other.historicalCost));
  let missing = roundMoney(Math.max(0, historicalCost - inPlace));

  const costs = new Set(accounts.filter(({ nature }) => nature === "costo").map(({ code }) => code));
  const hasItsPrice = (entries: Entry[]) => entries.some(({ amount }) => amount === missing);
  const sources = byPlace(lines.filter(({ accountCode }) => costs.has(accountCode)).map((line) => entryOf(line)))
    .map((entries) => ({ entries, amount: sumMoney(entries, amountOf), fits: hasItsPrice(entries) }))
    .sort((left, right) => Number(right.fits) - Number(left.fits) || right.amount - left.amount);
  const taken: Entry[] = [];
  for (const { entries, amount } of sources) {
    const part = Math.min(missing, amount);
    if (part <= 0) continue;
    taken.push({ ...entries[0]!, amount: -part });
    missing = roundMoney(missing - part);
  }
  const moved = -sumMoney(taken, amountOf);
  return moved > 0 ? [{ accountCode: assetAccountCode, description, amount: moved }, ...taken] : [];
}

function netDebit({ debit, credit }: MovementLine): number {
  return roundMoney(debit - credit);
}

function entryOf(line: MovementLine, amount = netDebit(line)): Entry {
  const { accountCode, description, costCenterCode, projectCode } = line;
  return { accountCode, description, costCenterCode, projectCode, amount };
}

function amountOf({ amount }: Entry): number {
  return amount;
}

/** Entries on the same account, centre and project. */
function byPlace(entries: Entry[]): Entry[][] {
  const place = ({ accountCode, costCenterCode = "", projectCode = "" }: Entry) =>
    [accountCode, costCenterCode, projectCode].join(":");
  return [...groupBy(entries, place).values()];
}
