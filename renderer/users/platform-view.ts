/*
 * Draws the platform workspace, one panel with a tab of companies and a tab of accounts. The
 * openers only write the chosen tab to the state, and renderPlatformView reads it back to pick the
 * title and the renderer. Both tables are narrowed by the same search text, the accounts through a
 * text put together here. The two tabs are linked: the number of users of a company leads to the
 * accounts, searched by the company's name.
 */
import type { Company, Role, UserAccount } from "../../shared/contracts";
import { remembered } from "../../shared/remember";
import { counted } from "../../shared/text";
import { userRoleNames } from "../records/labels";
import { searchCompanies, searchedText } from "../records/search-texts";
import { appState } from "../records/state";
import { withoutInventions } from "../registries/company-rules";
import { list } from "../shell/lists";
import type { Arguments } from "../shell/registry";
import { renderSearchFilter } from "../shell/search";
import { type Column, emptyState, panel, pill, tabs, twoLines, type ViewTab } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { userCompaniesLabel } from "./accounts";

/**
 * Taken from the state, so that a tab added there does not compile until both records below have
 * an entry for it.
 */
type Tab = typeof appState.platformTab;

const tabNames: Record<Tab, string> = {
  companies: "Aziende clienti",
  accounts: "Account cliente/professionista",
};

/**
 * Function declarations are hoisted and can be named here before they appear. The column lists
 * further down are constants, which works because they are read only when a tab is drawn.
 */
const renderTab: Record<Tab, () => ViewTab> = { companies: renderCompanies, accounts: renderAccounts };

/**
 * The text has to be a key of renderTab: the cast checks nothing at run time, and
 * renderPlatformView calls the entry it finds under it.
 */
export function openPlatformTab(tab: string): void {
  appState.platformTab = tab as Tab;
}

/** A link may name a tab. */
export function openPlatform({ tab }: Arguments): void {
  // Without a tab in the link, the one that was open last stays.
  if (tab) openPlatformTab(tab);
}

export function renderPlatformView(): Markup {
  const current = appState.platformTab;
  const { tools, content } = renderTab[current]();
  return panel({
    id: "platform-workspace",
    title: tabNames[current],
    tabs: tabs("Aziende e account", tabNames, current, (tab) => html`data-platform-tab="${tab}"`),
    tools: html`${renderSearchFilter()}${tools}`,
    content: html`<div id="platform-${current}">${content}</div>`,
  });
}

// Companies

/** How many people work for each company. */
const accountCounts = remembered((users: UserAccount[]) => {
  // Somebody who works for two companies counts once in each, so the counts can add up to more
  // than the number of users. Whether an account is active makes no difference.
  const counts = new Map<string, number>();
  for (const { scope, companyIds } of users) {
    // Platform accounts are not a company's own people, whatever companies they list.
    if (scope === "platform") continue;
    for (const id of companyIds) counts.set(id, (counts.get(id) ?? 0) + 1);
  }
  return counts;
});

/**
 * The pill counts all companies, also while a search hides some. The empty list tells two cases
 * apart: a search that found nothing, and a platform without any company, where creating the first
 * one is offered.
 */
function renderCompanies(): ViewTab {
  const { companies } = appState;
  return {
    tools: pill("blue", counted(companies.length, "azienda", "aziende")),
    content: list({
      id: "platform-companies",
      label: "Aziende clienti",
      columns: companyColumns,
      rows: searchCompanies(companies, searchedText()),
      key: ({ id }) => id,
      opens: ({ id }) => html`data-modal="company" data-company-id="${id}" title="Modifica azienda"`,
      empty:
        companies.length > 0
          ? emptyState({ title: "Nessuna azienda trovata.", text: "Cambia la ricerca per vederne altre." })
          : emptyState({
              title: "Nessuna azienda cliente.",
              text: "Crea la prima: i suoi utenti ne completeranno i dati al primo accesso.",
              action: html`<button type="button" class="button" data-modal="company">Nuova azienda</button>`,
            }),
    }),
  };
}

/**
 * The same word is shown and sorted by, so companies with and without an IBAN stand in two groups.
 * Whatever withoutInventions takes out counts as missing.
 */
