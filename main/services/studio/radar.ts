/*
 * Works out which regulatory points need attention from a company's deadlines, F24 items and
 * invoices, and remembers how a professional judged them. Each rule turns the same `Subject` into
 * one `Finding` or none, and `companyRadar` completes the findings into impacts. The impacts
 * aren't stored here. A judgement is a note that carries a marker in its text and the facts seen
 * at the time, and the next computation reads it back from there. Impact ids and markers must
 * therefore be built alike when writing and when reading.
 */
import type {
  Commands,
  F24OperationalItem,
  FiscalDeadline,
  Invoice,
  NormativeRadarImpact,
  NormativeRadarStatus,
  ProfessionalNote,
  Scope,
  Snapshot,
  WorkFacts,
} from "../../../shared/contracts";
import { addDaysIso, quarterOf, todayUtc } from "../../../shared/dates";
import { documentName, hasOpenExchange, hasOpenRefusal } from "../../../shared/invoices";
import { ascending } from "../../../shared/lists";
import { sumMoney } from "../../../shared/money";
import { isPaidF24, isUnpaidF24, nextSteps, noteMarker } from "../../../shared/studio";
import { counted } from "../../../shared/text";
import { assertStudioWorkflowAccess } from "../common/access";
import { appendOperationalAudit } from "../common/audit";
import { companyItem } from "../common/company-scope";
import { companyFigures, listOverCompanies } from "../common/figures";
import { invoicesAtWork } from "../common/judged-documents";
import { officialPages } from "../common/official-pages";
import { covers } from "../common/resolutions";
import { deadlineCollections, openDeadlines } from "./deadlines";
import { companyF24Items } from "./f24";
import { leaveNote } from "./notes";

/** The regulatory points that need attention at one company, the most serious first. */
export const companyRadar = companyFigures(deadlineCollections, (data, companyId): NormativeRadarImpact[] => {
  const verifiedAt = new Date().toISOString();
  return companyFindings(data, companyId)
    .map((found): NormativeRadarImpact => {
      // The amount and the refused invoices serve only to compare facts, so they are kept out of
      // the impact. The source is unfolded into its authority and address.
      const { source, amount: _, refused: __, ...finding } = found;
      // Made of company and rule alone, for example `radar-c1-lipe-open`. The id stays the same
      // while the causes change, which lets an older note find its impact again. It also means
      // that two findings of one rule would collide.
      const id = `radar-${companyId}-${finding.ruleId}`;
      // The acknowledgement is spread last, so its status replaces "nuovo". When there is none,
      // the spread adds nothing.
      return {
        id,
        ...companyItem(data, companyId),
        ...finding,
        ...source,
        ruleVersion: "2026.07.26.1",
        sourceUpdatedAt: "2026-07-26",
        verifiedAt,
        status: "nuovo",
        ...findAcknowledgement(data.professionalNotes, id, factsOf(found)),
      };
    })
    .sort(
      ascending(
        ({ level }) => levels.indexOf(level),
        ({ effectiveFrom }) => effectiveFrom,
        ({ title }) => title,
      ),
    );
});

/**
 * Kept apart from `companyRadar` because an acknowledgement needs the amount and the refused
 * invoices, which an impact no longer has.
 */
const companyFindings = companyFigures(deadlineCollections, (data, companyId): Finding[] => {
  const subject: Subject = {
    openDeadlines: nextSteps(openDeadlines(data, companyId)),
    f24Items: companyF24Items(data, companyId),
    openInvoices: invoicesAtWork(data.invoices, data.professionalNotes).filter(hasOpenExchange),
    hasMovements: data.movements.length > 0,
  };
  // A rule that found nothing gives an empty list, which `flatMap` drops.
  return rules.flatMap((rule) => rule(subject) ?? []);
});

/** Client after client. */
export const computeNormativeRadarForScope = listOverCompanies(companyRadar);

