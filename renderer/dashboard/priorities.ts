/*
 * Turns the loaded records into two lists for a dashboard: ranked priorities, which appear when
 * something is open, and reconciliation checks, which are returned even when nothing is. Both draw
 * on the same figures, one set counted from the invoices and one from the cash documents, so that
 * equal records give equal numbers in either list. The records are read from the shared
 * application state, whole or cut down to one company. The priorities take them as an argument,
 * while the checks read the whole themselves. The state is only read here, not changed.
 */
import type { CashLedgerDocument, Company, Invoice, ViewId } from "../../shared/contracts";
import { monthsAfter, todayUtc } from "../../shared/dates";
import { formatEuro } from "../../shared/format";
import { isUndelivered } from "../../shared/invoices";
import { groupBy } from "../../shared/lists";
import { monthNameOf } from "../../shared/management";
import { remembered } from "../../shared/remember";
import { standing } from "../../shared/reversal";
import { counted } from "../../shared/text";
import { isModuleEnabled, visibleCompanies } from "../records/access";
import { recordsOfCompany } from "../records/active-client";
import { invoicesToPost } from "../records/invoices";
import { isUnlinkedCashDocument } from "../records/labels";
import { lateTaxes, overdueVat, unpaidVat } from "../records/open-taxes";
import { countLateItems } from "../records/receivables";
import { appState } from "../records/state";
import { missingRequiredSetupItems } from "../shell/company-setup";
import type { SetupItem } from "../shell/registry";
import type { Tone } from "../ui/components";
import { html, type Markup } from "../ui/html";

/** What blocks invoices, VAT, collections or margins today. */
export interface DailyPriority {
  /**
   * Fixed for each rule, not for each record: one priority stands for everything that its rule
   * counts.
   */
  id: string;
  title: string;
  detail: string;
  impact: string;
  actionLabel: string;
  view: ViewId;
  /**
   * Two rules choose it from the data: `open-sdi` is red once a due date has passed and
   * `cash-risk` once a document is "rosso". The others have a fixed tone.
   */
  tone: "red" | "amber";
  /** The most urgent first. */
  rank: number;
  /** Whether a professional has to confirm the work. */
  professional: boolean;
}

/** What the checks look at: all that the user sees, or one company's part of it. */
interface Records {
  companies: Company[];
  invoices: Invoice[];
  cashDocuments: CashLedgerDocument[];
  /**
   * One figure in euro for a single month. Zero also stands for a margin that is not known, so
   * only a value below zero leads to a priority.
   */
  margin: number;
}

/**
 * The companies are those the user may see, while the invoices are taken from the state as they
 * are.
 */
export function allRecords(): Records {
  const { invoices } = appState;
  // Filtered before anything is counted, so that every figure on cash documents in both lists
  // starts from the same set.
  const cashDocuments = standing(appState.cashDocuments);
  return { companies: visibleCompanies(), invoices, cashDocuments, margin: marginOfMonth() };
}

/**
 * As the chart has it, which knows what a shop takes without an invoice. A month that still runs may have its costs before
 * its revenues: the one before it is told of.
 */
function marginOfMonth(): number {
  const { dashboard, dashboardSeries } = appState;
  // Without a period there is no month to look up: the margin of the dashboard is taken as it is,
  // or zero when no dashboard is loaded.
  if (!dashboard?.period) return dashboard?.grossMargin ?? 0;
  const { period, grossMargin } = dashboard;
  // Both sides are year and month as text, whose order is that of the calendar. On 2025-03-14 the
  // period "2025-02" is over, while "2025-03" still runs.
  const isOver = period < todayUtc().slice(0, 7);
  // Under that date, "2025-02" is kept and "2025-03" gives way to "2025-02".
  const month = isOver ? period : monthsAfter(period, -1);
  // The series is searched by the name of the month, which carries no year. For a running
  // "2025-01" the month before is "2024-12", and a search for December could find the point of
  // another year, so none is made.
  const isCharted = month.slice(0, 4) === period.slice(0, 4);
  const point = isCharted ? dashboardSeries.find((one) => one.month === monthNameOf(month)) : undefined;
  // The margin of the dashboard belongs to its own period. It can replace a missing point when
  // that period is over, but not when the month before was wanted: then zero is returned. A
  // charted margin of zero is kept, as `??` replaces only null and undefined.
  return point?.margin ?? (isOver ? grossMargin : 0);
}

