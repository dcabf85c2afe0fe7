import { readFile } from "node:fs/promises";
import { extname, resolve, sep } from "node:path";
import { promisify } from "node:util";
import { constants, gzip } from "node:zlib";
import { type IpcEnvelope, ipcChannels, sessionEnded } from "../../shared/contracts";
import { describeList } from "../../shared/list-changes";
import { messageOf } from "../../shared/text";
import { safeOrigin } from "./addresses";
import { type Answer, laterMessage, longestText, messagesOf } from "./answer-messages";

type IpcChannel = (typeof ipcChannels)[keyof typeof ipcChannels];

/** Answers one request of the page. A failure carries the sentence that the user reads. */
export type RequestHandler = (channel: IpcChannel, envelope: IpcEnvelope) => Promise<unknown>;

interface PageRequest {
  method: string;
  url: string;
  /** The window wants to show what it gets. */
  isNavigation: boolean;
  body: Buffer;
}

export interface PageAnswer {
  status: number;
  type?: string;
  body?: Buffer;
}

export interface PageSource {
  /** The address that the window shows. */
  home: string;
  /** The folder with the page's files; without one the address is a development server, which answers by itself. */
  files?: string;
}

const fileTypes: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".map": "application/json",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".woff2": "font/woff2",
};

/** The window stays where it is when a navigation brings no content. */
const stay: PageAnswer = { status: 204 };
const refused: PageAnswer = { status: 403 };

/** What the page gets for a request; nothing when the network may answer it. */
export async function answerPage(
  source: PageSource,
  handle: RequestHandler,
  request: PageRequest,
): Promise<PageAnswer | undefined> {
  const { pathname, href } = new URL(request.url);
  if (safeOrigin(request.url) !== safeOrigin(source.home)) return request.isNavigation ? stay : refused;
  if (request.isNavigation && source.files && href !== source.home) return stay;

  const channel = Object.values(ipcChannels).find((name) => pathname === `/${name}`);
  if (channel) return request.method === "POST" ? answerChannel(channel, handle, request.body) : refused;
  if (!source.files) return undefined;
  return fileAnswer(source.files, pathname === "/" ? "/index.html" : decodeURIComponent(pathname));
}

/** Answers requests that have come together: each with a message of its own, as far as they fit into one. */
async function answerChannel(channel: IpcChannel, handle: RequestHandler, body: Buffer): Promise<PageAnswer> {
  const envelopes: IpcEnvelope[] = JSON.parse(body.toString("utf8"));
  const answers = await Promise.all(envelopes.map((envelope) => answerTo(channel, handle, envelope)));
  let messages = "";
  for (const answer of answers) messages += `${messages.length < longestText ? nextMessage(answer) : later(answer)}\n`;
  return textAnswer(Buffer.from(messages));
}

const packed = promisify(gzip);

/** Long texts are packed: the pipe to the browser takes far longer for them than packing does. */
async function textAnswer(text: Buffer): Promise<PageAnswer> {
  if (text.length < 100_000) return { status: 200, type: "text/plain; charset=utf-8", body: text };
  return { status: 200, type: "application/gzip", body: await packed(text, { level: constants.Z_BEST_SPEED }) };
}

/** An answer of which the page has still to get messages. */
interface Unfinished {
  number: number;
  messages: ReturnType<typeof messagesOf>;
}

/** What the page has been sent in its present session. */
const sent = {
  authToken: undefined as string | undefined,
  /** The lists, by query. */
  lists: new Map<string, { answer: object; list: readonly unknown[]; edition: number }>(),
  unfinished: new Map<number, Unfinished>(),
};
let lastAnswer = 0;
/** Never given twice: a list of an earlier session must not pass for one of this. */
let lastEdition = 0;

async function answerTo(channel: IpcChannel, handle: RequestHandler, envelope: IpcEnvelope): Promise<Unfinished> {
  const { authToken, rest } = envelope;
  if (sent.authToken !== authToken) Object.assign(sent, { authToken, lists: new Map(), unfinished: new Map() });
  const known = sent.unfinished.get(rest ?? 0);
  if (known) return known;

  const answer = await handle(channel, envelope).then(
    (result) => (channel === ipcChannels.query && isObject(result) ? listAnswer(envelope, result) : { result }),
    (error): Answer => ({ head: { error: messageOf(error), endsSession: error?.name === sessionEnded || undefined } }),
  );
  lastAnswer += 1;
  return { number: lastAnswer, messages: messagesOf(answer, lastAnswer) };
}

function nextMessage(answer: Unfinished): string {
  const { text, isLast } = answer.messages.next().value!;
  if (isLast) sent.unfinished.delete(answer.number);
  else sent.unfinished.set(answer.number, answer);
  return text;
}

/** In place of a message that doesn't fit beside the others: the page asks for it by itself. */
function later(answer: Unfinished): string {
  sent.unfinished.set(answer.number, answer);
  return laterMessage(answer.number);
}

function isObject(result: unknown): result is object {
  return typeof result === "object" && result !== null;
}

/** The longest list among the fields of an object. */
function longestList(answer: object): [field: string, list: readonly unknown[]] {
  const lists = Object.entries(answer).filter((entry): entry is [string, unknown[]] => Array.isArray(entry[1]));
  return lists.reduce((longest, one) => (one[1].length > longest[1].length ? one : longest), ["", []]);
}

/** Says of a list only what is new in it, when the page still has the last one; likewise of an object that holds one. */
function listAnswer({ name, payload, edition: known }: IpcEnvelope, answer: object): Answer {
  const query = JSON.stringify([name, payload]);
  const last = sent.lists.get(query);
  const from = last?.edition === known ? known : undefined;
  lastEdition += 1;
  const edition = lastEdition;
  const [field, list] = Array.isArray(answer) ? [undefined, answer] : longestList(answer);
  sent.lists.set(query, { answer, list, edition });

  const { pieces, added } = describeList(from === undefined ? [] : last!.list, list);
  const isLast = from !== undefined && last?.answer === answer;
  const within =
    field === undefined ? undefined : { field, others: isLast ? undefined : { ...answer, [field]: undefined } };
  return { head: { list: { edition, from, pieces, within } }, records: added };
}

async function fileAnswer(folder: string, name: string): Promise<PageAnswer> {
  const path = resolve(folder, `.${name}`);
  const type = fileTypes[extname(path)];
  if (!type || !path.startsWith(resolve(folder) + sep)) return { status: 404 };
  try {
    return { status: 200, type, body: await readFile(path) };
  } catch {
    return { status: 404 };
  }
}
