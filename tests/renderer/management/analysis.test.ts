/*
 * Checks the figures of the management page, from single rows up to indicators and alerts, and
 * compares them with the accounting services. The first tests load fixed invoices, items and
 * budgets into the shared application state through open(), then call functions that read that
 * state, so the state has to be set before each calculation. The later ones post documents to a
 * ledger, hand the resulting data to the page, and require the same margin from the page, the
 * monthly series and the balance. The clock is fixed, because whether an invoice is overdue
 * depends on the day.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { postDepreciation, upsertFixedAsset } from "../../../main/services/accounting/fixed-assets";
import { settleInvoice } from "../../../main/services/accounting/payments";
import { postAccounting } from "../../../main/services/accounting/posting";
import { listSettledInvoices } from "../../../main/services/accounting/settlement";
import { computeBalanceFromMovements } from "../../../main/services/balance/balance";
import { calculateDashboardFromData } from "../../../main/services/dashboard/dashboard";
import { listAssetCosts } from "../../../main/services/management/asset-costs";
import { computeManagementSeries } from "../../../main/services/management/management";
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
import { totalsOfParts } from "../../../shared/amounts";
import type {
  CashLedgerDocument,
  Commands,
  Company,
  Invoice,
  InvoiceLine,
  ManagementItem,
  ManagementSeriesPoint,
} from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { sumMoney } from "../../../shared/money";
import { accountant, books, invoice, keeping } from "../../support/books";

beforeEach(() => {
  // On this day the purchase due on 1 June is still open, while the sale f1 is already overdue.
  vi.useFakeTimers({ now: new Date("2026-05-15T12:00:00+01:00") });
});

afterEach(() => vi.useRealTimers());

/**
 * The id comes from the price, so two lines of one invoice need different prices to keep their
 * rows apart.
 */
const line = (unitPrice: number, parts: Partial<InvoiceLine> = {}): InvoiceLine => ({
  id: `l${unitPrice}`,
  description: "Consulenza",
  quantity: 1,
  unitPrice,
  vatRate: 22,
  ...parts,
});

const purchase: Partial<Invoice> = { cycle: "passiva", supplierName: "Verdi Srl", issueDate: "2026-04-02" };

const stamped = { bolloVirtuale: true, bolloAmount: 2 };

/**
 * At 20% of 10.000 a year's depreciation is 2.000, and the test expects it whole although it
 * starts in April. The invoiceId ties the asset to the purchase with id machine.
 */
const machine: Commands["accounting.upsertFixedAsset"]["payload"] = {
  ...{ description: "Tornio", category: "impianti", invoiceId: "machine", supplierId: "rossi" },
  ...{ purchaseDate: "2026-04-02", depreciationStartDate: "2026-04-02", historicalCost: 10_000, depreciationRate: 20 },
  ...{ assetAccountCode: "150.001", depreciationAccountCode: "660.001", fundAccountCode: "250.900", status: "attivo" },
};

/** An invoice that amounts to what its lines do. */
function issued(parts: Partial<Invoice>): Invoice {
  const document = invoice(parts);
  // The totals are spread last to replace those of the base invoice, and amountDue is cleared so
  // that no amount from elsewhere disagrees with the lines.
  return { ...document, ...totalsOfParts(document), amountDue: undefined };
}

/** Sales of 1.000,10 in March and 200 of them taken back, costs of 300,20 in April and 50 in May. */
const invoices = [
  issued({ lines: [line(600.05, { productCode: "A1", costCenterCode: "COMM" }), line(400.05)] }),
  issued({ id: "credit", type: "TD04", issueDate: "2026-03-20", lines: [line(200)] }),
  issued({
    ...purchase,
    id: "cost",
    dueDate: "2026-06-01",
    lines: [line(100.1, { costCenterCode: "gen-milano" }), line(200.1, { accountCode: "610.001" })],
  }),
  issued({ ...purchase, id: "draft", state: "bozza", issueDate: "2026-05-01", lines: [line(50)] }),
  issued({ id: "rejected", state: "scartata" }),
  issued({ id: "old", state: "archiviata" }),
  // The received invoice that it integrates is the cost.
  issued({ ...purchase, id: "vat", type: "TD17", relatedInvoiceId: "cost", lines: [line(300.2)] }),
];

/**
 * The item is spread after the defaults and could override them. Neither item has a cost centre,
 * which the centre rows and the alerts rely on.
 */
