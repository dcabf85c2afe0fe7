/*
 * Checks the VAT account of a company period by period: what is owed, which credit is taken off,
 * what F24 forms have paid and what is left. Invoices and forms go into an archive,
 * companyVatPeriods turns them into a chain in which each period hands its remaining credit to the
 * next, and companyTaxes and companyDeadlines are compared with it. Forms with rows name what they
 * pay; for forms without them the target is worked out from description, amount and day. The later
 * tests add the flat rate, the December advance and a comparison of the many screens and reports
 * that show the same debt. All of it depends on the faked date, which decides which periods exist
 * and which are due.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { completeArchive } from "../../../main/services/registry";
import { companyDeadlines } from "../../../main/services/studio/deadlines";
import { companyF24Rows, companyVatPeriods } from "../../../main/services/taxes/periods";
import { companyTaxes } from "../../../main/services/taxes/taxes";
import { generateVatLiquidation } from "../../../main/services/vat/liquidations";
import { isF24 } from "../../../shared/cash";
import type {
  AccountingMovement,
  Company,
  F24Form,
  Invoice,
  RavvedimentoCalculation,
  TaxAccount,
} from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { taxKey } from "../../../shared/taxes";
import { lastVatPeriod, vatDueDate } from "../../../shared/vat";
import { books, invoice, keeping } from "../../support/books";
import { f24Row } from "../../support/f24";
import { firmOn, partner } from "../../support/firm";
import { application } from "../../support/requests";

// Tests that need another day set it themselves before asking, because none of the functions takes
// "today" as an argument.
beforeEach(() => vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-05-10") }));
afterEach(() => vi.useRealTimers());

const monthly = { id: "alfa", ragioneSociale: "Alfa", ivaPeriodicity: "mensile", clientSince: "2025-01-01" } as Company;
/**
 * The same client by quarter: a period is then named after its last month, so 2026-03 is the first
 * quarter, and what is left to pay bears 1 %.
 */
const quarterly: Company = { ...monthly, ivaPeriodicity: "trimestrale" };

/** An invoice that bears so much VAT. */
function withVat(vat: number, issueDate: string, cycle: Invoice["cycle"] = "attiva"): Invoice {
  // 20 % of vat / 0.2 is the VAT again. The id is made from cycle and date, so two invoices of one
  // kind on one day need different ids.
  const line = { id: "l1", description: "Merce", quantity: 1, unitPrice: vat / 0.2, vatRate: 20 };
  return invoice({ id: `${cycle}-${issueDate}`, issueDate, cycle, lines: [line] });
}

/**
 * Without parts the form has no rows, which makes it one of the older shape. Its id follows from
 * its date, and some tests refer to it by that id.
 */
const paidForm = (total: number, date: string, parts: Partial<F24Form> = {}) =>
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
  }) as F24Form;

/** What is taken off, what is left to pay, what is left for the next period: by period. */
function periodsOf(company: Company, invoices: Invoice[], cashLedgerDocuments: F24Form[] = []) {
  // The form list defaults to empty, so the same helper shows the chain both with and without
  // payments.
  const data = books({ companies: [company], invoices, cashLedgerDocuments });
  return companyVatPeriods(data, company.id).map(
    ({ period, earlierCredit, toPay, remainingCredit, isPaid }) =>
      `${period}: ${earlierCredit} ${toPay} ${remainingCredit}${isPaid ? " pagata" : ""}`,
  );
}

/**
 * These balances, -2200, 500, 1900 and 220, come back in several tests below. February has no
 * trade and must pass the credit on untouched.
 */
const year = [
  withVat(2200, "2025-12-10", "passiva"),
  withVat(500, "2026-01-10"),
  withVat(1900, "2026-03-10"),
  withVat(220, "2026-04-10"),
];

test("a credit goes from period to period until it is used up, also over the turn of the year", () => {
  const opening = ["2025-12: 0 0 2200", "2026-01: 500 0 1700", "2026-02: 0 0 1700"];
  // January takes 500 of the 2200, March the remaining 1700 and still owes 200; April finds
  // nothing left.
  expect(periodsOf(monthly, year)).toEqual([...opening, "2026-03: 1700 200 0", "2026-04: 0 220 0", "2026-05: 0 0 0"]);
  // The quarter owes 500 + 1900 = 2400. After 2200 of credit 200 remain, and the 1 % is computed
  // on these: 202.
  expect(periodsOf(quarterly, year)).toEqual(["2025-12: 0 0 2200", "2026-03: 2200 202 0", "2026-06: 0 222.2 0"]);
});

test("who has paid all that a period owes still has the credit", () => {
  const january = paidForm(500, "2026-02-16");
  // January was paid in money, so its 500 aren't taken off the credit. March then uses 1900 of
  // 2200, and April 220 of the 300 left.
  const after = ["2026-02: 0 0 2200", "2026-03: 1900 0 300", "2026-04: 220 0 80", "2026-05: 0 0 80"];
  expect(periodsOf(monthly, year, [january])).toEqual(["2025-12: 0 0 2200", "2026-01: 0 0 2200 pagata", ...after]);
  // What remained after the credit is another amount.
  const march = paidForm(200, "2026-04-16", { description: "F24 IVA 2026-03" });
  // The 200 are March's 1900 less the credit of 1700, so this payment closes the month without
  // giving any credit back.
  expect(periodsOf(monthly, year, [march])[3]).toBe("2026-03: 1700 0 0 pagata");
});

test("what the amount of an older form tells is kept, whatever arrives later", async () => {
  vi.setSystemTime("2026-05-20");
  // The helper trading stands further down as a constant. That works because test bodies run after
  // the whole module has been evaluated.
  const invoices = trading({ "2026-03": [2200, 0], "2026-04": [440, 0] });
  // 2200 is exactly March's VAT, while 77 matches no period and so can't be assigned.
  const forms = [paidForm(2200, "2026-04-16"), paidForm(77, "2026-05-18")];
  const app = application({ companies: [monthly], invoices, cashLedgerDocuments: forms });
  const left = () =>
    companyVatPeriods(app.data, "alfa").flatMap(({ period, toPay }) => (toPay > 0 ? `${period} ${toPay}` : []));
  // Completing the archive writes rows into the forms that have none. The user needs access to the
  // company and the permission for cash.
  await completeArchive(app.services, {
    ...partner,
    companyIds: ["alfa"],
    permissionCodes: ["cash:manage"],
    enabledModules: ["cash"],
  });
  expect(app.data.cashLedgerDocuments.filter(isF24).map(({ rows }) => rows?.map(taxKey))).toEqual([
    ["iva 2026-03"],
    ["da-indicare"],
  ]);
  expect(left()).toEqual(["2026-04 440"]);
  await app.store.mutate((draft) => void draft.invoices.push(withVat(220, "2026-03-25", "passiva")));
  // March now comes to 1980, which no longer equals the 2200 paid. Because the row was stored
  // earlier the payment still belongs to March, and the 220 too much reduce April from 440 to 220.
  expect(left()).toEqual(["2026-04 220"]);
});

