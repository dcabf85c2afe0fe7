import type { ConservationSettings } from "../../../shared/contracts";
import { connectTo } from "../../connections";
import { withoutSecrets } from "../../failures";

interface ProviderCall {
  method: "HEAD" | "POST";
  timeoutMs: number;
  headers?: Record<string, string>;
  body?: string;
}

interface ProviderAnswer {
  ok: boolean;
  status: number;
  requestId: string | null;
  text: string;
}

/** Calls an external preservation provider. Its key never travels unencrypted, and is never part of the answer. */
export async function callProvider(
  { endpoint = "", apiKey = "" }: ConservationSettings,
  { timeoutMs, headers, ...call }: ProviderCall,
): Promise<ProviderAnswer> {
  if (apiKey && !/^https:\/\//i.test(endpoint)) {
    throw new Error("Con una chiave API l'endpoint del provider deve iniziare con https://.");
  }
  // A failed `fetch` would quote such a key.
  if (/[^\x20-\x7e]/.test(apiKey)) {
    throw new Error("La chiave API contiene caratteri non ammessi. Inseriscila di nuovo.");
  }
  const authorization = apiKey ? { Authorization: `Bearer ${apiKey}` } : undefined;
  const response = await connectTo(endpoint, {
    ...call,
    redirect: "manual",
    headers: { ...headers, ...authorization },
    signal: AbortSignal.timeout(timeoutMs),
  });
  const { ok, status } = response;
  const text = withoutSecrets(await beginningOf(response), apiKey);
  if ((status >= 300 && status < 400) || (ok && /^\s*<(?:!doctype|html)\b/i.test(text))) {
    return { ok: false, status, requestId: null, text: signInPage };
  }
  return { ok, status, requestId: response.headers.get("x-request-id"), text };
}

/** Where callers are sent to a page, nobody has taken anything. */
const signInPage =
  "Non risponde il servizio ma una pagina web, di solito quella di accesso: controlla endpoint e chiave API.";

/** What is shown of an answer is short, however long a provider goes on. */
const longestAnswer = 10_000;

async function beginningOf({ body }: Response): Promise<string> {
  const decoder = new TextDecoder();
  let text = "";
  for await (const piece of body ?? []) {
    text += decoder.decode(piece, { stream: true });
    if (text.length > longestAnswer) break;
  }
  return text;
}
