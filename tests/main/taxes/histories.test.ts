/*
 * Plays eighteen months of invoices, payments and reversals through the real commands and checks
 * that the money paid equals the VAT owed. Each seed drives a generator whose numbers decide which
 * documents arrive, how late, and whether a month is paid in full, by half or taken back. Every
 * full payment must leave nothing due on its day, and at the end the sums of forms and periods are
 * compared without interest. The order of the random draws is part of each history: one draw more
 * or less changes all that follow.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { reverseCashDocument } from "../../../main/services/accounting/reversals";
import { createF24 } from "../../../main/services/cash/f24";
import { companyVatPeriods } from "../../../main/services/taxes/periods";
import { companyTaxes } from "../../../main/services/taxes/taxes";
import type { Company, F24Form, F24Payload, Scope, Snapshot, TaxAccount } from "../../../shared/contracts";
import { monthsAfter } from "../../../shared/dates";
import { roundMoney, sumMoney } from "../../../shared/money";
import { f24Surcharge, f24Total } from "../../../shared/taxes";
import { books, invoice, keeping } from "../../support/books";
import { f24Row } from "../../support/f24";

beforeEach(() => vi.useFakeTimers({ toFake: ["Date"] }));
afterEach(() => vi.useRealTimers());

/** The same numbers in every run. */
function dice(seed: number) {
  // The state stays below 2147483648, so dividing by it gives a number from 0 up to but not
  // including 1. A seed of 1 yields 1103527590 and thus about 0.514.
  let last = seed;
  return (): number => {
    last = (last * 1103515245 + 12345) % 2147483648;
    return last / 2147483648;
  };
}

/**
 * A year and a half of somebody who pays each month what is asked for, now and then only half of it. Documents arrive up to
 * three months late, and the bank refuses some payments.
 */
function history(seed: number, largestVat: number) {
  const random = dice(seed);
  const company = {
    id: "alfa",
    ragioneSociale: "Alfa",
    ivaPeriodicity: "mensile",
    clientSince: "2025-10-01",
  } as Company;
  const archive = keeping(books({ companies: [company] }));
  // A left of zero or undefined is dropped, so an advance offered without an amount isn't paid.
  const due = (day: string): TaxAccount[] =>
    companyTaxes(archive.data, "alfa").filter(({ tax, left, dueDate }) => tax === "iva" && left && dueDate <= day);
  const receive = (draft: Snapshot, _scope: Scope, day: string) => {
    // One to three months back: a draw of 0.5 gives ceil(1.5) = 2. From January 2026 that reaches
    // October 2025 at the earliest, the month in which the client begins.
    const issueDate = `${monthsAfter(day, -Math.ceil(random() * 3))}-10`;
    const vat = roundMoney(random() * largestVat);
    // Five times the VAT is the price at 20 %. The rounded VAT is also written into the line, so
    // it doesn't hang on multiplying back.
    const lines = [{ id: "l1", description: "Merce", quantity: 1, unitPrice: vat * 5, vatRate: 20, vat }];
    const cycle = random() < 0.65 ? "attiva" : "passiva";
    draft.invoices.push(
      invoice({ id: `${draft.invoices.length}`, issueDate, cycle, createdAt: `${day}T08:00:00Z`, lines }),
    );
  };
  for (let month = "2026-01"; month <= "2027-06"; month = monthsAfter(month, 1)) {
    vi.setSystemTime(`${month}-05T09:00:00Z`);
    // None, one or two invoices arrive on the 5th, ahead of the month's payment.
    for (let count = Math.floor(random() * 3); count > 0; count -= 1) archive.change(receive, `${month}-05`);
    const [last] = archive.data.cashLedgerDocuments;
    // The draw comes last in the condition, so it is made only when there is a document that can
    // be reversed.
    if (last && !last.reversedBy && random() < 0.1) archive.change(reverseCashDocument, { documentId: last.id });

    // The 20th lies after the usual due days of a month. December waits until the 28th, when its
    // advance falls due as well.
    const day = month.endsWith("-12") ? `${month}-28` : `${month}-20`;
    vi.setSystemTime(`${day}T09:00:00Z`);
    const isHalf = random() < 0.1;
    // A half payment carries no surcharge; what remains is asked for again in a later month.
    const rows = due(day).map(({ period, left = 0, surcharge }) =>
      isHalf ? f24Row(`iva ${period}`, roundMoney(left / 2)) : f24Row(`iva ${period}`, left, { surcharge }),
    );
    if (rows.length === 0) continue;
    archive.change(createF24, {
      ...{ type: "f24", direction: "uscita", date: day, paidAt: day, paymentStatus: "pagato", subjectName: "Erario" },
      ...{ category: "F24", description: "F24", amount: f24Total(rows), vatRate: 0, accountCode: "260.001" },
      ...{ deductible: "no", rows },
    } as F24Payload);
    // The same question asked again after a full payment must come back empty.
    if (!isHalf) expect(due(day), `${seed} ${day}`).toEqual([]);
  }
  const forms = archive.data.cashLedgerDocuments.filter(({ reversedBy }) => !reversedBy) as F24Form[];
  // Surcharges are taken out because the balances of the periods know none.
  const paid = sumMoney(forms, ({ rows = [] }) => f24Total(rows) - f24Surcharge(rows));
  const periods = companyVatPeriods(archive.data, "alfa");
  const left = sumMoney(periods, ({ toPay, interestToPay }) => toPay - interestToPay);
  // Credits lower the sum of the balances, so what is still unused at the end is added back, and
  // what is unpaid is subtracted. Balances of 500 and -200 with 200 of credit remaining give 300 +
  // 200 = 500, which is what was paid.
  return {
    paid,
    owed: roundMoney(sumMoney(periods, ({ balance }) => balance) - left + periods.at(-1)!.remainingCredit),
  };
}

test("whoever pays what is asked for has paid the VAT of his documents, in whatever order they arrive", () => {
  for (let seed = 1; seed <= 12; seed += 1) {
    // Each third seed keeps invoices at 60 euro of VAT or less, so that very small debts are
    // played through too.
    const { paid, owed } = history(seed * 104_729, seed % 3 === 0 ? 60 : 900);
    expect(paid, `${seed}`).toBe(owed);
  }
});
