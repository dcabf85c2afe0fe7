/*
 * Hands the shell one object that ties the views, modals, forms, buttons and filter controls of
 * invoicing to their handlers. Issue, dispatch and posting all go through takeStep, which finds
 * the invoice in appState, lets a blocker refuse it, sends the command and then reloads the data.
 * The handlers share appState: its draft fields tell the invoice editor what to begin with, and
 * its notice is what the user reads afterwards. A notice that names an invoice is written after
 * the reload, because titleOf reads the loaded records.
 */
import type { Commands, Invoice } from "../../shared/contracts";
import { invoiceTitle, isAdjustmentNote, isReplaced, isToReplace, postingBlocker } from "../../shared/invoices";
import { activeCompanyInvoices } from "../records/active-client";
import { allInvoices, showInvoice } from "../records/invoices";
import { recordById } from "../records/records";
import { appState, sets } from "../records/state";
import { telvara } from "../shell/bridge";
import { mayChangeYears } from "../shell/closed-years";
import { openEntityDetail, showDetail } from "../shell/detail";
import { loadAppData } from "../shell/loader";
import type { Action, Area, Arguments } from "../shell/registry";
import { renderApp } from "../shell/render";
import { canOpenView } from "../shell/views";
import { confirmed } from "../ui/components";
import { isEdited } from "../ui/merge";
import { renderAutomationView, submitClassificationRule, switchRule } from "./automation-view";
import { submitDeductibleVat } from "./deductible-vat";
import { linkedMovements, openInvoiceDocument } from "./detail";
import { invoiceModalTitle, renderInvoiceEditorForm } from "./editor";
import {
  addInstallment,
  addInvoiceLine,
  applyProductToLine,
  changeDraft,
  recalculateInvoiceEditor,
  submitInvoiceForm,
} from "./editor-form";
import { correctableInvoices } from "./editor-origin";
import { issueBlocker, sdiSendBlocker } from "./guards";
import { renderInvoicesView } from "./invoices-view";
import { submitNoteLink } from "./note-link";
import { renderSdiChannelView, submitSdiProvider } from "./sdi-channel";
import { withdrawInvoice } from "./withdrawal";
import { chooseImportCycle, importModalTitle, openXmlImport, renderImportXmlForm, submitXmlImport } from "./xml-import";

