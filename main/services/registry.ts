/*
 * Joins the tables of all areas into one map of queries and one of commands. Both are built when
 * the module loads, so a name served twice within one map stops it right there. Operations enter
 * the command map as they are, while changes are first wrapped to run inside store.mutate.
 * Starting the areas and completing an older archive follow the order of the list.
 */
import type { Queries, QueryName, Scope, Snapshot } from "../../shared/contracts";
import { accountingRequests } from "./accounting/requests";
import type { AppServices } from "./app-services";
import { assistantRequests } from "./assistant/requests";
import { balanceRequests } from "./balance/requests";
import { cashRequests } from "./cash/requests";
import { checksRequests } from "./checks/requests";
import { conservationRequests } from "./conservation/requests";
import { dashboardRequests } from "./dashboard/requests";
import { invoicingRequests } from "./invoicing/requests";
import { kanbanRequests } from "./kanban/requests";
import { managementRequests } from "./management/requests";
import { pecRequests } from "./pec/requests";
import { registriesRequests } from "./registries/requests";
import type { AreaRequests, QueryService } from "./requests";
import { exportSecurityData } from "./security/data-export";
import { securityRequests } from "./security/requests";
import { studioRequests } from "./studio/requests";
import { supportRequests } from "./support/requests";
import { taxesRequests } from "./taxes/requests";
import { updatesRequests } from "./updates/requests";
import { usersRequests } from "./users/requests";
import { vatRequests } from "./vat/requests";

/** What a user may take with him the areas say themselves, so this stands above them. */
const dataExport = {
  operations: {
    "security.exportData": (services, scope) =>
      exportSecurityData(services, scope, (data, name, payload) => ask(services, data, scope, name, payload)),
  },
} satisfies AreaRequests;

/** The tables of all areas, from the ground up. */
const areas = [
  usersRequests,
  registriesRequests,
  managementRequests,
  invoicingRequests,
  accountingRequests,
  cashRequests,
  pecRequests,
  conservationRequests,
  vatRequests,
  taxesRequests,
  securityRequests,
  balanceRequests,
  dashboardRequests,
  checksRequests,
  studioRequests,
  kanbanRequests,
  assistantRequests,
  supportRequests,
  updatesRequests,
  dataExport,
] as const;

/**
 * The condition is always true; it is there to make the type go through the areas one by one.
 * Without it, keyof would see only the keys that all areas share.
 */
type NamesOf<Area> = Area extends unknown ? { [Kind in keyof Area]: keyof Area[Kind] }[keyof Area] : never;
export type ServedByAreas = NamesOf<(typeof areas)[number]>;

/**
 * The payload is never so that services with different payload types all fit into one map.
 */
type Query = (snapshot: Snapshot, scope: Scope, payload: never, services: AppServices) => unknown;
type Change = (draft: Snapshot, scope: Scope, payload: never) => unknown;
type Command = (services: AppServices, scope: Scope, payload: never) => Promise<unknown>;

const tables: readonly AreaRequests[] = areas;

export const queries: ReadonlyMap<string, Query> = uniqueNames(
  tables.flatMap((area) => entriesOf<Query>(area.queries)),
);

/**
 * Lets the data export run any query on the snapshot it already has. It reads the map only when
 * called, which is why dataExport can refer to it before the map is built.
 */
function ask<Name extends QueryName>(
  services: AppServices,
  data: Snapshot,
  scope: Scope,
  name: Name,
  payload: Queries[Name]["payload"],
): Queries[Name]["result"] {
  // The map knows names only as strings, so the cast restores the link between a name and its
  // payload and result.
  const answer = queries.get(name) as QueryService<Name>;
  return answer(data, scope, payload ?? {}, services);
}

export const commands: ReadonlyMap<string, Command> = uniqueNames([
  ...tables.flatMap((area) => entriesOf<Command>(area.operations)),
  ...tables.flatMap((area) => entriesOf<Change>(area.changes)).map(([name, change]) => [name, stored(change)] as const),
]);

export function startAreas(services: AppServices): void {
  for (const { start } of tables) start?.(services);
}

/** Nobody is kept out by it: what could not be written is written at another sign-in. */
export async function completeArchive(services: AppServices, scope: Scope): Promise<void> {
  // One area after another, each awaited. A failure is logged and the next area still gets its
  // turn; an area without this step is skipped along with its catch.
  for (const area of tables) {
    await area
      .completeArchive?.(services, scope)
      .catch((error) => console.warn("Archivio precedente non completato:", error));
  }
}

/**
 * Gives a change the form of a command: the draft comes from the store, and the change itself
 * never gets the services.
 */
function stored(change: Change): Command {
  return ({ store }, scope, payload) => store.mutate((draft) => change(draft, scope, payload));
}

function entriesOf<Service>(table: { [name: string]: Service | undefined } = {}): [string, Service][] {
  return Object.entries(table).filter((entry): entry is [string, Service] => entry[1] !== undefined);
}

function uniqueNames<Service>(entries: (readonly [string, Service])[]): Map<string, Service> {
  const table = new Map(entries);
  // A map keeps one entry for each name, so a smaller size betrays a duplicate: three entries with
  // two equal names give a size of 2.
  if (table.size === entries.length) return table;
  const names = entries.map(([name]) => name);
  // Keeps each name that has already occurred further ahead: from a, b, a the message names a.
  const twice = names.filter((name, position) => names.indexOf(name) !== position);
  throw new Error(`More than one area serves ${twice.join(", ")}.`);
}
