/*
 * Draws the support tickets as a board with one column per status, and moves a ticket when another
 * status is chosen on its card. The tickets are those that shownTickets returns, and the same list
 * goes to the filters above the board. A move goes through updateTicket, which sends the command
 * and reloads the data; afterwards the select is set to the status that the records hold.
 */
import type { SupportStatus, SupportTicket } from "../../shared/contracts";
import { groupBy } from "../../shared/lists";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { longList } from "../shell/long-list";
import { board, boardCard, options, pill } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { updateTicket } from "./commands";
import { renderTicketFilters } from "./inbox";
import {
  formatDayMonthShort,
  isLate,
  priorityNames,
  priorityTones,
  shownTickets,
  statusNames,
  supportCompanyName,
} from "./tickets";

/** The same requests as in the inbox, by how far they have come. */
export function renderSupportBoard(): Markup {
  const tickets = shownTickets();
  const byStatus = groupBy(tickets, ({ status }) => status);
  // The columns follow statusNames and not the tickets, so their order is fixed and a status
  // without tickets still has its column.
  const columns = (Object.entries(statusNames) as [SupportStatus, string][]).map(([status, title]) => {
    // A status that no ticket has is missing from the map. The empty list gives its column a count
    // of 0.
    const ofStatus = byStatus.get(status) ?? [];
    return {
      key: status,
      title,
      count: ofStatus.length,
      cards: longList(`support-board-${status}`, ofStatus, drawCards, longestColumn),
      empty: "Nessun ticket",
    };
  });
  return html`${renderTicketFilters(tickets)}${board("Bacheca", columns)}`;
}

/** So many cards are drawn at first: seven columns stand side by side. */
const longestColumn = 20;

const drawCards = (tickets: SupportTicket[]) => html`<ul>${tickets.map(renderCard)}</ul>`;

/**
 * A ticket is moved with the select on its card, which starts at the current status. Its data-id
 * is what moveTicket reads back, so the two must stay in step.
 */
function renderCard(ticket: SupportTicket): Markup {
  // The due date is shown on each card, and turns red once isLate says so.
  const { id, priority, subject, companyId, code, slaDueAt, status } = ticket;
  return boardCard({
    key: id,
    title: subject,
    note: `${code} ${supportCompanyName(companyId)}`,
    opens: html`data-support-ticket="${id}"`,
    marks: html`
      ${pill(priorityTones[priority] ?? "blue", priorityNames[priority])}
      ${pill(isLate(ticket) ? "red" : "blue", formatDayMonthShort(slaDueAt))}
      <select data-support-move data-id="${id}" aria-label="Sposta ticket" title="Sposta ticket">${options(statusNames, status)}</select>`,
  });
}

/** A card that can't be moved stays in its column. */
export async function moveTicket(status: string, choice: HTMLElement): Promise<void> {
  // Without a data-id the id is empty; the ticket is then looked up under that and not guessed
  // from the page.
  const { id = "" } = choice.dataset;
  try {
    await updateTicket(id, { status: status as SupportStatus }, "Ticket spostato nella nuova colonna.");
  } finally {
    // Runs after success and failure alike. When the command fails, the record still has its old
    // status and the select jumps back to it; the error itself goes on to the caller. Only if the
    // ticket is no longer loaded does the chosen value stay.
    (choice as HTMLSelectElement).value = recordById(appState.supportTickets, id)?.status ?? status;
  }
}
