/*
 * Turns a company, a counterparty and an invoice into the text of a FatturaPA document. The
 * records are first brought into one shape for both parties and assigned to seller and buyer by
 * the direction of the invoice; then nested name and content pairs are built for header and body,
 * and one recursive function writes them as indented, escaped lines. Parts that don't apply are
 * falsy values and vanish in that last step. The order of the pairs is the order of the XML
 * elements, which the schema prescribes, so moving an entry can make the document invalid.
 */
import {
  byVatSummary,
  invoiceLineTaxable,
  invoiceLineVat,
  invoiceNetAmount,
  pensionFundLines,
} from "../../../shared/amounts";
import { foreignRecipientCode, noVatNumber } from "../../../shared/companies";
import type { Company, Counterparty, Invoice, InvoiceLine } from "../../../shared/contracts";
import { addsOnlyVat, integratesPurchase, isToItself, taxRegimeOf } from "../../../shared/invoices";
import { roundMoney, sumMoney } from "../../../shared/money";
import { filledText } from "../../../shared/text";
import { asciiText, latinText, latinTexts } from "./fatturapa-text";
import { progressiveOf, senderTaxId } from "./sdi-file-name";

/**
 * Bound to the prefix p, which the root element alone carries; the elements inside are written
 * without a prefix.
 */
const namespace = "http://ivaservizi.agenziaentrate.gov.it/docs/xsd/fatture/v1.2";

/** The recipient code of whoever receives by certified mail. */
const noRecipientCode = "0000000";

/**
 * Limits only the number made up from year and invoice number, not one read from a file name.
 */
const longestProgressive = 10;

/**
 * The FatturaPA document of an invoice, always the same text for the same records. It repairs nothing: the business
 * rules come before it, the official schema after it.
 */
export function buildFatturaPaXml(company: Company, counterparty: Counterparty, invoice: Invoice): string {
  // The company in the shape of a counterparty, so that the same functions can write either side.
  // The fields after the spread must stay after it, since they replace what the company record
  // brings along.
  const own: Party = {
    ...company,
    denominazione: company.ragioneSociale,
    regimeFiscale: taxRegimeOf(company, invoice),
    vatCountry: "IT",
  };
  const country = countryOf(counterparty);
  // The registry gives no tax regime for a counterparty, so it follows from the country. It
  // reaches the document only when the counterparty is the seller, because a buyer's identity has
  // no such element.
  const other: Party = { ...counterparty, regimeFiscale: country === "IT" ? "RF01" : "RF18", vatCountry: country };
  // On a purchase the counterparty sells and the company buys; otherwise the company sells. A
  // document to itself names the company on both sides, and the counterparty then doesn't appear.
  const [seller, buyer] = invoice.cycle === "passiva" ? [other, own] : [own, isToItself(invoice) ? own : other];
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    `<p:FatturaElettronica versione="FPR12" xmlns:p="${namespace}">`,
    ...linesOf(
      [
        "FatturaElettronicaHeader",
        [
          transmission(company, buyer, invoice),
          ["CedentePrestatore", [["DatiAnagrafici", sellerIdentity(seller)], office(seller)]],
          ["CessionarioCommittente", [["DatiAnagrafici", buyerIdentity(buyer)], office(buyer)]],
          integratesPurchase(invoice) && ["SoggettoEmittente", "CC"],
        ],
      ],
      "  ",
    ),
    ...linesOf(["FatturaElettronicaBody", [general(invoice), goodsAndServices(invoice), payment(invoice)]], "  "),
    "</p:FatturaElettronica>",
  ].join("\n");
}

// Parties

type Party = Omit<Counterparty, "id" | "companyId" | "kind"> & Pick<Company, "regimeFiscale"> & { vatCountry: string };

/**
 * An empty country also becomes IT, which decides the prefix of the VAT number, the assumed regime
 * and the nation of the address alike.
 */
function countryOf({ paese }: Pick<Counterparty, "paese">): string {
  return paese?.toUpperCase() || "IT";
}

/**
 * The transmitter is the company even where it is the buyer, while the recipient code comes from
 * whoever buys. The certified mail address is written only beside the code of seven zeros; with a
 * real code it is left out.
 */
