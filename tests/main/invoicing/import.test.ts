/*
 * Imports FatturaPA files through the application and checks what becomes of them: invoices,
 * parties, log entries and, where it matters, ledger entries and VAT. Tests read a fixture as
 * text, change single figures with string replacement, and hand the result to the import command.
 * A replacement has to keep the rest of the document consistent, because the import refuses
 * amounts that do not add up. Several tests then look directly into the application's data, which
 * is also how they prove that a refused file left nothing behind.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { parseFatturaPaXml } from "../../../main/services/invoicing/fatturapa-reader";
import type { Counterparty, Invoice } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { application } from "../../support/requests";

/**
 * Records count for the import if they belong to this company; a party of another company is not
 * matched even when its number is the same.
 */
const companyId = "company-initial";

/**
 * The file is decoded here because the command takes text. A fixture in another encoding needs its
 * name passed, or accented letters would be damaged before the import sees them.
 */
function received(name: string, encoding = "utf-8"): string {
  return new TextDecoder(encoding).decode(readFileSync(`tests/fixtures/fatturapa/${name}.xml`));
}

/**
 * The default creates a new application on each call, so nothing carries over unless a test keeps
 * the returned one or passes in its own records.
 */
const importing = (app = application()) => ({
  app,
  // The cycle may be left out; the document is then imported as a purchase, as the next test
  // expects.
  take: (xml: string, cycle?: "attiva" | "passiva") => app.command("admin", "invoice.importXml", { xml, cycle }),
});

test("discounts go into the prices, VAT comes to what the document states for its rate", async () => {
  const { app, take } = importing();
  // A byte order mark and Windows line ends are added, and neither may change the result.
  const taken = await take(`\uFEFF${received("sconti").replaceAll("\n", "\r\n")}`);

  // 22% of 118.36 is 26.0392, so 26.04, and the total of 144.40 is split into two payments of
  // 72.20.
  expect(taken).toMatchObject({
    cycle: "passiva",
    supplierName: "Ferramenta & Colori S.n.c.",
    number: "0041/B",
    type: "TD24",
    causale: "Fattura differita, consegne di febbraio",
    paymentMode: "MP12",
    paymentTerms: "TP01",
    state: "xml_generato",
    sdiState: "consegnata",
    imponibile: 118.36,
    imposta: 26.04,
    totale: 144.4,
    installments: [
      { dueDate: "2026-03-31", amount: 72.2 },
      { dueDate: "2026-04-30", amount: 72.2 },
    ],
  });
  const [screws, , , , note] = taken.lines;
  // The price is left unrounded: 85.84 / 3 has no exact amount in cents, and a rounded 28.61 would
  // give 85.83 for three pieces.
  expect(screws).toMatchObject({
    productCode: "8001234567891",
    quantity: 3,
    unitPrice: 85.84 / 3,
    accountCode: "610.001",
  });
  // A line that costs nothing is kept, with a quantity of 1.
  expect(note).toMatchObject({ quantity: 1, unitOfMeasure: "pz", unitPrice: 0 });
  expect(app.data.customers).toMatchObject([
    { kind: "fornitore", partitaIva: "01234567890", indirizzo: "Via Roma 12", cap: "00123", codiceSdi: "0000000" },
  ]);
  expect(app.data.sdiLogs).toMatchObject([
    {
      invoiceId: taken.id,
      message: "XML passivo importato da Ferramenta & Colori S.n.c. Fornitore creato automaticamente in anagrafica.",
    },
  ]);
});

test("a rounded taxable amount counts with its VAT, as far as the exchange system lets it", async () => {
  // Taxable amount, VAT and both payments must be changed together, as each case has to be
  // consistent in itself: 118.36 + 0.64 is 119.00, its VAT 26.18, the total 145.18 and half of it
  // 72.59.
  const rounded = (rounding: string, taxable: string, vat: string, half: string) =>
    received("sconti")
      .replace("<ImponibileImporto>118.36", `<Arrotondamento>${rounding}</Arrotondamento><ImponibileImporto>${taxable}`)
      .replace("<Imposta>26.04", `<Imposta>${vat}`)
      .replaceAll("72.20", half);
  expect(await importing().take(rounded("0.64", "119.00", "26.18", "72.59"))).toMatchObject({
    imponibile: 119,
    imposta: 26.18,
    totale: 145.18,
  });
  expect(await importing().take(rounded("-0.36", "118.00", "25.96", "71.98"))).toMatchObject({ totale: 143.96 });
  // This document adds up as well, to 150.50, but a rounding of 5.00 is more than is let through.
  await expect(importing().take(rounded("5.00", "123.36", "27.14", "75.25"))).rejects.toThrow("(150,50");
});

