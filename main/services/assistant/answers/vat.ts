/*
 * Answers questions on VAT: what arose in a period, what is due, what was paid, the credit, and
 * how months compare. Punctuality and taxable amounts are handed to their own answers first; for
 * the rest vatFigures chooses the figures, and vatAnswer wraps them in a verdict, an amount and
 * the explanatory parts. The choice is a chain of attempts in which undefined means "not this
 * one", so their order is the priority between meanings. The question is reworded before that
 * chain, and later steps test the reworded text.
 */
import { dateIso, taxDueDate, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import type { AiContext } from "../context";
import { isOverdue } from "../open-work";
import { ofUsual } from "../reading/conditions";
import { isWithin, monthsOf, shifted } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { asksForItsDay, asksWhy } from "../reading/taxes";
import type { AskedTime } from "../reading/times";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import type { Answer } from "./answer";
import { vatEstimate, withoutVat } from "./company-data";
import { isInBound } from "./comparison";
import { readLine } from "./invoices";
import { professionalLine } from "./parts";
import { punctualityAnswer } from "./punctual";
import { arisenIn, stillToArise, toPayNow } from "./vat-arisen";
import { isPast, notPaid, ofRunning, senseOf, wasPaid, withoutDays, withoutToday } from "./vat-asked";
import { creditFigures } from "./vat-credit";
import { allToPay, dueThen } from "./vat-due";
import { compared, monthByMonth, mostOwed, ofToPay, reasonsOf } from "./vat-over-time";
import { paidThen } from "./vat-paid";
import { paymentText, settlementsOf, settles, toPayIn, type VatFigures } from "./vat-periods";
import { vatRatesAnswer } from "./vat-rates";
import { amountVerdict, asksWhen, asksWho, asksYesOrNo, sinceVerdict } from "./verdict";

// The VAT of a period and what of it is to be paid, as its settlement says.

/** "Si versa a giugno?" after the VAT of a month is asked of that one. */
function whetherThen(reading: Reading, context: AiContext): VatFigures | undefined {
  // Applies only to a question on the day of payment that follows one on the VAT arisen in some
  // period; otherwise undefined lets ofTime go on with its usual choice.
  const { itself, before, dueTime } = reading;
  const isAsked = asksForItsDay.test(itself?.plain ?? "");
  if (!isAsked || before?.topic !== "vat" || !before.time || senseOf(before) !== "arisen") return undefined;
  // A yes or no needs one due date, so a period with no settlement or with several isn't answered
  // here.
  const [only, ...others] = settlementsOf(before.time.period, context);
  if (!only || others.length > 0) return undefined;
  const figures = arisenIn(before.time.period, { ...reading, time: before.time }, context);
  // The figures are those of the period asked before, while the verdict sets its due date against
  // the time asked now. VAT due on 16 June gives "Si" for June and "No" for July. dueTime is taken
  // to be set, as the caller comes here only for the sense "due".
  return { ...figures, verdict: isWithin(dueTime!.period, only.dueDate) ? "Si" : "No" };
}

/** The question as it is meant after the one before, and with what is asked of each month. */
function asMeant(whole: Reading): Reading {
  // "E a debito?", "quindi pago?" after the credit
  const own = plainText(whole.text);
  // The words of the question itself are tested, and not those it takes over from the one before.
  const isOfDebt = whole.goesOnFrom !== undefined && !/\bcredit/.test(own) && /\b(?:debit|pag|vers|dev)\w*/.test(own);
  // A "credito" carried over would otherwise send withoutTime or ofTime to the credit figures,
  // although the debt is meant now.
  const asked = isOfDebt ? { ...whole, plain: whole.plain.replace(/\b(?:a )?credit\w\b/g, "") } : whole;
  // "L'IVA piu alta dell'anno" is that of a month.
  const extreme = /\bpiu (?:(alt\w|car\w|salat\w)|bass\w)\b(?! (?:di|del))/.exec(asked.plain);
  if (!extreme || asked.time?.comparedWith) return asked;
  // A word for the usual amount wins over the extreme. "Alta", "cara" and "salata" fill the group
  // and give "most"; "bassa" leaves it empty and gives "least".
  return { ...asked, each: ofUsual.test(own) ? "average" : extreme[1] ? "most" : "least" };
}

function annualBalance(reading: Reading): VatFigures | undefined {
  const isAsked = /\bsaldo\b/.test(reading.plain) && /\bannual/.test(plainText(reading.text)) && asksWhen(reading);
  if (!isAsked) return undefined;
  const year = Number(todayUtc().slice(0, 4));
  // ISO dates compare correctly as strings. In May this year's day in March is past, so next
  // year's is found; that second candidate is why `due` can be taken as set below.
  const due = [year, year + 1].map((one) => taxDueDate(dateIso(one, 3, 16))).find((day) => day >= todayUtc());
  return { said: `Saldo IVA annuale: si versa entro il ${formatIsoDate(due!)}.`, lines: [] };
}

/** Why it is so much, who owes most, and what it comes to month by month. */
function acrossPeriods(reading: Reading, context: AiContext): VatFigures | undefined {
  const { time, plain, each } = reading;
  const text = plainText(reading.text);
  // reasonsOf may find nothing to explain, and the question then goes on to the checks below.
  const reasons = asksWhy.test(text) && !notPaid.test(plain) ? reasonsOf(reading, context) : undefined;
  if (reasons) return reasons;
  // Ranking who owes most needs several companies and no period. A question on credit is left to
  // the later steps.
  if (!time && context.companyCount > 1 && asksWho(reading) && /\bpiu\b/.test(plain) && !/\bcredit/.test(plain))
    return mostOwed(context);
  // A time within one month has nothing to be split into, so it goes by month only where the usual
  // amount is asked for.
  const isByMonth = each && (!time || ofUsual.test(text) || monthsOf(time.period).length > 1);
  return isByMonth ? monthByMonth(reading, context) : undefined;
}

function withoutTime(reading: Reading, context: AiContext): VatFigures {
  const { pick, plain } = reading;
  // Credit comes before the payment checks, so a question with both words is answered with the
  // credit.
  if (/\bcredit/.test(plain)) return creditFigures(reading, context);
  // A past payment is meant only if the latest one is picked or a word like "quanto" or "quando"
  // stands beside it; "ho pagato l'IVA?" alone goes to what is still to be paid.
  const asksHowMuch =
    (wasPaid.test(plain) || (pick === "latest" && isPast.test(plain))) &&
    (pick === "latest" || /\b(?:quant\w|quando|qual[ei]?)\b/.test(plain));
  // "Ha pagato l'IVA? Quant'era?" is the one that isn't paid.
  const own = reading.itself?.plain ?? plain;
  const isOfOpen = /\bquant/.test(own) && !wasPaid.test(own) && toPayIn(context, isOverdue).length > 0;
  // What isn't clearly about a past payment ends with all that is to be paid, also whenever the
  // question says "not paid".
  return asksHowMuch && !isOfOpen && !notPaid.test(plain) ? paidThen(reading, context) : allToPay(reading, context);
}

function vatFigures(whole: Reading, context: AiContext): VatFigures | undefined {
  // Without settlements there are no figures at all, and vatAnswer falls back on the dashboard
  // estimate or on the text for those without VAT.
  if (context.vatSettlements.length === 0) return undefined;
  const reading = asMeant(whole);
  const figures = annualBalance(reading) ?? acrossPeriods(reading, context);
  if (figures) return figures;
  return reading.time ? ofTime(reading, reading.time, context) : withoutTime(reading, context);
}

function ofTime(reading: Reading, time: AskedTime, context: AiContext): VatFigures {
  const { plain } = reading;
  // Checked before the comparison and the sense, so the latest payment is looked up even where a
  // time is named.
  if (reading.pick === "latest" && /\b(?:versament|pagament)/.test(plain)) return paidThen(reading, context);
  if (time.comparedWith) return compared(ofToPay(reading), context);
  // "L'IVA del trimestre l'ho pagata?" can't be that of the one that runs.
  if (wasPaid.test(plain) && ofRunning.test(plainText(reading.text)) && isWithin(time.period, todayUtc())) {
    // Only the period handed over moves back; the reading keeps the time that was asked.
    return arisenIn(shifted(time.period, -1), reading, context);
  }
  const sense = senseOf(reading);
  const isThen = sense === "due" ? whetherThen(reading, context) : undefined;
  if (isThen) return isThen;
  // The end of the due time is passed on, so that the credit is asked for up to then.
  if (sense === "due" && /\bcredit/.test(plain)) return creditFigures(reading, context, reading.dueTime!.period.to);
  // Each sense that senseOf can return needs its function here.
  const figures = { due: dueThen, paid: paidThen, arisen: toPayNow }[sense];
  // The first two may find nothing. arisenIn comes last because it returns figures in any case, so
  // a question with a time doesn't end empty.
  return figures(reading, context) ?? stillToArise(reading, context) ?? arisenIn(time.period, reading, context);
}

export function vatAnswer(whole: Reading, context: AiContext): Answer {
  // Punctuality is given the whole reading, before mentions of today and of days are taken out for
  // the rest.
  const punctuality = punctualityAnswer(whole, context, "iva");
  if (punctuality) return punctuality;
  const reading = withoutDays(withoutToday(whole));
  // "Acquisti di dicembre, imponibile e IVA"
  if (reading.time && /\bimponibil/.test(plainText(reading.text))) return vatRatesAnswer(reading, context);
  const { kpis, vatRegisters, vatLiquidations } = context;
  const figures = vatFigures(reading, context);
  // Asking for the estimate, with no time named, overrides figures already found and comes before
  // the check of the regime.
  if (!reading.time && /\b(stima\w*|presunt\w|previst\w)\b/.test(reading.plain)) {
    return {
      text: vatEstimate(
        context,
        toPayIn(context).map((settlement) => paymentText(settlement, context)),
      ),
    };
  }
  // Even under this regime, figures that were found are told; the fixed text is only for when
  // there are none.
  if (context.accountingRegime === "forfettario" && !figures) return { text: withoutVat };
  const open = vatLiquidations.filter(({ status }) => status !== "chiusa");
  const asked = reading.time && monthsOf(reading.time.period);
  // With a period asked for, only overdue settlements of its months count. `others` matters
  // because "da 12 giorni" can be said of a single due date, not of several.
  const [late, ...others] = toPayIn(context, (one) => isOverdue(one) && (!asked || settles(one, asked, context)));
  const hasEntries = vatRegisters.length > 0;
  const registers = `registri visibili ${vatRegisters.length}; liquidazioni ${vatLiquidations.length}, di cui ${open.length} non chiuse.`;
  // Each entry brings its own line break, and without entries the result is an empty string, which
  // the next steps use to tell whether a list is there.
  const lines = (figures?.lines ?? []).map((line) => `\n- ${line}`).join("");
  // Beside the figure that was asked for, that of another month only confuses, and so do registers that nobody keeps.
  const kept = hasEntries || vatLiquidations.length > 0 ? `${lines && "\n"}${readLine(registers)}` : "";
  // The verdict is the first that applies: the amount named in the question against the one found,
  // the verdict of the figures, the days of delay, then the bare amount. An amount of zero counts
  // as known in the first check, since only undefined is excluded.
  return {
    verdict:
      // "L'IVA di settembre era 215,72?"
      (reading.amount && figures?.amount !== undefined && asksYesOrNo(reading)
        ? isInBound(reading.amount, figures.amount, reading)
        : undefined) ??
      figures?.verdict ??
      (late && others.length === 0 ? sinceVerdict(reading, late.dueDate) : undefined) ??
      (figures?.amount === undefined ? undefined : amountVerdict(reading, figures.amount)),
    said: figures?.said,
    amount: figures?.amount,
    parts: {
      situation: figures
        ? lines + kept || "nessun altro importo nei dati visibili."
        : `IVA stimata nel cruscotto ${formatEuro(kpis.vatPayable)} per ${kpis.periodLabel}; ${registers}`,
      missing: hasEntries
        ? "Per confermare servono completezza fatture, note di variazione, registri, detraibilita, reverse charge ed eventuale credito precedente."
        : figures
          ? "L'importo di un periodo cambia solo se mancano fatture o note di quei mesi."
          : "Mancano registri IVA sufficienti per confermare la liquidazione.",
      action: open[0]
        ? `Apri la liquidazione ${open[0].period}, riconcilia registri e prima nota, poi sottoponila a verifica.`
        : "Genera la liquidazione del periodo solo dopo aver chiuso i documenti da registrare.",
      professional: professionalLine(context, !hasEntries || open.length > 0 || toPayIn(context, isOverdue).length > 0),
    },
  };
}
