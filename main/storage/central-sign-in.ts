import { randomUUID } from "node:crypto";
import { setTimeout as pause } from "node:timers/promises";
import type { Snapshot } from "../../shared/contracts";
import {
  type ApiConfig,
  type ApiRequest,
  confirming,
  isRefusal,
  isTimeout,
  isUnanswered,
  requestApi,
} from "./api-client";
import { applyChange } from "./changes";
import type { CentralSession } from "./data-store";
import {
  addsAlike,
  type ChangeAnswer,
  confirmDocument,
  type Fate,
  fateOfChange,
  type HeldDocument,
  holdsLasting,
  keepReceived,
  receiveDocument,
  type SnapshotAnswer,
  undoesOthers,
} from "./held-document";
import { sequence } from "./sequence";
import { createSnapshotDelta, type SnapshotDelta, snapshotDeltaSize, withFoundations } from "./snapshot-delta";

export const snapshotPath = "/api/core-gateway/snapshot";

/** The second is that of older servers. */
const legalAcceptancePaths = ["/api/core-gateway/auth/legal-acceptance", "/api/auth/legal-acceptance"];
const refreshIntervalMs = 2000;
/** The server gives its document only whole. A long one comes so much more seldom, or nobody could work beside it. */
const pausePerFetch = 3;
const attemptsPerChange = 3;

/** A line that was cut is often there again after a moment, and a server may still be storing what it got before. */
const pausesBetweenLooks = [0, 500, 1500];
const timeoutOfLookMs = 3000;

/** What the server gives to whoever proves who he is. */
export interface Credentials {
  token: string;
  session: CentralSession;
}

/**
 * One sign-in at the central server, with the document that its user works on. The next user gets another one, so an
 * answer that comes too late changes nothing that he sees.
 */
export class CentralSignIn {
  private held: HeldDocument | undefined;
  private loading: Promise<HeldDocument> | undefined;
  private refreshing: Promise<void> | undefined;
  /** How long the document was on its way the last time. */
  private fetchMs = 0;
  /** Whatever replaces the document or the credentials waits for its turn, so that none undoes the other. */
  private readonly inTurn = sequence();
  /** Changes that may still be on their way to the server, and whose they are. He may have to sign in again meanwhile. */
  private doubtful: { delta: SnapshotDelta; userId: string }[];

  /** Without credentials, before a sign-in and after its end, everything that needs the server is refused. */
  constructor(
    private readonly config: ApiConfig,
    private credentials?: Credentials,
    former?: CentralSignIn,
  ) {
    this.doubtful = former?.doubtful ?? [];
  }

  get isOpen(): boolean {
    return this.credentials !== undefined;
  }

  get revision(): number | undefined {
    return this.held?.revision;
  }

  get session(): CentralSession {
    if (!this.credentials) throw new Error("Sessione server non inizializzata.");
    return this.credentials.session;
  }

  private get token(): string {
    if (!this.credentials) throw new Error("Accedi per caricare i dati Telvara dal server.");
    return this.credentials.token;
  }

  async request<Answer extends object>(request: ApiRequest): Promise<Answer> {
    const { token } = this;
    try {
      return await requestApi<Answer>(this.config, { ...request, token });
    } catch (error) {
      if (isRefusal(error, 401) && token === this.credentials?.token) this.forget();
      throw error;
    }
  }

  async load(): Promise<Snapshot> {
    if (this.held) return this.held.snapshot;
    this.loading ??= this.inTurn(() => this.document()).finally(() => {
      this.loading = undefined;
    });
    return (await this.loading).snapshot;
  }

  /** Brings session and document up to date. Whoever asks while that is under way shares it. */
  async refresh(force: boolean): Promise<CentralSession> {
    const { session, held } = this;
    const interval = Math.max(refreshIntervalMs, pausePerFetch * this.fetchMs);
    const isRecent = held && performance.now() - held.confirmedAt < interval;
    if (isRecent && !force) return session;
    this.refreshing ??= this.inTurn(() => this.fetchNews()).finally(() => {
      this.refreshing = undefined;
    });
    await this.refreshing;
    return this.session;
  }

  /** Runs a change on the document and sends what it did. */
  change<Result>(change: (draft: Snapshot) => Result): Promise<Result> {
    return this.inTurn(() => this.sendChange(change, attemptsPerChange));
  }

  /** Sends the whole document. What the server has after that is loaded again. */
  upload(): Promise<void> {
    return this.inTurn(async () => {
      if (!this.held) throw new Error("Data store not loaded");
      const { snapshot, revision } = this.held;
      const sentAt = new Date().toISOString();
      const body = { packageId: randomUUID(), schemaVersion: "1.0", sentAt, snapshot, revision };
      try {
        await this.request({ method: "PUT", path: snapshotPath, body });
      } finally {
        this.held = undefined;
      }
    });
  }

  async changePassword(currentPassword: string, newPassword: string): Promise<CentralSession> {
    const body = { currentPassword, newPassword };
    await this.inTurn(async () => {
      this.credentials = confirming(
        await this.request<Credentials>({ method: "POST", path: "/api/core-gateway/auth/change-password", body }),
      );
      this.held = undefined;
    });
    await this.load();
    return this.session;
  }

  /** The document stays as it is: once the server has recorded the acceptance, nothing may turn it into a failure. */
  async acceptLegalDocuments(acceptance: object): Promise<CentralSession> {
    return this.inTurn(async () => {
      for (const path of legalAcceptancePaths) {
        try {
          this.credentials = confirming(await this.insist<Credentials>({ method: "POST", path, body: acceptance }));
          return this.session;
        } catch (error) {
          if (!isRefusal(error, 404)) throw error;
        }
      }
      throw new Error(
        "Il server Telvara deve essere aggiornato per registrare privacy e condizioni. Nessuna selezione e stata " +
          "persa: aggiorna l'API e premi nuovamente Salva e continua.",
      );
    });
  }

