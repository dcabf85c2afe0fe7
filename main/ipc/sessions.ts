import { randomUUID } from "node:crypto";
import type { SessionUser } from "../../shared/contracts";
import { type CentralSession, type CentralStore, type DataStore, isCentralStore } from "../storage/data-store";

interface OpenSession {
  user: SessionUser;
  /** The central revision that this user's page was last told of. */
  reportedRevision?: number;
}

/** The signed-in users by the token that the page holds. Nothing outlives the process. */
export type Sessions = Map<string, OpenSession>;

/** The central server may leave empty lists out. */
export const emptyLists = {
  companyIds: [],
  roleIds: [],
  permissionCodes: [],
  enabledModules: [],
  legalAcceptances: [],
};

export function requireSession(sessions: Sessions, token: string | undefined): SessionUser {
  return requireOpenSession(sessions, token).user;
}

export function registerSession(sessions: Sessions, session: CentralSession, reportedRevision?: number): SessionUser {
  const user = complete(session, randomUUID());
  sessions.set(user.token, { user, reportedRevision });
  return user;
}

/** Puts a newer record of the user in place, unless he has signed out in the meantime. */
export function replaceSession(sessions: Sessions, token: string, session: CentralSession): SessionUser {
  const open = requireOpenSession(sessions, token);
  open.user = complete(session, token);
  return open.user;
}

function complete(session: CentralSession, token: string): SessionUser {
  return { ...emptyLists, ...session, token };
}

/** Takes roles, rights and the newest document from the central server. */
export async function refreshRemoteSession(
  sessions: Sessions,
  store: CentralStore,
  token: string,
  force: boolean,
): Promise<SessionUser> {
  return replaceSession(sessions, token, await store.refreshSession(force));
}

/** Whether the central archive has changed since this was last asked for the session. */
export function reportRevision(sessions: Sessions, store: CentralStore, token: string): boolean {
  const open = requireOpenSession(sessions, token);
  const known = open.reportedRevision;
  open.reportedRevision = store.getRevision();
  return open.reportedRevision !== known;
}

/** Whether a token still opens something. A session that the central server has ended is over here, too. */
export function isOpen(sessions: Sessions, store: DataStore, token: string | undefined): boolean {
  if (token === undefined) return true;
  if (isCentralStore(store) && !store.isSignedIn()) sessions.delete(token);
  return sessions.has(token);
}

function requireOpenSession(sessions: Sessions, token: string | undefined): OpenSession {
  const open = token === undefined ? undefined : sessions.get(token);
  if (open) return open;
  throw new Error(
    "Sessione scaduta o accesso non effettuato. Esci e accedi nuovamente: i dati gia salvati non vengono cancellati.",
  );
}
