import { randomUUID } from "node:crypto";
import { isVatNumber, noVatNumber } from "../../../shared/companies";
import type { Commands, CompanySelection, Counterparty, Scope, Snapshot } from "../../../shared/contracts";
import { filledText } from "../../../shared/text";
import { reading } from "../../storage/draft";
import { primaryCompanyId, selectedByCompany } from "../common/company-scope";

type NewCounterparty = Commands["customer.create"]["payload"];

export function listCustomers(data: Snapshot, scope: Scope, { companyId }: CompanySelection): Counterparty[] {
  return selectedByCompany(data, data.customers, scope, companyId);
}

export function createCustomer(draft: Snapshot, scope: Scope, payload: NewCounterparty): Counterparty {
  validateCustomerPayload(payload);
  const companyId = primaryCompanyId(draft, scope, payload.companyId);
  const { partitaIva } = payload;
  const isKnown = (other: Counterparty) => other.companyId === companyId && other.partitaIva === partitaIva;
  if (partitaIva && partitaIva !== noVatNumber && reading(draft.customers).some(isKnown)) {
    throw new Error("Esiste gia un'anagrafica con questa partita IVA.");
  }

  const counterparty: Counterparty = {
    ...payload,
    id: randomUUID(),
    companyId,
    kind: payload.kind || "cliente",
    paese: payload.paese || "IT",
  };
  draft.customers.unshift(counterparty);
  return counterparty;
}

function validateCustomerPayload({ denominazione, partitaIva, codiceFiscale, codiceSdi, pec }: NewCounterparty): void {
  if (!filledText(denominazione)) throw new Error("Denominazione anagrafica obbligatoria.");
  if (!filledText(partitaIva) && !filledText(codiceFiscale)) {
    throw new Error("Partita IVA o codice fiscale obbligatori.");
  }
  if (partitaIva && !isVatNumber(partitaIva)) throw new Error("Partita IVA formalmente non valida.");
  if (!filledText(codiceSdi) && !filledText(pec)) throw new Error("Serve codice SDI o PEC.");
}
