import { normalizeQuestion } from "../text";
import { ownWords } from "./again";
import { type Asked, isUnderstood } from "./asked";
import { isMark, isTime } from "./names";
import type { Sentence } from "./sentence";
import type { Spoken } from "./spoken";

// Whether the data are right, or the figure that was told just before.

/** "I calcoli sono corretti?" is answered by checking them; where they come from, and of what day a rule is, by the text. */
export const ofFigures = "limiti-responsabilita/Numeri, date e norme";
const ofAnswers = "limiti-responsabilita/Che cosa può concludere Kelvo";

export const asksWhence = (question: string) =>
  /\b(?:norm[ae]|legg[ei]|aliquot[ae]|aggiornat\w*|dove|invent\w*|stim[ae]\w*|prend\w*)\b/.test(
    normalizeQuestion(question),
  );

const figuresSaid = "(?:dati|numeri|cifre|importi|total[ei]|conti|calcol\\w+|registrazioni|contabilita|prima nota)";
const rightOrNot =
  "(?:corrett|giust|affidabil|attendibil|sbagliat|esatt|errat|quadra|torna(?:no)?\\b|ver[oiae]\\b)\\w*";
/** What to do about it, and whether it may be, is told by a text. */
const ofRemedy = "(?!.*\\b(?:come|poss\\w+|puo|faccio|succede|grave|problem\\w*|tolgo|elimin\\w+)\\b)";
/** Whoever says so wants the data checked, whatever else may be understood. */
const toBeChecked = [
  // "I dati di Rossi sono corretti?", "i conti tornano?"
  `^(?:\\w{1,3} )?${figuresSaid}\\b(?: \\w+){0,4} (?:(?:e|sono) )?(?:tutt[oi] )?${rightOrNot}$`,
  // "Mi posso fidare dei conti?", "controlla i dati di Rossi", but not "controlla i dati bancari"
  `^(?:ma )?(?:mi (?:posso )?fid\\w+|(?:verifica|controlla)(?:mi)?)(?: \\w+){0,2} ${figuresSaid}\\b(?! (?:anagraf|bancari|di contatto))`,
  // "Ci sono anomalie?"
  "\\banomali[ae]\\b",
  // "Non mi tornano i conti"
  `^non (?:mi )?torna(?:no)? (?:i |il |le )?${figuresSaid}\\b`,
  // "C'è qualche errore nelle registrazioni?"
  `\\b(?:c e|ci sono|ved[io]|trov[io]|risultano) (?:\\w+ )?error[ei] (?:ne\\w+|in|di|su\\w*) (?:\\w+ )?${figuresSaid}\\b`,
  // "Manca qualche numero nelle fatture?", "ha saltato un numero?"
  `^${ofRemedy}.*\\b(?:manca(?:no)?|ha saltato) (?:qualche|un|dei|alcuni) numer[oi]\\b(?! di (?:tel|cell))`,
  // "C'è un buco nella numerazione?"
  `^${ofRemedy}(?=.*\\b(?:buc(?:o|hi)|salt[oi])\\b).*\\bnumer(?:i|azione)\\b`,
  // "Mi sa che ho caricato due volte la stessa fattura, controlli?" Whether one was paid twice is another matter.
  `^${ofRemedy}(?!.*\\b(?:pag|bonific)\\w+)(?=.*\\b(?:fattur|bollett|parcell)\\w+)(?=.*\\b(?:controll|verific|guard)\\w+|.*\\b(?:non e che|paura)\\b).*\\b(?:due volte|doppi(?:a|e|one|oni))\\b`,
].map((form) => new RegExp(form));
const isOfFigures = new RegExp(`\\b${figuresSaid}\\b`);
const isOfTruth = new RegExp(`\\b(?:${rightOrNot}|error\\w*)\\b`);

/** What is understood as something else is so, unless it says nothing but that. */
export function asksForCheck(question: string, isRead: boolean): boolean {
  const asked = normalizeQuestion(question);
  if (toBeChecked.some((form) => form.test(asked))) return true;
  if (isRead) return false;
  return (
    isOfFigures.test(asked) && isOfTruth.test(asked) && !/^(?:come|dove|chi|perche|posso|quando|cosa)\b/.test(asked)
  );
}

/** "Il totale è giusto?", "posso fidarmi di questa cifra?", but not "qual è il totale giusto?" */
const isOfThatFigure =
  /^(?!.*\b(?:qual[ei]?|quant\w+|come|dove|chi|perche|quando)\b)(?=.*\b(?:cifra|totale|importo|numero|somma|risultato|calcolo|conto)\b(?! d\w* )).*\b(?:giust|buon|ver[oa]\b|esatt|corrett|affidabil|attendibil|sbagliat|sicur|fid)\w*/;

/** "Sei sicuro?" after an answer from the data: the same is told again, with what it rests on. */
function doubtIn(question: string, asked: Asked, { asked: told }: Spoken): Asked | undefined {
  if (told?.is !== "query") return undefined;
  if (isOfThatFigure.test(normalizeQuestion(question))) return { ...told, isDoubted: true };
  const isOfTrust = asked.is === "section" && (asked.section === ofAnswers || asked.section === ofFigures);
  if (!isOfTrust || asksForCheck(question, isUnderstood(asked)) || asksWhence(question)) return undefined;
  return { ...told, isDoubted: true, doubt: asked.doubt ?? told.doubt };
}

/** "Sei sicuro?", "i numeri di Rossi sono affidabili?" - "e quelli di Bianchi?" */
export function ofTrust(question: string, sentence: Sentence, asked: Asked, spoken: Spoken): Asked | undefined {
  const { companies, words } = sentence;
  const isOfOther = words.some((word) => isTime(word) || isMark(word));
  const doubted = isOfOther ? undefined : doubtIn(question, asked, spoken);
  if (doubted) return doubted;
  const isOn = spoken.section === ofFigures;
  const isOfAnswer = asked.is === "section" && asked.section === ofAnswers;
  const isAgain = isOn && (companies.length > 0 ? ownWords(sentence).length === 0 : isOfAnswer);
  if (!isAgain && !asksForCheck(question, isUnderstood(asked))) return undefined;
  const company = companies.length > 0 ? companies.map(({ id }) => id) : isOn ? spoken.company : undefined;
  return { is: "section", section: ofFigures, ...(company && { about: { company } }) };
}
