/*
 * Turns the journal lines of fixed assets into cost items, worked out for one company and then
 * offered over several. Movements without a fixed asset are passed over, and each line on a cost
 * account becomes one item. The management series adds these items to the costs it has from
 * invoices and from items kept by hand.
 */
import type { ManagementItem } from "../../../shared/contracts";
import { isAssetPurchase } from "../../../shared/fixed-assets";
import { roundMoney } from "../../../shared/money";
import { standing } from "../../../shared/reversal";
import { recordById } from "../../storage/draft";
import { companyFigures, listOverCompanies } from "../common/figures";

export const depreciationCategory = "Ammortamenti";

export const assetCollections = ["companies", "accounts", "invoices", "movements", "fixedAssets"] as const;

/** What the journal changes in a company's costs for its fixed assets: a purchase leaves them, depreciation joins them. */
export const companyAssetCosts = companyFigures(
  assetCollections,
  ({ accounts, invoices, movements, fixedAssets }): ManagementItem[] =>
    standing(movements).flatMap((movement) => {
      if (!movement.fixedAssetId) return [];
      const { companyId, date, description } = movement;
      const asset = recordById(fixedAssets, movement.fixedAssetId);
      const purchase = isAssetPurchase(movement);
      // The purchase leaves the category and the supplier that its invoice counts under.
      const category = purchase
        ? recordById(invoices, asset?.invoiceId)?.causale?.trim() || "Acquisti"
        : depreciationCategory;
      // Debit less credit gives the sign: a purchase that credits 1000 to a cost account gives
      // -1000 and offsets the cost of its invoice, while depreciation that debits 200 gives 200.
      // Lines on accounts of another nature, or on unknown ones, give no item.
      return movement.lines
        .filter(({ accountCode }) => accounts.find(({ code }) => code === accountCode)?.nature === "costo")
        .map((line) => ({
          id: line.id,
          companyId,
          date,
          type: "costo",
          category,
          description,
          amount: roundMoney(line.debit - line.credit),
          customerId: purchase ? asset?.supplierId : undefined,
          costCenterCode: line.costCenterCode ?? (purchase ? undefined : asset?.costCenterCode),
          projectCode: line.projectCode ?? (purchase ? undefined : asset?.projectCode),
          accountCode: line.accountCode,
        }));
    }),
);

export const listAssetCosts = listOverCompanies(companyAssetCosts);
