import { setTimeout as delay } from "node:timers/promises";
import { askProxyScript, type ProxySetting, readProxySetting } from "./windows";

const longestSearchMs = 5000;
/** A laptop moves from one network to another. */
const answerIsGoodForMs = 60_000;
const answers = new Map<string, { since: number; proxies: Promise<string | undefined> }>();

/** The proxy for an address: what the office's script says, or else what the user's setting names. */
export async function proxyOfWindows(address: URL): Promise<string | undefined> {
  const setting = await readProxySetting();
  if (!setting) return undefined;
  const hasScript = setting.detects || setting.script !== "";
  const asked = hasScript ? scriptAnswer(address, setting.script) : undefined;
  const found = await Promise.race([asked, delay(longestSearchMs, undefined, { ref: false })]);
  return found === undefined ? namedProxy(address, setting) : listedProxy(address, found);
}

function scriptAnswer({ origin, href }: URL, script: string): Promise<string | undefined> {
  const last = answers.get(origin);
  if (last && Date.now() - last.since < answerIsGoodForMs) return last.proxies;
  const proxies = askProxyScript(href, script);
  answers.set(origin, { since: Date.now(), proxies });
  return proxies;
}

/** The exceptions name hosts, with asterisks, and all those without a dot as "<local>". */
export function namedProxy(
  address: URL,
  { proxy, exceptions }: Pick<ProxySetting, "proxy" | "exceptions">,
): string | undefined {
  const { hostname } = address;
  const isException = exceptions.split(/[\s;]+/).some((entry) => {
    if (entry === "<local>") return !hostname.includes(".");
    const pattern = entry.replace(/^\w+:\/\//, "").replace(/[.+?^${}()|[\]\\]/g, "\\$&");
    return new RegExp(`^${pattern.replaceAll("*", ".*")}$`, "i").test(hostname);
  });
  return isException ? undefined : listedProxy(address, proxy);
}

/** One for all, or one for each protocol: "http=proxy:8080;https=proxy:8443". */
function listedProxy({ protocol }: URL, proxies: string): string | undefined {
  const entries = proxies.split(/[\s;]+/).filter(Boolean);
  const own = entries.find((entry) => entry.toLowerCase().startsWith(protocol.replace(":", "=")));
  return own ? own.slice(protocol.length) : entries.find((entry) => !entry.includes("="));
}
