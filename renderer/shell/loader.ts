import { canManageSecurity, canUseCash, isModuleEnabled, isSupportManager, isSupportOnlyUser } from "../records/access";
import { activeCompanyInvoices, activeStudioCompanyId } from "../records/active-client";
import { pendingRequiredLegalDocuments } from "../records/legal-documents";
import { appState, type LoadedLists, type LoadedRecords, nothingLoaded } from "../records/state";
import { failureMessage, telvara } from "./bridge";
import { refreshDetail } from "./detail";
import { renderApp } from "./render";

type Loaded = LoadedLists & LoadedRecords;

/** The answers that a load waits for, by the field that each fills; `false` where the session may not ask. */
type Requests = { [Field in keyof Loaded]?: Promise<Loaded[Field]> | false };

function everybodysRequests(): Requests {
  return {
    companies: telvara.query("companies.list"),
    users: telvara.query("users.list"),
    roles: telvara.query("roles.list"),
    legalDocuments: telvara.query("legal.documents"),
    updateStatus: telvara.query("app.updateStatus"),
    supportKnowledgeArticles: isModuleEnabled("support") && telvara.query("support.knowledge"),
  };
}

function workRequests(): Requests {
  const { query } = telvara;
  const companyId = activeStudioCompanyId();
  const client = companyId ? { companyId } : undefined;
  const invoicing = isModuleEnabled("fatture");
  const accounting = isModuleEnabled("contabilita");
  const vat = isModuleEnabled("iva");
  const control = isModuleEnabled("controllo");
  const studio = isModuleEnabled("studio");
  const security = canManageSecurity();
  return {
    dashboard: invoicing && query("dashboard.get", client),
    workQueue: invoicing && query("work.today", client),
    auditReport: invoicing && query("audit.report", client),
    catalogs: invoicing && query("catalogs.fiscal"),
    invoices: invoicing && query("invoices.list"),
    settledInvoices: invoicing && query("invoices.settled"),
    customers: invoicing && query("customers.list"),
    products: invoicing && query("products.list"),
    paymentReminders: invoicing && query("reminders.list"),

    accounts: accounting && query("accounts.list"),
    accountingCauses: accounting && query("accounting.causes", client),
    costCenters: accounting && query("accounting.costCenters", client),
    movements: accounting && query("accounting.movements"),
    fixedAssets: accounting && query("accounting.fixedAssets", client),
    cashDocuments: canUseCash() && query("cash.documents"),
    balance: isModuleEnabled("bilancio") && query("balance.calculated", client),
    vatRegisters: vat && query("vat.registers"),
    vatLiquidations: vat && query("vat.liquidations"),
    ravvedimentoHistory: vat && query("accounting.ravvedimentoHistory", client),

    managementSeries: control && query("management.series", { ...client, year: appState.managementYear }),
    managementItems: control && query("management.items"),
    classificationRules: control && query("classification.rules"),
    classificationSuggestions: control && query("classification.suggestions"),

    sdiProvider: isModuleEnabled("sdi") && query("sdi.provider"),
    sdiLogs: isModuleEnabled("sdi") && query("sdi.logs"),
    pecSettings: isModuleEnabled("pec") && query("pec.settings"),
    pecMessages: isModuleEnabled("pec") && query("pec.messages"),
    aiSettings: isModuleEnabled("ai") && query("ai.settings"),
    aiMessages: isModuleEnabled("ai") && query("ai.messages"),

    kanbanCards: query("kanban.cards"),
    studioDeadlines: studio && query("studio.deadlines"),
    studioReviewDocuments: studio && query("studio.reviewDocuments"),
    professionalNotes: studio && query("studio.notes"),
    studioDocumentRequests: studio && query("studio.documentRequests"),
    studioClosureTasks: studio && query("studio.closureTasks"),
    studioClosureSummaries: studio && query("studio.closureSummaries"),
    normativeRadar: studio && query("studio.normativeRadar"),
    studioAging: studio && query("studio.aging"),
    studioBankReconciliation: studio && query("studio.bankReconciliation"),
    studioF24Workflows: studio && query("studio.f24Workflows"),
    studioTeamWorkload: studio && query("studio.teamWorkload"),
    studioClientReports: studio && query("studio.clientReports"),

    securityStatus: security && query("security.status"),
    securityEvents: security && query("security.events"),
    conservationSettings: security && query("conservation.settings"),
    conservationSubmissions: security && query("conservation.submissions"),
  };
}

