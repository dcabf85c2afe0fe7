/*
 * Gathers what the accounting area offers into one object: its view, modals, details, forms,
 * actions and controls, each under a name. Those names are the ones written in the markup: a
 * button with data-action="asset-book-purchase" matches the action of that name, and
 * data-form="fixed-asset" the form that pairs submitFixedAsset with alignFixedAsset. A name
 * changed here must therefore change in the markup too. Most entries point straight to a function;
 * the small wrappers pick the needed values, such as id and year, or change a few fields of the
 * state.
 */
import { appState, sets } from "../records/state";
import type { Area } from "../shell/registry";
import { renderAccountingView } from "./accounting-view";
import { alignFixedAsset, renderFixedAssetForm, submitFixedAsset } from "./fixed-asset-form";
import { bookPurchase, postDepreciation, renderFixedAsset } from "./fixed-assets";
import { exportJournal, exportJournalPdf, printJournal } from "./journal";
import {
  applyFilters,
  applyOnEnter,
  chooseFilter,
  choosePeriod,
  chooseQuickFilter,
  keepCenter,
  keepParty,
  resetFilters,
} from "./journal-filters";
import { exportLedger } from "./ledgers";
import {
  renderAccountingCauseForm,
  renderCostCenterForm,
  renderDeductibilityRuleForm,
  submitAccountingCause,
  submitCostCenter,
  submitDeductibilityRule,
} from "./master-data-forms";
import { renderMovementDetail } from "./movement-detail";
import {
  addMovementLine,
  applyCause,
  closeMovement,
  describeLine,
  editedMovement,
  openMovement,
  renderMovementForm,
  showMovementTotals,
  submitMovementForm,
} from "./movement-form";
import { openAccounting, openAccountingTab, openLedger } from "./navigation";
import { reverseCashDocument, reverseMovement } from "./reversal";
import {
  closeSettlement,
  openSettlement,
  renderSettlementForm,
  settlementModalTitle,
  submitSettlement,
} from "./settlement";

/** The books: journal, ledgers, fixed assets, and how invoices are collected and paid. */
export const accounting: Area = {
  views: { accounting: { body: renderAccountingView, open: openAccounting } },

  modals: {
    movement: {
      // A title is a function, so it can be worked out when needed, as the one for settlements is;
      // this one is fixed. The name "movement" appears again among the details and the forms,
      // where it stands for other things: the view of a stored movement, and the handling of this
      // form once it is filled in.
      title: () => "Nuova registrazione contabile",
      body: renderMovementForm,
      layout: "wide",
      open: openMovement,
      close: closeMovement,
    },
    settlement: {
      title: settlementModalTitle,
      body: renderSettlementForm,
      open: openSettlement,
      close: closeSettlement,
    },
    accountingCause: { title: () => "Nuova causale contabile", body: renderAccountingCauseForm },
    costCenter: { title: () => "Centro di costo o commessa", body: renderCostCenterForm },
    deductibilityRule: { title: () => "Regola fiscale e deducibilita", body: renderDeductibilityRuleForm },
    fixedAsset: {
      // The title speaks of a new asset only, in keeping with the form, which sends no id of an
      // existing one.
      title: () => "Nuovo cespite",
      body: renderFixedAssetForm,
      layout: "wide",
      // Only the invoice id is taken over into the state, where renderFixedAssetForm reads it.
      // Opening the form without an invoice writes undefined over the id of an earlier opening; if
      // that were skipped, the form would come up filled with the previous purchase.
      open: ({ assetInvoiceId }) => Object.assign(appState, { assetInvoiceId }),
    },
  },

  details: { movement: renderMovementDetail, "fixed-asset": renderFixedAsset },

  loaded: { customers: keepParty, costCenters: keepCenter },

  forms: {
    movement: { submit: submitMovementForm, edits: editedMovement, refresh: showMovementTotals, enterGoesOn: true },
    settlement: { submit: submitSettlement, enterGoesOn: true },
    "accounting-cause": { submit: submitAccountingCause },
    "cost-center": { submit: submitCostCenter },
    "deductibility-rule": { submit: submitDeductibilityRule },
    "fixed-asset": { submit: submitFixedAsset, refresh: alignFixedAsset },
  },

  actions: {
    "accounting-apply-period": applyFilters,
    "accounting-reset-filters": resetFilters,
    "accounting-export": exportJournal,
    "accounting-export-pdf": exportJournalPdf,
    "accounting-print": printJournal,
    "ledger-export": ({ format }) => exportLedger(format),
    "asset-post-depreciation": ({ id, year }) => postDepreciation(id, year),
    "asset-book-purchase": ({ id }) => bookPurchase(id),
    "reverse-movement": ({ id }) => reverseMovement(id),
    "reverse-cash-document": ({ id }) => reverseCashDocument(id),
    "movement-add-line": (_, button) => addMovementLine(button),
  },

  controls: {
    "data-accounting-tab": { click: openAccountingTab },
    "data-accounting-period": { change: choosePeriod },
    "data-accounting-quick-filter": { change: chooseQuickFilter },
    "data-accounting-documents": {
      click: sets(() => ({ accountingDocumentsOpen: !appState.accountingDocumentsOpen })),
    },
    "data-journal-filter": { input: chooseFilter, keydown: applyOnEnter },
    "data-ledger-account": { change: openLedger },
    "data-account-ledger": { click: openLedger },
    "data-accounting-cause": { change: applyCause },
    "data-line-account": { change: describeLine },
    "data-settlement-invoice-select": {
      change: sets((id) => ({ settlementInvoiceId: id, settlementInstallmentId: undefined })),
    },
    "data-settlement-installment-select": { change: sets((id) => ({ settlementInstallmentId: id })) },
  },
};