/**
 * The position is the rank, from the most serious down. A level missing here would get -1 and be
 * sorted before "critica".
 */
const levels: NormativeRadarImpact["level"][] = ["critica", "alta", "attenzione", "info"];

// Acknowledgements

const statusLabels: Record<NormativeRadarStatus, string> = {
  nuovo: "Radar riaperto",
  preso_in_carico: "Radar preso in carico",
  non_applicabile: "Radar non applicabile",
};

type Acknowledgement = Pick<NormativeRadarImpact, "status" | "acknowledgedAt" | "acknowledgedByName">;

/**
 * The newest note about an impact decides; one whose status nobody knows leaves the impact new. What was dismissed comes
 * back with anything that wasn't seen then.
 */
function findAcknowledgement(
  notes: ProfessionalNote[],
  impactId: string,
  facts: WorkFacts,
): Acknowledgement | undefined {
  // The marker with an empty status, less its closing character, is the part that the markers of
  // one impact share. It finds the notes about the impact whatever they say, and it depends on the
  // status being the last part of the marker.
  const marker = noteMarker("normative-radar", impactId, "").slice(0, -1);
  const about = notes.filter(({ content }) => content.includes(marker));
  if (about.length === 0) return undefined;
  // Only a strictly later note replaces the one held. Since `leaveNote` puts new notes in front,
  // the last one written wins when two have the same time.
  const newest = about.reduce((latest, note) => (note.createdAt > latest.createdAt ? note : latest));
  const status = (Object.keys(statusLabels) as NormativeRadarStatus[]).find((one) =>
    newest.content.includes(noteMarker("normative-radar", impactId, one)),
  );
  // Only a dismissal is measured against the present facts. If it was given for deadline d1 and d2
  // has become overdue since, the impact is new again. One that was taken in charge stays so.
  if (status === "non_applicabile" && !covers(newest.seen?.[impactId], facts)) return undefined;
  return status && { status, acknowledgedAt: newest.createdAt, acknowledgedByName: newest.authorName };
}

/** Notes how a professional judges an impact, and what there was to see of it then. */
export function acknowledgeNormativeRadar(
  draft: Snapshot,
  scope: Scope,
  { impactId, status }: Commands["studio.acknowledgeNormativeRadar"]["payload"],
): NormativeRadarImpact {
  assertStudioWorkflowAccess(scope);
  // Rejects unknown values at run time, inherited names such as "toString" included, before the
  // status is used to pick a label and to build the marker.
  if (!Object.hasOwn(statusLabels, status)) throw new Error("Stato Radar non valido.");
  // Computed anew, so an impact can be judged only as long as its rule still finds something.
  const impact = computeNormativeRadarForScope(draft, scope, {}).find(({ id }) => id === impactId);
  if (!impact) throw new Error("Segnalazione Radar non trovata o non più applicabile.");

  const { companyId, title, summary, ruleId, ruleVersion, area } = impact;
  // The finding is there, since the impact was just derived from the same draft by the same rules.
  const found = companyFindings(draft, companyId).find((finding) => finding.ruleId === ruleId)!;
  // Earlier notes are left as they are: this one decides because it is the newest, and with
  // "nuovo" it reopens the impact. Without the marker in its content the judgement wouldn't be
  // found again, and without `seen` a dismissal would have no facts to be compared with.
  leaveNote(draft, scope, {
    companyId,
    category: area === "fatture_sdi" ? "contabile" : "fiscale",
    visibility: "studio",
    status: status === "non_applicabile" ? "chiusa" : "aperta",
    title: `${statusLabels[status]}: ${title}`,
    content: `${summary} Regola ${ruleId}, versione ${ruleVersion}. ${noteMarker("normative-radar", impactId, status)}`,
    seen: { [impactId]: factsOf(found) },
  });
  appendOperationalAudit(
    draft,
    scope,
    "studio.normativeRadarStatusChanged",
    companyId,
    "normativeRadar",
    impactId,
    `${title}: nuovo stato ${status}.`,
  );
  // Asked for after the note was added, so that the impact returned carries the new status.
  return companyRadar(draft, companyId).find(({ id }) => id === impactId)!;
}

