import { isOverdue, type OpenInstallment } from "./amounts";
import type { Invoice, PecMailboxSettings, PecMessage } from "./contracts";
import { formatDate, formatEuro } from "./format";
import { documentName } from "./invoices";
import { sumMoney } from "./money";

/** The mail servers of a certified-mail provider. */
interface PecProviderPreset {
  id: string;
  label: string;
  providerName: string;
  imapHost: string;
  imapPort: number;
  smtpHost: string;
  smtpPort: number;
}

const ports = { imapPort: 993, smtpPort: 465 };

const customProvider: PecProviderPreset = {
  id: "custom",
  label: "Altro provider",
  providerName: "Provider PEC",
  imapHost: "",
  smtpHost: "",
  ...ports,
};

export const pecProviderPresetTable: readonly PecProviderPreset[] = [
  {
    id: "aruba",
    label: "Aruba PEC",
    providerName: "Aruba PEC",
    imapHost: "imaps.pec.aruba.it",
    smtpHost: "smtps.pec.aruba.it",
    ...ports,
  },
  {
    id: "legalmail",
    label: "InfoCert Legalmail",
    providerName: "Legalmail",
    imapHost: "mbox.cert.legalmail.it",
    smtpHost: "sendm.cert.legalmail.it",
    ...ports,
  },
  {
    id: "namirial",
    label: "Namirial / Sicurezza Postale",
    providerName: "Namirial PEC",
    imapHost: "imaps.sicurezzapostale.it",
    smtpHost: "smtps.sicurezzapostale.it",
    ...ports,
  },
  {
    id: "register",
    label: "Register PEC",
    providerName: "Register PEC",
    imapHost: "server.pec-email.com",
    smtpHost: "server.pec-email.com",
    ...ports,
  },
  customProvider,
];

export function pecProviderPreset(id: string): PecProviderPreset {
  return pecProviderPresetTable.find((preset) => preset.id === id) ?? customProvider;
}

/** The mailbox of a company that has saved none yet. */
export function defaultPecSettings(companyId: string, address: string): PecMailboxSettings {
  const { id, providerName, imapHost, imapPort, smtpHost, smtpPort } = customProvider;
  return {
    id: `pec-${companyId}`,
    companyId,
    enabled: false,
    providerPreset: id,
    providerName,
    emailAddress: address,
    username: address,
    passwordStored: false,
    imapHost,
    imapPort,
    imapSecure: true,
    smtpHost,
    smtpPort,
    smtpSecure: true,
  };
}

/** A message that asks for nothing any more. */
export function settledMessage(message: PecMessage): PecMessage {
  return { ...message, status: "collegata", isSettled: true };
}

/** A receipt, not just any message, of which nobody knows the invoice. */
export function isUnlinkedReceipt({ receiptType, linkedInvoiceId, isSettled }: PecMessage): boolean {
  return receiptType !== undefined && receiptType !== "altro" && !linkedInvoiceId && !isSettled;
}

/** Something did not arrive, or was refused, and nobody has seen to it yet. */
export function isCriticalPecMessage({ status, receiptType, isSettled }: PecMessage): boolean {
  if (isSettled) return false;
  return status === "attenzione" || receiptType === "scarto" || receiptType === "mancata_consegna";
}

/** What a customer is asked for, and by whom. */
export interface ReminderContent {
  customerName: string;
  companyName: string;
  invoice: Pick<Invoice, "number" | "year">;
  parts: Pick<OpenInstallment, "dueDate" | "open">[];
}

/** What a reminder asks for: the instalment that it names, else all that is late, or else all that is open. */
export function remindedParts(parts: OpenInstallment[], installmentId: string | undefined, today: string) {
  if (installmentId) return parts.filter(({ id }) => id === installmentId);
  const late = parts.filter((part) => isOverdue(part, today));
  return late.length > 0 ? late : parts;
}

/** What a reminder says unless its user writes a text of his own. */
export function reminderText({ customerName, companyName, invoice, parts }: ReminderContent): string {
  const open = sumMoney(parts, (part) => part.open);
  const days = parts.map(({ dueDate }) => formatDate(dueDate)).join(" e ");
  return [
    `Gentile ${customerName},`,
    "",
    `dai dati Telvara risulta ancora aperto l'importo di ${formatEuro(open)} relativo alla fattura ${documentName(invoice)}, con scadenza ${days}.`,
    "Se il pagamento e gia stato eseguito, ti chiediamo di ignorare questo promemoria e di inviarci la relativa evidenza.",
    "",
    "Cordiali saluti",
    companyName,
  ].join("\n");
}