test("a party without a tax code gets none: that of a sole trader is not his VAT number", async () => {
  const { app, take } = importing();
  // With the fiscal code removed the VAT number is still there, and it must not be copied into the
  // empty field.
  await take(received("sconti").replace("<CodiceFiscale>01234567890</CodiceFiscale>", ""));
  expect(app.data.customers).toMatchObject([{ partitaIva: "01234567890", codiceFiscale: "" }]);
});

test("the last instalment takes the cents by which the payments miss the total", async () => {
  // Two payments of 72.19 make 144.38, two cents short of 144.40. The last one becomes 72.21, so
  // that the instalments sum to the total.
  const missing = received("sconti").replaceAll("72.20", "72.19");
  expect((await importing().take(missing)).installments).toMatchObject([{ amount: 72.19 }, { amount: 72.21 }]);
});

test("what was paid before its invoice was written is due with it", async () => {
  // The payment date now lies before the document date of 28 February and is moved up to it. The
  // amount and the second instalment stay as they were.
  const prepaid = received("sconti").replace("2026-03-31", "2026-02-10");
  expect((await importing().take(prepaid)).installments).toMatchObject([
    { dueDate: "2026-02-28", amount: 72.2 },
    { dueDate: "2026-04-30" },
  ]);
});

// An invoice has room for one pension fund and one withholding, while this document has more. The
// second fund becomes an ordinary line, and the withheld amounts are added up: 20% of 1000 would
// be 200, but 285 is kept back.
test("every pension fund is charged and every withholding kept back", async () => {
  // 1000 and two funds of 40 make 1080, with 22% VAT 1317.60. Less 285 that leaves 1032.60, which
  // the two instalments must reach.
  expect(await importing().take(received("professionista"))).toMatchObject({
    supplierName: "Laura Bianchi",
    issueDate: "2026-03-10",
    paymentTerms: "TP03",
    pensionFund: { fundType: "TC04", contributionAmount: 40 },
    withholding: { type: "RT01", taxableAmount: 1000, rate: 20, amount: 285, paymentReason: "A" },
    lines: [{ unitPrice: 1000 }, { description: "Contributo cassa previdenziale TC22", unitPrice: 40 }],
    totale: 1317.6,
    amountDue: 1032.6,
    installments: [
      { dueDate: "2026-03-10", amount: 32.6 },
      { dueDate: "2026-04-10", amount: 1000 },
    ],
  });
});

test("a stamp duty counts once", async () => {
  const { take } = importing();
  const xml = received("bollo", "windows-1252");

  // The total of 102 is already reached without adding the duty, so its amount is 0 although the
  // invoice is marked as bearing one.
  expect(await take(xml)).toMatchObject({
    supplierName: "Caffè Università di Niccolò",
    number: "9",
    bolloVirtuale: true,
    bolloAmount: 0,
    totale: 102,
  });
  // At 104 the total exceeds the rest by exactly the duty, which is now charged with 2. The last
  // case drops the stated amount, and the 2 must still be found.
  const charged = xml.replace("102.00", "104.00");
  expect(await take(charged)).toMatchObject({ bolloAmount: 2, totale: 104 });
  expect(await take(charged.replace(/<ImportoBollo>.*<.ImportoBollo>/, ""))).toMatchObject({ bolloAmount: 2 });
});

test("every document of a file becomes an invoice, or none does", async () => {
  const { app, take } = importing();
  const xml = received("bollo", "windows-1252");
  // The first document stays good and the second is worth nothing. This shows whether an earlier
  // success in the same file is undone.
  const secondIsFree = xml.replace("<PrezzoTotale>50.00", "<PrezzoTotale>0.00");
  await expect(take(secondIsFree)).rejects.toThrow("maggiore di zero");
  expect([app.data.invoices, app.data.customers, app.data.sdiLogs]).toEqual([[], [], []]);

  // The same application imports the file after the refusal, so the failed attempt must not have
  // left anything that gets in the way.
  const first = await take(xml);
  const [second] = app.data.invoices;
  // New invoices are put at the front, so the second document comes first. Both carry the same
  // hash because they come from one file, and the same party.
  expect(app.data.invoices).toMatchObject([
    { number: "10", totale: 50, customerId: first.customerId, xmlHash: first.xmlHash },
    { id: first.id, number: "9" },
  ]);
  // The first document creates the supplier and the second finds it. The log, too, has its newest
  // entry first.
  expect(app.data.sdiLogs).toMatchObject([
    { invoiceId: second?.id, message: expect.stringContaining("Fornitore gia presente") },
    { invoiceId: first.id, message: expect.stringContaining("Fornitore creato") },
  ]);
});

