import type { AiAction, AiMessage, KnowledgeModule } from "../../../shared/contracts";
import type { Desktop } from "../../desktop";
import type { AiContext } from "./context";
import {
  assessProfessionalRoute,
  dataQualityBlock,
  professionalRoutingBlock,
  shouldIncludeControlBlocks,
} from "./controls";
import { answerEvidence, conversationEvidence, joinedEvidence, refusalEvidence } from "./evidence";
import {
  classifyConversationalIntent,
  classifyProfessionalScope,
  createConversationalAnswer,
  createScopeGuardAnswer,
} from "./guards";
import { findExplanation, loadKnowledgeModules } from "./knowledge/guidance";
import { findGuide, guideAnswer, placesOf } from "./knowledge/guides";
import { selectKnowledgeModules } from "./knowledge/modules";
import { formatKnowledgeReferences, selectFiscalKnowledge, sourceOf } from "./knowledge/sources";
import type { CentralChat } from "./models";
import { createOperationalAiAnswer, enforceAiAnswerGuardrails } from "./operational/answers";
import type { Question } from "./question";
import { createExpertEngineAnswer } from "./specialist/answers";
import { compactAnswer } from "./text";
import { executeAiReadTools } from "./tools/run";
import { decideKelvoHybridRoute, wordAnswer } from "./wording";

type Installation = Pick<Desktop, "resourcesDir">;
type AiAnswer = Pick<AiMessage, "content" | "evidence" | "actions">;

/** Answers what was asked at once, each question by itself. */
export async function createPrivateAiAnswer(
  questions: Question[],
  context: AiContext,
  installation: Installation,
  centralChat?: CentralChat,
): Promise<AiAnswer> {
  const [first, ...others] = await Promise.all(
    questions.map((question) => answerTo(question, context, installation, centralChat)),
  );
  if (others.length === 0) return first!;
  const all = [first!, ...others];
  return {
    content: all.map(({ content }) => content).join("\n\n"),
    evidence: joinedEvidence(all.map(({ evidence }) => evidence!)),
    actions: firstPlaces(all.flatMap(({ actions = [] }) => actions)),
  };
}

/**
 * Answers a question from the data alone. Where it asks for more than figures, a language model words the answer anew:
 * what it writes is text, and is taken only when it keeps to the facts.
 */
async function answerTo(
  question: Question,
  context: AiContext,
  installation: Installation,
  centralChat?: CentralChat,
): Promise<AiAnswer> {
  const { text, plain } = question;
  const smallTalk = classifyConversationalIntent(text);
  if (smallTalk) {
    return { content: createConversationalAnswer(smallTalk, context), evidence: conversationEvidence() };
  }
  const operational = createOperationalAiAnswer(question, context);
  const guide = operational || question.asks === "data" ? undefined : findGuide(question);
  // What the guidance can explain is in the assistant's field, by whichever word.
  const explanation = operational || guide ? undefined : await explanationOf(question, installation);
  const decision = classifyProfessionalScope(plain);
  if (decision !== "allowed" && !(decision === "ambiguous" && (operational || guide || explanation))) {
    return { content: createScopeGuardAnswer(decision), evidence: refusalEvidence(decision) };
  }

  const sources = selectFiscalKnowledge(text);
  const modules: KnowledgeModule[] = guide
    ? [guide.module, "limiti-responsabilita"]
    : selectKnowledgeModules(text, operational?.intent);
  const knowledge =
    modules.length > 0 ? await loadKnowledgeModules(modules, guide?.title ?? text, installation) : undefined;
  const { tools, actions, promptContext } = executeAiReadTools(text, operational?.intent, context);
  const leadsTo = operational?.actions ?? (guide ? placesOf(guide, question, context) : []);
  const route = assessProfessionalRoute(text, context);
  const controls =
    !operational && !guide && shouldIncludeControlBlocks(text)
      ? ["", dataQualityBlock(context), "", professionalRoutingBlock(route)]
      : [];
  const base =
    operational?.content ??
    (guide && guideAnswer(guide, question, context, knowledge?.sections)) ??
    createExpertEngineAnswer(question, context, modules, explanation);
  const answer = [base, ...controls].join("\n");

  const { text: wording, engineLabel } =
    decideKelvoHybridRoute(text, Boolean(operational)) === "immediate"
      ? { engineLabel: "Kelvo - risposta immediata sui dati verificati della sessione" }
      : await wordAnswer(
          {
            question: text,
            answer,
            references: formatKnowledgeReferences(sources),
            findings: promptContext,
            guidance: knowledge?.guidance ?? "",
          },
          context,
          centralChat,
        );
  const candidate = wording === undefined ? answer : compactAnswer([wording, ...controls]);
  return {
    content: operational ? enforceAiAnswerGuardrails(candidate, answer) : candidate,
    evidence: answerEvidence(
      { context, route, sources, knowledge },
      {
        answerMode: wording === undefined ? "specialist_engine" : "local_model",
        engineLabel,
        intent: operational?.intent,
        tools,
      },
    ),
    actions: firstPlaces([...leadsTo, ...actions]),
  };
}

/** One button for each view, the first ones. */
function firstPlaces(actions: AiAction[]): AiAction[] {
  const isFirst = ({ view }: AiAction, place: number) => actions.findIndex((action) => action.view === view) === place;
  return actions.filter(isFirst).slice(0, 3);
}

/** What the sources settle and the guidance says about the words of a question. */
async function explanationOf({ plain, words }: Question, installation: Installation): Promise<string | undefined> {
  const section = await findExplanation(words, installation);
  const { source, settles } = sourceOf(plain) ?? {};
  const lines = [
    source && (settles || !section) && `Risposta: ${source.summary}`,
    section && `${section.title}:\n${section.content}`,
  ];
  return lines.filter(Boolean).join("\n") || undefined;
}
