import type { Commands, SupportCommands, SupportTicket } from "../../shared/contracts";
import { isSupportManager } from "../records/access";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { failureMessage, telvara } from "../shell/bridge";
import { mayLeaveView } from "../shell/leaving";
import { loadAppData } from "../shell/loader";

type DeskCommand = Exclude<keyof SupportCommands, "support.createPreloginTicket">;

/** Sends a command of the desk, and shows what has become of its ticket. */
export async function runSupportCommand<Name extends DeskCommand>(
  name: Name,
  payload: Commands[Name]["payload"],
  notice: string,
): Promise<void> {
  const before = appState.supportSelectedTicketId;
  const result = (await telvara.command(name, payload as never)) as Commands[Name]["result"];
  // Whoever has gone on to another ticket meanwhile stays there.
  if (appState.supportSelectedTicketId === before) {
    appState.supportSelectedTicketId = "ticketId" in result ? result.ticketId : result.id;
  }
  await loadAppData({ silent: true });
  appState.notice = notice;
}

export function updateTicket(
  ticketId: string,
  changes: Omit<Commands["support.updateTicket"]["payload"], "ticketId" | "formerUserId">,
  notice: string,
): Promise<void> {
  const formerUserId = recordById(appState.supportTickets, ticketId)?.assignedUserId ?? null;
  return runSupportCommand("support.updateTicket", { ticketId, formerUserId, ...changes }, notice);
}

/** The ticket that an element names, unless it has gone in the meantime. */
export function loadedTicket(id: string): SupportTicket {
  const ticket = recordById(appState.supportTickets, id);
  if (!ticket) throw new Error("Ticket di assistenza non trovato.");
  return ticket;
}

/** Shows a conversation, which has been read then. */
export async function openTicket(ticketId: string): Promise<void> {
  const { supportSelectedTicketId, supportNewRequest, supportWorkspaceTab: tab } = appState;
  const isOpen = ticketId === supportSelectedTicketId && !supportNewRequest;
  if (!isOpen && !(await mayLeaveView())) return;
  Object.assign(appState, {
    supportSelectedTicketId: ticketId,
    supportNewRequest: undefined,
    notice: undefined,
    supportWorkspaceTab: tab === "board" ? "inbox" : tab,
  });
  await loadAppData({ sync: false });
  const { unreadBySupport } = loadedTicket(ticketId);
  if (isSupportManager() && unreadBySupport > 0) await markRead(ticketId);
}

async function markRead(ticketId: string): Promise<void> {
  await telvara.command("support.markRead", { ticketId });
  await loadAppData({ sync: false, silent: true });
}

let lastRead: SupportTicket | undefined;

/**
 * Whatever is said in the conversation before him, a customer has read. Operators share one counter: for them it counts
 * when one opens the ticket or answers.
 */
export function readShownConversation(): void {
  if (appState.view !== "support" || isSupportManager() || !document.querySelector(".view .conversation")) return;
  const ticket = recordById(appState.supportTickets, appState.supportSelectedTicketId);
  if (!ticket?.unreadByCustomer || ticket === lastRead) return;
  lastRead = ticket;
  // It stays marked when this fails, until something else is said.
  markRead(ticket.id).catch((failure) => failureMessage(failure) && console.warn(failure));
}
