/** A text as records keep it: trimmed, and absent when nothing is in it. */
export function filledText(value: string | undefined): string | undefined {
  return value?.trim() || undefined;
}
