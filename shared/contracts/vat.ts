import type { CompanySelection, DateRange, ExportedFile, PeriodSelection, Request } from "./request";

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
  /** Of a purchase whose VAT is deducted only in part, or not at all: `vat` is what is deducted. */
  vatRecoverabilityPercent?: number;
  /** The customer pays this VAT to the State himself: it is shown, but not owed. */
  splitPayment?: true;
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

interface VatRegisterSelection extends PeriodSelection, DateRange {
  sectionals?: VatRegisterEntry["sectional"][];
}

export interface VatQueries {
  "vat.registers": Request<PeriodSelection | undefined, VatRegisterEntry[]>;
  "vat.liquidations": Request<CompanySelection | undefined, VatLiquidation[]>;
}

export interface VatCommands {
  "vat.generateLiquidation": Request<{ period: string } & CompanySelection, VatLiquidation>;
  "vat.exportRegisters": Request<VatRegisterSelection | undefined, ExportedFile>;
  "vat.exportRegistersPdf": Request<
    (VatRegisterSelection & { registerTypes?: VatRegisterEntry["registerType"][] }) | undefined,
    ExportedFile
  >;
  "vat.closeLiquidation": Request<{ liquidationId: string }, VatLiquidation>;
  "vat.reopenLiquidation": Request<{ liquidationId: string; reason: string }, VatLiquidation>;
}
