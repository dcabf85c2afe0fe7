/*
 * Turns the taxes that an F24 can pay into rows of tick boxes, and what was ticked and typed there
 * back into F24Row records. The key that taxKey makes of a tax ties all of it together: it also
 * names the row's inputs, after the prefixes tax:, paid:, cost: and rest:, so drawing and reading
 * must use the same ones. The starting rows come from the form being completed or the tax it was
 * opened for. After a change the amounts are proposed first, then the question about an excess is
 * shown, since that depends on them. Nothing is kept here between calls.
 */
import { accounts } from "../../shared/accounts";
import { isF24 } from "../../shared/cash";
import type { F24Form, F24Row, TaxAccount } from "../../shared/contracts";
import { addDaysIso, localToday } from "../../shared/dates";
import { formatEuro } from "../../shared/format";
import { ascending, groupBy } from "../../shared/lists";
import { roundMoney } from "../../shared/money";
import {
  beyondDebt,
  f24Surcharge,
  f24Total,
  isAllTax,
  isOfVat,
  otherTax,
  rowLabel,
  surchargeIn,
  taxKey,
  unknownTax,
  vatCreditTax,
  withRestApart,
  writtenRows,
} from "../../shared/taxes";
import { counted } from "../../shared/text";
import { lastVatPeriod } from "../../shared/vat";
import { companyOfBooks } from "../records/active-client";
import { openTax, openTaxes, payableTaxes, taxLabel } from "../records/open-taxes";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { checkbox, formSection, options } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { amountInput, computed, formatNumber, typedNumber } from "../ui/inputs";

// What an F24 form pays: the company's open taxes, several at once, and what the user names beyond them.

/** The form that is being completed. */
export function completedF24(): F24Form | undefined {
  const document = recordById(appState.cashDocuments, appState.cashDocumentId);
  return document && isF24(document) ? document : undefined;
}

/** The taxes that the form is opened for. */
export function proposedRows(): F24Row[] {
  const completed = completedF24();
  if (completed) return oneForEachTax(writtenRows(completed));
  // The tax is looked up again among the open ones; if it isn't found there, the form starts
  // without a row.
  const tax = appState.taxToPay && openTax(taxKey(appState.taxToPay));
  return tax ? [rowOf(tax)] : [];
}

/**
 * One row is left for each key, because inputs and lookups go by key and a second row would be
 * lost. Account and other fields are those of the first row; a surcharge of zero becomes
 * undefined.
 */
function oneForEachTax(rows: F24Row[]): F24Row[] {
  return [...groupBy(rows, taxKey).values()].map((ofTax) => ({
    ...ofTax[0]!,
    amount: f24Total(ofTax),
    surcharge: f24Surcharge(ofTax) || undefined,
  }));
}

/**
 * A tax whose remaining amount isn't known gets 0 here, which renderOffer draws as an empty field.
 */
function rowOf({ tax, period, left = 0, surcharge, accountCode }: TaxAccount): F24Row {
  return { tax, period, amount: left, surcharge, accountCode };
}

interface Offer {
  key: string;
  label: string;
  row?: F24Row;
}

/** What is due later than this, in days, is offered further down; so is what is long past and has no amount. */
const [past, soon] = [-60, 45];

/**
 * Dates are compared as ISO text. A tax due in 46 days goes further down. One that was due 61 days
 * ago stays up here if its amount is known, and goes down if it isn't.
 */
function isOfNow({ left, dueDate, isPaid }: TaxAccount): boolean {
  const today = localToday();
  return !isPaid && dueDate <= addDaysIso(today, soon) && (left !== undefined || dueDate >= addDaysIso(today, past));
}

