import { join } from "node:path";
import { messageOf } from "../shared/text";
import { loadApiConfig } from "./api-config";
import type { DesktopShell } from "./desktop";
import { openDesktop } from "./desktop/desktop";
import { registerIpcHandlers } from "./ipc";
import { AppServices } from "./services/app-services";
import { startAreas } from "./services/registry";
import { prepareFirstSignIn } from "./services/users/first-sign-in";
import type { ApiConfig } from "./storage/api-client";
import type { DataStore } from "./storage/data-store";
import { JsonDataStore } from "./storage/json-data-store";
import { apiStorageBaseDir, RemoteSnapshotDataStore } from "./storage/remote-snapshot-store";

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
  if (desktop.isPackaged && !config) {
    throw new StartRefused(
      "Configurazione server mancante",
      "Telvara richiede il server centrale protetto. Reinstalla l'app o contatta l'assistenza.",
    );
  }
  const store = config ? await openCentralStore(desktop, config) : await openLocalStore(desktop);
  const services = new AppServices(store, desktop);
  await desktop.createWindow(registerIpcHandlers(services));
  startAreas(services);
}

async function openLocalStore({ userDataDir, encryption }: DesktopShell): Promise<DataStore> {
  const path = join(userDataDir, "telvara-data.json");
  const store = new JsonDataStore(path, encryption);
  await store.load().catch((cause) => {
    throw new Error(`${messageOf(cause)}\n\nL'archivio ${path} resta com'era.`, { cause });
  });
  await prepareFirstSignIn(store, process.env);
  return store;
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
  await desktop.showErrorBox(error instanceof StartRefused ? error.title : "Telvara non si avvia", messageOf(error));
  desktop.quit(1);
}
