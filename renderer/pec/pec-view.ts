/*
 * Turns the mailbox settings and messages held in appState into the PEC page and into the detail
 * of a single message. renderPecView settles the company, its settings and its messages once and
 * hands them to the sections, so that these speak of the same mailbox. The tests for critical
 * messages and unlinked receipts drive the counts, the colours and the advice alike. Nothing here
 * changes state; buttons and rows only carry data attributes for handlers elsewhere.
 */
import type { PecMailboxSettings, PecMessage } from "../../shared/contracts";
import { formatDateTime, formatEuro } from "../../shared/format";
import { documentName } from "../../shared/invoices";
import { defaultPecSettings, isCriticalPecMessage, isUnlinkedReceipt } from "../../shared/pec";
import { counted } from "../../shared/text";
import { isStudioOnlyUser, namedCompanies } from "../records/access";
import { companyDisplayName } from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { list } from "../shell/lists";
import type { Detail } from "../shell/registry";
import { canOpenView } from "../shell/views";
import {
  actionLine,
  emptyState,
  type Figure,
  facts,
  figures,
  filter,
  folded,
  iconButton,
  options,
  panel,
  panelBody,
  pill,
  renderInfoField,
  type Tone,
} from "../ui/components";
import { humanizeCode } from "../ui/format";
import { html, type Markup } from "../ui/html";
import { mailboxCompany, renderPecSettingsForm } from "./mailbox";

// Certified mail: how the mailbox stands, what needs attention, the inbox.

type Test = (message: PecMessage) => boolean;

const isUnread: Test = ({ status }) => status === "da_leggere";

// The view

export function renderPecView(): Markup {
  const company = mailboxCompany();
  const stored = appState.pecSettings.find(({ companyId }) => companyId === company?.id);
  // A company without a saved mailbox gets defaults built from its id and its PEC address, so the
  // sections below always have settings to draw.
  const settings = stored ?? defaultPecSettings(company?.id ?? "", company?.pec ?? "");
  // With no company at all the filter lets every message through.
  const messages = appState.pecMessages.filter(({ companyId }) => !company || companyId === company.id);
  return html`
    ${renderHead(settings, messages)}
    ${renderFigures(messages)}
    ${renderInbox(messages)}
    ${renderMailbox(settings)}`;
}

/**
 * A passed test does not count while the mailbox is switched off. Both the green pill in the head
 * and the folding of the configuration depend on this.
 */
function isWorking({ enabled, lastTestStatus }: PecMailboxSettings): boolean {
  return enabled && lastTestStatus === "success";
}

/**
 * Switched off comes first, whatever the last test said. A failed test and no test at all look the
 * same here, both amber "da testare"; renderMailbox tells them apart.
 */
function mailboxState(settings: PecMailboxSettings): Markup {
  if (!settings.enabled) return pill("red", "non attiva");
  return isWorking(settings) ? pill("green", "connessa") : pill("amber", "da testare");
}

function renderHead(settings: PecMailboxSettings, messages: PecMessage[]): Markup {
  const companies = namedCompanies();
  const urgent = messages.filter(isCriticalPecMessage).length;
  // Unread messages are not part of this count. With 0 critical messages and 3 unlinked receipts
  // the pill is amber and reads "3 da gestire"; with 2 critical and 3 unlinked it is red and reads
  // "5 da gestire".
  const open = urgent + messages.filter(isUnlinkedReceipt).length;
  return actionLine({
    title: "PEC aziendale",
    note: renderOutcome(settings, messages),
    actions: html`
      ${
        companies.length > 1 &&
        filter(
          "Azienda",
          html`
            <select id="pec-company" data-pec-company>
              ${options(companies, settings.companyId)}
            </select>`,
        )
      }
      ${pill(urgent > 0 ? "red" : open > 0 ? "amber" : "green", `${open} da gestire`)}
      ${mailboxState(settings)}
      <button type="button" class="button small" data-action="sync-pec" title="Ultima sincronizzazione: ${moment(settings.lastSyncAt) ?? "mai eseguita"}">
        Sincronizza inbox
      </button>
      ${iconButton("settings", "Configurazione casella", html`data-action="unfold" data-id="mailbox-${settings.companyId}"`)}`,
  });
}

/**
 * The first match wins, so the order of the lines is the ranking: one critical message hides the
 * advice on receipts and on unread mail. Whether the mailbox is enabled matters only when no
 * message asks for anything.
 */
function recommendedAction({ enabled }: PecMailboxSettings, messages: PecMessage[]): string {
  if (messages.some(isCriticalPecMessage)) return "Apri subito scarti e mancate consegne.";
  if (messages.some(isUnlinkedReceipt)) return "Collega le ricevute non abbinate.";
  if (messages.some(isUnread)) return "Leggi o archivia i messaggi nuovi.";
  return enabled
    ? "Mantieni sincronizzazione periodica."
    : "Casella PEC, inbox, ricevute SDI, allegati e collegamenti alle fatture in un'unica area.";
}

