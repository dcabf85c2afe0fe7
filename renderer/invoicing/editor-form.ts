/*
 * Keeps the invoice editor consistent while it is being filled in, and submits it. Each
 * recalculation reads the whole form into a draft, lets draftFigures count it, and writes the
 * results back into the amounts, line totals, VAT breakdown and instalment plan. Two pieces of
 * state live outside the form: appState, which holds the draft's date and the records it refers
 * to, and a set of the taxable fields that the user has typed into. Steps that alter inputs
 * therefore come before the form is read, and steps that show results after it. Submission reads
 * the form afresh and sends it only once checkedInvoiceDraft has accepted it.
 */
import { invoiceLineTaxable, invoiceLineVat, withVatDueOf } from "../../shared/amounts";
import type { InvoiceLine } from "../../shared/contracts";
import { dateIso, dateOneMonthAhead } from "../../shared/dates";
import { formatEuro } from "../../shared/format";
import { isAdjustmentNote } from "../../shared/invoices";
import { groupBy } from "../../shared/lists";
import { roundMoney, sumMoney } from "../../shared/money";
import { counted, filledText } from "../../shared/text";
import { alignVatNature } from "../records/catalogs";
import { showInvoice } from "../records/invoices";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { addEntry, entriesOf } from "../shell/entries";
import { closeSaved, typedTexts } from "../shell/forms";
import { html } from "../ui/html";
import { formatNumber, typedNumber } from "../ui/inputs";
import { merge, parse } from "../ui/merge";
import { checkedInvoiceDraft, draftFigures, type InvoiceDraft } from "./draft";
import { defaultInvoiceLine, productLine, renderInstallment, renderInvoiceLine } from "./editor";
import { isWithheld } from "./editor-charges";
import { draftOrigin, isIntegration, usualVat, type Vat, vatNormOf, vatOfDraft } from "./editor-origin";

// What happens in the editor while its user types. The lines and instalments exist only in the form.

type Field = HTMLInputElement | HTMLSelectElement;

/**
 * Finds the first field of that name within the given element, which may be a line, an instalment
 * row or the whole form. It also finds disabled and hidden fields, unlike FormData. A missing
 * field throws, so a changed field name stops the editor instead of being read as empty.
 */
function requireInvoiceLineField(line: Element, name: string): Field {
  const field = line.querySelector<Field>(`[name="${name}"]`);
  if (!field) throw new Error("Riga fattura incompleta: riapri il documento e riprova.");
  return field;
}

// Reading

/** Taxable amounts that the user has typed; all others follow the lines. */
const typedAmounts = new WeakSet<Field>();

/** A refused invoice may have brought an amount of its own. */
function isOwnAmount(field: HTMLInputElement): boolean {
  // A non-empty defaultValue stands for an amount the form was rendered with, before anyone typed.
  // follow clears both marks when the field goes back to the computed amount.
  return typedAmounts.has(field) || field.defaultValue !== "";
}

/**
 * The texts pass through filledText, and the fallbacks after ?? fill in only what it leaves
 * undefined. The legal reference is derived from the same nature that is returned, so the two
 * cannot drift apart.
 */
function readLine(line: Element): Omit<InvoiceLine, "id"> {
  const text = (name: string) => filledText(requireInvoiceLineField(line, name).value);
  const vatNature = text("vatNature");
  return {
    productCode: text("productCode"),
    description: text("description") ?? "",
    quantity: typedNumber(text("quantity")),
    unitOfMeasure: text("unitOfMeasure") ?? "pz",
    unitPrice: typedNumber(text("unitPrice")),
    vatRate: Number(text("vatRate") ?? 0),
    vatNature,
    vatNorm: vatNormOf(vatNature),
    accountCode: text("accountCode"),
    costCenterCode: text("costCenterCode"),
    projectCode: text("projectCode"),
  };
}

/**
 * The amount is rounded here, so that the plan is compared with the net due in the same precision.
 */
function readInstallment(row: Element): InvoiceDraft["installments"][number] {
  return {
    dueDate: requireInvoiceLineField(row, "installmentDate").value,
    amount: roundMoney(typedNumber(requireInvoiceLineField(row, "installmentAmount").value)),
  };
}