// Rules

interface Subject {
  openDeadlines: FiscalDeadline[];
  /**
   * Paid and unpaid alike: one rule looks for overdue payments, another for payments without a
   * file.
   */
  f24Items: F24OperationalItem[];
  /** Active invoices whose exchange is not concluded. */
  openInvoices: Invoice[];
  /**
   * Doesn't decide whether a rule applies, only what the one on VAT communications names as
   * missing.
   */
  hasMovements: boolean;
}

type Source = Pick<NormativeRadarImpact, "authority" | "sourceUrl">;

const revenueAgency = "Agenzia delle Entrate";
const calendar: Source = { authority: revenueAgency, sourceUrl: officialPages.deadlineCalendar };
const vatCommunications: Source = { authority: revenueAgency, sourceUrl: officialPages.deadlinesOfJune };
const penalties: Source = { authority: "Normattiva - D.Lgs. 471/1997", sourceUrl: officialPages.taxPenalties };
const electronicInvoices: Source = {
  authority: "Sistema di Interscambio - FatturaPA",
  sourceUrl: officialPages.electronicInvoices,
};

/**
 * What a rule decides by itself. Id, company, rule version and status are added by `companyRadar`.
 */
type Finding = Pick<
  NormativeRadarImpact,
  | "ruleId"
  | "title"
  | "summary"
  | "area"
  | "level"
  | "effectiveFrom"
  | "reasons"
  | "causes"
  | "missingData"
  | "recommendedAction"
  | "professionalValidation"
> & {
  source: Source;
  /** What is owed. */
  amount?: number;
  /** Of its causes. */
  refused?: string[];
};

/** An invoice that was waiting is another matter once it was refused. */
function factsOf({ causes, refused = [], amount }: Finding): WorkFacts {
  // With causes a and b, of which b was refused, the matters are "a", "b" and "b scartata". A
  // dismissal from before the refusal knew only "a" and "b", so the impact comes back.
  return { matters: [...causes, ...refused.map((id) => `${id} scartata`)], amount };
}

/** Each says what it found, or nothing. */
const rules: ((subject: Subject) => Finding | undefined)[] = [
  overdueDeadlines,
  upcomingDeadlines,
  openVatCommunications,
  overdueF24,
  unprovenPayments,
  openExchanges,
];

function overdueDeadlines({ openDeadlines }: Subject): Finding | undefined {
  // What is due today isn't overdue yet: `upcomingDeadlines` takes it, so no deadline falls under
  // both rules.
  const overdue = openDeadlines.filter(({ dueDate }) => dueDate < todayUtc());
  if (overdue.length === 0) return undefined;
  // Count, causes and amount cover every overdue deadline, the reasons only the first five. With
  // eight overdue, the summary says eight and five are named. A deadline without an amount adds
  // zero.
  return {
    ruleId: "fiscal-deadline-overdue",
    title: "Scadenze fiscali decorse da verificare",
    summary: `${counted(overdue.length, "adempimento risulta aperto", "adempimenti risultano aperti")} oltre la data indicata nei dati disponibili.`,
    source: calendar,
    area: "scadenze",
    level: "critica",
    effectiveFrom: earliestDueDate(overdue),
    causes: idsOf(overdue),
    amount: sumMoney(overdue, ({ amount = 0 }) => amount),
    reasons: overdue.slice(0, 5).map(({ title, dueDate, status }) => `${title}: ${dueDate} (${status})`),
    missingData: overdue.some(({ source }) => source === "manuale")
      ? ["Confermare sullo scadenzario ufficiale le date inserite manualmente."]
      : [],
    recommendedAction:
      "Apri IVA e scadenze fiscali, verifica posizione e versamenti, quindi assegna o chiudi ogni adempimento con evidenza.",
    professionalValidation: true,
  };
}

