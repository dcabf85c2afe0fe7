/*
 * Keeps the books of a whole year in random order and checks that they add up under three
 * accounting regimes. keepBooks posts invoices, enters cash documents, manual movements and
 * depreciation, and only then settles the invoices. The journal it leaves is compared with
 * residuals, balance sheet, VAT registers and monthly liquidations. The helpers derive their
 * figures from the raw movement lines, so that they do not lean on the services being tested.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { Random } from "../../../bench/random";
import { invoiceResidual, listOpenInstallments } from "../../../main/services/accounting/settlement";
import { computeBalanceFromMovements } from "../../../main/services/balance/balance";
import { computeVatRegisters } from "../../../main/services/vat/registers";
import { recordsById } from "../../../main/storage/remember";
import { openAmount } from "../../../shared/amounts";
import { startingCompany } from "../../../shared/companies";
import type { AccountingMovement, Company, Invoice, Snapshot } from "../../../shared/contracts";
import { cents, roundMoney, sumMoney } from "../../../shared/money";
import { vatTotals } from "../../../shared/vat";
import { accountant } from "../../support/books";
import { business } from "../../support/business";
import { application } from "../../support/requests";

type Application = ReturnType<typeof application>;

// Everything of the year has come to pass.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2027-12-31T09:00:00Z") });
  // Vitest runs a function returned from beforeEach as the cleanup after each test, so the faked
  // date does not leak into the next one.
  return () => vi.useRealTimers();
});

/** A year of work on the books, in the order that the dice give. */
async function keepBooks(seed: number, accountingRegime: Company["accountingRegime"]): Promise<Application> {
  const random = new Random(seed);
  const { customers, invoices, cashDocuments } = business(seed, 80);
  const companies = [{ ...startingCompany(), accountingRegime }];
  const app = application({ companies, customers, invoices });
  // Each piece of work is a function, so nothing happens until it is drawn. The amounts written by
  // hand are drawn only then too.
  const work = [
    ...invoices.map(
      ({ id }) =>
        () =>
          app.command("accountant", "invoice.postAccounting", { invoiceId: id }),
    ),
    ...cashDocuments.map((document) => () => {
      // Under this regime sales carry no VAT, so receipts are entered at rate 0 with a nature
      // code. Outgoing documents keep their rate.
      const bearsNoVat = accountingRegime === "forfettario" && document.direction === "entrata";
      const payload = bearsNoVat ? { ...document, vatRate: 0, vatNature: "N2.2" } : document;
      return app.command("accountant", "cash.createDocument", payload);
    }),
    ...Array.from({ length: 10 }, () => () => writeByHand(app, random.integer(1, 100_000) / 100)),
    ...[7, 33.33, 100].map((rate) => () => depreciate(app, rate)),
  ];
  // Takes out one piece at a time and waits for it, so no two commands run at once and each piece
  // is done exactly once.
  while (work.length > 0) await work.splice(random.integer(0, work.length - 1), 1)[0]!();
  // Comes after all postings, so settle finds every invoice already in the journal.
  for (const invoice of invoices) await settle(app, random, invoice);
  return app;
}

async function writeByHand(app: Application, amount: number): Promise<void> {
  await app.command("accountant", "accounting.createMovement", {
    date: "2026-06-30",
    cause: "GIROCONTO",
    description: "Versamento",
    lines: [
      { accountCode: "100.001", description: "Banca", debit: amount, credit: 0 },
      { accountCode: "100.002", description: "Cassa", debit: 0, credit: amount },
    ],
  });
}

/**
 * Cost and rates are chosen so that cents must be rounded: 7 percent of 12,345.67 is 864.1969, and
 * 33.33 percent is about 4,114.81.
 */
async function depreciate(app: Application, depreciationRate: number): Promise<void> {
  const asset = await app.command("accountant", "accounting.upsertFixedAsset", {
    description: "Furgone",
    category: "automezzi",
    purchaseDate: "2026-01-15",
    supplierId: "party-0",
    manualRegistrationJustification: "Conferimento del socio",
    historicalCost: 12_345.67,
    depreciationRate,
    depreciationStartDate: "2026-01-15",
    assetAccountCode: "150.250",
    depreciationAccountCode: "660.001",
    fundAccountCode: "250.900",
    status: "attivo",
  });
  await app.command("accountant", "accounting.postDepreciation", { assetId: asset.id, year: 2026 });
}

/** Tries amounts below, at and above what is open, with and without an instalment. */
async function settle(app: Application, random: Random, invoice: Invoice): Promise<void> {
  // One cent is added each time. With 100.00 open the first request is for 40.01. The second, for
  // what is then left, is for 60.00 against 59.99, a cent too much. The third goes far beyond what
  // is open if anything still is, and the last tries once more.
  for (const share of [0.4, 1, 1.3, 1]) {
    const installment = random.chance(0.5) ? random.pick(invoice.installments) : undefined;
    const part = listOpenInstallments(app.data, invoice).find(({ id }) => id === installment?.id);
    // A settled instalment is missing from the open ones and counts as 0. It must not fall back to
    // the residual of the whole invoice.
    const open = installment ? (part?.open ?? 0) : invoiceResidual(app.data, invoice);
    const request = {
      invoiceId: invoice.id,
      installmentId: installment?.id,
      date: invoice.dueDate,
      amount: roundMoney(open * share + 0.01),
      accountCode: "100.001",
    };
    // Some of these requests have to fail, but only for these reasons. Any other message makes the
    // expectation throw and the test fail.
    await app.command("accountant", "accounting.settleInvoice", request).catch(({ message }: Error) => {
      expect(message).toMatch(/supera il residuo|gia completamente|gia saldata|La nota di credito rettifica/);
    });
  }
}

