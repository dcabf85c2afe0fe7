import { parentPort, workerData } from "node:worker_threads";
import type { UserEncryption } from "../desktop";
import { replaceFile } from "../stored-files";
import { type DocumentChange, DocumentText } from "./archive-text";
import { envelopeText } from "./snapshot-file";

/** What the thread is told: the text it starts from, or a change after which it writes the file. */
export type ArchiveMessage = Uint8Array | DocumentChange;

export interface ArchiveLocation {
  path: string;
  encryption: UserEncryption;
}

const { path, encryption }: ArchiveLocation = workerData;
const text = new DocumentText();

parentPort?.on("message", (message: ArchiveMessage) => {
  if (message instanceof Uint8Array) {
    text.read(message);
    return;
  }
  text.apply(message);
  try {
    replaceFile(path, () => envelopeText(encryption, text.pieces()));
    parentPort?.postMessage(undefined);
  } catch (error) {
    parentPort?.postMessage(error);
  }
});
