import { randomBytes, randomUUID } from "node:crypto";
import { open, readdir, readFile, rename } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, join } from "node:path";
import { messageOf } from "../../shared/text";
import { sha256 } from "../sha256";
import { isSystemError, localArchive, longestEnvelope, readStoredFile, replaceFile } from "../stored-files";
import { runProgram } from "./system";
import { protectForUser, unprotectForUser } from "./windows";

/**
 * The system's encryption for one user: a key that only the same user on the same system gets again. Texts are
 * encrypted with `seal` and read with `unseal`.
 */
export interface UserEncryption {
  /** The tag that the stored file carries. */
  readonly algorithm: string;
  /** The facility's name, as messages give it. */
  readonly name: string;
  /** Absent when the facility cannot be used. */
  readonly key?: Uint8Array;
  /** Gives the key a form in which a copy of the archive takes it along: its folder may be gone when the copy is needed. */
  protectKey?(): Promise<ProtectedKey>;
  /** Fails for another user or computer. */
  recallKey?(copy: ProtectedKey): Promise<Uint8Array>;
}

export interface ProtectedKey {
  /** Begins with whoever keeps the key. */
  algorithm: string;
  /** What the keeper gives the key for. */
  protectedKey: string;
}

/** One of the system's ways to keep a secret for its user. */
interface Keeper {
  readonly name: string;
  /** Keeps the secret, and gives the text with which `recall` finds it. */
  keep(secret: string): Promise<string>;
  recall(text: string): Promise<string>;
}

interface KeyRecord {
  keeper: KeeperName;
  secret: string;
}

type KeeperName = "windows-dpapi" | "macos-keychain" | "secret-service" | "user-file" | "user-home";

/** Where the keys lie of copies that somebody else may find: in the user's home, apart from every archive. */
function homeKeyPath(name: string): string {
  const folder = process.env["XDG_DATA_HOME"] || join(homedir(), ".local", "share");
  return join(folder, "telvara", "keys", basename(name));
}

const keepers: Record<KeeperName, Keeper> = {
  "windows-dpapi": {
    name: "Protezione dati di Windows",
    keep: async (secret) => (await protectForUser(Buffer.from(secret, "base64"))).toString("base64"),
    recall: async (text) => (await unprotectForUser(Buffer.from(text, "base64"))).toString("base64"),
  },
  "macos-keychain": {
    name: "Portachiavi di macOS",
    async keep(secret) {
      const account = randomUUID();
      // Commands are read from standard input: arguments can be seen by every user of the system.
      await runProgram("/usr/bin/security", ["-i"], `add-generic-password -s Telvara -a ${account} -w ${secret}\n`);
      return account;
    },
    recall: (account) =>
      runProgram("/usr/bin/security", ["find-generic-password", "-s", "Telvara", "-a", account, "-w"]),
  },
  "secret-service": {
    name: "Portachiavi del desktop",
    async keep(secret) {
      const archive = randomUUID();
      await runProgram(
        "secret-tool",
        ["store", "--label=Telvara", "application", "telvara", "archive", archive],
        secret,
      );
      return archive;
    },
    recall: (archive) => runProgram("secret-tool", ["lookup", "application", "telvara", "archive", archive]),
  },
  "user-file": {
    name: "Chiave personale dell'utente",
    keep: async (secret) => secret,
    recall: async (secret) => secret,
  },
  "user-home": {
    name: "Chiave personale dell'utente",
    async keep(secret) {
      // The same key has the same name, however many copies take it along.
      const name = sha256(`telvara:${secret}`);
      await replaceFile(homeKeyPath(name), secret);
      return name;
    },
    recall: (name) => readFile(homeKeyPath(name), "utf8"),
  },
};

/** The ways a system offers, the best first. */
const keepersOfSystem: Partial<Record<NodeJS.Platform, KeeperName[]>> = {
  win32: ["windows-dpapi"],
  darwin: ["macos-keychain"],
  linux: ["secret-service", "user-file"],
};

/**
 * Opens the key of a user-data folder, making it on first use. The folder's `user-key.json` says who keeps the key, so
 * that a keeper that is away for a while is never replaced by another with a new key while an archive needs the old one.
 */
