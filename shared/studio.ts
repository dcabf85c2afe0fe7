// Rules about the firm's work that both processes apply.

import type {
  CaseEnd,
  DocumentRequestStatus,
  F24OperationalItem,
  FiscalDeadline,
  FiscalDeadlineStatus,
  KanbanCard,
  KanbanStatus,
  Priority,
  ProfessionalNote,
  StudioDocumentRequest,
} from "./contracts";
import { addDaysIso, dateOrLast, todayUtc } from "./dates";
import { ascending } from "./lists";

export function isFiscalDeadlineClosedStatus(status: FiscalDeadlineStatus): boolean {
  return ["ok", "completata", "confermata", "annullata"].includes(status);
}

export function isOpenDeadline({ status }: Pick<FiscalDeadline, "status">): boolean {
  return !isFiscalDeadlineClosedStatus(status);
}

/** What was prepared for a tax that is paid by now waits for nothing. */
export function isOpenF24({ status, isNeedless }: Pick<F24OperationalItem, "status" | "isNeedless">): boolean {
  return status !== "confermato" && !isNeedless;
}

/** A payment that still lacks its receipt has been made: nobody is told to make it again. */
export function isPaidF24({ status }: Pick<F24OperationalItem, "status">): boolean {
  return status === "pagato" || status === "confermato";
}

export function isUnpaidF24(item: Pick<F24OperationalItem, "status" | "isNeedless">): boolean {
  return isOpenF24(item) && !isPaidF24(item);
}

/** Whether a requested document is neither awaited nor to be checked any more. */
export function isDocumentSettled(status: DocumentRequestStatus): boolean {
  return status === "verificata" || status === "archiviata";
}

/** Whether the client has sent a requested document, and the firm has yet to check it. */
export function isHandedIn(status: DocumentRequestStatus | undefined): boolean {
  return status === "caricata" || status === "in_verifica";
}

/** What a client is told to send, and the card that he sends it with. */
export function requestedDocumentTitle({ title }: Pick<StudioDocumentRequest, "title">): string {
  return `Documento richiesto: ${title}`;
}

/** The cards with which a client has sent a requested document. Older ones know the request by their title alone. */
export function cardsOfRequest(cards: KanbanCard[], requestId: string, title: string): KanbanCard[] {
  const linked = cards.filter(({ linkedEntityId }) => linkedEntityId === requestId);
  return linked.length > 0 ? linked : cards.filter((card) => !card.linkedEntityId && card.title === title);
}

export function isKanbanClosed(status: KanbanStatus): boolean {
  return status === "done" || status === "archived" || status === "cancelled";
}

/** The open cards that somebody was given himself, by their day; what has none comes last. */
export function cardsGivenTo(cards: readonly KanbanCard[], userId: string): KanbanCard[] {
  return cards
    .filter(({ assignedUserId, status }) => assignedUserId === userId && !isKanbanClosed(status))
    .sort(ascending(({ dueDate }) => dateOrLast(dueDate)));
}

/** A check of a closing counts against its client once its day has passed: until then the month may well be open. */
export function isCheckDue({ dueDate }: { dueDate?: string }): boolean {
  return !dueDate || dueDate < todayUtc();
}

/** Whether work waits now: what has a day counts from a week before it. */
export function isPressing({ dueDate }: { dueDate?: string }): boolean {
  return !dueDate || dueDate <= addDaysIso(todayUtc(), 7);
}

/** The advance of December is the one VAT that is due before its period is over. */
export function isVatAdvance({ pays, dueDate }: Pick<FiscalDeadline, "pays" | "dueDate">): boolean {
  return pays?.tax === "iva" && dueDate.startsWith(pays.period);
}

/**
 * What ends a deadline besides its step: of one that is no payment any word. A tax is done once it is paid, unless nobody
 * knows how much it is, or whether it is owed at all, as the advance of December.
 */
export function endOfDeadline(deadline: Pick<FiscalDeadline, "pays" | "dueDate" | "amount">): CaseEnd | undefined {
  if (!deadline.pays) return undefined;
  return deadline.amount === undefined || isVatAdvance(deadline) ? "dismissal" : "deed";
}

/**
 * What a firm has to do about open deadlines, each matter once. Of the VAT of a period that is the step whose turn it
 * is: its registers and its liquidation are one piece of work, its payment the next. A period that still runs can't be
 * liquidated, its advance waits for nothing, and documents that hold it up are asked for as what they are. A reminder is
 * no work beside the tax that it speaks of.
 */
export function nextSteps(deadlines: FiscalDeadline[]): FiscalDeadline[] {
  const thisMonth = todayUtc().slice(0, 7);
  const isOfVat = ({ source }: FiscalDeadline) => source === "calcolata";
  const periodOf = ({ companyId, period }: FiscalDeadline) => `${companyId} ${period}`;
  const toLiquidate = new Set(deadlines.filter((one) => isOfVat(one) && one.type === "iva").map(periodOf));
  return deadlines.filter((one) => {
    if (!isOfVat(one)) return !one.isReminder;
    if (isVatAdvance(one)) return true;
    if (one.period >= thisMonth && one.dueDate.slice(0, 7) > thisMonth) return false;
    return one.type === "iva" || (one.type === "f24" && !toLiquidate.has(periodOf(one)));
  });
}

/** Whether a deadline lies so far back that it is no work of today: most of what an archive taken over holds. */
export function isBacklog({ dueDate }: Pick<FiscalDeadline, "dueDate">): boolean {
  return addDaysIso(dueDate, 91) <= todayUtc();
}

const priorityWeights: Record<Priority, number> = { critical: 4, high: 3, medium: 2, low: 1 };

/** Work that cannot wait for its turn. */
export function isUrgent({ priority }: { priority: Priority }): boolean {
  return priority === "critical" || priority === "high";
}

/** Sorts by urgency: the heaviest first. */
export function priorityWeight(priority: Priority): number {
  return priorityWeights[priority] ?? 1;
}

/**
 * A note may name the work that it finishes, in brackets at its end. Whoever lists that work reads the notes back and
 * takes it as done, whoever wrote them. The value is the id of the piece of work, followed by what tells it apart.
 */
export type NoteMarker =
  | "case"
  | "closure-task"
  | "f24-confirmed"
  | "normative-radar"
  | "studio-close"
  | "studio-deadline"
  | "studio-reopen"
  | "studio-report"
  | "studio-request"
  | "studio-review";

/** "[studio-close:<company>:<period>]". */
export function noteMarker(kind: NoteMarker, ...value: (string | number)[]): string {
  return `[${[kind, ...value].join(":")}]`;
}

/** What a note says to its readers. */
export function withoutMarkers({ content }: Pick<ProfessionalNote, "content">): string {
  return content.replaceAll(/\s*\[(case|closure-task|f24-confirmed|normative-radar|studio-[a-z]+):[^\]]*\]/g, "");
}

/** Whether a closed note bears this marker. */
export function isMarkedDone(notes: readonly ProfessionalNote[], marker: string): boolean {
  return notes.some(({ status, content }) => status === "chiusa" && content.includes(marker));
}
