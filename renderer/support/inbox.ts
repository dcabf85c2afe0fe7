/*
 * Draws the inbox: the filter bar, the list of requests and, beside it, the selected conversation,
 * the form for a new request or a hint. The selection and the filtered tickets come from appState;
 * the list passes through steady and longList before its rows are drawn. Operators also get a
 * company filter, priority dots, late marks and the inspector. Nothing here changes the state: the
 * data-support attributes in the markup lead to the controls that do.
 */
import type { SupportStatus, SupportTicket } from "../../shared/contracts";
import { counted } from "../../shared/text";
import { isSupportManager, unreadCounter } from "../records/access";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { longList } from "../shell/long-list";
import { steady } from "../shell/steady";
import {
  bothEnds,
  emptyState,
  filter,
  filters,
  type Item,
  items,
  options,
  panelBody,
  panes,
  pill,
  searchBox,
} from "../ui/components";
import { html, type Markup } from "../ui/html";
import { renderSupportConversation } from "./conversation";
import { renderSupportInspector } from "./inspector";
import { renderSupportNewTicketForm } from "./request-form";
import {
  chosenCompany,
  companyChoices,
  formatElapsedShort,
  isLate,
  priorityNames,
  priorityTones,
  shownTickets,
  statusNames,
  supportCompanyName,
} from "./tickets";

// The requests, and beside them the conversation of one.

export function renderTicketFilters(tickets: SupportTicket[]): Markup {
  const { supportTickets, companies, supportSearch, supportStatusFilter } = appState;
  const isOperator = isSupportManager();
  // This only words the order, the sorting is not done here, so the two have to be changed
  // together. It travels inside the plural form, and the singular goes without it.
  const order = isOperator ? "ordinate per priorita e SLA" : "ordinate per ultimo aggiornamento";
  return filters({
    id: "support-filters",
    label: "Filtri richieste",
    fields: html`
      ${searchBox("Cerca codice, cliente o argomento", html`data-support-search value="${supportSearch}"`)}
      ${
        isOperator &&
        filter(
          "Azienda",
          html`<select data-support-company>${options(companyChoices(supportTickets, companies), chosenCompany())}</select>`,
          "named",
        )
      }
      ${filter(
        "Stato",
        html`<select data-support-status>${options({ all: "Tutti gli stati", ...statusNames }, supportStatusFilter)}</select>`,
        "named",
      )}`,
    end: html`<span class="muted">${counted(tickets.length, "richiesta", `richieste ${order}`)}</span>`,
  });
}

export function renderSupportInbox(): Markup {
  const tickets = shownTickets();
  const { supportTickets, supportSelectedTicketId, supportNewRequest } = appState;
  // What is being written takes the place of the conversation.
  const selected = supportNewRequest ? undefined : recordById(supportTickets, supportSelectedTicketId);
  // The test is on all tickets, not on the filtered ones: filters that match nothing must leave
  // the panes standing. A request being written needs the panes too, or nobody could write the
  // very first one.
  if (supportTickets.length === 0 && !supportNewRequest) return html`${renderTicketFilters(tickets)}${nothingYet}`;
  // The bar counts tickets while the list draws rows, so the two can differ as long as a ticket
  // dropped by the filters keeps its row.
  const { rows } = steady("support-tickets", tickets, ({ id }) => id);
  // One that no longer passes the filters is shown as it is now, too.
  const inSight = rows.map((ticket) => recordById(supportTickets, ticket.id) ?? ticket);
  // While a new request is written nothing counts as selected, so the inspector goes away together
  // with the conversation.
  return html`
    ${renderTicketFilters(tickets)}
    ${panes({
      listId: "support-tickets",
      list: longList("support-tickets", inSight, (rows) => renderTicketList(rows, selected)),
      detail: selected
        ? renderSupportConversation(selected)
        : supportNewRequest
          ? renderSupportNewTicketForm()
          : nothingChosen,
      aside: selected && isSupportManager() && renderSupportInspector(selected),
    })}`;
}

const nothingYet = emptyState({ title: "Nessuna richiesta", text: "Le richieste dei clienti compaiono qui." });
const nothingChosen = emptyState({ title: "Seleziona una richiesta", text: "Cambia i filtri per vederne altre." });

function renderTicketList(tickets: SupportTicket[], selected: SupportTicket | undefined): Markup {
  // With no tickets at all the list is drawn only beside a first request being written, and then
  // the filters are not to blame for its being empty.
  const none = appState.supportTickets.length > 0 && "Nessun ticket corrisponde ai filtri.";
  // Compared by reference: the rows and the selected ticket are both looked up in supportTickets.
  // With an older copy in the list, no row would be marked as current.
  const rows = tickets.map((ticket) => renderTicketRow(ticket, ticket === selected));
  return html`${items("Elenco ticket", rows, panelBody(none))}`;
}

/** A row has no room for two marks: the state turns red, and says why under the pointer. */
function lateStatus(status: SupportStatus): Markup {
  const late = "SLA scaduto";
  // A title needs a pointer and red needs eyes, so the same words are repeated for screen readers.
  return html`<span title="${late}">${pill("red", statusNames[status])}<span class="sr-only">${late}</span></span>`;
}

function renderTicketRow(ticket: SupportTicket, current: boolean): Item {
  const { id, code, companyId, requesterName, subject, status, priority, lastMessageAt } = ticket;
  const isOperator = isSupportManager();
  // The counter to read depends on who is looking: unreadCounter gives the name of the ticket's
  // field, not a number.
  const unread = ticket[unreadCounter()];
  return {
    key: id,
    title: bothEnds(
      html`${isOperator && html`<i class="dot ${priorityTones[priority]}" title="${priorityNames[priority]}"></i> `}${subject}`,
      html`${unread > 0 && html`<span class="badge red">${counted(unread, "nuovo", "nuovi")}</span> `}${formatElapsedShort(lastMessageAt)}`,
    ),
    note: bothEnds(
      isOperator ? `${code} ${supportCompanyName(companyId)} - ${requesterName}` : code,
      isOperator && isLate(ticket) ? lateStatus(status) : statusNames[status],
    ),
    opens: html`data-support-ticket="${id}"`,
    current,
  };
}