/**
 * Turns the form into a draft without changing it. Both recalculation and submission go through
 * here, so the figures shown and the request sent rest on the same reading.
 */
function readInvoiceDraft(form: HTMLFormElement): InvoiceDraft {
  // FormData leaves out unticked boxes and everything in a disabled fieldset. That is why has()
  // answers whether a charge applies, and why fundWithheld counts only while the fund's section is
  // open.
  const fields = new FormData(form);
  const text = typedTexts(form);
  const number = (name: string) => roundMoney(typedNumber(text(name)));
  // Undefined tells draftFigures to use the computed base. A typed 800 is returned as 800, and a
  // typed 0 also stands, because the test is on the text "0", which is not empty. A field that
  // merely shows a computed amount gives undefined, or it would freeze at that amount.
  const typed = (name: string) => {
    const field = requireInvoiceLineField(form, name) as HTMLInputElement;
    return isOwnAmount(field) && field.value ? number(name) : undefined;
  };
  // The origin serves as the corrected invoice for a note and as the integrated purchase for an
  // integration. For a note it also reaches withVatDueOf, for the lines and the fund alike.
  const corrected = isAdjustmentNote({ type: text("type") }) ? draftOrigin() : undefined;
  const integrated = isIntegration() ? draftOrigin() : undefined;
  return {
    customerId: text("customerId"),
    issueDate: text("issueDate"),
    dueDate: text("dueDate"),
    type: text("type"),
    paymentMode: text("paymentMode"),
    paymentTerms: text("paymentTerms"),
    causale: text("causale"),
    relatedInvoiceId: text("relatedInvoiceId") || undefined,
    replacesInvoiceId: appState.invoiceDraftReplacesId,
    installments: entriesOf(form, "installments").map(readInstallment),
    withholding: fields.has("withholding")
      ? {
          type: text("withholdingType"),
          rate: number("withholdingRate"),
          paymentReason: (text("withholdingReason") || "A").toUpperCase(),
          taxableAmount: typed("withholdingTaxable"),
        }
      : undefined,
    pensionFund: fields.has("fund")
      ? withVatDueOf(corrected, {
          fundType: text("fundType"),
          rate: number("fundRate"),
          vatRate: number("fundVatRate"),
          vatNature: text("fundVatNature") || undefined,
          withholdingApplied: fields.has("fundWithheld"),
          taxableAmount: typed("fundTaxable"),
        })
      : undefined,
    lines: entriesOf(form, "lines").map((line) => withVatDueOf(corrected, readLine(line))),
    corrected,
    integrated,
  };
}

// Showing

/** Brings everything that follows from the typed values up to date. `changed` names the field that was typed into. */
export function recalculateInvoiceEditor(form: HTMLFormElement, changed = ""): void {
  // The new date goes into appState first, because changeDraft may replace VAT rates in the form,
  // and the reading below has to see them.
  if (changed === "issueDate") changeDraft({ invoiceDraftDate: requireInvoiceLineField(form, changed).value }, form);
  // Marked before the form is read; otherwise the typed amount would count as a computed one and
  // follow would overwrite it.
  if (changed === "withholdingTaxable" || changed === "fundTaxable") {
    typedAmounts.add(requireInvoiceLineField(form, changed));
  }
  chooseAddedParty(requireInvoiceLineField(form, "customerId") as HTMLSelectElement);
  // The box is reset only when the fund type itself changes, so a choice the user makes by hand
  // survives every other recalculation.
  if (changed === "fundType") {
    const { value } = requireInvoiceLineField(form, "fundType");
    form.querySelector<HTMLInputElement>('[name="fundWithheld"]')!.checked = isWithheld(value);
  }
  // The sections are opened before the draft is read. With the fund's fieldset still disabled, its
  // withholding box would be missing from FormData and read as unticked.
  showSection(form, "withholdingFields", isTicked(form, "withholding"));
  showSection(form, "fundFields", isTicked(form, "fund"));
  showFundNature(form);
  // The nature is aligned ahead of the reading, so that whatever it changes in a line is already
  // in the figures.
  for (const line of entriesOf(form, "lines")) {
    alignVatNature(line);
    // A supplier's credit is integrated with prices below zero.
    (requireInvoiceLineField(line, "unitPrice") as HTMLInputElement).min = isIntegration() ? "" : "0";
  }

  // One reading is enough: draftFigures computes the withholding base from the fund it has just
  // completed, so the amounts written below need no second pass.
  const figures = draftFigures(readInvoiceDraft(form));
  const { lines, taxable, vat, total, netDue, withholding } = figures;
  showSection(form, "plan", figures.hasPlan);
  follow(form, "fundTaxable", figures.fundBase);
  follow(form, "withholdingTaxable", figures.withholdingBase);
  // Rows and counted lines are paired by index, so draftFigures has to return one line for each
  // row, in the order of the form.
  for (const [index, line] of entriesOf(form, "lines").entries()) showLine(line, lines[index]!);
  showBreakdown(form, lines);

  // The keys double as the names of the outputs in the form. The VAT is that of the lines alone,
  // so what remains of the total is the fund with its own VAT: a total of 1268.80 less 1000
  // taxable and 220 VAT leaves 48.80.
  const amounts = {
    taxable,
    vat,
    total,
    withheld: withholding?.amount ?? 0,
    fundTotal: roundMoney(total - taxable - vat),
    netDue,
  };
  for (const [name, amount] of Object.entries(amounts)) showOutput(form, name, formatEuro(amount));
  showOutput(form, "lineCount", String(lines.length));
  showPlan(form, netDue, changed);
}

