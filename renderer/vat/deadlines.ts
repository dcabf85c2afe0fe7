import { isUnpaidForm } from "../../shared/cash";
import type { CashLedgerDocument, Company, VatPeriod } from "../../shared/contracts";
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
import { advanceAmount, overdueVat } from "../records/open-taxes";
import { appState } from "../records/state";
import { actionLine, figures, pill, type Tone } from "../ui/components";
import { humanizeCode } from "../ui/format";
import { html, type Markup } from "../ui/html";
import { resolveVatPeriod, vatPeriodName, vatPeriodOf, vatPeriodStart } from "./periods";
import { entriesBetween } from "./registers";

// What is due to the tax office for the period that the chosen days begin in, and what is overdue of the others.

/** The forms with which a company pays VAT, the one that is due last before the others. */
const vatForms = remembered((documents: CashLedgerDocument[]) =>
  standing(documents)
    .filter((form) => paysVat(form))
    .sort(descending(({ dueDate, date }) => dueDate || date)),
);

type Due = Pick<
  VatPeriod,
  "earlierCredit" | "interest" | "owed" | "paid" | "toPay" | "remainingCredit" | "isPaid" | "advance" | "missedAdvance"
>;

/** For a period that nothing is known of. */
const nothingDue: Due = {
  earlierCredit: 0,
  interest: 0,
  owed: 0,
  paid: 0,
  toPay: 0,
  remainingCredit: 0,
  isPaid: false,
};

function periodFigures(company: Company, period: string) {
  const months = vatPeriodMonths(company, period);
  const entries = entriesBetween(scopeToBooks(appState.vatRegisters), `${months[0]}-01`, `${months.at(-1)}-31`, "all");
  const dueDate = vatDueDate(company, period);
  const vatPeriod: Due = vatPeriodOf(company, period) ?? nothingDue;
  const isLate = vatPeriod.toPay > 0 && dueDate < todayUtc();
  return { ...vatPeriod, entries, dueDate, isLate, flatRate: isFlatRatePeriod(company, period) };
}

function verdict(figures: ReturnType<typeof periodFigures>): { tone: Tone; text: string } {
  const { toPay, isPaid, isLate, flatRate, advance } = figures;
  if (isLate) return { tone: "red", text: "attenzione" };
  if (toPay > 0 || advance) return { tone: "amber", text: "da versare" };
  if (isPaid) return { tone: "green", text: "versata" };
  return { tone: "green", text: flatRate ? "regime forfettario" : "credito/ok" };
}

function nameOf(company: Company, period: string): string {
  const [, quarter] = vatPeriodLabel(company, period).split(" ");
  return quarter ? `IVA trimestrale ${quarter}` : `IVA mensile ${period}`;
}

function amountOf({ toPay, isPaid, dueDate, flatRate, advance }: ReturnType<typeof periodFigures>): string {
  if (advance) return `${advanceAmount(advance)} - ${formatDate(advance.dueDate)}`;
  if (toPay === 0 && !isPaid && flatRate) return "non prevista";
  return `${toPay > 0 ? formatEuro(toPay) : isPaid ? "versata" : "credito"} - ${formatDate(dueDate)}`;
}

/** How the amount comes about: what was taken off and paid, and what is in it besides the tax. */
function accountNotes(figures: ReturnType<typeof periodFigures>) {
  const { earlierCredit, interest, owed, paid, remainingCredit, missedAdvance = 0 } = figures;
  return [
    earlierCredit > 0 && `Credito periodi precedenti ${formatEuro(earlierCredit)}`,
    interest > 0 && `Interessi 1% ${formatEuro(interest)}`,
    paid > 0 && `Versati ${formatEuro(paid)} di ${formatEuro(owed)}`,
    missedAdvance > 0 && `Acconto non versato ${formatEuro(missedAdvance)}`,
    earlierCredit === 0 && remainingCredit > 0 && `Credito da riportare ${formatEuro(remainingCredit)}`,
  ].filter(Boolean);
}

