import type { Reading } from "./reading";

// How it is asked: for what the data say, for the way to do something, for what it means, or as an order.

/** What users do in the application, by the beginnings of the words. */
const acts =
  "rinvi|spost|rimand|annull|cancell|elimin|mand|invi|spedi|spedisc|trasmett|registr|pag|vers|stamp|scaric|emett|cre|modific|corregg|cambi|aggiung|inser|inserisc|chiud|riapr|colleg|import|caric|sollecit|segn|approv|valid|storn|compil|sald|post|attiv|disattiv|ripristin|prepar|f";

/** "Come lo registro", "da dove mando", anywhere in a question. */
const way = new RegExp(
  `\\b(?:come|dove|in che modo) (?:lo|la|li|le|gli|glie\\w+|ci|si|posso|devo|possiamo|dobbiamo|faccio|do|metto|trovo|vedo se|scrivo|parto|comincio|chiedo|(?:${acts})o)\\b`,
);

const how =
  /^(?:e |ma )?(?:come (?!va\b|vanno|sta\b|sto\b|stanno|siamo|stiamo|mai\b|sono (?:mess|andat))|dove (?!spend|vanno|guadagn|(?:vedo|guardo|controllo) (?:chi|quant|cosa|qual))|posso (?!chiudere (?!la partita)|permetter|spendere|pagare (?:i|tutt))|si puo|si possono|non riesco|non mi fa|puoi |cosa (?:faccio|devo fare (?:se|con|quando)))|\b(?:cosa|che) (?:faccio|si fa|posso fare)\b|^sbagliat|^(?:ho|abbiamo) (?:sbagliat|segnat|dimenticat|perso|fatto (?:una|due) fattur)|\bva rifatt/;

const meaning =
  /\b(?:vuol dire|significa\w*|vogliono dire)\b|^(?:cos|che cos|cosa) (?:e|sono)\b|^a cosa serv|\bche differenza c e\b|^differenza tra\b/;

/** "Annulla la fattura 5", "mandami il pdf", but not "mandami l'elenco". */
const order = new RegExp(
  `^(?:(?:puoi|potresti|mi puoi|vorrei|adesso|ora) )*(?:(?:${acts})(?:a|i|e|ai)(?:mi|ci|la|lo|gli|le|li)?|(?:${acts})(?:ar|er|ir)(?:la|lo|gli|le)|fammi)(?: (?!(?:.* )?(?:elenc\\w*|riepilog\\w*|list\\w*|punto|riassunt\\w*|vedere|sapere|confront\\w*|analisi|situazione|total\\w*)\\b)|$)`,
);

/** Whoever asks how something is done wants no figures, and whoever asks for figures wants no guide. */
export function asksForWay(plain: string): boolean {
  const asks = asksOf(plain);
  return asks === "how" || asks === "order";
}

export function asksOf(plain: string): Reading["asks"] {
  if (order.test(plain) && !/^(fa|cambi) /.test(plain)) return "order";
  if (meaning.test(plain)) return "meaning";
  return how.test(plain) || way.test(plain) || /\b(?:pdf|xml)\b/.test(plain) ? "how" : "data";
}
