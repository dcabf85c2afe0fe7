/*
 * Checks the life of a fixed asset: the plan that spreads its cost, the yearly postings, later
 * changes to the asset, and the transfer of its price out of the costs of the purchase invoice.
 * The services run directly on books held in memory, with one ledger object passing the same data
 * from call to call. Saving an asset builds its plan, posting a year turns a planned share into a
 * registered one with a journal movement, and saving again replans just what is still open. Tests
 * that depend on the current year fix the date first.
 */
import { afterEach, expect, test, vi } from "vitest";
import { Random } from "../../../bench/random";
import {
  buildDepreciationPlan,
  postDepreciation,
  upsertFixedAsset,
} from "../../../main/services/accounting/fixed-assets";
import { postAccounting } from "../../../main/services/accounting/posting";
import { computeBalanceFromMovements } from "../../../main/services/balance/balance";
import { companyIssues } from "../../../main/services/checks/report";
import { accountingMovementAmount, totalsOfParts } from "../../../shared/amounts";
import type { Commands, InvoiceLine } from "../../../shared/contracts";
import { sumMoney } from "../../../shared/money";
import { accountant, books, invoice, keeping } from "../../support/books";

/**
 * The spaces around the description are deliberate: the movement text expected below has them
 * trimmed. Without an invoice, the asset needs both the supplier and the reason.
 */
const asset: Commands["accounting.upsertFixedAsset"]["payload"] = {
  description: " Server ",
  category: "hardware",
  purchaseDate: "2026-02-01",
  supplierId: "rossi",
  manualRegistrationJustification: "Acquisto usato",
  historicalCost: 1000,
  depreciationRate: 30,
  depreciationStartDate: "2026-02-01",
  assetAccountCode: "150.230",
  depreciationAccountCode: "660.001",
  fundAccountCode: "250.900",
  status: "attivo",
};

/**
 * Only Date is replaced, so timers and promises go on working as usual.
 */
const setClock = (now: string) => vi.useFakeTimers({ toFake: ["Date"], now: new Date(now) });

// Without this the fixed date would carry over to the tests that follow.
afterEach(() => vi.useRealTimers());

test("a plan spreads the cost over its years and leaves no cent over", () => {
  // The last year takes what rounding leaves: 33,33 % gives three times 333,30 and then 0,10. At
  // 0,5 % the plan stops at 100 years, so 99 x 5 = 495 leaves 505 for the last. One percent of a
  // cent rounds to nothing, yet the plan still has a year with that cent.
  const cases: [cost: number, rate: number, years: number, first: number, last: number][] = [
    [1000, 30, 4, 300, 100],
    [1000, 33.33, 4, 333.3, 0.1],
    [1000, 100, 1, 1000, 1000],
    [1000, 0.5, 100, 5, 505],
    [1.1, 9.09, 11, 0.1, 0.1],
    [0.01, 1, 1, 0.01, 0.01],
  ];
  for (const [cost, rate, years, first, last] of cases) {
    const plan = buildDepreciationPlan(cost, rate, "2026-02-01");
    expect([plan.length, plan[0]!.amount, plan.at(-1)!.amount], `${cost} at ${rate}%`).toEqual([years, first, last]);
    expect(sumMoney(plan, ({ amount }) => amount)).toBe(cost);
    expect(plan.at(-1)!.year).toBe(2025 + years);
  }
  // With no start date the plan begins in the current year.
  expect(buildDepreciationPlan(1, 100, "")[0]!.year).toBe(new Date().getFullYear());
});

test("a year that has begun is posted once, and stays so when the plan changes", () => {
  setClock("2026-12-23");
  const ledger = keeping(books());
  const { id } = ledger.change(upsertFixedAsset, asset);
  // The movement is dated 31 December although the clock stands at the 23rd: it is enough that the
  // year has begun.
  const movement = ledger.change(postDepreciation, { assetId: id, year: 2026 });
  expect(movement).toMatchObject({
    date: "2026-12-31",
    description: "Quota ammortamento 2026 - Server",
    status: "validata",
    lines: [
      { accountCode: "660.001", debit: 300 },
      { accountCode: "250.900", credit: 300 },
    ],
  });
  expect(() => ledger.change(postDepreciation, { assetId: id, year: 2026 })).toThrow("gia registrata");
  expect(() => ledger.change(postDepreciation, { assetId: id, year: 2027 })).toThrow("Il 2027 non e ancora iniziato");
  // At 30 % the plan runs from 2026 to 2029. 2027 is therefore refused for being too early, and
  // 2030 for not being in the plan at all.
  expect(() => ledger.change(postDepreciation, { assetId: id, year: 2030 })).toThrow("Anno non presente");

  const change = (parts: Partial<typeof asset>) => ledger.change(upsertFixedAsset, { ...asset, id, ...parts });
  const posted = { year: 2026, amount: 300, status: "registrata", movementId: movement.id };
  const planned = (year: number, amount: number) => ({ year, amount, status: "pianificata" });
  // The posted 300 stays and 700 is left to spread. The new rate applies to the full cost, so 2027
  // takes 500 and 2028 the remaining 200.
  const changed = change({ depreciationRate: 50 });
  expect(ledger.data.fixedAssets).toEqual([changed]);
  expect(changed).toMatchObject({
    accumulatedDepreciation: 300,
    plan: [posted, planned(2027, 500), planned(2028, 200)],
  });
  // A full rate would give 1.000, but the share is cut to the 700 still open. The later start
  // leaves 2027 without a share.
  expect(change({ depreciationStartDate: "2028-01-01", depreciationRate: 100 }).plan).toMatchObject([
    posted,
    planned(2028, 700),
  ]);
  // The new cost is below the 300 already posted, so nothing remains to plan, and the posted year
  // is neither reduced nor removed.
  expect(change({ historicalCost: 250 }).plan).toMatchObject([posted]);
  expect(() => ledger.change(postDepreciation, { assetId: id, year: 2026 })).toThrow("gia registrata");
});

