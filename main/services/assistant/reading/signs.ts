import { todayUtc } from "../../../../shared/dates";
import { dealingOf, means } from "./dealing";
import { isOfMonths } from "./periods";
import type { Signs } from "./rows";
import { type Known, type Sentence, unknownWords } from "./sentence";

// What is known of a question before its rows are chosen.

/** Whoever works for several companies and asks about none of them alone. */
export function isFirm({ companies, chosen }: Known): boolean {
  return companies.length > 1 && !chosen;
}

export type Side = "in" | "out";

export function partiesWith(ids: readonly string[], { partiesOf, chosen }: Known) {
  return partiesOf(chosen).flatMap((list) => list.filter(({ id }) => ids.includes(id)));
}

/** On which side those stand who are named: nothing for who buys and sells. */
export function sideOfNamed({ parties }: Pick<Sentence, "parties">, { kindOf }: Known): Side | undefined {
  const kinds = new Set(parties.flat().map((party) => kindOf?.(party) ?? party.kind));
  if (kinds.size !== 1) return undefined;
  return kinds.has("cliente") ? "in" : kinds.has("fornitore") ? "out" : undefined;
}

const finite =
  /\b(?:a posto|in regola|in pari|ce la fa(?:ccio|cciamo)|ho|ha|hanno|abbiamo|avev\w+|era|erano|e (?!entrat|uscit)(?=\w+[aiu]t[oaie]\b.)|sono|siamo|c e|ci sono|devo|deve|devono|dobbiamo|risulta|risultano|posso|riesco|riusciamo|sta|sto|stiamo|paga(?:no|va|vano)?|manca|mancano|bast[ao]|bastano|aspett\w+|trova(?:no)?|vede|vedono|scade|avanza|quadra|quadrano|torna|tornano)\b/;
/** Who says so wants a figure, or to have them named. */
const listing =
  /\b(?:chi|cui|come|com e andat\w|quell[oaie] (?:in cui|che)|quant\w+|qual[ei]?|cosa|elenc\w+|list\w+|mostra\w*|fammi|dammi|dimmi|vedere|totale|dove|(?:a|di|in|con) che)\b|^(?:e )?(?:che|ultim\w+|(?:gli|le|i) \w+ che|(?:l|il|la|gli|le|i) (?:ultim|prim(?!a nota)|miglior|peggior)\w+)\b/;

/** "Fattura Dalia pagata?", "saldato il conto?", "gennaio, l'affitto, pagato o no?", but not "e incassato?" */
const ofOne =
  /(?<!\bnon )(?<!^e (?=\w+o$))\b(?:(?:pag|incass|sald|vers|invi|registr|consegn|arriv)at|partit|ricevut)[oa](?:$|(?<=^\w+) (?:il|lo|la|l|i|gli|le)\b)|\bo no$/;

/** "L'ultima fattura l'ha pagata?" has a verb of its own; "l'ultima che ha pagato" has none. */
const ofLast =
  /^(?:e )?(?:l ultim|la prim)\w+ (?=(?:(?!\bche\b).)*\b(?:ho|ha|hanno|avev\w+|abbiamo|e (?:gia |mai )?\w+[aiu]t[oa])\b)/;

export function isWhether({ plain, saysIs, phrases }: Sentence): boolean {
  const hasVerb = phrases.some(means("in-time")) || saysIs || finite.test(plain) || ofOne.test(plain);
  return hasVerb && !listing.test(plain.replace(ofLast, ""));
}

const ofSome = /\b(?:qualcosa|un (?:acconto|anticipo)|(?:dei|qualche|un po di) sold[io])\b/;

/** "Ci sta nel forfettario?", "può restare forfettaria?" */
const ofStaying = /\b(?:(?:re)?sta(?:no|nno|re|rci)?|(?:re)?sto|riman\w+|rientr\w+|dentro|ancora|esc\w+|uscir\w*)\b/;

