/*
 * Runs queries of the assistant against hand-made rows and checks what comes back: which rows, in
 * what order, worth how much, and what is told beside them. The run takes a query and a function
 * that hands out the rows of one kind; the sum is then taken with the same query, because the
 * query decides whether a row counts with its net or with what is left of it. The clock is set to
 * 4 September 2026, and what is late, still to come or of this year follows from it. One archive
 * is shared by the tables and several tests, while others bring rows of their own.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { run } from "../../../main/services/assistant/executor/run";
import { sumOf } from "../../../main/services/assistant/executor/worth";
import {
  ever,
  type Kind,
  type Period,
  type Query,
  type Row,
  type RowKind,
} from "../../../main/services/assistant/query";

// Only Date is faked, so timers and promises run as usual. The dates in the rows are fixed, and
// without a fixed day what is open today would be late tomorrow. "void" keeps the hook from
// returning anything, as vitest takes a function returned here for a cleanup.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-09-04T08:00:00.000Z") }));
// Also ends whatever day a test has set for itself, so that it doesn't reach the next one.
afterEach(() => void vi.useRealTimers());

/**
 * The order of the spreads matters: defaults first, then a total equal to the net, then what the
 * caller gives, which wins over both. With net 500 alone the total is 500; with total 610 beside
 * it, it is 610. The id serves as title and document, too, so a row can be found by any of them.
 * Nothing is set for what is left, which stays undefined unless it is given.
 */
const row = (rows: RowKind, id: string, more: Partial<Row>): Row => ({
  ...{ rows, id, documentId: id, title: id, companyId: "alfa", matter: [], kind: ["invoice"], states: [] },
  ...{ net: 0, total: more.net ?? 0 },
  ...more,
});
/**
 * The last day isn't computed: a month of 31 days has to say so, or its period ends a day early,
 * and February would need its own number.
 */
const month = (period: string, last = 30): Period => ({ from: `${period}-01`, to: `${period}-${last}` });
const year = (name: number): Period => ({ from: `${name}-01-01`, to: `${name}-12-31` });

const paid: Row["states"] = ["sent", "paid"];
/**
 * States add up instead of replacing each other. What is late is open as well, so a query for open
 * rows finds both this and the next combination.
 */
const open: Row["states"] = ["sent", "open"];
const late: Row["states"] = ["sent", "open", "late"];
const sale = (id: string, partyId: string, date: string, net: number, more: Partial<Row>) =>
  row("sales", id, { partyId, date, net, ...more });
/**
 * The amount is used for the net and for what is left, and the due date is the row's own date,
 * too. What is passed last overrides them, even with undefined: that is how the row "advance" has
 * a net of 198 and nothing known of what is left.
 */
const vat = (id: string, taxPeriod: Period, dueDate: string, left: number, more: Partial<Row> = {}) =>
  row("taxes", id, {
    taxPeriod,
    dueDate,
    date: dueDate,
    net: left,
    left,
    kind: ["iva", "f24"],
    states: ["open"],
    ...more,
  });
/**
 * Has no net unless one is given, so the cases on it are about which row answers and not about a
 * sum.
 */
const incomeTax = (id: string, dueDate: string, more: Partial<Row>) =>
  row("taxes", id, { companyId: "epsilon", kind: ["ires", "f24"], date: dueDate, dueDate, ...more });

/**
 * The day of payment decides the rest: with one the 100 are paid and nothing is left, without one
 * they are open and late. Kinds are split at the space, so "irpef irap" makes one payment for two
 * taxes. The number of an instalment stands nowhere but in the id, which is also the title.
 */
const ofKappa = (id: string, kinds: string, dueDate: string, paidDate?: string) =>
  incomeTax(id, dueDate, {
    ...{ companyId: "kappa", kind: kinds.split(" ") as Row["kind"], paidDate, net: 100 },
    ...(paidDate ? { states: ["paid"], left: 0, paid: 100 } : { states: ["open", "late"], left: 100 }),
  });

/**
 * A row added here can change sums and orders in many cases, so one that serves a single rule is
 * better built in its own test. Rows set apart, like drafts, refused invoices and the VAT of a
 * running month, stay out of ordinary sums. Some rows are split for the cases on parts: "light"
 * has 100 for energy and 30 for transport, and "rates" has 50 overdue and 150 due at the end of
 * September.
 */
const archive: Row[] = [
  vat("first", { from: "2026-01-01", to: "2026-03-31" }, "2026-05-18", 0, { companyId: "theta", states: ["paid"] }),
  vat("second", { from: "2026-04-01", to: "2026-06-30" }, "2026-08-20", 0, { companyId: "theta", states: ["paid"] }),
  sale("old", "rossi", "2025-03-10", 700, { states: paid, left: 0, dueDate: "2025-04-10" }),
  sale("autumn", "rossi", "2025-11-10", 300, { states: paid, left: 0, dueDate: "2025-12-10" }),
  sale("may", "rossi", "2026-05-10", 1000, { states: late, left: 400, dueDate: "2026-06-10" }),
  sale("august", "rossi", "2026-08-10", 500, { states: open, left: 500, dueDate: "2026-10-10" }),
  sale("bianchi", "bianchi", "2026-08-20", 800, { states: late, left: 800, dueDate: "2026-08-30" }),
  sale("today", "bianchi", "2026-09-04", 50, { states: paid, left: 0, dueDate: "2026-09-04" }),
  sale("draft", "bianchi", "2026-09-03", 90, { states: ["draft"], left: 0, isApart: true }),
  sale("refused", "rossi", "2026-09-01", 70, { states: ["refused"], left: 0, isApart: true }),
  row("purchases", "light", {
    partyId: "enel",
    date: "2026-07-01",
    net: 130,
    states: paid,
    left: 0,
    matter: ["610.024 Energia elettrica", "610.020 Trasporto"],
    parts: [
      { account: "610.024", matter: ["610.024 Energia elettrica"], net: 100, total: 122 },
      { account: "610.020", matter: ["610.020 Trasporto"], net: 30, total: 36.6 },
    ],
  }),
  row("purchases", "parcel", { partyName: "Corriere Lampo", date: "2026-07-02", net: 12, states: paid, left: 0 }),
  row("purchases", "cloth", { date: "2026-07-03", net: 500, states: paid, left: 0, matter: ["Stoffa e spedizione"] }),
  row("purchases", "rates", {
    partyId: "enel",
    date: "2026-08-01",
    dueDate: "2026-08-31",
    net: 300,
    states: late,
    left: 200,
    dues: [
      { id: "first", dueDate: "2026-08-31", left: 50, states: late },
      { id: "second", dueDate: "2026-09-30", left: 150, states: open },
    ],
  }),
  row("money", "bank", { net: 2000, kind: ["bank"], date: "2026-09-04" }),
  sale("fifth", "verdi", "2024-03-01", 500, { total: 610, states: paid, left: 0 }),
  sale("punctual", "verdi", "2024-03-01", 10, { states: paid, left: 0, dueDate: "2024-04-01", paidDate: "2024-03-30" }),
  sale("tardy", "verdi", "2024-03-01", 20, { states: paid, left: 0, dueDate: "2024-04-01", paidDate: "2024-04-11" }),
  vat("advance", month("2026-09"), "2026-12-28", 0, {
    companyId: "delta",
    net: 198,
    left: undefined,
    restDue: "2027-03-16",
  }),
  vat("running", month("2026-09"), "2026-10-16", 7, { companyId: "delta", states: [], isApart: true }),
  vat("to-come", month("2026-10", 31), "2026-11-16", 0, { companyId: "zeta", left: undefined, isApart: true }),
  vat("july", month("2026-07", 31), "2026-08-20", 40, { states: ["open", "late"] }),
  vat("august-vat", month("2026-08", 31), "2026-09-16", 60, { credit: 5 }),
  vat("september", month("2026-09"), "2026-10-16", 10, { states: [], isApart: true, credit: 9 }),
  row("taxes", "in-part", {
    companyId: "gamma",
    kind: ["ritenute"],
    dueDate: "2026-08-20",
    net: 300,
    left: 200,
    paid: 100,
    states: late,
  }),
  row("taxes", "ahead", {
    companyId: "gamma",
    kind: ["ritenute"],
    dueDate: "2026-10-16",
    net: 0,
    left: 0,
    paid: 50,
    states: [],
    isApart: true,
  }),
  row("taxes", "premium", { kind: ["inail", "f24"], dueDate: "2026-02-16", states: ["open", "late"] }),
  vat("quarter", { from: "2026-04-01", to: "2026-06-30" }, "2026-08-20", 30, { companyId: "beta" }),
  incomeTax("unknown", "2025-06-30", { states: ["open", "late"] }),
  incomeTax("in-june", "2026-06-30", { states: ["paid"], paidDate: "2026-06-30", left: 0 }),
  incomeTax("in-november", "2026-11-30", { states: ["open"] }),
  ofKappa("irap-paid", "irap", "2026-06-30", "2026-07-30"),
  ofKappa("both-paid", "irpef irap", "2025-12-01", "2025-12-01"),
  ofKappa("irap-before", "irap", "2025-06-30", "2025-06-30"),
  ofKappa("IRPEF, rata 1 di 2", "irpef", "2026-07-16", "2026-07-20"),
  ofKappa("IRPEF, rata 2 di 2", "irpef", "2026-08-20"),
  row("parties", "without-pec", { kind: ["customer"], fields: { email: "a@b.it" } }),
  row("parties", "with-pec", { kind: ["customer"], fields: { pec: "a@pec.it" } }),
];

