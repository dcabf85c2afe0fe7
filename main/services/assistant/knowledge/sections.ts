import type { KnowledgeModule } from "../../../../shared/contracts";
import { ascending } from "../../../../shared/lists";
import { normalizeQuestion } from "../text";

/** What a module says under one heading. */
export interface KnowledgeSection {
  module: KnowledgeModule;
  title: string;
  /** How well the section fits the question. */
  score: number;
  content: string;
}

/** Cuts a module at its headings. A heading without text below it gives nothing. */
export function parseSections(module: KnowledgeModule, text: string): KnowledgeSection[] {
  const opening = "Indicazioni operative";
  const pieces = [opening, ...text.replaceAll("\r\n", "\n").split(/^#{1,4}[^\S\n]+(.+)$/m)].map((piece) =>
    piece.trim(),
  );
  const sections = pieces.flatMap((title, place) => {
    const content = pieces[place + 1];
    return place % 2 === 0 && content ? [{ module, title, score: 0, content }] : [];
  });
  return sections.length > 0 ? sections : [{ module, title: opening, score: 0, content: text.trim() }];
}

const maxSections = 5;

/** Words that are everywhere and tell nothing. */
const stopWords = new Set(
  "a ad al alla alle anche che chi con da dal dalla dati dei del della delle di e gli ha ho i il in la le lo ma mi nel nella non o per piu puo quale quali se sono su un una uno".split(
    " ",
  ),
);

function wordsOf(text: string): string[] {
  return normalizeQuestion(text)
    .split(" ")
    .filter((word) => word.length > 1 && !stopWords.has(word));
}

/**
 * The sections that fit a question best, by Okapi BM25 with a bonus for words of the title. Modules that none of them
 * comes from are represented by their first section, as long as there is room.
 */
export function retrieveSections(question: string, sections: KnowledgeSection[]): KnowledgeSection[] {
  const hits = rank(wordsOf(question), sections).slice(0, maxSections);
  const found = new Set(hits.map(({ module }) => module));
  const others = [...new Set(sections.map(({ module }) => module))].filter((module) => !found.has(module));
  const openings = others.map((module) => ({
    ...sections.find((section) => section.module === module)!,
    score: 0.001,
  }));
  return [...hits, ...openings].slice(0, maxSections);
}

function rank(question: string[], sections: KnowledgeSection[]): KnowledgeSection[] {
  const texts = sections.map((section) => ({
    section,
    words: wordsOf(`${section.title} ${section.content}`),
    title: wordsOf(section.title),
  }));
  const averageLength = texts.reduce((sum, { words }) => sum + words.length, 0) / texts.length;
  const rarity = (word: string) => {
    const holders = texts.filter(({ words }) => words.includes(word)).length;
    return Math.log(1 + (texts.length - holders + 0.5) / (holders + 0.5));
  };
  const terms = question.map((word) => ({ word, weight: rarity(word) }));

  return texts
    .map(({ section, words, title }) => {
      const saturation = 1.2 * (0.25 + (0.75 * words.length) / Math.max(1, averageLength));
      const score = terms.reduce((sum, { word, weight }) => {
        const count = words.filter((other) => other === word).length;
        if (count === 0) return sum;
        return sum + weight * ((2.2 * count) / (count + saturation) + (title.includes(word) ? 3.5 : 0));
      }, 0);
      return { ...section, score: Math.round(score * 1000) / 1000 };
    })
    .filter(({ score }) => score > 0)
    .sort(
      ascending(
        ({ score }) => -score,
        ({ module }) => module,
      ),
    );
}
