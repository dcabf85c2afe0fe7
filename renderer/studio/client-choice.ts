import { isStudioOnlyUser, namedCompanies, visibleCompanies } from "../records/access";
import { companyOfBooks } from "../records/active-client";
import { appState } from "../records/state";
import { mayLeaveView } from "../shell/leaving";
import { loadAppData } from "../shell/loader";
import { navigateToView, recordStudioWorkspaceAudit } from "../shell/navigation";
import type { Arguments } from "../shell/registry";
import { canOpenView, isOneCompanyView } from "../shell/views";
import { filter, options } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { icon } from "../ui/icons";
import { drawnValue } from "../ui/merge";
import { studioClient } from "./perimeter";

// A professional serves many companies and works on one of them at a time.

/** Nothing that was chosen or worked out for one client is shown beside the next. */
function changeClient(companyId: string | undefined, place: Partial<typeof appState>): void {
  Object.assign(appState, {
    studioActiveCompanyId: companyId,
    studioClientVisited: false,
    selectedInvoiceId: undefined,
    lists: {},
    validationResult: undefined,
    ravvedimentoResult: undefined,
    ...place,
  } satisfies Partial<typeof appState>);
}

/** The client's data come with the next load. `place` says where in the studio his user goes on. */
export function turnToClient(companyId: string, place: Partial<typeof appState> = {}): void {
  if (!visibleCompanies().some(({ id }) => id === companyId)) {
    throw new Error("Il cliente selezionato non appartiene alle aziende assegnate a questo account.");
  }
  const { studioActiveCompanyId: previous, studioWorkspaceTab, lists } = appState;
  const studioOverview = studioClient() ? appState.studioOverview : { studioWorkspaceTab, lists };
  changeClient(companyId, { studioOverview, ...place });
  if (previous !== companyId) void recordStudioWorkspaceAudit("clientSelected", companyId, previous, companyId);
}

export async function selectStudioClient(companyId: string, place?: Partial<typeof appState>): Promise<void> {
  turnToClient(companyId, place);
  await loadAppData();
}

/** Back to all clients, where the user had left them. */
export function turnToAll(place: Partial<typeof appState> = {}): void {
  const previous = appState.studioActiveCompanyId;
  if (!previous) return;
  const { studioOverview } = appState;
  changeClient(undefined, { ...studioOverview, studioOverview: undefined, studioDossierTab: "overview", ...place });
  void recordStudioWorkspaceAudit("clientCleared", previous, previous, "nessuno");
}

export async function clearStudioClient(): Promise<void> {
  turnToAll();
  await loadAppData();
}

/** Opens everything about a client in the studio. */
export function openDossier(companyId: string): Promise<void> {
  return selectStudioClient(companyId, { studioWorkspaceTab: "clients", studioDossierTab: "overview" });
}

/** Opens another view for a client. Who comes from the list of all clients finds it again when he comes back. */
export async function openViewForClient(view: string, { companyId, ...data }: Arguments): Promise<void> {
  const isVisit = !studioClient() && view !== "studio";
  const hasClient = isStudioOnlyUser() || view === "studio" || isOneCompanyView(view);
  const changes = companyId !== undefined && hasClient && companyId !== appState.studioActiveCompanyId;
  if (changes) turnToClient(companyId, { studioClientVisited: isVisit });
  navigateToView(view, data);
  if (changes) await loadAppData();
}

/** Whoever comes back to the studio from a visit to one client finds all again. */
export function comeBack(): void {
  void recordStudioWorkspaceAudit("areaOpened");
  if (appState.studioClientVisited) void clearStudioClient();
}

/** The choice of a client in a `<select>`, whose empty option stands for all. */
export async function chooseClient(companyId: string, choice: HTMLElement): Promise<void> {
  if (await mayLeaveView()) return companyId ? selectStudioClient(companyId) : clearStudioClient();
  const select = choice as HTMLSelectElement;
  select.value = drawnValue(select);
}

function clientOptions(none: string, chosen: string | undefined): Markup {
  const clients = namedCompanies();
  return options(none ? [["", none], ...clients] : clients, chosen);
}

/** A professional works on one client in all sections. For others it only says whose books are open. */
export function renderStudioClientSelector(): Markup {
  const client = companyOfBooks();
  const [none, label, reach] = isStudioOnlyUser()
    ? ["Nessun cliente selezionato", "Seleziona il cliente su cui lavorare", "Il contesto vale per tutte le sezioni"]
    : ["", "Seleziona l'azienda su cui lavorare", "Attivita, prima nota, spese, IVA, margini e bilancio sono i suoi"];
  return html`
    <label class="client-selector" title="${client ? `${client.ragioneSociale}. ${reach}` : "Vista generale Studio"}">
      <select id="active-client" data-studio-global-company aria-label="${label}">
        ${clientOptions(none, client?.id)}
      </select>
    </label>`;
}

/** The choice of a client within the studio, for those who have none in the other sections. */
export function renderPerimeterChoice(): Markup {
  const choices = clientOptions("Tutti i clienti assegnati", studioClient()?.id);
  return filter(
    "Perimetro",
    html`<select id="studio-perimeter" data-studio-global-company>${choices}</select>`,
    "named",
  );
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
