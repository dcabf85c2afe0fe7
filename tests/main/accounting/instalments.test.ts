/*
 * Collecting, ageing and reminding are tested on one sale of 732 split into three instalments of
 * 244, with the date held at 24 December 2026 so that two are past due and the January one is not.
 * Each test builds its own application, posts the invoices first and then settles them through the
 * same commands a user would send. The order of the settlements matters, because each one is
 * measured against what the earlier ones left open.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { invoice } from "../../support/books";
import { application, rossi } from "../../support/requests";

beforeEach(() => {
  // Faking Date alone leaves real timers running for the asynchronous commands. The function
  // returned below is run by vitest after each test and gives the real clock back.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-12-24T09:00:00Z") });
  return () => vi.useRealTimers();
});

/**
 * 600 plus 22% VAT of 132 makes 732, and 3 × 244 makes the same 732, so the instalments cover the
 * invoice exactly.
 */
const sale = invoice({
  ...{ companyId: rossi.companyId, issueDate: "2026-10-20", dueDate: "2027-01-20" },
  ...{ imponibile: 600, imposta: 132, totale: 732, amountDue: 732 },
  lines: [{ id: "l1", description: "Forno", quantity: 1, unitPrice: 600, vatRate: 22 }],
  installments: ["2026-11-20", "2026-12-20", "2027-01-20"].map((dueDate, index) => ({
    ...{ id: `f1-rata-${index + 1}`, dueDate, amount: 244 },
  })),
});

test("after a credit note the first instalment is still collected whole, the last one less the note", async () => {
  const amounts = { imponibile: 100, imposta: 22, totale: 122, amountDue: 122 };
  const lines = [{ id: "l1", description: "Storno", quantity: 1, unitPrice: 100, vatRate: 22 }];
  const note = { ...sale, id: "n1", number: "2", type: "TD04", relatedInvoiceId: "f1", ...amounts, lines };
  const installments = [{ id: "n1-rata-1", dueDate: "2026-10-20", amount: 122 }];
  // The note gets its one instalment of 122 here; without it the spread of the sale would leave it
  // the three of 244.
  const app = application({ customers: [rossi], invoices: [sale, { ...note, installments }] });
  for (const invoiceId of ["f1", "n1"]) await app.command("accountant", "invoice.postAccounting", { invoiceId });
  const collect = (rate: number, amount: number) => {
    const payment = { invoiceId: "f1", installmentId: `f1-rata-${rate}`, date: "2026-12-20", amount };
    return app.command("accountant", "accounting.settleInvoice", { ...payment, accountCode: "100.001" });
  };
  await collect(1, 244);
  // The note of 122 is set against the last instalment, which leaves 244 − 122 = 122 to collect
  // there.
  await expect(collect(3, 244)).rejects.toThrow("supera il residuo della rata (122,00");
  await collect(3, 122);
  await collect(2, 244);
  // 244 + 122 + 244 is 610, which is 732 less the note, so not even one euro more is accepted.
  await expect(collect(2, 1)).rejects.toThrow("completamente");
});

test("each instalment is overdue by itself, for customers and suppliers, and a transfer covers the oldest", async () => {
  const purchase = { ...sale, id: "f2", cycle: "passiva" as const, sdiState: "consegnata" as const };
  const app = application({ customers: [rossi], invoices: [sale, purchase] });
  await app.command("accountant", "invoice.postAccounting", { invoiceId: "f1" });
  await app.command("accountant", "invoice.postAccounting", { invoiceId: "f2" });
  const overdue = async () => {
    const [aging] = await app.ask("studio", "studio.aging", { companyId: rossi.companyId });
    const late = aging!.rows.filter(({ daysOverdue }) => daysOverdue > 0);
    return [aging!.overdueReceivables, aging!.overduePayables, ...late.map(({ dueDate }) => dueDate)];
  };
  // Each side has two instalments past due, 2 × 244 = 488, and hence each date appears twice.
  expect(await overdue()).toEqual([488, 488, "2026-11-20", "2026-11-20", "2026-12-20", "2026-12-20"]);

  const transfer = { date: "2026-12-01", amount: 244, accountCode: "100.001" };
  await app.command("accountant", "accounting.settleInvoice", { ...transfer, invoiceId: "f1" });
  // 500 pays both overdue instalments of the purchase (488) and puts 12 towards January; the 244
  // on the sale closes November alone.
  await app.command("accountant", "accounting.settleInvoice", { ...transfer, invoiceId: "f2", amount: 500 });
  expect(await overdue()).toEqual([244, 0, "2026-12-20"]);

  const reminder = { invoiceId: "f1", channel: "email", recipient: "rossi@posta.it" } as const;
  const { body } = await app.command("accountant", "reminder.create", reminder);
  // Only what is still overdue is claimed, with the date of the oldest open instalment.
  expect(body).toContain("244,00\u00a0€ relativo alla fattura 1/2026, con scadenza 20/12/2026.");
  // One day after the held clock is already the future.
  const tomorrow = { ...transfer, invoiceId: "f1", date: "2026-12-25" };
  await expect(app.command("accountant", "accounting.settleInvoice", tomorrow)).rejects.toThrow("data futura");
  const first = { ...transfer, invoiceId: "f1", installmentId: "f1-rata-1" };
  // The transfer named no instalment, yet it closed the first one.
  await expect(app.command("accountant", "accounting.settleInvoice", first)).rejects.toThrow("gia saldata");
});
