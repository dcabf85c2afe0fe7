/*
 * Puts structured queries to `answerQuery` over small sets of books and checks above all how the
 * told text begins, since its first words have to answer what was asked. The usual path is the
 * same: `firmOn` gives a firm on a fixed day, a test replaces some of its invoices or customers,
 * `contextOf` makes a context for one user and one company, and the text that comes back is
 * compared. Other tests hand a knowledge section, loaded once for the whole file, to `tellSection`
 * or `lateInterest`. Amounts are told with no-break spaces, so these are turned into plain ones
 * before a comparison that spells out a space.
 */
import { expect, test } from "vitest";
import { answerQuery } from "../../../main/services/assistant/answering";
import { allSections } from "../../../main/services/assistant/knowledge/guidance";
import type { Query } from "../../../main/services/assistant/query";
import { lateInterest } from "../../../main/services/assistant/writer/late-interest";
import { tellSection } from "../../../main/services/assistant/writer/section";
import type { Invoice } from "../../../shared/contracts";
import { contextOf } from "../../support/assistant";
import { invoice } from "../../support/books";
import { firmOn } from "../../support/firm";

/**
 * The sums follow from `net` at 22 %: 1000 gives 220 of VAT and 1220 both as total and as amount
 * due. `parts` is spread last and so wins over everything before it, but nothing is computed
 * again: whoever passes other lines or another `amountDue` has to keep the sums in agreement
 * himself.
 */
const bill = (id: string, description: string, net: number, parts: Partial<Invoice>) =>
  invoice({
    ...{ id, number: id, customerId: "alfa-cliente", issueDate: "2026-09-01", dueDate: "2026-10-01" },
    ...{ lines: [{ id: "1", description, quantity: 1, unitPrice: net, vatRate: 22 }] },
    ...{ imponibile: net, imposta: net * 0.22, totale: net * 1.22, amountDue: net * 1.22 },
    ...parts,
  });
/**
 * Spread into `bill`, this turns a sale into a purchase from the supplier. `as const` keeps
 * "passiva" a literal type, without which it wouldn't fit the field of an `Invoice`.
 */
const bought = { cycle: "passiva", customerId: "alfa-fornitore" } as const;

/** Sold for 2.000 euro, of which half is late since April; bought for 400, of which 100 are fuel. */
function contextWith(customer: object = {}) {
  // The day lies after 10 April and before 1 October, so bills 1 and 4 are overdue while 2 and 3
  // are open but not yet due. Another day would change many of the expected texts, and the days of
  // interest as well.
  const firm = firmOn("2026-09-15");
  // Bill 2 is owed without its VAT, so the open sales are 1220 + 1000 = 2220. Of these 1220 are
  // late: 1220 / 2220 = 55,0 %, and 1220 / 2440 = 50,0 % of what was sold with VAT. Fuel is 100 /
  // 400 = 25,0 % of the costs and 100 / 2000 = 5,0 % of the revenue.
  const invoices = [
    bill("1", "Consulenza", 1000, { issueDate: "2026-03-10", dueDate: "2026-04-10" }),
    bill("2", "Consulenza", 1000, {
      amountDue: 1000,
      lines: [{ id: "1", description: "Consulenza", quantity: 1, unitPrice: 1000, vatRate: 22, esigibilitaIva: "S" }],
    }),
    bill("3", "Gasolio", 100, bought),
    bill("4", "Stoffa", 300, { ...bought, issueDate: "2026-03-10", dueDate: "2026-04-10" }),
  ];
  // The override reaches the buyer alone; the supplier stays as the firm has him. With the default
  // empty object the buyer keeps his fields, too.
  const customers = firm.customers.map((one) => (one.id === "alfa-cliente" ? { ...one, ...customer } : one));
  // Movements and cash ledger documents are emptied together with the exchange of the invoices, so
  // that the expected sums rest on the four bills above.
  return contextOf({ ...firm, invoices, customers, movements: [], cashLedgerDocuments: [] }, "partner", "alfa");
}

