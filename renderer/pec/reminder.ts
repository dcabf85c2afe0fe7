/*
 * Takes one invoice of the active cycle from the user's choice to a recorded reminder.
 * openPaymentReminder stores its id, the form proposes instalment, recipient and text,
 * alignReminder keeps these in step while the user changes the form, and submitPaymentReminder
 * sends them off. State holds only the id, and each step looks the invoice up again, so one that
 * has gone is noticed. Whether the message is still the proposed one is found by comparing texts,
 * not by a flag.
 */
import { isOverdue } from "../../shared/amounts";
import type { Invoice, PaymentReminder } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { formatDate, formatDateTime, formatEuro } from "../../shared/format";
import { documentName } from "../../shared/invoices";
import { sumMoney } from "../../shared/money";
import { remindedParts, reminderText } from "../../shared/pec";
import { closeSentence } from "../../shared/text";
import { activeCompanyInvoices } from "../records/active-client";
import { companyDisplayName, invoicePartyName } from "../records/labels";
import { invoiceResidual, listOpenInstallments } from "../records/receivables";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { typedTexts } from "../shell/forms";
import { loadAppData } from "../shell/loader";
import { endModal } from "../shell/modals";
import {
  checkbox,
  closeButton,
  facts,
  field,
  formFoot,
  options,
  panel,
  pill,
  renderInfoField,
  type Tone,
  table,
  twoLines,
} from "../ui/components";
import { humanizeCode } from "../ui/format";
import { html, type Markup, nothing } from "../ui/html";

/**
 * Searches only what activeCompanyInvoices returns, so a stored id can stop resolving when that
 * list changes. An invoice of another cycle counts as not found.
 */
function activeInvoice(id: string | undefined): Invoice | undefined {
  const invoice = recordById(activeCompanyInvoices(), id);
  return invoice?.cycle === "attiva" ? invoice : undefined;
}

export function openPaymentReminder(id: string): void {
  // Thrown before state is touched, so the modal does not open for an invoice that cannot be
  // reminded.
  if (!activeInvoice(id)) throw new Error("Fattura attiva non trovata per il sollecito.");
  appState.reminderInvoiceId = id;
  appState.activeModal = "reminder";
}

export function renderPaymentReminderForm(): Markup {
  const invoice = activeInvoice(appState.reminderInvoiceId);
  if (!invoice) {
    return html`
      <p>Fattura attiva non disponibile per il sollecito</p>
      <div class="form-foot">${closeButton()}</div>`;
  }
  // A customer who is not found leaves both addresses empty, and the user has to type the
  // recipient. With only a PEC address the form starts on the PEC channel; with both it starts on
  // email.
  const { email = "", pec = "" } = recordById(appState.customers, invoice.customerId) ?? {};
  const number = documentName(invoice);
  const residual = invoiceResidual(invoice);
  const parts = listOpenInstallments(invoice);
  const late = parts.filter((part) => isOverdue(part, todayUtc()));
  const installments = parts.map(({ id, place, dueDate, open }): [string, string] => [
    id,
    `Rata ${place} - ${formatDate(dueDate)} - ${formatEuro(open)}`,
  ]);
  // The collective entry appears from two overdue instalments on and goes first, which makes it
  // the preselected one. With open parts of 100, 200 and 300, the first two overdue, it reads 300
  // in total and carries an empty id. With a single overdue part there is no such entry, and the
  // first open instalment is preselected.
  if (late.length > 1) {
    installments.unshift(["", `Tutte quelle scadute - ${formatEuro(sumMoney(late, ({ open }) => open))}`]);
  }
  // Undefined when nothing is open; the form then has no instalment select at all.
  const chosen = installments[0]?.[0];
  return html`
    <form id="payment-reminder-${invoice.id}" class="form" data-form="payment-reminder" data-pec="${pec}" data-email="${email}">
      <input type="hidden" name="invoiceId" value="${invoice.id}">
      <fieldset class="form">
        <legend>Partita aperta</legend>
        ${facts(html`
          ${renderInfoField("Cliente", invoicePartyName(invoice))}
          ${renderInfoField("Documento", number)}
          ${renderInfoField("Residuo complessivo", formatEuro(residual))}`)}
        ${
          installments.length > 0 &&
          field(
            { label: "Rata da sollecitare" },
            html`<select name="installmentId">${options(installments, chosen)}</select>`,
          )
        }
      </fieldset>
      <fieldset class="fields">
        <legend>Invio tracciato</legend>
        ${field(
          { label: "Canale" },
          html`
            <select name="channel">
              ${options({ email: "Email", pec: "PEC" }, !email && pec ? "pec" : "email")}
            </select>`,
        )}
        ${field(
          { label: "Destinatario", width: "rest" },
          html`<input name="recipient" type="email" required value="${email || pec}">`,
        )}
        ${field(
          { label: "Oggetto", whole: true },
          html`<input name="subject" required value="Promemoria pagamento fattura ${number}">`,
        )}
        ${field(
          { label: "Messaggio", whole: true },
          html`<textarea name="body" rows="10" required>${proposedText(invoice, chosen)}</textarea>`,
        )}
      </fieldset>
      ${checkbox("sendNow", "Invia ora e registra l'esito del provider")}
      <section class="notice">
        <p>
          <strong>Stato verificabile</strong><br>
          La PEC viene inviata dalla casella configurata. L'email ordinaria resta in coda finche non viene configurato un provider transazionale; non sara mai mostrata come inviata senza conferma.
        </p>
      </section>
      ${renderHistory(invoice.id)}
      ${formFoot("Registra sollecito", closeButton())}
    </form>`;
}

