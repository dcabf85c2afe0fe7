import { createHash } from "node:crypto";
import type { Words } from "../main/services/assistant/reading/language";
import { examplesIn, lessonIn } from "./examples";

// What the code that reads questions makes of some of them. A net reads worse what it wasn't taught from, and nothing would
// tell so: the code of each day is held against that of the day on which the net was taught.

/** How many talks go by for each that is looked at. */
const distance = 120;

/** Conversations, each with who asks; of a question beside a text it is the only one. */
function talksIn(texts: readonly string[]): string[][] {
  const talks: string[][] = [];
  for (const text of texts) {
    let asker = "";
    for (const line of text.split("\n")) {
      if (line.startsWith("@")) asker = line;
      else if (line.startsWith("=")) talks.push([asker, line]);
      else talks.at(-1)?.push(line);
    }
  }
  return talks;
}

/** Some hundred questions: by the first of each talk a mark of what is looked at in all of them. */
export function sampleOf(texts: readonly string[], language: Words): Record<string, string> {
  const marks: Record<string, string> = {};
  for (const talk of talksIn(texts).filter((_, place) => place % distance === 0)) {
    const [first] = talk.flatMap((line) => lessonIn(line)?.questions ?? []);
    if (!first) continue;
    const looked = examplesIn(talk.join("\n"), language).map(({ features }) => features.toSorted());
    marks[first] = createHash("sha256").update(JSON.stringify(looked)).digest("hex").slice(0, 8);
  }
  return marks;
}
