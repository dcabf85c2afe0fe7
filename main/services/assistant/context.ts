import { sessionHasPermission, workProfile } from "../../../shared/authorization";
import type {
  AccountingMovement,
  AiOperationalRole,
  AiSettings,
  AreaModule,
  BalanceReport,
  BankReconciliationItem,
  CashLedgerDocument,
  Company,
  CompanyAging,
  CompanySelection,
  Counterparty,
  DashboardFigures,
  DataAuditReport,
  F24OperationalItem,
  FiscalDeadline,
  Invoice,
  KanbanCard,
  ManagementItem,
  ManagementSeriesPoint,
  NormativeRadarImpact,
  PecMessage,
  ProfessionalNote,
  Scope,
  SdiLogEntry,
  SecurityEvent,
  SecuritySettings,
  SettledInvoice,
  Snapshot,
  StudioClientReport,
  StudioClosureSummary,
  StudioClosureTask,
  StudioDocumentRequest,
  StudioReviewDocument,
  VatLiquidation,
  VatRegisterEntry,
  VatSettlement,
  WorkItem,
  WorkProfile,
} from "../../../shared/contracts";
import { groupBy } from "../../../shared/lists";
import { standing } from "../../../shared/reversal";
import { vatTotals } from "../../../shared/vat";
import { recordsById } from "../../storage/remember";
import { listInvoicePayments, listSettledInvoices } from "../accounting/settlement";
import { computeBalanceFromMovements } from "../balance/balance";
import { getAuditReport } from "../checks/report";
import { canSeeProfessionalNote } from "../common/access";
import { primaryCompany, scopedByCompany, scopedCompanyIds } from "../common/company-scope";
import { calculateDashboardFromData } from "../dashboard/dashboard";
import { computeManagementSeries } from "../management/management";
import { listSecurityEvents } from "../security/security";
import { computeStudioAging } from "../studio/aging";
import { companyClosure } from "../studio/closure-summary";
import { computeFiscalDeadlines } from "../studio/deadlines";
import { computeF24OperationalItems } from "../studio/f24";
import { openReviews } from "../studio/notes";
import { computeNormativeRadarForScope } from "../studio/radar";
import { computeStudioBankReconciliation } from "../studio/reconciliation";
import { computeStudioReviewDocuments } from "../studio/reviews";
import { getWorkQueue } from "../studio/work-queue";
import { computeVatRegisters } from "../vat/registers";
import { listVatSettlements } from "../vat/settlements";
import { aiOperationalRole, usableAreas } from "./roles";
import { normalizeAiSettings } from "./settings";

/**
 * All that an answer may speak of: the data that the user may see, of the company he asks about or of all that he works
 * for. Nothing else of the document reaches an answer or a model. A list of an area that is closed to him is empty.
 */
export interface AiContext {
  companyId: string;
  companyName: string;
  /** Of how many companies the data are. */
  companyCount: number;
  companies: ReadonlyMap<string, Company>;
  /** Of a single company. */
  accountingRegime?: Company["accountingRegime"];
  profile: WorkProfile;
  operationalRole: AiOperationalRole;
  /** The areas that his permissions let him use. */
  enabledModules: AreaModule[];
  customers: Counterparty[];
  invoices: Invoice[];
  /** What of them is collected, paid or credited, also for whoever doesn't see the journal. */
  settledInvoices: SettledInvoice[];
  /** Each collection and payment of an invoice. */
  payments: ReadonlyMap<string, { date: string; amount: number }[]>;
  movements: AccountingMovement[];
  costRevenueItems: ManagementItem[];
  kpis: DashboardFigures;
  /** Month by month, of the last year with activity. */
  managementSeries: ManagementSeriesPoint[];
  /** The same of the year before it. */
  earlierSeries: ManagementSeriesPoint[];
  /** What the invoices of the dashboard's month have to do with its VAT. */
  invoiceVat: ReturnType<typeof vatTotals>;
  /** The VAT of each period, company by company, the oldest first. */
  vatSettlements: VatSettlement[];
  /** This year's, of a single company. */
  balance?: BalanceReport;
  workItems: WorkItem[];
  auditReport: DataAuditReport;
  deadlines: FiscalDeadline[];
  reviewDocuments: StudioReviewDocument[];
  professionalNotes: ProfessionalNote[];
  cashDocuments: CashLedgerDocument[];
  vatRegisters: VatRegisterEntry[];
  vatLiquidations: VatLiquidation[];
  sdiLogs: SdiLogEntry[];
  pecMessages: PecMessage[];
  kanbanCards: KanbanCard[];
  documentRequests: StudioDocumentRequest[];
  closureTasks: StudioClosureTask[];
  closureSummaries: StudioClosureSummary[];
  normativeRadar: NormativeRadarImpact[];
  aging: CompanyAging[];
  bankReconciliation: BankReconciliationItem[];
  f24Items: F24OperationalItem[];
  studioReports: StudioClientReport[];
  security?: { settings: SecuritySettings; recentEvents: SecurityEvent[] };
  core: CoreState;
  aiSettings: AiSettings;
}

