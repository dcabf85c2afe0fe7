import { withoutAccents } from "../../../shared/text";

/** Signs that the schema has no characters for, as they are written without them. */
const spellings: Record<string, string> = {
  "€": "EUR",
  "‘": "'",
  "’": "'",
  "“": '"',
  "”": '"',
  "„": '"',
  "‐": "-",
  "–": "-",
  "—": "-",
  "−": "-",
  "•": "-",
  "⁄": "/",
  œ: "oe",
  Œ: "OE",
  ł: "l",
  Ł: "L",
  đ: "d",
  Đ: "D",
};

const beyondLatin = /[^\t\n\r\x20-\xff]/gu;
const beyondAscii = /[^\t\n\r\x20-\x7e]/gu;

/**
 * A text as the schema wants it: in the characters of Western Europe and no longer than its element. Customers and
 * drafts can't be corrected any more; what was typed into them must not keep an invoice from being sent.
 */
export function latinText(text: string | undefined, longest: number): string {
  return spell(text, beyondLatin).slice(0, longest);
}

/** A text for an element that knows no accents, in plain letters and no longer than that element. */
export function asciiText(text: string | undefined, longest: number): string {
  return spell(text, beyondAscii).slice(0, longest);
}

/** A text of any length for an element that may be repeated: nothing is lost, and words stay whole. */
export function latinTexts(text: string | undefined, longest: number): string[] {
  const piece = new RegExp(`[^]{1,${longest}}(?=\\s|$)|[^]{${longest}}`, "g");
  return spell(text, beyondLatin).match(piece) ?? [];
}

function spell(text: string | undefined, foreign: RegExp): string {
  const composed = text?.normalize("NFC") ?? "";
  return composed
    .replace(foreign, (character) => withoutAccents(character.normalize("NFKC")))
    .replace(foreign, (character) => spellings[character] ?? (/\p{C}/u.test(character) ? " " : "?"));
}
