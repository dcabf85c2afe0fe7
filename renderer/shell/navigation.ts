import { isStudioOnlyUser } from "./access";
import { failureMessage, telvara } from "./bridge";
import type { ViewId } from "./names";
import { appState } from "./state";
import { canOpenView, defaultViewForSession } from "./views";

const longestHistory = 20;

/** Opens a view, or the session's first one when it may not. */
export function navigateToView(view: string, recordHistory = true): void {
  const previous = appState.view;
  const target = canOpenView(view) ? view : defaultViewForSession();
  if (recordHistory && target !== previous) {
    const others = appState.viewHistory.filter((entry) => entry !== target);
    appState.viewHistory = [...others, previous].slice(-longestHistory);
  }
  // What was said about the last view would be read as a word on this one.
  if (target !== previous) appState.notice = appState.error = undefined;
  appState.view = target;
  appState.activeModal = undefined;
  appState.listSteps = {};
  appState.notificationOpen = false;
  if (target === "studio" && previous !== "studio") void recordStudioWorkspaceAudit("areaOpened");
}

export function navigateBack(): void {
  const history = [...appState.viewHistory];
  let previous: ViewId | undefined;
  do previous = history.pop();
  while (previous === appState.view);
  appState.viewHistory = history;
  if (previous) navigateToView(previous, false);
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
