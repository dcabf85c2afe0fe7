/*
 * Lays out an invoice as lines of Italian text and hands them to the PDF writer. The parties are
 * first put on the seller's or buyer's side, then small functions describe the lines, the amounts
 * and the payment, and return an empty list where there is nothing to say. The amounts lead from
 * the taxable amount and VAT over stamp duty and discount to the total, and from there to what is
 * to be paid. A difference that no field explains gets a line of its own, so that the sums still
 * work out on paper.
 */
import { invoiceLineTaxable, invoicePayableAmount, pensionFundLines, vatPaidByBuyer } from "../../../shared/amounts";
import { flatRateReason, isTaxNumber, newTaxTexts, withoutCountry } from "../../../shared/companies";
import type { Company, Counterparty, Invoice, InvoiceLine } from "../../../shared/contracts";
import { vatNatures } from "../../../shared/fiscal-catalogs";
import { formatEuro } from "../../../shared/format";
import { addsOnlyVat, invoiceTitle, isToItself, taxRegimeOf } from "../../../shared/invoices";
import { ascending } from "../../../shared/lists";
import { differs, roundMoney } from "../../../shared/money";
import { parseLogoDataUrl } from "../documents/pdf-logo";
import { buildSimplePdf } from "../documents/pdf-writer";
import { taxNumbers } from "./fatturapa-writer";
import { transferAccount } from "./transfer-account";

/**
 * The printable copy of an invoice, whatever its state; the company or the counterparty may be gone. Whoever reads it can
 * add it up: each amount that leads to another stands on it.
 */
export function buildInvoicePdf(invoice: Invoice, company?: Company, counterparty?: Counterparty): Buffer {
  const { partitaIva, codiceFiscale } = company ?? {};
  const own: Party = { name: company?.ragioneSociale ?? invoice.companyId, partitaIva, codiceFiscale };
  // An empty supplier name is passed over as well, so the id of the customer is the last resort.
  const name = counterparty?.denominazione ?? (invoice.supplierName || invoice.customerId);
  const other: Party = { ...counterparty, name };
  // In a purchase the other party sells. An invoice of the company to itself shows the company on
  // both sides.
  const [seller, buyer] = invoice.cycle === "passiva" ? [other, own] : [own, isToItself(invoice) ? own : other];
  const lines = [
    "Telvara - Documento fattura",
    invoiceTitle(invoice),
    `Stato documento: ${invoice.state} - SDI: ${invoice.sdiState}`,
    `Data emissione: ${invoice.issueDate} - Scadenza: ${invoice.dueDate}`,
    ...describeRelated(invoice),
    "",
    `Cedente: ${seller.name}`,
    describeTaxNumber("cedente", seller),
    `Cliente/Fornitore: ${buyer.name}`,
    describeTaxNumber("controparte", buyer),
    "",
    "Righe documento:",
    ...invoice.lines.flatMap(describeLine),
    ...describePensionFund(invoice),
    "",
    `Imponibile: ${formatEuro(invoice.imponibile)}`,
    `IVA: ${formatEuro(invoice.imposta)}`,
    ...describeUntaxed(invoice, company),
    ...describeTotal(invoice),
    ...describePayable(invoice),
    ...describeInstallments(invoice),
    ...describeAccount(invoice, company),
    "",
    `Hash XML: ${invoice.xmlHash ?? "non ancora presente"}`,
    "Documento esportato da Telvara.",
  ];
  return buildSimplePdf(lines, parseLogoDataUrl(company?.logoDataUrl));
}

interface Party extends Partial<Pick<Counterparty, "partitaIva" | "codiceFiscale" | "paese">> {
  name: string;
}

/** Private persons have no VAT number, and foreign ones bear their country. */
function describeTaxNumber(role: string, { partitaIva, codiceFiscale, paese }: Party): string {
  // A party without a country is treated as Italian. This holds for the company too, whose country
  // is not handed over.
  const vatCountry = paese?.toUpperCase() || "IT";
  const { vatNumber = "", fiscalCode } = taxNumbers({ partitaIva, codiceFiscale, vatCountry });
  if (isTaxNumber(vatNumber)) {
    // An Italian number is printed bare. For other countries the prefix is taken off before it is
    // put on, so that a number stored with it does not show it twice.
    return `P.IVA ${role}: ${vatCountry === "IT" ? vatNumber : vatCountry + withoutCountry(vatNumber, vatCountry)}`;
  }
  // The fiscal code stands in when there is no usable VAT number, and a dash when both are
  // missing.
  return isTaxNumber(fiscalCode) ? `Codice fiscale ${role}: ${fiscalCode}` : `P.IVA ${role}: -`;
}

function describeRelated({ relatedInvoiceNumber, relatedInvoiceDate }: Invoice): string[] {
  if (!relatedInvoiceNumber) return [];
  return [`Fattura collegata: ${relatedInvoiceNumber}${relatedInvoiceDate ? ` del ${relatedInvoiceDate}` : ""}`];
}

// Amounts

function describeLine(line: InvoiceLine, index: number): string[] {
  const { quantity, unitOfMeasure, unitPrice } = line;
  const article = line.productCode ? `${line.productCode} - ` : "";
  const [price, amount] = [formatEuro(unitPrice), formatEuro(invoiceLineTaxable(line))];
  // The product is printed when it tells more than the price: 1 x 50 euro stands alone, 3 x 50
  // euro is followed by 150 euro.
  const product = `Qta ${quantity} ${unitOfMeasure || "pz"} x ${price}${amount === price ? "" : ` = ${amount}`}`;
  return [
    `${index + 1}. ${article}${line.description}`,
    `${product} - ${describeVat(line)} - Conto ${line.accountCode || "-"} - Centro ${line.costCenterCode || "-"}`,
  ];
}

