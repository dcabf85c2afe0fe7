import { saysDealing, saysSide } from "./dealings";
import type { Reading } from "./reading";
import {
  details,
  isOnlyCase,
  isTopical,
  ofAnyone,
  ofBoth,
  ofHim,
  ofOthers,
  ofPayingCode,
  ofReminder,
  ofWhichMonth,
  oneOfThose,
} from "./references";
import { ofTaxes } from "./taxes";
import { isRule } from "./thread/matter";
import { plainText, withoutGreeting } from "./words";

// Whether a question begins anew: whoever says all that it needs goes on from nothing that was said before.

interface Said {
  own: Reading;
  /** As it was asked, in small letters. */
  asked: string;
  /** With marks for names, times and numbers. */
  marked: string;
  isNamed: boolean;
  /** "Gatti ha saldato?" says whom, and what it asks of him. */
  isOfNamed: boolean;
}

export function beginsAnew(own: Reading, before: Reading): boolean {
  const isNamed = own.parties.length + own.companies.length + own.accounts.length + own.documents.length > 0;
  const marked = own.plain.replace(/^(?:ma|pero)\b ?/, "");
  const isOfNamed = isNamed && (saysDealing(marked) || details.has(own.topic ?? ""));
  const said = { own, asked: plainText(withoutGreeting(own.text)), marked, isNamed, isOfNamed };
  if (own.time && own.parties.length > 0 && ofDatedInvoice.test(marked)) return true;
  // "Ma il computer lo posso scaricare?" after other costs
  if (marked !== own.plain && own.topic && own.topic === before.topic && isRule(own.topic)) return false;
  // "In tutto quanto devo tirare fuori entro fine mese?" after the bills
  if (own.dueTime && !before.dueTime && before.accounts.length > 0 && ofAllDue.test(said.asked)) return true;
  // "Il cliente piu grosso chi e stato?" after the sales of a year
  if (!own.time && before.time && own.topic === "ranking" && /\bchi (?:e|era) stat\w$/.test(marked)) return false;
  // "L'F24 risulta versato?" after some VAT
  if (!own.time && ofThatTax.test(marked) && ofTaxes.has(before.topic ?? "")) return false;
  return (
    !goesOn(said) && !isTooShort(said) && !isVague(said) && !leavesOutWho(said) && !leansBack(said) && saysWhat(said)
  );
}

/** "Quella di ieri al Condominio Verdi e partita?" */
const ofDatedInvoice = /^quella .*\b(?:partit|arrivat|consegnat|inviat|mandat|pagat|incassat)a\b/;

const ofAllDue = /\b(?:in tutto|in totale)\b.*\b(?:devo|dobbiamo)\b/;

const ofThatTax = /^(?:l f24|l acconto|il (?:saldo|versamento)|i versamenti)\b/;

/** "E il mese prima?", "invece Bianchi?", "e il resto?", but not "ma la marca da bollo ci va sulle mie fatture?" */
function goesOn({ own, asked }: Said): boolean {
  return (
    joined.test(asked) ||
    (!own.time?.comparedWith && ofOthers.test(asked.replace(ofNext, ""))) ||
    isOnlyCase.test(asked)
  );
}

/** "La prossima scadenza", "la prossima volta" are none that follow on another. */
const ofNext = /\b(?:il|la) prossim\w \w+/;

const joined =
  /^(?:rispetto|e(?! (?:vero|entrat|arrivat|tutto|andat\w (?:meglio|peggio) \w+ \w+ o ))|ed|anche|nemmeno|neanche|neppure|allora|dunque|poi|solo|no|si|altr\w|togli|tolt\w|compres\w|(?:sud)?divis\w|a (?:che|quale) fattura|(?:piu|meno|meglio|peggio) (?:o \w+ )?(?:d\w+|che))\b|\b(?:invece(?! (?:di|dell\w*)\b)|quindi|si tratta|quali (?:fatture|bollette)(?: (?:sono|e))?$|ci sono altri mesi|(?:metter|pagar)ci|de(?:i|lle) sol[ie]|devo fare la nota|(?:il|del) resto)\b|\b(?:sono|e) dentro$|\b(?:il|la) prossim[oa]$/;

