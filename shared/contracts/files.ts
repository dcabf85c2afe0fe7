import type { Request } from "./request";

/**
 * Files are kept in the records that carry them, as data URLs in fields whose names end in "DataUrl": attachments,
 * logos. The page doesn't get their content with the records, only a short text in its place, which begins with this. So
 * a record still tells that there is a file; whoever shows or saves it asks for the content then.
 *
 * An area does three things for its files, and none of them in its services:
 * - it names the list whose records carry them in `main/ipc/files.ts`, with the commands that answer with such a record;
 * - it shows them with `picture`, `renderAttachmentLink` and `renderAttachmentButton` of `renderer/shell/files.ts`;
 * - it sends records back as it has them: the main process puts the content in again before a service sees them. Nothing
 *   is lost of a file that the page never had.
 */
export const storedFile = "stored-file:";

export interface FilesQueries {
  /** The content of a file, as a data URL. Whoever is shown the record may have it. */
  "file.content": Request<{ file: string }, string>;
}