const managementItems = [
  { id: "rent", date: "2026-04-05", type: "costo", category: "Affitto", description: "Aprile", amount: 80 },
  { id: "fuel", date: "2025-12-30", type: "costo", category: "Auto", description: "Gasolio", amount: 20 },
].map((item) => ({ companyId: "alfa", accountCode: "610.001", ...item })) as ManagementItem[];

/**
 * Linked to the fuel item by managementItemId; that row takes its party, document label,
 * settlement and deductibility from here.
 */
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

/**
 * The year 2026 has a budget of 400: 100 for January and the 300 of the March point without a
 * year. The 1 belongs to 2025 and is left out.
 */
const managementSeries = [
  { month: "Gen", budget: 100, year: 2026 },
  { month: "Mar", budget: 1, year: 2025 },
  { month: "Mar", budget: 300 },
] as ManagementSeriesPoint[];

function open(filters: Partial<AppState> = {}): void {
  const companies = [{ id: "alfa" }, { id: "beta" }] as Company[];
  // The filters come last, so a test can replace the fixtures as well as set filters. Resetting
  // also keeps the choices of one test from reaching the next.
  resetAppState({ companies, invoices, managementItems, cashDocuments, managementSeries, ...filters });
}

test("every line of an invoice and every item is a row that says where it comes from", () => {
  open();
  const rows = Object.fromEntries(buildManagementRows().map((row) => [row.id, row]));
  // Two rows each for f1 and cost, one each for credit, draft, rent and fuel. The rejected,
  // archived and TD17 invoices give none. Rows are keyed by id, so a repeated id would lower the
  // count.
  expect(Object.keys(rows).length).toBe(8);
  expect(rows["invoice:f1:l600.05"]).toMatchObject({
    ...{ type: "ricavo", category: "Vendite", documentLabel: "TD01 1/2026", settlement: "overdue" },
    ...{ productService: "A1 - Consulenza", accountCode: "Da classificare", costCenterCode: "COMM" },
  });
  // A credit note is negative revenue, not a cost, so it lowers sales without raising expenses.
  expect(rows["invoice:credit:l200"]).toMatchObject({ type: "ricavo", amount: -200, settlement: "settled" });
  expect(rows["invoice:cost:l200.1"]).toMatchObject({ type: "costo", partyName: "Verdi Srl", settlement: "open" });
  expect(rows["invoice:draft:l50"]).toMatchObject({ amount: 50, documentLabel: "TD01 1/2026 (bozza)" });
  expect(rows["management:rent"]).toMatchObject({
    ...{ partyName: "Nessun soggetto", documentLabel: "Voce gestionale manuale", settlement: "open" },
  });
  expect(rows["management:fuel"]).toMatchObject({
    ...{ partyName: "Distributore", documentLabel: "Scontrino gasolio.pdf", settlement: "settled" },
    ...{ deductibility: "parziale (20%)", vatRecoverability: "Da verificare" },
  });
});

// Each case gives its name, the filters, the period label and the source ids in the expected
// order, newest first. An id appears once for each row, so f1 comes twice in March but once for
// COMM, which only one of its lines has. No row has the category Tasse: that filter is passed
// over, while the one on settlement still holds. The product query is matched without regard to
// case or outer spaces.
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
  ["no account", { managementAccountCode: "Da classificare", managementSettlement: "open" }, "2026", ["draft", "cost"]],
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
  // In April the rent of 80 joins the line of 200.1 as direct cost, while the 100.1 of gen-milano
  // is indirect: 0 - 280.1 - 100.1 = -380.2. January has no rows and is there for its budget
  // alone; February has neither and is missing.
  expect(months).toEqual([
    "Gen 0 - 0 - 0 = 0 / 100",
    "Mar 800.1 - 0 - 0 = 800.1 / 300",
    "Apr 0 - 280.1 - 100.1 = -380.2 / 0",
    "Mag 0 - 50 - 0 = -50 / 0",
  ]);
  // The budget is that of the year, whatever the period.
  appState.managementPeriodPreset = "month";
  appState.managementMonth = 3;
  // The gap is margin less budget: 800.1 - 400 = 400.1, though March alone has a budget of 300.
  expect(computeManagementKpis()).toMatchObject({
    revenues: 800.1,
    costs: 0,
    margin: 800.1,
    budget: 400,
    budgetGap: 400.1,
  });

  // managementMonth is still 3 here, but it has no effect once the preset is the year.
  appState.managementPeriodPreset = "year";
  // The two percentages are taken out because they have long decimals. The amounts are compared
  // exactly, so a remainder from adding fractions would fail.
  const { marginPercent, costRatio, ...amounts } = computeManagementKpis();
  // Costs are 300.2 of purchases, 50 of the draft and 80 of rent. Receivable is 1220.12 - 244 =
  // 976.12, and payable is 366.24 + 80 = 446.24. Overdue keeps the whole 1220.12 of the sale,
  // without the credit note.
  expect(amounts).toEqual({
    ...{ revenues: 800.1, costs: 430.2, directCosts: 330.1, indirectCosts: 100.1 },
    ...{ margin: 369.9, budget: 400, budgetGap: -30.1 },
    // With their VAT, without what the credit note takes back; a draft is a cost that nobody owes yet.
    ...{ collected: 0, receivable: 976.12, paid: 0, payable: 446.24, overdue: 1220.12 },
  });
  expect([marginPercent.toFixed(2), costRatio.toFixed(2)]).toEqual(["46.23", "53.77"]);

  // 300.2 of the purchase and 50 of the draft; the rent has a category of its own.
  expect(topManagementCategories("costo", 1)).toEqual([{ category: "Acquisti", amount: 350.2 }]);
  // Rows without a centre are gathered under one label: 400.05 - 200 - 200.1 - 50 - 80 = -130.05.
  expect(buildManagementCentreRows().map(({ center, margin }) => [center, margin])).toEqual([
    ["COMM", 600.05],
    ["Da classificare", -130.05],
    ["gen-milano", -100.1],
  ]);
});

