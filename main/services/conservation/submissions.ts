/*
 * Records how far each invoice's XML has got on its way to preservation.
 * submitInvoiceToConservation checks the invoice and the settings, notes the attempt in
 * conservationSubmissions, gets an outcome and saves it over that record. An external provider is
 * called between the two writes; for the agency the outcome is made here. The saved startedAt
 * holds off a second attempt in the meantime, so the first write must come before the call.
 */
import type {
  ConservationSettings,
  ConservationSubmission,
  Invoice,
  InvoiceReference,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { formatDate } from "../../../shared/format";
import { isRejected } from "../../../shared/invoices";
import { descending } from "../../../shared/lists";
import { failureReason } from "../../failures";
import { putRecord, reading } from "../../storage/draft";
import type { AppServices } from "../app-services";
import { requireInvoice, scopedByCompany } from "../common/company-scope";
import { numberedId } from "../common/numbers";
import { callProvider } from "./provider";
import { settingsOf } from "./settings";

export function listConservationSubmissions(data: Snapshot, scope: Scope): ConservationSubmission[] {
  return scopedByCompany(data, data.conservationSubmissions, scope).toSorted(descending(({ updatedAt }) => updatedAt));
}

/** Hands the XML of an invoice over to preservation. One record for each version of the XML tells how far it got. */
export async function submitInvoiceToConservation(
  { store }: AppServices,
  scope: Scope,
  { invoiceId }: InvoiceReference,
): Promise<ConservationSubmission> {
  const data = await store.load();
  const invoice = requireInvoice(data, invoiceId, scope);
  if (!invoice.xmlHash) throw new Error("Genera e valida prima il file XML della fattura.");
  if (isRejected(invoice)) {
    throw new Error("La fattura e stata scartata dallo SDI: va conservata quella che la sostituisce.");
  }
  const settings = settingsOf(data, invoice.companyId);
  if (!settings?.enabled || !settings.agreementConfirmed) {
    throw new Error("Attiva e conferma prima il servizio di conservazione per questa azienda.");
  }

  const isExternal = settings.providerType === "esterno";
  if (!isExternal) assertDelivered(invoice);

  const known = findSubmission(data, invoice);
  const started = await store.mutate((draft) => beginSubmission(draft, invoice, settings, known));
  const outcome = isExternal ? await sendToProvider(settings, invoice, started) : takenInCharge(started);
  // Order matters: the outcome overrides what began, and clearing startedAt opens the record to
  // the next attempt at once. What the outcome doesn't name, such as an earlier submittedAt, is
  // kept.
  const submission = { ...started, ...outcome, startedAt: undefined, updatedAt: new Date().toISOString() };
  return store.mutate((draft) => putRecord(draft.conservationSubmissions, submission));
}

/**
 * A changed XML has another hash and so finds no record, which starts a new one beside the old.
 */
function findSubmission({ conservationSubmissions }: Snapshot, { id, xmlHash }: Invoice) {
  return reading(conservationSubmissions).find((one) => one.invoiceId === id && one.xmlHash === xmlHash);
}

/** How long an attempt may take. Of one that began earlier nobody will hear any more. */
const longestAttemptMs = 60_000;

/**
 * Notes an attempt before anything is sent, so that two colleagues never send the same. `known` is the record that this
 * one has seen.
 */
function beginSubmission(
  draft: Snapshot,
  invoice: Invoice,
  { providerName }: ConservationSettings,
  known: ConservationSubmission | undefined,
): ConservationSubmission {
  const { id: invoiceId, companyId, xmlHash = "" } = invoice;
  const now = new Date();
  const earlier = findSubmission(draft, invoice);
  // For an attempt begun 30 seconds ago, 30,000 is below 60,000 and the new one is refused. From
  // 60 seconds on it may go ahead, so a crash in mid-send doesn't block the invoice for good.
  const isUnderWay = earlier?.startedAt && now.getTime() - Date.parse(earlier.startedAt) < longestAttemptMs;
  // The second test catches a colleague who began and finished since the data were loaded:
  // startedAt is gone again by then, but updatedAt has moved. With no record on either side both
  // are undefined and the attempt passes.
  if (isUnderWay || earlier?.updatedAt !== known?.updatedAt) {
    throw new Error("Un collega sta già inviando questa fattura in conservazione: controlla l'esito tra un minuto.");
  }
  // An earlier record keeps its id, status and submittedAt; sendToProvider relies on these when a
  // repeated attempt fails.
  const submission = earlier ?? {
    id: numberedId("conservation", invoiceId, xmlHash),
    companyId,
    invoiceId,
    xmlHash,
    status: "da_inviare",
    providerName,
    updatedAt: "",
  };
  const at = now.toISOString();
  return putRecord(draft.conservationSubmissions, { ...submission, startedAt: at, updatedAt: at });
}

/**
 * Fields left out keep their value from the started record, whereas one set to undefined, like
 * errorMessage after a success, is cleared.
 */
type Outcome = Pick<ConservationSubmission, "status"> & Partial<ConservationSubmission>;

function assertDelivered({ sdiState }: Invoice): void {
  if (sdiState === "consegnata") return;
  throw new Error(
    "La fattura non risulta consegnata dallo SDI. Non e possibile dichiararla presa in carico per la conservazione.",
  );
}

/** The agency preserves what passed through the exchange system; there is nothing to send. */
function takenInCharge({ xmlHash }: ConservationSubmission): Outcome {
  return {
    status: "preso_in_carico",
    submittedAt: new Date().toISOString(),
    providerReference: `SDI-${xmlHash.slice(0, 16)}`,
    detail:
      "Documento transitato dallo SDI dopo la conferma dell'accordo. Lo stato definitivo va verificato nel portale Fatture e Corrispettivi.",
    errorMessage: undefined,
  };
}

/** Sends what identifies the invoice; the file itself stays here. */
async function sendToProvider(
  settings: ConservationSettings,
  { id, number, year, xmlHash }: Invoice,
  submission: ConservationSubmission,
): Promise<Outcome> {
  // Returns failures in place of throwing them: otherwise startedAt would stay set and the reason
  // would go unsaved.
  try {
    const { ok, status, requestId, text } = await callProvider(settings, {
      method: "POST",
      timeoutMs: 15_000,
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ invoiceId: id, number, year, xmlHash }),
    });
    if (!ok) throw new Error(`Provider ${status}: ${text.slice(0, 300)}`);
    return {
      status: "inviato",
      submittedAt: new Date().toISOString(),
      providerReference: requestId || text.slice(0, 120) || `EXT-${submission.id}`,
      detail: "Pacchetto inviato al provider esterno; attendere la conferma di presa in carico o conservazione.",
      errorMessage: undefined,
    };
  } catch (error) {
    const errorMessage = failureReason(error);
    // A first attempt that fails is scartato. After an earlier success the old status stands, for
    // instance inviato, and only the message tells of the failure.
    if (!submission.submittedAt) return { status: "scartato", errorMessage };
    const sent = formatDate(submission.submittedAt);
    return {
      status: submission.status,
      errorMessage: `Resta valido l'invio del ${sent}. L'ultimo tentativo non e riuscito: ${errorMessage}`,
    };
  }
}
