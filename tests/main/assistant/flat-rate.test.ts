/*
 * Checks what is told about taxes, above all the estimate under the flat rate, both from the
 * functions that write it and through `answerQuery`. The tests take a firm on a fixed day, set a
 * field such as `ateco`, `inpsManagement` or `hasEmployees` on its companies, and build the
 * context on one of them: "delta" is under the flat rate, "alfa" is not. The estimate goes from
 * what was collected in a year to the income, by a percentage that depends on the activity code,
 * then takes off INPS where that is allowed, and ends with the tax. The day matters throughout, as
 * it decides which year is told and what is still to be paid.
 */
import { expect, test } from "vitest";
import { answerQuery } from "../../../main/services/assistant/answering";
import type { Query } from "../../../main/services/assistant/query";
import { earnedBeforeTaxes, flatRateTaxes, flatRateTaxesOn } from "../../../main/services/assistant/writer/flat-rate";
import type { F24Row, Snapshot } from "../../../shared/contracts";
import { f24Total } from "../../../shared/taxes";
import { contextOf } from "../../support/assistant";
import { invoice } from "../../support/books";
import { f24Row } from "../../support/f24";
import { firmOn } from "../../support/firm";

// Of the 12.000 euro that he has invoiced in 2026, 11.000 were collected in that year.
test.each([
  ["2026-12-15", "74.10.00", "il reddito è il 78%, 8.580,00 €. L'imposta è circa 1.287,00 € al 15%, o 429,00 € al 5%"],
  ["2026-12-15", "46.19.01", "il reddito è il 62%, 6.820,00 €"],
  ["2026-12-15", "47.11.40", "il reddito è il 40%, 4.400,00 €"],
  ["2026-12-15", "25.62.00", "il reddito è il 67%, 7.370,00 €"],
  // A garage: the codes are those of 2025, or of before.
  ["2026-12-15", "95.31.10", "il reddito è il 40%, 4.400,00 €"],
  ["2026-12-15", "45.20.10", "il reddito è il 40%, 4.400,00 €"],
])("on %s with the code %s: %s", (day, ateco, told) => {
  // For the first row: 11.000 x 0,78 = 8.580 of income, of which 15 % are 1.287 and 5 % are 429.
  // The rows differ in the activity code alone, so each of them pins the percentage that belongs
  // to it.
  const firm = firmOn(day);
  // The code is set on each company of the firm, but the context is built on "delta", so that is
  // the one that counts.
  const companies = firm.companies.map((one) => ({ ...one, ateco }));
  const text = flatRateTaxes(contextOf({ ...firm, companies }, "partner", "delta"))!.replaceAll("\u00a0", " ");
  expect(text).toContain("Stima per il 2026: su 11.000,00 € incassati");
  expect(text).toContain(told);
});

// 78 % of it are 780 euro: 15 % tax and 26,07 % INPS.
test.each([
  [
    "gestione_separata",
    /^su 1\.000,00 € incassati al massimo circa 320,35 € di tasse e INPS: .* circa 117,00 € al 15%/,
  ],
  ["artigiani", /^su 1\.000,00 € incassati il reddito è il 78%, 780,00 €\. .*, più i contributi INPS\.$/],
] as const)("what goes to taxes of one sum, under %s", (inpsManagement, told) => {
  // For 1000 euro the income is 780. The tax is 780 x 0,15 = 117,00 and INPS 780 x 0,2607 =
  // 203,35, together 320,35. For "artigiani" no total is told, just the income, the tax and a
  // mention of INPS, and the `$` in the pattern makes sure that nothing follows.
  const firm = firmOn("2026-12-15");
  const companies = firm.companies.map((one) => ({ ...one, ateco: "74.10.00", inpsManagement }));
  const context = contextOf({ ...firm, companies }, "partner", "delta");
  expect(flatRateTaxesOn(1000, context)!.replaceAll("\u00a0", " ")).toMatch(told);
  // The same sum gives nothing for a company outside the flat rate, so a caller has to reckon with
  // `undefined`.
  expect(flatRateTaxesOn(1000, contextOf(firm, "partner", "alfa"))).toBeUndefined();
});

test("after New Year the estimate of the year before holds, that of the new one may not", () => {
  const firm = firmOn("2027-04-20");
  const companies = firm.companies.map((one) => ({ ...one, ateco: "74.10.00" }));
  const context = contextOf({ ...firm, companies }, "partner", "delta");
  // In April 2027 both years can be asked for by the last argument. The figures behind the
  // estimate hold until the end of 2026, so the estimate for that year stands without a warning
  // and the one for 2027 has to carry it.
  expect(flatRateTaxes(context, false, 2026)).not.toContain("Attenzione");
  expect(flatRateTaxes(context, false, 2027)).toContain("Attenzione: questo valeva fino al 31/12/2026.");
});

