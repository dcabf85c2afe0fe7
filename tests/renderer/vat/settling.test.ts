/*
 * Walks through settling VAT in the page, against an application that holds the invoices given by
 * each test. `openVat` starts it with those records and signs a user in, `chooseMarch` goes to
 * March 2026, and `figure` reads what the page shows, while `app.data` tells what was stored. The
 * amounts follow from `sales` and, in two tests, from a purchase in February that gives a credit.
 * The date is set to 24 December 2026 throughout, and what counts as late depends on it.
 */
import type { Page } from "playwright-core";
import { beforeAll, expect, test, vi } from "vitest";
import type { Company, Snapshot } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { application, office, realCompany } from "../../support/requests";
import { choice, field, figure, paysTax, press, submit } from "../../support/steps";

beforeAll(() => {
  // Only `Date` is faked, so waiting for the page still takes real time. The day lies after 16
  // December, when even April's small amount has fallen due. Vitest runs the returned function
  // after the last test.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-12-24T09:00:00Z") });
  return () => vi.useRealTimers();
});

const openPage = pageOpener();
const [company, otherCompany] = office().companies as [Company, Company];
const companyId = company.id;

async function openVat(parts: Partial<Snapshot>, user = "accountant") {
  // `parts` comes last, so records given by a test take the place of the defaults, the users
  // included.
  const app = application({ users: await people(), ...parts });
  const page = await openPage(app);
  await signInAs(page, user);
  return { app, page };
}

/** 220,00 euro of VAT in March, and 22,00 in April. */
const sales = [
  invoice({ companyId }),
  invoice({
    id: "f2",
    companyId,
    issueDate: "2026-04-10",
    lines: [{ id: "l2", description: "Ricambi", quantity: 1, unitPrice: 100, vatRate: 22 }],
  }),
];

async function chooseMarch(page: Page): Promise<void> {
  await press(page, "IVA e scadenze fiscali");
  await choice(page, "Anno").selectOption("2026");
  await choice(page, "Mese").selectOption("3");
}

test("a month's VAT is calculated, closed once its invoices are posted, and opened again for a reason", async () => {
  const { app, page } = await openVat({ invoices: sales });
  await chooseMarch(page);
  expect(await page.locator(".totals").textContent()).toContain(formatEuro(220));
  // What is due doesn't follow the register that is looked at.
  await choice(page, "Registro").selectOption("acquisti_italia");
  await page.getByText("Nessuna riga IVA nel periodo").waitFor();
  expect(await figure(page, "Liquidazione IVA 03/2026")).toBe(`${formatEuro(220)} - 16/4/2026`);

  await page.getByRole("tab", { name: "Liquidazione IVA" }).click();
  await press(page, "Calcola liquidazione");
  await press(page, "Chiudi periodo");
  await submit(page, "Chiudi periodo");
  // Of the two sales only `f1` is of March, and it isn't posted yet, so closing is refused with a
  // count of one.
  await page.getByText("Periodo non chiudibile: 1 fattura").waitFor();
  // Posted in the application directly, past the page, which must then manage to close the period
  // without a reload.
  await app.command("accountant", "invoice.postAccounting", { invoiceId: "f1" });
  await press(page, "Chiudi periodo");
  await submit(page, "Chiudi periodo");
  await press(page, "Riapri periodo");
  // Backing out of the dialog must change nothing: the period is still `chiusa` below.
  await submit(page, "Annulla");
  expect(app.data.vatLiquidations).toMatchObject([{ period: "2026-03", balance: 220, status: "chiusa" }]);

  await press(page, "Riapri periodo");
  await page.getByLabel("Motivazione").fill("Fattura arrivata tardi");
  await submit(page, "Riapri periodo");
  await page.getByText(/^Riaperto .* da Utente accountant: Fattura arrivata tardi/).waitFor();
  expect(app.data.vatLiquidations).toMatchObject([{ status: "calcolata" }]);

  // Late until its F24 is paid, which is entered with the keyboard alone.
  await page.getByText("attenzione", { exact: true }).waitFor();
  await press(page, "Nuovo F24");
  // March was due on 16 April, so by the clock the new form is late and names the cost of that. A
  // payment dated on the due day then settles it.
  await page.getByText(/il ravvedimento costa [\d,.]+\s€ di sanzione e interessi/).waitFor();
  await choice(page, "Cosa vuoi fare?").selectOption("paid");
  await field(page, "Data").fill("2026-04-16");
  await page.keyboard.press("Control+Enter");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await press(page, "IVA e scadenze fiscali");
  expect(await figure(page, "Liquidazione IVA 03/2026")).toBe("versata - 16/4/2026");
  await page.getByRole("tab", { name: "Registri IVA" }).click();
  await choice(page, "Mese").selectOption("4");
  // So little may wait until December, that of a quarter until November.
  await expect.poll(() => figure(page, "Liquidazione IVA 04/2026")).toBe(`${formatEuro(22)} - 16/12/2026`);
  // A later month without VAT isn't told to be in order before that.
  await choice(page, "Mese").selectOption("5");
  await page.getByText("IVA 04/2026 da versare", { exact: true }).waitFor();
});