/** What the journal still shows open on an invoice, notes included: above zero for what is still to be settled. */
function openItem({ movements, invoices }: Snapshot, invoice: Invoice): number {
  const side = invoice.cycle === "attiva" ? 1 : -1;
  const documents = new Set(
    invoices
      .filter(({ id, relatedInvoiceId }) => id === invoice.id || relatedInvoiceId === invoice.id)
      .map(({ id }) => id),
  );
  return movements
    .filter(({ invoiceId }) => invoiceId && documents.has(invoiceId))
    .flatMap(({ lines }) => lines.filter(({ customerId }) => customerId))
    .reduce((sum, { debit, credit }) => sum + side * (cents(debit) - cents(credit)), 0);
}

/**
 * Sums of whole cents are exact, so the two sides can be compared with toBe.
 */
const inCents = ({ lines }: AccountingMovement, side: "debit" | "credit") =>
  lines.reduce((sum, line) => sum + cents(line[side]), 0);

/** What the journal shows as owed and as recovered. The VAT of split payment stands on both sides. */
function journalVat(movements: AccountingMovement[], period = "") {
  // Every date starts with the empty default, which therefore takes the whole journal, while
  // 2026-03 takes one month.
  const lines = movements.filter(({ date }) => date.startsWith(period)).flatMap((movement) => movement.lines);
  const balance = (...codes: string[]) =>
    sumMoney(lines, ({ accountCode, debit, credit }) => (codes.includes(accountCode) ? debit - credit : 0));
  return { salesVat: roundMoney(-balance("260.001", "260.003", "260.004")), purchaseVat: balance("260.002") };
}

/**
 * The months are padded because journalVat matches them against the start of a date.
 */
const months = Array.from({ length: 12 }, (_, month) => `2026-${String(month + 1).padStart(2, "0")}`);
const regimes = ["ordinaria", "semplificata", "forfettario"] as const;

test.each(regimes.flatMap((regime) => [1, 2, 3].map((seed) => [regime, seed] as const)))(
  "whatever happens in a year, the books add up (%s, year %i)",
  async (regime, seed) => {
    const app = await keepBooks(seed, regime);
    const { data } = app;
    const { movements, invoices } = data;
    // Makes sure that the year was really filled before its sums are trusted.
    expect(movements.length).toBeGreaterThan(200);

    for (const movement of movements) {
      expect(inCents(movement, "debit"), movement.description).toBe(inCents(movement, "credit"));
      for (const { debit, credit } of movement.lines) {
        // A smaller side of exactly 0 means that no amount is negative and that no line has both
        // debit and credit. The other two entries hold only if the amounts are already rounded to
        // cents.
        expect([Math.min(debit, credit), roundMoney(debit), roundMoney(credit)]).toEqual([0, debit, credit]);
      }
    }
    for (const key of ["sequenceNumber", "protocolNumber"] as const) {
      // Movements without such a number are left out. The rest must not share one, but gaps are
      // not looked at.
      const numbers = movements.map((movement) => movement[key]).filter(Boolean);
      expect(new Set(numbers).size).toBe(numbers.length);
    }
    // Who may see invoices but not the journal reads the same open amounts.
    const settled = recordsById(await app.ask("operator", "invoices.settled"));
    // Notes are left out because openItem already counts them with the invoice they refer to.
    for (const invoice of invoices.filter(({ type }) => type !== "TD04")) {
      expect(openAmount(invoice, settled.get(invoice.id))).toBe(invoiceResidual(data, invoice));
      // Paying a cent too much is accepted, so the journal may stand at -1. The residual is then 0
      // and not negative, which is why the next line cuts it off at 0.
      expect(openItem(data, invoice), `open on ${invoice.id}`).toBeGreaterThanOrEqual(-1);
      expect(cents(invoiceResidual(data, invoice))).toBe(Math.max(0, openItem(data, invoice)));
    }

    const scope = { ...accountant, companyIds: ["company-initial"] };
    const { assets, liabilities, closingSteps } = computeBalanceFromMovements(data, scope, 2026);
    expect(sumMoney(assets, ({ amount }) => amount)).toBe(sumMoney(liabilities, ({ amount }) => amount));

    const inJournal = journalVat(movements);
    const registers = computeVatRegisters(data, scope);
    // The balance is split off so that the rest has just the two fields that journalVat returns,
    // and toEqual can compare them.
    const { balance, ...inRegisters } = vatTotals(registers);
    expect(inRegisters).toEqual(inJournal);
    expect(closingSteps.find(({ id }) => id === "closing-vat")?.amount).toBe(balance);
    if (regime === "forfettario") {
      // Only what its purchases from suppliers who charge no VAT owe.
      expect(inJournal.purchaseVat).toBe(0);
      expect(new Set(registers.map(({ registerType }) => registerType))).toEqual(new Set(["vendite"]));
      // The monthly liquidations below are asked for only under the other two regimes.
      return;
    }
    for (const period of months) {
      const { salesVat, purchaseVat } = await app.command("accountant", "vat.generateLiquidation", { period });
      // The movements were read before the first liquidation, so nothing that these commands may
      // write can change the figures they are compared with.
      expect({ salesVat, purchaseVat }, period).toEqual(journalVat(movements, period));
    }
  },
);
