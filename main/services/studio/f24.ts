import type {
  CashLedgerDocument,
  F24OperationalItem,
  F24WorkflowStatus,
  FiscalDeadline,
  FiscalDeadlineType,
  Snapshot,
} from "../../../shared/contracts";
import { todayUtc } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { ascending } from "../../../shared/lists";
import { differs } from "../../../shared/money";
import { isFiscalDeadlineClosedStatus, isMarkedDone, noteMarker } from "../../../shared/studio";
import { hasAttachment } from "../common/attachments";
import { companyItem } from "../common/company-scope";
import { companyFigures, listOverCompanies } from "../common/figures";
import { activeStudioWorkflow } from "../common/workflows";
import { deadlinesPaidBy } from "../vat/f24-forms";
import { companyDeadlines, deadlineCollections, f24ItemId } from "./deadlines";

const urgency: Record<F24WorkflowStatus, number> = {
  bloccato: 0,
  da_preparare: 1,
  preparato: 2,
  allegato: 3,
  pagato: 4,
  confermato: 5,
};

const inOrderOfUrgency = ascending<F24OperationalItem>(
  ({ status }) => urgency[status],
  ({ dueDate }) => dueDate,
);

/** The tax payments of one company: those that its deadlines ask for, and F24 documents that no deadline explains. */
export const companyF24Items = companyFigures(deadlineCollections, (data, companyId): F24OperationalItem[] => {
  const [company] = data.companies;
  if (!company) return [];
  const documents = data.cashLedgerDocuments.filter(({ type }) => type === "f24");
  // A late payment is no payment of what falls due in its own month.
  const late = new Set(data.ravvedimentoCalculations.map(({ linkedF24DocumentId }) => linkedF24DocumentId));
  const inTime = documents.filter(({ id }) => !late.has(id));
  const asked = companyDeadlines(data, companyId).filter(asksForPayment);
  const paidWith = new Map(
    inTime
      .toReversed()
      .flatMap((document) => deadlinesPaidBy(document, company, asked).map(({ id }) => [id, document])),
  );
  const explained = new Set(paidWith.values());
  const proven = new Set(
    data.studioWorkflowRecords
      .filter(({ kind, status }) => kind === "f24_confirmation" && status === "attivo")
      .flatMap(({ relatedEntityIds }) => relatedEntityIds),
  );
  const items = [
    ...asked.map((deadline) => deadlineItem(deadline, paidWith.get(deadline.id))),
    ...documents
      .filter((document) => !explained.has(document))
      .map((document) => documentItem(document, proven.has(document.id))),
  ];
  return items
    .map((item) => ({
      ...companyItem(data, companyId),
      ...item,
      status: isF24Confirmed(data, item.id) ? "confermato" : item.status,
    }))
    .sort(inOrderOfUrgency);
});

export const computeF24OperationalItems = listOverCompanies(companyF24Items, inOrderOfUrgency);

function isF24Confirmed(data: Pick<Snapshot, "professionalNotes" | "studioWorkflowRecords">, itemId: string): boolean {
  return (
    activeStudioWorkflow(data, "f24_confirmation", itemId) !== undefined ||
    isMarkedDone(data.professionalNotes, noteMarker("f24-confirmed", itemId))
  );
}

type Item = Omit<F24OperationalItem, "companyId" | "companyName">;

/** What is paid with an F24. The VAT has a deadline for its payment beside that of its settlement. */
const isTaxPayment: Record<FiscalDeadlineType, boolean> = {
  f24: true,
  ritenute: true,
  inps: true,
  inail: true,
  contributi: true,
  irpef: true,
  ires: true,
  irap: true,
  tributi_locali: true,
  acconti_saldi: true,
  iva: false,
  registri: false,
  lipe: false,
  iva_annuale: false,
  cu: false,
  770: false,
  redditi: false,
  bilancio: false,
  documenti: false,
  manuale: false,
};

export function asksForPayment({ type, applicability, status }: FiscalDeadline): boolean {
  return isTaxPayment[type] && applicability !== "non_applicabile" && status !== "annullata";
}