test("what was collected and paid counts as money, and the margin is that of the books", () => {
  // The fund adds 4% of 1000, so 40, and bears VAT. The withholding is reckoned on the 1000 alone,
  // which leaves it at 200.
  const fund = { fundType: "TC22", rate: 4, taxableAmount: 1000, vatRate: 22, withholdingApplied: false };
  const pensionFund = { ...fund, contributionAmount: 40 };
  const withholding = { type: "RT01", taxableAmount: 1000, rate: 20, amount: 200, paymentReason: "A" };
  const note = { type: "TD04", relatedInvoiceId: "f1", sdiState: "consegnata" } as const;
  const documents = [
    issued({ lines: [line(2000), line(1000, { costCenterCode: "COMM" })] }),
    issued({ ...note, id: "credit", lines: [line(500)] }),
    issued({ ...purchase, id: "lawyer", lines: [line(1000)], pensionFund, withholding }),
  ];
  const ledger = keeping(books({ invoices: documents }));
  const settle = (invoiceId: string, amount: number) =>
    ledger.change(settleInvoice, { invoiceId, amount, date: "2026-05-10", accountCode: "100.001" });
  // Documents are posted before the balance is computed, since it is drawn from the movements in
  // the ledger.
  for (const { id } of documents) ledger.change(postAccounting, { invoiceId: id });
  settle("f1", 2000);
  // The lawyer is paid in full: 1000 + 40 + 228.80 of VAT - 200 withheld = 1068.80. The 200 is
  // therefore not left in payable.
  settle("lawyer", 1068.8);

  const settledInvoices = listSettledInvoices(ledger.data, accountant);
  open({ invoices: ledger.data.invoices, managementItems: [], cashDocuments: [], settledInvoices });
  // Of the 3660 invoiced, 610 is credited and 2000 collected, which leaves 1050. Revenues and
  // costs stay net of VAT: 2500 - 1040 = 1460.
  expect(computeManagementKpis()).toMatchObject({
    ...{ revenues: 2500, costs: 1040, margin: 1460 },
    ...{ collected: 2000, receivable: 1050, paid: 1068.8, payable: 0, overdue: 1050 },
  });
  const { profitAndLoss } = computeBalanceFromMovements(ledger.data, accountant, 2026);
  expect(profitAndLoss.at(-1)).toMatchObject({ code: "RIS", amount: 1460 });
  expect(sumMoney(computeManagementSeries(ledger.data, accountant), ({ margin }) => margin)).toBe(1460);

  // A centre has its share of a payment.
  appState.managementCostCenterCode = "COMM";
  // COMM has 1000 of the 3000 on f1, hence a third of the 2000 collected and of the 1050 still
  // due. Its revenues stay at 1000 because the credit note's line has no centre.
  expect(computeManagementKpis()).toMatchObject({ revenues: 1000, collected: 666.67, receivable: 350 });
});

