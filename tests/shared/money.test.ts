import { expect, test } from "vitest";
import { formatEuro } from "../../shared/format";
import { agree, exceeds, roundMoney } from "../../shared/money";

test("amounts are rounded to cents, halves up", () => {
  const cases: [number, number][] = [
    [1.005, 1.01],
    [2.675, 2.68],
    [0.125, 0.13],
    [-1.005, -1],
  ];
  for (const [value, expected] of cases) expect(roundMoney(value)).toBe(expected);
});

test("amounts one cent apart agree, whatever their size", () => {
  expect(agree(1000.01, 1000)).toBe(true);
  expect(agree(1000.02, 1000)).toBe(false);
  expect(exceeds(1000.01, 1000)).toBe(false);
  expect(exceeds(1000.02, 1000)).toBe(true);
});

test("amounts group their thousands also below ten thousand, and zero has no sign", () => {
  expect(formatEuro(1234.5)).toBe("1.234,50\u00a0€");
  expect(formatEuro(0.1 + 0.2 - 0.3 - 1e-9)).toBe("0,00\u00a0€");
});
