import { randomUUID } from "node:crypto";
import {
  bookedF24Fields,
  cashLedgerAmounts,
  counterpartyOperationalKind,
  isPaidForm,
  onlyMovesMoney,
  usualVatRecoverability,
} from "../../../shared/cash";
import { isFlatRate } from "../../../shared/companies";
import type {
  CashLedgerDocument,
  CashLedgerPayload,
  Commands,
  Company,
  CompanySelection,
  F24Row,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { isValidIsoDate, isValidPeriod } from "../../../shared/dates";
import { exceeds, isAmount, isPercentage, isPositiveAmount, roundMoney } from "../../../shared/money";
import { stands } from "../../../shared/reversal";
import { f24Total, isOfVat, isSameRow, isUnnamed, paysTaxes, unknownTax, writtenRows } from "../../../shared/taxes";
import { filledText } from "../../../shared/text";
import { reading, recordById } from "../../storage/draft";
import { assertMoved, storeMovement } from "../accounting/movements";
import { assertAttachmentSize, sentAttachment } from "../common/attachments";
import { primaryCompanyId, reachedRecord, selectedByCompany } from "../common/company-scope";
import { companyCounterparty } from "../common/counterparties";
import { refreshManagementSeries } from "../management/management";
import { paidRows } from "../vat/overpayment";
import { buildCashLedgerManagementItem, buildCashLedgerMovement } from "./posting";
import { assessCashLedgerRisk, buildFiscalCaseControls } from "./risk";

export function listCashLedgerDocuments(
  data: Snapshot,
  scope: Scope,
  { companyId }: CompanySelection,
): CashLedgerDocument[] {
  return selectedByCompany(data, data.cashLedgerDocuments, scope, companyId);
}

/** Stores a document with what follows from it: its movement and its item of management control. */
export function createCashLedgerDocument(
  draft: Snapshot,
  scope: Scope,
  request: CashLedgerPayload & CompanySelection,
): CashLedgerDocument {
  const payload = withRows(request.deductible === "no" ? { ...request, costDeductibilityPercent: 0 } : request);
  validateCashLedgerPayload(payload);
  const companyId = primaryCompanyId(draft, scope, payload.companyId);
  assertSubject(draft, companyId, payload);
  assertRegime(recordById(reading(draft.companies), companyId), payload);

  const createdAt = new Date().toISOString();
  const document = newDocument(draft, companyId, payload, createdAt);
  if (isPaidForm(document)) document.rows = paidRows(draft, document);
  if (!onlyMovesMoney(document)) {
    const item = buildCashLedgerManagementItem(draft, document);
    draft.costRevenueItems.unshift(item);
    document.managementItemId = item.id;
  }
  // Before the journal changes: figures are quicker to compute from collections that are still whole.
  refreshManagementSeries(draft, companyId);
  if (!onlyMovesMoney(document) || isPaidForm(document)) {
    document.movementId = storeMovement(draft, scope, buildCashLedgerMovement(draft, document, createdAt)).id;
  }
  draft.cashLedgerDocuments.unshift(document);
  return document;
}

/** The amount of an F24 form is the sum of its rows. One that comes without them doesn't say yet what it pays. */
function withRows<Payload extends CashLedgerPayload>(payload: Payload): Payload {
  const { type, rows = [], amount, accountCode } = payload;
  if (type !== "f24") return payload;
  if (rows.length > 0) return { ...payload, amount: f24Total(rows) };
  return { ...payload, rows: [{ tax: unknownTax, period: "", amount, accountCode }] };
}

/** Completes a prepared F24 form. A file that was attached stays until another one takes its place. */
export function completeF24(
  draft: Snapshot,
  scope: Scope,
  { documentId, ...request }: Commands["cash.completeF24"]["payload"],
): CashLedgerDocument {
  const payload = withRows(request);
  const document = reachedRecord(draft.cashLedgerDocuments, scope, documentId, "Documento F24 non trovato.");
  if (document.type !== "f24" || payload.type !== "f24" || !stands(document)) {
    throw new Error("Solo un F24 gia preparato e non stornato si puo completare.");
  }
  validateCashLedgerPayload(payload);
  const { id, companyId, createdAt, movementId } = document;
  assertSubject(draft, companyId, payload);

  const { attachmentName, attachmentMimeType, attachmentSize, attachmentDataUrl } = document;
  const file = payload.attachmentDataUrl
    ? {}
    : {
        attachmentName: filledText(payload.attachmentName) ?? attachmentName,
        attachmentMimeType,
        attachmentSize,
        attachmentDataUrl,
      };
  const completed = { ...newDocument(draft, companyId, payload, createdAt, id), ...file, movementId };
  if (movementId) assertJournalStays(document, completed);
  else if (isPaidForm(completed)) {
    completed.rows = paidRows(draft, completed, true);
    completed.wasPrepared = true;
    const prepared = writtenRows(reading(document));
    if (exceeds(f24Total(prepared), f24Total(completed.rows))) completed.preparedRows = prepared;
    const movement = buildCashLedgerMovement(draft, completed, new Date().toISOString());
    completed.movementId = storeMovement(draft, scope, movement).id;
  }
  return Object.assign(document, completed);
}

/** What the journal says of a payment is corrected there. Rows that name no tax yet may still be given one. */
function assertJournalStays(before: CashLedgerDocument, after: CashLedgerDocument): void {
  const isSame = [...bookedF24Fields, "total"] as const;
  const known = writtenRows(before).filter(({ tax }) => !isUnnamed(tax));
  if (
    isSame.every((field) => (before[field] || "") === (after[field] || "")) &&
    known.every((row) => after.rows?.some((other) => isSameRow(row, other)))
  )
    return;
  throw new Error(
    "Il pagamento di questo F24 e gia in prima nota: importo, date, conto e tributo non si cambiano piu. Per correggerli storna la registrazione.",
  );
}

function newDocument(
  data: Snapshot,
  companyId: string,
  payload: CashLedgerPayload,
  createdAt: string,
  id: string = randomUUID(),
): CashLedgerDocument {
  const { amount, total } = cashLedgerAmounts(payload);
  const f24 = payload.type === "f24";
  return {
    id,
    companyId,
    date: payload.date,
    type: payload.type,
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
    accountCode: (payload.rows?.[0] ?? payload).accountCode.trim(),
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
    professionalControls: buildFiscalCaseControls(payload),
    ...sentAttachment(payload),
    rows: f24 ? payload.rows?.map(plainRow) : undefined,
    vatCredit: (paysTaxes(payload) && roundMoney(payload.vatCredit ?? 0)) || undefined,
    f24DocumentType: f24 ? payload.f24DocumentType : undefined,
    f24Protocol: f24 ? filledText(payload.f24Protocol) : undefined,
    f24PaymentOutcome: f24 ? payload.f24PaymentOutcome : undefined,
    notes: filledText(payload.notes),
    risk: assessCashLedgerRisk({ ...payload, id }, data, companyId),
    createdAt,
  };
}

/** Under the flat rate nobody is charged VAT. */
function assertRegime(company: Company | undefined, { direction, type, vatRate, date }: CashLedgerPayload): void {
  if (direction !== "entrata" || onlyMovesMoney({ type }) || vatRate === 0 || !isFlatRate(company, date)) return;
  throw new Error(
    "In regime forfettario un incasso non ha IVA: usa aliquota 0 e natura N2.2. Se quel giorno valeva un altro regime, correggilo in Dati azienda.",
  );
}

/** The chosen customer or supplier must be one of the company's, and of the kind that it is chosen as. */
function assertSubject(data: Snapshot, companyId: string, { subjectType, subjectId }: CashLedgerPayload): void {
  if (!subjectType || subjectType === "altro") return;
  const subject = companyCounterparty(data, companyId, subjectId);
  if (!subject) throw new Error(`Seleziona un ${subjectType} presente nell'anagrafica aziendale.`);
  const invoices = reading(data.invoices).filter(({ customerId }) => customerId === subject.id);
  const kind = counterpartyOperationalKind(subject.kind, new Set(invoices.map(({ cycle }) => cycle)));
  if (kind !== "entrambi" && kind !== subjectType) {
    throw new Error(`La controparte selezionata non e classificata come ${subjectType}.`);
  }
}

/** Refuses a document at the first rule it breaks. */
function validateCashLedgerPayload(payload: CashLedgerPayload): void {
  const { date, amount, vatRate, vatNature, subjectType, dueDate, paidAt } = payload;
  if (!date) throw new Error("Data documento obbligatoria.");
  if (!isValidIsoDate(date)) throw new Error("Data documento non valida. Usa il formato AAAA-MM-GG.");
  if (!payload.subjectName?.trim()) throw new Error("Fornitore, ente o soggetto obbligatorio.");
  if (!payload.category?.trim()) throw new Error("Categoria obbligatoria.");
  if (!payload.description?.trim()) throw new Error("Descrizione obbligatoria.");
  if (!isPositiveAmount(amount)) throw new Error("Imponibile/importo positivo obbligatorio.");
  if (!isPercentage(vatRate)) throw new Error("Aliquota IVA non valida.");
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
  if (payload.paymentStatus !== "pagato" && !dueDate) throw new Error("Se non e pagato serve una scadenza.");
  if (dueDate && !isValidIsoDate(dueDate)) throw new Error("Scadenza non valida. Usa il formato AAAA-MM-GG.");
  if (dueDate && dueDate < date) throw new Error("La scadenza non puo precedere la data del documento.");
  if (paidAt && !isValidIsoDate(paidAt)) throw new Error("Data pagamento non valida. Usa il formato AAAA-MM-GG.");
  if (paidAt && paidAt < date) throw new Error("La data di pagamento non puo precedere la data del documento.");
  if (paidAt) assertMoved(paidAt);
  else if (payload.paymentStatus === "pagato" || payload.type === "estratto_conto") assertMoved(date);
  if (payload.type === "f24") validateF24(payload);
  assertAttachmentSize(payload);
}

function validateF24(payload: CashLedgerPayload): void {
  const { rows = [], vatCredit = 0, amount, f24PaymentOutcome } = payload;
  if (isPaidForm(payload) && f24PaymentOutcome === "negativo") {
    throw new Error(
      "Con esito negativo l'F24 non risulta pagato: indicalo come non pagato. Se il pagamento e gia in prima nota, storna prima la registrazione.",
    );
  }
  for (const { tax, period, amount: paid, surcharge = 0, accountCode } of rows) {
    if (typeof tax !== "string" || typeof period !== "string" || !tax) {
      throw new Error("Indica il tributo di ogni riga dell'F24.");
    }
    if (isOfVat({ tax }) && !isValidPeriod(period)) {
      throw new Error("Periodo IVA non valido. Usa il formato AAAA-MM.");
    }
    if (!isPositiveAmount(paid)) throw new Error("Ogni riga dell'F24 vuole un importo positivo.");
    if (!isAmount(surcharge) || surcharge > paid) {
      throw new Error("Sanzioni e interessi non possono superare l'importo della loro riga.");
    }
    if (!accountCode?.trim()) throw new Error("Indica il conto di ogni riga dell'F24.");
  }
  if (!isAmount(vatCredit) || vatCredit > amount) {
    throw new Error("Il credito IVA compensato non puo superare l'importo dell'F24.");
  }
}

function plainRow({ tax, period, amount, surcharge = 0, accountCode }: F24Row): F24Row {
  const cost = roundMoney(surcharge);
  return {
    tax,
    period,
    amount: roundMoney(amount),
    ...(cost > 0 && { surcharge: cost }),
    accountCode: accountCode.trim(),
  };
}

function assertPercentage(label: string, percentage: number | undefined): void {
  if (percentage === undefined || isPercentage(percentage)) return;
  throw new Error(`La percentuale di ${label} deve essere compresa tra 0 e 100.`);
}
