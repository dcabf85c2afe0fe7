import { expect, test } from "vitest";
import { dateIso, daysBetween, isValidIsoDate, monthLabel, nextBusinessDate } from "../../shared/dates";

test("only days of the calendar are valid dates", () => {
  const cases: [unknown, boolean][] = [
    ["2024-02-29", true],
    ["2025-02-29", false],
    ["2025-02-30", false],
    ["2025-13-01", false],
    ["2025-1-1", false],
    ["0026-02-28", false],
    ["1949-12-31", false],
    ["1950-01-01", true],
    ["2100-12-31", true],
    ["2101-01-01", false],
    ["2025-01-01T00:00:00Z", false],
    [undefined, false],
  ];
  for (const [value, valid] of cases) expect(isValidIsoDate(value), String(value)).toBe(valid);
});

test("calendar arithmetic does not depend on the local time zone", () => {
  expect(dateIso(2025, 13, 31)).toBe("2026-01-31");
  expect(nextBusinessDate("2026-02-28")).toBe("2026-03-02");
  // After a Sunday comes All Saints' Day.
  expect(nextBusinessDate("2027-10-31")).toBe("2027-11-02");
  // Old archives hold days that can't be.
  for (const day of ["9999-12-31", "+010000-01", "0026-02-28", ""]) expect(nextBusinessDate(day)).toBe(day);
  expect(daysBetween("2026-03-28", "2026-03-30")).toBe(2);
  expect(daysBetween("2026-03-30", "2026-03-28")).toBe(-2);
  expect(monthLabel("2026-03")).toBe("marzo 2026");
});
