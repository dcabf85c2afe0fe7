/*
 * Keeps one status per desktop and moves it along while the update client looks for, downloads and
 * installs a new version. Timers and a user's request share one check, which may switch once to a
 * local feed. What a check finds comes back as events, not as its result, so configureAutoUpdates
 * has to run first: without its listener a check by hand that succeeds would leave the state at
 * "checking". Installing needs the state "downloaded", which only such an event sets.
 */
import type { UpdateStatus } from "../../../shared/contracts";
import { messageOf } from "../../../shared/text";
import type { Desktop, UpdateClient, UpdateEvent } from "../../desktop";

const startupUpdateCheckDelayMs = 5_000;
const periodicUpdateCheckIntervalMs = 5 * 60_000;
/** Time for the page to say that the application closes. */
const installDelayMs = 5_000;
const localFallbackFeedUrl = "http://127.0.0.1:8787/win";
const onlyInstalled = "Aggiornamenti automatici disponibili solo nell'app installata.";

/** How the updates of an application stand. Every change replaces the record. */
const statuses = new WeakMap<Desktop, UpdateStatus>();
/**
 * A desktop is never taken out again: once switched, it stays on the local feed until the process
 * ends.
 */
const usingLocalFallbackFeed = new WeakSet<Desktop>();

export function getUpdateStatus(desktop: Desktop): UpdateStatus {
  // Reading stores nothing: until the first change the record is built anew, without a
  // lastCheckedAt.
  return statuses.get(desktop) ?? { ...initialState(desktop), currentVersion: desktop.version };
}

function initialState({ isPackaged, edition }: Desktop): Pick<UpdateStatus, "state" | "message"> {
  if (!isPackaged) return { state: "disabled", message: onlyInstalled };
  if (edition === "nimbra") return { state: "idle", message: "Canale Nimbra pronto per aggiornamenti controllati." };
  return { state: "idle", message: "Controllo aggiornamenti automatico pronto." };
}

/** Fields that are not given keep their values. */
function setUpdateStatus(desktop: Desktop, changes: Partial<UpdateStatus>): UpdateStatus {
  const lastCheckedAt = new Date().toISOString();
  // The order counts: changes win over the old record, but version and time come last, so no
  // caller can override them.
  const status = { ...getUpdateStatus(desktop), ...changes, currentVersion: desktop.version, lastCheckedAt };
  statuses.set(desktop, status);
  return status;
}

/** Looks for new versions from now on. Only an installed application can be updated. */
export function configureAutoUpdates(desktop: Desktop): void {
  // To be called once per desktop: a second call would add another listener and two more timers.
  const { updateClient, edition } = desktop;
  if (!updateClient) return;
  const nimbraFeedUrl = process.env["TELVARA_NIMBRA_UPDATE_URL"];
  if (edition === "nimbra" && nimbraFeedUrl !== undefined) updateClient.setFeed(nimbraFeedUrl);
  updateClient.onEvent((event) => showEvent(desktop, event));
  // Both timers count from here, so background checks fall due after 5, 300 and 600 seconds, and
  // so on.
  setTimeout(runBackgroundUpdateCheck, startupUpdateCheckDelayMs, desktop, updateClient);
  setInterval(runBackgroundUpdateCheck, periodicUpdateCheckIntervalMs, desktop, updateClient);
}

function showEvent(desktop: Desktop, event: UpdateEvent): void {
  if (event.type === "error") console.warn("Auto-update non disponibile:", event.error.message);
  // The type of an event serves as the new state unchanged.
  setUpdateStatus(desktop, { state: event.type, ...describeEvent(desktop, event) });
}

function describeEvent(desktop: Desktop, event: UpdateEvent): Partial<UpdateStatus> & { message: string } {
  switch (event.type) {
    case "checking": {
      const feed = usingLocalFallbackFeed.has(desktop) ? "sul feed locale" : `${channelOf(desktop)} in corso`;
      return { message: `Controllo aggiornamenti ${feed}.` };
    }
    case "available":
      return {
        message: `Aggiornamento ${event.version} disponibile. Download in corso.`,
        availableVersion: event.version,
      };
    case "not-available":
      return { message: "Nessun aggiornamento disponibile." };
    case "downloading":
      // Only the text is rounded: 41.6 reads "42%", while downloadPercent keeps 41.6.
      return { message: `Download aggiornamento ${Math.round(event.percent)}%.`, downloadPercent: event.percent };
    case "downloaded":
      return {
        message: `Aggiornamento ${event.version} scaricato. Riavvia per installarlo.`,
        availableVersion: event.version,
        downloadPercent: 100,
      };
    case "error":
      return { message: friendlyUpdateError(desktop, event.error) };
  }
}

