/*
 * Draws and saves the settings of one company's PEC mailbox and runs the exchanges with its
 * servers. The field names of the form tie the parts together: applyPecProviderPreset writes to
 * them, and readServers and readCredentials read them back, for saving as well as for testing.
 * Test and synchronisation both go through withMailbox, which fixes the order of busy state,
 * command, reload and redraw. Their results land in appState, from where the view draws them.
 */
import type { Company, PecMailboxSettings, PecServers } from "../../shared/contracts";
import { pecProviderPreset, pecProviderPresetTable } from "../../shared/pec";
import { visibleCompanies } from "../records/access";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { changesTo, showSaved, typedTexts } from "../shell/forms";
import { loadAppData } from "../shell/loader";
import { renderApp } from "../shell/render";
import { checkbox, field, formFoot, options } from "../ui/components";
import { html, type Markup } from "../ui/html";

// The company's mailbox: its settings, the test of its connection, the synchronisation of its inbox.

/** The company whose mailbox is shown: the chosen one, else the first. */
export function mailboxCompany(): Company | undefined {
  const companies = visibleCompanies();
  // A chosen company that is not among the visible ones also falls back to the first. With none
  // visible the result is undefined, which callers have to expect.
  return recordById(companies, appState.pecCompanyFilterId) ?? companies[0];
}

/**
 * The password input gets no value: passwordStored only turns its placeholder into dots and lifts
 * the required mark, so that an empty field can be submitted. A missing username shows the email
 * address, the same fallback that readCredentials applies.
 */
export function renderPecSettingsForm(settings: PecMailboxSettings): Markup {
  const { companyId, passwordStored, username, emailAddress } = settings;
  const port = html`type="number" min="1" max="65535" step="1" required`;
  const presets = pecProviderPresetTable.map(({ id, label }): [string, string] => [id, label]);
  return html`
    <form id="pec-settings-${companyId}" class="form" data-form="pec-settings">
      <input type="hidden" name="mailboxId" value="${settings.id}">
      <input type="hidden" name="companyId" value="${companyId}">
      ${checkbox("enabled", "Attiva gestione PEC per questa azienda", settings.enabled)}
      <fieldset class="fields">
        <legend>Accesso semplice</legend>
        ${field(
          { label: "Provider" },
          html`<select name="providerPreset">${options(presets, settings.providerPreset)}</select>`,
        )}
        ${field(
          { label: "Nome provider" },
          html`<input name="providerName" required value="${settings.providerName}">`,
        )}
        ${field(
          { label: "Email PEC" },
          html`<input name="emailAddress" type="email" required value="${emailAddress}">`,
        )}
        ${field(
          { label: "Utente PEC" },
          html`<input name="username" required autocomplete="off" value="${username || emailAddress}">`,
        )}
        ${field(
          { label: "Password", hint: passwordStored && "Lascia vuoto per mantenere la password salvata" },
          html`
            <input
              name="password"
              type="password"
              autocomplete="new-password"
              placeholder="${passwordStored ? "••••••••" : "Password PEC"}"
              ${!passwordStored && "required"}
            >`,
        )}
      </fieldset>
      <fieldset class="fields servers">
        <legend>Server automatici/modificabili</legend>
        ${field(
          { label: "Server ricezione IMAP" },
          html`<input name="imapHost" required value="${settings.imapHost}">`,
        )}
        ${field({ label: "Porta IMAP" }, html`<input name="imapPort" ${port} value="${settings.imapPort}">`)}
        ${checkbox("imapSecure", "IMAP sicuro", settings.imapSecure)}
        ${field({ label: "Server invio SMTP" }, html`<input name="smtpHost" required value="${settings.smtpHost}">`)}
        ${field({ label: "Porta SMTP" }, html`<input name="smtpPort" ${port} value="${settings.smtpPort}">`)}
        ${checkbox("smtpSecure", "SMTP sicuro", settings.smtpSecure)}
      </fieldset>
      ${formFoot("Salva PEC")}
    </form>`;
}

