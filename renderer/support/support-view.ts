/*
 * Draws the support screen from one shared state in two shapes: a console for whoever
 * isSupportManager() accepts, and a smaller area with two tabs for everybody else. Both count
 * appState.supportTickets anew at each drawing and hand the content of the current tab to a panel
 * with the id support-workspace. The two openers draw nothing: they write the tab and the begun
 * request to appState, where the render functions read them.
 */
import type { SupportTicket } from "../../shared/contracts";
import { isSupportManager } from "../records/access";
import { appState } from "../records/state";
import type { Arguments } from "../shell/registry";
import { emptyState, figures, panel, tabs } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { renderSupportBoard } from "./board";
import { renderSupportKnowledge } from "./guides";
import { renderSupportInbox } from "./inbox";
import { renderSupportClientGrid, renderSupportReports } from "./overview";
import { isLate, isOpen } from "./tickets";

// One view for two: customers ask, and the customer care answers.

type Tab = typeof appState.supportWorkspaceTab;

/**
 * The cast checks nothing at run time. renderConsole calls whatever renderConsoleTab holds under
 * this name, so callers must pass one of its keys.
 */
export function openSupportTab(tab: string): void {
  appState.supportWorkspaceTab = tab as Tab;
}

/** A link may name a tab, and begin a request there. */
export function openSupport({ tab, newRequest }: Arguments): void {
  // A link without a tab changes nothing: the last tab and a request already begun both stay.
  if (!tab) return;
  openSupportTab(tab);
  // Written even when the link carries no request: undefined then clears one begun earlier.
  appState.supportNewRequest = newRequest as typeof appState.supportNewRequest;
}

export function renderSupportView(): Markup {
  return isSupportManager() ? renderConsole() : renderCustomerArea();
}

/**
 * Counts over all tickets in the state, not over shownTickets(), so the figures stay the same
 * while the list is searched or filtered.
 */
function count(test: (ticket: SupportTicket) => boolean): number {
  return appState.supportTickets.filter(test).length;
}

function newRequest(mode: Markup, label: string): Markup {
  return html`<button type="button" class="button small" data-action="support-new-request" ${mode}>${label}</button>`;
}

const newTicket = html`data-mode="ticket"`;

// For the customer care

const renderConsoleTab: Record<Tab, () => Markup> = {
  today: renderSupportInbox,
  inbox: renderSupportInbox,
  board: renderSupportBoard,
  clients: renderSupportClientGrid,
  knowledge: renderSupportKnowledge,
  reports: renderSupportReports,
};

function renderConsole(): Markup {
  const current = appState.supportWorkspaceTab;
  const open = count(isOpen);
  const late = count(isLate);
  // Goes by the missing assignee, not by the status da_assegnare: a new ticket that nobody holds
  // counts too, a solved one does not.
  const unassigned = count((ticket) => isOpen(ticket) && !ticket.assignedUserId);
  // The tabs today and inbox draw the same content and differ only in what they count. With 5 open
  // tickets, 2 of them late, Oggi shows 2 and Inbox shows 5, since late tickets are open ones too.
  const names: Record<Tab, Content> = {
    today: late > 0 ? html`Oggi <span class="badge red">${late}</span>` : "Oggi",
    inbox: withCount("Inbox", open),
    board: withCount("Bacheca", open),
    clients: "Clienti",
    knowledge: "Conoscenza",
    reports: "Report",
  };
  return html`
    ${figures("Indicatori", [
      { label: "Ticket aperti", value: open },
      { label: "SLA scaduti", value: late, tone: late > 0 ? "red" : "green" },
      { label: "Da assegnare", value: unassigned, tone: unassigned > 0 ? "amber" : "green" },
      { label: "Attesa cliente", value: count(({ status }) => status === "attesa_cliente") },
    ])}
    ${panel({
      id: "support-workspace",
      title: "Area Customer Care",
      description: "Gestisci conversazioni, ticket, assegnazioni, SLA e carichi di lavoro del team.",
      tabs: tabs("Area Customer Care", names, current, (tab) => html`data-support-tab="${tab}"`),
      tools: newRequest(newTicket, "Nuovo ticket"),
      content: renderConsoleTab[current](),
    })}`;
}

function withCount(name: string, number: number): Content {
  return number > 0 ? html`${name} <small>${number}</small>` : name;
}

// For customers

function renderCustomerArea(): Markup {
  // The state may hold a tab that only the console has, such as "board". It is read as inbox here,
  // and the state is left as it is.
  const current = appState.supportWorkspaceTab === "knowledge" ? "knowledge" : "inbox";
  const open = count(isOpen);
  const waiting = count(({ status }) => status === "attesa_cliente");
  // A begun request counts even before the first ticket exists; otherwise the empty state would
  // stay in place of the inbox.
  const hasBegun = appState.supportTickets.length > 0 || appState.supportNewRequest !== undefined;
  const names = { inbox: withCount("Le mie conversazioni", open), knowledge: "Guide rapide" };
  // The panel leaves its buttons out while nothingAsked() is shown, which offers the same two
  // itself. The figures need not add up: a ticket that is "nuovo" is open but not in hand, while
  // both kinds of escalation count as in hand.
  return html`
    ${figures("Indicatori", [
      { label: "Richieste aperte", value: open },
      {
        label: "In gestione",
        value: count(({ status }) => status === "in_lavorazione" || status.startsWith("escalation")),
      },
      { label: "Serve una risposta", value: waiting, tone: waiting > 0 ? "amber" : "green" },
      { label: "Risolte", value: count((ticket) => !isOpen(ticket)) },
    ])}
    ${panel({
      id: "support-workspace",
      title: "Chat e ticket",
      description: "Apri una richiesta, conversa con l'assistenza e segui ogni aggiornamento.",
      tabs: tabs("Chat e ticket", names, current, (tab) => html`data-support-tab="${tab}"`),
      tools: (hasBegun || current === "knowledge") && newRequestButtons(),
      content: current === "knowledge" ? renderSupportKnowledge() : hasBegun ? renderSupportInbox() : nothingAsked(),
    })}`;
}

function newRequestButtons(): Markup {
  return html`${newRequest(html`data-mode="chat"`, "Avvia chat")}${newRequest(newTicket, "Apri ticket")}`;
}

function nothingAsked(): Markup {
  return emptyState({
    title: "Nessuna richiesta aperta",
    text: "Descrivi il problema: il team Customer Care ti rispondera nella stessa conversazione.",
    action: html`<div class="actions">${newRequestButtons()}</div>`,
  });
}
