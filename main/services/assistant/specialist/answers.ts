import type { KnowledgeModule } from "../../../../shared/contracts";
import type { AiContext } from "../context";
import { anyOf, normalizeQuestion } from "../text";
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
import { createProfessionalFiscalAnswer } from "./fiscal-topics";
import { createKnowledgeModuleAnswer } from "./modules";

type Test = (question: string, context: AiContext) => boolean;

function speaksOf(...phrases: string[]): Test {
  const words = anyOf(...phrases);
  return (question) => words.test(question);
}

const ofInvoices = speaksOf("fattur…", "sdi", "xml");
const ofStudio = speaksOf("studio", "client…", "scadenz…", "f24", "revision…");
const ofSending = speaksOf("inviat…");

/** Answers over the data. The first whose test holds for the normalised question is given. */
const answers: [Test, answer: (context: AiContext, question: string) => string][] = [
  [asksForBudget, budgetGuidance],
  [isBalanceAnalysisIntent, createBalanceAnalysisAnswer],
  [speaksOf("calcolo", "calcoli", "calcolat…", "corrett…", "quadra…", "affidabil…", "bug", "dati"), dataQuality],
  [(question, context) => context.profile === "commercialista" && ofStudio(question, context), studioQueue],
  [speaksOf("oggi", "priorit…", "urgen…", "fare"), priorities],
  [speaksOf("iva", "liquidazion…"), vatEstimate],
  [(question, context) => ofInvoices(question, context) && ofSending(question, context), unsentInvoices],
  [ofInvoices, invoiceCheck],
  [speaksOf("margin…", "conto economico", "costi", "ricavi"), monthlyMargin],
];

function asksForBudget(question: string): boolean {
  return /\bbudget\b/.test(question) && /\b(dove|trovo|impost|inser|modific|funzion|arriva|recuperat)/.test(question);
}

/**
 * What the rules say to a question that has no operational answer. There is always an answer. Of the modules that the
 * question speaks of, the best comes first.
 */
export function createExpertEngineAnswer(question: string, context: AiContext, modules: KnowledgeModule[]): string {
  const asked = normalizeQuestion(question);
  const [, answer] = answers.find(([fits]) => fits(asked, context)) ?? [];
  return (
    createProfessionalFiscalAnswer(asked, context) ??
    answer?.(context, asked) ??
    createKnowledgeModuleAnswer(modules[0], context) ??
    requestForDetails(context)
  );
}
