import { bookedF24Fields, isF24Receipt } from "../../shared/cash";
import type { F24Form, F24Payload } from "../../shared/contracts";
import { localToday } from "../../shared/dates";
import { formatEuro } from "../../shared/format";
import { f24Total, unnamedAmount, writtenRows } from "../../shared/taxes";
import { typedTexts } from "../shell/forms";
import { chosen, field, options } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { amountInput, formatNumber, typedNumber } from "../ui/inputs";
import { consequences, f24DocumentTypes, f24Outcomes, usualAccount } from "./document-choices";
import { remarkOnCredit, remarkOnLatePayment, remarkOnMissingPenalty } from "./f24-remarks";
import { askForRests, completedF24, namedAfter, proposeAmounts, proposedRows, readF24Rows } from "./f24-rows";
import { type Control, type Controls, followStatus, type Rules, show, showPart } from "./form-controls";

// An F24 form in the form of cash documents: what it pays, and its receipt.

/** Whoever completes a prepared form has its receipt at hand: it is paid. One that names no tax needs only that. */
export function proposedF24(): Partial<F24Form> & Pick<F24Form, "type" | "date"> {
  const today = localToday();
  const prepared = completedF24();
  if (prepared) {
    const { paidAt = today, f24DocumentType, f24Protocol } = prepared;
    if (prepared.movementId && unnamedAmount(writtenRows(prepared)) > 0) return prepared;
    const hasReceipt = isF24Receipt(f24DocumentType);
    return {
      ...prepared,
      paymentStatus: "pagato",
      paidAt,
      f24DocumentType: hasReceipt ? f24DocumentType : "quietanza_addebito",
      // That of the form is none of its receipt.
      f24Protocol: hasReceipt ? f24Protocol : undefined,
    };
  }
  const rows = proposedRows();
  const { description, dueDate = "" } = namedAfter(rows) ?? {};
  return {
    type: "f24",
    // No form is younger than what it pays.
    date: dueDate && dueDate < today ? dueDate : today,
    description: description ?? "Versamento tramite modello F24",
    category: "F24 tributi",
    subjectType: "altro",
    subjectName: "Agenzia delle Entrate",
    paymentStatus: "non_pagato",
    dueDate,
    amount: f24Total(rows) || undefined,
    accountCode: rows[0]?.accountCode ?? usualAccount("f24", "uscita"),
  };
}

export function f24Guidance(): Markup {
  if (completedF24()?.movementId) {
    return html`
      <p class="muted">
        <strong>Il pagamento di questo F24 e gia in prima nota.</strong>
        Qui completi quietanza, esito e note. Per correggere importo, date o conto storna la registrazione.
      </p>`;
  }
  return html`
    <p class="muted">
      <strong>Stai predisponendo o archiviando un F24.</strong>
      Indica stato, scadenza e quietanza: il pagamento resta operativo finche non e confermato e documentato.
    </p>`;
}

export function renderVatCredit({ vatCredit }: Partial<F24Form>): Markup {
  return field(
    { label: "Di cui con credito IVA" },
    amountInput("vatCredit", vatCredit, html`min="0" placeholder="0,00"`),
  );
}

export function renderReceiptFields({ f24DocumentType, f24Protocol, f24PaymentOutcome }: Partial<F24Form>): Markup {
  const kinds = { "": "Da classificare", ...f24DocumentTypes };
  return html`
    ${field({ label: "Documento F24" }, html`<select name="f24DocumentType">${options(kinds, f24DocumentType)}</select>`)}
    ${field({ label: "Protocollo quietanza" }, html`<input name="f24Protocol" placeholder="Protocollo telematico" value="${f24Protocol}">`)}
    ${field({ label: "Esito pagamento" }, html`<select name="f24PaymentOutcome">${options(f24Outcomes, f24PaymentOutcome ?? "da_verificare")}</select>`)}`;
}

const ownControls = ["vatCredit", "f24DocumentType", "f24Protocol", "f24PaymentOutcome"];

