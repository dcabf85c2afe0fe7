import { monthNames } from "../../../../shared/dates";
import { withoutAccents } from "../../../../shared/text";

// How people write.

const shortMonths = monthNames.map((name) => name.slice(0, 3)).join("|");
/** "Gen-mar". */
const fromMonthToMonth = new RegExp(`\\b((?:${shortMonths})[a-z]*) ?- ?(?=(?:${shortMonths})[a-z]*\\b)`, "g");

/** A question in small letters without accents, with punctuation only inside numbers: "16/12", "1.200,50". */
export function plainText(question: string): string {
  return withoutAccents(question)
    .toLowerCase()
    .replaceAll("€", " euro ")
    .replaceAll("%", " per cento ")
    .replace(fromMonthToMonth, "$1 fino a ")
    .replace(/(?<=\b[a-z])\.(?=[a-z]\b)/g, "")
    .replace(/[^a-z0-9.,/-]+/g, " ")
    .replace(/(?<!\d)[.,/-]+|[.,]+(?!\d)|[/-]+(?![a-z\d])/g, " ")
    .replace(/ +/g, " ")
    .trim();
}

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
function isInflected(word: string, typed: string): boolean {
  const [one, other] = [word, typed].map((whole) => whole.slice(0, -1));
  return one === other || one === typed || other === word;
}

/** A plain text without slips: "fattrue" as "fatture", "dellaffitto" as "dell affitto". Known words and names stay. */
export function spellOut(text: string, vocabulary: ReadonlyMap<string, number>, isKnown: (word: string) => boolean) {
  return text.replace(/(?<![\d/-])[a-z]+(?![\d/-])/g, (word) => {
    if (isKnown(word)) return word;
    const [, article, noun] = /^((?:d?e?l|al|dal|nel|sul)?l|un|quest)([aeiouf]\w{3,})$/.exec(word) ?? [];
    if (noun && isKnown(noun)) return `${article} ${noun}`;
    if (word.length < 6) return word;
    const meant = [...vocabulary].filter(
      ([known, count]) => count > 2 && known[0] === word[0] && isSlipOf(known, word) && !isInflected(known, word),
    );
    return meant.sort(([, one], [, other]) => other - one)[0]?.[0] ?? word;
  });
}

/** "Doveva pagarmi venerdi, o ricordo male?", "se non sbaglio" */
const doubtOfOneself =
  /[\s,]*\b(?:se non (?:mi )?(?:sbaglio|ricordo male)|se (?:mi )?ricordo bene|o (?:mi )?(?:ricordo male|sbaglio|confondo))\b/gi;
const greeting =
  /^\s*(?:(?:ciao|salve|buongiorno|buonasera|buon anno|buone feste|buon natale|buona pasqua|auguri|buon lavoro|ehi|hey|scusa(?:mi)?|senti|ok|ah|oh|uff|mah|boh|per favore|kelvo)\b[\s,.!]*|(?:va bene|bene|perfetto|ottimo|capito|d'accordo|grazie(?: mille)?)\s*[,.!]+\s*)+(?=\p{L})/iu;

/** "Buongiorno Kelvo, quanto mi deve Rossi? Mi serve per la banca" */
export function withoutGreeting(asked: string): string {
  const said = asked
    .replace(/[\s,]*\bkelvo\b/gi, "")
    .replace(doubtOfOneself, "")
    .replace(/[?.,;]\s*(?:che )?mi serv\w+ (?:per|a)\b[^?]*$/i, "");
  return said.replace(greeting, "") || said || asked;
}

const participle = "(?=(?:gia |mai |ancora )?[a-z]+(?:[aiu]t|tt|es|rs)[oaie]\\b)";
/** How people type verbs without their "h" and apostrophes, and what is to come in other words. */
const typedVerbs: [RegExp, string][] = [
  [new RegExp(`(?<=^|\\b(?:quant\\w|quando|cosa|che|chi|non|gia|se|perche) )o ${participle}`, "g"), "ho "],
  [new RegExp(`(?<=\\b(?:mi|ci|gli|le|non|chi|gia|l|quanto|quando|x\\w+) )a ${participle}`, "g"), "ha "],
  [/\blo (?=[a-z]+[aiu]t[ae]\b)/g, "l ho "],
  [/\bm (?=ha\b|hanno\b|e\b)/g, "mi "],
  [/\bce\b(?! (?:l|n|li|le|la|lo)\b)/g, "c e"],
  [/\bquanto e(?= \w+t[oa]\b)/g, "quanto"],
];

export function withWholeVerbs(plain: string): string {
  return typedVerbs.reduce((text, [form, verb]) => text.replace(form, verb), plain);
}
