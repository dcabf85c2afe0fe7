import { todayUtc } from "../../shared/dates";
import { accountOptions, costCenterOptions, offeredAccounts } from "../records/accounts";
import { booksHint, scopeToBooks } from "../records/active-client";
import { catalogOptions, vatRateOptions } from "../records/catalogs";
import { appState } from "../records/state";
import type { Arguments } from "../shell/registry";
import { checkbox, field, formFoot, formSection, options } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { amountInput, numberInput } from "../ui/inputs";
import {
  activeRules,
  deductibilities,
  directions,
  f24DocumentTypes,
  f24Operations,
  f24Outcomes,
  paymentStatuses,
  projectOptions,
  specialCases,
  subjectOptions,
  subjectTypes,
  types,
  usualAccount,
  usualCategories,
} from "./document-choices";

// The form of a receipt, an F24 form, a bank statement or another document.

/** So many choices are found more quickly by typing. */
const manyChoices = 12;

/** A choice among many has a field before it that narrows it. */
function searchable(
  label: string,
  search: string,
  placeholder: string,
  count: number,
  control: Markup,
  hint?: string,
): Markup {
  return html`
    ${
      count > manyChoices &&
      field(
        { label: `Cerca ${label.toLowerCase()}` },
        html`<input type="search" name="${search}" placeholder="${placeholder}" autocomplete="off">`,
      )
    }
    ${field({ label, width: "wide", hint }, control)}`;
}

function text(label: string, name: string, placeholder: string): Markup {
  return field({ label }, html`<input name="${name}" placeholder="${placeholder}">`);
}

function select(label: string, name: string, choices: Markup): Markup {
  return field({ label }, html`<select name="${name}">${choices}</select>`);
}

function date(label: string, name: string, value = ""): Markup {
  return field({ label }, html`<input name="${name}" type="date" value="${value}">`);
}

export function openCashDocument({ cashDocumentType, description, dueDate, amount, earlierCredit }: Arguments): void {
  appState.cashDocumentDraftType = cashDocumentType === "f24" ? "f24" : "scontrino";
  appState.cashDocumentDue = {
    description,
    dueDate,
    amount: Number(amount) || undefined,
    earlierCredit: Number(earlierCredit) || undefined,
  };
}

export function closeCashDocument(): void {
  openCashDocument({});
}

/** What was typed for one payment is not proposed for the next. */
export function cashDocumentDraft(): string {
  const { cashDocumentDraftType, cashDocumentDue } = appState;
  return ["cash-document", cashDocumentDraftType, cashDocumentDue.description].filter(Boolean).join("-");
}

export function cashDocumentTitle(): string {
  return appState.cashDocumentDraftType === "f24" ? "Nuovo F24" : "Spesa, ricevuta o movimento banca";
}

export function renderCashDocumentForm(): Markup {
  const type = appState.cashDocumentDraftType;
  return html`
    <form id="cash-document-${type}" class="form" data-form="cash-document">
      ${type === "f24" ? f24Guidance : documentGuidance}
      ${renderDocumentFields(type === "f24")}
      ${renderPaymentFields(type === "f24")}
      ${renderAccountFields(usualAccount(type, "uscita"))}
      ${renderTaxFields()}
      ${formFoot("Salva e sincronizza", html`<p><output name="consequences"></output></p>`)}
    </form>`;
}

const f24Guidance = html`
  <p class="muted">
    <strong>Stai predisponendo o archiviando un F24.</strong>
    Indica stato, scadenza e quietanza: il pagamento resta operativo finche non e confermato e documentato.
  </p>`;

const documentGuidance = html`
  <p class="muted">
    <strong>Stai caricando un documento, non regolando una fattura.</strong>
    Le fatture registrate si incassano e si pagano dalle partite aperte o dal loro dettaglio.
  </p>`;

function renderDocumentFields(isF24: boolean): Markup {
  const customers = scopeToBooks(appState.customers);
  const { description = isF24 && "Versamento tramite modello F24", dueDate = "" } = appState.cashDocumentDue;
  const today = todayUtc();
  // No form is younger than what it pays.
  const issued = dueDate && dueDate < today ? dueDate : today;
  return formSection({
    title: "Documento",
    fields: html`
      ${isF24 && select("Cosa vuoi fare?", "f24Operation", options(f24Operations, "debt"))}
      ${select("Tipo documento", "type", options(types, isF24 ? "f24" : "scontrino"))}
      ${select("Direzione", "direction", options(directions, "uscita"))}
      ${field({ label: "Data" }, html`<input name="date" type="date" required value="${issued}">`)}
      ${isF24 && renderCategory("F24 tributi")}
      ${field(
        { label: "Descrizione", width: "wide", hint: booksHint() },
        html`<input name="description" required placeholder="Descrizione operazione" value="${description}">`,
      )}
      ${select("Tipo soggetto", "subjectType", options(subjectTypes, isF24 ? "altro" : "fornitore"))}
      ${searchable(
        "Soggetto",
        "subjectSearch",
        "Nome o partita IVA",
        customers.length,
        html`<select name="subjectId">${subjectOptions(customers, scopeToBooks(appState.invoices))}</select>`,
        'Non e in anagrafica? Scegli il tipo "Altro soggetto".',
      )}
      ${field(
        { label: "Soggetto manuale", width: "wide" },
        html`<input name="subjectName" placeholder="Denominazione soggetto" value="${isF24 && "Agenzia delle Entrate"}">`,
      )}
      ${!isF24 && renderCategory()}
      ${field(
        { label: "Allegato", width: "wide" },
        html`<input name="attachmentFile" type="file" accept=".pdf,.jpg,.jpeg,.png,.csv,.txt,.xml,application/pdf,image/*,text/*">`,
      )}
      ${text("Nome file/documento", "attachmentName", "Compilato dal file")}
      ${field(
        { label: "Note", width: "wide" },
        html`<input name="notes" placeholder="Annotazioni operative o controllo richiesto">`,
      )}`,
  });
}