/** The margin is known of all companies together: of one among several it says nothing. */
export function recordsOf(company: Company): Records {
  // Starting from the whole means that the cash documents are already filtered and the month of
  // the margin already chosen; only the cut by company is added.
  const all = allRecords();
  return {
    companies: [company],
    invoices: recordsOfCompany(all.invoices, company.id),
    cashDocuments: recordsOfCompany(all.cashDocuments, company.id),
    margin: visibleCompanies().length === 1 ? all.margin : 0,
  };
}

/**
 * The types of cash document that are expected to have a file. A document of another type is not
 * counted as lacking one, even with nothing attached.
 */
const originals: CashLedgerDocument["type"][] = ["f24", "scontrino", "estratto_conto", "ricevuta"];

/**
 * Today is passed in rather than read inside, so that the result depends on the arguments alone: a
 * result kept from yesterday would misjudge what is late.
 */
const invoiceFacts = remembered((invoices: Invoice[], companies: Company[], today: string) => {
  const sales = invoices.filter(({ cycle }) => cycle === "attiva");
  // A withdrawn purchase does not count, so a company whose only purchase was withdrawn is one
  // without purchases.
  const isPurchase = ({ cycle, withdrawal }: Invoice) => cycle === "passiva" && !withdrawal;
  // Drafts and archived sales are left out first, as they are not expected to be delivered.
  const undelivered = sales.filter(
    (invoice) => !["bozza", "archiviata"].includes(invoice.state) && isUndelivered(invoice),
  );
  // `withoutPurchases` counts companies that have invoices but no purchase. With A holding two
  // sales, B a sale and a purchase, and C nothing, the result is 1: C forms no group at all.
  // `late` is strict, so an invoice due today is not late yet.
  return {
    unposted: invoicesToPost(sales, companies).filter(({ sdiState }) => sdiState === "consegnata").length,
    undelivered: undelivered.length,
    late: undelivered.some(({ dueDate }) => dueDate < today),
    purchases: invoices.filter(isPurchase).length,
    withoutPurchases: [...groupBy(invoices, ({ companyId }) => companyId).values()].filter(
      (ofCompany) => !ofCompany.some(isPurchase),
    ).length,
  };
});

/**
 * The figures overlap: a document may lack its file, carry a red light and be unlinked at once,
 * and then counts in each. They must not be added up.
 */
const cashFacts = remembered((documents: CashLedgerDocument[]) => {
  // Anything but "verde" is risky, and `blocked` then tells whether a red one is among them.
  const risky = documents.filter(({ risk }) => risk.level !== "verde");
  return {
    withoutFile: documents.filter(({ type, attachmentDataUrl }) => originals.includes(type) && !attachmentDataUrl)
      .length,
    risky: risky.length,
    blocked: risky.some(({ risk }) => risk.level === "rosso"),
    unlinked: documents.filter(isUnlinkedCashDocument).length,
  };
});

/** Where the state of invoices at the exchange system is seen. */
function dispatchView(): ViewId {
  // With the module disabled the link leads to the invoices instead of a view that belongs to the
  // module.
  return isModuleEnabled("sdi") ? "sdi" : "invoices";
}

/** What the companies still lack; without any, the company itself. */
export function missingSetup(companies = visibleCompanies()): SetupItem[] {
  // An empty list has to be handled apart: `flatMap` over no companies gives no items, which would
  // read as a complete setup.
  return companies.length > 0 ? companies.flatMap(missingRequiredSetupItems) : missingRequiredSetupItems(undefined);
}

