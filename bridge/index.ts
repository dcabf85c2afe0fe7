import {
  type CommandName,
  type Commands,
  type DesktopBridge,
  type IpcEnvelope,
  type IpcMessage,
  ipcChannels,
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
const lists = new Map<string, { list: readonly unknown[]; edition: number }>();

async function receive(channel: string, envelope: Partial<IpcEnvelope>): Promise<[IpcMessage, text: string]> {
  const response = await fetch(`/${channel}`, { method: "POST", body: JSON.stringify({ ...envelope, authToken }) });
  const message = await response.text();
  const end = message.indexOf("\n");
  return [JSON.parse(message.slice(0, end)), message.slice(end + 1)];
}

interface Answer {
  list: IpcMessage["list"];
  /** The result, or what the messages bring of a list. */
  contents: unknown[];
}

/** Reads all messages of an answer. While one is read, the next is on its way. */
async function send(channel: string, envelope: IpcEnvelope): Promise<Answer> {
  const [head, firstText] = await receive(channel, envelope);
  if (head.error !== undefined) throw new Error(head.error);
  const contents: unknown[] = [];
  let [message, text] = [head, firstText];
  for (;;) {
    const next = message.rest === undefined ? undefined : receive(channel, { rest: message.rest });
    if (!message.isCut) {
      contents.push(text ? JSON.parse(text) : undefined);
      text = "";
    }
    if (!next) return { list: head.list, contents };
    const [following, more] = await next;
    message = following;
    text += more;
  }
}

async function query<Result>(name: string, payload: unknown): Promise<Result> {
  const key = JSON.stringify([name, payload]);
  const last = lists.get(key);
  const { list, contents } = await send(ipcChannels.query, { name, payload, edition: last?.edition });
  if (!list) return contents[0] as Result;
  const added = frozen((contents as unknown[][]).flat());
  const answer = rebuildList(list.from === undefined ? [] : last!.list, { pieces: list.pieces, added });
  lists.set(key, { list: Object.freeze(answer), edition: list.edition });
  return (list.isOne ? answer[0] : answer) as Result;
}

/** Lists outlive their load, so a change in place, which would stay for good, fails at once. */
function frozen(records: unknown[]): unknown[] {
  for (const record of records) Object.freeze(record);
  return records;
}

function holdToken(name: CommandName, result: unknown): void {
  if (name === "auth.login" || name === "auth.logout") lists.clear();
  if (name === "auth.logout") authToken = undefined;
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
