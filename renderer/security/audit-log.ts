/*
 * Lists the recorded security events and shows one of them in detail. A row carries the event's id
 * in its attributes, and renderSecurityEvent looks the event up again by that id. List and detail
 * share the functions that write action, user and status, so an event reads the same in both.
 * Everything comes from appState; nothing is changed or loaded here.
 */
import type { SecurityEvent } from "../../shared/contracts";
import { formatDateTime } from "../../shared/format";
import { counted } from "../../shared/text";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { list } from "../shell/lists";
import type { Detail } from "../shell/registry";
import { type Column, emptyState, facts, pill, renderInfoField, type ViewTab } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { eventLabel, eventMessage } from "./event-labels";

export function renderAuditLog(): ViewTab {
  const { securityEvents } = appState;
  return {
    description: "Ogni operazione lascia una traccia con data, utente ed esito.",
    tools: pill("blue", counted(securityEvents.length, "evento", "eventi")),
    content: list({
      id: "security-events",
      label: "Audit log",
      columns,
      rows: securityEvents,
      // Identifies the row by the event itself and not by its place, which changes when the user
      // sorts.
      key: ({ id }) => id,
      // "security-event" names the kind of detail, and the id is what the detail is found by.
      opens: ({ id }) => html`data-detail="security-event" data-id="${id}"`,
      empty: emptyState({
        title: "Nessun evento registrato.",
        text: "Le operazioni di chi lavora per le tue aziende compaiono qui.",
      }),
    }),
  };
}

/**
 * The render functions used here are declared further down, which works because function
 * declarations are hoisted.
 */
const columns: Column<SecurityEvent>[] = [
  {
    title: "Data",
    kind: "fit",
    cell: ({ occurredAt }) => formatDateTime(occurredAt),
    // Sorted by the recorded value, since the formatted date is made for reading and need not sort
    // in order of time.
    order: ({ occurredAt }) => occurredAt,
  },
  { title: "Azione", cell: renderAction, order: ({ action }) => action, wide: true },
  { title: "Utente", kind: "fit", cell: userOf, order: userOf },
  { title: "Stato", kind: "fit", cell: renderStatus, order: ({ status }) => status },
  { title: "Messaggio", cell: ({ message }) => eventMessage(message), wide: true },
];

/** As it is recorded, with what it means. */
function renderAction({ action }: SecurityEvent): Markup {
  // The recorded code comes first because the column is sorted by it, not by the label.
  return html`${action} <small class="muted">${eventLabel(action)}</small>`;
}

/** A sign-in that fails has no user, and one who is gone has no name. */
function userOf({ userId }: SecurityEvent): string {
  // Serves as cell and as sort value, so events without a known user stand together under "-".
  return recordById(appState.users, userId)?.fullName ?? "-";
}

function renderStatus({ status }: SecurityEvent): Markup {
  // Any status other than "success" shows as failed.
  return status === "success" ? pill("green", "riuscito") : pill("red", "non riuscito");
}

export function renderSecurityEvent(id: string): Detail | undefined {
  const event = recordById(appState.securityEvents, id);
  // The id may no longer match a loaded event; the caller then gets undefined instead of a detail.
  if (!event) return undefined;
  return {
    title: `Audit: ${event.action}`,
    body: html`
      ${facts(html`
        ${renderInfoField("Data", formatDateTime(event.occurredAt))}
        ${renderInfoField("Azione", renderAction(event))}
        ${renderInfoField("Utente", userOf(event))}
        ${renderInfoField("Stato", renderStatus(event))}`)}
      ${facts(renderInfoField("Messaggio", eventMessage(event.message)))}`,
  };
}
