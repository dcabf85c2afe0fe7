import { readFileSync } from "node:fs";
import { performance } from "node:perf_hooks";
import { createContext, runInContext } from "node:vm";
import { gunzipSync } from "node:zlib";
import { answerPage, type RequestHandler } from "../../main/desktop/page-answers";
import type { DesktopBridge } from "../../shared/contracts";

/** A page with its bridge, whose requests are answered by `fetch`. */
export function pageWith(fetch: object, bridgeArguments: string[] = []): DesktopBridge {
  const addEventListener = () => {};
  const browser = { fetch, addEventListener, navigation: { addEventListener }, Response, DecompressionStream };
  const page = createContext({ bridgeArguments, ...browser });
  runInContext(readFileSync("dist/bridge.js", "utf8"), page);
  return page["telvara"];
}

/**
 * A page over the real channel, whose requests `handle` answers. Notes of each message that it gets how long it is, and
 * how many milliseconds the main process took for it.
 */
export function pageOver(handle: RequestHandler) {
  const sizes: number[] = [];
  const times: number[] = [];
  const fetch = async (channel: string, { body }: { body: string }) => {
    const request = { method: "POST", url: `https://telvara${channel}`, isNavigation: false, body: Buffer.from(body) };
    const start = performance.now();
    const answer = await answerPage({ home: "https://telvara/" }, handle, request);
    times.push(performance.now() - start);
    const { type = "", body: sent = Buffer.of() } = answer!;
    // Not every text gets shorter when it is packed.
    sizes.push((type === "application/gzip" ? gunzipSync(sent) : sent).length);
    return new Response(new Uint8Array(sent), { headers: { "content-type": type } });
  };
  return { telvara: pageWith(fetch), sizes, times };
}
