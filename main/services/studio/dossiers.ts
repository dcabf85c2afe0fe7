/*
 * Sums up how each client company stands, for the companies the user can reach. For one company
 * the books, the open work and the deadlines are first reduced to plain counts; tone, score,
 * reasons and checklist are then derived from those counts alone, without going back to the
 * records. The tone has to come first, because it fixes the range the score may move in. The
 * user's rights are worked out once per listing and passed down as arguments, so the same company
 * can look different to two users. Nothing is written.
 */
import { canSeeStudioPrivate, workProfile } from "../../../shared/authorization";
import { lacks } from "../../../shared/company-rules";
import type {
  ClientDossier,
  Company,
  CompanySelection,
  DossierChecklistItem,
  Invoice,
  Scope,
  Snapshot,
  WorkProfile,
} from "../../../shared/contracts";
import { addDaysIso, dateOrLast, todayUtc } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { hasOpenRefusal, isToSend, lastDayToSend } from "../../../shared/invoices";
import { alphabetical, ascending } from "../../../shared/lists";
import { roundMoney, sumMoney } from "../../../shared/money";
import { isDocumentSettled, isKanbanClosed, isUrgent, nextSteps } from "../../../shared/studio";
import { counted } from "../../../shared/text";
import { isToPost } from "../../../shared/vat";
import { judgedDocuments } from "../cash/risk";
import { checkedCollections } from "../checks/check";
import { onlyCompany, reachedCompanyIds } from "../common/company-scope";
import { companyFigures, joined } from "../common/figures";
import { invoicesAtWork } from "../common/judged-documents";
import { computeManagementSeries } from "../management/management";
import { namesOfMissing } from "../registries/missing-data";
import { computeVatRegisters } from "../vat/registers";
import { caseCollections, companyCases, isFault } from "./cases";
import { openDeadlines } from "./deadlines";
import { openReviews } from "./reviews";
import { companyWork } from "./work-queue";

// How each client stands: what is open of his work, and a score that sums it up.

const dossierCollections = [...new Set([...caseCollections, ...checkedCollections, "kanbanCards" as const])] as [
  (typeof caseCollections)[number] | (typeof checkedCollections)[number] | "kanbanCards",
];

/**
 * Only the collections in dossierCollections can be read by the counting functions. A count that
 * needs another one does not compile until that collection is added to the list.
 */
type Sources = Pick<Snapshot, (typeof dossierCollections)[number]>;

/**
 * The counts take whole collections, such as invoices.length, and the company is simply the first
 * in data. This holds only while data is already narrowed to the one companyId. Without a company
 * there is no dossier, and the listing drops the undefined.
 */
const companyDossier = companyFigures(
  dossierCollections,
  (data, companyId, profile: WorkProfile, seesPrivate: boolean, readsMail: boolean): ClientDossier | undefined => {
    const company = data.companies[0];
    if (!company) return undefined;
    // A user who does not read mail gets 0 alerts, and so a better score as well: five waiting
    // messages take 10 points off a green client for one who does, and none for the other.
    const counts = {
      ...bookCounts(data, company),
      ...workCounts(data, companyId, profile, seesPrivate),
      ...deadlineCounts(data, companyId),
      missingSetup: companySetupGaps(company),
      pecAlerts: readsMail
        ? data.pecMessages.filter(({ status }) => status === "attenzione" || status === "da_leggere").length
        : 0,
    };
    const tone = toneOf(counts);
    return {
      companyId,
      companyName: company.ragioneSociale,
      ...counts,
      score: scoreOf(tone, counts),
      tone,
      riskReasons: dossierRiskReasons(counts),
      checklist: buildDossierChecklist(counts),
      interventionCount: counts.redCases + counts.yellowCases + counts.pecAlerts + counts.missingSetup.length,
    };
  },
);

/** By urgency, of the same tone the lowest score first. */
const toneOrder: Record<ClientDossier["tone"], number> = { red: 0, amber: 1, green: 2 };

const mostUrgentFirst = ascending<ClientDossier>(
  ({ tone }) => toneOrder[tone],
  ({ score }) => score,
  ({ nextDeadline }) => dateOrLast(nextDeadline?.dueDate),
);

/**
 * Names are sorted first because sort is stable: dossiers level in tone, score and deadline stay
 * alphabetical. toSorted also makes the copy that the second sort reorders, so the given array is
 * untouched.
 */
const inOrder = joined((dossiers: ClientDossier[]) =>
  dossiers.toSorted(alphabetical(({ companyName }) => companyName)).sort(mostUrgentFirst),
);

