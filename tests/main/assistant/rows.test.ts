/*
 * Checks how answerQuery and the helpers beside it turn an archive into rows and Italian sentences
 * about taxes, invoices, payments, closings and requests. A case builds a snapshot with firmOn,
 * which also sets today's date, puts in invoices, forms or movements, makes a context of it and
 * matches the text. Where something has to be paid first, the snapshot goes through keeping and
 * settleInvoice, and the context must be made of archive.data afterwards. Amounts have a
 * non-breaking space before the euro sign, so the cases replace it or match it with \s.
 */
import { expect, test, vi } from "vitest";
import { settleInvoice } from "../../../main/services/accounting/payments";
import { answerQuery } from "../../../main/services/assistant/answering";
import { allSections } from "../../../main/services/assistant/knowledge/guidance";
import { billedFee, ever, type Kind, type Query } from "../../../main/services/assistant/query";
import { foundByCheck } from "../../../main/services/assistant/rows/flaws";
import { taxRows } from "../../../main/services/assistant/rows/taxes";
import { lastDay } from "../../../main/services/assistant/writer/last-day";
import { movedDay } from "../../../main/services/assistant/writer/moved-day";
import { stampDuty } from "../../../main/services/assistant/writer/stamp-duty";
import { codeOf, taxCodes } from "../../../main/services/assistant/writer/tax-codes";
import { invoicesToSend } from "../../../main/services/assistant/writer/to-send";
import type { CashLedgerDocument, Invoice, Snapshot } from "../../../shared/contracts";
import { addDaysIso } from "../../../shared/dates";
import { contextOf } from "../../support/assistant";
import { invoice, keeping } from "../../support/books";
import { f24Row } from "../../support/f24";
import { firmOn, partner } from "../../support/firm";

/**
 * An unpaid F24 of 1,500 € that was due on 4 May. parts comes last and replaces whole fields: who
 * gives a total without amount or rows keeps the 1,500 € of those, and who gives rows alone keeps
 * the total. Cases about a certain tax need rows that fit.
 */
const form = (id: string, parts: Partial<CashLedgerDocument>) =>
  ({
    ...{ id, companyId: "alfa", type: "f24", direction: "uscita", date: "2026-05-04", dueDate: "2026-05-04" },
    ...{ description: "Tributo comunale", total: 1500, amount: 1500, paymentStatus: "non_pagato" },
    ...{ rows: [f24Row("altro", 1500)], risk: { level: "verde", reasons: [], message: "" }, ...parts },
  }) as CashLedgerDocument;

/**
 * The firm's own invoices and movements stay in, only the forms are replaced; other taxes may
 * therefore stand beside those of the form, and a case has to pick out its own.
 */
const having = (...cashLedgerDocuments: CashLedgerDocument[]) =>
  contextOf({ ...firmOn("2026-05-15"), cashLedgerDocuments } as Snapshot, "partner", "alfa");

test("an F24 that was entered by hand is owed until it is paid", () => {
  // The form is looked up by its id among whatever else is owed. Due on 4 May and seen on 15 May
  // it is both open and late: the second state is added and doesn't replace the first.
  const [byHand] = taxRows(having(form("open", {}))).filter(({ id }) => id === "open");
  expect(byHand).toMatchObject({ left: 1500, dueDate: "2026-05-04", kind: ["f24"], states: ["open", "late"] });
  const paid = form("paid", { paymentStatus: "pagato", paidAt: "2026-05-04" });
  expect(taxRows(having(paid)).some(({ id }) => id === "paid")).toBe(false);
});

test("what wages owe is paid in one, but each part answers for itself", () => {
  // Positive amounts become debits, negative ones credits, and both sides come to 2,530: 1,580 +
  // 950 against 1,300 + 280 + 950. The 950 on 270.001 is what the answers tell as INPS, the 280 on
  // 260.010 what they tell as withheld.
  const amounts = { "650.001": 1580, "650.002": 950, "280.001": -1300, "260.010": -280, "270.001": -950 };
  const lines = Object.entries(amounts).map(([accountCode, amount]) => {
    return { id: accountCode, accountCode, debit: Math.max(0, amount), credit: Math.max(0, -amount) };
  });
  const movements = [{ id: "wages", companyId: "alfa", date: "2026-04-27", description: "Paghe di aprile", lines }];
  const context = contextOf({ ...firmOn("2026-05-15"), movements } as unknown as Snapshot, "partner", "alfa");
  const told = (query: Partial<Query>) =>
    answerQuery({ rows: ["taxes"], state: "open", ask: "amount", ...query }, context).text.replaceAll("\u00a0", " ");
  expect(told({ only: { kind: ["inps"], matter: ["dipendenti"] } })).toMatch(/: 950,00 € \(1 versamento\)/);
  expect(told({ only: { kind: ["ritenute"], matter: ["dipendenti"] } })).toMatch(/: 280,00 € \(1 versamento\)/);
  expect(told({ only: { kind: ["ritenute"], party: ["lawyer"] } })).not.toMatch(/280,00/);
  // "Quanto verso per i dipendenti?"
  expect(told({ rows: ["purchases"], only: { matter: ["dipendenti"] } })).toMatch(/: 1\.230,00 € \(2 versamenti\)/);
});

test("beside what documents have earned in a year stands its balance, as long as something isn't posted", () => {
  // Reads wages, which is declared further down; that works because told is called only after
  // wages has its value. The items it gets are the only documents, and the movement of the wages
  // is the only posting.
  const told = (...costRevenueItems: object[]) => {
    const data = {
      ...firmOn("2026-05-15"),
      invoices: [],
      cashLedgerDocuments: [],
      movements: [wages],
      costRevenueItems,
    };
    const context = contextOf(data as unknown as Snapshot, "partner", "alfa");
    return answerQuery({ rows: ["result"], ask: "amount" }, context).text.replaceAll("\u00a0", " ");
  };
  const line = (accountCode: string, debit: number, credit: number) => ({
    id: accountCode,
    accountCode,
    debit,
    credit,
  });
  const wages = {
    ...{ id: "wages", companyId: "alfa", date: "2026-04-27", description: "Stipendi di aprile", origin: "manuale" },
    lines: [line("650.001", 1300, 0), line("280.001", 0, 1300)],
  };
  const item = { id: "fair", companyId: "alfa", date: "2026-04-30", type: "costo", description: "Fiera", amount: 200 };
  // The fair of 200 € isn't in the movement. By the documents the result is -1,300 - 200 = -1,500
  // €, by the postings -1,300 €, and because the two differ the second is added. Without the item
  // they agree, and the $ of the pattern below makes sure that nothing follows.
  expect(told(item)).toMatch(
    /: -1\.500,00 €.*\nIl bilancio del 2026, fatto dalla sola prima nota, chiude a -1\.300,00 €\./,
  );
  expect(told()).toMatch(/: -1\.300,00 € \(ricavi 0,00 €, costi 1\.300,00 €\)\.$/);
});

test("what was paid of VAT in a year has December's advance with it, and no other tax of the same form", () => {
  // One form carries two taxes, 900 + 600 = 1,500 €. Asked for VAT the answer has to take the row
  // and not the form, or 1,500 € would be told. The advance counts for the year in which it fell
  // due, which is why 29 December is within 2025.
  const advance = form("advance", {
    ...{ date: "2025-12-29", dueDate: "2025-12-29", paidAt: "2025-12-29", paymentStatus: "pagato" },
    rows: [f24Row("iva 2025-12", 900), f24Row("ritenute 2025-11", 600)],
  });
  const { text } = answerQuery(
    {
      rows: ["taxes"],
      state: "paid",
      ask: "amount",
      only: { kind: ["iva"] },
      time: { by: "due", periods: [{ from: "2025-01-01", to: "2025-12-31" }] },
    },
    having(advance),
  );
  expect(text.replaceAll("\u00a0", " ")).toMatch(/^Pagamenti, IVA, .*2025: 900,00 € \(1 pagamento\)/);
});

test("INPS that the calendar doesn't have any more is paid as its form says", () => {
  const paidOn = { date: "2025-08-20", dueDate: "2025-08-20", paidAt: "2025-08-20", paymentStatus: "pagato" } as const;
  const inps = form("inps", { ...paidOn, total: 1130, description: "INPS", rows: [f24Row("inps-08 2025", 1130)] });
  // Both months are asked for the same kind of tax, by the day on which it falls due. The form was
  // due and paid on 20 August, so it answers for August; a yes for May would mean that the kind
  // alone had been matched.
  const told = (month: string) => {
    const time = { by: "due" as const, periods: [{ from: `${month}-01`, to: `${month}-31` }] };
    const only = { kind: ["inps" as const] };
    const { text } = answerQuery({ rows: ["taxes"], state: "paid", ask: "whether", only, time }, having(inps));
    return text.replaceAll("\u00a0", " ");
  };
  expect(told("2025-08")).toMatch(/^Sì\. F24: INPS, .*1\.130,00 €: pagati il 20\/08\/2025/);
  expect(told("2025-05")).not.toMatch(/^Sì/);
});

test("what no calendar asks for is paid as its forms say, instalment by instalment", () => {
  const part = (number: number, day: string) => {
    const paidOn = { date: day, dueDate: day, paidAt: day, paymentStatus: "pagato" } as const;
    // With no rows the description is all that tells what was paid and which instalment it is. The
    // day serves as id, so two parts need two days.
    return form(day, { ...paidOn, total: 310, description: `Avviso bonario rata ${number} di 12`, rows: [] });
  };
  // Instalment 10 is there beside 1 so that a search for rata 1 can't be content with the first
  // digit. The third form is paid as well but speaks of something else: the total has to be 2 ×
  // 310 = 620 €, without its 1,500 €.
  const context = having(part(1, "2025-12-01"), part(10, "2026-03-02"), form("other", { paymentStatus: "pagato" }));
  const told = (instalment?: number) => {
    const only = { matter: ["avviso bonario"], ...(instalment && { instalment }) };
    return answerQuery({ rows: ["taxes"], state: "paid", ask: "whether", only }, context).text.replaceAll(
      "\u00a0",
      " ",
    );
  };
  expect(told()).toMatch(/^Sì\. .*: 620,00 € \(2 pagamenti\)/);
  expect(told(1)).toMatch(/^Sì\. .*rata 1 di 12, .*pagati il 01\/12\/2025\.$/);
  expect(told(2)).toMatch(/^Nessun F24 pagato risulta come rata 2\./);
});

