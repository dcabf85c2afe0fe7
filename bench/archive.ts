/*
 * Generates a complete archive of a requested size. Each company gets its registries first, then
 * its invoices, then the journal entries that follow from them, and last the registration data
 * that the numbered movements give back to the invoices. A single random generator is handed
 * through all these steps, so the order of the draws decides the content: a draw added, removed or
 * moved changes everything generated after it. Dates come from a fixed period and not from the
 * clock.
 */
import { createSeedData } from "../main/storage/seed";
import { defaultCostCenters, defaultDeductibilityRules } from "../main/storage/seed/journal";
import { calculateTotals, invoiceLineTaxable } from "../shared/amounts";
import type {
  AccountingMovement,
  Company,
  Counterparty,
  Invoice,
  InvoiceCycle,
  InvoiceLine,
  MovementLine,
  Product,
  SdiLogEntry,
  Snapshot,
} from "../shared/contracts";
import { addDaysIso, daysBetween } from "../shared/dates";
import { ascending, descending } from "../shared/lists";
import { roundMoney, sumMoney } from "../shared/money";
import { accountingProtocol, invoiceRegistration } from "../shared/registration";
import { Random } from "./random";

/**
 * Totals for the whole archive, which shareOf divides among the companies.
 */
interface ArchiveSize {
  companies: number;
  invoices: number;
  movements: number;
}

/**
 * Invoices and ordinary entries are dated within these two days, and instalments due after the
 * last one stay unsettled.
 */
const firstDay = "2024-01-01";
const lastDay = "2026-06-30";
/**
 * Spread into every movement; the same id and name go to the user that createArchive adds, so the
 * journal names a user who exists.
 */
const accountant = { createdByUserId: "user-studio", createdByName: "Giulia Ferri" };

/** What a busy firm of twenty clients has after some years of growth. */
export function archiveAfter(years: number): Snapshot {
  // One year gives 20 companies, 5000 invoices and 15000 movements. A fraction works too: a
  // quarter gives 5 companies and 1250 invoices.
  return createArchive({ companies: Math.ceil(20 * years), invoices: 5_000 * years, movements: 15_000 * years });
}

/**
 * An archive as a busy accounting firm has it, the same at every call: numbered invoices with their lines, posted,
 * settled and balanced movements, every record complete.
 */
export function createArchive({ companies, invoices, movements }: ArchiveSize): Snapshot {
  const random = new Random();
  const books = Array.from({ length: companies }, (_, position) =>
    companyBooks(random, position, shareOf(invoices, companies, position), shareOf(movements, companies, position)),
  );
  const companyIds = books.map(({ company }) => company.id);
  const seed = createSeedData();
  // The seed supplies whatever is not listed after it, so the spread has to come first. Invoices,
  // movements and logs of all companies are merged with the newest first, although each company
  // generates its invoices from the oldest.
  return {
    ...seed,
    companies: books.map(({ company }) => company),
    costCenters: companyIds.flatMap(defaultCostCenters),
    customers: books.flatMap(({ customers }) => customers),
    products: books.flatMap(({ products }) => products),
    invoices: books.flatMap((book) => book.invoices).sort(descending(({ createdAt }) => createdAt)),
    movements: books.flatMap((book) => book.movements).sort(descending(({ createdAt }) => createdAt)),
    sdiLogs: books.flatMap(({ sdiLogs }) => sdiLogs).sort(descending(({ occurredAt }) => occurredAt)),
    users: [
      ...seed.users.map((user) => ({ ...user, ...privacy })),
      {
        id: accountant.createdByUserId,
        email: "giulia.ferri@studio.example",
        fullName: accountant.createdByName,
        scope: "company",
        companyIds,
        roleIds: ["role-studio"],
        passwordHash: "",
        active: true,
        ...privacy,
      },
    ],
    supportKnowledgeArticles: seed.supportKnowledgeArticles.map((article) => ({ ...article, updatedAt: at(lastDay) })),
    aiMessages: [],
    securityEvents: Array.from({ length: 500 }, (_, age) => ({
      id: random.id(),
      action: "invoice.create",
      userId: accountant.createdByUserId,
      companyIds: [companyIds[age % companies]!],
      status: "success",
      message: "Comando eseguito correttamente.",
      occurredAt: at(addDaysIso(lastDay, -age)),
    })),
  };
}

