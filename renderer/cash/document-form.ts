/*
 * Opens, titles and draws the form in which a cash document is entered or an F24 completed.
 * Opening writes the draft type, the tax to pay and the document id to the app state; the draft
 * key, the title and the form itself read them from there, so opening has to come first. One set
 * of proposed values is fetched for the type and handed to each section that needs it. The names
 * given to the inputs are a contract: the rules that show and hide fields and the code that
 * submits the form find them by these names.
 */
import { isF24Receipt } from "../../shared/cash";
import type { F24Form } from "../../shared/contracts";
import { taxKey } from "../../shared/taxes";
import { accountOptions, costCenterOptions, offeredAccounts } from "../records/accounts";
import { booksHint, scopeToBooks } from "../records/active-client";
import { appState } from "../records/state";
import type { Arguments } from "../shell/registry";
import { field, formFoot, formSection, options } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { amountInput, computed } from "../ui/inputs";
import {
  directions,
  f24Operations,
  paymentStatuses,
  projectOptions,
  subjectOptions,
  subjectTypes,
  types,
  usualCategories,
} from "./document-choices";
import { f24Guidance, proposedF24, renderReceiptFields, renderVatCredit } from "./f24-form";
import { proposedRows, renderF24Rows } from "./f24-rows";
import { proposedVoucher, renderTaxFields, renderVatFields, voucherGuidance } from "./voucher-form";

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
  // The search field appears above the limit, not at it: 12 choices have none, 13 have one. Code
  // that looks for it by name must therefore cope with its absence. The label is reused in lower
  // case, so "Soggetto" gives "Cerca soggetto".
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

/**
 * The empty default means that a proposal without this value leaves the input blank.
 */
function text(label: string, name: string, placeholder: string, value = ""): Markup {
  return field({ label }, html`<input name="${name}" placeholder="${placeholder}" value="${value}">`);
}

/**
 * The choices arrive as finished options, with the selected one already marked by the caller.
 */
function select(label: string, name: string, choices: Markup): Markup {
  return field({ label }, html`<select name="${name}">${choices}</select>`);
}

/**
 * A date input takes its value as yyyy-mm-dd and stays blank for anything else, so a date
 * formatted for reading must not be passed here.
 */
function date(label: string, name: string, value = ""): Markup {
  return field({ label }, html`<input name="${name}" type="date" value="${value}">`);
}

/** Opened for a tax that is to be paid, for an F24 that is to be completed, or for any document. */
export function openCashDocument({ cashDocumentType, tax, period = "", documentId }: Arguments): void {
  // A tax or a document id makes it an F24 even when no type is given; without these, each type
  // other than "f24" opens as "scontrino". All three state fields are written on every call, so
  // nothing is left over from the form opened before.
  const isF24 = cashDocumentType === "f24" || tax || documentId;
  appState.cashDocumentDraftType = isF24 ? "f24" : "scontrino";
  appState.taxToPay = tax ? { tax, period } : undefined;
  appState.cashDocumentId = documentId;
}

/**
 * Opening with no arguments is the reset: the type goes back to "scontrino", and the tax and the
 * document id are cleared.
 */
export function closeCashDocument(): void {
  openCashDocument({});
}

/** What was typed for one payment is not proposed for the next. */
export function cashDocumentDraft(): string {
  // The key is built from what the form is about. Completing document 7 gives
  // "cash-document-f24-7"; a new F24 ends in the keys of its proposed taxes instead; a receipt
  // without such rows is just "cash-document-scontrino", because empty parts are dropped before
  // joining.
  const { cashDocumentDraftType, cashDocumentId } = appState;
  const taxes = proposedRows().map(taxKey).join("-");
  return ["cash-document", cashDocumentDraftType, cashDocumentId ?? taxes].filter(Boolean).join("-");
}

/**
 * The document id is tested first, since a form being completed is of type "f24" too and would
 * otherwise be titled as a new one.
 */
export function cashDocumentTitle(): string {
  if (appState.cashDocumentId) return "Completa F24";
  return appState.cashDocumentDraftType === "f24" ? "Nuovo F24" : "Spesa, ricevuta o movimento banca";
}

/**
 * The type goes into the id of the form, while data-form is the same for both, so one submit
 * handler serves them. The output named "consequences" is left empty here and is filled by
 * syncCashDocumentForm, which also hides what does not suit the type.
 */
export function renderCashDocumentForm(): Markup {
  const type = appState.cashDocumentDraftType;
  const proposed = type === "f24" ? proposedF24() : proposedVoucher();
  return html`
    <form id="cash-document-${type}" class="form" data-form="cash-document">
      ${type === "f24" ? f24Guidance() : voucherGuidance()}
      ${renderF24Rows()}
      ${renderDocumentFields(proposed)}
      ${renderPaymentFields(proposed)}
      ${renderAccountFields(proposed)}
      ${renderTaxFields(proposed)}
      ${formFoot("Salva e sincronizza", html`<p><output name="consequences"></output></p>`)}
    </form>`;
}

/** What the form holds before anything is typed. */
type Proposed = ReturnType<typeof proposedF24> | ReturnType<typeof proposedVoucher>;

