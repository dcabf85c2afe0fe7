import type { DeductibilityRule, VatSectional } from "./accounting";
import type { CompanySelection, InvoiceReference, Request } from "./request";

// Registries

export interface Company {
  id: string;
  ragioneSociale: string;
  partitaIva: string;
  codiceFiscale: string;
  /** The FatturaPA tax regime, for example "RF01". */
  regimeFiscale: string;
  codiceSdi: string;
  pec: string;
  email: string;
  telefono: string;
  indirizzo: string;
  comune: string;
  provincia: string;
  cap: string;
  paese: string;
  ateco: string;
  rea: string;
  capitaleSociale: number;
  iscrizioneRegistroImprese?: string;
  /** Month and day, "MM-DD". */
  fiscalYearStart: string;
  fiscalYearEnd: string;
  ivaPeriodicity: "mensile" | "trimestrale";
  accountingRegime: "ordinaria" | "semplificata" | "forfettario";
  /** Absent, like the four fields after it, while the fiscal profile is still to be checked. */
  legalForm?: "ditta_individuale" | "professionista" | "societa_persone" | "societa_capitali" | "ente" | "altro";
  withholdingAgent?: boolean;
  hasEmployees?: boolean;
  inpsManagement?: "nessuna" | "artigiani" | "commercianti" | "gestione_separata" | "altro";
  irapSubject?: boolean;
  chartOfAccountsTemplate: string;
  defaultVatAccount: string;
  defaultCustomerAccount: string;
  defaultSupplierAccount: string;
  iban: string;
  bankName: string;
  accountantName: string;
  accountantEmail: string;
  accountantPhone: string;
  accountantFiscalCode: string;
  sdiChannel: "provider" | "pec" | "manuale";
  sdiProvider: string;
  /** A PNG or JPEG picture as a data URL. */
  logoDataUrl?: string;
  fiscalProfileReviewedAt?: string;
  fiscalProfileReviewedBy?: string;
  deductibilityRules?: DeductibilityRule[];
  demoEnvironment?: boolean;
  setupCompleted?: boolean;
}

type FiscalProfile = Pick<
  Company,
  "legalForm" | "withholdingAgent" | "hasEmployees" | "inpsManagement" | "irapSubject"
>;

/** `null` opens a question of the fiscal profile again. */
export type CompanyPayload = Partial<Omit<Company, keyof FiscalProfile>> & {
  [Question in keyof FiscalProfile]?: FiscalProfile[Question] | null;
};

export type CounterpartyKind = "cliente" | "fornitore" | "entrambi";

/** A customer or supplier: both live in `customers`. */
export interface Counterparty {
  id: string;
  companyId: string;
  kind?: CounterpartyKind;
  denominazione: string;
  partitaIva: string;
  codiceFiscale: string;
  codiceSdi: string;
  pec: string;
  email?: string;
  indirizzo: string;
  comune: string;
  provincia: string;
  cap: string;
  paese: string;
}

export interface Product {
  id: string;
  companyId: string;
  code: string;
  description: string;
  unitOfMeasure: string;
  unitPrice: number;
  vatRate: number;
  vatNature?: string;
  accountCode: string;
  costCenterCode: string;
  projectCode?: string;
  kind: "servizio" | "bene" | "canone" | "consulenza";
}

// Fiscal catalogs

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

// Invoices

export type InvoiceCycle = "attiva" | "passiva";

export type InvoiceState =
  "bozza" | "validata" | "emessa" | "xml_generato" | "inviata_sdi" | "consegnata" | "scartata" | "archiviata";

export type SdiState = "non_inviata" | "in_coda" | "inviata" | "consegnata" | "scartata";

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
  accountCode?: string;
  costCenterCode?: string;
  projectCode?: string;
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
  bolloVirtuale: boolean;
  bolloAmount: number;
  installments: InvoiceInstallment[];
  withholding?: InvoiceWithholding;
  pensionFund?: InvoicePensionFund;
  /** What remains to pay of `totale` once the withholding is taken off. */
  amountDue?: number;
  state: InvoiceState;
  sdiState: SdiState;
  lines: InvoiceLine[];
  imponibile: number;
  imposta: number;
  totale: number;
  xmlHash?: string;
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
    | "withholding"
    | "pensionFund"
  > {
  bolloVirtuale?: boolean;
  bolloAmount?: number;
  /** Without instalments the whole amount falls due on `dueDate`. */
  installments?: Omit<InvoiceInstallment, "id">[];
  lines: Omit<InvoiceLine, "id" | "vat">[];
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

// Exchange system

export interface SdiProviderSettings {
  enabled: boolean;
  providerName: string;
  mode: "manuale" | "api-provider" | "pec";
  apiKeyStored: boolean;
  apiBaseUrl?: string;
  pecAddress?: string;
  lastSyncAt?: string;
}

export interface SdiLogEntry {
  id: string;
  invoiceId: string;
  level: "info" | "warn";
  operation: "import" | "xml" | "provider" | "dispatch" | "waiting";
  message: string;
  occurredAt: string;
}

// Classification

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

// Certified mail

export interface PecMailboxSettings {
  id: string;
  companyId: string;
  enabled: boolean;
  providerPreset: string;
  providerName: string;
  emailAddress: string;
  username: string;
  /** Only in the stored record, never in an answer. */
  password?: string;
  passwordStored: boolean;
  imapHost: string;
  imapPort: number;
  imapSecure: boolean;
  smtpHost: string;
  smtpPort: number;
  smtpSecure: boolean;
  lastTestAt?: string;
  lastTestStatus?: "success" | "failure";
  lastTestMessage?: string;
  lastSyncAt?: string;
}

export type PecReceiptType = "scarto" | "mancata_consegna" | "consegna" | "accettazione" | "altro";

export interface PecMessage {
  id: string;
  companyId: string;
  mailboxId: string;
  messageUid: string;
  direction: "inbound";
  subject: string;
  from: string;
  to: string[];
  receivedAt: string;
  status: "attenzione" | "collegata" | "da_leggere";
  receiptType?: PecReceiptType;
  linkedInvoiceId?: string;
  hasAttachments: boolean;
  attachmentNames: string[];
  bodyPreview: string;
}

export interface PecConnectionTest {
  ok: boolean;
  companyId: string;
  providerName: string;
  emailAddress: string;
  imapOk: boolean;
  smtpOk: boolean;
  testedAt: string;
  message: string;
}

export interface PecSyncSummary {
  ok: true;
  companyId: string;
  mailboxId: string;
  syncedAt: string;
  imported: number;
  updated: number;
  linked: number;
  attention: number;
  message: string;
}

export interface PaymentReminder {
  id: string;
  companyId: string;
  invoiceId: string;
  installmentId?: string;
  channel: "pec" | "email";
  recipient: string;
  subject: string;
  body: string;
  status: "bozza" | "in_coda" | "inviato" | "errore";
  actorUserId: string;
  actorName: string;
  createdAt: string;
  errorMessage?: string;
  providerReference?: string;
  sentAt?: string;
}

// Digital preservation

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
  submittedAt?: string;
  providerReference?: string;
  detail?: string;
  errorMessage?: string;
}

