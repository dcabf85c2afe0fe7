import type { Reading } from "./reading";

// How it is asked: for what the data say, for the way to do something, for what it means, or as an order.

/** What users do in the application, by the beginnings of the words. */
const acts =
  "rinvi|spost|rimand|annull|cancell|elimin|mand|invi|spedi|spedisc|trasmett|registr|pag|vers|stamp|scaric|emett|cre|modific|corregg|cambi|aggiung|inser|inserisc|chiud|riapr|colleg|import|caric|sollecit|segn|approv|valid|storn|compil|sald|post|attiv|disattiv|ripristin|prepar|f";

/** "Come vedo se mi hanno pagato" asks whether they have. */
export const seeing =
  /\bposso sapere (?=(?:se|chi|quant\w+|quando|cosa|quali?)\b)|\b(?:come|(?:da )?dove) (?:(?:faccio a|si fa a|posso|si) )*(?:vedere|vedo|vede|sapere|so|capire|capisco|guardo|controllo|controllare|avere) (?=(?:se|chi|quant\w+|cosa|quali?|(?:un|una|l|la) (?:elenco|lista))\b)/;

/** Each says that somebody wants to do something, and not what the data hold. */
const ways = [
  // "Come lo registro", "nn so come mandare la fattura"
  "^(?:e |ma )?come (?!va\\b|vanno|sta\\b|sto\\b|stanno|siamo|stiamo|andiamo|mai\\b|sono (?:mess|andat))",
  `\\b(?:come|in che modo) (?:lo|la|li|le|gli|glie\\w+|ci|si|posso|devo|possiamo|dobbiamo|faccio|do|metto|trovo|scrivo|parto|comincio|chiedo|rimedio|sistemo|risolvo|procedo|passo|torno|esco|apro|entro|gestisco|mi|(?:${acts})(?:o|[aei]re))\\b`,
  // "Lo puo usare per i contributi?"
  "^(?:e |ma )?(?:lo|la|li|le) (?:puo|possono) (?:us|compens|recuper|scal)\\w+",
  // "Da dove mando", "dove clicco", but not "dove spendo di piu"
  "\\bdove (?!spend|vanno|guadagn|perd|(?:(?:ho|abbiamo) \\w+o )?di (?:piu|meno))\\w",
  "^per [a-z]+[aei]re\\b",
  "\\bda (?:quale|che) parte\\b",
  "\\b(?:che|qual[ei]) (?:tast|pulsant|botton)\\w+|\\b(?:cosa|dove) (?:devo )?(?:prem|schiacci|clicc)\\w+",
  "\\b(?:voglio|vorrei|volevo|vorremmo) (?!saper|veder|capir|conoscer|controll)\\w+[aei]r(?:e|l[aoie]|gli)\\b",
  "^posso (?!(?:vedere|sapere|avere) (?:quant|chi|cosa|qual)|chiudere (?!la partita)|permetter|spendere|pagare (?:i|tutt))",
  "^(?:e |ma )?(?:si puo (?!chiudere (?!la partita))|si possono|non mi fa|puoi )",
  "\\bnon riesco a\\b",
  "(?<!\\b(?:quanto|quando|cosa|chi) (?:l[aeio] )?)\\bposso (?:fare|mettere|scrivere|usare|inserire|aggiungere)\\b",
  "^(?:e |ma )?cosa devo fare (?:se|con|quando)",
  "\\b(?:cosa|che) (?:faccio|si fa|posso fare)\\b(?! (?:oggi|domani|stamattina|per prim))",
  "^sbagliat",
  "^(?:ho|abbiamo) (?:segnat|dimenticat(?!\\w (?:\\w+ ){0,3}qualc)|perso (?=l[aoe]? |il |i |un)|fatto (?:una|due) fattur)",
  "\\b(?:ho|abbiamo) sbagliat|\\bper (?:sbaglio|errore)\\b",
  "\\bva rifatt",
  "\\b(?:pdf|xml)\\b",
];
const how = new RegExp(ways.join("|"));

