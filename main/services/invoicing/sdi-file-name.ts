import type { Company, Invoice, Snapshot } from "../../../shared/contracts";
import { isOwnDocument, isUndelivered } from "../../../shared/invoices";
import { sha256 } from "../../sha256";
import { reading } from "../../storage/draft";
import { recordsOfCompany, remembered } from "../../storage/remember";
import { numberedId } from "../common/numbers";

// The exchange system takes a file only under a name of its sender's: his tax id and a progressive that he has never
// used, whatever program he sent it with. Names are kept here without their ending.

/** The tax register knows senders by their fiscal code, which for most companies is their VAT number. */
export function senderTaxId({ codiceFiscale, partitaIva }: Company): string {
  return (codiceFiscale || partitaIva).toUpperCase();
}

/** What distinguishes the files of a sender. */
export function progressiveOf(fileName: string): string {
  return fileName.slice(fileName.indexOf("_") + 1);
}

/**
 * The name that an invoice has, else the one that it would get now. What others have written and sent has none. As long as
 * nobody has answered to it, the name follows its sender's tax id: under another one the file would be refused.
 */
export function sdiFileName(data: Snapshot, company: Company, invoice: Invoice): string | undefined {
  const sender = `IT${senderTaxId(company)}_`;
  const known = invoice.sdiFileName;
  if (known && (!isUndelivered(invoice) || known.startsWith(sender))) return known;
  if (!isOwnDocument(invoice) || invoice.sdiState === "consegnata") return undefined;
  for (let attempt = 0; ; attempt += 1) {
    const progressive = scattered(invoice, attempt);
    const name = sender + progressive;
    if (/\D/.test(progressive) && !isTaken(data, name)) return name;
  }
}

/**
 * Five digits and letters, spread over all that there are: other programs, and other archives, of the same sender give
 * names that nobody here knows. Most of them count, so that numbers alone are left to them.
 */
function scattered({ id, createdAt }: Invoice, attempt: number): string {
  const value = Number.parseInt(sha256(`${id} ${createdAt} ${attempt}`).slice(0, 12), 16) % 36 ** 5;
  return value.toString(36).toUpperCase().padStart(5, "0");
}

/** Companies may share a sender. */
function isTaken({ companies, invoices }: Snapshot, name: string): boolean {
  return companies.some(({ id }) => namesOf(recordsOfCompany(invoices, id)).has(name));
}

const namesOf = remembered((invoices: Invoice[]) => new Set(invoices.map((invoice) => invoice.sdiFileName)));

/**
 * Gives an invoice its name. The log entry that tells of it has to bear the returned id: the central server then takes
 * the same name from one workstation only, and the other one chooses anew.
 */
export function giveSdiFileName(draft: Snapshot, company: Company, invoice: Invoice): string | undefined {
  const name = sdiFileName(draft, company, reading(invoice));
  if (!name || name === invoice.sdiFileName) return undefined;
  invoice.sdiFileName = name;
  return numberedId("sdi-file", name);
}
