/*
 * Checks the Italian sentences that answer a query which is already structured, without reading
 * the question itself. The tests build a firm for a fixed day, change its invoices, F24 payments
 * or document requests, turn it into a context with `contextOf` and match the text of
 * `answerQuery` against a pattern. The same kind of context also goes to `missingFor`, which tells
 * whether papers are lacking, and to `groundsFor`, which tells whether bills that may be there
 * twice change a sum. The expected amounts rest on the day and the fixtures together, so a change
 * to either can move many rows.
 */
import { expect, test } from "vitest";
import { answerQuery, groundsFor, missingFor } from "../../../main/services/assistant/answering";
import type { Query } from "../../../main/services/assistant/query";
import type { CashLedgerDocument, Snapshot } from "../../../shared/contracts";
import { contextOf } from "../../support/assistant";
import { f24Row } from "../../support/f24";
import { firmOn, unpaid } from "../../support/firm";

/**
 * One day serves as date, due date and payment date, so the form counts as paid on time. It is
 * also the id, so two forms of one day would share it. The single row carries the whole total, and
 * `tax` names the tax with its period, such as "iva 2026-01" paid on 2026-02-16.
 */
const form = (paidAt: string, tax: string, total: number) =>
  ({
    ...{ id: paidAt, companyId: "alfa", type: "f24", direction: "uscita", date: paidAt, dueDate: paidAt, paidAt },
    ...{ description: `F24 ${tax}`, total, amount: total, paymentStatus: "pagato", rows: [f24Row(tax, total)] },
    risk: { level: "verde", reasons: [], message: "" },
  }) as Partial<CashLedgerDocument> as CashLedgerDocument;

/**
 * The sums in the first table rest on these payments of Alfa. Those of 2026 make 132 + 50 + 132 =
 * 314, and the 300 of December belong to the year before. February's VAT has no payment: on
 * 2026-04-20 it is the 132 that is overdue, and together with the two paid months it makes the 396
 * of the first quarter.
 */
const cashLedgerDocuments = [
  form("2025-12-16", "iva 2025-11", 300),
  form("2026-02-16", "iva 2026-01", 132),
  form("2026-03-16", "ritenute 2026-03", 50),
  form("2026-04-16", "iva 2026-03", 132),
];

/**
 * Gives a query a single period. `by` says what has to fall into it: a row's own date, the day it
 * is due or the period the tax is for. January's VAT, paid on 2026-02-16, is thus found with
 * "taxPeriod" under January and with "due" under February.
 */
const during = (from: string, to: string, by: "own" | "due" | "taxPeriod" = "own"): Pick<Query, "time"> => ({
  time: { by, periods: [{ from, to }] },
});
/**
 * The end is the 31st whatever the month, which holds for January and March, the two that are
 * asked for. A shorter month would get a day that doesn't exist.
 */
const monthOf = (month: string) => ({ from: `${month}-01`, to: `${month}-31` });
/**
 * These three are spread into a row first, so that what follows, such as `only`, `ask` or the
 * `time` from `during`, adds to them or replaces a field.
 */
const paid: Partial<Query> = { rows: ["taxes"], state: "paid" };
const late: Partial<Query> = { rows: ["taxes"], state: "late" };
const open: Partial<Query> = { rows: ["taxes"], state: "open" };

