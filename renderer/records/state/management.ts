import type { Today } from "./today";

export interface ManagementState {
  managementPeriodPreset: string;
  managementYear: number;
  managementMonth: number;
  managementQuarter: number;
  managementFromDate: string;
  managementToDate: string;
  managementCostCenterCode: string;
  managementProjectCode: string;
  managementPartyId: string;
  managementProductQuery: string;
  managementCategory: string;
  managementAccountCode: string;
  managementSettlement: string;
}

export function managementState({ year, month, quarter, firstDay, lastDay }: Today): ManagementState {
  return {
    managementPeriodPreset: "year",
    managementYear: year,
    managementMonth: month,
    managementQuarter: quarter,
    managementFromDate: firstDay,
    managementToDate: lastDay,
    managementCostCenterCode: "",
    managementProjectCode: "",
    managementPartyId: "",
    managementProductQuery: "",
    managementCategory: "",
    managementAccountCode: "",
    managementSettlement: "all",
  };
}
