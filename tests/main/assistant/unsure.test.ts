/*
 * Checks that an unsure answer offers questions the assistant can itself understand. A question is
 * read with known names, its topic is replaced by a single weak guess, and the lines offered are
 * taken out of the answer; in the second test they are read again and must yield the topic and the
 * party.
 */
import { expect, test } from "vitest";
import { unsureAnswer } from "../../../main/services/assistant/unsure";
import { contextOf, read } from "../../support/assistant";
import { workshop } from "../../support/workshop";

const names = {
  clients: ["Moretti Arredi"],
  customers: ["Rossi Costruzioni S.r.l."],
  suppliers: ["Enel Energia S.p.A."],
};

/** What is offered to whoever may have asked for a topic. */
function offeredFor(question: string, topic: string): string[] {
  // The topic is removed by hand, so the guess at 0.4 is all the answer has to go by, whatever the
  // reader made of the words.
  const reading = { ...read(question, names), topic: undefined, guesses: [{ topic, confidence: 0.4 }] };
  const { text } = unsureAnswer(reading, contextOf(workshop(), "manager"));
  // Takes the lines that start with a dash and end in a question mark, without either.
  return [...text!.matchAll(/^- (.*)\?$/gm)].map(([, offered]) => offered!);
}

test.each([
  ["la cosa di Rossi a marzo", "collected", /Rossi Costruzioni S.r.l..*marzo 2026/],
  ["la cosa di Enel", "purchases", /Enel Energia S.p.A./],
  ["come si fa la cosa", "notes", /^come /],
])("whoever asks %j is offered a whole question on what he named", (question, topic, named) => {
  expect(offeredFor(question, topic)).toEqual([expect.stringMatching(named)]);
});

test.each(["sales", "collected", "to-collect", "party"])(
  "whoever asks what he was offered for %j hears it",
  (topic) => {
    const [offered] = offeredFor("la cosa di Rossi a marzo", topic);
    expect(read(offered!, names)).toMatchObject({ topic, parties: [{ denominazione: "Rossi Costruzioni S.r.l." }] });
  },
);
