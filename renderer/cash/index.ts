import type { Area } from "../shell/registry";
import { renderCashView } from "./cash-view";
import { renderCashDocument } from "./document-detail";
import {
  cashDocumentDraft,
  cashDocumentTitle,
  closeCashDocument,
  openCashDocument,
  renderCashDocumentForm,
} from "./document-form";
import { syncCashDocumentForm } from "./document-rules";
import { submitCashDocument } from "./document-submit";
import { openCash, openCashTab, showCashDocuments } from "./navigation";
import { cashPaymentTitle, openCashPayment, renderCashPaymentForm, submitCashPayment } from "./payment";

/** Receipts, F24 forms and bank statements. */
export const cash: Area = {
  views: { cash: { body: renderCashView, open: openCash } },

  modals: {
    cashDocument: {
      title: cashDocumentTitle,
      body: renderCashDocumentForm,
      layout: "wide",
      open: openCashDocument,
      close: closeCashDocument,
    },
    cashPayment: { title: cashPaymentTitle, body: renderCashPaymentForm, open: openCashPayment },
  },

  details: { "cash-document": renderCashDocument },

  forms: {
    "cash-payment": { submit: submitCashPayment },
    "cash-document": {
      submit: submitCashDocument,
      refresh: syncCashDocumentForm,
      draft: cashDocumentDraft,
      enterGoesOn: true,
    },
  },

  controls: {
    "data-cash-tab": { click: openCashTab },
    "data-cash-filter": { change: showCashDocuments },
    "data-cash-documents": { click: showCashDocuments },
  },
};
