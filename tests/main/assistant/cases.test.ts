import { expect, test } from "vitest";
import { textFor } from "../../../main/services/assistant/knowledge/cases";

const opening = "Dipende dal cliente.";
const short = {
  content: `${opening}

- **Casa privata**: 10%.
- **Ufficio o negozio**: N6.7.
- **Regime forfettario**: mai IVA.`,
};
const codes = ["N1", "N2.1", "N2.2", "N3.1", "N4", "N5", "N6.3", "N6.7"];
const long = { content: codes.map((code) => `- **${code}**: caso ${code}`).join("\n") };

test.each<[string, string, boolean | undefined, string[]]>([
  [
    "what fits comes first, and nothing is lost",
    "pulisco gli uffici",
    false,
    [opening, "- **Ufficio o negozio**: N6.7.", "- **Casa privata**: 10%."],
  ],
  ["under the flat rate nothing else holds", "pulisco gli uffici", true, ["Regime forfettario: mai IVA."]],
  [
    "whose regime isn't known reads all",
    "che iva metto",
    undefined,
    [opening, "- **Casa privata**: 10%.", "- **Ufficio o negozio**: N6.7.", "- **Regime forfettario**: mai IVA."],
  ],
])("%s", (_what, question, isFlatRate, lines) => {
  expect(textFor(short, question, isFlatRate).split("\n")).toEqual(lines);
});

test("who pays INPS by himself hears of nobody else's instalments", () => {
  const content = "Quattro rate.\n- **Gestione separata**: con le tasse.\n- **Sopra il minimale**: a giugno.";
  expect(textFor({ content }, "quando pago l'inps?", false, "", true)).toBe("Gestione separata: con le tasse.");
});

test("of a long section the cases that fit are told, and the others named", () => {
  const others = codes.filter((code) => code !== "N6.3").join("; ");
  expect(textFor(long, "cosa vuol dire n6.3?", false)).toBe(`- **N6.3**: caso N6.3\nAltri casi: ${others}.`);
});

test("what is told of the very thing stands before what usually holds", () => {
  const { content } = long;
  const [first, second] = textFor({ content: `${opening}\n${content}` }, "cosa vuol dire n6.3?", false).split("\n");
  expect([first, second]).toEqual(["- **N6.3**: caso N6.3", opening]);
});

test("the steps of a way stay as they are", () => {
  expect(textFor({ content: "Apri il documento:\n\n- Uno.\n- Due." }, "due", false)).toBe(
    "Apri il documento:\n- Uno.\n- Due.",
  );
});