test("who enters takings after their F24 was paid doesn't owe them again", async () => {
  vi.setSystemTime("2026-06-20");
  // 808 is 800 and its 1 %, paid when the archive knew nothing but a purchase of 100 for that
  // quarter.
  const paid = paidForm(808, "2026-05-18", { description: "F24 IVA 2026-Q1" });
  const app = application({
    companies: [quarterly],
    invoices: [withVat(100, "2026-02-10", "passiva")],
    cashLedgerDocuments: [paid],
  });
  const left = () => companyVatPeriods(app.data, "alfa").map(({ period, toPay }) => `${period} ${toPay}`);
  // Each call adds one sale to the stored archive, so the amounts build up from step to step.
  const enter = (vat: number, day: string) =>
    app.store.mutate((draft) => void draft.invoices.push(withVat(vat, day, "attiva")));
  await completeArchive(app.services, {
    ...partner,
    companyIds: ["alfa"],
    permissionCodes: ["cash:manage"],
    enabledModules: ["cash"],
  });
  // 600 - 100 and 1 %; then 900 - 100. Beyond what was paid it is owed: 100 and 1 %.
  await enter(600, "2026-03-10");
  // The quarter so far owes 505, less than the 808 that were paid.
  expect(left()).toEqual(["2026-03 0", "2026-06 0"]);
  await enter(300, "2026-03-20");
  expect(left()).toEqual(["2026-03 0", "2026-06 0"]);
  // The payment day survives although the amounts have changed since the form was matched.
  expect(companyTaxes(app.data, "alfa").find(({ period }) => period === "2026-03")?.paidOn).toBe("2026-05-18");
  await enter(100, "2026-03-25");
  // 1000 - 100 = 900, with 1 % 909; less the 808 paid, 101 remain.
  expect(left()).toEqual(["2026-03 101", "2026-06 0"]);
});

test("what is paid for VAT without another word is for the last period that was over", () => {
  const periods = (company: Company) =>
    ["2026-05-18", "2026-08-20", "2026-03-16", "2026-04-02"].map((day) => lastVatPeriod(company, day));
  // 16 March still belongs to the quarter of December, as the one that contains March isn't over.
  // On 2 April it is, and the answer changes to 2026-03.
  expect(periods(quarterly)).toEqual(["2026-03", "2026-06", "2025-12", "2026-03"]);
  expect(periods(monthly)).toEqual(["2026-04", "2026-07", "2026-02", "2026-03"]);
});

test.each([
  ["of one's own time", monthly, "2026-04-16"],
  ["from before the firm's time", { ...monthly, clientSince: "2026-04-30" }, "2026-04-16"],
  ["paid late", monthly, "2026-05-04"],
])("an older form %s that has paid a small VAT of before with its own leaves neither open", (_, company, day) => {
  vi.setSystemTime("2026-06-20");
  const invoices = trading({ "2026-02": [60, 0], "2026-03": [200, 0], "2026-04": [440, 0] });
  // The description names March alone, but 260 is March's 200 together with February's 60.
  const march = paidForm(260, day, { description: "F24 IVA 2026-03" });
  const { data } = application({ companies: [company], invoices, cashLedgerDocuments: [march] });
  const left = companyVatPeriods(data, "alfa").flatMap(({ period, toPay }) => (toPay > 0 ? `${period} ${toPay}` : []));
  expect(left).toEqual(["2026-04 440"]);
  // The single amount is split into one row for each period, the older first, and it is this split
  // that closes February too.
  expect(companyF24Rows(data, "alfa").get(march.id)?.map(taxKey)).toEqual(["iva 2026-02", "iva 2026-03"]);
});

test("a credit with which another tax was paid is taken off no VAT", () => {
  const contributions = { rows: [f24Row("inps-02 2026", 1600)], vatCredit: 1500 };
  // It is used on the day of the payment, whenever the form was made.
  const february = paidForm(1600, "2026-01-10", { ...contributions, paidAt: "2026-02-16" });
  // After January's 500 there would be 1700; the form takes 1500 of them for contributions, so 200
  // go on to February.
  const opening = ["2025-12: 0 0 2200", "2026-01: 500 0 200", "2026-02: 0 0 200"];
  expect(periodsOf(monthly, year, [february])).toEqual([
    ...opening,
    "2026-03: 200 1700 0",
    "2026-04: 0 220 0",
    "2026-05: 0 0 0",
  ]);
  // A form that is merely prepared has used no credit yet, so the chain must be the same as
  // without it.
  const prepared = { ...february, paymentStatus: "non_pagato" } as const;
  expect(periodsOf(monthly, year, [prepared])).toEqual(periodsOf(monthly, year));
});

test("a credit from before the first document pays VAT as money does", () => {
  const spring = trading({ "2026-03": [880, 0], "2026-04": [440, 0] });
  // 330 of the 880 were paid with credit that no document in the archive explains. March counts as
  // paid in full all the same.
  const march = vatForm("2026-03", 880, "2026-04-16", { vatCredit: 330 });
  expect(periodsOf(monthly, spring, [march])).toEqual(["2026-03: 0 0 0 pagata", "2026-04: 0 440 0", "2026-05: 0 0 0"]);
  const found = withVat(100, "2026-02-20", "passiva");
  // Documents that tell of a part of it give it no second time.
  expect(periodsOf(monthly, [found, ...spring], [march])[2]).toBe("2026-04: 0 440 0");
});