export function listClientDossiers(data: Snapshot, scope: Scope, { companyId }: CompanySelection): ClientDossier[] {
  const [profile, seesPrivate] = [workProfile(scope), canSeeStudioPrivate(scope)];
  // Platform users read mail whatever modules are enabled; others need the pec module.
  const readsMail = scope.scope === "platform" || scope.enabledModules.includes("pec");
  return inOrder(
    reachedCompanyIds(data, scope, companyId).flatMap(
      (id) => companyDossier(data, id, profile, seesPrivate, readsMail) ?? [],
    ),
  );
}

// What is counted

function bookCounts(data: Sources, company: Company) {
  const { invoices, cashLedgerDocuments, movements } = data;
  // This year's, as "Costi e ricavi" has them.
  const months = computeManagementSeries(data, onlyCompany(company.id));
  const revenue = sumMoney(months, ({ revenues }) => revenues);
  // Direct and indirect costs both count against revenue, so the margin below is what is left
  // after the two.
  const costs = sumMoney(months, ({ directCosts, indirectCosts }) => directCosts + indirectCosts);
  // An invoice that is both refused and late adds one SDI alert, not two, since the two tests
  // share a single filter.
  return {
    invoices: invoices.length,
    passiveInvoices: invoices.filter(({ cycle }) => cycle === "passiva").length,
    cashDocuments: cashLedgerDocuments.length,
    movements: movements.length,
    vatRegisters: computeVatRegisters(data, onlyCompany(company.id)).length,
    revenue,
    costs,
    margin: roundMoney(revenue - costs),
    unpostedInvoices: invoices.filter((invoice) => isToPost(company, invoice)).length,
    cashRisks: judgedDocuments(data, company.id).filter(({ risk }) => risk.level !== "verde").length,
    sdiAlerts: invoicesAtWork(invoices, data.professionalNotes).filter(
      (invoice) => hasOpenRefusal(invoice) || isSentLate(invoice),
    ).length,
  };
}

/**
 * The last day itself is still in time, as the comparison is strict: an invoice to be sent by the
 * 12th is late from the 13th. Once it is no longer to be sent, it cannot be late.
 */
function isSentLate(invoice: Invoice): boolean {
  return isToSend(invoice) && dateOrLast(lastDayToSend(invoice)) < todayUtc();
}

function workCounts(data: Sources, companyId: string, profile: WorkProfile, seesPrivate: boolean) {
  const cases = companyCases(data, companyId, profile, seesPrivate).filter(isFault);
  const reviews = openReviews(data, companyId);
  const work = companyWork(data, companyId, profile, seesPrivate);
  const cards = data.kanbanCards.filter(({ status }) => !isKanbanClosed(status));
  const openRequests = data.studioDocumentRequests.filter(({ status }) => !isDocumentSettled(status)).length;
  const openClosures = data.studioClosureTasks.filter(({ status }) => status !== "completata").length;
  // Cases of a level other than rosso or giallo enter neither count. openTasks adds four kinds of
  // work, highPriorityTasks looks at two: with 3 work items, 2 cards, 1 request and 1 closure
  // there are 7 open tasks, of which at most 5 can be high priority.
  return {
    redCases: cases.filter(({ riskLevel }) => riskLevel === "rosso").length,
    yellowCases: cases.filter(({ riskLevel }) => riskLevel === "giallo").length,
    reviews: reviews.length,
    urgentReviews: reviews.filter(isUrgent).length,
    workItems: work.length,
    openCards: cards.length,
    openRequests,
    openClosures,
    openTasks: work.length + cards.length + openRequests + openClosures,
    highPriorityTasks: [...work, ...cards].filter(isUrgent).length,
  };
}

function deadlineCounts(data: Sources, companyId: string) {
  const today = todayUtc();
  const open = nextSteps(openDeadlines(data, companyId));
  // Both ends are included, and the shorter span lies within the longer. A deadline today or in 5
  // days counts in due7 and due30, one in 20 days only in due30, and one from yesterday in
  // neither, only as overdue.
  const dueWithin = (days: number) =>
    open.filter(({ dueDate }) => dueDate >= today && dueDate <= addDaysIso(today, days)).length;
  // Takes the first entry, so it relies on the order nextSteps gives. Overdue deadlines are still
  // in the list and can be the next one; with an empty list nextDeadline is undefined.
  const [next] = open;
  return {
    openDeadlines: open.length,
    overdueDeadlines: open.filter(({ dueDate }) => dueDate < today).length,
    due7: dueWithin(7),
    due30: dueWithin(30),
    nextDeadline: next && { id: next.id, title: next.title, dueDate: next.dueDate },
  };
}

