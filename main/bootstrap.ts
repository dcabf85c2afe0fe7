/*
 * Brings the application up and decides where its data lives. The settings choose the store: the
 * central server's if there is a configuration, otherwise the local archive. Both then take the
 * same path, in which services are built on the store, the window opens, and the background areas
 * start last. Whatever fails on the way ends in the one catch at the bottom, which leaves the
 * message for the closing steps and quits with code 1.
 */
import { join } from "node:path";
import { backupUse, exportUse, howToPutBack } from "../shared/copies";
import { messageOf } from "../shared/text";
import { loadApiConfig } from "./api-config";
import type { DesktopShell } from "./desktop";
import { openDesktop } from "./desktop/desktop";
import { failureReason } from "./failures";
import { registerIpcHandlers } from "./ipc";
import { AppServices } from "./services/app-services";
import { startAreas } from "./services/registry";
import { prepareFirstSignIn } from "./services/users/first-sign-in";
import type { ApiConfig } from "./storage/api-client";
import type { DataStore } from "./storage/data-store";
import { JsonDataStore } from "./storage/json-data-store";
import { apiStorageBaseDir, RemoteSnapshotDataStore } from "./storage/remote-snapshot-store";
import { isSystemError, localArchive } from "./stored-files";

/** A reason not to start that has been made for the user's eyes. */
class StartRefused extends Error {
  constructor(
    readonly title: string,
    message: string,
  ) {
    super(message);
  }
}

async function start(desktop: DesktopShell): Promise<void> {
  const config = await loadApiConfig(desktop.userDataDir, join(desktop.resourcesDir, "default-api-config.json"));
  // There is no configuration either when the server is switched off or has no address, so only an
  // unpackaged run gets as far as the local archive.
  if (desktop.isPackaged && !config) {
    throw new StartRefused(
      "Configurazione server mancante",
      "Telvara richiede il server centrale protetto. Reinstalla l'app o contatta l'assistenza.",
    );
  }
  if (config) await startWith(desktop, await openCentralStore(desktop, config));
  else await startLocally(desktop);
}

/** The archive is read while the user signs in. What the page asks before that waits for it. */
async function startLocally(desktop: DesktopShell): Promise<void> {
  const store = new JsonDataStore(join(desktop.userDataDir, localArchive), desktop.encryption);
  // Registered before the archive is loaded, so that the step is in place even if loading fails.
  desktop.beforeEnd(() => closeArchive(desktop, store));
  await startWith(desktop, store, () => openArchive(desktop, store));
}

async function startWith(desktop: DesktopShell, store: DataStore, open?: () => Promise<void>): Promise<void> {
  const services = new AppServices(store, desktop);
  const answer = registerIpcHandlers(services);
  // The callback uses `opened`, which has its value only after the next statement: it must not be
  // called before `createWindow` has returned.
  const window = desktop.createWindow((channel, envelope) => opened.then(() => answer(channel, envelope)));
  // Without `open` the promise simply follows the window. If `open` fails, the waiting requests
  // fail with it, and so does the start.
  const opened = window.then(open);
  await opened;
  startAreas(services);
}

async function openArchive(desktop: DesktopShell, store: JsonDataStore): Promise<void> {
  await store.load().catch((cause) => {
    // Advice on putting a copy back is given only when the content is at fault: for a system
    // error, the reason alone is shown.
    const help = isSystemError(cause) ? [] : [backupUse, exportUse, howToPutBack];
    const reason = isSystemError(cause) ? failureReason(cause) : messageOf(cause);
    const message = [reason, `L'archivio ${store.getFilePath()} resta com'era.`, ...help].join("\n\n");
    throw new Error(message, { cause });
  });
  // Reached only after a successful load, so no first sign-in is prepared on an archive that
  // couldn't be read.
  await prepareFirstSignIn(store, process.env);
  if (store.putAside) {
    desktop.showErrorBox(
      "Modifiche da controllare",
      `Accanto all'archivio c'erano modifiche che non si leggono o sono di un altro archivio. Controlla gli ultimi dati inseriti: se manca qualcosa, l'assistenza puo cercarlo nel file ${store.putAside}`,
    );
  }
}

async function closeArchive(desktop: DesktopShell, store: JsonDataStore): Promise<void> {
  await store.close().catch(async (error) => {
    // Waiting for the box gives the user time to free space. The second attempt is the last: its
    // failure goes to the caller.
    await desktop.showErrorBox(
      "Le ultime modifiche non sono salvate",
      `${failureReason(error)}\n\nLibera spazio su disco, poi chiudi questo messaggio: Telvara riprova.`,
    );
    await store.close();
  });
}

async function openCentralStore({ userDataDir, encryption }: DesktopShell, config: ApiConfig): Promise<DataStore> {
  const store = new RemoteSnapshotDataStore(config, apiStorageBaseDir(userDataDir), encryption);
  try {
    await store.checkHealth();
    return store;
  } catch (error) {
    console.error("API Telvara non disponibile. Accesso locale bloccato:", error);
    throw new StartRefused(
      "Server Telvara non raggiungibile",
      [
        "L'app e configurata per usare il server centrale.",
        "Per sicurezza l'archivio locale non viene usato: utenti e password vanno verificati dal server.",
        "",
        `Dettaglio: ${messageOf(error)}`,
      ].join("\n"),
    );
  }
}

const desktop = await openDesktop();
try {
  await start(desktop);
  // A fault in the background must not take the window away from somebody who is typing.
  process.on("uncaughtException", (error) => console.error("Errore imprevisto:", error));
} catch (error) {
  const title = error instanceof StartRefused ? error.title : "Telvara non si avvia";
  // The box is left to the end, when the window no longer stands in front of it.
  desktop.beforeEnd(() => desktop.showErrorBox(title, messageOf(error)));
  desktop.quit(1);
}
