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
function drawnValue(control: FormControl): string {
  if (!(control instanceof HTMLSelectElement)) return control.defaultValue;
  const options = [...control.options];
  return (options.find((option) => option.defaultSelected) ?? options[0])?.value ?? "";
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

/** What names an element across two drawings: its `id`, or its `data-key` among those around it. */
function keyOf(node: Node): string | undefined {
  if (!(node instanceof HTMLElement)) return undefined;
  const key = node.dataset["key"];
  if (node.id || !key) return node.id;
  const around = node.parentElement?.closest("[id], [data-key]");
  return `${around ? keyOf(around) : ""}/${key}`;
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

/**
 * Brings the content of a live element to what `next` holds and touches only what differs. Elements are recognised by
 * `id` or `data-key`, all others by their place among their siblings. What the user has typed, chosen, opened or
 * scrolled stays, and so do the focus and the caret. An element with `data-keep` belongs to its handlers once it is
 * there: its content is never touched.
 */
export function merge(live: HTMLElement, next: HTMLElement): void {
  const focused = document.activeElement;
  const selection = focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement ? focused : undefined;
  const [start, end] = [selection?.selectionStart, selection?.selectionEnd];

  morphdom(live, next, {
    childrenOnly: true,
    getNodeKey: keyOf,
    onBeforeElUpdated: mergeElement,
  });

  // An element that found a new place on the page has lost the focus on its way.
  if (!(focused instanceof HTMLElement) || focused === document.activeElement || !live.contains(focused)) return;
  focused.focus({ preventScroll: true });
  if (selection && typeof start === "number") selection.setSelectionRange(start, end ?? start);
}
