/*
 * Follows purchase invoices from imported XML to the VAT registers, the monthly VAT settlement,
 * the journal and the cost reports, to check what happens when part of the VAT may not be
 * deducted. An import gives an invoice line its share, posting splits the tax between the VAT
 * account and the cost, and the checks then read the resulting figures back together. Those
 * figures come from different commands, so a change that reaches one of them and misses another
 * makes a test fail. Applications are built inside the tests, so no invoice or closed period leaks
 * from one test to the next.
 */
import { expect, test } from "vitest";
import { defaultDeductibilityRules } from "../../../main/storage/seed/journal";
import { startingCompany } from "../../../shared/companies";
import type { AccountingMovement, Company } from "../../../shared/contracts";
import { receivedXml } from "../../support/received";
import { application } from "../../support/requests";

type Application = ReturnType<typeof application>;

const date = "2026-11-10";
const period = "2026-11";
/**
 * The pairs are net amount and VAT, both at 22 %. The description matters as much as the money,
 * because its words can choose the rule.
 */
const diesel = { date, goods: "Gasolio autotrazione", lines: [[500, 110]] as [number, number][] };
const car = { date, goods: "Autovettura Panda 1.0", lines: [[20000, 4400]] as [number, number][] };

const take = (app: Application, parts: Parameters<typeof receivedXml>[0]) =>
  app.command("accountant", "invoice.importXml", { xml: receivedXml(parts) });
const post = (app: Application, invoiceId: string) =>
  app.command("accountant", "invoice.postAccounting", { invoiceId });
/**
 * Debit minus credit gives one signed number per line, so a credit of 610 to the supplier reads as
 * "220.001 -610".
 */
const entries = ({ lines }: AccountingMovement) =>
  lines.map(({ accountCode, debit, credit }) => `${accountCode} ${debit - credit}`);

/** What the registers deduct, what the period deducts, what the costs of the year come to, and account by account. */
async function books(app: Application) {
  const registered = (await app.ask("accountant", "vat.registers")).filter(
    ({ registerType }) => registerType === "acquisti",
  );
  // This is a command and not a query: reading the books also generates the settlement of the
  // period. The test that closes a period relies on it, since it takes its settlement from the
  // data after such a call. Calling it again after a change must give the new figure.
  const { purchaseVat } = await app.command("accountant", "vat.generateLiquidation", { period });
  const months = await app.ask("accountant", "management.series", { year: 2026 });
  const balances = new Map<string, number>();
  for (const { accountCode, debit, credit } of app.data.movements.flatMap(({ lines }) => lines)) {
    // Rounding to cents after each addition keeps binary fractions from piling up, so that
    // accounts that cancel out come to exactly 0 and are dropped by the filter below.
    balances.set(accountCode, Math.round(((balances.get(accountCode) ?? 0) + debit - credit) * 100) / 100);
  }
  // Accounts with a zero balance are left out of the result. A comparison with toEqual therefore
  // also proves that no further account kept a balance, while toMatchObject checks just the keys
  // it names.
  return {
    registers: registered.reduce((sum, { vat }) => sum + vat, 0),
    purchaseVat,
    costs: months.reduce((sum, { directCosts, indirectCosts }) => sum + directCosts + indirectCosts, 0),
    ...Object.fromEntries([...balances].filter(([, balance]) => balance !== 0)),
  };
}

test("a purchase deducts what its company's rules let it, and the rest is cost", async () => {
  const app = application();
  const fuel = await take(app, diesel);
  // 40 % of 110 is 44. The other 66 join the 500 net as cost, which makes the 566 expected below,
  // while the supplier is still owed the full 610.
  expect(fuel).toMatchObject({ imposta: 110, totale: 610, amountDue: 610, lines: [{ vatRecoverabilityPercent: 40 }] });
  expect(fuel.remarks).toEqual([expect.stringContaining("si detraggono 44,00\u00a0€ di IVA su 110,00\u00a0€")]);
  expect(entries(await post(app, fuel.id))).toEqual(["610.001 566", "260.002 44", "220.001 -610"]);
  expect(await books(app)).toMatchObject({ registers: 44, purchaseVat: 44, costs: 566 });
  // With no sales in the data, the cost that includes the lost VAT is the whole result, hence
  // minus 566.
  expect(await app.ask("admin", "dashboard.get")).toMatchObject({ costMonth: 566, ebitda: -566 });

  // Three thirds of 40 % of 10,01: 4,00 each, and the cent that they are short of together.
  const thirds = await take(app, { ...diesel, number: "2", lines: Array(3).fill([45.5, 10.01]) });
  // The share is taken on the VAT of the lines together: 40 % of 30,03 is 12,012, so 12,01.
  // Rounding line by line would deduct 12,00. The supplier gets 3 x 45,50 + 30,03 = 166,53.
  expect(entries(await post(app, thirds.id)).slice(-2)).toEqual(["260.002 12.01", "220.001 -166.53"]);

  // Goods that match no rule are deducted in full, and then there is no remark to make.
  const other = await take(app, { date, number: "3" });
  expect([other.lines[0]!.vatRecoverabilityPercent, other.remarks]).toEqual([100, []]);
});