test("no change of rate, cost or start depreciates more than the cost", () => {
  // So far ahead, any year that these plans can contain has begun, and no posting is refused for
  // its date.
  setClock("2200-01-01");
  const random = new Random(14);
  for (let round = 0; round < 200; round += 1) {
    const ledger = keeping(books());
    let { id, plan } = ledger.change(upsertFixedAsset, asset);
    for (let step = 0; step < 6; step += 1) {
      const open = plan.filter(({ status }) => status === "pianificata");
      // Years are posted in random order, not from the first on. Once the whole cost is posted no
      // year is open, and the step just changes the asset.
      if (open.length > 0) ledger.change(postDepreciation, { assetId: id, year: random.pick(open).year });
      const depreciationRate = random.pick([3, 12.5, 30, 33.33, 50, 100]);
      // The start may fall before, on or after years already posted, which is where a new plan
      // could count a year twice.
      const depreciationStartDate = `${random.integer(2024, 2030)}-01-01`;
      ({ id, plan } = ledger.change(upsertFixedAsset, { ...asset, id, depreciationRate, depreciationStartDate }));
      expect(sumMoney(plan, ({ amount }) => amount)).toBe(1000);
    }
    // The journal must agree with the plan: what was posted is the sum of the registered shares.
    const posted = sumMoney(ledger.data.movements, accountingMovementAmount);
    expect(posted).toBe(sumMoney(plan, ({ status, amount }) => (status === "registrata" ? amount : 0)));
  }
});

