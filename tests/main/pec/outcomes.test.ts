/*
 * Follows an invoice from the answer of the exchange system to everything that depends on it: its
 * state, the VAT registers, the movements, the aging, the payments and the replacement. The first
 * group delivers answers as mail, served by a local IMAP server and read with `pec.syncMessages`.
 * The two tests at the end enter outcomes by hand with `invoice.recordOutcome`. In both, a refusal
 * undoes what the invoice had caused and a delivery restores it, so many checks compare balances
 * over all movements, where an entry and its reversal cancel out.
 */
import { describe, expect, it, test } from "vitest";
import { migrateSnapshot } from "../../../main/storage/migration";
import type { Invoice, InvoiceDraftPayload, Snapshot } from "../../../shared/contracts";
import { defaultPecSettings, isCriticalPecMessage } from "../../../shared/pec";
import { standing } from "../../../shared/reversal";
import { invoice } from "../../support/books";
import { startImapServer, useMailServers } from "../../support/mail-servers";
import { application, realCompany, rossi } from "../../support/requests";

const companyId = "company-initial";
/**
 * The name the invoice was sent under, without extension. A receipt's file adds a kind and a
 * counter to it, as in `IT12345678901_A1B2C_NS_001.xml`, and is matched to the invoice by this
 * part.
 */
const file = "IT12345678901_A1B2C";
const credentials = { username: "ditta@pec.it", password: "segreta" };
const provider = "posta-certificata@pec.gestore.it";
/** Certified mail as the provider of its sender hands it over. */
const wrapped = (sender: string) => `"Per conto di: ${sender}" <${provider}>`;
/**
 * The address of the exchange system stands in the display name, and the provider's in the angle
 * brackets. Both have to be in their places for a receipt to count.
 */
const exchange = wrapped("sdi21@pec.fatturapa.it");

const customer = { id: "rossi", companyId, denominazione: "Rossi Spa" } as Snapshot["customers"][number];
/**
 * Carries the file name that receipts refer to. The tests expect "inviata" for as long as no
 * receipt has counted.
 */
const sent = (parts: Partial<Invoice> = {}) => invoice({ companyId, sdiFileName: file, ...parts });

