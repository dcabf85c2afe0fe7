/*
 * Pins down what the figures in an Italian question are taken for: bounds of an amount, bounds of
 * days late, document numbers, or the days by which a payment is late. Questions pass through
 * plainText before they are read. Many rows differ by a word or two, since the words around a
 * figure decide what it is, and undefined or an empty list means that it must not be taken so.
 */
import { expect, test } from "vitest";
import { daysLateIn, readNumbers } from "../../../main/services/assistant/reading/numbers";
import { plainText } from "../../../main/services/assistant/reading/words";

const read = (question: string) => readNumbers(plainText(question));

// A missing bound stays undefined. The dot groups thousands, and a "mila" at the end counts for
// both ends: "tra i 10 e i 20 mila" gives 10000 and 20000.
test.each([
  ["fatture tra 1000 e 2000", 1000, 2000],
  ["da 1.000 a 2.000", 1000, 2000],
  ["tra i 10 e i 20 mila", 10_000, 20_000],
  ["tra cinquecento e mille euro", 500, 1000],
  ["fatture 500-1000 euro", 500, 1000],
  ["sopra 200 e sotto 500", 200, 500],
  ["fatture > 5000", 5000, undefined],
  ["< 1000 €", undefined, 1000],
  ["clienti da 5000+", 5000, undefined],
  ["oltre i 10 mila euro", 10_000, undefined],
  ["oltre i 2020 euro", 2020, undefined],
  ["non inferiori a 1000", 1000, undefined],
  ["non superiori a 1000", undefined, 1000],
  ["da 1000 euro in su", 1000, undefined],
  ["500 euro o meno", undefined, 500],
  ["più alte di 3000", 3000, undefined],
  ["importo minimo 1000", 1000, undefined],
  ["a partire da 1000", 1000, undefined],
  ["superiore a euro 1000", 1000, undefined],
  // Two years, a day, a change
  ["tra il 2025 e il 2026", undefined, undefined],
  ["a partire dal 2025", undefined, undefined],
  ["da saldare entro 30", undefined, undefined],
  ["l'affitto è passato da 200 a 300 euro", undefined, undefined],
])("%j is an amount from %j to %j", (question, least, most) => {
  const { atLeast, atMost } = read(question);
  expect([atLeast?.amount, atMost?.amount]).toEqual([least, most]);
});

test.each([
  ["fatture scadute da 30 a 60 giorni", 30, 60],
  ["tra 30 e 60 giorni di ritardo", 30, 60],
  ["scadute da 90 giorni", 90, undefined],
  ["da meno di un mese", undefined, 30],
  // That is when it is to be paid.
  ["cosa pago tra 30 e 60 giorni", undefined, undefined],
])("%j is late from %j to %j days", (question, least, most) => {
  const { atLeast, atMost, amount } = read(question);
  // The amount must stay undefined too, or the days would also be taken for a sum.
  expect([atLeast?.days, atMost?.days, amount]).toEqual([least, most, undefined]);
});

// A number before a month is a day and 2026 alone is a year, yet "45/2026" and "2026/14" are kept
// whole.
test.each([
  ["fattura emessa 14", ["14"]],
  ["fattura d'acquisto 91", ["91"]],
  ["fattura passiva 45/2026", ["45/2026"]],
  ["fattura C/348", ["c/348"]],
  ["fattura 2026/14", ["2026/14"]],
  ["fatture 14, 15 e 16", ["14", "15", "16"]],
  ["fattura 14 novembre", []],
  ["fatture emesse 2026", []],
])("%j names the documents %j", (question, documents) => {
  expect(read(question).documents).toEqual(documents);
});

test("the limit of the flat rate is nobody's sum, with or without euros", () => {
  // Compares the two readings with each other only, whatever they hold.
  expect(read("limite 85.000 euro")).toEqual(read("limite 85.000"));
});

// Months and weeks are turned into days: one month is 30, two weeks are 14.
test.each([
  ["se la pago con 20 giorni di ritardo", 20],
  ["se ritardo solo 5 giorni", 5],
  ["un mese di ritardo", 30],
  ["due settimane dopo la scadenza", 14],
  // So late it is already, or to be paid in some days.
  ["è in ritardo da 20 giorni", undefined],
  ["se la pago tra 20 giorni", undefined],
])("%s: paid %s days late", (question, days) => {
  expect(daysLateIn(plainText(question))).toBe(days);
});
