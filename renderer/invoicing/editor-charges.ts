/*
 * Renders the two optional charges of the invoice editor, the withholding and the pension fund, as
 * panels of form fields. renderCharges takes both from an earlier invoice if there is one, works
 * out what each would be computed on from that invoice's own lines, and passes on a taxable amount
 * only where it differs from that result. The two panel functions then fill in defaults for
 * whatever is absent. Nothing here reads the form back: the field names are the contract with the
 * code that does, which also opens the fieldsets. isWithheld sets the default of the fund's
 * withholding box here and resets it when the user picks another fund type.
 */
import { feesOf } from "../../shared/amounts";
import type { Invoice } from "../../shared/contracts";
import { roundMoney } from "../../shared/money";
import { catalogOptions, vatRateOptions } from "../records/catalogs";
import { appState } from "../records/state";
import { checkbox, field, options, panel, panelBody } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { amountInput, numberInput } from "../ui/inputs";
import { usualVat } from "./editor-origin";

// What a document charges or keeps back beside its lines.

const withholdingTypes = {
  RT01: "RT01 - Persone fisiche",
  RT02: "RT02 - Persone giuridiche",
  RT03: "RT03 - Contributo INPS",
  RT04: "RT04 - Contributo ENASARCO",
  RT05: "RT05 - Contributo ENPAM",
  RT06: "RT06 - Altro contributo previdenziale",
};

/** The codes as the schema of the electronic invoice explains them. */
const fundTypes = {
  TC01: "TC01 - Cassa avvocati",
  TC02: "TC02 - Cassa dottori commercialisti",
  TC03: "TC03 - Cassa geometri",
  TC04: "TC04 - Cassa ingegneri e architetti",
  TC05: "TC05 - Cassa nazionale notariato",
  TC06: "TC06 - Cassa ragionieri e periti commerciali",
  TC07: "TC07 - ENASARCO agenti e rappresentanti",
  TC08: "TC08 - ENPACL consulenti del lavoro",
  TC09: "TC09 - ENPAM medici",
  TC10: "TC10 - ENPAF farmacisti",
  TC11: "TC11 - ENPAV veterinari",
  TC12: "TC12 - ENPAIA impiegati dell'agricoltura",
  TC13: "TC13 - Fondo imprese di spedizione",
  TC14: "TC14 - INPGI giornalisti",
  TC15: "TC15 - ONAOSI orfani dei sanitari",
  TC16: "TC16 - CASAGIT giornalisti",
  TC17: "TC17 - EPPI periti industriali",
  TC18: "TC18 - EPAP pluricategoriale",
  TC19: "TC19 - ENPAB biologi",
  TC20: "TC20 - ENPAPI infermieri",
  TC21: "TC21 - ENPAP psicologi",
  TC22: "TC22 - INPS",
};

/** What goes to the INPS is withheld from like the fee, unlike the contribution to a profession's own fund. */
export function isWithheld(fundType: string): boolean {
  // Only TC22 gives true; every other code, an unknown one included, gives false, so a fund is
  // left out of the withholding base unless the user ticks the box.
  return fundType === "TC22";
}

/**
 * A replacement takes over what the refused invoice has charged and kept back, a note what the invoice that it corrects
 * has. What a note computes both on follows its own lines: it may correct only a part.
 */