/** Invoices from draft or import to dispatch, the channel to the exchange system and the rules that classify. */
export const invoicing: Area = {
  views: {
    invoices: { body: renderInvoicesView, open: openInvoices },
    automation: { body: renderAutomationView },
    sdi: { body: renderSdiChannelView },
  },

  modals: {
    invoice: {
      title: invoiceModalTitle,
      body: renderInvoiceEditorForm,
      layout: "wide",
      open: startDraft,
      close: forgetDraft,
    },
    importXml: { title: importModalTitle, body: renderImportXmlForm, open: openXmlImport },
  },

  details: { "invoice-document": openInvoiceDocument },

  forms: {
    invoice: { submit: submitInvoiceForm, refresh: recalculateInvoiceEditor, enterGoesOn: true },
    "import-xml": { submit: submitXmlImport, busyLabel: "Importazione..." },
    "deductible-vat": { submit: submitDeductibleVat },
    "note-link": { submit: submitNoteLink },
    "classification-rule": { submit: submitClassificationRule },
    "sdi-provider": { submit: submitSdiProvider },
  },

  actions: {
    "invoice-add-line": (_, button) => addInvoiceLine(button),
    "invoice-add-installment": (_, button) => addInstallment(button),
    "create-credit-note": ({ id }) => startNote("TD04", id),
    "create-debit-note": ({ id }) => startNote("TD05", id),
    "withdraw-invoice": ({ id }) => withdrawInvoice(id),
    "replace-invoice": ({ id }) => startReplacement(id),
    "sdi-delivered": ({ id }) => recordOutcome(id, "consegnata"),
    "sdi-refused": ({ id }) => recordOutcome(id, "scartata"),
    "sdi-unsent": ({ id }) => recordOutcome(id, "non_inviata"),
    "invoice-linked-movements": ({ id }) => showDetail(linkedMovements(id)),

    validate: validateInvoice,
    issue: step("invoice.issue", issueBlocker, "emessa"),
    sdi: async ({ id }) => {
      // Throws when the step is blocked or the command fails, so the notice below is written only
      // for an invoice that was queued. The result then picks the text: with toHandOver set, the
      // user is told to deliver the XML himself.
      const { toHandOver } = await takeStep("invoice.sendSdi", sdiSendBlocker, id);
      appState.notice = toHandOver
        ? "Fattura in coda, ma da questo archivio nessun servizio la trasmette: scarica l'XML e consegnalo a mano allo SDI."
        : `${titleOf(id)} in coda per lo SDI.`;
    },
    post: step("invoice.postAccounting", postingBlocker, "registrata in contabilita"),
    "switch-rule": ({ id }) => switchRule(id),
    "apply-classification": async ({ id: invoiceId }) => {
      const applied = await telvara.command("classification.applyInvoice", { invoiceId });
      // An empty list is a normal outcome, not an error: the command ran, but no rule matched a
      // line.
      appState.notice =
        applied.length > 0
          ? "Regole applicate alle righe della fattura."
          : "Nessuna regola riconosce le righe di questa fattura.";
      // Whoever may not open the rules stays on his present view and still gets the notice.
      if (canOpenView("automation")) appState.view = "automation";
      await loadAppData();
    },
    "download-xml": downloadXml,
    "download-pdf": ({ id }) => download("invoice.exportPdf", id, "PDF scaricato"),
  },

  loaded: { invoices: keepSelectedInvoice },

  controls: {
    "data-invoice-tab": {
      click: sets((tab) => ({ invoiceTab: tab === "passive" ? "passive" : "active", selectedInvoiceId: undefined })),
    },
    "data-select-invoice": {
      click: sets((selectedInvoiceId) => ({ selectedInvoiceId })),
      dblclick: (id) => openEntityDetail("invoice-document", id),
    },
    "data-invoice-status-filter": { change: sets((status) => ({ invoiceStatusFilter: status })) },
    "data-invoice-passive-status-filter": {
      change: sets((status) => ({ invoicePassiveStatusFilter: status })),
    },
    "data-invoice-amount-min": { change: sets((amount) => ({ invoiceAmountMin: amount })) },
    "data-invoice-amount-max": { change: sets((amount) => ({ invoiceAmountMax: amount })) },
    "data-invoice-sort": { change: sets((order) => ({ invoiceSort: order })) },

    "data-invoice-type-select": {
      change: (invoiceDraftType, select) => changeDraft({ invoiceDraftType }, select),
    },
    "data-related-invoice-select": { change: chooseOrigin },
    "data-line-product": {
      // The product fills only the line around this select, so the select has to stay inside an
      // element of class "entry".
      change: (productId, select) => applyProductToLine(select.closest(".entry")!, productId),
    },

    "data-import-xml-cycle": { click: chooseImportCycle },
  },
};

/**
 * Runs when invoices have loaded. A selection still among the active client's invoices is kept,
 * whichever tab it belongs to; otherwise the first of the list takes its place, and an empty list
 * leaves nothing selected.
 */
function keepSelectedInvoice(): void {
  const invoices = activeCompanyInvoices();
  if (!invoices.some(({ id }) => id === appState.selectedInvoiceId)) appState.selectedInvoiceId = invoices[0]?.id;
}

/** A link may name the invoice that it is about, or one of the two cycles; nothing else then hides what it leads to. */
function openInvoices({ invoiceId, cycle, search }: Arguments): void {
  // Any cycle other than "passive" opens the active tab; without a cycle the tab stays as it was.
  if (cycle) appState.invoiceTab = cycle === "passive" ? "passive" : "active";
  // Compared with undefined on purpose of the empty string: a link with search "" also resets the
  // filters held in allInvoices.
  if (search !== undefined) Object.assign(appState, allInvoices);
  if (!invoiceId) return;
  // With its cycle the invoice may still be on its way.
  const tab = cycle ? appState.invoiceTab : tabOf(recordById(appState.invoices, invoiceId));
  // Without a cycle the tab comes from the loaded record, so an unknown id gives no tab and the
  // selection is left alone.
  if (tab) showInvoice(invoiceId, tab, appState.globalSearch);
}

/**
 * Translates the cycle of a record into the name of a tab: "attiva" becomes "active", any other
 * cycle "passive". A record that was not found stays undefined, which openInvoices relies on.
 */
function tabOf(invoice: Invoice | undefined): typeof appState.invoiceTab | undefined {
  return invoice && (invoice.cycle === "attiva" ? "active" : "passive");
}

