import type { CompanySelection, ExportedFile, InvoiceReference, Request } from "./request";

// Journal

export type AccountNature = "attivo" | "passivo" | "patrimonio" | "ricavo" | "costo";

export interface LedgerAccount {
  id: string;
  /** Three digits, a point, three digits. */
  code: string;
  description: string;
  nature: AccountNature;
  section: "dare" | "avere";
  group?: string;
  /** Absent on the accounts of the seed, which serve every company. */
  companyId?: string;
}

export interface AccountingCause {
  id: string;
  /** Absent on the causes of the seed, which serve every company. */
  companyId?: string;
  code: string;
  label: string;
  description?: string;
  debitAccountCode?: string;
  creditAccountCode?: string;
  active: boolean;
  system: boolean;
}

export interface CostCenter {
  id: string;
  companyId: string;
  code: string;
  name: string;
  kind: "costo" | "ricavo" | "commessa" | "generale";
  projectCode?: string;
  active: boolean;
}

export interface DeductibilityRule {
  id: string;
  category: string;
  sector?: string;
  costDeductibilityPercent: number;
  vatRecoverabilityPercent: number;
  suggestedAccountCode?: string;
  suggestedCause?: string;
  note?: string;
  active: boolean;
}

export type MovementOrigin =
  "fattura" | "manuale" | "banca" | "f24" | "spesa" | "cespite" | "iva" | "rettifica" | "sistema";

export interface MovementLine {
  id: string;
  accountCode: string;
  description: string;
  debit: number;
  credit: number;
  customerId?: string;
  costCenterCode?: string;
  projectCode?: string;
}

export interface AccountingMovement {
  id: string;
  companyId: string;
  invoiceId?: string;
  installmentId?: string;
  cashDocumentId?: string;
  fixedAssetId?: string;
  sequenceNumber: number;
  protocolNumber?: string;
  date: string;
  cause: string;
  description: string;
  origin: MovementOrigin;
  status: "bozza" | "validata";
  createdByUserId?: string;
  createdByName?: string;
  validatedAt?: string;
  validatedByName?: string;
  lines: MovementLine[];
  createdAt: string;
}

export interface MovementPayload {
  date: string;
  cause: string;
  description: string;
  lines: (Omit<MovementLine, "id"> & { id?: string })[];
}

export interface Settlement {
  invoiceId: string;
  installmentId?: string;
  date: string;
  amount: number;
  /** The bank or cash account that moves. */
  accountCode: string;
  note?: string;
}

// Fixed assets

export interface DepreciationPlanItem {
  year: number;
  amount: number;
  status: "pianificata" | "registrata";
  movementId?: string;
  postedAt?: string;
}

export interface FixedAsset {
  id: string;
  companyId: string;
  description: string;
  category:
    | "mobili_arredi"
    | "macchine_ufficio"
    | "hardware"
    | "software"
    | "automezzi"
    | "attrezzature"
    | "impianti"
    | "altro";
  purchaseDate: string;
  invoiceId?: string;
  supplierId: string;
  supplierName: string;
  manualRegistrationJustification?: string;
  historicalCost: number;
  depreciationRate: number;
  accumulatedDepreciation: number;
  annualShare: number;
  depreciationStartDate: string;
  assetAccountCode: string;
  depreciationAccountCode: string;
  fundAccountCode: string;
  costCenterCode?: string;
  projectCode?: string;
  notes?: string;
  status: "attivo" | "dismesso";
  disposedAt?: string;
  plan: DepreciationPlanItem[];
  createdAt: string;
  updatedAt: string;
}

// Cash ledger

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

export interface CashLedgerRisk {
  level: RiskLevel;
  message: string;
  reasons: string[];
}

/** What the cash document form sends. */
export interface CashLedgerPayload {
  date: string;
  type: "scontrino" | "ricevuta" | "f24" | "estratto_conto" | "altro";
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
  attachmentName?: string;
  attachmentMimeType?: string;
  attachmentSize?: number;
  attachmentDataUrl?: string;
  f24DocumentType?: "modello" | "ricevuta_controllo" | "quietanza_addebito" | "quietanza_saldo_zero";
  f24Protocol?: string;
  f24PaymentOutcome?: "da_verificare" | "positivo" | "negativo";
  notes?: string;
}

export interface CashLedgerDocument extends CashLedgerPayload {
  id: string;
  companyId: string;
  /** The amount with its VAT. */
  total: number;
  professionalControls?: FiscalCaseControl[];
  risk: CashLedgerRisk;
  createdAt: string;
  movementId?: string;
  managementItemId?: string;
}

// Management control

export interface ManagementItem {
  id: string;
  companyId: string;
  date: string;
  type: "ricavo" | "costo";
  category: string;
  description: string;
  amount: number;
  customerId?: string;
  costCenterCode?: string;
  projectCode?: string;
  accountCode: string;
}

export type MonthName = "Gen" | "Feb" | "Mar" | "Apr" | "Mag" | "Giu" | "Lug" | "Ago" | "Set" | "Ott" | "Nov" | "Dic";

