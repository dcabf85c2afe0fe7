import { visibleCompanies } from "../records/access";
import { activeStudioCompany } from "../records/active-client";
import { appState } from "../records/state";
import { loadAppData } from "../shell/loader";
import { recordStudioWorkspaceAudit } from "../shell/navigation";
import { canOpenView } from "../shell/views";
import { options } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { icon } from "../ui/icons";

// A professional serves many companies and works on one of them at a time.

/** Nothing that was chosen or worked out for one client is shown beside the next. */
async function changeClient(chosen: Partial<typeof appState>): Promise<void> {
  Object.assign(appState, chosen, {
    selectedInvoiceId: undefined,
    lists: {},
    validationResult: undefined,
    ravvedimentoResult: undefined,
  } satisfies Partial<typeof appState>);
  await loadAppData();
}

export async function selectStudioClient(companyId: string): Promise<void> {
  if (!appState.session?.companyIds.includes(companyId)) {
    throw new Error("Il cliente selezionato non appartiene alle aziende assegnate a questo account.");
  }
  const previous = appState.studioActiveCompanyId;
  await changeClient({
    studioActiveCompanyId: companyId,
    studioCompanyFilterId: companyId,
    kanbanCompanyId: companyId,
  });
  if (previous !== companyId) void recordStudioWorkspaceAudit("clientSelected", companyId, previous, companyId);
}

export async function clearStudioClient(): Promise<void> {
  const previous = appState.studioActiveCompanyId;
  await changeClient({
    studioActiveCompanyId: undefined,
    studioCompanyFilterId: "all",
    kanbanCompanyId: undefined,
    studioDossierTab: "overview",
  });
  if (previous) void recordStudioWorkspaceAudit("clientCleared", previous, previous, "nessuno");
}

export function renderStudioClientSelector(): Markup {
  const client = activeStudioCompany();
  const clients = visibleCompanies().map(({ id, ragioneSociale }): [string, string] => [id, ragioneSociale]);
  return html`
    <label class="client-selector" title="${client ? `${client.ragioneSociale}. Il contesto vale per tutte le sezioni` : "Vista generale Studio"}">
      <span class="sr-only">Cliente attivo</span>
      <select id="active-client" data-studio-global-company aria-label="Seleziona il cliente su cui lavorare">
        ${options([["", "Nessun cliente selezionato"], ...clients], client?.id)}
      </select>
    </label>`;
}

export function renderStudioClientRequired(): Markup {
  return html`
    <div class="empty">
      ${icon("building-2")}
      <span class="eyebrow">Contesto Studio</span>
      <strong>Seleziona un cliente per continuare</strong>
      <p>
        Questa sezione mostra dati di una sola azienda. Scegli il cliente dal selettore in alto per evitare aggregazioni o
        operazioni sul fascicolo sbagliato.
      </p>
      ${
        canOpenView("studio") &&
        html`<button type="button" class="button" data-view="studio">Vai alla panoramica Studio</button>`
      }
    </div>`;
}
