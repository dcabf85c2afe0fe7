import type { UserEncryption } from "./encryption";

export type { UserEncryption } from "./encryption";
export { seal, unseal } from "./seal";

/** What the desktop offers to the rest of the application. Which shell stands behind it is this folder's own matter. */
export interface DesktopPlatform {
  /** An installed application, not a development run. */
  readonly isPackaged: boolean;
  readonly version: string;
  readonly executableName: string;
  readonly userDataDir: string;
  readonly resourcesDir: string;
  readonly encryption: UserEncryption;
  /** Shows a blocking error message, and writes it to the terminal. */
  showErrorBox(title: string, message: string): Promise<void>;
  openExternal(address: string): Promise<void>;
  /** Opens a file with its default application; fails with the system's own message. */
  openPath(path: string): Promise<void>;
  showInFolder(path: string): Promise<void>;
  quit(): void;
}
