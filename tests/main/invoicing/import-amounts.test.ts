/*
 * Checks how much is owed on an imported invoice when its lines, its stated total and its payments
 * disagree. Small XML fragments for totals, discounts, withholding and stamp duty are handed to
 * receivedXml, and the resulting document is imported through the application's command. Most
 * tests then post the invoice, since the ledger has to repeat the imported amounts. The taxable
 * amount and the VAT follow the lines, while the amount owed, the discount, the stated payment and
 * the remarks come from weighing the other figures against them.
 */
import { expect, test } from "vitest";
import { parseFatturaPaXml } from "../../../main/services/invoicing/fatturapa-reader";
import { receivedXml } from "../../support/received";
import { application } from "../../support/requests";

const total = (amount: string) => `<ImportoTotaleDocumento>${amount}</ImportoTotaleDocumento>`;
/**
 * The value is a whole element, either an amount or a percentage. SC lowers the total, MG raises
 * it.
 */
const change = (type: string, value: string) =>
  `<ScontoMaggiorazione><Tipo>${type}</Tipo>${value}</ScontoMaggiorazione>`;
const off = (amount: string) => change("SC", `<Importo>${amount}</Importo>`);
/**
 * The 200.00 is 20% of the taxable 1000, so a document of 1220 leaves 1020 to pay.
 */
const withheld =
  "<DatiRitenuta><TipoRitenuta>RT01</TipoRitenuta><ImportoRitenuta>200.00</ImportoRitenuta><AliquotaRitenuta>20.00</AliquotaRitenuta><CausalePagamento>A</CausalePagamento></DatiRitenuta>";
const stamped = "<DatiBollo><BolloVirtuale>SI</BolloVirtuale><ImportoBollo>2.00</ImportoBollo></DatiBollo>";

