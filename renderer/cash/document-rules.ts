import { bookedF24Fields, cashLedgerAmounts, onlyMovesMoney, usualVatRecoverability } from "../../shared/cash";
import type { CashLedgerPayload } from "../../shared/contracts";
import { formatLocalIsoDate, todayUtc } from "../../shared/dates";
import { formatEuro } from "../../shared/format";
import { f24Total } from "../../shared/taxes";
import { recordById } from "../records/records";
import { formatNumber, typedNumber } from "../ui/inputs";
import { activeRules, consequences, usualAccount } from "./document-choices";
import { alignF24Rows, completedF24, namedAfter, readF24Rows, remarkOnCredit, remarkOnLatePayment } from "./f24-rows";

// What follows from what is chosen in the form of a cash document. Each rule is told which control has changed.

type Control = HTMLInputElement & HTMLSelectElement;
/** A control of the form by its name; some are left out where there is nothing to choose. */
type Controls = (name: string) => Control;
type DocumentType = CashLedgerPayload["type"];

export function syncCashDocumentForm(form: HTMLFormElement, changed?: string): void {
  const control: Controls = (name) => form.elements.namedItem(name) as Control;
  const type = control("type").value as DocumentType;
  if (changed === "type" || changed === "direction") proposeUsual(control, type, changed);
  if (changed === "deductibilityRuleId") applyRule(control);
  if (changed === "type" || changed === "deductibilityRuleId") proposeRecovery(control, type);
  if (changed === "attachmentFile")
    control("attachmentName").value ||= control("attachmentFile").files?.[0]?.name ?? "";
  alignSubject(control, changed);
  narrowChoices(control);
  showPart(form, "[data-f24-rows]", type === "f24");
  if (type === "f24") alignTaxes(form, control, changed);
  alignCredit(control, type === "f24");
  alignVat(control, !onlyMovesMoney({ type }));
  showTotal(control, !onlyMovesMoney({ type }));
  alignDeductibility(control, changed);
  alignPayment(control, changed);
  alignReceipt(control, type === "f24", changed);
  if (type === "f24") lockBooked(control);
  // An F24 is paid whole or not at all: its amount says how much.
  const partly = [...control("paymentStatus").options].find(({ value }) => value === "parziale");
  if (partly) offer(partly, type !== "f24");
  showPart(form, "[data-cash-tax-data]", !onlyMovesMoney({ type }));
  (form.elements.namedItem("consequences") as HTMLOutputElement).value =
    (type === "f24" && remarkOnF24(form, control)) || consequences[type];
}

function remarkOnF24(form: HTMLFormElement, control: Controls): string {
  const rows = readF24Rows(form, control("accountCode").value);
  const paid = typedNumber(control("amount").value) || 0;
  if (rows.length === 0 && paid > 0) return "Senza un tributo spuntato l'F24 resta da indicare, e la scadenza aperta.";
  return (
    remarkOnLatePayment(paid, control("paidAt").value) ||
    remarkOnCredit(rows, typedNumber(control("vatCredit").value) || 0)
  );
}

/** What is hidden is out of the form as well: a wrong value that nobody sees would keep it from being saved. */
function showPart(form: HTMLFormElement, part: string, shown: boolean): void {
  const place = form.querySelector<HTMLElement>(part)!;
  place.hidden = !shown;
  place.querySelector("fieldset")!.disabled = !shown;
}

function show(control: Control | null, shown: boolean): void {
  const place = control?.closest<HTMLElement>(".field");
  if (place) place.hidden = !shown;
}

function offer(option: HTMLOptionElement, offered: boolean): void {
  option.hidden = option.disabled = !offered;
}

/** An account that is not on offer is never chosen. */
function propose(select: Control, value: string | undefined): void {
  if ([...select.options].some((option) => option.value === value)) select.value = value!;
}

/** Bank statements and F24 forms keep their account, whichever way the money went. */
function proposeUsual(control: Controls, type: DocumentType, changed: "type" | "direction"): void {
  if (changed === "direction" && onlyMovesMoney({ type })) return;
  propose(control("accountCode"), usualAccount(type, control("direction").value));
  if (changed === "type") control("vatRate").value = onlyMovesMoney({ type }) ? "0" : "22";
}

/** The total follows from the taxes that are ticked, and so do the name and the due date until the user writes his own. */
function alignTaxes(form: HTMLFormElement, control: Controls, changed?: string): void {
  const [description, dueDate, date] = [control("description"), control("dueDate"), control("date")];
  const accountCode = control("accountCode").value;
  alignF24Rows(form, control("paidAt").value || todayUtc(), changed);
  const rows = readF24Rows(form, accountCode);
  const amount = control("amount");
  // Whoever ticks nothing types the amount, and says later what it has paid.
  if (rows.length > 0) amount.value = formatNumber(f24Total(rows), 2);
  else if (amount.readOnly) amount.value = "";
  amount.readOnly = rows.length > 0;
  control("f24Total").value = rows.length > 0 ? `Totale F24 ${formatEuro(f24Total(rows))}` : "";
  const named = changed?.startsWith("tax:") && namedAfter(rows);
  if (!named) return;
  const { proposed } = description.dataset;
  if (["", description.defaultValue, proposed].includes(description.value)) {
    description.value = description.dataset.proposed = named.description;
  }
  dueDate.value = named.dueDate;
  if (named.dueDate < date.value) date.value = named.dueDate;
}

/** Taxes may be paid with VAT credit. */
function alignCredit(control: Controls, isF24: boolean): void {
  const credit = control("vatCredit");
  show(credit, isF24);
  if (isF24) return;
  credit.value = "";
  control("amount").readOnly = false;
}

