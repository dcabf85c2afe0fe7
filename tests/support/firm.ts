import { afterEach, vi } from "vitest";
import { settleInvoice } from "../../main/services/accounting/payments";
import { postAccounting } from "../../main/services/accounting/posting";
import { applyChange } from "../../main/storage/changes";
import { createSeedData } from "../../main/storage/seed";
import { calculateTotals, isInvoiceSettlementMovement } from "../../shared/amounts";
import type {
  AccountingMovement,
  Company,
  Counterparty,
  Invoice,
  InvoiceCycle,
  Scope,
  Snapshot,
  UserAccount,
} from "../../shared/contracts";
import { dateIso } from "../../shared/dates";
import { ascending, descending } from "../../shared/lists";
import { invoice } from "./books";
import { partyOf } from "./parties";

/**
 * The clients of an accounting firm, one of each kind:
 *
 *     alfa     Alfa S.r.l.      ordinaria     monthly VAT     withholding agent with employees, IRAP, no INPS
 *     beta     Beta S.n.c.      ordinaria     quarterly VAT   INPS commercianti, IRAP
 *     gamma    Gamma Neri       semplificata  quarterly VAT   sole trader, INPS artigiani
 *     delta    Dario Longo      forfettario   no VAT          professional, gestione separata
 *     epsilon  Epsilon S.r.l.   ordinaria     monthly VAT     fiscal profile still to be filled in
 *
 * Their year 2026 is the same every month: on the 10th each invoices 1.000 euro (delta without VAT), on the 20th it
 * receives an invoice of 400 euro. Both are due a month later, and are collected and paid on that day. So a month has
 * 220 euro of output VAT, 88 of input VAT and 132 to pay, a quarter three times as much. Nothing is ever overdue, all is
 * posted, and nothing else happens: a test adds what it is about.
 */
const clients: Pick<Company, "id" | "ragioneSociale" | "accountingRegime" | "ivaPeriodicity">[] = [
  { id: "alfa", ragioneSociale: "Alfa S.r.l.", accountingRegime: "ordinaria", ivaPeriodicity: "mensile" },
  { id: "beta", ragioneSociale: "Beta S.n.c.", accountingRegime: "ordinaria", ivaPeriodicity: "trimestrale" },
  { id: "gamma", ragioneSociale: "Gamma Neri", accountingRegime: "semplificata", ivaPeriodicity: "trimestrale" },
  { id: "delta", ragioneSociale: "Dario Longo", accountingRegime: "forfettario", ivaPeriodicity: "mensile" },
  { id: "epsilon", ragioneSociale: "Epsilon S.r.l.", accountingRegime: "ordinaria", ivaPeriodicity: "mensile" },
];

type Profile = Pick<Company, "legalForm" | "withholdingAgent" | "hasEmployees" | "inpsManagement" | "irapSubject">;

const small = { withholdingAgent: false, hasEmployees: false };
const profiles: Record<string, Profile> = {
  alfa: {
    legalForm: "societa_capitali",
    withholdingAgent: true,
    hasEmployees: true,
    inpsManagement: "nessuna",
    irapSubject: true,
  },
  beta: { ...small, legalForm: "societa_persone", inpsManagement: "commercianti", irapSubject: true },
  gamma: { ...small, legalForm: "ditta_individuale", inpsManagement: "artigiani", irapSubject: false },
  delta: { ...small, legalForm: "professionista", inpsManagement: "commercianti", irapSubject: false },
  epsilon: {
    legalForm: undefined,
    withholdingAgent: undefined,
    hasEmployees: undefined,
    inpsManagement: undefined,
    irapSubject: undefined,
  },
};

const everyone = clients.map(({ id }) => id);

function user(id: string, fullName: string, roleId: string, companyIds: string[]): UserAccount {
  const email = `${id}@studio.test`;
  return { id, email, fullName, scope: "company", companyIds, roleIds: [roleId], active: true, passwordHash: "" };
}

/** Of the firm the partner, who reaches all clients, and an assistant for the first two; the others work for Alfa. */
const people: UserAccount[] = [
  user("partner", "Paola Conti", "role-studio", everyone),
  user("assistant", "Sara Villa", "role-studio", ["alfa", "beta"]),
  user("bookkeeper", "Bruno Serra", "role-accountant", ["alfa"]),
  user("manager", "Marta Alfieri", "role-admin", ["alfa"]),
  user("clerk", "Carlo Alfieri", "role-operator", ["alfa"]),
];

/** The partner, for services that are called without a session. */
export const partner: Scope = {
  id: "partner",
  scope: "company",
  companyIds: everyone,
  roleIds: ["role-studio"],
  permissionCodes: ["accounting:manage", "reports:read"],
  enabledModules: ["studio"],
};

