/*
 * Binds requests about updates to functions that take the desktop alone: the query only reads the
 * status, the operations replace it, and start sets up the background checks.
 */
import type { AreaRequests } from "../requests";
import { checkForUpdatesNow, configureAutoUpdates, getUpdateStatus, installDownloadedUpdate } from "./updates";

/** New versions of the application. */
export const updatesRequests = {
  queries: {
    "app.updateStatus": (_snapshot, _scope, _payload, { desktop }) => getUpdateStatus(desktop),
  },
  operations: {
    "app.checkUpdates": ({ desktop }) => checkForUpdatesNow(desktop),
    "app.installUpdate": async ({ desktop }) => installDownloadedUpdate(desktop),
  },
  start: ({ desktop }) => configureAutoUpdates(desktop),
} satisfies AreaRequests;