/**
 * Each entry that is true is a gap under its label. A manual SDI channel counts as one although
 * the field is filled in. The labels are shown to the user, and their number weighs on both tone
 * and score.
 */
function companySetupGaps(company: Company): string[] {
  return namesOfMissing({
    "partita IVA": lacks(company, ["vatNumber"]),
    "codice fiscale": lacks(company, ["taxCode"]),
    "regime contabile": lacks(company, ["accountingRegime"]),
    "periodicita IVA": lacks(company, ["vatRhythm"]),
    "conto IVA": lacks(company, ["vatAccount"]),
    "conti clienti/fornitori": lacks(company, ["customerAccount", "supplierAccount"]),
    "PEC o codice SDI": lacks(company, ["channel"]),
    "canale SDI manuale": company.sdiChannel === "manuale",
  });
}

/**
 * Taken from what the counting functions return, so a count added there reaches the verdict
 * functions without being declared again.
 */
type Counts = ReturnType<typeof bookCounts> &
  ReturnType<typeof workCounts> &
  ReturnType<typeof deadlineCounts> &
  Pick<ClientDossier, "missingSetup" | "pecAlerts">;

// The verdict

/** What is due in the coming days is no fault: a client whose firm works in time is in order all year round. */
function toneOf({ redCases, yellowCases, missingSetup }: Counts): ClientDossier["tone"] {
  if (redCases > 0) return "red";
  // A single setup gap leaves the client green and only costs points; the second makes him amber.
  return yellowCases > 0 || missingSetup.length > 1 ? "amber" : "green";
}

/**
 * The ranges do not overlap, so a green client always scores above an amber one, and an amber one
 * above a red one.
 */
const scores: Record<ClientDossier["tone"], [best: number, worst: number]> = {
  green: [100, 80],
  amber: [79, 60],
  red: [59, 0],
};

/** Each matter counts once, and the score never says other than the tone. */
function scoreOf(tone: ClientDossier["tone"], { redCases, yellowCases, missingSetup, pecAlerts }: Counts): number {
  const [best, worst] = scores[tone];
  // The first red case is already paid for by the fall into the red range, so only further ones
  // cost 10 each.
  const others = tone === "red" ? redCases - 1 : 0;
  // Three red cases and one yellow give 59 - 20 - 4 = 35. An amber client with six yellow cases
  // would come to 79 - 24 = 55 and is held at 60, the bottom of his range.
  return Math.max(worst, best - 10 * others - 4 * yellowCases - 4 * missingSetup.length - 2 * pecAlerts);
}

/**
 * Costs without any revenue are not called a loss, and neither is a margin of exactly zero.
 */
function isLosing({ revenue, margin }: Counts): boolean {
  return revenue > 0 && margin < 0;
}

/**
 * The reasons come out in the order written here, and a count of zero adds nothing. They cover
 * more than the tone does: a green client can still have a deadline in the next 7 days listed. Of
 * the setup gaps only the first three are named.
 */
function dossierRiskReasons(counts: Counts): string[] {
  const { missingSetup } = counts;
  const said = (count: number, one: string, many: string) => (count > 0 ? [counted(count, one, many)] : []);
  const reasons = [
    ...said(counts.redCases, "caso rosso professionale", "casi rossi professionali"),
    ...said(counts.yellowCases, "caso giallo da controllare", "casi gialli da controllare"),
    ...said(counts.urgentReviews, "documento urgente da revisionare", "documenti urgenti da revisionare"),
    ...said(counts.overdueDeadlines, "scadenza scaduta", "scadenze scadute"),
    ...said(counts.due7, "scadenza nei prossimi 7 giorni", "scadenze nei prossimi 7 giorni"),
    ...(missingSetup.length > 0 ? [`Setup incompleto: ${missingSetup.slice(0, 3).join(", ")}`] : []),
    ...said(counts.sdiAlerts, "alert SDI su fatture attive", "alert SDI su fatture attive"),
    ...said(counts.pecAlerts, "alert PEC da leggere o collegare", "alert PEC da leggere o collegare"),
    ...said(counts.cashRisks, "documento cassa/F24 con rischio", "documenti cassa/F24 con rischio"),
    ...said(counts.openRequests, "richiesta documenti aperta", "richieste documenti aperte"),
    ...said(counts.openClosures, "controllo di chiusura da completare", "controlli di chiusura da completare"),
    ...said(counts.unpostedInvoices, "fattura da registrare in prima nota", "fatture da registrare in prima nota"),
    ...said(counts.highPriorityTasks, "attivita prioritaria aperta", "attivita prioritarie aperte"),
    ...(isLosing(counts) ? ["Margine gestionale negativo"] : []),
  ];
  // The list is never empty, so a client with nothing open gets this one sentence.
  return reasons.length > 0 ? reasons : ["Nessuna criticita professionale aperta"];
}

