/*
 * Checks how VAT settlements carry a credit from one period to the next, and what payments and
 * changes of regime do to it. The first tests call the settlement function on small snapshots and
 * compare one short string for each period. The last one builds an application for the end of each
 * quarter and asks many commands for the same VAT amount, so a figure worked out differently in
 * one place shows up. The date is fixed throughout, because the list of periods runs up to the
 * present one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { companyVatSettlements } from "../../../main/services/vat/settlements";
import type { CashLedgerDocument, Company, Invoice, RavvedimentoCalculation } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { books, invoice } from "../../support/books";
import { firmOn } from "../../support/firm";
import { application } from "../../support/requests";

// With this date the monthly lists end at 2026-05 and the quarterly ones at 2026-06.
beforeEach(() => vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-05-10") }));
afterEach(() => vi.useRealTimers());

const monthly = { id: "alfa", ragioneSociale: "Alfa", ivaPeriodicity: "mensile" } as Company;
const quarterly: Company = { ...monthly, ivaPeriodicity: "trimestrale" };

/** An invoice that bears so much VAT. */
function withVat(vat: number, issueDate: string, cycle: Invoice["cycle"] = "attiva"): Invoice {
  // The price is worked back from the VAT: 2200 / 0.2 = 11000, and 20 percent of that is 2200
  // again. The id is made of cycle and date, so two invoices alike in both would clash.
  const line = { id: "l1", description: "Merce", quantity: 1, unitPrice: vat / 0.2, vatRate: 20 };
  return invoice({ id: `${cycle}-${issueDate}`, issueDate, cycle, lines: [line] });
}

/**
 * Category and description are empty by default, so a form says by its amount and date alone what
 * it pays, unless a test adds a description.
 */
const paidForm = (total: number, date: string, parts: Partial<CashLedgerDocument> = {}) =>
  ({
    id: `f24-${date}`,
    companyId: "alfa",
    type: "f24",
    paymentStatus: "pagato",
    category: "",
    description: "",
    date,
    total,
    ...parts,
  }) as CashLedgerDocument;

/** What is taken off, what is to be paid, what is left: by period. */
function settlements(
  company: Company,
  invoices: Invoice[],
  cashLedgerDocuments: CashLedgerDocument[] = [],
  ravvedimentoCalculations: RavvedimentoCalculation[] = [],
) {
  // A line such as "2026-03: 1700 200 0" reads as 1700 of credit used, 200 to pay and no credit
  // left; "pagata" is added once the period is paid.
  const data = books({ companies: [company], invoices, cashLedgerDocuments, ravvedimentoCalculations });
  return companyVatSettlements(data, company.id).map(
    ({ period, earlierCredit, toPay, remainingCredit, isPaid }) =>
      `${period}: ${earlierCredit} ${toPay} ${remainingCredit}${isPaid ? " pagata" : ""}`,
  );
}

/**
 * December's purchase opens with a credit of 2200, and the sales after it owe 500, 1900 and 220.
 */
const year = [
  withVat(2200, "2025-12-10", "passiva"),
  withVat(500, "2026-01-10"),
  withVat(1900, "2026-03-10"),
  withVat(220, "2026-04-10"),
];

test("a credit goes from period to period until it is used up, also over the turn of the year", () => {
  const opening = ["2025-12: 0 0 2200", "2026-01: 500 0 1700", "2026-02: 0 0 1700"];
  // January takes 500 of the 2200, February has no invoices but still hands on 1700, and March
  // owes 1900 - 1700 = 200.
  expect(settlements(monthly, year)).toEqual([...opening, "2026-03: 1700 200 0", "2026-04: 0 220 0", "2026-05: 0 0 0"]);
  // A quarter bears the name of its last month. The first one owes 500 + 1900 = 2400, less 2200.
  expect(settlements(quarterly, year)).toEqual(["2025-12: 0 0 2200", "2026-03: 2200 200 0", "2026-06: 0 220 0"]);
});

test("who has paid all that a period owes still has the credit", () => {
  const january = paidForm(500, "2026-02-16");
  const after = ["2026-02: 0 0 2200", "2026-03: 1900 0 300", "2026-04: 220 0 80", "2026-05: 0 0 80"];
  // The form covers the full 500, so January uses no credit and 2200 goes on. March then takes
  // 1900 and April 220, which leaves 80.
  expect(settlements(monthly, year, [january])).toEqual(["2025-12: 0 0 2200", "2026-01: 0 500 2200 pagata", ...after]);
  // What remained after the credit is another amount.
  const march = paidForm(200, "2026-04-16", { description: "F24 IVA 2026-03" });
  // The 200 is what March owes after the credit, so the 1700 stays used and the period counts as
  // paid.
  expect(settlements(monthly, year, [march])[3]).toBe("2026-03: 1700 200 0 pagata");
  // Paid late, with penalty and interest.
  const late = { companyId: "alfa", taxType: "iva_periodica", period: "2026-01", taxAmount: 500, totalAmount: 506.91 };
  const ravvedimentoCalculations = [late as RavvedimentoCalculation];
  const lateForm = paidForm(506.91, "2026-03-18");
  expect(settlements(monthly, year, [lateForm], ravvedimentoCalculations)[1]).toBe("2026-01: 0 500 2200 pagata");
  // Without the calculation nothing ties 506.91 to the 500 of January, so the period is unpaid and
  // uses the credit.
  expect(settlements(monthly, year, [lateForm])[1]).toBe("2026-01: 500 0 1700");
});

