import { failureReason } from "../failures";

/** Where the central server is, without a trailing slash, and how long to wait for it. */
export interface ApiConfig {
  baseUrl: string;
  timeoutMs: number;
}

export interface ApiRequest {
  method: "GET" | "POST" | "PUT" | "PATCH";
  path: string;
  body?: unknown;
  token?: string;
  timeoutMs?: number;
}

/** The central server answered, and refused. */
class RemoteApiRequestError extends Error {
  constructor(
    message: string,
    readonly status: number,
    override readonly name = "RemoteApiRequestError",
  ) {
    super(message);
  }
}

export function isRefusal(error: unknown, status: number): boolean {
  return error instanceof RemoteApiRequestError && error.status === status;
}

/** Sends one request to the central server and gives the JSON of its answer, for an empty one an empty object. */
export async function requestApi<Answer>(config: ApiConfig, request: ApiRequest): Promise<Answer> {
  const { status, text } = await exchange(config, request);
  if (status < 200 || status > 299) throw refusal(status, text, request.token !== undefined);
  return JSON.parse(text || "{}");
}

async function exchange({ baseUrl, timeoutMs }: ApiConfig, request: ApiRequest) {
  try {
    const response = await fetch(`${baseUrl}${request.path}`, {
      method: request.method,
      headers: {
        "content-type": "application/json",
        ...(request.token !== undefined && { authorization: `Bearer ${request.token}` }),
      },
      body: JSON.stringify(request.body),
      signal: AbortSignal.timeout(request.timeoutMs ?? timeoutMs),
    });
    return { status: response.status, text: await response.text() };
  } catch (error) {
    throw unreachable(error);
  }
}

function unreachable(error: unknown): Error {
  if (error instanceof Error && error.name === "TimeoutError") {
    return new Error("API Telvara non raggiungibile: timeout connessione.");
  }
  return new Error(`Server non raggiungibile: ${failureReason(error)}.`, { cause: error });
}

function refusal(status: number, text: string, isSignedIn: boolean): RemoteApiRequestError {
  const message = statedError(text) ?? `API Telvara non raggiungibile (${status}).`;
  if (status === 409) return new RemoteApiRequestError(message, status, "RemoteSnapshotConflictError");
  if (status === 401 && isSignedIn) return new RemoteApiRequestError(message, status, "RemoteAuthenticationError");
  return new RemoteApiRequestError(message, status);
}

/** What the server says itself; a proxy in between may answer with a page instead. */
function statedError(text: string): string | undefined {
  try {
    const { error } = JSON.parse(text);
    return error ? String(error) : undefined;
  } catch {
    return undefined;
  }
}
