/*
 * Checks how the assistant's settings are cleaned, changed and tried out. The first tests call the
 * normalizing functions directly. The last one runs a local model server, stores its address
 * through the app's store, and reads back both the returned result and what the settings kept. Its
 * steps share one server and one store, so their order matters.
 */
import { expect, test } from "vitest";
import { testAiSettings } from "../../../main/services/assistant/connection";
import { normalizeAiSettings, normalizeBaseUrl, updateAiSettings } from "../../../main/services/assistant/settings";
import type { AiSettings } from "../../../shared/contracts";
import { partner } from "../../support/firm";
import { refuse, startModelServer } from "../../support/model-server";
import { application } from "../../support/requests";

// A bare host gains /v1, while a path of its own is kept: "/api/models" loses only "/models" and
// stays at "/api". Outer spaces and repeated trailing slashes go as well.
test.each([
  ["", "http://127.0.0.1:1234/v1"],
  [" http://pc:1234/ ", "http://pc:1234/v1"],
  ["http://pc:1234/v1//", "http://pc:1234/v1"],
  ["http://pc:1234/v1/chat/completions/", "http://pc:1234/v1"],
  ["http://pc:1234/api/models", "http://pc:1234/api"],
])("the local server at %j is asked at %s", (typed, expected) => {
  expect(normalizeBaseUrl(typed)).toBe(expected);
});

test("settings of older versions are read as they hold today", () => {
  // Temperature is left out here because the two cases below expect different values.
  const kelvo = { enabled: true, provider: "kelvo", baseUrl: "server://kelvo", model: "kelvo-professional" };
  expect(normalizeAiSettings()).toEqual({ ...kelvo, temperature: 0.2 });
  const old = { enabled: false, provider: "internal" as "kelvo", baseUrl: "http://pc", model: " ", temperature: 1.7 };
  // The old provider name brings the whole set of fixed values with it: the typed address, the
  // blank model and even enabled: false are replaced. Only the temperature survives, cut from 1.7
  // to 1.
  expect(normalizeAiSettings(old)).toEqual({ ...kelvo, temperature: 1 });
  const local = { provider: "lmstudio", model: " a ", temperature: "caldo" } as object as AiSettings;
  // For a local provider a missing enabled counts as false, the model is trimmed, and a
  // temperature that is not a number falls back to 0.2.
  expect(normalizeAiSettings(local)).toMatchObject({ enabled: false, model: "a", temperature: 0.2 });
});

test("the connection to a local server is tried, and the outcome kept", async () => {
  const server = await startModelServer();
  const app = application();
  const { baseUrl } = server;
  // No model is named here, yet the successful try below reports "piccolo", the first of the
  // available models.
  await app.store.mutate((draft) => updateAiSettings(draft, partner, { provider: "lmstudio", baseUrl, enabled: true }));

  server.reply = refuse;
  expect(await testAiSettings(app.services)).toMatchObject({
    ok: false,
    message: "Motore locale /chat/completions HTTP 503",
  });
  server.reply = "OK";
  const message = "Motore locale collegato correttamente con il modello piccolo.";
  expect(await testAiSettings(app.services)).toEqual({
    ok: true,
    provider: "lmstudio",
    baseUrl,
    model: "piccolo",
    availableModels: ["piccolo", "grande"],
    message,
  });
  // The newest request is the chat call of the successful try, which asks for a short answer in
  // one piece.
  expect(server.requests.at(-1)!.body).toMatchObject({ model: "piccolo", max_tokens: 80, stream: false });
  expect(app.data.aiSettings).toMatchObject({ model: "piccolo", lastTestStatus: "success", lastTestMessage: message });

  // Changing only the provider also changes the model, while the outcome of the earlier try stays
  // stored.
  await app.store.mutate((draft) => updateAiSettings(draft, partner, { provider: "kelvo" }));
  expect(app.data.aiSettings).toMatchObject({ model: "kelvo-professional", lastTestStatus: "success" });
});
