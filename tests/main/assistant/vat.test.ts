/*
 * Checks what the assistant tells alfa of its VAT: what a period comes to, where a credit comes
 * from, what is paid ahead in December and what paying late costs. Most cases make a few invoices
 * with bill, put them into a firm on a fixed day and match the text that answerQuery returns.
 * Others call the writers for guidance sections and for closing a month directly. No payments are
 * put on record, so whatever has fallen due counts as unpaid, and the chosen day decides what is
 * late, running or still to come.
 */
import { expect, test } from "vitest";
import { answerQuery } from "../../../main/services/assistant/answering";
import { allSections } from "../../../main/services/assistant/knowledge/guidance";
import type { Query } from "../../../main/services/assistant/query";
import { closablePeriod } from "../../../main/services/assistant/writer/closing";
import { tellOwnFigures, tellSection } from "../../../main/services/assistant/writer/section";
import type { Company, Invoice, Snapshot } from "../../../shared/contracts";
import { dateIso } from "../../../shared/dates";
import { contextOf } from "../../support/assistant";
import { invoice } from "../../support/books";
import { firmOn } from "../../support/firm";

/** Somebody who sells on a day, or buys: the VAT is 22 %. */
function bill(issueDate: string, unitPrice: number, more: Partial<Invoice> = {}): Invoice {
  const lines = [{ id: "l1", description: "Merce", quantity: 1, unitPrice, vatRate: 22 }];
  // The id is made of day and price, so two bills in one test must differ in one of them. What is
  // passed in more comes last and can turn a sale into a purchase or set the VAT to nothing.
  return invoice({ id: `${issueDate} ${unitPrice}`, issueDate, lines, imposta: unitPrice * 0.22, ...more });
}

/** What alfa is told of its VAT. */
function told(...asked: Parameters<typeof answer>) {
  // Amounts are written with non-breaking spaces. They become plain ones here, or no pattern with
  // a space before the euro sign would match.
  return answer(...asked).text.replaceAll("\u00a0", " ");
}

/**
 * Own changes the company alfa alone, for example to quarterly payment. The query is spread over a
 * default that asks for the amount of VAT, so a case that sets only to undefined asks for all
 * taxes.
 */
function answer(day: string, invoices: Invoice[], query: Partial<Query>, own: Partial<Company> = {}) {
  const firm = firmOn(day);
  const companies = firm.companies.map((one) => (one.id === "alfa" ? { ...one, ...own } : one));
  const data = { ...firm, companies, invoices, cashLedgerDocuments: [] } as unknown as Snapshot;
  const asked: Query = { rows: ["taxes"], ask: "amount", only: { kind: ["iva"] }, ...query };
  return answerQuery(asked, contextOf(data, "partner", "alfa"));
}

const bought = { cycle: "passiva", supplierName: "Serre Nord", sdiState: "consegnata" } as const;

/**
 * The same range means different things by its second field: December as a tax period is the VAT
 * of December, while January as a due date brings up that same VAT, because it is paid then.
 */
const within = (from: string, to: string, by: "due" | "taxPeriod") => ({ periods: [{ from, to }], by });

/**
 * Day 0 of the next month stands for the last day of this one, so no table of month lengths is
 * needed: month 5 runs from 1 to 31 May.
 */
const ofMonth = (month: number) => within(dateIso(2026, month, 1), dateIso(2026, month + 1, 0), "taxPeriod");

const december = within("2026-12-01", "2026-12-31", "taxPeriod");
const inJanuary = within("2027-01-01", "2027-01-31", "due");
const againstLast = { time: { from: "2025-12-01", to: "2025-12-31" } };