/** A note begins with the invoice that was last chosen for one, else with the selected one. */
function startDraft({ invoiceType = "TD01" }: Arguments): void {
  // Read before the assignments below, which overwrite the related invoice.
  const { invoiceDraftRelatedInvoiceId, selectedInvoiceId } = appState;
  const origins = isAdjustmentNote({ type: invoiceType }) ? [invoiceDraftRelatedInvoiceId, selectedInvoiceId] : [];
  appState.invoiceDraftType = invoiceType;
  // Left set by an earlier startReplacement, this would turn a plain new invoice into a
  // replacement.
  appState.invoiceDraftReplacesId = undefined;
  appState.invoiceDraftRelatedInvoiceId = origins.find((id) => recordById(correctableInvoices(), id));
}

/**
 * The type and the related invoice survive closing, which is how startDraft can offer the last
 * chosen origin again. Only the added counterparty and the date are dropped.
 */
function forgetDraft(): void {
  appState.addedCounterpartyId = appState.invoiceDraftDate = undefined;
}

/** The lines of the chosen invoice take the place of those in the form. */
async function chooseOrigin(id: string, select: HTMLElement): Promise<void> {
  const fields = select.closest("form")!.querySelectorAll('[data-entry-list="lines"] :is(input, select)');
  // The question is asked only when some line field was edited; untouched lines are replaced
  // without a word.
  const agreed =
    ![...fields].some(isEdited) ||
    (await confirmed({
      question: "Le righe scritte lasciano il posto a quelle della fattura scelta. Vuoi continuare?",
      yes: "Riporta le righe",
    }));
  // The empty option has the value "", stored as undefined so that it means no origin. On a
  // refusal the select goes back to the origin the draft still holds; otherwise the form would
  // show one invoice and the draft would keep another.
  if (agreed) appState.invoiceDraftRelatedInvoiceId = appState.selectedInvoiceId = id || undefined;
  else (select as HTMLSelectElement).value = appState.invoiceDraftRelatedInvoiceId ?? "";
}

function startNote(type: "TD04" | "TD05", id: string): void {
  // Checked before anything is assigned, so a refused note leaves the present draft as it was.
  if (!recordById(correctableInvoices(), id)) throw new Error("Seleziona una fattura attiva originaria valida.");
  appState.invoiceDraftType = type;
  appState.invoiceDraftReplacesId = undefined;
  appState.invoiceDraftRelatedInvoiceId = appState.selectedInvoiceId = id;
  appState.activeModal = "invoice";
}

/** Begins with all that the refused invoice held. */
function startReplacement(id: string): void {
  const refused = recordById(appState.invoices, id);
  // Covers both an id that is no longer loaded and an invoice that needs no replacement; in either
  // case the draft is untouched.
  if (!refused || !isToReplace(refused)) throw new Error("Questa fattura non e da sostituire.");
  appState.invoiceDraftType = refused.type;
  appState.invoiceDraftReplacesId = id;
  // When the refused document was itself a note, its replacement keeps pointing to the same
  // corrected invoice. relatedInvoiceId wins, and creditedInvoiceId serves where that is missing.
  appState.invoiceDraftRelatedInvoiceId = refused.relatedInvoiceId ?? refused.creditedInvoiceId;
  appState.activeModal = "invoice";
}

/** What the portal says of an invoice that was uploaded there. A refusal takes it out of the books. */
async function recordOutcome(invoiceId: string, outcome: Outcome): Promise<void> {
  const invoice = recordById(appState.invoices, invoiceId);
  // A delivery is recorded without asking, except for an invoice that another has replaced, since
  // that other one is then withdrawn. "scartata" and "non_inviata" ask each time, because both
  // take the invoice out of the books.
  const question =
    outcome === "consegnata" && !(invoice && isReplaced(invoice)) ? undefined : outcomeQuestions[outcome];
  // Saying no ends here, before any command is sent, and leaves the former notice in place.
  if (question && !(await confirmed(question))) return;
  await telvara.command("invoice.recordOutcome", { invoiceId, outcome });
  await loadAppData();
  appState.notice =
    outcome === "non_inviata"
      ? `${titleOf(invoiceId)}: torna da inviare.`
      : `${titleOf(invoiceId)}: registrato l'esito "${outcome}".`;
}

/**
 * Taken from the command's own payload, so that a new outcome there makes the compiler ask for its
 * question in the record below.
 */
type Outcome = Commands["invoice.recordOutcome"]["payload"]["outcome"];

