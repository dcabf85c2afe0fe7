import type { Company, Counterparty } from "../../../../shared/contracts";
import { stemOf } from "../executor/matching";
import type { Words } from "./language";

// Whom a question names by where they are: "i clienti di Riccione", "fornitori esteri".

/** "Un cliente tedesco", "metto l'IVA ai tedeschi?": nobody of one's own is meant. */
const ofRule = /\b(?:un[oa]?|iva|natura|scontrin[oi]|come|posso|se)\b/;
/** "Quanto ho venduto a Lucca?", but not "il viaggio a Lucca" */
const ofTrade = /\b(?:vend|compr|fattur|incass|client|fornitor|operazion)\w+/;
const ofAmounts = /\b(?:vend|compr|acquist|fattur|incass)\w+/;
const isBought = /\b(?:compr|acquist)\w+/;
const ofPeople = /^(?:il|la|i|gli|le|ai|agli|dai|dagli)$/;
/** "Quali clienti ho a Rimini?", "clienti esteri": they are there, and not called so. */
const ofThose =
  /\b(?:clienti|fornitori|aziende|ditte|imprese)(?: (?:ho|abbiamo|seguo|seguiamo|con sede))?(?: \w{1,5})?$/;
/** "Clienti a rischio", "in regola" and "da sollecitare" are in no town, unless one knows somebody there. */
const livingThere = /(?:\w{5,} di|\b(?:ho|abbiamo|seguo|seguiamo|con sede) ad?)$/;
const preposition = /^(?:d[ia]|ad?|in|all?|dall?)$/;
const publicBodies = /^(?:pubblic(?:a|he) amministrazion[ei]|enti pubblici)$/;
/** "E di Cattolica?", "di cui in Svizzera?", "e all'estero?" */
const goesOn = /^(?:e|di cui) (?:quell[ie] )?(?:d[ia]|ad?|all|in)$/;

/** Who lives in a town, in a country or abroad ("estero"), or is a public body: those of one side, or the clients of a firm. */
export type LivingIn = (place: string, whom?: "cliente" | "fornitore" | "azienda") => (Company | Counterparty)[];

/** Words that stand for somebody. */
export interface Place<Item> {
  items: Item[];
  from: number;
  to: number;
}

/** In place of whoever would live there: no record has such an id, so that nothing is found, and what was said is told. */
function nobody(said: string, kind: Counterparty["kind"]): Company & Counterparty {
  return { id: said, ragioneSociale: said, denominazione: said, kind } as Company & Counterparty;
}

interface Named {
  /** As residents are looked for. */
  place: string;
  /** As it is told where nobody lives there. */
  said: string;
  to: number;
  isTown?: true;
}

const capital = (word: string) => word[0]!.toUpperCase() + word.slice(1);

/** What a word may name, if it is a place: a town, a country, or the public bodies. */
function placeAt(
  from: number,
  words: readonly string[],
  { lexicon, isListed }: Pick<Words, "lexicon" | "isListed">,
): Named | undefined {
  const word = words[from]!;
  if (publicBodies.test(`${word} ${words[from + 1]}`))
    return { place: "pubblico", said: "tra gli enti pubblici", to: from + 2 };
  const isCalledSo = (one: string) => one.length > 2 && stemOf(one) === stemOf(word);
  const [code, country] = lexicon.countries.find((names) => names.some(isCalledSo)) ?? [];
  if (code) return { place: code, said: code === "estero" ? "all'estero" : `in ${capital(country!)}`, to: from + 1 };
  // Marks begin with an x, and no town does.
  const isTown = /^[a-wyz]{4,}$/.test(word) && !isListed(word);
  return isTown ? { place: word, said: `di ${capital(word)}`, to: from + 1, isTown } : undefined;
}

/** Those who live in a place that is named: the clients of a firm, or whom a single company deals with. */
export function residentsIn(
  words: readonly string[],
  single: Company | undefined,
  names: readonly Pick<Place<unknown>, "from" | "to">[],
  language: Pick<Words, "lexicon" | "isListed">,
  livingIn: LivingIn = () => [],
): { clients: Place<Company>[]; parties: Place<Counterparty>[] } {
  const text = words.join(" ");
  const [, side] = /\b(client|fornitor)[ie]/.exec(text) ?? [];
  const whom = !single ? "azienda" : side === "client" ? "cliente" : side ? "fornitore" : undefined;
  const found = words.flatMap((_, from) => {
    const named = placeAt(from, words, language);
    if (!named) return [];
    const { place, said, to, isTown } = named;
    const [before, link] = [words.slice(0, from).join(" "), words[from - 1] ?? ""];
    const areThose = ofThose.test(before) && (!isTown || preposition.test(link));
    const isOfTrade = ofTrade.test(text) || ofPeople.test(link) || goesOn.test(before);
    const isOfThem =
      place === "pubblico" ? /\bfatture(?: \w{1,5})?$/.test(before) : single && names.length === 0 && isOfTrade;
    // "Quanta IVA devono i clienti di Rimini?" is no rule.
    const isMeant = (areThose && isTown) || ((areThose || isOfThem) && !ofRule.test(text));
    if (!isMeant) return [];
    // Whoever is asked about without a word for him has bought something; what goes on is asked of either.
    const customers = whom || goesOn.test(before) ? [] : livingIn(place, "cliente");
    const items = customers.length > 0 ? customers : livingIn(place, whom);
    const isName = names.some((one) => from >= one.from && from < one.to);
    // "Quanto ho venduto in Germania?" Nobody lives there: that isn't all that was sold.
    const isAbroad = place === "estero" || (!isTown && /^(?:in|nel|nei|negli)$/.test(link));
    const isOfNobody = isOfThem && isAbroad && ofAmounts.test(text);
    const isSaid = !isName && (isOfNobody || (areThose && (!isTown || livingThere.test(before))));
    if (items.length === 0 && !isSaid) return [];
    return [
      {
        items:
          items.length > 0
            ? items
            : [nobody(said, whom === "fornitore" || isBought.test(text) ? "fornitore" : "cliente")],
        // "I clienti di Rimini" of a firm are clients, and not those of one.
        from: single || !preposition.test(link) ? from : from - 1,
        to,
      },
    ];
  });
  return {
    clients: single ? [] : (found as Place<Company>[]),
    parties: single ? (found as Place<Counterparty>[]) : [],
  };
}
