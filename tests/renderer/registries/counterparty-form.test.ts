/*
 * Drives the dialog for a new customer or supplier through the real page, signed in as admin, and
 * then looks at what has reached app.data.customers. Each test builds its own application, opens
 * it with the shared page opener and fills the fields by their labels. Refused input shows in an
 * array that stays as it was. Accepted input shows in a dialog that leaves the page, or in a
 * message, after which the array is compared.
 */
import { expect, test } from "vitest";
import { companiesInUse, pageOpener, people, signInAs } from "../../support/page";
import { application, rossi } from "../../support/requests";
import { press } from "../../support/steps";

const open = pageOpener();

test("a foreign supplier is asked for what he has, not for what only Italians have", { timeout: 60_000 }, async () => {
  const app = application({ users: await people(), companies: companiesInUse() });
  const page = await open(app);
  await signInAs(page, "admin");
  // Playwright takes a label by any part of it, in either case, unless exact is set. A short one
  // such as CAP could otherwise meet several fields and fail.
  const type = (label: string, text: string) => page.getByLabel(label, { exact: true }).fill(text);

  await page.getByRole("button", { name: "Fatture e documenti" }).first().click();
  await page.getByRole("button", { name: /^Nuovo cliente/ }).click();
  await page.getByLabel("Tipo anagrafica").selectOption("fornitore");
  await type("Denominazione", "Muster GmbH");
  // The postcode is typed while the form still has its first country. The field then vanishes with
  // the choice of Germania, and what is stored at the end is 00000, so the typed 20121 must not
  // survive.
  await type("CAP", "20121");
  await page.getByRole("combobox", { name: "Paese" }).selectOption({ label: "Germania" });
  expect(await page.getByLabel("CAP", { exact: true }).isVisible()).toBe(false);
  await type("Numero IVA estero", "DE 123456789");
  // Without an address his invoices can't be integrated.
  await type("Comune", "Berlin");
  await page.getByRole("button", { name: "Salva anagrafica" }).click();
  expect(app.data.customers).toEqual([]);
  await type("Indirizzo", "Hauptstr. 1, 10115");
  await type("Comune", "Berlin");
  await page.getByRole("button", { name: "Salva anagrafica" }).click();
  // The dialog goes once the save has succeeded. Without this wait the array could be read before
  // the customer is in it.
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
  // The country's letters and the spaces are dropped on the way to the archive: "IT 076 435 20567"
  // is stored as 07643520567.
  await type("Partita IVA", "IT 076 435 20567");
  await type("Indirizzo", "Via Appia 1");
  await type("Comune", "Roma");
  await type("CAP", "00183");
  await type("Provincia", "Roma");
  const save = page.getByRole("button", { name: "Salva anagrafica" });
  // This save has to fail with the text left whole. Cut to two letters, Roma would become RO,
  // which is the code of Rovigo, and the customer would be stored under a wrong province.
  await save.click();
  expect(await page.getByLabel("Provincia").inputValue()).toBe("Roma");
  await type("Provincia", "rm");
  await save.click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  expect(app.data.customers).toMatchObject([{ partitaIva: "07643520567", provincia: "RM" }]);
});

test("whoever enters a known party is asked before anything is replaced, and loses nothing when he turns away", async () => {
  // The pec is added because the form below leaves it alone. If it is still there at the end,
  // replacing has merged the new data into the old record.
  const known = { ...rossi, pec: "rossi@pec.it" };
  const app = application({ users: await people(), companies: companiesInUse(), customers: [known] });
  const page = await open(app);
  await signInAs(page, "admin");
  await press(page, "Fatture e documenti");
  await press(page, /^Nuovo cliente/);
  const form = page.getByRole("dialog", { name: "Nuovo cliente" });
  const data = {
    "Partita IVA": known.partitaIva,
    Indirizzo: "Via Po 2",
    CAP: "00100",
    Comune: "Roma",
    Provincia: "RM",
  };
  for (const [label, text] of Object.entries({ Denominazione: known.denominazione, ...data })) {
    await form.getByLabel(label, { exact: true }).fill(text);
  }
  const save = form.getByRole("button", { name: "Salva anagrafica" });
  await save.click();
  const question = page.getByRole("dialog", { name: /^Esiste gia un'anagrafica/ });
  // Not what the form has proposed by itself.
  expect(await question.locator("p").innerText()).toMatch(/^Indirizzo: Via Po 2 al posto di Via Roma 1\nLe fatture/);
  // Annulla closes the question and leaves the form open with its text. Closing the form then asks
  // once more, and the answer leads back to it, so that the same save button can be used again
  // below.
  await question.getByRole("button", { name: "Annulla" }).click();
  await form.getByRole("button", { name: "Chiudi" }).first().click();
  await page.getByRole("button", { name: "Continua a modificare" }).click();
  expect(app.data.customers).toEqual([known]);

  await save.click();
  await question.getByRole("button", { name: "Sostituisci i dati" }).click();
  await page.getByText("Rossi Spa era già in anagrafica: dati corretti.").waitFor();
  // Of the whole record the address is new and the kind is set to cliente. All else, the pec
  // included, is as it was.
  expect(app.data.customers).toEqual([{ ...known, indirizzo: "Via Po 2", kind: "cliente" }]);
});
