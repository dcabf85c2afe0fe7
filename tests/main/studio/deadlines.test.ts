/*
 * Computes the fiscal deadlines of sample clients on chosen days and checks which are listed, for
 * what amount and with what status. Most tests build an archive, hand it to the calculation for
 * one client and reduce the result to short strings that can be compared as a table. VAT payments
 * come from the invoices less what the F24 forms and closed notes settle, while the calendar comes
 * from the day and the client's fiscal profile. Deadlines entered by hand go through the
 * application's commands. The ids must stay the same over time, because notes refer to deadlines
 * by them.
 */
import { expect, test } from "vitest";
import { onlyCompany } from "../../../main/services/common/company-scope";
import { computeFiscalDeadlines } from "../../../main/services/studio/deadlines";
import { generateVatLiquidation } from "../../../main/services/vat/liquidations";
import type {
  CashLedgerDocument,
  Company,
  FiscalDeadline,
  Invoice,
  ManagementItem,
  ManualFiscalDeadline,
  ProfessionalNote,
  Snapshot,
} from "../../../shared/contracts";
import { addDaysIso } from "../../../shared/dates";
import { isOpenDeadline } from "../../../shared/studio";
import { invoice, keeping } from "../../support/books";
import { f24Row } from "../../support/f24";
import { firmOn, partner } from "../../support/firm";
import { application } from "../../support/requests";

/**
 * Looks at the deadlines as the partner does, but the scope spread last narrows the view to one
 * client.
 */
const deadlinesOf = (data: Snapshot, companyId: string) =>
  computeFiscalDeadlines(data, { ...partner, ...onlyCompany(companyId) });

/**
 * A paid VAT form that names no period unless the caller adds one. The id is made of client and
 * date, so two forms of the same day need ids of their own.
 */
const vatForm = (companyId: string, date: string, parts: Partial<CashLedgerDocument> = {}) =>
  ({
    id: `${companyId}-${date}`,
    companyId,
    type: "f24",
    date,
    category: "F24 IVA",
    description: "Versamento",
    total: 132,
    paymentStatus: "pagato",
    ...parts,
  }) as CashLedgerDocument;

/**
 * Cuts the fixed start off the title, which leaves the period: 2026-04 for a month, 2026 Q2 for a
 * quarter. Other tests take its first seven characters to get the month.
 */
const vatPayments = (data: Snapshot, client: string) =>
  deadlinesOf(data, client)
    .filter(({ type }) => type === "f24")
    .map(({ title, amount, dueDate }) => `${title.slice("F24 IVA ".length)}: ${amount} by ${dueDate}`);

test("the VAT of a period is shown until it is due, also when the next one has begun", () => {
  // 16 May 2026 is a Saturday, so the payment moves to Monday the 18th. In the quarterly rows
  // 399.96 is 3 x 132 = 396 plus 1 percent, and 266.64 is the same for two months.
  const cases: [day: string, client: string, expected: string[]][] = [
    ["2026-05-01", "alfa", ["2026-04: 132 by 2026-05-18"]],
    ["2026-05-31", "alfa", ["2026-05: 132 by 2026-06-16"]],
    ["2026-06-16", "alfa", ["2026-05: 132 by 2026-06-16", "2026-06: 220 by 2026-07-16"]],
    ["2026-06-17", "alfa", ["2026-06: 220 by 2026-07-16"]],
    ["2026-08-20", "beta", ["2026 Q2: 399.96 by 2026-08-20", "2026 Q3: 266.64 by 2026-11-16"]],
    ["2026-08-21", "gamma", ["2026 Q3: 266.64 by 2026-11-16"]],
  ];
  for (const [day, client, expected] of cases) {
    // Each month or quarter is paid in full in the month in which it falls due.
    const quarters = { "05-16": "2026-03", "08-20": "2026-06" };
    // The key is the day of payment, the value the period paid. A quarter goes by its last month,
    // so 2026-06 stands for the second one.
    const months = {
      "02-16": "2026-01",
      "03-16": "2026-02",
      "04-16": "2026-03",
      "05-16": "2026-04",
      "06-16": "2026-05",
    };
    const due = Object.entries(client === "alfa" ? months : quarters);
    // Strictly before the day: on 16 June the payment due that day hasn't been made yet and must
    // still be listed, on the 17th it has been and is gone.
    const cashLedgerDocuments = due
      .filter(([paid]) => `2026-${paid}` < day)
      .map(([paid, period]) =>
        vatForm(client, `2026-${paid}`, { pays: { tax: "iva", period }, total: client === "alfa" ? 132 : 399.96 }),
      );
    expect(vatPayments({ ...firmOn(day), cashLedgerDocuments }, client), `${client} on ${day}`).toEqual(expected);
  }
});

