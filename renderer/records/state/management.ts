/*
 * Holds the filters of the management view and their starting values. The loader reads
 * `managementYear` from here for its `management.series` query, and new-day.ts compares the period
 * fields with the state to see whether they may move on with the day.
 */
import type { Today } from "./today";

export interface ManagementState {
  managementTab: "trend" | "rows";
  managementPeriodPreset: "month" | "quarter" | "year" | "custom";
  managementYear: number;
  managementMonth: number;
  managementQuarter: number;
  managementFromDate: string;
  managementToDate: string;
  managementCostCenterCode: string;
  managementProjectCode: string;
  /** The name that the rows show: those who share it are one choice. */
  managementPartyId: string;
  managementProductQuery: string;
  managementCategory: string;
  managementAccountCode: string;
  managementSettlement: "all" | "settled" | "open" | "overdue";
}

/**
 * Gives only fields that follow the day, since `followDay` replaces them together, and only while
 * each still has its earlier value. May 2025 gives quarter 2 and 2025-01-01 to 2025-12-31.
 */
export function managementPeriod({ year, month, quarter, firstDay, lastDay }: Today) {
  return {
    managementYear: year,
    managementMonth: month,
    managementQuarter: quarter,
    managementFromDate: firstDay,
    managementToDate: lastDay,
  };
}

export function managementState(day: Today): ManagementState {
  return {
    managementTab: "trend",
    managementPeriodPreset: "year",
    ...managementPeriod(day),
    managementCostCenterCode: "",
    managementProjectCode: "",
    managementPartyId: "",
    managementProductQuery: "",
    managementCategory: "",
    managementAccountCode: "",
    managementSettlement: "all",
  };
}
