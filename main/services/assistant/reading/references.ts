import type { Reading } from "./reading";
import { marks, meaningOf } from "./words";

// By which words a question refers to what was spoken of before it.

export const connective =
  /^(?:(?:rispetto|e|ed|ma|invece|anche|nemmeno|neanche|neppure|allora|quindi|dunque|poi|solo|no|si)\b ?)+/;
const refersBack =
  /\b(?:quest[aeio]|quell[aeio]|quei|quel|cui|esse|loro|ne)\b(?! (?:mes|ann|settiman|trimestr|volt|xtempo))|\b(?:era|erano|si tratta|(?:sono|e) dentro)$/;
/** How somebody stands, which is asked for today. */
export const ofStanding =
  /\b(?:in regola|a posto|in pari|(?:e|sono|sta|stanno|siamo) mess[oaie](?! (?:peggio|male|meglio)))\b/;
/** "Oltre alla bolletta di novembre", "tutto tranne l'ultima": what is asked is on the others. */
export const besidesDocument =
  /\b(?:oltre (?:a|al|alla|all|alle|ai)|tranne|eccetto|esclus\w|escludendo|a parte|senza contare)(?: (?:la|l|le))? (?:fattur|bollett|ultim|prima\b|xnumero|xtempo)/;
/** "Mi deve di piu Rossi o Bianchi?" */
export const ofOneOrOther = /\bpiu\b.* o (?:\w+ )?x(?:cliente|fornitore)\b/;
/** "Quanto gli devo?", "cosa ci ho comprato?", "quanto compra da me?" */
export const ofHim =
  /\b(?:gli|le) (?:ho|hai|abbiamo|dev\w+|dobbiamo|(?:manca|resta) da)\b|^(?:e |ma |quindi )?(?:(?:quanto|quando|cosa|come|di solito|da quant\w*(?: tempo)?(?: e)? che|mi|ci|non|quante volte) )*(?:(?:ha|aveva) (?:gia |mai )?(?:saltato|fatto|dato|portato|speso|comprato|pagato|ordinato|fatturato|incassato)|deve|paga|pagava|compra|spende|ordina|fattura|vende|porta)\b|\b(?:lui|lei|loro)\b|\b(?:ha|hanno) (?:anche )?altr\w\b|\b(?:sollecit|ricord|scriv|chiam|pag)ar(?:lo|la|li|gli|le)\b|\b(?:scrivi|manda)(?:gli|le)\b|\b(?:il suo|la sua)\b|\bci (?:ho|abbiamo) (?:compr|spes|fattur|vend|lavor)|\b(?:mi|ci) ha (?:gia )?(?:fatt|fatturat|mandat|emess)\w\b/;
/** "La pago", "l'hanno versata", "come glieli mando", but not "lo studio". */
export const pronoun =
  /\b(?:(?:la|li|le|gli|lo(?! s[^aeiou]| z)) \w+o|(?:la|lo|li|le) (?:devi|puoi|posso|si|ha|hai)|l (?:ho|ha|hai|hanno|abbiamo)|glie\w+)\b|\w(?:r|ndo)(?:la|lo|li|le|gli)(?<!\bparl[oi])\b/;
/** Where the thing itself is put in, nothing else stands for it. */
export const object =
  /\b(?:(?:la|lo|li|le|gli) (?=\w+(?:o|mo)\b)|l (?=(?:ho|ha|hai|hanno|abbiamo)\b)|glie(?:la|lo|li|le) )/g;
/** What is asked of somebody who was named: "in quanti giorni paga?" */
export const details = new Set(["payment-days", "party-data"]);
/** "Ha superato il limite?", but not "chi ha superato il limite?" A firm says "siamo" of its client. */
export const ofThird =
  /\b(?:ha|hanno|sta|stanno|puo|ce la fa|resta|rimane|rientra|sfora|esce|siamo|abbiamo|dobbiamo|deve|devono|paga|pagano|versa|versano|supera|(?:gli|le) (?:manc|rest|riman|serv|tocc|spett|convien|verr|vien)\w+)\b/;
