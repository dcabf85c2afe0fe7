import type { KnowledgeModule } from "../../../../shared/contracts";
import type { AiContext } from "../context";
import { conciseAnswer } from "../text";

/** Answers a question, or leaves it to the next. Of the modules that the question speaks of, the best comes first. */
type SpecialistAnswer = (question: string, context: AiContext, modules: KnowledgeModule[]) => string | undefined;

/** Asked one after the other. */
const answers: SpecialistAnswer[] = [];

/** What the rules say to a question that has no operational answer. There is always an answer. */
export function createExpertEngineAnswer(question: string, context: AiContext, modules: KnowledgeModule[]): string {
  for (const answer of answers) {
    const text = answer(question, context, modules);
    if (text) return text;
  }
  return conciseAnswer([
    "Non ho elementi sufficienti per darti una risposta professionale affidabile su questa richiesta.",
  ]);
}
