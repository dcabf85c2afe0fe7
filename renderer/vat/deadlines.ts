import { paysWhatIsDue } from "../../shared/cash";
import { isFlatRate } from "../../shared/companies";
import type { CashLedgerDocument, Company } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { descending } from "../../shared/lists";
import { differs } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { counted } from "../../shared/text";
import { settlesSamePeriod, vatPeriodLabel, vatPeriodMonths } from "../../shared/vat";
import { scopeToBooks } from "../records/active-client";
import { lipeDeadline } from "../records/invoices";
import { appState } from "../records/state";
import { actionLine, figures, pill, type Tone } from "../ui/components";
import { humanizeCode } from "../ui/format";
import { html, type Markup } from "../ui/html";
import { resolveVatPeriod, settledPeriodLabel, settledPeriodOf, vatPaymentDueDate } from "./periods";
import { entriesBetween, totalsOf } from "./registers";

// What is due to the tax office for the period that the chosen days begin in, whatever registers are shown.

/** The F24 forms of a company, the one that is due last before the others. */
const f24Forms = remembered((documents: CashLedgerDocument[]) =>
  documents.filter(({ type }) => type === "f24").sort(descending(({ dueDate, date }) => dueDate || date)),
);

function periodFigures(company: Company, period: string) {
  const months = vatPeriodMonths(company, period);
  const entries = entriesBetween(scopeToBooks(appState.vatRegisters), `${months[0]}-01`, `${months.at(-1)}-31`, "all");
  const { balance } = totalsOf(entries);
  const due = vatPaymentDueDate(period, company);
  const liquidation = scopeToBooks(appState.vatLiquidations).find((one) => settlesSamePeriod(company, one, period));
  // With penalty and interest it was another amount, and another month.
  const late = scopeToBooks(appState.ravvedimentoHistory).filter(
    (one) => one.taxType === "iva_periodica" && [...months, vatPeriodLabel(company, period)].includes(one.period),
  );
  const isPaid = f24Forms(scopeToBooks(appState.cashDocuments)).some(
    (form) =>
      form.paymentStatus === "pagato" &&
      (paysWhatIsDue(form, { dueDate: due.date, amount: balance }) ||
        late.some(({ totalAmount }) => !differs(totalAmount, form.total))),
  );
  const isLate = balance > 0 && !isPaid && due.date < todayUtc() && liquidation?.status !== "chiusa";
  return { entries, balance, due, isPaid, isLate, flatRate: isFlatRate(company, `${months[0]}-01`) };
}

function verdict({ balance, isPaid, isLate, flatRate }: ReturnType<typeof periodFigures>): {
  tone: Tone;
  text: string;
} {
  if (flatRate) return { tone: "green", text: "regime forfettario" };
  if (isLate) return { tone: "red", text: "attenzione" };
  if (isPaid) return { tone: "green", text: "versata" };
  return balance > 0 ? { tone: "amber", text: "da versare" } : { tone: "green", text: "credito/ok" };
}

export function renderVatDeadlines(company: Company): Markup {
  const period = settledPeriodOf(company, resolveVatPeriod().fromDate);
  const ofPeriod = periodFigures(company, period);
  const { entries, balance, due, isPaid, isLate, flatRate } = ofPeriod;
  const forms = f24Forms(scopeToBooks(appState.cashDocuments));
  const [latest] = forms;
  const open = forms.filter(({ paymentStatus }) => paymentStatus !== "pagato").length;
  const { tone, text } = verdict(ofPeriod);
  const payment =
    balance > 0 &&
    !isPaid &&
    html`data-description="F24 IVA ${vatPeriodLabel(company, period)}" data-due-date="${due.date}" data-amount="${balance}"`;
  const ofVat = [
    balance <= 0 ? "verificare credito IVA" : isPaid ? "F24 IVA versato" : "preparare F24 IVA",
    entries.length > 0 ? "controllare registri vendite/acquisti" : "caricare documenti IVA del periodo",
  ];
  const reminders = [
    ...(flatRate ? ["verificare solo operazioni fuori regime"] : ofVat),
    open > 0 ? `${open} F24 da chiudere` : "F24 senza arretrati aperti",
    "confermare eventuale ravvedimento prima del pagamento tardivo",
  ];
  return html`
    ${actionLine({
      title: "Scadenze fiscali operative",
      note: `Promemoria: ${reminders.join(", ")}.`,
      actions: html`
        ${pill(tone, text)}
        <button type="button" class="button small" data-modal="cashDocument" data-cash-document-type="f24" ${payment}>Nuovo F24</button>
        <button type="button" class="button small" data-modal="ravvedimento">Calcola ravvedimento</button>`,
    })}
    ${figures("Scadenze fiscali operative", [
      {
        label: `Liquidazione IVA ${settledPeriodLabel(company, period)}`,
        value: flatRate ? "non prevista" : `${balance > 0 ? formatEuro(balance) : "credito"} - ${formatDate(due.date)}`,
        note: flatRate ? "Regime forfettario" : due.label,
        tone,
        opens: html`data-vat-tab="liquidations"`,
      },
      {
        label: "F24 IVA",
        value: latest?.attachmentName
          ? "quietanza presente"
          : open > 0
            ? counted(open, "aperto", "aperti")
            : "nessun F24 aperto",
        note: latest
          ? `${humanizeCode(latest.paymentStatus)} - ${latest.subjectName} - ${formatDate(latest.dueDate ?? due.date)}`
          : "Da preparare se saldo a debito",
        tone: open > 0 ? "amber" : "blue",
        opens: html`data-view="cash" data-filter="f24"`,
      },
      {
        label: "LIPE",
        value: flatRate ? "non prevista" : formatDate(lipeDeadline(period)),
        note: "Comunicazione liquidazioni periodiche: verifica dati trimestre",
      },
      {
        label: "Ravvedimento",
        value: isLate ? "da calcolare" : "pronto",
        note: isLate ? "Valuta ravvedimento prima del pagamento" : "Disponibile per ritardi o correzioni",
        tone: isLate ? "red" : "green",
        opens: html`data-view="cash" data-tab="latePayments"`,
      },
    ])}`;
}
