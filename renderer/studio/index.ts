import { mayLeaveView } from "../shell/leaving";
import type { Area } from "../shell/registry";
import {
  chooseClient,
  clearStudioClient,
  comeBack,
  openViewForClient,
  renderStudioClientRequired,
  renderStudioClientSelector,
} from "./client-choice";
import { pressingCases } from "./perimeter";
import { openStudio, openStudioTab, renderStudioView, studioPlace } from "./studio-view";

/** What an accounting firm works with. */
export const studio: Area = {
  views: { studio: { body: renderStudioView, open: openStudio, entered: comeBack, place: studioPlace } },

  controls: {
    "data-studio-tab": { click: openStudioTab },
    "data-studio-global-company": { change: chooseClient },
    "data-studio-all-clients": {
      click: async () => {
        if (await mayLeaveView()) await clearStudioClient();
      },
    },
    "data-studio-open-view": {
      click: async (view, { dataset }) => {
        if (await mayLeaveView()) await openViewForClient(view, dataset);
      },
    },
  },

  places: {
    clientSelector: renderStudioClientSelector,
    clientRequired: renderStudioClientRequired,
    professionalCases: pressingCases,
  },
};
