/*
 * Builds the rows of a bank reconciliation from the records of one company, then lists them over
 * companies in order of urgency. Each cash document yields one row, whose status depends on its
 * attachment, its linked movement, its confirmed match and what is left of it. Bank statements
 * with something left are gathered first, because the rows for invoice instalments are scored
 * against them to propose a candidate. A proposal only changes what a row shows; no match is
 * recorded here and no free amount is used up.
 */
import { isOverdue, type OpenInstallment, partId } from "../../../shared/amounts";
import { cashDocumentTypeLabel } from "../../../shared/cash";
import type {
  BankMatch,
  BankReconciliationItem,
  BankReconciliationStatus,
  CashLedgerDocument,
  Invoice,
  Snapshot,
} from "../../../shared/contracts";
import { daysBetween, todayUtc } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { documentName } from "../../../shared/invoices";
import { ascending } from "../../../shared/lists";
import { agree, cents, exceeds } from "../../../shared/money";
import { standing } from "../../../shared/reversal";
import { cashDocumentResidual, confirmedCashDocumentAllocation, listOpenInstallments } from "../accounting/settlement";
import { hasAttachment } from "../common/attachments";
import { companyItem } from "../common/company-scope";
import { invoiceCounterpartyName } from "../common/counterparties";
import { companyFigures, listOverCompanies } from "../common/figures";

/**
 * Sort ranks for the list over companies, lowest first. Being a full Record, it stops compiling
 * when a status is added without a rank.
 */
const urgency: Record<BankReconciliationStatus, number> = {
  pagamento_scaduto: 0,
  manca_allegato: 1,
  movimento_assente: 2,
  candidato: 3,
  da_riconciliare: 4,
  riconciliato: 5,
};

/**
 * Both the argument of companyFigures and the source of the Ledger type. A helper here that needs
 * another collection must have it added to this list, or its access to the data does not
 * type-check.
 */
const collections = [
  "companies",
  "customers",
  "invoices",
  "movements",
  "cashLedgerDocuments",
  "studioSettlements",
] as const;

type Ledger = Pick<Snapshot, (typeof collections)[number]>;

/**
 * How far a company's cash documents are accounted for, which overdue invoices no collection or payment covers, and what
 * is still to be paid back.
 */
export const companyReconciliation = companyFigures(collections, (data, companyId): BankReconciliationItem[] => {
  // Rows are taken from data without a filter on companyId, so data must already be narrowed to
  // this company.
  const company = companyItem(data, companyId);
  const matches = matchesByDocument(data.studioSettlements);
  // What is free is worked out once and not lowered as instalments take a candidate, so one
  // statement can be proposed for several instalments. The order of the documents is kept, which
  // bestCandidate relies on for ties.
  const statements = data.cashLedgerDocuments
    .filter(({ type }) => type === "estratto_conto")
    .map((document) => ({ document, free: cashDocumentResidual(data, document) }))
    .filter(({ free }) => exceeds(free, 0));
  return [
    ...data.cashLedgerDocuments.map((document) => ({
      ...company,
      ...documentItem(data, document, matches.get(document.id)),
    })),
    ...data.invoices.flatMap((invoice) =>
      listOpenInstallments(data, invoice)
        .filter((part) => part.open < 0 || (exceeds(part.open, 0) && isOverdue(part, todayUtc())))
        .map((part) => ({ ...company, ...invoiceItem(data, invoice, part, statements) })),
    ),
  ];
});

export const computeStudioBankReconciliation = listOverCompanies(
  companyReconciliation,
  ascending(
    ({ status }) => urgency[status],
    ({ dueDate, date }) => dueDate || date,
  ),
);

type Item = Omit<BankReconciliationItem, "companyId" | "companyName">;

// Cash documents

/** The first confirmed match that names each document. */
function matchesByDocument(matches: BankMatch[]): Map<string, BankMatch> {
  // A Map keeps the last value set for a key, so reversing lets the first match win: with A and B
  // both naming document d, the pairs arrive as B, A and d ends on A. The filter has already made
  // a new array, so reversing in place leaves the snapshot as it was.
  const confirmed = standing(matches)
    .filter(({ status }) => status === "confermata")
    .reverse();
  return new Map(confirmed.flatMap((match) => match.cashDocumentIds.map((id) => [id, match] as const)));
}

/**
 * The detail speaks of a partial match whenever something is allocated and something is still
 * free, whatever the status. With 400 of 1000 allocated it names 400 and the remainder instead of
 * the text for the status. Without a match, invoiceId and confidence stay undefined.
 */
function documentItem(data: Ledger, document: CashLedgerDocument, match: BankMatch | undefined): Item {
  const { id, type, direction, subjectName, date, dueDate, total } = document;
  const allocated = confirmedCashDocumentAllocation(data, id);
  const free = cashDocumentResidual(data, document);
  const status = documentStatus(document, match, free);
  return {
    id: `bank-cash-${id}`,
    type: type === "f24" ? "f24" : type === "estratto_conto" ? "banca" : "prima_nota",
    direction,
    title: `${cashDocumentTypeLabel(type)} - ${subjectName}`,
    counterparty: subjectName,
    date,
    dueDate,
    amount: total,
    status,
    detail:
      allocated > 0 && exceeds(free, 0)
        ? `Riconciliazione parziale: ${formatEuro(allocated)} abbinati, ${formatEuro(free)} ancora disponibili.`
        : reconciliationDetail(status, document),
    actionView: "cash",
    entityId: id,
    invoiceId: match?.invoiceId,
    cashDocumentIds: [id],
    matchedAmount: allocated || undefined,
    confidence: match && 100,
  };
}

