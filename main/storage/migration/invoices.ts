import { invoicePayableAmount, isInvoiceSettlementMovement, partyAmount } from "../../../shared/amounts";
import type {
  AccountingMovement,
  Counterparty,
  Invoice,
  InvoiceInstallment,
  InvoiceLine,
} from "../../../shared/contracts";
import { integratesPurchase, isAdjustmentNote, isRejected, isToItself } from "../../../shared/invoices";
import { roundMoney, sumMoney } from "../../../shared/money";
import { invoiceRegistration } from "../../../shared/registration";
import { stands } from "../../../shared/reversal";
import { recordsById } from "../remember";
import { emptyInvoiceLine } from "./empty-records";
import { keepEqual, updateAll, withDefaults } from "./records";

export function completeInvoice(stored: Invoice): Invoice {
  const invoice = withDefaults(stored, {
    cycle: "attiva",
    paymentMode: "MP05",
    paymentTerms: "TP02",
    bolloVirtuale: false,
    bolloAmount: 0,
    amountDue: roundMoney((stored.totale ?? 0) - (stored.withholding?.amount ?? 0)),
    lines: [],
  });
  const installments = keepEqual(invoice.installments, installmentPlan(invoice));
  const lines = updateAll(invoice.lines, completeLine);
  const isCurrent = installments === invoice.installments && lines === invoice.lines;
  return isCurrent ? invoice : { ...invoice, installments, lines };
}

/** Older versions drafted what integrates a purchase as a sale. What is in the journal stays as it was entered. */
export function completeIntegration(invoice: Invoice): Invoice {
  const { type, cycle, accountingMovementId } = invoice;
  if (cycle === "passiva" || accountingMovementId || !integratesPurchase({ type })) return invoice;
  const { relatedInvoiceId: _, ...document } = invoice;
  const purchase = { ...document, cycle: "passiva" as const };
  const amountDue = partyAmount(purchase);
  const installments = [{ id: `${invoice.id}-rata-1`, dueDate: invoice.dueDate, amount: amountDue }];
  return { ...purchase, amountDue, installments };
}

/** Older versions had a customer owe what a company invoices to itself, and get back what a note takes off that. */
export function completeOwnInvoices(invoices: Invoice[]): Invoice[] {
  const known = recordsById(invoices);
  return updateAll(invoices, (stored) => {
    const corrected = isAdjustmentNote(stored) ? known.get(stored.relatedInvoiceId) : undefined;
    const isOwnNote = corrected !== undefined && isToItself(corrected) && !stored.correctsOwn;
    const invoice = isOwnNote ? { ...stored, correctsOwn: true as const } : stored;
    if (!isToItself(invoice) || invoice.amountDue === 0) return invoice;
    const { id, dueDate } = invoice;
    return { ...invoice, amountDue: 0, installments: [{ id: `${id}-rata-1`, dueDate, amount: 0 }] };
  });
}

/** The stored instalments, or one for everything, adding up to what is due: the last one takes the difference. */
function installmentPlan(invoice: Invoice): InvoiceInstallment[] {
  const due = invoicePayableAmount(invoice);
  const stored: Partial<InvoiceInstallment>[] = invoice.installments?.length ? invoice.installments : [{ amount: due }];
  const plan = stored.map(({ id, dueDate, amount }, position) => ({
    id: id || `${invoice.id}-rata-${position + 1}`,
    dueDate: dueDate || invoice.dueDate,
    amount: Math.max(0, roundMoney(amount ?? 0)),
  }));
  const total = sumMoney(plan, ({ amount }) => amount);
  const last = plan.at(-1)!;
  // Not in whole cents: every workstation has to complete a document like all others.
  if (Math.abs(total - due) > 0.01) last.amount = roundMoney(last.amount + due - total);
  return plan;
}

/** Older versions kept the day of a refusal with the refused invoice alone, and not with the one in its place. */
export function completeReplacements(invoices: Invoice[]): Invoice[] {
  const known = recordsById(invoices);
  return updateAll(invoices, (invoice) => {
    const refused = invoice.sdiState === "non_inviata" && known.get(invoice.replacesInvoiceId);
    return refused ? withDefaults(invoice, { refusedAt: refused.refusedAt ?? refused.updatedAt }) : invoice;
  });
}

/** A line names a VAT nature exactly when its rate is 0. */
function completeLine(stored: InvoiceLine): InvoiceLine {
  const line = withDefaults(stored, { unitOfMeasure: "pz", ...emptyInvoiceLine });
  if (line.vatRate === 0 && !line.vatNature) return { ...line, vatNature: "N2.2" };
  if (line.vatRate > 0 && "vatNature" in line) {
    const { vatNature: _, ...taxed } = line;
    return taxed;
  }
  return line;
}

/** Gives posted invoices the registration that older versions kept only in the journal. */
export function completeRegistrations(
  invoices: Invoice[],
  movements: AccountingMovement[],
  customers: Counterparty[],
): Invoice[] {
  const postings = new Map<string, AccountingMovement>();
  for (const movement of movements) {
    const { invoiceId } = movement;
    const isPosting = stands(movement) && !isInvoiceSettlementMovement(movement);
    if (invoiceId && !postings.has(invoiceId) && isPosting) {
      postings.set(invoiceId, movement);
    }
  }
  const movementsById = recordsById(movements);
  const customersById = recordsById(customers);

  return updateAll(invoices, (invoice) => {
    const { accountingMovementId } = invoice;
    // Its posting was reversed.
    if (isRejected(invoice)) return invoice;
    const movement = accountingMovementId ? movementsById.get(accountingMovementId) : postings.get(invoice.id);
    if (!movement) return invoice;
    return withDefaults(invoice, invoiceRegistration(invoice, movement, customersById.get(invoice.customerId)?.paese));
  });
}
