import {
  type CommandName,
  type Commands,
  type DesktopBridge,
  type IpcEnvelope,
  type IpcResult,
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

async function send<Result>(channel: string, envelope: IpcEnvelope): Promise<IpcResult<Result>> {
  const response = await fetch(`/${channel}`, { method: "POST", body: JSON.stringify({ ...envelope, authToken }) });
  const answer: IpcResult<Result> | { error: string } = await response.json();
  if ("error" in answer) throw new Error(answer.error);
  return answer;
}

async function query<Result>(name: string, payload: unknown): Promise<Result> {
  const key = JSON.stringify([name, payload]);
  const last = lists.get(key);
  const { result, change, edition } = await send<Result>(ipcChannels.query, { name, payload, edition: last?.edition });
  const answer = change && last ? (rebuildList(last.list, change) as Result) : result;
  if (edition && Array.isArray(answer)) lists.set(key, { list: frozen(answer), edition });
  return answer;
}

/** Lists outlive their load, so a change in place, which would stay for good, fails at once. */
function frozen(list: unknown[]): readonly unknown[] {
  for (const record of list) Object.freeze(record);
  return Object.freeze(list);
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
    const { result } = await send<Commands[typeof name]["result"]>(ipcChannels.command, { name, payload });
    holdToken(name, result);
    return result;
  },
  query: (name, payload) => query(name, payload),
};

Object.defineProperty(globalThis, "telvara", { value: Object.freeze(telvara) });
guardWindow();
