import type { ConservationSettings } from "../../../shared/contracts";

interface ProviderCall {
  method: "HEAD" | "POST";
  timeoutMs: number;
  headers?: Record<string, string>;
  body?: string;
}

/** Calls an external preservation provider. Its key never travels unencrypted. */
export async function callProvider(
  { endpoint = "", apiKey }: ConservationSettings,
  { timeoutMs, headers, ...call }: ProviderCall,
): Promise<Response> {
  if (apiKey && !/^https:\/\//i.test(endpoint)) {
    throw new Error("Con una chiave API l'endpoint del provider deve iniziare con https://.");
  }
  const authorization = apiKey ? { Authorization: `Bearer ${apiKey}` } : undefined;
  return fetch(endpoint, {
    ...call,
    headers: { ...headers, ...authorization },
    signal: AbortSignal.timeout(timeoutMs),
  });
}
