/*
 * Checks the words an answer begins with, such as yes, not yet or paid but late, against the rows
 * it goes on to tell. Most cases take a firm on a fixed day, replace its payments or invoices, ask
 * answerQuery and match the start of the text; one calls yesOrNo alone and one goes through
 * answerAll. Paid tax forms made by paidForm are the main input: the day of the form and the tax
 * named in its row decide whether something is paid, late, an advance or one instalment of
 * several. Where invoices are paid, settleInvoice does it through an archive first, and the answer
 * is read from the archive's data.
 */
import { expect, test } from "vitest";
import { settleInvoice } from "../../../main/services/accounting/payments";
import { answerQuery } from "../../../main/services/assistant/answering";
import { answerAll } from "../../../main/services/assistant/pipeline";
import { ever, type Query, type Row, type RowState } from "../../../main/services/assistant/query";
import type { Asked } from "../../../main/services/assistant/reading/asked";
import { yesOrNo } from "../../../main/services/assistant/writer/verdict";
import type { CashLedgerDocument, Snapshot } from "../../../shared/contracts";
import { contextOf } from "../../support/assistant";
import { invoice, keeping } from "../../support/books";
import { f24Row } from "../../support/f24";
import { firmOn, partner } from "../../support/firm";

// What an answer begins with follows from the rows that are told, whatever the question was read as.

const paidForm = (paidAt: string, tax: string, total: number) =>
  ({
    ...{ id: `${tax} ${paidAt}`, companyId: "alfa", type: "f24", direction: "uscita", date: paidAt, dueDate: paidAt },
    ...{ paidAt, description: `F24 ${tax}`, total, amount: total, paymentStatus: "pagato", rows: [f24Row(tax, total)] },
    risk: { level: "verde", reasons: [], message: "" },
  }) as Partial<CashLedgerDocument> as CashLedgerDocument;

/**
 * Turns the non-breaking spaces of amounts into plain ones, so that the patterns can be typed with
 * an ordinary space.
 */
const plain = (text: string) => text.replaceAll("\u00a0", " ");
/**
 * Without a month no time is set at all, and the question is about VAT as a whole. With one, the
 * range is by tax period, so "2026-01" finds the VAT of January though it is paid in February.
 */
const ofVat = (month?: string): Partial<Query> => ({
  ...{ rows: ["taxes"], only: { kind: ["iva"] }, ask: "whether" },
  ...(month && { time: { by: "taxPeriod", periods: [{ from: `${month}-01`, to: `${month}-31` }] } }),
});

/** Alfa owes 132 euro each month. That of February was paid four days late. */
const forms = [
  paidForm("2026-02-16", "iva 2026-01", 132),
  paidForm("2026-03-20", "iva 2026-02", 132),
  paidForm("2026-04-16", "iva 2026-03", 132),
];

