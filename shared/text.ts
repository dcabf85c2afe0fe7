/** A text as records keep it: trimmed, and absent when nothing is in it. */
export function filledText(value: string | undefined): string | undefined {
  return value?.trim() || undefined;
}

/** "Università" as "Universita". */
export function withoutAccents(text: string): string {
  return text.normalize("NFD").replace(/[\u0300-\u036f]/g, "");
}

export function isMailAddress(text: string): boolean {
  return /^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(text);
}

/** A text at the end of a sentence, with one full stop also after "S.r.l.". */
export function closeSentence(text: string): string {
  return text.endsWith(".") ? text : `${text}.`;
}

/** "urgente, banca" as two texts. */
export function splitList(text: string): string[] {
  return text.split(",").flatMap((item) => item.trim() || []);
}

/** What a caught failure says. */
export function messageOf(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure);
}

/** "1 rata" or "3 rate". */
export function counted(count: number, one: string, many: string): string {
  return `${count} ${count === 1 ? one : many}`;
}
