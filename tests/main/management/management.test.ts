/*
 * Checks how cost and revenue items and invoices add up to a monthly series, and how budgets are
 * kept beside it. The tests change a ledger through `keeping`, then read either the series
 * computed on demand or the one stored in the ledger's data. Saving an item or a budget updates
 * the stored series, so the order of the changes within a test matters.
 */
import { expect, test } from "vitest";
import {
  computeManagementSeries,
  saveManagementBudget,
  upsertManagementItem,
} from "../../../main/services/management/management";
import type { Commands, MonthName } from "../../../shared/contracts";
import { shortMonthNames } from "../../../shared/dates";
import { sumMoney } from "../../../shared/money";
import { accountant, books, invoice, keeping } from "../../support/books";

const item: Commands["management.upsertItem"]["payload"] = {
  date: "2026-03-05",
  type: "costo",
  category: "Affitti",
  description: "Ufficio",
  amount: 100,
  accountCode: "610.001",
  costCenterCode: "GEN",
};
/**
 * The same budget for each month of the year, which is the complete form that saving a budget
 * demands.
 */
const twelve = (budget: number) => shortMonthNames.map((month) => ({ month, budget }));
/**
 * Each line has quantity 1, so the taxable amount is simply the sum of the prices. Line ids are
 * made from the price, so the prices within one invoice should differ.
 */
const priced = (...lines: [unitPrice: number, costCenterCode?: string][]) => ({
  imponibile: sumMoney(lines, ([unitPrice]) => unitPrice),
  lines: lines.map(([unitPrice, costCenterCode]) => ({
    ...{ id: `l${unitPrice}`, description: "Consulenza", quantity: 1, vatRate: 22 },
    ...{ unitPrice, costCenterCode },
  })),
});

test("the series puts items and invoices into the months and kinds they belong to", () => {
  // The credit note (TD04) lowers March to 1000 - 200 = 800. A draft and an unsent sales invoice
  // don't count, but an unsent purchase does. The March purchase goes to the indirect costs with
  // its full 300, because one of its lines has a general cost centre, whatever its case or suffix;
  // the April one has none and is direct.
  const invoices = [
    invoice(priced([1000])),
    invoice({ ...priced([200]), type: "TD04" }),
    invoice({ ...priced([100, "AMM"], [200, "gen-hq"]), cycle: "passiva", sdiState: "non_inviata" }),
    invoice({ ...priced([70, "AMM"]), cycle: "passiva", issueDate: "2026-04-01" }),
    invoice({ state: "bozza" }),
    invoice({ sdiState: "non_inviata" }),
    invoice({ issueDate: "2025-03-01" }),
  ];
  const ledger = keeping(books({ invoices }));
  ledger.change(upsertManagementItem, item);
  const other = ledger.change(upsertManagementItem, {
    ...item,
    amount: 50,
    costCenterCode: "AMM",
    customerId: "rossi",
  });
  ledger.change(upsertManagementItem, { ...item, amount: 40, type: "ricavo", date: "2026-05" });

  const months = (year?: number) =>
    computeManagementSeries(ledger.data, accountant, year).map(
      ({ month, revenues, directCosts, indirectCosts, margin }) => [
        month,
        revenues,
        directCosts,
        indirectCosts,
        margin,
      ],
    );
  // March: 100 from the item and 300 from the purchase make 400 indirect, so the margin is 800 -
  // 50 - 400 = 350. The revenue dated "2026-05", without a day, lands in May.
  expect(months()).toEqual([
    ["Mar", 800, 50, 400, 350],
    ["Apr", 0, 70, 0, -70],
    ["Mag", 40, 0, 0, 40],
  ]);
  expect(months(2025)).toEqual([["Mar", 1000, 0, 0, 1000]]);

  // Saving with an id replaces the item as a whole, so the customer left out here is gone. The
  // cost stays direct without one, due to its cost centre.
  ledger.change(upsertManagementItem, { ...item, id: other.id, amount: 60, costCenterCode: "AMM" });
  expect(ledger.data.costRevenueItems).toHaveLength(3);
  expect(ledger.data.costRevenueItems.find(({ id }) => id === other.id)!.customerId).toBeUndefined();
  expect(ledger.data.managementSeries.find(({ month }) => month === "Mar")).toMatchObject({
    year: 2026,
    directCosts: 60,
  });
});

test("an item is refused at the first rule it breaks", () => {
  // The amount 0.004 is above zero but rounds to 0.00, so it isn't positive as money. Each case
  // starts from new books.
  const cases: [string, Partial<typeof item>][] = [
    ["Data voce", { date: "" }],
    ["Categoria", { category: " " }],
    ["Descrizione", { description: "" }],
    ["Importo positivo", { amount: 0.004 }],
    ["Conto obbligatorio", { accountCode: "" }],
    ["999.999", { accountCode: "999.999" }],
  ];
  for (const [message, parts] of cases) {
    expect(() => keeping(books()).change(upsertManagementItem, { ...item, ...parts }), message).toThrow(message);
  }
});

test("a budget lasts through new items and never touches another year", () => {
  const ledger = keeping(books());
  ledger.change(upsertManagementItem, item);
  ledger.change(saveManagementBudget, { year: 2026, months: twelve(500) });
  ledger.change(saveManagementBudget, { year: 2026, months: twelve(600) });
  ledger.change(saveManagementBudget, { year: 2027, months: twelve(700) });
  ledger.change(upsertManagementItem, item);

  const points = ledger.data.managementSeries;
  const march = (year: number) => points.filter((point) => point.month === "Mar" && point.year === year);
  // Two years of twelve points: saving 2026 a second time replaced its budget instead of adding
  // points.
  expect(points).toHaveLength(24);
  // The item saved after the budgets brings the costs to 2 x 100 and leaves the 600 alone.
  expect(march(2026)).toMatchObject([{ budget: 600, indirectCosts: 200 }]);
  expect(march(2027)).toMatchObject([{ budget: 700, indirectCosts: 0 }]);

  // Still twelve entries, but January comes twice and February is missing, so counting them isn't
  // enough to accept a year.
  const twice = twelve(1).map(({ month, budget }) => ({
    month: (month === "Feb" ? "Gen" : month) as MonthName,
    budget,
  }));
  const cases: [string, number, typeof twice][] = [
    ["Anno budget", 1999, twelve(1)],
    ["tutti i dodici mesi", 2026, twice],
    ["positivi o zero", 2026, twelve(-1)],
  ];
  for (const [message, year, months] of cases) {
    expect(() => ledger.change(saveManagementBudget, { year, months }), message).toThrow(message);
  }
});
