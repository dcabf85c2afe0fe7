/*
 * Pins down which lines textFor returns when a text made of an opening and of cases written as "-
 * **Name**: words" meets a question. The question chooses the case, helped by what is known of the
 * asker (tax regime, INPS, legal form), by the title and by what was spoken of before. Two further
 * options, again and repeated, change the answer once the same text has already been told. Most
 * tests look only at the first line, because the order of the lines is what they are about.
 */
import { expect, test } from "vitest";
import { textFor } from "../../../main/services/assistant/knowledge/cases";

const opening = "Dipende dal cliente.";
/**
 * The blank line after the opening is there on purpose: no expected result below has an empty
 * line, so textFor has to drop it.
 */
const short = {
  content: `${opening}

- **Casa privata**: 10%.
- **Ufficio o negozio**: N6.7.
- **Regime forfettario**: mai IVA.`,
};
/**
 * Eight cases are enough to count as a long section, where cases that don't fit are only named.
 * The three cases of short are still told in full.
 */
const codes = ["N1", "N2.1", "N2.2", "N3.1", "N4", "N5", "N6.3", "N6.7"];
const long = { content: codes.map((code) => `- **${code}**: caso ${code}`).join("\n") };

// The plural "uffici" has to find "Ufficio o negozio". With isFlatRate false the flat-rate case
// disappears; with true it is the only one left and loses its dash and asterisks; with undefined
// all lines stay in their written order.
test.each<[string, string, boolean | undefined, string[]]>([
  [
    "the case that is called so comes first, and nothing is lost",
    "pulisco gli uffici",
    false,
    ["- **Ufficio o negozio**: N6.7.", opening, "- **Casa privata**: 10%."],
  ],
  ["under the flat rate nothing else holds", "pulisco gli uffici", true, ["Regime forfettario: mai IVA."]],
  [
    "whose regime isn't known reads all",
    "che iva metto",
    undefined,
    [opening, "- **Casa privata**: 10%.", "- **Ufficio o negozio**: N6.7.", "- **Regime forfettario**: mai IVA."],
  ],
])("%s", (_what, question, isFlatRate, lines) => {
  expect(textFor(short, { question, isFlatRate }).split("\n")).toEqual(lines);
});

// As with the flat rate, a known fact that settles the matter leaves one case, told as a plain
// sentence without list marks, and even the opening goes.
test("who pays INPS by himself hears of nobody else's instalments", () => {
  const content = "Quattro rate.\n- **Gestione separata**: con le tasse.\n- **Sopra il minimale**: a giugno.";
  expect(textFor({ content }, { question: "quando pago l'inps?", isSeparate: true })).toBe(
    "Gestione separata: con le tasse.",
  );
});

test.each<[string, string, string]>([
  ["whose legal form is known hears of it first", "quante tasse pago?", "- **Srl**: IRES."],
  ["who names another asks for that", "e una snc?", "- **Snc o sas**: i soci."],
])("%s", (_what, question, first) => {
  // Srl is written last, so it can come first only through legalForm. In the second row the "snc"
  // of the question outweighs that same legalForm.
  const content = "Dipende dall'impresa.\n- **Snc o sas**: i soci.\n- **Srl**: IRES.";
  expect(textFor({ content }, { question, legalForm: "societa_capitali" }).split("\n")[0]).toBe(first);
});

test("of a long section the cases that fit are told, and the others named", () => {
  // The seven remaining names keep the order of the text and are joined by semicolons, from N1 to
  // N6.7 without N6.3.
  const others = codes.filter((code) => code !== "N6.3").join("; ");
  expect(textFor(long, { question: "cosa vuol dire n6.3?" })).toBe(`- **N6.3**: caso N6.3\nAltri casi: ${others}.`);
});

test("what is told of the very thing stands before what usually holds", () => {
  const { content } = long;
  const [first, second] = textFor({ content: `${opening}\n${content}` }, { question: "cosa vuol dire n6.3?" }).split(
    "\n",
  );
  expect([first, second]).toEqual(["- **N6.3**: caso N6.3", opening]);
});

