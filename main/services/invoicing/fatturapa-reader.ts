import { parseXml, XmlElement, XmlError, XmlText } from "@rgrove/parse-xml";
import { invoiceLineTaxable, invoiceLineVat } from "../../../shared/amounts";
import { noVatNumber } from "../../../shared/companies";
import type {
  CreditedInvoice,
  Invoice,
  InvoiceInstallment,
  InvoiceLine,
  InvoicePensionFund,
} from "../../../shared/contracts";
import { isValidIsoDate } from "../../../shared/dates";
import { groupBy } from "../../../shared/lists";
import { cents, differs, roundMoney, roundTogether, sumMoney } from "../../../shared/money";

export interface ParsedFatturaPaParty {
  name: string;
  vat: string;
  fiscalCode?: string;
  address: { address: string; city: string; province: string; postalCode: string; country: string };
}

type ReadFields =
  | "number"
  | "issueDate"
  | "type"
  | "paymentMode"
  | "paymentTerms"
  | "dueDate"
  | "causale"
  | "relatedInvoiceNumber"
  | "relatedInvoiceDate"
  | "bolloVirtuale"
  | "withholding"
  | "pensionFund";

type TotalChange = { amount: number } | { percent: number };

/** One document of a FatturaPA file. */
export interface ParsedFatturaPa extends Pick<Invoice, ReadFields> {
  supplier: ParsedFatturaPaParty;
  customer: ParsedFatturaPaParty;
  bolloAmount?: number;
  installments?: Omit<InvoiceInstallment, "id">[];
  /** All invoices that it names, the related one first. */
  relatedInvoices: CreditedInvoice[];
  lines: Omit<InvoiceLine, "id">[];
  /** The total that the document states; many leave it out. */
  statedTotal?: number;
  /** What its VAT summary adds up to. */
  summedUp: number;
  /** Discounts, below zero, and surcharges on the total, one after the other. They don't change what is taxed. */
  totalChanges: TotalChange[];
  /** What its amounts are in, "EUR" nearly always. */
  currency: string;
}

/**
 * Reads the documents of a FatturaPA file of any program: elements count by their local names, whatever is missing takes
 * a default. Nothing outside the text is ever loaded, and entities that it declares are not replaced.
 */
export function parseFatturaPaXml(xmlText: string): ParsedFatturaPa[] {
  const root = parse(xmlText);
  if (localName(root) !== "FatturaElettronica") throw missingNode("FatturaElettronica");
  const bodies = children(root, "FatturaElettronicaBody");
  if (bodies.length === 0) throw missingNode("FatturaElettronicaBody");
  if (bodies.length > mostDocuments) throw tooLong(`${mostDocuments} documenti`);
  const header = child(root, "FatturaElettronicaHeader");
  const parties = {
    supplier: readFatturaPaParty(child(header, "CedentePrestatore"), "Fornitore importato"),
    customer: readFatturaPaParty(child(header, "CessionarioCommittente"), "Cliente importato"),
  };
  return bodies.map((body) => ({ ...parties, ...readDocument(body) }));
}

/** More than the largest file holds that the exchange system takes. Others would only hold the application up. */
const mostElements = 200_000;
const mostDocuments = 500;

function tooLong(most: string): Error {
  return new Error(`XML FatturaPA troppo grande: si importano file fino a ${most}.`);
}

function missingNode(name: string): Error {
  return new Error(`XML FatturaPA non riconosciuto: nodo ${name} assente.`);
}

