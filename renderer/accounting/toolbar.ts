/*
 * Renders the filter bar that the journal and the ledgers share. Everything shown is read from
 * `appState` and nothing is changed here: the controls only carry data attributes by which their
 * events are told apart. Period, dates and view are always in sight, while the narrower filters go
 * under `more` and are counted, so that the bar can tell how many are set. The lists of causes and
 * parties are remembered, as they are built from the whole books.
 */
import type { AccountingCause, AccountingMovement, Counterparty } from "../../shared/contracts";
import { alphabetical } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { accountOptions, costCenterOptions } from "../records/accounts";
import { activeCompanyCashDocuments, activeCompanyMovements, scopeToBooks } from "../records/active-client";
import { partyNames } from "../records/labels";
import { appState } from "../records/state";
import { renderSearchFilter } from "../shell/search";
import { field, filter, filters, options } from "../ui/components";
import { humanizeCode } from "../ui/format";
import { html, type Markup } from "../ui/html";
import { movementsOfAnyKind, quickFilterCounts } from "./journal-filters";

// What narrows the journal and the ledgers, in one line.

const periods = {
  year: "Anno solare",
  month: "Mese corrente",
  quarter: "Trimestre corrente",
  semester: "Semestre corrente",
  custom: "Personalizzato",
};

/**
 * The keys must match those of `quickFilterCounts`, which are looked up by them to give labels
 * such as "Fatture (12)".
 */
const quickFilters = {
  all: "Tutte",
  invoices: "Fatture",
  cash: "Incassi, banca e F24",
  manual: "Giroconti e assestamenti",
  unbalanced: "Da verificare",
};

/**
 * These codes are both the value and the text of their options.
 */
const origins = ["fattura", "banca", "spesa", "f24", "iva", "cespite", "manuale", "rettifica", "sistema"];
const statuses = ["bozza", "validata", "riaperta", "rettificata"];

/**
 * The empty value comes first and stands for no filter: `codes("Tutte", ["iva"])` gives `["",
 * "Tutte"]` and `["iva", "iva"]`.
 */
function codes(none: string, values: string[]): [string, string][] {
  return [["", none], ...values.map((value): [string, string] => [value, value])];
}

/** The causes that occur in the books, automatic ones among them: whichever is chosen finds something. */
const causeOptions = remembered(
  (movements: AccountingMovement[], causes: AccountingCause[], chosen: string): Markup => {
    const labels = new Map(causes.map(({ code, label }) => [code, label]));
    // The chosen code is added even if no movement has it, or the select could not show the
    // current choice. The set removes repeated codes, and the filter drops the empty one, which
    // has its own entry.
    const used = [...new Set([...movements.map(({ cause }) => cause), chosen])].filter(Boolean);
    // A code without a configured cause still gets a readable name.
    const named = used.map((code): [string, string] => [code, labels.get(code) ?? humanizeCode(code)]);
    // Sorted by label, not by code. The entry for all causes is put in front afterwards, so it
    // stays on top.
    return options([["", "Tutte le causali"], ...named.sort(alphabetical(([, label]) => label))], chosen);
  },
);

const partyOptions = remembered(
  (customers: Counterparty[], chosen: string): Markup =>
    options([["", "Tutte le controparti"], ...partyNames(customers)], chosen),
);

/** A ledger has its account already. */
export function renderToolbar(ofLedger = false): Markup {
  // `accountingChoices` is what the fields show, `accountingFilters` what is applied. "Applica
  // filtri" is disabled while both are the same object, so a changed field must bring a new
  // object: altering the shared one in place would leave the button disabled.
  const { accountingPeriodPreset, accountingFilter, accountingFilters, accountingChoices: chosen } = appState;
  const counts = quickFilterCounts(movementsOfAnyKind(), activeCompanyCashDocuments());
  const views = Object.entries(quickFilters).map(([id, label]): [string, string] => [
    id,
    `${label} (${counts[id as keyof typeof counts]})`,
  ]);
  // The name given to each field is the key of its value in `accountingChoices`.
  const select = (name: string, choices: Markup) =>
    html`<select name="${name}" data-journal-filter>${choices}</select>`;
  const date = (name: string, value: string) =>
    html`<input type="date" name="${name}" value="${value}" data-journal-filter>`;
  // `active` counts only what lies under `more`. With a cause and a status chosen it is 2. In a
  // ledger the account is neither offered nor counted, even if one is still chosen from the
  // journal.
  return filters({
    id: "accounting-filters",
    label: "Filtri contabili",
    fields: html`
      ${filter(
        "Periodo rapido",
        html`<select id="accounting-period" data-accounting-period>${options(periods, accountingPeriodPreset)}</select>`,
        "named",
      )}
      ${filter("Dal", date("fromDate", chosen.fromDate))}
      ${filter("Al", date("toDate", chosen.toDate))}
      ${filter(
        "Vista",
        html`<select id="accounting-view" data-accounting-quick-filter>${options(views, accountingFilter)}</select>`,
        "named",
      )}`,
    more: html`
      ${field({ label: "Centro / Commessa" }, select("costCenterCode", costCenterOptions(chosen.costCenterCode)))}
      ${
        !ofLedger &&
        field(
          { label: "Conto" },
          select("accountCode", html`<option value="">Tutti i conti</option>${accountOptions(chosen.accountCode)}`),
        )
      }
      ${field({ label: "Causale" }, select("causeCode", causeOptions(activeCompanyMovements(), appState.accountingCauses, chosen.causeCode)))}
      ${field({ label: "Cliente / Fornitore" }, select("partyId", partyOptions(scopeToBooks(appState.customers), chosen.partyId)))}
      ${field(
        { label: "Documento" },
        html`<input name="documentQuery" placeholder="Numero, protocollo o descrizione" value="${chosen.documentQuery}" data-journal-filter>`,
      )}
      ${field({ label: "Origine" }, select("origin", options(codes("Tutte", origins), chosen.origin)))}
      ${field({ label: "Stato" }, select("status", options(codes("Tutti", statuses), chosen.status)))}`,
    active: [
      chosen.costCenterCode,
      !ofLedger && chosen.accountCode,
      chosen.causeCode,
      chosen.partyId,
      chosen.documentQuery,
      chosen.origin,
      chosen.status,
    ].filter(Boolean).length,
    end: html`
      ${renderSearchFilter()}
      <button type="button" class="button small" data-action="accounting-apply-period" ${chosen === accountingFilters && "disabled"}>Applica filtri</button>
      <button type="button" class="button small" data-action="accounting-reset-filters">Reset filtri</button>`,
  });
}