test("an issued document finds the one it corrects, and the next number follows it", async () => {
  // Jane has no VAT number and is stored in capitals with a trailing space. John stands before her
  // in the list with a number of his own, and the document must still go to Jane.
  const jane = { id: "jane", companyId, denominazione: "JANE DOE ", partitaIva: "", paese: "US" } as Counterparty;
  const john = { id: "john", companyId, denominazione: "John Doe", partitaIva: "OO99999999999" } as Counterparty;
  const origin = invoice({ id: "f40", companyId, customerId: "jane", number: "40", issueDate: "2026-03-01" });
  const { app, take } = importing(application({ customers: [john, jane], invoices: [origin] }));

  // 0.333 × 12.3456789 is 4.1111, so 4.11. Quantity and price keep all their decimals, since
  // rounding either beforehand could change the total.
  expect(await take(received("estero"), "attiva")).toMatchObject({
    cycle: "attiva",
    customerId: "jane",
    relatedInvoiceId: "f40",
    totale: 4.11,
    lines: [{ quantity: 0.333, unitPrice: 12.3456789, vatNature: "N3.1", accountCode: "700.001" }],
  });
  const draft = { ...origin, customerId: "jane", installments: [] };
  // The draft still carries number 40. It is given 42, counting on from the imported document and
  // not from the invoice it was copied from.
  expect(await app.command("admin", "invoice.create", draft)).toMatchObject({ number: "42" });
});

test("under split payment the buyer pays the VAT to the State: nobody owes it twice", async () => {
  const issued = received("scissione");
  // The closing tag is part of the pattern, so numbers inside the parties' VAT identification
  // match, but not that of the transmitter, whose element closes differently.
  const own = /<IdCodice>(12345678901|04567890123)<.IdCodice><.IdFiscaleIVA>/g;
  const swapped = { "12345678901": "04567890123", "04567890123": "12345678901" };
  // Both numbers are exchanged in a single pass. Two replacements one after the other would turn
  // the first result back and leave the same number on both sides.
  const bought = issued.replace(own, (text, code: keyof typeof swapped) => text.replace(code, swapped[code]));
  // Entries are signed, debit positive, and sum to zero in each case. On a sale, 260.004 takes the
  // 440 out of what the customer owes and no VAT is due. On a purchase the buyer records the 440
  // as both sales and purchase VAT and owes the supplier 2030. The credit note has the sale's
  // entries with opposite signs.
  const cases: [string, "attiva" | "passiva", string[], { salesVat: number; purchaseVat: number }][] = [
    [
      issued,
      "attiva",
      ["120.001 2030", "260.004 440", "700.001 -2000", "700.001 -30", "260.001 -440"],
      { salesVat: 0, purchaseVat: 0 },
    ],
    [
      issued.replace("TD01", "TD04"),
      "attiva",
      ["120.001 -2030", "260.004 -440", "700.001 2000", "700.001 30", "260.001 440"],
      { salesVat: 0, purchaseVat: 0 },
    ],
    [
      bought,
      "passiva",
      ["610.001 2000", "610.001 30", "260.002 440", "260.001 -440", "220.001 -2030"],
      { salesVat: 440, purchaseVat: 440 },
    ],
  ];
  for (const [xml, cycle, entries, vat] of cases) {
    const { app, take } = importing();
    const { id: invoiceId, ...taken } = await take(xml, cycle);
    // 2000 + 30 + 440 is 2470 in total, of which the supplier receives 2030 without the VAT.
    expect(taken).toMatchObject({ totale: 2470, imposta: 440, amountDue: 2030, installments: [{ amount: 2030 }] });

    const { lines } = await app.command("accountant", "invoice.postAccounting", { invoiceId });
    expect(lines.map(({ accountCode, debit, credit }) => `${accountCode} ${debit || -credit}`)).toEqual(entries);
    expect(await app.command("accountant", "vat.generateLiquidation", { period: "2026-03" })).toMatchObject(vat);
    const registered = await app.ask("accountant", "vat.registers");
    // The VAT is registered even where the liquidation counts none of it. The absolute value also
    // covers the credit note, whose sign may be reversed.
    expect(registered.map((entry) => Math.abs(entry.vat))).toContain(440);
    if (taken.type === "TD04") continue;
    const [written] = parseFatturaPaXml(await app.ask("admin", "invoice.xmlPreview", { invoiceId }));
    const { lines: charged, installments, statedTotal } = parseFatturaPaXml(xml)[0]!;
    // The exported document is compared with the imported one as the reader sees both, so
    // differences in layout do not matter.
    expect(written).toMatchObject({ lines: charged, installments, statedTotal });
  }
});

