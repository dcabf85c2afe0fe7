/*
 * Implements the store on top of a server API. Work that belongs to a session is handed to the
 * current CentralSignIn, which loads, changes and uploads the document; the health check, the
 * login and the support request before login go straight to requestApi. Login and logout each put
 * a new CentralSignIn in place of the old one, so the methods read the field at every call instead
 * of keeping a reference.
 */
import { join } from "node:path";
import type {
  AcceptedDocument,
  PreloginSupportPayload,
  PreloginSupportReceipt,
  Snapshot,
} from "../../shared/contracts";
import type { UserEncryption } from "../desktop";
import { type ApiConfig, confirming, requestApi } from "./api-client";
import { CentralSignIn, type Credentials, snapshotPath } from "./central-sign-in";
import { withSecurityEvent } from "./changes";
import type { CentralSession, CentralStore, KelvoRequest, NewSecurityEvent } from "./data-store";
import { serializeBackup } from "./snapshot-file";

export function apiStorageBaseDir(userDataDir: string): string {
  return join(userDataDir, "api-cache");
}

/** Keeps the document on the central server; here it is only held in memory, for the signed-in user. */
export class RemoteSnapshotDataStore implements CentralStore {
  private signIn: CentralSignIn;

  constructor(
    private readonly config: ApiConfig,
    private readonly baseDir: string,
    private readonly encryption: UserEncryption,
  ) {
    // Without credentials at first, so that the methods which delegate have an object to call
    // before anyone logs in.
    this.signIn = new CentralSignIn(config);
  }

  async checkHealth(): Promise<void> {
    await requestApi(this.config, { method: "GET", path: "/api/core-gateway/health" });
  }

  async authenticate(email: string, password: string): Promise<CentralSession> {
    const path = "/api/core-gateway/auth/login";
    const body = { email, password };
    const credentials = confirming(await requestApi<Credentials>(this.config, { method: "POST", path, body }));
    // Reached only once the login request has succeeded: when that fails, the previous sign-in
    // stays in place.
    const signIn = new CentralSignIn(this.config, credentials, this.signIn);
    // Set before the document loads, so a failing load rejects this call but leaves the new
    // sign-in as the current one.
    this.signIn = signIn;
    await signIn.load();
    return signIn.session;
  }

  changePassword(currentPassword: string, newPassword: string): Promise<CentralSession> {
    return this.signIn.changePassword(currentPassword, newPassword);
  }

  acceptLegalDocuments(
    acceptances: AcceptedDocument[],
    telemetryEnabled: boolean,
    appVersion: string,
  ): Promise<CentralSession> {
    return this.signIn.acceptLegalDocuments({ acceptances, telemetryEnabled, appVersion });
  }

  async logout(): Promise<void> {
    const ended = this.signIn;
    // Replaced before the old one is closed: calls that arrive while the closing is awaited
    // already meet the signed-out state, even if closing fails.
    this.signIn = new CentralSignIn(this.config, undefined, ended);
    await ended.close();
  }

  isSignedIn(): boolean {
    return this.signIn.isOpen;
  }

  refreshSession(force = false): Promise<CentralSession> {
    return this.signIn.refresh(force);
  }

  load(): Promise<Snapshot> {
    return this.signIn.load();
  }

  save(): Promise<void> {
    return this.signIn.upload();
  }

  mutate<Result>(change: (draft: Snapshot) => Result): Promise<Result> {
    return this.signIn.change(change);
  }

  async appendSecurityEvent(event: NewSecurityEvent): Promise<void> {
    // Goes through mutate like any other change to the document, and so depends on the current
    // sign-in.
    await this.mutate((draft) => withSecurityEvent(draft, event));
  }

  getRevision(): number | undefined {
    return this.signIn.revision;
  }

  getBaseDir(): string {
    return this.baseDir;
  }

  getStorageLabel(): string {
    return this.config.baseUrl + snapshotPath;
  }

  async exportBackupContent(): Promise<Iterable<string>> {
    // Loads first, so that the backup is made from what the sign-in returns at this moment.
    return serializeBackup(await this.load(), this.encryption);
  }

  async createPreloginSupportTicket(request: PreloginSupportPayload): Promise<PreloginSupportReceipt> {
    const path = "/api/core-gateway/support/prelogin";
    // Uses the configuration alone, without the sign-in, because the sender has not logged in yet;
    // it has its own limit of 15 seconds.
    return confirming(await requestApi(this.config, { method: "POST", path, body: request, timeoutMs: 15_000 }));
  }

  completeWithKelvo(request: KelvoRequest): Promise<{ content: string; model?: string }> {
    // The configured timeout is held between 30 and 90 seconds: 10,000 ms becomes 30,000 and
    // 120,000 becomes 90,000.
    return this.signIn.request({
      method: "POST",
      path: "/api/core-gateway/ai/chat",
      body: request,
      timeoutMs: Math.min(Math.max(this.config.timeoutMs, 30_000), 90_000),
    });
  }

  checkKelvoHealth(): Promise<{ ok: boolean; model?: string; message: string }> {
    return this.signIn.request({ method: "GET", path: "/api/core-gateway/ai/health" });
  }

  async resetKelvoMemory(): Promise<void> {
    await this.signIn.request({ method: "POST", path: "/api/core-gateway/ai/memory/reset", body: {} });
  }
}
