import { text } from "node:stream/consumers";
import { connectTo } from "../connections";
import { failureReason } from "../failures";
import { type Keep, readJson } from "./json-reader";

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
  /** What becomes of the records of a long answer as they arrive. */
  keep?: Keep;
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
export async function requestApi<Answer extends object>(config: ApiConfig, request: ApiRequest): Promise<Answer> {
  return exchange(config, request, async ({ ok, status }, answer) => {
    if (ok) return readJson<Answer>(answer, request.keep ?? ((record) => record));
    throw refusal(status, await text(answer), request.token !== undefined);
  });
}

/** An answer that says nothing confirms nothing: nobody knows what has become of the request. */
export function confirming<Answer extends object>(answer: Answer): Answer {
  if (Object.keys(answer).length > 0) return answer;
  throw new Error("Il server non ha confermato l'operazione. Controlla prima di ripeterla.");
}

/** The slowest line on which a long request still arrives. */
const sentBytesPerMs = 50;

/** Waits for a server as long as something of its answer keeps coming. */
async function exchange<Result>(
  { baseUrl, timeoutMs }: ApiConfig,
  request: ApiRequest,
  read: (response: Response, answer: AsyncIterable<Uint8Array>) => Promise<Result>,
): Promise<Result> {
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
    const answer = textOf(response, () => timer.refresh());
    return await read(response, answer);
  } catch (error) {
    if (patience.signal.aborted) throw patience.signal.reason;
    if (error instanceof RemoteApiRequestError) throw error;
    const reason = error instanceof SyntaxError ? "la risposta non e di un server Telvara" : failureReason(error);
    throw new Error(`Server non raggiungibile: ${reason}.`, { cause: error });
  } finally {
    clearTimeout(timer);
  }
}

async function* textOf({ body }: Response, arrived: () => void): AsyncGenerator<Uint8Array> {
  let isEmpty = true;
  for await (const piece of body ?? []) {
    arrived();
    isEmpty = false;
    yield piece;
  }
  if (isEmpty) yield Buffer.from("{}");
}

function refusal(status: number, answer: string, isSignedIn: boolean): RemoteApiRequestError {
  const message = statedError(answer) ?? `API Telvara non raggiungibile (${status}).`;
  if (status === 409) return new RemoteApiRequestError(message, status, "RemoteSnapshotConflictError");
  if (status === 401 && isSignedIn) return new RemoteApiRequestError(message, status, "RemoteAuthenticationError");
  return new RemoteApiRequestError(message, status);
}

/** What the server says itself; a proxy in between may answer with a page instead. */
function statedError(answer: string): string | undefined {
  try {
    const { error } = JSON.parse(answer);
    return error ? String(error) : undefined;
  } catch {
    return undefined;
  }
}
