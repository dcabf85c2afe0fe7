import { readFile } from "node:fs/promises";
import { extname, resolve, sep } from "node:path";
import { type IpcEnvelope, type IpcResult, ipcChannels } from "../../shared/contracts";
import { describeList } from "../../shared/list-changes";
import { messageOf } from "../../shared/text";
import { safeOrigin } from "./addresses";

export type IpcChannel = (typeof ipcChannels)[keyof typeof ipcChannels];

/** Answers one request of the page. A failure carries the sentence that the user reads. */
export type RequestHandler = (channel: IpcChannel, envelope: IpcEnvelope) => Promise<unknown>;

export interface PageRequest {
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

async function answerChannel(channel: IpcChannel, handle: RequestHandler, body: Buffer): Promise<PageAnswer> {
  const envelope: IpcEnvelope = JSON.parse(body.toString("utf8"));
  const answer = await handle(channel, envelope).then(
    (result) => (channel === ipcChannels.query && Array.isArray(result) ? listAnswer(envelope, result) : { result }),
    (error) => ({ error: messageOf(error) }),
  );
  return { status: 200, type: "application/json", body: Buffer.from(JSON.stringify(answer)) };
}

/** The lists that the page has been sent in its present session, by query. */
const sent = {
  authToken: undefined as string | undefined,
  lists: new Map<string, { list: unknown[]; edition: number }>(),
};
let editions = 0;

function listAnswer({ name, payload, authToken, edition }: IpcEnvelope, list: unknown[]): Partial<IpcResult> {
  if (sent.authToken !== authToken) Object.assign(sent, { authToken, lists: new Map() });
  const query = JSON.stringify([name, payload]);
  const last = sent.lists.get(query);
  editions += 1;
  sent.lists.set(query, { list, edition: editions });
  if (!last || last.edition !== edition) return { result: list, edition: editions };
  return { change: describeList(last.list, list), edition: editions };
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