function readDocument(body: XmlElement): Omit<ParsedFatturaPa, "supplier" | "customer"> {
  const general = child(body, "DatiGenerali");
  const document = child(general, "DatiGeneraliDocumento");
  const relatedInvoices = readRelated(children(general, "DatiFattureCollegate"), children(body, "DatiBeniServizi"));
  const stampDuty = child(document, "DatiBollo");
  const payments = children(body, "DatiPagamento");
  const paymentDetails = payments.flatMap((payment) => children(payment, "DettaglioPagamento"));
  const funds = children(document, "DatiCassaPrevidenziale").filter((fund) => readText(fund, "TipoCassa"));
  const goods = child(body, "DatiBeniServizi");
  const roundings = children(goods, "DatiRiepilogo").flatMap(lineOfRounding);
  const discounts = linesOfDiscount(document, goods, [...funds.map(lineOfFund), ...roundings]);
  const charges = chargesOf(goods, [...funds.map(lineOfFund), ...roundings, ...discounts]);
  const issueDate = normalizeDate(readText(document, "Data"));
  /** What was paid before the document was written, by card for example, is due with it. */
  const dueDate = (payment?: XmlElement) => {
    const date = normalizeDate(readText(payment, "DataScadenzaPagamento"));
    return isValidIsoDate(date) && date >= issueDate ? date : issueDate;
  };
  const installments = paymentDetails
    .map((payment) => ({ dueDate: dueDate(payment), amount: readMoney(payment, "ImportoPagamento") }))
    .filter(({ amount }) => amount > 0);
  const vatDue = vatDueByRate(goods);

  return {
    number: readText(document, "Numero") || "S/N",
    issueDate,
    type: readText(document, "TipoDocumento") || "TD01",
    paymentMode: readText(paymentDetails[0], "ModalitaPagamento") || "MP05",
    paymentTerms: readText(payments[0], "CondizioniPagamento") || "TP02",
    dueDate: dueDate(paymentDetails[0]),
    causale: children(document, "Causale").map(textOf).join(" ") || undefined,
    relatedInvoiceNumber: relatedInvoices[0]?.number,
    relatedInvoiceDate: relatedInvoices[0]?.date,
    relatedInvoices,
    bolloVirtuale: isYes(stampDuty, "BolloVirtuale"),
    bolloAmount: readText(stampDuty, "ImportoBollo") ? readMoney(stampDuty, "ImportoBollo") : undefined,
    installments: installments.length ? installments : undefined,
    withholding: readWithholding(document),
    pensionFund: funds[0] && vatDue(readPensionFund(funds[0])),
    lines: [
      ...children(goods, "DettaglioLinee").map((line) => readLine(line, charges.get(line)!)),
      ...funds.slice(1).map(lineOfFund),
      ...roundings,
      ...discounts,
    ].map(vatDue),
    statedTotal: readMoney(document, "ImportoTotaleDocumento") || undefined,
    summedUp: sumMoney(
      children(goods, "DatiRiepilogo"),
      (row) => readMoney(row, "ImponibileImporto") + readMoney(row, "Imposta"),
    ),
    totalChanges: discounts.length > 0 ? [] : readTotalChanges(document),
    currency: readText(document, "Divisa").toUpperCase() || "EUR",
  };
}

function parse(xmlText: string): XmlElement | undefined {
  const text = xmlText.trim();
  if ((text.match(/<[^/!?]/g)?.length ?? 0) > mostElements) throw tooLong(`${mostElements} elementi`);
  try {
    // The parser takes minutes over the line ends of a long attachment, unless they are plain.
    return parseXml(text.replace(/\r\n?/g, "\n")).root ?? undefined;
  } catch (failure) {
    const place = failure instanceof XmlError ? ` alla riga ${failure.line}, colonna ${failure.column}` : "";
    throw new Error(`XML FatturaPA non leggibile: il documento e danneggiato o incompleto${place}.`);
  }
}

function readFatturaPaParty(party: XmlElement | undefined, fallbackName: string): ParsedFatturaPaParty {
  const identity = child(party, "DatiAnagrafici");
  const names = child(identity, "Anagrafica");
  const office = child(party, "Sede");
  return {
    name: readText(names, "Denominazione") || joined(names, "Nome", "Cognome") || fallbackName,
    vat: readText(child(identity, "IdFiscaleIVA"), "IdCodice") || noVatNumber,
    fiscalCode: readText(identity, "CodiceFiscale") || undefined,
    address: {
      address: joined(office, "Indirizzo", "NumeroCivico"),
      city: readText(office, "Comune"),
      province: readText(office, "Provincia"),
      postalCode: readText(office, "CAP"),
      country: readText(office, "Nazione") || "IT",
    },
  };
}

