/*
 * Provides the VAT and deductibility part of a cash document form: starting values, fields, the
 * rules that run while it is filled in, and the reading of the result. After a change, follow
 * proposes values from the type, direction, date and chosen tax rule, and show then fits
 * visibility and required fields to them. The two share the last usual VAT rate per form, which
 * show records and the next follow compares against, so follow has to come first. Fields are tied
 * together by their names alone, from rendering to reading.
 */
import { cashLedgerAmounts, onlyMovesMoney, usualVatRecoverability } from "../../shared/cash";
import { isFlatRate } from "../../shared/companies";
import type { CashLedgerPayload, Voucher, VoucherPayload } from "../../shared/contracts";
import { localToday } from "../../shared/dates";
import { formatEuro } from "../../shared/format";
import { settledByBookkeeper } from "../accounting/open-items";
import { canUseAccounting } from "../records/access";
import { companyOfBooks } from "../records/active-client";
import { catalogOptions, vatRateOptions } from "../records/catalogs";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { typedTexts } from "../shell/forms";
import { checkbox, chosen, field, formSection, options } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { formatNumber, numberInput, typedNumber } from "../ui/inputs";
import { activeRules, consequences, deductibilities, specialCases, usualAccount } from "./document-choices";
import { type Control, type Controls, followDate, propose, type Rules, show, showPart } from "./form-controls";

// A receipt, a bank statement or another document in the form of cash documents: its VAT, and what is deducted of it.

export function proposedVoucher(): Partial<Voucher> & Pick<Voucher, "type" | "date"> {
  // Read once, so that the document's date and its payment date cannot fall on either side of
  // midnight.
  const today = localToday();
  return {
    type: "scontrino",
    date: today,
    subjectType: "fornitore",
    paymentStatus: "pagato",
    paidAt: today,
    accountCode: usualAccount("scontrino", "uscita"),
  };
}

/**
 * A function rather than a fixed text, so the access rights are looked at on each rendering.
 */
export const voucherGuidance = () => html`
  <p class="muted">
    <strong>Stai caricando un documento, non regolando una fattura.</strong>
    ${canUseAccounting() ? "Le fatture registrate si incassano e si pagano dalle partite aperte o dal loro dettaglio." : settledByBookkeeper}
  </p>`;

export function renderVatFields(): Markup {
  // The catalogues may not be there yet; the optional access then hands over undefined instead of
  // throwing.
  const natures = catalogOptions(appState.catalogs?.vatNatures, "", "Solo se IVA 0%");
  return html`
    ${field({ label: "Aliquota IVA" }, html`<select name="vatRate">${vatRateOptions()}</select>`)}
    ${field({ label: "Natura IVA" }, html`<select name="vatNature">${natures}</select>`)}`;
}

/**
 * The share of recoverable VAT starts from what is usual for the proposed type, while the tax rule
 * starts at manual. Later changes go through voucherRules.
 */
export function renderTaxFields(proposed: Pick<CashLedgerPayload, "type">): Markup {
  const rules = activeRules().map(({ id, category, sector }): [string, string] => [
    id,
    sector ? `${category} - ${sector}` : category,
  ]);
  const percent = (label: string, name: string, value: number) =>
    field({ label }, numberInput(name, value, html`min="0" max="100"`));
  const text = (label: string, name: string, placeholder: string, width?: "wide") =>
    field({ label, width }, html`<input name="${name}" placeholder="${placeholder}">`);
  // The attribute on this wrapper is the selector by which show and hide switch the whole section;
  // renaming it here alone would leave the section out of their reach. The keys of specialCases
  // become the names of the checkboxes.
  return html`
    <div data-cash-tax-data>
      ${formSection({
        title: "Deducibilita e casi particolari",
        fields: html`
          ${field({ label: "Deducibilita" }, html`<select name="deductible">${options(deductibilities, "si")}</select>`)}
          ${field({ label: "Regola fiscale" }, html`<select name="deductibilityRuleId">${options([["", "Impostazione manuale"], ...rules], "")}</select>`)}
          ${percent("Deducibilita costo %", "costDeductibilityPercent", 100)}
          ${percent("Detraibilita IVA %", "vatRecoverabilityPercent", usualVatRecoverability(proposed))}
          ${text("Attivita / settore", "businessSector", "Es. trasporti, servizi")}
          ${text("Motivo / regola", "deductibilityReason", "Uso strumentale, promiscuo o altra motivazione documentata", "wide")}
          ${text("Nota professionale", "professionalNote", "Controlli e documenti richiesti dal professionista", "wide")}
          ${checkbox("professionalOverride", "Override manuale validato dal commercialista")}
          ${Object.entries(specialCases).map(([name, label]) => checkbox(name, label))}`,
      })}
    </div>`;
}