/** Whoever adds a customer in between writes to him. */
function chooseAddedParty(select: HTMLSelectElement): void {
  const { addedCounterpartyId } = appState;
  // Until the select offers the new party, its id stays in appState for a later call. With no id
  // waiting nothing matches, and the selection is left alone.
  if (![...select.options].some(({ value }) => value === addedCounterpartyId)) return;
  select.value = addedCounterpartyId!;
  // The id is used up once; if it stayed, each recalculation would undo any other choice of the
  // user.
  appState.addedCounterpartyId = undefined;
}

function showOutput(form: HTMLFormElement, name: string, text: string): void {
  const output = form.elements.namedItem(name);
  // A name without an output element is skipped silently, so a form may leave out figures it does
  // not show.
  if (output instanceof HTMLOutputElement) output.value = text;
}

function isTicked(form: HTMLFormElement, name: string): boolean {
  return Boolean(form.querySelector<HTMLInputElement>(`input[name="${name}"]`)?.checked);
}

/**
 * Hidden and disabled are switched together: hiding alone would leave the fields in FormData and
 * in the browser's validation.
 */
function showSection(form: HTMLFormElement, name: string, isShown: boolean): void {
  const section = form.elements.namedItem(name);
  if (section instanceof HTMLFieldSetElement) section.hidden = section.disabled = !isShown;
}

/**
 * The nature belongs only to a rate of exactly "0". At any other rate the select is disabled as
 * well as hidden, but keeps its value, which returns if the rate goes back to 0.
 */
function showFundNature(form: HTMLFormElement): void {
  const nature = requireInvoiceLineField(form, "fundVatNature");
  const exempt = requireInvoiceLineField(form, "fundVatRate").value === "0";
  nature.disabled = !exempt;
  nature.closest<HTMLElement>(".field")!.hidden = !exempt;
}

/** Writes a computed amount where the user has typed none of his own. */
function follow(form: HTMLFormElement, name: string, amount: number): void {
  const field = requireInvoiceLineField(form, name) as HTMLInputElement;
  // An own amount stays as long as it has text. An emptied field is left empty while it has the
  // focus, so the user can type a new number; at the next recalculation after he leaves it, the
  // computed amount comes back.
  if (isOwnAmount(field) && (field.value || field === document.activeElement)) return;
  // Both marks of an own amount go, so from here on the field follows the lines again until
  // someone types into it.
  typedAmounts.delete(field);
  field.defaultValue = "";
  field.value = formatNumber(amount, 2);
}

/**
 * Shows the codes and the gross total of one line. A total is the rounded sum of taxable amount
 * and VAT, so 100 with 22 of VAT shows 122.
 */