describe("a receipt of the exchange system", () => {
  useMailServers();

  // Builds the headers alone. `Date` comes first, which later tests rely on when they replace the
  // first "2026" to shift the year. Day 12 counts as after the invoice, day 9 as before it.
  // `Files` carries the attachment names and is left out when there are none.
  const message = (subject: string, { from = exchange, files = "", day = 12 } = {}) =>
    [
      `Date: ${day} Mar 2026 10:00:00 +0100`,
      `From: ${from}`,
      `Subject: ${subject}`,
      ...(files ? [`Files: ${files}`] : []),
    ].join("\r\n");

  // The server gets the array itself, so a message pushed onto it later is served at the next
  // reading.
  async function mailboxWith(messages: string[]) {
    const { port: imapPort } = await startImapServer({ ...credentials, messages });
    const servers = { imapHost: "localhost", smtpHost: "localhost", imapPort, passwordStored: true };
    return { ...defaultPecSettings(companyId, "ditta@pec.it"), ...credentials, ...servers, enabled: true };
  }

  /** What a mailbox makes of the invoices of its company, read twice. */
  const reading = (messages: string[], ...invoices: Invoice[]) => readingSince(undefined, messages, ...invoices);
  async function readingSince(lastSyncAt: string | undefined, messages: string[], ...invoices: Invoice[]) {
    const app = application({
      customers: [customer],
      invoices,
      pecMailboxSettings: [{ ...(await mailboxWith(messages)), lastSyncAt }],
      // Where invoices are sent to says nothing of whose receipts count.
      sdiProviderSettings: {
        enabled: true,
        mode: "pec",
        providerName: "",
        apiKeyStored: false,
        pecAddress: "cliente@pec.it",
      },
    });
    const { message } = await app.command("admin", "pec.syncMessages", { companyId });
    const read = app.data;
    // The second reading meets the same mail and must add nothing: no second log entry, no second
    // reversal. The summary that is returned comes from the first reading, which did the work.
    await app.command("admin", "pec.syncMessages", { companyId });
    expect([app.data.invoices, app.data.sdiLogs, app.data.movements]).toEqual([
      read.invoices,
      read.sdiLogs,
      read.movements,
    ]);
    return { app, message, states: app.data.invoices.map(({ sdiState }) => sdiState) };
  }

  // The receipt is dated 13 March 09:00 UTC, 23 hours before the last reading, and 30 newer
  // letters follow it. A search that began exactly at `lastSyncAt`, or took just the newest few,
  // would miss it.
  it("is read although it came a day before the last reading, and many letters after it", async () => {
    const letters = Array.from({ length: 30 }, () => message("Offerta", { from: "negozio@pec.it", day: 15 }));
    const receipt = message("Notifica", { files: `${file}_RC_001.xml`, day: 13 });
    const { states } = await readingSince("2026-03-14T08:00:00.000Z", [receipt, ...letters], sent());
    expect(states).toEqual(["consegnata"]);
  });

  // "inviata" means that the receipt was not followed. NS refuses, while RC and MC both count as
  // delivered. The file name decides first; words such as "Notifica di scarto" do only when the
  // mail comes from the exchange system. The other rows break one condition at a time: the wrapped
  // sender, the provider's own address, the mark of ordinary mail, the company's file name or the
  // date. A provider's "CONSEGNA" says that a mailbox was reached, not that the invoice was
  // delivered to the customer.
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
    ["is ordinary mail", message(`ANOMALIA MESSAGGIO: ${file}_NS_001.xml`), "inviata"],
    [
      "is ordinary mail whose mark a filter has hidden",
      `X-Trasporto: errore\r\n${message("[SPAM]", { files: `${file}_NS_001.xml` })}`,
      "inviata",
    ],
    ["is the customer's", message(`${file}_NS_001.xml`, { from: wrapped("cliente@pec.it") }), "inviata"],
    [
      "comes from an address that only looks like it",
      message("Esito", { files: `${file}_NS_001.xml`, from: wrapped("sdi21@pec.fatturapa.it.pec.it") }),
      "inviata",
    ],
    [
      "names its sender itself",
      message("Esito", { files: `${file}_NS_001.xml`, from: "SDI <sdi21@pec.fatturapa.it>" }),
      "inviata",
    ],
    [
      "has the wrapping for a name",
      message("Esito", { files: `${file}_NS_001.xml`, from: `${exchange} <cliente@pec.it>` }),
      "inviata",
    ],
    ["is the provider's of a forwarded one", message(`CONSEGNA: I: ${file}_RC_001.xml`, { from: provider }), "inviata"],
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

  const receipt = (kind: string, more?: Parameters<typeof message>[1]) =>
    message("Esito", { files: `${file}_${kind}_001.xml`, ...more });

  it("delivers for good, in whatever order it arrives with the refusal of a copy, and whatever its date", async () => {
    // A delivery beats a refusal in each of these orders. In the last, the refusal is dated 2099,
    // so choosing the latest date would give the wrong state.
    const orders = [
      [receipt("RC", { day: 14 }), receipt("NS", { day: 15 })],
      [receipt("NS", { day: 15 }), receipt("MC", { day: 14 })],
      [receipt("NS").replace("2026", "2099"), receipt("RC")],
    ];
    for (const messages of orders) {
      const { app, states } = await reading(messages, sent());
      expect(states).toEqual(["consegnata"]);
      // Once the invoice is delivered, the refusal beside it no longer asks for attention.
      expect(app.data.pecMessages.filter(isCriticalPecMessage)).toEqual([]);
    }
    // A delivery file sent by a customer must not shield the invoice from the real refusal,
    // whatever its date.
    const forged = message(`${file}_RC_001.xml`, { from: wrapped("cliente@pec.it") }).replace("2026", "2099");
    expect((await reading([forged, receipt("NS")], sent())).states).toEqual(["scartata"]);
  });

  it("does nothing to another company's invoice, nor to one whose replacement has been delivered", async () => {
    const other = sent({ id: "other", companyId: "company-other", sdiFileName: "IT12345678901_ZZZZZ" });
    const replaced = sent({ state: "archiviata", sdiState: "scartata" });
    // The replacement has no file name of its own here, so the receipt can be matched to the old
    // invoice and to nothing else.
    const delivered = { state: "consegnata", sdiState: "consegnata", sdiFileName: undefined } as const;
    const invoices = [sent({ id: "f2", number: "2", replacesInvoiceId: "f1", ...delivered }), replaced, other];
    const { app, message: summary } = await reading(
      [message("Altrui", { files: `${other.sdiFileName}_NS_001.xml` }), receipt("RC")],
      ...invoices,
    );
    // Two delivered invoices for one sale can't be settled by the program, so the data stays
    // untouched and the summary tells the user. Entering the same outcome by hand is refused for
    // the same reason.
    expect(app.data.invoices).toEqual(invoices);
    expect(summary).toContain("Lo SDI ha consegnato sia la fattura 1/2026");
    const entered = app.command("admin", "invoice.recordOutcome", { invoiceId: "f1", outcome: "consegnata" });
    await expect(entered).rejects.toThrow("Lo SDI ha consegnato la fattura 2/2026");
  });

  it("corrects what its user has entered, who can't talk a delivery away", async () => {
    for (const [entered, kind, state] of [
      ["consegnata", "NS", "scartata"],
      ["scartata", "RC", "consegnata"],
      ["consegnata", "RC", "consegnata"],
    ] as const) {
      // `sdiReadBy` names a user, which marks the state as entered by hand, so a receipt may still
      // overrule it.
      const { app, states } = await reading(
        [receipt(kind)],
        sent({ state: entered, sdiState: entered, sdiReadBy: "admin" }),
      );
      expect(states).toEqual([state]);
      const outcome = state === "scartata" ? "consegnata" : "scartata";
      const talking = app.command("admin", "invoice.recordOutcome", { invoiceId: "f1", outcome });
      // A state that rests on a delivery receipt is final for the user. One that rests on a
      // refusal can still be changed to delivered, as the code below goes on to show.
      if (state === "consegnata") {
        await expect(talking).rejects.toThrow("ancora senza risposta");
        continue;
      }
      // The refusal may be that of a copy, and isn't followed twice.
      expect((await talking).sdiState).toBe("consegnata");
      // The same refusal is still on the server. Reading it again must not undo what the user has
      // decided since.
      await app.command("admin", "pec.syncMessages", { companyId });
      expect(app.data.invoices[0]!.sdiState).toBe("consegnata");
    }
  });

  it("is found behind any number of newer messages, and what people write stays a message", async () => {
    // Forty offers lie between the receipt and the complaint. The complaint names a refusal file
    // too, but comes from a customer.
    const newer = Array.from({ length: 40 }, (_, index) =>
      message(`Offerta ${index}`, { from: wrapped("a@pec.it"), day: 14 }),
    );
    const complaint = message(`Scarto di ${file}_NS_001.xml`, { from: wrapped("cliente@pec.it"), day: 15 });
    const { app, states } = await reading([receipt("NS"), ...newer, complaint], sent());
    expect(states).toEqual(["scartata"]);
    // Of the 42 messages on the server 26 are stored, even after two readings: the receipt is
    // found without taking in all the offers in front of it.
    expect(app.data.pecMessages).toHaveLength(26);
    // The complaint is linked to the invoice it names, yet it is classed as "altro" and has no say
    // in the state.
    expect(app.data.pecMessages[0]).toMatchObject({ receiptType: "altro", status: "collegata", linkedInvoiceId: "f1" });
  });

  it("tells its reader what to do, until it is done", async () => {
    const { app, message: summary } = await reading([message("Esito", { files: `${file}_NS_001.xml` })], sent());
    expect(summary).toBe(
      "Fattura 1/2026 scartata dallo SDI: aprila e scrivi la sostituta. Se pero hai caricato il file due volte, lo scarto puo essere della copia: guarda prima sul portale. Sincronizzato 1 messaggio PEC. Collegato 1 documento.",
    );
    expect(app.data.pecMessages).toMatchObject([{ status: "attenzione", receiptType: "scarto" }]);
    // Writing the replacement settles the message by itself; no further reading is needed.
    await app.command("admin", "invoice.create", { ...replacement, replacesInvoiceId: "f1" });
    expect(app.data.pecMessages).toMatchObject([{ status: "collegata", isSettled: true }]);
  });

  const bianchi = { ...customer, id: "bianchi", denominazione: "Bianchi Srl" };

  /** How far the replacement has come before the first invoice turns out to be delivered, and for whom it is. */
  it.each<[how: string, customerId: string, steps: "drafted" | "sent" | "posted" | "refused"]>([
    ["only drafted", "rossi", "drafted"],
    ["drafted for another customer", "bianchi", "drafted"],
    ["sent", "rossi", "sent"],
    ["posted and collected for another customer", "bianchi", "posted"],
    ["refused as a double", "rossi", "refused"],
  ])("brings back an invoice whose copy was refused first: the replacement was %s", async (_, customerId, steps) => {
    // With the default name it answers the first invoice. Given the replacement's file name, it
    // answers that one.
    const now = (kind: string, name = file) =>
      `Date: ${new Date().toUTCString()}\r\nFrom: ${exchange}\r\nSubject: Esito\r\nFiles: ${name}_${kind}_001.xml`;
    const messages: string[] = [];
    const app = application({
      companies: [realCompany()],
      customers: [rossi, { ...rossi, ...bianchi }],
      invoices: [sent()],
      pecMailboxSettings: [await mailboxWith(messages)],
    });
    const receive = async (message: string) => {
      messages.push(message);
      return (await app.command("admin", "pec.syncMessages", { companyId })).message;
    };
    const settle = (invoiceId: string, amount: number) => {
      const settlement = { invoiceId, date: "2026-03-20", amount, accountCode: "100.001" };
      return app.command("accountant", "accounting.settleInvoice", settlement);
    };
    // Posted and partly collected before the refusal, so that the 500 first has to pass to the
    // replacement and then come back.
    await app.command("accountant", "invoice.postAccounting", { invoiceId: "f1" });
    await settle("f1", 500);

    expect(await receive(now("NS"))).toContain("lo scarto puo essere della copia");
    const payload = { ...replacement, customerId, replacesInvoiceId: "f1" };
    const { id } = await app.command("admin", "invoice.create", payload);
    // Looked up anew at each call, since the following commands change the replacement's state and
    // file name.
    const written = () => app.data.invoices.find((one) => one.id === id)!;
    // The export must come before any answer to the replacement, as the receipts below are named
    // after its `sdiFileName`.
    if (steps !== "drafted") {
      await app.command("admin", "invoice.issue", { invoiceId: id });
      await app.command("admin", "invoice.exportXml", { invoiceId: id });
    }
    if (steps === "posted") {
      await app.command("accountant", "invoice.postAccounting", { invoiceId: id });
      await settle(id, 100);
    }
    if (steps === "refused") await receive(now("NS", written().sdiFileName));

    expect(await receive(now("RC"))).toContain("vale al posto della sostituta");
    // 500 on the first invoice, and another 100 where the replacement was posted too. The residual
    // is then 1220 - 600 = 620, otherwise 720.
    const collected = steps === "posted" ? 600 : 500;
    // Asks several sources for the same truth: one register row with 220 of VAT, one open
    // residual, and movements that agree with both. The 100 collected under the other customer has
    // to end up with "rossi", leaving "bianchi" at zero.
    const expectTruth = async () => {
      const registers = await app.ask("accountant", "vat.registers");
      expect(registers.map(({ invoiceId, vat }) => [invoiceId, vat])).toEqual([["f1", 220]]);
      const [aging] = await app.ask("studio", "studio.aging", { companyId });
      expect(aging!.rows).toMatchObject([{ invoiceId: "f1", residualAmount: 1220 - collected }]);
      const lines = app.data.movements.flatMap((movement) => movement.lines);
      const balance = (fits: (line: (typeof lines)[number]) => boolean) =>
        lines.filter(fits).reduce((sum, { debit, credit }) => sum + debit - credit, 0);
      expect(balance((line) => line.customerId === "rossi")).toBe(1220 - collected);
      expect(balance((line) => line.customerId === "bianchi")).toBe(0);
      expect(balance((line) => line.accountCode === "260.001")).toBe(-220);
      // The link to the movement has to survive a migration of the stored data, and point to the
      // last movement, the one that put the invoice back.
      const [stored] = migrateSnapshot(app.data).invoices.filter((one) => one.id === "f1");
      expect(stored!.accountingMovementId).toBe(app.data.movements.at(-1)!.id);
    };
    await expectTruth();

    // The answer to the replacement, if it was sent, asks for nothing.
    if (steps === "sent" || steps === "posted") {
      expect(await receive(now("NS", written().sdiFileName))).not.toContain("sostituta");
      await expectTruth();
    }
    // A draft never left, so it has no outcome. In the other cases the replacement's own refusal
    // has been read by now, before or after the delivery of the first.
    const sdiState = steps === "drafted" ? "non_inviata" : "scartata";
    expect(written()).toMatchObject({ state: "archiviata", sdiState });
    expect(app.data.pecMessages.filter(isCriticalPecMessage)).toEqual([]);
    const record = (outcome: "consegnata" | "scartata") =>
      app.command("admin", "invoice.recordOutcome", { invoiceId: id, outcome });
    // The replacement can't be declared delivered by hand either, or the same sale would count
    // twice.
    await expect(record("consegnata")).rejects.toThrow(steps === "drafted" ? "mai stata inviata" : "vale al suo posto");
  });
});

