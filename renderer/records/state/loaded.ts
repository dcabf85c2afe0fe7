import type { Queries, QueryName } from "../../../shared/contracts";
import type { BalanceState } from "./balance";
import type { ManagementState } from "./management";
import type { SupportState } from "./support";

/**
 * Where the data of a field come from. The loader asks for what the session has a right to (`shared/rights.ts`), after
 * the sign-in and again after every change; what hasn't changed isn't sent again.
 */
export interface Source<Name extends QueryName = QueryName> {
  query: Name;
  /**
   * A user of an accounting firm works on one client at a time and gets that client's records. While none is chosen he
   * gets none where one is `required`, and those of all his clients where it is `optional`. Without a word here he always
   * gets all. Everybody else has no such client, and gets what `books` hold for the company whose books are open.
   */
  client?: "required" | "optional" | "books";
  /** Grows with the archive, or takes a while: comes after the rest, and first what the page in sight waits for. */
  long?: boolean;
  /** What else the query has to know, from the state. While this gives nothing, nothing is asked. */
  about?: (state: never) => Queries[Name]["payload"] | undefined;
}

function from<Name extends QueryName>(query: Name, more?: Omit<Source<Name>, "query">): Source<Name> {
  return { query, ...more };
}

const ofClient = { client: "required" } as const;
const longOfClient = { client: "required", long: true } as const;
const ofBooks = { client: "books" } as const;
const long = { long: true } as const;

const selectedTicket = {
  about: ({ supportSelectedTicketId: ticketId }: SupportState) => (ticketId ? { ticketId } : undefined),
};

/** Empty for whoever may not see them. */
const lists = {
  companies: from("companies.list"),
  users: from("users.list"),
  roles: from("roles.list"),
  legalDocuments: from("legal.documents"),

  customers: from("customers.list", longOfClient),
  products: from("products.list", longOfClient),
  invoices: from("invoices.list", longOfClient),
  settledInvoices: from("invoices.settled", longOfClient),
  paymentReminders: from("reminders.list", longOfClient),
  classificationRules: from("classification.rules", ofClient),
  classificationSuggestions: from("classification.suggestions", longOfClient),
  sdiLogs: from("sdi.logs", long),
  pecSettings: from("pec.settings"),
  pecMessages: from("pec.messages", long),
  conservationSettings: from("conservation.settings"),
  conservationSubmissions: from("conservation.submissions", long),

  accounts: from("accounts.list"),
  accountingCauses: from("accounting.causes", ofBooks),
  costCenters: from("accounting.costCenters", ofClient),
  movements: from("accounting.movements", longOfClient),
  fixedAssets: from("accounting.fixedAssets", longOfClient),
  cashDocuments: from("cash.documents", longOfClient),
  openTaxes: from("studio.openTaxes", longOfClient),
  managementSeries: from("management.series", {
    client: "books",
    about: ({ managementYear: year }: ManagementState) => ({ year }),
  }),
  /** All companies in one, where the dashboard counts several. */
  dashboardSeries: from("management.series", { client: "optional" }),
  managementItems: from("management.items", longOfClient),
  assetCosts: from("management.assetCosts", longOfClient),
  vatRegisters: from("vat.registers", longOfClient),
  vatLiquidations: from("vat.liquidations", longOfClient),
  vatPeriods: from("vat.periods", longOfClient),
  ravvedimentoHistory: from("accounting.ravvedimentoHistory", longOfClient),

  studioDeadlines: from("studio.deadlines", long),
  studioReviewDocuments: from("studio.reviewDocuments", long),
  professionalNotes: from("studio.notes", long),
  studioDocumentRequests: from("studio.documentRequests", long),
  studioClosureTasks: from("studio.closureTasks", long),
  studioClosureSummaries: from("studio.closureSummaries", long),
  normativeRadar: from("studio.normativeRadar", long),
  studioAging: from("studio.aging", long),
  studioBankReconciliation: from("studio.bankReconciliation", long),
  studioF24Workflows: from("studio.f24Workflows", long),
  studioTeamWorkload: from("studio.teamWorkload", long),
  studioClientReports: from("studio.clientReports", long),
  professionalCases: from("studio.cases", long),
  clientDossiers: from("studio.dossiers", long),
  kanbanCards: from("kanban.cards", long),

  aiMessages: from("ai.messages"),
  supportTickets: from("support.tickets", long),
  supportMessages: from("support.messages", selectedTicket),
  supportChecklistItems: from("support.checklist", selectedTicket),
  supportKnowledgeArticles: from("support.knowledge"),
  securityEvents: from("security.events"),
};

/** Absent for whoever may not see them. */
const records = {
  dashboard: from("dashboard.get", { client: "optional" }),
  workQueue: from("work.today", { client: "optional", long: true }),
  auditReport: from("audit.report", { client: "optional", long: true }),
  catalogs: from("catalogs.fiscal"),
  balance: from("balance.calculated", {
    client: "books",
    about: ({ balanceYear: year }: BalanceState) => ({ year }),
  }),
  newestInvoices: from("invoices.newest", ofClient),
  sdiProvider: from("sdi.provider"),
  aiSettings: from("ai.settings"),
  securityStatus: from("security.status"),
  updateStatus: from("app.updateStatus"),
};

type Answers<Sources> = {
  [Field in keyof Sources]: Sources[Field] extends Source<infer Name> ? Queries[Name]["result"] : never;
};

export type LoadedLists = Answers<typeof lists>;
export type LoadedRecords = Partial<Answers<typeof records>>;
export type LoadedField = keyof LoadedLists | keyof LoadedRecords;

/** Everything that the page holds of the archive. A new list is one line here: its type and its loading follow. */
export const sources: Record<LoadedField, Source> = { ...lists, ...records };

/** What a field holds for whoever may see nothing. */
export function noData(field: LoadedField): [] | undefined {
  return field in lists ? [] : undefined;
}

export function nothingLoaded(): LoadedLists & Record<keyof LoadedRecords, undefined> {
  const fields = Object.keys(sources) as LoadedField[];
  const state: Record<string, unknown> = Object.fromEntries(fields.map((field) => [field, noData(field)]));
  return state as ReturnType<typeof nothingLoaded>;
}