/**
 * Undefined and an empty list mean different things: the journal is closed to the user, while a
 * kind without any rows, such as collections, is open and has nothing in it.
 */
const rowsOf = (rows: RowKind) => (rows === "journal" ? undefined : archive.filter((one) => one.rows === rows));

/**
 * "satisfies" checks the object against Query but keeps its narrow type, so the spreads below
 * still know exactly which fields are set.
 */
const sales = { rows: ["sales"], ask: "amount" } satisfies Query;
const taxes = { rows: ["taxes"], ask: "amount" } satisfies Query;
/**
 * Periods by the row's own date, or, for what was paid, by the day of payment; the next helper
 * goes by the day on which something falls due.
 */
const own = (...periods: Period[]) => ({ periods, by: "own" }) as const;
const due = (...periods: Period[]) => ({ periods, by: "due" }) as const;
const rossi = { party: ["rossi"] };
/**
 * The company is fixed, because other companies in the archive have taxes as well and their rows
 * would get into the answer.
 */
const ofTax = (...kind: Kind[]) => ({ company: ["kappa"], kind });

/** What is asked, and which rows answer it with what amount. */
const cases: [rule: string, query: Query, ids: string[], amount?: number][] = [
  ["without a state what counts is added up, of this year", sales, ["today", "bianchi", "august", "may"], 2350],
  ["with one exactly the rows in it", { ...sales, state: "refused" }, ["refused"], 70],
  ["open rows of all years are worth what is left", { ...sales, state: "open" }, ["may", "bianchi", "august"], 1700],
  [
    "a condition binds only the rows that know it",
    { rows: ["money", "sales"], state: "open", only: rossi, ask: "amount" },
    ["may", "bank", "august"],
    2900,
  ],
  ["without whoever is left out", { ...sales, state: "open", only: { without: ["rossi"] } }, ["bianchi"], 800],
  ["a bound on days", { ...sales, state: "late", atLeast: { days: 60 } }, ["may"], 400],
  [
    "'entro' has what is overdue with it",
    { ...sales, state: "open", time: due({ from: "", to: "2026-09-30" }) },
    ["may", "bianchi"],
    1200,
  ],
  [
    "instalments fall due one by one",
    { rows: ["purchases"], state: "open", time: due(month("2026-09")), ask: "amount" },
    ["second"],
    150,
  ],
  [
    "late is only the instalment whose day is over",
    { rows: ["purchases"], state: "late", ask: "amount" },
    ["first"],
    50,
  ],
  [
    "of an invoice only the lines that are spoken of",
    { rows: ["purchases"], only: { matter: ["energia"] }, ask: "amount" },
    ["light"],
    100,
  ],
  [
    "of an invoice that is partly for what is left out the rest counts",
    { rows: ["purchases"], only: { except: [["stoffa"], ["elettricita", "energia"]] }, ask: "amount" },
    ["rates", "parcel", "light"],
    342,
  ],
  [
    "of a register those who lack what is asked for",
    { rows: ["parties"], state: "missing", only: { kind: ["customer"] }, ask: ["pec"] },
    ["without-pec"],
  ],
  [
    "what only mentions something like it isn't meant",
    { rows: ["purchases"], only: { matter: ["corriere", "spedizione"] }, ask: "amount" },
    ["parcel"],
    12,
  ],
  [
    "what a word begins is spoken of",
    { rows: ["purchases"], only: { matter: ["trasporti"] }, ask: "amount" },
    ["light"],
    30,
  ],
  [
    "the VAT of a month that runs isn't owed yet",
    { ...taxes, state: "open", only: { company: ["alfa"] } },
    ["july", "august-vat"],
    100,
  ],
  [
    "but is told with the month in which it falls due",
    { ...taxes, state: "open", only: { company: ["alfa"] }, time: due(month("2026-10", 31)) },
    ["september"],
    10,
  ],
  [
    "and beside what does",
    { ...taxes, state: "open", only: { company: ["alfa"] }, time: due({ from: "2026-09-01", to: "2026-10-31" }) },
    ["august-vat", "september"],
    70,
  ],
  [
    "so is that of a month to come",
    { ...taxes, state: "open", only: { company: ["zeta"] }, time: due(month("2026-11")) },
    ["to-come"],
  ],
  [
    "which isn't owed by who asks for all he owes",
    { ...taxes, state: "open", only: { company: ["zeta"] }, time: ever },
    [],
  ],
  [
    "whether a tax is paid is asked of the last one that was due",
    { ...taxes, only: { kind: ["ires"] }, state: "paid", ask: "whether" },
    ["in-june"],
  ],
  [
    "also of a year that still runs",
    { ...taxes, only: { kind: ["ires"] }, state: "paid", ask: "whether", time: due(year(2026)) },
    ["in-june"],
  ],
  [
    "by the period it is owed for",
    { ...taxes, only: { company: ["alfa"] }, time: { periods: [month("2026-07", 31)], by: "taxPeriod" } },
    ["july"],
    40,
  ],
  [
    "who settles by quarter owes for June what its quarter comes to",
    { ...taxes, only: { company: ["beta"] }, time: { periods: [month("2026-06")], by: "taxPeriod" } },
    ["quarter"],
    30,
  ],
  [
    "and for July nothing of it, though it falls due when July's does",
    { ...taxes, only: { company: ["beta"] }, time: { periods: [month("2026-07", 31)], by: "taxPeriod" } },
    [],
  ],
  [
    "April, May and June are a quarter, whatever was paid in May",
    {
      ...{ ...taxes, state: "paid", only: { company: ["theta"] } },
      time: { periods: [month("2026-04"), month("2026-05", 31), month("2026-06")], by: "taxPeriod" },
    },
    ["second"],
  ],
  [
    "a spring is part of a quarter",
    {
      ...taxes,
      only: { company: ["beta"] },
      time: { periods: [{ from: "2026-03-01", to: "2026-05-31" }], by: "taxPeriod" },
    },
    ["quarter"],
    30,
  ],
  [
    "'when' has the VAT of a month that runs as well",
    {
      ...{ ...taxes, state: "open", ask: "when", only: { company: ["alfa"] } },
      time: { periods: [month("2026-09")], by: "taxPeriod" },
    },
    ["september"],
  ],
  [
    "credit is that of the last period that is over",
    { ...taxes, value: "credit", only: { company: ["alfa"] } },
    ["august-vat"],
    5,
  ],
  [
    "a tax long due that nobody has spoken of is told to whoever asks for it",
    { ...taxes, state: "late", only: { kind: ["inail"] } },
    ["premium"],
  ],
  [
    "what was paid of a tax counts before all of it is, also ahead",
    { ...taxes, state: "paid", only: { kind: ["ritenute"] } },
    ["ahead", "in-part"],
    150,
  ],
  [
    "a tax whose amount nobody knows isn't worth the balance of its month",
    { ...taxes, state: "open", only: { company: ["delta"] } },
    ["advance"],
    0,
  ],
  [
    "an amount is told with its VAT or without",
    { ...sales, atLeast: { amount: 610 }, atMost: { amount: 610 } },
    ["fifth"],
    500,
  ],
  ["'when' is the next day ahead", { ...sales, state: "open", ask: "when", only: rossi }, ["august"]],
  [
    "if there is none, what is overdue",
    { ...sales, state: "open", ask: "when", only: { party: ["bianchi"] } },
    ["bianchi"],
  ],
  [
    "what is left of a time that runs is its advance, and what that leaves",
    {
      ...{ ...taxes, state: "open", only: { company: ["delta"], kind: ["iva"] } },
      time: { periods: [month("2026-09")], by: "taxPeriod" },
    },
    ["running", "advance"],
  ],
  [
    "but its VAT has the advance in it",
    { ...taxes, only: { company: ["delta"], kind: ["iva"] }, time: { periods: [month("2026-09")], by: "taxPeriod" } },
    ["running"],
  ],
  [
    "when the VAT of a month is due is told by who pays by month",
    { ...taxes, ask: "when", only: { kind: ["iva"] }, time: { periods: [month("2026-07", 31)], by: "taxPeriod" } },
    ["july"],
  ],
  [
    "what was paid of a tax in a month goes by the day of payment",
    { ...taxes, state: "paid", only: ofTax("irap"), time: own(month("2026-07", 31)) },
    ["irap-paid"],
  ],

  [
    "what was paid for two taxes is none of one alone",
    { ...taxes, state: "paid", only: ofTax("irap"), time: own(year(2025)) },
    ["irap-before"],
  ],
  [
    "what was paid late has nothing in it that isn't paid",
    { ...taxes, state: "delayed", only: ofTax("irpef") },
    ["IRPEF, rata 1 di 2"],
  ],
  [
    "an instalment that is still to be paid has its number, too",
    { ...taxes, ask: "whether", state: "paid", only: { ...ofTax("irpef"), instalment: 2 } },
    ["IRPEF, rata 2 di 2"],
  ],
  ["'when' of what has happened is the last time", { ...sales, ask: "when", only: rossi }, ["august"]],
];

