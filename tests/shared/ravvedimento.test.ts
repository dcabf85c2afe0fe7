import { expect, test } from "vitest";
import type { RavvedimentoTaxType } from "../../shared/contracts";
import { calculateRavvedimentoOperoso as calculate, costOfExtension } from "../../shared/ravvedimento";

test("penalty and interest follow the regime of the due date and the legal rate of each year", () => {
  const cases = [
    // tax, due, paid, days late, penalty rate, penalty, interest, total
    [1000, "2025-12-16", "2026-01-20", 35, 1.3889, 13.89, 1.7, 1015.59],
    [1000, "2024-08-20", "2024-09-03", 14, 1.4, 14, 0.96, 1014.96],
    [2500, "2023-06-16", "2026-02-10", 970, 5, 125, 184.97, 2809.97],
    [100, "2026-03-16", "2026-03-17", 1, 0.0833, 0.08, 0, 100.08],
    [100, "2026-03-16", "2026-03-16", 0, 0, 0, 0, 100],
  ] as const;
  for (const [taxAmount, dueDate, paymentDate, daysLate, penaltyRate, penalty, interest, totalDue] of cases) {
    const result = calculate({ taxAmount, dueDate, paymentDate });
    expect(result).toMatchObject({ daysLate, penaltyRate, penalty, interest, totalDue });
    expect(calculate(result.input)).toEqual(result);
  }
  expect(calculate({ taxAmount: 1000, dueDate: "2025-12-16", paymentDate: "2026-01-20" })).toMatchObject({
    interestRate: 1.7729,
    interestBreakdown: [
      { year: 2025, days: 15, rate: 2, interest: 0.82 },
      { year: 2026, days: 20, rate: 1.6, interest: 0.88 },
    ],
  });
});

test("each bracket ends on its last day: since September 2024 that of the year's return counts", () => {
  const bracketsOf = (dueDate: string, days: number[]) =>
    days.map((late) => {
      const paymentDate = new Date(Date.parse(dueDate) + late * 86_400_000).toISOString().slice(0, 10);
      return calculate({ taxAmount: 100, dueDate, paymentDate }).bracket.split(" - ")[0];
    });
  expect(bracketsOf("2022-01-10", [14, 15, 30, 31, 90, 91, 365, 366, 730, 731])).toEqual([
    "Sprint 1-14 giorni",
    "Breve 15-30 giorni",
    "Breve 15-30 giorni",
    "Intermedio 31-90 giorni",
    "Intermedio 31-90 giorni",
    "Entro un anno",
    "Entro un anno",
    "Entro due anni",
    "Entro due anni",
    "Oltre due anni",
  ]);
  expect(bracketsOf("2024-09-10", [14, 15, 232, 233])).toEqual([
    "Sprint 1-14 giorni",
    "Breve 15-30 giorni",
    "Entro la dichiarazione dell'anno",
    "Oltre la dichiarazione dell'anno, prima di atti o contestazioni",
  ]);
});

test("the balance of income taxes costs 0.40 % and no penalty until 30 July", () => {
  const cost = (paymentDate: string, taxType: RavvedimentoTaxType = "imposte_dirette", dueDate = "2026-06-30") =>
    costOfExtension({ taxAmount: 1500, dueDate, paymentDate, taxType });
  expect(["2026-06-30", "2026-07-01", "2026-07-30", "2026-07-31"].map((day) => cost(day))).toEqual([
    undefined,
    6,
    6,
    undefined,
  ]);
  // 30 July 2028 is a Sunday.
  expect(["2028-07-31", "2028-08-01"].map((day) => cost(day, "irap", "2028-06-30"))).toEqual([6, undefined]);
  // 30 June 2029 is a Saturday. Neither the second advance nor VAT waits.
  expect(cost("2029-07-03", "irap", "2029-06-30")).toBe(6);
  expect([cost("2026-12-10", "imposte_dirette", "2026-11-30"), cost("2026-07-10", "iva_periodica")]).toEqual([
    undefined,
    undefined,
  ]);
});

test("a year whose legal rate isn't known takes the last one, or a manual one; before the first it needs that", () => {
  const next = { taxAmount: 10_000, dueDate: "2026-12-16", paymentDate: "2027-01-30" };
  // 15 days of 2026 and 30 of 2027 at 1,6 %.
  expect(calculate(next)).toMatchObject({
    interest: 19.73,
    warnings: expect.arrayContaining(["Anno 2027: usato l'ultimo tasso legale noto: verifica quello dell'anno."]),
  });
  // 30 days at 2 %.
  expect(calculate({ ...next, legalInterestRate: 2 }).interest).toBe(23.02);

  const late = { taxAmount: 100, dueDate: "2020-12-16", paymentDate: "2021-01-20" };
  expect(() => calculate(late)).toThrow("Tasso legale mancante per l'anno 2020.");
  expect(calculate({ ...late, legalInterestRate: 0 }).warnings).toContain(
    "Anno 2020: usato il tasso manuale indicato perche non presente in tabella.",
  );
});

test("contributions and served notices block the calculation but not its figures", () => {
  const late = { taxAmount: 500, dueDate: "2026-02-16", paymentDate: "2026-03-20" };
  const contributions = calculate({ ...late, taxType: "inps" });
  expect(contributions.isBlocked).toBe(true);
  expect(contributions.f24Codes.map((row) => row.section)).toEqual(["INPS", "INPS", "INPS"]);
  const noticed = calculate({ ...late, hasPaymentNotice: true });
  expect(noticed.totalDue).toBe(calculate(late).totalDue);
  expect(noticed.warnings.at(-1)).toContain("elemento bloccante");
});

test("amount and dates are checked in this order", () => {
  expect(() => calculate({ taxAmount: 0.004, dueDate: "", paymentDate: "" })).toThrow("Importo tributo positivo");
  expect(() => calculate({ taxAmount: Number.NaN, dueDate: "", paymentDate: "" })).toThrow("Importo tributo positivo");
  expect(() => calculate({ taxAmount: 1, dueDate: "2026-02-29", paymentDate: "2026-03-01" })).toThrow(
    "Date ravvedimento non valide.",
  );
});
