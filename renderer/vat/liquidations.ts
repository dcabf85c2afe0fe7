/*
 * Lets a VAT period be calculated, closed and reopened, and lists what has been calculated. The
 * table sets each stored liquidation beside the period's figures of today: sales, purchases and
 * balance come from the first, the amount to pay from the second, and a difference between them
 * marks the row as changed. Choosing a period in the form moves the filters in the state, from
 * which the form takes its proposal again. The three commands share one order: send, then load the
 * data anew.
 */
import { isVatQuarterly } from "../../shared/companies";
import type { Company, VatLiquidation, VatPeriod } from "../../shared/contracts";
import { dateIso, isBookYear, monthNames } from "../../shared/dates";
import { formatDateTime, formatEuro } from "../../shared/format";
import { vatHasChanged } from "../../shared/vat";
import { mayAsk } from "../records/access";
import { companyOfBooks, scopeToBooks } from "../records/active-client";
import { latestInvoicePeriod } from "../records/invoices";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { typedTexts } from "../shell/forms";
import { loadAppData } from "../shell/loader";
import {
  ask,
  type Column,
  confirmed,
  emptyState,
  filter,
  filters,
  options,
  pill,
  table,
  twoLines,
  type ViewTab,
} from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { renderOpeningCredit } from "./opening-credit";
import { resolveVatPeriod, vatPeriodName, vatPeriodOf, vatPeriodStart } from "./periods";
import { offeredYears } from "./registers";

// The VAT that is liquidated, month by month or quarter by quarter.

export function renderLiquidationsTab(company: Company): ViewTab {
  // Without the permission to calculate, the form is left out and the empty text says who does it.
  // The table stops at the first twelve liquidations, in the order in which the state holds them.
  return {
    description: "Il periodo si chiude quando tutte le sue fatture risultano registrate.",
    tools: renderOpeningCredit(company),
    content: html`
      ${mayAsk("vat.generateLiquidation") && renderLiquidationForm(company)}
      ${table({
        label: "Liquidazioni IVA",
        columns: columns(company),
        rows: scopeToBooks(appState.vatLiquidations).slice(0, 12),
        key: ({ id }) => id,
        empty: emptyState({
          title: "Nessuna liquidazione calcolata.",
          text: mayAsk("vat.generateLiquidation")
            ? "Scegli il periodo e calcola la liquidazione: il saldo nasce dai registri IVA."
            : "Le calcola chi tiene la contabilità: il saldo nasce dai registri IVA.",
        }),
      })}`,
  };
}

function renderLiquidationForm(company: Company): Markup {
  // The proposal is the first month of the VAT period in which the filters begin, in the same form
  // as the choices of the field.
  const { fromDate } = resolveVatPeriod();
  return html`
    <form id="vat-liquidation" data-form="vat-liquidation">
      ${filters({
        id: "vat-liquidation-period",
        label: "Periodo da liquidare",
        fields: html`
          ${filter("Periodo", renderPeriodField(company, vatPeriodStart(company, fromDate)))}
          <button class="button small">Calcola liquidazione</button>`,
      })}
    </form>`;
}

/** Where some are paid by quarter, one chooses among periods, which go by their first month. */
function renderPeriodField(company: Company, proposed: string): Markup {
  // The first day of every month in the offered years. Month indexes start at 0, hence the added
  // 1.
  const firstDays = offeredYears().flatMap((year) => monthNames.map((_, month) => dateIso(Number(year), month + 1, 1)));
  // A plain month field will do only if no month of these years is paid by quarter, since it
  // cannot offer quarters.
  if (!firstDays.some((day) => isVatQuarterly(company, day))) {
    return html`<input name="period" type="month" value="${proposed}" data-vat-period>`;
  }
  // The set folds the months of a quarter into one choice: January, February and March 2026 all
  // give 2026-01. As text, year and month sort by time, and the reversal puts the latest first. A
  // company that changed its rhythm gets quarters and months in one list.
  const periods = [...new Set(firstDays.map((day) => vatPeriodStart(company, day)))].sort().reverse();
  const choices = periods.map((period): [string, string] => [period, vatPeriodName(company, period)]);
  return html`<select name="period" data-vat-period>${options(choices, proposed)}</select>`;
}

/** The whole view follows the period that is to be liquidated. */
export function chooseVatPeriod(period: string): void {
  const [year, month] = period.split("-").map(Number) as [number, number];
  // Checked before anything is written, so a refused year leaves the filters as they were.
  if (!isBookYear(year)) return;
  const company = companyOfBooks();
  const isQuarterly = company !== undefined && isVatQuarterly(company, period);
  // Month and quarter are both set, whichever mode applies, so a later change of mode stays at the
  // same time of year. Months 4 to 6 give quarter 2, as 4 / 3 is rounded up. The satisfies clause
  // checks the names and types, which Object.assign would not.
  Object.assign(appState, {
    vatPeriodMode: isQuarterly ? "quarter" : "month",
    vatYear: year,
    vatMonth: month,
    vatQuarter: Math.ceil(month / 3),
  } satisfies Partial<typeof appState>);
}

