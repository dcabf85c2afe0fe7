/*
 * Turns the records of one company into a list of work items, each with a role, a priority, an
 * Italian text and the view to open. workOn is the entry: it hands the same data to one builder
 * after another and concatenates what they return, and a builder with nothing to report adds
 * nothing. The builders only read, so an item is gone as soon as the records behind it no longer
 * call for it. Kanban cards don't pass through workOn: givenWork and abandonedWork turn single
 * cards into items of the same shape. Some items also carry facts and since, which describe what
 * the item is about and from when.
 */
import type {
  ClosureArea,
  Company,
  Invoice,
  KanbanCard,
  Priority,
  Snapshot,
  StudioClosureTask,
  StudioDocumentRequest,
  WorkItem,
  WorkProfile,
} from "../../../shared/contracts";
import { latest, monthLabel, monthsAfter, todayUtc } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { hasOpenRefusal, isOwnDocument, isToReplace, isUnclassified, lastDayToSend } from "../../../shared/invoices";
import { ascending, ifAny } from "../../../shared/lists";
import { roundMoney } from "../../../shared/money";
import { isCriticalPecMessage, isUnlinkedReceipt } from "../../../shared/pec";
import {
  isBacklog,
  isCheckDue,
  isDocumentSettled,
  isHandedIn,
  isPressing,
  isUrgent,
  requestedDocumentTitle,
} from "../../../shared/studio";
import { counted } from "../../../shared/text";
import {
  isFlatRatePeriod,
  isOfVatPeriod,
  isToClassify,
  isToPost,
  vatDueDate,
  vatLeft,
  vatPeriodLabel,
} from "../../../shared/vat";
import { journalSides } from "../accounting/journal";
import { isShownTo } from "../common/access";
import { invoicesAtWork } from "../common/judged-documents";
import type { Judged } from "../common/resolutions";
import { resultOfMonth } from "../management/management";
import { missingProfileData } from "../registries/missing-data";
import { partsOfVat, vatPeriodOf } from "../taxes/periods";
import { entriesForVatPeriod } from "../vat/registers";
import { currentClosureTasks } from "./closure-checks";
import { deadlineCollections, openDeadlines } from "./deadlines";

// What there is to do for one company, and whose work it is.

export const workCollections = [
  ...deadlineCollections,
  "pecMessages",
  "studioDocumentRequests",
  "studioClosureTasks",
] as const;

/**
 * The type follows workCollections, so a builder that reads a further collection compiles only
 * once that is added to the list. companyWorkToJudge hands the same list to companyFigures.
 */
type Sources = Pick<Snapshot, (typeof workCollections)[number]>;

/** Work with what there is to see of it; what never becomes a case needs no facts. */
export type Work = Omit<WorkItem, "companyId" | "companyName"> & Partial<Pick<Judged, "facts" | "since">>;

/**
 * Expects data that is already narrowed to the company: exchange, receipts, bookkeeping and
 * journal take all invoices, messages or movements they find, without comparing company ids. The
 * profile only shapes the document requests and decides on closure tasks; which roles a profile
 * sees is filtered afterwards by concerns.
 */
export function workOn(data: Sources, company: Company, profile: WorkProfile, seesPrivate: boolean): Work[] {
  // Settled requests drop out here, and private ones do for whoever may not see them. The other
  // builders get no word of seesPrivate.
  const requests = data.studioDocumentRequests.filter(
    (request) => !isDocumentSettled(request.status) && isShownTo(seesPrivate, request),
  );
  // Closure checks are worked out for the commercialista profile alone; for the others the list
  // stays empty.
  const closureTasks = profile === "commercialista" ? currentClosureTasks(data, company.id) : [];
  // The order matters a little: the queue sorts by priority and then by role with a stable sort,
  // so items of one company that tie on both stay in this order.
  return [
    ...requests.map((request) => requestedDocument(request, profile)),
    ...closureTasks.filter(({ status }) => status !== "completata").map(closureTask),
    ...exchange(data, company),
    ...receipts(data, company),
    ...bookkeeping(data, company),
    ...vatPeriods(data, company),
    ...margin(data, company),
    ...profileData(company),
    ...purchases(data, company),
    ...journal(data, company),
  ];
}

