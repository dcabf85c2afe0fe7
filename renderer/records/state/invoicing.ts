import type { FatturaPaValidation, InvoiceCycle } from "../../../shared/contracts";

export interface InvoicingState {
  selectedInvoiceId?: string;
  invoiceTab: "active" | "passive";
  invoiceStatusFilter: string;
  invoicePassiveStatusFilter: string;
  /** Amount bounds as typed. */
  invoiceAmountMin: string;
  invoiceAmountMax: string;
  invoiceSort: string;
  invoiceDraftType: string;
  /** As it was changed in the form. */
  invoiceDraftDate?: string;
  invoiceDraftRelatedInvoiceId?: string;
  /** The refused invoice in whose place the draft is written. */
  invoiceDraftReplacesId?: string;
  validationResult?: FatturaPaValidation;
  importXmlCycle: InvoiceCycle;
}

export function invoicingState(): InvoicingState {
  return {
    invoiceTab: "active",
    invoiceStatusFilter: "all",
    invoicePassiveStatusFilter: "all",
    invoiceAmountMin: "",
    invoiceAmountMax: "",
    invoiceSort: "newest",
    invoiceDraftType: "TD01",
    importXmlCycle: "passiva",
  };
}
