import type { AiAction, AiToolEvidence, OperationalIntent, ReadTool } from "../../../shared/contracts";
import type { AiContext } from "./context";

/** What a read tool has counted, and the view where the user sees more. */
export interface ToolResult {
  evidence: AiToolEvidence;
  action: AiAction;
}

/** The tools. One that is missing here is not run. */
const readTools: { [Tool in ReadTool]?: (context: AiContext) => ToolResult } = {};

/** What the tools say to one question. */
export interface ToolRun {
  tools: AiToolEvidence[];
  actions: AiAction[];
  /** The same for a language model. */
  promptContext: string;
}

/** Counts in the data what a question is about. Without an intent its words decide which tools run. */
export function executeAiReadTools(
  question: string,
  intent: OperationalIntent | undefined,
  context: AiContext,
): ToolRun {
  const results = selectToolIds(question, intent).flatMap((id) => readTools[id]?.(context) ?? []);
  return {
    tools: results.map(({ evidence }) => evidence),
    actions: results.map(({ action }) => action),
    promptContext: "Nessuno strumento dati aggiuntivo necessario per questa domanda.",
  };
}

function selectToolIds(_question: string, _intent: OperationalIntent | undefined): ReadTool[] {
  return [];
}