/**
 * The same request reads differently for the two sides. For a client it keeps the role cliente
 * even after the document is handed in, because concerns lets a client see no other role here and
 * the request would vanish from his list. For everybody else a handed-in request becomes work of
 * the commercialista.
 */
function requestedDocument(request: StudioDocumentRequest, profile: WorkProfile): Work {
  const { id, companyId, title, description, status, category, priority, dueDate, responseNote } = request;
  const { fileId = "", updatedAt } = request;
  const isClient = profile === "cliente";
  // Decides role, detail and facts together. While nothing is handed in, the detail takes the
  // first that is filled: the note of a refused document, the description, then a standard
  // sentence. Once something is handed in, the facts name the file instead of the status, so
  // another file makes another matter.
  const handedIn = isHandedIn(status);
  return {
    id: `doc-request-${id}`,
    role: handedIn && !isClient ? "commercialista" : "cliente",
    area: category === "iva" || category === "f24" ? "iva" : "contabilita",
    priority,
    title: isClient ? requestedDocumentTitle(request) : `Richiesta documento: ${title}`,
    detail: handedIn
      ? "Il cliente ha caricato o segnalato il documento: va controllato e chiuso dallo studio."
      : (status === "respinta" && responseNote && `Documento da correggere: ${responseNote}`) ||
        description ||
        "Richiesta documento aperta per completare il fascicolo cliente.",
    impact: "Senza documento verificato il periodo non puo essere chiuso in modo affidabile.",
    actionLabel: isClient ? "Apri richiesta" : "Verifica richiesta",
    actionView: "studio",
    entityType: "company",
    entityId: companyId,
    documentRequestId: id,
    documentStatus: status,
    dueDate,
    facts: { matters: [handedIn ? `file ${fileId}` : status] },
    since: status === "richiesta" ? "" : updatedAt,
  };
}

/** The checks that only count what the queue has as work of its own. */
const listedChecks = new Set<ClosureArea>(["documenti", "fatture", "prima_nota", "iva", "f24", "fiscale"]);

/**
 * Only a generated task can be marked as listed, and only in an area of listedChecks: a generated
 * check on bilancio, or a task in the area iva that wasn't generated, stays unmarked. Of the
 * statuses only bloccata enters the facts, so a move between other open statuses leaves them as
 * they are.
 */
function closureTask(task: StudioClosureTask): Work {
  const { id, companyId, area, title, detail, dueDate, generated, status, createdAt } = task;
  // An urgent task whose check isn't due yet is held at medium, so that it doesn't crowd the top
  // of the queue too early. Once it is due, its own priority shows again.
  const priority = isUrgent(task) && !isCheckDue(task) ? "medium" : task.priority;
  return {
    id: `closure-${id}`,
    ...(generated && listedChecks.has(area) && { isListed: true }),
    role: "commercialista",
    area: area === "iva" || area === "f24" ? "iva" : area === "bilancio" ? "bilancio" : "contabilita",
    priority,
    title: `Checklist chiusura: ${title}`,
    detail,
    impact: "Controllo necessario per consegnare al cliente una chiusura periodo pulita e difendibile.",
    actionLabel: "Apri checklist",
    actionView: "studio",
    entityType: "company",
    entityId: companyId,
    dueDate,
    facts: { matters: status === "bloccata" ? [status] : [] },
    since: createdAt,
  };
}

/** What was given to the one who asks: on its last day it comes first, and in its last week it doesn't wait. */
export function givenWork(card: KanbanCard, role: WorkProfile): Work {
  // The role is that of whoever asks, not one derived from the card, and companyGivenWork doesn't
  // run these items through concerns. The cardId is what makes the queue place a card before other
  // work of the same priority.
  const { id, code, title, description, dueDate } = card;
  return {
    id: `card-${id}`,
    cardId: id,
    role,
    area: "controllo",
    priority: priorityOfGiven(card),
    title,
    detail: description || `Scheda ${code} affidata a te.`,
    impact: "Chi te l'ha affidata conta su di te.",
    actionLabel: "Apri scheda",
    actionView: "tasks",
    dueDate,
  };
}

