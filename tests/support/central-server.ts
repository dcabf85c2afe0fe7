/*
 * Runs an HTTP server on the loopback address that keeps a snapshot, its revision number and the
 * tokens it has issued in memory. A request is read whole, recorded, and offered to the first
 * handler that a test queued for its route; without an answer from there it goes to the routes
 * open to anybody, then to those that need a token. Writes are guarded by the revision or by
 * record hashes, and each accepted one raises the revision. The server must be opened before its
 * address is of use.
 */
import { createHash, randomUUID } from "node:crypto";
import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import type { SnapshotDelta } from "../../main/storage/snapshot-delta";
import { createSessionUser } from "../../shared/auth";
import type { Snapshot, UserAccount } from "../../shared/contracts";

/** What everybody signs in with. */
export const centralPassword = "Password-di-prova-1";

interface CentralRequest {
  /** Method and path, for example "GET /api/core-gateway/snapshot". */
  route: string;
  token: string | undefined;
  // biome-ignore lint/suspicious/noExplicitAny: a body is whatever the client sent
  body: any;
}

export interface Answer {
  status?: number;
  body?: unknown;
  /** The line is cut in place of an answer. */
  isCut?: boolean;
}

type Handler = (request: CentralRequest) => Answer | Promise<Answer> | undefined;

const gateway = "/api/core-gateway";
export const routes = {
  snapshot: `GET ${gateway}/snapshot`,
  change: `PATCH ${gateway}/snapshot`,
  revision: `GET ${gateway}/revision`,
  password: `POST ${gateway}/auth/change-password`,
  logout: `POST ${gateway}/auth/logout`,
  legal: `POST ${gateway}/auth/legal-acceptance`,
  olderLegal: "POST /api/auth/legal-acceptance",
  chat: `POST ${gateway}/ai/chat`,
};

/**
 * The other end of the central store: keeps an archive, knows its users by their tokens, and takes a change only when
 * the hash of everything that it replaces fits. New records go to the end.
 */
export class CentralServer {
  revision = 1;
  /**
   * Filled before an answer is chosen, so refused and cut requests count too.
   */
  readonly requests: CentralRequest[] = [];
  private readonly userIds = new Map<string, string>();
  private readonly packageIds = new Set<string>();
  private readonly orders = new Map<string, Handler[]>();
  private readonly server = createServer(async (incoming, response) => {
    const request = await received(incoming);
    this.requests.push(request);
    // Taking a handler from the queue uses it up, even when it returns nothing and the request
    // falls through to the usual answer.
    const {
      status = 200,
      body,
      isCut,
    } = (await this.orders.get(request.route)?.shift()?.(request)) ?? this.answer(request);
    // No status or header is written, so the client sees a broken connection and not an HTTP
    // error.
    if (isCut) return void incoming.socket.destroy();
    response.writeHead(status, { "content-type": "application/json" });
    // A string goes out as it is, which lets an answer carry HTML or broken JSON; without a body
    // the response is empty.
    response.end(typeof body === "string" ? body : JSON.stringify(body));
  });

  private readonly forAnybody: Record<string, (request: CentralRequest) => Answer> = {
    [`GET ${gateway}/health`]: () => ({ body: { ok: true } }),
    [`POST ${gateway}/auth/login`]: ({ body }) => this.signIn(body),
    [`POST ${gateway}/support/prelogin`]: ({ body }) => ({ body: { code: "SUP-1", message: body.message } }),
  };

  private readonly forUsers: Record<string, (user: UserAccount, request: CentralRequest) => Answer> = {
    [routes.snapshot]: (user) => ({
      body: { snapshot: this.snapshot, session: this.session(user), revision: this.revision },
    }),
    [routes.revision]: () => ({ body: { revision: this.revision } }),
    [routes.change]: (_, { body }) => this.take(body),
    [`PUT ${gateway}/snapshot`]: (_, { body }) => this.replace(body),
    // Only the token that made the request is dropped; other sessions of the same user stay signed
    // in.
    [routes.password]: (user, { token }) => {
      this.userIds.delete(token ?? "");
      return { body: this.credentials(user) };
    },
    [routes.legal]: (user, { body }) => this.acceptLegal(user, body),
    [routes.olderLegal]: (user, { body }) => this.acceptLegal(user, body),
    [routes.logout]: (_, { token }) => {
      this.userIds.delete(token ?? "");
      return {};
    },
    [routes.chat]: () => ({ body: { content: "Risposta", model: "kelvo" } }),
    [`GET ${gateway}/ai/health`]: () => ({ body: { ok: true, model: "kelvo", message: "Pronto" } }),
    [`POST ${gateway}/ai/memory/reset`]: () => ({}),
  };

