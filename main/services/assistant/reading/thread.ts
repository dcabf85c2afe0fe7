import { type Dealing, dealingOf, isDealing, saysDealing } from "./dealings";
import type { Reading } from "./reading";
import { marks, meaningOf, plainText } from "./words";

// What a question takes from the one before it.

const connective = /^(rispetto|e|ed|ma|invece|anche|allora|quindi|poi|solo|no|si)\b/;
const refersBack = /\b(di|tra|fra|su)? ?(quest[eoi]|quell[eoi]|cui|esse|loro)\b(?! (?:mes|ann|settiman|trimestr))/;
const ofOthers = /^(?:e |ma )?(?:per |entro quando |quando )?(?:tutt[ei] )?(?:(?:le|gli|i|l) altr[aeio]|il resto)\b/;
/** "Quanto gli devo?" */
const ofHim =
  /\b(?:gli|le) (?:ho|hai|abbiamo|devo|dobbiamo)\b|\b(?:lui|lei)\b|\b(?:sollecit|ricord|scriv|chiam|pag)ar(?:lo|la|li|gli|le)\b|\b(?:scrivi|manda)gli\b|\bil suo\b|\bla sua\b/;
const ofThat =
  /\b(?:la|lo|li|le) (?:poss\w+|dev\w+|dobbiamo|scaric\w+|detra\w+|dedu\w+|recuper\w+|mett\w+|pag\w+|vers\w+|mand\w+)\b/;
/** "Per quali clienti la devo fare?" */
const forWhom =
  /^(?:e |ma )?(?:(?:per|a|da) )?(?:chi|(?:quali|che) (?:clienti|aziende|ditte))\b.*\b(?:la|lo|le|li|l)\b (?:dev\w+|dobbiamo|fa|fanno|faccio|facciamo|presento|mando)\b/;
/** "Prepara un sollecito", of what was spoken of. */
const ofReminder = /\b(?:sollecit\w+|due righe|promemoria)\b/;
/** What alone says no topic: when, how much, whether it is done. */
const withoutTopic =
  /^(?:entro|si|cui|mess[oaie]|peggio|meglio|rest\w+|rifa\w+|andat\w|peggior\w+|miglior\w+|maggior\w+|posto|glie\w+|mand(?:o|i|iamo)|va|vanno|andav\w+|anch\w|quando|quant\w|perche|come|mai|chi|quali?|dove|cosa|che|scad\w+|pag\w+|incass\w+|sald\w+|vers\w+|inviat\w+|mandat\w+|partit\w+|arrivat\w+|ricevut\w+|consegnat\w+|registrat\w+|apert\w+|scartat\w+|annull\w+|stamp\w+|correg\w+|modific\w+|invial\w|mandal\w|total\w+|prima|dopo|piu|meno|alt\w|grand\w|vecchi\w|medi\w|sopra|sotto|oltre|sicuro|gia|manca|resta|deve|devo|elenc\w+|mostr\w+|vedere|dettagl\w+|altr\w|tutt\w|singol\w+|cliente|fornitore)$/;

/** Whether a question leaves out what it is about: "e il mese prima?", "quando la devo pagare?", "e Bianchi?". */
export function continues(plain: string): boolean {
  const said = plain.replace(connective, "").trim();
  const pronoun = /\b(la|lo|le|li|l|ne|gli|l ha|queste|quelle|questi|quelli|quella|quello)\b/.test(said);
  return (
    connective.test(plain) ||
    refersBack.test(said) ||
    ofHim.test(said) ||
    ofReminder.test(said) ||
    /^(?:di )?(?:piu|meno|meglio|peggio)\b/.test(said) ||
    pronoun ||
    said.split(" ").length <= 4
  );
}

export function hasOwnTopic({ plain }: Reading): boolean {
  const words = plain.replace(connective, "").trim().split(" ");
  return words.some(
    (word) =>
      word &&
      !marks.test(word) &&
      !["=consumo", undefined].includes(meaningOf(word)) &&
      !withoutTopic.test(word) &&
      !/^\d/.test(word),
  );
}

