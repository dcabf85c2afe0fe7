/*
 * Runs the exports of the journal, the account ledger and the VAT registers, then reads the
 * written CSV and PDF files back to compare their text. A small set of movements, built once,
 * serves the journal and ledger tests; these do nothing but export, so their order does not
 * matter. The test of period limits builds its own data, and the one on spreadsheet formulas calls
 * the CSV builder directly. Row counts returned by the commands are checked as well, and they
 * count lines or movements depending on the export.
 */
import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import { expect, test } from "vitest";
import { buildSemicolonCsv } from "../../../main/services/common/files";
import type { AccountingMovement, Commands, Counterparty } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { readPdf } from "../../support/pdf";
import { application } from "../../support/requests";

const companyId = "company-initial";
const bank = (amount: number) => ({ accountCode: "100.001", description: "Banca", debit: amount, credit: 0 });
/**
 * The quotation marks in the description are there to show that the CSV doubles them.
 */
const revenue = (amount: number) => ({
  accountCode: "705.002",
  description: 'Ricavo "A"',
  debit: 0,
  credit: amount,
  costCenterCode: "COMM",
});
/**
 * The cast lets a movement carry just the fields that the exports need. The parts come last, so
 * they could also replace a default.
 */
const movement = (id: string, date: string, sequenceNumber: number, parts: object) =>
  ({ id, companyId, date, sequenceNumber, cause: "ALTRO", description: id, ...parts }) as AccountingMovement;

/**
 * Each movement has its purpose: "b" comes before "a" in number but not in id, and is a cent out
 * of balance. "a" belongs to a cash document, "c" pays an invoice and names a party on its second
 * line only, and "d" falls after April.
 */
const movements = [
  movement("b", "2026-03-10", 1, { lines: [bank(100), revenue(99.99)] }),
  movement("a", "2026-03-10", 2, { cashDocumentId: "d1", lines: [bank(1000.5), revenue(1000.5)] }),
  movement("c", "2026-04-02", 3, {
    invoiceId: "f1",
    protocolNumber: "GEN-2026-000003",
    lines: [
      { ...bank(0), credit: 30 },
      { accountCode: "220.001", description: "Debito", debit: 30, credit: 0, customerId: "rossi" },
    ],
  }),
  movement("d", "2026-05-02", 4, { lines: [bank(7), revenue(7)] }),
];
const app = application({
  movements,
  invoices: [invoice({ companyId, number: "12", cycle: "passiva", issueDate: "2026-03-31" })],
  customers: [{ id: "rossi", companyId, denominazione: "Rossi Spa" } as Counterparty],
});

async function rowsOf(path: string): Promise<string[][]> {
  const text = await readFile(path, "utf8");
  // Drops one leading character and the final line break before splitting. Doubled quotation marks
  // stay as they are in the file, which is why expected cells contain them.
  const lines = text.slice(1, -2).split("\r\n");
  return lines.map((line) => line.slice(1, -1).split('";"'));
}

test("the journal as CSV: a row for each line, by date and id", async () => {
  const { path, rows } = await app.command("accountant", "accounting.exportJournal", { toDate: "2026-04-30" });
  const lines = await rowsOf(path);
  expect(basename(path)).toMatch(/^libro-giornale-.*-inizio-2026-04-30-.*\.csv$/);
  // Three movements of two lines up to the end of April make 6 rows, and the header is the seventh
  // line of the file.
  expect([rows, lines.length]).toEqual([6, 7]);
  // On the same day "a" precedes "b" although its sequence number is higher. Account codes are
  // written as a formula that yields text, so that a spreadsheet does not turn 100.001 into a
  // number.
  expect(lines.slice(1, 4).map((cells) => cells.slice(0, 9))).toEqual([
    ["2026-03-10", "a", "", "ALTRO", "a", '=""100.001""', "Banca", "1000,50", "0,00"],
    ["2026-03-10", "a", "", "ALTRO", "a", '=""705.002""', 'Ricavo ""A""', "0,00", "1000,50"],
    ["2026-03-10", "b", "", "ALTRO", "b", '=""100.001""', "Banca", "100,00", "0,00"],
  ]);
  expect(app.data.securityEvents.map(({ message }) => message)).toContain(
    "Libro giornale esportato: 6 righe (inizio-2026-04-30).",
  );
  // Chosen by id and without dates, "d" is exported too: two movements of two lines.
  expect((await app.command("accountant", "accounting.exportJournal", { movementIds: ["b", "d"] })).rows).toBe(4);
});

