import type { Scope, Snapshot, StudioWorkflowRecord } from "../../../shared/contracts";
import { descending } from "../../../shared/lists";
import { assessRisk, checksOfPayment } from "../../../shared/risk";
import { reading, recordById } from "../../storage/draft";
import { userName } from "./audit";
import { numberedId } from "./numbers";

// The versioned evidence of what professionals have confirmed.

type Kind = StudioWorkflowRecord["kind"];
type Evidence = Pick<Snapshot, "studioWorkflowRecords">;

function recordsAbout(data: Evidence, kind: Kind, entityId: string): StudioWorkflowRecord[] {
  return reading(data.studioWorkflowRecords).filter((record) => record.kind === kind && record.entityId === entityId);
}

/** Annulled records keep their numbers. */
function nextStudioWorkflowVersion(data: Evidence, kind: Kind, entityId: string): number {
  return 1 + Math.max(0, ...recordsAbout(data, kind, entityId).map(({ version }) => version));
}

/** The confirmations that are not annulled, the latest first. Older archives may hold several of one piece of work. */
function activeStudioWorkflows(data: Evidence, kind: Kind, entityId: string): StudioWorkflowRecord[] {
  return recordsAbout(data, kind, entityId)
    .filter(({ status }) => status === "attivo")
    .sort(
      descending(
        ({ version }) => version,
        ({ createdAt }) => createdAt,
      ),
    );
}

/** With what the firm has confirmed that an F24 form is paid. */
export function f24Confirmations(data: Evidence, formId: string): StudioWorkflowRecord[] {
  return reading(data.studioWorkflowRecords).filter(
    ({ kind, status, relatedEntityIds }) =>
      kind === "f24_confirmation" && status === "attivo" && relatedEntityIds.includes(formId),
  );
}

export function isF24Confirmed(data: Evidence, formId: string): boolean {
  return f24Confirmations(data, formId).length > 0;
}

/** The confirmation that counts. */
export function activeStudioWorkflow(data: Evidence, kind: Kind, entityId: string): StudioWorkflowRecord | undefined {
  return activeStudioWorkflows(data, kind, entityId)[0];
}

/** Takes back all that confirms this piece of work, or only what confirms it with one document. */
export function annulStudioWorkflows(
  draft: Snapshot,
  scope: Scope,
  kind: Kind,
  entityId: string,
  documentId?: string,
): StudioWorkflowRecord[] {
  const annulled = {
    status: "annullato",
    annulledAt: new Date().toISOString(),
    annulledByName: userName(draft, scope.id),
  } satisfies Partial<StudioWorkflowRecord>;
  const confirmations = activeStudioWorkflows(draft, kind, entityId).filter(
    ({ relatedEntityIds }) => !documentId || relatedEntityIds.includes(documentId),
  );
  for (const { id, relatedEntityIds } of confirmations) {
    Object.assign(recordById(draft.studioWorkflowRecords, id)!, annulled);
    for (const relatedId of relatedEntityIds) {
      const payment = recordById(draft.cashLedgerDocuments, relatedId);
      if (payment) payment.risk = assessRisk(checksOfPayment(payment));
    }
  }
  return confirmations;
}

/** Notes that have marked work as done stay, but mark it no more. */
export function unmarkWork(draft: Snapshot, markers: string[]): void {
  const notes = reading(draft.professionalNotes).filter(({ content }) => markers.some((one) => content.includes(one)));
  for (const { id, content } of notes) {
    const rest = markers.reduce((text, marker) => text.replaceAll(marker, ""), content);
    recordById(draft.professionalNotes, id)!.content = rest.trimEnd();
  }
}

type Confirmation = Pick<
  StudioWorkflowRecord,
  "companyId" | "kind" | "entityId" | "period" | "snapshotHash" | "relatedEntityIds" | "metadata"
>;

/** Records what the user confirms as the next version of its kind for this piece of work. */
export function recordStudioWorkflow(draft: Snapshot, scope: Scope, confirmation: Confirmation): StudioWorkflowRecord {
  const { kind, entityId } = confirmation;
  const version = nextStudioWorkflowVersion(draft, kind, entityId);
  const record: StudioWorkflowRecord = {
    id: numberedId("workflow", kind, entityId, version),
    ...confirmation,
    status: "attivo",
    version,
    actorUserId: scope.id,
    actorName: userName(draft, scope.id),
    createdAt: new Date().toISOString(),
  };
  draft.studioWorkflowRecords.unshift(record);
  return record;
}