/** What is owed, the credit taken off, what was paid, what is left to pay: of the periods with something to say. */
function accountOf(company: Company, invoices: Invoice[], forms: F24Form[]) {
  // Amounts are joined into one line of text for each period, which lets a test state a whole year
  // as a small table.
  const data = books({ companies: [company], invoices, cashLedgerDocuments: forms });
  // Periods in which nothing was owed, paid or taken off are dropped, among them those that merely
  // add to the credit.
  const lines = companyVatPeriods(data, company.id)
    .filter(({ owed, paid, earlierCredit }) => owed + paid + earlierCredit > 0)
    .map(({ period, owed, earlierCredit, paid, toPay }) => [
      period,
      `${owed} -${earlierCredit} paid ${paid} left ${toPay}`,
    ]);
  return Object.fromEntries(lines) as Record<string, string>;
}

/** A form that names what it pays. */
const vatForm = (period: string, total: number, date: string, { surcharge, ...parts }: Partial<F24Form> = {}) =>
  paidForm(total, date, { rows: [f24Row(`iva ${period}`, total, { surcharge })], ...parts });

/** Sales and purchases of some months, by the VAT on each. */
const trading = (months: Record<string, [sales: number, purchases: number]>) =>
  Object.entries(months).flatMap(([month, [sales, purchases]]) => [
    ...(sales ? [withVat(sales, `${month}-10`)] : []),
    ...(purchases ? [withVat(purchases, `${month}-20`, "passiva")] : []),
  ]);

test("a payment counts for the tax that it names, and for as much as it is", () => {
  vi.setSystemTime("2026-06-20");
  const spring = trading({ "2026-03": [132, 0], "2026-04": [440, 0], "2026-05": [660, 0] });
  const april = vatForm("2026-04", 440, "2026-05-18");
  // Strips the account down to what is still open. The text after "left " is the amount, so the
  // wording of accountOf must stay in step with it.
  const left = (company: Company, invoices: Invoice[], ...forms: F24Form[]) =>
    Object.entries(accountOf(company, invoices, forms)).flatMap(([period, line]) =>
      line.endsWith("left 0") ? [] : `${period} ${line.split("left ")[1]}`,
    );
  // The form of 9 June is later than April's but names March, and so it closes March and nothing
  // else.
  expect(left(monthly, spring, april, vatForm("2026-03", 132, "2026-06-09"))).toEqual(["2026-05 660"]);
  // A payment for May doesn't flow to the older debt of March: 660 - 100 leaves 560, and March
  // stays open.
  expect(left(monthly, spring, april, vatForm("2026-05", 100, "2026-06-16"))).toEqual(["2026-03 132", "2026-05 560"]);
  const inParts = [vatForm("2026-05", 100, "2026-06-16"), vatForm("2026-05", 560, "2026-06-19", { id: "rest" })];
  expect(left(monthly, spring, april, ...inParts)).toEqual(["2026-03 132"]);
  // Neither prepared, nor taken back, nor for another tax, nor for the balance of a year that left nothing open.
  const others = [
    vatForm("2026-05", 660, "2026-06-16", { reversedBy: "movement-9" }),
    vatForm("2026-05", 660, "2026-06-16", { paymentStatus: "non_pagato" }),
    vatForm("2026-05", 660, "2026-06-16", { rows: [f24Row("ritenute 2026-05", 660)] }),
    vatForm("2025-12", 500, "2026-03-16"),
  ];
  // Each form is tried alone, so the effect of one can't be hidden by another.
  for (const form of others) expect(left(monthly, spring, april, form)).toEqual(["2026-03 132", "2026-05 660"]);

  // Documents that arrive once their month is paid.
  const paid = trading({ "2026-03": [2200, 0], "2026-04": [440, 0] });
  const march = vatForm("2026-03", 2200, "2026-04-16");
  const purchase = withVat(220, "2026-03-25", "passiva");
  // March really owed 2200 when it was paid. The purchase makes 220 of that too much, and April
  // falls from 440 to 220.
  expect(left(monthly, [...paid, purchase], march)).toEqual(["2026-04 220"]);
  // More sales work the other way: March is open again with just the new 1100, and April is
  // untouched.
  expect(left(monthly, [...paid, withVat(1100, "2026-03-26")], march)).toEqual(["2026-03 1100", "2026-04 440"]);
  // The only invoice of a month is refused once its VAT is paid. What was paid for documents kept elsewhere is none.
  const refused: Invoice = { ...withVat(220, "2026-03-10"), state: "scartata", sdiState: "scartata" };
  const april440 = withVat(440, "2026-04-10");
  const paid220 = vatForm("2026-03", 220, "2026-04-16");
  // The refused invoice no longer counts, but it proves that March was kept in this archive, so
  // the 220 paid are given back as credit.
  expect(left(monthly, [refused, april440], paid220)).toEqual(["2026-04 220"]);
  // With no trace of March in the archive the same payment may rest on documents kept elsewhere,
  // and no credit arises.
  expect(left(monthly, [april440], paid220)).toEqual(["2026-04 440"]);
  // A reversed movement without lines carries no VAT either. Its mere presence shows that the
  // month was kept here.
  const takenBack = {
    companyId: "alfa",
    origin: "spesa",
    date: "2026-03-10",
    reversedBy: "m2",
    lines: [],
  } as unknown as AccountingMovement;
  expect(
    companyVatPeriods(
      books({ companies: [monthly], invoices: [april440], cashLedgerDocuments: [paid220], movements: [takenBack] }),
      "alfa",
    ).find(({ period }) => period === "2026-04")?.toPay,
  ).toBe(220);

  // The advance of December.
  vi.setSystemTime("2027-01-10");
  const winter = trading({ "2026-11": [500, 0], "2026-12": [1320, 0] });
  const advance = vatForm("2026-12", 968, "2026-12-27");
  // The advance counts as a part payment of December: 1320 - 968 = 352. It doesn't touch November,
  // whose 500 were due earlier.
  expect(left(monthly, winter, advance)).toEqual(["2026-11 500", "2026-12 352"]);
  // A December without trade leaves it as credit.
  vi.setSystemTime("2027-02-10");
  const quiet = trading({ "2025-12": [1100, 0], "2027-01": [1320, 0] });
  // An advance is never explained by December's documents when there are none, yet it isn't lost:
  // January owes 1320 - 968 = 352. The first form closes December 2025, which would otherwise stay
  // open.
  expect(left(monthly, quiet, vatForm("2025-12", 1100, "2026-01-16"), advance)).toEqual(["2027-01 352"]);
});

