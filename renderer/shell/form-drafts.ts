import { companyOfBooks } from "../records/active-client";
import { appState } from "../records/state";

/** The unsaved input of one form, as it outlives the form in the page's session storage. */
interface FormDraft {
  savedAt: number;
  controls: { name: string; index: number; value: string; checked?: boolean }[];
}

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

const longestLife = 12 * 60 * 60 * 1000;

/** A draft belongs to one user, one company, one form and one record. */
export function draftStorageKey(formKey: string): string {
  return `telvara.nimbra.draft.${appState.session?.id ?? "anonymous"}.${companyOfBooks()?.id ?? "company"}.${formKey}`;
}

function savedFields(form: HTMLFormElement): Field[] {
  const fields = [...form.elements].filter(
    (element): element is Field =>
      element instanceof HTMLInputElement ||
      element instanceof HTMLSelectElement ||
      element instanceof HTMLTextAreaElement,
  );
  return fields.filter((field) => field.name && !["file", "submit", "button"].includes(field.type));
}

function isTicked(field: Field): field is HTMLInputElement {
  return field.type === "checkbox" || field.type === "radio";
}

/** A full or missing storage costs the draft, nothing else. */
export function saveFormDraft(form: HTMLFormElement, key: string): void {
  const seen = new Map<string, number>();
  const controls = savedFields(form).map((field) => {
    const index = seen.get(field.name) ?? 0;
    seen.set(field.name, index + 1);
    const { name, value } = field;
    return isTicked(field) ? { name, index, value, checked: field.checked } : { name, index, value };
  });
  const draft: FormDraft = { savedAt: Date.now(), controls };
  try {
    sessionStorage.setItem(key, JSON.stringify(draft));
  } catch {
    removeDraft(key);
  }
}

export function removeDraft(key: string): void {
  try {
    sessionStorage.removeItem(key);
  } catch {
    // Then it holds nothing either.
  }
}

function readDraft(key: string): FormDraft | undefined {
  try {
    const draft = JSON.parse(sessionStorage.getItem(key) ?? "null") as FormDraft | null;
    if (draft && Array.isArray(draft.controls) && Date.now() - draft.savedAt <= longestLife) return draft;
  } catch {
    // Unreadable: as good as none.
  }
  removeDraft(key);
  return undefined;
}

/** Puts a stored draft back into its form; tells whether there was one. */
export function restoreFormDraft(form: HTMLFormElement, key: string): boolean {
  const draft = readDraft(key);
  if (!draft) return false;
  const fields = savedFields(form);
  for (const { name, index, value, checked } of draft.controls) {
    const field = fields.filter((candidate) => candidate.name === name)[index];
    if (!field) continue;
    if (isTicked(field)) field.checked = checked ?? false;
    else field.value = value;
  }
  return true;
}
