/*
 * Fills in the invoice editor as a user would and checks that amounts, VAT and instalments follow,
 * and that nothing typed is lost by changing the document type or entering a customer in between.
 * openEditor prepares an application and a signed-in page with an empty draft; field and choice
 * then find the controls by their labels. Tests that save wait for the page to confirm it before
 * they read the application's data, since the save is still under way when the click returns.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { Counterparty, Invoice, Product, Snapshot } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { application, office } from "../../support/requests";
import { press } from "../../support/steps";

const openPage = pageOpener();
const companyId = "company-initial";

/**
 * Customers have their name as id, so a test can select "Verdi" directly. The parts are spread
 * last: a test that brings its own customers replaces both of these instead of adding to them.
 */
async function openEditor(invoices: Invoice[] = [], parts: Partial<Snapshot> = {}) {
  const customers = ["Rossi", "Verdi"].map((name) => ({ id: name, companyId, denominazione: name }) as Counterparty);
  const app = application({ users: await people(), customers, invoices, ...parts });
  const page = await openPage(app);
  await signInAs(page, "platform");
  await page.getByRole("button", { name: "Fatture e documenti" }).click();
  await page.getByRole("button", { name: "+ Nuova fattura" }).click();
  return { app, page };
}

/**
 * Rows repeat the same labels, and place counts the matches from the top of the page. For
 * "Scadenza" 0 is the date of the document, and the instalments start at 1.
 */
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
  // What goes to a profession's own fund is not withheld from, unlike what goes to the INPS.
  expect(await field(page, "Imponibile ritenuta").inputValue()).toBe("1.000,00");
  // The fund adds 40, so the total is 1040 plus 22% VAT = 1268.80. Withholding takes 20% of 1000,
  // which leaves 1068.80 for the single instalment.
  expect(await field(page, "Importo").inputValue()).toBe("1.068,80");
  await choice(page, "Tipo cassa").selectOption("TC22");
  expect(await field(page, "Imponibile ritenuta").inputValue()).toBe("1.040,00");
  // With the 40 in its base, withholding rises from 200 to 208 and the instalment falls by 8.
  expect(await field(page, "Importo").inputValue()).toBe("1.060,80");

  // An amount of the user's own stays; once it is emptied the lines count again.
  await field(page, "Imponibile ritenuta").fill("500");
  // Twice the quantity would double a computed base, so an unchanged 500,00 shows that the typed
  // amount holds.
  await field(page, "Quantita").fill("2");
  expect(await field(page, "Imponibile ritenuta").inputValue()).toBe("500,00");
  await field(page, "Imponibile ritenuta").fill("");
  await field(page, "Quantita").fill("1");
  expect(await field(page, "Imponibile ritenuta").inputValue()).toBe("1.040,00");

  // A single instalment is the whole document, date included; more of them share it out.
  await field(page, "Scadenza").fill("2027-01-31");
  // The terms are not chosen by hand: they stand at TP02 with one instalment and change to TP01
  // with the second.
  expect(await choice(page, "Condizioni").inputValue()).toBe("TP02");
  await press(page, "Aggiungi rata");
  expect(await choice(page, "Condizioni").inputValue()).toBe("TP01");
  expect(await field(page, "Scadenza", 1).inputValue()).toBe("2027-01-31");
  // The new instalment falls 31 days after the first. It runs over into March and is not held at
  // the last day of February.
  expect(await field(page, "Scadenza", 2).inputValue()).toBe("2027-03-03");
  await field(page, "Importo").fill("1000");
  // The net is still 1060.80 and the added instalment starts without an amount, so 1000 in the
  // first leaves 60.80 to be shared out.
  await page.getByText("Differenza da sistemare: 60,80\u00a0€ da ripartire.").waitFor();
  await press(page, "Elimina rata 2");
  // The plan can only be square again if the remaining instalment goes back from the typed 1000 to
  // the full 1060.80.
  await page.getByText("1 rata, piano quadrato.").waitFor();
  expect(await page.getByRole("button", { name: "Elimina rata 1" }).isDisabled()).toBe(true);
});

