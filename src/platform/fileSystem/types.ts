export interface FileInfo {
  exists: boolean;
  /** Size in bytes; 0 for a folder or what doesn't exist. */
  size: number;
  isFolder: boolean;
  modifiedAt: number | null;
}

/** A new or emptied file, written piece by piece. */
export interface FileWriter {
  write(position: number, bytes: Uint8Array): Promise<void>;
  close(): Promise<void>;
}

/** An open file, read piece by piece. */
export interface FileReader {
  size: number;
  /** Returns fewer bytes if the file ends before. */
  read(position: number, length: number): Promise<Uint8Array>;
  close(): Promise<void>;
}
