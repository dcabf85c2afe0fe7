import { topicOf } from "../catalogue/catalogue";
import { type Dealing, dealingOf, isDealing, saysDealing } from "./dealings";
import { joined } from "./periods";
import type { Reading } from "./reading";
import { ofSameTax } from "./taxes";
import { marks, meaningOf, plainText } from "./words";

// What a question takes from the one before it. It is read twice: as it stands, and with what was spoken of put in, as
// whoever hears it does: "come la pago?" after VAT is "come pago l'IVA?".

const connective = /^(?:(?:rispetto|e|ed|ma|invece|anche|allora|quindi|dunque|poi|solo|no|si)\b ?)+/;
const refersBack = /\b(?:quest[aeio]|quell[aeio]|cui|esse|loro|ne)\b(?! (?:mes|ann|settiman|trimestr|volt|xtempo))/;
/** "Quanto gli devo?", "cosa ci ho comprato?" */
const ofHim =
  /\b(?:gli|le) (?:ho|hai|abbiamo|devo|dobbiamo)\b|\b(?:lui|lei)\b|\b(?:sollecit|ricord|scriv|chiam|pag)ar(?:lo|la|li|gli|le)\b|\b(?:scrivi|manda)(?:gli|le)\b|\b(?:il suo|la sua)\b|\bci (?:ho|abbiamo) (?:compr|spes|fattur|vend|lavor)/;
/** "La pago", "l'hanno versata", "come glieli mando", but not "lo studio". */
const pronoun =
  /\b(?:(?:la|li|le|gli|lo(?! s[^aeiou]| z)) \w+o|(?:la|lo|li|le) (?:devi|puoi|posso|si|ha|hai)|l (?:ho|ha|hai|hanno|abbiamo)|glie\w+)\b|\w(?:r|ndo)(?:la|lo|li|le|gli)$/;
/** What is asked of somebody who was named: "in quanti giorni paga?" */
const details = new Set(["payment-days", "party-data"]);
/** "Ha superato il limite?", but not "chi ha superato il limite?" */
const ofThird = /\b(?:ha|hanno|deve|devono|paga|pagano|versa|versano|supera)\b/;
const ofAnyone = /\b(?:chi|(?:qual[ei]|tutt[ei]|altr[ei])\b.*\b(?:client\w+|aziend\w+))\b/;
/** "E le altre?", "in tutto quanto mi devono?" */
const ofOthers =
  /^(?:e |ma )?(?:per |entro quando |quando )?(?:tutt[ei] )?(?:(?:le|gli|i|l) altr[aeio]|il resto)\b|\b(?:il|la) prossim[oa]$/;
const ofAll =
  /\b(?:in tutto|in totale|complessivamente)\b.*\b(?:devono|pagano|hanno)\b|\b(?:devono|pagano|hanno)\b.*\b(?:in tutto|in totale|tutti)\b|\b(?:i|ai|dei|dai|coi) (?:clienti|fornitori)\b/;
const compares = /^(?:e |ma )?(?:rispetto|in confronto|confronto)\b/;
/** "Prepara un sollecito", of what was spoken of. */
const ofReminder = /\b(?:sollecit\w+|due righe|promemoria)\b/;
/** What alone says no topic: when, how much, whether it is done. */
const withoutTopic =
  /^(?:entro|cui|mess[oaie]|peggio|meglio|rest\w+|rifa\w+|andat\w|peggior\w+|miglior\w+|maggior\w+|posto|glie\w+|mand(?:o|i|iamo)|va|vanno|andav\w+|anch\w|quando|quant\w|perche|come|mai|chi|quali?|dove|cosa|che|scad\w+|pag\w+|dann?o|incass\w+|sald\w+|vers\w+|inviat\w+|mandat\w+|partit\w+|arrivat\w+|ricevut\w+|consegnat\w+|registrat\w+|apert\w+|scartat\w+|annull\w+|stamp\w+|correg\w+|modific\w+|invial\w|mandal\w|total\w+|prima|dopo|piu|meno|alt\w|grand\w|gross\w|vecchi\w|medi\w|sopra|sotto|oltre|sicuro|vero|gia|manca|resta|deve|devo|elenc\w+|mostr\w+|vedere|dettagl\w+|altr\w|tutt\w|singol\w+|client\w|fornitor\w|cost[ao]|costano|tempo|giorni|mes[ei]|due|adesso|fare|faccio|fa|si|dov\w+|entramb\w)$/;
