/*
 * Works out what a tax costs when it is paid after its due date, and compares that with what was
 * really paid. A request is first cleaned and checked, and the calculation then reads only the
 * cleaned input. Due date, delay and type of tax choose a bracket with its penalty rate, while
 * interest is counted apart, year by year. F24 rows, warnings and blocking reasons follow from the
 * same values and change no amount. The check of a later payment runs the same calculation again
 * with the real date. Nothing is kept between calls: the functions only read the tables.
 */
import type {
  RavvedimentoCalculation,
  RavvedimentoF24Row,
  RavvedimentoInput,
  RavvedimentoInterestPeriod,
  RavvedimentoResult,
  RavvedimentoTaxType,
} from "./contracts";
import { addDaysIso, daysBetween, isValidIsoDate, taxDueDate } from "./dates";
import { formatDate, formatEuro } from "./format";
import { isAmount, roundMoney, sumMoney } from "./money";

// The voluntary late payment of a tax: reduced penalty, legal interest, F24 lines. The page shows a result and sends
// back only its input; the main process computes it again, so both must reach the same cents.

export const RAVVEDIMENTO_LEGAL_INTEREST_RATES = [
  { year: 2021, rate: 0.01, note: "Saggio legale anno 2021." },
  { year: 2022, rate: 1.25, note: "Saggio legale anno 2022." },
  { year: 2023, rate: 5, note: "Saggio legale anno 2023." },
  { year: 2024, rate: 2.5, note: "Saggio legale anno 2024." },
  { year: 2025, rate: 2, note: "Saggio legale anno 2025." },
  {
    year: 2026,
    rate: 1.6,
    note: "Saggio legale 2026 fissato dal D.M. 10 dicembre 2025, in vigore dal 1 gennaio 2026.",
  },
];

/** It holds for the years to come, until their own is known. */
export const LAST_LEGAL_INTEREST_RATE = RAVVEDIMENTO_LEGAL_INTEREST_RATES.at(-1)!.rate;

/**
 * Also the list that `normalizedInput` checks a request against: a type without an entry here
 * would be calculated as `iva_periodica`.
 */
export const RAVVEDIMENTO_TRIBUTE_TYPES: { value: RavvedimentoTaxType; label: string; hint: string }[] = [
  {
    value: "iva_periodica",
    label: "IVA periodica / annuale",
    hint: "Liquidazioni mensili, trimestrali o saldo IVA.",
  },
  { value: "ritenute", label: "Ritenute", hint: "Ritenute lavoro autonomo, dipendenti o assimilate." },
  { value: "imposte_dirette", label: "Imposte dirette", hint: "IRPEF, IRES, addizionali, acconti e saldi." },
  { value: "irap", label: "IRAP", hint: "Acconti, saldo o altri versamenti regionali IRAP." },
  {
    value: "inps",
    label: "INPS / contributi",
    hint: "Contributi previdenziali: serve sempre verifica su cassetto previdenziale.",
  },
  {
    value: "altro",
    label: "Altro tributo F24",
    hint: "Usa questa voce se il codice tributo non rientra nei casi guidati.",
  },
];

type Regime = RavvedimentoResult["normativeRegime"];

/**
 * One step of the penalty scale. The calculation takes the first bracket of a list that covers the
 * delay, so a list must run from the shortest delay to the longest.
 */
interface Bracket {
  /** The last day of delay that the bracket covers, or the day by which the return of the year is due. */
  until: number | "return";
  label: string;
  /**
   * A percentage of the tax, not a fraction: 1.25 means 1.25 %. Only the first fourteen days make
   * use of the argument, as their rate grows daily.
   */
  rate: (daysLate: number) => number;
}

/**
 * Kept out of the lists below, because it applies when there is no delay to look up.
 */
const onTime: Bracket = { until: 0, label: "Pagamento nei termini", rate: () => 0 };

