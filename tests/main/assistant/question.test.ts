/*
 * Checks how a question is understood from its words and from the questions before it, and what a
 * user then hears. Some tests call the reading of spelling, months and names directly, others send
 * whole conversations through the application and look at text, company and actions of the
 * answers. They share the day set by firmOn, on which months without a year and open payments
 * depend, so it has to be set before anything is read.
 */
import { expect, test } from "vitest";
import { askedPeriod } from "../../../main/services/assistant/period";
import { readQuestions } from "../../../main/services/assistant/question";
import { spellOut } from "../../../main/services/assistant/words";
import { createSeedData } from "../../../main/storage/seed";
import type { Company, Counterparty } from "../../../shared/contracts";
import { firmOn, unpaid } from "../../support/firm";
import { application } from "../../support/requests";

/** What a user hears who asks one question after the other, without what holds for any question. */
async function conversation(userId: string, companyId: string | undefined, ...questions: string[]) {
  // One application serves the whole conversation, so that a later question can go on from an
  // earlier one. Invoice alfa-attiva-3 is made unpaid to have something open and overdue.
  const app = application(unpaid(firmOn("2026-05-31"), "alfa-attiva-3"));
  const answers = [];
  // Asked one at a time, since an answer may depend on the questions already put; asking them at
  // once would lose that order.
  for (const question of questions) answers.push(await app.command(userId, "ai.ask", { question, companyId }));
  return answers.map((answer) => ({ ...answer, content: answer.content.replaceAll("\u00a0", " ") }));
}

// The last case is spelled correctly and has to come through unchanged.
test.each([
  ["fattrue nn pagate", "fatture non pagate"],
  ["Quando ho scadnze?", "Quando ho scadenze?"],
  ["le fatture pagate e le forniture", "le fatture pagate e le forniture"],
])("%j is read as %j", (typed, meant) => {
  expect(spellOut(typed)).toBe(meant);
});

test("a month is found without its year; the last one named counts", () => {
  // Called for its effect on today's date, not for the firm it returns.
  firmOn("2026-05-31");
  const months = (question: string, meant?: "nearest") => askedPeriod(question, meant)?.months.join();
  // The line break parts two questions, and the later month replaces the earlier. Within one
  // question, as in "gennaio e aprile" below, both months are kept.
  expect(months("IVA di marzo\ne ad aprile?")).toBe("2026-04");
  // Without "nearest" a month is looked for in the past, so December is that of 2025. With it the
  // closer one wins: October lies ahead, but April is one month back and eleven ahead.
  expect(months("ricavi di dicembre")).toBe("2025-12");
  expect(months("scadenze di ottobre", "nearest")).toBe("2026-10");
  expect(months("F24 di aprile", "nearest")).toBe("2026-04");
  firmOn("2026-12-23");
  expect(months("scadenze di gennaio", "nearest")).toBe("2027-01");
  // Back to May, because the expectations below count from there: the last quarter is the one that
  // is over, January to March.
  firmOn("2026-05-31");
  expect(months("IVA ultimo trimestre")).toBe("2026-01,2026-02,2026-03");
  expect(months("costi del mese scorso")).toBe("2026-04");
  expect(months("ricavi di gennaio e aprile")).toBe("2026-01,2026-04");
  expect(months("costi da novembre a gennaio")).toBe("2025-11,2025-12,2026-01");
  expect(months("ricavi da marzo a oggi")).toBe("2026-03,2026-04,2026-05");
  expect(months("quanta IVA?")).toBeUndefined();
});

/** Read by somebody who works for these clients. */
function readOver(clients: string[], customers: string[], ...questions: string[]) {
  // Just the id and the name are filled in and the cast hides the rest, so a reading that used
  // another field would find it undefined.
  const companies = clients.map((ragioneSociale) => ({ id: ragioneSociale, ragioneSociale }) as Company);
  const parties = customers.map((denominazione) => ({ id: denominazione, denominazione }) as Counterparty);
  const accounts = createSeedData().accounts;
  const names = { companies, accounts, partiesOf: () => [parties] };
  // The newest question is handed over apart from the earlier ones, and its reading is the last in
  // the list.
  return readQuestions(questions.at(-1)!, questions.slice(0, -1), names).at(-1)!;
}

