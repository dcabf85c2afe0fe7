/*
 * Ties the names of the assistant's requests to the functions that answer them, and has the
 * language loaded a second after the start by a timer that keeps no process alive.
 */
import type { AreaRequests } from "../requests";
import { askAi, clearAiMessages, listAiMessages } from "./conversation";
import { loadLanguage } from "./reading/language";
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
  start: ({ desktop }) => setTimeout(() => void loadLanguage(desktop), 1_000).unref(),
} satisfies AreaRequests;