/** An invoice keeps one withholding: several, as agents have them, add up in it. */
function readWithholding(document: XmlElement | undefined): Invoice["withholding"] {
  const withholdings = children(document, "DatiRitenuta").filter((withholding) =>
    readText(withholding, "TipoRitenuta"),
  );
  const [first] = withholdings;
  if (!first) return undefined;
  const rate = readNumber(first, "AliquotaRitenuta");
  return {
    type: readText(first, "TipoRitenuta"),
    taxableAmount: rate > 0 ? roundMoney((readNumber(first, "ImportoRitenuta") * 100) / rate) : 0,
    rate,
    amount: sumMoney(withholdings, (withholding) => readMoney(withholding, "ImportoRitenuta")),
    paymentReason: readText(first, "CausalePagamento") || "A",
  };
}

function readPensionFund(fund: XmlElement): InvoicePensionFund {
  return {
    fundType: readText(fund, "TipoCassa"),
    rate: readNumber(fund, "AlCassa"),
    contributionAmount: readMoney(fund, "ImportoContributoCassa"),
    taxableAmount: readMoney(fund, "ImponibileCassa"),
    vatRate: rateOf(fund),
    vatNature: readText(fund, "Natura") || undefined,
    withholdingApplied: isYes(fund, "Ritenuta"),
  };
}

interface Charge {
  total: number;
  vat: number;
}

/** What each line charges, in whole cents that add up to what the document states for its rate and nature. */
function chargesOf(goods: XmlElement | undefined, others: Omit<InvoiceLine, "id">[]): Map<XmlElement, Charge> {
  const othersByRate = groupBy(others, rateOfPart);
  const summaries = groupBy(children(goods, "DatiRiepilogo"), rateAndNature);
  const groups = groupBy(children(goods, "DettaglioLinee"), rateAndNature);
  const charges = [...groups].flatMap(([key, lines]) => {
    const totals = roundTogether(lines.map(lineTotal));
    const vats = roundTogether(totals.map((total) => (total * rateOf(lines[0]!)) / 100));
    const expected = sumMoney(vats, (vat) => vat) + sumMoney(othersByRate.get(key) ?? [], invoiceLineVat);
    vats[0] = roundMoney(vats[0]! + vatRounding(summaries.get(key) ?? [], expected, lines.length));
    return lines.map((line, index) => [line, { total: totals[index]!, vat: vats[index]! }] as const);
  });
  return new Map(charges);
}

/** By how much the stated VAT of a rate differs from the expected one: some programs round it for each line. */
function vatRounding(summaries: XmlElement[], expected: number, mostCents: number): number {
  if (summaries.length === 0) return 0;
  const difference = sumMoney(summaries, (summary) => readMoney(summary, "Imposta")) - expected;
  return Math.abs(cents(difference)) <= mostCents ? difference : 0;
}

type Taxed = Pick<InvoiceLine, "vatRate" | "vatNature" | "esigibilitaIva">;

/** Completes what a document charges by what its summary says of that rate and nature: when the VAT is owed. */
function vatDueByRate(goods: XmlElement | undefined): <Part extends Taxed>(part: Part) => Part {
  const summaries = groupBy(children(goods, "DatiRiepilogo"), rateAndNature);
  return (part) => {
    const [summary] = summaries.get(rateOfPart(part)) ?? [];
    const due = readText(summary, "EsigibilitaIVA").toUpperCase();
    return due === "D" || due === "S" ? { ...part, esigibilitaIva: due } : part;
  };
}

/** The rate and nature of what was read, as `rateAndNature` names them. */
function rateOfPart({ vatRate, vatNature = "" }: Taxed): string {
  return `${vatRate} ${vatNature}`;
}

