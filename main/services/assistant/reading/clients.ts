import { dealingOf } from "./dealings";

// Of which of a firm's clients something is asked. To whoever looks after several companies "clienti" are those, unless
// the words say that they owe or pay an invoice.

/** Stands in a text for clients of the firm. */
export const clientMark = "xazienda";

/** All together, one after the other, or those of whom something is true. */
export type AskedClients = "all" | "each" | "which";

const client = "(?:client[ei]|assistit[aeoi]|aziend[ae]|ditt[ae]|societa)";
const several = "(?:\\d+|tre|quattro|cinque|sei|sette|otto|nove|dieci)";
const ours = `(?:altri|altre|miei|nostri|mie|nostre|vari|varie|due|${several})`;

/** "I tre mesi", "le quattro fatture". */
const measured = "(?:mes|ann|giorn|settiman|trimestr|fattur|bollett|document|x|euro|per|mil)";

/** "Di tutti e quattro", "dei quattro". */
const ofThem = `(?:(?:(?:di|per|a|da) )?tutt[ie] e|(?:tra |fra )?(?:i|dei|ai|dai)(?: miei| nostri)?) ${several}\\b(?! (?:${measured}|${ours}|${client}))`;

/** "Quali clienti", "chi dei miei", "c'e qualche cliente che". */
const which = new RegExp(
  `\\b(?:(?:c e|ci sono) )?(?:(?:chi|qual[ei]?|quant[ei]|che|qualche|alcuni|nessun\\w*)(?: e| sono)?(?: (?:il|la|i|le|dei|delle|tra i|fra i|tra le))?(?: ${ours})* ${client}|(?:chi|qual[ei]|qualcuno|nessuno) (?:dei|tra i|fra i) (?:miei|nostri|(?:miei |nostri )?${several}(?! ${measured}))|^(?:(?:ho|abbiamo|ci sono) (?:dei |delle )?)?(?:clienti|assistiti|aziende|ditte)(?= (?:che|in|con|senza)\\b)|^(?:il |la |l )?${client}(?= (?:con|messo) ))(?: che)?\\b`,
);

/** "Cliente per cliente", "di ogni cliente", "a testa". */
const each = new RegExp(
  `\\b(?:(?:(?:divis|suddivis|distint|separat)\\w+ )?(?:${client} (?:per|x) ${client}|(?:(?:per|di|a|da|su|tra|fra) )?(?:ogni|ciascun\\w*|singol\\w+) (?:singol\\w+ )?${client}|per ${client})|a testa|un[oa] (?:per|a) un[oa]|(?:per )?(?:ciascuno|ognuno|ciascuna|ognuna))\\b`,
);

/** "Di tutti i clienti", "dei miei quattro clienti", "di tutti e quattro", "situazione clienti". */
const all = new RegExp(
  `\\b(?:${ofThem}|(?:(?:di|per|a|da) )?tutt[ie] (?:(?:i|gli|le) )?(?:${ours} )*${client}|(?:(?:dei|i|gli|le|delle|per i|tra i|fra i|ai) )?${ours}(?: ${ours})* ${client}|(?<=(?:scadenze|situazione|riepilogo|panoramica|quadro|punto|messi|vanno|stanno) (?:\\w+ )?)clienti)\\b`,
);

/** "Chi ha fatture da registrare", "chi spende di piu". */
const who =
  /\b(?:chi|qualcuno|nessuno) (?:(?:di|tra|fra) (?:loro|questi|quelli) )?(?:(?:e )?che )?(?=(?:non )?(?:ne )?(?:(?:ha|hanno) (?!(?:gia |ancora |mai )*(?:pagat|saldat|dat|mandat|inviat|spedit|modificat))|(?:fattur|spend|compr|acquist|vend|incass|guadagn|perd|lavor|vers)\w*|(?:e )?(?:a |in )(?:debito|credito|perdita|regola|pari|posto)|(?:e |sono )?(?:andat|cresciut|calat|aumentat|diminuit)\w))/;

const ofTaxes =
  /\b(?:iva|f24|tass|impost|acconto|contribut|inps|inail|ritenut|imu|tari|lipe|irpef|ires|irap|erario|tribut|fornitor|bollett|affitt|xfornitore)/;
