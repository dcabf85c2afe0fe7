/*
 * Turns a question into talk, a refusal, a section or a query, with the earlier exchanges as
 * context. Those are read again by the same steps, oldest first, and the last one that was neither
 * talk nor refusal is what the next reading may go on from. Going on is tried first; when it
 * yields nothing, the question is read by itself.
 */
import { refusalOf, smallTalkOf } from "../guards";
import { type AskedPeriod, labelled } from "../reading/periods";
import { withoutGreeting } from "../reading/words";
import type { Asked, Exchange } from "./asked";
import { queryOf } from "./compose";
import type { Language } from "./lessons";
import { type Known, type Sentence, sentenceOf } from "./sentence";
import { type Subject, subjectOf } from "./subjects";
import { continued, isPart, onlyOf, spokenOf, type Turn } from "./thread";

/** Reads what is asked after the questions before it, the oldest first. Two questions in one are two. */
export function understand(question: string, earlier: readonly Exchange[], known: Known, language: Language): Asked[] {
  let before: Turn | undefined;
  for (const { question: asked, named } of earlier) {
    const turn = read(asked, before, known, language);
    // Nobody goes on from thanks, nor from what was refused.
    if (turn.asked.is !== "talk" && turn.asked.is !== "refusal") before = { ...turn, named };
  }
  return [read(question, before, known, language).asked];
}

function read(question: string, before: Turn | undefined, known: Known, language: Language): Turn {
  const talk = smallTalkOf(withoutGreeting(question));
  if (talk) return { asked: { is: "talk", talk }, text: "" };
  const sentence = sentenceOf(question, known, language, before && timeBefore(before.asked));
  const text = sentence.words.join(" ");
  // Tested before any going on, so a refused question is never completed from the one before it.
  const refusal = refusalOf(question, text);
  if (refusal) return { asked: { is: "refusal", refusal }, text };
  return {
    asked: (before && goOn(text, sentence, before, known, language)) ?? whole(text, sentence, before, known, language),
    text,
  };
}

function timeBefore(asked: Asked): AskedPeriod | undefined {
  const [period] = asked.is === "query" ? (asked.query.time?.periods ?? []) : [];
  // A period with an open end, its date empty, gives no earlier time to read this sentence by.
  return period?.from && period.to ? labelled(period.from, period.to) : undefined;
}

/** A question by itself; whom it doesn't name it may still take from the one before. */
function whole(text: string, sentence: Sentence, before: Turn | undefined, known: Known, language: Language): Asked {
  const guesses = language.guess(text);
  const spoken = before ? spokenOf(sentence, before) : {};
  // At exactly 0.5 the question still becomes a query.
  if (guesses.isOfData < 0.5) {
    return { is: "section", section: guesses.sections[0]!.label, about: spoken };
  }
  const subject = guesses.subjects[0]!.label as Subject;
  const query = queryOf(subject, sentence, known);
  // What the question itself names is spread last and so wins over what is taken from the one
  // before.
  if (Object.keys(spoken).length > 0) query.only = { ...spoken, ...query.only };
  return { is: "query", query };
}

function goOn(text: string, sentence: Sentence, before: Turn, known: Known, language: Language): Asked | undefined {
  const own = subjectOf(sentence.words, sentence.signals);
  if (before.asked.is === "section") {
    // Undefined sends the caller on to whole().
    if (!isPart(sentence, own !== undefined)) return undefined;
    // Both texts are guessed together, because a part alone rarely shows its section.
    const [section] = language.guess(`${before.text} ${text}`).sections;
    return { is: "section", section: section!.label, about: onlyOf(before.asked) };
  }
  if (before.asked.is !== "query" || !isPart(sentence, own !== undefined)) return undefined;
  const query = continued(before.asked.query, sentence, known, before.named);
  return query && { is: "query", query };
}
