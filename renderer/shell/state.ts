/*
 * Holds the renderer's one mutable record, with its types, its starting values and the few
 * preferences kept in localStorage. The record is built when the module loads, from empty
 * collections, stored preferences and today's date. After that it is changed in place, by direct
 * writes, by handlers made with sets or by resetAppState, and it has to stay the same object
 * because other modules hold a reference to it. Writing a field does not save it: storage changes
 * only through the store functions and rememberLoginEmail. Nothing here renders.
 */
import type {
  Commands,
  CounterpartyKind,
  FatturaPaValidation,
  InvoiceCycle,
  KanbanStatus,
  LegalDocument,
  PreloginSupportReceipt,
  Queries,
  QueryName,
  RavvedimentoInput,
  SessionUser,
} from "../../shared/contracts";
import { formatLocalIsoDate } from "../../shared/dates";
import type { Markup } from "../ui/html";
import type { DetailKind, ModalName, ViewId } from "./names";

/**
 * Ties each loaded field to the result type of its query, so a change in the shared contract shows
 * up as a type error where the field is used.
 */
type Answer<Name extends QueryName> = Queries[Name]["result"];

/** The collections that a load replaces as a whole; empty until then and for whoever may not see them. */
export interface LoadedLists {
  /**
   * None of the lists is optional, so readers can loop over them before the first load. A new list
   * must also get its empty array in nothingLoaded, or the code does not compile.
   */
  companies: Answer<"companies.list">;
  invoices: Answer<"invoices.list">;
  customers: Answer<"customers.list">;
  products: Answer<"products.list">;
  accounts: Answer<"accounts.list">;
  accountingCauses: Answer<"accounting.causes">;
  costCenters: Answer<"accounting.costCenters">;
  movements: Answer<"accounting.movements">;
  fixedAssets: Answer<"accounting.fixedAssets">;
  ravvedimentoHistory: Answer<"accounting.ravvedimentoHistory">;
  cashDocuments: Answer<"cash.documents">;
  managementSeries: Answer<"management.series">;
  managementItems: Answer<"management.items">;
  vatRegisters: Answer<"vat.registers">;
  vatLiquidations: Answer<"vat.liquidations">;
  classificationRules: Answer<"classification.rules">;
  classificationSuggestions: Answer<"classification.suggestions">;
  users: Answer<"users.list">;
  roles: Answer<"roles.list">;
  sdiLogs: Answer<"sdi.logs">;
  pecSettings: Answer<"pec.settings">;
  pecMessages: Answer<"pec.messages">;
  paymentReminders: Answer<"reminders.list">;
  conservationSettings: Answer<"conservation.settings">;
  conservationSubmissions: Answer<"conservation.submissions">;
  aiMessages: Answer<"ai.messages">;
  supportTickets: Answer<"support.tickets">;
  /** Of the selected ticket, like the checklist. */
  supportMessages: Answer<"support.messages">;
  supportChecklistItems: Answer<"support.checklist">;
  supportKnowledgeArticles: Answer<"support.knowledge">;
  studioDeadlines: Answer<"studio.deadlines">;
  studioReviewDocuments: Answer<"studio.reviewDocuments">;
  professionalNotes: Answer<"studio.notes">;
  studioDocumentRequests: Answer<"studio.documentRequests">;
  studioClosureTasks: Answer<"studio.closureTasks">;
  studioClosureSummaries: Answer<"studio.closureSummaries">;
  normativeRadar: Answer<"studio.normativeRadar">;
  studioAging: Answer<"studio.aging">;
  studioBankReconciliation: Answer<"studio.bankReconciliation">;
  studioF24Workflows: Answer<"studio.f24Workflows">;
  studioTeamWorkload: Answer<"studio.teamWorkload">;
  studioClientReports: Answer<"studio.clientReports">;
  kanbanCards: Answer<"kanban.cards">;
  securityEvents: Answer<"security.events">;
  /**
   * The one list that is not typed through a query name.
   */
  legalDocuments: LegalDocument[];
}

