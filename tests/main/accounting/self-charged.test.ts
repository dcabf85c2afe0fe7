/*
 * Plays documents, mostly self-charged ones, through a whole application and checks that its views
 * agree on them. They come in through `take`, as a supplier's XML, or through `write`, as drafts
 * of the editor; both end with the posting and hand back the id that payments, links and credits
 * then use. `views` reads registers, periods, management series, aging and journal, and compares
 * some of them with one another on the way, so calling it is already a check. The state lives in
 * the application, so cases that must not touch each other get one of their own.
 */
import { readFile } from "node:fs/promises";
import { expect, test } from "vitest";
import { answerQuery } from "../../../main/services/assistant/answering";
import type { Query } from "../../../main/services/assistant/query";
import { resultRows } from "../../../main/services/assistant/rows/documents";
import { buildRegimeControls } from "../../../main/services/balance/regime-controls";
import { migrateSnapshot } from "../../../main/storage/migration";
import { openAmount } from "../../../shared/amounts";
import type { Company, Invoice, InvoiceDraftPayload } from "../../../shared/contracts";
import { sumMoney } from "../../../shared/money";
import { contextOf } from "../../support/assistant";
import { invoice as storedInvoice } from "../../support/books";
import { expectValidXml } from "../../support/official-schema";
import { receivedXml } from "../../support/received";
import { application, realCompany, rossi } from "../../support/requests";

// Documents by which a company charges itself VAT: every view has to name the same amounts.

type Application = ReturnType<typeof application>;

const companyId = "company-initial";
/**
 * Goes into `take` as its last argument and from there over the XML's own parts, so that both
 * documents of a case come from the same supplier abroad.
 */
const foreign = { country: "DE", supplier: "123456789" };
/**
 * Stays within October 2026, the year that `views` asks of the management series. The place has to
 * lie between 1 and 31, since nothing here checks it.
 */
const day = (place: number) => `2026-10-${String(place).padStart(2, "0")}`;

/** What the views say: owed and deducted in the registers, costs and revenues, open items, and the journal. */
async function views(app: Application) {
  const registers = await app.ask("accountant", "vat.registers");
  const periods = await app.ask("accountant", "vat.periods");
  const months = await app.ask("accountant", "management.series", { year: 2026 });
  const [aging] = await app.ask("studio", "studio.aging", { companyId });
  const balances = new Map<string, number>();
  for (const { accountCode, debit, credit } of app.data.movements.flatMap(({ lines }) => lines)) {
    // Debit less credit, so what is owed comes out negative. Rounding to the cent at every step
    // keeps binary leftovers from piling up: an account moved by 22 and then by -22 has to end at
    // exactly 0, or the filter below would keep it in the journal.
    balances.set(accountCode, Math.round(((balances.get(accountCode) ?? 0) + debit - credit) * 100) / 100);
  }
  // The order counts: first the VAT owed, from the sales register, then the VAT deducted, from the
  // purchase register. A reverse charge on 1000 gives [220, 220], a gift worth 100 gives [22, 0].
  const vat = ["vendite", "acquisti"].map((register) =>
    sumMoney(
      registers.filter(({ registerType }) => registerType === register),
      (entry) => entry.vat,
    ),
  );
  const ofPeriods = [
    sumMoney(periods, ({ salesVat }) => salesVat),
    sumMoney(periods, ({ purchaseVat }) => purchaseVat),
  ];
  // The periods are asked separately from the registers, so a document that reached one and not
  // the other fails here, before the test compares its own figures.
  expect(ofPeriods).toEqual(vat);
  // Kelvo counts what he doesn't set apart.
  const told = resultRows(contextOf(app.data, "platform")).filter(({ isApart }) => !isApart);
  expect(sumMoney(told, ({ net }) => net)).toBe(sumMoney(months, ({ margin }) => margin));
  const { issues } = await app.ask("accountant", "audit.report");
  // Just these three kinds of finding are ruled out: posted more than once, at odds with its
  // invoice, and beyond a limit. Other issues of the report may stand without failing the test.
  expect(issues.filter(({ title }) => /registrata piu volte|non coerente con fattura|superiore/.test(title))).toEqual(
    [],
  );
  // Made to be compared with `toEqual`: open items become sorted strings such as "F1/2026 1000",
  // so the order of the rows doesn't matter, and accounts that came back to zero drop out of the
  // journal.
  return {
    vat,
    cost: sumMoney(months, ({ directCosts, indirectCosts }) => directCosts + indirectCosts),
    revenue: sumMoney(months, ({ revenues }) => revenues),
    open: aging!.rows.map(({ documentNumber, residualAmount }) => `${documentNumber} ${residualAmount}`).sort(),
    journal: Object.fromEntries([...balances].filter(([, balance]) => balance !== 0).sort()),
  };
}

