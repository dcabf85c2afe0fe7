/*
 * Keeps the reference data that bookkeeping draws on: accounting causes, cost centres and each
 * company's deductibility rules. A save cleans the typed text, checks the required fields, finds
 * the company concerned, builds the record and then stores it along with an audit entry. The
 * checks made here throw before the record and its audit entry are written. Causes and cost
 * centres sit in lists of the snapshot and are told apart by companyId, while deductibility rules
 * sit inside their company.
 */
import { randomUUID } from "node:crypto";
import type {
  AccountingCause,
  Commands,
  CompanySelection,
  CostCenter,
  DeductibilityRule,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { alphabetical } from "../../../shared/lists";
import { isPercentage, roundMoney } from "../../../shared/money";
import { filledText } from "../../../shared/text";
import { putRecord, reading, recordById } from "../../storage/draft";
import { appendOperationalAudit } from "../common/audit";
import {
  companyOfRecord,
  existingRecord,
  primaryCompany,
  primaryCompanyId,
  putReachedRecord,
  selectedByCompany,
} from "../common/company-scope";
import { contentId } from "../common/numbers";

// Causes

/** The active causes of one company and those of the seed, which serve every company. */
export function listAccountingCauses(data: Snapshot, scope: Scope, selection: CompanySelection): AccountingCause[] {
  const own = primaryCompanyId(data, scope, selection.companyId);
  // Filtering makes a new array, so sorting in place leaves the stored list in its own order.
  return data.accountingCauses
    .filter(({ active, companyId }) => active && (!companyId || companyId === own))
    .sort(alphabetical(({ label }) => label));
}

/**
 * An id in the payload means an existing cause is being changed. The record is built from the
 * payload alone, so an optional field that the payload leaves out is undefined in what gets
 * stored.
 */
export function upsertAccountingCause(
  draft: Snapshot,
  scope: Scope,
  payload: Commands["accounting.upsertCause"]["payload"],
): AccountingCause {
  // Different spellings can end in one code: "iva-10" and "iva 10" both become "IVA_10". The check
  // for duplicates therefore compares the cleaned code.
  const code = codeText(payload.code, /[^A-Z0-9_]/g);
  const label = filledText(payload.label);
  if (!code || !label) throw new Error("Codice e descrizione della causale sono obbligatori.");

  const companyId = companyOfRecord(draft, draft.accountingCauses, scope, payload);
  const cause: AccountingCause = {
    id: payload.id || contentId(draft.accountingCauses, "cause", companyId, code),
    companyId,
    code,
    label,
    description: filledText(payload.description),
    debitAccountCode: payload.debitAccountCode || undefined,
    creditAccountCode: payload.creditAccountCode || undefined,
    active: payload.active,
    system: false,
  };
  // Both suggestions are optional, but a mistyped one must stop the save before anything is
  // written.
  assertSuggestedAccount(draft, "Dare", cause.debitAccountCode);
  assertSuggestedAccount(draft, "Avere", cause.creditAccountCode);
  if (codeIsTaken(draft.accountingCauses, cause)) throw new Error(`Esiste gia una causale con codice ${code}.`);
  // The record built above carries system: false, so writing it over a system cause would also
  // strip its mark.
  if (existingRecord(draft.accountingCauses, scope, cause.id)?.system) {
    throw new Error("Le causali di sistema non possono essere sovrascritte: crea una causale aziendale.");
  }

  appendOperationalAudit(
    draft,
    scope,
    "accounting.upsertCause",
    companyId,
    "accountingCause",
    cause.id,
    `Causale ${code} salvata.`,
  );
  return putRecord(draft.accountingCauses, cause);
}

/**
 * An absent or empty code passes; a given one must equal the code of an account in the chart.
 */
function assertSuggestedAccount(data: Snapshot, side: "Dare" | "Avere", accountCode: string | undefined): void {
  if (!accountCode || reading(data.accounts).some(({ code }) => code === accountCode)) return;
  throw new Error(`Conto ${side} suggerito non trovato.`);
}

// Cost and revenue centres

export function listCostCenters(data: Snapshot, scope: Scope, { companyId }: CompanySelection): CostCenter[] {
  return selectedByCompany(data, data.costCenters, scope, companyId).toSorted(alphabetical(({ code }) => code));
}

/**
 * Follows the same steps as a cause, without accounts to check and without system records to
 * protect.
 */
export function upsertCostCenter(
  draft: Snapshot,
  scope: Scope,
  payload: Commands["accounting.upsertCostCenter"]["payload"],
): CostCenter {
  // The hyphen is kept here, unlike in causes: "comm-12 b" becomes "COMM-12_B".
  const code = codeText(payload.code, /[^A-Z0-9_-]/g);
  const name = filledText(payload.name);
  if (!code || !name) throw new Error("Codice e nome del centro/commessa sono obbligatori.");

  const companyId = companyOfRecord(draft, draft.costCenters, scope, payload);
  const center: CostCenter = {
    id: payload.id || contentId(draft.costCenters, "cost-center", companyId, code),
    companyId,
    code,
    name,
    kind: payload.kind,
    projectCode: filledText(payload.projectCode),
    active: payload.active,
  };
  if (codeIsTaken(draft.costCenters, center)) throw new Error(`Esiste gia un centro/commessa con codice ${code}.`);

  appendOperationalAudit(
    draft,
    scope,
    "accounting.upsertCostCenter",
    companyId,
    "costCenter",
    center.id,
    `Centro/commessa ${code} salvato.`,
  );
  return putReachedRecord(draft.costCenters, scope, center);
}

/** " comm alfa" as "COMM_ALFA". */
function codeText(typed: string | undefined, foreign: RegExp): string {
  // Trimming comes first, or spaces at the ends would turn into underscores. Capitals come before
  // the replacement because the patterns admit only A-Z, so small letters would be lost. An
  // accented letter is replaced too: "caffè" gives "CAFF_".
  return (typed ?? "").trim().toUpperCase().replace(foreign, "_");
}

/**
 * Leaving out the record's own id lets it be saved again under an unchanged code. The same code
 * may exist in two companies, and a company may reuse the code of a cause that has no companyId.
 */
function codeIsTaken(
  records: { id: string; companyId?: string; code: string }[],
  { id, companyId, code }: { id: string; companyId?: string; code: string },
): boolean {
  return reading(records).some((other) => other.id !== id && other.companyId === companyId && other.code === code);
}

// Deductibility rules

/** Keeps a rule with its company, which holds the rules of its own. */
export function upsertDeductibilityRule(
  draft: Snapshot,
  scope: Scope,
  { companyId, rule }: Commands["accounting.upsertDeductibilityRule"]["payload"],
): DeductibilityRule {
  const category = filledText(rule.category);
  if (!category) throw new Error("Indica la categoria di costo della regola fiscale.");
  if (![rule.costDeductibilityPercent, rule.vatRecoverabilityPercent].every(isPercentage)) {
    throw new Error("Le percentuali devono essere comprese tra 0 e 100.");
  }

  const company = primaryCompany(draft, scope, companyId);
  company.deductibilityRules ??= [];
  // An id is kept only if this company already holds a rule with it; otherwise the rule is added
  // under a fresh one.
  const stored = putRecord(company.deductibilityRules, {
    id: recordById(company.deductibilityRules, rule.id)?.id ?? randomUUID(),
    category,
    sector: filledText(rule.sector),
    costDeductibilityPercent: roundMoney(rule.costDeductibilityPercent),
    vatRecoverabilityPercent: roundMoney(rule.vatRecoverabilityPercent),
    suggestedAccountCode: filledText(rule.suggestedAccountCode),
    suggestedCause: filledText(rule.suggestedCause),
    note: filledText(rule.note),
    active: rule.active,
  });
  // The id is settled inside the call above, so the audit entry takes it from the stored rule.
  appendOperationalAudit(
    draft,
    scope,
    "accounting.upsertDeductibilityRule",
    company.id,
    "deductibilityRule",
    stored.id,
    `Regola fiscale ${category} salvata.`,
  );
  return stored;
}
