/*
 * Pins down how a typed amount is read: the comma marks decimals, dots part thousands, and text
 * that fits neither pattern gives undefined.
 */
import { expect, test } from "vitest";
import { parseNumber } from "../../renderer/ui/inputs";

// A lone dot is judged by what surrounds it: 1.250 is read as thousands, 120.50 and 0.125 as
// decimals.
test.each([
  ["1.250,00", 1250],
  ["1.250", 1250],
  ["1250,5", 1250.5],
  ["€ 12.345.678,90", 12345678.9],
  ["120.50", 120.5],
  ["0.125", 0.125],
  [",5", 0.5],
  ["-3", -3],
  ["", undefined],
  ["1,250.00", undefined],
  ["12.50,00", undefined],
  ["12 pezzi", undefined],
])("%s is read as %s", (typed, number) => {
  expect(parseNumber(typed)).toBe(number);
});
