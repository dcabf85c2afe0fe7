import type { LegalDocument } from "../../shared/contracts";
import { appState } from "./state";

export function isAccepted(document: LegalDocument): boolean {
  const accepted = appState.session?.legalAcceptances ?? [];
  return accepted.some(({ documentId, version }) => documentId === document.id && version === document.version);
}

/** What the user must accept, in its present version, before he goes on. */
export function pendingRequiredLegalDocuments(): LegalDocument[] {
  if (!appState.session) return [];
  return appState.legalDocuments.filter((document) => document.required && !isAccepted(document));
}