  private constructor(public snapshot: Snapshot) {}

  static async start(snapshot: Snapshot): Promise<CentralServer> {
    // The copy keeps changes made here out of the caller's snapshot.
    const central = new CentralServer(structuredClone(snapshot));
    await central.open();
    return central;
  }

  /**
   * Zero lets the system pick a free port at the first opening; the number is then kept, so that a
   * later opening listens on it again.
   */
  private port = 0;

  /** Once closed, it comes back with all that it had, at the same address. */
  async open(): Promise<void> {
    await new Promise<void>((resolve) => this.server.listen(this.port, "127.0.0.1", resolve));
    this.port = (this.server.address() as AddressInfo).port;
  }

  get baseUrl(): string {
    return `http://127.0.0.1:${this.port}`;
  }

  /** How often each of these was asked for, in this order. */
  count(...names: string[]): number[] {
    return names.map((name) => this.requests.filter(({ route }) => route === name).length);
  }

  /** Handles the next request of a route another way; without an answer it is then served as always. */
  next(route: string, handler: Handler): void {
    // Handlers for one route queue up: two calls serve the next two requests, in the order of the
    // calls.
    this.orders.set(route, [...(this.orders.get(route) ?? []), handler]);
  }

  /** A change made at another workstation. */
  edit(change: (snapshot: Snapshot) => void): void {
    change(this.snapshot);
    this.revision += 1;
  }

  /** Nobody is signed in any more. */
  endSessions(): void {
    this.userIds.clear();
  }

  async close(): Promise<void> {
    // The callback of close waits for open connections to end, so they are dropped first.
    this.server.closeAllConnections();
    await new Promise((resolve) => this.server.close(resolve));
  }

  answer(request: CentralRequest): Answer {
    const anybody = this.forAnybody[request.route];
    if (anybody) return anybody(request);
    // The user is looked up afresh for each request, so deactivating an account shuts out its
    // tokens at once. As this comes before the route is looked up, an unknown route gives 401
    // without a valid token and 404 with one.
    const user = this.snapshot.users.find(({ id, active }) => active && id === this.userIds.get(request.token ?? ""));
    if (!user) return { status: 401, body: { error: "Token scaduto." } };
    return this.forUsers[request.route]?.(user, request) ?? { status: 404, body: "<html>Not found</html>" };
  }

  private signIn({ email, password }: { email: string; password: string }): Answer {
    const user = this.snapshot.users.find((account) => account.email === email && account.active);
    if (!user || password !== centralPassword) return { status: 401, body: { error: "Credenziali non valide." } };
    return { body: this.credentials(user) };
  }

  /**
   * Adds a token and leaves the user's earlier ones valid; a caller that wants one gone deletes it
   * first.
   */
  private credentials(user: UserAccount) {
    const token = randomUUID();
    this.userIds.set(token, user.id);
    return { token, session: this.session(user) };
  }

  /** Without its empty lists, as a server may send it. */
  private session(user: UserAccount) {
    // The session's own token is left out, because the credentials carry the issued one beside the
    // session.
    const { token: _, ...session } = createSessionUser(this.snapshot, user);
    return Object.fromEntries(Object.entries(session).filter(([, value]) => !Array.isArray(value) || value.length > 0));
  }

  /**
   * The user comes from the stored snapshot, so the assignment changes the archive itself.
   */
  private acceptLegal(user: UserAccount, { acceptances }: { acceptances: UserAccount["legalAcceptances"] }): Answer {
    user.legalAcceptances = acceptances;
    this.revision += 1;
    return { body: this.credentials(user) };
  }

