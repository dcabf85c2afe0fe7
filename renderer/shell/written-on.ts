import { tidyNumber } from "../ui/inputs";
import { isEdited } from "../ui/merge";
import { labelOf } from "./colleagues";

// While a form is being saved its user may go on writing: what he adds has not been sent, and is not lost.

type TextField = HTMLInputElement | HTMLTextAreaElement;

/** What the text fields of a form held when it was sent, and how they are called. */
export type Sent = Map<TextField, { text: string; label?: string }>;

function isTextField(element: Element): element is TextField {
  return (
    element instanceof HTMLTextAreaElement ||
    (element instanceof HTMLInputElement && !["checkbox", "radio"].includes(element.type))
  );
}

export function sentBy(form: HTMLFormElement): Sent {
  const fields = [...form.elements].filter(isTextField);
  // A number that is still being typed will read otherwise once its user leaves the field.
  fields.forEach(tidyNumber);
  return new Map(fields.map((field) => [field, { text: field.value, label: labelOf(field) }]));
}

/**
 * Shows in a form that stays what was saved of it. What its user has gone on to write is kept, together with his
 * choices: an answer that he began as internal must not become one to the customer.
 */
export function keepAdditions(sent: Sent): void {
  for (const [field, { text }] of sent) {
    const { value, defaultValue } = field;
    // Behind what has been sent and taken from the field stands what comes next.
    const rest = defaultValue === "" && value.startsWith(text) ? value.slice(text.length).trimStart() : value;
    const kept = value === text ? defaultValue : rest;
    if (kept !== value) field.value = kept;
  }
}

/** Names what was written in a form that has closed, so that its user can enter it again. */
export function lostAdditions(sent: Sent): string | undefined {
  const lost = [...sent].filter(
    ([field, { text }]) =>
      !["password", "file", "hidden"].includes(field.type) && field.value !== text && isEdited(field),
  );
  if (lost.length === 0) return undefined;
  const texts = lost.map(([{ value }, { label = "" }]) => `${label}: "${value}".`);
  return ["Resta da salvare quello che hai scritto nel frattempo.", ...texts].join(" ");
}
