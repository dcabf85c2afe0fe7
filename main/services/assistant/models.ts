import type { AiSettings } from "../../../shared/contracts";
import { failureReason } from "../../failures";
import type { CentralStore, KelvoRequest } from "../../storage/data-store";
import type { AiContext } from "./context";
import { callLmStudio, listLmStudioModels } from "./local-server";
import { type ModelMaterial, promptOf } from "./prompt";

/** The central AI service, where the document lives on the central server. */
export type CentralChat = CentralStore["completeWithKelvo"];

/** What a model has written, or why there is nothing. */
type ModelAnswer = { content: string; model?: string } | { error: string };

/** Has a language model word an answer. It never fails: without the model the answer stands as it is. */
export async function askLocalModel(
  material: ModelMaterial,
  context: AiContext,
  centralChat?: CentralChat,
): Promise<ModelAnswer> {
  const { aiSettings: settings } = context;
  const messages = promptOf(material, context);
  try {
    if (settings.provider === "lmstudio") return await askLocalServer(settings, messages);
    if (!centralChat) return { error: "servizio linguistico Kelvo non collegato" };
    const { content, model } = await centralChat({
      messages,
      temperature: settings.temperature,
      maxTokens: 180,
      conversationScope: `${context.companyId}:${context.companyCount}`,
    });
    return { content: typeof content === "string" ? content : "", model };
  } catch (failure) {
    return { error: failureReason(failure) };
  }
}

async function askLocalServer(settings: AiSettings, messages: KelvoRequest["messages"]): Promise<ModelAnswer> {
  const model = settings.model || (await listLmStudioModels(settings))[0];
  if (!model) return { error: "nessun modello locale disponibile" };
  return { content: await callLmStudio(settings, model, messages, 700), model };
}