function typeOf(control: Controls): VoucherPayload["type"] {
  return control("type").value as VoucherPayload["type"];
}

export const voucherRules: Rules = {
  // VAT is looked at on every change, since its usual rate hangs on type, direction and date
  // together. The other steps run only when the control they depend on is the one that changed, so
  // that an unrelated edit does not overwrite what was typed.
  follow(_form, control, changed) {
    const type = typeOf(control);
    proposeVat(control, changed);
    if (changed === "deductibilityRuleId") applyRule(control);
    if (recoveryFollows.includes(changed)) proposeRecovery(control, type);
    if (changed === "date") followDate(control);
    if (changed === "deductible") proposePercent(control);
  },

  // Runs on the values that follow has left behind. Types that only move money lose the tax
  // section and the VAT fields.
  show(form, control) {
    const bearsTax = !onlyMovesMoney({ type: typeOf(control) });
    showPart(form, "[data-cash-tax-data]", bearsTax);
    showVat(control, bearsTax);
    // Recorded after the proposals for this change have been made. If it were stored before them,
    // the comparison in proposeVat would find no difference and a new usual rate would never be
    // filled in.
    usualRates.set(control("vatRate"), usualVat(control).vatRate);
    const percent = control("costDeductibilityPercent");
    // Costs that are not deductible have a share of 0, and the field is locked so that it cannot
    // contradict the choice.
    percent.disabled = control("deductible").value === "no";
    if (percent.disabled) percent.value = "0";
  },

  // Passing false to showVat also empties the VAT nature and the note on the total, so neither
  // lingers while the part is hidden.
  hide(form, control) {
    showPart(form, "[data-cash-tax-data]", false);
    showVat(control, false);
  },

  consequence: (_form, control) => consequences[typeOf(control)],
};

/** The rate that was usual for what the form held before its last change. */
const usualRates = new WeakMap<Control, string>();

/** Under the flat rate nobody is charged VAT. */
function usualVat(control: Controls): { vatRate: string; vatNature: string } {
  const isTaking = control("direction").value === "entrata";
  // Tested before the type, so it also wins for types that only move money. Only takings are
  // covered: under the flat rate an "entrata" gets 0 with N2.2, while an "uscita" that bears tax
  // still gets 22.
  if (isTaking && isFlatRate(companyOfBooks(), control("date").value)) return { vatRate: "0", vatNature: "N2.2" };
  return { vatRate: onlyMovesMoney({ type: typeOf(control) }) ? "0" : "22", vatNature: "" };
}

/** What was chosen stays while the same is usual. */
function proposeVat(control: Controls, changed: string): void {
  const [rate, { vatRate, vatNature }] = [control("vatRate"), usualVat(control)];
  // A change of type proposes afresh in any case. Otherwise someone who picked 10 where 22 is
  // usual keeps 10 while editing the amount, but loses it once the usual rate turns to 0. Before
  // the first show nothing is recorded, so the proposal goes through.
  if (changed !== "type" && vatRate === usualRates.get(rate)) return;
  rate.value = vatRate;
  control("vatNature").value = vatNature;
}

function applyRule(control: Controls): void {
  const rule = recordById(activeRules(), control("deductibilityRuleId").value);
  // With no matching rule, as for the manual setting, the fields keep what they hold instead of
  // being reset.
  if (!rule) return;
  control("costDeductibilityPercent").value = formatNumber(rule.costDeductibilityPercent);
  control("deductibilityReason").value = rule.note ?? "";
  control("businessSector").value = rule.sector ?? "";
  propose(control("accountCode"), rule.suggestedAccountCode);
}

