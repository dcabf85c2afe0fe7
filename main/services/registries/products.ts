/*
 * Lists the products of a company and stores new or changed ones in the draft. A save checks the
 * fields, then the account code against the archive, then settles the company, and writes last, so
 * a product that fails a check has changed nothing.
 */
import { randomUUID } from "node:crypto";
import type { Commands, CompanySelection, Product, Scope, Snapshot } from "../../../shared/contracts";
import { isAmount, isPercentage } from "../../../shared/money";
import { filledText } from "../../../shared/text";
import { assertKnownAccountCodes } from "../common/accounts";
import { companyOfRecord, putReachedRecord, selectedByCompany } from "../common/company-scope";

type ProductPayload = Commands["product.upsert"]["payload"];

export function listProducts(data: Snapshot, scope: Scope, { companyId }: CompanySelection): Product[] {
  return selectedByCompany(data, data.products, scope, companyId);
}

export function upsertProduct(draft: Snapshot, scope: Scope, payload: ProductPayload): Product {
  validateProductPayload(payload);
  // Its invoices would be refused, and nobody could put it right there.
  assertKnownAccountCodes(draft, [payload.accountCode]);
  const companyId = companyOfRecord(draft, draft.products, scope, payload);
  // The settled id and company stand after the payload and override what it says. Without an id
  // the product gets a random one and is a new record.
  return putReachedRecord(draft.products, scope, { ...payload, id: payload.id || randomUUID(), companyId });
}

function validateProductPayload({ code, description, unitPrice, vatRate, vatNature }: ProductPayload): void {
  if (!filledText(code)) throw new Error("Codice articolo obbligatorio.");
  if (!filledText(description)) throw new Error("Descrizione articolo obbligatoria.");
  if (!isAmount(unitPrice)) throw new Error("Prezzo articolo non puo essere negativo.");
  if (!isPercentage(vatRate)) throw new Error("Aliquota IVA non valida.");
  // Rate and nature must fit together: 0 without a nature is refused here, and 22 with one is
  // refused by the next line.
  if (vatRate === 0 && !vatNature) throw new Error("Articolo con IVA 0 richiede natura IVA.");
  if (vatRate > 0 && vatNature) throw new Error("Natura IVA ammessa solo per aliquota 0.");
}
