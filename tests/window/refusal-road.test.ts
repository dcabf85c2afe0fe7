/*
 * Follows an issued invoice that the exchange system refuses, through its replacement to delivery
 * and preservation. The tests start from the same archive with one draft, and differ in how the
 * answer comes in: by certified mail from a local IMAP server, or entered by hand. The helpers
 * hand the window on to one another: openInvoice leaves the invoice open, handOver and replace
 * expect it so, and replace ends with the new one open. The path that handOver gives lets a test
 * read the XML or name an answer after it.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { createSeedData } from "../../main/storage/seed";
import type { Counterparty, Snapshot } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { formatEuro } from "../../shared/format";
import { defaultPecSettings } from "../../shared/pec";
import { invoice } from "../support/books";
import { mailCertificate, startImapServer, useMailServers } from "../support/mail-servers";
import { expectValidXml } from "../support/official-schema";
import { dataLoaded, people } from "../support/page";
import { realCompany } from "../support/requests";
import { field, press, submit, tab } from "../support/steps";
import { startWith } from "./steps";

useMailServers();

/**
 * The draft is issued today because owesVat looks at the present month. From a day such as
 * 2026-03-20 the slice takes 2026, and the label becomes "Fattura 1/2026".
 */
const today = todayUtc();
const year = Number(today.slice(0, 4));
const companyId = "company-initial";
const document = `Fattura 1/${year}`;
const credentials = { username: "ditta@pec.example", password: "segreta" };

/** A company with its preservation, and an invoice of today that is still a draft. */
async function archive(): Promise<Snapshot> {
  const seed = createSeedData();
  const address = { indirizzo: "Corso Francia 20", comune: "Torino", provincia: "TO", cap: "10143", paese: "IT" };
  const numbers = { partitaIva: "07643520567", codiceFiscale: "07643520567", codiceSdi: "ABC1234", pec: "" };
  const customer: Counterparty = { id: "nardi", companyId, denominazione: "Tessitura Nardi", ...numbers, ...address };
  const draft = { companyId, customerId: "nardi", year, issueDate: today, dueDate: today };
  return {
    ...seed,
    companies: [realCompany()],
    users: await people(),
    customers: [customer],
    invoices: [invoice({ ...draft, state: "bozza", sdiState: "non_inviata", createdAt: `${today}T00:00:00.000Z` })],
    conservationSettings: [
      {
        ...{ companyId, enabled: true, agreementConfirmed: true, apiKeyStored: false },
        ...{ providerType: "agenzia_entrate", providerName: "Agenzia delle Entrate" },
      },
    ],
  };
}

/** Whether the VAT of the invoice counts in the present month. */
async function owesVat(page: Page, owed: boolean): Promise<void> {
  await press(page, "IVA e scadenze fiscali");
  const totals = page.getByRole("group", { name: "Filtri registri IVA" });
  // The figure is polled, as the registers may still be loading. Without any text the result is
  // undefined, which equals neither true nor false, so a missing group can't pass for VAT that
  // isn't owed.
  await expect.poll(async () => (await totals.textContent())?.includes(formatEuro(220))).toBe(owed);
}

async function openInvoice(page: Page): Promise<void> {
  await press(page, "Fatture e documenti");
  // This is the label built at the top, not the browser's document. The replacement has number 1
  // as well, so the same label finds it.
  await press(page, document);
}

/** Issues the invoice that is open and writes the file that its user hands over, whose path it gives. */
async function handOver(page: Page): Promise<string> {
  await press(page, "Emetti");
  await press(page, "Scarica XML");
  const notice = page.getByRole("status").filter({ hasText: "XML scaricato" });
  const path = await notice.locator("small").textContent();
  // Once this message is gone, a later call can't read the path of the former file from it.
  await press(page, "Chiudi messaggio");
  return path!;
}

/** From the refused invoice that is open to the one in its place. */
async function replace(page: Page, putRight = async () => {}): Promise<void> {
  await press(page, "Scrivi la sostituta");
  // Corrections run while the form of the replacement is open and before it is created, so they
  // can still get into the new invoice. By default there are none.
  await putRight();
  await press(page, "Crea fattura attiva");
  await page.getByText("Fattura 1 salvata e sincronizzata nel Core.").waitFor();
  await press(page, "Chiudi messaggio");
  await press(page, document);
}

async function preserve(page: Page): Promise<void> {
  await press(page, "Sicurezza e backup");
  await tab(page, "Conservazione elettronica");
  await press(page, "Invia");
  await page.getByText("Documento tracciato nello stato preso in carico.").waitFor();
}

