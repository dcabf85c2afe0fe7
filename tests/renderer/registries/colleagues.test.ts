/*
 * Checks that saving a form sends only the fields its user has touched, for the company, the
 * mailbox and the SDI channel. Each of the three rounds has the same order, on which the test
 * depends: the form is opened and a field typed, then a colleague changes other fields by command,
 * and only then is the form saved. Both changes must be in the data afterwards.
 */
import { expect, test } from "vitest";
import { startingCompany } from "../../../shared/companies";
import { defaultPecSettings } from "../../../shared/pec";
import { pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";

const openPage = pageOpener();

test("a form saves what its user changed, and leaves what a colleague changed meanwhile", async () => {
  const company = { ...startingCompany(), ragioneSociale: "Gallo S.r.l.", partitaIva: "01234567890" };
  const servers = { imapHost: "imap.pec.it", smtpHost: "smtp.pec.it" };
  const app = application({
    users: await people(),
    companies: [company],
    pecMailboxSettings: [{ ...defaultPecSettings(company.id, "gallo@pec.it"), ...servers, password: "segreta" }],
  });
  const page = await openPage(app);
  await signInAs(page, "platform");
  // A name may belong to more than one button on the page, so the first is taken.
  const open = (name: string) => page.getByRole("button", { name, exact: true }).first().click();

  await open("Dati azienda");
  await open("Modifica");
  await page.getByLabel("Telefono", { exact: true }).fill("02 999");
  // The open form still holds the old IBAN and regime. Sending all of its fields would put them
  // back over the colleague's values.
  await app.command("admin", "company.upsert", { id: company.id, iban: "IT00X", accountingRegime: "semplificata" });
  await open("Salva azienda");
  await page.getByText("Dati di Gallo S.r.l. salvati.").waitFor();
  expect(app.data.companies).toMatchObject([
    { telefono: "02 999", iban: "IT00X", accountingRegime: "semplificata", legalForm: "societa_capitali" },
  ]);

  await open("PEC e ricevute");
  await page.getByLabel("Nome provider").fill("Posta sicura");
  await app.command("admin", "pec.updateSettings", { companyId: company.id, smtpHost: "smtp2.pec.it" });
  await open("Salva PEC");
  await page.getByText("Casella PEC salvata.").waitFor();
  // Four sources meet here: the name from the form, the outgoing server from the colleague, and
  // the incoming server and password as they were at the start.
  expect(app.data.pecMailboxSettings).toMatchObject([
    { providerName: "Posta sicura", smtpHost: "smtp2.pec.it", imapHost: "imap.pec.it", password: "segreta" },
  ]);

  await open("Invio SDI");
  await page.getByLabel("Intermediario").fill("Canale");
  await app.command("admin", "sdi.updateProvider", { pecAddress: "sdi@pec.it", mode: "pec", enabled: true });
  await open("Salva canale SDI");
  await page.getByText("Canale SDI salvato.").waitFor();
  // The channel is a single record for the whole installation, not a list by company as with the
  // mailboxes, but the same rule holds.
  expect(app.data.sdiProviderSettings).toMatchObject({ providerName: "Canale", pecAddress: "sdi@pec.it", mode: "pec" });
});
