/*
 * Checks the assistant's written answers, which are in Italian, against a sample firm at a fixed
 * date. Each test builds a context from a firm, a user and possibly a company, asks a question and
 * looks for fragments of the reply. The table covers which answer a question gets and the figures
 * in it. The later tests move the date or swap invoices, journal movements and balance in the
 * context, to reach cases the sample books do not give.
 */
import { expect, test } from "vitest";
import type { AiContext } from "../../../main/services/assistant/context";
import { specialistAnswer } from "../../../main/services/assistant/specialist/answers";
import { contextOf } from "../../support/assistant";
import { invoice } from "../../support/books";
import { firmOn } from "../../support/firm";

/**
 * Returns only the text of the answer; a test that also needs the sources calls specialistAnswer
 * itself.
 */
async function answerTo(question: string, context: AiContext): Promise<string> {
  const { text } = await specialistAnswer(question, context, { resourcesDir: "resources" });
  // Amounts can carry a non-breaking space before the euro sign. Turning it into a plain one lets
  // the expected lines be typed normally, as in "132,00 €".
  return text.replaceAll("\u00a0", " ");
}

/** At the end of May each client has invoiced 5.000 euro and received 2.000 so far, 1.000 and 400 of it this month. */
const onFirm: [userId: string, companyId: string | undefined, question: string, ...lines: string[]][] = [
  // Fixed answers of tax practice, the first that a question names.
  [
    "partner",
    "alfa",
    "E con la LIPE?",
    "scadenza istituzionale riportata e il 1 giugno 2026.\nControllo",
    "su 10 fatture",
  ],
  [
    "partner",
    "alfa",
    "Artigiani?",
    "minimale di reddito e di 18.808 euro",
    "18/05/2026, 20/08/2026, 16/11/2026 e 16/02/2027.",
  ],
  ["partner", "alfa", "Reverse charge interno e nota di credito", "Risposta: TD16 riguarda"],
  ["partner", "alfa", "Acquisto intracomunitario di beni", "Risposta: TD18 riguarda"],
  ["partner", "alfa", "Inversione contabile TD19", "Risposta: TD19 riguarda"],
  ["partner", "alfa", "Dove metto il budget con lo split payment?", "non viene incassata dal fornitore"],
  ["partner", "alfa", "Nota di credito per un debito", "TD04 riduce"],
  ["partner", "alfa", "Le note di debito", "TD05 aumenta"],
  ["partner", "alfa", "Sostituto d’imposta", "autonomi/provvigioni (8948)"],
  ["partner", "alfa", "Il cespite", "principio contabile OIC"],
  ["partner", "alfa", "Rendiconto finanziario", "0-30, 31-60, 61-90"],
  // Answers over the data, in their order.
  ["manager", "alfa", "Dove modifico il budget?", "margini > Imposta budget.", "chiedi a un amministratore"],
  [
    "partner",
    "alfa",
    "Come va la mia azienda?",
    "Analisi di bilancio - Alfa S.r.l., esercizio 2026.",
    "Sintesi: L'azienda presenta un risultato positivo di 3.000,00 €, con ROS 60,00%.",
    "Conto economico: ricavi 5.000,00 €, costi 2.000,00 €, risultato 3.000,00 €.",
    "Stato patrimoniale quadrato",
  ],
  ["manager", "alfa", "analizzami i conti", "Analisi di bilancio gestionale - Alfa S.r.l., maggio 2026."],
  ["manager", "alfa", "Come siamo messi?", "Analisi di bilancio gestionale - Alfa S.r.l., maggio 2026."],
  ["partner", undefined, "Analizza i conti", "posso analizzare il portafoglio di 5 aziende"],
  [
    "partner",
    "alfa",
    "I calcoli sono corretti?",
    "Numeri: ricavi 1.000,00 €, costi 400,00 €, margine 600,00 €, IVA stimata 132,00 €.",
    " - quadrata.",
    "Fatture: totali coerenti sulle 10 fatture visibili.",
  ],
  [
    "partner",
    undefined,
    "Cosa vogliono i clienti oggi?",
    "coda studio per Studio (5 aziende).",
    "5 aziende, 50 fatture",
  ],
  ["bookkeeper", "alfa", "Cosa vogliono i clienti oggi?", "Risposta: priorita operative per Alfa S.r.l."],
  [
    "manager",
    "alfa",
    "Quanta IVA stimata ho?",
    "Risposta: IVA stimata 132,00 € per Alfa S.r.l.",
    "Controllo: IVA vendite 1.100,00 €, IVA acquisti 440,00 €, saldo da fatture 660,00 €.\nEsito: possibile debito",
    "Da verificare: passive mancanti no, alert SDI 0.",
  ],
  ["manager", "alfa", "Partita IVA e fatture", "Fatture attive totali: 5. Fatture aperte SDI: 0. Fatture passive: 5."],
  ["manager", "alfa", "Fatture non inviate", "Al momento non vedo fatture attive aperte per invio SDI"],
  ["manager", "alfa", "Il margine", "Risposta: margine mese 600,00 €", "Esito: margine positivo"],
  // How the field stands that a question speaks of, or a request for details.
  ["manager", "alfa", "La casella certificata", "sono visibili 0 messaggi PEC", "Modalita admin azienda"],
  ["manager", "alfa", "Le parole chiave", "la regola riduce l'inserimento manuale"],
  ["partner", "alfa", "EBITDA", "Analisi di bilancio - Alfa S.r.l."],
  ["manager", "alfa", "Vorrei un consiglio", "Indica cosa vuoi controllare, il periodo"],
  ["partner", "alfa", "Ricercatori privati con documenti attivi", "Indica il cliente, l'adempimento o il documento"],
];