/** What is proposed; the archive writes it anew when the reminder leaves, with what is open by then. */
function proposedText(invoice: Invoice, installmentId: string | undefined): string {
  const parts = remindedParts(listOpenInstallments(invoice), installmentId, todayUtc());
  const [customerName, companyName] = [invoicePartyName(invoice), companyDisplayName(invoice.companyId)];
  return reminderText({ customerName, companyName, invoice, parts });
}

function isProposedText(invoice: Invoice, text: string): boolean {
  // Line ends and outer blanks are evened out, so that a text differing only in these still counts
  // as the proposal.
  const written = text.replaceAll("\r\n", "\n").trim();
  // Tried against each instalment and against no choice, not just the selected one: when
  // alignMessage runs, the select already holds the new value while the message still has the text
  // for the old one. Compared with the new choice alone, an untouched proposal would pass for the
  // user's own words.
  return [undefined, ...invoice.installments.map(({ id }) => id)].some(
    (id) => proposedText(invoice, id).trim() === written,
  );
}

/**
 * The Record type demands a tone for each status, so a status added to the contract does not
 * compile until it has one here.
 */
const statusTones: Record<PaymentReminder["status"], Tone> = {
  inviato: "green",
  incerto: "amber",
  errore: "red",
  bozza: "amber",
  in_coda: "amber",
};

function renderHistory(id: string): Markup {
  const reminders = appState.paymentReminders.filter(({ invoiceId }) => invoiceId === id);
  // Without earlier reminders the whole panel is left out, so the table is never drawn empty.
  if (reminders.length === 0) return nothing;
  return panel({
    title: "Storico solleciti",
    content: table({
      label: "Storico solleciti",
      columns: [
        { title: "Data", kind: "fit", cell: ({ createdAt }) => formatDateTime(createdAt) },
        {
          title: "Destinatario",
          cell: ({ channel, recipient, errorMessage }) =>
            twoLines(`${channel.toUpperCase()} a ${recipient}`, errorMessage),
        },
        { title: "Stato", kind: "fit", cell: ({ status }) => pill(statusTones[status], humanizeCode(status)) },
      ],
      rows: reminders,
      key: (reminder) => reminder.id,
      empty: nothing,
    }),
  });
}

/** The recipient follows the channel, and the message the instalment until its user writes one of his own. */
export function alignReminder(form: HTMLFormElement, changed?: string): void {
  if (changed === "installmentId") alignMessage(form);
  if (changed !== "channel") return;
  const channel = form.querySelector<HTMLSelectElement>('[name="channel"]')!.value;
  const recipient = form.querySelector<HTMLInputElement>('[name="recipient"]')!;
  // Both addresses were put on the form as data attributes when it was drawn. An address typed by
  // hand is replaced, and a customer without one for this channel leaves the field empty, which
  // its required mark then keeps from being submitted.
  recipient.value = form.dataset[channel === "pec" ? "pec" : "email"] ?? "";
}

function alignMessage(form: HTMLFormElement): void {
  const text = typedTexts(form);
  const invoice = activeInvoice(text("invoiceId"));
  const message = form.querySelector<HTMLTextAreaElement>('[name="body"]')!;
  // A message changed by even one word matches no proposal and stays as it is when the instalment
  // changes.
  if (!invoice || !isProposedText(invoice, message.value)) return;
  message.value = proposedText(invoice, text("installmentId"));
}

export async function submitPaymentReminder(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  const invoice = activeInvoice(text("invoiceId"));
  // Looked up again because the data may have changed while the form stood open.
  if (!invoice) throw new Error("La fattura del sollecito non e piu disponibile.");
  // An untouched proposal goes as undefined, which leaves the wording to the archive; an edited
  // text goes as typed. The empty id of the collective entry is sent as undefined too.
  const reminder = await telvara.command("reminder.create", {
    invoiceId: invoice.id,
    installmentId: text("installmentId") || undefined,
    channel: text("channel") === "pec" ? "pec" : "email",
    recipient: text("recipient"),
    subject: text("subject"),
    body: isProposedText(invoice, text("body")) ? undefined : text("body"),
    sendNow: Boolean(text("sendNow")),
  });
  // Stands after the command, so a reminder that was refused does not close the form here and lose
  // what was typed.
  endModal();
  await loadAppData();
  appState.notice = undefined;
  // The notice is cleared just before, so an error does not appear beside an older success.
  // "errore" and "incerto" go to the error, the other statuses to the notice.
  appState[["errore", "incerto"].includes(reminder.status) ? "error" : "notice"] = outcome(reminder);
}

/**
 * The order of the cases matters. "incerto" shows its own message if it has one and otherwise
 * falls to the general line, which also serves "bozza" and "in_coda". Only "errore" reaches the
 * last line, where an absent message becomes "controlla il provider".
 */
function outcome({ status, channel, errorMessage }: PaymentReminder): string {
  if (status === "inviato") return `Sollecito ${channel.toUpperCase()} inviato e tracciato.`;
  if (status === "incerto" && errorMessage) return errorMessage;
  if (status !== "errore") return `Sollecito registrato nello stato ${humanizeCode(status)}.`;
  return closeSentence(`Sollecito registrato con errore: ${errorMessage ?? "controlla il provider"}`);
}
