import { describe, expect, it, test } from "vitest";
import { migrateSnapshot } from "../../../main/storage/migration";
import type { Invoice, InvoiceDraftPayload, Snapshot } from "../../../shared/contracts";
import { defaultPecSettings } from "../../../shared/pec";
import { invoice } from "../../support/books";
import { startImapServer, useMailServers } from "../../support/mail-servers";
import { application } from "../../support/requests";

const companyId = "company-initial";
const file = "IT12345678901_A1B2C";
const credentials = { username: "ditta@pec.it", password: "segreta" };
const exchange = '"Per conto di: sdi21@pec.fatturapa.it" <posta-certificata@pec.gestore.it>';

const customer = { id: "rossi", companyId, denominazione: "Rossi Spa" } as Snapshot["customers"][number];
const sent = (parts: Partial<Invoice> = {}) => invoice({ companyId, sdiFileName: file, ...parts });

describe("a receipt of the exchange system", () => {
  useMailServers();

  const message = (subject: string, { from = exchange, files = "", day = 12 } = {}) =>
    [
      `Date: ${day} Mar 2026 10:00:00 +0100`,
      `From: ${from}`,
      `Subject: ${subject}`,
      ...(files ? [`Files: ${files}`] : []),
    ].join("\r\n");

  /** What a mailbox makes of the invoices of its company, read twice. */
  async function reading(messages: string[], ...invoices: Invoice[]) {
    const imap = await startImapServer({ ...credentials, messages });
    const mailbox = { ...defaultPecSettings(companyId, "ditta@pec.it"), ...credentials, enabled: true };
    const servers = { imapHost: "localhost", smtpHost: "localhost", imapPort: imap.port, passwordStored: true };
    const app = application({ customers: [customer], invoices, pecMailboxSettings: [{ ...mailbox, ...servers }] });
    const { message } = await app.command("admin", "pec.syncMessages", { companyId });
    const read = app.data;
    await app.command("admin", "pec.syncMessages", { companyId });
    expect([app.data.invoices, app.data.sdiLogs, app.data.movements]).toEqual([
      read.invoices,
      read.sdiLogs,
      read.movements,
    ]);
    return { app, message, states: app.data.invoices.map(({ sdiState }) => sdiState) };
  }

  it.each<[what: string, message: string, state: Invoice["sdiState"]]>([
    ["refuses", message("Notifica", { files: `${file}_NS_001.xml` }), "scartata"],
    ["delivers", message("Notifica", { files: `${file}_RC_001.xml` }), "consegnata"],
    [
      "leaves it for the customer",
      message("Notifica di mancata consegna", { files: `${file}_MC_001.xml` }),
      "consegnata",
    ],
    ["names the file in its subject", message(`Esito ${file.toLowerCase()}_ns_001.xml.p7m`), "scartata"],
    ["is a public office's", message("Notifica", { files: `${file}_DT_001.xml` }), "inviata"],
    ["has reached only the exchange system", message("CONSEGNA: fattura 1/2026", { files: `${file}.xml` }), "inviata"],
    [
      "names the file of another company",
      message("Scarto fattura 1/2026", { files: "IT09876543210_A1B2C_NS_001.xml" }),
      "inviata",
    ],
    ["is no certified message", message(`ANOMALIA MESSAGGIO: ${file}_NS_001.xml`), "inviata"],
    ["says it in words", message("Notifica di scarto fattura 1/2026"), "scartata"],
    [
      "says it in words of anybody",
      message("Notifica di scarto fattura 1/2026", { from: "Mario <mario@pec.it>" }),
      "inviata",
    ],
    [
      "is the provider's",
      message("CONSEGNA: sollecito fattura 1/2026", { from: "posta-certificata@pec.it" }),
      "inviata",
    ],
    ["was written before the invoice", message("Notifica di scarto fattura 1/2026", { day: 9 }), "inviata"],
  ])("that %s", async (_, received, state) => {
    const { states } = await reading([received], sent());
    expect(states).toEqual([state]);
  });

  it("never undoes a newer one, and does nothing to another company's invoice", async () => {
    const other = sent({ id: "other", companyId: "company-other", sdiFileName: "IT12345678901_ZZZZZ" });
    const { app, states } = await reading(
      [
        message("Nuova", { files: `${file}_RC_001.xml`, day: 14 }),
        message("Vecchia", { files: `${file}_NS_001.xml`, day: 13 }),
        message("Altrui", { files: `${other.sdiFileName}_NS_001.xml` }),
      ],
      sent(),
      other,
    );
    expect(states).toEqual(["consegnata", "inviata"]);
    expect(app.data.sdiLogs).toHaveLength(1);
  });

  it("tells its reader what to do, until it is done", async () => {
    const { app, message: summary } = await reading([message("Esito", { files: `${file}_NS_001.xml` })], sent());
    expect(summary).toBe(
      "Fattura 1/2026 scartata dallo SDI: aprila e scrivi la sostituta. Sincronizzato 1 messaggio PEC. Collegato 1 documento.",
    );
    expect(app.data.pecMessages).toMatchObject([{ status: "attenzione", receiptType: "scarto" }]);
    await app.command("admin", "invoice.create", { ...replacement, replacesInvoiceId: "f1" });
    expect(app.data.pecMessages).toMatchObject([{ status: "collegata", isSettled: true }]);
  });
});

