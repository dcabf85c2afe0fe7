import { daysBetween, todayUtc } from "../../../../shared/dates";
import type { Said } from "./lexicon";
import { clientMark, customerMark } from "./names";
import type { Sentence } from "./sentence";

// Who pays whom, and how far it is.

export interface Dealing {
  /** Money comes in, or goes out. */
  side?: "in" | "out";
  /** Still to be paid, moved already, or only billed. */
  stage: "open" | "moved" | "billed";
  /** Said of oneself, "devo", "mi ha pagato", or by a noun: whoever is named changes nothing. */
  isExplicit: boolean;
}

const nouns: Record<string, Dealing> = {
  credits: { side: "in", stage: "open", isExplicit: true },
  debts: { side: "out", stage: "open", isExplicit: true },
  takings: { side: "in", stage: "moved", isExplicit: true },
  payments: { side: "out", stage: "moved", isExplicit: false },
  sales: { side: "in", stage: "billed", isExplicit: true },
  costs: { side: "out", stage: "billed", isExplicit: true },
  bills: { side: "out", stage: "billed", isExplicit: true },
};
const verbs = ["give", "get", "sell", "buy"] as const;

export function means(...signs: readonly string[]) {
  return ({ meanings }: Said) => signs.some((sign) => meanings.includes(sign));
}

export function dealingOf(sentence: Sentence, isOfFirm: boolean): Dealing | undefined {
  const { phrases, words, plain } = sentence;
  const has = (...signs: string[]) => phrases.some(means(...signs));
  const noun = phrases.find(means(...Object.keys(nouns)));
  // "Ho fatto il bonifico?", "che spese ho fatto?"
  const verb = phrases.find((one) => means(...verbs)(one) && !(noun && means("deed")(one)));
  // "Ugolini quanto ha preso?" is asked of what he has bought, "quanto abbiamo preso da Ugolini?" of money.
  const isTaken =
    verb && has("take") && has("them") && sentence.parties.length > 0 && !/\bda xcliente\b/.test(words.join(" "));
  if (isTaken) return ofVerb(sentence, verb, "buy", isOfFirm);
  if (verb) return ofVerb(sentence, verb, verbs.find((kind) => verb.meanings.includes(kind))!, isOfFirm);
  const owe = phrases.find(means("owe"));
  if (owe && isOwedMoney(sentence, owe.to)) return ofVerb(sentence, owe, "give", isOfFirm);
  const isOfMoney = has("money-word", "payments") || sentence.amount !== undefined;
  // "Sono arrivati i soldi?", "l'ultimo bonifico che ho ricevuto"
  const arrive = phrases.find(means("arrive", "receive"));
  // "Quanto mi arriva a ottobre?"
  const isOfBill = has("invoice", "bills") && !words.includes(customerMark);
  const isOfWhen =
    has("ask=when") && words.includes(customerMark) && !has("invoice") && /\barriv(?:a|ano|era|eranno)\b/.test(plain);
  const isExpected = (has("ask=amount") || isOfWhen) && !isOfBill && !has("receive", "paper", "matter", "tax");
  if (arrive && (isOfMoney || isExpected)) return { ...ofVerb(sentence, arrive, "get", isOfFirm), isExplicit: true };
  // "L'affitto è partito?"
  const isGone = /\b(?:e|sono) (?:gia )?(?:partit|andat|uscit)[oaie]\b/.test(plain);
  if (isGone && has("matter") && !has("invoice", "ask=amount"))
    return { side: "out", stage: "moved", isExplicit: true };
  // "Aspetto dei soldi", "chi vuole soldi?"
  const want = phrases.find(means("want"));
  if (want && (isOfMoney || has("ask=amount")))
    return { side: ofMyself.test(words[want.to - 1]!) || isOfFirm ? "in" : "out", stage: "open", isExplicit: true };
  return noun && ofNoun(sentence, nouns[noun.meanings.find((sign) => nouns[sign])!]!, isOfFirm);
}