export function signsOf(sentence: Sentence, known: Known): Signs {
  const { phrases, parties, companies, documents, words, workers, plain, past, amount } = sentence;
  const signs = new Set(phrases.flatMap(({ meanings }) => meanings.flatMap((one) => [one, one.split("=")[0]!])));
  const has = (...names: string[]) => names.some((name) => signs.has(name));
  const add = (sign: string, isSo: unknown) => isSo && signs.add(sign);
  const isOfFirm = isFirm(known);
  const named = sideOfNamed(sentence, known);
  const dealing = dealingOf(sentence, isOfFirm);

  // Of whom and what.
  add("firm", isOfFirm);
  // "I clienti" of a firm are the companies whose books it keeps.
  add("firm-clients", isOfFirm && companies.length === 0 && has("clients"));
  add("clients", !isOfFirm && /\bclienti\b/.test(plain));
  add("company", companies.length > 0);
  add("one-company", has("company-kind") && (companies.length > 0 || !isOfFirm));
  add("party", parties.length > 0);
  add("customer", named === "in");
  add("supplier", named === "out" || has("named"));
  add("document", documents.length > 0);
  add("worker", workers.length > 0);
  add("titled", sentence.paper);
  add("thing", has("matter", "trade") || unknownWords(sentence).some(({ isThing }) => isThing));

  // On which side, and how far. A number alone doesn't say whose document it is.
  const isOfAnySide = documents.length > 0 && !named;
  // "Sono arrivate fatture questa settimana?", "ci hanno mandato la fattura?"
  const isToMe = has("arrive") || (has("send") && has("to-me"));
  const isReceived = isToMe && has("invoice") && !isOfFirm && !has("clients", "not", "exchange");
  const isOfPaid = has("suppliers", "bills") || isReceived || (has("adviser") && !isOfFirm);
  const ofPeople = isOfPaid ? "out" : has("clients", "sales") ? "in" : undefined;
  // "Chi ha comprato il vino?", "la fattura del convegno è partita?"
  const isSold = has("sell", "get", "send") || (has("buy") && dealing?.side === "in");
  const isOfThings = (has("matter", "trade") || sentence.bought.size > 0) && !isSold;
  const ofThings = has("costs") || isOfThings ? "out" : undefined;
  const said = dealing?.isExplicit ? dealing.side : undefined;
  const side = isOfAnySide ? undefined : (said ?? named ?? ofPeople ?? ofThings ?? dealing?.side);
  add(side!, side);
  add("money", dealing);
  add(dealing?.stage ?? "", dealing);
  // "Rossi paga?"
  add(
    "in-time",
    (parties.length > 0 || has("clients")) &&
      /\bpaga(?:no|ndo|va|vano)?$/.test(plain) &&
      isWhether(sentence) &&
      !has("ask"),
  );
  // "Chi non paga in tempo?"
  add("late", has("in-time") && has("not") && signs.delete("in-time"));
  // "Il conto l'ho pagato?" A bill is no balance.
  if (dealing?.stage === "moved" && isWhether(sentence) && !has("late")) signs.delete("open");
  // "Mi ha già dato qualcosa?", "chi ha pagato solo in parte?"
  const isOfSome = dealing?.stage === "moved" && (parties.length + documents.length > 0 || has("per=party", "some"));
  add("part", isOfSome && !past && !has("ask") && (has("in-part") || ofSome.test(plain)));
  // "Quando doveva pagare?", "quando scadeva?" is asked of what is overdue.
  add(
    "late",
    has("ask=when") &&
      !has("moved") &&
      /\b(?:dovev\w+|scadev\w+|andav\w+|era(?:no)? da|entro quando era)\b/.test(plain),
  );
  // "Chi non paga da mesi?", but not "chi non compra da mesi?"
  add("late", has("long") && has("open"));
  // "Quanto tardano in media?"
  add("of=days", has("late") && has("ask=average"));
  add("open", has("late") && !has("moved"));
  add("owing", has("owe") && !has("give"));
  // "Quanto se ne va entro fine mese?"
  add("open", has("costs") && sentence.due?.isUntil && sentence.due.period.to >= todayUtc());
  // "Ho pagato tutti a giugno?" is asked of what fell due then.
  add("all", dealing?.stage === "moved" && /\btutt[oei]\b/.test(plain) && isWhether(sentence));
  // "Ho più da prendere o da dare?"
  add("or", / o (?:da|di|devo|gli devo|dobbiamo|sono io|siamo noi|me li) /.test(plain));

  // What is asked.
  add("whether", isWhether(sentence) && !has("ask", "or"));
  add("sum", amount !== undefined);
  add("compared", past?.comparedWith);
  // "Quanto avremo in banca a fine mese?"
  const isToCome = /\b(?:avr[oa]\w*|avremo|sara\w*|rest\w+|riman\w+)\b/.test(plain);
  add("ahead", isToCome && (sentence.due?.period.to ?? "") > todayUtc());
  // "Qualcuno ha pagato ieri?", but not "ho pagato l'affitto di ottobre?"
  const isAt = past && /^(?:a|al|in|nel|nell)$/.test(past.preposition);
  add("dated", isAt || (past && !/^(?:e|d\w*)$/.test(past.preposition) && !isOfMonths(past.period)));

  // "Quanto devo versare?" A firm asks for its clients' deadlines, not for what they owe to suppliers.
  add("tax", isOfFirm && has("deadline", "falls") && !has("suppliers", "invoice", "document"));
  // "Chi deve ancora versare?" Of a firm's clients that is asked of taxes, too.
  const isOfOthers = has("in") && (!isOfFirm || has("company-kind", "party", "to-me", "invoice"));
  add("tax", has("duty") && !has("supplier", "suppliers", "thing") && !isOfOthers);
  // "Chi deve pagare di più a febbraio?"
  const isOfPayers = isOfFirm && has("per=party") && has("owe") && has("give");
  add("tax", isOfPayers && past && !has("to-me", "clients", "suppliers", "invoice", "thing", "party"));
  // "Quanto metto da parte?" Without a word on what for, it is for the taxes.
  add("tax", has("aside") && !has("thing", "party", "suppliers", "invoice", "paper"));
  add("open", has("aside"));
  // "Può restare forfettaria?", "ci sta nel forfettario?"
  add("limit", has("kind=forfettario") && ofStaying.test(plain) && !has("thing"));
  // "Chi deve ancora mandarmi le fatture?" is asked of the papers that a firm waits for.
  const isOfClients = companies.length > 0 || has("firm-clients");
  const isHandedIn = isOfFirm && (has("to-me") || (isOfClients && !has("invoice", "exchange", "tax")));
  const isGiven =
    has("send") ||
    (has("arrive") && !dealing && isOfClients && !has("invoice", "bills", "matter")) ||
    (has("hand") && !has("ask", "money-word", "sum"));
  add("paper", isGiven && (isHandedIn || has("register") || (has("adviser") && !has("invoice"))));
  add("paper", has("register") && (has("arrive", "want") || (isOfFirm && has("to-me") && has("owe"))));
  const deed = phrases.find(means("send", "hand", "post", "arrive"));
  const before = words.slice(Math.max(0, (deed?.from ?? 0) - 5), deed?.from ?? 0).join(" ");
  const isPending = /\b(?:non|mai|da|v(?:a|anno)|d(?:ev|ovev|ovr)\w+|dobbiamo|ferm\w|attesa|per$)\b/.test(before);
  add(isPending ? "pending" : "done", deed);
  signs.delete("-");
  return signs;
}