// The first case shows how a row is left out: today's 50, 800, 500 and 1000 make 2350, without the
// draft of 90, the refused 70 and the sales of earlier years. With the state "open" the same
// invoice of May counts with the 400 that are left, not with its 1000, and 400, 800 and 500 make
// 1700.
test.each(cases)("%s", (_rule, query, ids, amount) => {
  const found = run(query, rowsOf);
  // The order is checked along with the ids. Invoices asked for without a state come newest first,
  // open ones by the day they fall due.
  expect(found.rows.map(({ id }) => id)).toEqual(ids);
  // Compared with undefined, because a case may expect 0: a tax whose amount nobody knows must add
  // nothing, and a plain truth test would skip that check.
  if (amount !== undefined) expect(sumOf(found.rows, query)).toBe(amount);
});

test("whether it was late is asked of the days, and whether the last one was paid of that one", () => {
  // Its states say nothing of being late; that has to follow from the dates, as it was due on 31
  // July and paid on 12 August, twelve days after.
  const paidLate = sale("paid late", "verdi", "2026-07-01", 100, {
    ...{ states: paid, left: 0, dueDate: "2026-07-31", paidDate: "2026-08-12" },
  });
  const later = sale("later", "verdi", "2026-08-01", 100, { states: paid, left: 0, paidDate: "2026-08-02" });
  // The rows given are handed out whatever kind is asked for, which works because the query asks
  // for sales alone.
  const holds = (rows: Row[], more: Partial<Query>) =>
    run({ rows: ["sales"], ask: "whether", only: { party: ["verdi"] }, ...more }, () => rows).holds;
  expect(holds([paidLate], { state: "late" })).toBe(true);
  expect(holds([later], { state: "late" })).toBe(false);
  const open = sale("open", "verdi", "2026-06-01", 100, { states: late, left: 100, dueDate: "2026-06-30" });
  // The last invoice by date is the paid one of August, so the answer is yes although June is
  // unpaid. Skipping one with "after" leads to June and a no, and without "first" all of them
  // would have to be paid.
  expect(holds([open, later], { state: "paid", first: { which: "last", of: "date" } })).toBe(true);
  expect(holds([open, later], { state: "paid", first: { which: "last", of: "date", after: 1 } })).toBe(false);
  expect(holds([open, later], { state: "paid" })).toBe(false);
});

