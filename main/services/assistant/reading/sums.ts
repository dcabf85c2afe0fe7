/*
 * Reads an amount, a rate and the kind of calculation out of a plain question, or gives undefined,
 * without working out the result.
 */
import type { Sum } from "./asked";

// "Quanto fa il 22 per cento di 1.850?", "2.440 ivato quanto e senza iva?": a calculation with the numbers that are said.

const rateSaid = /\b(\d{1,2}(?:,\d+)?) ?per cento\b|\biva al (\d{1,2})\b/;
/**
 * Neither number of "16/3" counts as an amount, because digits beside a slash are passed over.
 */
const amountSaid = /(?<![\d/.,])(\d[\d.]*(?:,\d{1,2})?)( ?mila\b)?(?![\d/])/;
const usualRate = 22;

export function sumIn(plain: string, before?: Sum): Sum | undefined {
  const has = (words: string) => new RegExp(`\\b(?:${words})`).test(plain);
  // A bare "e l iva?" keeps the earlier amount and rate and changes only what is taken.
  if (before && /^(?:e |ma )?(?:quanto e |quanta |di |l )*iva$/.test(plain)) {
    return { ...before, take: before.take === "without" ? "within" : "share" };
  }
  const [rateWords = "", share, ofVat] = rateSaid.exec(plain) ?? [];
  // The rate is cut out first, or "22 per cento di 1.850" would give 22 as the amount.
  const [, digits, thousands] = amountSaid.exec(plain.replace(rateWords, "")) ?? [];
  const isGross = has("ivat|(?:iva )?(?:inclus|compres)|lord|scorpor");
  if (!digits || !has("quant|calcol|fa\\b|fanno\\b") || !(share || isGross || has("(?:piu|senza) (?:l )?iva"))) {
    return undefined;
  }
  // "1.850" becomes 1850, "12,50" becomes 12.5 and "2 mila" becomes 2000.
  const amount = Number(digits.replace(/\.(?=\d{3})/g, "").replace(",", ".")) * (thousands ? 1000 : 1);
  const rate = Number((share ?? ofVat)?.replace(",", ".") ?? usualRate);
  if (isGross) return { amount, rate, take: has("(?:di|quanta) iva") ? "within" : "without" };
  if (has("meno|tolt|scontat")) return { amount, rate, take: "less" };
  return { amount, rate, take: has("piu|aggiung|aument") ? "plus" : "share" };
}