test("a liquidation says that an invoice of its period came or went since", async () => {
  // Both liquidations are closed, but April's 22 came from an invoice that is now `scartata`.
  // April therefore no longer matches its invoices and asks to be calculated again, while March
  // still does and stays as it is.
  const liquidation = { companyId, purchaseVat: 0, status: "chiusa" as const, generatedAt: "2026-05-02T08:00:00.000Z" };
  const { page } = await openVat({
    invoices: [sales[0]!, { ...sales[1]!, state: "scartata", sdiState: "scartata" }],
    vatLiquidations: [
      { ...liquidation, id: "april", period: "2026-04", salesVat: 22, balance: 22 },
      { ...liquidation, id: "march", period: "2026-03", salesVat: 220, balance: 220 },
    ],
  });
  await press(page, "IVA e scadenze fiscali");
  await page.getByRole("tab", { name: "Liquidazione IVA" }).click();
  await page.getByRole("row", { name: /riapri e ricalcola.* cambiata/ }).waitFor();
  await page.getByRole("row", { name: /220,00.* chiusa/ }).waitFor();
});

test("an F24 form takes the credit of earlier periods off, and less of it where some was used elsewhere", async () => {
  // 400 at 22 % is 88 of credit from February, which leaves 220 - 88 = 132 to pay for March.
  const line = { id: "l3", description: "Trapano", quantity: 1, unitPrice: 400, vatRate: 22 };
  const bought = invoice({ id: "f3", companyId, cycle: "passiva", issueDate: "2026-02-10", lines: [line] });
  const { app, page } = await openVat({ invoices: [...sales, bought] });
  await chooseMarch(page);
  expect(await figure(page, "Liquidazione IVA 03/2026")).toBe(`${formatEuro(132)} - 16/4/2026`);
  await press(page, "Nuovo F24");
  const amount = field(page, "Imponibile/importo");
  expect(await amount.inputValue()).toBe("132,00");
  await page.getByText(`Credito periodi precedenti ${formatEuro(88)} gia detratto`).waitFor();
  // Paying 200 instead of 132 means that only 220 - 200 = 20 of the credit is used, so 88 - 20 =
  // 68 stays for the next period.
  await paysTax(page, /^F24 IVA 2026-03/, "200");
  await page.getByText(`Il credito IVA di ${formatEuro(68)} resta per il prossimo periodo`).waitFor();
  await press(page, "Salva e sincronizza");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  expect(app.data.cashLedgerDocuments).toMatchObject([
    { description: "F24 IVA 2026-03", total: 200, rows: [{ tax: "iva", period: "2026-03", amount: 200 }] },
  ]);
});

