/*
 * Opens an issued invoice whose SDI channel lacks its PEC address and tries two steps that come to
 * nothing, sending and classifying. Both must leave a message, and the dialog has to stay open.
 * Buttons are looked up inside the dialog, so that equally named ones on the page behind it cannot
 * match.
 */
import { expect, test } from "vitest";
import type { Counterparty } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";

const openPage = pageOpener();
const companyId = "company-initial";

test("an invoice says what became of a step, also of one that was refused", async () => {
  const issued = invoice({ companyId, state: "emessa", sdiState: "non_inviata" });
  const customers = [{ id: "rossi", companyId, denominazione: "Rossi" } as Counterparty];
  const sdiProviderSettings = { enabled: true, mode: "pec", providerName: "", apiKeyStored: false } as const;
  const app = application({ users: await people(), invoices: [issued], customers, sdiProviderSettings });
  const page = await openPage(app);
  await signInAs(page, "platform");
  await page.getByRole("button", { name: "Fatture e documenti" }).click();
  await page.getByRole("button", { name: "Fattura 1/2026" }).click();
  const detail = page.getByRole("dialog", { name: "Fattura 1/2026" });

  await detail.getByRole("button", { name: "Invia con SDI" }).click();
  // The refusal shows twice in the dialog: as an alert for the moment, and in other words as the
  // outcome of the step.
  await detail.getByRole("alert").getByText("Configura la PEC del canale SDI prima dell'invio automatico.").waitFor();
  await detail.getByText("Invio automatico bloccato: PEC del canale SDI mancante.").waitFor();

  await detail.getByRole("button", { name: "Classifica" }).click();
  // This answer is sought in the whole page, not in the dialog. Waiting for it first matters, as
  // isVisible looks only once and does not wait.
  await page.getByRole("status").getByText("Nessuna regola riconosce le righe di questa fattura.").waitFor();
  expect(await detail.isVisible()).toBe(true);
});