/** The most urgent first. */
export function buildDailyPriorities({ companies, invoices, cashDocuments, margin }: Records): DailyPriority[] {
  // The facts get all companies of the state even when the records are those of one. The cut is
  // made by the invoices, which were filtered before.
  const sales = invoiceFacts(invoices, appState.companies, todayUtc());
  const cash = cashFacts(cashDocuments);
  const missing = missingSetup(companies);
  // `missing` repeats an item for each company that lacks it, so the names are made unique and cut
  // to three while the count stays whole. Two companies that both lack the same two items give a
  // count of 4 and two names.
  const labels = [...new Set(missing.map(({ label }) => label))].slice(0, 3);
  // The order of this array is the order of urgency, since the position becomes the rank. Moving a
  // rule or inserting one shifts the ranks after it.
  const rules: (Omit<DailyPriority, "rank"> & { count: number })[] = [
    {
      id: "setup",
      count: missing.length,
      title: "Completa dati azienda",
      detail: `${counted(missing.length, "dato obbligatorio mancante", "dati obbligatori mancanti")}: ${labels.join(", ")}.`,
      impact: "Fatture, PDF, controlli IVA e AI risultano meno affidabili finche il setup non e completo.",
      actionLabel: "Apri setup",
      view: "companies",
      tone: "red",
      professional: false,
    },
    {
      id: "delivered-unregistered",
      count: sales.unposted,
      title: "Registra fatture consegnate",
      detail: `${counted(sales.unposted, "fattura consegnata non ancora registrata", "fatture consegnate non ancora registrate")} in contabilita.`,
      impact: "Bilancio, IVA e scadenziario restano incompleti se la registrazione manca.",
      actionLabel: "Vai a fatture",
      view: "invoices",
      tone: "red",
      professional: true,
    },
    {
      id: "open-sdi",
      count: sales.undelivered,
      title: "Chiudi ciclo SDI",
      detail: `${counted(sales.undelivered, "fattura attiva non risulta ancora consegnata", "fatture attive non risultano ancora consegnate")}.`,
      impact: "Non e un errore contabile automatico, ma il ciclo fiscale non e completo.",
      actionLabel: "Controlla invio",
      view: dispatchView(),
      tone: sales.late ? "red" : "amber",
      professional: true,
    },
    {
      id: "cash-files",
      count: cash.withoutFile,
      title: "Allega documenti prima nota",
      detail: `${counted(cash.withoutFile, "documento", "documenti")} di prima nota senza file allegato.`,
      impact: "Controlli, deducibilita e conservazione sono piu deboli senza documento originale.",
      actionLabel: "Apri prima nota",
      view: "cash",
      tone: "amber",
      professional: true,
    },
    {
      id: "cash-risk",
      count: cash.risky,
      title: "Controlla semafori prima nota",
      detail: `${counted(cash.risky, "movimento", "movimenti")} con semaforo giallo o rosso.`,
      impact: "Potrebbero influire su costi, IVA, deducibilita e riconciliazione banca.",
      actionLabel: "Apri controlli",
      view: "cash",
      tone: cash.blocked ? "red" : "amber",
      professional: true,
    },
    {
      id: "passive-missing",
      count: sales.withoutPurchases,
      title: "Carica fatture passive",
      detail: `Non risultano XML passivi caricati per ${companies.length === 1 ? "l'azienda selezionata" : counted(sales.withoutPurchases, "azienda", "aziende")}.`,
      impact: "Costi, IVA a credito e margini possono essere sovrastimati.",
      actionLabel: "Import XML",
      view: "invoices",
      tone: "amber",
      professional: true,
    },
    {
      id: "margin-negative",
      count: margin < 0 ? 1 : 0,
      title: "Margine gestionale negativo",
      detail: `Il margine mese e ${formatEuro(margin)}.`,
      impact: "Serve capire se dipende da costi diretti, prezzi, ricavi mancanti o classificazioni.",
      actionLabel: "Apri controllo",
      view: "management",
      tone: "red",
      professional: false,
    },
  ];
  // The rank is the position among all rules, taken before the empty ones are dropped, so gaps
  // remain: with only `cash-files` and `margin-negative` open, the ranks are 3 and 6. `count` is
  // split off here because it is no part of a priority.
  return rules.flatMap(({ count, ...priority }, rank) => (count > 0 ? [{ ...priority, rank }] : []));
}

/** Whether data that belong together agree. */
interface ReconciliationCheck {
  id: string;
  title: string;
  detail: string;
  impact: string;
  view: ViewId;
  /** Where what it counts is listed, unless the view itself does that. */
  place?: Markup;
  tone: Tone;
}

/**
 * Takes no records, so it covers everything in the state even where the priorities are built for
 * one company.
 */