/** Where the document lives. */
interface CoreState {
  connected: boolean;
  revision?: number;
}

function worksForSeveral(session: Scope): boolean {
  const role = aiOperationalRole(session);
  return role === "commercialista" || role === "super_admin";
}

/** Of which companies an answer may speak: of the one asked about, else of all that the user works for. */
export function contextCompanies(data: Snapshot, session: Scope, { companyId }: CompanySelection): string[] {
  if (!companyId && worksForSeveral(session)) return scopedCompanyIds(data, session);
  return [primaryCompany(data, session, companyId).id];
}

/** Gathers what the answer to one question may rest on. */
export function aiContext(snapshot: Snapshot, session: Scope, selection: CompanySelection, core: CoreState): AiContext {
  const role = aiOperationalRole(session);
  const main = primaryCompany(snapshot, session, selection.companyId);
  const companyIds = contextCompanies(snapshot, session, selection);
  const isOne = companyIds.length === 1;

  // An administrator keeps his rights when he asks about one company: what is narrowed is what there is to see.
  const data = isOne ? { ...snapshot, companies: [main] } : snapshot;
  const { id, roleIds, permissionCodes, enabledModules } = session;
  const scope: Scope = { id, scope: session.scope, companyIds, roleIds, permissionCodes, enabledModules };
  const reach = { scope: isOne ? ("company" as const) : session.scope, companyIds };
  const ofCompanies = <Item extends { companyId?: string }>(records: Item[]) => scopedByCompany(data, records, reach);

  const areas = usableAreas(session);
  const canUse = (area: AreaModule) => role === "super_admin" || areas.includes(area);
  const seesPrivate = (role === "contabile" || worksForSeveral(session)) && canUse("studio");
  const isVisible = ({ visibility }: { visibility: string }) => visibility !== "solo_studio" || seesPrivate;
  const only = <Item>(allowed: boolean, list: () => Item[]) => (allowed ? list() : []);

  const kpis = calculateDashboardFromData(data, scope);
  const seriesOf = (year?: number) =>
    only(canUse("controllo") || canUse("bilancio"), () => computeManagementSeries(data, scope, year));
  const managementSeries = seriesOf();
  const latestYear = managementSeries[0]?.year;
  const registers = computeVatRegisters(data, scope);
  const invoices = only(canUse("fatture"), () => ofCompanies(data.invoices));
  const closureTasks = only(seesPrivate, () => ofCompanies(data.studioClosureTasks));
  return {
    companyId: main.id,
    companyName: isOne ? main.ragioneSociale : `${groupNames[session.scope]} (${companyIds.length} aziende)`,
    companyCount: companyIds.length,
    companies: new Map(companyIds.map((companyId) => [companyId, recordsById(data.companies).get(companyId)!])),
    accountingRegime: isOne ? main.accountingRegime : undefined,
    profile: workProfile(session),
    operationalRole: role,
    enabledModules: areas,
    customers: only(canUse("fatture"), () => ofCompanies(data.customers)),
    invoices,
    settledInvoices: only(canUse("fatture"), () => listSettledInvoices(data, scope)),
    payments: groupBy(
      only(canUse("fatture"), () => listInvoicePayments(data, scope)),
      ({ invoiceId }) => invoiceId,
    ),
    movements: only(canUse("contabilita"), () => ofCompanies(data.movements)),
    costRevenueItems: only(canUse("controllo"), () => ofCompanies(data.costRevenueItems)),
    kpis,
    managementSeries,
    earlierSeries: latestYear ? seriesOf(latestYear - 1) : [],
    invoiceVat: vatTotals(registers.filter(isOfInvoice(kpis.period))),
    vatSettlements: only(canUse("iva") || canUse("cash") || canUse("bilancio"), () => listVatSettlements(data, scope)),
    balance:
      isOne && canUse("bilancio") ? computeBalanceFromMovements(data, scope, new Date().getFullYear()) : undefined,
    workItems: getWorkQueue(data, scope, {}).items,
    auditReport: getAuditReport(data, scope, {}),
    deadlines: only(canUse("studio") || canUse("iva"), () => computeFiscalDeadlines(data, scope)),
    reviewDocuments: only(seesPrivate, () => openReviews(computeStudioReviewDocuments(data, scope), data)),
    professionalNotes: only(seesPrivate, () =>
      ofCompanies(data.professionalNotes).filter((note) => canSeeProfessionalNote(scope, note)),
    ),
    cashDocuments: only(canUse("cash"), () => standing(ofCompanies(data.cashLedgerDocuments))),
    vatRegisters: only(canUse("iva"), () => registers),
    vatLiquidations: only(canUse("iva"), () => ofCompanies(data.vatLiquidations)),
    sdiLogs: only(canUse("sdi"), () => logsOf(data.sdiLogs, invoices)),
    pecMessages: only(canUse("pec"), () => ofCompanies(data.pecMessages)),
    kanbanCards: ofCompanies(data.kanbanCards).filter(isVisible),
    documentRequests: only(canUse("studio"), () => ofCompanies(data.studioDocumentRequests).filter(isVisible)),
    closureTasks,
    closureSummaries: companyIds.flatMap((companyId) => closuresOf(data, companyId, closureTasks)),
    normativeRadar: only(seesPrivate, () => computeNormativeRadarForScope(data, scope)),
    aging: only(seesPrivate, () => computeStudioAging(data, scope, {})),
    bankReconciliation: only(canUse("cash"), () => computeStudioBankReconciliation(data, scope)),
    f24Items: only(canUse("cash"), () => computeF24OperationalItems(data, scope)),
    studioReports: only(seesPrivate, () => ofCompanies(data.studioClientReports)),
    security: sessionHasPermission(session, "security:manage")
      ? { settings: data.securitySettings, recentEvents: listSecurityEvents(data, scope).slice(0, 50) }
      : undefined,
    core,
    aiSettings: normalizeAiSettings(data.aiSettings),
  };
}

const groupNames: Record<Scope["scope"], string> = { company: "Studio", platform: "Piattaforma" };

/** The registers hold cash documents as well. */
function isOfInvoice(period: string): (entry: VatRegisterEntry) => boolean {
  return ({ date, invoiceId }) => date.startsWith(period) && !invoiceId.startsWith("cash:");
}

function logsOf(logs: SdiLogEntry[], invoices: Invoice[]): SdiLogEntry[] {
  const ids = new Set(invoices.map(({ id }) => id));
  return logs.filter(({ invoiceId }) => ids.has(invoiceId));
}

/** Each month that a company has a checklist for. */
function closuresOf(data: Snapshot, companyId: string, tasks: StudioClosureTask[]): StudioClosureSummary[] {
  const periods = tasks.filter((task) => task.companyId === companyId).map(({ period }) => period);
  return [...new Set(periods)].map((period) => companyClosure(data, companyId, period));
}