function upcomingDeadlines({ openDeadlines }: Subject): Finding | undefined {
  const today = todayUtc();
  // Both ends count: on 1 March the window runs through 16 March.
  const upcoming = openDeadlines.filter(({ dueDate }) => dueDate >= today && dueDate <= addDaysIso(today, 15));
  if (upcoming.length === 0) return undefined;
  // The earliest deadline alone sets the level. On 1 March one due on 8 March makes it "alta",
  // while with nothing before 9 March it is "attenzione". No amount is given, so a dismissal rests
  // on the causes alone.
  return {
    ruleId: "fiscal-deadline-upcoming",
    title: "Scadenze fiscali nei prossimi 15 giorni",
    summary: `${counted(upcoming.length, "adempimento richiede", "adempimenti richiedono")} pianificazione o verifica a breve.`,
    source: calendar,
    area: "scadenze",
    level: earliestDueDate(upcoming) <= addDaysIso(today, 7) ? "alta" : "attenzione",
    effectiveFrom: earliestDueDate(upcoming),
    causes: idsOf(upcoming),
    reasons: upcoming.slice(0, 5).map(({ title, dueDate }) => `${title}: ${dueDate}`),
    missingData: [],
    recommendedAction:
      "Controlla documenti, liquidazioni e deleghe necessarie; assegna un responsabile e una data operativa prima della scadenza.",
    professionalValidation: true,
  };
}

function openVatCommunications({ openDeadlines, hasMovements }: Subject): Finding | undefined {
  // Year first, then quarter, so that periods such as "2024-Q4" and "2025-Q1" can be compared as
  // text.
  const thisQuarter = `${todayUtc().slice(0, 4)}-Q${quarterOf(todayUtc())}`;
  // A computed communication counts only once its quarter is over: in "2025-Q2" that of "2025-Q1"
  // is reported and that of "2025-Q2" is not. One entered by hand counts at once.
  const open = openDeadlines.filter(
    ({ type, source, period }) => type === "lipe" && (source === "manuale" || period < thisQuarter),
  );
  if (open.length === 0) return undefined;
  // An overdue communication can also appear among the overdue deadlines, since both rules read
  // the same list. Each impact is acknowledged on its own.
  return {
    ruleId: "lipe-open",
    title: "LIPE ancora da completare",
    summary: `${counted(open.length, "comunicazione periodica IVA risulta non chiusa", "comunicazioni periodiche IVA risultano non chiuse")}.`,
    source: vatCommunications,
    area: "iva",
    level: earliestDueDate(open) < todayUtc() ? "critica" : "alta",
    effectiveFrom: earliestDueDate(open),
    causes: idsOf(open),
    reasons: open.map(({ period, status, dueDate }) => `${period}: ${status}, scadenza ${dueDate}`),
    missingData: hasMovements ? [] : ["Non risultano movimenti contabili disponibili per il controllo incrociato."],
    recommendedAction:
      "Quadra registri e prima nota, controlla la liquidazione del periodo e sottoponi la comunicazione al professionista prima dell'invio.",
    professionalValidation: true,
  };
}

