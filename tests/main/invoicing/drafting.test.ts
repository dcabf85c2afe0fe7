/*
 * Covers how invoice drafts and notes are made: their amounts, numbers, payment plans and the
 * checks that refuse them. `drafting` opens an application on a given archive, and its `draft`
 * sends the valid `request` with some fields changed, so that each test shows just what differs.
 * Documents that exist beforehand come from `invoice`. The last test reads invoices back and
 * checks which ones a role may see.
 */
import { expect, test } from "vitest";
import type { Counterparty, Invoice, InvoiceDraftPayload, Snapshot } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { application, office } from "../../support/requests";

const companyId = "company-initial";
const customers = [
  { id: "rossi", companyId, denominazione: "Rossi Spa" },
  { id: "verdi", companyId, denominazione: "Verdi Snc" },
  { id: "altri", companyId: "company-other", denominazione: "Altri Srl" },
] as Counterparty[];

const consulting = { description: "Consulenza", quantity: 1, unitPrice: 1000, vatRate: 22 };
/**
 * Valid as it stands: one line of 1000 with 22% VAT, so 1220 in total and to pay. The expected
 * amounts below start from this.
 */
const request: InvoiceDraftPayload = {
  customerId: "rossi",
  issueDate: "2026-03-10",
  dueDate: "2026-04-10",
  type: "TD01",
  paymentMode: "MP05",
  paymentTerms: "TP02",
  lines: [consulting],
};
/**
 * The amount has to agree with its base and rate: 20% of 1000 is 200.
 */
const withholding = { type: "RT01", taxableAmount: 1000, rate: 20, amount: 200, paymentReason: "a" };
const pensionFund = {
  fundType: "TC02",
  rate: 4,
  taxableAmount: 1000,
  contributionAmount: 40,
  vatRate: 22,
  withholdingApplied: false,
};

const drafting = (archive: Partial<Snapshot> = {}) => {
  const app = application({ customers, ...archive });
  return {
    app,
    // The spread replaces whole fields, so a change to `lines` has to give all of them.
    draft: (change: Partial<InvoiceDraftPayload> = {}) =>
      app.command("admin", "invoice.create", { ...request, ...change }),
  };
};

test("a note takes back what the customer owed of a split payment, not the VAT that he paid to the State", async () => {
  const [line] = invoice().lines;
  // With "S" the customer pays the VAT straight to the State and owes the seller 1000 of the 1220.
  const origin = invoice({ companyId, amountDue: 1000, lines: [{ ...line!, esigibilitaIva: "S" }] });
  const { draft } = drafting({ invoices: [origin] });
  const note = { relatedInvoiceId: "f1", lines: [{ ...consulting, unitPrice: 100 }] };
  // The note's own line says nothing about a split payment; that comes from the invoice it
  // corrects. Its total is 100 + 22 = 122, and 100 of that is due.
  expect(await draft({ ...note, type: "TD04" })).toMatchObject({ totale: 122, amountDue: 100 });
  expect(await draft()).toMatchObject({ totale: 1220, amountDue: 1220 });
});

test("a draft carries its totals, what remains to pay and its plan", async () => {
  const { app, draft } = drafting();
  // The fund adds 40 to the 1000, and 22% of 1040 is 228.80. With the stamp duty of 2 the total is
  // 1270.80, and less the withholding of 200 there remain 1070.80, which the two instalments
  // share.
  const drafted = await draft({
    withholding,
    pensionFund,
    bolloVirtuale: true,
    bolloAmount: 2,
    installments: [
      { dueDate: "2026-06-30", amount: 70.8 },
      { dueDate: "2026-05-31", amount: 1000 },
    ],
  });

  // The plan is sorted by date, but each id keeps the place in which the instalment was given, so
  // "rata-2" comes first. The due date of the draft becomes that of its last instalment, not the
  // one in the request.
  expect(drafted).toMatchObject({
    companyId,
    number: "1",
    year: 2026,
    state: "bozza",
    sdiState: "non_inviata",
    dueDate: "2026-06-30",
    imponibile: 1040,
    imposta: 228.8,
    totale: 1270.8,
    amountDue: 1070.8,
    installments: [
      { id: `${drafted.id}-rata-2`, dueDate: "2026-05-31", amount: 1000 },
      { id: `${drafted.id}-rata-1`, dueDate: "2026-06-30", amount: 70.8 },
    ],
  });
  expect(await app.ask("admin", "invoice.detail", { invoiceId: drafted.id })).toEqual(drafted);
});