test("a discount on the whole document is what its summary takes off at each rate", async () => {
  const charged = received("scissione");
  // The change is inserted just before the total, and summary, VAT and payment are set separately.
  // That allows documents in which the summary does not follow from the discount.
  const changed = (change: string, taxable: string, vat: string, exempt: string, total: string, paid: string) =>
    charged
      .replace("<ImportoTotaleDocumento>2470.00", `${change}<ImportoTotaleDocumento>${total}`)
      .replace("<ImponibileImporto>2000.00", `<ImponibileImporto>${taxable}`)
      .replace("<Imposta>440.00", `<Imposta>${vat}`)
      .replace("<ImponibileImporto>30.00", `<ImponibileImporto>${exempt}`)
      .replace("<ImportoPagamento>2030.00", `<ImportoPagamento>${paid}`);
  const percent = "<ScontoMaggiorazione><Tipo>SC</Tipo><Percentuale>10.00</Percentuale></ScontoMaggiorazione>";
  const surcharge = "<ScontoMaggiorazione><Tipo>MG</Tipo><Importo>100.00</Importo></ScontoMaggiorazione>";

  const { app, take } = importing();
  // 10% off gives 1800 and 27, with 396 of VAT on the first. That is 2223 in total and 1827 to
  // pay, because the VAT is split off.
  const discounted = await take(changed(percent, "1800.00", "396.00", "27.00", "2223.00", "1827.00"), "attiva");
  expect(discounted).toMatchObject({ imponibile: 1827, imposta: 396, totale: 2223, amountDue: 1827 });
  // The first two lines are those of the document. After them comes one line per rate or nature
  // that was reduced, 200 at 22% and 3 under N1, so the VAT of each group stays right.
  expect(discounted.lines.slice(2)).toMatchObject([
    { description: "Sconto sul documento", unitPrice: -200, vatRate: 22, accountCode: "700.001" },
    { description: "Sconto sul documento", unitPrice: -3, vatRate: 0, vatNature: "N1" },
  ]);
  const [written] = parseFatturaPaXml(await app.ask("admin", "invoice.xmlPreview", { invoiceId: discounted.id }));
  expect(written).toMatchObject({ lines: [{}, {}, { unitPrice: -200 }, { unitPrice: -3 }], statedTotal: 2223 });

  // The surcharge of 100 appears in the 22% summary alone, so a single line is added and the
  // exempt 30 stays as it is.
  const raised = await take(changed(surcharge, "2100.00", "462.00", "30.00", "2592.00", "2130.00"), "attiva");
  expect(raised.lines.slice(2)).toMatchObject([{ description: "Maggiorazione sul documento", unitPrice: 100 }]);
  expect(raised).toMatchObject({ totale: 2592, amountDue: 2130 });

  // In the first document a discount is stated but the summary is not reduced; in the second the
  // summary falls although a surcharge is stated.
  for (const unexplained of [
    changed(percent, "2000.00", "440.00", "30.00", "2223.00", "1827.00"),
    changed(surcharge, "1800.00", "396.00", "27.00", "2223.00", "1827.00"),
  ]) {
    await expect(take(unexplained, "attiva")).rejects.toThrow(/non coincide con righe|deve coincidere con il netto/);
  }
});

test("a party is recognised by its numbers, or by its name where no number speaks against it", async () => {
  // Each case is one record already on file, compared with the same supplier. A matching VAT
  // number or fiscal code decides, with or without the country prefix, whatever the name. A name
  // counts, regardless of case and outer spaces, if the record has no number; a different number
  // makes it a homonym and a new party is created.
  const cases: [string, Partial<Counterparty>, string][] = [
    ["same VAT number", { partitaIva: "09876543210", denominazione: "Studio Bianchi" }, "known"],
    [
      "same VAT number, with its country",
      { partitaIva: "IT09876543210", denominazione: "Bianchi", paese: "IT" },
      "known",
    ],
    ["same fiscal code", { partitaIva: "11111111111", codiceFiscale: "BNCLRA80A41F205X" }, "known"],
    ["same name", { denominazione: " LAURA BIANCHI" }, "known"],
    ["a homonym", { partitaIva: "11111111111", denominazione: "Laura Bianchi" }, "new"],
    ["another company's", { partitaIva: "09876543210", companyId: "company-other" }, "new"],
  ];
  for (const [name, record, outcome] of cases) {
    const customer = { id: "known", companyId, kind: "cliente", ...record } as Counterparty;
    const { app, take } = importing(application({ customers: [customer] }));
    const { customerId } = await take(received("professionista"));

    expect(customerId === "known" ? "known" : "new", name).toBe(outcome);
    // A customer who now also supplies becomes both. Missing details such as the town are filled
    // in, but what the record already said is kept, including its spelling of the name.
    if (outcome === "new") expect(app.data.customers, name).toHaveLength(2);
    else expect(app.data.customers, name).toMatchObject([{ kind: "entrambi", comune: "Torino", ...record }]);
  }
});

