import { paysCorporateTax } from "../../../shared/companies";
import type {
  Company,
  FiscalDeadline,
  FiscalDeadlineType,
  RavvedimentoTaxType,
  TaxId,
  ViewId,
} from "../../../shared/contracts";
import { latest, monthLabel, monthsAfter, monthsFrom, taxDueDate, todayUtc } from "../../../shared/dates";
import type { NamedTax } from "../../../shared/taxes";
import { lipeDueDate, takenOn } from "../../../shared/vat";
import { applyFiscalDeadlineApplicability, type ComputedDeadline } from "./applicability";

// The deadlines that every year brings.

/** The first part of the deadline's id; of what is paid also its tax. */
type Stem = { type: PaidType; stem: NamedTax } | { type: Exclude<FiscalDeadlineType, PaidType>; stem: string };

type CalendarEntry = Stem & {
  title: string;
  /** Where the entry concerns only a part of the year, the end of its period and the last month of it. */
  quarter?: ["Q1", "03"] | ["Q2", "06"] | ["Q3", "09"] | ["Q4", "12"];
  /** Month and day of what concerns the whole year. */
  due?: string;
  actionView: ViewId;
  detail: string;
};

const declarations: CalendarEntry[] = [
  {
    stem: "lipe-q1",
    type: "lipe",
    title: "LIPE 1 trimestre",
    quarter: ["Q1", "03"],
    actionView: "vat",
    detail:
      "Comunicazione liquidazioni periodiche IVA del primo trimestre: confrontare registri, liquidazione e invio telematico.",
  },
  {
    stem: "lipe-q2",
    type: "lipe",
    title: "LIPE 2 trimestre",
    quarter: ["Q2", "06"],
    actionView: "vat",
    detail: "Comunicazione liquidazioni periodiche IVA del secondo trimestre: verificare saldo, F24 e ricevuta invio.",
  },
  {
    stem: "lipe-q3",
    type: "lipe",
    title: "LIPE 3 trimestre",
    quarter: ["Q3", "09"],
    actionView: "vat",
    detail:
      "Comunicazione liquidazioni periodiche IVA del terzo trimestre: controllare registri e quadratura prima dell'invio.",
  },
  {
    stem: "lipe-q4",
    type: "lipe",
    title: "LIPE 4 trimestre",
    quarter: ["Q4", "12"],
    actionView: "vat",
    detail:
      "Comunicazione liquidazioni periodiche IVA del quarto trimestre: verificare con IVA annuale e crediti riportati.",
  },
  {
    stem: "cu",
    type: "cu",
    title: "Certificazione Unica",
    due: "03-16",
    actionView: "accounting",
    detail: "Predisporre e trasmettere CU per percipienti, dipendenti e autonomi gestiti dallo studio.",
  },
  {
    stem: "iva-annuale",
    type: "iva_annuale",
    title: "Dichiarazione IVA annuale",
    due: "04-30",
    actionView: "vat",
    detail: "Preparare dichiarazione IVA annuale: riconciliare liquidazioni, LIPE, registri e credito/debito finale.",
  },
  {
    stem: "redditi-saldo",
    type: "acconti_saldi",
    title: "Saldo e primo acconto imposte",
    due: "06-30",
    actionView: "balance",
    detail: "Stimare saldo e primo acconto imposte: utile, variazioni fiscali, contributi e compensazioni.",
  },
  {
    stem: "irpef-saldo",
    type: "irpef",
    title: "IRPEF: saldo e primo acconto",
    due: "06-30",
    actionView: "balance",
    detail: "Verificare imponibile, detrazioni, crediti, acconti e contributi prima della predisposizione F24.",
  },
  {
    stem: "ires-saldo",
    type: "ires",
    title: "IRES: saldo e primo acconto",
    due: "06-30",
    actionView: "balance",
    detail: "Verificare risultato fiscale, variazioni, perdite, crediti e acconti prima della predisposizione F24.",
  },
  {
    stem: "irap-saldo",
    type: "irap",
    title: "IRAP: saldo e primo acconto",
    due: "06-30",
    actionView: "balance",
    detail: "Verificare soggettivita, base imponibile regionale, crediti e acconti prima della predisposizione F24.",
  },
  {
    stem: "redditi-maggiorazione",
    type: "acconti_saldi",
    title: "Saldo/acconto con maggiorazione",
    due: "07-30",
    actionView: "balance",
    detail: "Promemoria operativo per versamento con maggiorazione se non pagato alla scadenza ordinaria.",
  },
  {
    stem: "redditi",
    type: "redditi",
    title: "Dichiarazione Redditi/IRAP",
    due: "10-31",
    actionView: "balance",
    detail: "Preparare dichiarativi redditi: quadratura conto economico, ritenute, acconti e prospetti fiscali.",
  },
  {
    stem: "secondo-acconto",
    type: "acconti_saldi",
    title: "Secondo acconto imposte",
    due: "11-30",
    actionView: "balance",
    detail: "Calcolare secondo acconto imposte e contributi: storico/previsionale, compensazioni e capienza F24.",
  },
  {
    stem: "modello-770",
    type: "770",
    title: "Modello 770",
    due: "10-31",
    actionView: "accounting",
    detail: "Trasmissione 770 per ritenute operate: riconciliare CU, F24 ritenute, compensazioni e quietanze.",
  },
];

const inpsDetail = "Controllare posizione INPS, minimale/massimale, rate fisse e delega F24.";

const inpsInstalments = [
  ["inps-02", "02-16"],
  ["inps-05", "05-16"],
  ["inps-08", "08-20"],
  ["inps-11", "11-16"],
] as const;

