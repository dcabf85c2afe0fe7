// What both processes read off invoices and movements.

import type {
  AccountingMovement,
  Invoice,
  InvoiceInstallment,
  InvoiceLine,
  InvoicePensionFund,
  MovementLine,
  SettledAmounts,
} from "./contracts";
import { formatEuro } from "./format";
import {
  addsOnlyVat,
  creditsAnother,
  integratesPurchase,
  isOwnDocument,
  isRejected,
  isToItself,
  postingBlocker,
} from "./invoices";
import { ascending, groupBy } from "./lists";
import { cents, exceeds, roundMoney, roundTogether, sumMoney } from "./money";
import { remembered } from "./remember";
import { stands } from "./reversal";

export function invoiceLineTaxable(line: Pick<InvoiceLine, "quantity" | "unitPrice">): number {
  return roundMoney(line.quantity * line.unitPrice);
}

export function invoiceLineVat(line: Pick<InvoiceLine, "quantity" | "unitPrice" | "vatRate" | "vat">): number {
  return line.vat ?? roundMoney((invoiceLineTaxable(line) * line.vatRate) / 100);
}

/**
 * What funds and withholdings are computed on: the fee, not what the client pays back of expenses that were made in his
 * name (article 15).
 */
export function feesOf(lines: readonly Pick<InvoiceLine, "quantity" | "unitPrice" | "vatNature">[]): number {
  return sumMoney(
    lines.filter(({ vatNature }) => vatNature !== "N1"),
    invoiceLineTaxable,
  );
}

type ChargedFund = Pick<
  InvoicePensionFund,
  "contributionAmount" | "vatRate" | "vatNature" | "esigibilitaIva" | "vatRecoverabilityPercent"
>;

/** How much of the VAT of a purchase's line is deducted. */
export function deductibleShare({
  vatRecoverabilityPercent = 100,
}: Pick<InvoiceLine, "vatRecoverabilityPercent">): number {
  return vatRecoverabilityPercent;
}

type Purchase = Pick<Invoice, "lines" | "pensionFund">;

/** What is deducted of the lines that deduct a part, by their ids. Lines of one share are rounded together. */
const partlyDeducted = remembered(({ lines, pensionFund }: Purchase): ReadonlyMap<string, number> => {
  const partly = [...lines, ...pensionFundLines(pensionFund)].filter((line) => deductibleShare(line) < 100);
  return new Map(
    [...groupBy(partly, deductibleShare)].flatMap(([share, group]) => {
      const deducted = roundTogether(group.map((line) => (invoiceLineVat(line) * share) / 100));
      return group.map(({ id }, place): [string, number] => [id, deducted[place]!]);
    }),
  );
});

/**
 * The VAT of a purchase's line that the tax office gives back: registers, journal and costs all ask here. What it doesn't
 * give back belongs to the price, as all of it does under the flat rate.
 */
export function deductibleVat(purchase: Purchase, line: Omit<InvoiceLine, "description">, flatRate = false): number {
  if (flatRate) return 0;
  return deductibleShare(line) < 100 ? (partlyDeducted(purchase).get(line.id) ?? 0) : invoiceLineVat(line);
}

/** All that is deducted of the VAT of a purchase, without the flat rate. */
export function deductedVat(purchase: Purchase): number {
  return sumMoney([...purchase.lines, ...pensionFundLines(purchase.pensionFund)], (line) =>
    deductibleVat(purchase, line),
  );
}

/** The VAT of a purchase that stays a cost. */
export function undeductedVat(purchase: Purchase, flatRate = false): number {
  return sumMoney(
    [...purchase.lines, ...pensionFundLines(purchase.pensionFund)],
    (line) => invoiceLineVat(line) - deductibleVat(purchase, line, flatRate),
  );
}

/** The contribution to a pension fund, which a document charges like one more line. */
export function pensionFundLines(fund: ChargedFund | undefined): Omit<InvoiceLine, "description">[] {
  if (!fund?.contributionAmount) return [];
  const { contributionAmount: unitPrice, vatRate, vatNature, esigibilitaIva, vatRecoverabilityPercent } = fund;
  return [{ id: "cassa", quantity: 1, unitPrice, vatRate, vatNature, esigibilitaIva, vatRecoverabilityPercent }];
}

