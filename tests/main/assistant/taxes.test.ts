/*
 * Puts Italian tax questions to the assistant and checks the wording, amounts and dates of its
 * answers. The first table goes through the application's command, so that several questions of
 * one user form a conversation, of which the last answer alone is checked. The other tests hand a
 * single question straight to the answering code, with books made for a given day. Non-breaking
 * spaces become plain ones before comparing, and where the expected text is a beginning, whatever
 * follows it is left open.
 */
import { expect, test } from "vitest";
import type { Invoice } from "../../../shared/contracts";
import { answerOn, contextOf } from "../../support/assistant";
import { firmOn } from "../../support/firm";
import { application } from "../../support/requests";
import { workshop } from "../../support/workshop";

/** What is heard last, from the first line on. */
async function answerTo(userId: string, questions: string[]): Promise<string> {
  // All questions of a row go to this one application, in order. A follow-up such as "entro
  // quando?" names no tax, so it can be answered only from what the same user asked before.
  const app = application(workshop());
  let heard = "";
  for (const question of questions) heard = (await app.command(userId, "ai.ask", { question })).content;
  return heard.replaceAll("\u00a0", " ");
}

// The manager is answered for one company, while the partner's questions can span the whole firm,
// as "Studio (2 aziende)" shows. The figures hang together: March owes 638,00 € and April 44,00 €,
// which gives the 594,00 € less. April falls due on 18/05/2026, so paying on 25/05 is 7 days late;
// at 0,083% a day that is a penalty of about 0,58%, and with 0,27 € of extra cost 44,00 € becomes
// 44,27 €. A month's delay leads to 18/06/2026.
test.each<[userId: string, questions: string[], begins: string, ...others: string[]]>([
  // What arose in a month, falls due in it, or was paid in it
  ["manager", ["iva di marzo"], "IVA marzo 2026: 638,00 €, versati il 16/04/2026."],
  [
    "manager",
    ["quanta iva mi tocca a giugno"],
    "IVA da versare, giugno 2026: finora 44,00 €, maggio 2026, entro il 16/06/2026.",
  ],
  ["manager", ["quanta iva ho pagato ad aprile"], "Aprile 2026, IVA versata: 638,00 €"],
  ["manager", ["quando ho pagato l'iva l'ultima volta"], "Il 16/04/2026. Ultima IVA versata: 638,00 €, IVA marzo 2026"],
  ["manager", ["quanta iva pago al mese in media"], "Da gennaio ad aprile 2026, IVA: in media 324,50 € al mese"],
  ["manager", ["siamo a credito di iva?"], "No. Credito IVA da riportare dopo aprile 2026: nessuno."],
  [
    "manager",
    ["iva di marzo", "e quella di aprile l'abbiamo pagata?"],
    "No, non ancora tutto, ma niente e scaduto. IVA aprile 2026: da versare 44,00 €",
  ],
  ["manager", ["in che mese ho versato più iva"], "Aprile 2026, IVA versata: 638,00 €"],
  ["manager", ["iva di aprile", "e l'altra volta quanto avevo pagato?"], "Ultima IVA versata: 638,00 €"],
  // What is asked after it: its day, its sum, another month, a delay
  ["manager", ["iva di aprile", "entro quando?"], "IVA aprile 2026: si versa entro il 18/05/2026, 44,00 €"],
  ["manager", ["iva di marzo", "è stata pagata?", "quant'era?"], "638,00 €. IVA marzo 2026"],
  ["manager", ["iva di aprile", "si versa a giugno?"], "No. IVA aprile 2026: da versare 44,00 € entro il 18/05/2026"],
  ["manager", ["quanta iva verso il 18", "più o meno del mese prima?"], "Di meno. IVA da versare: aprile 2026"],
  ["manager", ["quanto ho pagato di f24 quest'anno", "e solo di iva?"], "2026, IVA versata:"],
  ["manager", ["iva di aprile", "e la multa?"], "Niente sanzioni ne interessi di ritardo se paghi entro il 18/05/2026"],
  ["manager", ["quando scade la lipe", "e se la dimentico?"], "Risposta: chi non presenta la LIPE rischia"],
  // Why, and against what
  ["manager", ["come si arriva all'iva di marzo"], "IVA marzo 2026: sulle vendite"],
  [
    "manager",
    ["iva di marzo", "e aprile?", "come mai così poco rispetto a prima?"],
    "IVA aprile 2026: saldo 44,00 € a debito, 594,00 € in meno rispetto a marzo 2026 (638,00 € a debito)",
  ],
  ["manager", ["iva del primo trimestre", "e il secondo quant'è finora?"], "IVA 2° trimestre 2026, finora"],
  // Late
  [
    "manager",
    ["se non pago l'iva di aprile cosa succede"],
    "Sanzione ridotta del ravvedimento: 0,083% del tributo per ogni giorno",
  ],
  [
    "manager",
    ["iva di aprile", "e se la pago il 25 maggio quanto mi costa?"],
    "Pagando il 25/05/2026 con il ravvedimento: 0,27 € in piu",
    "in tutto 44,27 €",
  ],
  [
    "manager",
    ["in ritardo di una settimana con l'f24 quanto pago di sanzione"],
    "Ravvedimento con 7 giorni di ritardo: sanzione 0,58%",
  ],
  ["manager", ["se pago l'iva di aprile con un mese di ritardo"], "Pagando il 18/06/2026 con il ravvedimento"],
  [
    "manager",
    ["se verso l'iva di aprile con una settimana di ritardo quanto pago in più"],
    "Pagando con 7 giorni di ritardo, con il ravvedimento: 0,27 € in piu",
    "in tutto 44,27 €",
  ],
  // How one stands with a tax, and not in all
  ["partner", ["com'è messa l'officina con l'iva"], "Officina Lupo S.r.l. - IVA da versare: "],
  ["manager", ["fammi il quadro delle scadenze di maggio"], "Maggio 2026, F24 da pagare: 18/05/2026 "],
  // Codes
  ["manager", ["codice tributo ires", "e irap?"], "Risposta: IRAP: 3812"],
  [
    "manager",
    ["codice tributo iva di aprile", "e per sanzione e interessi?"],
    "Risposta: nel ravvedimento IVA la sanzione ha il codice 8904 e gli interessi 1991",
  ],
  [
    "manager",
    ["codici tributo per iva di marzo e aprile"],
    "Risposta: per l'IVA di marzo 2026 il codice e 6003; per l'IVA di aprile 2026 il codice e 6004",
  ],
  ["manager", ["con che codice pago la tari"], "Risposta: TARI: 3944"],
  [
    "manager",
    ["parcella dell'avvocato, che ritenuta e che codice", "entro quando va versata?", "e se la pago a giugno?"],
    "Risposta: la ritenuta si versa entro il 16/07/2026",
  ],
  // What is due
  ["manager", ["che tasse ho questo mese"], "Maggio 2026, F24 da pagare: F24 IVA 2026-04 44,00 € entro il 18/05/2026."],
  ["manager", ["quando pago l'inps"], "Scadenze fiscali, INPS: niente di dovuto"],
  ["partner", ["chi non ha versato l'iva"], "Studio (2 aziende) - IVA scaduta e non versata: nessuno."],
  [
    "partner",
    ["iva da versare a maggio, per quali clienti"],
    "Studio (2 aziende) - IVA da versare, maggio 2026: Moretti Arredi S.n.c. 1.710,94 €, Officina Lupo S.r.l. 44,00 €.",
  ],
  [
    "partner",
    ["che adempimenti ci sono il 1 giugno"],
    "Studio (2 aziende) - 01/06/2026, scadenze fiscali: LIPE 1 trimestre.",
  ],
])("%s asks %j", async (userId, questions, begins, ...others) => {
  const heard = await answerTo(userId, questions);
  // Cutting the answer to the length of the expected beginning makes a failure show both texts
  // side by side. An answer that is too short still fails, because the slice is then shorter than
  // what is expected.
  expect(heard.slice(0, begins.length)).toBe(begins);
  // These texts may stand anywhere in the answer and in any order, so they suit figures that come
  // after wording not fixed here.
  for (const text of others) expect(heard).toContain(text);
});