export function buildReconciliationChecks(): ReconciliationCheck[] {
  const { invoices, cashDocuments } = allRecords();
  const { unposted, undelivered, purchases, withoutPurchases } = invoiceFacts(invoices, appState.companies, todayUtc());
  const { withoutFile, unlinked } = cashFacts(cashDocuments);
  const overdue = countLateItems(cashDocuments, todayUtc());
  // Late taxes and overdue VAT periods are added into one number: two of the first and one of the
  // second show as "3 scaduti".
  const taxes = lateTaxes(appState.openTaxes).length + overdueVat(unpaidVat(appState.vatPeriods)).length;
  // Both conditions are needed. Without any invoices there are no groups, so `withoutPurchases` is
  // 0 and alone would pass for a good result.
  const passive = purchases > 0 && withoutPurchases === 0;
  // Used only when `passive` is false: either some companies have purchases and others do not, and
  // the latter are counted, or there are no purchases at all.
  const missing = purchases > 0 ? counted(withoutPurchases, "azienda senza", "aziende senza") : "Assenti";
  // In all but the last check a count of zero turns the tone green. The last reads the other way
  // round: green needs purchases to be there.
  return [
    {
      id: "rec-delivered",
      title: "Fatture -> contabilita",
      detail: unposted > 0 ? `${unposted} non chiuse` : "Allineata",
      impact:
        unposted > 0
          ? "Le fatture consegnate devono trovare una registrazione contabile collegata."
          : "Le fatture consegnate risultano gia agganciate alla contabilita.",
      view: "invoices",
      tone: unposted > 0 ? "red" : "green",
    },
    {
      id: "rec-sdi",
      title: "SDI -> ricevute",
      detail: undelivered > 0 ? `${undelivered} aperti` : "Allineato",
      impact:
        undelivered > 0
          ? "Controlla che ogni invio abbia esito o ricevuta coerente."
          : "Non risultano invii aperti sui dati disponibili.",
      view: dispatchView(),
      tone: undelivered > 0 ? "amber" : "green",
    },
    {
      id: "rec-cash-files",
      title: "Documenti -> allegati",
      detail: withoutFile > 0 ? `${withoutFile} mancanti` : "Completi",
      impact:
        withoutFile > 0
          ? "Ogni F24, scontrino, estratto o ricevuta deve avere un originale collegato."
          : "I documenti di prima nota hanno gli allegati collegati.",
      view: "cash",
      tone: withoutFile > 0 ? "amber" : "green",
    },
    {
      id: "rec-cash-link",
      title: "Prima nota -> gestione",
      detail: unlinked > 0 ? `${unlinked} scollegati` : "Allineata",
      impact:
        unlinked > 0
          ? "Movimenti collegati a conto, centro e gestione rendono affidabili margini e budget."
          : "La prima nota risulta collegata ai dati gestionali.",
      view: "cash",
      tone: unlinked > 0 ? "amber" : "green",
    },
    {
      id: "rec-deadlines",
      title: "Scadenze -> pagamenti",
      detail: overdue > 0 ? `${overdue} scaduti` : "Ok",
      impact:
        overdue > 0
          ? "Le scadenze devono combaciare con stato pagamento o quietanza."
          : "Non risultano pagamenti scaduti sui documenti disponibili.",
      view: "cash",
      place: html`data-view="cash" data-tab="openItems"`,
      tone: overdue > 0 ? "red" : "green",
    },
    {
      id: "rec-taxes",
      title: "Tributi -> F24",
      detail: taxes > 0 ? `${taxes} scaduti` : "Ok",
      impact:
        taxes > 0
          ? "Tributi scaduti e non versati: con il ravvedimento la sanzione si riduce."
          : "Non risultano tributi scaduti da versare.",
      view: "cash",
      place: html`data-modal="ravvedimento"`,
      tone: taxes > 0 ? "red" : "green",
    },
    {
      id: "rec-passive",
      title: "XML passivi -> costi",
      detail: passive ? counted(purchases, "caricato", "caricati") : missing,
      impact: passive
        ? "Le passive alimentano costi e IVA a credito."
        : "Senza XML passivi il margine puo essere incompleto.",
      view: "invoices",
      tone: passive ? "green" : "amber",
    },
  ];
}
