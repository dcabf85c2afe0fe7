import { appState } from "../records/state";
import { confirmed } from "../ui/components";
import { forgetInput, isUnsaved } from "./forms";
import { isWorkInterrupted } from "./interrupted";

// What a user has typed is not lost without a question: not by leaving a view or a dialog, nor by closing the window.

function formsIn(place: string): HTMLFormElement[] {
  return [...document.querySelectorAll<HTMLFormElement>(`${place} form`)].filter(isUnsaved);
}

const dialog = "[data-modal-overlay]";

/** What leads to another view, or out. */
const waysOut = [
  "[data-view]",
  '[data-action="logout"]',
  '[data-action="navigate-back"]',
  '[data-action="check-updates"]',
  '[data-action="tutorial-start"]',
].join();

/** The half-filled forms that a click takes from the page. */
function formsLeftBy(target: Element): HTMLFormElement[] {
  const link = target.closest<HTMLElement>(
    "[data-view], [data-modal], [data-modal-close], [data-detail], [data-action]",
  );
  if (link?.matches(waysOut)) {
    return [...(link.dataset["view"] === appState.view ? [] : formsIn(".view")), ...formsIn(dialog)];
  }
  const overlay = target.closest(dialog);
  if (overlay && (target === overlay || link?.matches("[data-modal-close]"))) return formsIn(`#${overlay.id}`);
  if (link?.matches(":not([data-action], [data-over])")) return formsIn(dialog);
  const tab = target.closest('[role="tab"]');
  const layer = tab?.closest(`.view, ${dialog}`);
  return layer ? formsIn(`#${layer.id}`).filter((form) => !form.contains(tab)) : [];
}

/** A question to Kelvo that is half typed outlives its view, but not the session. */
function hasQuestion(): boolean {
  return appState.aiDraft.trim() !== "";
}

async function mayLose(forms: HTMLFormElement[]): Promise<boolean> {
  const agreed = await confirmed({
    question: "Ci sono modifiche non salvate. Vuoi chiudere senza salvare?",
    yes: "Chiudi senza salvare",
    no: "Continua a modificare",
  });
  if (agreed) for (const form of forms) forgetInput(form);
  return agreed;
}

/** For what changes the whole view without a click, as the choice of another client does. */
export async function mayLeaveView(): Promise<boolean> {
  const left = formsIn(".view");
  return left.length === 0 || mayLose(left);
}

/** Asks before the click that would lose something; with the user's consent it is done again. */
export function askBeforeLeaving(event: MouseEvent): void {
  const target = event.target as HTMLElement;
  const left = formsLeftBy(target);
  const losesQuestion = target.closest('[data-action="logout"]') !== null && hasQuestion();
  if (left.length === 0 && !losesQuestion) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  void mayLose(left).then((agreed) => {
    if (!agreed) return;
    if (losesQuestion) appState.aiDraft = "";
    target.click();
  });
}

/** Whether there is anything on the page that its user has typed and not saved. */
export function holdsInput(): boolean {
  return formsIn(`:is(.view, .support-panel, ${dialog})`).length > 0 || hasQuestion();
}

/** The browser asks in its own words when the window is closed or the page loaded anew. */
export function askBeforeClosing(event: BeforeUnloadEvent): void {
  if (holdsInput() || isWorkInterrupted()) event.preventDefault();
}
