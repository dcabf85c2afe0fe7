import morphdom from "morphdom";
import type { Markup } from "./html";

type FormControl = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

function isFormControl(element: Element): element is FormControl {
  return (
    element instanceof HTMLInputElement ||
    element instanceof HTMLTextAreaElement ||
    element instanceof HTMLSelectElement
  );
}

/** The value that the markup gave to a control, whatever the user has made of it since. */
export function drawnValue(control: FormControl): string {
  if (!(control instanceof HTMLSelectElement)) return control.defaultValue;
  const options = [...control.options];
  return (options.find((option) => option.defaultSelected) ?? options[0])?.value ?? "";
}

/** Whether the user has made something of a control since it was drawn. */
export function isEdited(control: Element): boolean {
  if (!isFormControl(control)) return false;
  const ticked = control instanceof HTMLInputElement && control.checked !== control.defaultChecked;
  return ticked || control.value !== drawnValue(control);
}

function copyAttributes(from: Element, to: Element): void {
  for (const { name } of [...to.attributes]) if (!from.hasAttribute(name)) to.removeAttribute(name);
  for (const { name, value } of from.attributes) if (to.getAttribute(name) !== value) to.setAttribute(name, value);
}

/**
 * Three versions of a value meet here: what was drawn, what the user made of it, what is to be drawn now. The user's
 * wins wherever he has changed something; otherwise the new one does. Nothing is assigned that is there already: that
 * would move the caret or drop a date that is half typed.
 */
function mergeControl(live: FormControl, next: FormControl): void {
  const edited = live.value !== drawnValue(live);
  const wanted = edited ? live.value : drawnValue(next);
  const ticked = live instanceof HTMLInputElement && live.checked !== live.defaultChecked ? live.checked : undefined;

  copyAttributes(next, live);
  if (live instanceof HTMLSelectElement) live.replaceChildren(...next.childNodes);
  if (live instanceof HTMLTextAreaElement) live.defaultValue = next.textContent;
  if (live instanceof HTMLInputElement) live.checked = ticked ?? live.defaultChecked;
  if (live instanceof HTMLInputElement && live.type === "file") return;
  if (live.value !== wanted) live.value = wanted;
}

/**
 * The names by which elements are found again in the next drawing. They stay with an element as long as it lives: it
 * merges only with one of the same name.
 */
const names = new WeakMap<Node, string>();

/**
 * An element is named by its `id`; by its `data-key`, or the name of a control, within the nearest element that has one
 * of the two; any other by its place among its like. Whole families are named when one of them is asked for, so that
 * parts that have not changed cost nothing.
 */
function nameOf(node: Node): string | undefined {
  if (!(node instanceof Element)) return undefined;
  if (!names.has(node) && node.parentElement) nameChildren(node.parentElement);
  return names.get(node);
}

function nameChildren(parent: Element): void {
  const around = parent.closest("[id], [data-key]");
  const scope = around ? nameOf(around) : "";
  const counts = new Map<string, number>();
  for (const element of parent.children) {
    const key = element.getAttribute("data-key");
    const control = isFormControl(element) && element.name && `${scope}@${element.name}`;
    const name = element.id || (key && `${scope}/${key}`) || control || `${nameOf(parent) ?? ""}>${element.tagName}`;
    const count = counts.get(name) ?? 0;
    counts.set(name, count + 1);
    names.set(element, `${name}:${count}`);
  }
}

/** Whether the element has taken its new form; `false` keeps the library away from it and from all that it holds. */
function mergeElement(live: HTMLElement, next: HTMLElement): boolean {
  if (live.isEqualNode(next)) return false;
  if (live.hasAttribute("data-keep")) return false;
  if (live instanceof HTMLDetailsElement) next.toggleAttribute("open", live.open);
  if (!isFormControl(live)) return true;
  mergeControl(live, next as FormControl);
  return false;
}

export function parse(markup: Markup): HTMLElement {
  const template = document.createElement("template");
  template.innerHTML = `<div>${markup.text}</div>`;
  return template.content.firstElementChild as HTMLElement;
}

/** Finds what takes the place of a row: whoever deals with one after the other by keyboard goes on there. */
function rowAfter(element: Element | null): () => HTMLElement | undefined {
  const row = element?.closest("tr, li");
  const rows = row?.parentElement;
  const place = rows ? [...rows.children].indexOf(row) : 0;
  return () => {
    const after = row?.isConnected && row.matches("[data-settled]") ? place + 1 : place;
    const next = rows?.isConnected ? (rows.children[after] ?? rows.lastElementChild) : null;
    return next?.matches("[tabindex]") ? (next as HTMLElement) : (next?.querySelector("button") ?? undefined);
  };
}

/**
 * Brings the content of a live element to what `next` holds and touches only what differs. What the user has typed,
 * chosen, opened or scrolled stays, and so do the focus and the caret. An element with `data-keep` belongs to its
 * handlers once it is there: its content is never touched.
 */
export function merge(live: HTMLElement, next: HTMLElement): void {
  const focused = document.activeElement;
  const selection = focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement ? focused : undefined;
  const [start, end] = [selection?.selectionStart, selection?.selectionEnd];
  const nextRow = rowAfter(focused);

  next.id = live.id;
  morphdom(live, next, {
    childrenOnly: true,
    getNodeKey: nameOf,
    onBeforeElUpdated: mergeElement,
  });

  // An element that found a new place on the page has lost the focus on its way, as has one that was drawn anew.
  if (!(focused instanceof HTMLElement) || focused === document.activeElement) return;
  const now = live.contains(focused) ? focused : (document.getElementById(focused.id) ?? nextRow());
  now?.focus({ preventScroll: true });
  if (selection && now === selection && typeof start === "number") selection.setSelectionRange(start, end ?? start);
}