type ChargedLine = Pick<
  InvoiceLine,
  "quantity" | "unitPrice" | "vatRate" | "vat" | "vatNature" | "vatNorm" | "esigibilitaIva"
>;

/** What a document sums up together: one row of its VAT summary for each rate, nature, legal reference and due date. */
export function byVatSummary<Line extends ChargedLine>(lines: readonly Line[]): Line[][] {
  const rowOf = ({ vatRate, vatNature, vatNorm, esigibilitaIva }: Line) =>
    [vatRate, vatNature, vatNorm, esigibilitaIva].join(":");
  return [...groupBy(lines, rowOf).values()];
}

/**
 * The lines as a new document charges them. The exchange system wants the VAT of a rate within a cent of rate times
 * taxable amount. Where lines that are rounded one by one miss it, they get VAT of their own, rounded together.
 */
export function withVatByRate<Line extends ChargedLine>(lines: readonly Line[], pensionFund?: ChargedFund): Line[] {
  const vatOf = new Map<ChargedLine, number>();
  for (const group of byVatSummary<ChargedLine>([...pensionFundLines(pensionFund), ...lines])) {
    if (isWithinCentOfRate(group)) continue;
    const vats = roundTogether(group.map((line) => (invoiceLineTaxable(line) * line.vatRate) / 100));
    for (const [place, line] of group.entries()) vatOf.set(line, vats[place]!);
  }
  return lines.map((line) => (vatOf.has(line) ? { ...line, vat: vatOf.get(line) } : line));
}

function isWithinCentOfRate(group: ChargedLine[]): boolean {
  const { vatRate } = group[0]!;
  const [taxable, vat] = [sumMoney(group, invoiceLineTaxable), sumMoney(group, invoiceLineVat)];
  return Math.abs(cents(vat) * 100 - cents(taxable) * vatRate) <= 100;
}

/** What a document amounts to. VAT is rounded for each line, unless the line states it. */
export function calculateTotals(
  lines: readonly Pick<InvoiceLine, "quantity" | "unitPrice" | "vatRate" | "vat">[],
  bolloAmount = 0,
  pensionFund?: ChargedFund,
): Pick<Invoice, "imponibile" | "imposta" | "totale"> {
  const charged = [...lines, ...pensionFundLines(pensionFund)];
  const imponibile = sumMoney(charged, invoiceLineTaxable);
  const imposta = sumMoney(charged, invoiceLineVat);
  return { imponibile, imposta, totale: roundMoney(imponibile + imposta + roundMoney(bolloAmount)) };
}

/** What the parts of an invoice add up to, whatever it states itself. */
export function totalsOfParts({ lines, bolloVirtuale, bolloAmount, pensionFund, discount = 0 }: Invoice) {
  const totals = calculateTotals(lines, bolloVirtuale ? bolloAmount : 0, pensionFund);
  return { ...totals, totale: roundMoney(totals.totale - discount) };
}

/** What bears no VAT and does not escape the stamp duty either, as exports and reverse charge do. */
const stampedNatures = ["N1", "N2.1", "N2.2", "N3.5", "N3.6", "N4"];

/** The stamp duty that a company owes on an invoice of its own and has not charged. */
export function missingStampDuty({ cycle, lines, pensionFund, bolloVirtuale }: Invoice): number {
  if (cycle !== "attiva" || bolloVirtuale) return 0;
  const stamped = [...lines, ...pensionFundLines(pensionFund)].filter(({ vatNature = "" }) =>
    stampedNatures.includes(vatNature),
  );
  return sumMoney(stamped, invoiceLineTaxable) > 77.47 ? 2 : 0;
}

/**
 * What a line puts on the account of a cost or a revenue: the VAT that a purchase doesn't deduct is a part of it, and so
 * is what a seller under the flat rate gets.
 */
export function linePrice(
  invoice: Pick<Invoice, "type" | "relatedInvoiceId" | "cycle" | "lines" | "pensionFund">,
  line: Omit<InvoiceLine, "description">,
  flatRate: boolean,
): number {
  const taxable = addsOnlyVat(invoice) ? 0 : invoiceLineTaxable(line);
  if (isToItself(invoice)) return invoiceLineVat(line);
  if (invoice.cycle === "passiva") {
    return roundMoney(taxable + invoiceLineVat(line) - deductibleVat(invoice, line, flatRate));
  }
  return roundMoney(taxable + (flatRate && !isSplitPayment(line) ? invoiceLineVat(line) : 0));
}

