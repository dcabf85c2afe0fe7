import { topicOf } from "../../catalogue/catalogue";
import { clientMark } from "../clients";
import { type Dealing, dealingAfter, dealingOf, isDealing, saysDealing } from "../dealings";
import { isOfMonths } from "../periods";
import type { Reading } from "../reading";
import { hasOwnTopic, ofBoth, ofReminder, ofStanding, pronoun, saysNothingElse, whichInvoices } from "../references";
import { ofTaxes } from "../taxes";
import { plainText } from "../words";
import { awaited, bothDealings, isOpen, namesBefore, ofRest, ofSide, ofWhen, sendsIt, toBeSent } from "./matter";

// What a question that goes on asks for.

/** "E a febbraio?" after what a late payment costs is on the tax again, and so is what comes after a reminder. */
function isAside({ topic, before }: Reading, { time, plain }: Reading): boolean {
  const isOfMonth = topic === "late-tax" && time !== undefined && isOfMonths(time.period);
  return Boolean(before?.topic) && (isOfMonth || (topic?.endsWith("reminder") === true && saysDealing(plain)));
}

/** "Sollecitali", "e se non me lo manda?" after the documents that the firm waits for */
export function ofLateDocuments(own: Reading, { topic = "" }: Reading): string | undefined {
  const isReminding = ofReminder.test(own.plain) || ifNotHandedIn.test(own.plain);
  return awaited.has(topic) && isReminding && own.topic !== "reminders" ? "request-reminder" : undefined;
}

const ifNotHandedIn =
  /\bse (?:poi )?non (?:(?:me|ce) )?(?:l[aoie] )?(?:mand|invi|port|consegn|arriv|rispond|da\b|danno\b)/;

/** "Quale pago per prima?" and "quali sono pagate a meta?" are on what is open of those. */
export function openOnes(
  { pick, isPartly, plain, overdue }: Reading,
  { topic, plain: asked }: Reading,
): string | undefined {
  // "Da quanto e in ritardo?" after the documents that are awaited
  if (topic && awaited.has(topic) && overdue && !/\b(?:pag|fattur|fornitor|f24|iva|soldi|client|vers)/.test(plain)) {
    return "requests";
  }
  // "E tra quelle emesse?" after those of suppliers that are to be posted
  if (
    topic === "to-post" &&
    /\b(?:quell[ei]|solo|totale) (?:\w+ )?(?:emess|ricevut|attiv|passiv|acquist|vendit|de)/.test(plain)
  )
    return topic;
  // "Diviso per cliente?"
  if (
    topic &&
    isDealing(topic) &&
    /^(?:e |ma )?(?:(?:sud)?divis\w+ )?per (?:ogni |singol\w )?(?:client|fornitor)\w+$/.test(plain)
  )
    return topic;
  // "Chi no?", "e quelle no?" after those that are paid
  if (/^(?:e |ma )?(?:qual[ei]|quell[ei]|chi|quant[ei]) (?:invece )?no$/.test(plain)) {
    return topic === "collected" ? "to-collect" : topic === "paid" ? "to-pay" : undefined;
  }
  // "Quali sono?" after whether all is paid
  if (/^(?:e |ma )?quali(?: (?:sono|mancano))?$/.test(plain) && /\btutt[aeio]\b/.test(asked)) {
    return topic === "collected" ? "to-collect" : topic === "paid" ? "to-pay" : undefined;
  }
  // "L'ultima volta quando?" after what is open is when it was paid last.
  if (/\bultima volta\b/.test(plain) && isOpen(topic)) return topic === "to-collect" ? "collected" : "paid";
  // "Cosa mi deve arrivare?" after the documents that were asked for
  if (awaited.has(topic ?? "") && /\barriva/.test(plain) && !/\b(?:soldi|bonific|pag)/.test(plain)) return "requests";
  if (!(pick === "urgent" || isPartly) || !topic) return undefined;
  if (isDealing(topic)) return isOpen(topic) ? topic : dealingAfter(topic, `aperte ${plain}`);
  return awaited.has(topic) ? "requests" : undefined;
}