/**
 * The last day comes from the caller because months differ in length. `name` needs its two digits,
 * as it goes straight into an ISO date.
 */
const month = (name: string, last: number) => ({ from: `2026-${name}-01`, to: `2026-${name}-${last}` });
/**
 * With `by: "due"` the month is held against the due date. Bill 3, due on 1 October, falls into
 * it; bill 4, due on 10 April, doesn't, though it is open as well.
 */
const october = { periods: [{ from: "2026-10-01", to: "2026-10-31" }], by: "due" as const };

// Each row gives the rule, the query and the beginning of the text. In the row with 200 days, bill
// 1 is late by 158 on 15 September, so nothing reaches the threshold, yet the bill has to be named
// beside the zero. In the rows about bill 2, `esigibilitaIva: "S"` is why 1000 of its 1220 are
// still to be collected: the customer pays the VAT to the State.
test.each<[rule: string, query: Partial<Query>, told: string]>([
  [
    "what was spent is told as a part of the costs and of the revenue",
    { rows: ["purchases"], value: "share", only: { matter: ["gasolio"] } },
    "25,0% dei costi (400,00 €) e 5,0% dei ricavi (2.000,00 €) senza IVA. ",
  ],
  [
    "what is late is held against what is open, and against what was sold, with its VAT",
    { rows: ["sales"], state: "late", value: "share" },
    "55,0% di tutto quello che è aperto (2.220,00 €) e 50,0% delle vendite con IVA, 2026 (2.440,00 €). ",
  ],
  [
    "what is left of one invoice is told with its total",
    { rows: ["sales"], only: { document: ["2"] } },
    "Vendite, Alfa S.r.l.: 1.000,00 € senza IVA, 1.220,00 € con IVA (1 fattura), da incassare ancora 1.000,00 €.",
  ],
  [
    "what falls due in a month stands before what is overdue",
    { rows: ["purchases"], state: "open", time: october },
    "Da pagare ai fornitori, Alfa S.r.l., in scadenza ottobre 2026: 122,00 € (1 fattura).\n- Fattura 3/2026",
  ],
  [
    "what is late by less than was asked is told beside it",
    { rows: ["sales"], state: "late", ask: "whether", atLeast: { days: 200 } },
    "Qui nessun ritardo, ma c'è altro di scaduto. Da incassare e già scaduto, Alfa S.r.l., da almeno 200 giorni: 0,00 €, non risulta nulla.\nGià scaduti:\n- Fattura 1/2026",
  ],
  [
    "why much was sold is told by who bought it",
    {
      rows: ["sales"],
      ask: "why",
      amounts: [],
      time: { periods: [{ from: "2026-09-01", to: "2026-09-30" }], by: "own" },
    },
    "Cliente di alfa: 1.000,00 € senza IVA, 1.220,00 € con IVA (1 fattura).",
  ],
  [
    "why a public body pays less than the total is told with its invoice",
    { rows: ["sales"], state: "open", ask: "why", only: { document: ["2"] } },
    "Fattura 2/2026 del 01/09/2026, Cliente di alfa, 1.220,00 €: da incassare 1.000,00 €, entro il 01/10/2026, l'IVA la versa il cliente allo Stato.",
  ],
  [
    "whether much depends on somebody is told by his part",
    { rows: ["sales"], value: "share", ask: "whether", only: { party: ["alfa-cliente"] } },
    "Più della metà: 100,0% di 2.000,00 € senza IVA. ",
  ],
  [
    "whether all comes from one is told by who that is",
    { rows: ["purchases"], value: "share", ask: "whether", per: "party" },
    "Uno solo: Fornitore di alfa. ",
  ],
  [
    "'è pagata?' and 'è da pagare?' begin alike: not yet due",
    { rows: ["purchases"], state: "paid", ask: "whether", first: { which: "last", of: "date" } },
    "Non ancora pagata, ma non è scaduta. Fattura 3/2026",
  ],
  [
    "'ha pagato tutto?' and 'deve ancora qualcosa?' as well: overdue",
    { rows: ["sales"], state: "open", ask: "whether", only: { party: ["alfa-cliente"] } },
    "Non tutto pagato. Da incassare, Cliente di alfa, Alfa S.r.l.: restano 2.220,00 €",
  ],
  [
    "two times are told one by one, and their sum",
    { rows: ["sales"], time: { periods: [month("03", 31), month("09", 30)], by: "own" } },
    [
      "Vendite, Alfa S.r.l., marzo 2026 e settembre 2026: 2.000,00 € senza IVA, 2.440,00 € con IVA (2 fatture).",
      "- marzo 2026: 1.000,00 € senza IVA, 1.220,00 € con IVA (1 fattura)",
      "- settembre 2026: 1.000,00 € senza IVA",
    ].join("\n"),
  ],
])("%s", (_rule, query, told) => {
  // The query is spread after the defaults, so a row that names its own `ask` or `rows` wins, and
  // one without `ask` asks for the amount.
  const { text } = answerQuery({ rows: [], ask: "amount", ...query }, contextWith());
  // The text is cut to the length of what is expected, so whatever follows may change without
  // breaking a row. The no-break space is replaced one for one and doesn't shift the cut. `toBe`
  // on a slice also spares the escaping of dots and brackets that a pattern would need.
  expect(text.replaceAll("\u00a0", " ").slice(0, told.length)).toBe(told);
});