const ofThose = /\b(?:ne|quell[ei]|quest[ei]|tutt\w|li|le|quant[ie])\b/;
/** "Quale dei due è andato meglio?" */
const ofBoth = /\b(?:(?:dei|delle|tra|fra|tutt[ei] e)(?: i| le)? due|entramb[ie])\b/;
const interrogative = /\b(?:(?:entro|da|a|di|per|con) )?(?:quando|quant\w*|chi|qual\w*|come|perche|dove|che|cosa)\b/;

/** Whether a question leaves out what it is about: "e il mese prima?", "quando la devo pagare?", "e Bianchi?". */
export function continues(plain: string): boolean {
  const said = plain.replace(connective, "").trim();
  const words = said.split(" ");
  return (
    connective.test(plain) ||
    refers(said) ||
    ofReminder.test(said) ||
    words.length <= 4 ||
    (words.length <= 10 && !words.some((word) => isKnown(word) && isTopical(word)))
  );
}

function refers(said: string): boolean {
  return refersBack.test(said) || ofHim.test(said) || pronoun.test(said);
}

/** Whether it says itself what it is about. Whom or what an unknown word names is no topic. */
export function hasOwnTopic({ plain, unknown }: Reading): boolean {
  const words = plain.replace(connective, "").trim().split(" ");
  return words.some((word) => isTopical(word) && !(unknown.includes(word) && !isKnown(word)));
}

