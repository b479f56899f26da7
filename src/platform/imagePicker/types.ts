export interface PickedImage {
  uri: string;
  width: number;
  height: number;
  fileName?: string;
  /** The MIME type. */
  type?: string;
  size?: number;
}
