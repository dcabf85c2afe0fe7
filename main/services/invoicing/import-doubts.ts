/*
 * Gathers the reasons for the user to hesitate before an invoice file is imported, as finished
 * Italian sentences. One check compares the tax numbers of the file's own side with those of the
 * company, the other looks for an invoice that is already stored for a document of the file. The
 * request is parsed first, then both checks run on the same parsed content. The import itself runs
 * doubtsAbout again on its draft and compares the sentences word for word with the confirmed ones,
 * so the same data must give the same text.
 */
import { isTaxNumber, withoutCountry } from "../../../shared/companies";
import type { Company, InvoiceFile, Scope, Snapshot } from "../../../shared/contracts";
import { formatDate } from "../../../shared/format";
import { invoiceTitle, isRejected, isToItself } from "../../../shared/invoices";
import { closeSentence } from "../../../shared/text";
import { recordsOfCompany } from "../../storage/remember";
import { primaryCompany } from "../common/company-scope";
import type { ParsedFatturaPa } from "./fatturapa-reader";
import { recordsOfParty } from "./import-parties";
import { type InvoiceFileContent, readInvoiceFile } from "./invoice-file";

export function importDoubts(data: Snapshot, scope: Scope, request: InvoiceFile): string[] {
  return doubtsAbout(data, primaryCompany(data, scope, request.companyId), readInvoiceFile(request));
}

/** What speaks against importing a file: it belongs to somebody else, or its invoices are there already. */
export function doubtsAbout(data: Snapshot, company: Company, file: InvoiceFileContent): string[] {
  const earlier = file.documents.map((document) => earlierImport(data, company.id, file, document));
  return [otherCompany(company, file), ...earlier].filter((doubt) => doubt !== undefined);
}

/** Documents without any tax number, as private persons may get them, say nothing of it. */
function otherCompany(company: Company, { own, cycle }: InvoiceFileContent): string | undefined {
  // The country goes from the VAT number and the fiscal code is put in capitals, so that the
  // spelling does not decide the comparison below.
  const numbers = [withoutCountry(own.vat, own.address.country), own.fiscalCode?.toUpperCase() ?? ""].filter(
    isTaxNumber,
  );
  const ofCompany = [company.partitaIva, company.codiceFiscale?.toUpperCase()].filter(isTaxNumber);
  // With no usable number on one of the sides there is nothing to compare, so no doubt is raised.
  if (numbers.length === 0 || ofCompany.length === 0) return undefined;
  // One shared number is enough: a file that bears just the fiscal code still fits a company that
  // has both.
  if (numbers.some((number) => ofCompany.includes(number))) return undefined;
  const who = `${own.name} (${numbers[0]})`;
  return cycle === "attiva"
    ? closeSentence(`E stata emessa da ${who}, non da ${company.ragioneSociale}`)
    : closeSentence(`E intestata a ${who}, non a ${company.ragioneSociale}`);
}

function earlierImport(
  data: Snapshot,
  companyId: string,
  { party, cycle }: InvoiceFileContent,
  { number, issueDate, type }: ParsedFatturaPa,
): string | undefined {
  // The registry may hold several records of one party. If it holds none, the set is empty and
  // just an invoice of the company to itself can match below.
  const parties = new Set(recordsOfParty(data, companyId, party).map(({ id }) => id));
  // The year belongs to the match because numbers start again: number 12 of 2023 does not stand in
  // the way of number 12 of 2024. Rejected invoices are passed over, so their documents can be
  // imported again without a doubt.
  const earlier = recordsOfCompany(data.invoices, companyId).find(
    (invoice) =>
      invoice.number === number &&
      invoice.year === Number(issueDate.slice(0, 4)) &&
      invoice.type === type &&
      invoice.cycle === cycle &&
      (isToItself(invoice) || parties.has(invoice.customerId)) &&
      !isRejected(invoice),
  );
  if (!earlier) return undefined;
  const entered = `${invoiceTitle(earlier)} di ${party.name} c'e gia dal ${formatDate(earlier.createdAt.slice(0, 10))}`;
  return `${entered}: importata di nuovo conterebbe due volte, anche nell'IVA.`;
}
