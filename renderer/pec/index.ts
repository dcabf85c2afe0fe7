/*
 * Binds the handlers of this folder to the names that markup and state refer to, such as those in
 * data-form and data-detail; a name changed on one side must change on the other. Choosing another
 * company also drops the last test result, because the view shows that result without checking
 * which company it belongs to.
 */
import { appState, sets } from "../records/state";
import type { Area } from "../shell/registry";
import { applyPecProviderPreset, submitPecSettings, syncPec, testPec } from "./mailbox";
import { renderPecMessage, renderPecView } from "./pec-view";
import { alignReminder, openPaymentReminder, renderPaymentReminderForm, submitPaymentReminder } from "./reminder";

/** Certified mail: the mailbox, its receipts and payment reminders. */
export const pec: Area = {
  views: { pec: { body: renderPecView } },

  modals: {
    reminder: {
      title: () => "Sollecito pagamento",
      body: renderPaymentReminderForm,
      close: () => {
        appState.reminderInvoiceId = undefined;
      },
    },
  },

  details: { "pec-message": renderPecMessage },

  forms: {
    "payment-reminder": { submit: submitPaymentReminder, refresh: alignReminder },
    "pec-settings": { submit: submitPecSettings, refresh: applyPecProviderPreset },
  },

  actions: {
    "payment-reminder": ({ id }) => openPaymentReminder(id),
    "test-pec": testPec,
    "sync-pec": syncPec,
  },

  controls: {
    "data-pec-company": { change: sets((id) => ({ pecCompanyFilterId: id, pecTestResult: undefined })) },
  },
};