test("a note takes over the invoice that it corrects, another type of document keeps what was typed", async () => {
  // The figures differ from what the editor would work out itself: VAT at 8% instead of 22%, and
  // withholding on 500 instead of the whole fee. The total is 1000 + 80 VAT + 20 fund + 4.40 VAT
  // on the fund = 1104.40.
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
  // Even TD04 leaves the typed line alone. Only choosing an origin, and agreeing to it, replaces
  // the lines.
  for (const type of ["TD24", "TD17", "TD04"]) {
    await choice(page, "Tipo documento").selectOption(type);
    expect(await field(page, "Descrizione").inputValue()).toBe("Manutenzione");
  }
  const submit = page.getByRole("button", { name: "Crea nota di credito" });
  expect(await submit.isDisabled()).toBe(true);
  const origin = choice(page, "Fattura originaria da rettificare");
  await origin.selectOption("sent");
  // Declining has to undo the choice as well. An origin that stayed selected over lines of another
  // invoice would make a note that does not match it.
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
  // The focus may move only after the alert has appeared, so it is polled.
  await expect.poll(() => nature.evaluate((control) => control === document.activeElement)).toBe(true);
  await press(page, "Elimina riga 2");
  expect(await choice(page, "Cliente").inputValue()).toBe("Verdi");
  expect(await field(page, "Descrizione").inputValue()).toBe("Consulenza");
  await submit.click();
  await page.getByText(/^Fattura \d+ salvata e sincronizzata nel Core/).waitFor();
  // The new document stands at the front of the list, before the one it corrects. Its amount due
  // is 1104.40 less the 100 withheld, with the base of 500 taken over unchanged.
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

test("a customer who is missing is entered in between, and nothing that was typed is lost", async () => {
  const { app, page } = await openEditor();
  // In this test the name invoice stands for the dialog and hides the imported function that
  // builds invoices.
  const invoice = page.getByRole("dialog", { name: "Nuova fattura elettronica" });
  const customer = page.getByRole("dialog", { name: "Nuovo cliente" });
  await field(page, "Descrizione").fill("Manutenzione");
  await press(page, "Aggiungi riga");
  await choice(page, "Cliente").selectOption("Verdi");

  await invoice.getByRole("button", { name: "Nuovo cliente" }).click();
  await customer.getByLabel("Denominazione").fill("Ner");
  // Two dialogs are open here. Escape must reach only the inner one, which asks first because
  // "Ner" was typed; the draft behind it keeps its customer.
  await page.keyboard.press("Escape");
  await press(page, "Chiudi senza salvare");
  await customer.waitFor({ state: "detached" });
  expect(await choice(page, "Cliente").inputValue()).toBe("Verdi");

  await invoice.getByRole("button", { name: "Nuovo cliente" }).click();
  const address = { Indirizzo: "Via Po 3", Comune: "Torino", Provincia: "TO", CAP: "10123" };
  for (const [label, text] of Object.entries({
    Denominazione: "Neri",
    "Codice fiscale": "RSSMRA80A01F205X",
    ...address,
  })) {
    await customer.getByLabel(label, { exact: true }).fill(text);
  }
  await press(page, "Salva anagrafica");
  await customer.waitFor({ state: "detached" });
  // The expected id is read once, while only the select is polled. The wait for the dialog to
  // close must therefore come first, when the new customer already stands at the front of the
  // list.
  await expect.poll(() => choice(page, "Cliente").inputValue()).toBe(app.data.customers[0]!.id);
  expect(app.data.customers[0]).toMatchObject({ denominazione: "Neri", kind: "cliente", companyId });
  expect(await field(page, "Descrizione").inputValue()).toBe("Manutenzione");
  // The row that was added before the detour must still be there too, not only the text of the
  // first.
  expect(await page.getByLabel("Descrizione", { exact: true }).count()).toBe(2);

  // What was typed is still asked about.
  await invoice.getByRole("button", { name: "Chiudi" }).click();
  await press(page, "Continua a modificare");
  expect(await invoice.isVisible()).toBe(true);
});

test("under the flat rate only what integrates a purchase bears VAT, whichever type was chosen first", async () => {
  // The company is under the flat rate today but was under the ordinary regime until 2020-01-01.
  // That lets one draft meet both regimes, merely by changing its date at the end of the test.
  const [company] = office().companies;
  const product = {
    id: "p",
    companyId,
    code: "A",
    description: "Consulenza",
    unitPrice: 300,
    vatRate: 0,
    vatNature: "N2.2",
  };
  const { page } = await openEditor([], {
    companies: [
      {
        ...{ ...company!, accountingRegime: "forfettario", regimeFiscale: "RF19" },
        earlierRegimes: [{ accountingRegime: "ordinaria", until: "2020-01-01" }],
      },
    ],
    products: [product as Product],
  });
  // Gives rate and VAT nature of one row as a pair, as the two have to change together: rate 0
  // needs a nature, rate 22 has none.
  const vat = async (place = 0) => [
    await choice(page, "Aliquota IVA").nth(place).inputValue(),
    await choice(page, "Natura IVA").nth(place).inputValue(),
  ];
  expect(await vat()).toEqual(["0", "N2.2"]);
  await choice(page, "Tipo documento").selectOption("TD17");
  await press(page, "Aggiungi riga");
  expect([await vat(), await vat(1)]).toEqual([
    ["22", ""],
    ["22", ""],
  ]);
  // The figures at the foot must follow the switch as well: 66,00 is 22% of 300.
  await expect.poll(() => page.locator('output[name="vat"]').textContent()).toBe("66,00\u00a0€");
  await page.getByText("l'IVA è dovuta e non detratta").waitFor();
  // The product carries rate 0 and N2.2 itself. On an integration the document type goes before
  // the product, so the row stays at 22.
  await choice(page, "Articolo o servizio").nth(1).selectOption("p");
  expect(await vat(1)).toEqual(["22", ""]);

  await choice(page, "Tipo documento").selectOption("TD01");
  expect([await vat(), await vat(1)]).toEqual([
    ["0", "N2.2"],
    ["0", "N2.2"],
  ]);

  // Nor does the day on which it is written count.
  await field(page, "Data emissione").fill("2019-12-31");
  // The last day of 2019 lies within the ordinary regime, so the same row goes from 0 with N2.2 to
  // 22 without a nature.
  await expect.poll(() => vat()).toEqual(["22", ""]);
});

test("a supplier's credit is integrated with a price below zero, and lowers the purchase that was chosen", async () => {
  const dupont = {
    id: "dupont",
    companyId,
    kind: "fornitore",
    denominazione: "Dupont SA",
    paese: "FR",
  } as Counterparty;
  const line = { id: "l1", description: "Licenze", quantity: 1, unitPrice: 750, vatRate: 22 };
  // The amount due is 750 and not 915, because the 165 of VAT is not owed to the supplier abroad.
  const amounts = { lines: [line], imponibile: 750, imposta: 165, totale: 915, amountDue: 750 };
  const bought = invoice({ companyId, customerId: "dupont", cycle: "passiva", type: "TD17", ...amounts });
  const { app, page } = await openEditor([bought], { customers: [dupont] });
  await choice(page, "Tipo documento").selectOption("TD17");
  // f1 is the id that the invoice helper gives when none is set. It comes back below as
  // creditedInvoiceId.
  await choice(page, "Fattura ricevuta").selectOption("f1");
  await field(page, "Prezzo unitario").fill("-150");
  await expect.poll(() => page.locator('output[name="netDue"]').textContent()).toBe("-150,00\u00a0€");
  await press(page, "Crea integrazione");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // VAT follows the sign of the price: 22% of -150 is -33, so the total is -183, while -150
  // remains as the amount due.
  expect(app.data.invoices[0]).toMatchObject({ totale: -183, amountDue: -150, creditedInvoiceId: "f1" });
});
