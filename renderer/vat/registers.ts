/*
 * Draws the tab with the VAT registers, the detail of one entry and the CSV and PDF exports. The
 * filters live in appState: resolveVatPeriod turns the period choice into two dates and a label,
 * and entriesBetween keeps the entries of the books that fall within those dates and the chosen
 * register. That one list feeds both the table and the totals beside the filters. The exports send
 * the period and register to a command instead of the rows on screen, and show the file that it
 * reports.
 */
import type { VatRegisterEntry } from "../../shared/contracts";
import { monthNames } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { remembered } from "../../shared/remember";
import { vatTotals, vatTreatment } from "../../shared/vat";
import { mayAsk } from "../records/access";
import { companyOfBooks, scopeToBooks } from "../records/active-client";
import { invoiceLink } from "../records/invoices";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { today } from "../records/state/today";
import { telvara } from "../shell/bridge";
import { showExport } from "../shell/detail";
import { list } from "../shell/lists";
import type { Detail } from "../shell/registry";
import {
  type Column,
  emptyState,
  facts,
  filter,
  filters,
  numbered,
  options,
  renderInfoField,
  totals,
  type ViewTab,
} from "../ui/components";
import { humanizeCode } from "../ui/format";
import { html, type Markup } from "../ui/html";
import { resolveVatPeriod } from "./periods";

// The registers of sales, purchases and takings.

const modes: Record<typeof appState.vatPeriodMode, string> = {
  month: "Mese",
  quarter: "Trimestre",
  year: "Anno",
  custom: "Personalizzato",
};

/**
 * The order here is the order in the "Registro" filter. The type rejects a misspelt code but not a
 * forgotten one: entries of a register left out would still show under "Tutti", yet couldn't be
 * picked on their own.
 */
const sectionals: VatRegisterEntry["sectional"][] = [
  "vendite_italia",
  "vendite_ue",
  "vendite_extra_ue",
  "acquisti_italia",
  "acquisti_ue",
  "acquisti_extra_ue",
  "corrispettivi",
];

/** The entries of some days, in all registers or in one. */
export const entriesBetween = remembered(
  (entries: VatRegisterEntry[], fromDate: string, toDate: string, sectional: typeof appState.vatSectional) =>
    entries.filter(
      ({ date, sectional: own }) => date >= fromDate && date <= toDate && (sectional === "all" || own === sectional),
    ),
);

export const totalsOf = remembered(vatTotals);

/**
 * Dates are texts that start with the year, so "2024-03-15" gives "2024". The years come in the
 * order of the entries; offeredYears sorts them.
 */
const yearsOf = remembered((entries: VatRegisterEntry[]) => [...new Set(entries.map(({ date }) => date.slice(0, 4)))]);

/** The years that the registers know, the present one and the one that is chosen, the newest first. */
export function offeredYears(): string[] {
  // The chosen year is added so that the select has an option for it even when no entry falls in
  // it. With entries of 2022 and 2023, 2025 as the present year and 2023 chosen, the result is
  // 2025, 2023, 2022.
  const years = [...yearsOf(scopeToBooks(appState.vatRegisters)), String(today().year), String(appState.vatYear)];
  // The second Set drops the years just added that the entries already had. Years of four digits
  // sort rightly as text, and the sorting works on a new array, so the remembered one keeps its
  // order.
  return [...new Set(years)].sort().reverse();
}

export function renderRegistersTab(): ViewTab {
  const { fromDate, toDate, label } = resolveVatPeriod();
  // Both dates belong to the period, and they are compared as text, which works because year,
  // month and day stand in that order.
  const entries = entriesBetween(scopeToBooks(appState.vatRegisters), fromDate, toDate, appState.vatSectional);
  return {
    description: `Movimenti IVA ${label} con origine documentale e imponibili verificabili.`,
    tools:
      mayAsk("vat.exportRegisters") &&
      html`
        <button type="button" class="button small" data-action="vat-export">Esporta CSV</button>
        <button type="button" class="button small" data-action="vat-export-pdf">Esporta PDF</button>`,
    content: html`
      ${renderFilters(entries)}
      ${list({
        id: "vat-registers",
        label: `Registri IVA ${label}`,
        columns,
        rows: entries,
        key: ({ id }) => id,
        opens: ({ id }) => html`data-detail="vat-entry" data-id="${id}"`,
        empty: emptyState({
          title: "Nessuna riga IVA nel periodo",
          text: "Fatture registrabili, scontrini e ricevute con IVA compaiono qui da soli. Scegli un altro periodo o registro.",
        }),
      })}`,
  };
}

/**
 * The period mode decides which fields appear: "custom" swaps the year for two dates, "month" and
 * "quarter" add their own select to the year, and "year" needs nothing more.
 */
