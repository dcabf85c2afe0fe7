import { sets } from "../records/state";
import type { Area } from "../shell/registry";
import { submitInvoice } from "./documents";
import { alignProvider, submitConservationSettings, testService } from "./settings-form";

/** Digital preservation. The security view shows it. */
export const conservation: Area = {
  forms: { "conservation-settings": { submit: submitConservationSettings, refresh: alignProvider } },

  actions: {
    "conservation-test": ({ id }) => testService(id),
    "conservation-submit": ({ id }) => submitInvoice(id),
  },

  controls: {
    "data-conservation-company": { change: sets((conservationCompanyId) => ({ conservationCompanyId })) },
  },
};