/** The single records that a load brings; absent for whoever may not see them. */
export interface LoadedRecords {
  dashboard?: Answer<"dashboard.get">;
  workQueue?: Answer<"work.today">;
  auditReport?: Answer<"audit.report">;
  catalogs?: Answer<"catalogs.fiscal">;
  balance?: Answer<"balance.calculated">;
  sdiProvider?: Answer<"sdi.provider">;
  aiSettings?: Answer<"ai.settings">;
  securityStatus?: Answer<"security.status">;
  updateStatus?: Answer<"app.updateStatus">;
}

/** The late-payment calculation on screen; its `input` is what the export and the F24 command send. */
export interface RavvedimentoResult {
  input: RavvedimentoInput;
}

/** Everything that the page shows follows from this one record. */
export interface AppState extends LoadedLists, LoadedRecords {
  // Shell
  session?: SessionUser;
  /**
   * A field without a question mark needs a value in initialState. The optional ones are mostly
   * missing there, and it is by deleting them that resetAppState makes them absent again.
   */
  view: ViewId;
  /** Earlier views, oldest first. */
  viewHistory: ViewId[];
  busy: boolean;
  /** Whether a load of this session has ended well: until then nothing can be said about the data. */
  dataLoaded: boolean;
  error?: string;
  notice?: string;
  globalSearch: string;
  /** How far the long lists of the view have been opened. */
  listSteps: Record<string, number>;
  notificationOpen: boolean;
  /**
   * The theme and sidebarCollapsed are the two fields that resetAppState carries over by itself;
   * anything else that should survive has to be in its argument.
   */
  uiTheme: "light" | "dark";
  sidebarCollapsed: boolean;
  activeModal?: ModalName;
  detailTitle?: string;
  detailHtml?: Markup;
  detailLayout?: "wide" | "full";
  /** The record that the detail modal shows, so that it can be shown again after a load. */
  detailRecord?: { kind: DetailKind; id: string };

  // Sign-in and legal documents
  authLoading: boolean;
  loginEmail: string;
  loginRemember: boolean;
  loginPasswordVisible: boolean;
  loginHelpVisible: boolean;
  loginSupportOpen: boolean;
  loginSupportSubmitting: boolean;
  loginSupportReceipt?: PreloginSupportReceipt;
  loginSupportError?: string;
  demoNoticeOpen: boolean;
  legalNoticeOpen: boolean;
  legalAcceptanceError?: string;

  // Guided tutorial
  tutorialOpen: boolean;
  tutorialCatalogOpen: boolean;
  tutorialFirstAccessPrompt: boolean;
  tutorialStep: number;
  tutorialAutoShown: boolean;
  tutorialPathId?: string;

  // Accounting
  accountingFilter: string;
  accountingWorkspaceTab: string;
  accountingPeriodPreset: string;
  /**
   * Starts, with accountingToDate, as the whole current year to match the "year" preset. The
   * record does not keep preset and dates in step: whoever changes one has to set the others.
   */
  accountingFromDate: string;
  accountingToDate: string;
  accountingAccountCode: string;
  accountingCostCenterCode: string;
  accountingCauseCode: string;
  accountingPartyId: string;
  accountingPartyKind?: "cliente" | "fornitore";
  accountingOrigin: string;
  accountingStatus: string;
  accountingDocumentQuery: string;
  editingMovementId?: string;
  settlementInvoiceId?: string;
  settlementInstallmentId?: string;
  ravvedimentoResult?: RavvedimentoResult;

  // Cash
  cashFilter: string;
  cashDocumentDraftType: string;

  // Management control
  managementPeriodPreset: string;
  /**
   * Year, month, quarter and the two dates stand side by side whatever the preset says, and none
   * is derived from another after the start.
   */
  managementYear: number;
  managementMonth: number;
  managementQuarter: number;
  managementFromDate: string;
  managementToDate: string;
  managementCostCenterCode: string;
  managementProjectCode: string;
  managementPartyId: string;
  managementProductQuery: string;
  managementCategory: string;
  managementAccountCode: string;
  managementSettlement: string;

  // VAT
  vatPeriodMode: string;
  /**
   * The mode starts as "month" while the dates below span the whole year. Every part is filled
   * from the outset, so a change of mode finds a value waiting.
   */
  vatYear: number;
  vatMonth: number;
  vatQuarter: number;
  vatFromDate: string;
  vatToDate: string;
  vatSectional: string;

