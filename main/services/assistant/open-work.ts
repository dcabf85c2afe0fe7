import type {
  BankReconciliationItem,
  Company,
  F24OperationalItem,
  FiscalDeadline,
  Invoice,
  KanbanCard,
  StudioDocumentRequest,
  VatSettlement,
} from "../../../shared/contracts";
import { dateIso, isValidPeriod, monthLabel, taxDueDate, todayUtc } from "../../../shared/dates";
import { lastDayToSend } from "../../../shared/invoices";
import { exceeds } from "../../../shared/money";
import { isDocumentSettled, isKanbanClosed, isOpenDeadline } from "../../../shared/studio";
import type { AiContext } from "./context";

// What is still to be done, by the same rules as in the lists that the user sees.

/** Who is in the Gestione Separata; artisans and traders pay INPS in fixed rates. */
export function paysInpsWithTaxes(company: Company | undefined): boolean {
  return company?.inpsManagement === "gestione_separata";
}

/** What the calendar asks of everybody and a company's profile rules out. */
export function concerns({ title, companyId }: { title: string; companyId: string }, context: AiContext): boolean {
  const company = context.companies.get(companyId);
  const isAlone = company?.legalForm === "professionista" && company.hasEmployees === false;
  if (isAlone && title.startsWith("INAIL")) return false;
  return !paysInpsWithTaxes(company) || !title.startsWith("INPS contributi fissi");
}

export function openDeadlines(context: AiContext): FiscalDeadline[] {
  return withoutInterest(context.deadlines, context).filter(
    (deadline) => isOpenDeadline(deadline) && concerns(deadline, context),
  );
}

/** A payment that still lacks its receipt has been made: nobody is told to make it again. */
export function isPaidF24({ status, paidAt }: F24OperationalItem): boolean {
  return status === "pagato" || status === "confermato" || Boolean(paidAt);
}

export function openF24(context: AiContext): F24OperationalItem[] {
  return withoutInterest(context.f24Items, context).filter((item) => !isPaidF24(item) && concerns(item, context));
}

/** The tax of a quarter is paid, and the 1% that comes with it isn't: a few euro that alarm whoever doesn't know why. */
export function isOnlyInterest({ toPay, interestToPay }: Pick<VatSettlement, "toPay" | "interestToPay">): boolean {
  return exceeds(toPay, 0) && !exceeds(toPay, interestToPay);
}

/** The quarters of which nothing else is open. Whoever asks for what he has to pay hears of them last, in one line. */
export function interestLeft({ vatSettlements }: AiContext): VatSettlement[] {
  return vatSettlements.filter(isOnlyInterest);
}

function withoutInterest<Item extends FiscalDeadline | F24OperationalItem>(
  items: readonly Item[],
  context: AiContext,
): Item[] {
  const keyOf = ({ companyId, dueDate }: Pick<Item, "companyId" | "dueDate">) => `${companyId} ${dueDate}`;
  const interest = new Set(interestLeft(context).map(keyOf));
  return items.filter((item) => !(interest.has(keyOf(item)) && taxAskedBy(item) === "iva"));
}

function taxAskedBy(item: FiscalDeadline | F24OperationalItem): string | undefined {
  if (!("type" in item)) return item.pays?.tax;
  return item.id.startsWith("f24-iva-") ? "iva" : item.type === "ritenute" ? "ritenute" : item.type;
}

/**
 * A tax as people speak of it: what falls on a Sunday is due on Monday, and the withholdings that are paid in January are
 * December's.
 */
export function asPaid<Item extends FiscalDeadline | F24OperationalItem>(item: Item): Item {
  const { period } = item;
  const dueDate = taxDueDate(item.dueDate);
  if (taxAskedBy(item) !== "ritenute" || !isValidPeriod(period)) return { ...item, dueDate };
  const [year, month] = period.split("-").map(Number) as [number, number];
  const before = dateIso(year, month - 1, 1).slice(0, 7);
  return { ...item, dueDate, period: before, title: `Ritenute e contributi di ${monthLabel(before)}` };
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
export function awaitedRequests({ documentRequests }: AiContext): StudioDocumentRequest[] {
  return documentRequests.filter(({ status }) => status === "richiesta" || status === "respinta");
}

/** Issued invoices that are to be sent, each with the last day for it: an immediate one has twelve days. */
export function invoicesToSend({ invoices }: AiContext): { invoice: Invoice; dueDate?: string }[] {
  return invoices
    .filter(
      ({ cycle, state, sdiState }) =>
        cycle === "attiva" && sdiState === "non_inviata" && state !== "bozza" && state !== "archiviata",
    )
    .map((invoice) => ({ invoice, dueDate: lastDayToSend(invoice) }));
}

export function openCards({ kanbanCards }: AiContext): KanbanCard[] {
  return kanbanCards.filter(({ status }) => !isKanbanClosed(status));
}

/** What falls due today is in time. */
export function isOverdue({ dueDate }: { dueDate?: string }): boolean {
  return Boolean(dueDate) && dueDate! < todayUtc();
}
