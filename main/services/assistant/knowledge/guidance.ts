import { readdir } from "node:fs/promises";
import { join, parse } from "node:path";
import type { KnowledgeModule } from "../../../../shared/contracts";
import { type Installation, readResource } from "../resources";
import { type KnowledgeSection, parseSections, retrieveSections } from "./sections";

/** To be raised with every revision of the files. */
export const moduleKnowledgeVersion = "2026.12.26.1";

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
  const known = await Promise.all(modules.map((module) => sectionsOf(module, installation)));
  const sections = retrieveSections(question, known.flat());
  const guidance = sections.map(({ module, title, content }) => `## ${module} / ${title}\n${content}`).join("\n\n");
  return { modules, sections, guidance };
}

/** All that is told of the law and of how things are done, file by file. */
export async function allSections(installation: Installation): Promise<KnowledgeSection<string>[]> {
  const folders = [installation.resourcesDir, "resources"].map((folder) => join(folder, "ai-knowledge"));
  const listed = await Promise.all(folders.map((folder) => readdir(folder).catch(() => [])));
  const guidance = listed.flat().filter((name) => name.endsWith(".md"));
  const files = [...new Set(guidance.map((name) => parse(name).name))].sort();
  const sections = await Promise.all(files.map((file) => sectionsOf(file, installation)));
  return sections.flat();
}

/** What one file tells. */
export async function sectionsOf<File extends string>(
  file: File,
  installation: Installation,
): Promise<KnowledgeSection<File>[]> {
  const text = await readResource(`ai-knowledge/${file}.md`, installation).catch(
    () => "Knowledge interna non disponibile nel pacchetto. Usare solo i dati della sessione e dichiarare il limite.",
  );
  return parseSections(file, text);
}
