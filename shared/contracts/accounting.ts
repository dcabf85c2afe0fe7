import type { CompanySelection, DateRange, ExportedFile, InvoiceReference, Request } from "./request";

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
  /** The movement that this one takes back. */
  reverses?: string;
  /** The movement that took this one back. */
  reversedBy?: string;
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

/** What has been settled of an invoice so far, for whoever may see it. */
export interface SettledAmounts {
  /** Collected or paid. */
  paid: number;
  /** Taken back by credit notes. */
  credited: number;
  /** What was paid on single instalments, under their ids, until all of it is settled. */
  installments: Record<string, number>;
}

export interface SettledInvoice extends SettledAmounts {
  /** The invoice's. */
  id: string;
  companyId: string;
  /** The day of the last collection or payment. */
  lastPaidOn?: string;
}

export interface AccountingQueries {
  /** Invoices of which nothing is settled are left out. */
  "invoices.settled": Request<CompanySelection | undefined, SettledInvoice[]>;
  "accounts.list": Request<undefined, LedgerAccount[]>;
  "accounting.causes": Request<CompanySelection | undefined, AccountingCause[]>;
  "accounting.costCenters": Request<CompanySelection | undefined, CostCenter[]>;
  "accounting.movements": Request<CompanySelection | undefined, AccountingMovement[]>;
  "accounting.fixedAssets": Request<CompanySelection | undefined, FixedAsset[]>;
}

export interface AccountingCommands {
  "invoice.postAccounting": Request<InvoiceReference, AccountingMovement>;
  "accounting.createMovement": Request<MovementPayload & CompanySelection, AccountingMovement>;
  "accounting.updateMovement": Request<MovementPayload & { movementId: string }, AccountingMovement>;
  /** Answers with the movement that takes the other one back. */
  "accounting.reverseMovement": Request<{ movementId: string }, AccountingMovement>;
  "accounting.settleInvoice": Request<Settlement, AccountingMovement>;
  /** Of the period all movements, or only those that are named. */
  "accounting.exportJournal": Request<
    (CompanySelection & DateRange & { movementIds?: string[] }) | undefined,
    ExportedFile
  >;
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
}
