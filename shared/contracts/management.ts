import type { CompanySelection, Request } from "./request";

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

export interface ManagementQueries {
  "management.series": Request<(CompanySelection & { year?: number }) | undefined, ManagementSeriesPoint[]>;
  "management.items": Request<CompanySelection | undefined, ManagementItem[]>;
  /** What fixed assets change in the costs; below zero where their purchase leaves them. */
  "management.assetCosts": Request<CompanySelection | undefined, ManagementItem[]>;
}

export interface ManagementCommands {
  "management.upsertItem": Request<
    Omit<ManagementItem, "id" | "companyId"> & { id?: string } & CompanySelection,
    ManagementItem
  >;
  "management.saveBudget": Request<
    { year: number; months: { month: MonthName; budget: number }[] } & CompanySelection,
    ManagementSeriesPoint[]
  >;
}