/**
 * Spread after the fields of each user, so it also replaces what the seed users had here.
 */
const privacy = { legalAcceptances: [], privacyPreferences: { telemetryEnabled: false, updatedAt: "" } };

interface Books {
  company: Company;
  customers: Counterparty[];
  products: Product[];
  invoices: Invoice[];
  movements: AccountingMovement[];
  sdiLogs: SdiLogEntry[];
}

/**
 * Splits a total into whole parts without losing any to rounding, as the difference between two
 * running totals. Ten in three parts gives 3, 3 and 4: the running totals are 0, 3, 6 and 10.
 */
function shareOf(total: number, parts: number, position: number): number {
  return Math.floor((total * (position + 1)) / parts) - Math.floor((total * position) / parts);
}

/**
 * One fixed hour for every record, so timestamps sort as text in the order of their dates.
 */
function at(date: string): string {
  return `${date}T09:30:00.000Z`;
}

/**
 * The steps depend on each other: entries need the invoices, numbering needs all the entries, and
 * registration needs the numbered movements.
 */
function companyBooks(random: Random, position: number, invoiceCount: number, movementCount: number): Books {
  const company = createCompany(random, position);
  const customers = Array.from({ length: 40 }, (_, index) => createCounterparty(random, company.id, index));
  const products = articles.map((article, index) => createProduct(company.id, article, index));
  const drafts = createInvoices(random, company, customers, products, invoiceCount);

  // The newest 3% of invoices stay unposted. With 250 invoices, 242 are posted, while drafts can
  // only start from index 245, so a draft never reaches the journal. Postings are also capped at
  // the number of movements asked for.
  const posted = drafts.slice(0, Math.min(movementCount, Math.floor(drafts.length * 0.97)));
  const entries = posted.map((invoice) => postingEntry(invoice, customers));
  const settled = posted.flatMap(settlementEntries).filter(({ date }) => date <= lastDay);
  // Settlements only fill the room left by the postings: with 750 movements and 242 postings, at
  // most 508 are taken. Ordinary entries then make up the exact count.
  entries.push(...settled.slice(0, movementCount - entries.length));
  while (entries.length < movementCount) entries.push(ordinaryEntry(random));

  const movements = numberEntries(random, company.id, entries);
  // Settlements carry the same invoiceId as the posting, so without the check on origin a later
  // one would replace it in the map.
  const postings = new Map(
    movements.filter(({ origin }) => origin === "fattura").map((item) => [item.invoiceId, item]),
  );
  const invoices = drafts.map((invoice) => registered(invoice, postings.get(invoice.id), customers));
  const sdiLogs = invoices.filter(({ sdiState }) => sdiState === "consegnata").map((item) => deliveryLog(random, item));
  return { company, customers, products, invoices, movements, sdiLogs };
}

// Registries

const trades = ["Officina", "Forneria", "Tipografia", "Vetreria", "Falegnameria", "Cantina", "Tessitura", "Ferramenta"];
const surnames = ["Bellini", "Carraro", "De Santis", "Esposito", "Fabbri", "Gallo", "Locatelli", "Marchetti", "Nardi"];
const towns = [
  { comune: "Milano", provincia: "MI", cap: "20121" },
  { comune: "Torino", provincia: "TO", cap: "10121" },
  { comune: "Forlì", provincia: "FC", cap: "47121" },
  { comune: "Bari", provincia: "BA", cap: "70121" },
  { comune: "Verona", provincia: "VR", cap: "37121" },
];

/**
 * The first company has a fixed id, the others a drawn one. Fields not set here come from the
 * first company of the seed, and the position in the name keeps names distinct.
 */
