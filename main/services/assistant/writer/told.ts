import type { AiAction } from "../../../../shared/contracts";
import { groupBy } from "../../../../shared/lists";
import type { Named, Row, RowState } from "../query";

// An answer, and whom and what it names.

export interface Told {
  text: string;
  /** Whom and what it names, in that order: the next question may go on from it. */
  named: Named;
  actions: AiAction[];
  /** There was nothing to be told, or it comes to nothing. */
  isEmpty?: boolean;
}

/** What something waits for, the most urgent first. */
const waiting: readonly RowState[] = ["refused", "late", "draft", "unsent", "open"];

const isUnsent = ({ states }: Row) =>
  states.includes("unsent") && !states.includes("refused") && !states.includes("draft");

/** Whom and what some rows are about, the first of them, and what they wait for. */
export function namedIn(inOrder: readonly Row[]): Named {
  const first = <Value>(values: (Value | undefined)[]) =>
    [...new Set(values)].filter((one) => one !== undefined).slice(0, 100);
  // What was paid late is late no more.
  const unpaid = inOrder.filter(({ states }) => !states.includes("paid"));
  const periods = groupBy(inOrder, ({ taxPeriod: { from, to } = { from: "", to: "" } }) => `${from} ${to}`);
  const [period = " "] = periods.size === 1 ? periods.keys() : [];
  return {
    party: first(inOrder.map(({ partyId }) => partyId)),
    company: first(inOrder.map(({ companyId }) => companyId)),
    document: first(inOrder.map(({ documentId }) => documentId)).slice(0, 5),
    // Among others that are to be sent, one that was refused is only one of them.
    state: waiting
      .filter((state) => unpaid.some(({ states }) => states.includes(state)))
      .filter((state) => state !== "refused" || !unpaid.some(isUnsent))
      .slice(0, 1),
    ...(period !== " " && { period: period.split(" ") }),
  };
}
