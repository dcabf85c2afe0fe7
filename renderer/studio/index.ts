import type { DocumentRequestStatus } from "../../shared/contracts";
import { sets } from "../records/state";
import type { DossierTab } from "../records/state/studio";
import { mayLeaveView } from "../shell/leaving";
import type { Area } from "../shell/registry";
import {
  completeStudioDeadline,
  completeStudioReview,
  dismissProfessionalCase,
  noteProfessionalCase,
  requestProfessionalCaseDocument,
  validateProfessionalCase,
} from "./case-actions";
import { renderProfessionalCase } from "./cases";
import {
  chooseClient,
  clearStudioClient,
  comeBack,
  openDossier,
  openViewForClient,
  renderStudioClientRequired,
  renderStudioClientSelector,
  selectStudioClient,
} from "./client-choice";
import { renderFiscalDeadlineForm, submitFiscalDeadline } from "./deadline-form";
import { changeDeadlineStatus, renderDeadline } from "./deadlines";
import {
  renderDocumentRequest,
  renderDocumentRequestForm,
  setDocumentRequestStatus,
  submitDocumentRequest,
  submitDocumentRequestUpload,
} from "./document-requests";
import { openDocumentList } from "./documents";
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
import { renderVerificationPackage } from "./verification";

/** What an accounting firm works with. */
export const studio: Area = {
  views: { studio: { body: renderStudioView, open: openStudio, entered: comeBack, place: studioPlace } },

  modals: {
    documentRequest: { title: () => "Richiedi documenti", body: renderDocumentRequestForm },
    fiscalDeadline: { title: () => "Nuova scadenza fiscale", body: renderFiscalDeadlineForm },
    reconciliation: {
      title: () => "Ripartizione avanzata",
      body: renderReconciliationForm,
      layout: "wide",
      open: openReconciliation,
    },
  },

  details: {
    "professional-case": renderProfessionalCase,
    "studio-deadline": renderDeadline,
    "studio-review": renderReview,
    "document-request": renderDocumentRequest,
    "radar-impact": renderImpact,
    "verification-package": renderVerificationPackage,
  },

  forms: {
    "studio-document-request": { submit: submitDocumentRequest },
    "studio-request-upload": { submit: submitDocumentRequestUpload },
    "fiscal-deadline": { submit: submitFiscalDeadline },
    "studio-reconciliation-batch": { submit: submitReconciliationBatch },
  },

  actions: {
    "open-studio-dossier": ({ id }) => openDossier(id),
    "professional-validate": ({ id }) => validateProfessionalCase(id),
    "professional-request-doc": ({ id }) => requestProfessionalCaseDocument(id),
    "professional-dismiss": ({ id }) => dismissProfessionalCase(id),
    "professional-note": ({ id }) => noteProfessionalCase(id),
    "studio-complete-deadline": ({ id }) => completeStudioDeadline(id),
    "studio-complete-review": ({ id }) => completeStudioReview(id),
    "studio-request-status": ({ id, status }) => setDocumentRequestStatus(id, status as DocumentRequestStatus),
    "studio-deadline-status": ({ id, status }) => changeDeadlineStatus(id, status),
    "studio-confirm-f24": ({ id }) => confirmF24(id),
    "studio-confirm-reconciliation": ({ id }) => confirmReconciliation(id),
    "studio-add-share": (_, button) => addShare(button),
    "studio-radar-status": ({ id, status }) => answerImpact(id, status),
  },

  controls: {
    "data-studio-case-filter": { change: sets((filter) => ({ studioCaseFilter: filter === "all" ? "all" : "now" })) },
    "data-studio-document-list": { click: openDocumentList },
    "data-studio-document-choice": { change: openDocumentList },
    "data-studio-dossier-tab": { click: sets((tab) => ({ studioDossierTab: tab as DossierTab })) },
    "data-studio-practice-layout": {
      click: sets((layout) => ({ studioPracticeLayout: layout === "kanban" ? "kanban" : "table" })),
    },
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