function createCompany(random: Random, position: number): Company {
  const [starting] = createSeedData().companies;
  const name = `${random.pick(trades)} ${random.pick(surnames)} ${position + 1}`;
  const partitaIva = vatNumber(random);
  return {
    ...starting!,
    id: position === 0 ? "company-initial" : random.id(),
    ragioneSociale: `${name} S.r.l.`,
    partitaIva,
    codiceFiscale: partitaIva,
    ...random.pick(towns),
    indirizzo: `Via ${random.pick(surnames)} ${random.integer(1, 120)}`,
    clientSince: "2024-01-01",
    ivaPeriodicity: random.chance(0.6) ? "mensile" : "trimestrale",
    deductibilityRules: defaultDeductibilityRules(),
    fiscalProfileReviewedAt: "2026-01-10T09:00:00.000Z",
  };
}

/** Eleven digits of which the last checks the others. */
function vatNumber(random: Random): string {
  // Every second digit is doubled, less 9 when the result has two digits. For 1234567890 the sum
  // is 47, so the check digit is 3. The last remainder turns a 10 into 0 when the sum is already a
  // multiple of ten.
  const digits = [...random.digits(10)].map(Number);
  const doubled = digits.map((digit, index) => (index % 2 === 0 ? digit : digit * 2 - (digit > 4 ? 9 : 0)));
  const sum = doubled.reduce((total, digit) => total + digit, 0);
  return `${digits.join("")}${(10 - (sum % 10)) % 10}`;
}

/**
 * Even positions are customers and odd ones suppliers; createInvoices relies on this alternation
 * to pick a party of the right kind.
 */
function createCounterparty(random: Random, companyId: string, index: number): Counterparty {
  const denominazione = `${random.pick(trades)} ${random.pick(surnames)} ${index + 1} S.n.c.`;
  const partitaIva = vatNumber(random);
  return {
    id: random.id(),
    companyId,
    kind: index % 2 === 0 ? "cliente" : "fornitore",
    denominazione,
    partitaIva,
    codiceFiscale: partitaIva,
    codiceSdi: random.hex(7).toUpperCase(),
    pec: `amministrazione-${index}@pec.example`,
    email: `info-${index}@clienti.example`,
    indirizzo: `Corso ${random.pick(surnames)} ${random.integer(1, 200)}`,
    ...random.pick(towns),
    paese: "IT",
  };
}

/**
 * One article serves both directions: the first account is used when it is sold, the second when
 * it is bought.
 */
type Article = [description: string, unitPrice: number, vatRate: number, accountCode: string, purchaseAccount: string];

const articles: Article[] = [
  ["Assistenza tecnica su impianto, intervento in sede", 68, 22, "705.002", "610.020"],
  ["Canone mensile di manutenzione programmata", 245.5, 22, "705.002", "630.004"],
  ["Licenza d'uso annuale, una postazione", 390, 22, "705.001", "630.006"],
  ["Fornitura di materiale di consumo", 12.35, 22, "700.001", "600.001"],
  ["Prodotti da forno, cassetta da 10 kg", 31.9, 4, "700.001", "600.001"],
  ["Ristrutturazione di locali, stato di avanzamento", 1850, 10, "700.002", "610.020"],
  ["Corso di formazione esente", 420, 0, "700.002", "610.021"],
  ["Trasporto e consegna", 24.8, 22, "700.003", "610.020"],
];

/**
 * Draws nothing at random, so all companies sell the same articles. The order of the list must be
 * kept, since createLine finds the purchase account by the same position.
 */
function createProduct(companyId: string, article: Article, index: number): Product {
  const [description, unitPrice, vatRate, accountCode] = article;
  return {
    id: `${companyId}-article-${index + 1}`,
    companyId,
    code: `ART-${index + 1}`,
    description,
    unitOfMeasure: "pz",
    unitPrice,
    vatRate,
    ...(vatRate === 0 && { vatNature: "N4" }),
    accountCode,
    costCenterCode: "COMM",
    kind: "servizio",
  };
}

// Invoices, the oldest first

