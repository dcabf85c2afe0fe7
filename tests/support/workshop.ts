/*
 * Builds a snapshot of two companies' books by replaying dated events on top of seed data. The
 * entries become invoices, and these and their settlements become one list of bookings, sorted by
 * date. Each booking goes through applyChange on the result of the one before, with the clock
 * faked to its day. The finished snapshot is kept in the module and handed to later callers as the
 * same object. Calling workshop() also leaves the faked date in force for the caller.
 */
import { vi } from "vitest";
import { settleInvoice } from "../../main/services/accounting/payments";
import { postAccounting } from "../../main/services/accounting/posting";
import { applyChange } from "../../main/storage/changes";
import { createSeedData } from "../../main/storage/seed";
import { calculateTotals } from "../../shared/amounts";
import type { CashLedgerDocument, Company, Counterparty, Invoice, Snapshot, UserAccount } from "../../shared/contracts";
import { descending } from "../../shared/lists";
import { invoice } from "./books";
import { partner } from "./firm";
import { partyOf } from "./parties";

/**
 * A workshop as it stands on 12 May 2026, with amounts that can be reckoned in one's head:
 *
 *     1   Rossi    15/1  1.000 + 220  collected              E100  Enel     8/2   200 + 44   paid
 *     2   Hotel    10/2  2.000 + 440  1.000 collected        77    Petroli  31/3  100 + 22   paid
 *     3   Rossi    5/3   3.000 + 660  overdue                E145  Enel     8/4   300 + 66   overdue
 *     4   Bianchi  20/4    500 + 110  due on 20/5            12    Lena     5/5   600 + 132  due on 4/6
 *     5   Rossi    4/5     800 + 176  due on 4/6
 *     6   Hotel    8/5   1.500 + 330  not sent yet
 *     7   Bianchi  11/5    400 + 88   a draft
 *     8   Ferri    6/5     700 + 154  rejected
 *
 * To collect 6.686 (Rossi 4.636, Hotel 1.440, Bianchi 610), 5.100 of it overdue; to pay 1.098 (Lena 732, Enel 366). VAT
 * of January 220, February 396, March 638, all three paid; April 44, due on 18 May; May 44 so far. The firm looks after
 * "Moretti Arredi" as well, which nobody of the workshop reaches.
 */
export function workshop(): Snapshot {
  // This has to come before the clock is set: keepBooks moves the faked date through the months
  // and leaves it at its last event, 5 May.
  kept ??= keepBooks();
  // Only Date is faked, so setTimeout and the like keep running and awaited work can finish.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-05-12T08:00:00.000Z") });
  return kept;
}

/**
 * Later callers share this object: whoever changes it in place changes it for those who come after
 * him.
 */
let kept: Snapshot | undefined;

/**
 * The keys are what an Entry gives as its party, and they become the ids of alfa's customers.
 */
const names: Record<string, string> = {
  rossi: "Rossi Costruzioni S.r.l.",
  hotel: "Hotel Paradiso S.p.A.",
  bianchi: "Bianchi Maria",
  ferri: "Ferri e Figli S.n.c.",
  enel: "Enel Energia S.p.A.",
  petroli: "Petroli Adriatica S.r.l.",
  lena: "Studio Grafico Lena",
};

/**
 * Being listed here decides two things: documentOf makes the party's invoices "passiva", and party
 * makes it a "fornitore". A supplier added to names but not here counts as a customer.
 */
const suppliers = ["enel", "petroli", "lena"];

/**
 * One invoice of a single line, with its later payment if there was one. `net` is without VAT, the
 * amount in `settled` is with it: 1000 net is collected as 1220.
 */
interface Entry {
  party: string;
  number: string;
  issued: string;
  due: string;
  net: number;
  what: string;
  account: string;
  /**
   * May be less than the whole: invoice 2 comes to 2440, and the 1000 settled leave 1440 open.
   */
  settled?: [date: string, amount: number];
  /**
   * Left out, this and `state` become "consegnata" in documentOf. It is `state` alone that decides
   * whether keepBooks posts the invoice.
   */
  sdiState?: Invoice["sdiState"];
  state?: Invoice["state"];
}

const services = { what: "Manutenzione impianti", account: "705.002" };
const power = { what: "Fornitura energia elettrica", account: "610.024" };

