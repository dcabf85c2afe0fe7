/*
 * Works through the views for certified mail, the SDI channel, invoices and open items as a
 * platform user, and compares what the page says with what the application has stored. openView
 * does the common part: it builds an application from a partial archive, signs in and opens one
 * view by its button. Tests that need a failing server hand in answers, which step in between the
 * page and the application.
 */
import { expect, test } from "vitest";
import type { Counterparty, Snapshot } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { type Answers, pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";

const openPage = pageOpener();

/**
 * The archive is spread last, so it can replace the users as well. Labels are matched exactly
 * because Playwright otherwise accepts any label that contains the text, and reading a value fails
 * when several fields match.
 */
async function openView(name: string, answers?: Answers, archive: Partial<Snapshot> = {}) {
  const app = application({ users: await people(), ...archive });
  const page = await openPage(app, answers);
  await signInAs(page, "platform");
  await page.getByRole("button", { name }).click();
  const value = (label: string) => page.getByLabel(label, { exact: true }).inputValue();
  return { app, page, value };
}

test("a mailbox takes over its provider's servers and keeps its password", async () => {
  const refused = ["La casella e occupata da un'altra azienda."];
  const { app, page, value } = await openView("PEC e ricevute", {
    "pec.updateSettings": (_, send) => {
      // The list holds one refusal, which pop uses up: the first save fails, the later ones go
      // through to the application.
      if (refused.length > 0) throw new Error(refused.pop());
      return send();
    },
  });
  const provider = page.getByRole("combobox", { name: "Provider", exact: true });
  await provider.selectOption("Aruba PEC");
  await provider.selectOption("Altro provider");
  // Choosing the other provider must leave the servers filled in by the one before, as a starting
  // point for changes by hand.
  expect(await value("Server ricezione IMAP")).toBe("imaps.pec.aruba.it");

  await page.getByLabel("Password", { exact: true }).fill("segreta");
  await page.getByRole("button", { name: "Salva PEC" }).click();
  await page.getByRole("alert").getByText("La casella e occupata da un'altra azienda.").waitFor();
  expect(await value("Password")).toBe("segreta");
  await page.getByRole("button", { name: "Salva PEC" }).click();
  await page.getByText("salvata nell'archivio cifrato").waitFor();
  expect(await value("Password")).toBe("");

  // The password field is empty for this save. The stored password must survive it, so an empty
  // field means unchanged, not deleted.
  await page.getByRole("button", { name: "Salva PEC" }).click();
  await page.getByText("Casella PEC salvata.").waitFor();
  expect(app.data.pecMailboxSettings).toMatchObject([{ password: "segreta", smtpHost: "smtps.pec.aruba.it" }]);
});

test("a channel without provider sends nothing, whatever was ticked", async () => {
  const { app, page } = await openView("Invio SDI");
  const automatic = page.getByRole("checkbox", { name: "Abilita invio automatico" });
  await automatic.check();
  await page.getByRole("button", { name: "Salva canale SDI" }).click();
  await page.getByText("Canale SDI salvato.").waitFor();

  expect(app.data.sdiProviderSettings).toMatchObject({ mode: "manuale", enabled: false });
  // The box is cleared only once the page has taken over what was stored, hence the polling
  // instead of a single look.
  await expect.poll(() => automatic.isChecked()).toBe(false);
});

test("whose queue nobody works on is told to hand the invoice over", async () => {
  const companyId = "company-initial";
  const address = { indirizzo: "Via Roma 1", comune: "Roma", provincia: "RM", cap: "00100", paese: "IT" };
  const customer = { id: "rossi", companyId, denominazione: "Rossi Spa", partitaIva: "01234567890", ...address };
  // The channel has an address, without which sending is refused at once, as detail.test.ts shows.
  // Here the sending goes ahead and the user is told to deliver the file by hand.
  const { page } = await openView("Fatture e documenti", undefined, {
    customers: [customer as Counterparty],
    invoices: [invoice({ companyId, state: "emessa", sdiState: "non_inviata" })],
    sdiProviderSettings: {
      enabled: true,
      mode: "pec",
      pecAddress: "sdi@pec.it",
      providerName: "",
      apiKeyStored: false,
    },
  });
  await page.getByRole("button", { name: "Fattura 1/2026" }).click();
  await page.getByRole("button", { name: "Invia con SDI" }).first().click();
  await page.getByText("consegnalo a mano allo SDI").waitFor();
});

test("a reminder asks for the instalment that is chosen, until its text is the user's own", async () => {
  const installments = [
    { id: "due-rata-1", dueDate: "2025-03-31", amount: 400 },
    { id: "due-rata-2", dueDate: "2025-04-30", amount: 820 },
  ];
  const companyId = "company-initial";
  // The invoice's own due date is that of the second instalment. The date 2025-03-31 in the first
  // message can therefore only come from the instalment that is chosen.
  const due = invoice({ companyId, dueDate: "2025-04-30", installments, accountingMovementId: "m1" });
  const { page } = await openView("Spese, F24 e banca", undefined, {
    customers: [{ id: "rossi", companyId, denominazione: "Rossi Spa" } as Counterparty],
    invoices: [due],
  });
  await page.getByRole("tab", { name: "Partite aperte" }).click();
  await page.getByRole("button", { name: "Prepara sollecito" }).click();
  const choice = page.getByRole("combobox", { name: "Rata da sollecitare" });
  const message = page.getByRole("textbox", { name: "Messaggio" });
  expect(await message.inputValue()).toContain("400,00\u00a0€ relativo alla fattura 1/2026, con scadenza 2025-03-31.");
  await choice.selectOption("due-rata-2");
  expect(await message.inputValue()).toContain("820,00\u00a0€ relativo alla fattura 1/2026, con scadenza 2025-04-30.");
  // From here on the text belongs to the user: going back to the first instalment must not write
  // the 400,00 message over it.
  await message.fill("Vi ricordo la rata.");
  await choice.selectOption("due-rata-1");
  expect(await message.inputValue()).toBe("Vi ricordo la rata.");
});