export function continued(own: Reading, before: Reading): Reading {
  const said = plainText(own.text);
  const startsAnew = hasOwnTopic(own) && own.unknown.length === 0 && !forWhom.test(said);
  // Documents are asked for, not money.
  const isOfDocuments = before.topic === "requests" || before.topic === "missing-documents";
  if (isOfDocuments && ofReminder.test(said) && own.parties.length === 0) {
    const companies = own.companies.length > 0 ? own.companies : before.companies;
    return { ...own, topic: "request-reminder", asks: "data", companies, unknown: [] };
  }
  // "E l'acconto?" after VAT is that of VAT.
  const ofTax = before.topic === "vat" && /^(?:e |ma )?(?:l |il |la )?(?:acconto|saldo|credito|rimborso)\b/.test(said);
  if (ofTax && !/\biva\b/.test(said)) {
    const topic = /acconto/.test(said) ? "vat-advance" : "vat";
    return { ...own, topic, plain: own.plain.replace("acconto", "acconto iva"), companies: before.companies };
  }
  // "Quindi quanto mi resta?" after costs and revenues.
  const isOfResult = before.topic === "result" || before.topic === "sales" || before.topic === "collected";
  if (isOfResult && !own.time && /\b(?:mi|ci) (?:resta|rimane|avanza)\b/.test(said)) {
    return { ...own, topic: "result", time: before.time, companies: before.companies };
  }
  // Who buys and sells most is told by the same invoices.
  if (before.topic === "ranking" && !startsAnew && (own.vat || saysDealing(own.plain))) {
    before = { ...before, topic: dealingOf(before.plain) };
  }
  // "E le altre?" takes back what was narrowed down last.
  if (!startsAnew && ofOthers.test(said))
    before = {
      ...before,
      overdue: undefined,
      pick: undefined,
      documents: [],
      time: undefined,
      dueTime: undefined,
      amount: undefined,
    };
  const refers = connective.test(said) || refersBack.test(said) || ofHim.test(said);
  // "E rispetto a ottobre?", "piu o meno del mese scorso?"
  const isHeld = !startsAnew || /^(?:e |ma )?(?:rispetto|in confronto|confronto)\b/.test(said);
  if (before.time && own.time?.comparedWith && isHeld) {
    const goesOnFrom = [before.goesOnFrom, before.text].filter(Boolean).join(" ");
    const { preposition } = before.time;
    const [time, dueTime] = [own.time, own.dueTime].map((one) => one && { ...one, preposition });
    return { ...before, text: own.text, goesOnFrom, time, dueTime, each: undefined };
  }
  if (ofTaxes.has(before.topic ?? "") && aboutTax.has(own.topic ?? "")) return ofSameTax(own, before, said);
  // "La posso scaricare?" tells its case by the question before it.
  if (startsAnew && !refers) return ofThat.test(said) ? { ...own, goesOnFrom: before.text } : own;
  const saysNothing = !startsAnew;
  const isStated = saysDealing(own.plain);
  const topic = saysNothing
    ? !before.pick && isStated && before.topic && isDealing(before.topic)
      ? dealingOf(`${sideOf(before.topic)} ${own.plain}`)
      : before.topic
    : own.topic;
  // What was paid in some time leaves open what is owed now.
  const isNowOwed = /^(?:paid|collected)$/.test(before.topic ?? "") && /^(?:to-|open-)/.test(topic ?? "");
  if (isNowOwed) before = { ...before, time: undefined, dueTime: undefined };
  if (saysNothing && !before.topic && before.documents.length + before.parties.length === 0) return own;
  const namesSomebody = own.parties.length + own.companies.length + own.unknown.length + own.documents.length > 0;
  const keepsNames = !namesSomebody && (saysNothing || refersBack.test(said) || ofHim.test(said));
  return {
    ...own,
    goesOnFrom:
      saysNothing || refersBack.test(said) ? [before.goesOnFrom, before.text].filter(Boolean).join(" ") : undefined,
    topic,
    plain: saysNothing ? `${before.plain} ${own.plain}` : own.plain,
    guesses: saysNothing ? before.guesses : own.guesses,
    asks: own.asks === "data" && saysNothing ? before.asks : own.asks,
    companies: own.companies.length > 0 ? own.companies : before.companies,
    parties: keepsNames ? before.parties : own.parties,
    documents: keepsNames ? before.documents : own.documents,
    // "E di luce?" after cloth.
    unknown: keepsNames && own.accounts.length === 0 ? before.unknown : own.unknown,
    accounts: own.accounts.length > 0 || !saysNothing ? own.accounts : before.accounts,
    pick: own.pick ?? (saysNothing ? before.pick : undefined),
    amount: own.amount ?? (saysNothing ? before.amount : undefined),
    overdue: own.overdue ?? (saysNothing ? before.overdue : undefined),
    vat: own.vat ?? (saysNothing ? before.vat : undefined),
    each: own.each ?? (saysNothing && !own.time ? before.each : undefined),
    time: own.time ?? before.time,
    dueTime: own.dueTime ?? before.dueTime,
    by: own.time ? (saysNothing ? before.by : own.by) : before.by,
  };
}

const ofTaxes = new Set(["vat", "f24", "deadlines", "vat-advance", "tax-code", "late-tax"]);
const aboutTax = new Set(["tax-code", "late-tax", "late-interest", "legal-interest"]);

/** Codes and penalties are those of the tax that was spoken of. */
function ofSameTax(own: Reading, before: Reading, said: string): Reading {
  const isOfCodes = before.topic === "tax-code" && !/\b(?:quanto|quanta|cost\w+|vien\w+|pag\w+)\b/.test(said);
  return {
    ...own,
    topic: isOfCodes || own.topic === "tax-code" ? "tax-code" : "late-tax",
    plain: `${before.plain} ${own.plain}`,
    companies: own.companies.length > 0 ? own.companies : before.companies,
    time: own.time ?? before.time,
    dueTime: own.dueTime ?? before.dueTime,
  };
}

function sideOf(topic: Dealing): string {
  return ["purchases", "paid", "to-pay"].includes(topic) ? "fornitori" : "clienti";
}
