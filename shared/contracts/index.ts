import type { ListChange } from "../list-changes";
import type { AccountingCommands, AccountingQueries } from "./accounting";
import type { AssistantCommands, AssistantQueries } from "./assistant";
import type { BalanceCommands, BalanceQueries } from "./balance";
import type { CashCommands, CashQueries } from "./cash";
import type { ChecksQueries } from "./checks";
import type { ConservationCommands, ConservationQueries } from "./conservation";
import type { DashboardQueries } from "./dashboard";
import type { FilesQueries } from "./files";
import type { InvoicingCommands, InvoicingQueries } from "./invoicing";
import type { KanbanCommands, KanbanQueries } from "./kanban";
import type { ManagementCommands, ManagementQueries } from "./management";
import type { PecCommands, PecQueries } from "./pec";
import type { RegistriesCommands, RegistriesQueries } from "./registries";
import type { SecurityCommands, SecurityQueries } from "./security";
import type { StudioCommands, StudioQueries } from "./studio";
import type { SupportCommands, SupportQueries } from "./support";
import type { TaxesCommands, TaxesQueries } from "./taxes";
import type { UpdatesCommands, UpdatesQueries } from "./updates";
import type { UsersCommands, UsersQueries } from "./users";
import type { VatCommands, VatQueries } from "./vat";

export type * from "./accounting";
export type * from "./assistant";
export type * from "./balance";
export type * from "./cash";
export type * from "./checks";
export type * from "./conservation";
export type * from "./dashboard";
export * from "./files";
export type * from "./invoicing";
export type * from "./kanban";
export type * from "./management";
export type * from "./pec";
export type * from "./registries";
export type * from "./request";
export type * from "./security";
export * from "./snapshot";
export * from "./studio";
export type * from "./support";
export type * from "./taxes";
export type * from "./updates";
export type * from "./users";
export type * from "./vat";
export * from "./views";

/** Every request that reads. */
export interface Queries
  extends AccountingQueries,
    AssistantQueries,
    BalanceQueries,
    CashQueries,
    ChecksQueries,
    ConservationQueries,
    DashboardQueries,
    FilesQueries,
    InvoicingQueries,
    KanbanQueries,
    ManagementQueries,
    PecQueries,
    RegistriesQueries,
    SecurityQueries,
    StudioQueries,
    SupportQueries,
    TaxesQueries,
    UpdatesQueries,
    UsersQueries,
    VatQueries {}

/** Every request that changes something. */
export interface Commands
  extends AccountingCommands,
    AssistantCommands,
    BalanceCommands,
    CashCommands,
    ConservationCommands,
    InvoicingCommands,
    KanbanCommands,
    ManagementCommands,
    PecCommands,
    RegistriesCommands,
    SecurityCommands,
    StudioCommands,
    SupportCommands,
    TaxesCommands,
    UpdatesCommands,
    UsersCommands,
    VatCommands {}

export type QueryName = keyof Queries;
export type CommandName = keyof Commands;

export const ipcChannels = { command: "tlr:command", query: "tlr:query" } as const;

/** The name of a failure that ends the session of whoever asked: his token opens nothing any more. */
export const sessionEnded = "SessionEnded";

export interface IpcEnvelope {
  name: string;
  payload?: unknown;
  authToken?: string;
  /** The edition of the list that the page still has from the same query. */
  edition?: number;
  /** In place of a request: the next message of an answer that comes in several. */
  rest?: number;
}

/**
 * An answer comes in one or several messages, so that it can be of any length. Each is a line with this, and below it
 * JSON: the result, or records of a list.
 */
export interface IpcMessage {
  /** In place of everything else: why the request has failed. */
  error?: string;
  endsSession?: boolean;
  /** The records are what is new in a list, which is put together from them and from the edition that the page has. */
  list?: {
    edition: number;
    from?: number;
    pieces: ListChange["pieces"];
    /** The result is not the list, but an object that holds it as `field`, with these `others`: none when it is the last one. */
    within?: { field: string; others?: object };
  };
  /** The JSON goes on in the next message. */
  isCut?: boolean;
  /** The next message is to be had by this number. */
  rest?: number;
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
