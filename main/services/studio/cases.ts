import { canPostInvoiceAccounting } from "../../../shared/amounts";
import { canManageKanbanWorkflow, canSeeStudioPrivate, workProfile } from "../../../shared/authorization";
import { cashDocumentTypeLabel, isUnpaidForm } from "../../../shared/cash";
import type {
  CashLedgerDocument,
  Company,
  CompanySelection,
  F24OperationalItem,
  FiscalDeadline,
  Invoice,
  ProfessionalCase,
  RiskLevel,
  Scope,
  Snapshot,
  WorkProfile,
} from "../../../shared/contracts";
import { dateOrLast, todayUtc } from "../../../shared/dates";
import { formatDate } from "../../../shared/format";
import { hasOpenExchange, invoiceTitle, isOwnDocument, isToSend, lastDayToSend } from "../../../shared/invoices";
import { ascending, ifAny } from "../../../shared/lists";
import { sumMoney } from "../../../shared/money";
import { endOfDeadline, isBacklog, isUrgent, nextSteps, priorityWeight } from "../../../shared/studio";
import { counted } from "../../../shared/text";
import { isFollowed } from "../../../shared/vat";
import { assessedDocuments } from "../cash/risk";
import { companyItem, reachedCompanyIds } from "../common/company-scope";
import { companyFigures, joined } from "../common/figures";
import { activeUserIds } from "../common/holders";
import { cashDocumentToJudge, invoiceToJudge } from "../common/judged-documents";
import { orderedJoin } from "../common/ordered-join";
import { isJudged, type Judged } from "../common/resolutions";
import { deadlineCollections, openDeadlines } from "./deadlines";
import { companyF24Items } from "./f24";
import { type Work, workCollections } from "./work-items";
import { companyGivenWork, companyWorkToJudge } from "./work-queue";

// What a professional has to judge: risky documents, open deadlines, urgent work.

export const caseCollections = [...new Set([...deadlineCollections, ...workCollections])] as [
  (typeof deadlineCollections)[number] | (typeof workCollections)[number],
];

type Sources = Pick<Snapshot, (typeof caseCollections)[number]>;
type Case = Omit<ProfessionalCase, "companyId" | "companyName">;

/** The cases of one company that no professional has closed. */
export const companyCases = companyFigures(
  caseCollections,
  (data, companyId, profile: WorkProfile, seesPrivate: boolean): ProfessionalCase[] => {
    const payments = new Map(companyF24Items(data, companyId).map((item) => [item.fiscalDeadlineId, item]));
    const deadlines = nextSteps(openDeadlines(data, companyId)).map((deadline) =>
      deadlineCase(deadline, payments.get(deadline.id)),
    );
    const judged = casesToJudge(data, companyId, profile, seesPrivate);
    const open = judged.flatMap(({ work, shown }) => (isJudged(data, work) ? [] : shown));
    const cases = [
      ...open,
      ...deadlines.filter((one) => !isLongPast(one)),
      ...backlogCase(companyId, deadlines.filter(isLongPast)),
    ];
    return withoutRepeats(cases).map((one) => ({ ...companyItem(data, companyId), ...one }));
  },
);

/** A case with what there is to see of it, by which a word about it holds. */
interface CaseToJudge {
  work: Judged;
  shown: Case;
}

/** All but deadlines, which are closed as such; also what was judged already. */
export const casesToJudge = companyFigures(
  caseCollections,
  (data, companyId, profile: WorkProfile, seesPrivate: boolean): CaseToJudge[] => {
    const company = data.companies[0];
    if (!company) return [];
    return [
      ...invoiceCases(data, company),
      ...cashCases(data, company),
      ...companyWorkToJudge(data, companyId, profile, seesPrivate).flatMap(workCase),
    ];
  },
);

const sourceOrder: Record<ProfessionalCase["source"], number> = { invoice: 0, cash: 1, deadline: 2, work: 3 };

/**
 * What is critical comes first: what can still be done in time before what is late, each by its day. What has no day
 * waits for those that have.
 */
const mostUrgentFirst = ascending<ProfessionalCase>(
  ({ priority }) => -priorityWeight(priority),
  ({ dueDate, isLate }) => (dueDate ? Number(isLate ?? false) : 2),
  ({ dueDate }) => dateOrLast(dueDate),
  ({ source }) => sourceOrder[source],
);

const inOrder = joined(orderedJoin(mostUrgentFirst));