export const ofAnyone =
  /\b(?:(?<!\b(?:da|a|di|per|con) )chi|(?:qual[ei]|tutt[ei]|altr[ei])\b.*\b(?:client\w+|aziend\w+))\b/;
/** "E le altre?", "in tutto quanto mi devono?" */
export const ofOthers =
  /^(?:e |ma )?(?:per |entro quando |quando )?(?:tutt[ei] )?(?:(?:le|gli|i|l) altr[aeio](?! volt)|il resto)\b|\bil resto$|\bquell[ei] (?:di )?(?:prima|precedenti)$|\baltr[ei]\b(?! (?:client|aziend|fornitor|mes|volt|ann|giorn))|\bin generale\b|\b(?:il|la) prossim[oa]\b(?! (?:mes|ann|trimestr|settiman))/;
export const ofOtherPeople =
  /^(?:e |ma )?(?:(?:per|di|a|da|con) )?(?:tutti )?(?:d|a|da)?gli altri\b(?! (?:mes|trimestr|ann|giorn|document))|\b(?:chi|qualcun|nessun) altr[oa]\b/;
/** "E di tutti?" after one client of the firm */
export const ofThemAll = /^(?:e |ma )?(?:(?:di|per|a|da|con|tra) )?tutti(?: (?:quanti|loro))?$/;
/** "Totale?" after several clients, one after the other */
export const inAll = /^(?:e |ma )?(?:quant\w )?(?:(?:in tutto|(?:in |il )?totale|(?:tutti )?insieme)\b ?)+$/;
/** "E gli altri mesi?" */
export const ofOtherMonths = /\baltri (?:mesi|trimestri)\b/;
export const ofAll =
  /\b(?:in tutto|in totale|complessivamente)\b.*\b(?:devono|pagano|hanno|(?<!(?:gli|le) )(?:devo|dobbiamo)|(?:sono|siamo) (?:indietro|in ritardo))\b|\b(?:devono|pagano|hanno)\b.*\b(?:in tutto|in totale|tutti)\b|\b(?:i|ai|dei|dai|coi) (?:clienti|fornitori)\b|^(?:e |ma )?(?:clienti|fornitori|(?:in (?:tutto|totale) )?d?a tutti)$/;
/** "In totale cosa devo ancora prendere?" is about more than the month or the invoice before it. */
export const ofWhole = /\bin (?:tutto|totale)\b(?!.*\b(?:serv|occorr)(?:e|ono)\b)/;
export const leavesOut =
  /\b(?:tolt[aoie]|togli|escludi|leva|tolgo|togliendo|togliamo|esclus[aoie]|escludendo|tranne|a parte|eccetto|fuorche|senza|non (?:contando|considerando)|ma non|(?<=\btutt[ie] (?:\w+ ){0,2})meno)\b/;
/** "Tolto l'affitto?", "senza contare il gasolio": what it is. */
export const thingLeftOut = new RegExp(
  `${leavesOut.source}(?: contare| considerare)? (?:(?:il|lo|la|l|i|gli|le) )?(?!iva\\b|fattur|scadut|arretrat|pag|incass|\\w+[aei]re\\b)([a-z]{3,})`,
);
/** Whether it is about what is spent. */
export const ofSpending = /\b(?:spes|spend|cost|uscit|acquist)/;
export const compares = /^(?:e |ma )?(?:rispetto|in confronto|confronto)\b/;
/** "Piu o meno dell'affitto?", "e rispetto a Rossi?" */
export const againstOther =
  /\b(?:piu|meno|meglio|peggio) (?:di|del|dell|dello|della|dei|degli|delle|che)\b|\b(?:rispetto|confronto) (?:a|al|all|allo|alla|ai|agli|alle)\b/;
