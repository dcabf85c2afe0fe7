import type { DesktopBridge } from "../../shared/contracts";
import type { UserEncryption } from "./encryption";
import type { RequestHandler } from "./page-answers";
import type { UpdateClient } from "./update-client";

export type { ProtectedKey, UserEncryption } from "./encryption";
export type { RequestHandler } from "./page-answers";
export type { UpdateClient, UpdateEvent } from "./update-client";

/** What the desktop offers to the rest of the application. Which shell stands behind it is this folder's own matter. */
export interface Desktop {
  /** An installed application, not a development run. */
  readonly isPackaged: boolean;
  readonly edition: DesktopBridge["edition"];
  readonly version: string;
  readonly userDataDir: string;
  readonly resourcesDir: string;
  readonly encryption: UserEncryption;
  /** Only an installed application has one. */
  readonly updateClient?: UpdateClient;
  /** Shows a blocking error message, and writes it to the terminal. */
  showErrorBox(title: string, message: string): Promise<void>;
  /** Opens a file with its default application; fails with the system's own message. */
  openPath(path: string): Promise<void>;
  showInFolder(path: string): Promise<void>;
  /** Closes the window, waits for the requests under way and ends the process. */
  quit(exitCode?: number): void;
}

/** The desktop as start-up uses it. */
export interface DesktopShell extends Desktop {
  /** Opens the one window; finishes when its page has loaded. */
  createWindow(handle: RequestHandler): Promise<void>;
  /** What is done when the window has closed, before the process ends. */
  beforeEnd(step: () => Promise<unknown>): void;
}