test("until December's VAT is due it says what purchases take off that were entered in January", () => {
  // Both purchases have the same cycle and date and would share an id, so createdAt serves as the
  // id.
  const entered = (createdAt: string, vat: number) => ({
    ...withVat(vat, "2026-12-10", "passiva"),
    id: createdAt,
    createdAt,
  });
  // 660 - 44 - 110 = 506, whichever day is asked about: the day of entry doesn't change the
  // amount.
  const invoices = [withVat(660, "2026-12-10"), entered("2026-12-30", 44), entered("2027-01-05", 110)];
  const said = (day: string) => {
    vi.setSystemTime(day);
    const december = companyVatPeriods(books({ companies: [monthly], invoices }), "alfa").find(
      ({ period }) => period === "2026-12",
    );
    return [december?.toPay, december?.enteredInNewYear];
  };
  expect(said("2026-12-31")).toEqual([506, undefined]);
  // The hint names only the 110 entered on 5 January; the 44 were entered before the year ended.
  expect(said("2027-01-18")).toEqual([506, 110]);
  // 18 January is December's due day, so one day later the hint is gone while the amount stays.
  expect(said("2027-01-19")).toEqual([506, undefined]);
});

test("a year of a monthly client", () => {
  // On 20 January the last of these periods, December, is due as well, so no month is left out for
  // being too recent.
  vi.setSystemTime("2026-01-20");
  const invoices = trading({
    "2025-01": [2200, 1100],
    "2025-02": [440, 1320],
    "2025-03": [1760, 660],
    "2025-04": [1100, 0],
    "2025-05": [660, 220],
    "2025-06": [880, 0],
    "2025-08": [0, 220],
    "2025-09": [440, 0],
    "2025-10": [1100, 0],
    "2025-11": [1320, 0],
    "2025-12": [2200, 0],
  });
  const forms = [
    vatForm("2025-01", 1100, "2025-02-17"),
    vatForm("2025-03", 220, "2025-04-16"),
    vatForm("2025-04", 500, "2025-05-16"),
    vatForm("2025-05", 500, "2025-06-16"),
    vatForm("2025-06", 820, "2025-07-16"),
    vatForm("2025-10", 1100, "2025-11-17"),
    vatForm("2025-12", 968, "2025-12-29"),
  ];
  // February ends with a credit of 880, so March owes 1100 - 880 = 220. August adds 220 of credit,
  // which halves September's 440. April's shortfall of 600 stays with April and isn't carried into
  // May.
  expect(accountOf(monthly, invoices, forms)).toEqual({
    "2025-01": "1100 -0 paid 1100 left 0",
    "2025-03": "220 -880 paid 220 left 0",
    "2025-04": "1100 -0 paid 500 left 600",
    // 60 too much: June owes so much less.
    "2025-05": "440 -0 paid 500 left 0",
    "2025-06": "820 -60 paid 820 left 0",
    "2025-09": "220 -220 paid 0 left 220",
    "2025-10": "1100 -0 paid 1100 left 0",
    "2025-11": "1320 -0 paid 0 left 1320",
    "2025-12": "2200 -0 paid 968 left 1232",
  });
});

test("a year of a quarterly client, who pays 1 % more on what is left after credit and advance", () => {
  vi.setSystemTime("2026-02-20");
  const invoices = trading({
    "2025-02": [2200, 880],
    "2025-05": [440, 660],
    "2025-09": [1100, 220],
    "2025-11": [1320, 110],
  });
  // The surcharge of 13.2 is the 1 % on 1320, included in the 1333.2. Only the remaining 1320
  // count as VAT paid.
  const forms = [
    vatForm("2025-03", 1333.2, "2025-05-16", { surcharge: 13.2 }),
    vatForm("2025-09", 300, "2025-11-17"),
    vatForm("2025-12", 500, "2025-12-29"),
  ];
  // The third quarter owes 880 - 220 = 660, with 1 % 666.6. In the fourth the 500 paid in advance
  // come off first: (1210 - 500) * 1.01 = 717.1, and with the advance 1217.1.
  expect(accountOf(quarterly, invoices, forms)).toEqual({
    "2025-03": "1333.2 -0 paid 1333.2 left 0",
    "2025-09": "666.6 -220 paid 300 left 366.6",
    "2025-12": "1217.1 -0 paid 500 left 717.1",
  });
  // What came to light once the quarter was paid is credit; the interest that was paid on it is none.
  const late = withVat(100, "2025-03-20", "passiva");
  // The late purchase lowers the first quarter from 1320 to 1220, so 100 join the 220 of credit.
  // The third quarter then owes (880 - 320) * 1.01 = 565.6.
  expect(accountOf(quarterly, [...invoices, late], forms.slice(0, 1))["2025-09"]).toBe("565.6 -320 paid 0 left 565.6");
});

test("a late payment counts without penalty and interest, and never for another tax of the same period and total", () => {
  const invoices = trading({ "2026-03": [500, 0] });
  const form = (parts: Partial<F24Form>) => paidForm(506.91, "2026-05-08", parts);
  const paid = "500 -0 paid 500 left 0";
  const unpaid = "500 -0 paid 0 left 500";
  // The form's own surcharge is taken off its total, 506.91 - 6.91 = 500, which is exactly March's
  // VAT.
  const march = { pays: { tax: "iva", period: "2026-03" }, surcharge: 6.91 };
  expect(accountOf(monthly, invoices, [form(march)])).toEqual({ "2026-03": paid });
  const others = [
    { tax: "ritenute", period: "2026-03" },
    { tax: "altro", period: "2026-03" },
  ];
  for (const pays of others) {
    // The description names March's VAT on purpose: what the field pays says must prevail over the
    // text.
    const described = form({ pays, surcharge: 6.91, description: "F24 IVA 2026-03" });
    expect(accountOf(monthly, invoices, [described]), pays.tax).toEqual({ "2026-03": unpaid });
  }
});

