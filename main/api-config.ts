import { join } from "node:path";
import { messageOf } from "../shared/text";
import type { ApiConfig } from "./storage/api-client";
import { readStoredFile, replaceFile } from "./stored-files";

/** A configuration file, the user's own or the packaged one. */
interface ConfigFile {
  enabled?: boolean;
  baseUrl?: string;
  timeoutMs?: number;
}

const defaultTimeoutMs = 15_000;

/** Former addresses of the central server: a file that still names one follows the packaged address. */
const retiredServers = ["http://core.telvara.it:8080"];

/** The central server of this installation; nothing when it works without one. */
export async function loadApiConfig(userDataDir: string, packagedConfigPath?: string): Promise<ApiConfig | undefined> {
  const path = join(userDataDir, "api-config.json");
  const own = await loadConfigFile(path);
  const packaged = await loadPackagedConfig(packagedConfigPath);
  if (!packaged || (own && !shouldRefreshFromPackage(own, packaged))) return effectiveConfig(own ?? {});

  const refreshed: ConfigFile = {
    enabled: packaged.enabled ?? own?.enabled,
    baseUrl: packaged.baseUrl ?? own?.baseUrl,
    timeoutMs: packaged.timeoutMs ?? own?.timeoutMs,
  };
  await replaceFile(path, `${JSON.stringify(refreshed, null, 2)}\n`);
  return effectiveConfig(refreshed);
}

async function loadPackagedConfig(path: string | undefined): Promise<ConfigFile | undefined> {
  if (!path || process.env["TELVARA_API_AUTOCONFIG"] === "off") return undefined;
  return loadConfigFile(path);
}

async function loadConfigFile(path: string): Promise<ConfigFile | undefined> {
  try {
    const text = await readStoredFile(path);
    return text === undefined ? undefined : JSON.parse(text.replace(/^\uFEFF/, ""));
  } catch (error) {
    throw new Error(`Configurazione API non leggibile: ${messageOf(error)}`, { cause: error });
  }
}

/** Whether the packaged file replaces the user's own. A server that the user has chosen or switched off stays. */
function shouldRefreshFromPackage(own: ConfigFile, packaged: ConfigFile): boolean {
  const ownAddress = serverAddress(own.baseUrl);
  const packagedAddress = serverAddress(packaged.baseUrl);
  if (own.enabled === false || !packagedAddress) return false;
  if (!ownAddress) return true;
  if (ownAddress !== packagedAddress) return retiredServers.includes(ownAddress);
  return own.timeoutMs !== packaged.timeoutMs || own.enabled !== packaged.enabled;
}

/** The file's settings, as the environment overrides them. */
function effectiveConfig(file: ConfigFile): ApiConfig | undefined {
  const { TELVARA_API_ENABLED, TELVARA_API_URL, TELVARA_API_TIMEOUT_MS } = process.env;
  const enabled = TELVARA_API_ENABLED ? isYes(TELVARA_API_ENABLED) : file.enabled;
  const baseUrl = serverAddress(TELVARA_API_URL ?? file.baseUrl);
  const timeoutMs = Number(TELVARA_API_TIMEOUT_MS || (file.timeoutMs ?? defaultTimeoutMs));
  if (!Number.isFinite(timeoutMs)) throw new Error("Variabile TELVARA_API_TIMEOUT_MS non valida.");
  return enabled === false || !baseUrl ? undefined : { baseUrl, timeoutMs };
}

function isYes(value: string): boolean {
  return ["1", "true", "yes", "si"].includes(value.toLowerCase());
}

function serverAddress(value: string | undefined): string {
  return (value ?? "").trim().replace(/\/+$/, "");
}
