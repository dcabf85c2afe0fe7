import { invoiceAccountingSign, isVatRelevantInvoice } from "../../../../shared/amounts";
import type { LedgerAccount, ManagementSeriesPoint } from "../../../../shared/contracts";
import { monthNames, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { integratesPurchase, isFlatRateInvoice } from "../../../../shared/invoices";
import { descending, groupBy, ifAny } from "../../../../shared/lists";
import { changesResult, chargedLines, resultOfLine } from "../../../../shared/management";
import { exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { isAccountWord } from "../reading/accounts";
import { balanceOf } from "../reading/dealings";
import { type AskedPeriod, isOfMonths, isWithin, monthsOf, ofMonths, thisYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { hasModule } from "../roles";
import { type Answer, placeOf } from "./answer";
import { areCompared, sideBySide, whetherMore } from "./comparison";
import { documentsAnswer, notBegun, stillToBegin } from "./documents";
import { flatRateTaxes } from "./flat-rate";
import { fitting, listOf, readLine, speaksOf, splitText, thingsOf } from "./invoices";
import { withPartiesOfThings } from "./open-invoices";
import { eachMonthText, type OverTime, overTime, yearOf } from "./over-time";
import { professionalLine } from "./parts";

// What a company earns and spends, by month and by kind.

interface Result {
  revenues: number;
  costs: number;
  margin: number;
}

function totalsOf(points: ManagementSeriesPoint[]): Result {
  return {
    revenues: sumMoney(points, ({ revenues }) => revenues),
    costs: sumMoney(points, ({ directCosts, indirectCosts }) => directCosts + indirectCosts),
    margin: sumMoney(points, ({ margin }) => margin),
  };
}

const everything = { parties: [], accounts: [], unknown: [], amount: undefined, overdue: undefined };

/** The results of whole months as the view of costs and revenues has them; of some days those of their documents. */
function resultIn(period: AskedPeriod, context: AiContext): Result {
  if (!isOfMonths(period) || !(hasModule(context, "controllo") || hasModule(context, "bilancio"))) {
    const entries = entriesOf(everything, context).filter(({ date }) => isWithin(period, date));
    const [revenues, costs] = [amountOf(entries, "revenues"), amountOf(entries, "costs")];
    return { revenues, costs, margin: roundMoney(revenues - costs) };
  }
  const months = monthsOf(period);
  const years = [...new Set(months.map((month) => Number(month.slice(0, 4))))];
  return totalsOf(
    years.flatMap((year) =>
      context.seriesOf(year).filter(({ month }) => {
        const number = monthNames.findIndex((name) => name.startsWith(month.toLowerCase())) + 1;
        return months.includes(`${year}-${String(number).padStart(2, "0")}`);
      }),
    ),
  );
}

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
  const { time, each, accounts, unknown, parties } = reading;
  const ahead = notBegun(time);
  if (ahead) return stillToBegin(ahead, context);
  // What is left once the costs are taken off is the margin.
  const plain = reading.plain.replace(
    /\b(?:tolt|pagat|meno|escl|al netto)\w* (?:(?:le|i|tutte le|tutti i|delle|dei) )?(?:spese|costi)\b/,
    "",
  );
  // What is earned with one customer is what he is invoiced.
  if (parties.length > 0 && accounts.length === 0) {
    return documentsAnswer(parties.every(({ kind }) => kind === "fornitore") ? "passiva" : "attiva")(reading, context);
  }
  // "Quanto mi resta, tolte le tasse?" can be told where they are a share of what is collected.
  const isOfSum = reading.amount !== undefined && /\b(?:rest|riman)\w*/.test(reading.plain);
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
  if (sold.length > 0) {
    const answer = documentsAnswer("attiva")({ ...reading, unknown: sold }, context);
    return { ...answer, said: `I costi non sono divisi per articolo o lavoro, ti dico le vendite. ${answer.said}` };
  }
  const { kpis } = context;
  const year = thisYear();
  const latest = ofMonths(Number(kpis.period.slice(0, 4)), Number(kpis.period.slice(5)));
  // Whether there is a profit a month alone doesn't tell.
  const isTimed = Boolean(time || each || inProfit(reading, resultIn(yearOf(reading), context)) || balanceOf(plain));
  const period = time?.period ?? (isTimed ? yearOf(reading) : latest);
  const result = isTimed
    ? resultIn(period, context)
    : { revenues: kpis.revenueMonth, costs: kpis.costMonth, margin: kpis.grossMargin };
  const verdict = inProfit(reading, result);
  const asked = measures.filter(([form]) => form.test(plain));
  const held = period.parts
    ? {}
    : whetherMore({ label: "costi", amount: result.costs }, { label: "ricavi", amount: result.revenues }, reading);
  const measure = asked.length === 1 && !verdict && !held.verdict ? asked[0] : undefined;
  const figureOf = (one: Result) => (measure ? `${measure[2]} ${formatEuro(one[measure[1]])}` : textOf(one));
  const lastYear = ofMonths(Number(year.from.slice(0, 4)) - 1, 1, 12);
  const isYoung = period.from === year.from && todayUtc().slice(5) < "04-01";
  // "Quanto mi rimane su 100 euro che fatturo?"
  const shared = isTimed ? result : resultIn(yearOf(reading), context);
  const hundred = reading.amount?.from === reading.amount?.to ? (reading.amount?.from ?? 100) : 100;
  const share =
    (/\b(?:percentual\w*|per cento)\b/.test(plain) || reading.amount) && shared.revenues > 0
      ? `Su ${formatEuro(hundred)} fatturati ne restano ${formatEuro((shared.margin / shared.revenues) * hundred)}, tolti i costi`
      : undefined;
  const isEbitda = /\bebitda\b/.test(plain) && !time;
  const ofYear = isYoung
    ? `; nel ${lastYear.label} ${figureOf(resultIn(lastYear, context))}`
    : isTimed
      ? ""
      : `; da inizio anno ${figureOf(resultIn(year, context))}`;
  const toldBy = (name: keyof Result) =>
    overTime(
      reading,
      period,
      (part) => {
        const amount = resultIn(part, context)[name];
        return { net: amount, total: amount };
      },
      context,
    );
  const byMeasure = toldBy(measure?.[1] ?? "margin");
  // "Va meglio di ottobre?" is told by the sales first: costs may still be missing.
  const isOfAll = !measure && time?.comparedWith !== undefined && asked.length === 0;
  const told = isOfAll && byMeasure ? salesFirst(toldBy("revenues")!, byMeasure) : byMeasure;
  const parts = (period.parts ?? []).map((part) => ({ part, ...resultIn(part, context) }));
  // "Ricavi e costi per trimestre"
  const isOfBoth = asked.length > 1 && parts.length > 2 && !each;
  const clients =
    context.companyCount > 1
      ? splitText(
          entriesOf({ ...reading, amount: undefined, overdue: undefined }, context).filter(({ date }) =>
            isWithin(period, date),
          ),
          ({ companyId }) => context.companies.get(companyId)?.ragioneSociale ?? companyId,
          (those) => amountOf(those, measure?.[1] ?? "margin"),
          ({ date }) => date,
          period,
          false,
        )
      : "";
  const costs = entriesOf(everything, context).filter(({ isCost, date }) => isCost && isWithin(period, date));
  const withVat = measure?.[1] === "costs" && !ofYear ? paidText(costs, result.costs) : "";
  const beforeTaxes = measure?.[1] === "margin" ? " e prima delle tasse" : "";
  const unclassified = context.costRevenueItems.filter(
    ({ costCenterCode, accountCode }) => !costCenterCode || !accountCode,
  );
  const [incomplete] = ifAny(
    unclassified,
    (count) =>
      `${count} voci gestionali non hanno conto o centro di costo completo; fatture passive o movimenti banca mancanti possono alterare il risultato.`,
  );
  return {
    verdict: told ? told.verdict : (held.verdict ?? share ?? verdict),
    said: isEbitda
      ? `EBITDA gestionale da inizio anno: ${formatEuro(kpis.ebitda)}.`
      : told
        ? `${readLine(told.label, measure?.[2] ?? (isOfBoth ? "" : isOfAll ? "ricavi" : "margine"), "senza IVA")}: ${isOfBoth ? [textOf(result), ...parts.map((one) => `${one.part.label} ${textOf(one)}`)].join("; ") : told.said}.${clients}`
        : `${readLine(period.label, measure ? "" : "ricavi, costi e margine")}: ${figureOf(result)}${ofYear}, senza IVA${withVat}${beforeTaxes}.${clients && !measure ? " Margine:" : ""}${clients}`,
    amount: told?.change ?? result[measure?.[1] ?? "margin"],
    holds: held.holds,
    parts: {
      situation: `${period.label}: ${textOf(result)}${isWithin(period, todayUtc()) ? `, EBITDA gestionale YTD ${formatEuro(kpis.ebitda)}` : ""}.${listOf(parts, (one) => `${one.part.label}: ${textOf(one)}`, "altri", 24)}${told && !period.parts ? told.lines : ""}`,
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

/** Two times held against each other by what was sold, and by what was left of it. */
function salesFirst(sales: OverTime, margin: OverTime): OverTime {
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
  if (revenues === 0 && costs === 0) return undefined;
  return margin < 0 ? "In perdita" : "In utile";
}

/** What something costs that isn't recognised as a question on costs: "il magazzino quanto mi viene a costare". */
export function costOfThing(reading: Reading, context: AiContext): Answer | undefined {
  const isOfCost = /\b(?:mi|ci) (?:\w+ )?(?:(?:a )?cost)|\b(?:spes|spend|cost(?:o|i)\b)/;
  // "Pranzi di lavoro 2026 totale"
  const isOfSum = reading.topic === undefined && /\b(?:total|in media\b|mediamente)/.test(reading.plain);
  if (!isOfSum && !isOfCost.test(reading.plain)) return undefined;
  const unknown = thingsOf(reading, context, "result");
  return unknown.length > 0 ? kindsAnswer({ ...reading, unknown }, context) : undefined;
}

// By kind

const asksForKinds =
  /\b(fiss[ei]\b|maggior|in cosa|(?:cosa|dove) .*(?:spes|spend|pesa|cost(?:a|at\w) (?:di )?piu)|principal|categori|voc[ei] |tip[oi]\b|tipolog|dettaglio|composizione|per cosa|in cosa|dove (spendo|spendiamo|vanno)|piu alt|quali sono (?:i|le) (?:costi|spese)|(?:quali|che) (?:costi|spese)|di cosa)/;

/** Each kind of cost that was named, the first one first: "la stoffa mi costa piu della luce?" */
function kindsNamed({ accounts, unknown, plain }: Reading) {
  const thing = { label: `"${unknown.join(" ")}"`, accounts: [], unknown };
  if (accounts.length === 0) return [unknown.length > 0 ? thing : { ...thing, label: "per categoria" }];
  const kinds = accounts.map((account) => ({
    label: account.description,
    accounts: [account],
    unknown: [] as string[],
  }));
  if (unknown.length === 0) return kinds;
  const words = plain.split(" ");
  const accountAt = words.findIndex((word) => isAccountWord(word, accounts));
  return words.indexOf(unknown[0]!) < accountAt ? [thing, ...kinds] : [...kinds, thing];
}

type Conditions = Parameters<typeof fitting>[1];

interface Entry {
  companyId: string;
  date: string;
  accountCode: string;
  projectCode?: string;
  amount: number;
  /** What was paid for it, where VAT came on top. */
  withVat: number;
  isCost: boolean;
}

function amountOf(entries: readonly Entry[], measure: keyof Result): number {
  const sign = ({ isCost }: Entry) =>
    measure === "margin" ? (isCost ? -1 : 1) : Number(isCost === (measure === "costs"));
  return sumMoney(entries, (entry) => sign(entry) * entry.amount);
}

/** All that costs and revenues are made of, as the view of costs and revenues has it. */
function entriesOf(reading: Conditions, context: AiContext): Entry[] {
  const ofInvoices = fitting(context.invoices, { ...reading, accounts: [] }, context)
    .filter(isVatRelevantInvoice)
    .flatMap((invoice) => {
      const flatRate = isFlatRateInvoice(context.companies.get(invoice.companyId), invoice);
      if (!changesResult(invoice, flatRate)) return [];
      return chargedLines(invoice).map((line) => ({
        companyId: invoice.companyId,
        date: invoice.issueDate,
        accountCode: line.accountCode?.trim() ?? "",
        projectCode: line.projectCode,
        amount: invoiceAccountingSign(invoice) * resultOfLine(invoice, line, flatRate),
        withVat: invoiceAccountingSign(invoice) * resultOfLine(invoice, line, flatRate || !integratesPurchase(invoice)),
        isCost: invoice.cycle === "passiva",
      }));
    });
  const items =
    reading.parties.length > 0
      ? []
      : reading.unknown.length > 0
        ? context.costRevenueItems.filter(({ description }) => speaksOf(reading.unknown, description))
        : [...context.costRevenueItems, ...context.assetCosts];
  return [
    ...ofInvoices,
    ...items.map(({ companyId, date, accountCode, projectCode, amount, type }) => ({
      companyId,
      date,
      accountCode,
      projectCode,
      amount,
      withVat: amount,
      isCost: type === "costo",
    })),
  ];
}

/** Who asks what he has spent means what he has paid, too. */
function paidText(costs: readonly Entry[], net: number): string {
  const paid = sumMoney(costs, ({ withVat }) => withVat);
  return exceeds(paid, net) ? `, ${formatEuro(paid)} con IVA` : "";
}

/** "Margine per commessa": only what is marked with one can be told apart. */
function projectsAnswer(reading: Reading, context: AiContext): Answer {
  const period = yearOf(reading);
  const marked = entriesOf(reading, context).filter(({ date, projectCode }) => projectCode && isWithin(period, date));
  const projects = [...groupBy(marked, ({ projectCode }) => projectCode!)]
    .map(([code, those]) => ({ code, margin: amountOf(those, "margin") }))
    .sort(descending(({ margin }) => margin));
  const [best] = projects;
  return {
    said: `${readLine(period.label, "margine per commessa")}: ${best ? `la migliore e ${best.code} con ${formatEuro(best.margin)}` : "nessun costo o ricavo ha una commessa, quindi non posso dividerlo"}.`,
    parts: {
      situation: `${counted(projects.length, "commessa", "commesse")}.${listOf(projects, ({ code, margin }) => `${code}: ${formatEuro(margin)}`, "altre", 10)}`,
      missing: "Contano solo le righe e le voci con una commessa.",
      action: "Indica la commessa nelle regole automatiche, negli articoli o in ogni nuovo costo o ricavo.",
      professional: professionalLine(context, false),
    },
    actions: [placeOf("open-management", "Apri costi e ricavi", "management", context)],
  };
}

/** "Quanto spendo di luce", "costi principali": by account, each month where that is asked for. */
const ofShare = /\b(?:incid|pes)(?:e|a|ono|ano)\b(?!.*\b(?:fatturat|ricav|incass))|\bpercentual\w+\b/;

function kindsAnswer(reading: Reading, context: AiContext): Answer {
  const { accounts, unknown, isWithout } = reading;
  const period = yearOf(reading);
  const isRevenue = accounts.length > 0 && accounts.every(({ nature }) => nature === "ricavo");
  const asked = kindsNamed(reading);
  const entriesOfKinds = asked.map((kind) => {
    const codes = new Set(kind.accounts.map(({ code }) => code));
    return entriesOf({ ...reading, ...kind }, context).filter(
      ({ isCost, accountCode }) => isCost !== isRevenue && (codes.size === 0 || codes.has(accountCode)),
    );
  });
  const named = entriesOfKinds.flat();
  const all = isWithout
    ? [
        ...entriesOf(everything, context).filter(({ isCost }) => isCost !== isRevenue),
        ...named.map((entry) => ({ ...entry, amount: -entry.amount, withVat: -entry.withVat })),
      ]
    : named;
  const found = all.filter(({ date }) => isWithin(period, date));
  const total = sumMoney(found, ({ amount }) => amount);
  const nameOf = (code: string) =>
    context.accounts.find((account: LedgerAccount) => account.code === code)?.description ?? "Senza conto";
  const byAccount = [...groupBy(found, ({ accountCode }) => accountCode)]
    .map(([code, those]) => ({ code, amount: sumMoney(those, ({ amount }) => amount) }))
    .filter(({ amount }) => amount !== 0)
    .sort(descending(({ amount }) => amount));
  const what = asked.map(({ label }) => label).join(" e ");
  const sumOf = (part: AskedPeriod) => {
    const those = all.filter(({ date }) => isWithin(part, date));
    const net = sumMoney(those, ({ amount }) => amount);
    return { net, total: isRevenue ? net : sumMoney(those, ({ withVat }) => withVat) };
  };
  // "Spendo di piu di luce o di telefono?"
  const isOfKinds = asked.length > 1 && !isWithout;
  const isCompared = isOfKinds && areCompared(reading) && !reading.time?.comparedWith;
  const told = isCompared ? undefined : overTime(reading, period, sumOf, context);
  const figures = asked.map(({ label }, place) => {
    const net = sumMoney(
      entriesOfKinds[place]!.filter(({ date }) => isWithin(period, date)),
      ({ amount }) => amount,
    );
    return { label, net, total: net };
  });
  const held = isOfKinds && !told ? sideBySide(figures, reading) : undefined;
  const [most] = byAccount;
  const highest =
    most && byAccount.length > 1 && accounts.length === 0 && !told
      ? `; la voce piu alta e ${nameOf(most.code)} con ${formatEuro(most.amount)}`
      : "";
  const kinds = listOf(
    byAccount,
    ({ code, amount }) =>
      `${nameOf(code)} (${code || "da classificare"}): ${isRevenue ? "ricavi" : "costi"} ${formatEuro(amount)}`,
    "altre voci",
    10,
  );
  const each =
    (accounts.length === 1 || unknown.length > 0) && !isRevenue && !told
      ? eachMonthText(reading, period, sumOf, context)
      : "";
  // Of a year that has just begun the one before tells more.
  const isYoung = period.label === thisYear().label && todayUtc().slice(5) < "04-01" && !told && !held;
  const yearBefore = Number(todayUtc().slice(0, 4)) - 1;
  const before = isYoung ? `; nel ${yearBefore} ${formatEuro(sumOf(ofMonths(yearBefore, 1, 12)).net)} senza IVA` : "";
  // "Quanto incide l'affitto sui costi?"
  const allCosts = entriesOf(everything, context).filter(({ isCost, date }) => isCost && isWithin(period, date));
  const share =
    accounts.length > 0 && !isRevenue && !told && ofShare.test(reading.plain) && exceeds(total, 0)
      ? `Il ${Math.round((total / sumMoney(allCosts, ({ amount }) => amount)) * 100)}% dei costi`
      : undefined;
  const asksForFixed = what === "per categoria" && /\bfiss[ei]\b/.test(reading.plain);
  const isLargest = (reading.pick === "largest" || /\bcosa\b.*\bdi piu\b/.test(reading.plain)) && highest !== "";
  const account = /\b(?:che|quale) conto\b/.test(reading.plain) && accounts[0];
  return {
    verdict: account
      ? `Conto ${account.code}, ${account.description}`
      : isLargest
        ? `${nameOf(most!.code)}, ${formatEuro(most!.amount)}`
        : ((isCompared ? held?.verdict : share) ?? (told ?? held)?.verdict),
    said: isCompared
      ? `${readLine(period.label, "costi")}: ${held!.said}, senza IVA.`
      : `${asksForFixed ? "Costi fissi e variabili qui non sono distinti, ti dico tutti i costi. " : ""}${readLine(told ? told.label : period.label, isRevenue ? "ricavi" : "costi", isWithout ? `senza ${what}` : what)}: ${told?.said ?? `${formatEuro(total)} senza IVA${isRevenue ? "" : paidText(found, total)}${each}${before}${held ? `; ${held.said}` : ""}`}${isLargest ? "" : highest}.`,
    amount: told?.change ?? total,
    parts: {
      situation: `${kinds || "nessuna voce nei dati visibili."}${told?.lines ?? ""}`,
      missing: "Contano fatture e voci gestionali per data del documento, senza IVA detraibile.",
      action: 'Apri "Costi, ricavi e margini" per il dettaglio per categoria e per mese.',
      professional: professionalLine(context, false),
    },
    actions: [placeOf("open-management", "Apri costi e ricavi", "management", context)],
  };
}
