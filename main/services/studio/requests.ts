import type { AreaRequests } from "../requests";
import { computeStudioAging } from "./aging";
import { computeFiscalDeadlines, updateFiscalDeadlineStatus, upsertFiscalDeadline } from "./deadlines";
import {
  listStudioDocumentRequests,
  updateStudioDocumentRequestStatus,
  upsertStudioDocumentRequest,
} from "./document-requests";
import { computeF24OperationalItems } from "./f24";
import { confirmStudioF24Payment } from "./f24-payments";
import { listProfessionalNotes, upsertProfessionalNote } from "./notes";
import { acknowledgeNormativeRadar, computeNormativeRadarForScope } from "./radar";
import { computeStudioBankReconciliation } from "./reconciliation";
import { confirmStudioReconciliation, confirmStudioReconciliationBatch } from "./settlements";
import { computeStudioTeamWorkload } from "./workload";
import { recordStudioAudit } from "./workspace-audit";

export const studioRequests = {
  queries: {
    "studio.deadlines": computeFiscalDeadlines,
    "studio.notes": listProfessionalNotes,
    "studio.documentRequests": listStudioDocumentRequests,
    "studio.normativeRadar": computeNormativeRadarForScope,
    "studio.aging": computeStudioAging,
    "studio.bankReconciliation": computeStudioBankReconciliation,
    "studio.f24Workflows": computeF24OperationalItems,
    "studio.teamWorkload": computeStudioTeamWorkload,
  },
  changes: {
    "studio.recordAudit": recordStudioAudit,
    "studio.upsertNote": upsertProfessionalNote,
    "studio.upsertDeadline": upsertFiscalDeadline,
    "studio.updateDeadlineStatus": updateFiscalDeadlineStatus,
    "studio.upsertDocumentRequest": upsertStudioDocumentRequest,
    "studio.updateDocumentRequestStatus": updateStudioDocumentRequestStatus,
    "studio.acknowledgeNormativeRadar": acknowledgeNormativeRadar,
    "studio.confirmF24Payment": confirmStudioF24Payment,
    "studio.confirmReconciliation": confirmStudioReconciliation,
    "studio.confirmReconciliationBatch": confirmStudioReconciliationBatch,
  },
} satisfies AreaRequests;
