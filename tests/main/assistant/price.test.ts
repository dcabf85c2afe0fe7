import { expect, test } from "vitest";
import type { Row } from "../../../main/services/assistant/query";
import { monthlyPrice, priceChange } from "../../../main/services/assistant/writer/price";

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

const rent = (from: number, count: number, net: number) =>
  Object.fromEntries(Array.from({ length: count }, (_, at) => [`2026-${String(from + at).padStart(2, "0")}-02`, net]));

test.each<[string, Record<string, number>, [now: number, before?: number] | undefined]>([
  ["a rent that has just risen", { ...rent(1, 4, 780), ...rent(5, 1, 810) }, [810, 780]],
  ["one that never did", rent(1, 5, 780), [780, undefined]],
  ["a yearly bill", { "2025-02-20": 2480, "2026-02-10": 2610 }, [2610, 2480]],
  ["electricity that is dearer in winter", { ...rent(1, 3, 210), ...rent(4, 6, 160), ...rent(10, 2, 210) }, undefined],
  ["fuel", { "2026-01-02": 400, "2026-02-02": 530, "2026-03-02": 480 }, undefined],
])("whether it has become dearer: %s", (_, amounts, expected) => {
  const change = priceChange(paid(amounts));
  expect(change && [change.now.net, change.before?.net]).toEqual(expected);
});
