/*
 * Prepares, stores and sends payment reminders for issued invoices, and keeps their status in step
 * with what the mail server and later receipts say. A request is checked against a loaded snapshot
 * before anything is written. A certified mail is then stored as uncertain, sent, and updated with
 * its result, so sending lies between two separate store mutations and a receipt may be applied
 * between them. The reference stored before sending links such a receipt to its reminder.
 */
import { randomUUID } from "node:crypto";
import type {
  Commands,
  CompanySelection,
  Counterparty,
  PaymentReminder,
  PecMailboxSettings,
  PecReceiptType,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { todayUtc } from "../../../shared/dates";
import { addsOnlyVat, documentName, isRejected } from "../../../shared/invoices";
import { descending } from "../../../shared/lists";
import { exceeds, sumMoney } from "../../../shared/money";
import { remindedParts, reminderText } from "../../../shared/pec";
import { isMailAddress } from "../../../shared/text";
import { failureReason } from "../../failures";
import type { DataStore } from "../../storage/data-store";
import { findRecord, putRecord, recordById } from "../../storage/draft";
import { listOpenInstallments } from "../accounting/settlement";
import type { AppServices } from "../app-services";
import { userName } from "../common/audit";
import { requireInvoice, selectedByCompany } from "../common/company-scope";
import { mailboxOf } from "./mailbox";
import { newReference, sendSmtpMessage } from "./smtp";

type ReminderRequest = Commands["reminder.create"]["payload"];

export function listPaymentReminders(data: Snapshot, scope: Scope, { companyId }: CompanySelection): PaymentReminder[] {
  // Timestamps written by toISOString sort as text in order of time, so this puts the newest
  // first.
  return selectedByCompany(data, data.paymentReminders, scope, companyId).toSorted(
    descending(({ createdAt }) => createdAt),
  );
}

/** Records a reminder, and sends it at once when asked to. An attempt that fails is recorded too. */
export async function createPaymentReminder(
  { store }: AppServices,
  scope: Scope,
  request: ReminderRequest,
): Promise<PaymentReminder> {
  const data = await store.load();
  const reminder = prepareReminder(data, scope, request);
  // Parts are spread last and override the draft: without them the reminder is stored as "bozza".
  // Every path through this function reaches exactly one of these calls.
  const record = (parts?: Outcome & Pick<PaymentReminder, "providerReference">) =>
    store.mutate((draft) => putRecord(draft.paymentReminders, { ...reminder, ...parts }));
  if (!request.sendNow) return record();
  if (reminder.channel !== "pec") {
    const errorMessage =
      "Invio email ordinario in attesa: configura un provider email transazionale. Il promemoria e stato conservato e non risulta inviato.";
    return record({ status: "in_coda", errorMessage });
  }
  const mailbox = mailboxOf(data, reminder.companyId);
  // A mailbox that can't send gives a stored reminder with status "errore" and not an exception,
  // so the attempt stays in the list.
  if (!mailbox?.enabled || !mailbox.password) {
    const errorMessage =
      "Casella PEC non attiva o password non configurata. Apri PEC e ricevute, completa la configurazione e riprova.";
    return record({ status: "errore", errorMessage });
  }
  // Before it leaves: whatever happens then, it is known that it may have left.
  const leaving = await record({ ...unconfirmed, providerReference: newReference() });
  // The result is spread over the stored reminder, so its id and reference stay the same and
  // recordOutcome finds the record again.
  return recordOutcome(store, { ...leaving, ...(await sendReminder(data, leaving, mailbox)) });
}

type Outcome = Partial<Pick<PaymentReminder, "status" | "errorMessage" | "sentAt">>;

const unconfirmed: Outcome = {
  status: "incerto",
  errorMessage:
    "Esito incerto: la linea e caduta prima della conferma. Prima di rispedire la PEC cerca la sua ricevuta di accettazione.",
};

const recordingPauseMs = 20_000;

/** What has left can't be called back: what became of it is recorded as soon as the archive takes it. */
async function recordOutcome(store: DataStore, reminder: PaymentReminder): Promise<PaymentReminder> {
  try {
    return await store.mutate((draft) => {
      // The result is written only while the stored status is still uncertain. If followReminder
      // has meanwhile set "errore" for a failed delivery, a late "inviato" from the sending does
      // not cover it.
      const recorded = recordById(draft.paymentReminders, reminder.id);
      // A receipt may have told more in the meantime.
      return recorded?.status === "incerto" ? Object.assign(recorded, reminder) : reminder;
    });
  } catch {
    // Tries again every 20 seconds until the store accepts the change, while the caller already
    // has the result. The timer doesn't keep the process alive: if that ends first, the stored
    // reminder stays uncertain.
    setTimeout(() => void recordOutcome(store, reminder), recordingPauseMs).unref();
    return reminder;
  }
}

/**
 * Builds the draft without writing anything: a request that fails one of these checks throws and
 * leaves no record.
 */
function prepareReminder(data: Snapshot, scope: Scope, request: ReminderRequest): PaymentReminder {
  const { installmentId, channel } = request;
  const invoice = requireInvoice(data, request.invoiceId, scope);
  if (invoice.cycle !== "attiva") throw new Error("Il sollecito puo essere creato solo per una fattura attiva.");
  if (isRejected(invoice)) throw new Error("La fattura e stata scartata dallo SDI: nessuno la deve pagare.");
  if (addsOnlyVat(invoice))
    throw new Error("L'azienda ha emesso il documento verso se stessa: nessuno lo deve pagare.");
  const customer = recordById(data.customers, invoice.customerId);
  if (!customer) throw new Error("Cliente della fattura non trovato.");
  // The installment must belong to this invoice, or the reminder would point to a debt that isn't
  // part of it.
  if (installmentId && !invoice.installments.some(({ id }) => id === installmentId)) {
    throw new Error("Rata selezionata non trovata.");
  }
  const parts = remindedParts(listOpenInstallments(data, invoice), installmentId, todayUtc());
  const residual = sumMoney(parts, ({ open }) => open);
  const companyName = recordById(data.companies, invoice.companyId)?.ragioneSociale ?? "";
  // With nothing left open the sum is zero and no reminder is made, whether it was asked for the
  // invoice or for one installment.
  if (!exceeds(residual, 0)) throw new Error("La fattura o la rata selezionata risulta gia incassata.");

  // A subject or body of mere spaces counts as missing and gets the standard text; an empty
  // installment id is stored as undefined.
  return {
    id: randomUUID(),
    companyId: invoice.companyId,
    invoiceId: invoice.id,
    installmentId: installmentId || undefined,
    channel,
    recipient: chooseRecipient(customer, request),
    subject: request.subject?.trim() || `Promemoria pagamento fattura ${documentName(invoice)}`,
    body: request.body?.trim() || reminderText({ customerName: customer.denominazione, companyName, invoice, parts }),
    status: "bozza",
    actorUserId: scope.id,
    actorName: userName(data, scope.id),
    createdAt: new Date().toISOString(),
  };
}

function chooseRecipient(customer: Counterparty, { recipient, channel }: ReminderRequest): string {
  const known = channel === "pec" ? customer.pec : customer.email;
  // An address given in the request wins over the customer's own; a blank one falls back to it.
  // The trimmed, lower-case form is what gets checked and stored.
  const address = (recipient?.trim() || known || "").trim().toLowerCase();
  if (isMailAddress(address)) return address;
  throw new Error(`Inserisci un indirizzo ${channel === "pec" ? "PEC" : "email"} valido per il cliente.`);
}

async function sendReminder(
  data: Snapshot,
  { companyId, recipient, subject, body, providerReference: reference = "" }: PaymentReminder,
  mailbox: PecMailboxSettings,
): Promise<Outcome> {
  const senderName = recordById(data.companies, companyId)?.ragioneSociale ?? "";
  const message = { senderName, recipient, subject, body, reference };
  try {
    const { isConfirmed } = await sendSmtpMessage(mailbox, message);
    // The line broke after the message was handed over, so neither success nor failure may be
    // claimed: the reminder stays uncertain until a receipt settles it.
    if (!isConfirmed) return unconfirmed;
    // The undefined errorMessage has to be there: spread over the stored reminder, it replaces the
    // warning of an uncertain outcome, which would remain if the key were left out.
    return { status: "inviato", errorMessage: undefined, sentAt: new Date().toISOString() };
  } catch (error) {
    // A refused login, recipient or message arrives here as an exception and is a definite
    // failure, unlike the unconfirmed case above.
    return { status: "errore", errorMessage: failureReason(error) };
  }
}

/** The reminder of a company whose fate a receipt tells. */
export function reminderByReference(
  { paymentReminders }: Snapshot,
  companyId: string,
  reference: string | undefined,
): PaymentReminder | undefined {
  // Without this check an undefined reference would match the first reminder of the company that
  // was stored without one, such as a draft.
  if (!reference) return undefined;
  return findRecord(paymentReminders, (one) => one.providerReference === reference && one.companyId === companyId);
}

/** Takes over what the provider's receipts say of a reminder: that it has left after all, or that it never arrived. */
export function followReminder(reminder: PaymentReminder, receipt: PecReceiptType | undefined): void {
  // A failed delivery overrides even "inviato", since acceptance by the provider comes before
  // delivery. It also lasts: the other branch requires "incerto", so an acceptance read afterwards
  // changes nothing.
  if (receipt === "mancata_consegna" && reminder.status !== "errore") {
    const errorMessage = "La PEC non e arrivata: controlla l'indirizzo del destinatario e manda un nuovo sollecito.";
    Object.assign(reminder, { status: "errore", errorMessage });
  } else if (reminder.status === "incerto" && (receipt === "accettazione" || receipt === "consegna")) {
    Object.assign(reminder, { status: "inviato", errorMessage: undefined, sentAt: new Date().toISOString() });
  }
}
