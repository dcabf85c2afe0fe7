import type { CompanySelection, Request } from "./request";

/** What one read tool looked at while an answer was made. */
export interface AiToolEvidence {
  id: string;
  label: string;
  recordCount: number;
  summary: string;
}

/** A next step that an answer offers: a button that opens a view. */
export interface AiAction {
  id: string;
  label: string;
  view: string;
  companyId: string;
  tone: "primary" | "warning";
}

/** How an answer was made and on what it rests. */
export interface AiEvidence {
  knowledgeVersion: string;
  moduleKnowledgeVersion?: string;
  verifiedAt?: string;
  normativePeriod?: string;
  dataScope?: string;
  confidence: "operativa" | "da_verificare" | "professionale";
  answerMode: "conversation" | "scope_guard" | "local_model" | "specialist_engine";
  engineLabel: string;
  intent?: string;
  operationalRole?: string;
  knowledgeModules?: string[];
  tools?: AiToolEvidence[];
  retrievalSections?: { module: string; title: string; score: number; version: string }[];
  sources?: {
    id: string;
    title: string;
    authority: string;
    url?: string;
    sourceType: "internal" | "official";
    sourceUpdatedAt?: string;
    verifiedAt?: string;
  }[];
  limitations?: string[];
}

export interface AiMessage {
  id: string;
  role: "user" | "assistant";
  companyId: string;
  /** Absent on the greeting of the seed, which is nobody's. */
  userId?: string;
  content: string;
  evidence?: AiEvidence;
  actions?: AiAction[];
  createdAt: string;
}

export interface AiSettings {
  enabled: boolean;
  /** The central service, or a language-model server on the local machine. */
  provider: "kelvo" | "lmstudio";
  baseUrl: string;
  model: string;
  temperature: number;
  lastTestAt?: string;
  lastTestStatus?: "success" | "failure";
  lastTestMessage?: string;
  lastAvailableModels?: string[];
}

export interface AssistantQueries {
  "ai.messages": Request<undefined, AiMessage[]>;
  "ai.settings": Request<undefined, AiSettings>;
}

export interface AssistantCommands {
  "ai.ask": Request<{ question: string } & CompanySelection, AiMessage>;
  "ai.clear": Request<CompanySelection | undefined, { cleared: number }>;
}
