import { randomUUID } from "node:crypto";
import type {
  Commands,
  Company,
  FiscalDeadline,
  ManualFiscalDeadline,
  PaidTax,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { isValidIsoDate, isValidPeriod, todayUtc } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { isUnfinished } from "../../../shared/invoices";
import { ascending } from "../../../shared/lists";
import { roundMoney } from "../../../shared/money";
import { isFiscalDeadlineClosedStatus, isMarkedDone, isOpenDeadline, noteMarker } from "../../../shared/studio";
import { counted } from "../../../shared/text";
import {
  settlesSamePeriod,
  takenOn,
  vatDueDate,
  vatFollowedSince,
  vatLeft,
  vatPeriodLabel,
  vatPeriodMonths,
} from "../../../shared/vat";
import { putRecord, reading } from "../../storage/draft";
import { appendOperationalAudit, userName } from "../common/audit";
import { existingRecord, primaryCompanyId, reachedRecord } from "../common/company-scope";
import { type Books, bookCollections, companyFigures, listOverCompanies } from "../common/figures";
import { activeStudioWorkflow, annulStudioWorkflows, unmarkWork } from "../common/workflows";
import { entriesForVatPeriod } from "../vat/registers";
import { partsOfVat, vatSettlementOf } from "../vat/settlements";
import {
  applyFiscalDeadlineApplicability,
  type ComputedDeadline,
  fiscalCalendarDeadlinesForCompany,
} from "./fiscal-calendar";

/** All that deadlines are computed from, and what is computed from them in turn. */
export const deadlineCollections = [
  ...bookCollections,
  "manualFiscalDeadlines",
  "professionalNotes",
  "studioWorkflowRecords",
] as const;

type Sources = Pick<Snapshot, (typeof deadlineCollections)[number]>;

/** By due date; of the same day those entered by hand come last. */
const inDueOrder = ascending<FiscalDeadline>(
  ({ dueDate }) => dueDate,
  ({ source }) => (source === "manuale" ? 1 : 0),
);

/** The fiscal deadlines of one company. */
export const companyDeadlines = companyFigures(deadlineCollections, (data): FiscalDeadline[] => {
  const [company] = data.companies;
  if (!company) return [];
  const vat = vatDeadlines(data, company).map((deadline) =>
    judged(data, applyFiscalDeadlineApplicability(company, deadline)),
  );
  const entered = data.manualFiscalDeadlines.map((deadline) => enteredDeadline(data, company, deadline));
  return [...vat, ...calendarDeadlines(data, company), ...entered].sort(inDueOrder);
});

/** What a company has still to do for the tax office, by due date. */
export function openDeadlines(data: Sources, companyId: string): FiscalDeadline[] {
  return companyDeadlines(data, companyId).filter(isOpenDeadline);
}

/** What doesn't concern the company is done, too. */
function judged(data: Sources, deadline: FiscalDeadline): FiscalDeadline {
  const isDone = deadline.applicability === "non_applicabile" || isResolved(data, deadline);
  return isDone ? { ...deadline, status: "ok" } : deadline;
}

/**
 * Once forms are known that pay the VAT of a period, they alone tell what is left of it. Earlier versions took a word for
 * it, which speaks of no sale that came later.
 */
function isResolved(data: Sources, deadline: ComputedDeadline): boolean {
  const [company] = data.companies;
  if (!isStudioDeadlineResolved(data, deadline.id)) return false;
  if (!company || !isVatPayment(deadline)) return true;
  const months = vatPeriodMonths(company, deadline.period);
  const said = lastWordOn(data, deadline.id);
  const hasGrown = data.invoices.some(
    ({ cycle, issueDate, createdAt }) =>
      cycle === "attiva" && createdAt > said && months.includes(issueDate.slice(0, 7)),
  );
  return !hasGrown && vatSettlementOf(data, company, deadline.period).paid === 0;
}

/** When a deadline was last said to be done. */
function lastWordOn({ professionalNotes, studioWorkflowRecords }: Sources, deadlineId: string): string {
  const words = [
    ...professionalNotes.filter(({ status, content }) => status === "chiusa" && content.includes(`:${deadlineId}]`)),
    ...studioWorkflowRecords.filter(({ entityId }) => entityId === deadlineId),
  ];
  return (
    words
      .map(({ createdAt }) => createdAt ?? "")
      .sort()
      .at(-1) ?? ""
  );
}

export function isVatPayment({ type, source }: Pick<FiscalDeadline, "type" | "source">): boolean {
  return type === "f24" && source === "calcolata";
}

/** The tax that a deadline asks for, as an F24 form names it. */
export function taxOf({ id, companyId, period, ...deadline }: FiscalDeadline): PaidTax {
  return { tax: isVatPayment(deadline) ? "iva" : id.replace(`-${companyId}-${period}`, ""), period };
}

export const computeFiscalDeadlines = listOverCompanies(companyDeadlines, inDueOrder);

/** Whether the studio has dealt with a deadline, by a note or by the confirmed payment of its F24. */
function isStudioDeadlineResolved(
  data: Pick<Snapshot, "professionalNotes" | "studioWorkflowRecords">,
  deadlineId: string,
): boolean {
  return (
    isMarkedDone(data.professionalNotes, noteMarker("studio-deadline", deadlineId)) ||
    isMarkedDone(data.professionalNotes, noteMarker("f24-confirmed", deadlineId)) ||
    activeStudioWorkflow(data, "deadline_resolution", deadlineId) !== undefined
  );
}

/** The tax payment that a deadline asks for. */
export function f24ItemId(deadlineId: string): string {
  return `f24-deadline-${deadlineId}`;
}

/** Notes and confirmations that have settled a deadline stay, but settle it no more. */
function unresolveDeadline(draft: Snapshot, scope: Scope, deadlineId: string): void {
  const payment = f24ItemId(deadlineId);
  unmarkWork(draft, [
    noteMarker("studio-deadline", deadlineId),
    noteMarker("f24-confirmed", deadlineId),
    noteMarker("f24-confirmed", payment),
    noteMarker("case", `deadline:${deadlineId}`),
  ]);
  annulStudioWorkflows(draft, scope, "deadline_resolution", deadlineId);
  annulStudioWorkflows(draft, scope, "f24_confirmation", payment);
}

/** The months with documents, in their order; without any the current one. */
function activeMonths({ invoices, costRevenueItems }: Books): string[] {
  const dates = [...invoices.map(({ issueDate }) => issueDate), ...costRevenueItems.map(({ date }) => date)];
  const months = [...new Set(dates.map((date) => date.slice(0, 7)))].filter(isValidPeriod).sort();
  return months.length > 0 ? months : [todayUtc().slice(0, 7)];
}

// The calendar

/** What this year brings, and what was due in the last one and is still open. */
function calendarDeadlines(data: Sources, company: Company): FiscalDeadline[] {
  const thisYear = Number(todayUtc().slice(0, 4));
  const since = takenOn(company);
  const isKnown = ({ dueDate }: FiscalDeadline) => dueDate >= since && dueDate >= `${thisYear - 1}-01-01`;
  return [thisYear - 2, thisYear - 1, thisYear].flatMap((year) =>
    fiscalCalendarDeadlinesForCompany(company, year)
      .filter(isKnown)
      .map((deadline) => judged(data, deadline))
      .filter((deadline) => year === thisYear || isOpenDeadline(deadline)),
  );
}

// VAT

/** The periods with documents whose VAT is the firm's business. A quarter goes by its last month. */
function vatPeriods(data: Books, company: Company): string[] {
  const since = vatFollowedSince(company);
  const periods = activeMonths(data).map((month) => vatPeriodMonths(company, month).at(-1)!);
  return [...new Set(periods)].filter((period) => vatDueDate(company, period) >= since);
}

/**
 * The latest period with documents, and those before it whose VAT is not due yet: the first invoice of June does not
 * hide what is to be paid for May.
 */
export function currentVatPeriods(data: Books, company: Company): string[] {
  const periods = vatPeriods(data, company);
  const thisPeriod = vatPeriodMonths(company, todayUtc().slice(0, 7)).at(-1)!;
  const latest = periods.findLast((period) => period <= thisPeriod) ?? periods.at(-1);
  return periods.filter((period) => period === latest || vatDueDate(company, period) >= todayUtc());
}

/** Of what is overdue the payment is asked for until it is made, however long ago it was due. */
function vatDeadlines(data: Sources, company: Company): ComputedDeadline[] {
  const current = currentVatPeriods(data, company);
  return vatPeriods(data, company).flatMap((period) => {
    if (current.includes(period)) return deadlinesOfVatPeriod(data, company, period);
    if (vatSettlementOf(data, company, period).toPay === 0) return [];
    return deadlinesOfVatPeriod(data, company, period).filter(
      (deadline) => isVatPayment(deadline) && !isResolved(data, deadline),
    );
  });
}

function deadlinesOfVatPeriod(data: Sources, company: Company, period: string): ComputedDeadline[] {
  const entries = entriesForVatPeriod(data, company, period);
  const settlement = vatSettlementOf(data, company, period);
  const { dueDate, salesVat, purchaseVat, balance, toPay } = settlement;
  const deducted = partsOfVat(settlement);
  const liquidation = data.vatLiquidations.find((one) => settlesSamePeriod(company, one, period));
  const isClosed = liquidation?.status === "chiusa";
  const unfinished = data.invoices.filter(
    (invoice) => isUnfinished(invoice) && invoice.issueDate.slice(0, 7) <= period,
  ).length;
  const label = vatPeriodLabel(company, period);
  const common = {
    companyId: company.id,
    companyName: company.ragioneSociale,
    period,
    dueDate,
    actionView: "vat",
    source: "calcolata",
  } as const;

  const deadlines: ComputedDeadline[] = [
    {
      ...common,
      id: `registri-${company.id}-${period}`,
      type: "registri",
      title: `Registri IVA ${label}`,
      status: entries.length > 0 ? "attenzione" : "da_calcolare",
      detail:
        entries.length > 0
          ? `${counted(entries.length, "riga", "righe")} registro da controllare prima della liquidazione.`
          : "Nessuna riga registro rilevata nel periodo: verifica fatture attive/passive e import XML.",
    },
    {
      ...common,
      id: `iva-${company.id}-${period}`,
      type: "iva",
      title: `Liquidazione IVA ${label}`,
      amount: vatLeft(settlement),
      status: isClosed ? "ok" : "da_calcolare",
      detail: `${
        liquidation
          ? `Liquidazione ${liquidation.status}. Saldo IVA ${formatEuro(liquidation.balance)}.`
          : `Da generare: IVA vendite ${formatEuro(salesVat)}, IVA acquisti ${formatEuro(purchaseVat)}, saldo stimato ${formatEuro(balance)}.`
      }${deducted}`,
    },
  ];
  if (toPay > 0) {
    deadlines.push({
      ...common,
      id: `f24-iva-${company.id}-${period}`,
      type: "f24",
      title: `F24 IVA ${label}`,
      amount: toPay,
      status: isClosed && common.dueDate >= todayUtc() ? "da_versare" : "attenzione",
      detail: `Debito IVA stimato ${formatEuro(toPay)}.${deducted} Predisporre delega F24 solo dopo quadratura registri, liquidazione e prima nota.`,
    });
  }
  if (unfinished > 0) {
    deadlines.push({
      ...common,
      id: `docs-${company.id}-${period}`,
      type: "documenti",
      title: "Documenti da chiudere",
      status: "attenzione",
      detail: `${counted(unfinished, "documento non ancora chiuso o inviato: incide", "documenti non ancora chiusi o inviati: incidono")} su IVA, ricavi e controllo.`,
      actionView: "invoices",
    });
  }
  return deadlines;
}

// Deadlines entered by hand

function enteredDeadline(data: Sources, company: Company, deadline: ManualFiscalDeadline): FiscalDeadline {
  const { id, type, title, period, dueDate, amount, status, detail, actionView, requestedRole } = deadline;
  return {
    id,
    companyId: company.id,
    companyName: company.ragioneSociale,
    type,
    title,
    period,
    dueDate,
    amount,
    status: isStudioDeadlineResolved(data, id) ? "ok" : status,
    detail,
    actionView,
    source: "manuale",
    applicability: "applicabile",
    ruleVersion: "studio-manuale-v1",
    authority: `Scadenza inserita da ${deadline.createdByName}`,
    sourceUpdatedAt: deadline.updatedAt ?? deadline.createdAt,
    criteria: ["scadenza definita manualmente dallo studio"],
    professionalNote: requestedRole
      ? `Azione richiesta a: ${requestedRole.replaceAll("_", " ")}.`
      : "Controllare il fascicolo e completare la scadenza secondo le istruzioni dello studio.",
  };
}

type Payload = Commands["studio.upsertDeadline"]["payload"];

/** Enters or changes a deadline. Without a company a changed one stays with its own. */
export function upsertFiscalDeadline(draft: Snapshot, scope: Scope, payload: Payload): ManualFiscalDeadline {
  const title = payload.title?.trim();
  const detail = payload.detail?.trim();
  if (!title || !detail || !isValidIsoDate(payload.dueDate)) {
    throw new Error("Titolo, dettaglio e data di scadenza sono obbligatori.");
  }
  const existing = reading(existingRecord(draft.manualFiscalDeadlines, scope, payload.id));
  const companyId = primaryCompanyId(draft, scope, payload.companyId || existing?.companyId);

  const { type, dueDate, amount, status, actionView, requestedRole } = payload;
  const now = new Date().toISOString();
  const deadline = putRecord(draft.manualFiscalDeadlines, {
    id: existing?.id ?? randomUUID(),
    companyId,
    type,
    title,
    period: payload.period?.trim() || dueDate.slice(0, 7),
    dueDate,
    amount: amount === undefined ? undefined : Math.max(0, roundMoney(amount)),
    status,
    detail,
    actionView,
    requestedRole,
    createdByUserId: existing?.createdByUserId ?? scope.id,
    createdByName: existing?.createdByName ?? userName(draft, scope.id),
    createdAt: existing?.createdAt ?? now,
    updatedAt: existing && now,
    completedAt: isFiscalDeadlineClosedStatus(status) ? (existing?.completedAt ?? now) : undefined,
  });
  auditDeadline(
    draft,
    scope,
    existing ? "studio.deadlineUpdated" : "studio.deadlineCreated",
    deadline,
    `stato ${status}, scadenza ${dueDate}.`,
  );
  return deadline;
}

export function updateFiscalDeadlineStatus(
  draft: Snapshot,
  scope: Scope,
  { deadlineId, status }: Commands["studio.updateDeadlineStatus"]["payload"],
): ManualFiscalDeadline {
  const deadline = reachedRecord(
    draft.manualFiscalDeadlines,
    scope,
    deadlineId,
    "Scadenza manuale non trovata o non modificabile.",
  );
  if (!isFiscalDeadlineClosedStatus(status)) unresolveDeadline(draft, scope, deadline.id);
  const now = new Date().toISOString();
  Object.assign(deadline, {
    status,
    updatedAt: now,
    completedAt: isFiscalDeadlineClosedStatus(status) ? (deadline.completedAt ?? now) : undefined,
  } satisfies Partial<ManualFiscalDeadline>);
  auditDeadline(draft, scope, "studio.deadlineStatusChanged", deadline, `nuovo stato ${status}.`);
  return deadline;
}

function auditDeadline(
  draft: Snapshot,
  scope: Scope,
  action: string,
  { id, companyId, title }: ManualFiscalDeadline,
  outcome: string,
): void {
  appendOperationalAudit(draft, scope, action, companyId, "fiscalDeadline", id, `${title}: ${outcome}`);
}