// The question only names the test; `answerQuery` gets the query beside it, so a row says nothing
// about how the wording is understood. The spread pair holds the day and the company, where
// `undefined` asks for the whole firm. With the flag `s` the dot runs across line breaks, so a
// lookahead such as `(?!.*Stima)` rules a word out in all that follows. The day matters as much as
// the query: on 2026-04-20 "F24 pagati a dicembre" has to tell of December 2025, although the
// query names December 2026.
test.each<[question: string, day: string, companyId: string | undefined, query: Partial<Query>, told: RegExp]>([
  [
    "Quante tasse ho pagato quest'anno?",
    ...(["2026-04-20", "alfa"] as const),
    { ...paid, ...during("2026-01-01", "2026-12-31") },
    /^Pagamenti, F24, .*2026: 314,00 € \(3 pagamenti\)/,
  ],
  [
    "F24 pagati a dicembre",
    ...(["2026-04-20", "alfa"] as const),
    { ...paid, only: { kind: ["f24"] }, ...during("2026-12-01", "2026-12-31", "due") },
    /^Pagamenti, F24, .*dicembre 2025: 300,00 €/,
  ],
  [
    "Ultimi F24 pagati",
    ...(["2026-04-20", "alfa"] as const),
    { ...paid, only: { kind: ["f24"] }, first: { which: "last", of: "date", count: 3 } },
    /: 314,00 € \(3 pagamenti\)/,
  ],
  [
    "IVA di gennaio e marzo, quando scade?",
    ...(["2026-04-20", "alfa"] as const),
    {
      ...open,
      only: { kind: ["iva"] },
      ask: "when",
      time: { by: "taxPeriod", periods: [monthOf("2026-01"), monthOf("2026-03")] },
    },
    /^Versati, IVA, .*: 264,00 € \(2 versamenti\)/,
  ],
  // Of a time without documents nothing is told, neither what is open today.
  [
    "Com'era andata l'estate 2025?",
    ...(["2026-04-20", "alfa"] as const),
    { rows: ["result"], ask: "overview", ...during("2025-06-01", "2025-08-31") },
    /^Non risulta nulla nei tuoi dati\.$/,
  ],
  [
    "IVA per trimestre",
    ...(["2026-11-20", "beta"] as const),
    { rows: ["taxes"], only: { kind: ["iva"] }, per: "quarter" },
    /\n- 1° trimestre 2026: 399,96 €.*\n- 2° trimestre 2026: .*\n- 3° trimestre 2026: .*\n- 4° trimestre 2026: /,
  ],
  // Until April the year that is over tells more.
  [
    "IVA per trimestre",
    ...(["2027-01-14", "beta"] as const),
    { rows: ["taxes"], only: { kind: ["iva"] }, per: "quarter" },
    /\n- 1° trimestre 2026: .*\n- 4° trimestre 2026: .*\n- 1° trimestre 2027: /s,
  ],
  ["Tasse scadute", "2026-02-10", "beta", late, /^Nessun ritardo\. Il prossimo: INPS .*16\/02\/2026\.$/],
  [
    "INPS scaduta",
    "2026-11-10",
    "gamma",
    { ...late, only: { kind: ["inps"] } },
    /^Versamenti scaduti, INPS.*\n- INPS .*1 rata.*\nDa controllare: .*\nCon le cifre del 2026/s,
  ],
  [
    "INPS versata nel 2026",
    ...(["2026-11-10", "gamma"] as const),
    { ...paid, only: { kind: ["inps"] }, ...during("2026-01-01", "2026-12-31") },
    /^Nessun versamento registrato\. Da versare, INPS.*\nCon le cifre del 2026/s,
  ],
  [
    "Perché non paga l'IVA il 16 ottobre?",
    ...(["2026-10-10", "beta"] as const),
    {
      rows: ["taxes"],
      ask: "why",
      only: { kind: ["iva"], company: ["beta"] },
      ...during("2026-10-16", "2026-10-16", "due"),
    },
    /^Beta .* versa l'IVA ogni trimestre\. 16\/11\/2026/,
  ],
  [
    "Il 16 ottobre verso l'IVA?",
    ...(["2026-10-10", "beta"] as const),
    { ...open, ask: "whether", only: { kind: ["iva"] }, ...during("2026-10-16", "2026-10-16", "due") },
    /^No\. Beta .* versa l'IVA ogni trimestre\. 16\/11\/2026/,
  ],
  [
    "Gli F24 di novembre, per tutti",
    ...(["2026-10-20", undefined] as const),
    { ...open, only: { kind: ["f24"] }, ...during("2026-11-01", "2026-11-30", "due") },
    /\n- Beta .*, entro il 16\/11\/2026 e 30\/11\/2026\n/,
  ],
  // The calendar of the next year is known before it begins.
  [
    "Scadenze fiscali di febbraio",
    ...(["2026-11-10", "delta"] as const),
    { ...open, ...during("2027-02-01", "2027-02-28", "due") },
    /^Da versare, .*febbraio 2027: INPS contributi fissi 1 rata, importo non noto\.\n(?!.*Stima)/s,
  ],
  [
    "Scadenze fiscali di dicembre",
    ...(["2026-11-10", "delta"] as const),
    { ...open, ...during("2026-12-01", "2026-12-31", "due") },
    /^Da versare, .*dicembre 2026: non risulta nulla in questo periodo\.(?!.*Stima)/s,
  ],
  // What fell due before, and has no known amount, isn't forgotten.
  [
    "Che tasse restano da pagare a dicembre?",
    ...(["2026-12-10", "alfa"] as const),
    { ...open, ...during("2026-12-10", "2026-12-31", "due") },
    /\nNon risultano versate, importo non noto: Secondo acconto imposte \(scadenza 30\/11\/2026\)/,
  ],
  [
    "Chi non ha ancora versato l'IVA di gennaio?",
    ...(["2026-04-20", undefined] as const),
    {
      ...{ ...open, per: "company", only: { kind: ["iva"], company: ["alfa", "delta"] } },
      ...during("2026-01-01", "2026-01-31", "taxPeriod"),
    },
    /^Nessuno ha ancora da versare\. Già versato: Alfa/,
  ],
  // Of the quarters that haven't ended nothing can be sent.
  [
    "Clienti con LIPE da inviare",
    ...(["2027-01-14", undefined] as const),
    { ...open, only: { kind: ["lipe"] }, per: "company" },
    /: 4 adempimenti\.\n- Alfa S\.r\.l\.: 1 adempimento\n/,
  ],
  [
    "Acconti ai fornitori",
    "2026-04-20",
    "alfa",
    { rows: ["payments"], state: "inPart" },
    /: 0,00 €, non risulta nulla\.$/,
  ],
  // Who pays every three months isn't behind with March.
  [
    "Chi non ha pagato l'IVA di marzo?",
    ...(["2026-04-20", undefined] as const),
    { ...open, only: { kind: ["iva"] }, per: "company", ...during("2026-03-01", "2026-03-31", "taxPeriod") },
    /: 132,00 € \(1 versamento\), già scaduti\.\n- Epsilon .*\nA parte, chi paga ogni tre mesi: Beta .*: da versare 399,96 €, entro il 18\/05\/2026; Gamma/,
  ],
  // What isn't late yet shows what a month costs.
  [
    "E se pago in ritardo?",
    ...(["2026-03-10", "alfa"] as const),
    { ...open, value: "lateCost", only: { kind: ["iva"] } },
    /, di cui .* di sanzioni e interessi, se paghi con 30 giorni di ritardo\.\n/,
  ],
  [
    "Se sistemo tutto il 18 maggio?",
    ...(["2026-04-20", "epsilon"] as const),
    { ...late, value: "lateCost", paidOn: "2026-05-18", only: { kind: ["iva"] } },
    /se paghi il 18\/05\/2026\.\nEntro quel giorno si paga anche: IVA aprile 2026: .*\. In tutto /,
  ],
  // A company's tax on its income is IRES, whatever it is called.
  [
    "L'acconto IRPEF di novembre quant'è?",
    ...(["2026-10-20", "alfa"] as const),
    { ...open, only: { kind: ["irpef"], matter: ["acconto"] }, ...during("2026-11-01", "2026-11-30", "due") },
    /IRES, "acconto".*: Secondo acconto imposte, importo non noto\./,
  ],
  // What is left of a year is that of all taxes, and not only of those on what was earned in it.
  [
    "Quali tasse non ho pagato quest'anno?",
    ...(["2026-07-10", "alfa"] as const),
    { ...open, ...during("2026-01-01", "2026-12-31") },
    /^Da versare, .*, in scadenza 2026: .*\n- IVA /s,
  ],
  [
    "E l'IRES a luglio?",
    ...(["2026-07-10", "alfa"] as const),
    { ...open, only: { kind: ["ires"] }, ...during("2026-07-01", "2026-07-31", "due") },
    /^Da versare, IRES, .*: non risulta nulla in questo periodo\.\nIl più vicino: /,
  ],
  // The last day of November was a Sunday.
  [
    "Quanto avevo dato di secondo acconto a fine novembre?",
    ...(["2026-06-17", "alfa"] as const),
    { rows: ["taxes"], state: "paid", only: { matter: ["secondo"] }, ...during("2025-11-01", "2025-11-30", "due") },
    /dal 01\/11\/2025 al 01\/12\/2025/,
  ],
  // The next one is still to come.
  [
    "E quella di aprile l'avevamo versata?",
    ...(["2027-02-10", "alfa"] as const),
    { ...paid, ask: "whether", only: { kind: ["iva"] }, ...during("2027-04-01", "2027-04-30", "due") },
    /^Sì\. IVA marzo 2026: versati 132,00/,
  ],
  // December's falls due in the next year, and is one of them.
  [
    "Ha pagato l'IVA dell'anno scorso?",
    ...(["2027-02-10", "beta"] as const),
    { ...paid, ask: "whether", only: { kind: ["iva"] }, ...during("2026-01-01", "2026-12-31", "due") },
    /di competenza 2026: /,
  ],
  [
    "I clienti hanno pagato l'IVA di marzo?",
    ...(["2026-05-20", undefined] as const),
    { ...paid, ask: "whether", only: { kind: ["iva"] }, ...during("2026-03-01", "2026-03-31", "taxPeriod") },
    /^Non ancora\. .*\n- Beta .*, IVA 1° trimestre 2026: da versare 399,96/s,
  ],
  [
    "Chi non ha versato il secondo acconto?",
    ...(["2026-12-10", undefined] as const),
    { ...open, only: { matter: ["secondo"] }, per: "company", ...during("2026-11-01", "2026-11-30", "due") },
    /importo non noto\.\n- .*: Secondo acconto imposte/,
  ],
  [
    "I mensili quanto versano il 16? Beta no?",
    ...(["2026-04-10", undefined] as const),
    { ...open, only: { kind: ["iva", "mensile"], company: ["beta"] }, ...during("2026-04-16", "2026-04-16", "due") },
    /^18\/05\/2026: .*IVA 1° trimestre 2026/,
  ],
  [
    "Siamo indietro con i fornitori del primo trimestre?",
    ...(["2026-05-15", "alfa"] as const),
    { rows: ["purchases"], state: "late", ask: "whether", ...during("2026-01-01", "2026-03-31") },
    /nessun ritardo.*\. Acquisti pagati, .*: 1\.200,00 € senza IVA/i,
  ],
  [
    "Le imposte sul reddito le ho versate in tempo?",
    ...(["2026-05-15", "alfa"] as const),
    {
      rows: ["taxes"],
      state: "inTime",
      ask: "whether",
      only: { kind: ["ires"] },
      ...during("2026-01-01", "2026-12-31", "due"),
    },
    /^Non ancora, ma niente è scaduto\. Da versare, /,
  ],
  // A firm means taxes, but suppliers have to be paid, too.
  [
    "Cosa deve pagare Alfa a maggio?",
    ...(["2026-05-05", "alfa"] as const),
    { ...open, ...during("2026-05-01", "2026-05-31", "due") },
    /^Da versare, .*maggio 2026: 132,00 € .*\nI fornitori sono a parte: 488,00 € \(1 fattura\)\.\n/,
  ],
  [
    "Scadenze di Alfa dal 19 al 25 maggio?",
    ...(["2026-05-19", "alfa"] as const),
    { ...open, ask: "when", ...during("2026-05-19", "2026-05-25", "due") },
    /^Nessuna tassa in questo periodo\. 20\/05\/2026: Fattura .*\nGià scaduti da prima: 264,00 €(?!.*Scadono anche)/s,
  ],
  [
    "Le spese di questo mese?",
    ...(["2026-05-05", "alfa"] as const),
    { rows: ["purchases"], ...during("2026-05-01", "2026-05-31") },
    /^Finora nessuna fattura di questo periodo\. .* in scadenza maggio 2026: 620,00 €/,
  ],
  [
    "Lì dentro c'è anche marzo?",
    ...(["2026-05-05", "alfa"] as const),
    {
      ...{ rows: ["taxes"], only: { kind: ["iva"] }, ...during("2026-03-01", "2026-03-31", "taxPeriod") },
      within: { ...{ rows: ["taxes"], state: "open", ask: "amount" }, ...during("2026-05-01", "2026-05-31", "due") },
    },
    /^No, è a parte\. .*marzo 2026/,
  ],
  // The sum isn't due on the day of a return.
  [
    "Scadenze di novembre?",
    ...(["2026-10-20", "alfa"] as const),
    { ...open, ask: "when", ...during("2026-11-01", "2026-11-30", "due") },
    /^16\/11\/2026 e 30\/11\/2026\. .*\n- .*entro il 02\/11\/2026/,
  ],
  [
    "Chi ha IVA arretrata, e di che periodo?",
    ...(["2026-05-20", undefined] as const),
    { ...late, only: { kind: ["iva"] }, per: "company" },
    /\n- Beta .*: 399,96 € \(IVA 1° trimestre 2026\)/,
  ],
  [
    "Il primo trimestre tutto insieme quanto fa?",
    ...(["2026-04-20", "alfa"] as const),
    { ...paid, only: { kind: ["iva"] }, ...during("2026-01-01", "2026-03-31", "taxPeriod") },
    /: 264,00 € \(2 versamenti\)\..*\nManca ancora: IVA febbraio 2026: .*; in tutto 396,00 €\./s,
  ],
  // A month of whoever pays by quarter is none that was paid then.
  [
    "Beta ha versato l'IVA di luglio?",
    ...(["2026-08-25", "beta"] as const),
    { ...paid, ask: "whether", only: { kind: ["iva"] }, ...during("2026-07-01", "2026-07-31", "taxPeriod") },
    /^Non ancora\. IVA 3° trimestre 2026: periodo ancora in corso, .*16\/11\/2026\./,
  ],
  [
    "Quando la versa?",
    ...(["2026-08-25", "beta"] as const),
    { ...open, ask: "when", only: { kind: ["iva"] }, ...during("2026-07-01", "2026-09-30", "taxPeriod") },
    /^16\/11\/2026: IVA 3° trimestre 2026: periodo ancora in corso, finora [\d.,]+ €\./,
  ],
  [
    "Oggi devo ancora qualcosa al fisco?",
    ...(["2026-04-20", "alfa"] as const),
    { ...open, ...during("2026-04-20", "2026-04-20", "due") },
    /^Già scaduti da prima: 132,00 € .*\nDa versare, /,
  ],
  // What customers had to pay then is no answer to it.
  [
    "Pagamenti di ottobre",
    ...(["2026-11-15", "alfa"] as const),
    { rows: ["purchases", "taxes"], state: "open", ...during("2026-10-01", "2026-10-31", "due") },
    /^(?!.*Da incassare)/s,
  ],
])("%s on %s, %s", (_, day, companyId, query, told) => {
  // The order counts: the four forms above replace whatever cash documents the firm brings along.
  // The firm is built anew for the day of each row, since what is late or still open follows from
  // it.
  const data = { ...unpaid(firmOn(day), "alfa-attiva-9"), cashLedgerDocuments } as Snapshot;
  // `rows` and `ask` are defaults that the row's query overrides, so a row without `ask` wants an
  // amount.
  const { text } = answerQuery({ rows: [], ask: "amount", ...query }, contextOf(data, "partner", companyId));
  // Amounts hold a no-break space before the euro sign, and the patterns an ordinary one.
  expect(text.replaceAll("\u00a0", " ")).toMatch(told);
});