function channelOf({ edition }: Desktop): string {
  return edition === "nimbra" ? "Nimbra" : "stabile";
}

function runBackgroundUpdateCheck(desktop: Desktop, updateClient: UpdateClient): void {
  // A running check or download isn't disturbed, and a version that waits for its installation
  // isn't put back to "checking". After an error the next tick tries again.
  if (["checking", "downloading", "downloaded"].includes(getUpdateStatus(desktop).state)) return;
  // Nobody awaits a timer's check: uncaught, its failure would be an unhandled rejection.
  checkForUpdatesWithFallback(desktop, updateClient).catch((error) => {
    console.warn("Controllo aggiornamenti fallito:", messageOf(error));
  });
}

/** The check that a user asks for. A failure is told by the status. */
export async function checkForUpdatesNow(desktop: Desktop): Promise<UpdateStatus> {
  const { updateClient } = desktop;
  if (!updateClient) return setUpdateStatus(desktop, initialState(desktop));
  // Set before the wait, so that a background check which falls due meanwhile finds "checking" and
  // gives way.
  setUpdateStatus(desktop, { state: "checking", message: "Controllo aggiornamenti richiesto." });
  try {
    await checkForUpdatesWithFallback(desktop, updateClient);
  } catch (error) {
    setUpdateStatus(desktop, { state: "error", message: friendlyUpdateError(desktop, error) });
  }
  // Read afresh, as events may have replaced the status during the check.
  return getUpdateStatus(desktop);
}

/** Changes once to the feed of the local machine, where that is switched on and the ordinary one can't be reached. */
async function checkForUpdatesWithFallback(desktop: Desktop, updateClient: UpdateClient): Promise<void> {
  try {
    await updateClient.checkForUpdates();
  } catch (error) {
    const mayFallBack = desktop.edition !== "nimbra" && process.env["TELVARA_ENABLE_LOCAL_UPDATE_FEED"] === "1";
    // A failure that isn't one of connection goes to the caller, as does any failure once the
    // local feed is in use.
    if (!mayFallBack || usingLocalFallbackFeed.has(desktop) || !isConnectionFailure(error)) throw error;
    // Marked before the second check, so that its "checking" event names the local feed. If that
    // check fails too, the error goes to the caller.
    usingLocalFallbackFeed.add(desktop);
    updateClient.setFeed(localFallbackFeedUrl);
    const message = `Feed ufficiale non raggiungibile. Provo feed locale ${localFallbackFeedUrl}.`;
    setUpdateStatus(desktop, { state: "checking", message });
    await updateClient.checkForUpdates();
  }
}

const connectionMarks = ["ERR_NAME_NOT_RESOLVED", "ERR_CONNECTION_REFUSED", "ENOTFOUND", "getaddrinfo", "net::"];

function isConnectionFailure(error: unknown): boolean {
  return connectionMarks.some((mark) => messageOf(error).includes(mark));
}

function friendlyUpdateError(desktop: Desktop, error: unknown): string {
  const text = messageOf(error);
  // Tested first: a text with both "net::" and "latest.yml" is told as an unreachable server, not
  // as a missing manifest.
  if (isConnectionFailure(error)) {
    return `Server aggiornamenti ${channelOf(desktop)} non raggiungibile. Verifica il canale configurato e riprova.`;
  }
  if (text.includes("latest.yml") || text.includes("404")) {
    return "Manifest aggiornamenti non trovato: manca latest.yml nel canale update.";
  }
  return `Auto-update non disponibile: ${text}`;
}

/** The installer starts a little later; should it not, the status says why. */
export function installDownloadedUpdate(desktop: Desktop): UpdateStatus {
  const { updateClient } = desktop;
  if (!updateClient) return setUpdateStatus(desktop, initialState(desktop));
  if (getUpdateStatus(desktop).state !== "downloaded") {
    // No state is given, so the present one stays and only the message changes.
    return setUpdateStatus(desktop, { message: "Nessun aggiornamento scaricato pronto da installare." });
  }
  setTimeout(() => updateClient.quitAndInstall(), installDelayMs);
  // The state stays "downloaded" here too, which keeps background checks away while the installer
  // is awaited.
  return setUpdateStatus(desktop, {
    downloadPercent: 100,
    message: "Preparazione installazione: tra pochi secondi si aprira l'installer aggiornamenti.",
  });
}
