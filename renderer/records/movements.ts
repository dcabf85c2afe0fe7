import { isInvoiceSettlementMovement, sidesOf } from "../../shared/amounts";
import type { AccountingMovement, CashLedgerDocument, LedgerAccount } from "../../shared/contracts";
import { descending } from "../../shared/lists";
import { differs, roundMoney, sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { recordById } from "./records";
import { appState } from "./state";

/** The order of movements and cash documents: within a day, what was entered last comes first. */
export const newestFirst = descending<AccountingMovement | CashLedgerDocument>(
  ({ date }) => date,
  ({ createdAt }) => createdAt,
);

export function movementTotals(movements: AccountingMovement[]) {
  const { debit, credit } = sidesOf(movements.flatMap(({ lines }) => lines));
  return { debit, credit, difference: roundMoney(debit - credit) };
}

export function isMovementBalanced(movement: AccountingMovement): boolean {
  const { debit, credit } = movementTotals([movement]);
  return !differs(debit, credit);
}

/** The first document that was entered with each movement. */
export const cashDocumentOfMovement = remembered(
  (documents: CashLedgerDocument[]) =>
    new Map(documents.toReversed().map((document) => [document.movementId, document])),
);

const cashCause = /prima_nota|cassa|f24|banca|incasso|pagamento/i;

/** What a journal movement comes from. */
export function classifyMovementOrigin(movement: AccountingMovement): "invoices" | "cash" | "manual" {
  // One that takes another back stands beside it, whatever is chosen to be seen.
  const { id, invoiceId, cause } = recordById(appState.movements, movement.reverses) ?? movement;
  if (isInvoiceSettlementMovement({ cause })) return "cash";
  if (invoiceId || /fattura/i.test(cause)) return "invoices";
  const ofCash = cashDocumentOfMovement(appState.cashDocuments).has(id) || cashCause.test(cause);
  return ofCash ? "cash" : "manual";
}

export function cashDocumentTotals(documents: CashLedgerDocument[]) {
  const income = documents.filter(({ direction }) => direction === "entrata");
  const total = (document: CashLedgerDocument) => document.total;
  const gross = sumMoney(documents, total);
  const incoming = sumMoney(income, total);
  const outgoing = roundMoney(gross - incoming);
  const vat = sumMoney(documents, ({ amount, vatRate }) => (amount * vatRate) / 100);
  return { in: incoming, out: outgoing, vat, net: roundMoney(incoming - outgoing), gross };
}

function isBankOrCash({ code, description }: LedgerAccount): boolean {
  return /^1[01]0\./.test(code) || /banca|cassa|conto corrente|paypal|carta/i.test(description);
}

/** The accounts that money can come from or go to. */
export function financialAccounts(): LedgerAccount[] {
  const assets = appState.accounts.filter(({ nature }) => nature === "attivo");
  const financial = assets.filter(isBankOrCash);
  return financial.length > 0 ? financial : assets;
}