/** What was given to somebody who has left is nobody's: whoever sees to the board takes it or gives it to another. */
export function abandonedWork(card: KanbanCard, role: WorkProfile): Work {
  // The spread has to come first, so that the two texts below replace those of givenWork. Id,
  // priority and due day stay the same as for a card that has a holder.
  return {
    ...givenWork(card, role),
    detail: card.description || `Scheda ${card.code} senza assegnatario.`,
    impact: "Chi l'aveva in carico non è più attivo: prendila tu o affidala a un collega.",
  };
}

/**
 * A card without a due day keeps its own priority whatever happens.
 */
function priorityOfGiven({ priority, dueDate }: KanbanCard): Priority {
  // Days are compared as text, which works because they are written year first. A card due today
  // is critical already, and so is one that is overdue, even if its own priority is low.
  if (dueDate && dueDate <= todayUtc()) return "critical";
  // Each test gets just the one field it should judge: isPressing the day, isUrgent the priority.
  // The second keeps a priority that already counts as urgent from being overwritten with high.
  return dueDate && isPressing({ dueDate }) && !isUrgent({ priority }) ? "high" : priority;
}

/** The day by which the first of them must reach the exchange system. */
function firstDayToSend(invoices: Invoice[]): string | undefined {
  // Invoices without such a day fall out through the empty array, and if none has one the result
  // is undefined, which leaves the item without a due day.
  return invoices.flatMap((invoice) => lastDayToSend(invoice) ?? []).sort()[0];
}

/** Invoices on their way to the exchange system. */
function exchange({ invoices, professionalNotes }: Sources, company: Company): Work[] {
  // The groups below all draw on this list, so an invoice that invoicesAtWork or isOwnDocument
  // leaves out appears in none of them.
  const active = invoicesAtWork(invoices, professionalNotes).filter(isOwnDocument);
  // A draft with an open refusal is told among the refused ones only; without the second test it
  // would be counted twice.
  const drafts = active.filter((invoice) => invoice.state === "bozza" && !hasOpenRefusal(invoice));
  const refused = active.filter(hasOpenRefusal);
  // Drafts are excluded by state because they have an item of their own. Invoices that are
  // archived or refused by state aren't waiting to be sent, even if their sdiState still says
  // non_inviata.
  const unsent = active.filter(
    ({ state, sdiState }) => !["bozza", "archiviata", "scartata"].includes(state) && sdiState === "non_inviata",
  );
  // Each group becomes at most one item with a count, not one item per invoice. Three drafts give
  // medium, four give high. The area sdi matters beyond display: concerns shows such items to a
  // client only if he may send invoices, and then whatever their role, so the refusals marked
  // contabile reach him too.
  return [
    ...ifAny(
      drafts,
      (count): Work => ({
        id: `drafts-${company.id}`,
        role: "cliente",
        area: "fatture",
        priority: count > 3 ? "high" : "medium",
        title: counted(count, "fattura in bozza da chiudere", "fatture in bozza da chiudere"),
        detail:
          "Le fatture in bozza non entrano nel flusso fiscale/SDI e non alimentano correttamente scadenze e controllo.",
        impact: "Ricavi, IVA e incassi possono risultare sottostimati.",
        actionLabel: "Apri fatture",
        actionView: "invoices",
        facts: { matters: drafts.map(({ id }) => id) },
        since: latest(drafts.map(({ createdAt }) => createdAt)),
      }),
    ),
    ...ifAny(
      refused,
      (count, { id }): Work => ({
        id: `sdi-rejected-${company.id}`,
        isListed: true,
        role: "contabile",
        area: "sdi",
        priority: "critical",
        title: counted(count, "scarto SDI da correggere", "scarti SDI da correggere"),
        detail:
          "Una fattura scartata va corretta e ritrasmessa: fiscalmente non va trattata come documento regolarmente consegnato.",
        impact: "Rischio di mancata emissione nei termini e dati IVA non affidabili.",
        actionLabel: "Controlla SDI",
        actionView: "sdi",
        entityType: "invoice",
        entityId: id,
        dueDate: firstDayToSend(refused),
      }),
    ),
    ...ifAny(
      active.filter(({ sdiState }) => sdiState === "in_coda"),
      (count): Work => ({
        id: `sdi-queued-${company.id}`,
        role: "contabile",
        area: "sdi",
        priority: "medium",
        title: counted(count, "invio SDI in attesa", "invii SDI in attesa"),
        detail: "Gli invii in coda vanno monitorati fino a ricevuta, scarto o notifica.",
        impact: "Senza ricevuta non hai certezza dello stato del documento.",
        actionLabel: "Apri SDI",
        actionView: "sdi",
      }),
    ),
    ...ifAny(
      unsent,
      (count, { id }): Work => ({
        id: `sdi-not-sent-${company.id}`,
        isListed: true,
        role: "cliente",
        area: "sdi",
        priority: "high",
        title: counted(count, "fattura da inviare allo SDI", "fatture da inviare allo SDI"),
        detail:
          "Le fatture attive emesse ma non inviate non devono ancora essere considerate registrazioni contabili definitive.",
        impact: "Ricavi, IVA e incasso restano operativi finche non completi invio/esportazione e ricevute.",
        actionLabel: "Invia SDI",
        actionView: "invoices",
        entityType: "invoice",
        entityId: id,
        dueDate: firstDayToSend(unsent),
      }),
    ),
  ];
}

