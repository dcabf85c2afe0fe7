/*
 * Runs the FatturaPA writer, reader and business rules against each other on generated and
 * hand-made invoices. Invoices go through the writer to XML, which is then read back by the
 * reader, searched for the texts of single elements, or held against the official schema. The rule
 * tests skip the XML and compare the fields or messages of the findings, in the order in which
 * they are reported. The tests share one company and one counterparty, which they vary by
 * spreading them into new objects, so no test changes what another sees.
 */
import { expect, test } from "vitest";
import { Random } from "../../../bench/random";
import { parseFatturaPaXml } from "../../../main/services/invoicing/fatturapa-reader";
import { validateFatturaPaBusinessRules } from "../../../main/services/invoicing/fatturapa-rules";
import { buildFatturaPaXml } from "../../../main/services/invoicing/fatturapa-writer";
import { calculateTotals, invoiceLineTaxable } from "../../../shared/amounts";
import { startingCompany } from "../../../shared/companies";
import type { Counterparty, Invoice } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { business } from "../../support/business";
import { expectValidXml } from "../../support/official-schema";

const company = startingCompany();
/**
 * The name holds markup characters that must be escaped in the XML and come back unchanged. The
 * lower-case province and the empty country are expected in the XML as RM and IT.
 */
const customer: Counterparty = {
  id: "rossi",
  companyId: company.id,
  denominazione: 'Rossi & "Figli" <Srl>',
  partitaIva: "01234567890",
  codiceFiscale: "",
  codiceSdi: "ABC1234",
  pec: "rossi@pec.example",
  indirizzo: "Via Libertà 8",
  comune: "Roma",
  provincia: "rm",
  cap: "00123",
  paese: "",
};

/** The texts of an element, wherever it stands. */
const valuesOf = (xml: string, name: string) =>
  Array.from(xml.matchAll(new RegExp(`<${name}>([^<]*)</${name}>`, "g")), ([, value]) => value);

/** What people type, and paste from elsewhere. */
const pasted = [
  "Canone",
  " ",
  "città",
  "€",
  "l’“uso”",
  "–",
  "…",
  "Žižek",
  "Łódź",
  "北京",
  "😀",
  "m²",
  "<&>",
  "\n",
  "\v",
  "\u200b",
];

// Texts are joined from random picks, so one may be nothing but a line break or a space, and
// another far longer than its element allows. Each text has to survive the schema, while amounts
// and dates have to come back exactly.
test("a year of invoices of all kinds satisfies the official schema and reads back the same", async () => {
  const random = new Random(4);
  const typed = () => Array.from({ length: random.integer(1, 300) }, () => random.pick(pasted)).join("");
  const named = () => ({ denominazione: typed(), indirizzo: typed(), comune: typed() });
  // Free texts are replaced after the invoices were generated; quantities, prices and totals stay,
  // so the stored totals can still serve as the expected result.
  const invoices = business(4, 40).invoices.map((document) => ({
    ...document,
    causale: typed(),
    lines: document.lines.map((line) => ({ ...line, description: typed(), unitOfMeasure: typed(), vatNorm: typed() })),
  }));
  const documents = invoices.map((document) =>
    buildFatturaPaXml({ ...company, ragioneSociale: typed() }, { ...customer, ...named() }, document),
  );

  // Documents stand in the order of their invoices, so the index pairs each XML with its source.
  documents.forEach((xml, index) => {
    const written = invoices[index]!;
    const read = parseFatturaPaXml(xml)[0]!;
    const { type, issueDate, installments, lines, imponibile, imposta, totale } = written;
    // A total of zero is expected to read back as not stated at all, hence undefined in place of
    // 0.
    expect(read).toMatchObject({ type, issueDate, statedTotal: written.totale || undefined });
    // Instalments of zero or less are not expected in the XML. When none remains the reader may
    // leave the list out, which counts as empty here.
    expect(read.installments ?? []).toEqual(
      installments.filter(({ amount }) => amount > 0).map(({ dueDate, amount }) => ({ dueDate, amount })),
    );
    // The totals are calculated anew from what was read. A price that lost a decimal in the XML
    // would show up here as a difference in cents.
    const totals = calculateTotals(read.lines, read.bolloAmount, read.pensionFund);
    expect(totals, `invoice ${written.id}`).toEqual({ imponibile, imposta, totale });
    // Matching arrays demands the same number of lines in the same order. Descriptions are left
    // out because the writer changes characters that the schema does not know.
    expect(read.lines).toMatchObject(
      lines.map(({ quantity, unitPrice, vatRate }) => ({ quantity, unitPrice, vatRate })),
    );
  });
  // Reading back covers the whole year, the schema check the first 16 documents.
  await Promise.all(documents.slice(0, 16).map(expectValidXml));
});