/**
 * The id is made of company and title, so the same title twice for one company would clash.
 * Category and description are the same for all, which leaves the title to tell a query by matter
 * what was asked for. `dueDate` decides whether a request is late: on 2026-05-15 one due on
 * 2026-04-10 is, and one due on 2026-05-20 isn't.
 */
const request = (companyId: string, title: string, dueDate: string) => ({
  ...{
    id: `${companyId} ${title}`,
    companyId,
    title,
    description: "",
    category: "banca",
    status: "richiesta",
    dueDate,
  },
  createdAt: "2026-05-04T08:00:00Z",
});

/** Alfa has nothing of February, and March's bill twice; the second one is open. */
function contextOfGaps(companyId?: string) {
  const firm = firmOn("2026-05-15");
  // The `!` only quiets the compiler: with no such id the copy below would consist of an id and a
  // number, and the rows on the double bill would fail.
  const bill = firm.invoices.find(({ id }) => id === "alfa-passiva-3")!;
  // Sales and purchases of February both go, but only Alfa's. An issue date starts with year and
  // month, so the prefix takes out the whole month.
  const invoices = firm.invoices.filter((one) => one.companyId !== "alfa" || !one.issueDate.startsWith("2026-02"));
  // The second request covers several months, so a query for January has to find it by the range
  // in its title.
  const studioDocumentRequests = [
    request("alfa", "Fatture di febbraio", "2026-04-10"),
    request("alfa", "Corrispettivi da dicembre a febbraio", "2026-04-10"),
    request("alfa", "Estratto conto", "2026-05-20"),
  ];
  // The copy differs from the bill in id and number alone; the same date and amounts make it look
  // like a double. Its 88 € of VAT are deducted once more, so March shows 132 - 88 = 44 € to pay.
  const data = { ...firm, invoices: [...invoices, { ...bill, id: "again", number: "3/A" }], studioDocumentRequests };
  return contextOf(data as unknown as Snapshot, "partner", companyId);
}

