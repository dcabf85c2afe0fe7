import { todayUtc } from "../../../../shared/dates";
import type { Installation } from "../resources";
import { formatIsoDate } from "../text";
import { sectionsOf } from "./guidance";
import type { KnowledgeSection } from "./sections";
import type { Source } from "./sources";

/** What an answer with a text of its own takes from the law: figures and days, which change with the years. */
export interface Quote {
  text: string;
  /** What the text ends with once it is past its last day. */
  outdated?: string;
  until?: string;
  sources: Source[];
}

/** Of several headings that of today counts. Without one, what held last is told as such. */
export type Quotes = (...headings: string[]) => Quote;

export async function readQuotes(installation: Installation): Promise<Quotes> {
  const all = await sectionsOf("legge-richiami", installation);
  return (...headings) => {
    const today = todayUtc();
    const begun = all.filter(({ title, from }) => headings.includes(title) && !(from && from > today));
    const found = begun.find((section) => !isPast(section)) ?? begun.at(-1);
    if (!found) return { text: "", sources: [] };
    const warning = outdated(found);
    return {
      text: [found.content, warning].filter(Boolean).join(" "),
      outdated: warning,
      until: found.until,
      sources: found.sources,
    };
  };
}

function isPast({ until }: Pick<KnowledgeSection, "until">): boolean {
  return until !== undefined && until < todayUtc();
}

/** A text past its last day isn't told as what holds now. */
export function outdated(section: Pick<KnowledgeSection, "until" | "sources">): string | undefined {
  if (!isPast(section)) return undefined;
  const [page] = section.sources;
  return `Attenzione: questo valeva fino al ${formatIsoDate(section.until!)}. Chiedi al commercialista se è cambiato${page ? `, o controlla qui: ${page.url}` : "."}`;
}
