import type { Kind, Query, QueryFilter, RowKind, RowState } from "../query";
import type { Asked } from "./asked";
import type { Composed } from "./compose";
import type { Signs } from "./rows";
import { type Sentence, unknownWords } from "./sentence";

// Whether a question goes on from the one before, and whom and what it then is about.

/** A question as it was read, whom it was about, and what its answer named. */
export interface Turn {
  asked: Asked;
  text: string;
  /** Of a text about something in the data: the question before it, from which the next may go on again. */
  ofData?: Turn;
  about?: QueryFilter;
  named?: QueryFilter;
  /** What the last answer with several of them has named: "e l'altra?" */
  listed?: QueryFilter;
}

/** "E arrivato", typed so, is no "and". */
const connective =
  /^(?:e(?! (?:\w+[aiu]t[oaie]|vero|possibile|normale|giusto|gia|piu) )|ed|ma|quindi|allora|invece|anche|o|oppure|poi|solo|se|idem|uguale|stessa (?:cosa|domanda)|lo stesso)\b/;
/** Said of what was spoken of. */
const ofThat = new RegExp(
  [
    // "Quella di luglio", "di questi", "l'ultima volta", "c'è altro?"
    "\\bquell[aeio] (?:d|di|del|della|dell|dei|a|ad|al|con|per|scadut\\w|arretrat\\w|x\\w+)\\b",
    "\\b(?:tra|fra|di) (?:loro|questi|queste|quelli|quelle)\\b",
    "^quando e stat\\w l ultima volta$|\\bc e altro$|^ce n(?: e|e sono) ",
    // "Dove lo segno?", "come glielo mando?"
    "^(?:e )?(?:come|dove|quando|entro quando) (?:l[oaie]|gli|gliel\\w) \\w+",
    // "L'ha pagata?", "posso usarlo?", "lo posso usare?", "la mando?"
    "\\b(?:l|la|lo|le|li|gliel\\w) (?:(?:ho|hai|ha|abbiamo|hanno|avev\\w+) (?:gia |mai |ancora )?\\w+[aiuets]t?[oaie]|(?:devo|dobbiamo) (?:gia |ancora )?\\w+[aei]re)\\b",
    "\\b\\w+[aei]r(?:l[oaie]|ne)\\b|\\b(?:l[oaie]|ne|gliel\\w) (?:si|posso|puo|deve)\\b",
    "\\bl[oaie] (?:compr|pag|mand|invi|vers|registr|us|scaric|vend|prend|mett)h?(?:o|a|e|iamo|ano|ono)\\b",
    // "È già stato pagato?", "entro quando va pagato?"
    "^(?:ed )?(?:e|era) (?:gia |ancora )?(?:stat\\w )?(?:gia )?(?!andat)\\w+[aiu]t[oa]$|\\bva \\w+[aiu]t[oa]$",
    // "Ha pagato?" after one invoice
    "^(?:(?:mi|ci) )?(?:ha|hanno) (?:gia |ancora )?pagato$",
    // "Tutte pagate?", "quanto in più di dicembre?"
    "^(?:tutt[oaie] |gia )?\\w+[aiu]t[oaie]$|^(?:e )?(?:di )?quanto (?:in )?(?:piu|meno)\\b",
    // "Quante ne abbiamo pagate?", "quante sono pagate?", "quali no?"
    "\\bne (?:ho|ha|abbiamo|hanno|sono|restano|mancano)\\b|^quant[ie] sono (?:gia |ancora )?(?:da )?\\w+(?:t[aeio]|re)$",
    "^(?:e )?(?:chi|qual[ei]|quant[ei]) (?:invece )?no$",
    "\\b(?:prossima|ultima|prima|seconda|terza) rata$",
    // "Di quanto?", "quanta IVA c'è dentro?"
    "^(?:e )?di quanto$|\\bc e dentro$|\\bcompresa$",
    // "Di chi era?", "su quale fattura?", "quanto manca?", "da quanto tempo?", "quante sono?", "quando scade?"
    "^(?:di|a) chi (?:e|era)\\b|^(?:su|di|per|in) qual[ei](?: (?:fattur|document|conto)\\w*)?$",
    "^(?:e )?quanto (?:resta|manca|rimane|restano|mancano|rimangono)\\b(?! (?:ancora )?da (?:incass|riscuot|prend|ricev))",
    "^(?:da|di) quant\\w (?:tempo|giorni|mesi)\\b",
    "^quant\\w+ (?:\\w+ )?(?:sono|fa|fanno|viene|vengono)(?: in tut\\w+| in totale)?$",
    "^(?:entro )?quando (?:era|e|andava|va) (?:da )?(?:pag|vers|incass|sald)\\w+$",
    "^(?:quando|a quanto) (?:scade\\w*|era|e)$|^(?:e )?(?:entro )?quando si \\w+$",
  ].join("|"),
);