const meaning =
  /\b(?:vuol dire|significa\w*|vogliono dire)\b|^(?:cos|che cos|cosa) (?:e|sono)\b(?! (?:ferm|rimast|\w+[aiu]t)[io]\b)|^(?:il|lo|la|l|i|gli|le) (?!fattur|bollett|spes)\w+(?: \w+)? cos (?:e|sono)$|^a cosa serv|\bche differenza c e\b|^differenza tra\b/;

/** "Annulla la fattura 5", "mandami il pdf", but not "mandami l'elenco" or "importi da pagare". */
const order = new RegExp(
  `^(?:(?:puoi|potresti|mi puoi|vorrei|adesso|ora) )*(?!importi\\b)(?:(?:${acts})(?:a|i|e|ai)(?:mi|ci|la|lo|gli|le|li)?|(?:${acts})(?:ar|er|ir)(?:la|lo|gli|le)|fammi)(?: (?!(?:.* )?(?:elenc\\w*|cont[oi]|calcol\\w*|classific\\w*|riepilog\\w*|list\\w*|punto|riassunt\\w*|quadro|panoramic\\w*|prospett\\w*|vedere|sapere|confront\\w*|analisi|situazione|total\\w*)\\b)|$)`,
);

/** Whoever asks how something is done wants no figures, and whoever asks for figures wants no guide. */
export function asksForWay(plain: string): boolean {
  const asks = asksOf(plain);
  return asks === "how" || asks === "order";
}

/** "E come incassi?" after what was invoiced asks for a figure. */
export const asFor = /\bcome (?=(?:incassi|fatturato|spese|costi|ricavi|vendite|acquisti|uscite|entrate)\b)/g;

/** "Mi spieghi cos'e il reverse charge?" */
const explain = /^(?:mi (?:spieghi|spiega|dici|dice)|spiegami|dimmi) (?=cos)/;

/** "Come si arriva all'IVA di ottobre?" asks what it is made of. */
export const madeOf =
  /(?=.*\biva\b|(?<=\biva\b.*))\b(?:come|da (?:dove|cosa)) (?:(?:ci|si|mi) )?(?:arriva|esce|viene fuori|salta fuori|nasce)\b|\b(?:conti|calcolo) dell iva\b/;

export function asksOf(asked: string): Reading["asks"] {
  const plain = asked.replace(seeing, "").replace(asFor, "").replace(explain, "").replace(madeOf, "");
  if (order.test(plain) && !/^(fa|cambi) /.test(plain)) return "order";
  if (meaning.test(plain)) return "meaning";
  return how.test(plain) ? "how" : "data";
}

const where =
  /\b(?:dove|da (?:che|quale) parte) (?:(?:l[oaie]|gli|si|posso|faccio a|me l[oaie]|(?:vado|devo andare) (?:per|a)) )*(?:ved|guard|(?:ri)?trov|controll|legg|cerc|consult)\w+|\bdove (?:sono|stanno|sta|e) (?:il|lo|la|l|i|gli|le|tutt[ie])\b|\b(?:in che|in quale|da che|da quale|qual e la) (?:schermata|pagina|menu|sezione|scheda)\b|\bcome (?:(?:faccio a|si fa a|posso|si) )*(?:ved\w+|controll(?:o|are)|guard(?:o|are)) (?:se|quali?|chi|l[aei]|gli)\b/;

/** "Dove guardo se e arrivata?" asks for the place before what stands there. */
export function asksWhere(plain: string): boolean {
  return where.test(plain);
}

/** What it is that somebody looks for. */
export function withoutWhere(plain: string): string {
  return plain.replace(where, " ").replace(/ +/g, " ").trim();
}

/** "E dove lo vedo?" asks for nothing else: it is about the answer before. */
export function asksOnlyWhere(plain: string): boolean {
  const rest = plain.replace(where, "");
  return (
    asksWhere(plain) && !/\b(?!(?:e|ma|poi|qui|nel|programma|telvara|quest\w|cos[ae]|tutto|tutt[ie])\b)\w/.test(rest)
  );
}
