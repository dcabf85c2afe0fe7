import type {
  Commands,
  CompanySelection,
  PecConnectionTest,
  PecMailboxSettings,
  PecMessage,
  PecSyncSummary,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { descending } from "../../../shared/lists";
import { settledMessage } from "../../../shared/pec";
import { findRecord, recordById } from "../../storage/draft";
import type { AppServices } from "../app-services";
import { assertPecOperationalAccess, isStudioPecRestricted } from "../common/access";
import { primaryCompanyId, reachedRecords } from "../common/company-scope";
import type { FetchedPecHeader } from "./headers";
import { fetchRecentPecHeaders } from "./imap";
import { hasServers, mailboxWith, requireMailbox } from "./mailbox";
import { isDealtWith, takeReceipt } from "./outcomes";
import { testMailEndpoint } from "./probe";
import { classifyPecReceipt, findInvoiceIdForPecMessage, pecMessageId } from "./receipts";

export function listPecMessages(data: Snapshot, scope: Scope, { companyId }: CompanySelection): PecMessage[] {
  if (isStudioPecRestricted(scope)) return [];
  return reachedRecords(data.pecMessages, scope, companyId).sort(descending(({ receivedAt }) => receivedAt));
}

/** Asks both servers whether they answer; nobody signs in, so it works without a password. */
export async function testPecConnection(
  { store }: AppServices,
  scope: Scope,
  request: Commands["pec.testConnection"]["payload"],
): Promise<PecConnectionTest> {
  assertPecOperationalAccess(scope);
  const data = await store.load();
  const companyId = primaryCompanyId(data, scope, request.companyId);
  const { servers } = request;
  const mailbox = servers ? mailboxWith(data, companyId, servers) : requireMailbox(data, companyId);
  const testedAt = new Date().toISOString();
  const [imap, smtp] = await Promise.all([
    testMailEndpoint({
      protocol: "imap",
      host: mailbox.imapHost,
      port: mailbox.imapPort,
      secure: mailbox.imapSecure,
    }),
    testMailEndpoint({
      protocol: "smtp",
      host: mailbox.smtpHost,
      port: mailbox.smtpPort,
      secure: mailbox.smtpSecure,
    }),
  ]);
  const ok = imap.ok && smtp.ok;
  const message = ok
    ? "Connessione PEC riuscita: server ricezione e invio raggiungibili."
    : `Connessione PEC incompleta. IMAP: ${imap.message} SMTP: ${smtp.message}`;
  await store.mutate((draft) => {
    const tested = recordById(draft.pecMailboxSettings, mailbox.id);
    // What was typed and not saved says nothing about the saved mailbox.
    if (!tested || !hasServers(tested, mailbox)) return;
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
  if (!mailbox.imapSecure) {
    throw new Error("Abilita IMAP sicuro nella configurazione PEC prima della sincronizzazione.");
  }
  const headers = await fetchRecentPecHeaders(mailbox);
  return store.mutate((draft) => storeMessages(draft, scope, mailbox, headers));
}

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
  const news = described.flatMap((message) => takeReceipt(draft, scope, message) ?? []);
  const messages = described.map((message) => (isDealtWith(draft, message) ? settledMessage(message) : message));
  let imported = 0;
  for (const message of messages) {
    const existing = storedMessage(draft, message);
    if (existing) {
      Object.assign(existing, message, { id: existing.id });
    } else {
      draft.pecMessages.unshift(message);
      imported += 1;
    }
  }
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

function describeMessage(data: Snapshot, mailbox: PecMailboxSettings, header: FetchedPecHeader): PecMessage {
  const { id: mailboxId, companyId } = mailbox;
  const { messageUid, subject, receivedAt, attachmentNames } = header;
  const linkedInvoiceId = findInvoiceIdForPecMessage(data, companyId, subject, attachmentNames);
  const receiptType = classifyPecReceipt(subject, attachmentNames);
  const failed = receiptType === "scarto" || receiptType === "mancata_consegna";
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
    receiptType,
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