// Requests

export interface InvoicingQueries {
  "companies.list": Request<undefined, Company[]>;
  "catalogs.fiscal": Request<undefined, FiscalCatalogs>;
  "products.list": Request<undefined, Product[]>;
  "customers.list": Request<undefined, Counterparty[]>;
  "invoices.list": Request<(CompanySelection & { state?: InvoiceState }) | undefined, Invoice[]>;
  "invoice.detail": Request<InvoiceReference, Invoice | undefined>;
  "invoice.xmlPreview": Request<InvoiceReference, string>;
  "classification.rules": Request<undefined, ClassificationRule[]>;
  "classification.suggestions": Request<Partial<InvoiceReference> | undefined, ClassificationSuggestion[]>;
  "sdi.provider": Request<undefined, SdiProviderSettings>;
  "sdi.logs": Request<Partial<InvoiceReference> | undefined, SdiLogEntry[]>;
  "pec.settings": Request<undefined, PecMailboxSettings[]>;
  "pec.messages": Request<CompanySelection | undefined, PecMessage[]>;
  "reminders.list": Request<undefined, PaymentReminder[]>;
  "conservation.settings": Request<undefined, ConservationSettings[]>;
  "conservation.submissions": Request<undefined, ConservationSubmission[]>;
}

export interface InvoicingCommands {
  /** Without `id` a new company; fields that the page does not send keep their stored values. */
  "company.upsert": Request<CompanyPayload, Company>;
  "customer.create": Request<Omit<Counterparty, "id" | "companyId"> & CompanySelection, Counterparty>;
  "product.upsert": Request<Omit<Product, "id" | "companyId"> & { id?: string } & CompanySelection, Product>;
  "invoice.create": Request<InvoiceDraftPayload, Invoice>;
  "invoice.importXml": Request<{ xml: string; cycle?: InvoiceCycle } & CompanySelection, Invoice>;
  "invoice.importPassiveXml": Request<{ xml: string } & CompanySelection, Invoice>;
  "invoice.validate": Request<InvoiceReference, FatturaPaValidation>;
  "invoice.issue": Request<InvoiceReference, Invoice>;
  "invoice.generateXml": Request<InvoiceReference, { invoice: Invoice; xml: string }>;
  "invoice.exportXml": Request<InvoiceReference, { path: string }>;
  "invoice.exportPdf": Request<InvoiceReference, { path: string }>;
  "invoice.sendSdi": Request<InvoiceReference, Invoice>;
  "classification.upsertRule": Request<Omit<ClassificationRule, "id"> & { id?: string }, ClassificationRule>;
  "classification.applyInvoice": Request<InvoiceReference, ClassificationSuggestion[]>;
  "sdi.updateProvider": Request<SdiProviderSettings, SdiProviderSettings>;
  "pec.updateSettings": Request<
    Omit<
      PecMailboxSettings,
      "id" | "companyId" | "passwordStored" | "lastTestAt" | "lastTestStatus" | "lastTestMessage" | "lastSyncAt"
    > & { id?: string } & CompanySelection,
    PecMailboxSettings
  >;
  "pec.testConnection": Request<CompanySelection, PecConnectionTest>;
  "pec.syncMessages": Request<CompanySelection, PecSyncSummary>;
  "reminder.create": Request<
    Pick<PaymentReminder, "invoiceId" | "installmentId" | "channel"> &
      Partial<Pick<PaymentReminder, "recipient" | "subject" | "body">> & { sendNow?: boolean },
    PaymentReminder
  >;
  "conservation.updateSettings": Request<
    Pick<ConservationSettings, "enabled" | "providerName" | "endpoint" | "apiKey" | "agreementConfirmed"> &
      Partial<Pick<ConservationSettings, "providerType">> &
      CompanySelection,
    ConservationSettings
  >;
  "conservation.testConnection": Request<CompanySelection, ConservationSettings>;
  "conservation.submitInvoice": Request<InvoiceReference, ConservationSubmission>;
}
