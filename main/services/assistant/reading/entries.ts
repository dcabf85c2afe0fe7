import { pickOf } from "./conditions";
import { dealingOf, isEnough } from "./dealings";
import { dealing } from "./lessons";

// The entry of the catalogue that a likely topic stands for.

/** "Scartate o non inviate", "da mandare o respinte". */
const unsent = "(?:(?:non|mai) (?:\\w+ )?(?:inviat|mandat|spedit|partit|trasmess)|da (?:inviar|mandar|spedir))\\w+";
const refused = "(?:scartat|respint|rifiutat)\\w";
export const refusedOrUnsent = new RegExp(`\\b(?:${refused} (?:o|e) ${unsent}|${unsent} (?:o|e) ${refused})\\b`);

/** "Quante camicie ho venduto?": pieces are counted nowhere. */
const piecesSold =
  /\bquant[ie] (?!fattur|document|x?client|ditt|aziend|parcell|volt|sold|euro|lavor|cos|mes|giorn)\w+ (?:\w+ )?(?:ho|abbiamo|ha) (?:gia )?vendut/;

/** "A chi devo ancora fare fattura?" */
const toIssue =
  /\bdev\w+ (?:ancora )?(?:fare|emettere) (?:\w+ )?fattur|\bfattur\w+ (?:che )?(?:dev\w+|da) (?:ancora )?emettere|\b(?:rest|riman|manca|ho|lavor)\w* (?:ancora )?da fatturare\b/;

/** "Che fatture devo mandare entro venerdi?" */
const toSend = new RegExp(`\\bfattur\\w+ (?:\\w+ )?(?:${unsent}|dev\\w+ (?:ancora )?(?:inviar|mandar|spedir)e\\b)`);

const isBroughtBack =
  /\b(?:riporta(?:no)?|rend(?:e|ono)|restituisc(?:e|ono)|(?:mi|ci) (?:ha|hanno) (?:riportat|res|restituit)\w+)\b/;

/** "Rossi di solito e in ritardo?" */
const howHePays = /(?=.*\bxcliente\b)(?=.*\b(?:xmese|sempre|spesso)\b).*\b(?:ritard|tardi\b|puntual)/;

/** The entry that a guess stands for. */
export function entryOf(topic: string, marked: string): string {
  // "L'acquisto piu caro" is a document, and nobody who buys.
  const isOfDocument = pickOf(marked) === "largest" && /\b(?:fattura|acquisto|bolletta|spesa)\b/.test(marked);
  // "Chi mi deve di piu?" asks for what is open.
  if (topic === "ranking" && (isOfDocument || /^to-/.test(dealingOf(marked)))) return dealingOf(marked);
  // "Spese di ottobre divise per fornitore"
  if (topic === "result" && /\bper (?:ogni |singol\w )?fornitor/.test(marked)) return "ranking";
  // "Com'e andata come fatturato?", "confronto acquisti 2026 e 2025"
  if (topic === "result" && !/\b(?:cost|spes|spend|ricav|margin|guadagn|util|rest)/.test(marked)) {
    const [isOfSales, isOfPurchases] = [/\bfatturat/, /\bacquisti\b/].map((form) => form.test(marked));
    if (isOfSales !== isOfPurchases) return isOfSales ? "sales" : "purchases";
  }
  // The slowest customer is the one who pays last.
  if (topic === "ranking" && /\bpiu (?:lent|puntual)/.test(marked)) return "payment-days";
  if (topic === dealing && howHePays.test(marked)) return "payment-days";
  // What a customer brings back was sold with an invoice only where that is said.
  if (topic === "notes" && isBroughtBack.test(marked) && !/\b(?:fattur|xcliente|fornitor|xfornitore)/.test(marked))
    return "receipt-duty";
  if (topic !== dealing) return topic;
  if (isEnough.test(marked)) return "cash";
  if (piecesSold.test(marked)) return "beyond";
  if (/\bfattur\w+ (?:\w+ )?(?:scartat|respint|rifiutat)/.test(marked)) return "rejected";
  if (toIssue.test(marked)) return "drafts";
  if (toSend.test(marked)) return "unsent";
  if (/\bcon lo sdi\b/.test(marked)) return "sdi-status";
  // What is sold without an invoice is no part of them.
  return /\b(?:corrispettiv|scontrin)/.test(marked) && !/\b(?:fattur|vendit)/.test(marked)
    ? "receipts"
    : dealingOf(marked);
}
