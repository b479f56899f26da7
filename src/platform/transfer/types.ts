/** One file of a multipart form. */
export interface UploadPart {
  uri: string;
  field: string;
  fileName: string;
  /** The MIME type. */
  type: string;
}

export interface UploadOptions {
  /** The form's text fields. */
  fields?: Record<string, string>;
  headers?: Record<string, string>;
  signal?: AbortSignal;
}

export interface UploadAnswer {
  status: number;
  body: string;
}

export interface DownloadOptions {
  headers?: Record<string, string>;
  /** `totalBytes` is 0 while the server doesn't say. */
  onProgress?: (progress: { writtenBytes: number; totalBytes: number }) => void;
}

export interface Download {
  /**
   * The answer's status. With one from 200 to 299, the file is complete. Null if the download was stopped.
   */
  result: Promise<{ status: number } | null>;
  /** Stops the download for good and leaves no file behind. */
  pause(): Promise<void>;
}
