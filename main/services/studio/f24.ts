import { isPaidForm } from "../../../shared/cash";
import type {
  CashLedgerDocument,
  Company,
  F24OperationalItem,
  F24WorkflowStatus,
  FiscalDeadline,
  FiscalDeadlineType,
  PaidTax,
  RavvedimentoTaxType,
  Snapshot,
} from "../../../shared/contracts";
import { daysBetween, todayUtc } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { ascending } from "../../../shared/lists";
import { differs, roundMoney } from "../../../shared/money";
import { isFiscalDeadlineClosedStatus, isMarkedDone, noteMarker } from "../../../shared/studio";
import { taxNamedBy, vatPeriodMonths } from "../../../shared/vat";
import { hasAttachment } from "../common/attachments";
import { companyItem } from "../common/company-scope";
import { companyFigures, listOverCompanies } from "../common/figures";
import { activeStudioWorkflow } from "../common/workflows";
import { debtAccount } from "../vat/f24-forms";
import { companyDeadlines, deadlineCollections, f24ItemId, isVatPayment, taxOf } from "./deadlines";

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
  const asked = companyDeadlines(data, companyId).filter(asksForPayment);
  const formOf = formsByDeadline(company, documents, asked);
  const explained = new Set(formOf.values());
  const proven = new Set(
    data.studioWorkflowRecords
      .filter(({ kind, status }) => kind === "f24_confirmation" && status === "attivo")
      .flatMap(({ relatedEntityIds }) => relatedEntityIds),
  );
  const items = [
    ...asked.map((deadline) => {
      const item = deadlineItem(deadline, formOf.get(deadline.id));
      // What was confirmed of VAT is paid and taken off: this is the rest.
      return !isVatPayment(deadline) && isF24Confirmed(data, item.id) ? confirmed(item) : item;
    }),
    ...documents
      .filter((document) => !explained.has(document))
      .map((document) => documentItem(document, [...explained]))
      .map((item) => (proven.has(item.cashDocumentId!) || isF24Confirmed(data, item.id) ? confirmed(item) : item)),
  ];
  return items.map((item) => ({ ...companyItem(data, companyId), ...item })).sort(inOrderOfUrgency);
});

function confirmed(item: Item): Item {
  return { ...item, status: "confermato" };
}

/** The form with which each deadline is paid: of several the one that is still to be paid. */
function formsByDeadline(
  company: Company,
  forms: CashLedgerDocument[],
  deadlines: FiscalDeadline[],
): Map<string, CashLedgerDocument> {
  const found = new Map<string, CashLedgerDocument>();
  for (const form of forms) {
    const named = taxNamedBy(form);
    const ofForm = named ? deadlines.filter((one) => isFor(named, one, company)) : fitting(form, company, deadlines);
    for (const deadline of ofForm) {
      const other = found.get(deadline.id);
      // The account of VAT has taken off what is paid: only what is prepared is left.
      if (isPaidForm(form) && (other || isVatPayment(deadline))) continue;
      if (!other || isPaidForm(other)) found.set(deadline.id, form);
    }
  }
  return found;
}

function isFor({ tax, period }: PaidTax, deadline: FiscalDeadline, company: Company): boolean {
  const asked = taxOf(deadline);
  if (tax !== asked.tax) return false;
  return tax === "iva" ? vatPeriodMonths(company, asked.period).includes(period) : period === asked.period;
}

/**
 * What a form of an older archive was made for: the deadline whose title and day it bears, or the debt on whose account
 * it is booked, next to its day; else the one deadline of its very amount.
 */