afterEach(() => vi.useRealTimers());

/** The firm's archive as it stands on the morning of a day of 2026. The clock stands there too, until the test ends. */
export function firmOn(day: string): Snapshot {
  wholeYear ??= keepBooks();
  setClock(day);
  const { invoices, movements } = wholeYear;
  return {
    ...wholeYear,
    invoices: invoices.filter(({ issueDate }) => issueDate <= day),
    movements: movements.filter(({ date }) => date <= day),
  };
}

/** An archive in which these invoices were never collected or paid. */
export function unpaid(archive: Snapshot, ...invoiceIds: string[]): Snapshot {
  const settles = (movement: AccountingMovement) =>
    isInvoiceSettlementMovement(movement) && invoiceIds.includes(movement.invoiceId!);
  return { ...archive, movements: archive.movements.filter((movement) => !settles(movement)) };
}

let wholeYear: Snapshot | undefined;

function setClock(day: string): void {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(`${day}T08:00:00.000Z`) });
}

/** Posts and settles the documents of the year, each on its day. */
function keepBooks(): Snapshot {
  const seed = createSeedData();
  const invoices = everyone.flatMap(yearOf);
  const posted = invoices.map(({ id: invoiceId, issueDate: date }) => ({
    date,
    book: (draft: Snapshot) => postAccounting(draft, partner, { invoiceId }),
  }));
  const settled = invoices.map(({ id: invoiceId, dueDate: date, totale: amount }) => ({
    date,
    book: (draft: Snapshot) => settleInvoice(draft, partner, { invoiceId, date, amount, accountCode: "100.001" }),
  }));
  let archive: Snapshot = {
    ...seed,
    companies: clients.map((client, index) => company(seed.companies[0]!, client, index)),
    customers: everyone.flatMap((companyId) => [party(companyId, "cliente"), party(companyId, "fornitore")]),
    users: [...seed.users, ...people],
    invoices: invoices.sort(descending(({ issueDate }) => issueDate)),
  };
  for (const { date, book } of [...posted, ...settled].sort(ascending((entry) => entry.date))) {
    setClock(date);
    archive = applyChange(archive, book).next;
  }
  return archive;
}

function company(standard: Company, client: (typeof clients)[number], index: number): Company {
  const partitaIva = `0123456789${index}`;
  return {
    ...standard,
    ...client,
    ...profiles[client.id],
    partitaIva,
    codiceFiscale: partitaIva,
    clientSince: "2026-01-01",
    regimeFiscale: client.accountingRegime === "forfettario" ? "RF19" : "RF01",
    accountantName: "Paola Conti",
    accountantEmail: "partner@studio.test",
    accountantFiscalCode: "CNTPLA70A41F205X",
  };
}

function party(companyId: string, kind: "cliente" | "fornitore"): Counterparty {
  return partyOf({
    id: `${companyId}-${kind}`,
    companyId,
    kind,
    denominazione: `${kind === "cliente" ? "Cliente" : "Fornitore"} di ${companyId}`,
  });
}

/** "alfa-attiva-3" and "alfa-passiva-3" are those of March, each with the number 3. */
function yearOf(companyId: string): Invoice[] {
  const months = Array.from({ length: 12 }, (_, index) => index + 1);
  return months.flatMap((month) => [
    monthlyInvoice(companyId, "attiva", month),
    monthlyInvoice(companyId, "passiva", month),
  ]);
}

function monthlyInvoice(companyId: string, cycle: InvoiceCycle, month: number): Invoice {
  const isSale = cycle === "attiva";
  const withoutVat = isSale && companyId === "delta";
  const line = {
    id: "1",
    description: isSale ? "Consulenza" : "Materiali",
    quantity: 1,
    unitPrice: isSale ? 1000 : 400,
    accountCode: isSale ? "705.002" : "610.001",
    costCenterCode: "GEN",
    ...(withoutVat ? { vatRate: 0, vatNature: "N2.2" } : { vatRate: 22 }),
  };
  const totals = calculateTotals([line]);
  const issueDate = dateIso(2026, month, isSale ? 10 : 20);
  return invoice({
    id: `${companyId}-${cycle}-${month}`,
    companyId,
    customerId: `${companyId}-${isSale ? "cliente" : "fornitore"}`,
    cycle,
    number: String(month),
    issueDate,
    dueDate: dateIso(2026, month + 1, isSale ? 10 : 20),
    state: "consegnata",
    sdiState: "consegnata",
    lines: [line],
    ...totals,
    amountDue: totals.totale,
    xmlHash: `${companyId}-${month}`,
    createdAt: `${issueDate}T09:00:00.000Z`,
    updatedAt: `${issueDate}T09:00:00.000Z`,
  });
}