export async function openUserEncryption(userDataDir: string): Promise<UserEncryption> {
  const path = join(userDataDir, "user-key.json");
  const names = keepersOfSystem[process.platform] ?? ["user-file"];
  try {
    return await openKey(path, names);
  } catch (error) {
    console.warn("Cifratura dell'utente non disponibile:", messageOf(error));
    if (isSystemError(error) || (await needsKey(userDataDir))) return withoutKey(path, names);
  }
  // Lost with another computer, or spoilt. Backups of that time may still need the old record.
  try {
    await rename(path, `${path}-${Date.now()}`);
    return await openKey(path, names);
  } catch (error) {
    console.warn("Nessuna nuova chiave:", messageOf(error));
    return withoutKey(path, names);
  }
}

async function openKey(path: string, names: KeeperName[]): Promise<UserEncryption> {
  const record = (await readRecord(path)) ?? (await createRecord(path, names));
  return { ...facility(record.keeper), key: await recallKey(record), protectKey: () => protectKey(record) };
}

async function recallKey({ keeper, secret }: KeyRecord): Promise<Uint8Array> {
  const key = Uint8Array.from(Buffer.from(await keepers[keeper].recall(secret), "base64"));
  if (key.length !== 32) throw new Error("La chiave conservata non e valida.");
  return key;
}

/** A record that holds the key itself protects nothing outside its folder. */
async function protectKey({ keeper, secret }: KeyRecord): Promise<ProtectedKey> {
  if (keeper !== "user-file") return { algorithm: algorithmOf(keeper), protectedKey: secret };
  return { algorithm: algorithmOf("user-home"), protectedKey: await keepers["user-home"].keep(secret) };
}

async function withoutKey(path: string, names: KeeperName[]): Promise<UserEncryption> {
  const record = await readRecord(path).catch(() => undefined);
  return facility(record?.keeper ?? names[0]!);
}

/**
 * Whether something in the folder opens with its key alone: also a log, or an unfinished write, of which the archive is
 * missing. A backup that was put back brings its own key, and an export needs none.
 */
async function needsKey(userDataDir: string): Promise<boolean> {
  const names = (await readdir(userDataDir)).filter((name) => name.startsWith(localArchive));
  if (!names.includes(localArchive)) return names.length > 0;
  const start = await readStart(join(userDataDir, localArchive));
  return !start.includes('"protectedKey"') && !/^\s*\{\s*"companies"/.test(start);
}

async function readStart(path: string): Promise<string> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(longestEnvelope), 0, longestEnvelope, 0);
    return buffer.toString("latin1", 0, bytesRead);
  } finally {
    await file.close();
  }
}

function algorithmOf(keeper: KeeperName): string {
  return `${keeper}/aes-256-gcm`;
}

function facility(keeper: KeeperName): UserEncryption {
  return {
    algorithm: algorithmOf(keeper),
    name: keepers[keeper].name,
    async recallKey({ algorithm, protectedKey: secret }) {
      const [keeper = ""] = algorithm.split("/");
      if (!Object.hasOwn(keepers, keeper)) throw new Error(`Cifratura ${algorithm} sconosciuta.`);
      return recallKey({ keeper: keeper as KeeperName, secret });
    },
  };
}

async function readRecord(path: string): Promise<KeyRecord | undefined> {
  const text = await readStoredFile(path);
  if (text === undefined) return undefined;
  const record: KeyRecord = JSON.parse(text);
  if (!Object.hasOwn(keepers, record.keeper)) throw new Error(`Il file ${path} non e valido.`);
  return record;
}

/** On disk before anything is encrypted with it: an archive without its key is lost. */
async function createRecord(path: string, names: KeeperName[]): Promise<KeyRecord> {
  const record = await keepNewKey(names);
  await replaceFile(path, `${JSON.stringify(record, null, 2)}\n`);
  return record;
}

async function keepNewKey([keeper, ...others]: KeeperName[]): Promise<KeyRecord> {
  if (!keeper) throw new Error("Nessun portachiavi utilizzabile.");
  const key = randomBytes(32).toString("base64");
  try {
    const secret = await keepers[keeper].keep(key);
    if ((await keepers[keeper].recall(secret)) === key) return { keeper, secret };
    throw new Error(`${keepers[keeper].name} non ha conservato la chiave.`);
  } catch (error) {
    if (others.length === 0) throw error;
    return keepNewKey(others);
  }
}