function fitting(form: CashLedgerDocument, company: Company, deadlines: FiscalDeadline[]): FiscalDeadline[] {
  const made = deadlines.filter(({ title, dueDate }) => title === form.description && dueDate === form.dueDate);
  if (made.length > 0) return made;
  const day = form.dueDate || form.paidAt || form.date;
  const booked = deadlines.filter(
    ({ type, dueDate, amount }) =>
      amount === undefined &&
      dueDate.slice(0, 7) === day.slice(0, 7) &&
      debtAccount(company, paidTaxes[type]!, dueDate) === form.accountCode,
  );
  const distance = ({ dueDate }: FiscalDeadline) => Math.abs(daysBetween(day, dueDate));
  const nearest = Math.min(...booked.map(distance));
  if (booked.length > 0) return booked.filter((deadline) => distance(deadline) === nearest);
  const ofAmount = deadlines.filter(({ amount }) => amount !== undefined && !differs(amount, form.total));
  return ofAmount.length === 1 ? ofAmount : [];
}

export const computeF24OperationalItems = listOverCompanies(companyF24Items, inOrderOfUrgency);

function isF24Confirmed(data: Pick<Snapshot, "professionalNotes" | "studioWorkflowRecords">, itemId: string): boolean {
  return (
    activeStudioWorkflow(data, "f24_confirmation", itemId) !== undefined ||
    isMarkedDone(data.professionalNotes, noteMarker("f24-confirmed", itemId))
  );
}

type Item = Omit<F24OperationalItem, "companyId" | "companyName">;

/** What is paid with an F24, and as what. The VAT has a deadline for its payment beside that of its settlement. */
export const paidTaxes: Partial<Record<FiscalDeadlineType, RavvedimentoTaxType>> = {
  f24: "iva_periodica",
  ritenute: "ritenute",
  inps: "inps",
  inail: "altro",
  contributi: "inps",
  irpef: "imposte_dirette",
  ires: "imposte_dirette",
  irap: "irap",
  tributi_locali: "altro",
  acconti_saldi: "imposte_dirette",
};

export function asksForPayment({ type, applicability, status }: FiscalDeadline): boolean {
  return type in paidTaxes && applicability !== "non_applicabile" && status !== "annullata";
}

function deadlineItem(deadline: FiscalDeadline, document: CashLedgerDocument | undefined): Item {
  const { id, title, period, dueDate, amount } = deadline;
  return {
    id: f24ItemId(id),
    title,
    period,
    dueDate,
    amount: amount ?? document?.total ?? 0,
    pays: taxOf(deadline),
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
    // Penalty and interest of a late payment come on top of what is owed.
    const { total, surcharge = 0 } = document;
    const hasChanged = amount !== undefined && (amount > total || amount < roundMoney(total - surcharge));
    const remark = hasChanged ? `Il modello registrato e di ${formatEuro(total)}: verifica l'importo. ` : "";
    return f24OperationalDetail(`${remark}${detail}`, document);
  }
  if (applicability !== "da_verificare") return detail;
  const remedy = missingData.length > 0 ? ": completa il profilo fiscale aziendale" : "";
  return `${detail} Applicabilita da verificare${remedy}.`;
}

function documentItem(document: CashLedgerDocument, others: CashLedgerDocument[]): Item {
  const { id, description, category, date, dueDate, total, risk, attachmentName, paidAt } = document;
  const remark = others.some((other) => awaitSameTax(document, other))
    ? "Per lo stesso tributo e pronto un altro F24: storna quello che non versi. "
    : "";
  return {
    id: `f24-cash-${id}`,
    title: description || `F24 ${category}`,
    period: date.slice(0, 7),
    dueDate: dueDate || date,
    amount: total,
    status: f24StatusFromCashDocument(document),
    detail: f24OperationalDetail(`${remark}${risk.message}`, document),
    cashDocumentId: id,
    attachmentName,
    paidAt,
  };
}

/** Two forms that are still to be paid, for one tax: who pays both has paid it twice. */
function awaitSameTax(one: CashLedgerDocument, other: CashLedgerDocument): boolean {
  const [tax, same] = [taxNamedBy(one), taxNamedBy(other)];
  return !isPaidForm(one) && !isPaidForm(other) && tax?.tax === same?.tax && tax?.period === same?.period && !!tax;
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
