// The frame with one small area, for the tests of the frame.

import { showInvoice } from "../../renderer/records/invoices";
import { appState } from "../../renderer/records/state";
import { shell } from "../../renderer/shell";
import { bootstrapRenderer } from "../../renderer/shell/bootstrap";
import { telvara } from "../../renderer/shell/bridge";
import { picture } from "../../renderer/shell/files";
import { showSaved } from "../../renderer/shell/forms";
import { loadAppData } from "../../renderer/shell/loader";
import { endModal } from "../../renderer/shell/modals";
import { type Area, registerArea } from "../../renderer/shell/registry";
import { renderApp } from "../../renderer/shell/render";
import { checkbox, field, formFoot, options } from "../../renderer/ui/components";
import { html, nothing } from "../../renderer/ui/html";
import { amountInput } from "../../renderer/ui/inputs";

/**
 * Serves both as the body of the tasks view and as that of the customer modal. The name starts
 * with that of the first company, which lets a test see whether a fresh render has reached the
 * field.
 */
function customerForm() {
  return html`
    <form id="customer" class="form" data-form="customer">
      <label>Nome <input name="denominazione" value="${appState.companies[0]?.ragioneSociale}"></label>
      ${field({ label: "Fido" }, amountInput("credit", undefined, nothing))}
      ${field({ label: "Note" }, html`<textarea name="note"></textarea>`)}
      ${field({ label: "Tipo" }, html`<select name="kind">${options({ cliente: "Cliente", fornitore: "Fornitore" }, "cliente")}</select>`)}
      ${checkbox("active", "Attivo")}
      ${formFoot("Salva")}
    </form>`;
}

/**
 * A document without an attachment gets an empty string, so that the picture and the button still
 * receive text.
 */
function cashDocuments() {
  return html`${appState.cashDocuments.map(
    ({ attachmentName, attachmentDataUrl = "" }) => html`
      ${picture(attachmentDataUrl, "Scontrino")}
      <button data-action="save-file" data-file="${attachmentDataUrl}" data-name="${attachmentName}">Scarica allegato</button>`,
  )}`;
}

/**
 * The order matters: if the command fails, the lines after it don't run, and the modal stays open
 * with what was typed. The notice is set before the data are loaded again.
 */
async function saveCustomer(form: HTMLFormElement) {
  const denominazione = String(new FormData(form).get("denominazione"));
  // The cast lets the name alone stand for the full input of the command.
  await telvara.command("customer.create", { denominazione } as Parameters<
    typeof telvara.command<"customer.create">
  >[1]);
  endModal();
  appState.notice = `${denominazione} salvato.`;
  await loadAppData();
  // A form from the modal may have left the document by now. One that stands in a view can still
  // be there, and is then marked as saved.
  if (form.isConnected) showSaved(form);
}

/**
 * Offers one example of each thing that the frame handles: views, modals, an action and forms, one
 * of which names its own draft. The cash form has two fields of the same name, which a draft must
 * tell apart.
 */
const sample: Area = {
  views: {
    dashboard: {
      body: () => html`
      ${appState.companies.map(({ ragioneSociale }) => html`<p class="company">${ragioneSociale}</p>`)}
      <button class="button" data-modal="customer">Nuovo cliente</button>
      <button class="button" data-action="close-year" data-year="${appState.managementYear}">Chiudi ${appState.managementYear}</button>
      <details><summary>Altro</summary><p>Dettagli</p></details>`,
    },
    platform: { body: () => html`<p>Piattaforma</p>` },
    cash: { body: cashDocuments },
    invoices: {
      // Prints the state itself, so that a test can read which tab and invoice were chosen when
      // the view was opened.
      body: () => html`<p id="selected">${appState.invoiceTab} ${appState.selectedInvoiceId}</p>`,
      open: ({ invoiceId = "" }) => showInvoice(invoiceId, "passive"),
    },
    tasks: { body: customerForm },
  },
  modals: {
    customer: { title: () => "Nuovo cliente", body: customerForm },
    cashDocument: {
      title: () => "Spesa",
      body: () =>
        html`<form id="cash" data-form="cash"><input name="amount"><input name="amount">${formFoot("Salva")}</form>`,
    },
  },
  actions: {
    "close-year": ({ year }) => {
      // What comes from a data attribute is text. Without Number, "2026" + 1 would give "20261" in
      // place of 2027.
      appState.managementYear = Number(year) + 1;
    },
  },
  forms: {
    customer: { submit: saveCustomer },
    cash: { submit: saveCustomer, draft: () => `cash-document-${appState.cashDocumentDraftType}` },
  },
};

// Both areas have to be in the registry before the start below draws the first page.
for (const area of [shell, sample]) registerArea(area);
// A module's names can't be seen from outside. On globalThis they are within reach of scripts that
// a test runs in the page.
Object.assign(globalThis, { appState, renderApp, loadAppData });
bootstrapRenderer();
