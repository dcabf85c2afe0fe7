import { calculateTotals, feesOf, invoiceLineTaxable, partyAmount, withVatByRate } from "../../shared/amounts";
import type {
  Counterparty,
  Invoice,
  InvoiceDraftPayload,
  InvoiceInstallment,
  InvoicePensionFund,
  InvoiceWithholding,
} from "../../shared/contracts";
import { formatEuro } from "../../shared/format";
import { isAdjustmentNote, partyRefusal, paymentReasonRefusal } from "../../shared/invoices";
import { agree, isPercentage, roundMoney, sumMoney } from "../../shared/money";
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
  const netDue = Math.max(0, partyAmount({ ...draft, lines, withholding, pensionFund, imposta, totale: total }));
  return {
    lines,
    taxable,
    vat: calculateTotals(lines).imposta,
    total,
    netDue,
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
  const problem = refusal ? new WrongField(refusal, "customerId") : firstProblem(draft, origin);
  if (problem) throw problem;
  const { pensionFund, withholding } = draftFigures(draft);
  const { corrected: _, ...request } = draft;
  return { ...request, bolloVirtuale: false, bolloAmount: 0, withholding, pensionFund };
}

type Problem = WrongField | undefined;

function firstProblem(draft: InvoiceDraft, origin: Invoice | undefined): Problem {
  if (isAdjustmentNote(draft) && !(origin && isCorrectableInvoice(origin))) {
    const message = "Seleziona una fattura attiva originaria valida prima di creare la nota.";
    return new WrongField(message, "relatedInvoiceId");
  }
  if (draft.lines.length === 0) return new WrongField("Inserisci almeno una riga nel documento.", "description");
  return (
    firstOf(draft.lines, lineProblem) ??
    dateProblem(draft) ??
    fundProblem(draft) ??
    withholdingProblem(draft) ??
    firstOf(draft.installments, (installment, place) => installmentProblem(installment, place, draft.issueDate)) ??
    planProblem(draft)
  );
}

function firstOf<Item>(items: Item[], problemOf: (item: Item, place: number) => Problem): Problem {
  return items.map((item, index) => problemOf(item, index + 1)).find(Boolean);
}

function lineProblem(line: InvoiceDraft["lines"][number], place: number): Problem {
  const { description, quantity, unitPrice, vatRate, vatNature } = line;
  const wrong = (field: string, message: string) => new WrongField(`Riga ${place}: ${message}`, field, place);
  if (!description) return wrong("description", "inserisci la descrizione.");
  if (!(quantity > 0)) return wrong("quantity", "la quantita deve essere maggiore di zero.");
  if (!(unitPrice >= 0)) return wrong("unitPrice", "il prezzo non puo essere negativo.");
  if (!isPercentage(vatRate)) return wrong("vatRate", "aliquota IVA non valida.");
  if (vatRate === 0 && !vatNature) return wrong("vatNature", "seleziona la natura IVA per l'aliquota 0%.");
  return undefined;
}

function dateProblem({ issueDate, dueDate }: InvoiceDraft): Problem {
  if (dueDate >= issueDate) return undefined;
  return new WrongField("La scadenza non puo precedere la data di emissione.", "dueDate");
}

function isPositiveRate(rate: number): boolean {
  return isPercentage(rate) && rate > 0;
}

function fundProblem({ pensionFund }: InvoiceDraft): Problem {
  if (!pensionFund) return undefined;
  const { taxableAmount = 0, rate, vatRate, vatNature } = pensionFund;
  if (!(taxableAmount >= 0)) {
    return new WrongField("L'imponibile della cassa previdenziale non e valido.", "fundTaxable");
  }
  if (!isPositiveRate(rate)) {
    return new WrongField("Inserisci un'aliquota valida per la cassa previdenziale.", "fundRate");
  }
  if (vatRate === 0 && !vatNature) {
    const message = "Seleziona la natura IVA applicabile alla cassa previdenziale con aliquota 0%.";
    return new WrongField(message, "fundVatNature");
  }
  return undefined;
}

function withholdingProblem(draft: InvoiceDraft): Problem {
  const { withholding } = draftFigures(draft);
  if (!withholding) return undefined;
  if (!(withholding.taxableAmount > 0)) {
    return new WrongField("L'imponibile della ritenuta deve essere maggiore di zero.", "withholdingTaxable");
  }
  if (!isPositiveRate(withholding.rate)) {
    return new WrongField("Inserisci un'aliquota valida per la ritenuta.", "withholdingRate");
  }
  const refusal = paymentReasonRefusal(withholding.paymentReason);
  return refusal ? new WrongField(refusal, "withholdingReason") : undefined;
}

function installmentProblem(
  { dueDate, amount }: InvoiceDraft["installments"][number],
  place: number,
  issueDate: string,
): Problem {
  if (!dueDate) return new WrongField(`Rata ${place}: inserisci la scadenza.`, "installmentDate", place);
  if (dueDate < issueDate) {
    return new WrongField(`La rata ${place} non puo scadere prima dell'emissione.`, "installmentDate", place);
  }
  if (amount > 0) return undefined;
  return new WrongField(`Rata ${place}: inserisci un importo maggiore di zero.`, "installmentAmount", place);
}

function planProblem(draft: InvoiceDraft): Problem {
  const planned = sumMoney(draft.installments, ({ amount }) => amount);
  const { netDue } = draftFigures(draft);
  if (agree(planned, netDue)) return undefined;
  const message = `Il piano rate (${formatEuro(planned)}) deve coincidere con il netto da incassare (${formatEuro(netDue)}).`;
  return new WrongField(message, "installmentAmount");
}
