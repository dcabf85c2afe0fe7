/*
 * Invoices are posted one at a time to a fresh ledger, and the resulting movement is compared line
 * by line. `post` builds the archive and posts the invoice, and `entries` shortens each line to
 * its account and a signed amount, which makes the expected entries easy to add up to zero. The
 * remaining tests cover numbering, the company's own accounts, repeated posting and the invoices
 * that are refused.
 */
import { expect, test } from "vitest";
import { postAccounting } from "../../../main/services/accounting/posting";
import type { AccountingMovement, Company, Counterparty, Invoice } from "../../../shared/contracts";
import { books, invoice, keeping } from "../../support/books";

/**
 * `archive` is spread after the invoice, so a test can add movements, companies or customers to
 * the books.
 */
const post = (parts: Partial<Invoice>, archive = {}) => {
  const ledger = keeping(books({ invoices: [invoice(parts)], ...archive }));
  return { ledger, movement: ledger.change(postAccounting, { invoiceId: "f1" }) };
};
/**
 * Debits are shown as positive and credits as negative: a debit of 0 falls through to the credit
 * with its sign turned.
 */
const entries = ({ lines }: AccountingMovement) =>
  lines.map(({ accountCode, debit, credit }) => `${accountCode} ${debit || -credit}`);

const line = (unitPrice: number, parts = {}) => [
  { id: "l1", description: "Consulenza", quantity: 1, unitPrice, vatRate: 22, ...parts },
];
const withholding = { type: "RT01", taxableAmount: 1000, rate: 20, amount: 200, paymentReason: "A" };
const pensionFund = {
  fundType: "TC04",
  rate: 4,
  taxableAmount: 1000,
  contributionAmount: 40,
  vatRate: 22,
  withholdingApplied: false,
};

test("an invoice is entered with all its parts, a credit note the other way round", () => {
  // The fee adds up as 1000 + 40 for the fund, 22% VAT on 1040 = 228.8, and 2 of stamp duty:
  // 1270.8. Less 200 withheld, 1070.8 remains due.
  const fee = {
    lines: line(1000),
    imposta: 228.8,
    totale: 1270.8,
    amountDue: 1070.8,
    bolloAmount: 2,
    withholding,
    pensionFund,
  };
  // Each list sums to zero. In the fifth case the discount of 10 has a blank account and falls
  // back to 610.001, on the credit side. In the sixth only the −10 bears VAT, so the tax itself is
  // negative: 100 − 10 − 2.2 = 87.8.
  const cases: [string, Partial<Invoice>, string[]][] = [
    [
      "FATTURA_ATTIVA",
      fee,
      ["120.001 1070.8", "120.010 200", "705.002 -1000", "705.010 -40", "260.001 -228.8", "705.002 -2"],
    ],
    [
      "FATTURA_PASSIVA",
      { ...fee, cycle: "passiva", sdiState: "non_inviata" },
      ["610.001 1000", "610.010 40", "260.002 228.8", "640.001 2", "220.001 -1070.8", "260.010 -200"],
    ],
    [
      "NOTA_CREDITO_ATTIVA",
      { type: "TD04", lines: line(100), imposta: 22, amountDue: 122 },
      ["120.001 -122", "705.002 100", "260.001 22"],
    ],
    [
      "NOTA_CREDITO_PASSIVA",
      { type: "TD04", cycle: "passiva", lines: line(100), imposta: 22, amountDue: 122 },
      ["610.001 -100", "260.002 -22", "220.001 122"],
    ],
    [
      "FATTURA_PASSIVA",
      {
        cycle: "passiva",
        lines: [...line(100, { accountCode: " 640.001 " }), ...line(-10, { description: "Sconto", accountCode: " " })],
        imposta: 19.8,
        amountDue: 109.8,
      },
      ["640.001 100", "610.001 -10", "260.002 19.8", "220.001 -109.8"],
    ],
    [
      "FATTURA_PASSIVA",
      {
        cycle: "passiva",
        lines: [...line(100, { vatRate: 0, vatNature: "N1" }), ...line(-10, { description: "Conguaglio" })],
        imposta: -2.2,
        amountDue: 87.8,
      },
      ["610.001 100", "610.001 -10", "260.002 -2.2", "220.001 -87.8"],
    ],
  ];
  for (const [cause, parts, lines] of cases) {
    const { movement } = post(parts);
    expect(movement.cause).toBe(cause);
    expect(entries(movement)).toEqual(lines);
    // A negative amount has to change sides, since `entries` would hide a minus sign left in
    // either column.
    expect(movement.lines.every(({ debit, credit }) => debit >= 0 && credit >= 0)).toBe(true);
  }
});

test("posting numbers the invoice in the company's journal and happens once", () => {
  // Number 2 without a number 1 shows that the next number is the highest plus one, here 3;
  // counting the movements would give 2 again.
  const manual = { id: "m1", companyId: "alfa", sequenceNumber: 2, lines: [] } as unknown as AccountingMovement;
  const archive = {
    movements: [manual],
    companies: [
      { id: "beta" } as Company,
      { id: "alfa", defaultCustomerAccount: "120.010", defaultVatAccount: "260.003" } as Company,
    ],
    customers: [{ id: "rossi", denominazione: "Rossi Spa", paese: "de " } as Counterparty],
  };
  // The invoice points to a movement that does not exist, which must not pass for a posting
  // already made.
  const { ledger, movement } = post({ accountingMovementId: "gone" }, archive);

  expect(movement).toMatchObject({ sequenceNumber: 3, protocolNumber: "VEN-2026-000003", date: "2026-03-10" });
  // The company's own customer and VAT accounts replace the usual ones, while revenue keeps its
  // default. Beta stands first in the archive, so the company has to be found by its id.
  expect(entries(movement)).toEqual(["120.010 1220", "705.002 -1000", "260.003 -220"]);
  expect(movement.lines[0]).toMatchObject({ description: "Cliente Rossi Spa", customerId: "rossi" });
  expect(ledger.data.invoices[0]).toMatchObject({
    accountingMovementId: movement.id,
    accountingProtocol: "VEN-2026-000003",
    accountingRegister: "iva_vendite",
    accountingSectional: "vendite_ue",
    accountingRegisteredByName: "Anna Bianchi",
  });
  // Posting again answers with the movement already there, and the journal stays at two: the
  // manual one and this one.
  expect(ledger.change(postAccounting, { invoiceId: "f1" })).toEqual(movement);
  expect(ledger.data.movements).toHaveLength(2);
});

test("drafts, unsent, rejected and incoherent invoices stay out of the journal", () => {
  // Being unsent stops a sale only; the purchase in the first test was posted with the same
  // `non_inviata`. An amount due one cent short leaves the entry unbalanced.
  const cases: [string, Partial<Invoice>][] = [
    ["deve essere emessa", { state: "bozza" }],
    ["non e ancora stata inviata", { sdiState: "non_inviata" }],
    ["e scartata", { sdiState: "scartata" }],
    ["dare 1219.99, avere 1220", { amountDue: 1219.99 }],
    ["piano dei conti: 999.999.", { lines: line(1000, { accountCode: "999.999" }) }],
  ];
  for (const [message, parts] of cases) expect(() => post(parts), message).toThrow(message);
  expect(post({ state: "archiviata" }).movement.cause).toBe("FATTURA_ATTIVA");
});