/**
 * A number must be unique across customers and suppliers, since the invoice id is made of it alone
 * and a settlement finds its invoice by that id. The order is free, as bookings and invoices are
 * sorted by date later.
 */
const entries: Entry[] = [
  {
    ...services,
    party: "rossi",
    number: "1",
    issued: "2026-01-15",
    due: "2026-02-15",
    net: 1000,
    settled: ["2026-02-16", 1220],
  },
  {
    ...services,
    party: "hotel",
    number: "2",
    issued: "2026-02-10",
    due: "2026-03-12",
    net: 2000,
    settled: ["2026-03-12", 1000],
  },
  { ...services, party: "rossi", number: "3", issued: "2026-03-05", due: "2026-04-05", net: 3000 },
  { ...services, party: "bianchi", number: "4", issued: "2026-04-20", due: "2026-05-20", net: 500 },
  { ...services, party: "rossi", number: "5", issued: "2026-05-04", due: "2026-06-04", net: 800 },
  {
    ...services,
    party: "hotel",
    number: "6",
    issued: "2026-05-08",
    due: "2026-06-08",
    net: 1500,
    state: "emessa",
    sdiState: "non_inviata",
  },
  {
    ...services,
    party: "bianchi",
    number: "7",
    issued: "2026-05-11",
    due: "2026-06-11",
    net: 400,
    state: "bozza",
    sdiState: "non_inviata",
  },
  {
    ...services,
    party: "ferri",
    number: "8",
    issued: "2026-05-06",
    due: "2026-06-06",
    net: 700,
    state: "scartata",
    sdiState: "scartata",
  },
  {
    ...power,
    party: "enel",
    number: "E100",
    issued: "2026-02-08",
    due: "2026-03-08",
    net: 200,
    settled: ["2026-03-06", 244],
  },
  { ...power, party: "enel", number: "E145", issued: "2026-04-08", due: "2026-05-08", net: 300 },
  {
    party: "petroli",
    number: "77",
    issued: "2026-03-31",
    due: "2026-04-30",
    net: 100,
    what: "Benzina e gasolio",
    account: "630.003",
    settled: ["2026-04-30", 122],
  },
  {
    party: "lena",
    number: "12",
    issued: "2026-05-05",
    due: "2026-06-04",
    net: 600,
    what: "Volantini",
    account: "630.007",
  },
];

function keepBooks(): Snapshot {
  const seed = createSeedData();
  const invoices = [...entries.map(documentOf), ofMoretti];
  // Ten postings and four settlements. Invoices 6, 7 and 8 have a state other than "consegnata"
  // and stay out of the journal. ISO dates sort rightly as text.
  const events = [
    ...invoices
      .filter(({ state }) => state === "consegnata")
      .map(({ id: invoiceId, issueDate: date }) => ({
        date,
        book: (draft: Snapshot) => postAccounting(draft, partner, { invoiceId }),
      })),
    ...entries.flatMap(({ number, settled }) =>
      settled
        ? [
            {
              date: settled[0],
              // The id is put together as in documentOf; the two must change together.
              book: (draft: Snapshot) =>
                settleInvoice(draft, partner, {
                  invoiceId: `f${number}`,
                  date: settled[0],
                  amount: settled[1],
                  accountCode: "100.001",
                }),
            },
          ]
        : [],
    ),
  ].sort((one, other) => one.date.localeCompare(other.date));
  // The three VAT payments go in as ready documents, not as bookings, so nothing in this function
  // posts them.
  let archive: Snapshot = {
    ...seed,
    companies: [
      company(seed, "alfa", "Officina Lupo S.r.l.", "01234567890"),
      company(seed, "beta", "Moretti Arredi S.n.c.", "01234567891"),
    ],
    customers: [
      ...Object.entries(names).map(([id, name]) => party("alfa", id, name)),
      party("beta", "zanetti", "Zanetti Legno S.r.l."),
    ],
    users: [...seed.users, ...people],
    invoices: invoices.sort(descending(({ issueDate }) => issueDate)),
    cashLedgerDocuments: [
      vatPaid("2026-01", "2026-02-16", 220),
      vatPaid("2026-02", "2026-03-16", 396),
      vatPaid("2026-03", "2026-04-16", 638),
    ],
  };
  // The date moves before the booking runs, so that code reading the clock sees the day of the
  // event. Each result feeds the next: the collection of 16 February meets an archive in which
  // invoice 1 was posted on 15 January.
  for (const { date, book } of events) {
    vi.useFakeTimers({ toFake: ["Date"], now: new Date(`${date}T08:00:00.000Z`) });
    archive = applyChange(archive, book).next;
  }
  return archive;
}