/** A provider that was chosen brings its servers; "Altro provider" leaves what is there. */
export function applyPecProviderPreset(form: HTMLFormElement, changed?: string): void {
  // Only a change of provider may overwrite the servers; otherwise a change in another field would
  // wipe out hosts and ports typed by hand.
  if (changed !== "providerPreset") return;
  const field = (name: string) => form.querySelector<HTMLInputElement>(`[name="${name}"]`)!;
  const { id, providerName, imapHost, imapPort, smtpHost, smtpPort } = pecProviderPreset(field(changed).value);
  if (id === "custom") return;
  // Values set from script fire no change event, so filling these fields does not set off another
  // refresh.
  for (const [name, value] of Object.entries({ providerName, imapHost, imapPort, smtpHost, smtpPort })) {
    field(name).value = String(value);
  }
  // Each preset but "custom" ticks both boxes, even if the user had cleared them.
  field("imapSecure").checked = field("smtpSecure").checked = true;
}

function readServers(form: HTMLFormElement): PecServers {
  const text = typedTexts(form);
  // An empty, zero or non-numeric port becomes the default: Number("") is 0 and Number("abc") is
  // NaN, both falsy, so IMAP gets 993 and SMTP 465.
  return {
    imapHost: text("imapHost"),
    imapPort: Number(text("imapPort")) || 993,
    imapSecure: Boolean(text("imapSecure")),
    smtpHost: text("smtpHost"),
    smtpPort: Number(text("smtpPort")) || 465,
    smtpSecure: Boolean(text("smtpSecure")),
  };
}

function readCredentials(form: HTMLFormElement): Pick<PecMailboxSettings, "username" | "password"> {
  const text = typedTexts(form);
  return { username: text("username") || text("emailAddress"), password: text("password") };
}

export async function submitPecSettings(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  const companyId = text("companyId");
  if (!companyId) throw new Error("Seleziona prima un'azienda.");
  const settings = {
    enabled: Boolean(text("enabled")),
    providerPreset: text("providerPreset") || "custom",
    providerName: text("providerName"),
    emailAddress: text("emailAddress"),
    ...readCredentials(form),
    ...readServers(form),
  };
  // Undefined for a company that has no mailbox in appState yet; changesTo then has no former
  // settings to compare with.
  const shown = appState.pecSettings.find((mailbox) => mailbox.companyId === companyId);
  await telvara.command("pec.updateSettings", {
    id: text("mailboxId") || undefined,
    companyId,
    ...changesTo(shown, settings),
  });
  // Reached only once the command has succeeded. The old test result spoke of the former settings,
  // so it must not stand beside the new ones.
  appState.pecTestResult = undefined;
  appState.notice = "Casella PEC salvata.";
  await loadAppData();
  showSaved(form);
}

// Test and synchronisation

/** Runs one exchange with the mail servers, the page busy meanwhile; the last results do not outlive its start. */
async function withMailbox(purpose: string, exchange: (companyId: string) => Promise<void>): Promise<void> {
  const companyId = mailboxCompany()?.id;
  // Thrown before any state is touched, so a missing company leaves the page neither busy nor
  // moved to another view.
  if (!companyId) throw new Error(`Seleziona prima un'azienda per ${purpose} la PEC.`);
  // Setting the view brings the user to the mailbox wherever the action was started, and the
  // redraw shows the busy state before the exchange begins.
  Object.assign(appState, { busy: true, pecTestResult: undefined, pecSyncResult: undefined, view: "pec" });
  renderApp();
  try {
    await exchange(companyId);
    await loadAppData();
  } finally {
    // Cleared on failure too, or the page would stay busy. The error still goes on to the caller,
    // so the redraw and the scroll below follow only when both the exchange and the reload
    // succeed.
    appState.busy = false;
  }
  // Who has filled in the mailbox stands further down.
  renderApp();
  // The id sits on whichever element holds the outcome: the line in the head or, after a failed
  // test, the fault beside the form.
  document.getElementById("pec-outcome")?.scrollIntoView({ block: "nearest" });
}

/** Tests what the form says, saved or not. */
export function testPec(): Promise<void> {
  const form = document.querySelector<HTMLFormElement>('[data-form="pec-settings"]');
  // Read before withMailbox draws the page again, so that what was typed is what gets tested.
  // Without the form on the page servers is undefined, and the command has only the company to go
  // by.
  const servers = form ? { ...readServers(form), ...readCredentials(form) } : undefined;
  return withMailbox("testare", async (companyId) => {
    appState.pecTestResult = await telvara.command("pec.testConnection", { companyId, servers });
  });
}

/**
 * Sends the company id alone: unlike the test, a synchronisation takes along no unsaved values
 * from the form.
 */
export function syncPec(): Promise<void> {
  return withMailbox("sincronizzare", async (companyId) => {
    appState.pecSyncResult = await telvara.command("pec.syncMessages", { companyId });
  });
}