/**
 * The groups overlap: a linked receipt with attachments counts in two of them, so the figures need
 * not add up to the total.
 */
function renderFigures(messages: PecMessage[]): Markup {
  // The tone passed in is the one for a count above zero; at zero the figure turns green and takes
  // the other note. Two critical messages give the value 2 in red, none gives 0 in green.
  const figure = (label: string, test: Test, some: string, none: string, tone: Tone = "blue"): Figure => {
    const count = messages.filter(test).length;
    return { label, value: count, note: count > 0 ? some : none, tone: count > 0 ? tone : "green" };
  };
  return figures("Controllo PEC", [
    { label: "Messaggi", value: messages.length },
    figure("Da leggere", isUnread, "Messaggi nuovi da aprire o archiviare.", "Inbox operativa senza messaggi aperti."),
    figure(
      "Scarti o mancate consegne",
      isCriticalPecMessage,
      "Apri i messaggi critici e verifica fattura/stato SDI.",
      "Nessuno scarto PEC rilevato.",
      "red",
    ),
    figure(
      "Ricevute non collegate",
      isUnlinkedReceipt,
      "Serve collegare o verificare manualmente la ricevuta.",
      "Le ricevute riconosciute sono collegate.",
      "amber",
    ),
    figure(
      "Ricevute collegate",
      ({ receiptType, linkedInvoiceId }) => Boolean(receiptType && linkedInvoiceId),
      "Tracciabilita documento-ricevuta presente.",
      "Non risultano ricevute collegate a fatture.",
    ),
    figure(
      "Allegati rilevati",
      ({ hasAttachments }) => hasAttachments,
      "Controlla XML/PDF ricevuti e documenti fiscali.",
      "Nessun allegato riconosciuto negli header recenti.",
    ),
  ]);
}

/** How the last test or synchronisation ended, else what to do next. */
function renderOutcome(settings: PecMailboxSettings, messages: PecMessage[]): Markup {
  // A test result is shown before a synchronisation result, and advice only when neither applies.
  // withMailbox clears both at its start, so after an exchange at most the newer one is left.
  const { pecTestResult: test, pecSyncResult: sync } = appState;
  if (test) {
    // Why it failed takes more than a line: it stands beside the servers.
    return test.ok ? outcome(true, "Connessione riuscita", test.message) : outcome(false, "Connessione da verificare");
  }
  // Choosing another company does not clear this result, so it is shown only for the company it
  // belongs to.
  if (sync?.companyId === settings.companyId) {
    const { imported, updated, linked, attention } = sync;
    const counts = `${imported} nuovi, ${updated} aggiornati, ${linked} collegati, ${attention} attenzione.`;
    // With 4 imported, 1 updated, 2 linked and 1 needing attention the text is "4 nuovi, 1
    // aggiornati, 2 collegati, 1 attenzione.", and that last 1 is enough to mark the title as
    // wrong.
    return outcome(attention === 0, sync.message, counts);
  }
  return html`${recommendedAction(settings, messages)}`;
}

function outcome(ok: boolean, title: string, text?: string): Markup {
  // Only an outcome with text takes the id. A failed test passes none and so leaves the id to the
  // fault in renderMailbox; were it on both, the scroll in withMailbox would stop at this one and
  // miss the reason.
  return html`<span ${text && html`id="pec-outcome"`} role="status"><strong class="${!ok && "wrong"}">${title}</strong> ${text}</span>`;
}

function address(host: string, port: number): string {
  // An empty host or a port of 0 shows as a dash: "" and 993 give "-:993".
  return `${host || "-"}:${port || "-"}`;
}

/**
 * An undefined time passes through unformatted, which lets the head put "mai eseguita" in its
 * place.
 */
function moment(time: string | undefined): string | undefined {
  return time && formatDateTime(time);
}

/**
 * A status not listed here, or none at all, falls back to amber "mai testata" in renderMailbox.
 */
const testStates: Record<string, [tone: Tone, label: string]> = {
  success: ["green", "riuscito"],
  failure: ["red", "non riuscito"],
};

