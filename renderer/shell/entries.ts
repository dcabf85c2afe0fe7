import type { Markup } from "../ui/html";
import { parse } from "../ui/merge";
import { noteInput } from "./forms";

// Rows of fields that the user adds to a form and removes from it: `entries` draws them, a form's `refresh` reads them.

export function entriesOf(form: HTMLFormElement, name: string): HTMLElement[] {
  return [...form.querySelectorAll<HTMLElement>(`[data-entry-list="${name}"] > .entry`)];
}

function focusFirstField(row: Element | null): void {
  row?.querySelector<HTMLElement>("select, input:not([type=hidden])")?.focus();
}

/** Adds a row to the list that the button names with its `data-entries`. */
export function addEntry(button: HTMLElement, row: Markup): void {
  const form = button.closest("form")!;
  const added = parse(row).firstElementChild!;
  form.querySelector(`[data-entry-list="${button.dataset["entries"]}"]`)!.append(added);
  focusFirstField(added);
  noteInput(form, "");
}

/** Removes the row that the button stands in. */
export function removeEntry(button: HTMLElement): void {
  const form = button.closest("form")!;
  const row = button.closest(".entry")!;
  const neighbour = row.nextElementSibling ?? row.previousElementSibling;
  row.remove();
  focusFirstField(neighbour);
  noteInput(form, "");
}
