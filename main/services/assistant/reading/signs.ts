import { dealingOf } from "./dealing";
import { isOfMonths } from "./periods";
import type { Signs } from "./rows";
import type { Known, Sentence } from "./sentence";
import { unknownWords } from "./sentence";

// What is known of a question before its rows are chosen.

/** Whoever works for several companies and asks about none of them alone. */
export function isFirm({ companies, chosen }: Known): boolean {
  return companies.length > 1 && !chosen;
}

export type Side = "in" | "out";

/** On which side those stand who are named: nothing for who buys and sells. */
export function sideOfNamed({ parties }: Pick<Sentence, "parties">, { kindOf }: Known): Side | undefined {
  const kinds = new Set(parties.flat().map((party) => kindOf?.(party) ?? party.kind));
  if (kinds.size !== 1) return undefined;
  return kinds.has("cliente") ? "in" : kinds.has("fornitore") ? "out" : undefined;
}

const finite =
  /\b(?:ho|ha|hanno|abbiamo|avev\w+|era|erano|e (?!entrat|uscit)(?=\w+[aiu]t[oaie]\b.)|sono|siamo|c e|ci sono|devo|deve|devono|dobbiamo|risulta|risultano|posso|riesco|riusciamo|sta|sto|stiamo|paga(?:no|va|vano)?|manca|mancano|bast[ao]|bastano|aspett\w+|scade|avanza|quadra|quadrano|torna|tornano)\b/;
/** Who says so wants a figure, or to have them named. */
const listing =
  /\b(?:chi|cui|come|quell[oaie] (?:in cui|che)|quant\w+|qual[ei]?|cosa|elenc\w+|list\w+|mostra\w*|fammi|dammi|dimmi|vedere|totale|dove|(?:a|di|in|con) che)\b|^(?:e )?(?:che|(?:gli|le|i) \w+ che|(?:l|il|la|gli|le|i) (?:ultim|prim(?!a nota)|miglior|peggior)\w+)\b/;

/** "Fattura Dalia pagata?" */
const ofOneInvoice = /^(?:la )?fattura .*\b(?:pag|incass|sald|invi|registr|consegn)at[ao]$/;

/** "L'ultima fattura l'ha pagata?" has a verb of its own; "l'ultima che ha pagato" has none. */
const ofLast = /^(?:e )?l ultim\w+ (?=(?:(?!\bche\b).)*\b(?:ho|ha|hanno|abbiamo|e (?:gia |mai )?\w+[aiu]t[oa])\b)/;

export function isWhether({ plain, saysIs }: Sentence): boolean {
  const hasVerb = saysIs || finite.test(plain) || ofOneInvoice.test(plain);
  return hasVerb && !listing.test(plain.replace(ofLast, ""));
}

export function signsOf(sentence: Sentence, known: Known): Signs {
  const { phrases, parties, companies, documents, words } = sentence;
  const signs = new Set(phrases.flatMap(({ meanings }) => meanings));
  for (const sign of [...signs]) signs.add(sign.split("=")[0]!);
  const has = (...names: string[]) => names.some((name) => signs.has(name));
  // "I clienti" of a firm are the companies whose books it keeps.
  if (isFirm(known) && companies.length === 0 && has("clients")) signs.add("firm-clients");
  if (isFirm(known)) signs.add("firm");
  else if (/\bclienti\b/.test(sentence.plain)) signs.add("clients");
  const named = sideOfNamed(sentence, known);
  const dealing = dealingOf(sentence, isFirm(known));
  const ofPeople = has("suppliers", "bills") ? "out" : has("clients", "sales") ? "in" : undefined;
  const ofThings = has("costs") || (has("matter", "trade") && !has("sell", "get")) ? "out" : undefined;
  // A number alone doesn't say whose document it is.
  const isOfAnySide = documents.length > 0 && !named;
  const side = isOfAnySide
    ? undefined
    : ((dealing?.isExplicit ? dealing.side : undefined) ?? named ?? ofPeople ?? ofThings ?? dealing?.side);
  const isOfMoney = dealing !== undefined;
  const add = (sign: string, isSo: unknown) => isSo && signs.add(sign);
  add(side ?? "", side);
  add(dealing?.stage ?? "", isOfMoney);
  add("open", has("late") && dealing?.stage !== "moved");
  add("billed", !isOfMoney && has("invoice") && !has("open", "late"));
  // A firm asks for its clients' deadlines, not for what they owe to suppliers.
  add("owing", has("owe") && !has("give"));
  const isOfDuties = has("deadline") || (has("owing") && sentence.past?.preposition === "per");
  add("tax", isFirm(known) && isOfDuties && !has("suppliers"));
  add("money", isOfMoney);
  add("supplier", named === "out" || has("named"));
  add("customer", named === "in");
  add("document", documents.length > 0);
  add("sum", sentence.amount !== undefined);
  add("whether", isWhether(sentence) && !has("ask") && !/ o (?:da|di) /.test(sentence.plain));
  add("falls", /\bscad(?:e|ono|eva|evano|ra|ranno)\b/.test(sentence.plain));
  add("thing", has("matter", "trade") || unknownWords(sentence).some(({ isThing }) => isThing));
  add("average", has("ask=average"));
  // "Qualcuno ha pagato ieri?", but not "ho pagato l'affitto di ottobre?"
  const { preposition, period } = sentence.past ?? {};
  add("dated", period && !/^(?:e|d\w*)$/.test(preposition!) && (preposition || !isOfMonths(period)));
  add("compared", sentence.past?.comparedWith);
  // "Ho più da prendere o da dare?"
  add("or", / o (?:da|di) /.test(sentence.plain));
  // "Me l'hanno scartata, cosa devo fare?"
  add("way", has("invoice", "refused", "tax") && /\b(?:cosa|che) devo fare$/.test(sentence.plain));
  add("company", companies.length > 0);
  add("party", parties.length > 0);
  const verb = phrases.find(({ meanings }) => ["send", "hand", "post", "arrive"].some((one) => meanings.includes(one)));
  if (verb) {
    const before = words.slice(Math.max(0, verb.from - 5), verb.from).join(" ");
    const isPending = /\b(?:non|mai|da|d(?:ev|ovev|ovr)\w+|dobbiamo|ferm\w)\b/.test(before);
    add("pending", isPending);
    add("done", !isPending);
  }
  // "Chi supera i 50.000 euro?" is asked of no tax regime.
  const bound = sentence.atLeast?.amount;
  if (bound !== undefined && bound !== 85000 && bound !== 100000) signs.delete("limit");
  signs.delete("-");
  return signs;
}
