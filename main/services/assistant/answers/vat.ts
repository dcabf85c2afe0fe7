import { settlesByQuarter } from "../../../../shared/companies";
import type { VatSettlement } from "../../../../shared/contracts";
import { monthLabel, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { exceeds, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { isOverdue } from "../open-work";
import { type AskedPeriod, isOfMonths, monthsOf } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { formatIsoDate } from "../text";
import type { Answer } from "./answer";
import { vatEstimate, withoutVat } from "./company-data";
import { isTaxDueBy } from "./due";
import { readLine } from "./invoices";
import { professionalLine } from "./parts";
import { paidVerdict } from "./verdict";

// The VAT of a period and what of it is to be paid, as its settlement says.

function isQuarterly({ companyId, period }: VatSettlement, { companies }: AiContext): boolean {
  const company = companies.get(companyId);
  return company !== undefined && settlesByQuarter(company, period);
}

/** "aprile 2026", "2° trimestre 2026". */
function periodLabel(settlement: VatSettlement, context: AiContext): string {
  const { period } = settlement;
  return isQuarterly(settlement, context)
    ? `${Number(period.slice(5)) / 3}° trimestre ${period.slice(0, 4)}`
    : monthLabel(period);
}

/** Whether the settlement holds one of these months. */
function settles(settlement: VatSettlement, months: string[], context: AiContext): boolean {
  const { period } = settlement;
  const [year, last] = [period.slice(0, 5), Number(period.slice(5))];
  const own = [last, ...(isQuarterly(settlement, context) ? [last - 1, last - 2] : [])];
  return own.some((month) => months.includes(`${year}${String(month).padStart(2, "0")}`));
}

/** Whose it is, where several are asked about. */
function ownerOf({ companyId }: VatSettlement, { companies, companyCount }: AiContext): string {
  return companyCount > 1 ? `${companies.get(companyId)?.ragioneSociale}: ` : "";
}

function isRunning({ period }: VatSettlement): boolean {
  return period >= todayUtc().slice(0, 7);
}

function paymentText(settlement: VatSettlement, context: AiContext): string {
  const { dueDate, toPay } = settlement;
  const soFar = isRunning(settlement) ? ", finora" : "";
  const late = isOverdue(settlement) ? ", gia scaduta" : "";
  return `${ownerOf(settlement, context)}IVA ${periodLabel(settlement, context)}${soFar} ${formatEuro(toPay)} entro il ${formatIsoDate(dueDate)}${late}`;
}

/** How the VAT of a period stands: its balance, what was paid, what is left. */
function balanceText(settlement: VatSettlement, context: AiContext): string {
  const { dueDate, salesVat, purchaseVat, balance, earlierCredit, owed, paid, toPay, remainingCredit } = settlement;
  const outcome = exceeds(toPay, 0)
    ? `${exceeds(paid, 0) ? `versati ${formatEuro(paid)}, ` : ""}restano da versare ${formatEuro(toPay)} entro il ${formatIsoDate(dueDate)}${isOverdue(settlement) ? ", gia scaduti" : ""}`
    : exceeds(owed, 0)
      ? `dovuti ${formatEuro(owed)}, versati`
      : exceeds(remainingCredit, 0)
        ? `nulla da versare, credito da riportare ${formatEuro(remainingCredit)}`
        : "nulla da versare";
  return [
    `${ownerOf(settlement, context)}IVA ${periodLabel(settlement, context)}${isRunning(settlement) ? ", finora" : ""}, saldo ${formatEuro(Math.abs(balance))} ${balance < 0 ? "a credito" : "a debito"} (vendite ${formatEuro(salesVat)}, acquisti ${formatEuro(purchaseVat)})`,
    exceeds(earlierCredit, 0) && `credito precedente ${formatEuro(earlierCredit)}`,
    outcome,
  ]
    .filter(Boolean)
    .join("; ");
}

function leftOf({ toPay }: VatSettlement): number {
  return toPay;
}

/** The periods of which something is still to be paid. */
function toPayIn(context: AiContext, isMeant: (settlement: VatSettlement) => boolean = () => true): VatSettlement[] {
  return context.vatSettlements.filter((settlement) => exceeds(settlement.toPay, 0) && isMeant(settlement));
}

function totalOf(settlements: readonly VatSettlement[], amount: (one: VatSettlement) => number): string {
  return formatEuro(sumMoney(settlements, amount));
}

interface VatFigures {
  verdict?: string;
  said: string;
  lines: string[];
}

/** What is to be paid, now or by some day: the periods that are over, and the one that runs as far as it has come. */
function paymentFigures(open: VatSettlement[], label: string, context: AiContext): VatFigures {
  const [running, over] = [open.filter(isRunning), open.filter((one) => !isRunning(one))];
  const late = over.filter(isOverdue);
  const lateText = late.length > 0 ? `, di cui ${totalOf(late, leftOf)} gia scaduti` : "";
  const runningText = running.length > 0 ? `; per il periodo in corso finora ${totalOf(running, leftOf)}` : "";
  if (over.length === 0 && running.length > 0) {
    const [first] = running as [VatSettlement];
    return {
      said: `${label}: finora ${totalOf(running, leftOf)}, del periodo in corso, entro il ${formatIsoDate(first.dueDate)}.`,
      lines: running.map((settlement) => paymentText(settlement, context)),
    };
  }
  return {
    said: `${label}: ${totalOf(over, leftOf)}${lateText}${runningText}.`,
    lines: open.map((settlement) => paymentText(settlement, context)),
  };
}

const ofPayment =
  /\b(pago|paga|paghiamo|pagano|pagare|scade|scadenza|entro|devo (?:pagare|versare)|versare|verso|versa|versano)\b/;
const thisOrNextMonth = /\b(?:questo|prossimo) mese\b|\bmese prossimo\b/i;
const wasPaid = /\b(?:ho|hai|abbiamo|ha|hanno)(?: gia)? (?:pagat|versat)/;

/** "L'IVA di ottobre" arose in it, "l'IVA da pagare a dicembre" falls due then. */
function isDueThen({ text, time, dueTime, plain }: Reading): boolean {
  if (!time || !dueTime || wasPaid.test(plain)) return false;
  const { preposition, isUntil, period } = dueTime;
  if (isUntil || !isOfMonths(period)) return true;
  const isToPay = ofPayment.test(plain) || (/\bdev[eo]\b/.test(plain) && /^(a|ad)$/.test(preposition));
  const isNamedThen = /^(a|ad|in|per|il|nel|questo|fine)$/.test(preposition);
  // "Quanto pago di IVA questo mese": it has no word before it that could tell.
  const isThisOrNext = thisOrNextMonth.test(text) && !/^(di|del|dell)$/.test(preposition);
  return isToPay && (isNamedThen || isThisOrNext) && period.to >= todayUtc();
}

function vatFigures(reading: Reading, context: AiContext): VatFigures | undefined {
  const { time, dueTime, plain, overdue } = reading;
  const latest = context.vatSettlements.at(-1);
  if (!latest) return undefined;
  const { remainingCredit } = latest;
  const creditLeft =
    exceeds(remainingCredit, 0) && context.companyCount === 1 ? `; a credito ${formatEuro(remainingCredit)}` : "";
  if (!time && /\bcredit/.test(plain) && context.companyCount > 1) {
    const latestOf = new Map(context.vatSettlements.map((settlement) => [settlement.companyId, settlement]));
    const inCredit = [...latestOf.values()].filter((settlement) => exceeds(settlement.remainingCredit, 0));
    return {
      said: `Credito IVA da riportare: ${inCredit.length > 0 ? totalOf(inCredit, (one) => one.remainingCredit) : "nessuno"}.`,
      lines: inCredit.map(
        (settlement) =>
          `${ownerOf(settlement, context)}${formatEuro(settlement.remainingCredit)} dopo ${periodLabel(settlement, context)}`,
      ),
    };
  }
  if (!time && /\bcredit/.test(plain)) {
    const credit = exceeds(remainingCredit, 0) ? formatEuro(remainingCredit) : "nessuno";
    return {
      said: `Credito IVA da riportare dopo ${periodLabel(latest, context)}: ${credit}.`,
      lines: toPayIn(context).map((settlement) => paymentText(settlement, context)),
    };
  }
  if (!time && overdue) {
    const late = toPayIn(context, isOverdue);
    return {
      said: `IVA scaduta e non versata: ${late.length > 0 ? totalOf(late, leftOf) : "nessuna"}.`,
      lines: late.map((settlement) => paymentText(settlement, context)),
    };
  }
  if (!time) {
    const { said, lines } = paymentFigures(toPayIn(context), "IVA da versare, tutti i periodi", context);
    const verdict = paidVerdict(reading, {
      paid: sumMoney(context.vatSettlements, (one) => one.paid),
      open: sumMoney(
        toPayIn(context, (one) => !isRunning(one)),
        leftOf,
      ),
      overdue: sumMoney(toPayIn(context, isOverdue), leftOf),
    });
    return { verdict, said: lines.length > 0 ? said : `IVA da versare: niente${creditLeft}.`, lines };
  }
  if (isDueThen(reading)) {
    const open = toPayIn(context, (settlement) => isTaxDueBy(settlement, { dueTime }));
    const figures = paymentFigures(
      open,
      readLine(`IVA da versare, ${dueTime!.isUntil ? "entro " : ""}${dueTime!.period.label}`),
      context,
    );
    // Who pays every quarter has little in most months.
    const next = toPayIn(context, (one) => one.dueDate > dueTime!.period.to)[0];
    return context.companyCount === 1 && next
      ? { ...figures, said: `${figures.said} Poi ${paymentText(next, context)}.` }
      : figures;
  }
  const found = context.vatSettlements.filter((settlement) => settles(settlement, monthsOf(time.period), context));
  if (found.length === 0) return { said: `IVA ${time.period.label}: nessuna operazione nei dati visibili.`, lines: [] };
  return periodFigures(found, time.period, reading, context);
}

const vatSides = [
  [/\bvendit/, "vendite", ({ salesVat }: VatSettlement) => salesVat],
  [/\bacquist/, "acquisti", ({ purchaseVat }: VatSettlement) => purchaseVat],
] as const;

function periodFigures(
  found: VatSettlement[],
  { label }: AskedPeriod,
  reading: Reading,
  context: AiContext,
): VatFigures {
  const [paid, left] = [totalOf(found, (one) => one.paid), totalOf(found, leftOf)];
  const [only, ...others] = found;
  const name = others.length === 0 ? periodLabel(only!, context) : label;
  const { remainingCredit } = found.at(-1)!;
  const isOfOne = found.every(({ companyId }) => companyId === only!.companyId);
  const credit = isOfOne && exceeds(remainingCredit, 0) ? `, a credito ${formatEuro(remainingCredit)}` : "";
  const due =
    others.length === 0 && exceeds(only!.toPay, 0)
      ? ` entro il ${formatIsoDate(only!.dueDate)}${isOverdue(only!) ? ", gia scaduti" : ""}`
      : "";
  const sides = vatSides
    .filter(([form]) => form.test(reading.plain))
    .map(([, side, of]) => `sulle ${side} ${totalOf(found, of)}, `.replace("sulle acq", "sugli acq"));
  return {
    verdict: paidVerdict(reading, {
      paid: sumMoney(found, (one) => one.paid),
      open: sumMoney(found, leftOf),
      overdue: sumMoney(found.filter(isOverdue), leftOf),
    }),
    said: `IVA ${name}${found.some(isRunning) ? ", finora" : ""}: ${sides.join("")}dovuti ${totalOf(found, ({ owed }) => owed)}, versati ${paid}, restano ${left}${due}${credit}.`,
    lines: found.map((settlement) => balanceText(settlement, context)),
  };
}

export function vatAnswer(reading: Reading, context: AiContext): Answer {
  const { kpis, vatRegisters, vatLiquidations } = context;
  const figures = vatFigures(reading, context);
  if (!reading.time && /\b(stima\w*|presunt\w|previst\w)\b/.test(reading.plain)) {
    return {
      text: vatEstimate(
        context,
        toPayIn(context).map((settlement) => paymentText(settlement, context)),
      ),
    };
  }
  if (context.accountingRegime === "forfettario" && !figures) return { text: withoutVat };
  const open = vatLiquidations.filter(({ status }) => status !== "chiusa");
  const hasEntries = vatRegisters.length > 0;
  // Beside the figure that was asked for, that of another month only confuses.
  const estimate = figures
    ? "Registri"
    : `IVA stimata nel cruscotto ${formatEuro(kpis.vatPayable)} per ${kpis.periodLabel}; registri`;
  const lines = figures && figures.lines.length > 0 ? `\n${figures.lines.map((line) => `- ${line}`).join("\n")}\n` : "";
  return {
    verdict: figures?.verdict,
    said: figures?.said,
    parts: {
      situation: `${lines}${estimate} visibili ${vatRegisters.length}; liquidazioni ${vatLiquidations.length}, di cui ${open.length} non chiuse.`,
      missing: hasEntries
        ? "Per confermare servono completezza fatture, note di variazione, registri, detraibilita, reverse charge ed eventuale credito precedente."
        : figures
          ? "L'importo cambia con fatture e note non ancora registrate."
          : "Mancano registri IVA sufficienti per confermare la liquidazione.",
      action: open[0]
        ? `Apri la liquidazione ${open[0].period}, riconcilia registri e prima nota, poi sottoponila a verifica.`
        : "Genera la liquidazione del periodo solo dopo aver chiuso i documenti da registrare.",
      professional: professionalLine(context, !hasEntries || open.length > 0 || toPayIn(context, isOverdue).length > 0),
    },
  };
}
