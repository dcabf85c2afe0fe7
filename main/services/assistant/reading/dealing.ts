import { daysBetween, todayUtc } from "../../../../shared/dates";
import type { Sentence } from "./sentence";

// Who pays whom, and how far it is.

export interface Dealing {
  /** Money comes in, or goes out. */
  side?: "in" | "out";
  /** Still to be paid, moved already, or only billed. */
  stage: "open" | "moved" | "billed";
  /** Said of oneself: "devo", "ho pagato", "mi deve". */
  isExplicit: boolean;
}

const isOneOf =
  (...names: string[]) =>
  ({ meanings }: { meanings: readonly string[] }) =>
    names.some((name) => meanings.includes(name));

const verbs = ["give", "get", "sell", "buy"];
const nouns: Record<string, Dealing> = {
  credits: { side: "in", stage: "open", isExplicit: true },
  debts: { side: "out", stage: "open", isExplicit: true },
  takings: { side: "in", stage: "moved", isExplicit: true },
  payments: { side: "out", stage: "moved", isExplicit: false },
  sales: { side: "in", stage: "billed", isExplicit: true },
  costs: { side: "out", stage: "billed", isExplicit: true },
  bills: { side: "out", stage: "billed", isExplicit: true },
};

/** "Pago", "paghiamo", but not "pagano". */
const ofMyself = /(?:(?<![ao]n)o|iamo|eremo)$/;
const participle = /(?:[aiu]t|tt|es|oss|iss|rist)[oaie]$|^dat[oaie]$/;
const toCome = /(?:er|ar|ir)(?:o|emo|a|anno)$/;

export function dealingOf(sentence: Sentence): Dealing | undefined {
  const { phrases, words } = sentence;
  const verb = phrases.find(isOneOf(...verbs));
  const owe = phrases.find(isOneOf("owe"));
  const noun = phrases.find(isOneOf(...Object.keys(nouns)));
  const isOpenAtAll = phrases.some(isOneOf("open", "late"));
  if (!verb && owe && isOwedMoney(sentence, owe.to)) return ofVerb(sentence, owe, "give", true);
  if (!verb && noun) {
    const found = nouns[noun.meanings.find((one) => nouns[one])!]!;
    // "Chi è indietro coi pagamenti?"
    const isOfOthers = !found.isExplicit && phrases.some(isOneOf("per=party", "clients", "of=days"));
    const own = isOfOthers ? { ...found, side: "in" as const } : found;
    const isToCome =
      phrases.some(isOneOf("first=next", "open")) ||
      (own.stage === "moved" && phrases.some(isOneOf("me"))) ||
      (sentence.past?.period.from ?? "") > todayUtc();
    return isOpenAtAll || isToCome ? { ...own, stage: "open" } : own;
  }
  if (!verb) return undefined;
  const word = words[verb.to - 1]!;
  const kind = verbs.find((one) => verb.meanings.includes(one))!;
  return ofVerb(sentence, verb, kind, word === "");
}

/** "Quanto devo a Enel?", but not "cosa devo mandare?" */
function isOwedMoney({ phrases, words, parties }: Sentence, after: number): boolean {
  const next = words.slice(after).find((word) => !/^(?:ancora|gia|a|ad|in|di|dei|il|la|lo)$/.test(word)) ?? "";
  return (
    !/[aei]r(?:e|l[oaie]|mi|ci)?$/.test(next) &&
    (phrases.some(isOneOf("ask=amount", "to-me", "money-word", "suppliers", "per=party", "clients")) ||
      parties.length > 0)
  );
}

/** "Cosa incasso la settimana prossima?" */
function isSoon({ due }: Sentence): boolean {
  const today = todayUtc();
  return due !== undefined && due.period.to >= today && daysBetween(due.period.from, due.period.to) < 100;
}

function ofVerb(
  sentence: Sentence,
  { from, to }: { from: number; to: number },
  kind: string,
  isOwing: boolean,
): Dealing {
  const { phrases, words, parties, companies } = sentence;
  const word = words[to - 1]!;
  const isPast = participle.test(word);
  const near = phrases.filter((one) => one.to <= from && one.from >= from - 5);
  const has = (...names: string[]) => near.some(isOneOf(...names));
  const isAsked = (...names: string[]) => phrases.some(isOneOf(...names));
  const isToBe = words[from - 1] === "da" || (words[from - 1] === "ancora" && words[from - 2] === "da");
  const isToMe =
    (has("to-me") && !isToBe) ||
    /[aei]r[mc]i$/.test(word) ||
    words.slice(to, to + 2).some((one) => /^(?:me|noi)$/.test(one));
  const isMine =
    has("me") ||
    (isOwing ? phrases.some((one) => one.from === from && isOneOf("me")(one)) : ofMyself.test(word) && !isPast);
  // "Quando va pagata?"
  const isOwed = isOwing || has("owe") || isToBe || /^(?:va|vanno|vada)$/.test(words[from - 1] ?? "");
  const isOpen =
    isOwed ||
    has("not") ||
    (!isPast &&
      (toCome.test(word) || isSoon(sentence) || isAsked("open") || (isAsked("ask=when") && !isAsked("of=days"))));
  const isOfClient = isAsked("clients") || parties.length > 0;
  // "Riesco a pagare?" Nobody else is said to do it.
  const isOwnDeed = /[aei]re?$/.test(word) && !has("owe") && !isAsked("of=days");
  const bySubject =
    companies.length > 0 || isOwnDeed || isAsked("suppliers")
      ? "out"
      : isOfClient || isAsked("per=party")
        ? "in"
        : undefined;
  const sides: Record<string, Dealing["side"]> = {
    give: isToMe
      ? "in"
      : isMine
        ? "out"
        : isToBe
          ? isAsked("clients", "credits")
            ? "in"
            : "out"
          : (bySubject ?? (isPast && !has("them") ? undefined : "in")),
    get: "in",
    sell: "in",
    buy: isToMe ? "in" : isMine ? "out" : isOfClient || (isAsked("per=party") && companies.length === 0) ? "in" : "out",
  };
  const isMoved = kind === "give" || kind === "get";
  const stage =
    isOpen && isMoved
      ? "open"
      : isMoved && (isPast || isAsked("late", "in-time", "of=days", "ask=average"))
        ? "moved"
        : isOpen && isAsked("invoice")
          ? "open"
          : "billed";
  return { side: sides[kind], stage, isExplicit: (kind === "give" || kind === "buy") && (isToMe || isMine || isToBe) };
}
