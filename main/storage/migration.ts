import { accounts, isSupplierAccount, isVatAccount } from "../../shared/accounts";
import { isPaidForm, onlyMovesMoney } from "../../shared/cash";
import { companyDefaults, startingCompany } from "../../shared/companies";
import {
  type AccountingMovement,
  type AiSettings,
  type CashLedgerDocument,
  type CollectionKey,
  type Company,
  type CostCenter,
  collectionKeys,
  type FixedAsset,
  type KanbanCard,
  type ManagementItem,
  type ProfessionalNote,
  type RavvedimentoCalculation,
  type SdiLogEntry,
  type Snapshot,
  type UserAccount,
  type VatLiquidation,
} from "../../shared/contracts";
import { descending, groupBy } from "../../shared/lists";
import { assessRisk, costToJudge, riskWithout } from "../../shared/risk";
import { noteMarker } from "../../shared/studio";
import { emptyRecords } from "./migration/empty-records";
import {
  completeIntegration,
  completeInvoice,
  completeOwnInvoices,
  completeRegistrations,
  completeReplacements,
} from "./migration/invoices";
import { knownTypes, unknownRisk } from "./migration/known-types";
import { completeMovements } from "./migration/movements";
import { updateAll, withDefaults, withFields, withMissing, withoutGaps, withTypes } from "./migration/records";
import { recordsById } from "./remember";
import { createSeedData } from "./seed";
import { defaultCostCenters, defaultDeductibilityRules } from "./seed/journal";

/** Without these lists a document is no archive; everything else can be completed. */
const requiredCollections = ["companies", "customers", "invoices", "movements", "sdiLogs", "aiMessages"] as const;

/** The document without entries that are no records, and without what never happened. */
export function withoutRubbish(document: Snapshot): Snapshot {
  for (const key of requiredCollections) {
    if (!Array.isArray(document?.[key])) throw new Error(`Archivio non valido: manca l'elenco "${key}".`);
  }
  const records = withoutGaps(document);
  return withFields(records, { sdiLogs: withoutDemonstrations(records.sdiLogs) });
}

/**
 * Brings a stored or received document to the shape that the services expect. The given document does not change, and
 * whatever is current comes back itself: records, collections, the whole document.
 */
export function migrateSnapshot(document: Snapshot): Snapshot {
  const seed = createSeedData();
  const sound = (record: object, key: CollectionKey) => withTypes(withoutGaps(record), knownTypes[key]);
  const data = { ...updateRecords(withDefaults(withoutRubbish(document), seed), sound) };

  data.aiSettings = completeAiSettings(data.aiSettings);
  data.securitySettings = withFields(data.securitySettings, { encryptionAtRest: true });
  data.permissions = withMissing(data.permissions, seed.permissions, idOf);
  data.roles = withSeeded(data.roles, seed.roles);
  data.supportKnowledgeArticles = withMissing(data.supportKnowledgeArticles, seed.supportKnowledgeArticles, idOf);
  data.accounts = withMissing(data.accounts, seed.accounts, idOf);
  data.accountingCauses = withMissing(data.accountingCauses, seed.accountingCauses, idOf);
  data.legalDocuments = withSeeded(data.legalDocuments, seed.legalDocuments);

  const companyIds = data.companies.map(idOf);
  data.users = updateAll(data.users, (user) => completeUser(user, companyIds));
  data.companies = updateAll(data.companies, completeCompany);
  data.costCenters = withMissing(data.costCenters, companyIds.flatMap(defaultCostCenters), companyAndCode);

  const companyId = companyIds[0] ?? "company-initial";
  data.customers = updateAll(data.customers, (customer) => withDefaults(customer, { companyId }));
  data.products = updateAll(data.products, (product) => withDefaults(product, { companyId }));
  data.managementSeries = updateAll(data.managementSeries, (point) => withDefaults(point, { companyId }));
  data.aiMessages = updateAll(data.aiMessages, (message) => withDefaults(message, { companyId }));

  const invoices = updateAll(data.invoices, completeInvoice);
  data.movements = completeMovements(data.movements, invoices);
  const registered = completeRegistrations(invoices, data.movements, data.customers);
  data.invoices = completeReplacements(completeOwnInvoices(updateAll(registered, completeIntegration)));
  data.cashLedgerDocuments = updateAll(data.cashLedgerDocuments, (document) =>
    completeCashDocument(document, data.movements),
  );
  data.fixedAssets = updateAll(data.fixedAssets, (asset) => completeFixedAsset(asset, data));
  data.ravvedimentoCalculations = updateAll(data.ravvedimentoCalculations, completeRavvedimento);
  data.vatLiquidations = oneForEachPeriod(data.vatLiquidations);
  const accessGrant = { status: "non_richiesto" as const, scopes: [] };
  data.supportTickets = updateAll(data.supportTickets, (ticket) => withDefaults(ticket, { accessGrant }));
  data.kanbanCards = updateAll(data.kanbanCards, completeKanbanCard);
  const ownMarkers = data.studioDocumentRequests
    .filter(({ visibility }) => visibility === "solo_studio")
    .map(({ id }) => noteMarker("studio-request", id));
  data.professionalNotes = updateAll(data.professionalNotes, (note) => keptPrivate(note, ownMarkers));

  const complete = withoutPaidDebts(updateRecords(data, (record, key) => withDefaults(record, emptyRecords[key])));
  const isCurrent = Object.entries(complete).every(([key, value]) => value === document[key as keyof Snapshot]);
  // What one step has completed may be what another one waits for.
  return isCurrent ? document : migrateSnapshot(complete);
}

