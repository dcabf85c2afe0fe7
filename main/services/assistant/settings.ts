import type { AiSettings, Scope, Snapshot } from "../../../shared/contracts";

/** Where a language-model server listens on the user's own machine. */
const localServer = "http://127.0.0.1:1234/v1";

const central = { baseUrl: "server://kelvo", model: "kelvo-professional" };

/** The settings as they hold, however old the record is that keeps them. */
export function normalizeAiSettings(stored: Partial<AiSettings> = {}): AiSettings {
  const isLocal = stored.provider === "lmstudio";
  return {
    ...stored,
    enabled: !isLocal || Boolean(stored.enabled),
    provider: isLocal ? "lmstudio" : "kelvo",
    baseUrl: isLocal ? normalizeBaseUrl(stored.baseUrl ?? "") : central.baseUrl,
    model: stored.model?.trim() || (isLocal ? "" : central.model),
    temperature: temperatureOf(stored.temperature),
  };
}

/** Stores new settings; how the last test went stays as it was. The page has no way to them yet. */
export function updateAiSettings(draft: Snapshot, _scope: Scope, settings: Partial<AiSettings>): AiSettings {
  const { lastTestAt, lastTestStatus, lastTestMessage, lastAvailableModels } = draft.aiSettings;
  const lastTest = { lastTestAt, lastTestStatus, lastTestMessage, lastAvailableModels };
  draft.aiSettings = { ...normalizeAiSettings(settings), ...lastTest };
  return draft.aiSettings;
}

function temperatureOf(stored: unknown = 0.2): number {
  const temperature = Number(stored);
  return Number.isFinite(temperature) ? Math.min(1, Math.max(0, temperature)) : 0.2;
}

/** The address that the server's requests start with, also when one of them was given. */
export function normalizeBaseUrl(address: string): string {
  const base = address.trim().replace(/\/+$/, "");
  if (!base) return localServer;
  const request = ["/chat/completions", "/models"].find((path) => base.endsWith(path));
  if (request) return base.slice(0, -request.length);
  return base.endsWith("/v1") ? base : `${base}/v1`;
}
