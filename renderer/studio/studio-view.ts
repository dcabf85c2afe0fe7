/*
 * Draws the studio workspace: a head for the chosen client or for the whole studio, a bar of tabs
 * with counts, and the content of the current tab. The table studioTabs ties each tab id to its
 * texts, its count and its renderer, and the rest of the code reads from it. Which tab and which
 * client are shown lives in appState; openStudioTab and openStudio change it, and renderStudioView
 * reads it afresh on each drawing. A tab that cannot be drawn yet is replaced by a substitute,
 * while head and bar stay.
 */
import type { ClientDossier } from "../../shared/contracts";
import { isStudioOnlyUser, visibleCompanies } from "../records/access";
import { appState, ifLoaded } from "../records/state";
import type { StudioTab } from "../records/state/studio";
import { drawSafely } from "../shell/guidance";
import { mayLeaveView } from "../shell/leaving";
import { loadAppData } from "../shell/loader";
import { endModal } from "../shell/modals";
import type { Arguments, Detail } from "../shell/registry";
import { actionLine, emptyState, panel, tabs, type ViewTab } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";
import { renderPerimeterChoice, turnToAll, turnToClient } from "./client-choice";
import { renderClientsTab } from "./clients";
import { renderDocumentsTab } from "./documents";
import { pressingCases, studioClient, studioDossiers, total } from "./perimeter";
import { renderPracticesTab } from "./practices";
import { renderReportsTab } from "./reports";
import { renderTaxTab } from "./tax";
import { renderTeamTab } from "./team";
import { renderTodayTab } from "./today";
import { renderVatClosingTab } from "./vat-closing";

/**
 * The count is a function and not a number, so that it is taken at each drawing from the dossiers
 * of that moment.
 */
interface Tab {
  label: string;
  description: string;
  /** What waits there. */
  count: (dossiers: ClientDossier[]) => number;
  render: () => ViewTab;
}

/** Each tab is a file of its own. */
const studioTabs: Record<StudioTab, Tab> = {
  today: {
    label: "Oggi",
    description: "Priorita e urgenze",
    // Counts cases rather than dossiers, so the argument is left unused.
    count: () => pressingCases().length,
    render: renderTodayTab,
  },
  clients: {
    label: "Clienti",
    description: "Portafoglio e dossier",
    count: () => visibleCompanies().length,
    render: renderClientsTab,
  },
  practices: {
    label: "Pratiche",
    description: "Lavorazioni e responsabilita",
    count: (dossiers) => total(dossiers, ({ openCards }) => openCards),
    render: renderPracticesTab,
  },
  documents: {
    label: "Documenti",
    description: "Coda di revisione",
    // Adds two kinds of work: 4 reviews and 3 open requests in a dossier put 7 towards the badge.
    count: (dossiers) => total(dossiers, ({ reviews, openRequests }) => reviews + openRequests),
    render: renderDocumentsTab,
  },
  tax: {
    label: "Scadenze e F24",
    description: "Adempimenti e quietanze",
    // The calendar holds the whole year: what is late or due within a week says something.
    count: (dossiers) => total(dossiers, ({ overdueDeadlines, due7 }) => overdueDeadlines + due7),
    render: renderTaxTab,
  },
  vat_closing: {
    label: "IVA e chiusure",
    description: "Periodi e controlli",
    count: (dossiers) => total(dossiers, ({ openClosures }) => openClosures),
    render: renderVatClosingTab,
  },
  reports: {
    label: "Report",
    description: "Bozze e consegne",
    count: (dossiers) => total(dossiers, ({ openClosures }) => openClosures),
    render: renderReportsTab,
  },
  team: {
    label: "Team",
    description: "Carichi e assegnazioni",
    count: (dossiers) => total(dossiers, ({ workItems, openCards }) => workItems + openCards),
    render: renderTeamTab,
  },
};

/**
 * Object.keys keeps the order of declaration, so moving an entry in studioTabs moves its tab in
 * the bar.
 */
const tabIds = Object.keys(studioTabs) as StudioTab[];

/**
 * The question comes first: if the view may not be left, the dialog, the tab and the messages all
 * stay as they are. The cast checks nothing, so the name has to be a key of studioTabs, or the
 * next drawing finds no entry for it.
 */
export async function openStudioTab(tab: string): Promise<void> {
  if (!(await mayLeaveView())) return;
  endModal();
  // As with a view, what was said about one tab is no word on the next.
  Object.assign(appState, { studioWorkspaceTab: tab as StudioTab, notice: undefined, error: undefined });
}

