/*
 * Pins the Italian wording that countText and figureText give for a query's rows, and the
 * instalment that ofLastInstalment settles on. Rows are partial objects cast to Row, holding just
 * the fields a case needs, so the compiler won't point out a field that a new case lacks.
 */
import { expect, test } from "vitest";
import { ofLastInstalment } from "../../../main/services/assistant/answering/usual";
import type { Kind, Query, Row } from "../../../main/services/assistant/query";
import { countText, figureText } from "../../../main/services/assistant/writer/figures";

/**
 * The index serves as id, so two rows of the same kind stay distinct.
 */
const billed = (...kinds: Kind[]) => kinds.map((kind, id) => ({ rows: "sales", id: `${id}`, kind: [kind] }) as Row);

test.each<[Kind[], string]>([
  [["invoice", "invoice"], "2 fatture"],
  [["invoice", "creditNote", "invoice"], "2 fatture e 1 nota di credito"],
  [["invoice", "receipt"], "2 documenti"],
])("%j are counted by what they are", (kinds, told) => {
  expect(countText(billed(...kinds), { rows: ["sales"], ask: "number" })).toBe(told);
});

test("what falls due of one invoice are its instalments, the lines of one are none", () => {
  const [bill] = billed("invoice");
  // All rows share one documentId and differ only by id: "may" and "june" count as two instalments
  // of one invoice, while "bill" twice, equal to the documentId, counts once.
  const told = (...ids: string[]) =>
    countText(
      ids.map((id) => ({ ...bill!, id, documentId: "bill" })),
      { rows: ["sales"], state: "open", ask: "number" },
    );
  expect([told("may", "june"), told("bill", "bill"), told("june")]).toEqual([
    "2 rate di 1 fattura",
    "1 fattura",
    "1 fattura",
  ]);
});

test("a month for which no tax was owed is no payment", () => {
  const tax = (id: string, states: string[]) => ({ rows: "taxes", id, kind: ["iva"], states }) as Partial<Row> as Row;
  // Both rows go in, but "done" is not the "paid" asked for, so only January counts.
  const rows = [tax("january", ["paid"]), tax("february", ["done"])];
  expect(countText(rows, { rows: ["taxes"], state: "paid", ask: "amount" })).toBe("1 versamento");
});

test("a tax that was paid in parts counts as often as it was paid", () => {
  const part = (instalment: number) => ({ rows: "taxes", id: `part ${instalment}`, kind: ["ires"], instalment });
  const tax = (id: string, more = {}) => ({ rows: "taxes", id, kind: ["ires"], states: ["paid"], ...more }) as Row;
  const inParts = tax("june", { payments: [part(1), part(2), part(3)] });
  const told = (rows: Row[]) => countText(rows, { rows: ["taxes"], state: "paid", ask: "number" });
  expect(told([inParts])).toBe("3 versamenti");
  // June brings its three payments and November, which lists none, counts as one: 3 + 1 = 4.
  expect(told([inParts, tax("november")])).toBe("4 versamenti, di cui 3 a rate");
});

test("the last instalment of a tax is the one that was paid last", () => {
  // Instalment 1 falls on 2026-06-16 and 2 on 2026-07-16; the fixed leading zero keeps dates valid
  // up to instalment 4.
  const part = (instalment: number) => ({ date: `2026-0${instalment + 5}-16`, instalment });
  const tax = { rows: "taxes", id: "june", kind: ["ires"], states: ["paid"], payments: [part(1), part(2)] };
  const last: Query = { rows: ["taxes"], state: "paid", ask: "amount", first: { which: "last", of: "date" } };
  // Another one of the same day was paid at once.
  const inOne = { ...tax, id: "irap", kind: ["irap"], payments: [part(1)] };
  // The June-only tax comes first in the list, yet the later July payment decides, hence
  // instalment 2.
  expect(ofLastInstalment(last, () => [inOne, tax] as Partial<Row>[] as Row[])).toMatchObject({
    only: { instalment: 2 },
  });
});

test("no payments have no mean of days", () => {
  // With no rows there is nothing to divide by, so the answer is a phrase, not a zero.
  expect(figureText([], { rows: ["collections"], value: "days", ask: "average" })).toBe("non risulta nulla");
});