// The figures in the table follow from the sample books. For May, 1.000 less 400 leaves a margin
// of 600, and 22% of that is the 132 of estimated VAT. For the year, 5.000 less 2.000 gives 3.000,
// or 60% of revenue, and VAT of 1.100 less 440 leaves 660. Five sales and five purchase invoices
// make 10 per company, hence 50 for five companies. User and company matter too: similar questions
// get a different analysis for partner and manager, and without a company the partner is answered
// on the whole portfolio.
test.each(onFirm)("%s asks about %s: %s", async (userId, companyId, question, ...lines) => {
  const answer = await answerTo(question, contextOf(firmOn("2026-05-31"), userId, companyId));
  // Fragments are matched, not whole answers, so wording around them may change. Where a fragment
  // spans a line break, it also proves that nothing stands between the two parts.
  for (const line of lines) expect(answer).toContain(line);
});

// A deadline still holds on its own day and is past from the next. On 1 June the text runs
// straight on to "Controllo", with no warning between. On 24 December the June date carries the
// warning but 1 March 2027 does not, and on 2 March 2027 that one has it too.
test.each([
  ["2026-06-01", ["il 1 giugno 2026.\nControllo"]],
  [
    "2026-12-24",
    ["il 1 giugno 2026. Attenzione: questo valeva fino al 01/06/2026.", "quarto entro il 1 marzo 2027.\nControllo"],
  ],
  ["2027-03-02", ["quarto entro il 1 marzo 2027. Attenzione: questo valeva fino al 01/03/2027."]],
])("what the law said is told as past on %s", async (today, lines) => {
  const context = contextOf(firmOn(today), "partner", "alfa");
  // Called directly rather than through answerTo, because the sources are checked as well as the
  // text.
  const { text, sources } = await specialistAnswer("La LIPE", context, { resourcesDir: "resources" });
  for (const line of lines) expect(text).toContain(line);
  expect(sources[0]).toMatchObject({ authority: "Agenzia delle Entrate" });
});

test("an invoice agrees with its lines to the cent, and an unbalanced journal is told", async () => {
  const context = contextOf(firmOn("2026-05-31"), "partner", "alfa");
  const right = invoice({});
  // Two cents too many on the total, with the lines left as they were, so total and lines no
  // longer agree.
  const wrong = { ...right, totale: right.totale + 0.02 };
  // The cast lets a movement consist of nothing but its debit and credit amounts.
  const movements = [{ lines: [{ debit: 100, credit: 99.99 }] }] as AiContext["movements"];
  // Replaces the invoices and movements of the context and keeps the rest, so each call below
  // varies only the invoices.
  const check = (...invoices: AiContext["invoices"]) =>
    answerTo("I dati sono affidabili?", { ...context, invoices, movements });
  expect(await check(right)).toContain("totali coerenti sulle 1 fatture");
  // The number counts the invoices that disagree, not those looked at: two go in and one is
  // reported.
  expect(await check(right, wrong)).toContain("Fatture: 1 documenti con totali non coerenti");
  // A single cent between 100 and 99,99 is enough for the journal to be called unbalanced, even
  // when the invoices agree.
  expect(await check(right)).toContain("Dare 100,00 € / Avere 99,99 € - NON quadrata.");
});

test("a loss is told as one, with what is wrong in the books", async () => {
  const context = contextOf(firmOn("2026-05-31"), "partner", "alfa");
  // Costs and result are both negative here, with no revenue row, so the result is a plain loss of
  // 30. The spread keeps the other parts of the sample balance, which must exist for this user and
  // company.
  const balance: AiContext["balance"] = {
    ...context.balance!,
    profitAndLoss: [
      { code: "610.001", label: "Costi", amount: -30 },
      { code: "RIS", label: "Risultato", amount: -30 },
    ],
    indexes: [{ code: "DEBT/EQ", label: "", value: 0.75, unit: "x" }],
  };
  const movements = [{ lines: [{ debit: 10, credit: 9.99 }] }] as AiContext["movements"];
  const answer = await answerTo("Come siamo messi?", { ...context, balance, movements });
  // The loss is worded as such and its amount printed without the minus sign: -30 becomes "30,00
  // €".
  expect(answer).toContain("L'azienda presenta una perdita di 30,00 €.");
  // The main cost also loses its sign, and the ratio 0.75 is written with a decimal comma followed
  // by its unit.
  expect(answer).toContain("Indicatori: debiti/patrimonio 0,75x.\nComposizione: principale costo: Costi 30,00 €.");
  // The closing semicolon belongs to the match: the unbalanced journal comes first in a list of
  // problems and further text follows it.
  expect(answer).toContain("Criticita da verificare: prima nota non quadrata: Dare 10,00 €, Avere 9,99 €;");
  // The numbered advice has to reach a third step, the cash plan, in this case of a loss.
  expect(answer).toContain("3. Prepara un piano di cassa");
});