test("buyers are named by the numbers they have and reached the way they receive", async () => {
  // Each case gives the changes to the customer and the expected texts by element, in document
  // order, so the company's values come before the buyer's. The first two IdCodice belong to the
  // transmitter and the seller; a third appears if the buyer has a VAT number. A blank recipient
  // code becomes 0000000 and brings in the PEC address, a buyer abroad gets XXXXXXX. The Austrian
  // buyer's province and fiscal code are not written, which leaves the company's own.
  const cases: [string, Partial<Counterparty>, Record<string, string[]>][] = [
    ["a company", {}, { CodiceDestinatario: ["ABC1234"], PECDestinatario: [], Provincia: ["MI", "RM"] }],
    [
      "a private person without recipient code",
      { partitaIva: "00000000000", codiceFiscale: "rssmra80a01f205x", codiceSdi: " " },
      {
        CodiceDestinatario: ["0000000"],
        PECDestinatario: ["rossi@pec.example"],
        IdCodice: ["12345678901", "12345678901"],
        CodiceFiscale: ["12345678901", "RSSMRA80A01F205X"],
      },
    ],
    [
      "a foreign company",
      {
        partitaIva: "U12345678",
        codiceFiscale: "U12345678",
        codiceSdi: "0000000",
        pec: "",
        paese: "at",
        provincia: "Tirol",
        cap: "00000",
      },
      {
        CodiceDestinatario: ["XXXXXXX"],
        IdPaese: ["IT", "IT", "AT"],
        CodiceFiscale: ["12345678901"],
        Nazione: ["IT", "AT"],
        Provincia: ["MI"],
      },
    ],
    [
      "a foreign company whose only number was entered as a fiscal code",
      { partitaIva: "", codiceFiscale: "DE123456789", paese: "DE" },
      { IdCodice: ["12345678901", "12345678901", "DE123456789"], CodiceFiscale: ["12345678901"] },
    ],
  ];
  for (const [name, party, expected] of cases) {
    const xml = buildFatturaPaXml(company, { ...customer, ...party }, invoice());
    for (const [element, values] of Object.entries(expected)) {
      // An empty list of expected values means that the element must be absent.
      expect(valuesOf(xml, element), `${name}: ${element}`).toEqual(values);
    }
    await expectValidXml(xml);
  }
});

// Two things happen to a text: characters outside the schema's set are replaced, and what is then
// too long is cut or, for the causale, spread over several elements.
test("texts are written in the characters that the schema knows, long ones as far as their element goes", () => {
  // 60 times six characters less the trailing space gives 359, more than the 200 that one Causale
  // may hold.
  const causale = "Saldo ".repeat(60).trim();
  const description = "Canone 10 € – l’“uso” di Łódź…\v北";
  const line = { id: "l", description, quantity: 1, unitOfMeasure: "m²/giornata", unitPrice: 1000, vatRate: 22 };
  const xml = buildFatturaPaXml(company, customer, invoice({ number: "FT/2026/000123", causale, lines: [line] }));

  // The euro sign becomes EUR, the ellipsis three dots, the curly quotes straight ones that are
  // then escaped. Ł and ź lose their marks while ó stays, the vertical tab turns into a space, and
  // a character without a counterpart into a question mark.
  expect(valuesOf(xml, "Descrizione")).toEqual(["Canone 10 EUR - l&apos;&quot;uso&quot; di Lódz... ?"]);
  // Replacement comes before the cut: m2/giornata has 11 characters and keeps the first 10.
  expect(valuesOf(xml, "UnitaMisura")).toEqual(["m2/giornat"]);
  // Here the end is kept, since that is where numbers differ: the last 10 of the 14 characters in
  // FT/2026/000123.
  expect(valuesOf(xml, "ProgressivoInvio")).toEqual(["026/000123"]);
  expect(valuesOf(xml, "Causale")).toHaveLength(2);
  // The reader must join the two parts without adding or losing a space at the seam.
  expect(parseFatturaPaXml(xml)[0]?.causale).toBe(causale);
});

