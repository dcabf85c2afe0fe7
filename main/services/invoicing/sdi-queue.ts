/*
 * Reads and changes the shared SDI channel settings, lists the log and puts invoices into the
 * sending queue. Nothing is transmitted here: queueing finalises the file, marks the invoice
 * in_coda and writes log entries, all within one store mutation.
 */
import type {
  Invoice,
  InvoiceReference,
  Queries,
  Scope,
  SdiLogEntry,
  SdiProviderSettings,
  Snapshot,
} from "../../../shared/contracts";
import { sdiQueueBlocker } from "../../../shared/invoices";
import { isCentralStore } from "../../storage/data-store";
import type { AppServices } from "../app-services";
import { isActiveSuperAdmin, mayChangeShared } from "../common/access";
import { addSdiLog } from "../common/audit";
import { requireInvoice, scopedByCompany } from "../common/company-scope";
import { finalizeFile } from "./lifecycle";
import { channelObstacle, transmits } from "./sdi-channel";

export function getSdiProvider(
  data: Snapshot,
  scope: Scope,
  _payload: unknown,
  { store }: AppServices,
): Queries["sdi.provider"]["result"] {
  const { sdiProviderSettings: settings, users } = data;
  // Only a user who may not change the channel gets the names of those who may; for the others
  // changedOnlyBy is undefined.
  return {
    ...settings,
    transmits: transmits(store, settings),
    changedOnlyBy: mayChangeShared(data, scope)
      ? undefined
      : users.filter(isActiveSuperAdmin).map(({ fullName }) => fullName),
  };
}

/**
 * Changes what the request names of the channel, which the whole installation shares. The key itself is kept outside:
 * only that there is one is known.
 */
export function updateSdiProvider(
  draft: Snapshot,
  scope: Scope,
  changes: Partial<SdiProviderSettings>,
): SdiProviderSettings {
  if (!mayChangeShared(draft, scope)) {
    throw new Error("Il canale SDI serve tutte le aziende di questa installazione: lo cambia solo chi la gestisce.");
  }
  // Merged first and normalised after, so that the rules hold for the result and not just for the
  // fields sent: a change of mode alone to manuale also turns enabled off.
  const settings = { ...draft.sdiProviderSettings, ...changes };
  draft.sdiProviderSettings = {
    ...settings,
    enabled: settings.mode !== "manuale" && Boolean(settings.enabled),
    apiKeyStored: Boolean(settings.apiKeyStored),
  };
  return draft.sdiProviderSettings;
}

export function listSdiLogs(data: Snapshot, scope: Scope, { invoiceId }: Partial<InvoiceReference>): SdiLogEntry[] {
  const logs = invoiceId ? data.sdiLogs.filter((entry) => entry.invoiceId === invoiceId) : data.sdiLogs;
  if (scope.scope === "platform") return logs;
  // Outside the platform scope an entry is shown only if its invoice is reached, so asking for an
  // invoice out of reach gives an empty list.
  const reached = new Set(scopedByCompany(data, data.invoices, scope).map(({ id }) => id));
  return logs.filter((entry) => reached.has(entry.invoiceId));
}

/**
 * Puts an invoice into the queue for the exchange system. A channel that can't send leaves a warning in its log. Nobody
 * works on the queue of a local archive: there the user has to hand the document over.
 */
export async function sendSdi({ store }: AppServices, scope: Scope, { invoiceId }: InvoiceReference) {
  // A refusal comes back as a value and not as an exception, so that the mutation completes with
  // its warning entry. Only then is it thrown to the user.
  const { invoice, refusal } = await store.mutate((draft) => queueInvoice(draft, scope, invoiceId));
  if (refusal) throw new Error(refusal);
  return { ...invoice, toHandOver: !isCentralStore(store) };
}

function queueInvoice(draft: Snapshot, scope: Scope, invoiceId: string): { invoice: Invoice; refusal?: string } {
  const invoice = requireInvoice(draft, invoiceId, scope);
  const blocker = sdiQueueBlocker(invoice);
  if (blocker) throw new Error(blocker);
  const settings = draft.sdiProviderSettings;
  const obstacle = channelObstacle(settings);
  if (obstacle) {
    addSdiLog(draft, invoiceId, "warn", "provider", `Invio automatico bloccato: ${obstacle.log}`);
    return { invoice, refusal: obstacle.refusal };
  }

  // Finalising comes before the new state: once sdiState leaves non_inviata, accountInFile takes
  // the account kept on the invoice instead of the company's present one. The entryId goes to the
  // dispatch entry alone.
  const { entryId } = finalizeFile(draft, invoice);
  invoice.state = "inviata_sdi";
  invoice.sdiState = "in_coda";
  settings.lastSyncAt = invoice.updatedAt;
  // A channel without a provider name is called by its mode, for example "tramite pec".
  const channel = settings.providerName || settings.mode;
  const queued = `Fattura messa in coda per invio automatico tramite ${channel}.`;
  addSdiLog(draft, invoiceId, "info", "dispatch", queued, entryId);
  addSdiLog(draft, invoiceId, "info", "waiting", "In attesa di ricevuta, scarto o notifica dal provider SDI.");
  return { invoice };
}