/**
 * Built while the module loads, so `suppliers` and `services` must stand above it. It is posted
 * like the others, but for beta: its 7777 would stand out in any total of alfa.
 */
const ofMoretti = documentOf({
  ...services,
  party: "zanetti",
  number: "41",
  issued: "2026-04-10",
  due: "2026-05-10",
  net: 7777,
});

/**
 * `states` gathers whatever is not named, `settled` included, which is not read here: an invoice
 * starts with its full total due, and its payment follows as an event in keepBooks.
 */
function documentOf({ party: customerId, number, issued, due, net, what, account, ...states }: Entry): Invoice {
  const line = {
    id: "1",
    description: what,
    quantity: 1,
    unitPrice: net,
    vatRate: 22,
    accountCode: account,
    costCenterCode: "GEN",
  };
  const totals = calculateTotals([line]);
  return invoice({
    id: `f${number}`,
    companyId: customerId === "zanetti" ? "beta" : "alfa",
    customerId,
    cycle: suppliers.includes(customerId) ? "passiva" : "attiva",
    number,
    issueDate: issued,
    dueDate: due,
    state: states.state ?? "consegnata",
    sdiState: states.sdiState ?? "consegnata",
    lines: [line],
    ...totals,
    amountDue: totals.totale,
    createdAt: `${issued}T09:00:00.000Z`,
    updatedAt: `${issued}T09:00:00.000Z`,
  });
}

/**
 * Both companies start from the first one of the seed and differ in id, name and tax number, which
 * serves as codiceFiscale too. The monthly VAT period fits the three monthly payments in
 * keepBooks.
 */
function company({ companies: [standard] }: Snapshot, id: string, ragioneSociale: string, partitaIva: string): Company {
  return {
    ...standard!,
    id,
    ragioneSociale,
    partitaIva,
    codiceFiscale: partitaIva,
    accountingRegime: "ordinaria",
    regimeFiscale: "RF01",
    ivaPeriodicity: "mensile",
    legalForm: "societa_capitali",
    withholdingAgent: false,
    hasEmployees: false,
    inpsManagement: "nessuna",
    irapSubject: true,
  };
}

function party(companyId: string, id: string, denominazione: string): Counterparty {
  return partyOf({
    id,
    companyId,
    kind: suppliers.includes(id) ? "fornitore" : "cliente",
    denominazione,
  });
}

/**
 * January's 220 is the VAT of invoice 1; February's 396 is 440 less the 44 of E100; March's 638 is
 * 660 less the 22 of 77. The double cast switches off the type check, so a field that
 * CashLedgerDocument comes to require is not reported here.
 */
function vatPaid(period: string, date: string, total: number): CashLedgerDocument {
  return {
    id: `f24-${period}`,
    companyId: "alfa",
    type: "f24",
    direction: "uscita",
    date,
    paidAt: date,
    dueDate: date,
    category: "IVA",
    description: `F24 IVA ${period}`,
    amount: total,
    total,
    vatRate: 0,
    paymentStatus: "pagato",
    attachmentName: "quietanza.pdf",
    attachmentDataUrl: "data:application/pdf;base64,JVBERg==",
    f24DocumentType: "quietanza_addebito",
    f24Protocol: "42",
    f24PaymentOutcome: "positivo",
    accountCode: "260.003",
    subjectName: "Erario",
    risk: { level: "verde", reasons: [] },
    createdAt: `${date}T09:00:00.000Z`,
  } as unknown as CashLedgerDocument;
}

function user(id: string, roleId: string, ...companyIds: string[]): UserAccount {
  const email = `${id}@officina.test`;
  return { id, email, fullName: id, scope: "company", companyIds, roleIds: [roleId], active: true, passwordHash: "" };
}

/**
 * Of these four, the partner alone is given beta as well. The actor in the booking calls is the
 * `partner` imported from ./firm, not this account.
 */
const people = [
  user("partner", "role-studio", "alfa", "beta"),
  user("bookkeeper", "role-accountant", "alfa"),
  user("manager", "role-admin", "alfa"),
  user("clerk", "role-operator", "alfa"),
];