/**
 * Without an id there is no saved form yet, and the proposal is a debt. A saved one is proposed as
 * a receipt if its document type is that of a receipt, and as paid otherwise.
 */
function proposedOperation({ id, f24DocumentType }: Partial<F24Form>): keyof typeof f24Operations {
  if (!id) return "debt";
  return isF24Receipt(f24DocumentType) ? "receipt" : "paid";
}

/**
 * The category is drawn once, in one of two places: near the top and filled in for an F24, further
 * down and blank for the rest. The choice of a subject and the field for a manual name are both
 * drawn, and showSubject later leaves one of them visible. Direction falls back to "uscita" when
 * the proposal has none.
 */
function renderDocumentFields(proposed: Proposed): Markup {
  const customers = scopeToBooks(appState.customers);
  const { type, date: issued, description, category, subjectType, subjectName, notes } = proposed;
  const isF24 = type === "f24";
  return formSection({
    title: "Documento",
    fields: html`
      ${isF24 && select("Cosa vuoi fare?", "f24Operation", options(f24Operations, proposedOperation(proposed)))}
      ${select("Tipo documento", "type", options(types, type))}
      ${select("Direzione", "direction", options(directions, proposed.direction ?? "uscita"))}
      ${field({ label: "Data" }, html`<input name="date" type="date" required value="${issued}">`)}
      ${isF24 && renderCategory(category)}
      ${field(
        { label: "Descrizione", width: "wide", hint: booksHint() },
        html`<input name="description" required placeholder="Descrizione operazione" value="${description}">`,
      )}
      ${select("Tipo soggetto", "subjectType", options(subjectTypes, subjectType))}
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
        html`<input name="subjectName" placeholder="Denominazione soggetto" value="${subjectName}">`,
      )}
      ${!isF24 && renderCategory()}
      ${field(
        { label: "Allegato", width: "wide" },
        html`<input name="attachmentFile" type="file" accept=".pdf,.jpg,.jpeg,.png,.csv,.txt,.xml,application/pdf,image/*,text/*">`,
      )}
      ${text("Nome file/documento", "attachmentName", "Compilato dal file", proposed.attachmentName)}
      ${field(
        { label: "Note", width: "wide" },
        html`<input name="notes" placeholder="Annotazioni operative o controllo richiesto" value="${notes}">`,
      )}`,
  });
}

/**
 * The list gives suggestions without limiting the answer: any text is accepted, but it may not be
 * blank.
 */
function renderCategory(usual = ""): Markup {
  return field(
    { label: "Categoria" },
    html`
      <input name="category" required list="cash-categories" autocomplete="off" placeholder="Es. carburante, F24" value="${usual}">
      <datalist id="cash-categories">${usualCategories.map((category) => html`<option value="${category}"></option>`)}</datalist>`,
  );
}

/**
 * The F24 parts are drawn for the other types as well, from an empty object, so that their
 * controls exist when the type is switched within the form. Both dates are drawn too; showPayment
 * decides which is visible or required for the chosen status.
 */
function renderPaymentFields(proposed: Proposed): Markup {
  const { dueDate, amount, paymentStatus, paidAt } = proposed;
  const form = proposed.type === "f24" ? proposed : {};
  return formSection({
    title: "Importo e pagamento",
    fields: html`
      ${field({ label: "Imponibile/importo", hint: computed(html`name="total"`) }, amountInput("amount", amount, html`min="0.01" required placeholder="0,00"`))}
      ${renderVatCredit(form)}
      ${renderVatFields()}
      ${select("Stato pagamento", "paymentStatus", options(paymentStatuses, paymentStatus))}
      ${date("Pagato il", "paidAt", paidAt)}
      ${date("Scadenza", "dueDate", dueDate)}
      ${renderReceiptFields(form)}`,
  });
}

/** A company without centres or projects is not asked for them. */
function renderAccountFields({ accountCode: account, costCenterCode, projectCode }: Proposed): Markup {
  // Projects are centres of the kind "commessa", taken from the active centres. With two active
  // centres, one of them a project, both selects appear; with none, neither does.
  const centers = scopeToBooks(appState.costCenters).filter(({ active }) => active);
  const projects = centers.filter(({ kind }) => kind === "commessa");
  // A select left out here has no control in the form, and filterSelectOptions returns early for
  // it, as it does when the list is too short for a search field.
  return formSection({
    title: "Contabilita",
    fields: html`
      ${searchable(
        "Conto contabile",
        "accountSearch",
        "Codice o descrizione",
        offeredAccounts().length,
        html`<select name="accountCode" required>${accountOptions(account ?? "", offeredAccounts())}</select>`,
        "Verifica che la categoria sia collegata al conto contabile corretto.",
      )}
      ${
        centers.length > 0 &&
        searchable(
          "Centro di costo / commessa",
          "centerSearch",
          "Centro o commessa",
          centers.length,
          html`<select name="costCenterCode">${costCenterOptions(costCenterCode)}</select>`,
        )
      }
      ${
        projects.length > 0 &&
        searchable(
          "Commessa",
          "projectSearch",
          "Codice o descrizione",
          projects.length,
          html`<select name="projectCode">${projectOptions(projects, projectCode)}</select>`,
        )
      }`,
  });
}
