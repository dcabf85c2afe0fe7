/*
 * Asks a language-model server for its model names or for a chat answer. Both go through one
 * helper that sends JSON, sets a time limit and throws on an HTTP error, while a reply of an
 * unexpected shape yields an empty list or text instead.
 */
import type { AiSettings } from "../../../shared/contracts";
import { connectTo } from "../../connections";
import type { KelvoRequest } from "../../storage/data-store";

// A language-model server with an OpenAI-style interface, normally on the user's own machine.

/** The names of the models that the server offers. */
export async function listLmStudioModels({ baseUrl }: Pick<AiSettings, "baseUrl">): Promise<string[]> {
  const answer = (await call(baseUrl, "/models", { timeoutMs: 8000 })) as { data?: { id?: unknown }[] } | null;
  const models = Array.isArray(answer?.data) ? answer.data : [];
  // Entries that are null or have no usable id are left out, so one odd entry does not spoil the
  // list.
  return models.map((model) => model?.id).filter((id): id is string => typeof id === "string" && id !== "");
}

/** What a model answers; an empty text when it says nothing. */
export async function callLmStudio(
  { baseUrl, temperature }: Pick<AiSettings, "baseUrl" | "temperature">,
  model: string,
  messages: KelvoRequest["messages"],
  maxTokens: number,
): Promise<string> {
  const body = { model, messages, temperature, max_tokens: maxTokens, stream: false };
  const answer = (await call(baseUrl, "/chat/completions", { timeoutMs: 45_000, body })) as {
    choices?: { message?: { content?: unknown } }[];
  } | null;
  // A missing or empty list of choices ends as undefined here and becomes an empty text below.
  const content = answer?.choices?.[0]?.message?.content;
  return typeof content === "string" ? content : "";
}

/**
 * The presence of a body decides the method: listing models sends none and is a GET, a chat is a
 * POST.
 */
async function call(baseUrl: string, path: string, options: { timeoutMs: number; body?: object }): Promise<unknown> {
  const response = await connectTo(`${baseUrl}${path}`, {
    method: options.body ? "POST" : "GET",
    headers: { "content-type": "application/json" },
    body: options.body && JSON.stringify(options.body),
    signal: AbortSignal.timeout(options.timeoutMs),
  });
  if (!response.ok) throw new Error(`Motore locale ${path} HTTP ${response.status}`);
  return response.json();
}
