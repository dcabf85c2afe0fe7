/*
 * Answers Italian questions about the flat-rate tax regime from the invoices and payments in the
 * context, or with fixed rules when no figure is needed. One path is a rule that tries its cases
 * from narrow to broad: the standing against the yearly limit, joining the regime, companies in
 * another regime, the limit itself, single topics, then a summary. The other path estimates income
 * and taxes: it picks the year meant, turns what was collected into income by a percentage tied to
 * the ATECO code, and applies the rates to that. Both count receipts by payment date, and the
 * estimates return undefined when the question is not theirs, so that a caller can fall back.
 */
import { flatRateLimit, isFlatRate } from "../../../../shared/companies";
import type { Company, Invoice } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { roundMoney, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { type AskedPeriod, isOfMonths, isWithin, monthsOf, ofMonths, thisYear, usualYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { conciseAnswer } from "../text";
import type { Answer, Answering } from "./answer";
import { inTime, readLine, sumsOf } from "./invoices";
import { askTheProfessional, type Rule, withoutWithholding } from "./rules";
import { type Case, tells, toldCase, verdictOn } from "./told";
import { asksYesOrNo } from "./verdict";

// The flat rate: its limit, its rules, and about how much tax it takes.

function salesOf({ invoices }: AiContext): Invoice[] {
  return invoices.filter(({ cycle }) => cycle === "attiva");
}

/**
 * Needs a period whose label is a bare year, since the label is read as a number: "2026" gives
 * January to December 2025. A label such as a month's name would give NaN.
 */
function yearBefore({ label }: AskedPeriod): AskedPeriod {
  return ofMonths(Number(label) - 1, 1, 12);
}

/**
 * Goes by the date of each payment, not of its invoice: a December invoice paid in January counts
 * for the new year. The invoices must therefore not be narrowed to the period first, or late
 * payments would be lost.
 */
function collectedIn(period: AskedPeriod, context: AiContext): number {
  // An invoice without payments has no entry in the map and adds nothing.
  const collected = salesOf(context).flatMap(({ id }) => context.payments.get(id) ?? []);
  return sumMoney(
    collected.filter(({ date }) => isWithin(period, date)),
    ({ amount }) => amount,
  );
}

/** Above that the flat rate ends at once. */
const hardLimit = 100_000;

/**
 * Both edges belong to the milder case: exactly 85,000 still stays in, and exactly 100,000 leaves
 * only from the next year.
 */
function withTurnoverOf(amount: number): string {
  if (amount > hardLimit) return `con ${formatEuro(amount)} incassati esci dal forfettario subito, nello stesso anno.`;
  return amount > flatRateLimit
    ? `con ${formatEuro(amount)} incassati esci dal forfettario dall'anno dopo; quest'anno non cambia nulla.`
    : `con ${formatEuro(amount)} incassati nell'anno resti nel forfettario.`;
}

/**
 * Carries its own full stop, so the sentences that embed it go straight on without adding one.
 */
export const wording = "operazione in franchigia da IVA ai sensi dell'art. 1, commi da 54 a 89, della Legge 190/2014.";

/** "Sono lontana dal limite?", "rischia di uscire?" */
function limitVerdict(reading: Reading, collected: number): string | undefined {
  // Far means under 80% of the limit: with 85,000 that is below 68,000. At 70,000 one is still
  // within the limit but no longer far from it.
  const isFar = collected < 0.8 * flatRateLimit;
  const isWithinLimit = collected <= flatRateLimit;
  const asked = plainText(reading.text);
  // "Se" at the start or "conviene" makes it a hypothesis or a request for advice, which a yes or
  // no from the actual receipts would not answer.
  if (!asksYesOrNo(reading) || /\bconvien|^(?:e |ma )?se\b/.test(asked)) return undefined;
  // "Sono vicina al limite o sto tranquilla?" asks for the first.
  const [said, near] = /\b(?:(vicin|rischi)|lontan|tranquill|larg|comod)/.exec(asked) ?? [];
  // The second group is set only for "vicin" and "rischi", which ask the opposite of "lontan" or
  // "tranquill". At 70,000 isFar is false: "sono vicina?" gets "Si" and "sono lontana?" gets "No".
  // This test comes before the two below, so "rischio di superare" is judged by closeness, not by
  // whether the limit is already passed.
  if (said) return isFar === (near === undefined) ? "Si" : "No";
  if (/\b(?:dentro|sotto|rientr|rest[aoi]\b|rimast|nei limiti|ancora (?:\w+ )?(?:forf|minimi))/.test(asked))
    return isWithinLimit ? "Si" : "No";
  // Same fact as the test above with the answer turned round, because here the question is whether
  // one is out.
  if (/\b(?:super|sfor|usci|esc[eo]\b|oltre)/.test(asked)) return isWithinLimit ? "No" : "Si";
  return undefined;
}

/** "Io a quanto sono?", "quanto mi manca?" */
const standsAt =
  /^(?:(?:e|ma|io|lei|lui|adesso|ora|oggi) )*(?:a (?:che punto|quanto)|quanto (?:mi |le |gli )?(?:manca|rest|riman)\w*)\b/;

/** "Fatturo a dicembre e mi pagano a gennaio, in che anno conta?" */
const ofItsYear =
  /\b(?:in|di|per) (?:che|quale) anno\b|\bcont(?:a|ano)\b|\bl[aeio] dichiar(?:o|iamo)\b|\b(?:fattur|incass)\w+ o (?:(?:a|su|l|il|quell\w|che) )*(?:fattur|incass)/;

/**
 * Patterns overlap, so mind the order when adding a case: "da dipendente" fits both the case on
 * one's own job and the later one on staff, and "recuperare l'IVA" fits both deductions and the
 * broad VAT case at the end. A case with "is" also carries a yes or no; the others have just their
 * sentence.
 */
const ownRules: Case[] = [
  {
    told: ofItsYear,
    said: "in regime forfettario conta l'anno in cui incassi, non quello della fattura: una fattura di dicembre pagata a gennaio entra nel reddito dell'anno nuovo (art. 1, comma 64, della Legge 190/2014).",
  },
  {
    told: /\b(?:quando|entro|scad\w+)\b.*\b(?:pag\w+|vers\w+|impost\w+|sostitutiva)\b|\bsostitutiva\b.*\b(?:quando|scad\w+)\b/,
    said: "l'imposta sostitutiva si paga con F24: saldo e primo acconto entro il 30 giugno, secondo acconto entro il 30 novembre.",
  },
  {
    told: /\b(?:aliquot\w+|percentual\w+)\b/,
    said: "paghi il 15% di imposta sostitutiva, o il 5% nei primi cinque anni se ne hai i requisiti, sul reddito calcolato con il coefficiente della tua attivita; a parte ci sono i contributi previdenziali.",
  },
  {
    told: /\b(?:dicitur\w+|scritt[ao]|fras[ei]|scriv\w+)\b/,
    said: `in fattura scrivi: ${wording} Se il cliente e un'impresa o un professionista aggiungi: ${withoutWithholding}`,
  },
  {
    told: /\belettronic\w+/,
    is: "si",
    said: "la fattura elettronica e obbligatoria anche in regime forfettario, per tutti dal 2024.",
  },
  {
    told: /\britenut\w+/,
    is: "no",
    said: "in regime forfettario non subisci la ritenuta sulle tue fatture e non la trattieni ai professionisti che paghi.",
  },
  {
    told: /\b(?:aliquot\w+|percentual\w+|5 per cento|primi (?:cinque |5 )?anni)\b/,
    said: "l'imposta sostitutiva e il 15%, o il 5% nei primi cinque anni di una nuova attivita, sul reddito calcolato con il coefficiente della tua attivita.",
  },
  {
    told: /\b(?:part time|lavoro dipendente|da dipendente|stipendi\w*|assunt[oa]|datore)\b/,
    is: "si",
    said: "si puo avere anche un lavoro dipendente, se nell'anno prima lo stipendio non ha superato 30.000 euro lordi (35.000 per chi applica il regime nel 2025) e non fatturi soprattutto al tuo datore di lavoro (art. 1, comma 57, della Legge 190/2014).",
  },
  {
    told: /\b(?:dipendent\w+|collaborator\w+|assumer\w*)\b/,
    is: "si",
    said: "in regime forfettario puoi avere dipendenti e collaboratori, se spendi per loro non piu di 20.000 euro lordi l'anno.",
  },
  {
    told: /\b(?:detra\w+|scaric\w+|recuper\w+)\b/,
    is: "no",
    said: "in regime forfettario l'IVA sugli acquisti non si detrae e le singole spese non si deducono.",
  },
  {
    told: /\biva\b/,
    is: "no",
    said: "in regime forfettario non metti l'IVA in fattura (natura N2.2) e non la versi; resta dovuta solo quella sugli acquisti dall'estero e in reverse charge.",
  },
];

/**
 * Each return ends the search, so the order of the blocks is part of the logic: moving a broad
 * test up would swallow questions meant for a narrower one below. The regime may be undefined;
 * then the blocks for other regimes are skipped and the general rules answer.
 */
export const flatRate: Rule = (reading, context) => {
  const { plain, time, amount } = reading;
  const { accountingRegime } = context;
  const sales = salesOf(context);
  // Shows invoiced beside collected because the two follow different dates, issue and payment, and
  // only the collected sum is set against the limit. Past the limit the missing amount stays at 0
  // instead of turning negative.
  const standingIn = (period: AskedPeriod) => {
    const collected = collectedIn(period, context);
    const invoiced = sumsOf(inTime(sales, period, "issue"), context).total;
    return `${period.label}, regime forfettario: incassati ${formatEuro(collected)} (fatturati ${formatEuro(invoiced)}), al limite di ${formatEuro(flatRateLimit)} mancano ${formatEuro(Math.max(0, flatRateLimit - collected))}.`;
  };
  const year = thisYear();
  // What was collected last year decides on this one.
  const lastYear = yearBefore(year);
  // "Quanto posso fatturare a dicembre?"
  const isToCome = /\b(?:posso|puo) (?:ancora )?(?:fattur|incass|guadagn)\w+ (?:a|ad|in)\b/.test(plain);
  // A month is widened to the calendar year in which its period ends, so March 2025 becomes all of
  // 2025. Periods that start in the future, or "quanto posso fatturare a dicembre", fall back to
  // the usual year. While that is still the previous one, both years are shown, the previous
  // first.
  const asked =
    // The limit is that of a year, also for whoever speaks of a month.
    time && isOfMonths(time.period) && time.period.from <= todayUtc() && !isToCome
      ? [ofMonths(Number(time.period.to.slice(0, 4)), 1, 12)]
      : usualYear().label === year.label
        ? [year]
        : [lastYear, year];
  // Judged on the first year only, which is last year when two are listed. The list has at least
  // one year in every branch, hence the non-null assertion.
  const verdict = limitVerdict(reading, collectedIn(asked[0]!, context));
  // Whoever has heard the rule asks how it stands.
  const isOfStanding =
    reading.before?.topic === "flat-rate" &&
    (standsAt.test(plainText(reading.text)) || reading.itself?.time !== undefined);
  // Empty unless the regime is known to be the flat rate, so own.length also serves below as the
  // test for having figures to show. With a verdict just the first year is kept, since the "Si" or
  // "No" was reckoned on that one.
  const own = accountingRegime === "forfettario" ? (verdict ? asked.slice(0, 1) : asked).map(standingIn) : [];
  if (own[0] && verdict) own[0] = `${verdict}. ${own[0]}`;
  // A follow-up on one's standing gets the figures alone; the rule is not repeated.
  if (own[0] && isOfStanding) return own;
  // Later branches relabel this text by replacing its opening, "Risposta: il limite" or "Risposta:
  // il". If the opening is reworded, those replacements silently do nothing and the label stays
  // "Risposta".
  const limit =
    "Risposta: il limite e di 85.000 euro di ricavi o compensi incassati nell'anno (regola in vigore dal 2023). Tra 85.000 e 100.000 si esce dal forfettario dall'anno dopo; oltre 100.000 se ne esce subito, con l'IVA sulle operazioni che superano la soglia.";
  if (tells(/\b(?:passar\w*|entrar\w*|aderir\w*|diventar\w*)\b/, reading) && accountingRegime !== "forfettario") {
    // The legal form counts only when there is exactly one company. With none or several, the
    // general answer for sole traders and professionals is given.
    const [company, ...others] = context.companies.values();
    const isCompany = others.length === 0 && /^societa/.test(company?.legalForm ?? "");
    // The case is already chosen here, so it needs no pattern of its own.
    const rule: Omit<Case, "told"> = isCompany
      ? { is: "no", said: "il regime forfettario e solo per ditte individuali e professionisti, non per le societa." }
      : {
          is: "si",
          said: "una ditta individuale o un professionista puo passare al forfettario dal 1 gennaio, se nell'anno prima non ha superato 85.000 euro di ricavi e 20.000 euro per dipendenti e collaboratori. Contano anche redditi da lavoro dipendente e quote di societa.",
        };
    return [`Risposta: ${verdictOn(rule, reading)}`, askTheProfessional];
  }
  // An unknown regime is not "other": it must not be told that its company is outside the flat
  // rate.
  const isOther = accountingRegime !== undefined && accountingRegime !== "forfettario";
  // ofIncome is declared further down the module. That works because it is read when the rule is
  // called, after the module has loaded; using it at the top level up here would throw.
  if (isOther && ofIncome.test(plainText(reading.text)) && !tells(/\bforf\w+/, reading)) {
    return [
      "Risposta: la tua azienda non e in regime forfettario: il suo reddito imponibile parte dall'utile, che il commercialista corregge con le regole fiscali nella dichiarazione.",
    ];
  }
  if (isOther && tells(ofItsYear, reading) && !tells(/\bforf\w+/, reading)) {
    return [
      "Risposta: in contabilita ordinaria conta l'anno in cui consegni la merce o finisci il lavoro, non quello dell'incasso (art. 109 del TUIR); in quella semplificata di regola l'anno dell'incasso (art. 66 del TUIR).",
      askTheProfessional,
    ];
  }
  // Whoever names the regime, its substitute tax or the 85,000 wants the rule itself, so the
  // question goes on to the blocks below even if the company is under another regime.
  if (isOther && !tells(/\b(?:forf\w+|sostitutiva|85|85000|85mila)\b/, reading)) {
    return [
      tells(/\b(?:dicitur\w+|scritt[ao]|fras[ei])\b/, reading)
        ? "Risposta: se in fattura c'e l'IVA non serve nessuna dicitura. Senza IVA si scrive la norma, per esempio: reverse charge, art. 17, comma 6, del D.P.R. 633/1972."
        : "Risposta: la tua azienda non e in regime forfettario, quindi non ha un limite di fatturato.",
      limit.replace("Risposta: il limite", "Regime forfettario: il limite"),
    ];
  }
  // The limits themselves are no turnover.
  const isReached = /\b(?:arriv|incass|guadagn)(?:o|iamo|assi) /.test(plainText(reading.text));
  // Only a single figure can be a turnover, not a range, and not when a verdict already answers.
  // "Incasso 85.000" counts because of its verb, while a bare 85,000 or 100,000 is taken as the
  // limit being quoted.
  const isTurnover =
    amount && !verdict && amount.from === amount.to && (isReached || ![flatRateLimit, hardLimit].includes(amount.to));
  // "E se a dicembre ne incasso 80.000?" comes on top of what is there.
  const isOfMonth = time !== undefined && isOfMonths(time.period) && monthsOf(time.period).length === 1;
  const isOnTop =
    own.length > 0 && (isOfMonth || /\b(?:un (?:altro )?lavoro|altri|ancora|in piu)\b/.test(plainText(reading.text)));
  // With 30,000 collected this year, "e se a dicembre ne incasso 80.000?" is judged as 110,000,
  // which leaves the regime at once, whereas 80,000 alone would stay in.
  const named = isTurnover ? amount.to + (isOnTop ? collectedIn(year, context) : 0) : undefined;
  if (
    amount !== undefined ||
    (verdict && own.length > 0) ||
    /\b(limit|sogli|super|85|100|quanto (?:(?:mi|ci|gli|le) )?manc|fino a quanto|(?:posso|puo) (?:ancora )?(?:fattur|incass|rest|guadagn)|ancora (?:\w+ )?(?:forf|minimi)|rest[oa]|usci|esc[eo]\b|sfor|vicin|lontan)/.test(
      plain,
    )
  ) {
    // These words ask what happens past the limit, so the rule goes before the company's figures;
    // otherwise the figures come first.
    const asksForEnd =
      /\b(?:cambia|succede|capita|che regime|supero|se (?:\w+ )?(?:super|sfor|pass|arriv|fattur|incass)\w+|(?:se|quando|volta|dopo) .*superato|conviene|(?:e|era) (?:la soglia|il limite))\b/.test(
        plain,
      );
    // The turnover sentence already opens with "Risposta:", so the rule below it gets another
    // label.
    const rule = named === undefined ? limit : limit.replace("Risposta: il", "Regola: il");
    return [
      ...(named === undefined ? [] : [`Risposta: ${withTurnoverOf(named)}`]),
      ...(asksForEnd && !verdict ? [rule, ...own] : [...own, rule]),
      "Controllo: chi ha iniziato in corso d'anno rapporta il limite ai giorni di attivita; contano anche altri requisiti, come non spendere piu di 20.000 euro l'anno per dipendenti e collaboratori.",
      askTheProfessional,
    ];
  }
  // Reached only when neither an amount nor a word about the limit was found; such questions do
  // not get to the single topics.
  const told = toldCase(ownRules, reading);
  if (told) return [`Risposta: ${verdictOn(told, reading)}`, askTheProfessional];
  return [
    "Risposta: chi e in regime forfettario non addebita IVA (natura N2.2), non la detrae, non subisce ritenute e paga un'imposta sostitutiva del 15%, o del 5% nei primi cinque anni se ne ha i requisiti, sul reddito calcolato con il coefficiente della sua attivita.",
    "Fatture: sono elettroniche per tutti dal 2024; sopra 77,47 euro serve il bollo di 2,00 euro.",
    `Dicitura: ${wording}`,
    limit.replace("Risposta: il", "Limite: il"),
    askTheProfessional,
  ];
};

/** How much of what a trade collects counts as its income, in percent, by its ATECO code (L. 190/2014, annex 4). */
const incomeShares: [code: RegExp, share: number][] = [
  [/^47\.8[29]/, 54],
  [/^46\.1/, 62],
  [/^(10|11|45|46|47|55|56)/, 40],
  [/^(41|42|43|68)/, 86],
  [/^(64|65|66|69|7[0-5]|8[5-8])/, 78],
  [/^\d\d/, 67],
];

/** The rate of 2025 for who has no other pension fund. */
const separateContributionRate = 0.2607;

/** "Il reddito col coefficiente", "il 78% di quella cifra quant'e?" */
const ofIncome =
  /\b(?:reddit[oi]|imponibil\w+|coefficient\w+)\b(?<!\bdichiarazione dei redditi)|\b(?:40|54|62|67|78|86) per cento\b/;
/**
 * Used in two places with opposite effect: a match makes flatRateIncome step aside and is required
 * by flatRateTaxes. A word added here therefore moves questions from the income to the tax
 * estimate.
 */
const ofTaxes =
  /\b(?:tass[ae]|impost[ae]|sostitutiva|inps|gestione separata|contributi|accanton\w+|da parte|(?:met+\w+|teng\w+|tener\w+) via|pulit[oi]|in tasca|guadagn\w+ nett[oi]|allo stato|al fisco)\b/;

/** The year whose receipts are meant: at the beginning of a year one asks for what the last one will cost. */
function yearAsked({ plain, time }: Reading): { period: AskedPeriod; isPaidThen: boolean } {
  const year = thisYear();
  // "All'anno" is any of them.
  const named = time?.period.label === "gli ultimi 12 mesi" ? undefined : time?.period;
  // True while the usual year is not yet the current one; then a question without a year means the
  // last one.
  const isYoung = usualYear().label !== year.label;
  // "Quante tasse pago quest'anno?": those on the last one.
  const isPaidThen = isYoung && named?.label === year.label && /\bpag/.test(plain);
  // If the usual year is still 2025 in early 2026, "quante tasse pago quest'anno?" gives 2025 with
  // isPaidThen true. A year named without "pag" is taken as said.
  return { period: isPaidThen ? yearBefore(year) : (named ?? (isYoung ? yearBefore(year) : year)), isPaidThen };
}

/**
 * Result of incomeIn, shared by the income and the tax answer. The label may name an earlier year
 * than the one asked, so texts should use it rather than the period.
 */
interface Income {
  company: Company;
  /** What it is reckoned on: "2026", "su 1.000,00 € incassati". */
  label: string;
  collected: number;
  /**
   * In percent, so 78 and not 0.78.
   */
  share: number;
  /**
   * Rounded, and before pension contributions are taken off.
   */
  income: number;
}

/** What counts as income of that which came in, where one company under the flat rate is asked about. */
function incomeIn(period: AskedPeriod, reading: Reading, context: AiContext): Income | undefined {
  const [company, ...others] = context.companies.values();
  // The first match wins, so special codes stand before their group: 47.82 gives 54 although 47
  // alone gives 40, and 46.1 gives 62 before 46 can give 40. Any other code starting with two
  // digits ends at 67; one that does not has no share, and no estimate is made.
  const share = incomeShares.find(([code]) => company && code.test(company.ateco))?.[1];
  // The regime is checked with the last day of the period. Several companies give no answer,
  // because each could have its own share.
  if (!company || others.length > 0 || !share || !isFlatRate(company, period.to)) return undefined;
  const { amount } = reading;
  const told = amount && amount.from === amount.to ? amount.to : undefined;
  // A single figure in the question replaces the recorded receipts. When the current year is
  // empty, the call below repeats once for the year before; it cannot go on further, since that
  // label is no longer this year's.
  const collected = told ?? collectedIn(period, context);
  // In a year in which nothing has come in yet the last one tells more.
  if (collected === 0 && period.label === thisYear().label) return incomeIn(yearBefore(period), reading, context);
  const label = told ? `Su ${formatEuro(told)} incassati` : period.label;
  // 30,000 collected at 78% gives an income of 23,400.
  return { company, label, collected, share, income: roundMoney((collected * share) / 100) };
}

/** The income itself, which under the flat rate is a share of what came in, whatever was spent. */
function flatRateIncome(reading: Reading, context: AiContext): Answer | undefined {
  // "Prima dei contributi" or "al lordo delle tasse" only says which income is meant. Left in, its
  // words would match ofTaxes and the question would be turned away.
  const asked = plainText(reading.text).replace(/\b(?:prima|al lordo) d\w+ (?:contributi|tasse|imposte)\b/, "");
  if (!ofIncome.test(asked) || ofTaxes.test(asked)) return undefined;
  // Any span will do here, a single month too, since the income is a plain share of the receipts.
  // The tax estimate, by contrast, insists on a year.
  const found = incomeIn(yearAsked(reading).period, reading, context);
  return (
    found && {
      said: `${readLine(found.label, "reddito in regime forfettario")}: ${formatEuro(found.income)}, il ${found.share}% di ${formatEuro(found.collected)} incassati.`,
      amount: found.income,
      text: `Il ${found.share}% e il coefficiente per il codice ATECO ${found.company.ateco}. Dal reddito si tolgono i contributi previdenziali versati nell'anno; sul resto si paga l'imposta sostitutiva.`,
    }
  );
}

/** For figures that mean something else under the flat rate, where its income is asked for. */
export function orFlatRateIncome(answering: Answering): Answering {
  // The wrapped answer runs only when the income question does not apply, so its own behaviour is
  // otherwise unchanged.
  return (reading, context) => flatRateIncome(reading, context) ?? answering(reading, context);
}

/** About how much tax a year takes, for whoever is under the flat rate and asks for no payment in particular. */
export function flatRateTaxes(reading: Reading, context: AiContext): Answer | undefined {
  const { plain, goesOnFrom = "" } = reading;
  const { period, isPaidThen } = yearAsked(reading);
  // "E se ho il 5%?"
  const rate = /\b(?:al|il|col) (5|15)\b/.exec(plainText(reading.text))?.[1];
  // A follow-up such as "e se ho il 5%?" has no word for taxes, so the question it continues is
  // searched as well. Without a rate, the tax word must be in the new question itself.
  const asksForYear =
    ofTaxes.test(rate ? `${plain} ${plainText(goesOnFrom)}` : plain) &&
    /\b(?:quant|stim|previst|aliquot|percentual|parte\b|via\b|che (?:tass|impost))/.test(
      `${plain} ${plainText(goesOnFrom)}`,
    );
  // Questions about due dates or sums already paid are left to others, as an estimate would not
  // answer them. A named rate overrides this.
  const asksForPayments = !rate && /\b(f24|prossim|scad|entro|pagat|versat|arretrat|ritard|quando)/.test(plain);
  if (!asksForYear || asksForPayments) return undefined;
  // "Da gennaio" is this year, too.
  const isYear = isOfMonths(period)
    ? monthsOf(period).length === 12
    : period.from.endsWith("-01-01") && period.to.slice(0, 4) === period.from.slice(0, 4);
  // A month or a quarter stops here: the estimate is given for twelve months or for a span from 1
  // January within one year.
  const found = isYear ? incomeIn(period, reading, context) : undefined;
  if (!found) return undefined;
  const { company, label, collected, share, income } = found;
  // For the current year this means that the year before was empty too, as incomeIn has already
  // tried it.
  if (collected === 0) {
    return {
      said: `${label}: nei dati non risultano incassi, quindi non posso stimare tasse e contributi.`,
      amount: 0,
    };
  }
  // The parameter is a fraction and hides the outer rate, which is the text "5" or "15" or
  // undefined. An income of 23,400 gives 3,510 at 0.15 and 1,170 at 0.05.
  const rated = (rate: number) => formatEuro(roundMoney(income * rate));
  const tax = rate
    ? `circa ${rated(Number(rate) / 100)} (${rate}%)`
    : `circa ${rated(0.15)} (15%), o ${rated(0.05)} se hai diritto al 5% dei primi cinque anni`;
  // Contributions have a rate here for this fund only. For the others they are mentioned without a
  // figure, and no total or remainder is worked out.
  const isSeparate = company.inpsManagement === "gestione_separata";
  const isOfInps =
    isSeparate && /\b(?:inps|gestione separata|contribut\w+)\b/.test(plain) && !/\b(?:tass|impost)/.test(plain);
  if (isOfInps) {
    return {
      said: `${readLine(label, "INPS stimata, Gestione Separata")}: circa ${rated(separateContributionRate)}, il 26,07% del reddito di ${formatEuro(income)} (${share}% di ${formatEuro(collected)} incassati).`,
      text: "Verifica: e una stima con l'aliquota del 2025 su cio che risulta incassato; importi e scadenze li conferma il commercialista.",
    };
  }
  // Asking for the "imposta" alone keeps the tax and the contributions apart instead of opening
  // with their sum.
  const isOfTax = /\b(?:sostitutiva|imposta)\b/.test(plain) && !/\b(?:tasse|inps|contributi|parte|via)\b/.test(plain);
  // Each part is rounded before adding, so the total agrees with the two figures printed beside
  // it: 3,510 + 6,100.38 = 9,610.38 on an income of 23,400.
  const withInps = (rate: number) =>
    formatEuro(roundMoney(income * rate) + roundMoney(income * separateContributionRate));
  // "Quanto mi resta in tasca, tolte le tasse?"
  const isOfRest =
    isSeparate && /\b(?:rest\w*|riman\w*|rimast\w*|avanz\w*|guadagn\w*|in tasca|pulit[oi]|nett[oi])\b/.test(plain);
  // Starts from the receipts, not from the income: 30,000 − 3,510 − 6,100.38 leaves 20,389.62.
  // Shown only when isOfRest holds, which requires the fund whose rate is known.
  const rest = collected - roundMoney(income * 0.15) - roundMoney(income * separateContributionRate);
  // The single total appears only if the contributions can be reckoned, the tax was not asked for
  // alone and no rate was named. In the other cases the tax comes first, followed by the
  // contributions.
  return {
    verdict: isOfRest
      ? `Restano circa ${formatEuro(roundMoney(rest))} dei ${formatEuro(collected)} incassati, prima delle spese`
      : undefined,
    said:
      isSeparate && !isOfTax && !rate
        ? `${readLine(label, "tasse e INPS stimate in regime forfettario")}: in tutto circa ${withInps(0.15)}, cioe imposta sostitutiva ${rated(0.15)} (15%) e INPS ${rated(separateContributionRate)}; circa ${withInps(0.05)} se hai diritto al 5% dei primi cinque anni.`
        : `${readLine(label, "tasse stimate in regime forfettario")}: imposta sostitutiva ${tax}, piu ${isSeparate ? `circa ${rated(separateContributionRate)} di INPS` : "i contributi previdenziali"}.`,
    text: conciseAnswer([
      isPaidThen
        ? `Nel ${thisYear().label} paghi il saldo del ${period.label} e gli acconti del ${thisYear().label}.`
        : undefined,
      `Calcolo: incassati ${formatEuro(collected)}, di cui reddito il ${share}% (coefficiente per il codice ATECO ${company.ateco}): ${formatEuro(income)}.`,
      "I contributi versati nell'anno si tolgono dal reddito prima dell'imposta, che quindi e un po' piu bassa. Gli acconti che hai gia versato per lo stesso anno si tolgono dalla somma.",
      isSeparate ? "INPS: Gestione Separata con l'aliquota del 2025, 26,07%." : undefined,
      "Verifica: e una stima su cio che risulta incassato; importi e scadenze li conferma il commercialista.",
    ]),
  };
}