test("numbers go on from the highest issued document of the year", async () => {
  // "0009" counts as 9 and "12/2026" as 12, the highest. "FT-40" doesn't begin with a number, and
  // the one of twenty digits is passed over too, so 13 is next.
  const issued = ["7", "0009", "12/2026", "FT-40", "99999999999999999999"].map((number, index) =>
    invoice({ id: `f${index}`, companyId, number }),
  );
  // None of these may raise the numbers of 2026: one is of another year, one was received and one
  // belongs to another company. The first does count for the draft dated 2025, which gets 16.
  const others = [
    invoice({ id: "old", companyId, number: "15", year: 2025 }),
    invoice({ id: "received", companyId, number: "80", cycle: "passiva" }),
    invoice({ id: "elsewhere", companyId: "company-other", number: "90" }),
  ];
  const { draft } = drafting({ invoices: [...issued, ...others] });

  // Sent together on purpose: two drafts of the same year must not read the same highest number
  // and both take 13.
  const drafted = await Promise.all([draft(), draft(), draft({ issueDate: "2025-12-31" })]);
  expect(drafted.map(({ number }) => number)).toEqual(["13", "14", "16"]);
});

test("what is wrong with a draft is said before anything is stored", async () => {
  const { app, draft } = drafting();
  // The faulty line comes second, after a good one, so a check of just the first line wouldn't
  // find it.
  const line = (change: object) => ({ lines: [consulting, { ...consulting, ...change }] });
  // NaN has cases of its own because every comparison with it is false, so a test such as
  // `quantity <= 0` alone would let it pass. Where withholding and fund are both wrong, the
  // withholding is reported first. The withholding of 1400 agrees with its base and rate, 20% of
  // 7000, so that just the limit of the total, 1220, is broken.
  const cases: [Partial<InvoiceDraftPayload>, string][] = [
    [{ customerId: "" }, "Cliente obbligatorio."],
    [{ customerId: "altri" }, "Cliente non trovato per l'azienda selezionata."],
    [{ dueDate: "" }, "Date obbligatorie."],
    [{ issueDate: "2025-02-29" }, "Data emissione non valida. Usa il formato AAAA-MM-GG."],
    [{ dueDate: "2026-03-09" }, "La scadenza non puo precedere la data di emissione."],
    [{ bolloVirtuale: true, bolloAmount: -50 }, "L'imposta di bollo non puo essere negativa."],
    [{ lines: [] }, "Inserisci almeno una riga fattura."],
    [line({ description: " " }), "Ogni riga deve avere una descrizione."],
    [line({ quantity: 0 }), "La quantita deve essere positiva."],
    [line({ quantity: Number.NaN }), "La quantita deve essere positiva."],
    [line({ unitPrice: Number.NaN }), "Il prezzo non puo essere negativo."],
    [line({ vatRate: Number.NaN }), "Aliquota IVA non valida."],
    [line({ vatRate: 0 }), "Le righe con aliquota IVA 0 richiedono una natura IVA."],
    [line({ vatNature: "N2.2" }), "La natura IVA va indicata solo per righe con aliquota IVA 0."],
    [line({ accountCode: "999" }), "Conti non presenti nel piano dei conti: 999."],
    [{ installments: [{ dueDate: "2026-03-09", amount: 1 }] }, "La rata 1 non puo scadere prima dell'emissione."],
    [
      { installments: [{ dueDate: "2026-04-10", amount: Number.NaN }] },
      "L'importo della rata 1 deve essere maggiore di zero.",
    ],
    [
      { installments: [{ dueDate: "2026-04-10", amount: 1219.98 }] },
      "(1.219,98\u00a0€) deve coincidere con il netto da pagare (1.220,00\u00a0€).",
    ],
    [{ withholding: { ...withholding, type: "RT07" } }, "Tipo ritenuta non valido."],
    [
      { withholding: { ...withholding, rate: 0 }, pensionFund: { ...pensionFund, rate: 0 } },
      "Imponibile e aliquota della ritenuta devono essere positivi.",
    ],
    [
      { pensionFund: { ...pensionFund, taxableAmount: 0 } },
      "Imponibile e aliquota della cassa previdenziale devono essere positivi.",
    ],
    [{ withholding: { ...withholding, amount: 200.02 } }, "L'importo della ritenuta non coincide"],
    [{ withholding: { ...withholding, paymentReason: "ZO" } }, "una lettera da A a Z."],
    [{ withholding: { ...withholding, paymentReason: "k" } }, "F, J e K non esistono nella FatturaPA."],
    [
      { withholding: { ...withholding, taxableAmount: 7000, amount: 1400 } },
      "La ritenuta non puo superare il totale del documento.",
    ],
    [{ pensionFund: { ...pensionFund, fundType: "TC23" } }, "Tipo cassa previdenziale non valido."],
    [{ pensionFund: { ...pensionFund, vatRate: 0 } }, "La cassa con IVA 0 richiede una natura IVA."],
  ];
  for (const [change, message] of cases) await expect(draft(change), message).rejects.toThrow(message);
  // All the cases ran on the same application, so one draft stored by mistake among them would
  // show here.
  expect(app.data.invoices).toEqual([]);

  // One cent of difference is allowed for rounding: 200.01 passes where 200.02 was refused above.
  // The instalment of 1020 is likewise a cent more than the 1019.99 that remain.
  const nearly = { amount: 200.01 };
  await draft({ withholding: { ...withholding, ...nearly }, installments: [{ dueDate: "2026-04-10", amount: 1020 }] });
});