/** Each tab is scrolled by itself, for each client. */
export function studioPlace(): string {
  // The three parts make one key, with "all" standing for no chosen client, as in "clients all
  // overview". A change in any part gives another place.
  const { studioWorkspaceTab, studioDossierTab } = appState;
  return [studioWorkspaceTab, studioClient()?.id ?? "all", studioDossierTab].join(" ");
}

/** A link may name a tab, how it lists its cards, or a client. The guided tour wants to see a dossier, whosever it is, or all clients. */
export function openStudio({ tab, layout, companyId, dossier }: Arguments): void {
  // Set before the client is dealt with. A link that names both a tab and a client therefore ends
  // on the client's dossier, because the turn to him asks for the "clients" tab.
  if (tab) appState.studioWorkspaceTab = tab as StudioTab;
  if (layout) appState.studioPracticeLayout = layout as typeof appState.studioPracticeLayout;
  // Keeps the client already chosen, otherwise takes the first one visible. Without any visible
  // company it stays undefined and no turn takes place.
  const anyone = dossier === "open" ? (studioClient() ?? visibleCompanies()[0]) : undefined;
  // A client named in the link wins over the one picked for the tour.
  const client = companyId ?? anyone?.id;
  // Whoever has searched for a client has found him.
  if (companyId) appState.globalSearch = "";
  if (client) turnToClient(client, { studioWorkspaceTab: "clients", studioDossierTab: "overview" });
  else if (dossier === "closed") turnToAll({ studioWorkspaceTab: "clients" });
  // A link that names only a tab or a layout changes the display and loads nothing. The load is
  // not awaited, so the caller goes on at once.
  if (client || dossier) void loadAppData({ sync: false, silent: true });
}

export function renderPlatformRole(): Detail {
  return {
    title: "Ruolo della piattaforma",
    body: html`
      <p>
        Area Commercialista aiuta lo Studio a controllare documenti, attivita, scadenze, F24, IVA, incassi, pagamenti, report e anomalie delle aziende collegate. Non sostituisce automaticamente il gestionale contabile di studio: puo essere usata come piattaforma di supporto, verifica e collaborazione operativa.
      </p>`,
  };
}

function renderHead(): Markup {
  const client = studioClient();
  return actionLine({
    title: client?.ragioneSociale ?? "Area Commercialista",
    note: client
      ? `${client.partitaIva ? `P.IVA ${client.partitaIva}` : "Partita IVA non disponibile"}. Dossier operativo e avanzamento del periodo. Periodo attivo ${appState.managementYear}.`
      : "Seleziona un cliente per iniziare a lavorare oppure consulta la panoramica generale dello Studio.",
    actions: html`
      ${!isStudioOnlyUser() && renderPerimeterChoice()}
      ${
        client
          ? html`<button type="button" class="button small" data-studio-all-clients>Tutti i clienti</button>`
          : html`<button type="button" class="button small" data-detail="platform-role" data-id="studio">Ruolo della piattaforma</button>`
      }`,
  });
}

/**
 * The dossiers are read for every tab, even where the count ignores them, so until they are
 * available no tab shows a number. A count of 0 shows none either.
 */
function renderTabName(id: StudioTab): Markup {
  const { label, count } = studioTabs[id];
  const waiting = ifLoaded(() => count(studioDossiers()));
  return html`${label}${waiting !== undefined && waiting > 0 && html` <small>${waiting}</small>`}`;
}

const noClients = emptyState({
  title: "Nessun cliente assegnato allo Studio",
  text: "Le aziende collegate al tuo account compaiono qui con scadenze, documenti e priorita.",
});

/** The other tabs stay within reach while the data of one are still on their way. */
function drawTab({ render }: Tab): ViewTab {
  let tab: ViewTab | undefined;
  const instead = drawSafely(() => {
    tab = render();
    return nothing;
  });
  return tab ?? { content: instead };
}

export function renderStudioView(): Markup {
  const current = appState.studioWorkspaceTab;
  const { label } = studioTabs[current];
  const names = Object.fromEntries(tabIds.map((id) => [id, renderTabName(id)])) as Record<StudioTab, Markup>;
  // Without a visible company the renderer is not called at all; the bar stays and the panel holds
  // the notice.
  const shown = visibleCompanies().length > 0 ? drawTab(studioTabs[current]) : { content: noClients };
  return html`
    ${renderHead()}
    ${shown.above}
    ${panel({
      id: "studio-workspace",
      title: label,
      tabs: tabs(
        "Aree di lavoro dello Studio",
        names,
        current,
        (id) => html`data-studio-tab="${id}" title="${studioTabs[id].description}"`,
      ),
      description: shown.description,
      tools: shown.tools,
      content: shown.content ?? nothing,
    })}
    ${shown.below}`;
}