const contributions: CalendarEntry[] = [
  ...inpsInstalments.map(
    ([stem, due], index): CalendarEntry => ({
      stem,
      type: "inps",
      title: `INPS contributi fissi ${index + 1} rata`,
      due,
      actionView: "cash",
      detail: inpsDetail,
    }),
  ),
  {
    stem: "inail-autoliquidazione",
    type: "inail",
    title: "INAIL: autoliquidazione e premio",
    due: "02-16",
    actionView: "cash",
    detail:
      "Verificare posizione assicurativa, basi di calcolo, riduzioni, premio e versamento secondo il caso concreto.",
  },
];

/** How the ids of the deadlines begin that ask for the VAT of a period, and for the advance of December. */
export const vatPayment = "f24-iva";
export const vatAdvance = "acconto-iva";

/** The same for one deadline on every day: notes name it. */
export function deadlineId(stem: string, company: Company, period: string): string {
  return `${stem}-${company.id}-${period}`;
}

/** What a year brings to a company, in the order of the calendar. */
function deadlinesOfYear(company: Company, year: number): FiscalDeadline[] {
  const entry = ({ stem, quarter, due, ...shown }: CalendarEntry, status: FiscalDeadline["status"]) => {
    const period = quarter ? `${year}-${quarter[0]}` : String(year);
    const dueDate = quarter ? lipeDueDate(`${year}-${quarter[1]}`) : `${year}-${due}`;
    const id = deadlineId(stem, company, period);
    const tax = owedAs(company, stem);
    const pays = shown.type in taxTypes ? { tax, period } : undefined;
    const isReminder = tax === stem ? undefined : true;
    return calendarDeadline(company, { ...shown, id, period, dueDate, status, pays, isReminder });
  };
  return [
    ...declarations.map((declaration) => entry(declaration, "attenzione")),
    ...monthsOfWithholdings(year).map((period) => withholdingsDue(company, period)),
    ...contributions.map((contribution) => entry(contribution, "da_versare")),
  ];
}

/** What was withheld in the month before the one of the period. */
export function withholdingsDue(company: Company, period: string): FiscalDeadline & { pays: TaxId } {
  const pays: TaxId = { tax: "ritenute", period };
  const deadline = calendarDeadline(company, {
    id: deadlineId(pays.tax, company, period),
    type: "ritenute",
    title: `Ritenute e contributi ${monthLabel(period)}`,
    period,
    dueDate: `${period}-16`,
    status: "da_versare",
    detail: "Versamenti periodici ritenute/contributi: controllare paghe, parcelle, codici tributo e F24 quietanzato.",
    actionView: "cash",
  });
  return { ...deadline, pays };
}

/** What the calendars of this year and the two before it bring since the company is a client, from last year on. */
export function companyCalendar(company: Company): FiscalDeadline[] {
  const thisYear = Number(todayUtc().slice(0, 4));
  const since = latest([takenOn(company), `${thisYear - 1}-01-01`])!;
  return [thisYear - 2, thisYear - 1, thisYear]
    .flatMap((year) => deadlinesOfYear(company, year))
    .filter(({ dueDate }) => dueDate >= since);
}

/** What the next year will bring, as far as it lies within twelve months. */
export function comingCalendar(company: Company): FiscalDeadline[] {
  const until = monthsFrom(todayUtc(), 12);
  return deadlinesOfYear(company, Number(until.slice(0, 4))).filter(({ dueDate }) => dueDate <= until);
}

/** What is paid with an F24, and as what. The VAT has a deadline for its payment beside that of its liquidation. */
const paidAs = {
  f24: "iva_periodica",
  ritenute: "ritenute",
  inps: "inps",
  inail: "altro",
  contributi: "inps",
  irpef: "imposte_dirette",
  ires: "imposte_dirette",
  irap: "irap",
  tributi_locali: "altro",
  acconti_saldi: "imposte_dirette",
} satisfies Partial<Record<FiscalDeadlineType, RavvedimentoTaxType>>;

type PaidType = keyof typeof paidAs;

export const taxTypes: Partial<Record<FiscalDeadlineType, RavvedimentoTaxType>> = paidAs;

export function asksForPayment<Asked extends Pick<FiscalDeadline, "pays" | "applicability" | "status">>(
  deadline: Asked,
): deadline is Asked & { pays: TaxId } {
  const { pays, applicability, status } = deadline;
  return pays !== undefined && applicability !== "non_applicabile" && status !== "annullata";
}

/** Reminders of the calendar that speak of the same debt as the balance of the company's own income tax. */
const remindersOfBalance = ["redditi-saldo", "redditi-maggiorazione"];

/** The tax that is owed under a name: a reminder asks for no tax of its own. */
function owedAs(company: Company, tax: string): string {
  const hasOwnTax = company.legalForm && company.legalForm !== "altro";
  if (!hasOwnTax || !remindersOfBalance.includes(tax)) return tax;
  return paysCorporateTax(company) ? "ires-saldo" : "irpef-saldo";
}

function calendarDeadline(
  company: Company,
  deadline: Omit<ComputedDeadline, "companyId" | "companyName" | "source">,
): FiscalDeadline {
  return applyFiscalDeadlineApplicability(company, {
    companyId: company.id,
    companyName: company.ragioneSociale,
    ...deadline,
    dueDate: taxDueDate(deadline.dueDate),
    source: "calendario",
  });
}

/**
 * The months whose withholdings are shown: from the last one to four ahead. Those ahead belong to the calendar of the
 * present year.
 */
function monthsOfWithholdings(year: number): string[] {
  const thisYear = Number(todayUtc().slice(0, 4));
  return [-1, 0, 1, 2, 3, 4]
    .map((offset) => monthsAfter(todayUtc(), offset))
    .filter((month) => Math.min(Number(month.slice(0, 4)), thisYear) === year);
}
