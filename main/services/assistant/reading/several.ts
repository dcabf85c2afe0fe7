import { topicOf } from "../catalogue/catalogue";
import { isAccountWord } from "./accounts";
import { saysDealing } from "./dealings";
import type { Reading } from "./reading";
import { hasOwnTopic } from "./references";
import type { KnownNames } from "./whom";
import { plainText } from "./words";

// Two questions in one.

type Read = (asked: string, names: KnownNames, before?: Reading) => Reading;

const interrogative = "(?:quant[oaei]|qual[ei]?|chi|quando|come|dove|(?:che )?cosa|posso|devo|dimmi|mostrami)\\b";

/** "Quanto ho speso di luce e di stoffe?": one is a kind of cost, the other stands in the lines of invoices. */
const ofTwoThings =
  /^(.*\b(?:spes|spend|cost)\p{L}*\b.*\b(?:di|per|in|tra)) (\p{L}{3,}) (?:[eo]|che) (?:(?:di|per|in) )?(\p{L}{3,})((?: al mese| all'anno| quest'anno)?)\??$/iu;

/** "Chi e a debito e chi a credito di IVA?" */
const debtAndCredit = /\ba (?:debito\b.*\bcredito|credito\b.*\bdebito)\b/;

/** "Quanto devo a Enel e quanto mi deve Rossi?" */
export function partsOf(asked: string, names: KnownNames, read: Read): string[] {
  const things = ofTwoThings.exec(asked);
  if (things) {
    const [, spending, one, other, each] = things as unknown as string[] as [string, string, string, string, string];
    const isKind = (thing: string) => isAccountWord(plainText(thing), names.accounts);
    if (isKind(one) !== isKind(other))
      return [one, other].map((thing) => `${spending.replace(/ tra$/i, " di")} ${thing}${each}`);
  }
  const joint = new RegExp(
    `[?;\\n]+\\s*(?=\\S)|(?<!\\b[tf]ra\\s(?:\\S+\\s)?\\S+)[,.]?\\s+(?=(?:e|ed|poi)\\s+(?:poi\\s+|anche\\s+)?(?:${interrogative}|(?:le |gli |l')?(?:scadenze|fatture|f24|totale)\\b))|(?<=\\b${interrogative}.*),\\s*(?=${interrogative})`,
    "giu",
  );
  const parts = asked.split(joint).filter((part) => part.trim());
  if (parts.length < 2 || parts.length > 3) return [asked];
  const { topic, plain } = read(asked, names);
  if (["open-items", "in-and-out"].includes(topic ?? "") || debtAndCredit.test(plain)) return [asked];
  const readings = parts.map((part) => read(part, names));
  const isWhole = readings.every(
    (one) =>
      one.topic &&
      !one.isDoubtful &&
      topicOf(one.topic).answer &&
      one.asks === "data" &&
      (hasOwnTopic(one) || saysDealing(one.plain) || one.parties.length > 0),
  );
  if (!isWhole) return [asked];
  // "Quanto mi deve Rossi e quando deve pagare?" is about the same money.
  const [first, ...others] = parts as [string, ...string[]];
  const inTurn = [read(first, names)];
  for (const part of others) inTurn.push(read(part, names, inTurn.at(-1)));
  return new Set(inTurn.map(({ topic, parties }) => `${topic} ${parties.length}`)).size > 1 ? parts : [asked];
}
