import type { UpdateStatus } from "../../shared/contracts";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { loadAppData } from "../shell/loader";
import type { Area } from "../shell/registry";
import { renderApp } from "../shell/render";
import { renderUpdateInstallOverlay, renderUpdatesView } from "./updates-view";

/** New versions of the application. */
export const updates: Area = {
  views: { updates: { body: renderUpdatesView } },
  actions: { "check-updates": checkUpdates, "install-update": installUpdate },
  overlays: { updateInstalling: renderUpdateInstallOverlay },
};

async function checkUpdates(): Promise<void> {
  appState.updateStatus = await telvara.command("app.checkUpdates");
  appState.view = "updates";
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
    Object.assign(appState, { updateInstalling: false, updateStatus: status, view: "updates" });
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
