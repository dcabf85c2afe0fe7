import type { AiMessage, KnowledgeModule } from "../../../shared/contracts";
import type { Desktop } from "../../desktop";
import type { AiContext } from "./context";
import {
  assessProfessionalRoute,
  dataQualityBlock,
  professionalRoutingBlock,
  shouldIncludeControlBlocks,
} from "./controls";
import { answerEvidence, conversationEvidence, refusalEvidence } from "./evidence";
import {
  classifyConversationalIntent,
  classifyProfessionalScope,
  createConversationalAnswer,
  createScopeGuardAnswer,
} from "./guards";
import { loadKnowledgeModules } from "./knowledge/guidance";
import { findGuide, guideAnswer } from "./knowledge/guides";
import { selectKnowledgeModules } from "./knowledge/modules";
import { formatKnowledgeReferences, selectFiscalKnowledge } from "./knowledge/sources";
import type { CentralChat } from "./models";
import { createOperationalAiAnswer, enforceAiAnswerGuardrails } from "./operational/answers";
import { createExpertEngineAnswer } from "./specialist/answers";
import { compactAnswer } from "./text";
import { executeAiReadTools } from "./tools/run";
import { decideKelvoHybridRoute, wordAnswer } from "./wording";

type AiAnswer = Pick<AiMessage, "content" | "evidence" | "actions">;

/**
 * Answers a question from the data alone. Where it asks for more than figures, a language model words the answer anew:
 * what it writes is text, and is taken only when it keeps to the facts.
 */
export async function createPrivateAiAnswer(
  question: string,
  context: AiContext,
  installation: Pick<Desktop, "resourcesDir">,
  centralChat?: CentralChat,
): Promise<AiAnswer> {
  const smallTalk = classifyConversationalIntent(question);
  if (smallTalk) {
    return { content: createConversationalAnswer(smallTalk, context), evidence: conversationEvidence() };
  }
  const operational = createOperationalAiAnswer(question, context);
  const guide = operational ? undefined : findGuide(question);
  const decision = classifyProfessionalScope(question);
  if (decision !== "allowed" && !(decision === "ambiguous" && (operational || guide))) {
    return { content: createScopeGuardAnswer(decision), evidence: refusalEvidence(decision) };
  }

  const sources = selectFiscalKnowledge(question);
  const modules: KnowledgeModule[] = guide
    ? [guide.module, "limiti-responsabilita"]
    : selectKnowledgeModules(question, operational?.intent);
  const knowledge =
    modules.length > 0 ? await loadKnowledgeModules(modules, guide?.title ?? question, installation) : undefined;
  const { tools, actions, promptContext } = executeAiReadTools(question, operational?.intent, context);
  const leadsTo = operational?.actions ?? [];
  const route = assessProfessionalRoute(question, context);
  const controls =
    !operational && !guide && shouldIncludeControlBlocks(question)
      ? ["", dataQualityBlock(context), "", professionalRoutingBlock(route)]
      : [];
  const base =
    operational?.content ??
    (guide && guideAnswer(guide, knowledge?.sections)) ??
    createExpertEngineAnswer(question, context, modules);
  const answer = [base, ...controls].join("\n");

  const { text, engineLabel } =
    decideKelvoHybridRoute(question, Boolean(operational)) === "immediate"
      ? { engineLabel: "Kelvo - risposta immediata sui dati verificati della sessione" }
      : await wordAnswer(
          {
            question,
            answer,
            references: formatKnowledgeReferences(sources),
            findings: promptContext,
            guidance: knowledge?.guidance ?? "",
          },
          context,
          centralChat,
        );
  const candidate = text === undefined ? answer : compactAnswer([text, ...controls]);
  return {
    content: operational ? enforceAiAnswerGuardrails(candidate, answer) : candidate,
    evidence: answerEvidence(
      { context, route, sources, knowledge },
      {
        answerMode: text === undefined ? "specialist_engine" : "local_model",
        engineLabel,
        intent: operational?.intent,
        tools,
      },
    ),
    actions: [...leadsTo, ...actions.filter(({ view }) => leadsTo.every((first) => first.view !== view))].slice(0, 3),
  };
}