/**
 * Two purchases of 100 net from one supplier, in February and in April, with ids such as "l02" and
 * "l04" that don't collide. One supplier comes to 200 and two of them to 400. The due date in
 * October keeps them from being late in May.
 */
const twice = (id: string, description: string, customerId: string) =>
  ["02", "04"].map((at) =>
    bill(`${id}${at}`, description, 100, { ...bought, customerId, issueDate: `2026-${at}-10`, dueDate: "2026-10-10" }),
  );

// The same four bills are asked for by thing, by supplier, and by one of each. All three ways have
// to give the same two parts and the same sum.
test.each<[asked: string, only: Query["only"]]>([
  ["things", { matter: ["energia", "telefono"], things: ["energia", "telefono"] }],
  ["suppliers", { party: ["light", "phone"] }],
  ["a supplier and what another one sells", { party: ["light"], matter: ["telefono"] }],
])("two %s are told one by one, and their sum", (_, only) => {
  const firm = firmOn("2026-05-15");
  const [seller] = firm.customers.filter(({ id }) => id === "alfa-fornitore");
  // Both suppliers are copies of the firm's own one and differ in `id` and `denominazione` alone.
  // They replace the whole register, so nobody else stands in it.
  const customers = ["light", "phone"].map((id) => ({ ...seller!, id, denominazione: id }));
  const invoices = [...twice("l", "Energia", "light"), ...twice("t", "Telefono", "phone")];
  const context = contextOf(
    { ...firm, customers, invoices, movements: [], cashLedgerDocuments: [] },
    "partner",
    "alfa",
  );
  const { text } = answerQuery({ rows: ["purchases"], ask: "amount", only }, context);
  // The pattern takes whole amounts that stand between ": " and " € senza", which are the net sums
  // after a label. The sums with VAT, such as 244,00, are passed over. It is written with plain
  // spaces, so the replacement has to come first.
  const amounts = text.replaceAll("\u00a0", " ").match(/(?<=: )\d+,00(?= € senza)/g);
  // Sorting makes the order of the lines irrelevant, and sorting as text is enough because the
  // three amounts are equally long. If nothing matches, `amounts` is null and the comparison fails
  // instead of throwing.
  expect(amounts?.sort()).toEqual(["200,00", "200,00", "400,00"]);
});