test("overdue VAT is asked for until it is paid", () => {
  const data = firmOn("2026-07-20");
  const overdue = (...forms: CashLedgerDocument[]) =>
    vatPayments({ ...data, cashLedgerDocuments: forms }, "alfa").map((payment) => payment.slice(0, 7));
  // These forms name no period, so their dates decide: 16 February settles January, 16 March
  // February and 16 April March.
  const inTime = ["02", "03", "04"].map((month) => vatForm("alfa", `2026-${month}-16`));
  expect(overdue(...inTime)).toEqual(["2026-04", "2026-05", "2026-06", "2026-07"]);

  // A form that is prepared but not paid settles nothing, so April stays. The next one is for
  // another tax and leaves May open. The last names June as its period and pays it, although it
  // comes two days late.
  const prepared = vatForm("alfa", "2026-05-16", { paymentStatus: "non_pagato" });
  const withheld = vatForm("alfa", "2026-06-16", { category: "F24 ritenute" });
  const late = vatForm("alfa", "2026-07-18", { pays: { tax: "iva", period: "2026-06" } });
  // Nobody knows what it pays.
  const general = vatForm("alfa", "2026-06-15", { category: "F24 tributi", total: 500 });
  expect(overdue(...inTime, prepared, withheld, general, late)).toEqual(["2026-04", "2026-05", "2026-07"]);

  // No return takes it up, however late it is.
  expect(vatPayments(firmOn("2029-07-20"), "alfa")[0]).toBe("2026-01: 132 by 2026-02-16");
});

test("VAT that was said to be paid stays so, and a sale of its period that comes to light asks for its own", () => {
  const data = firmOn("2026-04-20");
  const content = "Versata [studio-deadline:f24-iva-alfa-2026-03]";
  const note = { companyId: "alfa", status: "chiusa", content, createdAt: "2026-04-16T09:00:00.000Z" };
  // The helper below reads this variable at each call, so a payment set here holds for the calls
  // that follow until it is replaced.
  let cashLedgerDocuments = data.cashLedgerDocuments;
  const march = (...late: Partial<Invoice>[]) => {
    // Each late document is a copy of the March sale with a few fields changed. Unless it is given
    // another side or date, it adds 220 of VAT to March.
    const found = late.map((parts) => ({ ...data.invoices.find(({ id }) => id === "alfa-attiva-3")!, ...parts }));
    const invoices = [...found, ...data.invoices];
    const archive = { ...data, professionalNotes: [note as ProfessionalNote], invoices, cashLedgerDocuments };
    return vatPayments(archive, "alfa").filter((payment) => payment.startsWith("2026-03"));
  };
  const later = { id: "late", createdAt: "2026-04-20T09:00:00.000Z" };
  expect(march()).toEqual([]);
  // Neither a purchase nor a sale issued in April raises the VAT on the sales of March, so the
  // word that it was paid still holds.
  expect(march({ ...later, cycle: "passiva" }, { ...later, issueDate: "2026-04-01" })).toEqual([]);
  // The 132 of before stay settled.
  expect(march(later)).toEqual(["2026-03: 220 by 2026-04-16"]);
  // Also once the new ones are paid.
  const paid = (total: number, day: string) => [
    vatForm("alfa", day, { total, pays: { tax: "iva", period: "2026-03" } }),
  ];
  // This payment is younger than the note, so it goes towards the late sale: 220 - 100 leaves 120.
  cashLedgerDocuments = paid(100, "2026-04-20");
  expect(march(later)).toEqual(["2026-03: 120 by 2026-04-16"]);
  cashLedgerDocuments = paid(220, "2026-04-20");
  expect(march(later)).toEqual([]);
  // This one is the payment that the word was about.
  cashLedgerDocuments = paid(132, "2026-04-16");
  // A payment of the same day as the note, for the 132 it speaks of, must not be taken off a
  // second time. The 220 stay open in full.
  expect(march(later)).toEqual(["2026-03: 220 by 2026-04-16"]);
});