/** One month of a company; it has no `id`: company, year and month identify it. */
export interface ManagementSeriesPoint {
  /** Absent on points computed over several companies. */
  companyId?: string;
  /** Absent on old records, which count for any year. */
  year?: number;
  month: MonthName;
  revenues: number;
  directCosts: number;
  indirectCosts: number;
  margin: number;
  budget: number;
}

export interface DashboardFigures {
  period: string;
  periodLabel: string;
  revenueMonth: number;
  costMonth: number;
  draftRevenue: number;
  vatPayable: number;
  openInvoices: number;
  sdiAlerts: number;
  grossMargin: number;
  ebitda: number;
}

// VAT

export type VatSectional =
  "vendite_italia" | "vendite_ue" | "vendite_extra_ue" | "acquisti_italia" | "acquisti_ue" | "acquisti_extra_ue";

export interface VatRegisterEntry {
  id: string;
  companyId: string;
  invoiceId: string;
  date: string;
  registerType: "vendite" | "acquisti" | "corrispettivi";
  sectional: VatSectional | "corrispettivi";
  invoiceNumber: string;
  subjectName: string;
  taxable: number;
  vat: number;
  vatRate: number;
  vatNature?: string;
}

export interface VatLiquidation {
  id: string;
  companyId: string;
  period: string;
  salesVat: number;
  purchaseVat: number;
  /** Above zero VAT to pay, below zero a credit. */
  balance: number;
  status: "calcolata" | "chiusa";
  generatedAt: string;
  closedAt?: string;
  closedByUserId?: string;
  closedByName?: string;
  reopenedAt?: string;
  reopenedByUserId?: string;
  reopenedByName?: string;
  reopenReason?: string;
}

// Balance

export interface BalanceLine {
  code: string;
  label: string;
  amount: number;
}

export interface BalanceIndex {
  code: "ROS" | "ROI" | "DEBT/EQ" | "CCN";
  label: string;
  value: number;
  unit: "%" | "x" | "EUR";
}

export interface RegimeControl {
  id: string;
  status: "ok" | "warning" | "blocked";
  title: string;
  detail: string;
  action: string;
}

export interface BalanceClosingStep extends RegimeControl {
  category: string;
  amount?: number;
}

export interface BalanceReport {
  id: string;
  companyId: string;
  year: number;
  assets: BalanceLine[];
  liabilities: BalanceLine[];
  profitAndLoss: BalanceLine[];
  indexes: BalanceIndex[];
  closingSteps: BalanceClosingStep[];
  regimeControls: RegimeControl[];
  savedAt?: string;
}

// Late payment of taxes

export type RavvedimentoTaxType = "iva_periodica" | "ritenute" | "imposte_dirette" | "irap" | "inps" | "altro";

export interface RavvedimentoInput {
  taxAmount: number;
  dueDate: string;
  paymentDate: string;
  taxType?: RavvedimentoTaxType;
  taxCode?: string;
  taxYear?: string;
  period?: string;
  legalInterestRate?: number;
  hasFormalNotice?: boolean;
  hasAuditStarted?: boolean;
  hasTaxCollectionAct?: boolean;
  hasPaymentNotice?: boolean;
  notes?: string;
}

export interface RavvedimentoInterestPeriod {
  year: number;
  days: number;
  rate: number;
  interest: number;
}

/** One suggested line of the F24 form. */
export interface RavvedimentoF24Row {
  role: "tributo" | "sanzione" | "interessi";
  section: "Erario" | "Regioni" | "INPS";
  code: string;
  amount: number;
  label: string;
  note: string;
  requiresReview: boolean;
}

export interface RavvedimentoResult {
  /** The normalised input: computing it again gives this same result. */
  input: Required<Omit<RavvedimentoInput, "legalInterestRate">> & Pick<RavvedimentoInput, "legalInterestRate">;
  taxAmount: number;
  dueDate: string;
  paymentDate: string;
  daysLate: number;
  taxType: RavvedimentoTaxType;
  taxTypeLabel: string;
  taxCode: string;
  taxYear: string;
  period: string;
  bracket: string;
  normativeRegime: "ante_2024_09" | "dal_2024_09";
  normativeReference: string;
  penaltyRate: number;
  penalty: number;
  interestRate: number;
  interest: number;
  interestBreakdown: RavvedimentoInterestPeriod[];
  f24Codes: RavvedimentoF24Row[];
  totalDue: number;
  isBlocked: boolean;
  blockingReasons: string[];
  warnings: string[];
  assumptions: string[];
  warning: string;
  disclaimer: string;
}

export interface RavvedimentoCalculation {
  id: string;
  companyId: string;
  taxType: RavvedimentoTaxType;
  taxCode?: string;
  period: string;
  dueDate: string;
  paymentDate: string;
  taxAmount: number;
  penaltyAmount: number;
  interestAmount: number;
  totalAmount: number;
  generatedAt: string;
  generatedByUserId?: string;
  generatedByName: string;
  status: "calcolato" | "f24_creato";
  exportedAt?: string;
  pdfPath?: string;
  notes?: string;
  linkedF24DocumentId?: string;
}

