/*
 * Draws the bar at the top of the app from the current state: the way back, the open view's title,
 * a client selector where one is wanted, search, status, tools and one suggested action.
 * renderTopbar puts the pieces together, and hands renderPrimaryAction to ifLoaded instead of
 * calling it itself. The functions read appState, the registry and the access rules at each
 * drawing and keep nothing between two drawings. Buttons carry data attributes and attach no
 * handlers here.
 */
import type { Company } from "../../shared/contracts";
import { localToday, monthLabel } from "../../shared/dates";
import {
  canEditCompanyData,
  canManageInvoices,
  canUseCash,
  isStudioOnlyUser,
  showsSeveralCompanies,
  visibleCompanies,
} from "../records/access";
import { appState, ifLoaded } from "../records/state";
import { iconButton } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { icon } from "../ui/icons";
import { missingRequiredSetupItems, needsCompanySetup } from "./company-setup";
import { canOpenModal } from "./modals";
import { buildOperationalNotifications } from "./notifications";
import { registry } from "./registry";
import { renderGlobalSearch } from "./search";
import { canOpenView, isOneCompanyView, viewDescription, viewGroup, viewTitle, waitsForClient } from "./views";

/**
 * Whether this user has a company to complete now: his own before anything else, that of others where he looks at it.
 */
function canCompleteCompany(company: Company | undefined): boolean {
  // While the setup is still needed the offer follows the user on whichever view is open; after
  // that it appears on the companies view alone.
  if (!needsCompanySetup() && appState.view !== "companies") return false;
  return canEditCompanyData() && missingRequiredSetupItems(company).length > 0;
}

/** The one thing to do next, by view. The first that applies and that an area offers is shown. */
function renderPrimaryAction(): Content {
  const { view, session, dataLoaded } = appState;
  if (!dataLoaded) return undefined;
  // Only the first visible company is considered for completion. With no company this is
  // undefined, and the button is then drawn without data-company-id.
  const [company] = visibleCompanies();
  // Either false or the finished button. It is built once because two entries below use it: the
  // invoices view early in the order, and the general suggestion near its end.
  const newInvoice =
    !needsCompanySetup() &&
    canManageInvoices() &&
    canOpenModal("invoice") &&
    html`<button type="button" class="button primary" data-modal="invoice" data-invoice-type="TD01">+ Nuova fattura</button>`;
  // The order is the priority. On the cash view, someone who may both use cash and manage invoices
  // gets "+ Nuovo F24", because that entry stands before the general invoice one; on the dashboard
  // the same user falls through to "+ Nuova fattura". Moving an entry changes what users see on
  // several views.
  const choices = [
    canCompleteCompany(company) &&
      canOpenModal("company") &&
      html`<button type="button" class="button primary" data-modal="company" ${company && html`data-company-id="${company.id}"`}>Completa azienda</button>`,
    view === "invoices" && !waitsForClient(view) && newInvoice,
    view === "cash" &&
      !waitsForClient(view) &&
      canUseCash() &&
      canOpenModal("cashDocument") &&
      html`<button type="button" class="button primary" data-modal="cashDocument" data-cash-document-type="f24">+ Nuovo F24</button>`,
    view === "tasks" &&
      !waitsForClient(view) &&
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
    view !== "ai" && canOpenView("ai") && html`<button type="button" class="button" data-view="ai">Apri Kelvo</button>`,
  ];
  // An entry whose condition failed is falsy and is skipped; if none is left the result is
  // undefined and no button is drawn.
  return choices.find(Boolean);
}

/**
 * The count is spoken through the label, so the badge is hidden from screen readers and not read
 * twice. At zero both the number and the badge are left out.
 */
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

/** Which month it is, and whether data are on their way. */
function renderStatus(): Markup {
  // Either flag alone is enough to show the bar as busy.
  const busy = appState.busy || appState.loading;
  return html`
    <p class="status">
      <span>${monthLabel(localToday())}</span>
      <strong class="${busy && "busy"}" role="status">${busy ? "Sincronizzo" : "Pronto"}</strong>
    </p>`;
}

/**
 * The client selector is drawn on every view for a user who belongs only to a studio, and for
 * others only if they see several companies and the view shows one at a time. It comes from the
 * registry and may be absent, hence the optional call.
 */
export function renderTopbar(): Markup {
  const { view, viewHistory, uiTheme, session } = appState;
  // The button shows the theme it leads to, not the present one: a sun while the app is dark.
  const dark = uiTheme === "dark";
  // With nothing to go back to the arrow stays in its place, disabled.
  const hasHistory = viewHistory.length > 0;
  // The negative tabindex on the heading lets a script move the focus there without adding a stop
  // for the Tab key.
  return html`
    <header id="topbar" class="topbar">
      ${iconButton("arrow-left", "Torna alla pagina precedente", html`data-action="navigate-back" ${!hasHistory && "disabled"}`)}
      <nav class="breadcrumb" aria-label="Percorso">
        <span>${viewGroup(view)}</span><span aria-hidden="true">›</span>
        <h1 aria-current="page" tabindex="-1" title="${viewDescription(view)}">${viewTitle(view)}</h1>
      </nav>
      ${(isStudioOnlyUser() || (showsSeveralCompanies() && isOneCompanyView(view))) && registry.places.clientSelector?.()}
      ${renderGlobalSearch()}
      ${renderStatus()}
      <div class="topbar-tools">
        ${iconButton(dark ? "sun" : "moon", dark ? "Passa alla visuale chiara" : "Passa alla visuale scura", html`data-action="toggle-theme"`)}
        ${
          "open-tutorial" in registry.actions &&
          iconButton("circle-question-mark", "Apri tutorial guidato", html`data-action="open-tutorial"`)
        }
        ${renderBell()}
        <span class="avatar" role="img" title="Profilo attivo: ${session?.fullName}" aria-label="Profilo attivo">
          ${icon("user-round")}
        </span>
      </div>
      ${ifLoaded(renderPrimaryAction)}
    </header>`;
}
