import type { Invoice, PecMessage, PecReceiptType, SdiOutcome, Snapshot } from "../../../shared/contracts";
import { withoutAccents } from "../../../shared/text";
import { sha256 } from "../../sha256";
import { recordsOfCompany, remembered } from "../../storage/remember";
import type { FetchedPecHeader } from "./headers";

/** A text without accents, punctuation and capitals, in which words are looked for. Slashes stay: they join numbers. */
function normalizeLooseText(text: string): string {
  return withoutAccents(text)
    .toLowerCase()
    .replace(/[^a-z0-9/]+/g, " ")
    .trim();
}

// Who speaks

/**
 * Providers wrap what comes as certified mail in a message of their own, which names its true sender, and mark ordinary
 * mail, whose headers say whatever its sender likes. What isn't wrapped is a notice of the provider's.
 */
export function speakerOf({
  subject,
  from,
  transport,
}: Pick<PecMessage, "subject" | "from"> & Pick<FetchedPecHeader, "transport">): "sdi" | "gestore" | "altri" {
  if (transport === "errore" || /anomalia messaggio/i.test(subject)) return "altri";
  if (!/per conto di:/i.test(from)) return "gestore";
  const wrapped = /^"?per conto di:\s*([^\s"<>]+)"?\s*<posta-certificata@[^\s<>@]+>$/i.exec(from)?.[1];
  return wrapped?.toLowerCase().endsWith("@pec.fatturapa.it") ? "sdi" : "altri";
}

// What a message reports

/** The first that fits decides: a failed delivery also speaks of delivery. */
const receiptWords: [type: PecReceiptType, words: string[]][] = [
  ["scarto", ["scarto", "notifica esito"]],
  ["mancata_consegna", ["mancata consegna", "non consegn", "non accetta"]],
  ["consegna", ["consegna"]],
  ["accettazione", ["accettazione", "accettata"]],
];

/** A notice of the provider's says at its beginning what became of a message, whose own subject follows. */
const notice = /^\s*(?:accettazione|consegna|avviso di [^:]+):/i;

export function classifyPecReceipt(subject: string, attachmentNames: string[]): PecReceiptType {
  const [said] = notice.exec(subject) ?? [];
  const receipt = said ? undefined : sdiReceipt(subject, attachmentNames);
  if (receipt) return receipt.type;
  const text = said ? normalizeLooseText(said) : searchedText(subject, attachmentNames);
  return receiptWords.find(([, words]) => words.some((word) => text.includes(word)))?.[0] ?? "altro";
}

// Receipts of the exchange system

/** An invoice's file; a receipt adds its kind and a number: "IT01234567890_A1B2C_NS_001.xml". */
const sdiFile = /\b(IT[0-9A-Z]{11,16}_[0-9A-Z]{1,5})(?:_([A-Z]{2})_[0-9A-Z]{1,3})?(?![0-9A-Z_])/gi;

export interface SdiReceipt {
  /** The file or the subject that says it. */
  name: string;
  type: PecReceiptType;
  outcome: SdiOutcome;
  detail: string;
}

const refused: Omit<SdiReceipt, "name"> = {
  type: "scarto",
  outcome: "scartata",
  detail: "Il motivo e nella ricevuta di scarto",
};
const delivered: Omit<SdiReceipt, "name"> = { type: "consegna", outcome: "consegnata", detail: "Ricevuta di consegna" };
/** The invoice counts as issued all the same. */
const leftForPickup: Omit<SdiReceipt, "name"> = {
  type: "mancata_consegna",
  outcome: "consegnata",
  detail: "Non e stata recapitata: avvisa il cliente che la trova nella sua area riservata di Fatture e Corrispettivi",
};

/** The others tell of public offices and of files that came in. */
const receiptsByKind: Record<string, Omit<SdiReceipt, "name">> = { NS: refused, RC: delivered, MC: leftForPickup };

function filesNamed(subject: string, attachmentNames: string[]) {
  return [...[subject, ...attachmentNames].join(" ").matchAll(sdiFile)].map(([name, file = "", kind = ""]) => ({
    name,
    file: file.toUpperCase(),
    kind: kind.toUpperCase(),
  }));
}

/** Such a message is about these files and nothing else, whatever its words would fit. */
export function namesAnyFile(subject: string, attachmentNames: string[]): boolean {
  return filesNamed(subject, attachmentNames).length > 0;
}

export function sdiReceipt(subject: string, attachmentNames: string[]): SdiReceipt | undefined {
  const receipt = filesNamed(subject, attachmentNames).find(({ kind }) => Object.hasOwn(receiptsByKind, kind));
  return receipt && { name: receipt.name, ...receiptsByKind[receipt.kind]! };
}

export function outcomeInWords(subject: string): SdiReceipt | undefined {
  const text = normalizeLooseText(subject);
  if (text.includes("scarto")) return { name: subject, ...refused };
  if (/mancata consegna|non consegn/.test(text)) return { name: subject, ...leftForPickup };
  return text.includes("consegna") ? { name: subject, ...delivered } : undefined;
}

// The invoice of a message

/** The invoice of the company whose file a message names; without any file the one that its words name. */
export function findInvoiceIdForPecMessage(
  data: Snapshot,
  companyId: string,
  subject: string,
  attachmentNames: string[],
): string | undefined {
  const invoices = recordsOfCompany(data.invoices, companyId);
  const files = filesNamed(subject, attachmentNames);
  if (files.length === 0) return invoiceInWords(invoices, searchedText(subject, attachmentNames));
  return files.map(({ file }) => invoicesByFile(invoices).get(file)).find(Boolean);
}

const invoicesByFile = remembered(
  (invoices: Invoice[]) => new Map(invoices.flatMap(({ id, sdiFileName }) => (sdiFileName ? [[sdiFileName, id]] : []))),
);

/** The newest invoice that a text names, by number and year or by the start of its hash. */
function invoiceInWords(invoices: Invoice[], text: string): string | undefined {
  const named = invoiceNames(invoices).find(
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
