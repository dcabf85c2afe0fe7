/*
 * Runs the form for manual movements, from opening to saving. Opening puts the id of the edited
 * movement into the shared state, and an empty id means a new one; rendering, reading and saving
 * all go by that id until closing clears it. While the user types, the lines live in the form's
 * fields alone, so totals, suggested accounts and descriptions are read from and written to those
 * fields directly. Saving reads the rows back, checks them, asks about closed years and only then
 * sends the command, after which the journal is shown and the data loaded again.
 */
import { accounts } from "../../shared/accounts";
import type { AccountingCause, AccountingMovement, MovementLine } from "../../shared/contracts";
import { localToday } from "../../shared/dates";
import { formatEuro } from "../../shared/format";
import { roundMoney, sumMoney } from "../../shared/money";
import { stands } from "../../shared/reversal";
import { accountOptions, costCenterOptions } from "../records/accounts";
import { booksHint, companyOfBooks } from "../records/active-client";
import { accountDescription } from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { mayChangeYears } from "../shell/closed-years";
import { addEntry, entriesOf } from "../shell/entries";
import { typedTexts } from "../shell/forms";
import { loadAppData } from "../shell/loader";
import { openModal } from "../shell/modals";
import type { Arguments } from "../shell/registry";
import {
  closeButton,
  confirmed,
  entries,
  entry,
  field,
  formFoot,
  options,
  panel,
  TurnedAway,
  totals,
} from "../ui/components";
import { html, type Markup } from "../ui/html";
import { icon } from "../ui/icons";
import { amountInput, computed, parseNumber, typedNumber } from "../ui/inputs";
import { drawnValue } from "../ui/merge";
import { checkedMovementLines } from "./movement-lines";
import { showJournal } from "./navigation";

// The manual movement. Its lines exist only in the form.

export function openMovement({ movementId }: Arguments): void {
  // An id without a record is refused as well, because isEditable says no to undefined. Without an
  // id the check is skipped and a new movement begins.
  if (movementId && !isEditable(recordById(appState.movements, movementId))) {
    throw new Error("Registrazione validata. Crea una rettifica oppure riaprila con un utente autorizzato.");
  }
  // Set also when the id is undefined, which clears a movement edited before. Otherwise a new
  // entry would be saved over the old one.
  appState.editingMovementId = movementId;
}

export function closeMovement(): void {
  appState.editingMovementId = undefined;
}

export function isEditable(movement: AccountingMovement | undefined): boolean {
  // All three must hold: entered by hand, not yet validated, and still standing. A movement that
  // came from a document fails the first test, whatever its status.
  return movement?.origin === "manuale" && movement.status !== "validata" && stands(movement);
}

const usualCause = "GIROCONTO";

const usualCounterpart = "Ricavo/contropartita";

/**
 * The starting lines of a new movement. Their empty ids match no stored line, so readLine takes
 * them as new.
 */
const usualLines: MovementLine[] = [
  { id: "", accountCode: accounts.bank, description: "Banca c/c", debit: 0, credit: 0 },
  { id: "", accountCode: accounts.services, description: usualCounterpart, debit: 0, credit: 0 },
];

/** A new one needs no journal. */
export function editedMovement(): AccountingMovement | undefined {
  const { editingMovementId } = appState;
  return editingMovementId ? recordById(appState.movements, editingMovementId) : undefined;
}

