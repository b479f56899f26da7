/** A copy of the picked file in the app's cache folder. */
export interface PickedFile {
  uri: string;
  name: string;
  /** The MIME type, empty when unknown. */
  type: string;
  size: number;
}

export interface DocumentChoice {
  /** MIME types; `*` stands for any part. */
  types: string[];
  multiple?: boolean;
}