function columns(company: Company): Column<VatLiquidation>[] {
  return [
    {
      title: "Periodo",
      cell: (liquidation) =>
        twoLines(
          vatPeriodName(company, liquidation.period),
          [hasChanged(company, liquidation) && changedHint(liquidation), history(liquidation)]
            .filter(Boolean)
            .join(" - "),
        ),
    },
    { title: "IVA vendite", kind: "amount", cell: ({ salesVat }) => formatEuro(salesVat) },
    { title: "IVA acquisti", kind: "amount", cell: ({ purchaseVat }) => formatEuro(purchaseVat) },
    {
      title: "Saldo",
      kind: "amount",
      // A negative balance is a credit, a positive one a debt; zero gets no word.
      cell: ({ balance }) => twoLines(formatEuro(balance), balance !== 0 && (balance < 0 ? "a credito" : "a debito")),
    },
    { title: "Da versare", kind: "amount", cell: ({ period }) => renderToPay(vatPeriodOf(company, period)) },
    {
      title: "Stato",
      kind: "fit",
      // A change outweighs the stored status, so a closed period whose documents differ shows red
      // and not green.
      cell: (liquidation) =>
        hasChanged(company, liquidation)
          ? pill("red", "cambiata")
          : pill(liquidation.status === "chiusa" ? "green" : "amber", liquidation.status),
    },
    { title: "Azioni", kind: "fit", cell: renderNextStep },
  ];
}

/** By the documents of today, and with the credit that earlier periods have left. */
function renderToPay(vatPeriod: VatPeriod | undefined): Content {
  // No figures are known for the period, and the cell stays empty: a zero would claim that nothing
  // is due.
  if (!vatPeriod) return undefined;
  const { toPay, earlierCredit, interestToPay, paid } = vatPeriod;
  const parts = [
    earlierCredit > 0 && `Credito periodi precedenti ${formatEuro(earlierCredit)}`,
    interestToPay > 0 && `con interessi 1% ${formatEuro(interestToPay)}`,
    paid > 0 && `Versati ${formatEuro(paid)}`,
  ];
  return twoLines(formatEuro(toPay), parts.filter(Boolean).join(" - "));
}

function hasChanged(company: Company, liquidation: VatLiquidation): boolean {
  // A liquidation without a current period to compare it with counts as unchanged. vatPeriodOf
  // accepts any month of the period, so the first month of a quarter finds its record too.
  const vatPeriod = vatPeriodOf(company, liquidation.period);
  return vatPeriod !== undefined && vatHasChanged(liquidation, vatPeriod);
}

/**
 * A closed period has to be reopened before it is calculated again, so the hint names both steps.
 */
function changedHint({ status }: VatLiquidation): string {
  return `Documenti cambiati: ${status === "chiusa" ? "riapri e ricalcola" : "ricalcola"}`;
}

/** Who has done what with it, the last first. */
function history({ generatedAt, ...liquidation }: VatLiquidation): string {
  const { closedAt, closedByName, reopenedAt, reopenedByName, reopenReason } = liquidation;
  // Stands in for a name that the record lacks.
  const somebody = "utente autorizzato";
  const events = [
    reopenedAt &&
      `Riaperto ${formatDateTime(reopenedAt)} da ${reopenedByName ?? somebody}: ${reopenReason ?? "motivazione registrata"}`,
    closedAt && `Chiuso ${formatDateTime(closedAt)} da ${closedByName ?? somebody}`,
    `Calcolato ${formatDateTime(generatedAt)}`,
  ];
  return events.filter(Boolean).join(" - ");
}

function renderNextStep({ id, status }: VatLiquidation): Content {
  // One permission governs both buttons, reopening as well as closing.
  if (!mayAsk("vat.closeLiquidation")) return undefined;
  return status === "chiusa"
    ? html`<button type="button" class="button small" data-action="vat-reopen" data-id="${id}">Riapri periodo</button>`
    : html`<button type="button" class="button small" data-action="vat-close" data-id="${id}">Chiudi periodo</button>`;
}

export async function submitVatLiquidation(form: HTMLFormElement): Promise<void> {
  // An empty field falls back to the period of the latest invoice.
  const period = typedTexts(form)("period") || latestInvoicePeriod();
  // If the command fails, the error leaves this function and the data is not loaded anew.
  await telvara.command("vat.generateLiquidation", { period, companyId: companyOfBooks()?.id });
  await loadAppData();
}

export async function closePeriod(liquidationId: string): Promise<void> {
  const agreed = await confirmed({
    question: "Chiudere il periodo IVA?",
    text: "Prima della chiusura Telvara verifichera che le fatture del periodo risultino registrate.",
    yes: "Chiudi periodo",
  });
  if (!agreed) return;
  await telvara.command("vat.closeLiquidation", { liquidationId });
  // Set only once the command has gone through, so a refused closing never reports success.
  appState.notice = "Periodo IVA chiuso. Utente e data sono stati registrati nell'audit log.";
  await loadAppData();
}

export async function reopenPeriod(liquidationId: string): Promise<void> {
  const reason = await ask({
    question: "Perche riapri il periodo IVA?",
    label: "Motivazione",
    value: "Documento acquisito dopo la chiusura",
    yes: "Riapri periodo",
  });
  // Only a dismissed question ends here; an emptied reason would still go to the command.
  if (reason === undefined) return;
  await telvara.command("vat.reopenLiquidation", { liquidationId, reason });
  appState.notice = "Periodo IVA riaperto. La motivazione e stata registrata nell'audit log.";
  await loadAppData();
}
