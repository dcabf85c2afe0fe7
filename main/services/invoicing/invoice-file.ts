/*
 * Turns the text of a request into parsed documents and settles from which side the company stands
 * in them. The XML is extracted, parsed and checked for date and currency before the cycle is
 * chosen, and the cycle then decides which party is the company's own and which the other. Whether
 * the own party really is the importing company is left to the callers.
 */
import type { InvoiceCycle, InvoiceFile } from "../../../shared/contracts";
import { isValidIsoDate } from "../../../shared/dates";
import { integratesPurchase, isAdjustmentNote, isToItself } from "../../../shared/invoices";
import { filledText } from "../../../shared/text";
import { type ParsedFatturaPa, type ParsedFatturaPaParty, parseFatturaPaXml } from "./fatturapa-reader";
import { invoiceXml } from "./signed-file";
import { calculateXmlHash } from "./xml-hash";

/** What a file holds, before it is known whose it is. */
export interface InvoiceFileContent {
  documents: ParsedFatturaPa[];
  cycle: InvoiceCycle;
  /** Whom the documents name in the place of the company that imports them. */
  own: ParsedFatturaPaParty;
  party: ParsedFatturaPaParty;
  xmlHash: string;
}

export function readInvoiceFile({ xml: given, cycle: requestedCycle }: InvoiceFile): InvoiceFileContent {
  if (!filledText(given)) throw new Error("Incolla un XML FatturaPA da importare.");
  const xml = invoiceXml(given);
  const documents = parseFatturaPaXml(xml);
  documents.forEach(assertBookable);
  // The cycle is not settled yet, so each document is tried as if it were a sale.
  const isOwn = documents.some((document) =>
    isToItself({ ...document, cycle: "attiva", correctsOwn: correctsOwn(document) }),
  );
  // An invoice to itself is a sale whatever was requested. A requested sale becomes a purchase as
  // soon as one document of the file integrates a purchase.
  const isSale = isOwn || (requestedCycle === "attiva" && !documents.some(integratesPurchase));
  // The parties of the first document stand for the whole file.
  const [{ customer, supplier }] = documents as [ParsedFatturaPa];
  const [own, party] = isSale ? [supplier, customer] : [customer, supplier];
  // The hash is taken of the extracted XML, not of the text as it was given.
  return { documents, cycle: isSale ? "attiva" : "passiva", own, party, xmlHash: calculateXmlHash(xml) };
}

/** A note on what a company has invoiced itself names it on both sides. */
export function correctsOwn(document: ParsedFatturaPa): true | undefined {
  const { supplier, customer } = document;
  // Two missing VAT numbers would be equal as well, so an empty one is ruled out. A false result
  // becomes undefined, as the type asks.
  return (isAdjustmentNote(document) && supplier.vat !== "" && supplier.vat === customer.vat) || undefined;
}

function assertBookable({ issueDate, currency }: ParsedFatturaPa): void {
  // The import later cuts the year out of this date, so it must be valid before anything is
  // booked.
  if (!isValidIsoDate(issueDate)) throw new Error("XML FatturaPA senza una data documento valida.");
  if (currency !== "EUR") throw new Error(`XML FatturaPA in ${currency}: si importano solo documenti in euro.`);
}
