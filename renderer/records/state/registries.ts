import type { CounterpartyKind, InvoiceCycle } from "../../../shared/contracts";

export interface RegistriesState {
  importXmlCycle: InvoiceCycle;
  counterpartyPage: number;
  counterpartyPageSize: number;
  counterpartyDraftKind: CounterpartyKind;
  editingCompanyId?: string;
}

export function registriesState(): RegistriesState {
  return {
    importXmlCycle: "passiva",
    counterpartyPage: 1,
    counterpartyPageSize: 25,
    counterpartyDraftKind: "cliente",
  };
}
