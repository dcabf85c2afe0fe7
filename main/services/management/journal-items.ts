import type { AccountingMovement, CashLedgerDocument, JournalItem, ManagementItem } from "../../../shared/contracts";
import { isAssetPurchase } from "../../../shared/fixed-assets";
import { cents, roundMoney, sumMoney } from "../../../shared/money";
import { standing } from "../../../shared/reversal";
import { recordById } from "../../storage/draft";
import { companyFigures, listOverCompanies } from "../common/figures";

export const depreciationCategory = "Ammortamenti";

export const journalCollections = [
  "companies",
  "accounts",
  "invoices",
  "movements",
  "fixedAssets",
  "cashLedgerDocuments",
  "costRevenueItems",
] as const;

/**
 * What only the journal says of a company's costs and revenues: wages and the adjustments at the end of a year, what an
 * F24 form costs, and its fixed assets, whose purchase leaves the costs and whose depreciation joins them.
 */
export const companyJournalItems = companyFigures(
  journalCollections,
  ({ accounts, invoices, movements, fixedAssets, cashLedgerDocuments, costRevenueItems }): JournalItem[] => {
    const accountOf = new Map(accounts.map((account) => [account.code, account]));
    const isToldByHand = toldByHand(costRevenueItems, cashLedgerDocuments);
    // Who closes the accounts of a year moves its result on: it stays what it was.
    const closesAccounts = ({ lines }: AccountingMovement) =>
      lines.some(({ accountCode }) => accountOf.get(accountCode)?.nature === "patrimonio");
    return standing(movements).flatMap((movement) => {
      const { companyId, date, description, fixedAssetId } = movement;
      if (!fixedAssetId && (!isOnlyInJournal(movement) || closesAccounts(movement))) return [];
      const asset = recordById(fixedAssets, fixedAssetId);
      const purchase = isAssetPurchase(movement);
      const items = movement.lines.flatMap((line): JournalItem[] => {
        const account = accountOf.get(line.accountCode);
        if (account?.nature !== "costo" && account?.nature !== "ricavo") return [];
        return [
          {
            id: line.id,
            companyId,
            date,
            type: account.nature,
            // The purchase leaves the category and the supplier that its invoice counts under.
            category: purchase
              ? recordById(invoices, asset?.invoiceId)?.causale?.trim() || "Acquisti"
              : fixedAssetId
                ? depreciationCategory
                : account.description,
            description,
            amount: roundMoney(account.nature === "costo" ? line.debit - line.credit : line.credit - line.debit),
            customerId: purchase ? asset?.supplierId : undefined,
            costCenterCode: line.costCenterCode ?? (purchase ? undefined : asset?.costCenterCode),
            projectCode: line.projectCode ?? (purchase ? undefined : asset?.projectCode),
            accountCode: line.accountCode,
            fixedAssetId,
          },
        ];
      });
      return fixedAssetId || !isToldByHand(movement, items) ? items : [];
    });
  },
);

/** Invoices and receipts count by themselves. */
function isOnlyInJournal({ origin, invoiceId }: AccountingMovement): boolean {
  return !invoiceId && origin !== "fattura" && origin !== "spesa";
}

/**
 * Earlier versions left the journal out of costs and revenues, so that people told them of wages by hand as well: the
 * same amount of the same month counts once.
 */
function toldByHand(items: ManagementItem[], documents: CashLedgerDocument[]) {
  const ofDocuments = new Set(documents.map(({ managementItemId }) => managementItemId));
  const keyOf = (date: string, result: number) => `${date.slice(0, 7)} ${cents(result)}`;
  const told = new Set(items.filter(({ id }) => !ofDocuments.has(id)).map((item) => keyOf(item.date, resultOf(item))));
  return ({ date }: AccountingMovement, entries: ManagementItem[]) =>
    told.has(keyOf(date, sumMoney(entries, resultOf)));
}

function resultOf({ type, amount }: ManagementItem): number {
  return type === "ricavo" ? amount : -amount;
}

export const listJournalItems = listOverCompanies(companyJournalItems);
