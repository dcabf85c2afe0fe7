import type { SettledInvoice } from "./accounting";
import type { Counterparty } from "./registries";
import type { CompanySelection, InvoiceReference, Request } from "./request";
import type { VatSectional } from "./vat";

export interface CatalogEntry {
  code: string;
  label: string;
  description: string;
}

export interface FiscalCatalogs {
  invoiceTypes: (CatalogEntry & { group: string })[];
  vatRates: { rate: number; label: string; description: string; requiresNature: boolean }[];
  vatNatures: (CatalogEntry & { macro: string })[];
  paymentTerms: CatalogEntry[];
  paymentModes: CatalogEntry[];
}

export type InvoiceCycle = "attiva" | "passiva";

export type InvoiceState =
  "bozza" | "validata" | "emessa" | "xml_generato" | "inviata_sdi" | "consegnata" | "scartata" | "archiviata";

export type SdiState = "non_inviata" | "in_coda" | "inviata" | "consegnata" | "scartata";

/**
 * When the VAT of a sale is owed, and by whom, as far as a document says more than "at once": D, once it is paid for; S,
 * by the customer, who pays it to the State himself (split payment).
 */
type VatDue = "D" | "S";

export interface InvoiceLine {
  id: string;
  productCode?: string;
  description: string;
  quantity: number;
  unitOfMeasure?: string;
  unitPrice: number;
  vatRate: number;
  /** On imported lines, whose document rounds once for each rate; elsewhere it follows from price and rate. */
  vat?: number;
  /** Present exactly when the rate is 0. */
  vatNature?: string;
  vatNorm?: string;
  esigibilitaIva?: VatDue;
  /** Of a purchase: how much of its VAT is deducted. All of it on lines that earlier versions have entered. */
  vatRecoverabilityPercent?: number;
  accountCode?: string;
  costCenterCode?: string;
  projectCode?: string;
}

/** An invoice that a credit note names. */
export interface CreditedInvoice {
  number: string;
  date?: string;
  /** How much of the note's lines name it, from 0 to 1, where all of them say so. */
  share?: number;
}

export interface OtherCredit extends CreditedInvoice {
  invoiceId?: string;
  amount: number;
}

export interface InvoiceInstallment {
  id: string;
  dueDate: string;
  amount: number;
}

export interface InvoiceWithholding {
  type: string;
  taxableAmount: number;
  rate: number;
  amount: number;
  paymentReason: string;
}

export interface InvoicePensionFund {
  fundType: string;
  rate: number;
  contributionAmount: number;
  taxableAmount: number;
  vatRate: number;
  vatNature?: string;
  esigibilitaIva?: VatDue;
  vatRecoverabilityPercent?: number;
  withholdingApplied: boolean;
}

/** What posting to the journal writes onto an invoice. */
export interface InvoiceRegistration {
  accountingMovementId: string;
  accountingProtocol: string;
  accountingRegisteredAt: string;
  accountingProtocolDate: string;
  accountingRegister: "iva_vendite" | "iva_acquisti";
  accountingSectional: VatSectional;
  accountingAnnualSequence: number;
  accountingRegisteredByName: string;
  accountingRegistrationStatus: "registrato";
}

