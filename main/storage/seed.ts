/*
 * Builds the complete document that a new archive starts from. The larger lists come from the
 * modules under seed, which are called anew each time, while the few records written out here are
 * literals inside the function. The assistant's message, the support articles and the first
 * security event all take the same instant, fixed when this module is loaded, so two calls in one
 * process agree on it.
 */
import { startingCompany } from "../../shared/companies";
import type { Snapshot } from "../../shared/contracts";
import { chartOfAccounts } from "./seed/accounts";
import { accountingCauses, defaultDeductibilityRules, startingCostCenters } from "./seed/journal";
import { legalDocuments } from "./seed/legal-documents";
import { permissions, roles } from "./seed/roles";
import { supportArticles } from "./seed/support-articles";

/** One instant for every seed of this process. */
const seededAt = new Date().toISOString();

/** The document of a new installation. Its records are new at every call: the caller may change them. */
export function createSeedData(): Snapshot {
  // The id "company-initial" ties records together: the user, the assistant's message and the
  // starting cost centres all carry it, so it has to be changed in every one of these places at
  // once. In the company, the rules stand after the spread and therefore replace any that
  // startingCompany brings along. Collections without starting records are still given as empty
  // lists, so code that walks them needs no check for a missing one.
  return {
    companies: [{ ...startingCompany(), deductibilityRules: defaultDeductibilityRules() }],
    customers: [],
    products: [],
    invoices: [],
    accounts: chartOfAccounts(),
    accountingCauses: accountingCauses(),
    costCenters: startingCostCenters(),
    movements: [],
    fixedAssets: [],
    ravvedimentoCalculations: [],
    cashLedgerDocuments: [],
    costRevenueItems: [],
    managementSeries: [],
    balanceReports: [],
    vatRegisters: [],
    vatLiquidations: [],
    manualFiscalDeadlines: [],
    permissions: permissions(),
    roles: roles(),
    users: [
      {
        id: "user-admin",
        email: "admin@telvara.local",
        fullName: "Amministratore Telvara",
        scope: "platform",
        companyIds: ["company-initial"],
        roleIds: ["role-platform"],
        // The first start of a local archive sets the password.
        passwordHash: "",
        active: true,
      },
    ],
    classificationRules: [],
    pecMailboxSettings: [],
    pecMessages: [],
    legalDocuments: legalDocuments(),
    sdiLogs: [],
    paymentReminders: [],
    conservationSettings: [],
    conservationSubmissions: [],
    aiMessages: [
      {
        id: "ai-initial-1",
        role: "assistant",
        companyId: "company-initial",
        content:
          "Sono pronto. Leggo i dati dell'azienda, segnalo criticita contabili e gestionali e propongo azioni operative su fatture, IVA, margini, bilancio, prima nota e SDI.",
        createdAt: seededAt,
      },
    ],
    professionalNotes: [],
    kanbanCards: [],
    supportTickets: [],
    supportMessages: [],
    supportChecklistItems: [],
    supportKnowledgeArticles: supportArticles(seededAt),
    studioDocumentRequests: [],
    studioClosureTasks: [],
    studioClientReports: [],
    studioWorkflowRecords: [],
    studioSettlements: [],
    securityEvents: [
      {
        id: "sec-initial-1",
        action: "app.seed",
        status: "success",
        message: "Archivio locale inizializzato.",
        occurredAt: seededAt,
      },
    ],
    sdiProviderSettings: { enabled: false, providerName: "", mode: "manuale", apiKeyStored: false },
    aiSettings: {
      enabled: true,
      provider: "kelvo",
      baseUrl: "server://kelvo",
      model: "kelvo-professional",
      temperature: 0.2,
    },
    securitySettings: {
      localPinEnabled: false,
      mfaEnabled: false,
      autoLockMinutes: 15,
      encryptionAtRest: true,
      telemetryEnabled: false,
    },
  };
}
