/*
 * Starts the page and keeps its data current. bootstrapRenderer connects the listeners and the
 * renderer first, then loads the data. From then on a timer, the window's focus and its return to
 * view all lead to the same check for news, which shares one flag so that checks don't overlap.
 * Escape closes one layer at a time and draws the page again.
 */
import { appState } from "../records/state";
import { isNewDay } from "../records/state/new-day";
import { installIcons } from "../ui/icons";
import { whenSessionEnds } from "./bridge";
import { listenToPage } from "./events";
import { hasDirtyPersistedForm } from "./forms";
import { closeLegalNotice } from "./legal-notice";
import { hasNews, loadAppData } from "./loader";
import { endModal } from "./modals";
import { drawPage, preparePage, settlePage } from "./page";
import { registry } from "./registry";
import { renderApp, startRendering } from "./render";
import { closeSearch } from "./search";
import { askAboutArchive, endRefusedSession } from "./sign-in";

let remotePollInFlight = false;

/** Loads what others or a new day have changed, but not beneath a modal or a long form that holds unsaved input. */
async function refreshIfRemoteChanged(): Promise<void> {
  if (!appState.session || appState.busy || appState.resuming || remotePollInFlight) return;
  // Set before the first await, so a tick that comes while a slow check still runs returns at
  // once.
  remotePollInFlight = true;
  try {
    // A new day loads without asking for news. The modal and the forms are tested after the wait,
    // because the user may have opened or typed something meanwhile.
    if ((isNewDay() || (await hasNews(false))) && !appState.activeModal && !hasDirtyPersistedForm()) {
      await loadAppData({ sync: false, silent: true });
    }
  } catch {
    // The next tick tries again.
  }
  remotePollInFlight = false;
}

function refreshWhileVisible(): void {
  if (document.visibilityState === "visible") void refreshIfRemoteChanged();
}

/** Closes what lies on top; tells whether there was anything. */
function closeTopmost(): boolean {
  const { upperModal, activeModal, fullModal, legalNoticeOpen, notificationOpen, searchOpen } = appState;
  // As its button does, which asks about unsaved input.
  const layer = upperModal ? "#upper-modal" : "#modal";
  if (activeModal) document.querySelector<HTMLElement>(`${layer} [data-modal-close]`)?.click();
  else if (legalNoticeOpen) closeLegalNotice();
  else if (notificationOpen) appState.notificationOpen = false;
  else if (searchOpen) closeSearch();
  else if (fullModal) endModal();
  else return false;
  // Also true when the close button only asked about unsaved input.
  return true;
}

function closeOnEscape(event: KeyboardEvent): void {
  // closeTopmost acts as it is tested, so it must stay last. If nothing was open, Escape keeps its
  // default effect.
  if (event.key !== "Escape" || !appState.session || !closeTopmost()) return;
  event.preventDefault();
  renderApp();
}

export function bootstrapRenderer(): void {
  const root = document.getElementById("app");
  if (!root) throw new Error("App root not found");
  installIcons();
  listenToPage(root);
  startRendering({ root, draw: drawPage, prepare: preparePage, settle: settlePage });
  // Must precede the first load: until then, an answer that ends the session has no effect.
  whenSessionEnds(endRefusedSession);
  document.addEventListener("keydown", closeOnEscape);
  for (const start of Object.values(registry.started)) start();
  void loadAppData();
  void askAboutArchive();
  setInterval(refreshWhileVisible, 3_000);
  window.addEventListener("focus", refreshIfRemoteChanged);
  document.addEventListener("visibilitychange", refreshWhileVisible);
}