function createInvoices(
  random: Random,
  company: Company,
  customers: Counterparty[],
  products: Product[],
  count: number,
): Invoice[] {
  // The last number used by the company's sales in each year. Purchases never advance it, so sales
  // are numbered from 1 without gaps and start again every year.
  const issued = new Map<number, number>();
  const period = daysBetween(firstDay, lastDay);
  return Array.from({ length: count }, (_, index) => {
    const cycle: InvoiceCycle = random.chance(0.6) ? "attiva" : "passiva";
    // Spreads the invoices evenly over the period, so dates never go back as the index grows: of
    // 250 invoices, the one at index 125 falls halfway.
    const issueDate = addDaysIso(firstDay, Math.floor((period * index) / count));
    const year = Number(issueDate.slice(0, 4));
    const sequence = (issued.get(year) ?? 0) + 1;
    if (cycle === "attiva") issued.set(year, sequence);
    const number = cycle === "attiva" ? String(sequence) : `FT-${random.digits(4)}`;
    // With 40 counterparties the draw goes from 0 to 19. A 7 gives position 14 for a sale, which
    // is a customer, and 15 for a purchase, which is a supplier. The list must have an even
    // length.
    const party = customers[random.integer(0, customers.length / 2 - 1) * 2 + (cycle === "attiva" ? 0 : 1)]!;
    // Only sales among the newest 2% are drafts: of 250 invoices, those from index 245 on.
    const isDraft = cycle === "attiva" && index >= count * 0.98;
    return createInvoice(random, { companyId: company.id, cycle, issueDate, year, number }, party, products, isDraft);
  });
}

function createInvoice(
  random: Random,
  document: Pick<Invoice, "companyId" | "cycle" | "issueDate" | "year" | "number">,
  party: Counterparty,
  products: Product[],
  isDraft: boolean,
): Invoice {
  const id = random.id();
  const { cycle, issueDate } = document;
  const lines = Array.from({ length: random.integer(1, 4) }, () => createLine(random, cycle, products));
  const taxable = sumMoney(lines, invoiceLineTaxable);
  const isProfessional = cycle === "passiva" && random.chance(0.15);
  const professional = isProfessional ? professionalFee(taxable) : undefined;
  const totals = calculateTotals(lines, 0, professional?.pensionFund);
  // What is withheld is not paid to the supplier, so it comes off the total. Without a
  // professional the amount due is the total itself.
  const amountDue = roundMoney(totals.totale - (professional?.withholding.amount ?? 0));
  const dueDates = [addDaysIso(issueDate, 30), addDaysIso(issueDate, 60)].slice(0, random.integer(1, 2));
  // The first instalment is rounded and the second takes the rest, so that the two add up to the
  // amount due. A single instalment is the whole amount.
  const share = roundMoney(amountDue / dueDates.length);
  return {
    id,
    customerId: party.id,
    ...(cycle === "passiva" && { supplierName: party.denominazione }),
    ...document,
    dueDate: dueDates.at(-1)!,
    type: isProfessional ? "TD06" : "TD01",
    paymentMode: "MP05",
    paymentTerms: dueDates.length > 1 ? "TP01" : "TP02",
    causale: "Come da accordi",
    bolloVirtuale: false,
    bolloAmount: 0,
    installments: dueDates.map((dueDate, index) => ({
      id: `${id}-rata-${index + 1}`,
      dueDate,
      amount: index === 0 ? share : roundMoney(amountDue - share),
    })),
    ...professional,
    amountDue,
    state: isDraft ? "bozza" : cycle === "attiva" ? "consegnata" : "xml_generato",
    sdiState: isDraft ? "non_inviata" : "consegnata",
    lines,
    ...totals,
    ...(!isDraft && { xmlHash: random.hex(64) }),
    createdAt: at(issueDate),
    updatedAt: at(issueDate),
  };
}

/** What a professional adds to his fee, and what is withheld from it. */
function professionalFee(taxableAmount: number) {
  // On a taxable amount of 1000, 200 is withheld and 40 is added as contribution. The 20% is taken
  // on the 1000 alone, in keeping with withholdingApplied being false.
  return {
    withholding: {
      type: "RT01",
      taxableAmount,
      rate: 20,
      amount: roundMoney(taxableAmount * 0.2),
      paymentReason: "A",
    },
    pensionFund: {
      fundType: "TC03",
      rate: 4,
      contributionAmount: roundMoney(taxableAmount * 0.04),
      taxableAmount,
      vatRate: 22,
      withholdingApplied: false,
    },
  };
}

