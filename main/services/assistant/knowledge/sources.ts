import { descending } from "../../../../shared/lists";
import { type Installation, readResource } from "../resources";
import { holdsPhrase, normalizeQuestion } from "../text";

/** A page of a public body or a rule of the house on which answers rest. */
export interface Source {
  id: string;
  title: string;
  /** "Telvara" for a rule of the house, whose address leads nowhere. */
  authority: string;
  url: string;
  /** When the source itself last changed, and when it was last looked at. */
  updatedAt: string;
  verifiedAt: string;
}

interface FiscalKnowledgeSource extends Source {
  tags: string[];
  /** What the source settles. Its longer words help to find it: whoever rewrites it changes what is found. */
  summary: string;
}

/** To be raised with every revision of the table. */
export const fiscalKnowledgeVersion = "2026.07.21.2";

/** In the order that settles ties. */
async function fiscalSources(installation: Installation): Promise<FiscalKnowledgeSource[]> {
  const [, ...entries] = (await readResource("ai-knowledge/sources.txt", installation)).split(/^## /m);
  return entries.map((entry) => {
    const [id, ...lines] = entry.trim().split("\n");
    const { tags, ...told } = Object.fromEntries(lines.map((line) => line.split(/: (.*)/, 2)));
    return { ...told, id, tags: tags.split(" / ") };
  });
}

/** What a question must say to find a source, and what each word is worth. */
function searchTerms({ tags, title, summary }: FiscalKnowledgeSource): [phrase: string, points: number][] {
  return [
    ...tags.map((tag) => [tag, 5] as [string, number]),
    ...longWords(title, 4).map((word) => [word, 2] as [string, number]),
    ...longWords(summary, 6).map((word) => [word, 1] as [string, number]),
  ];
}

function longWords(text: string, letters: number): string[] {
  return normalizeQuestion(text)
    .split(" ")
    .filter((word) => word.length >= letters);
}

/** For a question that no source fits. */
const generalRules = ["TLR-ESCALATION-001", "TLR-CONTROLLO-001"];

/** The four sources that fit a question best. */
export async function selectFiscalKnowledge(question: string, installation: Installation): Promise<Source[]> {
  const text = normalizeQuestion(question);
  const sources = await fiscalSources(installation);
  const found = sources
    .map((source) => ({
      source,
      score: searchTerms(source).reduce((sum, [phrase, points]) => sum + (holdsPhrase(text, phrase) ? points : 0), 0),
    }))
    .filter(({ score }) => score > 0)
    .sort(descending(({ score }) => score))
    .slice(0, 4);
  return found.length > 0 ? found.map(({ source }) => source) : sources.filter(({ id }) => generalRules.includes(id));
}

/** The sources as a language model is told of them. */
export function formatKnowledgeReferences(sources: readonly Source[]): string {
  return sources
    .map(
      ({ id, title, authority, updatedAt, verifiedAt, url }) =>
        `[${id}] ${title} (${authority}), fonte aggiornata ${updatedAt}, verificata ${verifiedAt} - ${url}`,
    )
    .join("\n");
}