export interface Invoice extends Partial<InvoiceRegistration> {
  id: string;
  companyId: string;
  /** The counterparty: the customer of an active invoice, the supplier of a passive one. */
  customerId: string;
  supplierName?: string;
  cycle: InvoiceCycle;
  number: string;
  year: number;
  issueDate: string;
  dueDate: string;
  type: string;
  paymentMode: string;
  paymentTerms: string;
  causale?: string;
  relatedInvoiceId?: string;
  relatedInvoiceNumber?: string;
  relatedInvoiceDate?: string;
  /** Of a note: nobody else owes what it corrects, since the company had invoiced itself. */
  correctsOwn?: true;
  /** Of a supplier's credit that was integrated without his own note: the purchase that it lowers. */
  creditedInvoiceId?: string;
  /** Of a credit note for several invoices: what falls to the others. The rest of it belongs to the related one. */
  otherCredits?: OtherCredit[];
  bolloVirtuale: boolean;
  bolloAmount: number;
  installments: InvoiceInstallment[];
  withholding?: InvoiceWithholding;
  pensionFund?: InvoicePensionFund;
  /** What the counterparty gets or owes of `totale`: not what is withheld, nor VAT that the buyer pays to the State. */
  amountDue?: number;
  state: InvoiceState;
  sdiState: SdiState;
  lines: InvoiceLine[];
  /** On the whole of an imported document, a surcharge below zero: it lowers what is owed, not what is taxed. */
  discount?: number;
  imponibile: number;
  imposta: number;
  totale: number;
  /** What an imported document asks to be paid, where that is less or more than what it charges. */
  statedPayment?: number;
  xmlHash?: string;
  /** Under which its file goes to the exchange system, without the ending. No other file of the sender ever has it. */
  sdiFileName?: string;
  /** The account to which its customer is asked to transfer what he owes, as its file was sent. */
  iban?: string;
  /** Its counterparty as its file was sent, where other data are known of it since. */
  partyAsSent?: Counterparty;
  /** The user who has read on the portal what the exchange system answered; none where a receipt says it. */
  sdiReadBy?: string;
  /**
   * When the exchange system refused it, or the invoice in whose place it is still to be sent. Earlier versions have kept it
   * as the time of the last change alone.
   */
  refusedAt?: string;
  /** What had posted it when it was refused. */
  refusedMovementId?: string;
  /** The tax regime under which it was issued. Earlier versions have kept none: then that of its date holds. */
  regimeFiscale?: string;
  /** Imported by mistake: it stays in sight and counts nowhere. */
  withdrawal?: { reason: string; at: string; byName: string };
  /** The refused invoice in whose place it was written. */
  replacesInvoiceId?: string;
  createdAt: string;
  updatedAt: string;
}

/** What the editor sends to draft an invoice. */
export interface InvoiceDraftPayload
  extends Pick<
    Invoice,
    | "customerId"
    | "issueDate"
    | "dueDate"
    | "type"
    | "paymentMode"
    | "paymentTerms"
    | "causale"
    | "relatedInvoiceId"
    | "replacesInvoiceId"
    | "withholding"
    | "pensionFund"
  > {
  bolloVirtuale?: boolean;
  bolloAmount?: number;
  /** Without instalments the whole amount falls due on `dueDate`. */
  installments?: Omit<InvoiceInstallment, "id">[];
  lines: Omit<InvoiceLine, "id" | "vat" | "vatRecoverabilityPercent">[];
}

export interface FatturaPaIssue {
  field: string;
  message: string;
  severity: "error" | "warning";
}

export interface FatturaPaValidation {
  valid: boolean;
  issues: FatturaPaIssue[];
}

export interface SdiProviderSettings {
  enabled: boolean;
  providerName: string;
  mode: "manuale" | "api-provider" | "pec";
  apiKeyStored: boolean;
  apiBaseUrl?: string;
  pecAddress?: string;
  lastSyncAt?: string;
}

export interface SdiChannelUse {
  /** An invoice that is queued also goes out: elsewhere its user hands over the XML. */
  transmits: boolean;
  /** Who runs the installation, for a user who has to ask them for a change of the channel. */
  changedOnlyBy?: string[];
}

export interface SdiLogEntry {
  id: string;
  invoiceId: string;
  level: "info" | "warn";
  operation: "import" | "xml" | "provider" | "dispatch" | "waiting" | "outcome";
  message: string;
  occurredAt: string;
}

export interface ClassificationRule {
  id: string;
  companyId: string;
  name: string;
  source: "article" | "description" | "customer" | "supplier" | "vatNature";
  match: string;
  accountCode: string;
  costCenterCode: string;
  revenueCenterCode: string;
  projectCode: string;
  priority: number;
  active: boolean;
}

