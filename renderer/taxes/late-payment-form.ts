/*
 * Asks for the data of a tax paid late, suggests values from an overdue one, and turns the answers
 * into a calculation. A tax travels through the form as a reference, not as a copy: openTax looks
 * it up by its key when the form is drawn, when another is picked and when it is submitted.
 * knownOf derives the suggestions for both the first drawing and a later pick, so the two agree.
 * The result goes to appState.ravvedimentoResult, where the late payments tab reads it.
 */
import type { RavvedimentoTaxType, TaxAccount } from "../../shared/contracts";
import { isValidIsoDate, localToday } from "../../shared/dates";
import { formatPercentPrecise } from "../../shared/format";
import { roundMoney } from "../../shared/money";
import {
  calculateRavvedimentoOperoso,
  LAST_LEGAL_INTEREST_RATE,
  RAVVEDIMENTO_LEGAL_INTEREST_RATES,
  RAVVEDIMENTO_TRIBUTE_TYPES,
} from "../../shared/ravvedimento";
import { contributionsIn, taxKey } from "../../shared/taxes";
import { vatPeriodDueOn, vatPeriodLabel } from "../../shared/vat";
import { companyOfBooks } from "../records/active-client";
import { latestInvoicePeriod } from "../records/invoices";
import { openTax, overdueTaxes, taxLabel } from "../records/open-taxes";
import { appState } from "../records/state";
import { typedTexts } from "../shell/forms";
import { navigateToView } from "../shell/navigation";
import type { Arguments } from "../shell/registry";
import { checkbox, chosen, closeButton, field, formFoot, formSection, options } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { amountInput, formatNumber, numberInput, typedNumber } from "../ui/inputs";

/**
 * Serves both the options of the select and the check of the submitted value, so a type added to
 * the shared list reaches both.
 */
const taxTypes = Object.fromEntries(RAVVEDIMENTO_TRIBUTE_TYPES.map(({ value, label }) => [value, label])) as Record<
  RavvedimentoTaxType,
  string
>;

const rates = RAVVEDIMENTO_LEGAL_INTEREST_RATES.map(({ year, rate }) => `${year}: ${formatPercentPrecise(rate)}`);

/** Each of them keeps a user from regularising the payment by himself. */
const preclusions = {
  hasFormalNotice: "Ho gia ricevuto un atto o una comunicazione formale su questo debito",
  hasAuditStarted: "Sono gia iniziati accessi, verifiche, ispezioni o controlli conosciuti",
  hasPaymentNotice: "Ho ricevuto avviso bonario o comunicazione di irregolarita",
  hasTaxCollectionAct: "Ho ricevuto cartella, avviso di addebito o atto di riscossione",
};

/** Opened for a tax that is overdue, or for any. */
export function openLatePayment({ tax, period = "" }: Arguments): void {
  // Keeps only the tax and its period; amount and dates are looked up when the form is drawn.
  // Without a tax the form starts with its general defaults.
  appState.taxToPay = tax ? { tax, period } : undefined;
}

/**
 * The keys come from taxKey, as chosenTax does in the form; the select can only preselect the tax
 * if both are built alike.
 */
function choices(): [key: string, label: string][] {
  return overdueTaxes().map((tax) => [taxKey(tax), taxLabel(tax)]);
}

/** What the form asks for a tax that the company has open. */
function knownOf(account: TaxAccount) {
  // With 1000 left, 400 of it contributions, the amount is 600. Where left is undefined the
  // subtraction is skipped and amount stays undefined, which fillIn writes as an empty field.
  const { tax, period: ofTax, taxType, left, dueDate } = account;
  const company = companyOfBooks();
  // INPS asks for its own penalties.
  const amount = left && roundMoney(left - contributionsIn(left, account));
  const period = company && tax === "iva" ? vatPeriodLabel(company, ofTax) : ofTax;
  // The year is cut from the period, not from the due date: "2025-12" gives 2025 even if it was
  // due in 2026. The period must therefore begin with its year.
  return { taxType, amount, dueDate, period, taxYear: period.slice(0, 4) };
}