type Finding = [count: number, status: DossierChecklistItem["status"], detail: string];

/** The first finding with a count says how it stands. */
function checked(label: string, findings: Finding[], inOrder: string): DossierChecklistItem {
  // Findings are tried in the order given, so each caller puts the gravest first. The fallback has
  // the same shape as a finding, which lets one destructuring serve both cases.
  const [, status, detail] = findings.find(([count]) => count > 0) ?? [0, "ok" as const, inOrder];
  return { label, status, detail };
}

/**
 * Each area reports one finding and leaves the rest unsaid: with no urgent reviews, 2 open
 * requests and 5 reviews, "Review documenti" warns of the requests only. The statuses are set
 * apart from the tone, so three setup gaps are critical here while the client is merely amber. The
 * margin has no count of its own, so a loss is passed as 1 and anything else as an empty list.
 */
function buildDossierChecklist(counts: Counts): DossierChecklistItem[] {
  const { missingSetup, unpostedInvoices, sdiAlerts, cashRisks, overdueDeadlines, due7, openDeadlines } = counts;
  const { urgentReviews, reviews, openRequests, openClosures, pecAlerts, revenue, margin } = counts;
  return [
    checked(
      "Setup azienda",
      [[missingSetup.length, missingSetup.length > 2 ? "critical" : "warning", missingSetup.slice(0, 4).join(", ")]],
      "Anagrafica e conti base completi.",
    ),
    checked(
      "Fatture e SDI",
      [
        [
          sdiAlerts,
          "critical",
          `${counted(sdiAlerts, "fattura non inviata/scartata", "fatture non inviate/scartate")}.`,
        ],
        [
          unpostedInvoices,
          "warning",
          `${counted(unpostedInvoices, "fattura pronta", "fatture pronte")} da registrare.`,
        ],
      ],
      "Documenti attivi senza alert SDI.",
    ),
    checked(
      "Prima nota",
      [
        [cashRisks, "warning", `${counted(cashRisks, "documento", "documenti")} cassa/F24 da validare.`],
        [unpostedInvoices, "warning", "Registrazione contabile da completare."],
      ],
      "Quadratura operativa senza blocchi evidenti.",
    ),
    checked(
      "IVA e F24",
      [
        [overdueDeadlines, "critical", `${counted(overdueDeadlines, "scadenza scaduta", "scadenze scadute")}.`],
        [due7, "warning", `${counted(due7, "scadenza", "scadenze")} nei prossimi 7 giorni.`],
      ],
      openDeadlines > 0
        ? `${counted(openDeadlines, "scadenza", "scadenze")} da monitorare.`
        : "Nessuna scadenza IVA/F24 aperta.",
    ),
    checked(
      "Review documenti",
      [
        [urgentReviews, "critical", `${counted(urgentReviews, "review urgente", "review urgenti")}.`],
        [
          openRequests,
          "warning",
          `${counted(openRequests, "richiesta documenti aperta", "richieste documenti aperte")}.`,
        ],
        [reviews, "warning", `${counted(reviews, "documento", "documenti")} da controllare.`],
      ],
      "Nessun documento in revisione.",
    ),
    checked(
      "Chiusura periodo",
      [[openClosures, "warning", `${counted(openClosures, "controllo", "controlli")} di chiusura da completare.`]],
      "Checklist periodo senza blocchi aperti.",
    ),
    checked(
      "PEC e ricevute",
      [[pecAlerts, "warning", `${counted(pecAlerts, "messaggio", "messaggi")} da leggere o collegare.`]],
      "Nessuna attenzione PEC nel dossier.",
    ),
    checked(
      "Margine",
      isLosing(counts) ? [[1, "critical", `Margine ${formatEuro(margin)}.`]] : [],
      revenue > 0 ? `Margine ${formatEuro(margin)}.` : "Inserire ricavi e costi per analisi gestionale.",
    ),
  ];
}