export function renderMovementForm(): Markup {
  const movement = editedMovement();
  // With no movement everything comes out undefined, and the defaults step in: today's date, the
  // usual cause and the two usual lines. An edited movement brings its own lines, however many
  // there are.
  const { sequenceNumber, date, cause, description, lines = usualLines } = movement ?? {};
  return html`
    <form id="movement-${movement?.id}" class="form" data-form="movement">
      <fieldset class="fields">
        <legend>${movement ? `Modifica registrazione ${sequenceNumber ?? movement.id}` : "Scrittura contabile manuale"}</legend>
        ${field({ label: "Data" }, html`<input name="date" type="date" required value="${date ?? localToday()}">`)}
        ${field(
          {
            label: "Causale contabile",
            width: "rest",
            hint: "Le causali possono suggerire automaticamente i conti Dare e Avere. Le personalizzazioni sono in Impostazioni contabili.",
          },
          html`<select name="cause" required data-accounting-cause>${causeOptions(cause ?? usualCause)}</select>`,
        )}
        ${field(
          { label: "Descrizione", whole: true, hint: booksHint(recordById(appState.companies, movement?.companyId)) },
          html`<input name="description" required placeholder="Descrizione movimento" value="${description ?? "Registrazione manuale"}">`,
        )}
      </fieldset>
      ${panel({
        id: "movement-lines",
        title: "Righe in partita doppia",
        content: html`
          ${entries({ name: "lines", one: "riga", least: 2, rows: lines.map(renderMovementLine) })}
          <footer class="panel-foot">
            <button type="button" class="button small" data-action="movement-add-line" data-entries="lines">${icon("plus")}Aggiungi riga</button>
            ${totals({ Dare: sum("debitTotal"), Avere: sum("creditTotal"), Differenza: sum("difference") })}
          </footer>`,
      })}
      <p class="muted">
        Usa questo modulo per giroconti, assestamenti, ratei, risconti e altre scritture che non nascono da un documento. Fatture, incassi e pagamenti si registrano dai propri documenti, che conservano IVA, controparte e scadenza.
      </p>
      ${formFoot(movement ? "Salva modifiche" : "Registra movimento", closeButton())}
    </form>`;
}

/**
 * Starts at zero also for an edited movement; the real amounts are written by showMovementTotals.
 * The names given here must match the ones used there.
 */
function sum(name: string): Markup {
  return computed(html`name="${name}"`, formatEuro(0));
}

/** A movement keeps the cause that it has, also when that is no longer in use. */
function causeOptions(chosen: string): Markup {
  const causes = appState.accountingCauses.map(({ code, label }): [string, string] => [code, `${label} (${code})`]);
  // A select cannot show a value that it has no option for, and saving would then replace the
  // cause unnoticed. The missing code is put first and serves as its own label.
  const isKnown = causes.some(([code]) => code === chosen);
  return options(isKnown ? causes : [[chosen, chosen], ...causes], chosen);
}

/**
 * All rows use the same field names, so a value has to be looked up within its row. The hidden id
 * ties the row to the stored line, and an amount of 0 is drawn as an empty field, so that the user
 * need not delete it first.
 */
function renderMovementLine({ id, accountCode, description, debit, credit, costCenterCode }: MovementLine): Markup {
  return entry(html`
    <input type="hidden" name="lineId" value="${id}">
    ${field({ label: "Conto", width: "wide" }, html`<select name="accountCode" required data-line-account>${accountOptions(accountCode)}</select>`)}
    ${field(
      { label: "Descrizione", width: "wide" },
      html`<input name="lineDescription" required placeholder="Descrizione della riga" value="${description}">`,
    )}
    ${field({ label: "Dare", width: "medium" }, amountInput("debit", debit || undefined, html`min="0" placeholder="0,00"`))}
    ${field({ label: "Avere", width: "medium" }, amountInput("credit", credit || undefined, html`min="0" placeholder="0,00"`))}
    ${field({ label: "Centro / Commessa" }, html`<select name="costCenterCode">${costCenterOptions(costCenterCode)}</select>`)}`);
}

const emptyLine: MovementLine = { id: "", accountCode: "", description: "", debit: 0, credit: 0 };

export function addMovementLine(button: HTMLElement): void {
  addEntry(button, renderMovementLine(emptyLine));
}

type Field = HTMLInputElement | HTMLSelectElement;

function lineField(row: HTMLElement, name: string): Field {
  return row.querySelector<Field>(`[name="${name}"]`)!;
}

export function showMovementTotals(form: HTMLFormElement): void {
  const rows = entriesOf(form, "lines");
  // Negative amounts count as zero in the totals: 100 and -20 give 100. The value itself stays in
  // the field and is judged on saving.
  const sideTotal = (name: string) => sumMoney(rows, (row) => Math.max(0, typedNumber(lineField(row, name).value)));
  const [debit, credit] = [sideTotal("debit"), sideTotal("credit")];
  // Rounded before it is compared with zero, since a tiny floating point remainder would otherwise
  // paint a balanced movement red. With 100 in debit and 80 in credit it is 20, in red; the two
  // totals never turn red.
  const difference = Math.abs(roundMoney(debit - credit));
  for (const [name, amount] of Object.entries({ debitTotal: debit, creditTotal: credit, difference })) {
    const output = form.elements.namedItem(name) as HTMLOutputElement;
    output.value = formatEuro(amount);
    output.className = name === "difference" && amount > 0 ? "pill red" : "";
  }
}

