import { sessionHasPermission, workProfile } from "../../../shared/authorization";
import { accountingRegimeOn } from "../../../shared/companies";
import type {
  AccountingMovement,
  AiOperationalRole,
  AiSettings,
  AreaModule,
  BalanceReport,
  BankReconciliationItem,
  CashLedgerDocument,
  Company,
  CompanySelection,
  Counterparty,
  DashboardFigures,
  DataAuditReport,
  F24OperationalItem,
  F24Row,
  FiscalDeadline,
  FixedAsset,
  Invoice,
  KanbanCard,
  LedgerAccount,
  ManagementItem,
  NormativeRadarImpact,
  PaymentReminder,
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
  TaxAccount,
  VatLiquidation,
  VatPeriod,
  VatRegisterEntry,
  WorkItem,
  WorkProfile,
} from "../../../shared/contracts";
import { todayUtc } from "../../../shared/dates";
import { isRejected } from "../../../shared/invoices";
import { ascending, groupBy } from "../../../shared/lists";
import { standing } from "../../../shared/reversal";
import { vatTotals } from "../../../shared/vat";
import { recordsById, recordsOfCompany, remembered } from "../../storage/remember";
import { listInvoicePayments, listSettledInvoices } from "../accounting/settlement";
import { balancesOf } from "../balance/account-balances";
import { computeBalanceFromMovements } from "../balance/balance";
import { getAuditReport } from "../checks/report";
import { canSeeProfessionalNote } from "../common/access";
import { primaryCompany, scopedByCompany, scopedCompanyIds } from "../common/company-scope";
import { cardInHand } from "../common/holders";
import { calculateDashboardFromData } from "../dashboard/dashboard";
import { nextInvoiceNumber } from "../invoicing/invoice-rules";
import { listAssetCosts } from "../management/asset-costs";
import { listSecurityEvents } from "../security/security";
import { companyClosure, monthsToClose } from "../studio/closure-summary";
import { computeFiscalDeadlines } from "../studio/deadlines";
import { computeF24OperationalItems } from "../studio/f24";
import { computeNormativeRadarForScope } from "../studio/radar";
import { computeStudioBankReconciliation } from "../studio/reconciliation";
import { computeStudioReviewDocuments } from "../studio/reviews";
import { getWorkQueue } from "../studio/work-queue";
import { companyF24Rows, companyTaxPayments, listComingVatAdvances, listVatPeriods } from "../taxes/periods";
import type { TaxPayment } from "../taxes/tax-payments";
import { listTaxes } from "../taxes/taxes";
import { computeVatRegisters } from "../vat/registers";
import type { Quotes } from "./knowledge/quotes";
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
  /** What there is of one of them alone. */
  ofClient: (companyId: string) => AiContext;
  /** How many the user works for, also while he asks about one. */
  firmClients: number;
  accounts: LedgerAccount[];
  /** The number that the next invoice of a single company gets. */
  nextInvoiceNumber?: number;
  /** Of a single company, today. */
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
  fixedAssets: FixedAsset[];
  costRevenueItems: ManagementItem[];
  /** What the journal adds to costs for fixed assets. */
  assetCosts: ManagementItem[];
  kpis: DashboardFigures;
  /** The entries of the VAT registers that come from documents which the user sees. */
  vatOfDocuments: VatRegisterEntry[];
  /** What the invoices come to in the VAT registers. */
  invoiceVat: ReturnType<typeof vatTotals>;
  /** The VAT of each period, company by company, the oldest first. */
  vatPeriods: VatPeriod[];
  /** What each company has paid of its taxes. */
  taxPayments: ReadonlyMap<string, readonly TaxPayment[]>;
  /** What will be paid ahead in December, before its period has begun. */
  comingVatAdvances: VatPeriod[];
  /** What is owed of each tax for each period, and what was paid. */
  taxes: TaxAccount[];
  /** This year's, of a single company. */
  balance?: BalanceReport;
  /** What a company's accounts came to on the evening of a day, for whoever sees its balance. */
  balancesOn: (companyId: string, day: string) => ReturnType<typeof balancesOf>;
  /** What stands in the journal alone, with no document or asset, for whoever sees what it adds to the balance. */
  entries: AccountingMovement[];
  workItems: WorkItem[];
  auditReport: DataAuditReport;
  deadlines: FiscalDeadline[];
  reviewDocuments: StudioReviewDocument[];
  professionalNotes: ProfessionalNote[];
  cashDocuments: CashLedgerDocument[];
  /** What each F24 form pays, by its id: older ones don't say it themselves. */
  f24Rows: ReadonlyMap<string, F24Row[]>;
  vatRegisters: VatRegisterEntry[];
  vatLiquidations: VatLiquidation[];
  sdiLogs: SdiLogEntry[];
  /** When and why the exchange system has refused invoices, by their ids. */
  refusals: ReadonlyMap<string, SdiLogEntry>;
  pecMessages: PecMessage[];
  /** What was written to customers who hadn't paid. */
  reminders: PaymentReminder[];
  kanbanCards: KanbanCard[];
  documentRequests: StudioDocumentRequest[];
  closureTasks: StudioClosureTask[];
  closureSummaries: StudioClosureSummary[];
  /** The months whose closing nobody has begun. */
  monthsToClose: { companyId: string; period: string }[];
  normativeRadar: NormativeRadarImpact[];
  bankReconciliation: BankReconciliationItem[];
  f24Items: F24OperationalItem[];
  studioReports: StudioClientReport[];
  security?: { settings: SecuritySettings; recentEvents: SecurityEvent[] };
  core: CoreState;
  /** What the texts say of the law. */
  quoted: Quotes;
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
export function aiContext(
  snapshot: Snapshot,
  session: Scope,
  selection: CompanySelection,
  core: CoreState,
  quoted: Quotes,
): AiContext {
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
  const seesVat = canUse("iva") || canUse("cash") || canUse("bilancio");
  const isVisible = ({ visibility }: { visibility: string }) => visibility !== "solo_studio" || seesPrivate;
  const only = <Item>(allowed: boolean, list: () => Item[]) => (allowed ? list() : []);

  const context: AiContext = gathered<AiContext>({
    companyId: () => main.id,
    companyName: () => (isOne ? main.ragioneSociale : `${groupNames[session.scope]} (${companyIds.length} aziende)`),
    companyCount: () => companyIds.length,
    companies: () => new Map(companyIds.map((companyId) => [companyId, recordsById(data.companies).get(companyId)!])),
    ofClient: () => {
      const clients = new Map<string, AiContext>();
      return (companyId) => {
        if (!clients.has(companyId)) clients.set(companyId, aiContext(snapshot, session, { companyId }, core, quoted));
        return clients.get(companyId)!;
      };
    },
    firmClients: () => scopedCompanyIds(snapshot, session).length,
    accounts: () => snapshot.accounts,
    nextInvoiceNumber: () =>
      isOne && canUse("fatture") ? nextInvoiceNumber(snapshot, main.id, new Date().getFullYear()) : undefined,
    accountingRegime: () => (isOne ? accountingRegimeOn(main, todayUtc()) : undefined),
    profile: () => workProfile(session),
    operationalRole: () => role,
    enabledModules: () => areas,
    customers: () => only(canUse("fatture"), () => ofCompanies(data.customers)),
    invoices: () => only(canUse("fatture"), () => ofCompanies(data.invoices)),
    settledInvoices: () => only(canUse("fatture"), () => listSettledInvoices(data, scope)),
    payments: () =>
      groupBy(
        only(canUse("fatture"), () => listInvoicePayments(data, scope)),
        ({ invoiceId }) => invoiceId,
      ),
    movements: () => only(canUse("contabilita"), () => ofCompanies(data.movements)),
    fixedAssets: () => only(canUse("contabilita"), () => ofCompanies(data.fixedAssets)),
    costRevenueItems: () => only(canUse("controllo"), () => ofCompanies(data.costRevenueItems)),
    assetCosts: () => only(canUse("controllo"), () => listAssetCosts(data, scope)),
    kpis: () => calculateDashboardFromData(data, scope),
    vatOfDocuments: () => {
      const invoices = recordsById(context.invoices);
      return computeVatRegisters(data, scope).filter(({ invoiceId }) =>
        invoiceId.startsWith("cash:") ? canUse("cash") : invoices.has(invoiceId),
      );
    },
    invoiceVat: () => {
      const invoices = recordsById(context.invoices);
      return vatTotals(computeVatRegisters(data, scope).filter(({ invoiceId }) => invoices.has(invoiceId)));
    },
    vatPeriods: () => only(seesVat, () => listVatPeriods(data, scope)),
    taxPayments: () => new Map(seesVat ? companyIds.map((id) => [id, companyTaxPayments(data, id)]) : []),
    comingVatAdvances: () => only(seesVat, () => listComingVatAdvances(data, scope)),
    taxes: () => only(canUse("cash") || canUse("iva") || canUse("studio"), () => listTaxes(data, scope)),
    balance: () =>
      isOne && canUse("bilancio")
        ? computeBalanceFromMovements(data, scope, Number(todayUtc().slice(0, 4)))
        : undefined,
    balancesOn: () => (companyId, day) => {
      const movements = only(canUse("bilancio"), () => recordsOfCompany(data.movements, companyId));
      return balancesOf(movements.filter(({ date }) => date <= day));
    },
    entries: () => only(canUse("bilancio"), () => bookedAlone(ofCompanies(data.movements))),
    workItems: () => getWorkQueue(data, scope, {}).items,
    auditReport: () => getAuditReport(data, scope, {}),
    deadlines: () =>
      only(canUse("studio") || canUse("iva") || canUse("cash"), () =>
        computeFiscalDeadlines(data, scope).filter(
          (deadline) => canUse("studio") || canUse("iva") || isEnteredPayment(deadline),
        ),
      ),
    reviewDocuments: () =>
      only(seesPrivate, () => computeStudioReviewDocuments(data, scope).filter(({ isVerified }) => !isVerified)),
    professionalNotes: () =>
      only(seesPrivate, () =>
        ofCompanies(data.professionalNotes).filter((note) => canSeeProfessionalNote(scope, note)),
      ),
    cashDocuments: () => only(canUse("cash"), () => standing(ofCompanies(data.cashLedgerDocuments))),
    f24Rows: () => new Map(companyIds.flatMap((companyId) => [...companyF24Rows(data, companyId)])),
    vatRegisters: () => only(canUse("iva"), () => computeVatRegisters(data, scope)),
    vatLiquidations: () => only(canUse("iva"), () => ofCompanies(data.vatLiquidations)),
    sdiLogs: () => only(canUse("sdi"), () => logsOf(data.sdiLogs, context.invoices)),
    refusals: () => refusalsOf(logsOf(data.sdiLogs, context.invoices.filter(isRejected))),
    pecMessages: () => only(canUse("pec"), () => ofCompanies(data.pecMessages)),
    reminders: () => only(canUse("fatture"), () => ofCompanies(data.paymentReminders)),
    kanbanCards: () =>
      ofCompanies(data.kanbanCards)
        .filter(isVisible)
        .map((card) => cardInHand(data, card)),
    documentRequests: () => ofCompanies(data.studioDocumentRequests).filter(isVisible),
    closureTasks: () => only(seesPrivate, () => ofCompanies(data.studioClosureTasks)),
    closureSummaries: () => companyIds.flatMap((companyId) => closuresOf(data, companyId, context.closureTasks)),
    monthsToClose: () =>
      only(seesPrivate, () =>
        companyIds.flatMap((companyId) => monthsToClose(data, companyId).map((period) => ({ companyId, period }))),
      ),
    normativeRadar: () => only(seesPrivate, () => computeNormativeRadarForScope(data, scope)),
    bankReconciliation: () => only(canUse("cash"), () => computeStudioBankReconciliation(data, scope)),
    f24Items: () => only(canUse("cash"), () => computeF24OperationalItems(data, scope)),
    studioReports: () => only(seesPrivate, () => ofCompanies(data.studioClientReports)),
    security: () =>
      sessionHasPermission(session, "security:manage")
        ? { settings: data.securitySettings, recentEvents: listSecurityEvents(data, scope).slice(0, 50) }
        : undefined,
    core: () => core,
    quoted: () => quoted,
    aiSettings: () => normalizeAiSettings(data.aiSettings),
  });
  return context;
}