test("an export holds the first and the last day of its period, and none beside them", async () => {
  // The first and last day of May, with the day before and the day after, so that a limit wrong by
  // one day changes a count.
  const days = ["2026-04-30", "2026-05-01", "2026-05-31", "2026-06-01"];
  const books = application({
    movements: days.map((day, place) => movement(day, day, place + 1, { lines: [bank(10), revenue(10)] })),
    invoices: days.map((issueDate) => invoice({ id: issueDate, companyId, issueDate })),
  });
  const may = { fromDate: "2026-05-01", toDate: "2026-05-31" };
  const account = { accountCode: "100.001", format: "csv" } as const;
  const exported = {
    journal: await books.command("accountant", "accounting.exportJournal", may),
    printed: await books.command("accountant", "accounting.exportJournalPdf", may),
    ledger: await books.command("accountant", "accounting.exportLedger", { ...account, ...may }),
    registers: await books.command("accountant", "vat.exportRegisters", may),
  };
  // The ledger has one row per movement because just one of the two lines is on the chosen
  // account.
  const rows = Object.entries(exported).map(([name, one]) => [name, one.rows]);
  // The journal has a row for each line of its two movements.
  expect(Object.fromEntries(rows)).toEqual({ journal: 4, printed: 2, ledger: 2, registers: 2 });
});

test("to a spreadsheet no text of others is a formula, and no name a number or a month", () => {
  const texts = ["=1+1", "+39 02", "-2+3", "@SUM(A1)", "\t=1", "\r=1", "a=1"];
  // Amounts also begin with a minus, as does the lone dash for an empty value. They must pass
  // unchanged, while "-2+3" gets an apostrophe.
  const amounts = ["-1.234,50", "-30,00", "-"];
  const names = ["100.001", "12/2026", "A100.001"];
  const [csv = ""] = buildSemicolonCsv(["Testo"], [texts, amounts, names]);
  // The lone carriage return and the tab inside two cells survive this split, because it looks for
  // the full pair of line break characters.
  const cells = csv
    .slice(1, -2)
    .split("\r\n")
    .flatMap((line) => line.slice(1, -1).split('";"'));
  expect(cells).toEqual([
    "Testo",
    ...["'=1+1", "'+39 02", "'-2+3", "'@SUM(A1)", "'\t=1", "'\r=1", "a=1"],
    ...amounts,
    ...['=""100.001""', '=""12/2026""', "A100.001"],
  ]);
});

test("the journal as PDF: a row for each movement, and whether it balances", async () => {
  const { path, rows } = await app.command("accountant", "accounting.exportJournalPdf", { toDate: "2026-04-30" });
  const [page] = readPdf(await readFile(path)).pages;
  expect(rows).toBe(3);
  // The debits are 100 + 1.000,50 + 30 = 1.130,50 and the credits 1.130,49, so the balance check
  // shows the cent missing from "b".
  for (const text of [
    "LIBRO GIORNALE",
    "1.000,50",
    "Doc. cassa",
    "12/2026",
    // Of several accounts each has its line and its amount.
    "220.001 Debito",
    "Totale Dare 1.130,50",
    "Quadratura 0,01",
  ]) {
    expect(page!.texts).toContain(text);
  }
});

test("a ledger opens with what came before and runs on from there", async () => {
  const ledger = async (selection: Partial<Commands["accounting.exportLedger"]["payload"]>) => {
    const request = { accountCode: "100.001", format: "csv" as const, ...selection };
    return app.command("accountant", "accounting.exportLedger", request);
  };
  const april = { fromDate: "2026-04-01", toDate: "2026-04-30" };
  // The first row after the header already carries what March left: 100 + 1.000,50 - 30 =
  // 1.070,50. The document date and number come from the invoice that the movement pays.
  expect((await rowsOf((await ledger(april)).path))[1]).toEqual([
    "02/04/2026",
    "ALTRO",
    "31/03/2026",
    '=""12/2026""',
    "GEN-2026-000003",
    "2026A12",
    "0,00",
    "30,00",
    "1.070,50",
    "220.001 Debito",
    "-",
  ]);
  // The party stands on the 220.001 line, yet the bank line of the same movement is found: the
  // filter looks at the movement and not just at the line of the account.
  expect((await ledger({ partyId: "rossi" })).rows).toBe(1);
  expect((await ledger({ accountCode: "705.002", costCenterCode: "COMM" })).rows).toBe(3);

  // The period starts the day after the payment, so no row is left. The closing balance is still
  // -30, which is the opening balance for this party alone, without the 1.100,50 of March.
  const { path, rows } = await ledger({ ...april, fromDate: "2026-04-03", partyId: "rossi", format: "pdf" });
  const [page] = readPdf(await readFile(path)).pages;
  expect(rows).toBe(0);
  expect(page!.texts).toContain("Saldo finale -30,00");
  expect(page!.texts.join()).toContain("100.001 - Banca c/c | Cliente: Rossi Spa");

  await expect(ledger({ accountCode: "999.999" })).rejects.toThrow("Azienda o conto contabile non trovato.");
});
