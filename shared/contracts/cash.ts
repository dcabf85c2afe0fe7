import type { CompanySelection, FileAttachment, Request } from "./request";

export interface FiscalCaseControl {
  id: string;
  caseType: "reverse_charge" | "split_payment" | "withholding" | "asset" | "foreign_document";
  severity: "critical" | "warning";
  title: string;
  detail: string;
  accountingHint: string;
  action: string;
}

export type RiskLevel = "verde" | "giallo" | "rosso";

/** The first look at a document, whose verdict is a traffic light. */
export interface Risk {
  level: RiskLevel;
  message: string;
  reasons: string[];
}

/**
 * A tax for one period: "iva", or what tells a deadline apart from the others of its period, such as "ritenute" or
 * "inps-05". `shared/taxes.ts` has the names of what no deadline asks for.
 */
export interface TaxId {
  tax: string;
  /** As the deadline has it; of VAT the last month of its period. */
  period: string;
}

/** A row of an F24 form: what it pays of one tax. */
export interface F24Row extends TaxId {
  /** All that is paid with the row. */
  amount: number;
  /** What of it is no tax but a cost: interest and, of a late payment, the penalty. */
  surcharge?: number;
  /** The account on which the tax is owed. */
  accountCode: string;
}

/** How a document counts for taxes, and the special cases that a professional has to check. */
interface TaxTreatment {
  deductible: "si" | "parziale" | "da_verificare" | "no";
  costDeductibilityPercent?: number;
  vatRecoverabilityPercent?: number;
  deductibilityRuleId?: string;
  deductibilityReason?: string;
  businessSector?: string;
  professionalNote?: string;
  professionalOverride?: boolean;
  reverseCharge?: boolean;
  splitPayment?: boolean;
  withholding?: boolean;
  asset?: boolean;
  foreignDocument?: boolean;
}

/** What every document of the cash book says of itself. */
interface CashPayload extends FileAttachment, TaxTreatment {
  date: string;
  direction: "entrata" | "uscita";
  subjectType?: "cliente" | "fornitore" | "altro";
  subjectId?: string;
  subjectName: string;
  category: string;
  description: string;
  amount: number;
  vatRate: number;
  vatNature?: string;
  paymentStatus: "pagato" | "non_pagato" | "parziale";
  dueDate?: string;
  paidAt?: string;
  accountCode: string;
  costCenterCode?: string;
  projectCode?: string;
  notes?: string;
}

/** A receipt, a bank statement or another document. */
export interface VoucherPayload extends CashPayload {
  type: "scontrino" | "ricevuta" | "estratto_conto" | "altro";
}

export interface F24Payload extends CashPayload {
  type: "f24";
  /** What it pays. Its amount is their sum. */
  rows?: F24Row[];
  /** What of its amount was paid with VAT credit in place of money. It is taken off the credit that is left. */
  vatCredit?: number;
  f24DocumentType?: "modello" | "ricevuta_controllo" | "quietanza_addebito" | "quietanza_saldo_zero";
  f24Protocol?: string;
  f24PaymentOutcome?: "da_verificare" | "positivo" | "negativo";
}

/** What the cash document form sends. */
export type CashLedgerPayload = F24Payload | VoucherPayload;

export interface CashPayment {
  movementId: string;
  date: string;
  amount: number;
}

interface StoredDocument {
  id: string;
  companyId: string;
  /** The amount with its VAT. */
  total: number;
  professionalControls?: FiscalCaseControl[];
  risk: Risk;
  createdAt: string;
  /** When a bank movement was last matched to an invoice. */
  updatedAt?: string;
  movementId?: string;
  managementItemId?: string;
  /** The movement that took it back, its own id where it had none to take back: then it counts nowhere. */
  reversedBy?: string;
}

export interface Voucher extends VoucherPayload, StoredDocument {
  /** Of a receipt that was entered as unpaid: what was paid of it since. */
  payments?: CashPayment[];
}

export interface F24Form extends F24Payload, StoredDocument {
  /** It is paid whole, with what its own fields say. */
  payments?: undefined;
  /** Of a paid form: it was made before. Taking its payment back leaves it to be paid. */
  wasPrepared?: true;
  /** Of a form that has paid less than it was prepared for: its rows as they were. The rest is still owed. */
  preparedRows?: F24Row[];
  /** In place of rows, of a form of an older archive: the one tax that it names. `f24Rows` reads it. */
  pays?: TaxId;
  /** The same of what goes beyond the tax. */
  surcharge?: number;
}

export type CashLedgerDocument = F24Form | Voucher;

export interface CashQueries {
  "cash.documents": Request<CompanySelection | undefined, CashLedgerDocument[]>;
}

export interface CashCommands {
  "cash.createDocument": Request<CashLedgerPayload & CompanySelection, CashLedgerDocument>;
  /** Without an account the bank is meant. */
  "cash.payDocument": Request<
    { documentId: string; date: string; amount: number; accountCode?: string; note?: string },
    CashLedgerDocument
  >;
  "cash.reverseDocument": Request<{ documentId: string }, CashLedgerDocument>;
  /** Changes an F24 form that was prepared. Once its payment stands in the journal, only what proves it. */
  "cash.completeF24": Request<F24Payload & { documentId: string }, F24Form>;
}