  // Invoices and counterparties
  selectedInvoiceId?: string;
  invoiceTab: "active" | "passive";
  /**
   * Pages count from 1. A change of page size should set this back as well: with 60 invoices, page
   * 3 exists at 25 a page but not at 50.
   */
  invoicePage: number;
  invoicePageSize: number;
  invoiceStatusFilter: string;
  invoicePassiveStatusFilter: string;
  /** Amount bounds as typed. */
  invoiceAmountMin: string;
  invoiceAmountMax: string;
  invoiceSort: string;
  invoiceDraftType: string;
  invoiceDraftRelatedInvoiceId?: string;
  validationResult?: FatturaPaValidation;
  importXmlCycle: InvoiceCycle;
  counterpartyPage: number;
  counterpartyPageSize: number;
  counterpartyDraftKind: CounterpartyKind;
  editingCompanyId?: string;
  reminderInvoiceId?: string;
  pecCompanyFilterId?: string;
  pecTestResult?: Commands["pec.testConnection"]["result"];
  pecSyncResult?: Commands["pec.syncMessages"]["result"];

  // Support desk
  supportWorkspaceTab: string;
  /**
   * No filter is the word "all" here, while pecCompanyFilterId expresses it by being absent; a
   * test for one does not work for the other.
   */
  supportCompanyFilterId: string;
  supportSearch: string;
  supportStatusFilter: string;
  supportKnowledgeSearch: string;
  supportShowNewTicketForm: boolean;
  supportNewTicketMode: "ticket" | "chat";
  supportSelectedTicketId?: string;

  // Studio and activity board
  studioWorkspaceTab: string;
  studioDossierTab: string;
  studioPracticeLayout: "table" | "kanban";
  /** The client that a user of an accounting firm works on. */
  studioActiveCompanyId?: string;
  /** A company, or "all". */
  studioCompanyFilterId?: string;
  kanbanStatusFilter: string;
  kanbanAssigneeFilter: string;
  kanbanPriorityFilter: string;
  kanbanSearch: string;
  kanbanShowArchived: boolean;
  kanbanCompanyId?: string;
  kanbanDefaultStatus?: KanbanStatus;
  kanbanDetailCardId?: string;
  kanbanEditorInBoard?: boolean;
  kanbanTakingCardId?: string;
  editingKanbanCardId?: string;

  // Assistant
  aiLoading: boolean;
  aiDraft: string;
  aiPendingQuestion?: string;
  /** The next render scrolls the conversation to its end. */
  aiScrollToEnd: boolean;

  // Updates
  updateInstalling: boolean;
}

/**
 * Has to stand above appState, whose starting value is computed while the module loads and already
 * reads these keys. Changing a key makes users lose the preference stored under the old one.
 */
const storageKeys = {
  theme: "telvara.uiTheme",
  sidebar: "telvara.sidebarCollapsed",
  email: "telvara.rememberedLoginEmail",
};

/** The page works without its storage; then it only forgets the user's preferences. */
function readStored(key: string): string {
  try {
    // A key that was never stored and a storage that cannot be read give the same empty text, so
    // callers need a single fallback for both.
    return localStorage.getItem(key) ?? "";
  } catch {
    return "";
  }
}

function store(key: string, value: string | undefined): void {
  try {
    // Passing undefined to setItem would store the word "undefined", hence the removal.
    if (value === undefined) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
  } catch {
    // Nothing depends on it.
  }
}

function readStoredTheme(): "light" | "dark" {
  // Whatever is stored other than "dark", including nothing at all, counts as light, so an odd
  // value cannot reach the record.
  return readStored(storageKeys.theme) === "dark" ? "dark" : "light";
}

export function storeTheme(theme: "light" | "dark"): void {
  // Saves the choice for the next page load and leaves appState.uiTheme alone; the caller has to
  // set that too.
  store(storageKeys.theme, theme);
}

function readStoredSidebarCollapsed(): boolean {
  // Matches the "1" that storeSidebarCollapsed writes. Nothing stored means an open sidebar.
  return readStored(storageKeys.sidebar) === "1";
}

