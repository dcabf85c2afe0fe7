import { expect, test } from "vitest";
import { invoice } from "../../support/books";
import { companiesInUse, pageOpener, people, signInAs } from "../../support/page";
import { application, office } from "../../support/requests";
import { press } from "../../support/steps";

const openPage = pageOpener();

test("a proposal speaks of one company and becomes one card, however often it is approved", async () => {
  const { companies } = office();
  const ids = companies.map(({ id }) => id);
  const users = await people({ accountant: { companyIds: ids } });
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
  expect(await proposals.allTextContents()).toEqual(
    companies.map(({ ragioneSociale }) => expect.stringContaining(`${ragioneSociale}: 1 fattura consegnata`)),
  );
  await proposals.first().getByRole("button", { name: "Approva attivita" }).dblclick();
  // It stays where its user has just clicked; on his next visit what waits for a decision stands on top.
  await proposals.first().getByText("Approvata").waitFor();
  await page.getByText("Attivita approvata e tracciata nella bacheca.").waitFor();

  expect(app.data.kanbanCards).toMatchObject([
    {
      companyId: ids[0],
      title: "Autopilota - Registra fatture consegnate",
      assignee: "contabile",
      priority: "critical",
      tags: ["autopilota", `autopilota:${ids[0]}:delivered-unregistered`, "verifica-professionale"],
    },
  ]);
  await press(page, "Attivita da fare");
  await press(page, "Torna alla pagina precedente");
  await proposals.last().getByText("Approvata").waitFor();
});

test("what is urgent leads to the work itself", async () => {
  const companies = companiesInUse();
  const rejected = invoice({ id: "lost", companyId: companies[0]!.id, sdiState: "scartata", state: "scartata" });
  const page = await openPage(application({ users: await people(), companies, invoices: [rejected] }));
  await signInAs(page, "accountant");
  await page.getByRole("button", { name: "Priorita alte 1" }).click();
  await page
    .getByRole("row", { name: /SDI da correggere/ })
    .getByRole("button")
    .click();
  await page.getByRole("heading", { name: "Fatture da verificare" }).waitFor();
});
