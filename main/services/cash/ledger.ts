/*
 * Lists the cash book with current risk verdicts and enters new documents. A request goes by its
 * type either to createF24 or to createVoucher, which validates it, builds the record, adds an
 * item of management control where one is due and leaves the rest to enterDocument. The item is
 * linked from the voucher by its id.
 */
import { isF24, onlyMovesMoney } from "../../../shared/cash";
import { isFlatRate } from "../../../shared/companies";
import type {
  CashLedgerDocument,
  CashLedgerPayload,
  Company,
  CompanySelection,
  Scope,
  Snapshot,
  Voucher,
  VoucherPayload,
} from "../../../shared/contracts";
import { reading, recordById } from "../../storage/draft";
import { recordsById, remembered } from "../../storage/remember";
import { assertAttachmentSize } from "../common/attachments";
import { primaryCompanyId, selectedByCompany } from "../common/company-scope";
import { assertSubject, assertValid, commonFields, enterDocument } from "./entry";
import { createF24 } from "./f24";
import { buildCashLedgerManagementItem } from "./posting";
import { judgedDocuments } from "./risk";

export function listCashLedgerDocuments(
  data: Snapshot,
  scope: Scope,
  { companyId }: CompanySelection,
): CashLedgerDocument[] {
  // Verdicts are worked out per company, so the selection is first reduced to its distinct company
  // ids. The judged copies then replace the selected documents by id, in the order of the
  // selection.
  const documents = selectedByCompany(data, data.cashLedgerDocuments, scope, companyId);
  const companyIds = new Set(documents.map((document) => document.companyId));
  return withVerdicts(documents, ...[...companyIds].map((id) => judgedDocuments(data, id)));
}

/** Those that were taken back keep the verdict that they had. */
const withVerdicts = remembered((documents: CashLedgerDocument[], ...judged: CashLedgerDocument[][]) => {
  const known = recordsById(judged.flat());
  return documents.map((document) => known.get(document.id) ?? document);
});

/** Stores a document with what follows from it: its movement and its item of management control. */
export function createCashLedgerDocument(
  draft: Snapshot,
  scope: Scope,
  request: CashLedgerPayload & CompanySelection,
): CashLedgerDocument {
  // A cost that isn't deductible gets 0 whatever percentage was sent, say 40. This precedes the
  // choice by type, so it holds for F24 forms too.
  const payload = request.deductible === "no" ? { ...request, costDeductibilityPercent: 0 } : request;
  return isF24(payload) ? createF24(draft, scope, payload) : createVoucher(draft, scope, payload);
}

/** A receipt, a bank statement or another document. A statement is no cost and no revenue, and has no movement. */
function createVoucher(draft: Snapshot, scope: Scope, payload: VoucherPayload & CompanySelection): Voucher {
  assertValid(payload);
  assertAttachmentSize(payload);
  const companyId = primaryCompanyId(draft, scope, payload.companyId);
  assertSubject(draft, companyId, payload);
  assertRegime(recordById(reading(draft.companies), companyId), payload);

  const { type } = payload;
  const voucher: Voucher = { ...commonFields(draft, companyId, payload, new Date().toISOString()), type };
  const isPosted = !onlyMovesMoney(voucher);
  // No item doesn't mean no movement: a loan, for instance, is posted but yields undefined here.
  // The item is stored before enterDocument, which refreshes the management series from a draft
  // that already holds it.
  const item = isPosted && buildCashLedgerManagementItem(draft, voucher);
  if (item) {
    draft.costRevenueItems.unshift(item);
    voucher.managementItemId = item.id;
  }
  return enterDocument(draft, scope, voucher, isPosted);
}

/** Under the flat rate nobody is charged VAT. */
function assertRegime(company: Company | undefined, { direction, type, vatRate, date }: VoucherPayload): void {
  // The regime is looked up for the document's date, not for today, so older documents are judged
  // by what applied then.
  if (direction !== "entrata" || onlyMovesMoney({ type }) || vatRate === 0 || !isFlatRate(company, date)) return;
  throw new Error(
    "In regime forfettario un incasso non ha IVA: usa aliquota 0 e natura N2.2. Se quel giorno valeva un altro regime, correggilo in Dati azienda.",
  );
}
