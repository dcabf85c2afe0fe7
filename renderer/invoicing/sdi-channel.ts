import type { SdiLogEntry, SdiProviderSettings } from "../../shared/contracts";
import { formatDateTime } from "../../shared/format";
import { invoiceLink } from "../records/invoices";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { typedTexts } from "../shell/forms";
import { loadAppData } from "../shell/loader";
import { longList } from "../shell/long-list";
import {
  checkbox,
  chosen,
  emptyState,
  facts,
  field,
  formFoot,
  options,
  panel,
  panelBody,
  pill,
  renderInfoField,
} from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";

// The installation's channel to the exchange system, and what happened on it.

const modes: Record<SdiProviderSettings["mode"], string> = {
  "api-provider": "Provider API",
  pec: "PEC automatizzata",
  manuale: "Solo fallback XML",
};

export function renderSdiChannelView(): Markup {
  const { sdiProvider, sdiLogs } = appState;
  const active = sdiProvider?.enabled && sdiProvider.mode !== "manuale";
  return html`
    <div class="grid">
      ${panel({
        title: "Invio SDI",
        tools: active ? pill("green", "Provider attivo") : pill("amber", "Da configurare"),
        content: panelBody(html`
          ${renderChannelForm(sdiProvider)}
          ${facts(html`
            ${renderInfoField("Ultima sincronizzazione", sdiProvider?.lastSyncAt && formatDateTime(sdiProvider.lastSyncAt))}
            ${renderInfoField("Fallback", "Generazione XML senza invio")}`)}`),
      })}
      ${panel({
        title: "Ricevute e notifiche",
        tools: pill("amber", "In attesa provider"),
        content:
          sdiLogs.length > 0
            ? panelBody(longList("sdi-log", sdiLogs, (entries) => renderSdiLog(entries, concernedInvoice)))
            : emptyState({
                title: "Nessuna notifica",
                text: "Qui compaiono XML generati, invii in coda e documenti importati.",
              }),
      })}
    </div>`;
}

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
          html`<input name="pecAddress" placeholder="PEC canale autorizzato" value="${settings.pecAddress}">`,
        )}
      </div>
      ${checkbox("apiKeyStored", "Credenziali provider configurate", settings.apiKeyStored)}
      ${formFoot("Salva canale SDI")}
    </form>`;
}

const operations: Record<string, string> = {
  provider: "Canale",
  dispatch: "Invio",
  waiting: "In attesa",
  xml: "XML",
  import: "Import",
};

function concernedInvoice({ invoiceId }: SdiLogEntry): Content {
  const invoice = recordById(appState.invoices, invoiceId);
  return invoice && invoiceLink(invoice);
}

/** Events of the exchange system, in the order given; `about` tells what each of them concerns. */
export function renderSdiLog(entries: SdiLogEntry[], about?: (entry: SdiLogEntry) => Content): Markup {
  return html`
    <ul class="events">
      ${entries.map((entry) => {
        const { id, level, operation, message, occurredAt } = entry;
        return html`
          <li data-key="${id}">
            <span class="dot ${level === "warn" && "amber"}" aria-hidden="true"></span>
            <span><strong>${operations[operation] ?? operation}</strong> ${about?.(entry)}</span>
            <time>${formatDateTime(occurredAt)}</time>
            <p>${message}</p>
          </li>`;
      })}
    </ul>`;
}

export async function submitSdiProvider(form: HTMLFormElement): Promise<void> {
  const fields = new FormData(form);
  const text = typedTexts(form);
  const mode = chosen(modes, text("mode")) ?? "manuale";
  await telvara.command("sdi.updateProvider", {
    enabled: mode !== "manuale" && fields.has("enabled"),
    mode,
    providerName: text("providerName"),
    apiBaseUrl: text("apiBaseUrl"),
    pecAddress: text("pecAddress"),
    apiKeyStored: fields.has("apiKeyStored"),
    lastSyncAt: appState.sdiProvider?.lastSyncAt,
  });
  appState.notice = "Canale SDI salvato.";
  await loadAppData();
  form.reset();
}