/** Those of the first ninety days. */
const shortDelays: Bracket[] = [
  { until: 14, label: "Sprint 1-14 giorni", rate: (days) => (days * 12.5) / 15 / 10 },
  { until: 30, label: "Breve 15-30 giorni", rate: () => 12.5 / 10 },
  { until: 90, label: "Intermedio 31-90 giorni", rate: () => 12.5 / 9 },
];

/**
 * Each list ends with a bracket without limit, so that a late payment surely finds one. Ten days
 * late cost 10 * 15 / 15 / 10 = 1 % under the older rules, and 10 * 12.5 / 15 / 10 = 0.8333 %
 * under the newer.
 */
const brackets: Record<Regime, Bracket[]> = {
  ante_2024_09: [
    { until: 14, label: "Sprint 1-14 giorni - disciplina ante 1/9/2024", rate: (days) => (days * 15) / 15 / 10 },
    { until: 30, label: "Breve 15-30 giorni - disciplina ante 1/9/2024", rate: () => 15 / 10 },
    { until: 90, label: "Intermedio 31-90 giorni - disciplina ante 1/9/2024", rate: () => 15 / 9 },
    { until: 365, label: "Entro un anno - disciplina ante 1/9/2024", rate: () => 30 / 8 },
    { until: 730, label: "Entro due anni - disciplina ante 1/9/2024", rate: () => 30 / 7 },
    { until: Number.POSITIVE_INFINITY, label: "Oltre due anni - disciplina ante 1/9/2024", rate: () => 30 / 6 },
  ],
  dal_2024_09: [
    ...shortDelays,
    { until: "return", label: "Entro la dichiarazione dell'anno", rate: () => 25 / 8 },
    {
      until: Number.POSITIVE_INFINITY,
      label: "Oltre la dichiarazione dell'anno, prima di atti o contestazioni",
      rate: () => 25 / 7,
    },
  ],
};

/** For local taxes and others without a yearly return a year counts from the day on which they were due. */
const withoutReturn: Bracket[] = [
  ...shortDelays,
  { until: 365, label: "Entro un anno", rate: () => 25 / 8 },
  {
    until: Number.POSITIVE_INFINITY,
    label: "Oltre un anno, prima di atti o contestazioni",
    rate: () => 25 / 7,
  },
];

/**
 * Under the older rules `altro` needs no list of its own, since all their brackets count days.
 * Under the newer, a tax due on 17 March 2025 and paid on 20 March 2026 is 368 days late: as
 * `altro` it is past its year and pays 3.5714 %, as `imposte_dirette` it is still within the
 * return and pays 3.125 %.
 */
function bracketsOf(regime: Regime, taxType: RavvedimentoTaxType): Bracket[] {
  return regime === "dal_2024_09" && taxType === "altro" ? withoutReturn : brackets[regime];
}

const normativeReferences: Record<Regime, string> = {
  ante_2024_09:
    "Violazione anteriore al 1 settembre 2024: disciplina previgente del D.Lgs. 472/1997, art. 13, e sanzioni previgenti.",
  dal_2024_09:
    "Violazione dal 1 settembre 2024: D.Lgs. 472/1997, art. 13, e sanzioni riformate dal D.Lgs. 87/2024; dal 1 gennaio 2027 il ravvedimento e raccolto nel D.Lgs. 173/2024, art. 14.",
};

interface TaxCodes {
  section: RavvedimentoF24Row["section"];
  main: string;
  penalty: string;
  interest: string;
}

/**
 * A text here may be one code, several divided by a slash, or words in place of a code.
 * `f24CodesFor` looks for the slash in penalty and interest codes to tell whether somebody must
 * still choose, so keep it out of a text that is one code.
 */
