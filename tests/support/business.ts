import { Random } from "../../bench/random";
import { calculateTotals, invoiceLineTaxable, invoicePayableAmount, partyAmount } from "../../shared/amounts";
import type {
  CashLedgerPayload,
  Counterparty,
  Invoice,
  InvoiceCycle,
  InvoiceInstallment,
  InvoiceLine,
} from "../../shared/contracts";
import { addDaysIso } from "../../shared/dates";
import { integratesPurchase } from "../../shared/invoices";
import { roundMoney, sumMoney } from "../../shared/money";
import { f24Row } from "./f24";

const companyId = "company-initial";

interface Business {
  customers: Counterparty[];
  /** Sent or received, none of them posted yet. */
  invoices: Invoice[];
  /** What the cash document form would send. */
  cashDocuments: CashLedgerPayload[];
}

/**
 * A year of one company with everything that makes its books hard: odd cents, discounts, withholding, pension funds,
 * stamp duty, split payment, purchases that the company charges VAT on itself, credit notes, and cash documents with
 * every special case.
 * A seed gives the same year at every call.
 */
export function business(seed: number, documents = 100): Business {
  const random = new Random(seed);
  const customers = ["IT", "IT", "de", "US"].map(
    (paese, index) =>
      ({ id: `party-${index}`, companyId, kind: "entrambi", denominazione: `Ditta ${index}`, paese }) as Counterparty,
  );
  const invoices = Array.from({ length: documents }, (_, index) =>
    createInvoice(random, `f${index + 1}`, random.pick(customers).id),
  );
  for (const invoice of invoices) {
    if (integratesPurchase(invoice) && random.chance(0.5)) addVatTo(random.pick(invoices), invoice);
  }
  const creditNotes = invoices
    .filter((invoice) => !integratesPurchase(invoice) && invoicePayableAmount(invoice) > 10 && random.chance(0.2))
    .map((invoice) => createCreditNote(random, invoice));
  return {
    customers,
    invoices: [...invoices, ...creditNotes],
    cashDocuments: Array.from({ length: documents }, () => createCashDocument(random, customers)),
  };
}

/** What was received with its cost and its debt lacks only the VAT. */
function addVatTo(received: Invoice, integration: Invoice): void {
  if (received.cycle !== "passiva" || integratesPurchase(received)) return;
  const { id: relatedInvoiceId, customerId } = received;
  Object.assign(integration, { relatedInvoiceId, customerId, amountDue: 0 });
  integration.installments = installments(integration.id, integration.issueDate, 0, 1);
}

function createInvoice(random: Random, id: string, customerId: string): Invoice {
  const cycle = random.pick<InvoiceCycle>(["attiva", "passiva"]);
  const type = cycle === "passiva" && random.chance(0.3) ? random.pick(["TD16", "TD17", "TD18", "TD19"]) : "TD01";
  const issueDate = someDay(random);
  const vatDue = type === "TD01" && random.chance(0.2) ? ({ esigibilitaIva: "S" } as const) : {};
  const lines = Array.from({ length: random.integer(1, 5) }, (_, index) => ({
    ...createLine(random, `${id}-${index}`),
    ...vatDue,
    ...(cycle === "passiva" && { vatRecoverabilityPercent: random.pick([undefined, 100, 40, 33.33, 0]) }),
  }));
  const taxable = sumMoney(lines, invoiceLineTaxable);
  if (cycle === "passiva" && random.chance(0.3)) lines.push(discountLine(random, `${id}-sconto`, taxable));

  const net = sumMoney(lines, invoiceLineTaxable);
  const contributionAmount = random.chance(0.3) ? roundMoney(net * 0.04) : 0;
  const withheld = random.chance(0.3) ? roundMoney(net * 0.2) : 0;
  const bolloAmount = random.chance(0.2) ? 2 : 0;
  const fund = { fundType: "TC04", rate: 4, taxableAmount: net, vatRate: 22, withholdingApplied: false, ...vatDue };
  const pensionFund = contributionAmount > 0 ? { ...fund, contributionAmount } : undefined;
  const totals = calculateTotals(lines, bolloAmount, pensionFund);
  const withholding = { type: "RT01", taxableAmount: net, rate: 20, amount: withheld, paymentReason: "A" };
  const amountDue = partyAmount({ type, lines, withholding, pensionFund, ...totals });
  return {
    id,
    companyId,
    customerId,
    cycle,
    number: id.slice(1),
    year: 2026,
    issueDate,
    dueDate: addDaysIso(issueDate, 60),
    type,
    paymentMode: "MP05",
    paymentTerms: "TP02",
    bolloVirtuale: bolloAmount > 0,
    bolloAmount,
    installments: installments(id, issueDate, amountDue, random.integer(1, 3)),
    ...(withheld > 0 && { withholding }),
    ...(pensionFund && { pensionFund }),
    amountDue,
    state: "consegnata",
    sdiState: "consegnata",
    lines,
    ...totals,
    createdAt: `${issueDate}T09:00:00.000Z`,
    updatedAt: `${issueDate}T09:00:00.000Z`,
  };
}

