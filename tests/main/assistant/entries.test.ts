/*
 * Posts entries by hand into Alfa's books and checks how the assistant's sums and answers take
 * them up. `posting` turns signed amounts per account into journal entries, and `contextOf` then
 * reads the changed books as a given user. The tests cover which sums an entry moves, what a role
 * without the balance is told, and to which month a wage payment belongs. Queries are handed to
 * `answerQuery` ready made, so no question has to be understood first.
 */
import { expect, test } from "vitest";
import { createAccountingMovement } from "../../../main/services/accounting/journal";
import { reverseMovement } from "../../../main/services/accounting/reversals";
import { answerQuery } from "../../../main/services/assistant/answering";
import { yearResult } from "../../../main/services/assistant/figures";
import type { Query } from "../../../main/services/assistant/query";
import { monthPaidFor } from "../../../main/services/assistant/rows/months";
import { sources } from "../../../main/services/assistant/rows/rows";
import { sumMoney } from "../../../shared/money";
import { contextOf } from "../../support/assistant";
import { keeping } from "../../support/books";
import { firmOn, partner } from "../../support/firm";

/** What stands on each account in debit; below zero it stands in credit. */
type Lines = Record<string, number>;

/** Alfa's books, with what its accountant has posted by hand. */
function posting(...movements: { description: string; lines: Lines }[]) {
  const books = keeping(firmOn("2026-05-15"));
  for (const { description, lines } of movements) {
    // One signed number becomes two columns: 1300 gives debit 1300 and credit 0, -1000 gives debit
    // 0 and credit 1000. The amounts of an entry have to add up to zero if both sides are to
    // balance.
    const payload = {
      ...{ companyId: "alfa", date: "2026-04-27", cause: "ALTRO", description },
      lines: Object.entries(lines).map(([accountCode, debit]) => ({
        ...{ accountCode, description },
        ...{ debit: Math.max(0, debit), credit: Math.max(0, -debit) },
      })),
    };
    books.change(createAccountingMovement, payload, partner);
  }
  return books;
}

const kinds = ["sales", "purchases", "collections", "payments", "result"] as const;
const sumsIn = (data: ReturnType<typeof posting>["data"]) => {
  const context = contextOf(data, "manager");
  return kinds.map((kind) => sumMoney(sources[kind].rows(context), ({ net }) => net));
};

// The last list says by how much the sums move, in the order of `kinds`. Pay slips add 1300 + 300
// = 1600 to purchases and take 1600 from the result; paying 1000 of them moves just payments, so
// the cost isn't counted twice. Loan, transfer between own accounts and closing move nothing.
test.each<[description: string, lines: Lines, more: number[]]>([
  ["Buste paga", { "650.001": 1300, "650.002": 300, "280.001": -1000, "270.001": -600 }, [0, 1600, 0, 0, -1600]],
  ["Stipendi pagati", { "280.001": 1000, "100.001": -1000 }, [0, 0, 0, 1000, 0]],
  ["Interessi attivi", { "100.001": 20, "700.004": -20 }, [20, 0, 20, 0, 20]],
  ["Mutuo", { "100.001": 5000, "250.001": -5000 }, [0, 0, 0, 0, 0]],
  ["Versamento in banca", { "100.001": 100, "100.002": -100 }, [0, 0, 0, 0, 0]],
  ["Chiusura dei conti", { "700.001": 1000, "610.001": -400, "300.040": -600 }, [0, 0, 0, 0, 0]],
])("%s, posted by hand, counts once", (description, lines, more) => {
  const before = sumsIn(posting().data);
  const books = posting({ description, lines });
  expect(sumsIn(books.data)).toEqual(before.map((sum, place) => sum + more[place]!));
  // Closing puts lines on the 700 and 610 accounts too, so the result read from the balance isn't
  // compared for that row.
  if (!description.startsWith("Chiusura")) {
    expect(yearResult(contextOf(books.data, "manager").balance!)).toBe(sumsIn(books.data)[4]);
  }
  // Relies on the entry just posted standing first in `movements`. Its reversal has to bring the
  // sums back to where they were.
  books.change(reverseMovement, { movementId: books.data.movements[0]!.id }, partner);
  expect(sumsIn(books.data)).toEqual(before);
});

