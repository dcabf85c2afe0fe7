/*
 * Checks how questions find their knowledge: official sources, modules, and sections cut out of
 * the module files. One part works on short texts made up here, which pins the parser and the
 * scores. Another reads the files in "resources" and holds them against the code that refers to
 * them, so that a renamed heading, button or figure shows up as a failure. The last test uses a
 * folder of its own to see when files are read.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { isIntent } from "../../../main/services/assistant/everyday/answers";
import { allSections, loadKnowledgeModules } from "../../../main/services/assistant/knowledge/guidance";
import { selectKnowledgeModules } from "../../../main/services/assistant/knowledge/modules";
import { doers, places } from "../../../main/services/assistant/knowledge/places";
import { parseSections, retrieveSections } from "../../../main/services/assistant/knowledge/sections";
import { formatKnowledgeReferences, selectFiscalKnowledge } from "../../../main/services/assistant/knowledge/sources";
import { plainText } from "../../../main/services/assistant/reading/words";
import { figures } from "../../../main/services/assistant/writer/own-figures";
import { aiProfessionalBenchmarkCases } from "../../../shared/ai-professional-benchmark";

const installation = { resourcesDir: "resources" };
/**
 * Keeps the ids in the order they are found, and the tables compare that order as well.
 */
const sourcesOf = async (question: string) => (await selectFiscalKnowledge(question, installation)).map(({ id }) => id);

// An empty question and one about the weather get the same two sources, so a caller has something
// to cite even if nothing fits. Capitals, hyphens and question marks don't get in the way of a
// match.
test.each([
  ["", ["TLR-ESCALATION-001", "TLR-CONTROLLO-001"]],
  ["Che tempo fa?", ["TLR-ESCALATION-001", "TLR-CONTROLLO-001"]],
  ["F24?", ["ADE-F24-ONLINE-001", "F24-TRIBUTI-001"]],
  ["REVERSE-CHARGE", ["ADE-FE-COMPILAZIONE-2024", "TLR-ESCALATION-001", "IVA-DPR633-001"]],
  [
    "ravvedimento",
    ["TU-SANZIONI-RAVV-2026", "RIFORMA-SANZIONI-2024", "ADE-CODICI-RAVV-IVA", "ADE-CODICI-RAVV-RITENUTE"],
  ],
  ["Agenzia delle Entrate", ["ADE-FE-001", "ADE-FE-GUIDA-001", "ADE-FE-COMPILAZIONE-2024", "ADE-F24-ONLINE-001"]],
  ["1,60%", ["GU-INTERESSI-LEGALI-2026"]],
  ["consegna", ["AGID-PEC-001"]],
  ["fatture", ["ADE-FE-COMPILAZIONE-2024", "IVA-REGISTRI-002"]],
])("%j finds its sources", async (question, expected) => {
  expect(await sourcesOf(question)).toEqual(expected);
});

test("every reference question finds a source that answers it", async () => {
  // `Promise.all` keeps the order of the cases, and the filter below relies on it when it looks up
  // the result by place.
  const found = await Promise.all(aiProfessionalBenchmarkCases.map(({ question }) => sourcesOf(question)));
  const missed = aiProfessionalBenchmarkCases.filter(
    ({ expectedSourceAnyOf }, place) => !found[place]!.some((id) => expectedSourceAnyOf.includes(id)),
  );
  // The number is pinned because an empty list of cases would pass the check on the missed ones
  // without testing anything.
  expect(aiProfessionalBenchmarkCases).toHaveLength(51);
  expect(missed).toEqual([]);
});

test("references name each source on a line of its own", async () => {
  const references = formatKnowledgeReferences(await selectFiscalKnowledge("F24?", installation));
  expect(references.split("\n")).toEqual([
    "[ADE-F24-ONLINE-001] Agenzia Entrate - Servizi telematici F24 (Agenzia Entrate), fonte aggiornata 2026-07-21, verificata 2026-07-21 - https://telematici.agenziaentrate.gov.it/Main/index.jsp",
    expect.stringMatching(/^\[F24-TRIBUTI-001\] /),
  ]);
});

// Four modules are the most that come back: five subjects in the last row leave three of them and
// the one on the limits of responsibility. That one closes each list that isn't empty.
test.each([
  ["", []],
  ["Buona idea", []],
  ["PEC o F24?", ["f24", "pec", "limiti-responsabilita"]],
  ["mancata consegna", ["sdi", "pec", "limiti-responsabilita"]],
  ["fattura, SDI, PEC, F24 e banca", ["banca", "f24", "fatture", "limiti-responsabilita"]],
])("%j leads to its modules", async (question, expected) => {
  expect(await selectKnowledgeModules(question, installation)).toEqual(expected);
});

