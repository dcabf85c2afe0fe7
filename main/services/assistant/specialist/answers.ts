import type { KnowledgeModule } from "../../../../shared/contracts";
import type { AiContext } from "../context";
import type { Question } from "../question";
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

type Answer = (context: AiContext, question: Question) => string;

/** Answers over the data. The first whose test holds for the normalised question is given. */
const answers: [Test, Answer][] = [
  [asksForBudget, budgetGuidance],
  [isBalanceAnalysisIntent, createBalanceAnalysisAnswer],
  [speaksOf("calcolo", "calcoli", "calcolat…", "corrett…", "quadra…", "affidabil…", "bug", "dati"), dataQuality],
  [(question, context) => context.profile === "commercialista" && ofStudio(question, context), studioQueue],
  [speaksOf("oggi", "priorit…", "urgen…", "fare"), priorities],
  [speaksOf("(?<!partita )iva", "liquidazion…"), vatEstimate],
  [(question, context) => ofInvoices(question, context) && ofSending(question, context), unsentInvoices],
  [ofInvoices, invoiceCheck],
  [speaksOf("margin…", "conto economico", "costi", "ricavi"), monthlyMargin],
];

/** Whoever asks what something is or how it is done wants no figures of his own. */
const ofOwnData =
  /\b(quant[aeio]|quali|saldo|totale|ho|abbiamo|mi[oae]|miei|nostr[aeio]|devo|dobbiamo|quando|versare|verso|versiamo|pagare|pago|paghiamo|stimata|liquidazione|calcola\w*|dammi|dimmi|mostra\w*)\b/;

function asksForBudget(question: string): boolean {
  return /\bbudget\b/.test(question) && /\b(dove|trovo|impost|inser|modific|funzion|arriva|recuperat)/.test(question);
}

/**
 * What the rules say to a question that has no operational answer. There is always an answer: that of a topic of tax
 * practice, what the assistant's guidance explains, figures, or at last how the best module of the question stands.
 */
export function createExpertEngineAnswer(
  question: Question,
  context: AiContext,
  modules: KnowledgeModule[],
  explanation?: string,
): string {
  const asked = normalizeQuestion(question.plain);
  const [, answer] = answers.find(([fits]) => fits(asked, context)) ?? [];
  const wantsFigures =
    question.asks !== "how" &&
    (question.period !== undefined || ofOwnData.test(asked) || isBalanceAnalysisIntent(asked));
  return (
    createProfessionalFiscalAnswer(question, context) ??
    (wantsFigures ? undefined : explanation) ??
    answer?.(context, question) ??
    explanation ??
    createKnowledgeModuleAnswer(modules[0], context) ??
    requestForDetails(context)
  );
}
