/*
 * Registers the tutorial with the shell: button actions, two overlays and two hooks. Buttons and
 * captured document events lead to the functions of the tour module, which move, open or close the
 * tour. Each draw offers the tutorial and schedules a new position, as scrolling and resizing do.
 */
import type { Area } from "../shell/registry";
import { handleTutorialInteraction, handleTutorialKey } from "./interaction";
import { renderTutorialCatalog, renderTutorialTour } from "./overlay";
import { scheduleTutorialReposition } from "./position";
import {
  closeTutorial,
  currentTutorialStep,
  dismissTutorialCatalog,
  moveTutorialStep,
  openTutorialCatalog,
  promptTutorialOnFirstAccess,
  startTutorialPath,
} from "./tour";

/** Shows the application on its own live page, one element after the other. */
export const tutorial: Area = {
  actions: {
    "open-tutorial": openTutorialCatalog,
    "tutorial-catalog-close": dismissTutorialCatalog,
    "tutorial-start": ({ id, restart }) => startTutorialPath(id, restart === "true"),
    "tutorial-next": () => {
      // An interactive step waits for the user's own event, so this action leaves it alone.
      if (!currentTutorialStep()?.step.interaction) moveTutorialStep(1);
    },
    "tutorial-prev": () => moveTutorialStep(-1),
    "tutorial-skip-step": () => moveTutorialStep(1, true),
    "tutorial-exit": closeTutorial,
  },

  overlays: { tutorialCatalog: renderTutorialCatalog, tutorialTour: renderTutorialTour },

  drawn: {
    tutorial: () => {
      promptTutorialOnFirstAccess();
      scheduleTutorialReposition(true);
    },
  },

  started: {
    tutorial: () => {
      for (const event of ["click", "input", "change"]) {
        document.addEventListener(event, handleTutorialInteraction, { capture: true });
      }
      document.addEventListener("keydown", handleTutorialKey, { capture: true });
      // Scroll events of inner elements do not bubble; capture lets the document hear them.
      document.addEventListener("scroll", () => scheduleTutorialReposition(), { capture: true, passive: true });
      window.addEventListener("resize", () => scheduleTutorialReposition());
    },
  },
};
