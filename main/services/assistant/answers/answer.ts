import type { AiAction, OperationalIntent } from "../../../../shared/contracts";
import type { AiContext } from "../context";
import type { Reading } from "../reading/reading";
import type { OperationalAnswerParts } from "./parts";

/** What Kelvo tells: four texts under their labels, or words of their own. */
export interface Answer {
  /** "Si" or "No", where it was asked whether something is so and the figures tell. */
  verdict?: string;
  /** What was read, and the figure that was asked for: it stands first. */
  said?: string;
  /** The figure or the number that was asked for, by which several clients are compared. */
  amount?: number;
  /** Whether it is so, where it may be asked of which clients it is. */
  holds?: boolean;
  parts?: OperationalAnswerParts;
  text?: string;
  /** Where it leads first. */
  actions?: AiAction[];
  /** Where that depends on the question. */
  intent?: OperationalIntent;
}

export type Answering = (reading: Reading, context: AiContext) => Answer;

export function placeOf(id: string, label: string, view: AiAction["view"], { companyId }: AiContext): AiAction {
  return { id, label, view, companyId, tone: "primary" };
}
