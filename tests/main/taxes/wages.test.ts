/*
 * Checks what a company still owes for its wages, month by month, after posted movements and F24
 * payments are set against each other. Small builders make balanced entries, client puts them into
 * an archive, and a test may pay from that archive before it asks again. Wages credit 260.010 and
 * 270.001, payments debit the same two accounts, and companyTaxes works out the rest. Amounts are
 * keyed by the month in which they are due, so wages of May appear under 2026-06.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createF24 } from "../../../main/services/cash/f24";
import { companyTaxes } from "../../../main/services/taxes/taxes";
import type { AccountingMovement, Company, F24Payload, F24Row, ManualFiscalDeadline } from "../../../shared/contracts";
import { taxKey } from "../../../shared/taxes";
import { books, keeping } from "../../support/books";
import { f24Row } from "../../support/f24";

// Faking Date alone leaves the real timers running. The day lies before 16 June, so the wages of
// May are due but not yet late.
beforeEach(() => vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-06-10T09:00:00Z") }));
afterEach(() => vi.useRealTimers());

const company = {
  ...{ id: "alfa", ragioneSociale: "Alfa", ivaPeriodicity: "mensile", legalForm: "societa_capitali" },
  ...{ withholdingAgent: true, hasEmployees: true, inpsManagement: "nessuna", clientSince: "2026-01-01" },
} as Company;

/** Debits above zero, credits below. */
function entry(date: string, description: string, amounts: Record<string, number>): AccountingMovement {
  // The sign picks the side: -280 becomes debit 0 and credit 280, and 950 becomes debit 950 and
  // credit 0.
  const lines = Object.entries(amounts).map(([accountCode, amount], place) => {
    return { id: `${place}`, accountCode, description, debit: Math.max(0, amount), credit: Math.max(0, -amount) };
  });
  // The id is made of date and description, so two entries of one day need different descriptions,
  // as "Stipendi" and "Tirocinio" have below.
  return { id: `${date} ${description}`, companyId: "alfa", date, description, lines } as AccountingMovement;
}

/**
 * The entry balances for whatever amounts are given: by default 1780 + 950 in debit against 1500 +
 * 280 + 950 in credit. A negative withheld turns 260.010 into a debit and lowers the cost by as
 * much.
 */
const wages = (date: string, description = "Stipendi", withheld = 280, inps = 950) =>
  entry(date, description, {
    ...{ "650.001": 1500 + withheld, "650.002": inps, "280.001": -1500 },
    ...{ "260.010": -withheld, "270.001": -inps },
  });

const byBank = (date: string, amounts: Record<string, number>) => {
  // The bank line takes the opposite of the sum, so 280 + 950 in debit is met by a credit of 1230.
  const sum = Object.values(amounts).reduce((total, amount) => total + amount, 0);
  return entry(date, "Delega F24", { ...amounts, "100.001": -sum });
};

function client(movements: AccountingMovement[], more: Parameters<typeof books>[0] = {}) {
  const archive = keeping(books({ companies: [company], movements, ...more }));
  return {
    archive,
    // Paying goes through createF24, so the movements that due reads afterwards are those the
    // service itself posts. The rows carry the amounts, while the document's own amount stays 0.
    pay: (...rows: F24Row[]) =>
      archive.change(createF24, {
        ...{ date: "2026-06-10", type: "f24", direction: "uscita", subjectName: "Agenzia delle Entrate" },
        ...{ category: "F24", description: "F24", amount: 0, vatRate: 0, accountCode: "260.001", deductible: "no" },
        ...{ paymentStatus: "pagato", paidAt: "2026-06-10", rows },
      } as F24Payload),
    /** What is left by the month in which it is due. */
    due: () =>
      companyTaxes(archive.data, "alfa")
        .filter((tax) => tax.tax === "ritenute" && tax.left !== 0 && tax.period <= "2026-06")
        .map(({ period, left, isMinimum }) => `${period} ${isMinimum ? "almeno " : ""}${left ?? "?"}`),
  };
}

/**
 * April is settled here: the 280 and 950 credited in April are debited in full on 18 May. Cases
 * that start from this show just what their own entries add.
 */
const earlier = [wages("2026-04-27"), byBank("2026-05-18", { "260.010": 280, "270.001": 950 })];