/** The refusal of an invoice that is still to be replaced is told with the invoice. */
function receipts({ invoices, pecMessages }: Sources, company: Company): Work[] {
  const refused = new Set(invoices.filter(isToReplace).map(({ id }) => id));
  // A critical message is left out only if it is linked to an invoice in the set above. One
  // without a link stays, since no invoice item could tell of it.
  const critical = pecMessages.filter(
    (message) => isCriticalPecMessage(message) && !(message.linkedInvoiceId && refused.has(message.linkedInvoiceId)),
  );
  // The facts list every critical message and since takes the latest arrival, so a further message
  // changes both. The entity id may be missing here, as a critical message needn't be linked to an
  // invoice.
  return [
    ...ifAny(
      critical,
      (count, { linkedInvoiceId }): Work => ({
        id: `pec-critical-${company.id}`,
        role: "cliente",
        area: "pec",
        priority: "critical",
        title: counted(count, "messaggio PEC critico", "messaggi PEC critici"),
        detail: "Sono presenti scarti, mancate consegne o messaggi PEC da verificare subito.",
        impact: "Una fattura potrebbe non essere consegnata o fiscalmente valida.",
        actionLabel: "Apri PEC",
        actionView: "pec",
        entityType: "invoice",
        entityId: linkedInvoiceId,
        facts: { matters: critical.map(({ id }) => id) },
        since: latest(critical.map(({ receivedAt }) => receivedAt)),
      }),
    ),
    ...ifAny(
      pecMessages.filter(isUnlinkedReceipt),
      (count): Work => ({
        id: `pec-unlinked-${company.id}`,
        role: "contabile",
        area: "pec",
        priority: "medium",
        title: counted(count, "ricevuta PEC non collegata", "ricevute PEC non collegate"),
        detail: "Le ricevute riconosciute devono essere collegate alla fattura corretta.",
        impact: "Il ciclo documento-ricevuta resta incompleto.",
        actionLabel: "Apri PEC",
        actionView: "pec",
      }),
    ),
  ];
}