// A discount is the gap between lines with VAT and what is charged, and is negative for a
// surcharge. Payments settle doubtful cases: 10% without payments is taken from 1220 and gives
// 122, but a payment of 1120 shows that it was meant on the taxable 1000 and gives 100. Changes
// apply in turn: 1220 less 220 is 1000, less 10% is 900, a discount of 320. Payments below the
// amount owed do not reduce it but are kept as the stated payment.
test("what is taxed follows the lines, what is owed the total of the document", async () => {
  // Lines and VAT come to 1.220,00 in all of them.
  const cases: [name: string, general: string, payments: number[], owed: number, discount?: number, stated?: number][] =
    [
      ["nothing stated", "", [], 1220],
      ["all stated", total("1220.00"), [1220], 1220],
      ["a discount", off("100.00") + total("1120.00"), [1120], 1120, 100],
      ["without payments", off("100.00") + total("1120.00"), [], 1120, 100],
      ["without a total", off("500.00"), [], 720, 500],
      ["the total is stated without it", off("100.00") + total("1220.00"), [1120], 1120, 100],
      ["a percentage", change("SC", "<Percentuale>10.00</Percentuale>"), [], 1098, 122],
      ["a percentage of the taxable amount", change("SC", "<Percentuale>10.00</Percentuale>"), [1120], 1120, 100],
      ["two in turn", off("220.00") + change("SC", "<Percentuale>10.00</Percentuale>") + total("900.00"), [], 900, 320],
      ["the whole is given away", off("1220.00") + total("0.00"), [], 0, 1220],
      ["a surcharge", change("MG", "<Importo>30.00</Importo>") + total("1250.00"), [1250], 1250, -30],
      ["a rounded total", `${total("1219.50")}<Arrotondamento>-0.50</Arrotondamento>`, [1219.5], 1219.5, 0.5],
      ["not named, but total and payments agree", total("1200.00"), [1200], 1200, 20],
      ["with a withholding", withheld + off("100.00") + total("1120.00"), [920], 920, 100],
      ["with a withholding, net", withheld + off("100.00") + total("920.00"), [920], 920, 100],
      ["withheld, paid in full", withheld + total("1220.00"), [1220], 1020],
      ["with stamp duty", stamped + off("100.00") + total("1122.00"), [1122], 1122, 100],
      ["only a rest is to be paid", total("1220.00"), [920], 1220, undefined, 920],
      ["a rest of a discounted total", off("100.00") + total("1120.00"), [820], 1120, 100, 820],
      ["a rest with stamp duty", stamped + total("1222.00"), [922], 1222, undefined, 922],
    ];
  for (const [name, general, payments, amountDue, discount, statedPayment] of cases) {
    // A new application for each case keeps the ledger and the audit report free of the other
    // cases.
    const app = application();
    const xml = receivedXml({ general, payments });
    const taken = await app.command("accountant", "invoice.importXml", { xml });
    // The discount never touches taxable amount or VAT, whichever way it is stated.
    expect(taken, name).toMatchObject({ imponibile: 1000, imposta: 220, amountDue });
    expect([taken.discount, taken.statedPayment], name).toEqual([discount, statedPayment]);
    // When a rest is stated, what is missing comes first as an instalment of its own: 1220 owed
    // and 920 asked gives 300 and 920.
    expect(taken.installments.map(({ amount }) => amount)).toEqual(
      statedPayment ? [amountDue - statedPayment, statedPayment] : [amountDue],
    );

    const { lines } = await app.command("accountant", "invoice.postAccounting", { invoiceId: taken.id });
    const booked = lines.find(({ accountCode }) => accountCode === "700.004");
    // A discount received is credited and a surcharge of 30 debited, on the same account. Without
    // either there must be no such line.
    expect([booked?.credit, booked?.debit], name).toEqual(
      discount ? [Math.max(0, discount), Math.max(0, -discount)] : [undefined, undefined],
    );
    // The supplier's account must carry exactly the amount owed, even where that is 0.
    expect(lines.find(({ accountCode }) => accountCode === "220.001")?.credit, name).toBe(amountDue);
    const { issues } = await app.ask("platform", "audit.report");
    // The audit may report other things, but nothing about amounts that fail to agree.
    expect(issues.map(({ title }) => title).filter((title) => /coerent|quadra|totali/i.test(title))).toEqual([]);
  }
});

test("cents by which the summary differs from the lines are not taken for the discount", async () => {
  const general = off("100.00") + total("1120.00");
  // The lines sum to 1000.01 while the summary is changed to say 1000.00. With 220 of VAT the
  // lines charge 1220.01, so a debt of 1120 needs a discount of 100.01, one cent above the stated
  // 100.
  const xml = receivedXml({
    general,
    lines: [
      [400, 88],
      [600.01, 132],
    ],
  }).replace("1000.01</Imponibile", "1000.00</Imponibile");
  const taken = await application().command("accountant", "invoice.importXml", { xml });
  expect(taken).toMatchObject({ amountDue: 1120, discount: 100.01 });
});

test("an own document from outside states its discount again", async () => {
  const app = application();
  // The supplier number is the company's own, which makes this a sale written by another program.
  const parties = { supplier: "12345678901", customer: "11111111115" };
  const xml = receivedXml({ ...parties, general: off("100.00") + total("1120.00"), payments: [1120] });
  const { id: invoiceId } = await app.command("accountant", "invoice.importXml", { xml, cycle: "attiva" });
  const { lines } = await app.command("accountant", "invoice.postAccounting", { invoiceId });
  // Debits are positive and credits negative, and the four entries sum to zero. A discount granted
  // on a sale has its own cost account, 630.011, and revenue stays at the full 1000.
  expect(lines.map(({ accountCode, debit, credit }) => `${accountCode} ${debit - credit}`)).toEqual([
    "120.001 1120",
    "700.001 -1000",
    "260.001 -220",
    "630.011 100",
  ]);
  // Written out again, the discount must appear as a change to the total. Folding it into the
  // price would alter the taxable amount.
  const [written] = parseFatturaPaXml(await app.ask("admin", "invoice.xmlPreview", { invoiceId }));
  expect(written).toMatchObject({ statedTotal: 1120, totalChanges: [{ amount: -100 }], lines: [{ unitPrice: 1000 }] });
});

