/*
 * Supplies the neutral values, "" for texts, 0 for numbers and [] for lists, that the migration
 * falls back on when a record lacks a field. The type derives the fields from the shared
 * contracts, so a collection or plain field added there fails to compile until it has a value
 * here. `migrateSnapshot` hands the entry for each collection to `withDefaults` only after its
 * other completion steps, so that a derived value comes first: a card without a code gets one such
 * as "ATT-2025-0042" from `completeKanbanCard`, not "". The two line constants serve the rows
 * nested inside invoices and movements, which the collection entries do not reach.
 */
import type { CollectionKey, InvoiceLine, MovementLine, SnapshotCollections } from "../../../shared/contracts";

/** The plain texts, numbers and lists that every record of a type has, but for what identifies it. */
type Needed<Item> = Omit<
  {
    /**
     * Keeps a key only when a neutral value fits its type. The test for undefined has to come
     * first: `string extends string | undefined` holds, so an optional text would otherwise count
     * as needed. The next tests ask whether any string or number would do, not whether the field
     * is some string: a union of literals like "attiva" | "passiva" fails, because "" is none of
     * its members. That is why the invoices below have no `cycle`; `completeInvoice` chooses it.
     * Booleans and single objects drop out as well, and lists of whatever element type stay.
     */
    [Key in keyof Item as undefined extends Item[Key]
      ? never
      : string extends Item[Key]
        ? Key
        : number extends Item[Key]
          ? Key
          : Item[Key] extends unknown[]
            ? Key
            : never]: Item[Key];
  },
  "id" | "companyId" | "passwordHash"
>;

/**
 * What a record gets that an old version, or another program, has left without it. What is unknown about a company stays
 * empty, too: an address of another one would end up on its invoices.
 */