function createLine(random: Random, id: string): InvoiceLine {
  const vatRate = random.pick([0, 4, 5, 10, 22, 22, 22]);
  return {
    id,
    description: "Prestazione",
    quantity: random.pick([1, 3, 0.333, 12.5]),
    unitPrice: random.integer(1, 500_000) / 1000,
    vatRate,
    ...(vatRate === 0 && { vatNature: "N4" }),
    ...(random.chance(0.3) && { costCenterCode: random.pick(["GEN", "AMM"]) }),
  };
}

/** Received documents may show a discount as a line of its own, below zero. */
function discountLine(random: Random, id: string, taxable: number): InvoiceLine {
  const unitPrice = -roundMoney((taxable * random.integer(1, 20)) / 100);
  const discount = { id, description: "Sconto", quantity: 1, unitPrice };
  return random.chance(0.5)
    ? { ...discount, vatRate: 0, vatNature: "N1" }
    : { ...discount, vatRate: 4, vatRecoverabilityPercent: 40 };
}

function installments(id: string, issueDate: string, amount: number, count: number): InvoiceInstallment[] {
  const share = Math.floor((amount * 100) / count) / 100;
  return Array.from({ length: count }, (_, index) => ({
    id: `${id}-rata-${index + 1}`,
    dueDate: addDaysIso(issueDate, 30 * (index + 1)),
    amount: index < count - 1 ? share : roundMoney(amount - share * (count - 1)),
  }));
}

function createCreditNote(random: Random, origin: Invoice): Invoice {
  const unitPrice = roundMoney((invoicePayableAmount(origin) * random.integer(1, 80)) / 100 / 1.22);
  const { esigibilitaIva } = origin.lines[0]!;
  const line = { id: `${origin.id}-nota`, description: "Storno", quantity: 1, unitPrice, vatRate: 22, esigibilitaIva };
  const totals = calculateTotals([line]);
  const { withholding: _, pensionFund: __, ...document } = origin;
  const amountDue = partyAmount({ type: "TD04", lines: [line], ...totals });
  return {
    ...document,
    id: `n${origin.number}`,
    number: `N${origin.number}`,
    type: "TD04",
    relatedInvoiceId: origin.id,
    bolloVirtuale: false,
    bolloAmount: 0,
    installments: installments(`n${origin.number}`, origin.issueDate, amountDue, 1),
    lines: [line],
    ...totals,
    amountDue,
  };
}

function createCashDocument(random: Random, customers: Counterparty[]): CashLedgerPayload {
  const type = random.pick(["scontrino", "ricevuta", "f24", "estratto_conto", "altro"] as const);
  const direction = type === "f24" ? "uscita" : random.pick(["entrata", "uscita"] as const);
  const vatRate = type === "f24" || type === "estratto_conto" ? 0 : random.pick([0, 4, 10, 22]);
  const paymentStatus = random.pick(["pagato", "non_pagato", "parziale"] as const);
  const subject = random.pick(customers);
  const date = someDay(random);
  const amount = random.integer(1, 500_000) / 100;
  return {
    date,
    type,
    direction,
    ...(type === "f24" && { rows: [f24Row("altro", amount)] }),
    subjectType: direction === "entrata" ? "cliente" : "fornitore",
    subjectId: subject.id,
    subjectName: subject.denominazione,
    category: "Gestione",
    description: "Documento",
    amount,
    vatRate,
    ...(vatRate === 0 && { vatNature: "N2.2" }),
    paymentStatus,
    ...(paymentStatus !== "pagato" && { dueDate: addDaysIso(date, 30) }),
    accountCode: type === "estratto_conto" ? "100.001" : direction === "entrata" ? "705.002" : "610.001",
    deductible: random.pick(["si", "parziale", "da_verificare", "no"] as const),
    vatRecoverabilityPercent: random.pick([undefined, 100, 40, 33.33, 0]),
    reverseCharge: random.chance(0.2),
    splitPayment: random.chance(0.2),
    withholding: random.chance(0.2),
    asset: random.chance(0.2),
    foreignDocument: random.chance(0.2),
  };
}

function someDay(random: Random): string {
  return addDaysIso("2026-01-01", random.integer(0, 364));
}
