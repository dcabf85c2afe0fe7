import { invoicePayableAmount, vatPaidByBuyer } from "../../../shared/amounts";
import type { Company, Counterparty, Invoice, InvoiceLine } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { invoiceTitle, isToItself } from "../../../shared/invoices";
import { parseLogoDataUrl } from "../documents/pdf-logo";
import { buildSimplePdf } from "../documents/pdf-writer";

/** The printable copy of an invoice, whatever its state; the company or the counterparty may be gone. */
export function buildInvoicePdf(invoice: Invoice, company?: Company, counterparty?: Counterparty): Buffer {
  const own = { name: company?.ragioneSociale ?? invoice.companyId, vat: company?.partitaIva || "-" };
  const other = {
    name: counterparty?.denominazione ?? (invoice.supplierName || invoice.customerId),
    vat: counterparty?.partitaIva || "-",
  };
  const [seller, buyer] = invoice.cycle === "passiva" ? [other, own] : [own, isToItself(invoice) ? own : other];
  const lines = [
    "Telvara - Documento fattura",
    invoiceTitle(invoice),
    `Stato documento: ${invoice.state} - SDI: ${invoice.sdiState}`,
    `Data emissione: ${invoice.issueDate} - Scadenza: ${invoice.dueDate}`,
    "",
    `Cedente: ${seller.name}`,
    `P.IVA cedente: ${seller.vat}`,
    `Cliente/Fornitore: ${buyer.name}`,
    `P.IVA controparte: ${buyer.vat}`,
    "",
    "Righe documento:",
    ...invoice.lines.flatMap(describeLine),
    "",
    `Imponibile: ${formatEuro(invoice.imponibile)}`,
    `IVA: ${formatEuro(invoice.imposta)}`,
    `Totale: ${formatEuro(invoice.totale)}`,
    ...describePayable(invoice),
    "",
    `Hash XML: ${invoice.xmlHash ?? "non ancora presente"}`,
    "Documento esportato da Telvara.",
  ];
  return buildSimplePdf(lines, parseLogoDataUrl(company?.logoDataUrl));
}

/** What is to be paid, where it is not the total. */
function describePayable(invoice: Invoice): string[] {
  const vatOfBuyer = vatPaidByBuyer(invoice);
  const { withholding } = invoice;
  if (!withholding && !vatOfBuyer) return [];
  return [
    ...(withholding ? [`Ritenuta: ${formatEuro(withholding.amount)}`] : []),
    ...(vatOfBuyer ? [`IVA versata dall'acquirente: ${formatEuro(vatOfBuyer)}`] : []),
    `Netto da pagare: ${formatEuro(invoicePayableAmount(invoice))}`,
  ];
}

function describeLine(line: InvoiceLine, index: number): string[] {
  const article = line.productCode ? `${line.productCode} - ` : "";
  const price = `Qta ${line.quantity} ${line.unitOfMeasure || "pz"} x ${formatEuro(line.unitPrice)} - IVA ${line.vatRate}%`;
  return [
    `${index + 1}. ${article}${line.description}`,
    `${price} - Conto ${line.accountCode || "-"} - Centro ${line.costCenterCode || "-"}`,
  ];
}
