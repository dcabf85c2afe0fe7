import type { Counterparty } from "../../shared/contracts";

/** A customer or supplier in Italy whom an invoice can name. */
export function partyOf(own: Pick<Counterparty, "id" | "companyId" | "kind" | "denominazione">): Counterparty {
  return {
    ...own,
    partitaIva: "09876543210",
    codiceFiscale: "09876543210",
    codiceSdi: "ABCDEF1",
    pec: "",
    indirizzo: "Via Roma 1",
    comune: "Milano",
    provincia: "MI",
    cap: "20121",
    paese: "IT",
  };
}
