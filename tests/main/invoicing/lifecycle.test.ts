import { readFileSync } from "node:fs";
import { basename } from "node:path";
import { expect, test } from "vitest";
import { AppServices } from "../../../main/services/app-services";
import { generateXml } from "../../../main/services/invoicing/lifecycle";
import { calculateXmlHash } from "../../../main/services/invoicing/xml-hash";
import type { Counterparty, Invoice, SdiProviderSettings } from "../../../shared/contracts";
import { accountant, invoice } from "../../support/books";
import { installationWithSchema } from "../../support/official-schema";
import { application, desktop, MemoryStore, office } from "../../support/requests";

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
const draft = { id: "f1", companyId, state: "bozza", sdiState: "non_inviata" } as const;

const archive = (...invoices: Partial<Invoice>[]) => ({
  customers: [customer],
  invoices: invoices.map((parts) => invoice({ ...draft, ...parts })),
});

test("an invoice is issued once, and only when it satisfies the rules", async () => {
  const app = application(archive({}, { id: "received", cycle: "passiva" }, { id: "wrong", number: "", type: "TD99" }));
  const issue = (invoiceId: string) => app.command("admin", "invoice.issue", { invoiceId });

  expect(await issue("f1")).toMatchObject({ state: "emessa", sdiState: "non_inviata" });
  for (const [invoiceId, message] of [
    ["f1", "Solo una fattura in bozza o validata puo essere emessa."],
    ["received", "Solo le fatture attive possono essere emesse dall'app."],
    ["none", "Fattura non trovata."],
    [
      "wrong",
      "Validazione FatturaPA fallita: Tipo documento TD99 non presente nel catalogo locale. Numero documento obbligatorio.",
    ],
  ] as const) {
    await expect(issue(invoiceId), invoiceId).rejects.toThrow(message);
  }
});

test("a note is issued while its origin still stands and has room for it", async () => {
  const note = { type: "TD04", relatedInvoiceId: "origin", relatedInvoiceNumber: "1" };
  const sent = { id: "origin", state: "inviata_sdi", sdiState: "consegnata" } as const;
  const issuing = (...others: Partial<Invoice>[]) =>
    application(archive(note, ...others)).command("admin", "invoice.issue", { invoiceId: "f1" });

  await expect(issuing()).rejects.toThrow("non e piu disponibile");
  await expect(issuing({ ...sent, sdiState: "in_coda" })).rejects.toThrow("deve risultare inviata allo SDI");
  await expect(issuing(sent, { ...note, id: "other" })).rejects.toThrow("Residuo rettificabile: 0,00");
  expect(await issuing(sent, { ...note, id: "other", state: "archiviata" })).toMatchObject({ state: "emessa" });
});

test("the XML that is stored as a hash is the one that is returned, shown and exported", async () => {
  const app = application(archive({}, { id: "2026-abcdef", number: "12/A", state: "emessa" }));
  await expect(app.command("admin", "invoice.generateXml", { invoiceId: "f1" })).rejects.toThrow("Emetti la fattura");

  const reference = { invoiceId: "2026-abcdef" };
  const { invoice: generated, xml } = await app.command("admin", "invoice.generateXml", reference);
  const { path } = await app.command("admin", "invoice.exportXml", reference);
  expect(generated).toMatchObject({ state: "xml_generato", xmlHash: calculateXmlHash(xml) });
  expect(readFileSync(path, "utf8")).toBe(xml);
  expect(await app.ask("admin", "invoice.xmlPreview", reference)).toBe(xml);
  expect(basename(path)).toBe("fattura-12-A-2026-2026-abc.xml");
  expect(app.data.securitySettings.lastExportAt).toBeDefined();
  expect(await app.ask("admin", "sdi.logs", reference)).toMatchObject([
    { operation: "dispatch" },
    { operation: "xml", message: `XML FatturaPA generato. SHA-256: ${generated.xmlHash?.slice(0, 12)}...` },
  ]);

  const pdf = await app.command("admin", "invoice.exportPdf", reference);
  expect(readFileSync(pdf.path, "latin1")).toMatch(/^%PDF-/);
});

test("a document that breaks the schema is not generated", async (context) => {
  const installation = installationWithSchema(context);
  const customers = [{ ...customer, codiceSdi: "ABC" }];
  const store = new MemoryStore({ ...office(), ...archive({ state: "emessa" }), customers });
  const services = new AppServices(store, { ...desktop(), ...installation });
  const scope = { ...accountant, companyIds: [companyId] };

  await expect(generateXml(services, scope, { invoiceId: "f1" })).rejects.toThrow(
    "Validazione XSD FatturaPA fallita: ",
  );
  expect(store.data.invoices[0]?.state).toBe("emessa");
});

