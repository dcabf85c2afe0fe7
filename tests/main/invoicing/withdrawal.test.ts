/*
 * Covers the withdrawal of a received invoice: what it takes out of the books, who may do it and
 * when it is refused. The tests import, post and withdraw through commands, and the helper books
 * sums up VAT, costs, open amounts and journal before and after, so that these views can be
 * checked against each other. A withdrawn invoice stays in the archive with its reason, while its
 * credit note passes to another copy of the invoice.
 */
import { expect, test } from "vitest";
import { receivedXml } from "../../support/received";
import { application } from "../../support/requests";

type Application = ReturnType<typeof application>;

const date = "2026-11-10";
const reason = "Importata due volte";
const take = (app: Application, parts: Parameters<typeof receivedXml>[0] = {}) =>
  app.command("accountant", "invoice.importXml", { xml: receivedXml({ date, ...parts }) });
const post = (app: Application, invoiceId: string) =>
  app.command("accountant", "invoice.postAccounting", { invoiceId });
const withdraw = (app: Application, invoiceId: string) =>
  app.command("accountant", "invoice.withdraw", { invoiceId, reason });
const related = `<DatiFattureCollegate><IdDocumento>1</IdDocumento><Data>${date}</Data></DatiFattureCollegate>`;

/** What the purchases of the month deduct and cost, what is owed to suppliers, and what the journal says of all that. */
async function books(app: Application) {
  // This command also stores the liquidation that the first test closes later, so books has to run
  // before that.
  const { purchaseVat } = await app.command("accountant", "vat.generateLiquidation", { period: "2026-11" });
  const months = await app.ask("accountant", "management.series", { year: 2026 });
  const [aging] = await app.ask("studio", "studio.aging");
  // Debit less credit: VAT and costs come out positive, the debt to suppliers negative.
  const balance = (code: string) =>
    app.data.movements
      .flatMap(({ lines }) => lines)
      .reduce((sum, { accountCode, debit, credit }) => sum + (accountCode === code ? debit - credit : 0), 0);
  return {
    purchaseVat,
    costs: months.reduce((sum, { directCosts, indirectCosts }) => sum + directCosts + indirectCosts, 0),
    open: (aging?.payablesTotal ?? 0) - (aging?.receivablesTotal ?? 0),
    journal: ["260.002", "610.001", "220.001"].map(balance),
  };
}

test("a double that was imported all the same is withdrawn, and the month is closed", async () => {
  const app = application();
  const first = await take(app);
  await post(app, first.id);
  const once = { purchaseVat: 220, costs: 1000, open: 1220, journal: [220, 1000, -1220] };
  expect(await books(app)).toEqual(once);

  // No confirmedDoubts are passed, and the second copy is taken; an empty list would have it
  // refused. It is left unposted on purpose, which is what blocks the closing below.
  const double = await take(app);
  const note = await take(app, { number: "N1", type: "TD04", related, lines: [[100, 22]] });
  await post(app, note.id);
  const twice = await books(app);
  // The double counts before it is posted: 220 + 220 - 22 = 418 of VAT and 1220 + 1220 - 122 =
  // 2318 open.
  expect([twice.purchaseVat, twice.open]).toEqual([418, 2318]);
  const liquidationId = app.data.vatLiquidations[0]!.id;
  const close = () => app.command("accountant", "vat.closeLiquidation", { liquidationId });
  await expect(close()).rejects.toThrow("1 fattura non risulta registrata");

  await withdraw(app, double.id);
  // 1.220,00 less the note of 122,00, which now corrects the invoice that is left.
  expect(await books(app)).toEqual({ purchaseVat: 198, costs: 900, open: 1098, journal: [198, 900, -1098] });
  // The same liquidation that was refused above can be closed, since the unposted double no longer
  // counts.
  await close();
  const { withdrawal, state } = (await app.ask("accountant", "invoice.detail", { invoiceId: double.id }))!;
  expect([state, withdrawal]).toMatchObject(["archiviata", { reason, byName: "Utente accountant" }]);
  // Withdrawal is final: the invoice can be neither posted nor withdrawn again.
  await expect(post(app, double.id)).rejects.toThrow("stata ritirata");
  await expect(withdraw(app, double.id)).rejects.toThrow("gia ritirata");
});

