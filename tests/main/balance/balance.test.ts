/*
 * Checks the balance worked out from journal movements and the yearly closing saved from it. Small
 * journals are built from signed amounts per account, and the tests compare assets, liabilities,
 * result and closing steps with sums that can be done by hand. Where a closing must be stored, an
 * archive carries the state from one change to the next, so the order of calls matters there. The
 * other tests compute straight from a fresh set of books.
 */
import { expect, test } from "vitest";
import { Random } from "../../../bench/random";
import { calculateBalanceFromMovements, computeBalanceFromMovements } from "../../../main/services/balance/balance";
import { saveBalanceClosing } from "../../../main/services/balance/closing";
import type { AccountingMovement, BalanceLine, Company, FixedAsset, Invoice } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { sumMoney } from "../../../shared/money";
import { accountant, books, invoice, keeping } from "../../support/books";

/** A movement from its accounts, debit above zero and credit below. */
function movement(date: string, amounts: Record<string, number>, description = ""): AccountingMovement {
  // A sign picks the side: 1220 becomes debit 1220 and credit 0, -220 becomes debit 0 and credit
  // 220. An account can appear once per movement, and nothing here checks that the amounts add up
  // to zero, so the caller must see to it.
  const lines = Object.entries(amounts).map(([accountCode, amount]) => ({
    accountCode,
    debit: Math.max(0, amount),
    credit: Math.max(0, -amount),
  }));
  // The id joins date and description, so two movements of one day need different descriptions to
  // stay apart.
  return {
    id: `${date}-${description}`,
    companyId: "alfa",
    date,
    cause: "ALTRO",
    description,
    lines,
  } as AccountingMovement;
}

/** Its VAT of 2026 is the firm's business, whatever the day. */
const client: Company = { ...books().companies[0]!, createdAt: "2026-01-01" };

/**
 * Keyed by code, so the order of lines does not matter; of two lines with one code only the last
 * would remain.
 */
const amounts = (lines: BalanceLine[]) => Object.fromEntries(lines.map(({ code, amount }) => [code, amount]));
const balanceOf = (movements: AccountingMovement[], year = 2026) =>
  computeBalanceFromMovements(books({ movements }), accountant, year);

test("a sale with VAT, posted and collected", () => {
  // The customer's 1220 is cleared by the collection and drops out of the assets. The movement of
  // 2027 lies after the year asked for; counted, it would make the bank 1225.
  const balance = balanceOf([
    movement("2026-03-10", { "120.001": 1220, "700.001": -1000, "260.001": -220 }),
    movement("2026-04-10", { "100.001": 1220, "120.001": -1220 }),
    movement("2027-01-01", { "100.001": 5, "700.001": -5 }),
  ]);
  expect(amounts(balance.assets)).toEqual({ "100.001": 1220 });
  expect(amounts(balance.liabilities)).toEqual({ "260.001": 220, "PN-RIS": 1000 });
  expect(amounts(balance.profitAndLoss)).toEqual({ "700.001": 1000, RIS: 1000 });
  // By the figures above, 81.97 equals 1000 over 1220 as a percentage and 0.22 equals 220 over
  // 1000.
  expect(balance.indexes.map(({ value }) => value)).toEqual([100, 81.97, 0.22, 1000]);
});

test("accounts that stand against their nature change sides, earlier years keep their result", () => {
  // The bank ends at -500 + 40 = -460 and so is listed among the liabilities. With the 40 of the
  // unknown account that makes 500, matched by the loss carried over from 2025. No cost or revenue
  // falls in 2026, hence the empty profit and loss.
  const balance = balanceOf([
    movement("2025-05-05", { "610.001": 500, "100.001": -500 }),
    movement("2026-05-05", { "100.001": 40, "999.001": -40 }),
  ]);
  expect(amounts(balance.assets)).toEqual({ "PERD-PREG": 500 });
  expect(balance.liabilities).toEqual([
    { code: "100.001", label: "Banca c/c (saldo avere)", amount: 460 },
    { code: "999.001", label: "Conto 999.001", amount: 40 },
  ]);
  expect(balance.profitAndLoss).toEqual([]);
});

test("last year's balance can be asked for once the year has ended", () => {
  // Taken from the clock, so the year before has ended whenever the test runs. Without a year the
  // sale is not in the result, which shows that last year is not the default.
  const thisYear = new Date().getFullYear();
  const movements = [movement(`${thisYear - 1}-05-05`, { "100.001": 40, "700.001": -40 })];
  const resultOf = (year?: number) =>
    amounts(calculateBalanceFromMovements(books({ movements }), accountant, { year }).profitAndLoss)["RIS"];
  expect([resultOf(thisYear - 1), resultOf()]).toEqual([40, undefined]);
});

