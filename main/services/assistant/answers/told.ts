import type { AiContext } from "../context";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";

// What a rule says to the case that was told, before anything else.

export interface Case {
  told: RegExp;
  /** For whoever asks whether it may or must be so. */
  is?: "si" | "no";
  said: string;
}

/** As it was typed, since a name tells a case, too; then as it was understood, with what it goes on from. */
function tellings({ text, plain, goesOnFrom = "", parties }: Reading): string[] {
  const names = parties.map(({ denominazione }) => denominazione).join(" ");
  return [plainText(`${text} ${names}`), plain, plainText(goesOnFrom)];
}

/** Whether the question, or the one that it goes on from, speaks of something. */
export function tells(words: RegExp, reading: Reading): boolean {
  return tellings(reading).some((text) => words.test(text));
}

const ofOther =
  "\\b(?:da|di|a|del|dal|al|allo|fornitor\\w|professionist\\w|consulent\\w|avvocat\\w)(?: un[oa]?)?(?: \\w+)?(?: in regime)? ";

/** Whether the flat rate is the asker's own, or that of somebody whom a firm asks about; not that of who is paid. */
export function isUnderFlatRate(reading: Reading, { accountingRegime }: AiContext): boolean {
  return accountingRegime === "forfettario" || tells(new RegExp(`(?<!${ofOther})\\bforf\\w+`), reading);
}

/**
 * The first case that fits: by the question's own words, by what they change in the case that was told before ("e se e un
 * ufficio?" after a boiler at home), then by all that it goes on from.
 */
export function toldCase<Told extends Case>(cases: readonly Told[], reading: Reading): Told | undefined {
  const [own, read, before] = tellings(reading) as [string, string, string];
  const isBroughtAbout = ({ told }: Told) => before !== "" && told.test(`${before} ${own}`) && !told.test(before);
  const fits = (text: string) => cases.find(({ told }) => told.test(text));
  const asBefore = questionsBefore(reading).map((text) => fits(text));
  // "E in un ristorante?" after a repair is where it is done, and no meal.
  const isPlace = /^(?:e |ma )?(?:se e )?in un[oa]?\b/.test(own);
  return (
    (isPlace ? cases.find(isBroughtAbout) : undefined) ??
    fits(own) ??
    cases.find(isBroughtAbout) ??
    fits(read) ??
    asBefore.find(Boolean) ??
    (reading.before ? undefined : fits(before))
  );
}

/** Those that it goes on from one by one, the last first, without what was only asked beside them: "che multa rischio?" */
function questionsBefore({ goesOnFrom, before }: Reading): string[] {
  if (!goesOnFrom || !before) return [];
  const said = plainText(before.text);
  const isAside = before.goesOnFrom && /\b(?:mult[ae]|sanzion\w+|risch\w+|entro|quando)\b/.test(said);
  return [...(isAside ? [] : [said]), ...questionsBefore(before)];
}

/** Texts that hold both, in either order. */
export function both(one: string, other: string): RegExp {
  return new RegExp(`\\b${one}\\b.*\\b${other}\\b|\\b${other}\\b.*\\b${one}\\b`);
}

const questionWord = "(?:chi|qual\\w*|quando|come|dove|cosa|cos|perche|che|entro)";
const asksWhat = new RegExp(
  [
    `^(?:e |ed |ma |poi |quindi )*${questionWord}\\b`,
    "\\b(?:conviene|codic[ei]|limit[ei]|soglia|termin[ei])\\b|\\bquant\\w+|\\b(?:perche|come mai)$",
    `(?<!\\b(?:a|con|di|per) )\\b${questionWord} (?:(?:l|la|lo|ci|si|mi|gli|le|ne) )*(?:dev\\w+|dobbiamo|poss\\w+|facc\\w+|fa|fare|mett\\w+|va|vanno|e|sono|scriv\\w+|applic\\w+|us\\w+|succede|cambia|vers\\w+|pag(?:o|are|hiamo))\\b`,
    "\\ba (?:cosa|che) serv\\w+|\\bche (?:iva|aliquota|percentuale|codice|document\\w+|natura|ritenuta|scritta|dicitura|frase|tipo|td\\d*|data)\\b",
    "\\bchi (?:\\w+ )?paga\\b",
    "\\bcome (?:si|lo|la|li|le|mi|ci)\\b",
    // "10 o 22?", "iva o reverse charge?"
    "(?<!\\bsi)(?<!\\bposso)(?<!\\bdevo) o (?!no\\b|meno\\b)",
  ].join("|"),
);
const asksIf =
  /\b(?:poss\w+|puo|dev\w+|dobbiamo|serv\w+|va|vanno|vuole|bisogna|occorre|tocca|obblig\w+|scaric\w+|\w*detra\w+|\w*dedu\w+|recuper\w+|integr\w+|ammortizz\w+|mett\w+|facci\w+|fa|ha|ho|subi\w+|vers\w+|pag\w+|giust\w+|corrett\w+|normale|vero|problem\w+|trat+(?:eng|ien)\w+|tolg\w+)\b/;
const isSoAtEnd = /\b(?:vero|giusto|corretto|normale|possibile|o no|posso|si puo|va bene)$/;
/** "Posso non farla?", "ho sbagliato?" */
const asksForOpposite =
  /\bnon (?:\w+ )?(?:dev\w+|poss\w+|serve|va|mett\w+|facc\w+|occorre)\b|\b(?:posso|devo) non\b|\bin(?:detraibil|deducibil)\w*|\bsenza (?:ritenuta|(?:(?:il|la marca da) )?bollo)\b|\b(?:evitar|rifiutar|aspettar|rimandar|saltar|rischi)\w*\b|\b(?:sbagliato|vietato|proibito|illegale|nei guai|problem[ai])$/;

/** Whether one may or must, and whether something is so. */
export function asksWhether({ text }: Reading): boolean {
  const asked = plainText(text).replace(/\be vero che\b/, "");
  return isSoAtEnd.test(asked) || (asksIf.test(asked) && !asksWhat.test(asked));
}

/** "Devo farlo solo se e italiano?" isn't answered by that it must be done. */
const onlyIf = /\b(?:solo|soltanto) (?:se|quando|per|a|ai|agli|alle|con|su|in)\b/;

/** "E il computer?" asks what the question before it asked. */
const asksTheSame =
  /^(?:(?:(?:e|ed|ma|invece|anche|nemmeno|neanche|neppure) )+(?!se\b|poi\b)\w+(?: \w+){0,5}|(?:il|lo|la|l|i|gli|le) \w+)$/;

/** The question that asks whether: this one, or the one before it that it only names another case for. */
function askingWhether(reading: Reading): Reading | undefined {
  if (asksWhether(reading)) return reading;
  const asked = plainText(reading.text);
  return asksTheSame.test(asked) && !asksWhat.test(asked) && reading.before ? askingWhether(reading.before) : undefined;
}

/** "Si, ..." or "no, ..." for whoever asks whether. */
export function verdictOn({ is, said }: Omit<Case, "told">, reading: Reading): string {
  const asking = is && askingWhether(reading);
  if (!asking || onlyIf.test(plainText(asking.text))) return said;
  const isOpposite = asksForOpposite.test(plainText(asking.text));
  return `${isOpposite === (is === "no") ? "si" : "no"}, ${said}`;
}