function createLine(random: Random, cycle: InvoiceCycle, products: Product[]): InvoiceLine {
  const index = random.integer(0, products.length - 1);
  const { code, description, unitOfMeasure, unitPrice, vatRate, vatNature, accountCode } = products[index]!;
  // The unit price strays by up to a tenth from the list price: 68 becomes something between 61.20
  // and 74.80. The account depends on the direction, and a purchase takes it from the article at
  // the same index.
  return {
    id: random.id(),
    productCode: code,
    description,
    quantity: random.integer(1, 12),
    unitOfMeasure,
    unitPrice: roundMoney(unitPrice * (0.9 + random.fraction() / 5)),
    vatRate,
    ...(vatNature && { vatNature }),
    ...(cycle === "passiva" && { vatRecoverabilityPercent: 100 }),
    accountCode: cycle === "attiva" ? accountCode : articles[index]![4],
    costCenterCode: cycle === "attiva" ? "COMM" : "PROD",
  };
}

/**
 * An invoice without a posting is returned as it is, so drafts and the newest invoices carry no
 * registration.
 */
function registered(invoice: Invoice, movement: AccountingMovement | undefined, customers: Counterparty[]): Invoice {
  if (!movement) return invoice;
  const country = customers.find(({ id }) => id === invoice.customerId)?.paese;
  return { ...invoice, ...invoiceRegistration(invoice, movement, country) };
}

function deliveryLog(random: Random, { id, issueDate }: Invoice): SdiLogEntry {
  return {
    id: random.id(),
    invoiceId: id,
    level: "info",
    operation: "dispatch",
    message: "Ricevuta di consegna registrata.",
    occurredAt: at(issueDate),
  };
}

// Journal

type Entry = Pick<AccountingMovement, "date" | "cause" | "description" | "origin"> &
  Partial<Pick<AccountingMovement, "invoiceId" | "installmentId">> & {
    /**
     * Needed only to form the protocol number; numberEntries leaves it out of the finished
     * movement.
     */
    register: "VEN" | "ACQ" | "GEN";
    lines: Omit<MovementLine, "id">[];
  };

type EntryLine = Omit<MovementLine, "id">;

/**
 * Has the same parameters as credit, so that postingEntry can swap the two according to the
 * direction of the invoice.
 */
function debit(accountCode: string, description: string, amount: number, more: Partial<EntryLine> = {}): EntryLine {
  return { accountCode, description, debit: amount, credit: 0, ...more };
}

function credit(accountCode: string, description: string, amount: number, more: Partial<EntryLine> = {}): EntryLine {
  return { accountCode, description, debit: 0, credit: amount, ...more };
}

/**
 * A sale debits the customer and credits revenue and VAT; a purchase is its mirror image. Choosing
 * the two sides once lets the same lines serve both.
 */
function postingEntry(invoice: Invoice, customers: Counterparty[]): Entry {
  const { id, cycle, customerId, issueDate, imposta, amountDue = 0, withholding, pensionFund } = invoice;
  const isSale = cycle === "attiva";
  const [documentSide, partySide] = isSale ? [credit, debit] : [debit, credit];
  const name = customers.find((customer) => customer.id === customerId)?.denominazione;
  const [partyAccount, partyRole] = isSale ? ["120.001", "Cliente"] : ["220.001", "Fornitore"];
  const party = partySide(partyAccount!, `${partyRole} ${name}`, amountDue, { customerId });
  const document = invoice.lines.map((line) =>
    documentSide(line.accountCode!, line.description, invoiceLineTaxable(line), {
      costCenterCode: line.costCenterCode,
    }),
  );
  // Only purchases can have a contribution, so this line is a debit in practice.
  if (pensionFund) {
    document.push(documentSide("610.010", "Contributo previdenziale TC03", pensionFund.contributionAmount));
  }
  // An invoice of exempt lines alone has no tax, and gets no VAT line rather than one of zero.
  if (imposta > 0) {
    document.push(isSale ? credit("260.001", "IVA a debito", imposta) : debit("260.002", "IVA a credito", imposta));
  }
  // The withheld amount stands on the same side as the party. With 200 withheld, the supplier is
  // credited with the total less 200 and this line with the 200, so the movement balances.
  const withheld = withholding ? [partySide("260.010", "Ritenuta da versare RT01", withholding.amount)] : [];
  return {
    invoiceId: id,
    date: issueDate,
    cause: isSale ? "FATTURA_ATTIVA" : "FATTURA_PASSIVA",
    description: `Registrazione fattura ${isSale ? "emessa" : "ricevuta"} ${invoice.number}/${invoice.year}`,
    origin: "fattura",
    register: isSale ? "VEN" : "ACQ",
    lines: isSale ? [party, ...withheld, ...document] : [...document, party, ...withheld],
  };
}