export function listProfessionalCases(
  data: Snapshot,
  scope: Scope,
  { companyId }: CompanySelection,
): ProfessionalCase[] {
  const [profile, seesPrivate] = [workProfile(scope), canSeeStudioPrivate(scope)];
  const companyIds = reachedCompanyIds(data, scope, companyId);
  const active = canManageKanbanWorkflow(scope) ? activeUserIds(data.users) : undefined;
  return inOrder([
    ...companyIds.map((id) => companyCases(data, id, profile, seesPrivate)),
    ...companyIds.map((id) => givenCases(data, id, profile, seesPrivate, scope.id, active)),
  ]);
}

/** What the user himself was given is his to do, however much it matters to others. */
const givenCases = companyFigures(
  ["companies", "kanbanCards"],
  (data, companyId, profile: WorkProfile, seesPrivate: boolean, userId: string, active?: string): ProfessionalCase[] =>
    companyGivenWork(data, companyId, profile, seesPrivate, userId, active).map((item) => ({
      companyId,
      companyName: item.companyName,
      ...caseOfWork(item),
    })),
);

type Gravity = Pick<Case, "riskLevel" | "priority" | "isLate">;

function gravity(level: RiskLevel): Gravity {
  return level === "rosso" ? { riskLevel: "rosso", priority: "critical" } : { riskLevel: "giallo", priority: "high" };
}

/** On its last day work comes first, whatever it is. It is a fault once that day has passed. */
function gravityOn(dueDate: string | undefined, level: RiskLevel = "giallo"): Gravity {
  const today = todayUtc();
  if (dueDate === today) return { ...gravity(level), priority: "critical" };
  return dueDate && dueDate < today ? { ...gravity("rosso"), isLate: true } : gravity(level);
}

/** Whether a client is not in order: what is grave in itself, what is late, and what has no time of its own. */
export function isFault({ riskLevel, dueDate }: ProfessionalCase): boolean {
  return riskLevel === "rosso" || !dueDate;
}

// Invoices

/**
 * What is wrong with the company as a whole is told once, as work, and not again with each invoice; nor is how many wait
 * to be posted. What somebody else has seen to is a case only if the exchange system still waits for it.
 */
function invoiceCases(data: Pick<Snapshot, "customers" | "invoices">, company: Company): CaseToJudge[] {
  return data.invoices.flatMap((invoice) => {
    const { risk, ...work } = invoiceToJudge(data, invoice);
    const { level, reasons } = risk;
    if (level === "verde" || !(isFollowed(company, invoice) || hasOpenExchange(invoice))) return [];
    return { work, shown: { ...invoiceCase(invoice, level, reasons[0]!), endsBy: work.endsBy } };
  });
}

function invoiceCase(invoice: Invoice, level: RiskLevel, reason: string): Case {
  const { id, type, cycle, sdiState, totale } = invoice;
  const dueDate = isToSend(invoice) ? lastDayToSend(invoice) : undefined;
  return {
    id: `invoice:${id}`,
    source: "invoice",
    title: invoiceTitle(invoice),
    documentLabel: `${type} - ${sdiState}`,
    amount: totale,
    ...gravityOn(dueDate, level),
    reason,
    impact: cycle === "attiva" ? "Ricavi, IVA vendite e invio SDI" : "Costi, IVA acquisti e controllo deducibilita",
    dueDate,
    actionView: "invoices",
    entityId: id,
    cycle,
    actionRequired: nextStepOf(invoice, level),
  };
}

function nextStepOf(invoice: Invoice, level: RiskLevel): Case["actionRequired"] {
  if (isOwnDocument(invoice) && invoice.sdiState === "non_inviata") return "invio";
  if (canPostInvoiceAccounting(invoice)) return "registrazione";
  return level === "rosso" ? "validazione" : "controllo";
}

// Receipts, F24 forms and bank statements

/** An F24 form that is made for a deadline is told with it; one whose taxes are paid by now isn't work. */
function cashCases(data: Sources, company: Company): CaseToJudge[] {
  const told = new Set(
    companyF24Items(data, company.id).flatMap(({ fiscalDeadlineId, isNeedless, cashDocumentId }) =>
      fiscalDeadlineId || isNeedless ? (cashDocumentId ?? []) : [],
    ),
  );
  const isOurs = ({ type, date }: CashLedgerDocument) => type === "f24" || isFollowed(company, { issueDate: date });
  return assessedDocuments(data, company.id)
    .filter((document) => document.risk.level !== "verde" && !told.has(document.id) && isOurs(document))
    .map((document) => {
      const work = cashDocumentToJudge(document);
      return { work, shown: { ...cashCase(document), endsBy: work.endsBy } };
    });
}

