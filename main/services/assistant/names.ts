import type { Counterparty } from "../../../shared/contracts";
import { remembered } from "../../../shared/remember";
import { withoutAccents } from "../../../shared/text";
import { classifyProfessionalScope } from "./guards";
import { anyOf, normalizeQuestion } from "./text";
import { isFiller, isSlipOf, isUnknown } from "./words";

// Whom a question names: by the full name, by one word of it, with a slip of the pen.

/** What is part of many names and names nobody. */
const legalForms = new Set(
  "srl srls spa sas snc ss sapa scarl scrl coop soc s r l p a n c co di e ed figli f lli".split(" "),
);

/** Words that stand in many names and in many questions. */
const usualInNames = anyOf(
  ...["altr…", "nuov…", "prim…", "ultim…", "grand…", "buon…", "bell…", "ital…", "centr…", "serviz…", "grupp…"],
  ...["casa", "soci…", "luce", "sole", "mare", "strada", "futur…", "costruzion…", "immobiliar…", "general…"],
);

/** Whoever is known by these words. */
type NameIndex<Item> = ReadonlyMap<string, readonly Item[]>;

function wordsOfName(name: string): string[] {
  return normalizeQuestion(name)
    .split(" ")
    .filter((word) => !legalForms.has(word));
}

export function indexNames<Item>(items: readonly Item[], nameOf: (item: Item) => string): NameIndex<Item> {
  const index = new Map<string, Item[]>();
  for (const item of items) {
    for (const word of new Set(wordsOfName(nameOf(item)))) {
      const known = index.get(word);
      if (known) known.push(item);
      else index.set(word, [item]);
    }
  }
  return index;
}

/** The customers and suppliers of one company, who change seldom. */
export const counterpartyNames = remembered((parties: readonly Counterparty[]) =>
  indexNames(parties, ({ denominazione }) => denominazione),
);

interface Found<Item> {
  items: Item[];
  /** The words of the question that name them. */
  words: string[];
}

/** What is left of "e dall'hotel?" without the hotel. */
const onlyNamed = /^((e|ed|ma|invece|il|lo|la|l|i|gli|le|di|da|a|per|con|d[aei]l\w*|all?\w*) ?)*$/;

/**
 * Words of the profession and of any question name somebody only when they are written like a name, or beside another.
 * An hotel is a customer where the rest of the question is about business.
 */
function isDistinctive(word: string, isCapital: boolean, rest: string): boolean {
  if (word.length < 2 || /^\d+$/.test(word)) return false;
  if (isCapital || (!isFiller(word) && !usualInNames.test(word) && isUnknown(word))) return true;
  const isPrivate = classifyProfessionalScope(word) === "out_of_scope";
  return (
    isPrivate &&
    (classifyProfessionalScope(rest) === "allowed" ||
      /\b(dev[eo]|devono|paga)\b/.test(rest) ||
      onlyNamed.test(normalizeQuestion(rest)))
  );
}

/**
 * Those whose names hold most of what a line of a question says; several when they share it. Words that mean something
 * else there are left aside.
 */
export function findNamed<Item>(
  line: string,
  indexes: readonly NameIndex<Item>[],
  isMeantOtherwise: (word: string, isCapital: boolean) => boolean,
): Found<Item> | undefined {
  // Cases have the colours of a traffic light, and clients too.
  const text = line.replace(/\b(casi|semafori|documenti|movimenti) (rossi|verdi)\b/gi, "$1");
  const typed = [...text.matchAll(/[\p{L}\p{N}]+/gu)].map(([word], place) => ({
    word: withoutAccents(word).toLowerCase(),
    isCapital: place > 0 && /^\p{Lu}\p{Ll}/u.test(word),
  }));
  const named = new Map<Item, Set<string>>();
  const note = (item: Item, word: string) => named.set(item, (named.get(item) ?? new Set()).add(word));
  for (const { word } of typed) {
    for (const index of indexes) for (const item of index.get(word) ?? []) note(item, word);
  }
  const isName = new Set(
    typed
      .filter(
        ({ word, isCapital }) =>
          isDistinctive(word, isCapital, withoutWords(line.toLowerCase(), [word])) &&
          !isMeantOtherwise(word, isCapital),
      )
      .map(({ word }) => word),
  );
  const exact = best([...named].filter(([, words]) => [...words].some((word) => isName.has(word))));
  return exact ?? misspelt([...isName], indexes);
}

function best<Item>(found: [Item, Set<string>][]): Found<Item> | undefined {
  const most = Math.max(...found.map(([, words]) => words.size));
  const items = found.filter(([, words]) => words.size === most);
  return (
    items[0] && { items: items.map(([item]) => item), words: [...new Set(items.flatMap(([, words]) => [...words]))] }
  );
}

function misspelt<Item>(words: string[], indexes: readonly NameIndex<Item>[]): Found<Item> | undefined {
  for (const typed of words.filter((word) => word.length > 3)) {
    const items = indexes.flatMap((index) =>
      [...index].flatMap(([word, named]) =>
        word.length > 3 && word[0] === typed[0] && isSlipOf(word, typed) && !isFiller(word) && isUnknown(word)
          ? named
          : [],
      ),
    );
    if (items.length > 0) return { items: [...new Set(items)], words: [typed] };
  }
  return undefined;
}

/** A text without the words that name somebody, and without the legal form beside them. */
export function withoutWords(text: string, words: readonly string[] = []): string {
  if (words.length === 0) return text;
  const named = new Set(words);
  const left = text.replace(/[\p{L}\p{N}]+/gu, (word) => (named.has(withoutAccents(word).toLowerCase()) ? "" : word));
  return left
    .replace(/\b(s\.? ?r\.? ?l\.?s?|s\.? ?p\.? ?a\.?|s\.? ?n\.? ?c\.?|s\.? ?a\.? ?s\.?)(?!\p{L})/giu, "")
    .replace(/ {2,}/g, " ");
}