const taxCodes: Record<RavvedimentoTaxType, TaxCodes> = {
  iva_periodica: { section: "Erario", main: "6001-6012 / 6031-6034 / 6099", penalty: "8904", interest: "1991" },
  ritenute: {
    section: "Erario",
    main: "1001 / 1040 / altro codice ritenuta",
    penalty: "8947 / 8948 / 8949",
    interest: "Da verificare sul tributo originario",
  },
  imposte_dirette: {
    section: "Erario",
    main: "4001 / 4033 / 4034 / 2001 / altro",
    penalty: "8901 / 8918",
    interest: "1989 / 1990",
  },
  irap: { section: "Regioni", main: "3812 / 3813 / altro IRAP", penalty: "8907", interest: "1993" },
  inps: {
    section: "INPS",
    main: "Causale contributo INPS",
    penalty: "Da cassetto previdenziale",
    interest: "Da cassetto previdenziale",
  },
  altro: { section: "Erario", main: "Da indicare", penalty: "Da verificare", interest: "Da verificare" },
};

const taxTypeWarnings: Partial<Record<RavvedimentoTaxType, string>> = {
  ritenute: "Per ritenute verificare causale, periodo, sostituto d'imposta e codice tributo effettivo.",
  imposte_dirette: "Per imposte dirette scegliere codice sanzione/interessi coerente con IRPEF/IRES/addizionali.",
  irap: "Per IRAP verificare regione, anno e codici in sezione Regioni.",
  altro: "Tributo non guidato: codici F24 e ravvedibilita devono essere confermati dal professionista.",
};

const onTimeWarning = "Nessun ravvedimento calcolato per pagamento non tardivo.";

const disclaimer =
  "Prospetto operativo Telvara: non sostituisce la verifica del commercialista. Prima dell'invio F24 controllare data effettiva della violazione, codice tributo, anno/periodo, sezione F24, tasso legale vigente, compensazioni, eventuali comunicazioni ricevute e ravvedibilita del caso concreto.";

/**
 * For 1,000 euro due on 17 March 2025 and paid on 27 March, ten days late, the penalty is 0.8333
 * %, or 8.33, and the interest 1,000 * 2 % * 10 / 365, or 0.55. The total is 1,008.88. A request
 * without a positive amount or with invalid dates throws.
 */
export function calculateRavvedimentoOperoso(request: RavvedimentoInput): RavvedimentoResult {
  const input = normalizedInput(request);
  const { taxAmount, dueDate, paymentDate, taxType, taxCode, taxYear, period, legalInterestRate } = input;

  // A payment before the due date counts as no delay, not as a negative one.
  const daysLate = Math.max(0, daysBetween(dueDate, paymentDate));
  // ISO dates sort as text, so a plain comparison is enough. The due date decides, not the
  // payment: 31 August 2024 still falls under the older rules however late the tax is paid.
  const normativeRegime: Regime = dueDate < "2024-09-01" ? "ante_2024_09" : "dal_2024_09";
  // The bracket of the return compares dates, not days, so its length depends on the month in
  // which the tax was due.
  const covers = ({ until }: Bracket) =>
    until === "return" ? paymentDate <= returnDueDate(taxType, dueDate) : daysLate <= until;
  // Without a delay the search must not run: zero days would fit the first bracket and give its
  // label to a payment made in time.
  const bracket = (daysLate > 0 && bracketsOf(normativeRegime, taxType).find(covers)) || onTime;
  // Rounded before it is applied, so that the penalty follows from the very rate that the result
  // shows.
  const penaltyRate = roundRate(bracket.rate(daysLate));
  const penalty = roundMoney((taxAmount * penaltyRate) / 100);
  const interestBreakdown = calculateInterestBreakdown(taxAmount, dueDate, paymentDate, legalInterestRate);
  // Adds up slices that are already rounded, so the total matches the rows shown.
  const interest = sumMoney(interestBreakdown, (slice) => slice.interest);

  // A blocking reason doesn't stop the calculation: all amounts are still returned, and
  // `isBlocked` tells the caller how to treat them.
  const blockingReasons = blockingReasonsFor(input);
  const isBlocked = blockingReasons.length > 0;
  const typeWarnings = warningsForTaxType(taxType, taxCode);

  // `interestRate` is worked back from the rounded interest, so it may differ slightly from the
  // legal rate: 0.55 on 1,000 for ten days gives 2.0075, not 2. Interest of zero is handled first,
  // which also keeps a delay of zero days out of the division.
  return {
    input,
    taxAmount,
    dueDate,
    paymentDate,
    daysLate,
    taxType,
    taxTypeLabel: RAVVEDIMENTO_TRIBUTE_TYPES.find(({ value }) => value === taxType)?.label ?? taxType,
    taxCode,
    taxYear,
    period,
    bracket: bracket.label,
    normativeRegime,
    normativeReference: normativeReferences[normativeRegime],
    penaltyRate,
    penalty,
    interestRate: interest === 0 ? 0 : roundRate((((interest / taxAmount) * 365) / daysLate) * 100),
    interest,
    interestBreakdown,
    f24Codes: f24CodesFor(taxType, taxCode, taxAmount, penalty, interest),
    totalDue: roundMoney(taxAmount + penalty + interest),
    isBlocked,
    blockingReasons,
    warnings:
      daysLate === 0
        ? [onTimeWarning, ...typeWarnings]
        : [
            ...typeWarnings,
            ...interestWarnings(interestBreakdown, legalInterestRate),
            ...(isBlocked
              ? [
                  "Ravvedimento non da inviare in autonomia: e presente almeno un elemento bloccante indicato dall'utente.",
                ]
              : []),
          ],
    assumptions: assumptionsFor(taxType),
    warning: headline(daysLate, isBlocked),
    disclaimer,
  };
}