function documentStatus(
  document: CashLedgerDocument,
  match: BankMatch | undefined,
  free: number,
): BankReconciliationStatus {
  // The order decides: a missing attachment outranks even a complete match. A bank statement then
  // needs both a match and nothing left over, so a partly used one stays "da_riconciliare", and it
  // is never asked for a movementId.
  if (!hasAttachment(document)) return "manca_allegato";
  if (document.type === "estratto_conto") return match && !exceeds(free, 0) ? "riconciliato" : "da_riconciliare";
  if (!document.movementId) return "movimento_assente";
  // Only bank statements are brought together with invoices. Others are settled by their own movement.
  return match || document.paymentStatus === "pagato" ? "riconciliato" : "da_riconciliare";
}

function reconciliationDetail(status: BankReconciliationStatus, { paymentStatus }: CashLedgerDocument): string {
  if (status === "manca_allegato") {
    return "Manca allegato: caricare quietanza, estratto o documento giustificativo.";
  }
  if (status === "movimento_assente") return "Documento caricato ma non collegato a movimento contabile definitivo.";
  if (status === "riconciliato") return "Documento con allegato e movimento collegato.";
  return paymentStatus === "parziale"
    ? "Pagamento parziale: completare incasso/pagamento e riconciliazione."
    : "Da controllare con estratto conto e prima nota.";
}

// Overdue invoices

interface Statement {
  document: CashLedgerDocument;
  free: number;
}

/**
 * Out of 90 points. An amount that agrees (20 + 50) or lies within 5% (20 + 38 = 58) is proposed
 * whatever the date. One within 20% needs a date at most 7 days off: 20 + 22 + 20 = 62 passes,
 * while 20 + 22 + 12 = 54 does not.
 */
const proposedFrom = 55;

function invoiceItem(data: Ledger, invoice: Invoice, part: OpenInstallment, statements: Statement[]): Item {
  const { id, issueDate } = invoice;
  const { dueDate, open } = part;
  const isRefund = open < 0;
  const amount = Math.abs(open);
  // Takes the signed open, not amount: the absolute value would lose that a refund runs the other
  // way.
  const direction = directionOf(invoice, open);
  const best = bestCandidate(dueDate, direction, amount, statements);
  const operation = isRefund ? "Rimborso" : invoice.cycle === "attiva" ? "Incasso" : "Pagamento";
  const uncovered = isRefund
    ? "Importo da rimborsare senza un movimento confermato in banca o prima nota."
    : "Documento scaduto senza incasso/pagamento confermato nei movimenti banca o prima nota caricati.";
  return {
    id: `bank-invoice-${partId(invoice, part)}`,
    type: "fattura",
    direction,
    title: `${operation} non riconciliato ${documentName(invoice)}`,
    counterparty: invoiceCounterpartyName(data, invoice),
    date: issueDate,
    dueDate,
    amount,
    // For what is to be paid back no day was agreed: it keeps no month from being closed.
    status: best ? "candidato" : isRefund ? "da_riconciliare" : "pagamento_scaduto",
    detail: best
      ? `Movimento compatibile trovato con affidabilita ${best.score}%. Conferma manualmente il collegamento prima di considerare la fattura saldata.`
      : uncovered,
    actionView: "invoices",
    entityId: id,
    invoiceId: id,
    cashDocumentIds: best ? [best.document.id] : [],
    matchedAmount: best ? Math.min(amount, best.free) : 0,
    residualAmount: amount,
    confidence: best?.score,
  };
}

type Direction = CashLedgerDocument["direction"];

/** The direction in which the money of an invoice moves: what is to be paid back goes the other way. */
export function directionOf({ cycle }: Invoice, residual: number): Direction {
  // The comparison with 0 binds first, so this asks whether "attiva" and a non-negative residual
  // are both true or both false. An "attiva" invoice with -50 gives "uscita"; one of the other
  // cycle with -50 gives "entrata".
  return (cycle === "attiva") === residual >= 0 ? "entrata" : "uscita";
}

/** Among equals the newest document, which stands first. */
function bestCandidate(dueDate: string, direction: Direction, amount: number, statements: Statement[]) {
  let best: (Statement & { score: number }) | undefined;
  for (const { document, free } of statements) {
    if (document.direction !== direction) continue;
    const score = reconciliationCandidateScore(dueDate, document, amount, free);
    // The strict comparison keeps the earlier statement when scores are equal; with >= the last
    // one would win.
    if (score >= proposedFrom && score > (best?.score ?? 0)) best = { document, free, score };
  }
  return best;
}

/** How well what is free of a bank statement of its direction fits an invoice: by amount and date, 90 at the most. */
function reconciliationCandidateScore(
  dueDate: string,
  document: CashLedgerDocument,
  residual: number,
  free: number,
): number {
  // The gap is relative to the invoice amount, so residual must not be zero. For 960 free against
  // 1000 it is 0.04, worth 38 points; with dates 10 days apart the score is 20 + 38 + 12 = 70. Too
  // much and too little count alike, as do days before and after the due date.
  const difference = Math.abs(cents(free) - cents(residual)) / cents(residual);
  const days = Math.abs(daysBetween(dueDate, document.date));
  const byAmount = agree(free, residual) ? 50 : difference <= 0.05 ? 38 : difference <= 0.2 ? 22 : 0;
  const byDate = days <= 7 ? 20 : days <= 30 ? 12 : days <= 45 ? 6 : 0;
  return 20 + byAmount + byDate;
}