/**
 * Comes to 1000 + 22% = 1220, the same total as the invoice it replaces. It is declared below the
 * group that uses it, which works because test bodies run once the module has loaded; a table
 * built while the group is being defined could not read it.
 */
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
  // 500 + 720 = 1220, the whole invoice. The payment below covers exactly the first instalment.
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
  // The VAT period is closed before the refusal arrives. The invoice must leave the registers all
  // the same, and the log has to mention the closed period.
  await app.command("accountant", "vat.closeLiquidation", { liquidationId: id });

  // The operator's attempt comes first, while the invoice is still open to an outcome, so it is
  // the role that is being tested.
  await expect(record("scartata", "operator")).rejects.toThrow();
  await record("scartata");

  // The books
  const accounts = new Map<string, number>();
  // Adds up debit minus credit for each account over entries and reversals together. For 120.001
  // that is 1220 posted, -500 collected and -1220 reversed, so -500: the customer's money is still
  // held and owed back.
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
  // `\s` also matches a no-break space, which number formatting commonly puts before the euro
  // sign.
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
  // The replacement takes over the number and date of the refused invoice, so no gap appears. The
  // last line confirms it: the next ordinary invoice gets number 2.
  expect(written).toMatchObject({ number: "1", issueDate: "2026-03-10", replacesInvoiceId: "f1" });
  expect(app.data.invoices.find((one) => one.id === "f1")).toMatchObject({ state: "archiviata", sdiState: "scartata" });
  const again = app.command("admin", "invoice.create", { ...replacement, replacesInvoiceId: "f1" });
  // An invoice can be replaced just once; the first replacement has already archived it.
  await expect(again).rejects.toThrow("non ancora sostituita");
  const settled = await app.ask("accountant", "invoices.settled");
  // The payment follows with its date and lands on the first instalment of the new plan, which has
  // an id of its own.
  expect(settled.find((one) => one.id === written.id)).toMatchObject({
    paid: 500,
    lastPaidOn: "2026-03-20",
    installments: { [written.installments[0]!.id]: 500 },
  });
  expect((await app.command("admin", "invoice.create", replacement)).number).toBe("2");
});

