import type { AiContext } from "../context";
import { type Asked, offersOf } from "../reading/asked";
import { asQuestion, listed, whatWasRead } from "./labels";

type Unsure = Extract<Asked, { is: "unsure" }>;

/** What may be meant: questions on the data, and texts by their titles. */
export function offered(asked: Unsure, context: AiContext): string[] {
  const offers = offersOf(asked).map((one) =>
    one.is === "query" ? asQuestion(one.query, context) : one.is === "section" ? titleOf(one.section) : "",
  );
  if (offers.length === 0) return [];
  const isOfTexts = asked.texts !== undefined;
  return [
    "Intendi:",
    ...offers.map((offer) => `- ${offer}`),
    ...(isOfTexts
      ? [`Rispondi ${offers.length > 1 ? '"la prima" o "la seconda"' : '"sì"'}, oppure chiedimelo con altre parole.`]
      : []),
  ];
}

/** "legge-incassi/Contanti" */
function titleOf(section: string): string {
  return section.slice(section.indexOf("/") + 1);
}

/** No answer that may be about something else: what was understood, what wasn't, and what may be meant. */
export function tellUnsure(asked: Unsure, context: AiContext): string {
  const { understood, untold, words } = asked;
  const offers = offered(asked, context);
  return [
    understood
      ? "Non sono sicuro di aver capito la domanda, quindi non ti do cifre che potrebbero riguardare altro."
      : untold
        ? `In "${titleOf(untold)}" non trovo la risposta.`
        : "Non sono sicuro di aver capito la domanda.",
    understood && `Ho capito: ${whatWasRead(understood, context)}.`,
    understood && words.length > 0 && `Non ho capito: ${listed(words.map((word) => `"${word}"`))}.`,
    ...offers,
    offers.length === 0 &&
      `Chiedimelo con altre parole${untold?.startsWith("legge") ? ", o senti il commercialista" : ""}.`,
  ]
    .filter(Boolean)
    .join("\n");
}
