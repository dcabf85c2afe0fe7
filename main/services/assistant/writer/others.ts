import type { AiContext } from "../context";
import type { Query } from "../query";
import { asQuestion, listed, whatWasRead } from "./labels";

export function quoted(words: readonly string[]): string {
  return listed(words.map((word) => `"${word}"`));
}

/** No answer that may be about something else: what was understood and what wasn't, and what may be meant. */
export function tellUnsure(understood: Query, words: readonly string[], context: AiContext): string {
  return [
    "Non sono sicuro di aver capito la domanda, quindi non ti do cifre che potrebbero riguardare altro.",
    `Ho capito: ${whatWasRead(understood, context)}.`,
    `Non ho capito: ${quoted(words)}.`,
    "Intendi:",
    `- ${asQuestion(understood, context)}`,
  ].join("\n");
}

/** What was read, and the figure or the first of what was found. */
export function beginningOf(text: string): string {
  const [first, second = ""] = text.split("\n");
  return first!.endsWith(":") ? `${first} ${second.replace(/^- /, "")}` : first!;
}

const leadingFigure = (text: string) => /\d[\d.]*,\d\d(?=\s€)/.exec(text)?.[0];

/** What is likeliest, and below it the beginning of what else may be meant, unless that comes to the same figure. */
export function tellDoubtful(first: string, others: readonly string[]): string {
  const told = beginningOf(first);
  const distinct = others.filter((one) => one !== told && leadingFigure(one) !== (leadingFigure(told) ?? "-"));
  if (others.length > 0 && distinct.length === 0) return first;
  return ["Se ho capito bene:", first, ...distinct.map((one) => `Se invece chiedi altro: ${one}`)].join("\n");
}
