/*
 * Generates an archive and holds its size, its repeatability and its bookkeeping against the
 * application's own checks.
 */
import { expect, test } from "vitest";
import { createArchive } from "../../bench/archive";
import { assertBalanced, assertKnownAccounts } from "../../main/services/accounting/movements";
import { invoicePayableAmount } from "../../shared/amounts";
import { sumMoney } from "../../shared/money";

test("the generated archive is sound and the same at every call", () => {
  // Neither 200 nor 601 divides by 3, so the counts must also hold where companies can't have
  // equal shares.
  const size = { companies: 3, invoices: 200, movements: 601 };
  const archive = createArchive(size);
  const { companies, invoices, movements } = archive;
  expect({ companies: companies.length, invoices: invoices.length, movements: movements.length }).toEqual(size);
  // A second build must equal the first, which unseeded random values would break.
  expect(createArchive(size)).toEqual(archive);

  for (const movement of movements) {
    assertBalanced(movement);
    assertKnownAccounts(archive, movement);
  }
  for (const invoice of invoices) {
    expect(sumMoney(invoice.installments, ({ amount }) => amount)).toBe(invoicePayableAmount(invoice));
  }
});
