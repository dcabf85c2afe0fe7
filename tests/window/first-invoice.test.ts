/*
 * Follows a first invoice from an untouched installation to its delivery, with the administrator
 * as the only user. The invoice is begun before its customer and the company's data exist, and
 * each is added from where it is missed. With no channel set up, the XML file is downloaded, read
 * back from disk and the delivery recorded by hand.
 */
import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import { expect, test } from "vitest";
import { dataLoaded } from "../support/page";
import { press, submit } from "../support/steps";
import { fillIn, signIn, startApplication } from "./application";

const address = { Indirizzo: "Via Roma 1", CAP: "10121", Comune: "Torino", Provincia: "TO" };

test("from the first start to an invoice that was delivered by hand", async () => {
  const application = await startApplication();
  const { page } = application;
  // A new archive has no invoices, so the first one gets number 1 of the current year.
  const invoice = `Fattura 1/${new Date().getUTCFullYear()}`;
  const dialog = (name: string) => page.getByRole("dialog", { name });
  await signIn(application);
  await dataLoaded(page);

  // Whoever begins with the invoice finds in it what he lacks, and his words again.
  await press(page, "Fatture e documenti");
  await press(page, "+ Nuova fattura");
  await fillIn(page, { Descrizione: "Consulenza", "Prezzo unitario": "1000" });
  await submit(page, "Nuovo cliente");
  const customer = { Denominazione: "Tessitura Nardi S.n.c.", "Partita IVA": "07643520567", "Codice SDI": "ABC1234" };
  await fillIn(dialog("Nuovo cliente"), { ...customer, ...address });
  await press(page, "Salva anagrafica");
  // The draft lies behind this dialog. Its description and price aren't typed again, so creating
  // the invoice succeeds only if they were kept.
  await dialog("Nuovo cliente").waitFor({ state: "detached" });
  await press(page, "Crea fattura attiva");
  await press(page, invoice);

  // Nobody invoices in the name that the archive has invented.
  expect(await dialog(invoice).getByRole("button", { name: "Emetti" }).isDisabled()).toBe(true);
  await press(page, "Completa i dati");
  const numbers = { "Partita IVA": "01234567897", "Codice fiscale": "01234567897", "Codice ATECO": "71.12.10" };
  const contacts = { Telefono: "011 123456", PEC: "bellini@pec.example", IBAN: "IT60X0542811101000000123456" };
  const company = dialog("Modifica azienda");
  await fillIn(company, { "Ragione sociale": "Studio Bellini", ...numbers, ...address, ...contacts });
  await press(page, "Salva azienda");
  await company.waitFor({ state: "detached" });

  // Nothing transmits from here: the way is the file.
  await press(page, "Emetti");
  await dialog(invoice).getByText("caricalo sul portale Fatture e Corrispettivi").waitFor();
  // The list is compared as a whole: a second primary button would fail here just as a missing one
  // would.
  expect(await dialog(invoice).locator(".action-bar .primary").allTextContents()).toEqual(["Scarica XML"]);
  await press(page, "Scarica XML");
  const path = await page.getByRole("status").filter({ hasText: "XML scaricato" }).locator("small").textContent();
  // The name is made of the country, the company's Partita IVA and five digits or capitals, so it
  // also shows that the number entered above was used.
  expect(basename(path!)).toMatch(/^IT01234567897_[0-9A-Z]{5}\.xml$/);
  expect(await readFile(path!, "utf8")).toContain("<Denominazione>Studio Bellini</Denominazione>");
  await press(page, "Consegnata");
  await page.getByText("Fattura gia consegnata.").waitFor();
});
