/*
 * Checks a cash-ledger document, builds the fields that vouchers and F24 forms have in common, and
 * enters a new document into the draft. Callers run assertValid and assertSubject first, let
 * commonFields turn the payload into a record, add the fields of their own type and hand the
 * result to enterDocument. That order matters: commonFields trims texts that assertValid has found
 * to be filled in, and enterDocument checks none of the document's fields itself. The draft is
 * changed in place, so the cash book and the journal get their entries in one go.
 */
import {
  cashLedgerAmounts,
  counterpartyOperationalKind,
  onlyMovesMoney,
  usualVatRecoverability,
} from "../../../shared/cash";
import { isFlatRate } from "../../../shared/companies";
import type { CashLedgerDocument, CashLedgerPayload, Scope, Snapshot } from "../../../shared/contracts";
import { isValidIsoDate } from "../../../shared/dates";
import { isPercentage, isPositiveAmount } from "../../../shared/money";
import { filledText } from "../../../shared/text";
import { reading, recordById } from "../../storage/draft";
import { assertMoved, storeMovement } from "../accounting/movements";
import { sentAttachment } from "../common/attachments";
import { companyCounterparty } from "../common/counterparties";
import { contentId } from "../common/numbers";
import { refreshManagementSeries } from "../management/management";
import { buildCashLedgerMovement } from "./posting";
import { assessCashLedgerRisk, buildFiscalCaseControls } from "./risk";

// What entering a document has in common, whatever its type.

/** Refuses a document at the first rule it breaks. */
export function assertValid(payload: CashLedgerPayload): void {
  // Later rules lean on earlier ones: the date comparisons further down work on plain text and
  // count on the format checks that come before them.
  const { date, amount, vatRate, vatNature, subjectType, dueDate, paidAt } = payload;
  if (!date) throw new Error("Data documento obbligatoria.");
  if (!isValidIsoDate(date)) throw new Error("Data documento non valida. Usa il formato AAAA-MM-GG.");
  if (!payload.subjectName?.trim()) throw new Error("Fornitore, ente o soggetto obbligatorio.");
  if (!payload.category?.trim()) throw new Error("Categoria obbligatoria.");
  if (!payload.description?.trim()) throw new Error("Descrizione obbligatoria.");
  if (!isPositiveAmount(amount)) throw new Error("Imponibile/importo positivo obbligatorio.");
  if (!isPercentage(vatRate)) throw new Error("Aliquota IVA non valida.");
  // Rate and nature must agree: a rate of 0 needs a nature, and a positive rate must have none. A
  // document at 22 with a nature fails at the second check, while one at 0 without a nature passes
  // if onlyMovesMoney holds for it.
  if (vatRate === 0 && !vatNature && !onlyMovesMoney(payload)) {
    throw new Error("Con IVA 0 indica la natura IVA, salvo F24 o riga estratto conto.");
  }
  if (vatRate > 0 && vatNature) throw new Error("La natura IVA va indicata solo con aliquota 0.");
  if (!payload.accountCode?.trim()) throw new Error("Conto contabile obbligatorio.");
  if (subjectType && subjectType !== "altro" && !payload.subjectId) {
    throw new Error("Seleziona il soggetto dall'anagrafica filtrata.");
  }
  assertPercentage("deducibilita del costo", payload.costDeductibilityPercent);
  assertPercentage("detraibilita IVA", payload.vatRecoverabilityPercent);
  // Everything but "pagato" needs a due date, so a document that is paid in part needs one too.
  if (payload.paymentStatus !== "pagato" && !dueDate) throw new Error("Se non e pagato serve una scadenza.");
  if (dueDate && !isValidIsoDate(dueDate)) throw new Error("Scadenza non valida. Usa il formato AAAA-MM-GG.");
  // Text comparison gives calendar order here, since year, month and day have a fixed width:
  // "2024-03-09" comes before "2024-03-10". The same day is allowed.
  if (dueDate && dueDate < date) throw new Error("La scadenza non puo precedere la data del documento.");
  if (paidAt && !isValidIsoDate(paidAt)) throw new Error("Data pagamento non valida. Usa il formato AAAA-MM-GG.");
  if (paidAt && paidAt < date) throw new Error("La data di pagamento non puo precedere la data del documento.");
  // The day to check is the payment date where there is one, otherwise the document's own date if
  // it is paid or a bank statement. An unpaid document without a payment date skips this check.
  if (paidAt) assertMoved(paidAt);
  else if (payload.paymentStatus === "pagato" || payload.type === "estratto_conto") assertMoved(date);
}