test("both sides of the balance agree for any balanced journal", () => {
  const codes = ["100.001", "120.001", "220.001", "260.001", "610.001", "700.001", "300.001", "250.900"];
  const random = new Random(7);
  const movements = Array.from({ length: 400 }, (_, index) => {
    const amount = random.integer(0, 1_000_000) / 100;
    const [debit, credit] = [random.pick(codes), random.pick(codes)];
    // Months stop at 9 because the zero before them is fixed text.
    const date = `${random.integer(2024, 2026)}-0${random.integer(1, 9)}-10`;
    // When both picks are the same account, an object with that key twice would keep only the
    // credit and unbalance the movement, so a zero amount is entered instead.
    return movement(date, debit === credit ? { [debit]: 0 } : { [debit]: amount, [credit]: -amount }, String(index));
  });
  for (const year of [2024, 2025, 2026]) {
    const { assets, liabilities } = balanceOf(movements, year);
    expect(sumMoney(assets, (line) => line.amount)).toBe(sumMoney(liabilities, (line) => line.amount));
  }
});

test("closing steps say what is missing and never stop the closing", () => {
  const archive = keeping(
    books({
      companies: [client],
      invoices: [invoice(), invoice({ id: "f2", state: "bozza" })],
      movements: [movement("2026-03-10", { "120.001": 220, "260.001": -220 }, "Rateo interessi passivi")],
    }),
  );
  const report = archive.change(saveBalanceClosing, { year: 2026 });
  expect(Object.fromEntries(report.closingSteps.map(({ id, status }) => [id, status]))).toEqual({
    "closing-documents": "blocked",
    "closing-vat": "warning",
    "closing-assets": "ok",
    "closing-accruals": "ok",
    "closing-inventory": "warning",
    "closing-result": "ok",
  });
  // Position matters from here on: the documents step comes first and the VAT step second, while
  // the comparison above ignores order.
  expect(report.closingSteps[0]).toMatchObject({ amount: 1220 });
  // The escape is a no-break space, which would look like a plain one if typed directly.
  expect(report.closingSteps[1]?.detail).toBe("Saldo IVA contabile stimato 220,00\u00a0€ sul periodo 2026-03.");
  expect(report.regimeControls.map(({ id, status }) => [id, status])).toEqual([
    ["regime-ordinary-vat", "warning"],
    ["regime-accounting-depth", "ok"],
  ]);

  // Closing the same year again must leave one report, not two.
  archive.change(saveBalanceClosing, { year: 2026 });
  expect(archive.data.balanceReports).toHaveLength(1);
  for (const year of [1999, 2101, 2026.5]) {
    expect(() => archive.change(saveBalanceClosing, { year })).toThrow("Anno di chiusura non valido.");
  }
});

test("a closed year says that the journal has changed it since", () => {
  const sale = (date: string, amount: number) => movement(date, { "120.001": amount, "700.001": -amount }, date);
  const archive = keeping(books({ movements: [sale("2025-05-10", 500), sale("2026-03-10", 1000)] }));
  archive.change(saveBalanceClosing, { year: 2026 });
  // A function, because the closings must be worked out anew from the archive after each entry.
  const closings = () => calculateBalanceFromMovements(archive.data, accountant, { year: 2027 }).closings;
  const unchanged = { year: 2026, result: 1000, resultNow: 1000, isChanged: false };
  expect(closings()).toMatchObject([unchanged]);
  // The sale is pushed straight into the journal without closing again, so the stored result stays
  // while resultNow may move.
  const enter = (date: string) => archive.change(({ movements }) => void movements.push(sale(date, 40)), undefined);
  enter("2027-01-05");
  expect(closings()).toMatchObject([unchanged]);
  // The last day of 2026 still belongs to the closed year: 1000 + 40 = 1040.
  enter("2026-12-31");
  expect(closings()).toMatchObject([{ ...unchanged, resultNow: 1040, isChanged: true }]);
  archive.change(saveBalanceClosing, { year: 2026 });
  // What was earned before it stands in its capital.
  enter("2025-12-31");
  // The result is 1040 on both sides and yet the year counts as changed, so comparing results
  // alone would not be enough.
  expect(closings()).toMatchObject([{ result: 1040, resultNow: 1040, isChanged: true }]);
});