test("what a client owes depends on when he came to the firm, and on no document", async () => {
  // Sets the day of arrival for all companies and clears the date given by hand, so that the
  // creation date alone decides.
  const entered = (day: string, createdAt: string | undefined) => {
    const data = firmOn(day);
    return { ...data, companies: data.companies.map((one) => ({ ...one, createdAt, clientSince: undefined })) };
  };
  const vatOf = (data: Snapshot) => vatPayments(data, "alfa").map((payment) => payment.slice(0, 7));
  const calendarOf = (data: Snapshot) => deadlinesOf(data, "alfa").filter(({ source }) => source === "calendario");

  // He brings the documents of the year along: who knows whether their VAT is paid? All else was seen to before.
  const inJune = entered("2026-06-25", "2026-06-20T09:00:00.000Z");
  expect(vatOf(inJune)).toEqual(["2026-01", "2026-02", "2026-03", "2026-04", "2026-05", "2026-06"]);
  // The client came on 20 June, so his calendar starts with the 30th. Earlier fixed dates aren't
  // held against him, unlike the VAT of the documents he brought.
  expect(calendarOf(inJune)[0]?.dueDate).toBe("2026-06-30");
  const may = { ...inJune, invoices: inJune.invoices.filter(({ issueDate }) => issueDate.startsWith("2026-05")) };
  expect(vatOf(may)).toEqual(["2026-05"]);
  // Nobody asks the client of January for the VAT of last spring, but for that of the last months.
  expect(vatOf(entered("2027-01-25", "2027-01-20T09:00:00.000Z"))).toEqual(["2026-10", "2026-11", "2026-12"]);

  // Whoever knows better says it.
  const told = (clientSince: string) => ({
    ...inJune,
    companies: inJune.companies.map((one) => ({ ...one, clientSince })),
  });
  // The date given by hand goes before the creation date of 20 June. A client since 1 June owes
  // the VAT of May, due on the 16th, but not that of April.
  expect(vatOf(told("2026-06-01"))).toEqual(["2026-05", "2026-06"]);
  expect(calendarOf(told("2026-02-20"))[0]?.dueDate).toBe("2026-03-02");

  for (const createdAt of [undefined, "2026-03-02T09:00:00.000Z"]) {
    // Starts without any invoice, so that the first one to arrive is the only difference between
    // the two readings of the calendar.
    const before = { ...entered("2026-06-10", createdAt), invoices: [] };
    const app = application(before);
    const overdue = () => calendarOf(app.data).filter(({ dueDate }) => dueDate < "2026-06-10");
    const expected = overdue();
    // Guards the comparison that follows, which would also hold between two empty lists.
    expect(expected.length).toBeGreaterThan(3);
    await app.store.mutate(({ invoices }) => {
      invoices.push(invoice({ companyId: "alfa", issueDate: "2026-06-10", createdAt: "2026-06-10T09:00:00.000Z" }));
    });
    expect(overdue()).toEqual(expected);
  }
});

test("a date that can't be stops no list", () => {
  const data = firmOn("2026-06-10");
  // One date stands at the end of the four-digit years, the other is a plausible slip for 2026.
  // Neither may add a payment, break the calculation or touch another client's list.
  const wrong = ["9999-12-31", "0026-05-01"].map((date) =>
    invoice({ id: date, companyId: "alfa", issueDate: date, dueDate: date }),
  );
  const invoices = [...wrong, ...data.invoices];
  expect(vatPayments({ ...data, invoices }, "alfa")).toEqual(vatPayments(data, "alfa"));
  expect(deadlinesOf({ ...data, invoices }, "beta")).toEqual(deadlinesOf(data, "beta"));
});