export interface ClassificationSuggestion {
  invoiceId: string;
  lineId: string;
  sourceLabel: string;
  accountCode: string;
  costCenterCode: string;
  revenueCenterCode: string;
  projectCode: string;
  confidence: number;
  reason: string;
}

/** What somebody else has written: the XML itself or, as base64, a file that holds it, signed or not. */
export interface InvoiceFile extends CompanySelection {
  xml: string;
  cycle?: InvoiceCycle;
}

/** What speaks against a file refuses it, unless the user has confirmed that. A request that names no doubts asks for no check. */
export interface InvoiceImport extends InvoiceFile {
  confirmedDoubts?: string[];
}

/** The first invoice of a file, with the names of all and what is to be known of them, a sentence for each matter. */
export interface ImportedInvoice extends Invoice {
  imported: string[];
  remarks: string[];
}

/** The newest invoices of both cycles, whom they name, and how far they are settled. */
export interface NewestInvoices {
  invoices: Invoice[];
  customers: Counterparty[];
  settledInvoices: SettledInvoice[];
}

export interface InvoicingQueries {
  /** Why a file might not be meant to be imported, a sentence for each reason. */
  "invoice.importDoubts": Request<InvoiceFile, string[]>;
  "catalogs.fiscal": Request<undefined, FiscalCatalogs>;
  "invoices.list": Request<(CompanySelection & { state?: InvoiceState }) | undefined, Invoice[]>;
  /** What their list shows first, long before the whole archive is there. */
  "invoices.newest": Request<CompanySelection | undefined, NewestInvoices>;
  "invoice.detail": Request<InvoiceReference, Invoice | undefined>;
  "invoice.xmlPreview": Request<InvoiceReference, string>;
  "classification.rules": Request<CompanySelection | undefined, ClassificationRule[]>;
  "classification.suggestions": Request<
    (Partial<InvoiceReference> & CompanySelection) | undefined,
    ClassificationSuggestion[]
  >;
  "sdi.provider": Request<undefined, SdiProviderSettings & SdiChannelUse>;
  "sdi.logs": Request<Partial<InvoiceReference> | undefined, SdiLogEntry[]>;
}

export interface InvoicingCommands {
  "invoice.create": Request<InvoiceDraftPayload, Invoice>;
  "invoice.importXml": Request<InvoiceImport, ImportedInvoice>;
  "invoice.importPassiveXml": Request<Omit<InvoiceImport, "cycle">, ImportedInvoice>;
  /** Takes a received invoice out of the books. Its file can be imported again. */
  "invoice.withdraw": Request<InvoiceReference & { reason: string }, Invoice>;
  /** How much of the VAT of a purchase is deducted: of one line, or of all. What is in the journal follows. */
  "invoice.setDeductibleVat": Request<
    InvoiceReference & { lineId?: string; vatRecoverabilityPercent: number },
    Invoice
  >;
  /** Tells which invoice a note corrects; without one it is a debt of its own. */
  "invoice.linkNote": Request<InvoiceReference & { relatedInvoiceId?: string }, Invoice>;
  "invoice.validate": Request<InvoiceReference, FatturaPaValidation>;
  "invoice.issue": Request<InvoiceReference, Invoice>;
  "invoice.generateXml": Request<InvoiceReference, { invoice: Invoice; xml: string }>;
  "invoice.exportXml": Request<InvoiceReference, { path: string }>;
  "invoice.exportPdf": Request<InvoiceReference, { path: string }>;
  /** `toHandOver`: nothing takes the invoice out of the queue, its user has to. */
  "invoice.sendSdi": Request<InvoiceReference, Invoice & { toHandOver: boolean }>;
  "classification.upsertRule": Request<Omit<ClassificationRule, "id"> & { id?: string }, ClassificationRule>;
  "classification.applyInvoice": Request<InvoiceReference, ClassificationSuggestion[]>;
  "sdi.updateProvider": Request<Partial<SdiProviderSettings>, SdiProviderSettings>;
}
