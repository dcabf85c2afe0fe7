/*
 * Serves files from memory over HTTP on a free local port, and writes the manifest that describes
 * an installer. Requests are noted before they are answered, so those that end in 404 are listed
 * as well. The returned `files` is the object that the server reads, so a test can change it
 * between requests.
 */
import { createHash } from "node:crypto";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { onTestFinished } from "vitest";

type Answer = Buffer | string | ((request: IncomingMessage, response: ServerResponse) => void);

/** Serves these files on the local machine until the test ends. A function answers in its own way. */
export async function startFeed(files: Record<string, Answer>) {
  const requests: { name: string; range?: string }[] = [];
  const server = createServer((request, response) => {
    const name = request.url!.slice(1);
    const { range } = request.headers;
    requests.push({ name, range });
    const answer = files[name];
    // An empty file is still served, as only undefined counts as missing. For "bytes=100-" the
    // answer starts at byte 100; an end in the range is not read.
    if (answer === undefined) response.writeHead(404).end("404");
    else if (typeof answer === "function") answer(request, response);
    else if (range) response.writeHead(206).end(answer.slice(Number(/\d+/.exec(range))));
    else response.end(answer);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void server.close().closeAllConnections());
  return { address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, files, requests };
}

export function manifest(installer: Buffer, changes: Record<string, unknown> = {}): string {
  const sha512 = createHash("sha512").update(installer).digest("base64");
  // Size and hash fit the installer unless `changes`, spread last, replaces them.
  const fields = { version: "1.0.10", path: "setup.exe", size: installer.length, sha512, ...changes };
  return Object.entries(fields)
    .map(([name, value]) => `${name}: ${value}\n`)
    .join("");
}