test("a form of an older archive pays the period written into it, else the one of its very amount, else none", () => {
  vi.setSystemTime("2026-06-20");
  const spring = trading({ "2026-03": [132, 0], "2026-04": [440, 0], "2026-05": [660, 0] });
  // The table mixes forms that can be matched with others that only seem to fit. The 440 of 16
  // April equal April's VAT, but on that day April wasn't over.
  const cases: [total: number, date: string, parts: Partial<F24Form>, pays: string | undefined][] = [
    [100, "2026-06-16", { description: "F24 IVA 2026-05" }, "2026-05"],
    [132, "2026-06-09", { description: "F24 IVA marzo 2026" }, "2026-03"],
    [500, "2026-06-16", { description: "Saldo IVA annuale 2025" }, undefined],
    [440, "2026-05-18", { category: "F24 ritenute" }, undefined],
    [440, "2026-05-18", { accountCode: "270.001" }, undefined],
    [440, "2026-04-16", {}, undefined],
    [440, "2026-05-18", { paymentStatus: "non_pagato" }, undefined],
  ];
  for (const [total, date, parts, pays] of cases) {
    const account = Object.entries(accountOf(monthly, spring, [paidForm(total, date, parts)]));
    // The blank after the zero matters: it keeps an amount that merely begins with 0 from being
    // taken for nothing paid.
    const paid = account.filter(([, line]) => !line.includes("paid 0 ")).map(([period]) => period);
    expect(paid, JSON.stringify([total, date, parts])).toEqual(pays ? [pays] : []);
  }
  // Of two open months of one amount it pays the one that was due on its day; on another day nobody can tell.
  const equal = trading({ "2026-03": [132, 0], "2026-04": [132, 0] });
  const [unpaid, paid] = ["132 -0 paid 0 left 132", "132 -0 paid 132 left 0"];
  // 18 May is April's due day, so the form belongs to April even though March is older and owes
  // the same.
  expect(Object.values(accountOf(monthly, equal, [paidForm(132, "2026-05-18")]))).toEqual([unpaid, paid]);
  // On 20 May neither month was due, so both stay open rather than one being picked.
  expect(Object.values(accountOf(monthly, equal, [paidForm(132, "2026-05-20")]))).toEqual([unpaid, unpaid]);
  // What it paid above the VAT that it names was for something else, and is no credit.
  const both = { pays: { tax: "iva", period: "2026-03" } };
  // The form pays 200 and March owes 132. The account shows 132 as paid, and April isn't reduced
  // by the other 68.
  expect(Object.values(accountOf(monthly, equal, [paidForm(200, "2026-04-16", both)]))).toEqual([paid, unpaid]);
  // Quarters were asked for without their 1 %, which is still due.
  const [, quarter] = Object.values(accountOf(quarterly, spring, [paidForm(132, "2026-05-18")]));
  // April and May together owe 1100, with 1 % 1111; nothing of the payment reaches them.
  expect(quarter).toBe("1111 -0 paid 0 left 1111");
  // March owes 132 * 1.01 = 133.32. The 132 still match the quarter by its amount without
  // interest, and 1.32 remain.
  expect(accountOf(quarterly, spring, [paidForm(132, "2026-05-18")])["2026-03"]).toBe("133.32 -0 paid 132 left 1.32");
});

test("an older form for a late payment pays the tax of its calculation, whose total it is", () => {
  // The total is always the tax and 6.91, so each calculation can be recognised by its form's
  // total.
  const late = (id: string | undefined, taxType: string, period: string, taxAmount = 500) => ({
    ...{ id: `late-${period}`, companyId: "alfa", linkedF24DocumentId: id, taxType, period },
    ...{ taxAmount, totalAmount: taxAmount + 6.91, dueDate: "2026-05-18" },
  });
  const forms = [paidForm(506.91, "2026-06-01"), paidForm(506.91, "2026-06-02"), paidForm(306.91, "2026-06-03")];
  // The first two calculations point at their forms by id, although both forms have the same
  // total. The third has no link and is found by its total, 300 + 6.91 = 306.91.
  const calculations = [
    late("f24-2026-06-01", "iva_periodica", "2026 Q1"),
    late("f24-2026-06-02", "ritenute", "2026-05"),
    late(undefined, "iva_periodica", "2026-05", 300),
  ];
  const data = books({
    companies: [quarterly],
    cashLedgerDocuments: [...forms, paidForm(77, "2026-06-04")],
    ravvedimentoCalculations: calculations as RavvedimentoCalculation[],
  });
  // The written period is brought to the form the accounts use: "2026 Q1" becomes 2026-03. The
  // form of 77 belongs to no calculation and is left without a tax or a surcharge.
  expect([...companyF24Rows(data, "alfa").values()].flat().map((row) => [taxKey(row), row.surcharge])).toEqual([
    ["iva 2026-03", 6.91],
    ["ritenute 2026-05", 6.91],
    ["iva 2026-03", 6.91],
    ["da-indicare", undefined],
  ]);
});

test("the flat rate owes no VAT of its own, and the credit of before doesn't outlive it", () => {
  const flat: Company = { ...monthly, accountingRegime: "forfettario" };
  // With the flat rate in force throughout, the ordinary sales and purchases of the year produce
  // no period at all.
  expect(periodsOf(flat, year)).toEqual([]);
  // until is the day on which the next regime takes over: ordinary before 2026, flat rate until
  // April, ordinary again since.
  const inBetween: Company = {
    ...monthly,
    accountingRegime: "ordinaria",
    earlierRegimes: [
      { accountingRegime: "ordinaria", until: "2026-01-01" },
      { accountingRegime: "forfettario", until: "2026-04-01" },
    ],
  };
  // The 2200 of December end with the change to the flat rate. April therefore owes its full 220,
  // where without the gap the credit would have covered part of the spring.
  expect(periodsOf(inBetween, year)).toEqual(["2025-12: 0 0 2200", "2026-04: 0 220 0", "2026-05: 0 0 0"]);
});