test("whoever asks whether he has paid the advance of December hears that it is late", () => {
  const sale = (issueDate: string) =>
    invoice({
      id: issueDate,
      issueDate,
      lines: [{ id: "l1", description: "Merce", quantity: 1, unitPrice: 1000, vatRate: 22 }],
    });
  const asked = (day: string, ...cashLedgerDocuments: CashLedgerDocument[]) => {
    // The advance of 2026 comes from the sale of December 2025. That of December 2026 belongs to
    // the same month but leaves the 193.60 € as they are.
    const data = { ...firmOn(day), invoices: [sale("2025-12-10"), sale("2026-12-10")], cashLedgerDocuments };
    const only = { kind: ["iva" as const], matter: ["acconto"] };
    const { text, isEmpty } = answerQuery(
      { rows: ["taxes"], state: "paid", ask: "whether", only },
      contextOf(data as Snapshot, "partner", "alfa"),
    );
    return [text.replaceAll("\u00a0", " "), isEmpty];
  };
  // 27 December 2026 is a Sunday, hence the 28th; on 5 January that is 8 days ago. Whether today
  // lies before or after it turns the calm answer into the late one. The second value is isEmpty:
  // a tax that isn't paid yet is still an answer, so it stays false.
  expect(asked("2026-12-20")).toEqual([
    "Non ancora, ma niente è scaduto. Acconto IVA dicembre 2026: da versare 193,60 €, entro il 28/12/2026.",
    false,
  ]);
  expect(asked("2027-01-05")).toEqual([
    "Non ancora. Acconto IVA dicembre 2026: da versare 193,60 €, scadenza 28/12/2026, in ritardo di 8 giorni.",
    false,
  ]);
  const paidOn = { date: "2026-12-17", dueDate: "2026-12-17", paidAt: "2026-12-17", paymentStatus: "pagato" } as const;
  const paid = form("advance", { ...paidOn, total: 193.6, rows: [f24Row("iva 2026-12", 193.6)] });
  expect(asked("2026-12-18", paid)[0]).toMatch(/^Sì\. Acconto IVA dicembre 2026: versati 193,60 € il 17\/12\/2026/);
  // "E il resto quando l'ho pagato?"
  const time: Query["time"] = { by: "taxPeriod", periods: [{ from: "2026-12-01", to: "2026-12-31" }] };
  const data = { ...firmOn("2027-02-05"), invoices: [sale("2026-12-10")], cashLedgerDocuments: [paid] };
  // Of December's 220 € the advance has paid 193.60 €, so 26.40 € are left. The advance is of the
  // same tax and the same month, and must not be taken for the payment of this rest.
  const rest: Query = { rows: ["taxes"], state: "paid", ask: "when", only: { kind: ["iva"] }, time };
  expect(answerQuery(rest, contextOf(data as Snapshot, "partner", "alfa")).text).toMatch(/^Non ancora: IVA dicembre/);
});

test("what was due for a month and is paid is told so, not as nothing", () => {
  const sale = invoice({
    issueDate: "2026-03-10",
    lines: [{ id: "l1", description: "Merce", quantity: 1, unitPrice: 1000, vatRate: 22 }],
  });
  const paidForm = form("march", {
    ...{ date: "2026-04-16", dueDate: "2026-04-16", paidAt: "2026-04-16", paymentStatus: "pagato" },
    ...{ total: 220, amount: 220, rows: [f24Row("iva 2026-03", 220)] },
  });
  // Asked is what is open, and the form has settled the whole 220 €. An empty list would sound as
  // if no VAT had been due for March, so the payment is told as already made.
  const data = { ...firmOn("2026-05-15"), invoices: [sale], cashLedgerDocuments: [paidForm] } as unknown as Snapshot;
  const time = { by: "taxPeriod" as const, periods: [{ from: "2026-03-01", to: "2026-03-31" }] };
  const { text } = answerQuery(
    { rows: ["taxes"], state: "open", ask: "amount", only: { kind: ["iva"] }, time },
    contextOf(data, "partner", "alfa"),
  );
  expect(text.replaceAll("\u00a0", " ")).toBe("Già versato: IVA marzo 2026: versati 220,00 € il 16/04/2026.");
});

test.each<[ask: Query["ask"], state: Query["state"], told: RegExp]>([
  ["when", "paid", /^In parte il 16\/04\/2026: IVA marzo 2026: versati 100,00 € .*, da versare 120,00 €/],
  ["whether", "paid", /^Solo in parte\. IVA marzo 2026/],
  ["amount", "inPart", /^Versato in parte, resta da versare, IVA, .*: 120,00 €/],
])("a part payment is one: %s, %s", (ask, state, told) => {
  const sale = invoice({
    issueDate: "2026-03-10",
    lines: [{ id: "l1", description: "Merce", quantity: 1, unitPrice: 1000, vatRate: 22 }],
  });
  // 100 of 220 € are paid, so 120 € are left. The three questions each need their own wording:
  // when has a day and a rest, whether is neither yes nor no, and how much is the rest alone.
  const part = form("march", {
    ...{ date: "2026-04-16", dueDate: "2026-04-16", paidAt: "2026-04-16", paymentStatus: "pagato" },
    ...{ total: 100, amount: 100, rows: [f24Row("iva 2026-03", 100)] },
  });
  const data = { ...firmOn("2026-05-15"), invoices: [sale], cashLedgerDocuments: [part] } as unknown as Snapshot;
  const time = { by: "taxPeriod" as const, periods: [{ from: "2026-03-01", to: "2026-03-31" }] };
  const { text } = answerQuery(
    { rows: ["taxes"], state, ask, only: { kind: ["iva"] }, time },
    contextOf(data, "partner", "alfa"),
  );
  expect(text.replaceAll("\u00a0", " ")).toMatch(told);
});

test.each([
  // Of the 16ths ahead, that of May 2026 is a Saturday, that of January 2027 as well.
  ["2026-05-04", "il 16/05/2026 è sabato, quindi si versa entro il 18/05/2026."],
  ["2026-12-20", "il 16/01/2027 è sabato, quindi si versa entro il 18/01/2027."],
])("on %s: why a tax isn't due on the 16th", (day, told) => {
  expect(movedDay(contextOf(firmOn(day), "partner", "alfa"))).toBe(told);
});

// Days are simply counted: 20 November + 12 is 2 December, and 20 October + 12 is 1 November, a
// Sunday, which stays as it is. A 16th does move when it falls on a Saturday. The second term is
// told in the past because today is 25 November 2026, and a text that names no term gives
// undefined.
test.each([
  ["Entro 12 giorni dalla consegna.", "2026-11-20", "Dal 20/11/2026 hai tempo fino al 02/12/2026."],
  ["Entro 12 giorni dalla consegna.", "2026-10-20", "Dal 20/10/2026 il termine era il 01/11/2026."],
  // The 16th of January is a Saturday, what is due in August has until the 20th.
  ["Lo versi entro il 16 del mese dopo.", "2026-12-31", "Dal 31/12/2026 hai tempo fino al 18/01/2027."],
  ["Lo versi entro il 16 del mese dopo.", "2027-07-05", "Dal 05/07/2027 hai tempo fino al 20/08/2027."],
  ["Lo versi quando vuoi.", "2026-11-20", undefined],
])("%s After %s that is a day", (text, day, told) => {
  // Called only to set today's date; the snapshot it returns isn't needed, since lastDay takes a
  // text and a day and no context.
  firmOn("2026-11-25");
  expect(lastDay(text, day)).toBe(told);
});

// In May the 6 € of the first quarter aren't asked for by themselves but go with the 4 € of the
// second, 10 € by 30 November. On 20 January only the 6 € of the fourth quarter are ahead, and as
// 28 February 2027 is a Sunday their day is 1 March. A company with nothing to pay gets undefined
// and no sentence.
test.each([
  [
    "2026-05-15",
    "delta",
    "Bolli sulle fatture: 10,00 € entro il 30/11/2026; 1° trimestre 2026 6,00 €, 2° trimestre 2026 4,00 €.",
  ],
  // That of the last quarter is paid at the end of February.
  ["2027-01-20", "delta", "Bolli sulle fatture: 6,00 € entro il 01/03/2027; 4° trimestre 2026 6,00 €."],
  ["2027-01-20", "alfa", undefined],
])("on %s: the stamp duty of %s", (day, companyId, told) => {
  expect(stampDuty(contextOf(firmOn(day), "partner", companyId))?.replaceAll("\u00a0", " ")).toBe(told);
});

