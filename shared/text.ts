/** A text as records keep it: trimmed, and absent when nothing is in it. */
export function filledText(value: string | undefined): string | undefined {
  return value?.trim() || undefined;
}

/** What a caught failure says. */
export function messageOf(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure);
}