test("who leaves or begins the flat rate within a period liquidates it whole", () => {
  // April holds two zeros, for which trading creates no invoice.
  const spring = trading({ "2026-04": [0, 0], "2026-05": [220, 0], "2026-06": [100, 0] });
  const changed = (before: Company["accountingRegime"], now: Company["accountingRegime"]) => ({
    accountingRegime: now,
    earlierRegimes: [{ accountingRegime: before, until: "2026-05-10" }],
  });
  vi.setSystemTime("2026-07-01");
  // The change on 10 May falls inside both a quarter and a month. In each case the period that
  // contains it takes in all of its documents, so the quarter comes to 220 + 100 = 320.
  for (const [company, regimes, invoices, expected] of [
    [quarterly, changed("forfettario", "ordinaria"), spring, ["2026-06 320", "2026-09 0"]],
    [quarterly, changed("ordinaria", "forfettario"), trading({ "2026-04": [220, 0] }), ["2026-06 220"]],
    [monthly, changed("forfettario", "ordinaria"), spring, ["2026-05 220", "2026-06 100", "2026-07 0"]],
  ] as const) {
    const data = books({ companies: [{ ...company, ...regimes }], invoices: [...invoices] });
    // balance is the VAT before interest, hence 320 and not 323.2 for the quarterly client.
    expect(companyVatPeriods(data, "alfa").map(({ period, balance }) => `${period} ${balance}`)).toEqual(expected);
    const archive = keeping(data);
    const [period, balance] = expected[0]!.split(" ");
    // The stored liquidation is compared with the computed period, so that the two can't treat a
    // change of regime differently.
    expect(archive.change(generateVatLiquidation, { period: period! }).balance).toBe(Number(balance));
  }
});

test("the flat rate owes the VAT of purchases that bear none, by the 16th of the second month after the quarter", async () => {
  const companyId = "delta";
  const hosting = { id: "l1", description: "Server", quantity: 1, unitPrice: 600, vatRate: 22, accountCode: "610.001" };
  // A purchase on which the supplier charged no VAT: 132 are 22 % of 600, but amountDue is 600,
  // since the supplier is owed the price alone.
  const integrated = invoice({
    id: "hosting",
    companyId,
    cycle: "passiva",
    type: "TD17",
    customerId: "delta-fornitore",
    issueDate: "2026-05-12",
    lines: [hosting],
    ...{ imponibile: 600, imposta: 132, totale: 732, amountDue: 600 },
  });
  const firm = firmOn("2026-06-10");
  // Whatever rhythm is left from before: the flat rate knows one alone.
  const companies = firm.companies.map((one) => ({ ...one, ivaPeriodicity: "trimestrale" as const }));
  const app = application({ ...firm, companies, invoices: [integrated, ...firm.invoices] });
  await app.command("partner", "invoice.postAccounting", { invoiceId: "hosting" });
  // Collects the same debt from four places: the F24 list, the open taxes, the closing step of the
  // balance and the VAT registers.
  const due = async () => {
    const items = await app.ask("partner", "studio.f24Workflows", { companyId });
    const [tax] = (await app.ask("partner", "studio.openTaxes", { companyId })).filter(({ tax }) => tax === "iva");
    const { closingSteps } = await app.ask("partner", "balance.calculated", { companyId, year: 2026 });
    return [
      items.find(({ title }) => title === "F24 IVA 2026 Q2")?.amount,
      tax && [tax.left, tax.dueDate, tax.accountCode],
      closingSteps.find(({ id }) => id === "closing-vat")?.amount,
      (await app.ask("partner", "vat.registers", { companyId })).map(
        ({ vat, registerType }) => `${registerType} ${vat}`,
      ),
    ];
  };
  // The purchase appears in the register of sales, because here its VAT is owed and not deducted.
  expect(await due()).toEqual([132, [132, "2026-08-20", "260.003"], 132, ["vendite 132"]]);
  const pay = () =>
    app.command("partner", "cash.createDocument", {
      ...{ companyId, date: "2026-06-10", type: "f24", direction: "uscita", subjectName: "Agenzia delle Entrate" },
      ...{ category: "F24 IVA", description: "IVA", amount: 132, vatRate: 0, deductible: "da_verificare" },
      ...{
        accountCode: "260.003",
        paymentStatus: "pagato",
        paidAt: "2026-06-10",
        rows: [f24Row("iva 2026-06", 132, { accountCode: "260.003" })],
      },
    });
  await pay();
  // Paying empties the lists and the closing step, while the register keeps the entry: it records
  // documents, not debts.
  expect(await due()).toEqual([undefined, undefined, 0, ["vendite 132"]]);
  // Until the quarter is over more may come, which a second payment pays.
  await pay();
  // A copy of the first purchase under another id and in June, so that the quarter now owes 264.
  await app.store.mutate(({ invoices }) => void invoices.push({ ...integrated, id: "june", issueDate: "2026-06-05" }));
  await app.command("partner", "invoice.postAccounting", { invoiceId: "june" });
  // The two payments of 132 cover both purchases. The second was made before its document arrived
  // and still counts for the quarter.
  expect(await due()).toEqual([undefined, undefined, 0, ["vendite 132", "vendite 132"]]);
  await expect(app.command("partner", "vat.generateLiquidation", { companyId, period: "2026-05" })).rejects.toThrow(
    "Regime forfettario",
  );
});

test("the last quarter of the flat rate is due in February, as it knows no balance of the year", () => {
  const flat: Company = { ...monthly, accountingRegime: "forfettario" };
  const days = (company: Company) => ["2026-09", "2026-12"].map((period) => vatDueDate(company, period));
  // The third quarter falls on the same day for both kinds of client; only the fourth differs.
  expect(days(flat)).toEqual(["2026-11-16", "2027-02-16"]);
  expect(days(quarterly)).toEqual(["2026-11-16", "2027-03-16"]);
});