/** What a late payment costs beyond the tax; also in the years before those that have a rate. */
export function costOfDelay(late: RavvedimentoInput): number {
  // Written as a negation so that NaN ends here too, instead of reaching the check that throws.
  if (!(late.taxAmount > 0)) return 0;
  // The default stands before the spread so that a rate given in `late` replaces it. It only
  // matters for years outside the table: days in 2020 would otherwise have no rate and throw.
  const { penalty, interest } = calculateRavvedimentoOperoso({ legalInterestRate: LAST_LEGAL_INTEREST_RATE, ...late });
  return roundMoney(penalty + interest);
}

/**
 * The balance and the first advance of the income taxes may be paid thirty days later: that costs 0.40 %, and no penalty.
 * Nothing, where a payment is none of these.
 */
export function costOfExtension({ taxAmount, taxType, dueDate, paymentDate }: RavvedimentoInput): number | undefined {
  // The extension is sought in the year of the due date itself, whatever tax year the request
  // names.
  const year = dueDate.slice(0, 4);
  const isOfBalance = taxType === "imposte_dirette" || taxType === "irap";
  // Both sides pass through `taxDueDate`, so that a due date given as 30 June and one given as the
  // day it is moved to count as the same.
  if (!isOfBalance || taxDueDate(dueDate) !== taxDueDate(`${year}-06-30`)) return undefined;
  // The first day is excluded and the last included. A tax of 1,000 due on 30 June and paid on 20
  // July costs 4.00; paid in time or after the extension, the answer is `undefined` and not zero.
  const isExtended = paymentDate > taxDueDate(dueDate) && paymentDate <= taxDueDate(`${year}-07-30`);
  return isExtended ? roundMoney(taxAmount * 0.004) : undefined;
}

/**
 * The rate and the notes that a user gave are not among these, so a recalculation takes
 * `LAST_LEGAL_INTEREST_RATE` for years outside the table.
 */
type Calculated = Pick<RavvedimentoCalculation, "taxAmount" | "taxType" | "dueDate" | "paymentDate">;

interface Payment {
  /**
   * The whole sum paid, tax included, as it is set against tax, penalty and interest together.
   */
  paid: number;
  paidOn: string;
}

