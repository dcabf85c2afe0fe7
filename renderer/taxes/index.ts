/*
 * Ties the late payment form and the actions on its result to the names that the markup uses in
 * data-modal, data-form and data-action, so a name changed here must change there too.
 */
import { sets } from "../records/state";
import type { Area } from "../shell/registry";
import {
  alignLatePayment,
  openLatePayment,
  renderLatePaymentForm,
  submitRavvedimentoCalculation,
} from "./late-payment-form";
import { createF24, exportLatePayment } from "./late-payments";

/** Taxes that are paid late. */
export const taxes: Area = {
  modals: {
    ravvedimento: {
      title: () => "Ravvedimento operoso 2026",
      body: renderLatePaymentForm,
      open: openLatePayment,
      // Forgets the overdue tax the form was opened for, so that it is not preselected next time.
      close: () => openLatePayment({}),
    },
  },

  forms: { ravvedimento: { submit: submitRavvedimentoCalculation, refresh: alignLatePayment } },

  actions: {
    "ravvedimento-reset": sets(() => ({ ravvedimentoResult: undefined })),
    "ravvedimento-pdf": exportLatePayment,
    "ravvedimento-create-f24": createF24,
  },
};