  /** Ends the sign-in at once, here and then at the server. */
  async close(): Promise<void> {
    if (!this.credentials) return;
    const { token } = this;
    this.forget();
    await requestApi(this.config, { method: "POST", path: "/api/core-gateway/auth/logout", body: {}, token });
  }

  private forget(): void {
    this.credentials = undefined;
    this.held = undefined;
  }

  /** A document that arrives after the end of the sign-in is nobody's. */
  private hold<Document extends HeldDocument | undefined>(document: Document): Document {
    if (this.credentials) this.held = document;
    return document;
  }

  private async document(): Promise<HeldDocument> {
    return this.held ?? this.fetchDocument();
  }

  private async fetchDocument(): Promise<HeldDocument> {
    const askedAt = performance.now();
    const keep = keepReceived(this.held);
    const answer = await this.request<SnapshotAnswer>({ method: "GET", path: snapshotPath, keep });
    this.fetchMs = performance.now() - askedAt;
    if (this.credentials && answer.session) this.credentials.session = answer.session;
    return this.hold(receiveDocument(answer, this.held));
  }

  private async fetchRevision(timeoutMs?: number): Promise<unknown> {
    const path = "/api/core-gateway/revision";
    const { revision } = await this.request<{ revision?: unknown }>({ method: "GET", path, timeoutMs });
    return revision;
  }

  /** The revision moves with every change, also with one of somebody's rights. */
  private async fetchNews(): Promise<void> {
    const { held } = this;
    if (held?.revision === undefined) {
      await this.fetchDocument();
      return;
    }
    if ((await this.fetchRevision()) === held.revision) this.hold({ ...held, confirmedAt: performance.now() });
    else await this.fetchDocument();
  }

  private async sendChange<Result>(
    change: (draft: Snapshot) => Result,
    attempts: number,
    refused?: { error: unknown; before: HeldDocument },
  ): Promise<Result> {
    const held = await this.document();
    const { next, result, restsOn } = applyChange(held.snapshot, change);
    const delta = createSnapshotDelta(held.snapshot, next, held.revision ?? 0, randomUUID());
    if (snapshotDeltaSize(delta) === 0) return result;
    if (refused && undoesOthers(delta, refused.before, held)) throw refused.error;
    const repeated = this.doubtfulBefore(delta);
    if (repeated.some((former) => fateOfChange(former.delta, held) === "stored")) {
      this.settle(repeated);
      throw new Error(
        "La modifica di cui il server non aveva dato conferma risulta salvata: non ripeterla. Se questa e un'altra, salva di nuovo.",
      );
    }
    try {
      const body = withFoundations(delta, held.snapshot, restsOn);
      const answer = confirming(await this.request<ChangeAnswer>({ method: "PATCH", path: snapshotPath, body }));
      this.hold(confirmDocument(held, next, answer));
      this.settle(repeated);
      return result;
    } catch (error) {
      // Nobody knows what the server has made of it: the next look at its revision tells whether there is anything new.
      this.hold({ ...held, confirmedAt: Number.NEGATIVE_INFINITY });
      if (isUnanswered(error)) {
        await this.findStored(delta, held, error);
        return result;
      }
      if (!isRefusal(error, 409)) throw error;
      const newer = await this.fetchDocument();
      if (fateOfChange(delta, newer) === "stored") return result;
      if (attempts === 1) throw error;
      return this.sendChange(change, attempts - 1, { error, before: refused?.before ?? held });
    }
  }

  /**
   * Looks whether the server has stored a change to which no answer came, and fails unless it has. It is not sent again:
   * whoever made it decides that, once he knows.
   */
  private async findStored(delta: SnapshotDelta, held: HeldDocument, failure: unknown): Promise<void> {
    if (!holdsLasting(delta)) throw failure;
    const doubt = { delta, userId: this.session.id };
    this.doubtful.push(doubt);
    let isMissing = false;
    for (const waitMs of pausesBetweenLooks) {
      await pause(waitMs);
      const fate = await this.fateOf(delta, held).catch(() => "unclear");
      if (fate === "stored") return this.settle([doubt]);
      isMissing = fate === "missing";
    }
    if (isMissing && !isTimeout(failure)) throw failure;
    throw new Error(
      "Il server non ha confermato il salvataggio: la modifica potrebbe essere gia registrata. Controlla prima di ripeterla.",
      { cause: failure },
    );
  }

  private async fateOf(delta: SnapshotDelta, { revision: known }: HeldDocument): Promise<Fate> {
    const revision = await this.fetchRevision(timeoutOfLookMs);
    if (known !== undefined && revision === known) return "missing";
    return fateOfChange(delta, await this.fetchDocument());
  }

  /**
   * The changes that this one seems to repeat because its user was told that they may be missing. What has arrived after
   * all must not be made a second time.
   */
  private doubtfulBefore(delta: SnapshotDelta) {
    const { id } = this.session;
    return this.doubtful.filter((former) => former.userId === id && addsAlike(delta, former.delta));
  }

  private settle(known: { delta: SnapshotDelta }[]): void {
    this.doubtful = this.doubtful.filter((doubt) => !known.includes(doubt));
  }

  /** A conflict here is only a bad moment: the server was storing something else. */
  private async insist<Answer extends object>(request: ApiRequest): Promise<Answer> {
    for (const waitMs of [150, 300]) {
      try {
        return await this.request(request);
      } catch (error) {
        if (!isRefusal(error, 409)) throw error;
        await pause(waitMs);
      }
    }
    return this.request(request);
  }
}
