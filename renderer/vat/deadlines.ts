/*
 * Builds the reminder line and the row of figures about VAT that is due or overdue.
 * renderVatDeadlines finds the period from the first day of the filters, periodFigures gathers its
 * amounts once, and the helpers all judge by that one object, so tone, amount and reminders agree.
 * Payment forms come from the company's cash documents, arrears from the overdue VAT and the other
 * late taxes. Nothing here changes the state; the buttons only carry the tax and period that a new
 * form should start from.
 */
import { isUnpaidForm } from "../../shared/cash";
import type { CashLedgerDocument, Company, TaxAccount, TaxId, VatPeriod } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { descending } from "../../shared/lists";
import { sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { standing } from "../../shared/reversal";
import { paysVat } from "../../shared/taxes";
import { counted } from "../../shared/text";
import {
  isFlatRatePeriod,
  lipeDueDate,
  vatDueDate,
  vatPeriodEnd,
  vatPeriodLabel,
  vatPeriodMonths,
} from "../../shared/vat";
import { activeCompanyCashDocuments, scopeToBooks } from "../records/active-client";
import { advanceAmount, lateTaxes, overdueVat } from "../records/open-taxes";
import { appState } from "../records/state";
import { actionLine, type Figure, figures, pill, type Tone } from "../ui/components";
import { humanizeCode } from "../ui/format";
import { html, type Markup } from "../ui/html";
import { waitingCreditFigure } from "./opening-credit";
import { resolveVatPeriod, vatPeriodName, vatPeriodOf, vatPeriodStart } from "./periods";
import { entriesBetween } from "./registers";

// What is due to the tax office for the period that the chosen days begin in, and what is overdue of the others.

/** The forms with which a company pays VAT, the one that is due last before the others. */
const vatForms = remembered((documents: CashLedgerDocument[]) =>
  standing(documents)
    .filter((form) => paysVat(form))
    .sort(descending(({ dueDate, date }) => dueDate || date)),
);

/**
 * What can also be said of a period without a record. The fields left out have no default in
 * nothingDue, so code that reads them from here does not compile.
 */
type Due = Omit<VatPeriod, "companyId" | "period" | "salesVat" | "purchaseVat" | "balance" | "interestToPay">;

/** For a period that nothing is known of. */
const nothingDue: Omit<Due, "dueDate"> = {
  earlierCredit: 0,
  interest: 0,
  owed: 0,
  paid: 0,
  toPay: 0,
  remainingCredit: 0,
  isPaid: false,
};

/**
 * Expects the first month of a VAT period, as vatPeriodStart gives it.
 */
function periodFigures(company: Company, period: string) {
  const months = vatPeriodMonths(company, period);
  // Day 31 closes every month, short ones too: as text, 2026-06-30 comes before 2026-06-31. For
  // the second quarter the range is 2026-04-01 to 2026-06-31.
  const entries = entriesBetween(scopeToBooks(appState.vatRegisters), `${months[0]}-01`, `${months.at(-1)}-31`, "all");
  // Without a record all amounts are zero and only the due date is worked out, so such a period
  // can never be late.
  const due: Due = vatPeriodOf(company, period) ?? { ...nothingDue, dueDate: vatDueDate(company, period) };
  // ISO dates compare as text. The due date itself is still in time: with 2026-05-18 as due date,
  // the period is late from 2026-05-19.
  const isLate = due.toPay > 0 && due.dueDate < todayUtc();
  // The period must come after the spread. A record goes by its last month, the figures by the
  // first: for the second quarter 2026-04 replaces 2026-06.
  return { ...due, period, entries, isLate, flatRate: isFlatRatePeriod(company, period) };
}

type PeriodFigures = ReturnType<typeof periodFigures>;

/** At the beginning of a month the VAT of the last one is still to be paid: nothing is in order before that. */
function openBefore(period: string): VatPeriod | undefined {
  // Records go by their last month and the argument is a first month, so the period never finds
  // itself: for the second quarter 2026-03 is before 2026-04, while its own 2026-06 is not.
  return scopeToBooks(appState.vatPeriods).find((one) => one.toPay > 0 && one.period < period);
}

/**
 * The order decides. Late comes before merely unpaid, since a late period also has something to
 * pay, and an advance keeps the period amber even when toPay is 0. Green therefore means that
 * nothing of this period is waiting; renderVatDeadlines relies on that when it looks for earlier
 * ones.
 */
function verdict(figures: PeriodFigures): { tone: Tone; text: string } {
  const { toPay, isPaid, isLate, flatRate, advance } = figures;
  if (isLate) return { tone: "red", text: "attenzione" };
  if (toPay > 0 || advance) return { tone: "amber", text: "da versare" };
  if (isPaid) return { tone: "green", text: "versata" };
  return { tone: "green", text: flatRate ? "regime forfettario" : "credito/ok" };
}

function nameOf(company: Company, period: string): string {
  // Only the label of a quarter has a second word; without one the period is a month.
  const [, quarter] = vatPeriodLabel(company, period).split(" ");
  return quarter ? `IVA trimestrale ${quarter}` : `IVA mensile ${period}`;
}

function amountOf({ toPay, isPaid, dueDate, flatRate, advance }: PeriodFigures): string {
  // An advance has its own amount and due date, and they take the place of those of the period.
  if (advance) return `${advanceAmount(advance)} - ${formatDate(advance.dueDate)}`;
  // A flat-rate company can still owe VAT or have paid it, so both are ruled out before the period
  // is called not foreseen.
  if (toPay === 0 && !isPaid && flatRate) return "non prevista";
  return `${toPay > 0 ? formatEuro(toPay) : isPaid ? "versata" : "credito"} - ${formatDate(dueDate)}`;
}

/** How the amount comes about: what was taken off and paid, and what is in it besides the tax. */
function accountNotes(figures: PeriodFigures) {
  // The last two amounts are missing from most periods' type requirements, being optional, and
  // count as 0 when absent.
  const { earlierCredit, interest, owed, paid, remainingCredit, missedAdvance = 0, enteredInNewYear = 0 } = figures;
  // Each part is either a text or false, and the filter drops the latter. With 300 owed and 100
  // paid, the note names 100 of 300. The credit to carry forward is named only where no earlier
  // credit is, so one note never shows two credits.
  return [
    earlierCredit > 0 && `Credito periodi precedenti ${formatEuro(earlierCredit)}`,
    interest > 0 && `Interessi 1% ${formatEuro(interest)}`,
    paid > 0 && `Versati ${formatEuro(paid)} di ${formatEuro(owed)}`,
    missedAdvance > 0 && `Acconto non versato ${formatEuro(missedAdvance)}`,
    enteredInNewYear > 0 &&
      `Acquisti registrati da gennaio ${formatEuro(enteredInNewYear)}: se arrivati da gennaio, si detraggono nel nuovo anno`,
    earlierCredit === 0 && remainingCredit > 0 && `Credito da riportare ${formatEuro(remainingCredit)}`,
  ].filter(Boolean);
}

function titlesOf(taxes: TaxAccount[]): string {
  return taxes.map(({ title }) => title).join(", ");
}

/** What is to be done, in a few words each. */
function remindersOf(ofPeriod: PeriodFigures, open: number, isOverdue: boolean, others: TaxAccount[]) {
  // The payment reminder goes from the most pressing to the least: an advance, an amount to pay, a
  // payment already made, and last a credit to check.
  const { entries, toPay, isPaid, flatRate, advance } = ofPeriod;
  const payment = advance
    ? "versare l'acconto IVA"
    : toPay > 0
      ? "preparare F24 IVA"
      : isPaid
        ? "F24 IVA versato"
        : "verificare credito IVA";
  const papers = entries.length > 0 ? "controllare registri vendite/acquisti" : "caricare documenti IVA del periodo";
  // Open forms are counted first; the general reminder about overdue VAT appears only when no form
  // is open, so the same debt is not mentioned twice.
  const overdue = [
    open > 0 ? `${open} F24 IVA da chiudere` : isOverdue && "versare l'IVA scaduta",
    others.length > 0 && `versare i tributi scaduti (${titlesOf(others)})`,
  ].filter(Boolean);
  // A flat-rate company with nothing to pay gets one reminder in place of payment and papers. The
  // arrears, or the word that there are none, and the advice on late payment follow in either
  // case.
  return [
    ...(flatRate && toPay === 0 ? ["verificare solo operazioni fuori regime"] : [payment, papers]),
    ...(overdue.length > 0 ? overdue : ["F24 senza arretrati aperti"]),
    "confermare eventuale ravvedimento prima del pagamento tardivo",
  ];
}

function liquidationFigure(company: Company, ofPeriod: PeriodFigures): Figure {
  const { period, toPay, flatRate, advance } = ofPeriod;
  // For a flat-rate company an amount to pay is named after integrated purchases; with nothing to
  // pay the general title stays.
  const what = advance ? "Acconto IVA" : flatRate && toPay > 0 ? "IVA acquisti integrati" : "Liquidazione IVA";
  return {
    label: `${what} ${vatPeriodName(company, period)}`,
    value: amountOf(ofPeriod),
    note: [flatRate ? "Regime forfettario" : nameOf(company, period), ...accountNotes(ofPeriod)].join(" - "),
    tone: verdict(ofPeriod).tone,
    opens: html`data-vat-tab="liquidations"`,
  };
}

/**
 * The form is the one found for this period, if any, while the open count covers all VAT forms of
 * the company. So the note can describe a paid form while the value says that others are open. A
 * receipt counts only with nothing left to pay, a form marked as paid and a file attached.
 */
function formsFigure(form: CashLedgerDocument | undefined, open: number, { dueDate, toPay }: PeriodFigures): Figure {
  // That of December's advance proves nothing of what is left of the month.
  const isProven = toPay === 0 && form?.paymentStatus === "pagato" && form.attachmentName;
  return {
    label: "F24 IVA",
    value: isProven ? "quietanza presente" : open > 0 ? counted(open, "aperto", "aperti") : "nessun F24 aperto",
    note: form
      ? `${humanizeCode(form.paymentStatus)} - ${form.subjectName} - ${formatDate(form.paidAt || form.dueDate || dueDate)}`
      : "Da preparare se saldo a debito",
    tone: open > 0 ? "amber" : "blue",
    opens: html`data-view="cash" data-filter="f24"`,
  };
}

function latePaymentFigure(company: Company, overdue: VatPeriod[], others: TaxAccount[], mustPay: boolean): Figure {
  const place = { label: "Ravvedimento", opens: html`data-view="cash" data-tab="latePayments"` };
  // Nothing is late, so the lists need not be looked at.
  if (!mustPay) return { ...place, value: "pronto", note: "Disponibile per ritardi o correzioni", tone: "green" };
  // A late tax may have no known amount and then adds nothing: VAT of 200 and a tax without amount
  // give 200. At a total of 0 the value below names no sum, and the tax is listed by title alone.
  const left = sumMoney(overdue, ({ toPay }) => toPay) + sumMoney(others, ({ left = 0 }) => left);
  const late = [
    ...overdue.map(({ period, toPay }) => `IVA ${vatPeriodName(company, period)} ${formatEuro(toPay)}`),
    ...others.map(({ title, left = 0 }) => [title, left > 0 && formatEuro(left)].filter(Boolean).join(" ")),
  ];
  return {
    ...place,
    value: ["da calcolare", left > 0 && formatEuro(left)].filter(Boolean).join(" - "),
    note: ["Valuta ravvedimento prima del pagamento", late.join(", ")].filter(Boolean).join(": "),
    tone: "red",
  };
}

function paymentOf({ tax, period }: TaxId): Markup {
  return html`data-tax="${tax}" data-period="${period}"`;
}

export function renderVatDeadlines(company: Company): Markup {
  // Only the first day of the filters counts: a whole year shows its January or its first quarter.
  const period = vatPeriodStart(company, resolveVatPeriod().fromDate);
  const ofPeriod = periodFigures(company, period);
  const { toPay, isPaid, isLate, flatRate, advance } = ofPeriod;
  const forms = vatForms(activeCompanyCashDocuments());
  // The forms are sorted by due date, latest first, so of several for this period the one due last
  // is taken.
  const form = forms.find((one) => paysVat(one, vatPeriodMonths(company, period)));
  const open = forms.filter(isUnpaidForm).length;
  const overdue = overdueVat();
  const others = lateTaxes();
  // The first overdue VAT period, or the first other late tax when no VAT is overdue; undefined
  // when there is neither.
  const [longest] = [...overdue.map(({ period }) => ({ tax: "iva", period })), ...others];
  const { tone, text } = verdict(ofPeriod);
  // An earlier debt is looked for only when this period asks for nothing and was not just paid. It
  // then replaces the green pill.
  const next = tone === "green" && !isPaid ? openBefore(period) : undefined;
  // A payment goes by the last month of its period, hence vatPeriodEnd here, while the period of
  // an earlier record already is that month.
  const ofVat = toPay > 0 || advance ? vatPeriodEnd(company, period) : next?.period;
  const payment = ofVat && paymentOf({ tax: "iva", period: ofVat });
  // A late period has something to pay, so its payment is set whenever isLate holds. Otherwise the
  // button starts from the first of the arrears, if there are any.
  const latePayment = isLate ? payment : longest && paymentOf(longest);
  return html`
    ${actionLine({
      title: "Scadenze fiscali operative",
      note: `Promemoria: ${remindersOf(ofPeriod, open, overdue.length > 0, others).join(", ")}.`,
      actions: html`
        ${next ? pill(next.dueDate < todayUtc() ? "red" : "amber", `IVA ${vatPeriodName(company, next.period)} da versare`) : pill(tone, text)}
        <button type="button" class="button small" data-modal="cashDocument" data-cash-document-type="f24" ${payment}>Nuovo F24</button>
        <button type="button" class="button small" data-modal="ravvedimento" ${latePayment}>Calcola ravvedimento</button>`,
    })}
    ${figures("Scadenze fiscali operative", [
      liquidationFigure(company, ofPeriod),
      formsFigure(form, open, ofPeriod),
      {
        label: "LIPE",
        value: flatRate ? "non prevista" : formatDate(lipeDueDate(period)),
        note: "Comunicazione liquidazioni periodiche: verifica dati trimestre",
      },
      latePaymentFigure(company, overdue, others, isLate || longest !== undefined),
      ...waitingCreditFigure(company),
    ])}`;
}
