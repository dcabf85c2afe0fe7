/*
 * Joins a page client directly to the main process's request handler, without a window, and signs
 * in the given user. The session is registered beforehand in the map that the handler reads, and
 * the login is answered with that registration.
 */
import type { Desktop } from "../main/desktop";
import { requestHandler } from "../main/ipc";
import { registerSession, type Sessions } from "../main/ipc/sessions";
import { AppServices } from "../main/services/app-services";
import type { DataStore } from "../main/storage/data-store";
import { createSessionUser } from "../shared/auth";
import type { Snapshot } from "../shared/contracts";
import { pageOver } from "../tests/support/page-client";

/** The page's own way to the data, as a user of the archive has it once he is signed in. */
export async function signedInPage(store: DataStore, { roles, users }: Snapshot, userId: string) {
  const session = createSessionUser({ roles }, users.find(({ id }) => id === userId)!);
  const sessions: Sessions = new Map();
  const registered = registerSession(sessions, session);
  // The desktop is an empty object, so only requests that never call on it can be answered here.
  const handle = requestHandler({ services: new AppServices(store, {} as Desktop), sessions });
  const page = pageOver(async (channel, envelope) =>
    envelope.name === "auth.login" ? registered : handle(channel, envelope),
  );
  // Has to come before the first query; the handler never sees it, so no password is compared.
  await page.telvara.command("auth.login", { email: session.email, password: "" });
  return { ...page, session };
}
