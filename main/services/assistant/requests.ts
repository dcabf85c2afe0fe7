import type { AreaRequests } from "../requests";
import { askAi, clearAiMessages, listAiMessages } from "./conversation";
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
} satisfies AreaRequests;