test("each payment leaves open what it does not pay", () => {
  const data = firmOn("2026-06-17");
  // Gives the open amount by period. The forms get ids of their own, as they share client and
  // date, and extra invoices go in front of the usual ones.
  const left = (forms: Partial<CashLedgerDocument>[], invoices: Snapshot["invoices"] = []) => {
    const cashLedgerDocuments = forms.map((form, index) => vatForm("alfa", "2026-06-09", { id: `f${index}`, ...form }));
    const archive = { ...data, cashLedgerDocuments, invoices: [...invoices, ...data.invoices] };
    return Object.fromEntries(
      deadlinesOf(archive, "alfa").flatMap(({ type, period, amount }) => (type === "f24" ? [[period, amount]] : [])),
    );
  };
  const of = (period: string, total = 132) => ({ rows: [f24Row(`iva ${period}`, total)], total });
  const all = { "2026-01": 132, "2026-02": 132, "2026-03": 132, "2026-04": 132, "2026-05": 132, "2026-06": 220 };
  const { "2026-03": _march, ...withoutMarch } = all;
  expect(left([])).toEqual(all);
  // The row says March and the description says May. The row decides, so March is settled and May
  // stays open.
  expect(left([{ ...of("2026-03"), description: "F24 IVA 2026-05" }])).toEqual(withoutMarch);
  // A part payment leaves the rest: 132 - 100 = 32.
  expect(left([of("2026-05", 100)])).toEqual({ ...all, "2026-05": 32 });
  // Money paid for December 2025 stays there. The surplus isn't spread over the open months of
  // 2026.
  expect(left([of("2025-12", 500)])).toEqual(all);
  // The late payment of another tax, with the same period and total.
  expect(left([{ rows: [f24Row("ritenute 2026-03", 132)], description: "F24 ravvedimento" }])).toEqual(all);
  // A purchase and a sale of March that arrive once it is paid.
  const ofMarch = data.invoices.find(({ id }) => id === "alfa-passiva-3")!;
  const purchase = { ...ofMarch, id: "late" };
  // The late purchase lowers March from 132 to 44, but 132 were paid. The 88 too much pass to
  // April, which drops to 132 - 88 = 44.
  expect(left([of("2026-03")], [purchase])).toEqual({ ...withoutMarch, "2026-04": 44 });
  const sale = { ...data.invoices.find(({ id }) => id === "alfa-attiva-3")!, id: "found" };
  // The late sale raises March to 352. With 132 paid, 220 are left.
  expect(left([of("2026-03")], [sale])).toEqual({ ...all, "2026-03": 220 });
});

test("a late document of a quarter does not reopen what is done for it", () => {
  const archive = keeping(firmOn("2026-04-30"));
  // The marker names the quarter by its last month although the day is 30 April. If the id
  // followed the latest document instead, the invoice of May would change it and the note would no
  // longer match.
  const note = { companyId: "beta", status: "chiusa", content: "[studio-deadline:registri-beta-2026-06]" };
  archive.change((draft) => void draft.professionalNotes.push(note as ProfessionalNote), undefined);
  const registers = () => deadlinesOf(archive.data, "beta").find(({ title }) => title === "Registri IVA 2026 Q2");
  expect(registers()?.status).toBe("ok");
  archive.change(
    (draft) => void draft.invoices.push(invoice({ companyId: "beta", issueDate: "2026-05-02" })),
    undefined,
  );
  expect(registers()?.status).toBe("ok");
});