test.each([
  [false, "8.580,00 €, meno 1.000,00 € di INPS pagati nell'anno: 7.580,00 €. L'imposta è circa 1.137,00 € al 15%"],
  // Some of it may have been paid for staff.
  [true, "8.580,00 €. L'imposta è circa 1.287,00 € al 15%"],
])("what was paid to INPS is taken off the income before its tax, with staff: %s", (hasEmployees, told) => {
  const firm = firmOn("2026-12-15");
  const companies = firm.companies.map((one) => ({ ...one, ateco: "74.10.00", hasEmployees }));
  // A form that was paid on the day it bears. Total and amount are both computed from the rows, so
  // they can't disagree with them.
  const paidOn = (date: string, ...rows: F24Row[]) => ({
    ...{ id: date, companyId: "delta", type: "f24", direction: "uscita", description: "F24", date, paidAt: date },
    ...{ paymentStatus: "pagato", rows, total: f24Total(rows), amount: f24Total(rows) },
  });
  // What counts is the day of payment, not the period of the row: 600 of May and 400 paid in
  // February for 2025 make 1.000. The row "altro" isn't INPS, and the form of November 2025 was
  // paid the year before. So 8.580 - 1.000 = 7.580, and 15 % of it are 1.137. With staff nothing
  // is taken off.
  const forms = [
    paidOn("2026-05-18", f24Row("inps-05 2026", 600), f24Row("altro", 90)),
    paidOn("2026-02-16", f24Row("inps-02 2025", 400)),
    paidOn("2025-11-17", f24Row("inps-11 2025", 400)),
  ];
  // The forms are plain objects whose `type` and `direction` are just strings to the compiler,
  // hence the cast by way of `unknown`.
  const data = { ...firm, companies, cashLedgerDocuments: forms } as unknown as Snapshot;
  expect(flatRateTaxes(contextOf(data, "partner", "delta"))!.replaceAll("\u00a0", " ")).toContain(told);
});

test("under any other regime the tax isn't known, but what was earned until now", () => {
  const context = (companyId: string) => contextOf(firmOn("2026-05-15"), "partner", companyId);
  const { text } = answerQuery({ rows: ["result"], ask: "amount" }, context("alfa"));
  // The first amount in the answer on the result is read out and then sought in the other text. So
  // the two have to agree, whatever the books of the firm add up to.
  const [earned] = /-?[\d.]+,\d\d/.exec(text)!;
  expect(earnedBeforeTaxes(context("alfa"))).toMatch(new RegExp(`le calcola il commercialista\\. .*finora ${earned}`));
  // Under the flat rate this text isn't given, since there the tax itself can be estimated.
  expect(earnedBeforeTaxes(context("delta"))).toBeUndefined();
});

test("taxes that go on from a profit are those on it, and what is due in months is no yes", () => {
  // The company defaults to "alfa"; the cases about instalments pass "delta".
  const told = (query: Partial<Query>, companyId = "alfa") =>
    answerQuery({ rows: ["taxes"], ask: "amount", ...query }, contextOf(firmOn("2026-09-15"), "partner", companyId))
      .text;
  const time = { by: "own" as const, periods: [{ from: "2026-01-01", to: "2026-12-31" }] };
  // The taxes on the income of 2026 aren't in the books, so the answer says so and names the day
  // on which the balance for that year is paid, in June of the next.
  expect(told({ time })).toMatch(
    /^Le tasse sul reddito non ci sono.* Il saldo, tolti gli acconti, si paga il 30\/06\/2027\./,
  );
  // Asked in September without a time, an instalment due in November doesn't make the answer a
  // yes, but it still has to be named.
  expect(told({ ask: "whether", state: "open" }, "delta")).toMatch(/^Adesso niente\. .*Secondo acconto/);
  // Unless one asks for that time.
  const november = { by: "due" as const, periods: [{ from: "2026-11-01", to: "2026-11-30" }] };
  // The same instalment lies within the month that is asked for, and now the answer is yes.
  expect(told({ ask: "whether", state: "open", time: november }, "delta")).toMatch(
    /^C'è ancora da versare\. .*Secondo acconto/,
  );
});

test.each<Partial<Query>>([
  { state: "paid", ask: "whether" },
  { state: "paid", ask: "amount" },
  { state: "late", ask: "amount" },
])("under the flat rate no VAT is owed, whatever is asked of it: %j", (query) => {
  // No company is given to the context here; the query itself narrows the answer to "delta".
  const context = contextOf(firmOn("2026-09-15"), "partner");
  const only: Query["only"] = { kind: ["iva"], company: ["delta"] };
  const { text } = answerQuery({ rows: ["taxes"], ask: "amount", ...query, only }, context);
  // The whole text is compared, so no amount may stand beside the sentence, not even a zero. It is
  // the same for what is paid and for what is late.
  expect(text).toBe("Dario Longo: nessuna IVA da versare in regime forfettario.");
});