// These rows lean on the gaps of `contextOfGaps`. February has no sales only because its papers
// are lacking, so the answer has to begin with "Non si può dire", and February must not come out
// as the worst month. The firm has five companies: `su 5` counts them all, and `without: ["beta"]`
// leaves `su 4`. Amounts are written as `132,00.€`, since no-break spaces aren't replaced here and
// the dot matches either kind.
test.each<[question: string, query: Partial<Query>, told: RegExp]>([
  ["Cosa devo ai fornitori?", { rows: ["purchases"], state: "open" }, /\nForse doppia: Fattura 3\/A.*, già pagata il /],
  [
    "Cosa devo ai fornitori?",
    { rows: ["purchases"], state: "open" },
    /\nSenza la fattura forse doppia sarebbero [\d.,]+.€, non [\d.,]+.€\.$/,
  ],
  [
    "Quanta IVA devo per marzo?",
    { rows: ["taxes"], state: "open", only: { kind: ["iva"] }, ...during("2026-03-01", "2026-03-31", "taxPeriod") },
    /\nSenza la fattura forse doppia sarebbero 132,00.€, non 44,00.€\.$/,
  ],
  [
    "Allora la pago o no?",
    { rows: ["purchases"], state: "open", ask: "whether", only: { document: ["again"] } },
    /^Forse già pagata il 20\/04\/2026\. Prima di pagare confronta gli originali\.\nForse doppia: Fattura 3\/A/,
  ],
  [
    "A novembre 2025 quanto avevo fatturato?",
    { rows: ["sales"], ...during("2025-11-01", "2025-11-30") },
    /^Non si può dire: i documenti cominciano da gennaio 2026\. Vendite, /,
  ],
  [
    "A febbraio quanto ho venduto?",
    { rows: ["sales"], ...during("2026-02-01", "2026-02-28") },
    /^Non si può dire, mancano i documenti\. Vendite, /,
  ],
  [
    "Più di gennaio?",
    {
      ...{ rows: ["sales"], ...during("2026-02-01", "2026-02-28") },
      against: { time: { from: "2026-01-01", to: "2026-01-31" } },
    },
    /^Non si può dire, mancano i documenti\. Vendite, /,
  ],
  [
    "Il mese peggiore?",
    {
      ...{ rows: ["sales"], only: { company: ["alfa"] }, per: "month", first: { which: "least", of: "amount" } },
      ...during("2026-01-01", "2026-04-30"),
    },
    /^(?!.*febbraio)gennaio 2026: .*\nVendite, .*, gennaio 2026 e dal 01\/03\/2026 al 30\/04\/2026:\n/s,
  ],
  ["Cosa scade?", { ...open, ask: "when", ...during("2026-05-18", "2026-05-24", "due") }, /\n- Estratto conto: entro/],
  [
    "Le fatture di febbraio le ho mandate?",
    {
      rows: ["requests"],
      state: "done",
      ask: "whether",
      only: { matter: ["fatture"] },
      ...during("2026-02-01", "2026-02-28"),
    },
    /^No\. Fatture di febbraio: scadenza 10\/04\/2026/,
  ],
  [
    "Alfa è in regola o manca qualcosa?",
    { rows: ["requests"], state: "open", ask: "whether", only: { company: ["alfa"] } },
    /^Manca ancora qualcosa\. .*\nÈ scaduto anche: IVA /s,
  ],
  [
    "I corrispettivi di gennaio li ha mandati?",
    {
      ...{ rows: ["requests"], state: "done", ask: "whether", only: { matter: ["corrispettivi"] } },
      ...during("2026-01-01", "2026-01-31", "taxPeriod"),
    },
    /^No\. Corrispettivi da dicembre a febbraio: scadenza/,
  ],
  [
    "Quali clienti sono in regola con i documenti?",
    { rows: ["requests"], state: "inTime", per: "company" },
    /^Niente in sospeso: 4 su 5\.\n- Beta .*\n- Alfa S\.r\.l\.: Fatture di febbraio/s,
  ],
  [
    "Chi è in regola?",
    { rows: ["result"], ask: "overview", per: "company" },
    /^Niente di scaduto: \d su 5\.\n(?!- Alfa)/,
  ],
  ["Come va Alfa? Its figures, and not what is late.", { rows: ["result"], ask: "overview" }, /^Vendite, /],
  [
    "Alfa è in regola?",
    { rows: ["result"], ask: "overview", isOfOrder: true },
    /^Ci sono ritardi\. È scaduto:(?:\n- .*)+$/,
  ],
  [
    "Beta è in regola? E gli altri?",
    { rows: ["result"], ask: "overview", isOfOrder: true, only: { without: ["beta"] } },
    /^Niente di scaduto: \d su 4\./,
  ],
  [
    "Chi non deve niente ai fornitori?",
    { rows: ["purchases"], state: "open", per: "company", isOfOthers: true },
    /^Niente da pagare: \d su 5\.\n(?!- Alfa)/,
  ],
  [
    "Chi ha mandato le fatture di febbraio?",
    { rows: ["requests"], state: "done", per: "company", ...during("2026-02-01", "2026-02-28", "taxPeriod") },
    /^Fatture arrivate, febbraio 2026: (?!.*Alfa).*\nSenza fatture: .*Alfa/,
  ],
  [
    "Posso chiudere marzo?",
    {
      rows: ["work"],
      state: "open",
      ask: "whether",
      only: { kind: ["closure"] },
      ...during("2026-03-01", "2026-03-31", "taxPeriod"),
    },
    /^Da sistemare prima di chiudere:\n- Chiusura di marzo 2026/,
  ],
  [
    "Gli F24 sono pronti?",
    { rows: ["work"], state: "open", ask: "whether", only: { kind: ["f24"] } },
    /^C'è ancora da fare\. .*, da preparare/s,
  ],
])("%s", (_, query, told) => {
  // A query that splits its answer or leaves a company out is asked of the whole firm, and the
  // others of Alfa alone. `per: "month"` counts as a split, too, which is why the row on the worst
  // month names Alfa in `only.company` itself; without that it would cover all five companies.
  const context = contextOfGaps((query.per ?? query.only?.without) ? undefined : "alfa");
  expect(answerQuery({ rows: [], ask: "amount", ...query }, context).text).toMatch(told);
});

