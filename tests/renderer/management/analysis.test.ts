import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  buildManagementCentreRows,
  buildManagementMonthlySeries,
  computeManagementKpis,
  managementAlerts,
  topManagementCategories,
} from "../../../renderer/management/analysis";
import { resolveManagementPeriod } from "../../../renderer/management/period";
import { buildManagementRows, filterManagementRows } from "../../../renderer/management/rows";
import { type AppState, appState, resetAppState } from "../../../renderer/records/state";
import type {
  CashLedgerDocument,
  Company,
  Invoice,
  InvoiceLine,
  ManagementItem,
  ManagementSeriesPoint,
} from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { invoice } from "../../support/books";

beforeEach(() => {
  vi.useFakeTimers({ now: new Date("2026-05-15T12:00:00+01:00") });
});

afterEach(() => vi.useRealTimers());

const line = (unitPrice: number, parts: Partial<InvoiceLine> = {}): InvoiceLine => ({
  id: `l${unitPrice}`,
  description: "Consulenza",
  quantity: 1,
  unitPrice,
  vatRate: 22,
  ...parts,
});

const purchase: Partial<Invoice> = { cycle: "passiva", supplierName: "Verdi Srl", issueDate: "2026-04-02" };

/** Sales of 1.000,10 in March and 200 of them taken back, costs of 300,20 in April and 50 in May. */
const invoices = [
  invoice({ lines: [line(600.05, { productCode: "A1", costCenterCode: "COMM" }), line(400.05)] }),
  invoice({ id: "credit", type: "TD04", issueDate: "2026-03-20", lines: [line(200)] }),
  invoice({
    ...purchase,
    id: "cost",
    dueDate: "2026-06-01",
    lines: [line(100.1, { costCenterCode: "gen-milano" }), line(200.1, { accountCode: "610.001" })],
  }),
  invoice({ ...purchase, id: "draft", state: "bozza", issueDate: "2026-05-01", lines: [line(50)] }),
  invoice({ id: "rejected", state: "scartata" }),
  invoice({ id: "old", state: "archiviata" }),
  // The received invoice that it integrates is the cost.
  invoice({ ...purchase, id: "vat", type: "TD17", relatedInvoiceId: "cost", lines: [line(300.2)] }),
];

const managementItems = [
  { id: "rent", date: "2026-04-05", type: "costo", category: "Affitto", description: "Aprile", amount: 80 },
  { id: "fuel", date: "2025-12-30", type: "costo", category: "Auto", description: "Gasolio", amount: 20 },
].map((item) => ({ companyId: "alfa", accountCode: "610.001", ...item })) as ManagementItem[];

const cashDocuments = [
  {
    companyId: "alfa",
    managementItemId: "fuel",
    type: "scontrino",
    subjectName: "Distributore",
    subjectType: "fornitore",
    attachmentName: "gasolio.pdf",
    paymentStatus: "pagato",
    dueDate: "2026-01-10",
    deductible: "parziale",
    costDeductibilityPercent: 20,
    risk: { level: "giallo" },
  },
] as CashLedgerDocument[];

const managementSeries = [
  { month: "Gen", budget: 100, year: 2026 },
  { month: "Mar", budget: 1, year: 2025 },
  { month: "Mar", budget: 300 },
] as ManagementSeriesPoint[];

function open(filters: Partial<AppState> = {}): void {
  const companies = [{ id: "alfa" }, { id: "beta" }] as Company[];
  resetAppState({ companies, invoices, managementItems, cashDocuments, managementSeries, ...filters });
}

test("every line of an invoice and every item is a row that says where it comes from", () => {
  open();
  const rows = Object.fromEntries(buildManagementRows().map((row) => [row.id, row]));
  expect(Object.keys(rows).length).toBe(8);
  expect(rows["invoice:f1:l600.05"]).toMatchObject({
    ...{ type: "ricavo", category: "Vendite", documentLabel: "TD01 1/2026", settlement: "overdue" },
    ...{ productService: "A1 - Consulenza", accountCode: "Da classificare", costCenterCode: "COMM" },
  });
  expect(rows["invoice:credit:l200"]).toMatchObject({ type: "ricavo", amount: -200, settlement: "settled" });
  expect(rows["invoice:cost:l200.1"]).toMatchObject({ type: "costo", partyName: "Verdi Srl", settlement: "open" });
  expect(rows["management:rent"]).toMatchObject({
    ...{ partyName: "Nessun soggetto", documentLabel: "Voce gestionale manuale", settlement: "open" },
  });
  expect(rows["management:fuel"]).toMatchObject({
    ...{ partyName: "Distributore", documentLabel: "Scontrino gasolio.pdf", settlement: "settled" },
    ...{ deductibility: "parziale (20%)", vatRecoverability: "Da verificare" },
  });
});

