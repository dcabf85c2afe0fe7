/*
 * Answers questions about tax codes, the quarterly LIPE, the VAT advance and INPS contributions,
 * as lists of Italian lines. Each rule takes the reading of the question and the context, decides
 * which period or year is meant, and then puts fixed legal texts next to figures from the VAT
 * settlements. Periods are handled as "YYYY-MM" text, and a quarter goes by its last month, so
 * plain string comparison gives their order. Answers with amounts mostly depend on there being one
 * company, because several clients need names or get general rules. No state is shared beyond the
 * constant tables and today's date.
 */
import { settlesByQuarter } from "../../../../shared/companies";
import type { Company } from "../../../../shared/contracts";
import { addDaysIso, dateIso, monthNames, taxDueDate, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { sumMoney } from "../../../../shared/money";
import { taxCodes } from "../../../../shared/ravvedimento";
import { lipeDueDate, vatAdvanceAfter, vatDueDate } from "../../../../shared/vat";
import type { AiContext } from "../context";
import { isOnlyInterest, paysInpsWithTaxes } from "../open-work";
import { type AskedPeriod, isOfMonths, isWithin, joined, monthsOf, ofMonths } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import { advancesOf, lateText, unpaidAdvances } from "./due";
import { type Rule, withholdingTerm, withVatText } from "./rules";
import { type Case, tells, toldCase, verdictOn } from "./told";
import { asksWhen, asksWho, asksYesOrNo, owedVerdict } from "./verdict";

// Codes of taxes, the communication of VAT figures, and the VAT advance.

interface TaxCode {
  words: RegExp;
  name: string;
  /** In the order in which they are paid. */
  codes: string;
  /** For who pays late: penalty, then interest. */
  late?: string;
}

/**
 * The patterns run on the simplified text of the question, and several entries can match at once.
 * The withholding entry refuses a text that mentions a condominium before or after the word, so
 * "ritenuta del condominio" gets 1019 and 1020 but not 1040 as well. The wording of codes and late
 * matters too: a code that is asked about is looked up inside these strings.
 */
const taxCodesByName: TaxCode[] = [
  {
    words: /\bcondomin/,
    name: "ritenuta del 4% dei condomini",
    codes: "1019 se il fornitore paga l'IRPEF, 1020 se paga l'IRES",
  },
  {
    words: /(?<!\bcondomin.*)\britenut(?!.*\bcondomin)/,
    name: "ritenute",
    codes: "1040 sui compensi dei professionisti, 1001 sugli stipendi, con l'anno in cui li hai pagati",
    late: "sanzione 8947 (dipendenti e assimilati), 8948 (autonomi e provvigioni) o 8949 (redditi di capitale)",
  },
  {
    words: /\b(sostitutiva|forfettari\w*|forfait)\b/,
    name: "imposta sostitutiva del forfettario",
    codes: "1790 primo acconto, 1791 secondo acconto, 1792 saldo",
    late: "sanzione 8913, interessi 1992",
  },
  {
    words: /\birpef\b/,
    name: "IRPEF",
    codes: "4033 primo acconto, 4034 secondo acconto, 4001 saldo",
    late: "sanzione 8901, interessi 1989",
  },
  {
    words: /\bires\b/,
    name: "IRES",
    codes: "2001 primo acconto, 2002 secondo acconto, 2003 saldo",
    late: "sanzione 8918, interessi 1990",
  },
  {
    words: /\birap\b/,
    name: "IRAP",
    codes: "3812 primo acconto, 3813 secondo acconto, 3800 saldo",
    late: "sanzione 8907, interessi 1993",
  },
  { words: /\btari\b|\brifiuti\b/, name: "TARI", codes: "3944, con il codice del Comune" },
  {
    words: /\bimu\b/,
    name: "IMU",
    codes: "3918 per gli altri fabbricati, 3916 per le aree fabbricabili, con il codice del Comune",
  },
  {
    words: /\b(camera di commercio|camerale|cciaa)\b/,
    name: "diritto annuale della Camera di commercio",
    codes: "3850",
  },
  {
    words: /\bboll[oi]\b/,
    name: "bollo sulle fatture elettroniche",
    codes: "2521, 2522, 2523 e 2524 dal primo al quarto trimestre",
    late: "sanzione 2525, interessi 2526",
  },
  {
    words: /\binps\b|\bcontribut/,
    name: "INPS",
    codes:
      "niente codice tributo ma una causale nella sezione INPS: AF per gli artigiani, CF per i commercianti, PXX o P10 per la Gestione Separata",
  },
];

/**
 * A match changes the answer in three places: taxCodeOf gives the codes for penalty and interest,
 * taxTermOf leaves out the ordinary due date, and amountOf leaves out the amount.
 */
const ofLatePayment = /\b(ravvediment\w*|sanzion\w*|interess\w*)\b/;

/** Whether the VAT of a month is settled with its quarter. */
function isOfQuarter(month: string, companies: Company[]): boolean {
  // One monthly payer among the companies is enough to make the answer monthly. With no companies
  // this is true, so the period is then treated as a quarter.
  return companies.every((company) => settlesByQuarter(company, month));
}

/** The period whose VAT is paid in a month: the last one before it. */
function settledIn(month: string, companies: Company[]): AskedPeriod {
  // For May 2026 a monthly payer settles April; a quarterly one gets last = floor(4 / 3) * 3 = 3,
  // so January to March. In January the numbers go below one: month 0 for a monthly payer, -2 to 0
  // for a quarterly one, meaning the end of the year before. ofMonths has to accept those.
  const [year, number] = [Number(month.slice(0, 4)), Number(month.slice(5))];
  const before = ofMonths(year, number - 1);
  // The test is on the month being settled, not on the month of payment, because a company may
  // change its rhythm between the two, for example at New Year.
  if (!isOfQuarter(monthsOf(before)[0]!, companies)) return before;
  const last = Math.floor((number - 1) / 3) * 3;
  return ofMonths(year, last - 2, last);
}

/** That of VAT tells its period. */
function vatCodeOf(period: AskedPeriod, companies: Company[]): string {
  // March 2026 gives 6003 for a monthly payer. For a quarterly one, ceil(3 / 3) = 1 gives 6031.
  // The last quarter has no code of this series and is paid with the annual balance, 6099. A
  // period of exactly three months counts as a quarter whatever the companies do.
  const months = monthsOf(period);
  const last = months.at(-1)!;
  const quarter = Math.ceil(Number(last.slice(5)) / 3);
  const isQuarter = months.length === 3 || isOfQuarter(last, companies);
  const code = !isQuarter ? `60${last.slice(5)}` : quarter === 4 ? "6099 (con il saldo annuale)" : `603${quarter}`;
  return `per l'IVA ${/^\d/.test(period.label) ? "del" : "di"} ${period.label} il codice e ${code}`;
}

/** "A cosa serve il 6012?" */
function meaningOfCode(plain: string): string | undefined {
  // Takes the first number of four digits, passing over those that begin with 20 because they read
  // as years. Undefined means that no code was recognised, and the caller then goes on to
  // taxCodeOf.
  const [, code] = /\b(?!20\d\d)(\d{4})\b/.exec(plain) ?? [];
  if (!code) return undefined;
  const number = Number(code);
  // The month is an index into monthNames: 6001 is entry 0, January. 6013 lies just outside the
  // range and is found further down as the advance.
  if (number >= 6001 && number <= 6012)
    return `${code} e l'IVA di ${monthNames[number - 6001]}, per chi la liquida ogni mese.`;
  if (number >= 6031 && number <= 6033) return `${code} e l'IVA del ${number - 6030}° trimestre.`;
  const known = [
    ...taxCodesByName,
    {
      name: "IVA",
      codes: "6013 acconto mensili, 6035 acconto trimestrali, 6099 saldo annuale",
      late: "sanzione 8904, interessi 1991",
    },
  ];
  // A plain text search, where the first entry that contains the code wins. The whole entry is
  // returned, so asking about 4034 also tells the first advance, the balance and the late codes.
  const found = known.find(({ codes, late = "" }) => `${codes} ${late}`.includes(code));
  return found && `${found.name}: ${[found.codes, found.late].filter(Boolean).join("; ")}.`;
}

/**
 * The checks run from the most specific to the most general: late payment, a tax that is named,
 * the VAT advance, the annual balance, no period, and last the code of the period. The order
 * matters: "saldo IRPEF" has to stop at the named tax with 4001 before the word "saldo" can lead
 * to the 6099 of VAT.
 */
function taxCodeOf(plain: string, companies: Company[], period: AskedPeriod | undefined): string {
  // A period made of parts is answered part by part. Whatever is not whole months, or is longer
  // than a quarter, is dropped, because no single periodic code belongs to it.
  const periods = (period?.parts ?? (period ? [period] : [])).filter(
    (one) => isOfMonths(one) && monthsOf(one).length <= 3,
  );
  const ofAdvance = "per l'acconto IVA 6013 se liquidi ogni mese, 6035 se ogni trimestre";
  const isOfAdvance = /\bacconto\b/.test(plain);
  // An empty string means there is nothing to say about a period, and the branches below test for
  // that. A question about the advance replaces the period codes, since December has a code of its
  // own besides that of the advance.
  const ofPeriods = isOfAdvance ? ofAdvance : periods.map((one) => vatCodeOf(one, companies)).join("; ");
  const named = taxCodesByName.filter(({ words }) => words.test(plain));
  if (ofLatePayment.test(plain)) {
    // Taxes without late codes in the table are left out. If none remains, the general answer for
    // VAT and withholding is given instead.
    const known = named.filter(({ late }) => late);
    return known.length > 0
      ? `per pagare in ritardo, ${known.map(({ name, late }) => `${name}: ${late}`).join("; ")}.`
      : `nel ravvedimento IVA la sanzione ha il codice 8904 e gli interessi 1991, con l'anno del tributo${ofPeriods && `; ${ofPeriods}`}; per le ritenute la sanzione e 8947 (dipendenti e assimilati), 8948 (autonomi e provvigioni) o 8949 (redditi di capitale).`;
  }
  if (named.length > 0) {
    // "I codici di IVA e TARI?"
    const ofVat = /\biva\b/.test(plain) && ofPeriods ? [ofPeriods] : [];
    return `${[...ofVat, ...named.map(({ name, codes }) => `${name}: ${codes}`)].join("; ")}.`;
  }
  if (isOfAdvance) return `${ofAdvance}.`;
  if (/\b(?:annual\w+|saldo)\b/.test(plain)) return "per il saldo annuale dell'IVA il codice e 6099.";
  if (periods.length === 0) {
    return `dipende dal tributo e dal periodo. IVA mensile da 6001 (gennaio) a 6012 (dicembre), IVA trimestrale da 6031 a 6033, saldo annuale 6099; ritenute ${taxCodes.ritenute.main}.`;
  }
  // The set avoids telling the same year twice for two months of it; a span over New Year, as
  // December and January, gives both years.
  const years = [...new Set(periods.map(({ from }) => from.slice(0, 4)))];
  return `${ofPeriods}; anno di riferimento ${years.join(" e ")}.`;
}

/** By when it is paid, where the law says one day for all that is asked about. */
function taxTermOf(plain: string, companies: Company[], period: AskedPeriod | undefined): string[] {
  // Withholding is checked before the table of taxes, because it is in that table too and would
  // otherwise end with no term. For the other named taxes no day is given, as the day worked out
  // below is that of VAT.
  if (ofLatePayment.test(plain)) return [];
  if (/\britenut/.test(plain)) return [`Scadenza: ${withholdingTerm}.`];
  const isOne = period && !period.parts && isOfMonths(period) && monthsOf(period).length <= 3;
  const month = isOne ? monthsOf(period).at(-1) : undefined;
  if (!month || taxCodesByName.some(({ words }) => words.test(plain))) return [];
  // Monthly and quarterly clients can have different days for the same month. The line is given
  // only if all of them share one day; with no companies there is none either.
  const days = [...new Set(companies.map((company) => vatDueDate(company, month)))];
  return days.length === 1 ? [`Scadenza: si versa entro il ${formatIsoDate(days[0]!)}.`] : [];
}

/** For whoever fills in the form. */
function amountOf(
  plain: string,
  period: AskedPeriod | undefined,
  { vatSettlements, companyCount }: AiContext,
): string[] {
  // A settlement is that of VAT for one company, so a question that names another tax, comes from
  // a firm with several clients or is about paying late gets no amount. In those cases last stays
  // undefined and no settlement matches it.
  const isOfVat = !taxCodesByName.some(({ words }) => words.test(plain));
  const asks = isOfVat && companyCount === 1 && /\b(?:quant\w|import\w)\b/.test(plain) && !ofLatePayment.test(plain);
  const last = asks && period && isOfMonths(period) ? monthsOf(period).at(-1) : undefined;
  const settlement = vatSettlements.find((one) => one.period === last);
  return settlement ? [`Importo: ${formatEuro(settlement.owed)}.`] : [];
}

/** The VAT that is to be paid now, or else next: whoever asks for "il codice dell'IVA" fills in its form. */
function vatToPay({ companyCount, vatSettlements, companies }: AiContext): AskedPeriod | undefined {
  // Several clients have no common period to pay, so the code is then explained in general.
  if (companyCount > 1) return undefined;
  const open = vatSettlements.filter((one) => one.toPay > 0 && !isOnlyInterest(one));
  // Settlements of months already over come first, and all of them are returned, joined if there
  // are several. In May 2026 "2026-04" is over and "2026-05" is not. If none is over, only the
  // first open one is taken, which relies on the order of vatSettlements.
  const over = open.filter(({ period }) => period < todayUtc().slice(0, 7));
  const periods = (over.length > 0 ? over : open.slice(0, 1)).map(({ period, companyId }) => {
    const [year, month] = period.split("-").map(Number) as [number, number];
    // A quarter is stored under its last month: "2026-03" of a quarterly payer becomes January to
    // March, while for a monthly payer it stays March.
    return settlesByQuarter(companies.get(companyId)!, period)
      ? ofMonths(year, month - 2, month)
      : ofMonths(year, month);
  });
  return periods.length > 1 ? joined(periods) : periods[0];
}

/**
 * Works out in turn which tax is meant, which month it is paid in and which period that payment
 * settles, then passes the result to the helpers for code, term and amount. All three get the same
 * text and period, so the lines agree with each other.
 */
export const taxCode: Rule = (reading, context) => {
  const { text, time, dueTime } = reading;
  const companies = [...context.companies.values()];
  // "Che codice uso?" after her taxes
  const isOfFlatRate = context.accountingRegime === "forfettario" && !/\biva\b/.test(reading.plain);
  // Adding the word lets the pattern of the flat-rate tax match, so 1790 to 1792 are told instead
  // of VAT codes. It is added only when no tax was named, VAT included.
  const plain =
    isOfFlatRate && !taxCodesByName.some(({ words }) => words.test(reading.plain))
      ? `${reading.plain} sostitutiva`
      : reading.plain;
  const months = dueTime && isOfMonths(dueTime.period) ? monthsOf(dueTime.period) : [];
  // "L'IVA da versare a gennaio" is that of the period before.
  const isPast = dueTime !== undefined && dueTime.period.to < todayUtc() && !/\b(?:pagat|versat)\w\b/.test(plain);
  // After an answer on F24 forms, a month carried over from before is taken as that of payment
  // even without a preposition such as "a" or "entro".
  const isOfForms = reading.before?.topic === "f24" && !reading.itself?.time;
  // This separates "a gennaio", the month of payment, from "di gennaio", the month the VAT belongs
  // to. The first is turned into the period before it, so a monthly payer gets 6012 and not 6001.
  const isOfPayment =
    months.length === 1 && !isPast && (isOfForms || /^(a|ad|in|entro)$/.test((time ?? dueTime)!.preposition));
  // A time that is not whole months, such as a single day, is read as a due date, and the month in
  // which it ends is that of payment.
  const day = dueTime && !isOfMonths(dueTime.period) ? dueTime.period.to : undefined;
  const paidIn = isOfPayment ? months[0] : day?.slice(0, 7);
  // A payment month wins over the period named in the question, and that over the VAT still open.
  // The last step needs the word "iva", so that other taxes do not receive a VAT period.
  const period = paidIn
    ? settledIn(paidIn, companies)
    : (time?.period ?? (/\biva\b/.test(plain) ? vatToPay(context) : undefined));
  // "Percentuale e codice tributo?"
  const isOfShare = /\bpercentual|\baliquot/.test(plain) && /\britenut(?!.*\bcondomin)/.test(plain);
  // Condominiums are left out because their rate is 4%, not the usual 20%.
  const share = isOfShare ? "la ritenuta e di regola il 20% del compenso, senza IVA e contributo della cassa; " : "";
  // A code quoted in the question itself is explained first; only if there is none, or it is
  // unknown, is a code looked for by tax and period.
  const code = `Risposta: ${share}${meaningOfCode(plainText(text)) ?? taxCodeOf(plain, companies, period)}`;
  const terms = taxTermOf(plain, companies, period);
  // "E la scadenza?" after the code
  const isOfTerm = asksWhen(reading) && !/\bcodic/.test(plainText(text));
  return [
    ...(isOfTerm ? [...terms, code] : [code, ...terms]),
    ...amountOf(plain, period, context),
    "Controllo: nell'F24 il codice va insieme all'anno e al periodo di riferimento; per gli altri tributi vale la ricerca ufficiale dell'Agenzia delle Entrate.",
    'Azione: apri "Spese, F24 e banca", scegli "Nuovo F24" e fai confermare il modello prima del pagamento.',
  ];
};

/** The end of a month, also where that is a holiday and the next day will do. */
function lipeTerm(period: string): string {
  // Subtracting the day number leads to the last day of the month before: 2026-06-01 less 1 is
  // 2026-05-31. Without this, a question about what is due in May would miss a term moved to 1
  // June.
  const due = lipeDueDate(period);
  const day = Number(due.slice(8));
  return day < 4 ? addDaysIso(due, -day) : due;
}

/** Of the quarter that is asked for, or what is due in the time that is; else the next ones. */
function lipeTerms(reading: Reading): string {
  const { time, dueTime } = reading;
  const today = todayUtc();
  const year = Number(today.slice(0, 4));
  // Quarters are named by their last month, from "2025-03" to "2026-12" when asked in 2026. The
  // year before is needed because its fourth quarter falls due only in the new year.
  const quarters = [year - 1, year].flatMap((one) => [3, 6, 9, 12].map((month) => dateIso(one, month, 1).slice(0, 7)));
  const asked = time && isOfMonths(time.period) ? monthsOf(time.period) : [];
  // "Del primo trimestre" names the quarter that is reported, not the time in which the LIPE is
  // due; three whole months are taken in the same way.
  const isOfTime = /^(di|del|dell)$/.test(dueTime?.preposition ?? "") || asked.length === 3;
  const dueThen = dueTime && !isOfTime ? quarters.filter((period) => isWithin(dueTime.period, lipeTerm(period))) : [];
  // Terms that fall in the time asked about come first, then the quarter around the months named,
  // then the next two still open. A single month is enough: for "2026-02", ceil(2 / 3) = 1 tells
  // the first quarter. A longer span, such as a year, goes on to the next two.
  const meant =
    dueThen.length > 0
      ? dueThen
      : asked.length > 0 && asked.length <= 3
        ? [asked.at(-1)!]
        : quarters.filter((period) => lipeDueDate(period) >= today).slice(0, 2);
  return meant
    .map((period) => {
      const quarter = Math.ceil(Number(period.slice(5)) / 3);
      return `${quarter}° trimestre ${period.slice(0, 4)} entro il ${formatIsoDate(lipeDueDate(period))}`;
    })
    .join("; ");
}

/** When it is due and for which clients, what was asked for first. */
function lipeLines(reading: Reading, clients: Company[]): string[] {
  // The caller passes an empty list when there is one company, and then only the due date is told.
  const due = `Scadenza della LIPE: ${lipeTerms(reading)}.`;
  if (clients.length === 0) return [due];
  const whose = withVatText("LIPE", reading, clients);
  return asksWho(reading) ? [whose, due] : [due, whose];
}

/**
 * The patterns that begin with a negative lookahead give way when the question contains words such
 * as "quando" or "entro": "quando va inviata" is about the day, which lipeLines tells, and not
 * about whether it was sent.
 */
const lipeCases: Case[] = [
  {
    told: /\b(?:mult[ae]|sanzion\w+|rischi\w*|succede|dimentic\w+|salt\w+)\b/,
    said: "chi non presenta la LIPE rischia una sanzione da 500 a 2.000 euro, la meta se la invia entro 15 giorni dalla scadenza (art. 11 del D.Lgs. 471/1997, dal 2027 raccolto nel D.Lgs. 173/2024).",
  },
  {
    told: /^(?!.*\b(?:quando|entro|scad\w+)\b).*\b(?:mandat|inviat|trasmess|spedit|fatt)[ao]\b/,
    said: "se la LIPE e gia stata inviata non risulta nei dati di Telvara: lo conferma lo studio, con la ricevuta.",
  },
  {
    told: /^(?!.*\b(?:quando|entro|come|cosa)\b).*\b(?:dev[eo]|devono|dobbiamo)\b/,
    is: "si",
    said: "chi liquida l'IVA presenta la LIPE ogni trimestre; di solito la invia il commercialista.",
  },
  {
    told: /\b(?:commercialist\w|studio|io|chi .*(?:fa|prepar\w+|mand\w+|invi\w+))\b/,
    said: "di solito la prepara e la invia il commercialista.",
  },
];

/** What is asked of it besides its day. */
function toldLipe(reading: Reading): string[] {
  const { text } = reading;
  // The question's own text replaces plain, and goesOnFrom is cleared, so that words from an
  // earlier exchange do not pick a case.
  const found = toldCase(lipeCases, { ...reading, plain: plainText(text), goesOnFrom: undefined });
  return found ? [`Risposta: ${verdictOn(found, reading)}`] : [];
}

/**
 * The flat-rate regime ends the answer early, as no LIPE is due there. The replies to particular
 * questions and the estimated VAT are given for one company only; with several, the list of
 * clients takes their place.
 */
export const lipe: Rule = (reading, { kpis, invoices, accountingRegime, companies, companyCount }) =>
  accountingRegime === "forfettario"
    ? [
        "Risposta: chi e in regime forfettario non presenta la LIPE, perche non liquida l'IVA sulle vendite.",
        "Azione: verifica che il regime dell'azienda sia ancora quello; se cambia, la comunicazione torna dovuta.",
      ]
    : [
        ...(companyCount === 1 ? toldLipe(reading) : []),
        ...lipeLines(reading, companyCount > 1 ? [...companies.values()] : []),
        "Risposta: la comunicazione LIPE si prepara solo dopo aver quadrato i registri IVA: fatture attive e passive, note di variazione, reverse charge e operazioni con l'estero.",
        ...(todayUtc() <= "2026-06-01"
          ? ["Periodo 2026: per il primo trimestre la scadenza istituzionale riportata e il 1 giugno 2026."]
          : []),
        "Controllo: confronta il saldo della liquidazione con l'eventuale credito precedente e con gli F24 versati; ogni differenza va spiegata prima dell'invio.",
        // The VAT of several clients together is nobody's.
        ...(companyCount === 1
          ? [`Dati app: IVA stimata ${formatEuro(kpis.vatPayable)} su ${invoices.length} fatture disponibili.`]
          : []),
        "Azione: apri IVA e scadenze, chiudi i documenti da registrare e conserva la ricevuta della trasmissione.",
      ];

/** What each owes for a year by what the end of the year before came to. */
function advanceLines(year: number, due: string, reading: Reading, context: AiContext): string[] {
  // With several clients it lists who owes the advance and the total; with one it gives the amount
  // and how it comes about. The due date arrives already formatted and is used only as text.
  const { vatSettlements, companies, companyCount } = context;
  if (companyCount > 1) {
    const said = plainText(reading.text);
    // "Chi non l'ha versato?" names those who owe it, "chi non deve versarlo?" the others.
    const isOfPaid = (asksWho(reading) && paidWords.test(said)) || asksWhoIsLeft(reading);
    // "Ancora" and "manca" count as unpaid even without a "non", so "a chi manca?" and "chi non
    // l'ha versato?" lead to the same clients.
    const isOfUnpaid = asksWhoIsLeft(reading) || (isOfPaid && /\bnon\b/.test(said));
    const unpaid = new Set(unpaidAdvances(context).map(({ companyId }) => companyId));
    // The advance of a year is recorded on the settlement of its December, in paid. That is why a
    // payment is looked for there and not on the settlement the advance is calculated from.
    const payers = new Set(
      vatSettlements.filter((one) => one.period === `${year}-12` && one.paid > 0).map(({ companyId }) => companyId),
    );
    // Without a question about payment everybody with an advance is kept. Otherwise the list is
    // cut to those who have not paid or to those who have.
    const owing = advancesOf(year, vatSettlements).filter(
      ({ companyId }) => !isOfPaid || (isOfUnpaid ? unpaid : payers).has(companyId),
    );
    // An empty list gets an explicit "Nessuno" only when payers were asked for. In the other cases
    // no lines are added, and vatAdvance still gives the rule.
    if (owing.length === 0)
      return isOfPaid && !isOfUnpaid ? [`Nessuno. Acconto IVA ${year}: nessun versamento nei dati visibili.`] : [];
    const others = [...companies.values()].filter(({ id }) => !owing.some(({ companyId }) => companyId === id));
    // "Chi non deve versarlo?" names the remaining clients, without amounts. When the question is
    // about payment, the "non" has already been used to choose the unpaid, so the list itself is
    // named.
    const names = (
      /\bnon\b/.test(reading.plain) && !isOfPaid
        ? others.map(({ ragioneSociale }) => ragioneSociale)
        : owing.map(({ companyId, advance }) => `${companies.get(companyId)?.ragioneSociale} ${formatEuro(advance)}`)
    ).join(", ");
    return [
      ...(asksWho(reading) ? [`${names}.`] : []),
      `Acconto IVA ${year}, entro il ${due}, con il metodo storico: ${formatEuro(sumMoney(owing, ({ advance }) => advance))}.`,
      ...owing.map(({ companyId, advance }) => `- ${companies.get(companyId)?.ragioneSociale}: ${formatEuro(advance)}`),
      `Per gli altri clienti non risulta dovuto: controlla chi nel ${year - 1} teneva i conti altrove.`,
    ];
  }
  // The historical method starts from the last settlement of the year before. If it is not in the
  // data, this is said openly instead of giving zero, which would read as nothing due.
  const before = vatSettlements.find(({ period }) => period === `${year - 1}-12`);
  if (!before) return [`Acconto IVA ${year}: l'importo non risulta, perche nei dati manca l'IVA di fine ${year - 1}.`];
  const { basis, amount } = vatAdvanceAfter(before);
  // advancesOf decides whether anything is due, while vatAdvanceAfter supplies the figures to
  // explain it. No entry here leads to "non risulta dovuto", whatever amount was calculated.
  const [owed] = advancesOf(year, vatSettlements);
  const late = unpaidAdvances(context).find(({ title }) => title.includes(`${year}`));
  // A question whether it is owed is answered first, with zero standing for no advance. Only if
  // that gives no verdict can a question about the day bring the date to the front.
  const verdict =
    owedVerdict(reading, owed?.advance ?? 0) ?? (owed && asksWhen(reading) ? `Entro il ${due}` : undefined);
  const said = owed
    ? `${formatEuro(amount)} entro il ${due}${late ? lateText(late) : ""}, con il metodo storico: l'88% di ${formatEuro(basis)} dovuti per la fine del ${year - 1}`
    : "con il metodo storico non risulta dovuto";
  return [`${verdict ? `${verdict}. ` : ""}Acconto IVA ${year}: ${said}.`];
}

/**
 * The second pattern allows one word in between, so both "fatturato meno" and "andata molto
 * peggio" lead to the forecast method.
 */
const advanceCases: Case[] = [
  {
    told: /\b(?:togli\w*|tolg\w+|tolt\w|scal\w+|sottra\w+)\b/,
    is: "si",
    said: "l'acconto si toglie da quello che devi per la fine dell'anno: dall'IVA di dicembre se liquidi ogni mese, dal saldo annuale se liquidi ogni trimestre.",
  },
  {
    told: /\b(?:guadagnat\w|fatturat\w|vendut\w|lavorat\w|andat\w|vado) (?:\w+ )?(?:meno|male|peggio)\b/,
    said: "se prevedi meno IVA dell'anno prima puoi versare l'88% di quella prevista (metodo previsionale); se poi risulta troppo poco, sulla differenza c'e la sanzione.",
  },
];

/** "Chi deve ancora versarlo?", "a chi manca?" */
const asksWhoIsLeft = (reading: Reading) => asksWho(reading) && /\b(?:ancora|manca)\b/.test(plainText(reading.text));

/** What "va versato" is still to be paid. */
const paidWords = /(?<!\bva )\b(?:versat|pagat|dat[oi]\b)/;

/**
 * Someone who names one of these methods gets its explanation alone: vatAdvance checks them before
 * the regime, the year and the historical amounts.
 */
const otherWaysOfAdvance: Case[] = [
  {
    told: /\bprevision\w+/,
    said: "con il metodo previsionale l'acconto e l'88% dell'IVA che prevedi di dovere per dicembre, o per l'ultimo trimestre. Se poi risulta troppo basso, sulla differenza c'e la sanzione.",
  },
  {
    told: /\b(?:analitic\w+|operazioni effettuate|20 dicembre)\b/,
    said: "con il metodo analitico l'acconto e tutta l'IVA dovuta sulle operazioni fatte fino al 20 dicembre.",
  },
];

/**
 * Settles which year is meant before anything else, because the due date, the rule, the payments
 * and the amounts all depend on it. The two early returns, for another method and for the
 * flat-rate regime, need no year.
 */
export const vatAdvance: Rule = (reading, context) => {
  const otherWay = toldCase(otherWaysOfAdvance, reading);
  if (otherWay) return [`Risposta: ${otherWay.said}`];
  const { plain, dueTime, goesOnFrom = "" } = reading;
  if (context.accountingRegime === "forfettario")
    return [
      "Risposta: in regime forfettario l'acconto IVA non e dovuto; quello dell'imposta sostitutiva e dell'INPS si versa entro il 30 novembre.",
    ];
  const today = todayUtc();
  const hasPaid = paidWords.test(`${plain} ${plainText(goesOnFrom)}`) || asksWhoIsLeft(reading);
  // Until the year is settled, whoever asks whether it was paid means that of the last December.
  const isLast = today.slice(5) <= "03-16" && (hasPaid || (dueTime && dueTime.period.to < today));
  // "L'anno scorso quanto era?"
  const { time, dueTime: asIsDue = time } = reading.itself ?? reading;
  const asked = asIsDue?.period;
  // Three things must hold: words for a past year or a year in figures, a period that closes on 31
  // December, and that day already gone. This keeps a past month from being mistaken for a whole
  // year, and it takes precedence over isLast.
  const isOfPast =
    asked !== undefined &&
    /\banno (?:scorso|prima|passato)\b|\b20\d\d\b/.test(plainText(reading.text)) &&
    asked.to.endsWith("-12-31") &&
    asked.to < today;
  const year = isOfPast ? Number(asked.to.slice(0, 4)) : Number(today.slice(0, 4)) - (isLast ? 1 : 0);
  // taxDueDate gives the day that holds in that particular year, which the rule prints beside the
  // fixed 27 December.
  const due = formatIsoDate(taxDueDate(dateIso(year, 12, 27)));
  const rule = `Risposta: l'acconto IVA si versa entro il 27 dicembre, nel ${year} entro il ${due}. Con il metodo storico e l'88% dell'IVA versata per dicembre, o per l'ultimo trimestre, dell'anno prima; codice tributo 6013 per i mensili, 6035 per i trimestrali.`;
  // Whoever asks how it is calculated gets the rule before the amounts; for others it follows
  // them.
  const asksRule = /\bcalcol/.test(plainText(reading.text));
  const told = toldCase(advanceCases, { ...reading, plain: plainText(reading.text), goesOnFrom: undefined });
  // The result is false when the question is not about payment, and otherwise a list that may be
  // empty. "Chi" questions are left to advanceLines, which answers them by client.
  const settled =
    !asksWho(reading) &&
    paidWords.test(plainText(reading.text)) &&
    context.vatSettlements.filter(({ period }) => period === `${year}-12`);
  // Undefined and zero differ: undefined means there is no settlement to look at, and no line is
  // given; zero means the settlement exists and shows no payment, which is told as "nessun
  // versamento".
  const paid = settled && settled.length > 0 ? sumMoney(settled, (one) => one.paid) : undefined;
  return [
    ...(paid !== undefined
      ? [
          `${asksYesOrNo(reading) ? (paid > 0 ? "Si. " : "No. ") : ""}Acconto IVA ${year}: ${paid > 0 ? `versati ${formatEuro(paid)}` : "nessun versamento"} nei dati visibili.`,
        ]
      : []),
    ...(told ? [`Risposta: ${verdictOn(told, reading)}`] : []),
    ...(asksRule ? [rule] : []),
    ...advanceLines(year, due, reading, context),
    ...(asksRule ? [] : [rule]),
    "Esclusi: chi ha iniziato nell'anno, chi era a credito e chi dovrebbe versare meno di 103,29 euro.",
    "Verifica: il commercialista sceglie il metodo piu conveniente tra storico, previsionale e analitico.",
  ];
};

/**
 * Other code depends on how these lines begin. The first is the general answer and is replaced by
 * position, and the one on "Gestione Separata" is found by its opening words, so changing the
 * order or that prefix changes what inps returns.
 */
const inpsRules = [
  "Risposta: nel 2026 per artigiani e commercianti il minimale di reddito e di 18.808 euro; gli importi dipendono da gestione, soggetto ed eventuali agevolazioni.",
  "Contributi sul minimale: scadenze 18/05/2026, 20/08/2026, 16/11/2026 e 16/02/2027.",
  "Aliquote 2026: artigiani 24%, commercianti 24,48%, un punto in piu oltre 56.224 euro di reddito.",
  "Saldo 2025 e primo acconto 2026 collegati al Quadro RR: termine ordinario 30/06/2026; secondo acconto 30/11/2026, ferme le opzioni previste dalla circolare INPS.",
  "Gestione Separata: i professionisti senza un'altra previdenza versano una percentuale del reddito, il 26,07% nel 2025; quella dell'anno in corso va confermata con l'INPS.",
  "Limite: Gestione Separata, soci, collaboratori, regimi agevolati e redditi oltre il minimale richiedono la posizione previdenziale e i dati della dichiarazione.",
  "Azione: controlla il Cassetto previdenziale e collega ogni F24 alla sua scadenza e alla quietanza.",
];

/** What the law asks of who pays in fixed rates. */
const inpsRates = ["02-16", "05-16", "08-20", "11-16"];

/**
 * Gives a sentence only when there is exactly one company. Undefined also covers a company that
 * pays neither with its taxes nor in fixed rates, and inps then falls back on the general rules.
 */
function ownInps({ companies }: AiContext): string | undefined {
  const [company, ...others] = companies.values();
  if (!company || others.length > 0) return undefined;
  if (paysInpsWithTaxes(company)) {
    return "con la Gestione Separata i contributi si pagano con le imposte: saldo e primo acconto entro il 30 giugno, secondo acconto entro il 30 novembre. L'importo viene dal reddito dichiarato e lo calcola lo studio.";
  }
  const year = Number(todayUtc().slice(0, 4));
  // Next year's rates are added so that one is found after the last of this year: on 1 December
  // 2026 the first match is that of February 2027. The search relies on the rates being listed in
  // date order.
  const next = [year, year + 1]
    .flatMap((one) => inpsRates.map((day) => taxDueDate(`${one}-${day}`)))
    .find((day) => day >= todayUtc());
  const isFixed = company.inpsManagement === "artigiani" || company.inpsManagement === "commercianti";
  return isFixed ? `la prossima rata dei contributi fissi si paga entro il ${formatIsoDate(next!)}.` : undefined;
}

export const inps: Rule = (reading, context) => {
  // A question that names the Gestione Separata gets just its line, with the opening rewritten as
  // an answer. "Limite: Gestione Separata" is not picked up, because the line must start with the
  // name.
  if (tells(/\bgestione separata\b/, reading)) {
    return inpsRules
      .filter((line) => line.startsWith("Gestione Separata"))
      .map((line) => line.replace(/^Gestione Separata: /, "Risposta: con la Gestione Separata "));
  }
  const own = ownInps(context);
  // Words about rates, minimum income or the official papers ask for the general rules, so the
  // company's own date does not replace them.
  const isOwn =
    own !== undefined && !/\b(?:minimal|aliquot|percentual|quadro|circolar|artigian\w+ e)/.test(reading.plain);
  if (!isOwn) return inpsRules;
  // There is exactly one company here, since ownInps gave a sentence. The slice drops the general
  // answer, whose place is taken by the company's own.
  const isSeparate = [...context.companies.values()].some(paysInpsWithTaxes);
  return [
    `Risposta: ${own}`,
    ...(isSeparate ? inpsRules.filter((line) => line.startsWith("Gestione Separata")) : inpsRules.slice(1)),
  ];
};
