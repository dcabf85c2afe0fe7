import { normalizeQuestion } from "./text";

// What a text says about money, and whether a calculated answer says the same.

/** Names of forms and codes, which hold digits and are no numbers. */
const names = /\b(f24|td\d\d|n\d(\.\d)?|rf\d\d|h24)\b/gi;

const units = ["zero", "uno", "due", "tre", "quattro", "cinque", "sei", "sette", "otto", "nove"];
const teens = ["dieci", "undici", "dodici", "tredici", "quattordici", "quindici", "sedici", "diciassette", "diciotto"];
const tens = ["venti", "trenta", "quaranta", "cinquanta", "sessanta", "settanta", "ottanta", "novanta"];

/** The value of each piece that number words are made of, the longest first. */
const pieces = new Map(
  [
    ...units.map((word, value): [string, number] => [word, value]),
    ...[...teens, "diciannove"].map((word, value): [string, number] => [word, value + 10]),
    ...tens.flatMap((word, place): [string, number][] => [
      [word, (place + 2) * 10],
      // "ventuno", "trentotto"
      [word.slice(0, -1), (place + 2) * 10],
    ]),
    ["cento", 100] as [string, number],
    ["cent", 100] as [string, number],
    ["mille", 1000] as [string, number],
    ["mila", 1000] as [string, number],
    ["milione", 1e6] as [string, number],
    ["milioni", 1e6] as [string, number],
    ["miliardo", 1e9] as [string, number],
    ["miliardi", 1e9] as [string, number],
  ].sort(([one], [other]) => other.length - one.length),
);

const numberWord = new RegExp(`^(?:${[...pieces.keys()].join("|")})+$`);
const piece = new RegExp([...pieces.keys()].join("|"), "g");

/** "tremilacinquecento" as 3500; nothing for any other word. */
export function spokenNumber(word: string): number | undefined {
  if (!numberWord.test(word)) return undefined;
  let [whole, part] = [0, 0];
  for (const [found] of word.matchAll(piece)) {
    const value = pieces.get(found)!;
    if (value >= 1000) [whole, part] = [whole + Math.max(1, part) * value, 0];
    else part = value === 100 ? Math.max(1, part) * 100 : part + value;
  }
  return whole + part;
}

/** The text as it reads: "EUR９９９９" as "EUR9999". */
function readable(text: string): string {
  return text.normalize("NFKC").replace(names, " ");
}

/**
 * The numbers of a text as they are written: "1.500,00", "2,5", of a date its three, also where they are glued to
 * letters. One in words counts as its value, but for "uno" and "due", as good as articles, and "sei", which is a verb.
 */
export function numbersIn(text: string): string[] {
  const plain = readable(text);
  const written = plain.match(/\d+(?:[.,/]\d+)*x?/gi) ?? [];
  const spoken = normalizeQuestion(plain)
    .split(" ")
    .flatMap((word) => (word === "sei" ? [] : (spokenNumber(word) ?? [])))
    .filter((value) => value > 2);
  return [...written.map((number) => number.toLowerCase()), ...spoken.map(String)];
}

/** What money does: each word stands for what is said with it. */
const dealings = [
  ...["vers", "pag", "dov", "dev", "debit", "credit", "incass", "riscuo", "riscoss", "sald", "rimbors", "guadagn"],
  ...["perdit", "utile", "ricav", "cost", "margin", "iva", "tass", "impost", "sanzion", "fatturat", "scadut"],
];
const ofMoney = new RegExp(`\\b(${dealings.join("|")})\\w*`, "g");

/** Says how the user stands, not how things are done. */
const states =
  /\b(non|nulla|niente|nessun\w*|zero|gia|sei|siete|hai|avete|devi|dovete|ha|hanno|deve|devono|risulta\w*|tutto|tutte)\b/;

const amount = /(?:€|\b(?:eur|euro)) ?\d[\d.,]*|\d[\d.,]* ?(?:€|euro\b|eur\b)|\b\d[\d.]*,\d\d\b/gi;

function sentencesOf(text: string): string[] {
  return readable(text).split(/\n|(?<=[.;:!?])\s+/);
}

function dealingsIn(sentence: string): Set<string> {
  return new Set([...normalizeQuestion(sentence).matchAll(ofMoney)].map(([, dealing]) => dealing!));
}

function amountsIn(sentence: string): string[] {
  return (sentence.match(amount) ?? []).map((written) => written.replace(/[^\d.,]/g, "").replace(/[.,]$/, ""));
}

/**
 * Whether all that a text says about money stands in the answer: an amount beside the words that it has there, and how
 * the user stands, without any figure, in the very same words.
 */
export function agreesOnMoney(text: string, answer: string): boolean {
  const known = sentencesOf(answer).map((sentence) => ({
    said: normalizeQuestion(sentence),
    amounts: amountsIn(sentence),
    dealings: dealingsIn(sentence),
  }));
  return sentencesOf(text).every((sentence) => {
    const [said, amounts, dealt] = [normalizeQuestion(sentence), amountsIn(sentence), [...dealingsIn(sentence)]];
    if (known.some((one) => one.said === said)) return true;
    if (amounts.length > 0) {
      return amounts.every((one) =>
        known.some(
          ({ amounts: others, dealings }) => others.includes(one) && dealt.every((word) => dealings.has(word)),
        ),
      );
    }
    return dealt.length === 0 || !states.test(said);
  });
}