test("a month of which the papers never came isn't one without sales", () => {
  // Both months end on the 28th here, which is the whole of February 2026 and leaves out the last
  // three days of March.
  const asked = (month: string): Query => ({ rows: ["sales"], ask: "amount", ...during(`${month}-01`, `${month}-28`) });
  const context = contextOfGaps("alfa");
  // Lacking papers are told as a text, and `undefined` means that there is nothing to warn of, as
  // in March, which has documents.
  expect(missingFor(asked("2026-02"), context)).toMatch(/^Nessun documento di Alfa S\.r\.l\. di febbraio 2026: /);
  expect(missingFor(asked("2026-03"), context)).toBeUndefined();
  // That nobody owes anything is only known of what has come.
  const owed: Query = { rows: ["sales"], state: "open", ask: "whether" };
  // For a party that isn't in the data an empty result proves nothing, as February's papers might
  // name it. The same query without a party gets no warning, although the same papers are lacking.
  expect(missingFor({ ...owed, only: { party: ["nobody"] } }, context)).toMatch(/^Nessun documento /);
  expect(missingFor(owed, context)).toBeUndefined();
});

// By 2026-08-20 nothing of Alfa has come since April, and the answers must not take the silence
// for good news. So even "È a posto?" gets "Non si può dire", followed by the overdue request. The
// weakest month can't be one from May to August, and `[1-9]` demands a sum that doesn't start with
// zero. Where April is the only month with sales, there is no best one to name.
test.each<[question: string, query: Partial<Query>, told: RegExp]>([
  [
    "È a posto?",
    { ...paid, ask: "whether" },
    /^Non si può dire: mancano i documenti da maggio 2026\.\nÈ scaduto:\n- Fatture da maggio: scadenza 10\/07\/2026/,
  ],
  [
    "È in pari con l'IVA?",
    { ...late, ask: "whether", only: { kind: ["iva"] } },
    /^Non si può dire: mancano i documenti da maggio 2026\.\nÈ scaduto:\n- Fatture da maggio(?!.*da incassare)/s,
  ],
  [
    "Il mese più fiacco di consulenza?",
    {
      ...{ rows: ["sales"], only: { matter: ["consulenza"] }, per: "month", first: { which: "least", of: "amount" } },
      ...during("2026-01-01", "2026-12-31"),
    },
    /^(?!maggio|giugno|luglio|agosto)\S+ 2026: [1-9]/,
  ],
  [
    "Il mese migliore da aprile?",
    {
      ...{ rows: ["sales"], per: "month", first: { which: "most", of: "amount" } },
      ...during("2026-04-01", "2026-08-20"),
    },
    /^Non si può dire: c'è solo aprile 2026\.\nVendite, /,
  ],
])("of whom nothing has come for months: %s", (_, query, told) => {
  const firm = firmOn("2026-08-20");
  // Dates are compared as text: "2026-04-30" is smaller than "2026-05", and "2026-05-01" is
  // greater, since it goes on after the same beginning. Alfa thus keeps what was issued through
  // April. All lines get one description, so that a query for the matter "consulenza" finds every
  // invoice that is left.
  const invoices = firm.invoices
    .filter(({ companyId, issueDate }) => companyId !== "alfa" || issueDate < "2026-05")
    .map((one) => ({ ...one, lines: one.lines.map((line) => ({ ...line, description: "Consulenza" })) }));
  // Each month's VAT is paid in the month after it: `place` 0 is January and gives 2026-02-16,
  // `place` 3 is April and gives 2026-05-16. The fixed zero before the number only works up to
  // `place` 7.
  const cashLedgerDocuments = ["2026-01", "2026-02", "2026-03", "2026-04"].map((month, place) =>
    form(`2026-0${place + 2}-16`, `iva ${month}`, 132),
  );
  const studioDocumentRequests = [request("alfa", "Fatture da maggio", "2026-07-10")];
  const data = { ...firm, invoices, cashLedgerDocuments, studioDocumentRequests } as unknown as Snapshot;
  expect(answerQuery({ rows: [], ask: "amount", ...query }, contextOf(data, "partner", "alfa")).text).toMatch(told);
});

