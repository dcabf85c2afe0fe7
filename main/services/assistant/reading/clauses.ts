import { monthNames } from "../../../../shared/dates";
import type { Query } from "../query";
import { means } from "./dealing";
import { isNameWord } from "./names";
import { type Sentence, sentenceOf } from "./sentence";
import { isOfTrouble, type Reader, whole } from "./texts";
import { refersBack } from "./thread";

// What one says beside a question: "sono in macchina, quanto devo incassare?"

/** Without a comma, "che" begins a reason where its verb has an object: "che lo chiamo", "che faccio il bonifico". */
const ownObject = "(?:l[oaie]|gli) \\p{L}+o|(?:faccio|preparo|mando|devo fare) \\p{L}+|devo \\p{L}+r(?:l[oaie]|gli)";
const boundary = new RegExp(
  `(?<=[,:;!?…]|\\p{L}{4}\\.)\\s+(?=\\p{L})|\\s+(?=(?:perch[eé]|cos[iì]) \\p{L}|che (?:${ownObject})(?!\\p{L}))`,
  "iu",
);
const reason = /^(?:che|perch[eé]|cos[iì]) /i;
const word = /\b(?:quant\w+|qual[ei]?|chi|quando|cosa|dove)\b/i;
/** What a question is about has no verb: "l'affitto di marzo, quanto è?" */
const verb =
  /\b(?:mi|ci|si|ne|non|che|perche|cosi|ho|hai|ha|abbiamo|hanno|sono|sei|siamo|era|sto|sta|stiamo|va|vado|devo|deve|vuole|voglio|fa|\w+(?:iamo|[ae]ndo))\b/;
/** What the question is about, where it says nothing of that itself: "la luce è aumentata, quanto spendo?" */
const thing = /\b(?:il|lo|la|l|i|gli|le|un|un[ao])\b/;
const spent = /purchases|payments|taxes/;
const ofAll = /\b(?:chi|tutt[oaie]|totale)\b/;

interface Question {
  sentence: Sentence;
  query: Query;
}

/** A question that is whole by itself. */
function questionIn(clause: string, isBeforeReason: boolean, reader: Reader): Question | undefined {
  const sentence = sentenceOf(clause, reader.known, reader.language);
  const asked = whole(sentence, undefined, reader);
  if (asked.is !== "query" || refersBack(sentence)) return undefined;
  // "Monto finestre, l'IVA è al 10?" is asked of the law.
  const isWhether = asked.query.ask === "whether" && asked.query.rows[0] !== "taxes" && /\?\s*$/.test(clause);
  const isAsked = isBeforeReason || word.test(clause) || isWhether;
  return isAsked ? { sentence, query: asked.query } : undefined;
}

/** Where one clause is a whole question, the others only add whom and which month it lacks. */
export function withoutAsides(question: string, reader: Reader): string {
  const { known, language } = reader;
  const clauses = question.split(boundary);
  if (clauses.length < 2 || isOfTrouble(sentenceOf(question, known, language))) return question;
  const questions = clauses.map((clause, place) =>
    reason.test(clause) ? undefined : questionIn(clause, reason.test(clauses[place + 1] ?? ""), reader),
  );
  const asked = questions.find((one) => one !== undefined);
  if (!asked) return question;
  const { sentence, query } = asked;
  const isOfAll = ofAll.test(sentence.plain);
  const isOfThing =
    !query.only &&
    !isOfAll &&
    !query.rows.includes("sales") &&
    spent.test(query.rows.join(" ")) &&
    !sentence.phrases.some(means("suppliers"));
  const isLacking = (said: string) =>
    (!query.only?.party && !query.only?.company && !isOfAll && isNameWord(said, known)) ||
    (!sentence.past && isMonth(said));
  const said = clauses.map((clause, place) => {
    const { plain, phrases, saysIs } = sentenceOf(clause, known, language);
    // "Ho comprato un computer, devo pagare l'IVA?"
    const isDeed = /\b(?:ho|abbiamo)\b/.test(plain) && phrases.some(means("buy", "sell"));
    // "Domani vedo il titolare", but not "ad agosto o a settembre"
    const isVoid =
      /^\S+ \S+ \S/.test(plain) &&
      !plain.split(" ").some(isMonth) &&
      phrases.every(({ meanings }) => meanings[0] === "-");
    const isSaid = (saysIs || isVoid || verb.test(plain)) && !/\d|\bse\b/.test(plain) && !phrases.some(means("law"));
    const isAside = isSaid && !isDeed && !word.test(clause) && !(isOfThing && thing.test(plain));
    return questions[place] || !isAside ? clause : plain.split(" ").filter(isLacking).join(" ");
  });
  return said.join(" ").trim();
}

const isMonth = (word: string) => monthNames.some((month) => month === word);
