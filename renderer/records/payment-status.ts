/*
 * Words the payment state of invoices and the labels for recording a payment, reading amounts from
 * the receivables module and storing nothing. The status is a chain of early returns, so the order
 * of its checks decides the label where several would match. The direction of the document picks
 * between the collecting and paying wording.
 */
import { isOverdue, isOwed } from "../../shared/amounts";
import type { CashLedgerDocument, Invoice } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { addsOnlyVat, creditsAnother, isRejected } from "../../shared/invoices";
import type { Tone } from "../ui/components";
import { invoiceResidual, isOpenItem, listOpenInstallments, settledAmountForInvoice } from "./receivables";

interface InvoicePaymentStatus {
  label: string;
  tone: Tone;
}

/** How the payment of an invoice stands. */
export function invoicePaymentStatus(invoice: Invoice): InvoicePaymentStatus {
  const sale = invoice.cycle === "attiva";
  // Has to precede the `<= 0` check below: a residual of -50 would otherwise read as fully
  // collected or paid.
  if (isOpenItem(invoice) && invoiceResidual(invoice) < 0) return { label: "Da rimborsare", tone: "amber" };
  if (!isOwed(invoice) && !isRejected(invoice)) return { label: "Non ancora dovuta", tone: "blue" };
  if (invoice.type === "TD04" || creditsAnother(invoice)) return { label: "Stornato / nota di credito", tone: "blue" };
  if (isRejected(invoice) || addsOnlyVat(invoice)) return { label: "Non dovuta", tone: "blue" };
  if (invoiceResidual(invoice) <= 0) return { label: sale ? "Incassato" : "Pagato", tone: "green" };
  const today = todayUtc();
  const isPaidInPart = settledAmountForInvoice(invoice) > 0;
  // What is paid in part is known to its customer, unless another instalment is late.
  if (
    listOpenInstallments(invoice).some((part) => isOverdue(part, today) && (!isPaidInPart || part.open === part.amount))
  ) {
    // With 60 open of an instalment of 100, lateness alone does not lead here; another late one
    // with its full 100 open does.
    return { label: "Scaduto", tone: "red" };
  }
  if (isPaidInPart) return { label: sale ? "Incassato parzialmente" : "Pagato parzialmente", tone: "amber" };
  return { label: sale ? "Da incassare" : "Da pagare", tone: "blue" };
}

/** What is recorded about an open item. */
export function settlementLabel(invoice: Invoice): string {
  if (invoiceResidual(invoice) < 0) return "Registra rimborso";
  return invoice.cycle === "attiva" ? "Registra incasso" : "Registra pagamento";
}

/** What is recorded about an open receipt. */
export function cashPaymentLabel({ direction }: CashLedgerDocument): string {
  return direction === "entrata" ? "Registra incasso" : "Registra pagamento";
}
