import { expect, test } from "vitest";
import { openInstallments } from "../../shared/amounts";
import type { Invoice } from "../../shared/contracts";
import { invoice } from "../support/books";

const installments = ["2026-11-20", "2026-12-20", "2027-01-20"].map((dueDate, index) => ({
  id: `r${index + 1}`,
  dueDate,
  amount: 244,
}));
const sale = invoice({ totale: 732, amountDue: 732, dueDate: "2027-01-20", installments });

test.each<[string, [number, number, Record<string, number>], number[], Partial<Invoice>?]>([
  ["nothing is paid", [0, 0, {}], [244, 244, 244]],
  ["a transfer covers the oldest", [244, 0, {}], [0, 244, 244]],
  ["and runs over into the next", [300, 0, {}], [0, 188, 244]],
  ["a credit note takes from the last", [100, 200, {}], [144, 244, 44]],
  ["and what is too much for it from the one before", [244, 300, { r1: 244 }], [0, 188, 0]],
  ["but nothing from one that is paid", [244, 100, { r3: 244 }], [244, 144, 0]],
  ["what is paid by name settles its own", [244, 0, { r2: 244 }], [244, 0, 244]],
  ["and the transfer beside it the oldest that is left", [544, 0, { r1: 244 }], [0, 0, 188]],
  ["what was paid by name and paid back is open again", [0, 0, { r1: 244 }], [0, 244, 488]],
  ["a plan that isn't stored by date", [244, 0, {}], [0, 244, 244], { installments: installments.toReversed() }],
  ["everything is paid", [732, 0, {}], [0, 0, 0]],
])("%s", (_, [paid, credited, byName], open, parts) => {
  const left = openInstallments({ ...sale, ...parts }, { paid, credited, installments: byName });
  expect(installments.map(({ id }) => left.find((one) => one.id === id)?.open ?? 0)).toEqual(open);
});

test("what is to be paid back is one part", () => {
  const parts = openInstallments(sale, { paid: 732, credited: 122, installments: { r1: 244, r2: 244, r3: 244 } });
  expect(parts).toEqual([{ id: "f1", dueDate: "2027-01-20", amount: 732, place: 1, open: -122 }]);
});