export function renderCharges(earlier: Invoice | undefined, isNote: boolean): Markup {
  // Without an earlier invoice the lines are empty and both charges undefined, so the panels open
  // unticked with their own defaults.
  const { lines = [], withholding, pensionFund } = earlier ?? {};
  const fees = feesOf(lines);
  // The contribution enlarges only the base of the withholding, and only where the fund is marked
  // as subject to it. The fund's own base stays the fees alone, as a contribution cannot be part
  // of what it is computed on.
  const contribution = pensionFund?.withholdingApplied ? pensionFund.contributionAmount : 0;
  // Undefined leaves the field empty, which lets the amount follow the lines later on. With fees
  // of 1000 and a withheld contribution of 40, an earlier withholding base of 1040 equals the
  // computed one and is dropped, while 800 is kept as an own amount. A note drops both, since its
  // lines may be fewer than those of the invoice it corrects.
  const ownAmount = (amount: number | undefined, computed: number) =>
    isNote || amount === computed ? undefined : amount;
  return html`
    ${renderWithholding(withholding, ownAmount(withholding?.taxableAmount, roundMoney(fees + contribution)))}
    ${renderPensionFund(pensionFund, ownAmount(pensionFund?.taxableAmount, fees))}`;
}

/** An own amount is one that does not follow from the lines. */
function renderWithholding(withholding: Invoice["withholding"], ownAmount: number | undefined): Markup {
  // The defaults apply property by property, so an earlier withholding that lacks only a payment
  // reason keeps its type and rate and gets "A".
  const { type = "RT01", rate = 20, paymentReason = "A" } = withholding ?? {};
  // The fieldset starts hidden and disabled even when the box is ticked; recalculateInvoiceEditor
  // has to run once after rendering to open it.
  return panel({
    title: "Ritenuta",
    description: "Calcola il netto da pagare e genera i dati ritenuta nel file FatturaPA.",
    content: panelBody(html`
      ${checkbox("withholding", "Applica ritenuta", Boolean(withholding))}
      <fieldset class="fields" name="withholdingFields" hidden disabled>
        ${field({ label: "Tipo" }, html`<select name="withholdingType">${options(withholdingTypes, type)}</select>`)}
        ${field({ label: "Aliquota %" }, numberInput("withholdingRate", rate, html`min="0" max="100"`))}
        ${field({ label: "Imponibile ritenuta" }, amountInput("withholdingTaxable", ownAmount, html`min="0"`))}
        ${field({ label: "Causale pagamento" }, html`<input name="withholdingReason" maxlength="2" value="${paymentReason}">`)}
      </fieldset>`),
  });
}

/**
 * Works like the withholding panel, with the fund's own VAT in addition. An undefined own amount
 * again means an empty field.
 */
function renderPensionFund(fund: Invoice["pensionFund"], ownAmount: number | undefined): Markup {
  // The default of withholdingApplied is computed from the fundType just read, so the order in
  // this pattern matters. An earlier fund with an explicit false keeps it, even for TC22.
  const { fundType = "TC01", rate = 4, withholdingApplied = isWithheld(fundType) } = fund ?? {};
  // Rate and nature come as a pair from one source, the earlier fund or the usual VAT of the
  // draft, so that a rate is never joined to the nature of the other.
  const { vatRate, vatNature } = fund ?? usualVat();
  return panel({
    title: "Cassa previdenziale",
    description: "Espone contributo, imponibile e IVA della cassa separatamente dalle righe.",
    content: panelBody(html`
      ${checkbox("fund", "Applica cassa previdenziale", Boolean(fund))}
      <fieldset class="fields" name="fundFields" hidden disabled>
        ${field({ label: "Tipo cassa" }, html`<select name="fundType">${options(fundTypes, fundType)}</select>`)}
        ${field({ label: "Aliquota cassa %" }, numberInput("fundRate", rate, html`min="0" max="100"`))}
        ${field({ label: "Imponibile cassa" }, amountInput("fundTaxable", ownAmount, html`min="0"`))}
        ${field({ label: "IVA cassa %" }, html`<select name="fundVatRate">${vatRateOptions(vatRate)}</select>`)}
        ${field(
          { label: "Natura IVA cassa" },
          html`<select name="fundVatNature">${catalogOptions(appState.catalogs?.vatNatures, vatNature, "Seleziona natura")}</select>`,
        )}
        ${checkbox("fundWithheld", "Cassa soggetta a ritenuta", withholdingApplied)}
      </fieldset>`),
  });
}
