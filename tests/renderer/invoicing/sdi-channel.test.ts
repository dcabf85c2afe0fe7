/*
 * Checks what the page says about the SDI channel in three situations: no provider chosen, a
 * channel whose queue is worked by hand, and a channel shared between companies. A common helper
 * builds the application, signs a user in and opens one view, so a test supplies just the data and
 * the user that matter to it.
 */
import { expect, test } from "vitest";
import type { Counterparty, Snapshot } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { application, realCompany } from "../../support/requests";

const openPage = pageOpener();

/**
 * The archive is spread last, so it may also replace the default users. It has to be complete
 * before signing in, as the view is opened straight away.
 */
async function openView(name: string, archive?: Partial<Snapshot>, user = "platform") {
  const app = application({ users: await people(), ...archive });
  const page = await openPage(app);
  await signInAs(page, user);
  await page.getByRole("button", { name }).click();
  return { app, page };
}

test("a channel without provider sends nothing, whatever was ticked", async () => {
  const { app, page } = await openView("Invio SDI");
  const automatic = page.getByRole("checkbox", { name: "Abilita invio automatico" });
  await automatic.check();
  await page.getByRole("button", { name: "Salva canale SDI" }).click();
  await page.getByText("Canale SDI salvato.").waitFor();

  // The tick is not kept: in manual mode the channel is stored as disabled.
  expect(app.data.sdiProviderSettings).toMatchObject({ mode: "manuale", enabled: false });
  // The box is polled because it may be redrawn a moment after the message appears.
  await expect.poll(() => automatic.isChecked()).toBe(false);
});

test("whose queue nobody works on is told to hand the invoice over", async () => {
  const companyId = "company-initial";
  const address = { indirizzo: "Via Roma 1", comune: "Roma", provincia: "RM", cap: "00100", paese: "IT" };
  const customer = { id: "rossi", companyId, denominazione: "Rossi Spa", partitaIva: "01234567890", ...address };
  // The channel is enabled by PEC and the invoice is issued but unsent, so the send button is
  // there; pressing it ends in the advice to deliver by hand.
  const { page } = await openView("Fatture e documenti", {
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

test("whoever shares the channel with other companies sees it, and whom to ask", async () => {
  // A second company makes the channel a shared one. The admin can read its state but finds no
  // save button, and the request for a change leads to the chat.
  const companies = [realCompany(), { ...realCompany(), id: "company-other" }];
  const { page } = await openView("Invio SDI", { companies }, "admin");
  await page.getByText("lo cambia solo chi la gestisce: ").waitFor();
  expect(await page.getByText("Solo fallback XML").count()).toBe(1);
  expect(await page.getByRole("button", { name: "Salva canale SDI" }).count()).toBe(0);
  await page.getByRole("button", { name: "Chiedi una modifica" }).click();
  await page.getByRole("heading", { name: "Chat e ticket" }).first().waitFor();
});