function showLine(line: Element, values: Omit<InvoiceLine, "id">): void {
  const { accountCode, costCenterCode, projectCode } = values;
  const classification = [
    accountCode ? `Conto ${accountCode}` : "Da classificare",
    costCenterCode ? `Centro ${costCenterCode}` : "Nessun centro",
    projectCode ? `Progetto ${projectCode}` : "Nessun progetto",
  ];
  line.querySelector("[data-line-classification]")!.textContent = classification.join(" · ");
  const total = formatEuro(roundMoney(invoiceLineTaxable(values) + invoiceLineVat(values)));
  line.querySelector("[data-line-total]")!.textContent = total;
}

function showBreakdown(form: HTMLFormElement, lines: Omit<InvoiceLine, "id">[]): void {
  // Lines above zero are grouped by rate, the others by nature, so two exempt lines with different
  // natures get separate rows. Exempt lines without a nature share one row that asks for it.
  const groups = groupBy(lines, ({ vatRate, vatNature }) =>
    vatRate > 0 ? `IVA ${vatRate}%` : (vatNature ?? "Natura IVA da indicare"),
  );
  const rows = [...groups].map(([label, group]) => {
    const vat = sumMoney(group, invoiceLineVat);
    // The test is for a difference from zero, not for a positive amount, so the negative VAT of a
    // credit is still shown.
    const tax = vat !== 0 ? `, imposta ${formatEuro(vat)}` : "";
    return html`<li><strong>${label}</strong> imponibile ${formatEuro(sumMoney(group, invoiceLineTaxable))}${tax}</li>`;
  });
  merge(form.querySelector<HTMLElement>("[data-vat-breakdown]")!, parse(html`${rows}`));
}

/**
 * A single instalment is always the whole document: its amount follows, its date and the document's are one. The terms of
 * payment say whether there are several, unless it is an advance.
 */
function showPlan(form: HTMLFormElement, netDue: number, changed: string): void {
  const balance = form.querySelector<HTMLElement>("[data-plan-balance]")!;
  const rows = entriesOf(form, "installments");
  const [first] = rows;
  const amounts = rows.map((row) => requireInvoiceLineField(row, "installmentAmount") as HTMLInputElement);
  // With one row the net due replaces whatever amount stood there, and the row becomes read-only
  // below. A second row makes the amounts editable again.
  if (first && rows.length === 1) {
    amounts[0]!.value = formatNumber(netDue, 2);
    const [date, documentDate] = [
      requireInvoiceLineField(first, "installmentDate"),
      requireInvoiceLineField(form, "dueDate"),
    ];
    // The document's date wins only if it was the field just changed. In all other cases, the
    // first recalculation included, the date of the instalment is copied to the document.
    if (changed === "dueDate") date.value = documentDate.value;
    else documentDate.value = date.value;
  }
  for (const amount of amounts) amount.readOnly = rows.length === 1;
  const terms = requireInvoiceLineField(form, "paymentTerms");
  // TP03 is left as chosen. Otherwise one row gives TP02 and several give TP01, whatever the
  // select held before; with no rows it stays untouched.
  if (first && terms.value !== "TP03") terms.value = rows.length === 1 ? "TP02" : "TP01";

  // A negative instalment counts as zero, so it cannot offset one that is too large. For a net due
  // of 1000, rows of 400 and 500 leave 100 to distribute, and rows of 600 and 500 give -100, an
  // excess.
  const missing = roundMoney(netDue - sumMoney(amounts, ({ value }) => Math.max(0, typedNumber(value))));
  balance.className = missing === 0 ? "pill green" : "pill amber";
  balance.textContent = planBalance(rows.length, missing);
}

function planBalance(count: number, missing: number): string {
  if (missing === 0) return `${counted(count, "rata", "rate")}, piano quadrato.`;
  return `Differenza da sistemare: ${formatEuro(Math.abs(missing))} ${missing > 0 ? "da ripartire" : "in eccesso"}.`;
}

// Changing the lists

export function addInvoiceLine(button: HTMLElement): void {
  addEntry(button, renderInvoiceLine(defaultInvoiceLine()));
}

