import { daysBetween, todayUtc } from "../../../../shared/dates";
import type { Said } from "./lexicon";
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

const means =
  (...signs: readonly string[]) =>
  ({ meanings }: Said) =>
    signs.some((sign) => meanings.includes(sign));

/** Of a firm's clients one hears what they themselves have bought. */
export function dealingOf(sentence: Sentence, isOfFirm: boolean): Dealing | undefined {
  const dealing = dealingIn(sentence);
  const isBought = sentence.phrases.some(means("buy")) && dealing?.isExplicit === false;
  return dealing && isOfFirm && isBought && sentence.parties.length === 0 ? { ...dealing, side: "out" } : dealing;
}

function dealingIn(sentence: Sentence): Dealing | undefined {
  const { phrases } = sentence;
  const verb = phrases.find(means(...verbs));
  if (verb) return ofVerb(sentence, verb, verbs.find((kind) => verb.meanings.includes(kind))!);
  const owe = phrases.find(means("owe"));
  if (owe && isOwedMoney(sentence, owe.to)) return ofVerb(sentence, owe, "give", true);
  // "L'ultimo bonifico che ho ricevuto", "pagamenti arrivati"
  const isReceived = phrases.some(means("arrive")) || /\bricev/.test(sentence.plain);
  if (isReceived && phrases.some(means("payments", "money-word"))) return ofNoun(sentence, nouns.takings!);
  const noun = phrases.find(means(...Object.keys(nouns)));
  return noun && ofNoun(sentence, nouns[noun.meanings.find((sign) => nouns[sign])!]!);
}

/** "Quanto devo a Enel?", but not "cosa devo mandare?" */
function isOwedMoney({ phrases, words, parties }: Sentence, after: number): boolean {
  const next = words.slice(after).find((word) => !/^(?:ancora|gia|a|ad|in|di|dei|il|la|lo)$/.test(word)) ?? "";
  const isDeed = /[aei]r(?:e|l[oaie]|mi|ci)?$/.test(next);
  const isOfMoney = phrases.some(
    means("ask=amount", "to-me", "named", "money-word", "suppliers", "per=party", "clients"),
  );
  return !isDeed && (isOfMoney || parties.length > 0);
}

function ofNoun({ phrases, past }: Sentence, noun: Dealing): Dealing {
  const has = (...signs: string[]) => phrases.some(means(...signs));
  // "Chi è indietro coi pagamenti?"
  const isOfOthers = !noun.isExplicit && !has("me") && has("per=party", "clients", "of=days");
  // "Come siamo messi con gli incassi?"
  const isOpen =
    has("open", "late", "first=next") ||
    (noun.stage === "moved" && has("standing")) ||
    (past?.period.from ?? "") > todayUtc();
  return { ...noun, ...(isOfOthers && { side: "in" }), ...(isOpen && { stage: "open" }) };
}

// Verbs

/** "Pago", "paghiamo", but not "pagano". */
const ofMyself = /(?:(?<![ao]n|nd)o|iamo|eremo)$/;
const participle = /(?:[aiu]t|tt|es|oss|iss|rist)[oaie]$|^dat[oaie]$/;
const toCome = /(?:er|ar|ir)(?:o|emo|a|anno)$/;
const infinitive = /[aei]re?$/;

function ofVerb(
  sentence: Sentence,
  { from, to, meanings }: Said,
  kind: (typeof verbs)[number],
  isOwing = false,
): Dealing {
  const { phrases, words, parties, companies } = sentence;
  // "Portato a casa"
  const word = words.slice(from, to).find((one) => participle.test(one)) ?? words[to - 1]!;
  const has = (...signs: string[]) => phrases.some(means(...signs));
  // Whoever pays or is paid stands up to five words before the verb.
  const near = phrases.filter((one) => one.to <= from && one.from >= from - 5);
  const isSaid = (...signs: string[]) => near.some(means(...signs));

  const isPast = participle.test(word);
  const isToBe = /\bda(?: ancora)?$/.test(words.slice(0, from).join(" "));
  const isOwed =
    isOwing ||
    isSaid("owe") ||
    isToBe ||
    /^(?:va|vanno|vada|andava|andavano|andra|andranno)$/.test(words[from - 1] ?? "");
  const isToMe =
    (isSaid("to-me") && !isToBe) ||
    /[aei]r[mc]i$/.test(word) ||
    /\b(?:me|noi)\b/.test(words.slice(to, to + 2).join(" "));
  const isMine =
    isSaid("me") ||
    /^(?:sto|stiamo)$/.test(words[from - 1] ?? "") ||
    (isOwing ? meanings.includes("me") : !isPast && ofMyself.test(word));
  const areClients = has("clients") || parties.length > 0;
  // "Riesco a pagare?": nobody else is said to do it.
  const isOwnDeed = infinitive.test(word) && !isSaid("owe") && !has("of=days");
  const isPassive = isPast && !isSaid("them");

  type Rule = readonly [holds: boolean, side: Dealing["side"]];
  const rules: Record<(typeof verbs)[number], Rule[]> = {
    give: [
      [isToMe, "in"],
      [isMine, "out"],
      // "Ha qualcosa da saldare?" is asked of whoever has it.
      [isToBe && !isSaid("them"), has("clients", "credits") ? "in" : "out"],
      [companies.length > 0 || isOwnDeed || has("suppliers"), "out"],
      [areClients || has("per=party") || !isPassive, "in"],
    ],
    buy: [
      [isToMe, "in"],
      [isMine, "out"],
      [areClients || (has("per=party") && companies.length === 0), "in"],
      [true, "out"],
    ],
    get: [[true, "in"]],
    sell: [
      [!isToMe, "in"],
      [true, "out"],
    ],
  };
  const side = rules[kind].find(([holds]) => holds)?.[1];

  const isMoney = kind === "give" || kind === "get";
  const isHabit = has("late", "in-time", "of=days", "ask=average");
  const isAhead = toCome.test(word) || isSoon(sentence) || has("open", "first=next", "ask=when") || side === "in";
  // "Non mi aveva già dato 5000 euro?"
  const isNotYet = isSaid("not") && !/\bgia\b/.test(sentence.plain);
  const isOpen = isOwed || isNotYet || (!isPast && isMoney && !isHabit && isAhead);
  const isExplicit = (kind === "give" || kind === "buy") && (isToMe || isMine || (isToBe && !isSaid("them")));
  if (isOpen && (isMoney || has("invoice"))) return { side, isExplicit, stage: "open" };
  return { side, isExplicit, stage: isMoney && (isPast || isHabit) ? "moved" : "billed" };
}

/** "Cosa incasso la settimana prossima?" */
function isSoon({ due }: Sentence): boolean {
  const today = todayUtc();
  return due !== undefined && due.period.to >= today && daysBetween(due.period.from, due.period.to) < 100;
}
