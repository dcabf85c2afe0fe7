import type { SecurityEvent, Snapshot } from "../../shared/contracts";

/** What a caller gives of a security event; the store adds its identity and time. */
export type NewSecurityEvent = Omit<SecurityEvent, "id" | "occurredAt"> & Partial<SecurityEvent>;

/** Holds the one document of an installation. Whoever reads gets the document of that moment; it never changes. */
export interface DataStore {
  load(): Promise<Snapshot>;
  save(): Promise<void>;
  /**
   * Runs a change on a draft of the document and answers with what it returns, once the change is stored. The function
   * is synchronous, may run again after a conflict and touches nothing but its draft; when it throws, nothing changes.
   */
  mutate<Result>(change: (draft: Snapshot) => Result): Promise<Result>;
  appendSecurityEvent(event: NewSecurityEvent): Promise<void>;
  /** The folder that holds `exports` and `backups`. */
  getBaseDir(): string;
  getStorageLabel(): string;
  /** The encrypted text of the current document, as a backup keeps it. */
  exportBackupContent(): Promise<string>;
}