function describeVat({ vatRate, vatNature }: Pick<InvoiceLine, "vatRate" | "vatNature">): string {
  return vatNature ? `IVA ${vatRate}% ${vatNature}` : `IVA ${vatRate}%`;
}

function describePensionFund({ pensionFund }: Invoice): string[] {
  // A missing fund and a contribution of zero both leave the line out.
  if (!pensionFund?.contributionAmount) return [];
  const { fundType, rate, taxableAmount, contributionAmount } = pensionFund;
  const share = `${rate}% di ${formatEuro(taxableAmount)} = ${formatEuro(contributionAmount)}`;
  return [`Cassa previdenziale ${fundType}: ${share} - ${describeVat(pensionFund)}`];
}

/** Why some of it bears no VAT, once for each nature: in the words of the document, the law or the catalog. */
function describeUntaxed(invoice: Invoice, company?: Company): string[] {
  // Without a company the regime is unknown, and the reason then comes from the document or the
  // catalog.
  const isFlatRate = invoice.cycle === "attiva" && company && taxRegimeOf(company, invoice) === "RF19";
  const reasons = new Map<string, string>();
  for (const { vatNature, vatNorm } of [...invoice.lines, ...pensionFundLines(invoice.pensionFund)]) {
    // The first line with a nature gives its reason, later ones with the same nature are skipped.
    if (!vatNature || reasons.has(vatNature)) continue;
    const { label = "", description } = vatNatures.find(({ code }) => code === vatNature) ?? {};
    // ISO dates can be compared as text. From that day on, a label that cites an article, such as
    // one with "art. " or "artt. ", gives way to the description of the catalog.
    const namesOldArticle = invoice.issueDate >= newTaxTexts && /\bartt?\. /.test(label);
    const isUsual = isFlatRate && vatNature === "N2.2";
    const usual = isUsual ? flatRateReason(invoice.issueDate) : namesOldArticle ? description : label;
    // The wording on the document comes first unless it merely repeats the catalog's description.
    // A nature that the catalog does not know and that has no wording ends with the general
    // phrase.
    reasons.set(vatNature, (vatNorm !== description && vatNorm) || usual || "operazione senza IVA");
  }
  return [...reasons].map(([nature, reason]) => `${nature}: ${reason}`);
}

function describeTotal({ imponibile, imposta, totale, bolloVirtuale, bolloAmount }: Invoice): string[] {
  const stampDuty = bolloVirtuale ? bolloAmount : 0;
  // What the fields above do not explain is a discount or a surcharge: 100 taxable, 22 VAT and 2
  // stamp duty with a total of 119 leave -5, printed as "Sconto". Rounding matters, since a tiny
  // remainder would not equal zero and would get a line.
  const rest = roundMoney(totale - imponibile - imposta - stampDuty);
  return [
    ...describeAmount("Bollo", stampDuty),
    ...describeAmount(rest < 0 ? "Sconto" : "Maggiorazione", rest),
    `Totale: ${formatEuro(totale)}`,
  ];
}

/** What is to be paid, where it is not the total. */
function describePayable(invoice: Invoice): string[] {
  const { withholding, totale } = invoice;
  const payable = invoicePayableAmount(invoice);
  // When the total itself is to be paid, this block would add nothing.
  if (!differs(payable, totale)) return [];
  const vatOfBuyer = vatPaidByBuyer(invoice);
  const withheld = addsOnlyVat(invoice) ? 0 : (withholding?.amount ?? 0);
  // With a total of 1220, 200 withheld and 1020 to pay, the rest is zero and gets no line. With
  // 1015 to pay, the missing 5 are shown under the reason chosen below.
  const rest = roundMoney(totale - withheld - vatOfBuyer - payable);
  return [
    ...describeAmount("Ritenuta", withheld),
    ...describeAmount("IVA versata dall'acquirente", vatOfBuyer),
    ...describeAmount(reasonOfRest(invoice), rest),
    `Netto da pagare: ${formatEuro(payable)}`,
  ];
}

function reasonOfRest(invoice: Invoice): string {
  // The invoice to itself is tested first, so this reason wins if the document also adds only VAT.
  if (isToItself(invoice)) return "Senza incasso";
  return addsOnlyVat(invoice) ? "Gia dovuto per la fattura collegata" : "Sconto o arrotondamento";
}

/** The heading names only the last day of a plan. */
function describeInstallments({ installments }: Invoice): string[] {
  // The date of a single instalment already stands in the heading.
  if (installments.length < 2) return [];
  // The copy made by toSorted leaves the order in the invoice alone. The numbers printed follow
  // the due dates.
  return installments
    .toSorted(ascending(({ dueDate }) => dueDate))
    .map(({ amount, dueDate }, index) => `Rata ${index + 1}: ${formatEuro(amount)} - Scadenza: ${dueDate}`);
}

/** Where to pay: in groups of four, as people read and type it. */
function describeAccount(invoice: Invoice, company: Company | undefined): string[] {
  // An account stored on the invoice wins over the one derived from the company.
  const account = invoice.iban ?? (company && transferAccount(company, invoice));
  // The lookahead asks for a character after the group, so no blank ends the text: "ABCDEFGH"
  // becomes "ABCD EFGH".
  return account ? [`Pagamento con bonifico, IBAN: ${account.replace(/.{4}(?=.)/g, "$& ")}`] : [];
}

function describeAmount(name: string, amount: number): string[] {
  return amount === 0 ? [] : [`${name}: ${formatEuro(amount)}`];
}