/** What keeps invoices from counting in the books as they should. */
function bookkeeping({ invoices }: Sources, company: Company): Work[] {
  // Sorted by issue day because the item for these invoices takes its entity and its due day from
  // a single one of them, while its count and facts cover them all.
  const toPost = invoices.filter((invoice) => isToPost(company, invoice)).sort(ascending(({ issueDate }) => issueDate));
  // Yields the invoice id once per unclassified line, so the count is of lines and not of
  // invoices: one invoice with three such lines and another with one give four. The id is kept to
  // have an invoice to open.
  const unclassified = invoices
    .filter((invoice) => isToClassify(company, invoice))
    .flatMap(({ id, lines }) => lines.filter(isUnclassified).map(() => id));
  // Ten unclassified lines are still medium, eleven are high. Invoices to post are high from the
  // first one. Their due day comes from the month of issue, which is the first seven characters of
  // the issue day.
  return [
    ...ifAny(
      unclassified,
      (count, invoiceId): Work => ({
        id: `classification-${company.id}`,
        isListed: true,
        role: "contabile",
        area: "controllo",
        priority: count > 10 ? "high" : "medium",
        title: counted(count, "riga senza conto o centro", "righe senza conto o centro"),
        detail:
          "Ogni riga dovrebbe avere conto contabile e centro/progetto per rendere leggibili margine, bilancio e controllo.",
        impact: "Conto economico e analisi per commessa diventano poco affidabili.",
        actionLabel: "Apri automazioni",
        actionView: "automation",
        entityType: "invoice",
        entityId: invoiceId,
      }),
    ),
    ...ifAny(
      toPost,
      (count, { id, issueDate }): Work => ({
        id: `unposted-${company.id}`,
        role: "contabile",
        area: "contabilita",
        priority: "high",
        title: counted(count, "fattura da registrare in prima nota", "fatture da registrare in prima nota"),
        detail: "Le fatture emesse devono alimentare partita doppia, clienti, ricavi e IVA.",
        impact: "Bilancio, IVA e scadenziario possono non quadrare.",
        actionLabel: "Registra contabilita",
        actionView: "accounting",
        entityType: "invoice",
        entityId: id,
        // Their VAT is due by then.
        dueDate: vatDueDate(company, issueDate.slice(0, 7)),
        facts: { matters: toPost.map(({ id }) => id) },
        since: latest(toPost.map(({ createdAt }) => createdAt)),
      }),
    ),
  ];
}

/** Those that are over and that the deadlines ask for, until they are liquidated. The backlog is one matter for all. */
function vatPeriods(data: Sources, company: Company): Work[] {
  // Year and month as text, so that a plain comparison tells which periods are over. The running
  // month isn't smaller than itself and stays out.
  const thisMonth = todayUtc().slice(0, 7);
  const isLiquidated = (period: string) => data.vatLiquidations.some((one) => isOfVatPeriod(company, one, period));
  // Starts from the open deadlines rather than from the invoices, so a period without a calculated
  // VAT deadline yields nothing here. Deadlines of the backlog are dropped, and so are periods
  // that are liquidated or under the flat rate.
  return openDeadlines(data, company.id)
    .filter(({ type, source, period }) => type === "iva" && source === "calcolata" && period < thisMonth)
    .filter((deadline) => !isBacklog(deadline))
    .filter(({ period }) => !isLiquidated(period) && !isFlatRatePeriod(company, period))
    .flatMap(({ period }) => vatPeriod(data, company, period));
}

/**
 * The period is part of the id, so several open periods of one company remain separate items. A
 * period without register entries gives no item, whatever the amounts say.
 */
function vatPeriod(data: Sources, company: Company, period: string): Work[] {
  const owed = vatPeriodOf(data, company, period);
  // Nothing left to pay still needs the check, but only at medium; every other balance makes it
  // high.
  const left = vatLeft(owed);
  return ifAny(
    entriesForVatPeriod(data, company, period),
    (count): Work => ({
      id: `vat-${company.id}-${period}`,
      isListed: true,
      role: "commercialista",
      area: "iva",
      priority: left === 0 ? "medium" : "high",
      title: `Liquidazione IVA ${vatPeriodLabel(company, period)} da controllare`,
      detail: `Saldo stimato ${formatEuro(left)} su ${counted(count, "riga", "righe")} registro.${partsOfVat(owed)}`,
      impact:
        "Prima di chiudere il periodo servono controllo fatture passive, note di credito e quadratura prima nota.",
      actionLabel: "Apri IVA",
      actionView: "vat",
      entityType: "vat",
      entityId: period,
      dueDate: owed.dueDate,
    }),
  );
}