function deadlineItem(deadline: FiscalDeadline, document: CashLedgerDocument | undefined): Item {
  const { id, title, period, dueDate, amount, earlierCredit } = deadline;
  return {
    id: f24ItemId(id),
    title,
    period,
    dueDate,
    amount: amount ?? document?.total ?? 0,
    earlierCredit,
    status: deadlineStatus(deadline, document),
    detail: deadlineDetail(deadline, document),
    fiscalDeadlineId: id,
    cashDocumentId: document?.id,
    attachmentName: document?.attachmentName,
    paidAt: document?.paidAt,
  };
}

function deadlineStatus({ status, dueDate }: FiscalDeadline, document?: CashLedgerDocument): F24WorkflowStatus {
  if (isFiscalDeadlineClosedStatus(status)) return "confermato";
  if (status === "pagata" || status === "quietanza_caricata") return "pagato";
  if (status === "preparata" || status === "in_attesa_f24") return "preparato";
  if (document) return f24StatusFromCashDocument(document);
  return dueDate < todayUtc() ? "bloccato" : "da_preparare";
}

function deadlineDetail(deadline: FiscalDeadline, document?: CashLedgerDocument): string {
  const { detail, applicability, amount, missingData = [] } = deadline;
  if (document) {
    const hasChanged = amount !== undefined && differs(amount, document.total);
    const remark = hasChanged ? `Il modello registrato e di ${formatEuro(document.total)}: verifica l'importo. ` : "";
    return f24OperationalDetail(`${remark}${detail}`, document);
  }
  if (applicability !== "da_verificare") return detail;
  const remedy = missingData.length > 0 ? ": completa il profilo fiscale aziendale" : "";
  return `${detail} Applicabilita da verificare${remedy}.`;
}

/** A payment stays confirmed when the deadline that it was confirmed for has left the list. */
function documentItem(document: CashLedgerDocument, isConfirmed: boolean): Item {
  const { id, description, category, date, dueDate, total, risk, attachmentName, paidAt } = document;
  return {
    id: `f24-cash-${id}`,
    title: description || `F24 ${category}`,
    period: date.slice(0, 7),
    dueDate: dueDate || date,
    amount: total,
    status: isConfirmed ? "confermato" : f24StatusFromCashDocument(document),
    detail: f24OperationalDetail(risk.message, document),
    cashDocumentId: id,
    attachmentName,
    paidAt,
  };
}

/** Only a receipt of debit or of a zero balance proves that an F24 is paid. */
export function isReceipt({ f24DocumentType }: CashLedgerDocument): boolean {
  return f24DocumentType === "quietanza_addebito" || f24DocumentType === "quietanza_saldo_zero";
}

function f24StatusFromCashDocument(document: CashLedgerDocument): F24WorkflowStatus {
  const { paymentStatus, paidAt, movementId, risk } = document;
  if (paymentStatus === "pagato" && paidAt && missingEvidence(document) === undefined) return "pagato";
  if (hasAttachment(document)) return "allegato";
  if (movementId) return "preparato";
  return risk.level === "rosso" ? "bloccato" : "da_preparare";
}

/** What a document still lacks to prove its payment. */
function missingEvidence(document: CashLedgerDocument): string | undefined {
  if (!hasAttachment(document)) return "Manca il file del modello o della quietanza.";
  if (!document.f24DocumentType) return "Classifica l'allegato come modello, ricevuta di controllo o quietanza.";
  if (!isReceipt(document)) return "Il documento non prova il pagamento: serve la quietanza.";
  if (!document.f24Protocol?.trim()) return "Manca il protocollo della quietanza.";
  if (document.f24PaymentOutcome !== "positivo") return "L'esito del pagamento non risulta positivo.";
  return undefined;
}

function f24OperationalDetail(detail: string, document: CashLedgerDocument): string {
  const missing = missingEvidence(document);
  return `${detail} ${missing ?? "Quietanza completa: pronta per la conferma del professionista."}`;
}
