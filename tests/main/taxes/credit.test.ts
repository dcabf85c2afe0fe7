/*
 * Checks how a VAT credit moves through the periods when F24 forms spend it, when documents arrive
 * late and when a professional's note closes the December advance. Sales and purchases go into an
 * in-memory archive together with forms already marked as paid, and companyVatPeriods,
 * companyTaxes and companyDeadlines are then asked what is still owed. The clock matters as much
 * as the data: a form takes credit on its own day, a period on its due day, and the order of the
 * two decides who gets it. The system date is therefore set before each question.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { companyDeadlines } from "../../../main/services/studio/deadlines";
import { companyVatPeriods } from "../../../main/services/taxes/periods";
import { companyTaxes } from "../../../main/services/taxes/taxes";
import type { CashLedgerDocument, Company, F24Row, Invoice, ProfessionalNote } from "../../../shared/contracts";
import { f24Total, taxKey } from "../../../shared/taxes";
import { books, invoice } from "../../support/books";
import { f24Row } from "../../support/f24";

// Only Date is faked, so real timers and promises go on working while "today" stays fixed.
beforeEach(() => vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-03-10") }));
afterEach(() => vi.useRealTimers());

/**
 * clientSince lies before the documents used here, so that their credit counts as arising in the
 * firm's own time.
 */
const monthly = { id: "alfa", ragioneSociale: "Alfa", ivaPeriodicity: "mensile", clientSince: "2025-01-01" } as Company;
const quarterly: Company = { ...monthly, ivaPeriodicity: "trimestrale" };

/** By month what its sales less its purchases owe; below zero a credit. */
const trading = (months: Record<string, number>, createdAt = "") =>
  Object.entries(months).map(([month, vat]): Invoice => {
    // Dividing by 0.2 turns the wanted VAT into a taxable price: 660 / 0.2 = 3300, and 20 % of
    // 3300 is 660 again. The sign is carried by the cycle, not by the price.
    const line = { id: "l1", description: "Merce", quantity: 1, unitPrice: Math.abs(vat) / 0.2, vatRate: 20 };
    const cycle = vat > 0 ? "attiva" : "passiva";
    // createdAt is part of the id so that a second batch for the same month doesn't collide with
    // the first.
    return invoice({ id: `${month}${createdAt}`, issueDate: `${month}-10`, cycle, lines: [line], createdAt });
  });

/**
 * The total is computed from the rows, while vatCredit says how much of it was covered with credit
 * instead of money. It isn't checked against the rows, so a case can claim more credit than
 * exists.
 */
const paidForm = (date: string, vatCredit: number, ...rows: F24Row[]) =>
  ({
    ...{
      id: `${date} ${vatCredit}`,
      companyId: "alfa",
      type: "f24",
      direction: "uscita",
      description: "F24",
      category: "",
    },
    ...{ paymentStatus: "pagato", date, rows, vatCredit, total: f24Total(rows), createdAt: `${date}T09:00:00Z` },
  }) as CashLedgerDocument;

/**
 * A tax other than VAT: what pays it out of the VAT credit is lost to the VAT periods.
 */
const inps = f24Row("inps-02 2026", 1000);

type Case = [what: string, company: Company, today: string, Invoice[], CashLedgerDocument[], left: string[]];

/**
 * In the first case the form of 16 February takes the whole 1000 on the day January is due, so
 * January still owes 660. One day later January has already taken its 660, 340 are left, and a
 * form that claims 1000 overdraws by 660. By quarter the 660 bear 1 %: 666.6. With a form of 60
 * for November, the October credit of 600 has already reduced 660 to 60, so paying those 60 with
 * credit overdraws by 60.
 */
const cases: Case[] = [
  [
    "a period takes what the forms of its due day have left",
    monthly,
    "2026-03-10",
    trading({ "2025-12": -1000, "2026-01": 660 }),
    [paidForm("2026-02-16", 1000, inps)],
    ["2026-01 660"],
  ],
  [
    "by quarter with its interest",
    quarterly,
    "2026-04-10",
    trading({ "2025-12": -1000, "2026-01": 660 }),
    [paidForm("2026-02-16", 1000, inps)],
    ["2026-03 666.6"],
  ],
  [
    "a form of the day after finds what is left, and reopens nothing",
    monthly,
    "2026-03-10",
    trading({ "2025-12": -1000, "2026-01": 660 }),
    [paidForm("2026-02-17", 1000, inps)],
    ["2026-02 overdrawn 660"],
  ],
  [
    "what paid another tax beside the VAT of a period pays none of that",
    monthly,
    "2026-03-10",
    trading({ "2025-12": -1000, "2026-01": 660 }),
    [paidForm("2026-02-16", 1000, inps, f24Row("iva 2026-01", 300))],
    ["2026-01 360"],
  ],
  [
    "the credit with which a period was paid is gone",
    monthly,
    "2027-01-10",
    trading({ "2026-10": -600, "2026-11": 660, "2026-12": 660 }),
    [paidForm("2026-12-16", 600, f24Row("iva 2026-11", 660))],
    ["2026-12 660"],
  ],
  [
    "so is what the rest of it was paid with, besides the credit that was taken off",
    monthly,
    "2027-01-10",
    trading({ "2026-10": -600, "2026-11": 660, "2026-12": 660 }),
    [paidForm("2026-12-16", 60, f24Row("iva 2026-11", 60))],
    ["2026-12 660 overdrawn 60"],
  ],
  [
    "a late form takes only what is there on its day",
    monthly,
    "2026-09-20",
    trading({ "2026-05": 660, "2026-07": -600, "2026-08": 500 }),
    [paidForm("2026-09-10", 600, f24Row("iva 2026-05", 660))],
    ["2026-08 500"],
  ],
  [
    "what was used before the first document is named, too",
    monthly,
    "2026-05-10",
    trading({ "2026-04": 500 }),
    [paidForm("2026-02-16", 200, inps)],
    ["2026-04 500 overdrawn 200"],
  ],
  [
    "what the State has paid back is credit no more",
    monthly,
    "2026-05-10",
    trading({ "2025-12": -1000, "2026-04": 500 }),
    [{ ...paidForm("2026-03-10", 0, f24Row("credito-iva 2025-12", 1000)), direction: "entrata" }],
    ["2026-04 500"],
  ],
];

