export interface AssistantState {
  aiLoading: boolean;
  aiDraft: string;
  aiPendingQuestion?: string;
  /** The next render scrolls the conversation to its end. */
  aiScrollToEnd: boolean;
}

export function assistantState(): AssistantState {
  return {
    aiLoading: false,
    aiDraft: "",
    aiScrollToEnd: false,
  };
}