function cashCase(document: CashLedgerDocument): Case {
  const { id, type, subjectName, category, direction, total, risk, professionalControls } = document;
  const control = professionalControls?.[0];
  const impact =
    direction === "uscita"
      ? "Costi, IVA credito, deducibilita e riconciliazione"
      : "Incassi, ricavi e quadratura banca";
  const dueDate = isUnpaidForm(document) ? document.dueDate : undefined;
  return {
    id: `cash:${id}`,
    source: "cash",
    title: `${cashDocumentTypeLabel(type)} - ${subjectName}`,
    documentLabel: category || "prima nota cassa",
    amount: total,
    ...gravityOn(dueDate, risk.level),
    reason: control?.title ?? risk.reasons[0] ?? risk.message,
    impact: control?.accountingHint ?? impact,
    dueDate,
    actionView: "cash",
    entityId: id,
    actionRequired: document.attachmentDataUrl ? "validazione" : "integrazione",
  };
}

// Deadlines and work

/** Once the form is there with which it is paid, that says what comes next, and how much it is. */
function deadlineCase(deadline: FiscalDeadline, payment?: F24OperationalItem): Case {
  const { id, type = "manuale", title, amount, status, detail, dueDate, period, actionView } = deadline;
  const form = payment?.cashDocumentId ? payment : undefined;
  return {
    id: `deadline:${id}`,
    source: "deadline",
    title,
    documentLabel: type.toUpperCase(),
    amount: amount ?? form?.amount,
    ...gravityOn(dueDate),
    reason: form?.detail ?? detail,
    impact: "Adempimento fiscale e rischio scadenza",
    dueDate,
    period,
    actionView,
    actionRequired: status === "da_versare" ? "validazione" : "controllo",
    endsBy: endOfDeadline(deadline),
  };
}

function isLongPast({ source, dueDate }: Case): boolean {
  return source === "deadline" && dueDate !== undefined && isBacklog({ dueDate });
}

/** Months after its day nobody can say from here whether it was done: what is said of each of them answers that. */
function backlogCase(companyId: string, deadlines: Case[]): Case[] {
  const amount = sumMoney(deadlines, (deadline) => deadline.amount ?? 0);
  return ifAny(deadlines, (count, { dueDate = "" }) => ({
    id: `work:backlog-${companyId}`,
    source: "work",
    title: counted(count, "scadenza arretrata", "scadenze arretrate"),
    documentLabel: `dal ${formatDate(dueDate)}`,
    amount: amount > 0 ? amount : undefined,
    ...gravity(amount > 0 ? "rosso" : "giallo"),
    reason: "Confermale se sono state adempiute, oppure indica da quando lo Studio segue il cliente.",
    impact: deadlines.map(({ title, dueDate: day = "" }) => `${title} (${formatDate(day)})`).join(", "),
    actionView: "studio",
    entityId: companyId,
    actionRequired: "controllo",
    endsBy: "deed",
  }));
}

/** Work that counts records says nothing new where each of them is a case. */
function workCase(item: Work): CaseToJudge[] {
  if (item.isListed || !isUrgent(item)) return [];
  const { id, facts = { matters: [] }, since } = item;
  return [{ work: { id: `work:${id}`, facts, since }, shown: caseOfWork(item) }];
}

function caseOfWork({ id, role, area, priority, title, detail, impact, ...item }: Work): Case {
  const { dueDate, actionView, entityId, documentRequestId, cardId } = item;
  return {
    id: `work:${id}`,
    source: "work",
    title,
    documentLabel: area,
    ...gravityOn(dueDate, priority === "critical" ? "rosso" : "giallo"),
    reason: detail,
    impact,
    dueDate,
    actionView,
    entityId,
    documentRequestId,
    cardId,
    actionRequired: role === "cliente" ? "integrazione" : "controllo",
  };
}

/** Several pieces of work may concern one record: those that say the same are told once. */
function withoutRepeats(cases: Case[]): Case[] {
  const told = new Set<string>();
  return cases.filter(({ id, source, entityId = id, title }) => {
    const key = JSON.stringify([source, entityId, source === "work" && title]);
    return !told.has(key) && told.add(key);
  });
}
