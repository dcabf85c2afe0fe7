import type { Answer } from "./answers/answer";
import { requestForDetails } from "./answers/company-data";
import { createKnowledgeModuleAnswer } from "./answers/modules";
import { topicOf } from "./catalogue/catalogue";
import { examplesOf, type Topic } from "./catalogue/topic";
import type { AiContext } from "./context";
import { selectKnowledgeModules } from "./knowledge/modules";
import { asksForWay } from "./reading/asking";
import { entryOf } from "./reading/entries";
import type { Reading } from "./reading/reading";
import { readTime } from "./reading/times";
import { likenessOf, plainText } from "./reading/words";
import { conciseAnswer } from "./text";

// What is said where a question isn't certain: no figure for something else, but the likely questions in full.

/** Less likely ones only distract. */
const leastConfidence = 0.08;
const leastShare = 0.25;

export function unsureAnswer(reading: Reading, context: AiContext): Answer {
  const { guesses, topic, text, plain, isDoubtful } = reading;
  const likely = guesses.filter((guess) => guess.topic !== "beyond");
  const isWay = asksForWay(plainText(text));
  const least = Math.max(leastConfidence, (likely[0]?.confidence ?? 0) * leastShare);
  const proposals = likely
    .filter(({ confidence }) => confidence >= least)
    .slice(0, 3)
    .flatMap((guess) => proposalOf(topicOf(entryOf(guess.topic, plain)), reading, isWay) ?? []);
  const offered = proposals.map((proposal) => `- ${proposal}?`).join("\n");
  if (topic === "beyond" && !isDoubtful) {
    const known = "fatture, incassi, pagamenti, costi, IVA, F24, scadenze e come si usa Telvara.";
    const others = offered ? `per esempio:\n${offered}` : known;
    return { text: `Questo non risulta dai dati di Telvara, quindi non posso dirtelo.\nPosso dirti ${others}` };
  }
  const [module] = selectKnowledgeModules(text);
  return {
    text: conciseAnswer([
      "Non sono sicuro di aver capito la domanda, quindi non ti do cifre che potrebbero riguardare altro.",
      offered
        ? `Forse volevi chiedere:\n${offered}`
        : (createKnowledgeModuleAnswer(module, context) ?? requestForDetails(context)),
    ]),
  };
}

/** What stands before and after an answer to what was only likely asked. */
export function withDoubt(answer: string, reading: Reading): string {
  const { topic, guesses, plain } = reading;
  const read = topic && proposalOf(topicOf(topic), reading);
  if (!read) return answer;
  const other = guesses
    .slice(0, 3)
    .map((guess) => entryOf(guess.topic, plain))
    .find((entry) => entry !== topic && entry !== "beyond");
  const proposal = other && proposalOf(topicOf(other), reading);
  return conciseAnswer([
    `Non sono sicuro di aver capito la domanda. Ti rispondo a: "${read}?"`,
    answer,
    proposal && `Se volevi sapere altro, prova a chiedermi: "${proposal}?"`,
  ]);
}

/** Another question that gets the same answer as the one before it was hardly understood. */
export function saidAgain(answer: string, isDoubted: boolean): string {
  if (answer.startsWith("Non sono sicuro")) return answer;
  // The steps of a guide stand below its title.
  const told = /^[^\n]*:\n/.test(answer) ? answer : answer.split("\n")[0];
  if (isDoubted) return `Si, a Telvara risulta cosi:\n${told}`;
  return `Non sono sicuro di cosa vuoi sapere in piu. Quello che so te l'ho appena detto:\n${told}\nSe volevi altro, scrivimi la domanda per intero.`;
}

/** Those that the examples name. */
const names = [/\b(?:Rossi|Bianchi)\b/, /\bEnel\b/, /\bBeta\b/] as const;

/** What is asked of the day on which it falls due. */
const ofDueDay = new Set(["to-collect", "to-pay", "open-items", "due", "f24", "deadlines"]);

/** A question for the topic as it was asked, about whom and when it was asked: the example that is most like it. */
function proposalOf(
  { takes = [], ...topic }: Topic,
  { parties, companies, time: past, dueTime, plain }: Reading,
  isWay = false,
): string | undefined {
  const time = ofDueDay.has(topic.id) ? dueTime : past;
  const party = parties[0];
  const typed = [
    party?.kind === "fornitore" ? undefined : party?.denominazione,
    party?.kind === "fornitore" ? party.denominazione : undefined,
    companies[0]?.ragioneSociale,
  ];
  const timeOf = (example: string) => readTime(plainText(example), "last").time;
  const fits = (example: string) =>
    names.filter((mark, place) => mark.test(example) === (typed[place] !== undefined)).length * 2 +
    (asksForWay(plainText(example)) === isWay ? 2 : 0) +
    (timeOf(example) ? 0 : 1) +
    likenessOf(plain, plainText(example));
  const examples = examplesOf(topic);
  const best = Math.max(...examples.map(fits));
  const chosen = examples.find((example) => fits(example) === best)!;
  if (names.some((mark, place) => mark.test(chosen) && !typed[place])) return undefined;
  const named = names.reduce((said, mark, place) => said.replace(mark, typed[place] ?? "$&"), chosen);
  return time && takes.includes("time") && !timeOf(chosen) ? `${named}, ${time.period.label}` : named;
}
