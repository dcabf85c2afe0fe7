import { postAccounting } from "../main/services/accounting/posting";
import { createCashLedgerDocument } from "../main/services/cash/ledger";
import { confirmStudioReconciliation } from "../main/services/studio/bank-matches";
import { companyDeadlines } from "../main/services/studio/deadlines";
import { computeF24OperationalItems } from "../main/services/studio/f24";
import { confirmStudioF24Payment } from "../main/services/studio/f24-payments";
import { upsertProfessionalNote } from "../main/services/studio/notes";
import { asksForPayment } from "../main/services/vat/fiscal-calendar";
import { closeVatLiquidation, generateVatLiquidation } from "../main/services/vat/liquidations";
import { listOpenTaxes } from "../main/services/vat/taxes";
import { applyChange } from "../main/storage/changes";
import { createSeedData } from "../main/storage/seed";
import { calculateTotals } from "../shared/amounts";
import type {
  CashLedgerPayload,
  Company,
  Counterparty,
  FiscalDeadline,
  Invoice,
  InvoiceCycle,
  Scope,
  Snapshot,
  TaxAccount,
  UserAccount,
} from "../shared/contracts";
import { addDaysIso } from "../shared/dates";
import { isOpenDeadline, noteMarker } from "../shared/studio";
import { f24Total } from "../shared/taxes";
import { partyOf } from "../tests/support/parties";

// An accounting firm that does everything in time.

const firstDay = "2026-01-01";

/** Three people share the clients: the partner answers for all of them. */
export const partner: Scope = {
  id: "partner",
  scope: "company",
  companyIds: [],
  roleIds: ["role-studio"],
  permissionCodes: ["accounting:manage", "reports:read"],
  enabledModules: ["studio", "pec"],
};

/** One client of each kind; the firm has ten of each, which differ in their names. */
const kinds: Partial<Company>[] = [
  {
    id: "srl",
    legalForm: "societa_capitali",
    ivaPeriodicity: "mensile",
    withholdingAgent: true,
    hasEmployees: true,
    inpsManagement: "nessuna",
    irapSubject: true,
  },
  {
    id: "snc",
    legalForm: "societa_persone",
    ivaPeriodicity: "trimestrale",
    withholdingAgent: false,
    hasEmployees: false,
    inpsManagement: "commercianti",
    irapSubject: true,
  },
  {
    id: "ditta",
    legalForm: "ditta_individuale",
    accountingRegime: "semplificata",
    ivaPeriodicity: "mensile",
    withholdingAgent: false,
    hasEmployees: false,
    inpsManagement: "artigiani",
    irapSubject: false,
  },
  {
    id: "forfait",
    legalForm: "professionista",
    accountingRegime: "forfettario",
    regimeFiscale: "RF19",
    ivaPeriodicity: "mensile",
    withholdingAgent: false,
    hasEmployees: false,
    inpsManagement: "gestione_separata",
    irapSubject: false,
  },
];

const trades = [
  "Cantina Colli Bergamaschi",
  "Tappezzeria e Arredamenti Locatelli",
  "Officina Meccanica Bellini",
  "Forneria del Borgo Antico",
  "Studio Tecnico Carraro",
  "Vetreria Artistica Marchetti",
  "Tipografia Nuova Alba",
  "Falegnameria Fratelli Nardi",
  "Ferramenta Centrale Esposito",
  "Tessitura De Santis",
];
const suffixes: Record<string, string> = {
  srl: "S.r.l.",
  snc: "S.n.c.",
  ditta: "di Gallo Marco",
  forfait: "di Villa Sara",
};

/** The id of a client, by his kind and number: "srl-0" to "forfait-9". */
const clientIds = kinds.flatMap(({ id }) => trades.map((_, number) => `${id}-${number}`));

/**
 * Forty clients as they stand on the morning of a day of 2026. Whatever was due before it has been done and paid on its
 * very day. The services read the clock: `setClock` moves it, and it stays on the day. `eachMorning` sees the books of
 * one client of each kind before the day's work is done.
 */
export function firmOfForty(
  day: string,
  setClock: (day: string) => void,
  eachMorning: (books: Snapshot, day: string) => void = () => {},
): Snapshot {
  const books = kinds.map(({ id }) => booksOf(id!, day, setClock, eachMorning));
  const seed = createSeedData();
  const copies = books.flatMap((book) => trades.map((trade, number) => copied(book, trade, number)));
  const own = Object.fromEntries(ownedBy.map((key) => [key, copies.flatMap((copy) => copy[key] as object[])]));
  return { ...seed, ...own, users: [...seed.users, ...people()] };
}

