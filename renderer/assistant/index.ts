import { appState } from "../records/state";
import type { Area } from "../shell/registry";
import { askAssistant, clearConversation, fitQuestion, openAssistant } from "./asking";
import { renderAiAssistantView } from "./assistant-view";

/** Kelvo, who answers questions on the data that its user may see. */
export const assistant: Area = {
  views: { ai: { body: renderAiAssistantView, open: openAssistant } },
  forms: {
    ai: { submit: () => askAssistant(appState.aiDraft), refresh: fitQuestion, busyLabel: "Attendi" },
  },
  actions: { "ai-clear": clearConversation },
  controls: {
    // At the end of the conversation it would open out of sight.
    "data-unfolds-below": {
      click: (_, { parentElement }) => {
        requestAnimationFrame(() => parentElement!.scrollIntoView({ block: "nearest", behavior: "smooth" }));
      },
    },
    "data-enter-sends": {
      keydown: (_, field, event) => {
        const { key, shiftKey, isComposing } = event as KeyboardEvent;
        if (key !== "Enter" || shiftKey || isComposing) return;
        event.preventDefault();
        (field as HTMLTextAreaElement).form!.requestSubmit();
      },
    },
  },
};
