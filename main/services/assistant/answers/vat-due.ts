/*
 * Answers what VAT is to be paid, in all or by a day, and how a single period stands. Each answer
 * filters the context's settlements, sums what is left of them and builds a verdict, a sentence
 * and lines from the same selection. allToPay takes everything open and turns to the credit when
 * there is nothing; dueThen takes a span of time and hands one that is over to wasDueThen, since
 * by then what was paid matters too. Advances aren't settlements, so they are fetched apart and
 * added to the sentence by advanceText.
 */
import { isFlatRate } from "../../../../shared/companies";
import type { VatSettlement } from "../../../../shared/contracts";
import { dateIso, monthLabel, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { ascending, groupBy } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import { vatDueDate } from "../../../../shared/vat";
import type { AiContext } from "../context";
import { isOverdue } from "../open-work";
import type { AskedPeriod } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { formatIsoDate } from "../text";
import { dueText, interestText, isTaxDueBy, lateText, vatAdvances } from "./due";
import { readLine } from "./invoices";
import { notPaid } from "./vat-asked";
import { creditFigures } from "./vat-credit";
import { paidOn } from "./vat-paid";
import {
  balanceText,
  isRunning,
  leftOf,
  owedText,
  ownersOf,
  paymentText,
  periodLabel,
  signed,
  sumsOf,
  termOf,
  toPayIn,
  totalOf,
  type VatFigures,
} from "./vat-periods";
import { amountVerdict, asksWhen, asksWho, owedVerdict, paidVerdict, sinceVerdict } from "./verdict";

// The VAT that is to be paid, by some day or in all.

export function allToPay(reading: Reading, context: AiContext): VatFigures {
  // A question about late or unpaid VAT narrows the list to what is overdue, and also leaves out
  // the credit, the advance and the coming deadline.
  const isLate = reading.overdue !== undefined || notPaid.test(reading.plain);
  const open = toPayIn(context, isLate ? isOverdue : undefined);
  const label = isLate ? "IVA scaduta e non versata" : "IVA da versare";
  // The running period is kept out of the amount and of the paid verdict, as it may still change,
  // but stays in the sentence and in the owed verdict. With 300 left of a closed month and 120 so
  // far in this one, amount is 300 while owedVerdict gets 420.
  const ofOver = open.filter((one) => !isRunning(one));
  const amounts = {
    paid: sumMoney(context.vatSettlements, (one) => one.paid),
    open: sumMoney(ofOver, leftOf),
    overdue: sumMoney(open.filter(isOverdue), leftOf),
  };
  // Whoever has nothing to pay may have something left.
  const credit =
    open.length === 0 && !isLate && context.companyCount === 1 ? creditFigures(reading, context) : undefined;
  // With nothing open, creditFigures returns lines only if a credit is left, so their count
  // decides whether its sentence is added.
  const hasCredit = credit !== undefined && credit.lines.length > 0;
  // Settlements and advances compete for the nearest deadline that hasn't passed. Only an advance
  // has a title, and that is how the term below tells them apart.
  const [next] = [...open, ...vatAdvances(reading, context)]
    .filter((one) => !isOverdue(one))
    .sort(ascending(({ dueDate }) => dueDate));
  // Overdue VAT comes before any coming deadline, unless the question asks for the next one.
  const late = /\bprossim/.test(reading.plain) ? undefined : open.find(isOverdue);
  const term = late
    ? `Subito, scadeva il ${formatIsoDate(late.dueDate)}`
    : next &&
      `Entro il ${formatIsoDate(next.dueDate)}${"title" in next ? ` l'acconto, ${formatEuro(next.amount)}` : ""}`;
  const day = (late && sinceVerdict(reading, late.dueDate)) ?? (asksWhen(reading) && !isLate ? term : undefined);
  // The first verdict that isn't undefined wins, so a day goes before the answers on payment and
  // amount.
  return {
    verdict:
      day ??
      paidVerdict(reading, amounts) ??
      owedVerdict(reading, sumMoney(open, leftOf)) ??
      amountVerdict(reading, sumMoney(open, leftOf)),
    amount: sumMoney(ofOver, leftOf),
    said: `${label}: ${open.length === 0 ? (asksWho(reading) ? "nessuno" : "niente") : owedText(open, context)}.${hasCredit ? ` ${credit.said}` : ""}${isLate ? "" : advanceText(reading, context)}${interestText(context)}`,
    lines: hasCredit ? credit.lines : open.map((settlement) => paymentText(settlement, context)),
  };
}

/** What is paid ahead in December, and taken off what the end of the year comes to. */
export function advanceText(reading: Reading, context: AiContext): string {
  const advances = vatAdvances(reading, context);
  const [first] = advances;
  if (!first) return "";
  const whose = ({ companyName, amount }: (typeof advances)[number]) =>
    `${context.companyCount > 1 ? `${companyName} ` : ""}${formatEuro(amount)}`;
  // Title and day are taken from the first advance and stand for them all; only the amounts are
  // told one by one. The leading space lets the text follow a full stop, and callers can append it
  // unchecked because it is empty without advances.
  return ` ${first.title}, entro il ${formatIsoDate(first.dueDate)}: ${advances.map(whose).join(", ")}, da togliere poi dall'IVA di fine anno.`;
}

/** What falls due in a time. What was due before it stands by itself, unless all is asked for up to some day. */
export function dueThen(reading: Reading, context: AiContext): VatFigures {
  const { isUntil, period } = reading.dueTime!;
  // A span that ends today isn't over yet and stays here. The caller must have made sure that
  // dueTime is set.
  if (period.to < todayUtc() && !isUntil) return wasDueThen(reading, context);
  const open = toPayIn(context, (settlement) => isTaxDueBy(settlement, reading));
  // Asked for December, a settlement due on 16 November is earlier: it is told in a sentence of
  // its own and kept out of the sum. Asked for all up to December, nothing is earlier and it
  // counts as due.
  const isEarlier = ({ dueDate }: VatSettlement) => !isUntil && dueDate < period.from;
  const [earlier, due] = [open.filter(isEarlier), open.filter((one) => !isEarlier(one))];
  const advances = vatAdvances(reading, context);
  // The advance is part of this sum but not of the amounts in words, since advanceText tells it
  // separately: 400 due and an advance of 150 give 550 here and 400 in the sentence.
  const owed = sumMoney(due, leftOf) + sumMoney(advances, ({ amount }) => amount);
  // A single settlement that isn't overdue is spelled out with its period and term; several, or a
  // late one, go through owedText, which groups them by how they stand.
  const amounts =
    due.length === 0
      ? advances.length > 0
        ? "solo l'acconto"
        : "niente finora"
      : context.companyCount > 1
        ? ownersOf(due, leftOf, context)
        : due.length === 1 && !isOverdue(due[0]!)
          ? `${isRunning(due[0]!) ? "finora " : ""}${totalOf(due, leftOf)}, ${periodLabel(due[0]!, context)}, ${termOf(due[0]!)}`
          : owedText(due, context);
  // Who pays every quarter has little in most months.
  const next =
    context.companyCount === 1 && toPayIn(context, (one) => one.dueDate > period.to && !open.includes(one))[0];
  const isToCome = due.length + advances.length === 0 && period.from > todayUtc();
  // Each piece is false, undefined or empty when it doesn't apply, and is then dropped before
  // joining. The others bring their own leading space.
  const more = [
    isToCome && toComeText(period, context),
    advanceText(reading, context),
    earlier.length > 0 && ` Gia scaduti da prima: ${totalOf(earlier, leftOf)}.`,
    next && ` Poi ${paymentText(next, context)}.`,
  ];
  return {
    verdict:
      paidVerdict(reading, {
        paid: 0,
        open: owed,
        overdue: sumMoney(due.filter(isOverdue), leftOf),
      }) ??
      owedVerdict(reading, owed) ??
      (asksWhen(reading) && due.length === 1 && !/\bquant/.test(reading.plain)
        ? `Entro il ${formatIsoDate(due[0]!.dueDate)}`
        : undefined),
    amount: owed,
    said: `${readLine(`IVA da versare, ${dueText(reading.dueTime!)}`)}: ${amounts}.${more.filter(Boolean).join("")}`,
    lines: open.map((settlement) => paymentText(settlement, context)),
  };
}

/** What fell due in a time that is over, and whether it was paid. */
function wasDueThen(reading: Reading, context: AiContext): VatFigures {
  const { period } = reading.dueTime!;
  // Settlements already paid are kept here, unlike in toPayIn, because the answer has to say
  // whether they were paid. Only dueTime is passed on, so the rest of the question doesn't affect
  // the choice.
  const found = context.vatSettlements.filter(
    (one) => exceeds(one.owed, 0) && isTaxDueBy(one, { dueTime: reading.dueTime }),
  );
  // This tests what is left directly instead of using isToPay, so a settlement with nothing but
  // interest left still counts as open.
  const open = found.filter((one) => exceeds(one.toPay, 0));
  const [only, ...others] = found;
  const ofPeriod = only && others.length === 0 ? `IVA ${periodLabel(only, context)}, ` : "IVA ";
  const day = only && others.length === 0 ? `il ${formatIsoDate(only.dueDate)}` : period.label;
  const label = `${ofPeriod}con scadenza ${day}`;
  // The span ended before today, so what is open of it is taken as overdue as well and both get
  // the same sum.
  const amounts = {
    paid: sumMoney(found, ({ paid }) => paid),
    open: sumMoney(open, leftOf),
    overdue: sumMoney(open, leftOf),
  };
  // The rest of what was found. Debtors are listed with what they have left, those who have paid
  // with what they owed.
  const settled = found.filter((one) => !exceeds(one.toPay, 0));
  const byOwner = [
    open.length > 0 && `non ancora versata da ${ownersOf(open, leftOf, context)}`,
    settled.length > 0 && `versata da ${ownersOf(settled, ({ owed }) => owed, context)}`,
  ];
  const standing =
    context.companyCount > 1
      ? byOwner.filter(Boolean).join("; ")
      : only && others.length === 0
        ? standingOf(only, reading, context)
        : sumsOf(found);
  return {
    verdict:
      paidVerdict(reading, amounts) ??
      (asksWho(reading) && notPaid.test(reading.plain) && !open[0] ? "Nessuno" : undefined),
    said: `${label}: ${found.length === 0 ? "niente da versare" : standing}.`,
    lines: found.map((settlement) => balanceText(settlement, context)),
  };
}

/** What falls due then of a month that hasn't begun. */
function toComeText({ from }: AskedPeriod, { companies, companyCount }: AiContext): string {
  const [year, month] = from.split("-").map(Number) as [number, number];
  const texts = [...companies.values()].flatMap((company) => {
    // Goes back up to three months, nearest first, for one that hasn't begun and whose VAT falls
    // due in the month asked about. In October, asked about December, it tries 2026-11 first and
    // keeps it if its due date starts with 2026-12.
    const settled = [1, 2, 3]
      .map((back) => dateIso(year, month - back, 1).slice(0, 7))
      .find((one) => one > todayUtc().slice(0, 7) && vatDueDate(company, one).startsWith(from.slice(0, 7)));
    if (!settled || isFlatRate(company, from)) return [];
    const day = formatIsoDate(vatDueDate(company, settled));
    const text = `L'IVA di ${monthLabel(settled)}, ancora da calcolare, si versa entro il ${day}`;
    return [{ text, name: company.ragioneSociale }];
  });
  // Companies with the same month and day yield the same text, so they share one sentence with
  // their names in brackets.
  return [...groupBy(texts, ({ text }) => text)]
    .map(([text, those]) => ` ${text}${companyCount > 1 ? ` (${those.map(({ name }) => name).join(", ")})` : ""}.`)
    .join("");
}

/** One period: the day first, for whoever asks for it. */
export function standingOf(settlement: VatSettlement, reading: Reading, context: AiContext): string {
  const { owed, paid, toPay, balance, remainingCredit, dueDate } = settlement;
  // The order of the tests matters: something left, then something owed but nothing left, which
  // means paid in full, and last nothing owed. Owed 500 with 200 paid leaves 300, and all three
  // are told.
  if (exceeds(toPay, 0)) {
    if (exceeds(paid, 0)) {
      const day = asksWhen(reading) ? paidOn(settlement, context) : "";
      return `dovuti ${formatEuro(owed)}, versati ${formatEuro(paid)}${day}, restano ${formatEuro(toPay)} ${termOf(settlement)}`;
    }
    // Empty unless overdue, so it also serves below as the switch between the wording for a day
    // gone by and one to come.
    const late = isOverdue(settlement) ? lateText({ amount: toPay, dueDate }) : "";
    if (!asksWhen(reading)) return `da versare ${formatEuro(toPay)} ${termOf(settlement)}${late}`;
    return `${late ? "andava versata" : "si versa"} entro il ${formatIsoDate(dueDate)}, ${late ? "restano da pagare " : ""}${formatEuro(toPay)}${late}`;
  }
  if (exceeds(owed, 0)) return `${formatEuro(owed)}, versati${paidOn(settlement, context)}`;
  const credit = exceeds(remainingCredit, 0) ? `, credito da riportare ${formatEuro(remainingCredit)}` : "";
  // A running period with nothing to pay so far still gets its day when the question is when, as
  // its balance may change.
  const day = isRunning(settlement) && asksWhen(reading) ? `si versa entro il ${formatIsoDate(dueDate)}; per ora ` : "";
  return `${day}niente da versare, saldo ${signed(balance)}${credit}`;
}