/** Of a question that says one itself. */
export function newTopic(own: Reading, before: Reading, whole: Reading, isReferring: boolean): string | undefined {
  const reminder = [whole.topic, own.topic].find((one) => one?.endsWith("reminder"));
  if (reminder && ofReminder.test(own.plain)) return reminder;
  // "Come glielo scrivo senza essere scortese?" after who hasn't paid
  const isOwed = isOpen(before.topic) || before.topic === "collected";
  if (!own.topic && isDealing(whole.topic ?? "sales") && ofReminder.test(own.plain) && isOwed) return "reminder";
  // "E il codice destinatario?" after the own VAT number
  if (before.topic === "profile" && whole.topic === "profile") return "profile";
  // "Gli devo ancora qualcosa?" may be anybody's money.
  const isAnybodys = own.topic === "due" || own.topic === "open-items";
  if (isAnybodys && bothDealings(own.topic, before.topic)) return dealingAfter(before.topic as Dealing, own.plain);
  // "Separati?", "e ad oggi?": what says nothing of money leaves it as it was.
  const isOfMoney = own.guesses[0]?.topic === "dealings";
  if (!own.topic && !isOfMoney && bothDealings(whole.topic, before.topic))
    return dealingAfter(before.topic as Dealing, own.plain);
  if (isReferring || whole.topic !== before.topic || own.topic === "beyond") return surer(own, whole);
  // "E uscito?" after what came in
  return (
    own.topic ??
    (bothDealings(whole.topic, before.topic) ? dealingAfter(before.topic as Dealing, own.plain) : whole.topic)
  );
}

/** What falls due with somebody are his invoices. */
export function dueWith(parties: Reading["parties"], topic: string): string {
  if (parties.length === 0) return topic;
  return parties.every(({ kind }) => kind === "fornitore") ? "to-pay" : "to-collect";
}

