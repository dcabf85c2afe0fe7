/*
 * Takes one unpaid receipt, as a purchase and as a sale, through the application's commands:
 * entry, part payment, full payment, and back again by reversals. Along the way `state` reads the
 * status, the overdue amount and the balances of party and bank afresh, since these have to agree.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { CashLedgerPayload } from "../../../shared/contracts";
import { application } from "../../support/requests";

// Today is 24 December, so the due date of the 10th has passed and the 25th is in the future.
// Vitest runs the returned function after each test.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-12-24T09:00:00Z") });
  return () => vi.useRealTimers();
});

const companyId = "company-initial";
const receipt: CashLedgerPayload = {
  date: "2026-11-10",
  type: "ricevuta",
  direction: "uscita",
  subjectName: "Idraulico Neri",
  category: "Manutenzioni",
  description: "Riparazione",
  amount: 200,
  vatRate: 22,
  vatRecoverabilityPercent: 100,
  paymentStatus: "non_pagato",
  dueDate: "2026-12-10",
  accountCode: "610.001",
  deductible: "si",
};

test.each<["uscita" | "entrata", string]>([
  ["uscita", "220.001"],
  ["entrata", "120.001"],
])(
  "an unpaid receipt (%s) is an open item until it is paid, and again when its payment is taken back",
  async (direction, party) => {
    const app = application();
    const accountCode = direction === "uscita" ? "610.001" : "700.001";
    const { id } = await app.command("accountant", "cash.createDocument", { ...receipt, direction, accountCode });
    // The sign follows the direction, so that a debt to a supplier and a claim on a customer both
    // count as positive and the same expected figures serve both.
    const balance = (code: string) =>
      app.data.movements
        .flatMap(({ lines }) => lines)
        .filter((line) => line.accountCode === code)
        .reduce((sum, { debit, credit }) => sum + (direction === "uscita" ? credit - debit : debit - credit), 0);
    const state = async () => {
      const [aging] = await app.ask("studio", "studio.aging", { companyId });
      const overdue = direction === "uscita" ? aging!.overduePayables : aging!.overdueReceivables;
      return [app.data.cashLedgerDocuments[0]!.paymentStatus, overdue, balance(party), balance("100.001")];
    };
    const pay = (amount: number, date = "2026-12-23") =>
      app.command("accountant", "cash.payDocument", { documentId: id, date, amount });

    // 200 plus 22% VAT is 244, all of it overdue; paying 100 leaves 144.
    expect(await state()).toEqual(["non_pagato", 244, 244, 0]);
    await expect(pay(244.02)).rejects.toThrow("resta da pagare (244,00");
    await expect(pay(244, "2026-12-25")).rejects.toThrow("data futura");
    await expect(pay(244, "2026-11-09")).rejects.toThrow("non puo precedere");
    await pay(100);
    expect(await state()).toEqual(["parziale", 144, 144, 100]);
    await pay(144);
    expect(await state()).toEqual(["pagato", 0, 0, 244]);
    await expect(pay(1)).rejects.toThrow("gia pagato");

    // The movements of the payments have to be taken back before the document itself, which first
    // opens the 244 again.
    await expect(app.command("accountant", "cash.reverseDocument", { documentId: id })).rejects.toThrow(
      "Sul documento risultano pagamenti",
    );
    for (const { movementId } of app.data.cashLedgerDocuments[0]!.payments!) {
      await app.command("accountant", "accounting.reverseMovement", { movementId });
    }
    expect(await state()).toEqual(["non_pagato", 244, 244, 0]);
    await app.command("accountant", "cash.reverseDocument", { documentId: id });
    expect(await state()).toEqual(["non_pagato", 0, 0, 0]);
  },
);
