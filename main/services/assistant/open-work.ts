import type {
  BankReconciliationItem,
  F24OperationalItem,
  FiscalDeadline,
  KanbanCard,
  StudioDocumentRequest,
  VatPeriod,
} from "../../../shared/contracts";
import { todayUtc } from "../../../shared/dates";
import { exceeds } from "../../../shared/money";
import { isDocumentSettled, isKanbanClosed, isOpenDeadline, isPaidF24, isUnpaidF24 } from "../../../shared/studio";
import type { AiContext } from "./context";

// What is still to be done, by the same rules as in the lists that the user sees.

export function openDeadlines(context: AiContext): FiscalDeadline[] {
  return withoutInterest(context.deadlines, context).filter(isOpenDeadline);
}

export function openF24(context: AiContext): F24OperationalItem[] {
  return withoutInterest(context.f24Items, context).filter(isUnpaidF24);
}

/** The tax of a quarter is paid, and the 1% that comes with it isn't: a few euro that alarm whoever doesn't know why. */
function isOnlyInterest({ toPay, interestToPay }: Pick<VatPeriod, "toPay" | "interestToPay">): boolean {
  return exceeds(toPay, 0) && !exceeds(toPay, interestToPay);
}

/** The quarters of which nothing else is open. Whoever asks for what he has to pay hears of them last, in one line. */
function interestLeft({ vatPeriods }: AiContext): VatPeriod[] {
  return vatPeriods.filter(isOnlyInterest);
}

function withoutInterest<Item extends FiscalDeadline | F24OperationalItem>(
  items: readonly Item[],
  context: AiContext,
): Item[] {
  const keyOf = ({ companyId, dueDate }: Pick<Item, "companyId" | "dueDate">) => `${companyId} ${dueDate}`;
  const interest = new Set(interestLeft(context).map(keyOf));
  return items.filter((item) => !(interest.has(keyOf(item)) && isAboutVat(item)));
}

function isAboutVat(item: FiscalDeadline | F24OperationalItem): boolean {
  return item.pays?.tax === "iva" || ("type" in item && item.type === "iva");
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

/** What falls due today is in time. */
export function isOverdue({ dueDate }: { dueDate?: string }): boolean {
  return Boolean(dueDate) && dueDate! < todayUtc();
}
