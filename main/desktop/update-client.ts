/** What the update client tells while it looks for a new version and fetches it. */
export type UpdateEvent =
  | { type: "checking" | "not-available" }
  | { type: "available" | "downloaded"; version: string }
  | { type: "downloading"; percent: number }
  | { type: "error"; error: Error };

/** Finds new versions, downloads them by itself and installs them on request, never when the application quits. */
export interface UpdateClient {
  onEvent(listener: (event: UpdateEvent) => void): void;
  /** The address where versions are announced, in place of the one that the installation brings. */
  setFeed(address: string): void;
  /** Ends when the outcome of the check has been told. */
  checkForUpdates(): Promise<void>;
  /** Closes the application, shows the installer and starts the new version. */
  quitAndInstall(): void;
}
