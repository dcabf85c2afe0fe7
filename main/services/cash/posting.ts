import { randomUUID } from "node:crypto";
import { accounts, isSupplierAccount, isVatAccount } from "../../../shared/accounts";
import {
  cashLedgerAmounts,
  cashLedgerVat,
  cashPartyAmount,
  dayOfPayment,
  estimatedWithholding,
  isF24,
  isSelfCharged,
} from "../../../shared/cash";
import { isFlatRate, withCompanyDefaults } from "../../../shared/companies";
import type {
  AccountingMovement,
  CashLedgerDocument,
  Company,
  F24Form,
  ManagementItem,
  MovementLine,
  Snapshot,
} from "../../../shared/contracts";
import { isAssetAccount } from "../../../shared/fixed-assets";
import { roundMoney } from "../../../shared/money";
import { f24Surcharge, paysTaxes, writtenRows } from "../../../shared/taxes";
import { reading, recordById } from "../../storage/draft";
import { automaticMovement, creditLine, debitLine } from "../accounting/movements";

/**
 * The movement of a cash-ledger document; `storeMovement` puts it into the journal. Whoever confirms a payment passes
 * the document as already paid, or its bank account would not move.
 */
export function buildCashLedgerMovement(
  data: Snapshot,
  document: CashLedgerDocument,
  createdAt: string,
): AccountingMovement {
  const { id, companyId, type, subjectName, description } = document;
  // A form may have been made long before the money moves.
  const date = type === "f24" ? dayOfPayment(document) : document.date;
  const company = companyOf(data, document);
  const flatRate = isFlatRate(company, date);
  const ofVoucher = document.direction === "entrata" ? takingLines : expenseLines;
  const lines = isF24(document) ? f24Lines(document, company) : ofVoucher(document, company, flatRate);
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

function companyOf(data: Snapshot, { companyId }: CashLedgerDocument) {
  return withCompanyDefaults(recordById(reading(data.companies), companyId) ?? {});
}

/** The account of what was bought or sold. */
function ownAccount({ direction, asset, accountCode }: CashLedgerDocument): string {
  return direction === "uscita" && asset && !accountCode.startsWith("1") ? accounts.assets : accountCode;
}

/** What a document costs or brings in: VAT that is not recovered is part of the cost. */
function ownAmount(document: CashLedgerDocument, flatRate: boolean): number {
  const { amount } = cashLedgerAmounts(document);
  const { charged, owed, recovered } = cashLedgerVat(document, flatRate);
  return roundMoney(document.direction === "entrata" ? amount + charged - owed : amount + charged + owed - recovered);
}

type OwnAccounts = Pick<Company, "defaultVatAccount" | "defaultCustomerAccount" | "defaultSupplierAccount">;

/** Each tax settles its debt; penalty and interest are a cost. What the State gives back goes the other way. */
function f24Lines(form: F24Form, own: OwnAccounts): MovementLine[] {
  const { description, vatCredit = 0, total, costCenterCode, projectCode } = form;
  const rows = writtenRows(form);
  const isPayment = paysTaxes(form);
  const taxLine = isPayment ? debitLine : creditLine;
  const taxes = [
    ...rows.map(({ accountCode, amount, surcharge = 0 }) =>
      taxLine({ accountCode, description, amount: roundMoney(amount - surcharge), costCenterCode, projectCode }),
    ),
    taxLine({
      accountCode: accounts.nonDeductibleCosts,
      description: "Sanzioni e interessi",
      amount: f24Surcharge(rows),
      costCenterCode,
      projectCode,
    }),
  ];
  if (!isPayment) {
    return [debitLine({ accountCode: accounts.bank, description: "Incasso banca/cassa", amount: total }), ...taxes];
  }
  return [
    ...taxes,
    creditLine({ accountCode: own.defaultVatAccount, description: "Credito IVA compensato", amount: vatCredit }),
    creditLine({
      accountCode: accounts.bank,
      description: "Pagamento da banca/cassa",
      amount: roundMoney(total - vatCredit),
    }),
  ];
}

function expenseLines(document: CashLedgerDocument, own: OwnAccounts, flatRate: boolean): MovementLine[] {
  const { description, costCenterCode, projectCode, subjectName } = document;
  const { amount } = cashLedgerAmounts(document);
  const { owed, recovered } = cashLedgerVat(document, flatRate);
  const paid = document.paymentStatus === "pagato";
  const withheld = document.withholding ? estimatedWithholding(amount) : 0;
  return [
    debitLine({
      accountCode: ownAccount(document),
      description,
      amount: ownAmount(document, flatRate),
      costCenterCode,
      projectCode,
    }),
    debitLine({
      accountCode: accounts.inputVat,
      description: isSelfCharged(document) ? "IVA a credito reverse/estero" : "IVA a credito da prima nota cassa",
      amount: recovered,
    }),
    creditLine({
      accountCode: flatRate ? accounts.vatToLiquidate : own.defaultVatAccount,
      description: "IVA a debito reverse/estero",
      amount: owed,
    }),
    creditLine({ accountCode: accounts.withheldFromSuppliers, description: "Ritenuta da versare", amount: withheld }),
    creditLine({
      accountCode: paid ? accounts.bank : own.defaultSupplierAccount,
      description: paid ? "Pagamento da banca/cassa" : `Debito verso ${subjectName}`,
      amount: cashPartyAmount(document),
      customerId: paid ? undefined : document.subjectId,
    }),
  ];
}

/** The VAT of split payment is shown on both sides: the company neither collects nor owes it. */
function takingLines(document: CashLedgerDocument, own: OwnAccounts, flatRate: boolean): MovementLine[] {
  const { accountCode, description, costCenterCode, projectCode, subjectName } = document;
  const { amount, vat } = cashLedgerAmounts(document);
  const { owed } = cashLedgerVat(document, flatRate);
  const splitVat = document.splitPayment && !flatRate ? vat : 0;
  const paid = document.paymentStatus === "pagato";
  const withheld = document.withholding ? estimatedWithholding(amount) : 0;
  return [
    debitLine({
      accountCode: paid ? accounts.bank : own.defaultCustomerAccount,
      description: paid ? "Incasso banca/cassa" : `Credito verso ${subjectName}`,
      amount: cashPartyAmount(document),
      customerId: paid ? undefined : document.subjectId,
    }),
    debitLine({ accountCode: accounts.withheldByCustomers, description: "Ritenuta subita", amount: withheld }),
    debitLine({
      accountCode: accounts.splitPaymentVat,
      description: "IVA split payment non incassata",
      amount: splitVat,
    }),
    creditLine({ accountCode, description, amount: ownAmount(document, flatRate), costCenterCode, projectCode }),
    creditLine({
      accountCode: own.defaultVatAccount,
      description: splitVat ? "IVA a debito split payment" : "IVA a debito da prima nota cassa",
      amount: splitVat + owed,
    }),
  ];
}

/**
 * What a document adds to management control, with the same amount as in the journal; not stored yet. A fixed asset is
 * bought, but no cost; a loan, or what a customer owed before, is nothing that was bought or sold.
 */
export function buildCashLedgerManagementItem(
  data: Snapshot,
  document: CashLedgerDocument,
): ManagementItem | undefined {
  const account = ownAccount(document);
  const isAsset = isAssetAccount(account);
  if (!isAsset && onlyMovesBalance(data, document)) return undefined;
  const { companyId, date, category, costCenterCode, projectCode, accountCode } = document;
  return {
    id: randomUUID(),
    companyId,
    date,
    type: document.direction === "entrata" ? "ricavo" : "costo",
    category,
    description: `${document.type} - ${document.description}`,
    amount: isAsset ? 0 : ownAmount(document, isFlatRate(companyOf(data, document), date)),
    costCenterCode,
    projectCode,
    accountCode,
  };
}

/**
 * Wages and contributions are a cost where they are paid: nothing else tells management control of them. What is owed to
 * a supplier was a cost when he delivered, and VAT never is.
 */
function onlyMovesBalance(data: Snapshot, document: CashLedgerDocument): boolean {
  const { accountCode, direction } = document;
  const nature = reading(data.accounts).find(({ code }) => code === accountCode)?.nature;
  if (nature === "costo" || nature === "ricavo") return false;
  if (nature !== "passivo" || direction === "entrata") return true;
  const { defaultSupplierAccount, defaultVatAccount } = companyOf(data, document);
  const isOwn = accountCode === defaultSupplierAccount || accountCode === defaultVatAccount;
  return isOwn || isSupplierAccount(accountCode) || isVatAccount(accountCode);
}