test("a file is cut at its headings of up to four levels", () => {
  // The text holds the edge cases: Windows line ends, a heading with nothing below it, which gives
  // no section, and spaces after a title. Five signs, or one without a space, make no heading and
  // stay in the body. What stands before the first heading gets a default title.
  const text = "Prima.\r\n# Vuota\r\n## Due  \r\nCorpo\r\n##### Non titolo\r\n#neanche\r\n\r\n#### Tre\r\n\r\nFine\r\n";
  expect(parseSections("pec", text).map(({ title, content }) => [title, content])).toEqual([
    ["Indicazioni operative", "Prima."],
    ["Due", "Corpo\n##### Non titolo\n#neanche"],
    ["Tre", "Fine"],
  ]);
  // A file with nothing but a heading would give no section at all, so the heading itself is kept
  // as its content.
  expect(parseSections("pec", "# Solo titolo\n")).toMatchObject([
    { title: "Indicazioni operative", content: "# Solo titolo" },
  ]);
});

/**
 * Goes through the parser, so that these sections have the same fields as those read from files.
 */
const section = (module: "pec" | "sdi" | "f24", title: string, content: string) =>
  parseSections(module, `# ${title}\n${content}`)[0]!;

test("what fits the question comes first, then what opens the other modules", () => {
  const sections = [
    section("pec", "Apertura", "Testo della casella"),
    section("pec", "Ricevute", "La ricevuta prova la consegna"),
    section("sdi", "Coda", "Documenti in attesa"),
    section("f24", "Quietanza", "Prova del versamento"),
  ];
  // This is the BM25 weight of a word found in one of four sections: (4 - 1 + 0,5) / (1 + 0,5) =
  // 3,5 / 1,5, with a length of 4 against a mean of 3,25. It comes to 1,20 x 2,2 / 2,41 = 1,1.
  // "Apertura" doesn't match and is left out, as its module is there already; the other two
  // modules come in with a token score of 0,001.
  const found = retrieveSections("Quale ricevuta?", sections);
  expect(found.map(({ title, score }) => [title, score])).toEqual([
    // ln(1 + 3.5 / 1.5) * 2.2 / (1 + 1.2 * (0.25 + 0.75 * 4 / 3.25))
    ["Ricevute", 1.1],
    ["Coda", 0.001],
    ["Quietanza", 0.001],
  ]);
  const [title, twice] = ["coda", "coda coda"].map((question) => retrieveSections(question, sections)[0]!.score);
  // A word in the title weighs far more than the 1,1 of one in the text, and a word asked twice
  // counts twice.
  expect(title).toBeGreaterThan(4);
  expect(twice).toBeCloseTo(2 * title!, 2);
});

test("what is known of a section stands before its text", () => {
  // The block ends at the first blank line. A line in it without a key, such as the third, carries
  // on the questions above.
  const text = `# Contanti
Domande: limite contanti / posso incassare 6.000 euro in contanti
tetto contante
Vale: dal 1/1/2023 fino al 31/12/2026
Fonte: Normattiva, D.Lgs. 231/2007 https://www.normattiva.it/uri-res/N2Ls?urn:1
Accanto: vatToPay, lateTaxes
Scadenze: lipe, cu
Chi: studio
Dove: kanban
Altrimenti: banca/Pagare un fornitore

Sotto i 5.000 euro.

- **Stipendi**: mai.`;
  // Slashes part the questions but not the number of a law, and the days become ISO dates. The
  // authority is what stands before the comma of the source. `score` stays 0 until a question is
  // held against the section.
  expect(parseSections("legge-incassi", text)).toEqual([
    {
      id: "legge-incassi/Contanti",
      module: "legge-incassi",
      title: "Contanti",
      score: 0,
      content: "Sotto i 5.000 euro.\n\n- **Stipendi**: mai.",
      questions: ["limite contanti", "posso incassare 6.000 euro in contanti", "tetto contante"],
      from: "2023-01-01",
      until: "2026-12-31",
      sources: [
        expect.objectContaining({
          title: "Normattiva, D.Lgs. 231/2007",
          authority: "Normattiva",
          url: "https://www.normattiva.it/uri-res/N2Ls?urn:1",
        }),
      ],
      beside: ["vatToPay", "lateTaxes"],
      dueDatesOf: ["lipe", "cu"],
      doer: "studio",
      place: "kanban",
      instead: "banca/Pagare un fornitore",
    },
  ]);
});

