import { drawnValue, isEdited } from "../ui/merge";
import { loadNews } from "./loader";

/**
 * Before a record is saved, its form takes over what a colleague has made of it meanwhile. Where both have typed, the
 * user is told once: what he sends after that replaces the colleague's.
 */
export async function takeOverNews(form: HTMLFormElement, record: () => object | undefined): Promise<void> {
  const known = record();
  if (!known) return;
  const edited = ([...form.elements] as HTMLInputElement[]).filter(isEdited);
  const before = edited.map(drawnValue);
  await loadNews();
  const current = record();
  if (current === known) return;
  if (!current) throw new Error("Un collega ha eliminato quello che stavi modificando.");

  const contested = edited.filter((control, place) => isEdited(control) && drawnValue(control) !== before[place]);
  const now = contested.map((control) => `${labelOf(control)}: "${drawnText(control)}".`);
  // Rows that their user adds and removes live in the form alone, which can't show what has become of the others.
  if (now.length === 0 && !form.querySelector("[data-entry-list]")) return;
  throw new Error(["Un collega ha cambiato gli stessi dati mentre scrivevi.", ...now].join(" "));
}

export function labelOf(control: HTMLElement): string | undefined {
  return control.closest<HTMLElement>(".field")?.dataset["key"];
}

/** What the colleague has left there, as its form says it. */
function drawnText(control: HTMLInputElement | HTMLSelectElement): string {
  const value = drawnValue(control);
  const choices = control instanceof HTMLSelectElement ? [...control.options] : [];
  return choices.find((choice) => choice.value === value)?.text ?? value;
}