const outcomeQuestions: Record<Outcome, Parameters<typeof confirmed>[0]> = {
  scartata: {
    question: "Lo SDI ha scartato la fattura?",
    text: "Esce da IVA, contabilita e scadenze, come se non fosse mai stata emessa. Poi scrivi quella che la sostituisce.",
    yes: "Registra lo scarto",
  },
  non_inviata: {
    question: "Non hai ancora caricato la fattura sul portale?",
    text: "Torna da inviare ed esce da IVA, contabilita e scadenze finche non la carichi.",
    yes: "Torna da inviare",
  },
  consegnata: {
    question: "Lo SDI ha consegnato la fattura?",
    text: "Torna in IVA, contabilita e scadenze. Quella scritta al suo posto viene ritirata.",
    yes: "Registra la consegna",
  },
};

type Step = "invoice.issue" | "invoice.sendSdi" | "invoice.postAccounting";
/**
 * A returned text is the reason shown to the user; undefined lets the step go on.
 */
type Blocker = (invoice: Invoice) => string | undefined;

/**
 * Builds the handler of a button for a step that ends in a plain notice. Dispatch has its own
 * handler because its text depends on the result.
 */
function step(command: Step, blocker: Blocker, done: string): Action {
  return async ({ id }) => {
    // An unknown id yields two undefined values here instead of failing, and takeStep then reports
    // that the invoice was not found.
    const { issueDate, companyId } = recordById(appState.invoices, id) ?? {};
    // Only posting asks about the year of the issue date. A no ends the action quietly, with
    // neither command nor notice.
    if (command === "invoice.postAccounting" && !(await mayChangeYears([issueDate], companyId))) return;
    await takeStep(command, blocker, id);
    appState.notice = `${titleOf(id)} ${done}.`;
  };
}

function titleOf(id: string): string {
  const invoice = recordById(appState.invoices, id);
  return invoice ? invoiceTitle(invoice) : "Fattura";
}

/** Takes an invoice one step further, unless something stands in the way. */
async function takeStep<Name extends Step>(
  command: Name,
  blocker: Blocker,
  invoiceId: string,
): Promise<Commands[Name]["result"]> {
  // The blocker is asked again at the click, on the record as now loaded, since the button may
  // have been drawn from an earlier state. A reason throws before the try, so a blocked step
  // causes no reload.
  const invoice = recordById(appState.invoices, invoiceId);
  const reason = invoice ? blocker(invoice) : "Fattura non trovata.";
  if (reason) throw new Error(reason);
  try {
    // The await matters: with a bare return the finally block would reload the data before the
    // command had finished.
    return await telvara.command(command, { invoiceId });
  } finally {
    // A refused dispatch is in the log as well.
    await loadAppData();
  }
}

async function validateInvoice({ id: invoiceId }: { id: string }): Promise<void> {
  // The result has to be in appState before the detail opens, and the drawing has to precede the
  // scroll, which looks for an element on the page. Where that element is absent, nothing scrolls.
  appState.validationResult = await telvara.command("invoice.validate", { invoiceId });
  openEntityDetail("invoice-document", invoiceId);
  renderApp();
  document.getElementById("invoice-validation")?.scrollIntoView({ block: "nearest" });
}

/** Where no channel sends it, the exported file is what its user hands over. */
async function downloadXml({ id }: { id: string }): Promise<void> {
  // A function rather than a value, because the state is read twice: before the export and again
  // from the records reloaded by download.
  const isSent = () => recordById(appState.invoices, id)?.sdiState === "inviata";
  const before = isSent();
  await download("invoice.exportXml", id, "XML scaricato");
  const { notice } = appState;
  // The text changes only if this very export moved the invoice to "inviata". From "in_coda" to
  // "inviata" the user is told to upload the file; on a second download it was "inviata" already,
  // and the plain text stays. The type check also ensures that there is a notice object to copy,
  // with its path.
  if (before || !isSent() || typeof notice !== "object") return;
  appState.notice = { ...notice, text: "XML scaricato: ora caricalo sul portale" };
}

/**
 * Exports one document and puts the path of the file in the notice. The reload is needed even for
 * a download, since downloadXml compares the state of the invoice before and after it.
 */
async function download(command: "invoice.exportXml" | "invoice.exportPdf", invoiceId: string, title: string) {
  const { path } = await telvara.command(command, { invoiceId });
  appState.notice = { text: title, path };
  await loadAppData();
}