/** A description that says nothing of its own follows the account. */
export function describeLine(code: string, select: HTMLElement): void {
  const description = lineField(select.closest(".entry")!, "lineDescription");
  const typed = description.value.trim();
  // Text counts as the user's own only if it is not empty, not the placeholder of the second usual
  // line and not the description of some account. "Ricavo/contropartita" therefore gives way to
  // the new account, while "Conguaglio marzo" stays.
  const isOwn =
    typed && typed !== usualCounterpart && !appState.accounts.some((account) => account.description === typed);
  if (!isOwn) description.value = accountDescription(code);
}

/** A cause proposes the accounts of the first two lines. A fixed asset is entered with its own form. */
export async function applyCause(code: string, select: HTMLElement): Promise<void> {
  const form = select.closest("form")!;
  // Any code containing one of these fragments leads to the fixed asset form, so the name of a
  // company's own cause matters. The match is case-sensitive.
  if (/CESP|IMMOBILIZZ/.test(code)) return goToFixedAsset(form);
  const { debitAccountCode, creditAccountCode }: Partial<AccountingCause> =
    appState.accountingCauses.find((cause) => cause.code === code) ?? {};
  const rows = entriesOf(form, "lines");
  // The order of the pair decides the row: the debit account goes into the first, the credit
  // account into the second. A cause with only a credit account leaves the first row alone, and an
  // unknown cause changes nothing.
  for (const [index, accountCode] of [debitAccountCode, creditAccountCode].entries()) {
    const row = rows[index];
    if (!row || !accountCode) continue;
    lineField(row, "accountCode").value = accountCode;
    lineField(row, "lineDescription").value = accountDescription(accountCode);
  }
}

async function goToFixedAsset(form: HTMLFormElement): Promise<void> {
  // Asks only when an amount was typed, as that is the work that would be lost. Changed accounts
  // or descriptions alone do not bring up the question.
  const hasAmounts = entriesOf(form, "lines").some(
    (row) => lineField(row, "debit").value || lineField(row, "credit").value,
  );
  const agreed =
    !hasAmounts ||
    (await confirmed({
      question: "Un cespite si registra dalla sua scheda.",
      text: "Le righe di questa scrittura non verranno salvate.",
      yes: "Apri la scheda",
      no: "Continua qui",
    }));
  if (agreed) return openModal("fixedAsset");
  const cause = lineField(form, "cause") as HTMLSelectElement;
  // The select already shows the asset cause by the time the user declines, so it has to be set
  // back, or the movement would be saved with that cause.
  cause.value = drawnValue(cause);
}

/** What was typed into a line, over what it held before. */
function readLine(row: HTMLElement, known: MovementLine[]) {
  const text = (name: string) => lineField(row, name).value.trim();
  const amount = (name: string) => (text(name) ? parseNumber(text(name)) : 0);
  // The stored line comes first and the typed values go over it, so properties that the form does
  // not show survive an edit. For a new row there is nothing to spread. An empty amount is read as
  // 0.
  return {
    ...recordById(known, text("lineId")),
    accountCode: text("accountCode"),
    description: text("lineDescription"),
    debit: amount("debit"),
    credit: amount("credit"),
    costCenterCode: text("costCenterCode") || undefined,
  };
}

export async function submitMovementForm(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  const movementId = appState.editingMovementId;
  // Taken from the stored movement, since the form holds only part of each line. A new movement
  // has none.
  const known = editedMovement()?.lines ?? [];
  const lines = entriesOf(form, "lines").map((row) => readLine(row, known));
  const movement = {
    date: text("date"),
    cause: text("cause"),
    description: text("description"),
    lines: checkedMovementLines(lines),
  };
  // Both dates are asked about, because moving a movement from one year to another touches the two
  // of them. Turning away by throwing keeps the code below from saving anything.
  if (!(await mayChangeYears([movement.date, editedMovement()?.date]))) throw new TurnedAway();
  // The company is sent only for a new movement; an update names the movement by its id instead.
  const saved = movementId
    ? await telvara.command("accounting.updateMovement", { movementId, ...movement })
    : await telvara.command("accounting.createMovement", { companyId: companyOfBooks()?.id, ...movement });
  showJournal(saved, "Movimento di prima nota salvato, quadrato e sincronizzato nel Core.");
  await loadAppData();
}
