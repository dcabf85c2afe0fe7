import { randomUUID } from "node:crypto";
import type { Commands, Company, PecMailboxSettings, PecServers, Scope, Snapshot } from "../../../shared/contracts";
import { defaultPecSettings } from "../../../shared/pec";
import { isMailAddress } from "../../../shared/text";
import { findRecord, putRecord, reading, recordById } from "../../storage/draft";
import { assertPecOperationalAccess, isStudioPecRestricted } from "../common/access";
import { primaryCompany } from "../common/company-scope";
import { companyFigures, listOverCompanies } from "../common/figures";

const mailboxes = listOverCompanies(
  companyFigures(["companies", "pecMailboxSettings"], (data) =>
    data.companies.map((company) => sanitizePecSettings(savedOrNew(data, company))),
  ),
);

/** The mailbox of every company in reach, saved or not. */
export function listPecSettings(data: Snapshot, scope: Scope): PecMailboxSettings[] {
  return isStudioPecRestricted(scope) ? [] : mailboxes(data, scope);
}

type Mailboxes = Pick<Snapshot, "pecMailboxSettings">;

function savedOrNew(data: Mailboxes, { id, pec }: Company): PecMailboxSettings {
  return reading(mailboxOf(data, id)) ?? defaultPecSettings(id, pec || "");
}

/** A mailbox as it may leave this process: without its password. */
export function sanitizePecSettings({ password, ...settings }: PecMailboxSettings): PecMailboxSettings {
  return { ...settings, passwordStored: settings.passwordStored || Boolean(password) };
}

export function mailboxOf(data: Mailboxes, companyId: string): PecMailboxSettings | undefined {
  return findRecord(data.pecMailboxSettings, (settings) => settings.companyId === companyId);
}

/** The saved mailbox of the company, in a state to be used. */
export function requireMailbox(data: Snapshot, companyId: string): PecMailboxSettings {
  const settings = mailboxOf(data, companyId);
  if (!settings) throw new Error("Configura prima la casella PEC.");
  check(checks, settings);
  return settings;
}

type TypedServers = NonNullable<Commands["pec.testConnection"]["payload"]["servers"]>;

/** The company's mailbox, saved or not, as it would be with these servers. They get no password that was saved for others. */
export function mailboxWith(data: Snapshot, companyId: string, servers: TypedServers): PecMailboxSettings {
  check(serverChecks, servers);
  const saved = mailboxOf(data, companyId) ?? defaultPecSettings(companyId, "");
  const password = servers.password?.trim() || (hasServers(saved, servers) ? saved.password : undefined);
  return { ...saved, ...servers, username: servers.username?.trim() || saved.username, password };
}

const serverFields = ["imapHost", "imapPort", "imapSecure", "smtpHost", "smtpPort", "smtpSecure"] as const;

function hasServers(mailbox: PecServers, servers: PecServers): boolean {
  return serverFields.every((field) => mailbox[field] === servers[field]);
}

/** Reached and opened in the same way. */
export function isSameMailbox(one: PecMailboxSettings, other: PecMailboxSettings): boolean {
  return hasServers(one, other) && one.username === other.username && one.password === other.password;
}

/** The request names what changes; the mailbox that comes of it must be complete. */
export function updatePecSettings(
  draft: Snapshot,
  scope: Scope,
  payload: Commands["pec.updateSettings"]["payload"],
): PecMailboxSettings {
  assertPecOperationalAccess(scope);
  const company = primaryCompany(draft, scope, payload.companyId);
  const companyId = company.id;
  const existing = mailboxOf(draft, companyId);
  // An empty password leaves the stored one in place.
  const password = payload.password?.trim() || existing?.password;
  const changed = { ...savedOrNew(draft, company), ...payload };
  const settings: PecMailboxSettings = {
    id: existing?.id ?? unusedId(draft, payload.id),
    companyId,
    enabled: Boolean(changed.enabled),
    providerPreset: changed.providerPreset,
    providerName: changed.providerName.trim(),
    emailAddress: changed.emailAddress.trim().toLowerCase(),
    username: (changed.username || changed.emailAddress).trim(),
    password,
    passwordStored: Boolean(password),
    imapHost: changed.imapHost.trim(),
    imapPort: Number(changed.imapPort),
    imapSecure: Boolean(changed.imapSecure),
    smtpHost: changed.smtpHost.trim(),
    smtpPort: Number(changed.smtpPort),
    smtpSecure: Boolean(changed.smtpSecure),
  };
  check(checks, settings);
  // A test of other servers, or of another password, says nothing about these; another inbox has yet to be read.
  if (existing && !isSameMailbox(existing, settings)) {
    for (const field of ["lastTestAt", "lastTestStatus", "lastTestMessage"] as const) delete existing[field];
  }
  if (existing && (existing.imapHost !== settings.imapHost || existing.username !== settings.username)) {
    delete existing.lastSyncAt;
  }
  return sanitizePecSettings(putRecord(draft.pecMailboxSettings, settings));
}

/** The id that the page proposes, unless it belongs to another company's mailbox. */
function unusedId(data: Snapshot, proposed: string | undefined): string {
  return proposed && !recordById(data.pecMailboxSettings, proposed) ? proposed : randomUUID();
}

const isPort = (port: number) => Number.isInteger(port) && port > 0;

type Checks<Settings> = [isValid: (settings: Settings) => boolean, refusal: string][];

const serverChecks: Checks<PecServers> = [
  [({ imapHost, smtpHost }) => Boolean(imapHost.trim() && smtpHost.trim()), "Server IMAP e SMTP PEC obbligatori."],
  [({ imapPort }) => isPort(imapPort), "Porta IMAP PEC non valida."],
  [({ smtpPort }) => isPort(smtpPort), "Porta SMTP PEC non valida."],
];

const checks: Checks<PecMailboxSettings> = [
  [({ companyId }) => companyId.trim() !== "", "Azienda PEC obbligatoria."],
  [({ providerName }) => providerName.trim() !== "", "Provider PEC obbligatorio."],
  [({ emailAddress }) => isMailAddress(emailAddress), "Indirizzo PEC non valido."],
  [({ username }) => username.trim() !== "", "Utente PEC obbligatorio."],
  [({ enabled, passwordStored }) => passwordStored || !enabled, "Password PEC obbligatoria per abilitare la casella."],
  ...serverChecks,
];

function check<Settings>(checks: Checks<Settings>, settings: Settings): void {
  const failed = checks.find(([isValid]) => !isValid(settings));
  if (failed) throw new Error(failed[1]);
}
