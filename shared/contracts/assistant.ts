import type { CompanySelection, Request } from "./request";
import type { ViewId } from "./views";

/** Whom the assistant speaks to. */
export type AiOperationalRole = "cliente" | "admin_azienda" | "contabile" | "commercialista" | "super_admin";

/** The everyday questions that are answered from the data alone. */
export type OperationalIntent =
  | "fattura_non_visibile_incassi"
  | "prima_nota_incasso"
  | "registra_incasso_fattura"
  | "registra_pagamento_fornitore"
  | "incasso_parziale"
  | "pagamento_parziale"
  | "partite_aperte"
  | "dove_registro_incasso"
  | "movimento_banca_riconciliazione"
  | "chiusura_contabile"
  | "radar_normativo"
  | "f24_senza_quietanza"
  | "movimento_banca_non_riconciliato"
  | "prima_nota_non_quadrata"
  | "fattura_non_inviata"
  | "stato_sdi"
  | "fattura_da_registrare"
  | "documento_mancante"
  | "f24_da_pagare"
  | "iva_da_controllare"
  | "ravvedimento_operoso"
  | "scadenza_fiscale"
  | "bilancio_gestionale"
  | "margini_costi_ricavi"
  | "attivita_kanban"
  | "richiesta_cliente"
  | "coda_commercialista"
  | "report_studio"
  | "sicurezza_backup"
  | "core_sync"
  | "cosa_devo_fare_oggi";

/** The topics of the guidance that comes with the application, one file each. */
export type KnowledgeModule =
  | "fatture"
  | "sdi"
  | "pec"
  | "f24"
  | "banca"
  | "prima-nota"
  | "iva"
  | "ravvedimento"
  | "bilancio"
  | "automazioni"
  | "kanban"
  | "studio"
  | "radar-normativo"
  | "core"
  | "sicurezza"
  | "limiti-responsabilita";

/** What can be counted in the data while an answer is made. */
export type ReadTool =
  | "financial_summary"
  | "invoice_exceptions"
  | "sdi_monitor"
  | "accounting_balance"
  | "tax_deadlines"
  | "f24_monitor"
  | "bank_reconciliation"
  | "studio_queue"
  | "document_gaps"
  | "closure_gate"
  | "normative_radar"
  | "core_sync";

/** What one read tool looked at while an answer was made. */
export interface AiToolEvidence {
  id: ReadTool;
  label: string;
  recordCount: number;
  summary: string;
}

/** A next step that an answer offers: a button that opens a view. */
export interface AiAction {
  id: string;
  label: string;
  view: ViewId;
  companyId: string;
  tone: "primary" | "warning";
  /** The one that the view shows. */
  invoiceId?: string;
}

/** How an answer was made and on what it rests. */
export interface AiEvidence {
  knowledgeVersion: string;
  moduleKnowledgeVersion?: string;
  verifiedAt: string;
  normativePeriod: string;
  dataScope: string;
  confidence: "operativa" | "da_verificare" | "professionale";
  /** Small talk, a refusal, a model's text, or the rules' own. */
  answerMode: "conversation" | "scope_guard" | "local_model" | "specialist_engine";
  engineLabel: string;
  intent?: OperationalIntent;
  operationalRole?: AiOperationalRole;
  knowledgeModules?: KnowledgeModule[];
  tools?: AiToolEvidence[];
  retrievalSections?: { module: KnowledgeModule; title: string; score: number; version: string }[];
  sources: {
    id: string;
    title: string;
    authority: string;
    url?: string;
    sourceType: "internal" | "official";
    sourceUpdatedAt: string;
    verifiedAt: string;
  }[];
  limitations: string[];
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
  /** Whom and what an answer names, by their ids and in its order, and how it stands: the next question may go on from it. */
  named?: {
    party?: string[];
    company?: string[];
    document?: string[];
    state?: string[];
    month?: string[];
    period?: string[];
    within?: string[];
    due?: string;
  };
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
