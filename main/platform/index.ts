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

/** Encrypts a text so that only the same user on the same system can read it again. */
export interface UserEncryption {
  /** The tag that the stored file carries. */
  readonly algorithm: string;
  /** The facility's name as messages give it. */
  readonly name: string;
  isAvailable(): boolean;
  encrypt(text: string): Promise<Buffer>;
  decrypt(bytes: Buffer): Promise<string>;
}
