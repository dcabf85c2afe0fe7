/*
 * Shows the form for an article or service and sends its entries in one command. The defaults are
 * kept twice, as prefilled values and again on submission, so a field the user empties falls back
 * to what it first showed. This holds for unit, account and kind. The lists of VAT rates and
 * natures come from the catalogs.
 */
import { accounts } from "../../shared/accounts";
import type { Product } from "../../shared/contracts";
import { catalogOptions, vatRateOptions } from "../records/catalogs";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { closeSaved, typedTexts } from "../shell/forms";
import { chosen, field, formFoot, options } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { amountInput, typedNumber } from "../ui/inputs";

/**
 * Fills the select and is what the submitted kind is checked against.
 */
const kinds: Record<Product["kind"], string> = {
  servizio: "Servizio",
  bene: "Bene",
  canone: "Canone",
  consulenza: "Consulenza",
};

/**
 * Used both to prefill the account and to replace an emptied one, so the two can't drift apart.
 */
const revenueAccount = accounts.services;

export function renderProductForm(): Markup {
  return html`
    <form id="product" class="form" data-form="product">
      <div class="fields">
        ${field({ label: "Codice articolo" }, html`<input name="code" required>`)}
        ${field({ label: "Descrizione", width: "wide" }, html`<input name="description" required>`)}
        ${field({ label: "Unita di misura" }, html`<input name="unitOfMeasure" value="pz">`)}
        ${field({ label: "Prezzo" }, amountInput("unitPrice", undefined, html`min="0" placeholder="0,00" required`))}
        ${field({ label: "Aliquota IVA" }, html`<select name="vatRate">${vatRateOptions()}</select>`)}
        ${field(
          { label: "Natura IVA", whole: true },
          html`<select name="vatNature" required>${catalogOptions(appState.catalogs?.vatNatures, "", "Natura se IVA 0")}</select>`,
        )}
        ${field({ label: "Conto" }, html`<input name="accountCode" value="${revenueAccount}">`)}
        ${field({ label: "Centro costo" }, html`<input name="costCenterCode">`)}
        ${field({ label: "Tipo" }, html`<select name="kind">${options(kinds, "servizio")}</select>`)}
      </div>
      ${formFoot("Salva articolo")}
    </form>`;
}

export async function submitProductForm(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  // Inputs yield text, so price and rate are turned into numbers: the rate "22" becomes 22. An
  // empty nature is sent as undefined rather than as an empty string, while an empty cost center
  // goes as it is.
  const { code } = await telvara.command("product.upsert", {
    code: text("code"),
    description: text("description"),
    unitOfMeasure: text("unitOfMeasure") || "pz",
    unitPrice: typedNumber(text("unitPrice")),
    vatRate: Number(text("vatRate")),
    vatNature: text("vatNature") || undefined,
    accountCode: text("accountCode") || revenueAccount,
    costCenterCode: text("costCenterCode"),
    kind: chosen(kinds, text("kind")) ?? "servizio",
  });
  // The notice names the code from the reply, not the one typed.
  await closeSaved(`Articolo ${code} salvato.`);
}
