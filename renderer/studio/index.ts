import { activeStudioCompanyId } from "../records/active-client";
import { mayLeaveView } from "../shell/leaving";
import type { Area } from "../shell/registry";
import {
  clearStudioClient,
  renderStudioClientRequired,
  renderStudioClientSelector,
  selectStudioClient,
} from "./clients";

/** What an accounting firm works with. */
export const studio: Area = {
  controls: {
    "data-studio-global-company": {
      change: async (companyId, choice) => {
        if (await mayLeaveView()) return companyId ? selectStudioClient(companyId) : clearStudioClient();
        (choice as HTMLSelectElement).value = activeStudioCompanyId() ?? "";
      },
    },
  },

  places: { clientSelector: renderStudioClientSelector, clientRequired: renderStudioClientRequired },
};