function assertPercentage(label: string, percentage: number | undefined): void {
  // Leaving the percentage out is allowed, and 0 is a value of its own, not a missing one.
  if (percentage === undefined || isPercentage(percentage)) return;
  throw new Error(`La percentuale di ${label} deve essere compresa tra 0 e 100.`);
}

/** The chosen customer or supplier must be one of the company's, and of the kind that it is chosen as. */
export function assertSubject(data: Snapshot, companyId: string, { subjectType, subjectId }: CashLedgerPayload): void {
  if (!subjectType || subjectType === "altro") return;
  const subject = companyCounterparty(data, companyId, subjectId);
  if (!subject) throw new Error(`Seleziona un ${subjectType} presente nell'anagrafica aziendale.`);
  // The kind on record doesn't decide alone: the cycles of the invoices that exist for this
  // counterparty count as well. A result of "entrambi" fits either role; any other must equal the
  // chosen subjectType.
  const invoices = reading(data.invoices).filter(({ customerId }) => customerId === subject.id);
  const kind = counterpartyOperationalKind(subject.kind, new Set(invoices.map(({ cycle }) => cycle)));
  if (kind !== "entrambi" && kind !== subjectType) {
    throw new Error(`La controparte selezionata non e classificata come ${subjectType}.`);
  }
}

/** What is stored of a document, whatever its type. */
export function commonFields(
  data: Snapshot,
  companyId: string,
  payload: CashLedgerPayload,
  createdAt: string,
  known?: string,
) {
  const { amount, total } = cashLedgerAmounts(payload);
  // A form that is being completed passes its known id, so links to it still hold. For a new
  // document the id is derived from company, date and computed total, with the existing documents
  // at hand.
  const id = known ?? contentId(data.cashLedgerDocuments, "cash-document", companyId, payload.date, total);
  // Empty texts become undefined through `||` and are stored as absent. The VAT recoverability
  // uses `??` instead, because a chosen 0 must not give way to the usual percentage.
  return {
    id,
    companyId,
    date: payload.date,
    direction: payload.direction,
    subjectType: payload.subjectType,
    subjectId: payload.subjectType === "altro" ? undefined : payload.subjectId || undefined,
    subjectName: payload.subjectName.trim(),
    category: payload.category.trim(),
    description: payload.description.trim(),
    amount,
    vatRate: payload.vatRate,
    vatNature: payload.vatNature || undefined,
    total,
    paymentStatus: payload.paymentStatus,
    dueDate: payload.dueDate || undefined,
    paidAt: payload.paidAt || undefined,
    accountCode: payload.accountCode.trim(),
    costCenterCode: payload.costCenterCode || undefined,
    projectCode: payload.projectCode || undefined,
    deductible: payload.deductible,
    costDeductibilityPercent: payload.costDeductibilityPercent,
    vatRecoverabilityPercent: payload.vatRecoverabilityPercent ?? usualVatRecoverability(payload),
    deductibilityRuleId: payload.deductibilityRuleId || undefined,
    deductibilityReason: filledText(payload.deductibilityReason),
    businessSector: filledText(payload.businessSector),
    professionalNote: filledText(payload.professionalNote),
    professionalOverride: Boolean(payload.professionalOverride),
    reverseCharge: Boolean(payload.reverseCharge),
    splitPayment: Boolean(payload.splitPayment),
    withholding: Boolean(payload.withholding),
    asset: Boolean(payload.asset),
    foreignDocument: Boolean(payload.foreignDocument),
    professionalControls: buildFiscalCaseControls(
      payload,
      isFlatRate(recordById(reading(data.companies), companyId), payload.date),
    ),
    ...sentAttachment(payload),
    notes: filledText(payload.notes),
    risk: assessCashLedgerRisk({ ...payload, id }, data, companyId),
    createdAt,
  };
}

/** Puts a document into the cash book, and its movement into the journal where it has one. */
export function enterDocument<Document extends CashLedgerDocument>(
  draft: Snapshot,
  scope: Scope,
  document: Document,
  isPosted: boolean,
): Document {
  // Before the journal changes: figures are quicker to compute from collections that are still whole.
  refreshManagementSeries(draft, document.companyId);
  // The link goes both ways: the movement carries the document's id as cashDocumentId, and the
  // document gets the id of the stored movement. A document that isn't posted keeps movementId
  // unset, and payCashDocument can't find a party account for it.
  if (isPosted) {
    const movement = buildCashLedgerMovement(draft, document, document.createdAt);
    document.movementId = storeMovement(draft, scope, movement).id;
  }
  // New documents go to the front of the list.
  draft.cashLedgerDocuments.unshift(document);
  return document;
}
