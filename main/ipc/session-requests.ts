import type { Commands, PreloginSupportPayload, Queries, SessionUser } from "../../shared/contracts";
import { acceptLegalDocuments, changePassword, login } from "../services/administration/sign-in";
import type { AppServices } from "../services/app-services";
import { isCentralStore } from "../storage/data-store";
import { refreshRemoteSession, registerSession, replaceSession, reportRevision, type Sessions } from "./sessions";

/** The service object together with the people who are signed in to it. */
export interface Reception {
  services: AppServices;
  sessions: Sessions;
}

type Payload<Name extends keyof Commands> = NonNullable<Commands[Name]["payload"]>;

/** Commands that need no session. */
export const publicCommands = {
  async "auth.login"({ services: { store }, sessions }: Reception, { email, password }: Payload<"auth.login">) {
    if (!isCentralStore(store)) return registerSession(sessions, await login(store, email, password));
    return registerSession(sessions, await store.authenticate(email, password), store.getRevision());
  },

  async "support.createPreloginTicket"({ services: { store } }: Reception, request: PreloginSupportPayload) {
    if (isCentralStore(store)) return store.createPreloginSupportTicket(request);
    throw new Error("Le richieste di assistenza senza accesso non sono ancora disponibili con l'archivio locale.");
  },
};

/** Commands that change the session itself. */
export const sessionCommands = {
  /** Works without the server too: what it holds of the session ends by itself. */
  async "auth.logout"({ services: { store }, sessions }: Reception, { token }: SessionUser) {
    sessions.delete(token);
    if (isCentralStore(store)) {
      store.logout().catch((error) => console.warn("Uscita non comunicata al server:", error));
    }
    return { ok: true };
  },

  async "auth.changePassword"(
    { services: { store }, sessions }: Reception,
    session: SessionUser,
    { currentPassword, newPassword }: Payload<"auth.changePassword">,
  ) {
    const changed = isCentralStore(store)
      ? await store.changePassword(currentPassword, newPassword)
      : await changePassword(store, session, currentPassword, newPassword);
    return replaceSession(sessions, session.token, changed);
  },

  async "legal.accept"(
    { services: { store, platform }, sessions }: Reception,
    session: SessionUser,
    { acceptances, telemetryEnabled }: Payload<"legal.accept">,
  ) {
    const changed = isCentralStore(store)
      ? await store.acceptLegalDocuments(acceptances, telemetryEnabled, platform.version)
      : await store.mutate((draft) =>
          acceptLegalDocuments(draft, session, acceptances, telemetryEnabled, platform.version),
        );
    return replaceSession(sessions, session.token, changed);
  },
};

/** Brings the central archive up to date, and says whether the page has to load it again. */
export async function refresh(
  { services: { store }, sessions }: Reception,
  { token }: SessionUser,
  payload: Queries["sync.refresh"]["payload"],
): Promise<Queries["sync.refresh"]["result"]> {
  if (!isCentralStore(store)) return { syncedAt: new Date().toISOString(), changed: false };
  await refreshRemoteSession(sessions, store, token, payload?.force !== false);
  return { syncedAt: new Date().toISOString(), changed: reportRevision(sessions, store, token) };
}
