// What a verb says of time: whether a month without its year is to come or over, and whether money is still awaited.

/** Whether something is told that is over or that is still to come; mostly neither is said. */
export type Tense = "over" | "ahead";

/** "Incassero", "entreranno": by their beginnings. */
const verbs: Record<string, string> = {
  ...{ incasser: "incassare", prender: "prendere", ricever: "ricevere", entrer: "entrare", arriver: "arrivare" },
  ...{ pagher: "pagare", verser: "versare", salder: "saldare", uscir: "uscire", sborser: "sborsare" },
};
const must: Record<string, string> = {
  ...{ o: "devo", ei: "devo", a: "deve", ebbe: "deve", emo: "dobbiamo", emmo: "dobbiamo" },
  ...{ anno: "devono", ebbero: "devono" },
};
const have: Record<string, string> = { o: "ho", a: "ha", emo: "abbiamo", anno: "hanno" };

/** Money enters and arrives; "a quanto arrivero?" is about no money that does. */
const future = new RegExp(`\\b(${Object.keys(verbs).join("|")})((?<!(?:arriv|entr)er)(?:o|emo)|a|anno)\\b`, "g");
const duty = /\bdovr(o|ei|a|ebbe|emo|emmo|anno|ebbero)\b/g;
const possession = /\bavr(o|a|emo|anno)\b/g;

/** "Non mi aveva gia dato qualcosa?" asks whether it is so. */
const supposed =
  /\bnon ((?:(?:mi|ci|gli|le|li|la|lo|l|ne|me|ce) )*)(?:av(?=ev)|(?=h|abb))(ho|ha|abbiamo|hanno|evo|eva|evamo|evano) gia\b/g;

const had: Record<string, string> = { evo: "ho", eva: "ha", evamo: "abbiamo", evano: "hanno" };

const was: Record<string, string> = { dovevo: "devo", doveva: "deve", dovevamo: "dobbiamo", dovevano: "devono" };

/** "Quanto incassero" is "quanto devo incassare": what is to come is said in many forms, and means what is still open. */
export function inPresent(plain: string): string {
  return fromFuture(plain)
    .replace(/\bavr(ei|ebbe|emmo|ebbero) dovuto\b/g, (_, ending: string) => must[ending]!)
    .replace(/\bdovev(?:o|a|amo|ano)\b/g, (said) => was[said]!)
    .replace(supposed, (_, whom: string, verb: string) => `${whom}${had[verb] ?? verb} gia`)
    .replace(/\b(mi|ci) tocca(?= \w+re\b)/g, (_, whom: string) => (whom === "mi" ? "devo" : "dobbiamo"))
    .replace(/\b(?:pag|tir|vers|incass|sald|d)ar\b/g, "$&e");
}

function fromFuture(plain: string): string {
  return plain
    .replace(duty, (_, ending: string) => must[ending]!)
    .replace(possession, (_, ending: string) => have[ending]!)
    .replace(future, (_, verb: string, ending: string) => `${must[ending]} ${verbs[verb]}`);
}

const over = new RegExp(
  [
    "scadut[oaie]",
    "(?<!\\b(?:va|vanno|essere) )(?:pagat|versat|incassat)[oaie]",
    "non risult\\w+ (?:ancora )?\\w+[aiu]t[oaie]",
    "(?:era|erano|avr\\w+ dovuto|(?:av|dov|scad)ev\\w+|restav\\w+)",
    "(?:ho|hai|ha|abbiamo|hanno) (?:gia |mai |ancora )?(?!entrate|uscite)(?:\\w+[aiu]t|pres|spes|mess|fatt|dett|pers)[oaie]",
  ]
    .map((form) => `\\b${form}\\b`)
    .join("|"),
);

/** What else is done with money in time to come, and has no other words for it: "quanto guadagnero a dicembre?" */
const ahead =
  /\b(?:guadagner|fatturer|spender|vender|coster|andr|far|verr)(?:o|a|emo|anno)\b|\b(?:previst|attes)[oaie]\b|\b(?:incass|pag|spend|prend|entr|arriv)(?:o|h?iamo|a|ano)\b.* prima d\w+ /;

/** Asked of a text as it was typed, in small letters. */
export function tenseOf(plain: string): Tense | undefined {
  if (fromFuture(plain) !== plain || ahead.test(plain)) return "ahead";
  return over.test(plain) ? "over" : undefined;
}
