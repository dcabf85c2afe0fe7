import type { OperationalIntent } from "../../../../shared/contracts";

/** What each everyday question sounds like; the first that fits wins. */
const rules: [OperationalIntent, RegExp][] = [];

export function classifyOperationalIntent(question: string): OperationalIntent | undefined {
  return rules.find(([, pattern]) => pattern.test(question.toLowerCase()))?.[0];
}
