/*
 * Checks that a remembered function runs anew only when an input changes, and that
 * recordsOfCompany gives current answers inside a mutative draft.
 */
import { create } from "mutative";
import { expect, test } from "vitest";
import { recordsOfCompany, remembered } from "../../../main/storage/remember";

test("a computation runs again only when one of its inputs was replaced", () => {
  let runs = 0;
  const total = remembered((amounts: number[], rates: number[], year: number) => {
    runs += 1;
    return amounts.length * rates.length * year;
  });
  // 2 * 1 * 2025 is 4050. The second call has the same inputs and the third another year, so three
  // calls make two runs.
  const amounts = [1, 2];
  const rates = [1];
  expect([total(amounts, rates, 2025), total(amounts, rates, 2025), total(amounts, rates, 2026)]).toEqual([
    4050, 4050, 4052,
  ]);
  expect(runs).toBe(2);
  expect(total([1, 2, 3], rates, 1)).toBe(3);
  expect(runs).toBe(3);
});

test("inside a change a company's records are those of the moment", () => {
  const document = {
    invoices: [
      { id: "1", companyId: "a" },
      { id: "2", companyId: "b" },
    ],
  };
  expect(recordsOfCompany(document.invoices, "a")).toHaveLength(1);
  // This list was looked up just before, yet the pushed record has to appear in the draft's
  // answer.
  create(document, (draft) => {
    draft.invoices.push({ id: "3", companyId: "a" });
    expect(recordsOfCompany(draft.invoices, "a").map(({ id }) => id)).toEqual(["1", "3"]);
  });
  expect(recordsOfCompany(document.invoices, "none")).toEqual([]);
});
