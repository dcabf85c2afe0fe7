/*
 * Keeps a conservation record for each company in the snapshot's conservationSettings: fills in
 * defaults for the list, saves what the user enters and tests the chosen provider. settingsOf
 * finds the stored record, key included, and the three request handlers pass their answers through
 * sanitizeConservationSettings, which drops that key. A save works on a draft in one step, while a
 * test reads the store, waits for its result and then writes the outcome in a second step.
 */
import type { Commands, CompanySelection, ConservationSettings, Scope, Snapshot } from "../../../shared/contracts";
import { failureReason } from "../../failures";
import { findRecord } from "../../storage/draft";
import type { AppServices } from "../app-services";
import { primaryCompanyId } from "../common/company-scope";
import { companyFigures, listOverCompanies } from "../common/figures";
import { callProvider } from "./provider";

const defaultNames = { agenzia_entrate: "Agenzia delle Entrate", esterno: "Provider esterno" };

/** The settings of every company in reach, saved or not. */
export const listConservationSettings = listOverCompanies(
  companyFigures(["conservationSettings"], (data, companyId) => [
    sanitizeConservationSettings(settingsOf(data, companyId) ?? defaultConservationSettings(companyId)),
  ]),
);

/**
 * Only shown, not stored: a company that has never saved still has no record, and
 * testConservationConnection refuses it.
 */
function defaultConservationSettings(companyId: string): ConservationSettings {
  return {
    companyId,
    enabled: false,
    providerType: "agenzia_entrate",
    providerName: defaultNames.agenzia_entrate,
    apiKeyStored: false,
    agreementConfirmed: false,
  };
}

/** Settings as they may leave this process: without the provider's key. */
export function sanitizeConservationSettings({ apiKey, ...settings }: ConservationSettings): ConservationSettings {
  // The flag outlives the key: sanitizing a result again finds no apiKey but keeps apiKeyStored
  // true.
  return { ...settings, apiKeyStored: settings.apiKeyStored || Boolean(apiKey) };
}

export function settingsOf(
  data: Pick<Snapshot, "conservationSettings">,
  companyId: string,
): ConservationSettings | undefined {
  return findRecord(data.conservationSettings, (settings) => settings.companyId === companyId);
}

/**
 * Replaces the settings as a whole: apart from the key, a field left out of the payload falls back
 * to its default and not to the stored value. Without enabled, for example, the service is
 * switched off.
 */
export function updateConservationSettings(
  draft: Snapshot,
  scope: Scope,
  payload: Commands["conservation.updateSettings"]["payload"],
): ConservationSettings {
  const companyId = primaryCompanyId(draft, scope, payload.companyId);
  const existing = settingsOf(draft, companyId);
  const providerType = payload.providerType ?? "agenzia_entrate";
  // An empty key leaves the stored one in place.
  const newKey = payload.apiKey?.trim();
  const settings: ConservationSettings = {
    companyId,
    enabled: Boolean(payload.enabled),
    providerType,
    providerName: payload.providerName?.trim() || defaultNames[providerType],
    endpoint: (providerType === "esterno" && payload.endpoint?.trim()) || undefined,
    apiKey: newKey || existing?.apiKey,
    apiKeyStored: Boolean(newKey || existing?.apiKeyStored),
    agreementConfirmed: Boolean(payload.agreementConfirmed),
  };
  // Both checks apply only to an enabled service, so unfinished settings can be saved while it is
  // off. They stand before the draft is touched.
  if (settings.enabled && !settings.agreementConfirmed) {
    throw new Error("Conferma prima l'attivazione dell'accordo di conservazione con il provider scelto.");
  }
  if (settings.enabled && providerType === "esterno" && !settings.endpoint) {
    throw new Error("Inserisci l'endpoint del provider di conservazione esterno.");
  }
  // An endpoint of undefined is assigned too, which clears the old address after a change to
  // agenzia_entrate. Fields that settings doesn't name, such as lastTestAt, keep their values.
  if (existing) Object.assign(existing, settings);
  else draft.conservationSettings.unshift(settings);
  return sanitizeConservationSettings(existing ?? settings);
}

export async function testConservationConnection(
  { store }: AppServices,
  scope: Scope,
  request: CompanySelection,
): Promise<ConservationSettings> {
  const data = await store.load();
  const companyId = primaryCompanyId(data, scope, request.companyId);
  const settings = settingsOf(data, companyId);
  if (!settings) throw new Error("Configura prima il servizio di conservazione.");
  const { ok, message } = settings.providerType === "esterno" ? await testProvider(settings) : testAgreement(settings);
  // Just these three fields are merged into the record found afresh below, so settings saved
  // during the wait for the provider aren't overwritten by the older copy.
  const outcome: Partial<ConservationSettings> = {
    lastTestAt: new Date().toISOString(),
    lastTestStatus: ok ? "success" : "failure",
    lastTestMessage: message,
  };
  return store.mutate((draft) => {
    const tested = settingsOf(draft, companyId);
    if (tested) Object.assign(tested, outcome);
    return sanitizeConservationSettings(tested ?? { ...settings, ...outcome });
  });
}

interface TestResult {
  ok: boolean;
  message: string;
}

/** The agency's service can't be reached from here: only the user's declaration counts. */
function testAgreement({ enabled, agreementConfirmed }: ConservationSettings): TestResult {
  const ok = enabled && agreementConfirmed;
  const message = ok
    ? "Accordo dichiarato attivo. Verifica periodicamente lo stato dei documenti nel portale Fatture e Corrispettivi: Telvara non puo certificare autonomamente la presa in carico del conservatore."
    : "Servizio non attivo: abilita l'accordo di conservazione nel portale Fatture e Corrispettivi e confermalo in Telvara.";
  return { ok, message };
}

/**
 * Turns a failed call into a result in place of an exception, so that the failure is saved like a
 * success.
 */
async function testProvider(settings: ConservationSettings): Promise<TestResult> {
  try {
    const { ok, status, text } = await callProvider(settings, { method: "HEAD", timeoutMs: 8000 });
    const message = ok
      ? `Provider raggiunto (${status}).`
      : `Provider raggiunto ma ha risposto ${status}. ${text}`.trim();
    return { ok, message };
  } catch (error) {
    return { ok: false, message: `Provider non raggiungibile: ${failureReason(error)}` };
  }
}