test("a case answers first if one of its names is said whole", () => {
  // "merce rubata" shares just one word with the name "Merce resa", so the opening keeps its
  // place. "entro quando?" meets "entro" only in the words of a case, not in a name, and that
  // isn't enough either.
  const content = `${opening}\n- **Merce resa**: entro aprile.\n- **Chi la paga**: il cliente.\n- **Sconto**: un anno.`;
  const firstOf = (question: string) => textFor({ content }, { question }).split("\n").slice(0, 2);
  expect(firstOf("e per la merce resa?")).toEqual(["- **Merce resa**: entro aprile.", opening]);
  expect(firstOf("e per la merce rubata?")[0]).toBe(opening);
  expect(firstOf("entro quando?")[0]).toBe(opening);
});

// "sotto che cifra" has to lead to "Fino a 100 euro", while "oltre che cifra" asks for the
// opposite side and must stay with the opening. The third row shows that an earlier question about
// something else doesn't get in the way.
test.each([
  ["sotto che cifra non si versa?", "", /con quella dopo/],
  ["oltre che cifra?", "", /^Ogni mese/],
  ["entro quando va trasmesso?", "che td uso?", /il 15/],
  ["che percentuale?", "", /1%/],
])("%j is answered by the case that is called so", (question, spokenOf, answer) => {
  // Each string lacks its leading marks and its full stop, which the next line adds: the first
  // becomes "- **Fino a 100 euro**: con quella dopo."
  const cases = ["Fino a 100 euro**: con quella dopo", "Entro quando**: il 15", "Interessi, percentuale**: 1%"];
  const content = ["Ogni mese.", ...cases.map((one) => `- **${one}.`)].join("\n");
  expect(textFor({ content }, { question, spokenOf }).split("\n")[0]).toMatch(answer);
});

// "codice tributo" only repeats the title, so it can't choose among the cases and the earlier
// words do: the quarter is taken, not the month. Once the question itself names the IMU, the
// earlier "ritenute" no longer counts.
test.each([
  ["cod tributo", "liquidazione xtrimestrepassato", "- **IVA di un trimestre**: 6031."],
  ["codice tributo?", "ritenute da versare", "- **Ritenute**: 1040."],
  ["codice tributo dell'imu", "ritenute da versare", "- **IMU**: 3918."],
])("%j after %j is asked of that", (question, spokenOf, first) => {
  const cases = ["IVA di un mese**: 6001.", "IVA di un trimestre**: 6031.", "Ritenute**: 1040.", "IMU**: 3918."];
  // The eight codes bring the list to twelve cases, so the choice is tried on a long section.
  const content = [opening, ...cases.map((one) => `- **${one}`), long.content].join("\n");
  expect(textFor({ title: "Codici tributo", content }, { question, spokenOf }).split("\n")[0]).toBe(first);
});

test("what says no more than the title is asked of what was spoken of", () => {
  // "rate" is in the title and in no case, which leaves "secondo acconto ires" to pick the case
  // that is written last.
  const content = `${opening}\n- **INAIL**: in quattro.\n- **Secondo acconto (novembre)**: no.`;
  const asked = { question: "si può fare a rate?", spokenOf: "secondo acconto ires" };
  expect(textFor({ title: "Pagare a rate", content }, asked).split("\n")[0]).toBe(
    "- **Secondo acconto (novembre)**: no.",
  );
});

// The words for a fine are crossed on purpose: "multa" has to find the case "Sanzione", and
// "sanzione" the case "Multa, LIPE". The general fine wins when nothing was spoken of before, the
// LIPE one after a question about the LIPE.
test.each([
  ["che multa c'è se la salto?", "", /di solito il 25%/],
  ["sanzione se omessa?", "entro quando va la lipe?", /500 euro/],
])("%j reads the fine first, that of what was spoken of", (question, before, fine) => {
  const content = `${opening}\n- **Chi paga**: tu.\n- **Sanzione**: di solito il 25%.\n- **Multa, LIPE**: 500 euro.`;
  expect(textFor({ content }, { question, spokenOf: before }).split("\n")[0]).toMatch(fine);
});

// "vino" stands in the name of one case and only in the words of the other. Alone it leads to the
// name; after a question about catering, the case that holds both subjects wins.
test("what goes on is answered by the case that speaks of both", () => {
  const sold = "- **Vino in bottiglia**: 22%.";
  const served = "- **Catering**: 10%, anche sul vino.";
  const content = [opening, sold, served, ...codes.map((code) => `- **${code}**: caso ${code}`)].join("\n");
  const firstOf = (question: string, before?: string) =>
    textFor({ content }, { question, spokenOf: before }).split("\n")[0];
  expect(firstOf("che iva ha il vino?")).toBe(sold);
  expect(firstOf("anche sul vino?", "che iva ha un catering?")).toBe(served);
});