test("who sees the balance hears what was posted by hand, who doesn't hears nothing of it", () => {
  const { data } = posting(
    { description: "Buste paga di aprile", lines: { "650.001": 1300, "280.001": -1300 } },
    { description: "Stipendio Ada Neri", lines: { "280.001": 1300, "100.001": -1300 } },
  );
  const only = { matter: ["stipendi", "buste paga"] };
  // `query` is spread last, so a passed `only: undefined` does lift the default matter.
  const told = (userId: string, query: Partial<Query> = {}) =>
    answerQuery({ rows: ["purchases"], only, ask: "amount", ...query }, contextOf(data, userId)).text.replaceAll(
      "\u00a0",
      " ",
    );
  expect(told("manager")).toMatch(/: 1\.300,00 € \(1 documento\)\.\n- Buste paga di aprile del 27\/04\/2026/);
  expect(told("clerk")).toMatch(/non risulta nulla/);
  expect(told("manager", { rows: ["result"], only: undefined })).not.toContain("stipendi");
  expect(told("clerk", { rows: ["result"], only: undefined })).toMatch(
    /come gli stipendi, con il tuo ruolo non lo vedi/,
  );
  // Just the pay slip entry is called "Buste paga"; the payment is called "Stipendio", so payments
  // looked for by the first name find nothing.
  const contributions = { matter: ["buste paga"] };
  expect(told("manager", { state: "paid", ask: "whether", only: contributions })).toMatch(
    /^Pagamenti.*non risulta nulla/,
  );
  // Nobody owes a pay slip beside the bills of suppliers.
  expect(told("manager", { state: "paid", ask: "whether", only: undefined })).not.toMatch(/Buste paga/);
  // What is owed to nobody who has sent a bill is paid by another movement.
  expect(told("manager", { state: "paid", ask: "whether" })).toBe(
    "Sì. Stipendio Ada Neri, 1.300,00 €: pagati il 27/04/2026.",
  );
});

test("whoever has her wages in one entry with others is told by that", () => {
  const { data } = posting(
    { description: "Buste paga Ada e Marzia", lines: { "650.001": 2600, "280.001": -2600 } },
    { description: "Bonifico stipendi", lines: { "280.001": 2600, "100.001": -2600 } },
  );
  const wages: Query = { rows: ["payments"], state: "paid", ask: "amount", only: { matter: ["ada"] } };
  // The transfer names nobody; the pay slip entry names the woman asked about together with
  // another. The whole 2.600,00 is expected, not half of it.
  expect(answerQuery(wages, contextOf(data, "manager")).text).toMatch(/2\.600,00/);
});

// A month in the text wins, and December paid in January goes back to the year before. A first
// name that begins like "marzo" isn't taken for March. Without a month, the 10th counts for the
// month before and the 27th for its own.
test.each([
  ["Stipendio Ada Neri ottobre", "2026-11-10", "2026-10"],
  ["Stipendio Ada Neri dicembre", "2027-01-10", "2026-12"],
  ["Stipendio Ada Neri 2026-10", "2026-12-20", "2026-10"],
  ["Stipendio Marzia Neri", "2026-11-10", "2026-10"],
  ["Stipendio Ada Neri", "2026-11-27", "2026-11"],
])("%s, paid on %s, is that of %s", (description, day, month) => {
  expect(monthPaidFor(description, day).from).toBe(`${month}-01`);
});

test("wages of a month are paid only once those of that month are", () => {
  const { data } = posting(
    { description: "Buste paga", lines: { "650.001": 1300, "280.001": -1300 } },
    { description: "Stipendio marzo Ada Neri", lines: { "280.001": 1300, "100.001": -1300 } },
  );
  const told = (month: string) => {
    // "2026-04-31" is no day of the calendar, but as text it still sorts after the 30th and before
    // May.
    const time = { by: "own" as const, periods: [{ from: `${month}-01`, to: `${month}-31` }] };
    const query: Query = { rows: ["purchases"], state: "paid", ask: "whether", only: { matter: ["stipendi"] }, time };
    return answerQuery(query, contextOf(data, "manager")).text;
  };
  expect(told("2026-04")).not.toMatch(/^Sì/);
  expect(told("2026-03")).toMatch(/^Sì/);
});