// The days are counted from the due date, and early ones are negative. The means are -1 for
// "once", -2.5 for "early" (-5 and 0), 10 for "seldom late" (0 and 20) and 15 for "always late",
// so the lowest is the best payer and the highest the worst.
test("who pays best and who pays worst follow from the mean", () => {
  const moved = (partyId: string, paidDate: string) =>
    row("collections", `${partyId} ${paidDate}`, { partyId, date: paidDate, paidDate, dueDate: "2026-07-10" });
  const rows = [
    ...["2026-07-09"].map((day) => moved("once", day)),
    ...["2026-07-05", "2026-07-10"].map((day) => moved("early", day)),
    ...["2026-07-10", "2026-07-30"].map((day) => moved("seldom late", day)),
    ...["2026-07-25", "2026-07-25"].map((day) => moved("always late", day)),
  ];
  // The groups come ranked, so the first one is the answer for either direction; an empty result
  // would give undefined and fail the comparison.
  const ranked = (which: "most" | "least") =>
    run({ rows: ["collections"], ask: "amount", value: "days", per: "party", first: { which, of: "days" } }, () => rows)
      .groups[0]?.key;
  expect([ranked("least"), ranked("most")]).toEqual(["early", "always late"]);
});

test("what is owed for a year is called by the month in which it falls due, and was paid on no day to come", () => {
  // All three parts are owed for the whole of 2026, so the tax period can't tell them apart; the
  // due date has to.
  const part = (id: string, dueDate: string, more: Partial<Row>) =>
    row("taxes", id, { kind: ["inps", "f24"], taxPeriod: year(2026), date: dueDate, dueDate, ...more });
  const rows = [
    part("february", "2026-02-16", { states: ["paid"], paidDate: "2026-02-16", left: 0 }),
    part("may", "2026-05-18", { states: ["paid"], paidDate: "2026-05-18", left: 0 }),
    part("november", "2026-11-16", { states: ["open"], left: 1130 }),
  ];
  const paidIn = (period: Period) => {
    const time = { periods: [period], by: "taxPeriod" as const };
    const found = run({ rows: ["taxes"], ask: "when", state: "paid", only: { kind: ["inps"] }, time }, () => rows);
    return found.rows.map(({ id }) => id);
  };
  // May is asked for as a tax period, and though no row has May as its period, the part due on 18
  // May is meant. For the whole year both paid parts come, the newest first, and the one due in
  // November stays out.
  expect(paidIn(month("2026-05", 31))).toEqual(["may"]);
  expect(paidIn(year(2026))).toEqual(["may", "february"]);
});

test("a credit note doesn't tell how long somebody takes to pay", () => {
  // Both rows have the same dates and are paid, so their kind is the one thing that can keep the
  // credit note out of the mean.
  const moved = (id: string, kind: Row["kind"]) =>
    row("collections", id, {
      kind,
      date: "2026-07-10",
      dueDate: "2026-07-10",
      paidDate: "2026-07-10",
      states: ["paid"],
    });
  const query: Query = { rows: ["collections"], ask: "average", value: "days" };
  const found = run(query, () => [moved("invoice", ["invoice"]), moved("note", ["creditNote"])]);
  expect(found.rows.map(({ id }) => id)).toEqual(["invoice"]);
});

test("where nothing is late, what is open is told, and not what was paid long ago", () => {
  // One invoice was paid last year, and the other falls due on 10 October. Neither is late, and
  // the open one is what the answer must show.
  const rows = archive.filter(({ id }) => id === "old" || id === "august");
  const found = run({ rows: ["sales"], ask: "whether", state: "late" }, () => rows);
  expect([found.holds, ...found.rows.map(({ id }) => id)]).toEqual([false, "august"]);
});

test("a tax that is due in months hasn't been left unpaid", () => {
  const may = vat("may", month("2026-05"), "2026-05-18", 0, { states: ["paid"], total: 900 });
  const next = vat("next", month("2026-11"), "2026-11-16", 900);
  const soon = vat("soon", month("2026-08"), "2026-09-16", 900);
  // Holds the question fixed while the rows change. Neither "soon", due in twelve days, nor
  // "next", due in November, may turn the yes won by May into a no; but "next" alone is a no,
  // since nothing was paid at all.
  const isPaid = (rows: Row[]) => run({ rows: ["taxes"], ask: "whether", state: "paid" }, () => rows).holds;
  expect([[may, next], [may, soon, next], [next]].map(isPaid)).toEqual([true, true, false]);
  // Without a time those of the last year are told, and not all that was ever paid.
  const april = vat("april", month("2025-04"), "2025-05-16", 0, { states: ["paid"], total: 800 });
  const ofVat: Query = { rows: ["taxes"], ask: "whether", state: "paid", only: { kind: ["iva"] } };
  // April was paid as well but belongs to last year, and August isn't paid, so just the row of May
  // may support the yes.
  expect(run(ofVat, () => [april, may, soon]).rows).toEqual([may]);
});

// Two noes have to be told apart. An open invoice past its day breaks a record that was good until
// then, so the second flag is true; one paid twenty days late, on 20 June for 31 May, means there
// was no such record.
test("who was in time until now is told from who wasn't, and what nobody owed is never late", () => {
  const kept = sale("kept", "verdi", "2026-05-01", 100, {
    ...{ states: paid, left: 0, dueDate: "2026-05-31", paidDate: "2026-05-30" },
  });
  const open = sale("open", "verdi", "2026-07-01", 100, { states: late, left: 100, dueDate: "2026-07-31" });
  const broken = { ...kept, id: "broken", paidDate: "2026-06-20" };
  const asked = (...rows: Row[]) => {
    const found = run({ rows: ["sales"], state: "inTime", ask: "whether", only: { party: ["verdi"] } }, () => rows);
    return [found.holds, found.wasInTime];
  };
  expect([asked(kept), asked(kept, open), asked(kept, broken)]).toEqual([
    [true, false],
    [false, true],
    [false, false],
  ]);
  // Its day is over and it has no day of payment, yet nothing is left of it and it is done, so it
  // must not count as late.
  const nothing = row("taxes", "nothing", { kind: ["ritenute"], dueDate: "2026-08-20", left: 0, states: ["done"] });
  const query: Query = { ...taxes, state: "late", ask: "whether", time: due(month("2026-08", 31)) };
  expect(run(query, () => [nothing]).holds).toBe(false);
});

test("whether there is enough is told by what is in the bank and what is owed", () => {
  // The bank has 2000 and the open purchases come to 200, the two instalments of "rates". Adding
  // the taxes that are open doesn't use up the rest, so both answers are yes.
  const enough = (more: Partial<Query>) =>
    run({ rows: ["money", "purchases"], state: "open", ask: "whether", ...more }, rowsOf).holds;
  expect([enough({}), enough({ rows: ["money", "purchases", "taxes"] })]).toEqual([true, true]);
  // Of wages that aren't in the data nobody knows.
  expect(enough({ only: { matter: ["stipendi"] } })).toBeUndefined();
  // Those to come are as high as the last ones.
  const wage = (date: string, net: number) => row("payments", date, { date, net, matter: ["Stipendio"] });
  // Gives back the function that hands out rows, with the balance built in. The query on wages
  // names money and purchases but not payments, so the run has to ask for those of its own accord
  // to find the last wages; other kinds are empty.
  const inBank = (net: number) => (kind: Row["rows"]) =>
    kind === "money"
      ? [row("money", "bank", { net })]
      : kind === "payments"
        ? [wage("2026-07-27", 1500), wage("2026-08-27", 1800)]
        : [];
  const ofWages: Query = {
    ...{ rows: ["money", "purchases"], state: "open", ask: "whether", only: { matter: ["stipendi"] } },
  };
  // The last wages, 1800, are what must be covered. 2000 are enough and 1700 aren't, though 1700
  // would cover both the 1500 of July and the mean of 1650.
  expect([run(ofWages, inBank(2000)).holds, run(ofWages, inBank(1700)).holds]).toEqual([true, false]);
});