/** What is missing where a late payment was made later than it was calculated for. */
export function missingForDelay(calculated: Calculated, { paid, paidOn }: Payment): number {
  const { taxAmount, taxType, dueDate, paymentDate } = calculated;
  // A payment on the calculated day or earlier has nothing missing here, whatever sum was paid:
  // only the added delay is looked at.
  if (paidOn <= paymentDate) return 0;
  // The cost is computed anew from the due date, as a longer delay may change the bracket for all
  // its days. With 1,000 due on 17 March 2025, calculated for 27 March and paid on 6 April, twenty
  // days cost 12.50 and 1.10. Of 1,013.60 only 1,008.88 was paid, so 4.72 is missing.
  const due = taxAmount + costOfDelay({ taxAmount, taxType, dueDate, paymentDate: paidOn });
  // Whoever paid more than was due gets zero, not a negative amount.
  return Math.max(0, roundMoney(due - paid));
}

/** The calculation that an F24 form was made from. */
export function calculationOf(
  calculations: readonly RavvedimentoCalculation[],
  formId: string | undefined,
): RavvedimentoCalculation | undefined {
  // Without this test an absent id would equal the absent link of a calculation that has no form
  // yet, and return that one.
  return formId ? calculations.find(({ linkedF24DocumentId }) => linkedF24DocumentId === formId) : undefined;
}

/** What there is to say of a form that was made for a late payment: its fine grows with each day. */
export function remarkOnDelay(calculated: Calculated | undefined, payment: Payment): string | undefined {
  const missing = calculated ? missingForDelay(calculated, payment) : 0;
  if (!calculated || missing === 0) return undefined;
  return `Ravvedimento calcolato per il ${formatDate(calculated.paymentDate)} e pagato dopo: sanzione e interessi sono cresciuti, mancano ${formatEuro(missing)}.`;
}

/** By when the return is made for the year in which a tax was not paid. */
function returnDueDate(taxType: RavvedimentoTaxType, dueDate: string): string {
  // The return falls in the year after the due date: a VAT payment due in March 2025 looks to 30
  // April 2026, other taxes to 31 October 2026.
  const year = Number(dueDate.slice(0, 4)) + 1;
  return taxDueDate(taxType === "iva_periodica" ? `${year}-04-30` : `${year}-10-31`);
}

function normalizedInput(request: RavvedimentoInput): RavvedimentoResult["input"] {
  // Rounding comes before the check, so an amount that is above zero but below half a cent is
  // refused as well.
  const taxAmount = roundMoney(request.taxAmount);
  if (!Number.isFinite(taxAmount) || taxAmount <= 0) throw new Error("Importo tributo positivo obbligatorio.");
  const { dueDate, paymentDate } = request;
  // Everything after this compares dates as text and cuts year and month out by position, which
  // holds only for well-formed ISO dates.
  if (!isValidIsoDate(dueDate) || !isValidIsoDate(paymentDate)) throw new Error("Date ravvedimento non valide.");

  // An unknown type isn't refused but becomes `iva_periodica`. Empty year and period are taken
  // from the due date: 2025-03-17 gives "2025" and "2025-03".
  const known = RAVVEDIMENTO_TRIBUTE_TYPES.find(({ value }) => value === request.taxType);
  return {
    taxAmount,
    dueDate,
    paymentDate,
    taxType: known?.value ?? "iva_periodica",
    taxCode: cleanText(request.taxCode),
    taxYear: cleanText(request.taxYear) || dueDate.slice(0, 4),
    period: cleanText(request.period) || dueDate.slice(0, 7),
    legalInterestRate: request.legalInterestRate,
    hasFormalNotice: Boolean(request.hasFormalNotice),
    hasAuditStarted: Boolean(request.hasAuditStarted),
    hasTaxCollectionAct: Boolean(request.hasTaxCollectionAct),
    hasPaymentNotice: Boolean(request.hasPaymentNotice),
    notes: cleanText(request.notes),
    ...(request.pays && { pays: request.pays }),
  };
}