describe("the guidance that comes with the application", async () => {
  // Awaited while the tests are collected, so that the sections are there for each test of the
  // group.
  const sections = await allSections(installation);
  const textOf = (those: typeof sections) => those.map(({ content }) => content).join("\n");

  test.each([
    "PEC, backup e regole automatiche",
    "F24, radar normativo e Core",
    "kanban, bilancio e ravvedimento",
    "fatture, SDI e banca",
    "prima nota, IVA e commercialista",
  ])("has a file for each of %s", async (question) => {
    const modules = await selectKnowledgeModules(question, installation);
    const { sections } = await loadKnowledgeModules(modules, question, installation);
    expect(modules).toHaveLength(4);
    // The default title would mean that a file wasn't found or has text before its first heading.
    expect(sections.map(({ title }) => title)).not.toContain("Indicazioni operative");
  });

  test("names nothing that isn't there beside a text", () => {
    const ids = new Set(sections.map(({ id }) => id));
    // Four kinds of names are checked, each against the table it points into: figures or intents,
    // doers, places, and ids of other sections. Fields that aren't set are passed over. The result
    // lists the names themselves, so a failure shows what to correct.
    const missing = sections.flatMap(({ beside, doer, place, instead, outcome, ifSent, ifUnsent, ifRefused }) => [
      ...beside.filter((name) => !(name in figures) && !isIntent(name)),
      ...[doer].filter((name) => name && !(name in doers)),
      ...[place].filter((name) => name && !(name in places)),
      ...[instead, outcome, ifSent, ifUnsent, ifRefused].filter((id) => id && !ids.has(id)),
    ]);
    expect(missing).toEqual([]);
    // A question that begins like "Parola:" is a key the parser didn't know, perhaps misspelt, and
    // so took for one more question.
    expect(sections.flatMap(({ questions }) => questions.filter((one) => /^[A-Z][a-z]+:/.test(one)))).toEqual([]);
  });

  test("has each question beside one text", () => {
    // The questions are compared in their plain form, so two spellings of one question count as a
    // repetition. `indexOf` finds the first place, which leaves the later ones in the list.
    const all = sections.flatMap(({ questions }) => questions.map(plainText));
    expect(all.filter((one, place) => all.indexOf(one) !== place)).toEqual([]);
  });

  test("names numbers only where it tells the law, since a model may take any for one of the data", () => {
    const ways = sections.filter(({ module }) => !module.startsWith("legge-"));
    // "F24" passes, as there is no word boundary between its letter and its digits. Without a
    // match the result is null, not an empty list.
    expect(textOf(ways).match(/\b\d+\b/g)).toBeNull();
  });

  const codeOf = (folder: string) =>
    readdirSync(folder, { recursive: true, encoding: "utf8" })
      .filter((path) => path.endsWith(".ts"))
      .map((path) => readFileSync(`${folder}/${path}`, "utf8"))
      .join("\n");

  test("has each text of the law that answers quote, with the page it rests on", () => {
    // The calls are found in the source text, so their headings have to be written as plain
    // strings in double quotes. A heading passed through a variable wouldn't be seen here.
    const quoting = [...codeOf("main/services/assistant").matchAll(/\bquoted\(((?:\s*"[^"]+",?)+)\s*\)/g)];
    const quoted = quoting.flatMap(([, headings]) => [...headings!.matchAll(/"([^"]+)"/g)].map(([, one]) => one!));
    const there = sections.filter(({ module, sources }) => module === "legge-richiami" && sources.length > 0);
    // Equality works both ways: a quoted heading needs a section with a source, and a section that
    // no answer quotes fails as well.
    expect([...new Set(quoted)].sort()).toEqual(there.map(({ title }) => title).sort());
  });

  test("calls the application's own views and buttons by their names", () => {
    const page = codeOf("renderer");
    // Whatever stands in double quotes within a line counts as a name on the screen and has to
    // occur literally in the renderer's code. Other quotations in the guidance would fail here.
    const names = [...textOf(sections).matchAll(/"([^"\n]+)"/g)].map(([, name]) => name!);
    expect(names.filter((name) => !page.includes(name))).toEqual([]);
  });
});

test("files are sought until they are there, and read once", async () => {
  const resourcesDir = mkdtempSync(join(tmpdir(), "telvara-knowledge-"));
  onTestFinished(() => rmSync(resourcesDir, { recursive: true }));
  // The working directory is moved as well, so that the project's own files can't be found by way
  // of it.
  vi.spyOn(process, "cwd").mockReturnValue(resourcesDir);
  const file = join(resourcesDir, "ai-knowledge", "pec.md");
  const load = async () => (await loadKnowledgeModules(["pec"], "Quale ricevuta?", { resourcesDir })).guidance;

  // This call has to come before the file is written: it shows that a failed search isn't
  // remembered. Other tests have read "pec" from "resources" by now, so what is kept must belong
  // to a folder, not to the name of the module.
  expect(await load()).toMatch(/^## pec \/ Indicazioni operative\nKnowledge interna non disponibile nel pacchetto/);
  mkdirSync(join(resourcesDir, "ai-knowledge"));
  writeFileSync(file, "# Ricevute\nDue ricevute.");
  expect(await load()).toBe("## pec / Ricevute\nDue ricevute.");
  writeFileSync(file, "# Altro\nTesto.");
  // The file has changed, but the first text is still given: once found, it is kept for as long as
  // the process runs.
  expect(await load()).toBe("## pec / Ricevute\nDue ricevute.");
});
