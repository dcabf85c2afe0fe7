import { largestAttachment } from "../../../shared/cash";
import type { FileAttachment } from "../../../shared/contracts";
import { filledText } from "../../../shared/text";

/** Old records may hold the name of their file alone, or only what is in it. */
export function hasAttachment({ attachmentName, attachmentDataUrl }: FileAttachment): boolean {
  return Boolean(attachmentName?.trim() || attachmentDataUrl);
}

export function assertAttachmentSize({ attachmentSize = 0 }: FileAttachment): void {
  if (attachmentSize > largestAttachment) throw new Error("Allegato troppo grande: limite 5 MB.");
}

/** The file that came with a request, as its record keeps it. */
export function sentAttachment(request: FileAttachment): FileAttachment {
  return {
    attachmentName: filledText(request.attachmentName),
    attachmentMimeType: filledText(request.attachmentMimeType),
    attachmentSize: request.attachmentSize,
    attachmentDataUrl: request.attachmentDataUrl || undefined,
  };
}
