/*
 * Serves the requests that open, change, refresh or end a session, and the few that work without
 * one. Handlers ask `isCentralStore` where the work belongs: at the central server or in the local
 * archive. Signing in creates the token; later requests find the session by it and put a newer
 * user record behind the same token, so the page can keep the one it holds.
 */
import type { CommandName, Commands, Queries, QueryName, SessionUser } from "../../shared/contracts";
import type { AppServices } from "../services/app-services";
import { completeArchive } from "../services/registry";
import { createPreloginSupportTicket } from "../services/support/prelogin";
import { firstPasswordFile } from "../services/users/first-sign-in";
import { acceptLegalDocuments, changePassword, login } from "../services/users/sign-in";
import { isCentralStore } from "../storage/data-store";
import {
  emptyLists,
  refreshRemoteSession,
  registerSession,
  replaceSession,
  reportRevision,
  type Sessions,
} from "./sessions";

/** The service object together with the people who are signed in to it. */
export interface Reception {
  services: AppServices;
  sessions: Sessions;
}

type Payload<Name extends CommandName> = NonNullable<Commands[Name]["payload"]>;
type Answer<Name extends CommandName> = Promise<Commands[Name]["result"]>;

/** Queries that need no session. */
export const publicQueries = {
  "auth.firstPasswordFile": async ({ services: { store } }) =>
    isCentralStore(store) ? undefined : firstPasswordFile(store),
  "auth.hasCentralServer": async ({ services: { store } }) => isCentralStore(store),
} satisfies { [Name in QueryName]?: (reception: Reception) => Promise<Queries[Name]["result"]> };

/** Commands that need no session. */
export const publicCommands = {
  async "auth.login"({ services, sessions }, { email, password }) {
    const { store } = services;
    const user = isCentralStore(store)
      ? await store.authenticate(email, password)
      : await login(store, email, password);
    // Runs before the session is registered: if it fails, no token exists for a half-finished
    // sign-in. `emptyLists` comes first, so lists that the user record has win over the empty
    // ones.
    await completeArchive(services, { ...emptyLists, ...user });
    // The page counts as informed up to this revision: signed in at 7, a refresh that still finds
    // 7 answers `changed: false`, one that finds 8 answers true.
    return registerSession(sessions, user, isCentralStore(store) ? store.getRevision() : undefined);
  },

  async "support.createPreloginTicket"({ services: { store } }, request) {
    if (isCentralStore(store)) return store.createPreloginSupportTicket(request);
    return store.mutate((draft) => createPreloginSupportTicket(draft, request));
  },
} satisfies { [Name in CommandName]?: (reception: Reception, payload: Payload<Name>) => Answer<Name> };

/** Commands that change the session itself. */
export const sessionCommands = {
  /** Works without the server too: what it holds of the session ends by itself. */
  async "auth.logout"({ services: { store }, sessions }, { token }) {
    // Goes first and without waiting for the server, so an unreachable one cannot keep the session
    // open.
    sessions.delete(token);
    if (isCentralStore(store)) {
      store.logout().catch((error) => console.warn("Uscita non comunicata al server:", error));
    }
    return { ok: true };
  },

  async "auth.changePassword"({ services: { store }, sessions }, session, { currentPassword, newPassword }) {
    const changed = isCentralStore(store)
      ? await store.changePassword(currentPassword, newPassword)
      : await changePassword(store, session, currentPassword, newPassword);
    // Looks the token up again after the wait: a sign-out in the meantime makes this throw instead
    // of bringing the session back.
    return replaceSession(sessions, session.token, changed);
  },

  async "legal.accept"({ services: { store, desktop }, sessions }, session, { acceptances, telemetryEnabled }) {
    const { version } = desktop;
    const changed = isCentralStore(store)
      ? await store.acceptLegalDocuments(acceptances, telemetryEnabled, version)
      : await store.mutate((draft) => acceptLegalDocuments(draft, session, acceptances, telemetryEnabled, version));
    return replaceSession(sessions, session.token, changed);
  },
} satisfies {
  [Name in CommandName]?: (reception: Reception, session: SessionUser, payload: Payload<Name>) => Answer<Name>;
};

/** Brings the central archive up to date, and says whether the page has to load it again. */
export async function refresh(
  { services: { store }, sessions }: Reception,
  { token }: SessionUser,
  payload: NonNullable<Queries["sync.refresh"]["payload"]>,
): Promise<Queries["sync.refresh"]["result"]> {
  const syncedAt = new Date().toISOString();
  if (!isCentralStore(store)) return { syncedAt, changed: false };
  // A missing `force` counts as true. The refresh has to come before `reportRevision`, which
  // compares the store's revision of that moment and remembers it for the next call.
  const session = await refreshRemoteSession(sessions, store, token, payload.force !== false);
  return { syncedAt, changed: reportRevision(sessions, store, token), session };
}
