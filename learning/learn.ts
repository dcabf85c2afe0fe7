import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { netFile, wordsOf } from "../main/services/assistant/reading/language";
import { pack } from "../main/services/assistant/reading/net";
import { plainText } from "../main/services/assistant/reading/words";
import { todayUtc } from "../shared/dates";
import { examplesIn, type Talks } from "./examples";
import { unknownLabels } from "./labels";
import { installation, readLessons } from "./lessons";
import { sampleOf } from "./sample";
import { train } from "./train";

// Learns from all examples what questions ask for, and writes it down for the application.

/** Words that are used at least three times; one that only one person writes so may be a slip of the pen. */
function wordsUsed(texts: readonly string[]): [string, number][] {
  const counts = new Map<string, number>();
  const said = texts.flatMap((text) => text.split("\n").flatMap((line) => /^[=>+] (.*)\|/.exec(line)?.[1] ?? []));
  for (const word of said.flatMap((one) => plainText(one).split(" ")).filter((one) => /^[a-z]+$/.test(one)))
    counts.set(word, (counts.get(word) ?? 0) + 1);
  return [...counts].filter(([, count]) => count > 2);
}

const { texts, sections, mark } = await readLessons();
const words = wordsUsed(texts);
const language = await wordsOf(installation, words);
const unknown = unknownLabels(texts, language, sections);
if (unknown.length > 0) throw new Error(`Nessuno conosce: ${unknown.join("; ")}`);
const talks: Talks = { own: [], firm: [] };
const examples = texts.flatMap((text) => examplesIn(text, language, talks));
console.log(`${examples.length} domande`);
const taught = { mark, taughtOn: todayUtc(), sample: sampleOf(texts, language) };
const file = pack({ ...train(examples, words, console.log), ...taught });
await writeFile(join(installation.resourcesDir, netFile), file);
console.log(`${netFile}: ${(file.length / 1e6).toFixed(1)} MB`);
