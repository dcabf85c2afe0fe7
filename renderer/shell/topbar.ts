import type { Company } from "../../shared/contracts";
import { formatLocalIsoDate, monthLabel } from "../../shared/dates";
import {
  canEditCompanyData,
  canManageInvoices,
  canUseCash,
  isModuleEnabled,
  isStudioOnlyUser,
  visibleCompanies,
} from "../records/access";
import { appState } from "../records/state";
import { searchBox } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { icon } from "../ui/icons";
import { missingRequiredSetupItems, needsCompanySetup } from "./company-setup";
import { canOpenModal } from "./modals";
import { buildOperationalNotifications } from "./notifications";
import { registry } from "./registry";
import { canOpenView, viewDescription, viewGroup, viewTitle } from "./views";

/**
 * Whether this user has a company to complete now: his own before anything else, that of others where he looks at it.
 */
function canCompleteCompany(company: Company | undefined): boolean {
  if (!needsCompanySetup() && appState.view !== "companies") return false;
  return canEditCompanyData() && missingRequiredSetupItems(company).length > 0;
}

/** The one thing to do next, by view. The first that applies and that an area offers is shown. */
function renderPrimaryAction(): Content {
  const { view, session, dataLoaded } = appState;
  if (!dataLoaded) return undefined;
  const [company] = visibleCompanies();
  const newInvoice =
    !needsCompanySetup() &&
    canManageInvoices() &&
    canOpenModal("invoice") &&
    html`<button type="button" class="button primary" data-modal="invoice" data-invoice-type="TD01">+ Nuova fattura</button>`;
  const choices = [
    canCompleteCompany(company) &&
      canOpenModal("company") &&
      html`<button type="button" class="button primary" data-modal="company" ${company && html`data-company-id="${company.id}"`}>Completa azienda</button>`,
    view === "invoices" && newInvoice,
    view === "cash" &&
      canUseCash() &&
      canOpenModal("cashDocument") &&
      html`<button type="button" class="button primary" data-modal="cashDocument" data-cash-document-type="f24">+ Nuovo F24</button>`,
    view === "tasks" &&
      canOpenModal("kanbanCard") &&
      html`<button type="button" class="button primary" data-modal="kanbanCard">+ Nuova scheda</button>`,
    view === "pec" &&
      "test-pec" in registry.actions &&
      html`<button type="button" class="button primary" data-action="test-pec">Test connessione</button>`,
    view === "platform" &&
      session?.scope === "platform" &&
      canOpenModal("company") &&
      html`<button type="button" class="button primary" data-modal="company">+ Nuova azienda</button>`,
    !isStudioOnlyUser() && newInvoice,
    isModuleEnabled("ai") &&
      canOpenView("ai") &&
      html`<button type="button" class="button" data-view="ai">Apri Kelvo</button>`,
  ];
  return choices.find(Boolean);
}

function renderBell(): Markup {
  const count = buildOperationalNotifications().length;
  const label = count > 0 ? `Notifiche operative: ${count}` : "Notifiche operative";
  return html`
    <button
      type="button"
      class="icon-button"
      data-action="toggle-notifications"
      title="Notifiche operative"
      aria-label="${label}"
      aria-expanded="${String(appState.notificationOpen)}"
    >
      ${icon("bell")}${count > 0 && html`<span class="badge red" aria-hidden="true">${count}</span>`}
    </button>`;
}

export function renderTopbar(): Markup {
  const { view, viewHistory, globalSearch, uiTheme, busy, session } = appState;
  const dark = uiTheme === "dark";
  const theme = dark ? "Passa alla visuale chiara" : "Passa alla visuale scura";
  return html`
    <header id="topbar" class="topbar">
      <div class="topbar-row">
        <button
          type="button"
          class="icon-button"
          data-action="navigate-back"
          aria-label="Torna alla pagina precedente"
          title="Indietro"
          ${viewHistory.length === 0 && "disabled"}
        >
          ${icon("arrow-left")}
        </button>
        <nav class="breadcrumb" aria-label="Percorso">
          <span>${viewGroup(view)}</span><span aria-hidden="true">›</span><span aria-current="page">${viewTitle(view)}</span>
        </nav>
        ${searchBox(
          "Ricerca globale",
          html`id="global-search" data-global-search value="${globalSearch}"`,
          "Cerca fatture, fornitori, F24, PEC, attivita...",
        )}
        <div class="topbar-tools">
          <span class="period">${monthLabel(formatLocalIsoDate(new Date()))}</span>
          <span class="pill ${busy ? "amber" : "green"}" role="status">${busy ? "Sincronizzo" : "Pronto"}</span>
          <button type="button" class="icon-button" data-action="toggle-theme" title="${theme}" aria-label="${theme}">
            ${icon(dark ? "sun" : "moon")}
          </button>
          ${
            "open-tutorial" in registry.actions &&
            html`
              <button
                type="button"
                class="icon-button"
                data-action="open-tutorial"
                title="Apri tutorial guidato"
                aria-label="Apri tutorial guidato"
              >
                ${icon("circle-question-mark")}
              </button>`
          }
          ${renderBell()}
          <span class="avatar" role="img" title="Profilo attivo: ${session?.fullName}" aria-label="Profilo attivo">
            ${icon("user-round")}
          </span>
        </div>
      </div>
      <div class="topbar-row">
        <div class="heading">
          <h1>${viewTitle(view)}</h1>
          <p>${viewDescription(view)}</p>
        </div>
        ${isStudioOnlyUser() && registry.places.clientSelector?.()}
        ${renderPrimaryAction()}
      </div>
    </header>`;
}
