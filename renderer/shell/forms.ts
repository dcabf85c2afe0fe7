import { appState } from "../records/state";
import { numberEntries, pointOut, TurnedAway, WrongField } from "../ui/components";
import { html } from "../ui/html";
import { checkInputs } from "../ui/inputs";
import { isEdited, parse } from "../ui/merge";
import { failureMessage } from "./bridge";
import { takeOverNews } from "./colleagues";
import { draftStorageKey, removeDraft, restoreFormDraft, saveFormDraft } from "./form-drafts";
import { renderFailure } from "./guidance";
import { type LoadOptions, loadAppData } from "./loader";
import { endModal } from "./modals";
import { type Form, registry } from "./registry";
import { renderApp } from "./render";
import { keepAdditions, lostAdditions, type Sent, sentBy } from "./written-on";

/** What the page knows of a form on screen beyond its markup. */
interface FormStatus {
  /** Holds input that was not saved. */
  unsaved?: boolean;
  /** The text of the submit button while a submission runs. */
  running?: string;
  sent?: Sent;
  /** Its user has gone on writing meanwhile. */
  writtenOn?: boolean;
  failure?: string;
  draftKey?: string;
  restored?: boolean;
}

const statuses = new WeakMap<HTMLFormElement, FormStatus>();

function statusOf(form: HTMLFormElement): FormStatus {
  const status = statuses.get(form) ?? {};
  statuses.set(form, status);
  return status;
}

function definitionOf(form: HTMLFormElement): Form | undefined {
  return registry.forms[form.dataset["form"] ?? ""];
}

/** Whether the form holds what its user has typed and nobody has saved or remembered. */
export function isUnsaved(form: HTMLFormElement): boolean {
  const hasRows = form.querySelector("[data-entry-list]") !== null;
  return Boolean(statuses.get(form)?.unsaved) && (hasRows || [...form.elements].some(isEdited));
}

/** The user has agreed to lose what he typed. */
export function forgetInput(form: HTMLFormElement): void {
  Object.assign(statusOf(form), { unsaved: false, writtenOn: false });
}

/** Shows in a form that stays after its success what was saved of it, and what its user has gone on to write. */
export function showSaved(form: HTMLFormElement): void {
  const { writtenOn, sent } = statusOf(form);
  if (writtenOn && sent) keepAdditions(sent);
  else form.reset();
}

/** What the form holds has been saved: from now on nobody gets it back as a draft, also while the page still loads. */
export function clearPersistedDraft(form: HTMLFormElement): void {
  const status = statusOf(form);
  if (status.draftKey) removeDraft(status.draftKey);
  status.draftKey = undefined;
}

/** Whether a form that keeps drafts holds unsaved input; the quiet reload waits for it. */
export function hasDirtyPersistedForm(): boolean {
  return [...document.forms].some((form) => isUnsaved(form) && statuses.get(form)?.draftKey);
}

/** Brings the fields of a form into line with what it holds now. */
function alignForm(form: HTMLFormElement, changed?: string): void {
  numberEntries(form);
  definitionOf(form)?.refresh?.(form, changed);
  checkInputs(form);
}

export function noteInput(form: HTMLFormElement, changed: string): void {
  const status = statusOf(form);
  status.unsaved = status.writtenOn = true;
  alignForm(form, changed);
  if (status.draftKey) saveFormDraft(form, status.draftKey);
}

/** With Ctrl the Enter key saves a form from any field. In some forms it goes on to the next one, at last to the button. */
export function actOnEnter(event: KeyboardEvent): void {
  const target = event.target as HTMLInputElement;
  if (event.key !== "Enter" || !target.form) return;
  const goesOn = definitionOf(target.form)?.enterGoesOn && target instanceof HTMLInputElement;
  if (!event.ctrlKey && !goesOn) return;
  event.preventDefault();
  if (event.ctrlKey) submitButton(target.form)?.click();
  else nextStop(target.form, target)?.focus();
}

function nextStop(form: HTMLFormElement, control: HTMLElement): HTMLElement | undefined {
  const controls = [...form.elements] as HTMLElement[];
  return controls.slice(controls.indexOf(control) + 1).find(isNextStop);
}

function isNextStop(control: HTMLElement): boolean {
  return (
    control.matches("input, select, textarea, button:not([type])") &&
    !control.matches(":disabled") &&
    control.offsetParent !== null
  );
}

/** What a form holds, by the name of a control, trimmed; a control that is not there, or not ticked, holds nothing. */
export function typedTexts(form: HTMLFormElement): (name: string) => string {
  const fields = new FormData(form);
  return (name) => String(fields.get(name) ?? "").trim();
}