/** The open taxes, what the form pays already, and two names for all else. */
function offers(): { now: Offer[]; later: Offer[] } {
  const rows = new Map(proposedRows().map((row) => [taxKey(row), row]));
  const open = payableTaxes().map((tax) => ({ tax, offer: { key: taxKey(tax), label: taxLabel(tax) } }));
  // The two fixed names count as known, so that a row already paying one of them isn't listed a
  // second time under paidAlready.
  const known = new Set([...open.map(({ offer }) => offer.key), otherTax, creditKey()]);
  // What the form already pays stands in the upper part whatever its date, so that a ticked row
  // isn't folded away.
  const isNow = ({ tax, offer }: (typeof open)[number]) => isOfNow(tax) || rows.has(offer.key);
  const withRow = (offer: Offer): Offer => ({ ...offer, row: rows.get(offer.key) });
  // Rows whose tax is not among the payable ones still need inputs: readF24Rows takes only what is
  // ticked in the form, and would drop them on saving.
  const paidAlready = [...rows.keys()].filter((key) => !known.has(key)).map((key) => ({ key, label: nameOfRow(key) }));
  return {
    now: [
      ...paidAlready,
      ...open.filter(isNow).map(({ offer }) => offer),
      { key: otherTax, label: "Altro tributo, non tra quelli aperti" },
      { key: creditKey(), label: otherVat },
    ].map(withRow),
    later: open.filter((one) => !isNow(one)).map(({ offer }) => withRow(offer)),
  };
}

function nameOfRow(key: string): string {
  const form = completedF24();
  const rows = proposedRows();
  const row = rows.find((one) => taxKey(one) === key);
  if (!row || row.tax === unknownTax) return "Da indicare: scegli il tributo";
  return form && rows.length === 1 ? form.description : rowLabel(row);
}

const otherVat = "Altra IVA: documenti non ancora registrati, o credito";

/** VAT beyond what is known is that of the last period that was over on the day, unless the form pays that of another one. */
function creditPeriod(paidOn: string): string {
  // A row of the VAT credit itself decides before other VAT or unnamed rows; rows without a period
  // don't count.
  const [vat] = proposedRows()
    .filter((row) => row.period && (isOfVat(row) || row.tax === unknownTax))
    .sort(ascending(({ tax }) => (tax === vatCreditTax ? 0 : 1)));
  return vat?.period ?? lastVatPeriod(companyOfBooks()!, paidOn);
}

function creditKey(): string {
  return taxKey({ tax: vatCreditTax, period: creditPeriod(localToday()) });
}

export function renderF24Rows(): Markup {
  const { now, later } = offers();
  return html`
    <div data-f24-rows>
      ${formSection({
        title: "Tributi pagati",
        fields: html`
          <div class="fields taxes whole">
            <span class="muted">Spunta quello che paghi</span><span class="muted">Importo</span><span class="muted">Di cui sanzioni e interessi</span>
            ${now.map(renderOffer)}
          </div>
          <strong class="whole">${computed(html`name="f24Total"`)}</strong>
          ${
            later.length > 0 &&
            html`
              <details class="whole">
                <summary>${counted(later.length, "altro tributo", "altri tributi")}, con scadenza lontana o gia versati in parte</summary>
                <div class="fields taxes">${later.map(renderOffer)}</div>
              </details>`
          }`,
      })}
    </div>`;
}

/**
 * A row that is present ticks the box and makes its amount required. The question about the rest
 * is drawn hidden and without text; askForRest fills and shows it.
 */
function renderOffer({ key, label, row }: Offer): Markup {
  return html`
    ${checkbox(`tax:${key}`, label, row !== undefined)}
    ${amountInput(`paid:${key}`, row?.amount || undefined, html`min="0" placeholder="0,00" aria-label="Importo di ${label}" ${row && html`required`}`)}
    ${amountInput(`cost:${key}`, row?.surcharge || undefined, html`min="0" placeholder="0,00" aria-label="Sanzioni e interessi di ${label}"`)}
    <div class="field whole" data-key="rest:${key}" hidden>
      <label><span></span><select name="rest:${key}">${options(restsOf(key), "")}</select></label>
    </div>`;
}

