import { expect, test } from "vitest";
import type { Row } from "../../../main/services/assistant/query";
import { monthlyPrice } from "../../../main/services/assistant/writer/price";

const paid = (amounts: Record<string, number>) =>
  Object.entries(amounts).map(([date, net]) => ({ rows: "purchases", date, net, total: net * 1.22 }) as Row);

test.each<[string, Record<string, number>, [net: number, since: string] | undefined]>([
  [
    "a rent that rose",
    { "2025-12-02": 780, "2026-01-02": 810, "2026-02-03": 810, "2026-03-02": 810 },
    [810, "2026-01"],
  ],
  [
    "two bills in a month",
    { "2026-01-02": 50, "2026-01-20": 50, "2026-02-03": 100, "2026-03-02": 100 },
    [100, "2026-01"],
  ],
  ["electricity", { "2026-01-02": 90, "2026-02-02": 110, "2026-03-02": 110 }, undefined],
  ["a month without a bill", { "2026-01-02": 90, "2026-03-02": 90, "2026-04-02": 90 }, undefined],
  ["the first month of a year", { "2026-01-02": 810 }, [810, "2026-01"]],
  ["nothing", {}, undefined],
])("what a month costs: %s", (_, amounts, expected) => {
  const price = monthlyPrice(paid(amounts));
  expect(price && [price.net, price.since]).toEqual(expected);
});