/** Under split payment the customer pays the VAT of a line to the State himself. */
export function isSplitPayment({ esigibilitaIva }: Pick<InvoiceLine, "esigibilitaIva">): boolean {
  return esigibilitaIva === "S";
}

/** A note changes the VAT of its invoice as that charged it: what the customer pays to the State stays his. */
export function withVatDueOf<Part extends Pick<InvoiceLine, "vatRate" | "esigibilitaIva">>(
  corrected: Invoice | undefined,
  part: Part,
): Part {
  const charged = corrected?.lines.find(({ vatRate }) => vatRate > 0);
  if (!charged?.esigibilitaIva || part.vatRate === 0) return part;
  return { ...part, esigibilitaIva: charged.esigibilitaIva };
}

interface Charged
  extends Pick<Invoice, "type" | "relatedInvoiceId" | "totale" | "imposta" | "withholding">,
    Partial<Pick<Invoice, "cycle" | "correctsOwn">> {
  lines: readonly ChargedLine[];
  pensionFund?: ChargedFund;
}

/** The VAT that the buyer pays to the State himself: on what he integrates, and under split payment. */
export function vatPaidByBuyer(document: Omit<Charged, "totale">): number {
  if (integratesPurchase(document) || isToItself(document)) return document.imposta;
  const charged = [...document.lines, ...pensionFundLines(document.pensionFund)];
  return sumMoney(charged.filter(isSplitPayment), invoiceLineVat);
}

/** What the other party gets of a total: not what is withheld from it, nor the VAT that the buyer pays to the State. */
export function partyAmount(document: Charged): number {
  if (addsOnlyVat(document)) return 0;
  const { totale, withholding } = document;
  return roundMoney(totale - vatPaidByBuyer(document) - (withholding?.amount ?? 0));
}

/** What the other party gets of an invoice, as the document itself states it. */
export function invoiceNetAmount(invoice: Invoice): number {
  return roundMoney(invoice.amountDue ?? partyAmount(invoice));
}

/** What is to be collected or paid. Only what integrates a credit is below zero. */
export function invoicePayableAmount(invoice: Invoice): number {
  const amount = invoiceNetAmount(invoice);
  return integratesPurchase(invoice) ? amount : Math.max(0, amount);
}

/** What an invoice adds to what its party owes or is owed: a credit takes away. */
export function amountOnAccount(invoice: Invoice): number {
  return invoiceAccountingSign(invoice) * invoicePayableAmount(invoice);
}

/** Said of an imported document that asks for more than it charges. */
export function overaskedPayment(invoice: Invoice): string | undefined {
  const { statedPayment } = invoice;
  const payable = invoicePayableAmount(invoice);
  if (!statedPayment || statedPayment <= payable) return undefined;
  return `Il documento chiede di pagare ${formatEuro(statedPayment)}, ma ne addebita ${formatEuro(payable)}: conta questo importo. Il resto puo essere un saldo precedente, o la stessa somma indicata per piu banche.`;
}

/**
 * Nobody owes a draft, nor what hasn't been sent. An older version may have posted it all the same: the journal has it
 * open.
 */
export function isOwed(invoice: Invoice): boolean {
  if (isRejected(invoice) || invoice.state === "archiviata") return false;
  return invoice.accountingMovementId !== undefined || isVatRelevantInvoice(invoice);
}

/**
 * What is open of an invoice, in whole cents. Above zero it is still to be collected or paid. Below zero it is to be paid
 * back: a note credits what was collected already, a refused invoice is owed by nobody until the one in its place is sent,
 * and a credit note without an invoice is a debt of its own. All open amounts of a party together are the balance of its
 * account in the journal.
 */
export function openAmount(invoice: Invoice, { paid, credited }: SettledAmounts = nothingSettled): number {
  if (creditsAnother(invoice) || invoice.state === "archiviata") return 0;
  const due = isOwed(invoice) ? amountOnAccount(invoice) : 0;
  const open = roundMoney(due - paid - credited);
  // Whoever pays may round to the next cent.
  return open < 0 && !exceeds(-open, 0) ? 0 : open;
}

/** What falls due on a day of its own. */
export interface OpenInstallment extends InvoiceInstallment {
  /** Its number in the plan, from 1. */
  place: number;
  /** What is left of its amount; below zero it is to be paid back. */
  open: number;
}

