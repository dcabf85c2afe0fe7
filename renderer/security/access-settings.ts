/*
 * Lets the user change access settings and the consent to diagnostics, and sums up which legal
 * documents he has accepted. The two parts of the form are saved by different commands: the
 * settings belong to the installation and are sent only by someone who may set them, the consent
 * belongs to the user and lives in his session. Whoever may not change the settings sees them as
 * plain facts. After saving, the data are loaded again before the form is marked as saved.
 */
import { isAccepted } from "../records/legal-documents";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { showSaved, typedTexts } from "../shell/forms";
import { loadAppData } from "../shell/loader";
import { checkbox, facts, field, formFoot, panel, panelBody, pill, renderInfoField } from "../ui/components";
import { html, type Markup } from "../ui/html";

/**
 * In minutes. Shown when nothing is stored, and saved when the field is empty, zero or not a
 * number.
 */
const usualAutoLock = 15;

/**
 * Without a session there is no consent. The form, the summary and the check for a change on
 * submission all ask here.
 */
function allowsTelemetry(): boolean {
  return appState.session?.privacyPreferences.telemetryEnabled ?? false;
}

export function renderAccessSettings(): Markup {
  return panel({
    title: "Impostazioni accesso",
    tools: pill("blue", "Locale"),
    content: panelBody(html`
      <form id="security-settings" class="form" data-form="security-settings">
        ${checkbox("telemetryEnabled", "Diagnostica tecnica facoltativa", allowsTelemetry())}
        ${appState.securityStatus?.maySetSecurity === false ? renderSharedSettings() : renderOwnSettings()}
        <p class="muted">
          PIN, MFA e auto-lock per ora vengono solo registrati: Telvara non chiede un secondo fattore e non si blocca da sola.
        </p>
        ${formFoot("Salva impostazioni")}
      </form>`),
  });
}

function renderOwnSettings(): Markup {
  // With no settings stored, both boxes start unticked and the minutes show 15.
  const { localPinEnabled, mfaEnabled, autoLockMinutes } = appState.securityStatus?.securitySettings ?? {};
  return html`
    ${checkbox("localPinEnabled", "PIN locale abilitato", localPinEnabled)}
    ${checkbox("mfaEnabled", "MFA locale richiesto", mfaEnabled)}
    <div class="fields">
      ${field(
        { label: "Auto-lock minuti" },
        html`<input name="autoLockMinutes" type="number" min="1" max="240" value="${autoLockMinutes ?? usualAutoLock}">`,
      )}
    </div>`;
}

/**
 * Has no inputs, so for this user the form contains nothing but the diagnostics box.
 */
function renderSharedSettings(): Markup {
  const { localPinEnabled, mfaEnabled, autoLockMinutes } = appState.securityStatus?.securitySettings ?? {};
  return html`
    ${facts(html`
      ${renderInfoField("PIN locale", localPinEnabled ? "Si" : "No")}
      ${renderInfoField("MFA locale", mfaEnabled ? "Si" : "No")}
      ${renderInfoField("Auto-lock minuti", String(autoLockMinutes ?? usualAutoLock))}`)}
    <p class="muted">Valgono per tutte le aziende dell'installazione: li cambia solo chi la gestisce.</p>`;
}

export async function submitSecuritySettings(form: HTMLFormElement): Promise<void> {
  // Read before the first await, so what is compared and sent is what the user submitted.
  const telemetryEnabled = Boolean(typedTexts(form)("telemetryEnabled"));
  // Has to be skipped for shared settings: the form has no PIN or MFA box then, and the missing
  // values would be sent as false.
  if (appState.securityStatus?.maySetSecurity) await saveSettings(form);
  // Sent only if the box differs from the session, so saving other settings records no new
  // acceptance. consent replaces the session, and allowsTelemetry gives the new answer from then
  // on.
  if (telemetryEnabled !== allowsTelemetry()) await consent(telemetryEnabled);
  appState.notice = "Impostazioni di accesso salvate.";
  await loadAppData();
  showSaved(form);
}

async function saveSettings(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  // What is not sent is forgotten: the times of the last copies go along.
  const { lastBackupAt, lastExportAt } = appState.securityStatus?.securitySettings ?? {};
  // The minutes "30" are sent as 30, while an empty field gives 0 and so 15. Encryption and
  // telemetry are fixed values here, not read from the form; the user's choice about diagnostics
  // goes through consent.
  await telvara.command("security.updateSettings", {
    localPinEnabled: Boolean(text("localPinEnabled")),
    mfaEnabled: Boolean(text("mfaEnabled")),
    autoLockMinutes: Number(text("autoLockMinutes")) || usualAutoLock,
    encryptionAtRest: true,
    telemetryEnabled: false,
    lastBackupAt,
    lastExportAt,
  });
}

/** The consent belongs to the user, and is recorded together with what he has accepted. */
async function consent(telemetryEnabled: boolean): Promise<void> {
  // The command takes acceptances and diagnostics together, so each required document is listed
  // with the version that is loaded.
  const required = appState.legalDocuments.filter((document) => document.required);
  appState.session = await telvara.command("legal.accept", {
    acceptances: required.map(({ id, version }) => ({ documentId: id, version })),
    telemetryEnabled,
  });
}

export function renderConsents(): Markup {
  const required = appState.legalDocuments.filter((document) => document.required);
  // With 2 of 3 required documents accepted the pill is amber and reads "2/3 accettati"; it turns
  // green when the numbers are equal. Optional documents don't count.
  const accepted = required.filter(isAccepted).length;
  const titles = required.map(({ title, version }) => `${title} v${version}`).join(" · ");
  return panel({
    title: "Privacy, condizioni e consensi",
    description:
      "Consulta i documenti applicabili, le relative versioni e modifica il consenso alla diagnostica facoltativa.",
    tools: html`
      ${pill(accepted === required.length ? "green" : "amber", `${accepted}/${required.length} accettati`)}
      <button type="button" class="button small" data-action="open-legal">Apri privacy e condizioni</button>`,
    content: panelBody(html`
      ${facts(renderInfoField("Documenti obbligatori", titles || "Nessun documento caricato"))}
      ${facts(renderInfoField("Diagnostica facoltativa", allowsTelemetry() ? "Consentita" : "Non consentita"))}`),
  });
}