/** Set up once: it is open until the connection works. */
function renderMailbox(settings: PecMailboxSettings): Markup {
  const { emailAddress, passwordStored, imapHost, imapPort, smtpHost, smtpPort, lastTestAt, lastSyncAt } = settings;
  const { pecTestResult: test } = appState;
  // A test just run outranks the stored status: if it passed there is no fault, if it failed its
  // own message shows. The stored failure is used only while there is no fresh result, and it goes
  // without the id, so that it does not compete with the outcome of a synchronisation in the head.
  const fault = test ? !test.ok && test.message : settings.lastTestStatus === "failure" && settings.lastTestMessage;
  // The id has to equal the data-id on the settings button in renderHead, which names the section
  // to unfold.
  return folded({
    id: `mailbox-${settings.companyId}`,
    title: "Configurazione casella",
    tools: pill("blue", settings.providerName || "Provider PEC"),
    open: !isWorking(settings),
    content: panelBody(html`
      <div class="halves">
        ${renderPecSettingsForm(settings)}
        <section class="stack">
          <h3>Stato connessione ${pill(...(testStates[settings.lastTestStatus ?? ""] ?? (["amber", "mai testata"] as const)))}</h3>
          ${fault && html`<p ${test && html`id="pec-outcome"`} class="notice danger">${fault}</p>`}
          ${facts(html`
            ${renderInfoField("Casella", emailAddress)}
            ${renderInfoField("Password", passwordStored ? "salvata nell'archivio cifrato" : "da inserire")}
            ${renderInfoField("IMAP", address(imapHost, imapPort))}
            ${renderInfoField("SMTP", address(smtpHost, smtpPort))}
            ${renderInfoField("Ultimo test", moment(lastTestAt))}
            ${renderInfoField("Ultima sincronizzazione", moment(lastSyncAt))}`)}
        </section>
      </div>`),
  });
}

function renderInbox(messages: PecMessage[]): Markup {
  return panel({
    title: "Inbox e ricevute PEC",
    description: "Messaggi PEC, ricevute di accettazione/consegna e allegati collegati all'azienda selezionata.",
    tools: pill("blue", counted(messages.length, "messaggio", "messaggi")),
    content: list({
      id: "pec-messages",
      label: "Messaggi PEC",
      columns: [
        {
          title: "Data",
          kind: "fit",
          cell: ({ receivedAt }) => formatDateTime(receivedAt),
          // Ordered by the raw value, because the formatted date need not sort by time.
          order: ({ receivedAt }) => receivedAt,
        },
        { title: "Mittente", cell: ({ from }) => from, order: ({ from }) => from },
        { title: "Oggetto", cell: ({ subject }) => subject, order: ({ subject }) => subject },
        { title: "Tipo", kind: "fit", cell: messageType, order: messageType },
        {
          title: "Stato",
          kind: "fit",
          cell: (message) => pill(messageTone(message), humanizeCode(message.status)),
          // Ordered by the status code itself, not by the humanised label that the pill shows.
          order: ({ status }) => status,
        },
      ],
      rows: messages,
      key: ({ id }) => id,
      opens: ({ id }) => html`data-detail="pec-message" data-id="${id}"`,
      empty: emptyState({
        title: "Nessun messaggio sincronizzato",
        text: "Salva la casella, prova la connessione e sincronizza l'inbox.",
      }),
    }),
  });
}

/**
 * Serves the column both as cell and as order, so rows sort by the word that is shown; mail
 * without a receipt type sorts under "messaggio".
 */
function messageType({ receiptType }: PecMessage): string {
  return receiptType ? humanizeCode(receiptType) : "messaggio";
}

/** Refused is red; what else asks for attention is amber, and so are receipts that belong to no invoice yet. */
function messageTone(message: PecMessage): Tone {
  // Critical is asked first, so a message that meets both tests is red. One that meets neither is
  // green, even while it is still unread.
  if (isCriticalPecMessage(message)) return "red";
  return isUnlinkedReceipt(message) ? "amber" : "green";
}

// One message

export function renderPecMessage(id: string): Detail | undefined {
  const message = recordById(appState.pecMessages, id);
  // An id that is not among the loaded messages gives no detail instead of an error.
  if (!message) return undefined;
  const { status, subject, receiptType, attachmentNames, hasAttachments } = message;
  // Undefined when no loaded invoice matches the link; the button that opens the invoice is then
  // left out.
  const invoice = recordById(appState.invoices, message.linkedInvoiceId);
  return {
    title: `PEC - ${subject}`,
    body: html`
      <div>${pill(messageTone(message), humanizeCode(status))}</div>
      ${facts(html`
        ${renderInfoField("Azienda", companyDisplayName(message.companyId))}
        ${renderInfoField("Direzione", message.direction === "inbound" ? "Ricevuta" : "Inviata")}
        ${renderInfoField("Da", message.from)}
        ${renderInfoField("A", message.to.join(", "))}
        ${renderInfoField("Data", formatDateTime(message.receivedAt))}
        ${renderInfoField("Ricevuta", receiptType && humanizeCode(receiptType))}
        ${renderInfoField("Allegati", hasAttachments ? attachmentNames.join(", ") : "Nessuno")}
        ${renderInfoField(
          "Fattura collegata",
          invoice && `${documentName(invoice)} - ${formatEuro(invoice.totale)}`,
        )}`)}
      <div class="form-foot">
        ${canOpenView("ai") && html`<button type="button" class="button" data-view="ai">Chiedi all'AI</button>`}
        ${!isStudioOnlyUser() && html`<button type="button" class="button" data-view="pec">Torna alla PEC</button>`}
        ${
          invoice &&
          html`
            <button type="button" class="button primary" data-detail="invoice-document" data-id="${invoice.id}">
              Apri fattura
            </button>`
        }
      </div>`,
  };
}
