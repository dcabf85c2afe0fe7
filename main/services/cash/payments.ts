/*
 * Records a payment or collection against a cash-ledger document that is still open, in full or by
 * instalments. The checks come first, then the movement between the financial account and the
 * party's account is stored, and at the end the document notes the payment. The movement of the
 * document itself isn't replaced: partyLine reads it again for every later instalment to find the
 * account on which the debt stands.
 */
import { accounts } from "../../../shared/accounts";
import { openCashAmount } from "../../../shared/cash";
import type { CashLedgerDocument, Commands, Scope, Snapshot } from "../../../shared/contracts";
import { isValidIsoDate } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { exceeds, isPositiveAmount, roundMoney } from "../../../shared/money";
import { reading, recordById } from "../../storage/draft";
import { assertMoved, automaticMovement, creditLine, debitLine, storeMovement } from "../accounting/movements";
import { assertFinancialAccount } from "../accounting/payments";
import { reachedRecord } from "../common/company-scope";

/** Pays or collects a receipt that was entered as unpaid, whole or in part. */
export function payCashDocument(
  draft: Snapshot,
  scope: Scope,
  { documentId, date, amount: typed, accountCode = accounts.bank, note }: Commands["cash.payDocument"]["payload"],
): CashLedgerDocument {
  const document = reachedRecord(draft.cashLedgerDocuments, scope, documentId, "Documento non trovato.");
  // What is open is taken before anything changes; the limit, the error text and the new status
  // all rest on this figure.
  const open = openCashAmount(reading(document));
  if (open <= 0) throw new Error("Il documento risulta gia pagato.");
  if (!isValidIsoDate(date)) throw new Error("Data pagamento non valida. Usa il formato AAAA-MM-GG.");
  if (date < document.date) throw new Error("La data di pagamento non puo precedere la data del documento.");
  assertMoved(date);
  if (!isPositiveAmount(typed)) throw new Error("Inserisci un importo maggiore di zero.");
  const amount = roundMoney(typed);
  if (exceeds(amount, open)) throw new Error(`L'importo supera quanto resta da pagare (${formatEuro(open)}).`);
  assertFinancialAccount(draft, accountCode);

  const { companyId, direction, subjectName } = document;
  const isTaking = direction === "entrata";
  const description = [`${isTaking ? "Incasso" : "Pagamento"} ${document.type} - ${subjectName}`, note?.trim()]
    .filter(Boolean)
    .join(" - ");
  const bank = { accountCode, description, amount };
  // Both lines carry the same rounded amount, so the movement balances. A collection debits the
  // financial account and credits the customer; a payment debits the supplier and credits the
  // financial account.
  const party = { ...partyLine(draft, document), description, amount };
  const movement = automaticMovement(
    draft,
    {
      companyId,
      cashDocumentId: documentId,
      date,
      cause: isTaking ? "PRIMA_NOTA_CASSA_INCASSO" : "PRIMA_NOTA_CASSA_PAGAMENTO",
      description,
      origin: "banca",
      lines: isTaking ? [debitLine(bank), creditLine(party)] : [debitLine(party), creditLine(bank)],
    },
    new Date().toISOString(),
  );
  const { id: movementId } = storeMovement(draft, scope, movement);
  document.payments = [...(reading(document.payments) ?? []), { movementId, date, amount }];
  // With 100 open, paying 60 gives "parziale" and paying 100 gives "pagato". The payment date is
  // overwritten each time, so it shows the payment entered last.
  document.paymentStatus = exceeds(open, amount) ? "parziale" : "pagato";
  document.paidAt = date;
  return document;
}

/** The account on which the document is owed: its posting has it first of what comes in, and last of what goes out. */
function partyLine(data: Snapshot, { movementId, direction }: CashLedgerDocument) {
  const { lines = [] } = reading(recordById(data.movements, movementId)) ?? {};
  // This depends on the order of lines in posting.ts: takingLines starts with the customer and
  // expenseLines ends with the supplier. Moving those lines would settle the payment on a wrong
  // account.
  const line = direction === "entrata" ? lines[0] : lines.at(-1);
  if (!line) throw new Error("Il documento non risulta in prima nota: registralo di nuovo.");
  return { accountCode: line.accountCode, customerId: line.customerId };
}
