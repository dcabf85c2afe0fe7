// What both processes read off invoices and movements.

import type { AccountingMovement, Invoice, InvoiceLine, InvoicePensionFund } from "./contracts";
import { postingBlocker } from "./invoices";
import { roundMoney, sumMoney } from "./money";

export function invoiceLineTaxable(line: Pick<InvoiceLine, "quantity" | "unitPrice">): number {
  return roundMoney(line.quantity * line.unitPrice);
}

export function invoiceLineVat(line: Pick<InvoiceLine, "quantity" | "unitPrice" | "vatRate">): number {
  return roundMoney((invoiceLineTaxable(line) * line.vatRate) / 100);
}

/**
 * What a document amounts to. VAT is rounded for each line; the contribution to a pension fund counts as taxable and
 * bears a VAT of its own.
 */
export function calculateTotals(
  lines: readonly Pick<InvoiceLine, "quantity" | "unitPrice" | "vatRate">[],
  bolloAmount = 0,
  pensionFund?: Pick<InvoicePensionFund, "contributionAmount" | "vatRate">,
): Pick<Invoice, "imponibile" | "imposta" | "totale"> {
  const contribution = roundMoney(pensionFund?.contributionAmount ?? 0);
  const contributionVat = roundMoney((contribution * (pensionFund?.vatRate ?? 0)) / 100);
  const imponibile = roundMoney(sumMoney(lines, invoiceLineTaxable) + contribution);
  const imposta = roundMoney(sumMoney(lines, invoiceLineVat) + contributionVat);
  return { imponibile, imposta, totale: roundMoney(imponibile + imposta + roundMoney(bolloAmount)) };
}

/** The total less the withholding, as the document itself states it. */
export function invoiceNetAmount({ amountDue, totale, withholding }: Invoice): number {
  return roundMoney(amountDue ?? totale - (withholding?.amount ?? 0));
}

/** What is to be collected or paid: never below zero. */
export function invoicePayableAmount(invoice: Invoice): number {
  return Math.max(0, invoiceNetAmount(invoice));
}

/** Credit notes count the other way round. */
export function invoiceAccountingSign(invoice: Pick<Invoice, "type">): 1 | -1 {
  return invoice.type === "TD04" ? -1 : 1;
}

export function isInvoiceSettlementMovement(movement: Pick<AccountingMovement, "cause">): boolean {
  return movement.cause === "INCASSO_FATTURA" || movement.cause === "PAGAMENTO_FATTURA";
}

/** What a movement moves: the larger of its two sides. */
export function accountingMovementAmount(movement: AccountingMovement): number {
  return Math.max(
    sumMoney(movement.lines, (line) => line.debit),
    sumMoney(movement.lines, (line) => line.credit),
  );
}

/** Counts in revenues, costs and VAT: a received document at once, an issued one from its sending on. */
export function isEconomicallyRelevantInvoice(invoice: Invoice): boolean {
  if (["bozza", "scartata", "archiviata"].includes(invoice.state) || invoice.sdiState === "scartata") return false;
  return invoice.cycle === "passiva" || invoice.sdiState !== "non_inviata";
}

/** Still waits for its posting to the journal. */
export function canPostInvoiceAccounting(invoice: Invoice): boolean {
  return !postingBlocker(invoice);
}