function isTopical(word: string): boolean {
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

function isKnown(word: string): boolean {
  return meaningOf(word)?.startsWith("=") === true;
}

/** A question that goes on, with what the one before it tells. */
export function continued(own: Reading, previous: Reading, readAlone: (text: string) => Reading): Reading {
  const said = plainText(own.text);
  const isElliptic = !hasOwnTopic(own);
  const isReferring = refers(said) || ofReminder.test(said) || details.has(own.topic ?? "");
  const companies = own.companies.length > 0 || ofAnyone.test(said) ? own.companies : previous.companies;
  const ofTax = ofSameTax(own, previous, said);
  if (ofTax) return { ...ofTax, goesOnFrom: textUpTo(previous) };
  const isWhole = !isElliptic || (ofSide.test(own.plain) && saysDealing(own.plain));
  if (own.topic && isWhole && !isReferring && !connective.test(said)) {
    return ofThird.test(said) ? { ...own, companies } : own;
  }

  const before = ofOthers.test(said) ? widened(previous) : previous;
  // "Piu o meno di ottobre?"
  if (own.time?.comparedWith && (isElliptic || compares.test(said))) {
    const { preposition = own.time.preposition } = before.time ?? {};
    const [time, dueTime] = [own.time, own.dueTime].map((one) => one && { ...one, preposition });
    return { ...before, text: own.text, goesOnFrom: textUpTo(before), time, dueTime, each: undefined };
  }
  const whole = readAlone(`${own.text} ${subjectOf(before)}`);
  const topic = ofReminder.test(said)
    ? (whole.topic ?? own.topic)
    : isElliptic
      ? topicAfter(own, before, whole)
      : surer(own, whole);
  const isSame = topic === before.topic;
  const isShifted = !isSame && isElliptic && bothDealings(topic, before.topic);
  const goesOn = isSame || isShifted;
  const keepsNames =
    !namesSomething(own) && !ofAll.test(said) && !ofAnyone.test(said) && (goesOn || isElliptic || isReferring);
  return {
    ...own,
    goesOnFrom: textUpTo(before),
    topic,
    guesses: isSame ? before.guesses : whole.topic === topic ? whole.guesses : own.guesses,
    plain: isSame ? joinedText(before.plain, own.plain) : isShifted || whole.topic !== topic ? own.plain : whole.plain,
    asks: own.asks === "data" && isSame && !interrogative.test(said) ? before.asks : own.asks,
    companies,
    parties: keepsNames ? before.parties : own.parties,
    documents: keepsNames ? before.documents : own.documents,
    accounts: keepsNames ? before.accounts : own.accounts,
    unknown: keepsNames ? before.unknown : own.unknown,
    pick: own.pick ?? (goesOn ? before.pick : undefined),
    amount: own.amount ?? (goesOn ? before.amount : undefined),
    overdue: own.overdue ?? (goesOn ? before.overdue : undefined),
    vat: own.vat ?? (goesOn ? before.vat : undefined),
    each: own.each ?? (goesOn && !own.time ? (otherEnd(before.each, said) ?? before.each) : undefined),
    ...timeAfter(own, before, said),
    ...(isShifted ? ofDocuments(topic, own, before, said) : {}),
  };
}

/** After the best month "e il peggiore?" */
function otherEnd(each: Reading["each"], said: string): Reading["each"] {
  if (each !== "most" && each !== "least") return undefined;
  return /\b(?:peggior|meno|bass)/.test(said) ? "least" : /\b(?:miglior|piu|alt[oa]\b)/.test(said) ? "most" : undefined;
}

function textUpTo({ goesOnFrom, text }: Reading): string {
  return [goesOnFrom, text].filter(Boolean).join(" ");
}

/** The question anew, about the same. */
function joinedText(before: string, own: string): string {
  const about = interrogative.test(own) ? before.replace(new RegExp(interrogative, "g"), " ") : before;
  return `${about} ${own}`.replace(/ +/g, " ").trim();
}

/** "Quante ne ho incassate?" are those of that time, "e incassato?" is what came in then. */
function ofDocuments(topic: string | undefined, own: Reading, before: Reading, said: string): Partial<Reading> {
  const wasIssued = before.topic === "sales" || before.topic === "purchases";
  if (wasIssued && ofThose.test(said)) return { plain: `${own.plain} fatture`, by: "issue" };
  if (own.time) return { by: own.by };
  // What is still open is so today.
  return isOpen(topic) && !isOpen(before.topic) ? { time: undefined, dueTime: undefined } : { by: "due" };
}

/** What was spoken of, in a word or two. */
function subjectOf({ topic, plain }: Reading): string {
  return (topic && topicOf(topic).subject) || plain.split(" ").filter(isTopical).join(" ");
}

function bothDealings(one: string | undefined, other: string | undefined): boolean {
  return one !== undefined && isDealing(one) && other !== undefined && isDealing(other);
}

/** Of a question that says none itself. */
function topicAfter(own: Reading, { topic, pick }: Reading, whole: Reading): string | undefined {
  const isOther = whole.topic !== undefined && !isDealing(whole.topic) && whole.guesses[0]!.confidence > 0.7;
  if (topic === undefined || !isDealing(topic)) return isOther ? whole.topic : topic;
  if (isOther && whole.topic !== "ranking") return whole.topic;
  const isShifted = !pick && (saysDealing(own.plain) || ofSide.test(own.plain));
  return isShifted
    ? dealingOf(
        `${saysDealing(own.plain) ? "" : stateOf(topic)} ${ofSide.test(own.plain) ? "" : sideOf(topic)} ${own.plain}`.trim(),
      )
    : topic;
}

/** What is told by both counts more than what is said alone; invoices are spoken of in any question. */
function surer(one: Reading, other: Reading): string | undefined {
  const [first = 0, second = 0] = [one, other].map(({ guesses }) => guesses[0]?.confidence);
  return one.topic && (!other.topic || isDealing(other.topic) || first >= second) ? one.topic : other.topic;
}

function namesSomething({ parties, companies, documents, accounts, unknown }: Reading): boolean {
  return parties.length + companies.length + documents.length + accounts.length + unknown.length > 0;
}

/** Without what narrowed it down. */
function widened(before: Reading): Reading {
  return {
    ...before,
    overdue: undefined,
    pick: undefined,
    documents: [],
    time: undefined,
    dueTime: undefined,
    amount: undefined,
  };
}

function timeAfter(own: Reading, before: Reading, said: string): Pick<Reading, "time" | "dueTime" | "by"> {
  const first = ofBoth.test(said) ? before.before?.time : undefined;
  if (!own.time && first && before.time) {
    const period = joined([first.period, before.time.period]);
    return { time: { ...before.time, period }, dueTime: undefined, by: before.by };
  }
  if (!own.time) return { time: before.time, dueTime: before.dueTime, by: before.by };
  // "E a settembre?" after "IVA di ottobre" is that of September.
  const isOf = /^d[ei]l*[aeo]?$/.test(own.time.preposition);
  const preposition = (isOf ? undefined : before.time?.preposition) ?? own.time.preposition;
  return { time: { ...own.time, preposition }, dueTime: own.dueTime, by: before.by };
}

/** "E i fornitori?" */
const ofSide = /\b(?:client|fornitor)/;

function sideOf(topic: Dealing): string {
  return ["purchases", "paid", "to-pay", "due"].includes(topic) ? "fornitori" : "clienti";
}

function isOpen(topic: string | undefined): boolean {
  return ["to-collect", "to-pay", "open-items", "due"].includes(topic ?? "");
}

function stateOf(topic: Dealing): string {
  if (topic === "sales" || topic === "purchases") return "fatture";
  return topic === "collected" || topic === "paid" ? "saldato" : "da saldare";
}