test("an invoice that is refused by certified mail is replaced, delivered and preserved", async (context) => {
  // The server is given this array while it is still empty, and answers are added during the test,
  // so the application has to find them at its next synchronization.
  const messages: string[] = [];
  const { port } = await startImapServer({ ...credentials, messages });
  const mailbox = { ...defaultPecSettings(companyId, credentials.username), ...credentials, passwordStored: true };
  const servers = { enabled: true, imapHost: "localhost", smtpHost: "localhost", imapPort: port };
  const folder = await mkdtemp(join(tmpdir(), "telvara-certificate-"));
  context.onTestFinished(() => rm(folder, { recursive: true, force: true }));
  // Node reads NODE_EXTRA_CA_CERTS once, when a process starts. The certificate must therefore be
  // on disk before startWith, or the encrypted connection to the local mail server would not be
  // accepted.
  const certificate = join(folder, "mail.pem");
  await writeFile(certificate, mailCertificate);
  const page = await startWith({ ...(await archive()), pecMailboxSettings: [{ ...mailbox, ...servers }] }, "platform", {
    NODE_EXTRA_CA_CERTS: certificate,
  });
  await dataLoaded(page);

  /** The exchange system answers to a file, and its user reads the mailbox. */
  const answers = async (path: string, kind: string, said: string) => {
    const from = '"Per conto di: sdi21@pec.fatturapa.it" <posta-certificata@pec.example>';
    // An answer is tied to its invoice by the file name alone: for IT01234567897_00001.xml and
    // kind NS this gives IT01234567897_00001_NS_001.xml. NS tells of a refusal, RC of a delivery.
    const file = `${basename(path, ".xml")}_${kind}_001.xml`;
    messages.push(`Date: ${new Date().toUTCString()}\r\nFrom: ${from}\r\nSubject: Esito\r\nFiles: ${file}`);
    await press(page, "PEC e ricevute");
    await press(page, "Sincronizza inbox");
    await page.getByText(said).first().waitFor();
  };

  await openInvoice(page);
  const first = await handOver(page);
  expect(basename(first)).toMatch(/^IT01234567897_[0-9A-Z]{5}\.xml$/);
  await expectValidXml(await readFile(first, "utf8"));
  await press(page, "Chiudi");
  // Issuing is enough for the VAT to count; the refusal that follows takes it out again.
  await owesVat(page, true);
  await answers(first, "NS", `${document} scartata dallo SDI: aprila e scrivi la sostituta.`);
  await owesVat(page, false);

  await openInvoice(page);
  await replace(page);
  const second = await handOver(page);
  // Both invoices bear the same number, so only a new file name keeps the answer to the second
  // apart from the one to the first.
  expect(basename(second)).not.toBe(basename(first));
  await press(page, "Chiudi");
  // The mailbox still holds the refusal beside the receipt, hence two messages.
  await answers(second, "RC", "Sincronizzati 2 messaggi PEC.");
  await preserve(page);
});

test("whoever has no mailbox enters what the portal says of his invoice", async () => {
  const page = await startWith(await archive(), "platform");
  await dataLoaded(page);
  await openInvoice(page);
  await handOver(page);
  // A refusal has to be confirmed in a second step, whereas the delivery further down is recorded
  // at one press.
  await press(page, "Scartata");
  await submit(page, "Registra lo scarto");
  await replace(page);
  await handOver(page);
  await press(page, "Consegnata");
  await page.getByText("Fattura gia consegnata.").waitFor();
  await press(page, "Chiudi");
  await owesVat(page, true);
  await preserve(page);
});

test("a wrong recipient code is put right from the refused invoice, and the next file bears the right one", async () => {
  const data = await archive();
  // The wrong code has seven characters like the right one, so its length doesn't give it away and
  // the invoice can be issued with it.
  const page = await startWith({ ...data, customers: [{ ...data.customers[0]!, codiceSdi: "WRONG12" }] }, "admin");
  await dataLoaded(page);
  await openInvoice(page);
  const recipientCode = async (path: string) => /<CodiceDestinatario>(\w+)</.exec(await readFile(path, "utf8"))?.[1];
  expect(await recipientCode(await handOver(page))).toBe("WRONG12");
  await press(page, "Scartata");
  await submit(page, "Registra lo scarto");
  await replace(page, async () => {
    await press(page, "Correggi i dati del cliente");
    await field(page, "Codice SDI").fill("ABC1234");
    await submit(page, "Salva anagrafica");
    await page.getByText("Codice SDI: ABC1234 al posto di WRONG12").waitFor();
    await submit(page, "Sostituisci i dati");
    // replace() goes on to create the invoice as soon as this function ends, so the dialog over
    // the form has to be gone by then.
    await page.getByRole("dialog", { name: "Dati di Tessitura Nardi" }).waitFor({ state: "detached" });
  });
  // Reading the new file proves that the correction reached the XML and not just the customer's
  // record.
  expect(await recipientCode(await handOver(page))).toBe("ABC1234");
});
