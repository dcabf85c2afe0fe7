import { closeSentence } from "../../../../shared/text";
import type { AiContext } from "../context";
import { isDealing, saysDealing } from "../reading/dealings";
import type { Reading } from "../reading/reading";
import { refers } from "../reading/references";
import { plainText } from "../reading/words";
import type { Answer, Answering } from "./answer";

/** "E quanto ho incassato?" may be about more than the one before it, "e a novembre?" and "l'ha pagata?" aren't. */
export function isWholeQuestion({ plain, text }: Reading): boolean {
  return saysDealing(plain) && !refers(plainText(text));
}

/**
 * Where nothing is found only because of what the question before was about, what there is without it is told as well:
 * "e devo pagare qualcosa?" after what customers had to pay in November.
 */
export function withoutKept(answer: Answer, reading: Reading, answering: Answering, context: AiContext): Answer {
  const { itself: own, topic } = reading;
  // What is left to pay has been told after what was paid.
  const isTold = !answer.said || answer.amount !== 0 || answer.said.includes("; ancora ");
  if (!own || isTold || !isDealing(topic ?? "")) return answer;
  const { time, dueTime, amount, each, parties, accounts, unknown, isPartly } = own;
  const atAnyTime = { ...reading, time, dueTime, amount, each };
  const ofAnybody = { ...atAnyTime, parties, accounts, unknown, isPartly };
  for (const one of isWholeQuestion(own) ? [atAnyTime, ofAnybody] : [atAnyTime]) {
    const { said, amount: found } = answering(one, context);
    const [first] = said?.split(/\n|; /) ?? [];
    if (first && found) return { ...answer, verdict: undefined, said: `${answer.said} ${closeSentence(first)}` };
  }
  return answer;
}
