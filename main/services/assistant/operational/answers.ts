import type { OperationalIntent } from "../../../../shared/contracts";
import type { AiContext } from "../context";
import { classifyOperationalIntent } from "./intents";

/** The four texts of an operational answer, each under its own label. */
export interface OperationalAnswerParts {
  situation: string;
  missing: string;
  action: string;
  professional: string;
}

export interface OperationalAnswer {
  intent: OperationalIntent;
  content: string;
}

type Builder = (context: AiContext, intent: OperationalIntent) => OperationalAnswerParts;

/** Who answers which question. One without a line here gets no operational answer. */
const builders: { [Intent in OperationalIntent]?: Builder } = {};

/** The answer to an everyday question, from the data alone; nothing for any other question. */
export function createOperationalAiAnswer(question: string, context: AiContext): OperationalAnswer | undefined {
  const intent = classifyOperationalIntent(question);
  const parts = intent && builders[intent]?.(context, intent);
  return parts && { intent, content: formatAnswer(parts) };
}

function formatAnswer({ situation, missing, action, professional }: OperationalAnswerParts): string {
  return [
    `Situazione: ${situation}`,
    `Cosa manca: ${missing}`,
    `La prossima azione consigliata e: ${action}`,
    `Verifica professionale: ${professional}`,
  ].join("\n");
}

/** A model's wording of an operational answer, when it keeps to the labels and the limits; else the answer itself. */
export function enforceAiAnswerGuardrails(candidate: string, answer: string): string {
  const labels = ["situazione:", "cosa manca:", "la prossima azione consigliata e:", "verifica professionale:"];
  const text = candidate.trim();
  return labels.every((label) => text.toLowerCase().includes(label)) ? text : answer;
}