export function renderLatePaymentForm(): Markup {
  const today = localToday();
  const chosenTax = appState.taxToPay ? taxKey(appState.taxToPay) : "";
  const tax = openTax(chosenTax);
  // Stays undefined when no tax is found. Each field then takes its own default: periodic VAT,
  // today's date, the current year, the latest invoice period.
  const known = tax && knownOf(tax);
  const overdue = choices();
  // The default applies to undefined as well, so an unknown due date is drawn as today.
  const date = (label: string, name: string, value = today) =>
    field({ label }, html`<input name="${name}" type="date" required value="${value}">`);
  return html`
    <form id="ravvedimento" class="form" data-form="ravvedimento">
      ${formSection({
        title: "Procedura guidata Ravvedimento Operoso",
        fields: html`
          ${
            overdue.length > 0 &&
            field(
              { label: "Tributo scaduto", whole: true },
              html`<select name="pays">${options([["", "Altro tributo: indico io i dati"], ...overdue], chosenTax)}</select>`,
            )
          }
          ${field({ label: "Tipo tributo" }, html`<select name="taxType">${options(taxTypes, known?.taxType ?? "iva_periodica")}</select>`)}
          ${field({ label: "Tributo non versato" }, amountInput("taxAmount", known?.amount, html`min="0.01" required autofocus placeholder="0,00"`))}
          ${field({ label: "Codice tributo principale" }, html`<input name="taxCode" placeholder="es. 6099, 6031, 1040">`)}
          ${date("Scadenza originaria", "dueDate", known?.dueDate)}
          ${date("Data pagamento", "paymentDate")}
          ${field({ label: "Anno riferimento" }, html`<input name="taxYear" value="${known?.taxYear ?? today.slice(0, 4)}">`)}
          ${field({ label: "Periodo" }, html`<input name="period" placeholder="es. 2026-06, 2026 Q2, saldo 2026" value="${known?.period ?? latestInvoicePeriod()}">`)}
          ${field(
            {
              label: "Tasso manuale solo se manca l'anno in tabella",
              width: "rest",
              hint: `Tassi legali versionati: ${rates.join(" - ")}. Il tasso manuale viene usato solo se il pagamento attraversa anni non presenti in tabella.`,
            },
            numberInput("legalInterestRate", LAST_LEGAL_INTEREST_RATE, html`min="0"`),
          )}`,
      })}
      ${formSection({
        title: "Controlli prima di procedere",
        fields: html`
          <div class="whole">${Object.entries(preclusions).map(([name, label]) => checkbox(name, label))}</div>
          ${field({ label: "Note", whole: true }, html`<textarea name="notes" placeholder="Note interne o riferimento documento"></textarea>`)}`,
      })}
      <p class="muted">
        Il risultato e un supporto operativo: prima dell'F24 conferma sempre codice tributo, anno/periodo, sezione F24, ravvedibilita e assenza di atti gia notificati.
      </p>
      ${formFoot("Calcola", closeButton())}
    </form>`;
}

/** The date that was missed tells for which period the tax was due, unless the user says it in his own words. */
export function alignLatePayment(form: HTMLFormElement, changed?: string): void {
  const text = typedTexts(form);
  // A picked tax brings its own period, and the return below leaves it alone: deriving one from
  // the due date would overwrite it.
  if (changed === "pays") fillIn(form, openTax(text("pays")));
  const dueDate = text("dueDate");
  // An empty period, "2026", "2026-06" and "2026 Q2" may be replaced. Other wording, such as
  // "saldo 2026", is the user's own and is kept.
  const isOwn = !/^(\d{4}(-\d{2}| Q[1-4]))?$/.test(text("period"));
  if ((changed !== "dueDate" && changed !== "taxType") || !isValidIsoDate(dueDate) || isOwn) return;
  const company = companyOfBooks();
  const vatPeriod = company && text("taxType") === "iva_periodica" && vatPeriodDueOn(dueDate, company);
  // Without a VAT period the month of the due date is taken: 2026-03-16 gives "2026-03", and the
  // year field gets "2026".
  const period = vatPeriod || dueDate.slice(0, 7);
  // Both fields are drawn by renderLatePaymentForm under every condition, which is what the
  // assertions rely on.
  form.querySelector<HTMLInputElement>('[name="period"]')!.value = period;
  form.querySelector<HTMLInputElement>('[name="taxYear"]')!.value = period.slice(0, 4);
}

function fillIn(form: HTMLFormElement, tax: TaxAccount | undefined): void {
  // Choosing the entry for another tax finds none, and what the fields hold stays for the user to
  // edit.
  if (!tax) return;
  const { amount, ...texts } = knownOf(tax);
  // The keys must be names of fields in the form, hence amount becomes taxAmount. A value added to
  // knownOf without a field of that name would make the loop below fail on null.
  const values = { ...texts, taxAmount: amount === undefined ? "" : formatNumber(amount, 2) };
  for (const [name, value] of Object.entries(values)) {
    (form.elements.namedItem(name) as HTMLInputElement).value = value;
  }
}

/** Works it out in the page alone: nothing is stored before its F24 form or its statement is made. */
export function submitRavvedimentoCalculation(form: HTMLFormElement): void {
  const text = typedTexts(form);
  // The type binds the name to the keys of preclusions, from which the checkboxes are drawn, so a
  // renamed key is caught when compiling.
  const isTicked = (name: keyof typeof preclusions) => Boolean(text(name));
  // Looked up afresh, so the result refers to a tax only if openTax still finds it; data typed by
  // hand leaves pays undefined.
  const tax = openTax(text("pays"));
  appState.ravvedimentoResult = calculateRavvedimentoOperoso({
    taxAmount: typedNumber(text("taxAmount")),
    taxType: chosen(taxTypes, text("taxType")) ?? "iva_periodica",
    taxCode: text("taxCode"),
    taxYear: text("taxYear"),
    period: text("period"),
    dueDate: text("dueDate"),
    paymentDate: text("paymentDate"),
    legalInterestRate: typedNumber(text("legalInterestRate")),
    hasFormalNotice: isTicked("hasFormalNotice"),
    hasAuditStarted: isTicked("hasAuditStarted"),
    hasPaymentNotice: isTicked("hasPaymentNotice"),
    hasTaxCollectionAct: isTicked("hasTaxCollectionAct"),
    notes: text("notes"),
    pays: tax && { tax: tax.tax, period: tax.period },
  });
  // Comes after the result is stored, because the tab reads it from the state when it is drawn.
  navigateToView("cash", { tab: "latePayments" });
}