/** Signs that name no rows by themselves: "e i fornitori?", "il mese più fiacco?", "quante fatture sono?" */
const weak = new Set(
  [
    "- ask per first of kind compare average more fewer whether not if me them to-me customer supplier company party named",
    "in out open late in-time billed pending done falls invoice document clients suppliers firm firm-clients money-word",
    "thing matter trade going company-kind compared or instalment except",
  ].flatMap((line) => line.split(" ")),
);

export function refersBack({ plain }: Sentence): boolean {
  return ofThat.test(plain);
}

/** "E quella di luglio?" */
export function begins({ plain }: Sentence): boolean {
  return connective.test(plain);
}

/** Whether it says by itself what it is about, and not only what is done with money. */
export function hasOwnTopic(signs: Signs): boolean {
  return [...signs].some((sign) => !weak.has(sign.split("=")[0]!) && !ofDealing.has(sign));
}

/** What is done with money says nothing of what: "l'ha pagata?" */
const ofDealing = new Set("give get sell buy owe money moved owing credits debts duty arrive earn".split(" "));

/** "E se incassa tutto?" */
const ofCase = /^(?:e |ma |allora )?se (?!.*\b(?:quant\w|qual\w|chi|cosa|che|come|quando)\b)/;

/** "E se paga con la carta?", "e i costi?", but not "e quanto mi deve Rossi?" nor "e il 770?" */
function isPartOfText(sentence: Sentence, signs: Signs, own: Composed | undefined): boolean {
  const { plain, words } = sentence;
  const isAsked = ["ask", "whether", "per"].some((sign) => signs.has(sign));
  const isOwn = own?.left.length === 0 && isAsked;
  const hasNoun =
    ["matter", "party", "document", "law", "tax", "invoice"].some((sign) => signs.has(sign)) ||
    unknownWords(sentence).length > 0;
  const isAddition =
    words.length <= 2 || /^(?:e|ed|allora|quindi|anche|o|invece|poi|stessa|idem|lo stesso)\b/.test(plain);
  return (isAddition && !isOwn) || (refersBack(sentence) && !hasNoun);
}

/** Too short to be asked alone, or begun as part of what was said. */
export function isPart(sentence: Sentence, signs: Signs, own: Composed | undefined, { asked }: Turn): boolean {
  if (asked.is === "section") return isPartOfText(sentence, signs, own);
  const { plain, words } = sentence;
  const isShort = words.length <= 5;
  // "Dai clienti", "a gennaio?"
  const isAddition =
    words.length <= 3 && /^(?:d[aei]l?|d[ae]ll[ae]|d[ae]i|a|al|alla|ai|alle|di|per|con|in|nel) /.test(plain);
  // "Qual è stato il suo mese migliore?" is asked of the time that was spoken of.
  const isBest = signs.has("first") && /\bsu[oa]\b/.test(plain);
  const isBegun = begins(sentence) || isAddition || isBest;
  // "Il bollo entro quando lo pago?" has its own noun.
  const isOfOther =
    ["matter", "party", "company", "document", "law"].some((sign) => signs.has(sign)) ||
    unknownWords(sentence).length > 0;
  if ((ofThat.test(plain) && !isOfOther) || ofCase.test(plain)) return true;
  // "Cosa scade a dicembre?", but not "quando scade?"; "ci sono bollette scadute?"
  const isOfThings = /^(?:che )?cosa .*scad|^(?:ci sono|quant[ie] sono (?:i|le|gli)) /.test(plain);
  // "Alfa ha pagato l'IVA?" - "Beta ha pagato?"
  const isOfPaying = signs.has("company") && (signs.has("give") || signs.has("owe")) && !hasOwnTopic(signs);
  const isSameDeed = isShort && isOfPaying && queryIn(asked)?.rows[0] === "taxes";
  const isWhole =
    own &&
    (hasOwnTopic(signs) ||
      isOfThings ||
      (signs.has("company-kind") && !isBegun) ||
      signs.has("money") ||
      signs.has("invoice"));
  return isWhole && !isSameDeed ? isBegun && words.length <= 9 : isBegun || isShort;
}

/** "Quanto mi ha pagato?", "gli", "lui": somebody who was named before. */
const ofThird =
  /\b(?:gli|lui|lei|\w+r(?:gli|le)|(?:fatto|lavorato) insieme|con loro|suo|sua|suoi|sue|(?:mi|ci) (?:ha|aveva|deve|paga|da|mette|mettono)|(?<!\bsi )(?:ha|hanno|aveva|avevano|deve|puo|sta|rischia|sfora|supera|incassa|paga|versa|compra|spende|guadagna)|(?:il|la) (?:prim|second|terz)[oa]|^(?:e )?quanto (?:(?:mi|ci) )?costan?o?(?: al mese| all anno)?$|^(?:ed? )?(?:un )?buon pagatore)\b/;
