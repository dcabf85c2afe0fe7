import { withoutCountry } from "../../shared/companies";
import { isValidIsoDate, years } from "../../shared/dates";
import { formatDate } from "../../shared/format";
import { html, type Markup } from "./html";

// Numbers in forms, written as Italians write them: the browser's own number field takes "1.250,00" for 1.25.

/** 1250.5 as "1.250,50", 3 as "3" unless more decimals are asked for. */
export function formatNumber(value: number, decimals = Number.isInteger(value) ? 0 : 2): string {
  return value.toLocaleString("it-IT", {
    minimumFractionDigits: decimals,
    maximumFractionDigits: 8,
    useGrouping: "always",
  });
}

/** "1.250,50", "1250,5" and "1250.5" alike; nothing when the text is no number. */
export function parseNumber(text: string): number | undefined {
  const typed = text.replace(/[\s€]/g, "");
  const italian = /^-?(\d+|[1-9]\d{0,2}(\.\d{3})+)(,\d*)?$/.test(typed);
  if (italian) return Number(typed.replaceAll(".", "").replace(",", "."));
  return /^-?\d*[.,]\d+$/.test(typed) ? Number(typed.replace(",", ".")) : undefined;
}

/** What a field counts for: an empty or unreadable one for nothing. */
export function typedNumber(text = ""): number {
  return parseNumber(text) ?? 0;
}

/** An input that keeps to its `min`, `max` and `required`, and to two decimals. */
export function numberInput(name: string, value: number | undefined, attributes: Markup): Markup {
  return decimalInput(name, value === undefined ? "" : formatNumber(value), attributes);
}

/** An input for an amount of money, which always shows its cents. */
export function amountInput(name: string, value: number | undefined, attributes: Markup): Markup {
  return decimalInput(name, value === undefined ? "" : formatNumber(value, 2), html`step="0.01" ${attributes}`);
}

function decimalInput(name: string, text: string, attributes: Markup): Markup {
  return html`<input class="amount" inputmode="decimal" autocomplete="off" name="${name}" value="${text}" ${attributes}>`;
}

/** What follows from typed figures. It changes with each digit, and is read aloud only to whoever goes there. */
export function computed(attributes: Markup, text = ""): Markup {
  return html`<output aria-live="off" ${attributes}>${text}</output>`;
}

function isNumberInput(element: unknown): element is HTMLInputElement {
  return element instanceof HTMLInputElement && element.inputMode === "decimal";
}

function problemOf({ value, defaultValue, min, max }: HTMLInputElement): string {
  if (!value.trim()) return "";
  const number = parseNumber(value);
  if (number === undefined) return "Inserisci un numero, per esempio 1.250,50.";
  if (min && number < Number(min)) return `Il valore deve essere superiore o uguale a ${formatNumber(Number(min))}.`;
  if (max && number > Number(max)) return `Il valore deve essere inferiore o uguale a ${formatNumber(Number(max))}.`;
  // What an imported document has brought along may be finer.
  const isFine = value !== defaultValue && !Number.isInteger(Number((number * 100).toFixed(4)));
  return isFine ? "Inserisci al massimo due decimali." : "";
}

/** While a year is typed, and when it is left at "26", the browser tells of the years 2, 20 and 26. Nor is 9999 one. */
export function hasUnfinishedYear(element: unknown): boolean {
  const isDate = element instanceof HTMLInputElement && element.type === "date";
  return isDate && element.value !== "" && !isValidIsoDate(element.value);
}

function dateProblemOf(field: HTMLInputElement): string {
  if (hasUnfinishedYear(field)) {
    return field.value.startsWith("0")
      ? "Scrivi l'anno con quattro cifre, per esempio 2026."
      : `L'anno deve stare tra il ${years.first} e il ${years.last}.`;
  }
  return field.value && field.value < field.min ? `La data non puo precedere il ${formatDate(field.min)}.` : "";
}

/** Keeps the browser from submitting a form while one of its numbers or dates is wrong. */
export function checkInputs(form: HTMLFormElement): void {
  for (const field of form.elements) {
    if (isNumberInput(field)) field.setCustomValidity(problemOf(field));
    if (!(field instanceof HTMLInputElement) || field.type !== "date") continue;
    field.setCustomValidity(dateProblemOf(field));
  }
}

/** VAT numbers are pasted as invoices and letters bear them: "IT 01234567890". */
function isVatNumberInput(element: unknown): element is HTMLInputElement {
  return element instanceof HTMLInputElement && element.name === "partitaIva";
}

/** Shows how the number that has been typed is understood. */
export function tidyNumber(field: unknown): void {
  if (isVatNumberInput(field)) field.value = withoutCountry(field.value, "IT");
  const number = isNumberInput(field) ? parseNumber(field.value) : undefined;
  if (!isNumberInput(field) || number === undefined) return;
  field.value = formatNumber(number, field.step ? 2 : undefined);
}