test("a sale whose VAT is owed once it is paid for counts at once, and that is said", async () => {
  const sale = receivedXml({ supplier: "12345678901", customer: "09876543217" });
  const remarksOn = async (xml: string) => {
    const { remarks } = await application().command("accountant", "invoice.importXml", { xml, cycle: "attiva" });
    // The first 48 characters are enough to recognise a remark without fixing its whole wording.
    return remarks.map((remark) => remark.slice(0, 48));
  };
  expect(await remarksOn(sale)).toEqual([]);
  // D marks VAT that falls due on payment. The element goes directly after Imposta, where the
  // format expects it.
  const later = sale.replace("</Imposta>", "</Imposta><EsigibilitaIVA>D</EsigibilitaIVA>");
  expect(await remarksOn(later)).toEqual(["L'IVA di questa fattura e dovuta all'incasso, ma"]);
});

test("who asks for more than his document charges is owed what it charges, and that is said", async () => {
  // 1.220,00 in all of them; the withholding leaves 1.020,00.
  const cases: [name: string, general: string, payments: number[], owed: number[]][] = [
    ["two banks", total("1220.00"), [1220, 1220], [1220]],
    ["two banks, no total", "", [1220, 1220], [1220]],
    ["two instalments on two banks", total("1220.00"), [800, 420, 800, 420], [800, 420]],
    ["an earlier balance beside it", total("1220.00"), [300, 1220], [1220]],
    ["an earlier balance in it", total("1220.00"), [1520], [1220]],
    ["an earlier balance, no total", "", [1520], [1220]],
    ["with a withholding", withheld + total("1220.00"), [1020, 1020], [1020]],
    ["with stamp duty", stamped + total("1222.00"), [1522], [1222]],
  ];
  // Payments above the debt are cut down in steps that keep what fits: a repeated plan of 800 and
  // 420 counts once, 1220 is kept beside an earlier balance of 300, and a single 1520 is reduced
  // to 1220.
  for (const [name, general, payments, owed] of cases) {
    const app = application();
    const taken = await app.command("accountant", "invoice.importXml", { xml: receivedXml({ general, payments }) });
    const asked = payments.reduce((sum, amount) => sum + amount);
    // The sum asked for is kept as stated, for example 2440 for two banks, and exactly one remark
    // tells the user about it.
    expect([taken.imposta, taken.statedPayment, taken.remarks.length], name).toEqual([220, asked, 1]);
    expect(taken.installments, name).toMatchObject(owed.map((amount) => ({ amount, dueDate: "2026-04-30" })));
    const { lines } = await app.command("accountant", "invoice.postAccounting", { invoiceId: taken.id });
    const supplier = lines.find(({ accountCode }) => accountCode === "220.001");
    // The ledger takes the reduced instalments, not the sum that was asked for.
    expect(supplier?.credit, name).toBe(owed.reduce((sum, amount) => sum + amount));
  }
});

// A difference needs a reason. 1100 has neither a discount nor a payment behind it, a surcharge
// cannot explain a lower total, and 1300 stays refused although the payment agrees with it.
test("a total that nothing explains is refused", async () => {
  const cases: [general: string, payments: number[], message: string][] = [
    [total("1100.00"), [], "il totale del documento (1.100,00"],
    [change("MG", "<Importo>30.00</Importo>") + total("1100.00"), [], "il totale del documento"],
    [total("1300.00"), [1300], "il totale del documento"],
  ];
  for (const [general, payments, message] of cases) {
    // The promise is not awaited here, so that the rejection can be matched in the next statement.
    const taken = application().command("accountant", "invoice.importXml", { xml: receivedXml({ general, payments }) });
    await expect(taken, message).rejects.toThrow(message);
  }
});
