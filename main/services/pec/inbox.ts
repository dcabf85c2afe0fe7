/*
 * Lists a company's stored PEC messages, tests its mailbox and synchronises the inbox. A
 * synchronisation checks access and settings, fetches headers over IMAP and only then opens a
 * draft of the store, where each header is described as a message, tied to an invoice if one is
 * found, and stored. The test likewise finishes its network work before it writes. Both look the
 * mailbox up again in the draft, since it may have changed or gone while the servers answered.
 */
import type {
  Commands,
  CompanySelection,
  PecConnectionTest,
  PecMailboxSettings,
  PecMessage,
  PecReceiptType,
  PecSyncSummary,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { addDaysIso } from "../../../shared/dates";
import { descending } from "../../../shared/lists";
import { findRecord, putRecord, reading, recordById } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import type { AppServices } from "../app-services";
import { assertPecOperationalAccess, isStudioPecRestricted } from "../common/access";
import { primaryCompanyId, reachedRecords } from "../common/company-scope";
import type { FetchedPecHeader } from "./headers";
import { fetchRecentPecHeaders } from "./imap";
import { isSameMailbox, mailboxWith, requireMailbox } from "./mailbox";
import { asSeenTo, takeReceipt } from "./outcomes";
import { testMailServer } from "./probe";
import { classifyPecReceipt, findInvoiceIdForPecMessage, pecMessageId, speakerOf } from "./receipts";
import { followReminder, reminderByReference } from "./reminders";

export function listPecMessages(data: Snapshot, scope: Scope, { companyId }: CompanySelection): PecMessage[] {
  // Restricted users get an empty list here, while the test and the synchronisation go through an
  // access assertion.
  if (isStudioPecRestricted(scope)) return [];
  return reachedRecords(data.pecMessages, scope, companyId).sort(descending(({ receivedAt }) => receivedAt));
}

/** Signs in to both servers. Without a password it only asks whether they answer. */
export async function testPecConnection(
  { store }: AppServices,
  scope: Scope,
  request: Commands["pec.testConnection"]["payload"],
): Promise<PecConnectionTest> {
  assertPecOperationalAccess(scope);
  const data = await store.load();
  const companyId = primaryCompanyId(data, scope, request.companyId);
  const { servers } = request;
  // Typed servers can be tested before anything is saved; without them a saved and complete
  // mailbox is required, or this throws.
  const mailbox = servers ? mailboxWith(data, companyId, servers) : requireMailbox(data, companyId);
  const testedAt = new Date().toISOString();
  const [imap, smtp] = await Promise.all([testMailServer("imap", mailbox), testMailServer("smtp", mailbox)]);
  const ok = imap.ok && smtp.ok;
  const access = mailbox.password
    ? "Utente e password accettati."
    : "Per provare anche l'accesso inserisci la password.";
  const message = ok
    ? `Connessione PEC riuscita: server ricezione e invio raggiungibili. ${access}`
    : `Connessione PEC incompleta. IMAP: ${imap.message} SMTP: ${smtp.message}`;
  // A mailbox that was never saved has no record in the draft, so its result is returned to the
  // caller but not stored.
  await store.mutate((draft) => {
    const tested = recordById(draft.pecMailboxSettings, mailbox.id);
    // What was typed and not saved says nothing about the saved mailbox.
    if (!tested || !isSameMailbox(tested, mailbox)) return;
    // Only who has signed in knows that an active mailbox works.
    if (ok && tested.enabled && !mailbox.password) return;
    tested.lastTestAt = testedAt;
    tested.lastTestStatus = ok ? "success" : "failure";
    tested.lastTestMessage = message;
  });
  const { providerName, emailAddress } = mailbox;
  return { ok, companyId, providerName, emailAddress, imapOk: imap.ok, smtpOk: smtp.ok, testedAt, message };
}

/** Stores the newest messages of the inbox, and what the exchange system says in them of the company's invoices. */
export async function syncPecMessages(
  { store }: AppServices,
  scope: Scope,
  request: CompanySelection,
): Promise<PecSyncSummary> {
  assertPecOperationalAccess(scope);
  const data = await store.load();
  const mailbox = requireMailbox(data, primaryCompanyId(data, scope, request.companyId));
  if (!mailbox.enabled) throw new Error("Attiva la gestione PEC prima della sincronizzazione.");
  if (!mailbox.password) throw new Error("Inserisci e salva la password PEC prima della sincronizzazione.");
  // The IMAP session connects with TLS whatever this setting says, so a mailbox set to plain is
  // refused here rather than reached in a way its settings deny.
  if (!mailbox.imapSecure) {
    throw new Error("Abilita IMAP sicuro nella configurazione PEC prima della sincronizzazione.");
  }
  // Decides only which messages older than the newest 25 are kept; those 25 come back in any case.
  // It runs before the server is asked for attachment names, so it sees the names guessed from the
  // headers, such as "allegato.xml".
  const isReceipt = (header: FetchedPecHeader) => speakerOf(header) === "sdi" || receiptType(header) !== "altro";
  const headers = await fetchRecentPecHeaders(mailbox, unreadSince(data, mailbox), isReceipt);
  return store.mutate((draft) => storeMessages(draft, scope, mailbox, headers));
}

/**
 * Since when receipts may have come that nobody has read: the last reading, with days to spare for clocks that differ;
 * before the first one, the oldest invoice that was sent.
 */
function unreadSince({ invoices }: Snapshot, { companyId, lastSyncAt }: PecMailboxSettings): string | undefined {
  // A last reading on 2026-03-10 searches from 2026-03-08. Messages met twice are recognised by
  // `storedMessage`. `updatePecSettings` deletes `lastSyncAt` when the IMAP host or the user
  // changes, which leads back to the invoices below.
  if (lastSyncAt) return addDaysIso(lastSyncAt.slice(0, 10), -2);
  const sent = recordsOfCompany(invoices, companyId).filter(({ sdiFileName }) => sdiFileName);
  // ISO dates sort correctly as text, so the first is the oldest. If no invoice has a
  // `sdiFileName` the result is undefined, and only the newest messages are fetched.
  return sent.map(({ createdAt }) => createdAt.slice(0, 10)).sort()[0];
}

/**
 * The order of steps matters: messages are described, their receipts taken, their final form
 * worked out, and only then are they stored.
 */
function storeMessages(
  draft: Snapshot,
  scope: Scope,
  mailbox: PecMailboxSettings,
  headers: FetchedPecHeader[],
): PecSyncSummary {
  const syncedAt = new Date().toISOString();
  const synced = recordById(draft.pecMailboxSettings, mailbox.id);
  if (synced) synced.lastSyncAt = syncedAt;

  const described = headers.map((header) => describeMessage(draft, mailbox, header));
  // Must run before the messages are stored, because `storedMessage` has to show what an earlier
  // synchronisation left. For a message not stored yet the comparison has undefined on its left,
  // which equals neither an invoice id nor "", so it goes on to `takeReceipt`. One stored earlier
  // with a different invoice goes on too.
  const news = described.flatMap((message, index) => {
    const header = headers[index]!;
    const reminder = reminderByReference(draft, mailbox.companyId, header.answersTo);
    // Stands ahead of the check for messages already read, so a reminder is followed each time its
    // receipt is fetched.
    if (reminder) followReminder(reminder, message.receiptType);
    // What was read before has been followed, and perhaps corrected since.
    if (storedMessage(draft, message)?.linkedInvoiceId === (message.linkedInvoiceId ?? "")) return [];
    return takeReceipt(draft, scope, message, header) ?? [];
  });
  // Computed after the receipts are taken, from the draft as `takeReceipt` leaves it.
  const messages = described.map((message) => asSeenTo(draft, message));
  let imported = 0;
  for (const message of messages) {
    const existing = storedMessage(draft, message);
    if (existing) {
      // The stored id is put back because the match may have been made by UID, in which case this
      // reading's id differs.
      Object.assign(existing, message, { id: existing.id });
    } else {
      draft.pecMessages.unshift(message);
      imported += 1;
    }
  }
  // Messages stored earlier are looked at again too, not just those fetched now. The identity test
  // writes back only those for which `asSeenTo` gives another object; other mailboxes are left
  // alone.
  for (const message of reading(draft.pecMessages)) {
    const now = message.mailboxId === mailbox.id ? asSeenTo(draft, message) : message;
    if (now !== message) putRecord(draft.pecMessages, now);
  }
  // The counts cover the whole batch: with 25 messages fetched and 4 of them new, `imported` is 4
  // and `updated` 21, even if nothing in those 21 changed. `linked` likewise includes links known
  // before.
  const linked = messages.filter((message) => message.linkedInvoiceId).length;
  return {
    ok: true,
    companyId: mailbox.companyId,
    mailboxId: mailbox.id,
    syncedAt,
    imported,
    updated: messages.length - imported,
    linked,
    attention: messages.filter((message) => message.status === "attenzione").length,
    message: messages.length
      ? [
          ...news,
          messages.length === 1 ? "Sincronizzato 1 messaggio PEC." : `Sincronizzati ${messages.length} messaggi PEC.`,
          linked === 1 ? "Collegato 1 documento." : `Collegati ${linked} documenti.`,
        ].join(" ")
      : "Sincronizzazione completata: nessun nuovo messaggio PEC recente.",
  };
}

/** What people write is no receipt, whatever its words. */
function receiptType(header: FetchedPecHeader): PecReceiptType {
  if (speakerOf(header) === "altri") return "altro";
  return classifyPecReceipt(header.subject, header.attachmentNames);
}

function describeMessage(data: Snapshot, mailbox: PecMailboxSettings, header: FetchedPecHeader): PecMessage {
  const { id: mailboxId, companyId } = mailbox;
  const { messageUid, subject, receivedAt, attachmentNames } = header;
  const type = receiptType(header);
  // A reference to a reminder's message wins over the search by subject and attachment names,
  // which runs only when the reference leads to no invoice.
  const linkedInvoiceId =
    reminderByReference(data, companyId, header.answersTo)?.invoiceId ??
    findInvoiceIdForPecMessage(data, companyId, subject, attachmentNames);
  // Failure outranks the link: a "scarto" tied to an invoice is "attenzione", not "collegata".
  // Other messages are "collegata" with an invoice and "da_leggere" without one.
  const failed = type === "scarto" || type === "mancata_consegna";
  return {
    id: pecMessageId(companyId, mailboxId, messageUid, subject, receivedAt),
    companyId,
    mailboxId,
    messageUid,
    direction: "inbound",
    subject,
    from: header.from || "mittente non disponibile",
    to: header.to.length ? header.to : [mailbox.emailAddress],
    receivedAt,
    status: failed ? "attenzione" : linkedInvoiceId ? "collegata" : "da_leggere",
    receiptType: type,
    linkedInvoiceId,
    hasAttachments: attachmentNames.length > 0,
    attachmentNames,
    bodyPreview: header.bodyPreview,
  };
}

/** A message without a date gets another id each time; its UID finds it, unless the server gave that to another one. */
function storedMessage({ pecMessages }: Snapshot, message: PecMessage): PecMessage | undefined {
  const { mailboxId, messageUid, subject } = message;
  return (
    recordById(pecMessages, message.id) ??
    findRecord(
      pecMessages,
      (stored) => stored.mailboxId === mailboxId && stored.messageUid === messageUid && stored.subject === subject,
    )
  );
}
