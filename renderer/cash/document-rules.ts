import { onlyMovesMoney } from "../../shared/cash";
import type { CashLedgerPayload } from "../../shared/contracts";
import { localToday } from "../../shared/dates";
import { usualAccount } from "./document-choices";
import { f24Rules } from "./f24-form";
import { type Control, type Controls, controlsOf, followStatus, offer, propose, show } from "./form-controls";
import { voucherRules } from "./voucher-form";

// What follows from what is chosen in the form of a cash document, whatever its type. Each type has rules of its own.

export function syncCashDocumentForm(form: HTMLFormElement, changed?: string): void {
  const control = controlsOf(form);
  const isF24 = control("type").value === "f24";
  const [own, other] = isF24 ? [f24Rules, voucherRules] : [voucherRules, f24Rules];
  if (changed) {
    follow(control, changed);
    own.follow(form, control, changed);
  }
  showSubject(control);
  narrowChoices(control);
  showPayment(control, isF24);
  other.hide(form, control);
  own.show(form, control);
  (form.elements.namedItem("consequences") as HTMLOutputElement).value = own.consequence(form, control);
}

function follow(control: Controls, changed: string): void {
  const type = control("type").value as CashLedgerPayload["type"];
  // Bank statements and F24 forms keep their account, whichever way the money went.
  if (changed === "type" || (changed === "direction" && !onlyMovesMoney({ type }))) {
    propose(control("accountCode"), usualAccount(type, control("direction").value));
  }
  if (changed === "subjectType") control("subjectId").value = "";
  // A receipt was paid on its own day, an F24 is today: what was proposed for one is none for the other.
  const proposed = [control("date").value, localToday()];
  if (changed === "type" && proposed.includes(control("paidAt").value)) control("paidAt").value = "";
  if (changed === "paymentStatus" || changed === "type") followStatus(control);
  if (changed !== "attachmentFile") return;
  control("attachmentName").value ||= control("attachmentFile").files?.[0]?.name ?? "";
}

/** A customer or supplier is chosen among those of his kind, anybody else is named. */
function showSubject(control: Controls): void {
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
  if (subject.selectedOptions[0]?.disabled) subject.value = "";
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

/** What is paid has its day, what is not has its due date. An F24 is paid whole or not at all. */
function showPayment(control: Controls, isF24: boolean): void {
  const [status, dueDate, paidAt] = [control("paymentStatus"), control("dueDate"), control("paidAt")];
  if (status.value === "non_pagato") paidAt.value = "";
  show(paidAt, status.value !== "non_pagato");
  dueDate.required = status.value !== "pagato";
  paidAt.required = status.value === "pagato";
  dueDate.min = paidAt.min = control("date").value;
  paidAt.max = localToday();
  const partly = [...status.options].find(({ value }) => value === "parziale");
  if (partly) offer(partly, !isF24);
}