test.each<[string, Partial<AppState>, string, string[]]>([
  ["a month", { managementPeriodPreset: "month", managementMonth: 3 }, "marzo 2026", ["credit", "f1", "f1"]],
  [
    "a quarter",
    { managementPeriodPreset: "quarter", managementQuarter: 2 },
    "2026 - trimestre 2",
    ["draft", "rent", "cost", "cost"],
  ],
  ["another year", { managementYear: 2025 }, "2025", ["fuel"]],
  [
    "chosen days, of which the last is open",
    { managementPeriodPreset: "custom", managementFromDate: "2026-04-05", managementToDate: "" },
    "5/4/2026 - 31/12/2026",
    ["draft", "rent"],
  ],
  ["a centre", { managementCostCenterCode: "COMM" }, "2026", ["f1"]],
  ["a supplier", { managementPartyId: "Verdi Srl" }, "2026", ["draft", "cost", "cost"]],
  [
    "nothing that only another client has",
    { managementCategory: "Tasse", managementSettlement: "settled" },
    "2026",
    ["credit"],
  ],
  ["a product", { managementProductQuery: " a1 - CONS" }, "2026", ["f1"]],
  ["no account", { managementAccountCode: "Da classificare", managementSettlement: "open" }, "2026", ["cost"]],
])("rows are narrowed to %s", (_, filters, label, sources) => {
  open(filters);
  expect(resolveManagementPeriod().label).toBe(label);
  expect(filterManagementRows().map(({ sourceId }) => sourceId)).toEqual(sources);
});

test("months with rows or a budget make the series, and the figures add up to the cent", () => {
  open();
  const months = buildManagementMonthlySeries().map(
    ({ month, revenues, directCosts, indirectCosts, margin, budget }) =>
      `${month} ${revenues} - ${directCosts} - ${indirectCosts} = ${margin} / ${budget}`,
  );
  expect(months).toEqual([
    "Gen 0 - 0 - 0 = 0 / 100",
    "Mar 800.1 - 0 - 0 = 800.1 / 300",
    "Apr 0 - 280.1 - 100.1 = -380.2 / 0",
    "Mag 0 - 50 - 0 = -50 / 0",
  ]);
  // The budget is that of the year, whatever the period.
  appState.managementPeriodPreset = "month";
  appState.managementMonth = 3;
  expect(computeManagementKpis()).toMatchObject({
    revenues: 800.1,
    costs: 0,
    margin: 800.1,
    budget: 400,
    budgetGap: 400.1,
  });

  appState.managementPeriodPreset = "year";
  const { marginPercent, costRatio, ...amounts } = computeManagementKpis();
  expect(amounts).toEqual({
    ...{ revenues: 800.1, costs: 430.2, directCosts: 330.1, indirectCosts: 100.1 },
    ...{ margin: 369.9, budget: 400, budgetGap: -30.1 },
    ...{ collected: -200, receivable: 1000.1, paid: 0, payable: 430.2, overdue: 1050.1 },
  });
  expect([marginPercent.toFixed(2), costRatio.toFixed(2)]).toEqual(["46.23", "53.77"]);

  expect(topManagementCategories("costo", 1)).toEqual([{ category: "Acquisti", amount: 350.2 }]);
  expect(buildManagementCentreRows().map(({ center, margin }) => [center, margin])).toEqual([
    ["COMM", 600.05],
    ["Da classificare", -130.05],
    ["gen-milano", -100.1],
  ]);
});

test("alerts name what the figures and the missing data ask for", () => {
  open({ managementItems: [], cashDocuments: [] });
  const titles = (...figures: Parameters<typeof managementAlerts>) =>
    managementAlerts(...figures).map(({ title }) => title);
  expect(titles(1000, 900, 10, 0)).toEqual([]);
  expect(managementAlerts(1000, 925.4, 7.46, 0)).toEqual([
    { title: "Margine basso", detail: "Margine al 7,5%, controllare prezzi, costi diretti e centri." },
  ]);
  expect(titles(100, 150, -50, -50)).toEqual(["Margine basso", "Costi sopra i ricavi", "Sotto budget"]);
  expect(managementAlerts(0, 100, 0, -100)).toEqual([
    { title: "Sotto budget", detail: `Scostamento margine/budget ${formatEuro(-100)}.` },
  ]);
  open();
  expect(titles(1000, 0, 100, 0)).toEqual(["Centri mancanti", "Prima nota da verificare"]);
});