test("the account of a line leads to its rule, else its words do", async () => {
  const app = application();
  // The cost share stays at 100 so that the cases differ by VAT alone.
  const rule = (category: string, vatRecoverabilityPercent: number, suggestedAccountCode?: string, active = true) =>
    app.command("accountant", "accounting.upsertDeductibilityRule", {
      rule: { category, costDeductibilityPercent: 100, vatRecoverabilityPercent, suggestedAccountCode, active },
    });
  await rule("Spese di rappresentanza", 0, "630.009");
  await rule("Spese auto", 30, "610.001");
  // An inactive rule must have no effect. If it did, the two lines on 600.001 below would give 10
  // instead of 100.
  await rule("Merce", 10, "600.001", false);
  // Accounts 630.003 and 630.009 lead to a share even where the words say nothing of it. On
  // 610.001 the words decide, although a 30 % rule suggests that account: its lines give 0, 100,
  // 30, 50 and 100. Near matches must not count: "Spese di spedizione" shares just its first word
  // with two rules, "Jeans Diesel" is no fuel, and "Assistenza telefonica" is not the telephone
  // line that gives 50.
  const cases: [goods: string, account: string, share: number][] = [
    ["Rifornimento", "630.003", 40],
    ["Cena con cliente", "630.009", 0],
    ["Spese di rappresentanza", "610.001", 0],
    ["Spese di spedizione", "610.001", 100],
    ["Noleggio automobile", "610.001", 30],
    ["Jeans Diesel", "600.001", 100],
    ["Tagliando autovettura", "630.004", 30],
    ["Merce", "600.001", 100],
    ["Canone linea telefonica", "610.001", 50],
    ["Assistenza telefonica", "610.001", 100],
  ];
  for (const [place, [goods, accountCode, share]] of cases.entries()) {
    const centers = { costCenterCode: "", revenueCenterCode: "", projectCode: "" };
    const { id: invoiceId, companyId } = await take(app, { date, goods, number: `${place + 1}` });
    // The match is the full description, so this classification puts the line on the account of
    // its case.
    const classification = { companyId, name: goods, source: "description", match: goods, accountCode } as const;
    await app.command("admin", "classification.upsertRule", {
      ...classification,
      ...centers,
      priority: place,
      active: true,
    });
    await app.command("admin", "classification.applyInvoice", { invoiceId });
    // The account is assigned after the import, so the share has to be read again here: it must
    // have followed the new account and not have stayed as the import set it.
    const invoice = await app.ask("accountant", "invoice.detail", { invoiceId });
    expect([invoice?.lines[0]?.accountCode, invoice?.lines[0]?.vatRecoverabilityPercent], goods).toEqual([
      accountCode,
      share,
    ]);
  }
});

test("which rule counts follows from the trade of the company, and what it buys to sell follows none", async () => {
  const own = { id: "own", category: "Carburante", costDeductibilityPercent: 100, active: true };
  // The same goods change share with the activity code: diesel gives 100 for 49.41.00 and 40 for
  // 45.11.01, and a car the reverse. Heating and farm diesel give 100 despite the word, also in
  // capitals. An empty rule list still leaves a car at 40, while a list whose one rule is for
  // another sector leaves petrol at 100.
  const cases: [ateco: string, goods: string, share: number, more?: Partial<Company>][] = [
    ["49.41.00", "Gasolio autotrazione", 100],
    ["49.41.00", "Autovettura Panda", 40],
    ["45.11.01", "Autovettura Panda", 100],
    ["47.81.01", "Autovettura Panda", 100],
    ["45.11.01", "Gasolio autotrazione", 40],
    ["47.30.00", "Gasolio autotrazione", 100],
    ["62.01.00", "Gasolio da riscaldamento", 100],
    ["01.11.10", "GASOLIO AGRICOLO", 100],
    ["62.01.00", "Autovettura Panda", 40, { deductibilityRules: [] }],
    ["43.21.01", "Benzina", 80, { deductibilityRules: [{ ...own, sector: "Edilizia", vatRecoverabilityPercent: 80 }] }],
    [
      "62.01.00",
      "Benzina",
      100,
      { deductibilityRules: [{ ...own, sector: "Edilizia", vatRecoverabilityPercent: 80 }] },
    ],
  ];
  for (const [ateco, goods, share, more] of cases) {
    // The order of the spreads matters: the default rules come after the starting company, and the
    // rules of a case come last so that they replace the defaults.
    const app = application({
      companies: [{ ...startingCompany(), deductibilityRules: defaultDeductibilityRules(), ateco, ...more }],
    });
    const { lines } = await take(app, { date, goods });
    expect(lines[0]!.vatRecoverabilityPercent, `${ateco} ${goods}`).toBe(share);
  }
});

