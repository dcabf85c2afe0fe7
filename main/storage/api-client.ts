import { connectTo } from "../connections";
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

/** Whether nobody knows what became of a request: no answer came, a gateway got none, or the server failed over it. */
export function isUnanswered(error: unknown): boolean {
  if (error instanceof RemoteApiRequestError) return [500, 502, 504].includes(error.status);
  return !failedToConnect(error);
}

/** Whether a request was never on its way. */
function failedToConnect(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  if ("syscall" in error) return error.syscall === "connect" || error.syscall === "getaddrinfo";
  return error instanceof AggregateError ? error.errors.every(failedToConnect) : failedToConnect(error.cause);
}

/** Whether the server may still be at work on a request. */
export function isTimeout(error: unknown): boolean {
  return error instanceof TimeoutError || isRefusal(error, 504);
}

class TimeoutError extends Error {}

/** Sends one request to the central server and gives the JSON of its answer, for an empty one an empty object. */
export async function requestApi<Answer>(config: ApiConfig, request: ApiRequest): Promise<Answer> {
  const { status, text } = await exchange(config, request);
  if (status < 200 || status > 299) throw refusal(status, text, request.token !== undefined);
  return JSON.parse(text || "{}");
}

/** A longer text can't be read. */
const longestAnswer = 2 ** 29;
/** The slowest line on which a long request still arrives. */
const sentBytesPerMs = 50;

/** Waits for a server as long as something of its answer keeps coming. */
async function exchange({ baseUrl, timeoutMs }: ApiConfig, request: ApiRequest) {
  const body = JSON.stringify(request.body);
  const patience = new AbortController();
  const timer = setTimeout(
    () => patience.abort(new TimeoutError("API Telvara non raggiungibile: timeout connessione.")),
    (request.timeoutMs ?? timeoutMs) + (body?.length ?? 0) / sentBytesPerMs,
  );
  try {
    const response = await connectTo(`${baseUrl}${request.path}`, {
      method: request.method,
      headers: {
        "content-type": "application/json",
        ...(request.token !== undefined && { authorization: `Bearer ${request.token}` }),
      },
      body,
      signal: patience.signal,
    });
    return { status: response.status, text: await readText(response, () => timer.refresh()) };
  } catch (error) {
    if (patience.signal.aborted) throw patience.signal.reason;
    throw new Error(`Server non raggiungibile: ${failureReason(error)}.`, { cause: error });
  } finally {
    clearTimeout(timer);
  }
}

async function readText({ body }: Response, arrived: () => void): Promise<string> {
  const pieces: Uint8Array[] = [];
  let length = 0;
  for await (const piece of body ?? []) {
    arrived();
    pieces.push(piece);
    length += piece.length;
    if (length > longestAnswer) throw new Error("la risposta e troppo lunga");
  }
  return Buffer.concat(pieces).toString("utf8");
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