function rateAndNature(element: XmlElement): string {
  return `${rateOf(element)} ${readText(element, "Natura")}`;
}

/** A line that names no invoice, or several, leaves open what falls to each. */
function readRelated(related: XmlElement[], goods: XmlElement[]): CreditedInvoice[] {
  const lines = goods.flatMap((part) => children(part, "DettaglioLinee"));
  const grossOf = (line: XmlElement) => lineTotal(line) * (1 + rateOf(line) / 100);
  const gross = lines.reduce((sum, line) => sum + grossOf(line), 0);
  const named = related.map((reference) => children(reference, "RiferimentoNumeroLinea").map(textOf));
  const allNamed = named.flat();
  const isNamedOnce = (line: XmlElement) => {
    const number = readText(line, "NumeroLinea");
    return allNamed.filter((one) => one === number).length === 1;
  };
  const isSharedOut = gross > 0 && lines.every(isNamedOnce);
  return related.flatMap((reference, place) => {
    const number = readText(reference, "IdDocumento");
    const own = lines.filter((line) => named[place]!.includes(readText(line, "NumeroLinea")));
    const share = isSharedOut ? own.reduce((sum, line) => sum + grossOf(line), 0) / gross : undefined;
    return number ? [{ number, date: normalizeDate(readText(reference, "Data")) || undefined, share }] : [];
  });
}

function rateOf(element: XmlElement): number {
  return readNumber(element, "AliquotaIVA");
}

function lineTotal(line: XmlElement): number {
  return readNumber(line, "PrezzoTotale", readNumber(line, "Quantita", 1) * readNumber(line, "PrezzoUnitario"));
}

function readLine(line: XmlElement, { total, vat }: Charge): Omit<InvoiceLine, "id"> {
  const [article] = children(line, "CodiceArticolo");
  return {
    productCode: readText(article, "CodiceValore") || textOf(article) || undefined,
    description: readText(line, "Descrizione") || "Riga importata",
    ...readPrice(line, total),
    unitOfMeasure: readText(line, "UnitaMisura") || "pz",
    vatRate: rateOf(line),
    vat,
    vatNature: readText(line, "Natura") || undefined,
  };
}

/**
 * Discounts and surcharges go into the unit price, and so do cents that only the sum of many small lines shows: the line
 * amounts to what the document charges for it.
 */
function readPrice(line: XmlElement, total: number): Pick<InvoiceLine, "quantity" | "unitPrice"> {
  const quantity = readNumber(line, "Quantita", 1);
  const unitPrice = readNumber(line, "PrezzoUnitario");
  if (!differs(total, quantity * unitPrice)) return { quantity, unitPrice };
  return quantity === 0 ? { quantity: 1, unitPrice: total } : { quantity, unitPrice: total / quantity };
}

/** An invoice keeps one pension fund: the contribution to a further one is charged like a line. */
function lineOfFund(fund: XmlElement): Omit<InvoiceLine, "id"> {
  return {
    description: `Contributo cassa previdenziale ${readText(fund, "TipoCassa")}`,
    quantity: 1,
    unitOfMeasure: "pz",
    unitPrice: readMoney(fund, "ImportoContributoCassa"),
    vatRate: rateOf(fund),
    vatNature: readText(fund, "Natura") || undefined,
  };
}

/**
 * Some programs let a discount or surcharge on the whole document fall on the rates. The summary then states what is left
 * to tax at each of them.
 */
