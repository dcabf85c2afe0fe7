/*
 * Checks the stored net against the lessons it was trained from, then tries training itself on a
 * handful of made-up sentences. The net, the lessons and the word list are loaded once while the
 * first block is collected, and its tests share them. Those tests compare the net's stored mark,
 * labels and sample with what the lessons give now. The last test needs none of that: it trains a
 * small net and puts the same questions to it and to its packed copy.
 */
import { readFile } from "node:fs/promises";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { unknownLabels } from "../../../learning/labels";
import { installation, readLessons } from "../../../learning/lessons";
import { sampleOf } from "../../../learning/sample";
import { train } from "../../../learning/train";
import { wordsOf } from "../../../main/services/assistant/reading/language";
import { guess, pack, unpack } from "../../../main/services/assistant/reading/net";

describe("what was learnt", async () => {
  const net = unpack(await readFile("resources/ai-reading/net.bin"));
  const { texts, sections, mark } = await readLessons();
  const language = await wordsOf(installation, net.words);

  test("is from today's lessons: after a change `npm run learn` learns them anew", () => {
    expect(net.mark).toBe(mark);
  });

  test("asks for nothing that isn't there, nor does any lesson", () => {
    expect(unknownLabels(texts, language, sections)).toEqual([]);
    // "again" is a text label without a section of its own, so it is left out before the
    // comparison.
    expect(net.labels.text.filter((id) => id !== "again" && !sections.includes(id))).toEqual([]);
  });

  test("is read as it was taught: once many questions are looked at otherwise, `npm run learn` learns anew", () => {
    // The sample is taken as on the day of teaching, or words that depend on the date could be
    // read otherwise. Only Date is faked, so real timers go on running.
    vi.useFakeTimers({ now: new Date(`${net.taughtOn}T12:00:00Z`), toFake: ["Date"] });
    onTestFinished(() => void vi.useRealTimers());
    const now = sampleOf(texts, language);
    const taught = Object.entries(net.sample!);
    // With 300 stored questions, 9 may differ and 10 are too many.
    const otherwise = taught.filter(([question, mark]) => now[question] !== mark).map(([question]) => question);
    expect(taught.length).toBeGreaterThan(100);
    // A rule for one word more changes a few.
    expect(otherwise.length, otherwise.join("; ")).toBeLessThan(taught.length / 30);
  });

  test.each([
    ["sales/open when party=spoken", true],
    ["purchases+taxes/late per=month first=most-amount+1 time=?", true],
    ["text=again", true],
    ["elsewhere", true],
    [`text=${sections[0]}`, true],
    ["text=legge-iva/Un nome di prima", false],
    ["sales/opne", false],
    ["sales+taxs", false],
    ["taxes/open whn", false],
    ["taxes kind=iva+lipes", false],
    ["collections tme=own", false],
    ["collections time=yesterday", false],
    ["collections party=xcliente", false],
  ])("a lesson may ask for %j: %s", (written, isKnown) => {
    // An unknown label comes back whole, as it was written, not just its wrong part.
    expect(unknownLabels([`= domanda | ${written}`], language, sections)).toEqual(isKnown ? [] : [written]);
  });
});

test("a net reads questions that it has never seen, and reads them alike from its file", () => {
  const lessons = [
    { said: ["quanto mi deve", "chi mi deve ancora", "deve pagarmi"], labels: { what: "sales/open/-", ask: "amount" } },
    { said: ["quando scade", "quando devo versare", "quando pago"], labels: { what: "taxes/open/-", ask: "when" } },
    { said: ["che iva metto", "iva su un libro", "che aliquota ha"], labels: { what: "text", text: "rates" } },
  ];
  const examples = lessons.flatMap(({ said, labels }) =>
    [...said, ...said, ...said, ...said].map((text) => ({ features: text.split(" "), labels, before: {} })),
  );
  // Two subjects, four phrases and four copies make 32 examples in which the subject before is
  // also the answer.
  const goingOn = ["sales/open/-", "taxes/open/-"].flatMap((what) =>
    ["e a maggio", "e a luglio", "e prima", "a marzo"].flatMap((text) => {
      const one = { features: text.split(" "), labels: { what }, before: { what } };
      return [one, one, one, one];
    }),
  );
  const net = train([...examples, ...goingOn]);
  for (const one of [net, unpack(pack(net))]) {
    // "deve ancora" and "e a marzo" are no lessons themselves, though their words occur in some.
    const of = (text: string, before = {}) => guess(one, text.split(" "), before);
    expect(of("deve ancora").rows[0]!.label).toBe("sales/open/-");
    expect(of("quando versare").of("ask", "taxes/open/-")[0]!.label).toBe("when");
    expect(of("aliquota libro").of("text", "text")[0]!.label).toBe("rates");
    // Nothing was ever asked so after a text.
    for (const what of ["text", "sales/open/-"]) expect(of("e a marzo", { what }).rows[0]!.label).toBe(what);
  }
});