function updateRecords(data: Snapshot, update: (record: object, key: CollectionKey) => object): Snapshot {
  const collections = collectionKeys.map((key) => [key, updateAll<object>(data[key], (record) => update(record, key))]);
  return { ...data, ...Object.fromEntries(collections) };
}

function idOf(record: { id: string }): string {
  return record.id;
}

function companyAndCode({ companyId, code }: CostCenter): string {
  return `${companyId}:${code}`;
}

/** Rows that the application owns: a stored one takes the seed's fields, so that a new version reaches every archive. */
function withSeeded<Item extends { id: string }>(records: Item[], seeded: Item[]): Item[] {
  const seededById = recordsById(seeded);
  const updated = updateAll(records, (record) => withFields(record, seededById.get(record.id) ?? {}));
  return withMissing(updated, seeded, idOf);
}

/** Older versions had other names for Kelvo, and a local server that was never set up. */
function completeAiSettings(settings: AiSettings): AiSettings {
  const provider: string = settings.provider ?? "";
  const isUnusedServer = provider === "lmstudio" && !settings.enabled && !settings.model;
  const isKelvo = isUnusedServer || ["", "internal", "kelvo"].includes(provider);
  return withDefaults(isKelvo ? withFields(settings, { provider: "kelvo", enabled: true }) : settings, {
    baseUrl: "http://127.0.0.1:1234/v1",
    model: "",
    temperature: 0.2,
  });
}

/** Older versions filled the log with simulated deliveries. */
function withoutDemonstrations(entries: SdiLogEntry[]): SdiLogEntry[] {
  const real = entries.filter(
    ({ id, message }) => !`${id}`.startsWith("sdi-demo-") && !`${message}`.toLowerCase().includes("simulata"),
  );
  return real.length < entries.length ? real : entries;
}

/** Older versions could settle a month twice: what was closed counts, else what was calculated last. */
function oneForEachPeriod(liquidations: VatLiquidation[]): VatLiquidation[] {
  const periods = groupBy(liquidations, ({ companyId, period }) => `${companyId}:${period}`);
  if (periods.size === liquidations.length) return liquidations;
  const whatCounts = descending<VatLiquidation>(
    ({ status }) => (status === "chiusa" ? 1 : 0),
    ({ generatedAt }) => generatedAt ?? "",
  );
  return [...periods.values()].map((same) => same.toSorted(whatCounts)[0]!);
}

function completeUser(stored: UserAccount, companyIds: string[]): UserAccount {
  const isAdministrator = stored.id === "user-admin";
  const user = withDefaults(stored, {
    scope: isAdministrator ? "platform" : "company",
    companyIds,
    legalAcceptances: [],
    privacyPreferences: { telemetryEnabled: false, updatedAt: "" },
  });
  if (!isAdministrator || user.roleIds?.includes("role-platform")) return user;
  return { ...user, roleIds: ["role-platform"] };
}

/** Nobody but the company can tell how it is taxed and where its invoices arrive. */
const { regimeFiscale: _regime, codiceSdi: _code, ...ordinarySettings } = companyDefaults;

function completeCompany(company: Company): Company {
  const { inpsManagement, ...others } = company;
  const deductibilityRules = defaultDeductibilityRules();
  return withDefaults(isInpsAnswered(company) ? company : others, { ...ordinarySettings, deductibilityRules });
}

/**
 * Earlier versions took a missing answer for "nessuna". Who answers it as the last question is noted as the reviewer of
 * the profile, and nobody answers it alone. The invented company of a new installation has no reviewer.
 */
function isInpsAnswered(company: Company): boolean {
  const { inpsManagement, fiscalProfileReviewedAt, partitaIva } = company;
  if (inpsManagement !== "nessuna" || fiscalProfileReviewedAt || partitaIva === startingCompany().partitaIva)
    return true;
  const { legalForm, withholdingAgent, hasEmployees, irapSubject } = company;
  const others = [legalForm, withholdingAgent, hasEmployees, irapSubject].filter((answer) => answer != null);
  return others.length > 0 && others.length < 4;
}

