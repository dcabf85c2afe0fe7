import { asksAgain, isOfTrade } from "./again";
import type { Guess, Guesses } from "./net";
import type { Sentence } from "./sentence";
import type { Spoken } from "./spoken";

// What the words say beyond doubt of the rows that are asked for.

const hasTo = "(?:dev(?:o|e|ono)|dobbiamo|ha da) (?:ancora )?";
const hasToGive = `${hasTo}(?:tirar\\w* fuori|sborsare)`;
const hasToPay = `${hasTo}(?:tirar\\w* fuori|sborsare|pagare)`;

/** Which side money is on is said by the words, whatever was spoken of before. */
const sides: [said: RegExp, rows: RegExp][] = [
  // "Chi ha pagato l'IVA di dicembre?", "chi l'ha versata invece?" isn't asked of who still has to.
  [/^(?!.*\bnon\b).*\bchi (?:l )?(?:ha|hanno) (?:gia )?(?:pagat|versat)[oaie]\b/, /^(?!\S*\/(?:open|late))/],
  // "Ritenute dell'enologo: versate?", but not "ritenute non versate", nor "la ritenuta della parcella pagata a marzo"
  [
    /^(?:(?:e|ma|l|la|le|gli|i|xazienda) )*(?:iva|f24|ritenut[ae]|contributi|tasse|imposte)(?: (?:d\w{0,4}|x\w+))* (?:gia )?(?:pagat|versat)[aei]\b/,
    /^(?!\S*\/(?:open|late))/,
  ],
  // "Quanto devo?"
  [/\b(?:devo|dobbiamo)(?: (?:ancora|adesso|ora|oggi))*$/, /^(?!sales|collections)/],
  // "Quanto devo a Vetri Nord?", "devo ancora pagare Vetri Nord?", "sono in debito con loro?", but not "chi è in debito con noi?"
  [
    /\b(?:devo|dobbiamo)(?: ancora)?(?: (?:soldi|qualcosa|niente|nulla|pagare))?(?: (?:ad?|al|all[ao]?|agli))? x(?:cliente|fornitore)\b|^(?!.*\b(?:chi|clienti)\b).*\b(?:sono|siamo) in debito con\b/,
    /^(?!sales|collections)/,
  ],
  // "Quanto devo in tutto?"
  [/\b(?:devo|dobbiamo)(?: ancora)? (?:in )?(?:tutto|totale)$/, /^purchases\+taxes\//],
  // "E quanto devo avere?"
  [
    /\b(?:devo|dobbiamo)(?: ancora)? (?:avere|prendere|incassare|ricevere|riscuotere)\b(?! in banca)/,
    /^(?!purchases|taxes|payments)/,
  ],
  // "Alla Conti quanto deve rientrare a giugno?"
  [/\bquant[oi] (?:soldi )?(?:[mcg]l?i )?(?:dev(?:e|ono)|dovrebb\w+)(?: ancora)? (?:ri)?entrar/, /^sales\/open/],
  // "Quanti soldi deve pagare Tosi entro giugno?", "cosa deve tirar fuori Tosi a ottobre?" Who names but a client and a time
  // means suppliers and taxes, and so does "quanto ha da pagare Tosi?"
  [
    new RegExp(
      `\\b(?:(?:quanti|che) soldi ${hasToPay}|(?:cosa|quanto) ${hasToGive})(?=.* x)(?: (?:x(?!cliente|fornitore)\\w+|entro|per|ad?|al|in|d[ai]|il|la|l))*$|\\bquanto ${hasToPay}(?: (?:il|la|l))? xazienda$`,
    ),
    /^purchases\+taxes\//,
  ],
  // "Quanto ha da pagare Tosi?" What a client of the firm has to pay is neither what he gets nor what he has.
  [
    new RegExp(`^(?!.*\\bx(?:cliente|fornitore)\\b)(?=.*\\bxazienda\\b).*\\b(?:quanto|soldi|cosa) ${hasToPay}\\b`),
    /^(?!sales|collections|money)/,
  ],
  // "Il secondo acconto quando?" is the one to come.
  [/^(?:il|la|l) \w.*\w{4,} quando$/, /^(?!taxes\/-\/)/],
  // "La fattura 11 è stata registrata?" is asked of the journal, but not "il pagamento della 11 è registrato?"
  [
    /^(?!.*\b(?:non|(?:pag|incass|vers|sald|bonific|come|dove|perche|quando|chi)\w*)\b)(?=.*\b(?:xnumero|(?:fattur|bollett|parcell)\w+)).*\b(?:e|sono|stat[ae]|risulta\w*|gia|tutte) (?:registrat|contabilizzat)[ae]\b/,
    /^\S+\/posted\//,
  ],
  // "Si può fare a rate?" is asked of a rule, whatever was spoken of.
  [/\b(?:(?:si )?puo|posso|possiamo|possono)\b.*\b(?:a rate|rateizz\w+|dilazion\w+)/, /^text$/],
  // "Quanto devo al notaio?", "quanto ho incassato da Amazon?" No text tells that.
  [
    /^(?:e )?quanto (?:devo|dobbiamo)(?: ancora)? (?:ad?|al|all[ao]?|agli) (?!(?:stato|inps|inail|fisco|erario)\b)/,
    /^(?!sales|collections)\S*\//,
  ],
  [
    /\bquant[oaie] (?:\w{4,} )?(?:ho|abbiamo) (?:gia |mai )?(?:incassat|vendut|fatturat|spes|comprat|guadagnat)[oaie]\b/,
    /\//,
  ],
  // "Vendite senza IVA": whatever is meant, it isn't how much VAT there is.
  [/\b(?:vendit|fattur|acquist)\w+(?: \w+){0,3} senza (?:l )?iva\b/, /^(?!\S*\/vat$)/],
  // "Se mi pagano tutti quelli in ritardo quanto incasso?" is asked of these alone, and not of what would be in the bank.
  [/\bse\b.*\b(?:in ritardo|ritardatari|morosi|scadut[ie])\b.*\bquanto (?:incass|recuper)\w+$/, /^sales\/late\//],
  // "Dei quattro chi ha meno soldi in banca?"
  [/\bchi (?:ha|hanno) (?:di )?(?:piu|meno) (?:soldi|liquidita) (?:in (?:banca|cassa)|sul conto)\b/, /^money/],
  // "Senti, ma l'IVA di settembre quant'è?" is the tax, or that on what was sold or bought, and never their amount.
  [
    /^(?!.*\b(?:senza|con|piu|compresa|esclusa|oltre)\b).*\b(?:l )?iva (?:di|del|dell) x(?:mese|trimestre|anno)/,
    /^(?!sales|purchases|collections|result)|taxes|\/vat$/,
  ],
];

const ofOtherThing = /^(?:e )?quanto (?:per|con|co[il]) (?:il |lo |la |l |i |gli |le )?(?!x|iva\b|tass)\w+$/;

/** What may be asked for, the likeliest first, without what the words rule out. */
export function rowsFor({ rows }: Guesses, sentence: Sentence, spoken: Spoken, things: readonly string[][]): Guess[] {
  const marked = sentence.words.join(" ");
  const [, said] = sides.find(([words]) => words.test(sentence.plain) || words.test(marked)) ?? [];
  // "Quanto ha preso per i loghi" - "e quanto per i volantini?"
  const isOfSame = ofOtherThing.test(marked) && !spoken.section && spoken.query && isOfTrade(spoken.query);
  const side = said ?? (isOfSame ? new RegExp(`^${spoken.query!.rows.join("\\+")}/`) : undefined);
  // "Quanto mi deve Rossi?" - "e di Bianchi?", "quanto ho speso di luce?" - "e gas?" No text is asked for.
  const isQuery = asksAgain(sentence, spoken, things);
  const left = rows.filter(({ label }) => (!side || side.test(label)) && (!isQuery || label.includes("/")));
  const all = left.reduce((sum, { sureness }) => sum + sureness, 0);
  return left.map(({ label, sureness }) => ({ label, sureness: sureness / all }));
}
