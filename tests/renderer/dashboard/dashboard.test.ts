/*
 * Checks the accountant's and administrator's dashboard: the plan of proposed work, the urgent
 * items, and the figures for revenue, costs and VAT. Each test fills an application with invoices
 * and companies, signs in and compares what the page shows with amounts that can be worked out
 * from that data. The clock stands at 10 December 2026 throughout, which decides what the last
 * month is, which VAT payment comes next and what is overdue. Several tests also leave the
 * dashboard, to see that its links lead to the right place or that choices made elsewhere don't
 * change it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { calculateTotals } from "../../../shared/amounts";
import type { ManagementItem } from "../../../shared/contracts";
import { todayUtc } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { invoice } from "../../support/books";
import { companiesInUse, pageOpener, people, signInAs } from "../../support/page";
import { application, office, rossi } from "../../support/requests";
import { figure, press } from "../../support/steps";

const openPage = pageOpener();

// Only Date is replaced, so the polling and waiting in these tests still run on real time.
beforeEach(() => vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-12-10T09:00:00.000Z") }));
afterEach(() => vi.useRealTimers());

test("a proposal speaks of one company and becomes one card, however often it is approved", async () => {
  const { companies } = office();
  const ids = companies.map(({ id }) => id);
  const users = await people({ accountant: { companyIds: ids } });
  // Each company gets one delivered sale, which calls for a proposal, and one purchase. With the
  // index in the ids no two invoices share one.
  const invoices = ids.flatMap((companyId, index) => [
    invoice({ id: `sale-${index}`, companyId, sdiState: "consegnata", state: "consegnata" }),
    invoice({ id: `purchase-${index}`, companyId, cycle: "passiva" }),
  ]);
  const complete = companies.map((company) => ({ ...company, demoEnvironment: true, setupCompleted: true }));
  const app = application({ users, invoices, companies: complete, kanbanCards: [], movements: [] });
  const page = await openPage(app);
  await signInAs(page, "accountant");

  const plan = page.getByRole("list", { name: "Piano operativo verificabile" });
  const proposals = plan.getByRole("listitem").filter({ hasText: "Registra fatture consegnate" });
  // Comparing whole arrays also fixes the number and the order: one proposal for each company,
  // with its own name and a count of 1 rather than a total over both.
  expect(await proposals.allTextContents()).toEqual(
    companies.map(({ ragioneSociale }) => expect.stringContaining(`${ragioneSociale}: 1 fattura consegnata`)),
  );
  // The double click tries to approve twice; the check of the stored cards below is where a second
  // approval would show.
  await proposals.first().getByRole("button", { name: "Approva attivita" }).dblclick();
  // It stays where its user has just clicked; on his next visit what waits for a decision stands on top.
  await proposals.first().getByText("Approvata").waitFor();
  await page.getByText("Attivita approvata e tracciata nella bacheca.").waitFor();

  // toMatchObject wants arrays of equal length, so a second card would fail here. The company id
  // in the tag tells this proposal from the same one for the other company.
  expect(app.data.kanbanCards).toMatchObject([
    {
      companyId: ids[0],
      title: "Autopilota - Registra fatture consegnate",
      assignee: "contabile",
      priority: "critical",
      tags: ["autopilota", `autopilota:${ids[0]}:delivered-unregistered`, "verifica-professionale"],
    },
  ]);
  // Going to another view and back makes up the next visit: the approved proposal, first until
  // now, has to be found last.
  await press(page, "Attivita da fare");
  await press(page, "Torna alla pagina precedente");
  await proposals.last().getByText("Approvata").waitFor();
});

test("what is urgent leads to the work itself", async () => {
  const companies = companiesInUse();
  const rejected = invoice({ id: "lost", companyId: companies[0]!.id, sdiState: "scartata", state: "scartata" });
  const page = await openPage(application({ users: await people(), companies, invoices: [rejected] }));
  await signInAs(page, "accountant");
  // The count is part of the button's name, so this click also checks that the one rejected
  // invoice is counted.
  await page.getByRole("button", { name: "Priorita alte 1" }).click();
  await expect.poll(() => figure(page, "Priorita alte")).toBe("1");
  await page
    .getByRole("row", { name: /SDI da correggere/ })
    .getByRole("button")
    .click();
  await page.getByRole("heading", { name: "Fatture da verificare" }).waitFor();
});

test("what companies lack is counted over all of them, and leaves room for the rest of the plan", async () => {
  // The companies are copies of one template with ids c0 to c5. All but c0 have an empty VAT
  // number, so five of them have data to complete.
  const template = office().companies[0]!;
  // Of six companies the first alone is complete and has purchases.
  const companies = Array.from({ length: 6 }, (_, index) => ({
    ...template,
    id: `c${index}`,
    ragioneSociale: `Azienda ${index} S.r.l.`,
    ...(index === 0 ? { demoEnvironment: true, setupCompleted: true } : { partitaIva: "" }),
  }));
  const sale = { sdiState: "consegnata", state: "consegnata" } as const;
  // One purchase for c0 and a sale for each of the six. The purchase is marked as delivered too,
  // yet the expected count further down is 6 and not 7, as only sales count there.
  const invoices = [
    invoice({ ...sale, id: "bought", companyId: "c0", cycle: "passiva" }),
    ...companies.map(({ id: companyId }) => invoice({ ...sale, id: `sold-${companyId}`, companyId })),
  ];
  const users = await people({ accountant: { companyIds: companies.map(({ id }) => id) } });
  const page = await openPage(application({ companies, users, invoices, movements: [] }));
  await signInAs(page, "accountant");
  const plan = page.getByRole("list", { name: "Piano operativo verificabile" }).getByRole("listitem");
  // Five companies lack data, but that kind may take only the first place here; listed one by one
  // they would push the other two kinds out of the first three.
  const kinds = ["Completa dati azienda", "Registra fatture consegnate", "Carica fatture passive"];
  for (const [place, kind] of kinds.entries()) expect(await plan.nth(place).textContent()).toContain(kind);

  await press(page, "Apri centro operativo");
  const today = page.getByRole("list", { name: "Azioni da fare oggi" });
  await today.getByText("6 fatture consegnate non ancora registrate").waitFor();
  await today.getByText("Non risultano XML passivi caricati per 5 aziende.").waitFor();
  // The name may occur more than once in the dialog, and waitFor refuses a locator that matches
  // several elements, hence first().
  await page.getByRole("dialog").getByText("Azienda 1 S.r.l.").first().waitFor();
  await today.getByRole("button", { name: "Vai a fatture" }).click();
  await page.getByRole("heading", { name: "Fatture da verificare" }).waitFor();
});

test("the diagnosis tells one revenue, that of this year, whichever was chosen elsewhere", async () => {
  const companies = companiesInUse();
  const companyId = companies[0]!.id;
  // Taken from the faked clock, so this is 2026 and the item called "before" falls in 2025.
  const year = Number(todayUtc().slice(0, 4));
  const earned = (id: string, of: number, amount: number) =>
    ({ id, companyId, date: `${of}-01-02`, type: "ricavo", category: "Corsi", amount }) as ManagementItem;
  const costRevenueItems = [earned("now", year, 500), earned("before", year - 1, 70)];
  const invoices = [invoice({ companyId, year, issueDate: `${year}-01-02` })];
  const page = await openPage(application({ users: await people(), companies, invoices, costRevenueItems }));
  await signInAs(page, "admin");
  const revenue = () => figure(page, "Ricavi classificati");
  // The invoice brings 1000 net and this year's item 500; the 70 of the year before stay out.
  await expect.poll(revenue).toBe(formatEuro(1500));
  await press(page, "Costi e ricavi");
  // Chooses the previous year in another view. If the dashboard followed that choice, only the 70
  // would be left.
  await page.locator("#management-year").selectOption(String(year - 1));
  await press(page, "Panoramica");
  expect(await revenue()).toBe(formatEuro(1500));
  const parts = await page.getByRole("list", { name: "Ricavi principali" }).getByRole("listitem").allTextContents();
  // The two parts add up to the 1500 above. The replacement turns any run of white space, no-break
  // spaces included, into one plain space.
  expect(parts.map((part) => part.replace(/\s+/g, " ").trim())).toEqual([
    expect.stringContaining("1.000,00"),
    expect.stringContaining("500,00"),
  ]);
});

test("whoever keeps several companies reads one result of the month, the VAT of all, and what is overdue", async () => {
  const companies = companiesInUse().map((company) => ({ ...company, partitaIva: "01234567897" }));
  const ids = companies.map(({ id }) => id);
  const users = await people({ accountant: { companyIds: ids } });
  const sent = { state: "consegnata", sdiState: "consegnata", issueDate: "2026-11-05", dueDate: "2027-01-05" } as const;
  // Builds a purchase of the first company with one line at 22%. The totals are calculated from
  // that line, and the gross total also serves as the amount due, so the whole invoice is still
  // open.
  const bought = (id: string, unitPrice: number, dueDate: string) => {
    const lines = [{ id: "l1", description: id, quantity: 1, unitPrice, vatRate: 22, accountCode: "610.001" }];
    const { totale, ...totals } = calculateTotals(lines);
    const document = { ...sent, ...totals, id, lines, totale, amountDue: totale, dueDate };
    return invoice({ ...document, companyId: ids[0]!, cycle: "passiva", customerId: `rossi-${ids[0]}` });
  };
  const customers = ids.map((companyId) => ({
    ...rossi,
    id: `rossi-${companyId}`,
    companyId,
    kind: "entrambi" as const,
  }));
  const sold = ids.map((companyId) => invoice({ ...sent, id: companyId, companyId, customerId: `rossi-${companyId}` }));
  // A copy of the first company's sale that was never sent. Were it counted, revenue would read
  // 3000 instead of 2000.
  const draft = { ...sold[0]!, id: "draft", state: "bozza", sdiState: "non_inviata" } as const;
  const item = { id: "i1", companyId: ids[0]!, date: "2026-11-30", accountCode: "610.001", description: "Affitto" };
  const rent = { ...item, type: "costo", category: "Affitto", amount: 200 } as ManagementItem;
  const invoices = [...sold, draft, bought("Tornio", 600, "2027-02-05"), bought("Acciaio", 100, "2026-12-05")];
  const app = application({ users, companies, customers, invoices, movements: [], costRevenueItems: [rent] });
  for (const invoiceId of ["Tornio", "Acciaio"])
    await app.command("accountant", "invoice.postAccounting", { invoiceId });
  // The asset names the lathe's invoice, which is what takes its 600 out of the costs of the
  // month.
  await app.command("accountant", "accounting.upsertFixedAsset", {
    companyId: ids[0]!,
    description: "Tornio",
    category: "impianti",
    purchaseDate: "2026-11-05",
    invoiceId: "Tornio",
    historicalCost: 600,
    depreciationRate: 20,
    depreciationStartDate: "2026-11-05",
    assetAccountCode: "150.230",
    depreciationAccountCode: "660.001",
    fundAccountCode: "250.900",
    status: "attivo",
  });
  const page = await openPage(app);
  await signInAs(page, "accountant");

  // The lathe is no cost, and a draft has earned nothing.
  await expect.poll(() => figure(page, "Ricavi - novembre 2026")).toBe(formatEuro(2000));
  // Steel for 100 and rent for 200 make 300; with the lathe it would be 900.
  expect([await figure(page, "Costi"), await figure(page, "Costi classificati")]).toEqual([
    formatEuro(300),
    formatEuro(300),
  ]);
  expect(await figure(page, "Ricavi classificati")).toBe(formatEuro(2000));
  const spent = await page.getByRole("list", { name: "Costi principali" }).getByRole("listitem").allTextContents();
  expect(spent.map((text) => text.replace(/\s+/g, " ").trim())).toEqual(["Affitto 200,00 €", "Acquisti 100,00 €"]);
  // The first company owes 220 on its sale less 154 on its purchases, which is 22% of 600 plus 22%
  // of 100. The second owes its full 220, so the sum is 286.
  expect(await figure(page, "IVA da versare entro il 16/12/2026")).toBe(formatEuro(220 - 154 + 220));

  await press(page, "Apri centro operativo");
  const payments = page.getByRole("listitem").filter({ hasText: "Scadenze -> pagamenti" });
  // Only the steel, due on 5 December, is past its date; the lathe and both sales fall due in
  // 2027.
  expect(await payments.textContent()).toContain("1 scaduti");
  await payments.getByRole("button").first().click();
  await expect.poll(() => figure(page, "Scaduti")).toBe("1");
});

test("the VAT at a glance is what is to be paid next, not that of all invoices", async () => {
  const companies = companiesInUse();
  // 22% of 400 is a VAT credit of 88 for February.
  const line = { id: "l1", description: "Pressa", quantity: 1, unitPrice: 400, vatRate: 22 };
  const ofCompany = { companyId: companies[0]!.id, accountingMovementId: "m1" };
  const invoices = [
    invoice({ ...ofCompany, id: "march" }),
    invoice({ ...ofCompany, id: "february", issueDate: "2026-02-10", cycle: "passiva", lines: [line] }),
    invoice({ ...ofCompany, id: "january", issueDate: "2026-01-10" }),
  ];
  const page = await openPage(application({ users: await people(), companies, invoices }));
  await signInAs(page, "accountant");
  // The oldest comes first, and all that is overdue is said.
  await expect.poll(() => figure(page, "IVA scaduta il 16/2/2026")).toBe(formatEuro(220));
  // January leaves 220 to pay. February's credit of 88 is carried into March and brings its 220
  // down to 132, and 220 plus 132 is 352.
  await page.getByTitle(`Scaduta e non versata: ${formatEuro(352)}`).waitFor();
});
