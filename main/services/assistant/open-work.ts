import type {
  BankReconciliationItem,
  F24OperationalItem,
  FiscalDeadline,
  KanbanCard,
  StudioDocumentRequest,
} from "../../../shared/contracts";
import { addDaysIso, todayUtc } from "../../../shared/dates";
import { exceeds } from "../../../shared/money";
import { isDocumentSettled, isKanbanClosed, isOpenDeadline, isPaidF24, isUnpaidF24 } from "../../../shared/studio";
import type { AiContext } from "./context";

// What is still to be done, by the same rules as in the lists that the user sees.

export function openDeadlines({ deadlines }: AiContext): FiscalDeadline[] {
  return deadlines.filter(isOpenDeadline);
}

export function openF24({ f24Items }: AiContext): F24OperationalItem[] {
  return f24Items.filter(isUnpaidF24);
}

export function unprovenF24({ f24Items }: AiContext): F24OperationalItem[] {
  return f24Items.filter((item) => isPaidF24(item) && item.status !== "confermato" && !item.attachmentName);
}

export function openBankItems({ bankReconciliation }: AiContext): BankReconciliationItem[] {
  return bankReconciliation.filter(({ status }) => status !== "riconciliato");
}

export function openRequests({ documentRequests }: AiContext): StudioDocumentRequest[] {
  return documentRequests.filter(({ status }) => !isDocumentSettled(status));
}

/** What the firm still waits for: what has arrived is only to be checked. */
export function isAwaited({ status }: StudioDocumentRequest): boolean {
  return status === "richiesta" || status === "respinta";
}

export function awaitedRequests({ documentRequests }: AiContext): StudioDocumentRequest[] {
  return documentRequests.filter(isAwaited);
}

export function openCards({ kanbanCards }: AiContext): KanbanCard[] {
  return kanbanCards.filter(({ status }) => !isKanbanClosed(status));
}

/** As many days as the F24 form still offers a tax of unknown amount. */
const longPast = 60;

/**
 * What is late and has no amount may never have been owed: it alarms for nothing. It counts for some weeks where the
 * client's fiscal profile says that he owes it.
 */
export function isDoubtful({ deadlines }: AiContext, item: Dated): boolean {
  const { id, fiscalDeadlineId = id, dueDate, amount = 0 } = item;
  if (!isOverdue(item) || exceeds(amount, 0)) return false;
  const isOwed = deadlines.some((one) => one.id === fiscalDeadlineId && one.applicability === "applicabile");
  return !isOwed || dueDate < addDaysIso(todayUtc(), -longPast);
}

type Dated = Pick<F24OperationalItem, "id" | "dueDate"> &
  Partial<Pick<F24OperationalItem, "amount" | "fiscalDeadlineId">>;

/** What falls due today is in time. */
export function isOverdue({ dueDate }: { dueDate?: string }): boolean {
  return Boolean(dueDate) && dueDate! < todayUtc();
}
