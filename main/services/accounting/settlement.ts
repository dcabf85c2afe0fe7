import {
  accountingMovementAmount,
  amountOnAccount,
  invoicePayableAmount,
  isInvoiceSettlementMovement,
  type OpenInstallment,
  openAmount,
  openInstallments,
  refundCause,
  settledByMovement,
} from "../../../shared/amounts";
import type {
  AccountingMovement,
  BankMatch,
  CashLedgerDocument,
  Invoice,
  MatchedAmount,
  SettledAmounts,
  SettledInvoice,
  Snapshot,
} from "../../../shared/contracts";
import { latest } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { correctedInvoiceId, creditsAnother, isReplaced } from "../../../shared/invoices";
import { groupBy } from "../../../shared/lists";
import { differs, exceeds, roundMoney, sumMoney } from "../../../shared/money";
import { standing } from "../../../shared/reversal";
import { recordById } from "../../storage/draft";
import { recordsById, remembered } from "../../storage/remember";
import { companyFigures, listOverCompanies } from "../common/figures";

// What is settled

/** What tells how far invoices are settled. */
type Settled = Pick<Snapshot, "invoices" | "movements" | "studioSettlements">;

const settlementMovements = remembered((movements: AccountingMovement[]) =>
  groupBy(movements.filter(isInvoiceSettlementMovement), ({ invoiceId }) => invoiceId),
);

const confirmedMatches = remembered((matches: BankMatch[]) =>
  standing(matches).filter(({ status }) => status === "confermata"),
);

const matchesByInvoice = remembered((matches: BankMatch[]) =>
  groupBy(confirmedMatches(matches), ({ invoiceId }) => invoiceId),
);

/** What a credit note takes back of an invoice. */
interface Credit {
  note: Invoice;
  invoiceId: string | undefined;
  amount: number;
}

function creditsOf(note: Invoice): Credit[] {
  const others = (note.otherCredits ?? []).filter(({ invoiceId }) => invoiceId);
  const rest = roundMoney(-amountOnAccount(note) - sumMoney(others, ({ amount }) => amount));
  return [
    { note, invoiceId: correctedInvoiceId(note), amount: rest },
    ...others.map(({ invoiceId, amount }) => ({ note, invoiceId, amount })),
  ];
}

/** Credit notes count against the invoices that they correct once they are posted or sent. */
const creditsByInvoice = remembered((invoices: Invoice[]) =>
  groupBy(
    invoices
      .filter(
        ({ type, creditedInvoiceId, state, sdiState, accountingMovementId }) =>
          (type === "TD04" || creditedInvoiceId) &&
          state !== "archiviata" &&
          state !== "scartata" &&
          (accountingMovementId || sdiState === "inviata" || sdiState === "consegnata"),
      )
      .flatMap(creditsOf),
    ({ invoiceId }) => invoiceId,
  ),
);

const replacedIds = remembered((invoices: Invoice[]) => {
  const replacing = invoices.filter(({ replacesInvoiceId }) => replacesInvoiceId);
  return new Map(replacing.map(({ id, replacesInvoiceId }) => [id, replacesInvoiceId]));
});

/**
 * An invoice and the refused ones in whose place it stands: what was collected on them is collected on it, and the notes
 * that correct them correct it.
 */
export function withReplaced({ invoices }: Pick<Snapshot, "invoices">, invoiceId: string): string[] {
  const ids = [invoiceId];
  for (let id = replacedIds(invoices).get(invoiceId); id; id = replacedIds(invoices).get(id)) ids.push(id);
  return ids;
}

/** The instalment that a movement settles; on a refused invoice it was the one due on the same day. */
function settledInstallment(
  { invoices }: Settled,
  invoiceId: string,
  movement: AccountingMovement,
): string | undefined {
  const { installmentId } = movement;
  if (!installmentId || movement.invoiceId === invoiceId) return installmentId;
  const refused = recordById(invoices, movement.invoiceId)?.installments.find(({ id }) => id === installmentId);
  return recordById(invoices, invoiceId)?.installments.find(({ dueDate }) => dueDate === refused?.dueDate)?.id;
}

