import { onlyMovesMoney } from "../../shared/cash";
import type { CashLedgerPayload } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { recordById } from "../records/records";
import { formatNumber, typedNumber } from "../ui/inputs";
import { activeRules, consequences, usualAccount } from "./document-choices";

// What follows from what is chosen in the form of a cash document.

type Control = HTMLInputElement & HTMLSelectElement;

function controlsOf(form: HTMLFormElement): (name: string) => Control {
  return (name) => form.elements.namedItem(name) as Control;
}

function show(control: HTMLElement | null, shown: boolean): void {
  const place = control?.closest<HTMLElement>(".field");
  if (place) place.hidden = !shown;
}

/** An account that is not on offer is never chosen. */
function propose(select: Control, value: string): void {
  if ([...select.options].some((option) => option.value === value)) select.value = value;
}

function offer(option: HTMLOptionElement, offered: boolean): void {
  option.hidden = option.disabled = !offered;
}

/** Narrows a choice to what contains the text. What is chosen, or stands for no choice, stays. */
function filterSelectOptions(select: Control, search: string): void {
  const query = search.trim().toLowerCase();
  for (const option of select.options) {
    offer(option, !option.value || option.selected || option.text.toLowerCase().includes(query));
  }
  for (const group of select.querySelectorAll("optgroup")) {
    group.hidden = [...group.children].every((option) => (option as HTMLElement).hidden);
  }
}

/** Brings the fields into line with the type, the subject, the payment and the deductibility that are chosen. */
export function syncCashDocumentForm(form: HTMLFormElement, changed?: string): void {
  const control = controlsOf(form);
  const type = control("type").value as CashLedgerPayload["type"];
  const direction = control("direction").value;
  const bearsTax = !onlyMovesMoney({ type });

  alignSubject(form, changed);
  for (const [name, search] of [
    ["accountCode", "accountSearch"],
    ["costCenterCode", "centerSearch"],
    ["projectCode", "projectSearch"],
  ] as const) {
    filterSelectOptions(control(name), control(search)?.value ?? "");
  }

  if (changed === "type") {
    control("vatRate").value = bearsTax ? "22" : "0";
    control("vatNature").value = "";
  }
  if (changed === "type" || (changed === "direction" && bearsTax)) {
    propose(control("accountCode"), usualAccount(type, direction));
  }
  if (changed === "deductibilityRuleId") applyRule(form);
  alignDeductibility(form, changed);
  form.querySelector<HTMLElement>("[data-cash-tax-data]")!.hidden = !bearsTax;

  const bearsVat = Number(control("vatRate").value) > 0;
  const nature = control("vatNature");
  if (bearsVat) nature.value = "";
  nature.disabled = bearsVat;
  nature.required = bearsTax && !bearsVat;
  show(control("vatRate"), bearsTax);
  show(nature, bearsTax);

  alignPayment(form, changed);
  alignReceipt(form, type);
  (form.elements.namedItem("consequences") as HTMLOutputElement).value = consequences[type];
  const [file] = control("attachmentFile").files ?? [];
  if (changed === "attachmentFile" && file) control("attachmentName").value ||= file.name;
}

/** A customer or supplier is chosen among those of his kind, anybody else is named. */
function alignSubject(form: HTMLFormElement, changed?: string): void {
  const control = controlsOf(form);
  const [subject, name] = [control("subjectId"), control("subjectName")];
  const kind = control("subjectType").value;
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

function applyRule(form: HTMLFormElement): void {
  const control = controlsOf(form);
  const rule = recordById(activeRules(), control("deductibilityRuleId").value);
  if (!rule) return;
  control("costDeductibilityPercent").value = formatNumber(rule.costDeductibilityPercent);
  control("vatRecoverabilityPercent").value = formatNumber(rule.vatRecoverabilityPercent);
  control("deductibilityReason").value = rule.note ?? "";
  control("businessSector").value = rule.sector ?? "";
  propose(control("accountCode"), rule.suggestedAccountCode ?? "");
}

function alignDeductibility(form: HTMLFormElement, changed?: string): void {
  const control = controlsOf(form);
  const percent = control("costDeductibilityPercent");
  const deductible = control("deductible").value;
  percent.disabled = deductible === "no";
  if (deductible === "no") percent.value = "0";
  if (changed !== "deductible") return;
  if (deductible === "si") percent.value = "100";
  if (deductible === "parziale" && typedNumber(percent.value) >= 100) percent.value = "50";
}

/** What is paid has its day, what is not its due date. */
function alignPayment(form: HTMLFormElement, changed?: string): void {
  const control = controlsOf(form);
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
}

/** The receipt of an F24 form has a protocol and an outcome. */
function alignReceipt(form: HTMLFormElement, type: CashLedgerPayload["type"]): void {
  const control = controlsOf(form);
  const [kind, protocol, outcome] = [control("f24DocumentType"), control("f24Protocol"), control("f24PaymentOutcome")];
  for (const part of [kind, protocol, outcome]) show(part, type === "f24");
  protocol.required = outcome.required = type === "f24" && kind.value.startsWith("quietanza");
}
