import { randomUUID } from "node:crypto";
import { accounts } from "../../../shared/accounts";
import type {
  AccountingMovement,
  CashLedgerDocument,
  ManagementItem,
  MovementLine,
  Snapshot,
} from "../../../shared/contracts";
import { automaticMovement, creditLine, debitLine } from "../accounting/movements";
import { cashLedgerAmounts, estimatedWithholding } from "./amounts";

/**
 * The movement of a cash-ledger document; `storeMovement` puts it into the journal. Whoever confirms a payment passes
 * the document as already paid, or its bank account would not move.
 */
export function buildCashLedgerMovement(
  data: Snapshot,
  document: CashLedgerDocument,
  createdAt: string,
): AccountingMovement {
  const { id, companyId, date, type, subjectName, description } = document;
  const lines = document.direction === "entrata" ? takingLines(document) : expenseLines(document);
  return automaticMovement(
    data,
    {
      companyId,
      cashDocumentId: id,
      date,
      cause: `PRIMA_NOTA_CASSA_${type.toUpperCase()}`,
      description: `${type} - ${subjectName} - ${description}`,
      origin: type === "f24" ? "f24" : "spesa",
      lines: lines.filter(({ debit, credit }) => debit > 0 || credit > 0),
    },
    createdAt,
  );
}

/** VAT that the buyer accounts for himself is due and recovered at once: the supplier gets the amount alone. */
function expenseLines(document: CashLedgerDocument): MovementLine[] {
  const { accountCode, description, costCenterCode, projectCode, subjectName } = document;
  const { amount, vat, total } = cashLedgerAmounts(document);
  const paid = document.paymentStatus === "pagato";
  const reverseVat = document.reverseCharge || document.foreignDocument;
  const withheld = document.withholding ? estimatedWithholding(amount) : 0;
  return [
    debitLine({
      accountCode: document.asset && !accountCode.startsWith("1") ? accounts.assets : accountCode,
      description,
      amount,
      costCenterCode,
      projectCode,
    }),
    debitLine({
      accountCode: accounts.inputVat,
      description: reverseVat ? "IVA a credito reverse/estero" : "IVA a credito da prima nota cassa",
      amount: vat,
    }),
    creditLine({
      accountCode: accounts.outputVat,
      description: "IVA a debito reverse/estero",
      amount: reverseVat ? vat : 0,
    }),
    creditLine({
      accountCode: accounts.withheldFromSuppliers,
      description: "Ritenuta da versare",
      amount: withheld,
    }),
    creditLine({
      accountCode: paid ? accounts.bank : accounts.suppliers,
      description: paid ? "Pagamento da banca/cassa" : `Debito verso ${subjectName}`,
      amount: (reverseVat ? amount : total) - withheld,
    }),
  ];
}

/** Under split payment the customer pays the VAT to the tax office himself. */
function takingLines(document: CashLedgerDocument): MovementLine[] {
  const { accountCode, description, costCenterCode, projectCode, subjectName, splitPayment } = document;
  const { amount, vat, total } = cashLedgerAmounts(document);
  const paid = document.paymentStatus === "pagato";
  const withheld = document.withholding ? estimatedWithholding(amount) : 0;
  return [
    debitLine({
      accountCode: paid ? accounts.bank : accounts.customers,
      description: paid ? "Incasso banca/cassa" : `Credito verso ${subjectName}`,
      amount: (splitPayment ? amount : total) - withheld,
    }),
    debitLine({ accountCode: accounts.withheldByCustomers, description: "Ritenuta subita", amount: withheld }),
    debitLine({
      accountCode: accounts.splitPaymentVat,
      description: "IVA split payment non incassata",
      amount: splitPayment ? vat : 0,
    }),
    creditLine({ accountCode, description, amount, costCenterCode, projectCode }),
    creditLine({
      accountCode: accounts.outputVat,
      description: splitPayment ? "IVA a debito split payment" : "IVA a debito da prima nota cassa",
      amount: vat,
    }),
  ];
}

/** What a document adds to management control; not stored yet. */
export function buildCashLedgerManagementItem(document: CashLedgerDocument): ManagementItem {
  const { companyId, date, category, amount, costCenterCode, projectCode, accountCode } = document;
  return {
    id: randomUUID(),
    companyId,
    date,
    type: document.direction === "entrata" ? "ricavo" : "costo",
    category,
    description: `${document.type} - ${document.description}`,
    amount,
    costCenterCode,
    projectCode,
    accountCode,
  };
}