test("a wrong click is taken back with all that followed from it, a replacement too", async () => {
  const installments = [{ id: "r0", dueDate: "2026-04-10", amount: 1220 }];
  const app = application({ customers: [customer], invoices: [sent({ installments })] });
  const record = (outcome: "consegnata" | "scartata") =>
    app.command("admin", "invoice.recordOutcome", { invoiceId: "f1", outcome });
  await app.command("accountant", "invoice.postAccounting", { invoiceId: "f1" });
  const collected = { invoiceId: "f1", installmentId: "r0", date: "2026-03-20", amount: 500, accountCode: "100.001" };
  await app.command("accountant", "accounting.settleInvoice", collected);

  // Gathers all that an outcome may touch, so that two moments can be compared in one assertion.
  // `updatedAt` and `replacesInvoiceId` are dropped because they may differ without the books
  // being wrong.
  const books = async () => {
    const found = (await app.ask("admin", "invoices.list")).find(({ id }) => id === "f1");
    const { updatedAt: _, replacesInvoiceId: __, ...document } = found!;
    const balances = new Map<string, number>();
    for (const { accountCode, debit, credit } of app.data.movements.flatMap(({ lines }) => lines)) {
      balances.set(accountCode, (balances.get(accountCode) ?? 0) + debit - credit);
    }
    const [aging] = await app.ask("studio", "studio.aging", { companyId });
    // `at(-1)` reads the original invoice as long as new ones are placed before it. `standing`
    // compares ids, so the same movements have to be in force again, not merely equal amounts.
    return {
      ...{ document, balances, aging },
      registers: await app.ask("accountant", "vat.registers"),
      settled: await app.ask("accountant", "invoices.settled"),
      movement: migrateSnapshot(app.data).invoices.at(-1)!.accountingMovementId,
      standing: standing(app.data.movements).map(({ id }) => id),
    };
  };
  // The reference is taken after a delivery has been recorded, because each round below ends in
  // that state.
  await record("consegnata");
  const delivered = await books();
  expect(delivered.registers).toHaveLength(1);
  // Two rounds, since the second starts from books that already hold reversals, where one counted
  // wrongly would show.
  for (let time = 0; time < 2; time += 1) {
    await record("scartata");
    expect((await books()).registers).toEqual([]);
    await record("consegnata");
    expect(await books()).toEqual(delivered);
  }
  const written: string[] = [];
  for (let time = 0; time < 2; time += 1) {
    await record("scartata");
    const { id } = await app.command("admin", "invoice.create", { ...replacement, replacesInvoiceId: "f1" });
    written.push(id);
    await record("consegnata");
    expect(await books()).toEqual(delivered);
    // Taking the refusal back archives the replacement, so the original is again the one invoice
    // in force.
    expect(app.data.invoices.filter(({ state }) => state !== "archiviata").map((one) => one.id)).toEqual(["f1"]);
  }
  // The second round writes a new replacement instead of bringing back the archived one.
  expect(new Set(written).size).toBe(2);
  // The newest log entry stands first.
  expect(app.data.sdiLogs[0]!.message).toContain("torna in IVA, contabilita e scadenze");
});
