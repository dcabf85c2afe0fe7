/*
 * Checks how four quarterly stamp duty amounts become sums by payment day: small ones wait for a
 * later day, as 20 + 10 + 8 make 38, and zeros give none.
 */
import { expect, test } from "vitest";
import { duesOf } from "../../../main/services/assistant/writer/stamp-duty";

test.each<[quarters: number[], dues: Record<string, number>]>([
  [[20, 10, 8, 6], { "2026-11-30": 38, "2027-03-01": 6 }],
  [[4000, 3000, 100, 0], { "2026-09-30": 7000, "2026-11-30": 100 }],
  [[6000, 10, 0, 0], { "2026-06-01": 6000, "2026-09-30": 10 }],
  [[0, 0, 0, 0], {}],
])("stamp duty of %j waits until it is worth the while", (quarters, dues) => {
  expect(Object.fromEntries(duesOf(2026, quarters).map(({ day, sum }) => [day, sum]))).toEqual(dues);
});
