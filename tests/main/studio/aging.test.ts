/*
 * Checks what the clients of a firm are owed and owe on a given day. The firm's books are built
 * for that day, so the same invoice can be seen before and after its due date. Single records are
 * then added to show how credit notes and unsent invoices change the totals.
 */
import { expect, test } from "vitest";
import { companyAging, computeStudioAging } from "../../../main/services/studio/aging";
import { invoice } from "../../support/books";
import { firmOn, partner, unpaid } from "../../support/firm";

test("what every client has to collect and to pay, on the first and the last day of a month", () => {
  // The two days see different invoices but equal totals: on 1 May the open pair of beta is that
  // of month 4, on 31 May that of month 5.
  for (const [day, month] of [
    ["2026-05-01", 4],
    ["2026-05-31", 5],
  ] as const) {
    const aging = computeStudioAging(firmOn(day), partner, {});
    expect(aging.map(({ companyId, receivablesTotal }) => [companyId, receivablesTotal])).toEqual([
      ["alfa", 1220],
      ["beta", 1220],
      ["gamma", 1220],
      ["delta", 1000],
      ["epsilon", 1220],
    ]);
    expect(aging[1]).toMatchObject({ payablesTotal: 488, overdueReceivables: 0, overduePayables: 0 });
    expect(aging[1]!.rows.map(({ invoiceId }) => invoiceId)).toEqual([`beta-attiva-${month}`, `beta-passiva-${month}`]);
  }
  // Asking for a client outside the partner's own list gives an empty result, not an error.
  expect(computeStudioAging(firmOn("2026-05-31"), { ...partner, companyIds: ["alfa"] }, { companyId: "beta" })).toEqual(
    [],
  );
});

test("an invoice due on 10 April grows old", () => {
  // Days are counted from the due date, and the pairs stand on both sides of each limit: 10 May is
  // day 30 and 11 May day 31, 9 June is day 60 and 10 June day 61.
  const cases: [day: string, bucket: string, status: string][] = [
    ["2026-04-10", "non_scaduto", "non_scaduto"],
    ["2026-04-11", "0_30", "scaduto"],
    ["2026-05-10", "0_30", "scaduto"],
    ["2026-05-11", "31_60", "scaduto"],
    ["2026-06-09", "31_60", "scaduto"],
    ["2026-06-10", "61_90", "critico"],
    ["2026-08-20", "oltre_90", "critico"],
  ];
  for (const [day, bucket, status] of cases) {
    const aging = companyAging(unpaid(firmOn(day), "alfa-attiva-3"), "alfa");
    expect(aging.rows.find(({ invoiceId }) => invoiceId === "alfa-attiva-3")).toMatchObject({ bucket, status });
    // Other invoices of the client may fall into the same bucket, so its total is only a lower
    // bound.
    expect(aging.receivables.find((total) => total.bucket === bucket)?.amount).toBeGreaterThanOrEqual(1220);
    expect(aging.overdueReceivables).toBe(status === "non_scaduto" ? 0 : 1220);
  }
});

test("a credit note counts against its invoice, one without an invoice against the total", () => {
  const data = firmOn("2026-05-31");
  const note = invoice({ id: "note", companyId: "alfa", type: "TD04", dueDate: "2026-05-01", amountDue: 122.005 });
  const withNote = (parts: object) =>
    companyAging({ ...data, invoices: [{ ...note, ...parts }, ...data.invoices] }, "alfa");
  const linked = withNote({ relatedInvoiceId: "alfa-attiva-5" });
  // The note is rounded to 122.01, and 1220 - 122.01 = 1097.99. Linked, it lowers an invoice that
  // isn't due yet, so nothing is overdue and it has no row of its own.
  expect(linked).toMatchObject({ receivablesTotal: 1097.99, overdueReceivables: 0 });
  expect(linked.rows).toHaveLength(2);
  const alone = withNote({});
  // Without an invoice the note keeps its own row and its own past due date, so the overdue sum
  // turns negative.
  expect(alone).toMatchObject({ receivablesTotal: 1097.99, overdueReceivables: -122.01 });
  expect(alone.rows[0]).toMatchObject({ invoiceId: "note", originalAmount: -122.01, amount: -122.01 });
});

test("an invoice that the journal has open is owed here too, though it was never sent", () => {
  const data = firmOn("2026-05-31");
  const parts = {
    id: "unsent",
    companyId: "alfa",
    sdiState: "non_inviata",
    dueDate: "2026-05-01",
    amountDue: 100,
  } as const;
  const receivablesWith = (posted: object) =>
    companyAging({ ...data, invoices: [invoice({ ...parts, ...posted }), ...data.invoices] }, "alfa").receivablesTotal;
  expect(receivablesWith({})).toBe(1220);
  // The link to a journal movement is all that differs between the two calls, and it adds the 100
  // to the 1220.
  expect(receivablesWith({ accountingMovementId: "m1" })).toBe(1320);
});
