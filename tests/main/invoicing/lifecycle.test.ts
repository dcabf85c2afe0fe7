/*
 * Takes invoices through issuing, XML generation, export, queueing and recorded outcomes, and
 * checks at each step the state, the log, the files and who may do what. Most tests send commands
 * as a named user to an application over an archive of drafts; a few call the services directly,
 * where the kind of store or the schema matters. Two fields move together: state is the
 * application's own progress, sdiState that of the exchange with the SDI. The tests read the
 * stored data after each command, so their order of calls is part of what they check. The log is
 * read newest first.
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { expect, test, vi } from "vitest";
import { AppServices } from "../../../main/services/app-services";
import { exportInvoiceXml, generateXml } from "../../../main/services/invoicing/lifecycle";
import { sdiFileName } from "../../../main/services/invoicing/sdi-file-name";
import { getSdiProvider } from "../../../main/services/invoicing/sdi-queue";
import { calculateXmlHash } from "../../../main/services/invoicing/xml-hash";
import { RemoteSnapshotDataStore } from "../../../main/storage/remote-snapshot-store";
import { startingCompany } from "../../../shared/companies";
import type { Company, Invoice, SdiProviderSettings, Snapshot } from "../../../shared/contracts";
import { accountant, invoice } from "../../support/books";
import { CentralServer, centralPassword } from "../../support/central-server";
import { expectValidXml, installationWithSchema } from "../../support/official-schema";
import { readPdf } from "../../support/pdf";
import { application, desktop, MemoryStore, office, realCompany, rossi } from "../../support/requests";

const companyId = "company-initial";
const draft = { id: "f1", companyId, state: "bozza", sdiState: "non_inviata" } as const;

/**
 * Each entry starts as the draft f1 and is changed by its parts, so an archive with several
 * invoices has to give the others an id of their own.
 */
const archive = (...invoices: Partial<Invoice>[]) => ({
  companies: [realCompany()],
  customers: [rossi],
  invoices: invoices.map((parts) => invoice({ ...draft, ...parts })),
});

