import { expect, test } from "vitest";
import type { Kind, Row } from "../../../main/services/assistant/query";
import { countText, figureText } from "../../../main/services/assistant/writer/figures";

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
  const rows = [tax("january", ["paid"]), tax("february", ["done"])];
  expect(countText(rows, { rows: ["taxes"], state: "paid", ask: "amount" })).toBe("1 versamento");
});

test("no payments have no mean of days", () => {
  expect(figureText([], { rows: ["collections"], value: "days", ask: "average" })).toBe("non risulta nulla");
});
