import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { loadAppData } from "../shell/loader";
import type { Area } from "../shell/registry";
import { renderApp } from "../shell/render";
import { html, type Markup, nothing } from "../ui/html";

/** New versions of the application. */
export const updates: Area = {
  actions: { "check-updates": checkUpdates, "install-update": installUpdate },
  overlays: { updateInstalling: renderUpdateInstallOverlay },
};

async function checkUpdates(): Promise<void> {
  appState.updateStatus = await telvara.command("app.checkUpdates");
  appState.view = "updates";
  await loadAppData();
}

/** Covers the page until the application closes for its installer; the page comes back when there will be none. */
async function installUpdate(): Promise<void> {
  const before = appState.updateStatus;
  appState.updateInstalling = true;
  appState.updateStatus = {
    ...(before ?? { currentVersion: "-" }),
    state: "downloaded",
    downloadPercent: 100,
    message: "Installazione aggiornamento in corso.",
  };
  renderApp();
  await new Promise((resolve) => setTimeout(resolve, 250));
  try {
    appState.updateStatus = await telvara.command("app.installUpdate");
  } catch (failure) {
    Object.assign(appState, { updateStatus: before, updateInstalling: false });
    throw failure;
  }
  appState.updateInstalling = appState.updateStatus.state === "downloaded";
  appState.view = "updates";
  await loadAppData();
}

function renderUpdateInstallOverlay(): Markup {
  if (!appState.updateInstalling) return nothing;
  return html`
    <div id="update-installing" class="overlay blurred">
      <section
        class="dialog narrow"
        role="alertdialog"
        aria-modal="true"
        aria-labelledby="update-title"
        aria-describedby="update-text"
        tabindex="-1"
      >
        <div class="dialog-body">
          <h2 id="update-title">Preparazione aggiornamento</h2>
          <p id="update-text">
            Telvara ${appState.updateStatus?.availableVersion ?? "disponibile"} e pronto. Sto aprendo l'installer
            dell'aggiornamento.
          </p>
          <label class="progress-bar"><progress value="100" max="100"></progress> 100%</label>
          <small class="muted">
            Tra pochi secondi l'app si chiudera, comparira l'installazione di Windows e poi Telvara si riaprira aggiornato.
            Non spegnere il computer.
          </small>
        </div>
      </section>
    </div>`;
}
