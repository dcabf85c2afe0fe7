import { cashLedgerAmounts } from "../../../shared/cash";
import type { CashLedgerPayload } from "../../../shared/contracts";
import { roundMoney } from "../../../shared/money";

type VatDocument = Pick<
  CashLedgerPayload,
  "amount" | "vatRate" | "direction" | "reverseCharge" | "foreignDocument" | "splitPayment" | "vatRecoverabilityPercent"
>;

interface VatShares {
  /** Collected from the customer, or paid to the supplier. */
  charged: number;
  /** What the tax office is to get. */
  owed: number;
  /** What it gives back. */
  recovered: number;
}

/**
 * What becomes of the VAT of a document, for the journal and the registers alike. Under split payment the customer pays
 * it to the tax office; by reverse charge and on foreign documents the buyer owes it himself. The flat rate knows no VAT:
 * what was charged belongs to the price.
 */
export function cashLedgerVat(document: VatDocument, flatRate: boolean): VatShares {
  const { vat } = cashLedgerAmounts(document);
  if (document.direction === "entrata") {
    const charged = document.splitPayment ? 0 : vat;
    return { charged, owed: flatRate ? 0 : charged, recovered: 0 };
  }
  const selfCharged = isSelfCharged(document);
  const { vatRecoverabilityPercent = 100 } = document;
  return {
    charged: selfCharged ? 0 : vat,
    owed: selfCharged ? vat : 0,
    recovered: flatRate ? 0 : roundMoney((vat * vatRecoverabilityPercent) / 100),
  };
}

/** A purchase whose supplier charges no VAT. */
export function isSelfCharged({ direction, reverseCharge, foreignDocument }: Omit<VatDocument, "amount">): boolean {
  return direction !== "entrata" && Boolean(reverseCharge || foreignDocument);
}

/** What a document flagged for it is taken to have withheld; the real rate is for the professional to check. */
export function estimatedWithholding(amount: number): number {
  return roundMoney(amount * 0.2);
}
