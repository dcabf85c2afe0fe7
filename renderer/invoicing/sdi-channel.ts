/*
 * Shows the channel through which invoices reach the exchange system, together with its log, and
 * saves changes to its settings. The view offers either a form or, when the settings name who
 * alone may change them, a read-only summary. submitSdiProvider reads the form's fields by name,
 * sends the command and reloads appState. The log appears in two forms, as a sortable table here
 * and as a plain list for one document, and both label operations through operationLabel.
 */
import type { SdiLogEntry, SdiProviderSettings } from "../../shared/contracts";
import { formatDateTime } from "../../shared/format";
import { invoiceLink } from "../records/invoices";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { changesTo, showSaved, typedTexts } from "../shell/forms";
import { list } from "../shell/lists";
import { loadAppData } from "../shell/loader";
import { canOpenView } from "../shell/views";
import {
  type Column,
  checkbox,
  chosen,
  emptyState,
  facts,
  field,
  folded,
  formFoot,
  options,
  panel,
  panelBody,
  pill,
  renderInfoField,
} from "../ui/components";
import { html, type Markup } from "../ui/html";

// The installation's channel to the exchange system, and what happened on it.

const modes: Record<SdiProviderSettings["mode"], string> = {
  "api-provider": "Provider API",
  pec: "PEC automatizzata",
  manuale: "Solo fallback XML",
};

export function renderSdiChannelView(): Markup {
  const { sdiProvider, sdiLogs } = appState;
  // Enabled isn't enough: in mode "manuale" nothing is sent automatically. Missing settings count
  // as inactive too, which shows the amber pill and leaves the channel panel open.
  const active = sdiProvider?.enabled && sdiProvider.mode !== "manuale";
  return html`
    ${panel({
      title: "Ricevute e notifiche",
      tools: html`
        ${pill("blue", "In attesa provider")}
        ${active ? pill("green", "Provider attivo") : pill("amber", "Da configurare")}
        <button type="button" class="button small" data-action="unfold" data-id="sdi-channel">Canale</button>`,
      content: list<SdiLogEntry>({
        id: "sdi-log",
        label: "Ricevute e notifiche",
        rows: sdiLogs,
        key: ({ id }) => id,
        columns: logColumns,
        empty: emptyState({
          title: "Nessuna notifica",
          text: "Qui compaiono XML generati, invii in coda e documenti importati.",
        }),
      }),
    })}
    ${folded({
      id: "sdi-channel",
      title: "Invio SDI",
      open: !active,
      content: panelBody(html`
        ${sdiProvider?.changedOnlyBy ? renderChannel(sdiProvider, sdiProvider.changedOnlyBy) : renderChannelForm(sdiProvider)}
        ${facts(html`
          ${renderInfoField("Ultima sincronizzazione", sdiProvider?.lastSyncAt && formatDateTime(sdiProvider.lastSyncAt))}
          ${renderInfoField("Fallback", "Generazione XML senza invio")}`)}`),
    })}`;
}

/**
 * Where a column has an order, it is given apart from the cell, because the cell may show
 * something else than the value to sort by.
 */
const logColumns: Column<SdiLogEntry>[] = [
  {
    title: "Data",
    kind: "fit",
    cell: ({ occurredAt }) => formatDateTime(occurredAt),
    // Sorts by the raw value rather than by the formatted text, whose order needn't follow time.
    order: ({ occurredAt }) => occurredAt,
  },
  { title: "Operazione", kind: "fit", cell: operationLabel, order: operationLabel },
  {
    title: "Documento",
    kind: "fit",
    cell: ({ invoiceId }) => {
      const invoice = recordById(appState.invoices, invoiceId);
      // An entry needn't concern a document, and its document may not be loaded; the cell then
      // stays without a link.
      return invoice && invoiceLink(invoice);
    },
  },
  { title: "Messaggio", cell: ({ message }) => message },
  {
    title: "Esito",
    kind: "fit",
    // Only "warn" is amber; any other level reads as ok.
    cell: ({ level }) => (level === "warn" ? pill("amber", "da verificare") : pill("green", "ok")),
    order: ({ level }) => level,
  },
];

