import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { afterAll } from "vitest";
import type { Desktop } from "../../main/desktop";
import { requestHandler } from "../../main/ipc";
import { registerSession, type Sessions } from "../../main/ipc/sessions";
import { AppServices } from "../../main/services/app-services";
import { requireUserAccount } from "../../main/services/common/company-scope";
import { applyChange, freeze, withSecurityEvent } from "../../main/storage/changes";
import type { DataStore } from "../../main/storage/data-store";
import { createSeedData } from "../../main/storage/seed";
import { createSessionUser } from "../../shared/auth";
import { startingCompany } from "../../shared/companies";
import {
  type CommandName,
  type Commands,
  type Company,
  type Counterparty,
  ipcChannels,
  type Queries,
  type QueryName,
  type Snapshot,
  type UserAccount,
} from "../../shared/contracts";

/** A user of each role. All but the platform's work for "company-initial" alone, not for "company-other". */
const people = {
  platform: "role-platform",
  admin: "role-admin",
  accountant: "role-accountant",
  operator: "role-operator",
  studio: "role-studio",
  support: "role-customer-care",
};

/** A company past its set-up, with data of its own in place of those that a new archive invents. */
export function realCompany(): Company {
  const numbers = { partitaIva: "01234567897", codiceFiscale: "01234567897" };
  return { ...startingCompany(), ...numbers, ragioneSociale: "Officina Bellini S.r.l." };
}

/** A customer of the company to whom it can issue invoices; `invoice` of the books names it. */
export const rossi: Counterparty = {
  id: "rossi",
  companyId: "company-initial",
  denominazione: "Rossi Spa",
  partitaIva: "01234567890",
  codiceFiscale: "01234567890",
  codiceSdi: "ABC1234",
  pec: "",
  indirizzo: "Via Roma 1",
  comune: "Roma",
  provincia: "RM",
  cap: "00100",
  paese: "IT",
};

/** A new archive with a second company and a user of each role, whose id is the role's short name. */
export function office(): Snapshot {
  const seed = createSeedData();
  const [initial] = seed.companies;
  const users = Object.entries(people).map(([id, roleId]): UserAccount => {
    const scope = id === "platform" ? "platform" : "company";
    const account = { id, email: `${id}@telvara.test`, fullName: `Utente ${id}`, passwordHash: "", active: true };
    return { ...account, scope, companyIds: ["company-initial"], roleIds: [roleId] };
  });
  return {
    ...seed,
    companies: [initial!, { ...initial!, id: "company-other", ragioneSociale: "Altra azienda S.r.l." }],
    users: [...seed.users, ...users],
  };
}

/**
 * The application without its window: requests take the road of the page's, with a session, over an archive in memory.
 *
 *     const app = application({ invoices: [invoice] });
 *     const [first] = await app.ask("accountant", "invoices.list");
 *     await expect(app.command("operator", "invoice.issue", { invoiceId: "f1" })).rejects.toThrow("...");
 */
export function application(parts: Partial<Snapshot> = {}, installation: Partial<Desktop> = {}) {
  const store = new MemoryStore({ ...office(), ...parts });
  const sessions: Sessions = new Map();
  const tokens = new Map<string, string>();
  const opened: string[] = [];
  const services = new AppServices(store, { ...desktop(opened), ...installation });
  const handle = requestHandler({ services, sessions });

  /** The token of a signed-in user, by the id of his account. */
  function tokenOf(userId: string): string {
    const known = tokens.get(userId);
    if (known) return known;
    const session = createSessionUser(store.data, requireUserAccount(store.data, userId));
    const { token } = registerSession(sessions, session);
    tokens.set(userId, token);
    return token;
  }

  return {
    store,
    services,
    handle,
    /** What the desktop was asked to open or show. */
    opened,
    /** The document as it stands now. */
    get data(): Snapshot {
      return store.data;
    },
    async ask<Name extends QueryName>(
      userId: string,
      name: Name,
      payload?: Queries[Name]["payload"],
    ): Promise<Queries[Name]["result"]> {
      return sent(await handle(ipcChannels.query, sent({ name, payload, authToken: tokenOf(userId) })));
    },
    async command<Name extends CommandName>(
      userId: string,
      name: Name,
      payload?: Commands[Name]["payload"],
    ): Promise<Commands[Name]["result"]> {
      return sent(await handle(ipcChannels.command, sent({ name, payload, authToken: tokenOf(userId) })));
    },
  };
}

/** Data as it arrives on the other side: a copy, and only what JSON can say. */
function sent<Arrived>(value: unknown): Arrived {
  const { arrived } = JSON.parse(JSON.stringify({ arrived: value }));
  return arrived;
}

const folder = mkdtempSync(join(tmpdir(), "telvara-"));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

export class MemoryStore implements DataStore {
  data: Snapshot;

  constructor(snapshot: Snapshot) {
    this.data = freeze(snapshot);
  }

  async load(): Promise<Snapshot> {
    return this.data;
  }

  async save(): Promise<void> {}

  async mutate<Result>(change: (draft: Snapshot) => Result): Promise<Result> {
    const { next, result } = applyChange(this.data, change);
    this.data = next;
    return result;
  }

  async appendSecurityEvent(event: Parameters<DataStore["appendSecurityEvent"]>[0]): Promise<void> {
    await this.mutate((draft) => withSecurityEvent(draft, event));
  }

  getBaseDir(): string {
    return folder;
  }

  getStorageLabel(): string {
    return join(folder, "telvara-data.json");
  }

  async exportBackupContent() {
    return JSON.stringify({ encrypted: true, payload: "" });
  }
}

/** A desktop that only notes what it was asked to open or show. */
export function desktop(opened: string[] = []): Desktop {
  const open = async (target: string) => {
    opened.push(target);
  };
  return {
    isPackaged: false,
    edition: "standard",
    version: "1.0.0",
    userDataDir: folder,
    resourcesDir: resolve("resources"),
    encryption: { algorithm: "test", name: "Chiave di prova", key: new Uint8Array(32) },
    showErrorBox: async () => {},
    openPath: open,
    showInFolder: open,
    quit: () => {},
  };
}
