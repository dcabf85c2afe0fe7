import type {
  AccountingMovement,
  CollectionKey,
  Company,
  CompanyItem,
  CompanySelection,
  LedgerAccount,
  Snapshot,
} from "../../../shared/contracts";
import { compareItalian, concatenated } from "../../../shared/lists";
import { remembered } from "../../../shared/remember";
import { standing } from "../../../shared/reversal";
import { reading } from "../../storage/draft";
import { recordsByCompany, recordsById } from "../../storage/remember";
import { type Reach, reachedCompanyIds } from "./company-scope";
import { orderedJoin } from "./ordered-join";

type Collections<Key extends CollectionKey> = Pick<Snapshot, Key>;

/** The one list that holds nothing but this record. */
const alone = remembered((record: object) => [record]) as <Item extends object>(record: Item) => Item[];

const nobody: never[] = [];

/** A company's own record, as the only one of its collection. */
function companyOnly(companies: Company[]): (companyId: string) => Company[] {
  const known = recordsById(companies);
  return (companyId) => {
    const company = known.get(companyId);
    return company ? alone(company) : nobody;
  };
}

/** The codes of the accounts that movements are booked on. */
export const bookedCodes = remembered((movements: AccountingMovement[]): ReadonlySet<string> => {
  const codes = new Set<string>();
  for (const { lines } of movements) for (const { accountCode } of lines) codes.add(accountCode);
  return codes;
});

/** One list for the same accounts, however often they are picked out. */
const oneList = joined((accounts: LedgerAccount[]): LedgerAccount[] => (accounts.length > 0 ? accounts : nobody));

/**
 * The accounts that a company has chosen or booked on: the others of the chart may change without concerning it. Figures
 * that read accounts name the companies and the movements, too.
 */
const namedAccounts = remembered(
  (chart: LedgerAccount[], [company]: Company[], movements: AccountingMovement[]): LedgerAccount[] => {
    const booked = bookedCodes(movements);
    const chosen = [company?.defaultVatAccount, company?.defaultCustomerAccount, company?.defaultSupplierAccount];
    return oneList(chart.filter(({ code }) => booked.has(code) || chosen.includes(code)));
  },
);

type Narrowing = (data: Collections<CollectionKey>, key: CollectionKey) => (companyId: string) => object;

const ownRecords: Narrowing = (data, key) => recordsByCompany(data[key] as { companyId?: string }[]);
const allRecords: Narrowing = (data, key) => () => data[key];

const accountsOf: Narrowing = ({ accounts, companies, movements }) => {
  const companyOf = companyOnly(companies);
  const movementsOf = recordsByCompany(movements);
  return (companyId) => namedAccounts(accounts, companyOf(companyId), movementsOf(companyId));
};

const standingDocumentsOf: Narrowing = ({ cashLedgerDocuments }) => {
  const documentsOf = recordsByCompany(cashLedgerDocuments);
  return (companyId) => standing(documentsOf(companyId));
};

/** What counts of a company in each collection: its own records, or all where companies share them. */
const narrowings: Record<CollectionKey, Narrowing> = {
  companies: ({ companies }) => companyOnly(companies),
  customers: ownRecords,
  products: ownRecords,
  invoices: ownRecords,
  accounts: accountsOf,
  accountingCauses: allRecords,
  costCenters: ownRecords,
  movements: ownRecords,
  fixedAssets: ownRecords,
  ravvedimentoCalculations: ownRecords,
  cashLedgerDocuments: standingDocumentsOf,
  costRevenueItems: ownRecords,
  managementSeries: ownRecords,
  balanceReports: ownRecords,
  vatRegisters: ownRecords,
  vatLiquidations: ownRecords,
  manualFiscalDeadlines: ownRecords,
  permissions: allRecords,
  roles: allRecords,
  users: allRecords,
  classificationRules: ownRecords,
  pecMailboxSettings: ownRecords,
  pecMessages: ownRecords,
  legalDocuments: allRecords,
  sdiLogs: allRecords,
  paymentReminders: ownRecords,
  conservationSettings: ownRecords,
  conservationSubmissions: ownRecords,
  aiMessages: allRecords,
  professionalNotes: ownRecords,
  kanbanCards: ownRecords,
  supportTickets: allRecords,
  supportMessages: allRecords,
  supportChecklistItems: allRecords,
  supportKnowledgeArticles: allRecords,
  studioDocumentRequests: ownRecords,
  studioClosureTasks: ownRecords,
  studioClientReports: ownRecords,
  studioWorkflowRecords: ownRecords,
  studioSettlements: ownRecords,
  securityEvents: allRecords,
};