function bankAccount(company: Company): string {
  return withoutInventions(company).iban ? "presente" : "mancante";
}

const companyColumns: Column<Company>[] = [
  {
    title: "Azienda",
    cell: ({ ragioneSociale, partitaIva }) => twoLines(ragioneSociale, partitaIva),
    order: ({ ragioneSociale }) => ragioneSociale,
  },
  {
    title: "Regime",
    kind: "fit",
    cell: ({ accountingRegime }) => accountingRegime || "-",
    order: ({ accountingRegime }) => accountingRegime,
  },
  {
    title: "IVA",
    kind: "fit",
    cell: ({ ivaPeriodicity }) => ivaPeriodicity || "-",
    order: ({ ivaPeriodicity }) => ivaPeriodicity,
  },
  {
    title: "PEC/SDI",
    // One column for two addresses: the PEC goes first, the SDI code stands in for it, and a dash
    // says that neither is left after withoutInventions.
    cell: (company) => {
      const { pec, codiceSdi } = withoutInventions(company);
      return pec || codiceSdi || "-";
    },
  },
  {
    title: "IBAN",
    kind: "fit",
    cell: bankAccount,
    order: bankAccount,
  },
  {
    title: "Utenti",
    kind: "fit",
    cell: renderAccountsOfCompany,
    // Sorted by the number itself, since the cell holds a button. A company missing from the map
    // has no users and counts as 0.
    order: ({ id }) => accountCounts(appState.users).get(id) ?? 0,
  },
];

/** Leads to them; a company that nobody works for is waiting for its first user. */
function renderAccountsOfCompany({ id, ragioneSociale }: Company): Markup {
  const count = accountCounts(appState.users).get(id) ?? 0;
  // The first button searches the accounts by the company's name, which finds them because
  // accountText includes the names of their companies. The second opens the account form with this
  // company's id.
  return count > 0
    ? html`<button type="button" class="link-button" data-view="platform" data-tab="accounts" data-search="${ragioneSociale}">${counted(count, "utente", "utenti")}</button>`
    : html`<button type="button" class="button small" data-modal="platformUser" data-company-id="${id}">Crea account</button>`;
}

// Accounts

const accountText = remembered((account: UserAccount, _companies: Company[], _roles: Role[]) => {
  // The text is in lower case and compared as it is, so the query must be in lower case too.
  // Company names go in for accounts of company scope only; others are found by name, email or
  // role.
  const { fullName, email, scope } = account;
  const companies = scope === "company" ? userCompaniesLabel(account) : "";
  return [fullName, email, companies, userRoleNames(account)].join(" ").toLowerCase();
});

function renderAccounts(): ViewTab {
  const { users, companies, roles } = appState;
  // An empty query keeps every account, because any text includes the empty one.
  const query = searchedText();
  return {
    tools: html`
      ${pill("blue", counted(users.length, "utente", "utenti"))}
      <button type="button" class="button small" data-modal="platformUser">Nuovo account</button>`,
    content: list({
      id: "platform-accounts",
      label: "Account",
      columns: accountColumns,
      rows: users.filter((account) => accountText(account, companies, roles).includes(query)),
      key: ({ id }) => id,
      opens: ({ id }) => html`data-detail="platform-user" data-id="${id}"`,
      empty: emptyState({ title: "Nessun account trovato.", text: "Cambia la ricerca per vederne altri." }),
    }),
  };
}

const accountColumns: Column<UserAccount>[] = [
  {
    title: "Utente",
    cell: ({ fullName, email }) => twoLines(fullName, email),
    order: ({ fullName }) => fullName,
  },
  { title: "Aziende collegate", cell: userCompaniesLabel, order: userCompaniesLabel },
  { title: "Ruoli e profilo", cell: userRoleNames, order: userRoleNames },
  {
    title: "Stato",
    kind: "fit",
    cell: ({ active }) => (active ? pill("green", "Attivo") : pill("amber", "Disattivo")),
    order: ({ active }) => (active ? "Attivo" : "Disattivo"),
  },
];
