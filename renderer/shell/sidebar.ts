/*
 * Builds the sidebar's markup from the session and the page's record: the brand with its collapse
 * button, the navigation, the signed-in user and the utility buttons. The navigation starts as a
 * list of sections chosen by kind of user; each section then drops the views it may not offer and
 * disappears when none is left. Buttons carry no handlers, just data-view and data-action
 * attributes that name what a click is for. Everything is read afresh at each render and nothing
 * is written back to the record.
 */
import type { SessionUser, ViewId } from "../../shared/contracts";
import { counted } from "../../shared/text";
import {
  isAccountantOnlyUser,
  isModuleEnabled,
  isPlatformUser,
  isSupportOnlyUser,
  unreadCounter,
} from "../records/access";
import { areaNames, userRoleNames } from "../records/labels";
import { appState, ifLoaded } from "../records/state";
import { type Content, html, type Markup, nothing } from "../ui/html";
import { type IconName, icon } from "../ui/icons";
import { needsCompanySetup } from "./company-setup";
import { registry } from "./registry";
import { canOpenView, viewIcon, viewTitle } from "./views";

interface Item {
  view: ViewId;
  /** Where the sidebar says less than the view's title. */
  label?: string;
  /** Left to the links that lead there. */
  hidden?: boolean;
}

interface Section {
  title: string;
  items: Item[];
}

/** Where each view has its place. Shown are those that the session may open. */
function sections(): Section[] {
  // The order of these tests matters: a user limited to support gets this single entry even where
  // needsCompanySetup holds too, and the setup list replaces the normal one instead of adding to
  // it.
  if (isSupportOnlyUser()) return [{ title: "Customer Care", items: [{ view: "support" }] }];
  if (needsCompanySetup()) {
    const views: ViewId[] = ["companies", "support", "updates", "security"];
    return [{ title: "Prima configurazione", items: views.map((view) => ({ view })) }];
  }
  // An undefined label makes the default in renderNavItem take over, so an accountant-only user
  // reads the view's own title here and others read "Panoramica".
  const overview: Item = { view: "dashboard", label: isAccountantOnlyUser() ? undefined : "Panoramica" };
  return [
    {
      title: "Oggi",
      items: [{ view: "platform" }, overview, { view: "tasks" }, { view: "studio", hidden: isPlatformUser() }],
    },
    {
      title: "Azienda",
      items: [{ view: "companies" }, { view: "counterparties" }, { view: "invoices" }, { view: "cash" }],
    },
    {
      title: "Contabilita",
      items: [
        { view: "accounting" },
        { view: "management", label: "Costi e ricavi" },
        { view: "automation" },
        { view: "vat" },
        { view: "balance" },
      ],
    },
    {
      title: "Invio e strumenti",
      items: [
        { view: "sdi" },
        { view: "pec" },
        { view: "ai" },
        { view: "support" },
        { view: "updates" },
        { view: "security" },
      ],
    },
  ];
}

const updateBadges: Record<string, "amber" | "red"> = { available: "amber", downloading: "amber", downloaded: "red" };

function renderUpdateNavBadge(): Markup {
  // Without an update status the lookup finds no entry, and the badge is left out just as for a
  // state that has no colour above.
  const tone = updateBadges[appState.updateStatus?.state ?? ""];
  return tone ? html`<span class="badge ${tone}">1</span>` : nothing;
}

function renderSupportNavBadge(): Markup {
  if (!isModuleEnabled("support")) return nothing;
  // The counter is the name of the ticket field to add up, not a number.
  const counter = unreadCounter();
  const unread = appState.supportTickets.reduce((sum, ticket) => sum + ticket[counter], 0);
  if (unread === 0) return nothing;
  const label = counted(unread, "risposta non letta", "risposte non lette");
  // The badge stops at 99 to stay narrow, while the label keeps the full count: 120 unread replies
  // show as 99 but are announced as 120.
  return html`<span class="badge red" aria-label="${label}">${Math.min(unread, 99)}</span>`;
}

