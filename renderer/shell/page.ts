/*
 * Draws the whole page from `appState` and does the work around each drawing. `drawPage` chooses
 * between sign-in, password change, waiting screen and shell; `preparePage` completes the new
 * markup while the old page is still live, and `settlePage` looks after scrolling, focus and title
 * once the new one is merged. The three fit the `draw`, `prepare` and `settle` that `renderApp`
 * calls in this order.
 */
import { ownProfile } from "../records/access";
import { appState, fieldsRead, ifLoaded } from "../records/state";
import { emptyState } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";
import { icon } from "../ui/icons";
import { isNimbraEdition } from "./bridge";
import { prepareButtons } from "./events";
import { moveFocus, prepareLayers } from "./focus";
import { prepareForms, settleForms } from "./forms";
import { drawSafely, renderErrorBox, renderMissingData } from "./guidance";
import { renderDemoNotice, renderLegalNotice } from "./legal-notice";
import { fileButtons, renderModals } from "./modals";
import { buildOperationalNotifications, renderNotificationPanel } from "./notifications";
import { registry } from "./registry";
import { noteScrolling, restoreScrolling } from "./scrolling";
import { renderSidebar } from "./sidebar";
import { renderEnteringScreen, renderLoginScreen, renderPasswordChangeScreen } from "./sign-in";
import { beginLists } from "./steady";
import { renderTopbar } from "./topbar";
import { ensureViewAllowed, waitsForClient } from "./views";

function renderNotice(): Markup {
  const { notice } = appState;
  if (!notice) return nothing;
  // A plain string has no `path`, and then neither the path nor the file buttons are drawn.
  const { text, path } = typeof notice === "string" ? { text: notice } : notice;
  return html`
    <div id="notice" class="notice" role="status">
      ${icon("circle-check")}
      <p>${text}${path && html`<small>${path}</small>`}</p>
      ${path && fileButtons(path)}
      <button type="button" class="icon-button" data-action="dismiss-notice" aria-label="Chiudi messaggio" title="Chiudi">
        ${icon("x")}
      </button>
    </div>`;
}

function renderMissingView(): Markup {
  return emptyState({
    title: "Sezione non ancora disponibile",
    text: "Arrivera con un prossimo aggiornamento di Telvara.",
  });
}

function renderCurrentView(): Markup {
  const { view, dataLoaded } = appState;
  // `drawPage` shows the waiting screen while data are still being loaded, so this is reached when
  // they are missing and nothing is running.
  if (!dataLoaded) return renderMissingData();
  const { clientRequired } = registry.places;
  if (clientRequired && waitsForClient(view)) return clientRequired();
  // Within `drawSafely` a list that hasn't come yet holds up this part alone; sidebar and top bar
  // are drawn all the same.
  return drawSafely(() => registry.views[view]?.body() ?? renderMissingView());
}

/**
 * The `id` and `data-place` of `main` together are the key under which `scrolling.ts` keeps the
 * position. The error box is left out here while a modal is open. The notices are built only for
 * an open drawer.
 */
function renderShell(): Markup {
  const { sidebarCollapsed, busy, error, view, notificationOpen, activeModal } = appState;
  return html`
    <div id="shell" class="shell ${sidebarCollapsed && "collapsed"}" aria-busy="${String(busy)}">
      <button type="button" class="button skip-menu" data-action="skip-menu">Vai al contenuto</button>
      ${renderSidebar()}
      <div id="workspace" class="workspace">
        ${renderTopbar()}
        <main id="view-${view}" class="view" data-place="${registry.views[view]?.place?.()}" tabindex="-1">${renderCurrentView()}</main>
      </div>
    </div>
    ${notificationOpen && renderNotificationPanel(buildOperationalNotifications())}
    ${Object.values(registry.overlays).map(ifLoaded)}
    ${renderDemoNotice()}${renderLegalNotice()}${renderModals()}
    <div id="messages" class="messages">${!activeModal && renderErrorBox("error", error)}${renderNotice()}</div>`;
}

/** The whole page, as `appState` describes it. */
export function drawPage(): Markup {
  const { uiTheme, session, dataLoaded, busy, resuming } = appState;
  const userProfile = ownProfile();
  // Set before the first return, so that the screens without a session have the theme too.
  Object.assign(document.documentElement.dataset, { theme: uiTheme, userProfile });
  if (!session) return renderLoginScreen();
  if (session.mustChangePassword) return renderPasswordChangeScreen();
  // Being busy with the data already loaded doesn't lead here: the shell stays and is merely
  // marked `aria-busy`.
  if ((!dataLoaded && busy) || resuming) return renderEnteringScreen();
  // These three steps come before `renderShell`: the record of fields read has to start empty for
  // this drawing, and `ensureViewAllowed` must have settled the view before the shell reads it.
  fieldsRead.clear();
  beginLists();
  ensureViewAllowed();
  return renderShell();
}

export function preparePage(next: HTMLElement): void {
  // Has to run before the merge, while the document still holds the old view and its scroll
  // position.
  noteScrolling();
  prepareForms(next);
  prepareButtons(next);
  prepareLayers(next);
}

/** The window's title names the view. A new one is read from its heading, unless something in it has the focus. */
function enterView(root: HTMLElement): void {
  const heading = root.querySelector<HTMLElement>("#topbar h1");
  const product = isNimbraEdition() ? "Telvara Nimbra" : "Telvara";
  const title = heading ? `${heading.textContent} - ${product}` : product;
  // The same title means the same view: an ordinary redraw ends here and doesn't move the focus.
  if (title === document.title) return;
  document.title = title;
  if (!document.activeElement?.closest('.view, [aria-modal="true"]')) heading?.focus();
}

/**
 * `enterView` comes after `moveFocus`, since it asks where the focus is before it takes it to the
 * heading. The areas' own handlers run last, each in `ifLoaded`, so that one waiting for a list
 * doesn't stop the next.
 */
export function settlePage(root: HTMLElement): void {
  settleForms();
  restoreScrolling();
  moveFocus(root);
  enterView(root);
  for (const settle of Object.values(registry.drawn)) ifLoaded(settle);
}