test("until its period is closed the share can be changed: journal, asset and notes follow", async () => {
  const app = application();
  const bought = await take(app, car);
  const change = (vatRecoverabilityPercent: number, more = {}) =>
    app.command("accountant", "invoice.setDeductibleVat", { invoiceId: bought.id, vatRecoverabilityPercent, ...more });
  // Set before posting, so the journal starts from a full deduction: 20.000 of cost and 4.400 of
  // VAT.
  await change(100);
  await post(app, bought.id);
  // The asset names the invoice, and its cost equals the net price of the car, so the 20.000 leave
  // the cost account for 150.250.
  const accounts = { assetAccountCode: "150.250", depreciationAccountCode: "660.001", fundAccountCode: "250.900" };
  await app.command("accountant", "accounting.upsertFixedAsset", {
    ...accounts,
    description: "Panda",
    category: "automezzi",
    purchaseDate: date,
    depreciationStartDate: date,
    invoiceId: bought.id,
    historicalCost: 20000,
    depreciationRate: 25,
    status: "attivo",
  });
  // This reference ties the credit note (type TD04) to the car invoice by number and date. Through
  // it the note takes over the share of that invoice.
  const related = `<DatiFattureCollegate><IdDocumento>1</IdDocumento><Data>${date}</Data></DatiFattureCollegate>`;
  const note = await take(app, { date, number: "N1", type: "TD04", related, lines: [[1000, 220]] });
  await post(app, note.id);
  // 4.400 less the 220 of the note is 4.180. The car is no longer among the costs, so 610.001
  // holds just the 1.000 that the note gives back.
  expect(await books(app)).toMatchObject({ purchaseVat: 4180, "150.250": 20000, "260.002": 4180, "610.001": -1000 });

  // 40 % of 4.400 is 1.760, of 220 it is 88: the car costs 22.640, and the note takes 1.132 off the costs.
  await change(40);
  const changed = { registers: 1672, purchaseVat: 1672, costs: -1132 };
  // The supplier is owed 24.400 - 1.220 = 23.180 whatever the share, because a change moves money
  // between VAT and cost and leaves the debt alone.
  expect(await books(app)).toEqual({
    ...changed,
    "150.250": 22640,
    "260.002": 1672,
    "610.001": -1132,
    "220.001": -23180,
  });
  // The depreciation follows the new cost: 25 % of 22.640 is 5.660.
  expect(app.data.fixedAssets).toMatchObject([{ historicalCost: 22640, annualShare: 5660 }]);

  await expect(change(101)).rejects.toThrow("tra 0 e 100");
  const liquidationId = app.data.vatLiquidations[0]!.id;
  await app.command("accountant", "vat.closeLiquidation", { liquidationId });
  await expect(change(100)).rejects.toThrow("Il periodo IVA 2026-11 e chiuso");
  // The refused change must leave nothing half done: registers, settlement and costs are still
  // those of the 40 % share.
  expect(await books(app)).toMatchObject(changed);
});

test("a note in a closed VAT period gives back what it gave when that was closed", async () => {
  const app = application();
  // The invoice lies in October and its note in November. Closing November therefore locks the
  // note and leaves the invoice open to change.
  const bought = await take(app, { ...diesel, date: "2026-10-10" });
  const related = "<DatiFattureCollegate><IdDocumento>1</IdDocumento><Data>2026-10-10</Data></DatiFattureCollegate>";
  const note = await take(app, { ...diesel, number: "N1", type: "TD04", related, lines: [[100, 22]] });
  await post(app, note.id);
  const { id: liquidationId } = await app.command("accountant", "vat.generateLiquidation", { period });
  await app.command("accountant", "vat.closeLiquidation", { liquidationId });
  const shares = async (vatRecoverabilityPercent: number) => {
    await app.command("accountant", "invoice.setDeductibleVat", { invoiceId: bought.id, vatRecoverabilityPercent });
    // Both invoices are looked up again by id, so that the shares are those stored after the
    // command and not those returned by the import.
    const invoices = [bought, note].map(({ id }) => app.data.invoices.find((one) => one.id === id)!);
    return invoices.map(({ lines }) => lines[0]!.vatRecoverabilityPercent);
  };
  // The invoice goes to 100, but the note keeps the 40 with which its period was closed.
  expect(await shares(100)).toEqual([100, 40]);
  await app.command("accountant", "vat.reopenLiquidation", { liquidationId, reason: "Nota da rivedere" });
  // Once November is open again, the next change of the invoice takes the note along.
  expect(await shares(80)).toEqual([80, 80]);
});