export function renderVatDeadlines(company: Company): Markup {
  const period = vatPeriodStart(company, resolveVatPeriod().fromDate);
  const ofPeriod = periodFigures(company, period);
  const { entries, toPay, dueDate, isPaid, isLate, flatRate, advance } = ofPeriod;
  const forms = vatForms(activeCompanyCashDocuments());
  const months = vatPeriodMonths(company, period);
  const form = forms.find((one) => paysVat(one, months));
  const open = forms.filter(isUnpaidForm).length;
  const { tone, text } = verdict(ofPeriod);
  const paymentOf = (month: string) => html`data-tax="iva" data-period="${month}"`;
  const payment = (toPay > 0 || advance) && paymentOf(vatPeriodEnd(company, period));
  const overdue = overdueVat();
  const [longest] = overdue;
  const latePayment = isLate ? payment : longest && paymentOf(longest.period);
  const mustPay = isLate || longest !== undefined;
  const late = overdue.map((one) => `IVA ${vatPeriodName(company, one.period)} ${formatEuro(one.toPay)}`);
  const ofVat = [
    advance
      ? "versare l'acconto IVA"
      : toPay > 0
        ? "preparare F24 IVA"
        : isPaid
          ? "F24 IVA versato"
          : "verificare credito IVA",
    entries.length > 0 ? "controllare registri vendite/acquisti" : "caricare documenti IVA del periodo",
  ];
  const reminders = [
    ...(flatRate && toPay === 0 ? ["verificare solo operazioni fuori regime"] : ofVat),
    open > 0 ? `${open} F24 IVA da chiudere` : longest ? "versare l'IVA scaduta" : "F24 senza arretrati aperti",
    "confermare eventuale ravvedimento prima del pagamento tardivo",
  ];
  return html`
    ${actionLine({
      title: "Scadenze fiscali operative",
      note: `Promemoria: ${reminders.join(", ")}.`,
      actions: html`
        ${pill(tone, text)}
        <button type="button" class="button small" data-modal="cashDocument" data-cash-document-type="f24" ${payment}>Nuovo F24</button>
        <button type="button" class="button small" data-modal="ravvedimento" ${latePayment}>Calcola ravvedimento</button>`,
    })}
    ${figures("Scadenze fiscali operative", [
      {
        label: `${advance ? "Acconto IVA" : flatRate && toPay > 0 ? "IVA acquisti integrati" : "Liquidazione IVA"} ${vatPeriodName(company, period)}`,
        value: amountOf(ofPeriod),
        note: [flatRate ? "Regime forfettario" : nameOf(company, period), ...accountNotes(ofPeriod)].join(" - "),
        tone,
        opens: html`data-vat-tab="liquidations"`,
      },
      {
        label: "F24 IVA",
        value:
          form?.paymentStatus === "pagato" && form.attachmentName
            ? "quietanza presente"
            : open > 0
              ? counted(open, "aperto", "aperti")
              : "nessun F24 aperto",
        note: form
          ? `${humanizeCode(form.paymentStatus)} - ${form.subjectName} - ${formatDate(form.paidAt || form.dueDate || dueDate)}`
          : "Da preparare se saldo a debito",
        tone: open > 0 ? "amber" : "blue",
        opens: html`data-view="cash" data-filter="f24"`,
      },
      {
        label: "LIPE",
        value: flatRate ? "non prevista" : formatDate(lipeDueDate(period)),
        note: "Comunicazione liquidazioni periodiche: verifica dati trimestre",
      },
      {
        label: "Ravvedimento",
        value: mustPay
          ? ["da calcolare", longest && formatEuro(sumMoney(overdue, (one) => one.toPay))].filter(Boolean).join(" - ")
          : "pronto",
        note: mustPay
          ? ["Valuta ravvedimento prima del pagamento", late.join(", ")].filter(Boolean).join(": ")
          : "Disponibile per ritardi o correzioni",
        tone: mustPay ? "red" : "green",
        opens: html`data-view="cash" data-tab="latePayments"`,
      },
    ])}`;
}