interface Document {
  type?: string;
  number: string;
  /**
   * Net of VAT. An integration that takes something back has a negative amount, while a TD04 has a
   * positive one, because its type already says that it is a credit: N3 has 150 where I4 has -150.
   */
  amount: number;
  /** The number of the one that it names. */
  names?: string;
}

/** Imports a document of a supplier, or its integration, and posts it. */
async function take(app: Application, { type = "TD01", number, amount, names }: Document, parts = {}) {
  // The digits of the number give the day: "I2" is dated 2026-10-02. The date therefore stays the
  // same in whatever order the files arrive. A number without digits would give day 00.
  const date = day(Number(number.replace(/\D/g, "")));
  const named = names && `<DatiFattureCollegate><IdDocumento>${names}</IdDocumento></DatiFattureCollegate>`;
  // The types that begin with TD1 are the integrations, which bring the tax: 1000 carries 220 and
  // -150 carries -33. TD01 and TD04 come from the supplier without VAT, and their zero rate needs
  // a nature to explain it.
  const vat = type.startsWith("TD1") ? amount * 0.22 : 0;
  const nature = type.startsWith("TD1") ? undefined : "N6.3";
  const lines: [number, number][] = [[amount, vat]];
  // `parts` is spread last, so a case can replace whatever is set before it.
  const xml = receivedXml({ type, number, date, related: named, lines, nature, ...parts });
  const { id: invoiceId, remarks } = await app.command("accountant", "invoice.importXml", { xml });
  // The import may succeed and still have something to remark; here that counts as a failure.
  expect(remarks).toEqual([]);
  // Posted at once, before the next document comes, so the order of arrival is also the order of
  // posting. Later documents have to correct what earlier ones already wrote in the journal.
  await app.command("accountant", "invoice.postAccounting", { invoiceId });
  return invoiceId;
}

/**
 * The 25th comes after the dates of the documents paid with this, which lie in the first days of
 * the month.
 */
const pay = (app: Application, invoiceId: string, amount: number) =>
  app.command("accountant", "accounting.settleInvoice", { invoiceId, amount, date: day(25), accountCode: "100.001" });

/**
 * Its number is the "F1" that the notes and integrations below name, so changing it would break
 * their links.
 */
const invoice: Document = { type: "TD01", number: "F1", amount: 1000 };

/** All orders in which some documents can arrive. */
function orders<Item>(items: Item[]): Item[][] {
  if (items.length < 2) return [items];
  // Puts each item first in turn, followed by the orders of the others: three documents give 6
  // orders, four give 24. Items are told apart by identity, so the same object listed twice would
  // be dropped twice and the orders would come out too short.
  return items.flatMap((first) => orders(items.filter((item) => item !== first)).map((rest) => [first, ...rest]));
}

/**
 * Balances of a self-charged purchase once its documents are netted. They add up to zero: for
 * 1000, the supplier is owed 1000, the tax stands at -220 and +220, and the cost is 1000.
 */
const journalOf = (amount: number) => ({
  "220.001": -amount,
  "260.001": -amount * 0.22,
  "260.002": amount * 0.22,
  "610.001": amount,
});