test("an invoice is issued once, and only when it satisfies the rules", async () => {
  // "received" is a draft too, so it can be refused only for its cycle. "wrong" breaks two rules,
  // and the expected message names both: a refusal lists all it finds, not just the first.
  const app = application(archive({}, { id: "received", cycle: "passiva" }, { id: "wrong", number: "", type: "TD99" }));
  const issue = (invoiceId: string) => app.command("admin", "invoice.issue", { invoiceId });

  // Issuing must come before the loop, whose first entry tries the same invoice again and is
  // refused because it has left the draft state.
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

// The role makes no difference to the check, not even for the platform user. The last case has no
// refusal: a demo company whose setup is completed issues with the starting data that stops the
// others.
test.each<[string, Partial<Company>, string?]>([
  ["admin", startingCompany(), "Inserisci la ragione sociale reale dell'azienda."],
  ["platform", startingCompany(), "Inserisci la ragione sociale reale dell'azienda."],
  ["operator", { iban: "" }, "Inserisci l'IBAN aziendale."],
  ["platform", { defaultVatAccount: "999.999" }, "Il conto IVA deve esistere nel piano dei conti."],
  ["platform", { ...startingCompany(), demoEnvironment: true, setupCompleted: true }],
])("nobody issues for a company without its data: %s, %o", async (user, data, refusal) => {
  const app = application({ ...archive({}), companies: [{ ...realCompany(), ...data }] });
  const issued = app.command(user, "invoice.issue", { invoiceId: "f1" });
  if (refusal) await expect(issued).rejects.toThrow(`Dati azienda da completare prima di emettere. ${refusal}`);
  else expect((await issued).state).toBe("emessa");
});

test("for want of a recipient code nobody issues, and every list of what is missing says so", async () => {
  // What is missing here is the company's own channel, not the customer's.
  const app = application({ ...archive({}), companies: [{ ...realCompany(), codiceSdi: "0000000", pec: "" }] });
  const issued = app.command("admin", "invoice.issue", { invoiceId: "f1" });
  await expect(issued).rejects.toThrow("Serve una PEC o un codice SDI valido.");

  const { issues } = await app.ask("studio", "audit.report");
  const { items } = await app.ask("admin", "work.today");
  const reviews = await app.ask("studio", "studio.reviewDocuments");
  const tasks = await app.command("studio", "studio.generateClosureChecklist", { companyId, period: "2026-03" });
  // Three of the lists explain themselves in detail, which may be absent; the reviews use reason
  // and are added below.
  const lists = [issues, items, tasks].map((list) => list.map(({ detail }) => detail ?? ""));
  const said = [...lists, reviews.map(({ reason }) => reason)];
  // Each list is checked on its own, as one that kept silent would be hidden by the others if they
  // were merged.
  for (const texts of said) expect(texts.filter((text) => /canale|SDI\/PEC/.test(text))).not.toEqual([]);
});

test("a note is issued while its origin still stands and has room for it", async () => {
  // The note is f1 itself, tied to its invoice by relatedInvoiceId; each call below decides what
  // else the archive holds.
  const note = { type: "TD04", relatedInvoiceId: "origin", relatedInvoiceNumber: "1" };
  const sent = { id: "origin", state: "inviata_sdi", sdiState: "consegnata" } as const;
  const issuing = (...others: Partial<Invoice>[]) =>
    application(archive(note, ...others)).command("admin", "invoice.issue", { invoiceId: "f1" });

  await expect(issuing()).rejects.toThrow("non e piu disponibile");
  // The state inviata_sdi isn't enough: while the origin is still in the queue, it can't be
  // corrected by a note.
  await expect(issuing({ ...sent, sdiState: "in_coda" })).rejects.toThrow("deve risultare inviata allo SDI");
  // The other note is only a draft, yet it already takes up room: 1220 of the invoice less 1220 of
  // that note leaves 0,00. Once archived, as in the next case, it gives the room back.
  await expect(issuing(sent, { ...note, id: "other" })).rejects.toThrow("Residuo rettificabile: 0,00");
  expect(await issuing(sent, { ...note, id: "other", state: "archiviata" })).toMatchObject({ state: "emessa" });
});

test("the XML that is stored as a hash is the one that is returned, shown and exported", async () => {
  const app = application(archive({}, { id: "2026-abcdef", number: "12/A", state: "emessa" }));
  await expect(app.command("admin", "invoice.generateXml", { invoiceId: "f1" })).rejects.toThrow("Emetti la fattura");

  const reference = { invoiceId: "2026-abcdef" };
  // Generated first, so that export and preview have a stored hash to agree with. If they wrote
  // the XML anew in any other way, the hash would describe a file that nobody has.
  const { invoice: generated, xml } = await app.command("admin", "invoice.generateXml", reference);
  const { path } = await app.command("admin", "invoice.exportXml", reference);
  expect(generated).toMatchObject({ state: "xml_generato", xmlHash: calculateXmlHash(xml) });
  expect(readFileSync(path, "utf8")).toBe(xml);
  expect(await app.ask("admin", "invoice.xmlPreview", reference)).toBe(xml);
  expect(basename(path)).toMatch(/^IT01234567897_[0-9A-Z]{5}\.xml$/);
  // The five characters at the end of the file name are repeated inside the XML. A new name
  // therefore means new content and a new hash.
  expect(xml).toContain(`<ProgressivoInvio>${basename(path, ".xml").slice(-5)}</ProgressivoInvio>`);
  expect(app.data.securitySettings.lastExportAt).toBeDefined();
  // Only two entries: preview adds none, and the export adds its dispatch but no second "xml"
  // entry.
  expect(await app.ask("admin", "sdi.logs", reference)).toMatchObject([
    { operation: "dispatch" },
    { operation: "xml", message: `XML FatturaPA generato. SHA-256: ${generated.xmlHash?.slice(0, 12)}...` },
  ]);

  const pdf = await app.command("admin", "invoice.exportPdf", reference);
  // The slash of 12/A becomes a hyphen, then come the year and the first eight characters of the
  // id, "2026-abc".
  expect(basename(pdf.path)).toBe("fattura-12-A-2026-2026-abc.pdf");
  expect(readFileSync(pdf.path, "latin1")).toMatch(/^%PDF-/);
});

test("an invoice goes out under the name of its sender's file, which it keeps", async () => {
  const app = application(
    archive(
      { state: "emessa" },
      { id: "received", cycle: "passiva", state: "xml_generato", sdiState: "consegnata" },
      { id: "elsewhere", state: "xml_generato", sdiState: "consegnata" },
    ),
  );
  const exported = async (invoiceId: string) => {
    const { path } = await app.command("admin", "invoice.exportXml", { invoiceId });
    return { name: basename(path), xml: readFileSync(path, "utf8") };
  };
  // Set before the first export, since the name is built from the sender's tax code. It is stored
  // in lower case and must come out in capitals.
  await app.store.mutate((draft) => {
    draft.companies[0]!.codiceFiscale = "rssmra80a01h501u";
  });
  const sent = await exported("f1");
  // The lookahead asks for at least one letter among the five characters.
  expect(sent.name).toMatch(/^ITRSSMRA80A01H501U_(?=.*[A-Z])[0-9A-Z]{5}\.xml$/);
  expect(sent.xml).toContain("<IdCodice>RSSMRA80A01H501U</IdCodice>");
  expect(await exported("f1")).toEqual(sent);
  expect(app.data.sdiLogs, "written again, it is not sent again").toHaveLength(1);

  // What he hands over after a correction is what counts as sent.
  await app.store.mutate((draft) => {
    // Written straight into the store, past customer.create, which would leave an invoice that was
    // sent with the old customer. The content changes here while the name stays.
    draft.customers[0]!.indirizzo = "Via Milano 2";
  });
  const corrected = await exported("f1");
  expect(corrected.name).toBe(sent.name);
  expect(app.data.invoices[0]!.xmlHash).toBe(calculateXmlHash(corrected.xml));

  // Under a tax id that was mistyped its file is refused, so that name and content follow the right one.
  const setTaxCode = (codiceFiscale: string) =>
    app.store.mutate((draft) => {
      draft.companies[0]!.codiceFiscale = codiceFiscale;
    });
  await setTaxCode("RSSMRA80A01F205X");
  const renamed = await exported("f1");
  expect(renamed.name).toMatch(/^ITRSSMRA80A01F205X_[0-9A-Z]{5}\.xml$/);
  expect(renamed.xml).toContain("<IdCodice>RSSMRA80A01F205X</IdCodice>");
  // The invoice stores the name without its extension.
  expect(`${app.data.invoices[0]!.sdiFileName}.xml`).toBe(renamed.name);
  // Delivery is what fixes the name: until then a changed tax code renames the file, afterwards it
  // doesn't.
  await app.store.mutate((draft) => {
    draft.invoices[0]!.sdiState = "consegnata";
  });
  await setTaxCode("01234567897");
  expect((await exported("f1")).name, "what was delivered keeps its name").toBe(renamed.name);

  // Neither has a transmission name of its own and neither is given one now. They get a
  // descriptive name with eight characters of the id, so "elsewhere" ends in "elsewher".
  for (const id of ["received", "elsewhere"])
    expect((await exported(id)).name).toBe(`fattura-1-2026-${id.slice(0, 8)}.xml`);
});

test("two workstations that send at the same moment never give the same name", async (context) => {
  const start: Snapshot = { ...office(), customers: [rossi] };
  // Companies may share a sender.
  const [companies, known] = [["company-initial", "company-other"], new Map<string | undefined, Invoice>()];
  const twins: Invoice[] = [];
  // Looks for two invoices of different companies whose first choice of name is the same in an
  // archive without them. Even numbers go to one company and odd ones to the other, and every name
  // is worked out for the same sender. A match within one company is passed over, and the map then
  // keeps the newer invoice.
  for (let n = 0; twins.length === 0; n += 1) {
    const next = invoice({ ...draft, id: `f${n}`, companyId: companies[n % 2]!, state: "emessa" });
    const firstChoice = sdiFileName(start, start.companies[0]!, next);
    const twin = known.get(firstChoice);
    if (twin && twin.companyId !== next.companyId) twins.push(twin, next);
    known.set(firstChoice, next);
  }
  const server = await CentralServer.start({ ...start, invoices: twins });
  const folder = mkdtempSync(join(tmpdir(), "telvara-"));
  // Registered before the workstations exist, so that folder and server are released even if a
  // later step fails.
  context.onTestFinished(async () => {
    rmSync(folder, { recursive: true });
    await server.close();
  });
  // Each workstation has its own folder, store and session; the server is all they share.
  const workstation = async (name: string) => {
    const config = { baseUrl: server.baseUrl, timeoutMs: 5000 };
    const store = new RemoteSnapshotDataStore(config, join(folder, name), desktop().encryption);
    const session = await store.authenticate("platform@telvara.test", centralPassword);
    return { session, services: new AppServices(store, desktop()) };
  };

  // Both are signed in before either sends. Anna then takes the name that Bruno's invoice would
  // choose first, and he has to end up with another.
  const [anna, bruno] = [await workstation("anna"), await workstation("bruno")];
  const first = await generateXml(anna.services, anna.session, { invoiceId: twins[0]!.id });
  const { path } = await exportInvoiceXml(bruno.services, bruno.session, { invoiceId: twins[1]!.id });
  const [, sent] = server.snapshot.invoices;
  expect(sent!.sdiFileName).not.toBe(first.invoice.sdiFileName);
  expect(basename(path)).toBe(`${sent!.sdiFileName}.xml`);
  // As the XML repeats part of the name, a name that was replaced late could leave the old one in
  // the file. The hash on the server must therefore fit the bytes that Bruno's export wrote.
  expect(calculateXmlHash(readFileSync(path, "utf8"))).toBe(sent!.xmlHash);
});

test("a document that breaks the schema is not generated", async (context) => {
  const installation = installationWithSchema(context);
  // This customers entry comes last in the store below and so replaces the one of the archive. A
  // code of three characters is what the schema refuses.
  const customers = [{ ...rossi, codiceSdi: "ABC" }];
  const store = new MemoryStore({ ...office(), ...archive({ state: "emessa" }), customers });
  // The installation is spread last, so that its schema applies instead of what desktop() brings.
  const services = new AppServices(store, { ...desktop(), ...installation });
  const scope = { ...accountant, companyIds: [companyId] };

  await expect(generateXml(services, scope, { invoiceId: "f1" })).rejects.toThrow(
    "Validazione XSD FatturaPA fallita: ",
  );
  // A refused document must not move on to xml_generato.
  expect(store.data.invoices[0]?.state).toBe("emessa");
});

test("validation looks at the schema once the rules are satisfied", async () => {
  const app = application(archive({}, { id: "wrong", totale: 1 }));
  const validate = (invoiceId: string) => app.command("admin", "invoice.validate", { invoiceId });

  expect((await validate("f1")).valid).toBe(true);
  const { valid, issues } = await validate("wrong");
  const errors = issues.filter(({ severity }) => severity === "error").map(({ field }) => field);
  // A total of 1 contradicts the line, and the amount to pay fails with it. Only the first two
  // errors are compared, so others may follow; warnings were filtered out before.
  expect([valid, errors.slice(0, 2)]).toEqual([false, ["totale", "importoDaPagare"]]);
  // Validation only reports: f1 passed and is still a draft.
  expect(app.data.invoices[0]?.state).toBe("bozza");
});

test("an invoice waits in the queue of the configured channel, a refusal leaves its reason in the log", async () => {
  const app = application(archive({ state: "emessa" }, { id: "draft", state: "bozza", sdiState: "non_inviata" }));
  const send = (invoiceId = "f1") => app.command("admin", "invoice.sendSdi", { invoiceId });
  // Every call states all the settings afresh, so nothing is carried over from the one before.
  const configure = (settings: Partial<SdiProviderSettings>) =>
    app.command("platform", "sdi.updateProvider", {
      enabled: true,
      providerName: "",
      mode: "manuale",
      apiKeyStored: false,
      ...settings,
    });

  // The manual mode switches the channel off although enabled: true was sent.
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
  // One entry for each refused attempt, while the invoice stays as it was and can be sent again.
  expect(app.data.sdiLogs).toHaveLength(3);
  expect(app.data.sdiLogs[0]).toMatchObject({ level: "warn", invoiceId: "f1", operation: "provider" });
  expect(app.data.invoices[0]).toMatchObject({ state: "emessa", sdiState: "non_inviata" });

  await configure({ mode: "pec", pecAddress: "sdi01@pec.example" });
  const queued = await send();
  // toHandOver tells that the invoice is queued but nobody here will transmit it, as this archive
  // has no central server.
  expect(queued).toMatchObject({ state: "inviata_sdi", sdiState: "in_coda", toHandOver: true });
  expect(queued.xmlHash).toBe(calculateXmlHash(await app.ask("admin", "invoice.xmlPreview", { invoiceId: "f1" })));
  expect(app.data.sdiProviderSettings.lastSyncAt).toBe(queued.updatedAt);
  // Newest first: the dispatch was written before the entry about waiting.
  expect(app.data.sdiLogs.slice(0, 2).map(({ operation }) => operation)).toEqual(["waiting", "dispatch"]);
  await expect(send()).rejects.toThrow("Invio SDI gia in corso.");
  await expect(send("draft")).rejects.toThrow("Emetti la fattura prima dell'invio allo SDI.");
});

test("only a complete channel of a central archive transmits", () => {
  const complete = {
    enabled: true,
    mode: "pec",
    pecAddress: "sdi@pec.it",
    providerName: "",
    apiKeyStored: false,
  } as const;
  const transmits = (settings: SdiProviderSettings, store: object) =>
    getSdiProvider({ ...office(), sdiProviderSettings: settings }, accountant, {}, { store } as AppServices).transmits;
  // What marks a store as central is that it has refreshSession; the function is never needed
  // here. The same settings with a bare object for a store transmit nothing.
  const central = { refreshSession: () => {} };
  expect(transmits(complete, central)).toBe(true);
  expect([transmits(complete, {}), transmits({ ...complete, pecAddress: "" }, central)]).toEqual([false, false]);
});

test("what no channel takes to the exchange system is sent by exporting its XML, and can be posted", async () => {
  const settings = { providerName: "", apiKeyStored: false, pecAddress: "sdi@pec.it" };
  // Exports twice with different users: the accountant's export must leave the given fields as
  // they were, the admin's is the one that may count as sending.
  const exporting = async (invoice: Partial<Invoice>, mode: SdiProviderSettings["mode"] = "manuale") => {
    const app = application({
      ...archive({ state: "emessa", ...invoice }),
      sdiProviderSettings: { ...settings, mode, enabled: mode !== "manuale" },
    });
    await app.command("accountant", "invoice.exportXml", { invoiceId: "f1" });
    expect(app.data.invoices[0], "who only looks at it doesn't send it").toMatchObject(invoice);
    await app.command("admin", "invoice.exportXml", { invoiceId: "f1" });
    return app;
  };
  const sent = await exporting({});
  expect(sent.data.invoices).toMatchObject([
    { state: "inviata_sdi", sdiState: "inviata", xmlHash: expect.any(String) },
  ]);
  expect(sent.data.sdiLogs).toMatchObject([{ invoiceId: "f1", level: "info", operation: "dispatch" }]);
  await sent.command("accountant", "invoice.postAccounting", { invoiceId: "f1" });

  // The first four stay as they are: a draft, a received invoice, a rejected one and one already
  // delivered are not marked as sent by an export. The last shows that exporting takes an invoice
  // out of a queue that nobody serves.
  const cases: [Partial<Invoice>, SdiProviderSettings["mode"], Invoice["sdiState"]][] = [
    [{ state: "bozza" }, "manuale", "non_inviata"],
    [{ cycle: "passiva" }, "manuale", "non_inviata"],
    [{ sdiState: "scartata" }, "manuale", "scartata"],
    [{ sdiState: "consegnata" }, "manuale", "consegnata"],
    // Nobody serves a channel of this archive, whatever its settings say.
    [{}, "pec", "inviata"],
    [{}, "api-provider", "inviata"],
    [{ sdiState: "in_coda" }, "pec", "inviata"],
  ];
  for (const [invoice, mode, sdiState] of cases) {
    const { data } = await exporting(invoice, mode);
    expect(data.invoices[0]?.sdiState, `${JSON.stringify(invoice)} ${mode}`).toBe(sdiState);
  }

  // The central server sends what its channel can.
  for (const [pecAddress, sdiState] of [
    [settings.pecAddress, "non_inviata"],
    ["", "inviata"],
  ]) {
    const sdiProviderSettings = { ...settings, mode: "pec", enabled: true, pecAddress } as const;
    const stored = new MemoryStore({ ...office(), ...archive({ state: "emessa" }), sdiProviderSettings });
    // Adding refreshSession turns the memory store into a central one. With a PEC address the
    // channel will transmit, so an export leaves the invoice unsent; without one the export again
    // counts as sending.
    const central = new AppServices(Object.assign(stored, { refreshSession: vi.fn() }), desktop());
    await exportInvoiceXml(central, { ...accountant, scope: "platform" }, { invoiceId: "f1" });
    expect(stored.data.invoices[0]?.sdiState).toBe(sdiState);
  }
});

test("what has not been uploaded yet waits to be sent again, unless something rests on it", async () => {
  const app = application(archive({ state: "emessa" }));
  const send = () => app.command("admin", "invoice.exportXml", { invoiceId: "f1" });
  const takeBack = () => app.command("admin", "invoice.recordOutcome", { invoiceId: "f1", outcome: "non_inviata" });
  const { path } = await send();
  await app.command("accountant", "invoice.postAccounting", { invoiceId: "f1" });
  // A payment of 20 out of 1220 is enough to block taking the invoice back.
  const settlement = { invoiceId: "f1", date: "2026-03-20", amount: 20, accountCode: "100.001" };
  const { id: movementId } = await app.command("accountant", "accounting.settleInvoice", settlement);
  await expect(takeBack()).rejects.toThrow("storna prima la registrazione");
  // Only the payment is reversed by hand. The invoice's own posting is left for takeBack to
  // reverse, which the checks on registers and movements below rely on.
  await app.command("accountant", "accounting.reverseMovement", { movementId });

  expect(await takeBack()).toMatchObject({ state: "emessa", sdiState: "non_inviata" });
  expect(await app.ask("accountant", "vat.registers")).toEqual([]);
  // Every movement is now either a reversal or reversed, so nothing of the first sending still
  // counts in the books.
  expect(app.data.movements.every(({ reverses, reversedBy }) => reverses || reversedBy)).toBe(true);
  expect(await send(), "under the same name").toEqual({ path });
  await app.command("accountant", "invoice.postAccounting", { invoiceId: "f1" });
  // Sent and posted a second time, the invoice stands in the register once, with 220 and not 440.
  expect(await app.ask("accountant", "vat.registers")).toMatchObject([{ invoiceId: "f1", vat: 220 }]);

  await app.command("admin", "invoice.recordOutcome", { invoiceId: "f1", outcome: "consegnata" });
  // After an answer from the exchange system there is no way back to unsent.
  await expect(takeBack()).rejects.toThrow("gia una risposta");
});

test("an invoice that was sent keeps the customer as he was; one that is sent anew takes him as he is", async () => {
  const app = application(archive({ state: "emessa" }, { id: "f2", number: "2", state: "emessa" }));
  const written = async (invoiceId: string) => {
    const xml = await app.command("admin", "invoice.exportXml", { invoiceId });
    const pdf = await app.command("admin", "invoice.exportPdf", { invoiceId });
    return [readFileSync(xml.path, "utf8"), readPdf(readFileSync(pdf.path)).pages];
  };
  // f1 has to be written before the correction, f2 only after it; the difference between them is
  // the point of the test.
  const sent = await written("f1");
  const { id: _id, companyId: _companyId, ...party } = rossi;
  const { denominazione, codiceSdi } = rossi;
  const corrected = { ...party, denominazione: "Rossi Srl", codiceSdi: "XYZ9876", email: "a@rossi.it" };
  // replaces carries the values as they were before the correction, next to the new ones.
  await app.command("operator", "customer.create", { ...corrected, replaces: { denominazione, codiceSdi } });

  expect(await written("f1")).toEqual(sent);
  // Counted before f2 is exported, since that adds an entry of its own.
  expect(app.data.sdiLogs, "and isn't sent again").toHaveLength(1);
  expect((await written("f2"))[0]).toContain("<CodiceDestinatario>XYZ9876</CodiceDestinatario>");
  // Taking the invoice back frees it from the customer it was sent with, so the next export uses
  // the corrected name.
  await app.command("admin", "invoice.recordOutcome", { invoiceId: "f1", outcome: "non_inviata" });
  expect((await written("f1"))[0]).toContain("<Denominazione>Rossi Srl</Denominazione>");
});

test("whoever pays by transfer is told where, in the file and on paper", async () => {
  const account = "IT60X0542811101000000123456";
  // The account is typed with odd spacing and a lower-case prefix. The XML must have it in
  // capitals without spaces, the PDF in groups of four.
  const app = application({
    ...archive({ state: "emessa" }, { id: "cash", state: "emessa", paymentMode: "MP01" }),
    companies: [{ ...realCompany(), iban: "it60 X054 2811 1010 0000 0123 456" }],
  });
  const written = async (invoiceId: string) => {
    const [xml, pdf] = await Promise.all([
      app.command("admin", "invoice.exportXml", { invoiceId }),
      app.command("admin", "invoice.exportPdf", { invoiceId }),
    ]);
    const { pages } = readPdf(readFileSync(pdf.path));
    return [readFileSync(xml.path, "utf8"), pages.flatMap(({ texts }) => texts).join()];
  };
  const [xml, pdf] = await written("f1");
  await expectValidXml(xml!);
  expect(xml).toMatch(new RegExp(`</ImportoPagamento>\\s*<IBAN>${account}</IBAN>`));
  expect(pdf).toContain("IBAN: IT60 X054 2811 1010 0000 0123 456");
  // The invoice with payment mode MP01 shows no account in either file, though the company has
  // one.
  for (const text of await written("cash")) expect(text).not.toContain("IBAN");

  // What was sent stays what it was.
  await app.store.mutate((draft) => {
    // Changing the company's account must not reach f1, which was sent with the old one: its XML
    // stays the same to the letter, and no second entry is logged. The filter leaves out the entry
    // of "cash".
    draft.companies[0]!.iban = "DE89370400440532013000";
  });
  expect((await written("f1"))[0]).toBe(xml);
  expect(app.data.sdiLogs.filter(({ invoiceId }) => invoiceId === "f1")).toHaveLength(1);
});

test("the file of a draft says that it is one", async () => {
  const app = application(archive({}));
  for (const command of ["invoice.exportXml", "invoice.exportPdf"] as const) {
    const { path } = await app.command("admin", command, { invoiceId: "f1" });
    // The prefix "bozza-" sets a draft's file apart from the names that an issued invoice gets, in
    // both formats.
    expect(basename(path)).toMatch(/^bozza-fattura-1-2026-f1\.(xml|pdf)$/);
  }
});

test("nobody reads the log of another company's invoices", async () => {
  // The entry names no company, only an invoice. Who may read it follows from the company of that
  // invoice, so the admin gets an empty list, not an error, and the platform user sees it.
  const entry = { id: "e", invoiceId: "f1", level: "info", operation: "xml", message: "", occurredAt: "" } as const;
  const app = application({ ...archive({ companyId: "company-other" }), sdiLogs: [entry] });
  expect(await app.ask("admin", "sdi.logs")).toEqual([]);
  expect(await app.ask("platform", "sdi.logs")).toHaveLength(1);
});