test("how many invoices were made counts none that isn't sent: these are told beside it", () => {
  // "as const" on the single word keeps it a kind; as a plain string it wouldn't fit the rows or
  // the query.
  const [date, kind] = ["2026-08-01", ["invoice" as const]];
  const made = [
    row("sales", "draft", { date, kind, states: ["draft"], isApart: true }),
    row("sales", "unsent", { date, kind, states: ["unsent"], isApart: true }),
  ];
  const found = run({ rows: ["sales"], ask: "number", only: { kind } }, () => made);
  // Neither row may enter the count, but both have to be handed over beside it, so that whoever
  // asks hears why the number is lower than expected.
  expect([found.rows, found.apart.map(({ id }) => id)]).toEqual([[], ["draft", "unsent"]]);
});

test("who hasn't paid a tax is told, too, where nobody knows its amount", () => {
  const tax = (companyId: string, more: Partial<Row>) =>
    row("taxes", companyId, { companyId, dueDate: "2026-08-20", kind: ["inps"], ...more });
  // The second company has no net and nothing about what is left, so its sum says nothing. It
  // still owes the tax and must appear as a group, while the one that has paid must not.
  const taxes = [tax("alfa", { states: ["paid"], net: 900, left: 0 }), tax("beta", { states: ["open", "late"] })];
  const found = run(
    { rows: ["taxes"], state: "open", ask: "amount", per: "company", only: { kind: ["inps"] } },
    () => taxes,
  );
  expect(found.groups.map(({ key }) => key)).toEqual(["beta"]);
});

test("who has paid lately and owes only what isn't due yet has paid until now", () => {
  const asked = (now: string) => {
    // Sets the day before the query runs, since the run reads the clock. It works on the faked
    // Date of the hook above, which starts again from its own day in the next test.
    vi.setSystemTime(now);
    const bills = [
      sale("paid", "rossi", "2026-07-28", 900, {
        states: paid,
        left: 0,
        dueDate: "2026-08-28",
        paidDate: "2026-09-01",
      }),
      sale("next", "rossi", "2026-08-28", 700, { states: open, left: 700, dueDate: "2026-09-28" }),
    ];
    const query: Query = { rows: ["sales"], only: { party: ["rossi"] }, state: "paid", ask: "whether" };
    const { holds, rows, coming } = run(query, () => bills);
    return [holds, rows.map(({ id }) => id).join(), coming?.id];
  };
  // On 3 September the payment is two days old and the open invoice is 25 days from its due date:
  // a yes, with that invoice told as coming.
  expect(asked("2026-09-03")).toEqual([true, "paid", "next"]);
  // After a month whoever asks waits for the next one.
  expect(asked("2026-09-27")).toEqual([false, "next", undefined]);
});

test("what fell due in July is paid: the VAT of July isn't", () => {
  const [june, july] = [
    vat("june", month("2026-06"), "2026-07-16", 0, { states: ["paid"], paidDate: "2026-07-16" }),
    vat("july", month("2026-07", 31), "2026-08-20", 40, { states: ["open", "late"] }),
  ];
  // The time goes by the due date, so July means the VAT of June, which was due and paid on 16
  // July. The VAT of July fell due in August and is told beside the yes without spoiling it.
  const query: Query = { rows: ["taxes"], state: "paid", ask: "whether", time: due(month("2026-07", 31)) };
  const { holds, coming } = run(query, () => [june, july]);
  expect([holds, coming]).toEqual([true, july]);
});

test("a credit note is never paid late", () => {
  // Has all the marks of a late row, a past day and the states for it, but its amount is negative.
  // The invoice beside it was paid on the very day it was due, which still is in time.
  const note = row("sales", "note", {
    kind: ["creditNote"],
    dueDate: "2026-07-01",
    left: -100,
    states: ["open", "late"],
  });
  const bill = row("sales", "bill", { dueDate: "2026-07-01", paidDate: "2026-07-01", left: 0, states: ["paid"] });
  expect(run({ rows: ["sales"], state: "inTime", ask: "whether" }, () => [note, bill]).holds).toBe(true);
});

test("whoever is owed nothing is told by the last document", () => {
  const bills = ["2026-06-01", "2026-07-01"].map((date) =>
    row("purchases", date, { date, partyId: "phone", left: 0, states: ["paid"] }),
  );
  // No row is open, so the answer itself is empty; the latest of the two paid bills is handed over
  // as the nearest thing there is to tell.
  const found = run({ rows: ["purchases"], state: "open", ask: "amount", only: { party: ["phone"] } }, () => bills);
  expect([found.rows, found.nearest?.map(({ id }) => id)]).toEqual([[], ["2026-07-01"]]);
});

test("what comes in next is no credit note", () => {
  // Falls due twenty days before the invoice, so by the date alone it would come first. Where it
  // is the only row, nothing comes in and the result must be empty.
  const note = row("sales", "note", { dueDate: "2026-09-10", kind: ["creditNote"], left: -100, states: open });
  const bill = row("sales", "bill", { dueDate: "2026-09-30", left: 900, states: open });
  const next = (rows: Row[]) =>
    run({ ...sales, state: "open", ask: "when", first: { which: "next", of: "date" } }, () => rows).rows;
  expect([next([note, bill]), next([note])]).toEqual([[bill], []]);
});

test("what is paid next after a day is told alone, the VAT of a quarter that still runs, too", () => {
  const running = row("taxes", "summer", { dueDate: "2026-11-16", left: 80, isApart: true });
  const advance = row("taxes", "advance", { dueDate: "2026-12-28", left: 900, states: open });
  // An empty end leaves the period open, so it runs from 1 October onwards.
  const time = { periods: [{ from: "2026-10-01", to: "" }], by: "due" as const };
  const query: Query = { rows: ["taxes"], state: "open", ask: "when", first: { which: "next", of: "date" }, time };
  // The row set apart falls due first, on 16 November, and must win over the open one of December
  // although it has no state "open". One row is the whole answer, not the start of a list.
  expect(run(query, () => [advance, running]).rows).toEqual([running]);
});

test("the second part of June's tax is one of its parts, though it was paid in July", () => {
  const part = (instalment: number, date: string) => row("taxes", date, { date, dueDate: date, instalment });
  const payments = [part(1, "2026-06-30"), part(2, "2026-07-16")];
  const tax = row("taxes", "ires", { date: "2026-06-30", dueDate: "2026-06-30", left: 0, states: ["paid"], payments });
  // June finds the tax by its own due date. The number then picks among its payments, and the
  // second of them, dated 16 July, must not be lost for lying outside the period.
  const time = { periods: [{ from: "2026-06-01", to: "2026-06-30" }], by: "due" as const };
  const query: Query = { rows: ["taxes"], ask: "amount", only: { instalment: 2 }, time };
  expect(run(query, () => [tax]).rows).toEqual([payments[1]]);
});