test("validation looks at the schema once the rules are satisfied", async () => {
  const app = application(archive({}, { id: "wrong", totale: 1 }));
  const validate = (invoiceId: string) => app.command("admin", "invoice.validate", { invoiceId });

  expect((await validate("f1")).valid).toBe(true);
  const { valid, issues } = await validate("wrong");
  expect([valid, issues.map(({ field }) => field)]).toEqual([false, ["totale", "importoDaPagare"]]);
  expect(app.data.invoices[0]?.state).toBe("bozza");
});

test("an invoice waits in the queue of the configured channel, a refusal leaves its reason in the log", async () => {
  const app = application(archive({ state: "emessa" }, { id: "draft", state: "bozza", sdiState: "non_inviata" }));
  const send = (invoiceId = "f1") => app.command("admin", "invoice.sendSdi", { invoiceId });
  const configure = (settings: Partial<SdiProviderSettings>) =>
    app.command("admin", "sdi.updateProvider", {
      enabled: true,
      providerName: "",
      mode: "manuale",
      apiKeyStored: false,
      ...settings,
    });

  expect(await configure({})).toMatchObject({ enabled: false });
  const incomplete: [Partial<SdiProviderSettings>, string][] = [
    [{}, "Configura prima il provider SDI automatico."],
    [{ mode: "api-provider", providerName: "Canale", apiBaseUrl: "https://sdi.example" }, "Provider API incompleto"],
    [{ mode: "pec", pecAddress: " " }, "Configura la PEC del canale SDI"],
  ];
  for (const [settings, message] of incomplete) {
    await configure(settings);
    await expect(send(), message).rejects.toThrow(message);
  }
  expect(app.data.sdiLogs).toHaveLength(3);
  expect(app.data.sdiLogs[0]).toMatchObject({ level: "warn", invoiceId: "f1", operation: "provider" });
  expect(app.data.invoices[0]).toMatchObject({ state: "emessa", sdiState: "non_inviata" });

  await configure({ mode: "pec", pecAddress: "sdi01@pec.example" });
  const queued = await send();
  expect(queued).toMatchObject({ state: "inviata_sdi", sdiState: "in_coda", toHandOver: true });
  expect(queued.xmlHash).toBe(calculateXmlHash(await app.ask("admin", "invoice.xmlPreview", { invoiceId: "f1" })));
  expect(app.data.sdiProviderSettings.lastSyncAt).toBe(queued.updatedAt);
  expect(app.data.sdiLogs.slice(0, 2).map(({ operation }) => operation)).toEqual(["waiting", "dispatch"]);
  await expect(send()).rejects.toThrow("Invio SDI gia in corso.");
  await expect(send("draft")).rejects.toThrow("Emetti la fattura prima dell'invio allo SDI.");
});

test("what no channel takes to the exchange system is sent by exporting its XML, and can be posted", async () => {
  const settings = { providerName: "", apiKeyStored: false, pecAddress: "sdi@pec.it" };
  const exporting = async (invoice: Partial<Invoice>, mode: SdiProviderSettings["mode"] = "manuale") => {
    const app = application({
      ...archive({ state: "emessa", ...invoice }),
      sdiProviderSettings: { ...settings, mode, enabled: mode !== "manuale" },
    });
    await app.command("accountant", "invoice.exportXml", { invoiceId: "f1" });
    return app;
  };
  const sent = await exporting({});
  expect(sent.data.invoices).toMatchObject([
    { state: "inviata_sdi", sdiState: "inviata", xmlHash: expect.any(String) },
  ]);
  expect(sent.data.sdiLogs).toMatchObject([{ invoiceId: "f1", level: "info", operation: "dispatch" }]);
  await sent.command("accountant", "invoice.postAccounting", { invoiceId: "f1" });

  const cases: [Partial<Invoice>, SdiProviderSettings["mode"], Invoice["sdiState"]][] = [
    [{ state: "bozza" }, "manuale", "non_inviata"],
    [{ cycle: "passiva" }, "manuale", "non_inviata"],
    [{ sdiState: "scartata" }, "manuale", "scartata"],
    [{ sdiState: "consegnata" }, "manuale", "consegnata"],
    [{}, "pec", "non_inviata"],
    // Nobody works on the queue of this archive.
    [{ sdiState: "in_coda" }, "pec", "inviata"],
  ];
  for (const [invoice, mode, sdiState] of cases) {
    const { data } = await exporting(invoice, mode);
    expect(data.invoices[0]?.sdiState, `${JSON.stringify(invoice)} ${mode}`).toBe(sdiState);
  }
});

test("nobody reads the log of another company's invoices", async () => {
  const entry = { id: "e", invoiceId: "f1", level: "info", operation: "xml", message: "", occurredAt: "" } as const;
  const app = application({ ...archive({ companyId: "company-other" }), sdiLogs: [entry] });
  expect(await app.ask("admin", "sdi.logs")).toEqual([]);
  expect(await app.ask("platform", "sdi.logs")).toHaveLength(1);
});
