import { topicOf } from "../../catalogue/catalogue";
import { isDealing, saysDealing } from "../dealings";
import type { Reading } from "../reading";
import { interrogative, isTopical } from "../references";
import { marks } from "../words";

// What was spoken of, in words, and what kind of matter that is.

export const ofSuch =
  /\bne (?:ho|abbiamo|ha|sono)\b|\bquante (?:mi |le |gli )?mancano\b|^(?:e |ma )?quant\w* (?:soldi |euro )?(?:e|sono|fa|fanno|viene|vengono)\b/;

/** What the law says holds for anybody and at any time. */
export function isRule(id: string): boolean {
  const { answer, takes, intent, isWay } = topicOf(id);
  return answer !== undefined && !takes && !intent && !isWay;
}

/** After the best month "e il peggiore?" */
export function otherEnd(each: Reading["each"], said: string): Reading["each"] {
  if (each !== "most" && each !== "least") return undefined;
  return /\b(?:peggior|meno|bass)/.test(said) ? "least" : /\b(?:miglior|piu|alt[oa]\b)/.test(said) ? "most" : undefined;
}

export function textUpTo({ goesOnFrom, text }: Reading): string {
  return [goesOnFrom, text].filter(Boolean).join(" ");
}

/** The question before, in the words of this one. */
export function askedAgain({ text }: Reading, before: Reading): Reading {
  return { ...before, text, goesOnFrom: textUpTo(before) };
}

export function matterOf(plain: string): string {
  return plain
    .split(" ")
    .filter((word) => marks.test(word) || isTopical(word))
    .join(" ");
}

/** The question anew, about the same: whatever it asks itself takes the place of what was asked before. */
export function joinedText(before: string, own: string): string {
  const about =
    saysDealing(own) || /\b(?:solito|pag\w+|vers\w+|scad\w+|devo|dobbiamo|deve)\b/.test(own)
      ? matterOf(before)
      : interrogative.test(own)
        ? before.replace(new RegExp(interrogative, "g"), " ")
        : before;
  return `${about} ${own}`.replace(/ +/g, " ").trim();
}

/** What was spoken of, in a word or two; with a rule, the case that it was asked for, unless something is to be done. */
export function subjectOf({ topic, plain }: Pick<Reading, "topic" | "plain">, asks: Reading["asks"]): string {
  const subject = topic && !(topic === "deductible" && asks === "data") ? topicOf(topic).subject : undefined;
  // "La 39 e partita? Come la invio?"
  if (!topic && /\bxnumero\b/.test(plain)) return "fattura";
  return subject ?? plain.split(" ").filter(isTopical).join(" ");
}

export function bothDealings(one: string | undefined, other: string | undefined): boolean {
  return one !== undefined && isDealing(one) && other !== undefined && isDealing(other);
}

export const awaited = new Set(["requests", "missing-documents"]);

export const sendsIt = /\bla (?:ri)?(?:mand|facc|invi|sped|trasm)\w+/;

export const toBeSent = new Set(["unsent", "drafts", "rejected", "sdi-status", "sending-term"]);

export const namesBefore =
  /\b(?:il|lo|la|l|i|gli|le) (?:(?:loro|mi[ao]|su[ao]) )?\w{3,} (?:(?:dove|come|quando|non|me|te|ce|se|gli) )*(?:lo|la|l|li|le) \w/;

export function namesSomething({ parties, companies, documents, accounts, unknown, besides }: Reading): boolean {
  const named = parties.length + companies.length + documents.length + accounts.length + unknown.length;
  return named > 0 || besides !== undefined;
}

/** What is told of all that arose or moved in a time. */
export const ofSums = new Set(["result", "sales", "purchases", "collected", "paid"]);

export function isDealingOrResult(topic = ""): boolean {
  return topic === "result" || isDealing(topic);
}

/** Whether what was paid is told of invoices of some time, not of money that came in then. */
export function areOfThose({ topic, by, plain }: Reading): boolean {
  return (topic === "collected" || topic === "paid") && by === "issue" && /\b(?:fattur|bollett)/.test(plain);
}

/** "E Enel quando la devo pagare?" after what is to be paid this week */
export const ofWhen = /\b(?:quando|da quant[oi])\b/;

/** "Quindi quanto mi resta?" after what came in. */
export const ofRest = /\b(?:mi|ci) (?:e |sono )?(?:rest\w+|riman\w+|rimast\w|avanz\w+)\b/;

/** "E i fornitori?" */
export const ofSide = /\b(?:client|fornitor)/;

export function isOpen(topic: string | undefined): boolean {
  return ["to-collect", "to-pay", "open-items", "due"].includes(topic ?? "");
}
