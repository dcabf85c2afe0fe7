import { withoutAccents } from "../../../shared/text";

/** A question as its words are looked for: "Com'è l'IVA?" as "com e l iva". */
export function normalizeQuestion(question: string): string {
  return withoutAccents(question)
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, " ")
    .trim();
}

/**
 * Whole words and phrases of a normalised question. One that ends in "…" stands for all words that begin so: looked for
 * within words, "iva" would be in "arrivato" and "cu" in "documento".
 */
export function anyOf(...phrases: string[]): RegExp {
  return new RegExp(`\\b(${phrases.join("|").replaceAll("…", "\\w*")})\\b`);
}

/** Whether a text says one thing and, later, another. One look at each is enough, however long it is. */
export function saysThen(text: string, first: RegExp, then: RegExp): boolean {
  const found = first.exec(text);
  return found !== null && then.test(text.slice(found.index + found[0].length));
}

/** Whether a normalised text holds a phrase as whole words. The phrase may be given as it is written. */
export function holdsPhrase(text: string, phrase: string): boolean {
  const words = normalizeQuestion(phrase);
  return words !== "" && ` ${text} `.includes(` ${words} `);
}

/** The lines of an answer; one that is absent or blank is left out. */
export function conciseAnswer(lines: readonly (string | undefined)[]): string {
  return lines.filter((line) => line?.trim()).join("\n");
}

/** The day of an ISO date or time as "05/03/2026"; any other text as it stands. */
export function formatIsoDate(date: string): string {
  return date.replace(/^(\d{4})-(\d{2})-(\d{2}).*$/s, "$3/$2/$1");
}

export function upperFirst(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

export function lowerFirst(text: string): string {
  return text.charAt(0).toLowerCase() + text.slice(1);
}
