/*
 * Draws the updates page and the blocking notice shown while an update is being installed, both
 * from the shared appState at the time of the call. The functions return markup and change no
 * state; the buttons carry data-action names and start nothing themselves. The page joins the
 * update status, the download bar and the release notes, which are split by their position in
 * releaseNotes into an open part and a folded one.
 */
import type { UpdateStatus } from "../../shared/contracts";
import { formatDateTime } from "../../shared/format";
import { appState } from "../records/state";
import { facts, folded, panel, panelBody, pill, progressBar, renderInfoField, type Tone } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";
import { type ReleaseNote, releaseNotes } from "./release-notes";

/**
 * A Record over the union makes the compiler ask for an entry for every state of UpdateStatus.
 * Each pair is spread into pill(), so the order matters: tone first, text second.
 */
const states: Record<UpdateStatus["state"], [Tone, text: string]> = {
  idle: ["blue", "da controllare"],
  disabled: ["red", "non attivi"],
  checking: ["amber", "controllo in corso"],
  available: ["amber", "disponibile"],
  downloading: ["amber", "in scaricamento"],
  "not-available": ["green", "aggiornata"],
  downloaded: ["green", "pronto da installare"],
  error: ["red", "errore"],
};

/** The releases that stand open; the older ones are folded. */
const recentReleases = 6;

export function renderUpdatesView(): Markup {
  // Before a status is there, the empty object stands in for it: state falls back to idle, the
  // pill reads "da controllare" and the other fields are undefined.
  const { state = "idle", currentVersion, availableVersion, lastCheckedAt, message } = appState.updateStatus ?? {};
  // The install button hangs on this one state; while an update is merely available or still
  // downloading, the page offers the check alone.
  const isReady = state === "downloaded";
  // Both slices use recentReleases as their border, so no release is lost or shown twice. With 8
  // notes, indexes 0 to 5 stand open, 6 and 7 are folded, and the title counts 8 - 6 = 2. The
  // notes must be listed newest first for this split to mean recent and older.
  return html`
    <div class="stack">
      ${panel({
        title: "Aggiornamenti Telvara",
        description:
          "Qui trovi la versione installata, l'eventuale aggiornamento disponibile e le novita introdotte nelle ultime release.",
        tools: pill(...states[state]),
        content: panelBody(html`
          ${facts(html`
            ${renderInfoField("Versione installata", currentVersion)}
            ${renderInfoField("Versione disponibile", availableVersion)}
            ${renderInfoField("Ultimo controllo", lastCheckedAt && formatDateTime(lastCheckedAt))}
            ${renderInfoField("Stato", message)}`)}
          ${renderUpdateProgress()}
          <div class="actions">
            <button type="button" class="button" data-action="check-updates">Controlla aggiornamenti</button>
            ${
              isReady &&
              html`<button type="button" class="button" data-action="install-update">Installa aggiornamento</button>`
            }
          </div>`),
      })}
      ${panel({
        title: "Novita della versione",
        description: "Le migliorie piu importanti dell app, spiegate in modo chiaro e senza dettagli tecnici.",
        tools: pill("blue", `${releaseNotes.length} release`),
        content: panelBody(renderReleaseCards(releaseNotes.slice(0, recentReleases))),
      })}
      ${folded({
        id: "older-releases",
        title: `Consulta le ${releaseNotes.length - recentReleases} versioni precedenti`,
        content: panelBody(renderReleaseCards(releaseNotes.slice(recentReleases))),
      })}
    </div>`;
}

function renderUpdateProgress(): Markup {
  const { downloadPercent } = appState.updateStatus ?? {};
  // Tests for undefined and not for a falsy value, so that a download at 0 percent already shows
  // its bar.
  if (downloadPercent === undefined) return nothing;
  // Rounds, then holds the result within 0 and 100: 41.6 gives 42, 100.7 gives 100 and -2 gives 0.
  const percent = Math.min(100, Math.max(0, Math.round(downloadPercent)));
  return progressBar("Avanzamento aggiornamento", percent);
}

function renderReleaseCards(notes: readonly ReleaseNote[]): Markup {
  return html`
    <ul class="releases">
      ${notes.map(
        ({ version, title, items }) => html`
          <li data-key="${version}">
            <header><strong>${version}</strong> ${title}</header>
            <ul>${items.map((item) => html`<li>${item}</li>`)}</ul>
          </li>`,
      )}
    </ul>`;
}

export function renderUpdateInstallOverlay(): Markup {
  // This flag alone decides whether the overlay is drawn, whatever updateStatus says. The status
  // lends only the version number to the text, and the bar is fixed at 100 instead of following
  // downloadPercent.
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
          ${progressBar("Avanzamento aggiornamento", 100)}
          <small class="muted">
            Tra pochi secondi l'app si chiudera, comparira l'installazione di Windows e poi Telvara si riaprira aggiornato.
            Non spegnere il computer.
          </small>
        </div>
      </section>
    </div>`;
}