/** Earlier versions judged taxes and bank movements as costs, and never took it back. */
function withoutCostRisk(document: CashLedgerDocument): CashLedgerDocument {
  const risk = riskWithout(document.risk, costToJudge);
  const isOpen = document.type === "estratto_conto" && document.direction === "uscita" && !document.movementId;
  if (isOpen || !onlyMovesMoney(document) || risk === document.risk) return document;
  return { ...document, risk: isPaidForm(document) ? assessRisk([]) : risk };
}

const deductiblePercent: Partial<Record<CashLedgerDocument["deductible"], number>> = { si: 100, no: 0 };

function completeCashDocument(document: CashLedgerDocument, movements: AccountingMovement[]): CashLedgerDocument {
  // An F24 that was entered as paid has had its movement since then.
  const payment = document.type === "f24" ? recordsById(movements).get(document.movementId) : undefined;
  const wasPrepared = payment && payment.createdAt !== document.createdAt ? true : undefined;
  // What left the bank was paid, whichever way an earlier version was told that it went.
  const isPayment = payment?.lines.some(({ accountCode, credit }) => accountCode === accounts.bank && credit > 0);
  const known =
    isPayment && document.direction === "entrata" ? { ...document, direction: "uscita" as const } : document;
  return withDefaults(withoutCostRisk(known), {
    ...(wasPrepared && { wasPrepared }),
    subjectType: document.direction === "entrata" ? "cliente" : "fornitore",
    costDeductibilityPercent: deductiblePercent[document.deductible] ?? 50,
    vatRecoverabilityPercent: document.vatRate > 0 ? 100 : 0,
    risk: unknownRisk,
  });
}

/** Earlier versions took the payment of an old debt to a supplier, or of VAT, for a cost of its month. */
function withoutPaidDebts(data: Snapshot): Snapshot {
  const { costRevenueItems, cashLedgerDocuments } = data;
  const linked = new Set(cashLedgerDocuments.map(({ managementItemId }) => managementItemId));
  const isPaidDebt = ({ id, type, accountCode }: ManagementItem) =>
    type === "costo" && linked.has(id) && (isSupplierAccount(accountCode) || isVatAccount(accountCode));
  const paid = new Set<string | undefined>(costRevenueItems.filter(isPaidDebt).map(({ id }) => id));
  if (paid.size === 0) return data;
  return {
    ...data,
    costRevenueItems: costRevenueItems.filter(({ id }) => !paid.has(id)),
    cashLedgerDocuments: updateAll(cashLedgerDocuments, (document) =>
      paid.has(document.managementItemId) ? { ...document, managementItemId: undefined } : document,
    ),
  };
}

function completeFixedAsset(asset: FixedAsset, { invoices, customers }: Snapshot): FixedAsset {
  const invoice = recordsById(invoices).get(asset.invoiceId);
  if (!invoice) return asset;
  return withDefaults(asset, {
    supplierId: invoice.customerId,
    supplierName: invoice.supplierName ?? recordsById(customers).get(invoice.customerId)?.denominazione,
  });
}

function completeRavvedimento(calculation: RavvedimentoCalculation): RavvedimentoCalculation {
  return withDefaults(calculation, { status: calculation.linkedF24DocumentId ? "f24_creato" : "calcolato" });
}

function completeKanbanCard(card: KanbanCard): KanbanCard {
  return withDefaults(card, {
    code: legacyKanbanCode(card.createdAt, card.id),
    actionRequiredTo: card.assignee,
    department: "amministrazione",
    requestedBy: card.createdByName,
    startDate: card.createdAt?.slice(0, 10),
    assignmentLocked: Boolean(card.takenInChargeAt),
    completedAt: card.status === "done" ? card.updatedAt : undefined,
    archivedAt: card.status === "archived" ? card.updatedAt : undefined,
  });
}

/** Earlier versions told the client of every document that was rejected, also of one that the firm asked itself for. */
function keptPrivate(note: ProfessionalNote, ownMarkers: string[]): ProfessionalNote {
  const isOwn = note.visibility === "cliente" && ownMarkers.some((marker) => note.content?.includes(marker));
  return isOwn ? { ...note, visibility: "studio" } : note;
}

/** For example "ATT-2025-0042" for the card "card-0042". */
function legacyKanbanCode(createdAt: string | undefined, id: string | undefined): string {
  const created = new Date(createdAt ?? "");
  const year = (Number.isNaN(created.getTime()) ? new Date() : created).getFullYear();
  const digits = (id ?? "").replace(/\D/g, "").slice(-4).padStart(4, "0");
  return `ATT-${year}-${digits}`;
}
