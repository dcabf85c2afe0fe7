import type { ViewId } from "../../shared/contracts";
import { isStudioOnlyUser } from "../records/access";
import { showListsFromStart } from "../records/list-places";
import { appState } from "../records/state";
import { failureMessage, telvara } from "./bridge";
import { endAllModals } from "./modals";
import { type Arguments, registry } from "./registry";
import { canOpenView, defaultViewForSession } from "./views";

const longestHistory = 20;

/** Opens a view at the place that the arguments name, or the session's first view when it may not. */
export function navigateToView(view: string, data: Arguments = {}): void {
  const { view: previous, viewHistory } = appState;
  showPlace(view, data);
  if (appState.view !== previous) {
    const others = viewHistory.filter((entry) => entry !== appState.view);
    appState.viewHistory = [...others, previous].slice(-longestHistory);
  }
}

/**
 * Opens a view without leaving a step on the user's way back. A link that says what it is about, with `data-search`,
 * takes the place of an earlier search.
 */
export function showPlace(view: string, data: Arguments = {}): void {
  const { search, filter } = data;
  if (search !== undefined) appState.globalSearch = search;
  if (search !== undefined || filter !== undefined) showListsFromStart();
  showView(canOpenView(view) ? view : defaultViewForSession());
  if (appState.view === view) registry.views[view]?.open?.(data);
}

function showView(target: ViewId): void {
  const previous = appState.view;
  // What was said about the last view would be read as a word on this one.
  if (target !== previous) appState.notice = appState.error = undefined;
  appState.view = target;
  endAllModals();
  appState.listSteps = {};
  appState.notificationOpen = appState.searchOpen = false;
  if (target !== previous) registry.views[target]?.entered?.();
}

export function navigateBack(): void {
  const history = [...appState.viewHistory];
  let previous: ViewId | undefined;
  do previous = history.pop();
  while (previous === appState.view);
  appState.viewHistory = history;
  if (previous) showView(canOpenView(previous) ? previous : defaultViewForSession());
}

/** Leaves a trace of what a professional does in a client's data. The user doesn't wait for it. */
export async function recordStudioWorkspaceAudit(
  action: "areaOpened" | "clientSelected" | "clientCleared" | "managementFiltersChanged" | "managementFiltersReset",
  companyId?: string,
  previousValue?: string,
  newValue?: string,
): Promise<void> {
  if (!isStudioOnlyUser()) return;
  const entityType = action.startsWith("management") ? "managementFilters" : "studioWorkspace";
  try {
    await telvara.command("studio.recordAudit", {
      action,
      companyId,
      entityType,
      entityId: companyId,
      previousValue,
      newValue,
    });
  } catch (failure) {
    if (failureMessage(failure)) console.warn("Audit Studio non registrato", failure);
  }
}