/** "Mi costano di piu le stoffe o la luce?" */
export const ofEither = new RegExp(`${againstOther.source}|\\b(?:piu|meno)\\b.* o (?!(?:di )?(?:piu|meno|no)\\b)`);
/** "Di solito ritarda cosi?", "lo fa spesso?", "e normale?": how somebody does it as a rule. */
export const ofHabit =
  /\b(?:di solito|sempre cosi|spesso|normal[ei]|abitu\w+|altre volte)\b|\bsempre\b.*\b(?:ritard\w*|tardi|puntual\w*)\b|\britard\w*\b.*\bsempre\b/;
/** "Prepara un sollecito", of what was spoken of. */
export const ofReminder =
  /\b(?:sollecit\w+|come (?:gli|l[aeo]|glielo) (?:scriv|dic|chied|avvis)\w+|(?:gli|le|glielo) ricord\w+|scrivi(?:mi|me|ce|gli|le)\w*|(?:gli|le) scriv\w+$|due righe|promemoria|(?:una|un) (?:e-?mail|mail|messaggio))\b/;
/** One of these words; "…" stands for any ending. */
function wordsLike(words: string): RegExp {
  return new RegExp(`^(?:${words.trim().split(/\s+/).join("|").replaceAll("…", "\\w*")})$`);
}

/** What alone says no topic: when, how much, whether it is done. */
const withoutTopic = wordsLike(`
   soprattutto stess… periodo mandar… inviar… entro cui coi col si quando quant… perche come com mai chi quale quali dove cosa che tempo giorni mese mesi due entramb…
   mess… ferm… posto meglio peggio miglior… peggior… maggior… prim… dopo piu meno alt… bass… piccol… car… grand… gross… vecchi… medi… sopra sotto
   oltre import… somm… finora aspett… urgent… solo soltanto solamente insieme differenza dammi dimmi fammi mostrami intendo dico tanto tanta poco saranno sarebbe viene vengono non normale sia dato ultim… volta sue suoi sua suo sicuro vero gia adesso prossim… total… elenc… mostr… vedere dettagl… altr… tutt… singol… client… fornitor… attiv… passiv…
   scad… ritard… arretrat… pag… da danno incass… sald… vers… manca resta rest… rimast… riman… avanz… qualcosa costa costo
   costano deve devo dov… inviat… mandat… mando mandi mandiamo partit… ricevut… consegnat… registrat… apert…
   pesa… cosi stavolta rispetto cambiat… erano stat… rata
   riguard… bast… registro registriamo metto mettiamo segno segniamo
   succed… capit… ugual… termin… registra lui lei recent… second… terz… chiam… telefon… contatt… arriv… scartat… annull… stamp… correg… modific… invial… mandal… rifa… andat… andav… va vanno anch… glie… fare faccio fa fanno
`);
export const ofThose =
  /\b(?:ne|glie\w+|cui|quell[eio]|di quest[eio]|quest[ei]|tutt\w|li|le(?! dev)|quant[ie]|quali|^(?:pagat|incassat|saldat)e)\b/;
/** "Di che fatture si tratta?" */
export const whichInvoices =
  /^(?:e |ma )?(?:(?:di|su|in|con) )?(?:quante|quale|quali|che) (?:fattur|bollett|document)\w+(?: (?:e|era|sono|erano)\b|$)|\b(?:qual[ei]|che) (?:fattur|bollett|document)\w+ (?:si tratta|(?:stiamo )?parl\w+|sono$)/;
/** "Merce quanta?", "di IVA quanto?" */
export const howMuch = /^(?:di )?\w+ quant\w$/;
/** "Quale dei due è andato meglio?" */
export const ofBoth =
  /\b(?:ne(?:i|lle) due mesi$|(?:(?:dei|delle|nei|nelle|tra|fra|tutt[ei] e)(?: i| le)?|i|le) due(?! (?:mes|ann|trimestr|settiman))|entramb[ie]|insieme|in quale(?! (?:mes|trimestr|ann)))\b|^(?:e |ma )?(?:la |che )?differenza$|^(?:e |ma )?(?:chi|qual(?:e|i)?) (?:(?:e|era|(?:mi )?costa|pesa) )?(?:di )?(?:piu|meno)$/;
