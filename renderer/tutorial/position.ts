import { computeTutorialTooltipPosition, narrowTooltipPosition } from "./placement";
import type { TutorialStep } from "./steps";
import { currentTutorialStep } from "./tour";

const margin = 7;
const narrowWindow = 760;

let frameRequest = 0;
let retryTimer: ReturnType<typeof setTimeout> | undefined;
let scrollWanted = false;
/** The step for which the focus has been placed. */
let focusedStep: string | undefined;
/** Since when the element of the present step is missing. */
let missingSince: number | undefined;

/** Puts the ring and the explanation in their places with the next frame, however often this is asked for until then. */
export function scheduleTutorialReposition(scroll = false): void {
  scrollWanted ||= scroll;
  cancelAnimationFrame(frameRequest);
  frameRequest = requestAnimationFrame(positionTutorialTour);
}

function isVisible(element: HTMLElement): boolean {
  const { width, height } = element.getBoundingClientRect();
  return width > 0 && height > 0 && element.checkVisibility({ visibilityProperty: true });
}

function tutorialTarget({ target }: TutorialStep): HTMLElement | undefined {
  return [...document.querySelectorAll<HTMLElement>(target)].find(isVisible);
}

function positionTutorialTour(): void {
  const step = currentTutorialStep()?.step;
  const layer = document.getElementById("tutorial-tour");
  const ring = layer?.querySelector<HTMLElement>(".tutorial-ring");
  const tooltip = layer?.querySelector<HTMLElement>(".tutorial-tooltip");
  clearTimeout(retryTimer);
  if (!step || !layer || !ring || !tooltip) {
    focusedStep = missingSince = undefined;
    return;
  }
  const target = tutorialTarget(step);
  layer.classList.toggle("waits", !target);
  ring.hidden = !target;
  if (!target) {
    waitForTarget(step, tooltip);
    return;
  }
  missingSince = undefined;
  placeFocus(step, stepControl(step, target, tooltip));
  if (scrollIntoSight(target)) return;
  const box = target.getBoundingClientRect();
  frame(ring, box);
  const view = { width: innerWidth, height: innerHeight };
  const size = { width: tooltip.offsetWidth, height: tooltip.offsetHeight };
  const { left, top, placement, maxHeight } =
    view.width <= narrowWindow
      ? narrowTooltipPosition(box, size, view)
      : computeTutorialTooltipPosition(box, size, view, step.placement);
  Object.assign(tooltip.style, { left: `${left}px`, top: `${top}px`, maxHeight: `${maxHeight}px` });
  tooltip.dataset["placement"] = placement;
}

/** The explanation waits in the middle of the window; the element may still come, with data that are being loaded. */
function waitForTarget(step: TutorialStep, tooltip: HTMLElement): void {
  Object.assign(tooltip.style, {
    left: `${Math.max(12, Math.round((innerWidth - tooltip.offsetWidth) / 2))}px`,
    top: `${Math.max(12, Math.round((innerHeight - tooltip.offsetHeight) / 2))}px`,
  });
  placeFocus(step, tooltip.querySelector<HTMLElement>('[data-action="tutorial-skip-step"]'));
  missingSince ??= performance.now();
  const pause = performance.now() - missingSince < 8000 ? 150 : 900;
  retryTimer = setTimeout(() => scheduleTutorialReposition(), pause);
}

const focusable = "button, input, select, textarea, a[href], [tabindex]";

/** What the user will want to use: the element itself, or the button that goes on. */
function stepControl({ interaction }: TutorialStep, target: HTMLElement, tooltip: HTMLElement): HTMLElement | null {
  if (!interaction) return tooltip.querySelector<HTMLElement>('[data-action="tutorial-next"]');
  return target.matches(focusable) ? target : target.querySelector<HTMLElement>(focusable);
}

function placeFocus({ id }: TutorialStep, control: HTMLElement | null): void {
  if (focusedStep === id) return;
  focusedStep = id;
  control?.focus({ preventScroll: true });
}

/** Once for each step; tells whether the page is on its way. */
function scrollIntoSight(target: HTMLElement): boolean {
  const { top, bottom } = target.getBoundingClientRect();
  const scrolls = scrollWanted && (top < 10 || bottom > innerHeight - 10);
  scrollWanted = false;
  if (!scrolls) return false;
  target.scrollIntoView({ block: "center", inline: "nearest" });
  scheduleTutorialReposition();
  return true;
}

function frame(ring: HTMLElement, box: DOMRect): void {
  const left = Math.max(2, box.left - margin);
  const top = Math.max(2, box.top - margin);
  Object.assign(ring.style, {
    left: `${left}px`,
    top: `${top}px`,
    width: `${Math.max(1, Math.min(innerWidth - left - 2, box.width + 2 * margin))}px`,
    height: `${Math.max(1, Math.min(innerHeight - top - 2, box.height + 2 * margin))}px`,
  });
}