  /**
   * Compares one number for the whole archive: at revision 4, a snapshot sent with 4 is stored as
   * revision 5, and one sent with 3 gets a 409.
   */
  private replace({ snapshot, revision }: { snapshot: Snapshot; revision: number }): Answer {
    if (revision !== this.revision) return conflict("archivio");
    this.snapshot = snapshot;
    this.revision += 1;
    return { body: { revision: this.revision } };
  }

  /** Takes a change package whole, or refuses it. One that comes again is only confirmed. */
  private take({ packageId, records, settings }: SnapshotDelta): Answer {
    // Must come before the hashes are compared: the first delivery already changed the records, so
    // their earlier hashes would no longer fit and a repeat would look like a conflict.
    if (this.packageIds.has(packageId)) return { body: { revision: this.revision, duplicate: true } };
    // All changes go into a copy, so a conflict at a later record leaves the stored snapshot as it
    // was.
    const next: Record<string, unknown> = structuredClone(this.snapshot) as object as Record<string, unknown>;
    for (const { collection, id, beforeHash, value } of records) {
      const rows = next[collection] as Row[];
      const position = rows.findIndex((row, index) => identity(collection, row, index) === id);
      const stored = rows[position];
      // A record that isn't there counts as null, so a new one must come with a null hash; an
      // existing one must match the hash of its present content.
      if ((stored ? centralHash(collection, stored) : null) !== beforeHash) return conflict(`${collection}/${id}`);
      // With three rows, a record found at position 1 is replaced there, and an unknown one is
      // inserted at 3, the end.
      if (value) rows.splice(stored ? position : rows.length, stored ? 1 : 0, value as Row);
      else rows.splice(position, 1);
    }
    for (const { setting, beforeHash, value } of settings) {
      // Unlike a record, an absent setting is not null here: it has a hash of its own, that of the
      // text "undefined".
      if (centralHash(setting, next[setting] as Row | undefined) !== beforeHash) return conflict(setting);
      next[setting] = value;
    }
    // Noted only once everything fitted, so a refused package can be sent again under the same id.
    this.packageIds.add(packageId);
    this.snapshot = next as object as Snapshot;
    this.revision += 1;
    return { body: { revision: this.revision } };
  }
}

type Row = Record<string, unknown>;

async function received(incoming: IncomingMessage): Promise<CentralRequest> {
  const body = await text(incoming);
  return {
    route: `${incoming.method} ${incoming.url}`,
    token: incoming.headers.authorization?.replace(/^Bearer /, ""),
    body: body === "" ? undefined : JSON.parse(body),
  };
}

function conflict(place: string): Answer {
  return { status: 409, body: { error: `Conflitto su ${place}: versione piu recente sul server.` } };
}

/**
 * Monthly rows are known by company, year and month, such as "global:2026:3" without a company.
 * Rows lacking an id go by position, which shifts when an earlier record of the same package
 * removes a row before them.
 */
function identity(collection: string, row: Row, position: number): unknown {
  if (collection === "managementSeries") return `${row["companyId"] ?? "global"}:${row["year"]}:${row["month"]}`;
  return row["id"] ?? `${collection}-${position}`;
}

/** Written apart from the client's, so that a fault in one shows. */
export function centralHash(key: string, value: Row | undefined): string {
  // A shallow copy is enough to keep the stored row intact, since only top-level fields are
  // blanked or deleted. Leaving the passwords out means that a difference in them alone makes no
  // conflict.
  const shown = value && { ...value };
  if (shown && key === "users") shown["passwordHash"] = "";
  if (shown && key === "pecMailboxSettings") delete shown["password"];
  // Keys are sorted at every depth, so {b:1,a:2} and {a:2,b:1} hash alike; arrays keep their
  // order, which therefore counts.
  const sorted = JSON.stringify(shown, (_, part) =>
    typeof part === "object" && part !== null && !Array.isArray(part)
      ? Object.fromEntries(Object.entries(part).sort(([one], [other]) => (one < other ? -1 : 1)))
      : part,
  );
  return createHash("sha256")
    .update(sorted ?? "undefined")
    .digest("hex");
}