// These lines state a total with more than two decimals and neither quantity nor unit price.
// Rounding each line by itself would lose money, rounding across groups would move a cent from one
// rate to another.
test("fractions of a cent amount to what their document charges under each rate and nature", () => {
  const line = (total: number, rate: number, nature = "") =>
    `<DettaglioLinee><Descrizione>Scatti\n  del mese</Descrizione><PrezzoTotale>${total}</PrezzoTotale><AliquotaIVA>${rate}</AliquotaIVA><Natura>${nature}</Natura></DettaglioLinee>`;
  const read = (...details: string[]) => {
    const body = `<FatturaElettronicaBody><DatiBeniServizi>${details.join("")}</DatiBeniServizi></FatturaElettronicaBody>`;
    return parseFatturaPaXml(`<FatturaElettronica>${body}</FatturaElettronica>`)[0]!.lines;
  };
  const clicks = read(line(0.014, 22).repeat(60));
  // 60 times 0.014 is 0.84, whereas lines rounded one by one would give 0.60. VAT is 22% of 0.84,
  // that is 0.1848, so 0.18.
  expect(calculateTotals(clicks)).toEqual({ imponibile: 0.84, imposta: 0.18, totale: 1.02 });
  // The line break and the indentation inside the description collapse into one space.
  expect(clicks[0]?.description).toBe("Scatti del mese");
  // Taken together the two lines come to 20.008, which rounds to 20.01 and would give one of them
  // an extra cent. Under separate rates each stays at 10, and the same holds below for two natures
  // at rate zero.
  expect(read(line(10.004, 22), line(10.004, 10)).map(invoiceLineTaxable)).toEqual([10, 10]);
  expect(read(line(10.004, 0, "N1"), line(10.004, 0, "N4")).map(invoiceLineTaxable)).toEqual([10, 10]);
});

test("a received invoice names the supplier as seller", () => {
  const xml = buildFatturaPaXml(company, customer, invoice({ cycle: "passiva" }));
  const { supplier, customer: buyer } = parseFatturaPaXml(xml)[0]!;
  // In the passive cycle the counterparty sells and the company buys. The seller's name also
  // proves that the escaped characters come back as they were.
  expect([supplier.name, buyer.name]).toEqual([customer.denominazione, company.ragioneSociale]);
  expect(valuesOf(xml, "RegimeFiscale")).toEqual(["RF01"]);
});

// The two exempt lines share rate and nature but cite different references, so they need separate
// summaries. The pension fund is taxed at 22% and joins the summary of that rate.
test("prices keep the decimals they need, VAT is summed by rate, nature and legal reference", () => {
  const line = { id: "l", description: "Ore", quantity: 3, unitPrice: 0.333, vatRate: 22 };
  const exempt = { ...line, vatRate: 0, vatNature: "N4", vatNorm: "art. 10" };
  const xml = buildFatturaPaXml(
    company,
    customer,
    invoice({
      number: "7",
      lines: [line, exempt, { ...line, unitPrice: 100 }, { ...exempt, vatNorm: "art. 10 n. 1" }],
      pensionFund: {
        fundType: "TC02",
        rate: 4,
        contributionAmount: 10.25,
        taxableAmount: 256.25,
        vatRate: 22,
        withholdingApplied: true,
      },
    }),
  );
  // A bare number is padded to five digits and preceded by the year.
  expect(valuesOf(xml, "ProgressivoInvio")).toEqual(["202600007"]);
  expect(valuesOf(xml, "PrezzoUnitario")).toEqual(["0.333", "0.333", "100.00", "0.333"]);
  expect(valuesOf(xml, "Ritenuta"), "without a withholding nothing is subject to it").toEqual([]);
  // 3 × 0.333 + 300 + 10.25 is 311.249, written as 311.25. Each exempt line comes to 0.999,
  // written as 1.00.
  expect(valuesOf(xml, "ImponibileImporto")).toEqual(["311.25", "1.00", "1.00"]);
  // VAT is 22% of the rounded 311.25, that is 68.475 and so 68.48. The unrounded 311.249 would
  // give 68.47 and miss the total by a cent.
  expect(valuesOf(xml, "Imposta"), "to the cent what the total counts").toEqual(["68.48", "0.00", "0.00"]);
});