/** What a form changes of the record that it shows: what others have changed meanwhile stays as it is. */
export function changesTo<Values extends object>(record: object | undefined, values: Values): Partial<Values> {
  const stored = new Map(Object.entries(record ?? {}));
  const changed = Object.entries(values).filter(([field, value]) => (value ?? "") !== (stored.get(field) ?? ""));
  return Object.fromEntries(changed) as Partial<Values>;
}

/** What follows a save in a dialog: it closes, a word says what was saved, and the page shows it. */
export async function closeSaved(notice: string | undefined, options?: LoadOptions): Promise<void> {
  endModal();
  appState.notice = notice;
  await loadAppData(options);
}

function submitButton(form: HTMLElement): HTMLButtonElement | null {
  return form.querySelector<HTMLButtonElement>('button:not([type="button"])');
}

const restoredNotice = html`
  <div class="notice" role="status">
    <div>
      <strong>Bozza ripristinata</strong>
      <p>I dati inseriti prima dell'aggiornamento sono stati recuperati. Controllali e completa il salvataggio.</p>
    </div>
  </div>`;

/** Writes what is known of a form into its markup: the busy button, the failure, the notice of a restored draft. */
function completeForm(form: HTMLElement, { running, failure, restored }: FormStatus): void {
  const button = submitButton(form);
  if (running && button) {
    button.disabled = true;
    button.setAttribute("aria-busy", "true");
    button.textContent = running;
  }
  if (restored) form.prepend(...parse(restoredNotice).childNodes);
  if (failure) form.prepend(...parse(renderFailure(`${form.id}-failure`, failure)).childNodes);
}

/** Completes the forms of markup that is about to be merged. */
export function prepareForms(next: HTMLElement): void {
  for (const live of document.forms) {
    const status = statuses.get(live);
    const form = status && next.querySelector<HTMLElement>(`form[id="${CSS.escape(live.id)}"]`);
    if (form) completeForm(form, status);
  }
}

/** Gives new forms their draft, and brings all forms into line with what they hold. */
export function settleForms(): void {
  for (const form of document.forms) {
    const definition = definitionOf(form);
    if (definition?.draft && !statuses.has(form)) {
      const status = statusOf(form);
      status.draftKey = draftStorageKey(definition.draft());
      status.restored = status.unsaved = restoreFormDraft(form, status.draftKey);
      if (status.restored) form.prepend(...parse(restoredNotice).childNodes);
    }
    alignForm(form);
  }
}

/**
 * Runs a form's submission: one at a time, the button busy meanwhile. A failure is shown at the top of the form, which
 * stays as it was typed and counts as unsaved; a success forgets its draft.
 */
async function submitWithFeedback(
  form: HTMLFormElement,
  action: () => void | Promise<void>,
  busyLabel = "Salvataggio sul server...",
): Promise<void> {
  const status = statusOf(form);
  if (status.running) return;
  let wrong: WrongField | undefined;
  const focused = document.activeElement;
  status.running = busyLabel;
  status.failure = status.writtenOn = undefined;
  appState.error = undefined;
  const outcome = (async () => action())();
  // What the form sends is on its way while the page draws.
  await Promise.resolve();
  renderApp();
  try {
    await outcome;
    if (status.draftKey) removeDraft(status.draftKey);
    status.unsaved = status.writtenOn;
    status.restored = false;
  } catch (failure) {
    status.failure = failure instanceof TurnedAway ? undefined : failureMessage(failure);
    if (failure instanceof WrongField) wrong = failure;
  }
  status.running = undefined;
  renderApp();
  if (!status.failure) return tellOfAdditions(form, status);
  if (wrong) return pointOut(form, wrong);
  document.getElementById(`${form.id}-failure`)?.scrollIntoView({ block: "nearest" });
  // The busy button has lost the focus.
  if (focused instanceof HTMLElement && document.activeElement?.contains(focused))
    focused.focus({ preventScroll: true });
}

/** A form that has closed after its success takes nothing along unseen. */
function tellOfAdditions(form: HTMLFormElement, { unsaved, sent }: FormStatus): void {
  const lost = !form.isConnected && unsaved && sent && lostAdditions(sent);
  if (!lost) return;
  const said = typeof appState.notice === "string" ? appState.notice : "";
  appState.notice = `${said} ${lost}`.trim();
  renderApp();
}

export async function submitForm(form: HTMLFormElement): Promise<void> {
  const definition = definitionOf(form);
  if (!definition) return;
  const { submit, edits, busyLabel } = definition;
  const send = () => {
    // Whoever signs in only begins.
    statusOf(form).sent = appState.session && sentBy(form);
    return submit(form);
  };
  const save = edits ? () => takeOverNews(form, () => edits(form)).then(send) : send;
  await submitWithFeedback(form, save, busyLabel);
}