/**
 * Remembers what a computation gives for one company, until something changes that it reads. It names its collections
 * and finds in them that company's records alone, besides those that all companies share: a change to one client never
 * makes the others' figures anew. A new day counts as a change, since figures may speak of today.
 *
 *     const openItems = companyFigures(["invoices", "movements"], ({ invoices, movements }, companyId) => ...);
 *     const all = scopedCompanyIds(data, scope).flatMap((companyId) => openItems(data, companyId));
 *
 * Such a computation may use others that read no more than it does.
 */
export function companyFigures<Key extends CollectionKey, Options extends unknown[], Result>(
  keys: readonly [Key, ...Key[]],
  compute: (data: Collections<Key>, companyId: string, ...options: Options) => Result,
): (data: Collections<Key>, companyId: string, ...options: Options) => Result {
  const ofRecords = remembered((...inputs: [object, ...unknown[]]) => {
    const lists = inputs.slice(0, keys.length);
    const [companyId, _today, ...options] = inputs.slice(keys.length) as [string, number, ...Options];
    const data = Object.fromEntries(keys.map((key, place) => [key, lists[place]]));
    return compute(data as Collections<Key>, companyId, ...options);
  });
  // While the document is the same, nobody has to look for the company's records in it.
  const ofDocument = remembered((whole: object, today: number, ...options: Options) => {
    const [first, ...others] = keys.map((key) => narrowings[key](whole as Collections<CollectionKey>, key));
    const known = new Map<string, { result: Result }>();
    return (companyId: string): Result => {
      let figures = known.get(companyId);
      if (!figures) {
        const lists = others.map((recordsOf) => recordsOf(companyId));
        figures = { result: ofRecords(first!(companyId), ...lists, companyId, today, ...options) };
        known.set(companyId, figures);
      }
      return figures.result;
    };
  });
  return (data, companyId, ...options) => ofDocument(reading(data), today(), ...options)(companyId);
}

/** The number of the day in UTC. */
function today(): number {
  return Math.floor(Date.now() / 86_400_000);
}

/** What the figures of several companies say together, put together anew only when those of one have changed. */
export function joined<Figures extends object, Result>(
  join: (figures: Figures[]) => Result,
): (figures: Figures[]) => Result {
  const known = remembered((...figures: [Figures, ...Figures[]]) => join(figures));
  return ([first, ...others]) => (first ? known(first, ...others) : join([]));
}

/** Orders lists of single companies by their names. */
export function byCompanyName([one]: CompanyItem[], [other]: CompanyItem[]): number {
  return compareItalian(one?.companyName ?? "", other?.companyName ?? "");
}

/** A list over the companies that a scope reaches, or the requested one of them, in one order. */
export function listOverCompanies<Data, Item>(
  figures: (data: Data, companyId: string) => Item[],
  order?: (left: Item, right: Item) => number,
): (data: Data & Pick<Snapshot, "companies">, scope: Reach, selection?: CompanySelection) => Item[] {
  const join = joined(order ? orderedJoin(order) : (lists: Item[][]) => concatenated(lists));
  return (data, scope, { companyId } = {}) =>
    join(reachedCompanyIds(data, scope, companyId).map((id) => figures(data, id)));
}

/** The collections that the books are kept in, and where the firm has said what is done. */
export const bookCollections = [
  "companies",
  "customers",
  "invoices",
  "accounts",
  "movements",
  "fixedAssets",
  "cashLedgerDocuments",
  "costRevenueItems",
  "managementSeries",
  "vatLiquidations",
  "ravvedimentoCalculations",
  "manualFiscalDeadlines",
  "professionalNotes",
  "studioWorkflowRecords",
] as const satisfies CollectionKey[];

/** All that figures of the books are computed from. */
export type Books = Collections<(typeof bookCollections)[number]>;
