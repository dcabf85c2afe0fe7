/*
 * Drives the invoice list in a real page over an in-memory set of sixty invoices, and checks
 * paging, sorting, filters and the way back to a list left earlier. Each test starts from the same
 * helper, which signs in and hands back the page, a way to change view and a locator for the first
 * data row. The expected rows follow from the numbering and the totals given there, so a change to
 * that data changes the expected texts too.
 */
import { expect, test } from "vitest";
import type { Counterparty } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";

const openPage = pageOpener();
const companyId = "company-initial";

/** Sixty sales, the higher their number the lower their total; one of them was refused, another one still has no answer. */
async function openInvoices() {
  const customers = ["Rossi", "Verdi"].map(
    (name) => ({ id: name, companyId, kind: "cliente", denominazione: name }) as Counterparty,
  );
  // Totals fall from 10,000 for invoice 1 to 4,100 for invoice 60. The refused one is index 40, so
  // number 41 with a total of 6,000.
  const invoices = Array.from({ length: 60 }, (_, index) =>
    invoice({
      id: `f${index + 1}`,
      number: String(index + 1),
      companyId,
      customerId: index < 30 ? "Rossi" : "Verdi",
      totale: 10_000 - index * 100,
      sdiState: index === 40 ? "scartata" : index === 45 ? "inviata" : "consegnata",
    }),
  );
  const page = await openPage(application({ users: await people(), customers, invoices }));
  await signInAs(page, "platform");
  const goTo = (view: string) => page.getByRole("navigation").getByRole("button", { name: view }).click();
  await goTo("Fatture e documenti");
  // Row 0 is the heading. The locator is resolved again at each use, so it follows a new order,
  // page or view.
  const first = page.getByRole("row").nth(1);
  return { page, goTo, first };
}

test("filters and orders show the first page, and coming back finds the list where it was", async () => {
  const { page, goTo, first } = await openInvoices();
  expect(await first.textContent()).toContain("Fattura 60/2026");
  await page.getByRole("button", { name: "Successiva" }).click();
  // With 25 rows a page and the highest number first, page two starts at 60 - 25 = 35.
  expect(await first.textContent()).toContain("Fattura 35/2026");

  await page.getByLabel("Ordina").selectOption("Importo decrescente");
  expect(await first.textContent()).toContain("Fattura 1/2026");
  await page.getByRole("button", { name: "Successiva" }).click();
  await page.getByText("26-50 di 60").waitFor();
  await page.locator(".view").evaluate((view) => view.scrollTo(0, 150));

  await goTo("Clienti e fornitori");
  expect(await page.locator(".view").evaluate((view) => view.scrollTop)).toBe(0);
  await page.getByRole("button", { name: "Torna alla pagina precedente" }).click();
  await page.getByText("26-50 di 60").waitFor();
  expect(await page.locator(".view").evaluate((view) => view.scrollTop)).toBe(150);

  // The upper bound includes its own value: 6,000 leaves numbers 41 to 60, and the refused one
  // sits exactly on the limit.
  await page.getByLabel("Importo a").fill("6000");
  await page.keyboard.press("Enter");
  await page.getByLabel("Stato SDI").selectOption("scartata");
  expect(await page.getByText("1-1 di 1").isVisible()).toBe(true);
  expect(await first.textContent()).toContain("Fattura 41/2026");
});

test("a found invoice is not hidden by filters, and a notification not by an old search", async () => {
  const { page, goTo, first } = await openInvoices();
  await page.getByLabel("Stato SDI").selectOption("scartata");
  await goTo("Clienti e fornitori");
  await page.getByLabel("Ricerca globale").fill("rossi");
  await page.locator(".search-hit", { hasText: "22/2026" }).click();
  await page.getByRole("row", { selected: true }).getByText("Fattura 22/2026").waitFor();
  // Thirty invoices belong to Rossi. Had the filter on refused ones stayed, none would remain,
  // since number 41 is Verdi's.
  expect(await page.getByText("1-25 di 30").isVisible()).toBe(true);
  expect(await page.locator("#search-results").count()).toBe(0);

  await page.getByRole("button", { name: "Notifiche operative" }).click();
  await page.getByRole("button", { name: "Fatture scadute" }).click();
  expect(await page.getByText("1-25 di 60").isVisible()).toBe(true);
  expect(await first.textContent()).toContain("Fattura 60/2026");
});

test("a heading sorts in both directions, and then gives the list its own order back", async () => {
  const { page, goTo, first } = await openInvoices();
  await goTo("Clienti e fornitori");
  const seen: (string | undefined)[] = [];
  // Rossi has the larger invoices, so the first click sorts downwards, the second upwards, and the
  // third drops the sorting.
  for (let click = 0; click < 3; click += 1) {
    await page.getByRole("button", { name: "Fatturato" }).click();
    seen.push((await first.getByRole("cell").first().innerText()).split("\n")[0]);
  }
  expect(seen).toEqual(["Rossi", "Verdi", "Rossi"]);
});
