import { appState } from "../records/state";
import { needsCompanySetup } from "../shell/company-setup";
import { endModal, openModal } from "../shell/modals";
import { showPlace } from "../shell/navigation";
import { renderApp } from "../shell/render";
import { availableTutorialPaths } from "./paths";
import { dismissTutorialPrompt, loadTutorialProgress, saveTutorialPathProgress } from "./progress";
import { clampTutorialStepIndex, type TutorialPath, type TutorialStep } from "./steps";

function currentTutorialPath(): TutorialPath | undefined {
  return availableTutorialPaths().find(({ id }) => id === appState.tutorialPathId);
}

/** The step on show, and its place in the path. A path may have become shorter since it was left. */
export function currentTutorialStep(): { path: TutorialPath; step: TutorialStep; index: number } | undefined {
  const path = appState.tutorialOpen ? currentTutorialPath() : undefined;
  if (!path) return undefined;
  const index = clampTutorialStepIndex(path, appState.tutorialStep);
  const step = path.steps[index];
  return step && { path, step, index };
}

function saveProgress(completed = false): void {
  const { session, tutorialPathId, tutorialStep } = appState;
  if (session && tutorialPathId) saveTutorialPathProgress(session.id, tutorialPathId, tutorialStep, completed);
}

/** Takes the page to where the step's element is. The user's way back through the views stays as it was. */
function applyTutorialStepSetup(): void {
  const { place } = currentTutorialStep()?.step ?? {};
  appState.notificationOpen = false;
  // What the user has tried out in an example stays while the steps speak of it.
  if (place?.modal && appState.activeModal === place.modal[0]) return;
  endModal();
  if (!place) return;
  showPlace(place.view, place.at);
  if (place.modal) openModal(...place.modal);
}

export function openTutorialCatalog(): void {
  Object.assign(appState, {
    notificationOpen: false,
    tutorialOpen: false,
    tutorialCatalogOpen: true,
    tutorialFirstAccessPrompt: false,
  } satisfies Partial<typeof appState>);
}

export function dismissTutorialCatalog(): void {
  const { session, tutorialFirstAccessPrompt } = appState;
  if (session && tutorialFirstAccessPrompt) dismissTutorialPrompt(session.id);
  appState.tutorialCatalogOpen = appState.tutorialFirstAccessPrompt = false;
}

/** Starts a path, or goes on where it was left. */
export function startTutorialPath(pathId: string, restart: boolean): void {
  const { session } = appState;
  const path = availableTutorialPaths().find(({ id }) => id === pathId);
  if (!session || !path) return;
  dismissTutorialCatalog();
  const known = loadTutorialProgress(session.id).paths[pathId];
  appState.tutorialPathId = pathId;
  appState.tutorialStep = restart || !known || known.completed ? 0 : clampTutorialStepIndex(path, known.stepIndex);
  appState.tutorialOpen = true;
  applyTutorialStepSetup();
  saveProgress();
}

export function moveTutorialStep(by: 1 | -1, skipped = false): void {
  const current = currentTutorialStep();
  if (!current) return;
  const { path, index } = current;
  if (index + by >= path.steps.length) {
    appState.tutorialStep = index;
    saveProgress(true);
    endModal();
    openTutorialCatalog();
    appState.notice = skipped
      ? "Percorso completato saltando l'ultimo passaggio."
      : `Tutorial “${path.title}” completato.`;
    return;
  }
  appState.tutorialStep = clampTutorialStepIndex(path, index + by);
  applyTutorialStepSetup();
  saveProgress();
}

/** Ends the tour; it can be taken up again at this step. */
export function closeTutorial(): void {
  if (appState.tutorialOpen) saveProgress();
  appState.tutorialOpen = appState.tutorialCatalogOpen = appState.tutorialFirstAccessPrompt = false;
}

/** Once in each sign-in, and as soon as nothing else is in the way, a user who has not answered yet is asked. */
export function promptTutorialOnFirstAccess(): void {
  const { session, dataLoaded, busy, demoNoticeOpen, legalNoticeOpen, activeModal, tutorialAutoShown } = appState;
  if (tutorialAutoShown || !session || !dataLoaded || busy) return;
  if (demoNoticeOpen || legalNoticeOpen || activeModal || needsCompanySetup()) return;
  if (availableTutorialPaths().length === 0) return;
  appState.tutorialAutoShown = true;
  if (loadTutorialProgress(session.id).promptDismissed) return;
  appState.tutorialCatalogOpen = appState.tutorialFirstAccessPrompt = true;
  renderApp();
}