test("the advance of December is known before, and owed only by who asks for it or for its time", () => {
  // VAT of December 2025: 220; 88 % of it are 193.60.
  const sale = invoice({
    issueDate: "2025-12-10",
    lines: [{ id: "l1", description: "Merce", quantity: 1, unitPrice: 1000, vatRate: 22 }],
  });
  const data = { ...firmOn("2026-11-20"), invoices: [sale], cashLedgerDocuments: [] } as unknown as Snapshot;
  // Neither a state nor a period is set here, so a call shows what its own parts bring in: a time
  // in December or the matter acconto brings the advance, a bare question doesn't.
  const asked = (more: Partial<Query>) => {
    const query = { rows: ["taxes" as const], ask: "amount" as const, ...more };
    return answerQuery(query, contextOf(data, "partner", "alfa")).text.replaceAll("\u00a0", " ");
  };
  const december = { by: "due" as const, periods: [{ from: "2026-12-01", to: "2026-12-31" }] };
  const line = "Acconto IVA dicembre 2026: da versare 193,60 €, entro il 28/12/2026";
  expect(asked({ time: december })).toContain(line);
  expect(asked({ only: { kind: ["iva"], matter: ["acconto"] } })).toContain(line);
  expect(asked({})).not.toContain("Acconto IVA");
  // It is a part of December's VAT, which is due in January.
  const whole = { by: "taxPeriod" as const, periods: december.periods };
  // The day that is told is that of the whole month's VAT, and the advance is mentioned after it.
  // 16 January 2027 is a Saturday, hence the 18th.
  expect(asked({ state: "open", ask: "when", only: { kind: ["iva"] }, time: whole })).toMatch(
    /^18\/01\/2027\..*193,60 €/,
  );
  const january = { by: "taxPeriod" as const, periods: [{ from: "2027-01-01", to: "2027-01-31" }] };
  expect(asked({ state: "open", ask: "when", only: { kind: ["iva"] }, time: january })).toMatch(/^16\/02\/2027/);
});

