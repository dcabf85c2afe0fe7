/** Where two states of a list differ: before and after that stretch stand the same records. */
export function changedStretch(before: readonly unknown[], after: readonly unknown[]) {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start += 1;
  let kept = 0;
  while (kept < shorter - start && before[before.length - 1 - kept] === after[after.length - 1 - kept]) kept += 1;
  return { start, beforeEnd: before.length - kept, afterEnd: after.length - kept };
}
