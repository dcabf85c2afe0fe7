import type { ViewId } from "../../shared/contracts";
import type { ModalName } from "../records/names";
import type { Arguments } from "../shell/registry";
import type { IconName } from "../ui/icons";

export type Side = "right" | "bottom" | "left" | "top";

/** What the user has to do with the framed element before the tour goes on. */
interface Interaction {
  event: "click" | "input" | "change";
  /** The element must hold a value for the event to count. */
  requireValue?: boolean;
  /** Between the event and the next step. */
  delayMs?: number;
}

/** The place in the application where a step's element is found. */
export interface Place {
  view: ViewId;
  at?: Arguments;
  modal?: [name: ModalName, data?: Arguments];
}

export interface TutorialStep {
  /** Unique within the path. */
  id: string;
  /** A selector: the tour frames the first visible element that matches it. */
  target: string;
  title: string;
  purpose: string;
  instruction: string;
  result: string;
  /** The side of the element where the explanation stands, if there is room. */
  placement?: Side;
  /** Without one the user goes on with a button. */
  interaction?: Interaction;
  /** Where the page is taken when the step begins; without one it stays where it is. */
  place?: Place;
  /** What the tour does not do, or what the user must not do. */
  demoNote?: string;
}

export interface TutorialPath {
  id: string;
  title: string;
  /** One sentence on what the path covers. */
  description: string;
  estimatedMinutes: number;
  icon: IconName;
  steps: TutorialStep[];
}

export function clampTutorialStepIndex({ steps }: TutorialPath, index: number): number {
  if (!Number.isFinite(index)) return 0;
  return Math.max(0, Math.min(Math.trunc(index), steps.length - 1));
}