test("the flat rate settles nothing, and the credit of before doesn't outlive it", () => {
  const flat: Company = { ...monthly, accountingRegime: "forfettario" };
  expect(settlements(flat, year)).toEqual([]);
  // Each earlier regime holds up to its "until" date, and the present one follows the last of
  // them. January to March therefore have no settlement, and April owes its full 220 although
  // December closed with 2200.
  const inBetween: Company = {
    ...monthly,
    accountingRegime: "ordinaria",
    earlierRegimes: [
      { accountingRegime: "ordinaria", until: "2026-01-01" },
      { accountingRegime: "forfettario", until: "2026-04-01" },
    ],
  };
  expect(settlements(inBetween, year)).toEqual(["2025-12: 0 0 2200", "2026-04: 0 220 0", "2026-05: 0 0 0"]);
});

test("through a year with a credit, whoever names the VAT of a quarter names the same amount", async () => {
  const companyId = "beta";
  const machine = {
    id: "l1",
    description: "Pressa",
    quantity: 1,
    unitPrice: 4000,
    vatRate: 22,
    accountCode: "610.001",
  };
  // The totals are written out and must agree with the line: 22 percent of 4000 is 880, together
  // 4880.
  const bought = invoice({
    id: "press",
    companyId,
    cycle: "passiva",
    customerId: "beta-fornitore",
    issueDate: "2026-02-05",
    lines: [machine],
    imponibile: 4000,
    imposta: 880,
    totale: 4880,
    amountDue: 4880,
  });
  // Each quarter owes 396 euro, the first of them less the 880 of the machine. What the third has left is paid in time.
  const quarters: [day: string, label: string, left: number, earlierCredit: number][] = [
    ["2026-03-31", "2026 Q1", -484, 0],
    ["2026-06-30", "2026 Q2", -88, 396],
    ["2026-09-30", "2026 Q3", 308, 88],
    ["2026-12-31", "2026 Q4", 396, 0],
  ];
  // The amount left is signed, a credit being negative: 396 - 880 = -484, then -484 + 396 = -88,
  // then 396 - 88 = 308. The earlier credit is the part used in that quarter, 396 and then 88.
  for (const [day, label, left, earlierCredit] of quarters) {
    // Each round starts from a firm and an application of its own, so nothing posted in one
    // quarter reaches the next round.
    const firm = firmOn(day);
    const app = application({ ...firm, invoices: [bought, ...firm.invoices] });
    await app.command("partner", "invoice.postAccounting", { invoiceId: "press" });
    // Dates in this form sort as text, so the comparison holds. Just the last round comes after
    // the payment of the third quarter.
    if (day > "2026-11-16") {
      await app.command("partner", "cash.createDocument", {
        companyId,
        date: "2026-11-16",
        type: "f24",
        direction: "uscita",
        subjectName: "Agenzia delle Entrate",
        description: "F24 IVA 2026 Q3",
        category: "F24 tributi",
        amount: 308,
        vatRate: 0,
        deductible: "da_verificare",
        accountCode: "260.001",
        paymentStatus: "pagato",
        paidAt: "2026-11-16",
      });
    }
    const period = day.slice(0, 7);
    // Undefined, not zero, stands for nothing to pay, because a deadline or form that doesn't
    // exist also gives undefined in the comparison below.
    const toPay = left > 0 ? left : undefined;
    const settlement = (await app.ask("partner", "vat.settlements", { companyId })).at(-1);
    // The day is passed as a message and tells which round failed.
    expect(settlement, day).toMatchObject({ period, earlierCredit, toPay: toPay ?? 0 });

    const deadlines = (await app.ask("partner", "studio.deadlines")).filter((one) => one.companyId === companyId);
    const titled = (title: string) => deadlines.find((deadline) => deadline.title === `${title} ${label}`)?.amount;
    const forms = await app.ask("partner", "studio.f24Workflows", { companyId });
    const form = forms.find(({ title }) => title === `F24 IVA ${label}`);
    // The liquidation has a deadline in a credit quarter too, with its negative amount, but the
    // payment form and its deadline exist just where something is owed.
    expect([titled("Liquidazione IVA"), titled("F24 IVA"), form?.amount], day).toEqual([left, toPay, toPay]);

    const { items } = await app.ask("partner", "work.today", { companyId });
    const work = items.find(({ title }) => title === `Liquidazione IVA ${label} da controllare`);
    expect(work?.detail, day).toContain(`Saldo stimato ${formatEuro(left)} su `);
    expect((await app.ask("partner", "dashboard.get", { companyId })).vatPayable, day).toBe(left);
    const { report } = await app.command("partner", "studio.exportClientReport", { companyId, period });
    expect(report.metrics.vatBalance, day).toBe(left);

    await app.command("partner", "vat.generateLiquidation", { companyId, period });
    const tasks = await app.command("partner", "studio.generateClosureChecklist", { companyId, period });
    const payment = tasks.find(({ area }) => area === "f24")?.detail;
    expect(payment, day).toContain(toPay ? `a debito ${formatEuro(toPay)}: ` : "Nessun debito IVA");

    const { issues } = await app.ask("partner", "audit.report", { companyId });
    // Where the audit has no such finding, the empty text makes the check below false, as a
    // quarter in credit needs.
    const unpaid = issues.find(({ title }) => title === "F24 IVA non collegato")?.detail ?? "";
    expect(unpaid.includes(`con debito ${formatEuro(left)} senza F24`), day).toBe(left > 0);

    // The journal has come to the same amount by a road of its own.
    const { closingSteps } = await app.ask("partner", "balance.calculated", { companyId, year: 2026 });
    expect(closingSteps.find(({ id }) => id === "closing-vat")).toMatchObject({
      amount: left,
      detail: `Saldo IVA contabile stimato ${formatEuro(left)} sul periodo ${period}.`,
    });
  }
});
