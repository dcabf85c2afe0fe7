/*
 * Keeps per-company classification rules and uses them to propose account, cost centre, revenue
 * centre and project codes for invoice lines. Saving a rule validates it and stores the list
 * sorted by priority. Suggestions are derived on request from the active rules of the invoice's
 * company, and the first matching rule decides a line. Applying an invoice computes the same
 * suggestions and writes them to the draft, but refuses once a journal movement exists for it.
 */
import { randomUUID } from "node:crypto";
import type {
  ClassificationRule,
  ClassificationSuggestion,
  Commands,
  CompanySelection,
  Counterparty,
  Invoice,
  InvoiceLine,
  InvoiceReference,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { proposedShare } from "../../../shared/deductibility";
import { descending } from "../../../shared/lists";
import { filledText, splitList } from "../../../shared/text";
import { reading, recordById } from "../../storage/draft";
import { recordsById, recordsOfCompany, remembered } from "../../storage/remember";
import { assertKnownAccountCodes } from "../common/accounts";
import { companyOfRecord, existingRecord, requireInvoice, selectedByCompany } from "../common/company-scope";

type RulePayload = Commands["classification.upsertRule"]["payload"];

/**
 * The same order serves listing, storing and matching, so the rule shown higher is also tried
 * earlier.
 */
const byPriority = descending<ClassificationRule>(({ priority }) => priority);

export function getClassificationRules(
  data: Snapshot,
  scope: Scope,
  { companyId }: CompanySelection,
): ClassificationRule[] {
  // Sorting a copy leaves the selected array as it was, which matters because this path only
  // reads.
  return selectedByCompany(data, data.classificationRules, scope, companyId).toSorted(byPriority);
}

export function upsertClassificationRule(draft: Snapshot, scope: Scope, payload: RulePayload): ClassificationRule {
  validateClassificationRulePayload(payload);
  assertKnownAccountCodes(draft, [payload.accountCode]);
  const companyId = companyOfRecord(draft, draft.classificationRules, scope, payload);
  const rules = reading(draft.classificationRules);
  const existing = existingRecord(rules, scope, payload.id);

  // Fields that the payload leaves out keep their stored value, an empty id gets a new one, and
  // companyId comes last so that the resolved company wins over the one in the payload.
  const rule = { ...existing, ...payload, id: payload.id || randomUUID(), companyId };
  // The replacement goes by object identity, so `existing` has to come from this same `rules`
  // array. Both branches build a new array, which the in-place sort below may reorder.
  const next = existing ? rules.map((known) => (known === existing ? rule : known)) : [rule, ...rules];
  draft.classificationRules = next.sort(byPriority);
  return rule;
}

function validateClassificationRulePayload(payload: RulePayload): void {
  const { name, companyId, match, accountCode, costCenterCode, revenueCenterCode, projectCode } = payload;
  if (!filledText(name)) throw new Error("Nome regola obbligatorio.");
  if (!filledText(companyId)) throw new Error("Azienda regola obbligatoria.");
  if (!filledText(match)) throw new Error("Criterio di riconoscimento obbligatorio.");
  // One filled code is enough, since a rule without any would match lines and propose nothing.
  if (![accountCode, costCenterCode, revenueCenterCode, projectCode].some(filledText)) {
    throw new Error("La regola deve proporre almeno conto, centro di costo, centro ricavo o commessa.");
  }
}

// Suggestions

export function getClassificationSuggestions(
  data: Snapshot,
  scope: Scope,
  { invoiceId, companyId }: Partial<InvoiceReference> & CompanySelection,
): ClassificationSuggestion[] {
  // An invoice id takes precedence: companyId is then ignored.
  if (invoiceId) return suggestInvoiceClassification(data, requireInvoice(data, invoiceId, scope));
  // Companies with at least one active rule; invoices of the others are skipped without being
  // matched.
  const ruled = new Set(data.classificationRules.filter(({ active }) => active).map((rule) => rule.companyId));
  if (ruled.size === 0) return [];
  return selectedByCompany(data, data.invoices, scope, companyId).flatMap((invoice) =>
    ruled.has(invoice.companyId) ? suggestInvoiceClassification(data, invoice) : [],
  );
}

/** Writes what the rules propose onto the lines of an invoice, as long as the journal doesn't say otherwise. */
export function applyInvoiceClassification(
  draft: Snapshot,
  scope: Scope,
  { invoiceId }: InvoiceReference,
): ClassificationSuggestion[] {
  const invoice = requireInvoice(draft, invoiceId, scope);
  // This check precedes the first write, so a refused invoice keeps its lines unchanged.
  const posting = recordById(reading(draft.movements), invoice.accountingMovementId);
  if (posting) {
    throw new Error(
      `La fattura e gia in prima nota: storna la registrazione ${posting.sequenceNumber}, poi classificala e registrala di nuovo.`,
    );
  }
  const suggestions = suggestInvoiceClassification(draft, reading(invoice));
  const company = recordById(reading(draft.companies), invoice.companyId);
  // What was proposed for another account follows the new one; what somebody has chosen stays.
  const proposed = company && invoice.cycle === "passiva" ? proposedShare(company, reading(draft.accounts)) : undefined;
  for (const { lineId, accountCode, costCenterCode, projectCode, revenueCenterCode } of suggestions) {
    const line = recordById(invoice.lines, lineId);
    if (!line) continue;
    // Must be evaluated before the account code changes: the share is compared with the proposal
    // for the old account, then recalculated for the new one. After the assignment, an old
    // proposal could pass for a manual choice.
    const isProposed = proposed && line.vatRecoverabilityPercent === proposed(line);
    line.accountCode = accountCode || line.accountCode;
    if (isProposed) line.vatRecoverabilityPercent = proposed(line);
    line.costCenterCode = costCenterCode || line.costCenterCode;
    // A line has one field for both codes: the project wins over the revenue centre, and with
    // neither the present value stays.
    line.projectCode = projectCode || revenueCenterCode || line.projectCode;
  }
  invoice.updatedAt = new Date().toISOString();
  return suggestions;
}

function suggestInvoiceClassification(data: Snapshot, invoice: Invoice): ClassificationSuggestion[] {
  const rules = activeRules(recordsOfCompany(data.classificationRules, invoice.companyId));
  return rules.length > 0 ? applyRules(rules, invoice, recordsById(data.customers).get(invoice.customerId)) : [];
}

interface ActiveRule {
  rule: ClassificationRule;
  /** The words that it looks for. */
  keywords: string[];
}

/** The rules of a company that take part, the most important first. */
const activeRules = remembered((rules: ClassificationRule[]): ActiveRule[] =>
  rules
    .filter(({ active }) => active)
    .sort(byPriority)
    .map((rule) => ({ rule, keywords: keywordsOf(rule) })),
);

/** Remembered, so that the suggestions for an unchanged invoice stay the same records. */
const applyRules = remembered((rules: ActiveRule[], invoice: Invoice, counterparty: Counterparty | undefined) =>
  invoice.lines.flatMap((line) => {
    // The first hit ends the search, and codes of lower rules are not merged in. If rules of
    // priority 80 and 20 both match, the line gets just the codes of the first, even where those
    // are blank.
    const found = rules.find(({ rule, keywords }) => {
      // Keywords match as parts of words, so "gas" also finds "gasolio"; one of them suffices.
      const text = sourceValueForRule(rule, invoice, line, counterparty).toLowerCase();
      return keywords.some((keyword) => text.includes(keyword));
    });
    return found ? [suggestion(found.rule, invoice, line)] : [];
  }),
);

/**
 * Lowercased here because the searched text is lowercased too; a capital left in a keyword would
 * keep it from ever matching.
 */
function keywordsOf({ match }: ClassificationRule): string[] {
  return splitList(match.toLowerCase());
}

/**
 * Picks the text in which a rule searches. A source not named here falls back to the line
 * description.
 */
function sourceValueForRule(
  { source }: ClassificationRule,
  { supplierName }: Invoice,
  line: InvoiceLine,
  counterparty: Counterparty | undefined,
): string {
  // The defaults keep the word "undefined" out of the joined texts when the counterparty or one of
  // its fields is missing.
  const { denominazione = "", partitaIva = "" } = counterparty ?? {};
  if (source === "article") return line.productCode ?? "";
  if (source === "customer") return `${denominazione} ${partitaIva}`;
  if (source === "supplier") return `${supplierName ?? ""} ${denominazione}`;
  if (source === "vatNature") return line.vatNature ?? "";
  return line.description;
}

/**
 * Confidence reflects the rule's priority, not the quality of the match: priority 40 gives 55 + 20
 * = 75, and from 86 upwards it stays at 98.
 */
function suggestion(rule: ClassificationRule, invoice: Invoice, line: InvoiceLine): ClassificationSuggestion {
  return {
    invoiceId: invoice.id,
    lineId: line.id,
    sourceLabel: line.productCode ? `${line.productCode} - ${line.description}` : line.description,
    accountCode: rule.accountCode,
    costCenterCode: rule.costCenterCode,
    revenueCenterCode: rule.revenueCenterCode,
    projectCode: rule.projectCode,
    confidence: Math.min(98, 55 + rule.priority / 2),
    reason: `Regola "${rule.name}" su ${rule.source}: ${rule.match}`,
  };
}