function transmission(company: Company, buyer: Party, invoice: Invoice): Element {
  const recipientCode = recipientCodeOf(buyer);
  return [
    "DatiTrasmissione",
    [
      ["IdTrasmittente", taxId("IT", senderTaxId(company))],
      ["ProgressivoInvio", progressive(invoice)],
      ["FormatoTrasmissione", "FPR12"],
      ["CodiceDestinatario", recipientCode],
      recipientCode === noRecipientCode && filled("PECDestinatario", filledText(buyer.pec)),
    ],
  ];
}

/** That of the file's name; what isn't sent from here has a number all the same. */
function progressive({ sdiFileName, year, number }: Invoice): string {
  if (sdiFileName) return progressiveOf(sdiFileName);
  // Cut from the left, so that the end of the invoice number survives: 2024 and "7" give
  // "202400007", while 2024 and "1234567" give eleven characters, of which "0241234567" remains.
  return `${year}${number.padStart(5, "0")}`.slice(-longestProgressive);
}

/** Registries hold foreign customers also under the code of Italian ones. */
function recipientCodeOf({ codiceSdi, pec, vatCountry }: Party): string {
  // A missing code and a stored code of seven zeros are treated alike. Then a foreign buyer
  // without certified mail gets the foreign code; one with certified mail keeps the zeros and is
  // reached by that address. Any other code stands, whatever the country.
  const code = filledText(codiceSdi)?.toUpperCase() ?? noRecipientCode;
  return code === noRecipientCode && vatCountry !== "IT" && !filledText(pec) ? foreignRecipientCode : code;
}

function taxId(country: string, code: string): Content {
  return [
    ["IdPaese", country],
    ["IdCodice", code],
  ];
}

/** The schema asks every seller for a VAT number. */
function sellerIdentity(seller: Party): Content {
  // taxNumbers drops the number that stands for having none, but this element is not optional for
  // a seller, so the stored value is written when nothing else is left.
  const { vatNumber, fiscalCode } = taxNumbers(seller);
  return [
    ["IdFiscaleIVA", taxId(seller.vatCountry, vatNumber || seller.partitaIva)],
    filled("CodiceFiscale", fiscalCode),
    ["Anagrafica", [["Denominazione", latinText(seller.denominazione, 80)]]],
    ["RegimeFiscale", seller.regimeFiscale],
  ];
}

/**
 * Unlike for a seller, the VAT number is left out when there is none: a private customer is
 * identified by the fiscal code alone.
 */
function buyerIdentity(buyer: Party): Content {
  const { vatNumber, fiscalCode } = taxNumbers(buyer);
  return [
    vatNumber && ["IdFiscaleIVA", taxId(buyer.vatCountry, vatNumber)],
    filled("CodiceFiscale", fiscalCode),
    ["Anagrafica", [["Denominazione", latinText(buyer.denominazione, 80)]]],
  ];
}

/** Fiscal codes are Italian. The registry may hold a foreign VAT number as one, alone or a second time. */
export function taxNumbers({
  partitaIva,
  codiceFiscale,
  vatCountry,
}: Partial<Pick<Party, "partitaIva" | "codiceFiscale" | "vatCountry">>): { vatNumber?: string; fiscalCode?: string } {
  // The value that means "no VAT number" may sit in either field, so both are cleared of it before
  // anything is decided.
  const [vatNumber, code] = [partitaIva, codiceFiscale].map((number) => (number === noVatNumber ? undefined : number));
  const fiscalCode = code?.toUpperCase();
  // A code of sixteen characters has the length of an Italian personal fiscal code, so its holder
  // keeps it as such even with a foreign country.
  const isItalian = vatCountry === "IT" || fiscalCode?.length === 16;
  // For the others the code serves as VAT number only if that field is empty, and no fiscal code
  // is returned, so a number held twice is written once.
  return isItalian ? { vatNumber, fiscalCode } : { vatNumber: vatNumber || fiscalCode };
}

/** Only Italian provinces have a code. */
function office(party: Party): Element {
  const province = party.provincia?.toUpperCase() ?? "";
  return [
    "Sede",
    [
      ["Indirizzo", latinText(party.indirizzo, 60)],
      ["CAP", party.cap],
      ["Comune", latinText(party.comune, 60)],
      /^[A-Z]{2}$/.test(province) && ["Provincia", province],
      ["Nazione", countryOf(party)],
    ],
  ];
}

