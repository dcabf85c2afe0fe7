import { expect, test } from "vitest";
import { companiesInUse, pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";

const open = pageOpener();

test("a foreign supplier is asked for what he has, not for what only Italians have", { timeout: 60_000 }, async () => {
  const app = application({ users: await people(), companies: companiesInUse() });
  const page = await open(app);
  await signInAs(page, "admin");
  const type = (label: string, text: string) => page.getByLabel(label, { exact: true }).fill(text);

  await page.getByRole("button", { name: "Fatture e documenti" }).first().click();
  await page.getByRole("button", { name: /^Nuovo cliente/ }).click();
  await page.getByLabel("Tipo anagrafica").selectOption("fornitore");
  await type("Denominazione", "Muster GmbH");
  await type("CAP", "20121");
  await page.getByRole("combobox", { name: "Paese" }).selectOption({ label: "Germania" });
  expect(await page.getByLabel("CAP", { exact: true }).isVisible()).toBe(false);
  await type("Numero IVA estero", "DE 123456789");
  await type("Indirizzo", "Hauptstr. 1, 10115");
  await type("Comune", "Berlin");
  await page.getByRole("button", { name: "Salva anagrafica" }).click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  expect(app.data.customers).toMatchObject([
    { kind: "fornitore", partitaIva: "123456789", codiceFiscale: "", codiceSdi: "XXXXXXX", cap: "00000", paese: "DE" },
  ]);
});

test("a VAT number is taken as letters bear it, and a province isn't cut to another one", async () => {
  const app = application({ users: await people(), companies: companiesInUse() });
  const page = await open(app);
  await signInAs(page, "admin");
  await page.getByRole("button", { name: "Fatture e documenti" }).first().click();
  await page.getByRole("button", { name: /^Nuovo cliente/ }).click();
  const type = (label: string, text: string) => page.getByLabel(label, { exact: true }).fill(text);
  await type("Denominazione", "Trattoria Gino");
  await type("Partita IVA", "IT 076 435 20567");
  await type("Indirizzo", "Via Appia 1");
  await type("Comune", "Roma");
  await type("CAP", "00183");
  await type("Provincia", "Roma");
  const save = page.getByRole("button", { name: "Salva anagrafica" });
  await save.click();
  expect(await page.getByLabel("Provincia").inputValue()).toBe("Roma");
  await type("Provincia", "rm");
  await save.click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  expect(app.data.customers).toMatchObject([{ partitaIva: "07643520567", provincia: "RM" }]);
});
