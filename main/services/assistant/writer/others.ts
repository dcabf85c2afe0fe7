import type { AiContext } from "../context";
import type { Asked } from "../reading/asked";
import { listed, whatWasRead } from "./labels";

type Unsure = Extract<Asked, { is: "unsure" }>;

/** The questions that may be meant. */
export function offered({ proposals }: Unsure): string[] {
  return proposals.length > 0 ? ["Intendi:", ...proposals.map(({ question }) => `- ${question}`)] : [];
}

/** No figure: what was understood, what wasn't, and what may be meant. */
export function tellUnsure(asked: Unsure, context: AiContext): string {
  const { understood, words } = asked;
  return [
    "Non sono sicuro di aver capito la domanda, quindi non ti do cifre che potrebbero riguardare altro.",
    understood && `Ho capito: ${whatWasRead(understood, context)}.`,
    words.length > 0 && `Non ho capito: ${listed(words.map((word) => `"${word}"`))}.`,
    ...offered(asked),
  ]
    .filter(Boolean)
    .join("\n");
}
