import { agreesOnMoney, numbersIn } from "./claims";
import type { AiContext } from "./context";
import { askLocalModel, type CentralChat } from "./models";
import type { ModelMaterial } from "./prompt";
import { normalizeQuestion, saysThen } from "./text";

/** Questions that an answer of figures alone leaves open; some words say so only with another after them. */
const analysis: [words: RegExp, then?: RegExp][] = [
  [/\b(analizza|analisi|approfondisci|approfondimento|interpreta|interpretazione)\b/],
  [/\b(spiegami|spiega|illustrami)\b/],
  [/\bspiega\w*/, /\b(perche|cause|motivi|andamento|variazione|rischi|significato)\b/],
  [/\b(perche|come mai|quali cause|quali rischi)\b/],
  [/\b(consigliami|strategia|strategie|ottimizza|ottimizzare|migliorare|piano d azione)\b/],
  [/\b(simula|simulazione|scenario|scenari|previsione|previsioni|forecast)\b/],
  [/\b(confronta|confronto|valuta)\w*/, /\b(periodo|mesi|anni|bilancio|margine|costi|ricavi|aziend\w*)\b/],
];

/** Whether a language model is to add its words, or the answer of the rules is given at once. */
export function decideKelvoHybridRoute(question: string, hasOperationalAnswer: boolean): "language" | "immediate" {
  const text = normalizeQuestion(question);
  return !hasOperationalAnswer || analysis.some(([words, then = /^/]) => saysThen(text, words, then))
    ? "language"
    : "immediate";
}

/** A model's text that may stand beside the rules' answer, if there is one, and which engine has written. */
interface Wording {
  text?: string;
  engineLabel: string;
}

const engine = "Kelvo - motore specialistico Telvara";

/** Has a model speak about the answer of the rules, and takes its text only when it keeps to the facts. */
export async function wordAnswer(
  material: ModelMaterial,
  context: AiContext,
  centralChat?: CentralChat,
): Promise<Wording> {
  if (!context.aiSettings.enabled) return { engineLabel: engine };
  const answer = await askLocalModel(material, context, centralChat);
  if ("error" in answer) return { engineLabel: `${engine}; ambiente linguistico temporaneamente non disponibile` };
  if (!answer.content) return { engineLabel: engine };

  const checked = validateLanguageModelAnswer(answer.content, material);
  if ("error" in checked) return { engineLabel: `${engine}; risposta linguistica non utilizzata: ${checked.error}` };
  const model = answer.model ? ` (${answer.model})` : "";
  return { text: checked.content, engineLabel: `Kelvo Language Model${model} con controlli specialistici Telvara` };
}

/** What nobody may be told, whatever the data say. */
const bannedClaims = [
  "e fiscalmente corretto al 100",
  "non serve il commercialista",
  "puoi ignorare il professionista",
  "il bilancio e ufficiale",
  "il backup sostituisce la conservazione a norma",
  "il ravvedimento e definitivo",
  "non ci sono errori sdi",
];

/** In characters: several times what the model is asked for. */
const maxLength = 3000;

/**
 * A model's text, or why it is not used. Every number in it must stand in what the model was given, and what it says
 * about money in the calculated answer.
 */
export function validateLanguageModelAnswer(
  candidate: string,
  { answer, ...others }: ModelMaterial,
): { content: string } | { error: string } {
  const text = normalizeQuestion(candidate);
  if (!candidate.trim() || bannedClaims.some((claim) => text.includes(claim))) {
    return { error: "risposta linguistica respinta dalle regole professionali" };
  }
  if (candidate.length > maxLength) return { error: "risposta linguistica respinta per lunghezza eccessiva" };
  const known = new Set(numbersIn([answer, ...Object.values(others)].join("\n")));
  if (numbersIn(candidate).some((fact) => !known.has(fact))) {
    return { error: "risposta linguistica respinta per dati numerici non presenti nella sessione" };
  }
  if (!agreesOnMoney(candidate, answer)) {
    return { error: "risposta linguistica respinta perche sugli importi non dice quello che risulta dal calcolo" };
  }
  if (saysThen(text, claimsCheck, ofDocuments) && lacksData.test(normalizeQuestion(answer))) {
    return { error: "risposta linguistica respinta per conclusione non supportata dai dati" };
  }
  return { content: candidate.trim() };
}

const claimsCheck = /\b(ho verificato|risulta|confermo)\b/;
const ofDocuments = /\b(documento|fattura|pagamento|scadenza|saldo)\b/;
const lacksData = /dati insufficienti|non disponibile|non risult/;