/** All answers, or the first failure. What was not asked for, or has no answer, is left out. */
async function answersOf(requests: Requests): Promise<Partial<Loaded>> {
  const entries = Object.entries(requests).map(async ([field, request]) => [field, await request]);
  const answers = await Promise.all(entries);
  return Object.fromEntries(answers.filter(([, answer]) => answer !== false && answer != null));
}

/** The tickets, with the conversation of the selected one: of the first one, when the selected one is gone. */
async function loadSupport(): Promise<Partial<Loaded & { supportSelectedTicketId: string }>> {
  if (!isModuleEnabled("support")) return { supportSelectedTicketId: undefined };
  const supportTickets = await telvara.query("support.tickets");
  const selected = supportTickets.find((ticket) => ticket.id === appState.supportSelectedTicketId) ?? supportTickets[0];
  if (!selected) return { supportTickets, supportSelectedTicketId: undefined };
  const ticket = { ticketId: selected.id };
  const conversation = await answersOf({
    supportMessages: telvara.query("support.messages", ticket),
    supportChecklistItems: isSupportManager() && telvara.query("support.checklist", ticket),
  });
  return { supportTickets, supportSelectedTicketId: selected.id, ...conversation };
}

async function loadEverything(): Promise<Partial<Loaded>> {
  const requests = isSupportOnlyUser() ? everybodysRequests() : { ...everybodysRequests(), ...workRequests() };
  const [answers, support] = await Promise.all([answersOf(requests), loadSupport()]);
  return { ...answers, ...support };
}

function showLoaded(loaded: Partial<Loaded>): void {
  Object.assign(appState, nothingLoaded(), loaded);
  appState.dataLoaded = true;
  appState.error = undefined;
  appState.studioActiveCompanyId = activeStudioCompanyId();
  if (pendingRequiredLegalDocuments().length > 0) {
    appState.legalNoticeOpen = true;
    appState.demoNoticeOpen = false;
  }
  const invoices = activeCompanyInvoices();
  if (!invoices.some((invoice) => invoice.id === appState.selectedInvoiceId)) {
    appState.selectedInvoiceId = invoices[0]?.id;
  }
  refreshDetail();
}

let loadsStarted = 0;
let newestShown = 0;

interface LoadOptions {
  /** Without it, the newest data of the central server are fetched first. */
  sync?: boolean;
  /** No busy mark, and no message when it fails. */
  silent?: boolean;
}

/**
 * Loads everything that the session may see and shows it all at once; a failure leaves what was there. Loads may run
 * side by side: the answers of one that began earlier never replace those of a later one.
 */
export async function loadAppData({ sync = true, silent = false }: LoadOptions = {}): Promise<void> {
  // Before the password is changed nothing of the data would be shown.
  if (!appState.session || appState.session.mustChangePassword) {
    appState.busy = false;
    renderApp();
    return;
  }
  loadsStarted += 1;
  const load = loadsStarted;
  if (!silent) {
    appState.busy = true;
    renderApp();
  }
  try {
    if (sync) await telvara.query("sync.refresh", { force: true });
    const loaded = await loadEverything();
    if (load > newestShown) {
      newestShown = load;
      showLoaded(loaded);
    }
  } catch (failure) {
    const message = failureMessage(failure);
    if (!message) return;
    if (!silent) appState.error = message;
  }
  if (!silent) appState.busy = false;
  renderApp();
}