function overdueF24({ f24Items }: Subject): Finding | undefined {
  // Goes by the item's due date and status, whether or not a form has been prepared for it.
  const overdue = f24Items.filter((item) => item.dueDate < todayUtc() && isUnpaidF24(item));
  if (overdue.length === 0) return undefined;
  // The amount is part of the facts, so a dismissal is compared with the sum owed as well as with
  // the items.
  return {
    ruleId: "f24-overdue-ravvedimento",
    title: "F24 scaduti: valutare ravvedimento",
    summary: `${counted(overdue.length, "delega risulta non confermata", "deleghe risultano non confermate")} dopo la scadenza.`,
    source: penalties,
    area: "f24",
    level: "critica",
    effectiveFrom: earliestDueDate(overdue),
    causes: idsOf(overdue),
    amount: sumMoney(overdue, ({ amount }) => amount),
    reasons: overdue
      .slice(0, 5)
      .map(({ title, amount, dueDate }) => `${title}: ${amount.toFixed(2)} EUR, scadenza ${dueDate}`),
    missingData: ["Codice tributo assente per una o più deleghe."],
    recommendedAction:
      "Verifica pagamento e quietanza. Se il versamento manca, prepara una simulazione di ravvedimento e falla validare dal professionista.",
    professionalValidation: true,
  };
}

function unprovenPayments({ f24Items }: Subject): Finding | undefined {
  // Looks only for an attached file. A missing protocol or an outcome that isn't positive is told
  // in the detail of the F24 item, not here.
  const unproven = f24Items.filter((item) => isPaidF24(item) && !item.attachmentName);
  if (unproven.length === 0) return undefined;
  // The date moves with today, which affects only the order among impacts of the same level. It
  // isn't one of the facts, so it doesn't bring back a dismissed impact.
  return {
    ruleId: "f24-payment-evidence-missing",
    title: "Quietanza F24 non disponibile",
    summary: `${counted(unproven.length, "pagamento non ha", "pagamenti non hanno")} un allegato identificato nei dati dell'app.`,
    source: calendar,
    area: "f24",
    level: "alta",
    effectiveFrom: todayUtc(),
    causes: idsOf(unproven),
    reasons: unproven.slice(0, 5).map(({ title, status }) => `${title}: stato ${status}`),
    missingData: ["Quietanza o ricevuta telematica non collegata."],
    recommendedAction: "Allega la quietanza, verifica data e importo, quindi conferma il pagamento nel flusso F24.",
    professionalValidation: true,
  };
}

function openExchanges({ openInvoices }: Subject): Finding | undefined {
  if (openInvoices.length === 0) return undefined;
  // One refused invoice is enough for "critica". The refused ones are also listed apart, so that a
  // later refusal counts as a new matter although the invoice was already a cause.
  return {
    ruleId: "sdi-cycle-open",
    title: "Ciclo SDI non concluso",
    summary: `${counted(openInvoices.length, "fattura attiva risulta non inviata, in coda o scartata", "fatture attive risultano non inviate, in coda o scartate")}.`,
    source: electronicInvoices,
    area: "fatture_sdi",
    level: openInvoices.some(({ sdiState }) => sdiState === "scartata") ? "critica" : "alta",
    effectiveFrom: earliest(openInvoices.map(({ issueDate }) => issueDate)),
    causes: idsOf(openInvoices),
    refused: idsOf(openInvoices.filter(hasOpenRefusal)),
    reasons: openInvoices.slice(0, 5).map((invoice) => `Fattura ${documentName(invoice)}: ${invoice.sdiState}`),
    missingData: openInvoices.some(({ xmlHash }) => !xmlHash) ? ["Hash XML assente per una o più fatture."] : [],
    recommendedAction:
      "Apri Fatture e documenti, correggi prima gli scarti, valida l'XML e completa l'invio o la registrazione dell'esito.",
    professionalValidation: false,
  };
}

/**
 * These ids become the matters a dismissal is compared with, so they have to stay the same from
 * one computation to the next.
 */
function idsOf(items: { id: string }[]): string[] {
  return items.map(({ id }) => id);
}

function earliest(dates: string[]): string {
  // ISO dates sort rightly as text, and `toSorted` leaves the given list as it was. An empty list
  // would give undefined in spite of the type, which is why the rules return before they ask for a
  // date when they found nothing.
  return dates.toSorted()[0]!;
}

function earliestDueDate(items: { dueDate: string }[]): string {
  return earliest(items.map(({ dueDate }) => dueDate));
}
