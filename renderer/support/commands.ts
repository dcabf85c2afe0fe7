import type { Commands, SupportCommands, SupportTicket } from "../../shared/contracts";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { mayLeaveView } from "../shell/leaving";
import { loadAppData } from "../shell/loader";
import { unreadCounter } from "./tickets";

type DeskCommand = Exclude<keyof SupportCommands, "support.createPreloginTicket">;

/** Sends a command of the desk, and shows what has become of its ticket. */
export async function runSupportCommand<Name extends DeskCommand>(
  name: Name,
  payload: Commands[Name]["payload"],
  notice: string,
): Promise<void> {
  const result = (await telvara.command(name, payload as never)) as Commands[Name]["result"];
  appState.supportSelectedTicketId = "ticketId" in result ? result.ticketId : result.id;
  appState.notice = notice;
  await loadAppData({ silent: true });
}

export function updateTicket(
  ticketId: string,
  changes: Omit<Commands["support.updateTicket"]["payload"], "ticketId">,
  notice: string,
): Promise<void> {
  return runSupportCommand("support.updateTicket", { ticketId, ...changes }, notice);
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
  if (!loadedTicket(ticketId)[unreadCounter()]) return;
  await telvara.command("support.markRead", { ticketId });
  await loadAppData({ sync: false, silent: true });
}
