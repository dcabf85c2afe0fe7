import { flatRateLimit } from "../../../../shared/companies";
import { monthNames } from "../../../../shared/dates";
import { spokenNumber } from "../claims";
import type { Query } from "../query";

// The numbers of a question: amounts, days and documents. Read before times, so that neither a year is taken for an amount
// nor "la 12" for a day.

export interface Numbers {
  /** With marks in place of the numbers. */
  rest: string;
  atLeast?: Query["atLeast"];
  atMost?: Query["atMost"];
  /** What is named without a bound: "la fattura da 610 euro". */
  amount?: number;
  /** In small letters, as they are said: "3", "3/2026", "e145". */
  documents: string[];
}

export const [amountMark, documentMark, lateMark] = ["xsomma", "xnumero", "xritardo"];

/** "Entro 30" is a day. */
const atMost =
  "(?:(?<!\\bo )meno|sotto|inferior\\w|minor\\w|fino|massimo|max|entro(?! (?:i )?\\d\\d?\\b))(?: (?:di|dei|a|ai|i|gli))*";
const atLeast =
  "(?:piu|oltre|sopra|almeno|min|minimo|superior\\w|maggior\\w|super\\w+)(?: (?:di|del|dei|a|ai|al|i|gli|il|la))*";
const number = "(\\d[\\d.]*(?:,\\d{1,2})?)( ?(?:mila|k|milion\\w)\\b)?";
const unit = "(?: ?(?:euro|eur)\\b)";
const notOfTime = `(?! ?(?:giorn|settiman|mes[ei]\\b|ann[oi]\\b|per cento|volt|fattur|client|${monthNames.join("|")}))`;
/** A number that is an amount by itself: neither a day nor a year. */
const sum = `(?=\\d[\\d.,]*(?: ?(?:mila|k|milion\\w)\\b|${unit})|(?!20[1-4]\\d\\b)\\d\\.?\\d\\.?\\d)${number}`;

const than = "(?: (?:di|dei|a|ai|i|gli))*";

/** Ways to say a bound that come to a shorter one. */
const shorter: [said: string, short: string][] = [
  // What everybody has heard of needs no euros: "il limite di 85.000 euro" is that of the flat rate, and nobody's sum.
  [`\\b(${flatRateLimit / 1000}(?:\\.?000| ?mila| ?k))${unit}`, "$1"],
  // "Superiore a euro 1000"
  [`\\beuro (?!20[1-4]\\d\\b)(\\d[\\d.,]+)(?![\\d.,])${notOfTime}(?!${unit})`, "$1 euro"],
  [
    `\\b(?:da(?:i|gli)? )?(${sum}${unit}?) (?:in (?:su|poi|avanti)|[eo] (?:di )?piu|[eo] oltre|o superior\\w)\\b`,
    "almeno $1",
  ],
  [`\\b(?:da(?:i|gli)? )?(${sum}${unit}?) (?:in giu|o (?:di )?meno|o inferior\\w)\\b`, "massimo $1"],
  [`\\ba partire da(?:i|gli)? (?=${sum})`, "almeno "],
  [`\\bnon (?:(?:e|sia|sono|siano) )?(?:meno|sotto|inferior\\w|minor\\w)${than} (?=\\d)`, "almeno "],
  [`\\bnon (?:(?:e|sia|sono|siano) )?(?:piu|oltre|sopra|superior\\w|maggior\\w|super\\w+)${than} (?=\\d)`, "massimo "],
  ["\\b(\\w+or[ei]) o (?:ugual|par)\\w+ (?=a)", "$1 "],
  // "Piu basse di 3000"
  [`\\bpiu (?:bass|piccol)\\w+ (?=di ${sum})`, "meno "],
  [`\\bpiu \\w+ (?=di ${sum})`, "piu "],
];
const shortened = shorter.map(([said, short]) => [new RegExp(said, "g"), short] as const);

/** "500-1000 euro", "30-60 giorni" */
const span = new RegExp(`\\b(?:da )?(\\d[\\d.]*) ?- ?(?=\\d[\\d.]*(?:${unit}| ?giorni\\b))`, "g");
const between = new RegExp(
  `(?<!\\b(?:differenz|passat|cambiat)\\w )\\b(?:tra|fra|da|dai|dagli)(?: i| gli)? ${number}${unit}? (?:e|a|ai|agli)(?: i| gli)? ${sum}${unit}?(?![\\w/])${notOfTime}`,
);
const bounded = new RegExp(
  `(?<=\\b(?:(${atMost})|${atLeast}) )(?!20[12]\\d\\b(?!${unit}))${number}${notOfTime}${unit}?(?![\\w/])`,
);
/** "Più di mille", "duemila euro": any other word of this kind may be part of a name. */
const spelt = new RegExp(
  [
    `(?<=\\b(?:${atMost}|${atLeast}) )[a-z]+(?: mila)?\\b`,
    `(?<!\\d )\\b[a-z]+(?: mila)?(?=${unit})`,
    "(?<=\\b(?:tra|fra) )[a-z]+(?= e )|(?<=\\b(?:tra|fra) \\w+ e )[a-z]+",
  ].join("|"),
  "g",
);
/** "La fattura da 610", "un bonifico da 610": whoever names it so leaves out the euros. */
const ofInvoice = `(?<=\\b(?:fattur|parcell|bollett|quell|bonific|pagament|incass|assegn|accredit|addebit|scontrin|ricevut|spes)\\w+(?: \\w+){0,4} da )(\\d[\\d.]+)( ?mila)?\\b${notOfTime}`;
const named = new RegExp(`\\b${number}${unit}|\\b(\\d[\\d.]*,\\d\\d)\\b|${ofInvoice}`);