test("VAT is owed on whatever account the company books it", () => {
  const company = { ...client, defaultVatAccount: "260.005" };
  // Finds the VAT step for one March movement; settled lists the periods whose liquidation is
  // closed.
  const vatStep = (amounts: Record<string, number>, invoices: Invoice[] = [], settled: string[] = []) =>
    computeBalanceFromMovements(
      books({
        companies: [company],
        invoices,
        movements: [movement("2026-03-10", amounts)],
        vatLiquidations: settled.map((period) => ({ companyId: "alfa", period, status: "chiusa" })),
      }),
      accountant,
      2026,
    ).closingSteps.find(({ id }) => id === "closing-vat");
  // The two VAT accounts are taken together: 220 owed less 88 to deduct leaves 132.
  expect(vatStep({ "120.001": 132, "260.005": -220, "260.002": 88 })).toMatchObject({ amount: 132, status: "warning" });
  // Older movements stand on the usual account; a payment settles what is owed on the other.
  expect(vatStep({ "100.001": 110, "260.005": -220, "260.001": 110 })).toMatchObject({ amount: 110 });
  expect(vatStep({ "100.001": 0, "260.005": -220, "260.001": 220 })).toMatchObject({ amount: 0, status: "ok" });
  // Where the registers say otherwise, both are named.
  expect(vatStep({ "120.001": 132, "260.005": -132 }, [invoice()])?.detail).toBe(
    `Saldo IVA contabile stimato ${formatEuro(132)} sul periodo 2026-03. Saldo delle liquidazioni ${formatEuro(220)}.`,
  );
  // Once its liquidation is closed, the last month may wait to be paid, but none before it.
  const february = invoice({ id: "f0", issueDate: "2026-02-10" });
  expect(vatStep({ "120.001": 220, "260.005": -220 }, [invoice()], ["2026-03"])?.status).toBe("ok");
  // Each month brings 220, so books and registers agree on 440 and only one figure is named.
  // February has no closed liquidation, which keeps the warning.
  expect(vatStep({ "120.001": 440, "260.005": -440 }, [february, invoice()], ["2026-03"])).toMatchObject({
    ...{
      amount: 440,
      status: "warning",
      detail: `Saldo IVA contabile stimato ${formatEuro(440)} sul periodo 2026-03.`,
    },
  });
});

test("a purchase that is an asset is named until it has left the costs", () => {
  // The invoice line names the asset account, while the movement decides where the purchase really
  // stands; the cases below set the two against each other.
  const line = { id: "l1", description: "Tornio", quantity: 1, unitPrice: 1000, vatRate: 22, accountCode: "150.240" };
  const bought = invoice({
    id: "bought",
    cycle: "passiva",
    number: "77",
    accountingMovementId: "posting",
    lines: [line],
  });
  const asset = {
    id: "lathe",
    companyId: "alfa",
    invoiceId: "bought",
    historicalCost: 1000,
    plan: [] as FixedAsset["plan"],
  } as FixedAsset;
  // The second spread replaces the id built from the date, so that the movement and the invoice
  // point to each other.
  const posted = (accountCode: string) => ({
    ...movement("2026-03-10", { [accountCode]: 1000, "260.002": 220, "220.001": -1220 }),
    ...{ id: "posting", invoiceId: "bought" },
  });
  const step = (movements: AccountingMovement[], fixedAssets: FixedAsset[] = []) => {
    const data = books({ invoices: [bought], movements, fixedAssets });
    const { closingSteps } = computeBalanceFromMovements(data, accountant, 2026);
    const { status, detail, amount } = closingSteps.find(({ id }) => id === "closing-assets")!;
    return [status, detail, amount];
  };
  const inCosts = ["warning", "Cespiti ancora registrati tra i costi: 1 fattura (77/2026).", 0];
  expect(step([posted("610.001")])).toEqual(inCosts);
  // An entry in the asset register does not clear the warning as long as the movement still
  // charges a cost account.
  expect(step([posted("610.001")], [asset])).toEqual(inCosts);
  const loaded = `Cespiti caricati per ${formatEuro(1000)}`;
  expect(step([posted("150.240")])).toEqual(["warning", `${loaded} senza ammortamenti rilevati.`, 1000]);
  // Depreciation is now in the journal, 200 against the fund account, and this turns the step from
  // warning to ok.
  const share = movement("2026-12-31", { "660.001": 200, "250.900": -200 }, "Quota ammortamento");
  expect(step([posted("150.240"), share], [asset])).toEqual(["ok", `${loaded} con evidenza ammortamenti.`, 1000]);

  // Bought years ago, it loses value all the same.
  const old = (status: FixedAsset["status"], share: FixedAsset["plan"][number]["status"]): FixedAsset => {
    // With no invoice and no movements, the plan's 240 for 2026 is all the step has to go by, and
    // the amount loaded stays 0.
    const plan = [{ year: 2026, amount: 240, status: share }];
    return { ...asset, description: "Tornio", invoiceId: undefined, status, plan };
  };
  const missing = `1 quota di ammortamento da registrare per ${formatEuro(240)} (Tornio).`;
  expect(step([], [old("attivo", "pianificata")])).toEqual(["warning", missing, 0]);
  expect(step([], [old("attivo", "registrata")])).toEqual([
    "ok",
    `Ammortamenti dell'anno registrati per ${formatEuro(240)}.`,
    0,
  ]);
  // An asset no longer in use is not asked for its planned share.
  expect(step([], [old("dismesso", "pianificata")])[0]).toBe("ok");
});
