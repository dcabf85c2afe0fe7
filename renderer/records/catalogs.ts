import { options } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { appState } from "./state";

// Choices from the fiscal catalogs.

export function vatRateOptions(chosen?: number): Markup {
  const known = appState.catalogs?.vatRates ?? [];
  // Documents of other programs and other times have rates of their own.
  const isListed = chosen === undefined || known.some(({ rate }) => rate === chosen);
  const rates = isListed ? known : [...known, { rate: chosen, label: `IVA ${chosen}%` }];
  return options(
    rates.map(({ rate, label }) => [String(rate), label]),
    chosen ?? rates[0]?.rate,
  );
}

/** `none` is the text of an empty choice. */
export function catalogOptions(
  entries: { code: string; label: string }[] = [],
  chosen?: string,
  none?: string,
): Markup {
  const choices = entries.map(({ code, label }): [string, string] => [code, `${code} - ${label}`]);
  return options(none === undefined ? choices : [["", none], ...choices], chosen);
}

/** A code that says what it means to whoever points at it. */
export function explainedCode(entries: { code: string; label: string }[] = [], code: string): Markup {
  return html`<abbr title="${entries.find((entry) => entry.code === code)?.label}">${code}</abbr>`;
}

/** Only what bears no VAT says why: the nature beside a rate above zero is closed. */
export function alignVatNature(fields: ParentNode): void {
  const [rate, nature] = ["vatRate", "vatNature"].map((name) =>
    fields.querySelector<HTMLSelectElement>(`[name="${name}"]`),
  );
  if (!rate || !nature) return;
  nature.disabled = Number(rate.value) > 0;
  if (nature.disabled) nature.value = "";
}
