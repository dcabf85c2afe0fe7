/*
 * Turns invoices and other cost or revenue items into one flat list of entries that can be added
 * up in a single pass. entriesOf picks what fits the conditions, amountOf sums it for one measure,
 * and paidText words the total with VAT. The document's accounting sign is already inside the
 * amount, while isCost keeps the side apart, so amountOf has to join the two.
 */
import { invoiceAccountingSign, isVatRelevantInvoice } from "../../../../shared/amounts";
import { formatEuro } from "../../../../shared/format";
import { integratesPurchase, isFlatRateInvoice } from "../../../../shared/invoices";
import { changesResult, chargedLines, resultOfLine } from "../../../../shared/management";
import { exceeds, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { fitting, speaksOf } from "./invoices";

// All that costs and revenues are made of, one entry for each line.

export interface Result {
  revenues: number;
  costs: number;
  margin: number;
}

export const everything = { parties: [], accounts: [], unknown: [], amount: undefined, overdue: undefined };

type Conditions = Parameters<typeof fitting>[1];

export interface Entry {
  companyId: string;
  date: string;
  accountCode: string;
  projectCode?: string;
  amount: number;
  /** What was paid for it, where VAT came on top. */
  withVat: number;
  isCost: boolean;
}

export function amountOf(entries: readonly Entry[], measure: keyof Result): number {
  // For the margin a cost weighs -1 and a revenue 1; otherwise the wanted side weighs 1 and the
  // other 0. Revenues of 100 and costs of 30 give 100, 30 and a margin of 70.
  const sign = ({ isCost }: Entry) =>
    measure === "margin" ? (isCost ? -1 : 1) : Number(isCost === (measure === "costs"));
  return sumMoney(entries, (entry) => sign(entry) * entry.amount);
}

/** All that costs and revenues are made of, as the view of costs and revenues has it. */
export function entriesOf(reading: Conditions, context: AiContext): Entry[] {
  // Accounts are emptied before invoices are picked, so lines of other accounts come back too:
  // whoever wants one account filters by accountCode afterwards.
  const ofInvoices = fitting(context.invoices, { ...reading, accounts: [] }, context)
    .filter(isVatRelevantInvoice)
    .flatMap((invoice) => {
      const flatRate = isFlatRateInvoice(context.companies.get(invoice.companyId), invoice);
      if (!changesResult(invoice, flatRate)) return [];
      return chargedLines(invoice).map((line) => ({
        companyId: invoice.companyId,
        date: invoice.issueDate,
        accountCode: line.accountCode?.trim() ?? "",
        projectCode: line.projectCode,
        amount: invoiceAccountingSign(invoice) * resultOfLine(invoice, line, flatRate),
        withVat: invoiceAccountingSign(invoice) * resultOfLine(invoice, line, flatRate || !integratesPurchase(invoice)),
        isCost: invoice.cycle === "passiva",
      }));
    });
  // Naming a party leaves these items out altogether; unknown words keep those whose description
  // speaks of them, and then asset costs stay out.
  const items =
    reading.parties.length > 0
      ? []
      : reading.unknown.length > 0
        ? context.costRevenueItems.filter(({ description }) => speaksOf(reading.unknown, description))
        : [...context.costRevenueItems, ...context.assetCosts];
  return [
    ...ofInvoices,
    ...items.map(({ companyId, date, accountCode, projectCode, amount, type }) => ({
      companyId,
      date,
      accountCode,
      projectCode,
      amount,
      withVat: amount,
      isCost: type === "costo",
    })),
  ];
}

/** Who asks what he has spent means what he has paid, too. */
export function paidText(costs: readonly Entry[], net: number): string {
  const paid = sumMoney(costs, ({ withVat }) => withVat);
  return exceeds(paid, net) ? `, ${formatEuro(paid)} con IVA` : "";
}