export function storeSidebarCollapsed(collapsed: boolean): void {
  // Storage holds text only, so the flag is written as "1" or "0"; the stored "0" reads back as
  // false because of the comparison with "1".
  store(storageKeys.sidebar, collapsed ? "1" : "0");
}

export function readRememberedLoginEmail(): string {
  // Trimming turns a stored text of mere blanks into an empty one, which initialState takes to
  // mean that no address is remembered.
  return readStored(storageKeys.email).trim();
}

/** Without an address, forgets the last one. */
export function rememberLoginEmail(email: string | undefined): void {
  store(storageKeys.email, email);
}

/** The loaded fields of whoever may see nothing. */
export function nothingLoaded(): LoadedLists & Record<keyof LoadedRecords, undefined> {
  // The return type demands every record by name, even those that are optional in LoadedRecords.
  // The explicit undefined is what counts: assigned over a filled record it clears the old
  // dashboard or balance, while a missing key would leave it in place. Each call makes new arrays,
  // so one result shares none with another.
  return {
    dashboard: undefined,
    workQueue: undefined,
    auditReport: undefined,
    catalogs: undefined,
    balance: undefined,
    sdiProvider: undefined,
    aiSettings: undefined,
    securityStatus: undefined,
    updateStatus: undefined,
    companies: [],
    invoices: [],
    customers: [],
    products: [],
    accounts: [],
    accountingCauses: [],
    costCenters: [],
    movements: [],
    fixedAssets: [],
    ravvedimentoHistory: [],
    cashDocuments: [],
    managementSeries: [],
    managementItems: [],
    vatRegisters: [],
    vatLiquidations: [],
    classificationRules: [],
    classificationSuggestions: [],
    users: [],
    roles: [],
    sdiLogs: [],
    pecSettings: [],
    pecMessages: [],
    paymentReminders: [],
    conservationSettings: [],
    conservationSubmissions: [],
    aiMessages: [],
    supportTickets: [],
    supportMessages: [],
    supportChecklistItems: [],
    supportKnowledgeArticles: [],
    studioDeadlines: [],
    studioReviewDocuments: [],
    professionalNotes: [],
    studioDocumentRequests: [],
    studioClosureTasks: [],
    studioClosureSummaries: [],
    normativeRadar: [],
    studioAging: [],
    studioBankReconciliation: [],
    studioF24Workflows: [],
    studioTeamWorkload: [],
    studioClientReports: [],
    kanbanCards: [],
    securityEvents: [],
    legalDocuments: [],
  };
}

