import { readdir } from "node:fs/promises";
import { join, parse, resolve } from "node:path";
import type { KnowledgeModule } from "../../../../shared/contracts";
import type { Desktop } from "../../../desktop";
import { readStoredFile } from "../../../stored-files";
import { type KnowledgeSection, parseSections, retrieveSections } from "./sections";

type Installation = Pick<Desktop, "resourcesDir">;

/** To be raised with every revision of the files. */
export const moduleKnowledgeVersion = "2026.12.24.3";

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

/** All that is told of the law and of how things are done, file by file. */
export async function allSections(installation: Installation): Promise<KnowledgeSection<string>[]> {
  const listed = await Promise.all(foldersOf(installation).map((folder) => readdir(folder).catch(() => [])));
  const files = [...new Set(listed.flat().map((name) => parse(name).name))].sort();
  const texts = await Promise.all(files.map((file) => readModule(file, installation)));
  return files.flatMap((file, place) => parseSections(file, texts[place]!));
}

function foldersOf({ resourcesDir }: Installation): string[] {
  return [resourcesDir, resolve("resources")].map((folder) => join(folder, "ai-knowledge"));
}

/** The files come with the application and change only with it, so that each is read once. */
const knownTexts = new Map<string, string>();

async function readModule(module: string, installation: Installation): Promise<string> {
  for (const folder of foldersOf(installation)) {
    const path = join(folder, `${module}.md`);
    const text = knownTexts.get(path) ?? (await readStoredFile(path));
    if (text === undefined) continue;
    knownTexts.set(path, text);
    return text;
  }
  return "Knowledge interna non disponibile nel pacchetto. Usare solo i dati della sessione e dichiarare il limite.";
}
