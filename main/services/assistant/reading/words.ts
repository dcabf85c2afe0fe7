import { monthNames } from "../../../../shared/dates";
import { withoutAccents } from "../../../../shared/text";

const shortMonths = monthNames.map((name) => name.slice(0, 3)).join("|");

// How people write.

/** "Gen-mar". */
const fromMonthToMonth = new RegExp(`\\b((?:${shortMonths})[a-z]*) ?- ?(?=(?:${shortMonths})[a-z]*\\b)`, "g");

/** A question in small letters without accents and short forms, with punctuation only inside numbers: "16/12", "1.200,50". */
export function plainText(question: string): string {
  return (
    withoutAccents(question)
      .toLowerCase()
      .replaceAll("€", " euro ")
      .replaceAll("%", " per cento ")
      .replace(fromMonthToMonth, "$1 fino a ")
      // "N.c.", "s.r.l."
      .replace(/(?<=\b[a-z])\.(?=[a-z]\b)/g, "")
      .replace(/[^a-z0-9.,/-]+/g, " ")
      .replace(/(?<!\d)[.,/-]+|[.,]+(?!\d)|[/-]+(?![a-z\d])/g, " ")
      .replace(/ +/g, " ")
      .replace(/\bp iva\b/g, "partita iva")
      .trim()
      .replace(/[a-z]+/g, (word) => shortForms[word] ?? word)
  );
}

/** "Nn" is "non". */
const shortForms: Record<string, string> = {
  x: "per",
  nn: "non",
  lho: "l ho",
  lha: "l ha",
  cm: "come",
  ki: "chi",
  ke: "che",
  sn: "sono",
  tt: "tutto",
  tot: "totale",
  prox: "prossima",
  pross: "prossima",
  qnd: "quando",
  quand: "quando",
  qlcs: "qualcosa",
  quant: "quanto",
  qunto: "quanto",
  qndo: "quando",
  qnt: "quanto",
  qnto: "quanto",
  qto: "quanto",
  qnti: "quanti",
  qnte: "quante",
  xke: "perche",
  xche: "perche",
  perke: "perche",
  pke: "perche",
  cmq: "comunque",
  fatt: "fatture",
  ft: "fattura",
  nc: "nota di credito",
  gg: "giorni",
  trim: "trimestre",
  piva: "partita iva",
  cf: "codice fiscale",
};

/** "Amm.to", "pag.ti". */
const cutForms: Record<string, string> = { amm: "ammortament", pag: "pagament", vers: "versament" };

/** One letter too many, too few or wrong, or two that have changed places. */
export function isSlipOf(should: string, typed: string): boolean {
  if (Math.abs(should.length - typed.length) > 1 || should === typed) return false;
  let start = 0;
  while (start < typed.length && typed[start] === should[start]) start++;
  const [one, other] = [typed.slice(start), should.slice(start)];
  const isSwapped = one[0] === other[1] && one[1] === other[0] && one.slice(2) === other.slice(2);
  return isSwapped || one.slice(1) === other.slice(1) || one.slice(1) === other || one === other.slice(1);
}

/** Another number or gender of a word is no slip: "servizio" and "servizi". */
export function isInflected(word: string, typed: string): boolean {
  const [one, other] = [word, typed].map((whole) => whole.slice(0, -1));
  return one === other || one === typed || other === word;
}

/** A plain text without slips: "fattrue" as "fatture". Words that are known or are names stay. */
export function spellOut(text: string, vocabulary: ReadonlyMap<string, number>, isName: (word: string) => boolean) {
  const whole = text.replace(/\b(amm|pag|vers) t([oi])\b/g, (_, start: string, end) => `${cutForms[start]}${end}`);
  return whole.replace(/[a-z]+/g, (word) => {
    if (vocabulary.has(word) || isName(word)) return word;
    // "Liva", "dellaffitto"
    const [, article, noun] = /^((?:d?e?l|al|dal|nel|sul)?l|un|quest)([aeiouf]\w{2,})$/.exec(word) ?? [];
    if (noun && (vocabulary.has(noun) || isName(noun))) return `${article} ${noun}`;
    if (word.length < 6) return word;
    const meant = [...vocabulary].filter(
      ([known]) => known[0] === word[0] && isSlipOf(known, word) && !isInflected(known, word),
    );
    return meant.sort(([, one], [, other]) => other - one)[0]?.[0] ?? word;
  });
}

/** "Doveva pagarmi venerdi, o ricordo male?", "se non sbaglio" */
const doubtOfOneself =
  /[\s,]*\b(?:se non (?:mi )?(?:sbaglio|ricordo male)|se (?:mi )?ricordo bene|o (?:mi )?(?:ricordo male|sbaglio|confondo))\b/gi;

/** "Buongiorno Kelvo, quanto mi deve Rossi?" */
export function withoutGreeting(asked: string): string {
  const greeting =
    /^\s*(?:(?:ciao|salve|buongiorno|buonasera|ehi|hey|scusa(?:mi)?|senti|ok|ah|oh|uff|mah|boh|per favore|kelvo)\b[\s,.!]*|(?:va bene|bene|perfetto|ottimo|capito|d'accordo|grazie(?: mille)?)\s*[,.!]+\s*)+(?=\p{L})/iu;
  // What it is for is no part of the question.
  const said = asked
    .replace(/[\s,]*\bkelvo\b/gi, "")
    .replace(doubtOfOneself, "")
    .replace(/[?.,;]\s*(?:che )?mi serv\w+ (?:per|a)\b[^?]*$/i, "");
  return said.replace(greeting, "") || said || asked;
}
