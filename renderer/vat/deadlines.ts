import { isFlatRate } from "../../shared/companies";
import type { CashLedgerDocument, Company } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { descending } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { counted } from "../../shared/text";
import { lipeDueDate, settlesSamePeriod, vatDueDate, vatPeriodLabel, vatPeriodMonths } from "../../shared/vat";
import { activeCompanyCashDocuments, scopeToBooks } from "../records/active-client";
import { appState } from "../records/state";
import { actionLine, figures, pill, type Tone } from "../ui/components";
import { humanizeCode } from "../ui/format";
import { html, type Markup } from "../ui/html";
import { resolveVatPeriod, settledPeriodLabel, settledPeriodOf, settlementOf } from "./periods";
import { entriesBetween } from "./registers";

// What is due to the tax office for the period that the chosen days begin in, whatever registers are shown.

/** The F24 forms of a company, the one that is due last before the others. */
const f24Forms = remembered((documents: CashLedgerDocument[]) =>
  documents.filter(({ type }) => type === "f24").sort(descending(({ dueDate, date }) => dueDate || date)),
);

/** For a period that nothing is known of. */
const nothingDue = { earlierCredit: 0, toPay: 0, remainingCredit: 0, isPaid: false };

function periodFigures(company: Company, period: string) {
  const months = vatPeriodMonths(company, period);
  const entries = entriesBetween(scopeToBooks(appState.vatRegisters), `${months[0]}-01`, `${months.at(-1)}-31`, "all");
  const dueDate = vatDueDate(company, period);
  const liquidation = scopeToBooks(appState.vatLiquidations).find((one) => settlesSamePeriod(company, one, period));
  const settlement = settlementOf(company, period) ?? nothingDue;
  const { toPay, isPaid } = settlement;
  const isLate = toPay > 0 && !isPaid && dueDate < todayUtc() && liquidation?.status !== "chiusa";
  return { ...settlement, entries, dueDate, isLate, flatRate: isFlatRate(company, `${months[0]}-01`) };
}

function verdict({ toPay, isPaid, isLate, flatRate }: ReturnType<typeof periodFigures>): { tone: Tone; text: string } {
  if (flatRate) return { tone: "green", text: "regime forfettario" };
  if (isLate) return { tone: "red", text: "attenzione" };
  if (isPaid) return { tone: "green", text: "versata" };
  return toPay > 0 ? { tone: "amber", text: "da versare" } : { tone: "green", text: "credito/ok" };
}

function nameOf(company: Company, period: string): string {
  const [, quarter] = vatPeriodLabel(company, period).split(" ");
  return quarter ? `IVA trimestrale ${quarter}` : `IVA mensile ${period}`;
}

/** What the credit of earlier periods does to this one, or what is left for the next. */
function creditNote({ earlierCredit, remainingCredit }: ReturnType<typeof periodFigures>): string {
  if (earlierCredit > 0) return `Credito periodi precedenti ${formatEuro(earlierCredit)}`;
  return remainingCredit > 0 ? `Credito da riportare ${formatEuro(remainingCredit)}` : "";
}

export function renderVatDeadlines(company: Company): Markup {
  const period = settledPeriodOf(company, resolveVatPeriod().fromDate);
  const ofPeriod = periodFigures(company, period);
  const { entries, toPay, earlierCredit, dueDate, isPaid, isLate, flatRate } = ofPeriod;
  const forms = f24Forms(activeCompanyCashDocuments());
  const [latest] = forms;
  const open = forms.filter(({ paymentStatus }) => paymentStatus !== "pagato").length;
  const { tone, text } = verdict(ofPeriod);
  const payment =
    toPay > 0 &&
    !isPaid &&
    html`data-description="F24 IVA ${vatPeriodLabel(company, period)}" data-due-date="${dueDate}" data-amount="${toPay}" data-earlier-credit="${earlierCredit}"`;
  const ofVat = [
    toPay <= 0 ? "verificare credito IVA" : isPaid ? "F24 IVA versato" : "preparare F24 IVA",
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
        value: flatRate ? "non prevista" : `${toPay > 0 ? formatEuro(toPay) : "credito"} - ${formatDate(dueDate)}`,
        note: flatRate
          ? "Regime forfettario"
          : [nameOf(company, period), creditNote(ofPeriod)].filter(Boolean).join(" - "),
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
          ? `${humanizeCode(latest.paymentStatus)} - ${latest.subjectName} - ${formatDate(latest.dueDate ?? dueDate)}`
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
        value: isLate ? "da calcolare" : "pronto",
        note: isLate ? "Valuta ravvedimento prima del pagamento" : "Disponibile per ritardi o correzioni",
        tone: isLate ? "red" : "green",
        opens: html`data-view="cash" data-tab="latePayments"`,
      },
    ])}`;
}
