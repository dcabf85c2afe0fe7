import { expect, test } from "vitest";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { application, office } from "../../support/requests";

const openPage = pageOpener();

test("a proposal speaks of one company and becomes one card, however often it is approved", async () => {
  const { companies } = office();
  const ids = companies.map(({ id }) => id);
  const users = (await people()).map((user) => (user.id === "accountant" ? { ...user, companyIds: ids } : user));
  const invoices = ids.flatMap((companyId, index) => [
    invoice({ id: `sale-${index}`, companyId, sdiState: "consegnata", state: "consegnata" }),
    invoice({ id: `purchase-${index}`, companyId, cycle: "passiva" }),
  ]);
  const complete = companies.map((company) => ({ ...company, demoEnvironment: true, setupCompleted: true }));
  const app = application({ users, invoices, companies: complete, kanbanCards: [], movements: [] });
  const page = await openPage(app);
  await signInAs(page, "accountant");

  const plan = page.getByRole("region", { name: "Piano operativo verificabile" });
  const proposal = plan.getByRole("row", { name: /Registra fatture consegnate/ });
  expect(await proposal.textContent()).toContain("1 fattura consegnata");
  await proposal.getByRole("button", { name: "Approva attivita" }).dblclick();
  await proposal.getByText("Approvata").waitFor();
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
});