export function addInstallment(button: HTMLElement): void {
  // The new row continues from the last one. An empty list or a last row without a date falls back
  // on one month ahead.
  const last = entriesOf(button.closest("form")!, "installments").at(-1);
  const date = last && requireInvoiceLineField(last, "installmentDate").value;
  addEntry(button, renderInstallment(date ? monthAfter(date) : dateOneMonthAhead()));
}

/** The same day of the next month; a day that it lacks runs on into the month after. */
function monthAfter(date: string): string {
  // The month is counted from 1, so a date in December passes 13 to dateIso, which has to carry it
  // into January of the next year.
  const [year, month, day] = date.split("-").map(Number) as [number, number, number];
  return dateIso(year, month + 1, day);
}

/**
 * The price is formatted as the field expects it, since applyProductToLine writes it as typed
 * text. An unknown article gives undefined, which adds nothing when spread.
 */
function articleTexts(productId: string) {
  const article = productLine(productId);
  return article && { ...article, unitPrice: formatNumber(article.unitPrice, 2) };
}

/** Fills a line from an article; a manual line keeps what was typed and loses only the article's codes. */
export function applyProductToLine(line: Element, productId: string): void {
  const codes = { productCode: "", accountCode: "", costCenterCode: "", projectCode: "" };
  // Later entries win: the empty codes come first, then the empty nature, then the article's
  // values. An article without a nature thus clears the old one. An empty productId spreads
  // nothing, so only the four codes are emptied.
  const values = { ...codes, ...(productId && { vatNature: "", ...articleTexts(productId) }) };
  // Each key must be the name of a field in the line, or the lookup throws partway through with
  // the earlier fields already written.
  for (const [name, value] of Object.entries(values)) requireInvoiceLineField(line, name).value = String(value ?? "");
}

/**
 * Another type or date keeps what is in the form. Only under the flat rate some documents bear VAT and others none: where
 * the draft changes sides, what the form holds follows.
 */
export function changeDraft(change: Partial<typeof appState>, field: HTMLElement): void {
  // Taken before appState changes, as usualVat answers for the current draft and the old answer is
  // needed to recognise untouched fields.
  const before = usualVat();
  Object.assign(appState, change);
  // Only the rate is compared. If it is the same on both sides, no line and no fund is touched.
  if (usualVat().vatRate === before.vatRate) return;
  const form = field.closest("form")!;
  for (const line of entriesOf(form, "lines")) followDraft(line, "vatRate", "vatNature", before);
  followDraft(form, "fundVatRate", "fundVatNature", before);
}

function followDraft(fields: Element, rateName: string, natureName: string, before: Vat): void {
  const [rate, nature] = [requireInvoiceLineField(fields, rateName), requireInvoiceLineField(fields, natureName)];
  const given = { vatRate: Number(rate.value), vatNature: nature.value || undefined };
  // A rate and nature that both match the former usual VAT are taken as never chosen and move to
  // the new usual one. Any other pair goes through vatOfDraft instead, so a deliberate choice is
  // not simply replaced by the default.
  const isUsual = given.vatRate === before.vatRate && given.vatNature === before.vatNature;
  const { vatRate, vatNature = "" } = isUsual ? usualVat() : vatOfDraft(given);
  rate.value = String(vatRate);
  nature.value = vatNature;
}

// Submission

export async function submitInvoiceForm(form: HTMLFormElement): Promise<void> {
  const draft = readInvoiceDraft(form);
  // The origin is looked up by the id in the form, and checkedInvoiceDraft refuses a note whose
  // origin is not found or cannot be corrected.
  const origin = recordById(appState.invoices, draft.relatedInvoiceId);
  const party = recordById(appState.customers, draft.customerId);
  // The check runs while the argument is built, so a WrongField is thrown before any command is
  // sent.
  const { id, number, cycle } = await telvara.command("invoice.create", checkedInvoiceDraft(draft, origin, party));
  // The list to open follows the cycle in the reply, not the draft. If the command fails, this
  // line is not reached and the view stays as it was.
  showInvoice(id, cycle === "attiva" ? "active" : "passive");
  appState.view = "invoices";
  await closeSaved(`Fattura ${number} salvata e sincronizzata nel Core.`);
}
