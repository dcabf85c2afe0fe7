/*
 * Draws the form for a cost or revenue entered by hand, keeps its account in step with its type,
 * and saves it. One form serves two modes, which differ in their texts, their first values and the
 * view to go back to. The mode itself isn't submitted: a hidden returnView carries what the submit
 * needs of it. Saving reads the fields by name, so the names in the markup and in the submit must
 * agree, then sends one command, changes view and loads the app data.
 */
import { accounts } from "../../shared/accounts";
import { localToday } from "../../shared/dates";
import { accountOptions, offeredAccounts } from "../records/accounts";
import { booksHint, companyOfBooks, scopeToBooks } from "../records/active-client";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { typedTexts } from "../shell/forms";
import { loadAppData } from "../shell/loader";
import { navigateToView } from "../shell/navigation";
import { chosen, closeButton, field, formFoot, formSection, options } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { amountInput, typedNumber } from "../ui/inputs";

// A cost or revenue that comes with no invoice and no cash document.

const types = { ricavo: "Ricavo", costo: "Costo" };

/**
 * Needs the same keys as types, because the chosen type is used to look up an account here. The
 * values also tell alignManagementItem which accounts count as defaults.
 */
const usualAccounts = { ricavo: accounts.services, costo: accounts.generalCosts };

/**
 * The type must be a key of both types and usualAccounts. The returnView comes back in
 * submitManagementItem, where "balance" also brings a notice.
 */
const modes = {
  standard: {
    title: "Costo o ricavo gestionale",
    returnView: "management",
    type: "ricavo",
    category: "Servizi",
    description: "Descrizione",
    center: "",
  },
  profitLoss: {
    title: "Voce conto economico",
    returnView: "balance",
    type: "costo",
    category: "Mutuo/leasing",
    description: "Descrizione es. quota interessi mutuo banca",
    center: "FIN",
  },
} as const;

export function renderManagementItemForm(mode: keyof typeof modes = "standard"): Markup {
  const { title, returnView, type, category, description, center } = modes[mode];
  // Inactive centres aren't suggested, but the input has just a datalist: another code can be
  // typed, or none. The "FIN" of the profitLoss mode is filled in whether or not such a centre
  // exists.
  const centers = scopeToBooks(appState.costCenters).filter(({ active }) => active);
  // Both modes have the same data-form, which is why one submit and one refresh serve them.
  return html`
    <form id="management-item-${mode}" class="form" data-form="management-item">
      <input type="hidden" name="returnView" value="${returnView}">
      ${formSection({
        title,
        fields: html`
          ${field({ label: "Tipo" }, html`<select name="type">${options(types, type)}</select>`)}
          ${field({ label: "Data" }, html`<input name="date" type="date" required value="${localToday()}">`)}
          ${field({ label: "Importo" }, amountInput("amount", undefined, html`min="0.01" required placeholder="0,00"`))}
          ${field(
            { label: "Descrizione", width: "wide", hint: booksHint() },
            html`<input name="description" required placeholder="${description}" autofocus>`,
          )}
          ${field({ label: "Categoria" }, html`<input name="category" required placeholder="Categoria" value="${category}">`)}
          ${field(
            { label: "Conto", width: "wide" },
            html`<select name="accountCode">${accountOptions(usualAccounts[type], offeredAccounts())}</select>`,
          )}
          ${field(
            { label: "Centro costo/profitto" },
            html`
              <input name="costCenterCode" list="management-centers" autocomplete="off" value="${center}">
              <datalist id="management-centers">${centers.map(({ code, name }) => html`<option value="${code}">${name}</option>`)}</datalist>`,
          )}
          ${field({ label: "Progetto/commessa" }, html`<input name="projectCode">`)}`,
      })}
      ${
        mode === "profitLoss" &&
        html`
          <p class="muted">
            Per mutui e finanziamenti nel conto economico entrano solo quota interessi, oneri e costi; la restituzione
            del capitale si gestisce nello stato patrimoniale.
          </p>`
      }
      ${formFoot("Salva voce", closeButton())}
    </form>`;
}

/** The account goes with the type, unless the user has chosen another one. */
export function alignManagementItem(form: HTMLFormElement, changed?: string): void {
  const account = form.querySelector<HTMLSelectElement>('[name="accountCode"]')!;
  // An account counts as usual if it is either of the two defaults, whatever the type. Going from
  // ricavo to costo turns accounts.services into accounts.generalCosts, while an account outside
  // the two stays.
  const isUsual = Object.values<string>(usualAccounts).includes(account.value);
  // A change in another field leaves the account alone, so a default chosen on purpose isn't
  // replaced while the rest is filled in.
  if (changed === "type" && isUsual) account.value = usualAccounts[typeOf(form)];
}

function typeOf(form: HTMLFormElement): keyof typeof types {
  return chosen(types, typedTexts(form)("type")) ?? "costo";
}

export async function submitManagementItem(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  // Awaited before anything else: if the command fails, there is no change of view, no notice and
  // no load.
  await telvara.command("management.upsertItem", {
    companyId: companyOfBooks()?.id,
    date: text("date"),
    type: typeOf(form),
    category: text("category"),
    description: text("description"),
    amount: typedNumber(text("amount")),
    accountCode: text("accountCode"),
    costCenterCode: text("costCenterCode"),
    projectCode: text("projectCode"),
  });
  const view = text("returnView") || "management";
  navigateToView(view);
  // The balance stays as it was, which would look like a failure.
  if (view === "balance")
    appState.notice = "Voce salvata in Costi e ricavi. Il bilancio cambia solo con la prima nota.";
  // The answer of the command isn't used, so the saved item has to come from this load, which must
  // follow the command.
  await loadAppData();
}
