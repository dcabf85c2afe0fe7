/*
 * Turns the assistant's context into flat rows of one shape, for work to be done, document
 * requests and payment reminders. Work rows come from two sides: closure steps, cards and queue
 * items are mapped directly, while other duties are derived from sale, purchase, request and tax
 * rows. Derived rows get prefixed ids, so they stay distinct from the rows they come from. Nothing
 * here changes the context.
 */
import type { PaymentReminder } from "../../../../shared/contracts";
import { addDaysIso, monthLabel, monthsAfter, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { groupBy } from "../../../../shared/lists";
import { isHandedIn, isKanbanClosed } from "../../../../shared/studio";
import { counted } from "../../../../shared/text";
import { monthNamedIn } from "../../common/named-months";
import { holdsPeriodOpen } from "../../vat/liquidations";
import type { AiContext } from "../context";
import { isAwaited, openF24 } from "../open-work";
import type { Row, RowState } from "../query";
import { purchaseRows, saleRows } from "./documents";
import { monthsPeriod } from "./months";
import { standing } from "./standing";
import { taxRows } from "./taxes";

// What is to be done, and what the firm has asked for.

const blank = { matter: [], kind: [], net: 0, total: 0 } satisfies Partial<Row>;

/** Something to do that has no amount. */
export function workRow(item: Pick<Row, "id" | "companyId" | "title" | "dueDate">, detail = "", isDone = false): Row {
  const { id, companyId, title, dueDate } = item;
  // A finished item is just "done", whatever its due date; the date counts only while it is open.
  const states: RowState[] = isDone ? ["done"] : standing(undefined, dueDate);
  // The spread comes first so that the fields after it win. The kind array is the one in blank,
  // shared between rows, so callers replace it and must not push to it.
  return { ...blank, rows: "work", id, title, companyId, matter: [title, detail], dueDate, states };
}

/** The steps by which months are closed, the cards of the board, and what the work queue asks for. */
export function workRows(context: AiContext): Row[] {
  const steps = context.closureTasks.map(
    (task): Row => ({
      ...workRow(task, task.detail, task.status === "completata"),
      kind: ["closure"],
      date: `${task.period}-01`,
      taxPeriod: monthsPeriod([task.period]),
      reason: task.detail,
    }),
  );
  const cards = context.kanbanCards.map(
    (card): Row => ({
      ...workRow(card, card.description, isKanbanClosed(card.status)),
      kind: ["card"],
      date: card.startDate,
    }),
  );
  // What the queue has of invoices, requests, cards and steps stands among them one by one.
  const told = new Set(steps.map(({ id }) => `closure-${id}`));
  // Matching rests on the id prefix: with a step 7 in the context, the queue item "closure-7" is
  // dropped, while one whose step isn't there stays.
  const items = context.workItems
    .filter(({ documentRequestId, cardId, id }) => !documentRequestId && !cardId && !told.has(id))
    .filter(({ area }) => area !== "sdi" && area !== "fatture")
    .map((item): Row => ({ ...workRow(item, item.detail), reason: item.detail }));
  return [
    ...closuresToBegin(context),
    ...formsToPrepare(context),
    ...invoicesToFinish(context),
    ...awaitedPapers(context),
    ...pressingTaxes(context),
    ...items,
    ...cards,
    ...steps,
  ];
}

/**
 * They fill no list of what is to be done, but whoever asks for closings hears of them, and what holds each up: papers that
 * the client still owes, and invoices that aren't posted.
 */
function closuresToBegin(context: AiContext): Row[] {
  if (context.monthsToClose.length === 0) return [];
  // Cutting to seven characters gives a full date and a bare period the same key: "2024-03-15" and
  // "2024-03" both end in "2024-03". A document without a date matches no month.
  const monthOf = (companyId: string, date = "") => `${companyId} ${date.slice(0, 7)}`;
  const documents = [...saleRows(context), ...purchaseRows(context)];
  const known = new Set(documents.map(({ companyId, date }) => monthOf(companyId, date)));
  const unposted = groupBy(context.invoices.filter(holdsPeriodOpen), ({ companyId, issueDate }) =>
    monthOf(companyId, issueDate),
  );
  // Grouped by company alone, since a request may name no month; the month is compared below.
  const awaited = groupBy(
    requestRows(context).filter(({ states }) => states.includes("missing")),
    ({ companyId }) => companyId,
  );
  return context.monthsToClose.map(({ companyId, period }) => {
    // A request without a period counts for every month its company has to close, one with a
    // period only where that period starts.
    const missing = (awaited.get(companyId) ?? []).flatMap(({ title, taxPeriod }) =>
      taxPeriod && !taxPeriod.from.startsWith(period) ? [] : title,
    );
    const toPost = unposted.get(monthOf(companyId, period))?.length ?? 0;
    // Parts that don't apply are false and drop out, so a month that nothing holds up has an empty
    // reason, and the title falls back to its closing words.
    const reason = [
      !known.has(monthOf(companyId, period)) && "nessun documento",
      missing.length > 0 && `manca ${missing.join(", ")}`,
      toPost > 0 && `${counted(toPost, "fattura", "fatture")} da registrare`,
    ]
      .filter(Boolean)
      .join(", ");
    const title = `Chiusura di ${monthLabel(period)}, non ancora iniziata, ${reason || "fatture tutte registrate"}`;
    return {
      ...workRow({ id: `closure ${companyId} ${period}`, companyId, title }),
      kind: ["closure"],
      date: `${period}-01`,
      taxPeriod: monthsPeriod([period]),
      reason,
      isApart: true,
    };
  });
}

/** "Gli F24 sono pronti?" Of each that is to be paid whether its form is. */
function formsToPrepare(context: AiContext): Row[] {
  return openF24(context).flatMap((item) => {
    if (item.amount === 0) return [];
    // Either sign is enough. It is passed on as isDone, so "done" here speaks of the form and not
    // of the payment.
    const isReady = item.cashDocumentId !== undefined || item.status === "preparato";
    const title = `${item.title}, ${formatEuro(item.amount)}, ${isReady ? "pronto" : "da preparare"}`;
    // "2024-03" gives a tax period; a bare year or any other form leaves it undefined.
    const taxPeriod = /^\d{4}-\d\d$/.test(item.period) ? monthsPeriod([item.period]) : undefined;
    const row = workRow({ ...item, id: `form ${item.id}`, title }, "", isReady);
    return { ...row, kind: ["f24"], taxPeriod, isApart: true };
  });
}

const toDo: Partial<Record<RowState, string>> = {
  refused: "Correggi e rimanda",
  unsent: "Invia allo SDI",
  draft: "Finisci la bozza",
};

function invoicesToFinish(context: AiContext): Row[] {
  return saleRows(context).flatMap((row) => {
    const state = row.states.find((one) => toDo[one]);
    return state ? [{ ...asWork(row), title: `${toDo[state]}: ${row.title}, ${row.partyName}` }] : [];
  });
}

function awaitedPapers(context: AiContext): Row[] {
  return requestRows(context)
    .filter(({ states }) => states.includes("missing"))
    .map((row) => ({ ...asWork(row), dueDate: row.dueDate, title: `Documento da avere: ${row.title}` }));
}

/** What is late and has an amount, or falls due within ten days. */
function pressingTaxes(context: AiContext): Row[] {
  // The tenth day still counts: on 1 March the limit is 11 March. ISO dates compare correctly as
  // strings.
  const soon = addDaysIso(todayUtc(), 10);
  // Late or soon, a tax needs something left to pay; a missing remainder counts as 0, which is why
  // row.left! holds below. Without a due date, the "" default sorts before any limit, so the tax
  // is included.
  return taxRows(context, true)
    .filter(({ states, left, dueDate = "" }) => states.includes("open") && (left ?? 0) > 0 && dueDate <= soon)
    .map((row) => ({ ...asWork(row), dueDate: row.dueDate, title: `Versa ${row.title}, ${formatEuro(row.left!)}` }));
}

/**
 * The due date goes into the states but not onto the row, so callers that want it there set it
 * themselves. Each caller must also replace the empty title. Amounts and party aren't carried
 * over.
 */
function asWork({ id, companyId, matter, dueDate }: Row): Row {
  return {
    ...blank,
    rows: "work",
    id: `work ${id}`,
    companyId,
    matter,
    title: "",
    states: standing(undefined, dueDate),
  };
}

export function requestRows({ documentRequests }: AiContext): Row[] {
  return documentRequests.map((request): Row => {
    const { id, companyId, title, description, dueDate, createdAt, uploadedAt } = request;
    // "Fatture da giugno a settembre"
    const [first, last = first] = title.split(/ a |-/).flatMap((part) => monthNamedIn(part, createdAt) ?? []);
    // Months compare as strings. If the last one is earlier than the first, the span crosses New
    // Year: 2024-11 to 2024-01 becomes 2024-11 to 2025-01. A single named month is both first and
    // last; with none, there is no period.
    return {
      ...blank,
      rows: "requests",
      id,
      title,
      companyId,
      matter: [title, description],
      date: createdAt.slice(0, 10),
      dueDate,
      paidDate: uploadedAt?.slice(0, 10),
      taxPeriod: first ? monthsPeriod([first, last! < first ? monthsAfter(last!, 12) : last!]) : undefined,
      states: isAwaited(request)
        ? ["missing", ...standing(undefined, dueDate)]
        : isHandedIn(request.status)
          ? ["done", "toCheck"]
          : ["done"],
    };
  });
}

/** Whoever asks whom he has reminded means no draft. */
const hasLeft: ReadonlySet<PaymentReminder["status"]> = new Set(["inviato", "incerto"] as const);

export function reminderRows({ reminders, invoices, customers }: AiContext): Row[] {
  const invoiceOf = new Map(invoices.map((invoice) => [invoice.id, invoice]));
  const nameOf = new Map(customers.map(({ id, denominazione }) => [id, denominazione]));
  return reminders.map(({ id, companyId, invoiceId, subject, status, createdAt, sentAt }): Row => {
    // A reminder whose invoice isn't in the context still gives a row, without a party id.
    const partyId = invoiceOf.get(invoiceId)?.customerId;
    // "incerto" counts as sent, yet only "inviato" leaves the subject bare, so the doubt shows in
    // the title. Any other status is open and set apart, dated by its creation if it has no
    // sending time.
    return {
      ...blank,
      rows: "reminders",
      id,
      documentId: invoiceId,
      title: status === "inviato" ? subject : `${subject} (${status.replaceAll("_", " ")})`,
      companyId,
      partyId,
      partyName: nameOf.get(partyId ?? ""),
      date: (sentAt ?? createdAt).slice(0, 10),
      ...(hasLeft.has(status) ? { states: ["sent", "done"] } : { states: ["unsent", "open"], isApart: true }),
    };
  });
}
