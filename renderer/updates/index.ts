import type { UpdateStatus } from "../../shared/contracts";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { loadAppData } from "../shell/loader";
import { showPlace } from "../shell/navigation";
import type { Area } from "../shell/registry";
import { renderApp } from "../shell/render";
import { renderUpdateInstallOverlay, renderUpdatesView } from "./updates-view";

/** New versions of the application. */
export const updates: Area = {
  views: { updates: { body: renderUpdatesView } },
  actions: { "check-updates": checkUpdates, "install-update": installUpdate },
  overlays: { updateInstalling: renderUpdateInstallOverlay },
  started: { pollUpdateStatus: () => setInterval(pollUpdateStatus, 15_000) },
};

async function pollUpdateStatus(): Promise<void> {
  if (!appState.session) return;
  try {
    const status = await telvara.query("app.updateStatus");
    const before = appState.updateStatus;
    if (JSON.stringify(status) === JSON.stringify(before)) return;
    appState.updateStatus = status;
    // Outside its own view only the state shows.
    if (status.state !== before?.state || appState.view === "updates") renderApp();
  } catch {
    // The next tick tries again.
  }
}

/** Shows the view at once: the check may take a while, and its user may be elsewhere when it ends. */
async function checkUpdates(): Promise<void> {
  showPlace("updates");
  renderApp();
  appState.updateStatus = await telvara.command("app.checkUpdates");
  await loadAppData();
}

/** Covers the page until the application closes for its installer; the page comes back when it stays open, and says why. */
async function installUpdate(): Promise<void> {
  let status = appState.updateStatus;
  appState.updateInstalling = true;
  appState.updateStatus = {
    ...(status ?? { currentVersion: "-" }),
    state: "downloaded",
    downloadPercent: 100,
    message: "Installazione aggiornamento in corso.",
  };
  renderApp();
  await pause(250);
  try {
    status = await reasonToStay(await telvara.command("app.installUpdate"));
    throw new Error(status.message);
  } finally {
    Object.assign(appState, { updateInstalling: false, updateStatus: status });
    showPlace("updates");
  }
}

/** The page ends with the application, unless the installer does not start. */
async function reasonToStay(status: UpdateStatus): Promise<UpdateStatus> {
  for (let seconds = 0; status.state === "downloaded"; seconds++) {
    if (seconds === 60) return { ...status, message: "L'installazione non e partita. Riprova." };
    await pause(1000);
    status = await telvara.query("app.updateStatus");
  }
  return status;
}

function pause(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}