test("the business rules report every finding in their order", () => {
  const line = { id: "l", description: "Ore", quantity: 1, unitPrice: 1000, vatRate: 22 };
  // Lines are counted from 1 in field names, and a field is listed once for each finding, so it
  // may appear twice: nature N9 at 22% gives two. A taxable amount may miss its lines by one cent,
  // as 1000.01 does, but not by two. Instalments of 1219 against 1220 owed are reported twice
  // under the same field.
  const cases: [Partial<Invoice>, string[]][] = [
    [{}, []],
    [
      { cycle: "passiva", type: "TD99", paymentMode: "MP99", number: " " },
      ["tipoDocumento", "modalitaPagamento", "numero"],
    ],
    [{ type: "TD04", issueDate: "30/01/2026" }, ["fatturaCollegata", "data"]],
    [
      { lines: [line, { ...line, vatNature: "N9", quantity: 0 }] },
      ["righe[2].quantita", "righe[2].natura", "righe[2].natura"],
    ],
    [{ lines: [{ ...line, vatRate: 0 }], imposta: 0, totale: 1000, amountDue: 1000 }, ["righe[1].natura"]],
    [{ imponibile: 1000.02 }, ["imponibile"]],
    [{ imponibile: 1000.01, totale: 1220.01 }, []],
    [{ bolloVirtuale: true, bolloAmount: 2 }, ["totale"]],
    [
      { withholding: { type: "RT01", taxableAmount: 1000, rate: 20, amount: 200, paymentReason: "A" } },
      ["importoDaPagare"],
    ],
    [{ installments: [{ id: "r", dueDate: "2026-03-09", amount: 1219 }] }, ["rate", "rate"]],
  ];
  for (const [parts, fields] of cases) {
    // Instalments are emptied first and may be set again by the case. Otherwise cases that change
    // the amounts would also report instalments that no longer add up.
    const { valid, issues } = validateFatturaPaBusinessRules(
      company,
      customer,
      invoice({ installments: [], ...parts }),
    );
    expect([valid, issues.map(({ field }) => field)], JSON.stringify(parts)).toEqual([fields.length === 0, fields]);
  }
});