// Document

function general(invoice: Invoice): Element {
  // The discount is signed: 5 is written as type SC with "5.00", -5 as the surcharge MG with
  // "5.00". Zero or a missing value writes nothing.
  const { withholding, pensionFund, relatedInvoiceNumber, discount = 0 } = invoice;
  const document: Element = [
    "DatiGeneraliDocumento",
    [
      ["TipoDocumento", invoice.type],
      ["Divisa", "EUR"],
      ["Data", invoice.issueDate],
      ["Numero", invoice.number],
      withholding && [
        "DatiRitenuta",
        [
          ["TipoRitenuta", withholding.type],
          ["ImportoRitenuta", formatMoney(withholding.amount)],
          ["AliquotaRitenuta", formatRate(withholding.rate)],
          ["CausalePagamento", withholding.paymentReason.trim().toUpperCase()],
        ],
      ],
      invoice.bolloVirtuale && [
        "DatiBollo",
        [
          ["BolloVirtuale", "SI"],
          ["ImportoBollo", formatMoney(invoice.bolloAmount ?? 0)],
        ],
      ],
      pensionFund && [
        "DatiCassaPrevidenziale",
        [
          ["TipoCassa", pensionFund.fundType],
          ["AlCassa", formatRate(pensionFund.rate)],
          ["ImportoContributoCassa", formatMoney(pensionFund.contributionAmount)],
          ["ImponibileCassa", formatMoney(pensionFund.taxableAmount)],
          ["AliquotaIVA", formatRate(pensionFund.vatRate)],
          withholding && pensionFund.withholdingApplied && ["Ritenuta", "SI"],
          filled("Natura", pensionFund.vatNature),
        ],
      ],
      discount !== 0 && [
        "ScontoMaggiorazione",
        [
          ["Tipo", discount > 0 ? "SC" : "MG"],
          ["Importo", formatMoney(Math.abs(discount))],
        ],
      ],
      ["ImportoTotaleDocumento", formatMoney(invoice.totale)],
      ...latinTexts(invoice.causale, 200).map((text): Element => ["Causale", text]),
    ],
  ];
  // An invoice without a related number gives a falsy value here, and the whole block disappears,
  // even if a related date is stored.
  const related: Part = relatedInvoiceNumber && [
    "DatiFattureCollegate",
    [["IdDocumento", relatedInvoiceNumber], filled("Data", invoice.relatedInvoiceDate)],
  ];
  return ["DatiGenerali", [document, related]];
}

function goodsAndServices(invoice: Invoice): Element {
  // Details come first, then one summary for each VAT group.
  return ["DatiBeniServizi", [...invoice.lines.map(lineDetail), ...groupVat(invoice).map(vatSummary)]];
}

/**
 * The unit price keeps up to eight decimals while the line total is rounded to cents, so
 * multiplying the written figures need not be how the total arises: it comes from
 * invoiceLineTaxable, as do the sums of the VAT summary.
 */
function lineDetail(line: InvoiceLine, index: number): Element {
  return [
    "DettaglioLinee",
    [
      ["NumeroLinea", String(index + 1)],
      ["Descrizione", latinText(line.description, 1000)],
      ["Quantita", formatDecimal(line.quantity)],
      filled("UnitaMisura", asciiText(line.unitOfMeasure, 10)),
      ["PrezzoUnitario", formatDecimal(line.unitPrice)],
      ["PrezzoTotale", formatMoney(invoiceLineTaxable(line))],
      ["AliquotaIVA", formatRate(line.vatRate)],
      filled("Natura", line.vatNature),
    ],
  ];
}

type VatSummaryRow = Pick<InvoiceLine, "vatRate" | "vatNature" | "vatNorm" | "esigibilitaIva"> &
  Pick<Invoice, "imponibile" | "imposta">;

/** What the document charges under each rate, nature, legal reference and due date, in order of appearance. */
function groupVat({ lines, pensionFund }: Invoice): VatSummaryRow[] {
  // The pension fund contribution is taxed like a line without being one in the document. It is
  // added here so that its base and VAT enter the summary; without it the summaries would fall
  // short of the total.
  return byVatSummary([...lines, ...pensionFundLines(pensionFund)]).map((group) => {
    // The lines of a group agree in these four values, so the first speaks for all of them. The
    // assertion relies on no group being empty.
    const { vatRate, vatNature, vatNorm, esigibilitaIva } = group[0]!;
    const sums = { imponibile: sumMoney(group, invoiceLineTaxable), imposta: sumMoney(group, invoiceLineVat) };
    return { vatRate, vatNature, vatNorm, esigibilitaIva, ...sums };
  });
}

