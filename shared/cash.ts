import type { CashLedgerDocument, CashLedgerPayload, CounterpartyKind, F24Payload, InvoiceCycle } from "./contracts";
import { roundMoney, sumMoney } from "./money";
import { stands } from "./reversal";

// What both processes say about cash documents.

export function cashDocumentTypeLabel(type: string): string {
  const labels: Record<string, string> = {
    f24: "F24",
    estratto_conto: "Estratto conto",
    scontrino: "Scontrino",
    ricevuta: "Ricevuta",
    pagamento: "Pagamento",
    incasso: "Incasso",
  };
  return labels[type] ?? "Documento";
}

/** F24 forms and bank statements are no cost and no revenue, and bear no VAT. */
export function onlyMovesMoney({ type }: Pick<CashLedgerPayload, "type">): boolean {
  return type === "f24" || type === "estratto_conto";
}

/**
 * Only an invoice gives VAT back, or a purchase whose VAT the buyer owes himself, whatever paper came with it. Whoever
 * knows better of a receipt says so.
 */
export function usualVatRecoverability(document: Pick<CashLedgerPayload, "type"> & Partial<VatDocument>): number {
  const isReceipt = document.type === "scontrino" || document.type === "ricevuta";
  return isReceipt && !isSelfCharged(document) ? 0 : 100;
}

/** What the journal holds of an F24 form once it is paid. */
export const bookedF24Fields = [
  "date",
  "direction",
  "amount",
  "vatCredit",
  "paymentStatus",
  "paidAt",
] as const satisfies (keyof F24Payload)[];

/** Whether a document, or what is sent for one, is an F24 form. */
export function isF24<Document extends CashLedgerPayload>(
  document: Document,
): document is Extract<Document, { type: "f24" }> {
  return document.type === "f24";
}

type Payment = Pick<CashLedgerPayload, "type" | "paymentStatus">;

/** An F24 form whose tax is paid. */
export function isPaidForm({ type, paymentStatus }: Payment): boolean {
  return type === "f24" && paymentStatus === "pagato";
}

/** An F24 form that was prepared and waits for its payment. */
export function isUnpaidForm({ type, paymentStatus }: Payment): boolean {
  return type === "f24" && paymentStatus !== "pagato";
}

/** Whether it proves that an F24 is paid: only a receipt of debit or of a zero balance does. */
export function isF24Receipt(documentType: string | undefined): boolean {
  return documentType === "quietanza_addebito" || documentType === "quietanza_saldo_zero";
}

/** Whether a document should have been paid before a day. */
export function isPaymentLate(
  { paymentStatus, dueDate }: Pick<CashLedgerPayload, "paymentStatus" | "dueDate">,
  today: string,
): boolean {
  return paymentStatus !== "pagato" && Boolean(dueDate) && dueDate! < today;
}

/** The day on which a document was paid, or is to be. */
export function dayOfPayment({ paidAt, date }: Pick<CashLedgerPayload, "paidAt" | "date">): string {
  return paidAt || date;
}

/** The amounts of a cash-ledger document, each in whole cents. */
export function cashLedgerAmounts({ amount: typed, vatRate }: Pick<CashLedgerPayload, "amount" | "vatRate">) {
  const amount = roundMoney(typed);
  const vat = roundMoney((amount * vatRate) / 100);
  return { amount, vat, total: roundMoney(amount + vat) };
}

export const largestAttachment = 5 * 1024 * 1024;

/** What a counterparty is by its record and by the cycles of the invoices exchanged with it. */
export function counterpartyOperationalKind(
  configured: CounterpartyKind | undefined,
  cycles: ReadonlySet<InvoiceCycle> = new Set(),
): CounterpartyKind {
  const is = (kind: CounterpartyKind, cycle: InvoiceCycle) =>
    configured === kind || configured === "entrambi" || cycles.has(cycle);
  if (!is("fornitore", "passiva")) return "cliente";
  return is("cliente", "attiva") ? "entrambi" : "fornitore";
}

type VatDocument = Pick<
  CashLedgerPayload,
  "amount" | "vatRate" | "direction" | "reverseCharge" | "foreignDocument" | "splitPayment" | "vatRecoverabilityPercent"
>;

interface VatShares {
  /** Collected from the customer, or paid to the supplier. */
  charged: number;
  /** What the tax office is to get. */
  owed: number;
  /** What it gives back. */
  recovered: number;
}

/**
 * What becomes of the VAT of a document, for the journal and the registers alike. Under split payment the customer pays
 * it to the tax office; by reverse charge and on foreign documents the buyer owes it himself. The flat rate knows no VAT:
 * what was charged belongs to the price.
 */
export function cashLedgerVat(document: VatDocument, flatRate: boolean): VatShares {
  const { vat } = cashLedgerAmounts(document);
  if (document.direction === "entrata") {
    const charged = document.splitPayment ? 0 : vat;
    return { charged, owed: flatRate ? 0 : charged, recovered: 0 };
  }
  const selfCharged = isSelfCharged(document);
  const { vatRecoverabilityPercent = 100 } = document;
  return {
    charged: selfCharged ? 0 : vat,
    owed: selfCharged ? vat : 0,
    recovered: flatRate ? 0 : roundMoney((vat * vatRecoverabilityPercent) / 100),
  };
}

/** A purchase whose supplier charges no VAT. */
export function isSelfCharged({ direction, reverseCharge, foreignDocument }: Partial<VatDocument>): boolean {
  return direction !== "entrata" && Boolean(reverseCharge || foreignDocument);
}

/** What a document flagged for it is taken to have withheld; the real rate is for the professional to check. */
export function estimatedWithholding(amount: number): number {
  return roundMoney(amount * 0.2);
}

/** What the other party pays or gets: without the VAT that it is not charged, nor what is withheld from it. */
export function cashPartyAmount(document: VatDocument & Pick<CashLedgerPayload, "withholding">): number {
  const { amount } = cashLedgerAmounts(document);
  const withheld = document.withholding ? estimatedWithholding(amount) : 0;
  return roundMoney(amount + cashLedgerVat(document, false).charged - withheld);
}

/** What is still to be paid or collected of a receipt, as the journal has it. F24 forms and bank statements have ways of their own. */
export function openCashAmount(document: CashLedgerDocument): number {
  const isOpen = document.movementId !== undefined && document.paymentStatus !== "pagato" && stands(document);
  if (!isOpen || onlyMovesMoney(document)) return 0;
  return Math.max(0, roundMoney(cashPartyAmount(document) - sumMoney(document.payments ?? [], ({ amount }) => amount)));
}
