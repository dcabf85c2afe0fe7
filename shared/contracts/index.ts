import type { ListChange } from "../list-changes";
import type { AccountingCommands, AccountingQueries } from "./accounting";
import type { AdministrationCommands, AdministrationQueries } from "./administration";
import type { AssistantCommands, AssistantQueries } from "./assistant";
import type { CoreCommands, CoreQueries } from "./core";
import type { InvoicingCommands, InvoicingQueries } from "./invoicing";
import type { StudioCommands, StudioQueries } from "./studio";

export type * from "./accounting";
export type * from "./administration";
export type * from "./assistant";
export type * from "./core";
export type * from "./invoicing";
export type * from "./request";
export * from "./snapshot";
export type * from "./studio";

/** Every request that reads. */
export interface Queries
  extends CoreQueries,
    InvoicingQueries,
    AccountingQueries,
    StudioQueries,
    AssistantQueries,
    AdministrationQueries {}

/** Every request that changes something. */
export interface Commands
  extends CoreCommands,
    InvoicingCommands,
    AccountingCommands,
    StudioCommands,
    AssistantCommands,
    AdministrationCommands {}

export type QueryName = keyof Queries;
export type CommandName = keyof Commands;

export const ipcChannels = { command: "tlr:command", query: "tlr:query" } as const;

export interface IpcEnvelope {
  name: string;
  payload?: unknown;
  authToken?: string;
  /** The edition of the list that the page still has from the same query. */
  edition?: number;
}

/** What a request brings. A list has an edition; it comes as a change when the page still has the last one. */
export interface IpcResult<Result = unknown> {
  result: Result;
  edition?: number;
  change?: ListChange;
}

type PayloadArgument<Payload> = undefined extends Payload ? [payload?: Payload] : [payload: Payload];

/** What the page finds as `telvara`: its only way to the data. */
export interface DesktopBridge {
  readonly edition: "standard" | "nimbra";
  command<Name extends CommandName>(
    name: Name,
    ...payload: PayloadArgument<Commands[Name]["payload"]>
  ): Promise<Commands[Name]["result"]>;
  query<Name extends QueryName>(
    name: Name,
    ...payload: PayloadArgument<Queries[Name]["payload"]>
  ): Promise<Queries[Name]["result"]>;
}

/** The company id of support tickets that were opened before sign-in. */
export const PRELOGIN_SUPPORT_COMPANY_ID = "__prelogin__";