/**
 * Where the lines don't say when the VAT falls due, "I" is written, the code for immediate.
 */
function vatSummary(row: VatSummaryRow): Element {
  return [
    "DatiRiepilogo",
    [
      ["AliquotaIVA", formatRate(row.vatRate)],
      filled("Natura", row.vatNature),
      ["ImponibileImporto", formatMoney(row.imponibile)],
      ["Imposta", formatMoney(row.imposta)],
      ["EsigibilitaIVA", row.esigibilitaIva ?? "I"],
      filled("RiferimentoNormativo", latinText(row.vatNorm, 100)),
    ],
  ];
}

function payment(invoice: Invoice): Part {
  // Returning undefined drops the whole payment block. That happens for documents that add only
  // VAT and for a negative net amount; a net amount of exactly 0 still gets a payment of "0.00".
  if (addsOnlyVat(invoice) || invoiceNetAmount(invoice) < 0) return undefined;
  const { installments, dueDate, paymentMode, paymentTerms, iban } = invoice;
  // An empty list counts like a missing one: the net amount then falls due in a single payment on
  // the invoice's own due date.
  const payments = installments?.length ? installments : [{ dueDate, amount: invoiceNetAmount(invoice) }];
  const details = payments.map(
    (installment): Element => [
      "DettaglioPagamento",
      [
        ["ModalitaPagamento", paymentMode],
        ["DataScadenzaPagamento", installment.dueDate],
        ["ImportoPagamento", formatMoney(installment.amount)],
        filled("IBAN", iban),
      ],
    ],
  );
  return ["DatiPagamento", [["CondizioniPagamento", paymentTerms], ...details]];
}

// Elements

/** A name with its text or its children. */
type Element = [name: string, content: string | Content | undefined];
/**
 * Because falsy parts are allowed, optional elements can be written in place as a condition
 * followed by && and the element.
 */
type Content = Part[];
/** What does not apply leaves no line in the document. */
type Part = Element | false | "" | undefined;

/**
 * For optional elements: an empty text counts as absent, where a plain pair would write an empty
 * element.
 */
function filled(name: string, text: string | undefined): Part {
  return text ? [name, text] : undefined;
}

/**
 * Content that is an array becomes nested lines, two spaces deeper for each level; anything else
 * becomes one line. A falsy child is skipped, but an element whose own content is undefined is
 * still written, with nothing between its tags. So a missing mandatory value shows up in the
 * schema check.
 */
function linesOf([name, content]: Element, indent: string): string[] {
  if (!Array.isArray(content)) return [`${indent}<${name}>${escapeXml(content ?? "")}</${name}>`];
  const children = content.flatMap((child) => (child ? linesOf(child, `${indent}  `) : []));
  return [`${indent}<${name}>`, ...children, `${indent}</${name}>`];
}

const entities: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;", "'": "&apos;" };

function escapeXml(text: string): string {
  // All signs are replaced in a single pass, so the ampersand that begins an entity is not escaped
  // a second time.
  return text.replace(/[&<>"']/g, (character) => entities[character] ?? character);
}

function formatMoney(value: number): string {
  // toFixed alone would make 1.005 into "1.00", since its binary value lies just below. Rounding
  // is therefore left to roundMoney, and toFixed fills up the decimals: 12.5 becomes "12.50".
  return roundMoney(value).toFixed(2);
}

function formatRate(value: number): string {
  return value.toFixed(2);
}

/** Two to eight decimals, as many as the number needs: 0.333 as "0.333", 3 as "3.00". */
function formatDecimal(value: number): string {
  // The lazy part of the pattern gives way to the zeros at the end, and the two digits before it
  // are protected: "0.33300000" loses five zeros, "3.00000000" six. A greedy one would leave all
  // zeros but the last. Further decimals are rounded to the eighth.
  return value.toFixed(8).replace(/(\.\d\d\d*?)0+$/, "$1");
}