test.each<[asked: string, query: Partial<Query>, told: RegExp]>([
  [
    "when a customer usually pays, and so the next invoice",
    { rows: ["sales"], ask: "when", only: { party: ["alfa-cliente"] } },
    /^Incassi, .*: in media 30 giorni dalla fattura, alla scadenza \(\d incassi\).*\n.*con i soliti tempi verso il 09\/06\/2026/,
  ],
  [
    "when something is usually paid",
    { rows: ["payments"], ask: "average", only: { party: ["alfa-fornitore"] } },
    /^Verso il 20 del mese\. Pagamenti/,
  ],
])("%s", (_, query, told) => {
  // Here the firm keeps its own invoices and movements, as the habits that are told are drawn from
  // what was paid before.
  const context = contextOf(firmOn("2026-05-15"), "partner", "alfa");
  const { text } = answerQuery({ rows: [], ask: "amount", value: "days", ...query }, context);
  expect(text.replaceAll("\u00a0", " ")).toMatch(told);
});

test("of a regular bill that is paid it is told when the next one comes", () => {
  const firm = firmOn("2026-04-21");
  // ISO dates compare correctly as text. Without the invoices from April on, that of 20 March is
  // the last one, and it was paid on 20 April, the day before the one asked on. Though the query
  // asks for what is open, the next bill has to be foretold and the paid one told after it.
  const invoices = firm.invoices.filter(({ issueDate }) => issueDate < "2026-04-01");
  const asked: Query = { rows: ["purchases"], state: "open", ask: "when", only: { party: ["alfa-fornitore"] } };
  expect(answerQuery(asked, contextOf({ ...firm, invoices }, "partner", "alfa")).text).toMatch(
    /^La prossima verso aprile 2026\. L'ultima: Fattura .* del 20\/03\/2026, .*: pagata il 20\/04\/2026/,
  );
});

test("whoever holds two suppliers against each other is told their sums, not the largest bill", () => {
  const firm = firmOn("2026-05-15");
  const [seller] = firm.customers.filter(({ id }) => id === "alfa-fornitore");
  const customers = ["light", "phone"].map((id) => ({ ...seller!, id, denominazione: id }));
  // One bill of 150 is larger than each of the 100 from the other supplier, but smaller than their
  // sum of 200. Taking the largest bill would put "phone" first; comparing sums puts "light"
  // first, with 200 - 150 = 50 between them.
  const once = bill("t", "Telefono", 150, { ...bought, customerId: "phone", issueDate: "2026-03-10" });
  const data = { ...firm, customers, invoices: [...twice("l", "Energia", "light"), once] };
  const context = contextOf({ ...data, movements: [], cashLedgerDocuments: [] }, "partner", "alfa");
  const only = { party: ["light", "phone"] };
  const query: Query = { rows: ["purchases"], ask: "amount", only, first: { which: "most", of: "amount" } };
  expect(answerQuery(query, context).text.replaceAll("\u00a0", " ")).toMatch(
    /^light: 200,00 € .*\nDifferenza: 50,00 € senza IVA\.\n/,
  );
});

test("when the VAT of a month is due that was paid long ago is asked of the next one", () => {
  // `taxPeriod` means the month the VAT is for, not the day it is paid. That of December 2025 fell
  // due in January 2026, long before the day of this test, so the answer moves on by a year. 16
  // January 2027 is a Saturday, hence Monday the 18th.
  const time = { periods: [{ from: "2025-12-01", to: "2025-12-31" }], by: "taxPeriod" as const };
  const query: Query = { rows: ["taxes"], state: "open", ask: "when", only: { kind: ["iva"] }, time };
  const { text } = answerQuery(query, contextOf(firmOn("2026-10-15"), "partner", "alfa"));
  expect(text).toMatch(/^18\/01\/2027: IVA dicembre 2026/);
});

/**
 * Loaded once while the file itself is loaded, before any test runs. The folder is relative, so
 * the tests have to be started from the root of the project.
 */
const sections = await allSections({ resourcesDir: "resources" });
/**
 * The id is made of the module and the heading. If the heading is renamed nothing is found, and
 * the tests below fail where they use the section.
 */
const onInterest = sections.find(({ id }) => id === "legge-incassi/Quanti interessi a chi paga tardi")!;