test("a purchase and its integrations come to the same, in whatever order their files arrive", async () => {
  const integration = { type: "TD16", number: "I2", amount: 1000, names: "F1" };
  const note = { type: "TD04", number: "N3", amount: 150, names: "F1" };
  // No supplier's invoice goes with this one: the integration itself carries the cost and the open
  // item, as "I1/2026" shows in the cases that use it.
  const service = { type: "TD17", number: "I1", amount: 750 };
  // `left` is the net that remains, and VAT, cost and journal are worked out from it: 1000 less
  // 150 leaves 850, with 187 of tax on each side. The supplier's note and its integration both say
  // 150 and yet count once. `open` is given apart, because a credit that names nothing leaves two
  // items, 750 and -150, although the cost is 600.
  const cases: [what: string, documents: Document[], left: number, open: string[], parts?: object][] = [
    ["reverse charge", [invoice, integration], 1000, ["F1/2026 1000"]],
    [
      "the supplier's credit note, and its integration that names it",
      [invoice, integration, note, { type: "TD16", number: "I4", amount: -150, names: "N3" }],
      850,
      ["F1/2026 850"],
    ],
    [
      "the same, and the integration names the invoice",
      [invoice, integration, note, { type: "TD16", number: "I4", amount: -150, names: "F1" }],
      850,
      ["F1/2026 850"],
    ],
    [
      "a credit whose note never came",
      [invoice, integration, { type: "TD16", number: "I4", amount: -150, names: "F1" }],
      850,
      ["F1/2026 850"],
    ],
    ...["TD17", "TD18", "TD19"].map((type): (typeof cases)[number] => [
      `a credit from abroad with ${type}`,
      [
        { ...service, type },
        { type, number: "I2", amount: -150, names: "I1" },
      ],
      600,
      ["I1/2026 600"],
      foreign,
    ]),
    [
      "a credit from abroad that names nothing",
      [service, { type: "TD17", number: "I2", amount: -150 }],
      600,
      ["I1/2026 750", "I2/2026 -150"],
      foreign,
    ],
  ];
  for (const [what, documents, left, open, parts] of cases) {
    for (const order of orders(documents)) {
      // A new application for each order, or the documents of the previous one would be counted
      // too.
      const app = application();
      // One after the other on purpose: run together, the documents would no longer arrive in the
      // order under test.
      for (const document of order) await take(app, document, parts);
      expect(await views(app), `${what}: ${order.map(({ number }) => number)}`).toEqual({
        vat: [left * 0.22, left * 0.22],
        cost: left,
        revenue: 0,
        open,
        journal: journalOf(left),
      });
    }
  }
});

test("what was booked and paid with an integration passes to the invoice that comes after it", async () => {
  const app = application();
  // Not brought in by `take`, which posts at once: the account has to be changed between import
  // and posting.
  const xml = receivedXml({
    type: "TD16",
    number: "I2",
    date: day(2),
    related: "<DatiFattureCollegate><IdDocumento>F1</IdDocumento></DatiFattureCollegate>",
  });
  const { id: invoiceId } = await app.command("accountant", "invoice.importXml", { xml });
  await app.store.mutate((draft) => {
    // Stands for a choice made by hand. The invoice that follows must take over 600.001, where
    // `journalOf` would expect 610.001.
    Object.assign(draft.invoices[0]!.lines[0]!, { accountCode: "600.001", costCenterCode: "COMM" });
  });
  await app.command("accountant", "invoice.postAccounting", { invoiceId });
  await pay(app, invoiceId, 300);

  const received = await take(app, { ...invoice, number: "F1" });
  // The 300 paid on the integration now counts for F1: 1000 less 300 leaves 700 open under the
  // invoice's number, and the integration has no item of its own. Cost and VAT appear once.
  expect(await views(app)).toEqual({
    vat: [220, 220],
    cost: 1000,
    revenue: 0,
    open: ["F1/2026 700"],
    journal: { "100.001": -300, "220.001": -700, "260.001": -220, "260.002": 220, "600.001": 1000 },
  });
  await pay(app, received, 700);
  expect((await views(app)).open).toEqual([]);
});

/** Written in the editor, issued, sent and posted. */
async function write(app: Application, draft: Partial<InvoiceDraftPayload>, unitPrice: number) {
  // The account is one for sales, whatever the type. The journals expected below for self-charged
  // documents and gifts don't contain it, so posting has to choose another account for them.
  const line = {
    description: "Lavoro",
    quantity: 1,
    unitOfMeasure: "pz",
    unitPrice,
    vatRate: 22,
    accountCode: "705.002",
  };
  const terms = { paymentMode: "MP05", paymentTerms: "TP02", issueDate: day(5), dueDate: day(31), type: "TD01" };
  // `draft` comes last and wins over customer, type and terms. Passing `lines` there would also
  // replace the line made from `unitPrice`.
  const payload = { customerId: "rossi", ...terms, lines: [line], ...draft };
  const { id: invoiceId } = await app.command("platform", "invoice.create", payload);
  await app.command("platform", "invoice.issue", { invoiceId });
  await expectValidXml(await app.ask("platform", "invoice.xmlPreview", { invoiceId }));
  // This is the step that counts as sending. The test on the refused invoice shows it: its open
  // items stay the same at issue and change here.
  await app.command("platform", "invoice.exportXml", { invoiceId });
  await app.command("platform", "invoice.postAccounting", { invoiceId });
  return invoiceId;
}

