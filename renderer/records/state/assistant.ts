export interface AssistantState {
  /** What stands in the question field. */
  aiDraft: string;
  aiPendingQuestion?: PendingQuestion;
}

/** A question whose answer is awaited. */
interface PendingQuestion {
  text: string;
  /** The client that it is about, where its user works on one at a time. */
  companyId?: string;
  /** The last message before it: it may be stored, and even answered, before the page hears of its answer. */
  after?: string;
}

export function assistantState(): AssistantState {
  return { aiDraft: "" };
}
