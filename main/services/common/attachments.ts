import { largestAttachment } from "../../../shared/cash";
import type { FileAttachment } from "../../../shared/contracts";
import { filledText } from "../../../shared/text";

/** Old records may hold the name of their file alone, or only what is in it. */
export function hasAttachment({ attachmentName, attachmentDataUrl }: FileAttachment): boolean {
  return Boolean(attachmentName?.trim() || attachmentDataUrl);
}

/** How many bytes a data URL holds. What the page says of a file's size may be wrong. */
export function contentSize(dataUrl = ""): number {
  const start = dataUrl.indexOf(",") + 1;
  return Buffer.byteLength(dataUrl.slice(start), dataUrl.slice(0, start).endsWith(";base64,") ? "base64" : "utf8");
}

export function assertAttachmentSize({ attachmentSize = 0, attachmentDataUrl }: FileAttachment): void {
  if (Math.max(attachmentSize, contentSize(attachmentDataUrl)) > largestAttachment) {
    throw new Error("Allegato troppo grande: limite 5 MB.");
  }
}

/** The file that came with a request, as its record keeps it. */
export function sentAttachment(request: FileAttachment): FileAttachment {
  return {
    attachmentName: filledText(request.attachmentName),
    attachmentMimeType: filledText(request.attachmentMimeType),
    attachmentSize: contentSize(request.attachmentDataUrl) || request.attachmentSize,
    attachmentDataUrl: request.attachmentDataUrl || undefined,
  };
}
