import type { AiMessage, KnowledgeModule, OperationalIntent } from "../../../shared/contracts";
import { type Answered, answerQuery } from "./answering";
import type { AiContext } from "./context";
import {
  assessProfessionalRoute,
  dataQualityBlock,
  professionalRoutingBlock,
  shouldIncludeControlBlocks,
} from "./controls";
import { answerEvidence, conversationEvidence, joinedEvidence, refusalEvidence } from "./evidence";
import { speaksOf } from "./executor/matching";
import { createConversationalAnswer, createScopeGuardAnswer } from "./guards";
import { allSections, loadKnowledgeModules } from "./knowledge/guidance";
import { selectKnowledgeModules } from "./knowledge/modules";
import { textOf } from "./knowledge/places";
import type { KnowledgeSection } from "./knowledge/sections";
import { formatKnowledgeReferences, selectFiscalKnowledge } from "./knowledge/sources";
import type { CentralChat } from "./models";
import type { Query } from "./query";
import type { Asked } from "./reading/asked";
import type { Installation } from "./resources";
import { createKnowledgeModuleAnswer } from "./specialist/modules";
import { executeAiReadTools, uniqueActions } from "./tools/run";
import { decideKelvoHybridRoute, wordAnswer } from "./wording";
import { tellSum, tellUnsure } from "./writer/others";
import { tellSection } from "./writer/section";

type AiAnswer = Pick<AiMessage, "content" | "evidence" | "actions" | "named">;

/** Where an answer is given, and what was said before it. */
interface Setting {
  question: string;
  context: AiContext;
  installation: Installation;
  lastAnswer?: string;
  centralChat?: CentralChat;
}

/** Answers what was asked at once, each question by itself; what answers two of them is told once. */
export async function answerAll(asked: readonly Asked[], setting: Setting): Promise<AiAnswer> {
  const each = await Promise.all(asked.map((one) => answerTo(one, setting)));
  const answers = [...new Map(each.map((answer) => [answer.content, answer])).values()];
  const [first] = answers;
  if (answers.length === 1) return first!;
  return {
    content: answers.map(({ content }) => content).join("\n\n"),
    evidence: joinedEvidence(answers.map(({ evidence }) => evidence!)),
    actions: uniqueActions(answers.flatMap(({ actions = [] }) => actions)),
    named: answers.at(-1)!.named,
  };
}

async function answerTo(asked: Asked, setting: Setting): Promise<AiAnswer> {
  const { question, context, installation, centralChat } = setting;
  if (asked.is === "talk") {
    return { content: createConversationalAnswer(asked.talk, context), evidence: conversationEvidence() };
  }
  if (asked.is === "refusal") {
    return { content: createScopeGuardAnswer(asked.refusal), evidence: refusalEvidence(asked.refusal) };
  }
  const { text, named, actions: own, intent, section } = await told(asked, setting);
  const modules = await modulesFor(asked, setting, intent);
  const knowledge =
    modules.length > 0 ? await loadKnowledgeModules(modules, section?.title ?? question, installation) : undefined;
  const sources = [...(section?.sources ?? []), ...(await selectFiscalKnowledge(question, installation))];
  const { tools, actions, promptContext } = executeAiReadTools(question, intent, context);
  const route = assessProfessionalRoute(question, context);
  const controls =
    section && shouldIncludeControlBlocks(question, context)
      ? ["", dataQualityBlock(context), "", professionalRoutingBlock(route)]
      : [];
  const answer = [text, ...controls].join("\n");
  const isComplete = asked.is === "query" || asked.is === "sum" || asked.is === "doubt" || intent !== undefined;
  const { text: wording, engineLabel } =
    decideKelvoHybridRoute(question, isComplete) === "immediate"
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
  return {
    // What rests on a figure or a rule stays; a model's words come with it.
    content: wording === undefined ? answer : `${answer}\n\nIl modello linguistico aggiunge: ${wording}`,
    evidence: answerEvidence(
      { context, route, sources, knowledge },
      { answerMode: wording === undefined ? "specialist_engine" : "local_model", engineLabel, intent, tools },
    ),
    actions: uniqueActions([...own, ...actions]),
    named,
  };
}

async function modulesFor(
  asked: Asked,
  { question, installation }: Setting,
  intent: OperationalIntent | undefined,
): Promise<KnowledgeModule[]> {
  const [module] = asked.is === "section" && !asked.section.startsWith("legge") ? asked.section.split("/") : [];
  return module
    ? [module as KnowledgeModule, "limiti-responsabilita"]
    : selectKnowledgeModules(question, installation, intent);
}

/** When a tax is due is told all the same where the data have none of it, and what an advance is. */
async function dueDateRule({ ask, rows, only }: Query, installation: Installation) {
  const { kind: kinds = ["redditi"], matter } = only ?? {};
  if ((ask !== "when" && !matter) || !rows.includes("taxes")) return undefined;
  const sections = await allSections(installation);
  const rules = sections.filter(({ dueDatesOf }) => kinds.some((kind) => dueDatesOf.includes(kind)));
  return rules.find(({ title }) => matter && speaksOf(matter, title)) ?? rules[0];
}

interface Said extends Answered {
  /** The text that was told. */
  section?: KnowledgeSection<string>;
}

async function told(
  asked: Exclude<Asked, { is: "talk" | "refusal" }>,
  { question, context, installation, lastAnswer }: Setting,
): Promise<Said> {
  const only = (text: string): Said => ({ text, named: {}, actions: [] });
  if (asked.is === "query") {
    const answer = answerQuery(asked.query, context);
    const rule = answer.isEmpty && (await dueDateRule(asked.query, installation));
    return rule ? { ...tellSection(rule, { question }, context), section: rule } : answer;
  }
  if (asked.is === "sum") return only(tellSum(asked.sum));
  if (asked.is === "doubt") {
    return only(
      lastAnswer ? `Si, a Telvara risulta cosi:\n${lastAnswer.split("\n")[0]}` : "Non ho ancora detto nulla.",
    );
  }
  if (asked.is === "section") {
    const section = textOf(asked.section, await allSections(installation), context);
    return { ...tellSection(section, { ...asked, question }, context), section };
  }
  const [module] = await selectKnowledgeModules(question, installation);
  const area = asked.proposals.length > 0 ? undefined : createKnowledgeModuleAnswer(module, context);
  return only([tellUnsure(asked, context), area].filter(Boolean).join("\n"));
}
