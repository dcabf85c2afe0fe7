import {
  type CommandName,
  type IpcEnvelope,
  ipcChannels,
  type QueryName,
  type SessionUser,
  sessionEnded,
} from "../../shared/contracts";
import { messageOf } from "../../shared/text";
import type { RequestHandler } from "../desktop";
import { refusalOf } from "../failures";
import type { AppServices } from "../services/app-services";
import { commands, queries, type ServedByAreas } from "../services/registry";
import { type DataStore, isCentralStore, type NewSecurityEvent } from "../storage/data-store";
import { authorize } from "./authorization";
import { fileContent, withoutFiles, withStoredFiles } from "./files";
import { publicCommands, publicQueries, type Reception, refresh, sessionCommands } from "./session-requests";
import { isOpen, refreshRemoteSession, requireSession } from "./sessions";

/** What answers the page's requests with the one service object. Nobody is signed in yet. */
export function registerIpcHandlers(services: AppServices): RequestHandler {
  return requestHandler({ services, sessions: new Map() });
}

export function requestHandler(reception: Reception): RequestHandler {
  return async (channel, envelope) => {
    try {
      return await (channel === ipcChannels.query ? answerQuery : runCommand)(reception, envelope);
    } catch (failure) {
      const refusal = refusalOf(failure);
      if (refusal !== failure) console.error(`${envelope.name}:`, failure);
      if (isOpen(reception.sessions, reception.services.store, envelope.authToken)) throw refusal;
      throw Object.assign(new Error(refusal.message, { cause: failure }), { name: sessionEnded });
    }
  };
}

type ServedHere =
  | "file.content"
  | "sync.refresh"
  | keyof typeof publicQueries
  | keyof typeof publicCommands
  | keyof typeof sessionCommands;
type Nothing<Names extends never> = Names;

/** A request of the contract that nobody serves does not compile: the error names it. */
export type Unserved = Nothing<Exclude<QueryName | CommandName, ServedByAreas | ServedHere>>;

type PublicCommand = (reception: Reception, payload: never) => Promise<unknown>;
type SessionCommand = (reception: Reception, session: SessionUser, payload: never) => Promise<unknown>;

const queriesWithoutSession = new Map<string, (reception: Reception) => Promise<unknown>>(
  Object.entries(publicQueries),
);
const commandsWithoutSession = new Map<string, PublicCommand>(Object.entries(publicCommands));
const commandsAboutSession = new Map<string, SessionCommand>(Object.entries(sessionCommands));

/** The server answers these two by itself; a refresh before them would only be one more thing to fail. */
const withoutRefresh = ["auth.logout", "auth.changePassword"];

async function answerQuery(reception: Reception, { name, payload, authToken }: IpcEnvelope): Promise<unknown> {
  const publicQuery = queriesWithoutSession.get(name);
  if (publicQuery) return publicQuery(reception);

  const session = requireSession(reception.sessions, authToken);
  if (name === "sync.refresh") return refresh(reception, session, typed(payload));
  const { services } = reception;
  if (name === "file.content") return fileContent(services, session, typed(payload));

  const answer = queries.get(name);
  if (!answer) throw new Error(`Query non supportata: ${name}`);
  authorize(session, name as ServedByAreas);
  const snapshot = await services.store.load();
  return withoutFiles(name, answer(snapshot, session, typed(payload), services));
}

/** The local archive may be on a full disk: people can still sign in and read. */
const withoutStorage = ["auth.login", "auth.logout"];

/** A command is answered when what it changed is stored, together with its security event. */
async function runCommand(reception: Reception, envelope: IpcEnvelope): Promise<unknown> {
  const { store } = reception.services;
  const result = await runRecorded(reception, envelope);
  if (!isCentralStore(store) && !withoutStorage.includes(envelope.name)) await store.save();
  return result;
}

/** Every command leaves a security event, only a sign-out that succeeds does not. */
async function runRecorded(reception: Reception, { name, payload, authToken }: IpcEnvelope): Promise<unknown> {
  const { store } = reception.services;
  let session: SessionUser | undefined;
  const record = (status: NewSecurityEvent["status"], message: string) =>
    recordSecurityEvent(store, { action: name, userId: session?.id, companyIds: session?.companyIds, status, message });

  try {
    const publicCommand = commandsWithoutSession.get(name);
    if (!publicCommand) session = requireSession(reception.sessions, authToken);
    if (session && isCentralStore(store) && !withoutRefresh.includes(name)) {
      session = await refreshRemoteSession(reception.sessions, store, session.token, true);
    }
    const result = session
      ? await runForSession(reception, session, name, typed(payload))
      : await publicCommand?.(reception, typed(payload));
    if (name !== "auth.logout") await record("success", "Comando eseguito correttamente.");
    return result;
  } catch (error) {
    await record("failure", messageOf(error));
    throw error;
  }
}

async function runForSession(reception: Reception, session: SessionUser, name: string, payload: never) {
  const aboutItself = commandsAboutSession.get(name);
  if (aboutItself) return aboutItself(reception, session, payload);
  const command = commands.get(name);
  if (!command) throw new Error(`Comando non supportato: ${name}`);
  authorize(session, name as ServedByAreas);
  const { services } = reception;
  const result = await command(services, session, await withStoredFiles(services, session, payload));
  return withoutFiles(name, result);
}

async function recordSecurityEvent(store: DataStore, event: NewSecurityEvent): Promise<void> {
  try {
    await store.appendSecurityEvent(event);
  } catch (error) {
    console.warn("Audit log non salvato:", error);
  }
}

/** The page sends what the contract says, which the compiler has checked there. A missing payload is an empty one. */
function typed(payload: unknown): never {
  return (payload ?? {}) as never;
}