// Each case gives a name, the changes to the company, the documents and the figures expected. In
// the first, payable still includes the machines, with VAT: 12.566 + 2 of stamp duty + 610 =
// 13.178. In the second, costs are 122 + 200 + 44 = 366, so the TD17 adds its VAT but not its 200
// a second time.
test.each<[string, Partial<Company>, Invoice[], object]>([
  [
    // 300 of consumables, 2 of stamp duty and 2.000 of depreciation; both machines are assets.
    "machines and stamp duty",
    {},
    [
      issued({ ...stamped, lines: [line(2000, { vatRate: 0, vatNature: "N4" })] }),
      issued({ ...purchase, ...stamped, id: "machine", lines: [line(10_000), line(300)] }),
      issued({ ...purchase, id: "press", lines: [line(500, { accountCode: "150.001" })] }),
    ],
    { revenues: 2002, costs: 2302, margin: -300, payable: 13_178 },
  ],
  [
    // 122 with their VAT, 200 from abroad and the 44 that are to be paid on them.
    "the VAT that the flat rate doesn't recover",
    { accountingRegime: "forfettario", regimeFiscale: "RF19" },
    [
      issued({ ...stamped, lines: [line(1000, { vatRate: 0, vatNature: "N2.2" })] }),
      issued({ ...purchase, id: "paper", lines: [line(100)] }),
      issued({ ...purchase, id: "abroad", lines: [line(200, { vatRate: 0, vatNature: "N2.1" })] }),
      issued({ ...purchase, id: "vat", type: "TD17", relatedInvoiceId: "abroad", lines: [line(200)] }),
    ],
    { revenues: 1002, costs: 366, margin: 636 },
  ],
])("page, months and balance agree on %s", (_, regime, documents, expected) => {
  const start = books({ invoices: documents });
  // The ledger and the page get these same companies, so both work under the same tax regime.
  const companies = start.companies.map((company) => ({ ...company, ...regime }));
  const ledger = keeping({ ...start, companies });
  for (const { id } of documents) ledger.change(postAccounting, { invoiceId: id });
  if (documents.some(({ id }) => id === "machine")) {
    // The asset has to be recorded first, as its id is what the depreciation is posted for.
    const { id: assetId } = ledger.change(upsertFixedAsset, machine);
    ledger.change(postDepreciation, { assetId, year: 2026 });
  }

  const { invoices, customers } = ledger.data;
  // Read after the depreciation is posted, so that the page receives the same costs as the
  // balance.
  const assetCosts = listAssetCosts(ledger.data, accountant);
  open({ companies, invoices, customers, assetCosts, managementItems: [], cashDocuments: [], managementSeries: [] });
  const kpis = computeManagementKpis();
  expect(kpis).toMatchObject(expected);
  const { profitAndLoss } = computeBalanceFromMovements(ledger.data, accountant, 2026);
  expect(profitAndLoss.at(-1)).toMatchObject({ code: "RIS", amount: kpis.margin });
  expect(sumMoney(computeManagementSeries(ledger.data, accountant), ({ margin }) => margin)).toBe(kpis.margin);
  // Depreciation comes after what a year has earned before it.
  const depreciation = assetCosts.length > 0 ? 2000 : 0;
  // In the first case -300 + 2000 = 1700; without assets nothing is added, and the result equals
  // the margin of 636.
  expect(calculateDashboardFromData(ledger.data, accountant).ebitda).toBe(kpis.margin + depreciation);
});

test("alerts name what the figures and the missing data ask for", () => {
  open({ managementItems: [], cashDocuments: [] });
  const titles = (...figures: Parameters<typeof managementAlerts>) =>
    managementAlerts(...figures).map(({ title }) => title);
  // A margin of exactly 10% raises no alert, and neither does a gap of 0.
  expect(titles(1000, 900, 10, 0)).toEqual([]);
  expect(managementAlerts(1000, 925.4, 7.46, 0)).toEqual([
    { title: "Margine basso", detail: "Margine al 7,5%, controllare prezzi, costi diretti e centri." },
  ]);
  expect(titles(100, 150, -50, -50)).toEqual(["Margine basso", "Costi sopra i ricavi", "Sotto budget"]);
  // Without revenues there is no alert on the margin or on costs above revenues, even with costs
  // of 100; just the budget gap counts.
  expect(managementAlerts(0, 100, 0, -100)).toEqual([
    { title: "Sotto budget", detail: `Scostamento margine/budget ${formatEuro(-100)}.` },
  ]);
  open();
  // The figures raise nothing by themselves. The invoice lines without a centre were there in the
  // checks above too, so both alerts come from the items and cash documents that open() now puts
  // back.
  expect(titles(1000, 0, 100, 0)).toEqual(["Centri mancanti", "Prima nota da verificare"]);
});