test("the last invoice is no credit note", () => {
  const made = [
    row("sales", "bill", { date: "2026-07-01", kind: ["invoice"] }),
    row("sales", "note", { date: "2026-07-15", kind: ["creditNote"], net: -100 }),
  ];
  // Without a kind the newest row is the credit note of 15 July, and still the invoice of 1 July
  // must be named. The note is found once its kind is asked for.
  const last = (only?: Query["only"]) =>
    run({ ...sales, only, first: { which: "last", of: "date" } }, () => made).rows.map(({ id }) => id);
  expect([last(), last({ kind: ["creditNote"] })]).toEqual([["bill"], ["note"]]);
});

// The first phrase may join two words, and the others widen the search. "riparazioni furgone" must
// give the garage alone: the policy speaks of the van but not of repairs, the roof of repairs but
// not of the van. Nothing is known of a "plotter", so that search falls back to both repairs. The
// word "diesel" in the garage's name must not put it among the fuel, which is found by its account
// and text, while "ortofrutta" stands in a name alone and so counts there.
test("two words for one thing narrow it down where they can, and a name counts where nothing else tells what was bought", () => {
  const bill = (id: string, partyName: string, account: string, text: string) =>
    row("purchases", id, { partyName, date: "2026-08-01", net: 1, matter: [account, text], fields: { account } });
  const bills = [
    bill("fuel", "Petrolifera", "630.003 Carburante", "Gasolio"),
    bill("garage", "Officina Diesel", "630.004 Manutenzioni", "Frizione del furgone"),
    bill("policy", "Estense", "630.008 Assicurazioni", "Polizza del furgone"),
    bill("roof", "Edile Bassi", "630.004 Manutenzioni", "Tetto"),
    bill("fish", "Ortofrutta Verdi", "600.001 Merci", "Cassette"),
  ];
  const found = (...matter: string[]) =>
    run({ rows: ["purchases"], ask: "amount", only: { matter } }, () => bills).rows.map(({ id }) => id);
  expect(found("gasolio", "diesel", "carburante")).toEqual(["fuel"]);
  expect(found("riparazioni furgone", "riparazioni", "manutenzioni")).toEqual(["garage"]);
  expect(found("riparazioni plotter", "riparazioni", "manutenzioni")).toEqual(["garage", "roof"]);
  expect(found("furgone officina", "furgone", "camion")).toEqual(["garage"]);
  expect(found("ortofrutta")).toEqual(["fish"]);
});

test("gas booked on the account of electricity is no electricity", () => {
  // All three bills are on the same account, so the account can't tell them apart. The purpose of
  // "gas" names another thing and its party differs; the fixed fee names nothing of the sort and
  // comes from the party of the electricity bill, so it stays in.
  const bill = (id: string, partyId: string, purpose: string) =>
    row("purchases", id, {
      partyId,
      date: "2026-08-01",
      net: 1,
      matter: ["630.005 Energia elettrica", purpose],
      fields: { account: "630.005 Energia elettrica", purpose },
    });
  const bills = [
    bill("power", "1", "Energia elettrica"),
    bill("fee", "1", "Quota fissa"),
    bill("gas", "2", "Gas metano"),
  ];
  const found = (...matter: string[]) =>
    run({ rows: ["purchases"], ask: "amount", only: { matter } }, () => bills).rows.map(({ id }) => id);
  expect(found("luce", "energia elettrica")).toEqual(["power", "fee"]);
});

// The two words share their first four letters, "acqu", so comparing them after cutting off the
// last vowel of "acqua" would wrongly take in the goods.
test("water isn't bought with whatever is acquired", () => {
  const date = "2026-08-01";
  const bills = [
    row("purchases", "water", { date, matter: ["Acqua minerale"] }),
    row("purchases", "goods", { date, matter: ["Acquisto merci"] }),
  ];
  const found = run({ rows: ["purchases"], ask: "amount", only: { matter: ["acqua"] } }, () => bills);
  expect(found.rows.map(({ id }) => id)).toEqual(["water"]);
});

test("a short word is found with other endings, not in longer words", () => {
  // Each wanted text has a neighbour that begins alike: "forni" and "Fornitura", "notai" and
  // "Nota". For "auto" there is just the longer word, so nothing may be found.
  const bills = ["Manutenzione forni", "Fornitura caffe", "Autostrada", "Nota spese", "Studio dei notai Galli"].map(
    (matter) => row("purchases", matter, { date: "2026-08-01", matter: [matter] }),
  );
  const found = (matter: string) =>
    run({ rows: ["purchases"], ask: "amount", only: { matter: [matter] } }, () => bills).rows.map(({ id }) => id);
  expect(found("forno")).toEqual(["Manutenzione forni"]);
  expect(found("notaio")).toEqual(["Studio dei notai Galli"]);
  expect(found("auto")).toEqual([]);
});

test("what is left of a document that is paid is nothing, and who isn't in credit is no creditor", () => {
  // Naming the document asks for that one row, so it is told although it isn't open, and the
  // answer to the question itself is no.
  const found = run({ ...sales, state: "open", only: { document: ["old"] } }, rowsOf);
  expect([found.holds, found.rows.map(({ id }) => id)]).toEqual([false, ["old"]]);
  // A credit of 0 is known but is none, so the second company must be left out instead of being
  // listed with nothing.
  const credits = run({ ...taxes, value: "credit" }, () => [
    vat("one", month("2026-07", 31), "2026-08-20", 0, { credit: 7 }),
    vat("other", month("2026-07", 31), "2026-08-20", 0, { credit: 0, companyId: "beta" }),
  ]);
  expect(credits.rows.map(({ id }) => id)).toEqual(["one"]);
});

test("whether an amount was paid is told by a payment of just that much", () => {
  // The same amount as lower and upper bound means exactly that much. 610 is the total of an
  // invoice of 2024 whose net is 500, so neither the net nor the current year may limit the
  // search.
  const isPaid = (amount: number) =>
    run({ rows: ["sales"], ask: "whether", atLeast: { amount }, atMost: { amount } }, rowsOf).holds;
  expect([isPaid(610), isPaid(611)]).toEqual([true, false]);
});

test("in January it is last year that is asked about, until there is something of this one", () => {
  vi.setSystemTime("2027-01-05");
  // The query handed back has the time that was filled in, so it shows which year was assumed. No
  // sale is dated 2027 and the archive goes back to 2026.
  expect(run(sales, rowsOf).query.time?.periods).toEqual([year(2026)]);
  // There are no collections in any year, so nothing speaks for going back and the current year
  // stays.
  expect(run({ ...sales, rows: ["collections"] }, rowsOf).query.time?.periods).toEqual([year(2027)]);
  // The best customer and a mean are those of whole months.
  const best = run({ ...sales, per: "party", first: { which: "most", of: "amount" } }, rowsOf);
  expect(best.query.time?.periods).toEqual([year(2026)]);
  // Later on what a customer has bought this month counts, but only whole months are ranked.
  vi.setSystemTime("2026-06-17");
  // Reads the last day of the time filled in. On 17 June a ranking of customers runs up to that
  // very day, while one of months must stop at 31 May, or the half month would be held against
  // whole ones.
  const lastDay = (per: Query["per"]) =>
    run({ ...sales, per, first: { which: "most", of: "amount" } }, rowsOf).query.time?.periods[0]?.to;
  expect([lastDay("party"), lastDay("month")]).toEqual(["2026-06-17", "2026-05-31"]);
});