function cleanText(value: string | undefined): string {
  return String(value ?? "").trim();
}

/**
 * Four decimals of a percentage: 25 / 7 becomes 3.5714.
 */
function roundRate(value: number): number {
  return Math.round((value + Number.EPSILON) * 10_000) / 10_000;
}

/** The interest from the day after the due date to the payment, one slice for each calendar year, on a year of 365. */
function calculateInterestBreakdown(
  taxAmount: number,
  dueDate: string,
  paymentDate: string,
  manualRate: number | undefined,
): RavvedimentoInterestPeriod[] {
  const slices: RavvedimentoInterestPeriod[] = [];
  // The last day already paid for; interest starts on the day after it. With 1,000 due on 16
  // December 2024 and paid on 16 January 2025, 15 days at 2.5 % give 1.03 and 16 days at 2 % give
  // 0.88, together 1.91.
  let lastCounted = dueDate;
  while (lastCounted < paymentDate) {
    // The year is that of the next day, not of `lastCounted`: after 31 December the slice must
    // belong to the new year. It also makes each round move forward, so the loop ends.
    const year = Number(addDaysIso(lastCounted, 1).slice(0, 4));
    const yearEnd = `${year}-12-31`;
    const end = yearEnd < paymentDate ? yearEnd : paymentDate;
    const days = daysBetween(lastCounted, end);
    const rate = legalRateForYear(year, manualRate);
    slices.push({ year, days, rate, interest: roundMoney((((taxAmount * rate) / 100) * days) / 365) });
    lastCounted = end;
  }
  return slices;
}

/** A year without a rate of its own has the one that its user names, or else the last that is known. */
function legalRateForYear(year: number, manualRate: number | undefined): number {
  // Takes the latest row that isn't after the year, which works only while the table is sorted by
  // rising year.
  const known = RAVVEDIMENTO_LEGAL_INTEREST_RATES.findLast((row) => row.year <= year);
  // A rate in the table wins over the user's own. An absent one becomes NaN, which `isAmount`
  // refuses, while a rate of zero is accepted.
  if (known?.year !== year && isAmount(manualRate ?? Number.NaN)) return manualRate!;
  if (known) return known.rate;
  // Reached only for a year before the first row of the table when no usable rate was given.
  throw new Error(`Tasso legale mancante per l'anno ${year}.`);
}

/**
 * The amounts of the three rows add up to `totalDue`. Rows of zero are kept, so a payment in time
 * still has its penalty and interest rows.
 */
function f24CodesFor(
  taxType: RavvedimentoTaxType,
  taxCode: string,
  taxAmount: number,
  penalty: number,
  interest: number,
): RavvedimentoF24Row[] {
  const codes = taxCodes[taxType];
  const main: RavvedimentoF24Row = {
    role: "tributo",
    section: codes.section,
    code: taxCode || codes.main,
    amount: taxAmount,
    label: "Tributo originario",
    note: taxCode ? "Codice indicato dall'utente." : "Codice principale da completare/verificare.",
    requiresReview: !taxCode,
  };
  // Contributions leave early because their penalty and interest rows need checking in every case
  // and have notes of their own.
  if (taxType === "inps") {
    return [
      main,
      {
        role: "sanzione",
        section: "INPS",
        code: codes.penalty,
        amount: penalty,
        label: "Sanzioni contributive",
        note: "Per contributi INPS il calcolo e i codici dipendono dalla gestione previdenziale.",
        requiresReview: true,
      },
      {
        role: "interessi",
        section: "INPS",
        code: codes.interest,
        amount: interest,
        label: "Interessi contributivi",
        note: "Verificare posizione e istruzioni INPS prima di versare.",
        requiresReview: true,
      },
    ];
  }

  // With a slash the note asks for a choice and the row is marked for checking. The texts of
  // `altro` have no slash, so its rows are marked by type.
  const suggested = (code: string, note: string) => ({
    section: codes.section,
    code,
    note: code.includes("/") ? "Scegliere il codice corretto in base al tributo." : note,
    requiresReview: code.includes("/") || taxType === "altro",
  });
  return [
    main,
    {
      role: "sanzione",
      amount: penalty,
      label: "Sanzione ridotta",
      ...suggested(codes.penalty, "Codice sanzione suggerito."),
    },
    {
      role: "interessi",
      amount: interest,
      label: "Interessi da ravvedimento",
      ...suggested(codes.interest, "Codice interessi suggerito."),
    },
  ];
}

