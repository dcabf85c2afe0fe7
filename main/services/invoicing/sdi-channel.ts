/*
 * Decides whether the SDI channel can send and, if not, why. The queue asks channelObstacle before
 * it accepts an invoice, and transmits asks it too, so both judge a channel by the same rules.
 */
import type { SdiProviderSettings } from "../../../shared/contracts";
import { sendsAutomatically } from "../../../shared/invoices";
import { filledText } from "../../../shared/text";
import { type DataStore, isCentralStore } from "../../storage/data-store";

/** Whether what is queued also goes out. Only the central server works on its queue, and only a complete channel. */
export function transmits(store: DataStore, settings: SdiProviderSettings): boolean {
  return isCentralStore(store) && !channelObstacle(settings);
}

/**
 * Undefined means that nothing is in the way. The log text completes a sentence begun by the
 * caller, while refusal is the whole message for the user. After the general check comes the one
 * for the mode: an api-provider with name and endpoint but no stored key counts as incomplete.
 */
export function channelObstacle(settings: SdiProviderSettings): { log: string; refusal: string } | undefined {
  const { mode, providerName, apiBaseUrl, apiKeyStored, pecAddress } = settings;
  if (!sendsAutomatically(settings)) {
    return {
      log: "configura un provider SDI o una PEC autorizzata.",
      refusal: "Configura prima il provider SDI automatico. Il manuale resta solo come fallback di export XML.",
    };
  }
  if (mode === "api-provider" && !(filledText(providerName) && filledText(apiBaseUrl) && apiKeyStored)) {
    return {
      log: "dati API provider incompleti.",
      refusal: "Provider API incompleto: servono nome provider, endpoint e chiave API configurata.",
    };
  }
  if (mode === "pec" && !filledText(pecAddress)) {
    return {
      log: "PEC del canale SDI mancante.",
      refusal: "Configura la PEC del canale SDI prima dell'invio automatico.",
    };
  }
  return undefined;
}