/** Each part is gathered when an answer first looks at it: most answers need only a few. */
function gathered<Parts extends object>(gather: { [Name in keyof Parts]-?: () => Parts[Name] }): Parts {
  const parts = {} as Parts;
  for (const name of Object.keys(gather) as (keyof Parts)[]) {
    Object.defineProperty(parts, name, {
      enumerable: true,
      configurable: true,
      get() {
        const value = gather[name]();
        Object.defineProperty(parts, name, { value, enumerable: true });
        return value;
      },
    });
  }
  return parts;
}

/** Wages and whatever else was posted by hand. A form costs what it pays beyond its taxes, which no other document tells. */
const bookedAlone = remembered((movements: AccountingMovement[]) =>
  standing(movements).filter(
    ({ invoiceId, fixedAssetId, cashDocumentId, origin }) =>
      !invoiceId && !fixedAssetId && (!cashDocumentId || origin === "f24"),
  ),
);

/** What the firm has entered for a company to pay, besides taxes: whoever pays has to know of it. */
function isEnteredPayment({ type, amount }: FiscalDeadline): boolean {
  return type === "manuale" && amount !== undefined;
}

function refusalsOf(logs: SdiLogEntry[]): ReadonlyMap<string, SdiLogEntry> {
  return new Map(logs.toSorted(ascending(({ occurredAt }) => occurredAt)).map((entry) => [entry.invoiceId, entry]));
}

const groupNames: Record<Scope["scope"], string> = { company: "Studio", platform: "Piattaforma" };

function logsOf(logs: SdiLogEntry[], invoices: Invoice[]): SdiLogEntry[] {
  const ids = new Set(invoices.map(({ id }) => id));
  return logs.filter(({ invoiceId }) => ids.has(invoiceId));
}

/** Each month that a company has a checklist for. */
function closuresOf(data: Snapshot, companyId: string, tasks: StudioClosureTask[]): StudioClosureSummary[] {
  const periods = tasks.filter((task) => task.companyId === companyId).map(({ period }) => period);
  return [...new Set(periods)].map((period) => companyClosure(data, companyId, period));
}
