import type { FileAttachment } from "../../../shared/contracts";

/** Old records may hold the name of their file alone, or only what is in it. */
export function hasAttachment({ attachmentName, attachmentDataUrl }: FileAttachment): boolean {
  return Boolean(attachmentName?.trim() || attachmentDataUrl);
}
