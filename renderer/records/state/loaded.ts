import type { LegalDocument, Queries, QueryName } from "../../../shared/contracts";

type Answer<Name extends QueryName> = Queries[Name]["result"];

/** The collections that a load replaces as a whole; empty until then and for whoever may not see them. */
export interface LoadedLists {
  companies: Answer<"companies.list">;
  invoices: Answer<"invoices.list">;
  settledInvoices: Answer<"invoices.settled">;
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

/** The loaded fields of whoever may see nothing. */
export function nothingLoaded(): LoadedLists & Record<keyof LoadedRecords, undefined> {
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
    settledInvoices: [],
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
