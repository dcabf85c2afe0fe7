import type { CounterpartyKind } from "../../../shared/contracts";

export interface RegistriesState {
  counterpartyTab: "clients" | "suppliers";
  counterpartyDraftKind: CounterpartyKind;
  /** Whose counterparty it becomes; without it the first company's. */
  counterpartyDraftCompanyId?: string;
  /** The one whose data are to be put right. */
  counterpartyDraftId?: string;
  /** The one that was added while a document is written, which is for him. */
  addedCounterpartyId?: string;
  editingCompanyId?: string;
}

export function registriesState(): RegistriesState {
  return {
    counterpartyTab: "clients",
    counterpartyDraftKind: "cliente",
  };
}