test("who has bought abroad under the flat rate owes VAT, though none is late yet", () => {
  // The supplier abroad is owed 600 and not 732, since the buyer accounts for the VAT himself: 600
  // x 22 % = 132, which goes to the State.
  const hosting = invoice({
    ...{ id: "hosting", companyId: "delta", cycle: "passiva", type: "TD17", customerId: "delta-fornitore" },
    ...{ issueDate: "2026-05-12", imponibile: 600, imposta: 132, totale: 732, amountDue: 600 },
    lines: [{ id: "l1", description: "Server", quantity: 1, unitPrice: 600, vatRate: 22 }],
    accountingMovementId: "posted",
  });
  // The invoice is of May, and the VAT of a month falls due on the 16th of the next. On 10 June it
  // is therefore open but not late.
  const firm = firmOn("2026-06-10");
  const context = contextOf({ ...firm, invoices: [...firm.invoices, hosting] }, "partner");
  const only: Query["only"] = { kind: ["iva"], company: ["delta"] };
  const told = (state: Query["state"]) => answerQuery({ rows: ["taxes"], ask: "amount", state, only }, context).text;
  expect(told("open")).toContain("132,00");
  // Nothing is late, yet the sentence that no VAT is owed would be false for somebody who owes
  // 132, so it mustn't be used here.
  expect(told("late")).not.toContain("nessuna IVA da versare");
});

test.each<[asked: string, companyId: string, told: string]>([
  ["2026", "delta", "incassati nel 2026 11.000,00 € su un limite di 85.000,00 €, ne restavano 74.000,00 €."],
  ["2027", "delta", "incassati nel 2027 1.000,00 € su un limite di 85.000,00 €, ne restano 84.000,00 €; da incassare"],
  // Whether he stays next year is told by what he collects in this one.
  ["2028", "delta", "Nel 2028 resta in regime forfettario. Dario Longo: incassati nel 2027 1.000,00 €"],
  // In January the year that has just ended is told as well.
  ["", "delta", "ne restavano 74.000,00 €.\nDario Longo: incassati nel 2027 1.000,00 €"],
  ["2027", "alfa", "nessun limite agli incassi, è un regime per persone, non per società."],
  // Whoever isn't in it may enter by what he has collected.
  ["", "gamma", "Non è in regime forfettario. Per entrarci conta l'anno prima"],
])("the limit of %s for %s", (asked, companyId, told) => {
  // The day is in January 2027, which makes 2026 a year that has ended and 2027 one that goes on.
  // That is why the first row says "restavano" (85.000 - 11.000 = 74.000) and the second "restano"
  // (85.000 - 1.000 = 84.000).
  const context = contextOf(firmOn("2027-01-20"), "partner", companyId);
  // An empty string stands for a question that names no year. `time` is then undefined, and the
  // choice of the years is left to the answer.
  const time = asked ? { periods: [{ from: `${asked}-01-01`, to: `${asked}-12-31` }], by: "own" as const } : undefined;
  const { text } = answerQuery({ rows: ["collections"], ask: "amount", against: { limit: 85000 }, time }, context);
  expect(text.replaceAll("\u00a0", " ")).toContain(told);
});

test("until June the tax of the year before is told, too: that is paid then", () => {
  // Reduces the text to the labels of its estimates in the order they are told, so that a case
  // checks which years appear and which comes first, not the amounts.
  const estimate = (day: string, isOfBalance?: boolean, year?: number) => {
    const firm = firmOn(day);
    const companies = firm.companies.map((one) => ({ ...one, ateco: "74.10.00" }));
    // What was collected in 2026 was collected the year before as well.
    const earlier = firm.movements.map((one) => ({
      ...one,
      id: `${one.id}-b`,
      date: one.date.replace("2026", "2025"),
    }));
    // The copies need ids of their own beside the movements they were made from. They give 2025
    // the same collections as 2026, without which there would be nothing to estimate for it.
    const data = { ...firm, companies, movements: [...firm.movements, ...earlier] };
    return flatRateTaxes(contextOf(data, "partner", "delta"), isOfBalance, year)!.match(
      /Stima per il \d+|Quella del \d+/g,
    );
  };
  // In May the tax for 2025 is still to be paid, so it is told after that of the current year,
  // with a sentence of its own.
  expect(estimate("2026-05-15")).toEqual(["Stima per il 2026", "Stima per il 2025", "Quella del 2025"]);
  // Asked for the balance alone, the current year falls away, as its balance is paid a year later.
  expect(estimate("2026-05-15", true)).toEqual(["Stima per il 2025", "Quella del 2025"]);
  expect(estimate("2026-07-15")).toEqual(["Stima per il 2026"]);
  // A year that is named wins over the day: 2025 is estimated even in July, but without the
  // sentence on what is still to be paid.
  expect(estimate("2026-07-15", false, 2025)).toEqual(["Stima per il 2025"]);
});

