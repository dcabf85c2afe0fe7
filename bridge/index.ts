import {
  type CommandName,
  type Commands,
  type DesktopBridge,
  type IpcEnvelope,
  type IpcMessage,
  ipcChannels,
  sessionEnded,
} from "../shared/contracts";
import { rebuildList } from "../shared/list-changes";
import { guardWindow } from "./window-rules";

/** The arguments that the desktop shell starts this script with. */
declare const bridgeArguments: string[];

const editionArgument = "--tlr-edition=";
const edition = bridgeArguments.find((argument) => argument.startsWith(editionArgument))?.slice(editionArgument.length);

/** The only credential the page has. It lives as long as the page. */
let authToken: string | undefined;

/** The lists that this session has been sent, by query: what has not changed in them is not sent again. */
const lists = new Map<string, { result: unknown; list: readonly unknown[]; edition: number }>();

type Message = [IpcMessage, text: string];

interface Waiting {
  envelope: Partial<IpcEnvelope>;
  take: (message: Message) => void;
  fail: (reason: unknown) => void;
}

/** What goes out next, by channel. */
const outgoing = new Map<string, Waiting[]>();

/** Requests that are made in one go travel together. */
function receive(channel: string, envelope: Partial<IpcEnvelope>): Promise<Message> {
  return new Promise((take, fail) => {
    const group = outgoing.get(channel);
    if (group) return group.push({ envelope, take, fail });
    outgoing.set(channel, [{ envelope, take, fail }]);
    void Promise.resolve().then(() => dispatch(channel));
  });
}

/** In characters: the way to the main process holds no more, and nothing that is taken there comes near to it. */
const longestRequest = 100_000_000;

/** What is too long to be sent is refused by itself. */
function textOfRequest({ envelope, fail }: Waiting): string | undefined {
  try {
    const text = JSON.stringify({ ...envelope, authToken });
    if (text.length <= longestRequest) return text;
  } catch {
    // No text holds that much.
  }
  fail(new Error("File troppo grande: la richiesta non e stata inviata."));
  return undefined;
}

async function dispatch(channel: string): Promise<void> {
  const waiting = outgoing.get(channel) ?? [];
  outgoing.delete(channel);
  const texts = waiting.map(textOfRequest);
  const group = waiting.filter((_, place) => texts[place] !== undefined);
  if (group.length === 0) return;
  try {
    const body = `[${texts.filter(Boolean).join()}]`;
    const response = await fetch(`/${channel}`, { method: "POST", body });
    const lines = (await textOf(response)).split("\n");
    for (const [place, { take }] of group.entries()) take([JSON.parse(lines[2 * place]!), lines[2 * place + 1]!]);
  } catch (failure) {
    for (const { fail } of group) fail(failure);
  }
}

/** Long answers come packed. */
function textOf(response: Response): Promise<string> {
  if (response.headers.get("content-type") !== "application/gzip") return response.text();
  return new Response(response.body!.pipeThrough(new DecompressionStream("gzip"))).text();
}

interface Answer {
  list: IpcMessage["list"];
  /** The result, or what the messages bring of a list. */
  contents: unknown[];
}

/** Reads all messages of an answer. While one is read, the next is on its way. */
async function send(channel: string, envelope: IpcEnvelope): Promise<Answer> {
  const askedWith = authToken;
  const answer: Answer = { list: undefined, contents: [] };
  let text = "";
  let next: Promise<Message> | undefined = receive(channel, envelope);
  while (next) {
    const [{ error, endsSession, list, isCut, rest }, more]: Message = await next;
    if (endsSession && askedWith === authToken) forgetSession();
    if (error !== undefined) throw Object.assign(new Error(error), endsSession && { name: sessionEnded });
    next = rest === undefined ? undefined : receive(channel, { rest });
    // Lets it set out.
    if (next) await Promise.resolve();
    answer.list ??= list;
    text += more;
    if (isCut) continue;
    answer.contents.push(text ? JSON.parse(text) : undefined);
    text = "";
  }
  return answer;
}

async function query<Result>(name: string, payload: unknown): Promise<Result> {
  const key = JSON.stringify([name, payload]);
  const last = lists.get(key);
  const { list: news, contents } = await send(ipcChannels.query, { name, payload, edition: last?.edition });
  if (!news) return contents[0] as Result;
  const { edition, from, pieces, within } = news;
  const added = frozen((contents as unknown[][]).flat());
  const list = Object.freeze(rebuildList(from === undefined ? [] : last!.list, { pieces, added }));
  const { field = "", others } = within ?? {};
  const result = within ? (others ? { ...others, ...(field && { [field]: list }) } : last?.result) : list;
  lists.set(key, { result, list, edition });
  return result as Result;
}

/** Lists outlive their load, so a change in place, which would stay for good, fails at once. */
function frozen(records: unknown[]): unknown[] {
  for (const record of records) Object.freeze(record);
  return records;
}

function forgetSession(): void {
  lists.clear();
  authToken = undefined;
}

function holdToken(name: CommandName, result: unknown): void {
  if (name === "auth.login") lists.clear();
  if (name === "auth.logout") forgetSession();
  if (name !== "auth.login" || typeof result !== "object" || result === null) return;
  if ("token" in result) authToken = String(result.token);
}

const telvara: DesktopBridge = {
  edition: edition === "nimbra" ? "nimbra" : "standard",
  async command(name, payload) {
    const { contents } = await send(ipcChannels.command, { name, payload });
    const [result] = contents as [Commands[typeof name]["result"]];
    holdToken(name, result);
    return result;
  },
  query: (name, payload) => query(name, payload),
};

Object.defineProperty(globalThis, "telvara", { value: Object.freeze(telvara) });
guardWindow();
