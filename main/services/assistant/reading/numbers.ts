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

const atLeast = "(?:piu|oltre|sopra|almeno|superior\\w|maggior\\w|super\\w+)(?: (?:di|del|dei|a|ai|al|i|gli|il|la))*";
const atMost = "(?:meno|sotto|inferior\\w|minor\\w|fino|massimo|entro)(?: (?:di|dei|a|ai|i|gli))*";
const number = "(\\d[\\d.]*(?:,\\d{1,2})?)( ?(?:mila|k))?";
const unit = "(?: ?(?:euro|eur))";
const notOfTime = `(?! ?(?:giorn|settiman|mes[ei]\\b|ann[oi]\\b|per cento|volt|fattur|client|${monthNames.join("|")}))`;

const between = new RegExp(`\\b(?:tra|fra|da)(?: i)? ${number}${unit}? (?:e|a|ai)(?: i)? ${number}${unit}\\b`);
const bounded = new RegExp(
  `(?<=\\b(?:(${atLeast})|${atMost}) )(?!20[12]\\d\\b)${number}${notOfTime}${unit}?(?![\\w/])`,
);
/** "Più di mille", "duemila euro": any other word of this kind may be part of a name. */
const spelt = new RegExp(`(?<=\\b(?:${atLeast}|${atMost}) )[a-z]+(?: mila)?\\b|\\b[a-z]+(?: mila)?(?=${unit}\\b)`, "g");
/** "La fattura da 610", "un bonifico da 610": whoever names it so leaves out the euros. */
const ofInvoice = `(?<=\\b(?:fattur|parcell|bollett|quell|bonific|pagament|incass|assegn|accredit|addebit|scontrin|ricevut|spes)\\w+(?: \\w+){0,4} da )(\\d[\\d.]+)( ?mila)?\\b${notOfTime}`;
const named = new RegExp(`\\b${number}${unit}\\b|\\b(\\d[\\d.]*,\\d\\d)\\b|${ofInvoice}`);

const lateBy =
  /\b(?:da |di |oltre )?(?:piu di|oltre|almeno|piu vecchi\w di|superior\w a|(meno di|non piu di)) (?:i )?(\d{1,3}|un|una|due|tre|quattro|cinque|sei) (giorn|settiman|mes|ann)\w+(?! fa\b)/;
const daysOf: Record<string, number> = { giorn: 1, settiman: 7, mes: 30, ann: 365 };

const code = `((?:[a-z]{0,4}[/-]?)\\d[a-z\\d]*(?:[/-][a-z\\d]+)*)\\b${notOfTime}(?!${unit}| ?(?:cento|mila)\\b|[.,]\\d)`;
const documentForms = [
  `\\b(?:fattur[ae]|fatt|ft|parcell[ae]|bozz[ae]|not[ae](?: di (?:credito|debito))?|document[oi]|bollett[ae]) (?:(?:n|nr|num|numero) )?(?!20[12]\\d\\b|f24|td\\d)${code}`,
  `\\b(?:la|della|alla|sulla|dalla|nella|quella|nr|num|numero|n) (?!20[12]\\d\\b|f24|td\\d)${code}`,
].map((form) => new RegExp(form, "g"));

export function readNumbers(plain: string): Numbers {
  const found: Numbers = { rest: plain.replace(spelt, inDigits), documents: [] };
  const take = (form: RegExp, mark: string, note: (said: RegExpExecArray) => void) => {
    const said = form.exec(found.rest);
    if (!said) return;
    note(said);
    found.rest = found.rest.replace(said[0], mark);
  };
  take(lateBy, lateMark, ([, most, count, of]) => {
    found[most ? "atMost" : "atLeast"] = { days: (spokenNumber(count!) ?? (Number(count) || 1)) * daysOf[of!]! };
  });
  take(between, amountMark, ([, from, thousands, to, others]) => {
    found.atLeast = { ...found.atLeast, amount: amountOf(from!, thousands) };
    found.atMost = { ...found.atMost, amount: amountOf(to!, others) };
  });
  take(bounded, amountMark, ([, least, digits, thousands]) => {
    const amount = amountOf(digits!, thousands);
    if (least) found.atLeast = { ...found.atLeast, amount };
    else found.atMost = { ...found.atMost, amount };
  });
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

function inDigits(said: string): string {
  const number = spokenNumber(said.replace(" ", "")) ?? 0;
  return number >= 10 ? String(number) : said;
}

function amountOf(digits: string, thousands?: string): number {
  return Number(digits.replace(/\.(?=\d{3})/g, "").replace(",", ".")) * (thousands ? 1000 : 1);
}