/** Each instalment is settled through the bank on its due date. */
function settlementEntries(invoice: Invoice): Entry[] {
  const { id, cycle, customerId } = invoice;
  const number = `${invoice.number}/${invoice.year}`;
  const isSale = cycle === "attiva";
  const description = `${isSale ? "Incasso" : "Pagamento"} fattura ${number}`;
  // Each entry closes part of what the posting opened on the party's account, so once all
  // instalments are settled nothing of the invoice is left there.
  return invoice.installments.map(({ id: installmentId, dueDate, amount }) => ({
    invoiceId: id,
    installmentId,
    date: dueDate,
    cause: isSale ? "INCASSO_FATTURA" : "PAGAMENTO_FATTURA",
    description,
    origin: "banca",
    register: isSale ? "VEN" : "ACQ",
    lines: isSale
      ? [
          debit("100.001", description, amount),
          credit("120.001", `Chiusura credito fattura ${number}`, amount, { customerId }),
        ]
      : [
          debit("220.001", `Chiusura debito fattura ${number}`, amount, { customerId }),
          credit("100.001", description, amount),
        ],
  }));
}

/**
 * Costs and payments that concern no invoice, used to fill the journal.
 */
const ordinaryCauses: [cause: string, description: string, debitAccount: string, creditAccount: string][] = [
  ["STIPENDI_CONTRIBUTI", "Stipendi del mese", "650.001", "280.001"],
  ["STIPENDI_CONTRIBUTI", "Contributi del mese", "650.002", "270.001"],
  ["PAGAMENTO_F24", "Versamento F24", "260.003", "100.001"],
  ["BANCA", "Canone di affitto", "620.001", "100.001"],
  ["BANCA", "Commissioni e spese bancarie", "630.002", "100.001"],
  ["CASSA", "Carburante", "630.003", "100.002"],
];

function ordinaryEntry(random: Random): Entry {
  const [cause, description, debitAccount, creditAccount] = random.pick(ordinaryCauses);
  // Drawn in cents, so the amount has at most two decimals: from 10.00 to 3500.00.
  const amount = random.integer(1000, 350_000) / 100;
  return {
    date: addDaysIso(firstDay, random.integer(0, daysBetween(firstDay, lastDay))),
    cause,
    description,
    origin: "manuale",
    register: "GEN",
    lines: [
      debit(debitAccount, description, amount, { costCenterCode: "AMM" }),
      credit(creditAccount, description, amount),
    ],
  };
}

/**
 * Ordinary entries have random dates and settlements follow all postings, so everything is sorted
 * by date before it is numbered. The sequence starts at 1 for each company and runs on through the
 * years, and the protocol is formed from the same number. Lines receive their ids only here.
 */
function numberEntries(random: Random, companyId: string, entries: Entry[]): AccountingMovement[] {
  const byDate = entries.toSorted(ascending(({ date }) => date));
  return byDate.map(({ register, lines, ...entry }, index) => ({
    id: random.id(),
    companyId,
    ...entry,
    sequenceNumber: index + 1,
    protocolNumber: accountingProtocol(entry.date, index + 1, register),
    status: "validata",
    ...accountant,
    validatedAt: at(entry.date),
    validatedByName: accountant.createdByName,
    lines: lines.map((line) => ({ id: random.id(), ...line })),
    createdAt: at(entry.date),
  }));
}
