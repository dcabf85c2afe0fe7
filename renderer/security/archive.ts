/*
 * Shows where the archive lies and when it was last copied, and makes the copies: an encrypted
 * backup or a readable export. Both copies take the same path: the command returns where the file
 * was written, a detail shows it with advice on its use, and the data are loaded again. The advice
 * depends on the data's location, as data on a central server are put back in another way than
 * local ones.
 */
import { backupUse, exportUse, howToPutBack } from "../../shared/copies";
import { formatDateTime } from "../../shared/format";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { showDetail } from "../shell/detail";
import { loadAppData } from "../shell/loader";
import { renderExportPathDetail } from "../shell/modals";
import { actionLine, facts, figures, panel, panelBody, renderInfoField } from "../ui/components";
import { html, type Markup } from "../ui/html";

// Where the data lie, and the copies that are made of them.

export function renderArchiveLine(): Markup {
  // As long as no status is loaded, the archive reads as not encrypted and both dates as "-".
  const { encryptionAtRest, lastBackupAt, lastExportAt } = appState.securityStatus ?? {};
  return html`
    ${actionLine({
      title: "Sicurezza archivio locale",
      note: "Il backup e una copia cifrata di tutto l'archivio; l'esportazione si legge anche senza Telvara.",
      actions: html`
        <button type="button" class="button small" data-action="security-export">Esporta JSON leggibile</button>
        <button type="button" class="button small" data-action="security-backup">Crea backup cifrato</button>`,
    })}
    ${figures("Archivio", [
      {
        label: "Archivio",
        value: encryptionAtRest ? "Cifrato" : "Non cifrato",
        tone: encryptionAtRest ? "green" : "red",
      },
      { label: "Ultimo backup", value: lastBackupAt ? formatDateTime(lastBackupAt) : "-" },
      { label: "Ultimo export", value: lastExportAt ? formatDateTime(lastExportAt) : "-" },
    ])}`;
}

export function renderArchive(): Markup {
  // Only the data location is masked; the backup and export folders are shown in full, since the
  // user has to find his copies there.
  const { encryptionAvailable, dataFilePath, backupDirectory, exportDirectory } = appState.securityStatus ?? {};
  return panel({
    title: "Archivio",
    content: panelBody(html`
      ${facts(html`
        ${renderInfoField("Cifratura disponibile", encryptionAvailable ? "Si" : "No")}
        ${renderInfoField("Archivio dati", maskDataStoreLocation(dataFilePath))}
        ${renderInfoField("Cartella backup", backupDirectory)}
        ${renderInfoField("Cartella export", exportDirectory)}`)}
      ${renderCopyHelp(backupUse, exportUse)}`),
  });
}

/** Where the data are kept, without the address of a server. */
export function maskDataStoreLocation(location: string | undefined): string {
  if (!location) return "-";
  // Comes first because nothing of a database address is worth showing; the whole text is
  // replaced.
  if (/^(mysql|mariadb):/i.test(location)) return "Database remoto Telvara";
  // Replaces what stands between the two slashes and the next one, so port and any sign-in data go
  // with the host. Scheme and path stay.
  if (/^https?:/i.test(location)) return location.replace(/\/\/[^/]*/, "//server-remoto");
  // In a file path each group of four dotted numbers is masked, wherever it stands. Their size
  // isn't checked, so a folder named in that way is masked too.
  return location.replace(/\b\d{1,3}(\.\d{1,3}){3}\b/g, "IP remoto");
}

/** Of a central server's data the copies are for the customer care to put back. */
function renderCopyHelp(...uses: string[]): Markup {
  // Judged by the raw location, not by the masked text.
  const isCentral = /^https?:/i.test(appState.securityStatus?.dataFilePath ?? "");
  // For a central server the uses passed in are dropped for a single text; otherwise the advice on
  // putting a copy back follows them.
  const texts = isCentral ? [copiesOfServer] : [...uses, howToPutBack];
  return html`${texts.map((text) => html`<p class="muted">${text}</p>`)}`;
}

/**
 * May stand below renderCopyHelp, which reads it only when called, after the module has loaded.
 */
const copiesOfServer =
  "I dati stanno sul server centrale: su un altro computer basta accedere. Per tornare a dati di prima rivolgiti all'assistenza: l'esportazione si legge ovunque, il backup si apre solo con il tuo utente su questo computer.";

export async function createBackup(): Promise<void> {
  // If the command fails, the error leaves the function here: no detail appears and nothing is
  // loaded again.
  const { path } = await telvara.command("security.createBackup");
  showDetail({
    title: "Backup creato",
    body: html`${facts(renderInfoField("Percorso", path))}${renderCopyHelp(backupUse)}`,
  });
  // Comes after the detail, so the user needn't wait for the reload to see the path.
  await loadAppData();
}

export async function exportData(): Promise<void> {
  // Like createBackup, but with the export's own path detail and advice.
  const { path } = await telvara.command("security.exportData");
  showDetail({ title: "Export creato", body: html`${renderExportPathDetail(path)}${renderCopyHelp(exportUse)}` });
  await loadAppData();
}
