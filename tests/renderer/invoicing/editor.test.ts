import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { Counterparty, Invoice } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";
import { press } from "../../support/steps";

const openPage = pageOpener();
const companyId = "company-initial";

async function openEditor(invoices: Invoice[] = []) {
  const customers = ["Rossi", "Verdi"].map((name) => ({ id: name, companyId, denominazione: name }) as Counterparty);
  const app = application({ users: await people(), customers, invoices });
  const page = await openPage(app);
  await signInAs(page, "platform");
  await page.getByRole("button", { name: "Fatture e documenti" }).click();
  await page.getByRole("button", { name: "+ Nuova fattura" }).click();
  return { app, page };
}

const field = (page: Page, label: string, place = 0) => page.getByLabel(label, { exact: true }).nth(place);
const choice = (page: Page, name: string) => page.getByRole("combobox", { name, exact: true });

test("figures, instalments and taxable amounts follow what is typed", async () => {
  const { page } = await openEditor();
  await field(page, "Prezzo unitario").fill("1000");

  // A draft cannot be changed once it is saved: the Enter key leads on.
  await page.keyboard.press("Enter");
  expect(await choice(page, "Aliquota IVA").evaluate((control) => control === document.activeElement)).toBe(true);
  await page.getByLabel("Applica ritenuta").check();
  await page.getByLabel("Applica cassa previdenziale").check();
  expect(await field(page, "Imponibile ritenuta").inputValue()).toBe("1.040,00");
  expect(await field(page, "Importo").inputValue()).toBe("1.060,80");

  // An amount of the user's own stays; once it is emptied the lines count again.
  await field(page, "Imponibile ritenuta").fill("500");
  await field(page, "Quantita").fill("2");
  expect(await field(page, "Imponibile ritenuta").inputValue()).toBe("500,00");
  await field(page, "Imponibile ritenuta").fill("");
  await field(page, "Quantita").fill("1");
  expect(await field(page, "Imponibile ritenuta").inputValue()).toBe("1.040,00");

  // A single instalment is the whole document, date included; more of them share it out.
  await field(page, "Scadenza").fill("2027-01-31");
  await press(page, "Aggiungi rata");
  expect(await field(page, "Scadenza", 1).inputValue()).toBe("2027-01-31");
  expect(await field(page, "Scadenza", 2).inputValue()).toBe("2027-03-03");
  await field(page, "Importo").fill("1000");
  await page.getByText("Differenza da sistemare: 60,80\u00a0€ da ripartire.").waitFor();
  await press(page, "Elimina rata 2");
  await page.getByText("1 rata, piano quadrato.").waitFor();
  expect(await page.getByRole("button", { name: "Elimina rata 1" }).isDisabled()).toBe(true);
});

test("a note takes over the invoice that it corrects, another type of document keeps what was typed", async () => {
  const sent = invoice({
    id: "sent",
    companyId,
    customerId: "Verdi",
    number: "7",
    sdiState: "consegnata",
    lines: [{ id: "l1", description: "Consulenza", quantity: 1, unitPrice: 1000, vatRate: 8 }],
    withholding: { type: "RT02", taxableAmount: 500, rate: 20, amount: 100, paymentReason: "Q" },
    pensionFund: {
      fundType: "TC21",
      taxableAmount: 1000,
      rate: 2,
      contributionAmount: 20,
      vatRate: 22,
      withholdingApplied: false,
    },
    totale: 1104.4,
  });
  const { app, page } = await openEditor([sent]);
  await field(page, "Descrizione").fill("Manutenzione");
  for (const type of ["TD24", "TD17", "TD04"]) {
    await choice(page, "Tipo documento").selectOption(type);
    expect(await field(page, "Descrizione").inputValue()).toBe("Manutenzione");
  }
  const submit = page.getByRole("button", { name: "Crea nota di credito" });
  expect(await submit.isDisabled()).toBe(true);
  const origin = choice(page, "Fattura originaria da rettificare");
  await origin.selectOption("sent");
  await press(page, "Annulla");
  expect([await origin.inputValue(), await field(page, "Descrizione").inputValue()]).toEqual(["", "Manutenzione"]);
  await origin.selectOption("sent");
  await press(page, "Riporta le righe");

  // What keeps it from being saved is said at its field.
  await press(page, "Aggiungi riga");
  await field(page, "Descrizione", 1).fill("Rimborso");
  await choice(page, "Aliquota IVA").nth(1).selectOption("0");
  await submit.click();
  await page.getByRole("alert").getByText("Riga 2: seleziona la natura IVA per l'aliquota 0%.").waitFor();
  const nature = choice(page, "Natura IVA").nth(1);
  await expect.poll(() => nature.evaluate((control) => control === document.activeElement)).toBe(true);
  await press(page, "Elimina riga 2");
  expect(await choice(page, "Cliente").inputValue()).toBe("Verdi");
  expect(await field(page, "Descrizione").inputValue()).toBe("Consulenza");
  await submit.click();
  await page.getByText(/^Fattura \d+ salvata e sincronizzata nel Core/).waitFor();
  expect(app.data.invoices[0]).toMatchObject({
    type: "TD04",
    relatedInvoiceId: "sent",
    customerId: "Verdi",
    totale: 1104.4,
    amountDue: 1004.4,
    withholding: sent.withholding,
    pensionFund: sent.pensionFund,
  });
});