/**
 * Kept among the customers although he is the supplier in TD17, TD18 and TD19: a document written
 * here names the other party in `customerId`, whichever way the money goes.
 */
const dupont = {
  ...rossi,
  id: "dupont",
  denominazione: "Dupont SA",
  partitaIva: "FR12345678901",
  codiceFiscale: "",
  paese: "FR",
};
const office = (company: Partial<Company> = {}) =>
  application({ companies: [{ ...realCompany(), ...company }], customers: [rossi, dupont] });

test("documents that are written here come to what they are worth", async () => {
  // Cases state just what differs from this. The merge is shallow, so a `journal` given by a case
  // replaces the empty one as a whole.
  const nothing = { vat: [0, 0], cost: 0, revenue: 0, open: [], journal: {} };
  // In the flat-rate case the tax on 500 is owed and not deducted, so its 110 joins the cost: 610
  // in all, while the supplier is still owed 500.
  const cases: [what: string, app: Application, play: (app: Application) => Promise<unknown>, expected: object][] = [
    ...["TD17", "TD18", "TD19"].map((type): (typeof cases)[number] => [
      `a credit from abroad with ${type}`,
      office(),
      async (app) => {
        const relatedInvoiceId = await write(app, { type, customerId: "dupont" }, 750);
        // The credit keeps the type of the first document and has a negative price: 165 of VAT
        // less 33 leaves the 132 expected on both sides.
        await write(app, { type, customerId: "dupont", relatedInvoiceId }, -150);
      },
      { vat: [132, 132], cost: 600, open: ["1/2026 600"], journal: journalOf(600) },
    ]),
    ...[false, true].map((hasNote): (typeof cases)[number] => [
      `a credit with TD16, ${hasNote ? "beside" : "without"} the supplier's own note`,
      office(),
      async (app) => {
        const relatedInvoiceId = await take(app, invoice, { customer: realCompany().partitaIva });
        // The import has filed the supplier under an id of its own. It is read back here so that
        // the integration is written for the same party as the invoice.
        const { customerId } = app.data.invoices[0]!;
        await write(app, { type: "TD16", customerId, relatedInvoiceId }, 1000);
        const note = { type: "TD04", number: "N3", amount: 150, names: "F1" };
        // Comes before the credit that is written here. With or without it the case expects 850,
        // so the two documents must not both be subtracted.
        if (hasNote) await take(app, note, { customer: realCompany().partitaIva });
        await write(app, { type: "TD16", customerId, relatedInvoiceId }, -150);
      },
      { vat: [187, 187], cost: 850, open: ["F1/2026 850"], journal: journalOf(850) },
    ]),
    [
      "a gift",
      office(),
      (app) => write(app, { type: "TD27" }, 100),
      { vat: [22, 0], cost: 22, journal: { "260.001": -22, "640.001": 22 } },
    ],
    [
      "a gift that its credit note takes back in part",
      office(),
      async (app) => {
        const relatedInvoiceId = await write(app, { type: "TD27" }, 100);
        // A TD04 takes a positive price: 50 brings back 11 of the 22, and the cost, which is the
        // tax alone, falls with it.
        await write(app, { type: "TD04", relatedInvoiceId }, 50);
      },
      { vat: [11, 0], cost: 11, journal: { "260.001": -11, "640.001": 11 } },
    ],
    [
      "a service from abroad under the flat rate",
      office({ accountingRegime: "forfettario", regimeFiscale: "RF19" }),
      (app) => write(app, { type: "TD17", customerId: "dupont" }, 500),
      { vat: [110, 0], cost: 610, open: ["1/2026 500"], journal: { "220.001": -500, "260.003": -110, "610.001": 610 } },
    ],
  ];
  for (const [what, app, play, expected] of cases) {
    await play(app);
    expect(await views(app), what).toEqual({ ...nothing, ...expected });
    // Migrating data that is already current must leave the invoices as they are.
    expect(migrateSnapshot(app.data).invoices, what).toEqual(app.data.invoices);
  }
});