// The same question is asked on different days because the day changes the verdict. April's VAT is
// due on 18 May: on 2 May it isn't paid but nothing is late, on 20 May the comforting half has to
// go. A state can also turn a question round: with "late" a yes is bad news, with "paid" it is
// good news, so the opening can't follow from the ask alone.
test.each<[question: string, day: string, query: Partial<Query>, told: RegExp]>([
  ["Ho pagato l'IVA di gennaio?", "2026-05-02", { ...ofVat("2026-01"), state: "paid" }, /^Sì\. IVA gennaio/],
  [
    "E quella di febbraio?",
    "2026-05-02",
    { ...ofVat("2026-02"), state: "paid" },
    /^Pagata, ma in ritardo\. IVA febbraio/,
  ],
  ["È in tempo?", "2026-05-02", { ...ofVat("2026-02"), state: "inTime" }, /^Pagata, ma in ritardo\. IVA febbraio/],
  ["E quella di aprile?", "2026-05-02", { ...ofVat("2026-04"), state: "paid" }, /^Non ancora, ma niente è scaduto\. /],
  ["E quella di aprile?", "2026-05-20", { ...ofVat("2026-04"), state: "paid" }, /^Non ancora\. IVA aprile/],
  ["Siamo in regola con l'IVA?", "2026-05-20", { ...ofVat(), state: "late" }, /^Ci sono ritardi\. /],
  [
    "La LIPE del quarto trimestre è partita?",
    "2026-05-02",
    {
      ...{ rows: ["taxes"], state: "paid", ask: "whether", only: { kind: ["lipe"] } },
      time: { by: "taxPeriod", periods: [{ from: "2025-10-01", to: "2025-12-31" }] },
    },
    /^Non risulta\. LIPE 4 trimestre: non segnata come fatta, scadenza 02\/03\/2026/,
  ],
  // "Devo pagare?" and "ho finito?" ask for the opposite.
  ["Ho finito di pagare l'IVA?", "2026-05-02", { ...ofVat(), state: "open" }, /^C'è ancora da versare\. IVA aprile/],
  [
    "La 4 è stata mandata?",
    "2026-05-20",
    { rows: ["sales"], state: "sent", ask: "whether", only: { document: ["alfa-attiva-4"] } },
    /^Già inviata\. Fattura 4\/2026 /,
  ],
  // The same tax is owed each year.
  [
    "Siamo indietro con le tasse?",
    "2026-09-20",
    { rows: ["taxes"], state: "late", ask: "whether" },
    /importo non noto: .*IRES: saldo e primo acconto \(scadenza 30\/06\/2026\)/,
  ],
  // The next one is due in ten months.
  [
    "Il secondo acconto quando l'ho pagato?",
    "2027-01-20",
    { rows: ["taxes"], state: "paid", ask: "when", only: { kind: ["ires"], matter: ["secondo"] } },
    /^Non risulta\. Secondo acconto imposte: .*, scadenza 30\/11\/2026\.$/,
  ],
  ["Ho finito?", "2026-05-20", { rows: ["work"], state: "open", ask: "whether" }, /^C'è ancora da fare\. /],
  // Nothing is late of what is bought, but a tax is.
  [
    "Siamo in ritardo coi fornitori?",
    "2026-05-19",
    { rows: ["purchases"], state: "late", ask: "whether" },
    /^Qui nessun ritardo, ma c'è altro di scaduto\. .*\nGià scaduti:\n- .*IVA aprile 2026: da versare 132,00 €/s,
  ],
  [
    "Alfa è in ritardo?",
    "2026-05-19",
    { rows: ["sales"], state: "late", ask: "whether" },
    /^Qui nessun ritardo, ma c'è altro di scaduto\. .*\nGià scaduti:\n- .*IVA aprile 2026/s,
  ],
  [
    "A parte l'IVA c'è altro di scaduto?",
    "2026-05-19",
    { rows: ["purchases", "taxes"], state: "late", ask: "whether", only: { except: [["iva"]] } },
    /^Nessun altro ritardo(?!.*IVA aprile)/s,
  ],
  // What was told is left out, and nothing else.
  [
    "L'IVA è scaduta?, nient'altro?",
    "2026-05-19",
    {
      ...{ rows: ["purchases", "taxes"], state: "late", ask: "whether" },
      apart: { ...ofVat(), state: "late", rows: ["taxes"], ask: "whether" },
    },
    /^Nessun altro ritardo(?!.*IVA aprile)/s,
  ],
])("%s on %s", (_, day, query, told) => {
  // The three forms replace all payments of the firm. So VAT is paid up to March, and April's 132
  // are the first that can be open or late.
  const data = { ...firmOn(day), cashLedgerDocuments: forms } as Snapshot;
  // The defaults come first, and each case overrides them. A case that is made from ofVat brings
  // its own rows and ask.
  const { text } = answerQuery({ rows: [], ask: "amount", ...query }, contextOf(data, "partner", "alfa"));
  expect(plain(text)).toMatch(told);
});

test("whether an amount was paid is asked of what comes to it", () => {
  const firm = firmOn("2026-05-20");
  // April comes to 220 euro, and isn't paid.
  const invoices = firm.invoices.filter(({ id }) => id !== "alfa-passiva-4");
  // Without that purchase its VAT is no longer taken off, and April rises from 132 to 220. Thus
  // the two amounts can be told apart: 132 are paid months, 220 is the open one.
  const context = contextOf({ ...firm, invoices, cashLedgerDocuments: forms }, "partner", "alfa");
  // Lower and upper bound are the same, which asks for exactly this amount.
  const of = (amount: number) => ({ atLeast: { amount }, atMost: { amount } });
  const isPaid = (amount: number) =>
    answerQuery({ rows: ["taxes"], only: { kind: ["iva"] }, state: "paid", ask: "whether", ...of(amount) }, context);
  // February was paid late, but the question is only whether the 132 were paid, and all three
  // were.
  expect(isPaid(132).text).toMatch(/^Tutto pagato/);
  expect(isPaid(220).text).toMatch(/^Non ancora\. IVA aprile/);
});

test("of invoices that didn't all leave those are told that didn't, and as such", () => {
  const firm = firmOn("2026-05-20");
  // Two of alfa's invoices become drafts, the others keep their state. The answer must count and
  // list these two and begin with no, though most of the question's subject did leave.
  const invoices = firm.invoices.map((one) => (/^alfa-attiva-[45]$/.test(one.id) ? { ...one, state: "bozza" } : one));
  const context = contextOf({ ...firm, invoices } as Snapshot, "partner", "alfa");
  const { text } = answerQuery({ rows: ["sales"], state: "sent", ask: "whether" }, context);
  expect(plain(text)).toMatch(/^No\. Fatture da inviare allo SDI, .* \(2 fatture\)\.\n- Fattura 5\/2026 /);
});

test("of several clients of a firm each has his own day", () => {
  const data = { ...firmOn("2026-05-19"), cashLedgerDocuments: forms } as Snapshot;
  const ids = data.companies.map(({ id }) => id);
  // The context names no company, the query lists them all. Beta and Gamma share a due day and so
  // a line, and what is late already follows after the coming days, where it can't be taken for
  // one of them.
  const query: Query = { rows: ["taxes"], state: "open", ask: "when", only: { kind: ["iva"], company: ids } };
  const { text } = answerQuery(query, contextOf(data, "partner"));
  expect(plain(text)).toMatch(/^16\/06\/2026: Alfa .*\n20\/08\/2026: Beta .*; Gamma .*\nGià scaduti: Epsilon /);
});

/**
 * Duties are things to hand in, not sums to pay. They carry no amount, so their verdict rests on
 * due days and on marks in the firm's notes.
 */
const ofDuties: Partial<Query> = { only: { kind: ["duty"] }, ask: "whether" };
/**
 * Ids of deadlines, separated by spaces. That of the third quarter's LIPE isn't among them, so it
 * is the one found missing in December, after its day of 30 November.
 */
const marked = "lipe-q1-alfa-2026-Q1 lipe-q2-alfa-2026-Q2 cu-alfa-2026 iva-annuale-alfa-2026 lipe-q4-alfa-2025-Q4";

// Many firms never mark what they have handed in: then it is neither done nor late. Owners don't see the firm's deadlines.
test.each<[question: string, day: string, userId: string, done: string, query: Partial<Query>, told: RegExp]>([
  [
    "Gli invii sono fatti?",
    ...(["2026-10-10", "bookkeeper", ""] as const),
    { ...ofDuties, state: "paid" },
    /^Non risulta\. Adempimenti: 5 adempimenti\.\n- LIPE 2 trimestre: non segnata come fatta, scadenza 30\/09\/2026/,
  ],
  [
    "Siamo in ritardo con gli invii?",
    ...(["2026-10-10", "partner", ""] as const),
    { ...ofDuties, state: "late" },
    /^Da controllare\. .*: 5 adempimenti\.\n- LIPE 2 trimestre/,
  ],
  [
    "Gli invii sono fatti?",
    ...(["2026-10-10", "partner", marked] as const),
    { ...ofDuties, state: "paid" },
    /^Sì\. .*\n(?:- .*\n)+Il prossimo: Dichiarazione Redditi\/IRAP: entro il 02\/11\/2026/,
  ],
  [
    "Siamo in ritardo con gli invii?",
    ...(["2026-10-10", "partner", marked] as const),
    { ...ofDuties, state: "late" },
    /nessun ritardo/,
  ],
  [
    "Resta qualcosa da mandare?",
    ...(["2026-12-10", "partner", marked] as const),
    { ...ofDuties, state: "open" },
    /^Da controllare\. LIPE 4 .*\nNon risultano segnate come fatte: LIPE 3 trimestre \(scadenza 30\/11\/2026\)/,
  ],
  [
    "Cosa c'era da mandare a novembre?",
    ...(["2026-12-10", "partner", ""] as const),
    {
      ...ofDuties,
      state: "open",
      ask: "amount",
      time: { by: "due", periods: [{ from: "2026-11-01", to: "2026-11-30" }] },
    },
    /^Adempimenti non segnati come fatti, .*: 3 adempimenti\./,
  ],
  // That of the last year isn't meant any more.
  [
    "La CU è partita?",
    ...(["2027-02-10", "partner", ""] as const),
    { only: { kind: ["cu"] }, ask: "whether", state: "paid" },
    /^Non ancora\. Certificazione Unica: entro il 16\/03\/2027/,
  ],
  [
    "Siamo in ritardo con gli invii?",
    ...(["2026-10-10", "manager", ""] as const),
    { ...ofDuties, state: "late" },
    /: con il tuo ruolo non vedi questa parte/,
  ],
])("%s on %s, asked by %s, done: %s", (_, day, userId, done, query, told) => {
  // Wraps each id in a mark of its own; $& stands for the id that was matched. An empty list has
  // no match and leaves a note without marks, which is the case of a firm that never marks
  // anything.
  const content = done.replace(/\S+/g, "[studio-deadline:$&]");
  // One closed note for alfa carries all the marks together, so they have to be found inside the
  // text and not by one note for each deadline.
  const note = { companyId: "alfa", status: "chiusa", title: "Fatto", createdAt: day, content };
  const data = { ...firmOn(day), professionalNotes: [note] } as Partial<Snapshot> as Snapshot;
  // The user matters here. The manager gets told that his role doesn't show this part, which must
  // not read like "no delay".
  const { text } = answerQuery({ rows: ["taxes"], ask: "amount", ...query }, contextOf(data, userId, "alfa"));
  expect(plain(text)).toMatch(told);
});

test.each<[asked: RowState, is: RowState, told: string]>([
  ["open", "paid", "Già versato. "],
  ["paid", "open", "Non ancora. "],
])("how much is %s of a tax that is %s: it says whether it is paid", (state, is, told) => {
  // The row has just the fields this verdict needs. The cast hides that the others are absent, so
  // a verdict that begins to read another field needs it added here.
  const rows = [{ rows: "taxes", kind: ["ritenute"], states: [is] } as Partial<Row> as Row];
  const query: Query = { rows: ["taxes"], state, ask: "amount" };
  // Asked for an amount, the answer still opens with a verdict when the state that was asked for
  // and the one that is found disagree. Otherwise a sum already paid could be taken for one that
  // is due.
  expect(yesOrNo({ query, rows, holds: false, closed: [], apart: [], groups: [], arrears: [] })).toBe(told);
});

test("of INAIL, which perhaps isn't owed without staff, only whoever asks for it hears that no payment is known", () => {
  const firm = firmOn("2026-05-12");
  // Staff is switched off for all companies, which makes it doubtful whether INAIL is owed at all.
  const companies = firm.companies.map((one) => ({ ...one, hasEmployees: false }));
  const context = contextOf({ ...firm, companies }, "partner", "alfa");
  const late: Query = { rows: ["taxes"], state: "late", ask: "whether" };
  // Whoever names the tax hears of it, but as "non risulta": no payment is on record, and nobody
  // claims that there should be one.
  expect(answerQuery({ ...late, only: { kind: ["inail"] } }, context).text).toMatch(
    /^Non risulta versata\. INAIL.* importo non noto, scadenza 16\/02\/2026/,
  );
  const ofPremium = (query: Partial<Query>) =>
    answerQuery({ rows: ["taxes"], ask: "amount", only: { kind: ["inail"] }, ...query }, context).text;
  // What has no amount is neither paid nor as much as before.
  const [year, before] = ["2026", "2025"].map((one) => ({ from: `${one}-01-01`, to: `${one}-12-31` }));
  // Over all time a row without an amount could slip in among those that are settled. It must not
  // lead to "Già versato".
  expect(ofPremium({ state: "open", ask: "when", time: ever })).not.toContain("Già versato");
  // Both years lack an amount. Taken as zero they would be equal, and the answer would claim a
  // comparison that has no figures behind it.
  expect(ofPremium({ time: { by: "own", periods: [year!] }, against: { time: before! } })).toMatch(
    /^Non c'è ancora niente da confrontare\./,
  );
  // Neither the general question on delays nor the one on F24 forms names INAIL, so both have to
  // leave it out.
  for (const query of [late, { ...late, only: { kind: ["f24" as const] } }])
    expect(answerQuery(query, context).text).not.toContain("INAIL");
});

test("the advance of December keeps its name once it is paid, and is told only to whoever asks for it", () => {
  // The form speaks only of December's VAT and has no word of an advance. It is paid on 28
  // December, the day on which the advance falls due, and the answer is expected to call it that.
  const cashLedgerDocuments = [paidForm("2026-12-28", "iva 2026-12", 100)];
  const context = contextOf({ ...firmOn("2027-01-05"), cashLedgerDocuments } as Snapshot, "partner", "alfa");
  const told = (query: Partial<Query>) =>
    plain(answerQuery({ rows: ["taxes"], ask: "amount", ...query }, context).text);
  const only: Query["only"] = { kind: ["iva"], matter: ["acconto"] };
  expect(told({ only, state: "paid", ask: "whether" })).toMatch(
    /^Sì\. Acconto IVA dicembre 2026: versati 100,00 € il 28\/12\/2026/,
  );
  // "Before Christmas": it falls due just after it.
  const time: Query["time"] = { by: "due", periods: [{ from: "2026-01-01", to: "2026-12-24" }] };
  // The range ends on 24 December and the advance is due on the 28th, yet the payment of 100 has
  // to be found.
  expect(told({ only, state: "paid", time })).toContain("100,00 € (1 versamento)");
  // December's VAT is asked for without the matter "acconto". What was paid ahead must not be put
  // forward as if it were the whole.
  expect(told(ofVat("2026-12"))).not.toContain("Acconto");
});

test("what was paid of all that was due in December has the advance", () => {
  // Both forms fall due in December, though they belong to different months: November's VAT on the
  // 16th and the advance for December on the 28th. Asked by due date they are two payments, 132
  // and 100, together 232.
  const cashLedgerDocuments = [paidForm("2026-12-16", "iva 2026-11", 132), paidForm("2026-12-28", "iva 2026-12", 100)];
  const context = contextOf({ ...firmOn("2027-02-05"), cashLedgerDocuments } as Snapshot, "partner", "alfa");
  const time: Query["time"] = { by: "due", periods: [{ from: "2026-12-01", to: "2026-12-31" }] };
  const { text } = answerQuery(
    { rows: ["taxes"], only: { kind: ["iva"] }, state: "paid", ask: "whether", time },
    context,
  );
  expect(plain(text)).toMatch(/: 232,00 € \(2 versamenti\)\./);
});

test("an advance is a part of its VAT: it counts once, and has its own day", () => {
  // Two forms for the same tax period, the advance of 100 and the rest of 32. Asked by tax period
  // they make one VAT of 132 and count as one payment, while the list gives the rest its own day
  // and names the advance behind it.
  const cashLedgerDocuments = [paidForm("2026-12-28", "iva 2026-12", 100), paidForm("2027-01-18", "iva 2026-12", 32)];
  const context = contextOf({ ...firmOn("2027-01-25"), cashLedgerDocuments } as Snapshot, "partner", "alfa");
  const { text } = answerQuery({ rows: [], ...ofVat("2026-12"), state: "paid", ask: "amount" }, context);
  expect(plain(text)).toMatch(
    /: 132,00 € \(1 versamento\)\.\n- IVA dicembre 2026: versati 32,00 € il 18\/01\/2027.*, dopo l'acconto di 100,00 €$/,
  );
});

test("of several clients, too, the advance of a quarter isn't added to its VAT", () => {
  const data = firmOn("2027-01-20");
  // A sale in December 2025 with 440 of VAT. It gives Beta a last year to reckon an advance from,
  // which it wouldn't have to show otherwise.
  const before = invoice({
    ...{ id: "before", companyId: "beta", issueDate: "2025-12-10", imponibile: 2000, imposta: 440, totale: 2440 },
    lines: [{ id: "1", description: "Merce", quantity: 1, unitPrice: 2000, vatRate: 22 }],
  });
  // The list is replaced by a longer one and not changed in place.
  data.invoices = [...data.invoices, before];
  const time: Query["time"] = { by: "taxPeriod", periods: [{ from: "2026-10-01", to: "2026-12-31" }] };
  const asked: Query = { rows: ["taxes"], only: { kind: ["iva"] }, state: "open", ask: "when", per: "company", time };
  // 799.92 is twice 399.96, so two payments are counted. An advance listed as a payment of its own
  // would raise the count and be added to a sum that contains it already. It is mentioned first,
  // because its day came before 16 March.
  expect(plain(answerQuery(asked, contextOf(data, "partner")).text)).toMatch(
    /^16\/03\/2027\. Prima l'acconto, che ne fa parte\. .*: 799,92 € \(2 versamenti\)\./,
  );
});

test("of whoever pays by quarter a month's VAT is called by its quarter", () => {
  // February is asked for, but Beta has no VAT of February alone. The figure is that of the first
  // quarter, and the answer has to say so, or 399.96 would be taken for one month.
  const { text } = answerQuery(
    { rows: [], ...ofVat("2026-02"), ask: "amount" },
    contextOf(firmOn("2026-05-05"), "partner", "beta"),
  );
  expect(plain(text)).toMatch(/di competenza 1° trimestre 2026: 399,96 €/);
  // What was paid in March was the VAT of last year.
  const cashLedgerDocuments = [{ ...paidForm("2026-03-16", "iva 2025-12", 100), companyId: "beta" }];
  // The form is paid in March but names December 2025. The tax in its row decides, not the day of
  // payment, so the first quarter stays open.
  const context = contextOf({ ...firmOn("2026-05-20"), cashLedgerDocuments } as Snapshot, "partner", "beta");
  expect(plain(answerQuery({ rows: [], ask: "amount", ...ofVat("2026-03"), state: "paid" }, context).text)).toMatch(
    /^Non ancora\. IVA 1° trimestre 2026: da versare/,
  );
});

test("beside the clients whose VAT is in order stand those who owe some", () => {
  const data = { ...firmOn("2026-05-20"), cashLedgerDocuments: [] } as Snapshot;
  // Alfa's forms are copied for Epsilon with ids of their own. Alfa itself gets none in this test.
  const paid = forms.map((form) => ({ ...form, companyId: "epsilon", id: `epsilon ${form.id}` }));
  // February's VAT was paid on 20 March, four days late. It is moved to the 16th, so that Epsilon
  // has nothing against it.
  const onTime = paid.map((form) => ({ ...form, paidAt: form.paidAt === "2026-03-20" ? "2026-03-16" : form.paidAt }));
  // 18 May is the due day of April's VAT, so a payment on that day is still in time.
  const april = { ...paidForm("2026-05-18", "iva 2026-04", 132), companyId: "epsilon" };
  const context = contextOf({ ...data, cashLedgerDocuments: [...onTime, april] }, "partner");
  const query: Query = { rows: ["taxes"], state: "inTime", only: { kind: ["iva"] }, per: "company", ask: "amount" };
  // One client in four has nothing overdue. Alfa has no payment on record, so January to April are
  // open: four times 132 is 528. Those who owe are listed too, for "1 su 4" alone wouldn't tell
  // who the others are.
  expect(plain(answerQuery(query, context).text)).toMatch(
    /^Niente di scaduto: 1 su 4\.\n- Epsilon S\.r\.l\.\nVersamenti scaduti, IVA: .*\n- Alfa S\.r\.l\.: 528,00 €/,
  );
});

test("of whom nothing has come that is said first, and his empty months are no worst ones", async () => {
  const firm = firmOn("2026-12-10");
  // Only alfa loses its invoices from October on; the other companies keep theirs and show that
  // the firm's books went on. The dates are compared as text, so the month alone is enough as a
  // limit.
  const invoices = firm.invoices.filter(({ companyId, issueDate }) => companyId !== "alfa" || issueDate < "2026-10");
  const context = contextOf({ ...firm, invoices }, "partner");
  // Goes through answerAll and not answerQuery, with the query already read, so the question text
  // can stay empty. The installation has just the folder that is given here.
  const told = async (query: Partial<Query>) => {
    const asked: Asked = { is: "query", query: { rows: ["sales"], ask: "amount", ...query } };
    const setting = { question: "", context, installation: { resourcesDir: "resources" } as never };
    return plain((await answerAll([asked], setting)).content);
  };
  const missing = /^Nessun documento di Alfa S\.r\.l\. da ottobre 2026: /;
  const only = { company: ["alfa"] };
  // The gap is told before the sales, because the total is too low as long as papers are missing.
  expect(await told({ only })).toMatch(missing);
  const worst = await told({ only, per: "month", first: { which: "least", of: "amount" } });
  expect(worst).toMatch(missing);
  // The months since October have no sales on record. As zeros they would win the search for the
  // least month, though their sales aren't known.
  expect(worst).not.toMatch(/: 0,00 €/);
  // That no paper was asked for isn't that none is missing, and nobody knows the VAT of those months.
  expect(await told({ rows: ["requests"], state: "open" })).toMatch(
    /^Nessun documento di Alfa S\.r\.l\. da ottobre 2026\.\n/,
  );
  const october: Query["time"] = { by: "taxPeriod", periods: [{ from: "2026-10-01", to: "2026-10-31" }] };
  // Without invoices October's VAT isn't zero but unknown, and the answer names the lack of
  // documents instead of a sum.
  expect(await told({ rows: ["taxes"], only: { ...only, kind: ["iva"] }, time: october })).toMatch(
    /IVA ottobre 2026: nessun documento con IVA/,
  );
  // Of a time before that nothing is missing.
  const time: Query["time"] = { by: "own", periods: [{ from: "2026-03-01", to: "2026-03-31" }] };
  // March lies before the gap, so the answer starts with the sales at once. Beta below has no gap
  // at all.
  expect(await told({ only, time })).toMatch(/^Vendite/);
  expect(await told({ only: { company: ["beta"] } })).toMatch(/^Vendite/);
});

test("who owes since July isn't punctual, and an instalment is held against its own day", () => {
  const firm = firmOn("2026-10-15");
  // Each invoice is 1000 and 220 of VAT, fully owed. What is passed in more comes after these
  // values, which lets one invoice be split into instalments.
  const sold = (id: string, customerId: string, issueDate: string, dueDate: string, more = {}) =>
    invoice({
      ...{ id, number: id, customerId, issueDate, dueDate, state: "consegnata", sdiState: "consegnata" },
      ...{ lines: [{ id: "1", description: "Lavori", quantity: 1, unitPrice: 1000, vatRate: 22 }] },
      ...{ imponibile: 1000, imposta: 220, totale: 1220, amountDue: 1220, ...more },
      accountingMovementId: firm.movements[0]!.id,
    });
  // Two halves of 1220, while the invoice as a whole is due on 1 September. Against that day a
  // payment of 11 July would look 52 days early; against its own instalment it is ten days late.
  const installments = [
    { id: "first", dueDate: "2026-07-01", amount: 610 },
    { id: "second", dueDate: "2026-09-01", amount: 610 },
  ];
  const invoices = [
    sold("1", "Bianchi", "2026-05-01", "2026-05-31"),
    sold("2", "Bianchi", "2026-06-01", "2026-07-01"),
    sold("3", "Verdi", "2026-06-01", "2026-09-01", { installments }),
  ];
  // Keeps the data behind change, so that payments are entered by settleInvoice as in the program
  // itself. They have to be entered before archive.data is handed to a context.
  const archive = keeping({ ...firm, cashLedgerDocuments: [], invoices });
  const pay = (invoiceId: string, date: string, amount: number) =>
    archive.change(settleInvoice, { invoiceId, date, amount, accountCode: "100.001" }, partner);
  // Twenty days early. Taken alone it would make Bianchi the best payer, but his second invoice,
  // due on 1 July, is never paid here.
  pay("1", "2026-05-11", 1220);
  // Ten days after the first instalment was due, and on the day of the second.
  pay("3", "2026-07-11", 610);
  pay("3", "2026-09-01", 610);
  const query: Query = { rows: ["collections"], value: "days", per: "party", ask: "amount" };
  const { text } = answerQuery(
    { ...query, first: { which: "least", of: "amount" } },
    contextOf(archive.data, "partner", "alfa"),
  );
  // Verdi was ten days late with the first half and on time with the second, five days on average.
  // That is the best figure of somebody who owes nothing late, and still no reason to call him
  // punctual.
  expect(text).toMatch(/^Nessuno paga sempre in tempo, il migliore è Verdi: .* 5 giorni dopo la scadenza/);
  expect(text).not.toMatch(/- Bianchi|Adesso in ritardo/);
  // From 1 July to 15 October it is 106 days. A debt that is still running has no payment to be
  // averaged, so it is told ahead of those who have paid late.
  const worst = answerQuery(
    { ...query, first: { which: "most", of: "days" } },
    contextOf(archive.data, "partner", "alfa"),
  );
  // Who alone has paid so far isn't the best one, if he owes something, too.
  const alone = contextOf({ ...archive.data, invoices: archive.data.invoices.slice(0, 2) }, "partner", "alfa");
  expect(plain(answerQuery({ ...query, first: { which: "least", of: "days" } }, alone).text)).toMatch(
    /^Bianchi: .* Adesso in ritardo: Bianchi da 106 giorni/,
  );
  expect(plain(worst.text)).toMatch(/^Adesso in ritardo: Bianchi da 106 giorni \(1\.220,00 €\)\. Finora: Verdi: .*\n/);

  // Of somebody it is asked whether he owes anything that is late, of an invoice how it was paid.
  const paid = keeping({ ...firm, cashLedgerDocuments: [], invoices: [sold("4", "Neri", "2026-05-01", "2026-05-31")] });
  // Due on 31 May and paid on 10 June, ten days late and now settled.
  paid.change(settleInvoice, { invoiceId: "4", date: "2026-06-10", amount: 1220, accountCode: "100.001" }, partner);
  const isLate = (only: Query["only"]) =>
    answerQuery({ rows: ["sales"], state: "late", ask: "whether", only }, contextOf(paid.data, "partner", "alfa")).text;
  // The same invoice gets two openings. Asked of the customer, what counts is that he owes nothing
  // late today; asked of the invoice, that its payment came after its day.
  expect(isLate({ party: ["Neri"] })).toMatch(/^Ora niente è scaduto, prima sì\. Fattura 4/);
  expect(isLate({ document: ["4"] })).toMatch(/^Pagata, ma in ritardo\. Fattura 4/);
});

test("who was late once isn't the most punctual, and an invoice is told by its own payment", () => {
  const firm = firmOn("2026-10-15");
  const sold = (id: string, customerId: string, issueDate: string, dueDate: string) =>
    invoice({
      ...{ id, number: id, customerId, issueDate, dueDate, state: "consegnata", sdiState: "consegnata" },
      ...{ totale: 1220, amountDue: 1220, accountingMovementId: firm.movements[0]!.id },
    });
  const invoices = [
    sold("1", "Neri", "2026-05-01", "2026-05-31"),
    sold("2", "Neri", "2026-06-01", "2026-07-01"),
    sold("3", "Gialli", "2026-06-01", "2026-07-01"),
  ];
  const archive = keeping({ ...firm, cashLedgerDocuments: [], invoices });
  // Neri pays his first invoice ten days late and his second 29 days early, which is early on
  // average. Gialli pays one day early. Ranked by the average alone Neri would win, so a single
  // delay has to weigh more than that.
  for (const [invoiceId, date] of [
    ["1", "2026-06-10"],
    ["2", "2026-06-02"],
    ["3", "2026-06-30"],
  ] as const)
    archive.change(settleInvoice, { invoiceId, date, amount: 1220, accountCode: "100.001" }, partner);
  const context = contextOf(archive.data, "partner", "alfa");
  const best: Query = { rows: ["collections"], value: "days", per: "party", ask: "amount" };
  expect(answerQuery({ ...best, first: { which: "least", of: "days" } }, context).text).toMatch(
    /^Gialli: .*\nNon sempre in tempo:\n- Neri: 10 giorni di ritardo/s,
  );
  // By "own" the range goes by the invoice's own date. Neri's first invoice was paid in June but
  // issued in May, so its delay must not colour the answer on the second.
  const june: Query["time"] = { periods: [{ from: "2026-06-01", to: "2026-06-30" }], by: "own" };
  const inTime: Query = { rows: ["sales"], state: "inTime", ask: "whether", only: { party: ["Neri"] }, time: june };
  expect(answerQuery(inTime, context).text).toMatch(/^Sì\. Fattura 2\//);
});

test("whose books began last year, and have nothing of this one, is held against himself", () => {
  const firm = firmOn("2027-02-12");
  const year = (time: number) => ({ from: `${time}-01-01`, to: `${time}-12-31` });
  // Sales end in October 2026, and the question is asked in February 2027. The new year is empty,
  // the old one has something to compare it with.
  const invoices = firm.invoices.filter(({ issueDate }) => issueDate < "2026-11");
  const { text } = answerQuery(
    { rows: ["sales"], ask: "amount", time: { by: "own", periods: [year(2027)] }, against: { time: year(2026) } },
    contextOf({ ...firm, invoices }, "partner", "alfa"),
  );
  // The 2000 less are what had been sold in 2026 by the same day of the year. The 10,000 of that
  // whole year are told beside it, since setting six weeks against a year would exaggerate the
  // fall.
  expect(plain(text)).toMatch(/^2\.000,00 € di meno .*\nNel periodo 2026: 10\.000,00 €/);
});

test("what has neither sales now nor had any by the same day is compared with nothing", () => {
  const firm = firmOn("2027-02-12");
  // Compared as text, "2026-06-10" is greater than "2026-06", so June is kept. What is left runs
  // from June to October.
  const invoices = firm.invoices.filter(({ issueDate }) => issueDate > "2026-06" && issueDate < "2026-11");
  const year = (time: number) => ({ from: `${time}-01-01`, to: `${time}-12-31` });
  const { text } = answerQuery(
    { rows: ["sales"], ask: "amount", time: { by: "own", periods: [year(2027)] }, against: { time: year(2026) } },
    contextOf({ ...firm, invoices }, "partner", "alfa"),
  );
  // By 12 February there was nothing in either year. Zero against zero is no equal result, so it
  // must not be told as "no difference", least of all when sales did come later in 2026.
  expect(plain(text)).not.toContain("Differenza nulla");
});

test("a tax without an amount isn't known to be paid, a paper that is late has none", () => {
  // Becomes late through the due date added below: from 28 August to 15 September it is 18 days.
  const request = {
    id: "r",
    companyId: "gamma",
    title: "Estratto conto luglio",
    status: "richiesta",
    createdAt: "2026-08-01",
  };
  const studioDocumentRequests = [{ ...request, dueDate: "2026-08-28", visibility: "cliente_studio" }];
  const data = { ...firmOn("2026-09-15"), studioDocumentRequests } as unknown as Snapshot;
  const told = (query: Partial<Query>) =>
    plain(answerQuery({ rows: [], ask: "whether", ...query }, contextOf(data, "partner", "gamma")).text);
  // A paper has no amount, so the answer gives its day and delay and no remark on a missing sum.
  expect(told({ rows: ["requests"], state: "open" })).toMatch(
    /^Manca ancora qualcosa\. Estratto conto luglio: scadenza 28\/08\/2026, in ritardo di 18 giorni/,
  );
  // Here the missing amount does matter. Without a payment on record and without a sum the tax is
  // "non risulta versata", which claims neither that it was paid nor that it wasn't.
  expect(told({ rows: ["taxes"], state: "paid", only: { kind: ["inps"] } })).toMatch(
    /^Non risulta\. .*\n- INPS contributi fissi 3 rata: non risulta versata, importo non noto, scadenza 20\/08\/2026/s,
  );
});

// Each row lists the days on which 400 euro of income tax were paid, and sometimes what the form
// calls itself. The due days behind the verdicts are 30 June, 16 July, 20 August, 16 September and
// 16 October. So a start on 20 August is 51 days late, and a second payment on 25 August is 5 days
// late. One payment on 29 July is no delay: asked of June it is "yes, but later", asked of July a
// plain yes.
test.each<[forms: [day: string, description?: string][], query: Partial<Query>, told: RegExp]>([
  [
    [["2026-06-30"], ["2026-07-16"], ["2026-08-20"]],
    {},
    /^Sì\. IRES.*: versati 1\.200,00 € in 3 volte: 400,00 € il 30\/06\/2026, 400,00 € il 16\/07\/2026, 400,00 € il 20\/08\/2026\.$/,
  ],
  [[["2026-07-29"]], { state: "late" }, /^Nessun ritardo\. /],
  // When it was paid is asked of what was, and the rest stands beside it.
  [
    [["2026-06-30", "Rata 1 di 3"]],
    { ask: "when", time: undefined },
    /^30\/06\/2026: .*\nNon risult.*rate successive \(scadenza 16\/07\/2026\)/,
  ],
  // What was paid in a month is the part of that month, whatever is called by it.
  [[["2026-06-30"], ["2026-07-16"]], { ask: "amount" }, /: 400,00 € \(1 versamento\)\./],
  [
    [["2026-06-30"], ["2026-07-16"]],
    { state: undefined, ask: "amount", time: { by: "taxPeriod", periods: [{ from: "2026-07-01", to: "2026-07-31" }] } },
    /^Tributi, IRES, .*in scadenza luglio 2026: 400,00 € \(1 versamento\)\.\n.* il 16\/07\/2026$/,
  ],
  [[["2026-07-29"]], {}, /^Sì, ma dopo\. /],
  [[["2026-07-29"]], { time: { by: "due", periods: [{ from: "2026-07-01", to: "2026-07-31" }] } }, /^Sì\. /],
  // That of this year is to come.
  [[["2025-12-01"]], { time: undefined, only: { matter: ["secondo"] } }, /^(?!Sì)/],
  // Who has begun too late pays all of it late.
  [[["2026-08-20"]], {}, /^Pagata, ma in ritardo\. .* 51 giorni dopo la scadenza del 30\/06\/2026/],
  [[["2026-06-30"], ["2026-08-25"]], {}, /^Pagata, ma in ritardo\. .* 5 giorni dopo la scadenza del 20\/08\/2026/],
  // The rest may be paid ahead.
  [[["2026-06-30"], ["2026-07-16"], ["2026-08-20"], ["2026-08-25"]], {}, /^Sì\. /],
  [
    [
      ["2026-06-30", "Prima rata"],
      ["2026-07-16", "IRES, rata 2 di 3"],
    ],
    {},
    /^Solo le prime 2 rate\. .*, rate successive: non risulta versata, importo non noto, scadenza 20\/08\/2026/,
  ],
  // The rest of what was begun is owed, though its day is over and its amount isn't known.
  [
    [
      ["2026-06-30", "Rata 1 di 3"],
      ["2026-07-16", "Rata 2 di 3"],
    ],
    { state: "open", time: undefined },
    /^C'è ancora da versare\. .*- IRES.*, rate successive: non risulta versata, importo non noto, scadenza 20\/08\/2026/s,
  ],
  [
    [["2026-06-30"], ["2026-07-16"], ["2026-08-20", "Rata 3 di 5"]],
    {
      ask: "number",
      only: { matter: ["saldo"] },
      time: { by: "due", periods: [{ from: "2026-01-01", to: "2026-12-31" }] },
    },
    /3 versamenti, .*1\.200,00 €\.\n.*\nMancano ancora: .* entro il 16\/09\/2026; .*, rata 5 di 5: .* entro il 16\/10\/2026\./,
  ],
  [
    [
      ["2026-06-30", "Rata 1 di 5"],
      ["2026-07-16", "Rata 2 di 5"],
    ],
    { ask: "number", only: { matter: ["saldo"] } },
    /: 2 versamenti su 5 rate, 800,00 €\.\n/,
  ],
  // Each of those that are left is told in its own month.
  [
    [["2026-06-30", "Rata 1 di 4"]],
    { state: "open", time: { by: "due", periods: [{ from: "2026-09-01", to: "2026-09-30" }] } },
    /rata 4 di 4: importo non noto, entro il 16\/09\/2026/,
  ],
  [
    [
      ["2026-06-30", "Rata 1/2"],
      ["2026-07-16", "2a rata"],
    ],
    { only: { instalment: 2 } },
    /^Sì\. .*, 2a rata: versati 400,00 € il 16\/07\/2026\.$/,
  ],
  [
    [["2026-06-30", "Rata 1 di 3"]],
    { only: { instalment: 3 } },
    /^Nessun F24 pagato risulta come rata 3\. .* 400,00 € /,
  ],
  [
    [
      ["2026-06-30", "Rata 30/06/2026"],
      ["2026-07-16", "Rata 16/07/2026"],
    ],
    { only: { instalment: 2 } },
    /^Non so distinguere le rate: /,
  ],
  [[["2026-06-30"], ["2026-07-16"]], { only: { instalment: 2 } }, /^Non so distinguere le rate: .* 800,00 € /],
  // The last one that was paid isn't the last that was due.
  [
    [
      ["2026-06-30", "Rata 1 di 4"],
      ["2026-07-16", "Rata 2 di 4"],
    ],
    { ask: "amount", only: { matter: ["saldo"] }, first: { which: "last", of: "date" } },
    /Rata 2 di 4: versati 400,00 € .*\nManca ancora: .*, rate successive: .*20\/08\/2026/s,
  ],
])("income tax paid with %j", (payments, query, told) => {
  // A day without a description gets "IRES", which says nothing about instalments. Then their
  // order can't be told, and a question for the second one is answered with "Non so distinguere le
  // rate". "Rata 30/06/2026" holds a date and no number, so it doesn't help either.
  const cashLedgerDocuments = payments.map(([day, description = "IRES"]) => ({
    ...paidForm(day, "ires-saldo 2026", 400),
    description,
  }));
  // On 9 September the instalment of 20 August is past and that of 16 September still to come. So
  // with two payments the third one is missing, and with "Rata 1 di 4" the fourth can be told with
  // its day ahead.
  const context = contextOf({ ...firmOn("2026-09-09"), cashLedgerDocuments } as Snapshot, "partner", "alfa");
  // The default asks for what was due in June. A row that sets time to undefined drops it, because
  // the query is spread after it.
  const time: Query["time"] = { by: "due", periods: [{ from: "2026-06-01", to: "2026-06-30" }] };
  // Added to the kind, so a row can narrow the question to a matter or an instalment and still be
  // about IRES.
  const only = { kind: ["ires" as const], ...query.only };
  // The merged filter stands after the spread query. The other way round, a row with a filter of
  // its own would lose the kind and ask about all taxes.
  const { text } = answerQuery({ rows: ["taxes"], state: "paid", ask: "whether", time, ...query, only }, context);
  expect(plain(text)).toMatch(told);
});