/** "La piu vecchia da quando e ferma?", "qual e il piu urgente?", "se ne pago una sola quale?" */
export const oneOfThose =
  /^(?:(?:e|ma|qual|quale|invece) )*(?:la|il|quell[ao])(?: (?:(?:fattura|bolletta)(?: \w+)?|spesa|uscita|voce|acquisto|vendita|incasso|pagamento))? (?:piu|meno|prim[ao]|ultim[ao])\b|\bne\b.*\bsol[ao]\b/;
/** "E se e un ufficio?", "e per un condominio?" */
export const supposes =
  /^(?:(?:e|ma|invece|anche|nemmeno|neanche|neppure) )*(?:se|per|con|in|a|senza)\b(?! (?:quant|qual|che\b|chi\b|cosa|quando))/;
/** "Se poi riporta la merce?" asks nothing by itself. */
export const isOnlyCase =
  /^(?:ma )?se\b(?!.*\b(?:che|cosa|come|chi|qual\w*|quant\w*|quando|dev\w+|dobbiamo|poss\w+|puo|serve|va|vale|convien\w+|iva|scaric\w+|detra\w+|deduc\w+)\b)/;
export const interrogative = /\b(?:(?:entro|da|a|di|per|con) )?(?:quando|quant\w*|chi|qual\w*)\b/;

/** "In che mese ho speso di piu?" after the petrol */
export const ofWhichMonth = /^(?:in )?(?:che|qual[ei]) mes[ei]\b/;

/** "Con che codice si paga?" says nothing of what. */
const ofPaying = /^(?:codic[ei]|numero|tribut[oi]|f24|pag\w+|vers\w+|mett\w+)$/;

export function ofPayingCode(said: string): boolean {
  return (
    /\bcodic[ei]\b|\bnumero\b.*\bf24\b/.test(said) &&
    said.split(" ").every((word) => ofPaying.test(word) || !isTopical(word))
  );
}

export function refers(said: string): boolean {
  return refersBack.test(said) || ofHim.test(said) || pronoun.test(said);
}

/** Whether no word means anything by itself. */
export function saysNothingElse(plain: string): boolean {
  return plain.split(" ").every((word) => marks.test(word) || !meaningOf(word) || word === "solo");
}

/** "E Bianchi?", "e a settembre?" say nothing but whom or when. */
export function namesOnlyOther(plain: string): boolean {
  const asksItself = /\b(?:qual[ei]?|cosa|c|ho|ha|hanno|abbiamo|sono|siamo)\b/;
  return plain.split(" ").some((word) => marks.test(word)) && saysNothingElse(plain) && !asksItself.test(plain);
}

/** Whether it says itself what it is about. Whom or what an unknown word names is no topic. */
export function hasOwnTopic({ plain, unknown }: Pick<Reading, "plain" | "unknown">): boolean {
  const words = plain.replace(connective, "").trim().split(" ");
  return words.some((word) => isTopical(word) && !(unknown.includes(word) && !isKnown(word)));
}

export function isTopical(word: string): boolean {
  const meaning = meaningOf(word);
  return (
    word.length > 2 &&
    meaning !== undefined &&
    meaning !== "=consumo" &&
    !marks.test(word) &&
    !withoutTopic.test(word) &&
    (isKnown(word) || !/^\d/.test(word))
  );
}

/** "E di camicie?" after the cloth */
export function namesThing(plain: string): boolean {
  const things = [...plain.matchAll(/\b(?:di|in|per|con) (?=([a-z]{4,})\b)/g)].map(([, thing]) => thing!);
  return things.some((thing) => isTopical(thing) && !isKnown(thing) && !/^(?:solito|media)$/.test(thing));
}

function isKnown(word: string): boolean {
  return meaningOf(word)?.startsWith("=") === true;
}
