import { accounts } from "./accounts";
import { invoiceAccountingSign, linePrice, pensionFundLines } from "./amounts";
import type { Invoice, InvoiceLine, MonthName } from "./contracts";
import { shortMonthNames } from "./dates";
import { isAssetAccount } from "./fixed-assets";
import { addsOnlyVat, isRevenue, isToItself } from "./invoices";
import { sumMoney } from "./money";

// What both processes say of costs and revenues.

/** Costs of the general centre serve the whole company. */
export function isGeneralCenter(costCenterCode: string | undefined): boolean {
  return costCenterCode?.toUpperCase().includes("GEN") ?? false;
}

/** The month under which a date counts; nothing for a date that names none. */
export function monthNameOf(date: string): MonthName | undefined {
  const month = Number.parseInt(date.slice(5, 7), 10);
  return shortMonthNames[Math.min(12, Math.max(1, month)) - 1];
}

/** Where an invoice's contribution to a pension fund, its stamp duty and a discount on the whole are booked. */
export const chargeAccounts = {
  attiva: {
    fundAccount: accounts.pensionFundRevenues,
    stampDuty: { accountCode: accounts.services, description: "Addebito bollo virtuale" },
    discount: { accountCode: accounts.otherCosts, description: "Sconto concesso sul totale del documento" },
  },
  passiva: {
    fundAccount: accounts.pensionFundCosts,
    stampDuty: { accountCode: accounts.taxes, description: "Bollo su fattura ricevuta" },
    discount: { accountCode: accounts.discountsReceived, description: "Sconto ricevuto sul totale del documento" },
  },
};

/** What a company gives away or uses itself brings nothing in: it pays the VAT, as a tax. */
export function bookedLines(invoice: Pick<Invoice, "type" | "cycle" | "lines">): InvoiceLine[] {
  if (!isToItself(invoice)) return invoice.lines;
  return invoice.lines.map((line) => ({ ...line, accountCode: accounts.taxes }));
}

/** An integration of a received invoice adds its VAT alone, which is a cost only as far as it isn't deducted. */
export function changesResult(invoice: Invoice, flatRate: boolean): boolean {
  return !addsOnlyVat(invoice) || invoice.lines.some((line) => linePrice(invoice, line, flatRate) !== 0);
}

/**
 * All that an invoice charges: its contribution to a pension fund, its stamp duty and a discount on the whole change
 * revenues or costs as well.
 */
export function chargedLines(invoice: Invoice): InvoiceLine[] {
  const { pensionFund, bolloAmount, discount, cycle } = invoice;
  const lines = bookedLines(invoice);
  const contribution = pensionFundLines(pensionFund);
  if (contribution.length === 0 && !bolloAmount && !discount) return lines;
  const { fundAccount: accountCode, stampDuty, discount: discountEntry } = chargeAccounts[cycle];
  const description = "Contributo cassa previdenziale";
  const duty = { id: "bollo", quantity: 1, unitPrice: bolloAmount, vatRate: 0, ...stampDuty };
  return [
    ...lines,
    ...contribution.map((line) => ({ ...line, description, accountCode })),
    ...(bolloAmount && !addsOnlyVat(invoice) ? [duty] : []),
    ...(discount ? [{ id: "sconto", quantity: 1, unitPrice: -discount, vatRate: 0, ...discountEntry }] : []),
  ];
}

/** What such a line adds to revenues or costs, as the journal has it: a fixed asset is neither. */
export function resultOfLine(invoice: Invoice, line: InvoiceLine, flatRate: boolean): number {
  return isAssetAccount(line.accountCode?.trim()) ? 0 : linePrice(invoice, line, flatRate);
}

/** The same of all that an invoice charges; a credit note takes it away. */
export function resultAsBooked(invoice: Invoice, flatRate: boolean): number {
  return (
    invoiceAccountingSign(invoice) * sumMoney(chargedLines(invoice), (line) => resultOfLine(invoice, line, flatRate))
  );
}

/** What costs and revenues of an invoice are told under. */
export function invoiceCategory(invoice: Pick<Invoice, "causale" | "cycle" | "type">): string {
  return invoice.causale?.trim() || (isRevenue(invoice) ? "Vendite" : "Acquisti");
}
