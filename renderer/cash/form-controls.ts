import { localToday } from "../../shared/dates";

// What the rules of the cash document form share: its controls, and how they are shown and offered.

export type Control = HTMLInputElement & HTMLSelectElement;
/** A control of the form by its name; some are left out where there is nothing to choose. */
export type Controls = (name: string) => Control;

/**
 * The rules of one of the two that the form enters. Values follow from what was changed, what is shown from the values
 * alone: so it doesn't matter which of them is asked first.
 */
export interface Rules {
  follow(form: HTMLFormElement, control: Controls, changed: string): void;
  show(form: HTMLFormElement, control: Controls): void;
  /** While the other one is entered. */
  hide(form: HTMLFormElement, control: Controls): void;
  /** What saving does. */
  consequence(form: HTMLFormElement, control: Controls): string;
}

export function controlsOf(form: HTMLFormElement): Controls {
  return (name) => form.elements.namedItem(name) as Control;
}

/** What is hidden is out of the form as well: a wrong value that nobody sees would keep it from being saved. */
export function showPart(form: HTMLFormElement, part: string, shown: boolean): void {
  const place = form.querySelector<HTMLElement>(part)!;
  place.hidden = !shown;
  place.querySelector("fieldset")!.disabled = !shown;
}

export function show(control: Control | null, shown: boolean): void {
  const place = control?.closest<HTMLElement>(".field");
  if (place) place.hidden = !shown;
}

export function offer(option: HTMLOptionElement, offered: boolean): void {
  option.hidden = option.disabled = !offered;
}

/** An account that is not on offer is never chosen. */
export function propose(select: Control, value: string | undefined): void {
  if ([...select.options].some((option) => option.value === value)) select.value = value!;
}

/** What is paid has its day: a receipt its own, an F24 today. */
export function followStatus(control: Controls): void {
  if (control("paymentStatus").value === "non_pagato") return;
  control("paidAt").value ||= control("type").value === "f24" ? localToday() : control("date").value;
}

const lastDays = new WeakMap<Control, string>();

/** The payment moves with the day of the receipt, as long as both are the same. */
export function followDate(control: Controls): void {
  const [date, paidAt] = [control("date"), control("paidAt")];
  if (paidAt.value === (lastDays.get(date) ?? date.defaultValue)) paidAt.value = date.value;
  lastDays.set(date, date.value);
}
