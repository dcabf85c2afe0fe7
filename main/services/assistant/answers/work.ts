/*
 * Words Italian answers about work that waits: the day's tasks, the board, documents asked of
 * clients and texts to copy to them. The answer functions take the parsed question, the session
 * context or both, draw the open items from the filters in open-work, then select, sort and group
 * them into sentences. Today's answer is built from one task list, while the answers about
 * requests share a matcher that finds a request by the words of its title. The answers to
 * questions about tasks and requests also carry a summary in parts, built separately from the same
 * context. Nothing here keeps state between calls, and sorting is done on fresh arrays so that the
 * context keeps its order.
 */
import { canPostInvoiceAccounting } from "../../../../shared/amounts";
import type {
  F24OperationalItem,
  Invoice,
  InvoiceCycle,
  StudioDocumentRequest,
  WorkItem,
} from "../../../../shared/contracts";
import { addDaysIso, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { documentName, isToReplace } from "../../../../shared/invoices";
import { ascending, descending, groupBy, ifAny } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import { isUrgent } from "../../../../shared/studio";
import { counted } from "../../../../shared/text";
import { hasAttachment } from "../../common/attachments";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import {
  awaitedRequests,
  interestLeft,
  invoicesToSend,
  isOverdue,
  openCards,
  openDeadlines,
  openF24,
  openRequests,
} from "../open-work";
import { isWithin } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import { type Answer, placeOf } from "./answer";
import { dueText, isDueBy } from "./due";
import { listOf, readLine, speaksOf, sumsOf } from "./invoices";
import { firstAndMore, firstOf, missingDataSummary, type OperationalAnswerParts, professionalLine } from "./parts";
import { worksInStudio } from "./studio";
import { asksWhen, asksWho, asksYesOrNo } from "./verdict";

// What there is to do: today's work, the board, documents that clients hand in.

interface Task {
  /**
   * Also the key by which tasks are merged into one line, so whatever must keep two tasks apart,
   * such as an amount or a date, has to be part of the wording.
   */
  text: string;
  /** What has none comes last. */
  dueDate?: string;
  /**
   * Kept out of the text, so that the same task of several clients still merges; the name is put
   * in front later, where there is more than one company.
   */
  companyId: string;
  /** Whether each day that it waits costs money. */
  isCostly?: boolean;
}

/** What waits, one by one, by the day on which it is wanted: what is late stands first. */
export function todayAnswer(reading: Reading, context: AiContext): Answer {
  // The time and the words come from the nested reading where there is one, but overdue and pick
  // are still taken from the outer one.
  const { dueTime, plain } = reading.itself ?? reading;
  // "Cosa devo fare entro il 20?" leaves out what has time until later, "e domani?" what isn't wanted then.
  const until = dueTime && dueTime.period.to > todayUtc() ? dueTime.period.to : undefined;
  // Asked on 10 March, "entro il 20" sets until to the 20th and leaves ahead undefined, since
  // isUntil holds. "Domani" sets both: until is the 11th and ahead is the period that starts on
  // the 11th. A period that has already begun gives no ahead.
  const ahead = dueTime && !dueTime.isUntil && dueTime.period.from > todayUtc() ? dueTime.period : undefined;
  const { companies, companyCount, invoices } = context;
  // Overdue money of one invoice cycle, "attiva" for what clients owe and "passiva" for what is
  // owed to suppliers.
  const late = (asked: InvoiceCycle) =>
    sumsOf(
      invoices.filter(({ cycle }) => cycle === asked),
      context,
    ).overdue;
  const nameOf = ({ companyId }: Task) => companies.get(companyId)?.ragioneSociale ?? "";
  // What several clients have to do by the same day is one line.
  const all = tasksOf(context, until).sort(ascending(({ dueDate }) => dueDate ?? "9999"));
  // "Beta e indietro con qualcosa?"
  const isOfLate = reading.overdue !== undefined && !ahead;
  // Undated tasks count as "9999". They stay in the plain list but drop out when the question is
  // about what is late, where a task due today still counts.
  const wanted = all.filter(({ dueDate = "9999" }) =>
    ahead ? isWithin(ahead, dueDate) : !isOfLate || dueDate <= todayUtc(),
  );
  // The list is already in date order, so this is the earliest task that costs money by waiting,
  // and otherwise the earliest of all. It is undefined when there are no tasks, and the question
  // then falls through to the list.
  const urgent = all.find(({ isCostly }) => isCostly) ?? all[0];
  if ((reading.pick === "urgent" || /\b(?:il|la) prim[ao]\b/.test(plain)) && urgent && !ahead) {
    return {
      said: `La cosa piu urgente: ${companyCount > 1 ? `${nameOf(urgent)}: ` : ""}${urgent.text}.`,
      parts: todayState(context),
    };
  }
  // Grouping comes after the date sort, so that lines follow the day of the first task in them.
  const tasks = groupBy(wanted, ({ text }) => text);
  // With several companies a line starts with up to four client names. The two money lines are
  // added for a single company only, and not for a question about a coming period. They yield
  // false when nothing is overdue, which the filter at the end removes.
  const lines = [
    ...[...tasks].map(([text, those]) =>
      companyCount > 1 ? `${firstAndMore(those, 4, nameOf, "altri")}: ${text}` : text,
    ),
    // Its clients' money is no work of the firm.
    ...(companyCount === 1 && !ahead
      ? [
          exceeds(late("attiva"), 0) && `sollecita i clienti: scaduti ${formatEuro(late("attiva"))}`,
          exceeds(late("passiva"), 0) && `paga i fornitori: scaduti ${formatEuro(late("passiva"))}`,
        ]
      : []),
  ].filter((one): one is string => Boolean(one));
  // Whatever falls after the period was already dropped through until, so the tasks left out here
  // are earlier than the period or undated. The sentence keeps them from going unnoticed.
  const others = ahead && all.length > wanted.length ? ` Resta poi cio che e gia da fare oggi.` : "";
  // The figure counts lines and not tasks: three clients with the same task make one. A yes or no
  // is given only where the question was about what is late.
  return {
    verdict: isOfLate && asksYesOrNo(reading) ? (lines.length > 0 ? "Si" : "No") : undefined,
    said: `${readLine(ahead?.label, isOfLate ? "in ritardo" : "da fare", dueTime?.isUntil && until && `entro il ${formatIsoDate(until)}`)}: ${lines.length || (ahead ? "niente in scadenza" : "niente di aperto")}.${others}${listOf(lines, (one) => one, "altre", 20)}`,
    amount: lines.length,
    parts: todayState(context),
  };
}

/**
 * Collects tasks from invoices, payments, requests and deadlines, in no order by date; the caller
 * sorts them. Without until, payments and deadlines reach ten days ahead, while drafts, invoices
 * to send and awaited requests have no such limit.
 */
function tasksOf(context: AiContext, until?: string): Task[] {
  const { invoices } = context;
  const today = todayUtc();
  const soon = until ?? addDaysIso(today, 10);
  // ISO dates compare correctly as text. Asked on 2025-03-10 without until, the limit is
  // 2025-03-20, and that day still belongs to it. Overdue items pass as well, because there is no
  // lower bound.
  const isSoon = ({ dueDate }: { dueDate: string }) => dueDate <= soon;
  const nameOf = (invoice: Invoice) => `${documentName(invoice)} (${invoiceCounterpartyName(context, invoice)})`;
  const by = (dueDate: string | undefined) =>
    dueDate ? `, ${isOverdue({ dueDate }) ? "in ritardo dal" : "entro il"} ${formatIsoDate(dueDate)}` : "";
  const issued = invoices.filter(({ cycle, state }) => cycle === "attiva" && state !== "archiviata");
  const payments = openF24(context).filter((item) => item.amount > 0 && isSoon(item));
  // Largest amount first, which sets the order inside the one payment line of each company and
  // also which due date that line takes.
  const overdue = payments.filter(isOverdue).sort(descending(({ amount }) => amount));
  const interest = groupBy(interestLeft(context), companyOf);
  const late = groupBy(overdue, companyOf);
  // Deadlines that already stand in the list as a payment with an amount. They are skipped further
  // down, or the same duty would be told twice.
  const paidWith = new Set(payments.map(({ fiscalDeadlineId }) => fiscalDeadlineId));
  // Posting is work of the firm, so whoever doesn't work in the studio gets no such task.
  const toPost = worksInStudio(context) ? [...groupBy(invoices.filter(canPostInvoiceAccounting), companyOf)] : [];
  // A rejected invoice is given today as its date, which places it among what is wanted now and
  // lets it count when late work is asked for. Drafts, interest and postings carry no date and
  // therefore come last.
  const tasks: Task[] = [
    ...issued.filter(isToReplace).map((invoice) => ({
      text: `correggi e rimanda la fattura ${nameOf(invoice)}, scartata dallo SDI`,
      dueDate: today,
      companyId: invoice.companyId,
    })),
    ...issued
      .filter(({ state, sdiState }) => state === "bozza" && sdiState === "non_inviata")
      .map((invoice) => ({ text: `finisci la bozza ${nameOf(invoice)}`, companyId: invoice.companyId })),
    ...invoicesToSend(context).map(({ invoice, dueDate }) => ({
      text: `invia la fattura ${nameOf(invoice)}${by(dueDate)}`,
      dueDate,
      companyId: invoice.companyId,
    })),
    ...[...late].map(([companyId, those]) => ({
      text: `paga ${those.map(({ title, amount, dueDate }) => `${title} ${formatEuro(amount)}, scaduto il ${formatIsoDate(dueDate)}`).join("; ")}`,
      dueDate: those[0]!.dueDate,
      companyId,
      isCostly: true,
    })),
    ...[...interest].map(([companyId, those]) => ({
      text: `paga l'interesse dell'1% rimasto su ${counted(those.length, "F24", "F24")} dell'IVA: ${formatEuro(sumMoney(those, ({ toPay }) => toPay))}`,
      companyId,
    })),
    ...payments
      .filter((item) => !isOverdue(item))
      .map(({ title, amount, dueDate, companyId }) => ({
        text: `paga ${title} ${formatEuro(amount)}, entro il ${formatIsoDate(dueDate)}`,
        dueDate,
        companyId,
      })),
    ...awaitedRequests(context).map(({ title, dueDate, companyId }) => ({
      text: `${worksInStudio(context) ? "sollecita il documento" : "manda allo studio"}: ${title}${by(dueDate)}`,
      dueDate,
      companyId,
    })),
    // What has long passed without an amount alarms for nothing.
    ...openDeadlines(context)
      .filter((item) => isSoon(item) && !isOverdue(item) && !paidWith.has(item.id))
      .map(({ title, dueDate, companyId }) => ({ text: `${title}${by(dueDate)}`, dueDate, companyId })),
    ...toPost.map(([companyId, { length }]) => ({
      text: `registra in contabilita ${counted(length, "fattura", "fatture")}`,
      companyId,
    })),
  ];
  // Undated tasks stay even when a last day is given, since nothing says that they can wait beyond
  // it.
  return tasks.filter(({ dueDate }) => !until || !dueDate || dueDate <= until);
}

const companyOf = ({ companyId }: { companyId: string }) => companyId;

/** The work queue holds what the user may see, the most urgent first. */
function todayState(context: AiContext): OperationalAnswerParts {
  // The VAT of a period that still runs can wait.
  const month = todayUtc().slice(0, 7);
  // In March 2025 an entityId of "2025-03" or later can wait and "2025-02" can't. A VAT item
  // without an id compares as empty text, which is lower than any month, so it keeps its place.
  const canWait = ({ entityType, entityId }: WorkItem) => entityType === "vat" && (entityId ?? "") >= month;
  // The sort is stable: it only moves what can wait behind the rest, and both halves keep the
  // order of the queue. A copy is sorted, since the context is shared with other answers.
  const workItems = context.workItems.toSorted(ascending((item) => Number(canWait(item))));
  const [first] = workItems;
  // An empty queue has no first item from which to word the next step, so it gets fixed sentences.
  if (!first) {
    return {
      situation: "Priorita operative: non risultano attivita aperte nei dati visibili della sessione.",
      missing:
        "Nessuna mancanza operativa e stata rilevata dai controlli disponibili; potrebbero esistere documenti non ancora caricati nell'app.",
      action: "Controlla nuove fatture, scadenze e richieste prima di chiudere la giornata.",
      professional: professionalLine(context, false),
    };
  }
  const top = firstOf(workItems, 4, ({ companyName, title }) => `${companyName}: ${title}`);
  return {
    situation: `Priorita operative: ${workItems.length} attivita visibili. In ordine: ${top}.`,
    missing: missingDataSummary(context),
    action: `${first.actionLabel} per ${first.companyName}, poi passa alla priorita successiva.`,
    professional: professionalLine(context, workItems.some(isUrgent)),
  };
}

/**
 * One line for the board. Zero open cards read "nessuna", and the overdue count is added only if
 * there are some.
 */
export function boardLead(context: AiContext): string {
  const open = openCards(context);
  return `Attivita aperte in bacheca: ${open.length || "nessuna"}${ifAny(open.filter(isOverdue), (count) => `, scadute ${count}`).join("")}.`;
}

export function kanbanAnswer(context: AiContext): OperationalAnswerParts {
  const open = openCards(context);
  const overdue = open.filter(isOverdue);
  // A card counts as unassigned only if it lacks both the named assignee and the linked user;
  // either one is enough to take it off this list.
  const unassigned = open.filter(({ assignee, assignedUserId }) => assignee === "nessuno" && !assignedUserId);
  // The next step goes to an overdue card first, then to an unassigned one. Advice in general
  // terms is left for when there is neither.
  return {
    situation: `${open.length} schede Kanban aperte, ${overdue.length} scadute e ${unassigned.length} non assegnate.`,
    missing:
      open.length > 0
        ? "Le schede senza scadenza, responsabile o collegamento al documento riducono la tracciabilita del lavoro."
        : "Non risultano attivita aperte nella bacheca visibile.",
    action: overdue[0]
      ? `Apri '${overdue[0].title}', assegna un responsabile e aggiorna stato e scadenza.`
      : unassigned[0]
        ? `Assegna '${unassigned[0].title}' al responsabile corretto.`
        : "Crea o aggiorna le schede solo per attivita concrete e verificabili.",
    professional: professionalLine(context, overdue.some(isUrgent)),
  };
}

/** What a client is asked for, or what the firm waits for: all of it, what is named, or what is wanted by some day. */
export function requestsAnswer(reading: Reading, context: AiContext): Answer {
  const { overdue, isAhead, pick } = reading;
  // "Mi ha chiesto qualcosa ultimamente?" is asked of what is still awaited.
  const dueTime = /\bultim(?:amente|i tempi)\b/.test(plainText(reading.text)) ? undefined : reading.dueTime;
  // "E i corrispettivi li ho?" is asked by its own words, whatever was asked before.
  const { plain } = reading.itself ?? reading;
  // The question's own words are tried first, with the time of the whole reading. Only if they
  // name no request do the words of the full reading count, so a follow-up can still refer to what
  // was named before.
  const ownNamed = requestsNamed({ ...reading, plain }, context);
  const named = ownNamed.length > 0 ? ownNamed : requestsNamed(reading, context);
  // A request that is named is told whatever its date. Otherwise the date decides, and one without
  // a due date is always included. The test by includes compares object identity, so the lists
  // from open-work must hold the same request objects.
  const isMeant = (request: StudioDocumentRequest) =>
    named.length > 0
      ? named.includes(request)
      : !request.dueDate || isDueBy({ dueDate: request.dueDate }, { dueTime, overdue, isAhead });
  const asked = awaitedRequests(context)
    .filter(isMeant)
    .sort(ascending(({ dueDate }) => dueDate ?? "9999"));
  // Arrived documents are narrowed by name but not by date, so a question about a certain day
  // still tells all that came in.
  const arrived = openRequests(context).filter(
    (request) => hasArrived(request) && (named.length === 0 || named.includes(request)),
  );
  const ofWhom = ({ companyId }: StudioDocumentRequest) =>
    context.companyCount > 1 ? `${context.companies.get(companyId)?.ragioneSociale}: ` : "";
  const text = (request: StudioDocumentRequest) => {
    const { title, dueDate } = request;
    const due = dueDate ? ` entro il ${formatIsoDate(dueDate)}${isOverdue({ dueDate }) ? ", in ritardo" : ""}` : "";
    return `${ofWhom(request)}${title}${due}`;
  };
  // Follows the same precedence as the selection: a name switches the time off, then lateness goes
  // before a stated day. The label would otherwise announce a limit that was not applied.
  const when =
    named.length > 0 ? undefined : overdue ? "in ritardo" : dueTime ? dueText(dueTime) : isAhead && "ancora in tempo";
  // Where none is late, or wanted by then, those are told that come next.
  const others = asked.length === 0 && named.length === 0 ? awaitedRequests(context) : [];
  if (pick === "urgent" && asked[0]) {
    return { said: `Il documento piu urgente: ${text(asked[0])}.`, parts: requestsState(context) };
  }
  // One or two are told in the first line, unless it was asked how many there are.
  const isShort =
    asked.length < 3 &&
    ((asked.length === 1 && context.companyCount > 1) ||
      context.profile !== "commercialista" ||
      named.length > 0 ||
      asksWhen(reading)) &&
    !/\bquant/.test(plain);
  // With nothing asked this text stays unused, as the next statement words that case itself. In
  // the long form at most ten are listed after the count.
  const askedText = isShort ? asked.map(text).join("; ") : `${asked.length}${listOf(asked, text, "altri", 10)}`;
  const awaitedText = `${readLine("documenti chiesti dallo studio", when)}: ${asked.length === 0 ? `nessuno${others.length > 0 ? `; in attesa ${others.length}${listOf(others, text, "altri", 10)}` : " in attesa"}` : askedText}`;
  const arrivedText =
    arrived.length > 0 ? `Gia arrivati: ${arrived.map((one) => `${ofWhom(one)}${one.title}`).join("; ")}.` : "";
  // Whether the question is after what came in. "Non" turns it round, as in asking what has not
  // arrived, so the awaited documents lead then.
  const wantsArrived =
    !overdue &&
    (isHandedIn.test(plain) ||
      /\b(?:gia|arrivat\w*|ricevut\w*|caricat\w*|(?:ha|hanno) (?:mandat|inviat|consegnat|dat)\w)\b/.test(plain)) &&
    !/\bnon\b/.test(plain);
  const isMissing = isHandedIn.test(plain) && asked.length > 0;
  // Arrived documents come first when asked about, except where the user asks whether something
  // was handed in and part of it is still awaited: the answer is then no, and what is missing must
  // back it up first.
  const texts = wantsArrived && !isMissing ? [arrivedText, awaitedText] : [awaitedText, arrivedText];
  // What the question before was after is no part of this one.
  const own = (reading.itself ?? reading).plain;
  // The order of the cases matters, because one question can fit several: a day is given before a
  // yes or no, and that before names. Names pass through a Set, so a client with three requests is
  // named once.
  return {
    verdict:
      asksWhen(reading) || /\burgent/.test(own)
        ? firstDay(asked, reading)
        : isHandedIn.test(own) || /\b(?:a posto|in regola)\b/.test(own)
          ? handedIn(asked.length, arrived.length)
          : isAwaited.test(own) && !/^(?:i )?document/.test(own) && asksYesOrNo(reading)
            ? asked.length > 0
              ? "Si"
              : "No"
            : context.companyCount > 1 && asksWho(reading)
              ? [
                  ...new Set(
                    (wantsArrived ? arrived : asked).map(
                      ({ companyId }) => context.companies.get(companyId)?.ragioneSociale,
                    ),
                  ),
                ].join(", ") || "Nessuno"
              : undefined,
    said: texts.filter(Boolean).join("\n"),
    amount: wantsArrived ? arrived.length : asked.length,
    parts: requestsState(context),
  };
}

/**
 * The time word has to come before the verb, as in "quando l'ho chiesto"; otherwise the question
 * is taken to be about the due date.
 */
const askedSince = /\b(?:quando|da quanto|da quando)\b.*\bchiest\w\b/;

/** "Entro quando?", "quando l'ho chiesto?" */
function firstDay([first]: readonly StudioDocumentRequest[], { text }: Reading): string | undefined {
  // The creation time is cut to its first ten characters, the date alone. The request is the one
  // wanted earliest, as the caller passes a sorted list.
  if (first && askedSince.test(plainText(text))) return `Chiesto il ${formatIsoDate(first.createdAt.slice(0, 10))}`;
  // Undated requests sort last, so if the first has no due date none has, and there is no day to
  // tell.
  return first?.dueDate && `${isOverdue(first) ? "Subito, era atteso" : "Entro"} il ${formatIsoDate(first.dueDate)}`;
}

/**
 * A rejected document counts as not arrived, since the client has to send it again. Any status
 * other than these two counts as arrived, a newly added one too.
 */
function hasArrived({ status }: StudioDocumentRequest): boolean {
  return status !== "richiesta" && status !== "respinta";
}

/** "L'estratto conto di ottobre": by the words of its title, and by its month where several bear it. */
function requestsNamed({ plain, time }: Reading, context: AiContext): StudioDocumentRequest[] {
  // Short words and those that fit almost any request are left out. "Conto" is dropped only as a
  // whole word, while the others are dropped by their beginning, so "documenti" goes as well.
  const words = plain.split(" ").filter((word) => word.length > 3 && !/^(?:document|mese|ricevut|conto$)/.test(word));
  const said = ({ title }: StudioDocumentRequest) => words.filter((word) => speaksOf([word], title)).length;
  // Only the titles with the most matching words are kept: with scores of 2, 1 and 0 the first
  // alone remains. The floor of 1 matters when nothing matches, as a maximum of 0 would make every
  // request a named one.
  const most = Math.max(1, ...openRequests(context).map(said));
  const named = openRequests(context).filter((request) => said(request) === most);
  const month = time?.period.from.slice(0, 7);
  const ofMonth = named.filter(({ title }) => month && title.includes(month));
  // The month only narrows the choice. If no matching title bears it, all matches are returned, so
  // a caller that needs the right month has to check it again.
  return ofMonth.length > 0 ? ofMonth : named;
}

/** "Mi ha mandato l'estratto conto?", "i corrispettivi sono arrivati?", "li ho?" */
const isHandedIn =
  /^(?!.*\b(?:chi|cosa|che|qual(?!cosa)\w*|quant\w*|quando|non)\b).*\b(?:ha|hanno|ho|abbiamo|e|sono)(?: gia)? (?:mandat|inviat|consegnat|dat|arrivat|ricevut|caricat)|^(?!.*\bnon\b).*\b(?:l[aoie]?|ce l) (?:ho|abbiamo)$/;

/** "Devo mandarti qualcosa?", "manca qualche documento?", "aspetti altro da me?" */
const isAwaited =
  /\b(?:dev\w+|dobbiamo|serv\w+|manca\w*|aspett\w+|ci sono|c e|vuole|vogliono|da (?:mandar|inviar|consegnar|dar)\w+)\b/;

/**
 * With 2 awaited and 1 arrived the answer is "No, non tutto"; with 0 and 3 it is "Si". With none
 * of either it stays undefined, because a yes would claim documents that nobody asked for.
 */
function handedIn(awaited: number, arrived: number): string | undefined {
  if (awaited > 0) return arrived > 0 ? "No, non tutto" : "No";
  return arrived > 0 ? "Si" : undefined;
}

/** A text to copy for each client that still owes documents. Nothing is sent. */
export function requestReminder({ asks }: Reading, context: AiContext): Answer {
  // No payments are passed, so the text speaks of documents alone, and undefined means that no
  // client owes any.
  const texts = textsToClients(awaitedRequests(context), [], context);
  if (!texts) return { text: "Lo studio non aspetta documenti: non c'e niente da sollecitare." };
  const way = 'Scegli il cliente in alto, poi in "Attivita da fare" usa "Nuova scheda": lui la vede e puo rispondere.';
  const isWayAsked = asks === "how" && worksInStudio(context);
  return {
    text: isWayAsked ? `${way}\n${texts.text}` : texts.text,
    actions: [placeOf("open-tasks", "Apri attività", "tasks", context)],
  };
}

/** The same with what each client has to pay by then. */
export function noteToClient(_reading: Reading, context: AiContext): Answer {
  const soon = addDaysIso(todayUtc(), 30);
  // Only the end of the 30 days is checked, so payments already overdue are in the text too.
  const payments = openF24(context).filter(({ amount, dueDate }) => amount > 0 && dueDate <= soon);
  return (
    textsToClients(awaitedRequests(context), payments, context) ?? {
      text: "Niente da scrivere al cliente: lo studio non aspetta documenti e nei prossimi 30 giorni non ci sono F24 con un importo.",
    }
  );
}

/**
 * Writes one message for each company that has a request or a payment, and returns undefined if
 * there are none, leaving it to the caller to say so in its own words.
 */
function textsToClients(
  requests: StudioDocumentRequest[],
  payments: F24OperationalItem[],
  context: AiContext,
): Answer | undefined {
  // The caller passes the wording for both cases, as a document is awaited and a tax falls due. An
  // item without a date gets no ending at all.
  const by = (dueDate: string | undefined, late: string, due: string) =>
    dueDate ? `, ${isOverdue({ dueDate }) ? late : due} il ${formatIsoDate(dueDate)}` : "";
  const inOrder = ascending(({ dueDate }: { dueDate?: string }) => dueDate ?? "9999");
  const texts = [...groupBy([...requests, ...payments], companyOf).keys()].map((companyId) => {
    const isOwn = (item: { companyId: string }) => item.companyId === companyId;
    const documents = requests.filter(isOwn).toSorted(inOrder);
    const taxes = payments.filter(isOwn).toSorted(inOrder);
    // A heading without items yields false, which is filtered out when the lines are joined.
    return [
      `Per ${context.companies.get(companyId)?.ragioneSociale ?? context.companyName}:`,
      "Buongiorno,",
      documents.length > 0 && "ci servono ancora questi documenti:",
      ...documents.map(({ title, dueDate }) => `- ${title}${by(dueDate, "era atteso entro", "serve entro")}`),
      taxes.length > 0 && "da versare:",
      ...taxes.map(
        ({ title, amount, dueDate }) => `- ${title} ${formatEuro(amount)}${by(dueDate, "scaduto", "entro")}`,
      ),
      "Grazie",
    ];
  });
  if (texts.length === 0) return undefined;
  return { text: ["Testo da copiare, non ho inviato nulla.", ...texts.flat()].filter(Boolean).join("\n") };
}

function requestsState(context: AiContext): OperationalAnswerParts {
  const open = openRequests(context);
  const uploaded = open.filter(hasArrived);
  const awaited = open.filter(({ status }) => status === "richiesta");
  // Awaited here means the status "richiesta" alone. A rejected request belongs to neither of the
  // two counts, so they can add up to less than the total.
  return {
    situation: `${open.length} richieste cliente aperte: ${awaited.length} in attesa e ${uploaded.length} caricate o in verifica.`,
    missing:
      firstOf(awaitedRequests(context), 4, ({ title, status }) => `${title} (${status})`) ||
      (open.length > 0
        ? "Nulla: i documenti chiesti sono arrivati, restano da verificare."
        : "Non risultano richieste aperte nel perimetro visibile."),
    action: worksInStudio(context) ? nextForFirm(awaited[0], uploaded[0]) : handIn(awaited[0]),
    professional: professionalLine(context, open.some(isUrgent)),
  };
}

/**
 * A document that has come in goes before a reminder, since checking it is a step the firm can
 * take without waiting for the client.
 */
function nextForFirm(awaited?: StudioDocumentRequest, uploaded?: StudioDocumentRequest): string {
  if (uploaded) return `Verifica l'allegato di '${uploaded.title}' e chiudi o respingi con una motivazione.`;
  return awaited
    ? `Sollecita '${awaited.title}' e conferma la scadenza.`
    : "Controlla il fascicolo e crea una richiesta solo se manca un documento necessario.";
}

/** What the firm still waits for and a client speaks of: it is handed in where it was asked for. */
export function requestToHandIn(reading: Reading, context: AiContext): StudioDocumentRequest | undefined {
  // For the firm the list is empty and the result is undefined: handing in is the client's part.
  const awaited = worksInStudio(context) ? [] : awaitedRequests(context);
  const month = reading.time?.period.from.slice(0, 7);
  // The statement of another month is none that was asked for.
  const isOfMonth = ({ title }: StudioDocumentRequest) => !month || !/\d{4}-\d{2}/.test(title) || title.includes(month);
  // The best title match must itself still be awaited. If it has arrived already, a weaker match
  // is not offered in its place. When October 2024 is asked for, a title with "2024-09" is
  // refused, while one without a month passes.
  return requestsNamed(reading, context).find((request) => awaited.includes(request) && isOfMonth(request));
}

/** Who is asked for a document doesn't remind himself of it. */
export function handIn(awaited?: StudioDocumentRequest): string {
  return awaited
    ? `Apri "Attivita da fare" e manda '${awaited.title}' allo studio con "Invia documento".`
    : "Non devi fare altro: lo studio ti avvisa se gli serve un documento.";
}

export function missingDocumentsAnswer(context: AiContext): OperationalAnswerParts {
  // A request that is still awaited but has a file attached is no missing document.
  const requests = awaitedRequests(context).filter((request) => !hasAttachment(request));
  const cashDocuments = context.cashDocuments.filter((document) => !hasAttachment(document));
  const total = requests.length + cashDocuments.length;
  if (total === 0) {
    return {
      situation: "Non risultano documenti mancanti nei controlli visibili.",
      missing: "Il controllo non puo rilevare documenti mai censiti o conservati fuori dall'app.",
      action: "Verifica il fascicolo del periodo e archivia solo documenti gia controllati.",
      professional: professionalLine(context, false),
    };
  }
  // At most three of each kind are named, while the counts in the answer cover all.
  const missing = [
    ...requests.slice(0, 3).map(({ title }) => title),
    ...cashDocuments.slice(0, 3).map(({ type, subjectName }) => `${type}: ${subjectName}`),
  ];
  // The total is above zero here, so without requests there is at least one cash document, which
  // is why its first entry can be read unchecked.
  return {
    situation: `${total} elementi richiedono documentazione: ${requests.length} richieste cliente e ${cashDocuments.length} documenti di cassa/F24/banca senza allegato.`,
    missing: missing.join("; "),
    action: requests[0]
      ? worksInStudio(context)
        ? `Apri la richiesta '${requests[0].title}' e carica o sollecita il documento.`
        : handIn(requests[0])
      : `Apri '${cashDocuments[0]!.description}' e collega l'allegato originale.`,
    professional: professionalLine(context, true),
  };
}