test("who asks what the flat rate costs hears the estimate first, and of no INAIL without staff", () => {
  const firm = firmOn("2026-12-15");
  const companies = firm.companies.map((one) => ({ ...one, ateco: "74.10.00", hasEmployees: false }));
  const context = contextOf({ ...firm, companies }, "partner", "delta");
  const told = (query: Partial<Query>) => answerQuery({ rows: ["taxes"], ask: "amount", ...query }, context).text;
  // The estimate has to open the text, with the days of payment in the same line, because `.`
  // doesn't cross a line break here.
  expect(told({})).toMatch(/^Stima per il 2026: .* Si paga il 30 giugno e il 30 novembre, con F24\./);
  expect(told({ only: { kind: ["irpef"] } })).toMatch(/^Stima per il 2026/);
  expect(told({ ask: "when" })).not.toContain("INAIL");
  // A question about VAT gets no estimate, since the flat rate tax isn't VAT.
  expect(told({ only: { kind: ["iva"] } })).not.toContain("Stima");
  // What is due and has an amount comes before it.
  const form = {
    ...{
      id: "inps",
      companyId: "delta",
      type: "f24",
      direction: "uscita",
      description: "INPS",
      amount: 1000,
      total: 1000,
    },
    ...{ date: "2026-08-20", dueDate: "2026-08-20", paidAt: "2026-08-20", paymentStatus: "pagato" },
    rows: [f24Row("inps-08 2026", 1000)],
  };
  // The one form in the books was paid in August, yet 1.000 is expected among what falls due from
  // October on: the amount of the last instalment serves for the one to come.
  const october = { ...firmOn("2026-10-15"), companies, cashLedgerDocuments: [form] } as unknown as Snapshot;
  const untilNewYear = { periods: [{ from: "2026-10-15", to: "2026-12-31" }], by: "due" as const };
  const due = answerQuery(
    { rows: ["taxes"], state: "open", ask: "amount", time: untilNewYear },
    contextOf(october, "partner", "delta"),
  );
  // With the `s` flag `.` crosses line breaks, so lines may stand between the sum and the
  // estimate, but the sum has to be first.
  expect(due.text).toMatch(/^Da versare, .*1\.000,00.*\nStima per il 2026/s);
  // What is due and has no amount isn't nothing.
  const time = { by: "taxPeriod" as const, periods: [{ from: "2026-01-01", to: "2026-12-31" }] };
  // No amount is known for these taxes. A zero would read as if nothing had been paid, so it
  // mustn't appear.
  expect(told({ state: "paid", ask: "amount", time })).not.toContain("0,00");
});

test("who asks for all that falls due hears that before the estimate", () => {
  const query: Query = { rows: ["purchases", "taxes"], state: "open", ask: "amount" };
  const time = { by: "due" as const, periods: [{ from: "2026-11-01", to: "2026-11-30" }] };
  const { text } = answerQuery({ ...query, time }, contextOf(firmOn("2026-10-15"), "partner", "delta"));
  // The query joins purchases and taxes. What is due by the end of November has to open the text,
  // and the estimate begins a line of its own further down.
  expect(text).toMatch(/^Da pagare .*entro il 30\/11\/2026.*\nStima per il 2026/s);
});

test.each([
  ["commercianti", /^Con le cifre del 2026 ogni rata fissa è di 1\.152,91\s€, 4\.611,64\s€ l'anno/],
  ["artigiani", /^Con le cifre del 2026 ogni rata fissa è di 1\.130,34\s€/],
  ["nessuna", /^(?!Con le cifre)/],
] as const)("what %s pay to INPS in any case is told before its instalments", (inpsManagement, told) => {
  // Four fixed instalments make up the year: 4 x 1.152,91 = 4.611,64. With "nessuna" the negative
  // lookahead demands that the text begins in another way.
  const firm = firmOn("2026-07-15");
  const companies = firm.companies.map((one) => ({ ...one, inpsManagement }));
  const context = contextOf({ ...firm, companies }, "partner", "beta");
  // With no state and with "paid" the beginning has to be the same, since the fixed amount doesn't
  // depend on what was paid. `\s` also matches a no-break space, so the text needs no replacement.
  for (const state of [undefined, "paid"] as const) {
    const query: Query = { rows: ["taxes"], state, ask: "amount", only: { kind: ["inps"] } };
    expect(answerQuery(query, context).text).toMatch(told);
  }
});
