import type {
  AcceptedDocument,
  PreloginSupportPayload,
  PreloginSupportReceipt,
  SecurityEvent,
  SessionUser,
  Snapshot,
} from "../../shared/contracts";
import type { FileContent } from "../stored-files";

/** What a caller gives of a security event; the store adds its identity and time. */
export type NewSecurityEvent = Omit<SecurityEvent, "id" | "occurredAt"> & Partial<SecurityEvent>;

/** Holds the one document of an installation. Whoever reads gets the document of that moment; it never changes. */
export interface DataStore {
  load(): Promise<Snapshot>;
  /** Stores the document as it is now. A local archive does so by itself, too, but nobody else waits for it. */
  save(): Promise<void>;
  /**
   * Runs a change on a draft of the document and answers with what it returns. The function is synchronous, may run
   * again after a conflict and touches nothing but its draft; when it throws, nothing changes.
   */
  mutate<Result>(change: (draft: Snapshot) => Result): Promise<Result>;
  appendSecurityEvent(event: NewSecurityEvent): Promise<void>;
  /** The folder that holds `exports` and `backups`. */
  getBaseDir(): string;
  getStorageLabel(): string;
  /** The encrypted text of the current document, as a backup keeps it. */
  exportBackupContent(): Promise<FileContent>;
}

/** The signed-in user as the central server knows him. The server's token stays in the store. */
export type CentralSession = Omit<SessionUser, "token">;

/** One question to the central AI service. */
export interface KelvoRequest {
  messages: { role: "system" | "user"; content: string }[];
  temperature: number;
  maxTokens: number;
  /** The service remembers a conversation under this name. */
  conversationScope: string;
}

/** A store whose document lives on the central server, which also signs users in and runs the AI service. */
export interface CentralStore extends DataStore {
  checkHealth(): Promise<void>;
  authenticate(email: string, password: string): Promise<CentralSession>;
  changePassword(currentPassword: string, newPassword: string): Promise<CentralSession>;
  acceptLegalDocuments(
    acceptances: AcceptedDocument[],
    telemetryEnabled: boolean,
    appVersion: string,
  ): Promise<CentralSession>;
  /** Forgets the user at once, also when the server can't be reached. */
  logout(): Promise<void>;
  /** The server may have ended the session of its own accord. */
  isSignedIn(): boolean;
  /** The session as the server has it now, and with it the newest document. Fails when the user has signed out. */
  refreshSession(force?: boolean): Promise<CentralSession>;
  /** The revision of the held document, when one is held and the server numbers them. */
  getRevision(): number | undefined;
  createPreloginSupportTicket(request: PreloginSupportPayload): Promise<PreloginSupportReceipt>;
  completeWithKelvo(request: KelvoRequest): Promise<{ content: string; model?: string }>;
  checkKelvoHealth(): Promise<{ ok: boolean; model?: string; message: string }>;
  resetKelvoMemory(): Promise<void>;
}

export function isCentralStore(store: DataStore): store is CentralStore {
  return "refreshSession" in store;
}