test("what the exchange system would refuse for its date or its party is refused before it is sent", () => {
  // Both numbers end in the check digit that their first ten digits call for: 7 for 0123456789 and
  // 3 for 1234567890. With them the base case has no finding, so each message below comes from the
  // one thing changed.
  const own = { ...company, partitaIva: "01234567897", codiceFiscale: "01234567897" };
  const known = { ...customer, partitaIva: "12345678903" };
  // The checks on date and numbers depend on this state: an invoice already delivered passes with
  // a date in 2099.
  const toSend: Partial<Invoice> = { sdiState: "non_inviata", installments: [] };
  const findings = (parts: Partial<Invoice>, party: Partial<Counterparty> = {}) =>
    validateFatturaPaBusinessRules(own, { ...known, ...party }, invoice({ ...toSend, ...parts }))
      .issues.map(({ message }) => message)
      .join();
  // The supplier is owed the taxable 1000 without the VAT, because in a self-invoice the buyer
  // accounts for the VAT himself.
  const service = { cycle: "passiva", type: "TD17", amountDue: 1000 } as const;

  expect(findings({ issueDate: "2099-01-05" })).toBe("La data del documento e futura: puoi emetterlo dal 5/1/2099.");
  expect(findings(service)).toContain("TD17 vale solo per acquisti dall'estero");
  expect(findings({}, { codiceSdi: "UFABC1" })).toContain("non emette fatture verso la PA");
  // The last two digits are swapped, so the check digit no longer fits. The fiscal code below
  // likewise has day 10 for 01 and keeps its old check letter.
  expect(findings({}, { partitaIva: "12345678930" })).toContain("La partita IVA 12345678930 non esiste");
  expect(findings({}, { codiceFiscale: "RSSMRA80A10F205X" })).toContain("RSSMRA80A10F205X non esiste");
  // The starting company's own number ends in 1 where 3 would be right. That is reported but
  // leaves the invoice valid, so the user may still send it.
  const slip = validateFatturaPaBusinessRules(company, known, invoice(toSend));
  expect(slip, "who knows better goes on").toMatchObject({ valid: true, issues: [{ field: "azienda.partitaIva" }] });
  // Each of these differs from a refused case in one respect: a person without a VAT number, a
  // supplier abroad whose number follows other rules, a passive document whose six-character code
  // belongs to the supplier, and an invoice already delivered.
  for (const fine of [
    findings({}),
    findings({}, { partitaIva: "", codiceFiscale: "RSSMRA80A01F205X" }),
    findings(service, { paese: "FR", partitaIva: "12345678901" }),
    findings({ ...service, type: "TD16" }, { codiceSdi: "UFABC1" }),
    findings({ issueDate: "2099-01-05", sdiState: "consegnata" }, { codiceSdi: "UFABC1" }),
  ]) {
    expect(fine).toBe("");
  }
});

test("parties without a complete address are reported, a foreign VAT number is only a warning", () => {
  // Each of the four address fields fails in its own way: blank, empty, too short, and a name in
  // place of two letters.
  const nowhere = { indirizzo: " ", comune: "", cap: "123", provincia: "Roma" };
  // Leaving the party out passes undefined as the customer, while an empty object would stand for
  // the unchanged customer.
  const check = (party?: Partial<Counterparty>, parts: Partial<Invoice> = {}) =>
    validateFatturaPaBusinessRules({ ...company, ...nowhere }, party && { ...customer, ...party }, invoice(parts));
  const own = ["azienda.indirizzo", "azienda.comune", "azienda.cap", "azienda.provincia"];
  const fields = ({ issues }: ReturnType<typeof check>) => issues.map(({ field }) => field);

  expect(fields(check())).toEqual([...own, "cliente"]);
  // A missing counterparty is an error on a sale but not on a purchase.
  expect(fields(check(undefined, { cycle: "passiva" }))).toEqual(own);
  // The province is not asked of a party abroad, the rest of the address is.
  expect(fields(check({ ...nowhere, paese: "DE" }))).toEqual([
    ...own,
    "cliente.indirizzo",
    "cliente.comune",
    "cliente.cap",
  ]);
  expect(validateFatturaPaBusinessRules(company, { ...customer, partitaIva: "DE123456789" }, invoice())).toEqual({
    valid: true,
    issues: [
      { field: "cliente.partitaIva", message: "Partita IVA cliente non formalmente valida.", severity: "warning" },
    ],
  });
});

test("a company that invoices itself stands on both sides", () => {
  // The first IdCodice names the transmitter and is dropped, which leaves seller and buyer.
  const partiesOf = (type: string) =>
    valuesOf(buildFatturaPaXml(company, customer, invoice({ type })), "IdCodice").slice(1);
  // TD27 puts the company on both sides and ignores the customer; TD26 keeps the customer as
  // buyer.
  expect(partiesOf("TD27")).toEqual([company.partitaIva, company.partitaIva]);
  expect(partiesOf("TD26")).toEqual([company.partitaIva, customer.partitaIva]);
});