/** An F24 that is completed stays one. What the journal holds of it isn't changed here. */
function lockBooked(control: Controls): void {
  const isBooked = Boolean(completedF24()?.movementId);
  show(control("type"), !completedF24());
  for (const name of bookedF24Fields) control(name).disabled = isBooked;
}

function applyRule(control: Controls): void {
  const rule = recordById(activeRules(), control("deductibilityRuleId").value);
  if (!rule) return;
  control("costDeductibilityPercent").value = formatNumber(rule.costDeductibilityPercent);
  control("deductibilityReason").value = rule.note ?? "";
  control("businessSector").value = rule.sector ?? "";
  propose(control("accountCode"), rule.suggestedAccountCode);
}

/** A rule says what may be recovered with an invoice. */
function proposeRecovery(control: Controls, type: DocumentType): void {
  const { vatRecoverabilityPercent = 100 } = recordById(activeRules(), control("deductibilityRuleId").value) ?? {};
  const proposed = Math.min(vatRecoverabilityPercent, usualVatRecoverability({ type }));
  control("vatRecoverabilityPercent").value = formatNumber(proposed);
}

/** A customer or supplier is chosen among those of his kind, anybody else is named. */
function alignSubject(control: Controls, changed?: string): void {
  const [kind, subject, name] = [control("subjectType").value, control("subjectId"), control("subjectName")];
  const isNamed = kind === "altro";
  show(subject, !isNamed);
  show(control("subjectSearch"), !isNamed);
  show(name, isNamed);
  subject.required = !isNamed;
  name.required = isNamed;

  const query = control("subjectSearch")?.value.trim().toLowerCase() ?? "";
  for (const option of subject.options) {
    const { kind: own, search = "" } = option.dataset;
    offer(option, !option.value || ((own === kind || own === "entrambi") && search.includes(query)));
  }
  if (changed === "subjectType" || subject.selectedOptions[0]?.disabled) subject.value = "";
}

function narrowChoices(control: Controls): void {
  filterSelectOptions(control("accountCode"), control("accountSearch"));
  filterSelectOptions(control("costCenterCode"), control("centerSearch"));
  filterSelectOptions(control("projectCode"), control("projectSearch"));
}

/** Narrows a choice to what contains the text. What is chosen, or stands for no choice, stays. */
function filterSelectOptions(select: Control | null, search: Control | null): void {
  if (!select || !search) return;
  const query = search.value.trim().toLowerCase();
  for (const option of select.options) {
    offer(option, !option.value || option.selected || option.text.toLowerCase().includes(query));
  }
  for (const group of select.querySelectorAll("optgroup")) {
    group.hidden = [...group.children].every((option) => (option as HTMLElement).hidden);
  }
}

/** Only what bears no VAT says why. */
function alignVat(control: Controls, bearsTax: boolean): void {
  const [rate, nature] = [control("vatRate"), control("vatNature")];
  const needsNature = bearsTax && rate.value === "0";
  show(rate, bearsTax);
  show(nature, needsNature);
  nature.disabled = !needsNature;
  nature.required = needsNature;
  if (!needsNature) nature.value = "";
}

/** Receipts show what was paid: whoever copies that sees here that VAT comes on top. */
function showTotal(control: Controls, bearsTax: boolean): void {
  const output = control("total");
  if (!output) return;
  const vatRate = Number(control("vatRate").value);
  const amount = typedNumber(control("amount").value) || 0;
  const { total } = cashLedgerAmounts({ amount, vatRate });
  const sum = total > 0 ? `, totale ${formatEuro(total)}` : "";
  output.value = bearsTax && vatRate > 0 ? `IVA esclusa${sum}` : "";
}

function alignDeductibility(control: Controls, changed?: string): void {
  const [deductible, percent] = [control("deductible").value, control("costDeductibilityPercent")];
  percent.disabled = deductible === "no";
  if (deductible === "no") percent.value = "0";
  if (changed !== "deductible") return;
  if (deductible === "si") percent.value = "100";
  if (deductible === "parziale" && typedNumber(percent.value) >= 100) percent.value = "50";
}

/** What is paid has its day, what is not has its due date. */
function alignPayment(control: Controls, changed?: string): void {
  const [status, dueDate, paidAt] = [control("paymentStatus"), control("dueDate"), control("paidAt")];
  if (changed === "f24Operation") {
    const isPaid = ["paid", "receipt"].includes(control("f24Operation").value);
    status.value = isPaid ? "pagato" : "non_pagato";
  }
  if (status.value === "non_pagato") paidAt.value = "";
  else if (changed === "f24Operation" || changed === "paymentStatus") paidAt.value ||= todayUtc();
  show(paidAt, status.value !== "non_pagato");
  dueDate.required = status.value !== "pagato";
  paidAt.required = status.value === "pagato";
  dueDate.min = paidAt.min = control("date").value;
  paidAt.max = formatLocalIsoDate(new Date());
}

/** The receipt of an F24 form has a protocol and an outcome. */
function alignReceipt(control: Controls, isF24: boolean, changed?: string): void {
  const [kind, protocol, outcome] = [control("f24DocumentType"), control("f24Protocol"), control("f24PaymentOutcome")];
  const bringsReceipt = control("f24Operation")?.value === "receipt";
  if (changed === "f24Operation" && !protocol.value && bringsReceipt !== kind.value.startsWith("quietanza")) {
    kind.value = bringsReceipt ? "quietanza_addebito" : "";
  }
  for (const part of [kind, protocol, outcome]) show(part, isF24);
  protocol.required = outcome.required = isF24 && kind.value.startsWith("quietanza");
}
