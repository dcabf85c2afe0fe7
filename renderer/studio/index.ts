import { mayLeaveView } from "../shell/leaving";
import type { Area } from "../shell/registry";
import {
  chooseClient,
  clearStudioClient,
  comeBack,
  openViewForClient,
  renderStudioClientRequired,
  renderStudioClientSelector,
  selectStudioClient,
} from "./client-choice";
import { renderFiscalDeadlineForm, submitFiscalDeadline } from "./deadline-form";
import { changeDeadlineStatus, renderDeadline } from "./deadlines";
import { confirmF24 } from "./f24";
import { pressingCases } from "./perimeter";
import { answerImpact, renderImpact } from "./radar";
import { confirmReconciliation } from "./reconciliation";
import {
  addShare,
  openReconciliation,
  renderReconciliationForm,
  submitReconciliationBatch,
} from "./reconciliation-form";
import { renderReview } from "./reviews";
import { openStudio, openStudioTab, renderStudioView, studioPlace } from "./studio-view";
import { openTaxList } from "./tax";

/** What an accounting firm works with. */
export const studio: Area = {
  views: { studio: { body: renderStudioView, open: openStudio, entered: comeBack, place: studioPlace } },

  modals: {
    fiscalDeadline: { title: () => "Nuova scadenza fiscale", body: renderFiscalDeadlineForm },
    reconciliation: {
      title: () => "Ripartizione avanzata",
      body: renderReconciliationForm,
      layout: "wide",
      open: openReconciliation,
    },
  },

  details: { "studio-deadline": renderDeadline, "studio-review": renderReview, "radar-impact": renderImpact },

  forms: {
    "fiscal-deadline": { submit: submitFiscalDeadline },
    "studio-reconciliation-batch": { submit: submitReconciliationBatch },
  },

  actions: {
    "studio-deadline-status": ({ id, status }) => changeDeadlineStatus(id, status),
    "studio-confirm-f24": ({ id }) => confirmF24(id),
    "studio-confirm-reconciliation": ({ id }) => confirmReconciliation(id),
    "studio-add-share": (_, button) => addShare(button),
    "studio-radar-status": ({ id, status }) => answerImpact(id, status),
  },

  controls: {
    "data-studio-tax-list": { click: openTaxList },
    "data-studio-tax-choice": { change: openTaxList },
    "data-studio-client": {
      click: async (companyId) => {
        if (await mayLeaveView()) await selectStudioClient(companyId);
      },
    },
    "data-studio-tab": { click: openStudioTab },
    "data-studio-global-company": { change: chooseClient },
    "data-studio-all-clients": {
      click: async () => {
        if (await mayLeaveView()) await clearStudioClient();
      },
    },
    "data-studio-open-view": {
      click: async (view, { dataset }) => {
        if (await mayLeaveView()) await openViewForClient(view, dataset);
      },
    },
  },

  places: {
    clientSelector: renderStudioClientSelector,
    clientRequired: renderStudioClientRequired,
    professionalCases: pressingCases,
  },
};
