import { connectTo } from "../../connections";
import { failureReason } from "../../failures";

/** A version that a feed announces, with its installer. */
export interface Release {
  version: string;
  installer: URL;
  size: number;
  /** In base64. */
  sha512: string;
}

/** There was no answer, or only a part of it. The text begins as a browser's would. */
export class ConnectionFailure extends Error {
  constructor(cause: unknown) {
    super(`net::${failureReason(cause)}`, { cause });
  }
}

/** Reads what the feed's `latest.yml` announces. */
export async function readRelease(feed: string): Promise<Release> {
  const address = new URL("latest.yml", `${feed}/`);
  const answer = await request(address, { signal: AbortSignal.timeout(30_000) });
  if (answer.status === 404) throw new Error("latest.yml: 404");
  if (!answer.ok) throw new Error(`Il server degli aggiornamenti ha risposto ${answer.status}.`);
  const text = await answer.text().catch((error) => Promise.reject(new ConnectionFailure(error)));

  const fields = [...text.matchAll(/^(\w+): *(.+?) *\r?$/gm)].map(([, name, value]) => [name, value]);
  const { version, path, size, sha512 = "" } = Object.fromEntries(fields);
  const isComplete = /^\d+\.\d+\.\d+$/.test(version) && path && size > 0 && Buffer.from(sha512, "base64").length === 64;
  if (!isComplete) throw new Error("Il manifest del canale update non e valido.");
  return { version, installer: new URL(path, address), size: Number(size), sha512 };
}

export function isNewer(version: string, installed: string): boolean {
  return version.localeCompare(installed, "en", { numeric: true }) > 0;
}

/** What a feed says will run on this computer: only an encrypted connection, or none at all, keeps others out of it. */
export async function request(address: URL, options: RequestInit): Promise<Response> {
  const isLocal = ["127.0.0.1", "[::1]", "localhost"].includes(address.hostname);
  if (address.protocol !== "https:" && !isLocal) throw new Error("Il canale update deve usare https.");
  try {
    return await connectTo(address, { ...options, redirect: "manual" });
  } catch (error) {
    throw new ConnectionFailure(error);
  }
}
