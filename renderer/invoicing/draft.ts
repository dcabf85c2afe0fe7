import { calculateTotals, feesOf, invoiceLineTaxable, partyAmount, withVatByRate } from "../../shared/amounts";
import type {
  Counterparty,
  Invoice,
  InvoiceDraftPayload,
  InvoiceInstallment,
  InvoicePensionFund,
  InvoiceWithholding,
} from "../../shared/contracts";
import { integrationLinks } from "../../shared/integrations";
import { editorFault } from "../../shared/invoice-draft";
import { addsOnlyVat, integratesPurchase, isAdjustmentNote, isToItself, partyRefusal } from "../../shared/invoices";
import { roundMoney, sumMoney } from "../../shared/money";
import { isCorrectableInvoice } from "../records/invoices";
import { WrongField } from "../ui/components";

/** What the invoice editor holds, before anything is checked. An amount that is left empty follows the lines. */
export interface InvoiceDraft
  extends Omit<InvoiceDraftPayload, "bolloVirtuale" | "bolloAmount" | "installments" | "withholding" | "pensionFund"> {
  installments: Omit<InvoiceInstallment, "id">[];
  withholding?: Omit<InvoiceWithholding, "taxableAmount" | "amount"> & { taxableAmount?: number };
  pensionFund?: Omit<InvoicePensionFund, "taxableAmount" | "contributionAmount"> & { taxableAmount?: number };
  /** The invoice that a note corrects, whole or in part. */
  corrected?: Invoice;
  /** The purchase to which an integration adds the VAT, or which a credit lowers. */
  integrated?: Invoice;
}

/** What a draft comes to, as the services will count it, with the records that it was completed to. */
export function draftFigures(draft: InvoiceDraft) {
  const taxable = sumMoney(draft.lines, invoiceLineTaxable);
  const { corrected } = draft;
  const fundBase = proposedBase(draft, 0, corrected?.pensionFund && { ...corrected, base: corrected.pensionFund });
  const pensionFund = draft.pensionFund && withContribution(draft.pensionFund, fundBase);
  const withholdingBase = proposedBase(
    draft,
    withheldContribution(pensionFund),
    corrected?.withholding && { ...corrected, base: corrected.withholding },
    withheldContribution(corrected?.pensionFund),
  );
  const withholding = draft.withholding && withAmount(draft.withholding, withholdingBase);

  const lines = withVatByRate(draft.lines, pensionFund);
  const { imposta, totale: total } = calculateTotals(lines, 0, pensionFund);
  const cycle = integratesPurchase(draft) ? "passiva" : "attiva";
  const { relatedInvoiceId } = draft.integrated
    ? integrationLinks([], { customerId: draft.customerId, imponibile: taxable }, draft.integrated)
    : draft;
  const charged = {
    ...draft,
    cycle,
    relatedInvoiceId,
    correctsOwn: (corrected && isToItself(corrected)) || undefined,
    lines,
    withholding,
    pensionFund,
    imposta,
    totale: total,
  } as const;
  const due = partyAmount(charged);
  const isCredit = cycle === "passiva" && due < 0;
  return {
    lines,
    taxable,
    vat: calculateTotals(lines).imposta,
    total,
    netDue: isCredit ? due : Math.max(0, due),
    hasPlan: !addsOnlyVat(charged) && !isCredit,
    fundBase,
    withholdingBase,
    pensionFund,
    withholding,
  };
}

function withheldContribution(fund: InvoicePensionFund | undefined): number {
  return fund?.withholdingApplied ? fund.contributionAmount : 0;
}

/**
 * What a fund or a withholding is computed on: the fees. A note takes as much of its lines as the invoice that it corrects
 * took of its own.
 */
function proposedBase(
  { lines }: Pick<InvoiceDraft, "lines">,
  contribution: number,
  corrected?: Pick<Invoice, "lines"> & { base: { taxableAmount: number } },
  correctedContribution = 0,
): number {
  const fees = roundMoney(feesOf(lines) + contribution);
  if (!corrected) return fees;
  const { taxableAmount } = corrected.base;
  const correctedFees = roundMoney(feesOf(corrected.lines) + correctedContribution);
  if (taxableAmount === correctedFees || correctedFees === 0) return fees;
  // Expenses paid in the client's name were once among them.
  const whole = (charged: InvoiceDraft["lines"]) => sumMoney(charged, invoiceLineTaxable);
  if (taxableAmount === roundMoney(whole(corrected.lines) + correctedContribution)) {
    return roundMoney(whole(lines) + contribution);
  }
  return roundMoney((fees * taxableAmount) / correctedFees);
}

function withContribution(fund: NonNullable<InvoiceDraft["pensionFund"]>, base: number): InvoicePensionFund {
  const { taxableAmount = base } = fund;
  return { ...fund, taxableAmount, contributionAmount: share(taxableAmount, fund.rate) };
}

function withAmount(withholding: NonNullable<InvoiceDraft["withholding"]>, base: number): InvoiceWithholding {
  const { taxableAmount = base } = withholding;
  return { ...withholding, taxableAmount, amount: share(taxableAmount, withholding.rate) };
}

function share(amount: number, rate: number): number {
  return roundMoney((Math.max(0, amount) * Math.max(0, rate)) / 100);
}

/** The request that drafts the invoice, or the first thing that its user still has to put right. */
export function checkedInvoiceDraft(
  draft: InvoiceDraft,
  origin: Invoice | undefined,
  party?: Counterparty,
): InvoiceDraftPayload {
  const refusal = party && partyRefusal(draft, party);
  if (refusal) throw new WrongField(refusal, "customerId");
  if (isAdjustmentNote(draft) && !(origin && isCorrectableInvoice(origin))) {
    const message = "Seleziona una fattura attiva originaria valida prima di creare la nota.";
    throw new WrongField(message, "relatedInvoiceId");
  }
  const { pensionFund, withholding, netDue, hasPlan } = draftFigures(draft);
  const { corrected: _, integrated: __, ...written } = draft;
  const installments = hasPlan ? written.installments : [];
  const request = { ...written, installments, bolloVirtuale: false, bolloAmount: 0, withholding, pensionFund };
  const fault = editorFault(request, hasPlan ? netDue : 0);
  if (fault) throw new WrongField(fault.message, fault.field, fault.row);
  return request;
}
