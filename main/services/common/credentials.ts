import type { ConservationSettings, PecMailboxSettings } from "../../../shared/contracts";

// Credentials stay in the archive: whoever reads a record learns only whether there are any.

export function sanitizePecSettings({ password, ...settings }: PecMailboxSettings): PecMailboxSettings {
  return { ...settings, passwordStored: Boolean(password) || settings.passwordStored };
}

export function sanitizeConservationSettings({ apiKey, ...settings }: ConservationSettings): ConservationSettings {
  return { ...settings, apiKeyStored: Boolean(apiKey) || settings.apiKeyStored };
}
