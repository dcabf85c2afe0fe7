import type { CompanySelection, ExportedFile, Request } from "./request";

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
  /** The years of the company that were closed, where the balance is calculated anew. */
  closings?: SavedClosing[];
}

export interface SavedClosing {
  year: number;
  savedAt: string;
  /** The result that was saved, and what the journal makes of it by now. */
  result: number;
  resultNow: number;
  /** Whether any figure differs from what was saved. */
  isChanged: boolean;
}

export interface BalanceQueries {
  "balance.current": Request<CompanySelection | undefined, BalanceReport | undefined>;
  /** Without a year that of the present one. */
  "balance.calculated": Request<(CompanySelection & { year?: number }) | undefined, BalanceReport>;
}

export interface BalanceCommands {
  "balance.saveClosing": Request<(CompanySelection & { year?: number }) | undefined, BalanceReport>;
  "balance.exportReport": Request<
    CompanySelection & {
      year?: number;
      reportType: "patrimoniale" | "economico" | "completo";
      format: "csv" | "pdf";
    },
    ExportedFile
  >;
}