/** "Quali clienti non hanno pagato": customers, who pay their invoices. */
const ofCustomers = new RegExp(
  `(?:${client}|\\bchi)(?: che)?(?: non)?(?: mi| ci| gli| le)?(?: ancora)? (?:dev\\w+|pag\\w+|(?:ha|hanno|sono|e)(?: gia| ancora| mai)* (?:pagat|saldat|in ritardo)\\w*)`,
);
const mentionsUs = /\b(?:mi|ci|ho|abbiamo|devo|dobbiamo)\b/;

/** Takes the clients out of a text, so that neither "cliente" is taken for a customer nor "chi" for one. */
export function readClients(text: string): { clients?: AskedClients; rest: string } {
  if (ofCustomers.test(text) && !ofTaxes.test(text)) return { rest: text };
  const forms = [
    ["which", which],
    ["each", each],
    ["all", all],
    ["which", mentionsUs.test(text) ? undefined : who],
    ["which", ofTaxes.test(text) && !mentionsUs.test(text) ? /\bchi\b/ : undefined],
  ] as const;
  const found = forms.find(([, form]) => form?.test(text));
  if (!found) return { rest: text };
  const rest = text.replace(found[1]!, ` ${clientMark} `).replace(new RegExp(`\\b${ofThem}`), " ");
  return { clients: found[0], rest: rest.replace(/ +/g, " ").trim() };
}

/** "Chi non ha ancora fatturato questo mese?" */
const hasDoneNothing = new RegExp(
  `${clientMark} non (?:ha|hanno) (?:ancora |mai )*(?:fatturat|vendut|emess|fatto (?:\\w+ )?fattur|(incassat)\\w(?= niente| nulla| x|$))`,
);

/** What a topic is where a firm asks it of its clients. */
export function firmTopicOf(text: string, topic: string | undefined, isOfSeveral: boolean): string | undefined {
  const idle = hasDoneNothing.exec(text);
  if (idle) return idle[1] ? "collected" : "sales";
  // "Chi ha saltato un F24?" asks who, not what it costs.
  if (topic === "late-tax" && isOfSeveral && new RegExp(`${clientMark}(?: non)? (?:ha|hanno)\\b`).test(text))
    return "f24";
  // Its own clients a firm reminds of documents.
  const isReminder = topic === "reminder" || topic === "pec/Inviare un sollecito di pagamento";
  if (
    isReminder &&
    new RegExp(`\\b(?:a|per) ${clientMark}\\b`).test(text) &&
    !/\b(?:xcliente|client|fattur|pag)/.test(text)
  )
    return "request-reminder";
  // "Devo chiamare Beta?"
  if (topic === "to-collect" && new RegExp(`\\b(?:chiam|sent|telefon|contatt)\\w+ (?:a )?${clientMark}`).test(text))
    return "requests";
  // Which of them sells most, not who buys most from each.
  if (topic === "ranking" && isOfSeveral && !/\b(?:client|fornitor)/.test(text)) {
    return /\b(?:guadagn|util|margin|perd|spes|spend)/.test(text) ? "result" : dealingOf(text);
  }
  // "L'osteria quanto compra al mese?"
  if (topic === "sales" && new RegExp(`\\b${clientMark} (?:\\w+ )*compra\\b`).test(text)) return "purchases";
  // "Qualcuno e in ritardo coi pagamenti?" is asked of them, not of their customers.
  if (topic === "to-collect" && /\b(?:qualcuno|nessuno) e (?:ancora )?(?:in ritardo|indietro)\b/.test(text))
    return "due";
  // What a firm has to keep in mind for them is what the tax office wants, not their invoices.
  return topic === "due" && /\bscadenz/.test(text) && !/\b(?:pag|fattur)/.test(text) ? "deadlines" : topic;
}

/** "Come sono messi i miei clienti", "riepilogo di tutti i clienti", when the clients have their mark. */
export function asksHowTheyDo(text: string): boolean {
  return howTheyDo.test(text);
}

const howTheyDo = new RegExp(
  `^(?=.*\\b${clientMark}\\b.*)(?=.*\\b(?:situazione|riepilogo|panoramica|quadro|punto|messi|vanno|stanno)\\b)(?:(?:situazione|riepilogo|panoramica|quadro|punto|come|fammi|dammi|mi|fai|il|un|una|la|di|dei|sui|su|generale|sono|stanno|vanno|messi|xtempo|${clientMark}) ?)+$`,
);