test("the owner says how much VAT credit there was before, and can correct it", async () => {
  const line = { id: "l3", description: "Trapano", quantity: 1, unitPrice: 1000, vatRate: 22 };
  const bought = invoice({ id: "f3", companyId, cycle: "passiva", issueDate: "2026-02-10", lines: [line] });
  // The purchase of February is worth 1,000 at 22 % = 220 of credit, but it lies before
  // `clientSince`. So that credit is only proposed, and March owes its full 220 until the owner
  // confirms it.
  const taken = { ...realCompany(), clientSince: "2026-04-01", openingVatCredits: [] };
  const { page } = await openVat({ companies: [taken, otherCompany], invoices: [...sales, bought] }, "admin");
  await chooseMarch(page);
  const march = () => figure(page, "Liquidazione IVA 03/2026");
  expect(await march()).toBe(`${formatEuro(220)} - 16/4/2026`);
  expect(await figure(page, "Credito IVA iniziale")).toBe(`${formatEuro(220)} da confermare`);
  await press(page, /^Credito IVA iniziale/);
  expect(await field(page, "Credito in euro").inputValue()).toBe("220,00");
  await submit(page, "Conferma");
  // Once confirmed, 220 of credit against 220 of VAT leaves nothing to pay.
  await expect.poll(march).toBe("credito - 16/4/2026");

  await page.getByRole("tab", { name: "Liquidazione IVA" }).click();
  await press(page, `Credito iniziale ${formatEuro(220)}`);
  await page.getByText(/confermato da Utente admin il/).waitFor();
  await field(page, "Credito in euro").fill("50,50");
  await submit(page, "Conferma");
  // The correction replaces the 220 instead of adding to it: 220 - 50.50 = 169.50.
  await expect.poll(march).toBe(`${formatEuro(169.5)} - 16/4/2026`);
  // What only the books' keepers may do isn't offered to him.
  expect(await page.getByRole("button", { name: "Calcola liquidazione" }).count()).toBe(0);
});

test("the days that registers are shown for can be typed", async () => {
  const { page } = await openVat({ invoices: sales });
  await press(page, "IVA e scadenze fiscali");
  await choice(page, "Periodo").selectOption("custom");
  // Day and month are the same number in both dates, so the digits fit whichever of the two the
  // browser's field asks for first.
  for (const [label, digits] of [
    ["Dal", "04042026"],
    ["Al", "05052026"],
  ] as const) {
    await page.getByLabel(label, { exact: true }).focus();
    // Keys go in one by one, where `fill` would set the value at once, so a redraw that took the
    // focus away between two digits would be noticed.
    await page.keyboard.type(digits, { delay: 20 });
  }
  await page.getByText(/^Movimenti IVA 4\/4\/2026 - 5\/5\/2026/).waitFor();
  // Of the two sales only that of 10 April lies between these days.
  expect(await page.locator(".totals").textContent()).toContain(formatEuro(22));
});

test("a quarterly company settles the quarter of the chosen month, and no other company's VAT", async () => {
  // Belongs to the other company, which this user can work for as well, and must not enter the
  // sums below.
  const foreign = invoice({ id: "f3", companyId: otherCompany.id });
  const companies: Company[] = [{ ...company, ivaPeriodicity: "trimestrale" }, otherCompany];
  const { app, page } = await openVat({ companies, invoices: [...sales, foreign] }, "platform");
  await chooseMarch(page);
  // The quarter costs 1 % more: 220 becomes 222.20 and, further down, 22 becomes 22.22. It falls
  // due on Monday 18 May because the 16th is a Saturday.
  expect(await figure(page, "Liquidazione IVA 2026 Q1")).toBe(`${formatEuro(222.2)} - 18/5/2026`);
  await page.getByRole("tab", { name: "Liquidazione IVA" }).click();
  await choice(page, "Periodo").selectOption("2026 Q2");
  expect(await figure(page, "Liquidazione IVA 2026 Q2")).toBe(`${formatEuro(22.22)} - 16/11/2026`);
  await press(page, "Calcola liquidazione");
  await page.getByRole("cell", { name: "2026 Q2" }).waitFor();
  // The record is kept under the first month of the quarter, and its balance is the 22 before the
  // 1 % is added.
  expect(app.data.vatLiquidations).toMatchObject([{ companyId, period: "2026-04", balance: 22 }]);
});