// The last column has the rows that decide, not all that were looked at. For a rule that must hold
// for all, a no is told by those that break it: of "tardy" and "punctual" just the first, paid ten
// days after its due date. For "late" one row is enough for a yes, and that one is told.
test.each<[rule: string, state: Row["states"][number], only: Query["only"], holds: boolean, decisive: string[]]>([
  ["in time is what was paid by its day", "inTime", { document: ["punctual"] }, true, ["punctual"]],
  ["and what wasn't is delayed", "delayed", { document: ["tardy"] }, true, ["tardy"]],
  ["so that it isn't in time", "inTime", { document: ["tardy", "punctual"] }, false, ["tardy"]],
  ["paid is what is paid whole", "paid", rossi, false, ["august", "may"]],
  ["of an invoice that is", "paid", { document: ["old"] }, true, ["old"]],
  ["late holds as soon as one is", "late", rossi, true, ["may"]],
  ["what isn't so is told by what there is", "late", { document: ["august"] }, false, ["august"]],
  ["drafts count for whoever asks what was sent", "sent", { document: ["draft"] }, false, ["draft"]],
])("whether: %s", (_rule, state, only, holds, decisive) => {
  const found = run({ rows: ["sales"], state, only, ask: "whether" }, rowsOf);
  expect([found.holds, found.rows.map(({ id }) => id)]).toEqual([holds, decisive]);
});

// Bounds mean different things here. One on the amount is held against the sum of a group: 400 and
// 500 make 900 and pass 850, while 800 doesn't. One on the days is held against single invoices,
// so of the 900 just the 400 that are 86 days overdue remain. The ranking of months begins in May
// and leaves September out; the average takes the eight months from January to August, with a 0
// where nothing was sold.
test.each<[rule: string, query: Partial<Query>, groups: [key: string, amount: number][]]>([
  [
    "a bound on the amount is one on the group",
    { state: "open", per: "party", atLeast: { amount: 850 } },
    [["rossi", 900]],
  ],
  [
    "one on the days is one on what each owes: the rest doesn't count",
    { state: "open", per: "party", atLeast: { days: 60 } },
    [["rossi", 400]],
  ],
  [
    "who hasn't bought for so many days, whatever he owes",
    { per: "party", first: { which: "least", of: "date" }, atLeast: { days: 20 } },
    [
      ["verdi", 530],
      ["rossi", 2500],
    ],
  ],
  [
    "a tax has no customer: per client it is one of the firm's",
    { rows: ["taxes"], only: { kind: ["iva"] }, state: "open", per: "party", time: due(month("2026-08", 31)) },
    [
      ["alfa", 40],
      ["beta", 30],
    ],
  ],
  [
    "the month that runs takes no part in the worst one, those without anything do",
    { per: "month", first: { which: "least", of: "amount" } },
    [
      ["2026-06", 0],
      ["2026-07", 0],
      ["2026-05", 1000],
      ["2026-08", 1300],
    ],
  ],
  [
    "the second one is told with those after him",
    { per: "month", first: { which: "least", of: "amount", after: 3 } },
    [["2026-08", 1300]],
  ],
  [
    "an average has all months that are over, those without anything, too",
    { per: "month", ask: "average" },
    [0, 0, 0, 0, 1000, 0, 0, 1300].map((amount, place) => [`2026-0${place + 1}`, amount]),
  ],
  [
    "a month of VAT is that of the tax, not the one in which it is paid",
    { rows: ["taxes"], only: { kind: ["iva"], company: ["alfa"] }, state: "open", per: "month" },
    [
      ["2026-07", 40],
      ["2026-08", 60],
    ],
  ],
  [
    "who is late for longest",
    { state: "late", per: "party", first: { which: "most", of: "days" } },
    [
      ["rossi", 400],
      ["bianchi", 800],
    ],
  ],
])("groups: %s", (_rule, query, groups) => {
  // The row's query is laid over the one on sales, so it can replace the kind of rows as well as
  // add to it.
  const found = run({ ...sales, ...query }, rowsOf);
  expect(found.groups.map(({ key, amount }) => [key, amount])).toEqual(groups);
});

test("what is paid with one form is told by those from whom it was withheld", () => {
  const fee = (partyId: string, withheld: number) =>
    row("purchases", partyId, { partyId, partyName: partyId, withheld });
  const fees = [fee("lawyer", 600), fee("architect", 180)];
  // The 780 of the form are the 600 and 180 withheld from the two fees. Per party the groups must
  // come from these fees, while the row told stays the form itself, once.
  const form = row("taxes", "october", { kind: ["ritenute", "f24"], net: 780, left: 780, states: open, fees });
  const { groups, rows } = run({ rows: ["taxes"], state: "open", ask: "amount", per: "party" }, () => [form]);
  expect([groups.map(({ key, amount }) => [key, amount]), rows]).toEqual([
    [
      ["lawyer", 600],
      ["architect", 180],
    ],
    [form],
  ]);
});

test("who has paid just that much is told by one payment", () => {
  // Equal bounds are held against a single invoice, not against the group's sum: the first
  // customer bought for 2500 in all but has one of 500, and the second has one of 500 beside two
  // small ones.
  const { groups } = run({ ...sales, per: "party", atLeast: { amount: 500 }, atMost: { amount: 500 } }, rowsOf);
  expect(groups.map(({ key, amount }) => [key, amount])).toEqual([
    ["rossi", 500],
    ["verdi", 500],
  ]);
});

test.each<[string, string[], NonNullable<Query["only"]>]>([
  ["on one account", ["600.001", "600.001"], { matter: ["carne", "verdura"] }],
  ["by any name", ["600.001", "600.002"], { matter: ["carne", "verdura", "ortaggi"], things: ["carne", "verdura"] }],
])("things are told by their names: %s", (_, accounts, only) => {
  // The place sets both amount and account: the first thing costs 10, the second 20. In the second
  // case it is called "Ortaggi" and is on another account, so that its name differs from the one
  // expected.
  const bought = ["Carne", only.things ? "Ortaggi" : "Verdura"].map((thing, place) =>
    row("purchases", thing, { net: 10 * (place + 1), matter: [thing], fields: { account: accounts[place] } }),
  );
  const query: Query = { rows: ["purchases"], ask: "amount", per: "account", only };
  const { groups } = run({ ...query, time: own({ from: "", to: "" }) }, () =>
    bought.map((one) => ({ ...one, date: "2026-05-01" })),
  );
  // Although groups by account are asked for, the keys are the things named: two on one account
  // are split, and "Ortaggi" is told as "verdura", the name given in the list of things.
  expect(groups.map(({ key, amount }) => [key, amount])).toEqual([
    ["verdura", 20],
    ["carne", 10],
  ]);
});