const replacement: InvoiceDraftPayload = {
  customerId: "rossi",
  issueDate: "2026-03-10",
  dueDate: "2026-04-10",
  type: "TD01",
  paymentMode: "MP05",
  paymentTerms: "TP02",
  lines: [{ description: "Consulenza", quantity: 1, unitPrice: 1000, vatRate: 22 }],
};

test("a refused invoice leaves everything as if it had never been issued, and its replacement takes its place", async () => {
  const plan = [
    { dueDate: "2026-04-10", amount: 500 },
    { dueDate: "2026-05-10", amount: 720 },
  ];
  const installments = plan.map((due, index) => ({ ...due, id: `r${index}` }));
  const app = application({ customers: [customer], invoices: [sent({ installments })] });
  const record = (outcome: "consegnata" | "scartata", by = "admin") =>
    app.command(by, "invoice.recordOutcome", { invoiceId: "f1", outcome });
  await app.command("accountant", "invoice.postAccounting", { invoiceId: "f1" });
  const collected = {
    ...{ invoiceId: "f1", installmentId: "r0" },
    ...{ date: "2026-03-20", amount: 500, accountCode: "100.001" },
  };
  await app.command("accountant", "accounting.settleInvoice", collected);
  const { id } = await app.command("accountant", "vat.generateLiquidation", { period: "2026-03" });
  await app.command("accountant", "vat.closeLiquidation", { liquidationId: id });

  await expect(record("scartata", "operator")).rejects.toThrow();
  await record("scartata");
  await expect(record("consegnata")).rejects.toThrow("ancora senza risposta");

  // The books
  const accounts = new Map<string, number>();
  for (const { accountCode, debit, credit } of app.data.movements.flatMap(({ lines }) => lines)) {
    accounts.set(accountCode, (accounts.get(accountCode) ?? 0) + debit - credit);
  }
  expect(
    [...accounts].filter(([, balance]) => balance !== 0),
    "the money, and that it is owed back",
  ).toEqual([
    ["120.001", -500],
    ["100.001", 500],
  ]);
  expect(migrateSnapshot(app.data).invoices[0]).not.toHaveProperty("accountingMovementId");
  expect(await app.ask("accountant", "vat.registers")).toEqual([]);
  const [entry] = await app.ask("admin", "sdi.logs");
  expect(entry!.message).toMatch(/I 500,00\s€ gia incassati passano alla fattura che la sostituisce\./);
  expect(entry!.message).toContain("La liquidazione IVA 2026-03, gia chiusa, la comprendeva");
  const [aging] = await app.ask("studio", "studio.aging", { companyId });
  expect(aging).toMatchObject({ receivablesTotal: -500, rows: [{ invoiceId: "f1", residualAmount: -500 }] });

  // The replacement
  const written = await app.command("admin", "invoice.create", {
    ...replacement,
    installments: plan,
    replacesInvoiceId: "f1",
  });
  expect(written).toMatchObject({ number: "1", issueDate: "2026-03-10", replacesInvoiceId: "f1" });
  expect(app.data.invoices.find((one) => one.id === "f1")).toMatchObject({ state: "archiviata", sdiState: "scartata" });
  const again = app.command("admin", "invoice.create", { ...replacement, replacesInvoiceId: "f1" });
  await expect(again).rejects.toThrow("non ancora sostituita");
  const settled = await app.ask("accountant", "invoices.settled");
  expect(settled.find((one) => one.id === written.id)).toMatchObject({
    paid: 500,
    lastPaidOn: "2026-03-20",
    installments: { [written.installments[0]!.id]: 500 },
  });
  expect((await app.command("admin", "invoice.create", replacement)).number).toBe("2");
});
