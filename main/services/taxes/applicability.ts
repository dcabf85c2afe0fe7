import { accountingRegimeWithin } from "../../../shared/companies";
import type { Company, FiscalDeadline, FiscalDeadlineType } from "../../../shared/contracts";
import { dateIso, monthsOfQuarter } from "../../../shared/dates";
import { vatPeriodMonths } from "../../../shared/vat";
import { officialPages } from "../common/official-pages";

// Which deadlines concern a company, as far as its fiscal profile tells.

/** What is known of a deadline before it is judged for a company. */
export type ComputedDeadline = Omit<
  FiscalDeadline,
  | "applicability"
  | "ruleVersion"
  | "authority"
  | "sourceUrl"
  | "sourceUpdatedAt"
  | "missingData"
  | "criteria"
  | "professionalNote"
>;

/** What in a company's fiscal profile decides whether a deadline concerns it. */
interface ProfileQuestion {
  field: "accountingRegime" | "withholdingAgent" | "inpsManagement" | "hasEmployees" | "legalForm" | "irapSubject";
  /** How the answer is called while it is missing; without a name the deadline does not wait for it. */
  datum?: string;
  criterion?: string;
  /** The answers of those whom the deadline does not concern. */
  excludes?: unknown[];
  /** The answers that leave it open. */
  leavesOpen?: unknown[];
}

const vatLiability: ProfileQuestion = {
  field: "accountingRegime",
  datum: "regime contabile",
  criterion: "soggettivita IVA e regime contabile",
  excludes: ["forfettario"],
};
const withholding: ProfileQuestion = {
  field: "withholdingAgent",
  datum: "qualifica sostituto d'imposta",
  criterion: "qualifica di sostituto d'imposta",
  excludes: [false],
};
const pension: ProfileQuestion = {
  field: "inpsManagement",
  datum: "gestione INPS",
  criterion: "gestione previdenziale applicabile",
  excludes: ["nessuna"],
};
const legalForm: ProfileQuestion = { field: "legalForm", datum: "forma giuridica", criterion: "forma giuridica" };

const profileQuestions: Record<FiscalDeadlineType, Partial<ProfileQuestion>> = {
  // Under the flat-rate regime there is no VAT to pay.
  registri: { field: "accountingRegime", excludes: ["forfettario"] },
  iva: { field: "accountingRegime", excludes: ["forfettario"] },
  lipe: vatLiability,
  iva_annuale: vatLiability,
  cu: withholding,
  770: withholding,
  ritenute: withholding,
  inps: pension,
  contributi: pension,
  inail: {
    field: "hasEmployees",
    datum: "presenza dipendenti/posizione INAIL",
    criterion: "presenza di dipendenti o posizione assicurativa INAIL",
    leavesOpen: [false],
  },
  redditi: legalForm,
  irpef: { ...legalForm, excludes: ["societa_capitali", "ente", "altro"] },
  ires: { ...legalForm, excludes: ["ditta_individuale", "professionista", "societa_persone", "altro"] },
  irap: {
    field: "irapSubject",
    datum: "soggettivita IRAP",
    criterion: "soggettivita IRAP configurata",
    excludes: [false],
  },
  acconti_saldi: { field: "legalForm", datum: "forma giuridica" },
  // These concern everybody.
  f24: {},
  tributi_locali: {},
  bilancio: {},
  documenti: {},
  manuale: {},
};

/** Who owes nothing of the kind, whatever else his profile says. */
const exempt: Partial<Record<FiscalDeadlineType, (company: Company) => boolean>> = {
  // The Gestione Separata is paid with the income tax, not in fixed instalments.
  inps: ({ inpsManagement }) => inpsManagement === "gestione_separata",
  inail: ({ legalForm, hasEmployees }) => legalForm === "professionista" && hasEmployees === false,
};

/** Judges by the fiscal profile whether a deadline concerns the company, and says what is missing to tell. */
export function applyFiscalDeadlineApplicability(company: Company, deadline: ComputedDeadline): FiscalDeadline {
  const { field, datum, criterion, excludes = [], leavesOpen = [] } = profileQuestions[deadline.type];
  const answer =
    field === "accountingRegime"
      ? accountingRegimeWithin(company, vatMonths(company, deadline))
      : field && company[field];
  const missingData = datum && (answer ?? "") === "" ? [datum] : [];
  const isOpen = missingData.length > 0 || leavesOpen.includes(answer);
  const isExcluded = excludes.includes(answer) || exempt[deadline.type]?.(company);
  const applicability = isExcluded ? "non_applicabile" : isOpen ? "da_verificare" : "applicabile";
  return {
    ...deadline,
    applicability,
    ruleVersion: "fiscal-calendar-2026.08",
    authority: "Agenzia delle Entrate / enti competenti",
    sourceUrl: officialPages.deadlineCalendar,
    sourceUpdatedAt: "2026-08-08",
    missingData,
    criteria: criterion ? [criterion] : [],
    professionalNote: professionalNote(applicability, missingData),
  };
}

/**
 * The months whose VAT a deadline is about. A client who passes to the flat rate in January has still to pay
 * and declare the year before.
 */
function vatMonths(company: Company, { type, period }: ComputedDeadline): string[] {
  const [year, part = "01"] = period.split("-");
  if (type === "iva_annuale") return [`${Number(year) - 1}-01`, `${Number(year) - 1}-12`];
  if (part.startsWith("Q")) return monthsOfQuarter(dateIso(Number(year), Number(part.slice(1)) * 3, 1));
  return vatPeriodMonths(company, `${year}-${part}`);
}

function professionalNote(applicability: FiscalDeadline["applicability"], missingData: string[]): string {
  if (applicability === "non_applicabile") {
    return "Non applicabile secondo il profilo fiscale configurato. Il professionista deve confermare eventuali eccezioni.";
  }
  return missingData.length > 0
    ? `Mancano dati per determinare l'applicabilita: ${missingData.join(", ")}.`
    : "Scadenza operativa da verificare sul caso concreto e sul calendario vigente.";
}