/** What the proposed share of VAT depends on. */
const recoveryFollows = ["type", "deductibilityRuleId", "reverseCharge", "foreignDocument"];

/** A rule says what may be recovered with an invoice; under the flat rate nothing is. */
function proposeRecovery(control: Controls, type: VoucherPayload["type"]): void {
  // The default of 100 covers both no chosen rule and a rule without a percentage, so that neither
  // lowers the usual share.
  const { vatRecoverabilityPercent = 100 } = recordById(activeRules(), control("deductibilityRuleId").value) ?? {};
  const usual = usualVatRecoverability({
    type,
    reverseCharge: control("reverseCharge").checked,
    foreignDocument: control("foreignDocument").checked,
  });
  // The stricter limit wins: a rule of 40 with a usual share of 100 proposes 40, a rule of 100
  // with a usual share of 0 proposes 0. The flat rate overrides both.
  const proposed = isFlatRate(companyOfBooks(), control("date").value) ? 0 : Math.min(vatRecoverabilityPercent, usual);
  control("vatRecoverabilityPercent").value = formatNumber(proposed);
}

/**
 * Covers "si" and "parziale"; the 0 for "no" is set in show. Coming from 100, "parziale" proposes
 * 50, since a full share would not be partial, whereas 30 already typed stays.
 */
function proposePercent(control: Controls): void {
  const [deductible, percent] = [control("deductible").value, control("costDeductibilityPercent")];
  if (deductible === "si") percent.value = "100";
  if (deductible === "parziale" && typedNumber(percent.value) >= 100) percent.value = "50";
}

/** Only what bears no VAT says why. Whoever copies what he has paid sees that VAT comes on top. */
function showVat(control: Controls, bearsTax: boolean): void {
  const [rate, nature, output] = [control("vatRate"), control("vatNature"), control("total")];
  const needsNature = bearsTax && rate.value === "0";
  show(rate, bearsTax);
  show(nature, needsNature);
  // Disabled and not required whenever it is hidden: a required field that nobody can see would
  // otherwise block the browser's submission without a visible cause.
  nature.disabled = !needsNature;
  nature.required = needsNature;
  if (!needsNature) nature.value = "";
  // A form without a place for the total stops here, with the VAT fields already in order.
  if (!output) return;
  const vatRate = Number(rate.value);
  // An amount that is empty or not a number counts as 0. Unless the total is above zero, the note
  // says just "IVA esclusa", without a sum.
  const { total } = cashLedgerAmounts({ amount: typedNumber(control("amount").value) || 0, vatRate });
  const sum = total > 0 ? `, totale ${formatEuro(total)}` : "";
  output.value = bearsTax && vatRate > 0 ? `IVA esclusa${sum}` : "";
}

/** What counts for taxes; a bank statement bears none. */
export function readTaxData(form: HTMLFormElement) {
  const text = typedTexts(form);
  // Turns an empty field into undefined, so the payload carries no empty strings for what was left
  // out.
  const optional = (name: string) => text(name) || undefined;
  const isTicked = (name: string) => Boolean(text(name));
  // A deductibility outside the known choices is read as "da_verificare", not as deductible. Using
  // satisfies checks the names and types against the payload while callers keep the exact type of
  // the object.
  return {
    vatRate: Number(text("vatRate")),
    vatNature: optional("vatNature"),
    deductible: chosen(deductibilities, text("deductible")) ?? "da_verificare",
    costDeductibilityPercent: typedNumber(text("costDeductibilityPercent")),
    vatRecoverabilityPercent: typedNumber(text("vatRecoverabilityPercent")),
    deductibilityRuleId: optional("deductibilityRuleId"),
    deductibilityReason: optional("deductibilityReason"),
    businessSector: optional("businessSector"),
    professionalNote: optional("professionalNote"),
    professionalOverride: isTicked("professionalOverride"),
    reverseCharge: isTicked("reverseCharge"),
    splitPayment: isTicked("splitPayment"),
    withholding: isTicked("withholding"),
    asset: isTicked("asset"),
    foreignDocument: isTicked("foreignDocument"),
  } satisfies Partial<VoucherPayload>;
}
