/*
 * Fixes which legal day each payment of a tax in instalments belongs to, and on which day the next
 * part falls. daysOfParts looks back at the payments made, dayOfNextPart ahead from them.
 */
import { expect, test } from "vitest";
import { dayOfNextPart, daysOfParts } from "../../../main/services/taxes/instalments";
import type { TaxAccount } from "../../../shared/contracts";

// A part gets the last instalment day that its payment had reached, so 25 August counts for 20
// August. If the first payment comes after the due day, as on 2 March, there are no instalments
// and each payment belongs to the original day.
test.each<[TaxAccount["deadlineType"], dueDate: string, paidOn: string[], days: string[]]>([
  ["inail", "2026-02-16", ["2026-02-16", "2026-05-18", "2026-08-25"], ["2026-02-16", "2026-05-18", "2026-08-20"]],
  ["inail", "2026-02-16", ["2026-03-02", "2026-05-18"], ["2026-02-16", "2026-02-16"]],
  ["ires", "2026-06-30", ["2026-06-30", "2027-01-12"], ["2026-06-30", "2026-12-16"]],
  // Contributions and the second advance are paid in one.
  ["inps", "2026-02-16", ["2026-02-16", "2026-05-18"], ["2026-02-16", "2026-02-16"]],
  ["acconti_saldi", "2026-11-30", ["2026-11-30", "2026-12-16"], ["2026-11-30", "2026-11-30"]],
])("%s due on %s and paid on %j", (deadlineType, dueDate, paidOn, days) => {
  expect(daysOfParts({ deadlineType, dueDate }, paidOn)).toEqual(days);
});

// No payment yet means the original due day. For the tax due on 30 June a start on 30 July still
// opens the instalments; one on 3 August doesn't, and the answer falls back to 30 June.
test.each<[TaxAccount["deadlineType"], dueDate: string, paidOn: string[], next: string]>([
  ["ires", "2026-06-30", [], "2026-06-30"],
  ["ires", "2026-06-30", ["2026-06-15"], "2026-07-16"],
  // Whoever begins in July has the next part in August.
  ["ires", "2026-06-30", ["2026-07-30"], "2026-08-20"],
  ["ires", "2026-06-30", ["2026-06-30", "2026-07-16", "2026-08-25"], "2026-09-16"],
  ["ires", "2026-06-30", ["2026-08-03"], "2026-06-30"],
  ["inail", "2026-02-16", ["2026-02-16"], "2026-05-18"],
  ["acconti_saldi", "2026-11-30", ["2026-11-30"], "2026-11-30"],
])("after %s due on %s and paid on %j the next part is due on %s", (deadlineType, dueDate, paidOn, next) => {
  expect(dayOfNextPart({ deadlineType, dueDate }, paidOn)).toBe(next);
});