// 1.220 euro for 158 days at 10,15 % a year: 1.220 x 0,1015 x 158 / 365 = 53,60.
test.each<[question: string, first: RegExp]>([
  [
    "e quanto sarebbero?",
    /^Nei tuoi dati: Cliente di alfa, circa 53,60 € di interessi .* 10,15% .* più 40,00 € di spese/,
  ],
  ["quanto per cento?", /^Quanti interessi/],
  ["quanti interessi chiedo a un privato?", /^Quanti interessi/],
])("whoever asks %j of interest reads first %s", (question, first) => {
  // The sum in question is bill 1 with its VAT, late since 10 April. The first question asks for
  // an amount and is answered from the books; those about the rate and about a private person have
  // to begin with the text of the section.
  expect(tellSection(onInterest, { question }, contextWith()).text.replaceAll("\u00a0", " ")).toMatch(first);
});

test("an accountant isn't told to ask the accountant alone, but where the rule stands", () => {
  const section = sections.find(({ id }) => id === "legge-altro/Pagare a rate")!;
  // Section, question, day and company stay the same, so the user alone can make the difference
  // between the two texts.
  const told = (user: string) =>
    tellSection(section, { question: "a rate?" }, contextOf(firmOn("2026-09-15"), user, "alfa"));
  // The address is read from the section, so a change of source in the knowledge doesn't break the
  // test.
  expect(told("partner").text).toContain(`controlla qui: ${section.sources[0]!.url}`);
  expect(told("manager").text).not.toContain("controlla qui");
});

test.each<[customer: object, isTold: boolean]>([
  [{ partitaIva: "" }, false],
  [{ denominazione: "Condominio Le Querce" }, false],
  [{ partitaIva: "", codiceSdi: "UFQ7T2" }, true],
])("for interest the rules between companies hold for %j: %s", (customer, isTold) => {
  // `undefined` stands for rules that don't apply. The first and the third row differ in
  // `codiceSdi` alone, and that turns the result. In the second the name is enough to rule the
  // customer out, as his other fields stay untouched.
  expect(lateInterest(contextWith(customer), onInterest.content, {}) !== undefined).toBe(isTold);
});

test("a customer who sells as well stands in the register twice, and is owed what his other half is", () => {
  const owed: Query = { rows: ["purchases"], state: "open", ask: "amount", only: { party: ["alfa-cliente"] } };
  // The buyer is given the VAT number of the supplier, which makes two entries of the register one
  // business.
  const vatNumber = firmOn("2026-09-15").customers.find(({ id }) => id === "alfa-fornitore")!.partitaIva;
  const told = (partitaIva: string) => answerQuery(owed, contextWith({ partitaIva })).text.replaceAll("\u00a0", " ");
  // The query names the buyer, but the purchases stand under the supplier: 122 + 366 = 488 with
  // VAT. They are found through the shared number, and with a different one they mustn't be.
  expect(told(vatNumber!)).toMatch(/: 488,00 €/);
  expect(told("00000000000")).not.toMatch(/488,00/);
});

test("when somebody pays is told of each of his invoices", () => {
  // Two equal sales that differ in number and due date. Both dates have to open the answer, the
  // earlier one first, and the sum follows: 2 x 1220 = 2440.
  const invoices = ["2026-10-01", "2026-11-01"].map((dueDate, at) =>
    bill(`${at + 1}`, "Consulenza", 1000, { dueDate }),
  );
  const data = { ...firmOn("2026-09-15"), invoices, movements: [], cashLedgerDocuments: [] };
  const query: Query = { rows: ["sales"], state: "open", ask: "when", only: { party: ["alfa-cliente"] } };
  const { text } = answerQuery(query, contextOf(data, "partner", "alfa"));
  expect(text.replaceAll("\u00a0", " ")).toMatch(/^01\/10\/2026 e 01\/11\/2026\. .*: 2\.440,00 € \(2 fatture\)\./);
});