/** Of a question that says none itself. */
export function topicAfter(own: Reading, previous: Reading, whole: Reading): string | undefined {
  if (previous.topic === "profile" && own.parties.length > 0) return "party-data";
  // "E il cliente piu grosso?" after what was invoiced
  if (own.topic === "ranking" && /\b(?:client|fornitor)e (?:piu|meno|miglior|peggior)/.test(own.plain))
    return "ranking";
  if (ofRest.test(own.plain) && !isOpen(previous.topic)) return "result";
  const { topic: spokenOf, pick, plain } = isAside(previous, own) ? previous.before! : previous;
  // Who buys and sells most is told by the same invoices.
  const isOfMoney = saysDealing(own.plain) || whichInvoices.test(own.plain);
  const isOfParty = spokenOf === "payment-days" || spokenOf === "party";
  // "Cosa aveva comprato?"
  if (isOfParty && /\b(?:comprat|acquistat)/.test(own.plain)) {
    return dueWith(previous.parties, "to-collect") === "to-pay" ? "purchases" : "sales";
  }
  const topic =
    isOfParty && isOfMoney
      ? dueWith(previous.parties, "to-collect")
      : spokenOf === "ranking" && saysDealing(own.plain)
        ? dealingOf(plain)
        : spokenOf;
  if (saysNothingElse(own.plain) && (!topic || !isDealing(topic))) return topic;
  // "L'ultima e arrivata?" after those that are still to be sent
  if (topic === "unsent" && /\b(?:arrivat|consegnat|ricevut)/.test(own.plain)) return "sdi-status";
  // "Entro quando?" after what is owed is when that falls due.
  if (isOpen(topic) && ofWhen.test(own.plain) && !/\b(?:mand|invi|sped|emett|emess)/.test(own.plain)) return topic;
  // "Ne ho da mandare?" after what was invoiced
  if (topic && isDealing(topic) && toBeSent.has(own.topic ?? "")) return own.topic;
  if (topic === "sales" && /\b(?:arrivat|consegnat|ricevut)[ae]\b/.test(own.plain)) return "sdi-status";
  // "E con i fornitori?" after taxes, "quanto ho incassato?" after the limit of the flat rate
  if (topic && !isDealing(topic)) {
    if ((ofTaxes.has(topic) || topic === "company") && ofSide.test(own.plain)) return dealingAfter("due", own.plain);
    // "E stata pagata?" after where it is found, "e le altre sono pagate?" after one that has arrived
    const isMoney =
      isDealing(own.topic ?? "") &&
      saysDealing(own.plain) &&
      (!topicOf(topic).answer ||
        /\b(?:ho|abbiamo|altr[ei]|quanto(?!.*\bquell)|(?:mi|ci) (?:pag|dann|dev)\w+|da (?:incass|pag)\w+|non (?:ancora )?(?:pag|incass)\w+)\b/.test(
          own.plain,
        ));
    // "E non pagate?" after those that are to be sent is about customers.
    if (isMoney && !ofTaxes.has(topic) && !pronoun.test(own.plain))
      return own.topic === "due" && toBeSent.has(topic) ? dealingOf(`clienti ${own.plain}`) : own.topic;
  }
  const isOther =
    whole.topic !== undefined &&
    whole.topic !== "beyond" &&
    !isDealing(whole.topic) &&
    !ofBoth.test(own.plain) &&
    // "E l'osteria com'e messa?"
    !(own.companies.length > 0 && ofStanding.test(own.plain)) &&
    (own.asks !== "data" || whole.guesses[0]!.confidence > 0.7);
  // After "la 33 e pagata?" whoever asks "chi non ha pagato?" has a topic of his own.
  const isOnInvoice = previous.documents.length > 0 && !isDealing(own.topic ?? "") && !hasOwnTopic(own);
  if (topic === undefined && own.topic && own.topic !== "beyond" && !isOnInvoice) return own.topic;
  // "Come la mando?" is on the invoice that was shown, whatever was asked of it.
  const isToSend = previous.shown !== undefined && own.asks !== "data" && sendsIt.test(own.plain);
  if (isToSend && !toBeSent.has(topic ?? "")) return "unsent";
  if (topic === undefined || !isDealing(topic)) return isOther ? whole.topic : topic;
  // "E adesso cosa faccio?" after who is late
  if (topic === "to-collect" && whatNow.test(own.plain)) return "pec/Inviare un sollecito di pagamento";
  // "La paghiamo oggi, come la segno?"
  if (own.asks !== "data" && /\b(?:mand|invi|sped)\w*/.test(own.plain)) return own.topic ?? whole.topic;
  if (own.asks !== "data" && (!isOther || saysDealing(own.plain))) return "recording";
  if (isOther && whole.topic !== "ranking" && !ofBoth.test(own.plain)) return whole.topic;
  // "E quanto ha pagato?" after what a client of the firm has collected
  const isOfClient =
    previous.companies.length === 1 &&
    previous.parties.length === 0 &&
    /\bha (?:gia )?(?:pagat|versat|saldat)/.test(own.plain);
  return pick && !ofSide.test(own.plain)
    ? topic
    : dealingAfter(topic, isOfClient ? own.plain.replace(/\bha\b/, `${clientMark} ha`) : own.plain);
}

const whatNow =
  /\bse (?:poi )?non (?:mi |ci )?(?:paga|pagano|salda)\b|\b(?:cosa|che) (?:faccio|facciamo|si fa|(?:devo|posso|dobbiamo|possiamo) fare)\b/;

/** What is told by both counts more than what is said alone; invoices are spoken of in any question. */
function surer(one: Reading, other: Reading): string | undefined {
  const [first = 0, second = 0] = [one, other].map(({ guesses }) => guesses[0]?.confidence);
  if (one.topic === "beyond") return other.topic ?? one.topic;
  if (other.topic === "beyond") return one.topic ?? other.topic;
  // "E la ritenuta me la tolgono?" names what it is about.
  const isNamed = one.topic !== undefined && namesBefore.test(one.plain);
  if (!isNamed && pronoun.test(plainText(one.text)) && other.topic && !isDealing(other.topic)) return other.topic;
  return one.topic && (!other.topic || isDealing(other.topic) || first >= second) ? one.topic : other.topic;
}