const ownedBy = [
  "companies",
  "customers",
  "invoices",
  "movements",
  "cashLedgerDocuments",
  "vatLiquidations",
  "professionalNotes",
  "studioWorkflowRecords",
  "studioSettlements",
] as const satisfies (keyof Snapshot)[];

type Books = Pick<Snapshot, (typeof ownedBy)[number]>;

/** The same books under another name: every id is changed, and stays one of its kind. */
function copied(books: Books, trade: string, number: number): Books {
  const [company] = books.companies;
  const { id } = company!;
  const text = JSON.stringify(books)
    .replaceAll(company!.ragioneSociale, `${trade} ${suffixes[id]}`)
    .replaceAll(new RegExp(`\\b${id}\\b`, "g"), `${id}-${number}`)
    .replaceAll(/"[0-9a-f]{2}([0-9a-f]{6}-[0-9a-f]{4}-4)/g, `"0${number}$1`);
  return JSON.parse(text);
}

function people(): UserAccount[] {
  const names: [id: string, fullName: string, companyIds: string[]][] = [
    ["partner", "Paola Conti", clientIds],
    ["sara", "Sara Villa", clientIds.slice(0, 20)],
    ["luca", "Luca Ferri", clientIds.slice(20)],
  ];
  return names.map(([id, fullName, companyIds]) => ({
    id,
    email: `${id}@telvara.test`,
    fullName,
    scope: "company",
    companyIds,
    roleIds: ["role-studio"],
    active: true,
    passwordHash: "",
  }));
}

// The books of one client, day by day

function booksOf(
  id: string,
  until: string,
  setClock: (day: string) => void,
  eachMorning: (books: Snapshot, day: string) => void,
): Snapshot {
  const scope = { ...partner, companyIds: [id] };
  let archive: Snapshot = { ...createSeedData(), companies: [clientOf(id)], customers: partiesOf(id) };
  const change = <Payload, Result>(
    service: (draft: Snapshot, scope: Scope, payload: Payload) => Result,
    payload: Payload,
  ): Result => {
    const { next, result } = applyChange(archive, (draft) => service(draft, scope, payload));
    archive = next;
    return result;
  };
  for (let day = firstDay; day < until; day = addDaysIso(day, 1)) {
    setClock(day);
    eachMorning(archive, day);
    const cycle = ({ "10": "attiva", "20": "passiva" } as const)[day.slice(8)];
    if (cycle) {
      const invoice = invoiceOf(id, cycle, day);
      archive = applyChange(archive, (draft) => void draft.invoices.unshift(invoice)).next;
      change(postAccounting, { invoiceId: invoice.id });
    }
    for (const invoice of archive.invoices.filter(({ dueDate }) => dueDate === day)) {
      const { id: cashDocumentId } = change(createCashLedgerDocument, bankMovement(invoice, day));
      change(confirmStudioReconciliation, {
        invoiceId: invoice.id,
        cashDocumentIds: [cashDocumentId],
        amount: invoice.totale,
      });
    }
    const isDue = ({ dueDate }: { dueDate: string }) => dueDate === day;
    for (const deadline of companyDeadlines(archive, id).filter((one) => isOpenDeadline(one) && isDue(one))) {
      if (deadline.type === "iva") {
        const { id: liquidationId } = change(generateVatLiquidation, { companyId: id, period: deadline.period });
        change(closeVatLiquidation, { liquidationId });
      } else if (!asksForPayment(deadline)) {
        change(upsertProfessionalNote, doneNote(deadline));
      }
    }
    const taxes = listOpenTaxes(archive, scope).filter(isDue);
    if (taxes.length > 0) {
      const { id: cashDocumentId } = change(createCashLedgerDocument, paidForm(id, taxes, day));
      const item = computeF24OperationalItems(archive, scope).find((one) => one.cashDocumentId === cashDocumentId);
      change(confirmStudioF24Payment, { itemId: item!.id });
    }
  }
  setClock(until);
  eachMorning(archive, until);
  return archive;
}

function clientOf(id: string): Company {
  const [standard] = createSeedData().companies;
  return {
    ...standard!,
    accountingRegime: "ordinaria",
    regimeFiscale: "RF01",
    ...kinds.find((kind) => kind.id === id),
    id,
    ragioneSociale: `Cliente ${id}`,
    partitaIva: "01234567897",
    codiceFiscale: "01234567897",
    sdiChannel: "provider",
    clientSince: firstDay,
    createdAt: `${firstDay}T08:00:00.000Z`,
    setupCompleted: true,
    fiscalProfileReviewedAt: `${firstDay}T08:00:00.000Z`,
    accountantName: "Paola Conti",
    accountantEmail: "partner@telvara.test",
    accountantFiscalCode: "CNTPLA70A41F205X",
  };
}

function partiesOf(companyId: string): Counterparty[] {
  const parties = {
    attiva: ["cliente", "Costruzioni Edili Rossetti S.p.A."],
    passiva: ["fornitore", "Materiali Nord S.r.l."],
  };
  return Object.entries(parties).map(([cycle, [kind, denominazione]]) =>
    partyOf({
      id: `${companyId}-${cycle}`,
      companyId,
      kind: kind as Counterparty["kind"],
      denominazione: denominazione!,
    }),
  );
}

/** An invoice that was sent or received on this day. */
export function invoiceOf(companyId: string, cycle: InvoiceCycle, day: string): Invoice {
  const isSale = cycle === "attiva";
  const line = {
    id: "1",
    description: isSale ? "Lavori eseguiti" : "Materiali",
    quantity: 1,
    unitPrice: isSale ? 3000 : 1200,
    accountCode: isSale ? "705.002" : "610.001",
    costCenterCode: "GEN",
    ...(isSale && companyId.startsWith("forfait") ? { vatRate: 0, vatNature: "N2.2" } : { vatRate: 22 }),
  };
  const totals = calculateTotals([line]);
  const at = `${day}T09:00:00.000Z`;
  return {
    id: `${companyId}-${cycle}-${day}`,
    companyId,
    customerId: `${companyId}-${cycle}`,
    ...(!isSale && { supplierName: "Materiali Nord S.r.l." }),
    cycle,
    number: String(Number(day.slice(5, 7))),
    year: Number(day.slice(0, 4)),
    issueDate: day,
    dueDate: addDaysIso(day, 30),
    type: "TD01",
    paymentMode: "MP05",
    paymentTerms: "TP02",
    bolloVirtuale: false,
    bolloAmount: 0,
    installments: [],
    amountDue: totals.totale,
    state: "consegnata",
    sdiState: "consegnata",
    lines: [line],
    ...totals,
    xmlHash: `${companyId}-${day}`,
    createdAt: at,
    updatedAt: at,
  };
}

/** What the cash document form sends of a document that is no cost. */
const moneyOnly = {
  subjectType: "altro",
  vatRate: 0,
  deductible: "da_verificare",
  costDeductibilityPercent: 0,
  vatRecoverabilityPercent: 0,
  paymentStatus: "pagato",
} as const;

const file = {
  attachmentMimeType: "application/pdf",
  attachmentSize: 4,
  attachmentDataUrl: "data:application/pdf;base64,JVBERg==",
};

function bankMovement({ companyId, cycle, totale }: Invoice, day: string): CashLedgerPayload & { companyId: string } {
  return {
    ...moneyOnly,
    ...file,
    companyId,
    type: "estratto_conto",
    direction: cycle === "attiva" ? "entrata" : "uscita",
    date: day,
    paidAt: day,
    subjectName: cycle === "attiva" ? "Costruzioni Edili Rossetti S.p.A." : "Materiali Nord S.r.l.",
    category: "Banca",
    description: "Bonifico",
    amount: totale,
    accountCode: "100.001",
    attachmentName: "estratto-conto.pdf",
  };
}

/** One form pays all that is due on a day. Where the amount is the firm's to know it is 300 euro. */
function paidForm(companyId: string, taxes: TaxAccount[], day: string): CashLedgerPayload & { companyId: string } {
  const rows = taxes.map(({ tax, period, left, surcharge, accountCode }) => ({
    tax,
    period,
    amount: left || 300,
    surcharge,
    accountCode,
  }));
  return {
    ...moneyOnly,
    ...file,
    companyId,
    type: "f24",
    direction: "uscita",
    date: day,
    dueDate: day,
    // Its confirmation pays it.
    paymentStatus: "non_pagato",
    subjectName: "Agenzia delle Entrate",
    category: "F24",
    description: taxes.map(({ title }) => title).join(", "),
    amount: f24Total(rows),
    accountCode: rows[0]!.accountCode,
    attachmentName: "quietanza.pdf",
    rows,
    f24DocumentType: "quietanza_addebito",
    f24Protocol: "T-17",
    f24PaymentOutcome: "positivo",
  };
}

function doneNote({ id, companyId, title }: FiscalDeadline) {
  return {
    companyId,
    category: "fiscale",
    visibility: "studio",
    status: "chiusa",
    title: `Completata scadenza: ${title}`,
    content: `Scadenza verificata e completata dal professionista. ${noteMarker("studio-deadline", id)}`,
  } as const;
}
