/*
 * Draws the accounting page: a line with its actions, then one panel whose tabs share the same
 * workspace. The tab held in appState picks a renderer, and the parts of the ViewTab it returns
 * are spread over the page: above and below stand outside the panel, description, tools and
 * content inside it.
 */
import { appState } from "../records/state";
import { actionLine, panel, tabs, type ViewTab } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";
import { renderFixedAssetRegisterTab } from "./fixed-assets";
import { renderJournalTab } from "./journal";
import { renderAccountLedgerTab } from "./ledgers";
import { renderAccountingSettingsTab } from "./settings";

const tabNames = {
  journal: "Libro giornale",
  ledgers: "Mastrini",
  assets: "Cespiti",
  settings: "Impostazioni contabili",
};

/**
 * Keyed by the names above, so a tab that gets a name but no renderer does not compile.
 */
const renderTab: Record<keyof typeof tabNames, () => ViewTab> = {
  journal: renderJournalTab,
  ledgers: renderAccountLedgerTab,
  assets: renderFixedAssetRegisterTab,
  settings: renderAccountingSettingsTab,
};

export function renderAccountingView(): Markup {
  const current = appState.accountingWorkspaceTab;
  // Only the renderer of the current tab runs.
  const { above, description, tools, content = nothing, below } = renderTab[current]();
  return html`
    ${actionLine({
      title: "Prima Nota e Libro Giornale",
      note: "Un unico motore per fatture, incassi, pagamenti, spese, F24, banca, IVA e cespiti.",
      actions: html`
        <button type="button" class="button small" data-modal="settlement">Registra incasso / pagamento</button>
        <button type="button" class="button small" data-modal="movement">Nuova registrazione</button>`,
    })}
    ${above}
    ${panel({
      id: "accounting-workspace",
      title: tabNames[current],
      tabs: tabs("Aree contabili", tabNames, current, (tab) => html`data-accounting-tab="${tab}"`),
      description,
      tools,
      content,
    })}
    ${below}`;
}