/**
 * The invoiceId ties the asset to its purchase. That tie removes the asset along with the invoice,
 * and it also bars the operator from correcting an invoice that is not posted.
 */
const enterAsset = (app: Application, invoiceId: string) =>
  app.command("accountant", "accounting.upsertFixedAsset", {
    description: "Tornio",
    category: "attrezzature",
    purchaseDate: date,
    depreciationStartDate: date,
    invoiceId,
    historicalCost: 1000,
    depreciationRate: 20,
    assetAccountCode: "150.240",
    depreciationAccountCode: "660.001",
    fundAccountCode: "250.900",
    status: "attivo",
  });

test("what was posted leaves the journal with its asset, and the file can be imported again", async () => {
  const app = application();
  const bought = await take(app);
  await post(app, bought.id);
  await enterAsset(app, bought.id);
  const note = await take(app, { number: "N1", type: "TD04", related, lines: [[100, 22]] });
  const doubts = () => app.ask("accountant", "invoice.importDoubts", { xml: receivedXml({ date }), cycle: "passiva" });
  expect(await doubts()).toHaveLength(1);

  await withdraw(app, bought.id);
  // The asset has gone with the invoice, and the file no longer counts as a double of anything.
  expect([app.data.fixedAssets, await doubts()]).toEqual([[], []]);
  // The note is all that remains, with 22 of VAT and 100 of costs to the company's favour. The
  // journal is at zero because the note was never posted and the purchase has left it.
  expect(await books(app)).toEqual({ purchaseVat: -22, costs: -100, open: -122, journal: [0, 0, 0] });
  const again = await take(app);
  // The note found its invoice again by the number and date that it cites, without a command.
  expect(app.data.invoices.find(({ id }) => id === note.id)).toMatchObject({ relatedInvoiceId: again.id });
  expect(await books(app)).toMatchObject({ purchaseVat: 198, costs: 900, open: 1098 });
});

test("whoever enters invoices corrects a received one until it is in the books", async () => {
  const app = application();
  // Both commands start as soon as the function is called; it returns their promises unawaited.
  const correct = (invoiceId: string) => [
    app.command("operator", "invoice.setDeductibleVat", { invoiceId, vatRecoverabilityPercent: 40 }),
    app.command("operator", "invoice.withdraw", { invoiceId, reason }),
  ];
  // Two ways of being in the books: the first is posted, the second is the origin of an asset.
  const [posted, asset] = [await take(app), await take(app, { number: "3" })];
  await post(app, posted.id);
  await enterAsset(app, asset.id);
  const books = () => [app.data.invoices, app.data.movements];
  const before = books();
  for (const refused of [posted, asset].flatMap(({ id }) => correct(id))) {
    await expect(refused).rejects.toThrow("solo chi tiene la contabilita");
  }
  expect(books()).toEqual(before);

  const { id } = await take(app, { number: "2" });
  // The same two commands pass for an invoice that is in neither place, and both leave their mark
  // on it.
  await Promise.all(correct(id));
  expect(app.data.invoices.find((one) => one.id === id)).toMatchObject({
    state: "archiviata",
    lines: [{ vatRecoverabilityPercent: 40 }],
  });
});

test("what is paid, issued or without a reason is not withdrawn", async () => {
  const app = application();
  const paid = await take(app);
  await post(app, paid.id);
  const payment = { invoiceId: paid.id, date: "2026-11-20", amount: 1220, accountCode: "100.001" };
  await app.command("accountant", "accounting.settleInvoice", payment);
  await expect(withdraw(app, paid.id)).rejects.toThrow("risultano pagamenti: storna prima la registrazione");
  // Sent directly because withdraw has a fixed reason. "doppia" has six characters, and the
  // complaint is about these although the invoice is paid too: the reason is checked first.
  const refused = app.command("accountant", "invoice.withdraw", { invoiceId: paid.id, reason: "doppia" });
  await expect(refused).rejects.toThrow("almeno 8 caratteri");
  const parties = { supplier: "12345678901", customer: "11111111115" };
  const issued = { xml: receivedXml({ ...parties, date }), cycle: "attiva" } as const;
  const { id } = await app.command("accountant", "invoice.importXml", issued);
  await expect(withdraw(app, id)).rejects.toThrow("Si ritirano solo le fatture ricevute");
});
