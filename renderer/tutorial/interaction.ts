import { appState } from "../records/state";
import { renderApp } from "../shell/render";
import { closeTutorial, currentTutorialStep, dismissTutorialCatalog, moveTutorialStep } from "./tour";

let advanceTimer: ReturnType<typeof setTimeout> | undefined;

/** Two signs make a text; a choice only has to be one. */
function tutorialFieldHasValue(element: Element): boolean {
  if (element instanceof HTMLSelectElement) return element.value.trim() !== "";
  const isField = element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;
  return !isField || element.value.trim().length >= 2;
}

/** The user has done what a step asks for: the next one follows, unless he moves the tour himself meanwhile. */
export function handleTutorialInteraction({ type, target }: Event): void {
  const current = currentTutorialStep();
  const { interaction, target: selector = "" } = current?.step ?? {};
  if (!current || interaction?.event !== type || !(target instanceof Element)) return;
  const element = target.closest(selector);
  if (!element || (interaction.requireValue && !tutorialFieldHasValue(element))) return;
  document.getElementById("tutorial-tour")?.classList.add("done");
  clearTimeout(advanceTimer);
  advanceTimer = setTimeout(() => {
    const now = currentTutorialStep();
    if (now?.path.id !== current.path.id || now.index !== current.index) return;
    moveTutorialStep(1);
    renderApp();
  }, interaction.delayMs ?? 180);
}

/** What a key does to the tutorial; nothing when it is not meant for it. */
function keyAction({ key, target }: KeyboardEvent): (() => void) | undefined {
  const { tutorialOpen, tutorialCatalogOpen } = appState;
  if (key === "Escape" && tutorialOpen) return closeTutorial;
  if (key === "Escape" && tutorialCatalogOpen) return dismissTutorialCatalog;
  const current = currentTutorialStep();
  if (!current || (target instanceof Element && target.matches("input, textarea, select"))) return undefined;
  if (key === "ArrowLeft" && current.index > 0) return () => moveTutorialStep(-1);
  if (key === "ArrowRight" && !current.step.interaction) return () => moveTutorialStep(1);
  return undefined;
}

/** Comes before the keys of the page: Escape ends the tour and leaves the dialog beneath it open. */
export function handleTutorialKey(event: KeyboardEvent): void {
  const action = keyAction(event);
  if (!action) return;
  event.preventDefault();
  event.stopPropagation();
  action();
  renderApp();
}