const count = "(\\d{1,3}|un|una|due|tre|quattro|cinque|sei)";
const length = "(giorn|settiman|mes|ann)\\w+(?! fa\\b)";
const isLate = "(?:ritard|scadut|insolut|arretrat)";
/** "Da piu di 30 giorni", and "scadute da 30 giorni" */
const lateBy = new RegExp(
  `\\b(?:(?:da |di |oltre )?(?:piu di|oltre|almeno|piu vecchi\\w di|superior\\w a|(meno di|non piu di))(?: i)?|(?<=\\b${isLate}\\w* )da) ${count} ${length}`,
);
/** "Scadute da 30 a 60 giorni", but what is to be paid between 30 and 60 days has a time. */
const lateBetween = new RegExp(
  `(?:(?<=\\b${isLate}.*)|(?=.*\\b${isLate}))\\b(?:tra|fra|da|dai)(?: i)? ${count} (?:e|a|ai)(?: i)? ${count} ${length}`,
);
const daysOf: Record<string, number> = { giorn: 1, settiman: 7, mes: 30, ann: 365 };

const code = `((?:[a-z]{0,4}[/-]?)\\d[a-z\\d]*(?:[/-][a-z\\d]+)*)\\b${notOfTime}(?!${unit}| ?(?:cento|mila)\\b|[.,]\\d)`;
const notDocument = "(?!20[12]\\d\\b(?![/-]\\d)|f24|td\\d)";
const called = "(?:(?:n|nr|num|numero) )?";
const documentForms = [
  `\\b(?:fattur[ae]|fatt|ft|parcell[ae]|bozz[ae]|nc|not[ae](?: (?:di )?(?:credito|debito))?|document[oi]|bollett[ae]) ${called}${notDocument}${code}`,
  // "Fattura emessa 14", "fattura d'acquisto 91"
  `\\b(?:fattura|fatt|ft) (?:emessa|ricevuta|attiva|passiva|elettronica|cliente|fornitore|di vendita|di? acquisto) ${called}${notDocument}${code}`,
  `\\b(?:la|della|alla|sulla|dalla|nella|quella|nr|num|numero|n) ${notDocument}${code}`,
  // "Le fatture 14, 15 e 16"
  `(?<=\\b${documentMark}(?: (?:e )?\\d+)* (?:e )?)${notDocument}${code}`,
].map((form) => new RegExp(form, "g"));

export function readNumbers(plain: string): Numbers {
  const found: Numbers = { rest: plain.replace(spelt, inDigits), documents: [] };
  const take = (form: RegExp, mark: string, note: (said: RegExpExecArray) => void) => {
    const said = form.exec(found.rest);
    if (!said) return;
    note(said);
    found.rest = found.rest.slice(0, said.index) + mark + found.rest.slice(said.index + said[0].length);
  };
  const bound = (most: unknown, value: { amount?: number; days?: number }) => {
    const side = most ? "atMost" : "atLeast";
    found[side] = { ...found[side], ...value };
  };
  found.rest = found.rest.replace(span, "da $1 a ");
  take(lateBetween, lateMark, ([, from, to, of]) => {
    bound(false, { days: daysIn(from!, of!) });
    bound(true, { days: daysIn(to!, of!) });
  });
  take(lateBy, lateMark, ([, most, count, of]) => bound(most, { days: daysIn(count!, of!) }));
  found.rest = shortened.reduce((all, [said, short]) => all.replace(said, short), found.rest);
  take(between, amountMark, ([, from, thousands, to, others]) => {
    // "Tra 10 e 20 mila"
    const isOfBoth = Number(from) < Number(to);
    bound(false, { amount: amountOf(from!, thousands ?? (isOfBoth ? others : undefined)) });
    bound(true, { amount: amountOf(to!, others) });
  });
  // "Sopra i 1000 ma sotto i 5000"
  for (const _ of ["one", "other"])
    take(bounded, amountMark, ([, most, digits, thousands]) => bound(most, { amount: amountOf(digits!, thousands) }));
  take(named, amountMark, ([, digits, thousands, exact, bare, others]) => {
    found.amount = amountOf(digits ?? exact ?? bare!, thousands ?? others);
  });
  for (const form of documentForms) {
    found.rest = found.rest.replace(form, (whole, document: string) => {
      found.documents.push(document);
      return whole.replace(document, documentMark);
    });
  }
  return found;
}

const delays = [
  `\\b${count} ${length} (?:(?:di|in) ritardo|(?:dopo|oltre) la scadenza)`,
  `\\britard\\w+ (?:(?:solo|soltanto|anche|di|per) )*${count} ${length}`,
].map((form) => new RegExp(form));

/** "Se la pago con 20 giorni di ritardo", "se ritardo di un mese": how late it would be. */
export function daysLateIn(plain: string): number | undefined {
  const [, days, of] = delays.flatMap((form) => form.exec(plain) ?? []);
  return days && of ? daysIn(days, of) : undefined;
}

function inDigits(said: string): string {
  const number = spokenNumber(said.replace(" ", "")) ?? 0;
  return number >= 10 ? String(number) : said;
}

function daysIn(count: string, of: string): number {
  return (spokenNumber(count) ?? (Number(count) || 1)) * daysOf[of]!;
}

function amountOf(digits: string, thousands?: string): number {
  return (
    Number(digits.replace(/\.(?=\d{3})/g, "").replace(",", ".")) *
    (!thousands ? 1 : thousands.includes("milion") ? 1e6 : 1000)
  );
}