/** What may be paid with the row of a tax besides it; with one that names none, any. */
function restsOf(key: string): Record<string, string> {
  // Here the values are whole tax keys, since the choice takes the place of the row's own key.
  // Further below they are bare tax names, or the mark for costs.
  if (isUnknown(key)) {
    const open = openTaxes().map((tax) => [taxKey(tax), taxLabel(tax)]);
    return {
      "": "Lo indico dopo",
      ...Object.fromEntries(open),
      [creditKey()]: otherVat,
      [otherTax]: "Un altro tributo",
    };
  }
  return {
    "": "Scegli, o correggi l'importo",
    [costs]: "Sanzioni e interessi",
    ...(key.startsWith("iva ") && { [vatCreditTax]: otherVat }),
    [otherTax]: "Un altro tributo",
    [unknownTax]: "Lo indico dopo",
  };
}

function isUnknown(key: string): boolean {
  return key.startsWith(unknownTax);
}

/**
 * No tax, but a mark among the choices: readF24Rows adds the excess to the surcharge instead of
 * making a row of it.
 */
const costs = "sanzioni";

type Inputs = Record<"tick" | "paid" | "cost", HTMLInputElement> & { rest: HTMLSelectElement };

function inputsOf(form: HTMLFormElement): Map<string, Inputs> {
  const input = <Control = HTMLInputElement>(name: string) => form.elements.namedItem(name) as Control;
  const ticks = [...form.querySelectorAll<HTMLInputElement>('[name^="tax:"]')];
  return new Map(
    ticks.map((tick) => {
      const key = tick.name.slice("tax:".length);
      const rest = input<HTMLSelectElement>(`rest:${key}`);
      return [key, { tick, paid: input(`paid:${key}`), cost: input(`cost:${key}`), rest }];
    }),
  );
}

/** What follows from what was ticked or typed in the rows. */
export function proposeAmounts(form: HTMLFormElement, paidOn: string, changed: string): void {
  // Only the first colon separates the part from the key: "paid:a:b" gives "paid" and "a:b". A
  // name without a colon, such as "paidAt", gives an empty key, for which no row is expected.
  const [part, ...rest] = changed.split(":");
  const key = rest.join(":");
  const inputs = inputsOf(form).get(key);
  if (!inputs) return;
  const { tick, paid, cost } = inputs;
  const tax = openTax(key);
  if (part === "tax") {
    const amount = tick.checked ? tax?.left : undefined;
    paid.value = amount ? formatNumber(amount, 2) : "";
    cost.value = "";
  }
  // Typing an amount ticks the tax, and emptying it or typing 0 takes the tick away.
  if (part === "paid") tick.checked = typedNumber(paid.value) > 0;
  paid.required = tick.checked;
  // A surcharge that the user has just typed stays. Any change of tick or amount works it out anew
  // and replaces it.
  if (part !== "cost") {
    const surcharge = surchargeIn(typedNumber(paid.value), tax, paidOn);
    cost.value = surcharge > 0 ? formatNumber(surcharge, 2) : "";
  }
}

/** Who pays more than is left of a tax is asked what the rest is. */
export function askForRests(form: HTMLFormElement): void {
  for (const [key, inputs] of inputsOf(form)) askForRest(key, inputs);
}

function askForRest(key: string, inputs: Inputs): void {
  const { rest, paid } = inputs;
  // A row that names no tax is asked about its whole amount, not about an excess, and the answer
  // may stay open.
  if (isUnknown(key)) {
    rest.closest<HTMLElement>(".field")!.hidden = !inputs.tick.checked;
    rest.previousElementSibling!.textContent = `Di cosa sono i ${formatEuro(typedNumber(paid.value) || 0)}?`;
    return;
  }
  const more = beyondTax(key, inputs);
  rest.closest<HTMLElement>(".field")!.hidden = more === 0;
  rest.required = more > 0;
  // An answer left behind in the hidden field would still be read by readF24Rows.
  if (more === 0) rest.value = "";
  // With 120 typed and 20 of it beyond the debt, the question names 100 as due and asks about the
  // other 20.
  const left = formatEuro(roundMoney(typedNumber(paid.value) - more));
  rest.previousElementSibling!.textContent = `Risultano da versare ${left}: di cosa sono gli altri ${formatEuro(more)}?`;
}