const limit = "Solo sotto i 5.000 euro.\n- **Stipendi**: mai.\n- **Multa**: entro 60 giorni.";
/**
 * Two names share "albergo", so that word alone can't decide between them. The "riparo impianti"
 * spoken of before does.
 */
const repairs =
  "Di solito 22%.\n- **Camere di un albergo**: 10%.\n- **Impianti di un albergo**: senza IVA.\n- **Libri**: 4%.";
/**
 * The first two lines have no bold name and so count as steps of one way; the last two are cases
 * with names.
 */
const steps = "- Correggila entro cinque giorni.\n- Usa il pulsante.\n- **Numero**: resta.\n- **Nota**: no.";

// Here the text has already been told once, so the answer shrinks to the part that is asked for.
// An amount such as 6000 goes back to the opening with its limit of 5.000, although "Multa" also
// holds a number. If nothing fits, as with "gettoni", a fixed sentence says so instead of
// repeating the text.
test.each([
  ["its line alone", short.content, "e in un ufficio?", "- **Ufficio o negozio**: N6.7."],
  ["a line that means the same", short.content, "e in un bar?", "- **Ufficio o negozio**: N6.7."],
  ["what usually holds", short.content, "da chi dipende?", opening],
  ["the usual amount, for another", limit, "e se fossero 6000?", "Solo sotto i 5.000 euro."],
  ["the usual term", "Entro il 16.\n- **In ritardo**: entro un anno.", "entro quando?", "Entro il 16."],
  ["the case of what was spoken of", repairs, "e all'albergo?", "- **Impianti di un albergo**: senza IVA."],
  ["all steps of a way", steps, "ok, e come la mando?", "- Correggila entro cinque giorni.\n- Usa il pulsante."],
  [
    "the case that is called so",
    steps.replace("giorni", "giorni con lo stesso numero"),
    "stesso numero?",
    "- **Numero**: resta.",
  ],
  ["one step of a way", steps, "quanti gg ho x farlo?", "- Correggila entro cinque giorni."],
  ["that there is no more", limit, "e i gettoni?", "Su questo non trovo niente di più preciso."],
])("after the same text is told %s", (_what, content, question, told) => {
  // True for equal words and for "bar" followed by "negozio", but not for that pair the other way
  // round, so the order of the arguments matters.
  const isLike = (one: string, other: string) => one === other || (one === "bar" && other === "negozio");
  expect(textFor({ content }, { question, spokenOf: "riparo impianti", again: isLike })).toBe(told);
});

// "due" is also the text of a step, yet it isn't moved to the front: steps without a bold name
// keep their order, and only the blank line goes.
test("the steps of a way stay as they are", () => {
  expect(textFor({ content: "Apri il documento:\n\n- Uno.\n- Due." }, { question: "due" })).toBe(
    "Apri il documento:\n- Uno.\n- Due.",
  );
});

test.each([
  ["of somebody else", { repeated: "ofOther" } as const, limit, "Vale lo stesso: Solo sotto i 5.000 euro."],
  ["of somebody who has a case", { repeated: "ofOther" } as const, `${limit}\n- **Rossi**: mai.`, "- **Rossi**: mai."],
  ["how, of somebody else", { repeated: "ofOther" } as const, steps, "Vale lo stesso."],
  [
    "whether it is so",
    { repeated: "doubted" } as const,
    limit,
    "Solo sotto i 5.000 euro.\nCasi a parte: Stipendi; Multa.",
  ],
  ["whether it is done so", { repeated: "doubted" } as const, steps, "- Correggila entro cinque giorni."],
])("a text that is asked again %s isn't told as a whole", (_what, asked, content, told) => {
  // The question is the same in all rows, so the differences come from repeated and the text. For
  // another person the opening is confirmed, unless a case bears his name; steps are confirmed
  // without being told again. In doubt, the opening comes with the names of the cases, or just the
  // first step.
  expect(textFor({ content }, { question: "e per rossi?", ...asked })).toBe(told);
});
