import type { AiContext } from "../context";
import type { Query } from "../query";
import type { Asked } from "../reading/asked";
import { asQuestion, listed, whatWasRead } from "./labels";

/** The question that may be meant. */
export function offered(understood: Query | undefined, context: AiContext): string[] {
  return understood ? ["Intendi:", `- ${asQuestion(understood, context)}`] : [];
}

/** No figure: what was understood, what wasn't, and what may be meant. */
export function tellUnsure({ understood, words }: Extract<Asked, { is: "unsure" }>, context: AiContext): string {
  return [
    "Non sono sicuro di aver capito la domanda, quindi non ti do cifre che potrebbero riguardare altro.",
    understood && `Ho capito: ${whatWasRead(understood, context)}.`,
    words.length > 0 && `Non ho capito: ${listed(words.map((word) => `"${word}"`))}.`,
    ...offered(understood, context),
  ]
    .filter(Boolean)
    .join("\n");
}
