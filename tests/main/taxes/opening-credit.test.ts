/*
 * Checks the VAT credit that a client brings from the time before the firm kept his books. Such
 * credit is computed from the imported documents but pays nothing until somebody confirms its
 * amount, through a command that the studio and the owner may use. The tests build an application
 * around one company, ask it for its periods, confirm an amount and ask again. Older archives,
 * whose company has no list of opening credits, are decided once when they are opened, by whether
 * VAT that the credit could have paid was already past due.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { requireUserAccount } from "../../../main/services/common/company-scope";
import { completeArchive } from "../../../main/services/registry";
import { createSessionUser } from "../../../shared/auth";
import type { CashLedgerDocument, Company, Invoice } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { invoice } from "../../support/books";
import { f24Row } from "../../support/f24";
import { application, realCompany } from "../../support/requests";

// The 5th of January lies after December's end but before its VAT is due, so December still counts
// as open.
beforeEach(() => vi.useFakeTimers({ toFake: ["Date"], now: new Date("2027-01-05T09:00:00Z") }));
afterEach(() => vi.useRealTimers());

const companyId = "company-initial";

/** By month what its sales less its purchases owe; below zero a credit. */
const trading = (months: Record<string, number>) =>
  Object.entries(months).map(([month, vat]): Invoice => {
    // The price is the wanted VAT divided by 0.2, so that 20 % of it gives the VAT back: 2200 /
    // 0.2 = 11000.
    const line = { id: "l1", description: "Merce", quantity: 1, unitPrice: Math.abs(vat) / 0.2, vatRate: 20 };
    const cycle = vat > 0 ? "attiva" : "passiva";
    return invoice({ id: month, companyId, issueDate: `${month}-10`, cycle, lines: [line] });
  });

/** A shop that a firm takes over: its purchases of the year are imported, its takings aren't. */
const purchases = { "2026-03": -2000, "2026-11": -1000 };

function taken(on: string, months: Record<string, number>, parts: Partial<Company> = {}) {
  // The empty list means that nothing has been confirmed yet, which differs from undefined in an
  // older archive. As parts is spread last, a test can overwrite any of these values, even with
  // undefined.
  const company = { ...realCompany(), createdAt: `${on}T09:00:00Z`, openingVatCredits: [], ...parts };
  const app = application({ companies: [company], invoices: trading(months) });
  // The periods are asked for anew on each call, so they show what a confirmation has just
  // changed.
  const periods = () => app.ask("studio", "vat.periods", { companyId });
  return {
    app,
    periods,
    /** Opens the archive on another day, as whoever may decide on its credit. */
    open: async (day = "2027-01-05") => {
      // The clock must move before the archive is completed, because the decision on an old credit
      // depends on the day of opening.
      vi.setSystemTime(`${day}T09:00:00Z`);
      const user = createSessionUser(app.data, requireUserAccount(app.data, "studio"));
      await completeArchive(app.services, user);
    },
    confirm: (amount: number, user = "studio") => app.command(user, "vat.confirmOpeningCredit", { companyId, amount }),
    // Settled periods are left out, so an empty list means that nothing at all is owed.
    left: async () => (await periods()).flatMap(({ period, toPay }) => (toPay > 0 ? `${period} ${toPay}` : [])),
  };
}

test("the credit from before the firm's time pays VAT once somebody has said how much it is", async () => {
  const { app, periods, confirm, left } = taken("2026-12-10", { ...purchases, "2026-12": 2200 });
  // The 3000 of purchases are known but unconfirmed, hence December is owed in full.
  expect(await left()).toEqual(["2026-12 2200"]);
  // The sum of 2000 and 1000 is reported on November, the last period before the firm's time.
  expect((await periods()).find(({ period }) => period === "2026-11")).toMatchObject({ openingCredit: 3000 });
  const detail = async () => {
    const deadlines = await app.ask("studio", "studio.deadlines");
    return deadlines.find(({ title }) => title === "F24 IVA 2026-12")?.detail;
  };
  expect(await detail()).toContain(`Credito IVA iniziale di ${formatEuro(3000)} non ancora detratto`);
  const { content } = await app.command("studio", "ai.ask", { question: "Quanto credito IVA ho?", companyId });
  expect(content).toContain(`${formatEuro(3000)} di credito iniziale sono da confermare in IVA`);

  await confirm(500);
  // 2200 - 500 = 1700. Once an amount is confirmed the reminder disappears as well, even though it
  // is less than the documents tell.
  expect(await left()).toEqual(["2026-12 1700"]);
  expect(await detail()).not.toContain("iniziale");
  // The owner may correct it, and it isn't lost.
  await confirm(3000, "admin");
  expect(await left()).toEqual([]);
  // 3000 - 2200 leaves 800, read from the last period.
  expect((await periods()).at(-1)?.remainingCredit).toBe(800);
  // A list of exactly one entry is expected: a new confirmation replaces the earlier one instead
  // of adding to it.
  expect(app.data.companies[0]?.openingVatCredits).toMatchObject([{ amount: 3000, confirmedByName: "Utente admin" }]);
  await confirm(0);
  // Zero is a valid answer, not a missing one; it withdraws the credit and December owes
  // everything again.
  expect(await left()).toEqual(["2026-12 2200"]);

  await expect(confirm(-1)).rejects.toThrow("anche zero");
  // The operator isn't allowed to decide on it, and the refusal reaches the caller as an error.
  await expect(confirm(500, "operator")).rejects.toThrow();
});