test("through a year with a credit and payments in parts, whoever names the VAT of a quarter names the same amount", async () => {
  const companyId = "beta";
  const machine = {
    id: "l1",
    description: "Pressa",
    quantity: 1,
    unitPrice: 4000,
    vatRate: 22,
    accountCode: "610.001",
  };
  // 22 % of 4000 is 880, more than two quarters of this client owe, so the credit reaches into the
  // third.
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
  type App = ReturnType<typeof application>;
  // Payments go through the real command, so bookkeeping and VAT account both learn of them. The
  // surcharge is the part of the amount that is interest and not VAT.
  const pay = (app: App, period: string, amount: number, paidAt: string, surcharge = 0) =>
    app.command("partner", "cash.createDocument", {
      companyId,
      date: paidAt,
      type: "f24",
      direction: "uscita",
      subjectName: "Agenzia delle Entrate",
      description: "Versamento tramite modello F24",
      category: "F24 tributi",
      amount,
      vatRate: 0,
      deductible: "da_verificare",
      accountCode: "260.001",
      paymentStatus: "pagato",
      paidAt,
      rows: [f24Row(`iva ${period}`, amount, { surcharge })],
    });
  /** `booked` is what the journal has come to by a road of its own, which knows no interest before it is paid. */
  const expectEverywhere = async (app: App, day: string, label: string, left: number, credit = 0, booked = left) => {
    const period = day.slice(0, 7);
    // A credit or a zero asks for no payment, so the places that propose one must have no entry
    // instead of an amount of 0.
    const toPay = left > 0 ? left : undefined;
    // The day given is the last of a quarter, so its month names the period and the last period in
    // the list must be that one.
    const vatPeriod = (await app.ask("partner", "vat.periods", { companyId })).at(-1);
    expect(vatPeriod, day).toMatchObject({ period, earlierCredit: credit, toPay: toPay ?? 0 });

    const deadlines = (await app.ask("partner", "studio.deadlines")).filter((one) => one.companyId === companyId);
    const titled = (title: string) => deadlines.find((deadline) => deadline.title === `${title} ${label}`)?.amount;
    const forms = await app.ask("partner", "studio.f24Workflows", { companyId });
    const form = forms.find(({ title }) => title === `F24 IVA ${label}`);
    const taxes = await app.ask("partner", "studio.openTaxes", { companyId });
    const tax = taxes.find(({ title }) => title === `F24 IVA ${label}`);
    const asked = [titled("F24 IVA"), form?.amount, tax?.left];
    // The deadline for the liquidation shows the balance even when it is a credit; the three
    // requests for payment exist only for a debt.
    expect([titled("Liquidazione IVA"), ...asked], day).toEqual([left, toPay, toPay, toPay]);

    const { items } = await app.ask("partner", "work.today", { companyId });
    const work = items.find(({ title }) => title === `Liquidazione IVA ${label} da controllare`);
    // The entry in the day's work isn't present on each of these days, so its amount is checked
    // just where it appears.
    if (work) expect(work.detail, day).toContain(`Saldo stimato ${formatEuro(left)} su `);
    expect((await app.ask("partner", "dashboard.get", { companyId })).vatPayable, day).toBe(left);
    const { report } = await app.command("partner", "studio.exportClientReport", { companyId, period });
    expect(report.metrics.vatBalance, day).toBe(left);

    await app.command("partner", "vat.generateLiquidation", { companyId, period });
    const tasks = await app.command("partner", "studio.generateClosureChecklist", { companyId, period });
    const payment = tasks.find(({ area }) => area === "f24")?.detail;
    // Two different reasons for owing nothing: either the period has been paid, or there was no
    // debt to begin with.
    const settled = vatPeriod!.isPaid ? "IVA del periodo versata" : "Nessun debito IVA";
    expect(payment, day).toContain(toPay ? `a debito ${formatEuro(toPay)}: ` : settled);

    const { issues } = await app.ask("partner", "audit.report", { companyId });
    const unpaid = issues.find(({ title }) => title === "F24 IVA non collegato")?.detail ?? "";
    // The comparison works both ways: the warning must be there with the right amount for a debt,
    // and must be missing otherwise.
    expect(unpaid.includes(`con debito ${formatEuro(left)} senza F24`), day).toBe(left > 0);

    const { closingSteps } = await app.ask("partner", "balance.calculated", { companyId, year: 2026 });
    const step = closingSteps.find(({ id }) => id === "closing-vat")!;
    // The closing step books the amount without interest but mentions in its text the one to be
    // paid.
    expect([step.amount, step.detail.includes(formatEuro(left))], day).toEqual([booked, true]);
  };

  // Each quarter owes 396 euro, the first of them less the 880 of the machine. What is left bears 1 %.
  const quarters: [day: string, label: string, left: number, credit: number, booked: number][] = [
    ["2026-03-31", "2026 Q1", -484, 0, -484],
    ["2026-06-30", "2026 Q2", -88, 396, -88],
    ["2026-09-30", "2026 Q3", 311.08, 88, 308],
    ["2026-12-31", "2026 Q4", 399.96, 0, 396],
  ];
  // 396 - 880 = -484, then 396 - 484 = -88, then 396 - 88 = 308, with 1 % 311.08. The fourth
  // quarter has no credit left and owes 399.96. The fourth number of a row is the credit taken off
  // in that quarter.
  for (const [day, label, left, credit, booked] of quarters) {
    // Each quarter starts from a fresh firm and application, so nothing that one round has booked
    // reaches the next.
    const firm = firmOn(day);
    const app = application({ ...firm, invoices: [bought, ...firm.invoices] });
    await app.command("partner", "invoice.postAccounting", { invoiceId: "press" });
    // The third quarter has to be settled before the fourth is checked. Of the 311.08, 3.08 are
    // interest.
    if (day > "2026-11-16") await pay(app, "2026-09", 311.08, "2026-11-16", 3.08);
    await expectEverywhere(app, day, label, left, credit, booked);
    // Only the run of the last quarter goes on to the payments in parts; the text 2026-12-31 isn't
    // smaller than its own beginning 2026-12.
    if (day < "2026-12") continue;
    // The advance bears none: (396 - 296) * 1.01. Then a part, the rest, and 50 too much.
    await pay(app, "2026-12", 296, "2026-12-28");
    await expectEverywhere(app, day, label, 101, 0, 100);
    await pay(app, "2026-12", 60, "2026-12-31");
    // 100 - 60 = 40 of VAT, with 1 % 40.4, while the journal knows just the 40.
    await expectEverywhere(app, day, label, 40.4, 0, 40);
    await pay(app, "2026-12", 40.4, "2026-12-31", 0.4);
    await expectEverywhere(app, day, label, 0);
    await pay(app, "2026-12", 50, "2026-12-31");
    // Whatever is paid once nothing is owed turns into a credit of the same quarter, seen as -50
    // everywhere.
    await expectEverywhere(app, day, label, -50);
  }
});