/**
 * Holds functions, not finished badges, so that each is worked out at render time from the current
 * record. A view without an entry has no badge.
 */
const badges: { [view in ViewId]?: () => Markup } = { updates: renderUpdateNavBadge, support: renderSupportNavBadge };

function renderNavItem({ view, label = viewTitle(view) }: Item): Markup {
  const current = appState.view === view;
  return html`
    <button type="button" class="nav-item" data-view="${view}" title="${label}" ${current && html`aria-current="page"`}>
      ${icon(viewIcon(view))}<span class="nav-label">${label}</span>${ifLoaded(() => badges[view]?.())}
    </button>`;
}

function renderNavSection({ title, items }: Section): Content {
  // Filtering comes before the length test, so a section of four views of which none may be opened
  // leaves no bare title behind.
  const offered = items.filter(({ view, hidden }) => canOpenView(view) && !hidden);
  if (offered.length === 0) return nothing;
  return html`
    <div class="nav-section" role="group" aria-label="${title}">
      <p class="nav-title" aria-hidden="true">${title}</p>
      ${offered.map(renderNavItem)}
    </div>`;
}

function renderSidebarUtilityButton(action: Markup, name: IconName, label: string): Markup {
  return html`
    <button type="button" class="icon-button" ${action} aria-label="${label}" title="${label}">
      ${icon(name)}<span class="utility-label">${label}</span>
    </button>`;
}

function renderUser({ fullName, enabledModules, roleIds }: SessionUser): Markup {
  // The areas come from the session itself and are there at once; the role names below wait for
  // dataLoaded. An empty list of modules joins to an empty text, which gives way to the fallback.
  const areas = enabledModules.map((area) => areaNames[area]).join(", ") || "nessun modulo attivo";
  return html`
    <div class="who">
      <strong title="${fullName}">${fullName}</strong>
      <span title="${areas}">${appState.dataLoaded && userRoleNames({ roleIds })}</span>
    </div>`;
}

export function renderSidebar(): Markup {
  const { session, sidebarCollapsed } = appState;
  // The texts and the icon describe what a click will do, not the present state: a collapsed
  // sidebar offers to expand.
  const [toggle, tooltip, toggleIcon]: [string, string, IconName] = sidebarCollapsed
    ? ["Espandi menu laterale", "Espandi menu", "panel-left-open"]
    : ["Riduci menu laterale", "Riduci menu", "panel-left-close"];
  // The tutorial button depends on an open-tutorial action being registered by the time of this
  // render, and the update button on the right to open that view. Refresh and logout are offered
  // unconditionally.
  return html`
    <aside id="sidebar" class="sidebar">
      <div class="brand">
        <img src="/assets/brand-logo.png" alt="Telvara" width="32" height="32">
        <div class="brand-name"><strong>Telvara</strong><span>Gestionale fiscale e controllo</span></div>
        <button type="button" class="icon-button sidebar-toggle" data-action="toggle-sidebar" aria-label="${toggle}" title="${tooltip}">
          ${icon(toggleIcon)}
        </button>
      </div>
      <nav id="navigation" aria-label="Navigazione principale">${sections().map(renderNavSection)}</nav>
      <footer class="sidebar-foot">
        ${session && renderUser(session)}
        <div class="utilities">
          ${renderSidebarUtilityButton(html`data-action="refresh"`, "refresh-cw", "Ricarica dati")}
          ${
            "open-tutorial" in registry.actions &&
            renderSidebarUtilityButton(html`data-action="open-tutorial"`, "book-open-check", "Tutorial guidato")
          }
          ${
            canOpenView("updates") &&
            renderSidebarUtilityButton(html`data-action="check-updates"`, "download", "Controlla aggiornamenti")
          }
          ${renderSidebarUtilityButton(html`data-action="logout"`, "log-out", "Esci")}
        </div>
      </footer>
    </aside>`;
}