/**
 * The two lists are what is left to pay before and after 2000 of opening credit are confirmed.
 */
type Case = [
  what: string,
  on: string,
  months: Record<string, number>,
  parts: Partial<Company>,
  before: string[],
  after: string[],
];

// In the case of credit since then the firm begins on 20 November, so the 1000 of that month
// already reduce December to 1200. In the last case clientSince prevails over the much earlier
// createdAt and moves November's purchases back to the time before the firm.
test.each<Case>([
  // Due on 16 December: 660, or nothing of 2000; December 2200, less the 1340 that are left.
  [
    "of November, too",
    "2026-12-10",
    { "2026-03": -2000, "2026-11": 660, "2026-12": 2200 },
    {},
    ["2026-11 660", "2026-12 2200"],
    ["2026-12 860"],
  ],
  // What was due before stays as others have settled it.
  [
    "after a period that was due before",
    "2026-12-20",
    { "2026-03": -2000, "2026-11": 660, "2026-12": 2200 },
    {},
    ["2026-12 2200"],
    ["2026-12 200"],
  ],
  // The third quarter was over, the fourth has its own purchases: (2200 - 1000) * 1.01.
  [
    "by quarter",
    "2026-12-10",
    { ...purchases, "2026-12": 2200 },
    { ivaPeriodicity: "trimestrale" },
    ["2026-12 1212"],
    [],
  ],
  // What the documents of one's own time leave is there by itself.
  ["for credit since then", "2026-11-20", { ...purchases, "2026-12": 2200 }, {}, ["2026-12 1200"], []],
  [
    "since a day that the firm has named",
    "2025-01-01",
    { ...purchases, "2026-12": 2200 },
    { clientSince: "2026-12-01" },
    ["2026-12 2200"],
    ["2026-12 200"],
  ],
])("so it is %s", async (_what, on, months, parts, before, after) => {
  const { confirm, left } = taken(on, months, parts);
  expect(await left()).toEqual(before);
  // The confirmed amount needn't match the documents: 2000 is also confirmed where the purchases
  // come to 3000.
  await confirm(2000);
  expect(await left()).toEqual(after);
});

test("a credit that no document tells of can be entered, and a form may take it before it is confirmed", async () => {
  // The archive holds just the December sale, so the 500 rest on the confirmation alone.
  const unknown = taken("2026-12-10", { "2026-12": 2200 });
  await unknown.confirm(500);
  expect(await unknown.left()).toEqual(["2026-12 1700"]);

  const waiting = taken("2026-12-10", { ...purchases, "2026-12": 2200 });
  const inps = {
    ...{ id: "inps", companyId, type: "f24", direction: "uscita", date: "2026-12-16", paymentStatus: "pagato" },
    ...{ description: "INPS", category: "", total: 800, vatCredit: 800, rows: [f24Row("inps-11 2026", 800)] },
  } as unknown as CashLedgerDocument;
  // The form is written straight into the store, as a payment already made with 800 of credit on
  // 16 December.
  await waiting.app.store.mutate((draft) => void draft.cashLedgerDocuments.push(inps));
  // While 3000 still wait for confirmation, a form that uses 800 of them isn't reported as
  // overdrawing.
  expect((await waiting.periods()).some(({ overdrawnCredit }) => overdrawnCredit)).toBe(false);
  await waiting.confirm(1000);
  // Of the 1000 confirmed the form has used 800, so 200 are left for December: 2200 - 200 = 2000.
  expect(await waiting.left()).toEqual(["2026-12 2000"]);
});

test("an archive of an earlier version decides once whether its credit was used: what was settled isn't asked for again", async () => {
  const months = { ...purchases, "2026-12": 2200, "2027-01": 1100 };
  // The key is present with undefined so that it overwrites the empty list that taken() puts in.
  const older = { openingVatCredits: undefined };
  // December isn't due yet.
  const unused = taken("2026-12-10", months, older);
  await unused.open("2027-01-05");
  expect(await unused.left()).toEqual(["2026-12 2200", "2027-01 1100"]);
  await unused.open("2027-02-10");
  // By now December's day is past, yet the answer remains the one given at the first opening. A
  // decision repeated on each opening would turn into the other one here.
  expect(await unused.left()).toEqual(["2026-12 2200", "2027-01 1100"]);

  // 3000 - 2200 = 800 for January.
  const used = taken("2026-12-10", months, older);
  // Here the first opening comes after December's VAT was due, so the credit is taken to have paid
  // it.
  await used.open("2027-02-10");
  expect(await used.left()).toEqual(["2027-01 300"]);
  // The result is stored as an ordinary opening credit for November, from which the periods then
  // compute.
  expect(used.app.data.companies[0]?.openingVatCredits).toMatchObject([{ period: "2026-11", amount: 3000 }]);
});
