import type { CompanySelection, InvoiceReference, Request } from "./request";

export interface ConservationSettings {
  companyId: string;
  enabled: boolean;
  providerType: "agenzia_entrate" | "esterno";
  providerName: string;
  endpoint?: string;
  /** Only in the stored record, never in an answer. */
  apiKey?: string;
  apiKeyStored: boolean;
  agreementConfirmed: boolean;
  lastTestAt?: string;
  lastTestStatus?: "success" | "failure";
  lastTestMessage?: string;
}

export interface ConservationSubmission {
  id: string;
  companyId: string;
  invoiceId: string;
  xmlHash: string;
  status: "da_inviare" | "preso_in_carico" | "inviato" | "scartato";
  providerName: string;
  updatedAt: string;
  /** While an attempt is under way: when it began. */
  startedAt?: string;
  submittedAt?: string;
  providerReference?: string;
  detail?: string;
  errorMessage?: string;
}

export interface ConservationQueries {
  "conservation.settings": Request<undefined, ConservationSettings[]>;
  "conservation.submissions": Request<undefined, ConservationSubmission[]>;
}

export interface ConservationCommands {
  "conservation.updateSettings": Request<
    Pick<ConservationSettings, "enabled" | "providerName" | "endpoint" | "apiKey" | "agreementConfirmed"> &
      Partial<Pick<ConservationSettings, "providerType">> &
      CompanySelection,
    ConservationSettings
  >;
  "conservation.testConnection": Request<CompanySelection, ConservationSettings>;
  "conservation.submitInvoice": Request<InvoiceReference, ConservationSubmission>;
}
