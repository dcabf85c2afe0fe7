/*
 * Describes how far an update of the application has come; the query and both commands answer with
 * the same full `UpdateStatus`, so one handler fits all three.
 */
import type { Request } from "./request";

export interface UpdateStatus {
  state: "idle" | "disabled" | "checking" | "available" | "not-available" | "downloading" | "downloaded" | "error";
  currentVersion: string;
  message: string;
  availableVersion?: string;
  downloadPercent?: number;
  lastCheckedAt?: string;
}

export interface UpdatesQueries {
  "app.updateStatus": Request<undefined, UpdateStatus>;
}

export interface UpdatesCommands {
  "app.checkUpdates": Request<undefined, UpdateStatus>;
  "app.installUpdate": Request<undefined, UpdateStatus>;
}
