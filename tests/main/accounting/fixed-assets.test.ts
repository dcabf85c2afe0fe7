import { expect, test } from "vitest";
import { Random } from "../../../bench/random";
import {
  buildDepreciationPlan,
  postDepreciation,
  upsertFixedAsset,
} from "../../../main/services/accounting/fixed-assets";
import { accountingMovementAmount } from "../../../shared/amounts";
import type { Commands } from "../../../shared/contracts";
import { sumMoney } from "../../../shared/money";
import { books, invoice, keeping } from "../../support/books";

const asset: Commands["accounting.upsertFixedAsset"]["payload"] = {
  description: " Server ",
  category: "hardware",
  purchaseDate: "2026-02-01",
  supplierId: "rossi",
  manualRegistrationJustification: "Acquisto usato",
  historicalCost: 1000,
  depreciationRate: 30,
  depreciationStartDate: "2026-02-01",
  assetAccountCode: "150.230",
  depreciationAccountCode: "660.001",
  fundAccountCode: "250.900",
  status: "attivo",
};

test("a plan spreads the cost over its years and leaves no cent over", () => {
  const cases: [cost: number, rate: number, years: number, first: number, last: number][] = [
    [1000, 30, 4, 300, 100],
    [1000, 33.33, 4, 333.3, 0.1],
    [1000, 100, 1, 1000, 1000],
    [1000, 0.5, 100, 5, 505],
    [1.1, 9.09, 11, 0.1, 0.1],
    [0.01, 1, 1, 0.01, 0.01],
  ];
  for (const [cost, rate, years, first, last] of cases) {
    const plan = buildDepreciationPlan(cost, rate, "2026-02-01");
    expect([plan.length, plan[0]!.amount, plan.at(-1)!.amount], `${cost} at ${rate}%`).toEqual([years, first, last]);
    expect(sumMoney(plan, ({ amount }) => amount)).toBe(cost);
    expect(plan.at(-1)!.year).toBe(2025 + years);
  }
  expect(buildDepreciationPlan(1, 100, "")[0]!.year).toBe(new Date().getFullYear());
});

test("a posted year stays posted when the plan changes", () => {
  const ledger = keeping(books());
  const { id } = ledger.change(upsertFixedAsset, asset);
  const movement = ledger.change(postDepreciation, { assetId: id, year: 2026 });
  expect(movement).toMatchObject({
    date: "2026-12-31",
    description: "Quota ammortamento 2026 - Server",
    status: "validata",
    lines: [
      { accountCode: "660.001", debit: 300 },
      { accountCode: "250.900", credit: 300 },
    ],
  });
  expect(() => ledger.change(postDepreciation, { assetId: id, year: 2026 })).toThrow("gia registrata");
  expect(() => ledger.change(postDepreciation, { assetId: id, year: 2030 })).toThrow("Anno non presente");

  const change = (parts: Partial<typeof asset>) => ledger.change(upsertFixedAsset, { ...asset, id, ...parts });
  const posted = { year: 2026, amount: 300, status: "registrata", movementId: movement.id };
  const planned = (year: number, amount: number) => ({ year, amount, status: "pianificata" });
  const changed = change({ depreciationRate: 50 });
  expect(ledger.data.fixedAssets).toEqual([changed]);
  expect(changed).toMatchObject({
    accumulatedDepreciation: 300,
    plan: [posted, planned(2027, 500), planned(2028, 200)],
  });
  expect(change({ depreciationStartDate: "2028-01-01", depreciationRate: 100 }).plan).toMatchObject([
    posted,
    planned(2028, 700),
  ]);
  expect(change({ historicalCost: 250 }).plan).toMatchObject([posted]);
  expect(() => ledger.change(postDepreciation, { assetId: id, year: 2026 })).toThrow("gia registrata");
});

test("no change of rate, cost or start depreciates more than the cost", () => {
  const random = new Random(14);
  for (let round = 0; round < 200; round += 1) {
    const ledger = keeping(books());
    let { id, plan } = ledger.change(upsertFixedAsset, asset);
    for (let step = 0; step < 6; step += 1) {
      const open = plan.filter(({ status }) => status === "pianificata");
      if (open.length > 0) ledger.change(postDepreciation, { assetId: id, year: random.pick(open).year });
      const depreciationRate = random.pick([3, 12.5, 30, 33.33, 50, 100]);
      const depreciationStartDate = `${random.integer(2024, 2030)}-01-01`;
      ({ id, plan } = ledger.change(upsertFixedAsset, { ...asset, id, depreciationRate, depreciationStartDate }));
      expect(sumMoney(plan, ({ amount }) => amount)).toBe(1000);
    }
    const posted = sumMoney(ledger.data.movements, accountingMovementAmount);
    expect(posted).toBe(sumMoney(plan, ({ status, amount }) => (status === "registrata" ? amount : 0)));
  }
});

test("an asset needs its purchase invoice or a reason for having none", () => {
  const bought = invoice({ id: "bought", cycle: "passiva" });
  const invoices = [bought, invoice({ id: "sold" }), { ...bought, id: "bought by another", companyId: "beta" }];
  const { supplierId: _, manualRegistrationJustification: __, ...bare } = asset;
  const save = (parts: Partial<typeof asset>) =>
    keeping(books({ invoices })).change(upsertFixedAsset, { ...bare, ...parts });

  expect(save({ invoiceId: "bought", manualRegistrationJustification: "non serve piu" })).toMatchObject({
    supplierName: "Rossi Spa",
    manualRegistrationJustification: undefined,
  });
  const cases: [string, Partial<typeof asset>][] = [
    ["descrizione del cespite", { description: " " }],
    ["costo storico", { historicalCost: 0.004 }],
    ["L'aliquota", { depreciationRate: 100.1 }],
    ["inizio ammortamento", { depreciationStartDate: "0026-02-01" }],
    ["fattura passiva valida", { invoiceId: "sold" }],
    ["fattura passiva valida", { invoiceId: "bought by another" }],
    ["fornitore del cespite", {}],
    ["almeno 10 caratteri", { supplierId: "rossi", manualRegistrationJustification: " 123456789 " }],
    ["Il conto 999.999 non esiste", { invoiceId: "bought", fundAccountCode: "999.999" }],
  ];
  for (const [message, parts] of cases) expect(() => save(parts), message).toThrow(message);
});