/** "Quanto devo a Enel?", but not "cosa devo mandare?" */
function isOwedMoney({ phrases, words, parties }: Sentence, after: number): boolean {
  const next = words.slice(after).find((word) => !/^(?:ancora|gia|a|ad|in|per|di|dei|il|la|lo)$/.test(word)) ?? "";
  const isDeed = /[aei]r(?:e|l[oaie]|mi|ci)?$/.test(next);
  const isOfMoney = phrases.some(
    means("ask=amount", "to-me", "named", "money-word", "suppliers", "per=party", "clients", "tax"),
  );
  return !isDeed && (isOfMoney || parties.length > 0);
}

function ofNoun({ phrases, plain, past, due }: Sentence, noun: Dealing, isOfFirm: boolean): Dealing {
  const has = (...signs: string[]) => phrases.some(means(...signs));
  // "Partite aperte"
  if (has("credits") && has("debts")) return { stage: "open", isExplicit: false };
  // "Chi è indietro coi pagamenti?", "il debito di Ferri con me", "il cliente con il debito più alto"
  const isOfOthers =
    !has("me") &&
    (noun.isExplicit
      ? noun === nouns.debts &&
        ((has("clients") && !isOfFirm && !has("suppliers")) || /\b(?:con|verso(?: di)?) (?:me|noi)\b/.test(plain))
      : has("per=party", "clients", "of=days"));
  // "Cosa mi parte a giugno?" is asked of the next weeks.
  const isLeaving = /\b(?:parte|partono|via)\b/.test(plain) && daysBetween(todayUtc(), due?.period.from ?? "") < 45;
  const isAhead = ((has("me") || isLeaving ? due : past)?.period.from ?? "") > todayUtc();
  const isOpen = has("open", "late", "first=next") || isAhead || (noun.stage === "moved" && has("standing", "owe"));
  return { ...noun, ...(isOfOthers && { side: "in" }), ...(isOpen && { stage: "open" }) };
}

// Verbs

/** "Ho qualcuno che non ha pagato?", "ci sono clienti che devono pagare?" */
const ofSomebody = /\bche (?:non |mi |ci |ancora )*(?:ha|hanno|deve|\w+[ao]no)\b/;

/** "Pago", "paghiamo", but not "pagano". */
const ofMyself = /(?:(?<![ao]n|\w{3}[ae]nd)o|iamo|eremo)$/;
const participle = /(?:[aiu]t|tt|us|es|oss|iss|rist|vist)[oaie]$|^dat[oaie]$/;
const toCome = /(?:er|ar|ir)(?:o|emo|a|anno)$/;
const infinitive = /[aei]re?$/;