test("what an invoice put on costs moves to the asset that it bought, on the day of the invoice", () => {
  const line = (unitPrice: number, accountCode: string): InvoiceLine => ({
    ...{
      id: accountCode,
      description: "Riga",
      quantity: 1,
      unitPrice,
      vatRate: 22,
      accountCode,
      costCenterCode: "GEN",
    },
  });
  // The reason is taken out so that the asset rests on its invoice alone.
  const { manualRegistrationJustification: _, ...bare } = asset;
  const server = { ...bare, invoiceId: "bought", historicalCost: 5000 };
  const bookedWith = (lines: InvoiceLine[]) => {
    // The invoice is dated December 2025 and the asset February 2026. The balances are read for
    // 2025, so they show the transfer only if it carries the date of the invoice.
    const bought = invoice({ id: "bought", cycle: "passiva", issueDate: "2025-12-20", lines });
    const ledger = keeping(books({ invoices: [{ ...bought, ...totalsOfParts(bought), amountDue: undefined }] }));
    const balances = () => {
      const { assets, profitAndLoss } = computeBalanceFromMovements(ledger.data, accountant, 2025);
      return Object.fromEntries([...assets, ...profitAndLoss].map(({ code, amount }) => [code, amount]));
    };
    return { ledger, balances, post: () => ledger.change(postAccounting, { invoiceId: "bought" }) };
  };
  // Shared by the cases with 5.300 net: the VAT is 1.166, and once 5.000 has become an asset just
  // 300 is left as loss. In the profit and loss part costs are negative.
  const balanced = { "260.002": 1166, PERDITA: 300, RIS: -300 };

  // The line with its price is the asset, also where another one is dearer.
  const cases: [InvoiceLine[], Record<string, number>][] = [
    [[line(5000, "610.001"), line(300, "630.002")], { "150.230": 5000, "630.002": -300, ...balanced }],
    [[line(5300, "610.001")], { "150.230": 5000, "610.001": -300, ...balanced }],
    [[line(5000, "150.230"), line(300, "610.001")], { "150.230": 5000, "610.001": -300, ...balanced }],
    // VAT that is not deducted belongs to the price of an asset, but was no cost in the journal.
    [[line(4000, "610.001")], { "150.230": 4000, "260.002": 880 }],
    [
      [line(5000, "610.001"), line(5300, "630.002")],
      { "150.230": 5000, "630.002": -5300, "260.002": 2266, PERDITA: 5300, RIS: -5300 },
    ],
  ];
  // A line of 5.300 is split, 5.000 to the asset and 300 left as cost, while a line already on
  // 150.230 stays where it is. Where the asset is entered at 5.000 but the line holds 4.000, no
  // more than 4.000 can move.
  for (const [lines, expected] of cases) {
    const posted = bookedWith(lines);
    posted.post();
    posted.ledger.change(upsertFixedAsset, server);
    expect(posted.balances()).toEqual(expected);
    // It is the same when the asset was entered first.
    const entered = bookedWith(lines);
    // Here no cost has been posted yet when the asset is saved, so the posting of the invoice has
    // to make the transfer.
    entered.ledger.change(upsertFixedAsset, server);
    entered.post();
    expect(entered.balances()).toEqual(expected);
    const issues = companyIssues(posted.ledger.data, "alfa").filter(({ domain }) => domain === "contabilita");
    expect(issues).toEqual([]);
  }

  const { ledger, balances, post } = bookedWith([line(5000, "610.001"), line(300, "630.002")]);
  post();
  const { id, plan } = ledger.change(upsertFixedAsset, server);
  const movements = ledger.data.movements.length;
  // Saving the asset unchanged must not add a second transfer: plan and number of movements stay
  // the same.
  expect(ledger.change(upsertFixedAsset, { ...server, id }).plan).toEqual(plan);
  expect(ledger.data.movements).toHaveLength(movements);
  // An asset that changes takes along what was moved for it, and needs no invoice for ever.
  ledger.change(upsertFixedAsset, { ...server, id, historicalCost: 4000, assetAccountCode: "150.240" });
  expect(balances()).toMatchObject({ "150.240": 4000, "610.001": -1000, "630.002": -300 });
  expect(balances()).not.toHaveProperty("150.230");
  // This version names no invoice, so the whole 5.000 goes back to the cost account.
  ledger.change(upsertFixedAsset, { ...asset, id });
  expect(balances()).toMatchObject({ "610.001": -5000, "630.002": -300 });

  // Two assets share an invoice, but not the same money.
  ledger.change(upsertFixedAsset, { ...server, id });
  // The second asset takes the 300 line, and with that the 5.300 of the invoice is used up. A
  // third one is refused with the names of the two that hold it.
  ledger.change(upsertFixedAsset, { ...server, description: "Installazione", historicalCost: 300 });
  expect(balances()).toMatchObject({ "150.230": 5300, "260.002": 1166 });
  expect(() => ledger.change(upsertFixedAsset, server)).toThrow("ha gia in registro Installazione, Server");
});

test("an asset needs its purchase invoice or a reason for having none", () => {
  const bought = invoice({ id: "bought", cycle: "passiva" });
  const invoices = [bought, invoice({ id: "sold" }), { ...bought, id: "bought by another", companyId: "beta" }];
  const { supplierId: _, manualRegistrationJustification: __, ...bare } = asset;
  // Books are built anew for each call, so one attempt cannot affect the next.
  const save = (parts: Partial<typeof asset>) =>
    keeping(books({ invoices })).change(upsertFixedAsset, { ...bare, ...parts });

  // The supplier name comes from the invoice, as no supplier is given here. The reason is dropped
  // because the invoice makes it needless.
  expect(save({ invoiceId: "bought", manualRegistrationJustification: "non serve piu" })).toMatchObject({
    supplierName: "Rossi Spa",
    manualRegistrationJustification: undefined,
  });
  const cases: [string, Partial<typeof asset>][] = [
    ["descrizione del cespite", { description: " " }],
    ["costo storico", { historicalCost: 0.004 }],
    ["L'aliquota", { depreciationRate: 100.1 }],
    ["inizio ammortamento", { depreciationStartDate: "0026-02-01" }],
    ["fattura passiva valida", { invoiceId: "sold" }],
    ["fattura passiva valida", { invoiceId: "bought by another" }],
    ["fornitore del cespite", {}],
    ["almeno 10 caratteri", { supplierId: "rossi", manualRegistrationJustification: " 123456789 " }],
    ["Il conto 999.999 non esiste", { invoiceId: "bought", fundAccountCode: "999.999" }],
  ];
  // Some cases sit just past a limit: 0,004 is less than a cent, 100,1 exceeds a full rate, and "
  // 123456789 " has eleven characters but nine once trimmed. The message serves both as the
  // expected text and as the label of a failure.
  for (const [message, parts] of cases) expect(() => save(parts), message).toThrow(message);
});
