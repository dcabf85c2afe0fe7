import type { CompanySelection, Request } from "./request";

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

export interface DashboardQueries {
  "dashboard.get": Request<CompanySelection | undefined, DashboardFigures>;
}