/** Of the last month that is over: one that runs may have its costs before its revenues. A shop lives on its takings. */
function margin(data: Sources, company: Company): Work[] {
  // The result is read for this one month, and the same value goes into the text and the facts, so
  // next month's loss is a different matter from this one.
  const lastMonth = monthsAfter(todayUtc(), -1);
  const { revenues, costs } = resultOfMonth(data, company.id, lastMonth);
  // Rounded before the test, so that a residue of the subtraction can't pass for a loss. With
  // revenues of 1000 and costs of 1200 it is -200: the detail shows the negative margin, the facts
  // carry 200.
  const earned = roundMoney(revenues - costs);
  // Breaking even is no loss, and a month with neither revenues nor costs isn't one either.
  if (earned >= 0) return [];
  // The date in since is the first of the current month, the day from which the month in question
  // was over.
  return [
    {
      id: `margin-negative-${company.id}`,
      role: "cliente",
      area: "controllo",
      priority: "high",
      title: "Margine gestionale negativo",
      detail: `Margine stimato ${formatEuro(earned)} nel periodo letto. Periodo: ${monthLabel(lastMonth)}.`,
      impact: "Serve capire se dipende da costi diretti, costi indiretti, prezzi o ricavi non ancora fatturati.",
      actionLabel: "Apri controllo",
      actionView: "management",
      facts: { matters: [lastMonth], amount: -earned },
      since: `${todayUtc().slice(0, 7)}-01`,
    },
  ];
}

function profileData(company: Company): Work[] {
  // The names that come back go straight into the detail, so they are read by the user as they
  // are.
  const missing = missingProfileData(company, "SDI/PEC");
  if (missing.length === 0) return [];
  return [
    {
      id: `company-profile-${company.id}`,
      role: "cliente",
      area: "anagrafiche",
      priority: "medium",
      title: "Profilo azienda da completare",
      detail: `Dati mancanti: ${missing.join(", ")}.`,
      impact: "La fatturazione e le registrazioni automatiche diventano meno affidabili.",
      actionLabel: "Apri azienda",
      actionView: "companies",
      entityType: "company",
      entityId: company.id,
    },
  ];
}

function purchases({ invoices }: Sources, company: Company): Work[] {
  // Without a single invoice there is nothing to compare, and a new company isn't bothered. One
  // passive invoice is enough to silence the item, but a withdrawn one doesn't count: ten active
  // invoices and one withdrawn passive still produce it.
  if (invoices.length === 0 || invoices.some((invoice) => invoice.cycle === "passiva" && !invoice.withdrawal))
    return [];
  return [
    {
      id: `passive-missing-${company.id}`,
      role: "cliente",
      area: "contabilita",
      priority: "medium",
      title: "Fatture passive non ancora caricate",
      detail: "Nel perimetro corrente ci sono ricavi ma nessuna fattura passiva importata.",
      impact: "Costi, IVA a credito e margine possono essere sovrastimati.",
      actionLabel: "Carica XML passivo",
      actionView: "invoices",
    },
  ];
}

function journal({ movements }: Sources, company: Company): Work[] {
  const { debit, credit } = journalSides(movements);
  // The comparison has no tolerance: the smallest difference between the two totals makes a
  // critical item.
  if (debit === credit) return [];
  // The amount has no sign: 1000 in Dare against 950 in Avere gives 50, and so does the reverse.
  // With no matters listed, it is the only fact that tells one imbalance from another.
  return [
    {
      id: `accounting-unbalanced-${company.id}`,
      role: "contabile",
      area: "contabilita",
      priority: "critical",
      title: "Prima nota non quadrata",
      detail: `Totale Dare ${formatEuro(debit)}, totale Avere ${formatEuro(credit)}.`,
      impact: "Bilancio e report contabili non sono utilizzabili finche la quadratura non torna.",
      actionLabel: "Apri contabilita",
      actionView: "accounting",
      facts: { matters: [], amount: Math.abs(debit - credit) },
    },
  ];
}
