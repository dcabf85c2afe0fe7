/*
 * Checks whether the configured language model can be used and stores the outcome in the same
 * settings. Depending on provider and store, the outcome comes from the store's health check or
 * from a local path that lists the models and then puts a short question to one. Each path yields
 * the same result shape, which is written back only once the check has finished.
 */
import type { AiSettings } from "../../../shared/contracts";
import { failureReason } from "../../failures";
import { isCentralStore } from "../../storage/data-store";
import type { AppServices } from "../app-services";
import { callLmStudio, listLmStudioModels } from "./local-server";
import { normalizeAiSettings } from "./settings";

/** Whether a language model answers, and which ones there are. */
interface AiConnectionTestResult {
  ok: boolean;
  provider: AiSettings["provider"];
  baseUrl: string;
  model?: string;
  availableModels: string[];
  message: string;
}

/** Tries the model that the settings name, and keeps the outcome with them. The page has no way to it yet. */
export async function testAiSettings({ store }: AppServices): Promise<AiConnectionTestResult> {
  const settings = normalizeAiSettings((await store.load()).aiSettings);
  const asksCentre = settings.provider === "kelvo" && isCentralStore(store);
  const result = asksCentre
    ? centralResult(settings, await store.checkKelvoHealth())
    : await testAiConnection(settings);
  await store.mutate((draft) => {
    // Read again from the draft, since the settings may have changed while the check was waiting;
    // only the test fields and an empty model name are filled in from the result.
    const stored = normalizeAiSettings(draft.aiSettings);
    draft.aiSettings = {
      ...stored,
      model: stored.model || (result.model ?? ""),
      lastTestAt: new Date().toISOString(),
      lastTestStatus: result.ok ? "success" : "failure",
      lastTestMessage: result.message,
      lastAvailableModels: result.availableModels,
    };
  });
  return result;
}

function centralResult(
  { provider, baseUrl, model }: AiSettings,
  health: { ok: boolean; model?: string; message: string },
): AiConnectionTestResult {
  const { ok, message } = health;
  // With no model reported the list stays empty, while the result still carries the configured
  // name.
  const availableModels = health.model ? [health.model] : [];
  return { ok, provider, baseUrl, model: health.model || model, availableModels, message };
}

/** A failure is a result like any other. */
async function testAiConnection(stored: AiSettings): Promise<AiConnectionTestResult> {
  const settings = normalizeAiSettings(stored);
  const { provider, baseUrl } = settings;
  if (provider === "kelvo") {
    const message =
      "Kelvo usa il servizio linguistico centralizzato Telvara. La disponibilita effettiva viene verificata dal server.";
    return { ok: true, provider, baseUrl, model: settings.model, availableModels: [], message };
  }
  try {
    // The await has to stay inside the try: returning the bare promise would let a rejection from
    // the probe slip past the catch.
    return { provider, baseUrl, ...(await probe(settings)) };
  } catch (failure) {
    const model = settings.model || undefined;
    return { ok: false, provider, baseUrl, model, availableModels: [], message: failureReason(failure) };
  }
}

async function probe(settings: AiSettings): Promise<Omit<AiConnectionTestResult, "provider" | "baseUrl">> {
  const availableModels = await listLmStudioModels(settings);
  // A configured name is used even if the list lacks it. With none set and a list of "a" and "b",
  // "a" is asked and later saved as the model.
  const model = settings.model || availableModels[0];
  if (!model) {
    const message = "Motore locale raggiunto, ma nessun modello risulta disponibile.";
    return { ok: false, availableModels, message };
  }
  const question = [
    { role: "system" as const, content: "Rispondi solo con OK." },
    { role: "user" as const, content: "Test connessione Telvara." },
  ];
  // Any text counts as an answer, not just "OK"; a reply of blanks alone fails.
  const ok = (await callLmStudio(settings, model, question, 80)).trim() !== "";
  const message = ok
    ? `Motore locale collegato correttamente con il modello ${model}.`
    : "Motore locale raggiunto, ma il modello non ha restituito testo.";
  return { ok, model, availableModels, message };
}
