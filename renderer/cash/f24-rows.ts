import { accounts } from "../../shared/accounts";
import type { CashLedgerDocument, F24Row, TaxAccount } from "../../shared/contracts";
import { addDaysIso, monthsAfter, todayUtc } from "../../shared/dates";
import { formatEuro } from "../../shared/format";
import { roundMoney } from "../../shared/money";
import { otherTax, surchargeIn, taxKey, unknownTax, vatCreditTax, writtenRows } from "../../shared/taxes";
import { counted } from "../../shared/text";
import { companyOfBooks } from "../records/active-client";
import { openTax, openTaxes, taxLabel } from "../records/open-taxes";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { checkbox, formSection } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { amountInput, computed, formatNumber, typedNumber } from "../ui/inputs";

// What an F24 form pays: the company's open taxes, several at once, and what the user names beyond them.

/** The form that is being completed. */
export function completedF24(): CashLedgerDocument | undefined {
  return recordById(appState.cashDocuments, appState.cashDocumentId);
}

/** The taxes that the form is opened for. */
export function proposedRows(): F24Row[] {
  const completed = completedF24();
  if (completed) return writtenRows(completed);
  const tax = appState.taxToPay && openTax(taxKey(appState.taxToPay));
  return tax ? [rowOf(tax)] : [];
}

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

function isOfNow({ left, dueDate }: TaxAccount): boolean {
  const today = todayUtc();
  return dueDate <= addDaysIso(today, soon) && (left !== undefined || dueDate >= addDaysIso(today, past));
}

/** The open taxes, what the form pays already, and two names for all else. */
function offers(): { now: Offer[]; later: Offer[] } {
  const rows = new Map(proposedRows().map((row) => [taxKey(row), row]));
  const open = openTaxes().map((tax) => ({ tax, offer: { key: taxKey(tax), label: taxLabel(tax) } }));
  const known = new Set([...open.map(({ offer }) => offer.key), otherTax, creditKey()]);
  const isNow = ({ tax, offer }: (typeof open)[number]) => isOfNow(tax) || rows.has(offer.key);
  const withRow = (offer: Offer): Offer => ({ ...offer, row: rows.get(offer.key) });
  const paidAlready = [...rows.keys()]
    .filter((key) => !known.has(key))
    .map((key) => ({ key, label: key.startsWith(unknownTax) ? "Da indicare: scegli il tributo" : nameOfRow(key) }));
  return {
    now: [
      ...paidAlready,
      ...open.filter(isNow).map(({ offer }) => offer),
      { key: otherTax, label: "Altro tributo, non tra quelli aperti" },
      { key: creditKey(), label: "Altra IVA: documenti non ancora registrati, o credito" },
    ].map(withRow),
    later: open.filter((one) => !isNow(one)).map(({ offer }) => withRow(offer)),
  };
}

function nameOfRow(key: string): string {
  const form = completedF24();
  return form && writtenRows(form).length === 1 ? form.description : key;
}

/** VAT beyond what is known belongs to the month before, unless the form says another one. */
function creditKey(): string {
  const kept = proposedRows().find(({ tax }) => tax === vatCreditTax);
  return taxKey(kept ?? { tax: vatCreditTax, period: monthsAfter(todayUtc(), -1) });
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
                <summary>${counted(later.length, "altro tributo aperto", "altri tributi aperti")}, con scadenza lontana</summary>
                <div class="fields taxes">${later.map(renderOffer)}</div>
              </details>`
          }`,
      })}
    </div>`;
}

function renderOffer({ key, label, row }: Offer): Markup {
  return html`
    ${checkbox(`tax:${key}`, label, row !== undefined)}
    ${amountInput(`paid:${key}`, row?.amount || undefined, html`min="0" placeholder="0,00" aria-label="Importo di ${label}"`)}
    ${amountInput(`cost:${key}`, row?.surcharge || undefined, html`min="0" placeholder="0,00" aria-label="Sanzioni e interessi di ${label}"`)}`;
}

type Inputs = { tick: HTMLInputElement; paid: HTMLInputElement; cost: HTMLInputElement };

function inputsOf(form: HTMLFormElement): Map<string, Inputs> {
  const input = (name: string) => form.elements.namedItem(name) as HTMLInputElement;
  const ticks = [...form.querySelectorAll<HTMLInputElement>('[name^="tax:"]')];
  return new Map(
    ticks.map((tick) => {
      const key = tick.name.slice("tax:".length);
      return [key, { tick, paid: input(`paid:${key}`), cost: input(`cost:${key}`) }];
    }),
  );
}

/** What follows from what was ticked or typed in the rows. */
export function alignF24Rows(form: HTMLFormElement, paidOn: string, changed = ""): void {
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
  if (part === "paid") tick.checked = typedNumber(paid.value) > 0;
  paid.required = tick.checked;
  if (part !== "cost") {
    const surcharge = surchargeIn(typedNumber(paid.value), tax, paidOn);
    cost.value = surcharge > 0 ? formatNumber(surcharge, 2) : "";
  }
}

export function readF24Rows(form: HTMLFormElement, accountCode: string): F24Row[] {
  const before = new Map(proposedRows().map((row) => [taxKey(row), row]));
  return [...inputsOf(form)]
    .filter(([, { tick }]) => tick.checked)
    .map(([key, { paid, cost }]) => {
      const [tax = "", ...period] = key.split(" ");
      const known = openTax(key) ?? before.get(key);
      const ownVat = companyOfBooks()?.defaultVatAccount || accounts.outputVat;
      return {
        tax,
        period: period.join(" "),
        amount: typedNumber(paid.value),
        surcharge: typedNumber(cost.value) || undefined,
        accountCode: known?.accountCode ?? (tax === vatCreditTax ? ownVat : accountCode),
      };
    });
}

/** What a form is called after what it pays, and by when that is due. */
export function namedAfter(rows: F24Row[]): { description: string; dueDate: string } | undefined {
  const taxes = rows.flatMap((row) => openTax(taxKey(row)) ?? []);
  if (taxes.length === 0) return undefined;
  const [first] = taxes.map(({ dueDate }) => dueDate).sort();
  return { description: taxes.map(({ title }) => title).join(", "), dueDate: first! };
}

/** What becomes of the VAT credit that was taken off: whoever pays more than was asked for keeps it. */
export function remarkOnCredit(rows: F24Row[]): string {
  const [vat] = rows.flatMap((row) => {
    const tax = openTax(taxKey(row));
    return tax?.earlierCredit && row.amount > 0 ? [{ tax, credit: tax.earlierCredit, paid: row.amount }] : [];
  });
  if (!vat) return "";
  const { tax, credit, paid } = vat;
  const used = Math.max(0, Math.min(credit, roundMoney((tax.left ?? 0) + credit - paid)));
  const kept = roundMoney(credit - used);
  return kept > 0
    ? `Il credito IVA di ${formatEuro(kept)} resta per il prossimo periodo: se ha gia pagato altri tributi, registra anche quell'F24.`
    : `Credito periodi precedenti ${formatEuro(used)} gia detratto.`;
}
