/*
 * Ties the names used in the studio's markup to the functions that answer them, gathered in one
 * Area object. A button with data-action="studio-confirm-f24" and a data-id, for instance, ends in
 * confirmF24 with that id, and a data-studio-dossier-tab attribute changes the tab kept in
 * appState. Most entries only pick the needed data attributes and pass them on, while a few small
 * ones set state directly. Handlers that change the client or open a view for one first ask
 * mayLeaveView. The keys have to match the markup letter for letter, since they are plain strings
 * on both sides.
 */
import type { DocumentRequestStatus } from "../../shared/contracts";
import { appState, sets } from "../records/state";
import type { DossierTab } from "../records/state/studio";
import { mayLeaveView } from "../shell/leaving";
import type { Area } from "../shell/registry";
import { renderAnomalies } from "./anomalies";
import { confirmBacklog, submitFollowing } from "./backlog";
import {
  completeStudioDeadline,
  completeStudioReview,
  dismissProfessionalCase,
  noteProfessionalCase,
  requestProfessionalCaseDocument,
  restoreProfessionalCase,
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
import { changeClosureTask } from "./closure-tasks";
import { generateChecklist, reopenClosure, submitClosure } from "./closures";
import { renderFiscalDeadlineForm, submitFiscalDeadline } from "./deadline-form";
import { changeDeadlineStatus, renderDeadline } from "./deadlines";
import {
  judgeDocument,
  renderDocumentRequest,
  renderDocumentRequestForm,
  submitDocumentRequest,
  submitDocumentRequestUpload,
} from "./document-requests";
import { openDocumentList } from "./documents";
import { confirmF24 } from "./f24";
import { renderNote, renderNoteForm, submitStudioNote } from "./notes";
import { pressingCases } from "./perimeter";
import { answerImpact, renderImpact } from "./radar";
import { confirmReconciliation } from "./reconciliation";
import {
  addShare,
  openReconciliation,
  renderReconciliationForm,
  submitReconciliationBatch,
} from "./reconciliation-form";
import { exportMissingReports, exportReport } from "./reports";
import { renderReview } from "./reviews";
import { openStudio, openStudioTab, renderPlatformRole, renderStudioView, studioPlace } from "./studio-view";
import { openTaxList } from "./tax";
import { generateChecklists } from "./vat-closing";
import { renderVerificationPackage } from "./verification";

/** What an accounting firm works with. */
export const studio: Area = {
  views: { studio: { body: renderStudioView, open: openStudio, entered: comeBack, place: studioPlace } },

  modals: {
    documentRequest: { title: () => "Richiedi documenti", body: renderDocumentRequestForm },
    professionalNote: { title: () => "Nuova nota professionale", body: renderNoteForm },
    fiscalDeadline: { title: () => "Nuova scadenza fiscale", body: renderFiscalDeadlineForm },
    reconciliation: {
      // The title is a function like those of the other modals here, but this entry alone also
      // asks for the wide layout and names a function of its own for opening.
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
    "client-anomalies": renderAnomalies,
    "professional-note": renderNote,
    "platform-role": renderPlatformRole,
  },

  forms: {
    "studio-document-request": { submit: submitDocumentRequest },
    "studio-request-upload": { submit: submitDocumentRequestUpload },
    "fiscal-deadline": { submit: submitFiscalDeadline },
    "studio-note": { submit: submitStudioNote },
    "studio-closure": { submit: submitClosure },
    "studio-following": { submit: submitFollowing },
    "studio-reconciliation-batch": { submit: submitReconciliationBatch },
  },

  actions: {
    "open-studio-dossier": ({ id }) => openDossier(id),
    "professional-validate": ({ id }) => validateProfessionalCase(id),
    "professional-request-doc": ({ id }) => requestProfessionalCaseDocument(id),
    "professional-dismiss": ({ id }) => dismissProfessionalCase(id),
    "professional-restore": ({ id }) => restoreProfessionalCase(id),
    "professional-note": ({ id }) => noteProfessionalCase(id),
    "studio-complete-deadline": ({ id }) => completeStudioDeadline(id),
    "studio-confirm-backlog": ({ id }) => confirmBacklog(id),
    "studio-complete-review": ({ id }) => completeStudioReview(id),
    "studio-request-status": ({ id, status, file }) => judgeDocument(id, status as DocumentRequestStatus, file),
    "studio-deadline-status": ({ id, status }) => changeDeadlineStatus(id, status),
    "studio-confirm-f24": ({ id }) => confirmF24(id),
    "studio-confirm-reconciliation": ({ id }) => confirmReconciliation(id),
    "studio-add-share": (_, button) => addShare(button),
    "studio-generate-closure": ({ id, period = "" }) => generateChecklist(id, period),
    "studio-generate-closures": ({ period }) => generateChecklists(period),
    "studio-closure-status": ({ id, status }) => changeClosureTask(id, status),
    "studio-reopen-closure": ({ id, ...data }) => reopenClosure(id, data),
    "studio-export-report": ({ id, period = "" }) => exportReport(id, period),
    "studio-export-reports": ({ period }) => exportMissingReports(period),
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
    "data-closing-period": { change: sets((closingPeriod) => ({ closingPeriod })) },
    "data-studio-tax-list": { click: openTaxList },
    "data-studio-tax-choice": { change: openTaxList },
    "data-studio-client": {
      // The value of the attribute is the company id; a period may come along in data-period on
      // the same element.
      click: async (companyId, { dataset: { period } }) => {
        // Asked before anything is changed, so that a refusal leaves both the closing period and
        // the selected client as they were.
        if (!(await mayLeaveView())) return;
        // Set before the client is selected, so that whatever selectStudioClient draws or loads
        // already finds the new period. An element without data-period, or with an empty one,
        // keeps the current period.
        if (period) appState.closingPeriod = period;
        // Awaited, so the handler's promise settles only after the selection is done and a failure
        // in it reaches the caller.
        await selectStudioClient(companyId);
      },
    },
    "data-studio-tab": { click: openStudioTab },
    "data-studio-global-company": { change: chooseClient },
    "data-studio-all-clients": {
      // Takes no arguments, because the attribute only marks the element and its value has no
      // meaning here.
      click: async () => {
        // The same question as for choosing a client: going back to all clients also leaves what
        // is on screen, so a refusal keeps the current client.
        if (await mayLeaveView()) await clearStudioClient();
      },
    },
    "data-studio-open-view": {
      click: async (view, { dataset }) => {
        // Hands over the whole dataset and not just the company id, because the buttons carry
        // further details of where to land. The receipt button of an F24, for example, has
        // data-company-id and data-complete beside the view "cash", and both arrive here as
        // companyId and complete.
        if (await mayLeaveView()) await openViewForClient(view, dataset);
      },
    },
  },

  places: {
    clientSelector: renderStudioClientSelector,
    clientRequired: renderStudioClientRequired,
    // Wrapped in a function so that the cases are read from appState at each call. Calling
    // pressingCases directly would fix the result at import, when this object is built.
    professionalCases: () => pressingCases(appState.professionalCases),
  },
};
