import type { CounterpartyKind } from "../../../shared/contracts";

export interface RegistriesState {
  counterpartyTab: "clients" | "suppliers";
  counterpartyDraftKind: CounterpartyKind;
  editingCompanyId?: string;
}

export function registriesState(): RegistriesState {
  return {
    counterpartyTab: "clients",
    counterpartyDraftKind: "cliente",
  };
}
