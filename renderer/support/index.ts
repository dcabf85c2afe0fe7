/*
 * Ties the support desk to the shell through one Area object. Its keys are the names that the
 * markup carries as data-form, data-action and data-support attributes, so a name changed here has
 * to change there too. Most handlers come from the neighbouring modules; the filter controls just
 * copy their value into appState. After tickets are loaded, keepSelectedTicket sees to it that the
 * selection still points to one of them.
 */
import type { SupportStatus } from "../../shared/contracts";
import { recordById } from "../records/records";
import { appState, awaitField, sets } from "../records/state";
import type { Area } from "../shell/registry";
import { moveTicket } from "./board";
import { loadedTicket, openTicket, readShownConversation } from "./commands";
import { alignReply, grantAccess, revokeAccess, submitMessage } from "./conversation";
import { quickActions, submitCheck, submitTicketUpdate, toggleCheck } from "./inspector";
import { showClient } from "./overview";
import { closeRequest, startRequest, submitRequest } from "./request-form";
import { openSupport, openSupportTab, renderSupportView } from "./support-view";
import { shownTickets } from "./tickets";

/** The support desk: customers ask for help, and the customer care answers. */
export const support: Area = {
  views: { support: { body: renderSupportView, open: openSupport } },

  forms: {
    "support-new-ticket": { submit: submitRequest, busyLabel: "Invio in corso..." },
    "support-message": { submit: submitMessage, refresh: alignReply, busyLabel: "Invio in corso..." },
    "support-ticket-update": {
      submit: submitTicketUpdate,
      // Finds the record being edited through the data-ticket attribute that the form was drawn
      // with.
      edits: ({ dataset }) => loadedTicket(dataset["ticket"] ?? ""),
    },
    "support-checklist": { submit: submitCheck },
  },

  actions: {
    "support-new-request": ({ mode }) => startRequest(mode),
    "support-close-request": closeRequest,
    "support-grant-access": ({ id }) => grantAccess(id),
    "support-revoke-access": ({ id }) => revokeAccess(id),
    "support-client": ({ id }) => showClient(id),
    ...quickActions,
  },

  controls: {
    "data-support-tab": { click: openSupportTab },
    "data-support-ticket": { click: openTicket },
    "data-support-search": { input: sets((text) => ({ supportSearch: text })) },
    "data-support-company": { change: sets((id) => ({ supportCompanyFilterId: id })) },
    "data-support-status": { change: sets((status) => ({ supportStatusFilter: status as SupportStatus | "all" })) },
    "data-support-guides": { input: sets((text) => ({ supportKnowledgeSearch: text })) },
    "data-support-check": { change: toggleCheck },
    "data-support-move": { change: moveTicket },
  },

  loaded: { supportTickets: keepSelectedTicket },
  drawn: { readShownConversation },
};

/** The conversation of a ticket is loaded with it: that of the first in sight, when the selected one is gone. */
function keepSelectedTicket(): void {
  const { supportTickets, supportSelectedTicketId } = appState;
  // Looked up among all tickets, so a selected one that the filters hide stays selected.
  if (recordById(supportTickets, supportSelectedTicketId)) return;
  // The replacement comes from the filtered list, in its order. When that is empty the selection
  // becomes undefined and there is no conversation to wait for.
  const [first] = shownTickets();
  appState.supportSelectedTicketId = first?.id;
  if (!first) return;
  // Messages and checks both go with the selected ticket, so both are awaited once the selection
  // has moved.
  awaitField(appState, "supportMessages");
  awaitField(appState, "supportChecklistItems");
}
