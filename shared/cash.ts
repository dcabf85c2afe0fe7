import type { CashLedgerDocument, CashLedgerPayload, CounterpartyKind, InvoiceCycle } from "./contracts";
import { differs, roundMoney } from "./money";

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

/** The amounts of a cash-ledger document, each in whole cents. */
export function cashLedgerAmounts({ amount: typed, vatRate }: Pick<CashLedgerPayload, "amount" | "vatRate">) {
  const amount = roundMoney(typed);
  const vat = roundMoney((amount * vatRate) / 100);
  return { amount, vat, total: roundMoney(amount + vat) };
}

/** An F24 form of the month in which something falls due, of its amount where that is known. */
export function paysWhatIsDue(
  { total, date, dueDate }: Pick<CashLedgerDocument, "total" | "date" | "dueDate">,
  due: { dueDate: string; amount?: number },
): boolean {
  const month = due.dueDate.slice(0, 7);
  const fits = due.amount === undefined || !differs(total, due.amount);
  return fits && (date.startsWith(month) || Boolean(dueDate?.startsWith(month)));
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
