import type { PecMailboxSettings, PecMessage } from "../../shared/contracts";
import { formatDateTime, formatEuro } from "../../shared/format";
import { defaultPecSettings, isCriticalPecMessage, isPecReceipt } from "../../shared/pec";
import { isStudioOnlyUser, visibleCompanies } from "../records/access";
import { companyDisplayName } from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import type { Detail } from "../shell/registry";
import { canOpenView } from "../shell/views";
import {
  emptyState,
  facts,
  options,
  panel,
  panelBody,
  pill,
  renderAccountingActionCard,
  renderInfoField,
  renderKpiCard,
  type Tone,
  table,
} from "../ui/components";
import { counted, humanizeCode } from "../ui/format";
import { html, type Markup } from "../ui/html";
import { renderPecSettingsForm } from "./mailbox";

// Certified mail: how the mailbox stands, what needs attention, the inbox.

type Test = (message: PecMessage) => boolean;

const isUnread: Test = ({ status }) => status === "da_leggere";
const isLinked: Test = ({ linkedInvoiceId }) => Boolean(linkedInvoiceId);

// The view

export function renderPecView(): Markup {
  const companies = visibleCompanies();
  const company = recordById(companies, appState.pecCompanyFilterId) ?? companies[0];
  appState.pecCompanyFilterId = company?.id;

  const stored = appState.pecSettings.find(({ companyId }) => companyId === company?.id);
  const settings = stored ?? defaultPecSettings(company?.id ?? "", company?.pec ?? "");
  const messages = appState.pecMessages.filter(({ companyId }) => !company || companyId === company.id);
  const count = (test: Test) => String(messages.filter(test).length);
  return html`
    ${renderHead(settings)}
    <div class="kpis">
      ${renderKpiCard("Messaggi", String(messages.length))}
      ${renderKpiCard("Da leggere", count(isUnread))}
      ${renderKpiCard("Ricevute", count(isPecReceipt))}
      ${renderKpiCard("Collegate", count(isLinked))}
      ${renderKpiCard("Attenzione", count(isCriticalPecMessage))}
    </div>
    ${renderSyncResult(company?.id)}
    <div class="grid">
      ${panel({
        title: "Configurazione casella",
        tools: pill("blue", settings.providerName || "Provider PEC"),
        content: panelBody(renderPecSettingsForm(settings)),
      })}
      ${renderConnection(settings)}
    </div>
    ${renderPecControlPanel(messages, stored)}
    ${renderInbox(messages)}`;
}

function mailboxState({ enabled, lastTestStatus }: PecMailboxSettings): Markup {
  if (!enabled) return pill("red", "non attiva");
  return lastTestStatus === "success" ? pill("green", "connessa") : pill("amber", "da testare");
}

function renderHead(settings: PecMailboxSettings): Markup {
  const companies = visibleCompanies();
  return panel({
    title: "PEC aziendale",
    description: "Casella PEC, inbox, ricevute SDI, allegati e collegamenti alle fatture in un'unica area.",
    tools: html`
      ${
        companies.length > 1 &&
        html`
          <label>Azienda
            <select id="pec-company" data-pec-company>
              ${options(
                companies.map(({ id, ragioneSociale }) => [id, ragioneSociale]),
                appState.pecCompanyFilterId,
              )}
            </select>
          </label>`
      }
      ${mailboxState(settings)}`,
    content: null,
  });
}

function renderSyncResult(companyId: string | undefined): Markup | false {
  const result = appState.pecSyncResult;
  if (!result || result.companyId !== companyId) return false;
  const { message, imported, updated, linked, attention } = result;
  return html`
    <section id="pec-sync-result" class="notice ${attention > 0 ? "warning" : "success"}" role="status">
      <p>
        <strong>${message}</strong><br>
        ${imported} nuovi, ${updated} aggiornati, ${linked} collegati, ${attention} attenzione.
      </p>
    </section>`;
}

function address(host: string, port: number): string {
  return `${host || "-"}:${port || "-"}`;
}

function moment(time: string | undefined): string | undefined {
  return time && formatDateTime(time);
}

const testStates: Record<string, [tone: Tone, label: string]> = {
  success: ["green", "riuscito"],
  failure: ["red", "non riuscito"],
};

function renderConnection(settings: PecMailboxSettings): Markup {
  const { emailAddress, passwordStored, imapHost, imapPort, smtpHost, smtpPort, lastTestAt, lastSyncAt } = settings;
  const test = appState.pecTestResult;
  return panel({
    title: "Stato connessione",
    tools: pill(...(testStates[settings.lastTestStatus ?? ""] ?? (["amber", "mai testata"] as const))),
    content: panelBody(html`
      ${facts(html`
        ${renderInfoField("Casella", emailAddress)}
        ${renderInfoField("Password", passwordStored ? "salvata nell'archivio cifrato" : "da inserire")}
        ${renderInfoField("IMAP", address(imapHost, imapPort))}
        ${renderInfoField("SMTP", address(smtpHost, smtpPort))}
        ${renderInfoField("Ultimo test", moment(lastTestAt))}
        ${renderInfoField("Ultima sincronizzazione", moment(lastSyncAt))}`)}
      ${
        test &&
        html`
          <section id="pec-test-result" class="notice ${test.ok ? "success" : "danger"}" role="status">
            <p><strong>${test.ok ? "Connessione riuscita" : "Connessione da verificare"}</strong><br>${test.message}</p>
          </section>`
      }
      <div class="actions">
        <button type="button" class="button" data-action="test-pec">Test connessione</button>
        <button type="button" class="button" data-action="sync-pec">Sincronizza inbox</button>
      </div>`),
  });
}

