import { recordById } from "../records/records";
import { appState } from "../records/state";
import type { Area } from "../shell/registry";

export const support: Area = {
  loaded: { supportTickets: keepSelectedTicket },
};

/** The conversation of a ticket is loaded with it: that of the first one, when the selected one is gone. */
function keepSelectedTicket(): void {
  const { supportTickets, supportSelectedTicketId } = appState;
  const selected = recordById(supportTickets, supportSelectedTicketId) ?? supportTickets[0];
  appState.supportSelectedTicketId = selected?.id;
}
