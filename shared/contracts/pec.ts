import type { Invoice } from "./invoicing";
import type { CompanySelection, InvoiceReference, Request } from "./request";

export interface PecMailboxSettings {
  id: string;
  companyId: string;
  enabled: boolean;
  providerPreset: string;
  providerName: string;
  emailAddress: string;
  username: string;
  /** Only in the stored record, never in an answer. */
  password?: string;
  passwordStored: boolean;
  imapHost: string;
  imapPort: number;
  imapSecure: boolean;
  smtpHost: string;
  smtpPort: number;
  smtpSecure: boolean;
  lastTestAt?: string;
  lastTestStatus?: "success" | "failure";
  lastTestMessage?: string;
  lastSyncAt?: string;
}

/** Where a mailbox is reached. */
export type PecServers = Pick<
  PecMailboxSettings,
  "imapHost" | "imapPort" | "imapSecure" | "smtpHost" | "smtpPort" | "smtpSecure"
>;

export type PecReceiptType = "scarto" | "mancata_consegna" | "consegna" | "accettazione" | "altro";

export interface PecMessage {
  id: string;
  companyId: string;
  mailboxId: string;
  messageUid: string;
  direction: "inbound";
  subject: string;
  from: string;
  to: string[];
  receivedAt: string;
  status: "attenzione" | "collegata" | "da_leggere";
  receiptType?: PecReceiptType;
  linkedInvoiceId?: string;
  /** What it reports needs no more attention. */
  isSettled?: boolean;
  hasAttachments: boolean;
  attachmentNames: string[];
  bodyPreview: string;
}

export interface PecConnectionTest {
  ok: boolean;
  companyId: string;
  providerName: string;
  emailAddress: string;
  imapOk: boolean;
  smtpOk: boolean;
  testedAt: string;
  message: string;
}

export interface PecSyncSummary {
  ok: true;
  companyId: string;
  mailboxId: string;
  syncedAt: string;
  imported: number;
  updated: number;
  linked: number;
  attention: number;
  message: string;
}

export interface PaymentReminder {
  id: string;
  companyId: string;
  invoiceId: string;
  installmentId?: string;
  channel: "pec" | "email";
  recipient: string;
  subject: string;
  body: string;
  /** "incerto": it has left, but nobody has confirmed that it was taken. */
  status: "bozza" | "in_coda" | "inviato" | "incerto" | "errore";
  actorUserId: string;
  actorName: string;
  createdAt: string;
  errorMessage?: string;
  providerReference?: string;
  sentAt?: string;
}

export interface PecQueries {
  "pec.settings": Request<undefined, PecMailboxSettings[]>;
  "pec.messages": Request<CompanySelection | undefined, PecMessage[]>;
  "reminders.list": Request<CompanySelection | undefined, PaymentReminder[]>;
}

/** What the exchange system makes of an invoice. */
export type SdiOutcome = "consegnata" | "scartata";

export interface PecCommands {
  /** What the user of an invoice that was sent by hand has read on the portal, or that he has not uploaded it yet. */
  "invoice.recordOutcome": Request<InvoiceReference & { outcome: SdiOutcome | "non_inviata" }, Invoice>;
  /** Fields that the page does not send keep their stored values. */
  "pec.updateSettings": Request<
    Partial<
      Omit<
        PecMailboxSettings,
        "companyId" | "passwordStored" | "lastTestAt" | "lastTestStatus" | "lastTestMessage" | "lastSyncAt"
      >
    > &
      CompanySelection,
    PecMailboxSettings
  >;
  /** Tests the mailbox as it is typed, else as it is saved. A password is only tried on the servers it was given for. */
  "pec.testConnection": Request<
    CompanySelection & { servers?: PecServers & Partial<Pick<PecMailboxSettings, "username" | "password">> },
    PecConnectionTest
  >;
  "pec.syncMessages": Request<CompanySelection, PecSyncSummary>;
  "reminder.create": Request<
    Pick<PaymentReminder, "invoiceId" | "installmentId" | "channel"> &
      Partial<Pick<PaymentReminder, "recipient" | "subject" | "body">> & { sendNow?: boolean },
    PaymentReminder
  >;
}
