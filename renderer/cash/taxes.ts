import type { CashLedgerDocument, OpenTax, PaidTax } from "../../shared/contracts";
import { formatEuro } from "../../shared/format";
import { ascending } from "../../shared/lists";
import { differs, roundMoney } from "../../shared/money";
import { openTax, openTaxes, taxKey, taxLabel } from "../records/open-taxes";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { options } from "../ui/components";
import type { Markup } from "../ui/html";

// What an F24 form can pay: one of the taxes that the company has open, or something else.

const other: PaidTax = { tax: "altro", period: "" };

export function paidTax(key: string): PaidTax | undefined {
  if (key === other.tax) return other;
  const completed = completedF24()?.pays;
  return openTax(key)?.pays ?? (completed && taxKey(completed) === key ? completed : undefined);
}

/** The form that is being completed. */
export function completedF24(): CashLedgerDocument | undefined {
  return recordById(appState.cashDocuments, appState.cashDocumentId);
}

/** The tax that the form is opened for. */
export function proposedTax(): string {
  const pays = completedF24()?.pays ?? appState.taxToPay;
  return pays ? taxKey(pays) : "";
}

/** The taxes that are open, those of the very amount first. What a form pays already stays on offer. */
export function taxOptions(chosen: string, amount = 0): Markup {
  const taxes = openTaxes().toSorted(ascending((tax) => (isOf(amount, tax) ? 0 : 1)));
  const isListed = !chosen || chosen === other.tax || openTax(chosen);
  const choices: [key: string, label: string][] = [
    ["", "Scegli il tributo"],
    ...(isListed ? [] : [[chosen, completedF24()?.description ?? chosen] as [string, string]]),
    ...taxes.map((tax): [string, string] => [taxKey(tax.pays), taxLabel(tax)]),
    [other.tax, "Altro tributo, non tra quelli aperti"],
  ];
  return options(choices, chosen);
}

function isOf(amount: number, { amount: open }: OpenTax): boolean {
  return open !== undefined && amount > 0 && !differs(open, amount);
}

/** What goes beyond the tax: the interest that is due with it and, of a late payment, penalty and interest as well. */
export function surchargeIn(total: number, tax: OpenTax | undefined, paidOn: string): number {
  if (tax?.amount === undefined) return 0;
  const beyond = Math.max(0, roundMoney(total - (tax.amount - tax.surcharge)));
  return paidOn > tax.dueDate ? beyond : Math.min(beyond, tax.surcharge);
}

function creditTakenOff(total: number, { amount = 0, earlierCredit = 0 }: Partial<OpenTax> = {}): number {
  return Math.max(0, Math.min(earlierCredit, roundMoney(amount + earlierCredit - total)));
}

/** What an F24 form for VAT leaves to the credit of earlier periods. */
export function deductedCredit(total: number, tax: OpenTax | undefined): string {
  const deducted = creditTakenOff(total, tax);
  return deducted > 0 ? `Credito periodi precedenti ${formatEuro(deducted)}` : "";
}

/** Who pays more than was asked for keeps his credit, unless it has paid something else. */
export function creditKept(total: number, tax: OpenTax | undefined): string {
  const kept = roundMoney((tax?.earlierCredit ?? 0) - creditTakenOff(total, tax));
  if (total === 0 || kept <= 0) return "";
  return `Il credito IVA di ${formatEuro(kept)} resta per il prossimo periodo: se ha gia pagato altri tributi, registra anche quell'F24.`;
}
