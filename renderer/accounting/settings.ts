/*
 * Builds the accounting settings tab from the loaded state: the chart of accounts on one side, and
 * causes, cost centres and deductibility rules stacked on the other. Each section reads its own
 * records, turns them into rows and hands them to a shared panel or foldable block. Only the chart
 * follows the search text. Nothing is changed here; the buttons carry data attributes that name
 * the dialog or ledger to open.
 */
import type { AccountingCause, CostCenter, DeductibilityRule, LedgerAccount } from "../../shared/contracts";
import { formatPercentPrecise } from "../../shared/format";
import { ascending } from "../../shared/lists";
import { accountNatureGroupLabel } from "../records/accounts";
import { companyOfBooks, scopeToBooks } from "../records/active-client";
import { searchedText } from "../records/search-texts";
import { appState } from "../records/state";
import { list } from "../shell/lists";
import { renderSearchFilter } from "../shell/search";
import {
  type Column,
  emptyState,
  folded,
  type Item,
  items,
  panel,
  pill,
  twoLines,
  type ViewTab,
} from "../ui/components";
import { html, type Markup } from "../ui/html";

/** What the journal relies on: the chart of accounts beside causes, centres and rules. */
export function renderAccountingSettingsTab(): ViewTab {
  return {
    below: html`
      <div class="halves">
        ${renderChart()}
        <div class="stack">${renderCauses()}${renderCenters()}${renderRules()}</div>
      </div>`,
  };
}

/**
 * Causes are taken as they are in the state, without the narrowing to the open books that cost
 * centres get.
 */
function renderCauses(): Markup {
  const causes = appState.accountingCauses;
  return folded({
    id: "accounting-causes",
    title: "Causali contabili",
    description: "Template Dare/Avere ricercabili e personalizzabili.",
    tools: html`<span class="muted">${causes.length}</span><button type="button" class="button small" data-modal="accountingCause">Nuova causale</button>`,
    content: items("Causali contabili", causes.map(causeItem), html`<p class="muted">Nessuna causale.</p>`),
  });
}

/**
 * A template may leave either account open, and a dash then fills its place: a cause with only a
 * debit account 100 reads "D 100 / A -".
 */
function causeItem({ id, label, code, system, debitAccountCode, creditAccountCode }: AccountingCause): Item {
  return {
    key: id,
    title: label,
    note: `${code} - ${system ? "sistema" : "aziendale"}`,
    end: `D ${debitAccountCode ?? "-"} / A ${creditAccountCode ?? "-"}`,
  };
}

function renderCenters(): Markup {
  // The counter and the rows share this narrowed list, so they agree with each other. Inactive
  // centres are kept and marked, not hidden.
  const centers = scopeToBooks(appState.costCenters);
  return folded({
    id: "cost-centers",
    open: true,
    title: "Centri di costo e commesse",
    description: "Dimensioni gestionali usate in registrazioni, documenti e report.",
    tools: html`<span class="muted">${centers.length}</span><button type="button" class="button small" data-modal="costCenter">Nuovo centro</button>`,
    content: items("Centri di costo e commesse", centers.map(centerItem), html`<p class="muted">Nessun centro.</p>`),
  });
}

function centerItem({ id, code, name, kind, active }: CostCenter): Item {
  return {
    key: id,
    title: `${code} - ${name}`,
    note: kind,
    end: active ? pill("green", "attivo") : pill("amber", "disattivo"),
  };
}

function renderRules(): Markup {
  // The rules are stored on the company itself. With no company, or one without rules, the section
  // shows a count of 0 and its empty text.
  const rules = companyOfBooks()?.deductibilityRules ?? [];
  return folded({
    id: "deductibility-rules",
    open: true,
    title: "Regole fiscali / deducibilita",
    description: "Percentuali predefinite per categoria e settore, sempre soggette a validazione professionale.",
    tools: html`<span class="muted">${rules.length}</span><button type="button" class="button small" data-modal="deductibilityRule">Nuova regola</button>`,
    content: html`
      ${items("Regole fiscali", rules.map(ruleItem), html`<p class="muted">Nessuna regola configurata.</p>`)}
      <footer class="panel-foot">Le percentuali sono configurabili e devono essere validate dal professionista.</footer>`,
  });
}

/**
 * A rule without a sector is titled by its category alone. The two percentages are separate: one
 * is for the cost, the other for the VAT.
 */
function ruleItem({ id, category, sector, note, ...rule }: DeductibilityRule): Item {
  const deductible = formatPercentPrecise(rule.costDeductibilityPercent);
  const recoverable = formatPercentPrecise(rule.vatRecoverabilityPercent);
  return {
    key: id,
    title: sector ? `${category} - ${sector}` : category,
    note: note ?? "Regola aziendale",
    end: `Deduc. ${deductible} / IVA ${recoverable}`,
  };
}

/**
 * The text to search is in lower case, so the query must be too. The default keeps the word
 * "undefined" out of it for accounts without a group. Code, description and group are joined by
 * spaces, so a query can run across them, such as the end of a code and the start of its
 * description.
 */
function accountText({ code, description, group = "" }: LedgerAccount): string {
  return `${code} ${description} ${group}`.toLowerCase();
}

function renderChart(): Markup {
  const { accounts } = appState;
  const query = searchedText();
  // An empty query is contained in every text and keeps all accounts. The filter also returns a
  // new array, so the sort further down does not reorder the accounts in the state.
  const found = accounts.filter((account) => accountText(account).includes(query));
  // The description counts the whole chart, so its number stays the same while a search shortens
  // the list.
  return panel({
    id: "chart-of-accounts",
    title: "Piano dei conti",
    description: `${accounts.length} conti disponibili, ordinati per macroarea e ricercabili.`,
    tools: html`${pill("blue", "PMI Italia")}${renderSearchFilter()}`,
    content: list({
      id: "chart",
      label: "Piano dei conti",
      columns,
      rows: found.sort(ascending(({ code }) => code)),
      key: ({ id }) => id,
      empty: emptyState({ title: "Nessun conto trovato.", text: "Cambia la ricerca per vederne altri." }),
    }),
  });
}

/**
 * Filled when the module loads, before any tab is drawn, so the chart above can use it. A column
 * without an order, as the section here, gives the list no value to sort by.
 */
const columns: Column<LedgerAccount>[] = [
  {
    title: "Codice",
    kind: "fit",
    // The code serves as label and as the key by which the ledger is opened, so it is passed on
    // unformatted.
    cell: ({ code }) =>
      html`<button type="button" class="link-button" title="Apri il mastrino" data-account-ledger="${code}">${code}</button>`,
    order: ({ code }) => code,
  },
  {
    title: "Conto",
    // The label derived from the account's nature steps in only when the group is missing; an
    // empty group would be shown as it is.
    cell: (account) => twoLines(account.description, account.group ?? accountNatureGroupLabel(account)),
    order: ({ description }) => description,
  },
  { title: "Natura", kind: "fit", cell: ({ nature }) => nature, order: ({ nature }) => nature },
  { title: "Sezione", kind: "fit", cell: ({ section }) => section },
];
