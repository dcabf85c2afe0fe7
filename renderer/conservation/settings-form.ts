/*
 * Renders, saves and tests the settings of the preservation service of one company. The form is
 * filled from the stored settings, alignProvider keeps its fields in step with the kind of
 * provider, and saving and testing are separate commands, each followed by a reload. The result of
 * the last test comes back with the settings and is shown below the form.
 */
import type { ConservationSettings } from "../../shared/contracts";
import { formatDateTime } from "../../shared/format";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { showSaved, typedTexts } from "../shell/forms";
import { loadAppData } from "../shell/loader";
import { checkbox, chosen, field, folded, formFoot, options, panelBody } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";

// The service that preserves a company's invoices.

const providers: Record<ConservationSettings["providerType"], string> = {
  agenzia_entrate: "Accordo Agenzia delle Entrate",
  esterno: "Conservatore esterno",
};

/**
 * Filled in as the service's name when the agency is chosen; the choice itself carries a longer
 * label in providers.
 */
const agency = "Agenzia delle Entrate";

/** Documents can be handed over. */
export function isActive({ enabled, agreementConfirmed }: ConservationSettings): boolean {
  // Both are needed: a connection switched on without a confirmed agreement is still inactive, and
  // the buttons for sending documents stay disabled.
  return enabled && agreementConfirmed;
}

/** Set up once: it is open until that is done. */
export function renderServiceSettings(settings: ConservationSettings): Markup {
  // The id matches the one on the "Configura servizio" button above the document list, which
  // unfolds this panel. An active service that has not been tested starts folded; one whose last
  // test failed starts open.
  return folded({
    id: `conservation-${settings.companyId}`,
    title: "Configurazione servizio",
    description: settings.providerName || "Servizio da configurare",
    open: !isActive(settings) || settings.lastTestStatus === "failure",
    content: panelBody(html`
      <div class="notice">
        <p>
          <strong>Backup e conservazione hanno finalita diverse.</strong>
          Il backup locale protegge i dati operativi, ma non sostituisce la conservazione elettronica a norma affidata al servizio attivato.
        </p>
      </div>
      ${renderForm(settings)}
      ${renderTestResult(settings)}`),
  });
}

function renderForm(settings: ConservationSettings): Markup {
  const { companyId, enabled, providerType, providerName, endpoint, apiKeyStored, agreementConfirmed } = settings;
  // The form learns only whether a key is stored, not the key, so the field starts empty and the
  // placeholder has to tell what leaving it empty means.
  const keyHint = apiKeyStored
    ? "Chiave gia salvata - lascia vuoto per mantenerla"
    : "Inserisci la chiave del provider";
  // The company's id travels inside the form, so saving concerns the company the form was drawn
  // for, whatever is selected in the app state by then.
  return html`
    <form id="conservation-settings-${companyId}" class="form" data-form="conservation-settings">
      <input type="hidden" name="companyId" value="${companyId}">
      ${checkbox("enabled", "Attiva il collegamento per questa azienda", enabled)}
      ${checkbox("agreementConfirmed", "Confermo che l'accordo o contratto di conservazione e attivo", agreementConfirmed)}
      <div class="fields">
        ${field({ label: "Modalita", width: "wide" }, html`<select name="providerType">${options(providers, providerType)}</select>`)}
        ${field({ label: "Nome servizio", width: "wide" }, html`<input name="providerName" required value="${providerName}">`)}
        ${field(
          { label: "Endpoint provider esterno", width: "wide" },
          html`<input name="endpoint" type="url" placeholder="https://conservazione.example/api" value="${endpoint}">`,
        )}
        ${field(
          { label: "Chiave API", width: "wide" },
          html`<input name="apiKey" type="password" autocomplete="new-password" placeholder="${keyHint}">`,
        )}
      </div>
      ${formFoot(
        "Salva configurazione",
        html`<button type="button" class="button" data-action="conservation-test" data-id="${companyId}">Testa servizio</button>`,
      )}
    </form>`;
}

/** Only an external provider has an address and a key. */
export function alignProvider(form: HTMLFormElement, changed?: string): void {
  // The type argument gives access to the value, though providerType is a select. The names must
  // exist in the form: a missing one yields null, and the next access throws.
  const input = (name: string) => form.querySelector<HTMLInputElement>(`[name="${name}"]`)!;
  const isExternal = input("providerType").value === "esterno";
  // Hides the whole field with its label but leaves the value, so switching to the agency and back
  // does not lose a typed address.
  for (const name of ["endpoint", "apiKey"]) input(name).closest<HTMLElement>(".field")!.hidden = !isExternal;
  // Only a real change of provider touches the name; any other refresh leaves it as typed. Going
  // external empties it, and since it is required, the new service has to be named before saving.
  if (changed === "providerType") input("providerName").value = isExternal ? "" : agency;
}

function renderTestResult({ lastTestStatus, lastTestMessage, lastTestAt }: ConservationSettings): Markup {
  // The message decides whether there is anything to show; a status alone displays nothing. With a
  // message, anything but "success" is drawn as a problem.
  if (!lastTestMessage) return nothing;
  const passed = lastTestStatus === "success";
  return html`
    <div class="notice ${!passed && "danger"}">
      <p>
        <strong>${passed ? "Ultimo controllo riuscito" : "Controllo da correggere"}</strong>
        ${lastTestMessage} ${lastTestAt && html`<span class="muted">${formatDateTime(lastTestAt)}</span>`}
      </p>
    </div>`;
}

export async function submitConservationSettings(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  const companyId = text("companyId");
  if (!companyId) throw new Error("Azienda non disponibile per la configurazione della conservazione.");
  // An unknown provider type falls back to the agency. Empty address and key go out as undefined
  // rather than as empty text; for the key this is the case the placeholder describes as keeping
  // the stored one.
  await telvara.command("conservation.updateSettings", {
    companyId,
    enabled: Boolean(text("enabled")),
    providerType: chosen(providers, text("providerType")) ?? "agenzia_entrate",
    providerName: text("providerName"),
    endpoint: text("endpoint") || undefined,
    apiKey: text("apiKey") || undefined,
    agreementConfirmed: Boolean(text("agreementConfirmed")),
  });
  appState.notice = "Configurazione della conservazione salvata. Esegui il test prima di inviare i documenti.";
  await loadAppData();
  showSaved(form);
}

export async function testService(companyId: string): Promise<void> {
  // Only the company's id is sent, so changes typed into the form but not yet saved take no part
  // in the test.
  const { lastTestStatus, lastTestMessage } = await telvara.command("conservation.testConnection", { companyId });
  // Reloading before the failure is thrown lets the panel show the new test result next to the
  // error message.
  await loadAppData();
  const message = lastTestMessage ?? "Controllo del servizio di conservazione completato.";
  // Only "failure" raises an error; any other status ends in a notice, with a general text when
  // the service gave no message.
  if (lastTestStatus === "failure") throw new Error(message);
  appState.notice = message;
}
