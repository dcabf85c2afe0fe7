/*
 * Manual movements are created, rewritten, listed and refused here on ledgers held in memory. Each
 * test gets a ledger from `keeping(books())` and passes service functions to its `change`, reading
 * the outcome from the answer or from `ledger.data`. The protocol number is fixed when a movement
 * is created, while date and lines may change as long as it is a manual draft.
 */
import { expect, test } from "vitest";
import {
  createAccountingMovement,
  listAccountingMovements,
  updateAccountingMovement,
} from "../../../main/services/accounting/journal";
import type { MovementPayload } from "../../../shared/contracts";
import { accountingProtocol } from "../../../shared/registration";
import { accountant, books, keeping } from "../../support/books";

const line = (accountCode: string, debit: number, credit: number) => ({
  accountCode,
  description: "Riga",
  debit,
  credit,
});
/**
 * The default lines balance at 100. Passing undefined for `lines` keeps them, and `parts` is
 * spread last so that it can replace any field.
 */
const payload = (lines = [line("610.001", 100, 0), line("100.001", 0, 100)], parts = {}): MovementPayload => ({
  date: "2026-01-10",
  cause: "RETTIFICA",
  description: "Assestamento",
  lines,
  ...parts,
});

test("a manual movement is numbered, stays a draft and can be rewritten", () => {
  const ledger = keeping(books());
  const created = ledger.change(createAccountingMovement, payload());
  expect(created).toMatchObject({
    companyId: "alfa",
    sequenceNumber: 1,
    protocolNumber: "GEN-2026-000001",
    status: "bozza",
    createdByName: "Anna Bianchi",
  });
  expect(created.validatedByName).toBeUndefined();

  // The three debits add up to 100, but rounding each by itself would give 99.99 and no longer
  // match the credit.
  const lines = [
    line(" 640.001 ", 33.333, 0),
    line("640.001", 33.333, 0),
    line("640.001", 33.334, 0),
    line("100.001", 0, 100),
  ];
  const rewritten = ledger.change(updateAccountingMovement, {
    ...payload(lines, { date: "2027-01-10" }),
    movementId: created.id,
  });
  expect(rewritten).toMatchObject({ date: "2027-01-10", protocolNumber: "GEN-2026-000001", status: "bozza" });
  expect(rewritten.lines[0]!.accountCode).toBe("640.001");
  // The cent is not lost: the running sums 33.333, 66.666 and 100 round to 33.33, 66.67 and 100,
  // whose differences are 33.33, 33.34 and 33.33.
  expect(rewritten.lines.map(({ debit }) => debit)).toEqual([33.33, 33.34, 33.33, 0]);
  expect(ledger.data.securityEvents[0]!.message).toBe("Registrazione 1 modificata.");

  expect(ledger.change(createAccountingMovement, payload()).sequenceNumber).toBe(2);
  // Numbers run separately for each company, so the first of beta is 1 although alfa has reached
  // 2.
  expect(ledger.change(createAccountingMovement, { ...payload(), companyId: "beta" }).sequenceNumber).toBe(1);
  // The last one entered comes first. The date does not decide, since the alfa movement moved to
  // 2027 stands at the end.
  expect(listAccountingMovements(ledger.data, accountant, {}).map((movement) => movement.companyId)).toEqual([
    "beta",
    "alfa",
    "alfa",
  ]);
  expect(listAccountingMovements(ledger.data, accountant, { companyId: "beta" })).toHaveLength(1);
});

test("a movement is refused at the first rule it breaks", () => {
  const bank = line("100.001", 0, 100);
  // Some payloads break more than one rule, and the text shows which is checked first: a single
  // line is also unbalanced, but the number of lines is what gets reported. Amounts of 0.004
  // balance, yet round to zero. An unknown account used twice is named once, without its blank.
  const cases: [string, MovementPayload][] = [
    ["Data movimento obbligatoria", payload(undefined, { date: "" })],
    ["AAAA-MM-GG", payload(undefined, { date: "2026-02-30" })],
    ["Causale", payload(undefined, { cause: " " })],
    ["Descrizione", payload(undefined, { description: "" })],
    ["almeno due righe", payload([bank])],
    ["avere un conto", payload([line(" ", 100, 0), bank])],
    ["negativi", payload([line("610.001", -1, 0), bank])],
    ["sia Dare sia Avere", payload([line("610.001", 1, 1), bank])],
    ["maggiore di zero", payload([line("610.001", 0.004, 0), line("100.001", 0, 0.004)])],
    ["dare 100.5, avere 100.", payload([line("610.001", 100.5, 0), bank])],
    [
      "piano dei conti: 999.001, 999.002. Crea",
      payload([line(" 999.001", 50, 0), line("999.002", 50, 0), line("999.001", 0, 0), bank]),
    ],
  ];
  for (const [message, refused] of cases) {
    // The second argument of `expect` names the case when it fails; fresh books keep the cases
    // apart.
    expect(() => keeping(books()).change(createAccountingMovement, refused), message).toThrow(message);
  }
});

test("only manual drafts of a company in reach can be rewritten", () => {
  const ledger = keeping(books());
  const { id: movementId } = ledger.change(createAccountingMovement, payload());
  const rewrite = { ...payload(), movementId };

  expect(() => ledger.change(updateAccountingMovement, { ...rewrite, movementId: "none" })).toThrow("non trovata");
  expect(() => ledger.change(updateAccountingMovement, rewrite, { ...accountant, companyIds: ["beta"] })).toThrow(
    "Accesso negato",
  );
  // Either part alone is enough to lock a movement: being validated, or coming from an invoice.
  for (const parts of [{ status: "validata" }, { origin: "fattura" }] as const) {
    const automatic = keeping({ ...ledger.data, movements: [{ ...ledger.data.movements[0]!, ...parts }] });
    expect(() => automatic.change(updateAccountingMovement, rewrite)).toThrow("Registrazione validata.");
  }
});

test("protocols hold the year of the date and the whole number", () => {
  expect(accountingProtocol("2026-03-05", 42, "GEN")).toBe("GEN-2026-000042");
  // Six digits are a minimum width, so a seventh digit is kept rather than cut.
  expect(accountingProtocol("2026-03-05", 1234567, "VEN")).toBe("VEN-2026-1234567");
});
