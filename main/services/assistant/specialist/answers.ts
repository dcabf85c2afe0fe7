import type { AiContext } from "../context";
import { selectKnowledgeModules } from "../knowledge/modules";
import type { Quote } from "../knowledge/quotes";
import type { Installation } from "../resources";
import { anyOf, conciseAnswer, normalizeQuestion } from "../text";
import { createBalanceAnalysisAnswer, isBalanceAnalysisIntent } from "./balance";
import {
  budgetGuidance,
  dataQuality,
  invoiceCheck,
  monthlyMargin,
  priorities,
  requestForDetails,
  studioQueue,
  unsentInvoices,
  vatEstimate,
} from "./company-data";
import { createKnowledgeModuleAnswer } from "./modules";
import { practiceTopics } from "./practice";

type Test = (question: string, context: AiContext) => boolean;

function speaksOf(...phrases: string[]): Test {
  const words = anyOf(...phrases);
  return (question) => words.test(question);
}

const ofInvoices = speaksOf("fattur…", "sdi", "xml");
const ofSending = speaksOf("inviat…");
const ofStudio = speaksOf("studio", "client…", "scadenz…", "f24", "revision…");

/** Answers over the data. The first whose test holds for the normalised question is given. */
const overData: [Test, answer: (context: AiContext) => string][] = [
  [asksForBudget, budgetGuidance],
  [isBalanceAnalysisIntent, createBalanceAnalysisAnswer],
  [speaksOf("calcol…", "corrett…", "quadra…", "affidabil…", "bug", "dati"), dataQuality],
  [(question, context) => context.profile === "commercialista" && ofStudio(question, context), studioQueue],
  [speaksOf("oggi", "priorit…", "urgen…", "fare"), priorities],
  // A VAT number is no VAT.
  [speaksOf("(?<!\\b(?:partit[ae]|p) )iva", "liquidazion…"), vatEstimate],
  [(question, context) => ofInvoices(question, context) && ofSending(question, context), unsentInvoices],
  [ofInvoices, invoiceCheck],
  [speaksOf("margin…", "conto economico", "cost[oi]", "ricav[oi]"), monthlyMargin],
];

function asksForBudget(question: string): boolean {
  return /\bbudget\b/.test(question) && /\b(dove|trovo|impost|inser|modific|funzion|arriva|recuperat)/.test(question);
}

/**
 * What the rules say to a question that nothing else has understood. There is always an answer: a fixed one of tax
 * practice, how the data of its field stand, or at last a request for details.
 */
export async function specialistAnswer(
  question: string,
  context: AiContext,
  installation: Installation,
): Promise<Quote> {
  const asked = normalizeQuestion(question);
  const topic = practiceTopics.find(({ names }) => names.test(asked));
  if (topic) {
    const lines = topic.lines(asked, context);
    return {
      text: conciseAnswer(lines.map((line) => (typeof line === "string" ? line : line.text))),
      sources: lines.flatMap((line) => (typeof line === "string" ? [] : line.sources)),
    };
  }
  const [, answer] = overData.find(([fits]) => fits(asked, context)) ?? [];
  const [module] = answer ? [] : await selectKnowledgeModules(question, installation);
  const text = answer?.(context) ?? createKnowledgeModuleAnswer(module, context) ?? requestForDetails(context);
  return { text, sources: [] };
}