function renderFilters(entries: VatRegisterEntry[]): Markup {
  const { vatPeriodMode, vatYear, vatMonth, vatQuarter, vatFromDate, vatToDate, vatSectional } = appState;
  // The totals follow the register filter as well as the period: with "acquisti_italia" chosen,
  // all three figures, the balance included, are worked out from those entries alone.
  const { salesVat, purchaseVat, balance } = totalsOf(entries);
  const registers = sectionals.map((code): [string, string] => [code, humanizeCode(code)]);
  return filters({
    id: "vat-filters",
    label: "Filtri registri IVA",
    fields: html`
      ${filter("Periodo", html`<select id="vat-period-mode" data-vat-period-mode>${options(modes, vatPeriodMode)}</select>`, "named")}
      ${
        vatPeriodMode === "custom"
          ? html`
            ${filter("Dal", html`<input type="date" id="vat-from" value="${vatFromDate}" data-vat-from>`)}
            ${filter("Al", html`<input type="date" id="vat-to" value="${vatToDate}" data-vat-to>`)}`
          : filter(
              "Anno",
              html`<select id="vat-year" data-vat-year>${options(
                offeredYears().map((year) => [year, year]),
                vatYear,
              )}</select>`,
              "named",
            )
      }
      ${vatPeriodMode === "month" && filter("Mese", html`<select id="vat-month" data-vat-month>${options(numbered(monthNames), vatMonth)}</select>`, "named")}
      ${vatPeriodMode === "quarter" && filter("Trimestre", html`<select id="vat-quarter" data-vat-quarter>${options(numbered(["Q1", "Q2", "Q3", "Q4"]), vatQuarter)}</select>`, "named")}
      ${filter("Registro", html`<select id="vat-sectional" data-vat-sectional>${options([["all", "Tutti"], ...registers], vatSectional)}</select>`)}`,
    end: totals({
      "IVA vendite": formatEuro(salesVat),
      "IVA acquisti": formatEuro(purchaseVat),
      "Saldo periodo": formatEuro(balance),
    }),
  });
}

/**
 * Where a cell shows formatted text, order gives the raw value, so that sorting goes by day or
 * amount. As text, "1.000,00" would come before "200,00".
 */
const columns: Column<VatRegisterEntry>[] = [
  { title: "Data", kind: "fit", cell: ({ date }) => formatDate(date), order: ({ date }) => date },
  {
    title: "Registro",
    kind: "fit",
    // An entry without a sectional shows its register type instead. It appears only under "Tutti",
    // since it equals none of the codes in the filter.
    cell: ({ sectional, registerType }) => humanizeCode(sectional || registerType),
    order: ({ sectional }) => sectional,
  },
  { title: "Documento", kind: "fit", cell: ({ invoiceNumber }) => invoiceNumber },
  { title: "Soggetto", cell: ({ subjectName }) => subjectName, order: ({ subjectName }) => subjectName },
  { title: "Imponibile", kind: "amount", cell: ({ taxable }) => formatEuro(taxable), order: ({ taxable }) => taxable },
  { title: "IVA", kind: "amount", cell: ({ vat }) => formatEuro(vat), order: ({ vat }) => vat },
];

/**
 * Looks the entry up among all that are loaded, whatever the filters say, so a detail doesn't
 * depend on the period or register on screen. An unknown id gives undefined instead of a detail.
 */
export function renderVatEntry(id: string): Detail | undefined {
  const entry = recordById(appState.vatRegisters, id);
  if (!entry) return undefined;
  const { date, registerType, invoiceId, invoiceNumber, subjectName, taxable, vat } = entry;
  return {
    title: `Registro IVA ${invoiceNumber}`,
    body: facts(html`
      ${renderInfoField("Data", formatDate(date))}
      ${renderInfoField("Registro", registerType)}
      ${renderInfoField("Documento", renderOrigin(invoiceId))}
      ${renderInfoField("Soggetto", subjectName)}
      ${renderInfoField("Imponibile", formatEuro(taxable))}
      ${renderInfoField("IVA", formatEuro(vat))}
      ${renderInfoField("Aliquota/natura", vatTreatment(entry))}`),
  };
}

/** The document that an entry comes from, ready to be opened. */
function renderOrigin(id: string): Markup | undefined {
  // An entry's invoiceId may name an invoice or a cash document. Invoices are tried first; failing
  // that, the "cash:" mark is taken off, so "cash:42" opens the cash document "42".
  const invoice = recordById(appState.invoices, id);
  if (invoice) return invoiceLink(invoice);
  return html`<button type="button" class="link-button" data-detail="cash-document" data-id="${id.replace("cash:", "")}">Apri documento</button>`;
}

// Exports

function exportedRegisters() {
  const { fromDate, toDate } = resolveVatPeriod();
  const { vatSectional } = appState;
  // "all" is a value of the filter and not a register, so it is sent as undefined; a single
  // register goes as a list of one.
  const chosen = vatSectional === "all" ? undefined : [vatSectional];
  return { companyId: companyOfBooks()?.id, fromDate, toDate, sectionals: chosen };
}

/**
 * The notice waits for the command's answer, from which it takes the path and the number of rows.
 * When the command fails, the error goes to the caller and no notice appears.
 */
export async function exportVatRegisters(): Promise<void> {
  const { path, rows } = await telvara.command("vat.exportRegisters", exportedRegisters());
  showExport({
    title: "Registri IVA esportati",
    content: `${rows} righe esportate`,
    note: "Il file CSV riporta registro, soggetto, imponibile, IVA e origine del dato.",
    path,
  });
}

export async function exportVatRegistersPdf(): Promise<void> {
  // Takes the same company, period and registers as the CSV. The three register types are sent
  // whatever the filter says; the choice of one register travels in sectionals.
  const { path, rows } = await telvara.command("vat.exportRegistersPdf", {
    ...exportedRegisters(),
    registerTypes: ["vendite", "acquisti", "corrispettivi"],
  });
  showExport({
    title: "Registri IVA PDF",
    content: `${rows} righe esportate`,
    note: "PDF con azienda, periodo, registri selezionati e riepilogo imponibile/IVA.",
    path,
  });
}