/** "Quanto ho pagato?", "il telefono?" and "vendite?" are asked of what was spoken of, "fatture scartate" is not. */
function isTooShort({ own, asked, marked, isNamed, isOfNamed }: Said): boolean {
  const words = asked.split(" ");
  const isTitle = words.length > 1 && !ofFewWords.test(asked) && (isTopical(words[0]!) || ofTitle.test(asked));
  const isOnlyName = own.parties.length > 0 && marked.split(" ").length < 4;
  const isBrief = words.length < 5 && !isTitle && !ofOwnThing.test(asked) && (!own.time || isNamed);
  return (isBrief || isOnlyName) && !isOfNamed;
}

const ofTitle = /^(?:nostr|ultim|fattur|document|scadenz|prossim|client|fornitor|incass|pagament|spes|cost)/;

const ofFewWords =
  /\b(?:quant\w|quando|che|chi|come|cosa|dove|qual\w*|devo|ho|ha|hanno|deve|abbiamo|posso|puo|va|vanno|e|sono|era|erano|c|mi|totale|codice|anno|data|senza|meno|piu|rischia|scadono)\b/;

/** "Chi mi deve pagare?", "devo fare il 770?", "il mio mese migliore", "quanti clienti ho", "ci sono fatture scartate" */
const ofOwnThing =
  /^totale da \w|^dove (?:sono|vedo|trovo) (?:il|lo|la|l|i|gli|le) \w{4,}|^chi (?:e che )?(?:mi deve|deve (?:ancora )?pagar[mc]i|devo pagare)\b|^(?:devo|posso|mi|ho|abbiamo) \w+ (?:il|lo|la|l|i|gli|le|un|una|uno) \w{3,}|\bmi(?:o|a|ei|e) \w|^quant\w \w+ (?:ho|abbiamo|seguo)$|^(?:ci sono|ho|abbiamo) (?:dei |delle )?(?:client|fornitor|fattur|document|scaden|bozz)/;

/** What isn't understood by itself may be with the question before it, unless it speaks of something of its own. */
function isVague({ own: { topic, asks, isDoubtful, documents, companies, parties }, marked }: Said): boolean {
  // "L'osteria quanto credito ha?" after the VAT of another client
  if (companies.length > 0 && topic !== "vat" && /\bcredito\b/.test(marked)) return true;
  // "Gatti un acconto me lo aveva dato, no?"
  if (!topic && parties.length > 0 && documents.length === 0 && asks === "data") return true;
  return (!topic || isDoubtful === true) && documents.length === 0 && marked.split(" ").filter(isTopical).length < 2;
}

/** "Di solito paga puntuale?", "se ritarda posso chiedere gli interessi?", "preparami un sollecito" */
function leavesOutWho({ own, asked, marked, isNamed }: Said): boolean {
  if (isNamed || own.clients || ofAnyone.test(asked) || ofSomeone.test(asked)) return false;
  const him = ofHim.exec(marked);
  const isOfHim = him && !ofNobody.test(marked) && !thing.test(marked.slice(0, him.index));
  return details.has(own.topic ?? "") || Boolean(isOfHim) || ifSomebody.test(marked) || ofReminder.test(marked);
}

const ofSomeone = /\b(?:clienti|qualcuno|nessuno|a chi (?:devo|dobbiamo))\b/;

/** "Fattura di un fornitore arrivata tardi", "mi deve arrivare un bonifico?" */
const ofNobody = /^fattura\b|\bdeve (?:arriv|entr)are/;

/** "Se ritarda", "se versano lunedi", but not "se un cliente ritarda" */
const ifSomebody = /^se (?:(?:non|mi|ci|lo|la|le|gli) )*(?!un|faccia|pagano tutti)\w+(?:a|e|ano|ono)\b/;

/** Whether something stands for what isn't named in the question itself. */
function leansBack({ asked, marked }: Said): boolean {
  // "Sull'ultima c'e?" after the stamp duty
  if (/^(?:su\w*|nel\w*|in) .*\bc e$/.test(asked)) return true;
  const isOneOfThose = oneOfThose.test(asked) && !ofNamedOne.test(marked);
  if (isOneOfThose || ofBoth.test(asked) || ofWhichMonth.test(asked) || ofPayingCode(asked)) return true;
  const isPerson = [...marked.matchAll(forPerson)].some(
    ({ index }) => !named.test(marked) && !person.test(marked.slice(0, index)),
  );
  const isThing = [...marked.matchAll(forThing)].some(({ index }) => {
    const [, noun] = saidAfter.exec(marked.slice(index)) ?? [];
    return !thing.test(marked.slice(0, index)) && !(noun && isTopical(noun));
  });
  return pointed.test(marked) || isPerson || isThing;
}

