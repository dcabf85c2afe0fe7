import { canPostInvoiceAccounting, isOwed } from "../../../shared/amounts";
import { canSeeStudioPrivate, workProfile } from "../../../shared/authorization";
import { cashDocumentTypeLabel } from "../../../shared/cash";
import type {
  CashLedgerDocument,
  CompanySelection,
  FiscalDeadline,
  Invoice,
  ProfessionalCase,
  ProfessionalNote,
  RiskLevel,
  Scope,
  Snapshot,
  WorkItem,
  WorkProfile,
} from "../../../shared/contracts";
import { daysBetween, todayUtc } from "../../../shared/dates";
import { invoiceChecks } from "../../../shared/invoice-risk";
import { invoiceTitle, isRejected } from "../../../shared/invoices";
import { descending } from "../../../shared/lists";
import { assessRisk } from "../../../shared/risk";
import { isPressing } from "../../../shared/studio";
import { recordsById } from "../../storage/remember";
import { listOpenInstallments } from "../accounting/settlement";
import { reachedCompanyIds } from "../common/company-scope";
import { companyFigures, joined } from "../common/figures";
import { orderedJoin } from "../common/ordered-join";
import { asksForPayment } from "../vat/fiscal-calendar";
import { deadlineCollections, openDeadlines } from "./deadlines";
import { workCollections } from "./work-items";
import { companyWork } from "./work-queue";

// What a professional has to judge: risky documents, open deadlines, urgent work.

export const caseCollections = [...new Set([...deadlineCollections, ...workCollections, "studioSettlements"])] as [
  (typeof deadlineCollections)[number] | (typeof workCollections)[number] | "studioSettlements",
];

type Case = Omit<ProfessionalCase, "companyId" | "companyName">;

/** The cases of one company that no professional has closed. */
export const companyCases = companyFigures(
  caseCollections,
  (data, companyId, profile: WorkProfile, seesPrivate: boolean): ProfessionalCase[] => {
    const company = data.companies[0];
    if (!company) return [];
    const cases = [
      ...invoiceCases(data),
      ...data.cashLedgerDocuments.flatMap(cashCase),
      ...openDeadlines(data, companyId).map(deadlineCase),
      ...companyWork(data, companyId, profile, seesPrivate).flatMap(workCase),
    ];
    const isClosed = closedBy(data.professionalNotes);
    return withoutRepeats(cases.filter((one) => !isClosed(one))).map((one) => ({
      companyId,
      companyName: company.ragioneSociale,
      ...one,
    }));
  },
);

const sourceOrder: Record<ProfessionalCase["source"], number> = { invoice: 3, cash: 2, deadline: 1, work: 0 };

const mostUrgentFirst = descending<ProfessionalCase>(
  (one) => Number(isTaxToPay(one)),
  urgency,
  ({ source }) => sourceOrder[source],
);

/** A tax that is late or falls due now: it costs a penalty, whatever else waits. */
function isTaxToPay(one: ProfessionalCase): boolean {
  return one.isPayment === true && one.dueDate !== undefined && isPressing(one);
}

/** From the due day on a case grows more urgent with each day. */
function urgency({ riskLevel, priority, dueDate }: ProfessionalCase): number {
  const nearness = dueDate ? Math.max(0, 20 - daysBetween(todayUtc(), dueDate)) : 0;
  return (riskLevel === "rosso" ? 100 : 50) + (priority === "critical" ? 30 : 20) + nearness;
}

const inOrder = joined(orderedJoin(mostUrgentFirst));

export function listProfessionalCases(
  data: Snapshot,
  scope: Scope,
  { companyId }: CompanySelection,
): ProfessionalCase[] {
  const [profile, seesPrivate] = [workProfile(scope), canSeeStudioPrivate(scope)];
  return inOrder(reachedCompanyIds(data, scope, companyId).map((id) => companyCases(data, id, profile, seesPrivate)));
}

function gravity(level: RiskLevel): Pick<Case, "riskLevel" | "priority"> {
  return level === "rosso" ? { riskLevel: "rosso", priority: "critical" } : { riskLevel: "giallo", priority: "high" };
}

// Invoices

/** What is wrong with the company as a whole is told once, as work, and not again with each invoice. */
function invoiceCases(data: Pick<Snapshot, (typeof caseCollections)[number]>): Case[] {
  const { customers, invoices } = data;
  const known = recordsById(customers);
  return invoices.flatMap((invoice) => {
    const { level, reasons } = assessRisk(invoiceChecks(invoice, known.get(invoice.customerId), invoices));
    if (level === "verde") return [];
    // What is settled falls due no more. What isn't sent yet is to be collected by its day as well.
    const planned = isOwed(invoice) || isRejected(invoice) ? undefined : invoice.installments[0];
    const next = listOpenInstallments(data, invoice).find(({ open }) => open > 0) ?? planned;
    return [invoiceCase(invoice, level, reasons[0]!, next?.dueDate)];
  });
}

