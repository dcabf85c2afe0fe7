import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import type { Counterparty } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { application, realCompany } from "../../support/requests";

const openPage = pageOpener();
const companyId = "company-initial";
const customer: Counterparty = {
  id: "rossi",
  companyId,
  denominazione: "Rossi Spa",
  partitaIva: "01234567890",
  codiceFiscale: "01234567890",
  codiceSdi: "ABC1234",
  pec: "",
  indirizzo: "Via Roma 1",
  comune: "Roma",
  provincia: "RM",
  cap: "00100",
  paese: "IT",
};

async function openInvoice(page: Page): Promise<Locator> {
  await signInAs(page, "platform");
  await page.getByRole("button", { name: "Fatture e documenti" }).click();
  await page.getByRole("button", { name: "Fattura 1/2026" }).click();
  return page.getByRole("dialog", { name: "Fattura 1/2026" });
}

test("an invoice says what became of a step, also of one that was refused", async () => {
  const issued = invoice({ companyId, state: "emessa", sdiState: "non_inviata" });
  const customers = [{ id: "rossi", companyId, denominazione: "Rossi" } as Counterparty];
  const sdiProviderSettings = { enabled: true, mode: "pec", providerName: "", apiKeyStored: false } as const;
  const app = application({ users: await people(), invoices: [issued], customers, sdiProviderSettings });
  const detail = await openInvoice(await openPage(app));

  await detail.getByRole("button", { name: "Invia con SDI" }).click();
  await detail.getByRole("alert").getByText("Configura la PEC del canale SDI prima dell'invio automatico.").waitFor();
  await detail.getByText("Invio automatico bloccato: PEC del canale SDI mancante.").waitFor();

  await detail.getByRole("button", { name: "Classifica" }).click();
  await detail.page().getByRole("status").getByText("Nessuna regola riconosce le righe di questa fattura.").waitFor();
  expect(await detail.isVisible()).toBe(true);
});

test("a new archive leads from the company's data to the file that its user hands over", async () => {
  const draft = invoice({ companyId, state: "bozza", sdiState: "non_inviata" });
  const app = application({ users: await people(), invoices: [draft], customers: [customer] });
  const detail = await openInvoice(await openPage(app));
  const company = detail.page().getByRole("dialog", { name: "Modifica azienda" });
  const accented = () => detail.locator(".action-bar .primary").allTextContents();

  // Nobody invoices in the name that the archive has invented.
  await detail.getByText("Inserisci la ragione sociale reale dell'azienda.").waitFor();
  expect(await detail.getByRole("button", { name: "Emetti" }).isDisabled()).toBe(true);
  await detail.getByRole("button", { name: "Completa i dati" }).click();
  const data = realCompany();
  for (const [label, text] of Object.entries({
    "Ragione sociale": data.ragioneSociale,
    "Partita IVA": data.partitaIva,
    "Codice fiscale": data.codiceFiscale,
    "Codice ATECO": data.ateco,
    Indirizzo: data.indirizzo,
    CAP: data.cap,
    Comune: data.comune,
    Provincia: data.provincia,
    Telefono: data.telefono,
    PEC: data.pec,
    IBAN: data.iban,
  })) {
    await company.getByLabel(label, { exact: true }).fill(text);
  }
  await company.getByRole("button", { name: "Salva azienda" }).click();
  await company.waitFor({ state: "detached" });

  await detail.getByRole("button", { name: "Emetti" }).click();
  await detail.getByText("caricalo sul portale Fatture e Corrispettivi").waitFor();
  expect(await accented()).toEqual(["Scarica XML"]);
  expect(await detail.getByRole("button", { name: "Invia con SDI" }).count()).toBe(0);
  await detail.getByRole("button", { name: "Scarica XML" }).click();
  await expect.poll(() => app.data.invoices[0]!.sdiState).toBe("inviata");
});