test.each(cases)("%s", (_what, company, today, invoices, cashLedgerDocuments, left) => {
  // companyVatPeriods gets no date as an argument, so the day of the case has to be in the clock
  // before it is called.
  vi.setSystemTime(today);
  const periods = companyVatPeriods(books({ companies: [company], invoices, cashLedgerDocuments }), "alfa");
  expect(
    periods.flatMap(({ period, toPay, overdrawnCredit }) => {
      // A zero or missing amount becomes falsy and is filtered out. Periods with neither debt nor
      // overdraft thus vanish from the list, and each case names just what matters.
      const said = [toPay > 0 && toPay, overdrawnCredit && `overdrawn ${overdrawnCredit}`].filter(Boolean);
      return said.length > 0 ? `${period} ${said.join(" ")}` : [];
    }),
  ).toEqual(left);
});

test("what documents that came after the payment of an older form take off is credit; what else it paid is none", () => {
  vi.setSystemTime("2026-07-10");
  // These sales carry an empty createdAt; the purchase added below is the one document whose
  // arrival is compared with the payment.
  const sales = trading({ "2026-05": 660, "2026-06": 440 });
  const june = (createdAt: string, description = "F24 IVA 2026-05") => {
    // Without rows the form has the older shape: what it pays must be read from its description
    // or, failing that, from its amount and day.
    const older = { ...paidForm("2026-06-16", 0), rows: undefined, total: 660, description };
    const invoices = [...sales, ...trading({ "2026-05": -110 }, createdAt)];
    const data = books({ companies: [monthly], invoices, cashLedgerDocuments: [older] });
    return companyTaxes(data, "alfa").find((tax) => taxKey(tax) === "iva 2026-06")?.left;
  };
  // The purchase of 110 came after the payment of 16 June. May had really owed 660 then, so the
  // 110 become credit and June owes 440 - 110 = 330.
  expect(june("2026-06-20T09:00:00Z")).toBe(330);
  // Here the purchase was known before the payment: May owed 550 and the form paid 660. The 110
  // above that were for something else, and June keeps its 440.
  expect(june("2026-06-01T09:00:00Z")).toBe(440);
  // One that names no tax has paid what was owed on its day.
  expect(june("2026-06-20T09:00:00Z", "Versamento")).toBe(330);
  expect(june("2026-06-01T09:00:00Z", "Versamento")).toBe(440);
  // Earlier versions then asked for all of it again: whoever has paid that owes nothing.
  const forms = [660, 770].map((total, place) => {
    // The first form pays the 660 known on 16 June, the second the full 770 asked for again on 25
    // June, after another 110 of sales had come in.
    return { ...paidForm(place === 0 ? "2026-06-16" : "2026-06-25", 0), rows: undefined, total };
  });
  const more = trading({ "2026-05": 110 }, "2026-06-20T09:00:00Z");
  const data = books({ companies: [monthly], invoices: [...sales, ...more], cashLedgerDocuments: forms });
  // May is closed although 1430 were paid for 770, and the surplus doesn't reduce June's 440
  // either.
  expect(companyVatPeriods(data, "alfa").map(({ toPay }) => toPay)).toEqual([0, 440, 0]);
});

test("the advance of December is closed by the professional's word, and December's VAT is not", () => {
  vi.setSystemTime("2026-12-20");
  const invoices = trading({ "2025-12": 220, "2026-12": 660 });
  // Without content no note is put into the archive at all, which gives the state before anybody
  // has said anything.
  const asked = (title?: string, content?: string) => {
    const note = { companyId: "alfa", status: "chiusa", title, content } as ProfessionalNote;
    const data = books({ companies: [monthly], invoices, professionalNotes: content ? [note] : [] });
    const advance = companyDeadlines(data, "alfa").find((deadline) => deadline.title === "Acconto IVA 2026-12");
    const account = companyTaxes(data, "alfa").find((tax) => taxKey(tax) === "iva 2026-12");
    return [advance?.status, advance?.amount, account?.title, account?.left];
  };
  // The advance is 88 % of the VAT of the December before: 220 * 0.88 = 193.6. Once it is closed
  // without payment, the account moves on to the full 660 of December, as nothing was paid in
  // advance.
  const [open, closed] = [
    ["da_versare", 193.6, "Acconto IVA 2026-12", 193.6],
    ["ok", 193.6, "F24 IVA 2026-12", 660],
  ];
  expect(asked()).toEqual(open);
  expect(asked("Completata scadenza: Acconto", "[studio-deadline:acconto-iva-alfa-2026-12]")).toEqual(closed);
  // Both markers, that of a completed deadline and that of one judged irrelevant, have the same
  // effect; the note is found by the deadline's id in its content.
  expect(asked("Non rilevante: Acconto", "[case:deadline:acconto-iva-alfa-2026-12]")).toEqual(closed);
  // Whoever has checked it still has to pay it.
  expect(asked("Validazione: Acconto", "[case:deadline:acconto-iva-alfa-2026-12]")).toEqual(open);
});