/** The channel as whoever has to ask for its change sees it. */
function renderChannel(settings: SdiProviderSettings, managers: string[]): Markup {
  // The mere presence of changedOnlyBy leads here, even if the list is empty, as an empty array is
  // truthy. That is why the names are added to the sentence only when there are some.
  const { enabled, mode, providerName, apiBaseUrl, pecAddress } = settings;
  return html`
    <p>
      Questo canale serve tutte le aziende dell'installazione, percio lo cambia solo chi la gestisce${managers.length > 0 && `: ${managers.join(", ")}`}.
      ${canOpenView("support") && html`<button type="button" class="link-button" data-view="support">Chiedi una modifica</button>`}
    </p>
    ${facts(html`
      ${renderInfoField("Invio automatico", enabled ? "Si" : "No")}
      ${renderInfoField("Canale", modes[mode])}
      ${renderInfoField("Intermediario", providerName)}
      ${renderInfoField("Endpoint", apiBaseUrl)}
      ${renderInfoField("PEC", pecAddress)}`)}`;
}

/**
 * Without saved settings the fields start from an empty object. The form asks only whether
 * credentials are configured and has no field for the credentials themselves. Field names have to
 * match those read in submitSdiProvider.
 */
function renderChannelForm(settings: Partial<SdiProviderSettings> = {}): Markup {
  return html`
    <form id="sdi-provider" class="form" data-form="sdi-provider">
      ${checkbox("enabled", "Abilita invio automatico", settings.enabled)}
      <div class="fields">
        ${field({ label: "Canale" }, html`<select name="mode">${options(modes, settings.mode)}</select>`)}
        ${field(
          { label: "Intermediario" },
          html`<input name="providerName" placeholder="Intermediario/provider SDI" value="${settings.providerName}">`,
        )}
        ${field(
          { label: "Endpoint", whole: true },
          html`<input name="apiBaseUrl" placeholder="Endpoint API invio/ricevute" value="${settings.apiBaseUrl}">`,
        )}
        ${field(
          { label: "PEC" },
          html`<input name="pecAddress" type="email" placeholder="PEC canale autorizzato" value="${settings.pecAddress}">`,
        )}
      </div>
      ${checkbox("apiKeyStored", "Credenziali provider configurate", settings.apiKeyStored)}
      ${formFoot("Salva canale SDI")}
    </form>`;
}

/**
 * Read only when a label is asked for, so it can stand below logColumns, which already refers to
 * operationLabel.
 */
const operations: Record<string, string> = {
  provider: "Canale",
  dispatch: "Invio",
  waiting: "In attesa",
  xml: "XML",
  import: "Import",
  outcome: "Esito",
};

function operationLabel({ operation }: SdiLogEntry): string {
  // A code without a label is shown as it is, so a new kind of operation still appears in the log.
  return operations[operation] ?? operation;
}

/** What happened to one document, in the order given. */
export function renderSdiLog(entries: SdiLogEntry[]): Markup {
  // Nothing is sorted or filtered here, so the caller decides the order; an empty array gives an
  // empty list without the message that the table has.
  return html`
    <ul class="events">
      ${entries.map(
        (entry) => html`
          <li data-key="${entry.id}">
            <span class="dot ${entry.level === "warn" && "amber"}" aria-hidden="true"></span>
            <strong>${operationLabel(entry)}</strong>
            <time>${formatDateTime(entry.occurredAt)}</time>
            <p>${entry.message}</p>
          </li>`,
      )}
    </ul>`;
}

export async function submitSdiProvider(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  // A mode that chosen doesn't yield falls back to "manuale", the one that sends nothing by
  // itself.
  const mode = chosen(modes, text("mode")) ?? "manuale";
  // Manual mode overrides the checkbox: "manuale" with the box ticked is stored as enabled false,
  // in line with the rule by which the view calls a channel active. The checkboxes arrive as
  // texts, hence Boolean.
  const settings = {
    enabled: mode !== "manuale" && Boolean(text("enabled")),
    mode,
    providerName: text("providerName"),
    apiBaseUrl: text("apiBaseUrl"),
    pecAddress: text("pecAddress"),
    apiKeyStored: Boolean(text("apiKeyStored")),
  };
  // Has to run before the reload, since the typed settings are set against those now in appState.
  // If the command fails, neither the reload nor the notice follows.
  await telvara.command("sdi.updateProvider", changesTo(appState.sdiProvider, settings));
  await loadAppData();
  showSaved(form);
  appState.notice = "Canale SDI salvato.";
}
