/*
 * Plays the year of four model clients day by day through the real services, then multiplies each
 * into ten clients with names and ids of their own and merges them into one firm for each
 * requested day. A change gives a new archive in place of the old one, so the books kept for an
 * earlier morning stay as they were. The services depend on the clock, which therefore moves
 * before the work of a day. On top of such a firm, the table of mornings adds trouble and lists
 * the rows of work that should follow from it.
 */
import { postAccounting } from "../main/services/accounting/posting";
import { createCashLedgerDocument } from "../main/services/cash/ledger";
import { upsertKanbanCard } from "../main/services/kanban/cards";
import { confirmStudioReconciliation } from "../main/services/studio/bank-matches";
import { generateStudioClosureChecklist } from "../main/services/studio/closures";
import { companyDeadlines } from "../main/services/studio/deadlines";
import { computeF24OperationalItems } from "../main/services/studio/f24";
import { confirmStudioF24Payment } from "../main/services/studio/f24-payments";
import { upsertProfessionalNote } from "../main/services/studio/notes";
import { asksForPayment } from "../main/services/taxes/fiscal-calendar";
import { listOpenTaxes } from "../main/services/taxes/taxes";
import { closeVatLiquidation, generateVatLiquidation } from "../main/services/vat/liquidations";
import { applyChange } from "../main/storage/changes";
import { createSeedData } from "../main/storage/seed";
import { calculateTotals } from "../shared/amounts";
import type {
  CashLedgerPayload,
  Company,
  Counterparty,
  F24Payload,
  FiscalDeadline,
  Invoice,
  InvoiceCycle,
  RoleId,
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

/** Some people share the clients: the partner answers for all of them. */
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

/**
 * The position of a name is the number in the client's id, so "Ferramenta Centrale Esposito"
 * belongs to srl-8, snc-8 and so on. There must be no more than ten: the ids that are rewritten
 * for a copy have room for one digit.
 */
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

/** Keeps the books of twelve of them. */
export const trainee: Scope = {
  id: "giulia",
  scope: "company",
  companyIds: clientIds.slice(0, 12),
  roleIds: ["role-accountant"],
  permissionCodes: ["accounting:manage", "reports:read"],
  enabledModules: ["studio", "controllo", "contabilita"],
};

/**
 * Forty clients as they stand on some mornings. Whatever was due before has been done and paid on its very day. The
 * services read the clock: `setClock` moves it, and it stays on the last day. `eachMorning` sees the books of one client
 * of each kind before the day's work is done.
 */
export function firmOfForty(
  days: readonly string[],
  setClock: (day: string) => void,
  eachMorning: (books: Snapshot, day: string) => void = () => {},
): Map<string, Snapshot> {
  // Only the requested days have a list here. The other mornings find none and are passed over,
  // though eachMorning still sees them.
  const books = new Map(days.map((day): [string, Snapshot[]] => [day, []]));
  for (const { id } of kinds) {
    // ISO dates sort as text, so the last after sorting is the latest. The sort works on a copy
    // and leaves the caller's order alone. Each kind starts again from the first day, which takes
    // the clock back as well.
    booksOf(id!, [...days].sort().at(-1)!, setClock, (archive, day) => {
      eachMorning(archive, day);
      books.get(day)?.push(archive);
    });
  }
  return new Map([...books].map(([day, ofKinds]) => [day, firmWith(ofKinds)]));
}

/**
 * Four books by ten trades make forty copies. The lists named in ownedBy are joined across the
 * copies and take the place of the seed's; everything else comes from the seed once, and its users
 * stay beside the firm's people. A list that clients own but that is not named there would be lost
 * in the merge.
 */
function firmWith(books: Snapshot[]): Snapshot {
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
  // The order counts. The name goes first because it contains the id: "Cliente srl" would
  // otherwise turn into "Cliente srl-3" and no longer be found. Then whole words change, so
  // "srl-attiva" becomes "srl-3-attiva", while "ditta_individuale" stays, as an underscore does
  // not end a word. Last, a random UUID right after a quote gets new first digits: for number 3,
  // "9f2a91c4-…" becomes "032a91c4-…". Equal ids change equally, so the references between records
  // still hold.
  const text = JSON.stringify(books)
    .replaceAll(company!.ragioneSociale, `${trade} ${suffixes[id]}`)
    .replaceAll(new RegExp(`\\b${id}\\b`, "g"), `${id}-${number}`)
    .replaceAll(/"[0-9a-f]{2}([0-9a-f]{6}-[0-9a-f]{4}-4)/g, `"0${number}$1`);
  return JSON.parse(text);
}

function people(): UserAccount[] {
  // The slices follow the order of the kinds: the first twenty clients are the srl and snc ones,
  // the rest ditta and forfait. Twelve reach from srl-0 to snc-1. Whoever has no role here gets
  // "role-studio".
  const names: [id: string, fullName: string, companyIds: string[], roleId?: RoleId][] = [
    ["partner", "Paola Conti", clientIds],
    ["sara", "Sara Villa", clientIds.slice(0, 20)],
    ["luca", "Luca Ferri", clientIds.slice(20)],
    ["giulia", "Giulia Neri", trainee.companyIds, "role-accountant"],
  ];
  return names.map(([id, fullName, companyIds, roleId = "role-studio"]) => ({
    id,
    email: `${id}@telvara.test`,
    fullName,
    scope: "company",
    companyIds,
    roleIds: [roleId],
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
  // Runs a service on a draft and puts the result in place of the archive, so that each later step
  // sees what the earlier ones did. It hands back what the service returns, mostly for the id of
  // the new record.
  const change = <Payload, Result>(
    service: (draft: Snapshot, scope: Scope, payload: Payload) => Result,
    payload: Payload,
  ): Result => {
    const { next, result } = applyChange(archive, (draft) => service(draft, scope, payload));
    archive = next;
    return result;
  };
  // The last day is not worked: with 2026-12-09 as the end, the work stops after 8 December, and
  // only the morning of the 9th is shown after the loop. ISO dates compare correctly as text.
  for (let day = firstDay; day < until; day = addDaysIso(day, 1)) {
    setClock(day);
    eachMorning(archive, day);
    // A sale on the 10th and a purchase on the 20th of each month; on other days the lookup gives
    // undefined and nothing is invoiced.
    const cycle = ({ "10": "attiva", "20": "passiva" } as const)[day.slice(8)];
    if (cycle) {
      const invoice = invoiceOf(id, cycle, day);
      // The invoice has to be in the archive before it can be posted by its id. The newest stands
      // first.
      archive = applyChange(archive, (draft) => void draft.invoices.unshift(invoice)).next;
      change(postAccounting, { invoiceId: invoice.id });
    }
    // An invoice of 10 January falls due thirty days later, on 9 February. On that day a bank
    // movement of the same amount is entered and then matched with it, which needs the id of the
    // new movement. The filter has made its own list, so replacing the archive inside the loop
    // does not disturb it.
    for (const invoice of archive.invoices.filter(({ dueDate }) => dueDate === day)) {
      const { id: cashDocumentId } = change(createCashLedgerDocument, bankMovement(invoice, day));
      change(confirmStudioReconciliation, {
        invoiceId: invoice.id,
        cashDocumentIds: [cashDocumentId],
        amount: invoice.totale,
      });
    }
    const isDue = ({ dueDate }: { dueDate: string }) => dueDate === day;
    // A VAT deadline is met by making the liquidation and closing it. One that asks for no payment
    // is met by a note, and one that does is left to the form below.
    for (const deadline of companyDeadlines(archive, id).filter((one) => isOpenDeadline(one) && isDue(one))) {
      if (deadline.type === "iva") {
        const { id: liquidationId } = change(generateVatLiquidation, { companyId: id, period: deadline.period });
        change(closeVatLiquidation, { liquidationId });
      } else if (!asksForPayment(deadline)) {
        change(upsertProfessionalNote, doneNote(deadline));
      }
    }
    // Read after the liquidations have been closed, so that the form can include what they leave
    // to pay today. Without open taxes there must be no form, since paidForm takes its account
    // from the first row.
    const taxes = listOpenTaxes(archive, scope).filter((tax) => isDue(tax) && !tax.isPaid);
    if (taxes.length > 0) {
      const { id: cashDocumentId } = change(createCashLedgerDocument, paidForm(id, taxes, day));
      // The payment is confirmed through an operational item, not through the document itself. The
      // items are therefore computed again once the form is stored, and the one that points to it
      // is picked.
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
  // Later entries win: the standard company, then ordinary bookkeeping, then what the kind says,
  // then what is fixed for all. So "ditta" has simplified books but keeps RF01, while "forfait"
  // replaces both. The name must stay unique in the text of the books, because the copies are
  // renamed by searching for it.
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
  // The ids, such as "srl-passiva", are the ones that invoiceOf builds for customerId; both must
  // change together.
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
function invoiceOf(companyId: string, cycle: InvoiceCycle, day: string): Invoice {
  const isSale = cycle === "attiva";
  // At 22% a sale of 3000 carries 660 of VAT and a purchase of 1200 carries 264. Sales of a
  // "forfait" client carry none and state a nature instead. The test looks at the start of the id,
  // so that it also holds for numbered clients such as forfait-7.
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
  // The month serves as the number, which is enough for one invoice a month in each cycle: 10
  // March gives "3". Invoices added by hand for a morning bring a number of their own.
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

/**
 * The direction follows the cycle and the amount is the invoice's full total, so that one movement
 * settles the whole invoice.
 */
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
function paidForm(companyId: string, taxes: TaxAccount[], day: string): F24Payload & { companyId: string } {
  // An amount left of 0 counts as unknown too, because || passes over it: such a row pays 300.
  // There must be at least one tax.
  const rows = taxes.map(({ tax, period, left, surcharge, accountCode }) => ({
    tax,
    period,
    amount: left || 300,
    surcharge,
    accountCode,
  }));
  // The shared fields come first so that the payment status below can replace the "pagato" among
  // them.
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
  // The marker in the content holds the id of the deadline. It is what ties the note to it, since
  // no field of the note does.
  return {
    companyId,
    category: "fiscale",
    visibility: "studio",
    status: "chiusa",
    title: `Completata scadenza: ${title}`,
    content: `Scadenza verificata e completata dal professionista. ${noteMarker("studio-deadline", id)}`,
  } as const;
}

// What the firm's people would write down on some mornings

const everyone: Scope = { ...partner, companyIds: clientIds };

interface Morning {
  /** What has gone wrong or come in, in a firm that is otherwise up to date. */
  brings: (firm: Snapshot) => Snapshot;
  /** By when, for whom, what. Critical work has a mark. */
  toDo: string[];
}

type Parts = { [Key in keyof Snapshot]?: object[] };

/**
 * Puts the new records before the firm's own without changing the firm that was passed in. They go
 * through no service, so nothing is checked or filled in, and a record may be in a state that the
 * services would not produce in one step.
 */
function withRecords(firm: Snapshot, parts: Parts): Snapshot {
  const added = Object.entries(parts).map(([key, records]) => [
    key,
    [...records!, ...(firm[key as keyof Snapshot] as object[])],
  ]);
  return { ...firm, ...Object.fromEntries(added) };
}

/**
 * Applies the changes from left to right, each on the result of the one before.
 */
function changed(firm: Snapshot, ...changes: ((draft: Snapshot) => unknown)[]): Snapshot {
  return changes.reduce((archive, change) => applyChange(archive, change).next, firm);
}

const unsent = { state: "emessa", sdiState: "non_inviata" } as const;

function refusedOn(day: string) {
  return { state: "scartata", sdiState: "scartata", refusedAt: `${day}T15:00:00.000Z` } as const;
}

function invoice(number: string, companyId: string, cycle: InvoiceCycle, day: string, parts: Partial<Invoice> = {}) {
  // The parts come last and can replace anything, even the totals, which are not computed again
  // when other lines are given. The id, such as "srl-0-90", cannot meet those of the yearly
  // invoices, which hold the cycle and the day.
  return { ...invoiceOf(companyId, cycle, day), id: `${companyId}-${number}`, number, ...parts };
}

function documentRequest(companyId: string, title: string, dueDate: string): object {
  return { id: `${companyId}-${title}`, companyId, title, status: "richiesta", priority: "high", dueDate };
}

/** Nobody has done what was due for a client from a day on. */
function neglected(firm: Snapshot, companyId: string, since: string): Snapshot {
  // Works for plain dates and for times: "2026-12-16T09:00" sorts after "2026-12-16", so the first
  // day itself is included.
  const isDone = (record: { companyId: string }, day: string) => record.companyId === companyId && day >= since;
  // Among the cash documents only the F24 forms go, and the bank movements stay, so the invoices
  // remain settled. The VAT liquidations stay as well: what is left to do for a past month is its
  // payment and not its liquidation.
  return {
    ...firm,
    professionalNotes: firm.professionalNotes.filter((note) => !isDone(note, note.createdAt)),
    studioWorkflowRecords: firm.studioWorkflowRecords.filter((record) => !isDone(record, record.createdAt)),
    cashLedgerDocuments: firm.cashLedgerDocuments.filter((one) => one.type !== "f24" || !isDone(one, one.date)),
  };
}

/** From this day on the firm follows a client, whose older papers have come with him. */
function takenOver(firm: Snapshot, companyId: string, clientSince: string): Snapshot {
  // The old papers are 119 purchases of January 2022, numbered A0 to A118, with no account on
  // their line. They are older than the new clientSince, and so should not appear as work for the
  // firm.
  const [line] = invoiceOf(companyId, "passiva", clientSince).lines;
  const lines = [{ ...line!, accountCode: undefined }];
  const papers = Array.from({ length: 119 }, (_, number) =>
    invoice(`A${number}`, companyId, "passiva", "2022-01-20", { lines }),
  );
  const companies = firm.companies.map((one) => (one.id === companyId ? { ...one, clientSince } : one));
  return withRecords({ ...firm, companies }, { invoices: papers });
}

function card(companyId: string, title: string, assignedUserId: string, dueDate: string) {
  return (draft: Snapshot) =>
    upsertKanbanCard(draft, everyone, {
      companyId,
      title,
      description: "",
      status: "todo",
      priority: "medium",
      assignee: "contabile",
      visibility: "solo_studio",
      tags: [],
      assignedUserId,
      dueDate,
    });
}

/** The form that pays the VAT of a month is ready, and not paid yet. */
function formReady(companyId: string, period: string, day: string) {
  // Gives a change for the draft instead of making it, so that it can be listed among others. The
  // liquidation must be closed before the open taxes are read, as the form is built from its VAT.
  const scope = { ...partner, companyIds: [companyId] };
  return (draft: Snapshot) => {
    const { id: liquidationId } = generateVatLiquidation(draft, scope, { companyId, period });
    closeVatLiquidation(draft, scope, { liquidationId });
    const taxes = listOpenTaxes(draft, scope).filter(({ tax, ...one }) => tax === "iva" && one.period === period);
    // Takes away what only a paid form has: the receipt's name and content and the protocol. The
    // type and the outcome are cleared in the next step. What remains is a form that waits for its
    // payment.
    const { attachmentName: _, attachmentDataUrl: __, f24Protocol: ___, ...form } = paidForm(companyId, taxes, day);
    createCashLedgerDocument(draft, scope, { ...form, f24DocumentType: undefined, f24PaymentOutcome: undefined });
  };
}

const ten = Array.from({ length: 10 }, (_, number) => number);

/** The same row for the ten clients of some kinds. */
function forAll(ids: string[], row: (id: string) => string): string[] {
  // The rows come kind by kind: "srl" and "ditta" give srl-0 to srl-9, then ditta-0 to ditta-9,
  // twenty in all.
  return ids.flatMap((id) => ten.map((number) => row(`${id}-${number}`)));
}

/**
 * Each key is the day whose firm the entry starts from. The dates of the invoice rows follow two
 * counts: five days from a refusal, so that one of 27 December gives 1/1/2027, and twelve from the
 * issue of an unsent invoice, so that 2 December gives 14/12/2026.
 */
export const mornings: Record<string, Morning> = {
  "2026-12-09": {
    brings(firm) {
      const entered = {
        type: "tributi_locali",
        status: "da_preparare",
        detail: "",
        actionView: "cash",
        createdAt: "2026-11-01",
      };
      const papers = withRecords(firm, {
        invoices: [
          invoice("90", "srl-0", "attiva", "2026-12-04", refusedOn("2026-12-06")),
          invoice("91", "ditta-3", "attiva", "2026-12-02", unsent),
          invoice("92", "srl-4", "passiva", "2026-11-25"),
          invoice("93", "srl-8", "passiva", "2026-11-27"),
        ],
        manualFiscalDeadlines: [
          { ...entered, id: "tari", companyId: "snc-1", title: "TARI", period: "2026-11", dueDate: "2026-11-30" },
          { ...entered, id: "imu", companyId: "ditta-2", title: "IMU: saldo", period: "2026", dueDate: "2026-12-16" },
        ],
        studioDocumentRequests: [documentRequest("snc-5", "Visura", "2026-12-14")],
      });
      // The plain records are in place before any service runs. Forfait-7 then loses all that was
      // done for it since January, and srl-8 receives its old papers. Only after that do the
      // services add the VAT form of srl-5, a November checklist for each of the forty clients,
      // and two cards.
      return changed(
        takenOver(neglected(papers, "forfait-7", firstDay), "srl-8", "2026-12-01"),
        formReady("srl-5", "2026-11", "2026-12-16"),
        ...clientIds.map(
          (companyId) => (draft: Snapshot) =>
            generateStudioClosureChecklist(draft, everyone, { companyId, period: "2026-11" }),
        ),
        card("srl-3", "Riordinare gli estratti conto", "giulia", "2026-12-10"),
        card("ditta-6", "Chiedere il nuovo IBAN", "luca", "2026-12-11"),
      );
    },
    toDo: [
      // Refused on the 6th.
      "! 11/12/2026 srl-0: Fattura 90/2026",
      "! 2/11/2026 forfait-7: Dichiarazione Redditi/IRAP",
      "! 30/11/2026 snc-1: TARI",
      "! 30/11/2026 forfait-7: Secondo acconto imposte",
      // Issued on the 2nd.
      "14/12/2026 ditta-3: Fattura 91/2026",
      "14/12/2026 snc-5: Richiesta documento: Visura",
      ...forAll(["srl", "ditta"], (id) => `16/12/2026 ${id}: ${id === "srl-5" ? "F24" : "Liquidazione"} IVA 2026-11`),
      ...forAll(["srl"], (id) => `16/12/2026 ${id}: Ritenute e contributi dicembre 2026`),
      "16/12/2026 ditta-2: IMU: saldo",
      "16/12/2026 srl-4: 1 fattura da registrare in prima nota",
      // The 119 of 2022 are somebody else's.
      "16/12/2026 srl-8: 1 fattura da registrare in prima nota",
      // The taxes of the year before, asked for in June and July.
      "- forfait-7: 1 scadenza arretrata",
    ],
  },
  "2026-12-22": {
    brings(firm) {
      const papers = withRecords(firm, {
        invoices: [
          invoice("90", "srl-6", "attiva", "2026-12-18", refusedOn("2026-12-20")),
          invoice("91", "ditta-3", "attiva", "2026-12-14", unsent),
          // Its VAT is due on 18 January.
          invoice("92", "srl-4", "passiva", "2026-12-20"),
        ],
      });
      // The November VAT of ditta-9 was liquidated and paid on the 16th. Only the payment is taken
      // away, hence a row that says F24 and is already late.
      return neglected(papers, "ditta-9", "2026-12-16");
    },
    toDo: [
      "! 25/12/2026 srl-6: Fattura 90/2026",
      "! 16/12/2026 ditta-9: F24 IVA 2026-11",
      "26/12/2026 ditta-3: Fattura 91/2026",
      ...forAll(["srl", "ditta"], (id) => `28/12/2026 ${id}: Acconto IVA 2026-12`),
      ...forAll(["snc"], (id) => `28/12/2026 ${id}: Acconto IVA 2026 Q4`),
    ],
  },
  "2026-12-28": {
    // Nothing is neglected here. The VAT advances fall due on this very day and show as critical
    // because the morning comes before the day's work.
    brings: (firm) =>
      withRecords(firm, {
        invoices: [
          invoice("90", "srl-6", "attiva", "2026-12-18", refusedOn("2026-12-20")),
          invoice("91", "ditta-4", "attiva", "2026-12-24", refusedOn("2026-12-27")),
        ],
        studioDocumentRequests: [documentRequest("snc-5", "Inventario", "2027-01-04")],
      }),
    toDo: [
      ...forAll(["srl", "ditta"], (id) => `! 28/12/2026 ${id}: Acconto IVA 2026-12`),
      ...forAll(["snc"], (id) => `! 28/12/2026 ${id}: Acconto IVA 2026 Q4`),
      "! 1/1/2027 ditta-4: Fattura 91/2026",
      "! 25/12/2026 srl-6: Fattura 90/2026",
      "4/1/2027 snc-5: Richiesta documento: Inventario",
    ],
  },
  "2027-01-04": {
    // Ditta-9 loses its notes, workflow records and F24 forms from 16 December on, so its November
    // form is still open in the new year.
    brings: (firm) =>
      withRecords(neglected(firm, "ditta-9", "2026-12-16"), {
        invoices: [
          invoice("90", "srl-6", "attiva", "2026-12-30", refusedOn("2027-01-02")),
          invoice("91", "srl-7", "attiva", "2026-12-30", unsent),
        ],
      }),
    toDo: [
      "! 7/1/2027 srl-6: Fattura 90/2026",
      // How much his advance would have been nobody can say: the books of 2025 are elsewhere.
      "! 16/12/2026 ditta-9: F24 IVA 2026-11",
      "11/1/2027 srl-7: Fattura 91/2026",
    ],
  },
};

/** What the trainee finds on 9 December among the work of her twelve clients. */
export const traineeToDo = [
  "critical srl-0: 1 scarto SDI da correggere",
  "high srl-3: Riordinare gli estratti conto",
  // "Ferramenta Centrale", then "Studio Tecnico".
  "high srl-8: 1 fattura da registrare in prima nota",
  "high srl-4: 1 fattura da registrare in prima nota",
];
