import type { Company } from "../../shared/contracts";
import { isCompanySideUser, visibleCompanies } from "../records/access";
import { appState, ifLoaded } from "../records/state";
import { registry, type SetupItem } from "./registry";

const missingCompany: SetupItem = {
  label: "Azienda",
  done: false,
  detail: "Crea l'anagrafica aziendale.",
  view: "companies",
  required: true,
};

/** What must still be filled in before the company's users can work. */
export function missingRequiredSetupItems(company: Company | undefined): SetupItem[] {
  if (!company) return [missingCompany];
  if (company.demoEnvironment && company.setupCompleted) return [];
  const items = registry.places.companySetup?.(company) ?? [];
  return items.filter((item) => item.required !== false && !item.done);
}

/** Judged on loaded data only: before a session's first load every company would seem to be missing. */
export function needsCompanySetup(): boolean {
  if (!appState.dataLoaded || !isCompanySideUser()) return false;
  return ifLoaded(() => missingRequiredSetupItems(visibleCompanies()[0]).length > 0) ?? false;
}
