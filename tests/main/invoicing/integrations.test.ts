/*
 * Walks a buyer's own document for a purchase through the commands that users call, from draft to
 * ledger, and compares what the XML, the books and the VAT registers then say. The helper
 * integrate starts a fresh application for each call and runs create, issue, preview, export and
 * post in that order, since each step works on the state that the one before it left. The test
 * about a missing address runs its commands itself, because its first attempt to issue has to
 * fail. The shared supplier and draft are spread into variants and never changed.
 */
import { expect, test } from "vitest";
import { parseFatturaPaXml } from "../../../main/services/invoicing/fatturapa-reader";
import type { Counterparty, Invoice, InvoiceDraftPayload } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { expectValidXml } from "../../support/official-schema";
import { application, realCompany } from "../../support/requests";

const companyId = "company-initial";
const supplier: Counterparty = {
  id: "dupont",
  companyId,
  kind: "fornitore",
  denominazione: "Dupont SA",
  partitaIva: "",
  codiceFiscale: "FR12345678901",
  codiceSdi: "XXXXXXX",
  pec: "",
  indirizzo: "Rue de la Paix 1",
  comune: "Paris",
  provincia: "",
  cap: "00000",
  paese: "FR",
};
const draft: InvoiceDraftPayload = {
  customerId: "dupont",
  issueDate: "2026-03-10",
  dueDate: "2026-04-10",
  type: "TD17",
  paymentMode: "MP05",
  paymentTerms: "TP02",
  lines: [{ description: "Licenze", quantity: 1, unitPrice: 1000, vatRate: 22, accountCode: "705.002" }],
};

/** The purchase integrated, sent and posted, with what the books then say. */
async function integrate(parts: Partial<InvoiceDraftPayload> = {}, received: Invoice[] = []) {
  // The supplier is stored among the customers because the draft names its counterparty by
  // customerId, whichever side he stands on.
  const app = application({ companies: [realCompany()], customers: [supplier], invoices: received });
  const { id: invoiceId } = await app.command("platform", "invoice.create", { ...draft, ...parts });
  await app.command("platform", "invoice.issue", { invoiceId });
  const xml = await app.ask("platform", "invoice.xmlPreview", { invoiceId });
  await app.command("platform", "invoice.exportXml", { invoiceId });
  const movement = await app.command("platform", "invoice.postAccounting", { invoiceId });
  // One signed number stands for both columns: a debit prints as it is, a credit as negative. A
  // balanced movement therefore adds up to zero.
  const entries = movement.lines.map(({ accountCode, debit, credit }) => `${accountCode} ${debit || -credit}`);
  const registers = await app.ask("platform", "vat.registers");
  return {
    app,
    invoiceId,
    xml,
    entries,
    registers: registers.map(({ sectional, vat }) => `${sectional} ${vat}`).sort(),
  };
}

test("the integration of a purchase owes and recovers its VAT, and is a cost and a debt, no sale", async () => {
  const { app, invoiceId, xml, entries, registers } = await integrate();

  // 22% of 1000 is 220, booked once as recoverable and once as owed, so the two cancel out and
  // 1000 remains as cost and debt. The account 705.002 that the draft's line names doesn't appear.
  expect(entries).toEqual(["610.001 1000", "260.002 220", "260.001 -220", "220.001 -1000"]);
  expect(registers).toEqual(["acquisti_ue 220", "vendite_ue 220"]);
  // The total with VAT is 1220, but the supplier is owed 1000: the 220 stands in both registers
  // and is not paid to him.
  expect(await app.ask("platform", "invoice.detail", { invoiceId })).toMatchObject({ number: "1", amountDue: 1000 });
  const year = await app.ask("platform", "management.series", { year: 2026 });
  expect(year).toMatchObject([{ month: "Mar", revenues: 0, directCosts: 1000 }]);
  await expect(app.command("platform", "reminder.create", { invoiceId, channel: "pec" })).rejects.toThrow(
    "solo per una fattura attiva",
  );

  const [document] = parseFatturaPaXml(xml);
  // The supplier is the seller in the XML although the buyer issues it. His number comes from
  // codiceFiscale, the field that holds it here.
  expect(document).toMatchObject({
    supplier: { name: "Dupont SA", vat: "FR12345678901" },
    customer: { name: "Officina Bellini S.r.l." },
    installments: [{ amount: 1000 }],
  });
  await expectValidXml(xml);

  // Issued outside the application it is none either, whatever cycle its user says.
  const elsewhere = application();
  const imported = await elsewhere.command("platform", "invoice.importXml", { xml, cycle: "attiva" });
  expect(imported).toMatchObject({ cycle: "passiva", supplierName: "Dupont SA", totale: 1220, amountDue: 1000 });
});

test("a supplier whose address was missing is entered again, and the integration of his invoice goes out", async () => {
  const known = { ...supplier, partitaIva: "FR12345678901", codiceFiscale: "", indirizzo: "", comune: "" };
  const app = application({ companies: [realCompany()], customers: [known] });
  const { id: invoiceId } = await app.command("operator", "invoice.create", draft);
  // Called twice for the same invoice: the refusal must leave it a draft, or the second call could
  // not succeed.
  const issue = () => app.command("operator", "invoice.issue", { invoiceId });
  await expect(issue()).rejects.toThrow("Indirizzo cliente obbligatorio");
  // The form carries neither id nor company, and the number comes without its FR prefix. It must
  // still find the stored supplier, as the returned id "dupont" shows, for the draft points to
  // that id.
  const { id: _id, companyId: _companyId, ...entered } = { ...supplier, partitaIva: "12345678901", codiceFiscale: "" };
  expect(await app.command("operator", "customer.create", entered)).toMatchObject({ id: "dupont", comune: "Paris" });
  expect(await issue()).toMatchObject({ state: "emessa" });
});

test("an invoice that was received with its cost and its debt gets the VAT alone", async () => {
  const line = { id: "l", description: "Posa", quantity: 1, unitPrice: 1000, vatRate: 0, vatNature: "N6.3" };
  const reverse = { lines: [line], imposta: 0, totale: 1000, amountDue: 1000 };
  const received = invoice({ companyId, customerId: "dupont", cycle: "passiva", number: "77", ...reverse });
  // The received invoice has the id f1 from its builder, which is how relatedInvoiceId finds it
  // and number 77 gets into the XML.
  const { app, invoiceId, xml, entries } = await integrate({ type: "TD16", relatedInvoiceId: "f1" }, [received]);

  expect(entries).toEqual(["260.002 220", "260.001 -220"]);
  expect(await app.ask("platform", "invoice.detail", { invoiceId })).toMatchObject({ amountDue: 0 });
  // The cost of 1000 is counted from the received invoice alone; with the integration's it would
  // be 2000.
  expect(await app.ask("platform", "management.series", { year: 2026 })).toMatchObject([{ directCosts: 1000 }]);
  expect(xml).toContain("<IdDocumento>77</IdDocumento>");
  await expectValidXml(xml);

  // It has the same party and the same id, but isn't a received invoice, so the link is refused.
  const sale = invoice({ companyId, customerId: "dupont" });
  await expect(integrate({ relatedInvoiceId: "f1" }, [sale])).rejects.toThrow("ricevuta dallo stesso fornitore");
});
