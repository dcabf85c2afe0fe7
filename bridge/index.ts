import {
  type CommandName,
  type Commands,
  type DesktopBridge,
  type IpcEnvelope,
  ipcChannels,
} from "../shared/contracts";
import { guardWindow } from "./window-rules";

/** The arguments that the desktop shell starts this script with. */
declare const bridgeArguments: string[];

const editionArgument = "--tlr-edition=";
const edition = bridgeArguments.find((argument) => argument.startsWith(editionArgument))?.slice(editionArgument.length);

/** The only credential the page has. It lives as long as the page. */
let authToken: string | undefined;

async function send<Result>(channel: string, name: string, payload: unknown): Promise<Result> {
  const envelope: IpcEnvelope = { name, payload, authToken };
  const response = await fetch(`/${channel}`, { method: "POST", body: JSON.stringify(envelope) });
  const answer: { result: Result } | { error: string } = await response.json();
  if ("error" in answer) throw new Error(answer.error);
  return answer.result;
}

function holdToken(name: CommandName, result: unknown): void {
  if (name === "auth.logout") authToken = undefined;
  if (name !== "auth.login" || typeof result !== "object" || result === null) return;
  if ("token" in result) authToken = String(result.token);
}

const telvara: DesktopBridge = {
  edition: edition === "nimbra" ? "nimbra" : "standard",
  async command(name, payload) {
    const result = await send<Commands[typeof name]["result"]>(ipcChannels.command, name, payload);
    holdToken(name, result);
    return result;
  },
  query: (name, payload) => send(ipcChannels.query, name, payload),
};

Object.defineProperty(globalThis, "telvara", { value: Object.freeze(telvara) });
guardWindow();
