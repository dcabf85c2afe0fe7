/*
 * Answers how much VAT came out of a period, as a sentence with detail lines and, where the
 * question calls for them, a short verdict and an amount. Most of the work runs through arisenIn,
 * which fetches the settlements, hands some questions on credit to other functions and words the
 * rest by whether one settlement or several were found. toPayNow calls it twice, for the running
 * period and the one before, and stillToArise covers a period that hasn't begun. The helpers
 * return undefined where they have nothing to say, and the next one in the chain gets its turn.
 */
import type { VatSettlement } from "../../../../shared/contracts";
import { addDaysIso, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { descending } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import { vatDueDate } from "../../../../shared/vat";
import type { AiContext } from "../context";
import { isOnlyInterest, isOverdue } from "../open-work";
import { type AskedPeriod, isOfMonths, isWithin, shifted } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import { unpaidAdvances } from "./due";
import { asksBothSides, debitOrCredit, isPast, notPaid, ofPayment, ofRunning, vatSides, wasPaid } from "./vat-asked";
import { creditFigures, whoOwes } from "./vat-credit";
import { advanceText, standingOf } from "./vat-due";
import {
  balanceText,
  isRunning,
  isToPay,
  leftOf,
  openText,
  ownersOf,
  periodLabel,
  settlementsOf,
  signed,
  sumsOf,
  totalOf,
  type VatFigures,
} from "./vat-periods";
import { asksWho, owedVerdict, paidVerdict } from "./verdict";

// The VAT that arose in a time: what it came to, and what is left of it.

/** "Quando pago l'IVA di dicembre?" in November is about the one to come. */
export function stillToArise(reading: Reading, { companies, companyCount }: AiContext): VatFigures | undefined {
  const { dueTime, plain } = reading;
  const [company] = companies.values();
  // The due date is worked out for a single company, so with several clients there is no one day
  // to name.
  if (!dueTime || !company || companyCount > 1 || !ofPayment.test(plain) || isPast.test(plain)) return undefined;
  const { period } = dueTime;
  // ISO dates compare as text. On 10 November the window ends on 11 January, so December and
  // January may still begin in it, but not February.
  const isNext = period.from > todayUtc() && period.from <= addDaysIso(todayUtc(), 62);
  if (!isNext || !isOfMonths(period)) return undefined;
  // The last month decides: for October to December the day is reckoned from December.
  const day = vatDueDate(company, period.to.slice(0, 7));
  return { said: `IVA ${period.label}: ancora da calcolare, si versa entro il ${formatIsoDate(day)}.`, lines: [] };
}

/**
 * Several settlements may be several months or several clients; both count as "others" and are
 * summed up, while a single one is told in detail.
 */
export function arisenIn(period: AskedPeriod, reading: Reading, context: AiContext): VatFigures {
  const found = settlementsOf(period, context);
  const [only, ...others] = found;
  if (!only) return { said: `IVA ${period.label}: nessuna operazione nei dati visibili.`, lines: [] };
  // "IVA a credito sugli acquisti" asks for the VAT on purchases, not for a credit that is left.
  const asksCredit = /\bcredit/.test(reading.plain) && !/\bacquist/.test(reading.plain);
  if (asksCredit && context.companyCount > 1 && asksBothSides.test(reading.plain)) {
    return whoOwes(`IVA ${period.label}`, found, context);
  }
  // A single settlement goes on below, where its remainingCredit is judged instead.
  if (asksCredit && others.length > 0) return creditFigures(reading, context, period.to);
  const soFar = found.some(isRunning) ? ", finora" : "";
  const name = `IVA ${others.length === 0 ? periodLabel(only, context) : period.label}${soFar}`;
  const sides = sidesText(found, reading);
  const standing = others.length > 0 ? standingOfAll(found, period, context) : standingOf(only, reading, context);
  const yearEnd = sides || others.length > 0 ? "" : yearEndText(only, reading, context);
  const left = sumMoney(found, leftOf);
  // With 1.000 owed and 600 of it left, a question on the present gets 600 as its amount, and
  // "quant'era l'IVA di ottobre?" gets 1.000.
  const isOpen = found.some(isToPay) && !isPast.test(plainText(reading.text));
  return {
    verdict: verdictOn(found, reading, context) ?? owedVerdict(reading, asksCredit ? only.remainingCredit : left),
    amount: isOpen ? left : sumMoney(found, ({ owed }) => owed),
    said: `${name}: ${sides ?? standing}.${yearEnd}`,
    lines: found.map((settlement) => balanceText(settlement, context)),
  };
}

/** The VAT on what was sold or bought, where it is asked for. */
function sidesText(found: readonly VatSettlement[], { plain }: Reading): string | undefined {
  const balance = sumMoney(found, (one) => one.balance);
  // Where VAT is owed, "l'IVA a credito" is that on what was bought.
  const other = balance > 0 ? ["sugli acquisti", "a credito"] : ["sulle vendite", "a debito"];
  // With a balance of 500 to pay, "iva a credito" brings up the purchases. With one of -500 it
  // means the balance itself, so no side is added for it. "A debito o a credito?" asks which of
  // the two it is.
  const isOfOther = plain.includes(`iva ${other[1]}`) && !debitOrCredit.test(plain);
  const sides = vatSides
    .filter(([form, side]) => form.test(plain) || (isOfOther && side === other[0]))
    .map(([, side, of]) => `${side} ${totalOf(found, of)}`);
  return sides.length > 0 ? `${sides.join(", ")}; saldo ${signed(balance)}` : undefined;
}

/** Several periods: of several clients, what each has still to pay, or else what each has paid. */
function standingOfAll(found: readonly VatSettlement[], { label }: AskedPeriod, context: AiContext): string {
  const open = found.filter(isToPay);
  const isOfSeveral = context.companyCount > 1;
  if (isOfSeveral && open.length > 0) return `da versare ${openText(open, label, context)}`;
  // For one company this is false, and for several it may be an empty text; both lead to the plain
  // sums.
  const payers = isOfSeveral && payersOf(found, context);
  return payers ? `versati ${payers}` : sumsOf(found);
}

function payersOf(found: readonly VatSettlement[], context: AiContext): string {
  const payers = found.filter(({ paid }) => exceeds(paid, 0));
  return ownersOf(payers, ({ paid }) => paid, context);
}

/**
 * The order is the priority: a sum that was asked for, debit or credit, who, whether it is paid,
 * and last "Non ancora".
 */
function verdictOn(found: readonly VatSettlement[], reading: Reading, context: AiContext): string | undefined {
  const left = sumMoney(found, leftOf);
  const paid = sumMoney(found, (one) => one.paid);
  // What is only interest stays out of the open and overdue sums, though it still counts in left.
  const unpaid = found.filter((one) => !isOnlyInterest(one));
  // One settlement exactly, which found[0]! below relies on.
  const isDebitOrCredit = found.length === 1 && debitOrCredit.test(plainText(reading.text));
  return (
    (found.length > 1 ? partAsked(reading, { left, paid }) : undefined) ??
    (isDebitOrCredit ? (found[0]!.balance < 0 ? "A credito" : "A debito") : undefined) ??
    whoseVerdict(found, reading, context) ??
    paidVerdict(reading, {
      paid,
      open: sumMoney(unpaid, leftOf),
      overdue: sumMoney(unpaid.filter(isOverdue), leftOf),
    }) ??
    (/\bgia\b/.test(reading.plain) && exceeds(left, 0) && !found.some(isOverdue) ? "Non ancora" : undefined)
  );
}

function whoseVerdict(found: readonly VatSettlement[], reading: Reading, context: AiContext): string | undefined {
  if (!asksWho(reading)) return undefined;
  const text = plainText(reading.text);
  const isOfSeveral = context.companyCount > 1;
  // "Chi l'ha gia versata?"
  if (isOfSeveral && /(?<!\bnon (?:\w+ )?)\b(?:ha|hanno) (?:gia )?(?:pagat|versat)/.test(text)) {
    // "Chi non l'ha versata?" doesn't get here, since the pattern refuses a "non" up to one word
    // earlier.
    return payersOf(found, context) || "Nessuno";
  }
  if (reading.overdue && !found.some((one) => isOverdue(one) && exceeds(one.toPay, 0))) return "Nessuno";
  // "Chi ce l'ha piu alta?"
  const [most] = isOfSeveral && /\bpiu\b/.test(text) ? found.toSorted(descending(({ owed }) => owed)) : [];
  // toSorted works on a copy, so the detail lines keep their order. Without "piu" or with one
  // client, most is undefined and verdictOn goes on.
  return most && `${context.companies.get(most.companyId)?.ragioneSociale}, ${formatEuro(most.owed)}`;
}

/** What was paid ahead in December, or is to be, is taken off the end of that year. */
function yearEndText({ period, companyId }: VatSettlement, reading: Reading, context: AiContext): string {
  const year = Number(todayUtc().slice(0, 4));
  if (period === `${year}-12`) return advanceText({ ...reading, dueTime: undefined }, context);
  // In January 2026 an unpaid advance is mentioned for "2025-12", but no longer for "2024-12".
  const advance = unpaidAdvances(context).find((one) => one.companyId === companyId);
  return period === `${year - 1}-12` && advance
    ? ` L'acconto di dicembre, ${formatEuro(advance.amount)}, non risulta versato: se e stato pagato, si toglie.`
    : "";
}

/**
 * "L'IVA del trimestre", "di questo mese": until the one before is due, that is the one to be paid. What the time that
 * runs has come to stands beside it.
 */
export function toPayNow(reading: Reading, context: AiContext): VatFigures | undefined {
  const { period } = reading.time!;
  // Needs reading.time, which the caller has to have checked.
  if (!ofRunning.test(plainText(reading.text)) || !isWithin(period, todayUtc())) return undefined;
  const before = shifted(period, -1);
  if (!settlementsOf(before, context).some(isToPay)) return undefined;
  const [last, running] = [arisenIn(before, reading, context), arisenIn(period, reading, context)];
  // A single settlement that isn't overdue keeps the earlier period in front.
  const isLate = settlementsOf(before, context).every(isOverdue);
  const [first, other] = isLate ? [running, last] : [last, running];
  // The verdict belongs to the period told first, and no amount is given, as there are two.
  return { verdict: first.verdict, said: `${first.said} ${other.said}`, lines: [...first.lines, ...other.lines] };
}

/** Of several periods the sum that was asked for: "quanto mi manca da versare?", "quanta ne ho versata?" */
function partAsked({ plain }: Reading, { left, paid }: { left: number; paid: number }): string | undefined {
  if (!/\bquant\w+\b/.test(plain)) return undefined;
  if (/\b(?:manc|rest|riman)\w+/.test(plain)) return formatEuro(left);
  // "Quanta non ne ho versata?" also speaks of paying, so the negation has to be ruled out before
  // the paid sum is given.
  return wasPaid.test(plain) && !notPaid.test(plain) ? formatEuro(paid) : undefined;
}