test("a flat-rate company charges no VAT", async () => {
  const companies = office().companies.map((company) => ({ ...company, accountingRegime: "forfettario" as const }));
  const { draft } = drafting({ companies });

  const lines = [{ ...consulting, vatRate: 0, vatNature: "N2.2" }];
  // The VAT is looked for in both places. The plain request has it on its line; the next one has
  // correct lines but a fund with 22%.
  await expect(draft()).rejects.toThrow("Regime forfettario");
  await expect(draft({ lines, pensionFund })).rejects.toThrow("Regime forfettario");
  await draft({ lines, pensionFund: { ...pensionFund, vatRate: 0, vatNature: "N2.2" } });
});

test("a note corrects an invoice of the same customer that was sent, and takes back no more than it charged", async () => {
  // The ids double as names for the cases. An entry without changes is an invoice that was sent,
  // the one kind that a note may correct.
  const origins: [string, Partial<Invoice>][] = [
    ["sent", {}],
    ["queued", { sdiState: "in_coda" }],
    ["rejected", { state: "scartata" }],
    ["received", { cycle: "passiva" }],
    ["note", { type: "TD04" }],
    ["another company's", { companyId: "company-other" }],
    // It uses up nothing of the one that it was to correct.
    ["refused note", { type: "TD04", relatedInvoiceId: "sent", state: "scartata", accountingMovementId: "m" }],
  ];
  const { app, draft } = drafting({ invoices: origins.map(([id, change]) => invoice({ id, companyId, ...change })) });
  const note = (relatedInvoiceId: string, unitPrice: number, change: Partial<InvoiceDraftPayload> = {}) =>
    draft({ type: "TD04", relatedInvoiceId, lines: [{ ...consulting, unitPrice }], ...change });

  // An invoice of another company gets the same answer as an empty id, so the message doesn't tell
  // that it exists.
  for (const [originId, message] of [
    ["", "Seleziona la fattura originaria"],
    ["another company's", "Seleziona la fattura originaria"],
    ["queued", "deve risultare inviata allo SDI"],
    ["rejected", "deve risultare inviata allo SDI"],
    ["received", "non a un'altra nota"],
    ["note", "non a un'altra nota"],
  ] as const) {
    await expect(note(originId, 1), originId).rejects.toThrow(message);
  }
  await expect(note("sent", 1, { customerId: "verdi" })).rejects.toThrow("Il cliente della nota deve coincidere");

  expect(await app.ask("admin", "invoices.settled")).toEqual([]);
  expect(await note("sent", 400)).toMatchObject({ relatedInvoiceNumber: "1", relatedInvoiceDate: "2026-03-10" });
  await note("sent", 600);
  // The notes of 400 and 600 have used up the whole 1000 and its VAT, so even two cents more are
  // refused.
  await expect(note("sent", 0.02)).rejects.toThrow("Residuo rettificabile: 0,00\u00a0€");
  // A TD05 adds to what was charged instead of taking it back, so the remainder doesn't limit it.
  await note("sent", 5000, { type: "TD05" });
});

test("lists show the invoices of one's companies, newest first", async () => {
  const { app } = drafting({
    invoices: [
      invoice({ id: "first", companyId, issueDate: "2026-01-10" }),
      invoice({ id: "elsewhere", companyId: "company-other" }),
      invoice({ id: "latest", companyId, issueDate: "2026-02-10", state: "bozza" }),
    ],
  });
  // Takes the same arguments as `ask`, role first, and keeps just the ids, in the order of the
  // answer.
  const listed = async (...request: Parameters<typeof app.ask<"invoices.list">>) =>
    (await app.ask(...request)).map(({ id }) => id);

  expect(await listed("admin", "invoices.list")).toEqual(["latest", "first"]);
  // The platform role sees the invoices of all companies, while "admin" sees those of its own.
  expect(await listed("platform", "invoices.list")).toEqual(["elsewhere", "latest", "first"]);
  expect(await listed("admin", "invoices.list", { state: "bozza" })).toEqual(["latest"]);
  // Asking for a foreign company by name is refused outright, not answered with an empty list.
  await expect(listed("admin", "invoices.list", { companyId: "company-other" })).rejects.toThrow("Accesso negato");
  await expect(app.ask("admin", "invoice.detail", { invoiceId: "elsewhere" })).rejects.toThrow("Accesso negato");
  // An unknown id isn't an error: the answer is undefined, unlike that for an invoice which exists
  // but belongs to others.
  expect(await app.ask("admin", "invoice.detail", { invoiceId: "none" })).toBeUndefined();
});