/**
 * The first four depend on what the user declared; the last applies to any INPS request, so these
 * are blocked even with no flag set. Reasons keep this order.
 */
function blockingReasonsFor(input: RavvedimentoResult["input"]): string[] {
  const reasons: [boolean, string][] = [
    [input.hasFormalNotice, "Risulta un atto o una comunicazione formale gia notificata."],
    [input.hasAuditStarted, "Risultano accessi, ispezioni, verifiche o controlli gia avviati e conosciuti."],
    [input.hasTaxCollectionAct, "Risulta cartella, avviso di addebito o atto di riscossione."],
    [input.hasPaymentNotice, "Risulta avviso bonario/comunicazione di irregolarita: va gestito con regole dedicate."],
    [
      input.taxType === "inps",
      "Contributi INPS: non usare il solo ravvedimento tributario senza verifica previdenziale.",
    ],
  ];
  return reasons.filter(([applies]) => applies).map(([, reason]) => reason);
}

function warningsForTaxType(taxType: RavvedimentoTaxType, taxCode: string): string[] {
  const missingCode = "Codice tributo principale non indicato: il prospetto suggerisce solo famiglie di codici.";
  // The missing code comes first. Types without an entry in `taxTypeWarnings` give `undefined`,
  // which the filter drops.
  return [taxCode ? undefined : missingCode, taxTypeWarnings[taxType]].filter((warning) => warning !== undefined);
}

function interestWarnings(slices: RavvedimentoInterestPeriod[], manualRate: number | undefined): string[] {
  const warnings = slices.length > 1 ? ["Interessi calcolati su piu anni con tassi legali separati per periodo."] : [];
  const used =
    manualRate === undefined
      ? "usato l'ultimo tasso legale noto: verifica quello dell'anno."
      : "usato il tasso manuale indicato perche non presente in tabella.";
  // Looks for the exact year, unlike `legalRateForYear`, which falls back on an earlier row: this
  // is how a borrowed rate becomes visible to the user.
  const unlisted = slices.filter(({ year }) => !RAVVEDIMENTO_LEGAL_INTEREST_RATES.some((row) => row.year === year));
  return [...warnings, ...unlisted.map(({ year }) => `Anno ${year}: ${used}`)];
}

function assumptionsFor(taxType: RavvedimentoTaxType): string[] {
  return [
    "Violazione trattata come omesso/tardivo versamento ordinario.",
    "Regime sanzionatorio selezionato in base alla data della violazione indicata come scadenza.",
    "Interessi calcolati giorno per giorno su base 365.",
    ...(taxType === "iva_periodica"
      ? ["Per IVA sono suggeriti codici sanzione/interessi tipici del ravvedimento IVA."]
      : []),
  ];
}

function headline(daysLate: number, isBlocked: boolean): string {
  // Comes before the blocking reasons: with no delay there is nothing to prepare, so a blocked
  // request paid in time also gets this text.
  if (daysLate === 0) return onTimeWarning;
  if (isBlocked) {
    return "Calcolo preparatorio bloccato: prima di predisporre F24 serve verifica del professionista.";
  }
  return "Calcolo operativo per omesso/tardivo versamento. Prima dell'invio F24 verifica codice tributo, anno, periodo e assenza di atti o controlli gia notificati.";
}