function linesOfDiscount(
  document: XmlElement | undefined,
  goods: XmlElement | undefined,
  others: Omit<InvoiceLine, "id">[],
): Omit<InvoiceLine, "id">[] {
  const types = children(document, "ScontoMaggiorazione").map((change) => readText(change, "Tipo").toUpperCase());
  if (types.length === 0) return [];
  const lines = groupBy(children(goods, "DettaglioLinee"), rateAndNature);
  const othersByRate = groupBy(others, rateOfPart);
  return [...groupBy(children(goods, "DatiRiepilogo"), rateAndNature)].flatMap(([key, summaries]) => {
    const charging = lines.get(key) ?? [];
    const stated = sumMoney(summaries, (summary) => readMoney(summary, "ImponibileImporto"));
    const charged = sumMoney(charging, lineTotal) + sumMoney(othersByRate.get(key) ?? [], invoiceLineTaxable);
    const unitPrice = roundMoney(stated - charged);
    const isDiscount = Math.abs(stated) < Math.abs(charged);
    // Programs round in ways of their own: a cent for each line is no discount.
    if (Math.abs(cents(unitPrice)) <= charging.length || !types.includes(isDiscount ? "SC" : "MG")) return [];
    const description = isDiscount ? "Sconto sul documento" : "Maggiorazione sul documento";
    const [summary] = summaries;
    const vatNature = readText(summary, "Natura") || undefined;
    return [{ description, quantity: 1, unitOfMeasure: "pz", unitPrice, vatRate: rateOf(summary!), vatNature }];
  });
}

function readTotalChanges(document: XmlElement | undefined): TotalChange[] {
  const changes = children(document, "ScontoMaggiorazione").map((change): TotalChange => {
    const sign = readText(change, "Tipo").toUpperCase() === "MG" ? 1 : -1;
    const amount = Math.abs(readMoney(change, "Importo"));
    return amount ? { amount: sign * amount } : { percent: sign * Math.abs(readNumber(change, "Percentuale")) };
  });
  return [...changes, { amount: readMoney(document, "Arrotondamento") }].filter((change) =>
    Object.values(change).some(Boolean),
  );
}

const largestRounding = 1;

/** What a document adds to the taxable amount of a rate to make it a round one. */
function lineOfRounding(summary: XmlElement): Omit<InvoiceLine, "id">[] {
  const unitPrice = readMoney(summary, "Arrotondamento");
  if (unitPrice === 0 || Math.abs(unitPrice) > largestRounding) return [];
  const vatNature = readText(summary, "Natura") || undefined;
  return [
    { description: "Arrotondamento", quantity: 1, unitOfMeasure: "pz", unitPrice, vatRate: rateOf(summary), vatNature },
  ];
}

// Elements

function localName(element: XmlElement | undefined): string | undefined {
  return element?.name.replace(/^.*:/, "");
}

function children(parent: XmlElement | undefined, name: string): XmlElement[] {
  const elements = parent?.children.filter((node) => node instanceof XmlElement) ?? [];
  return elements.filter((element) => localName(element) === name);
}

function child(parent: XmlElement | undefined, name: string): XmlElement | undefined {
  return children(parent, name)[0];
}

/** The text of an element itself, on one line; that of its children belongs to them. */
function textOf(element: XmlElement | undefined): string {
  const texts = element?.children.map((node) => (node instanceof XmlText ? node.text : "")) ?? [];
  const lines = texts.join("").split("\n");
  return lines
    .map((line) => line.trim())
    .filter(Boolean)
    .join(" ");
}

function readText(parent: XmlElement | undefined, name: string): string {
  return textOf(child(parent, name));
}

function joined(parent: XmlElement | undefined, ...names: string[]): string {
  return names
    .map((name) => readText(parent, name))
    .filter(Boolean)
    .join(" ");
}

function isYes(parent: XmlElement | undefined, name: string): boolean {
  return readText(parent, name).toUpperCase() === "SI";
}

function readNumber(parent: XmlElement | undefined, name: string, fallback = 0): number {
  const text = readText(parent, name);
  const value = Number(text);
  return text && Number.isFinite(value) ? value : fallback;
}

function readMoney(parent: XmlElement | undefined, name: string): number {
  return roundMoney(readNumber(parent, name));
}

/** Dates may carry a time zone: "2026-03-10+01:00". */
function normalizeDate(text: string): string {
  return /^\d{4}-\d{2}-\d{2}/.exec(text)?.[0] ?? text;
}