test("nobody is asked to pay for a gift, whether it was written here, elsewhere or with an earlier version", async () => {
  const app = office();
  const invoiceId = await write(app, { type: "TD27" }, 100);
  const gift = { vat: [22, 0], cost: 22, revenue: 0, open: [], journal: { "260.001": -22, "640.001": 22 } };
  // Works on another application too, because the invoice stored further down is given this same
  // id.
  const remind = (to: Application) => to.command("platform", "reminder.create", { invoiceId, channel: "pec" });
  await expect(remind(app)).rejects.toThrow("nessuno lo deve pagare");
  // Read as latin1, every byte becomes one character, so the binary parts of the PDF can't spoil
  // the search for the text.
  const pdf = await readFile((await app.command("platform", "invoice.exportPdf", { invoiceId })).path, "latin1");
  expect(pdf).toContain("Netto da pagare: 0,00");

  // The exchange system hands it over to the company itself.
  const elsewhere = office();
  const xml = await app.ask("platform", "invoice.xmlPreview", { invoiceId });
  const imported = await elsewhere.command("platform", "invoice.importXml", { xml, cycle: "passiva" });
  await elsewhere.command("platform", "invoice.postAccounting", { invoiceId: imported.id });
  expect(await views(elsewhere)).toEqual(gift);
  // Asked of the application that wrote the gift, where the document already exists: one doubt is
  // expected there.
  expect(await app.ask("platform", "invoice.importDoubts", { xml, cycle: "passiva" })).toHaveLength(1);

  const earlier = {
    type: "TD27",
    issueDate: day(5),
    lines: [{ id: "l1", description: "Vino", quantity: 1, unitPrice: 100, vatRate: 22 }],
  };
  // The whole 122 is stored as due. The migration has to deal with that, or the reminder below
  // would not be refused.
  const amounts = { imponibile: 100, imposta: 22, totale: 122, amountDue: 122, companyId, id: invoiceId };
  const stored = storedInvoice({ ...earlier, ...amounts });
  const reopened = application(migrateSnapshot({ ...office().data, invoices: [stored] }));
  await expect(remind(reopened)).rejects.toThrow("nessuno lo deve pagare");
  await reopened.command("platform", "invoice.postAccounting", { invoiceId });
  expect(await views(reopened)).toEqual(gift);

  // What it has posted as a sale stays in the journal until somebody takes it back, as the checks advise.
  const asSale = [122, -100, -22].map((amount, place) => ({
    id: `l${place}`,
    accountCode: ["120.001", "705.002", "260.001"][place]!,
    description: "Vino",
    debit: Math.max(0, amount),
    credit: Math.max(0, -amount),
  }));
  const entry = { cause: "FATTURA_ATTIVA", description: "Vino", origin: "fattura", status: "validata" } as const;
  // Movement and invoice point at each other, through `invoiceId` here and `accountingMovementId`
  // below. The lines balance as a sale would: 122 in debit against 100 and 22 in credit.
  const posting = { id: "m1", companyId, invoiceId, sequenceNumber: 1, date: day(5), createdAt: day(5), lines: asSale };
  const posted = application(
    migrateSnapshot({
      ...office().data,
      invoices: [{ ...stored, accountingMovementId: "m1" }],
      movements: [{ ...entry, ...posting }],
    }),
  );
  const { issues } = await posted.ask("platform", "audit.report");
  expect(issues).toContainEqual(expect.objectContaining({ title: "Movimento non coerente con fattura" }));
  // The reversal comes before the new posting: it brings the sale's accounts back to zero, so that
  // `views` finds the gift's two balances alone and no finding about an incoherent movement.
  await posted.command("platform", "accounting.reverseMovement", { movementId: "m1" });
  await posted.command("platform", "invoice.postAccounting", { invoiceId });
  expect(await views(posted)).toEqual(gift);
});

test("a credit note on a gift gives nobody money back, wherever it was written", async () => {
  const app = office();
  const relatedInvoiceId = await write(app, { type: "TD27" }, 100);
  const noteId = await write(app, { type: "TD04", relatedInvoiceId }, 50);
  const xmlOf = (invoiceId: string) => app.ask("platform", "invoice.xmlPreview", { invoiceId });
  const elsewhere = office();
  // The note goes first, before the gift that it corrects, so the link can't rely on the gift
  // being there already.
  for (const invoiceId of [noteId, relatedInvoiceId]) {
    const imported = await elsewhere.command("platform", "invoice.importXml", { xml: await xmlOf(invoiceId) });
    await elsewhere.command("platform", "invoice.postAccounting", { invoiceId: imported.id });
  }
  expect(await views(elsewhere)).toEqual(await views(app));

  // The newest document stands first, so the note comes before the gift although it was written
  // after it.
  const [note, gift] = app.data.invoices as [Invoice, Invoice];
  // Brings the note back to an older shape: without `correctsOwn`, and with its full total as due.
  // The migration must restore both.
  const { correctsOwn: _, ...earlier } = { ...note, amountDue: note.totale };
  expect(migrateSnapshot({ ...app.data, invoices: [earlier, gift] }).invoices).toEqual([note, gift]);
});