test("what can't be read says why and changes nothing", async () => {
  const { app, take } = importing();
  const discounts = received("sconti");
  // The second entity repeats the first a thousand times, which would expand to two million
  // characters.
  const bomb = `<!DOCTYPE x [<!ENTITY a "${"ha".repeat(1000)}"><!ENTITY b "${"&a;".repeat(1000)}">]>`;
  // Each text is paired with a part of the message expected for it. Entities declared in the
  // document are not expanded and an external one is not fetched: both end as an error on the line
  // that uses them. The limits are passed by a clear margin with 700,000 elements, and narrowly
  // with 500 bodies added to the one already there.
  const cases: [string, string][] = [
    [" \n", "Incolla un XML FatturaPA da importare."],
    ["MIIGCSqGSIb3DQEHAqCCB/owggf2AgEBMQ8wDQYJ", "il file firmato (.p7m) e danneggiato o incompleto"],
    [discounts.slice(0, -40), "XML FatturaPA non leggibile: "],
    ["<a>".repeat(100_000), "XML FatturaPA non leggibile: "],
    [discounts.replace("<!--", `${bomb}<!--`).replace("Viti", "&b;"), "danneggiato o incompleto alla riga 46"],
    [
      discounts.replace("<!--", '<!DOCTYPE x [<!ENTITY b SYSTEM "file:///etc/hostname">]><!--').replace("Viti", "&b;"),
      "danneggiato o incompleto alla riga 46",
    ],
    ["<FatturaElettronicaSemplificata/>", "nodo FatturaElettronica assente."],
    [discounts.replace(/<FatturaElettronicaBody>.*<.FatturaElettronicaBody>/s, ""), "FatturaElettronicaBody assente."],
    [discounts.replace("2026-02-28", "28/02/2026"), "senza una data documento valida"],
    [discounts.replace("<DatiDDT>", `${"<a/>".repeat(700_000)}<DatiDDT>`), "file fino a 200000 elementi."],
    [discounts.replace("</ns2:", `${"<FatturaElettronicaBody/>".repeat(500)}</ns2:`), "file fino a 500 documenti."],
    [discounts.replace("<Divisa>EUR", "<Divisa>USD"), "XML FatturaPA in USD: si importano solo documenti in euro."],
    [
      received("bollo", "windows-1252").replace("102.00", "51.00"),
      "il totale del documento (51,00\u00a0€) non coincide",
    ],
  ];
  const before = [app.data.invoices, app.data.customers, app.data.sdiLogs];
  const start = performance.now();
  for (const [xml, message] of cases) await expect(take(xml), message).rejects.toThrow(message);
  // Refusing has to be quick too: deep nesting and huge element counts must not keep the
  // application busy.
  expect(performance.now() - start).toBeLessThan(15_000);
  // The file is a good purchase invoice. Asked to import it as a sale, the command refuses and
  // says how to import it instead.
  await expect(take(discounts, "attiva")).rejects.toThrow("importala come XML passivo.");
  expect([app.data.invoices, app.data.customers, app.data.sdiLogs]).toEqual(before);
});

test("a long attachment does not hold the import up", async () => {
  // 50,000 lines of 76 characters and a line break make 3.9 million characters. The added text
  // comes in groups of four, so together with the original attachment it remains well-formed
  // Base64.
  const attachment = `${"QUJD".repeat(19)}\r\n`.repeat(50_000);
  const start = performance.now();
  const taken: Invoice = await importing().take(received("sconti").replace("RG9jdW1l", `${attachment}RG9jdW1l`));
  // The total is the same as without the long attachment, so the rest of the document was still
  // read.
  expect(taken.totale).toBe(144.4);
  expect(performance.now() - start).toBeLessThan(15_000);
});