// biome-ignore format: a paragraph for each kind of record
export const emptyRecords: { [Key in CollectionKey]: Needed<SnapshotCollections[Key][number]> } = {
  companies: {
    ragioneSociale: "", partitaIva: "", codiceFiscale: "", regimeFiscale: "", codiceSdi: "", pec: "", email: "",
    telefono: "", indirizzo: "", comune: "", provincia: "", cap: "", paese: "", ateco: "", rea: "", capitaleSociale: 0,
    fiscalYearStart: "", fiscalYearEnd: "", chartOfAccountsTemplate: "", defaultVatAccount: "",
    defaultCustomerAccount: "", defaultSupplierAccount: "", iban: "", bankName: "", accountantName: "",
    accountantEmail: "", accountantPhone: "", accountantFiscalCode: "", sdiProvider: "",
  },
  customers: {
    partitaIva: "", codiceFiscale: "", codiceSdi: "", pec: "", indirizzo: "", comune: "", provincia: "", cap: "",
    paese: "", denominazione: "",
  },
  products: {
    code: "", description: "", unitOfMeasure: "", unitPrice: 0, vatRate: 0, accountCode: "", costCenterCode: "",
  },
  invoices: {
    number: "", customerId: "", year: 0, issueDate: "", dueDate: "", type: "", paymentMode: "", paymentTerms: "",
    bolloAmount: 0, installments: [], lines: [], imponibile: 0, imposta: 0, totale: 0, createdAt: "", updatedAt: "",
  },
  accounts: { code: "", description: "" },
  accountingCauses: { code: "", label: "" },
  costCenters: { code: "", name: "" },
  movements: { description: "", lines: [], createdAt: "", sequenceNumber: 0, date: "", cause: "" },
  fixedAssets: {
    description: "", supplierName: "", createdAt: "", updatedAt: "", purchaseDate: "", supplierId: "",
    historicalCost: 0, depreciationRate: 0, accumulatedDepreciation: 0, annualShare: 0, depreciationStartDate: "",
    assetAccountCode: "", depreciationAccountCode: "", fundAccountCode: "", plan: [],
  },
  ravvedimentoCalculations: {
    dueDate: "", period: "", paymentDate: "", taxAmount: 0, penaltyAmount: 0, interestAmount: 0, totalAmount: 0,
    generatedAt: "", generatedByName: "",
  },
  cashLedgerDocuments: {
    description: "", vatRate: 0, accountCode: "", createdAt: "", date: "", category: "", total: 0, subjectName: "",
    amount: 0,
  },
  costRevenueItems: { description: "", accountCode: "", date: "", category: "", amount: 0 },
  managementSeries: { revenues: 0, directCosts: 0, indirectCosts: 0, margin: 0, budget: 0 },
  balanceReports: {
    year: 0, assets: [], liabilities: [], profitAndLoss: [], indexes: [], closingSteps: [], regimeControls: [],
  },
  vatRegisters: { vatRate: 0, invoiceId: "", date: "", subjectName: "", invoiceNumber: "", taxable: 0, vat: 0 },
  vatLiquidations: { period: "", generatedAt: "", salesVat: 0, purchaseVat: 0, balance: 0 },
  manualFiscalDeadlines: {
    dueDate: "", createdAt: "", createdByUserId: "", createdByName: "", period: "", title: "", detail: "",
  },
  permissions: { code: "", description: "" },
  roles: { description: "", name: "", permissionCodes: [] },
  users: { email: "", fullName: "", companyIds: [], roleIds: [] },
  classificationRules: {
    accountCode: "", costCenterCode: "", projectCode: "", name: "", match: "", revenueCenterCode: "", priority: 0,
  },
  pecMailboxSettings: {
    providerPreset: "", providerName: "", emailAddress: "", username: "", imapHost: "", imapPort: 0, smtpHost: "",
    smtpPort: 0,
  },
  pecMessages: {
    mailboxId: "", messageUid: "", subject: "", from: "", to: [], receivedAt: "", attachmentNames: [], bodyPreview: "",
  },
  legalDocuments: {
    generatedAt: "", title: "", version: "", path: "", summary: "", content: "", acknowledgementLabel: "",
  },
  sdiLogs: { invoiceId: "", message: "", occurredAt: "" },
  paymentReminders: {
    createdAt: "", invoiceId: "", subject: "", recipient: "", body: "", actorUserId: "", actorName: "",
  },
  conservationSettings: { providerName: "" },
  conservationSubmissions: { xmlHash: "", updatedAt: "", invoiceId: "", providerName: "" },
  aiMessages: { createdAt: "", content: "" },
  professionalNotes: { createdAt: "", title: "", content: "", authorName: "" },
  kanbanCards: {
    code: "", description: "", createdAt: "", updatedAt: "", createdByUserId: "", createdByName: "", title: "",
    requestedBy: "", startDate: "", tags: [], checklist: [], comments: [], attachments: [], history: [],
  },
  supportTickets: {
    code: "", description: "", createdAt: "", updatedAt: "", subject: "", tags: [], requesterName: "",
    requesterEmail: "", slaDueAt: "", lastMessageAt: "", unreadBySupport: 0, unreadByCustomer: 0,
  },
  supportMessages: { createdAt: "", body: "", authorUserId: "", authorName: "", ticketId: "" },
  supportChecklistItems: { label: "", ticketId: "" },
  supportKnowledgeArticles: { updatedAt: "", title: "", summary: "", content: "", keywords: [] },
  studioDocumentRequests: { description: "", createdAt: "", title: "", requestedByName: "" },
  studioClosureTasks: { createdAt: "", period: "", title: "", detail: "" },
  studioClientReports: { period: "", generatedAt: "", generatedByName: "", title: "", summary: "", pdfPath: "", sections: [] },
  studioWorkflowRecords: { createdAt: "", version: 0, actorName: "", entityId: "", relatedEntityIds: [] },
  studioSettlements: { createdAt: "", invoiceId: "", amount: 0, actorName: "", cashDocumentIds: [] },
  securityEvents: { message: "", occurredAt: "", action: "" },
};

/**
 * `completeLine` spreads this after its own `unitOfMeasure: "pz"`, so a unit given here would
 * replace that one. The rate of 0 also decides what follows: a line stored with quantity 2 and
 * price 50 but no rate gets `vatRate` 0, and the check right after it then adds the nature "N2.2".
 * With the rate left undefined, neither `=== 0` nor `> 0` would hold, and the line would keep
 * whatever nature it had.
 */
export const emptyInvoiceLine: Needed<InvoiceLine> = { description: "", quantity: 0, unitPrice: 0, vatRate: 0 };
/**
 * Both sides are 0 and not left out, because adding undefined to an amount gives NaN: a line with
 * debit 100 and no credit counts as 100 and 0. A credit of 0 also fails the `credit > 0` test in
 * `completeCashDocument`, so a filled-in bank line does not pass for a payment.
 */
export const emptyMovementLine: Needed<MovementLine> = { accountCode: "", description: "", debit: 0, credit: 0 };
