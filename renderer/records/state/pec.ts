import type { Commands } from "../../../shared/contracts";

/**
 * PEC choices and command results in the page's state, each absent until something sets it.
 */
export interface PecState {
  reminderInvoiceId?: string;
  pecCompanyFilterId?: string;
  pecTestResult?: Commands["pec.testConnection"]["result"];
  pecSyncResult?: Commands["pec.syncMessages"]["result"];
}
