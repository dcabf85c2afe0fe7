import type { Company, CompanyItem, Invoice, Scope, Snapshot, UserAccount } from "../../../shared/contracts";
import { putRecord, reading, recordById } from "../../storage/draft";
import { recordsOfCompany, remembered } from "../../storage/remember";

/** What decides which companies' records are seen. */
export type Reach = Pick<Scope, "scope" | "companyIds">;

/** The reach of one company's own figures. */
export function onlyCompany(companyId: string): Reach {
  return { scope: "company", companyIds: [companyId] };
}

/** The companies a scope reaches, in stored order. */
export function scopedCompanyIds(data: Pick<Snapshot, "companies">, scope: Reach): string[] {
  const ids = reading(data.companies).map((company) => company.id);
  return scope.scope === "platform" ? ids : ids.filter((id) => scope.companyIds.includes(id));
}

/** The companies that a list covers, in stored order: all that the scope reaches, or the requested one of them. */
export function reachedCompanyIds(data: Pick<Snapshot, "companies">, scope: Reach, companyId?: string): string[] {
  const ids = scopedCompanyIds(data, scope);
  return companyId ? ids.filter((id) => id === companyId) : ids;
}

export function canAccessCompany(scope: Reach, companyId: string | undefined): boolean {
  return !companyId || scope.scope === "platform" || scope.companyIds.includes(companyId);
}

export function assertCompanyAccess(scope: Reach, companyId: string | undefined): void {
  if (!canAccessCompany(scope, companyId)) throw new Error("Accesso negato ai dati di un'altra azienda.");
}

const ofCompanies = remembered(<Item extends { companyId?: string }>(records: Item[], companyIds: string): Item[] => {
  const reached = new Set(companyIds.split("\n"));
  return records.filter(({ companyId }) => companyId !== undefined && reached.has(companyId));
});

/**
 * The records of the companies a scope reaches; one without a company is seen by the platform alone. The list is the
 * same as long as nothing in it changes: nobody may change or sort it in place.
 */
export function scopedByCompany<Item extends { companyId?: string }>(
  data: Pick<Snapshot, "companies">,
  records: Item[],
  scope: Reach,
): Item[] {
  if (scope.scope === "platform") return reading(records);
  const [only, ...others] = scopedCompanyIds(data, scope);
  if (only && others.length === 0) return recordsOfCompany(records, only);
  return ofCompanies(records, [only, ...others].join("\n")) as Item[];
}

/** The record that an id from outside names, ready to be changed in a draft. If there is one, it must be within reach. */
export function existingRecord<Item extends { id: string; companyId?: string }>(
  records: Item[],
  scope: Reach,
  id: string | undefined,
): Item | undefined {
  const record = recordById(records, id);
  assertCompanyAccess(scope, record?.companyId);
  return record;
}

/** The record that an id from outside names. Without one, or with one out of reach, the request is refused. */
export function reachedRecord<Item extends { id: string; companyId?: string }>(
  records: Item[],
  scope: Reach,
  id: string | undefined,
  missing: string,
): Item {
  const record = existingRecord(records, scope, id);
  if (!record) throw new Error(missing);
  return record;
}

/** What a list shows: all that the scope reaches, or the requested company's. Of one out of reach it shows nothing. */
export function reachedRecords<Item extends { companyId: string }>(
  records: Item[],
  scope: Reach,
  companyId?: string,
): Item[] {
  return records.filter(
    (record) => canAccessCompany(scope, record.companyId) && (!companyId || record.companyId === companyId),
  );
}

/** What a list of the books shows: as any other, but a company out of reach is refused. */
export function selectedByCompany<Item extends { companyId?: string }>(
  data: Snapshot,
  records: Item[],
  scope: Scope,
  companyId?: string,
): Item[] {
  return scopedByCompany(data, records, scopeForCompanySelection(data, scope, companyId));
}

/** The company of what a form sends: a known record stays with its own, a new one belongs to the requested company. */
export function companyOfRecord(
  data: Pick<Snapshot, "companies">,
  records: { id: string; companyId?: string }[],
  scope: Reach,
  { id, companyId }: { id?: string; companyId?: string },
): string {
  const requested = primaryCompanyId(data, scope, companyId);
  return existingRecord(reading(records), scope, id)?.companyId ?? requested;
}

/** Stores what a form sends, as a new record or over the one that has its id. */
export function putReachedRecord<Item extends { id: string; companyId?: string }>(
  records: Item[],
  scope: Reach,
  record: Item,
): Item {
  existingRecord(records, scope, record.id);
  return putRecord(records, record);
}

export function requireInvoice(data: Snapshot, invoiceId: string | undefined, scope: Reach): Invoice {
  return reachedRecord(data.invoices, scope, invoiceId, "Fattura non trovata.");
}

export function requireUserAccount(data: Snapshot, userId: string | undefined): UserAccount {
  const user = recordById(data.users, userId);
  if (!user) throw new Error("Utente non trovato.");
  return user;
}

interface Assigned {
  companyId: string;
  assignedUserId?: string;
}

/** Refuses to assign work on a company to somebody who doesn't work for it. Who has left it keeps what he had. */
export function assertCanBeAssigned(
  data: Snapshot,
  { companyId, assignedUserId }: Assigned,
  before: Assigned | undefined,
): void {
  if (!assignedUserId || (assignedUserId === before?.assignedUserId && companyId === before.companyId)) return;
  const user = recordById(data.users, assignedUserId);
  if (!user) throw new Error("Utente assegnato non trovato.");
  if (!user.companyIds.includes(companyId)) {
    throw new Error("L'utente assegnato non e collegato a questa azienda.");
  }
}

/** The company to work on: the requested one, else the first that the scope reaches. */
export function primaryCompany(data: Pick<Snapshot, "companies">, scope: Reach, requestedCompanyId?: string): Company {
  assertCompanyAccess(scope, requestedCompanyId);
  const company = recordById(data.companies, requestedCompanyId || scopedCompanyIds(data, scope)[0]);
  if (company) return company;
  throw new Error(requestedCompanyId ? "Azienda non trovata." : "Configura almeno una azienda prima di procedere.");
}

/** A company as the lists over several of them name it. */
export function companyItem(data: Pick<Snapshot, "companies">, companyId: string): CompanyItem {
  return { companyId, companyName: recordById(data.companies, companyId)?.ragioneSociale ?? companyId };
}

export function primaryCompanyId(data: Pick<Snapshot, "companies">, scope: Reach, requestedCompanyId?: string): string {
  return primaryCompany(data, scope, requestedCompanyId).id;
}

/**
 * Narrows a scope to one company when a request names one. The result reads as a company user of that company, also
 * for the platform: rights that come with the platform scope alone do not pass on.
 */
export function scopeForCompanySelection(data: Snapshot, scope: Scope, companyId?: string): Scope {
  if (!companyId) return scope;
  return {
    id: scope.id,
    scope: "company",
    companyIds: [primaryCompanyId(data, scope, companyId)],
    roleIds: scope.roleIds,
    permissionCodes: scope.permissionCodes,
    enabledModules: scope.enabledModules,
  };
}
