/*
 * Draws the security view: a line about the archive, a panel with three tabs, and what the current
 * tab places below it. The choice lives in appState.securityTab, which the open functions write
 * and the render function reads. Opening a tab draws nothing by itself; the change shows at the
 * next render.
 */
import { renderConservationTab } from "../conservation/documents";
import { appState } from "../records/state";
import type { Arguments } from "../shell/registry";
import { panel, tabs, type ViewTab } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";
import { renderAccessSettings, renderConsents } from "./access-settings";
import { renderArchive, renderArchiveLine } from "./archive";
import { renderAuditLog } from "./audit-log";

type Tab = typeof appState.securityTab;

const tabNames: Record<Tab, string> = {
  log: "Audit log",
  conservation: "Conservazione elettronica",
  archive: "Archivio e accessi",
};

/**
 * Functions, so that only the current tab is built.
 */
const renderTab: Record<Tab, () => ViewTab> = {
  log: renderAuditLog,
  conservation: renderConservationTab,
  archive: () => ({
    below: html`<div class="halves">${renderArchive()}${renderAccessSettings()}</div>${renderConsents()}`,
  }),
};

export function openSecurityTab(tab: string): void {
  appState.securityTab = tab as Tab;
}

/** A link may name a tab. */
export function openSecurity({ tab }: Arguments): void {
  // Without a tab in the link, the one opened last stays.
  if (tab) openSecurityTab(tab);
}

export function renderSecurityView(): Markup {
  const current = appState.securityTab;
  // The archive tab returns only what goes below, so its content needs a default.
  const { description, tools, content = nothing, below } = renderTab[current]();
  return html`
    ${renderArchiveLine()}
    ${panel({
      id: "security-workspace",
      title: tabNames[current],
      tabs: tabs("Sicurezza e backup", tabNames, current, (tab) => html`data-security-tab="${tab}"`),
      description,
      tools,
      content,
    })}
    ${below}`;
}