/** What the journal holds already was asked about before, and what the State pays back is no payment. */
function beyondTax(key: string, { tick, paid, cost }: Inputs): number {
  const isBooked = completedF24()?.movementId && proposedRows().some((row) => taxKey(row) === key);
  const direction = tick.form!.elements.namedItem("direction") as HTMLSelectElement;
  if (!tick.checked || isBooked || direction.value === "entrata") return 0;
  const tax = openTax(key);
  if (tax && isAllTax(tax, typedPaymentDay(tick.form!))) return 0;
  // Penalties and interest are taken off first: of 110 with 10 of costs, 100 is held against the
  // debt.
  return beyondDebt(roundMoney((typedNumber(paid.value) || 0) - (typedNumber(cost.value) || 0)), tax);
}

function typedPaymentDay(form: HTMLFormElement): string {
  return (form.elements.namedItem("paidAt") as HTMLInputElement).value || localToday();
}

export function readF24Rows(form: HTMLFormElement, accountCode: string): F24Row[] {
  // Supplies the account of rows whose tax is no longer found among the open ones.
  const before = new Map(proposedRows().map((row) => [taxKey(row), row]));
  const paidOn = typedPaymentDay(form);
  const accountOf = (tax: string) =>
    tax === vatCreditTax ? companyOfBooks()?.defaultVatAccount || accounts.outputVat : accountCode;
  const rows = [...inputsOf(form)]
    .filter(([, { tick }]) => tick.checked)
    .flatMap(([key, inputs]): F24Row[] => {
      const { value: rest } = inputs.rest;
      // For a row without a tax, the answer is the key of the tax it pays. For the others it only
      // says what the excess is, and the row keeps its key.
      const named = isUnknown(key) && rest ? rest : key;
      const [tax = "", ...period] = named.split(" ");
      const known = openTax(named) ?? before.get(named);
      const row = {
        tax,
        period: named === creditKey() ? creditPeriod(paidOn) : period.join(" "),
        amount: typedNumber(inputs.paid.value),
        surcharge: typedNumber(inputs.cost.value) || undefined,
        accountCode: known?.accountCode ?? accountOf(tax),
      };
      const beyond = rest ? beyondTax(key, inputs) : 0;
      // The amount stays as typed, because it includes the surcharge: 120 with 5 of costs and 15
      // beyond the debt becomes 120 with 20 of costs.
      if (rest === costs) return [{ ...row, surcharge: roundMoney((row.surcharge ?? 0) + beyond) }];
      // The part split off keeps the period only between VAT rows and a VAT or unnamed rest. An
      // unnamed rest also keeps the account of its row.
      return withRestApart(row, beyond, {
        tax: rest,
        period: isOfVat(row) && (rest === vatCreditTax || rest === unknownTax) ? row.period : "",
        accountCode: rest === unknownTax ? row.accountCode : accountOf(rest),
      });
    });
  // A rest, or a row named afterwards, may fall on a tax that is ticked as well; both are joined
  // here.
  return oneForEachTax(rows);
}

/** What a form is called after what it pays, and by when that is due. */
export function namedAfter(rows: F24Row[]): { description: string; dueDate: string } | undefined {
  const taxes = rows.flatMap((row) => openTax(taxKey(row)) ?? []);
  // Without an open tax there is nothing to name the form after, and the callers fall back on
  // their own text.
  if (taxes.length === 0) return undefined;
  // When another part is due, nobody knows.
  const [dueDate = ""] = taxes.flatMap((tax) => (tax.isPaid ? [] : tax.dueDate)).sort();
  // The date is the earliest among the taxes not yet paid, or empty if all of them are.
  return { description: taxes.map(({ title }) => title).join(", "), dueDate };
}