// One copy lowers March's VAT to 132 - 88 = 44, which is still to pay, so April isn't touched. Two
// copies make 132 - 176 = -44, a credit, which is carried into the next month. April then rests on
// the doubled bills as well, though none of them is dated in it.
test.each([
  [1, false],
  [2, true],
])(
  "a bill of March that is there %i times more changes April's VAT where it leaves a credit: %s",
  (count, isDoubled) => {
    const firm = firmOn("2026-05-15");
    const bills = firm.invoices.filter(({ id }) => id === "alfa-passiva-3");
    // Each copy needs an id of its own; all else, the number included, stays as in the bill.
    // `bills` is a list, so every copy is one, too, and `flat` has to join them below.
    const again = Array.from({ length: count }, (_, place) => bills.map((one) => ({ ...one, id: `again ${place}` })));
    const context = contextOf({ ...firm, invoices: [...firm.invoices, ...again.flat()] }, "partner", "alfa");
    const april = { ...during("2026-04-01", "2026-04-30", "taxPeriod"), only: { kind: ["iva" as const] } };
    expect(groundsFor({ rows: ["taxes"], ask: "amount", ...april }, context).isDoubled).toBe(isDoubled);
    const march = { ...during("2026-03-01", "2026-03-31", "taxPeriod"), only: { kind: ["iva" as const] } };
    // `withoutDouble` sets the VAT without the suspected copies against the present one. Where the
    // sign differs, the text has to say which sum is to pay and which is a credit; 132 against 44,
    // both to pay, needs no such words.
    const { withoutDouble } = groundsFor({ rows: ["taxes"], ask: "amount", ...march }, context);
    expect(withoutDouble?.replaceAll("\u00a0", " ")).toBe(
      isDoubled
        ? "Senza le fatture forse doppie sarebbero 132,00 € da versare, non 44,00 € a credito."
        : "Senza la fattura forse doppia sarebbero 132,00 €, non 44,00 €.",
    );
  },
);