/** Alfa settles its VAT each month, Beta each quarter. */
test.each<[day: string, companyId: string | undefined, question: string, begins: string]>([
  // Until it is due, the time that is over is the one to be paid.
  ["2026-07-07", "beta", "iva del trimestre quanto viene", "IVA 2° trimestre 2026: da versare 399,96 € entro il 20/08"],
  [
    "2026-08-27",
    "beta",
    "iva del trimestre quanto viene",
    "IVA 3° trimestre 2026, finora: da versare 266,64 € entro il",
  ],
  [
    "2026-07-07",
    undefined,
    "chi deve versare l'iva di giugno",
    "IVA giugno 2026: da versare Alfa S.r.l. 132,00 € entro il 16/07/2026; Epsilon S.r.l. 132,00 € entro il 16/07/2026; Beta S.n.c. 399,96 € entro il 20/08/2026 (2° trimestre 2026)",
  ],
  // What was withheld in June is paid in July.
  [
    "2026-07-07",
    "alfa",
    "ritenute di giugno da versare",
    "Giugno 2026, F24 da pagare, RITENUTE: Ritenute e contributi di giugno 2026 entro il 16/07/2026",
  ],
  // The 16th is a Saturday, and the week ends before it is paid.
  [
    "2026-05-15",
    "beta",
    "f24 da pagare questa settimana",
    "Questa settimana, F24 da pagare: nessuno. Poi, entro il 18/05/2026: F24 IVA 2026 Q1 399,96 €",
  ],
  [
    "2026-07-07",
    "alfa",
    "acquisti di giugno imponibile e iva",
    "Giugno 2026, acquisti: imponibile 400,00 €, IVA 88,00 €, totale 488,00 € (1 documento)",
  ],
  [
    "2026-07-07",
    "alfa",
    "ho versato le ritenute di maggio?",
    "Maggio 2026, F24 pagati, RITENUTE: nessuno registrato; gia",
  ],
])("on %s, of %s: %s", (day, companyId, question, begins) => {
  // Without a company the question is put for the whole firm, and who settles by quarter is listed
  // too if the month lies in the quarter: June brings Beta's second quarter along. Beta's 399,96 €
  // are 396,00 € plus the 1% that quarterly payers add, and 266,64 € are 264,00 € plus 1%. If
  // nothing is said, the chain yields undefined and the comparison below fails.
  const said = answerOn(question, contextOf(firmOn(day), "partner", companyId)).said?.replaceAll("\u00a0", " ");
  expect(said?.slice(0, begins.length)).toBe(begins);
});

