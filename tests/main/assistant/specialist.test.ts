import { expect, test } from "vitest";
import type { AiContext } from "../../../main/services/assistant/context";
import { selectKnowledgeModules } from "../../../main/services/assistant/knowledge/modules";
import { createExpertEngineAnswer } from "../../../main/services/assistant/specialist/answers";
import { calculateTotals } from "../../../shared/amounts";
import { asked, contextOf } from "../../support/assistant";
import { invoice } from "../../support/books";
import { firmOn } from "../../support/firm";

function answerTo(question: string, context: AiContext): string {
  return createExpertEngineAnswer(
    asked(question, context),
    context,
    selectKnowledgeModules(question, undefined),
  ).replaceAll("\u00a0", " ");
}

/** At the end of May each client has invoiced 5.000 euro and received 2.000 so far, 1.000 and 400 of it this month. */
const onFirm: [userId: string, companyId: string | undefined, question: string, ...lines: string[]][] = [
  [
    "manager",
    "alfa",
    "Quanta IVA stimata ho?",
    "Risposta: IVA stimata 132,00 € per Alfa S.r.l.\nPeriodo: maggio 2026.\nScadenze: da versare 4 periodi IVA gia scaduti per 528,00 €",
    "; IVA maggio 2026, finora 132,00 € entro il 16/06/2026.\n",
    "Controllo: IVA vendite 220,00 €, IVA acquisti 88,00 €, saldo da fatture 132,00 €.",
    "Da verificare: passive mancanti no, alert SDI 0.",
  ],
  // A flat-rate business owes no VAT and recovers none.
  [
    "partner",
    "delta",
    "Quanta IVA stimata ho?",
    "Controllo: IVA vendite 0,00 €, IVA acquisti 0,00 €",
    "in regime forfettario non c'e IVA da liquidare sulle vendite",
  ],
  [
    "partner",
    "alfa",
    "I conti sono corretti?",
    "Numeri: ricavi 1.000,00 €, costi 400,00 €, margine 600,00 €, IVA stimata 132,00 €.",
    " - quadrata.",
    "Fatture: totali coerenti sulle 10 fatture visibili.",
  ],
  [
    "partner",
    undefined,
    "Cosa vogliono i clienti oggi?",
    "Risposta: coda studio per Studio (5 aziende).",
    "5 aziende, 50 fatture",
  ],
  ["bookkeeper", "alfa", "Cosa vogliono i clienti oggi?", "Risposta: priorita operative per Alfa S.r.l."],
  [
    "partner",
    "alfa",
    "Come va la mia azienda?",
    "Analisi di bilancio - Alfa S.r.l., esercizio 2026.",
    "Sintesi: L'azienda presenta un risultato positivo di 3.000,00 €, con ROS 60,00%.",
    "Conto economico: ricavi 5.000,00 €, costi 2.000,00 €, risultato 3.000,00 €.",
    "Stato patrimoniale quadrato",
  ],
  ["manager", "alfa", "Come va la mia azienda?", "Analisi di bilancio gestionale - Alfa S.r.l., maggio 2026."],
  ["partner", undefined, "Analizza i conti", "posso analizzare il portafoglio di 5 aziende"],
  [
    "manager",
    "alfa",
    "Dove modifico il budget?",
    "Costi, ricavi e margini > Imposta budget.",
    "chiedi a un amministratore",
  ],
  ["partner", "alfa", "Acquisto intracomunitario di beni", "TD18 riguarda"],
  ["partner", "alfa", "Reverse charge su beni intra UE", "TD18 riguarda"],
  ["partner", "alfa", "Reverse charge interno e nota di credito", "TD16 riguarda"],
  ["partner", "alfa", "Nota di credito per un debito", "TD04 riduce"],
  ["partner", "alfa", "Cosa scrivo nella LIPE?", "IVA stimata 132,00 € su 10 fatture disponibili."],
  ["manager", "alfa", "La casella certificata", "sono visibili 0 messaggi PEC", "Modalita admin azienda"],
  ["manager", "alfa", "Le parole chiave", "la regola riduce l'inserimento manuale"],
  ["manager", "alfa", "Vorrei un consiglio", "Indica cosa vuoi controllare, il periodo"],
];

test.each(onFirm)("%s asks about %s: %s", (userId, companyId, question, ...lines) => {
  const answer = answerTo(question, contextOf(firmOn("2026-05-31"), userId, companyId));
  for (const line of lines) expect(answer).toContain(line);
});

test("an invoice agrees with its lines, its pension fund and its stamp duty, to the cent", () => {
  const lines = [{ id: "1", description: "", quantity: 3, unitPrice: 33.33, vatRate: 22 }];
  const pensionFund = {
    fundType: "TC22",
    rate: 4,
    contributionAmount: 4,
    taxableAmount: 99.99,
    vatRate: 22,
    withholdingApplied: false,
  };
  const right = invoice({
    lines,
    pensionFund,
    bolloVirtuale: true,
    bolloAmount: 2,
    ...calculateTotals(lines, 2, pensionFund),
  });
  const wrong = { ...right, totale: right.totale + 0.02 };
  const context = contextOf(firmOn("2026-05-31"), "partner", "alfa");
  const check = (...invoices: AiContext["invoices"]) => answerTo("I dati sono affidabili?", { ...context, invoices });
  expect(check(right)).toContain("totali coerenti sulle 1 fatture");
  expect(check(right, wrong)).toContain("Fatture: 1 documenti con totali non coerenti");
});

test("a loss is told as one, with what is wrong in the books", () => {
  const context = contextOf(firmOn("2026-05-31"), "partner", "alfa");
  const balance: AiContext["balance"] = {
    ...context.balance!,
    profitAndLoss: [
      { code: "610.001", label: "Costi", amount: -30 },
      { code: "RIS", label: "Risultato", amount: -30 },
    ],
    indexes: [{ code: "DEBT/EQ", label: "", value: 0.75, unit: "x" }],
  };
  const movements = [{ lines: [{ debit: 10, credit: 9.99 }] }] as AiContext["movements"];
  const answer = answerTo("Come siamo messi?", { ...context, balance, movements });
  expect(answer).toContain("L'azienda presenta una perdita di 30,00 €.");
  expect(answer).toContain("Indicatori: debiti/patrimonio 0,75x.\nComposizione: principale costo: Costi 30,00 €.");
  expect(answer).toContain("Criticita da verificare: prima nota non quadrata: Dare 10,00 €, Avere 9,99 €;");
  expect(answer).toContain("3. Prepara un piano di cassa");
});