// Each case gives a title, the movements and the lines expected from due. "almeno" marks a
// minimum, as when the contributions are missing and 280 is all that is known; "?" stands for an
// amount that can't be told, which passes the filter because it isn't 0.
test.each<[string, AccountingMovement[], string[]]>([
  ["of the last day of a month", [...earlier, wages("2026-05-31")], ["2026-06 1230"]],
  ["of the first days of the next", [...earlier, wages("2026-06-05")], ["2026-06 1230"]],
  ["that say their month", [...earlier, wages("2026-06-20", "Buste paga maggio")], ["2026-06 1230"]],
  ["in two entries", [...earlier, wages("2026-05-27"), wages("2026-05-27", "Tirocinio", 0, 20)], ["2026-06 1250"]],
  // The State adds to small wages what is taken off the rest.
  ["with a bonus", [...earlier, wages("2026-05-27", "Stipendi", -100)], ["2026-06 850"]],
  ["without their contributions", [...earlier, wages("2026-05-27", "Stipendi", 280, 0)], ["2026-06 almeno 280"]],
  ["that aren't posted yet", earlier, ["2026-06 almeno ?"]],
  ["taken back", [...earlier, { ...wages("2026-05-27"), reversedBy: "other" }], ["2026-06 almeno ?"]],
  ["of a month that nobody has paid", [...earlier.slice(0, 1), wages("2026-05-27")], ["2026-05 1230", "2026-06 1230"]],
  // What was paid last is the oldest.
  [
    "paid a month late",
    [wages("2026-03-27"), byBank("2026-04-16", { "260.010": 280, "270.001": 950 }), wages("2026-04-27")].concat(
      wages("2026-05-27"),
      byBank("2026-06-08", { "260.010": 280, "270.001": 950 }),
    ),
    ["2026-06 1230"],
  ],
  // Whoever has always paid them elsewhere isn't asked for years.
  [
    "paid elsewhere",
    [wages("2026-01-27"), wages("2026-02-27"), wages("2026-05-27")],
    ["2026-05 almeno ?", "2026-06 1230"],
  ],
])("on the 16th what wages owe is due: those %s", (_, movements, due) => {
  expect(client(movements).due()).toEqual(due);
});

test("it is paid in one row or in two, and each part leaves its own account", () => {
  const whole = client([...earlier, wages("2026-05-27")]);
  whole.pay(f24Row("ritenute 2026-06", 1230, { accountCode: "260.010" }));
  const parts = client([...earlier, wages("2026-05-27")]);
  // The contributions are paid first and on their own: of 280 + 950 the 280 must remain under the
  // same month, not vanish with the first payment.
  const ofInps = f24Row("inps 2026-06", 950);
  parts.pay(ofInps);
  expect(parts.due()).toEqual(["2026-06 280"]);
  parts.pay(f24Row("ritenute 2026-06", 280, { accountCode: "260.010" }));
  for (const { due, archive } of [whole, parts]) {
    expect(due()).toEqual([]);
    // The wages and the earlier bank payment have no cashDocumentId, so this keeps the movements
    // posted for the forms. Whether paid as 1230 or as 950 and 280, the debits must come out the
    // same; sorting removes the order of payment.
    const forms = archive.data.movements.filter(({ cashDocumentId }) => cashDocumentId);
    const lines = forms.flatMap((movement) => movement.lines).filter(({ debit }) => debit > 0);
    expect(lines.map(({ accountCode, debit }) => `${accountCode} ${debit}`).sort()).toEqual([
      "260.010 280",
      "270.001 950",
    ]);
  }
  // What else was paid with it is no mistake.
  const more = client([...earlier, wages("2026-05-27")]);
  // 1260 is 30 more than is owed. The contributions get their exact 950 and the surplus stays in
  // the first row: 1260 - 950 = 310.
  more.pay(f24Row("ritenute 2026-06", 1260, { accountCode: "260.010" }));
  expect(more.due()).toEqual([]);
  expect(more.archive.data.cashLedgerDocuments[0]).toMatchObject({
    rows: [{ amount: 310 }, { tax: "inps", amount: 950 }],
  });
});

// The firm's own deadline has the same month and the same total, 1230, as the wages of May. It
// must replace the computed amount, or the sum would be asked for twice.
test("what the firm has entered as a deadline of its own is asked for once", () => {
  const entered = {
    ...{ id: "own", companyId: "alfa", type: "contributi", title: "F24 dipendenti", period: "2026-06" },
    ...{ amount: 1230, dueDate: "2026-06-16", status: "da_versare" },
  } as ManualFiscalDeadline;
  const { archive } = client([...earlier, wages("2026-05-27")], { manualFiscalDeadlines: [entered] });
  // Entries with nothing left or with an unknown amount drop out, so the single key also proves
  // that no computed tax remains beside the firm's own.
  const left = companyTaxes(archive.data, "alfa").flatMap((tax) => (tax.left ? `${taxKey(tax)}: ${tax.left}` : []));
  expect(left).toEqual(["own 2026-06: 1230"]);
});