test("the calendar of a year, for the client that all of it concerns", () => {
  const calendar = deadlinesOf(firmOn("2026-08-20"), "alfa").filter(({ source }) => source === "calendario");
  // Rows with ok are those that don't concern alfa. Dates on a weekend move on to Monday: 31 May
  // 2026 is a Sunday and becomes 1 June, 31 October a Saturday and becomes 2 November. The return
  // for the fourth quarter appears twice, once for 2025 and once for 2026.
  expect(calendar.map(({ dueDate, title, status }) => `${dueDate} ${title}: ${status}`)).toEqual([
    "2026-02-16 INPS contributi fissi 1 rata: ok",
    "2026-02-16 INAIL: autoliquidazione e premio: da_versare",
    "2026-03-02 LIPE 4 trimestre: attenzione",
    "2026-03-16 Certificazione Unica: attenzione",
    "2026-04-30 Dichiarazione IVA annuale: attenzione",
    "2026-05-18 INPS contributi fissi 2 rata: ok",
    "2026-06-01 LIPE 1 trimestre: attenzione",
    "2026-06-30 Saldo e primo acconto imposte: attenzione",
    "2026-06-30 IRPEF: saldo e primo acconto: ok",
    "2026-06-30 IRES: saldo e primo acconto: attenzione",
    "2026-06-30 IRAP: saldo e primo acconto: attenzione",
    "2026-07-16 Ritenute e contributi luglio 2026: da_versare",
    "2026-07-30 Saldo/acconto con maggiorazione: attenzione",
    "2026-08-20 Ritenute e contributi agosto 2026: da_versare",
    "2026-08-20 INPS contributi fissi 3 rata: ok",
    "2026-09-16 Ritenute e contributi settembre 2026: da_versare",
    "2026-09-30 LIPE 2 trimestre: attenzione",
    "2026-10-16 Ritenute e contributi ottobre 2026: da_versare",
    "2026-11-02 Dichiarazione Redditi/IRAP: attenzione",
    "2026-11-02 Modello 770: attenzione",
    "2026-11-16 Ritenute e contributi novembre 2026: da_versare",
    "2026-11-16 INPS contributi fissi 4 rata: ok",
    "2026-11-30 LIPE 3 trimestre: attenzione",
    "2026-11-30 Secondo acconto imposte: attenzione",
    "2026-12-16 Ritenute e contributi dicembre 2026: da_versare",
    "2027-03-01 LIPE 4 trimestre: attenzione",
  ]);
});

test("the fiscal profile says what concerns a client, and what is missing to tell", () => {
  const data = firmOn("2026-08-20");
  // Gives the kinds of deadline that share one verdict, without repeats and in alphabetical order,
  // so that a client's whole profile fits in one string.
  const judged = (client: string, applicability: FiscalDeadline["applicability"]) => {
    const deadlines = deadlinesOf(data, client).filter((deadline) => deadline.applicability === applicability);
    return [...new Set(deadlines.map(({ type }) => type))].sort().join(" ");
  };
  expect(judged("alfa", "non_applicabile")).toBe("inps irpef");
  expect(judged("beta", "non_applicabile")).toBe("770 cu ires ritenute");
  expect(judged("gamma", "non_applicabile")).toBe("770 cu irap ires ritenute");
  expect(judged("delta", "non_applicabile")).toBe("770 cu inail irap ires iva iva_annuale lipe registri ritenute");
  // The Gestione Separata knows no fixed instalments.
  const companies = data.companies.map((one) => ({ ...one, inpsManagement: "gestione_separata" as const }));
  expect(
    deadlinesOf({ ...data, companies }, "delta")
      .filter(({ type }) => type === "inps")
      .every(({ status }) => status === "ok"),
  ).toBe(true);
  expect(judged("beta", "da_verificare")).toBe("inail");
  // Epsilon's legal form isn't known. What depends on such data is marked as to be verified and
  // not left out, and the deadline itself says which detail is missing.
  expect(judged("epsilon", "da_verificare")).toBe("770 acconti_saldi cu inail inps irap ires irpef redditi ritenute");
  expect(deadlinesOf(data, "epsilon").find(({ type }) => type === "irpef")?.professionalNote).toBe(
    "Mancano dati per determinare l'applicabilita: forma giuridica.",
  );
});

test("a client who passes to the flat rate has still to settle and declare the year before", () => {
  const data = firmOn("2027-01-10");
  const earlierRegimes = [{ accountingRegime: "ordinaria" as const, until: "2027-01-01" }];
  const companies = data.companies.map((one) => ({ ...one, accountingRegime: "forfettario" as const, earlierRegimes }));
  // The first invoice under the flat rate. It must not bring a VAT deadline for January 2027,
  // while December, the last quarter and the yearly return still belong to the ordinary regime.
  const first = invoice({ companyId: "alfa", issueDate: "2027-01-05", year: 2027 });
  const invoices = [first, ...data.invoices];
  const open = deadlinesOf({ ...data, companies, invoices }, "alfa").filter(
    ({ type, applicability }) => ["iva", "lipe", "iva_annuale"].includes(type) && applicability === "applicabile",
  );
  // Dates are compared as text, which works because they begin with the year. The return is named
  // after the year in which it is filed, 2027, though it covers 2026.
  expect(open.filter(({ dueDate }) => dueDate >= "2027").map(({ type, period }) => `${type} ${period}`)).toEqual([
    "iva 2026-12",
    "lipe 2026-Q4",
    "iva_annuale 2027",
  ]);
});