test.each([
  ["e a marzo?", "quanta iva devo versare?\ne a marzo?", "marzo 2026"],
  ["quando?", "quanta iva devo versare?\nquando?", undefined],
  // With a subject of its own a question takes over the time alone.
  ["e i costi?", "e i costi?", "aprile 2026", "ricavi di aprile"],
  ["e gli F24 da pagare?", "e gli F24 da pagare?", undefined],
  ["quanti ticket aperti", "quanti ticket aperti", undefined],
  ["grazie", "grazie", undefined],
])("after a question, %j means %j", (question, text, period, before = "quanta iva devo versare?") => {
  firmOn("2026-05-31");
  // "ok" and "e poi?" stand in between and must not show up in the text: "e a marzo?" is joined to
  // the VAT question before them.
  const read = readOver([], [], before, "ok", "e poi?", question);
  expect([read.text, read.period?.label]).toEqual([text, period]);
});

test("a few words go on from the question before them", async () => {
  const [, april, thanks, march] = await conversation(
    "manager",
    "alfa",
    "quanta iva devo versare?",
    "e ad aprile?",
    "grazie",
    "invece a marzo",
  );
  expect(april!.content).toContain("IVA aprile 2026, saldo 132,00 € a debito");
  expect(thanks!.evidence?.answerMode).toBe("conversation");
  expect(march!.content).toContain("IVA marzo 2026, saldo 132,00 € a debito");
});

test("VAT to be paid in a month to come is not that of the same month a year ago", async () => {
  const [answer] = await conversation("manager", "alfa", "quanta iva pago a giugno?");
  // In May the payment of June is the VAT of May, which is still growing, hence "finora".
  expect(answer!.content).toMatch(/da versare IVA maggio 2026, finora 132,00 € entro il 16\/06\/2026/);
  expect(answer!.content).not.toContain("2025");
});

test("who works for one client and asks about another is led to that one's conversation", async () => {
  const [, other] = await conversation("partner", "alfa", "quanta iva deve versare?", "e beta?");
  // No amount of beta appears in alfa's conversation. The action carries both questions, since "e
  // beta?" alone would not say what is asked.
  expect(other).toMatchObject({
    companyId: "alfa",
    content: expect.not.stringContaining("€"),
    actions: [{ view: "ai", companyId: "beta", question: "quanta iva deve versare? e beta?" }],
  });
  // Whoever looks at all of them hears of the one that he names; his own customers are no clients of the firm.
  const [named] = await conversation("partner", undefined, "quanto ha fatturato beta?");
  expect(named).toMatchObject({ companyId: "beta", content: expect.stringContaining("ricavi 1.000,00 €") });
  // The manager is told that beta is not found and gets no amount.
  const [hidden] = await conversation("manager", "alfa", "quanto ha fatturato beta?");
  expect(hidden).toMatchObject({ companyId: "alfa", content: expect.stringContaining('non trovo "beta"') });
  expect(hidden!.content).not.toContain("€");
});

test.each([
  ["quanto deve versare rossi?", "Rossi S.r.l."],
  ["Coda Studio: mostrami i casi rossi da validare.", undefined],
  ["come faccio una nuova fattura?", undefined],
  ["fatture del servizio clienti", undefined],
  ["quali impianti ammortizzo?", undefined],
  ["bilancio della edilnova", "Edilnova Fatture S.p.A."],
])("%j names %s", (question, name) => {
  // These names contain everyday words such as "nuova", "servizi" and "impianti", which must not
  // turn an ordinary sentence into a question on that company.
  const companies = ["Rossi S.r.l.", "Nuova Servizi S.r.l.", "Edilnova Fatture S.p.A.", "Tecno Impianti S.r.l."];
  expect(readOver(companies, [], question).company?.ragioneSociale).toBe(name);
});

test("a question on one invoice is answered for it, and leads to it", async () => {
  const [unpaidSale, purchase, guide, several] = await conversation(
    "manager",
    "alfa",
    "la fattura 3 è stata pagata?",
    "e la fattura 2/2026 del fornitore?",
    "come correggo la fattura 3?",
    "quante fatture 3 mesi fa?",
  );
  expect(unpaidSale!.content).toContain(
    "Fattura 3/2026 del 10/03/2026, Cliente di alfa, 1.220,00 €: consegnata; da incassare 1.220,00 €, scaduta il 10/04/2026; registrata in contabilita.",
  );
  expect(unpaidSale!.actions![0]).toMatchObject({ view: "invoices", invoiceId: "alfa-attiva-3" });
  expect(purchase!.content).toContain("Fornitore di alfa, 488,00 €: pagata il 20/03/2026");
  expect(guide!.content).toMatch(/^Correggere una fattura con una nota:/);
  // Here 3 counts months, so no action may lead to an invoice.
  expect(several!.actions).not.toContainEqual(expect.objectContaining({ invoiceId: expect.anything() }));
});