function renderCategory(usual = ""): Markup {
  return field(
    { label: "Categoria" },
    html`
      <input name="category" required list="cash-categories" autocomplete="off" placeholder="Es. carburante, F24" value="${usual}">
      <datalist id="cash-categories">${usualCategories.map((category) => html`<option value="${category}"></option>`)}</datalist>`,
  );
}

function renderPaymentFields(isF24: boolean): Markup {
  const { dueDate, amount } = appState.cashDocumentDue;
  return formSection({
    title: "Importo e pagamento",
    fields: html`
      ${field({ label: "Imponibile/importo", hint: html`<output name="total"></output>` }, amountInput("amount", amount, html`min="0.01" required placeholder="0,00"`))}
      ${select("Aliquota IVA", "vatRate", vatRateOptions())}
      ${select("Natura IVA", "vatNature", catalogOptions(appState.catalogs?.vatNatures, "", "Solo se IVA 0%"))}
      ${select("Stato pagamento", "paymentStatus", options(paymentStatuses, isF24 ? "non_pagato" : "pagato"))}
      ${date("Pagato il", "paidAt", isF24 ? "" : todayUtc())}
      ${date("Scadenza", "dueDate", dueDate)}
      ${select("Documento F24", "f24DocumentType", options({ "": "Da classificare", ...f24DocumentTypes }, ""))}
      ${text("Protocollo quietanza", "f24Protocol", "Protocollo telematico")}
      ${select("Esito pagamento", "f24PaymentOutcome", options(f24Outcomes, "da_verificare"))}`,
  });
}

/** A company without centres or projects is not asked for them. */
function renderAccountFields(account: string): Markup {
  const centers = scopeToBooks(appState.costCenters).filter(({ active }) => active);
  const projects = centers.filter(({ kind }) => kind === "commessa");
  return formSection({
    title: "Contabilita",
    fields: html`
      ${searchable(
        "Conto contabile",
        "accountSearch",
        "Codice o descrizione",
        offeredAccounts().length,
        html`<select name="accountCode" required>${accountOptions(account, offeredAccounts())}</select>`,
        "Verifica che la categoria sia collegata al conto contabile corretto.",
      )}
      ${
        centers.length > 0 &&
        searchable(
          "Centro di costo / commessa",
          "centerSearch",
          "Centro o commessa",
          centers.length,
          html`<select name="costCenterCode">${costCenterOptions()}</select>`,
        )
      }
      ${
        projects.length > 0 &&
        searchable(
          "Commessa",
          "projectSearch",
          "Codice o descrizione",
          projects.length,
          html`<select name="projectCode">${projectOptions(projects)}</select>`,
        )
      }`,
  });
}

function renderTaxFields(): Markup {
  const rules = activeRules().map(({ id, category, sector }): [string, string] => [
    id,
    sector ? `${category} - ${sector}` : category,
  ]);
  const percent = (label: string, name: string) => field({ label }, numberInput(name, 100, html`min="0" max="100"`));
  return html`
    <div data-cash-tax-data>
      ${formSection({
        title: "Deducibilita e casi particolari",
        fields: html`
          ${select("Deducibilita", "deductible", options(deductibilities, "si"))}
          ${select("Regola fiscale", "deductibilityRuleId", options([["", "Impostazione manuale"], ...rules], ""))}
          ${percent("Deducibilita costo %", "costDeductibilityPercent")}
          ${percent("Detraibilita IVA %", "vatRecoverabilityPercent")}
          ${text("Attivita / settore", "businessSector", "Es. trasporti, servizi")}
          ${field(
            { label: "Motivo / regola", width: "wide" },
            html`<input name="deductibilityReason" placeholder="Uso strumentale, promiscuo o altra motivazione documentata">`,
          )}
          ${field(
            { label: "Nota professionale", width: "wide" },
            html`<input name="professionalNote" placeholder="Controlli e documenti richiesti dal professionista">`,
          )}
          ${checkbox("professionalOverride", "Override manuale validato dal commercialista")}
          ${Object.entries(specialCases).map(([name, label]) => checkbox(name, label))}`,
      })}
    </div>`;
}
