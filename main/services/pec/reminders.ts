import { randomUUID } from "node:crypto";
import type {
  Commands,
  CompanySelection,
  Counterparty,
  Invoice,
  PaymentReminder,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { documentName, isRejected } from "../../../shared/invoices";
import { descending } from "../../../shared/lists";
import { exceeds } from "../../../shared/money";
import { isMailAddress } from "../../../shared/text";
import { failureReason } from "../../failures";
import { recordById } from "../../storage/draft";
import { installmentResidual, invoiceResidual } from "../accounting/settlement";
import type { AppServices } from "../app-services";
import { userName } from "../common/audit";
import { requireInvoice, selectedByCompany } from "../common/company-scope";
import { mailboxOf } from "./mailbox";
import { sendSmtpMessage } from "./smtp";

type ReminderRequest = Commands["reminder.create"]["payload"];

export function listPaymentReminders(data: Snapshot, scope: Scope, { companyId }: CompanySelection): PaymentReminder[] {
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
  const prepared = prepareReminder(data, scope, request);
  const reminder = request.sendNow ? await sendReminder(data, prepared) : prepared;
  return store.mutate((draft) => {
    draft.paymentReminders.unshift(reminder);
    return reminder;
  });
}

function prepareReminder(data: Snapshot, scope: Scope, request: ReminderRequest): PaymentReminder {
  const { installmentId, channel } = request;
  const invoice = requireInvoice(data, request.invoiceId, scope);
  if (invoice.cycle !== "attiva") throw new Error("Il sollecito puo essere creato solo per una fattura attiva.");
  if (isRejected(invoice)) throw new Error("La fattura e stata scartata dallo SDI: nessuno la deve pagare.");
  const customer = recordById(data.customers, invoice.customerId);
  if (!customer) throw new Error("Cliente della fattura non trovato.");
  const { residual, dueDate } = openItem(data, invoice, installmentId);
  if (!exceeds(residual, 0)) throw new Error("La fattura o la rata selezionata risulta gia incassata.");

  return {
    id: randomUUID(),
    companyId: invoice.companyId,
    invoiceId: invoice.id,
    installmentId: installmentId || undefined,
    channel,
    recipient: chooseRecipient(customer, request),
    subject: request.subject?.trim() || `Promemoria pagamento fattura ${documentName(invoice)}`,
    body: request.body?.trim() || defaultBody(customer, invoice, residual, dueDate),
    status: "bozza",
    actorUserId: scope.id,
    actorName: userName(data, scope.id),
    createdAt: new Date().toISOString(),
  };
}

/** What is still to collect. */
function openItem(data: Snapshot, invoice: Invoice, installmentId: string | undefined) {
  if (!installmentId) return { residual: invoiceResidual(data, invoice), dueDate: invoice.dueDate };
  const installment = invoice.installments.find(({ id }) => id === installmentId);
  if (!installment) throw new Error("Rata selezionata non trovata.");
  return { residual: installmentResidual(data, invoice, installment), dueDate: installment.dueDate };
}

function chooseRecipient(customer: Counterparty, { recipient, channel }: ReminderRequest): string {
  const known = channel === "pec" ? customer.pec : customer.email;
  const address = (recipient?.trim() || known || "").trim().toLowerCase();
  if (isMailAddress(address)) return address;
  throw new Error(`Inserisci un indirizzo ${channel === "pec" ? "PEC" : "email"} valido per il cliente.`);
}

function defaultBody(customer: Counterparty, invoice: Invoice, residual: number, dueDate: string): string {
  const document = `fattura ${documentName(invoice)}`;
  return [
    `Gentile ${customer.denominazione},`,
    "",
    `dai dati Telvara risulta ancora aperto l'importo di ${formatEuro(residual)} relativo alla ${document}, con scadenza ${dueDate}.`,
    "Se il pagamento e gia stato eseguito, ti chiediamo di ignorare questo promemoria e di inviarci la relativa evidenza.",
    "",
    "Cordiali saluti",
  ].join("\n");
}

async function sendReminder(data: Snapshot, reminder: PaymentReminder): Promise<PaymentReminder> {
  if (reminder.channel !== "pec") {
    const errorMessage =
      "Invio email ordinario in attesa: configura un provider email transazionale. Il promemoria e stato conservato e non risulta inviato.";
    return { ...reminder, status: "in_coda", errorMessage };
  }
  const mailbox = mailboxOf(data, reminder.companyId);
  if (!mailbox?.enabled || !mailbox.password) {
    const errorMessage =
      "Casella PEC non attiva o password non configurata. Apri PEC e ricevute, completa la configurazione e riprova.";
    return { ...reminder, status: "errore", errorMessage };
  }
  try {
    const { reference } = await sendSmtpMessage(mailbox, reminder.recipient, reminder.subject, reminder.body);
    return { ...reminder, status: "inviato", providerReference: reference, sentAt: new Date().toISOString() };
  } catch (error) {
    return { ...reminder, status: "errore", errorMessage: failureReason(error) };
  }
}