test("an integration that names no invoice is linked by hand, and its cost counts once", async () => {
  const app = application();
  const integration = await take(app, { type: "TD16", number: "I2", amount: 1000 });
  const received = await take(app, invoice);
  // Without a link the two count as separate purchases of 1000 each.
  expect(await views(app)).toMatchObject({ cost: 2000 });
  // The id is optional so that the call without a choice can be tried as well.
  const link = (relatedInvoiceId?: string) =>
    app.command("accountant", "invoice.linkNote", { invoiceId: integration, relatedInvoiceId });
  await expect(link()).rejects.toThrow("Scegli una fattura ricevuta dallo stesso fornitore");
  await link(received);
  expect(await views(app)).toMatchObject({ cost: 1000, open: ["F1/2026 1000"], journal: journalOf(1000) });
});

test("what was collected on a refused invoice stays open until the one in its place is sent", async () => {
  const app = office();
  const invoiceId = await write(app, {}, 1000);
  await app.command("platform", "accounting.settleInvoice", {
    invoiceId,
    amount: 500,
    date: day(25),
    accountCode: "100.001",
  });
  const open = async () => (await views(app)).open;
  // Open amounts in the order of the stored invoices, newest first. An invoice with nothing
  // settled has no entry, and `openAmount` then gets undefined.
  const page = async () => {
    const settled = await app.ask("platform", "invoices.settled");
    return app.data.invoices.map((one) =>
      openAmount(
        one,
        settled.find(({ id }) => id === one.id),
      ),
    );
  };
  expect(await open()).toEqual(["1/2026 720"]);
  await app.command("platform", "invoice.recordOutcome", { invoiceId, outcome: "scartata" });
  // Of 1220, 500 had been collected and 720 was open. Once refused, the invoice asks for nothing,
  // and the 500 remains as money held for the customer.
  expect(await open()).toEqual(["1/2026 -500"]);

  const line = { description: "Lavoro", quantity: 1, unitPrice: 1000, vatRate: 22, accountCode: "705.002" };
  const draft = {
    customerId: "rossi",
    type: "TD01",
    paymentMode: "MP05",
    paymentTerms: "TP02",
    issueDate: day(5),
    dueDate: day(31),
  };
  const { id } = await app.command("platform", "invoice.create", {
    ...draft,
    lines: [line],
    replacesInvoiceId: invoiceId,
  });
  // The two differ on purpose: the aging keeps -500 under the old number, while the list shows it
  // on the draft and 0 on the refused invoice.
  expect([await open(), await page()]).toEqual([["1/2026 -500"], [-500, 0]]);
  const asked: Query = { ask: "amount", rows: ["sales"], state: "open" };
  expect(answerQuery(asked, contextOf(app.data, "platform")).text).toMatch(
    /^Da incassare: -500,00\s€.*\n.*in bozza, non ancora emessa, già incassati 500,00\s€/,
  );
  await app.command("platform", "invoice.issue", { invoiceId: id });
  expect(await open()).toEqual(["1/2026 -500"]);
  // Money given back while the balance is negative: of the 500 held, 300 remain.
  const refund = { invoiceId: id, amount: 200, date: day(26), accountCode: "100.001" };
  await app.command("platform", "accounting.settleInvoice", refund);
  expect(await open()).toEqual(["1/2026 -300"]);
  await app.command("platform", "invoice.exportXml", { invoiceId: id });
  // Sent at last, the new invoice claims its 1220, less the 300 still held: 920.
  expect([await open(), await page()]).toEqual([["1/2026 920"], [920, 0]]);
});

test("under the flat rate only sales with VAT speak against the regime", async () => {
  const purchase = { cycle: "passiva", type: "TD17" } as const;
  for (const [parts, status] of [
    [purchase, "ok"],
    [{ ...purchase, type: "TD01" }, "ok"],
    [{}, "blocked"],
  ] as const) {
    const data = { ...office({ accountingRegime: "forfettario", regimeFiscale: "RF19" }).data };
    // Called directly, on data whose one invoice is the case's own, so the status can depend on no
    // other document.
    const controls = buildRegimeControls(
      { ...data, invoices: [storedInvoice({ companyId, ...parts })] },
      companyId,
      2026,
    );
    expect(
      controls.find(({ id }) => id === "regime-forfettario-vat"),
      JSON.stringify(parts),
    ).toMatchObject({ status });
  }
});