test.each([
  [
    "vendite di maggio e giugno divise per aliquota",
    "22% imponibile 1.000,00 €, IVA 220,00 €; 10% imponibile 1.000,00 €, IVA 100,00 €; in tutto",
  ],
  ["quanto ho venduto al 10% a maggio e giugno", "vendite per aliquota IVA: 10% imponibile 1.000,00 €, IVA 100,00 €."],
])("what was sold is told by its VAT rate: %s", (question, figures) => {
  const data = firmOn("2026-07-07");
  // Issue dates are ISO strings, so the first seven characters tell the month. The cycle "attiva"
  // keeps purchases out, which would otherwise change their rate as well.
  const ofMay = ({ cycle, issueDate }: Invoice) => cycle === "attiva" && issueDate.startsWith("2026-05");
  // Only the rate on the lines changes, while the totals of each invoice are carried over by the
  // spread. The 100,00 € of VAT expected at 10% therefore have to come from the lines: 1.000,00 €
  // × 10%. June's sales stay at 22%, which gives the question two rates to tell apart. The copies
  // leave the firm's own data as it was.
  const invoices = data.invoices.map((invoice) =>
    ofMay(invoice) ? { ...invoice, lines: invoice.lines.map((line) => ({ ...line, vatRate: 10 })) } : invoice,
  );
  const said = answerOn(question, contextOf({ ...data, invoices }, "partner", "alfa")).said;
  expect(said?.replaceAll("\u00a0", " ")).toContain(figures);
});

// In January the advance asked about is that of the year just ended, here 2027, though the
// question names no year. The amounts are 88% of 132,00 € and of 396,00 €, the usual share for
// this advance: 116,16 € for Alfa and 348,48 € for Beta, whose base is a whole quarter without the
// 1% on top.
test.each([
  ["chi non ha versato l'acconto iva", "Alfa S.r.l. 116,16 €, Beta S.n.c. 348,48 €"],
  ["chi ha versato l'acconto iva", "Nessuno. Acconto IVA 2027: nessun versamento"],
])("in January the firm asks %j", (question, said) => {
  const { text } = answerOn(question, contextOf(firmOn("2028-01-10"), "partner"));
  expect(text?.replaceAll("\u00a0", " ").slice(0, said.length)).toBe(said);
});