function ofVerb(
  sentence: Sentence,
  { from, to, meanings }: Said,
  kind: (typeof verbs)[number],
  isOfFirm: boolean,
): Dealing {
  const { phrases, words, plain, parties, companies } = sentence;
  const isOwing = meanings.includes("owe");
  // "Portato a casa"
  const said = words.slice(from, to).filter((one) => !/^tutt/.test(one));
  const word = said.find((one) => participle.test(one)) ?? said.at(-1)!;
  const has = (...signs: string[]) => phrases.some(means(...signs));
  // Whoever pays or is paid stands up to five words before the verb.
  // "Ho un cliente che non paga": what stands before that client isn't his.
  const noun = phrases.findLast(
    (one) => one.to < from && words[one.to] === "che" && means("clients", "suppliers")(one),
  );
  const near = phrases.filter((one) => one.to <= from && one.from >= Math.max(from - 5, noun?.from ?? 0));
  const isSaid = (...signs: string[]) => near.some(means(...signs));
  const [before, after] = [words.slice(0, from).join(" "), words.slice(to, to + 2).join(" ")];

  const isPast = participle.test(word);
  const isToBe = /\b(?:da|per)(?: ancora)?$/.test(before) && !isSaid("them");
  const isOwed =
    isOwing || isSaid("owe") || /\b(?:da(?: ancora)?|va|vanno|vada|and(?:ava|avano|ra|ranno))$/.test(before);
  // "E noi a loro dobbiamo qualcosa?"
  const isOwedByMe = isOwing && meanings.includes("me");
  const isToMe =
    (isSaid("to-me") && !isToBe && !isOwedByMe) ||
    /[aei]r[mc](?:i|el[ioae])$/.test(word) ||
    (!isOwedByMe && /\b(?:me|noi)\b/.test(after));
  const isMine =
    (isSaid("me") && !ofSomebody.test(plain)) ||
    isOwedByMe ||
    /\b(?:sto|stiamo)$/.test(before) ||
    (!isOwing && !isPast && ofMyself.test(word));
  // "Chi gli deve dei soldi?", "chi non l'ha pagato?", "quanto devono i clienti a Montebello?"
  const isToClient =
    companies.length > 0 &&
    !isToBe &&
    (/\b(?:gli|le)(?: ha| hanno)?$|^(?:e )?chi\b/.test(before) || words.join(" ").includes(` a ${clientMark}`));
  const isOfOthers = has("clients") || parties.length > 0;
  // "Riesco a pagare?": nobody else is said to do it.
  const isDeed = infinitive.test(word) && !isSaid("owe") && !has("of=days");

  const rules: Record<(typeof verbs)[number], [holds: boolean, side: Dealing["side"]][]> = {
    give: [
      [isToMe || isToClient, "in"],
      [isMine, "out"],
      [isToBe, has("clients", "credits") ? "in" : "out"],
      [companies.length > 0 || (isDeed && !has("late", "in-time")) || has("suppliers"), "out"],
      [isOfOthers || has("per=party") || !isPast || isSaid("them"), "in"],
    ],
    buy: [
      // "Chi ha comprato di più?" after one client of a firm is asked of his customers.
      [isToMe || (companies.length > 0 && /^(?:e )?chi\b/.test(before)), "in"],
      [isMine, "out"],
      // Of a firm's clients one hears what they themselves have bought.
      [
        parties.length > 0 || (!isOfFirm && companies.length === 0 && (has("clients", "per=party") || isSaid("them"))),
        "in",
      ],
      [true, "out"],
    ],
    get: [
      // "Quanto deve prendere da noi?", "quanto prende l'avvocato?"
      [/\bda (?:me|noi)$/.test(plain) || (meanings.includes("take") && !isMine && !infinitive.test(word)), "out"],
      [true, "in"],
    ],
    sell: [[true, isToMe ? "out" : "in"]],
  };
  const side = rules[kind].find(([holds]) => holds)?.[1];

  const isMoney = kind === "give" || kind === "get";
  const isHabit =
    has("late", "in-time", "of=days", "first=most", "first=least", "first=worst") ||
    (side === "in" && has("ask=average"));
  // "Quanto pago a Enel?", but not "quanto pago di luce a Enel?"
  const isToOne = parties.length > 0 && !sentence.past && !has("matter", "ask=average");
  const isAhead =
    toCome.test(word) ||
    isSoon(sentence) ||
    has("open", "first=next", "ask=when", "paying") ||
    isToOne ||
    side === "in";
  // "Non mi aveva già dato 5000 euro?"
  const isEver = /^(?!.*\bnon\b).*\bmai\b/.test(plain);
  const isNotYet = isSaid("not") && !isEver && !/\bgia\b|^(?:ma |e )?non (?:\w+ )?avev\w+/.test(sentence.plain);
  const isOpen = isOwed || isNotYet || (isDeed && isMoney) || (!isPast && isMoney && !isHabit && isAhead);
  const isExplicit = (kind === "give" || kind === "buy") && (isToMe || isMine);
  if (isOpen && (isMoney || has("invoice"))) return { side, isExplicit, stage: "open" };
  return { side, isExplicit, stage: isMoney && (isPast || isHabit) ? "moved" : "billed" };
}

/** "Cosa incasso la settimana prossima?" */
function isSoon({ due }: Sentence): boolean {
  const today = todayUtc();
  return due !== undefined && due.period.to >= today && daysBetween(due.period.from, due.period.to) < 100;
}
