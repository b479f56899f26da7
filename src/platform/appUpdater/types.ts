export interface AppUpdater {
  /** Returns the address under which another app may read a file of this one. */
  contentUriOf(fileUri: string): Promise<string>;
  /** Opens the system's installer for a package. Resolves when it has been launched. */
  installApk(contentUri: string): Promise<void>;
}
