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
      change: (companyId) => (companyId ? selectStudioClient(companyId) : clearStudioClient()),
    },
  },

  places: { clientSelector: renderStudioClientSelector, clientRequired: renderStudioClientRequired },
};