/** "La fattura piu alta di ottobre", "la fattura piu vecchia non pagata" */
const ofNamedOne = /\b(?:fattura|bolletta)\b.*(?:\bxtempo|\bnon pagata|\bdevo\b)/;

/** "Quella cifra", "questi", but not "quello che ho incassato" and "questa settimana" */
const pointed =
  /\b(?:quel|quei|quell[aeio](?! (?:d|che\b))|quest[aeio](?! (?:mes|ann|settiman|trimestr|volt|xtempo))|esse)\b/;

/** "Quanto gli devo?", "con loro", and who may be meant by it */
const forPerson =
  /\b(?:loro|lui|lei|gli(?= (?:ho|abbiamo|dev|dobb|manc|rest|scriv|chied|facc)\w*)|(?!parl)\w+(?:r|ndo)gli|(?:da|di|scrive|manda|chiede)rle|(?:chiama|richiama|sollecita|contatta|avvisa|senti)rl[oaie])\b/g;
const named = /\bx(?:cliente|fornitore|azienda)\b/;
const person = /\b(?:un|una|uno) \w|\b(?:client|fornitor|signor|commercialist)/;

/** "La pago", "ne ho altre", "quella di ottobre", and what may be meant by it: "la marca da bollo la devo mettere?" */
const forThing =
  /\b(?:quell[ae](?= d| che)|ne(?= (?!va|vanno|e andat)\w)|li(?= \w)|(?:lo|la|le)(?= (?!xtempo)(?:\w+(?:o|mo)|devi|puoi|posso|si|fa|ha|hai|hanno)\b)|l(?= (?:ho|ha|hai|hanno|abbiamo)\b)|glie\w+|(?!parl|(?:da|di|scrive|manda|chiede)rle|(?:chiama|richiama|sollecita|contatta|avvisa|senti)rl)\w+(?:r|ndo)(?:la|lo|li|le|ne))\b/g;
const thing =
  /\b(?:iva|f24|tasse|inps|lipe|bollo)\b|\bx(?:fornitore|numero|tempo)\b|\b(?:il|lo|la|l|i|gli|le|un|uno|una|d\w*l+[aeo]?|d[ae]i|al\w*|sul\w*|co[nil]|di|in|mi[aeo]i?) (?!per\b|ho\b|abbiamo\b|devo\b|posso\b)\w{2,}|^(?:client|fornitor|fattur|bollett|commercialist)/;
/** "La carico la ricevuta", "le vedo le fatture" */
const saidAfter = /^\w+ \w+ (?:\w+ ){0,2}(?:il|lo|la|l|i|gli|le|un|una|uno) (\w{3,})/;

function saysWhat({ own, asked, marked, isNamed }: Said): boolean {
  if (own.accounts.length + own.documents.length > 0 || ofItself.test(marked) || ofMine.test(asked)) return true;
  const isTold = isNamed || own.time !== undefined;
  if (isTold && (own.each || ofTaxes.has(own.topic ?? "") || saysDealing(marked))) return true;
  return (isNamed || !ofStanding.test(marked)) && (saysSide(marked) || marked.split(" ").some(isTopical));
}

const ofMine = /\bmi(?:o|a|ei|e) \w/;

/** "Scadenze della settimana prossima", "com'e andato ottobre?", "quanto manca a 85.000?" */
const ofItself =
  /\b(?:da|devo) fare\b|\bscadenz[ae] \w|\bqualcosa di urgent|\w \bscadenze\b|\bscad\w+\b.*\bxtempo|\bxtempo\b.*\b(?:scad\w+|andat\w|xtempo)|\b(?:andat\w|vers(?:o|iamo))\b.*\bxtempo|\bmanca\w* .*xsomma/;

/** "Siamo in pari?", "entro quando va mandata?", but not "chi e in ritardo?" */
const ofStanding =
  /^(?:(?:entro |da )?(?:quando|come|dove|cosa) )?(?:va|vanno) \w+t[aeio]\b|(?<!\b(?:chi|client\w+|fattur\w+|document\w+)\b.*)\b(?:in pari|in ritardo|indietro|puntual\w+|a posto|in regola|aspetto|ci mett\w+|mi serv\w+$|l ultima volta)\b(?!.*\b(?:pagar[mc]i|client\w+|fornitor\w+|incassi|una fattura)\b)/;