test("against an earlier year stand the whole of it and its same months", () => {
  const { before } = run({ ...sales, time: own(year(2026)), against: { time: year(2025) } }, rowsOf);
  // All of 2025 comes to 700 and 300, which is 1000. Its same days end on 4 September, so the
  // invoice of November drops out and 700 remain. Each part is summed with its own query, as their
  // times differ.
  expect([before!.whole, before!.sameDays!].map(({ rows, query }) => sumOf(rows, query))).toEqual([1000, 700]);
});

// In September this year has enough to stand alone; on 20 March last year has to be offered beside
// it. Where the year was named in the question, nothing is added even then.
test("early in a year that nobody has named the one before is told beside it", () => {
  const lastOf = (asked: Query) => run(asked, rowsOf).lastYear?.query.time;
  expect(lastOf(sales)).toBeUndefined();
  vi.setSystemTime("2026-03-20");
  expect([lastOf(sales), lastOf({ ...sales, time: own(year(2026)) })]).toEqual([own(year(2025)), undefined]);
});

test("a time of which nothing is known is held against no other", () => {
  // Takes any object for the comparison, since the rows differ in whether it is marked as a guess;
  // the cast makes it a query again.
  const compared = (time: Period, against: object) => {
    const { query } = run({ ...sales, only: rossi, time: own(time), against } as Query, rowsOf);
    return [query.time?.periods[0], query.against];
  };
  // A first year is held against itself, unless the other was named.
  const half = { time: { from: "2026-03-01", to: "2026-08-31" }, against: { from: "2025-09-01", to: "2026-02-28" } };
  expect(compared(year(2025), { time: year(2024), isGuess: true })).toEqual([half.time, { time: half.against }]);
  // Without the mark the other year was named by whoever asks, so both times have to stay as they
  // are, even though 2024 has nothing.
  expect(compared(year(2025), { time: year(2024) })).toEqual([year(2025), { time: year(2024) }]);
  vi.setSystemTime("2027-01-05");
  // Nothing is known of 2027 in its first days, and so both years move back by one together, which
  // keeps the distance between them.
  expect(compared(year(2027), { time: year(2026) })).toEqual([year(2026), { time: year(2025) }]);
});

test("who has grown most is told by the months that are known of both years", () => {
  // The id joins company and date, so two sales of one company need different days to be told
  // apart.
  const sold = (companyId: string, ...sums: [date: string, net: number][]) =>
    sums.map(([date, net]) => row("sales", `${companyId} ${date}`, { companyId, date, net, states: paid }));
  const books = [
    ...sold("old", ["2025-01-10", 100], ["2026-01-10", 150]),
    // Its books begin in June, those of the last one this year.
    ...sold("joined", ["2025-06-10", 100], ["2026-01-10", 900], ["2026-06-10", 120]),
    ...sold("new", ["2026-02-10", 5000]),
  ];
  // Asks for one year against the year before. For 2025 against 2024 nothing earlier is known, and
  // the result must then carry the same question moved on by a year, which is why the expectation
  // at the end is the one for 2026.
  const grown = (now: number) => {
    const first = { which: "most", of: "amount" } as const;
    const query: Query = { ...sales, per: "company", first, time: own(year(now)), against: { time: year(now - 1) } };
    return run(query, (rows) => books.filter((one) => one.rows === rows));
  };
  const ranked = ({ groups }: { groups: { key: string; amount: number }[] }) =>
    groups.map(({ key, amount }) => [key, amount]);
  // Only months known in both years count. The company "joined" has 900 in January, but its books
  // began in June, so 120 against 100 remain. The 5000 of "new" have nothing to stand against and
  // drop out. The gains are 50 and 20, in that order.
  const amounts = [
    ["old", 150],
    ["joined", 120],
  ];
  expect(ranked(grown(2026))).toEqual(amounts);
  // The same rule without groups: for one company the sale of January must be missing from the
  // known months, too.
  const total: Query = {
    ...sales,
    only: { company: ["joined"] },
    time: own(year(2026)),
    against: { time: year(2025) },
  };
  expect(run(total, (rows) => books.filter((one) => one.rows === rows)).ofKnownMonths!.map(({ net }) => net)).toEqual([
    120,
  ]);
  // Of 2024 nobody knows anything.
  expect(ranked(grown(2025).unknownBefore!.later!)).toEqual(amounts);
});

test("beside what falls due in a month stands what has fallen due before", () => {
  const found = run({ ...taxes, state: "open", only: { company: ["alfa"] }, time: due(month("2026-09")) }, rowsOf);
  // What falls due in September is the VAT of August. That of July was due on 20 August and is
  // still open, so it has to be mentioned, but apart, or it would be added to what September asks
  // for.
  expect([found.rows, found.arrears].map((rows) => rows.map(({ id }) => id))).toEqual([["august-vat"], ["july"]]);
  const next = run({ ...taxes, state: "open", ask: "when", only: { company: ["alfa"] } }, rowsOf);
  expect(next.arrears.map(({ id }) => id)).toEqual(["july"]);
});

test("a customer's total is that of all years, and where a time has nothing what is next to it is named", () => {
  const { rows, query } = run({ ...sales, only: rossi }, rowsOf);
  // A named customer gets no year filled in, so the query comes back without a time, and 700, 300,
  // 1000 and 500 make 2500.
  expect([sumOf(rows, query), query.time]).toEqual([2500, undefined]);
  const nearest = (period: Period) =>
    run({ ...sales, only: rossi, time: own(period) }, rowsOf)
      .nearest?.map(({ id }) => id)
      .join();
  // The nearest may lie on either side: for April 2025 it is the invoice of March before it, for
  // October that of November after it. November 2025 has an invoice of its own, so there is
  // nothing nearby to name.
  expect([month("2025-04"), month("2025-10"), month("2026-07"), month("2025-11")].map(nearest)).toEqual([
    "old",
    "autumn",
    "august",
    undefined,
  ]);
});

test("what is closed to the user isn't none", () => {
  // An empty result alone would read as if there were no entries. The kind that couldn't be looked
  // into is named, and the money, which could, isn't.
  expect(run({ rows: ["journal", "money"], ask: "amount" }, rowsOf).closed).toEqual(["journal"]);
});

test("a bill that came later in the month before is held against this one all the same", () => {
  const bill = (id: string, date: string, net: number) => row("purchases", id, { date, net, matter: ["Autogru"] });
  const rows = [bill("august", "2026-08-20", 1400), bill("september", "2026-09-02", 1600)];
  const query: Query = {
    ...{ rows: ["purchases"], ask: "amount", only: { matter: ["autogru"] }, time: own(month("2026-09")) },
    against: { time: month("2026-08", 31) },
  };
  const { before } = run(query, (kind) => rows.filter((one) => one.rows === kind));
  // The first four days of August have no bill, so a comparison of the same days would claim a
  // rise from nothing. It has to be left out, while the whole month keeps its one bill of 1400.
  // The count of 1 also proves that a comparison was made at all, since "?." would give undefined
  // without one.
  expect([before?.whole.rows.length, before?.sameDays]).toEqual([1, undefined]);
});