/** What credit notes take back of an invoice. */
export function creditsOn(data: Pick<Snapshot, "invoices">, invoiceId: string): Credit[] {
  return withReplaced(data, invoiceId).flatMap((id) => creditsByInvoice(data.invoices).get(id) ?? []);
}

export function creditNotesOn(data: Settled, invoiceId: string): Invoice[] {
  return creditsOn(data, invoiceId).map(({ note }) => note);
}

/**
 * All documents on which money may have moved for an invoice: a note was paid back before it was linked, for example. Of
 * several invoices of a note that money belongs to the related one.
 */
export function documentsOf(data: Pick<Snapshot, "invoices">, invoiceId: string): string[] {
  const notes = creditsOn(data, invoiceId).filter((credit) => credit.invoiceId === correctedInvoiceId(credit.note));
  return withReplaced(data, invoiceId).concat(notes.map(({ note }) => note.id));
}

/** The collections and payments on some documents. */
function settlementsOn(documentIds: string[], { movements }: Pick<Snapshot, "movements">): AccountingMovement[] {
  const byInvoice = settlementMovements(movements);
  return documentIds.flatMap((id) => byInvoice.get(id) ?? []);
}

/** What was paid on single instalments. */
function settledInstallments(data: Settled, invoiceId: string, settlements: AccountingMovement[]) {
  const onInstallments = groupBy(settlements, (movement) => settledInstallment(data, invoiceId, movement));
  onInstallments.delete(undefined);
  return Object.fromEntries([...onInstallments].map(([id, paid]) => [id, sumMoney(paid, settledByMovement)]));
}

/** Collections or payments, reconciliations without a movement, credit notes. */
export function settledAmounts(data: Settled, invoiceId: string): SettledAmounts & Pick<SettledInvoice, "lastPaidOn"> {
  const ids = documentsOf(data, invoiceId);
  const settlements = settlementsOn(ids, data);
  const matches = ids.flatMap((id) => matchesByInvoice(data.studioSettlements).get(id) ?? []);
  const withoutMovement = matches.filter(
    ({ accountingMovementId }) => !recordsById(data.movements).has(accountingMovementId),
  );
  const paid = roundMoney(sumMoney(settlements, settledByMovement) + sumMoney(withoutMovement, ({ amount }) => amount));
  const credited = sumMoney(creditsOn(data, invoiceId), ({ amount }) => amount);
  const invoice = recordsById(data.invoices).get(invoiceId);
  const isWhole = invoice && !differs(paid + credited, invoicePayableAmount(invoice));
  const installments = isWhole ? {} : settledInstallments(data, invoiceId, settlements);
  return { paid, credited, installments, lastPaidOn: latest(settlements.map(({ date }) => date)) };
}

/** What has come in or gone out for an invoice, less what was paid back. */
export function paidAmount(data: Settled, invoiceId: string): number {
  return settledAmounts(data, invoiceId).paid;
}

/** As `openAmount` tells it: below zero is to be paid back. */
export function invoiceResidual(data: Settled, invoice: Invoice): number {
  return openAmount(invoice, settledAmounts(data, invoice.id));
}

/**
 * What may be collected or paid of an invoice with money that moved on a day. Credit notes of later days take nothing
 * from it: what was collected before them they leave to be paid back.
 */
export function settleableOn(data: Settled, invoice: Invoice, date: string): number {
  if (isReplaced(invoice)) return 0;
  const residual = invoiceResidual(data, invoice);
  const later = creditsOn(data, invoice.id).filter(({ note }) => note.issueDate > date);
  const refunds = settlementsOn(documentsOf(data, invoice.id), data).filter(({ cause }) => cause === refundCause);
  const withoutThem = residual + sumMoney(later, ({ amount }) => amount) - sumMoney(refunds, accountingMovementAmount);
  return Math.max(0, residual, roundMoney(withoutThem));
}

/** What is open of an invoice, each part by the day on which it falls due. */
export function listOpenInstallments(data: Settled, invoice: Invoice): OpenInstallment[] {
  return openInstallments(invoice, settledAmounts(data, invoice.id));
}

