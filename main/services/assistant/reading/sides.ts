import { asksWhichSells } from "./accounted";
import { asksAgain, asksOfOther, asksTextAgain, isOfTrade } from "./again";
import type { Guess, Guesses } from "./net";
import type { Sentence } from "./sentence";
import type { Spoken } from "./spoken";
import { toPayBefore } from "./times";

// What the words say beyond doubt of the rows that are asked for.

/** Which side money is on is said by the words, whatever was spoken of before. */
const sides: [said: RegExp, rows: RegExp][] = [
  // "Come la sistemo la fattura scartata?", "come chiudo il trimestre IVA?", but not "come chiude l'IVA di marzo?"
  [/^come (?:(?:l\w|si) (?:sistem|corregg|rimedi|rimand)|(?:chiudo|chiudiamo|si chiude)\b.*\biva\b)/, /^text$/],
  // "L'anticipo dell'anno scorso quanto era?" No text knows a figure of one's own.
  [
    /^(?!.*\b(?:limit|sogli|aliquot|percentual|tass[oi]\b))(?=.*\bx\w+passato\b).*\bquant[oaie] (?:era|erano|e stat\w|sono stat\w)\b/,
    /\//,
  ],
  // "Il meccanico nuovo quanto mi ha fatto guadagnare?" was paid for that, but it isn't asked.
  [
    /\b[mc]i (?:ha|fa) (?:fatto )?(?:guadagn|lavor)\w+|\bquanto [mc]i (?:lasci|spend|port|frutt|rend)\w+/,
    /^(?:sales|result|collections)\/\S*\/-$/,
  ],
  // "Quanto fa la locanda con Booking?", "la birra quanto pesa sulle vendite?"
  [
    /\bquanto fa\w* .*\bco(?:n|l|i|gli|lle)\b|\bpesa\w* (?:.* )?(?:vendite|fatturato|incass[oi]|ricavi)\b/,
    /^sales\/-\/(?:-|share)$/,
  ],
  // "Quanto devo tirar fuori per i fornitori?" No tax is paid to them.
  [/^(?!.*\b(?:tass|impost|iva\b|f24|contribut|ritenut)).*\b(?:per i|ai|coi|con i) fornitori\b/, /^(?!\S*taxes)/],
  // "Quanto devo a Rossi?" is no tax, though he is a customer.
  [
    /^(?!.*\britenut).*\b(?:devo|dobbiamo)(?: (?:ancora|adesso|ora|oggi|soldi|qualcosa|dare|pagare))* (?:ad?|al|all[ao]?|agli) x(?:fornitore|cliente)\b/,
    /^(?:sales\+)?purchases\//,
  ],
  // "Quali tasse non ho ancora pagato?" What falls due next isn't paid, either; nor is one quits while something is open.
  [
    /^(?!.*\bscadut).*\b(?:quali|che)\b.*\bnon (?:ho|abbiamo) (?:ancora )?(?:pagat|versat|saldat)\w\b/,
    /^(?:purchases|taxes)\S*\/open\/-$/,
  ],
  [/\bx(?:fornitore|cliente) siamo (?:in )?pari\b/, /^(?:purchases|sales)\/paid\//],
  // "Quanti soldi mi dovrebbero uscire a luglio?"
  [/^(?:e|.*\bsoldi\b.*) usc\w+/, /^(?:payments|purchases|taxes)\S*\//],
  // "Chiudo per ferie, cosa devo pagare prima?"
  [toPayBefore, /^(?:purchases|taxes)\S*\/(?:open|late)\//],
  // "Il dentista è in ritardo con qualcosa?", "Tosi è in regola coi pagamenti?" A client of the firm owes both.
  [
    /\bxazienda (?:e|sta|risulta) (?:in (?:ritardo|arretrato|regola)|indietro) (?:con qual(?:cosa|che cosa)|co(?:n )?i pagamenti)$/,
    /^purchases\+taxes\/late\//,
  ],
  // "Quanto ha da pagare Tosi?" What a client of the firm has to pay goes to suppliers and the State.
  [/\bquanto (?:deve|ha da) (?:ancora )?pagare (?:(?:il|la|l) )?xazienda$/, /^purchases\+taxes\//],
  // "Ci sono fatture scadute?", "qual è la fattura scaduta da più tempo?" One's own are as late as those of customers.
  [
    /^(?!.*\b(?:client|incass|fornitor|pag|xc|xf|xs)).*\b(?:fatture|qual\w* (?:e )?la fattura) (?:sono |gia )*scadut[ae]\b/,
    /^sales\+purchases\/late\//,
  ],
  // "Fornitori a cui devo soldi da un po'?" What is owed for long is late.
  [/\bdev\w+ .*\bda (?:un p\w+|mesi)$/, /^\S+\/late\//],
  // "Qualche fattura non è partita o è tornata indietro?" Whatever was refused has still to be sent, too.
  [/\bnon .*\bo .*\btornat\w+ indietro\b/, /^sales\/unsent\//],
  // "Se mi pagano tutti quelli in ritardo quanto incasso?" is asked of these alone, and not of what would be in the bank.
  [/\bse\b.*\b(?:in ritardo|ritardatari|morosi|scadut[ie])\b.*\bquanto (?:incass|recuper)\w+$/, /^sales\/late\//],
  // "L'IVA del secondo trimestre com'è messa?", "l'IVA di quel mese è a zero?" No text knows it.
  [
    /\bl iva (?:d\w+ )?(?:x\w+|quel \w+) (?:e (?:gia )?a zero|com e(?: mess\w+| andat\w+)?|come (?:la vedi|sta|va|siamo(?: messi)?))$/,
    /^taxes\/-\/-$/,
  ],
  // "Da chi compra di più?"
  [/\bda chi (?:\w+ )?compr\w+/, /^purchases\//],
  // "Quanto in tutto, senza le sanzioni?"
  [/\bsenza (?:(?:le|gli|contare) )*(?:sanzion|interess|penal|mult)\w+/, /^(?!\S*\/lateCost$)/],
  // "Quanto ho pagato di farina?" What was billed and is still open isn't paid, and flour is no tax.
  [
    /^(?!.*\b(?:iva|f24|tari|imu|ir\w{2,3}|in(?:ps|ail)|(?:tass|impost|tribut|contribut|ritenut|accont|sald|rat|sanzion|mult)\w+)\b).*\bquanto (?:ho|abbiamo|ha|hanno) (?:gia )?pagato (?:di|per|d)\b/,
    /^payments\//,
  ],
];

/** "Quanto ho venduto a maggio?" - "allora dimmi il totale del mese" */
const ofSame =
  /^(?:e )?quanto (?:per|con|co[il]|al) (?:il |lo |la |l |i |gli |le )?(?!x|iva\b|tass)\w+$|\bil totale(?: del x\w+)?$/;

/** What may be asked for, the likeliest first, without what the words rule out. */
export function rowsFor({ rows }: Guesses, sentence: Sentence, spoken: Spoken, things: readonly string[][]): Guess[] {
  const marked = sentence.words.join(" ");
  const [, said] = sides.find(([words]) => words.test(sentence.plain) || words.test(marked)) ?? [];
  // "Quanto ha speso di benzina?" - "e di programmi per il PC?", "quanto ha preso per i loghi" - "e quanto per i volantini?"
  const isOfOther = asksOfOther(sentence, spoken, things);
  const isOfSame =
    (isOfOther && rows[0]!.label === "text") ||
    (ofSame.test(marked) && !spoken.section && spoken.query && isOfTrade(spoken.query));
  const ofWhich = asksWhichSells(sentence) ? /^(?:sales|collections)\/-\/-$/ : undefined;
  const side = said ?? (isOfSame ? new RegExp(`^${spoken.query!.rows.join("\\+")}/`) : ofWhich);
  // "Quanto mi deve Rossi?" - "e di Bianchi?", "quanto ho speso di luce?" - "e gas?" No text is asked for.
  const isQuery = isOfOther || asksAgain(sentence, spoken);
  const isText = asksTextAgain(sentence, spoken);
  const isMeant = (label: string) => (isQuery ? label.includes("/") : !isText || label === "text");
  const left = rows.filter(({ label }) => (!side || side.test(label)) && isMeant(label));
  const all = left.reduce((sum, { sureness }) => sum + sureness, 0);
  return left.map(({ label, sureness }) => ({ label, sureness: sureness / all }));
}
