import type { CommandName, Commands, Queries, QueryName, Scope, Snapshot } from "../../shared/contracts";
import type { AppServices } from "./app-services";

/** Answers from the document as it stands. Few queries need the services: those about the store or the desktop. */
export type QueryService<Name extends QueryName> = (
  snapshot: Snapshot,
  scope: Scope,
  payload: NonNullable<Queries[Name]["payload"]>,
  services: AppServices,
) => Queries[Name]["result"];

/** Changes the document, inside `mutate`. */
type ChangeService<Name extends CommandName> = (
  draft: Snapshot,
  scope: Scope,
  payload: NonNullable<Commands[Name]["payload"]>,
) => Commands[Name]["result"];

/** Waits for files, the network or the desktop, and changes the document by short mutations of its own. */
type OperationService<Name extends CommandName> = (
  services: AppServices,
  scope: Scope,
  payload: NonNullable<Commands[Name]["payload"]>,
) => Promise<Commands[Name]["result"]>;

/**
 * What an area offers to the page, each request beside the function that serves it. A command stands either among the
 * changes or among the operations. A missing payload arrives as an empty object. Tables are written with
 * `satisfies AreaRequests`, so that `registry.ts` knows their names. Who may send a request stands in
 * `shared/rights.ts`: a new one doesn't compile without its line there.
 */
export interface AreaRequests {
  queries?: { [Name in QueryName]?: QueryService<Name> };
  changes?: { [Name in CommandName]?: ChangeService<Name> };
  operations?: { [Name in CommandName]?: OperationService<Name> };
  /** What the area does by itself, from the start of the application on. */
  start?: (services: AppServices) => void;
  /**
   * What older archives don't say is written down once, for whom the user may: by whoever signs in first, since the
   * central archive is open to signed-in users alone.
   */
  completeArchive?: (services: AppServices, scope: Scope) => Promise<void>;
}
