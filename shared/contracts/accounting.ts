// The record types and requests of this area.
export interface AccountingCause {
  id: string;
  companyId: string;
}
export interface AccountingMovement {
  id: string;
  companyId: string;
}
export interface BalanceReport {
  id: string;
  companyId: string;
}
export interface CashLedgerDocument {
  id: string;
  companyId: string;
}
export interface CostCenter {
  id: string;
  companyId: string;
}
export interface FixedAsset {
  id: string;
  companyId: string;
}
export interface LedgerAccount {
  id: string;
  companyId: string;
}
export interface ManagementItem {
  id: string;
  companyId: string;
}
export interface ManagementSeriesPoint {
  id: string;
  companyId: string;
}
export interface RavvedimentoCalculation {
  id: string;
  companyId: string;
}
export interface VatLiquidation {
  id: string;
  companyId: string;
}
export interface VatRegisterEntry {
  id: string;
  companyId: string;
}
export type AccountingQueries = Record<never, never>;
export type AccountingCommands = Record<never, never>;
