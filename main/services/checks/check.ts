import type { AuditIssue, Company, Snapshot } from "../../../shared/contracts";
import { bookCollections } from "../common/figures";

export const checkedCollections = [
  ...bookCollections,
  "balanceReports",
  "studioSettlements",
  "pecMailboxSettings",
  "pecMessages",
  "studioDocumentRequests",
  "studioClosureTasks",
  "studioClientReports",
] as const;

/** The records of one company, with the accounts that they name. */
export type Checked = Pick<Snapshot, (typeof checkedCollections)[number]>;

export type Finding = Omit<AuditIssue, "id" | "companyId" | "companyName" | "domain">;

/** Looks for one kind of mistakes in the records of a company. */
export type Check = (data: Checked, company: Company) => Finding[];
