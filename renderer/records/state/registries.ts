import type { CounterpartyKind, InvoiceCycle } from "../../../shared/contracts";

export interface RegistriesState {
  importXmlCycle: InvoiceCycle;
  counterpartyTab: "clients" | "suppliers";
  counterpartyDraftKind: CounterpartyKind;
  editingCompanyId?: string;
}

export function registriesState(): RegistriesState {
  return {
    importXmlCycle: "passiva",
    counterpartyTab: "clients",
    counterpartyDraftKind: "cliente",
  };
}
