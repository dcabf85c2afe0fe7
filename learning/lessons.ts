import { createHash } from "node:crypto";
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { allSections } from "../main/services/assistant/knowledge/guidance";
import type { Installation } from "../main/services/assistant/resources";

// All that Kelvo's reader is taught from. What is written between two lessons waits in `learning/untaught.txt`: it goes into a
// file of questions before the next one.

const questions = "learning/questions";
export const installation = { resourcesDir: "resources" } as Installation;

interface Lessons {
  /** Conversations, as `examples.ts` has them. */
  texts: string[];
  /** The texts that they may ask for. */
  sections: string[];
  /** Tells whether a net was taught from just these, in whatever order. */
  mark: string;
}

export async function readLessons(): Promise<Lessons> {
  const files = (await readdir(questions)).sort();
  const talks = await Promise.all(files.map((name) => readFile(join(questions, name), "utf8")));
  // The questions that stand beside a text ask for it.
  const sections = await allSections(installation);
  const texts = [
    ...talks,
    ...sections
      .filter(({ questions: own }) => own.length > 0)
      .map(({ id, questions: own }) => own.map((one) => `= ${one} | text=${id}`).join("\n")),
  ];
  const words = await readFile("resources/ai-reading/words.txt", "utf8");
  return {
    texts,
    sections: sections.map(({ id }) => id),
    mark: createHash("sha256")
      .update([...texts.toSorted(), words].join("\n"))
      .digest("hex")
      .slice(0, 16),
  };
}