test("the advance of December can be paid before its first invoice is written", async () => {
  const offered = async (day: string, companyId: string) => {
    const firm = firmOn(day);
    // Leaves out the invoices of the last quarter; the text comparison keeps all dates before
    // October.
    const invoices = firm.invoices.filter(({ issueDate }) => issueDate < "2026-10");
    const taxes = await application({ ...firm, invoices }).ask("partner", "studio.openTaxes", { companyId });
    return taxes
      .filter(({ tax, period }) => tax === "iva" && period === "2026-12")
      .map(({ title, left }) => [title, left]);
  };
  expect(await offered("2026-11-30", "beta")).toEqual([]);
  // The amount is undefined: the advance is offered, but how much to pay can't be said yet.
  expect(await offered("2026-12-27", "alfa")).toEqual([["Acconto IVA 2026-12", undefined]]);
  expect(await offered("2026-12-27", "beta")).toEqual([["Acconto IVA 2026 Q4", undefined]]);
  // The flat rate knows no December advance, so this client is offered none.
  expect(await offered("2026-12-27", "delta")).toEqual([]);
  // 27 December is a Sunday.
  expect(await offered("2026-12-28", "alfa")).toHaveLength(1);
  // The offer lasts through Monday the 28th, on which the advance falls due, and ends the day
  // after.
  expect(await offered("2026-12-29", "alfa")).toEqual([]);
});

test("the advance of December is what is due first, by what last December came to, until it is paid", () => {
  vi.setSystemTime("2026-12-10");
  const due = (last: number, ...forms: F24Form[]) => {
    const invoices = trading({ "2025-12": [last, 0], "2026-12": [2500, 0] });
    const data = books({ companies: [monthly], invoices, cashLedgerDocuments: forms });
    // The cast to a single element holds only if December has one account at a time, either the
    // advance or the balance.
    const [{ title, left, dueDate }] = companyTaxes(data, "alfa").filter(
      ({ tax, period }) => tax === "iva" && period === "2026-12",
    ) as [TaxAccount];
    const asked = companyDeadlines(data, "alfa").filter(({ type, period }) => type === "f24" && period === "2026-12");
    // toMatchObject on a list also compares its length, so exactly one deadline for December must
    // exist, with the same title, amount and day.
    expect(asked).toMatchObject([{ title, amount: left, dueDate }]);
    return `${title}: ${left} by ${dueDate}`;
  };
  // 88 % of last December's 2000 are 1760; this December's 2500 play no part yet.
  expect(due(2000)).toBe("Acconto IVA 2026-12: 1760 by 2026-12-28");
  // With the advance paid in full the account turns to the balance: 2500 - 1760 = 740.
  expect(due(2000, vatForm("2026-12", 1760, "2026-12-10"))).toBe("F24 IVA 2026-12: 740 by 2027-01-18");
  // What is left of it stays asked for, also once its day is over.
  expect(due(220, vatForm("2026-12", 100, "2026-12-10"))).toBe("Acconto IVA 2026-12: 93.6 by 2026-12-28");
  vi.setSystemTime("2026-12-30");
  expect(due(2000)).toBe("Acconto IVA 2026-12: 1760 by 2026-12-28");
  vi.setSystemTime("2026-12-10");
  // Below 103.29 euro there is none.
  expect(due(110)).toBe("F24 IVA 2026-12: 2500 by 2027-01-18");
});

test("whoever is in credit in December reads that the advance may not be owed", () => {
  vi.setSystemTime("2026-12-15");
  const detailWith = (november: number) => {
    const invoices = trading({ "2025-12": [2000, 0], "2026-11": [0, november], "2026-12": [500, 0] });
    const asked = companyDeadlines(books({ companies: [monthly], invoices }), "alfa");
    return asked.find(({ title }) => title === "Acconto IVA 2026-12")!.detail;
  };
  // November's credit of 1600 less December's 500 leaves 1100 in credit.
  expect(detailWith(1600)).toContain(`a credito di ${formatEuro(1100)}: se resta cosi, l'acconto non e dovuto.`);
  // With 400 of credit December still owes 100, so the hint must not appear.
  expect(detailWith(400)).not.toContain("a credito");
});

test("New Year takes no VAT away from the client of an older archive, whoever signs in first", async () => {
  vi.setSystemTime("2027-01-04");
  // Takes clientSince out of the object altogether, as an archive that never knew the field would
  // have it.
  const { clientSince: _unknown, ...older } = monthly;
  const app = application({ companies: [older], invoices: [withVat(440, "2026-05-10")] });
  const owed = () => companyVatPeriods(app.data, "alfa").find(({ period }) => period === "2026-05")?.toPay;
  expect(owed()).toBe(440);
  // This user may manage security and nothing is said of cash: the completion mustn't depend on
  // who comes first.
  await completeArchive(app.services, { ...partner, companyIds: ["alfa"], permissionCodes: ["security:manage"] });
  // The start is set at the beginning of the year of the archive's document. With the day of this
  // first sign-in instead, May's VAT would fall into the time before the firm and disappear.
  expect(app.data.companies[0]!.createdAt).toBe("2026-01-01");
  expect(owed()).toBe(440);
});

test("an advance that was left out stays late once its year is over", () => {
  // The helper below reads this variable on each call, so the later assignment changes the client
  // for the last check.
  let company = monthly;
  const missed = (december: number, ...forms: F24Form[]) => {
    const invoices = trading({ "2025-12": [2000, 0], "2026-12": [december, 0] });
    const data = books({ companies: [company], invoices, cashLedgerDocuments: forms });
    const { detail } = companyDeadlines(data, "alfa").find(({ title }) => title === "F24 IVA 2026-12")!;
    // Returns just the amount from the sentence, or undefined if there is no such sentence. \s
    // also matches a no-break space before the euro sign.
    return /Acconto non versato (\S+)\s€: sanzione e interessi decorrono dal 28\/12\/2026/.exec(detail)?.[1];
  };
  vi.setSystemTime("2027-01-05");
  expect(missed(2500)).toBe("1.760,00");
  // 1760 were due and 1000 paid, so the warning names the missing 760.
  expect(missed(2500, vatForm("2026-12", 1000, "2026-12-28"))).toBe("760,00");
  expect(missed(2500, vatForm("2026-12", 1760, "2026-12-28"))).toBeUndefined();
  // 88 % of what December came to would have done.
  expect(missed(1000)).toBe("880,00");
  // 88 % of 110 are 96.8, too little for an advance to have been owed.
  expect(missed(110)).toBeUndefined();
  // It was due before the firm took the client on.
  company = { ...monthly, clientSince: "2027-01-01" };
  expect(missed(2500)).toBeUndefined();
});