/** "Da chi ha comprato?" and "quali fatture ha pagato?" are asked of somebody. */
const ofAnybody =
  /(?<!\b(?:da|a|di|con|per) )\bchi\b|\b(?:tutti|qualcuno|ognuno|ciascuno|mi[aeo]i?|nostr[aeio]|(?:qual\w+|quanti|qual e (?:il|la|l)) (?:ha|hanno|dev\w+|client\w+|fornitor\w+|aziend\w+|ditt\w+))\b/;
const ofMyself =
  /\b(?:ho|abbiamo|siamo|mando|mandiamo|faccio|facciamo|verso|versiamo|invio|devo|dobbiamo|mi|elenco|lista)\b/;
const ofHim =
  /\b(?:suo|sua|suoi|sue|gli|le (?:dev\w+|(?:ho|abbiamo) \w+o)|lui|lei|lo pag\w+|quello (?:paga|ha|deve))\b/;
/** "Cosa scade lunedì?", "quando si versano?": the verb has its subject. */
const ofThing = /\b(?:scad\w+|tocca|si \w+[aeo](?:no)?|c e|sono|metto|detraggo)\b/;
/** Whom a question is about that names nobody: whoever was spoken of, where it has no subject of its own. */
export function whomSpokenOf(sentence: Sentence, signs: Signs, before: Turn, isFirm: boolean): QueryFilter {
  const { plain, words, companies, parties, documents } = sentence;
  if (companies.length > 0 || documents.length > 0 || signs.has("adviser")) return {};
  const key = isFirm ? "company" : "party";
  const about = before.about?.[key];
  if (/\b(?:due|entrambi|entrambe)\b/.test(plain) && about && about.length > 1) return { [key]: about };
  const isHis = ofHim.test(plain);
  // "Quanto mi hanno trattenuto l'anno scorso?", but not "mi hanno pagato?"
  const isOfMany = /\b(?:mi|ci) hanno\b/.test(plain) && words.length > 4;
  if (!isHis && (isOfMany || ofAnybody.test(plain) || (isFirm && ofMyself.test(plain)))) return {};
  // "Dammi il numero che lo chiamo"
  const isOfContact = !isFirm && signs.has("field") && !signs.has("of-row");
  const isLacking = isHis || isOfContact || ofThird.test(plain) || (isFirm && !ofThing.test(plain));
  if (!isLacking || parties.length > 0 || (!isFirm && (signs.has("clients") || signs.has("suppliers")))) return {};
  const place = ordinalIn(sentence);
  const named = before.named?.[key] ?? [];
  const spoken = place !== undefined ? named.slice(place, place + 1) : (about ?? (named.length === 1 ? named : []));
  // "Chi gli deve di più?" - "da quanto non paga?"
  const isOfDebtor = isFirm && queryIn(before.asked)?.per === "party" && /\b(?:paga|pagato|deve)\b/.test(plain);
  const party = isOfDebtor ? before.about?.party : undefined;
  return spoken.length > 0 ? { [key]: spoken, ...(party && { party }) } : {};
}

/** "E il secondo?", "e l'altra?" */
export function ordinalIn({ plain }: Sentence): number | undefined {
  const [, said] = /\b(?:il|la|l|al|del|dal|dell) (prim|second|terz|altr)[oa]\b/.exec(plain) ?? [];
  return said ? { prim: 0, second: 1, altr: 1, terz: 2 }[said] : undefined;
}

/** What was spoken of, in the words that a text on it is asked for with: "come la mando?" is asked of an invoice. */
export function spokenIn({ asked, text }: Turn): string {
  const query = queryIn(asked);
  if (!query) return text;
  const { rows, state, only, value, against } = query;
  if (against && "limit" in against) return "limite del forfettario";
  const kinds: Partial<Record<Kind, string>> = {
    iva: "iva",
    ritenute: "ritenuta",
    creditNote: "nota di credito",
    inps: "inps",
  };
  const things: Partial<Record<RowKind, string>> = {
    ...{ sales: "fattura", purchases: "fattura del fornitore", taxes: "tassa", reminders: "sollecito di pagamento" },
    ...{
      work: "chiusura del mese",
      collections: "incasso",
      payments: "pagamento a un fornitore",
      requests: "documento chiesto dallo studio",
    },
  };
  const states: Partial<Record<RowState, string>> = {
    open: rows[0] === "sales" ? "non pagata" : "",
    refused: "scartata",
    draft: "bozza",
    late: "in ritardo",
    unsent: "da inviare allo sdi",
  };
  const thing =
    value === "credit" ? "credito iva" : (only?.kind?.map((kind) => kinds[kind]).find(Boolean) ?? things[rows[0]!]);
  const standing = state === "paid" && rows[0] === "taxes" ? "pagata in ritardo" : states[state!];
  return [thing, standing].filter(Boolean).join(" ") || text;
}

/** What was only understood in part is what the next question goes on from, too. */
export function queryIn(asked: Asked): Query | undefined {
  return asked.is === "query" ? asked.query : asked.is === "unsure" ? asked.understood : undefined;
}
