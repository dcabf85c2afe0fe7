import { expect, test, vi } from "vitest";
import { decideKelvoHybridRoute, validateLanguageModelAnswer } from "../../../main/services/assistant/wording";
import { firmOn } from "../../support/firm";
import { breakOff, hang, type ModelReply, refuse, showPage, startModelServer } from "../../support/model-server";
import { application } from "../../support/requests";

/**
 * A figure passes when it is written as it stands here: 1.500,00 is accepted, while 1500,00 and
 * the date as 05/03/2026 are refused. The 30 days come from the guidance alone.
 */
const material = {
  question: "La fattura 12?",
  answer: "Totale 1.500,00 € al 2026-03-05, indice 2,5x. Dati insufficienti sul saldo.",
  references: "",
  findings: "",
  guidance: "Entro 30 giorni.",
};
const money = "risposta linguistica respinta perche sugli importi non dice quello che risulta dal calcolo";
const [rules, numbers, unfounded] = [
  "risposta linguistica respinta dalle regole professionali",
  "risposta linguistica respinta per dati numerici non presenti nella sessione",
  "risposta linguistica respinta per conclusione non supportata dai dati",
];

// Some rows fix which check wins: the 100% row holds a figure the session lacks, yet the
// professional rules answer first. A known figure is not enough either, since 1.500,00 passes as a
// total but not as money received.
test.each([
  [" Sono 1.500,00 euro, 2,5X, entro 30 giorni.\n", undefined],
  ["La fattura 12 è del 5 marzo.", numbers],
  ["La fattura 12 è del 05/03/2026.", numbers],
  ["Sono 1500,00 euro.", numbers],
  ["Sono 5000euro.", numbers],
  ["Sono quasi duemila euro.", numbers],
  ["Sono EUR9999.", numbers],
  ["Sono \uff19\uff19\uff19\uff19 euro.", numbers],
  ["Devi tremilacinquecento euro.", numbers],
  ["Non devi versare nulla.", money],
  ["Sei a credito.", money],
  ["Hai incassato 1.500,00 €.", money],
  ["Il totale è 1.500,00 €.", undefined],
  ["Bene. ".repeat(600), "risposta linguistica respinta per lunghezza eccessiva"],
  ["L'F24 va pagato.", undefined],
  [" \n", rules],
  ["È fiscalmente corretto al 100%!", rules],
  ["Qui NON serve il commercialista.", rules],
  ["Ho verificato la fattura.", unfounded],
  ["La fattura, confermo, manca.", undefined],
])("of a model's text %j is said: %s", (candidate, error) => {
  expect(validateLanguageModelAnswer(candidate, material)).toEqual(error ? { error } : { content: candidate.trim() });
});

test.each([
  ["Quali fatture mancano?", "immediate"],
  ["Perché mancano fatture?", "language"],
  ["Confronta i clienti", "immediate"],
  ["Confronta le aziende", "language"],
  ["Valutazione del margine", "language"],
  ["Prepara un piano d'azione", "language"],
])("an everyday question like %j is %s", (question, route) => {
  // Only the first argument's wording decides here; with false as the second, these same questions
  // all go to the language route.
  expect(decideKelvoHybridRoute(question, true)).toBe(route);
  expect(decideKelvoHybridRoute(question, false)).toBe("language");
});

test("without a usable text of the model the rules' answer stands, and says so", async () => {
  const server = await startModelServer();
  const aiSettings = {
    provider: "lmstudio",
    enabled: true,
    baseUrl: server.baseUrl,
    model: "",
    temperature: 0.5,
  } as const;
  const app = application({ ...firmOn("2026-05-15"), aiSettings });
  // Kept before the spy replaces it, or the mock would call itself without end.
  const timeout = AbortSignal.timeout;
  // Only a server that hangs is given up soon: a busy machine takes its time over the others.
  vi.spyOn(AbortSignal, "timeout").mockImplementation(() => timeout(server.reply === hang ? 100 : 10_000));
  const ask = async (reply: ModelReply) => {
    // Set before the command, because the mocked timeout reads the server's current reply to
    // choose its delay.
    server.reply = reply;
    const { content, evidence } = await app.command("bookkeeper", "ai.ask", {
      question: "Quanti anni si tengono le fatture?",
    });
    return [content, evidence?.engineLabel, evidence?.answerMode];
  };
  const engine = "Kelvo - motore specialistico Telvara";
  const [answer] = await ask("");
  for (const fault of [hang, breakOff, refuse, showPage]) {
    const label = `${engine}; ambiente linguistico temporaneamente non disponibile`;
    expect(await ask(fault)).toEqual([answer, label, "specialist_engine"]);
  }
  // Asked again after the faults, so an earlier failure must leave no trace in the label.
  expect(await ask("")).toEqual([answer, engine, "specialist_engine"]);
  expect(await ask("Il saldo e 99.999,00 euro.")).toEqual([
    answer,
    `${engine}; risposta linguistica non utilizzata: ${numbers}`,
    "specialist_engine",
  ]);
  // An accepted text is added below the rules' answer and does not replace it.
  expect(await ask("Raccoglie i conti.")).toEqual([
    `${answer}\n\nIl modello linguistico aggiunge: Raccoglie i conti.`,
    "Kelvo Language Model (piccolo) con controlli specialistici Telvara",
    "local_model",
  ]);
});
