import { showListsFromStart } from "../records/list-places";
import { appState } from "../records/state";
import { showCutText } from "../ui/cut-text";
import { hasUnfinishedYear, tidyNumber } from "../ui/inputs";
import { failureMessage } from "./bridge";
import { actOnEnter, noteInput, submitForm } from "./forms";
import { askBeforeClosing, askBeforeLeaving } from "./leaving";
import { type Control, controlEvents, registry } from "./registry";
import { renderApp } from "./render";
import { holdClickedList } from "./steady";

type ControlEvent = keyof typeof controlEvents;

/** Runs a handler, shows what it changed at once and again when it has ended, and tells the user if it failed. */
async function perform(work: () => void | false | Promise<void>): Promise<void> {
  const { error } = appState;
  let message: string | undefined;
  try {
    const pending = work();
    if (pending === false) return;
    if (pending) {
      // What was said of the last action would be read as a word on this one.
      if (appState.error === error) appState.error = undefined;
      renderApp();
      await pending;
    }
  } catch (failure) {
    message = failureMessage(failure);
    // An earlier success beside it would seem to contradict it.
    if (message) Object.assign(appState, { error: message, notice: undefined });
  }
  renderApp();
  // A long dialog may have been scrolled past the place of its messages.
  if (message) document.getElementById("modal-error")?.scrollIntoView({ block: "nearest" });
}

/** The actions under way, each with its arguments: a second click does not start one again. */
const running = new Set<string>();

function actionKey(button: HTMLElement): string {
  return JSON.stringify(button.dataset);
}

/** Runs the action that a button names with its `data-action`. */
export async function dispatchButtonAction(button: HTMLElement): Promise<void> {
  const action = registry.actions[button.dataset["action"] ?? ""];
  const key = actionKey(button);
  if (!action || running.has(key)) return;
  running.add(key);
  appState.error = appState.notice = undefined;
  try {
    await action({ ...button.dataset, id: button.dataset["id"] ?? "" }, button);
  } finally {
    running.delete(key);
  }
}

/** Marks the buttons whose action runs, in markup that is about to be merged. */
export function prepareButtons(next: HTMLElement): void {
  if (running.size === 0) return;
  for (const button of next.querySelectorAll<HTMLElement>("[data-action]")) {
    if (running.has(actionKey(button))) button.setAttribute("aria-busy", "true");
  }
}

function currentValue(element: HTMLElement, attribute: Attr): string {
  const isField =
    element instanceof HTMLInputElement ||
    element instanceof HTMLSelectElement ||
    element instanceof HTMLTextAreaElement;
  return isField ? element.value : attribute.value;
}

/** Hands an event to the innermost element that has a handler for it, and to all handlers of that element. */
function handleControlEvent(name: ControlEvent, event: Event): void {
  if ((name === "input" || name === "change") && hasUnfinishedYear(event.target)) return;
  for (let element = event.target; element instanceof Element; element = element.parentElement) {
    const handlers = [...element.attributes].flatMap((attribute) => {
      const handler = (registry.controls as Record<string, Control>)[attribute.name]?.[name];
      return handler
        ? [() => handler(currentValue(element as HTMLElement, attribute), element as HTMLElement, event)]
        : [];
    });
    if (handlers.length === 0) continue;
    for (const handler of handlers) {
      if (controlEvents[name]) void perform(handler);
      else void handler();
    }
    return;
  }
}

/** Rows and cards that can be clicked answer to the Enter key as buttons do by themselves. */
function clickOnEnter({ key, target }: KeyboardEvent): void {
  if (key !== "Enter" || !(target instanceof HTMLElement) || target.tabIndex < 0) return;
  if (!target.matches("a, button, input, select, textarea, summary")) target.click();
}

/** The arrow keys open the tabs beside the current one. */
function turnTabs(event: KeyboardEvent): void {
  const { key, target } = event;
  const tab = (target as Element).closest<HTMLElement>('[role="tab"]');
  const next = { ArrowLeft: tab?.previousElementSibling, ArrowRight: tab?.nextElementSibling }[key];
  if (!(next instanceof HTMLElement)) return;
  event.preventDefault();
  next.focus();
  next.click();
}

/** What got the first click of a quick series, and what it did then. */
let firstClicked: { target?: EventTarget | null; does?: string } = {};

/** The second half of a double click never reaches what the first half has brought up, or made of the same button. */
function dropStrayClick(event: MouseEvent): void {
  const { target } = event;
  const button = (target as Element).closest<HTMLElement>("[data-action]");
  const does = button ? actionKey(button) : undefined;
  if (event.detail < 2) firstClicked = { target, does };
  if (target === firstClicked.target && does === firstClicked.does) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

/** A new choice of what to see shows the lists from their beginning, with nothing of the last one. */
function narrowLists({ target, type }: Event): void {
  const choices = type === "click" ? ".figures button" : ".filters, [data-global-search]";
  if ((target as HTMLElement).closest(choices)) showListsFromStart();
}

/** Listens once on the root: what is drawn later needs no listeners of its own. */
export function listenToPage(root: HTMLElement): void {
  root.addEventListener("click", dropStrayClick, { capture: true });
  root.addEventListener("click", askBeforeLeaving, { capture: true });
  root.addEventListener("click", holdClickedList, { capture: true });
  window.addEventListener("beforeunload", askBeforeClosing);
  root.addEventListener("change", ({ target }) => tidyNumber(target), { capture: true });
  root.addEventListener("pointerover", showCutText);
  for (const name of Object.keys(controlEvents) as ControlEvent[]) {
    root.addEventListener(name, (event) => handleControlEvent(name, event));
  }
  for (const name of ["click", "input", "change"]) root.addEventListener(name, narrowLists, { capture: true });
  for (const name of ["input", "change"]) {
    root.addEventListener(name, ({ target }) => {
      const { form, name: changed } = target as HTMLInputElement;
      if (form) noteInput(form, changed);
    });
  }
  root.addEventListener("submit", (event) => {
    event.preventDefault();
    void submitForm(event.target as HTMLFormElement);
  });
  root.addEventListener("keydown", clickOnEnter);
  root.addEventListener("keydown", turnTabs);
  root.addEventListener("keydown", actOnEnter);
}
