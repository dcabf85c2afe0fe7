import type { Invoice, PecReceiptType, Snapshot } from "../../../shared/contracts";
import { withoutAccents } from "../../../shared/text";
import { sha256 } from "../../sha256";
import { recordsOfCompany, remembered } from "../../storage/remember";

/** A text without accents, punctuation and capitals, in which words are looked for. Slashes stay: they join numbers. */
function normalizeLooseText(text: string): string {
  return withoutAccents(text)
    .toLowerCase()
    .replace(/[^a-z0-9/]+/g, " ")
    .trim();
}

/** The first that fits decides: a failed delivery also speaks of delivery. */
const receiptWords: [type: PecReceiptType, words: string[]][] = [
  ["scarto", ["scarto", "notifica esito"]],
  ["mancata_consegna", ["mancata consegna", "non consegn"]],
  ["consegna", ["consegna"]],
  ["accettazione", ["accettazione", "accettata"]],
];

export function classifyPecReceipt(subject: string, attachmentNames: string[]): PecReceiptType {
  const text = searchedText(subject, attachmentNames);
  return receiptWords.find(([, words]) => words.some((word) => text.includes(word)))?.[0] ?? "altro";
}

/** The newest invoice of the company that a message names, by number and year or by the start of its hash. */
export function findInvoiceIdForPecMessage(
  data: Snapshot,
  companyId: string,
  subject: string,
  attachmentNames: string[],
): string | undefined {
  const text = searchedText(subject, attachmentNames);
  const named = invoiceNames(recordsOfCompany(data.invoices, companyId)).find(
    ({ names, hash }) => names.some((name) => standsAlone(text, name)) || (hash && text.includes(hash)),
  );
  return named?.id;
}

const invoiceNames = remembered((invoices: Invoice[]) =>
  invoices.map(({ id, number, year, xmlHash }) => ({
    id,
    names: normalizeLooseText(number) ? [`${number}/${year}`, `${number} ${year}`].map(normalizeLooseText) : [],
    hash: xmlHash?.slice(0, 12).toLowerCase(),
  })),
);

/** Whether a text holds a name that is no part of a longer number: 112/2026 does not name the invoice 12/2026. */
function standsAlone(text: string, name: string): boolean {
  for (let start = text.indexOf(name); start >= 0; start = text.indexOf(name, start + 1)) {
    const before = text.slice(Math.max(0, start - 2), start);
    if (!/\d[ /]?$/.test(before) && !/^\d/.test(text.slice(start + name.length))) return true;
  }
  return false;
}

function searchedText(subject: string, attachmentNames: string[]): string {
  return normalizeLooseText([subject, ...attachmentNames].join(" "));
}

export function pecMessageId(
  companyId: string,
  mailboxId: string,
  messageUid: string,
  subject: string,
  receivedAt: string,
): string {
  const identity = [companyId, mailboxId, messageUid, subject, receivedAt].join("|");
  return `pec-${sha256(identity).slice(0, 24)}`;
}