function initialState(today: string): AppState {
  // Expects a text that begins with year and month, parted by hyphens; the day is dropped. The
  // month counts from 1, unlike that of a Date, and the quarter below relies on it.
  const [year, month] = today.split("-").map(Number) as [number, number];
  // May is month 5, and 5 / 3 rounded up gives quarter 2; March gives exactly 1 and December
  // exactly 4.
  const quarter = Math.ceil(month / 3);
  // Accounting, management and VAT all start from these two days, the whole current year.
  const [firstDay, lastDay] = [`${year}-01-01`, `${year}-12-31`];
  // Read once for two fields: the address fills in the login form, and its presence alone decides
  // whether the box to remember it starts ticked.
  const email = readRememberedLoginEmail();
  // The lists start empty and dataLoaded starts false; that flag is how a list that is truly empty
  // can be told from one not loaded yet.
  return {
    ...nothingLoaded(),

    view: "dashboard",
    viewHistory: [],
    busy: false,
    dataLoaded: false,
    globalSearch: "",
    listSteps: {},
    notificationOpen: false,
    uiTheme: readStoredTheme(),
    sidebarCollapsed: readStoredSidebarCollapsed(),

    authLoading: false,
    loginEmail: email,
    loginRemember: email !== "",
    loginPasswordVisible: false,
    loginHelpVisible: false,
    loginSupportOpen: false,
    loginSupportSubmitting: false,
    demoNoticeOpen: false,
    legalNoticeOpen: false,

    tutorialOpen: false,
    tutorialCatalogOpen: false,
    tutorialFirstAccessPrompt: false,
    tutorialStep: 0,
    tutorialAutoShown: false,

    accountingFilter: "all",
    accountingWorkspaceTab: "journal",
    accountingPeriodPreset: "year",
    accountingFromDate: firstDay,
    accountingToDate: lastDay,
    accountingAccountCode: "",
    accountingCostCenterCode: "",
    accountingCauseCode: "",
    accountingPartyId: "",
    accountingOrigin: "",
    accountingStatus: "",
    accountingDocumentQuery: "",

    cashFilter: "all",
    cashDocumentDraftType: "scontrino",

    managementPeriodPreset: "year",
    managementYear: year,
    managementMonth: month,
    managementQuarter: quarter,
    managementFromDate: firstDay,
    managementToDate: lastDay,
    managementCostCenterCode: "",
    managementProjectCode: "",
    managementPartyId: "",
    managementProductQuery: "",
    managementCategory: "",
    managementAccountCode: "",
    managementSettlement: "all",

    vatPeriodMode: "month",
    vatYear: year,
    vatMonth: month,
    vatQuarter: quarter,
    vatFromDate: firstDay,
    vatToDate: lastDay,
    vatSectional: "all",

    invoiceTab: "active",
    invoicePage: 1,
    invoicePageSize: 25,
    invoiceStatusFilter: "all",
    invoicePassiveStatusFilter: "all",
    invoiceAmountMin: "",
    invoiceAmountMax: "",
    invoiceSort: "newest",
    invoiceDraftType: "TD01",
    importXmlCycle: "passiva",
    counterpartyPage: 1,
    counterpartyPageSize: 25,
    counterpartyDraftKind: "cliente",

    supportWorkspaceTab: "today",
    supportCompanyFilterId: "all",
    supportSearch: "",
    supportStatusFilter: "all",
    supportKnowledgeSearch: "",
    supportShowNewTicketForm: false,
    supportNewTicketMode: "ticket",

    studioWorkspaceTab: "today",
    studioDossierTab: "overview",
    studioPracticeLayout: "table",
    kanbanStatusFilter: "all",
    kanbanAssigneeFilter: "all",
    kanbanPriorityFilter: "all",
    kanbanSearch: "",
    kanbanShowArchived: false,

    aiLoading: false,
    aiDraft: "",
    aiScrollToEnd: false,

    updateInstalling: false,
  };
}

/** The page's one record: every screen and handler reads and writes it directly. */
export const appState: AppState = initialState(formatLocalIsoDate(new Date()));

/** Puts the record back as it was when the page was loaded, so that the next user finds nothing of the last one. */
export function resetAppState(kept: Partial<AppState>): void {
  // Taken from the record and not from storage, so the look of the page survives a reset even
  // where the browser refuses storage.
  const { uiTheme, sidebarCollapsed } = appState;
  // Assigning the starting values would not be enough: optional fields such as session, detailHtml
  // or selectedInvoiceId are not among them and would outlive the user. Deleting the fields also
  // keeps the object itself, to which other modules hold a reference.
  for (const field of Object.keys(appState)) delete appState[field as keyof AppState];
  // Later sources win: starting values, then the two display settings, then whatever the caller
  // keeps. The date is taken anew, so a page left open over the turn of the year starts again with
  // the new one. A caller that keeps loginRemember but no loginEmail gets the stored address.
  Object.assign(appState, initialState(formatLocalIsoDate(new Date())), { uiTheme, sidebarCollapsed }, kept);
}

/** A handler that does nothing but set fields: `sets((size) => ({ invoicePageSize: Number(size), invoicePage: 1 }))`. */
export function sets<Given extends unknown[]>(
  fields: (...given: Given) => Partial<AppState>,
): (...given: Given) => void {
  // The fields are worked out at each call, not when the handler is made, so they can depend on
  // the record as it is then. In the example above, "50" gives a page size of 50 and page 1.
  return (...given) => {
    // Merges just the keys that are returned. One returned as undefined overwrites the old value,
    // while one left out keeps it, and a function that throws changes nothing.
    Object.assign(appState, fields(...given));
  };
}