/** Those invoices of a company on which something was collected, paid or credited. */
export const settledInvoices = companyFigures(["invoices", "movements", "studioSettlements"], (data) =>
  data.invoices.flatMap((invoice): SettledInvoice[] => {
    const { id, companyId } = invoice;
    // What moved on a note counts on its invoice.
    if (creditsAnother(invoice)) return [];
    const settled = settledAmounts(data, id);
    if (settled.paid === 0 && settled.credited === 0) return [];
    return [lasting(invoice, { id, companyId, ...settled })];
  }),
);

const lastSettled = new WeakMap<Invoice, SettledInvoice>();

/** The record made before, while it still says the same: then it isn't sent to the page again. */
function lasting(invoice: Invoice, settled: SettledInvoice): SettledInvoice {
  const last = lastSettled.get(invoice);
  if (last && JSON.stringify(last) === JSON.stringify(settled)) return last;
  lastSettled.set(invoice, settled);
  return settled;
}

/** What whoever sees invoices has to know of the journal, which he may not see. */
export const listSettledInvoices = listOverCompanies(settledInvoices);

/** How far some invoices are settled. */
export function settledAmong(data: Settled, invoices: readonly Invoice[]): SettledInvoice[] {
  const ids = new Set(invoices.map(({ id }) => id));
  const companies = new Set(invoices.map(({ companyId }) => companyId));
  return [...companies].flatMap((companyId) => settledInvoices(data, companyId).filter(({ id }) => ids.has(id)));
}

interface InvoicePayment {
  invoiceId: string;
  date: string;
  amount: number;
}

/** Each collection and payment on its day, below zero what was paid back. One that was only reconciled counts on the day of that. */
export const invoicePayments = companyFigures(["movements", "studioSettlements"], (data): InvoicePayment[] => [
  ...[...settlementMovements(data.movements)].flatMap(([invoiceId, movements]) =>
    invoiceId
      ? movements.map((movement) => ({ invoiceId, date: movement.date, amount: settledByMovement(movement) }))
      : [],
  ),
  ...confirmedMatches(data.studioSettlements).flatMap(({ invoiceId, accountingMovementId, amount, createdAt }) =>
    accountingMovementId ? [] : [{ invoiceId, date: createdAt.slice(0, 10), amount }],
  ),
]);

export const listInvoicePayments = listOverCompanies(invoicePayments);

// What is used of a bank statement

const cashDocumentUse = remembered((matches: BankMatch[]) => {
  const used = new Map<string, number>();
  for (const { allocations = [], cashDocumentIds, amount } of confirmedMatches(matches)) {
    const [only, ...others] = cashDocumentIds;
    const whole = only && others.length === 0 ? [{ cashDocumentId: only, amount }] : [];
    for (const part of allocations.length > 0 ? allocations : whole) {
      used.set(part.cashDocumentId, roundMoney((used.get(part.cashDocumentId) ?? 0) + part.amount));
    }
  }
  return used;
});

type Used = Pick<Snapshot, "studioSettlements">;

export function confirmedCashDocumentAllocation(data: Used, cashDocumentId: string): number {
  return cashDocumentUse(data.studioSettlements).get(cashDocumentId) ?? 0;
}

/** What a cash document still has to give to invoices. */
export function cashDocumentResidual(data: Used, document: CashLedgerDocument): number {
  return Math.max(0, roundMoney(Math.abs(document.total) - confirmedCashDocumentAllocation(data, document.id)));
}

/** Covers an amount from the documents in their order, none beyond what is free on it. */
export function allocateCashDocuments(
  data: Used,
  documents: CashLedgerDocument[],
  requestedAmount: number,
): MatchedAmount[] {
  const allocations: MatchedAmount[] = [];
  let rest = roundMoney(requestedAmount);
  for (const document of documents) {
    if (!exceeds(rest, 0)) break;
    const amount = Math.min(cashDocumentResidual(data, document), rest);
    if (amount <= 0) continue;
    allocations.push({ cashDocumentId: document.id, amount });
    rest = roundMoney(rest - amount);
  }
  if (exceeds(rest, 0)) throw new Error(`I movimenti selezionati non coprono ancora ${formatEuro(rest)}.`);
  return allocations;
}