test("who passes to the flat rate within a year still tells of the VAT until then", () => {
  const data = firmOn("2026-08-20");
  const earlierRegimes = [{ accountingRegime: "ordinaria" as const, until: "2026-05-10" }];
  const companies = data.companies.map((one) => ({ ...one, accountingRegime: "forfettario" as const, earlierRegimes }));
  const told = deadlinesOf({ ...data, companies }, "alfa").filter(
    ({ type, applicability }) => type === "lipe" && applicability === "applicabile",
  );
  // The change falls on 10 May, within the second quarter, so that quarter still has to be
  // reported and the third no longer does. The filter drops the quarters of 2025.
  expect(told.map(({ period }) => period).filter((period) => period >= "2026")).toEqual(["2026-Q1", "2026-Q2"]);
});

/**
 * Fills in what the sample clients leave open, so that most of their deadlines get a firm verdict.
 * Clients without an entry here keep their data.
 */
const profiles: Record<string, Partial<Company>> = {
  delta: { inpsManagement: "commercianti", legalForm: "ditta_individuale" },
  epsilon: {
    legalForm: "societa_capitali",
    withholdingAgent: false,
    hasEmployees: false,
    inpsManagement: "nessuna",
    irapSubject: true,
  },
};

/**
 * The profiles are laid over the companies last, so they also reach companies that a test passes
 * in itself.
 */
function openOn(day: string, client: string, parts: Partial<Snapshot> = {}): FiscalDeadline[] {
  const data = { ...firmOn(day), ...parts };
  const companies = data.companies.map((one) => ({ ...one, ...profiles[one.id] }));
  return deadlinesOf({ ...data, companies }, client).filter(isOpenDeadline);
}

test("what the law wants of five kinds of clients in the five weeks from a day on", () => {
  // The window runs from the day itself to 35 days later: from 10 June to 15 July, which leaves
  // the payments of 16 July out. Each entry gives month and day, kind and amount, with a question
  // mark where it is still unclear whether the deadline applies.
  const due = (day: string, client: string) =>
    openOn(day, client)
      .filter(({ type, dueDate }) => !["registri", "iva", "documenti"].includes(type) && dueDate >= day)
      .filter(({ dueDate }) => dueDate <= addDaysIso(day, 35))
      .map(({ dueDate, type, amount = "", applicability }) =>
        `${dueDate.slice(5)} ${type} ${amount}${applicability === "da_verificare" ? "?" : ""}`.trim(),
      )
      .sort();
  // A company with monthly VAT, a partnership with quarterly VAT, a trader under the flat rate, a craftsman with
  // quarterly VAT, and a company with employees.
  const clients = ["epsilon", "beta", "delta", "gamma", "alfa"];
  // Each row follows the order of the clients above, and an empty one means that nothing is due
  // within the window.
  const cases: Record<string, string[][]> = {
    // The withholdings and the VAT of May, and the income taxes at the end of the month.
    "2026-06-10": [
      ["06-16 f24 132", "06-30 acconti_saldi", "06-30 irap", "06-30 ires"],
      ["06-30 acconti_saldi", "06-30 irap", "06-30 irpef"],
      ["06-30 acconti_saldi", "06-30 irpef"],
      ["06-30 acconti_saldi", "06-30 irpef"],
      ["06-16 f24 132", "06-16 ritenute", "06-30 acconti_saldi", "06-30 irap", "06-30 ires"],
    ],
    // All that August brings is due on the 20th.
    "2026-08-20": [
      ["08-20 f24 132", "09-16 f24 132"],
      ["08-20 f24 399.96", "08-20 inps"],
      ["08-20 inps"],
      ["08-20 f24 399.96", "08-20 inps"],
      ["08-20 f24 132", "08-20 ritenute", "09-16 f24 132", "09-16 ritenute"],
    ],
    // 16 January is a Saturday.
    "2026-12-30": [["01-18 f24 132"], [], [], [], ["01-18 f24 132", "01-18 ritenute"]],
    // Nobody has a document of the new year yet. 28 February is a Sunday.
    "2027-02-10": [
      ["02-16 inail ?", "03-01 lipe"],
      ["02-16 inail ?", "02-16 inps", "03-01 lipe", "03-16 f24 399.96"],
      ["02-16 inail ?", "02-16 inps"],
      ["02-16 inail ?", "02-16 inps", "03-01 lipe", "03-16 f24 399.96"],
      ["02-16 inail", "02-16 ritenute", "03-01 lipe", "03-16 cu", "03-16 ritenute"],
    ],
  };
  for (const [day, expected] of Object.entries(cases)) {
    expect(
      clients.map((client) => due(day, client)),
      day,
    ).toEqual(expected);
  }
});

