import { join, resolve } from "node:path";
import type { KnowledgeModule } from "../../../../shared/contracts";
import type { Desktop } from "../../../desktop";
import { readStoredFile } from "../../../stored-files";
import { holdsPhrase, normalizeQuestion } from "../text";
import { moduleKeywords } from "./modules";
import { type KnowledgeSection, parseSections, retrieveSections } from "./sections";

type Installation = Pick<Desktop, "resourcesDir">;

/** To be raised with every revision of the files. */
export const moduleKnowledgeVersion = "2026.12.23.2";

export interface ModuleKnowledge {
  modules: KnowledgeModule[];
  /** The best first. */
  sections: KnowledgeSection[];
  /** The sections as a language model reads them. */
  guidance: string;
}

/** What the guidance of some modules says to a question. */
export async function loadKnowledgeModules(
  modules: KnowledgeModule[],
  question: string,
  installation: Installation,
): Promise<ModuleKnowledge> {
  const texts = await Promise.all(modules.map((module) => readModule(module, installation)));
  const sections = retrieveSections(
    question,
    modules.flatMap((module, place) => parseSections(module, texts[place]!)),
  );
  const guidance = sections.map(({ module, title, content }) => `## ${module} / ${title}\n${content}`).join("\n\n");
  return { modules, sections, guidance };
}

/** Whatever the application is about. */
const general = /^(aziend|client|fornitor|document|fattur|dati|studio|impres|lavor|pagat|pagare|incassat)/;

/** Words in more sections than that tell nothing, unless a title speaks of them. */
const few = 3;

/** The one section of all modules that explains what a few words are about. */
export async function findExplanation(
  words: readonly string[],
  installation: Installation,
): Promise<KnowledgeSection | undefined> {
  const modules = Object.keys(moduleKeywords) as KnowledgeModule[];
  const texts = await Promise.all(modules.map((module) => readModule(module, installation)));
  const sections = modules.flatMap((module, place) => parseSections(module, texts[place]!));
  const inAnyNumber = words.flatMap((word) => [
    word,
    ...["a", "e", "i", "o"].map((end) => word.replace(/[aeio]$/, end)),
  ]);
  const [best] = retrieveSections([...new Set(inAnyNumber)].join(" "), sections);
  if (!best || best.score < 1) return undefined;
  const all = sections.map(({ title, content }) => normalizeQuestion(`${title} ${content}`));
  const [title, text] = [normalizeQuestion(best.title), normalizeQuestion(`${best.title} ${best.content}`)];
  const tells = (word: string) => {
    if (word.length < 5 || general.test(word) || !holdsPhrase(text, word)) return false;
    const holders = all.filter((one) => holdsPhrase(one, word)).length;
    return holders <= few || (holders <= 2 * few && holdsPhrase(title, word));
  };
  return inAnyNumber.some(tells) ? best : undefined;
}

/** The files come with the application and change only with it, so that each is read once. */
const knownTexts = new Map<string, string>();

async function readModule(module: KnowledgeModule, { resourcesDir }: Installation): Promise<string> {
  for (const folder of [resourcesDir, resolve("resources")]) {
    const path = join(folder, "ai-knowledge", `${module}.md`);
    const text = knownTexts.get(path) ?? (await readStoredFile(path));
    if (text === undefined) continue;
    knownTexts.set(path, text);
    return text;
  }
  return "Knowledge interna non disponibile nel pacchetto. Usare solo i dati della sessione e dichiarare il limite.";
}