/** What a part of an invoice is known by: the only one by the id of its invoice. */
export function partId({ id, installments }: Pick<Invoice, "id" | "installments">, part: OpenInstallment): string {
  return installments.length > 1 && part.open > 0 ? `${id}-${part.place}` : id;
}

/** Past its day and still to be collected or paid. For what is to be paid back no day was agreed. */
export function isOverdue({ dueDate, open }: Pick<OpenInstallment, "dueDate" | "open">, today: string): boolean {
  return open > 0 && dueDate < today;
}

/**
 * What is open of an invoice, by due date; the parts add up to `open`. A payment settles the instalment that it names, one
 * that names none covers the oldest, and a credit note takes from the last. What is to be paid back is one part.
 */
export function openInstallments(
  invoice: Invoice,
  settled: SettledAmounts = nothingSettled,
  open = openAmount(invoice, settled),
): OpenInstallment[] {
  const { id, dueDate, installments } = invoice;
  if (open < 0) {
    return [{ id, dueDate, amount: amountOnAccount(invoice), place: 1, open }];
  }
  const parts = installments
    .toSorted(ascending((installment) => installment.dueDate))
    .map((installment, index) => ({ ...installment, place: index + 1, open: 0 }));
  let credited = Math.max(0, roundMoney(invoicePayableAmount(invoice) - settled.paid - open));
  let left = open;
  // Payments cover the oldest first: what is left belongs to the newest.
  for (const part of parts.toReversed()) {
    const unpaid = Math.max(0, roundMoney(part.amount - (settled.installments[part.id] ?? 0)));
    const credit = Math.min(unpaid, credited);
    credited = roundMoney(credited - credit);
    part.open = Math.min(roundMoney(unpaid - credit), left);
    left = roundMoney(left - part.open);
  }
  // What was paid by name and then paid back is open again.
  const last = parts.at(-1);
  if (last) last.open = roundMoney(last.open + left);
  return parts.filter((part) => part.open > 0);
}

const nothingSettled: SettledAmounts = { paid: 0, credited: 0, installments: {} };

/** Credit notes count the other way round. */
export function invoiceAccountingSign(invoice: Pick<Invoice, "type">): 1 | -1 {
  return invoice.type === "TD04" ? -1 : 1;
}

/** Of a movement that pays back what was collected or paid too much. */
export const refundCause = "RIMBORSO_FATTURA";

const settlementCauses = ["INCASSO_FATTURA", "PAGAMENTO_FATTURA", refundCause];

/** Collects, pays or pays back an invoice, and wasn't taken back. */
export function isInvoiceSettlementMovement(movement: Pick<AccountingMovement, "cause" | "reversedBy">): boolean {
  return stands(movement) && settlementCauses.includes(movement.cause);
}

/** What lines of the journal add up to on each side. */
export function sidesOf(lines: readonly Pick<MovementLine, "debit" | "credit">[]): { debit: number; credit: number } {
  const sum = { debit: 0, credit: 0 };
  for (const { debit, credit } of lines) {
    sum.debit += debit;
    sum.credit += credit;
  }
  return { debit: roundMoney(sum.debit), credit: roundMoney(sum.credit) };
}

/** What a movement moves: the larger of its two sides. */
export function accountingMovementAmount({ lines }: AccountingMovement): number {
  const { debit, credit } = sidesOf(lines);
  return Math.max(debit, credit);
}

/** What a movement settles of its invoice, below zero where it pays back. */
export function settledByMovement(movement: AccountingMovement): number {
  const amount = accountingMovementAmount(movement);
  return movement.cause === refundCause ? -amount : amount;
}

/** Counts for VAT: a received document at once, an issued one from its sending on. */
export function isVatRelevantInvoice(invoice: Invoice): boolean {
  if (["bozza", "scartata", "archiviata"].includes(invoice.state) || invoice.sdiState === "scartata") return false;
  return !isOwnDocument(invoice) || invoice.sdiState !== "non_inviata";
}

/** Counts in revenues and costs as well. */
export function isEconomicallyRelevantInvoice(invoice: Invoice): boolean {
  return isVatRelevantInvoice(invoice) && !addsOnlyVat(invoice);
}

/** Still waits for its posting to the journal. */
export function canPostInvoiceAccounting(invoice: Invoice): boolean {
  return !postingBlocker(invoice);
}
