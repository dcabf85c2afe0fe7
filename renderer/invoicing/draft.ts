import { calculateTotals, invoiceLineTaxable } from "../../shared/amounts";
import type {
  Invoice,
  InvoiceDraftPayload,
  InvoiceInstallment,
  InvoicePensionFund,
  InvoiceWithholding,
} from "../../shared/contracts";
import { formatEuro } from "../../shared/format";
import { isAdjustmentNote } from "../../shared/invoices";
import { agree, isPercentage, roundMoney, sumMoney } from "../../shared/money";
import { isCorrectableInvoice } from "../records/invoices";

/** What the invoice editor holds, before anything is checked. An amount that is left empty follows the lines. */
export interface InvoiceDraft
  extends Omit<InvoiceDraftPayload, "bolloVirtuale" | "bolloAmount" | "installments" | "withholding" | "pensionFund"> {
  installments: Omit<InvoiceInstallment, "id">[];
  withholding?: Omit<InvoiceWithholding, "taxableAmount" | "amount"> & { taxableAmount?: number };
  pensionFund?: Omit<InvoicePensionFund, "taxableAmount" | "contributionAmount"> & { taxableAmount?: number };
}

/** What a draft comes to, as the services will count it, with the records that it was completed to. */
export function draftFigures(draft: InvoiceDraft) {
  const taxable = sumMoney(draft.lines, invoiceLineTaxable);
  const pensionFund = draft.pensionFund && withContribution(draft.pensionFund, taxable);
  const contribution = pensionFund?.withholdingApplied ? pensionFund.contributionAmount : 0;
  const withholdingBase = roundMoney(taxable + contribution);
  const withholding = draft.withholding && withAmount(draft.withholding, withholdingBase);

  const total = calculateTotals(draft.lines, 0, pensionFund).totale;
  const netDue = Math.max(0, roundMoney(total - (withholding?.amount ?? 0)));
  return {
    taxable,
    vat: calculateTotals(draft.lines).imposta,
    total,
    netDue,
    withholdingBase,
    pensionFund,
    withholding,
  };
}

function withContribution(fund: NonNullable<InvoiceDraft["pensionFund"]>, taxable: number): InvoicePensionFund {
  const { taxableAmount = taxable } = fund;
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
export function checkedInvoiceDraft(draft: InvoiceDraft, origin: Invoice | undefined): InvoiceDraftPayload {
  const problem = firstProblem(draft, origin);
  if (problem) throw new Error(problem);
  const { pensionFund, withholding } = draftFigures(draft);
  return { ...draft, bolloVirtuale: false, bolloAmount: 0, withholding, pensionFund };
}

function firstProblem(draft: InvoiceDraft, origin: Invoice | undefined): string | undefined {
  if (isAdjustmentNote(draft) && !(origin && isCorrectableInvoice(origin))) {
    return "Seleziona una fattura attiva originaria valida prima di creare la nota.";
  }
  if (draft.lines.length === 0) return "Inserisci almeno una riga nel documento.";
  return (
    firstOf(draft.lines, lineProblem) ??
    fundProblem(draft) ??
    withholdingProblem(draft) ??
    firstOf(draft.installments, installmentProblem) ??
    planProblem(draft)
  );
}

function firstOf<Item>(items: Item[], problemOf: (item: Item, place: number) => string | undefined) {
  return items.map((item, index) => problemOf(item, index + 1)).find(Boolean);
}

function lineProblem(line: InvoiceDraft["lines"][number], place: number): string | undefined {
  const { description, quantity, unitPrice, vatRate, vatNature } = line;
  const named = `Riga ${place}:`;
  if (!description) return `${named} inserisci la descrizione.`;
  if (!(quantity > 0)) return `${named} la quantita deve essere maggiore di zero.`;
  if (!(unitPrice >= 0)) return `${named} il prezzo non puo essere negativo.`;
  if (!isPercentage(vatRate)) return `${named} aliquota IVA non valida.`;
  if (vatRate === 0 && !vatNature) return `${named} seleziona la natura IVA per l'aliquota 0%.`;
  return undefined;
}

function isPositiveRate(rate: number): boolean {
  return isPercentage(rate) && rate > 0;
}

function fundProblem({ pensionFund }: InvoiceDraft): string | undefined {
  if (!pensionFund) return undefined;
  const { taxableAmount = 0, rate, vatRate, vatNature } = pensionFund;
  if (!(taxableAmount >= 0)) return "L'imponibile della cassa previdenziale non e valido.";
  if (!isPositiveRate(rate)) return "Inserisci un'aliquota valida per la cassa previdenziale.";
  if (vatRate === 0 && !vatNature) {
    return "Seleziona la natura IVA applicabile alla cassa previdenziale con aliquota 0%.";
  }
  return undefined;
}

function withholdingProblem(draft: InvoiceDraft): string | undefined {
  const { withholding } = draftFigures(draft);
  if (!withholding) return undefined;
  if (!(withholding.taxableAmount > 0)) return "L'imponibile della ritenuta deve essere maggiore di zero.";
  if (!isPositiveRate(withholding.rate)) return "Inserisci un'aliquota valida per la ritenuta.";
  if (!/^[A-Z]{1,2}$/.test(withholding.paymentReason)) {
    return "La causale pagamento della ritenuta deve contenere uno o due caratteri alfabetici.";
  }
  return undefined;
}

function installmentProblem({ dueDate, amount }: InvoiceDraft["installments"][number], place: number) {
  if (!dueDate) return `Rata ${place}: inserisci la scadenza.`;
  if (!(amount > 0)) return `Rata ${place}: inserisci un importo maggiore di zero.`;
  return undefined;
}

function planProblem(draft: InvoiceDraft): string | undefined {
  const planned = sumMoney(draft.installments, ({ amount }) => amount);
  const { netDue } = draftFigures(draft);
  if (agree(planned, netDue)) return undefined;
  return `Il piano rate (${formatEuro(planned)}) deve coincidere con il netto da incassare (${formatEuro(netDue)}).`;
}
