/*
 * Ties the request names for certified mail, invoice outcomes and payment reminders to the
 * functions that handle them, grouped as queries, changes and operations, with the table checked
 * against AreaRequests while each handler keeps its own type.
 */
import type { AreaRequests } from "../requests";
import { listPecMessages, syncPecMessages, testPecConnection } from "./inbox";
import { listPecSettings, updatePecSettings } from "./mailbox";
import { recordOutcome } from "./outcomes";
import { createPaymentReminder, listPaymentReminders } from "./reminders";

export const pecRequests = {
  queries: {
    "pec.settings": listPecSettings,
    "pec.messages": listPecMessages,
    "reminders.list": listPaymentReminders,
  },
  changes: {
    "invoice.recordOutcome": recordOutcome,
    "pec.updateSettings": updatePecSettings,
  },
  operations: {
    "pec.testConnection": testPecConnection,
    "pec.syncMessages": syncPecMessages,
    "reminder.create": createPaymentReminder,
  },
} satisfies AreaRequests;
