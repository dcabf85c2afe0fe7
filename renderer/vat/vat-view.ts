/*
 * Draws the VAT page: the deadlines above a panel with two tabs, registers and liquidations.
 * appState.vatTab holds the open tab; openVatTab and openVat set it, and renderVatView reads it to
 * pick the tab's name and renderer. Without a company only an empty state is drawn.
 */
import type { Company } from "../../shared/contracts";
import { isValidPeriod } from "../../shared/dates";
import { companyOfBooks } from "../records/active-client";
import { appState } from "../records/state";
import { drawSafely } from "../shell/guidance";
import type { Arguments } from "../shell/registry";
import { emptyState, panel, tabs, type ViewTab } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";
import { renderVatDeadlines } from "./deadlines";
import { chooseVatPeriod, renderLiquidationsTab } from "./liquidations";
import { renderRegistersTab } from "./registers";

type Tab = typeof appState.vatTab;

const tabNames: Record<Tab, string> = { registers: "Registri IVA", liquidations: "Liquidazione IVA" };

/**
 * Being keyed by Tab, this map and tabNames must both gain an entry before a new tab compiles.
 */
const renderTab: Record<Tab, (company: Company) => ViewTab> = {
  registers: renderRegistersTab,
  liquidations: renderLiquidationsTab,
};

export function openVatTab(tab: string): void {
  appState.vatTab = tab as Tab;
}

/** A link may name a tab, and the month that is to be liquidated. */
export function openVat({ tab, period }: Arguments): void {
  if (tab) openVatTab(tab);
  // A link without a valid period leaves the period chosen before as it is.
  if (isValidPeriod(period)) chooseVatPeriod(period);
}

export function renderVatView(): Markup {
  const company = companyOfBooks();
  if (!company) {
    return emptyState({
      title: "Nessuna azienda configurata.",
      text: "Registri e liquidazioni IVA compaiono con la prima azienda.",
    });
  }
  const current = appState.vatTab;
  // A tab may give no content, and the panel then gets nothing in its place.
  const { description, tools, content = nothing } = renderTab[current](company);
  return html`
    ${drawSafely(() => renderVatDeadlines(company))}
    ${panel({
      id: "vat-workspace",
      title: tabNames[current],
      tabs: tabs("IVA", tabNames, current, (tab) => html`data-vat-tab="${tab}"`),
      description,
      tools,
      content,
    })}`;
}