// Requests

interface DateRange {
  fromDate?: string;
  toDate?: string;
}

interface VatRegisterSelection extends CompanySelection, DateRange {
  period?: string;
  sectionals?: VatRegisterEntry["sectional"][];
}

export interface AccountingQueries {
  "dashboard.get": Request<CompanySelection | undefined, DashboardFigures>;
  "accounts.list": Request<undefined, LedgerAccount[]>;
  "accounting.causes": Request<CompanySelection | undefined, AccountingCause[]>;
  "accounting.costCenters": Request<CompanySelection | undefined, CostCenter[]>;
  "accounting.movements": Request<CompanySelection | undefined, AccountingMovement[]>;
  "accounting.fixedAssets": Request<CompanySelection | undefined, FixedAsset[]>;
  "accounting.ravvedimentoHistory": Request<CompanySelection | undefined, RavvedimentoCalculation[]>;
  "cash.documents": Request<CompanySelection | undefined, CashLedgerDocument[]>;
  "management.series": Request<(CompanySelection & { year?: number }) | undefined, ManagementSeriesPoint[]>;
  "management.items": Request<CompanySelection | undefined, ManagementItem[]>;
  "balance.current": Request<CompanySelection | undefined, BalanceReport | undefined>;
  "balance.calculated": Request<CompanySelection | undefined, BalanceReport>;
  "vat.registers": Request<(CompanySelection & { period?: string }) | undefined, VatRegisterEntry[]>;
  "vat.liquidations": Request<CompanySelection | undefined, VatLiquidation[]>;
}

export interface AccountingCommands {
  "invoice.postAccounting": Request<InvoiceReference, AccountingMovement>;
  "accounting.createMovement": Request<MovementPayload & CompanySelection, AccountingMovement>;
  "accounting.updateMovement": Request<MovementPayload & { movementId: string }, AccountingMovement>;
  "accounting.settleInvoice": Request<Settlement, AccountingMovement>;
  "accounting.exportJournal": Request<(CompanySelection & DateRange) | undefined, ExportedFile>;
  "accounting.exportJournalPdf": Request<(CompanySelection & DateRange) | undefined, ExportedFile>;
  "accounting.exportLedger": Request<
    CompanySelection &
      DateRange & {
        accountCode: string;
        costCenterCode?: string;
        partyId?: string;
        partyKind?: "cliente" | "fornitore";
        format: "csv" | "pdf";
      },
    ExportedFile
  >;
  "accounting.upsertCause": Request<
    Omit<AccountingCause, "id" | "companyId" | "system"> & { id?: string } & CompanySelection,
    AccountingCause
  >;
  "accounting.upsertCostCenter": Request<
    Omit<CostCenter, "id" | "companyId"> & { id?: string } & CompanySelection,
    CostCenter
  >;
  "accounting.upsertDeductibilityRule": Request<
    { rule: Omit<DeductibilityRule, "id"> & { id?: string } } & CompanySelection,
    DeductibilityRule
  >;
  "accounting.upsertFixedAsset": Request<
    Omit<
      FixedAsset,
      | "id"
      | "companyId"
      | "supplierId"
      | "supplierName"
      | "accumulatedDepreciation"
      | "annualShare"
      | "plan"
      | "createdAt"
      | "updatedAt"
    > &
      Partial<Pick<FixedAsset, "id" | "supplierId" | "accumulatedDepreciation">> &
      CompanySelection,
    FixedAsset
  >;
  "accounting.postDepreciation": Request<{ assetId: string; year: number }, AccountingMovement>;
  "cash.createDocument": Request<CashLedgerPayload & CompanySelection, CashLedgerDocument>;
  "management.upsertItem": Request<
    Omit<ManagementItem, "id" | "companyId"> & { id?: string } & CompanySelection,
    ManagementItem
  >;
  "management.saveBudget": Request<
    { year: number; months: { month: MonthName; budget: number }[] } & CompanySelection,
    ManagementSeriesPoint[]
  >;
  "vat.generateLiquidation": Request<{ period: string } & CompanySelection, VatLiquidation>;
  "vat.exportRegisters": Request<VatRegisterSelection | undefined, ExportedFile>;
  "vat.exportRegistersPdf": Request<
    (VatRegisterSelection & { registerTypes?: VatRegisterEntry["registerType"][] }) | undefined,
    ExportedFile
  >;
  "vat.closeLiquidation": Request<{ liquidationId: string }, VatLiquidation>;
  "vat.reopenLiquidation": Request<{ liquidationId: string; reason: string }, VatLiquidation>;
  "balance.saveClosing": Request<(CompanySelection & { year?: number }) | undefined, BalanceReport>;
  "balance.exportReport": Request<
    CompanySelection & {
      year?: number;
      reportType: "patrimoniale" | "economico" | "completo";
      format: "csv" | "pdf";
    },
    ExportedFile
  >;
  "ravvedimento.exportPdf": Request<RavvedimentoInput & CompanySelection, { path: string }>;
  "ravvedimento.createF24": Request<RavvedimentoInput & CompanySelection, CashLedgerDocument>;
}
