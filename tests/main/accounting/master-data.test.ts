/*
 * Causes, cost centres and deductibility rules are stored through one service each, which tidies
 * the input, checks it and keeps it within a company. The tests store an entry, then use the id in
 * the answer to change it, because an entry without a known id counts as new. Refused changes come
 * in between, and the later counts show that they left nothing behind.
 */
import { expect, test } from "vitest";
import {
  listAccountingCauses,
  upsertAccountingCause,
  upsertCostCenter,
  upsertDeductibilityRule,
} from "../../../main/services/accounting/master-data";
import { accountant, books, keeping } from "../../support/books";

/**
 * Tidied, this code becomes FATTURA_VENDITA_: the outer blank goes, while the inner blank and the
 * exclamation mark turn into underscores.
 */
const cause = { code: " fattura vendita!", label: " Vendita ", active: true };
const rule = { category: "Carburante", costDeductibilityPercent: 33.333, vatRecoverabilityPercent: 12.5, active: true };
const onlyBeta = { ...accountant, companyIds: ["beta"] };

test("a company keeps its own causes beside those of the system", () => {
  const system = { id: "cause-sale", code: "FATTURA_VENDITA_", label: "Fattura vendita", active: true, system: true };
  const ledger = keeping(books({ accountingCauses: [system] }));

  // The system already has this code, but a company may have its own cause with it; only a second
  // one in the same company is refused.
  const stored = ledger.change(upsertAccountingCause, cause);
  expect(stored).toMatchObject({ companyId: "alfa", code: "FATTURA_VENDITA_", label: "Vendita", system: false });
  expect(() => ledger.change(upsertAccountingCause, cause)).toThrow("Esiste gia una causale");
  expect(() => ledger.change(upsertAccountingCause, { ...cause, id: "cause-sale", code: "X" })).toThrow("di sistema");
  expect(() => ledger.change(upsertAccountingCause, { ...cause, debitAccountCode: "9" })).toThrow("Conto Dare");
  expect(() => ledger.change(upsertAccountingCause, { ...cause, code: "X", id: stored.id }, onlyBeta)).toThrow(
    "negato",
  );

  // Listed anew at each call, so that it shows the ledger after the latest change.
  const labels = () => listAccountingCauses(ledger.data, accountant, {}).map(({ label }) => label);
  expect(labels()).toEqual(["Fattura vendita", "Vendita"]);
  ledger.change(upsertAccountingCause, { ...cause, id: stored.id, active: false });
  expect(labels()).toEqual(["Fattura vendita"]);
  // An inactive cause leaves the list but stays in the archive.
  expect(ledger.data.accountingCauses).toHaveLength(2);
});

test("the codes of centres are unique within their company", () => {
  const ledger = keeping(books());
  const center = { code: "comm alfa", name: "Alfa", kind: "commessa", active: true } as const;
  expect(ledger.change(upsertCostCenter, center).code).toBe("COMM_ALFA");
  // A hyphen survives the tidying, unlike a blank.
  expect(ledger.change(upsertCostCenter, { ...center, code: "prod-2" }).code).toBe("PROD-2");
  expect(() => ledger.change(upsertCostCenter, center)).toThrow("Esiste gia");
  expect(ledger.change(upsertCostCenter, { ...center, companyId: "beta" }).companyId).toBe("beta");
});

test("deductibility rules live with their company", () => {
  const ledger = keeping(books());
  const stored = ledger.change(upsertDeductibilityRule, { rule: { ...rule, id: "unknown" } });
  expect(stored).toMatchObject({ costDeductibilityPercent: 33.33, vatRecoverabilityPercent: 12.5 });
  // An id that matches no rule is not taken over; the new rule gets its own.
  expect(stored.id).not.toBe("unknown");

  ledger.change(upsertDeductibilityRule, { rule: { ...rule, id: stored.id, category: "Telefonia" } });
  // One category is left, so the known id replaced the rule instead of adding a second.
  expect(ledger.data.companies[0]!.deductibilityRules!.map(({ category }) => category)).toEqual(["Telefonia"]);
  // NaN is neither below 0 nor above 100, so a check for those two alone would let it through.
  for (const vatRecoverabilityPercent of [-1, 100.01, Number.NaN]) {
    expect(() => ledger.change(upsertDeductibilityRule, { rule: { ...rule, vatRecoverabilityPercent } })).toThrow(
      "tra 0 e 100",
    );
  }
});
