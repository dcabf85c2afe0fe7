/*
 * Turns invoices, items entered by hand, cash documents and ledger entries into rows of one shape,
 * so that sales, purchases, results and money moved can be asked about alike. Credit notes are set
 * off first, over all invoices of the context, because what is left, the states and the open
 * instalments follow from that. Payments begin with the finished invoice rows and put their own
 * dates and amounts in place of the document's; results begin with sales and purchases and give
 * them a sign. Invoice rows are kept between calls and shared, so whoever needs other values
 * copies them.
 */
import { isStaffAccount } from "../../../../shared/accounts";
import {
  canPostInvoiceAccounting,
  invoiceAccountingSign,
  invoiceLineTaxable,
  isEconomicallyRelevantInvoice,
  isOwed,
  isVatRelevantInvoice,
  openAmount,
  openInstallments,
} from "../../../../shared/amounts";
import { cashDocumentTypeLabel, openCashAmount } from "../../../../shared/cash";
import type {
  CashLedgerDocument,
  Counterparty,
  F24Row,
  Invoice,
  InvoiceCycle,
  InvoiceLine,
  LedgerAccount,
  ManagementItem,
  SdiLogEntry,
  SettledInvoice,
} from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import {
  invoiceTitle,
  isFlatRateInvoice,
  isRevenue,
  isToReplace,
  isToSend,
  lastDayToSend,
} from "../../../../shared/invoices";
import { ascending, concatenated, groupBy } from "../../../../shared/lists";
import { chargedLines, resultOfLine } from "../../../../shared/management";
import { exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import { f24Rows, f24Total, isOfVat } from "../../../../shared/taxes";
import { recordsById, remembered } from "../../../storage/remember";
import { invoiceCounterpartyName } from "../../common/counterparties";
import { instalmentIn } from "../../taxes/instalments";
import type { AiContext } from "../context";
import type { Kind, Row, RowPart, RowState } from "../query";
import { formatIsoDate } from "../text";
import { accountLabel } from "./accounts";
import { entryRows, movedEntries } from "./entries";
import { monthPaidFor } from "./months";
import { standing } from "./standing";

// Invoices, and what was sold or bought without one.

const kindOfType: Record<string, Kind> = { TD04: "creditNote", TD05: "debitNote" };

/**
 * The order of the returns matters: an archived invoice has no state at all, and a draft or a
 * refused one leaves before due dates and posting are looked at, so it gets neither the states of
 * "standing" nor "unposted".
 */
function statesOf(invoice: Invoice, left: number, dueDate: string, paid = 0): RowState[] {
  const { cycle, state, sdiState } = invoice;
  if (state === "archiviata") return [];
  // What was collected on a refused invoice is open until the one in its place is sent.
  const collected: RowState[] = left < 0 ? ["open"] : [];
  if (state === "bozza") return cycle === "attiva" ? ["draft", "unsent", ...collected] : ["draft"];
  if (isToReplace(invoice)) return ["refused", "unsent", ...collected];
  const exchange: RowState[] = cycle === "passiva" ? [] : sdiState === "non_inviata" ? ["unsent"] : ["sent"];
  // What a credit note takes off is kept as "credited", not as "paid", so a note alone makes no
  // invoice paid in part. Instalments are asked about without "paid" and never get this state.
  const inPart: RowState[] = left > 0 && paid > 0 ? ["inPart"] : [];
  const money = isOwed(invoice) ? [...standing(left, dueDate), ...inPart] : [];
  return [...exchange, ...money, ...(canPostInvoiceAccounting(invoice) ? (["unposted"] as const) : [])];
}

/** The rows made before, while all that they tell is the same: there may be many thousands. */
const knownRows = remembered(
  (_customers: Counterparty[], _accounts: LedgerAccount[], _today: string) =>
    new WeakMap<Invoice, { settled: SettledInvoice | undefined; row: Row }>(),
);

type Settled = SettledInvoice & Pick<Row, "setOff">;

/**
 * A note lowers only what the same party owes in the same company and the same cycle: one on a
 * sale never touches a purchase.
 */
const accountOf = ({ companyId, cycle, customerId }: Invoice) => `${companyId} ${cycle} ${customerId}`;

/**
 * How far each is settled. A credit note that names no invoice is taken off what its party owes, the oldest first, as the
 * balance has it: whoever gets back what he owes, owes nothing.
 */
const settledWithNotes = remembered((invoices: Invoice[], settledInvoices: SettledInvoice[]) => {
  // A map of its own, which takeOff may write to. The records in it are replaced and not changed,
  // so the settled invoices of the context stay as they came.
  const settled = new Map<string | undefined, Settled>(recordsById(settledInvoices));
  // Looks into the map at each call, so that what one note took off is already gone when the next
  // amount is worked out.
  const leftOf = (invoice: Invoice) => openAmount(invoice, settled.get(invoice.id));
  // Called twice for each amount, above zero for the invoice and below zero for the note, so that
  // both come nearer to nothing left. Each keeps the other's title and date, and a document
  // without payments starts from zero.
  const takeOff = ({ id, companyId }: Invoice, other: Invoice, amount: number) => {
    const { credited = 0, setOff = [], ...own } = settled.get(id) ?? { id, companyId, paid: 0, installments: {} };
    const part = { title: invoiceTitle(other), date: other.issueDate, amount };
    settled.set(id, { ...own, credited: roundMoney(credited + amount), setOff: [...setOff, part] });
  };
  const notes = invoices.filter((one) => one.type === "TD04" && one.customerId && leftOf(one) < 0);
  const accounts = new Set(notes.map(accountOf));
  const owed = invoices.filter((one) => one.type !== "TD04" && accounts.has(accountOf(one)));
  // Sorted before grouping, so that the debts of an account are met by due date.
  const byAccount = groupBy(owed.toSorted(ascending(({ dueDate }) => dueDate)), accountOf);
  for (const note of notes) {
    for (const invoice of byAccount.get(accountOf(note)) ?? []) {
      // A note of 150 against debts of 100 and 80 takes 100 from the first and 50 from the second,
      // which keeps 30. Then the note has nothing left, the amount is 0 and further invoices are
      // passed over.
      const amount = Math.min(leftOf(invoice), -leftOf(note));
      if (amount <= 0) continue;
      takeOff(invoice, note, amount);
      takeOff(note, invoice, -amount);
    }
  }
  return settled;
});

/**
 * Gives one row for each invoice, in the same order: invoicePayments finds the invoice of a row by
 * its place. Notes are set off over the whole context even when only a few invoices are asked for,
 * as the note may not be among them.
 */
export function invoiceRows(invoices: readonly Invoice[], context: AiContext): Row[] {
  const { refusals } = context;
  const known = knownRows(context.customers, context.accounts, todayUtc());
  const settledInvoices = settledWithNotes(context.invoices, context.settledInvoices);
  return invoices.map((invoice) => {
    const settled = settledInvoices.get(invoice.id);
    const refusal = refusals.get(invoice.id);
    const reason = refusal?.message;
    const last = known.get(invoice);
    // The settled record is compared as an object and the invoice is the key of the map, so a
    // change must come as a new object: an invoice altered in place would keep its old row.
    if (last && last.settled === settled && last.row.reason === reason) return last.row;
    const row = newInvoiceRow(invoice, settled, refusal, context);
    known.set(invoice, { settled, row });
    return row;
  });
}

function newInvoiceRow(
  invoice: Invoice,
  settled: Settled | undefined,
  refusal: SdiLogEntry | undefined,
  context: AiContext,
): Row {
  const { id, companyId, cycle, type, number, issueDate, dueDate, installments, causale = "" } = invoice;
  // An invoice that came from elsewhere has its refusal only among the answers of the exchange system.
  const refusedAt = invoice.refusedAt ?? refusal?.occurredAt;
  const { relatedInvoiceNumber } = invoice;
  const left = openAmount(invoice, settled);
  // Goes onto net, total and withheld, but not onto what is left, which openAmount already gives
  // with its own sign: below zero for a note still to be used.
  const sign = invoiceAccountingSign(invoice);
  const party = invoiceCounterpartyName(context, invoice);
  const booked = bookedOn(invoice, context);
  const corrected = relatedInvoiceNumber ? [`sulla fattura ${relatedInvoiceNumber}`] : [];
  // Empty unless several instalments were agreed and something is open; then the first open one
  // gives the row its due date. If that is the second and nothing of it is paid, duesPaid is 1; if
  // part of it is paid, duesPaid stays undefined.
  const dues = installments.length > 1 && left > 0 ? openInstallments(invoice, settled, left) : [];
  return {
    rows: cycle === "attiva" ? "sales" : "purchases",
    id,
    documentId: id,
    title: `${invoiceTitle(invoice)} del ${formatIsoDate(issueDate)}`,
    companyId,
    partyId: invoice.customerId || party,
    partyName: party,
    matter: concatenated([...booked.map(wordsOf), [causale]]),
    kind: [kindOfType[type] ?? "invoice"],
    date: issueDate,
    dueDate: dues[0]?.dueDate ?? dueDate,
    sendBy: isToSend(invoice) ? lastDayToSend({ ...invoice, refusedAt }) : undefined,
    paidDate: left === 0 ? settled?.lastPaidOn : undefined,
    net: sign * invoice.imponibile,
    total: sign * invoice.totale,
    left,
    states: statesOf(invoice, left, dues[0]?.dueDate ?? dueDate, settled?.paid),
    setOff: settled?.setOff,
    withheld: sign * (invoice.withholding?.amount ?? 0),
    isApart: !isEconomicallyRelevantInvoice(invoice),
    reason: refusal?.message,
    fields: {
      number,
      party,
      account: booked.map(({ account }) => account).join(", "),
      purpose: [...new Set(invoice.lines.map(({ description }) => description)), ...corrected].join(", "),
    },
    parts: invoice.lines.length > 1 ? booked.flatMap((one) => partsOf(invoice, one)) : undefined,
    duesPaid: dues[0] && dues[0].open === dues[0].amount ? dues[0].place - 1 : undefined,
    dues:
      dues.length > 0
        ? dues.map((one) => ({
            id: `${id} ${one.id}`,
            dueDate: one.dueDate,
            left: one.open,
            states: statesOf(invoice, one.open, one.dueDate),
          }))
        : undefined,
  };
}

/**
 * Lines of an invoice that share an account, which is given by its label and not by its bare code.
 */
interface Booked {
  account: string;
  lines: InvoiceLine[];
}

/** The accounts that an invoice goes onto. */
function bookedOn({ lines }: Invoice, context: AiContext): Booked[] {
  const [first] = lines;
  // This also holds for an invoice without lines, which gets one entry with no lines in it, so the
  // row can be made all the same.
  if (lines.every(({ accountCode }) => accountCode === first?.accountCode))
    return [{ account: accountLabel(context, first?.accountCode), lines }];
  const groups = groupBy(lines, ({ accountCode }) => accountCode);
  return [...groups].map(([code, own]) => ({ account: accountLabel(context, code), lines: own }));
}

function wordsOf({ account, lines }: Booked): string[] {
  return [account].concat(lines.map(({ description }) => description));
}

/** What each line of an invoice puts on its account. Its VAT is shared out by their amounts. */
function partsOf(invoice: Invoice, { account, lines }: Booked): RowPart[] {
  // With 1,000 net and 1,220 in total the factor is 1.22, and a line of 100 counts 122. Lines at
  // different rates all get this average. A net of zero can't be divided by, so there the line's
  // own amount stands.
  const withVat = invoice.imponibile === 0 ? 1 : invoice.totale / invoice.imponibile;
  return lines.map((line) => {
    const net = invoiceAccountingSign(invoice) * invoiceLineTaxable(line);
    return { account, matter: wordsOf({ account, lines: [line] }), net, total: net * withVat };
  });
}

/** What was bought or sold without an invoice: receipts, a shop's takings, what is entered by hand. */
function itemRow(item: ManagementItem, document: CashLedgerDocument | undefined, context: AiContext): Row {
  const { id, companyId, date, type, category, description, accountCode } = item;
  // An empty name becomes undefined, so that no row has a party called "".
  const party = document?.subjectName || undefined;
  const total = document?.total ?? item.amount;
  // Without a cash document nothing can be open: the item counts as paid in full on its own date,
  // which is also its due date.
  const left = document ? openCashAmount(document) : 0;
  const dueDate = document?.dueDate ?? date;
  const account = accountLabel(context, accountCode);
  return {
    rows: type === "ricavo" ? "sales" : "purchases",
    id,
    title: `${document ? cashDocumentTypeLabel(document.type) : description} del ${formatIsoDate(date)}`,
    companyId,
    partyId: document?.subjectId || party,
    partyName: party,
    matter: [account, category, description],
    kind: accountCode && isStaffAccount(accountCode) ? ["receipt", "dipendenti"] : ["receipt"],
    date,
    dueDate,
    paidDate: left === 0 ? document?.paidAt || date : undefined,
    net: document?.amount ?? item.amount,
    total,
    left,
    states: standing(left, dueDate),
    fields: { party, account, purpose: description },
  };
}

/**
 * If several documents name the same item, the last one in the list is taken.
 */
const itemDocuments = remembered(
  (documents: CashLedgerDocument[]) => new Map(documents.map((document) => [document.managementItemId, document])),
);

/**
 * The cycle of invoices and the type of items say the same in different words: "attiva" goes with
 * "ricavo", "passiva" with "costo". The rows come source by source, not by date.
 */
function documentRows(cycle: InvoiceCycle, context: AiContext): Row[] {
  const type = cycle === "attiva" ? "ricavo" : "costo";
  const invoices = context.invoices.filter((invoice) => invoice.cycle === cycle);
  return [
    ...invoiceRows(invoices, context),
    ...context.costRevenueItems
      .filter((item) => item.type === type)
      .map((item) => itemRow(item, itemDocuments(context.cashDocuments).get(item.id), context)),
    ...entryRows(cycle, context),
  ];
}

export const saleRows = (context: AiContext) => documentRows("attiva", context);
export const purchaseRows = (context: AiContext) => documentRows("passiva", context);

/** What each document adds to the result, costs below zero, as the view of costs and revenues has it. */
export function resultRows(context: AiContext): Row[] {
  // A row of an invoice or an item has that record's id, which is how the loop below gets back
  // from the row to the record.
  const invoices = recordsById(context.invoices);
  const items = recordsById(context.costRevenueItems);
  const all = [...saleRows(context), ...purchaseRows(context), ...entryRows("passiva", context, true)];
  const documents = all.map((row) => {
    const invoice = invoices.get(row.id);
    const isEarned = invoice ? isRevenue(invoice) : row.rows === "sales";
    const sign = isEarned ? 1 : -1;
    // An invoice counts with its charged lines and an item with its own amount, even where its row
    // shows the cash document's; other rows keep their net. A purchase of 100 gives -100, and
    // where invoiceAccountingSign is negative the two signs make it +100.
    const net = sign * (invoice ? resultOf(invoice, context) : (items.get(row.id)?.amount ?? row.net));
    const kind: Kind[] = [isEarned ? "revenue" : "cost"];
    // VAT that isn't deducted is a cost, also where nothing else is.
    const isApart = row.isApart && !(invoice && net !== 0 && isVatRelevantInvoice(invoice));
    // A copy, since invoice rows are shared. The total is set to the net and the parts are
    // dropped, because both still hold the amounts of the document and not those of the result.
    return { ...row, rows: "result" as const, kind, net, total: net, parts: undefined, isApart };
  });
  // These have no cash document and are costs whatever type the item has, so kind and amounts of
  // itemRow are overwritten.
  const assets = context.assetCosts.map((item) => ({
    ...itemRow(item, undefined, context),
    rows: "result" as const,
    kind: ["cost" as const],
    net: -item.amount,
    total: -item.amount,
  }));
  return [...documents, ...assets];
}

function resultOf(invoice: Invoice, context: AiContext): number {
  // Asked of the invoice's own company, as the context may hold several.
  const flatRate = isFlatRateInvoice(context.companies.get(invoice.companyId), invoice);
  const charged = sumMoney(chargedLines(invoice), (line) => resultOfLine(invoice, line, flatRate));
  return invoiceAccountingSign(invoice) * charged;
}

/** A receipt that was entered as paid has no payments of its own. */
function paymentsOf({ payments, paymentStatus, paidAt, date, total: amount }: CashLedgerDocument) {
  // An empty list of payments is kept as it is: only where there is no list at all does the status
  // decide.
  return payments ?? (paymentStatus === "pagato" ? [{ date: paidAt || date, amount }] : []);
}

/** A form may pay several taxes, each with its part of the money. */
function paidWith(document: CashLedgerDocument, context: AiContext): { kind: Kind[]; share: number }[] {
  const rows = document.type === "f24" ? (context.f24Rows.get(document.id) ?? f24Rows(document)) : [];
  // The whole amount stays in one piece when there are no taxes to share it among.
  if (rows.length === 0) return [{ kind: [document.type === "f24" ? "f24" : "receipt"], share: 1 }];
  const kindOf = ({ tax }: F24Row): Kind[] =>
    isOfVat({ tax }) ? ["iva"] : (["ritenute", "inps", "inail"] as const).filter((kind) => tax.startsWith(kind));
  // A form with 600 of VAT and 400 of INPS has shares of 0.6 and 0.4, so a payment of 500 becomes
  // 300 and 200. A tax of no known kind is left with "f24" alone.
  return rows.map((row) => ({ kind: ["f24", ...kindOf(row)], share: row.amount / f24Total(rows) }));
}

function wasLate(date: string, dueDate: string | undefined): RowState[] {
  // Paid on the due date itself is still in time, and without a due date nothing is late.
  return dueDate && date > dueDate ? ["late"] : [];
}

/** Each payment of an invoice. */
export function invoicePayments(invoices: readonly Invoice[], context: AiContext): Row[] {
  const { payments } = context;
  // Filtered before the rows are made, so that each row surely has payments and its place is also
  // that of its invoice.
  const paid = invoices.filter(({ id }) => payments.has(id));
  return invoiceRows(paid, context).flatMap((row, place) => {
    // The order by date gives each payment its number in the id and decides which instalment it is
    // held against.
    const own = payments.get(row.id)!.toSorted(ascending(({ date }) => date));
    const days = daysOfInstalments(paid[place]!, own);
    return own.map(({ date, amount }, number): Row => {
      // Told of the invoice as it stands now: while something is open, all its payments have
      // "inPart", the first as well as the last.
      const isInPart = exceeds(row.left ?? 0, 0);
      const dueDate = days[number] ?? row.dueDate;
      // What is withheld is shared out by amount: of 200 on an amount due of 1,000, a payment of
      // 500 carries 100. What tells of the open document, such as "left" and "dues", is cleared,
      // since a payment has nothing open.
      return {
        ...row,
        dueDate,
        rows: row.rows === "sales" ? "collections" : "payments",
        id: `${row.id} ${number}`,
        date,
        billedOn: row.date,
        paidDate: date,
        net: amount,
        total: amount,
        // A customer keeps it back when he pays.
        withheld: roundMoney(((row.withheld ?? 0) * amount) / (paid[place]!.amountDue || amount)),
        ...{ left: undefined, setOff: undefined, dues: undefined, parts: undefined },
        isApart: false,
        states: ["paid", ...wasLate(date, dueDate), ...(isInPart ? (["inPart"] as const) : [])],
      };
    });
  });
}

/** Each payment is held against the day of the instalment that it begins with: the oldest is paid first. */
function daysOfInstalments({ installments }: Invoice, payments: readonly { amount: number }[]): (string | undefined)[] {
  // With an empty list every payment falls back to the due date of the row.
  if (installments.length < 2) return [];
  const inOrder = installments.toSorted(ascending(({ dueDate }) => dueDate));
  // Running totals: three instalments of 100 end at 100, 200 and 300.
  const ends = inOrder.map((_, place) => sumMoney(inOrder.slice(0, place + 1), ({ amount }) => amount));
  return payments.map((_, place) => {
    const before = sumMoney(payments.slice(0, place), ({ amount }) => amount);
    // Payments of 100, 150 and 50 have 0, 100 and 250 before them and so begin with the first,
    // second and third instalment. An end that is just reached is passed over, being paid already.
    // Money beyond the last end finds no instalment and gives undefined.
    return inOrder[ends.findIndex((end) => exceeds(end, before))]?.dueDate;
  });
}

/** Money that came in or went out for invoices, receipts and taxes. */
export function movedRows(cycle: InvoiceCycle, context: AiContext): Row[] {
  const [rows, direction] =
    cycle === "attiva" ? (["collections", "entrata"] as const) : (["payments", "uscita"] as const);
  const ofInvoices = invoicePayments(
    context.invoices.filter((invoice) => invoice.cycle === cycle),
    context,
  );
  const others = context.cashDocuments
    .filter((document) => document.direction === direction && document.type !== "estratto_conto")
    .flatMap((document): Row[] => {
      const { id, companyId, type, subjectId, subjectName, description, dueDate, accountCode } = document;
      // Each payment is split by tax, so two payments of a form with three taxes make six rows.
      const paid = paymentsOf(document).flatMap((payment) =>
        paidWith(document, context).map(({ kind, share }) => ({
          ...payment,
          kind,
          amount: roundMoney(payment.amount * share),
        })),
      );
      // The place runs over payments and taxes together, which keeps the ids within a document
      // apart. The document has one due date, so each payment is held against that, and the tax
      // period and instalment are read from its description.
      return paid.map(({ date, amount, kind }, place) => ({
        rows,
        id: `${id} ${place}`,
        documentId: id,
        title: `${cashDocumentTypeLabel(type)}: ${description}`,
        companyId,
        partyId: subjectId || subjectName,
        partyName: subjectName,
        matter: [description, accountLabel(context, accountCode)],
        kind,
        date,
        dueDate,
        paidDate: date,
        taxPeriod: monthPaidFor(description, date),
        instalment: type === "f24" ? instalmentIn(description)?.number : undefined,
        net: amount,
        total: amount,
        states: ["paid", ...wasLate(date, dueDate)],
      }));
    });
  return [...ofInvoices, ...others, ...movedEntries(cycle, context)];
}
