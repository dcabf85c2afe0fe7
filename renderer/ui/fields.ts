import { type Content, html, type Markup } from "./html";
import { icon } from "./icons";

interface FieldLabel {
  label: string;
  hint?: Content;
  /** Takes the whole width of its row. */
  whole?: boolean;
  /** Its share of a row: "wide" counts for two, "rest" takes what the first field leaves. Rows of `entries` know others. */
  width?: "narrow" | "medium" | "wide" | "rest";
}

/**
 * A labelled control: field({ label: "PEC" }, html`<input name="pec" type="email" value="${company.pec}">`). Fields stand in
 * a `<div class="fields">` of a form that has an `id`.
 */
export function field({ label, hint, whole, width }: FieldLabel, control: Markup): Markup {
  return html`
    <div class="field ${whole && "whole"} ${width}" data-key="${label}">
      <label><span>${label}</span>${control}</label>${hint && html`<small>${hint}</small>`}
    </div>`;
}

/**
 * Says beneath fields what they still need, in place of their hints. It belongs into a form's `refresh`, because a
 * drawing takes these remarks away.
 */
export function showRemarks(form: HTMLFormElement, remarks: readonly { name: string; message: string }[]): void {
  for (const old of form.querySelectorAll(".field > .remark")) old.remove();
  for (const { name, message } of remarks) {
    const remark = document.createElement("small");
    remark.className = "remark";
    remark.textContent = message;
    form.querySelector(`[name="${name}"]`)?.closest(".field")?.append(remark);
  }
}

/** Why a form is not sent, and the field to put right: `place` counts those of the same name. */
export class WrongField extends Error {
  constructor(
    message: string,
    readonly field: string,
    readonly place = 1,
  ) {
    super(message);
  }
}

/** A form is not sent because its user has turned away from a question: he goes on with what he has typed. */
export class TurnedAway extends Error {}

/** Leads to the field and says there what is wrong, until something is typed. */
export function pointOut(form: HTMLFormElement, { message, field, place }: WrongField): void {
  const control = form.querySelectorAll<HTMLInputElement>(`[name="${field}"]`)[place - 1];
  control?.setCustomValidity(message);
  control?.reportValidity();
  form.addEventListener("input", () => control?.setCustomValidity(""), { once: true, capture: true });
}

interface FormSection {
  title: string;
  description?: string;
  /** Fields, and what else stands in their rows. */
  fields: Content;
}

/** A part of a long form. */
export function formSection({ title, description, fields }: FormSection): Markup {
  return html`
    <fieldset class="form-section">
      <legend>${title}</legend>
      ${description && html`<p>${description}</p>`}
      <div class="fields">${fields}</div>
    </fieldset>`;
}

/** Months or quarters as the choices of a `<select>`, by their numbers. */
export function numbered(names: readonly string[]): [number: string, name: string][] {
  return names.map((name, place) => [String(place + 1), name]);
}

/** The choices of a `<select>`, by value; a list of pairs keeps numbers in their order. */
export function options(
  choices: Record<string, string> | [value: string, label: string][],
  chosen: string | number | undefined,
): Markup {
  const pairs = Array.isArray(choices) ? choices : Object.entries(choices);
  return html`${pairs.map(
    ([value, label]) =>
      html`<option value="${value}" ${value === String(chosen ?? "") && "selected"}>${label}</option>`,
  )}`;
}

/** What a `<select>` that offers these choices holds; nothing for its empty option. */
export function chosen<Value extends string>(choices: Record<Value, string>, value: string): Value | undefined {
  return value in choices ? (value as Value) : undefined;
}

export function checkbox(name: string, label: Content, checked = false): Markup {
  return html`
    <label class="check" data-key="${name}">
      <input type="checkbox" name="${name}" value="1" ${checked && "checked"}><span>${label}</span>
    </label>`;
}

/** `attributes` names the input and says what it filters: html`name="q" data-kanban-search value="${text}"`. */
export function searchBox(label: string, attributes: Markup, placeholder = label): Markup {
  return html`
    <label class="search-box">
      ${icon("search")}
      <input type="search" aria-label="${label}" placeholder="${placeholder}" autocomplete="off" ${attributes}>
    </label>`;
}

/** A control of `filters`, behind its name; `named` says that the control's own text tells what it is. */
export function filter(label: string, control: Markup, named?: "named"): Markup {
  return html`<label class="filter" data-key="${label}" title="${label}"><span class="${named && "sr-only"}">${label}</span>${control}</label>`;
}

interface Filters {
  id: string;
  label: string;
  /** Each is a `filter` or a `searchBox`, as many as one line holds. */
  fields: Content;
  /** What is needed more rarely, as `field`s behind "Altri filtri". */
  more?: Content;
  /** How many of those narrow the list now: they are out of sight. */
  active?: number;
  /** Buttons, or what the filters have found. */
  end?: Content;
}

/** What narrows the lists of a view, in one line. Whatever changes in it brings them back to their first page. */
export function filters({ id, label, fields, more, active = 0, end }: Filters): Markup {
  return html`
    <div id="${id}" class="filters" role="group" aria-label="${label}">
      ${fields}
      ${more && html`<details class="more-filters"><summary class="button small">Altri filtri${active > 0 && ` (${active})`}</summary><div class="fields">${more}</div></details>`}
      ${end && html`<span class="actions">${end}</span>`}
    </div>`;
}

interface Entries {
  /** Names the list in its form: the button that adds a row says data-entries="lines". */
  name: string;
  /** What one of them is called, as in "Elimina riga 2". */
  one: string;
  rows: readonly Markup[];
  /** So many always stay. */
  least?: number;
}

/** Rows of fields that the user adds and removes, each an `entry`. From then on they live in the form alone. */
export function entries({ name, one, rows, least = 0 }: Entries): Markup {
  return html`<div class="entries" data-entry-list="${name}" data-entry-name="${one}" data-least="${least}" data-key="${name}" data-keep>${rows}</div>`;
}

/** Numbers the rows of a form's lists, and keeps the last ones from being removed. */
export function numberEntries(form: HTMLFormElement): void {
  for (const list of form.querySelectorAll<HTMLElement>("[data-entry-list]")) {
    const { entryName, least } = list.dataset;
    for (const [index, row] of [...list.children].entries()) {
      row.setAttribute("aria-label", `${entryName} ${index + 1}`);
      const button = row.querySelector<HTMLButtonElement>('[data-action="remove-entry"]')!;
      button.title = `Elimina ${entryName} ${index + 1}`;
      button.disabled = list.children.length <= Number(least);
    }
  }
}

/** Messages may name a row by its number, which stands before it. `foot` is what follows from its fields. */
export function entry(fields: Content, foot?: Content): Markup {
  return html`
    <div class="entry" role="group">
      ${fields}
      <button type="button" class="icon-button" data-action="remove-entry">${icon("x")}</button>
      ${foot && html`<footer>${foot}</footer>`}
    </div>`;
}

/** Turns away from a dialog; stands in its `formFoot`. */
export function closeButton(label: "Chiudi" | "Annulla" = "Chiudi"): Markup {
  return html`<button type="button" class="button" data-modal-close>${label}</button>`;
}

/** The last row of a form; it stays in sight while the form is longer than its dialog. */
export function formFoot(submitLabel: string, others?: Content, blocked = false): Markup {
  return html`
    <footer class="form-foot">
      ${others}<button class="button primary" title="Ctrl+Invio" ${blocked && "disabled"}>${submitLabel}</button>
    </footer>`;
}
