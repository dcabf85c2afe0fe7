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

/**
 * Names every element, so that it is found again in the next drawing: by its `id`; by its `data-key`, or the name of a
 * control, within the nearest element that has one of the two; any other element by its place among its like.
 */
function nameElements(root: Element, names: Map<Node, string>): void {
  const counts = new Map<string, number>();
  const visit = (parent: Element, parentName: string, scope: string) => {
    for (const element of parent.children) {
      const key = element.getAttribute("data-key");
      const own = element.id || (key && `${scope}/${key}`);
      const control = isFormControl(element) && element.name && `${scope}@${element.name}`;
      const base = own || control || `${parentName}>${element.tagName}`;
      const count = counts.get(base) ?? 0;
      counts.set(base, count + 1);
      const name = `${base}:${count}`;
      names.set(element, name);
      visit(element, name, own ? name : scope);
    }
  };
  visit(root, "", "");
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
 * Brings the content of a live element to what `next` holds and touches only what differs. What the user has typed,
 * chosen, opened or scrolled stays, and so do the focus and the caret. An element with `data-keep` belongs to its
 * handlers once it is there: its content is never touched.
 */
export function merge(live: HTMLElement, next: HTMLElement): void {
  const focused = document.activeElement;
  const selection = focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement ? focused : undefined;
  const [start, end] = [selection?.selectionStart, selection?.selectionEnd];

  const names = new Map<Node, string>();
  nameElements(live, names);
  nameElements(next, names);
  morphdom(live, next, {
    childrenOnly: true,
    getNodeKey: (node) => names.get(node),
    onBeforeElUpdated: mergeElement,
  });

  // An element that found a new place on the page has lost the focus on its way, as has one that was drawn anew.
  if (!(focused instanceof HTMLElement) || focused === document.activeElement) return;
  const now = live.contains(focused) ? focused : document.getElementById(focused.id);
  now?.focus({ preventScroll: true });
  if (selection && now === selection && typeof start === "number") selection.setSelectionRange(start, end ?? start);
}