test("what is open depends on the day alone, and outlives the turn of the year", () => {
  const calendar = (...given: Parameters<typeof openOn>) =>
    openOn(...given).flatMap(({ source, id }) => (source === "calendario" ? id : []));
  const inJune = calendar("2026-06-10", "gamma");
  const early = { companyId: "gamma", type: "costo", date: "2027-01-05" } as ManagementItem;
  // A cost dated January 2027 is already in the books in June 2026. It must not pull the calendar
  // of the next year forward.
  expect(calendar("2026-06-10", "gamma", { costRevenueItems: [early] })).toEqual(inJune);

  const done = "inps-08-gamma-2026";
  const note = { companyId: "gamma", status: "chiusa", content: `[studio-deadline:${done}]` } as ProfessionalNote;
  const inFebruary = calendar("2027-02-10", "gamma", { professionalNotes: [note] });
  // All that was open in June is still open in February under the same id, apart from the one that
  // was closed. An id that changed with the year would lose its note.
  expect(inJune.filter((id) => !inFebruary.includes(id))).toEqual([done]);

  // Who came yesterday has no past here.
  const entered = {
    ...firmOn("2027-02-10").companies.find(({ id }) => id === "gamma")!,
    createdAt: "2027-02-09",
    clientSince: "",
  };
  const nothingYet = { invoices: [], companies: [entered] };
  expect(openOn("2027-02-10", "gamma", nothingYet)[0]?.dueDate).toBe("2027-02-16");
});

test("a deadline is done once its liquidation is closed or a closed note of the client names it", () => {
  const entered = [
    { id: "imu", companyId: "beta", status: "da_pagare", dueDate: "2026-06-16" } as ManualFiscalDeadline,
  ];
  const archive = keeping({ ...firmOn("2026-06-16"), manualFiscalDeadlines: entered });
  // Collects the ids of all that isn't ok, so that the lists before and after can be compared by
  // taking out what was done.
  const openOf = (client: string) =>
    deadlinesOf(archive.data, client).flatMap(({ id, status }) => (status === "ok" ? [] : id));
  const before = openOf("beta");
  // Beta works by the quarter, so asking for April produces the settlement of the second quarter.
  // Closing it settles the deadline that ends in 2026-06.
  archive.change(generateVatLiquidation, { period: "2026-04", companyId: "beta" }, partner);
  archive.change((draft) => {
    draft.vatLiquidations[0]!.status = "chiusa";
    const note = { companyId: "beta", status: "chiusa", content: "Fatto [studio-deadline:lipe-q1-beta-2026-Q1]" };
    // Two of the four notes must have no effect: this one belongs to another client, and the next
    // is still open. The last shows that a marker also works for a deadline entered by hand.
    const ofAnother = { ...note, companyId: "alfa", content: "[studio-deadline:lipe-q2-beta-2026-Q2]" };
    const stillOpen = { ...note, status: "aperta", content: "[studio-deadline:lipe-q3-beta-2026-Q3]" };
    const onEntered = { ...note, content: "Versata [studio-deadline:imu]" };
    draft.professionalNotes.push(...([note, ofAnother, stillOpen, onEntered] as ProfessionalNote[]));
  }, undefined);
  const done = ["iva-beta-2026-06", "lipe-q1-beta-2026-Q1", "imu"];
  expect(openOf("beta")).toEqual(before.filter((id) => !done.includes(id)));
});

