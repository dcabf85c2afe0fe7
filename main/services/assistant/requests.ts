import type { AreaRequests } from "../requests";
import { askAi, clearAiMessages, listAiMessages } from "./conversation";
import { learnAll } from "./reading/lessons";
import { normalizeAiSettings } from "./settings";

export const assistantRequests = {
  queries: {
    "ai.messages": listAiMessages,
    "ai.settings": ({ aiSettings }) => normalizeAiSettings(aiSettings),
  },
  operations: {
    "ai.ask": askAi,
    "ai.clear": clearAiMessages,
  },
  // The window comes first.
  start: () => setTimeout(learnAll, 1_000).unref(),
} satisfies AreaRequests;
