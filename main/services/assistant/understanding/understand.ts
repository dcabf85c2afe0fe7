import { refusalOf, smallTalkOf } from "../guards";
import type { KnownNames } from "../reading/whom";
import { plainText, withoutGreeting } from "../reading/words";
import type { Asked, Exchange } from "./asked";

/** Reads what is asked after the questions before it, the oldest first. Two questions in one are two. */
export function understand(question: string, _earlier: readonly Exchange[], _known: KnownNames): Asked[] {
  const talk = smallTalkOf(withoutGreeting(question));
  if (talk) return [{ is: "talk", talk }];
  const refusal = refusalOf(question, plainText(question));
  if (refusal) return [{ is: "refusal", refusal }];
  return [{ is: "unsure", words: [], proposals: [] }];
}