interface Group {
  title: string;
  messages: PecMessage[];
  tones: [some: Tone, none: Tone];
  some: string;
  none: string;
}

function renderPecControlPanel(messages: PecMessage[], settings: PecMailboxSettings | undefined): Markup {
  const critical = messages.filter(isCriticalPecMessage);
  const unlinked = messages.filter((message) => isPecReceipt(message) && !isLinked(message));
  const unread = messages.filter(isUnread);
  const groups: Group[] = [
    {
      title: "Scarti o mancate consegne",
      messages: critical,
      tones: ["red", "green"],
      some: "Apri i messaggi critici e verifica fattura/stato SDI.",
      none: "Nessuno scarto PEC rilevato.",
    },
    {
      title: "Ricevute non collegate",
      messages: unlinked,
      tones: ["amber", "green"],
      some: "Serve collegare o verificare manualmente la ricevuta.",
      none: "Le ricevute riconosciute sono collegate.",
    },
    {
      title: "Ricevute collegate",
      messages: messages.filter((message) => message.receiptType && isLinked(message)),
      tones: ["green", "amber"],
      some: "Tracciabilita documento-ricevuta presente.",
      none: "Non risultano ricevute collegate a fatture.",
    },
    {
      title: "Da leggere",
      messages: unread,
      tones: ["blue", "green"],
      some: "Messaggi nuovi da aprire o archiviare.",
      none: "Inbox operativa senza messaggi aperti.",
    },
    {
      title: "Allegati rilevati",
      messages: messages.filter(({ hasAttachments }) => hasAttachments),
      tones: ["blue", "amber"],
      some: "Controlla XML/PDF ricevuti e documenti fiscali.",
      none: "Nessun allegato riconosciuto negli header recenti.",
    },
  ];
  const urgency = critical.length > 0 ? "red" : unlinked.length > 0 ? "amber" : "green";
  return panel({
    title: "Controllo PEC",
    description: "Priorita automatiche su scarti, mancate consegne, ricevute non collegate e allegati.",
    tools: pill(urgency, `${critical.length + unlinked.length} da gestire`),
    content: panelBody(html`
      <div class="kpis">
        ${groups.map((group) => {
          const found = group.messages.length > 0;
          const tone = group.tones[found ? 0 : 1];
          return renderAccountingActionCard(
            group.title,
            String(group.messages.length),
            found ? group.some : group.none,
            tone,
          );
        })}
      </div>
      ${facts(html`
        ${renderInfoField("Ultima sincronizzazione", moment(settings?.lastSyncAt) ?? "mai eseguita")}
        ${renderInfoField(
          "Ultimo test",
          settings?.lastTestAt
            ? `${formatDateTime(settings.lastTestAt)} - ${testStates[settings.lastTestStatus ?? ""]?.[1] ?? "-"}`
            : "non eseguito",
        )}
        ${renderInfoField("Azione consigliata", recommendedAction(critical, unlinked, unread))}`)}`),
  });
}

function recommendedAction(critical: PecMessage[], unlinked: PecMessage[], unread: PecMessage[]): string {
  if (critical.length > 0) return "Apri subito scarti e mancate consegne.";
  if (unlinked.length > 0) return "Collega le ricevute non abbinate.";
  if (unread.length > 0) return "Leggi o archivia i messaggi nuovi.";
  return "Mantieni sincronizzazione periodica.";
}

const messageTones: Record<PecMessage["status"], Tone> = {
  attenzione: "amber",
  collegata: "green",
  da_leggere: "blue",
};

function renderInbox(messages: PecMessage[]): Markup {
  return panel({
    title: "Inbox e ricevute PEC",
    description: "Messaggi PEC, ricevute di accettazione/consegna e allegati collegati all'azienda selezionata.",
    tools: pill(messages.length > 0 ? "blue" : "amber", counted(messages.length, "messaggio", "messaggi")),
    content: table({
      label: "Messaggi PEC",
      columns: [
        { title: "Data", kind: "fit", cell: ({ receivedAt }) => formatDateTime(receivedAt) },
        { title: "Mittente", cell: ({ from }) => from },
        { title: "Oggetto", cell: ({ subject }) => subject },
        { title: "Tipo", kind: "fit", cell: ({ receiptType, direction }) => humanizeCode(receiptType ?? direction) },
        { title: "Stato", kind: "fit", cell: ({ status }) => pill(messageTones[status], humanizeCode(status)) },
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

// One message

export function renderPecMessage(id: string): Detail | undefined {
  const message = recordById(appState.pecMessages, id);
  if (!message) return undefined;
  const { status, subject, receiptType, attachmentNames, hasAttachments } = message;
  const invoice = recordById(appState.invoices, message.linkedInvoiceId);
  return {
    title: `PEC - ${subject}`,
    body: html`
      <div>${pill(messageTones[status], humanizeCode(status))}</div>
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
          invoice && `${invoice.number}/${invoice.year} - ${formatEuro(invoice.totale)}`,
        )}`)}
      <div class="actions">
        ${
          invoice &&
          html`
            <button type="button" class="button primary" data-detail="invoice-document" data-id="${invoice.id}">
              Apri fattura
            </button>`
        }
        ${!isStudioOnlyUser() && html`<button type="button" class="button" data-view="pec">Torna alla PEC</button>`}
        ${canOpenView("ai") && html`<button type="button" class="button" data-view="ai">Chiedi all'AI</button>`}
      </div>`,
  };
}