// December 2025 came to 220: 193.60 of them are paid ahead. This one has 330 so far.
test.each<[what: string, query: Partial<Query>, told: RegExp]>([
  ["its VAT", { time: december }, /: 330,00 € \(1 versamento\), finora\.\n.* 193,60 € restano 136,40 € .*18\/01\/2027/],
  ["and what is left of it", { time: december, state: "open" }, /: 330,00 € \(2 versamenti\), di cui 136,40 € finora/],
  ["what is due in January", { time: inJanuary }, /: 136,40 € \(1 versamento\), finora/],
  ["and all taxes then", { time: inJanuary, ask: "when", only: undefined }, /^18\/01\/2027\. .*\n- IVA dicembre 2026/],
  ["a year ago", { time: december, against: againstLast }, /^110,00 € di più \(\+50,0%\)\. .*\n.*: 220,00 € \(1 vers/],
])("while December runs: %s", (_what, query, expected) => {
  // 1500 at 22 % is 330, and less the 193.60 paid ahead that leaves 136.40, due on 18 January
  // because the 16th is a Saturday. Asked by tax period the whole 330 is told, asked by due date
  // only the part that falls in January. Against last year's 220 it is 110 more, or half as much
  // again.
  expect(told("2026-12-20", [bill("2025-12-10", 1000), bill("2026-12-10", 1500)], query)).toMatch(expected);
});

test("nobody knows in the middle of December that its advance leaves nothing", () => {
  // 100 at 22 % is 22, far below the advance of 193.60. The rest is nothing so far, but invoices
  // up to 31 December can still change that, so the answer has to say "per ora".
  const invoices = [bill("2025-12-10", 1000), bill("2026-12-02", 100)];
  const line = /per ora non resta nulla da versare entro il 18\/01\/2027, contano le fatture fino al 31\/12\/2026/;
  expect(told("2026-12-09", invoices, { time: inJanuary, state: "open" })).toMatch(line);
});

test("of the last quarter the advance leaves less, and the surcharge on that alone", () => {
  const quarter = within("2026-10-01", "2026-12-31", "taxPeriod");
  const quarterly: Partial<Company> = { ivaPeriodicity: "trimestrale" };
  // 330 less 193.60 is 136.40, and 1 % on that gives 137.76. With the surcharge on the whole 330
  // the rest would come to 139.70. Advance and rest together are the 331.36 told further down.
  const invoices = [bill("2025-12-10", 1000), bill("2026-11-10", 1500)];
  const line = /tolto l'acconto di 193,60 € restano 137,76 € da versare entro il 16\/03\/2027/;
  expect(told("2026-12-20", invoices, { time: quarter }, quarterly)).toMatch(line);
  // Its December is no time of its own; in November the advance is known as well, and isn't VAT yet.
  expect(told("2026-12-20", invoices, { time: december }, quarterly)).toMatch(/: 331,36 € \(1 versamento\), finora/);
  expect(told("2026-11-20", invoices, { time: quarter }, quarterly)).toMatch(line);
});

// April comes to 220, May to 330 less 110; the quarter is paid with 1 %.
test.each([
  ["2026-04-01", "2026-04-30", /^IVA di aprile 2026 da sola: 220,00 €, .*\n.* 2° trimestre 2026: 444,40 €/],
  ["2026-05-01", "2026-05-31", /^IVA di maggio 2026 da sola: 220,00 €, 330,00 € sulle vendite meno 110,00 €/],
  ["2026-06-01", "2026-06-30", /^IVA di giugno 2026 da sola: 0,00 €/],
  ["2026-04-01", "2026-06-30", /^Tributi, /],
])("of whoever pays by quarter, the VAT from %s to %s", (from, to, expected) => {
  // April leaves 220 and May 330 less 110, again 220. Together that is 440, and with the 1 % it is
  // 444.40. A single month is told "da sola", without the surcharge, while the full quarter is an
  // ordinary period and begins like any other answer.
  const bills = [bill("2026-04-10", 1000), bill("2026-05-10", 1500), bill("2026-05-20", 500, bought)];
  const time = within(from, to, "taxPeriod");
  expect(told("2026-07-15", bills, { time }, { ivaPeriodicity: "trimestrale" })).toMatch(expected);
});

test.each([
  [500, /finora 330,00 €, con le fatture ancora da inviare 440,00 € da versare/],
  [-2000, /finora 330,00 €, con le fatture ancora da inviare a credito di 110,00 €/],
])("what a running month comes to with an invoice of %s that has still to be sent", (price, expected) => {
  // An invoice that hasn't been sent stays out of the running figure and is told as a second one.
  // 500 adds 110 to the 330 and makes 440; the negative 2000 takes 440 away and leaves a credit of
  // 110.
  const unsent = bill("2026-05-12", price, { state: "emessa", sdiState: "non_inviata" });
  const time = within("2026-05-01", "2026-05-31", "taxPeriod");
  expect(told("2026-05-15", [bill("2026-05-10", 1500), unsent], { time })).toMatch(expected);
});

const repaired = [{ id: "l1", description: "Riparazione serra", quantity: 1, unitPrice: 3000, vatRate: 22 }];

/**
 * No VAT rate, but a nature code: that is how the answer can name reverse charge as the reason why
 * no VAT is collected on these 4000 euro.
 */
const reverse = { description: "Pulizie", quantity: 1, vatRate: 0, vatNature: "N6.7" };

// March has left 440 of 660, April has taken 220 of them.
const sold = [bill("2026-03-10", 1000), bill("2026-04-10", 1000)];
/**
 * The purchase carries 660 of VAT against the 220 of March's sale. Its line has a description,
 * because the answer is expected to quote what the money was spent on.
 */
const repair = bill("2026-03-20", 3000, { ...bought, lines: repaired });
const without = bill("2026-03-12", 4000, { imposta: 0, lines: [{ ...reverse, id: "l1", unitPrice: 4000 }] });

test.each<[what: string, invoices: Invoice[], query: Partial<Query>, told: RegExp]>([
  [
    "the purchase behind it",
    [...sold, repair],
    { ask: "why" },
    /: marzo 2026 660,00 € contro 220,00 €\.\n.*Serre Nord/,
  ],
  ["and what it was for", [...sold, repair], { ask: "why" }, /\(Riparazione serra\) 660,00 €\n.* credito di 220,00 €/],
  ["sales without VAT", [...sold, without, repair], { ask: "why" }, /non incassi l'IVA: 4\.000,00 € in reverse charge/],
  [
    "since when",
    [bill("2026-02-10", 1000), ...sold, repair],
    { ask: "when", first: { which: "least", of: "date" } },
    /^Da marzo 2026\./,
  ],
])("where a credit comes from: %s", (_what, invoices, query, expected) => {
  // Value "credit" turns the question from what is owed to what is held. Asked "when" with the
  // least date, the answer names the month the credit began: February has only a sale, so it is
  // March.
  expect(told("2026-05-15", invoices, { value: "credit", ...query })).toMatch(expected);
});

test("where there is no credit, why: VAT on what was sold, and on what was bought", () => {
  // 220 on the sale less 110 on the purchase leaves 110 to pay. The answer must show both parts,
  // since a bare "no credit" wouldn't explain itself.
  const bills = [bill("2026-04-10", 1000), bill("2026-04-20", 500, bought)];
  const query: Partial<Query> = { value: "credit", time: within("2026-04-01", "2026-04-30", "taxPeriod") };
  expect(told("2026-05-15", bills, query)).toMatch(
    /^Nessun credito IVA\. IVA aprile 2026: 220,00 € sulle vendite meno 110,00 € sugli acquisti\. .*: 110,00 €/,
  );
});

test("whoever has a credit hears what is late all the same", () => {
  // April has 220 on sales and 660 on purchases, which makes a credit. March's 220 fell due before
  // that and has no payment, so the credit doesn't wipe it out.
  const bills = [bill("2026-03-10", 1000), bill("2026-04-10", 3000, bought), bill("2026-05-04", 200)];
  expect(told("2026-05-15", bills, { value: "credit" })).toMatch(/^Credito IVA.*\nGià scaduta: IVA marzo 2026/);
});

test("nobody has to pay the VAT of a month that has come to nothing so far", () => {
  const time = within("2026-05-01", "2026-05-31", "taxPeriod");
  // One invoice of 220 in VAT, taken once as a sale and once, through own, as a purchase. The
  // first leaves something to pay when the month is over, the second nothing so far.
  const owed = (own: Partial<Invoice>) =>
    told("2026-05-15", [bill("2026-05-10", 1000, own)], { state: "open", ask: "whether", time });
  expect(owed({})).toMatch(/^Non ancora, il periodo non è finito\. .*finora 220,00 €, entro il 16\/06\/2026/);
  expect(owed(bought)).toMatch(/^Da versare, .*: finora nulla da versare\./);
});

test("a past month whose VAT came to nothing has an answer", () => {
  const time = within("2026-04-01", "2026-04-30", "taxPeriod");
  // April has no invoice, but one of 4 May shows that the books went on after it. That later
  // invoice is what lets the answer say that nothing is owed, instead of that papers are missing.
  const { text, isEmpty } = answer("2026-05-15", [bill("2026-03-10", 1000), bill("2026-05-04", 200)], { time });
  expect(text).toMatch(/: nulla da versare\./);
  // Nothing to pay is a finding. Were it marked as empty, it would look the same as having no
  // data.
  expect(isEmpty).toBe(false);
  // The purchase gives April 110 in its favour. Though only open taxes are asked for, the answer
  // tells the credit as the reason why nothing is owed.
  const inCredit = [bill("2026-03-10", 1000), bill("2026-04-10", 500, bought), bill("2026-05-04", 200)];
  expect(told("2026-05-15", inCredit, { time, state: "open" })).toMatch(/^Nulla da versare\. .* a credito di 110,00 €/);
  // Where nothing has come since, nobody knows.
  expect(told("2026-05-15", [bill("2026-03-10", 1000)], { time })).toMatch(/^Non si può dire, mancano i documenti\./);
});

const advance: Partial<Query> = { only: { kind: ["iva"], matter: ["acconto"] } };

test.each([
  // 88 % of 220, and of 330 or 110.
  ["2026-12-20", 1500, /storico 193,60 €: 88% di 220,00 € .* previsionale 290,40 €: 88% di 330,00 € .* lo storico\./],
  ["2026-12-20", 500, /previsionale 96,80 €: .* conviene solo se l'IVA dicembre 2026 resta sotto 220,00 €\./],
  [
    "2026-11-20",
    500,
    /storico 193,60 €: .*\(IVA dicembre 2025\)\. Il previsionale conviene solo se .* sotto 220,00 €\./,
  ],
])("on %s the advance by both ways, with sales of %s in this December", (day, price, expected) => {
  // The days are compared as text: "2026-12-20" is greater than "2026-12", "2026-11-20" isn't. So
  // in November there is no sale of December yet, and only the condition for the second way can be
  // told.
  const invoices = [bill("2025-12-10", 1000), ...(day > "2026-12" ? [bill("2026-12-10", price)] : [])];
  expect(told(day, invoices, advance)).toMatch(expected);
});

// 88 % of the 220 of December 2025; its own December has 110 or 330.
test.each<[day: string, price: number, rhythm: Company["ivaPeriodicity"], told: RegExp]>([
  [
    "2027-01-10",
    500,
    "mensile",
    /^Acconto IVA dicembre 2026, scadenza 28\/12\/2026\. .* 193,60 €: .* bastavano 96,80 €/,
  ],
  ["2027-01-10", 1500, "mensile", /^Acconto IVA dicembre 2026, .* storico 193,60 €: 88% di 220,00 € \(.* 2025\)\.\n/],
  ["2027-02-20", 1500, "trimestrale", /^Acconto IVA 4° trimestre 2026, .* storico 193,60 €/],
  ["2027-03-20", 1500, "mensile", /\n- Acconto IVA dicembre 2027: da versare 290,40 €/],
])(
  "until the VAT of December is paid its advance is meant: on %s, with sales of %s",
  (day, price, rhythm, expected) => {
    // The VAT of December 2026 is due on 18 January by month and on 16 March by quarter. So on 20
    // February a quarterly payer still means the last advance, while on 20 March a monthly one
    // means that of 2027: 88 % of 330, or 290.40. With sales of 500 the advance could have been
    // 96.80, which is 88 % of 110.
    const invoices = [bill("2025-12-10", 1000), bill("2026-12-10", price)];
    const query: Partial<Query> = { ...advance, state: "open" };
    expect(told(day, invoices, query, { ivaPeriodicity: rhythm })).toMatch(expected);
  },
);

test("whoever pays by quarter pays ahead on the VAT that is left after credit, without its 1 % more", () => {
  // The purchase in the third quarter leaves a credit of 110, and the sale in the fourth has 440.
  // 440 less 110 is 330; the surcharge would make it 333.30, and the advance too high.
  const invoices = [bill("2025-09-10", 500, bought), bill("2025-11-10", 2000)];
  expect(told("2026-11-20", invoices, advance, { ivaPeriodicity: "trimestrale" })).toMatch(/: 88% di 330,00 € /);
});

test.each<[question: string, query: Partial<Query>, told: RegExp]>([
  [
    "Ho pagato l'IVA di maggio?",
    { state: "paid", ask: "whether", time: ofMonth(5) },
    /^Non ancora\. IVA maggio 2026: periodo/,
  ],
  [
    "Quando ho pagato l'IVA di maggio?",
    { state: "paid", ask: "when", time: ofMonth(5) },
    /^Non ancora: IVA maggio 2026/,
  ],
  // That of April is due now.
  [
    "Quant'è l'IVA di maggio?",
    { time: ofMonth(5) },
    /: 110,00 € .*\nScadenza di questo mese: IVA aprile 2026: da versare 220,00 €/s,
  ],
  [
    "Quando ho pagato l'IVA di marzo?",
    { state: "paid", ask: "when", time: ofMonth(3) },
    /^Nulla da versare: IVA marzo 2026: a credito/,
  ],
  // What was due in February is paid, or was nothing, but not its own.
  ["E a febbraio?", { state: "open", time: { ...ofMonth(2), by: "due" } }, /, di competenza febbraio 2026: 440,00 €/],
  [
    "Quante volte ho pagato l'IVA in ritardo?",
    { state: "delayed", ask: "number" },
    /^Nessuna versata in ritardo, 1 ancora aperta\. /,
  ],
  [
    "Di quanti giorni ho pagato tardi l'IVA di aprile?",
    { state: "delayed", first: { which: "most", of: "days" }, time: ofMonth(4) },
    /^Nessun ritardo\. IVA aprile/,
  ],
  [
    "Quanti giorni mancano?",
    { state: "open", ask: "when", first: { which: "next", of: "days" } },
    /^Tra 3 giorni, il 18\/05\/2026: IVA aprile/,
  ],
])("%s", (_question, query, expected) => {
  // February owes 440. March has 44 in its favour, which April's 264 use up, so April owes 220.
  // May has 110 so far. April's 220 are due on Monday 18 May, three days after the day of the
  // test.
  const invoices = [
    bill("2026-02-10", 2000),
    bill("2026-03-10", 200, bought),
    bill("2026-04-10", 1200),
    bill("2026-05-10", 500),
  ];
  expect(told("2026-05-15", invoices, query)).toMatch(expected);
});

test("what is paid ahead in a year is that on the income, too", () => {
  const time: Query["time"] = { by: "due", periods: [{ from: "2026-01-01", to: "2026-12-31" }] };
  const query: Partial<Query> = { only: { matter: ["acconto"] }, state: "open", time };
  // With the s flag the dot also crosses line ends, so both advances must be there, that on VAT
  // first. The query names no kind of tax.
  expect(told("2026-11-20", [bill("2025-12-10", 1000)], query)).toMatch(/- Acconto IVA .*- Secondo acconto/s);
});

test("who owed little in the last December pays no advance", () => {
  // The VAT of that December was 110, of which 88 % would be 96.80. The answer gives the 110 as
  // the reason, so that the reader can see why nothing is asked of him.
  expect(told("2026-12-20", [bill("2025-12-10", 500)], advance)).toMatch(/^Nessun acconto IVA: .* 110,00 € da versare/);
});

test.each([
  ["con lo storico quanto viene?", /^28\/12\/2026: Acconto IVA .* storico 193,60 €/],
  // How it is paid is no figure.
  ["e come lo pago?", undefined],
])("what the text on the advance doesn't say of a client: %s", async (question, expected) => {
  const data = { ...firmOn("2026-12-20"), invoices: [bill("2025-12-10", 1000)], cashLedgerDocuments: [] };
  const context = contextOf(data as unknown as Snapshot, "partner", "alfa");
  // The section is looked up by its title among those in the resources folder. The title there and
  // here must stay the same, or find returns undefined and the call after it gets no section.
  const section = (await allSections({ resourcesDir: "resources" })).find(
    ({ title }) => title === "Acconto IVA di dicembre",
  )!;
  const own = tellOwnFigures(section, { question, about: { company: ["alfa"] } }, context);
  // When no answer is expected, the expected value stays undefined and must equal the missing
  // text. Otherwise it is matched as a pattern.
  expect(own?.text.replaceAll("\u00a0", " ")).toEqual(expected && expect.stringMatching(expected));
});

// One day late: 0,0833 % of 182,60 and interest of a cent.
test.each(["se paga oggi che sanzione ha?", "quanto costa pagarla oggi?"])("%s", async (question) => {
  // 830 at 22 % is 182.60, due on Monday 18 May, so the 19th is the first day late. 0.0833 % of it
  // is 15 cents, and with one cent of interest 0.16: together 182.76.
  const data = { ...firmOn("2026-05-19"), invoices: [bill("2026-04-10", 830)], cashLedgerDocuments: [] };
  const context = contextOf(data as unknown as Snapshot, "partner", "alfa");
  const section = (await allSections({ resourcesDir: "resources" })).find(({ beside }) =>
    beside.includes("lateTaxes"),
  )!;
  const late = { time: within("2026-04-01", "2026-04-30", "taxPeriod") };
  const { text } = tellSection(section, { question, late, about: { kind: ["iva"] } }, context);
  expect(text.replaceAll("\u00a0", " ")).toMatch(/^Nei tuoi dati: .*: 182,76 €, di cui 0,16 € di sanzioni e interessi/);
  // What is late of one tax is no answer for another.
  expect(tellSection(section, { question, taxes: { kind: ["ritenute"] } }, context).text).not.toMatch(/Nei tuoi dati/);
});

test("so many days late is asked of what falls due next, and not of what is later already", () => {
  // VAT of April: 182,60. Ten days: 0,833 % and eight cents of interest.
  const bills = [bill("2026-03-10", 1000), bill("2026-04-10", 830)];
  // By 10 May the VAT of March, 220, is late already, and that of April is the next one due. Ten
  // days are counted for April alone: 182.60 and 1.60 make 184.20.
  const query: Partial<Query> = { state: "open", value: "lateCost", ask: "amount", daysLate: 10 };
  expect(told("2026-05-10", bills, query)).toMatch(
    /: 184,20 €, di cui 1,60 € di sanzioni e interessi, se paghi con 10 giorni di ritardo\./,
  );
});

test.each([
  ["2026-04", { accountingMovementId: "m1" }, "aprile 2026 si può chiudere, tutte le fatture sono registrate."],
  ["2026-04", {}, /^aprile 2026 non si può ancora chiudere\. Da registrare: Fattura .*, 1\.220,00 €\.$/],
  ["2026-05", { accountingMovementId: "m1" }, /^maggio 2026 non è ancora finito; aprile 2026 si può chiudere/],
])("whether %s can be closed, with an invoice of April %j", (month, posted, told) => {
  // The movement id is what marks an invoice as entered in the books. Without it April can't be
  // closed and the invoice is named with its total of 1220. May is still running on the 19th, so
  // the answer goes back to April.
  const data = { ...firmOn("2026-05-19"), invoices: [{ ...bill("2026-04-10", 1000), ...posted }] };
  const context = contextOf(data as unknown as Snapshot, "partner", "alfa");
  // A plain string has to be the whole answer, a pattern only has to match it.
  expect(closablePeriod(context, month)?.replaceAll("\u00a0", " ")).toEqual(
    typeof told === "string" ? told : expect.stringMatching(told),
  );
});

test("whether paying late costs anything is told by how much", () => {
  const query: Partial<Query> = { state: "late", value: "lateCost", ask: "whether" };
  // A yes would be true but of little use, so the sum is told though only "whether" was asked.
  expect(told("2026-05-19", [bill("2026-04-10", 830)], query)).toMatch(/: 182,76 €, di cui 0,16 € di sanzioni/);
});

test("the next tax is the VAT of the month that runs, where others are due later", () => {
  const next: Partial<Query> = { state: "open", ask: "when", first: { which: "next", of: "date" }, only: undefined };
  // On 25 July the month isn't over, yet its VAT already has a due day, 20 August. The filter on
  // VAT is lifted, so it has to come first among all taxes, and hasEmployees is switched off for
  // alfa.
  expect(told("2026-07-25", [bill("2026-07-10", 1000)], next, { hasEmployees: false })).toMatch(
    /^20\/08\/2026: IVA lug/,
  );
});
