import type { KnowledgeModule } from "../../../../shared/contracts";
import type { AiContext } from "../context";
import { normalizeQuestion } from "../text";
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

/** Whether a question, in small letters, holds one of these pieces, also within a word. */
function speaksOf(...pieces: string[]): Test {
  return (question) => pieces.some((piece) => question.includes(piece));
}

const ofInvoices = speaksOf("fattur", "sdi", "xml");
const ofStudio = speaksOf("studio", "client", "scadenz", "f24", "revision");

/** Answers over the data. The first whose test holds is given. */
const answers: [Test, answer: (context: AiContext) => string][] = [
  [asksForBudget, budgetGuidance],
  [(question) => isBalanceAnalysisIntent(normalizeQuestion(question)), createBalanceAnalysisAnswer],
  [speaksOf("calcol", "corrett", "quadra", "affidabil", "bug", "dati"), dataQuality],
  [(question, context) => context.profile === "commercialista" && ofStudio(question, context), studioQueue],
  [speaksOf("oggi", "priorit", "urgen", "fare"), priorities],
  [speaksOf("iva", "liquidazione"), vatEstimate],
  [(question, context) => ofInvoices(question, context) && question.includes("inviat"), unsentInvoices],
  [ofInvoices, invoiceCheck],
  [speaksOf("margine", "conto economico", "costi", "ricavi"), monthlyMargin],
];

function asksForBudget(question: string): boolean {
  const text = normalizeQuestion(question);
  return /\bbudget\b/.test(text) && /\b(dove|trovo|impost|inser|modific|funzion|arriva|recuperat)/.test(text);
}

/**
 * What the rules say to a question that has no operational answer. There is always an answer. Of the modules that the
 * question speaks of, the best comes first.
 */
export function createExpertEngineAnswer(question: string, context: AiContext, modules: KnowledgeModule[]): string {
  const asked = question.toLowerCase();
  const [, answer] = answers.find(([fits]) => fits(asked, context)) ?? [];
  return (
    createProfessionalFiscalAnswer(asked, context) ??
    answer?.(context) ??
    createKnowledgeModuleAnswer(modules[0], context) ??
    requestForDetails(context)
  );
}
