import type { KnowledgeModule } from "../../../../shared/contracts";
import { dateIso } from "../../../../shared/dates";
import { ascending } from "../../../../shared/lists";
import { normalizeQuestion } from "../text";
import type { Source } from "./sources";

/** What a file says under one heading. */
export interface KnowledgeSection<File extends string = KnowledgeModule> {
  /** File and title: "legge-incassi/Contanti". */
  id: string;
  module: File;
  title: string;
  /** How well the section fits the question. */
  score: number;
  content: string;
  /** How people ask for it. */
  questions: string[];
  /** The first and the last day on which it holds; without one it held before or has no end. */
  from?: string;
  until?: string;
  sources: Source[];
  /** Figures of the company's own that are told beside it, by their names. */
  beside: string[];
  /** The kinds of taxes whose days it tells, for whoever has none in the data. */
  dueDatesOf: string[];
  /** Who alone may do it, and where it is done if not where the rest of its file is: names of `places.ts`. */
  doer?: string;
  place?: string;
  /** The section that tells all others how they come to the same. */
  instead?: string;
  /** The section that tells what follows if it isn't kept: the fine, or what late payment costs. */
  outcome?: string;
  /** The section that is right for a document that was sent, that wasn't, or that was refused. */
  ifSent?: string;
  ifUnsent?: string;
  ifRefused?: string;
}

/** Cuts a file at its headings. A heading without text below it gives nothing. */
export function parseSections<File extends string>(module: File, text: string): KnowledgeSection<File>[] {
  const opening = "Indicazioni operative";
  const pieces = [opening, ...text.replaceAll("\r\n", "\n").split(/^#{1,4}[^\S\n]+(.+)$/m)].map((piece) =>
    piece.trim(),
  );
  const sections = pieces.flatMap((title, place) => {
    const body = pieces[place + 1];
    return place % 2 === 0 && body ? [sectionOf(module, title, body)] : [];
  });
  return sections.length > 0 ? sections : [sectionOf(module, opening, text.trim())];
}

const isFact = /^(?:Domande|Vale|Fonte|Accanto|Scadenze|Chi|Dove|Altrimenti|Se no|Inviata|Non inviata|Scartata): */;

/**
 * What is known of a section stands before its text, up to the first blank line: "Vale: dal 1/1/2026 fino al 31/12/2026",
 * "Fonte: title address", names of other things, and in all other lines the questions, "Domande: ... / ...".
 */
function sectionOf<File extends string>(module: File, title: string, body: string): KnowledgeSection<File> {
  const [head, ...rest] = body.split(/\n\s*\n/);
  const isKnown = isFact.test(head!);
  const lines = isKnown ? head!.split("\n") : [];
  const told = (name: string) =>
    lines.flatMap((line) => (line.startsWith(`${name}:`) ? [line.replace(isFact, "")] : []));
  const names = (name: string) => told(name).flatMap((line) => line.split(/,\s*/));
  const [validity = ""] = told("Vale");
  return {
    id: `${module}/${title}`,
    module,
    title,
    score: 0,
    content: isKnown ? rest.join("\n\n") : body,
    questions: lines
      .filter((line) => line.startsWith("Domande:") || !isFact.test(line))
      .flatMap((line) => line.replace(isFact, "").split(" / ")),
    from: dayIn("dal", validity),
    until: dayIn("al", validity),
    sources: told("Fonte").map(sourceOf),
    beside: names("Accanto"),
    dueDatesOf: names("Scadenze"),
    doer: told("Chi")[0],
    place: told("Dove")[0],
    instead: told("Altrimenti")[0],
    outcome: told("Se no")[0],
    ifSent: told("Inviata")[0],
    ifUnsent: told("Non inviata")[0],
    ifRefused: told("Scartata")[0],
  };
}

/** When the texts were last held against their sources. */
const checkedAt = "2026-12-26";

/** "Agenzia delle Entrate, acconto IVA https://..." */
function sourceOf(text: string): Source {
  const [, title, url] = /^(.*?)\s+(https:\S+)$/.exec(text)!;
  return {
    id: url!,
    title: title!,
    authority: title!.split(",")[0]!,
    url: url!,
    updatedAt: checkedAt,
    verifiedAt: checkedAt,
  };
}

function dayIn(word: string, text: string): string | undefined {
  const [, day, month, year] = new RegExp(`\\b${word} (\\d+)/(\\d+)/(\\d{4})`).exec(text) ?? [];
  return year && dateIso(Number(year), Number(month), Number(day));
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
