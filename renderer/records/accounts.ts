import { accounts } from "../../shared/accounts";
import type { AccountNature, CostCenter, LedgerAccount } from "../../shared/contracts";
import { ascending, groupBy } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { options } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { companyOfBooks, scopeToBooks } from "./active-client";
import { appState } from "./state";

// The chart of accounts and the centres, as the forms and filters of several areas offer them. What a record names
// stays on offer when it is no longer in use: a form must not change what its user has not touched.

const natureHeadings: Record<AccountNature, string> = {
  attivo: "1. Attivo - liquidita, clienti e crediti",
  passivo: "2. Passivo - fornitori e debiti",
  patrimonio: "3. Patrimonio netto",
  costo: "6. Costi",
  ricavo: "7. Ricavi",
};

/** The part of the chart that an account stands in. */
export function accountNatureGroupLabel({ nature }: LedgerAccount): string {
  return natureHeadings[nature];
}

export function accountsOfNature(nature: AccountNature): LedgerAccount[] {
  return appState.accounts.filter((account) => account.nature === nature);
}

/** Whoever may not see the chart of accounts still books each document where it belongs. */
const usualAccounts: LedgerAccount[] = [
  { id: "costs", code: accounts.generalCosts, description: "Costi generali", nature: "costo", section: "dare" },
  { id: "revenues", code: accounts.services, description: "Ricavi", nature: "ricavo", section: "avere" },
  { id: "bank", code: accounts.bank, description: "Banca c/c", nature: "attivo", section: "dare" },
  { id: "vat", code: accounts.outputVat, description: "IVA a debito", nature: "passivo", section: "avere" },
];

export function offeredAccounts(): LedgerAccount[] {
  if (appState.accounts.length > 0) return appState.accounts;
  const ownVat = companyOfBooks()?.defaultVatAccount;
  return usualAccounts.map((account) => (account.id === "vat" && ownVat ? { ...account, code: ownVat } : account));
}

/** The accounts by code, under the headings of the chart. An empty choice stands before them where a form needs one. */
export function accountOptions(chosen = "", accounts: LedgerAccount[] = appState.accounts): Markup {
  return accountGroups(accounts, chosen);
}

const accountGroups = remembered((accounts: LedgerAccount[], chosen: string): Markup => {
  const groups = [...groupBy(accounts.toSorted(ascending(({ code }) => code)), accountNatureGroupLabel)];
  const isMissing = chosen !== "" && !accounts.some(({ code }) => code === chosen);
  return html`
    ${isMissing && options([[chosen, `${chosen} - Conto non censito`]], chosen)}
    ${groups.sort(ascending(([heading]) => heading)).map(
      ([heading, group]) => html`
        <optgroup label="${heading}">
          ${options(
            group.map(({ code, description }) => [code, `${code} - ${description}`]),
            chosen,
          )}
        </optgroup>`,
    )}`;
});

/** The active centres and projects, after an empty choice. */
export function costCenterOptions(chosen = ""): Markup {
  return centerOptions(scopeToBooks(appState.costCenters), chosen);
}

const centerOptions = remembered((centers: CostCenter[], chosen: string): Markup => {
  const offered = centers
    .filter(({ code, active }) => active || code === chosen)
    .sort(
      ascending(
        ({ kind }) => kind,
        ({ code }) => code,
      ),
    );
  const choices = offered.map(({ code, name, kind }): [string, string] => [code, `${code} - ${name} (${kind})`]);
  // Companies that are seen together share most of their codes.
  return options([["", "Nessun centro / commessa"], ...new Map(choices)], chosen);
});
