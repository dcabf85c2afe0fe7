/*
 * Draws the page for expenses, F24 and bank around the tab held in appState.cashTab. Each tab's
 * renderer returns its parts, and this page places them: above and below go outside the panel, the
 * others inside it.
 */
import { renderOpenItemsTab, settledByBookkeeper } from "../accounting/open-items";
import { canUseAccounting } from "../records/access";
import { appState } from "../records/state";
import { renderLatePaymentsTab } from "../taxes/late-payments";
import { actionLine, panel, tabs, type ViewTab } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";
import { renderCashDocumentsTab } from "./documents";
import { renderCashSummary } from "./summary";

/**
 * These names serve twice, in the tab bar and as the title of the panel, and their keys define
 * which tabs exist.
 */
const tabNames = {
  documents: "Documenti",
  openItems: "Partite aperte",
  latePayments: "Ravvedimento operoso",
  summary: "Automazione e categorie",
};

/**
 * Typed by the keys of tabNames, so a new name does not compile without its renderer.
 */
const renderTab: Record<keyof typeof tabNames, () => ViewTab> = {
  documents: renderCashDocumentsTab,
  openItems: renderOpenItemsTab,
  latePayments: renderLatePaymentsTab,
  summary: renderCashSummary,
};

export function renderCashView(): Markup {
  const current = appState.cashTab;
  const { above, description, tools, content = nothing, below } = renderTab[current]();
  // The note tests the accounting permission first. Without it, the open items tab explains who
  // settles them and the other tabs get the short text.
  return html`
    ${actionLine({
      title: "Cruscotto spese, F24 e banca",
      note: canUseAccounting()
        ? "Carica e controlla F24, estratti conto, ricevute e scontrini. Incassi e pagamenti delle fatture si registrano nelle Partite aperte, mantenendo il collegamento al documento originario."
        : current === "openItems"
          ? settledByBookkeeper
          : "Carica e controlla F24, estratti conto, ricevute e scontrini.",
      actions: html`<button type="button" class="button small" data-modal="cashDocument">Carica documento</button>`,
    })}
    ${above}
    ${panel({
      id: "cash-workspace",
      title: tabNames[current],
      tabs: tabs("Spese, F24 e banca", tabNames, current, (tab) => html`data-cash-tab="${tab}"`),
      description,
      tools,
      content,
    })}
    ${below}`;
}