export const f24Rules: Rules = {
  follow(form, control, changed) {
    if (changed === "f24Operation") followOperation(control);
    proposeAmounts(form, control("paidAt").value || localToday(), changed);
    if (changed.startsWith("tax:")) nameAfterTaxes(form, control);
  },

  show(form, control) {
    showPart(form, "[data-f24-rows]", true);
    for (const name of ownControls) show(control(name), true);
    askForRests(form);
    showTotal(form, control);
    const hasReceipt = isF24Receipt(control("f24DocumentType").value);
    control("f24Protocol").required = control("f24PaymentOutcome").required = hasReceipt;
    // One that is completed stays an F24, and what the journal holds of it isn't changed here.
    show(control("type"), !completedF24());
    for (const name of bookedF24Fields) control(name).disabled = Boolean(completedF24()?.movementId);
  },

  hide(form, control) {
    showPart(form, "[data-f24-rows]", false);
    for (const name of ownControls) show(control(name), false);
    control("f24Protocol").required = control("f24PaymentOutcome").required = false;
    control("vatCredit").value = "";
    control("amount").readOnly = false;
  },

  consequence(form, control) {
    const rows = readF24Rows(form, control("accountCode").value);
    const paid = typedNumber(control("amount").value) || 0;
    if (rows.length === 0 && paid > 0)
      return "Senza un tributo spuntato l'F24 resta da indicare, e la scadenza aperta.";
    const paidOn = control("paidAt").value || localToday();
    const remarks = [
      remarkOnLatePayment(paid, paidOn) || (!completedF24()?.movementId && remarkOnMissingPenalty(rows, paidOn)),
      remarkOnCredit(rows, typedNumber(control("vatCredit").value) || 0),
    ];
    return remarks.filter(Boolean).join(" ") || consequences.f24;
  },
};

/** What the user wants to do says whether it is paid, and whether its receipt is at hand. */
function followOperation(control: Controls): void {
  const [operation, kind] = [control("f24Operation").value, control("f24DocumentType")];
  const bringsReceipt = operation === "receipt";
  control("paymentStatus").value = bringsReceipt || operation === "paid" ? "pagato" : "non_pagato";
  followStatus(control);
  if (!control("f24Protocol").value && bringsReceipt !== isF24Receipt(kind.value)) {
    kind.value = bringsReceipt ? "quietanza_addebito" : "";
  }
}

/** The name and the dates follow from the taxes that are ticked. A name that the user writes himself stays. */
function nameAfterTaxes(form: HTMLFormElement, control: Controls): void {
  const { description, dueDate = "" } = namedAfter(readF24Rows(form, control("accountCode").value)) ?? {};
  const { defaultValue } = control("description");
  proposeText(control("description"), (written) => ["", defaultValue].includes(written) && description);
  proposeText(control("dueDate"), () => dueDate);
  // No form is younger than what it pays.
  proposeText(control("date"), (written) => dueDate < written && dueDate);
}

/** What the ticked taxes have put into a field, and what stood there before. A drawing would take marks on it away. */
const proposals = new WeakMap<Control, { proposed: string; written: string }>();

/** What stood in a field before anything was proposed comes back once there is nothing to propose. */
function proposeText(field: Control, choose: (written: string) => string | false | undefined): void {
  const last = proposals.get(field);
  const written = last && field.value === last.proposed ? last.written : field.value;
  field.value = choose(written) || written;
  proposals.set(field, { proposed: field.value, written });
}

/** The amount is that of the taxes. Whoever ticks none types it, and says later what he has paid. */
function showTotal(form: HTMLFormElement, control: Controls): void {
  const rows = readF24Rows(form, control("accountCode").value);
  const amount = control("amount");
  if (rows.length > 0) amount.value = formatNumber(f24Total(rows), 2);
  else if (amount.readOnly) amount.value = "";
  amount.readOnly = rows.length > 0;
  control("f24Total").value = rows.length > 0 ? `Totale F24 ${formatEuro(f24Total(rows))}` : "";
}

/** What only an F24 form says of itself; it is no cost, and bears no VAT. */
export function readF24(form: HTMLFormElement) {
  const text = typedTexts(form);
  return {
    type: "f24",
    rows: readF24Rows(form, text("accountCode")),
    vatCredit: typedNumber(text("vatCredit")) || undefined,
    f24DocumentType: chosen(f24DocumentTypes, text("f24DocumentType")),
    f24Protocol: text("f24Protocol") || undefined,
    f24PaymentOutcome: chosen(f24Outcomes, text("f24PaymentOutcome")),
  } satisfies Partial<F24Payload>;
}
