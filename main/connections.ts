import type { RequestInit as ProxiedRequest, ProxyAgent } from "undici";

// Every connection over HTTP begins here. Offices often reach the internet only through a proxy.

type FindProxy = (address: URL) => Promise<string | undefined>;

let systemProxy: FindProxy = async () => undefined;

/** Names the system's own setting. The environment comes before it, as with other programs. */
export function followSystemProxy(find: FindProxy): void {
  systemProxy = find;
}

/** Does what `fetch` does, through the proxy that the office uses for this address. */
export async function connectTo(address: string | URL, options: RequestInit): Promise<Response> {
  const proxy = await proxyFor(new URL(address));
  if (!proxy) return fetch(address, options);
  // Node's own `fetch` knows no proxies.
  const { fetch: fetchThrough, ProxyAgent } = await import("undici");
  const dispatcher = agents.get(proxy) ?? new ProxyAgent({ uri: proxy, proxyTunnel: false });
  agents.set(proxy, dispatcher);
  return (await fetchThrough(address, { ...(options as ProxiedRequest), dispatcher })) as unknown as Response;
}

/** They keep their connections for the next request. */
const agents = new Map<string, ProxyAgent>();

/** The address of the proxy, with its user and password where it has them. */
export async function proxyFor(address: URL): Promise<string | undefined> {
  if (isOwnMachine(address.hostname)) return undefined;
  const environment = variable("http_proxy") || variable("https_proxy");
  const proxy = environment
    ? variable(`${address.protocol.slice(0, -1)}_proxy`)
    : await systemProxy(address).catch(() => undefined);
  if (!proxy || isExempt(address, variable("no_proxy"))) return undefined;
  return /^\w+:\/\//.test(proxy) ? proxy : `http://${proxy}`;
}

function variable(name: string): string {
  return (process.env[name] || process.env[name.toUpperCase()] || "").trim();
}

function isOwnMachine(host: string): boolean {
  return /^(localhost|.+\.localhost|127\.[\d.]+|\[::1\])$/.test(host);
}

/** The list names hosts, or domains with all that is in them, some with a port. */
function isExempt({ hostname, port, protocol }: URL, list: string): boolean {
  const usedPort = port || (protocol === "https:" ? "443" : "80");
  return list.split(/[\s,]+/).some((entry) => {
    if (entry === "*") return true;
    const [, name = "", onlyPort] = /^(?:\*?\.)?(.+?)(?::(\d+))?$/.exec(entry.toLowerCase()) ?? [];
    const isNamed = name !== "" && (hostname === name || hostname.endsWith(`.${name}`));
    return isNamed && (!onlyPort || onlyPort === usedPort);
  });
}