function invoiceCase(invoice: Invoice, level: RiskLevel, reason: string, dueDate: string | undefined): Case {
  const { id, type, cycle, sdiState, totale } = invoice;
  return {
    id: `invoice:${id}`,
    source: "invoice",
    title: invoiceTitle(invoice),
    documentLabel: `${type} - ${sdiState}`,
    amount: totale,
    ...gravity(level),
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
  if (invoice.cycle === "attiva" && invoice.sdiState === "non_inviata") return "invio";
  if (canPostInvoiceAccounting(invoice)) return "registrazione";
  return level === "rosso" ? "validazione" : "controllo";
}

// Receipts, F24 forms and bank statements

function cashCase(document: CashLedgerDocument): Case[] {
  const { id, type, subjectName, category, direction, total, risk, professionalControls } = document;
  if (risk.level === "verde") return [];
  const control = professionalControls?.[0];
  const impact =
    direction === "uscita"
      ? "Costi, IVA credito, deducibilita e riconciliazione"
      : "Incassi, ricavi e quadratura banca";
  return [
    {
      id: `cash:${id}`,
      source: "cash",
      title: `${cashDocumentTypeLabel(type)} - ${subjectName}`,
      documentLabel: category || "prima nota cassa",
      amount: total,
      ...gravity(risk.level),
      reason: control?.title ?? risk.reasons[0] ?? risk.message,
      impact: control?.accountingHint ?? impact,
      dueDate: document.paymentStatus === "pagato" ? undefined : document.dueDate,
      actionView: "cash",
      entityId: id,
      actionRequired: document.attachmentDataUrl ? "validazione" : "integrazione",
    },
  ];
}

// Deadlines and work

function deadlineCase(deadline: FiscalDeadline): Case {
  const { id, type = "manuale", title, amount, status, detail, dueDate, period, actionView } = deadline;
  const toPay = status === "da_versare";
  return {
    id: `deadline:${id}`,
    source: "deadline",
    title,
    documentLabel: type.toUpperCase(),
    amount,
    ...gravity(toPay ? "rosso" : "giallo"),
    reason: detail,
    impact: "Adempimento fiscale e rischio scadenza",
    dueDate,
    period,
    actionView,
    ...((toPay || asksForPayment(deadline)) && { isPayment: true }),
    actionRequired: toPay ? "validazione" : "controllo",
  };
}

function workCase({ id, role, area, priority, title, detail, impact, ...item }: WorkItem): Case[] {
  if (priority !== "critical" && priority !== "high") return [];
  return [
    {
      id: `work:${id}`,
      source: "work",
      title,
      documentLabel: area,
      ...gravity(priority === "critical" ? "rosso" : "giallo"),
      reason: detail,
      impact,
      dueDate: item.dueDate,
      actionView: item.actionView,
      entityId: item.entityId,
      actionRequired: role === "cliente" ? "integrazione" : "controllo",
    },
  ];
}

// What is done, and what is said twice

const closing = /^(?:Validazione|Non rilevante):\s*(.*)$/s;

/**
 * A document or deadline that was judged stays judged. Work of the same id comes back with other facts: whoever has
 * dealt with "2 scarti SDI" has not seen the third.
 */
function closedBy(notes: ProfessionalNote[]): (one: Case) => boolean {
  const closed = new Map<string, Set<string>>();
  for (const { status, title, content } of notes) {
    const judged = status === "chiusa" && closing.exec(title)?.[1];
    const id = judged && /\[case:([^\]]+)\]/.exec(content)?.[1];
    if (id) closed.set(id, (closed.get(id) ?? new Set()).add(factsOf(judged)));
  }
  return ({ id, source, title }) => {
    const facts = closed.get(id);
    return facts !== undefined && (source !== "work" || facts.has(factsOf(title.trim())));
  };
}

/** How much there is to do, where a title begins with that: its words have changed, and may again. */
function factsOf(title: string): string {
  return /^\d+ /.exec(title)?.[0] ?? title;
}

/** Several pieces of work may concern one record: those that say the same are told once. */
function withoutRepeats(cases: Case[]): Case[] {
  const told = new Set<string>();
  return cases.filter(({ id, source, entityId = id, title }) => {
    const key = JSON.stringify([source, entityId, source === "work" && title]);
    return !told.has(key) && told.add(key);
  });
}
