/*
 * Tells what a company earned, spent and kept in a period. resultAnswer turns away times that
 * haven't begun, passes questions about a customer, a project or a kind of cost to other answers,
 * and leaves the company as a whole to resultTold. That one works out period, figures and the
 * measure asked for, and hands them on in a Told record, from which the helpers write the text.
 * Figures of whole months come from the monthly series if the user has a module for it; otherwise
 * they are added up from dated entries.
 */
import type { ManagementSeriesPoint } from "../../../../shared/contracts";
import { monthNames, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { ifAny } from "../../../../shared/lists";
import { roundMoney, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { balanceOf } from "../reading/dealings";
import { type AskedPeriod, isOfMonths, isWithin, monthsOf, ofMonths, thisYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { hasModule } from "../roles";
import type { Answer } from "./answer";
import { whetherMore } from "./comparison";
import { documentsAnswer, notBegun, stillToBegin } from "./documents";
import { amountOf, entriesOf, everything, paidText, type Result } from "./entries";
import { flatRateTaxes } from "./flat-rate";
import { listOf, readLine, splitText, thingsOf } from "./invoices";
import { asksForKinds, kindsAnswer, projectsAnswer } from "./kinds";
import { withPartiesOfThings } from "./open-invoices";
import { type OverTime, overTime, yearOf } from "./over-time";
import { professionalLine } from "./parts";

// What a company earns and spends, by month and by kind.

function totalsOf(points: ManagementSeriesPoint[]): Result {
  // The margin is summed from the points as they come, not worked out again from the other two
  // sums.
  return {
    revenues: sumMoney(points, ({ revenues }) => revenues),
    costs: sumMoney(points, ({ directCosts, indirectCosts }) => directCosts + indirectCosts),
    margin: sumMoney(points, ({ margin }) => margin),
  };
}

/** The results of whole months as the view of costs and revenues has them; of some days those of their documents. */
function resultIn(period: AskedPeriod, context: AiContext): Result {
  // The series has one point per month, so a period that cuts through a month can't be read from
  // it. The same path serves users with neither module.
  if (!isOfMonths(period) || !(hasModule(context, "controllo") || hasModule(context, "bilancio"))) {
    const entries = entriesOf(everything, context).filter(({ date }) => isWithin(period, date));
    const [revenues, costs] = [amountOf(entries, "revenues"), amountOf(entries, "costs")];
    return { revenues, costs, margin: roundMoney(revenues - costs) };
  }
  const months = monthsOf(period);
  // A period may cross into another year while seriesOf takes one year, so the distinct years are
  // collected first and each is asked for once.
  const years = [...new Set(months.map((month) => Number(month.slice(0, 4))))];
  return totalsOf(
    years.flatMap((year) =>
      context.seriesOf(year).filter(({ month }) => {
        // The month of a point is matched by the start of its name: one found at index 2 gives 3,
        // and with the year 2025 "2025-03". A name that isn't found gives -1 + 1 = 0, thus
        // "2025-00", which no period holds, so the point is left out.
        const number = monthNames.findIndex((name) => name.startsWith(month.toLowerCase())) + 1;
        return months.includes(`${year}-${String(number).padStart(2, "0")}`);
      }),
    ),
  );
}

/**
 * The words that ask for a figure, its key in Result and its name in the text. One question can
 * match several rows; resultTold settles on a single measure only if exactly one matches.
 */
const measures: [RegExp, keyof Result, name: string][] = [
  [
    /\b(guadagn|util[ei]\b|margin|profit|perdit|perdendo|perso|rimess|rimast|rest[ao]\b|avanza|risultato|redditivit|in tasca)/,
    "margin",
    "margine",
  ],
  [/\b(spes|spend|cost|uscit|esc(?:e|ono)\b|va(?:nno)? via\b|ne va(?:nno)?\b|part(?:e|ono)\b)/, "costs", "costi"],
  [/\b(ricav|entrat|vendit|incassat|fatturat)/, "revenues", "ricavi"],
];

function textOf({ revenues, costs, margin }: Result): string {
  return `ricavi ${formatEuro(revenues)}, costi ${formatEuro(costs)}, margine ${formatEuro(margin)}`;
}

const takesTaxesOff =
  /\bpulit[oi]\b|\bin tasca\b|\bguadagn\w+ nett[oi]\b|\b(?:tolt|pagat|dopo|meno|al nett|nett)\w* .*\b(?:tass|impost|inps|contribut)/;

export function resultAnswer(whole: Reading, context: AiContext): Answer {
  const reading = withPartiesOfThings(whole, context);
  const ahead = notBegun(reading.time);
  if (ahead) return stillToBegin(ahead, context);
  return ofSomething(reading, context) ?? resultTold(reading, context);
}

/** What is left once the costs are taken off is the margin. */
function withoutCostsTakenOff({ plain }: Reading): string {
  // "Quanto mi resta, tolte le spese" asks for the margin. Left in, "spese" would match the costs
  // too, and no single measure would be found.
  return plain.replace(
    /\b(?:tolt|pagat|meno|escl|al netto)\w* (?:(?:le|i|tutte le|tutti i|delle|dei) )?(?:spese|costi)\b/,
    "",
  );
}

/** What is asked of somebody or something, and not of the company as a whole. */
function ofSomething(reading: Reading, context: AiContext): Answer | undefined {
  // The order of the tests is the order of precedence: customer, taxes, projects, kinds, things
  // sold. Undefined sends the question on to resultTold.
  const { accounts, unknown, parties } = reading;
  const plain = withoutCostsTakenOff(reading);
  // What is earned with one customer is what he is invoiced.
  if (parties.length > 0 && accounts.length === 0)
    return documentsAnswer(parties.every(({ kind }) => kind === "fornitore") ? "passiva" : "attiva")(reading, context);
  // "Quanto mi resta, tolte le tasse?" can be told where they are a share of what is collected.
  const isOfSum = reading.amount !== undefined && /\b(?:rest|riman)\w*/.test(reading.plain);
  // The words "in tasca" are added so that the question reads as one about what is left, however
  // it was put. If flatRateTaxes gives no answer, the search goes on.
  const withoutTaxes =
    takesTaxesOff.test(reading.plain) || isOfSum
      ? flatRateTaxes({ ...reading, plain: `${reading.plain} in tasca` }, context)
      : undefined;
  if (withoutTaxes) return withoutTaxes;
  if (/\bcommess/.test(plain)) return projectsAnswer(reading, context);
  const asksForLargest = reading.pick === "largest" && /\b(?:spes|spend|cost|uscit)/.test(plain);
  if (accounts.length > 0 || unknown.length > 0 || asksForLargest || asksForKinds.test(plain))
    return kindsAnswer(reading, context);
  // What was sold is known by its lines, what it took isn't.
  const sold = /\b(?:guadagn|margin|util|rend|res[oa]\b)/.test(plain) ? thingsOf(reading, context, "sales") : [];
  // Nothing sold was recognised, so the question is about the company as a whole.
  if (sold.length === 0) return undefined;
  const answer = documentsAnswer("attiva")({ ...reading, unknown: sold }, context);
  return { ...answer, said: `I costi non sono divisi per articolo o lavoro, ti dico le vendite. ${answer.said}` };
}

/**
 * Worked out once in resultTold and then read by the helpers, so that verdict, text and amount
 * speak of the same period and the same figures.
 */
interface Told {
  reading: Reading;
  plain: string;
  period: AskedPeriod;
  /**
   * For the period above; when no time is meant, the month's figures from the KPIs.
   */
  result: Result;
  /** Whether a time is meant, and not the month that the screens show with the year so far. */
  isTimed: boolean;
  asked: typeof measures;
  /** The only one that is asked for. */
  measure?: (typeof measures)[number];
}

function resultTold(reading: Reading, context: AiContext): Answer {
  const plain = withoutCostsTakenOff(reading);
  const { kpis } = context;
  // Whether there is a profit a month alone doesn't tell.
  const isOfYear = inProfit(reading, resultIn(yearOf(reading), context)) !== undefined;
  // A question about profit, one told month by month or one about a balance also counts as timed.
  // Without a time of its own it is then answered for the year and not for the latest month.
  const isTimed = Boolean(reading.time || reading.each || isOfYear || balanceOf(plain));
  // The KPI period has the form "2025-03": the first four characters give the year 2025, those
  // from the sixth on the month 3.
  const latest = ofMonths(Number(kpis.period.slice(0, 4)), Number(kpis.period.slice(5)));
  const period = reading.time?.period ?? (isTimed ? yearOf(reading) : latest);
  const result = isTimed
    ? resultIn(period, context)
    : { revenues: kpis.revenueMonth, costs: kpis.costMonth, margin: kpis.grossMargin };
  const verdict = inProfit(reading, result);
  // Costs are held against revenues only for a period in one piece; one with parts is compared
  // part by part.
  const held = period.parts
    ? {}
    : whetherMore({ label: "costi", amount: result.costs }, { label: "ricavi", amount: result.revenues }, reading);
  const asked = measures.filter(([form]) => form.test(plain));
  // A verdict on profit or on costs against revenues needs the whole picture, so no single measure
  // is picked beside it.
  const measure = asked.length === 1 && !verdict && !held.verdict ? asked[0] : undefined;
  const what: Told = { reading, plain, period, result, isTimed, asked, measure };
  const told = overTimeTold(what, context);
  const parts = (period.parts ?? []).map((part) => ({ part, ...resultIn(part, context) }));
  const isEbitda = /\bebitda\b/.test(plain) && !reading.time;
  // The year-to-date EBITDA is added only if today falls in the period, as it would say nothing
  // about a time that is over.
  const running = isWithin(period, todayUtc()) ? `, EBITDA gestionale YTD ${formatEuro(kpis.ebitda)}` : "";
  // An entry lacking either its cost centre or its account is enough to make the result doubtful,
  // and changes the advice below.
  const unclassified = context.costRevenueItems.filter(
    ({ costCenterCode, accountCode }) => !costCenterCode || !accountCode,
  );
  const [incomplete] = ifAny(
    unclassified,
    (count) =>
      `${count} voci gestionali non hanno conto o centro di costo completo; fatture passive o movimenti banca mancanti possono alterare il risultato.`,
  );
  // A comparison over time decides the verdict even when it has none; only without one do the
  // others get their turn, from costs against revenues to the share of a hundred and then profit
  // or loss.
  return {
    verdict: told ? told.verdict : (held.verdict ?? leftOfHundred(what, context) ?? verdict),
    said: isEbitda
      ? `EBITDA gestionale da inizio anno: ${formatEuro(kpis.ebitda)}.`
      : told
        ? comparedText(what, told, parts, context)
        : figuresText(what, context),
    amount: told?.change ?? result[measure?.[1] ?? "margin"],
    holds: held.holds,
    parts: {
      situation: `${period.label}: ${textOf(result)}${running}.${listOf(parts, (one) => `${one.part.label}: ${textOf(one)}`, "altri", 24)}${told && !period.parts ? told.lines : ""}`,
      missing:
        incomplete ??
        "Il margine usa i dati caricati: competenze, ratei, costi non ricevuti e movimenti non riconciliati possono cambiarlo.",
      action: incomplete
        ? "Classifica le voci incomplete e riconcilia banca e fatture passive, poi aggiorna il controllo di gestione."
        : "Confronta margine, budget e liquidita e analizza gli scostamenti principali.",
      professional: professionalLine(context, result.margin < 0 || unclassified.length > 0),
    },
  };
}

/** "Va meglio di ottobre?" is told by the sales first: costs may still be missing. */
function isOfAll({ reading, asked, measure }: Told): boolean {
  return !measure && reading.time?.comparedWith !== undefined && asked.length === 0;
}

function overTimeTold(what: Told, context: AiContext): OverTime | undefined {
  const { reading, period, measure } = what;
  const toldBy = (name: keyof Result) => {
    // These figures are without VAT, so net and total are the same amount.
    const figureIn = (part: AskedPeriod) => {
      const amount = resultIn(part, context)[name];
      return { net: amount, total: amount };
    };
    return overTime(reading, period, figureIn, context);
  };
  const byMeasure = toldBy(measure?.[1] ?? "margin");
  // The assertion expects that overTime, given the same reading and period, finds a comparison for
  // revenues whenever it found one for the measure.
  return isOfAll(what) && byMeasure ? salesFirst(toldBy("revenues")!, byMeasure) : byMeasure;
}

/** "Quanto mi rimane su 100 euro che fatturo?" */
function leftOfHundred({ reading, plain, isTimed, result }: Told, context: AiContext): string | undefined {
  const { amount } = reading;
  const { margin, revenues } = isTimed ? result : resultIn(yearOf(reading), context);
  // Revenues of zero or less leave no share to work out, and would divide by zero.
  if (!(amount || /\b(?:percentual\w*|per cento)\b/.test(plain)) || revenues <= 0) return undefined;
  // An exact amount is used as asked; a range, or a question about a percentage, is told on 100.
  // With revenues 10.000, margin 3.000 and 200 euro asked, 0,3 × 200 gives 60.
  const hundred = amount?.from === amount?.to ? (amount?.from ?? 100) : 100;
  return `Su ${formatEuro(hundred)} fatturati ne restano ${formatEuro((margin / revenues) * hundred)}, tolti i costi`;
}

/** What each client of a firm has come to. */
function clientsText({ reading, period, measure }: Told, context: AiContext): string {
  if (context.companyCount < 2) return "";
  // Amount and lateness are cleared, since they would pick out documents while the whole result of
  // each client is wanted.
  const entries = entriesOf({ ...reading, amount: undefined, overdue: undefined }, context);
  return splitText(
    entries.filter(({ date }) => isWithin(period, date)),
    ({ companyId }) => context.companies.get(companyId)?.ragioneSociale ?? companyId,
    (those) => amountOf(those, measure?.[1] ?? "margin"),
    ({ date }) => date,
    period,
    false,
  );
}

function comparedText(
  what: Told,
  told: OverTime,
  parts: readonly (Result & { part: AskedPeriod })[],
  context: AiContext,
): string {
  const { reading, asked, measure, result } = what;
  // "Ricavi e costi per trimestre"
  const isOfBoth = asked.length > 1 && parts.length > 2 && !reading.each;
  const name = measure?.[2] ?? (isOfBoth ? "" : isOfAll(what) ? "ricavi" : "margine");
  const figures = isOfBoth
    ? [textOf(result), ...parts.map((one) => `${one.part.label} ${textOf(one)}`)].join("; ")
    : told.said;
  return `${readLine(told.label, name, "senza IVA")}: ${figures}.${clientsText(what, context)}`;
}

function figuresText(what: Told, context: AiContext): string {
  const { period, result, isTimed, measure } = what;
  const figureOf = (one: Result) => (measure ? `${measure[2]} ${formatEuro(one[measure[1]])}` : textOf(one));
  const year = thisYear();
  // At the beginning of a year the last one tells more.
  const isYoung = period.from === year.from && todayUtc().slice(5) < "04-01";
  const lastYear = ofMonths(Number(year.from.slice(0, 4)) - 1, 1, 12);
  // The year so far is added only to the latest month shown by default; a time that was asked for
  // stands alone.
  const ofYear = isYoung
    ? `; nel ${lastYear.label} ${figureOf(resultIn(lastYear, context))}`
    : isTimed
      ? ""
      : `; da inizio anno ${figureOf(resultIn(year, context))}`;
  const costs = entriesOf(everything, context).filter(({ isCost, date }) => isCost && isWithin(period, date));
  // The amount with VAT is told for costs alone, and only if no second period stands in the
  // sentence, where it would be unclear which one it belongs to.
  const withVat = measure?.[1] === "costs" && !ofYear ? paidText(costs, result.costs) : "";
  const beforeTaxes = measure?.[1] === "margin" ? " e prima delle tasse" : "";
  const clients = clientsText(what, context);
  return `${readLine(period.label, measure ? "" : "ricavi, costi e margine")}: ${figureOf(result)}${ofYear}, senza IVA${withVat}${beforeTaxes}.${clients && !measure ? " Margine:" : ""}${clients}`;
}

/** Two times held against each other by what was sold, and by what was left of it. */
function salesFirst(sales: OverTime, margin: OverTime): OverTime {
  // Without a change in sales, or with the same wording for both, a second sentence on the margin
  // would add nothing.
  if (sales.change === undefined || sales.said === margin.said) return sales;
  const isSame = sales.verdict === margin.verdict;
  return {
    ...sales,
    verdict: isSame || !sales.verdict ? sales.verdict : `${sales.verdict} come vendite`,
    said: `${sales.said}. ${isSame ? "Margine" : "Il margine invece"}: ${margin.said}`,
  };
}

/** "Ci guadagno?", "sono in perdita?" */
function inProfit({ text }: Reading, { margin, revenues, costs }: Result): string | undefined {
  // The lookbehind keeps the noun out: "ci guadagno?" asks whether, "il mio guadagno" doesn't.
  // Question words such as "quanto" or "perche" want a figure or a reason, so they get no verdict
  // either.
  const said = plainText(text);
  const asksWhether =
    /\b(?:(?<!\b(?:il|l|mio|del|di|nostro) )guadagn\w*|perdita|perdendo|pers[oi]|perdo|rimett\w+|in utile|in attivo|in rosso|in pari|rest\w+ soldi|ci sto dentro|ci stiamo dentro)\b/.test(
      said,
    );
  if (
    !asksWhether ||
    /\b(?:quant|qual|cosa|come (?!va\b)|dove|perche|chi|client|(?:che|quale|quali) mes[ei])/.test(said)
  )
    return undefined;
  // With neither revenues nor costs there is nothing to judge. A margin of exactly zero further on
  // counts as "In utile".
  if (revenues === 0 && costs === 0) return undefined;
  return margin < 0 ? "In perdita" : "In utile";
}