test("a deadline entered by hand stays with its client and keeps the day on which it was done", async () => {
  const app = application(firmOn("2026-06-01"));
  const entered = {
    type: "tributi_locali",
    title: " IMU ",
    period: "",
    dueDate: "2026-06-16",
    amount: 100.005,
    status: "completata",
    detail: "Prima rata",
    actionView: "cash",
    requestedRole: "contabile",
  } as const;
  // A day that doesn't exist, such as 31 February, is refused with the same message as a missing
  // one.
  await expect(app.command("partner", "studio.upsertDeadline", { ...entered, dueDate: "2026-02-31" })).rejects.toThrow(
    "Titolo, dettaglio e data di scadenza sono obbligatori.",
  );
  for (const [field, value] of [
    ["type", 7],
    ["type", "svago"],
    ["status", "boh"],
    ["amount", "cento"],
    ["period", {}],
  ]) {
    const wrong = { ...entered, [field as string]: value };
    await expect(app.command("partner", "studio.upsertDeadline", wrong), String(field)).rejects.toThrow();
  }
  // None of the refused entries may have been stored, not even in part.
  expect(app.data.manualFiscalDeadlines).toEqual([]);

  const { id } = await app.command("partner", "studio.upsertDeadline", { ...entered, companyId: "beta" });
  // The update leaves out the client and must not detach the deadline from beta. The empty period
  // is filled from the due date as 2026-06, and 100.005 is rounded to 100.01.
  const changed = await app.command("partner", "studio.upsertDeadline", { ...entered, id, title: "IMU, prima rata" });
  expect(changed).toMatchObject({
    id,
    companyId: "beta",
    title: "IMU, prima rata",
    period: "2026-06",
    amount: 100.01,
    completedAt: "2026-06-01T08:00:00.000Z",
  });
  const reopened = await app.command("assistant", "studio.updateDeadlineStatus", {
    deadlineId: id,
    status: "da_verificare",
  });
  // Reopening removes the day of completion altogether. If it stayed, an open deadline would still
  // carry the date on which it was done.
  expect(reopened).not.toHaveProperty("completedAt");
  const listed = (await app.ask("partner", "studio.deadlines")).filter(({ source }) => source === "manuale");
  expect(listed).toMatchObject([
    { id, companyName: "Beta S.n.c.", professionalNote: "Azione richiesta a: contabile." },
  ]);

  // This id belongs to the calculated calendar, which has no stored entry to change. Such
  // deadlines are settled through a note.
  await expect(
    app.command("partner", "studio.updateDeadlineStatus", { deadlineId: "cu-beta-2026", status: "completata" }),
  ).rejects.toThrow("Scadenza manuale non trovata o non modificabile.");
  await expect(
    app.command("manager", "studio.updateDeadlineStatus", { deadlineId: id, status: "ok" }),
  ).rejects.toThrow();
});

test("what was closed in December can be opened again after New Year", () => {
  const closed = { status: "chiusa", title: "Completata scadenza", content: "[studio-deadline:lipe-q3-alfa-2026-Q3]" };
  const note = { id: "n1", companyId: "alfa", createdAt: "2026-12-14T09:00:00Z", ...closed } as ProfessionalNote;
  const statusOn = (day: string) => {
    const deadlines = deadlinesOf({ ...firmOn(day), professionalNotes: [note] }, "alfa");
    return deadlines.find(({ id }) => id === "lipe-q3-alfa-2026-Q3")?.status;
  };
  // The third quarter's report was due on 30 November. Once closed it stays listed over the turn
  // of the year, so that it can be found and opened again, and by May it has left the list.
  expect([statusOn("2026-12-30"), statusOn("2027-01-04"), statusOn("2027-05-04")]).toEqual(["ok", "ok", undefined]);
});