test("of VAT periods to come the day is told, and of a year the one that is still to be paid", () => {
  const sale = (issueDate: string) =>
    invoice({
      ...{ id: issueDate, issueDate },
      lines: [{ id: "l1", description: "Merce", quantity: 1, unitPrice: 1000, vatRate: 22 }],
    });
  const paidForm = form("october", {
    ...{ date: "2025-11-17", dueDate: "2025-11-17", paidAt: "2025-11-17", paymentStatus: "pagato" },
    ...{ total: 220, amount: 220, rows: [f24Row("iva 2025-10", 220)] },
  });
  // October is paid in full with its 220 €, December isn't. Asked for the year 2025 as a whole,
  // the answer must pass over October and give the day of December, 16 January 2026.
  const invoices = [sale("2025-10-10"), sale("2025-12-10")];
  const data = { ...firmOn("2026-01-10"), invoices, cashLedgerDocuments: [paidForm] } as unknown as Snapshot;
  const asked = (more: Partial<Query>) => {
    // The state open stands before more, so that the question about the LIPE can take it away with
    // undefined. The end of February 2026 is a Saturday, which makes that day 2 March.
    const query: Query = { rows: ["taxes"], state: "open", ask: "amount", ...more };
    return answerQuery(query, contextOf(data, "partner", "alfa")).text.replaceAll("\u00a0", " ");
  };
  const untilMay = { by: "due" as const, periods: [{ from: "2026-01-10", to: "2026-05-31" }] };
  // April's VAT can't be known on 10 January, so its row gives the day without an amount; it is
  // the 18th because 16 May is a Saturday. The bare question below must not show it.
  expect(asked({ time: untilMay })).toContain("\n- IVA aprile 2026: importo non noto, entro il 18/05/2026");
  expect(asked({})).not.toContain("IVA aprile 2026");
  const lastYear = { by: "taxPeriod" as const, periods: [{ from: "2025-01-01", to: "2025-12-31" }] };
  expect(asked({ ask: "when", only: { kind: ["iva"] }, time: lastYear })).toMatch(/^16\/01\/2026: IVA dicembre 2025/);
  // "E la LIPE?" has no amount, but a day; "quindi non devo pagare niente?" isn't answered by a bare yes.
  expect(asked({ state: undefined, only: { kind: ["lipe"] } })).toMatch(/^02\/03\/2026/);
  expect(asked({ ask: "whether", time: untilMay })).toMatch(/^C'è ancora da versare\. /);
});

test("what was withheld from several is owed in one, of one of them it is his part", () => {
  const firm = firmOn("2026-05-15");
  const { accountingMovementId } = soldByAlfa(firm);
  // 20 % of the taxable amount is withheld, so the supplier is owed 80 %: of 1,000 € he gets 800,
  // and 200 go to the State. The movement's id is borrowed from the firm's books to have the bill
  // count as posted.
  const bill = (customerId: string, taxable: number) =>
    invoice({
      ...{ id: customerId, cycle: "passiva", customerId, supplierName: customerId, issueDate: "2026-04-10" },
      ...{ imponibile: taxable, imposta: 0, totale: taxable, amountDue: taxable * 0.8, accountingMovementId },
      withholding: { type: "RT01", taxableAmount: taxable, rate: 20, amount: taxable * 0.2, paymentReason: "A" },
    });
  const unpaid = { ...bill("geometra", 900), id: "unpaid", number: "9", issueDate: "2026-05-08" };
  const archive = keeping({ ...firm, invoices: [bill("notaio", 1000), bill("geometra", 500), unpaid] });
  // What is withheld becomes a debt when the bill is paid, not when it is dated: with 800 and 400
  // € paid on 4 May, 200 + 100 = 300 € are owed, while the 180 € on the bill of 900 € wait.
  for (const [invoiceId, amount] of [["notaio", 800] as const, ["geometra", 400] as const])
    archive.change(settleInvoice, { invoiceId, date: "2026-05-04", amount, accountCode: "100.001" }, partner);
  // more replaces whole fields, so a case that gives its own only drops kind and party with it.
  // The context is made anew on each call, because further down the last bill is paid and the
  // clock is moved.
  const told = (party?: string[], more: Partial<Query> = {}) => {
    const query: Query = {
      rows: ["taxes"],
      state: "open",
      ask: "amount",
      only: { kind: ["ritenute"], party },
      ...more,
    };
    return answerQuery(query, contextOf(archive.data, "partner", "alfa")).text.replaceAll("\u00a0", " ");
  };
  expect(told()).toMatch(/almeno 300,00 €/);
  expect(told(["geometra"])).toMatch(/geometra, .*: 100,00 € \(1 versamento\)/);
  // Once his other bill is paid, more is owed; who asks for that on the last one means no other.
  expect(told(["geometra"])).toMatch(/se la paghi in .*: ritenuta di 180,00 € su .* 9\/2026/);
  expect(told(["notaio"])).not.toMatch(/se la paghi/);
  expect(told(["geometra"], { first: { which: "last", of: "date" } })).toMatch(/geometra.*: 180,00 € \(1 /);
  // "Su che fattura?"
  expect(told(undefined, { ask: "why" })).toMatch(/200,00 € trattenuti a notaio \(\w+ 1\/2026 del 10\/04\/2026\)/);
  // Of a year it is that on its bills, though one isn't paid yet.
  const ofYear: Query["time"] = { periods: [{ from: "2026-01-01", to: "2026-12-31" }], by: "own" };
  expect(told(["geometra"], { state: undefined, time: ofYear })).toMatch(/: 280,00 € \(2 /);
  // "È versata la ritenuta sulla sua fattura di aprile?" It was withheld in May; in March there was none of his.
  const paidOf = (month: string): Partial<Query> => ({
    ...{ state: "paid", ask: "whether" },
    time: { periods: [{ from: `2026-${month}-01`, to: `2026-${month}-30` }], by: "taxPeriod" },
  });
  expect(told(["geometra"], paidOf("04"))).toMatch(/^Non ancora, .* 100,00 €/);
  expect(told(["geometra"], { state: "paid" })).not.toMatch(/^Pagamenti/);
  // March has neither a bill nor a withholding of his. That is said first, and what other periods
  // have comes after it, so that their amount isn't taken for March's.
  expect(told(["geometra"], paidOf("03"))).toMatch(/^Nel periodo .*: nulla\. Di altri periodi: Ritenute /);
  expect(told(undefined, { only: { kind: ["ritenute"], document: ["notaio"] } })).toMatch(/notaio: .*200,00 €/);
  // "A chi deve fare la CU?" The months to come have nobody behind them.
  const names = /^notaio e geometra\.\n.* 2026: 300,00 € \(2 pagamenti\)/;
  expect(told(undefined, { state: undefined, ask: ["party"] })).toMatch(names);
  // Only the clock moves, the archive stays as it is. In May 2027 the question means 2027, where
  // nothing was withheld; in March 2027 the CU is the one for 2026, so both names come back. The
  // clock stays in March 2027 for the rest of the test.
  vi.setSystemTime("2027-05-10");
  expect(told(undefined, { state: undefined, ask: ["party"] })).toMatch(/ 2027: nessuno, non risulta nulla/);
  vi.setSystemTime("2027-03-10");
  expect(told(undefined, { only: { kind: ["cu"] }, per: "party" })).toMatch(names);
  // What was withheld in May may be on a bill of April, and in September nothing was.
  archive.change(
    settleInvoice,
    { invoiceId: "unpaid", date: "2026-06-03", amount: 720, accountCode: "100.001" },
    partner,
  );
  // Two readings of May: withheld in May were the 100 € on the bill of April; with billedFee as
  // matter the month is that of the bill, and it is the 180 € of 8 May, withheld on 3 June.
  expect(told(["geometra"], paidOf("05"))).toMatch(/^Non ancora.* 100,00 €/);
  const ofBill = { kind: ["ritenute" as const], matter: [billedFee], party: ["geometra"] };
  expect(told(undefined, { ...paidOf("05"), only: ofBill })).toMatch(/^Non ancora.* 180,00 €/);
  expect(told(["geometra"], paidOf("09"))).toMatch(/^Nel periodo .*: nulla\./);
  // What was to be paid in May is none that was withheld then.
  const inMay: Query["time"] = { ...paidOf("05").time!, by: "due" };
  expect(told(["geometra"], { ...paidOf("05"), time: inMay })).toMatch(/^Nel periodo .*: nulla\. .*in maggio/);
});

test("a form may name the month in which it was withheld, and not the one in which that is due", () => {
  const firm = firmOn("2026-06-20");
  const { accountingMovementId } = soldByAlfa(firm);
  const fee = invoice({
    ...{ id: "fee", cycle: "passiva", customerId: "notaio", supplierName: "notaio", issueDate: "2026-04-10" },
    ...{ imponibile: 1000, imposta: 0, totale: 1000, amountDue: 800, accountingMovementId },
    withholding: { type: "RT01", taxableAmount: 1000, rate: 20, amount: 200, paymentReason: "A" },
  });
  // Without employees no withholding from wages gets into May, so the 200 € of the form meet only
  // the 200 € of the fee.
  const companies = firm.companies.map((one) => ({ ...one, hasEmployees: false }));
  const paidOn = { date: "2026-06-16", paidAt: "2026-06-16", paymentStatus: "pagato" } as const;
  // The due date stays 4 May, as form sets it, and yet the payment of 16 June is told as in time:
  // the term is that of the tax, which follows the month in which the fee was paid, and not the
  // one on the form.
  const withheld = form("withheld", { ...paidOn, total: 200, rows: [f24Row("ritenute 2026-05", 200)] });
  const archive = keeping({ ...firm, companies, invoices: [fee], cashLedgerDocuments: [withheld] });
  archive.change(settleInvoice, { invoiceId: "fee", date: "2026-05-04", amount: 800, accountCode: "100.001" }, partner);
  const query: Query = {
    rows: ["taxes"],
    state: "paid",
    ask: "whether",
    only: { kind: ["ritenute"], party: ["notaio"] },
  };
  expect(answerQuery(query, contextOf(archive.data, "partner", "alfa")).text.replaceAll("\u00a0", " ")).toMatch(
    /^Sì\. .*trattenute in maggio 2026.* 200,00 € il 16\/06\/2026, entro la scadenza/,
  );
});

test("a form is called by the month in which it is paid", () => {
  const paidOn = { date: "2026-05-14", dueDate: "2026-05-18", paidAt: "2026-05-14", paymentStatus: "pagato" } as const;
  const vat = form("vat", { ...paidOn, total: 132, rows: [f24Row("iva 2026-04", 132)] });
  const time = { by: "taxPeriod" as const, periods: [{ from: "2026-05-01", to: "2026-05-31" }] };
  // The form pays April's VAT in May. The kind f24 means the form and not one tax, so asked for
  // May it has to be found by its payment, though the period of its row is April.
  const query: Query = { rows: ["taxes"], state: "paid", ask: "whether", only: { kind: ["f24"] }, time };
  const firm = firmOn("2026-05-15");
  const companies = firm.companies.map((one) => ({ ...one, hasEmployees: false }));
  const context = contextOf({ ...firm, companies, cashLedgerDocuments: [vat] } as Snapshot, "partner", "alfa");
  expect(answerQuery(query, context).text.replaceAll("\u00a0", " ")).toMatch(/^Sì\. .*IVA aprile 2026.* 14\/05\/2026/s);
});

test("a credit note that somebody doesn't have is another's", () => {
  const lines = [{ id: "1", description: "Vasi rotti", quantity: 1, unitPrice: 100, vatRate: 22 }];
  const invoices = [invoice({ id: "sold" }), invoice({ id: "note", type: "TD04", customerId: "bianchi", lines })];
  const context = contextOf({ ...firmOn("2026-05-15"), invoices, movements: [] } as Snapshot, "partner", "alfa");
  // rossi is the buyer whom invoice takes by itself, so he is known but has no credit note; the
  // only one is bianchi's. The answer says that first and then offers the other, with the purpose
  // that was asked for.
  const only: Query["only"] = { party: ["rossi"], kind: ["creditNote"] };
  expect(answerQuery({ rows: ["sales"], ask: ["purpose"], only }, context).text).toMatch(
    /^Di rossi non ce n'è nessuna\. Nota di credito .*: per Vasi rotti/,
  );
});

test("what was paid on one invoice is told by its payments, and stands beside what is left of it", () => {
  const firm = firmOn("2026-05-15");
  // Compared as text, a day of May 2026 is greater than the bare month 2026-05, so this finds a
  // sale of May or later. No company is fixed, and the context below has to take that of the sale.
  const sale = firm.invoices.find(({ cycle, issueDate }) => cycle === "attiva" && issueDate > "2026-05")!;
  const { id, companyId, customerId } = sale;
  const archive = keeping(firm);
  archive.change(settleInvoice, { invoiceId: id, date: "2026-05-12", amount: 200, accountCode: "100.001" }, partner);
  const inPart = contextOf(archive.data, "partner", companyId);
  // Where one invoice or customer is meant, paid is answered by the payments and not by invoices
  // that are settled: 200 € came in although the invoice stays open. The question of how many were
  // paid can't be met that way and hears that none was paid in full.
  const asked = (query: Partial<Query>) =>
    answerQuery({ rows: ["sales"], ask: "amount", only: { document: [id] }, ...query }, inPart).text;
  expect(asked({ state: "paid" })).toMatch(/^Incassi.*: 200,00\s€ \(1 incasso\)/);
  const inMay = { by: "own" as const, periods: [{ from: "2026-05-01", to: "2026-05-31" }] };
  const paidOfMay = asked({ state: "paid", only: { party: [customerId!] }, time: inMay });
  expect(paidOfMay).toMatch(/^Incassi.*: 200,00\s€ \(1 incasso\)/);
  expect(asked({ state: "paid", ask: "number", time: inMay, only: undefined })).toMatch(/^Nulla per intero\. /);
  expect(asked({ state: "paid", ask: "when" })).toMatch(/^12\/05\/2026/);
  expect(asked({ state: "inPart", ask: "whether" })).toMatch(/^Sì\. .*incassati 200,00/);
  expect(asked({ state: "inPart", ask: "when", only: undefined })).toMatch(/^12\/05\/2026/);
  expect(asked({ state: "open" })).toMatch(/incassati 200,00\s€ il 12\/05\/2026, da incassare/);
});

test("what was open on a past day has what was paid since, and nothing that came later", () => {
  const firm = firmOn("2026-05-15");
  const sale = firm.invoices.find(({ cycle, issueDate }) => cycle === "attiva" && issueDate > "2026-05")!;
  const { id, companyId, issueDate, totale } = sale;
  const archive = keeping(firm);
  archive.change(settleInvoice, { invoiceId: id, date: "2026-05-12", amount: 200, accountCode: "100.001" }, partner);
  const context = contextOf(archive.data, "partner", companyId);
  // A standing is what was open at the end of a day, so its period has no beginning; the bank is
  // asked for the one day itself. The amount is the first after a colon, turned from 1.220,00 into
  // 1220.00 before it becomes a number.
  const amountOn = (to: string, query: Partial<Query>, by: "standing" | "own") => {
    const time = { by, periods: [{ from: by === "own" ? to : "", to }] };
    const { text } = answerQuery({ rows: ["sales"], ask: "amount", time, ...query }, context);
    return Number(/: (-?[\d.]+,\d\d)/.exec(text)![1]!.replace(".", "").replace(",", "."));
  };
  const owed = (day: string) => amountOn(day, { state: "open", only: { document: [id] } }, "standing");
  // The day before its issue the invoice counts for 0, the day before the payment it is open in
  // full, and on the day of the payment for 200 € less: a payment takes effect on its own day.
  expect([addDaysIso(issueDate, -1), "2026-05-11", "2026-05-12"].map(owed)).toEqual([0, totale, totale - 200]);
  const bank = (day: string) => amountOn(day, { rows: ["money"] }, "own");
  expect(bank("2026-05-12") - bank("2026-05-11")).toBeCloseTo(200);
});

test("before a credit note an invoice was open with its whole total, whatever a debit note adds", () => {
  const sent = { sdiState: "consegnata", relatedInvoiceId: "sale", issueDate: "2026-05-10" } as const;
  // With 22 % VAT 1,000 becomes 1,220, 100 becomes 122 and 200 becomes 244. From 10 May the credit
  // note takes off its 122 €, 1,220 - 122 = 1,098; if the debit note of the same day were added,
  // 1,342 € would be told.
  const amounts = (imponibile: number) => {
    const imposta = imponibile * 0.22;
    return { imponibile, imposta, totale: imponibile + imposta, amountDue: imponibile + imposta };
  };
  const invoices = [
    invoice({ id: "sale", number: "1", issueDate: "2026-05-02", ...amounts(1000) }),
    invoice({ id: "credit", number: "2", type: "TD04", ...sent, ...amounts(100) }),
    invoice({ id: "debit", number: "3", type: "TD05", ...sent, ...amounts(200) }),
  ];
  const context = contextOf({ ...firmOn("2026-05-15"), invoices, movements: [] } as Snapshot, "partner", "alfa");
  const owed = (to: string) => {
    const time = { by: "standing" as const, periods: [{ from: "", to }] };
    const only = { document: ["sale"] };
    return answerQuery({ rows: ["sales"], state: "open", ask: "amount", only, time }, context).text;
  };
  expect(["2026-05-09", "2026-05-10"].map((day) => /: ([\d.]+,\d\d)/.exec(owed(day))![1])).toEqual([
    "1.220,00",
    "1.098,00",
  ]);
});

test("why the money of an invoice isn't its total is told by what lies between", () => {
  const split = {
    id: "l",
    description: "Lavori",
    quantity: 1,
    unitPrice: 1000,
    vatRate: 22,
    esigibilitaIva: "S" as const,
  };
  const withholding = { type: "RT01", rate: 20, amount: 200 } as Invoice["withholding"];
  // Four ways in which money and total meet: for town the buyer pays the VAT to the State, 1,220 -
  // 220 = 1,000; for firm 200 are withheld, 1,220 - 200 = 1,020; whole brings in all of its 610;
  // abroad has no VAT, so 1,000 is its total already.
  const invoices = [
    invoice({ id: "town", number: "1", customerId: "town", lines: [split], amountDue: 1000 }),
    invoice({ id: "firm", number: "2", customerId: "firm", withholding, amountDue: 1020 }),
    invoice({
      id: "whole",
      number: "3",
      customerId: "whole",
      imponibile: 500,
      imposta: 110,
      totale: 610,
      amountDue: 610,
    }),
    invoice({
      id: "abroad",
      number: "4",
      customerId: "abroad",
      lines: [{ ...split, vatRate: 0, vatNature: "N3.2" }],
      imponibile: 1000,
      imposta: 0,
      totale: 1000,
      amountDue: 1000,
    }),
  ];
  const context = contextOf({ ...firmOn("2026-05-15"), invoices, movements: [] } as Snapshot, "partner", "alfa");
  const asked = (amounts: number[], party?: string) => {
    const query: Query = {
      rows: ["sales", "purchases"],
      ask: "why",
      amounts,
      ...(party && { only: { party: [party] } }),
    };
    return answerQuery(query, context).text.replaceAll("\u00a0", " ").split("\n")[0];
  };
  expect(asked([], "town")).toMatch(/^Perché l'IVA di 220,00 € la versa il cliente/);
  expect(asked([], "firm")).toMatch(/^Perché la ritenuta d'acconto di 200,00 € la trattiene il cliente/);
  // The amounts tell which one is meant, though nobody is named.
  expect(asked([1020, 1220])).toMatch(/ritenuta/);
  // 1,220 is the total of both invoices, so only the other number tells them apart; 1,000 alone
  // would fit the one abroad as well.
  expect(asked([1000, 1220])).toMatch(/split payment/);
  expect(asked([], "whole")).toMatch(/^Nessuna differenza/);
  expect(asked([], "abroad")).toBe("Perché non c'è IVA: la natura è N3.2, cessioni intracomunitarie.");
  const vatOf = (party: string): Query => ({ rows: ["sales"], value: "vat", ask: "whether", only: { party: [party] } });
  expect(answerQuery(vatOf("abroad"), context).text).toMatch(/^Non c'è IVA: la natura è N3\.2/);
  expect(answerQuery(vatOf("town"), context).text).toMatch(/^Con IVA, 220,00.*al 22%/);
  // Two things asked of a document stand in one line.
  const due: Query = { rows: ["sales"], ask: ["dueDate"], only: { party: ["town"] } };
  expect(answerQuery(due, context).text).toMatch(/^Fattura .*: scadenza .* 1\.220,00.*$/);
  // Whoever asks by how much they are late hears the days first.
  const late: Query = { rows: ["sales"], state: "late", ask: "amount", first: { which: "most", of: "days" } };
  // The invoices here set no due date of their own; 35 days before 15 May is 10 April, the one
  // they get from invoice.
  expect(answerQuery(late, context).text).toMatch(/^In ritardo fino a 35 giorni\. Da incassare/);
});

test("closings that nobody has begun are still to be done, but in no other list", () => {
  const context = contextOf(firmOn("2026-05-15"), "partner", "alfa");
  const april = { by: "taxPeriod" as const, periods: [{ from: "2026-04-01", to: "2026-04-30" }] };
  // The kind closure is the default here and is taken away by only: undefined, which makes it a
  // general question about open work. April is over on 15 May and can be done or not, while May is
  // told as not finished yet.
  const asked = (query: Partial<Query>) =>
    answerQuery({ rows: ["work"], ask: "whether", only: { kind: ["closure"] }, ...query }, context).text;
  expect(asked({ state: "done", time: april })).toMatch(/^No\. Chiusura di aprile 2026, non ancora iniziata/);
  expect(asked({ state: "open", ask: "amount" })).toContain("Chiusura di gennaio 2026");
  expect(asked({ state: "open", ask: "amount", only: undefined })).not.toContain("Chiusura di");
  const may = { by: "taxPeriod" as const, periods: [{ from: "2026-05-01", to: "2026-05-31" }] };
  expect(asked({ state: "open", time: may })).toContain("il periodo non è ancora finito");
});

test("what holds up a closing is told with its month, and to whoever asks why alone", () => {
  const firm = firmOn("2026-05-15");
  const unposted = { accountingMovementId: undefined };
  const standing: Record<string, Partial<Invoice>> = {
    // Nobody can post what was never sent.
    "alfa-attiva-3": { ...unposted, state: "xml_generato", sdiState: "non_inviata" },
    "alfa-attiva-4": unposted,
  };
  // Without its invoices February is a month with no document and is named for that reason. For
  // ids that standing doesn't have it gives undefined, and spreading that changes nothing.
  const invoices = firm.invoices
    .filter(({ companyId, issueDate }) => companyId === "alfa" && !issueDate.startsWith("2026-02"))
    .map((one) => ({ ...one, ...standing[one.id] }));
  const query: Query = { rows: ["work"], ask: "why", only: { kind: ["closure"] } };
  expect(answerQuery(query, contextOf({ ...firm, invoices }, "partner", "alfa")).text).toBe(
    [
      "Da sistemare prima di chiudere:",
      "- Chiusura di febbraio 2026, non ancora iniziata, nessun documento",
      "- Chiusura di marzo 2026, non ancora iniziata, 1 fattura da registrare",
      "- Chiusura di aprile 2026, non ancora iniziata, 1 fattura da registrare",
    ].join("\n"),
  );
});

test("what clients have handed in is told by the title of the request, and so is what is still awaited", () => {
  const request = { companyId: "alfa", description: "", category: "banca", createdAt: "2026-05-04T08:00:00Z" };
  const data = {
    ...firmOn("2026-05-15"),
    studioDocumentRequests: [
      { ...request, id: "r1", title: "Fatture acquisto aprile", status: "richiesta", dueDate: "2026-05-20" },
      { ...request, id: "r2", title: "Inventario", status: "caricata", uploadedAt: "2026-05-12T08:00:00Z" },
    ],
  } as unknown as Snapshot;
  // No company is given to the context, so the answers have to name the client themselves; where
  // the question names alfa they leave it out.
  const asked = (query: Query) => answerQuery(query, contextOf(data, "partner")).text;
  const ofAlfa = { company: ["alfa"] };
  // "Alfa ha mandato le fatture di aprile?"
  const april = { by: "own" as const, periods: [{ from: "2026-04-01", to: "2026-04-30" }] };
  // The question is about invoices that were sent, but it is the request that answers it: its
  // title speaks of invoices and of April, and its status richiesta makes the no.
  expect(asked({ rows: ["sales"], state: "sent", ask: "whether", only: ofAlfa, time: april })).toBe(
    "No. Fatture acquisto aprile: entro il 20/05/2026.",
  );
  expect(asked({ rows: ["requests"], state: "open", ask: "amount" })).toContain("Alfa S.r.l.: Fatture acquisto aprile");
  expect(asked({ rows: ["requests"], state: "open", ask: "amount", only: { ...ofAlfa, matter: ["inventario"] } })).toBe(
    "Non manca nulla. Inventario: caricato il 12/05/2026, da controllare.",
  );
  // "È arrivato qualche documento?" has neither a yes nor a no where some are still missing.
  expect(asked({ rows: ["requests"], state: "done", ask: "whether" })).toBe(
    [
      "Documenti arrivati: 1 su 2.",
      "- Alfa S.r.l., Inventario: caricato il 12/05/2026, da controllare",
      "- Alfa S.r.l., Fatture acquisto aprile: entro il 20/05/2026",
    ].join("\n"),
  );
  expect(asked({ rows: ["requests"], state: "toCheck", ask: "whether" })).toMatch(/^Sì\. Alfa S\.r\.l\., Inventario/);
});

/** Whoever keeps alfa's books has posted it. */
const soldByAlfa = ({ invoices, movements }: Snapshot) => ({
  customerId: invoices.find(({ companyId, cycle }) => companyId === "alfa" && cycle === "attiva")!.customerId,
  accountingMovementId: movements[0]!.id,
});

test("how somebody usually pays is told by what he has paid, beside what is late today", () => {
  const firm = firmOn("2026-05-15");
  const { customerId, accountingMovementId } = soldByAlfa(firm);
  // A pair is a due date and, if there is one, the day of payment; without it the invoice stays
  // open. The due date serves as id too, so the dates of one call must differ. A payment is of the
  // full 1,220 €, since a part would leave the invoice open.
  const told = (state: "inTime" | "delayed", ...dues: [dueDate: string, paidOn?: string][]) => {
    const invoices = dues.map(([dueDate]) =>
      invoice({ id: dueDate, customerId, accountingMovementId, issueDate: "2026-01-10", dueDate }),
    );
    const archive = keeping({ ...firm, invoices });
    for (const [invoiceId, date] of dues)
      if (date) archive.change(settleInvoice, { invoiceId, date, amount: 1220, accountCode: "100.001" }, partner);
    const query: Query = { rows: ["sales"], state, ask: "whether", only: { party: [customerId] } };
    return answerQuery(query, contextOf(archive.data, "partner", "alfa")).text.split("\n")[0];
  };
  // 9 February is a day before its term, 9 April is 30 days after the other one: one delay in two.
  // Asked for inTime or for delayed, the answer opens with the same words and not with a yes or
  // no, which would turn round with the question.
  expect(told("inTime", ["2026-02-10", "2026-02-09"])).toMatch(/^Finora sempre in tempo\. .*1 giorno prima/);
  expect(told("inTime", ["2026-02-10", "2026-02-09"], ["2026-03-10", "2026-04-09"])).toMatch(
    /^Ci sono ritardi, 1 volta su 2\./,
  );
  expect(told("delayed", ["2026-02-10", "2026-02-09"], ["2026-03-10", "2026-04-09"])).toMatch(
    /^Ci sono ritardi, 1 volta su 2\./,
  );
  // What was due on 10 April is still open. It isn't counted among what he has paid, so the past
  // stays in time and only the present is late.
  expect(told("delayed", ["2026-02-10", "2026-02-09"], ["2026-04-10"])).toMatch(
    /^Finora sempre in tempo, ora no: in ritardo 1\.220,00/,
  );
  // Once somebody is known to be late, two days count as well, but for those of a weekend.
  const late: [string, string] = ["2026-03-10", "2026-03-19"];
  const twoDays: [string, string] = ["2026-02-10", "2026-02-12"];
  const afterSunday: [string, string] = ["2026-04-11", "2026-04-13"];
  // Nine days late make somebody known as late, and then the 2 days of February count, from a
  // Tuesday to a Thursday: 2 of 2. 11 April is a Saturday and was paid for on the Monday, which is
  // no delay, so of the three below one is late.
  expect(told("inTime", late, twoDays)).toMatch(/^Ci sono ritardi, 2 volte su 2\./);
  expect(told("inTime", late, afterSunday, ["2026-04-10", "2026-04-10"])).toMatch(
    /^Di solito in tempo\. .*1 volta su 3\./,
  );
});

test("nobody owes the State under a customer's name, and of an invoice whose first instalment is paid that is told", () => {
  const firm = firmOn("2026-05-15");
  const { customerId, accountingMovementId } = soldByAlfa(firm);
  // Two halves of 610 € make up the 1,220 €. The first is paid on its day, so 610 € are left, and
  // the invoice is neither paid nor unpaid.
  const installments = ["2026-04-10", "2026-06-10"].map((dueDate) => ({ id: dueDate, dueDate, amount: 610 }));
  const archive = keeping({
    ...firm,
    invoices: [invoice({ id: "f1", customerId, accountingMovementId, installments })],
  });
  archive.change(settleInvoice, { invoiceId: "f1", date: "2026-04-10", amount: 610, accountCode: "100.001" }, partner);
  const told = (query: Partial<Query>) =>
    answerQuery({ rows: ["sales"], ask: "whether", ...query }, contextOf(archive.data, "partner", "alfa")).text;
  const only = { party: [customerId] };
  // A customer's name doesn't fit a debt to the State, so the question about taxes is answered by
  // the sales to him: 220 € of VAT on 1,000 €.
  expect(told({ rows: ["taxes"], ask: "amount", only: { ...only, kind: ["iva"] } })).toMatch(
    /^Vendite, .*: 220,00\s€ di IVA/,
  );
  expect(told({ state: "paid", only })).toMatch(/^Solo la prima rata\. .*da incassare 610,00/);
});

test("whoever is known by a word of an old invoice is asked about as if he had been named", () => {
  const firm = firmOn("2026-05-15");
  const { customerId } = soldByAlfa(firm);
  // The word stands in the causale of 2025, and the new invoice doesn't have it. A mere search for
  // the word would find the old one; instead it leads to the customer, and the question goes to
  // his latest invoice, number 21, which isn't sent.
  const old = invoice({ id: "old", customerId, issueDate: "2025-09-17", causale: "Lavori dalle suore" });
  const last = invoice({ id: "new", number: "21", customerId, state: "xml_generato", sdiState: "non_inviata" });
  const context = contextOf({ ...firm, invoices: [old, last] }, "partner", "alfa");
  // "Quella delle suore l'ho mandata?"
  const query: Query = { rows: ["sales"], state: "sent", ask: "whether", only: { matter: ["suore"] } };
  expect(answerQuery(query, context).text).toMatch(/^No\. Fattura 21\/2026 .*non ancora inviata/);
});

test("the codes of one's own taxes are those of the text, by month, by quarter and for the advance", async () => {
  // The codes are read out of the text of the section that has taxCodes beside it, so a change to
  // that text can fail this test. The path is relative: the tests have to be run from the folder
  // that holds resources.
  const sections = await allSections({ resourcesDir: "resources" });
  const { content } = sections.find(({ beside }) => beside.includes("taxCodes"))!;
  const period = (from: string, to: string) => ({ from: `${from}-01`, to: `${to}-28` });
  const vat = (title: string, from: string, to = from) =>
    codeOf({ title, kind: ["iva"], taxPeriod: period(from, to) }, content);
  expect([vat("IVA", "2026-08"), vat("IVA", "2026-07", "2026-09"), vat("IVA", "2026-10", "2026-12")]).toEqual([
    ...["6008", "6033", "6099"],
  ]);
  expect([vat("Acconto IVA", "2026-12"), vat("Acconto IVA", "2026-10", "2026-12")]).toEqual(["6013", "6035"]);
  expect(codeOf({ title: "Ritenute", kind: ["ritenute"] }, content)).toBe("1040");
  // A title that is only IRES doesn't say which payment is meant, so there is no code; as Secondo
  // acconto it has one.
  expect(codeOf({ title: "IRES", kind: ["ires"] }, content)).toBeUndefined();
  const advance = (kind: Kind, isFlatRate?: boolean) =>
    codeOf({ title: "Secondo acconto imposte", kind: [kind] }, content, isFlatRate);
  expect([advance("ires"), advance("irpef"), advance("irpef", true)]).toEqual(["2002", "4034", "1791"]);
  // The firm asks for one client's.
  const ofFirm = contextOf(firmOn("2026-05-15"), "partner");
  // Without a client there is no company whose taxes could be meant, so nothing is told. delta
  // gets 1791, the code for the flat rate, where irpef has 4034 otherwise.
  expect(taxCodes(ofFirm, content, {})).toBeUndefined();
  expect(taxCodes(ofFirm, content, { company: ["alfa"], kind: ["iva"] })).toMatch(/^IVA .*: codice 60\d\d/);
  expect(taxCodes(ofFirm, content, { company: ["delta"], kind: ["irpef"] })).toMatch(
    /^Secondo acconto .*: codice 1791/,
  );
});

test("an invoice that isn't of whom the question names is said to be another's", () => {
  const firm = firmOn("2026-05-15");
  const context = contextOf(firm, "partner", "alfa");
  const { id } = context.invoices.find(({ cycle }) => cycle === "attiva")!;
  const asked = { rows: ["sales" as const], state: "paid" as const, ask: "whether" as const };
  expect(answerQuery({ ...asked, only: { document: [id], party: ["nobody"] } }, context).text).toMatch(
    /^È di un altro: Fattura .*, Cliente di alfa/,
  );
});

test("why VAT is so high is told by what it is made of", () => {
  const data = firmOn("2026-05-15");
  const context = contextOf(data, "partner", "alfa");
  // Any month will do that has VAT on sales and something left to pay, so that there is a sum to
  // be told by its parts.
  const vat = context.vatPeriods.find(({ salesVat, owed }) => salesVat > 0 && owed > 0)!;
  const period = { from: `${vat.period}-01`, to: `${vat.period}-28` };
  const { text } = answerQuery(
    { rows: ["taxes"], ask: "why", only: { kind: ["iva"] }, time: { periods: [period], by: "taxPeriod" } },
    context,
  );
  expect(text).toMatch(/^IVA .*: [\d.,]+\s€ sulle vendite meno [\d.,]+\s€ sugli acquisti/);
});

test("VAT is told with the small amount of an earlier month that is paid with it", () => {
  // 22 % of 300 are 66, of 1,000 are 220, together 286 €. The 66 € of February are small enough to
  // wait and are paid with March.
  const invoices = [
    { id: "1", issueDate: "2026-02-10", total: 300 },
    { id: "2", issueDate: "2026-03-10", total: 1000 },
  ].map(({ total, ...more }) =>
    invoice({ ...more, lines: [{ id: more.id, description: "Lavori", quantity: 1, unitPrice: total, vatRate: 22 }] }),
  );
  const data = { ...firmOn("2026-04-10"), invoices } as Snapshot;
  const told = (month: string, more: Partial<Query> = {}, cashLedgerDocuments = data.cashLedgerDocuments) => {
    const context = contextOf({ ...data, cashLedgerDocuments }, "partner", "alfa");
    const time = { periods: [{ from: `${month}-01`, to: `${month}-31` }], by: "taxPeriod" as const };
    const query: Query = { rows: ["taxes"], ask: "amount", only: { kind: ["iva"] }, time, ...more };
    return answerQuery(query, context).text.replaceAll("\u00a0", " ");
  };
  expect(told("2026-03")).toMatch(/ 286,00 €.*\n- IVA marzo 2026 con 66,00 € di febbraio 2026: da versare 286,00 €/);
  expect(told("2026-03", { ask: "whether", state: "paid" })).toMatch(
    /^Non ancora, ma niente è scaduto\. .*: da versare 286,00 €/,
  );
  // Each is told by itself where both are asked for.
  expect(told("2026-02")).toMatch(/ 66,00 €/);
  // Without a time both months are open and stand for themselves: 66 + 220 are the same 286 €, but
  // in two payments, and February must not be counted in March again.
  expect(told("2026-03", { time: undefined, state: "open" })).toMatch(/ 286,00 € \(2 versamenti\)/);
  // "Febbraio perché non lo trovo?"
  const paidWith = (...rows: ReturnType<typeof f24Row>[]) =>
    form("paid", {
      ...{ date: "2026-04-09", dueDate: "2026-04-09", paidAt: "2026-04-09", paymentStatus: "pagato" },
      rows,
    });
  // form keeps its total of 1,500 € here, though the rows come to 286 €: what was paid for a month
  // is taken from its row.
  const both = paidWith(f24Row("iva 2026-02", 66), f24Row("iva 2026-03", 220));
  expect(told("2026-02", { ask: "why" }, [both])).toMatch(/versati 66,00 € il 09\/04\/2026, insieme a IVA marzo 2026/);
  // "Quando l'ho pagata?" A part of it was.
  const part = paidWith(f24Row("iva 2026-03", 100));
  expect(told("2026-03", { ask: "when", state: "paid" }, [part])).toMatch(
    /^In parte il 09\/04\/2026: .*versati 100,00 €/,
  );
});

test.each([
  [
    "2026-05-15",
    "Fattura 1/2026 del 10/05/2026, rossi, 1.220,00 €: non ancora inviata allo SDI, da mandare entro il 22/05/2026.",
  ],
  [
    "2026-05-25",
    "Fattura 1/2026 del 10/05/2026, rossi, 1.220,00 €: non ancora inviata allo SDI, andava mandata entro il 22/05/2026.",
  ],
])("on %s an invoice that isn't sent yet is told with its last day", (day, told) => {
  // From 10 May it is 12 days to the 22nd. On 15 May that day lies ahead, on 25 May it is past,
  // and only the wording changes.
  const unsent = invoice({
    issueDate: "2026-05-10",
    dueDate: "2026-06-10",
    state: "emessa",
    sdiState: "non_inviata",
  });
  const context = contextOf({ ...firmOn(day), invoices: [unsent] } as Snapshot, "partner", "alfa");
  expect(invoicesToSend(context, "", {})?.replaceAll("\u00a0", " ")).toBe(told);
});

test("whether somebody has got his invoice is told by the last one, be it only a draft", () => {
  const sale = (number: string, issueDate: string, more: Partial<Invoice> = {}) =>
    invoice({ id: number, number, issueDate, customerId: "buyer", state: "emessa", sdiState: "consegnata", ...more });
  const told = (query: Partial<Query>, ...invoices: Invoice[]) => {
    const context = contextOf({ ...firmOn("2026-05-15"), invoices } as unknown as Snapshot, "partner", "alfa");
    return answerQuery({ rows: ["sales"], ask: "whether", only: { party: ["buyer"] }, ...query }, context).text;
  };
  const [march, april] = [sale("1", "2026-03-10"), sale("2", "2026-04-10")];
  // The draft is the youngest of the three, and a plain question is about the youngest: it turns
  // the yes for March into a not yet. Over the whole year it doesn't undo the yes, as one was
  // issued; of May alone there is nothing but the draft.
  const draft = sale("3", "2026-05-14", { state: "bozza", sdiState: "non_inviata" });
  expect(told({}, march)).toMatch(/^Sì\. \S+ 1\/2026/);
  expect(told({}, march, april)).toMatch(/^Sì\. L'ultima: \S+ 2\/2026/);
  expect(told({}, march, draft)).toMatch(/^Non ancora\. \S+ 3\/2026.*bozza/);
  // Of a time one that was issued then is enough.
  const during = (from: string, to: string): Partial<Query> => ({ time: { periods: [{ from, to }], by: "own" } });
  expect(told(during("2026-01-01", "2026-12-31"), march, draft)).toMatch(/^Sì\. L'ultima: \S+ 1\/2026/);
  expect(told(during("2026-05-01", "2026-05-31"), march, draft)).toMatch(/^Non ancora\. \S+ 3\/2026.*bozza/);
  // "La 4 è stata scartata" - "entro quando?"
  const refused = sale("4", "2026-05-10", { state: "scartata", sdiState: "scartata", refusedAt: "2026-05-12" });
  // Refused on 12 May and to be sent again within 5 days, which makes it 17 May.
  expect(told({ ask: "when", state: "refused" }, refused)).toMatch(/^17\/05\/2026: \S+ 4\/2026/);
  // Its number has been given already.
  const ofLast: Partial<Query> = { ask: ["number"], only: {}, first: { which: "last", of: "date" } };
  expect(told(ofLast, march, draft)).toMatch(/^\S+ 3\/2026/);
});

test("what the documents don't name is said, and what else there is of a customer stands beside", () => {
  const firm = firmOn("2026-05-15");
  const sale = invoice({
    ...{ number: "1", customerId: "buyer", state: "emessa", sdiState: "consegnata" },
    lines: [{ id: "l1", description: "Acconto nozze", quantity: 1, unitPrice: 1000, vatRate: 22 }],
  });
  const told = (query: Partial<Query>, invoices = [sale]) =>
    answerQuery(
      { rows: ["sales"], ask: "amount", only: { party: ["buyer"] }, ...query },
      contextOf({ ...firm, invoices } as unknown as Snapshot, "partner", "alfa"),
    ).text.replaceAll("\u00a0", " ");
  // The invoice doesn't have the word barca. It is told all the same, as it is the customer's,
  // with the missing word beside it, so that nobody takes it for that of the boat.
  const ofBoat = { party: ["buyer"], matter: ["barca"] };
  expect(told({ state: "paid", ask: "whether", only: ofBoat })).toMatch(
    /^Non ancora pagata\. .*1\/2026.*\n.*non nominano "barca"/,
  );
  expect(told({ state: "open", only: ofBoat })).toMatch(/^Di "barca" non risulta nulla\..*1\.220,00 €/);
  expect(told({ state: "open", only: { matter: ["schei"] } })).toMatch(/^Di "schei" non risulta nulla\..*1\.220,00 €/);
  expect(told({ rows: ["purchases"] })).toMatch(/^Acquisti.*non risulta nulla.*\nVendite.*1\.000,00 €/);
  // An advance that was billed is told by its invoice, and what was billed in January by what came in for it later.
  const advance: Partial<Query> = { rows: ["collections"], state: "inPart", ask: "whether" };
  expect(told(advance)).toMatch(/^Non ancora pagata\. .*1\/2026/);
  const { customerId } = firm.invoices.find(({ companyId, cycle }) => companyId === "alfa" && cycle === "attiva")!;
  const time = { by: "own" as const, periods: [{ from: "2026-01-01", to: "2026-01-31" }] };
  // In January nothing came in from him, and that alone would sound as if he hadn't paid. His
  // invoice of January was paid later, which follows on the second line.
  expect(told({ rows: ["collections"], only: { party: [customerId] }, time }, firm.invoices)).toMatch(
    /^Incassi, .*gennaio 2026: 0,00 €.*\nSulle fatture di gennaio 2026: Già pagata\. Fattura 1\/2026/,
  );
});

/** What a client of the firm is told who has nothing but these documents. */
function toldOf(invoices: Invoice[], query: Partial<Query>, more: object = {}) {
  // more comes last and can replace or add parts of the snapshot, such as the log of the SDI. The
  // firm's movements and forms stay in unless it does.
  const context = contextOf({ ...firmOn("2026-05-15"), invoices, ...more } as unknown as Snapshot, "partner", "alfa");
  return answerQuery({ rows: ["sales"], ask: "amount", ...query }, context).text.replaceAll("\u00a0", " ");
}

const sent = { state: "emessa", sdiState: "consegnata", customerId: "buyer", issueDate: "2026-04-15" } as const;
const rent = { id: "l1", description: "Affitto", quantity: 1, unitPrice: 1000, vatRate: 22 };
/**
 * The mirror of a sale: the same 1,000 € and 22 %, but bought from seller on the account 620.001.
 * more replaces lines as a whole, so a case with its own lines has to repeat the account if it
 * needs one.
 */
const bill = (more: Partial<Invoice>) =>
  invoice({ ...sent, cycle: "passiva", customerId: "seller", lines: [{ ...rent, accountCode: "620.001" }], ...more });
/**
 * One bill on the 4th of each month that is given; a month that is left out is the gap. Customer
 * and month make the id, so the months of one call must differ.
 */
const monthly = (customerId: string, ...months: string[]) =>
  months.map((month) => bill({ id: `${customerId} ${month}`, customerId, issueDate: `${month}-04` }));
const today = { by: "due" as const, periods: [{ from: "2026-05-15", to: "2026-05-15" }] };
const dueNow: Partial<Query> = { rows: ["purchases", "taxes"], state: "open", ask: "whether", time: today };

// A case names a rule, the invoices it needs and a pattern for the answer. Most amounts follow
// from rent, 1,000 € or 1,220 € with VAT; a line of 300 € has 366 €. A due date of 5 May is 10
// days late, one of 1 May 14. The supplier's note of 220 € turns 1,220 into 1,000 €. In the last
// case phone has a bill for February and light has none: the gap must be found by supplier, as the
// month itself isn't empty.
test.each<[string, Invoice[], Partial<Query>, RegExp]>([
  [
    "each line counts for its own thing, and what is left for the whole invoice",
    [
      invoice({
        ...sent,
        lines: [
          { ...rent, description: "Impianto", unitPrice: 700 },
          { ...rent, id: "l2", description: "Siepe", unitPrice: 300 },
        ],
      }),
    ],
    { only: { matter: ["siepe"] } },
    /300,00 € senza IVA, 366,00 € con IVA/,
  ],
  [
    "what customers have to pay falls due, too, and comes first where there is nothing else",
    [invoice({ ...sent, dueDate: "2026-05-15" })],
    dueNow,
    /^Nulla da pagare\. Da incassare, .*in scadenza 15\/05\/2026: 1\.220,00 €/,
  ],
  [
    "and last where there is",
    [invoice({ ...sent, dueDate: "2026-05-15" }), bill({ id: "b1", dueDate: "2026-05-15" })],
    dueNow,
    /^C'è ancora da pagare\. .*\nDa incassare, .*in scadenza 15\/05\/2026: 1\.220,00 €/s,
  ],
  [
    "a bill that is due in months is to be paid all the same",
    [bill({ dueDate: "2026-08-15" })],
    { rows: ["purchases"], state: "open", ask: "whether", first: { which: "last", of: "date" } },
    /^Non ancora pagata, ma non è scaduta\. .*: da pagare/,
  ],
  [
    "nobody is ranked alone",
    [invoice(sent)],
    { per: "party", first: { which: "most", of: "amount" }, only: { party: ["buyer"] } },
    /^Vendite, buyer, .*: 1\.000,00 €.*\n- Fattura/,
  ],
  ["nor is the only company", [invoice(sent)], { per: "company" }, /^Vendite.*: 1\.000,00 €.*\n- Fattura/],
  [
    "of what is late the oldest is paid first",
    [bill({ id: "new", number: "2", dueDate: "2026-05-10" }), bill({ id: "old", number: "1", dueDate: "2026-05-01" })],
    { rows: ["purchases"], state: "late", first: { which: "next", of: "date" } },
    /\(1 fattura\)\.\n- Fattura 1\//,
  ],
  [
    "who is late for longest is told with the days",
    [invoice({ ...sent, dueDate: "2026-05-05" })],
    { state: "late", per: "party", first: { which: "least", of: "date" } },
    /^buyer: 10 giorni di ritardo, 1\.220,00 €/,
  ],
  [
    "an account is told with who was paid most on it",
    [bill({ dueDate: "2026-05-05" })],
    { rows: ["purchases"], per: "account", first: { which: "most", of: "amount" } },
    /^.*\nSoprattutto seller, 1\.000,00 €: /,
  ],
  [
    "what was bought for a thing isn't the thing",
    [bill({ lines: [{ ...rent, description: "Gasolio riscaldamento serre", accountCode: "620.001" }] })],
    { rows: ["purchases"], only: { matter: ["serra"] } },
    /^C'è solo "Gasolio riscaldamento serre"\. Acquisti/,
  ],
  [
    "what is sold together isn't told apart",
    [invoice({ ...sent, lines: [{ ...rent, description: "Pratiche e visure" }] })],
    { only: { matter: ["visure"] } },
    /^C'è solo "Pratiche e visure", tutto insieme\. Vendite, "Pratiche e visure"/,
  ],
  [
    "nor are pieces counted",
    [invoice({ ...sent, lines: [{ ...rent, description: "Televisori" }] })],
    { ask: "number", only: { matter: ["televisori"] } },
    /^Quanti pezzi non si sa, solo quante fatture\. Vendite, "televisori", .*: 1 fattura/,
  ],
  [
    "the last bill is held against the one before",
    [100, 100, 150].map((unitPrice, place) => {
      // The places 0, 1 and 2 give February, March and April. The last bill of 150 € is 50 € above
      // the one before, which is +50 %.
      const issueDate = `2026-0${place + 2}-05`;
      const lines = [{ ...rent, unitPrice, description: "Energia elettrica" }];
      return bill({ id: issueDate, number: `${place}`, issueDate, imponibile: unitPrice, lines });
    }),
    { rows: ["purchases"], only: { matter: ["energia"] }, first: { which: "last", of: "date" } },
    /^.*: 150,00 € .*\n50,00 € di più \(\+50,0%\) rispetto alla volta prima: /,
  ],
  [
    "whoever has waited longest is paid first",
    [bill({ id: "ahead", number: "2", dueDate: "2026-05-20" }), bill({ id: "late", dueDate: "2026-05-01" })],
    { rows: ["purchases"], state: "open", per: "party", first: { which: "next", of: "date" } },
    /^seller: 14 giorni di ritardo/,
  ],
  [
    "papers that nobody has asked for aren't missing",
    [],
    { rows: ["requests"], state: "open", ask: "whether", only: { matter: ["estratto conto"] } },
    /^Niente in sospeso\. /,
  ],
  [
    "why so little was earned is told by the costs",
    [bill({ dueDate: "2026-05-05" })],
    { rows: ["result"], ask: "why" },
    /^I costi più alti: .* 1\.000,00 €\.\nRicavi meno costi/,
  ],
  [
    "deadlines until a day begin with what is ahead",
    [bill({ id: "late", dueDate: "2026-05-01" }), bill({ id: "ahead", number: "2", dueDate: "2026-05-20" })],
    {
      ...{ rows: ["purchases"], state: "open", ask: "when" },
      time: { by: "due", periods: [{ from: "", to: "2026-05-31" }] },
    },
    /^20\/05\/2026\. .*già scaduti/,
  ],
  [
    "a supplier's note is taken off the bill that is open",
    [
      bill({ dueDate: "2026-05-20" }),
      bill({ id: "note", type: "TD04", dueDate: "2026-06-20", amountDue: 220, totale: 220 }),
    ],
    {
      ...{ rows: ["purchases"], state: "open" },
      time: { by: "due", periods: [{ from: "2026-05-15", to: "2026-05-31" }] },
    },
    /: 1\.000,00 € \(1 fattura\)/,
  ],
  [
    "whoever gets something back hasn't paid it",
    [invoice({ ...sent, type: "TD04" })],
    { state: "open", ask: "whether", only: { kind: ["creditNote"] } },
    /^Sì\. Nota di credito .*da restituire/,
  ],
  [
    "what was sold at another time is known by its name",
    [
      invoice({ ...sent, lines: [{ ...rent, description: "Irrigazione" }] }),
      invoice({ ...sent, issueDate: "2026-03-02" }),
    ],
    { only: { matter: ["irrigazione"] }, time: { by: "own", periods: [{ from: "2026-03-01", to: "2026-03-31" }] } },
    /^Vendite, "irrigazione", .*marzo 2026: non risulta nulla in questo periodo/,
  ],
  [
    "since there is something a month without anything is the worst one, and none after the last",
    ["2026-01-10", "2026-03-10"].map((issueDate, at) => invoice({ ...sent, id: `${at}`, issueDate })),
    { per: "month", first: { which: "least", of: "amount" }, time: ever },
    /^febbraio 2026: 0,00 €/,
  ],
  [
    "a bill is missing though another came in its month",
    [
      ...monthly("phone", "2025-12", "2026-01", "2026-02", "2026-03", "2026-04"),
      ...monthly("light", "2025-11", "2025-12", "2026-01", "2026-03", "2026-04"),
    ],
    { rows: ["purchases"], state: "missing", per: "month" },
    /: 1 mese\.\n- light, febbraio 2026$/,
  ],
])("told: %s", (_, invoices, query, text) => {
  expect(toldOf(invoices, query)).toMatch(text);
});

test.each([
  [
    "Esito letto sul portale da Marta Alfieri.",
    /^Il motivo non è registrato qui: .*\n- Fattura .*scartata dallo SDI, da rimandare/,
  ],
  [
    "Errore 00305: partita IVA non valida.",
    /^Fattura .*scartata dallo SDI, errore 00305: partita IVA non valida, da riman/,
  ],
])("why an invoice was refused, known as %j, is told as far as anybody has said it", (reason, text) => {
  const refused = invoice({ ...sent, id: "f1", state: "scartata", sdiState: "scartata", refusedAt: "2026-05-14" });
  // The log opens alike in both cases and only what follows differs. A note on who read the
  // outcome is no reason, so the answer says that none is recorded; a text with an error code is
  // told as the reason.
  const message = `Fattura scartata dallo SDI: e come se non fosse mai stata emessa. ${reason}`;
  const log = { id: "l1", invoiceId: "f1", level: "warn", operation: "outcome", message, occurredAt: "2026-05-14" };
  expect(toldOf([refused], { state: "refused", ask: "why" }, { sdiLogs: [log] })).toMatch(text);
});

// A number is missing only within its series, and year and suffix make a series: 2/A to 5/A lacks
// 3/A and 4/A. Bills received don't count. Drafts and refused invoices hold their number. A credit
// note fills a gap unless the notes have a count of their own, as where an invoice and a note are
// both number 1. Leading zeros and the way a number is written are kept, and a long gap gives a
// count instead of a list: between 1 and 900 lie 898.
test.each<[numbers: (string | Partial<Invoice>)[], told: string | undefined]>([
  [["1", "2", "3"], undefined],
  [["0009", "0011"], "manca il numero 0010 (tra il 15/04/2026 e il 15/04/2026)"],
  [["1/2026", "3", "2/A", "3/A"], "manca il numero 2/2026 (tra"],
  [["2026-20", "2026-22"], "manca il numero 2026-21 (tra"],
  [["2/A", "5/A"], "mancano i numeri 3/A, 4/A (tra"],
  [["1", { number: "2", state: "bozza" }, { number: "3", state: "scartata" }, "4"], undefined],
  [["1", { number: "2", type: "TD04" }, "3"], undefined],
  [["1", { number: "1", type: "TD04" }, { number: "2", type: "TD04" }, "3"], "manca il numero 2 (tra"],
  [["1", { number: "3", year: 2025 }], undefined],
  [["1", { number: "3", cycle: "passiva" }], undefined],
  [["1", "900"], "mancano 898 numeri tra 1 e 900"],
])("of the issued documents %j it is told: %s", (numbers, told) => {
  const invoices = numbers.map((one, place) =>
    invoice({ ...sent, id: `f${place}`, ...(typeof one === "string" ? { number: one } : one) }),
  );
  const context = contextOf({ ...firmOn("2026-05-15"), invoices }, "partner", "alfa");
  // The check may find other things as well; those about numbers are known by the beginning of
  // their id. A case expects one finding at most, so two gaps in one series have to share a title.
  const missing = foundByCheck(context).flatMap(({ id, title }) => (id.startsWith("numbers") ? title : []));
  expect(missing).toEqual(told ? [expect.stringContaining(told)] : []);
});

test("whoever is in the cash book by name alone is one of those who are paid", () => {
  // rows is set to undefined to drop the F24 row that form brings. total is 1,400 € while amount
  // stays 1,500 €, and the answer takes the total. No counterparty is linked, so subjectName is
  // all there is to group by.
  const wages = form("wages", {
    ...{ type: "ricevuta", subjectType: "altro", subjectName: "Sara Gallo", description: "Stipendio di aprile" },
    ...{ date: "2026-04-27", paymentStatus: "pagato", paidAt: "2026-04-27", total: 1400, rows: undefined },
  } as Partial<CashLedgerDocument>);
  const told = answerQuery({ rows: ["payments"], ask: "amount", per: "party" }, having(wages)).text;
  expect(told).toMatch(/\n- Sara Gallo: 1\.400,00/);
});
