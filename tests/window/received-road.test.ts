/*
 * Takes an accountant through the import of received invoices and credit notes, once from a mixed
 * set of files on disk and once from forty made in memory. Both tests open the window on a seeded
 * archive with one company and find their way by the texts that users see. The first goes on to
 * the journal, a payment and a refund, so its later stages rest on the amounts that earlier ones
 * leave open. The second chooses the same files three times and tells by the counts which ones are
 * already in.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { createSeedData } from "../../main/storage/seed";
import { dataLoaded, people } from "../support/page";
import { receivedXml } from "../support/received";
import { choice, field, press, submit, tab } from "../support/steps";
import { shows, startWith } from "./steps";

test("a supplier's files, from their import to the refund of what a note credits", async () => {
  const seed = createSeedData();
  const company = { ...seed.companies[0]!, ragioneSociale: "Officina Bellini S.r.l.", partitaIva: "12345678901" };
  const page = await startWith({ ...seed, users: await people(), companies: [company] }, "accountant");
  const folder = await mkdtemp(join(tmpdir(), "telvara-received-"));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  // Note NC1 names invoice 41 by this reference, though its file stands before the invoice's:
  // string keys keep the order in which they are written.
  const related = "<DatiFattureCollegate><IdDocumento>41</IdDocumento></DatiFattureCollegate>";
  // Three of the eight files chosen must stay out: c-doppia.xml repeats invoice 41, d-altrui.xml
  // is made out to another customer than the company, and e-rotta.xml breaks off after 500
  // characters.
  const files = {
    "a-nota.xml": receivedXml({ type: "TD04", number: "NC1", date: "2026-03-20", lines: [[500, 110]], related }),
    "b-fattura.xml": receivedXml({ number: "41" }),
    "c-doppia.xml": receivedXml({ number: "41" }),
    "d-altrui.xml": receivedXml({ number: "42", customer: "11111111115" }),
    "e-rotta.xml": receivedXml({ number: "43" }).slice(0, 500),
    "f-libera.xml": receivedXml({ type: "TD04", number: "NC2", date: "2026-03-20", lines: [[100, 22]] }),
    "g-acconto.xml": receivedXml({ number: "44", payments: [920] }),
  };
  for (const [name, xml] of Object.entries(files)) await writeFile(join(folder, name), xml);
  const chosen = [...Object.keys(files).map((name) => join(folder, name)), "tests/fixtures/fatturapa/bollo.xml"];
  await dataLoaded(page);

  await press(page, "Fatture da verificare");
  await press(page, /^Import XML passivo/);
  await page.getByLabel("File XML").setInputFiles(chosen);
  await press(page, "Importa XML passivo");
  const question = page.getByRole("dialog", { name: "Importare lo stesso questi file?" });
  await question.waitFor();
  // Enter gives the answer that leaves the files in question out.
  await page.keyboard.press("Enter");
  const outcomes = page.getByRole("dialog", { name: "3 di 8 file non importati" });
  await outcomes.waitFor();
  await outcomes.getByRole("button", { name: "Chiudi" }).click();

  // All of them come into the journal, and the invoice is paid as far as the note that came first leaves it open.
  await press(page, "Prima nota contabile");
  await shows(page, "Fatture da registrare", "6");
  await page.locator('[data-key="Fatture da registrare"] button').click();
  // Waiting for the lower count before the next press keeps a click from meeting a view that is
  // not yet renewed. The counts are strings because shows() writes a number as an amount in euros.
  for (const left of ["5", "4", "3", "2", "1", "0"]) {
    await press(page, "Registra");
    await shows(page, "Fatture da registrare", left);
  }
  await press(page, "Spese, F24 e banca");
  await tab(page, "Partite aperte");
  const item = page.getByRole("row", { name: /Fattura 41\/2026/ });
  await item.getByRole("button", { name: "Registra pagamento" }).click();
  // NC1 credits 500 plus 110 of VAT, and the form proposes the 610,00 that this leaves open on
  // invoice 41.
  expect(await field(page, "Importo").inputValue()).toBe("610,00");
  await submit(page, "Registra pagamento");
  await page.getByText(/^Pagamento registrato e collegato alla fattura/).waitFor();

  // The other note says nothing of its invoice.
  await press(page, "Fatture da verificare");
  await tab(page, "Fatture passive");
  await press(page, "Fattura 44/2026");
  await page.getByText(/Il documento chiede di pagare 920,00/).waitFor();
  await submit(page, "Chiudi");
  await press(page, "Nota di credito NC2/2026");
  // Options count from zero, so this takes the third one. It has to be invoice 41, as the message
  // after the link shows, so the step depends on the order of the list.
  await choice(page, "Fattura rettificata").selectOption({ index: 2 });
  await submit(page, "Collega");
  await page.getByText("Nota collegata alla Fattura 41/2026.").waitFor();
  await submit(page, "Registra rimborso");
  // NC2 credits 100 plus 22 of VAT. Invoice 41 is settled by then, through NC1 and the payment, so
  // the 122,00 comes back as a refund.
  expect(await field(page, "Importo").inputValue()).toBe("122,00");
  await submit(page, "Registra rimborso");
  await page.getByText(/^Rimborso registrato e collegato alla fattura/).waitFor();
  await press(page, "Spese, F24 e banca");
  await tab(page, "Partite aperte");
  await shows(page, "Debiti aperti", 1372);
});

test("an import that is stopped names what isn't in, and the same files go on from there", async () => {
  const seed = createSeedData();
  const company = { ...seed.companies[0]!, ragioneSociale: "Officina Bellini S.r.l.", partitaIva: "12345678901" };
  const page = await startWith({ ...seed, users: await people(), companies: [company] }, "accountant");
  const files = Array.from({ length: 40 }, (_, place) => ({
    name: `fattura-${place + 1}.xml`,
    mimeType: "text/xml",
    buffer: Buffer.from(receivedXml({ number: `${place + 1}` })),
  }));
  const choose = async () => {
    await press(page, "Fatture da verificare");
    await press(page, /^Import XML passivo/);
    await page.getByLabel("File XML").setInputFiles(files);
    await press(page, "Importa XML passivo");
  };
  // The ending of the word changes with the number of files in question, which is not known before
  // the import is stopped.
  const question = page.getByRole("dialog", { name: /^Importare lo stesso quest[oi] file\?$/ });
  const outcomes = page.getByRole("dialog", { name: /^\d+ di 40 file non importati$/ });
  const missing = async () => Number.parseInt((await outcomes.getByRole("heading").textContent())!, 10);
  await dataLoaded(page);

  await choose();
  // Stopping at 2 to 9 of 40 makes sure that some files are in and many are not; both later counts
  // need that.
  await page
    .getByRole("dialog", { name: "Importazione dei file" })
    .getByText(/^[2-9] di 40$/)
    .waitFor();
  await page.keyboard.press("Escape");
  await outcomes.waitFor();
  const left = await missing();
  expect(left).toBeGreaterThan(0);
  const stopped = outcomes.getByRole("listitem").filter({ hasText: "Non importato: ti sei fermato prima." });
  expect(await stopped.count()).toBe(left);
  expect(await outcomes.getByText("fattura-40.xml").count()).toBe(1);
  await submit(page, "Chiudi");

  await choose();
  await question.waitFor();
  await page.keyboard.press("Enter");
  await outcomes.waitFor();
  // If 37 files were left out at first, 3 are in. The second round asks about those 3, Enter
  // leaves them out, and the other 37 are imported: 40 - 37 = 3 missing.
  expect(await missing()).toBe(40 - left);
  await submit(page, "Chiudi");

  // However long the list is, one reads first what is asked.
  await choose();
  await question.waitFor();
  const heading = (await question.getByRole("heading").boundingBox())!;
  // Positions count from the top of the window, so a heading that is scrolled out above it would
  // have a negative one.
  expect(heading.y).toBeGreaterThan(0);
  await page.keyboard.press("Enter");
  await outcomes.waitFor();
  expect(await missing()).toBe(40);
});
