/*
 * Gathers the request handlers of the studio area into one table, keyed by request name and split
 * into queries, changes and operations. Nothing runs here: the functions are imported from their
 * modules and entered as references, so their arguments, results and failures remain their own
 * affair. The area also answers "work.today", which does not carry the "studio." prefix of the
 * other names.
 */
import type { AreaRequests } from "../requests";
import { computeStudioAging } from "./aging";
import { confirmStudioReconciliation, confirmStudioReconciliationBatch } from "./bank-matches";
import { listProfessionalCases } from "./cases";
import { exportStudioClientReport, listStudioClientReports } from "./client-report";
import { listStudioClosureSummaries } from "./closure-summary";
import {
  finalizeStudioClosure,
  generateStudioClosureChecklist,
  listStudioClosureTasks,
  reopenStudioClosure,
  updateStudioClosureTaskStatus,
} from "./closures";
import { computeFiscalDeadlines, updateFiscalDeadlineStatus, upsertFiscalDeadline } from "./deadlines";
import {
  listStudioDocumentRequests,
  updateStudioDocumentRequestStatus,
  upsertStudioDocumentRequest,
} from "./document-requests";
import { listClientDossiers } from "./dossiers";
import { computeF24OperationalItems } from "./f24";
import { confirmStudioF24Payment } from "./f24-payments";
import { followSince } from "./following";
import { listProfessionalNotes, upsertProfessionalNote } from "./notes";
import { acknowledgeNormativeRadar, computeNormativeRadarForScope } from "./radar";
import { computeStudioBankReconciliation } from "./reconciliation";
import { computeStudioReviewDocuments } from "./reviews";
import { getWorkQueue } from "./work-queue";
import { computeStudioTeamWorkload } from "./workload";
import { recordStudioAudit } from "./workspace-audit";

/**
 * With satisfies, the table is checked against AreaRequests but keeps its own narrower type, in
 * which each name stays tied to the signature of its function. An annotation with AreaRequests
 * would give the constant that general type instead. The quoted names are the keys a request is
 * found by, so a function can be renamed freely while a changed key also has to change wherever it
 * is asked for. A new handler has to be entered in the group it belongs to; importing it alone
 * does not make it reachable through this table.
 */
export const studioRequests = {
  queries: {
    "work.today": getWorkQueue,
    "studio.deadlines": computeFiscalDeadlines,
    "studio.reviewDocuments": computeStudioReviewDocuments,
    "studio.notes": listProfessionalNotes,
    "studio.documentRequests": listStudioDocumentRequests,
    "studio.closureTasks": listStudioClosureTasks,
    "studio.closureSummaries": listStudioClosureSummaries,
    "studio.normativeRadar": computeNormativeRadarForScope,
    "studio.aging": computeStudioAging,
    "studio.bankReconciliation": computeStudioBankReconciliation,
    "studio.f24Workflows": computeF24OperationalItems,
    "studio.teamWorkload": computeStudioTeamWorkload,
    "studio.clientReports": listStudioClientReports,
    "studio.cases": listProfessionalCases,
    "studio.dossiers": listClientDossiers,
  },
  changes: {
    "studio.recordAudit": recordStudioAudit,
    "studio.upsertNote": upsertProfessionalNote,
    "studio.upsertDeadline": upsertFiscalDeadline,
    "studio.updateDeadlineStatus": updateFiscalDeadlineStatus,
    "studio.followSince": followSince,
    "studio.upsertDocumentRequest": upsertStudioDocumentRequest,
    "studio.updateDocumentRequestStatus": updateStudioDocumentRequestStatus,
    "studio.generateClosureChecklist": generateStudioClosureChecklist,
    "studio.updateClosureTaskStatus": updateStudioClosureTaskStatus,
    "studio.finalizeClosure": finalizeStudioClosure,
    "studio.reopenClosure": reopenStudioClosure,
    "studio.acknowledgeNormativeRadar": acknowledgeNormativeRadar,
    "studio.confirmF24Payment": confirmStudioF24Payment,
    "studio.confirmReconciliation": confirmStudioReconciliation,
    "studio.confirmReconciliationBatch": confirmStudioReconciliationBatch,
  },
  operations: {
    "studio.exportClientReport": exportStudioClientReport,
  },
} satisfies AreaRequests;
